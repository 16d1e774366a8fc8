/*
 * Turns mouse and keyboard events over a drawing into selection changes, started tools, text
 * editing and undoable steps. A press hit-tests, adjusts the selection and may leave a shape in
 * m_pressed; the click that follows takes it and decides, while a drag clears it and hands over to
 * the dispatcher. Letters, F2 and Enter look up the shape to write in, where a member remembered
 * from the last press counts more than the first one of its group. Arrow keys run their change in
 * a transaction that may merge with the one before. Init has to succeed first, since the handlers
 * use m_drawing without asking.
 */
#include "core/edit/shape_edit.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/diagram_part.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/format_painter.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command.h"
#include "core/layer/command_ids.h"
#include "core/layer/hit_dispatcher.h"
#include "core/layer/root_model.h"
#include "core/layer/share_info.h"
#include "core/layer/snap.h"
#include "core/layer/uil_control.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/store/transaction_tool.h"
#include "core/text/text_frame_visual.h"

#include <algorithm>
#include <cmath>

using namespace drawing;

namespace {

// nudge() divides this by the zoom, so a step looks like one pixel at any scale: 15 twips at zoom
// 1, 7.5 at zoom 2, which rounds to 8 for a move to the right.
constexpr double Pixel = 15; // twips at a zoom of 1
// Counted from the end of one change by key to the start of the next. A longer gap begins a new
// undo step.
constexpr int PauseAfterRun = 1000; // ms

// Down, Left and Right have no value of their own, so they are NudgeUp plus 1, 2 and 3. The ids of
// these commands must stay in that order.
enum Command : ULONG { NudgeUp = CmdNudgeUp, NudgeDown, NudgeLeft, NudgeRight, DeleteObject = CmdDeleteObject };

AbstractShape *shapeOfHit(const ZavHitTest &hit)
{
    // The object of a hit is taken for a shape only with these two kinds, so the kind is tested
    // before the cast.
    return hit.kind == HitShape || hit.kind == HitText ? shapeOf(static_cast<IKShape *>(hit.object)) : nullptr;
}

/// What a first press selects: the outermost group.
AbstractShape *outermost(AbstractShape *shape)
{
    while (shape && shape->isChildShape())
        shape = shape->parentGroup();
    return shape;
}

/// The menu of one kind of shape; several shapes share a menu only when all are of that kind.
const WCHAR *menuOf(const QList<AbstractShape *> &shapes)
{
    // The first row that fits all shapes wins, so the order is part of the rule: special kinds
    // stand before general ones. A picture that has an SVG gets the SVG menu, but together with a
    // plain picture it fails that row and both get the picture menu.
    static constexpr struct {
        bool (AbstractShape::*is)() const;
        const WCHAR *menu;
    } Kinds[] = {
        { &AbstractShape::isInk, u"Ink Popup Menu" },
        { &AbstractShape::hasSvg, u"Svg Popup Menu" },
        { &AbstractShape::isOleObjectShape, u"OLE Object" },
        { &AbstractShape::isControlShape, u"ActiveX Control" },
        { &AbstractShape::hasTable, u"Tables Popup Menu" },
        { &AbstractShape::hasChart, u"Chart Area Popup Menu" },
        { &AbstractShape::hasSmartArt, u"Diagram Popup Menu" },
        { &AbstractShape::isPicture, u"Picture Context Menu" },
        { &AbstractShape::isConnector, u"Connector" },
        { &AbstractShape::isTextBox, u"TextBox Popup Menu" },
    };
    // Media menus are for one shape alone. Two videos go on to the table below.
    const auto isMedium = [&shapes](int kind) {
        return shapes.size() == 1 && shapes.first()->hasMedia() && shapes.first()->media()->mediaKind() == kind;
    };
    // all_of is true for an empty list, which would end up here. Both callers make sure that
    // something is selected.
    if (std::all_of(shapes.begin(), shapes.end(), isDiagramPart))
        return u"Diagram Part Popup Menu";
    if (isMedium(MediaVideo))
        return u"Video Popup Menu";
    if (isMedium(MediaSound))
        return u"Sound Popup Menu";
    for (const auto &kind : Kinds)
        if (std::all_of(shapes.begin(), shapes.end(), [&](AbstractShape *shape) { return (shape->*kind.is)(); }))
            return kind.menu;
    return u"Shapes";
}

/// One level down from `group` towards `shape`.
AbstractShape *memberTowards(AbstractShape *group, AbstractShape *shape)
{
    // Climbs until the parent is `group`. If the group holds H and H holds the shape, the answer
    // is H. Null comes back when the shape does not lie inside of the group, also when it is the
    // group itself.
    while (shape && shape->parentGroup() != group)
        shape = shape->parentGroup();
    return shape;
}

/// The cursor that shows in which direction a handle moves, whatever turn the shape has.
int sizeCursor(const ShapeVisual *visual, int code)
{
    // One direction per handle, clockwise from the top left, with y growing downwards. The index
    // is the distance from HitTopLeft, so the eight codes must follow each other in this order,
    // and callers must keep others out.
    constexpr int across[] = { -1, 0, 1, 1, 1, 0, -1, -1 }, down[] = { -1, -1, -1, 0, 1, 1, 1, 0 };
    const QTransform t = visual->calcTransFromCurrent2Layer();
    // Taking away the mapped origin removes the shift of the transformation and leaves the
    // direction alone.
    const QPointF way = t.map(QPointF(across[code - HitTopLeft], down[code - HitTopLeft])) - t.map(QPointF());
    // The angle in steps of 45 degrees, from -4 to 4. The top left handle of an upright shape
    // points to (-1, -1), which gives -3; turned by 45 degrees it points straight up, which gives
    // -2.
    const int eighth = int(std::lround(std::atan2(way.y(), way.x()) / (M_PI / 4)));
    constexpr int cursors[] = { CursorSizeHorizontal, CursorSizeFalling, CursorSizeVertical, CursorSizeRising };
    // Opposite directions are four steps apart and share a cursor. Adding 8 keeps the remainder
    // from being negative: -3 becomes 5 and then 1, the falling cursor; -2 becomes 6 and then 2,
    // the vertical one.
    return cursors[(eighth + 8) % 4];
}

// The pointer stays empty without a control, so callers test it before use.
zbase::tv_stdptr<IKHitDispatcher> dispatcherOf(LayerUilControl *uil)
{
    zbase::tv_stdptr<IKHitDispatcher> dispatcher;
    if (uil)
        uil->GetInterface(iidOf<IKHitDispatcher>(), dispatcher.putVoid());
    return dispatcher;
}

}

