/*
 * Maps points between two nested layers and finds the root of a chain of controls. Both mappings
 * build on the one transform from the inner visual out to the outer, used as it is or inverted.
 */
#include "vyn/model/shapes/layer_points.h"

#include "core/layer/layer_control.h"
#include "core/layer/visual.h"

#include <QTransform>

// The flag is needed because a missing layer yields an identity transform, which could also be a
// real result.
static QTransform wayOut(AbstractLayerControl *inner, AbstractLayerControl *outer, bool *exists)
{
    const AbstractVisual *from = inner && outer ? inner->getVisual() : nullptr;
    *exists = from != nullptr;
    return from ? from->calcTransFromCurrent2AncestorVisual(outer->getVisual()) : QTransform();
}

QPointF MapPt2SubLayer(AbstractLayerControl *inner, AbstractLayerControl *outer, const QPointF &point)
{
    bool exists = false;
    const QTransform way = wayOut(inner, outer, &exists);
    // A transform that can't be inverted gives identity here, so the point comes back unchanged.
    return exists ? way.inverted().map(point) : QPointF();
}

QPointF MapPt2SupLayer(AbstractLayerControl *outer, AbstractLayerControl *inner, const QPointF &point)
{
    bool exists = false;
    const QTransform way = wayOut(inner, outer, &exists);
    return exists ? way.map(point) : QPointF();
}

AbstractLayerControl *GetRootLayerControl(AbstractLayerControl *control)
{
    while (control && control->getSupLayerControl())
        control = control->getSupLayerControl();
    return control;
}
