/*
 * Draws numbers and signs beside the text of an outline and keeps the text selection and the
 * selected slides in step. Painting and hit testing both ask marks(), which works the places out
 * anew from text layout, zoom and scrolling, so a click meets what was drawn. Control runs both
 * ways: a release on a sign or an activated view sets the text selection, and a changed text
 * selection sets the selected slides. Slides count from 0 in the text and from 1 in the select
 * tool, hence the +1 and -1 between them.
 */
#include "vyn/interaction/outline/outline_margin.h"

#include "core/app/style/style.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/interaction/control/pane_interaction.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/controls/outline_document_control.h"
#include "vyn/view/painting/slide_painting.h"
#include "vyn/view/painting/thumbnail_marks.h"
#include "vyn/view/panes/outline_pane.h"

#include <QGuiApplication>
#include <QPainter>
#include <QScopedValueRollback>

#include <algorithm>

// The cast is unchecked, so this handler may only be put on a host whose document is an outline
// control.
VynOutlineDocumentControl *KVyOutlineSelectionUil::outline() const
{
    return static_cast<VynOutlineDocumentControl *>(host().document);
}

// ------------------------------------------------------------------------------------------------------------- margin

std::vector<KVyOutlineSelectionUil::Marks> KVyOutlineSelectionUil::marks() const
{
    // Stays empty as long as there is no visual, layout or viewport; then nothing is painted and
    // no click meets a sign.
    std::vector<Marks> seen;
    VynOutlineVisual *visual = outline()->textVisual();
    IKViewportService *viewport = host().view->GetViewportService();
    KTextViewHitBase *hit = visual ? visual->viewHit() : nullptr;
    const ZavRenderCache *lines = hit ? hit->upToDateCache() : nullptr;
    float percent = 100;
    QRect view;
    if (!lines || !viewport || FAILED(viewport->GetZoom(&percent)) || FAILED(viewport->GetViewRect(&view)))
        return seen;
    const OutlineMargin margin = OutlineMargin::of(host().presentation, percent / 100);
    // Places go from the layout to the view's logical units here, and from there to device pixels
    // with LPtoDP. The view's rectangle is compared with y before that second step.
    const QTransform toPane = visual->renderMatrix() * visual->calcTransFromCurrent2View();
    /// Halfway up the letters.
    const auto middleOf = [&](int position) {
        // The middle lies 0.35 of the font size above the baseline: with a size of 20 that is 7
        // units.
        const int line = lines->lineAt(position);
        return toPane.map(QPointF(0, lines->lines()[size_t(line)].top + lines->lineBox(line).baseline - 0.35 * OutlineFontSize)).y();
    };
    const auto device = [&](double y) {
        POINT point { 0, int(y) };
        viewport->LPtoDP(&point, 1);
        return int(point.y);
    };
    const std::vector<KVynObjUnit> &units = outline()->textFrame()->outline()->units();
    // The last slide that begins above the view may reach into it, but its marks stand at its first line.
    for (auto unit = units.begin(); unit != units.end(); ++unit) {
        // Units of a slide follow each other, so a slide begins where the number changes: for
        // slides 0, 0, 1 at the first and the third unit.
        const bool startsSlide = unit == units.begin() || (unit - 1)->slide != unit->slide;
        const double y = middleOf(unit->start);
        // Units run downwards, so the first one below the view ends the search. One font size is
        // added because a sign reaches above the middle of its line.
        if (y > view.bottom() + OutlineFontSize)
            break;
        if (!startsSlide) {
            // Only units behind a slide's first get here. 5 is half of the 10 pixels that OnPaint
            // gives such a box, which centres it on the line.
            if (!seen.empty() && seen.back().slide == unit->slide)
                seen.back().texts.push_back(device(y) - 5);
            continue;
        }
        const int middle = device(y);
        const int height = int(margin.numberHeight), sign = int(margin.signHeight);
        seen.push_back({ unit->slide, QRect(int(margin.numbers), middle - height / 2, int(margin.numberWidth), height),
            QRect(int(margin.signs), middle - sign / 2, int(margin.signWidth), sign), {} });
    }
    // Slides above the view are dropped only now, as a slide whose sign is out of sight may have
    // texts further down that are seen. The tops ascend, so the last one decides.
    seen.erase(std::remove_if(seen.begin(), seen.end(),
                   [&](const Marks &one) { return one.sign.bottom() < 0 && (one.texts.empty() || one.texts.back() < 0); }),
        seen.end());
    return seen;
}