KShapeEdit::KShapeEdit() = default;
KShapeEdit::~KShapeEdit() = default;

// Both calls come before the test, because its result says whether there is a drawing to work on.
// After E_INVALIDARG no events may be sent here: press() or OnPaint() would follow a null
// m_drawing.
HRESULT KShapeEdit::Init(AbstractLayerControl *control)
{
    setLayerControl(control);
    InitShapeTreeCtrl(control);
    return m_drawing ? S_OK : E_INVALIDARG;
}

HRESULT KShapeEdit::QueryInterface(const GUID &id, void **out)
{
    // Only the rubber drawer is answered here, everything else by the base. The cast matters with
    // several base classes, as each has its own address inside of the object, and the caller gets
    // a reference that it has to release.
    if (id != iidOf<IRubberDrawer>())
        return KSelectionUil::QueryInterface(id, out);
    *out = static_cast<IRubberDrawer *>(this);
    AddRef();
    return S_OK;
}

bool KShapeEdit::HitControlHandleTypeUil(ZAV_MouseEvent, ZAV_ShiftState, QPointF point)
{
    return m_drawing && !m_drawing->hitTestForSelectionState(point).isEmpty();
}

void KShapeEdit::OnFocusLeave()
{
    // A click that comes after the focus went elsewhere must not decide anything. m_pressedMember
    // may stay, because it is only compared.
    m_pressed = nullptr;
}

void KShapeEdit::OnSelectionChange()
{
    // The pending shape belonged to the selection before. For this reason press() sets m_pressed
    // after its own calls to selectModel, and click() takes it out before it selects.
    m_pressed = nullptr;
}

HRESULT KShapeEdit::OnPaint(zpt::PainterExt *painter, paintRecord *)
{
    m_drawing->renderForSelectionState(painter);
    return S_OK;
}

// ---- Mouse ----

