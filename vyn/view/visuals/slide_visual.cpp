/*
 * Joins the model of a slide with its visuals in one pane: it finds the background and the shapes
 * in the pane's context, works out where the page lies and gathers what became dirty. Master and
 * layout have visuals and contexts of their own, so follow() tells their context which slide they
 * are painted for, and unfollow() takes that back afterwards. For the same reason
 * calcDirtyRegion() has to ask their layers itself, and it remembers in m_shown which layers were
 * there the last time.
 */
#include "vyn/view/visuals/slide_visual.h"

#include "core/layer/context.h"
#include "core/layer/layer_control.h"
#include "core/layer/layer_types.h"
#include "core/layer/model.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_frame_visual.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_context.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/container_visuals.h"
#include "vyn/view/visuals/document_visual.h"

ISlideBase *SlideVisual::getCoreSlide() const
{
    return static_cast<SlideLayer *>(getModel())->getSlide();
}

VynShapeTreeVisual *SlideVisual::shapesOf(ISlideBase *slide) const
{
    VynShapeTree *tree = slide ? slide->getShapeTree() : nullptr;
    return tree ? static_cast<VynShapeTreeVisual *>(tree->getVisual(getContext())) : nullptr;
}

VynShapeTreeVisual *SlideVisual::getShapeTreeVisual() const
{
    return shapesOf(getCoreSlide());
}

AbstractVisual *SlideVisual::getBackgroundVisual() const
{
    VynBackground *background = getCoreSlide()->getEffectiveBackground();
    return background ? background->getVisual(getContext()) : nullptr;
}

QList<AbstractVisual *> SlideVisual::layers(std::initializer_list<AbstractVisual *> visuals)
{
    QList<AbstractVisual *> list;
    for (AbstractVisual *visual : visuals) {
        if (visual)
            list.append(visual);
    }
    return list;
}

QList<AbstractVisual *> SlideVisual::getHittestSubVisuals() const
{
    return layers({ getShapeTreeVisual() });
}

MasterSlideContext *SlideVisual::masterContextOf(ISlideBase *slide) const
{
    SlideLayer *layer = slide ? slide->getSlideLayer() : nullptr;
    AbstractLayerControl *control = layer ? layer->getLayerControl(getContext()) : nullptr;
    // Null for a missing slide, and for one whose context in this pane is no MasterSlideContext;
    // follow() and unfollow() then do nothing.
    return control ? dynamic_cast<MasterSlideContext *>(control->getContext()) : nullptr;
}

static void layOutTextsAnew(AbstractVisual *visual)
{
    // Nothing moves: the text gets the geometry that it already has, only to be laid out again.
    if (auto *text = dynamic_cast<drawing::AbstractTextframeVisual *>(visual))
        text->updateGeometry(text->geometry());
    for (AbstractVisual *part : visual->getSubVisuals())
        layOutTextsAnew(part);
}

void SlideVisual::follow(ISlideBase *master)
{
    MasterSlideContext *context = masterContextOf(master);
    if (!context)
        return;
    // Has to come before isLookChanged(), so that the master is asked with the present slide in
    // place. Its texts are laid out again only if the look did change.
    context->setFollowedContext(static_cast<SlideContext *>(getContext()));
    AbstractVisual *shapes = context->isLookChanged() ? shapesOf(master) : nullptr;
    if (shapes)
        layOutTextsAnew(shapes);
}

void SlideVisual::unfollow(ISlideBase *master)
{
    if (MasterSlideContext *context = masterContextOf(master))
        context->clearFollowedContext();
}

// ------------------------------------------------------------------------------------------------------------ geometry

QRectF SlideVisual::rect() const
{
    return { QPointF(), getSlideSizeF(getCoreSlide()->getPresentation()) };
}

QRectF SlideVisual::geometry() const
{
    const auto *context = static_cast<const SlideContext *>(getContext());
    ISlideBase *above = context->getSlide();
    // True for a master or layout shown under another slide: it lies where that slide lies. The
    // visual asked next belongs to the context's own slide, for which this test fails, so the
    // detour ends after one step.
    if (above && above != getCoreSlide()) {
        const AbstractVisual *followed = above->getSlideLayer()->getVisual(getContext());
        return followed ? followed->geometry() : QRectF();
    }
    const AbstractVisual *top = this;
    while (const AbstractVisual *parent = top->getSupVisual())
        top = parent;
    QRectF place;
    const auto *document = dynamic_cast<const VynAbstractDocumentVisual *>(top);
    // The place is stored first and then read back from the base. If there is no document visual
    // on top, or it finds no place, the geometry stored last is returned.
    if (document && document->calcSlideGeometry(this, &place))
        const_cast<SlideVisual *>(this)->setGeometry(place);
    return DefaultVisual::geometry();
}

void SlideVisual::updateChildGeometry(AbstractVisual *child)
{
    // A child gets the whole page, so the layers lie exactly on top of one another.
    if (child)
        child->setGeometry(rect());
    else
        DefaultVisual::updateChildGeometry(nullptr);
}

// --------------------------------------------------------------------------------------------------- what became dirty

void SlideVisual::markRedrawDirty(RedrawHint hint)
{
    if (hint != RedrawBound)
        onRedrawNotify(hint);
}

QRectF SlideVisual::calcDirtyRegion()
{
    // Master and layout are no children of the slide, though they show through it.
    bool beneath = false;
    for (AbstractVisual *layer : getSubVisuals()) {
        if (layer->getSupVisual() == this || !layer->isDirty())
            continue;
        beneath = true;
        // The returned area is not used; the one around the page at the end stands for it.
        layer->calcDirtyRegion();
    }
    // Another layout or background was there before, and is clean.
    const QList<AbstractVisual *> now = getSubVisuals();
    // Compares the layers and their order with those of the last call, so a swapped layout counts
    // even if nothing in it is dirty.
    beneath |= now != m_shown;
    m_shown = now;
    const QRectF own = DefaultVisual::calcDirtyRegion();
    // Their pictures may hang out of the page.
    const QRectF page = rect();
    // The page grows by its own size on each side: one of 960 by 540 gives 2880 by 1620, starting
    // at (-960, -540). If nothing beneath changed, the slide's own area is enough.
    return beneath ? own | page.adjusted(-page.width(), -page.height(), page.width(), page.height()) : own;
}

// ------------------------------------------------------------------------------------------------------------ painting

void SlideVisual::renderSelf(zpt::PainterExt *painter, const KDrawingEnvParam *environment)
{
    ISlideBase *slide = getCoreSlide();
    if (auto *notes = dynamic_cast<INotesPage *>(slide))
        RestTextFilter(notes->slide());
    else
        RestTextFilter(slide);
    DefaultVisual::renderSelf(painter, environment);
}
