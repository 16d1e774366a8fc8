/*
 * Lets people write on slides by hand and wipe strokes off again. The commands set pen, width,
 * colour and eraser in a DrawInkShareInfo and switch it on or off; InkDrawing looks it up again at
 * each event. A press starts a line, moves extend it while draw shows a preview, and the release
 * turns it into a shape within one transaction. The eraser works at once, along the way of the
 * pointer. Whatever ends a line goes through abandon, which resets the state.
 */
#include "vyn/commands/insert/ink_drawing.h"

#include "core/base/com_object.h"
#include "core/base/units.h"
#include "core/drawing/ink.h"
#include "core/drawing/ink_stroke.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/rubber_tool.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/ink_helper.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/document_data.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"

#include <algorithm>

using drawing::AbstractShape;

namespace {

DrawInkShareInfo *toolIn(const GlobalFilterMgr *manager)
{
    // The cast holds as long as nothing of another type is stored under ShareDrawInk.
    return manager ? static_cast<DrawInkShareInfo *>(manager->getShareInfo(ShareDrawInk)) : nullptr;
}

/// Twips.
double widthOf(const DrawInkShareInfo *tool)
{
    // Indexed by the pen, so pens must number 0 to 2. Pen 2 without a width of its own gets 15
    // points, times 20, which makes 300 twips.
    constexpr double usual[] = { 2.25, 4.5, 15 };
    return (tool->width > 0 ? tool->width : usual[tool->pen]) * TwipsPerPoint;
}

class InkDrawing : public RubberTool<DrawInkShareInfo> {
public:
    explicit InkDrawing(AbstractLayerControl *shapes) { setLayerControl(shapes); }

    HRESULT OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    // A line in progress holds points and no models, so there is nothing to let go of.
    void OnModelRemoved(AbstractModel *) override { }
    HRESULT draw(zpt::PainterExt *painter) override;

private:
    DrawInkShareInfo *tool() override { return ready(toolIn(m_layerControl->getGlobalFilterMgr())); }
    void abandon() override;
    void finish();
    /// All lines that the pointer crossed on its way.
    void eraseTo(const QPointF &point);

    // True from the press until abandon; moves, releases and drawing check it.
    bool m_busy = false;
    // Has at least one point while m_busy is true. Under the eraser it stays at exactly one, the
    // last position.
    QPolygonF m_line; ///< twips of the drawing
};

HRESULT InkDrawing::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState, int x, int y)
{
    const DrawInkShareInfo *active = tool();
    // With no tool the event is left to other handlers.
    if (!active)
        return NotHandled;
    const QPointF point(x, y);
    setPointer(x, y);
    switch (event) {
    case MousePress:
        // A second press during a line is swallowed, so it can't start the line over.
        if (m_busy)
            break;
        m_busy = true;
        // Must come before eraseTo, which replaces the last point.
        m_line = QPolygonF({ point });
        m_drawing->cancelSelection();
        m_drawing->leavePasteEquidistance();
        // Directs the messages here until abandon calls LeaveLocalUil.
        GetUilControl()->EnterLocalUil(this);
        active->erases ? eraseTo(point) : beginRubber(this);
        break;
    case MouseMove:
        SetCursor(active->erases ? CursorTableEraser : CursorPen);
        if (!m_busy)
            break;
        if (active->erases) {
            eraseTo(point);
        } else {
            m_line.append(point);
            doRubber();
        }
        break;
    case MouseDragQuery: return StartLocalDrag;
    case MouseRelease:
    case MouseClick:
        // Whichever of release and click arrives first ends the line; the other finds m_busy
        // false.
        if (m_busy)
            finish();
        break;
    case MouseRightPress: m_tool->clear(); break;
    default: break;
    }
    return S_OK;
}

HRESULT InkDrawing::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState)
{
    // Escape works in two stages: during a line it drops that line, otherwise it puts the tool
    // away.
    if (event != KeyDown || key != KeyEscape || !tool())
        return NotHandled;
    if (m_busy)
        abandon();
    else
        m_tool->clear();
    return S_OK;
}

