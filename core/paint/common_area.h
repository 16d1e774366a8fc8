#pragma once
#include <QPainterPath>

namespace zpt {

/// What two outlines cover together. QPainterPath::intersected crashes where one is a rectangle and nothing of the other is left after a cut at one of its edges.
QPainterPath commonArea(const QPainterPath &a, const QPainterPath &b);

/// To work out what two areas have in common, or only one of them, takes as long as their lines cross, and those of scribbles and hatchings all do. Words
/// and maps have as many lines, which hardly meet.
bool crossWithoutEnd(const QPainterPath &a, const QPainterPath &b = {});

}
