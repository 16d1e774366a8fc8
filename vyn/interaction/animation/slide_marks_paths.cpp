// The ways of motion paths on a slide: moved by their handles, drawn, and changed point by point.
#include "core/edit/shape_tree_control.h"
#include "core/edit/snapper.h"
#include "core/edit/uil_base.h"
#include "core/layer/context.h"
#include "core/layer/uil_control.h"
#include "core/layer/view_objects.h"
#include "core/store/trans_guard.h"
#include "vyn/animation/model/effect_selection.h"
#include "vyn/animation/model/slide_timing.h"
#include "vyn/interaction/animation/slide_marks.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/controls/document_control.h"
#include "vyn/view/controls/shape_tree_control.h"
#include "vyn/view/controls/slide_control.h"
#include "vyn/view/visuals/slide_visual.h"

#include <QLineF>

#include <algorithm>

// Turns mouse and key input into changed motion paths: whole paths dragged or nudged, new ones
// drawn, and single points edited. A drag runs through startDrag(), drag() and drop(), with its
// state in m_drag. Point editing copies the path into m_points on a press, changes that copy on
// moves and commits it on release, and menu commands work on the same copy later. Until then the
// stored path is untouched. Dragging, nudging and point editing all end in store(), which writes
// the paths back to the slide's timing in one transaction.
constexpr double GripReach = 6; // unscaled pixels
constexpr double PathReach = 250; // twips at a zoom of 1 within which guides catch

// ---- Dragging ----

static drawing::ShapeTreeControl *drawingOf(VynAbstractDocumentControl *document)
{
    VynSlideControl *slide = document->getActiveSlideControl();
    return slide ? slide->getShapeTreeControl() : nullptr;
}

void KEzuUilogic::startDrag(const KMotionPathObject &way, KEzuObjectUilHelper::Grip grip, const QPointF &point)
{
    m_drag = KEzuObjectUilHelper(grip, way.path, point);
    m_dragged = way.id;
    drawing::ShapeTreeControl *drawing = drawingOf(m_control);
    // Without an active slide control there are no guides, and drag() then follows the mouse
    // alone.
    m_snapper = drawing ? std::make_unique<drawing::Snapper>(drawing, PathReach) : nullptr;
}

void KEzuUilogic::drag(const QPointF &point, ZAV_ShiftState shift)
{
    QPointF to = point;
    // Alt switches the guides off, and turning has no position that could catch on them.
    if (m_snapper && !(shift & AltKey) && m_drag.grip() != KEzuObjectUilHelper::Turn) {
        // Moved to the raw point first, because the correction depends on where the path would
        // lie. A whole path catches with its bounding box, any other grip with the point itself,
        // as a rectangle without size. The correction is an offset: with the mouse at 1000 and a
        // correction of 40, the second moveTo() gets 1040.
        m_drag.moveTo(point);
        to += m_drag.grip() == KEzuObjectUilHelper::Outline ? m_snapper->correction(m_drag.path().way.boundingRect().translated(m_drag.way()))
                                                 : m_snapper->correction({ point, QSizeF(0, 0) });
    }
    m_drag.moveTo(to);
    m_drag.setKeys(shift);
    repaint();
}

TurnedPath KEzuUilogic::changed(const KMotionPathObject &way) const
{
    // Before the mouse has moved, or for a path that is not selected, the stored path comes back
    // as it is. All selected paths follow the drag, and the flag tells the helper which of them
    // owns the handle.
    const bool isDragged = m_drag.grip() != KEzuObjectUilHelper::None && !m_drag.way().isNull() && isSelected(way.id);
    return isDragged ? m_drag.changed(way.path, way.id == m_dragged) : way.path;
}

void KEzuUilogic::drop(bool changes)
{
    // Read before m_drag is reset below, and so are the results of changed(), which would
    // otherwise return the old paths. With changes false the list stays empty, store() does
    // nothing and the drag is abandoned.
    const bool isClick = m_drag.way().isNull();
    std::vector<std::pair<int, TurnedPath>> paths;
    for (const KMotionPathObject &own : m_ways) {
        if (changes && !isClick && isSelected(own.id))
            paths.emplace_back(own.id, changed(own));
    }
    m_drag = {};
    m_snapper.reset();
    store(paths);
    if (isClick && m_deselects)
        choose({ m_dragged }, true);
    repaint();
}

