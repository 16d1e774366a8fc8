#pragma once
#include "vyn/model/slides/slide_base.h"

/// Two of the layout types that files and scripts know.
enum SlideLayoutType : int { LayoutTitle = 1, LayoutCustom = 32 };

/// Arranges the placeholders of the slides that follow it; follows one master.
struct ISlideLayout : IMasterBase {
    virtual HRESULT setSlideLayoutType(int type) = 0;
    virtual int slideLayoutType() = 0;
    virtual HRESULT setLayoutFlag(int flag) = 0;
    virtual int layoutFlag() = 0;
    virtual HRESULT setValueA(int value) = 0;
    virtual int getValueA() = 0;
    virtual HRESULT setLayoutValue(int value) = 0;
    virtual int layoutValue() = 0;
    virtual HRESULT setSecondName(const WCHAR *name) = 0;
    virtual const WCHAR *secondName() = 0;
    virtual HRESULT setLayoutParamA(int value) = 0;
    virtual int layoutParamA() = 0;
    virtual HRESULT setLayoutParamB(int value) = 0;
    virtual int layoutParamB() = 0;
    virtual HRESULT getFollowMasterId(int *out) = 0;
};
Z_IID(ISlideLayout, "60545E8C-7293-4B11-A69F-D743F0B93070")
