/*
 * Reads and edits the outline of a shape as numbered points. The read method turns the first path
 * of the geometry into a start and a list of line or curve segments, in points on the page,
 * flipped but not rotated. Edits hand a callback to change, which reads the outline, lets the
 * callback alter it, then stores new geometry and a new page rectangle. Numbers start at 1 and
 * include the control points of curves. S_FALSE from a callback leaves the shape alone; from read
 * it means that the outline is only a part of the geometry, which change refuses.
 */
#include "vyn/automation/shapes/formats/shape_nodes.h"

#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/automation/shapes/shape_actions.h"

#include <QTransform>

#include <cmath>

using namespace drawing;
using namespace oldapi;

void KVynShapeNodes::init(IKCoreObject *parent, AbstractShape *shape)
{
    m_shape = ObjectRef<AbstractShape>(shape);
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT createShapeNodes(IKCoreObject *parent, AbstractShape *shape, ZavShapeNodes **out)
{
    if (!out || !shape)
        return E_INVALIDARG;
    auto *nodes = zbase::KComObject<KVynShapeNodes>::create();
    // Handed out without being adopted, so the reference passes to the caller; curveOf adopts its
    // own object instead.
    nodes->init(parent, shape);
    *out = nodes;
    return S_OK;
}

// ---- The outline as points ----

int KVynShapeNodes::Outline::count() const
{
    // The start, plus one point for a line and three for a curve. A closed triangle of three lines
    // has 1 + 3 - 1 = 3.
    int points = 1;
    for (const Segment &segment : segments)
        points += segment.isCurve ? 3 : 1;
    return points - isClosed; // The last one is the first.
}

// The result points into the outline, so writing through it moves the point, and it holds only
// until segments are added or removed. segment becomes the position of the segment that owns the
// point, or -1 for the start and for an index out of range. If the first segment is a curve, 2 and
// 3 are its control points and 4 is its end.
QPointF *KVynShapeNodes::Outline::point(int index, int *segment)
{
    if (segment)
        *segment = -1;
    if (index < 1 || index > count())
        return nullptr;
    if (index == 1)
        return &start;
    int at = 2;
    for (int i = 0; i < segments.size(); ++i) {
        Segment &s = segments[i];
        const int points = s.isCurve ? 3 : 1;
        if (segment)
            *segment = i;
        if (index < at + points)
            return index == at + points - 1 ? &s.end : index == at ? &s.control1 : &s.control2;
        at += points;
    }
    return nullptr;
}

QPainterPath KVynShapeNodes::Outline::path() const
{
    QPainterPath path(start);
    for (int i = 0; i < segments.size(); ++i) {
        const Segment &s = segments[i];
        // Edits may move or replace the start of a closed outline without touching the last end,
        // so the last segment is led to the start itself.
        const QPointF end = isClosed && i == segments.size() - 1 ? start : s.end;
        s.isCurve ? path.cubicTo(s.control1, s.control2, end) : path.lineTo(end);
    }
    if (isClosed)
        path.closeSubpath();
    return path;
}

/// From the shape's own corner to the page.
static QTransform toPage(const AbstractShape *shape)
{
    // Qt applies the left factor first: the centre goes to the origin, is flipped there, and then
    // moves to its place on the page. Rotation is left out, and change makes up for it.
    const QRectF rect = pageRectOf(shape);
    const double x = shape->horizontalFlipped() ? -1 : 1, y = shape->verticalFlipped() ? -1 : 1;
    return QTransform::fromTranslate(-rect.width() / 2, -rect.height() / 2) * QTransform::fromScale(x, y)
        * QTransform::fromTranslate(rect.center().x(), rect.center().y());
}

HRESULT KVynShapeNodes::read(Outline *outline) const
{
    AbstractShape *shape = m_shape.get();
    ShapeTreeControl *drawing = shape && documentOf(shape) ? drawingOf(shape) : nullptr;
    const ShapeVisual *visual = drawing ? drawing->visualOf(shape) : nullptr;
    if (!visual)
        return E_FAIL;
    const auto paths = visual->geometry2D().paths(pageRectOf(shape).size() * EmuPerPoint, {}, 1 / EmuPerPoint);
    if (paths.isEmpty() || paths.first().path.elementCount() < 2)
        return E_ACCESSDENIED;
    HRESULT hr = paths.size() == 1 ? S_OK : S_FALSE;
    const QPainterPath path = toPage(shape).map(paths.first().path);
    outline->start = path.elementAt(0);
    for (int i = 1; i < path.elementCount(); ++i) {
        const QPainterPath::Element e = path.elementAt(i);
        if (e.isMoveTo()) {
            hr = S_FALSE;
            break;
        }
        // Qt keeps a curve as three elements in a row, two control points and the end, so two more
        // are skipped.
        if (e.isCurveTo() && i + 2 < path.elementCount()) {
            outline->segments.append({ true, e, path.elementAt(i + 1), path.elementAt(i + 2) });
            i += 2;
        } else {
            outline->segments.append({ false, {}, {}, e });
        }
    }
    constexpr double SamePlace = 0.01;
    if (outline->segments.isEmpty())
        return E_ACCESSDENIED;
    // Judged by position alone: ends within a hundredth of a point count as joined, however the
    // path was built.
    outline->isClosed = (outline->segments.last().end - outline->start).manhattanLength() < SamePlace;
    return hr;
}

// Gives the start and three points for each segment, so 3n + 1 in all, or none if read can't give
// the whole outline. A line from (0, 0) to (3, 0) gets the control points (1, 0) and (2, 0), which
// draw the same line.
QVector<QPointF> KVynShapeNodes::curve() const
{
    Outline outline;
    if (read(&outline) != S_OK)
        return {};
    QVector<QPointF> points { outline.start };
    for (const Segment &segment : qAsConst(outline.segments)) {
        const QPointF begin = points.last();
        if (segment.isCurve)
            points << segment.control1 << segment.control2;
        else
            points << (2 * begin + segment.end) / 3 << (begin + 2 * segment.end) / 3;
        points << segment.end;
    }
    return points;
}

QVector<QPointF> curveOf(AbstractShape *shape)
{
    const auto nodes = zbase::adoptPtr(zbase::KComObject<KVynShapeNodes>::create());
    nodes->init(nullptr, shape);
    return nodes->curve();
}

template <class Change>
HRESULT KVynShapeNodes::change(const char *method, Change &&change)
{
    AbstractShape *shape = m_shape.get();
    Outline outline;
    const HRESULT hr = read(&outline);
    // Storing a partial outline would drop the rest of the geometry.
    if (hr != S_OK)
        return FAILED(hr) ? hr : E_ACCESSDENIED;
    return apiCall(this, documentOf(shape), { "KShapeNodesBase", method }, [&]() -> HRESULT {
        const HRESULT changed = change(outline);
        const QPainterPath path = outline.path();
        const QRectF box = path.boundingRect(), old = pageRectOf(shape);
        if (changed != S_OK)
            return changed;
        // A flat line still has one extent and passes; an outline shrunk to a single spot doesn't.
        if (outline.segments.isEmpty() || (box.width() <= 0 && box.height() <= 0))
            return E_INVALIDARG;
        // The outline was read with the flips applied. They are undone here, or the shape's own
        // flips would mirror the new form a second time.
        const QTransform mirror = QTransform::fromScale(shape->horizontalFlipped() ? -1 : 1, shape->verticalFlipped() ? -1 : 1);
        Geometry2D form;
        form.setPath((mirror * QTransform::fromScale(TwipsPerPoint, TwipsPerPoint)).map(path));
        const KConnectionSiteKeeper keeper(shape);
        shape->notifyModelChanging(ChangeHint::Geometry);
        shape->setGeometry2D(form);
        shape->notifyModelChanged(ChangeHint::Geometry);
        // A turned shape grows about its old centre, so that the other points stay.
        QRectF place(QPointF(), box.size());
        // The box is unrotated, so the shift of its centre has to be turned as well. At 90
        // degrees, a box grown by 10 to the right has its centre shifted by (5, 0), which becomes
        // (0, 5) on the page.
        place.moveCenter(old.center() + QTransform().rotate(rotationOf(shape)).map(box.center() - old.center()));
        return setPageRect(shape, place);
    });
}

// ---- Members ----

HRESULT KVynShapeNodes::get_Count(int32_t *result)
{
    Outline outline;
    if (!result)
        return E_INVALIDARG;
    const HRESULT hr = read(&outline);
    *result = SUCCEEDED(hr) ? outline.count() : 0;
    // A partial outline is good enough for counting, so S_FALSE becomes S_OK here.
    return FAILED(hr) ? hr : S_OK;
}

uint32_t KVynShapeNodes::GetCount()
{
    int32_t count = 0;
    get_Count(&count);
    return uint32_t(count);
}

HRESULT KVynShapeNodes::SetPosition(int32_t index, float x, float y)
{
    return !std::isfinite(x) || !std::isfinite(y) ? E_INVALIDARG : change("SetPosition", [=](Outline &outline) {
        QPointF *point = outline.point(index);
        if (!point)
            return E_INVALIDARG;
        *point = { x, y };
        return S_OK;
    });
}

HRESULT KVynShapeNodes::Delete(int32_t index)
{
    return change("Delete", [=](Outline &outline) -> HRESULT {
        int segment = -1;
        // One segment has to remain, so at least two are needed. A control point takes its whole
        // curve with it. From A-B-C, deleting 1 makes B the start, and deleting 2 leaves a line
        // from A to C.
        if (!outline.point(index, &segment) || outline.segments.size() < 2)
            return E_INVALIDARG;
        if (segment < 0) {
            outline.start = outline.segments.takeFirst().end;
        } else {
            // What follows goes on from the point before.
            outline.segments.remove(segment);
        }
        return S_OK;
    });
}

/// A curve that looks like a line.
template <class Segment>
static void bend(Segment &segment, const QPointF &from)
{
    segment.isCurve = true;
    segment.control1 = from + (segment.end - from) / 3;
    segment.control2 = segment.end - (segment.end - from) / 3;
}

// The new segment follows the one that owns the point at index, also when that is a control point.
// A corner curve takes the three pairs as its control points and end. Otherwise (x1, y1) is the
// end and the other values go unused, though they must be finite too.
HRESULT KVynShapeNodes::Insert(int32_t index, ZavSegmentType segmentType, ZavEditingType editingType, float x1, float y1,
    float x2, float y2, float x3, float y3)
{
    for (const float value : { x1, y1, x2, y2, x3, y3 }) {
        if (!std::isfinite(value))
            return E_INVALIDARG;
    }
    return change("Insert", [=](Outline &outline) -> HRESULT {
        int segment = -1;
        const QPointF *point = outline.point(index, &segment);
        if (!point)
            return E_INVALIDARG;
        Segment added { false, {}, {}, { x1, y1 } };
        if (segmentType == zavSegmentCurve && editingType == zavEditingCorner)
            added = { true, { x1, y1 }, { x2, y2 }, { x3, y3 } };
        else if (segmentType == zavSegmentCurve)
            bend(added, segment < 0 ? outline.start : outline.segments[segment].end);
        outline.segments.insert(segment + 1, added);
        return S_OK;
    });
}

HRESULT KVynShapeNodes::SetSegmentType(int32_t index, ZavSegmentType segmentType)
{
    return change("SetSegmentType", [=](Outline &outline) -> HRESULT {
        int segment = -1;
        // It is the segment leaving the node that changes, so the last point of an open outline
        // has none to offer.
        if (!outline.point(index, &segment) || segment + 1 >= outline.segments.size())
            return E_INVALIDARG;
        Segment &next = outline.segments[segment + 1];
        const bool isCurve = segmentType == zavSegmentCurve;
        if (isCurve == next.isCurve)
            return S_FALSE;
        next.isCurve = isCurve;
        if (isCurve)
            bend(next, segment < 0 ? outline.start : outline.segments[segment].end);
        return S_OK;
    });
}

HRESULT KVynShapeNodes::SetEditingType(int32_t index, ZavEditingType editingType)
{
    return change("SetEditingType", [=](Outline &outline) -> HRESULT {
        int segment = -1;
        const QPointF *point = outline.point(index, &segment);
        if (!point)
            return E_INVALIDARG;
        // The start of a closed outline is also where the last segment arrives, so that one counts
        // as the segment before it.
        const bool isClosing = segment < 0 && outline.isClosed;
        Segment *before = isClosing ? &outline.segments.last() : segment < 0 ? nullptr : &outline.segments[segment];
        Segment *after = segment + 1 < outline.segments.size() ? &outline.segments[segment + 1] : nullptr;
        if (editingType == zavEditingCorner || !before || !after || !before->isCurve || !after->isCurve)
            return S_FALSE;
        // Puts both control points on one line through the node, equally far from it. With the
        // node at (10, 0) and control points (6, 0) and (12, 4), half is (3, 2), which gives (7,
        // -2) and (13, 2).
        const QPointF half = (after->control1 - before->control2) / 2;
        before->control2 = *point - half;
        after->control1 = *point + half;
        return S_OK;
    });
}

// ---- As they are stored ----

VertexInfo KVynShapeNodes::vertices() const
{
    AbstractShape *shape = m_shape.get();
    ShapeTreeControl *drawing = shape && documentOf(shape) ? drawingOf(shape) : nullptr;
    const ShapeVisual *visual = drawing ? drawing->visualOf(shape) : nullptr;
    // In twips and not mapped to the page, unlike the points that read gives.
    const auto paths = visual ? visual->geometry2D().calcVertexInfo(pageRectOf(shape).size() * EmuPerPoint, TwipsPerPoint / EmuPerPoint) : QVector<VertexInfo>();
    return paths.isEmpty() ? VertexInfo() : paths.first();
}

HRESULT KVynShapeNodes::GetNodeCount(int32_t *count)
{
    return count ? *count = vertices().points.size(), S_OK : E_INVALIDARG;
}

HRESULT KVynShapeNodes::GetNodes(QPoint *points, uint8_t *types, uint8_t *flags, int32_t capacity)
{
    const VertexInfo info = vertices();
    // Checked before anything is written, so arrays that are too small stay untouched. A null
    // array is passed over, which lets a caller ask for just some of the three.
    if (capacity < info.points.size())
        return E_FAIL;
    const auto copy = [](const auto &from, auto *to) {
        if (to)
            std::copy(from.begin(), from.end(), to);
    };
    copy(info.points, points);
    copy(info.types, types);
    copy(info.flags, flags);
    return S_OK;
}

HRESULT KVynShapeNodes::IsPathClosed(int32_t *closed)
{
    Outline outline;
    const HRESULT hr = closed ? read(&outline) : E_INVALIDARG;
    if (closed)
        *closed = SUCCEEDED(hr) && outline.isClosed;
    return FAILED(hr) ? hr : S_OK;
}

HRESULT KVynShapeNodes::ClosePath()
{
    const HRESULT hr = change("ClosePath", [](Outline &outline) -> HRESULT {
        if (outline.isClosed)
            return S_FALSE;
        // If either neighbour is a curve, the closing segment is one too. Its control points lie
        // on its ends, so it still draws as a straight line.
        const bool isCurve = outline.segments.first().isCurve || outline.segments.last().isCurve;
        outline.segments.append({ isCurve, outline.segments.last().end, outline.start, outline.start });
        outline.isClosed = true;
        return S_OK;
    });
    return FAILED(hr) ? hr : S_OK;
}

HRESULT KVynShapeNodes::OpenPathAt(const QPointF &offset, int32_t node)
{
    return change("OpenPathAt", [=](Outline &outline) -> HRESULT {
        if (!outline.isClosed)
            return S_FALSE;
        int segment = -1;
        // The last end may differ slightly from the start, and after the rotation below it can lie
        // in the middle of the outline, where path() no longer corrects it.
        outline.segments.last().end = outline.start;
        // node counts from 0. In a square A-B-C-D, node 2 is C, held by segment 1: C becomes the
        // start and the ends B, C, D, A turn into D, A, B, C. Node 0, or one out of range, opens
        // the outline at its present start.
        if (outline.point(node + 1, &segment) && segment >= 0) {
            outline.start = outline.segments[segment].end;
            std::rotate(outline.segments.begin(), outline.segments.begin() + segment + 1, outline.segments.end());
        }
        // Ends that lie on each other count as closed.
        outline.segments.last().end += offset.isNull() ? QPointF(1, 1) / TwipsPerPoint * 2 : offset;
        outline.isClosed = false;
        return S_OK;
    });
}
