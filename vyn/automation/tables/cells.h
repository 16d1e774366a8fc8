/*
 * Declares what automation callers get for the cells of a table: one cell, its face as a shape, a
 * rectangle of cells, the borders of one, and the cells as a group. KVynCell follows a cell of the
 * model wherever it moves, while KVynCellRange and KVynBorders keep a rectangle of numbers that
 * stays put. KVynCellShape asks its KVynCell for place and table. An object has to go through init
 * before it is used.
 */
#pragma once
#include "core/api/enums.h"
#include "vyn/api/framework/property.h"
#include "vyn/automation/shapes/shape.h"
#include "vyn/automation/tables/table_object.h"
#include "vyn/tables/table_faces.h"

class QMimeData;

/// One cell; merged ones are one cell wherever they are asked for. Stays the same when rows or columns come before it.
class KVynCell : public KTableObject<KCoreObject<vynoldapi::Cell>>, public IKObjTableCell {
    Z_MAP_BEGIN(KVynCell)
    Z_ITEM(vynoldapi::Cell)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKObjTableCell)
    Z_MAP_END
public:
    // The cell has to belong to table, because area() searches for it there and nowhere else.
    void init(IKCoreObject *parent, objtable::TableGraphic *table, objtable::CellModel *cell);
    /// Empty once the cell was deleted.
    KObjTableCellRange area() const;
    // Null when the table is gone. A non-empty area() implies a table, so owner() needs no test
    // after that.
    objtable::TableGraphic *owner() const { return table(); }
    const objtable::CellModel *model() const { return m_cell.get(); }

    MEMBERS_OF_Cell

    HRESULT GetBounds(QRect &bounds) override;
    HRESULT GetPos(unsigned &row, unsigned &column) override;
    HRESULT GetRange(KObjTableCellRange &area) override;
    BOOL IsEmptyText() override;
    BOOL IsEqual(IKObjTableCell *other) override;
    BOOL GetDistance(IKObjTableCell *other, int &rows, int &columns) override;
    HRESULT GetTextRange2(oldapi::ZavTextRange2 **out) override;
    drawing::Fill GetFill() override;
    HRESULT SetFill(const drawing::Fill &fill) override;
    drawing::Outline GetLine(int border) override;
    HRESULT SetLine(int border, const drawing::Outline &line) override;
    drawing::Color GetColor(drawing::ApiColorKind kind, int index) override;
    HRESULT SetColor(drawing::ApiColorKind kind, int index, const drawing::Color &color) override;
    ZVALUE GetProperty(uint32_t id) override;
    ZVALUE GetDiagDownProps(uint32_t id) override;
    HRESULT SetDiagDownProps(uint32_t id, ZVALUE value) override;
    ZVALUE GetDiagUpProps(uint32_t id) override;
    HRESULT SetDiagUpProps(uint32_t id, ZVALUE value) override;
    IKTextFrame *GetTextFrame() override;
    HRESULT GetTextRange(vynoldapi::TextRange **out) override;
    HRESULT Clone(IKObjTableCell **out) override;

private:
    // Names the cell itself and not its row and column, which area() looks up afresh.
    ObjectRef<objtable::CellModel> m_cell;
};

/// A cell in the clothes of a shape: its size, text and fill. Whatever only shapes of their own can do fails.
class KVynCellShape : public KVynShape {
    Z_MAP_BEGIN(KVynCellShape)
    Z_ITEM(vynoldapi::Shape)
    Z_ITEM(oldapi::ZavShape)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(KVynCell *cell);
    const KVynCell *cell() const { return m_cell.get(); }
    // A deleted cell and a lost table both leave the area empty, and so end the shape's validity.
    BOOL IsObjectValid() override { return !m_cell->area().isEmpty(); }

    HRESULT get_Width(float *result) override;
    HRESULT get_Height(float *result) override;
    HRESULT get_HasTextFrame(oldapi::ZavTriState *result) override;
    HRESULT get_HasTable(oldapi::ZavTriState *result) override;
    // The two get_TextFrame differ in the type of their out pointer alone; both hand out what the
    // cell gives.
    HRESULT get_TextFrame(vynoldapi::TextFrame **result) override { return m_cell->get_TextFrame(result); }
    HRESULT get_TextFrame(oldapi::ZavTextFrame **result) override;
    HRESULT get_TextFrame2(oldapi::ZavTextFrame2 **result) override;
    HRESULT get_Fill(vynoldapi::FillFormat **result) override;
    HRESULT get_Fill(oldapi::ZavFillFormat **result) override;

private:
    // Keeps the cell object alive for the shape, as KTableGroupShapes::at lets go of its own
    // pointer on return.
    zbase::tv_stdptr<KVynCell> m_cell;
};

/// The cells of a rectangle, each once, row by row. Parts of it that lie outside of the table have none.
class KVynCellRange : public KTableObject<KMadeItems<vynoldapi::CellRange>>, public IKCellRangeEx {
    Z_MAP_BEGIN(KVynCellRange)
    Z_ITEM(vynoldapi::CellRange)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IKCellRangeEx)
    Z_MAP_END
public:
    // The range counts from 0 with ends excluded and may reach beyond the table.
    void init(IKCoreObject *parent, objtable::TableGraphic *table, const KObjTableCellRange &range);
    MEMBERS_OF_CellRange
    HRESULT CopyTextTo(QMimeData *data);

    HRESULT GetRange(KObjTableCellRange &range) override;
    HRESULT GetTable(IKObjTable **out) override;
    HRESULT GetCells(IKObjTableCellEnum **out) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    // Built anew at each call and not stored, so the object keeps no pointers to cells across an
    // edit of the table.
    std::vector<objtable::CellModel *> cells() const;
    KObjTableCellRange m_range;
};

// The lines around and inside a rectangle, asked for by VyBorderType. Items are made on request
// from the type and the rectangle, so nothing here has to be updated when a line changes.
class KVynBorders : public KTableObject<KMadeItems<vynoldapi::Borders>> {
    Z_MAP_BEGIN(KVynBorders)
    Z_ITEM(vynoldapi::Borders)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, objtable::TableGraphic *table, const KObjTableCellRange &range);
    MEMBERS_OF_Borders

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    KObjTableCellRange m_range;
};

/// The cells of a table as members of a group, counted from 1.
class KTableGroupShapes : public KTableObject<KMadeItems<vynoldapi::GroupShapes>> {
    Z_MAP_BEGIN(KTableGroupShapes)
    Z_ITEM(vynoldapi::GroupShapes)
    Z_ITEM(oldapi::ZavGroupShapes)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    Z_GETTER(int32_t, Count)
    MEMBERS_OF_GroupShapes
    HRESULT _Item(int32_t index, oldapi::ZavShape **result) override;
    HRESULT _Range(VARIANT index, oldapi::ZavShapeRange **result) override;

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;

private:
    // Counts from 1. Item, _Item and makeItem all end here, makeItem after adding 1 to its index
    // from 0.
    HRESULT at(int index, vynoldapi::Shape **result) const;
};