/// With arrow keys. changes: else it only says whether it would.
bool KEzuUilogic::nudgePaths(ULONG key, ZAV_ShiftState shift, bool changes)
{
    // Any other key leaves this null, so nothing is collected and the result is false. Up is
    // negative, as y grows downwards.
    const QPointF way = key == KeyLeft ? QPointF(-1, 0) : key == KeyRight ? QPointF(1, 0) : key == KeyUpArrow ? QPointF(0, -1) : key == KeyDownArrow ? QPointF(0, 1) : QPointF();
    layOut();
    // From one line of the grid to the next, as shapes go, and finely with Ctrl.
    float spacing = 0;
    IPresentation *presentation = m_control->document()->getPresentation();
    const bool snaps = presentation->getDataFlag(DKPresentationData::SnapsToGrid) && !(shift & (ShiftKey | CtrlKey))
        && SUCCEEDED(presentation->getGridDistance(&spacing)) && spacing > 0;
    constexpr int Far = 10;
    // A grid spacing of 120 moves by 120. Without the grid, and with pixel() at 15, a step is 15
    // twips, or 150 with Shift. Shift and Ctrl each turn the grid off.
    const QPointF by = way * (snaps ? double(spacing) : (shift & ShiftKey ? Far : 1) * pixel());
    std::vector<std::pair<int, TurnedPath>> moved;
    for (const KMotionPathObject &own : m_ways) {
        if (!way.isNull() && isSelected(own.id))
            moved.emplace_back(own.id, own.path.mapped(QTransform::fromTranslate(by.x(), by.y())));
    }
    if (changes)
        store(moved);
    return !moved.empty();
}

void KEzuUilogic::store(const std::vector<std::pair<int, TurnedPath>> &paths)
{
    // Checked before the transaction opens, so that a mere click or a document that can't be
    // edited leaves no undo step.
    if (paths.empty() || !m_control->canEdit())
        return;
    const QSizeF size = slide()->rect().size();
    KTransToolGuard guard(m_control->getTransactionTool(), animationStep);
    // Read anew from the page, as m_timing is shared and const. Effects that are no longer found
    // are skipped.
    KEzuOperation timing(page());
    for (const auto &path : paths) {
        KEzuEffect *effect = timing.find(path.first);
        const KMotionPathObject *way = wayOf(path.first);
        // Paths are held here in twips of the slide but stored as fractions of its size, relative
        // to the origin of the path. On a slide 9600 wide with the origin at 2400, x = 4800 is
        // stored as (4800 - 2400) / 9600 = 0.25.
        if (effect && way)
            effect->setTurnedPath(path.second.mapped(QTransform(size.width(), 0, 0, size.height(), way->origin.x(), way->origin.y()).inverted()));
    }
    guard.done = SUCCEEDED(timing.store());
    repaint();
}

// ---- Drawing ----

bool KEzuUilogic::isOtherToolActive() const
{
    drawing::ShapeTreeControl *drawing = drawingOf(m_control);
    LayerUilControl *tools = drawing ? drawing->getUilControl() : nullptr;
    return tools && tools->IsInLocalUil();
}

HRESULT KEzuUilogic::draw(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    KEzuDocService &marks = KEzuDocService::get();
    PathDrawing &drawing = marks.drawing;
    // The first press ties the drawing to this slide. Until then it may begin on any.
    if (event == MousePress && !marks.drawnOn)
        marks.drawnOn = page();
    if (marks.drawnOn && marks.drawnOn != page()) {
        marks.endTools(); // it was begun on another slide
        return NotHandled;
    }
    QPointF to = point;
    // Only the point handed to the drawing is snapped. The search for an outline uses the raw one,
    // as it must hit what is under the mouse.
    if (drawing::ShapeTreeControl *shapes = drawing.snaps() && !(shift & AltKey) ? drawingOf(m_control) : nullptr)
        to = drawing::Snapper(shapes, PathReach).snapped(point);
    m_to = point;
    // Done before onMouse(), so that a press already finds the outline at its own position.
    if (drawing.wantsOutline())
        drawing.setOutline(m_outlines.traceOutline(slide(), point, pixel()));
    if (ICursor *cursor = m_control->getCursor())
        cursor->setCursor(drawing.cursor());
    // This may finish the drawing, so isActive() is asked again afterwards. If a release finished
    // it, nothing is left to swallow.
    drawing.onMouse(event, shift, to);
    // What follows the last press belongs to nobody else.
    m_swallows = !drawing.isActive() && event != MouseRelease;
    repaint();
    return S_OK;
}

