#pragma once
// What equation objects have in common: a place in a text that follows edits, and what stands there now.
#include "core/base/variant.h"
#include "core/maths/function_edit.h"
#include "vyn/api/framework/made_items.h"
#include "vyn/automation/maths/equation_objects.h"

namespace apimaths {

using namespace oldapi;
using namespace omath;

/// The equation around a place, as it is at this moment.
struct Found {
    TxBeanGCPRange equation;
    List tree;
    Place place;
    const Node *node = nullptr; ///< that begins at the place, or the run that holds it
};
/// False when the equation is gone.
bool find(const TextTarget &text, Found &found);

template <class Object, class I>
HRESULT create(IKCoreObject *parent, const TextTarget &text, const TxBeanGCPRange &range, I **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, TextTarget({ text.first().part(range) }));
    *out = object;
    return S_OK;
}
HRESULT createApiOMath(IKCoreObject *parent, const TextTarget &text, const TxBeanGCPRange &range, ZavOMath **out);
HRESULT createApiOMathFunction(IKCoreObject *parent, const TextTarget &text, const TxBeanGCPRange &range, ZavOMathFunction **out);

template <class Face, class Base = KCoreObject<Face>> class KApiOMathObject : public Base {
    Z_MAP_BEGIN(KApiOMathObject)
    Z_ITEM(Face)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    void init(IKCoreObject *parent, const TextTarget &text)
    {
        m_text = text;
        this->_Create(parent ? parent->GetApplication() : nullptr, parent);
    }
    /// The object is about what its range holds, and not about all of the equation or argument there.
    void choosePart() { m_isPart = true; }

protected:
    TxBeanGCPRange chosen(const Found &found) const
    {
        const List &list = *found.place.list;
        return m_isPart ? m_text.first().where() : TxBeanGCPRange { list.start, list.end - list.start };
    }
    /// edit: HRESULT (MathEditor &, const Found &), as one step; refused when the equation is gone.
    template <class Edit> HRESULT change(const ApiMember &member, Edit &&edit)
    {
        Found found;
        if (!find(m_text, found))
            return E_FAIL;
        return changeText(m_text, this, member, [&] {
            MathEditor editor(m_text.frame());
            return edit(editor, found);
        });
    }

    TextTarget m_text;
    bool m_isPart = false;
};

/// The object for a function's own kind. Only it knows the kind's properties.
HRESULT createElement(IKCoreObject *parent, const TextTarget &text, int type, IKCoreObject **out);
HRESULT createApiOMathArgs(IKCoreObject *parent, const TextTarget &text, int step, int offset, int count, ZavOMathArgs **out);
HRESULT createApiOMathMatRow(IKCoreObject *parent, const TextTarget &text, int index, ZavOMathMatRow **out);
HRESULT createApiOMathMatCol(IKCoreObject *parent, const TextTarget &text, int index, ZavOMathMatCol **out);

}
