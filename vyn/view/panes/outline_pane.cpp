/*
 * Shows the texts of all slides as one text and keeps its caret and the shown slide together. On
 * an update the stream first learns where the caret is; then, if another slide is shown or the
 * pane lacks the focus, the caret goes to that slide's text. The visual belongs to the document
 * control, and the stream is reached through it. While the pane is hidden, updates pass it by, and
 * SetShown catches up with the shown slide.
 */
#include "vyn/view/panes/outline_pane.h"

#include "core/app/style/style.h"
#include "core/layer/context.h"
#include "core/text/text_selection.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/view/controls/outline_document_control.h"
#include "vyn/view/painting/coord_service.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/panes/drawing_tool.h"

// Adds up the columns from left to right, each from the ones before, so the order of the
// assignments matters. Only the signs grow with the zoom; numbers and gaps keep their size on the
// screen.
OutlineMargin OutlineMargin::of(IPresentation *presentation, double zoom)
{
    const auto size = [](const char *key) { return KQIVStyle::dpiScaled(getThemeStyleInt("KVynOutlineSelection", key)); };
    int count = 0, first = 1;
    presentation->slides()->getCount(&count);
    presentation->pageSetup()->getFirstSlideNumber(&first);
    // Room for the highest number, but for three digits at least, so the text does not shift in
    // smaller documents. 995 slides counted from 10 end at 1004 and need four.
    const int digits = qMax(3, QString::number(count + first - 1).size());
    OutlineMargin margin;
    margin.numbers = size("marginLeft");
    margin.numberWidth = size("singleNumWidth") * digits;
    margin.numberHeight = size("singleNumHeight");
    margin.signs = margin.numbers + margin.numberWidth + size("numIconGap");
    margin.signWidth = size("iconWidth") * zoom;
    margin.signHeight = size("iconHeight") * zoom;
    margin.text = margin.signs + margin.signWidth + size("iconTextGap");
    margin.right = size("marginRight");
    return margin;
}

std::unique_ptr<KDrawingTool> KRealOutlinePane::CreateDrawingTool()
{
    return std::make_unique<KSlideDrawingTool>(m_presentation);
}

VynOutlineVisual *KRealOutlinePane::outline() const
{
    return m_documentControl ? static_cast<VynOutlineDocumentControl *>(m_documentControl)->textVisual() : nullptr;
}

drawing::AbstractTextframeVisual *KRealOutlinePane::text() const
{
    return outline();
}

// An answer other than null means that outline() is there too; moveCaret and followShownSlide rely
// on callers having checked this.
KVynOutlineTextStream *KRealOutlinePane::stream() const
{
    return outline() ? outline()->outlineFrame()->outline() : nullptr;
}

void KRealOutlinePane::SetShown(bool shown)
{
    m_isShown = shown;
    // The slide may have changed while the pane was hidden.
    if (shown && stream())
        followShownSlide();
}

HRESULT KRealOutlinePane::Layout(bool, KCoordService *coord, const QRectF &client)
{
    if (!outline())
        return S_OK;
    const OutlineMargin margin = OutlineMargin::of(m_presentation, coord->scaleX);
    const QRectF room = client.adjusted(margin.text, 0, -margin.right, 0);
    // Margins are pixels and the visual wants twips. At least 20 pixels remain for the text, so
    // that a very narrow pane gives no empty or negative width.
    outline()->setGeometry({ coord->twipsOfPixels(margin.text), 0, coord->twipsOfPixels(qMax(20.0, room.width())),
        coord->twipsOfPixels(client.height()) });
    return S_OK;
}

void KRealOutlinePane::moveCaret(int position)
{
    // There is none before somebody clicks there.
    auto *selection = static_cast<drawing::TextSelection *>(outline()->outlineFrame()->getSelection(outline()->getContext()->getSelDescriptor()));
    // Both ends at one place make a caret without selected text.
    selection->setTextRange(position, position);
    selection->setTextSelectionType(TxSelCaret);
    showCaret();
}

void KRealOutlinePane::followShownSlide()
{
    const int shown = m_slides->view() ? m_slides->shownIndex() : -1;
    const drawing::TextSelection *selection = outline()->getRenderTextSelection();
    int start = 0, end = 0;
    if (shown < 0 || !stream()->slideTextRange(shown, &start, &end))
        return;
    // Text that is selected across several slides belongs to all of them.
    const int caret = selection ? selection->getInsertion() : -1, other = selection ? selection->getRef() : -1;
    // The end belongs to the next slide. For a slide from 10 to 20, a caret at 20 is outside; a
    // selection from 5 to 12 touches it, one from 5 to 10 does not. Without a selection both are
    // -1, which lies in no slide.
    const bool isThere = caret == other ? caret >= start && caret < end : qMin(caret, other) < end && qMax(caret, other) > start;
    if (!isThere)
        moveCaret(start);
}

HRESULT KRealOutlinePane::OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change)
{
    if (!m_isShown || !stream())
        return S_OK;
    if (kind == DocumentChanged) {
        // Only this makes the text hear of its slides.
        stream()->sync();
        const int behind = stream()->takeChange();
        // Only the pane in which people type moves its caret behind the change; a negative value
        // means there is nothing to follow.
        if (m_focused && behind >= 0)
            moveCaret(behind);
    }
    // Before the shown slide is read below, because the moved caret may change it.
    const drawing::TextSelection *selection = outline()->getRenderTextSelection();
    if (selection)
        stream()->caretMoved(selection->getInsertion());
    // The caret brings its slide along. Whoever else shows another one brings the caret.
    const ISlideBase *shown = m_slides->view() ? m_slides->shownSlide() : nullptr;
    // The exchange stands first so that it runs even without the focus. With the focus and the
    // same slide, the caret stays where people put it.
    if (kind == SelectionChanged && (std::exchange(m_shownSlide, shown) != shown || !m_focused))
        followShownSlide();
    return KTextPane::OnPaneUpdate(kind, flags, change);
}

HRESULT KRealOutlinePane::UpdateScrollBars(const QSize &client, KCoordService *coord, int message, int request, int position)
{
    if (!m_isShown)
        return S_OK;
    const HRESULT result = KTextPane::UpdateScrollBars(client, coord, message, request, position);
    // Until people see it, it goes through several sizes.
    if (!m_isPainted)
        showCaret();
    return result;
}

HRESULT KRealOutlinePane::Paint(zpt::PainterExt *painter, const QSize &client)
{
    // Never set back, so from the first painting on, updates leave the place to which people
    // scrolled.
    m_isPainted = true;
    return KTextPane::Paint(painter, client);
}
