/*
 * Lets callers handle a slide master as a design, with its name, theme, text styles, title layout
 * and whatever they attach to it.
 */
#pragma once
#include "core/base/unknown.h"

struct IKTextStyles;
struct IMaster;
struct ISlideLayout;
struct ITheme;

/// A slide master seen as a design.
struct IDesign : IUnknown {
    virtual HRESULT addTitleMaster(ISlideLayout **out) = 0;
    // Nonzero exactly when getTitleMaster succeeds.
    virtual int hasTitleMaster() = 0;
    // Takes the design to delete, which may be another than this one.
    virtual HRESULT deleteDesign(IUnknown *master) = 0;
    virtual HRESULT getTitleMaster(ISlideLayout **out) = 0;
    // Lent without a reference, so the caller must not release it.
    virtual IMaster *slideMaster() = 0;
    virtual HRESULT getSlideMaster(IMaster **out) = 0;
    /// A preserved design stays when no slide uses it.
    virtual HRESULT getPreserved(int *out) = 0;
    virtual HRESULT setPreserved(int preserved) = 0;
    virtual HRESULT getDesignTextStyles(IKTextStyles **out) = 0;
    virtual HRESULT getName(const WCHAR **out) = 0;
    virtual HRESULT setName(const WCHAR *name) = 0;
    virtual HRESULT getIndex(int *out) = 0;
    virtual HRESULT getAttachedObject(IUnknown **out) = 0;
    virtual HRESULT setAttachedObject(IUnknown *object) = 0;
    virtual HRESULT getAttachedValue(int *out) = 0;
    virtual HRESULT setAttachedValue(int value) = 0;
    virtual HRESULT setTheme(ITheme *theme) = 0;
    virtual HRESULT getTheme(ITheme **out) = 0;
};
Z_IID(IDesign, "62F221E7-F250-4247-9B60-14CA51F70596")
