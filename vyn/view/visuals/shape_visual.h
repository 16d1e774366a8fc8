#pragma once
#include "core/drawing/shape_visual.h"
#include "core/layer/object.h"
#include "core/paint/variant_image.h"

class VynIndividualShape;
struct ISlideBase;

/// Shapes that have it, with any value, show a play sign on their film.
constexpr char FilmSignTag[] = "ZAV_WM_MEDIACOVER_FLAG";

/// As long as it lives, people see on the slide that the film is still on its way from the web.
class FilmOnItsWay {
public:
    explicit FilmOnItsWay(drawing::AbstractShape *shape);
    ~FilmOnItsWay();
    FilmOnItsWay(const FilmOnItsWay &) = delete;

    static bool is(const drawing::AbstractShape *shape);

private:
    const ObjectRef<drawing::AbstractShape> m_shape;
};

/// A shape of a slide, layout, master or notes page in one pane, with all that it inherits as a placeholder.
class VynIndividualShapeVisual : public drawing::ShapeVisual {
public:
    /// The page that the shape lies on.
    VynIndividualShapeVisual(ISlideBase *page, AbstractContext *context);

    VynIndividualShape *vynShape() const;
    ISlideBase *page() const { return m_page; }

    // --- Painting

    /// False when the shape shows nothing in that environment. Placeholders of masters and layouts only show through
    /// those of the slide.
    bool needPaint(const KDrawingEnvParam &environment) const;
    HRESULT visualEvent(VisualEvent *event) override;
    void paintEvent(VisualPaintEvent *event) override;
    bool needServiceOfChild(const KDrawingEnvParam &environment) const override;
    void onPaintBegin(VisualPaintEvent *event) override;
    void onPaintEnd(VisualPaintEvent *event) override;
    zpt::PartInfo documentPart() const override;
    QRectF getDirtyRect(RedrawHint hint) const override;
    KDrawingEnvParam getParam4WrapPath() const override;
    HRESULT drawSingleVisualRubber(VisualEvent *event, ShapeVisual *rubber) override;

    // --- What it looks like

    drawing::Geometry2D geometry2D() const override;
    const drawing::Transform2D *transform2D() const override;
    drawing::FillFetcher fill() const override;
    drawing::OutlineFetcher outline() const override;
    drawing::EffectListFeather effects() const override;
    drawing::EffectList effectsDataWithFollow() const override;
    drawing::Scene3D scene3D() const override;
    drawing::Shape3D shape3DProps() const override;
    zpt::VariantImage *getCurrentFrameImage() const override { return m_frame.get(); }
    /// The present frame of a film; null when none plays.
    void updateVideoCurrentFrame(const zpt::VariantImage *frame)
    {
        m_frame = frame ? std::make_unique<zpt::VariantImage>(*frame) : nullptr;
    }
    QMargins getTextBoxInset() const override;

    // --- Hits

    bool visible() const override;
    bool canSelect() const override { return visible(); }
    bool needInnerHittest(bool flag) const override;
    ZavHitTest hitTestInnerLayer(const QPointF &point, bool inner = false) override;
    bool needHitTestGeomerty(const QPointF &point) const override;

    // --- Place

    void setAnchorRect(const QRectF &rect) override;
    void setAnchorOffset(const QPointF &offset) override;
    void setAnchorSize(const QSizeF &size) override;
    void updateChildInfo(drawing::ShapeChangeHint hint) override;
    void autoFitText() override;
    bool removeAutoFit(int flags, int handle) override;

    void beforeChangeModel(AbstractModel *model, unsigned hint) override;
    void onModelChanged(AbstractModel *model, unsigned hint) override;

private:
    /// It belongs to a master or layout, which only lends it.
    bool isPattern() const;
    void resetMediaBar();
    /// Neither form nor contents.
    bool isNothing() const;
    void drawPlayBtn(VisualPaintEvent *event) const;
    void drawDownloading(zpt::PainterExt *painter, double pixel) const;
    void drawWebExtHostShape(VisualPaintEvent *event) const;
    void drawDashFrame(zpt::PainterExt *painter) const;

    ISlideBase *m_page;
    std::unique_ptr<zpt::VariantImage> m_frame;
};

/// Follows a title, which backgrounds may be shaded towards.
bool isTitleOrSlideImagePlaceholder(const drawing::AbstractShape *shape);

/// Tells who paints which header or footer field, for as long as it is painted.
class PlaceholderFieldScope {
public:
    PlaceholderFieldScope(const VynIndividualShape *shape, const KDrawingEnvParam &environment);
    ~PlaceholderFieldScope();
    PlaceholderFieldScope(const PlaceholderFieldScope &) = delete;
    PlaceholderFieldScope &operator=(const PlaceholderFieldScope &) = delete;

private:
    IKFieldPaintHandler *m_handler = nullptr;
    int m_field = 0;
};

class VynGroupShapeVisual : public drawing::GroupShapeVisual {
public:
    using GroupShapeVisual::GroupShapeVisual;
    void setAnchorRect(const QRectF &rect) override;
    zpt::PartInfo documentPart() const override;
};

/// Embedded controls take the size of their shape; those in a group grow with it. Twips.
void resizeOleControls(drawing::AbstractShape *shape, const QSizeF &size);
