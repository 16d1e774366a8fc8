/*
 * Works out where the targets of animation effects lie on a slide and places their motion paths
 * there. An effect leads to its shape, the shape to its visual in the slide's context, and that to
 * a rectangle or polygon in slide coordinates. Effects on single paragraphs use the bounds of
 * their text instead of the shape. Missing or hidden shapes give an empty place, and their paths
 * are left out.
 */
#include "vyn/interaction/animation/effect_places.h"

#include "core/drawing/shape.h"
#include "core/drawing/shape_visual.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/animation/model/effect_times.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/animation/presets/preset_effects.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/visuals/slide_visual.h"

QRectF placeOfParagraphs(const drawing::ShapeVisual *shape, int first, int last)
{
    const AbstractVisual *slide = shape->findStableCoordinateVisual();
    if (drawing::AbstractTextframeVisual *text = shape->textFrameVisual()) {
        const AnimatedParagraphs paragraphs = paragraphsOf(shape->coreShape());
        TxBeanGCPRange range;
        // Every paragraph counts one character more for its end. With texts of 5, 3 and 4
        // characters, first 1 and last 2 give start 6 and length 4 + 5 = 9. A last beyond the end
        // is cut off by the size.
        for (int i = 0; i < int(paragraphs.size()) && i <= last; ++i)
            (i < first ? range.start : range.length) += paragraphs[size_t(i)].text.size() + 1;
        RECT rect;
        // If the text can't give a rectangle, the whole shape is used, as for shapes without text.
        if (SUCCEEDED(text->getTxtRangeRect(&range, true, &rect, 0, false)))
            return text->calcTransFromCurrent2AncestorVisual(slide).mapRect(QRectF(rect.left, rect.top, rect.width(), rect.height()));
    }
    return shape->calcTransFromCurrent2AncestorVisual(slide).mapRect(shape->rect());
}

/// Null when nobody sees it.
static const drawing::ShapeVisual *visualOf(const KEzuEffect &effect, const SlideVisual *slide)
{
    drawing::AbstractShape *shape = shapeOf(slide->getCoreSlide(), effect);
    const auto *visual = shape ? dynamic_cast<const drawing::ShapeVisual *>(shape->getVisual(slide->getContext())) : nullptr;
    return visual && !visual->isHidden() ? visual : nullptr;
}

static QPolygonF cornersOf(const drawing::ShapeVisual *shape)
{
    // Maps a polygon and not a rectangle, because a mapped rectangle would lose the rotation.
    return shape->calcTransFromCurrent2AncestorVisual(shape->findStableCoordinateVisual()).map(QPolygonF(shape->rect()));
}

QRectF placeOf(const KEzuEffect &effect, const drawing::ShapeVisual *shape)
{
    if (!shape || shape->isHidden())
        return {};
    const EffectTarget target = effect.target();
    // A negative first paragraph means that the effect moves the whole shape.
    return target.firstParagraph < 0 ? cornersOf(shape).boundingRect() : placeOfParagraphs(shape, target.firstParagraph, target.lastParagraph);
}

QRectF placeOf(const KEzuEffect &effect, const SlideVisual *slide)
{
    return placeOf(effect, visualOf(effect, slide));
}

QRectF placeOfShape(const KEzuEffect &effect, const SlideVisual *slide)
{
    const drawing::ShapeVisual *shape = visualOf(effect, slide);
    return shape ? cornersOf(shape).boundingRect() : QRectF();
}

QPolygonF frameOf(const KEzuEffect &effect, const SlideVisual *slide)
{
    const drawing::ShapeVisual *shape = visualOf(effect, slide);
    // Only a whole shape keeps its turned corners; paragraphs get an upright frame.
    return shape && effect.target().firstParagraph < 0 ? cornersOf(shape) : QPolygonF(placeOf(effect, shape));
}

KEzuPathObjectList placedPaths(const SlideVisual *slide)
{
    KEzuPathObjectList paths;
    const QSizeF size = slide->rect().size();
    const auto timing = timingOf(slide->getCoreSlide());
    for (const KEzuSequence &sequence : timing->sequences) {
        for (const KEzuEffect &effect : sequence.effects) {
            const TurnedPath path = effect.hasOwnPath() ? effect.turnedPath() : TurnedPath();
            // Effects without a path of their own have an empty one here. Fewer than two elements
            // draw no line, so the target isn't looked up for them.
            const QRectF place = path.way.elementCount() < 2 ? QRectF() : placeOf(effect, slide);
            if (place.isNull())
                continue;
            const QPointF origin = place.center();
            // Path points are fractions of the slide, measured from the target's centre. On a
            // slide of 10000 by 5000 with the centre at (3000, 2000), the point (0.5, 0.2) lands
            // at (8000, 3000).
            paths.push_back({ effect.id(), path.mapped(QTransform(size.width(), 0, 0, size.height(), origin.x(), origin.y())), origin });
        }
    }
    return paths;
}
