/*
 * Clears, copies, cuts, pastes and duplicates whatever is selected: edited text, slides, masters,
 * table cells or shapes. copied() and removeSelected() test for these in the same order, so a cut
 * removes the kind of thing it copied. paste() settles a format first and a target second, and
 * each way it can go makes its change inside selection::change(). The command classes at the end
 * turn command ids into calls of these functions. The paste commands share one remembered
 * description of the clipboard, dropped when its content or the active presentation changes.
 */
#include "vyn/commands/edit/clipboard.h"

#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/application/application.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/notify_records.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_selection.h"
#include "core/edit/shape_commands.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/layer/layer_control.h"
#include "core/layer/shell_service.h"
#include "core/layer/snap.h"
#include "core/runtime/freed_memory.h"
#include "core/runtime/log.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_selection.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/smartart/diagram.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/placeholders/placeholders.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_clipboard.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/page_object.h"
#include "vyn/automation/slides/slide_clipboard.h"
#include "vyn/automation/shapes/table_clipboard.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/interaction/outline/outline_keys.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/io/clipboard/paste_text.h"
#include "vyn/io/clipboard/render_pictures.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/tables/interaction/table_control.h"

#include <QClipboard>
#include <QElapsedTimer>
#include <QMimeData>
#include <QPointer>

#include <algorithm>

#include <unistd.h>

using namespace vynMimeData;
using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

const NamedText pasteStep { "Paste" };
const NamedText duplicateStep { "Duplicate" };

// ---- What the user works on

/// Slides, or masters and layouts, that are selected in a list of them; empty in other panes.
PageList selectedPages()
{
    const int kind = selection::activePaneKind();
    const auto info = selection::info();
    // Without selection info a list of masters falls through to the next test, which its kind
    // fails, and so gives an empty list too.
    if (info && kind == MasterThumbnailsView) {
        const std::vector<IMasterBase *> masters = info->GetSelectedMasters();
        return { masters.begin(), masters.end() };
    }
    if (kind != ThumbnailsView && kind != SorterView)
        return {};
    const std::vector<ISlide *> slides = selection::slides();
    return { slides.begin(), slides.end() };
}

/// The table whose cells are selected, or one of whose texts is edited; null when neither.
objtable::VynObjTableControl *tableWithCells()
{
    // A table that is selected as a whole has no selected cells and gives null here, which is why
    // paste() asks tables::active() a second time by itself.
    objtable::VynObjTableControl *control = listsPages() ? nullptr : tables::active();
    return control && !control->selectedCells().isEmpty() ? control : nullptr;
}

/// Null for other texts.
KOutlineTxFilterHelper *outlineEditor(const drawing::TextFrameControl *edited)
{
    // The filter helper tells an outline from other texts. Its text is spread over many slides, so
    // deleting and replacing are left to it instead of being done on the stream. The argument must
    // not be null.
    return dynamic_cast<KOutlineTxFilterHelper *>(edited->getFilterHelper());
}

/// Slides whose whole text is selected in an outline; empty when the selection begins or ends within one.
PageList wholeSlidesIn(const drawing::TextFrameControl *edited)
{
    auto *outline = dynamic_cast<KVynOutlineTextStream *>(edited->textFrame()->textstream());
    const TxBeanGCPRange range = selection::rangeIn(edited);
    const KVynObjUnit *first = outline && range.length ? outline->locateUnit(range.start) : nullptr;
    // The range has to begin exactly where a title begins. A start further on in a title, or in
    // the text below it, means the first slide isn't selected whole.
    if (!first || first->start != range.start || !first->isTitle)
        return {};
    PageList slides;
    int start = 0, end = 0;
    const bool isAll = txIsAll(outline, range); // then an empty last slide comes along
    // Slides are added until one reaches the end of the range, and that end must match. With
    // slides at 0 to 10 and 10 to 25 in a longer outline, the range 0 to 25 gives both. The range
    // 0 to 20 also visits both, but 20 isn't 25, so the result is empty. When everything is
    // selected the loop runs until slideTextRange() finds no further slide.
    for (int i = first->slide; (isAll || end < range.end()) && outline->slideTextRange(i, &start, &end); ++i)
        slides.push_back(outline->presentation()->slides()->item(i));
    // The last mark of all can't be selected.
    return isAll || range.end() == std::min(end, outline->GetLength() - 1) ? slides : PageList();
}

/// Null when there is nothing to copy.
std::unique_ptr<QMimeData> copied()
{
    if (const drawing::TextFrameControl *edited = selection::editedText()) {
        // Whole slides of an outline travel in two forms at once, as slides and as words. paste()
        // needs the words to put them into an ordinary text.
        std::unique_ptr<QMimeData> texts = copyOfTexts(selection::editedParts());
        std::unique_ptr<QMimeData> slides = texts ? copyOfPages(wholeSlidesIn(edited)) : nullptr;
        // Without whole slides the words alone are the result, which may itself be null.
        if (!slides)
            return texts;
        slides->setText(texts->text());
        slides->setHtml(texts->html());
        return slides;
    }
    // This test must stand before those for cells and shapes, since in a list of pages it is the
    // pages that people selected.
    if (listsPages())
        return copyOfPages(selectedPages());
    if (objtable::VynObjTableControl *control = tableWithCells())
        return copyOfCells(control->table(), control->selectedCells());
    const QList<AbstractShape *> shapes = selection::shapes();
    return copyOfShapes({ shapes.begin(), shapes.end() });
}

