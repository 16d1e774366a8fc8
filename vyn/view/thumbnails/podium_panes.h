#pragma once
// What the speaker sees of the slides while a show runs.
#include "vyn/api/interfaces/player.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/panes/drawing_tool.h"
#include "vyn/view/thumbnails/thumbnails_pane.h"

/// The speaker's desk is dark in every skin.
QColor presenterColor(const char *key, const QColor &standard);
void paintDesk(zpt::PainterExt *painter, const QSize &client);

struct IPodiumThumbnailTool : IUnknown {
    /// The slides of the show in their order.
    virtual HRESULT SetSlides(IKShowSlides *slides) = 0;
    /// The one that is marked, or shown alone.
    virtual HRESULT SetCurrentIndex(int index) = 0;
};
Z_NAMED_IID(IPodiumThumbnailTool)

/// The slides of a show. One may come several times, so places count, not slides.
class KShowDrawingTool : public KDrawingTool {
public:
    /// alone: the pane shows nothing but the current one.
    KShowDrawingTool(IPresentation *presentation, bool alone)
        : KDrawingTool(presentation)
        , m_alone(alone)
    {
    }
    /// Whether they are others than before.
    bool setSlides(IKShowSlides *slides);
    void setCurrent(int index) { m_current = index; }

    int slideCount() const override;
    ISlideBase *slideAt(int index) const override;
    ISlideBase *shownSlide() const override { return slideAt(shownIndex()); }
    int indexOf(ISlideBase *slide) const override;
    void show(ISlideBase *) const override { }
    int shownIndex() const override { return m_alone ? 0 : m_current; }
    std::vector<int> selectedIndexes() const override;

protected:
    std::vector<int> categories() const override;

private:
    const bool m_alone;
    std::vector<zbase::tv_stdptr<ISlide>> m_all;
    int m_current = -1;
};

/// One row of all slides, in which the shown one is framed.
class KPodiumThumbnailsPane : public KThumbnailsPaneBase, public IPodiumThumbnailTool {
    Z_MAP_BEGIN(KPodiumThumbnailsPane)
    Z_ITEM(IVynHitTestInfo)
    Z_ITEM(IPaneCore)
    Z_ITEM(ICoordCore)
    Z_ITEM(IPodiumThumbnailTool)
    Z_MAP_END
public:
    bool WantsNotification(PaneChange kind, unsigned) override { return kind == DocumentChanged || kind == SelectionChanged; }
    HRESULT ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom) override;
    HRESULT Paint(zpt::PainterExt *painter, const QSize &client) override;
    HRESULT SetSlides(IKShowSlides *slides) override;
    HRESULT SetCurrentIndex(int index) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
    void LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const override;
    bool RunsAcross() const override { return true; }
    bool IsCaretShown() const override { return false; } // nobody inserts slides during a show
    QRect NumberRect(const QRect &) const override { return {}; }
    QRect MarkRect(const QRect &, MarkPlace) const override { return {}; }
    void PaintDecorations(zpt::PainterExt *, int, const QRect &, bool) override { }
    bool looksFocused() const override { return true; } // the shown slide is always marked as such
    HRESULT GetEnsurePosition(const QRectF &visible, QPointF *position) const override;
    BarPolicy GetVerticalBarPolicy() const override { return NeverShown; }

    KShowDrawingTool *tool() const { return static_cast<KShowDrawingTool *>(m_slides.get()); }
};

/// The slide that comes next; black at the end.
class KPodiumNextThumbnailsPane : public KPodiumThumbnailsPane {
public:
    HRESULT ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom) override;
    HRESULT Paint(zpt::PainterExt *painter, const QSize &client) override;

protected:
    std::unique_ptr<KDrawingTool> CreateDrawingTool() override;
    void LayOutItems(KRectArray *array, const KCoord &coord, const QSize &client) const override;
    BarPolicy GetHorizontalBarPolicy() const override { return NeverShown; }
};
