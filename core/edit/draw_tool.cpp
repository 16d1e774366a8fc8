/*
 * Creates shapes, text boxes, placeholders, lines and freeforms from what the pointer or keyboard
 * does while such a tool is active. press begins a form, follow moves its open end, addPoint sets
 * further corners, and finish writes the shape in one undo step; abandon clears up after a
 * finished as well as a broken off form. wayOf sorts the tools into four ways of drawing, and
 * input, preview and creation branch on it. Points are held in the coordinates of m_drawing, which
 * is chosen anew while idle and stays fixed from press to the end.
 */
#include "core/edit/draw_tool.h"

#include "core/base/units.h"
#include "core/drawing/callout.h"
#include "core/drawing/connector.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/docking.h"
#include "core/edit/rubber_tool.h"
#include "core/edit/shape_tree_control.h"
#include "core/edit/snapper.h"
#include "core/layer/share_info.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_frame_visual.h"

#include <QLineF>

#include <cmath>
#include <memory>
#include <optional>

using namespace drawing;

namespace {

constexpr double ClosingReach = 100; // twips at a zoom of 1 within which the first point closes a freeform
constexpr double ScribbleStep = 60; // twips at a zoom of 1 between the points of a line drawn by hand
constexpr int DefaultExtent = 1440; // of what is placed by a click
constexpr double ShakyStep = 150; // twips at a zoom of 1 that the pointer may slip during a click
constexpr double LeastTextWidth = 600; // twips: the margins and a letter

/// What the pointer does while a form comes into being.
enum class Way { Box, Line, Points, Scribble };

Way wayOf(const IFilterShareInfo *tool)
{
    switch (tool->type()) {
    case ShareCreateLine:
    case ShareCreateConnector:
        return Way::Line;
    case ShareCreateCurve:
    case ShareCreatePolygon:
        return Way::Points;
    case ShareCreateFreeCurve:
        return Way::Scribble;
    default:
        return Way::Box;
    }
}

// Is idle, hovers or is busy. Hovering shows the docks for a connector that has not been begun;
// busy lasts from press to abandon. Both put up the rubber and use m_docks, so one has to end
// before the other starts.
class DrawTool : public RubberTool<ShapeCreateShareInfo> {
public:
    DrawTool(IKDrawingCanvas *canvas, AbstractLayerControl *page)
    {
        setLayerControl(page);
        m_host = page;
        m_canvas = canvas;
    }

    // The rest of a double click is claimed as well, though the tool may have been cleared by the
    // first press.
    bool HitCoverTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, QPointF) override { return hasClosed(event, shift) || tool(); }
    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnWideChar(ULONG character) override;
    HRESULT OnNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    HRESULT draw(zpt::PainterExt *painter) override;

private:
    ShapeCreateShareInfo *tool() override;
    void goToPointer();
    void press(const QPointF &point);
    void hover(const QPointF &point);
    void leave();
    void follow(QPointF point, ZAV_ShiftState shift);
    void addPoint(const QPointF &point);
    QPointF snapped(const QPointF &point) const;
    void steady();
    void finish();
    HRESULT placeInMiddle();
    void abandon() override;
    QRectF box() const;
    /// People draw line callouts from what they point at to the text; none for other forms.
    std::optional<CalloutArranger> callout() const;
    QPainterPath outline() const;
    bool closes() const;
    bool hasClosed(ZAV_MouseEvent event, ZAV_ShiftState shift);

    AbstractShape *create(KDynamicShapeFactory *factory);
    AbstractShape *createBox(KDynamicShapeFactory *factory);
    AbstractShape *createLine(KDynamicShapeFactory *factory);
    AbstractShape *createFreeform(KDynamicShapeFactory *factory);

    bool m_hovers = false; ///< shows where a connector could begin
    bool m_closed = false; ///< by a press, which may be the first of a double click
    bool m_busy = false, m_dragged = false, m_square = false, m_centred = false;
    // m_from stays where the press was, or on the dock found there; m_to moves with the pointer.
    // In freeforms m_points holds what has been set, beginning with m_from.
    QPointF m_from, m_to;
    QVector<QPointF> m_points;
    DockFinder::Dock m_begin, m_end;
    std::unique_ptr<DockFinder> m_docks;
    std::unique_ptr<Snapper> m_snapper;
};

