#pragma once
// What all automation objects of tables share.
#include "core/layer/object.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/api/framework/property.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/tables/model/table_graphic.h"

/// Holds the table; everything fails once it was deleted. The parent is the automation object of the table's shape.
template <class Base>
class KTableObject : public Base {
public:
    void init(IKCoreObject *parent, objtable::TableGraphic *table)
    {
        m_table = table;
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    BOOL IsObjectValid() override { return table() != nullptr; }

protected:
    /// Null once it was deleted.
    objtable::TableGraphic *table() const { return documentOf(m_table.get()) ? m_table.get() : nullptr; }
    /// change: HRESULT (TableGraphic *). One undo step.
    template <class Change, class... Arguments>
    HRESULT change(const ApiMember &member, Change &&change, const Arguments &...arguments)
    {
        return apiCall(
            this, documentOf(m_table.get()), member, [&] { return change(m_table.get()); }, arguments...);
    }

private:
    ObjectRef<objtable::TableGraphic> m_table;
};

/// A new object with one reference for the caller.
template <class Object, class I, class... Arguments>
HRESULT createTableObject(I **out, const Arguments &...arguments)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(arguments...);
    *out = object;
    return S_OK;
}

/// People selected some in the window in front, or write in one.
bool hasSelectedCells(objtable::TableGraphic *table);
/// Those, else all: what a format or text for the table as a whole is meant for.
KObjTableCellRange meantCells(objtable::TableGraphic *table);
/// Selects cells in the window in front. Fails when the table isn't shown there.
HRESULT selectCells(objtable::TableGraphic *table, const KObjTableCellRange &cells);
