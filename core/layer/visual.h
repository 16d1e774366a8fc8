#pragma once
// How a model looks in one view: geometry, painting, hit tests, and what must be repainted after a change.
#include "core/layer/draw_env.h"
#include "core/layer/hit_test.h"
#include "core/layer/object.h"

#include <QList>
#include <QRectF>
#include <QTransform>

class AbstractContext;
class AbstractLayer;
class AbstractLayerControl;
class AbstractModel;
class AbstractVisual;
class VisualEvent;
class VisualPaintEvent;

namespace zpt {
class PainterExt;
struct PartInfo;
}

/// Makes the visuals and controls of one kind of layer. Both may answer null: nothing is shown in that view.
class AbstractVisualFactory {
public:
    virtual ~AbstractVisualFactory() = default;
    virtual AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) { return nullptr; }
    virtual AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) { return nullptr; }
};

enum RedrawHint {
    RedrawContent = 0, ///< it looks different
    RedrawGeometry = 1, ///< it moved, grew or turned
    RedrawBound = 2, ///< only its box or its surroundings changed
};

/// Parts of a visual's transform, to be added.
enum TransformPart { TransformMove = 1, TransformFlip = 2, TransformScale = 4, TransformAll = 7 };

/// Unites also rectangles without width or height, such as those of lines.
QRectF united(const QRectF &a, const QRectF &b);

/// One for each model and view, made on first use and owned by the model's view data.
///
/// Coordinates are the visual's own unless said: rect() is its box there, geometry() its place in the parent's, and
/// transform() leads from the first to the second. Units are twips from the slide down.
class AbstractVisual : public AbstractObject {
public:
    static std::atomic<int> s_class_type_counter;

    explicit AbstractVisual(AbstractContext *context);

    // Links
    AbstractModel *getModel() const { return m_model; }
    /// Called once, by the model that takes the visual over.
    void setModel(AbstractModel *model) { m_model = model; }
    AbstractContext *getContext() const { return m_context; }
    /// Of the nearest layer at or above the model.
    virtual AbstractLayerControl *getLayerControl() const;
    virtual AbstractVisual *getSupVisual() const;
    /// First = painted first.
    virtual QList<AbstractVisual *> getSubVisuals() const;
    /// Those made so far; never makes one.
    QList<AbstractVisual *> existingSubVisuals() const;
    virtual QList<AbstractVisual *> getHittestSubVisuals() const { return getSubVisuals(); }
    /// The top visual of a layer, such as a slide, a shape tree or a text.
    virtual bool isLayerVisual() const;
    /// The visual whose coordinates don't change while the view scrolls and zooms: the slide.
    virtual AbstractVisual *findStableCoordinateVisual() const;
    virtual AbstractVisual *getBackgroundVisual() const;
    /// The visual over which fills spread that take their picture from the slide.
    virtual AbstractVisual *getRefCoordVisual4SpecialFill() const;

    // Geometry
    virtual QRectF geometry() const { return {}; }
    virtual void setGeometry(const QRectF &) { }
    /// (0, 0, width, height)
    virtual QRectF rect() const;
    virtual QTransform transform() const { return transformSpecific(TransformAll); }
    /// Made of some parts only. Turned and mirrored visuals override it.
    virtual QTransform transformSpecific(int parts) const;
    /// What it paints itself; flag 1 with shadows and other effects.
    virtual QRectF boundingRectSelf(int flag = 0) const;
    /// With everything below it.
    virtual QRectF boundingRect() const;
    /// In the coordinates of the control's visual; flag 1 with effects.
    virtual QRectF boundingRectInLayer(AbstractLayerControl *control, int flag = 0) const;
    virtual QRectF boundingRect4HitTest() const { return getHitTestBoundingRectSelf(); }
    virtual QRectF getHitTestBoundingRectSelf() const { return boundingRectSelf(); }
    virtual bool canCachedBoundInLayer() const { return true; } ///< for add-ons
    virtual void disableCachedBoundInLayer(bool disable);
    virtual void clearCacheRect();
    /// Brings geometry() up to date when it is dirty.
    virtual void updateGeometry() const { }
    /// Places a child, or all of them for null, from what the models say.
    virtual void updateChildGeometry(AbstractVisual *child);

