#pragma once
// Columns in space: what one sees of boxes, cylinders, cones and pyramids.
#include <QPolygonF>

#include <cmath>
#include <vector>

namespace chart {

struct SolidFace {
    QPolygonF outline;
    int shade; ///< percent of black over the fill
    bool isCurved = false; ///< the shade grows from one side to the other
};

/// The points lie in the middle of the front edges.
struct Solid {
    QPointF from, to;
    QPointF across, depth; ///< of its base where it is widest
    double widthFrom = 1, widthTo = 1; ///< shares of these at the two ends
    bool round = false;
    bool isFromCovered = false; ///< by the bar that it goes on from

    bool isBox() const { return !round && widthFrom == 1 && widthTo == 1; }
    bool isUpright() const { return std::abs((to - from).y()) >= std::abs((to - from).x()); }
    /// In the order in which they are painted.
    std::vector<SolidFace> faces() const;
};

}
