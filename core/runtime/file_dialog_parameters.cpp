/*
 * Fills the string map that describes an open or a save dialog from one set of wishes. Both kinds
 * share addNames and addFiles and differ in the default title, the form of the options and a few
 * keys of their own.
 */
#include "core/runtime/file_dialog_parameters.h"

#include "core/runtime/texts.h"

static const NamedText openTitle { "Open" };
static const NamedText saveTitle { "Save As" };

void KOpenSaveDlgParams::initOpenParams(const Wishes &wishes)
{
    addString(QStringLiteral("Title"), wishes.title.isEmpty() ? openTitle.text() : wishes.title);
    // Hexadecimal without a prefix, unlike in initSaveParams: SeveralFiles becomes "200" here and
    // "0x200" there.
    addString(QStringLiteral("Options"), QString::number(wishes.options, 16));
    addNames(wishes);
    addFiles(wishes);
    addBool(QStringLiteral("CanCustom"), false);
    // The key is left out altogether unless the option asks for it; "true" is not written.
    if (wishes.options & NoRecentFiles)
        addString(QStringLiteral("IsShowRecentTab"), QStringLiteral("false"));
}

void KOpenSaveDlgParams::initSaveParams(const Wishes &wishes)
{
    addString(QStringLiteral("Title"), wishes.title.isEmpty() ? saveTitle.text() : wishes.title);
    addString(QStringLiteral("Options"), QLatin1String("0x") + QString::number(wishes.options, 16));
    addNames(wishes);
    addString(QStringLiteral("DefaultFileName"), wishes.defaultFileName);
    addFiles(wishes);
    addString(QStringLiteral("SecurityFilters"), {});
}

void KOpenSaveDlgParams::addNames(const Wishes &wishes)
{
    addString(QStringLiteral("FilterIndex"), QString::number(wishes.filterIndex));
    addString(QStringLiteral("FileName"), wishes.fileName);
    addString(QStringLiteral("DefaultExt"), wishes.extension);
}

void KOpenSaveDlgParams::addFiles(const Wishes &wishes)
{
    addBool(QStringLiteral("Ctl3D"), false);
    addString(QStringLiteral("Filter"), wishes.filter);
    addString(QStringLiteral("InitialDir"), wishes.folder);
}
