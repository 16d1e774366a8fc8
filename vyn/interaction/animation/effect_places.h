#pragma once
#include "vyn/animation/model/motion_path.h"

#include <QPolygonF>

#include <vector>

class KEzuEffect;
class SlideVisual;
namespace drawing {
class ShapeVisual;
}

/// Where an effect's target lies, in twips of the slide; its path leads from the centre. shape: how the target's shape is
/// seen. Null when it isn't.
QRectF placeOf(const KEzuEffect &effect, const drawing::ShapeVisual *shape);
QRectF placeOf(const KEzuEffect &effect, const SlideVisual *slide);
/// The same of the whole shape, when it moves only some of it.
QRectF placeOfShape(const KEzuEffect &effect, const SlideVisual *slide);
/// Its corners; a turned shape has a turned frame.
QPolygonF frameOf(const KEzuEffect &effect, const SlideVisual *slide);
/// Some paragraphs of it, both included.
QRectF placeOfParagraphs(const drawing::ShapeVisual *shape, int first, int last);

/// The motion paths of a slide where people see them, in its twips.
struct KMotionPathObject {
    int id = 0; ///< of the effect
    TurnedPath path {};
    QPointF origin {}; ///< where its target is
};
using KEzuPathObjectList = std::vector<KMotionPathObject>;
KEzuPathObjectList placedPaths(const SlideVisual *slide);
