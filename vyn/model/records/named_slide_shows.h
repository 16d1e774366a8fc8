#pragma once
#include "core/store/atom_vector.h"

/// A custom show: slides in an order of their own. A slide may come more than once.
struct INamedSlideShow : IUnknown {
    virtual HRESULT GetCount(int *out) = 0;
    virtual HRESULT GetSlideId(int index, int *out) = 0;
    /// Past the end the list is filled up with 0.
    virtual HRESULT SetSlideId(int slideId, int index) = 0;
    virtual HRESULT RemoveSlideId(int slideId) = 0;
    virtual HRESULT ClearSlideIds() = 0;
    virtual HRESULT GetName(const WCHAR **out) = 0;
    virtual HRESULT SetName(const WCHAR *name) = 0;
    virtual HRESULT GetId(int *out) = 0;
    virtual HRESULT SetId(int id) = 0;
};
Z_IID(INamedSlideShow, "CD3CB1D3-BBE7-493F-9574-276A0A96ED5C")

struct INamedSlideShows : IUnknown {
    virtual HRESULT GetCount(int *out) = 0;
    virtual HRESULT FindByName(const WCHAR *name, INamedSlideShow **out) = 0;
    virtual HRESULT GetItem(int index, INamedSlideShow **out) = 0;
    /// Index -1 appends. Without an id the show gets one that no other has.
    virtual HRESULT Add(INamedSlideShow **out, int index, int id = -1) = 0;
    virtual HRESULT Remove(INamedSlideShow *show) = 0;
    virtual HRESULT RemoveAt(int index) = 0;
};
Z_IID(INamedSlideShows, "C1C6B015-1C93-487C-A5D3-0EC23D14151D")

class DKNamedSlideShow : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public INamedSlideShow {
    Z_MAP_BEGIN(DKNamedSlideShow)
    Z_ITEM(IKAtomData)
    Z_ITEM(INamedSlideShow)
    Z_MAP_END
public:
    DKNamedSlideShow();
    HRESULT initAtom();

    HRESULT GetCount(int *out) override;
    HRESULT GetSlideId(int index, int *out) override;
    HRESULT SetSlideId(int slideId, int index) override;
    HRESULT RemoveSlideId(int slideId) override;
    HRESULT ClearSlideIds() override;
    HRESULT GetName(const WCHAR **out) override;
    HRESULT SetName(const WCHAR *name) override { return setTextProperty(Name, name); }
    HRESULT GetId(int *out) override;
    HRESULT SetId(int id) override { return setIntProperty(Id, id); }

private:
    enum Property { Slides, Name, Id };
    using Ids = DlVector<int>;
    Ids *ids() const { return objectProperty<Ids>(Slides); }
};

class DKNamedSlideShows : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData>, public INamedSlideShows {
    Z_MAP_BEGIN(DKNamedSlideShows)
    Z_ITEM(IKAtomData)
    Z_ITEM(INamedSlideShows)
    Z_MAP_END
public:
    DKNamedSlideShows();
    HRESULT initAtom();

    HRESULT GetCount(int *out) override;
    HRESULT FindByName(const WCHAR *name, INamedSlideShow **out) override;
    HRESULT GetItem(int index, INamedSlideShow **out) override;
    HRESULT Add(INamedSlideShow **out, int index, int id) override;
    HRESULT Remove(INamedSlideShow *show) override;
    HRESULT RemoveAt(int index) override;

private:
    using Shows = DlAtomVector<INamedSlideShow>;
    Shows *shows() const { return objectProperty<Shows>(0); }
};
