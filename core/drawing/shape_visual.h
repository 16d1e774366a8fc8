#pragma once
// Shapes, groups and whole drawings as they are seen in one view.
#include "core/drawing/hit_places.h"
#include "core/drawing/renderer.h"
#include "core/drawing/text_face.h"
#include "core/layer/visual.h"

#include <QMargins>

namespace drawing {

class AbstractShape;
class GroupShapeVisual;
class ShapeVisual;

/// How text editing ended because the shape was left.
enum class TextFrameLeaveEditState { Nothing = 0 };
/// Whether a new size was meant for the shape, or for what it belongs to.
enum class ShapeChangeHint { OwnSize, WithOthers };

/// A docking point: in the shape's coordinates, with the direction in which connectors leave (1/60000 degree).
struct RuntimeConnSite {
    QPointF point;
    int index = 0;
    int angle = 0;
};

/// Pictures that effects were made with. They are found by their contents, so there is nothing to drop by hand; the
/// names remain for visuals that keep pictures of their own.
class NewEffectRenderHelper {
public:
    virtual ~NewEffectRenderHelper() = default;
    virtual void clearSpecialRenderCache() { }
    virtual void clear3DCache() { }
};

/// A shape as one view shows it: its own look, else that of its style in the theme.
///
/// Coordinates are twips from the shape's upper left corner, before its turn and flips. The anchor operations take the
/// layer's coordinates, write the model and take connectors along.
class ShapeVisual : public DefaultVisual,
                    public DefaultRenderModel,
                    public IDrawingService {
public:
    explicit ShapeVisual(AbstractContext *context);
    ~ShapeVisual() override;

    AbstractShape *coreShape() const;
    virtual bool isGroupVisual() const { return false; }
    bool isHidden() const;
    virtual bool isPictureCropState() const { return false; } ///< for add-ons
    virtual bool isEquidistantMoving() const { return false; } ///< for add-ons
    /// Shows the shape flat, such as while its text is edited.

    // --- What is seen

    virtual Geometry2D geometry2D() const;
    /// Null when the shape has no place.
    virtual const Transform2D *transform2D() const;
    virtual EffectList effectsDataWithFollow() const;
    /// Where text stands.
    QRectF textRect() const;
    QRectF rect() const override { return DefaultVisual::rect(); }
    PathItemList getPaths() const override;
    FillFetcher fill() const override;
    OutlineFetcher outline() const override;
    EffectListFeather effects() const override;
    Scene3D scene3D() const override;
    Shape3D shape3DProps() const override;
    SchemeColorInterpreter colorScheme() const override;
    /// With those of the groups around it.
    double rotation() const override;
    bool horizontalFlip() const override;
    bool verticalFlip() const override;
    BlipFillFetcher blipFill() const override;
    FillArea fillArea() const override;
    IDrawingService *contentService(const KDrawingEnvParam &environment) const override;

    /// Looks of this visual alone, such as during an animation. Null values end them.
    bool hasFillOverride() const { return !m_fillOverride.isNull(); }
    bool hasOutlineOverride() const { return !m_outlineOverride.isNull(); }

    // --- What it contains

    /// Null without text.
    AbstractTextframeVisual *textFrameVisual() const;
    /// Whether the text is painted as part of this shape, since effects or a camera change both together.
    virtual bool needServiceOfChild(const KDrawingEnvParam &environment) const;
    virtual QMargins getTextBoxInset() const { return {}; } ///< for add-ons
    virtual void autoFitText() { }
    /// The user resizes a shape that follows its text. Flags: 2 the width, 4 the height changes. True when it stops
    /// following.
    virtual bool removeAutoFit(int flags, int handle) { return false; }
    /// The user has given the shape another size; what it contains follows.
    virtual void updateChildInfo(ShapeChangeHint) { }
    virtual TextFrameLeaveEditState leaveSubLayerEditState() { return TextFrameLeaveEditState::Nothing; } ///< for add-ons

    // --- Place. Twips of the layer; a member of a group is moved in the group's space.

    QRectF getAnchorRect() const;
    virtual void setAnchorRect(const QRectF &rect);
    virtual void setAnchorOffset(const QPointF &offset);
    virtual void setAnchorSize(const QSizeF &size);
    void setClientRect(const QRectF &rect) { setAnchorRect(rect); }
    /// These write the model only, in the coordinates of the parent.
    void setShapeOffsetData(const QPointF &offset);
    void setShapeSizeData(const QSizeF &size);
    void setChildShapeLayerRect(const QRectF &rect);
    void setChildShapeLayerOffset(const QPointF &offset);
    void setChildShapeLayerSize(const QSizeF &size);

    // --- Painting

    void paintEvent(VisualPaintEvent *event) override;
    HRESULT visualEvent(VisualEvent *event) override;
    /// The look of the shape while it is dragged; `rubber` is the visual to draw, with the new transform on the stack.
    virtual HRESULT drawSingleVisualRubber(VisualEvent *event, ShapeVisual *rubber);
    /// What is written in it, as part of that look.
    void drawTextRubber(VisualPaintEvent *event);
    /// Draws handwriting stretched to a size. False when the shape has none.
    bool drawInk(zpt::PainterExt *painter, int flags, const QSizeF &size) const;
    virtual int getDrawInkContext(const KDrawingEnvParam &environment) const { return 0; } ///< for add-ons
    bool drawInkRubber(zpt::PainterExt *painter, ShapeVisual *rubber, int inkContext) const;
    /// The environment in which text finds out how to flow around the shape.
    virtual KDrawingEnvParam getParam4WrapPath() const { return {}; } ///< for add-ons
    /// From the slide's background to the visual over which such fills spread.
    virtual QTransform calcTransFromBackGroundShape2RefCoord() const { return {}; } ///< for add-ons

    void drawService(QPainter *painter, const KDrawingEnvParam &environment) override;
    QRectF serviceBound() const override { return boundingRect(); }
    QPainterPath serviceOutline() const override;

    // --- Geometry and hits

    QTransform transformSpecific(int parts) const override;
    QRectF boundingRectSelf(int flag = 0) const override;
    /// With its effects, in the layer's coordinates.
    QRectF boundaryInLayer() const { return boundingRectInLayer(getLayerControl(), 1); }
    void updateChildGeometry(AbstractVisual *child) override;
    /// Who describes a picture, a chart or a group says what it shows.
    zpt::PartInfo documentPart() const override;
    void clearCacheRect() override;
    void onModelChanged(AbstractModel *model, unsigned hint) override;
    bool visible() const override;
    ZavHitTest hitTest(double x, double y) override;
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
    ZavHitTest hitTestInnerLayer(const QPointF &point, bool inner = false) override;
    /// Whether a click on the contents belongs to them and does not select the shape.
    bool needInnerHittest(bool flag) const override;
    /// Whether the whole area of the shape is hit, not its line and text alone.
    bool needHitTestGeomerty(const QPointF &point) const override;

protected:
    /// Effects, a camera or a missing fill make the text part of the look.
    bool _needServiceOfChild(const KDrawingEnvParam &environment) const;
    IThemeAgent *theme() const;
    /// The visual of a table, chart or diagram; null without one.
    AbstractVisual *graphicVisual() const;
    QRectF boundingRect4HitTest() const override;

private:
    class TextService;

    const GroupShapeVisual *groupAround() const;
    const ShapeVisual *backgroundOfFill() const;
    AbstractVisual *textVisual() const;
    double hitReach() const;
    void placed(unsigned hint);

    Fill m_fillOverride;
    Outline m_outlineOverride;
    std::unique_ptr<TextService> m_textService;
    bool m_contentPainted = false;
    // Outlines and bounds are asked for many times in one paint.
    mutable Geometry2D m_pathsOf;
    mutable QSizeF m_pathSize;
    mutable PathItemList m_paths;
    mutable QRectF m_bounds[2];
    mutable bool m_boundsKnown[2] = { false, false };
};

/// A group paints nothing itself, unless effects lie on all of its members together.
class GroupShapeVisual : public WithHitPlaces<ShapeVisual> {
public:
    using WithHitPlaces::WithHitPlaces;

