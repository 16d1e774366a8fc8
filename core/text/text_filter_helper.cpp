/*
 * Turns mouse events into caret positions and selections in one frame's text, and tells the host
 * where to show the caret. A point goes back through the render matrix into the layout, becomes a
 * text position in _Render_Hit, and ends in selectRange, which stores the range and has it shown.
 * Init binds visual, host and selection and has to succeed before enter; leave ends the editing.
 * Each __ShowCaret records the text's revision and the selection, and isStale compares against
 * that record. Visual and selection can be taken away in between by the forget methods, so much of
 * the code tests them first.
 */
#include "core/text/text_filter_helper.h"

#include "core/layer/context.h"
#include "core/layer/layer_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/store/transaction.h"
#include "core/text/math_face.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"

#include <QGuiApplication>
#include <QStyleHints>

#include <cmath>

KTxFilterHelper::KTxFilterHelper() = default;
KTxFilterHelper::~KTxFilterHelper() = default;

void KTxFilterHelper::zimpFinalRelease()
{
    // The pane and the document may be on their way out.
    m_host = nullptr;
    m_tool = nullptr;
    // With m_host already null, this makes no caret or capture calls; it only resets the selection
    // and the editor's own state.
    leave();
    if (m_visual)
        m_visual->setEditor(nullptr);
    m_visual = nullptr;
}

// Without a frame nothing is changed. If the frame's selection isn't a TextSelection, the result
// is E_FAIL, though visual and host are set by then and the visual already knows this editor;
// enter then fails as well.
HRESULT KTxFilterHelper::Init(drawing::AbstractTextframeVisual *visual, IKTextHost *host, KTextViewHitBase *viewHit,
    const RECT &rect)
{
    drawing::AbstractTextFrame *frame = visual ? visual->getTextFrame() : nullptr;
    if (!frame)
        return E_INVALIDARG;
    m_visual = visual;
    m_visual->setEditor(this);
    m_host = host;
    m_viewHit = viewHit;
    m_rect = rect;
    m_selection = dynamic_cast<drawing::TextSelection *>(frame->getSelection(visual->getContext()->getSelDescriptor()));
    return m_selection ? S_OK : E_FAIL;
}

// Clearing m_active too keeps a later leave from calling the host.
void KTxFilterHelper::forgetSelection()
{
    m_selection = nullptr;
    m_active = false;
}

void KTxFilterHelper::forgetVisual()
{
    m_visual = nullptr;
    // GetRenderCache falls back on this one when there is no visual, so both have to go together.
    m_viewHit.reset();
}

AbstractTextStream *KTxFilterHelper::textStream() const
{
    return m_selection ? static_cast<AbstractTextStream *>(m_selection->GetTextStream()) : nullptr;
}

drawing::AbstractTextFrame *KTxFilterHelper::textFrame() const
{
    return m_visual ? m_visual->getTextFrame() : nullptr;
}

ZavRenderCache *KTxFilterHelper::GetRenderCache() const
{
    // The visual's own hit object goes first. Callers have to expect null, which also comes when
    // the selection has no text stream.
    KTextViewHitBase *hit = m_visual ? m_visual->viewHit() : m_viewHit.get();
    return hit && textStream() ? hit->upToDateCache() : nullptr;
}

HRESULT KTxFilterHelper::SetTransactionTool(IKTextTransactionTool *tool)
{
    m_tool = tool;
    return S_OK;
}

HRESULT KTxFilterHelper::UpdateEditEnv(const RECT &rect)
{
    m_rect = rect;
    return S_OK;
}

HRESULT KTxFilterHelper::enter()
{
    if (!m_selection || !textFrame())
        return E_FAIL;
    // This has to come early: textStream() finds the text through the selection, not through the
    // frame.
    m_selection->SetTextStream(textFrame()->ensureTextStream());
    m_selection->setTextEdit(this);
    m_active = true;
    m_run = NoRun;
    // A selection that already has a type keeps it; otherwise an empty range becomes a caret and a
    // longer one selected characters.
    if (m_selection->getTextSelectionType() == TxSelNone)
        m_selection->setTextSelectionType(m_selection->range().length ? TxSelCharacters : TxSelCaret);
    return S_OK;
}

