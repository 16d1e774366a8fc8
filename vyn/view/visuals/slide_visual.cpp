#include "vyn/view/visuals/slide_visual.h"

#include "core/drawing/renderer.h"
#include "core/layer/context.h"
#include "core/layer/layer_control.h"
#include "core/layer/layer_types.h"
#include "core/layer/model.h"
#include "core/layer/paint_event.h"
#include "core/paint/painter_ext.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_context.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/container_visuals.h"
#include "vyn/view/visuals/document_visual.h"
#include "vyn/view/visuals/shape_visual.h"

using drawing::EmulatePiece;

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
    return control ? dynamic_cast<MasterSlideContext *>(control->getContext()) : nullptr;
}

void SlideVisual::follow(ISlideBase *master)
{
    if (MasterSlideContext *context = masterContextOf(master))
        context->setFollowedContext(static_cast<SlideContext *>(getContext()));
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
    if (above && above != getCoreSlide()) {
        const AbstractVisual *followed = above->getSlideLayer()->getVisual(getContext());
        return followed ? followed->geometry() : QRectF();
    }
    const AbstractVisual *top = this;
    while (const AbstractVisual *parent = top->getSupVisual())
        top = parent;
    QRectF place;
    const auto *document = dynamic_cast<const VynAbstractDocumentVisual *>(top);
    if (document && document->calcSlideGeometry(this, &place))
        const_cast<SlideVisual *>(this)->setGeometry(place);
    return DefaultVisual::geometry();
}

void SlideVisual::updateChildGeometry(AbstractVisual *child)
{
    if (child)
        child->setGeometry(rect());
    else
        DefaultVisual::updateChildGeometry(nullptr);
}

QRectF SlideVisual::getShapesBound() const
{
    QRectF bounds = rect();
    const VynShapeTreeVisual *shapes = getShapeTreeVisual();
    if (!shapes)
        return bounds;
    for (const AbstractVisual *shape : shapes->getSubVisuals())
        bounds |= shape->boundingRectInLayer(getLayerControl(), 1);
    return bounds;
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
        layer->calcDirtyRegion();
    }
    const QRectF own = DefaultVisual::calcDirtyRegion();
    return beneath ? own | rect() : own;
}

// ------------------------------------------------------------------------------------------------------------ painting

HRESULT SlideVisual::paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment)
{
    return DefaultVisual::paint(painter, environment);
}

void SlideVisual::renderSelf(zpt::PainterExt *painter, const KDrawingEnvParam *environment)
{
    ISlideBase *slide = getCoreSlide();
    if (auto *notes = dynamic_cast<INotesPage *>(slide))
        RestTextFilter(notes->slide());
    else
        RestTextFilter(slide);

    KDrawingEnvParam output = environment ? *environment : KDrawingEnvParam();
    if (drawing::IsPdfEngine(painter)) {
        output.pdf = true;
        output.pdfBase = painter->transform();
    }
    if (drawing::IsPrinting(painter) && !output.pdf)
        print(painter, output);
    else
        DefaultVisual::renderSelf(painter, &output);
}

namespace {

/// Finds what may have to be printed as a picture: groups as a whole where effects lie on all of their members.
class PieceCollector {
public:
    PieceCollector(VisualPaintEvent *event, const KDrawingEnvParam &environment)
        : m_event(event)
        , m_environment(environment)
        , m_toDevice(event->painter()->combinedTransform())
        , m_device(0, 0, event->painter()->device()->width(), event->painter()->device()->height())
    {
    }

    void collect(AbstractVisual *visual)
    {
        if (visual->visible() && paintsSomething(visual)) {
            const bool group = visual->getModel()->getModelType() == ModelType::GroupShape;
            if (!group || visual->needEmulation(m_environment))
                append(visual);
            if (group && visual->needEmulation(m_environment))
                return;
        }
        for (AbstractVisual *child : visual->getSubVisuals()) {
            if (m_event->enter(child) != S_OK)
                continue;
            child->onPaintBegin(m_event);
            collect(child);
            child->onPaintEnd(m_event);
            m_event->leave(child);
        }
    }

    QVector<EmulatePiece> pieces;

private:
    bool paintsSomething(AbstractVisual *visual) const
    {
        switch (visual->getModel()->getModelType()) {
        case ModelType::Background:
        case ModelType::GroupShape:
        case ModelType::Table: return true;
        case ModelType::IndividualShape: {
            const auto *shape = dynamic_cast<const VynIndividualShapeVisual *>(visual);
            return shape && shape->needPaint(m_environment);
        }
        default: return false;
        }
    }
    void append(AbstractVisual *visual)
    {
        constexpr double Grow = 10;
        // The event's transforms are those of the painter's world; the page units come on top.
        const QTransform page = m_event->painter()->transform().inverted() * m_toDevice;
        const QRectF area = (m_event->transStack().top() * page).mapRect(visual->boundingRectSelf(1));
        if (area.intersects(m_device))
            pieces.append({ visual, area.adjusted(-Grow, -Grow, Grow, Grow).toAlignedRect() });
    }

    VisualPaintEvent *m_event;
    const KDrawingEnvParam &m_environment;
    QTransform m_toDevice;
    QRectF m_device;
};

}

void SlideVisual::print(zpt::PainterExt *painter, const KDrawingEnvParam &environment)
{
    zpt::GraphicsStorer state(painter->painter());
    painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    drawing::EmulatePaintEvent event(painter, rect());
    event.setDrawEnvParam(environment);
    event.transStack().push(painter->transform());

    PieceCollector collector(&event, environment);
    onPaintBegin(&event);
    collector.collect(this);
    onPaintEnd(&event);
    // The background lies below everything: it alone is no reason to print pictures.
    const auto needs = [&](const EmulatePiece &piece) { return piece.visual->needEmulation(environment); };
    const QVector<EmulatePiece> &pieces = collector.pieces;
    if (pieces.size() >= 2 && std::any_of(pieces.begin() + 1, pieces.end(), needs))
        event.emulatePaint(this, pieces);
    else
        event.routeToNoEmulation(this);
}
