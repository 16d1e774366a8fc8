/*
 * Keeps one group of shapes, the unit, active in a drawing layer, paints a frame with handles
 * around it and lets it be resized, moved or deleted as a whole. A mouse press, a table selected
 * alone or a search by name makes a unit active through activate, and an empty m_unit means that
 * there is none. After changes in the model refreshDiagram measures the frame again or leaves a
 * unit whose shapes are gone. A drag runs from beginResizeState through drag to onDragEnd; until
 * then only m_content and m_liveFrame change, and the shapes are written once, in a single
 * transaction.
 */
#include "vyn/interaction/units/diagram_filter.h"

#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/drag_tool.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/uil_control.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/table_graphic.h"

#include <QUuid>

#include <cmath>

using namespace beautify;
using namespace drawing;

KVynVirtualDiagramFilter::KVynVirtualDiagramFilter(AbstractLayerControl *shapes)
{
    setLayerControl(shapes);
    InitShapeTreeCtrl(shapes);
}

// Every id but that of IRubberDrawer goes to the base class. The pointer handed out counts as a
// reference, so the caller has to release it.
HRESULT KVynVirtualDiagramFilter::QueryInterface(const GUID &id, void **out)
{
    if (id != iidOf<IRubberDrawer>())
        return KMsgHandler<IKMsgHandler>::QueryInterface(id, out);
    *out = static_cast<IRubberDrawer *>(this);
    AddRef();
    return S_OK;
}

// ---- The unit ----

std::vector<AbstractShape *> KVynVirtualDiagramFilter::unitShapes()
{
    // A shape taken out of the tree stays in m_shapes and is merely skipped here, so one that is
    // put back counts again. Callers must expect an empty list.
    ShapeList shapes;
    for (const ObjectRef<AbstractShape> &shape : m_shapes) {
        if (shape->shapeTree() && m_drawing->visualOf(shape.get()))
            shapes.push_back(shape.get());
    }
    return shapes;
}

// The bounds are in layer coordinates. A turned shape counts with the upright box around it, and
// the result stays null when no shape has a visual.
QRectF KVynVirtualDiagramFilter::calcUnitRect(const ShapeList &shapes)
{
    QRectF bounds;
    for (AbstractShape *shape : topmostShapes(shapes)) {
        if (const ShapeVisual *visual = m_drawing->visualOf(shape))
            bounds |= visual->calcTransFromCurrent2Layer().mapRect(visual->rect());
    }
    return bounds;
}

// Joins the frame stored with the shapes and their present bounds, so that a stored frame may be
// larger than the shapes but doesn't cut them off. With a stored size of 400 x 300 at 0, 0 and
// shapes at 1000, 1000 sized 200 x 100, the centre is 1100, 1050 and the stored frame moves to
// 900, 900.
QRectF KVynVirtualDiagramFilter::frameRect(const ShapeList &shapes)
{
    const QRectF bounds = calcUnitRect(shapes);
    if (bounds.isNull())
        return {};
    QRectF stored = storedFrame(shapes);
    // A size without a place belongs around whatever the shapes are now.
    if (stored.topLeft().isNull())
        stored.moveCenter(bounds.center());
    // People moved the shapes without it.
    if (!stored.contains(bounds.center()))
        stored = {};
    return collector().adjustFrame(shapes, stored.isEmpty() ? bounds : stored | bounds);
}

// Replaces whatever unit was active. The first repaint covers the old frame and the second the new
// one. m_unitSelected is left as it is, so callers set it themselves where it matters.
void KVynVirtualDiagramFilter::activate(const DiagramRecord &unit, UnitKind kind)
{
    repaint();
    m_unit = unit.name;
    m_kind = kind;
    m_shapes.assign(unit.shapes.begin(), unit.shapes.end());
    m_frame = frameRect(unitShapes());
    repaint();
    notifyHelpBar(ZavVirtualDiagramHelpBarNotify::Shown, m_unit);
}

