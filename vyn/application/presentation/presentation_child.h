#pragma once
#include "vyn/api/framework/api_call.h"
#include "vyn/application/presentation/presentation.h"

class KPresentation;

/// An automation object that a presentation hands out, made anew for whoever asks. Base: KCoreObject of its interface,
/// or a collection.
template <class Base> class KPresentationChild : public Base {
public:
    void init(KVPresentation *presentation)
    {
        m_presentation = presentation;
        IKCoreObject *parent = presentation;
        this->_Create(parent->GetApplication(), parent);
    }

protected:
    KVPresentation *presentation() const { return m_presentation; }
    /// Null after closing.
    KPresentation *document() const { return this->__isValid() ? m_presentation->coreDocument() : nullptr; }
    /// One undo step. change: HRESULT (KPresentation *).
    template <class Change, class... Arguments>
    HRESULT change(const ApiMember &member, Change &&change, const Arguments &...arguments)
    {
        KPresentation *own = document();
        return own ? apiCall(
                   this, m_presentation, member, [&] { return change(own); }, arguments...)
                   : E_FAIL;
    }

private:
    KVPresentation *m_presentation = nullptr; ///< the parent, which this keeps alive
};

template <class Object, class I> HRESULT createChild(KVPresentation *presentation, I **out)
{
    if (!out || !presentation->coreDocument())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(presentation);
    *out = object;
    return S_OK;
}
