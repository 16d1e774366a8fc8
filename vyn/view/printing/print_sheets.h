#pragma once
// Where slides lie on printed pages.
#include <QRectF>

#include <vector>

struct HandoutSheet {
    QSizeF paper, slide; ///< one unit for both
    int slidesPerPage = 1; ///< 1, 2, 3, 4, 6 or 9
    bool landscape = false;
    bool rowsFirst = true; ///< for 4 and more: slides run along the rows
    bool fillPage = false; ///< with small margins
};

/// The places of the slides in their order; with three of them, the lines for notes beside each follow. Empty for other
/// numbers.
std::vector<QRectF> layoutHandoutPage(const HandoutSheet &sheet);
/// As large as fits, in the middle.
QRectF fitRectToAspect(const QRectF &box, const QSizeF &aspect);