// Both callers run this within call.change(), as it opens no change of its own for the many single
// deletions. S_FALSE means that there was nothing to remove.
HRESULT removeSelected(bool isCut)
{
    if (const drawing::TextFrameControl *edited = selection::editedText()) {
        if (KOutlineTxFilterHelper *outline = outlineEditor(edited))
            return outline->deleteSelection();
        const TxBeanGCPRange selected = selection::rangeIn(edited);
        // A caret without a selection removes nothing, although the shape around it may be
        // selected.
        if (!selected.length)
            return S_FALSE;
        AbstractTextStream *text = edited->textFrame()->textstream();
        const TxBeanGCPRange range = text->integralRange(selected);
        // The letters have to be read before they are deleted. txFollowLetters() is told
        // afterwards what is gone and the place, by then of length 0, where it stood.
        const QString gone = text->text(range.start, range.length);
        const HRESULT hr = edited->getTextRange()->DeleteText(0);
        if (hr == S_OK)
            txFollowLetters(text, { range.start, 0 }, gone);
        // The text is fitted anew only after a real deletion, and only if it has a visual.
        drawing::AbstractTextframeVisual *visual = hr == S_OK ? edited->textFrame()->textVisual() : nullptr;
        if (visual)
            visual->autoFit(0);
        return hr;
    }
    if (listsPages()) {
        if (selection::activePaneKind() == MasterThumbnailsView) {
            // Masters and layouts are deleted together through one range object, while slides go
            // one by one below.
            tv_stdptr<vynoldapi::GeneralMasterRange> range;
            auto *presentation = KVApplication::getInstance()->activePresentation();
            const HRESULT hr = createMasterRange(presentation, selection::info()->GetSelectedMasters(), range.put());
            return SUCCEEDED(hr) ? range->Delete() : hr;
        }
        // The list was built before the first deletion, so removing slides doesn't disturb the
        // loop. The cast holds because the pane of masters was dealt with above, and the other
        // lists give slides only.
        for (ISlideBase *page : selectedPages()) {
            const HRESULT hr = deleteSlide(static_cast<ISlide *>(page), isCut);
            if (FAILED(hr))
                return hr;
        }
        return S_OK;
    }
    // The cells stay and only their texts go.
    if (objtable::VynObjTableControl *control = tableWithCells())
        return clearTexts(control->table(), control->selectedCells()) ? S_OK : S_FALSE;
    // Points take their shapes along, and the others close the gap.
    AbstractShape *next = nullptr;
    // True means that the diagram has dealt with the deletion. next is then the shape to select
    // instead, and may be null. Other shapes take the ordinary way at the end.
    if (drawing::smartart::deletePoints(selection::shapes(), &next)) {
        if (drawing::ShapeTreeControl *drawing = next ? selection::view()->GetShownShapeTreeControl() : nullptr)
            drawing->shapeSelection()->selectModel(next, ReplaceSelection);
        return S_OK;
    }
    return deleteByUser(selection::shapes(), isCut);
}

// ---- Pasting

void select(const ShapeList &shapes)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    tv_stdptr<vynoldapi::ShapeRange> range;
    // An empty list creates no range and so leaves the present selection alone.
    if (!shapes.isEmpty()
        && SUCCEEDED(createShapeRangeObject(presentation, rangeOf(shapes).get(), range.put())))
        range->Select(VariantArg(KVariant(true)).value());
}

/// Whole steps of the grid that arrow keys move by, so that they can bring a copy back into its column. Twips.
QPointF onGrid(const QPointF &offset, const AbstractShape *shape)
{
    drawing::ShapeTreeControl *drawing = drawingOf(shape);
    IZavSnapGrid *grid = drawing ? drawing->getSnapGrid() : nullptr;
    int isOn = 0;
    double spacing = 0;
    // Without a grid, with snapping off or with an unreadable spacing the offset stays as it is. A
    // spacing that rounds to less than 1 is refused too, as the next step divides by it.
    if (!grid || FAILED(grid->IsSnapToGrid(&isOn)) || !isOn || FAILED(grid->GetSpacing(&spacing)) || qRound(spacing) < 1)
        return offset;
    // An offset of 240 becomes 200 on a grid of 100, since 2.4 rounds to 2 steps. On a grid of 600
    // it rounds to 0 and is raised to one step, 600, so that a copy can't land on its original.
    // This minimum makes negative lengths positive, so a direction has to be applied afterwards.
    const auto whole = [step = qRound(spacing)](double length) { return std::max(1, qRound(length / step)) * step; };
    return QPointF(whole(offset.x()), whole(offset.y()));
}

/// Copies of copies go on as people placed the first one.
void placeEvenly(const ShapeList &beside, const ShapeList &added)
{
    constexpr double UsualStep = 240; // twips
    // Joins the rectangles of all shapes, so that several are measured and moved as one block.
    const auto placeOf = [](const ShapeList &shapes) {
        QRectF all;
        for (const AbstractShape *shape : shapes)
            all |= pageRectOf(shape);
        return all;
    };
    drawing::KEquidistancePasteHelper *steps = getActiveDocumentWindow()->pasteSteps();
    // Rectangles on the page are in points here, but steps and the remembered place are in twips.
    // Hence the conversions in both directions by TwipsPerPoint.
    const QRectF page(QPointF(), pageSize(getSlideBase(beside.first())) / TwipsPerPoint);
    const QRectF original = placeOf(beside);
    const QPointF from = original.topLeft();
    // Nobody would see a copy beside the slide.
    const auto leavesPage = [&](const QPointF &step) { return page.contains(original.center()) && !page.contains(original.center() + step / TwipsPerPoint); };
    // If the selected shapes are those placed last, the step is the way from their own original to
    // where they lie now. An original at 1000 and a copy that people dragged to 1300 give 300, so
    // the next copy lands at 1600.
    const bool goesOn = steps->areLast(beside);
    QPointF step = from * TwipsPerPoint - steps->lastFrom();
    // A step that is new, or that would take the center off the page, starts again with the usual
    // one. A center that lies outside already doesn't count as leaving, so copies there go on as
    // before.
    if (!goesOn || leavesPage(step)) {
        step = onGrid({ UsualStep, UsualStep }, beside.first());
        step = leavesPage(step) ? -step : step; // until people go elsewhere
    }
    // The present place of the new shapes is subtracted, so it doesn't matter where the paste put
    // them. All get the same move and keep their distances from each other.
    const QPointF move = from + step / TwipsPerPoint - placeOf(added).topLeft();
    for (AbstractShape *shape : added)
        setPageRect(shape, pageRectOf(shape).translated(move));
    // What is kept is the place of the original, not of the copy; the next call measures its step
    // from there.
    steps->remember(added, from * TwipsPerPoint);
}

