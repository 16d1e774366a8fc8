#pragma once
#include "core/layer/visual.h"

class VynShapeTreeVisual;
struct ISlideBase;

/// A slide, master, layout or notes page in one pane: its background, what shows of its master, its shapes.
/// Lengths are twips from the corner of the slide.
class SlideVisual : public DefaultVisual {
public:
    using DefaultVisual::DefaultVisual;

    ISlideBase *getCoreSlide() const;
    VynShapeTreeVisual *getShapeTreeVisual() const;
    AbstractVisual *getBackgroundVisual() const override;

    QRectF rect() const override;
    /// Where the pane puts the slide. What lies beneath another slide lies where that one does.
    QRectF geometry() const override;
    void updateChildGeometry(AbstractVisual *child) override;
    AbstractVisual *findStableCoordinateVisual() const override { return const_cast<SlideVisual *>(this); }
    AbstractVisual *getRefCoordVisual4SpecialFill() const override { return const_cast<SlideVisual *>(this); }
    QTransform calcTransFromCurrent2Root() const override { return {}; }
    QTransform calcTransFromCurrent2View() const override { return transform(); }
    bool isLayerVisual() const override { return true; }

    void markRedrawDirty(RedrawHint hint) override;
    QRectF calcDirtyRegion() override;

    bool isNeedHitTest(const QPointF &) const override { return true; }
    /// Background and master are never hit through a slide.
    QList<AbstractVisual *> getHittestSubVisuals() const override;

    void renderSelf(zpt::PainterExt *painter, const KDrawingEnvParam *environment) override;

protected:
    /// The sub-visuals of all kinds, bottom first: background, masters, own shapes; null ones are left out.
    static QList<AbstractVisual *> layers(std::initializer_list<AbstractVisual *> visuals);
    VynShapeTreeVisual *shapesOf(ISlideBase *slide) const;
    /// The context that this view has for another slide, when that is a master or layout.
    class MasterSlideContext *masterContextOf(ISlideBase *slide) const;
    /// While this slide is painted, the masters below it take its theme and texts.
    void follow(ISlideBase *master);
    void unfollow(ISlideBase *master);

private:
    QList<AbstractVisual *> m_shown; ///< the layers when dirty areas were last asked for; only to be compared
};
