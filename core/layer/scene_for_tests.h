/*
 * Builds a complete small document, from models through selections to visuals and controls,
 * without a real window. A Document makes its slide at once; add() puts boxes on it, and
 * openPane() makes a context with a root visual and a root control for one view. The factories
 * then supply the visuals and controls below: SlideFactory those of the slide, and the factory of
 * SlideControl those of the boxes. Counters in BoxVisual and Viewport let a test see what was
 * painted or invalidated.
 */
#pragma once
// A small document for tests: one slide with turned, coloured boxes, shown in any number of panes.
#include "core/layer/change_hints.h"
#include "core/layer/layer_control.h"
#include "core/layer/paint_event.h"
#include "core/layer/root_model.h"
#include "core/layer/selection.h"
#include "core/layer/uil_control.h"
#include "core/layer/view.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"

namespace scene {

/// Selects any number of models.
class BoxSelection : public DefaultSingleSubLayerSelection {
public:
    using DefaultSingleSubLayerSelection::DefaultSingleSubLayerSelection;
    int getSelectModelCount() override { return models.size(); }
    AbstractModel *getSelectModel(int index) override { return models.value(index); }
    void clearSelectionContent() override
    {
        // The boxes go first, then the base class empties and leaves the active sub-layer, if
        // there is one.
        models.clear();
        DefaultSingleSubLayerSelection::clearSelectionContent();
    }
    void _selectModelInLeafActiveLayer(AbstractModel *model, int option) override
    {
        // With boxes a and b selected, choosing c leaves only c under ReplaceSelection, and a, b
        // and c under any other option.
        if (option == ReplaceSelection)
            models.clear();
        models.append(model);
        fireSelectionEvent(getLayer(), SelectionJoined, model);
    }
    bool _isModelSelectedSelf(AbstractModel *model) override { return models.contains(model); }
    void _deselectModelSelf(AbstractModel *model) override { models.removeOne(model); }

