#pragma once
#include <cstdint>

class QBrush;
class QPainter;
class QPainterPath;
class QPen;

namespace drawing {

/// Microseconds that the functions below take for a path that crosses its rows of pixels very often, as a line through thousands
/// of values does: painters, which seek their way through each row, take long there. 0 for others.
int64_t workIfCrowded(const QPainter *painter, const QPainterPath &path);

/// As QPainter does it with smooth edges, in a time that only grows with the path's length.
void fillCrowded(QPainter *painter, const QPainterPath &path, const QBrush &brush);
void strokeCrowded(QPainter *painter, const QPainterPath &path, const QPen &pen);
/// How often the pen repeats its dashes along the path, about; 0 for solid lines.
double dashCount(const QPainterPath &path, const QPen &pen);
/// The edges of a line that is wider than its bends cross each other as often, though the path itself is short, and so do the
/// dashes of one that has thousands. False: painters may paint it.
bool strokeIfCrowded(QPainter *painter, const QPainterPath &path, const QPen &pen);

}