const NamedText isUnreadable { "Qiv Presentation encountered an error when trying to paste picture. There may be an error in picture data." };
const NamedText mayLackMemory { "Qiv Presentation encountered an error when trying to paste picture. This error can be caused by one of the following:\n\u2022 There may be an error in "
    "picture data.\n\u2022 Some opened files may be consuming too many system resources. Save and reopen these files, and try again." };

bool needsMuchMemory()
{
    // 1.2 times 2 to the 30th, about 1.29 billion. It decides only which of the two messages is
    // shown.
    constexpr double Much = 1.2 * (1 << 30);
    return double(usedMemory()) > Much;
}

/// The new shapes are selected then. evenly: as far from the selected ones as those from their own original.
template <class Add> HRESULT addToPage(const NamedText &name, bool evenly, Add &&add)
{
    // Has to be read first, since the new shapes are selected at the end and replace this
    // selection.
    const ShapeList beside = evenly ? selection::shapes() : ShapeList();
    const auto shown = selection::page();
    VynShapeTree *page = shown ? shown->getShapeTree() : nullptr;
    ShapeList added;
    if (!page)
        return E_FAIL;
    // Adding and placing happen in one change, so one undo takes back both.
    const HRESULT hr = selection::change(name, [&] {
        const HRESULT result = add(page, &added);
        if (FAILED(result))
            return result;
        // Copies of empty placeholders take their place.
        const bool isBeside = !beside.isEmpty() && std::all_of(beside.begin(), beside.end(), getSlideBase);
        // Each selected shape must still have its page here, as placeEvenly() measures against the
        // page of the first. Otherwise a single new shape may fill the selected placeholder, and
        // what fills none is offset from the shapes that lie there.
        if (isBeside && !added.isEmpty())
            placeEvenly(beside, added);
        else if (added.size() != 1 || !fillSelectedPlaceholder(added.first()))
            offsetInsertedShapes(page, added);
        return S_OK;
    });
    // People are told after the change has ended, so no message box stands open in the middle of a
    // step.
    if (hr == PictureUnreadable)
        KVApplication::getInstance()->showMessageBox((needsMuchMemory() ? mayLackMemory : isUnreadable).text(), BoxWarning);
    if (FAILED(hr))
        return hr;
    if (!evenly && added.size() == 1)
        makeRoomFor(added.first());
    select(added);
    return S_OK;
}

HRESULT pasteSlidesBehindSelection(const QMimeData *data, PastedDesign design, const NamedText &name)
{
    IPresentation *presentation = selection::presentation();
    if (!presentation)
        return E_FAIL;
    KVPresentation *document = KVApplication::getInstance()->activePresentation();
    // Listeners hear of the paste before the place is looked up and before anything changes. The
    // matching notice afterwards comes from offerOtherDesign().
    ZavPasteNotify begins(NotifyBeforePaste, document, false);
    document->FireCoreNotify(&begins);
    // Read before the paste, while the selection still tells the place. The new slides then lie
    // from here on: position 3 with 2 added gives items 3 and 4.
    const int position = getNewSlideInsertPos();
    int added = 0;
    const HRESULT hr = selection::change(name, [&] {
        const HRESULT result = pasteSlidesFromPackage(data, presentation, position, design, &added);
        // Joining the section belongs to the same change, so that an undo doesn't leave it behind.
        if (SUCCEEDED(result))
            joinActiveSection(presentation, position, added);
        // Any success becomes S_OK, because change() takes S_FALSE for nothing done and would drop
        // the pasted slides again.
        return FAILED(result) ? result : S_OK;
    });
    if (FAILED(hr))
        return hr;
    std::vector<ISlideBase *> slides;
    for (int i = 0; i < added; ++i)
        slides.push_back(presentation->slides()->item(position + i));
    // Only if something was added is the item at this position a new slide.
    if (added)
        showSectionOf(presentation->slides()->item(position));
    selectPages(slides);
    return S_OK;
}

/// By a button beside the pasted slides.
void offerOtherDesign(PastedDesign design)
{
    KVPresentation *document = KVApplication::getInstance()->activePresentation();
    // The last argument tells listeners whether the slides came with their own design.
    ZavPasteNotify pasted(NotifyAfterPaste, document, design == PastedDesign::Own);
    document->FireCoreNotify(&pasted);
}

/// Copied masters bring their designs, and the selected slides follow the first.
HRESULT pasteMastersOntoSlides(const QMimeData *data, const NamedText &name)
{
    IPresentation *presentation = selection::presentation();
    int position = 0, added = 0;
    // Counts the designs there are, so that the new ones go behind them. With 2 present, position
    // is 2, which is also where the first pasted master is found afterwards.
    while (presentation && presentation->designs()->masterItem(position))
        ++position;
    return selection::change(name, [&] {
        HRESULT hr = pasteMastersFromPackage(data, presentation, position, &added);
        // If the package brought no master, nothing lies at position, and the slides keep their
        // design.
        if (SUCCEEDED(hr) && added)
            hr = changeSlideDesign(selection::slides(), presentation->designs()->masterItem(position));
        return FAILED(hr) ? hr : S_OK;
    });
}