HRESULT KTxFilterHelper::leave()
{
    // Asked while m_active still holds, so a second leave doesn't touch the host again.
    if (m_host && m_active) {
        m_host->ShowCaret(false);
        if (m_selection && m_selection->isCapture())
            m_host->TxSetCapture(false);
    }
    endTyping();
    m_active = false;
    m_dragUnit = 0;
    m_highSurrogate = 0;
    if (m_selection) {
        m_selection->setTextEdit(nullptr);
        m_selection->resetState();
        // Whoever comes back and drags over the same words marks them anew instead of moving them.
        const int caret = m_selection->getInsertion();
        m_selection->setTextRange(caret, caret);
    }
    return S_OK;
}

bool KTxFilterHelper::_IsActive()
{
    return m_active;
}

KTxFilterHelper::State KTxFilterHelper::state() const
{
    const AbstractTextStream *stream = textStream();
    return stream ? State { stream->revision(), m_selection->getRef(), m_selection->getInsertion() } : State();
}

bool KTxFilterHelper::isStale() const
{
    // An editor that isn't active is never stale. For an active one, __ShowCaret settles the
    // matter by recording the present state.
    return m_active && !(state() == m_shown);
}

// ----------------------------------------------------------------------------------------------------------- selection

void KTxFilterHelper::selectRange(int ref, int insertion, int type)
{
    if (!m_selection)
        return;
    // Typing ends before the range moves, so that letters typed at the new place don't join the
    // undo step of the old one.
    endTyping();
    m_selection->setTextRange(ref, insertion);
    const bool caret = ref == insertion;
    // A range is at least TxSelCharacters, whatever type was asked for. An empty range is always a
    // caret: SelectAll in an empty text passes 0, 0 and TxSelAll and gets TxSelCaret.
    m_selection->setTextSelectionType(!caret     ? qMax<int>(type, TxSelCharacters)
            : type == TxSelCaretAtLineEnd ? TxSelCaretAtLineEnd
                                          : TxSelCaret);
    m_selection->setInverteRef(caret ? -1 : ref);
    showSelection();
}

void KTxFilterHelper::moveCaret(int pos, bool extend, bool lineEnd)
{
    // When extending, lineEnd has no effect, and the old ref stays as the fixed end while only the
    // insertion moves.
    const int type = extend ? TxSelCharacters : lineEnd ? TxSelCaretAtLineEnd : TxSelCaret;
    selectRange(extend ? m_selection->getRef() : pos, pos, type);
}

void KTxFilterHelper::showSelection()
{
    // From here on m_selection is used without a test; selectRange and OnSelectionMoved make sure
    // of it beforehand.
    if (IKOMathTextFace *math = textFrame() ? textFrame()->mathFace() : nullptr)
        math->selectionMoved(m_selection->range());
    if (m_visual)
        m_visual->markRedrawDirty(RedrawContent);
    // Comes before the notification, so a listener that asks isStale finds the present state
    // already recorded.
    __ShowCaret();
    m_selection->NotifySelectionChange();
}

HRESULT KTxFilterHelper::SelectAll()
{
    if (!textStream())
        return E_FAIL;
    selectRange(0, __GetLength(), TxSelAll);
    return S_OK;
}

HRESULT KTxFilterHelper::OnSelectionMoved()
{
    if (!m_selection)
        return E_FAIL;
    m_selection->updateTextSelectionType();
    // Drops the remembered x, so that the next move between lines starts from the new place.
    m_selection->setXPos(-1);
    showSelection();
    // Scrolling is asked for here and not in showSelection, which mouse selections use as well and
    // which must leave the view alone.
    followCaret();
    return S_OK;
}

// --------------------------------------------------------------------------------------------------------------- caret

QRectF KTxFilterHelper::caretRect() const
{
    return m_selection ? caretRectAt(m_selection->getInsertion(), m_selection->getTextSelectionType() == TxSelCaretAtLineEnd) : QRectF();
}

