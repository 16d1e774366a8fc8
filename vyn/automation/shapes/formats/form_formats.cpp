/*
 * Serves two kinds of script objects: the adjust values of one shape, and the ends, type and route
 * of connectors. The adjustments hold their shape in m_shape and check that it still belongs to a
 * document before they use it. The connector format works on the members of its target through
 * changeItems, common and eachOf. Changes to geometry are enclosed in a pair of change notices and
 * followed by an update of the connections. A route is worked out by RouteConnector, kept in
 * m_router, and put on the shape by ApplyConnectorRoute.
 */
#include "vyn/automation/shapes/formats/form_formats.h"

#include "core/api/shape.h"
#include "core/drawing/adjust_handle.h"
#include "core/drawing/angle.h"
#include "core/drawing/geometry_program.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/layer/change_hints.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"

using namespace drawing;
using namespace oldapi;

// ---- Adjust values ----

/// Markup counts in 100,000ths, or in its own parts of a degree.
constexpr double AdjustUnit = 100000, FullTurn = 360;

// Has to run right after creation, as createAdjustments does, because the other methods rely on
// m_shape. The parent may be null, and then there is no application either.
void KVynAdjustments::init(IKCoreObject *parent, AbstractShape *shape)
{
    m_shape = shape;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

static const AdjustValues &defaultsOf(const AbstractShape *shape)
{
    // The function returns a reference, so the empty list for a shape without geometry has to
    // outlive the call.
    static const AdjustValues none;
    const Geometry2D form = formOf(shape);
    return form.isNull() ? none : form.constData()->program()->defaults();
}

// The index counts from 0. Callers have already checked it against GetCount, which is 0 for a
// shape without geometry, so the form can be used here without a test.
static bool isAngle(const AbstractShape *shape, int index)
{
    const Geometry2D form = formOf(shape);
    const GeometryProgram &program = *form.constData()->program();
    // Handles can't be described without evaluated values. A size of 1 by 1 will do, since just
    // their kind and the adjust values they move are looked at.
    const std::vector<double> values = program.evaluate(QSizeF(1, 1), {});
    for (int i = 0; i < program.handleCount(); ++i) {
        const GeometryProgram::HandleInfo handle = program.handleInfo(values, i);
        // A polar handle moves two values, and the second of them is its angle.
        if (handle.polar && handle.adjust[1] == index)
            return true;
    }
    return false;
}

// Counts the defaults of the geometry, so values stated by the shape itself don't alter the
// number. A shape outside a document has none.
uint32_t KVynAdjustments::GetCount()
{
    return documentOf(m_shape.get()) ? uint32_t(defaultsOf(m_shape.get()).size()) : 0;
}

HRESULT KVynAdjustments::get_Count(int32_t *result)
{
    if (!result || !documentOf(m_shape.get()))
        return result ? E_FAIL : E_INVALIDARG;
    *result = int32_t(GetCount());
    return S_OK;
}

// Items count from 1. An angle of 270 degrees is returned as -90, and a plain value of 50000 as
// 0.5. A shape that has left its document has a count of 0, so each index is refused.
HRESULT KVynAdjustments::get_Item(int32_t index, float *result)
{
    if (!result || index < 1 || index > int(GetCount()))
        return E_INVALIDARG;
    const auto &[name, standard] = defaultsOf(m_shape.get())[index - 1];
    const Geometry2D form = formOf(m_shape.get());
    // The default holds unless the shape states a value of its own.
    double value = standard;
    for (const auto &[own, stated] : form.constData()->adjustValues()) {
        // Matched by name and not by place, because the shape's own list needn't hold each value
        // or keep the order of the defaults.
        if (form.constData()->program()->adjustName(own.value()) == name.value())
            value = stated;
    }
    // Scripts know angles as degrees to both sides.
    *result = float(isAngle(m_shape.get(), index - 1) ? std::remainder(value / Angle::PerDegree, FullTurn) : value / AdjustUnit);
    return S_OK;
}

HRESULT KVynAdjustments::put_Item(int32_t index, float value)
{
    constexpr float Most = 20000;
    // The negated test also refuses NaN. With values below 20000, the product with AdjustUnit
    // stays under 2,000,000,000 and so within a signed 32-bit number.
    if (index < 1 || index > int(GetCount()) || !(std::abs(value) < Most))
        return E_INVALIDARG;
    return apiCall(
        this, documentOf(m_shape.get()), { "KAdjustmentsBase", "put_Item" },
        [&] {
            const QByteArray name = defaultsOf(m_shape.get())[index - 1].first.value();
            // The first fmod can leave a negative angle, so a turn is added and the second takes
            // off what is too much: -90 becomes 270, and 400 becomes 40.
            const double turn = std::fmod(std::fmod(value, FullTurn) + FullTurn, FullTurn);
            // A value of 0.5 that isn't an angle is stored as 50000.
            const double stated = isAngle(m_shape.get(), index - 1) ? turn * Angle::PerDegree : value * AdjustUnit;
            m_shape->notifyModelChanging(ChangeHint::Geometry);
            m_shape->mutableGeometry().setAdjustValue(name, std::round(stated));
            m_shape->notifyModelChanged(ChangeHint::Geometry);
            // Changed geometry can move connection sites, so connectors are brought up to date
            // once the change is complete.
            KConnectHelper2::UpdateAllConnections(m_shape.get());
            return S_OK;
        },
        index, value);
}

// Returns null for a shape that doesn't offer handles, which callers treat as a failure.
static zbase::tv_stdptr<IKAdjustHandles> handlesOf(AbstractShape *shape)
{
    zbase::tv_stdptr<IKAdjustHandles> handles;
    const auto source = zbase::queryInterface<IKAdjustHandleSource>(static_cast<IKShape *>(shape));
    if (source)
        source->GetHandles(handles.put());
    return handles;
}

HRESULT KVynAdjustments::GetControlPointCount(int32_t *count)
{
    const auto handles = documentOf(m_shape.get()) ? handlesOf(m_shape.get()) : nullptr;
    return !count ? E_INVALIDARG : handles ? handles->GetCount(count) : E_FAIL;
}

// The index goes to the handles as it is, so they decide what is in range, unlike get_Item with
// its count from 1.
HRESULT KVynAdjustments::GetAdjustHandle(int32_t index, IZavAdjustHandle **out)
{
    const auto handles = documentOf(m_shape.get()) ? handlesOf(m_shape.get()) : nullptr;
    zbase::tv_stdptr<IKAdjustHandle> handle;
    if (!out || !handles || FAILED(handles->GetHandle(index, handle.put())))
        return out ? E_FAIL : E_INVALIDARG;
    // The pointer takes over the reference from creation, so the object is released if Init fails,
    // and the output then stays untouched.
    const auto adjustment = zbase::adoptPtr(zbase::KComObject<KAdjustment>::create());
    const HRESULT hr = adjustment->Init(m_shape.get(), handle.get());
    if (SUCCEEDED(hr))
        *out = zbase::tv_stdptr<IZavAdjustHandle>(adjustment.get()).detach();
    return hr;
}

// Takes values in the units of the markup, without the conversion that put_Item does. They go by
// the order of the defaults; an empty entry leaves its value alone and a shorter list leaves the
// rest alone.
HRESULT KVynAdjustments::SetAdjustValues(const std::vector<std::optional<int32_t>> &values)
{
    if (values.size() > GetCount())
        return E_INVALIDARG;
    return apiCall(this, documentOf(m_shape.get()), { "KAdjustmentsBase", "SetAdjustValues" }, [&] {
        // One pair of notices encloses the whole list, so listeners see a single change.
        m_shape->notifyModelChanging(ChangeHint::Geometry);
        for (size_t i = 0; i < values.size(); ++i) {
            if (values[i])
                m_shape->mutableGeometry().setAdjustValue(defaultsOf(m_shape.get())[i].first.value(), *values[i]);
        }
        m_shape->notifyModelChanged(ChangeHint::Geometry);
        KConnectHelper2::UpdateAllConnections(m_shape.get());
        return S_OK;
    });
}

HRESULT createAdjustments(IKCoreObject *parent, AbstractShape *shape, ZavAdjustments **out)
{
    // The caller receives the pointer just as create returns it, with no further reference added.
    auto *object = zbase::KComObject<KVynAdjustments>::create();
    object->init(parent, shape);
    *out = object;
    return S_OK;
}

// ---- Connectors ----

int connectionSiteCountOf(const AbstractShape *shape)
{
    // Groups and connectors have no sites, so connectShapeEnd refuses them as targets for any site
    // number.
    return shape->isGroupShape() || shape->isConnector() ? 0 : formOf(shape).connectionSiteCount();
}

static bool isDocked(const AbstractShape *connector, bool begin)
{
    return begin ? connector->hasStartConnection() : connector->hasEndConnection();
}

// Meaningful for a docked end; callers find that out through shapeAt first.
static ConnectionInfo dockOf(const AbstractShape *connector, bool begin)
{
    return begin ? connector->startConnection() : connector->endConnection();
}

/// Null for a free end.
static AbstractShape *shapeAt(const AbstractShape *connector, bool begin)
{
    // A connector outside a tree gives null as well, because the id of the docked shape can't be
    // looked up there.
    const ShapeTree *tree = isDocked(connector, begin) ? connector->shapeTree() : nullptr;
    return tree ? tree->find(dockOf(connector, begin).shapeId) : nullptr;
}

// Picks the pair of sites with the shortest straight line between the two shapes. If one side has
// sites at (0,0) and (10,0) and the other has one at (13,4), the squares are 185 and 25, so the
// second site wins. A connector with a free end is left alone with S_FALSE.
static HRESULT reroute(AbstractShape *connector)
{
    AbstractShape *ends[] = { shapeAt(connector, true), shapeAt(connector, false) };
    if (!ends[0] || !ends[1])
        return S_FALSE;
    const QVector<QPointF> points[] = { sitesOnPage(*ends[0]), sitesOnPage(*ends[1]) };
    // The present sites stay in use if either shape has none to compare.
    int sites[] = { dockOf(connector, true).site, dockOf(connector, false).site };
    double shortest = -1;
    for (int i = 0; i < points[0].size(); ++i) {
        for (int j = 0; j < points[1].size(); ++j) {
            const QPointF way = points[1][j] - points[0][i];
            // The square of the length is enough for comparing and saves the root.
            const double length = QPointF::dotProduct(way, way);
            // A negative value means no pair has been seen yet. Of equally short pairs the first
            // one stays.
            if (shortest < 0 || length < shortest) {
                shortest = length;
                sites[0] = i;
                sites[1] = j;
            }
        }
    }
    return KConnectRouter2::RerouteConnector(connector, ends[0], sites[0], ends[1], sites[1]);
}

HRESULT rerouteConnections(AbstractShape *shape)
{
    if (shape->isConnector())
        return reroute(shape);
    // S_FALSE means that nothing was rerouted. One connector that fails doesn't keep the others
    // from their turn.
    HRESULT result = S_FALSE;
    ShapeTree *tree = shape->shapeTree();
    // The loop runs over a copy of the list, so rerouting can't disturb it.
    for (AbstractShape *connector : tree ? tree->connectors() : std::vector<AbstractShape *>()) {
        if ((shapeAt(connector, true) == shape || shapeAt(connector, false) == shape) && reroute(connector) == S_OK)
            result = S_OK;
    }
    return result;
}

HRESULT KVynConnectorFormat::connectShapeEnd(bool begin, ZavShape *shape, int site)
{
    AbstractShape *target = getCoreShapeOfApiShape(shape);
    // Sites count from 1 for scripts, so 0 is refused here and site 1 is stored as 0 further down.
    if (!target || site < 1 || site > connectionSiteCountOf(target))
        return E_INVALIDARG;
    return changeItems(
        FormatReach::Members, begin ? "_BeginConnect" : "_EndConnect",
        [=](FormatItem &item) {
            AbstractShape *connector = item.shape();
            // The dock stores nothing but an id and a site, and the id is looked up in the
            // connector's own tree. A target from another tree couldn't be found again.
            if (!connector->isConnector() || connector->shapeTree() != target->shapeTree())
                return false;
            const ConnectionInfo dock { target->id(), site - 1 };
            begin ? connector->setStartConnection(dock) : connector->setEndConnection(dock);
            // The new dock doesn't move the connector by itself; this update does.
            return SUCCEEDED(KConnectHelper2::UpdateAllConnections(connector));
        },
        shape, site);
}

HRESULT KVynConnectorFormat::disconnectConnectorEnds(bool begin)
{
    // Removes the link and doesn't touch the geometry here.
    return changeItems(FormatReach::Members, begin ? "BeginDisconnect" : "EndDisconnect", [=](FormatItem &item) {
        begin ? item.shape()->removeStartConnection() : item.shape()->removeEndConnection();
    });
}

HRESULT KVynConnectorFormat::connectorEndConnected(bool begin, ZavTriState *result)
{
    const HRESULT hr =
        common(FormatReach::Members, result, [=](FormatItem &item) { return triState(shapeAt(item.shape(), begin)); });
    // Success codes other than S_OK become S_OK, whereas site turns them into E_FAIL.
    return FAILED(hr) ? hr : S_OK;
}

HRESULT KVynConnectorFormat::connectorEndConnectedShape(bool begin, ZavShape **result)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    AbstractShape *docked = nullptr;
    int count = 0;
    eachOf(*m_target, FormatReach::Members, [&](FormatItem &item) {
        docked = shapeAt(item.shape(), begin);
        ++count;
    });
    // The loop keeps the last shape it saw, so the answer is good for a single member alone. A
    // free end fails too, with the result left null.
    if (count != 1 || !docked)
        return E_FAIL;
    vynoldapi::Shape *shape = nullptr;
    const HRESULT made = createZavShape(GetParent(), docked, &shape);
    *result = shape;
    return made;
}

