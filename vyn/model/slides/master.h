#pragma once
#include "vyn/model/slides/slide_base.h"

struct IDesign; // vyn/model/slides/master_design.h
struct IKTags;
struct ISlideLayout;

struct IMaster : IMasterBase {
    /// The layouts of this master, in document order.
    virtual int followLayoutCount() = 0;
    virtual ISlideLayout *followLayout(int index) = 0;
    virtual HRESULT getFollowLayout(int index, ISlideLayout **out) = 0;
    /// From the design's text styles, or fresh ones.
    virtual HRESULT initTextStyles(bool fresh) = 0;
    virtual IDesign *design() = 0;
    virtual HRESULT queryDesign(IDesign **out) = 0;
    /// Slides that follow this master directly lose their own.
    virtual HRESULT applyColorSchemeData(IColorSchemeData *data) = 0;
    virtual HRESULT setTags(IKTags *tags) = 0;
    virtual HRESULT getTags(IKTags **out, bool create) = 0;
    virtual bool hasMatchLayout(ISlideLayout *layout) = 0;
    /// The layout here that answers to a layout of another master.
    virtual ISlideLayout *findMatchLayout(ISlideLayout *layout) = 0;
};
Z_IID(IMaster, "D06EF46D-A404-40C7-8545-6FA20C97F66F")
