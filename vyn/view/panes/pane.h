#pragma once
// How a pane lays out, paints and hits what it shows. View widgets talk to the pane's agent, never to the pane itself.
#include "core/base/strings.h"
#include "core/base/unknown.h"

#include <QRectF>

#include <memory>

class IPaneHost;
class KCoordService;
class KDrawingTool;
class VynAbstractDocumentControl;
struct IPresentation;
struct ZavHitTest;
namespace zpt {
class PainterExt;
}

/// What a pane is told of.
enum PaneChange { DocumentChanged = 0, SelectionChanged = 1, PaneZoomChanged = 2, PaneSizeChanged = 3 };

/// What a change of the document touched.
enum DocumentChange : unsigned {
    SlideListChanged = 0x2,
    LayoutChanged = 0x20, ///< or master: what follows it looks different
    MasterContentChanged = 0x40,
    SlideContentChanged = 0x4,
    EverythingChanged = 0x80, ///< such as the page size
    SectionsChanged = 0x80000,
    SlideCountChanged = 0x800000,
};

/// Tells which slide a change of the document touched.
struct SlideChange {
    int slideId = 0; ///< 0: many
};

/// What lies under the pointer in a pane. Rectangles are device pixels.
struct PaneHit {
    enum Part {
        BesideSlide = 0, ///< in the column of the numbers
        OnSlide = 1,
        Gap = 2, ///< between slides
        Nothing = 3,
        AnimationMark = 4,
        SoundMark = 5,
        SectionHeader = 7,
        SectionArrow = 8,
        SectionGap = 9, ///< where two sections meet
    };
    int part = Nothing;
    int target = 0; ///< k > 0: the item k - 1; k <= 0: the gap before the item -k
    QRectF itemRect;
    QRectF numberRect; ///< of the slide under the pointer
    int section = -1; ///< from 1
    QRectF headerRect;
    int columns = 1;
};

/// Layout and painting. Rectangles and sizes of the client area are device pixels, all others twips at 100 %.
struct IPaneCore : IUnknown {
    /// Whether the change asks for a new layout.
    virtual bool WantsNotification(PaneChange kind, unsigned flags) { return true; }
    /// fitZoom: first finds the zoom at which everything fits.
    virtual HRESULT Layout(bool fitZoom, KCoordService *coord, const QRectF &client) { return S_OK; }
    /// What is visible.
    virtual HRESULT SetViewRect(KCoordService *coord, const QRectF &client) { return S_OK; }
    virtual HRESULT HitTest(int x, int y, KCoordService *coord, ZavHitTest *out) { return S_OK; }
    /// The painter stands in twips of the pane.
    virtual HRESULT Paint(zpt::PainterExt *painter, const QSize &client) { return S_OK; }
    /// Shows many small slides; otherwise one page.
    virtual bool IsItemPane() { return false; }
    /// Those that it shows. Borrowed.
    virtual const KDrawingTool *GetSlides() { return nullptr; }
    /// Paints one missing picture. `dirty` is where; `more` when others are left.
    virtual HRESULT LoadPendingPreviews(QRect *dirty, bool *loaded, bool *more)
    {
        *loaded = *more = false;
        return S_OK;
    }
    virtual HRESULT OnPaneUpdate(PaneChange kind, unsigned flags, const SlideChange *change) { return E_FAIL; }
    virtual HRESULT SetFocused(bool focused) = 0;
    virtual bool IsFocused() = 0;
    virtual void SetShown(bool) { }
    virtual int GetColumnCount() { return 1; }
    virtual void SetDocumentControl(VynAbstractDocumentControl *control) = 0;
    virtual bool HasSectionsShown() { return false; }
};
Z_IID(IPaneCore, "F64D821F-37AA-4EEE-A926-EA7DC81DB5C7")

/// Where things lie, in twips of the pane.
struct ICoordCore : IUnknown {
    virtual HRESULT ComputeFitZoom(double dpiX, double dpiY, const QRectF &client, double *zoom) { return E_FAIL; }
    virtual HRESULT GetItemRect(int index, QRectF *out) { return E_FAIL; }
    /// With the gaps around it, and the header of the section that it begins.
    virtual HRESULT GetCellRect(int index, QRectF *out) { return E_FAIL; }
    virtual HRESULT GetSectionRect(int index, QRectF *out) { return E_FAIL; } ///< of its header; from 0
    virtual HRESULT GetCurrentIndex(int *out) { return E_FAIL; }
    virtual HRESULT GetVisibleRange(int *first, int *last) { return E_FAIL; }
};
Z_NAMED_IID(ICoordCore)

/// Messages that move a pane, beside ScrolledVertically and ScrollRepeat.
enum PaneScroll : int {
    ScrollUpdate = 0,
    PageMoved = 2, ///< inside of its contents
    ShowWholePage = 0x100000,
};

struct IScrollHandler : IUnknown {
    /// Brings bars and offset in line after a change of size or a message. Request is a ScrollRequest.
    virtual HRESULT UpdateScrollBars(const QSize &client, KCoordService *coord, int message, int request, int position)
    {
        return E_NOTIMPL;
    }
    virtual bool IsInAutoScrollZone(int x, int y) { return false; }
    /// The next update brings the current item into view.
    virtual HRESULT RequestEnsureVisible() { return E_NOTIMPL; }
    /// With the least movement.
    virtual HRESULT ScrollToRect(const QSize &client, KCoordService *coord, const QRect &twips) { return E_NOTIMPL; }
    virtual HRESULT SetScrollPosition(const QSize &client, KCoordService *coord, const QPoint &twips)
    {
        return E_NOTIMPL;
    }
};
Z_NAMED_IID(IScrollHandler)

