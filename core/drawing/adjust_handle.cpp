/*
 * Lets scripts and tools read and move the handles that drive a shape's adjust values. A source
 * asks the shape for its geometry and makes a list from it; the list makes single handles by
 * index, and these answer from that geometry without touching the shape. KAdjustment joins one
 * handle with its shape: it passes the shape's present size to the handle, and writes new values
 * into the shape. Callers speak in twips, while the geometry program is evaluated in EMU, so sizes
 * and points are converted on the way.
 */
#include "core/drawing/adjust_handle.h"

#include "core/base/com_object.h"
#include "core/base/units.h"
#include "core/drawing/geometry_program.h"
#include "core/drawing/shape.h"

#include <algorithm>
#include <cmath>

namespace {

using namespace drawing;

// Evaluates the program anew in each call, because places and ranges depend on the size passed in.
class AdjustHandleImpl : public IKAdjustHandle {
    Z_MAP_BEGIN(AdjustHandleImpl)
    Z_ITEM(IKAdjustHandle)
    Z_MAP_END
public:
    AdjustHandleImpl(const Geometry2D &geometry, int index)
        : m_geometry(geometry)
        , m_program(geometry.constData()->program())
        , m_index(index)
    {
    }
    virtual ~AdjustHandleImpl() = default;

    // The last argument scales the place from EMU back to twips.
    HRESULT GetPosition(const QSizeF &size, QPointF *out) override
    {
        *out = m_program->handle(values(size), m_index, 1 / EmuPerTwip);
        return S_OK;
    }
    HRESULT GetValues(const QPointF &point, const QSizeF &size, int out[2]) override
    {
        // Only works out what a move would give; the geometry held here is const and stays as it
        // was.
        const AdjustValues moved = m_geometry.moveControlPoint(size * EmuPerTwip, {}, m_index, point * EmuPerTwip);
        const GeometryProgram::HandleInfo info = m_program->handleInfo(values(size), m_index);
        // The moved values come with names, the handle knows only positions, so the program's
        // defaults translate. With adjust { 1, -1 }, the first result is the rounded value named
        // like defaults()[1], and the second stays 0.
        for (int direction = 0; direction < 2; ++direction) {
            out[direction] = 0;
            for (const auto &value : moved) {
                if (info.adjust[direction] >= 0
                    && value.first == m_program->defaults()[size_t(info.adjust[direction])].first)
                    out[direction] = int(std::lround(value.second));
            }
        }
        return S_OK;
    }
    HRESULT GetTargets(Target out[2]) override
    {
        // No size is given here, so 1 by 1 twip stands in; just the positions are read, not the
        // ranges.
        const GeometryProgram::HandleInfo info = m_program->handleInfo(values({ 1, 1 }), m_index);
        for (int direction = 0; direction < 2; ++direction) {
            out[direction].kind = info.adjust[direction] < 0 ? Target::None : Target::AdjustValue;
            out[direction].position = info.adjust[direction];
        }
        return S_OK;
    }
    HRESULT IsPolar(BOOL *out) override
    {
        *out = m_program->handleInfo(values({ 1, 1 }), m_index).polar;
        return S_OK;
    }
    // The direction is checked before it is used as an index. On failure both results are left
    // untouched.
    HRESULT GetRange(const QSizeF &size, int direction, double *least, double *greatest) override
    {
        const GeometryProgram::HandleInfo info = m_program->handleInfo(values(size), m_index);
        if (direction < 0 || direction > 1 || info.adjust[direction] < 0)
            return E_INVALIDARG;
        *least = info.min[direction];
        *greatest = info.max[direction];
        return S_OK;
    }

private:
    std::vector<double> values(const QSizeF &size) const
    {
        return m_program->evaluate(size * EmuPerTwip, m_geometry.constData()->adjustValues());
    }

    const Geometry2D m_geometry;
    const std::shared_ptr<const GeometryProgram> m_program;
    const int m_index;
};

class AdjustHandlesImpl : public IKAdjustHandles {
    Z_MAP_BEGIN(AdjustHandlesImpl)
    Z_ITEM(IKAdjustHandles)
    Z_MAP_END
public:
    explicit AdjustHandlesImpl(const Geometry2D &geometry)
        : m_geometry(geometry)
    {
    }
    virtual ~AdjustHandlesImpl() = default;

    // A null geometry counts as having no handles. GetHandle then refuses each index, and no
    // handle is built on a geometry without a program.
    HRESULT GetCount(int *out) override
    {
        *out = m_geometry.isNull() ? 0 : m_geometry.constData()->program()->handleCount();
        return S_OK;
    }
    HRESULT GetHandle(int index, IKAdjustHandle **out) override
    {
        int count = 0;
        GetCount(&count);
        *out = nullptr;
        if (index < 0 || index >= count)
            return E_INVALIDARG;
        *out = zbase::KComObject<AdjustHandleImpl>::create(m_geometry, index);
        return S_OK;
    }

private:
    const Geometry2D m_geometry;
};

// Reads the shape's geometry at each GetHandles, so one source can serve for as long as the shape
// changes.
class AdjustHandleSourceImpl : public IKAdjustHandleSource {
    Z_MAP_BEGIN(AdjustHandleSourceImpl)
    Z_ITEM(IKAdjustHandleSource)
    Z_MAP_END
public:
    explicit AdjustHandleSourceImpl(IKShape *shape)
        : m_shape(shape)
    {
    }
    virtual ~AdjustHandleSourceImpl() = default;