HRESULT KShapeEdit::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    setPointer(x, y);
    switch (event) {
    case MouseMove:
        return hover(shift, x, y);
    case MousePress:
    case MouseRightPress:
        return press(event, shift, x, y);
    case MouseClick:
        return click(shift, x, y);
    case MouseRightRelease:
        return OnRButtonUp(shift, x, y, 0);
    case MouseDoubleClick: {
        ZavHitTest hit;
        HitTest(x, y, &hit);
        AbstractShape *shape = shapeOfHit(hit);
        return shape ? _onTextFrameDoubleClick(shape, x, y) : NotHandled;
    }
    case MouseDragQuery: {
        ZavHitTest hit;
        HitTest(x, y, &hit);
        // Only says that a drag may begin over a shape. The tool itself starts with
        // MouseDragStart.
        return shapeOfHit(hit) ? HRESULT(StartLocalDrag) : NotHandled;
    }
    case MouseDragStart:
        return startTool(event, shift, x, y);
    default:
        return NotHandled;
    }
}

HRESULT KShapeEdit::hover(ZAV_ShiftState shift, int x, int y)
{
    ZavHitTest hit;
    HitTest(x, y, &hit);
    AbstractShape *shape = shapeOfHit(hit);
    if (!shape)
        return NotHandled;
    // Over something inside of the shape, such as a layer of its own, that layer chooses the
    // cursor first.
    if (hit.control != m_drawing && LetChildrenSetCursor(shift, x, y))
        return S_OK;
    const ShapeVisual *visual = m_drawing->visualOf(shape);
    // The range is the one that the tables of sizeCursor() cover. Connectors go on to the
    // dispatcher, since their handles do not size a box.
    if (visual && hit.code >= HitTopLeft && hit.code <= HitLeft && !shape->isConnector()) {
        SetCursor(sizeCursor(visual, hit.code));
        return S_OK;
    }
    ZAV_HitTest named;
    m_drawing->translateHitTest(hit, 0, &named);
    // Stays the move cursor where there is no dispatcher or where it has no other hint.
    int cursor = CursorMove;
    if (const auto dispatcher = dispatcherOf(GetUilControl()))
        dispatcher->hintCursor(named.code, &cursor);
    SetCursor(cursor);
    return S_OK;
}

bool KShapeEdit::isHandle(const ZavHitTest &hit) const
{
    // What lies inside of a table has codes, too.
    return hit.kind == HitShape && hit.code != HitShapeBody && hit.control == m_drawing;
}