    QList<AbstractModel *> models;
};

// A coloured rectangle that may be turned about its centre. Only moveTo() gives notice; a test
// that writes the public fields itself tells nobody.
class Box : public AbstractModel {
public:
    Box(const QRectF &place, const QColor &color, double degrees = 0)
        : place(place)
        , color(color)
        , degrees(degrees)
    {
    }
    int getModelType() const override { return ModelType::IndividualShape; }
    void moveTo(const QRectF &to)
    {
        // The first notice goes out while place still holds the old rectangle, the second when it
        // holds the new one, so the assignment has to stay between them.
        notifyModelChanging(ChangeHint::Anchor);
        place = to;
        notifyModelChanged(ChangeHint::Anchor);
    }
    QRectF place; ///< twips of the slide
    QColor color;
    double degrees;
};

// Paints a Box as an upright rectangle and leaves the turning to transformSpecific(). The model
// must be a Box, as box() casts without a check.
class BoxVisual : public DefaultVisual {
public:
    using DefaultVisual::DefaultVisual;
    Box *box() const { return static_cast<Box *>(getModel()); }
    QTransform transformSpecific(int parts) const override
    {
        const QPointF c = rect().center();
        // Moves the centre to the origin, turns, and moves it back; the transform of the base
        // class is applied last. For a box of 200 by 100 at the origin, turned by 90 degrees, the
        // corner (0, 0) becomes (-100, -50), then (50, -100), and ends at (150, -50).
        return QTransform::fromTranslate(-c.x(), -c.y()) * QTransform().rotate(box()->degrees)
            * QTransform::fromTranslate(c.x(), c.y()) * DefaultVisual::transformSpecific(parts);
    }
    void doPaint(zpt::PainterExt *painter, const KDrawingEnvParam &) override
    {
        painter->painter()->fillRect(rect(), box()->color);
        // Lets a test tell whether this box was painted again or left alone.
        ++paints;
    }
    ZavHitTest hitTestSelf(const QPointF &, bool) override { return { HitShapeBody, HitShape, box(), nullptr }; }
    int paints = 0;
};

// Model and layer in one object, so it hands itself to DefaultLayer as the layer's own model. Its
// selections are of the kind that can hold boxes.
class Slide : public AbstractModel, public DefaultLayer {
public:
    Slide()
        : DefaultLayer(static_cast<AbstractModel *>(this))
    {
    }
    int getModelType() const override { return ModelType::Slide; }
    int getLayerType() const override { return LayerType::Slide; }
    AbstractSelection *createSelection(int id) override { return new BoxSelection(id); }
};

class SlideVisual : public DefaultVisual {
public:
    using DefaultVisual::DefaultVisual;
    QRectF rect() const override { return { 0, 0, 14400, 10800 }; }
    void updateChildGeometry(AbstractVisual *child) override
    {
        // A box visual takes its geometry from the place of its model, so each child must be a
        // BoxVisual. The call without a child is left to the base class.
        if (child)
            child->setGeometry(static_cast<BoxVisual *>(child)->box()->place);
        else
            DefaultVisual::updateChildGeometry(nullptr);
    }
    // Names no model, unlike the hit on a box, so a test can tell the bare slide from a box.
    ZavHitTest hitTestSelf(const QPointF &, bool) override { return { 0, HitSlide, nullptr, nullptr }; }
};

class SlideControl : public DefaultLayerControl {
public:
    using DefaultLayerControl::DefaultLayerControl;
    AbstractVisualFactory *getVisualFactory() override
    {
        struct Factory : AbstractVisualFactory {
            AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override
            {
                // Whatever is not a slide is taken for a box; another kind of model would break
                // the cast in BoxVisual::box().
                if (model->getModelType() != ModelType::Slide)
                    return new BoxVisual(context);
                auto *visual = new SlideVisual(context);
                visual->setGeometry({ 0, 0, 14400, 10800 });
                return visual;
            }
        };
        // One factory serves all the controls, which is possible because it keeps no state.
        static Factory factory;
        return &factory;
    }
};

/// Remembers what it was asked to repaint.
class Viewport : public zbase::KFakeUnknown<KViewportServiceBase> {
public:
    HRESULT DPtoLP(POINT *, int) override { return E_FAIL; }
    HRESULT LPtoDP(POINT *, int) override { return E_FAIL; }
    HRESULT GetViewRect(QRect *) override { return E_FAIL; }
    HRESULT PreparePainter(zpt::PainterExt *, int) override { return S_OK; }
    HRESULT Invalidate(const QRect *, int flags) override
    {
        // Adds one only if flags is exactly InvalidateDirtyRegions; other invalidations succeed
        // uncounted.
        collections += flags == InvalidateDirtyRegions;
        return S_OK;
    }
    HRESULT GetZoom(float *) override { return S_OK; }
    HRESULT SetZoom(float) override { return S_OK; }
    int collections = 0;
};

class RootVisual : public AbstractVisual {
public:
    using AbstractVisual::AbstractVisual;
    // From twips to pixels at 96 to the inch: the slide of 14400 by 10800 becomes 960 by 720.
    QTransform transform() const override { return QTransform::fromScale(96.0 / 1440, 96.0 / 1440); }
    QRectF rect() const override { return { 0, 0, 20000, 20000 }; }
};

class RootControl : public AbstractLayerControl {
public:
    using AbstractLayerControl::AbstractLayerControl;
    ~RootControl() override
    {
        // The root control owns both its uil and its context. The uil goes first, while the
        // context is still there; it may be null.
        delete uil;
        delete m_context;
    }
    LayerUilControl *getUilControl() override { return uil; }
    IKViewportService *getViewPortService() override { return &viewport; }
    AbstractVisualFactory *getVisualFactory() override { return factory; }

    Viewport viewport;
    LayerUilControl *uil = nullptr;
    AbstractVisualFactory *factory = nullptr;
};

/// The factory of the slide level; tests may exchange the class of its control.
template <class Control = SlideControl> struct SlideFactory : AbstractVisualFactory {
    AbstractVisual *createNormalVisual(AbstractModel *, AbstractContext *context) override
    {
        auto *visual = new SlideVisual(context);
        visual->setGeometry({ 0, 0, 14400, 10800 });
        return visual;
    }
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override
    {
        return new Control(layer, context);
    }
};

// The root of the test document. The panes point to its factory, so they must not use it once the
// document is gone.
template <class Control = SlideControl> class Document : public AbstractRootModel {
public:
    Document() { slide = adopt(this, new Slide); }
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }

    Box *add(const QRectF &place, const QColor &color, double degrees = 0)
    {
        return adopt(static_cast<AbstractModel *>(slide), new Box(place, color, degrees));
    }
    // Each call allots a context of its own, so several panes may be opened with one selDescriptor
    // and then share a selection id.
    RootControl *openPane(int selDescriptor)
    {
        AbstractContext *context = allotContext(selDescriptor, SlideView);
        auto *control = new RootControl(this, context);
        // Set before the control is added, so that it can already supply the factory from then on.
        control->factory = &factory;
        addVisual(context, new RootVisual(context));
        addControl(context, control);
        return control;
    }

    Slide *slide;
    SlideFactory<Control> factory;
};

}