void KVynVirtualDiagramFilter::exitDiagram()
{
    // m_keepActive blocks leaving altogether; code that must leave in any case clears it first.
    if (m_unit.isEmpty() || m_keepActive)
        return;
    // A running drag ends first, and the repaint comes while m_unit is still set, as repaint does
    // nothing without it. The notice goes out last, when the state is already cleared.
    OnLeaveUIL();
    repaint();
    const QString left = std::exchange(m_unit, {});
    m_shapes.clear();
    m_frame = {};
    m_unitSelected = false;
    notifyHelpBar(ZavVirtualDiagramHelpBarNotify::Left, left);
}

void KVynVirtualDiagramFilter::refreshDiagram()
{
    if (m_unit.isEmpty() || m_dragging || m_keepActive)
        return;
    const ShapeList shapes = unitShapes();
    // all_of is true for an empty list too, so a unit whose shapes were all removed ends here just
    // like one whose shapes are all hidden. The name is copied because exitDiagram clears m_unit,
    // and two notices follow: Left, then Deleted.
    if (std::all_of(shapes.begin(), shapes.end(), [](const AbstractShape *shape) { return shape->isHidden(); })) {
        const QString gone = m_unit;
        exitDiagram();
        notifyHelpBar(ZavVirtualDiagramHelpBarNotify::Deleted, gone);
        return;
    }
    // This runs very often, so an unchanged frame must end it without a repaint or another notice.
    const QRectF frame = frameRect(shapes);
    if (frame == m_frame)
        return;
    repaint();
    m_frame = frame;
    repaint();
    notifyHelpBar(ZavVirtualDiagramHelpBarNotify::Shown, m_unit);
}

void KVynVirtualDiagramFilter::holdUnit()
{
    // With no shape selected, but active: it gets the keys.
    m_drawing->shapeSelection()->selectModel(m_drawing->getShapeTree(), ReplaceSelection);
    // This flag makes Delete in OnKeyboard take the whole unit. OnSelectionChange drops it again
    // once shapes are selected.
    m_unitSelected = true;
}

bool KVynVirtualDiagramFilter::selectUnit(const QString &name)
{
    const bool isThere = trackUnit(name);
    if (isThere)
        holdUnit();
    return isThere;
}

// Tries the kinds in order, from GeneralUnit to PicturesUnit, and collects a unit from each shape
// that the kind accepts until one has the name. An empty name finds nothing, and when nothing is
// found the active unit stays as it was.
bool KVynVirtualDiagramFilter::trackUnit(const QString &name)
{
    ShapeList all;
    collectGroupChildren(m_drawing->getShapeTree(), all);
    for (int kind = GeneralUnit; kind <= PicturesUnit && !name.isEmpty(); ++kind) {
        const VirtualDiagramCollector &collector = *diagramCollectors()[kind];
        for (AbstractShape *shape : all) {
            DiagramRecord unit;
            if (collector.accepts(shape) && collector.collect(m_drawing->getShapeTree(), shape, &unit) && unit.name == name) {
                activate(unit, UnitKind(kind));
                return true;
            }
        }
    }
    return false;
}

bool KVynVirtualDiagramFilter::selectionInUnit()
{
    const ShapeList tops = topmostShapes(unitShapes());
    const QList<AbstractShape *> selected = m_drawing->selectedShapes();
    // Topmost shapes are compared, so a shape selected inside a group of the unit counts as well.
    return std::any_of(selected.begin(), selected.end(), [&tops](AbstractShape *shape) { return std::find(tops.begin(), tops.end(), topmostShape(shape)) != tops.end(); });
}

void KVynVirtualDiagramFilter::notifyHelpBar(ZavVirtualDiagramHelpBarNotify::Kind kind, const QString &unit)
{
    IKApplication *application = m_drawing->getApplication();
    if (!application || !collector().ways().usesQuickHelpBar)
        return;
    // The notice lives on the stack: whoever receives it must not keep its address after
    // FireCoreNotify returns.
    ZavVirtualDiagramHelpBarNotify notify(kind, application, unit, this);
    application->FireCoreNotify(&notify);
}