QRectF KTxFilterHelper::caretRectAt(int position, bool atLineEnd) const
{
    if (!m_visual)
        return QRectF();
    // First, since it may lay out the text again.
    const QTransform matrix = m_visual->renderMatrix();
    const ZavRenderCache *text = GetRenderCache();
    return text ? matrix.mapRect(text->caret(position, atLineEnd)) : QRectF();
}

/// Cells move with all that is in them.
static QRectF inPane(const drawing::AbstractTextframeVisual *visual, const QRectF &place)
{
    return visual ? visual->calcTransFromCurrent2Device().mapRect(place) : place;
}

void KTxFilterHelper::followText()
{
    // Compared in device coordinates: when a cell moves, the caret can keep its place within the
    // visual and still has to be shown anew.
    if (m_active && m_selection && m_selection->getRef() == m_selection->getInsertion() && inPane(m_visual, caretRect()) != m_caretRect)
        __ShowCaret();
}

void KTxFilterHelper::followCaret()
{
    AbstractLayerControl *control = m_active && m_visual ? m_visual->getLayerControl() : nullptr;
    IKViewportService *viewport = control ? control->getViewPortService() : nullptr;
    // One unit more each way, since a caret without width would make an empty rectangle.
    QRect seen, caret = caretRect().adjusted(0, 0, 1, 1).toAlignedRect();
    if (!viewport || FAILED(viewport->GetViewRect(&seen)) || seen.contains(caret))
        return;
    // Lines go on: a step for each letter would make people dizzy.
    const int ahead = seen.width() / 4;
    // The rectangle is widened on the side where the caret left the view. With a view from 0 to
    // 1000 and a caret at 1100, it reaches to about 1350, so the next letters need no scrolling.
    if (caret.left() < seen.left())
        caret.setLeft(caret.left() - ahead);
    else if (caret.right() > seen.right())
        caret.setRight(caret.right() + ahead);
    viewport->ScrollToRect(caret);
}

void KTxFilterHelper::__ShowCaret()
{
    // Recorded even without a host; otherwise isStale would stay true.
    m_shown = state();
    if (!m_host || !m_selection)
        return;
    const bool caret = m_active && m_selection->getRef() == m_selection->getInsertion();
    if (caret) {
        QRectF box = caretRect();
        // Kept before the box is widened below, because followText compares it with a plain
        // caretRect().
        m_caretRect = inPane(m_visual, box);
        // At least one pixel wide at any zoom; in turned text, high.
        const QTransform device = m_visual->calcTransFromCurrent2Device();
        // The size of one and a half pixels in layer units. hypot gives the scale in turned text
        // too: at 0.05 pixels a unit it is 30. The lower limit prevents a division by zero.
        const double pixel = 1.5 / qMax(1e-6, std::hypot(device.m11(), device.m12()));
        if (box.width() < pixel)
            box.setWidth(pixel);
        if (box.height() < pixel)
            box.setHeight(pixel);
        m_host->SetCaretPos(int(box.x()), int(box.y()), int(std::ceil(box.width())), int(std::ceil(box.height())));
    }
    // With a range selected this hides the caret, and its position isn't sent.
    m_host->ShowCaret(caret);
}

QPointF KTxFilterHelper::toLayout(QPointF point) const
{
    return m_visual ? m_visual->renderMatrix().inverted().map(point) : point;
}

int KTxFilterHelper::_Render_Hit(int x, int y, bool *lineEnd, int divisor)
{
    const ZavRenderCache *text = GetRenderCache();
    TxPointHit hit;
    TxLocation at;
    // On failure the result is 0 and lineEnd stays unwritten, so callers set it to false first.
    // They pass a divisor of 2 to place a caret and 1 to find the unit under the point.
    if (!text || FAILED(text->hit(toLayout(QPointF(x, y)), hit, &at, divisor)))
        return 0;
    const int position = qMin(hit.position, __GetLength());
    if (lineEnd)
        *lineEnd = text->lineAt(position) != at.line || hit.flags & TxPointHit::BehindLine;
    return position;
}

int KTxFilterHelper::GetCaretPos(int x, int y, int, int *, int *)
{
    return _Render_Hit(x, y, nullptr, 2);
}

