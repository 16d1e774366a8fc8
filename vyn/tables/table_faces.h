#pragma once
// A table for add-ins and filters, which ask the automation objects of tables and cells for these faces.
// Rows and columns count from 0; ends are exclusive. Each change is an undo step.
#include "core/base/unknown.h"
#include "core/drawing/api_factory.h"
#include "core/drawing/outline.h"
#include "core/drawing/shape_prop_table.h"
#include "vyn/tables/model/cell_range.h"

#include <QRect>

struct IKObjTable;
struct IKTextFrame;
namespace oldapi {
struct ZavTextRange2;
}
namespace vynoldapi {
struct TextRange;
}

/// A merged cell is one, wherever it is asked for.
struct IKObjTableCell : IUnknown {
    /// In the table, twips.
    virtual HRESULT GetBounds(QRect &bounds) = 0;
    virtual HRESULT GetPos(unsigned &row, unsigned &column) = 0;
    virtual HRESULT GetRange(KObjTableCellRange &area) = 0;
    virtual BOOL IsEmptyText() = 0;
    virtual BOOL IsEqual(IKObjTableCell *other) = 0;
    /// From this cell to the other one; false when that lies in another table.
    virtual BOOL GetDistance(IKObjTableCell *other, int &rows, int &columns) = 0;
    virtual HRESULT GetTextRange2(oldapi::ZavTextRange2 **out) = 0;
    /// As it is seen.
    virtual drawing::Fill GetFill() = 0;
    virtual HRESULT SetFill(const drawing::Fill &fill) = 0;
    /// border: an oldapi::VyBorderType.
    virtual drawing::Outline GetLine(int border) = 0;
    virtual HRESULT SetLine(int border, const drawing::Outline &line) = 0;
    /// index: an oldapi::VyBorderType for colours of lines, the number of a gradient's stop from 1.
    virtual drawing::Color GetColor(drawing::ApiColorKind kind, int index) = 0;
    virtual HRESULT SetColor(drawing::ApiColorKind kind, int index, const drawing::Color &color) = 0;
    /// Of the fill that the cell itself has, as old files number it (PropFilled and the like).
    virtual ZVALUE GetProperty(uint32_t id) = 0;
    // Of the lines across the cell: PropLine, PropLineWidth, PropLineDash.
    virtual ZVALUE GetDiagDownProps(uint32_t id) = 0;
    virtual HRESULT SetDiagDownProps(uint32_t id, ZVALUE value) = 0;
    virtual ZVALUE GetDiagUpProps(uint32_t id) = 0;
    virtual HRESULT SetDiagUpProps(uint32_t id, ZVALUE value) = 0;
    /// Borrowed; null for a cell that never had text.
    virtual IKTextFrame *GetTextFrame() = 0;
    virtual HRESULT GetTextRange(vynoldapi::TextRange **out) = 0;
    /// Another reference to the same cell.
    virtual HRESULT Clone(IKObjTableCell **out) = 0;
};
Z_IID(IKObjTableCell, "1EDA160E-8116-4469-BF4A-6BCA1BF220D7")

/// The cells as they were when it was made.
struct IKObjTableCellEnum : IUnknown {
    /// Without a reference; null at the end.
    virtual IKObjTableCell *Current() = 0;
    /// E_FAIL when there is no further one.
    virtual HRESULT Next() = 0;
    virtual BOOL AtEnd() = 0;
    virtual void Reset() = 0;
    virtual int Count() = 0;
};
Z_IID(IKObjTableCellEnum, "BA762FBF-3D19-479F-B024-06B919C2460E")

struct IKObjTable : IUnknown {
    virtual HRESULT GetCell(unsigned row, unsigned column, IKObjTableCell **out) = 0;
    /// Row by row; null: all cells.
    virtual HRESULT CreateCellEnum(IKObjTableCellEnum **out, const KObjTableCellRange *range) = 0;
    virtual unsigned GetRowCount() = 0;
    virtual unsigned GetColCount() = 0;
    // EMU. What follows keeps its size.
    virtual unsigned GetRowHeight(unsigned row) = 0;
    virtual unsigned GetColWidth(unsigned column) = 0;
    virtual HRESULT SetRowHeight(unsigned row, unsigned height) = 0;
    virtual HRESULT SetColWidth(unsigned column, unsigned width) = 0;
    /// As many as the range has, beside it.
    virtual HRESULT InsertColumns(const KObjTableCellRange &range, BOOL left) = 0;
    virtual HRESULT InsertRows(const KObjTableCellRange &range, BOOL above) = 0;
    virtual HRESULT DeleteColumns(const KObjTableCellRange &range) = 0;
    virtual HRESULT DeleteRows(const KObjTableCellRange &range) = 0;
    virtual BOOL CanBeMerged(const KObjTableCellRange &range) = 0;
    virtual HRESULT Merge(const KObjTableCellRange &range) = 0;
    /// In the window in front; all cells when none are selected there.
    virtual HRESULT GetSelectedCellRange(KObjTableCellRange &range) = 0;
    virtual HRESULT SetSelectedCellRange(const KObjTableCellRange &range) = 0;
    /// With its texts.
    virtual HRESULT ScaleTable(float horizontal, float vertical) = 0;

    // The lines of the grid, twips. A line that is moved beside a merged cell moves in that cell alone; the range goes on
    // to mean the same cells.
    virtual int GetHoriBorderPos(unsigned line) = 0;
    virtual int GetVertBorderPos(unsigned line) = 0;
    virtual HRESULT SetHoriBorderPos(unsigned line, unsigned column, int position, KObjTableCellRange *range) = 0;
    virtual HRESULT SetVertBorderPos(unsigned row, unsigned line, int position, KObjTableCellRange *range) = 0;

    // PropLine, PropLineWidth (EMU) and PropLineDash of a side of a cell, as it is seen.
    virtual HRESULT GetTopBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) = 0;
    virtual HRESULT SetTopBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) = 0;
    virtual HRESULT GetBottomBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) = 0;
    virtual HRESULT SetBottomBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) = 0;
    virtual HRESULT GetLeftBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) = 0;
    virtual HRESULT SetLeftBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) = 0;
    virtual HRESULT GetRightBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) = 0;
    virtual HRESULT SetRightBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) = 0;

    /// UTF-8; null: all cells. The number of bytes.
    virtual int ConvertToHtml(QByteArray &html, const KObjTableCellRange *range) = 0;
};
Z_IID(IKObjTable, "DE1B56E0-A2DD-45AA-9E06-6D372EFBD12C")

struct IKCellRangeEx : IUnknown {
    virtual HRESULT GetRange(KObjTableCellRange &range) = 0;
    /// With a reference.
    virtual HRESULT GetTable(IKObjTable **out) = 0;
    virtual HRESULT GetCells(IKObjTableCellEnum **out) = 0;
};
Z_IID(IKCellRangeEx, "ACE0A9E2-79C2-458B-B9A2-34F88DA4DB30")
