#pragma once
#include <QRectF>

class AbstractLayerControl;
class KVPane;
class QDomElement;

// How recordings name the layer that the mouse was for, so that it is found again in another window, at another zoom
// and with other fonts.

/// Which kind of layer it is, and in which shape or cell it lies.
void _recordUilLayer(AbstractLayerControl *control, const QPointF &point, QDomElement &element);
/// Null for the pane itself. isMissing: the recording names a shape that isn't there.
AbstractLayerControl *_findLayerControl(KVPane *pane, const QDomElement &element, bool *isMissing);
/// The recorded point, or where the part of a chart lies today that it hit.
QPointF pointIn(AbstractLayerControl *control, const QDomElement &element);
/// Of the slide that a PaneHit's target names, or lies behind; twips of the pane.
bool thumbnailRect(KVPane *pane, int target, QRectF *out);