HRESULT InkDrawing::draw(zpt::PainterExt *painter)
{
    const DrawInkShareInfo *active = m_busy ? tool() : nullptr;
    // The eraser keeps a single point, so it has no preview.
    if (!active || m_line.size() < 2)
        return S_OK;
    QPainterPath path;
    path.addPolygon(m_line);
    QColor color = QColor::fromRgba(active->color);
    if (active->pen == DrawInkShareInfo::Highlighter)
        color.setAlphaF(0.5);
    zpt::GraphicsStorer state(painter->painter());
    // Points and width are both in twips of the drawing, so the layer's transform has to be set
    // before the stroke.
    painter->setTransform(m_drawing->getLayerTransform(), true);
    painter->setRenderHint(QPainter::Antialiasing);
    painter->strokePath(path, QPen(color, widthOf(active), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    return S_OK;
}

void InkDrawing::abandon()
{
    // Makes a second call harmless, and the flag is down before the calls below can lead back
    // here.
    if (!std::exchange(m_busy, false))
        return;
    m_line.clear();
    endRubber(this);
    LayerUilControl *uil = GetUilControl();
    // Another handler may have taken over by now; that one must not be thrown out.
    if (uil->GetLocalUil() == static_cast<IKMsgHandler *>(this))
        uil->LeaveLocalUil();
}

void InkDrawing::finish()
{
    // Leaving may drop the last other reference.
    const zbase::tv_stdptr<IKMsgHandler> self(this);
    // Tool and line are fetched before abandon, which empties m_line.
    const DrawInkShareInfo *active = tool();
    const QPolygonF line = m_line;
    abandon();
    // A press without movement leaves no dot: points all at (100, 100) make no shape, one at (101,
    // 100) among them does.
    const bool isClick = std::all_of(line.begin(), line.end(), [&line](const QPointF &point) { return point == line.first(); });
    if (!active || active->erases || isClick)
        return;
    const double width = widthOf(active);
    drawing::ink::Ink ink;
    ink.setHighlighter(active->pen == DrawInkShareInfo::Highlighter);
    // A width of 4.5 points is 90 twips, times 635, which makes 57150 EMU.
    ink.setLineWidth(width * EmuPerTwip, drawing::ink::Emu);
    ink.setColor(drawing::Color::fromQColor(QColor::fromRgba(active->color)));

    // done is set after the stroke is in, so the early return for a missing shape leaves the step
    // unfinished.
    KTransToolGuard step(m_drawing->getTransactionTool(), "Ink");
    AbstractShape *shape = m_drawing->getShapeTree()->createIndividualShape(drawing::ShapeRect);
    if (!shape)
        return;
    shape->setUserDrawn(true);
    drawing::drawStroke(shape, line, ink);
    step.done = true;
}

void InkDrawing::eraseTo(const QPointF &point)
{
    // Moves the last point on and joins the old one to the new. Events may be far apart: from (10,
    // 10) to (50, 10) a stroke at x 30 is still met.
    const QLineF way(std::exchange(m_line.last(), point), point);
    eraseInk(m_drawing->getShapeTree(), m_drawing->getTransactionTool(), way);
}

// ------------------------------------------------------------------------------------------------------------ commands

class InkCommand final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static DrawInkShareInfo *tool() { return toolIn(KVApplication::getInstance()->getGlobalFilterMgr()); }

    /// On again: off, as with other tools.
    static void toggle(bool erases)
    {
        // Worked out before clear, which would spoil the answer. With the pen on, the eraser
        // command switches over; with the eraser on, it switches off.
        const bool isOn = tool()->isActive() && tool()->erases == erases;
        tool()->clear();
        tool()->erases = erases;
        if (isOn)
            return;
        tool()->setActive();
        KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
        if (presentation && !selection::presentation()->getDataFlag(DKPresentationData::ShowsComments)) // nobody would see the lines
            forScripts(presentation)->put_DisplayComments(oldapi::ZavTriState(VARIANT_TRUE));
    }
    HRESULT run(const CommandCall &call) override
    {
        // A missing number becomes -1, which the range check for widths rejects.
        const int value = call.number(StateValue, -1);
        switch (call.id) {
        case CmdInkDrawEnter:
        case CmdInkDrawRibbonEnter: toggle(false); return S_OK;
        case CmdInkDrawEraser: toggle(true); return S_OK;
        case CmdInkDrawPenTool:
            // Also keeps the pen within the table of usual widths.
            if (value < DrawInkShareInfo::Ballpoint || value > DrawInkShareInfo::Highlighter)
                return E_INVALIDARG;
            tool()->pen = DrawInkShareInfo::Pen(value);
            break;
        case CmdInkDrawPenWidthItem: // twentieths of a point
            if (value < 1 || value > 100 * TwipsPerPoint)
                return E_INVALIDARG;
            // Kept in points: 40 becomes 2.
            tool()->width = value / TwipsPerPoint;
            break;
        case CmdInkDrawColorItem: // red in the lowest byte
            tool()->color = qRgb(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
            break;
        default: tool()->clear(); return S_OK;
        }
        // Choosing a pen, width or colour also ends erasing and switches the tool on.
        tool()->erases = false;
        tool()->setActive();
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        KVPane *page = shownPane(call.window.get());
        const DrawInkShareInfo *ink = tool();
        const bool isPen = call.id == CmdInkDrawEnter || call.id == CmdInkDrawRibbonEnter;
        const bool leaves = call.id == CmdInkDrawSelectMode || call.id == CmdInkDrawExit || call.id == CmdInkDrawRibbonLeave;
        // Commands that leave the tool are enabled just while it is active.
        item.setEnabled(page && page->GetKind() == SlideView && selection::slide()
            && (!leaves || ink->isActive()));
        // Pen, width and colour items fall through to false, as they are settings and no modes.
        item.setChecked(ink->isActive() && (call.id == CmdInkDrawEraser ? ink->erases : isPen && !ink->erases));
        // Same byte order as run expects: red 0x12, green 0x34 and blue 0x56 give 0x563412.
        if (call.id == CmdInkDrawColorItem)
            item.setValue(int(qRed(ink->color) | qGreen(ink->color) << 8 | qBlue(ink->color) << 16));
        else if (call.id == CmdInkDrawPenTool)
            item.setValue(ink->pen);
        else if (call.id == CmdInkDrawPenWidthItem)
            item.setValue(int(widthOf(ink)));
    }
};

}

IKMsgHandler *createInkDrawing(AbstractLayerControl *shapes)
{
    return zbase::KComObject<InkDrawing>::create(shapes);
}

static InkCommand command({ "InkDrawEnter", "InkDrawSelectMode", "InkDrawPenTool", "InkDrawEraser", "InkDrawPenWidthItem", "InkDrawColorItem", "InkDrawExit", "InkDrawRibbonEnter", "InkDrawRibbonLeave" }, NeedsChange);