/// Behind the master or layout that is selected; what came is selected then.
HRESULT pasteAmongMasters(const QMimeData *data, PastedDesign design, const NamedText &name)
{
    const auto info = selection::info();
    IPresentation *presentation = selection::presentation();
    const std::vector<IMasterBase *> selected = info ? info->GetSelectedMasters() : std::vector<IMasterBase *>();
    // Of several selected masters or layouts the last decides where the pasted ones go.
    IMasterBase *last = selected.empty() ? nullptr : selected.back();
    auto *master = dynamic_cast<IMaster *>(last);
    auto *layout = dynamic_cast<ISlideLayout *>(last);
    // A selected layout stands for the master it follows, which then receives the layouts or marks
    // the place among the masters.
    if (layout)
        master = dynamic_cast<IMaster *>(layout->getFollowedSlide());
    std::vector<ISlideBase *> pasted;
    const HRESULT hr = selection::change(name, [&] {
        HRESULT result = E_FAIL;
        int position = 0, count = 0;
        // Copied layouts join the selected master. If they shall keep their own design, or no
        // master is known, their masters are pasted instead.
        if (readDataDescriptorFromMime(data) == LayoutsCopied && master && design != PastedDesign::Own) {
            // Ends just behind the selected layout, as position is raised before the loop decides.
            // With layouts A, B and C and B selected it stops at 2. Without a selected layout it
            // stays 0, in front of all.
            while (layout && position < master->followLayoutCount() && master->followLayout(position++) != layout) { }
            result = pasteLayoutsFromPackage(data, master, position, &count);
            for (int i = 0; SUCCEEDED(result) && i < count; ++i)
                pasted.push_back(master->followLayout(position + i));
        } else {
            // The same count among masters, ending behind the selected one. Without one it runs to
            // the first null item, which is behind the last.
            while (presentation && presentation->designs()->masterItem(position) && presentation->designs()->masterItem(position++) != master) { }
            result = pasteMastersFromPackage(data, presentation, position, &count);
            for (int i = 0; SUCCEEDED(result) && i < count; ++i) {
                pasted.push_back(presentation->designs()->masterItem(position + i));
                presentation->designs()->masterItem(position + i)->design()->setPreserved(1); // nobody uses it yet, but somebody wanted it
            }
        }
        return FAILED(result) ? result : S_OK;
    });
    selectPages(pasted);
    return hr;
}

HRESULT pasteIntoEdited(drawing::TextFrameControl *edited, const QMimeData *data, PasteMode mode)
{
    if (KOutlineTxFilterHelper *outline = outlineEditor(edited)) {
        // The outline calls this with the text that stores the place, and reads the answer as the
        // length added, or -1 for a failure. The pointer turns null when the data is destroyed,
        // and is tested before the data is touched.
        return outline->replaceSelection([&, held = QPointer<const QMimeData>(data)](AbstractTextStream *text, int position) {
            int added = 0; // people may have been asked, and copied something else meanwhile
            return held && SUCCEEDED(pasteText(data, dynamic_cast<KTextStreamBase *>(text), { position, 0 }, mode, &added, true)) ? added : -1;
        });
    }
    TxBeanGCPRange old = selection::rangeIn(edited);
    // The last mark of a text can't be selected, but has to be replaced along with the rest: when
    // all 5 letters are selected, the range grows to 6. A mere caret stays one, even in an empty
    // text.
    if (old.length && edited->getTextSelection(true)->getTextSelectionType() == TxSelAll)
        ++old.length;
    auto *text = dynamic_cast<KTextStreamBase *>(edited->textFrame()->ensureTextStream());
    if (text && old.length)
        old = text->integralRange(old);
    int added = 0;
    const HRESULT hr = pasteText(data, text, old, mode, &added);
    if (FAILED(hr))
        return hr;
    // Puts the caret behind what came in: a start of 4 with 10 added gives 14.
    edited->getTextRange()->SetPos(old.start + added, 0);
    // Fitting comes last, when the text has its final length.
    if (drawing::AbstractTextframeVisual *visual = edited->textFrame()->textVisual())
        visual->autoFit(0);
    return S_OK;
}

/// At the end of what the shape says already.
HRESULT pasteIntoShape(AbstractShape *shape, const QMimeData *data, PasteMode mode)
{
    auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->ensureTextStream());
    // The text ends with a mark that must stay last, so new words go in front of it: with a length
    // of 6 they begin at 5.
    const HRESULT hr = text ? pasteText(data, text, { text->GetLength() - 1, 0 }, mode) : E_FAIL;
    if (FAILED(hr))
        return hr;
    if (drawing::AbstractTextframeVisual *visual = shape->textFrame()->textVisual())
        visual->autoFit(0);
    return S_OK;
}

/// Once the words of a web page are in the shape's text, what stood between them comes to its page.
void pastePicturesBeside(AbstractShape *shape, const QMimeData *data, PasteMode mode)
{
    VynShapeTree *page = shape && getSlideBase(shape) ? getSlideBase(shape)->getShapeTree() : nullptr;
    // Works only for a shape on a page, in a pane that takes pictures, and for HTML that has an
    // image tag. Other pastes end here with the words alone.
    if (!page || !canPaste({ { PasteFormatKind::Image, {} } }, selection::activePaneKind()) || !htmlIn(data).contains(QLatin1String("<img"), Qt::CaseInsensitive))
        return;
    PasteWish wish { PasteDefault, mode, true, false, true };
    // Names the shape that has the words already, so that the paste onto the page knows where they
    // went.
    wish.words = shape;
    ShapeList added;
    // The result is dropped on purpose of the order here: the words are in place, and a picture
    // that fails doesn't take them back.
    pasteOntoPage(data, page, wish, &added);
}