    bool isGroupVisual() const override { return true; }
    /// The child's rectangle in a group of that size.
    QRectF calcChildGeometry(const AbstractVisual *child, const QSizeF &size) const;
    /// Members moved: the group becomes the box around them.
    void updatePosInfo();

    PathItemList getPaths() const override;
    void updateChildInfo(ShapeChangeHint hint) override;
    void onPaintBegin(VisualPaintEvent *event) override;
    void paintEvent(VisualPaintEvent *event) override;
    HRESULT visualEvent(VisualEvent *event) override;
    QRectF boundingRectSelf(int flag = 0) const override;
    void updateChildGeometry(AbstractVisual *child) override;
    /// How members are seen in a scene that turns the group as one; else the identity.
    QTransform cameraOfMembers() const;
    /// Only its members are hit.
    ZavHitTest hitTestSelf(const QPointF &, bool = false) override { return {}; }
    QRectF boundingRect4HitTest() const override { return m_hitPlaces.bounds(this); }

private:
    EffectSource effectSource(const KDrawingEnvParam &environment) const;
    void paintDepthOfMembers(QPainter *painter, const KDrawingEnvParam &environment) const;
    bool m_membersPainted = false;
};

/// All shapes of a page. Its coordinates are those of the page.
class ShapeTreeVisual : public WithHitPlaces<DefaultVisual> {
public:
    using WithHitPlaces::WithHitPlaces;

    /// Places children by what their shapes say.
    void updateChildGeometry(AbstractVisual *child) override;
    bool isNeedHitTest(const QPointF &point) const override { return visible(); }
    /// Gives a new shape its place in drawings that are not measured in twips of a page.
    virtual void adjustShapeAnchor(AbstractShape *shape, int left, int top, int right, int bottom);
};

/// Makes the visuals of shapes. Controls lie above this library: whoever has them registers how they are made.
class ShapeTreeFactory : public AbstractVisualFactory {
public:
    using ControlMaker = AbstractLayerControl *(*)(AbstractLayer *layer, AbstractContext *context);
    /// For a layer type.
    static void setControlMaker(int layerType, ControlMaker maker);

    AbstractVisual *createNormalVisual(AbstractModel *model, AbstractContext *context) override;
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override;
};

}
