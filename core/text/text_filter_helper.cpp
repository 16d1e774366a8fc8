#include "core/text/math_face.h"
#include "core/text/text_filter_helper.h"

#include "core/layer/context.h"
#include "core/paint/painter_ext.h"
#include "core/store/transaction.h"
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
    leave();
    if (m_visual)
        m_visual->setEditor(nullptr);
    m_visual = nullptr;
    if (m_formatPainter)
        m_formatPainter->Release();
    m_formatPainter = nullptr;
}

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

void KTxFilterHelper::forgetSelection()
{
    m_selection = nullptr;
    m_active = false;
}

void KTxFilterHelper::forgetVisual()
{
    m_visual = nullptr;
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
    KTextViewHitBase *hit = m_visual ? m_visual->viewHit() : m_viewHit.get();
    return hit && textStream() ? hit->upToDateCache() : nullptr;
}

HRESULT KTxFilterHelper::SetTransactionTool(IKTextTransactionTool *tool)
{
    m_tool = tool;
    return S_OK;
}

HRESULT KTxFilterHelper::UpdateEditEnv(const RECT &rect, const TxEditEnv &env, int)
{
    m_rect = rect;
    m_env = env;
    return S_OK;
}

HRESULT KTxFilterHelper::enter()
{
    if (!m_selection || !textFrame())
        return E_FAIL;
    m_selection->SetTextStream(textFrame()->ensureTextStream());
    m_selection->setTextEdit(this);
    m_active = true;
    m_run = NoRun;
    if (m_selection->getTextSelectionType() == TxSelNone)
        m_selection->setTextSelectionType(m_selection->range().length ? TxSelCharacters : TxSelCaret);
    return S_OK;
}

HRESULT KTxFilterHelper::leave()
{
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
    }
    return S_OK;
}

HRESULT KTxFilterHelper::OnEditEnd(int)
{
    return leave();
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
    return m_active && !(state() == m_shown);
}

// ----------------------------------------------------------------------------------------------------------- selection

HRESULT KTxFilterHelper::SetSelectionType(int type)
{
    endTyping();
    if (m_selection)
        m_selection->setTextSelectionType(type);
    if (m_host)
        m_host->ShowCaret(type == TxSelCaret || type == TxSelCaretAtLineEnd);
    return S_OK;
}

int KTxFilterHelper::GetSelectionType()
{
    return m_selection ? m_selection->getTextSelectionType() : TxSelNone;
}

void KTxFilterHelper::selectRange(int ref, int insertion, int type)
{
    if (!m_selection)
        return;
    endTyping();
    m_selection->setTextRange(ref, insertion);
    const bool caret = ref == insertion;
    m_selection->setTextSelectionType(!caret     ? qMax<int>(type, TxSelCharacters)
            : type == TxSelCaretAtLineEnd ? TxSelCaretAtLineEnd
                                          : TxSelCaret);
    m_selection->setInverteRef(caret ? -1 : ref);
    showSelection();
}

void KTxFilterHelper::moveCaret(int pos, bool extend, bool lineEnd)
{
    const int type = extend ? TxSelCharacters : lineEnd ? TxSelCaretAtLineEnd : TxSelCaret;
    selectRange(extend ? m_selection->getRef() : pos, pos, type);
}

void KTxFilterHelper::showSelection()
{
    if (IKOMathTextFace *math = textFrame() ? textFrame()->mathFace() : nullptr)
        math->selectionMoved(m_selection->range());
    int delta = 0;
    if (m_host && scrolls() && _IsScroll(m_selection->getInsertion(), 0, 0, &delta))
        m_host->TxNotify(IKTextHost::ScrollBy, &delta);
    if (m_visual)
        m_visual->markRedrawDirty(RedrawContent);
    __ShowCaret(0);
    if (m_host)
        m_host->TxNotify(IKTextHost::SelectionChanged, textStream());
    m_selection->NotifySelectionChange();
}

HRESULT KTxFilterHelper::SelectAll(bool withMark)
{
    if (!textStream())
        return E_FAIL;
    selectRange(0, __GetLength() + (withMark && !_OmitLastPara() ? 1 : 0), TxSelCharacters);
    return S_OK;
}

HRESULT KTxFilterHelper::InitSelectRange()
{
    return SelectAll(false);
}

HRESULT KTxFilterHelper::OnSelectionMoved()
{
    if (!m_selection)
        return E_FAIL;
    const bool caret = m_selection->getRef() == m_selection->getInsertion();
    m_selection->setTextSelectionType(caret ? TxSelCaret : TxSelCharacters);
    m_selection->setXPos(-1);
    showSelection();
    return S_OK;
}

HRESULT KTxFilterHelper::LocateSelectedText()
{
    int delta = 0;
    if (m_host && m_selection && _IsScroll(m_selection->getInsertion(), 0, 0, &delta))
        m_host->TxNotify(IKTextHost::ScrollBy, &delta);
    return S_OK;
}

