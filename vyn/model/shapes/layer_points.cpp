#include "vyn/model/shapes/layer_points.h"

#include "core/layer/layer_control.h"
#include "core/layer/visual.h"

#include <QTransform>

static QTransform wayOut(AbstractLayerControl *inner, AbstractLayerControl *outer, bool *exists)
{
    const AbstractVisual *from = inner && outer ? inner->getVisual() : nullptr;
    *exists = from != nullptr;
    return from ? from->calcTransFromCurrent2AncestorVisual(outer->getVisual()) : QTransform();
}

