/*
 * Gives a text frame its input in one pane: it installs the hooks for editing, translates between
 * the text's layer and the pane, and takes in dropped text. The maker registered at the bottom
 * builds a control and then lets the kind of view decide whether the edit filter is installed. The
 * pointer to that filter afterwards tells whether text can be dropped here or a caret shown. A
 * drop finds its caret position first, then inserts and selects the new text within one
 * transaction step.
 */
#include "core/text/text_frame_control.h"

#include "core/drawing/shape_visual.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "core/text/registration.h"
#include "core/text/text_commands.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_format_painter.h"
#include "core/text/text_selection.h"
#include "core/text/word_gaps.h"

#include <QMimeData>

namespace drawing {

/// Stands between the pane and one text, whose layer may lie turned and scaled in the pane.
class TextViewport : public zbase::KFakeUnknown<KViewportServiceBase> {
public:
    TextViewport(AbstractLayerControl *control, IKViewportService *pane)
        : m_control(control)
        , m_pane(pane)
    {
    }
    IKViewportService *pane() const { return m_pane; }

    // The pane goes first, then the inverse of the layer's transform; LPtoDP runs the same two
    // steps backwards. When the pane fails, the loop is skipped. Fractions are cut off here, so
    // 10.7 becomes 10, while LPtoDP rounds it to 11.
    HRESULT DPtoLP(POINT *points, int count) override
    {
        const HRESULT hr = m_pane->DPtoLP(points, count);
        const QTransform toText = toPane().inverted();
        for (int i = 0; SUCCEEDED(hr) && i < count; ++i) {
            const QPointF p = toText.map(QPointF(points[i].x, points[i].y));
            points[i] = { int(p.x()), int(p.y()) };
        }
        return hr;
    }
    HRESULT LPtoDP(POINT *points, int count) override
    {
        const QTransform transform = toPane();
        for (int i = 0; i < count; ++i) {
            const QPointF p = transform.map(QPointF(points[i].x, points[i].y));
            points[i] = { qRound(p.x()), qRound(p.y()) };
        }
        return m_pane->LPtoDP(points, count);
    }
    // For a turned layer this is the box around the visible area, rounded outwards, so it can
    // cover more than the pane shows.
    HRESULT GetViewRect(QRect *out) override
    {
        const HRESULT hr = m_pane->GetViewRect(out);
        if (SUCCEEDED(hr))
            *out = toPane().inverted().mapRect(QRectF(*out)).toAlignedRect();
        return hr;
    }
    HRESULT PreparePainter(zpt::PainterExt *painter, int mode) override
    {
        const HRESULT hr = m_pane->PreparePainter(painter, mode);
        // The transform is combined with the one the painter has by now, so the pane must prepare
        // it first. Other modes keep the pane's own coordinates.
        if (SUCCEEDED(hr) && mode == 0)
            painter->setTransform(toPane(), true);
        return hr;
    }
    HRESULT Invalidate(const QRect *rect, int flags) override
    {
        // Null has no corners to map and goes to the pane as it is.
        if (!rect)
            return m_pane->Invalidate(nullptr, flags);
        // Rounding outwards keeps the edges of a turned or scaled area inside the repainted
        // rectangle.
        const QRect area = toPane().mapRect(QRectF(*rect)).toAlignedRect();
        return m_pane->Invalidate(&area, flags);
    }
    HRESULT TestPoint(int x, int y, VARIANT_BOOL *inAutoScrollZone) override
    {
        const QPointF p = toPane().map(QPointF(x, y));
        return m_pane->TestPoint(int(p.x()), int(p.y()), inAutoScrollZone);
    }
    HRESULT SetViewState(int value) override { return m_pane->SetViewState(value); }
    HRESULT GetZoom(float *percent) override { return m_pane->GetZoom(percent); }
    HRESULT SetZoom(float percent) override { return m_pane->SetZoom(percent); }
    HRESULT ScrollToRect(const QRect &rect) override { return m_pane->ScrollToRect(toPane().mapRect(QRectF(rect)).toAlignedRect()); }

private:
    // Worked out anew on each call, so a moved or turned shape needs no notice here. Without a
    // visual the text's coordinates pass for those of the pane.
    QTransform toPane() const
    {
        const AbstractVisual *visual = m_control->getVisual();
        return visual ? visual->calcTransFromCurrent2View() : QTransform();
    }

