#pragma once
// Paints anything that looks like a shape: it has outlines, a fill, a line and effects.
#include "core/drawing/fetcher.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/scene_3d.h"
#include "core/layer/draw_env.h"
#include "core/layer/paint_event.h"

#include <QStack>

#include <functional>
#include <memory>
#include <vector>

namespace zpt {
class PainterExt;
class VariantImage;
}

namespace drawing {

class IDrawingService;
struct EffectSource;

/// What the renderer asks of the thing it paints. Coordinates are the thing's own, in twips, without turn and flips.
class IRenderModel {
public:
    virtual QRectF rect() const = 0;
    virtual PathItemList getPaths() const = 0;
    virtual FillFetcher fill() const = 0;
    virtual OutlineFetcher outline() const = 0;
    virtual EffectListFeather effects() const = 0;
    virtual Scene3D scene3D() const = 0;
    virtual Shape3D shape3DProps() const = 0;
    virtual SchemeColorInterpreter colorScheme() const = 0;
    /// How it is going to be shown, for what does not turn with it. Degrees.
    virtual double rotation() const = 0;
    virtual bool horizontalFlip() const = 0;
    virtual bool verticalFlip() const = 0;
    /// Shown instead of the picture, such as the present frame of a film. Not owned; null for none.
    virtual zpt::VariantImage *getCurrentFrameImage() const = 0;
    /// The picture covers the rectangle of this very model, not that of a larger whole.
    virtual bool needSetTextureDestRect() const = 0;
    /// Edges of the fill lie on whole pixels, so that neighbours meet without a seam.
    virtual bool needAlignFill() const = 0;
    /// Null asks for the model's default.
    virtual RelativeRectangle getGradiantfillFocusRectangle(const GradientFillFetcher *gradient) const = 0;
    /// A picture over the fill. Not visible by default.
    virtual BlipFillFetcher blipFill() const = 0;
    /// The area that the fill is laid over, when it is not rect(): a group, the slide.
    virtual FillArea fillArea() const = 0;
    /// What is painted between fill and effects as part of this model, such as its text. Null for none.
    virtual IDrawingService *contentService(const KDrawingEnvParam &environment) const = 0;
    /// From the model's coordinates to those in which it is painted; nothing for most.
    virtual QTransform placement() const = 0;
    virtual ~IRenderModel() = default;
};

/// Answers nothing to everything: override what there is to see.
class DefaultRenderModel : public IRenderModel {
public:
    QRectF rect() const override { return {}; }
    PathItemList getPaths() const override { return {}; }
    FillFetcher fill() const override { return {}; }
    OutlineFetcher outline() const override { return {}; }
    EffectListFeather effects() const override { return {}; }
    Scene3D scene3D() const override { return {}; }
    Shape3D shape3DProps() const override { return {}; }
    SchemeColorInterpreter colorScheme() const override { return {}; }
    double rotation() const override { return 0; }
    bool horizontalFlip() const override { return false; }
    bool verticalFlip() const override { return false; }
    zpt::VariantImage *getCurrentFrameImage() const override { return nullptr; }
    bool needSetTextureDestRect() const override { return false; }
    bool needAlignFill() const override { return false; }
    RelativeRectangle getGradiantfillFocusRectangle(const GradientFillFetcher *gradient) const override;
    BlipFillFetcher blipFill() const override { return {}; }
    FillArea fillArea() const override;
    IDrawingService *contentService(const KDrawingEnvParam &) const override { return nullptr; }
    QTransform placement() const override { return {}; }
};

/// Layers are painted in this order, whatever the order in which they were added. A drawing up to a stage leaves out
/// what comes later.
enum VisualRenderStage : int {
    RenderStart = 0,
    RenderOuterShadow, RenderGlow, RenderReflection,
    RenderFill, RenderPicture, RenderContent, RenderInnerShadow, RenderOutline, RenderText,
    RenderEverything = 11,
};

/// Gives layers the painter that they shall use now.
class RenderTargetImpl {
public:
    void paint(const std::function<void(zpt::PainterExt *)> &draw);

private:
    friend class VisualRenderer;
    QPainter *m_painter = nullptr;
};

class VisualEffectCollector {
public:
    void setRenderStage(VisualRenderStage stage) { m_stage = stage; }
    void setRenderStage(int stage) { m_stage = VisualRenderStage(stage); }

private:
    VisualRenderStage m_stage = RenderStart;
};

class VisualRenderer;

/// One thing that a renderer paints.
class IRenderLayer {
public:
    explicit IRenderLayer(VisualRenderer *renderer)
        : m_renderer(renderer)
    {
    }
    virtual ~IRenderLayer() = default;
    /// Through the target of the renderer.
    virtual void render() = 0;
    virtual void prepare() { }
    /// What the layer covers, given what the model itself covers.
    virtual QRectF adjustClipBound(const QRectF &bound) const { return bound; } ///< for add-ons
    virtual VisualRenderStage layerRenderStage() const { return RenderContent; }

protected:
    VisualRenderer *m_renderer;
};

class VisualRenderer : public VisualEffectCollector {
public:
    explicit VisualRenderer(const KDrawingEnvParam &environment)
        : m_environment(environment)
    {
    }
    virtual ~VisualRenderer();
    VisualRenderer(const VisualRenderer &) = delete;
    VisualRenderer &operator=(const VisualRenderer &) = delete;

