#pragma once
// What is special about the pages for notes and handouts.
#include "vyn/view/visuals/background_visual.h"
#include "vyn/view/visuals/container_visuals.h"
#include "vyn/view/visuals/shape_visual.h"

#include <memory>

class SlideImgGenerator;

/// In the pane below the slide: nothing but the text of the notes, as large as the pane.
class VynNotespageShapeTreeVisual : public VynShapeTreeVisual {
public:
    using VynShapeTreeVisual::VynShapeTreeVisual;
    QList<AbstractVisual *> getSubVisuals() const override;
    void updateChildGeometry(AbstractVisual *child) override;
    ZavHitTest hitTest(double x, double y) override { return DefaultVisual::hitTest(x, y); }
    ZavHitTest dragHitTest(double x, double y) override { return DefaultVisual::dragHitTest(x, y); }
};

/// Upright and without a look of its own, whatever it is like on the page.
class VynNotespageShapeVisual : public VynIndividualShapeVisual {
public:
    using VynIndividualShapeVisual::VynIndividualShapeVisual;

    double rotation() const override { return 0; }
    bool horizontalFlip() const override { return false; }
    bool verticalFlip() const override { return false; }
    void updateChildGeometry(AbstractVisual *child) override;
    void paintEvent(VisualPaintEvent *) override { }
};

/// On whole pages for notes. The placeholder for a slide shows the one that the notes are for.
class VynSlideImagePlaceHolderVisual : public VynIndividualShapeVisual {
public:
    VynSlideImagePlaceHolderVisual(ISlideBase *page, AbstractContext *context);
    ~VynSlideImagePlaceHolderVisual() override;

    QList<AbstractVisual *> getSubVisuals() const override;
    drawing::FillFetcher fill() const override;
    bool needHitTestGeomerty(const QPointF &point) const override;
    void paintEvent(VisualPaintEvent *event) override;

private:
    /// A new shape becomes a placeholder only after it has come into view.
    bool isSlideImage() const;
    ISlideBase *slide() const;

    std::unique_ptr<SlideImgGenerator> m_generator;
};

/// Frames show where slides will be.
class VynHandoutMasterBackGroundShapeVisual : public SlideBackgroundVisual {
public:
    using SlideBackgroundVisual::SlideBackgroundVisual;
    void paintEvent(VisualPaintEvent *event) override;
};