struct IVynHitTestInfo : IUnknown {
    virtual HRESULT GetHitRecord(PaneHit *out) = 0;
    /// Device pixels.
    virtual HRESULT PaintHoverFrame(zpt::PainterExt *painter, const QRectF &rect) { return E_NOTIMPL; }
    /// What was hit last is where a drag would go: between slides, or onto the one in the rectangle.
    virtual HRESULT PaintDropFeedback(zpt::PainterExt *painter, const QRectF &rect) { return E_NOTIMPL; }
    /// Where slides would be inserted behind that many others; the section counts from 1.
    virtual HRESULT PaintInsertionMark(zpt::PainterExt *painter, int slidesBefore, int section) { return E_NOTIMPL; }
    virtual HRESULT GetToolTipText(int index, BSTR *out) { return E_NOTIMPL; }
    /// Section from 1; arrow: of the sign that opens it.
    virtual HRESULT GetSectionToolTip(int section, bool arrow, BSTR *out) { return E_NOTIMPL; }
};
Z_IID(IVynHitTestInfo, "858E6E06-7ACA-49CD-885F-325D391B309C")

struct IThumbnailTool : IUnknown {
    /// Brings the slide to the top.
    virtual HRESULT ScrollToSlide(int index) = 0;
};
Z_IID(IThumbnailTool, "2964313A-BB1E-4355-B882-69E81E9C2FDF")

/// Where the slides of a pane lie, for those who only know the pane's view.
struct IRenderInfo : ICoordCore { };
Z_IID(IRenderInfo, "F45A25ED-77CC-4D0A-B2C6-B183FAC1792E")

/// All that a view widget needs of its pane. Sizes are device pixels.
struct IPaneService : IUnknown {
    virtual HRESULT Paint(zpt::PainterExt *painter) = 0;
    virtual bool IsItemPane() = 0;
    virtual HRESULT LoadPendingPreviews(QRect *dirty, bool *loaded, bool *more) = 0;
    /// Twips.
    virtual HRESULT HitTest(int x, int y, ZavHitTest *out) = 0;
    /// 1 is 100 %. fit: the pane chooses itself.
    virtual HRESULT SetZoom(double zoom, bool fit) = 0;
    virtual double GetZoom() = 0;
    virtual HRESULT ComputeFitZoom(double *zoom) = 0;
    /// Lays out and scrolls; see IScrollHandler::UpdateScrollBars.
    virtual HRESULT Refresh(int message, int request, int position) = 0;
    virtual bool IsInAutoScrollZone(int x, int y) = 0;
    /// A change of the document (DocumentChange) or of the selection; 1: of the selected text alone.
    virtual HRESULT Notify(unsigned flags, const SlideChange *change) = 0;
    virtual HRESULT NotifySelection(unsigned flags) = 0;
    virtual HRESULT SetDocumentControl(VynAbstractDocumentControl *control) = 0;
    virtual HRESULT SetClientSize(int width, int height, bool fit = false) = 0;
    /// ICoordService, IRenderInfo, IPaneCore, and whatever else the pane answers. Out with a reference.
    virtual HRESULT QueryService(const GUID &id, void **out) = 0;
    virtual HRESULT SetFocused(bool focused) = 0;
    virtual HRESULT SetPaneVisible(bool visible) = 0;
    virtual int GetColumnCount() = 0;
    virtual bool HasSectionsShown() = 0;
    virtual HRESULT ScrollToRect(const QRect &twips) = 0;
    virtual HRESULT ScrollTo(const QPoint &twips) = 0;
    virtual HRESULT SetResolution(double dpiX, double dpiY) = 0;
    virtual HRESULT GetResolution(double *dpiX, double *dpiY) = 0;
    // Behind the slides of all panes; both 0: as the theme has it.
    virtual void SetBackgroundColors(QRgb top, QRgb bottom) = 0;
    virtual void GetBackgroundColors(QRgb *top, QRgb *bottom) = 0;
};
Z_IID(IPaneService, "57D57F40-B9B0-4D2A-9CD4-13BCD77E2DC5")

/// What all panes keep.
class KPaneBase : public IPaneCore, public ICoordCore, public IScrollHandler, public IVynHitTestInfo {
    Z_MAP_BEGIN(KPaneBase)
    Z_ITEM(IVynHitTestInfo)
    Z_ITEM(IPaneCore)
    Z_ITEM(ICoordCore)
    Z_MAP_END
public:
    virtual ~KPaneBase();

    /// Called once, by the factory.
    void bind(IPaneHost *host, IPresentation *presentation);
    IPresentation *presentation() const { return m_presentation; }

    HRESULT SetFocused(bool focused) override;
    bool IsFocused() override { return m_focused; }
    void SetDocumentControl(VynAbstractDocumentControl *control) override;
    const KDrawingTool *GetSlides() override { return m_slides.get(); }
    HRESULT GetHitRecord(PaneHit *out) override;

protected:
    virtual std::unique_ptr<KDrawingTool> CreateDrawingTool() = 0;
    /// Repaints the pane, or what lies in the rectangle (device pixels).
    void invalidate(const QRect *device = nullptr) const;

    IPaneHost *m_host = nullptr;
    IPresentation *m_presentation = nullptr;
    VynAbstractDocumentControl *m_documentControl = nullptr;
    std::unique_ptr<KDrawingTool> m_slides; ///< those that the pane shows
    PaneHit m_hit;
    bool m_focused = false;
};

/// Makes the pane of a ViewKind and its agent, which comes with a reference. E_FAIL for kinds without one.
HRESULT createPane(IPaneHost *host, int kind, IPresentation *presentation, IPaneService **out);
/// The document closes: forgets the pictures of its slides.
HRESULT dropPresentationCaches(IPresentation *presentation);
/// The program ends.
HRESULT shutdownPaneCaches();
