#pragma once
#include "core/base/com_object.h"
#include "core/base/ptr.h"

#include <array>
#include <vector>

struct IKDrawingCanvas;
namespace drawing {
class SchemeColorInterpreter;
}

/// The colours of an old eight-colour scheme, as 0xAARRGGBB.
struct IColorSchemeData : IUnknown {
    virtual HRESULT getCount(int *out) = 0;
    virtual HRESULT getColor(int index, uint32_t *out) = 0;
    /// The object's own list; valid until it changes.
    virtual HRESULT getColors(const uint32_t **out) = 0;
    /// Index 0 to 7; a shorter list grows to eight colours.
    virtual HRESULT setColor(int index, uint32_t color) = 0;
};
Z_IID(IColorSchemeData, "B4B0D668-630B-40FD-A4A6-EBECFE60D177")

class KColorSchemeData : public IColorSchemeData {
    Z_MAP_BEGIN(KColorSchemeData)
    Z_ITEM(IColorSchemeData)
    Z_MAP_END
public:
    HRESULT getCount(int *out) override;
    HRESULT getColor(int index, uint32_t *out) override;
    HRESULT getColors(const uint32_t **out) override;
    HRESULT setColor(int index, uint32_t color) override;
    void setColors(const uint32_t *colors, int count) { m_colors.assign(colors, colors + count); }

protected:
    ~KColorSchemeData() = default;

private:
    std::vector<uint32_t> m_colors;
};

/// What the eight are there: background, text, second background, second text, two accents, links, followed links.
zbase::tv_stdptr<IColorSchemeData> colorSchemeDataOf(const drawing::SchemeColorInterpreter &theme);

/// The twelve colours of a theme, dark 1 first, for the eight of an old scheme.
std::array<uint32_t, 12> themeColorsOf(const uint32_t *eight);

/// Gives equal lists of colours the same object, which nobody may change.
struct IColorSchemeDataPool : IUnknown {
    virtual HRESULT getOrCreate(const uint32_t *colors, int count, IColorSchemeData **out) = 0;
};
Z_IID(IColorSchemeDataPool, "A96D3F47-182B-4802-B030-61885B67AF35")

class KColorSchemeDataPool : public IColorSchemeDataPool {
    Z_MAP_BEGIN(KColorSchemeDataPool)
    Z_ITEM(IColorSchemeDataPool)
    Z_MAP_END
public:
    HRESULT getOrCreate(const uint32_t *colors, int count, IColorSchemeData **out) override;

protected:
    ~KColorSchemeDataPool() = default;

private:
    std::vector<zbase::tv_stdptr<IColorSchemeData>> m_pool;
};

/// The one that all pages share while the program runs, without a reference; null before and after.
IColorSchemeDataPool *getColorSchemeDataPool();
HRESULT setColorSchemeDataPool(IColorSchemeDataPool *pool);
HRESULT clearColorSchemeDataPool();

/// Tells about the slide behind a drawing.
struct IKVynDrawingCanvasTool : IUnknown {
    virtual int isMasterCanvas(IKDrawingCanvas *canvas) = 0;
    virtual HRESULT getCanvasSlideId(IKDrawingCanvas *canvas, int *out) = 0;
};
Z_IID(IKVynDrawingCanvasTool, "CBE6D1B8-8D3C-4702-A224-7FF0C576B4D1")

class KVynDrawingCanvasTool : public IKVynDrawingCanvasTool {
    Z_MAP_BEGIN(KVynDrawingCanvasTool)
    Z_ITEM(IKVynDrawingCanvasTool)
    Z_MAP_END
public:
    int isMasterCanvas(IKDrawingCanvas *canvas) override;
    HRESULT getCanvasSlideId(IKDrawingCanvas *canvas, int *out) override;

protected:
    ~KVynDrawingCanvasTool() = default;
};
