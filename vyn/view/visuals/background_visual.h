#pragma once
#include "core/drawing/shape_visual.h"

/// The background of a slide: always as large as the slide, with rounded corners in the panes of a window.
class SlideBackgroundVisual : public drawing::ShapeVisual {
public:
    using ShapeVisual::ShapeVisual;

    /// The gradient runs towards the title of the slide that is painted.
    bool isShadeToTileFill() const;

    QRectF rect() const override;
    QRectF geometry() const override { return rect(); }
    QRectF boundingRectSelf(int) const override { return rect(); }
    QRectF boundingRect() const override { return rect(); }
    QList<AbstractVisual *> getSubVisuals() const override { return {}; }
    /// It has no place of its own.
    bool visible() const override { return visibleSelf(); }

    void onPaintBegin(VisualPaintEvent *event) override;
    void onPaintEnd(VisualPaintEvent *event) override;
    void paintEvent(VisualPaintEvent *event) override;
    drawing::RelativeRectangle getGradiantfillFocusRectangle(
        const drawing::GradientFillFetcher *gradient) const override;
    ZavHitTest hitTestSelf(const QPointF &point, bool inner = false) override;
};

/// A theme that the environment brings along holds for what is painted between the two.
void beginThemeOverride(AbstractContext *context, const VisualPaintEvent *event);
void endThemeOverride(AbstractContext *context, const VisualPaintEvent *event);
