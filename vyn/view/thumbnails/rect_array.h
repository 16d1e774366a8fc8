#pragma once
// Where the items of a pane lie that shows slides as a grid, with or without sections.
#include <QRectF>

#include <vector>

/// What a point hits, and where it lies against that item or header: nine fields around and on it.
struct RectHitResult {
    enum Position {
        AboveLeft = 1,
        Above = 2,
        AboveRight = 4,
        Left = 8,
        Inside = 16,
        Right = 32,
        BelowLeft = 64,
        Below = 128,
        BelowRight = 256,
        AnyAbove = AboveLeft | Above | AboveRight,
        AnyBeside = Left | Inside | Right,
        AnyBelow = BelowLeft | Below | BelowRight,
    };
    int index = -1; ///< of the item, or of the section
    int position = 0; ///< 0: nothing is there
    bool isSlide = true; ///< else a section header
};

/// Keeps what one item looks like and computes all places from that, so nothing has to be brought up to date. Items,
/// rows, columns and sections count from 0.
class KRectArray {
public:
    enum Hit { Found = 0, AboveSections = 1, BelowSections = 2 };

    struct Section {
        int slideCount = 0;
        bool expanded = true; ///< else only its header shows
    };

    QRectF item; ///< its size; x and y are the gaps on each side
    double below = 0; ///< gap under an item
    double marginX = 0, marginY = 0;
    double extraWidth = 0;
    int count = 0, columns = 1;
    std::vector<bool> smallRows; ///< rows with smaller items, such as layouts under their master
    std::vector<Section> sections;
    QRectF header; ///< its size; x from the margin, y the gap above and below

    static constexpr double SmallItem = 0.8;

    int rows() const;
    double rowPitch() const { return item.y() + item.height() + below; }
    double columnPitch() const { return 2 * item.x() + item.width(); }
    /// From the top of the grid. Closed sections have no height, their rows lie at the end of their header.
    double rowOffset(int row) const;
    QRectF itemRect(int index) const;
    /// With the gaps.
    QRectF cellRect(int index) const;
    QRectF sectionHeaderRect(int section) const;
    QRectF sectionHeaderCellRect(int section) const;
    QSizeF totalSize() const;

    struct Range {
        int first = 0, count = 0;
        int end() const { return first + count; }
    };
    /// Items that meet the area, and those of closed sections between them.
    Range visibleRange(const QRectF &area) const;
    /// Points beside the grid count as lying at its edge. Index is the count below the last item of a grid without
    /// sections.
    Hit hitTest(QPointF point, RectHitResult *out) const;

    void indexToRowColumn(int index, int *row, int *column) const;
    bool isItemVisible(int index) const;
    int FirstSlideOfSection(int section) const;
    /// -1 behind the last one.
    int SectionOfItem(int index) const;

private:
    bool isSmall(int row) const { return row < int(smallRows.size()) && smallRows[size_t(row)]; }
    int rowsFor(int items) const { return (items + columns - 1) / columns; }
    int rowsOf(const Section &section) const { return rowsFor(section.slideCount); }
    double headerPitch() const { return 2 * header.y() + header.height(); }
};
