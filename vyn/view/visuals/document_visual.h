#pragma once
// The root of what a pane shows: the pane's background, the slide in its frame, or what the pane paints itself.
#include "core/base/ptr.h"
#include "core/layer/visual.h"
#include "core/paint/variant_image.h"

#include <memory>

class IPaneHost;
class SlideLayer;
class SlideVisual;
class VynDocumentSelection;
struct ICoordService;
struct IKDrawingSession;
struct IPaneService;
struct IRenderInfo;
struct ISlide;

/// Lets the pane's agent paint and hit. The pane sets agent and coordinates while it is made, then unlocks painting.
class VynAbstractDocumentVisual : public AbstractVisual {
public:
    VynAbstractDocumentVisual(IPaneHost *pane, AbstractContext *context);

    // Not owned: the pane keeps them, and takes them away before they go.
    void setPaneService(IPaneService *service);
    IPaneService *getPaneService() const { return m_paneService; }
    void setCoordService(ICoordService *service) { m_coordService = service; }

    /// Nothing is painted or invalidated while it is locked, as in the beginning.
    void lockPaint() { m_paintLocked = true; }
    void unlockPaint() { m_paintLocked = false; }
    bool isPaintLocked() const { return m_paintLocked; }

    HRESULT paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment) override;
    ZavHitTest hitTest(double x, double y) override;
    /// From twips of the pane to device pixels.
    QTransform transform() const override;
    void reportSubDirty(AbstractVisual *sub) override;

    virtual IKDrawingSession *getDrawSession() { return nullptr; }
    /// The pane shows the document in another way now.
    virtual void onViewTypeChange() { }
    /// Where a slide lies in this pane; false for slides that have no place here.
    virtual bool calcSlideGeometry(const SlideVisual *visual, QRectF *out) const { return false; }

protected:
    void paintByService(zpt::PainterExt *painter);
    /// The place that the pane gives its page.
    QRectF pageRect() const;
    VynDocumentSelection *selection() const;
    /// Around the page. False when the page's place is not known.
    void paintBackground(zpt::PainterExt *painter);

    IPaneHost *m_pane;

private:
    IPaneService *m_paneService = nullptr;
    ICoordService *m_coordService = nullptr;
    mutable zbase::tv_stdptr<IRenderInfo> m_renderInfo;
    bool m_paintLocked = true;
};

class VynDocumentVisual : public VynAbstractDocumentVisual {
public:
    using VynAbstractDocumentVisual::VynAbstractDocumentVisual;

    HRESULT paint(zpt::PainterExt *painter, const KDrawingEnvParam &environment) override;
    ZavHitTest hitTest(double x, double y) override;
    ZavHitTest dragHitTest(double x, double y) override;
    QRectF calcDirtyRegion() override;
    IKDrawingSession *getDrawSession() override;
    void onViewTypeChange() override;
    bool calcSlideGeometry(const SlideVisual *visual, QRectF *out) const override;

    /// The slide, master, layout or notes page that the pane shows; null when it shows many, or nothing.
    virtual SlideVisual *getDisplayedSlideVisual() const;
    ISlide *getCurSlide() const;

private:
    SlideLayer *displayedSlide() const;
    void drawGridAndGuides(zpt::PainterExt *painter);
    HRESULT paintEmptyPane(zpt::PainterExt *painter);
    void paintNotesBackground(zpt::PainterExt *painter);
    void paintNotesPrompt(zpt::PainterExt *painter);
    void resetTextFilter() const;

    const std::shared_ptr<int> m_life = std::make_shared<int>(0); ///< for those who answer later
    const std::shared_ptr<zpt::ShownPictures> m_pictures = std::make_shared<zpt::ShownPictures>();
};