    AbstractLayerControl *m_control;
    IKViewportService *m_pane;
};

TextFrameControl::TextFrameControl(AbstractTextFrame *frame, AbstractContext *context)
    : DefaultLayerControl(frame, context)
    , m_frame(frame)
{
}

// The interaction control holds the filter, which can therefore outlive this object; its way back
// is cut here.
TextFrameControl::~TextFrameControl()
{
    // It may be in the middle of dragging words.
    if (m_editFilter)
        m_editFilter->setLayerControl(nullptr);
}

IKViewportService *TextFrameControl::getViewPortService()
{
    IKViewportService *pane = DefaultLayerControl::getViewPortService();
    if (!pane)
        return nullptr;
    // The wrapper is kept until the base class names another pane. Callers should ask again rather
    // than store the pointer, since a change of pane deletes the old wrapper.
    if (!m_viewport || m_viewport->pane() != pane)
        m_viewport = std::make_unique<TextViewport>(this, pane);
    return m_viewport.get();
}

IKTextEdit *TextFrameControl::getFilterHelper() const
{
    return m_editFilter ? m_editFilter->existingHelper() : nullptr;
}

// The selection is looked up by the descriptor of this control's context. Null comes back when
// there is none, or when it is not a text selection.
TextSelection *TextFrameControl::getTextSelection(bool create) const
{
    const int id = m_context->getSelDescriptor();
    return dynamic_cast<TextSelection *>(create ? m_frame->getSelection(id) : m_frame->getSelectionNoCreate(id));
}

// While text is being edited the target is the selection, otherwise the whole text of the frame.
// Asking does not create a selection.
TextTarget TextFrameControl::selectedTexts(bool)
{
    TextSelection *selection = getTextSelection(false);
    return selection && selection->InTxEditting() ? TextTarget(selection) : TextTarget({ wholeText(m_frame) });
}

IKTextRange *TextFrameControl::getTextRange() const
{
    return getTextSelection(true);
}

void TextFrameControl::initForView()
{
    switch (getContext()->getLayoutType()) {
    case SlideView:
    case NotesView:
    case NotesPageView:
    case MasterView:
    case HandoutMasterView:
    case NotesMasterView:
        initUilControl();
        break;
    default:
        break;
    }
}

// The filter pointer doubles as the mark that the hooks are in place, so a second call pushes
// nothing.
HRESULT TextFrameControl::initUilControl()
{
    if (m_editFilter)
        return S_OK;
    const auto painter = zbase::adoptPtr(zbase::KComObject<KTextFormatPainter>::create());
    painter->Init(this);
    getUilControl()->PushHookFilterUil(painter.get());
    const auto filter = zbase::adoptPtr(zbase::KComObject<KTextEditFilter>::create());
    filter->Init(getUilControl());
    getUilControl()->PushHookFilterUil(filter.get());
    // Kept without a reference: the local pointer gives up its own at the end of this function,
    // and the interaction control keeps the filter alive.
    m_editFilter = filter.get();
    return S_OK;
}

void TextFrameControl::registerTextCmds()
{
    if (m_textCmds)
        return;
    m_textCmds = std::make_unique<KDgTxCmds>();
    m_textCmds->RegisterTo(this);
}

AbstractVisualFactory *TextFrameControl::getVisualFactory()
{
    static TextFrameFactory factory;
    return &factory;
}

bool TextFrameControl::canDropText(const QMimeData *data)
{
    // Files have their names as text, too.
    return data->hasText() && !data->hasUrls() && m_editFilter && canEdit();
}

// Needs an existing stream, which onDropText makes beforehand. The count is in UTF-16 units, so a
// character outside the basic plane counts as 2. The local string keeps the buffer alive during
// the call.
int TextFrameControl::insertDropped(const QMimeData *mime, int position, bool)
{
    const QString text = mime->text();
    const HRESULT hr = m_frame->textstream()->InsertText(
        position, 0, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr, 0);
    return SUCCEEDED(hr) ? text.size() : -1;
}

HRESULT TextFrameControl::onDropText(const QPointF &point, const QMimeData *mime)
{
    // The stream is made last, so a drop refused for another reason does not create one. Anything
    // but S_OK from enterFilter refuses, even another success code.
    if (!mime || !mime->hasText() || !m_editFilter || m_editFilter->enterFilter() != S_OK || !m_frame->ensureTextStream())
        return E_FAIL;
    KTxFilterHelper *editor = m_editFilter->textEditFilterHelper();
    const int pos = editor->GetCaretPos(int(point.x()), int(point.y()), 0, nullptr, nullptr);
    // It would go together with what it came from.
    if (m_editFilter->isDragged(pos))
        return E_FAIL;
    // Within the program it is part of the drag.
    KTransToolGuard step(getTransactionTool(), "Paste");
    TxBeanGCPRange added { pos, insertDropped(mime, pos, m_editFilter->isDragging()) };
    if (added.length < 0)
        return E_FAIL;
    // The range is replaced by the one partWords returns, so the selection below follows the text
    // as it stands after that call.
    if (added.length && mime->property(KTextEditFilter::DraggedWords).toBool())
        added = partWords(m_frame->textstream(), added);
    // The selection stops before the last position of the stream: with a length of 10, text added
    // from 6 to 10 is selected from 6 to 9.
    getTextSelection(true)->setTextRange(added.start, qMin(added.end(), m_frame->textstream()->GetLength() - 1));
    editor->_DataInsert();
    // Set after the last change; an earlier return leaves the step not marked as done.
    step.done = 1;
    return S_OK;
}

// Unlike the drop itself, this makes no stream and does not enter the filter. An empty rectangle
// means that nothing can be dropped at the point, for instance inside the dragged words.
QRect TextFrameControl::dropPlace(const QPointF &point)
{
    KTxFilterHelper *editor = m_editFilter && m_frame->textstream() ? m_editFilter->textEditFilterHelper() : nullptr;
    const int position = editor ? editor->GetCaretPos(int(point.x()), int(point.y()), 0, nullptr, nullptr) : 0;
    return editor && !m_editFilter->isDragged(position) ? caretAt(position) : QRect();
}

QRect TextFrameControl::caretAt(int position) const
{
    const KTxFilterHelper *editor = m_editFilter ? m_editFilter->textEditFilterHelper() : nullptr;
    return editor ? m_editFilter->caretOnScreen(editor->caretRectAt(position).toAlignedRect()) : QRect();
}

void TextFrameControl::onFocusEnter()
{
    DefaultLayerControl::onFocusEnter();
}

void TextFrameControl::onFocusLeave()
{
    DefaultLayerControl::onFocusLeave();
}

HRESULT TextFrameControl::translateCursor(uint32_t code, int *cursor)
{
    // The upper 16 bits say what was hit, the lowest bit whether the text runs vertically: HitText
    // << 16 | 1 gives the vertical cursor.
    if (code >> 16 != HitText)
        return DefaultLayerControl::translateCursor(code, cursor);
    *cursor = code & 1 ? CursorVerticalText : CursorText;
    return S_OK;
}

}

// Every pane shows texts through a control; where slides are edited, it takes input.
void registerTextControl()
{
    using namespace drawing;
    ShapeTreeFactory::setControlMaker(LayerType::TextFrame, [](AbstractLayer *layer, AbstractContext *context) {
        auto *control = new TextFrameControl(static_cast<AbstractTextFrame *>(layer), context);
        // Called once the object is complete, because initUilControl is virtual and a call from
        // the constructor would not reach an override in a derived class.
        control->initForView();
        return static_cast<AbstractLayerControl *>(control);
    });
}