// ---- What is seen ----

double KVynVirtualDiagramFilter::margin() const
{
    constexpr double Margin = 120; // twips at a zoom of 1
    // Divided by the zoom, the gap keeps its size on the screen: 120 at a zoom of 1, 60 at a zoom
    // of 2.
    return collector().ways().hasFramePadding ? Margin / m_drawing->zoom() : 0;
}

// The frame with its margin, or an empty one when there is no unit or it can't be resized.
// Painting and grabbing both rely on this, so a frame that isn't seen can't be grabbed. m_frame
// itself holds no margin.
QRectF KVynVirtualDiagramFilter::shown()
{
    if (m_unit.isEmpty() || m_frame.isEmpty() || !collector().canResize(unitShapes()))
        return {};
    const double m = margin();
    return m_frame.adjusted(-m, -m, m, m);
}

// x and y are fractions of the frame's width and height. The rows must keep the order of the Hit
// constants, because the table is indexed with handle - HitTopLeft.
static const struct {
    int handle;
    double x, y;
    int cursor;
} Handles[] = {
    { HitTopLeft, 0, 0, CursorSizeFalling }, { HitTop, 0.5, 0, CursorSizeVertical }, { HitTopRight, 1, 0, CursorSizeRising },
    { HitRight, 1, 0.5, CursorSizeHorizontal }, { HitBottomRight, 1, 1, CursorSizeFalling }, { HitBottom, 0.5, 1, CursorSizeVertical },
    { HitBottomLeft, 0, 1, CursorSizeRising }, { HitLeft, 0, 0.5, CursorSizeHorizontal },
};
constexpr double HalfHandle = 45; // twips at a zoom of 1

// Takes only the eight handles of the table, not HitShapeBody or None. HitRight in a frame at 100,
// 200 sized 400 x 300 lies at 500, 350.
static QPointF placeOf(int handle, const QRectF &frame)
{
    const auto &h = Handles[handle - HitTopLeft];
    return { frame.left() + h.x * frame.width(), frame.top() + h.y * frame.height() };
}

/// Only diagrams take any size: the others change one side at a time.
bool KVynVirtualDiagramFilter::isHandleAllowed(int handle) const
{
    const auto &place = Handles[handle - HitTopLeft];
    // A corner has neither coordinate at 0.5, so the other kinds keep the four handles in the
    // middle of the sides.
    return m_kind == GeneralUnit || place.x == 0.5 || place.y == 0.5;
}

void KVynVirtualDiagramFilter::paintFrame(zpt::PainterExt *painter, const QRectF &frame)
{
    const double half = HalfHandle / m_drawing->zoom();
    const QPen pen = zpt::PainterFactory::hairLinePen(QColor(0x7F, 0x86, 0x91));
    QPainterPath outline;
    outline.addRect(frame);
    // The outline is dashed only while a shape of such a unit is selected; otherwise it is solid.
    const bool isToolsOwn = isSpecialTemplateIndex(m_unit) && selectionInUnit();
    painter->strokePath(outline, QPen(QColor(0xD0, 0xD3, 0xD8), 10, isToolsOwn ? Qt::DashLine : Qt::SolidLine), true);
    painter->setPen(pen);
    painter->setBrush(Qt::white);
    for (const auto &handle : Handles) {
        const QPointF at = placeOf(handle.handle, frame);
        if (isHandleAllowed(handle.handle))
            painter->painter()->drawRect(QRectF(at - QPointF(half, half), QSizeF(2 * half, 2 * half)));
    }
}

static bool showsIndication(const SimpleTags &tags)
{
    const QString value = tags.value("ZAV_WM_UNIT_SHOW_EDIT_AREA_INDICATION");
    // An empty value and 0 mean off, anything else means on.
    return !value.isEmpty() && value != QLatin1String("0");
}

