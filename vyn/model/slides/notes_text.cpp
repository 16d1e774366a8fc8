/*
 * Finds the text of a slide's notes and copies it to another slide. copyNotesText lets notesIn
 * choose the source's text, by a rule that depends on the presentation of the copy, and has
 * notesText make the place for it. The words then go over, followed by either the rest of the
 * formatting or a reset of raised letters and ids.
 */
#include "vyn/model/slides/notes_text.h"

#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_copy.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

AbstractTextStream *notesText(ISlide *slide, bool create)
{
    INotesPage *page = slide->getNotesPage();
    if (page && create) {
        // The first notes come with all that their master shows, such as the picture of the slide.
        if (!page->getShapeTree()->getChildCount())
            page->createPlaceholdersFromMaster();
        page->ensureNotesBody();
    }
    zbase::tv_stdptr<IKShape> shape;
    if (!page || FAILED(page->getNotesTextShape(shape.put())))
        return nullptr;
    drawing::AbstractTextFrame *frame = drawing::shapeOf(shape.get())->textFrame();
    return !frame ? nullptr : create ? frame->ensureTextStream() : frame->textstream();
}

// Also false when the drawing data manager can't be had.
bool takesOnlySeenNotes(IPresentation *presentation)
{
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    return SUCCEEDED(presentation->getDrawingDataManager(data.put())) && drawing::linkFolderOf(data->pictureStore()).mayGoBack();
}

/// Its place for them, or the longest other text: in old presentations they may stand in any box, which nobody sees before.
static VynIndividualShape *notesIn(INotesPage *page, bool onlySeen)
{
    const auto lengthOf = [](VynIndividualShape *shape) {
        const drawing::AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
        // Five letters and the mark have length 6 and count as 5; a missing text counts as 0, like
        // an empty one.
        return frame && frame->hasText() ? frame->textstream()->GetLength() - 1 : 0; // without the last mark
    };
    VynIndividualShape *found = GetPlaceholderShape(page, PlaceholderBody);
    if (lengthOf(found))
        return found;
    if (onlySeen)
        return nullptr;
    for (drawing::AbstractShape *each : collectSlideShapes(page, [](drawing::AbstractShape *shape) { return !isHeaderFooterPlaceholder(shape); })) {
        // Strictly longer, so the first of several equally long texts wins; an empty or missing
        // body starts at 0.
        if (auto *shape = dynamic_cast<VynIndividualShape *>(each); lengthOf(shape) > lengthOf(found))
            found = shape;
    }
    return lengthOf(found) ? found : nullptr;
}

// The source is looked at before notesText(copy, true) is called, as that adds placeholders:
// without words to copy, the copy's page stays as it is.
void copyNotesText(ISlide *source, ISlide *copy, bool isOfStrangers)
{
    INotesPage *page = source ? source->getNotesPage() : nullptr;
    const VynIndividualShape *words = page ? notesIn(page, takesOnlySeenNotes(copy->getPresentation())) : nullptr;
    if (!words || !notesText(copy, true))
        return;
    // Looked up only now, since notesText may just have made it.
    VynIndividualShape *own = GetPlaceholderShape(copy->getNotesPage(), PlaceholderBody);
    if (!copyPlaceholderText(words, own))
        return;
    if (!isOfStrangers) {
        completeCopy(words->textFrame(), own->textFrame());
        return;
    }
    zav::KPropertyBagRef others(getDefaultTextPropTable()); // raised letters would stand on the slide's picture above
    others.set(Chp::Actions, 0);
    others.set(Chp::Position, 0);
    AbstractTextStream *text = own->textFrame()->textstream();
    // The range spans the whole text, so the two properties set above apply to every letter,
    // whatever the source had.
    text->SetTextProp({ 0, text->GetLength() }, others.get(), TxRemoveIds, 0, 0, nullptr);
}
