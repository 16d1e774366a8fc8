/*
 * Puts another file in the place of the selected movie or sound, and provides the step names,
 * messages and file filters that go with inserting media. The command asks for a file with the
 * filters for the medium's kind, reads it, and swaps medium, name, timing and picture within one
 * change. Reading the file and asking for its length come before that change, because events may
 * run meanwhile. A film that went in but seems unplayable here is reported afterwards, when it is
 * already on the slide.
 */
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/file_description.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/application/application.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/media/playback.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QImage>

using drawing::AbstractShape;

namespace {

/// Another file in the same place, which plays as the one before did; its cut was meant for that one.
class KCommand_ModifyMovieObject final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        static const NamedText movie { "Change Movie" },
            sound { "Change Sound" };
        // The command needs exactly one medium; the lines below take the first without looking
        // again.
        if (media::selected().size() != 1)
            return E_ACCESSDENIED;
        AbstractShape *shape = media::selected().first();
        const bool isVideo = media::isVideo(shape);
        const QString path = askForFile(nullptr, (isVideo ? movie : sound).text(), media::buildMovieFilter(isVideo));
        if (path.isEmpty())
            return S_FALSE;
        const HRESULT result = replace(shape, path, media::insertStep(isVideo));
        // An abort is handed on without a message. Other failures are shown to the user, and
        // success leads on to the check whether the film can be played here.
        if (result == E_ABORT)
            return result;
        if (FAILED(result))
            KVApplication::getInstance()->showMessageBox(media::cannotInsert(isVideo).text(), BoxInformation);
        else
            media::tellIfFilmCannotPlay(path, shape);
        return result;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool can = media::canChange() && media::selected().size() == 1;
        item.setVisible(can);
        item.setEnabled(can);
    }

    // Does all that can fail on account of the file before the change begins, so that an
    // unreadable file leaves the shape as it was.
    static HRESULT replace(AbstractShape *shape, const QString &path, const NamedText &name)
    {
        NewMedium medium;
        const HRESULT read = readMedium(getSlideBase(shape)->getShapeTree(), path, false, &medium);
        // A movie can only give way to a movie and a sound to a sound. The file dialog can't
        // ensure this, since its last filter lets every file through.
        if (FAILED(read) || medium.isVideo != media::isVideo(shape))
            return FAILED(read) ? read : E_INVALIDARG;
        const double length = double(lengthOfMedium(medium.atom.get(), {})); // events run while it is asked
        return selection::change(name, [&] {
            shape->setMedia(medium.atom.get());
            // A name equal to the description counts as one that nobody chose. The comparison has
            // to come before the shape is described anew below, or it would be made with the wrong
            // description.
            if (shape->nameValue() == shape->description()) // else somebody named it
                shape->setNameValue(medium.name);
            drawing::describeByFile(shape, medium.name);
            // The shape keeps its id, and with it the playback stored under that id; only the
            // length is set anew. Nothing of this counts until store() is called.
            KEzuOperation timing(getSlideBase(shape));
            setMediaLength(timing, shape->id(), length);
            const HRESULT result = timing.store();
            // The picture is changed last and only for videos, once the timing is stored. A sound
            // keeps the picture it has.
            return SUCCEEDED(result) && medium.isVideo ? changeFilmPicture(shape, medium.face) : result;
        });
    }
};

}

const NamedText &media::insertStep(bool isVideo)
{
    // Static, because callers get a reference and may hold it while a dialog is open or a step
    // runs.
    static const NamedText movie { "Insert Movie from File" },
        sound { "Insert Sound from File" };
    return isVideo ? movie : sound;
}

const NamedText &media::cannotInsert(bool isVideo)
{
    static const NamedText movie { "Qiv Presentation cannot insert movie from the selected file. Please check the path and file name and try again." },
        sound { "Qiv Presentation cannot insert sound from the selected file. Please check the path and file name and try again." };
    return isVideo ? movie : sound;
}