/// Some designs want it seen where people still have to write.
void KVynVirtualDiagramFilter::drawEditAreaIndications(zpt::PainterExt *painter)
{
    auto *tree = dynamic_cast<VynShapeTree *>(m_drawing->getShapeTree());
    auto *slide = tree ? dynamic_cast<ISlide *>(tree->getSlide()) : nullptr;
    // The slide has to ask for it first, then each shape by its own tag.
    if (!slide || !showsIndication(SlideTags(slide)))
        return;
    QPen pen(QColor(0xBF, 0xBF, 0xBF));
    pen.setCosmetic(true);
    pen.setDashPattern({ 3, 3 });
    const QList<AbstractShape *> selected = m_drawing->selectedShapes();
    for (int i = 0; i < tree->childCount(); ++i) {
        AbstractShape *shape = tree->childAt(i);
        const auto *own = dynamic_cast<const VynIndividualShape *>(shape);
        const Placeholder *placeholder = own ? own->placeholder() : nullptr;
        if (placeholder && placeholder->type() == PlaceholderCenterTitle)
            return; // a title slide
        ShapeTags tags(shape);
        const ShapeVisual *visual = m_drawing->visualOf(shape);
        const QString text = placeholder || shape->isTextBox() ? shapeText(shape) : QString();
        // Full turns count as not turned: 720 degrees leave 0, while 90 remain 90.
        const bool isTurned = !qFuzzyIsNull(std::fmod(shape->rotation().degree(), 360));
        // A text still equal to its preset is one nobody has replaced yet. Shapes that are neither
        // placeholders nor text boxes have an empty text here and drop out.
        if (visual && !isTurned && !text.isEmpty() && showsIndication(tags) && !selected.contains(shape) && text == WmTags(&tags).presetText()) {
            QPainterPath outline;
            outline.addRect(visual->calcTransFromCurrent2Layer().mapRect(visual->rect()));
            painter->strokePath(outline, pen, true);
        }
    }
}

HRESULT KVynVirtualDiagramFilter::OnPaint(zpt::PainterExt *painter, paintRecord *)
{
    drawEditAreaIndications(painter);
    // During a drag the frame is painted by draw, at its live place, so the resting one is left
    // out here.
    const QRectF frame = m_dragging ? QRectF() : shown();
    if (!frame.isEmpty()) {
        zpt::GraphicsStorer state(painter->painter());
        paintFrame(painter, frame);
    }
    return NotHandled;
}

void KVynVirtualDiagramFilter::calcUilDirtyRect(QRectF *out)
{
    // Asked after all changes, those of undo included.
    refreshDiagram();
    // Twice the half handle, 90 at a zoom of 1, covers the handles, which stick out 45 from the
    // frame, with some room to spare.
    const double half = 2 * HalfHandle / m_drawing->zoom();
    // A null frame must stay null: widened like the others it would become a 180 x 180 area around
    // the origin. The result joins the old and the new place, so that the old frame is wiped too,
    // and is empty when nothing moved.
    const QRectF frame = shown(), now = frame.isNull() ? frame : frame.adjusted(-half, -half, half, half);
    *out = now == m_painted ? QRectF() : now | m_painted;
    m_painted = now;
}

// Covers the place last reported as painted and the present one. It needs m_unit, so call it
// before the name is cleared.
void KVynVirtualDiagramFilter::repaint()
{
    const double half = 2 * HalfHandle / m_drawing->zoom();
    const QRectF area = m_painted | shown().adjusted(-half, -half, half, half);
    if (!m_unit.isEmpty())
        Invalidate(&area);
}

// ---- Mouse and keys ----