    // Mapping
    QPointF mapFromParent(const QPointF &point) const;
    QPointF mapToParent(const QPointF &point) const;
    /// The ancestor's own transform is not part of it.
    QTransform calcTransFromCurrent2AncestorVisual(const AbstractVisual *ancestor) const;
    /// To the visual with stable coordinates.
    virtual QTransform calcTransFromCurrent2Root() const;
    /// To the visual of the layer that holds this one.
    virtual QTransform calcTransFromCurrent2Layer(int parts = TransformAll) const;
    /// To twips of the pane.
    virtual QTransform calcTransFromCurrent2View() const;
    /// To device pixels of the pane.
    virtual QTransform calcTransFromCurrent2Device() const;

    // What must be repainted
    virtual void markGeometryDirty();
    virtual void markBoundDirty();
    virtual void markRedrawDirty(RedrawHint hint);
    virtual void onRedrawNotify(RedrawHint hint);
    void markSubDirty() { m_subDirty = true; }
    /// A visual below became dirty; travels up to the root, which asks its view to collect the dirty regions.
    virtual void reportSubDirty(AbstractVisual *sub);
    /// The area to repaint for a change.
    virtual QRectF getDirtyRect(RedrawHint hint) const;
    /// All that became dirty since the last call, here and below; clears the marks.
    virtual QRectF calcDirtyRegion();
    void clearDirtySelf();
    virtual void clearRedrawCache();
    bool isGeometryDirty() const { return m_geometryDirty; }
    bool isDirty() const { return m_redrawDirty || m_subDirty || !m_formerArea.isNull() || !m_goneArea.isNull(); }
    virtual void onGeometryDirty() { }

    // Hit tests. Points are in the visual's own coordinates; the topmost thing wins.
    virtual ZavHitTest hitTest(double x, double y);
    /// For things dragged over it.
    virtual ZavHitTest dragHitTest(double x, double y);
    virtual ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) { return {}; }
    virtual ZavHitTest hitTestInnerLayer(const QPointF &point, bool inner = false) { return {}; }
    virtual ZavHitTest dragHitTestSelf(const QPointF &point) { return hitTestSelf(point); }
    virtual bool isNeedHitTest(const QPointF &point) const;
    virtual bool needInnerHittest(bool) const { return true; }
    virtual bool needHitTestGeomerty(const QPointF &) const { return true; }

    // State
    virtual bool visible() const { return visibleSelf(); }
    virtual bool visibleSelf() const { return m_visible; }
    virtual void setVisibleSelf(bool visible) { m_visible = visible; }
    virtual bool canSelect() const { return true; } ///< for add-ons
    virtual void select(bool add);
    virtual void deselect();
    virtual bool isSelected() const;

    // Painting
    /// Into the painter, which stands in the parent's coordinates.
    virtual HRESULT paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment);
    /// With the painter's transform as it stands; null means the default environment.
    virtual void renderSelf(zpt::PainterExt *painter, const KDrawingEnvParam *environment);
    virtual void onPaintBegin(VisualPaintEvent *) { }
    /// Prepares the painter and calls doPaint.
    virtual void paintEvent(VisualPaintEvent *event);
    virtual void doPaint(zpt::PainterExt *, const KDrawingEnvParam &) { }
    virtual void onPaintEnd(VisualPaintEvent *) { }
    /// What it is in a document with all that lies below it.
    virtual zpt::PartInfo documentPart() const;
    virtual HRESULT visualEvent(VisualEvent *event);

    // Told by the model
    virtual void beforeChangeModel(AbstractModel *model, unsigned hint);
    virtual void onModelChanged(AbstractModel *model, unsigned hint);
    virtual void afterChildModelInserted(AbstractModel *model, int index);
    virtual void afterRemoveChildModel(AbstractModel *model, int index);

protected:
    ~AbstractVisual() override;

    mutable bool m_geometryDirty = true;

private:
    QRectF dirtyInParent();
    void reportUp();

    AbstractContext *m_context;
    AbstractModel *m_model = nullptr;
    QRectF m_formerArea; ///< in the parent's coordinates: where it was before it changed
    QRectF m_goneArea; ///< own coordinates: children that were taken out
    struct LayerBound {
        const AbstractLayerControl *control = nullptr;
        int flag = 0;
        QRectF rect;
    };
    mutable LayerBound m_layerBound;
    bool m_visible = true;
    bool m_redrawDirty = false, m_subDirty = false, m_noBoundCache = false;
};

/// A visual that keeps its geometry; its parent places it when it is dirty.
class DefaultVisual : public AbstractVisual {
public:
    using AbstractVisual::AbstractVisual;

    QRectF geometry() const override;
    void setGeometry(const QRectF &geometry) override;
    void updateGeometry() const override;

    /// Fills in the control of this visual's layer.
    ZavHitTest repairResult(ZavHitTest result) const;

private:
    mutable QRectF m_geometry;
};
