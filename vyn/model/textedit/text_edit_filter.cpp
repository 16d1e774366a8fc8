/*
 * Adapts the shared text editing filter to slides: it holds back some commands, lets a replaceable
 * hook write what is copied, and tells a listener of the document when editing starts, changes and
 * ends. What it doesn't decide itself goes on to KTextEditFilter. The listener is looked up anew
 * at each event, so nothing about it is kept, and a document without one is a normal case.
 */
#include "vyn/model/textedit/text_edit_filter.h"

#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/layer/context.h"
#include "core/layer/document.h"
#include "core/layer/input.h"
#include "core/layer/layer_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "core/text/math_face.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/model/text/table_cell_text.h"
#include "vyn/model/textedit/text_frame_control.h"
#include "vyn/model/textedit/typing_rules.h"

#include <QMimeData>

zbase::tv_stdptr<ITextEditEvents> VynTextEditFilter::listener() const
{
    IKDocument *document = m_layerControl ? m_layerControl->getDocument() : nullptr;
    return document ? document->service<ITextEditEvents>() : nullptr;
}

HRESULT VynTextEditFilter::OnCommand(const GUID *group, ULONG id, ULONG option, void *data)
{
    if (id == CmdSelectAll && dynamic_cast<VynObjTableTextFrame *>(control()->textFrame()))
        return NotHandled; // all cells
    // Text is on its way out of this frame or into it.
    IKDocument *document = m_layerControl->getDocument();
    const auto application = document ? document->service<IKApplication>() : nullptr;
    const auto program = zbase::queryInterface<IKVynApplication>(application.get());
    // During a drag or drop S_OK uses the command up, so the base filter can't change the text
    // between taking it out and putting it in.
    return m_inDrag || (program && program->isInDropProcess()) ? S_OK : KTextEditFilter::OnCommand(group, id, option, data);
}

std::unique_ptr<QMimeData> VynTextEditFilter::copyOf(const TxBeanGCPRange &range) const
{
    // The hook and the stream may each be null; in that case, and when the hook itself answers
    // null, the base class makes the data.
    const auto copy = VynTextFrameControl::parts().copyTexts;
    AbstractTextStream *text = control()->textFrame()->textstream();
    auto data = copy && text ? copy(text->partsOf(range)) : nullptr;
    return data ? std::move(data) : KTextEditFilter::copyOf(range);
}

bool VynTextEditFilter::removeDragged(IKTextRange *range)
{
    // Where there is no helper, or one of another class, the cast gives null and the base class
    // removes the text.
    auto *editor = dynamic_cast<KVynTxFilterHelper *>(existingHelper());
    return editor ? editor->removeDragged(range) : KTextEditFilter::removeDragged(range);
}

void VynTextEditFilter::onEnterTextEdit()
{
    if (const auto events = listener())
        events->onTextEditEntered();
    KTextEditFilter::onEnterTextEdit();
}

void VynTextEditFilter::onLeaveTextEdit()
{
    if (const auto events = listener())
        events->onTextEditLeft();
    KTextEditFilter::onLeaveTextEdit();
}

void VynTextEditFilter::onTextEditNotyfy()
{
    if (const auto events = listener())
        events->onTextEdited();
}

QString VynTextEditFilter::contextMenu() const
{
    const IKOMathTextFace *math = control()->textFrame()->mathFace();
    if (math && math->IsEditingMath())
        return QStringLiteral("Equation Popup Menu");
    const bool inShape = dynamic_cast<drawing::AbstractShape *>(control()->textFrame()->getParent());
    const drawing::AbstractTextframeVisual *visual = const_cast<VynTextEditFilter *>(this)->textframeVisual();
    // The order of the tests decides: an equation being edited has its own menu even in the notes
    // pane, and only text outside shapes and notes counts as a table cell.
    if (visual && visual->getContext()->getLayoutType() == NotesView)
        return QStringLiteral("Notes Pane Popup Menu");
    return inShape ? KTextEditFilter::contextMenu() : QStringLiteral("Table Cell Popup Menu");
}

HRESULT VynTextEditFilter::leaveFilter(int selectShape, int *out1, int *out2)
{
    const HRESULT hr = KTextEditFilter::leaveFilter(selectShape, out1, out2);
    auto *frame = dynamic_cast<VynTextFrame *>(control()->textFrame());
    // Marked only after the base class has left with exactly S_OK; with S_FALSE or a failure the
    // frame stays as it was.
    if (hr == S_OK && frame && !frame->hasText() && frame->textBoxType() == drawing::TextBoxType::None)
        frame->setTextDeleted(true);
    return hr;
}
