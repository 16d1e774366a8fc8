#include "vyn/model/design/color_scheme_data.h"

#include "core/base/com_object.h"
#include "core/base/ptr.h"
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

namespace {

class KColorSchemeDataPool : public IColorSchemeDataPool {
    Z_MAP_BEGIN(KColorSchemeDataPool)
    Z_ITEM(IColorSchemeDataPool)
    Z_MAP_END
public:
    HRESULT getOrCreate(const uint32_t *colors, int count, IColorSchemeData **out) override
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

protected:
    ~KColorSchemeDataPool() = default;

private:
    std::vector<tv_stdptr<IColorSchemeData>> m_pool;
};

class KVynDrawingCanvasTool : public IKVynDrawingCanvasTool {
    Z_MAP_BEGIN(KVynDrawingCanvasTool)
    Z_ITEM(IKVynDrawingCanvasTool)
    Z_MAP_END
public:
    int isMasterCanvas(IKDrawingCanvas *canvas) override
    {
        ISlideBase *slide = slideOf(canvas);
        return slide && slide->isMasterKind();
    }
    HRESULT getCanvasSlideId(IKDrawingCanvas *canvas, int *out) override
    {
        ISlideBase *slide = slideOf(canvas);
        return slide ? slide->getSlideId(out) : E_FAIL;
    }

protected:
    ~KVynDrawingCanvasTool() = default;

private:
    static ISlideBase *slideOf(IKDrawingCanvas *canvas)
    {
        const auto *drawing = dynamic_cast<drawing::AbstractCanvas *>(canvas);
        IUnknown *parent = drawing ? drawing->canvasParent() : nullptr;
        // The page owns its canvas, so it outlives the reference given back here.
        return parent ? zbase::queryInterface<ISlideBase>(parent).get() : nullptr;
    }
};

}

