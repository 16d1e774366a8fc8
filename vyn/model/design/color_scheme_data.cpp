/*
 * Eight-colour schemes of old presentations are kept here as plain lists, read from a theme's
 * colours or turned into the twelve that a theme needs. Reading a theme goes through a shared pool
 * when one is set, so that equal schemes end up as one object; without a pool each call makes its
 * own. The pool is handed out without a reference, so nobody may keep it beyond
 * clearColorSchemeDataPool. The rest finds the slide behind a drawing canvas by way of the
 * canvas's parent.
 */
#include "vyn/model/design/color_scheme_data.h"

#include "core/drawing/shape_tree.h"
#include "core/drawing/theme_agent.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"

#include <QColor>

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
    // The limit is eight, not the present size: index 5 of an empty list is fine, as the list
    // grows first and the colours nobody set become 0.
    if (index < 0 || index >= SchemeColorCount)
        return E_INVALIDARG;
    if (m_colors.size() < SchemeColorCount)
        m_colors.resize(SchemeColorCount);
    m_colors[static_cast<size_t>(index)] = color;
    return S_OK;
}

tv_stdptr<IColorSchemeData> colorSchemeDataOf(const drawing::SchemeColorInterpreter &theme)
{
    uint32_t colors[SchemeColorCount];
    for (int i = 0; i < SchemeColorCount; ++i)
        colors[i] = theme.toRgb(drawing::Color(drawing::ColorHelper::getSchemeColor(i))).rgb();
    if (IColorSchemeDataPool *shared = getColorSchemeDataPool()) {
        tv_stdptr<IColorSchemeData> known;
        shared->getOrCreate(colors, SchemeColorCount, known.put());
        return known;
    }
    const auto data = adoptPtr(KComObject<KColorSchemeData>::create());
    data->setColors(colors, SchemeColorCount);
    return tv_stdptr<IColorSchemeData>(data.get());
}

/// As the charts of old programs chose further colours: light ones of the background and fills, darker ones of the others.
static uint32_t derived(uint32_t color, bool isLight, double share, double less)
{
    const auto part = [&](double c) {
        // Light: values below 30 give 170, and 255 gives 76.08 + 11.17 + 168, which is cut to 255.
        // Dark: 0x33 with 0.9 and 1 gives 45.9 - 1, rounded to 45.
        const double value = !isLight ? share * c - less : c < 30 ? 170 : 0.00117 * c * c + 0.0438 * c + 168;
        return qBound(0, qRound(value), 255);
    };
    return qRgb(part(qRed(color)), part(qGreen(color)), part(qBlue(color)));
}

std::array<uint32_t, 12> themeColorsOf(const uint32_t *eight)
{
    // Old schemes name the background before the text, themes the dark colour before the light
    // one, so both pairs are swapped. Accents 3 to 6 come from background, text and the two
    // accents.
    return { eight[1], eight[0], eight[3], eight[2], eight[4], eight[5], derived(eight[0], true, 0, 0), derived(eight[1], false, 0.87, 2),
        derived(eight[4], true, 0, 0), derived(eight[5], false, 0.9, 1), eight[6], eight[7] };
}

HRESULT KColorSchemeDataPool::getOrCreate(const uint32_t *colors, int count, IColorSchemeData **out)
{
    tv_stdptr<IColorSchemeData> found;
    for (const auto &pooled : m_pool) {
        int n = 0;
        const uint32_t *mine = nullptr;
        pooled->getCount(&n);
        pooled->getColors(&mine);
        // The counts are compared first, so that std::equal doesn't read past the end of a shorter
        // list.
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
    // What out holds is released, so it must be null or a counted reference when this is called.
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
