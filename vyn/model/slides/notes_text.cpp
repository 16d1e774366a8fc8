#include "vyn/model/slides/notes_text.h"

#include "core/drawing/shape.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"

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
