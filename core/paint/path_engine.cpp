/*
 * Collects the clip areas of the painter in device units and keeps their common area until the
 * clipping changes, so that repeated drawing under one clip works it out once.
 */
#include "core/paint/path_engine.h"

#include "core/paint/common_area.h"

#include <private/qpainter_p.h>

void zpt::PathEngine::updateState(const QPaintEngineState &state)
{
    if (state.state() & (DirtyClipPath | DirtyClipRegion))
        m_clip.reset();
}

std::vector<QPainterPath> zpt::PathEngine::clips() const
{
    std::vector<QPainterPath> clips;
    for (const QPainterClipInfo &clip : QPainterPrivate::get(painter())->state->clipInfo) {
        // Any operation but an intersection makes the earlier areas void: a replacement starts
        // anew with its own, and NoClip leaves none.
        if (clip.operation != Qt::IntersectClip)
            clips.clear();
        QPainterPath area = clip.path;
        if (clip.clipType == QPainterClipInfo::RegionClip)
            area.addRegion(clip.region);
        else if (clip.clipType != QPainterClipInfo::PathClip)
            area.addRect(clip.clipType == QPainterClipInfo::RectClip ? QRectF(clip.rect) : clip.rectf);
        if (clip.operation != Qt::NoClip)
            clips.push_back(clip.matrix.map(area));
    }
    return clips;
}

const QPainterPath &zpt::PathEngine::clip() const
{
    if (!m_clip) {
        const std::vector<QPainterPath> all = clips();
        // Without any area the result is an empty path, so callers have to know that clipping is
        // on.
        m_clip = all.empty() ? QPainterPath() : all.front();
        for (size_t i = 1; i < all.size(); ++i)
            m_clip = commonArea(*m_clip, all[i]);
    }
    return *m_clip;
}