// Handles keep the selection or select what they belong to; the body of a shape selects at once or
// leaves the decision to click() by way of m_pressed. S_OK means that a shape was hit. NotHandled
// passes the press on.
HRESULT KShapeEdit::press(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    // Cleared before any return, so that nothing of an earlier press reaches the next click, drag
    // or letter.
    m_pressed = m_pressedMember = nullptr;
    m_pressedBody = false;
    ShapeTreeSelection *selection = m_drawing->shapeSelection();
    if (!selection)
        return NotHandled;
    ZavHitTest hit;
    HitTest(x, y, &hit);
    AbstractShape *under = shapeOfHit(hit);
    if (under && shift & ShiftKey && selection->isSelected(under) && !isHandle(hit)) {
        // The frame of what is selected may lie over what people see there and want, too.
        m_drawing->DefaultLayerControl::hitTest(x, y, 0, &hit);
        // The second test names the base class and so goes past the drawing's own override. If it
        // finds no shape, the first one stays.
        under = shapeOfHit(hit) ? shapeOfHit(hit) : under;
    }
    if (!under) {
        // With Shift or Ctrl a press beside all shapes keeps what is selected.
        if (!(shift & (ShiftKey | CtrlKey)))
            selection->clearSelectionContent();
        // The page itself is selected next.
        return NotHandled;
    }
    // The selection as it was before this press. The rules below for members of a group depend on
    // that state.
    const QList<AbstractShape *> selected = m_drawing->selectedShapes();
    // Whoever takes the frame around a text goes on with the shape, not with the text.
    const bool onFrame = hit.kind == HitShape && (hit.control == m_drawing || hit.code == HitTableHoriBorder || hit.code == HitTableVertBorder);
    if (onFrame && selected.size() == 1 && m_drawing->getActiveSubLayerCtrl())
        selection->selectModel(selected.first(), ReplaceSelection);
    if (isHandle(hit)) {
        if (!selection->isSelected(under))
            selection->selectModel(under, ReplaceSelection); // the group around a selected member
        return S_OK;
    }
    // startTool() reads this: the drag moves the shape even if a handle has appeared under the
    // pointer meanwhile.
    m_pressedBody = true;

    // Inside of a group whose members are selected, single members go on being selected.
    AbstractShape *target = outermost(under);
    // With member A of a group selected, a press on its sibling B takes B and not the group. In a
    // deeper group it takes the one at A's level. A shape outside of that group keeps its
    // outermost group as the target.
    if (!selected.isEmpty() && selected.first()->isChildShape()) {
        if (AbstractShape *member = memberTowards(selected.first()->parentGroup(), under))
            target = member;
        else if (under == selected.first()->parentGroup())
            target = under; // by the frame around it
    }
    // Asked before anything is selected, since afterwards the answer would be yes for each target.
    const bool known = selection->isSelected(target);
    if (shift & (ShiftKey | CtrlKey)) {
        // With Ctrl a drag copies, so a selected shape stays until the click.
        if (!known)
            selection->selectModel(target, AddToSelection);
        else
            m_pressed = target;
        return S_OK;
    }
    if (!known) {
        selection->selectModel(target, ReplaceSelection);
        // Remembers the member under the pointer when the press selected its group, so that
        // letters typed next go to that member. m_pressedAt is read only together with it.
        m_pressedMember = target->isGroupShape() && under != target ? under : nullptr;
        m_pressedAt = { x, y };
    }
    // A click on words leads straight to them: else the next letter would take the place of them all.
    const bool isOneShape = target == under || target->hasSmartArt();
    // Left button only: a right press leads to a menu and must not leave a click pending. A target
    // that was selected already waits for the click, and so does one whose words were hit.
    if (event == MousePress && (known || (isOneShape && isOnText(under, x, y))))
        m_pressed = target;
    return S_OK;
}

HRESULT KShapeEdit::click(ZAV_ShiftState shift, int x, int y)
{
    // Taken out at once, so one press decides one click, whatever the calls below do to the
    // selection.
    AbstractShape *pressed = std::exchange(m_pressed, nullptr);
    ShapeTreeSelection *selection = m_drawing->shapeSelection();
    if (!pressed || !selection)
        return NotHandled;
    if (shift & (ShiftKey | CtrlKey)) {
        // press() leaves a shape here with these keys only if it was selected before, so the click
        // takes it out again.
        selection->deselectModel(pressed);
        return S_OK;
    }
    ZavHitTest hit;
    HitTest(x, y, &hit);
    AbstractShape *under = shapeOfHit(hit);
    // Goes one level down towards what lies under the pointer, so a shape two groups deep needs a
    // click for each level.
    if (AbstractShape *member = pressed->isGroupShape() && under != pressed ? memberTowards(pressed, under) : nullptr) {
        selection->selectModel(member, ReplaceSelection);
        // The state 0 carries no SecondPress, so text is entered only if the click hit its words.
        editTextAt(member, x, y, 0);
    } else if (selection->getSelectedShapeCount() > 1) {
        selection->selectModel(pressed, ReplaceSelection);
    } else {
        editTextAt(pressed, x, y, 0);
    }
    return S_OK;
}

static AbstractTextframeVisual *textOf(ShapeTreeControl *drawing, AbstractShape *shape)
{
    const ShapeVisual *visual = drawing->visualOf(shape);
    return visual ? visual->textFrameVisual() : nullptr;
}

// Takes the point from the drawing to the view and by the inverse matrix into the text. Turned or
// scaled shapes need no extra care that way.
QPointF KShapeEdit::pointIn(const AbstractTextframeVisual *text, int x, int y) const
{
    return text->calcTransFromCurrent2View().inverted().map(m_drawing->getVisual()->calcTransFromCurrent2View().map(QPointF(x, y)));
}

bool KShapeEdit::isOnText(AbstractShape *shape, int x, int y) const
{
    AbstractTextframeVisual *text = textOf(m_drawing, shape);
    return text && !text->hitTestSelf(pointIn(text, x, y)).isEmpty();
}