HRESULT KTxFilterHelper::SaveSelectionData()
{
    m_saved = state();
    return S_OK;
}

HRESULT KTxFilterHelper::RestoreSelectionData()
{
    if (!m_selection)
        return E_FAIL;
    selectRange(m_saved.ref, m_saved.insertion, TxSelCharacters);
    return S_OK;
}

// --------------------------------------------------------------------------------------------------------------- caret

QRectF KTxFilterHelper::caretRect() const
{
    if (!m_selection || !m_visual)
        return QRectF();
    // First, since it may lay out the text again.
    const QTransform matrix = m_visual->renderMatrix();
    const ZavRenderCache *text = GetRenderCache();
    const bool lineEnd = m_selection->getTextSelectionType() == TxSelCaretAtLineEnd;
    return text ? matrix.mapRect(text->caret(m_selection->getInsertion(), lineEnd)) : QRectF();
}

void KTxFilterHelper::__ShowCaret(int)
{
    m_shown = state();
    if (!m_host || !m_selection)
        return;
    const bool caret = m_active && m_selection->getRef() == m_selection->getInsertion();
    if (caret) {
        QRectF box = caretRect();
        // At least one pixel wide at any zoom; in turned text, high.
        const QTransform device = m_visual->calcTransFromCurrent2Device();
        const double pixel = 1.5 / qMax(1e-6, std::hypot(device.m11(), device.m12()));
        if (box.width() < pixel)
            box.setWidth(pixel);
        if (box.height() < pixel)
            box.setHeight(pixel);
        m_host->SetCaretPos(int(box.x()), int(box.y()), int(std::ceil(box.width())), int(std::ceil(box.height())));
    }
    m_host->ShowCaret(caret);
}