HRESULT KVynConnectorFormat::site(bool begin, int32_t *result)
{
    // Counted while common visits the members and tested after it, so several connectors fail even
    // if they agree on a site.
    int count = 0;
    return common(FormatReach::Members, result,
               [&](FormatItem &item) {
                   ++count;
                   // Stored sites count from 0, so site 0 is reported as 1. A free end gives -1.
                   return shapeAt(item.shape(), begin) ? dockOf(item.shape(), begin).site + 1 : -1;
               })
                == S_OK
            && count == 1
        ? S_OK
        : E_FAIL;
}

HRESULT KVynConnectorFormat::get_Type(ZavConnectorType *result)
{
    const HRESULT hr = common(FormatReach::Members, result,
        [](FormatItem &item) { return ZavConnectorType(_getCxnStyleFrom(item.shape())); });
    return FAILED(hr) ? hr : S_OK;
}

HRESULT KVynConnectorFormat::put_Type(ZavConnectorType value)
{
    // Straight, bent and curved in the order of the connector types, which count from 1; the range
    // test keeps the index inside.
    constexpr PresetShapeType forms[] = { ShapeStraightConnector1, ShapeBentConnector3, ShapeCurvedConnector3 };
    if (value < zavConnectorStraight || value > zavConnectorCurve)
        return E_INVALIDARG;
    return changeItems(
        FormatReach::Members, "put_Type",
        [=](FormatItem &item) {
            AbstractShape *connector = item.shape();
            // A connector that already has this style keeps its geometry and isn't set back to the
            // preset.
            if (_getCxnStyleFrom(connector) == int(value))
                return true;
            connector->notifyModelChanging(ChangeHint::Geometry);
            connector->setPresetGeometry(forms[value - 1]);
            connector->notifyModelChanged(ChangeHint::Geometry);
            // The preset knows nothing of the docked ends, so the connector has to be fitted to
            // them again.
            return SUCCEEDED(KConnectHelper2::UpdateAllConnections(connector));
        },
        value);
}

