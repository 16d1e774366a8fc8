/*
 * Tells how the selected videos and sounds play, and changes their playback, cut, fades and cover
 * picture. Nearly everything starts from selected(), which is empty unless all selected shapes are
 * suitable media, so an empty list is the common sign that there is nothing to do. Changes that
 * depend on a medium's length ask for it before the step begins, because events run during the
 * question; inside the step they read the present values, alter them and write them back. Playing
 * takes its own way through togglePlay(), which asks for leave to read a linked file where that is
 * needed.
 */
#include "vyn/commands/media/playback.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "core/edit/shape_commands.h"
#include "core/runtime/texts.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/links.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/registration.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QApplication>

#include <limits>

using drawing::AbstractShape;

namespace {
const NamedText coverStep { "Video Cover" };
const NamedText fadeInStep { "Fade In" }, fadeOutStep { "Fade Out" };
const NamedText trimStep { "Trim Video" };
}

// All or nothing: a single picture or web page among the shapes makes the result empty. Callers
// can therefore use media() on each shape of the list without testing it.
QList<AbstractShape *> media::selected()
{
    const QList<AbstractShape *> shapes = selection::shapes();
    const bool areMedia = std::all_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->hasMedia() && webPageOf(shape->media()).isEmpty(); });
    return areMedia ? shapes : QList<AbstractShape *>();
}

// Web pages are included here, unlike in selected(), since togglePlay() has to open them.
AbstractShape *media::single()
{
    const QList<AbstractShape *> shapes = selection::shapes();
    return shapes.size() == 1 && shapes.first()->hasMedia() ? shapes.first() : nullptr;
}

bool media::canChange() { return !selected().isEmpty() && selection::mayChange(); }

// The shape must have a medium; this is not tested here.
bool media::isVideo(const AbstractShape *shape) { return shape->media()->mediaKind() == MediaVideo; }

// The first shape speaks for the whole selection. Whether the others agree with it is for areAll()
// to find out.
KMovieInformation media::playback()
{
    const QList<AbstractShape *> shapes = selected();
    if (shapes.isEmpty())
        return {};
    KEzuOperation timing(getSlideBase(shapes.first()));
    return mediaPlayback(timing, shapes.first()->id());
}

// With nothing selected the answer is true, so whoever needs at least one medium has to ask for
// that separately.
bool media::areAll(const std::function<bool(const KMovieInformation &)> &test)
{
    const QList<AbstractShape *> shapes = selected();
    if (shapes.isEmpty())
        return true;
    KEzuOperation timing(getSlideBase(shapes.first()));
    return std::all_of(shapes.begin(), shapes.end(), [&](const AbstractShape *shape) { return test(mediaPlayback(timing, shape->id())); });
}

// Applies the same change to each medium's own playback, so settings that the function leaves
// alone may go on differing between the shapes.
void media::change(const NamedText &name, const std::function<void(KMovieInformation &)> &change)
{
    const QList<AbstractShape *> shapes = selected();
    if (!canChange())
        return;
    // Asked before the step begins: events run meanwhile.
    std::vector<double> lengths;
    // One length for each shape in the order of the list; the loop in the step finds them by the
    // same index.
    for (const AbstractShape *shape : shapes)
        lengths.push_back(playedLengthOf(shape));
    selection::change(name, [&] {
        KEzuOperation timing(getSlideBase(shapes.first()));
        for (int i = 0; i < shapes.size(); ++i) {
            KMovieInformation playback = mediaPlayback(timing, shapes[i]->id());
            change(playback);
            setMediaPlayback(timing, shapes[i]->id(), isVideo(shapes[i]), playback, lengths[size_t(i)]);
        }
        // The timing of all shapes is stored at once, after the last of them was set.
        return timing.store();
    });
}

/// Shows play nothing of people's own that strangers linked, until people say here that it may be read.
static bool mayPlay(KVPresentation *presentation, const AbstractShape *shape)
{
    // Nothing is asked about a link that may already be played, or one that is lost.
    if (links::mayPlay(shape) || links::isLost(shape))
        return true;
    const QString file = links::pathOfFile(links::fileOf(shape));
    if (!Gate::ask(Asker::of(presentation), Wish::ReadFile, file, QApplication::activeWindow()))
        return false;
    // Reached only after a yes. A refusal returns before this, and togglePlay() then does nothing.
    links::letIn(shape, file);
    return true;
}

