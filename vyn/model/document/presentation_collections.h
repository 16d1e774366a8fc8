#pragma once
#include "core/base/unknown.h"

struct IDesign; // vyn/model/slides/master_design.h
struct IDesigns;
struct IMaster; // vyn/model/slides/master.h
struct IMasterBase;
struct ISlide;
struct ISlideBase;
struct ISlideLayout; // vyn/model/slides/slide_layout.h

/// Hears of changes to the list of slides, as long as the document has an event host.
struct ISlidesEvents : IUnknown {
    virtual HRESULT OnSlideAdded(IUnknown *host, ISlide *slide) = 0;
    virtual HRESULT OnSlideRemoving(IUnknown *host, ISlide *slide) = 0;
    virtual HRESULT OnSlideMoved(IUnknown *host, ISlide *slide) = 0;
};
Z_NAMED_IID(ISlidesEvents)

struct IDesignsEvents : IUnknown {
    virtual HRESULT OnMasterAdded(IUnknown *host, IDesigns *designs, IMaster *master) = 0;
    virtual HRESULT OnDesignDeleting(IUnknown *host, IDesigns *designs) = 0;
    virtual HRESULT OnDesignMoving(IUnknown *host, IDesign *design) = 0;
    virtual HRESULT OnDesignMoved(IDesigns *designs, IDesign *design) = 0;
    virtual HRESULT OnMasterBaseRemoving(IUnknown *host, IDesigns *designs, IMasterBase *master) = 0;
};
Z_NAMED_IID(IDesignsEvents)

/// The normal slides, counted from 0.
struct ISlides : IUnknown {
    virtual HRESULT getCount(int *out) = 0;
    /// Index -1 appends. inheritDesign: the slide gets the design of its neighbour.
    virtual HRESULT insert(int index, int layoutId, ISlide **out, int inheritDesign) = 0;
    virtual HRESULT remove(ISlide *slide) = 0;
    virtual ISlide *item(int index) = 0;
    virtual HRESULT getItem(int index, ISlide **out) = 0;
    virtual HRESULT indexOf(ISlide *slide, int *out) = 0;
    virtual int isNormalSlideId(int id) = 0;
    virtual HRESULT getById(int id, ISlide **out) = 0;
    /// To the gap before `to`, counted before the slide is taken out; so in the other collections.
    virtual HRESULT move(int from, int to) = 0;
    /// The position that removeSink wants; out may be null.
    virtual HRESULT addSink(ISlidesEvents *sink, int *out) = 0;
    virtual HRESULT removeSink(int position) = 0;
};
Z_IID(ISlides, "96857BE7-9CDF-409B-B7FB-8FBC6778FBB4")

/// The slide masters, counted from 0.
struct IDesigns : IUnknown {
    virtual HRESULT getCount(int *out) = 0;
    virtual HRESULT getMasterAndLayoutCount(int *out) = 0;
    virtual IDesign *item(int index) = 0;
    virtual HRESULT add(int index, IMaster **out) = 0;
    virtual IMaster *masterItem(int index) = 0;
    virtual HRESULT getDesign(int index, IDesign **out) = 0;
    virtual HRESULT deleteDesign(IDesign *design) = 0;
    virtual HRESULT move(int from, int to) = 0;
    virtual HRESULT addSink(IDesignsEvents *sink, int *out) = 0;
    virtual HRESULT removeSink(int position) = 0;
    /// With its layouts; does not ask whether the document may be changed.
    virtual HRESULT removeDesign(IMasterBase *master) = 0;
};
Z_IID(IDesigns, "A9DC79E1-F600-4348-9053-FEA7AD67F11D")

/// The layouts of a master, counted from 0 in document order.
struct ISlideLayouts : IUnknown {
    virtual int getCount(IMaster *master) = 0;
    virtual ISlideBase *item(IMaster *master, int index) = 0;
    virtual HRESULT getItem(IMaster *master, int index, ISlideLayout **out) = 0;
    /// The index counts all layouts of the document; -1 appends.
    virtual HRESULT insert(int index, IMaster *master, ISlideLayout **out) = 0;
    virtual HRESULT append(IMaster *master, ISlideLayout **out) = 0;
    virtual HRESULT move(int from, int to) = 0;
};
Z_IID(ISlideLayouts, "B32F44BF-620C-4D11-B505-0B914FB52BC9")
