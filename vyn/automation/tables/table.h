/*
 * Declares the automation objects for a table and for a table style. The table object answers two
 * interfaces over one TableGraphic: the object model that MEMBERS_OF_Table brings in, and
 * IKObjTable, whose indexes start at 0 and whose ranges leave out their end row and end column.
 * Private helpers hold what several IKObjTable methods share: checking ranges, reading and writing
 * border properties, and moving grid lines. Both classes get their table and parent from
 * KTableObject, so init has to run before an object is used.
 */
#pragma once
#include "core/api/enums.h"
#include "vyn/automation/tables/table_object.h"
#include "vyn/tables/table_faces.h"

class KVynTable : public KTableObject<KCoreObject<vynoldapi::Table>>, public IKObjTable {
    Z_MAP_BEGIN(KVynTable)
    Z_ITEM(vynoldapi::Table)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKObjTable)
    Z_MAP_END
public:
    MEMBERS_OF_Table

    HRESULT GetCell(unsigned row, unsigned column, IKObjTableCell **out) override;
    HRESULT CreateCellEnum(IKObjTableCellEnum **out, const KObjTableCellRange *range) override;
    unsigned GetRowCount() override;
    unsigned GetColCount() override;
    // In EMU, from the stored borders; the border positions further down are in twips, from the
    // laid-out table.
    unsigned GetRowHeight(unsigned row) override;
    unsigned GetColWidth(unsigned column) override;
    HRESULT SetRowHeight(unsigned row, unsigned height) override;
    HRESULT SetColWidth(unsigned column, unsigned width) override;
    HRESULT InsertColumns(const KObjTableCellRange &range, BOOL left) override;
    HRESULT InsertRows(const KObjTableCellRange &range, BOOL above) override;
    HRESULT DeleteColumns(const KObjTableCellRange &range) override;
    HRESULT DeleteRows(const KObjTableCellRange &range) override;
    BOOL CanBeMerged(const KObjTableCellRange &range) override;
    HRESULT Merge(const KObjTableCellRange &range) override;
    HRESULT GetSelectedCellRange(KObjTableCellRange &range) override;
    HRESULT SetSelectedCellRange(const KObjTableCellRange &range) override;
    HRESULT ScaleTable(float horizontal, float vertical) override;
    int GetHoriBorderPos(unsigned line) override;
    int GetVertBorderPos(unsigned line) override;
    // A table of n rows has n + 1 horizontal lines, so line runs from 0 to n, while column has to
    // exist. The optional range is rewritten to name the same cells after the move.
    HRESULT SetHoriBorderPos(unsigned line, unsigned column, int position, KObjTableCellRange *range) override;
    HRESULT SetVertBorderPos(unsigned row, unsigned line, int position, KObjTableCellRange *range) override;
    HRESULT GetTopBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) override;
    HRESULT SetTopBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) override;
    HRESULT GetBottomBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) override;
    HRESULT SetBottomBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) override;
    HRESULT GetLeftBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) override;
    HRESULT SetLeftBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) override;
    HRESULT GetRightBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE &value) override;
    HRESULT SetRightBorderStyle(unsigned row, unsigned column, uint32_t id, ZVALUE value) override;
    int ConvertToHtml(QByteArray &html, const KObjTableCellRange *range) override;

private:
    // With across the line is horizontal and place is a column; otherwise the line is vertical and
    // place is a row.
    HRESULT moveBorder(const char *method, bool across, unsigned line, unsigned place, int position, KObjTableCellRange *range);
    HRESULT lineProperty(oldapi::VyBorderType side, unsigned row, unsigned column, uint32_t id, ZVALUE &value);
    // The four border setters share this, so each passes the method name under which its change is
    // reported.
    HRESULT setLineProperty(const char *method, oldapi::VyBorderType side, unsigned row, unsigned column, uint32_t id, ZVALUE value);
    /// Within the table, and with some cells.
    bool holds(const KObjTableCellRange &range) const;
    HRESULT option(objtable::KTableStyleOptions option, oldapi::ZavTriState *result) const;
    HRESULT setOption(objtable::KTableStyleOptions option, const char *method, oldapi::ZavTriState value);
};

class KVynTableStyle : public KTableObject<KCoreObject<vynoldapi::TableStyle>> {
    Z_MAP_BEGIN(KVynTableStyle)
    Z_ITEM(vynoldapi::TableStyle)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_TableStyle
};
