/*
 * Puts sounds, films and background music on a slide, from a chosen file, a path handed in by the
 * caller or a fresh recording. One handler serves all the commands, and the command id decides
 * each branch. A run first settles the path, then the target slide and the way of starting, and
 * only then changes the document in a single named step. Selecting the new shape and telling about
 * films that cannot play follow once that step has succeeded. An empty path ends the run before
 * anything is changed.
 */
#include "core/api/enums.h"
#include "core/app/application/application.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/temporary_files.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/commands/media/playback.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/visuals/shape_visual.h"

#include <QFile>
#include <QTemporaryDir>

using zbase::tv_stdptr;

namespace {

struct Kind {
    bool isVideo, isLinked;
    NamedText title, step, failure;
};

bool isMusicCommand(ULONG id)
{
    return id == CmdInsertBackgroundMusic || id == CmdLinkBackgroundMusic;
}

/// What other parts of the program have a file for already; empty for a file that isn't there.
QString givenFile(ULONG id, IDataPump *arguments)
{
    const WCHAR *name = id == CmdInsertOnlineSoundFile ? u"soundFilePath" : id == CmdInsertLocalVideo ? u"customVideoFilePath" : nullptr;
    KVariant given;
    // The order matters: the call needs a name and arguments, and bstrVal may be read only once
    // the type is known to be VT_BSTR.
    if (!name || !arguments || FAILED(arguments->getNamedParam(name, given.put())) || given.vt != VT_BSTR)
        return {};
    const QString path = toQString(given.bstrVal);
    return QFile::exists(path) ? path : QString();
}

/// Where pages of the web can play, the command for films from everywhere takes the place of that for files.
bool isOnlineVideoEnabled()
{
    // Read once per process, so a changed setting counts only after a restart. Without an entry it
    // is on.
    static const bool on = [] {
        KxSettings store;
        return store.value(QStringLiteral("Application Settings/EnableOnlineVideo"), true).toBool();
    }();
    return on;
}

Kind kindOf(ULONG id)
{
    static const NamedText musicTitle { "Insert Background Music" };
    static const NamedText movieTitle { "Insert Movie" },
        soundTitle { "Insert Sound" };
    // Film is whatever remains once the sound commands are ruled out, so a new sound command must
    // be added here or it gets the film filter and texts.
    const bool isVideo = id != CmdSoundFile && id != CmdLinkToSound && id != CmdInsertOnlineSoundFile && !isMusicCommand(id) && id != CmdRecordSound;
    return { isVideo, id == CmdLinkToLocalVideo || id == CmdLinkToSound || id == CmdLinkBackgroundMusic, isVideo ? movieTitle : isMusicCommand(id) ? musicTitle : soundTitle,
        media::insertStep(isVideo), media::cannotInsert(isVideo) };
}

bool isMusic(const KMovieInformation &playback) { return playback.startsByItself && playback.loops && playback.slides > 1; }

/// People often think of music only later; most want it from the start.
void offerFirstSlide()
{
    constexpr uint32_t YesNoQuestion = 0x24;
    const std::vector<ISlide *> selected = selection::slides();
    IPresentation *presentation = selection::presentation();
    int position = 0;
    // Position 0 is the first slide itself, where there is nothing to offer.
    if (selected.empty() || FAILED(presentation->slides()->indexOf(selected.front(), &position)) || position < 1)
        return;
    // The current slide is included: with position 2, slides 0, 1 and 2 are searched, and music on
    // any of them drops the question.
    for (int i = 0; i <= position; ++i) {
        ISlide *slide = presentation->slides()->item(i);
        KEzuOperation timing(slide);
        for (int n = 0; n < slide->getShapeTree()->childCount(); ++n) {
            const drawing::AbstractShape *shape = slide->getShapeTree()->childAt(n);
            if (shape->hasMedia() && isMusic(mediaPlayback(timing, shape->id())))
                return;
        }
    }
    const auto shell = KVApplication::getInstance()->shellService();
    const auto info = selection::info();
    if (info && shell && shell->MessageBoxA(wstr(NamedText("The first slide has no background music. Do you want to add it?").text()), nullptr, YesNoQuestion) == AnswerYes)
        info->SelectSlide(presentation->slides()->item(0), false);
}

HRESULT startByItself(const drawing::AbstractShape *shape)
{
    KEzuOperation timing(getSlideBase(shape));
    // Starts from the playback the shape already has, so that only the start and its place change
    // and the other settings are written back as they were.
    KMovieInformation playback = mediaPlayback(timing, shape->id());
    playback.startsByItself = true;
    playback.place = KMovieInformation::BeforeClicks;
    setMediaPlayback(timing, shape->id(), media::isVideo(shape), playback, double(lengthOfMedium(shape)));
    return timing.store();
}

/// Empty when nothing was recorded.
QString recordSound(const QTemporaryDir &folder)
{
    RecordedSound sound { folder.filePath(QStringLiteral("recording.wav")), {} };
    if (runDialog(RecordSoundDialog, nullptr, &sound) != DialogConfirmed)
        return {};
    // The medium is called like its file.
    const QString named = folder.filePath((sound.name.isEmpty() ? QStringLiteral("Sound") : sound.name) + QStringLiteral(".wav"));
    // Renaming fails when the target exists, for example when the sound is named "recording". The
    // recording then keeps its first path and is still inserted.
    return QFile::rename(sound.path, named) ? named : sound.path;
}

class KCommand_MovieFile final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const Kind kind = kindOf(call.id);
        auto page = selection::slide();
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (!page || !presentation)
            return E_FAIL;
        // Lives in run and not in recordSound, because the returned path points into this folder
        // and is needed until the end.
        TemporaryFolder recording;
        const QString given = givenFile(call.id, call.arguments);
        // A given file that is missing has two outcomes: CmdInsertLocalVideo goes on to ask for a
        // file, while CmdInsertOnlineSoundFile never asks and ends with the empty path below.
        const QString path = call.id == CmdRecordSound ? recordSound(recording)
            : !given.isEmpty() || call.id == CmdInsertOnlineSoundFile
            ? given
            : askForFile(nullptr, kind.title.text(), media::buildMovieFilter(kind.isVideo));
        if (path.isEmpty())
            return S_FALSE;
        // The offer may select the first slide, so the page is fetched again; otherwise the music
        // would land on the slide that was left.
        if (isMusicCommand(call.id)) {
            offerFirstSlide();
            page = selection::slide();
        }
        // Any answer but confirmation still inserts the medium, only without a start of its own.
        // The dialog must not write through the pointer it gets for sounds, since kind is const.
        const bool startsByItself = !isMusicCommand(call.id)
            && runDialog(media::InsertDialog, nullptr, kind.isVideo ? nullptr : const_cast<Kind *>(&kind)) == DialogConfirmed;
        tv_stdptr<vynoldapi::Shapes> shapes;
        // CmdInsertBackgroundMusic fills music and leaves added empty; the other commands fill
        // added. The steps after the change rely on this.
        tv_stdptr<vynoldapi::Shape> added;
        tv_stdptr<oldapi::ZavShape> music;
        HRESULT hr = createShapes(presentation, page->getShapeTree(), shapes.put());
        static const NamedText fromSign { "Insert Media" };
        // Looked up before the change, since inserting can alter the selection. It only picks the
        // name of the step.
        const bool isForPlaceholder = selection::singleShape() && selection::singleShape()->isPlaceholder();
        const auto add = [&] {
            using namespace oldapi;
            // Embedded music has a call of its own and is finished here. Linked music is added
            // like any other medium and turned into music at the end of this lambda.
            if (call.id == CmdInsertBackgroundMusic)
                return zbase::queryInterface<IVynShapesEx>(shapes.get())->AddBackgroundSound(wstr(path), music.put());
            const HRESULT result = shapes->AddMediaObject(zbase::tv_bstr(path).get(), kind.isLinked ? zavTrue : zavFalse,
                kind.isLinked ? zavFalse : zavTrue, -1, -1, -1, -1, added.put());
            if (FAILED(result))
                return result;
            drawing::AbstractShape *shape = getCoreShapeOfApiShape(added.get());
            tv_stdptr<IKTags> tags;
            // Tags that cannot be fetched are passed over and do not fail the insertion.
            if (kind.isVideo && SUCCEEDED(shape->GetTags(tags.put(), 1)))
                for (const char *tag : { FilmSignTag, "ZAV_WM_UNIT_MEDIACOVER_BTN_STATE" })
                    tags->setValue(QString::fromLatin1(tag), QStringLiteral("1"));
            return call.id == CmdLinkBackgroundMusic ? makeBackgroundMusic(shape) : startsByItself ? startByItself(shape) : S_OK;
        };
        // The file is read before the document is touched. If that fails, E_ABORT skips both the
        // change and the failure message below.
        ReadMedia known;
        if (SUCCEEDED(hr) && !known.read({ path }, kind.isLinked))
            hr = E_ABORT;
        if (SUCCEEDED(hr))
            hr = call.change(isForPlaceholder ? fromSign : kind.step, add);
        if (FAILED(hr) && hr != E_ABORT)
            KVApplication::getInstance()->showMessageBox(kind.failure.text(), BoxInformation);
        // Music is left out, also because added is empty after CmdInsertBackgroundMusic.
        if (SUCCEEDED(hr) && !isMusicCommand(call.id))
            makeRoomFor(getCoreShapeOfApiShape(added.get()));
        if (SUCCEEDED(hr) && drawingForNewObjects())
            (music ? music.get() : added.get())->Select(KVariant(true));
        if (SUCCEEDED(hr) && added)
            media::tellIfFilmCannotPlay(path, getCoreShapeOfApiShape(added.get()));
        return hr;
    }
    // CmdMovieFile and CmdInsertVideo exclude each other: with online video on, only
    // CmdInsertVideo is offered, with it off only CmdMovieFile. The other ids are always offered.
    bool isOffered(ULONG id) const override { return id == CmdMovieFile ? !isOnlineVideoEnabled() : id != CmdInsertVideo || isOnlineVideoEnabled(); }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        // Nothing plays on notes pages and handouts, and among many slides nobody sees where it went.
        const int kind = selection::view() ? selection::view()->GetKind() : SlideView;
        // Without a view the kind counts as SlideView, so takesNewObjects alone decides.
        const bool canPlay = takesNewObjects() && kind != NotesPageView && kind != NotesMasterView && kind != HandoutMasterView;
        item.setEnabled(canPlay);
    }
};

}

static KCommand_MovieFile command({ "InsertBackgroundMusic", "MovieFile", "SoundFile", "RecordSound", "InsertLocalVideo", "InsertVideo", "LinkToLocalVideo", "LinkToSound", "LinkBackgroundMusic", "InsertOnlineSoundFile" }, NeedsChange | NeedsPage);
