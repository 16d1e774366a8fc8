/*
 * Draws one shape as a stack of layers, each with a stage that decides when its turn comes. The
 * renderer asks the model for paths, fill, line, effects and placement, adds the layers these call
 * for before the first drawing or measuring, and runs those within a range of stages on a given
 * painter. Effect and overlay layers need the look of the shape itself, so they come back to the
 * renderer with another painter and a range of their own. The target's painter, the flag for
 * drawing the body and the kept effects are shared by such nested runs.
 */
#include "core/drawing/renderer.h"

#include "core/drawing/camera.h"
#include "core/drawing/effect_painter.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/look_image.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/relief_painter.h"
#include "core/drawing/text_face.h"
#include "core/paint/page_device.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"

#include <QPainter>
#include <QScopedValueRollback>

#include <algorithm>

namespace drawing {

namespace {

/// Twips around letters for lines through and below them.
constexpr double TextMargin = 40;

/// Items that claim neither fill nor line stand for something that is painted elsewhere, such as the cells of a table.
bool isPlaceholderItem(const PainterPathItem &item)
{
    return !item.fill && !item.stroke;
}

QPainterPath joined(const PathItemList &items)
{
    QPainterPath all;
    for (const PainterPathItem &item : items)
        all.addPath(item.path);
    return all;
}

/// Overlapping outlines with lines of their own are painted one after the other, so that the upper hides the lower.
bool isStacked(const PathItemList &items)
{
    // One item with both fill and line isn't stacked, two are. FillLayer and OutlineLayer both ask
    // this and must get the same answer, else lines would be painted twice or not at all.
    return std::count_if(items.begin(), items.end(), [](const auto &item) { return item.fill && item.stroke; }) > 1;
}

QBrush lineBrush(const QPainter *painter, const OutlineFetcher &line, FillArea area, const QPainterPath &path)
{
    if (!line.isVisible())
        return Qt::NoBrush;
    const double half = line.lineWidth() / 2;
    // A line lies half outside its path: for a width of 30, a path from 0 to 100 needs a brush
    // from -15 to 115, else a gradient would end short of the line's outer edge.
    area.rect = path.boundingRect().adjusted(-half, -half, half, half);
    area.transform = {};
    return fillBrush(painter, line.fill(), area);
}

// Base of the layers here: it ties one stage to a draw() that gets the target's current painter.
// That painter can differ from call to call, because effects run the same layers into pictures.
class ModelLayer : public IRenderLayer {
public:
    explicit ModelLayer(SingleVisualRenderer *renderer, VisualRenderStage stage)
        : IRenderLayer(renderer)
        , m_single(renderer)
        , m_stage(stage)
    {
    }
    VisualRenderStage layerRenderStage() const override { return m_stage; }
    void render() override
    {
        m_renderer->target()->paint([this](zpt::PainterExt *painter) { draw(painter->painter()); });
    }

protected:
    virtual void draw(QPainter *painter) = 0;
    /// Fill and picture are painted later, by the overlay that mixes with them.
    bool isPostponed() const
    {
        const EffectList &effects = m_single->effects().effects();
        // The last test lets the overlay's own call through: drawBody() sets the flag, and the
        // body is then painted as one part of the mixture.
        return !effects.isNull() && effects.hasFillOverlay() && !m_single->isDrawingBody();
    }
    IRenderModel *model() const { return m_single->model(); }

    // For a gradient, the result points into this layer and at the caller's outline. Both must
    // last until the fill is painted, and a second such call replaces the focus of the first.
    FillArea area(const FillFetcher &fill, const QPainterPath *outline)
    {
        FillArea area = model()->fillArea();
        if (fill.type() == FillGradient) {
            const GradientFillFetcher gradient(fill);
            m_focus = model()->getGradiantfillFocusRectangle(&gradient);
            area.focus = &m_focus;
            area.outline = outline;
        }
        return area;
    }

