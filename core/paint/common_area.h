#pragma once
#include <QPainterPath>

namespace zpt {

/// What two outlines cover together. QPainterPath::intersected crashes where one is a rectangle and nothing of the other is left after a cut at one of its edges.
QPainterPath commonArea(const QPainterPath &a, const QPainterPath &b);

}