ShapeCreateShareInfo *DrawTool::tool()
{
    const GlobalFilterMgr *manager = m_host->getGlobalFilterMgr();
    // Other drawing tools, such as that of tables, have handlers of their own.
    auto *active =
        manager ? dynamic_cast<ShapeCreateShareInfo *>(manager->activeShareInfo(ShareDrawingTools)) : nullptr;
    if (!active || active->type() == ShareAddSignature || !m_host->canEdit())
        return nullptr;
    // A form in progress stays in its drawing, since its points are in the coordinates of that
    // one; while idle, the drawing below the pointer is picked again.
    if (!m_busy)
        goToPointer();
    listenTo(active);
    return m_drawing ? active : nullptr;
}

/// The page, or the chart there in which people work. The one that was there last may be gone.
void DrawTool::goToPointer()
{
    InitHost(m_canvas, m_host);
    if (m_drawing)
        m_drawing = m_drawing->drawingAt(m_host->mapPt2DestLayer(m_drawing, lastPointer()));
}

HRESULT DrawTool::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    if (hasClosed(event, shift))
        return S_OK;
    // Comes before tool(), which looks for the drawing below this very place.
    setPointer(x, y);
    const ShapeCreateShareInfo *active = tool();
    if (!active)
        return NotHandled;
    const QPointF point = m_host->mapPt2DestLayer(m_drawing, QPointF(x, y));
    const Way way = wayOf(active);
    switch (event) {
    // A press on an idle tool begins a form; in freeforms a further press sets a corner. The
    // second press of a double click adds none, and the double click itself then finishes.
    case MousePress:
        if (!m_busy)
            press(point);
        else if (way == Way::Points && !(shift & SecondPress))
            addPoint(point);
        break;
    case MouseMove:
        SetCursor(CursorCross);
        if (m_busy)
            follow(point, shift);
        else if (active->type() == ShareCreateConnector)
            hover(point);
        break;
    case MouseDragQuery:
        return StartLocalDrag;
    case MouseDragStart:
        m_dragged = true;
        break;
    case MouseRelease:
        // Without a drag the click is still to come.
        if (m_busy && m_dragged && way != Way::Points)
            finish();
        m_dragged = false;
        break;
    case MouseClick:
        if (m_busy && way != Way::Points)
            finish();
        break;
    case MouseDoubleClick:
    // Either one ends a freeform in progress; with another tool, or before the first point, the
    // right button puts the tool away.
    case MouseRightPress:
        if (m_busy && way == Way::Points)
            finish();
        else if (event == MouseRightPress)
            m_host->getGlobalFilterMgr()->deActive(ShareDrawingTools);
        break;
    default:
        break;
    }
    return S_OK;
}

HRESULT DrawTool::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (!tool())
        return NotHandled;
    if (!m_busy)
        return event == KeyDown && key == KeyEnter ? placeInMiddle() : HRESULT(NotHandled);
    if (key == KeyShift || key == KeyCtrl || key == KeyAlt) {
        follow(m_host->mapPt2DestLayer(m_drawing, lastPointer()), shift);
    } else if (event == KeyDown && (key == KeyEscape || key == KeyEnter)) {
        // What has been set of a freeform stays.
        if (wayOf(m_tool) == Way::Points && m_points.size() > 1)
            finish();
        else
            m_host->getGlobalFilterMgr()->deActive(ShareDrawingTools);
    } else if (event == KeyDown && key == KeyBackspace && m_points.size() > 1) {
        // The first point can't be removed: follow and outline read the last or first one without
        // asking whether there is one.
        m_points.removeLast();
        doRubber();
    }
    return S_OK;
}

/// For people without a pointer, as by a click.
HRESULT DrawTool::placeInMiddle()
{
    const Way way = wayOf(m_tool);
    if (way != Way::Box && way != Way::Line)
        return NotHandled;
    // tool() may have gone to a chart below the pointer; the middle meant is that of the page.
    InitHost(m_canvas, m_host);
    const AbstractVisual *visual = m_drawing->getVisual(), *page = visual ? visual->findStableCoordinateVisual() : nullptr;
    if (!page)
        return NotHandled;
    // Starts half the usual extent left of and above the middle: around (5000, 7000) the press
    // falls on (4280, 6280) before snapping, and a box of 1440 by 1440 ends at (5720, 7720). As
    // m_to equals m_from, finish treats it as a click.
    press(page->rect().center() - QPointF(DefaultExtent, DefaultExtent) / 2);
    finish();
    return S_OK;
}