int KVynVirtualDiagramFilter::grabAt(const QPointF &point)
{
    const QRectF frame = shown();
    // The reach is 67.5 at a zoom of 1, more than the 45 that a handle shows, so that handles are
    // easier to hit.
    const double reach = 1.5 * HalfHandle / m_drawing->zoom();
    if (frame.isEmpty() || !frame.adjusted(-reach, -reach, reach, reach).contains(point))
        return None;
    for (const auto &handle : Handles) {
        const QPointF way = placeOf(handle.handle, frame) - point;
        if (isHandleAllowed(handle.handle) && std::abs(way.x()) <= reach && std::abs(way.y()) <= reach)
            return handle.handle;
    }
    // Only a band along the outline grabs the whole unit. Well inside the frame the answer is
    // None, so presses there still get to the shapes.
    return frame.adjusted(reach, reach, -reach, -reach).contains(point) ? None : int(HitShapeBody);
}

bool KVynVirtualDiagramFilter::HitControlHandleTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF point)
{
    // While dragging the answer is true wherever the pointer is, as it may have left the frame.
    return m_dragging || grabAt(point) != None;
}

// The press chooses m_grab, the drag query and the drag start depend on it, moves go to drag, and
// the release writes the result. With m_grab at None these drag steps are left to others.
HRESULT KVynVirtualDiagramFilter::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    const QPointF point(x, y);
    setPointer(x, y);
    // Pictures that are being cropped have handles of their own where the frame is.
    if (!m_dragging && m_drawing->isPicCropState()) {
        exitDiagram();
        return NotHandled;
    }
    switch (event) {
    case MousePress:
    case MouseRightPress: {
        if (shift & (ShiftKey | CtrlKey)) {
            // That adds shapes to the selection.
            m_grab = None;
            return NotHandled;
        }
        // A right press or a drawing that can't be edited never grabs a handle, but may still
        // choose a unit through press.
        m_grab = event == MousePress && m_drawing->canEdit() ? grabAt(point) : None;
        if (m_grab != None) {
            // A single shape stays selected: its own tools are still wanted.
            if (m_shapes.size() > 1)
                holdUnit();
            m_unitSelected = true;
            return S_OK;
        }
        return press(shapeAt(point)) ? HRESULT(S_OK) : HRESULT(NotHandled);
    }
    case MouseDragQuery:
        return m_grab == None ? HRESULT(NotHandled) : HRESULT(StartLocalDrag);
    case MouseDragStart:
        if (m_grab == None)
            return NotHandled;
        m_from = point;
        beginResizeState();
        return S_OK;
    case MouseMove: {
        if (m_dragging) {
            drag(point);
            return S_OK;
        }
        const int grab = m_unit.isEmpty() ? None : grabAt(point);
        if (grab == None)
            return NotHandled;
        // HitShapeBody has no row in Handles, so it has to be tested before the table is indexed.
        SetCursor(grab == HitShapeBody ? int(CursorMove) : Handles[grab - HitTopLeft].cursor);
        return S_OK;
    }
    case MouseRelease:
        // A handle pressed and released without a drag is still handled here, though nothing is
        // resized.
        if (std::exchange(m_grab, None) == None)
            return NotHandled;
        if (m_dragging)
            onDragEnd();
        return S_OK;
    case MouseDragEnd:
        return m_dragging ? HRESULT(S_OK) : HRESULT(NotHandled);
    default:
        return NotHandled;
    }
}

HRESULT KVynVirtualDiagramFilter::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState)
{
    if (event != KeyDown || m_unit.isEmpty())
        return NotHandled;
    if (key == KeyEscape) {
        // Kept in a variable because OnLeaveUIL clears m_dragging. Escape is used up only when it
        // cancels a drag. Otherwise, with the pointer inside the frame, the unit stays active but
        // no longer takes Delete; with the pointer outside, it is left.
        const bool dragging = m_dragging;
        if (dragging)
            OnLeaveUIL();
        else if (shown().contains(lastPointer()))
            m_unitSelected = false;
        else
            exitDiagram();
        return dragging ? HRESULT(S_OK) : HRESULT(NotHandled);
    }
    // Without m_unitSelected the key is meant for the selected shapes, not for the unit.
    if ((key != KeyDelete && key != KeyBackspace) || !m_unitSelected)
        return NotHandled;
    deleteUnit();
    return S_OK;
}