void media::togglePlay()
{
    AbstractShape *shape = single();
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    // A web page is looked for first, as it is opened by its address and has no use for the media
    // graphs. Without a single medium the address is empty and the second branch fails too.
    const QUrl page = shape ? webPageOf(shape->media()) : QUrl();
    if (!page.isEmpty())
        Gate::open(Asker::of(presentation), page.toString(), QApplication::activeWindow());
    else if (shape && presentation && mayPlay(presentation, shape))
        presentation->media().toggle(shape);
}

// True only if each selected sound starts by itself, loops, is hidden and lasts through the slides
// that are left. Nothing selected gives false, other than in areAll().
bool media::isBackgroundMusic()
{
    const QList<AbstractShape *> shapes = selected();
    ISlideBase *slide = shapes.isEmpty() ? nullptr : getSlideBase(shapes.first());
    IPresentation *presentation = selection::presentation();
    if (!slide || !presentation)
        return false;
    KEzuOperation timing(slide);
    int count = 0, index = 0;
    presentation->slides()->getCount(&count);
    // On a master the index stays 0, so the music has to last for as many slides as there are in
    // all.
    if (!slide->isMasterKind())
        slide->getIndex(&index);
    // With 10 slides and an index of 3, 7 are left: music set for 7 slides or more passes, music
    // for 6 does not.
    const int slidesLeft = count - index;
    return std::all_of(shapes.begin(), shapes.end(), [&](const AbstractShape *shape) {
        const KMovieInformation playback = mediaPlayback(timing, shape->id());
        return !isVideo(shape) && playback.startsByItself && playback.loops && playback.isHidden && playback.slides >= slidesLeft;
    });
}

/// Music that is heard behind other slides, too, is missed there.
static bool mayDeleteMusic()
{
    KVApplication *application = KVApplication::getInstance();
    const QList<AbstractShape *> shapes = selection::shapes();
    // Looks through all selected shapes rather than media::selected(), which would be empty if the
    // music were to be deleted together with a text box.
    const bool hasMusic = std::any_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) {
        if (!shape->hasMedia() || media::isVideo(shape))
            return false;
        KEzuOperation timing(getSlideBase(shape));
        const KMovieInformation playback = mediaPlayback(timing, shape->id());
        // More than one slide is enough here; the music need not last to the end as in
        // isBackgroundMusic().
        return playback.startsByItself && playback.loops && playback.isHidden && playback.slides > 1;
    });
    // The dialog comes up only if there is such music and the setting still asks for it. Any
    // answer but cancelling lets the deletion go on.
    return !hasMusic || !application->settings()->number(Setting::ShowDeleteBkgndMusicDlg) || runDialog(media::DeleteMusicDialog, nullptr) != DialogCancelled;
}

void registerMediaQuestions()
{
    setDeleteQuestion(mayDeleteMusic);
}

MediaCut media::cut()
{
    const QList<AbstractShape *> shapes = selected();
    return shapes.isEmpty() ? MediaCut() : mediaCutOf(shapes.first()->media());
}

// Gives 0 unless exactly one medium is selected, so 0 can't be taken for a measured length.
qint64 media::length()
{
    const QList<AbstractShape *> shapes = selected();
    return shapes.size() == 1 ? lengthOfMedium(shapes.first()) : 0;
}

// Changes the shape without opening a step, so it has to be called from within
// selection::change().
static HRESULT showPoster(AbstractShape *shape, const QImage &poster)
{
    drawing::Fill face;
    const HRESULT hr = makePoster(getSlideBase(shape)->getShapeTree()->drawingDataMgr(), poster, &face);
    return SUCCEEDED(hr) ? changePicture(shape, face) : hr;
}