HRESULT DrawTool::OnWideChar(ULONG character)
{
    const ShapeCreateShareInfo *active = tool();
    if (active && active->type() == ShareCreatePlaceholder) {
        if (!m_busy)
            m_host->getGlobalFilterMgr()->deActive(ShareDrawingTools);
        return S_OK;
    }
    // Whoever chose a form by keys and goes on with its words has no use for a pointer.
    const bool isPlaced = active && !active->continuous && !m_busy && placeInMiddle() != NotHandled;
    // By now finish has selected the new shape, and opened a text box for editing, so the host
    // gets the character that started it all.
    return isPlaced ? m_host->onWideChar(character) : HRESULT(NotHandled);
}

HRESULT DrawTool::OnNotify(ULONG code, ZVALUE, ZVALUE)
{
    if (code == ViewDeactivated)
        abandon();
    else if (code == ClearHover)
        leave();
    return NotHandled;
}

// ---- Following the pointer ----

void DrawTool::hover(const QPointF &point)
{
    m_docks = std::make_unique<DockFinder>(m_drawing);
    m_begin = m_docks->find(point);
    if (!m_docks->hasNear())
        return leave();
    if (!std::exchange(m_hovers, true))
        beginRubber(this);
    doRubber();
}

void DrawTool::leave()
{
    if (!std::exchange(m_hovers, false))
        return;
    endRubber(this);
    m_docks.reset();
}

void DrawTool::press(const QPointF &point)
{
    // Has to come first: it ends the rubber and drops the docks of hovering, both of which are set
    // up anew below.
    leave();
    m_snapper = std::make_unique<Snapper>(m_drawing);
    m_docks = std::make_unique<DockFinder>(m_drawing);
    m_begin = m_end = {};
    m_from = snapped(point);
    if (m_tool->type() == ShareCreateConnector) {
        // The pointer's own place is searched, as snapping could move it out of a site's reach.
        m_begin = m_docks->find(point);
        if (m_begin.shape)
            m_from = m_begin.point;
    }
    m_to = m_from;
    m_points = { m_from };
    m_dragged = m_square = m_centred = false;
    m_busy = true;
    m_tool->setCaptureState(true);
    beginRubber(this);
    GetUilControl()->EnterLocalUil(this);
}

void DrawTool::follow(QPointF point, ZAV_ShiftState shift)
{
    const QPointF exact = point;
    if (!(shift & AltKey))
        point = snapped(point);
    m_square = shift & ShiftKey;
    m_centred = shift & CtrlKey;
    m_to = point;
    switch (wayOf(m_tool)) {
    case Way::Line:
        // A dock beats both snapping and the Shift key, and Alt turns docks off along with
        // snapping.
        m_end = m_tool->type() == ShareCreateConnector && !(shift & AltKey) ? m_docks->find(exact) : DockFinder::Dock();
        if (m_end.shape)
            m_to = m_end.point;
        else if (m_square)
            m_to = straightened(m_from, point);
        break;
    // m_points grows here just for polygons drawn with the button down; otherwise Shift
    // straightens the open side, counted from the last set point, and addPoint takes that over.
    case Way::Points:
        // With the button down it draws by hand.
        if (shift & LeftButton && m_dragged && m_tool->type() == ShareCreatePolygon)
            m_points.append(exact);
        else if (m_square)
            m_to = straightened(m_points.last(), point);
        break;
    // Points closer than the step are dropped: 60 twips at a zoom of 1, 30 at a zoom of 2. m_to
    // still moves, but outline doesn't use it.
    case Way::Scribble:
        // A shaky hand makes no corners.
        if (QLineF(m_points.last(), exact).length() > ScribbleStep / m_drawing->zoom())
            m_points.append(exact);
        break;
    case Way::Box:
        break;
    }
    doRubber();
}

/// Corners of freeforms often trace a map or a photo: they lie where people put them.
QPointF DrawTool::snapped(const QPointF &point) const
{
    return wayOf(m_tool) == Way::Points ? point : m_snapper->snapped(point);
}

void DrawTool::addPoint(const QPointF &point)
{
    // With Shift the corner lands where the preview showed the side's end, not below the pointer.
    const QPointF next = m_square ? m_to : point;
    m_points.append(next);
    // Three corners and the return to the first make four points, so a triangle is the least that
    // closes. The flag is set before finish and survives it, for hasClosed to catch the second
    // press.
    m_closed = m_points.size() > 3 && closes();
    if (m_closed)
        finish();
    else
        doRubber();
}

bool DrawTool::closes() const
{
    return m_points.size() > 2
        && QLineF(m_points.first(), m_points.last()).length() <= ClosingReach / m_drawing->zoom();
}

