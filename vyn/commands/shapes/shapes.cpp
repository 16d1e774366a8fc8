// Commands for whole shapes; looks are in shape_formats.cpp, colours in shape_colors.cpp.
#include "vyn/commands/dispatch/areas.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/layer/shell_service.h"
#include "core/paint/picture_formats.h"
#include "core/runtime/file_dialog_parameters.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/dispatch/selection.h"

#include <QFileInfo>

namespace {

class KCommand_AutoShapeDefaults final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        drawing::AbstractShape *shape = selection::singleShape();
        if (!shape)
            return E_FAIL;
        KTransToolGuard step(selection::transactionTool(),
            zrt::kCachedTr("zav_dguil", "Set AutoShape Defaults", "DgUil_SetAutoShapeDefaults"));
        const HRESULT hr = makeDefault(shape);
        step.done = SUCCEEDED(hr);
        return hr;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        const drawing::AbstractShape *shape = selection::singleShape();
        item->setVisible(true);
        item->setEnabled(shape && shape->canSetDefaultProp() && !isActiveDocumentReadOnly());
        return S_OK;
    }
};

/// "*.jpg" and the like of the selected picture's own format.
QString usualPattern()
{
    const drawing::AbstractShape *shape = selection::singleShape();
    const IKBlipAtom *picture = shape && shape->isPicture() ? shape->fill().blip().blipAtom() : nullptr;
    const zpt::PictureFormat *format = picture ? zpt::pictureFormatOfBlip(picture->type()) : nullptr;
    return format ? QLatin1String("*.") + QLatin1String(format->suffix()) : QString();
}

class KCommand_SaveasPicture final : public KCommandPresentation {
    HRESULT Exec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *, IKApplication *) override
    {
        static const NamedText filter { "zav_dguil",
            "JPEG File Interchange Format(*.jpg)|*.jpg|Portable Network Graphics(*.png)|*.png|Tag Image File "
            "Format(*.tif)|*.tif|Windows Bitmap(*.bmp)|*.bmp",
            "DgUil_Cmd_SaveAsPictureFile" };
        static const NamedText title { "zav_dguil", "Save as Picture", "DgUil_Cmd_SaveAsPicture" };
        static const NamedText failure { "zav_dguil",
            "Failed to save as a picture, because the file format is unsupported.", "DgUil_Cmd_SaveAsPictureFailure" };
        const auto shell = zbase::queryInterface<IKShellService>(KVApplication::getInstance()->shellApplication());
        // Titles and patterns by turns. Formats that can't be chosen are saved in a safe one.
        const QStringList kinds = filter.text().split(QLatin1Char('|'));
        const QString pattern = kinds.contains(usualPattern()) ? usualPattern() : QStringLiteral("*.png");
        const QString proposed = QStringLiteral("Picture%1").arg(m_number);
        KOpenSaveDlgParams::Wishes wishes;
        wishes.title = title.text();
        wishes.defaultFileName = proposed;
        wishes.extension = pattern.mid(2);
        wishes.filter = filter.text();
        wishes.filterIndex = 1 + kinds.indexOf(pattern) / 2;
        KOpenSaveDlgParams parameters;
        parameters.initSaveParams(wishes);
        zbase::tv_stdptr<IROStringsMap> answer;
        constexpr int fileToSave = 0x3001;
        if (!shell || shell->InputBox(fileToSave, &parameters, answer.put()) != 1 || !answer)
            return S_FALSE;
        QString path = mapValue(answer.get(), u"FileNames");
        if (QFileInfo(path).suffix().isEmpty())
            path += QStringLiteral(".png");
        if (FAILED(exportPicture(selection::shapes(), path, 1)))
            KVApplication::getInstance()->showMessage(failure.text(), BoxError);
        else if (QFileInfo(path).completeBaseName() == proposed)
            ++m_number;
        return S_OK;
    }
    HRESULT Get(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        item->setVisible(true);
        item->setEnabled(!selection::editedText() && !selection::shapes().isEmpty());
        return S_OK;
    }

    int m_number = 1; ///< of the next picture without a name
};

}

CommandRows shapeCommands()
{
    static KCommand_AutoShapeDefaults defaults;
    static KCommand_SaveasPicture picture;
    return { { CommandRow::Document, CmdAutoShapeDefaults, { StateEnabled, StateVisible }, &defaults },
        { CommandRow::Document, CmdSaveasPicture, { StateEnabled }, &picture } };
}
