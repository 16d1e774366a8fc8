#pragma once
#include "vyn/model/document/document_data.h"

/// Page sizes and numbering of a presentation. Lengths in twips; fractions are cut off. Every operation fails without a
/// record, and most setters while the document may not be changed.
struct IPageSetup : IUnknown {
    enum Orientation : int { Landscape = 1, Portrait = 2 };

    virtual HRESULT getSlideSizeKind(int *out) = 0;
    virtual HRESULT setSlideSizeKind(int kind) = 0;
    virtual HRESULT getSlideHeight(float *out) = 0;
    virtual HRESULT setSlideHeight(float height) = 0;
    virtual HRESULT getSlideWidth(float *out) = 0;
    virtual HRESULT setSlideWidth(float width) = 0;
    virtual HRESULT getFirstSlideNumber(int *out) = 0;
    virtual HRESULT setFirstSlideNumber(int number) = 0;
    virtual HRESULT getNotesOrientation(int *out) = 0;
    virtual HRESULT setNotesOrientation(int orientation) = 0;
    virtual HRESULT getNotesWidth(float *out) = 0;
    virtual HRESULT setNotesWidth(float width) = 0;
    virtual HRESULT getNotesHeight(float *out) = 0;
    virtual HRESULT setNotesHeight(float height) = 0;
    virtual HRESULT getSetupValue6(int *out) = 0;
    virtual HRESULT setSetupValue6(int value) = 0;
    // The printed page.
    virtual HRESULT getPageWidth(float *out) = 0;
    virtual HRESULT setPageWidth(float width) = 0;
    virtual HRESULT getPageHeight(float *out) = 0;
    virtual HRESULT setPageHeight(float height) = 0;
};
Z_IID(IPageSetup, "7FF1C82C-6CFC-42FC-A73A-996D52C38AB6")

struct IPresentRightInfo : IUnknown {
    virtual HRESULT getRightInfo(RightsPair *out) = 0;
    virtual HRESULT setRightInfo(const RightsPair *rights) = 0;
};
Z_IID(IPresentRightInfo, "C0D4B6E9-EE4A-4990-8B0D-5137B7194E61")