    /// Takes the layer over.
    void addLayer(IRenderLayer *layer);
    bool hasLayers() const { return !m_layers.empty(); }
    RenderTargetImpl *target() { return &m_target; }
    const KDrawingEnvParam &environment() const { return m_environment; }

protected:
    /// The layers between two stages, both included.
    void renderLayers(QPainter *painter, int from, int to);
    const std::vector<std::unique_ptr<IRenderLayer>> &layers() const { return m_layers; }

private:
    KDrawingEnvParam m_environment;
    RenderTargetImpl m_target;
    std::vector<std::unique_ptr<IRenderLayer>> m_layers;
};

/// Paints one model: shadow, glow, reflection, fill, picture, inner shadow, line, text. Made for one use.
class SingleVisualRenderer : public VisualRenderer {
public:
    SingleVisualRenderer(IRenderModel *model, const KDrawingEnvParam &environment);
    SingleVisualRenderer(
        IRenderModel *model, const QStack<QTransform> &transforms, const KDrawingEnvParam &environment);
    ~SingleVisualRenderer() override;

    IRenderModel *model() const { return m_model; }
    const QStack<QTransform> &transforms() const { return m_transforms; }

    /// Called before the first use, unless layers were added by hand.
    virtual void initLayers();
    virtual void addPictureLayer();
    void addInnerShadowLayer();
    void addOuterShadowLayer();
    void addReflectionLayer();
    void addGlowLayer();

    /// With the painter's transform as it stands.
    void draw(QPainter *painter, int stage = RenderEverything);
    void draw(zpt::PainterExt *painter, int stage = RenderEverything);
    /// What is painted up to a stage, in the model's coordinates.
    QRectF getBoundary(int stage = RenderEverything, bool withEffects = true);
    /// Outlines with their lines, without effects.
    virtual QRectF getGeometryBounds(const QTransform &transform);

    /// Fill and picture alone, for a layer that changes them.
    void drawBody(QPainter *painter);
    bool isDrawingBody() const { return m_drawingBody; }
    /// What effects are made from: everything between fill and text.
    const EffectSource &effectSource();
    const EffectListFeather &effects();

private:
    class EffectLayer;
    void ensureLayers();

    IRenderModel *m_model;
    QStack<QTransform> m_transforms;
    bool m_drawingBody = false;
    std::unique_ptr<EffectSource> m_source;
    std::unique_ptr<EffectListFeather> m_effects;
};

/// Draws the shape without an own visual: outlines, fill and line, nothing else.
void drawPathItems(QPainter *painter, const PathItemList &items, const FillFetcher &fill, const FillArea &area,
    const OutlineFetcher &line);

}