// Works on exactly one medium. Whatever needs the player, the length and the new picture, is
// fetched before the step; the step itself only writes.
void media::setCut(const MediaCut &cut)
{
    const QList<AbstractShape *> shapes = selected();
    if (!canChange() || shapes.size() != 1)
        return;
    AbstractShape *shape = shapes.first();
    lengthOfMedium(shape); // known from now on: events run while it is asked
    QImage poster;
    // Moving only the end leaves the first picture as it is, so a new one is made only when the
    // start differs.
    if (isVideo(shape) && links::mayPlay(shape) && cut.start != mediaCutOf(shape->media()).start) { // its picture goes to whoever gets the presentation
        KMediaGraphs &graphs = KVApplication::getInstance()->activePresentation()->media();
        graphs.release(shape); // it may show what goes now
        poster = graphs.firstPicture(shape, cut);
    }
    selection::change(isVideo(shape) ? OptionsStep : trimStep, [&] {
        HRESULT hr = setMediaCut(shape->media(), cut);
        KEzuOperation timing(getSlideBase(shape));
        // Asked after the new cut has been set, since the timing needs the length that is left to
        // play.
        setMediaLength(timing, shape->id(), playedLengthOf(shape));
        if (SUCCEEDED(hr))
            hr = timing.store();
        // The poster is empty for sounds and where the start stayed the same; the shape then keeps
        // its picture.
        if (SUCCEEDED(hr) && !poster.isNull())
            showPoster(shape, poster);
        return hr;
    });
}

// The member pointer chooses between fading in and out, so one function serves both. Shapes with
// different values give nothing, which callers can tell from a fade of 0.
std::optional<float> media::fade(float MediaCut::*which)
{
    const QList<AbstractShape *> shapes = selected();
    const float first = cut().*which;
    const bool isSame = std::all_of(shapes.begin(), shapes.end(), [=](const AbstractShape *shape) { return mediaCutOf(shape->media()).*which == first; });
    return isSame ? std::optional(first) : std::nullopt;
}

/// Where the other fade and what is cut off leave room in that length.
static float fadeRoom(const AbstractShape *shape, float length, float MediaCut::*which)
{
    MediaCut cut = mediaCutOf(shape->media());
    // The fade in question must not take room from itself. With a length of 10000, 1000 cut at the
    // start, 2000 at the end and a fade-out of 1500, fading in has 5500, however long it is now.
    // Only the copy is changed.
    cut.*which = 0;
    return std::max(length - cut.start - cut.end - cut.fadeIn - cut.fadeOut, 0.f);
}

// The longest fade that fits every selected medium, which is the smallest of their rooms. It only
// reads stored lengths and asks no player, so a single unknown length leaves the answer open, as
// does an empty selection.
std::optional<float> media::longestFade(float MediaCut::*which)
{
    std::optional<float> longest;
    for (const AbstractShape *shape : selected()) {
        ZVALUE length = 0;
        shape->media()->GetProperty(MediaLength, &length);
        if (!length)
            return std::nullopt;
        // The first shape is compared with the largest float, so its own room becomes the starting
        // value.
        longest = std::min(longest.value_or(std::numeric_limits<float>::max()), fadeRoom(shape, float(length), which));
    }
    return longest;
}

void media::setMediaPropFadeValue(float MediaCut::*which, float milliseconds)
{
    const QList<AbstractShape *> shapes = selected();
    if (!canChange())
        return;
    std::vector<float> rooms;
    for (const AbstractShape *shape : shapes) // before the step: events run while lengths are asked
        rooms.push_back(fadeRoom(shape, float(lengthOfMedium(shape)), which));
    selection::change(which == &MediaCut::fadeIn ? fadeInStep : fadeOutStep, [&] {
        HRESULT hr = S_OK;
        for (int i = 0; i < shapes.size() && SUCCEEDED(hr); ++i) {
            MediaCut cut = mediaCutOf(shapes[i]->media());
            // Each medium has its own limit: of 8000 wanted, one with room for 5500 gets 5500 and
            // one with room for 9000 gets all. Negative values become 0.
            cut.*which = qBound(0.f, milliseconds, rooms[size_t(i)]);
            hr = setMediaCut(shapes[i]->media(), cut);
        }
        return hr;
    });
}

void media::setPoster(const QImage &poster)
{
    const QList<AbstractShape *> shapes = selected();
    // An empty picture is ignored, so it can't be used to take a cover away.
    if (shapes.size() == 1 && !poster.isNull())
        selection::change(coverStep, [&] { return showPoster(shapes.first(), poster); });
}
