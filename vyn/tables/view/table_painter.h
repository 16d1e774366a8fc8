#pragma once
#include "core/drawing/fetcher.h"
#include "core/drawing/fill_painter.h"
#include "vyn/tables/styles/table_properties.h"

#include <array>
#include <map>

class QPainter;
namespace drawing {
class IThemeAgent;
}

namespace objtable {

class TableVisual;

/// Paints fills and lines of a table; each line once, neighbours with the same line as one stroke.
class TableRenderer {
public:
    TableRenderer(const TableVisual *visual, drawing::IThemeAgent *theme);

    void paint(QPainter *painter);
    /// For people who work in the table: what they selected, over the fills, and where cells end that have no lines.
    void showWork(const KObjTableCellRange &cells, bool withGuides) { m_highlight = cells, m_hasGuides = withGuides; }

private:
    struct CellOutlineRenderModel {
        CellPart part;
        KObjTableCellRange from; ///< the places along which it runs
        drawing::OutlineFetcher line;
    };
    void paintBackground(QPainter *painter);
    void paintFill(QPainter *painter, const KObjTableCellRange &area);
    void addLines(const KObjTableCellRange &area);
    void addLine(CellPart part, int row, int column);
    void addGuide(CellPart part, int row, int column);
    drawing::OutlineFetcher look(const LineProp &line) const;
    QPainterPath pathOf(const CellOutlineRenderModel &stroke) const;

    const TableVisual *m_visual;
    const TableGraphic *m_table;
    drawing::IThemeAgent *m_theme;
    TableProperties m_look;
    /// Of one colour or pattern. Painted one by one, neighbours would let what is below shine through between them.
    struct CellFillRenderModel {
        drawing::FillFetcher fill;
        std::vector<QRectF> places;
    };
    std::map<std::array<uint32_t, 3>, CellFillRenderModel> m_sameCells; ///< by pattern and colours
    std::vector<CellOutlineRenderModel> m_strokes;
    /// Strokes that may go on, by part, line of the grid and where they end.
    std::map<std::array<int, 3>, size_t> m_ends;
    KObjTableCellRange m_highlight;
    bool m_hasGuides = false;
    QPainterPath m_guides;
};

}
