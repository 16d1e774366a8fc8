// Playing, trimming and setting up the selected video or sound.
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/media/playback.h"

#include <QFileInfo>

namespace {

// Whatever is not listed here counts as a command for sounds, so a new command for videos has to
// be added, or menus will show it for sounds.
bool isForVideo(ULONG id)
{
    return id == CmdPlayMovie || id == CmdEditMovieObject || id == CmdTrimMovie;
}

/// Notes to play, which no recording can be cut from.
bool isNotes(const drawing::AbstractShape *sound)
{
    // Sounds in the presentation have no file any more, only names.
    const zbase::ByteSourcePtr data = sound->media()->data();
    // The first name that has a suffix decides and the rest are not looked at. With no link and
    // data called "tune.mid" the answer is yes; a link to "song.mp3" gives no, whatever the other
    // names say. Names without a suffix are passed over.
    for (const QString &name : { sound->media()->text(MediaLink), data ? data->name() : QString(), sound->media()->text(MediaName) }) {
        const QString suffix = QFileInfo(name).suffix().toLower();
        if (!suffix.isEmpty())
            return suffix == QLatin1String("mid") || suffix == QLatin1String("rmi");
    }
    return false;
}

class KCommand_MediaDialog final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Both trim commands end up with the same dialog, as they are what remains after the two
        // for editing.
        const int dialog = call.id == CmdEditMovieObject ? media::MovieDialog : call.id == CmdEditSoundObject ? media::SoundDialog : media::TrimDialog;
        return runDialog(dialog, nullptr) ? S_OK : E_FAIL;
    }
    /// Menus show what suits the medium.
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const auto shapes = media::selected();
        // The size is tested first, since the list is empty as soon as one selected shape is no
        // medium, and first() needs an element.
        const bool suits = shapes.size() == 1 && media::isVideo(shapes.first()) == isForVideo(call.id);
        item.setVisible(suits);
        // Trimming notes stays visible but disabled. The sound is looked at only after suits has
        // shown that there is one.
        item.setEnabled(suits && media::canChange() && !(call.id == CmdTrimSound && isNotes(shapes.first())));
    }
};

// One handler serves both commands; the id of the call tells which of them is being shown, while
// running is the same for both.
class KCommand_PlayMedia final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        media::togglePlay();
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Unlike selected(), single() also gives media that are web pages, which togglePlay()
        // opens instead of playing.
        const drawing::AbstractShape *shape = media::single();
        const bool suits = shape && media::isVideo(shape) == isForVideo(call.id);
        item.setVisible(suits);
        item.setEnabled(suits);
        // A medium may have no graph yet; it then counts as not playing and the caption offers to
        // play it.
        IKMediaGraph *graph = suits ? KVApplication::getInstance()->activePresentation()->media().find(shape) : nullptr;
        const bool plays = graph && graph->GetState() == IKMediaGraph::Playing;
        static const NamedText video[] = { "Play", "Pause" },
                               sound[] = { "Play Audio", "Pause Audio" };
        // The flag serves as the index: false takes the first caption, to play, and true the
        // second, to pause.
        item.setCaption((isForVideo(call.id) ? video : sound)[plays].characters());
    }
};

}

static KCommand_MediaDialog dialog({ "TrimSound", "TrimMovie", "EditSoundObject", "EditMovieObject" }, NeedsShapes);
static KCommand_PlayMedia play({ "PlaySound", "PlayMovie" }, NeedsShapes);