int KTxFilterHelper::_Hit_Autonum(int x, int y)
{
    const ZavRenderCache *text = GetRenderCache();
    TxPointHit hit;
    return text && SUCCEEDED(text->hit(toLayout(QPointF(x, y)), hit)) && hit.flags & TxPointHit::OnBullet;
}

// --------------------------------------------------------------------------------------------------------------- mouse

HRESULT KTxFilterHelper::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    if (!m_selection || !textStream())
        return E_FAIL;
    switch (event) {
    case MousePress:
        return press(shift, x, y);
    case MouseDoubleClick:
        return press(shift | SecondPress, x, y);
    case MouseMove:
        // m_dragUnit is 0 after a release, so a move then only sets the cursor.
        if (shift & LeftButton && m_dragUnit)
            return drag(x, y);
        if (m_host) {
            const ZavRenderCache *text = GetRenderCache();
            bool selected = false;
            const auto rects = text && m_selection->range().length ? text->rangeRects(m_selection->range())
                                                                   : QVector<QRectF>();
            for (const QRectF &rect : rects)
                selected |= rect.contains(toLayout(QPointF(x, y)));
            m_host->SetCursor(selected   ? int(CursorArrow)
                    : m_visual->isVertical() ? int(CursorVerticalText)
                                             : int(CursorText));
        }
        return S_OK;
    case MouseDragQuery:
        // Pitch means that the press landed on selected text, which can be dragged away; any other
        // drag selects.
        return m_selection->isPitch() ? HRESULT(StartLocalDrag) : HRESULT(NoDrag);
    case MouseDragStart:
        if (m_selection->isPitch() && m_host) {
            // Cleared before the drop, or a release that follows would take it for a plain click
            // and collapse the selection.
            m_selection->setPitch(false);
            m_selection->setDrag(true);
            const HRESULT hr = m_host->DoTextOleDrop();
            // Tested again, as forgetSelection may have been called while the drop was going on.
            if (m_selection)
                m_selection->setDrag(false);
            return hr;
        }
        return S_OK;
    case MouseRelease:
        return OnMouseUp(shift, x, y, 1);
    case MouseRightPress: {
        bool lineEnd = false;
        const int pos = _Render_Hit(x, y, &lineEnd, 2);
        const TxBeanGCPRange range = m_selection->range();
        // What is selected stays: the menu is for it.
        if (range.length == 0 || pos < range.start || pos > range.end())
            moveCaret(pos, false, lineEnd);
        return S_OK;
    }
    case MouseRightRelease:
        return m_host ? m_host->TxPopMenu(0, x, y, 0) : NotHandled;
    case MouseClick:
    case MouseRightClick:
    case MouseRightDoubleClick:
    case MouseDragEnd:
        return S_OK;
    default:
        return NotHandled;
    }
}

HRESULT KTxFilterHelper::press(ZAV_ShiftState shift, int x, int y)
{
    const QPoint point(x, y);
    bool lineEnd = false;
    const int pos = _Render_Hit(x, y, &lineEnd, 2);
    m_selection->setXPos(-1);
    m_selection->setPitch(false);

    const int interval = qGuiApp ? QGuiApplication::styleHints()->mouseDoubleClickInterval() : 400;
    // A third press has to follow a double click in time and nearby: 60 across and 30 down make 90
    // and pass, 60 and 50 make 110 and don't. The timer starts only on a second press and is
    // invalidated on each one, so a fourth press counts as a first.
    const bool third = !(shift & SecondPress) && m_sinceDoubleClick.isValid() && !m_sinceDoubleClick.hasExpired(interval)
        && (point - m_pressedAt).manhattanLength() < 100;
    m_pressedAt = point;
    m_sinceDoubleClick.invalidate();
    if (shift & SecondPress)
        m_sinceDoubleClick.start();

    if (shift & ShiftKey) {
        m_dragUnit = TxSelCharacters;
        // The old ref becomes the drag's start, so dragging on after this press keeps extending
        // from the same end.
        m_dragStart = { m_selection->getRef(), 0 };
        moveCaret(pos, true);
    } else if (third || shift & SecondPress || _Hit_Autonum(x, y)) {
        // A double click takes words; a third press or one on a bullet takes paragraphs.
        m_dragUnit = shift & SecondPress ? TxSelWords : TxSelParagraphs;
        // A word is the one under the pointer, not the one behind its nearest edge.
        m_dragStart = unitAt(_Render_Hit(x, y, nullptr, 1), m_dragUnit);
        m_selection->setDbClick(shift & SecondPress);
        selectRange(m_dragStart.start, m_dragStart.end(), m_dragUnit);
    } else {
        const ZavRenderCache *text = GetRenderCache();
        const TxBeanGCPRange range = m_selection->range();
        const auto rects = text && range.length ? text->rangeRects(range) : QVector<QRectF>();
        for (const QRectF &rect : rects) {
            if (rect.contains(toLayout(point)))
                m_selection->setPitch(true);
        }
        // The selection stays untouched and nothing is captured: a drag will move the text, or
        // OnMouseUp will place the caret.
        if (m_selection->isPitch())
            return S_OK;
        m_dragUnit = TxSelCharacters;
        m_dragStart = { pos, 0 };
        moveCaret(pos, false, lineEnd);
    }
    m_selection->setCapture(true);
    if (m_host)
        m_host->TxSetCapture(true);
    return S_OK;
}

