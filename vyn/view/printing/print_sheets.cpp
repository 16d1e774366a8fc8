/*
 * Divides a printed page into cells and places the slides in them. A table gives rows and columns
 * for the number of slides, margins and gaps are taken off as shares of the paper, and
 * fitRectToAspect shrinks each cell to the shape of the slide.
 */
#include "vyn/view/printing/print_sheets.h"

#include <utility>

QRectF fitRectToAspect(const QRectF &box, const QSizeF &aspect)
{
    // A 4:3 slide in a box of 100 x 100 becomes 100 x 75 and starts 12.5 below the top of the box.
    const QSizeF size = aspect.scaled(box.size(), Qt::KeepAspectRatio);
    return { box.center() - QPointF(size.width(), size.height()) / 2, size };
}

std::vector<QRectF> layoutHandoutPage(const HandoutSheet &sheet)
{
    struct Grid {
        int slides, rows, columns; ///< on an upright page
    };
    constexpr Grid Grids[] = { { 1, 1, 1 }, { 2, 2, 1 }, { 3, 3, 2 }, { 4, 2, 2 }, { 6, 3, 2 }, { 9, 3, 3 } };
    const Grid *found = nullptr;
    for (const Grid &grid : Grids) {
        if (grid.slides == sheet.slidesPerPage)
            found = &grid;
    }
    if (!found)
        return {};
    int rows = found->rows, columns = found->columns;
    // Only the grid turns here. The paper is measured as given, so its sides must already be those
    // of the turned page.
    if (sheet.landscape)
        std::swap(rows, columns);

    const bool wide = sheet.paper.width() > sheet.paper.height();
    const QSizeF used = !sheet.fillPage ? QSizeF(0.85, 0.8) : wide ? QSizeF(0.97, 0.92) : QSizeF(0.96, 0.9);
    const QSizeF area(sheet.paper.width() * used.width(), sheet.paper.height() * used.height());
    const QPointF corner((sheet.paper.width() - area.width()) / 2, (sheet.paper.height() - area.height()) / 2);

    // Less room between slides in the direction in which they are short of it.
    constexpr double Gaps[2][3][2] = { { { 0.1, 0.1 }, { 0.1, 0.05 }, { 0.05, 0.1 } },
        { { 0.01, 0.01 }, { 0.02, 0.01 }, { 0.01, 0.02 } } };
    const bool wideArea = area.width() > area.height(), wideSlide = sheet.slide.width() > sheet.slide.height();
    const auto &gaps = Gaps[sheet.fillPage][wideArea == wideSlide ? 0 : wideArea ? 1 : 2];
    const double gapX = area.width() * gaps[0], gapY = area.height() * gaps[1];
    // Gaps lie only between cells: an area 100 wide with 2 columns and a gap of 10 gives cells 45
    // wide.
    const QSizeF cell((area.width() - (columns - 1) * gapX) / columns, (area.height() - (rows - 1) * gapY) / rows);

    // The slides of three stand in one line, their notes in the other.
    const bool alongRows = sheet.slidesPerPage == 3 ? sheet.landscape : sheet.slidesPerPage < 4 || sheet.rowsFirst;
    std::vector<QRectF> places;
    for (int i = 0; i < rows * columns; ++i) {
        // Three slides on an upright page fill 3 rows downwards: 0 to 2 stand on the left, 3 to 5
        // beside them for notes.
        const int row = alongRows ? i / columns : i % rows, column = alongRows ? i % columns : i / rows;
        const QPointF at = corner + QPointF(column * (cell.width() + gapX), row * (cell.height() + gapY));
        places.push_back(fitRectToAspect({ at, cell }, sheet.slide));
    }
    return places;
}