// S_FALSE also stands for a refused edit, and _onTextFrameDoubleClick() then tries without a caret
// position. The shape should be the selected one, because enterEdit() gets the range of the
// selection.
HRESULT KShapeEdit::editTextAt(AbstractShape *shape, int x, int y, ZAV_ShiftState shift)
{
    const AbstractTextframeVisual *text = textOf(m_drawing, shape);
    if (!text)
        return S_FALSE;
    const QPointF point = pointIn(text, x, y);
    // A click beside the text leaves the shape selected, a double click edits it all the same.
    const bool onText = isOnText(shape, x, y);
    // The order counts: enterEdit() runs only after the first test has let the click through, so a
    // single click beside the words starts nothing.
    if ((!onText && !(shift & SecondPress)) || enterEdit(m_drawing->shapeSelection()->getShapeSelection()) != S_OK)
        return S_FALSE;
    // The caret stands where the user clicked.
    AbstractLayerControl *control = text->getLayerControl();
    // Beside the words a double click arrives as a single press. Press and release go together, so
    // that the text gets a whole click.
    control->onMouse(MousePress, (onText ? shift : 0) | LeftButton, point.x(), point.y());
    return control->onMouse(MouseRelease, shift, point.x(), point.y());
}

HRESULT KShapeEdit::startTool(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    LayerUilControl *uil = GetUilControl();
    const auto dispatcher = dispatcherOf(uil);
    ZAV_HitTest hit;
    if (!dispatcher || FAILED(_zav_HitTest(x, y, shift, &hit)))
        return NotHandled;
    // A drag has begun, so the click must no longer deselect the shape or open its text.
    m_pressed = nullptr;
    // A drag that starts on the text of a shape, or inside of a table, moves the shape. So does one from where a shape got
    // its handles only by that press.
    ZavHitTest raw;
    HitTest(x, y, &raw);
    // The upper 16 bits of the code hold the kind. Each of these cases is turned into a hit on the
    // body, for which the dispatcher starts a move.
    if (hit.code >> 16 == HitText || (raw.kind == HitShape && (raw.control != m_drawing || m_pressedBody)))
        hit.code = hitCode(HitShape, HitShapeBody);
    const HRESULT result = dispatcher->start(hit, event, shift, x, y);
    return FAILED(result) ? NotHandled : result;
}

HRESULT KShapeEdit::OnRButtonUp(ZAV_ShiftState, int x, int y, int flag)
{
    const QList<AbstractShape *> shapes = m_drawing->selectedShapes();
    return shapes.isEmpty() ? NotHandled : ShowPopMenu(x, y, menuOf(shapes), flag);
}

HRESULT KShapeEdit::_onTextFrameDoubleClick(AbstractShape *shape, int x, int y)
{
    // S_FALSE comes back for a shape without a text frame, for example. The second try uses a
    // range of just this shape, and enterEdit() may make the frame.
    if (editTextAt(shape, x, y, SecondPress) != S_FALSE)
        return S_OK;
    zbase::tv_stdptr<IKShapeRange> range = zbase::adoptPtr<IKShapeRange>(zbase::KComObject<ShapeRange>::create());
    range->AddShape(shape, -1, 0);
    return enterEdit(range.get());
}

// E_FAIL stands for a missing or empty range, S_FALSE for shapes that cannot be written in, S_OK
// for text that is being edited now. Callers compare with S_OK, since S_FALSE counts as success
// for FAILED().
HRESULT KShapeEdit::enterEdit(IKShapeRange *range)
{
    LONG count = 0;
    if (!range || FAILED(range->GetShapeCount(&count)) || count <= 0)
        return E_FAIL;
    zbase::tv_stdptr<IKShape> first;
    range->GetShapeByIndex(0, first.put());
    AbstractShape *shape = shapeOf(first.get());
    // Frames and pictures have no place for text in files, and lines none that anybody expects.
    const bool isWritten = shape->isPicture() && shape->textFrame() && shape->textFrame()->hasText();
    const bool isLine = shape->geometryType() == ShapeLine || shape->geometryType() == ShapeLineInv;
    if (count != 1 || !shape->canEdit() || (!takesText(shape) && !isWritten) || isLine || !m_drawing->canEdit())
        return S_FALSE;
    // Only a missing frame changes the document, so existing text is entered without a step. The
    // guard ends with this block, before editing begins.
    if (!shape->textFrame()) {
        // Any form can take text; it gets its frame as part of this step.
        KTransToolGuard step(m_drawing->getTransactionTool(), "Add Text");
        step.done = shape->makeTextFrame() != nullptr;
    }
    // Looked up after the frame was made, as there may have been no text visual before. If making
    // it failed, the null test below ends the attempt.
    ShapeVisual *visual = m_drawing->visualOf(shape);
    AbstractTextframeVisual *text = visual ? visual->textFrameVisual() : nullptr;
    if (!text)
        return S_FALSE;
    text->enterTextEditState();
    return S_OK;
}