/// The topmost one there that is no group.
AbstractShape *KVynVirtualDiagramFilter::shapeAt(const QPointF &point)
{
    ShapeList all;
    collectGroupChildren(m_drawing->getShapeTree(), all);
    // Walks backwards, because later shapes lie on top of earlier ones.
    for (auto shape = all.rbegin(); shape != all.rend(); ++shape) {
        ShapeVisual *visual = m_drawing->visualOf(*shape);
        // The point is taken back into the shape's own coordinates, so a turned shape is hit where
        // it is seen.
        const QPointF inside = visual ? visual->calcTransFromCurrent2Layer().inverted().map(point) : QPointF();
        if (visual && !(*shape)->isHidden() && !visual->hitTest(inside.x(), inside.y()).isEmpty())
            return *shape;
    }
    return nullptr;
}

/// True when the press ends here, for the whole unit.
bool KVynVirtualDiagramFilter::press(AbstractShape *shape)
{
    // Taken before exitDiagram empties the unit; whether this is the first press on it depends on
    // this list.
    const ShapeList before = unitShapes();
    const bool inside = !m_unit.isEmpty() && std::find(before.begin(), before.end(), shape) != before.end();
    // Designed charts take clicks themselves, unless the design manages their series.
    const bool ownChart = shape && shape->hasChart() && ShapeTags(shape).value("ZAV_WM_UNIT_CHART_SERIES_COUNT_MODIFIABLE").isEmpty();
    if (!inside || ownChart) {
        // exitDiagram does nothing while this is set, and a press elsewhere must end the unit.
        m_keepActive = false;
        exitDiagram();
    }
    if (!shape || ownChart)
        return false;
    for (int kind = GeneralUnit; kind <= PicturesUnit; ++kind) {
        const VirtualDiagramCollector &collector = *diagramCollectors()[kind];
        if (!collector.accepts(shape))
            continue;
        DiagramRecord unit;
        // The first kind that accepts the shape decides. If it can't collect a unit, later kinds
        // aren't asked.
        if (!collector.collect(m_drawing->getShapeTree(), shape, &unit))
            return false;
        if (!inside)
            activate(unit, UnitKind(kind));
        // The first click takes the whole unit where there are tools for it; texts and pictures are still at hand.
        if (!inside && hasRegisteredModelType(unit.shapes)) {
            holdUnit();
            return !isTextLikeShape(shape) && !isPictureLikeShape(shape);
        }
        // Reached by a further press inside the active unit, or by a first one on a unit without
        // tools: the shape itself gets the press, and Delete no longer takes the whole unit.
        m_unitSelected = false;
        notifyHelpBar(ZavVirtualDiagramHelpBarNotify::BarWanted, m_unit);
        return false;
    }
    return false;
}

void KVynVirtualDiagramFilter::OnSelectionChange()
{
    // A table is a unit by itself as soon as it is selected alone.
    const drawing::ShapeTreeSelection *selection = m_drawing->shapeSelection();
    const int count = selection ? selection->getSelectedShapeCount() : 0;
    // Delete takes what is selected, be it by a key or by a command.
    if (count)
        m_unitSelected = false;
    AbstractShape *table = count == 1 && selection->getSelectedShape(0)->hasTable() ? selection->getSelectedShape(0) : nullptr;
    if (!table || table->isHidden())
        return;
    const auto *graphic = dynamic_cast<const objtable::TableGraphic *>(table->getGraphicData());
    // A table needs at least two rows and two columns to be a unit. Selecting a smaller one leaves
    // the active unit.
    if (!graphic || graphic->getRowCount() < 2 || graphic->getColCount() < 2) {
        exitDiagram();
        return;
    }
    const ShapeList now = unitShapes();
    // Without this return, a table that has no tag would get a new random name at each selection
    // change.
    if (std::find(now.begin(), now.end(), table) != now.end())
        return;
    const QString tag = ShapeTags(table).value("ZAV_WM_UNIT_TABLE_BEAUTIFY");
    // A copied table carries the tag of its original, so it gets a fresh name like one without a
    // tag; otherwise two units would share one name.
    activate({ tag.isEmpty() || isCopiedTable(m_drawing->getShapeTree(), table) ? "smartTable" + QUuid::createUuid().toString() : tag, { table } }, TableUnit);
}