/// Whether this is the rest of a double click that closed a freeform: nobody means to write in the new shape.
bool DrawTool::hasClosed(ZAV_MouseEvent event, ZAV_ShiftState shift)
{
    const bool isSecond = shift & SecondPress;
    // A press that isn't the second of a double click starts afresh; without this, later double
    // clicks would be swallowed, too.
    if (mouseAction(event) == MousePress && !isSecond)
        m_closed = false;
    return m_closed && isSecond;
}

// m_from is a corner, or with Ctrl the middle, where a way of (100, 50) gives 200 by 100.
// normalized turns ways to the left or up into a positive size.
QRectF DrawTool::box() const
{
    QPointF way = m_to - m_from;
    if (m_square) {
        // The longer side counts for both and the signs stay: (300, -200) becomes (300, -300).
        const double side = qMax(std::abs(way.x()), std::abs(way.y()));
        way = { way.x() < 0 ? -side : side, way.y() < 0 ? -side : side };
    }
    if (m_tool->type() == ShareCreatePlaceholder && m_dragged) {
        constexpr double Least = 119; // twips; smaller ones would be lost
        const auto longer = [](double length) { return std::abs(length) < Least ? std::copysign(Least, length) : length; };
        way = { longer(way.x()), longer(way.y()) };
    }
    return (m_centred ? QRectF(m_from - way, m_from + way) : QRectF(m_from, m_from + way)).normalized();
}

std::optional<CalloutArranger> DrawTool::callout() const
{
    // The arranger gets the place pointed at first and that of the text second. Without a distance
    // between them, as after a click, there is nothing to arrange and the usual box is used.
    if (!isLineCallout(m_tool->shapeType) || QLineF(m_from, m_to).length() < 1)
        return {};
    CalloutArranger callout(m_tool->shapeType, m_from);
    callout.ArrangeCalloutToPoint(m_to);
    return callout;
}

QPainterPath DrawTool::outline() const
{
    QPainterPath path(m_points.first());
    // Curves and scribbles are smoothed once there are three points; two give a straight line.
    // pieces starts with the first point, followed by threes of two control points and an end.
    if (m_tool->type() != ShareCreatePolygon && m_points.size() > 2) {
        const QVector<QPointF> pieces = zpt::convert2Beziers(m_points);
        for (int i = 1; i + 2 < pieces.size(); i += 3)
            path.cubicTo(pieces[i], pieces[i + 1], pieces[i + 2]);
    } else {
        for (int i = 1; i < m_points.size(); ++i)
            path.lineTo(m_points[i]);
    }
    return path;
}

HRESULT DrawTool::draw(zpt::PainterExt *painter)
{
    if (!(m_busy || m_hovers) || !tool())
        return S_OK;
    zpt::GraphicsStorer state(painter->painter());
    painter->setTransform(m_drawing->getLayerTransform(), true);
    painter->setRenderHint(QPainter::Antialiasing);
    if (!m_busy) {
        // While idle, tool() above may have changed m_drawing; the docks' points belong to the
        // drawing they were searched in and would land in a wrong place.
        if (m_docks->isOn(m_drawing))
            m_docks->paint(painter, m_begin);
        return S_OK;
    }
    const QPen pen = zpt::PainterFactory::hairLinePen(QColor(0x40, 0x40, 0x40));
    switch (wayOf(m_tool)) {
    case Way::Box: {
        const std::optional<CalloutArranger> callout = this->callout();
        const QRectF place = callout ? callout->rect() : box();
        const bool text = m_tool->type() == ShareCreateTextBox;
        const bool plain = text || m_tool->type() == ShareCreatePlaceholder;
        const Geometry2D form(plain ? ShapeRect : PresetShapeType(m_tool->shapeType));
        painter->translate(place.topLeft());
        for (const PainterPathItem &item : form.paths(place.size() * EmuPerTwip, callout ? callout->adjustValues() : AdjustValues(), 1 / EmuPerTwip)) {
            if (item.fill && !text)
                painter->fillPath(item.path, QColor(0x33, 0x7A, 0xD9, 0x20));
            painter->strokePath(item.path, pen);
        }
        break;
    }
    case Way::Line: {
        QPainterPath line(m_from);
        line.lineTo(m_to);
        painter->strokePath(line, pen);
        m_docks->paint(painter, m_end);
        break;
    }
    case Way::Points:
    case Way::Scribble: {
        QPainterPath line = outline();
        // The side to the pointer isn't set yet and is drawn straight, even for curves. A scribble
        // has gathered its points along the way and needs no such side.
        if (wayOf(m_tool) == Way::Points)
            line.lineTo(m_to);
        painter->strokePath(line, pen);
        break;
    }
    }
    return S_OK;
}

