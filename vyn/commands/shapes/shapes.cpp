// Commands for whole shapes; looks are in shape_formats.cpp, colours in shape_colors.cpp.
#include "vyn/commands/dispatch/command_handler.h"

#include "core/app/dialog/message_box.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/layer/shell_service.h"
#include "core/paint/picture_formats.h"
#include "core/runtime/file_dialog_parameters.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/arrange.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/slides/slide_base.h"

#include <QFileInfo>

#include <functional>

namespace {

class KCommand_AutoShapeDefaults final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        // Null unless there is one shape to take the defaults from, so the command fails without
        // changing anything.
        drawing::AbstractShape *shape = selection::singleShape();
        return shape ? makeDefault(shape) : E_FAIL;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const drawing::AbstractShape *shape = selection::singleShape();
        // Stricter than run(): a single shape that can't serve as the default disables the
        // command, too.
        item.setEnabled(shape && shape->canSetDefaultProp());
    }
};

/// The selected picture's own format; for anything else a safe one.
VySaveFormat usualFormat()
{
    const drawing::AbstractShape *shape = selection::singleShape();
    // Each step falls through to null: no single shape, not a picture, no picture data or an
    // unknown type all end at PNG.
    const IKBlipAtom *picture = shape && shape->isPicture() ? shape->picID() : nullptr;
    const zpt::PictureFormat *format = picture ? zpt::pictureFormatOfBlip(picture->type()) : nullptr;
    // formatOfPath() wants a path, so a dot goes before the suffix; "jpg" is asked for as ".jpg".
    return format ? formatOfPath(QLatin1Char('.') + QLatin1String(format->suffix())) : FormatPng;
}

/// Asks for a file. Names that people leave as they are proposed are counted.
HRESULT saveShapesAsPicture(VySaveFormat format, const std::function<HRESULT(const QString &path)> &write)
{
    // Shared by both saving commands and kept until the program ends: after Picture1 the next
    // proposal is Picture2, whichever command asks.
    static int number = 1;
    static const NamedText title { "Save as Picture" }, base { "Picture" };
    const auto shell = zbase::queryInterface<IKShellService>(KVApplication::getInstance()->shellApplication());
    const QString proposed = base.text() + QString::number(number);
    const std::vector<const FileType *> types = savedPictureTypes();
    auto chosen = std::find(types.begin(), types.end(), fileType(format));
    if (chosen == types.end())
        chosen = std::find(types.begin(), types.end(), fileType(FormatPng));
    KOpenSaveDlgParams::Wishes wishes;
    wishes.title = title.text();
    wishes.defaultFileName = proposed;
    wishes.extension = QString::fromLatin1((*chosen)->extension + 1);
    wishes.filter = dialogFilter(types);
    // Filters count from 1, so the first type in the list has index 1 and not 0.
    wishes.filterIndex = 1 + int(chosen - types.begin());
    KOpenSaveDlgParams parameters;
    parameters.initSaveParams(wishes);
    zbase::tv_stdptr<IROStringsMap> answer;
    constexpr int fileToSave = 0x3001;
    // Any answer but 1 counts as cancelled. Nothing is written and the number stays, so the same
    // name is proposed next time.
    if (!shell || shell->InputBox(fileToSave, &parameters, answer.put()) != 1 || !answer)
        return S_FALSE;
    QString path = mapValue(answer.get(), u"FileNames");
    // Only a name without any suffix gets one. "Picture1" becomes "Picture1.png", but
    // "Picture1.v2" stays, as v2 counts as its suffix.
    if (QFileInfo(path).suffix().isEmpty())
        path += QStringLiteral(".png");
    // A failure is told to the user here and still ends in S_OK. The number goes up only after a
    // successful write under the proposed name: "Picture1.png" has the base name Picture1, while
    // "House.png" leaves the count alone.
    if (FAILED(write(path)))
        KVApplication::getInstance()->showMessageBox(NamedText("Failed to save as a picture, because the file format is unsupported.").text(), BoxError);
    else if (QFileInfo(path).completeBaseName() == proposed)
        ++number;
    return S_OK;
}

class KCommand_SaveasPicture final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        // The shapes are fetched when the file is written, after the dialog has closed, but the
        // format is proposed from the selection before it.
        return saveShapesAsPicture(usualFormat(), [](const QString &path) { return exportShapesToImageFile(selection::shapes(), path, 1); });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // Who points at a table has the caret in one of its cells.
        item.setEnabled((!selection::editedText() || tables::active()) && !selection::shapes().isEmpty());
    }
};

/// Whatever lies there: colours, too.
class KCommand_SaveBackgroundPicture final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        // Proposes PNG whatever is selected, as the background has no picture format of its own to
        // follow.
        return saveShapesAsPicture(FormatPng, [](const QString &path) {
            // Without a view the export gets a null control.
            IKVynView *view = selection::view();
            return exportBackground(view ? view->GetShownShapeTreeControl() : nullptr, path);
        });
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(selection::slide() != nullptr); }
};

}

static KCommand_AutoShapeDefaults defaults({ { "AutoShapeDefaults", "Set AutoShape Defaults" } }, Changes);
// Unlike the defaults above, saving leaves the presentation as it is, so neither this handler nor
// the next is marked with Changes.
static KCommand_SaveasPicture picture({ "SaveasPicture" });
static KCommand_SaveBackgroundPicture background({ "SaveBackgroundPicture" });