// ---- Points ----

HRESULT KEzuUilogic::editPoints(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point)
{
    const KMotionPathObject *way = editedWay();
    // The path may have vanished or the document become read-only since editing began. Editing
    // ends then, and the event is left to others.
    if (!way || !m_control->canEdit()) {
        KEzuDocService::get().editPoints(0);
        return NotHandled;
    }
    if (m_isPointHeld) {
        if (event == MouseMove) {
            m_to = point;
            // The copy is built afresh from the stored path on each move, since insert() adds a
            // point every time: three moves must leave one new point, not three. This also
            // replaces the point that a press with Ctrl put in.
            if (m_segment >= 0) { // dragging the way itself bends it at a new point
                *m_points = KEzuObjectEditPoint(way->path.way, way->path.pointTypes);
                if (m_segment >= m_points->count() || (m_segment == 0 && !m_points->isClosed())) {
                    forgetPoints(); // undone meanwhile, it lacks that part
                    return S_OK;
                }
                m_points->insert(m_segment, point);
            } else {
                m_points->move(m_point, m_part, point);
            }
            repaint();
        } else if (event == MouseRelease || event == MouseLostCapture) {
            m_isPointHeld = false;
            // A press with Ctrl adds a point without any movement, so comparing the positions
            // alone would lose it. A plain click changes neither and stores nothing. Losing the
            // mouse capture commits just as a release does.
            const bool isAdded = m_points->count() > KEzuObjectEditPoint(way->path.way, way->path.pointTypes).count();
            if (isAdded || m_from != m_to)
                commitPath(*way);
        }
        return S_OK;
    }
    if (event == MouseDoubleClick)
        return NotHandled; // opens the options as ever
    if (event == MousePress || event == MouseRightPress)
        return pressPoints(event, shift, point, *way);
    // The right press before it has set m_point or m_segment through pressPoints(), and they
    // decide which menu opens.
    if (event == MouseRightRelease && (m_point >= 0 || m_segment >= 0)) {
        const QPointF pane = slide()->mapToParent(point);
        showPopupMenu(m_control, pane.x(), pane.y(), m_point >= 0 ? u"Motion Path Point Popup Menu" : u"Motion Path Segment Popup Menu");
        return S_OK;
    }
    if (event != MouseMove)
        return S_OK;
    // Points are tried before segments, as each point also lies on the path. Away from both, the
    // move is left to others.
    const KEzuObjectEditPoint points(way->path.way, way->path.pointTypes);
    const double reach = GripReach * pixel();
    const bool isPoint = points.hitVertex(point, reach) >= 0;
    if (!isPoint && points.hitSegment(point, reach) < 0)
        return NotHandled;
    if (ICursor *cursor = m_control->getCursor())
        cursor->setCursor(isPoint ? CursorEditPoint : CursorOverPath);
    return S_OK;
}