/// Like what is typed, it begins in the first cell of a table that is selected as a whole.
HRESULT pasteIntoSelectedCells(objtable::VynObjTableControl *control, const QMimeData *data, PasteMode mode)
{
    // Read before the editing ends, since a cell whose text is edited counts as selected too.
    KObjTableCellRange cells = control->selectedCells();
    if (cells.isEmpty())
        cells = { 0, 1, 0, 1 };
    control->endCellTextEditing();
    // The range goes in by address, so the selection below covers whatever pasteIntoCellRange()
    // leaves in it.
    const HRESULT hr = selection::change(pasteStep, [&] { return pasteIntoCellRange(data, control->table(), &cells, mode); });
    // S_FALSE means that nothing was pasted, and then the selection isn't touched.
    if (hr == S_OK)
        control->selectCells(cells);
    return hr;
}

// What a command asks of paste(). The defaults are those of the plain Paste command, so others set
// only what differs.
struct Wish {
    int type = PasteDefault; ///< PasteDataType or PastePages
    PasteMode mode = PasteMode::Usual;
    PastedDesign design = PastedDesign::Usual;
    ObjectWish object {};
    bool isEven = false; ///< beside the selected shapes, see addToPage
    bool hasOtherDesign = true; ///< false for copies that lie beside their slides
};

bool isText(PasteFormatKind format)
{
    return format == PasteFormatKind::FormattedText || format == PasteFormatKind::Text || format == PasteFormatKind::Html;
}

IKCoreObject *activeDocument()
{
    return KVApplication::getInstance()->activePresentation();
}

/// Empty placeholders for tables, pictures and the like show a caret when they are clicked, but take no words.
drawing::TextFrameControl *writtenText()
{
    // A placeholder that only looks like a text counts as not edited, so paste() goes on to cells,
    // shapes or the page.
    drawing::TextFrameControl *edited = selection::editedText();
    return edited && !isFakeTextFrameSp(edited->textFrame()->hostShape()) ? edited : nullptr;
}

/// A table fills an empty placeholder for any content, as it does when nothing is selected.
bool fillsPlaceholder(const QMimeData *data, const Wish &wish)
{
    const auto shown = selection::page();
    // shown is part of the condition because the next line uses it unchecked. A wish for plain
    // text or for a certain type never fills the placeholder with a table.
    const bool mayBeTable = wish.type == PasteDefault && wish.mode != PasteMode::PlainText && !listsPages() && shown;
    return mayBeTable && selectedPlaceholderFor(shown->getShapeTree(), PlaceholderTable) && isMostlyTable(data);
}

// The tests stand in order of preference and the first that fits ends the search: selected cells,
// a table selected whole, an edited text or a single shape, slides and masters, and last the page.
// Moving one changes where people's content lands.
HRESULT paste(const QMimeData *data, const Wish &wish, const NamedText &name = pasteStep)
{
    const int pane = selection::activePaneKind();
    // The notice may forbid the paste, which gives E_ACCESSDENIED; without data the answer is
    // E_FAIL whatever it says.
    const ClipboardNotice notice(activeDocument(), zavDocCopyNotify::Paste);
    if (!data || !notice.isAllowed())
        return data ? E_ACCESSDENIED : E_FAIL;
    PasteFormatKind format = choosePasteFormat(data, pane, wish.mode).format;
    // Slides that were copied in an outline are text for other texts.
    if (format == PasteFormatKind::Slides && pane != OutlineView && writtenText() && data->hasText())
        format = PasteFormatKind::Text;
    if (format == PasteFormatKind::Html && isMimeDataHasOnlyOneHtmlImage(data))
        format = PasteFormatKind::Image; // it lies on the page, not in a text
    // A wish for a certain type overrides the format that was chosen. Image leads past the texts
    // and the switch below to addToPage(). PastePages leaves the choice as it is.
    if (wish.type == PastePlainText || wish.type == PasteHtml)
        format = PasteFormatKind::Text;
    else if (wish.object.isLinked || (wish.type != PasteDefault && wish.type != PastePages))
        format = PasteFormatKind::Image; // onto the page, whatever it is
    objtable::VynObjTableControl *table = wish.type == PasteDefault ? tableWithCells() : nullptr;
    // Selected cells take copied cells even while one of them is edited, but mere words only when
    // none is. With a caret these go into the edited text further down.
    if (table && (hasCells(data, wish.mode) || (isText(format) && !writtenText())))
        return pasteIntoSelectedCells(table, data, wish.mode);
    // A copied table may be wanted beside the selected one, but columns of plain text are for its cells.
    objtable::VynObjTableControl *whole = format == PasteFormatKind::Text && wish.type == PasteDefault && !listsPages() ? tables::active() : nullptr;
    // Here no cell is selected, so pasteIntoSelectedCells() begins in the first one.
    if (whole && hasCells(data, wish.mode))
        return pasteIntoSelectedCells(whole, data, wish.mode);
    if (isText(format) && !fillsPlaceholder(data, wish)) {
        drawing::TextFrameControl *edited = writtenText();
        // Without a caret the words go to the end of the one selected shape. Several selected
        // shapes, or none, give null, and the words get a shape of their own on the page.
        AbstractShape *shape = edited ? edited->textFrame()->hostShape() : listsPages() ? nullptr : selection::singleShape();
        if (edited || (shape && takesText(shape) && !isFakeTextFrameSp(shape) && shape->textFrame())) {
            // Words and pictures of a web page form one step. The data may be destroyed while
            // people are asked about the words, so the pictures follow only if it is still there.
            return selection::change(pasteStep, [&, held = QPointer<const QMimeData>(data)] {
                const HRESULT hr = edited ? pasteIntoEdited(edited, data, wish.mode) : pasteIntoShape(shape, data, wish.mode);
                if (hr == S_OK && held && format == PasteFormatKind::Html)
                    pastePicturesBeside(shape, data, wish.mode);
                return hr;
            });
        }
    }
    // Pictures, files and words that found neither a text nor cells leave by the default and go
    // onto the page.
    switch (format) {
    case PasteFormatKind::None: return E_FAIL;
    case PasteFormatKind::Slides: {
        if (readDataDescriptorFromMime(data) == MastersCopied)
            return pasteMastersOntoSlides(data, name);
        const HRESULT hr = pasteSlidesBehindSelection(data, wish.design, name);
        // Duplicates don't announce another design, as their slides come from the same
        // presentation.
        if (SUCCEEDED(hr) && wish.hasOtherDesign)
            offerOtherDesign(wish.design);
        return hr;
    }
    case PasteFormatKind::Masters:
    case PasteFormatKind::Layouts: return pasteAmongMasters(data, wish.design, name);
    default: break;
    }
    const bool mayBeTable = format == PasteFormatKind::Text && wish.type == PasteDefault && wish.mode == PasteMode::Usual
        && (selection::shapes().isEmpty() || (selection::singleShape() && isFakeTextFrameSp(selection::singleShape()))); // waits for a table or the like
    // The questions below let other programs go on, and a new copy destroys this data. The pointer
    // then turns null and is tested before each later use.
    const QPointer<const QMimeData> held(data);
    // Three answers are possible: a table, no table, or none at all when people cancel, which ends
    // the paste below. Where no table is in question the answer is false without asking.
    const std::optional<bool> isTable = mayBeTable ? confirmPasteTabsAsTable(data) : false;
    ReadMedia known;
    // Files that are linked or shown as an icon aren't read as media.
    const bool mayPlay = (format == PasteFormatKind::Files || wish.type == PasteFiles) && !wish.object.isLinked && !wish.object.isIcon;
    // The list is empty once the data is gone, because filesIn() must not touch it then.
    const QStringList files = held ? filesIn(data) : QStringList();
    const bool isStopped = !mayTakeIn(files) || (mayPlay && !known.read(files));
    if (!held || !isTable || isStopped)
        return E_ABORT; // while people were asked or waited, somebody copied something else
    const PasteWish how { PasteDataType(wish.type), wish.mode, true, *isTable, true, wish.object };
    // All questions have been answered by now, so the change is opened only when the paste can go
    // through.
    return addToPage(name, wish.isEven, [&](VynShapeTree *page, ShapeList *added) { return pasteOntoPage(data, page, how, added); });
}

