/*
 * Lists for each kind of slide the layers that it shows: the background, then the shapes of the
 * slides that it follows, and its own shapes last. Notes in the pane have only their own shapes. A
 * layer may be null, as layers() leaves those out, so a slide without a layout simply has fewer.
 * Shapes of a followed slide belong to that slide and not to the one on view; kinds that show them
 * call follow() when painting begins and unfollow() when it ends, and the two must stay paired.
 */
#include "vyn/view/visuals/slide_kind_visuals.h"

#include "core/drawing/shape.h"
#include "core/layer/context.h"
#include "core/layer/input.h"
#include "core/layer/model.h"
#include "core/layer/root_model.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/container_visuals.h"

// -------------------------------------------------------------------------------------------------------------- slides

ISlideBase *NormalSlideVisual::layout() const
{
    return getCoreSlide()->getFollowedSlide();
}

// Two steps up: from the slide to its layout, and from there to the master. Null if either is
// missing.
ISlideBase *NormalSlideVisual::master() const
{
    ISlideBase *followed = layout();
    return followed ? followed->getFollowedSlide() : nullptr;
}

QList<AbstractVisual *> NormalSlideVisual::getSubVisuals() const
{
    ISlideBase *slide = getCoreSlide(), *followed = layout();
    if (!slide->displayMasterShapes())
        return layers({ getBackgroundVisual(), getShapeTreeVisual() });
    // The slide's own flag hides layout and master together, that of the layout only the master.
    // With the first on and the second off, the list is background, shapes of the layout, shapes
    // of the slide.
    return layers({ getBackgroundVisual(), followed && followed->displayMasterShapes() ? shapesOf(master()) : nullptr,
        shapesOf(followed), getShapeTreeVisual() });
}

QList<AbstractVisual *> NormalSlideVisual::getHittestSubVisuals() const
{
    const int view = getContext()->getLayoutType();
    if (view != NotesView && view != PresenterNotesView)
        return SlideVisual::getHittestSubVisuals();
    // In both notes views only the notes page can be hit. Without one the list is empty, so the
    // slide itself does not take the hit.
    INotesPage *notes = static_cast<ISlide *>(getCoreSlide())->getNotesPage();
    return layers({ notes ? notes->getSlideLayer()->getVisual(getContext()) : nullptr });
}

void NormalSlideVisual::onPaintBegin(VisualPaintEvent *)
{
    follow(layout());
    follow(master());
}

void NormalSlideVisual::onPaintEnd(VisualPaintEvent *)
{
    // Looks both up again, so they have to be the same as in onPaintBegin() for each context to be
    // cleared.
    unfollow(layout());
    unfollow(master());
}

// ------------------------------------------------------------------------------------------------- masters and layouts

QList<AbstractVisual *> MasterLayoutVisual::getSubVisuals() const
{
    ISlideBase *layout = getCoreSlide();
    return layers({ getBackgroundVisual(),
        layout->displayMasterShapes() ? shapesOf(layout->getFollowedSlide()) : nullptr, getShapeTreeVisual() });
}

void MasterLayoutVisual::onPaintBegin(VisualPaintEvent *)
{
    follow(getCoreSlide()->getFollowedSlide());
}

void MasterLayoutVisual::onPaintEnd(VisualPaintEvent *)
{
    unfollow(getCoreSlide()->getFollowedSlide());
}

QList<AbstractVisual *> MasterSlideVisual::getSubVisuals() const
{
    return layers({ getBackgroundVisual(), getShapeTreeVisual() });
}

QRectF NotesPageMasterSlideVisual::rect() const
{
    return { QPointF(), getNotesPageSize(getCoreSlide()->getPresentation()) };
}

// --------------------------------------------------------------------------------------------------------------- notes

QList<AbstractVisual *> NotepageSlideVisual::getSubVisuals() const
{
    return layers({ getShapeTreeVisual() });
}

AbstractModel *NotepageSlideVisual::notesText() const
{
    zbase::tv_stdptr<IKShape> shape;
    static_cast<INotesPage *>(getCoreSlide())->getNotesTextShape(shape.put());
    // Null if the page has no shape for the notes; hasText() and isEdit() then answer false.
    return shape ? shape->coreShape() : nullptr;
}

bool NotepageSlideVisual::hasText() const
{
    auto *shape = static_cast<drawing::AbstractShape *>(notesText());
    return shape && !shapeText(shape).isEmpty();
}

bool NotepageSlideVisual::isEdit() const
{
    AbstractModel *shape = notesText();
    // The visual of this context is asked, so editing the same notes in another pane does not
    // count.
    auto *visual = shape ? dynamic_cast<drawing::ShapeVisual *>(shape->getVisual(getContext())) : nullptr;
    const drawing::AbstractTextframeVisual *text = visual ? visual->textFrameVisual() : nullptr;
    return text && text->isTextEditState();
}

AbstractVisual *NotesPageViewSldVisual::getSupVisual() const
{
    AbstractRootModel *document = getModel()->getRoot();
    // SlideVisual::geometry() climbs by this to the visual of the document, which can then place
    // the page without a slide in between.
    return document ? document->getVisual(getContext()) : nullptr;
}

QRectF NotesPageViewSldVisual::rect() const
{
    return { QPointF(), getNotesPageSize(getCoreSlide()->getPresentation()) };
}

QList<AbstractVisual *> NotesPageViewSldVisual::getSubVisuals() const
{
    ISlideBase *notes = getCoreSlide();
    return layers({ getBackgroundVisual(), notes->displayMasterShapes() ? shapesOf(notes->getFollowedSlide()) : nullptr,
        getShapeTreeVisual() });
}

void NotesPageViewSldVisual::onPaintBegin(VisualPaintEvent *)
{
    follow(getCoreSlide()->getFollowedSlide());
}

void NotesPageViewSldVisual::onPaintEnd(VisualPaintEvent *)
{
    unfollow(getCoreSlide()->getFollowedSlide());
}
