#pragma once
// What people drew on a chart, for scripts. Measures are points from the chart's corner.
#include "vyn/automation/shapes/collection/shapes.h"

class VynChartShapes : public KVynShapes {
public:
    /// By number alone.
    HRESULT Item(VARIANT index, Shape **result) override
    {
        return VariantArg(index).isNumber() ? KVynShapes::Item(index, result) : E_INVALIDARG;
    }

    // A chart takes shapes, texts and pictures, nothing that has a frame of its own.
    HRESULT AddTitle(Shape **) override { return E_NOTIMPL; }
    HRESULT AddPlaceholder(int32_t, float, float, float, float, Shape **) override { return E_NOTIMPL; }
    HRESULT AddSmartArt(VARIANT, float, float, float, float, Shape **) override { return E_NOTIMPL; }
    HRESULT AddTable(int32_t, int32_t, float, float, float, float, Shape **) override { return E_NOTIMPL; }
    HRESULT AddChart(int32_t, float, float, float, float, Shape **) override { return E_NOTIMPL; }
    HRESULT AddChart2(int32_t, int32_t, float, float, float, float, BOOL, Shape **) override { return E_NOTIMPL; }
    HRESULT AddMediaObject(BSTR, TriState, TriState, float, float, float, float, Shape **) override { return E_NOTIMPL; }
    HRESULT AddOLEObject(float, float, float, float, BSTR, BSTR, TriState, BSTR, int32_t, BSTR, TriState, Shape **) override
    {
        return E_NOTIMPL;
    }
    HRESULT AddOLEControl(BSTR, float, float, float, float, Shape **) override { return E_NOTIMPL; }
    HRESULT Paste(vynoldapi::ShapeRange **) override { return E_NOTIMPL; }
    HRESULT PasteSpecial(int32_t, TriState, BSTR, int32_t, BSTR, TriState, vynoldapi::ShapeRange **) override { return E_NOTIMPL; }
};