HRESULT KVyOutlineSelectionUil::OnPaint(zpt::PainterExt *painter, paintRecord *)
{
    int firstNumber = 1;
    // Added to the index from 0: with a first number of 5, the slide at index 2 shows 7.
    host().presentation->pageSetup()->getFirstSlideNumber(&firstNumber);
    const double radius = KQIVStyle::dpiScaled(getThemeStyleInt("KVynOutlineSelection", "radius"));
    const QColor paper = getDocVisualSlideColors(NotesBackgroundColor, Qt::white);
    zpt::GraphicsStorer saved(painter->painter());
    host().view->GetViewportService()->PreparePainter(painter, 1);
    QPainter *to = painter->painter();
    to->setRenderHint(QPainter::Antialiasing);
    for (const Marks &mark : marks()) {
        const bool isSelected = m_control->selectTool()->IsSelected(mark.slide + 1);
        // A selected slide keeps its colour under the pointer, since selection is asked before
        // hovering.
        const QColor color = isSelected || mark.slide == m_hovered
            ? getThumbnailColor(isSelected ? SelectedFrameColor : HoverFrameColor)
            : getThemeColor("KVynOutlineSelection", "icon", Qt::gray);
        drawThumbnailSlideNumber(painter, mark.number, mark.slide + firstNumber,
            getThumbnailColor(isSelected ? SelectedNumberColor : NumberColor));
        to->setPen(QPen(color, 1.5));
        to->setBrush(paper);
        to->drawRoundedRect(QRectF(mark.sign).adjusted(1, 1, -1, -1), radius, radius);
        // The list leaves out the slide's first unit. A single further text gets no box; from two
        // on they are numbered from 1 within the right edge of the sign.
        if (mark.texts.size() < 2)
            continue;
        to->setFont(QFont(QStringLiteral("Arial"), 7));
        to->setPen(QPen(getThumbnailColor(NumberColor), 0));
        for (size_t i = 0; i < mark.texts.size(); ++i) {
            const QRect box(mark.sign.right() - 10, mark.texts[i], 10, 10);
            to->drawRect(box);
            to->drawText(box, Qt::AlignCenter, QString::number(i + 1));
        }
    }
    return NotHandled;
}

// Takes logical units and turns them into device pixels, in which marks() answers. Only the sign
// counts, not the number beside it.
int KVyOutlineSelectionUil::slideAt(int x, int y) const
{
    POINT point { x, y };
    host().view->GetViewportService()->LPtoDP(&point, 1);
    for (const Marks &mark : marks()) {
        if (mark.sign.contains(point.x, point.y))
            return mark.slide;
    }
    return -1;
}

void KVyOutlineSelectionUil::setHovered(int slide)
{
    // Every mouse move comes through here, so the view is repainted only when the slide is another
    // one than before.
    if (std::exchange(m_hovered, slide) != slide)
        host().view->GetViewportService()->Invalidate(nullptr, IKViewportService::InvalidatePlain);
}

// A press is only taken; the text is selected on release, if that happens on a sign. Both count as
// handled even where there is no sign, while events other than these and moves are passed on.
HRESULT KVyOutlineSelectionUil::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    const int slide = slideAt(x, y);
    if (event == MouseMove) {
        setHovered(shift & LeftButton ? -1 : slide);
        if (ICursor *cursor = host().document->getCursor())
            cursor->setCursor(slide >= 0 ? CursorHand : CursorArrow);
        return S_OK;
    }
    if (event == MouseRelease && slide >= 0)
        selectSlideText(slide);
    return event == MousePress || event == MouseRelease ? S_OK : HRESULT(NotHandled);
}