// Looks for a hit in the order handles of the active point, points, segments, so that the smaller
// target wins where they overlap. Afterwards at most one of m_point and m_segment is set, on which
// can() and run() rely.
HRESULT KEzuUilogic::pressPoints(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point, const KMotionPathObject &way)
{
    KEzuDocService &marks = KEzuDocService::get();
    const double reach = GripReach * pixel();
    KEzuObjectEditPoint points(way.path.way, way.path.pointTypes);
    m_point = m_segment = -1;
    m_part = KEzuObjectEditPoint::Itself;
    for (const auto part : { KEzuObjectEditPoint::Before, KEzuObjectEditPoint::After }) {
        // m_active outlives a commit, so it may lie beyond the end of a path that has become
        // shorter.
        if (m_active < 0 || m_active >= points.count() || !points.has(m_active, part))
            continue;
        const KEzuObjectEditPoint::Point &active = points.point(m_active);
        if (m_point < 0 && QLineF(part == KEzuObjectEditPoint::Before ? active.before : active.after, point).length() <= reach) {
            m_point = m_active;
            m_part = part;
        }
    }
    if (m_point < 0)
        m_point = points.hitVertex(point, reach);
    if (m_point < 0)
        m_segment = points.hitSegment(point, reach);
    if (m_point < 0 && m_segment < 0) {
        m_active = -1;
        // Another path is edited next; a press beside all of them ends it.
        const KMotionPathObject *hit = hitTestPathOutlines(point);
        const KMotionPathObject other = hit ? *hit : KMotionPathObject(); // choosing lays them all out anew
        marks.editPoints(other.id, page());
        if (!hit)
            return NotHandled;
        choose({ other.id }, false);
        // Else the release of this same click could take back the choice just made.
        m_deselects = false;
        if (event == MousePress)
            startDrag(other, KEzuObjectUilHelper::Outline, point);
        return S_OK;
    }
    // Kept after the release as well, because can() refuses the menu commands without it.
    m_points = std::make_unique<KEzuObjectEditPoint>(points);
    m_from = m_to = point;
    if (m_part == KEzuObjectEditPoint::Itself)
        m_active = m_point; // none for a segment
    if (event == MousePress && shift & CtrlKey) {
        if (m_point >= 0) {
            marks.run(KEzuDocService::RemovePoint);
            return S_OK;
        }
        m_points->insert(m_segment, point); // and may be dragged at once
    }
    // A right press only marks the point or segment for the menu and starts no drag.
    m_isPointHeld = event == MousePress;
    repaint();
    return S_OK;
}

void KEzuUilogic::forgetPoints()
{
    m_points.reset();
    // These are indices into the edited path and mean nothing once it is another one.
    m_point = m_segment = m_active = -1;
    m_isPointHeld = false;
}

void KEzuUilogic::commitPath(const KMotionPathObject &way)
{
    // Starts from a copy, so that whatever else belongs to the path is kept. Outline and point
    // types are replaced together, as they have to match.
    TurnedPath path = way.path;
    path.way = m_points->path();
    path.pointTypes = m_points->types();
    store({ { way.id, path } });
}

bool KEzuUilogic::can(KEzuDocService::PointCommand command) const
{
    if (!m_points || !editedWay() || !m_control->canEdit())
        return false;
    switch (command) {
    case KEzuDocService::RemovePoint: return m_point >= 0 && m_points->canRemove();
    case KEzuDocService::PointType: return m_point >= 0;
    // A segment can be taken out of a closed path only, which it opens.
    case KEzuDocService::RemoveSegment: return m_segment >= 0 && m_points->isClosed();
    default: return m_segment >= 0;
    }
}

int KEzuUilogic::valueOf(KEzuDocService::PointCommand command) const
{
    // -1 means that the command is not possible now. Otherwise it is the type for PointType, 1 or
    // 0 for CurveSegment depending on whether the segment is curved, and 0 for the rest.
    if (!can(command))
        return -1;
    if (command == KEzuDocService::PointType)
        return m_points->point(m_point).type;
    return command == KEzuDocService::CurveSegment && m_points->point(m_segment).isCurve;
}

bool KEzuUilogic::run(KEzuDocService::PointCommand command, int value)
{
    const KMotionPathObject *way = editedWay();
    if (!way || !can(command))
        return false;
    switch (command) {
    // The new point goes where the mouse was pressed, not where the menu was clicked, and becomes
    // active so that its handles show.
    case KEzuDocService::AddPoint: m_active = m_points->insert(m_segment, m_from); break;
    case KEzuDocService::RemoveSegment: m_points->removeSegment(m_segment); break;
    // Switches between curved and straight; value is not used.
    case KEzuDocService::CurveSegment: m_points->setCurved(m_segment, !m_points->point(m_segment).isCurve); break;
    case KEzuDocService::RemovePoint:
        m_points->remove(m_point);
        // The index would now refer to the next point, or to none.
        m_active = -1;
        break;
    case KEzuDocService::PointType:
        // Choosing the type it already has counts as done but adds no undo step.
        if (value == m_points->point(m_point).type)
            return true;
        m_points->changePointType(m_point, KEzuObjectEditPoint::Type(value));
        m_active = m_point;
        break;
    }
    commitPath(*way);
    // The indices belonged to the path before the change, so the next command needs a new press.
    // m_active stays, and with it the handles shown.
    m_points.reset();
    m_point = m_segment = -1;
    m_isPointHeld = false;
    return true;
}
