/*
 * Turns what is selected in a window into script objects for slides, masters, text, shapes and
 * table cells, and cuts, copies or deletes it. The range getters read the selection at the time of
 * the call and fail with E_FAIL when it is of another kind. Shapes go through rangeOnPage, and
 * cells through the shape range and its table. The three commands first offer the selection to
 * withPages and leave whatever is not a selection of pages to KVSelection.
 */
#include "vyn/automation/presentation/script_selection.h"

#include "core/drawing/group_shape.h"
#include "core/text/text_selection.h"
#include "vyn/api/interfaces/masters.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/slides/masters/master_objects.h"
#include "vyn/automation/slides/slide_objects.h"
#include "vyn/automation/tables/table_object.h"
#include "vyn/automation/text/text_range.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

using zbase::tv_stdptr;

HRESULT ScriptSelection::get_SlideRange(vynoldapi::SlideRange **result)
{
    const std::vector<ISlide *> slides = GetSelectedSlides();
    const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(document());
    return slides.empty() || !presentation
        ? E_FAIL
        : createSlideRange(presentation.get(), { slides.begin(), slides.end() }, result);
}

HRESULT ScriptSelection::get_MasterRange(vynoldapi::GeneralMasterRange **result)
{
    const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(document());
    const std::vector<IMasterBase *> masters = GetSelectedMasters();
    return masters.empty() || !presentation ? E_FAIL : createMasterRange(presentation.get(), masters, result);
}

HRESULT ScriptSelection::get_TextRange(vynoldapi::TextRange **result)
{
    AbstractLayer *layer = GetSelectionType() == TextSelected ? innermostLayer() : nullptr;
    // Takes only a selection that exists already, so asking for the range does not create one in
    // the layer.
    auto *selected =
        layer ? dynamic_cast<drawing::TextSelection *>(layer->getSelectionNoCreate(selectionKey())) : nullptr;
    if (!result || !selected)
        return result ? E_FAIL : E_INVALIDARG;
    // Ranges of their own: the selection goes on.
    std::vector<TextPiece> pieces;
    // A selection can consist of several parts, and each becomes a piece with a text range of its
    // own. If one cannot be made, the pieces so far are dropped and that failure is returned.
    for (const TxPart &part : static_cast<AbstractTextStream *>(selected->GetTextStream())->partsOf(selected->range())) {
        tv_stdptr<IKTextRange> text;
        const HRESULT hr = _TxCreateTextRange(part.text, part.range, text.put());
        if (FAILED(hr))
            return hr;
        pieces.emplace_back(text.get());
    }
    return pieces.empty() ? E_FAIL : CreateTextRange(this, TextTarget(std::move(pieces)), result);
}

/// Macros go from a selected shape to its slide.
static HRESULT rangeOnPage(IKDocument *document, const QList<drawing::AbstractShape *> &shapes, vynoldapi::ShapeRange **result)
{
    const auto presentation = zbase::queryInterface<vynoldapi::_Presentation>(document);
    tv_stdptr<IKCoreObject> page;
    // The first shape names the page for all, so the list must not be empty and its shapes have to
    // share a page. Both callers test for an empty list.
    const HRESULT hr = createPageObject(presentation.get(), getSlideBase(shapes.first()), page.put());
    return FAILED(hr) ? hr : createShapeRangeObject(page.get(), rangeOf(shapes).get(), result);
}

HRESULT ScriptSelection::get_ShapeRange(vynoldapi::ShapeRange **result)
{
    QList<drawing::AbstractShape *> whole;
    for (drawing::AbstractShape *shape : selectedShapes()) {
        // Climbs until the shape has no parent, as groups can lie within groups. With A and B of
        // group G and a free shape C selected, A and B both lead to G, which is added once: the
        // range is G and C.
        while (shape->isChildShape())
            shape = shape->parentGroup();
        if (!whole.contains(shape))
            whole.append(shape);
    }
    return whole.isEmpty() ? E_FAIL : rangeOnPage(document(), whole, result);
}