// Warns only about videos that have no known length, yield nothing when looked into, and show no
// length there either. A film that gives no picture but a length of 5000 is therefore not
// reported, nor is one whose length is already stored with the medium.
void media::tellIfFilmCannotPlay(const QString &path, const AbstractShape *shape)
{
    static const NamedText problem { "“%1” is on the slide now, but this computer can't play it. Save the film as another kind, such as MP4 with H.264, and insert that instead." };
    ZVALUE known = 0;
    // A stored length of 0 counts as unknown, so such a film is still looked into.
    if (!isVideo(shape) || (SUCCEEDED(shape->media()->GetProperty(MediaLength, &known)) && known))
        return;
    QImage picture;
    qint64 length = 0;
    if (!lookIntoMedium(path, &picture, &length) && length <= 0)
        KVApplication::getInstance()->showMessageBox(withFile(problem.text(), path), BoxWarning);
}

// Builds the list for the file dialog in this order: all patterns of the kind together, then each
// format by itself, then all files.
QStringList media::buildMovieFilter(bool isVideo)
{
    // No playlists: whoever plays them asks the servers that they name.
    struct Kind {
        // The names are only marked for translation here and translated when the list is built, as
        // the tables are constant. Patterns are separated by spaces, the form that Qt expects
        // between the brackets of a filter.
        const char *name, *patterns;
    };
    static constexpr Kind movies[] = {
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Windows Media File(asf)"), "*.asf *.dvr-ms *.wm" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Windows Video File(avi)"), "*.avi" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "QuickTime Movie File"), "*.mov" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "MP4 Video"), "*.mp4 *.m4v *.mp4v *.3gp2" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Movie File(mpeg)"), "*.mpeg *.mpg *.m1v *.mpe *.m2v *.mod *.mpv *.mpv2 *.mp2v *.mpa" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "MPEG-2 TS Video File"), "*.m2ts *.m2t *.ts *.tts" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Windows Media Video File(wmv)"), "*.wmv" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Adobe Flash Media"), "*.flv *.f4v" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "DVD Video File"), "*.vob" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "WebM Video File"), "*.webm" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Matroska and Ogg Video"), "*.mkv *.ogv" },
    };
    static constexpr Kind sounds[] = {
        { QT_TRANSLATE_NOOP("vyn_vynuil", "AIFF Audio File(aiff)"), "*.aif *.aifc *.aiff" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "AU Audio File(au)"), "*.au *.snd" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "MIDI File(midi)"), "*.mid *.midi *.rmi" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "MP3 Audio File(mp3)"), "*.mp3 *.mp2" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "MP4 Audio"), "*.m4a *.aac" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Windows Audio File(wav)"), "*.wav" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Windows Media Audio File(wma)"), "*.wma" },
        { QT_TRANSLATE_NOOP("vyn_vynuil", "Ogg and FLAC Audio"), "*.ogg *.oga *.opus *.flac" },
    };
    QStringList kinds, all;
    // Each format goes into both lists: the one for AU becomes "AU Audio File(au) (*.au *.snd)" in
    // kinds, while its bare patterns are added to all. A format added to a table thus turns up in
    // the joint filter by itself.
    const auto add = [&](const Kind &kind) {
        kinds.append(QCoreApplication::translate("vyn_vynuil", kind.name) + QStringLiteral(" (%1)").arg(QLatin1String(kind.patterns)));
        all.append(QLatin1String(kind.patterns));
    };
    if (isVideo)
        std::for_each(std::begin(movies), std::end(movies), add);
    else
        std::for_each(std::begin(sounds), std::end(sounds), add);
    // This can be put in front only now, since all is complete only after every format was added.
    kinds.prepend((isVideo ? QCoreApplication::translate("vyn_vynuil", "Movie Files") : QCoreApplication::translate("vyn_vynuil", "Sound Files"))
        + QStringLiteral(" (%1)").arg(all.join(QLatin1Char(' '))));
    return kinds << QCoreApplication::translate("vyn_vynuil", "All Files (*)");
}

static KCommand_ModifyMovieObject change({ "ModifyMovieObject" }, NeedsChange | NeedsShapes);
