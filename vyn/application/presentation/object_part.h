#pragma once
#include "core/base/unknown.h"

/// A face of a bigger object in a class of its own: one identity, one life.
template <class I> class KObjectPart : public I {
public:
    explicit KObjectPart(IUnknown *whole)
        : m_whole(whole)
    {
    }
    KObjectPart(const KObjectPart &) = delete;
    virtual ~KObjectPart() = default;

    HRESULT QueryInterface(const GUID &id, void **out) override { return m_whole->QueryInterface(id, out); }
    uint32_t AddRef() override { return m_whole->AddRef(); }
    uint32_t Release() override { return m_whole->Release(); }

private:
    IUnknown *const m_whole;
};
