/*
 * Holds the caret or selected text of a frame that is edited, on top of the two ends that the
 * inherited range keeps. setTextRange bounds and stores the ends, and a selection type beside them
 * tells what they mean. A typing format lives only as long as the caret stays: SetTextFont keeps
 * it when no character changed, GetTextFont answers it at a caret, and insertText uses it up.
 * initLayer has to come before edits, since it takes the stream from the frame. Snapshots hold
 * ends and type, and put them back in the same frame.
 */
#include "core/text/text_selection.h"

#include "core/layer/layer.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"

namespace drawing {

namespace {
/// A caret or range, to be put back after undo.
class SelectionSnapshot final : public IMVCSelectionData {
public:
    SelectionSnapshot(AbstractTextFrame *frame, int ref, int insertion, int type)
        : m_frame(static_cast<AbstractModel *>(frame))
        , m_ref(ref)
        , m_insertion(insertion)
        , m_type(type)
    {
    }
    void restoreSelection(int selectionId) override
    {
        auto *frame = static_cast<AbstractTextFrame *>(m_frame.get());
        // The snapshot keeps a reference to the frame, which can by now be free; then there is no
        // selection to put back.
        if (m_frame->isFree())
            return;
        auto *selection = static_cast<TextSelection *>(frame->getSelection(selectionId));
        selection->activate();
        selection->setTextRange(m_ref, m_insertion);
        // The type comes last: setTextRange turns TxSelCaretAtLineEnd into TxSelCaret when the
        // ends move.
        selection->setTextSelectionType(m_type);
    }
    IMVCSelectionData *clone() const override { return new SelectionSnapshot(*this); }

private:
    ObjectRef<AbstractModel> m_frame;
    int m_ref, m_insertion, m_type;
};
}

TextSelection::TextSelection(int id)
    : m_id(id)
{
}

TextSelection::~TextSelection()
{
    // The helper points back to this selection, so it has to let go before the selection is gone.
    if (m_edit)
        m_edit->forgetSelection();
}

void TextSelection::activate()
{
    if (AbstractSelection *above = selectionAbove())
        above->selectSubLayer(m_layer, ReplaceSelection, true);
}

AbstractTextFrame *TextSelection::frame() const
{
    return static_cast<AbstractTextFrame *>(m_layer);
}

HRESULT TextSelection::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    if (id == iidOf<IKTextSelectionChangeNotifyCenter>())
        *out = static_cast<IKTextSelectionChangeNotifyCenter *>(this);
    else if (id == iidOf<IKTextEdit>() || id == iidOf<IKTextEditEx>())
        return m_edit ? m_edit->QueryInterface(id, out) : E_NOINTERFACE;
    else
        return KTextRangeBase::QueryInterface(id, out);
    return S_OK;
}

void TextSelection::initLayer(AbstractLayer *layer)
{
    m_layer = layer;
    if (layer)
        SetTextStream(frame()->ensureTextStream());
}

IMVCSelectionData *TextSelection::createSeletionDataCopy()
{
    return m_layer ? new SelectionSnapshot(frame(), m_anchor, m_active, m_type) : nullptr;
}

void TextSelection::clearSelectionContent()
{
    // Commands and drops select something else while people write here.
    AbstractTextframeVisual *visual = m_edit ? m_edit->textframeVisual() : nullptr;
    auto *control = visual ? dynamic_cast<TextFrameControl *>(visual->getLayerControl()) : nullptr;
    if (control && control->getTextEditFilter())
        control->getTextEditFilter()->leaveFilter(0, nullptr, nullptr);
    setTextSelectionType(TxSelNone);
    releaseTempFont();
}

HRESULT TextSelection::setTextRange(int ref, int insertion)
{
    const int length = m_stream ? m_stream->GetLength() : 0;
    // With "abc" and its mark the length is 4: a caret gets at most 3, an end of a range may be 4.
    const int last = ref == insertion ? qMax(0, length - 1) : length; // a caret stands before the final mark
    ref = qBound(0, ref, last);
    insertion = qBound(0, insertion, last);
    // Setting the same ends again keeps the typing format.
    if (ref != m_anchor || insertion != m_active) {
        releaseTempFont();
        // Elsewhere it may be the beginning of the next line.
        m_type = m_type == TxSelCaretAtLineEnd ? TxSelCaret : m_type;
    }
    setEnds(ref, insertion);
    return S_OK;
}

HRESULT TextSelection::insertText(const WCHAR *text, int n, IKTextFont *font, int)
{
    // A font that the caller gives goes before the typing format.
    zbase::tv_stdptr<IKTextFont> format(font ? font : m_tempFont.get());
    const HRESULT hr = InsertText(text, n, format.get());
    if (SUCCEEDED(hr))
        releaseTempFont();
    return hr;
}

void TextSelection::setTextSelectionType(int type)
{
    m_type = TxSelectionType(type);
}

void TextSelection::updateTextSelectionType()
{
    if (!range().length)
        m_type = TxSelCaret;
    else if (m_type != TxSelAll || range().end() < m_stream->GetLength() - 1)
        m_type = TxSelCharacters;
}

void TextSelection::setTempFont(IKTextFont *font)
{
    // Null, or a font of another class, leaves no typing format.
    m_tempFont = dynamic_cast<KTextFontBase *>(font);
}

void TextSelection::releaseTempFont()
{
    m_tempFont.reset();
}

HRESULT TextSelection::GetTextFont(IKTextFont **out, int flag)
{
    if (!out)
        return E_INVALIDARG;
    if (m_tempFont && m_anchor == m_active) {
        // Callers get a copy, so their changes don't reach the typing format.
        KTextFontBase *copy = nullptr;
        const HRESULT hr = m_tempFont->Clone(&copy);
        *out = copy;
        return hr;
    }
    return KTextRangeBase::GetTextFont(out, flag);
}

HRESULT TextSelection::SetTextFont(IKTextFont *font, int a, int b, int c)
{
    const HRESULT hr = KTextRangeBase::SetTextFont(font, a, b, c);
    // S_FALSE counts as success for SUCCEEDED, so it has to be asked for first.
    if (hr == S_FALSE && m_anchor == m_active)
        setTempFont(font);
    else if (SUCCEEDED(hr))
        releaseTempFont();
    return hr;
}

bool TextSelection::InTxEditting()
{
    return m_edit != nullptr;
}

void TextSelection::NotifySelectionChange()
{
    if (m_layer)
        m_layer->onSelectionChange(this, SelectionJoined, m_layer->getModel());
}

HRESULT TextSelection::resetState()
{
    // The ends and the typing format stay as they are.
    setTextSelectionType(TxSelNone);
    m_drag = m_pitch = m_dbClick = m_capture = false;
    m_xPos = m_inverteRef = -1;
    return S_OK;
}

}
