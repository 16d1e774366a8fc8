#pragma once
#include "vyn/model/slides/slide_base.h"

class KPresentation;

/// The settings of one way to look at the document, kept with it.
struct IViewBase : ISlideBase {
    virtual int getViewValue21() = 0;
    virtual HRESULT setViewValue21(int value) = 0;
    virtual int getViewValue26() = 0;
    virtual HRESULT setViewValue26(int value) = 0;
    virtual int getViewValue22() = 0;
    virtual HRESULT setViewValue22(int value) = 0;
    virtual int getViewValue23() = 0;
    virtual HRESULT setViewValue23(int value) = 0;
    virtual int getViewValue24() = 0;
    virtual HRESULT setViewValue24(int value) = 0;
    virtual int getViewValue25() = 0;
    virtual HRESULT setViewValue25(int value) = 0;
};
Z_IID(IViewBase, "821B9482-36F8-4A73-8438-B3B4793426EB")

/// Category 0: in no container.
HRESULT createViewLayer(KPresentation *document, int category, IViewBase **out);