HRESULT ScriptSelection::get_ChildShapeRange(vynoldapi::ShapeRange **result)
{
    const QList<drawing::AbstractShape *> shapes = selectedShapes();
    // The first shape answers for the whole selection. Unlike get_ShapeRange, the members go into
    // the range themselves, not their group.
    const bool areMembers = !shapes.isEmpty() && shapes.first()->isChildShape();
    return areMembers ? rangeOnPage(document(), shapes, result) : E_FAIL;
}

HRESULT ScriptSelection::get_CellRange(vynoldapi::CellRange **result)
{
    const QList<drawing::AbstractShape *> shapes = selectedShapes();
    // Cells can be meant only when exactly one shape is selected and it is a table.
    auto *graphic = shapes.size() == 1 ? dynamic_cast<objtable::TableGraphic *>(shapes.first()->getGraphicData()) : nullptr;
    tv_stdptr<vynoldapi::ShapeRange> range;
    tv_stdptr<vynoldapi::Table> table;
    // From here each step runs only if the one before succeeded, and hr carries the first failure
    // to the end.
    HRESULT hr = graphic && hasSelectedCells(graphic) ? get_ShapeRange(range.put()) : E_FAIL;
    if (SUCCEEDED(hr))
        hr = range->get_Table(table.put());
    // Success implies that graphic is not null, because the test above includes it.
    const KObjTableCellRange cells = SUCCEEDED(hr) ? meantCells(graphic) : KObjTableCellRange();
    return SUCCEEDED(hr) ? table->GetCellRange(cells.firstRow, cells.endRow, cells.firstCol, cells.endCol, result) : hr;
}

HRESULT ScriptSelection::ShapeRange(oldapi::ZavShapeRange **out)
{
    // A variable of the derived type, so that the assignment converts it to the base interface. It
    // begins as null, which is what out receives if no range was made.
    vynoldapi::ShapeRange *range = nullptr;
    const HRESULT hr = get_ShapeRange(&range);
    *out = range;
    return hr;
}

HRESULT ScriptSelection::ChildShapeRange(oldapi::ZavShapeRange **out)
{
    vynoldapi::ShapeRange *range = nullptr;
    const HRESULT hr = get_ChildShapeRange(&range);
    *out = range;
    return hr;
}

/// Slides, masters and layouts answer for themselves: commands go by the pane that people work in.
template <class Do> static HRESULT withPages(ScriptSelection *selection, Do &&act)
{
    tv_stdptr<vynoldapi::SlideRange> slides;
    tv_stdptr<vynoldapi::GeneralMasterRange> masters;
    // NotHandled is told apart from real failures: it means that no pages are selected and the
    // caller should go on by itself.
    if (selection->GetSelectionType() != SlidesSelected)
        return NotHandled;
    // A selection of slides may hold masters or layouts instead, so without a slide range the
    // masters are tried. If both fail, the failure of the masters is returned.
    if (SUCCEEDED(selection->get_SlideRange(slides.put())))
        return act(slides.get());
    const HRESULT hr = selection->get_MasterRange(masters.put());
    return FAILED(hr) ? hr : act(masters.get());
}

HRESULT ScriptSelection::Cut()
{
    // The parameter is auto because the same function is called with a range of slides or one of
    // masters.
    const HRESULT hr = withPages(this, [](auto *range) { return range->Cut(); });
    // Only NotHandled goes on to the base class. A failed cut of slides is reported as it is, and
    // not tried a second time in another way.
    return hr == NotHandled ? KVSelection::Cut() : hr;
}

HRESULT ScriptSelection::Copy()
{
    const HRESULT hr = withPages(this, [](auto *range) { return range->Copy(); });
    return hr == NotHandled ? KVSelection::Copy() : hr;
}

HRESULT ScriptSelection::Delete()
{
    const HRESULT hr = withPages(this, [](auto *range) { return range->Delete(); });
    return hr == NotHandled ? KVSelection::Delete() : hr;
}