HRESULT KTxFilterHelper::__UpdateCaretPos(const RECT *, int scroll, int)
{
    if (scroll)
        LocateSelectedText();
    __ShowCaret(0);
    return S_OK;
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
    if (!text || FAILED(text->hit(toLayout(QPointF(x, y)), hit, &at, divisor)))
        return 0;
    const int position = qMin(hit.position, __GetLength());
    if (lineEnd)
        *lineEnd = text->lineAt(position) != at.line;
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
        return m_selection->isPitch() ? HRESULT(StartLocalDrag) : HRESULT(NoDrag);
    case MouseDragStart:
        if (m_selection->isPitch() && m_host) {
            m_selection->setPitch(false);
            m_selection->setDrag(true);
            m_host->BeginOleDrop();
            const HRESULT hr = m_host->DoTextOleDrop(nullptr);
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
    const bool third = !(shift & SecondPress) && m_sinceDoubleClick.isValid() && !m_sinceDoubleClick.hasExpired(interval)
        && (point - m_pressedAt).manhattanLength() < 100;
    m_pressedAt = point;
    m_sinceDoubleClick.invalidate();
    if (shift & SecondPress)
        m_sinceDoubleClick.start();

    if (shift & ShiftKey) {
        m_dragUnit = TxSelCharacters;
        m_dragStart = { m_selection->getRef(), 0 };
        moveCaret(pos, true);
    } else if (third || shift & SecondPress || _Hit_Autonum(x, y)) {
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
        if (pos != ref)
            _SelectCarryReturn(ref, pos, textStream()->GetLength());
    } else {
        const TxBeanGCPRange unit = unitAt(_Render_Hit(x, y, nullptr, 1), m_dragUnit);
        const bool back = unit.start < m_dragStart.start;
        ref = back ? m_dragStart.end() : m_dragStart.start;
        pos = back ? unit.start : qMax(unit.end(), m_dragStart.end());
    }
    _UpdateTextRange(ref, pos, 0);
    if (ref != m_selection->getRef() || pos != m_selection->getInsertion())
        selectRange(ref, pos, m_dragUnit);
    return S_OK;
}

HRESULT KTxFilterHelper::OnMouseUp(ZAV_ShiftState, int x, int y, int)
{
    if (m_selection->isPitch()) {
        // The press on selected text was no drag after all.
        m_selection->setPitch(false);
        bool lineEnd = false;
        const int pos = _Render_Hit(x, y, &lineEnd, 2);
        moveCaret(pos, false, lineEnd);
    }
    m_dragUnit = 0;
    if (m_selection->isCapture()) {
        m_selection->setCapture(false);
        if (m_host)
            m_host->TxSetCapture(false);
    }
    return S_OK;
}

HRESULT KTxFilterHelper::_UpdateTextRange(int &, int &, int)
{
    return S_OK;
}

void KTxFilterHelper::_SelectCarryReturn(int, int &, int)
{
}

// ---------------------------------------------------------------------------------------------- painting and scrolling

HRESULT KTxFilterHelper::OnPaint(zpt::PainterExt *painter, void *)
{
    return _OnPaint(1, painter);
}

HRESULT KTxFilterHelper::_OnPaint(int drawSelection, zpt::PainterExt *painter)
{
    if (!m_visual || !GetRenderCache())
        return E_FAIL;
    DrawContent content;
    _GetDrawContent(content);
    zpt::GraphicsStorer saved(painter->painter());
    painter->setTransform(m_visual->renderMatrix(), true);
    if (drawSelection && GetSelectionType() >= TxSelCharacters)
        m_visual->viewHit()->DrawInverteRange(painter, &content, m_selection->range());
    return m_visual->viewHit()->Draw(painter, &content, nullptr, 0);
}

HRESULT KTxFilterHelper::_GetDrawContent(DrawContent &content)
{
    if (!m_visual)
        return E_FAIL;
    m_visual->prepareDrawContent(content, DrawContent::Normal);
    return S_OK;
}

HRESULT KTxFilterHelper::_GetOffset()
{
    if (m_visual)
        m_offset = { int(m_visual->getTextRenderOffset().x()), int(m_visual->getTextRenderOffset().y()) };
    return S_OK;
}

HRESULT KTxFilterHelper::_DoRender(int, int)
{
    return GetRenderCache() ? S_OK : E_FAIL;
}

HRESULT KTxFilterHelper::SetViewOffset(int x, int y)
{
    if (!m_visual)
        return E_FAIL;
    m_visual->setOffset(QPointF(x, y));
    _GetOffset();
    m_visual->markRedrawDirty(RedrawContent);
    return S_OK;
}

int KTxFilterHelper::GetLineCount()
{
    const ZavRenderCache *text = GetRenderCache();
    return text ? int(text->lines().size()) : 0;
}

HRESULT KTxFilterHelper::GetBoundRect(RECT *out)
{
    return out && m_visual ? m_visual->getBoundRect(nullptr, false, *out, 0) : E_INVALIDARG;
}

int KTxFilterHelper::_IsScroll(int pos, int, int, int *delta)
{
    if (!m_visual)
        return 0;
    // First, since it may lay out the text again.
    const QTransform matrix = m_visual->renderMatrix();
    const ZavRenderCache *text = GetRenderCache();
    if (!text)
        return 0;
    const QRectF caret = matrix.mapRect(text->caret(pos));
    int by = 0;
    if (caret.top() < m_rect.top)
        by = int(caret.top()) - m_rect.top;
    else if (caret.bottom() > m_rect.bottom)
        by = int(caret.bottom()) - m_rect.bottom + 1;
    if (delta)
        *delta = by;
    return by != 0;
}

HRESULT KTxFilterHelper::OnTxScroll(int code, int pos, int *delta, int *offset)
{
    const ZavRenderCache *text = GetRenderCache();
    if (!text || !m_visual)
        return E_FAIL;
    const int before = int(-m_visual->getTextRenderOffset().y());
    const int most = qMax(0, int(text->height()) - m_rect.height());
    const int line = text->lines().empty() ? 0 : int(text->lineBox(0).height);
    const int after = code == TxScrollLineDown ? before + line
        : code == TxScrollLineUp               ? before - line
        : code == TxScrollPageDown             ? before + m_rect.height()
        : code == TxScrollPageUp               ? before - m_rect.height()
                                               : pos;
    const int now = qBound(0, after, most);
    m_visual->setTextRenderOffsetY(-now);
    _GetOffset();
    if (delta)
        *delta = now - before;
    if (offset)
        *offset = now;
    return S_OK;
}

HRESULT KTxFilterHelper::OnFormatsChange(int, unsigned, unsigned)
{
    if (!m_visual)
        return E_FAIL;
    m_visual->autoFit(0);
    __ShowCaret(0);
    return S_OK;
}

HRESULT KTxFilterHelper::OnIMEInputChange()
{
    __ShowCaret(0);
    return S_OK;
}

// -------------------------------------------------------------------------------------------------- changes by others

HRESULT KTxFilterHelper::_GetInvalidRect(RECT *out)
{
    return GetBoundRect(out);
}

HRESULT KTxFilterHelper::_DataInsert(const RECT *rect, int, int)
{
    endTyping();
    if (!m_visual)
        return E_FAIL;
    m_visual->autoFit(0);
    if (m_host) {
        m_host->TxInvalidateRect(rect, 0);
        m_host->TxNotify(IKTextHost::AllChanged, textStream());
    }
    return OnSelectionMoved();
}

HRESULT KTxFilterHelper::_DataDelete(const RECT *rect)
{
    return _DataInsert(rect, 1, 0);
}

// ------------------------------------------------------------------------------------------------------ format painter

HRESULT KTxFilterHelper::CreateTextFormatPainter(KTextFormatPainter **out)
{
    *out = zbase::KComObject<KTextFormatPainter>::create();
    return S_OK;
}

HRESULT KTxFilterHelper::_FormatCopy()
{
    if (!m_formatPainter)
        CreateTextFormatPainter(&m_formatPainter);
    return m_formatPainter->pickUp(m_selection);
}

HRESULT KTxFilterHelper::_FormatPaste()
{
    return m_formatPainter ? m_formatPainter->apply(m_selection, m_tool) : S_FALSE;
}