// ---- The new shape ----

void DrawTool::abandon()
{
    leave();
    // Cleared before the rest, so that a second call, perhaps caused by leaving below, finds
    // nothing left to do.
    if (!std::exchange(m_busy, false))
        return;
    endRubber(this);
    m_docks.reset();
    m_snapper.reset();
    if (m_tool)
        m_tool->setCaptureState(false);
    LayerUilControl *uil = GetUilControl();
    if (uil->GetLocalUil() == static_cast<IKMsgHandler *>(this))
        uil->LeaveLocalUil();
}

/// Whoever pressed the button in one place, more or less, wants the usual size there.
void DrawTool::steady()
{
    const Way way = wayOf(m_tool);
    // Up to 150 twips at a zoom of 1, or 50 at a zoom of 3, count as a slip, but not for
    // placeholders or when the end has found a dock. With m_to back on m_from the create methods
    // fall back to their usual sizes.
    const bool slipped = m_tool->type() != ShareCreatePlaceholder && !m_end.shape && QLineF(m_from, m_to).length() <= ShakyStep / m_drawing->zoom();
    if ((way == Way::Box || way == Way::Line) && (slipped || !m_dragged)) {
        m_to = m_from;
        m_end = {};
    }
}

// create needs m_docks and m_points and so runs before abandon. Selecting and text editing come
// last, when the undo step is closed and the tool has let go of the input.
void DrawTool::finish()
{
    steady();
    // Leaving may drop the last other reference.
    const zbase::tv_stdptr<IKMsgHandler> self(this);
    ShapeCreateShareInfo *tool = m_tool;
    const bool text = tool->type() == ShareCreateTextBox, placeholder = tool->type() == ShareCreatePlaceholder;
    AbstractShape *shape = nullptr;
    {
        KTransToolGuard step(m_drawing->getTransactionTool(),
            text              ? "Insert Text Box"
                : placeholder ? "AddPlaceholder" : "Insert Shape");
        const std::unique_ptr<KDynamicShapeFactory> factory(m_drawing->getShapeTree()->createDynamicShapeFactory());
        shape = factory ? create(factory.get()) : nullptr;
        zbase::tv_stdptr<IKOpWorkSpace> space;
        if (shape && SUCCEEDED(m_drawing->getWorkSpace(m_from.x(), m_from.y(), space.put())) && space)
            space->ShapeDrawn(shape);
        step.done = shape != nullptr;
    }
    abandon();
    if (!tool->continuous)
        tool->clear();
    if (!shape)
        return;
    if (ShapeTreeSelection *selection = m_drawing->shapeSelection())
        selection->selectModel(shape, ReplaceSelection);
    const ShapeVisual *visual = m_drawing->visualOf(shape);
    AbstractTextframeVisual *frame = text && visual ? visual->textFrameVisual() : nullptr;
    if (frame)
        frame->enterTextEditState();
}

AbstractShape *DrawTool::create(KDynamicShapeFactory *factory)
{
    switch (wayOf(m_tool)) {
    case Way::Box:
        return createBox(factory);
    case Way::Line:
        return createLine(factory);
    default:
        return m_points.size() > 1 ? createFreeform(factory) : nullptr;
    }
}

