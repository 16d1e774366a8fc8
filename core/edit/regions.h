#pragma once
#include <QPainterPath>

#include <vector>

namespace drawing {

class AreaWork;

/// What several outlines cover together.
struct PainterPathWithDepth {
    QPainterPath path;
    int depth = 1; ///< how many of them cover it
};

/// One for every choice of outlines that have an area in common. No two overlap, and together they are all outlines.
std::vector<PainterPathWithDepth> regionsOf(const std::vector<QPainterPath> &outlines, AreaWork &work);
/// Islands apart. A hole stays with what surrounds it.
std::vector<QPainterPath> splitIntoPieces(const QPainterPath &path, AreaWork &work);
/// Cutting makes many short lines of a curve; this makes curves of them again. All outlines are closed.
QPainterPath smoothPolylines(const QPainterPath &path);

}
