/*
 * Reads indents, tab stops and line position of the edited text for a ruler, and writes changes
 * back. editedTexts() finds the target afresh for reading and for writing, so both work on what is
 * edited or selected at that moment. Values come from the first paragraph, and flags say whether
 * others differ. A change goes to the paragraphs of the target as one step, which is committed
 * only on success.
 */
#include "vyn/ui/views/ruler/ruler_text.h"

#include "core/layer/application.h"
#include "core/layer/format_guard.h"
#include "core/layer/view.h"
#include "core/runtime/texts.h"
#include "core/store/block.h"
#include "core/text/text_format.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"
#include "core/text/text_target.h"
#include "vyn/tables/interaction/table_control.h"

#include <algorithm>

using drawing::TextFrameControl;

/// The edited one, or those of all selected cells.
static TextTarget editedTexts(IKView *view)
{
    const TextFrameControl *found = nullptr;
    for (AbstractLayerControl *control = view ? view->GetDocumentControl() : nullptr; control;
         control = control->getActiveSubLayerCtrl()) {
        // The loop runs to the end of the chain of active layers, so the innermost text frame
        // wins.
        if (const auto *text = dynamic_cast<TextFrameControl *>(control))
            found = text;
    }
    // A frame that is found but lacks a helper or a range gives an empty target; the table is not
    // asked then.
    if (found)
        return found->getFilterHelper() && found->getTextRange() ? TextTarget(found->getTextRange()) : TextTarget();
    objtable::VynObjTableControl *table = view ? objtable::activeTable(view->GetDocumentControl()) : nullptr;
    return table && !table->selectedCells().isEmpty() ? table->selectedTexts(false) : TextTarget();
}

/// The first few hundred paragraphs speak for all: this is asked at every step of the caret.
static void compareIndents(const TextTarget &texts, RulerText *text)
{
    int left = 500;
    texts.readParas([&](KTextParaBase *para, const TextPiece &) {
        const int own = TxIndent::amount(para->GetCoreLeftIndent());
        text->leftDiffers |= own != text->left;
        // Compares distances from the left indent, not positions: 1440 and 1440 against 720 and
        // 720 differ on the left but not in the first line. Reading ends after 500 paragraphs or
        // once both flags are set.
        text->firstLineDiffers |= para->GetCoreFirstLineIndent() - own != text->firstLine - text->left;
        return --left && !(text->leftDiffers && text->firstLineDiffers) ? S_OK : S_FALSE;
    });
}

bool RulerText::operator==(const RulerText &o) const
{
    return start == o.start && end == o.end && pixelsOfTwip == o.pixelsOfTwip && left == o.left
        && firstLine == o.firstLine && leftDiffers == o.leftDiffers && firstLineDiffers == o.firstLineDiffers && defaultTab == o.defaultTab && tabs == o.tabs;
}