// ---- Keys ----

HRESULT KShapeEdit::OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift)
{
    if (event != KeyDown)
        return NotHandled;
    // Tab stands before the test for an empty selection, because selectNext() can begin without
    // one.
    if (key == KeyTab && !(shift & (CtrlKey | AltKey)))
        return selectNext(shift & ShiftKey);
    // What follows relies on at least one shape: leaveGroup() and showMenu() take the first
    // without asking.
    if (m_drawing->selectedShapes().isEmpty())
        return NotHandled;
    // Exactly Ctrl and Shift, without Alt. The inner choice picks one of two functions, which is
    // then called with the drawing.
    if ((shift & (CtrlKey | ShiftKey | AltKey)) == (CtrlKey | ShiftKey) && (key == 'C' || key == 'V'))
        return (key == 'C' ? copyFormat : pasteFormat)(m_drawing) ? S_OK : HRESULT(NotHandled);
    switch (key) {
    case KeyLeft:
    case KeyUpArrow:
    case KeyRight:
    case KeyDownArrow:
        return onArrow(key, shift);
    case KeyDelete:
    case KeyBackspace:
        return m_drawing->exec(nullptr, DeleteObject, OLECMDEXECOPT_DODEFAULT, nullptr);
    case KeyEscape:
        return leaveGroup();
    case KeyMenu:
        return showMenu();
    case KeyF2:
    case KeyEnter:
        // With Ctrl it leads on to other shapes, which is the program's business.
        return !(shift & CtrlKey) && enterWholeText() ? S_OK : HRESULT(NotHandled);
    default:
        return NotHandled;
    }
}

/// Asked for by keyboard: beside what it is about.
HRESULT KShapeEdit::showMenu()
{
    const QList<AbstractShape *> shapes = m_drawing->selectedShapes();
    const ShapeVisual *visual = m_drawing->visualOf(shapes.first());
    // The middle of the first selected shape in layer coordinates, or the origin if it has no
    // visual.
    const QPointF corner = visual ? visual->calcTransFromCurrent2Layer().map(visual->rect().center()) : QPointF();
    return ShowPopMenu(corner.x(), corner.y(), menuOf(shapes), 0);
}

// Searches all levels below the group. The member is compared and not followed, so m_pressedMember
// may be passed even when its shape is gone.
static bool isWithin(const AbstractShape *shape, const AbstractShape *member)
{
    const auto *group = dynamic_cast<const GroupShape *>(shape);
    for (int i = 0; group && i < group->childCount(); ++i) {
        if (group->childAt(i) == member || isWithin(group->childAt(i), member))
            return true;
    }
    return false;
}

/// Groups have no text of their own: people write in the first member that takes some.
static AbstractShape *firstWritten(AbstractShape *shape)
{
    // Depth first in the order of the children, so the first member of an inner group comes before
    // later siblings of that group. Hidden shapes are passed over.
    const auto *group = dynamic_cast<GroupShape *>(shape);
    if (!group)
        return takesText(shape) && !shape->isHidden() ? shape : nullptr;
    for (int i = 0; i < group->childCount(); ++i) {
        if (AbstractShape *member = firstWritten(group->childAt(i)))
            return member;
    }
    return nullptr;
}