    SingleVisualRenderer *m_single;

private:
    VisualRenderStage m_stage;
    RelativeRectangle m_focus;
};

class FillLayer : public ModelLayer {
public:
    explicit FillLayer(SingleVisualRenderer *renderer)
        : ModelLayer(renderer, RenderFill)
    {
    }

protected:
    void draw(QPainter *painter) override
    {
        if (isPostponed())
            return;
        const PathItemList items = model()->getPaths();
        const FillFetcher fill = model()->fill();
        const QPainterPath outline = fill.type() == FillGradient ? joined(items) : QPainterPath();
        FillArea area = this->area(fill, &outline);
        if (fill.type() == FillPicture)
            area.frame = model()->getCurrentFrameImage();
        // The lines go along with the fills here, item by item; OutlineLayer then leaves them out.
        if (isStacked(items)) {
            drawPathItems(painter, items, fill, area, model()->outline());
            return;
        }
        for (const PainterPathItem &item : items) {
            if (!item.fill || item.fillMode == PathFillNone)
                continue;
            const bool aligned = model()->needAlignFill();
            const QPainterPath path = aligned ? zpt::alignToPixel(item.path, painter->combinedTransform()) : item.path;
            fillPath(painter, path, fill, area, item.fillMode);
        }
    }
};

class PictureLayer2 : public ModelLayer {
public:
    explicit PictureLayer2(SingleVisualRenderer *renderer)
        : ModelLayer(renderer, RenderPicture)
    {
    }

protected:
    void draw(QPainter *painter) override
    {
        const BlipFillFetcher picture = model()->blipFill();
        const zpt::VariantImage *frame = model()->getCurrentFrameImage();
        // A picture used as the shape's fill is the business of FillLayer, which hands over the
        // current frame too; painting it here as well would lay it on twice.
        const bool isInFill = !picture.isVisible() && model()->fill().type() == FillPicture;
        if ((!picture.isVisible() && !frame) || isInFill || isPostponed())
            return;
        FillArea area;
        area.rect = model()->rect();
        area.rotation = model()->rotation();
        area.flipH = model()->horizontalFlip();
        area.flipV = model()->verticalFlip();
        area.frame = frame;
        for (const PainterPathItem &item : model()->getPaths()) {
            if (item.fill)
                fillPath(painter, item.path, picture, area, item.fillMode);
        }
    }
};

/// A second fill that is mixed with what the shape shows.
class OverlayLayer : public ModelLayer {
public:
    explicit OverlayLayer(SingleVisualRenderer *renderer)
        : ModelLayer(renderer, RenderContent)
    {
    }

protected:
    void draw(QPainter *painter) override
    {
        // The dereference relies on initLayers(), which adds this layer just when the list has a
        // fill overlay.
        const EffectListFeather &effects = m_single->effects();
        const FillOverlayEffect &overlay = *effects.effects().getFillOverlay();
        const FillFetcher fill(effects.colorSchemeInterpreter(), overlay.fill);
        const PathItemList items = model()->getPaths();
        const QPainterPath outline = joined(items);
        const auto paintFill = [&](QPainter *p) {
            for (const PainterPathItem &item : items) {
                if (item.fill)
                    fillPath(p, item.path, fill, area(fill, &outline), item.fillMode);
            }
        };
        // Gets the body as a callback: drawBody() brings back the fill and the picture that their
        // layers have held back, and paintFill supplies the second fill to be mixed with them.
        paintOver(painter, outline.controlPointRect(), [this](QPainter *p) { m_single->drawBody(p); }, overlay.blend, paintFill);
    }
};

// Shares its stage with OverlayLayer. The stable sort keeps the order of adding, so the bevel
// falls on the finished mixture and isn't covered by it.
class BevelLayer : public ModelLayer {
public:
    explicit BevelLayer(SingleVisualRenderer *renderer)
        : ModelLayer(renderer, RenderContent)
    {
    }

protected:
    void draw(QPainter *painter) override
    {
        if (model()->fill().isVisible() || model()->blipFill().isVisible())
            paintBevel(painter, model()->getPaths(), model()->shape3DProps(), model()->scene3D());
    }
};

class OutlineLayer : public ModelLayer {
public:
    explicit OutlineLayer(SingleVisualRenderer *renderer)
        : ModelLayer(renderer, RenderOutline)
    {
    }

protected:
    void draw(QPainter *painter) override
    {
        const OutlineFetcher line = model()->outline();
        if (!line.isVisible())
            return;
        const PathItemList items = model()->getPaths();
        if (isStacked(items))
            return; // painted with the fill
        const FillArea area = model()->fillArea();
        const QPainterPath all = joined(items);
        const auto stroke = [&](QPainter *p, const QBrush &brush) {
            for (const PainterPathItem &item : items) {
                if (item.stroke)
                    strokeOutline(p, item.path, line, brush);
            }
        };
        const QBrush brush = lineBrush(painter, line, area, all);
        // Where the painter can't take a texture as a brush, the line is drawn into a picture
        // first. The brush is then made anew, since lineBrush() fits it to the painter it is
        // given.
        if (brush.style() != Qt::TexturePattern || canPaintTextures(painter)) {
            stroke(painter, brush);
            return;
        }
        LookImage image(painter, m_single->getGeometryBounds({}));
        image.paint([&](QPainter *p) { stroke(p, lineBrush(p, line, area, all)); });
        image.draw(painter);
    }
};

class ContentLayer : public ModelLayer {
public:
    explicit ContentLayer(SingleVisualRenderer *renderer)
        : ModelLayer(renderer, RenderText)
    {
    }

protected:
    void draw(QPainter *painter) override
    {
        if (IDrawingService *service = model()->contentService(m_renderer->environment())) {
            // The service may change the painter as it likes; the state comes back at the end of
            // the block.
            zpt::GraphicsStorer state(painter);
            service->drawService(painter, m_renderer->environment());
        }
    }
};

}

/// The effects below and within the shape.
class SingleVisualRenderer::EffectLayer : public ModelLayer {
public:
    EffectLayer(SingleVisualRenderer *renderer, VisualRenderStage stage)
        : ModelLayer(renderer, stage)
    {
    }

protected:
    void draw(QPainter *painter) override
    {
        // A picture with holes is asked how it looks, with all that lies on it.
        if (m_isBeingDrawn)
            return;
        // Stops an inner run of this same layer, which would go on without end, and falls back to
        // false however draw() is left.
        const QScopedValueRollback<bool> once(m_isBeingDrawn, true);
        const EffectPainter effects(m_single->effectSource(), m_single->effects());
        switch (layerRenderStage()) {
        case RenderOuterShadow: effects.paintOuterShadow(painter); break;
        case RenderGlow: effects.paintGlow(painter); break;
        case RenderReflection: effects.paintReflection(painter); break;
        case RenderInnerShadow: effects.paintInnerShadow(painter); break;
        default: break;
        }
    }

private:
    bool m_isBeingDrawn = false;
};

RelativeRectangle DefaultRenderModel::getGradiantfillFocusRectangle(const GradientFillFetcher *gradient) const
{
    return gradient ? gradient->focusRectangle() : RelativeRectangle(0.5, 0.5, 0.5, 0.5);
}

FillArea DefaultRenderModel::fillArea() const
{
    FillArea area;
    area.rect = rect();
    area.rotation = rotation();
    area.flipH = horizontalFlip();
    area.flipV = verticalFlip();
    return area;
}

void RenderTargetImpl::paint(const std::function<void(zpt::PainterExt *)> &draw)
{
    if (!m_painter)
        return;
    zpt::PainterExt painter(m_painter);
    // The state is put back after each layer, so a pen, clip or transform set by one can't reach
    // the next.
    zpt::GraphicsStorer state(m_painter);
    draw(&painter);
}

VisualRenderer::~VisualRenderer() = default;

void VisualRenderer::addLayer(IRenderLayer *layer)
{
    m_layers.emplace_back(layer);
}

// Runs the layers whose stages lie between the two bounds, both included, in the order of stages.
// Calls may nest: a layer can start another run with another painter while its own is still going
// on.
void VisualRenderer::renderLayers(QPainter *painter, int from, int to)
{
    std::vector<IRenderLayer *> ordered;
    for (const auto &layer : m_layers) {
        const int stage = layer->layerRenderStage();
        if (stage >= from && stage <= to)
            ordered.push_back(layer.get());
    }
    std::stable_sort(ordered.begin(), ordered.end(),
        [](const IRenderLayer *a, const IRenderLayer *b) { return a->layerRenderStage() < b->layerRenderStage(); });
    // Effects render the layers above them into pictures: put the outer painter back afterwards.
    QPainter *outer = m_target.m_painter;
    m_target.m_painter = painter;
    for (IRenderLayer *layer : ordered) {
        setRenderStage(layer->layerRenderStage());
        layer->prepare();
        layer->render();
    }
    setRenderStage(RenderStart);
    m_target.m_painter = outer;
}

SingleVisualRenderer::SingleVisualRenderer(IRenderModel *model, const KDrawingEnvParam &environment)
    : VisualRenderer(environment)
    , m_model(model)
{
}

SingleVisualRenderer::SingleVisualRenderer(
    IRenderModel *model, const QStack<QTransform> &transforms, const KDrawingEnvParam &environment)
    : VisualRenderer(environment)
    , m_model(model)
    , m_transforms(transforms)
{
}

SingleVisualRenderer::~SingleVisualRenderer() = default;

// The order of adding matters among layers of one stage, else the stages decide. With
// PaintLines::Only a single layer is made, and neither effects nor text appear.
void SingleVisualRenderer::initLayers()
{
    if (environment().lines == PaintLines::Only) {
        addLayer(new OutlineLayer(this));
        return;
    }
    if (effects().hasVisibleEffect()) {
        addOuterShadowLayer();
        addGlowLayer();
        addReflectionLayer();
        addInnerShadowLayer();
    }
    addLayer(new FillLayer(this));
    addPictureLayer();
    if (!effects().effects().isNull() && effects().effects().hasFillOverlay())
        addLayer(new OverlayLayer(this));
    if (!m_model->shape3DProps().isNull())
        addLayer(new BevelLayer(this));
    if (environment().lines != PaintLines::Not)
        addLayer(new OutlineLayer(this));
    addLayer(new ContentLayer(this));
}

void SingleVisualRenderer::addPictureLayer()
{
    addLayer(new PictureLayer2(this));
}

void SingleVisualRenderer::addInnerShadowLayer()
{
    if (!effects().effects().isNull() && effects().effects().hasInnerShadow())
        addLayer(new EffectLayer(this, RenderInnerShadow));
}

void SingleVisualRenderer::addOuterShadowLayer()
{
    OuterShadowEffect storage;
    if (effectiveShadow(effects().effects(), storage))
        addLayer(new EffectLayer(this, RenderOuterShadow));
}

void SingleVisualRenderer::addReflectionLayer()
{
    if (!effects().effects().isNull() && effects().effects().hasReflection())
        addLayer(new EffectLayer(this, RenderReflection));
}

void SingleVisualRenderer::addGlowLayer()
{
    if (!effects().effects().isNull() && effects().effects().hasGlow())
        addLayer(new EffectLayer(this, RenderGlow));
}

void SingleVisualRenderer::ensureLayers()
{
    // Runs once per renderer. A change of the model afterwards that calls for another layer, such
    // as a first shadow, goes unseen.
    if (!hasLayers())
        initLayers();
}

const EffectListFeather &SingleVisualRenderer::effects()
{
    if (!m_effects)
        m_effects = std::make_unique<EffectListFeather>(m_model->effects());
    return *m_effects;
}

/// Everything that decides about where the model is opaque.
static QByteArray silhouetteKey(const PathItemList &items, bool filled, const OutlineFetcher &line,
    const QPainterPath &text)
{
    CacheKey key('k');
    for (const PainterPathItem &item : items)
        key << item.path << item.stroke;
    key << filled << text << line.isVisible();
    // An unseen line adds nothing to the silhouette, so its width and dashes stay out, and shapes
    // that differ in these alone share one key.
    if (line.isVisible()) {
        const Outline &l = line.getLine();
        key << l.width() << l.dashType() << l.endingCap() << l.joinType() << l.compoundLine() << l.alignment()
            << l.headEndType() << l.headEndLength() << l.headEndWidth() << l.tailEndType() << l.tailEndLength()
            << l.tailEndWidth();
        for (double dash : l.customDash())
            key << dash;
    }
    return key.bytes();
}

const EffectSource &SingleVisualRenderer::effectSource()
{
    // Made at the first need and then kept together with its callbacks, which hold this renderer
    // and so mustn't outlive it.
    if (m_source)
        return *m_source;
    m_source = std::make_unique<EffectSource>();
    EffectSource &source = *m_source;
    source.box = m_model->rect();
    source.bounds = getGeometryBounds({});
    source.rotation = m_model->rotation();
    source.flipH = m_model->horizontalFlip();
    source.flipV = m_model->verticalFlip();
    // Starts at the fill, so that the look leaves out the outer shadow and the reflection below
    // it, which are themselves made from the look.
    source.look = [this](QPainter *painter) { renderLayers(painter, RenderFill, RenderEverything); };
    if (m_model->contentService(environment())) {
        source.body = [this](QPainter *painter) { renderLayers(painter, RenderFill, RenderOutline); };
        source.text = [this](QPainter *painter) { renderLayers(painter, RenderText, RenderEverything); };
    }

    const PathItemList items = m_model->getPaths();
    const FillFetcher fill = m_model->fill();
    const BlipFillFetcher picture = m_model->blipFill();
    const OutlineFetcher line = m_model->outline();
    // The holes of a picture count where nothing visible lies behind it. A visible fill closes
    // them, and the shape then keeps its simple outline.
    const bool cutOut = (picture.isVisible() && !picture.isOpaque() && !fill.isVisible())
        || (fill.type() == FillPicture && !fill.isOpaque());
    // The frame of a table paints neither fill nor line, but its cells are there, so it counts as
    // filled and opaque.
    const bool elsewhere = std::any_of(items.begin(), items.end(), isPlaceholderItem);
    const bool filled = fill.isVisible() || picture.isVisible() || elsewhere;
    source.opaque = fill.isOpaque() || picture.isOpaque() || elsewhere;
    // A picture with holes throws the shadow of what it shows. Its effects are made each time.
    if (cutOut) {
        source.opaque = true;
        return source;
    }

    // Letters on a fill don't change the outline of the whole, so text shapes the silhouette just
    // where nothing is filled.
    IDrawingService *text = filled ? nullptr : m_model->contentService(environment());
    QPainterPath letters = text ? text->serviceOutline() : QPainterPath();
    letters.setFillRule(Qt::WindingFill);
    if (text && !line.isVisible()) { // a text box is as large as its text
        source.box = letters.controlPointRect();
        source.bounds = source.box.adjusted(-TextMargin, -TextMargin, TextMargin, TextMargin);
    }
    source.silhouetteKey = silhouetteKey(items, filled, line, letters);
    source.opaque = source.opaque || !filled; // there is nothing to look through in lines and letters
    // Everything is captured by value: the function is kept in m_source and can be called long
    // after these locals are gone.
    source.silhouette = [items, filled, line, letters](QPainter *painter) {
        for (const PainterPathItem &item : items) {
            const zpt::EdgesInTime edges(painter, item.path);
            if (edges.isTooMuch())
                continue;
            if (filled && (item.fill || isPlaceholderItem(item)))
                painter->fillPath(item.path, Qt::black);
            if (item.stroke && line.isVisible())
                strokeOutline(painter, item.path, line, Qt::black);
        }
        painter->fillPath(letters, Qt::black);
    };
    return source;
}

static QTransform placementWithCamera(const IRenderModel &model)
{
    const Scene3D scene = model.scene3D();
    // Qt applies the left factor first: the camera turns the shape in its own coordinates, then
    // the placement brings it to its position.
    return (has3DRotFlip(scene) ? cameraTransform(scene, model.rect()) : QTransform()) * model.placement();
}

void SingleVisualRenderer::draw(QPainter *painter, int stage)
{
    ensureLayers();
    zpt::GraphicsStorer state(painter);
    const QTransform outer = painter->transform();
    painter->setRenderHints(
        QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
    const Shape3D body = m_model->shape3DProps();
    // Goes first, since the sides lie behind the front. Just the placement is set, because
    // paintDepth() applies the camera itself; the old transform comes back before the next step
    // adds the placement again.
    if (!body.isNull() && stage >= RenderFill) {
        painter->setTransform(m_model->placement(), true);
        paintDepth(painter, m_model->getPaths(), m_model->rect(), m_model->fill(), body, m_model->scene3D());
        painter->setTransform(outer);
    }
    painter->setTransform(placementWithCamera(*m_model), true);
    // Two runs, up to RenderContent and from RenderOutline, leave out the effects below the fill
    // and whatever lies between the two ranges. With a stage below RenderOutline the second run
    // has nothing to do.
    if (zpt::isBlackAndWhite(painter)) {
        // Effects would be black clouds.
        renderLayers(painter, RenderFill, qMin<int>(stage, RenderContent));
        renderLayers(painter, RenderOutline, stage);
        return;
    }
    if (!EffectPainter::changesLook(effects().effects())) {
        renderLayers(painter, RenderOuterShadow, stage);
        return;
    }
    // Here the effects work on the finished look, so just the layers below the fill are painted
    // directly.
    renderLayers(painter, RenderOuterShadow, qMin<int>(stage, RenderReflection));
    if (stage < RenderFill)
        return;
    // Soft edges are those of the body. Words stay as they are, and words in documents.
    EffectSource source = effectSource();
    const bool keepsText = effects().effects().hasSoftEdges();
    // Changes the copy, not the kept source. The look now ends below the text, whose layers are
    // painted directly afterwards and keep their sharp edges.
    if (keepsText)
        source.look = [this](QPainter *p) { renderLayers(p, RenderFill, RenderText - 1); };
    EffectPainter(source, effects()).paintLook(painter);
    if (keepsText)
        renderLayers(painter, RenderText, stage);
}

void SingleVisualRenderer::drawBody(QPainter *painter)
{
    // While the flag is set, isPostponed() says no and both layers paint. The range stops at the
    // picture, so the overlay that called isn't started again.
    m_drawingBody = true;
    renderLayers(painter, RenderFill, RenderPicture);
    m_drawingBody = false;
}

void SingleVisualRenderer::draw(zpt::PainterExt *painter, int stage)
{
    draw(painter->painter(), stage);
}

QRectF SingleVisualRenderer::getGeometryBounds(const QTransform &transform)
{
    const PathItemList items = m_model->getPaths();
    const double reach = outlineReach(m_model->outline());
    QRectF bounds;
    for (const PainterPathItem &item : items) {
        // Curves lie within their control points, which are much quicker to look at.
        const QRectF box = item.path.controlPointRect();
        const double grown = item.stroke ? reach : 0;
        const QRectF covered = box.adjusted(-grown, -grown, grown, grown);
        // Joined by hand because QRectF's own union drops a rectangle with neither width nor
        // height, and a later path of a single point would be lost.
        bounds = bounds.isNull() ? covered
                                 : QRectF(QPointF(qMin(bounds.left(), covered.left()), qMin(bounds.top(), covered.top())),
                                     QPointF(qMax(bounds.right(), covered.right()), qMax(bounds.bottom(), covered.bottom())));
    }
    // Text can reach beyond the shape. It is added before the transform so that it turns along.
    if (IDrawingService *service = m_model->contentService(environment()))
        bounds |= service->serviceBound();
    return transform.mapRect(bounds);
}

QRectF SingleVisualRenderer::getBoundary(int stage, bool withEffects)
{
    ensureLayers();
    QRectF bounds = getGeometryBounds({});
    if (withEffects && stage >= RenderOuterShadow && effects().hasVisibleEffect()) {
        // Tables know their own bounds better than their outline does.
        EffectSource source = effectSource();
        source.bounds = bounds;
        bounds = EffectPainter(source, effects()).bounds();
    }
    for (const auto &layer : layers())
        bounds = layer->adjustClipBound(bounds);
    const QRectF front = placementWithCamera(*m_model).mapRect(bounds), box = m_model->rect();
    const Scene3D scene = m_model->scene3D();
    const QTransform back = backTransform(m_model->shape3DProps(), scene, box);
    // A transform that changes nothing means no depth, and the front is enough. Otherwise the back
    // is reached as in paintDepth(): camera first, then the shift into depth, then the placement.
    // The union of both boxes covers the sides between them.
    return back.isIdentity() ? front : front | (cameraTransform(scene, box) * back * m_model->placement()).mapRect(bounds);
}

void drawPathItems(QPainter *painter, const PathItemList &items, const FillFetcher &fill, const FillArea &area,
    const OutlineFetcher &line)
{
    // One brush for all items, measured on the joined outline, so that a gradient runs across the
    // whole shape instead of starting anew in each part.
    const QBrush brush = lineBrush(painter, line, area, joined(items));
    for (const PainterPathItem &item : items) {
        // Fill and line of one item are finished before the next begins: with two overlapping
        // squares, the fill of the second covers the line of the first.
        if (item.fill && item.fillMode != PathFillNone)
            fillPath(painter, item.path, fill, area, item.fillMode);
        if (item.stroke)
            strokeOutline(painter, item.path, line, brush);
    }
}

}