std::optional<RulerText> RulerText::edited(IKView *view, bool horizontal)
{
    const TextTarget texts = editedTexts(view);
    if (!texts.isAlive())
        return std::nullopt;
    drawing::AbstractTextframeVisual *visual = texts.frame()->textVisual();
    AbstractLayerControl *control = texts.frame()->getLayerControl(view->GetDocumentControl()->getContext());
    IKViewportService *viewport = control ? control->getViewPortService() : nullptr;
    zbase::tv_stdptr<KTextParaBase> para;
    texts.readParas([&para](KTextParaBase *first, const TextPiece &) { return para = first, S_FALSE; });
    if (!visual || !viewport || !para)
        return std::nullopt;
    const QRectF page = visual->getStreamPage();
    const QTransform lines = visual->areaMatrix();
    const QPoint ends[] = { lines.map(QPointF(0, 0)).toPoint(), lines.map(QPointF(page.width(), 0)).toPoint() };
    POINT points[] = { { ends[0].x(), ends[0].y() }, { ends[1].x(), ends[1].y() } };
    if (page.width() <= 0 || FAILED(viewport->LPtoDP(points, 2)))
        return std::nullopt;
    const int across = points[1].x - points[0].x, down = points[1].y - points[0].y;
    const int along = horizontal ? across : down;
    // A text belongs to one ruler, by the direction in which its lines mostly run. Lines turned by
    // a quarter, 0 across and 300 down, go to the left ruler; at exactly 45 degrees the upper one
    // has them.
    if (!along || (qAbs(across) >= qAbs(down)) != horizontal)
        return std::nullopt;

    RulerText text;
    text.start = horizontal ? points[0].x : points[0].y;
    text.end = text.start + along;
    text.pixelsOfTwip = along / page.width();
    // Start is where reading begins: 100 to 568 at 0.05 becomes 568 to 100 at -0.05, and twips
    // still count forward from there.
    if (txRunsToLeft(para.get())) {
        std::swap(text.start, text.end);
        text.pixelsOfTwip = -text.pixelsOfTwip;
    }
    text.left = TxIndent::amount(para->GetCoreLeftIndent());
    text.firstLine = para->GetCoreFirstLineIndent();
    compareIndents(texts, &text);
    const ZVALUE block = para->GetPropA(Pap::TabStops, nullptr, nullptr);
    TxTabStops stops;
    // A block that is missing or too short is not copied, and the stops stay as constructed.
    if (block && KSharedBlock::size(block) >= sizeof stops)
        std::memcpy(&stops, reinterpret_cast<const void *>(block), sizeof stops);
    // The ruler divides by this distance, so it must be above zero.
    text.defaultTab = stops.defaultDistance > 0 ? stops.defaultDistance : 1440;
    for (int i = 0; i < qBound(0, int(stops.count), int(TxTabStops::Max)); ++i)
        text.tabs.push_back({ stops.positions[i], stops.stops[i].kind });
    // KxVynRuler::hit() takes the last entry for the furthest stop.
    std::sort(text.tabs.begin(), text.tabs.end(), [](const Tab &a, const Tab &b) { return a.position < b.position; });
    return text;
}

static constexpr NamedText kRulerStep { "Ruler" }, kLeftStep { "Left Indent" }, kFirstLineStep { "First Line Indent" };

static void changeParagraphs(IKView *view, const QString &name, const std::function<HRESULT(IKTextPara *)> &change)
{
    const TextTarget text = editedTexts(view);
    if (text.isEmpty())
        return;
    KFormatTransGuard step(view->GetApplication(), name, true);
    step.start();
    const HRESULT hr = text.editAndFit(
        [&] { return text.changeParas([&](KTextParaBase *para, const TextPiece &) { return change(para); }); });
    if (SUCCEEDED(hr))
        step.commit();
}

void setRulerIndents(IKView *view, const RulerText &before, const RulerText &after)
{
    // First lines keep their distance from the others, each its own, unless it was the distance that people changed.
    const int distance = after.firstLine - after.left;
    // Moving the whole paragraph from 720 and 720 to 1440 and 1440 sets only the left indent.
    // Pulling the first line to 1440 sets only the distance, 720. Moving the hanging mark sets
    // both, as the distance becomes -720.
    const bool moves = after.left != before.left, changes = distance != before.firstLine - before.left;
    changeParagraphs(view, (moves ? kLeftStep : kFirstLineStep).text(), [=](IKTextPara *para) {
        const HRESULT hr = moves ? para->SetLeftIndent(float(after.left) / 20) : S_OK;
        return changes && SUCCEEDED(hr) ? para->SetPropA(Pap::FirstIndent, TxIndent::twips(distance), 1) : hr;
    });
}

void setRulerTabs(IKView *view, std::vector<RulerText::Tab> tabs, int defaultTab)
{
    // The ruler puts a moved stop at the end of its list, so the order is restored here. If there
    // are more than Max, the furthest are left out.
    std::sort(tabs.begin(), tabs.end(), [](const auto &a, const auto &b) { return a.position < b.position; });
    TxTabStops stops;
    stops.defaultDistance = defaultTab;
    stops.count = int16_t(qMin(tabs.size(), size_t(TxTabStops::Max)));
    for (int i = 0; i < stops.count; ++i) {
        stops.positions[i] = tabs[size_t(i)].position;
        stops.stops[i].kind = tabs[size_t(i)].kind;
    }
    // This reference must last until the paragraphs are done, and is given up once below, also
    // when nothing was changed.
    const ZVALUE block = KSharedBlock::fromBytes(&stops, sizeof stops);
    changeParagraphs(view, kRulerStep.text(),
        [block](IKTextPara *para) { return para->SetPropA(Pap::TabStops, block, 0); });
    KSharedBlock::unref(block);
}