// ---- Commands

/// There is something that can go.
bool hasSelection()
{
    // Asks in the same order as copied() and removeSelected(), so a command is enabled by the very
    // thing it would work on. A caret without selected letters counts as nothing, even if its
    // shape is selected.
    const drawing::TextFrameControl *edited = selection::editedText();
    return edited ? selection::rangeIn(edited).length > 0
                  : listsPages() ? !selectedPages().empty() : tableWithCells() || !selection::shapes().isEmpty();
}

// Selected content goes first. Only if there is none are chosen animations removed, and without
// those either the answer is S_FALSE.
class KCommand_Clear final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Selected slides are left to deleteSelectedSlides(). Masters, texts, cells and shapes go
        // through removeSelected().
        if (hasSelection() && !selection::editedText() && listsPages() && showsSlides())
            return deleteSelectedSlides(call);
        if (hasSelection())
            return call.change([] { return removeSelected(false); });
        return animations::areChosenAlone() ? animations::remove() : S_FALSE;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(hasSelection() || animations::areChosenAlone()); }
};

/// Boxes of a diagram are copied as plain shapes. Taken out they would pull the points below them up, and never find back.
bool canCut()
{
    // Words in a box of a diagram may be cut, and so may slides. For both the list is left empty,
    // which makes none_of() true.
    const QList<AbstractShape *> shapes = selection::editedText() || listsPages() ? QList<AbstractShape *>() : selection::shapes();
    return std::none_of(shapes.begin(), shapes.end(), selection::isDiagramElement);
}

/// That of the first one; 0 where there is none.
int sectionOfSelected()
{
    const std::vector<ISlide *> slides = selection::slides();
    // indexOf() counts from 0 and sectionOf() from 1, so the first slide, index 0, is asked for as
    // 1.
    return slides.empty() ? 0 : KSectionRanges(selection::presentation()).sectionOf(indexOf(slides.front()) + 1);
}

/// Pasted behind the first slide of the next section, maybe a closed one, what was cut out would join that.
void stayIn(int section)
{
    const KSectionRanges ranges(selection::presentation());
    // The ranges are read after the cut, so this is what remains. firstSlide() counts from 1 and
    // item() from 0, hence the 2 below: a section that begins at slide 4 with 3 left ends at slide
    // 6, which is item 5.
    const int left = ranges.size(section);
    // An emptied section has no slide to select, so the section itself gets the focus.
    if (!left)
        getActiveDocumentWindow()->focusSection(section);
    else if (sectionOfSelected() != section)
        selection::info()->SelectSlide(selection::presentation()->slides()->item(ranges.firstSlide(section) + left - 2), 0);
}