// A single shape comes back unchecked, as enterEdit() tests it later. In a group the member
// pressed last goes first; if that one takes no text the answer is null and no other member is
// tried.
AbstractShape *KShapeEdit::writtenShape() const
{
    const QList<AbstractShape *> shapes = m_drawing->selectedShapes();
    if (shapes.size() != 1)
        return nullptr;
    if (!shapes.first()->isGroupShape())
        return shapes.first();
    return firstWritten(isWithin(shapes.first(), m_pressedMember) ? m_pressedMember : shapes.first());
}

bool KShapeEdit::enterWholeText(bool isForLetter)
{
    AbstractShape *shape = writtenShape();
    if (!shape)
        return false;
    const bool isMember = shape != m_drawing->selectedShapes().first();
    // enterEdit() works on the range of the selection, so the member has to be selected before it.
    if (isMember)
        m_drawing->shapeSelection()->selectModel(shape, ReplaceSelection);
    if (enterEdit(m_drawing->shapeSelection()->getShapeSelection()) != S_OK)
        return false;
    AbstractLayerControl *text = m_drawing->getActiveSubLayerCtrl();
    // Marking everything lets the next letter replace it. A letter typed with only the group
    // selected leaves the member's words as they are.
    if (text && shape->textFrame() && shape->textFrame()->hasText() && !(isMember && isForLetter))
        text->exec(nullptr, CmdSelectAll, OLECMDEXECOPT_DODEFAULT, nullptr);
    return true;
}

HRESULT KShapeEdit::OnWideChar(ULONG character)
{
    const GlobalFilterMgr *tools = m_drawing->getGlobalFilterMgr();
    const auto *chosen = tools ? dynamic_cast<ShapeCreateShareInfo *>(tools->activeShareInfo(ShareDrawingTools)) : nullptr;
    // A tool that draws one shape claims the letters for that shape. One that goes on drawing
    // leaves them to the selection.
    const bool isForNext = chosen && !chosen->continuous; // the words are for what will be drawn
    // Codes below 0x20 are control characters such as Tab or Escape, which OnKeyboard() deals
    // with.
    if (character < 0x20 || isForNext)
        return NotHandled;
    // After a click on words in a group, as if people had clicked them once more. A member that is selected itself gets new ones.
    AbstractShape *member = writtenShape();
    const bool isAtWords = member && member == m_pressedMember && member != m_drawing->selectedShapes().first() && isOnText(member, m_pressedAt.x(), m_pressedAt.y());
    if (isAtWords)
        m_drawing->shapeSelection()->selectModel(member, ReplaceSelection);
    // Either the caret goes to the point of the last press, or the whole text is entered. Both
    // have to succeed before the letter is passed on.
    if (isAtWords ? editTextAt(member, m_pressedAt.x(), m_pressedAt.y(), 0) != S_OK : !enterWholeText(true))
        return NotHandled;
    AbstractLayerControl *text = m_drawing->getActiveSubLayerCtrl();
    return text ? text->onWideChar(character) : S_OK;
}

HRESULT KShapeEdit::nudge(ULONG key, ZAV_ShiftState shift)
{
    const double zoom = m_drawing->zoom();
    double step = Pixel / zoom;
    int onGrid = 0;
    IZavSnapGrid *grid = m_drawing->getSnapGrid();
    // Ctrl leaves the grid aside for fine moves. Otherwise the spacing of an active grid replaces
    // the pixel.
    if (!(shift & CtrlKey) && grid && SUCCEEDED(grid->IsSnapToGrid(&onGrid)) && onGrid)
        grid->GetSpacing(&step); // stays a pixel where there is none
    const QPointF way = key == KeyLeft ? QPointF(-step, 0)
        : key == KeyRight              ? QPointF(step, 0)
        : key == KeyUpArrow            ? QPointF(0, -step)
                                       : QPointF(0, step);
    // The change runs before changeByKey() returns, so the lambda may refer to local variables.
    return changeByKey("Move Object", [&] {
        zbase::tv_stdptr<IKShapeTransformOp> mover;
        m_drawing->getShapeOp()->GetTransformOp(mover.put());
        return mover->Move(m_drawing->shapeSelection()->getShapeSelection(), qRound(way.x()), qRound(way.y()));
    });
}

