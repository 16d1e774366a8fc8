#include "vyn/model/design/color_scheme_data.h"

#include "core/drawing/shape_tree.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>

using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;

constexpr int SchemeColorCount = 8;

HRESULT KColorSchemeData::getCount(int *out)
{
    *out = static_cast<int>(m_colors.size());
    return S_OK;
}

HRESULT KColorSchemeData::getColor(int index, uint32_t *out)
{
    if (index < 0 || index >= static_cast<int>(m_colors.size()))
        return E_INVALIDARG;
    *out = m_colors[static_cast<size_t>(index)];
    return S_OK;
}

HRESULT KColorSchemeData::getColors(const uint32_t **out)
{
    *out = m_colors.data();
    return S_OK;
}

HRESULT KColorSchemeData::setColor(int index, uint32_t color)
{
    if (index < 0 || index >= SchemeColorCount)
        return E_INVALIDARG;
    if (m_colors.size() < SchemeColorCount)
        m_colors.resize(SchemeColorCount);
    m_colors[static_cast<size_t>(index)] = color;
    return S_OK;
}

HRESULT KColorSchemeDataPool::getOrCreate(const uint32_t *colors, int count, IColorSchemeData **out)
{
    tv_stdptr<IColorSchemeData> found;
    for (const auto &pooled : m_pool) {
        int n = 0;
        const uint32_t *mine = nullptr;
        pooled->getCount(&n);
        pooled->getColors(&mine);
        if (n == count && std::equal(mine, mine + n, colors)) {
            found = pooled;
            break;
        }
    }
    if (!found) {
        const auto fresh = adoptPtr(KComObject<KColorSchemeData>::create());
        fresh->setColors(colors, count);
        found = fresh.get();
        m_pool.push_back(found);
    }
    if (*out)
        (*out)->Release();
    *out = found.detach();
    return S_OK;
}

static tv_stdptr<IColorSchemeDataPool> &sharedPool()
{
    static tv_stdptr<IColorSchemeDataPool> pool;
    return pool;
}

IColorSchemeDataPool *getColorSchemeDataPool()
{
    return sharedPool().get();
}

HRESULT setColorSchemeDataPool(IColorSchemeDataPool *pool)
{
    sharedPool() = pool;
    return S_OK;
}

HRESULT clearColorSchemeDataPool()
{
    return setColorSchemeDataPool(nullptr);
}

static ISlideBase *slideOf(IKDrawingCanvas *canvas)
{
    const auto *drawing = dynamic_cast<drawing::AbstractCanvas *>(canvas);
    IUnknown *parent = drawing ? drawing->canvasParent() : nullptr;
    // The page owns its canvas, so it outlives the reference given back here.
    return parent ? zbase::queryInterface<ISlideBase>(parent).get() : nullptr;
}

int KVynDrawingCanvasTool::isMasterCanvas(IKDrawingCanvas *canvas)
{
    ISlideBase *slide = slideOf(canvas);
    return slide && slide->isMasterKind();
}

HRESULT KVynDrawingCanvasTool::getCanvasSlideId(IKDrawingCanvas *canvas, int *out)
{
    ISlideBase *slide = slideOf(canvas);
    return slide ? slide->getSlideId(out) : E_FAIL;
}
