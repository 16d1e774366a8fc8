#include "vyn/commands/media/playback.h"

#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_lookup.h"

using drawing::AbstractShape;

namespace {
const NamedText changeStep { "vyn_ezubean", "Media Playback", "EZU_MEDIA_PLAYBACK" };
const NamedText trimStep { "vyn_ezubean", "Trim Video", "EZU_MEDIA_TRIMVIDEO" };
}

QList<AbstractShape *> media::selected()
{
    const QList<AbstractShape *> shapes = selection::shapes();
    const bool areMedia = std::all_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->hasMedia() && webPageOf(shape->media()).isEmpty(); });
    return areMedia ? shapes : QList<AbstractShape *>();
}

bool media::canChange() { return !selected().isEmpty() && !isActiveDocumentReadOnly(); }

bool media::isVideo(const AbstractShape *shape) { return shape->media()->mediaKind() == MediaVideo; }

static qint64 lengthOf(const AbstractShape *shape) { return lengthOfMedium(shape->media(), shape->media()->text(MediaLink)); }

MediaPlayback media::playback()
{
    const QList<AbstractShape *> shapes = selected();
    if (shapes.isEmpty())
        return {};
    SlideTiming timing(getSlideBase(shapes.first()));
    return mediaPlayback(timing, shapes.first()->id());
}

void media::change(const std::function<void(MediaPlayback &)> &change)
{
    const QList<AbstractShape *> shapes = selected();
    if (!canChange())
        return;
    KTransToolGuard step(selection::transactionTool(), changeStep);
    SlideTiming timing(getSlideBase(shapes.first()));
    for (const AbstractShape *shape : shapes) {
        MediaPlayback playback = mediaPlayback(timing, shape->id());
        change(playback);
        setMediaPlayback(timing, shape->id(), isVideo(shape), playback, double(lengthOf(shape)));
    }
    step.done = SUCCEEDED(timing.store());
}

MediaCut media::cut()
{
    const QList<AbstractShape *> shapes = selected();
    return shapes.isEmpty() ? MediaCut() : mediaCutOf(shapes.first()->media());
}

qint64 media::length()
{
    const QList<AbstractShape *> shapes = selected();
    return shapes.size() == 1 ? lengthOf(shapes.first()) : 0;
}

void media::setCut(const MediaCut &cut)
{
    const QList<AbstractShape *> shapes = selected();
    if (!canChange() || shapes.size() != 1)
        return;
    KTransToolGuard step(selection::transactionTool(), trimStep);
    step.done = SUCCEEDED(setMediaCut(shapes.first()->media(), cut));
}
