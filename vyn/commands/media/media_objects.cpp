#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>

using drawing::AbstractShape;

namespace {

/// Another file in the same place, which plays as the one before did; its cut was meant for that one.
class KCommand_ChangeMedium final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        static const NamedText movie { "vyn_vynuil", "Change Movie", "DgDesc_ChangeMovie" },
            sound { "vyn_vynuil", "Change Sound", "DgDesc_ChangeSound" };
        AbstractShape *shape = selection::singleShape();
        const bool isVideo = media::isVideo(shape);
        const QString path = askForFile(nullptr, (isVideo ? movie : sound).text(), media::fileKinds(isVideo));
        if (path.isEmpty())
            return S_FALSE;
        const HRESULT result = replace(shape, path, (isVideo ? movie : sound));
        if (FAILED(result))
            KVApplication::getInstance()->showMessage(
                QCoreApplication::translate("vyn_vynuil", "“%1” can't be played in its place.").arg(path), BoxInformation);
        return result;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool can = media::canChange() && media::selected().size() == 1;
        item.setVisible(can);
        item.setEnabled(can);
    }

    static HRESULT replace(AbstractShape *shape, const QString &path, const NamedText &name)
    {
        NewMedium medium;
        const HRESULT read = readMedium(getSlideBase(shape)->getShapeTree(), path, false, &medium);
        if (FAILED(read) || medium.isVideo != media::isVideo(shape))
            return FAILED(read) ? read : E_INVALIDARG;
        const double length = double(lengthOfMedium(medium.atom.get(), {})); // events run while it is asked
        KTransToolGuard step(selection::transactionTool(), name);
        shape->setMedia(medium.atom.get());
        SlideTiming timing(getSlideBase(shape));
        setMediaLength(timing, shape->id(), length);
        HRESULT result = timing.store();
        if (SUCCEEDED(result) && medium.isVideo)
            result = changePicture(shape, medium.face);
        step.done = SUCCEEDED(result);
        return result;
    }
};

}

QStringList media::fileKinds(bool isVideo)
{
    const QString name = isVideo ? QCoreApplication::translate("vyn_vynuil", "Movie Files") : QCoreApplication::translate("vyn_vynuil", "Sound Files");
    return { name + QLatin1String(" (*.") + mediumEndings(isVideo).join(QLatin1String(" *.")) + QLatin1Char(')'),
        QCoreApplication::translate("vyn_vynuil", "All Files (*)") };
}

CommandRows mediaObjectCommands()
{
    static KCommand_ChangeMedium change(NeedsChange | NeedsShapes);
    return { { CommandRow::Document, CmdModifyMovieObject, { StateEnabled, StateVisible }, &change } };
}