AbstractShape *DrawTool::createBox(KDynamicShapeFactory *factory)
{
    QRectF place = box();
    const bool vertical = m_tool->type() == ShareCreateTextBox && static_cast<TextBoxCreateShareInfo *>(m_tool)->vertical;
    // A text box drawn less than 600 twips long in the direction of its lines gets the treatment
    // of a click; for vertical text that direction is the height.
    const bool clicked = m_to == m_from || (m_tool->type() == ShareCreateTextBox && (vertical ? place.height() : place.width()) < LeastTextWidth);
    if (clicked) {
        zbase::tv_stdptr<IKOpWorkSpace> space;
        int width = DefaultExtent, height = DefaultExtent;
        if (m_tool->type() == ShareCreateTextBox && SUCCEEDED(m_drawing->getWorkSpace(m_from.x(), m_from.y(), space.put())) && space) {
            space->GetDefaultShapeExtent(1, &width);
            space->GetDefaultShapeExtent(0, &height);
        }
        // Begins at the press, not at the corner of the box, which may have been drawn to the left
        // or up.
        place = { m_from, QSizeF(width, height) };
    }
    AbstractShape *shape = nullptr;
    if (m_tool->type() == ShareCreatePlaceholder) {
        shape = static_cast<PlaceholderCreateShareInfo *>(m_tool)->make(clicked);
        if (ShapeVisual *visual = clicked ? m_drawing->visualOf(shape) : nullptr)
            place.setSize(visual->getAnchorRect().size());
    } else if (m_tool->type() == ShareCreateTextBox) {
        shape = factory->createTextBox(ShapeRect, true, vertical);
        AbstractTextFrameProperty *property = shape ? shape->makeTextFrameProperty() : nullptr;
        if (property) {
            if (vertical)
                property->setVerticalType(TextVerticalType::EastAsian);
            // A drawn width stays; a clicked box grows with its line.
            property->setTextWrap(clicked ? TextWrapEnum::None : TextWrapEnum::Square);
            property->setAutoFit(TextAutoFit::ShapeToText);
        }
    } else {
        shape = factory->createShapeFrom(m_tool->shapeType, true);
        // Rectangle and adjust values have to come from the same arranger, or the line would miss
        // the place pointed at. After a click there is none and the usual place stays.
        if (const std::optional<CalloutArranger> callout = shape ? this->callout() : std::nullopt) {
            place = callout->rect();
            for (const auto &[name, value] : callout->adjustValues())
                shape->mutableGeometry().setAdjustValue(name.value(), value);
        }
    }
    ShapeVisual *visual = m_drawing->visualOf(shape);
    if (visual)
        visual->setAnchorRect(place);
    AbstractTextFrameProperty *text = shape && m_tool->type() == ShareCreateTextBox ? shape->textFrameProperty() : nullptr;
    if (visual && visual->textFrameVisual() && clicked && text && text->verticalType() == TextVerticalType::EastAsian) {
        // Its first line stands where the click was.
        visual->textFrameVisual()->autoFit(0);
        // autoFit has fitted the frame to its text, so the width is known now: a click at x = 3000
        // with a width of 500 puts the left edge at 2750.
        place = visual->getAnchorRect();
        place.moveLeft(m_from.x() - place.width() / 2);
        visual->setAnchorRect(place);
    }
    return shape;
}

AbstractShape *DrawTool::createLine(KDynamicShapeFactory *factory)
{
    // A click gives a slanting line, 1440 across and down.
    if (m_to == m_from)
        m_to = m_from + QPointF(DefaultExtent, DefaultExtent);
    // Searched anew with the stored points, as the shapes found during the drag may be gone by
    // now. An end without a shape stays free.
    const DockFinder::Dock begin = m_docks->again(m_begin), end = m_docks->again(m_end);
    const int type = m_tool->shapeType, heads = m_tool->arrowHeads;
    AbstractShape *line = heads == 2 ? factory->createLineDoubleArrow(type, true)
        : heads == 1                 ? factory->createLineArrow(type, true)
                                     : factory->createLine(type, true);
    ShapeVisual *visual = m_drawing->visualOf(line);
    if (!visual)
        return line;
    placeLine(visual, m_from, m_to);
    if (begin.shape || end.shape)
        KConnectRouter2::RerouteConnector(line, begin.shape, begin.site, end.shape, end.site);
    return line;
}

AbstractShape *DrawTool::createFreeform(KDynamicShapeFactory *factory)
{
    const bool closed = closes();
    // Set equal before outline runs, so that a smoothed curve really ends where it began, instead
    // of up to the closing reach beside it.
    if (closed)
        m_points.last() = m_points.first();
    QPainterPath path = outline();
    if (closed)
        path.closeSubpath();
    const QRectF place = path.boundingRect();
    // Both must be tiny: a level line has no height but is still a shape. Null makes finish leave
    // the undo step not done.
    if (place.width() < 1 && place.height() < 1)
        return nullptr;
    AbstractShape *shape = factory->createCustomGeometryShape(closed, true);
    ShapeVisual *visual = m_drawing->visualOf(shape);
    if (!visual)
        return shape;
    Geometry2D geometry(ShapeCustom);
    geometry.setPath(path);
    shape->setGeometry2D(geometry);
    visual->setAnchorRect(place);
    return shape;
}

}

zbase::tv_stdptr<IKSharedMsgHandler> createDrawTool(IKDrawingCanvas *canvas, AbstractLayerControl *page)
{
    return zbase::adoptPtr<IKSharedMsgHandler>(zbase::KComObject<DrawTool>::create(canvas, page));
}