HRESULT KTxFilterHelper::drag(int x, int y)
{
    int ref = m_dragStart.start;
    int pos = _Render_Hit(x, y, nullptr, 2);
    if (m_dragUnit == TxSelCharacters) {
        // pos goes by reference, so an override can take the paragraph mark along.
        if (pos != ref)
            _SelectCarryReturn(ref, pos, textStream()->GetLength());
    } else {
        const TxBeanGCPRange unit = unitAt(_Render_Hit(x, y, nullptr, 1), m_dragUnit);
        // The first unit stays selected whichever way the drag goes. If it is 10 to 15, a pointer
        // over 3 to 7 gives ref 15 and pos 3, and one over 20 to 25 gives ref 10 and pos 25.
        const bool back = unit.start < m_dragStart.start;
        ref = back ? m_dragStart.end() : m_dragStart.start;
        pos = back ? unit.start : qMax(unit.end(), m_dragStart.end());
    }
    _UpdateTextRange(ref, pos, 0);
    // Compared after the hook has had its say, so small moves within the same unit repaint nothing
    // and notify nobody.
    if (ref != m_selection->getRef() || pos != m_selection->getInsertion())
        selectRange(ref, pos, m_dragUnit);
    return S_OK;
}

HRESULT KTxFilterHelper::OnMouseUp(ZAV_ShiftState, int x, int y, int)
{
    // Still set only if no drag has started; the caret then goes where the button was released, as
    // after a plain click.
    if (m_selection->isPitch()) {
        // The press on selected text was no drag after all.
        m_selection->setPitch(false);
        bool lineEnd = false;
        const int pos = _Render_Hit(x, y, &lineEnd, 2);
        moveCaret(pos, false, lineEnd);
    }
    m_dragUnit = 0;
    // A press on selected text took no capture, so there may be none to give back.
    if (m_selection->isCapture()) {
        m_selection->setCapture(false);
        if (m_host)
            m_host->TxSetCapture(false);
    }
    return S_OK;
}

HRESULT KTxFilterHelper::_UpdateTextRange(int &, int &, int)
{
    // The range stays as the mouse made it. An override may write through the references: drag
    // reads both back and ignores the result.
    return S_OK;
}

void KTxFilterHelper::_SelectCarryReturn(int, int &, int)
{
}

// ---------------------------------------------------------------------------------------------- painting and scrolling

// -------------------------------------------------------------------------------------------------- changes by others

HRESULT KTxFilterHelper::_DataInsert()
{
    // Typing ends even when there is no visual, so later letters don't join a step from before the
    // foreign change.
    endTyping();
    if (!m_visual)
        return E_FAIL;
    // The text is fitted first, because the caret that OnSelectionMoved shows and scrolls to
    // depends on the layout.
    m_visual->autoFit(0);
    if (m_host)
        m_host->TxInvalidateRect(nullptr, 0);
    return OnSelectionMoved();
}

// ------------------------------------------------------------------------------------------------------ format painter

