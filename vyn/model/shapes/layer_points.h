#pragma once
#include <QPointF>

class AbstractLayerControl;

// Between the coordinates of two layers of which one lies in the other; (0, 0) when one is missing.
QPointF MapPt2SubLayer(AbstractLayerControl *inner, AbstractLayerControl *outer, const QPointF &point);
QPointF MapPt2SupLayer(AbstractLayerControl *outer, AbstractLayerControl *inner, const QPointF &point);
/// The topmost control above this one.
AbstractLayerControl *GetRootLayerControl(AbstractLayerControl *control);