void KVynVirtualDiagramFilter::OnModelRemoved(AbstractModel *)
{
    // When the last shape goes, this leaves the unit and sends Deleted. deleteUnit counts on that.
    refreshDiagram();
}

void KVynVirtualDiagramFilter::deleteUnit()
{
    static const NamedText name { "zav_dguil", "Delete Shape", "DgUil_DeleteShape" };
    const ShapeList shapes = topmostShapes(unitShapes());
    // Copied, because the command below may remove the last shape and so clear m_unit.
    const QString unit = m_unit;
    if (!shapes.empty()) {
        KTransToolGuard step(m_drawing->getTransactionTool(), name);
        // The first shape replaces the selection and the others join it, since the command works
        // on what is selected.
        for (size_t i = 0; i < shapes.size(); ++i)
            m_drawing->shapeSelection()->selectModel(shapes[i], i ? AddToSelection : ReplaceSelection);
        step.done = SUCCEEDED(m_drawing->exec(nullptr, CmdDeleteObject, OLECMDEXECOPT_DODEFAULT, nullptr));
    }
    m_keepActive = false;
    if (m_unit.isEmpty())
        return; // told when its last shape went
    exitDiagram();
    notifyHelpBar(ZavVirtualDiagramHelpBarNotify::Deleted, unit);
}

// ---- Dragging ----

void KVynVirtualDiagramFilter::beginResizeState()
{
    m_pieces.clear();
    m_bounds = {};
    for (AbstractShape *shape : topmostShapes(unitShapes())) {
        if (const ShapeVisual *visual = m_drawing->visualOf(shape)) {
            // The places at the start are kept, and the preview and the final result are both
            // worked out from them.
            m_pieces.push_back({ shape, visual->getAnchorRect() });
            m_bounds |= visual->calcTransFromCurrent2Layer().mapRect(visual->rect());
        }
    }
    m_content = m_bounds;
    m_liveFrame = m_frame;
    // From here on refreshDiagram leaves m_frame alone, so it remains the frame that the drag
    // began with.
    m_dragging = true;
    EnterMouseCapture();
    beginRubber(this);
    repaint();
}

void KVynVirtualDiagramFilter::drag(const QPointF &point)
{
    // Measured from the start of the drag, not from the last move, so small errors don't add up.
    const QPointF way = point - m_from;
    if (m_kind == GeneralUnit) {
        const QRectF frame = dragRect(m_frame, m_grab, way);
        // followContent needs the live frame of the previous move, so m_liveFrame may only be
        // replaced after this call.
        m_content = followContent(m_content, m_liveFrame, frame, m_grab);
        m_liveFrame = frame;
    } else {
        m_liveFrame = dragRectKeepRatio(m_frame, m_grab, way);
        // The other kinds keep their ratio, and the content is taken over from the starting bounds
        // each time.
        m_content = mapRect(m_bounds, m_frame, m_liveFrame);
    }
    doRubber();
}

HRESULT KVynVirtualDiagramFilter::draw(zpt::PainterExt *painter)
{
    zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(m_drawing->getLayerTransform(), true);
    for (const Piece &piece : m_pieces) {
        if (ShapeVisual *visual = m_drawing->visualOf(piece.shape.get())) {
            // The same mapping as in onDragEnd, so the ghosts show where the shapes will end up.
            const QRectF place = mapRect(piece.rect, m_bounds, m_content);
            drawGhost(painter, visual, { QPointF(), place.size() }, QTransform::fromTranslate(place.x(), place.y()));
        }
    }
    const double m = margin();
    paintFrame(painter, m_liveFrame.adjusted(-m, -m, m, m));
    return S_OK;
}