HRESULT KVyOutlineSelectionUil::OnNotify(ULONG code, ZVALUE, ZVALUE)
{
    // Scrolling puts another slide under a resting pointer, so the old highlight would be wrong
    // until the next move.
    if (code == ClearHover || code == PointerLeft || code == ScrolledVertically)
        setHovered(-1);
    // A click says by itself where people want to write, and nothing may move before it is looked up.
    if (code == ViewActivated && QGuiApplication::mouseButtons() == Qt::NoButton)
        selectSlidesInOutline();
    return NotHandled;
}

// Editing must have begun before there is a selection to set, and the helper is told afterwards.
// The start may lie behind the end, which keeps the direction of a selection.
void KVyOutlineSelectionUil::selectText(int start, int end)
{
    drawing::KTextEditFilter *filter = outline()->textControl()->getTextEditFilter();
    if (!filter || FAILED(filter->enterFilter()))
        return;
    // The last mark can't be selected: in a text of length 10 the end goes no further than 9.
    filter->textSelection()->setTextRange(start, qMin(end, outline()->textFrame()->outline()->GetLength() - 1));
    filter->textEditFilterHelper()->OnSelectionMoved();
}

void KVyOutlineSelectionUil::selectSlideText(int slide)
{
    int start = 0, end = 0;
    if (outline()->textFrame()->outline()->slideTextRange(slide, &start, &end))
        selectText(start, end);
}

void KVyOutlineSelectionUil::selectSlidesInOutline()
{
    IVynSelectTool *tool = m_control->selectTool();
    KVynOutlineTextStream *text = outline()->textFrame()->outline();
    drawing::TextSelection *selection = outline()->textVisual()->getRenderTextSelection();
    int start = 0, end = 0, none = 0;
    // Index 0 means that no slide is selected; start and end then stay 0. Otherwise they span from
    // the first slide's start to the last one's end, and none takes the halves that aren't needed.
    if (tool->GetFirstSelectedIndex()) {
        text->slideTextRange(tool->GetFirstSelectedIndex() - 1, &start, &none);
        text->slideTextRange(tool->GetLastSelectedIndex() - 1, &none, &end);
    }
    const TxBeanGCPRange now = selection ? selection->range() : TxBeanGCPRange();
    // A caret already within the selected slides stays: with slides from 10 to 30 and a caret at
    // 20, nothing moves. qMax lets a caret at 0 count even when the end is 0.
    if (now.start >= start && now.end() < qMax(end, 1))
        selectText(selection ? selection->getRef() : 0, selection ? selection->getInsertion() : 0);
    else
        selectText(start, tool->GetSelectedCount() > 1 ? end : start);
}

// ---------------------------------------------------------------------------------------------------- selected slides

void KVyOutlineSelectionUil::OnSelectionChange()
{
    syncSlideSelection();
}

void KVyOutlineSelectionUil::syncSlideSelection()
{
    VynOutlineVisual *visual = outline()->textVisual();
    drawing::TextSelection *selection = visual && visual->isTextEditState() ? visual->getRenderTextSelection() : nullptr;
    // Selecting slides below may lead back here through OnSelectionChange, which the flag cuts
    // short.
    if (m_isSyncing || !selection)
        return;
    KVynOutlineTextStream *text = outline()->textFrame()->outline();
    const TxBeanGCPRange range = selection->range();
    // The last mark of all can't be selected, and may be all that a slide without a title has.
    const int end = txIsAll(text, range) ? range.end() : qMax(range.start, range.end() - 1);
    // A range that ends where the next slide starts doesn't touch that slide: 5 to 12 is looked up
    // at 11. A bare caret at 12 is looked up at 12.
    const KVynObjUnit *first = text->locateUnit(range.start), *last = text->locateUnit(end);
    if (!first || !last)
        return;
    std::vector<int> touched;
    for (int slide = first->slide; slide <= last->slide; ++slide)
        touched.push_back(slide + 1);
    IVynSelectTool *tool = m_control->selectTool();
    // Without this, each move of the caret within a slide would set the same selection again.
    if (tool->GetSelected() == touched)
        return;
    const QScopedValueRollback<bool> syncing(m_isSyncing, true);
    // A run is made from its ends: for 2, 3, 4 the tool gets 2 and is then extended to 4.
    tool->AddToSelection(touched.front(), true);
    if (touched.size() > 1)
        tool->ExtendSelection(touched.back(), false);
}