    HRESULT GetHandles(IKAdjustHandles **out) override
    {
        *out = zbase::KComObject<AdjustHandlesImpl>::create(m_shape->coreShape()->geometry2D());
        return S_OK;
    }

private:
    const zbase::tv_stdptr<IKShape> m_shape;
};

}

// The cast to the interface must come before the type is lost, as the receiver can only take the
// void pointer for that interface.
HRESULT createAdjustHandleSource(IKShape *shape, void **out)
{
    *out = static_cast<IKAdjustHandleSource *>(zbase::KComObject<AdjustHandleSourceImpl>::create(shape));
    return S_OK;
}

// Null arguments are refused before Term, so a former pair then stays in place. The starting place
// is stored last, as it needs both shape and handle.
HRESULT KAdjustment::Init(IKShape *shape, IKAdjustHandle *handle)
{
    if (!shape || !handle)
        return E_INVALIDARG;
    Term();
    m_shape = shape;
    m_shape->AddRef();
    m_handle = handle;
    m_handle->AddRef();
    return GetHandlePos(&m_original);
}

// Clearing the pointers makes a second call harmless, which matters because the final release
// calls this again.
void KAdjustment::Term()
{
    if (m_shape)
        m_shape->Release();
    if (m_handle)
        m_handle->Release();
    m_shape = nullptr;
    m_handle = nullptr;
}

// Uses the shape without a check, so callers test the handle first: Init sets both and Term clears
// both. The extents are read each time and follow a resized shape.
QSizeF KAdjustment::size() const
{
    return m_shape->coreShape()->extents() / EmuPerTwip;
}

HRESULT KAdjustment::GetHandlePos(QPoint *out)
{
    if (!m_handle)
        return E_FAIL;
    QPointF place;
    const HRESULT hr = m_handle->GetPosition(size(), &place);
    *out = place.toPoint();
    return hr;
}

HRESULT KAdjustment::GetOrgAdjustHandlePos(QPoint *out)
{
    *out = m_original;
    return m_handle ? S_OK : E_FAIL;
}

HRESULT KAdjustment::IsHandleSwitch(BOOL *out)
{
    *out = 0;
    return m_handle ? S_OK : E_FAIL;
}

HRESULT KAdjustment::GetPolor(BOOL *out)
{
    return m_handle ? m_handle->IsPolar(out) : E_FAIL;
}

HRESULT KAdjustment::IsLinearHandle(BOOL *out)
{
    BOOL polar = 0;
    const HRESULT hr = GetPolor(&polar);
    *out = !polar;
    return hr;
}

HRESULT KAdjustment::range(int direction, int *least, int *greatest)
{
    double from = 0, to = 0;
    const HRESULT hr = m_handle ? m_handle->GetRange(size(), direction, &from, &to) : E_FAIL;
    if (FAILED(hr))
        return hr;
    // Bounded while still double, since converting a value outside the range of int is undefined.
    // A greatest value of 3e9 comes out as 2147483647.
    constexpr double Limit = 2147483647;
    *least = int(qBound(-Limit, from, Limit));
    *greatest = int(qBound(-Limit, to, Limit));
    return S_OK;
}

HRESULT KAdjustment::GetLinearXRange(int *least, int *greatest)
{
    return range(0, least, greatest);
}

HRESULT KAdjustment::GetLinearYRange(int *least, int *greatest)
{
    return range(1, least, greatest);
}

// For a polar handle, direction 0 is the radius. Without a handle polar stays 0, so this fails as
// well.
HRESULT KAdjustment::GetRadiusRange(int *least, int *greatest)
{
    BOOL polar = 0;
    GetPolor(&polar);
    return polar ? range(0, least, greatest) : E_FAIL;
}

// Gives positions counted from 0, or -1 for a direction that drives nothing.
HRESULT KAdjustment::GetHandleToken(int *first, int *second)
{
    if (!m_handle)
        return E_FAIL;
    IKAdjustHandle::Target targets[2];
    m_handle->GetTargets(targets);
    *first = targets[0].position;
    *second = targets[1].position;
    return S_OK;
}

// The values are not read from the geometry but worked out by asking what would bring the handle
// to where it already is. That place is rounded to whole twips first.
HRESULT KAdjustment::GetAdjustHandlePos(int *first, int *second)
{
    QPoint place;
    int values[2] = {};
    if (FAILED(GetHandlePos(&place)))
        return E_FAIL;
    m_handle->GetValues(place, size(), values);
    *first = values[0];
    *second = values[1];
    return S_OK;
}

// Writes to the shape, not to the geometry the handle was made from, so take a new handle from the
// source afterwards. The argument for a direction that drives nothing is ignored.
HRESULT KAdjustment::SetAdjustHandlePos(int first, int second)
{
    if (!m_handle)
        return E_FAIL;
    IKAdjustHandle::Target targets[2];
    m_handle->GetTargets(targets);
    const int values[] = { first, second };
    AbstractShape *shape = m_shape->coreShape();
    for (int direction = 0; direction < 2; ++direction) {
        if (targets[direction].kind == IKAdjustHandle::Target::AdjustValue)
            shape->mutableGeometry().setAdjustValue(
                "adj" + QByteArray::number(targets[direction].position + 1), values[direction]);
    }
    return S_OK;
}
