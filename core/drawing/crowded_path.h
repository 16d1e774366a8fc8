#pragma once
class QBrush;
class QPainter;
class QPainterPath;
class QPen;

namespace drawing {

/// Whether the path crosses its rows of pixels so often that painters, which seek their way through each row, take long:
/// a line through thousands of values.
bool isCrowded(const QPainter *painter, const QPainterPath &path);

/// As QPainter does it with smooth edges, in a time that only grows with the path's length.
void fillCrowded(QPainter *painter, const QPainterPath &path, const QBrush &brush);
void strokeCrowded(QPainter *painter, const QPainterPath &path, const QPen &pen);

}