AbstractShape *KVynConnectorFormat::single()
{
    AbstractShape *connector = nullptr;
    int count = 0;
    eachOf(*m_target, FormatReach::Members, [&](FormatItem &item) {
        ++count;
        connector = item.shape();
    });
    // Null for none, for several, or for one shape that isn't a connector. The count is tested
    // first, since without members the pointer is still null.
    return count == 1 && connector->isConnector() ? connector : nullptr;
}

// A given angle wins; otherwise the end faces the other one along the longer axis. From (0,0) to
// (30,-50) that is up, as y grows downwards. Equal distances go by the vertical axis, and two ends
// at the same point face down.
static KOPLDirection directionOf(const ZavRouteEnd &end, const QPoint &other)
{
    if (end.angle)
        return KConnectHelper2::AngleToDir(Angle::fromDegree(*end.angle));
    const QPoint way = other - end.point;
    if (std::abs(way.x()) > std::abs(way.y()))
        return way.x() < 0 ? DirectionLeft : DirectionRight;
    return way.y() < 0 ? DirectionUp : DirectionDown;
}

HRESULT KVynConnectorFormat::RouteConnector(const ZavRouteEnd &begin, const ZavRouteEnd &end, std::vector<QPoint> *way)
{
    const AbstractShape *connector = single();
    if (!way || !connector)
        return way ? E_FAIL : E_INVALIDARG;
    KConnectRouter2 router;
    router.SetConnectType(_getCxnStyleFrom(connector));
    // Each end gets the point of the other one, so that both face each other unless an angle says
    // otherwise.
    router.SetParameter(
        begin.point, end.point, directionOf(begin, end.point), directionOf(end, begin.point), begin.shape, end.shape);
    HRESULT hr = router.Arrange();
    if (SUCCEEDED(hr))
        hr = router.GetPoints(way);
    // Kept once the points could be read as well, so a failed attempt leaves an earlier route
    // ready to apply.
    if (SUCCEEDED(hr))
        m_router = router;
    return hr;
}

HRESULT KVynConnectorFormat::ApplyConnectorRoute()
{
    // Needs a route from an earlier RouteConnector, and asks for the single connector again
    // because the target may have changed since. The route is kept afterwards and can be applied
    // once more.
    if (!m_router || !single())
        return E_FAIL;
    return changeItems(FormatReach::Members, "ApplyConnectorRoute",
        [this](FormatItem &item) { return SUCCEEDED(m_router->ConvertToShape(item.shape(), false, false)); });
}

HRESULT createConnectorFormat(IKCoreObject *parent, IKShapeRange *range, ZavConnectorFormat **out)
{
    return createFormat<KVynConnectorFormat>(parent, formatTargetOf(range), out);
}
