/*
 * Plays the videos and sounds of a presentation through graphs that the player module creates, and
 * puts their pictures on the slide. An entry in m_played ties a shape to its graph, its current
 * picture and the link it was made from; if the link has changed since, the entry is stale and
 * find() no longer returns it. Creation hands the graph a callback that passes its picture to the
 * shape's visuals and emits changed(). Entries are added only once their graph exists, which the
 * loops over m_played rely on.
 */
#include "vyn/application/media/media_graphs.h"

#include "core/base/module_loader.h"
#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "core/layer/context.h"
#include "vyn/animation/presets/media_playback.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/visuals/shape_visual.h"

#include <algorithm>

using drawing::AbstractShape;

KMediaGraphs::KMediaGraphs(KVPresentation *presentation)
    : m_presentation(presentation)
{
}

KMediaGraphs::~KMediaGraphs()
{
    for (const auto &played : m_played)
        played->graph->Stop();
}

KMediaGraphs::Played *KMediaGraphs::playedOf(const AbstractShape *shape) const
{
    // A null shape must match nothing: entries whose shape has gone hold null, too. The link isn't
    // compared here, so stale entries are found as well.
    const auto found = std::find_if(m_played.begin(), m_played.end(), [shape](const auto &played) { return shape && played->shape.get() == shape; });
    return found == m_played.end() ? nullptr : found->get();
}

IKMediaGraph *KMediaGraphs::find(const AbstractShape *shape) const
{
    const Played *played = playedOf(shape);
    return played && shape->media() && shape->media()->text(MediaLink) == played->link ? played->graph.get() : nullptr;
}

MediaSettings KMediaGraphs::settingsOf(const AbstractShape *shape)
{
    // Volume, mute, loop and rewind come from the slide's timing, the cut from the media itself. A
    // volume of 0.5 becomes 50.
    KEzuOperation timing(getSlideBase(shape));
    const KMovieInformation playback = mediaPlayback(timing, shape->id());
    constexpr double Percent = 100;
    return { qRound(playback.volume * Percent), playback.isMuted, playback.loops, playback.rewinds, mediaCutOf(shape->media()) };
}

/// Stays loaded: what plays is made of its code.
template <class Entry> static Entry *playerEntry(const char *name)
{
    static KModule player(QStringLiteral("player"));
    return player.load() ? player.resolve<Entry>(name) : nullptr;
}

QString KMediaGraphs::folder() const
{
    zbase::tv_bstr folder;
    m_presentation->get_Path(folder.put());
    return folder.toQString();
}

QImage KMediaGraphs::firstPicture(const AbstractShape *video, const MediaCut &cut) const
{
    // Only the cut is set. This picture needs no graph and leaves m_played as it is; without the
    // player module it stays null.
    MediaRequest request { video->media(), folder() };
    request.settings.cut = cut;
    QImage picture;
    if (auto *entry = playerEntry<FirstPictureEntry>("_pl_FirstPicture"))
        entry(&request, &picture);
    return picture;
}

IKMediaGraph *KMediaGraphs::getShapeMediaGraph(AbstractShape *shape)
{
    if (IKMediaGraph *known = find(shape))
        return known;
    // find() has turned down a stale entry, but release() still sees it. Without this the shape
    // would get a second entry while the old graph played on.
    release(shape); // what it led to before
    // Those whose shapes have gone go, too.
    m_played.erase(std::remove_if(m_played.begin(), m_played.end(), [](const auto &played) { return !played->shape.get(); }), m_played.end());
    auto *entry = shape->media() ? playerEntry<MediaGraphEntry>("_pl_CreateMediaGraph") : nullptr;
    if (!entry)
        return nullptr;
    const auto played = std::make_shared<Played>();
    played->shape = shape;
    played->link = shape->media()->text(MediaLink);
    // The callback holds its entry weakly, since the entry owns the graph; after release() it
    // finds nothing and does nothing.
    const MediaRequest request { shape->media(), folder(), settingsOf(shape), [this, own = std::weak_ptr<Played>(played)] {
                                    // Whoever holds the graph still hears how it stops.
                                    if (const std::shared_ptr<Played> still = own.lock()) {
                                        // The graph is still null if the callback comes while it
                                        // is being created.
                                        showPicture(still.get(), still->graph ? still->graph->GetPicture() : QImage());
                                        Q_EMIT changed();
                                    }
                                } };
    // On failure the entry dies here, before it reaches the list.
    if (FAILED(entry(&request, played->graph.put())))
        return nullptr;
    m_played.push_back(played);
    return m_played.back()->graph.get();
}

void KMediaGraphs::toggle(AbstractShape *shape)
{
    // Has to be asked before the next line, after which the graph is known and would be resumed
    // instead of run.
    const bool isNew = !find(shape);
    IKMediaGraph *graph = getShapeMediaGraph(shape);
    if (!graph)
        return;
    if (isNew)
        graph->Run();
    else if (graph->GetState() == IKMediaGraph::Playing)
        graph->Pause();
    else
        graph->Resume();
    Q_EMIT changed();
}

void KMediaGraphs::pauseAll()
{
    for (const auto &played : m_played) {
        if (played->graph->GetState() == IKMediaGraph::Playing)
            played->graph->Pause();
    }
}

void KMediaGraphs::release(const AbstractShape *shape)
{
    Played *played = playedOf(shape);
    if (!played)
        return;
    played->graph->Stop();
    // Comes before the entry is erased, because the visuals were given the address of its picture.
    showPicture(played, {});
    m_played.erase(std::find_if(m_played.begin(), m_played.end(), [played](const auto &own) { return own.get() == played; }));
    // Sent after the erasing, so listeners that call find() get null.
    Q_EMIT changed();
}

void KMediaGraphs::updateSettings(AbstractShape *shape)
{
    IKMediaGraph *graph = find(shape);
    if (!graph)
        return;
    const MediaSettings now = settingsOf(shape), before = graph->GetSettings();
    // A graph hears only of real differences. Shapes without one get their settings when it is
    // created.
    if (now.volume != before.volume || now.isMuted != before.isMuted || now.loops != before.loops || now.rewinds != before.rewinds || !(now.cut == before.cut))
        graph->SetSettings(now);
}

void KMediaGraphs::showPicture(Played *played, const QImage &picture)
{
    // Stored before the visuals are told, as they are handed a pointer to this member and not to
    // the argument.
    played->picture = picture.isNull() ? zpt::VariantImage() : zpt::VariantImage::fromImage(picture);
    AbstractShape *shape = played->shape.get();
    if (!shape)
        return;
    // Where people have moved on to the thumbnails, it isn't the active one.
    for (const AbstractModel::ViewVisual &view : shape->visuals()) {
        const int kind = view.context->getLayoutType();
        auto *visual = kind == SlideView || kind == MasterView ? dynamic_cast<VynIndividualShapeVisual *>(view.visual) : nullptr;
        if (!visual)
            continue;
        visual->updateVideoCurrentFrame(picture.isNull() ? nullptr : &played->picture);
        visual->markRedrawDirty(RedrawContent);
    }
}
