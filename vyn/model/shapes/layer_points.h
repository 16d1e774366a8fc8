#pragma once
#include <QPointF>

class AbstractLayerControl;

