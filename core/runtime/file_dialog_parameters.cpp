#include "core/runtime/file_dialog_parameters.h"

#include "core/runtime/texts.h"

static const NamedText openTitle { "zav_zavcomm", "Open", "_zav_OpenDiagTitle" };
static const NamedText saveTitle { "zav_zavcomm", "Save As", "_zav_SaveDiagTitle" };

void KOpenSaveDlgParams::initOpenParams(const Wishes &wishes)
{
    addString(QStringLiteral("Title"), wishes.title.isEmpty() ? openTitle.text() : wishes.title);
    addCommon(wishes);
}

void KOpenSaveDlgParams::initSaveParams(const Wishes &wishes)
{
    addString(QStringLiteral("Title"), wishes.title.isEmpty() ? saveTitle.text() : wishes.title);
    addString(QStringLiteral("DefaultFileName"), wishes.defaultFileName);
    addCommon(wishes);
}

void KOpenSaveDlgParams::addCommon(const Wishes &wishes)
{
    addString(QStringLiteral("Options"), QLatin1String("0x") + QString::number(wishes.options, 16));
    addString(QStringLiteral("FilterIndex"), QString::number(wishes.filterIndex));
    addString(QStringLiteral("FileName"), wishes.fileName);
    addString(QStringLiteral("DefaultExt"), wishes.extension);
    addString(QStringLiteral("Filter"), wishes.filter);
    addString(QStringLiteral("InitialDir"), wishes.folder);
}