HRESULT KShapeEdit::onArrow(ULONG key, ZAV_ShiftState shift)
{
    static const NamedText resizing { "Resize Object" },
        turning { "Rotate Object" };
    const bool isAcross = key == KeyLeft || key == KeyRight, isFine = shift & CtrlKey;
    // Alt is asked first, so Alt with Shift turns. Ctrl makes the step finer: 1 degree instead of
    // 15.
    if (shift & AltKey) {
        if (!isAcross)
            return S_OK; // or another slide would come
        const double angle = (isFine ? 1 : 15) * (key == KeyLeft ? -1 : 1);
        return changeByKey(turning, [&] { return turnSelected(m_drawing, angle); });
    }
    if (shift & ShiftKey) {
        // Right and Up grow, Left and Down shrink by the inverse, so a pair of opposite keys
        // cancels out. A height of 2000 becomes 2000 / 1.01, about 1980, with Down, Shift and
        // Ctrl.
        const double factor = isFine ? 1.01 : 1.1, scale = key == KeyRight || key == KeyUpArrow ? factor : 1 / factor;
        return changeByKey(resizing, [&] { return scaleSelected(m_drawing, isAcross ? scale : 1, isAcross ? 1 : scale); });
    }
    return nudge(key, shift);
}

HRESULT KShapeEdit::changeByKey(const NamedText &name, const std::function<HRESULT()> &change)
{
    AbstractRootModel *root = m_drawing->getLayer()->getRootModel();
    KTransactionTool *history = root ? root->transactionTool() : nullptr;
    const QList<AbstractShape *> shapes = m_drawing->selectedShapes();
    // Merges only into the very step that the last change went into: nothing may have been undone
    // or added since, and name, shapes and pause must fit. Names are compared by address, so a
    // caller has to pass the same literal each time. Before the first run the name is null and the
    // timer is not asked.
    const bool goesOn = history && !history->GetRedoCount() && history->GetUndoCount() && m_run.name == name.source
        && m_run.step == history->newestSerial() && m_run.shapes == shapes && !m_run.last.hasExpired(PauseAfterRun);
    HRESULT result = S_OK;
    {
        // The braces matter: the guard closes the step before the serial is read below, which
        // therefore belongs to this change.
        KTransToolGuard step(m_drawing->getTransactionTool(), name, goesOn ? CommitMerge : CommitStep);
        result = change();
        step.done = SUCCEEDED(result);
    }
    m_run.step = history ? history->newestSerial() : 0;
    m_run.name = name.source;
    m_run.shapes = shapes;
    // Started after the change, so a slow one does not use up its own pause.
    m_run.last.start();
    return result;
}

HRESULT KShapeEdit::selectNext(bool backwards)
{
    const QList<AbstractShape *> selected = m_drawing->selectedShapes();
    // Whoever went into a group stays there until Escape.
    const GroupShape *tree = !selected.isEmpty() && selected.last()->isChildShape() ? selected.last()->parentGroup() : m_drawing->getShapeTree();
    ShapeTreeSelection *selection = m_drawing->shapeSelection();
    const int count = tree->childCount();
    if (!count || !selection)
        return NotHandled;
    // Stays -1 without a selection. Going forwards then begins with child 0, going backwards with
    // the last one.
    int index = -1;
    for (int i = 0; i < count; ++i) {
        if (!selected.isEmpty() && tree->childAt(i) == selected.last())
            index = i;
    }
    // At most one round, so the search ends even if all children are hidden or locked.
    for (int tried = 0; tried < count; ++tried) {
        // With three children, forwards from 2 leads to 0 and backwards from 0 leads to 2.
        index = backwards ? (index <= 0 ? count : index) - 1 : (index + 1) % count;
        AbstractShape *shape = tree->childAt(index);
        if (!shape->isHidden() && !shape->testLock(LockSelect)) {
            selection->selectModel(shape, ReplaceSelection);
            return S_OK;
        }
    }
    return S_OK;
}

// One level for each Escape: from a member to its group, from there to the group around that, and
// at last to no selection.
HRESULT KShapeEdit::leaveGroup()
{
    const QList<AbstractShape *> selected = m_drawing->selectedShapes();
    ShapeTreeSelection *selection = m_drawing->shapeSelection();
    if (selected.first()->isChildShape())
        selection->selectModel(selected.first()->parentGroup(), ReplaceSelection);
    else
        selection->clearSelectionContent();
    return S_OK;
}

