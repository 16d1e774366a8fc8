/*
 * Declares single rows and columns and the collections that hand them out. KTableLine has the
 * shared behaviour, and KVynRow and KVynColumn merely name its size a height or a width. A line is
 * tied to the table by its index alone, so check() has to come before cells().
 */
#pragma once
#include "vyn/api/framework/property.h"
#include "vyn/automation/tables/table_object.h"

/// A row or column by its place: after changes of the table it stands for what lies there then.
template <class I>
class KTableLine : public KTableObject<KCoreObject<I>> {
public:
    /// From 0.
    void init(IKCoreObject *parent, objtable::TableGraphic *table, int index)
    {
        m_index = index;
        KTableObject<KCoreObject<I>>::init(parent, table);
    }
    Z_GETTER(vynoldapi::CellRange *, Cells)
    HRESULT Select() override;
    HRESULT Delete() override;

protected:
    HRESULT size(float *result) const;
    HRESULT setSize(const char *method, float points);

private:
    // Picks the row or column variant at compile time; a type other than Row counts as a column.
    static constexpr bool IsRow = std::is_same_v<I, vynoldapi::Row>;
    static constexpr const char *ApiName = IsRow ? "KVynRow" : "KVynColumn";
    /// S_OK when the place exists.
    HRESULT check() const;
    KObjTableCellRange cells() const;

    // Not adjusted when rows or columns before it come or go.
    int m_index = 0;
};

class KVynRow : public KTableLine<vynoldapi::Row> {
    Z_MAP_BEGIN(KVynRow)
    Z_ITEM(vynoldapi::Row)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Height(float *result) override { return size(result); }
    // The name goes to change() along with the new value.
    HRESULT put_Height(float value) override { return setSize("SetRowHeight", value); }
};

class KVynColumn : public KTableLine<vynoldapi::Column> {
    Z_MAP_BEGIN(KVynColumn)
    Z_ITEM(vynoldapi::Column)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    HRESULT get_Width(float *result) override { return size(result); }
    HRESULT put_Width(float value) override { return setSize("SetColWidth", value); }
};

// Adds no list of rows of its own, so count and items reflect the table at the time of the call.
class KVynRows : public KTableObject<KMadeItems<vynoldapi::Rows>> {
    Z_MAP_BEGIN(KVynRows)
    Z_ITEM(vynoldapi::Rows)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_Rows

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;
};

class KVynColumns : public KTableObject<KMadeItems<vynoldapi::Columns>> {
    Z_MAP_BEGIN(KVynColumns)
    Z_ITEM(vynoldapi::Columns)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    MEMBERS_OF_Columns

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override;
};