// Also the way to cancel a drag: the shapes haven't been touched yet, so nothing has to be put
// back. m_pieces, m_content and m_liveFrame are kept, as onDragEnd reads them afterwards. A second
// call only resets m_grab.
void KVynVirtualDiagramFilter::OnLeaveUIL()
{
    m_grab = None;
    if (!std::exchange(m_dragging, false))
        return;
    LeaveMouseCapture();
    endRubber(this);
    repaint();
}

/// Numbers shown as bars and the like keep how large they may become.
static void updateNumberVisualTags(const ShapeList &shapes, double sx, double sy)
{
    const struct {
        int mode;
        const char *tag;
        double factor;
    } sizes[] = { { 4, "ZAV_WM_UNIT_DIAGRAM_NUMVISUAL_MAX_WIDTH", sx }, { 8, "ZAV_WM_UNIT_DIAGRAM_NUMVISUAL_MAX_HEIGHT", sy } };
    for (AbstractShape *shape : shapes) {
        ShapeTags tags(shape);
        // The modes are bits: 4 scales the width, 8 the height, 12 both. With 12, a largest width
        // of 200 and sx of 1.5, the tag becomes 300.
        const int modes = tags.value("ZAV_WM_UNIT_DIAGRAM_NUMVISUAL_CHANGE_MODES").toInt();
        for (const auto &size : sizes) {
            bool isNumber = false;
            const double value = tags.value(size.tag).toDouble(&isNumber);
            if (isNumber && modes & size.mode && tags.value("ZAV_WM_UNIT_DIAGRAM_ISNUMVISUAL") == QLatin1String("1"))
                tags.setValue(size.tag, QString::number(value * size.factor, 'g', 6));
        }
    }
}

void KVynVirtualDiagramFilter::onDragEnd()
{
    static const NamedText name { "zav_dguil", "Resize Object", "DgUil_ResizeObject" };
    // Comes first, since refreshDiagram at the end does nothing while m_dragging is set.
    OnLeaveUIL();
    if (m_liveFrame == m_frame)
        return;
    const ShapeList shapes = unitShapes();
    {
        // The inner block ends the step before refreshDiagram measures the shapes again.
        KTransToolGuard step(m_drawing->getTransactionTool(), name);
        for (const Piece &piece : m_pieces) {
            if (ShapeVisual *visual = m_drawing->visualOf(piece.shape.get()))
                visual->setClientRect(mapRect(piece.rect, m_bounds, m_content));
        }
        // Bounds without a width or height keep a factor of 1 instead of dividing by zero. From
        // 400 x 200 to 600 x 200 gives sx 1.5 and sy 1. A plain move gives 1 for both and leaves
        // the number tags alone.
        const double sx = m_bounds.width() > 0 ? m_content.width() / m_bounds.width() : 1, sy = m_bounds.height() > 0 ? m_content.height() / m_bounds.height() : 1;
        if (!qFuzzyCompare(sx, 1) || !qFuzzyCompare(sy, 1))
            updateNumberVisualTags(shapes, sx, sy);
        collector().scaleContent(shapes, sx, sy);
        // Stored without the margin. frameRect reads it back, which keeps a frame that is larger
        // than its shapes.
        collector().storeVirtualFrame(shapes, m_liveFrame);
        step.done = true;
    }
    refreshDiagram();
}

IKMsgHandler *createVirtualDiagramFilter(AbstractLayerControl *shapes)
{
    return zbase::KComObject<KVynVirtualDiagramFilter>::create(shapes);
}

// Finds the filter among the layer's hooks by its interface. The result is null when none is
// installed, so callers have to check it.
IBeautifyDiagramFilter *getVirtualDiagramFilter(AbstractLayerControl *shapes)
{
    for (IKMsgHandler *handler : shapes->getUilControl()->GetHookFilterUils()) {
        if (auto *filter = dynamic_cast<IBeautifyDiagramFilter *>(handler))
            return filter;
    }
    return nullptr;
}