// A cut is a copy followed by a removal, and call.id tells the two apart.
class KCommand_Copy final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (call.id == CmdCut && !canCut())
            return S_FALSE;
        const ClipboardNotice notice(activeDocument(), call.id == CmdCut ? zavDocCopyNotify::Cut : zavDocCopyNotify::Copy);
        if (!notice.isAllowed())
            return E_ACCESSDENIED;
        const HRESULT copying = handOverClipboardData(copied());
        // A failed copy ends a cut here, before anything is removed, so nothing is lost.
        if (FAILED(copying) || call.id != CmdCut)
            return copying;
        // Has to be read before the removal, which changes the selection. It is 0 for anything but
        // slides in a list, and then stayIn() isn't called.
        const int section = !selection::editedText() && listsPages() && showsSlides() ? sectionOfSelected() : 0;
        const HRESULT hr = call.change([] { return removeSelected(true); });
        if (hr == S_OK && section)
            stayIn(section);
        return hr;
    }
    void tell(const CommandCall &call, ICommandItem &item) override { item.setEnabled(hasSelection() && (call.id != CmdCut || canCut())); }
};

// run() turns the command's id into a Wish for paste(), while tell() answers from offer(), which
// remembers the clipboard so that updating the ribbon stays cheap.
class KCommand_Paste final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static Wish wishOf(ULONG id, const QMimeData *data)
    {
        switch (id) {
        case CmdExpandPasteText: return { PasteDefault, PasteMode::PlainText };
        case CmdExpandPasteFormatText: return { PasteDefault, PasteMode::KeepsFormat };
        // Differs from the command above in the design: pasted slides bring theirs along, while
        // words are treated alike.
        case CmdRbPasteSourceFormat: return { PasteDefault, PasteMode::KeepsFormat, PastedDesign::Own };
        case CmdUseDestThemePaste: return { PasteDefault, PasteMode::Usual, PastedDesign::Wished };
        case CmdRbPastePicture: {
            // The best one there is; others would do the same with less. But a drawing would hold whole what bars cover, and what
            // was cropped.
            const bool isFlat = data && (data->data(QStringLiteral("image/svg+xml")).contains("<image") || isSomethingCovered(vynMimeData::copiedShapes(data)));
            // The first drawing offered wins, SVG or metafile. Flat content skips the search and
            // becomes a PNG, as does content that offers neither.
            for (const KPasteSpecItem &offered : isFlat ? std::vector<KPasteSpecItem>() : enumClipboardPasteFormats(data)) {
                if (offered.format == PasteFormatKind::Svg || offered.format == PasteFormatKind::Metafile)
                    return { offered.format == PasteFormatKind::Svg ? PasteSvg : PasteMetafile };
            }
            return { PastePng };
        }
        case CmdPasteEquidistance: {
            Wish wish;
            wish.isEven = true;
            return wish;
        }
        default: return {};
        }
    }
    HRESULT run(const CommandCall &call) override
    {
        if (!answers())
            return S_FALSE;
        const QMimeData *data = getClipboardMimeData(selection::presentation());
        if (!suits(call.id))
            return E_FAIL;
        QElapsedTimer time;
        time.start();
        // The time measured includes questions that people answer during the paste, so a long one
        // needn't mean slow code.
        const HRESULT hr = paste(data, wishOf(call.id, data));
        KxLogger::writeOperation(KVApplication::getInstance()->activePresentation(), QStringLiteral("VYN Paste elapsed: %1ms").arg(time.elapsed()));
        return hr;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Plain Paste stays visible with an empty clipboard and is merely disabled. The special
        // ways disappear when they don't suit.
        item.setVisible(call.id == CmdPaste || suits(call.id));
        // Among slides there is no text to join, and a diagram takes no other looks.
        const bool isText = call.id == CmdExpandPasteText || call.id == CmdExpandPasteFormatText;
        item.setEnabled(suits(call.id) && isTakenHere() && !(isText && selection::activePaneKind() == SorterView)
            && !(call.id == CmdRbPasteSourceFormat && selection::selectionHasSmartArt()));
    }

public:
    /// What lies on the clipboard can be pasted that way.
    static bool suits(ULONG id)
    {
        switch (id) {
        case CmdExpandPasteText: return offer().hasText;
        case CmdRbPasteSourceFormat:
        case CmdUseDestThemePaste: return offer().isOwn;
        // A picture needs a page to lie on, so this isn't offered while a text is edited.
        case CmdRbPastePicture: return offer().hasPicture && !selection::editedText();
        default: return offer().hasAny;
        }
    }
    /// Among slides only slides can be pasted, in notes only words.
    static bool isTakenHere() { return offer().isSilent || canPaste(offer().formats, selection::activePaneKind()); }
    /// People are told when the program that copied doesn't.
    static bool answers()
    {
        // A remembered silence may be over by now. Forgetting it makes the next call of offer()
        // ask the program once more, and only a second silence is reported.
        if (offer().isSilent)
            forget();
        if (!offer().isSilent)
            return true;
        static const NamedText silent { "The program that copied this doesn't answer. Try again later, or copy it anew." };
        KVApplication::getInstance()->showMessageBox(silent.text(), BoxInformation);
        return false;
    }

