#pragma once
// Where siblings lie when there are more or fewer of them than before.
#include <QRectF>

#include <vector>

namespace drawing::smartart {

struct Siblings {
    std::vector<QRectF> before;
    std::vector<QRectF> now; ///< as large as they are to be, those that stay at their old places
    QRectF room; ///< Null: as much as they need.
    QRectF above; ///< what they belong to, if it lies beside them
    bool keepForm = false; ///< smaller ones are smaller both ways
};

/// They go on in the line, rows or circle that they stood in, and fill the room if they did. Empty when they stood otherwise.
std::vector<QRectF> spread(const Siblings &siblings);
/// Like the rings of a target.
bool areNested(const std::vector<QRectF> &places);
/// From the first to the last on the way that leads through all, however it runs, as large as those that were there.
std::vector<QRectF> alongWay(const Siblings &siblings);

}