private:
    // What is known of the present content of the clipboard, filled in at once by offer() and not
    // changed until it is forgotten.
    struct Offer {
        // hasAny is also true for a silent program, so that Paste stays enabled and people can try
        // again. isOwn means that the data has a descriptor this program knows.
        bool hasAny, hasText, hasPicture, isOwn;
        bool isSilent; ///< nobody knows; who pastes asks again
        std::vector<KPasteSpecItem> formats;
    };
    // Empty means that nobody has asked since the last change; forget() empties it and offer()
    // fills it.
    static std::optional<Offer> &known()
    {
        static std::optional<Offer> offer;
        return offer;
    }
    static void forget() { known().reset(); }
    /// Asks the program that copied once for each change: the ribbon wants to know all the time. A program that doesn't
    /// answer holds up the window for seconds with each question, so its list of formats tells the rest.
    static const Offer &offer()
    {
        constexpr int Patience = 3000; // the toolkit's is 5 s
        // Serves for comparison only and is never followed, so it may outlive the presentation.
        static const void *reader = nullptr; // what one presentation may take others may not
        // Connected at the first question, and just once. The command objects are static and built
        // before the application exists, when there is no clipboard to connect to.
        static const auto changes = QObject::connect(QApplication::clipboard(), &QClipboard::dataChanged, forget);
        // The exchange stores the present presentation and returns the one before, so a single
        // line compares and remembers.
        if (std::exchange(reader, selection::presentation()) != selection::presentation())
            forget();
        std::optional<Offer> &offer = known();
        if (!offer) {
            QElapsedTimer time;
            time.start();
            const QMimeData *data = getClipboardMimeData(selection::presentation());
            const QStringList types = data ? data->formats() : QStringList();
            // An empty list that took longer than 3 s counts as silence, a quick one as an empty
            // clipboard. After 4.9 s the program is silent, after 20 ms there is nothing to paste.
            const bool isSilent = types.isEmpty() && time.elapsed() > Patience;
            const auto isPicture = [](const QString &type) { return type.startsWith(QLatin1String("image/")) || type == QLatin1String("application/x-qt-image"); };
            // Without formats the descriptor isn't read, since data may be null then.
            const ContentKind kind = types.isEmpty() ? NothingKnown : readDataDescriptorFromMime(data);
            // A list of files counts as text too, so the command for plain text is offered for
            // copied files.
            const bool hasText = types.contains(QLatin1String("text/plain")) || types.contains(QLatin1String("text/uri-list"));
            // Slides and shapes copied here count as pictures even if no image format is listed.
            offer = Offer { !types.isEmpty() || isSilent, hasText, kind == SlidesCopied || kind == ShapesCopied || std::any_of(types.begin(), types.end(), isPicture),
                kind != NothingKnown, isSilent, enumClipboardPasteFormats(data) };
        }
        return *offer;
    }
};

// A script can name the type in its arguments; otherwise the dialog asks. Both fill the same
// PasteChoice, and paste() doesn't know which of them did.
class KCommand_PasteSpecial final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        if (!KCommand_Paste::answers())
            return S_FALSE;
        PasteChoice choice;
        // A call without arguments and one that lacks this name both give an empty variant.
        const auto given = [&call](const WCHAR *name) { // by a script
            KVariant value;
            return call.arguments && call.arguments->getNamedParam(name, value.put()) == S_OK ? value : KVariant();
        };
        const auto isOn = [&given](const WCHAR *name) { return VariantArg(given(name)).toBool(); };
        // Only a 32-bit integer counts as a type. With any other value the arguments for links and
        // icons are ignored as well.
        if (const KVariant type = given(u"DataType"); type.vt == VT_I4) {
            choice.type = type.lVal;
            choice.object = { isOn(u"Link"), isOn(u"DisplayAsIcon"), given(u"IconFileName").toQString(), VariantArg(given(u"IconIndex")).toLong(),
                given(u"IconLabel").toQString() };
        }
        // A negative type means that nobody has chosen yet. The dialog writes into choice through
        // the pointer, and confirming without a choice ends like cancelling, with S_FALSE.
        if (choice.type < 0 && (runDialog(PasteSpecialDialog, nullptr, &choice) != DialogConfirmed || choice.type < 0))
            return S_FALSE;
        // paste() treats plain text and HTML both as text, so inside an existing text only this
        // mode tells them apart.
        const PasteMode mode = choice.type == PastePlainText ? PasteMode::PlainText : choice.type == PasteHtml ? PasteMode::KeepsFormat : PasteMode::Usual;
        // The clipboard is read after the dialog has closed, so a copy made meanwhile is what gets
        // pasted.
        return paste(getClipboardMimeData(selection::presentation()), { choice.type, mode, PastedDesign::Usual, choice.object });
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(KCommand_Paste::suits(CmdPaste) && KCommand_Paste::isTakenHere()); }
};

// Copies and pastes without handing anything to the clipboard, so what people copied before stays
// there.
class KCommand_Duplicate final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override
    {
        // Owns the data and has to live until paste() has returned.
        const std::unique_ptr<QMimeData> copy = copied();
        const QMimeData *data = contentsFor(selection::presentation(), copy.get());
        Wish wish;
        // Copies of copies go on by the same step, since the new shapes are selected afterwards
        // and remembered as the last ones.
        wish.isEven = true;
        wish.hasOtherDesign = false;
        // Text isn't duplicated; tell() likewise disables the command while one is edited.
        return readDataDescriptorFromMime(data) == TextCopied ? E_FAIL : paste(data, wish, duplicateStep);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(!selection::editedText() && (listsPages() ? !selectedPages().empty() : !selection::shapes().isEmpty()));
    }
};

}

static KCommand_Clear clear({ { "ClearContents", "Clear" } }, NeedsChange);
// Two objects of one class; the plain copy goes without NeedsChange, as it changes nothing in the
// presentation.
static KCommand_Copy cut({ { "Cut", "Cut" } }, NeedsChange), copy({ "Copy" });
// One object serves all seven ways to paste, so a new one needs its name here and a case in
// wishOf() and suits() unless the defaults fit.
static KCommand_Paste paste({ "Paste", "PasteEquidistance", "ExpandPasteText", "ExpandPasteFormatText", "RbPasteSourceFormat", "RbPastePicture", "UseDestThemePaste" }, NeedsChange);
static KCommand_PasteSpecial special({ "PasteSpecial" }, NeedsChange);
static KCommand_Duplicate duplicate({ "Duplicate" }, NeedsChange);
