#pragma once
#include "core/base/core_object.h"
#include "core/layer/view.h"
#include "vyn/api/interfaces/animation_view.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/view/controls/core_view_services.h"

#include <memory>
#include <vector>

class AbstractContext;
class KImeComposition;
class KVDocumentWindow;
class KVViewPage;
class SlideLayer;
class VynAbstractDocumentControl;
class VynAbstractDocumentVisual;
class VynDocumentLayer;
struct ICommandDispatcherEx;
struct ICoordService;
struct IPaneService;

/// What tells panes of different kinds apart. Scripts know the view type.
struct PaneTraits {
    int viewType;
    PaneZoomMode zoomMode;
    float minZoom, maxZoom; ///< percent
    float zoomFactor; ///< at this many percent * 100 a slide has its own size
    bool holdsShow = false; ///< KPodiumShowPane

    static const PaneTraits &of(int kind);
};

/// One pane of a document window: the view that a widget shows and drives. It makes the control, the visual and the
/// layout for its kind and lends them caret, scroll bars and coordinates; it decides little itself.
class KVPane : public KViewEventImpl<IShellViewEvent>,
               public KCoreObject<KViewBase<vynoldapi::Pane>>,
               public KViewportServiceBase,
               public IKPaneInfo,
               public IPaneHost {
    Z_MAP_BEGIN(KVPane)
    Z_ITEM(vynoldapi::Pane)
    Z_ITEM(IKVynView)
    Z_ITEM(IKView)
    Z_ITEM(IKCoreObject)
    Z_ITEM(IViewEvent)
    Z_ITEM_AS(IGeneralEvent, IViewEvent)
    Z_ITEM(IShellViewEvent)
    Z_ITEM(IActionTarget)
    Z_ITEM(IDataPump)
    Z_ITEM(IKViewportService)
    Z_ITEM(IKPaneInfo)
    Z_ITEM_FN(iidOf<IKEzuView>(), createAnimationView)
    Z_MAP_END
public:
    /// E_FAIL when there is no pane of that kind.
    static HRESULT create(KVDocumentWindow *window, KVViewPage *page, int kind, KVPane **out);
    virtual ~KVPane();
    void _OnDestroy() override;

    KVDocumentWindow *window() const { return m_window; }
    AbstractContext *context() const { return m_context; }
    VynAbstractDocumentControl *documentControl() const { return m_control; }
    IPaneService *agent() const { return m_agent.get(); }

    /// The document changed; which bits: DocumentChange. 0: many slides.
    void onDocumentChanged(unsigned changes, int slideId);
    void onSelectionChanged(unsigned flags);
    void followShownSlide();
    /// The colours around slides.
    void applyAppearance();
    /// The window shows its document in another way now.
    void onViewTypeChange();
    /// Left, top and size of the slide or page, in twips of the pane.
    QRectF pageRect() const;

    // ---- IKView, IKVynView, vynoldapi::Pane ----
    BOOL _Active() override { return KObjectNode::_Active(); }
    using KObjectNode::_Active;
    void SetClientSize(int width, int height) override;
    void GetClientSize(int *width, int *height) override;
    HRESULT ShowPane(int show) override;
    IKWindow *GetWindow() override;
    IKDocument *GetPresentation() override;
    IKSelection *GetSelection() override;
    HRESULT HitTest(int x, int y, ZavHitTest *out) override;
    HRESULT DrawToHost(ZVALUE, ZVALUE) override;
    LayerUilControl *GetUilControl() override;
    HRESULT GetShownSlideObject(IUnknown **out) override;
    IKViewportService *GetViewportService() override { return this; }
    HRESULT GetOpWorkSpaceAt(int x, int y, IKOpWorkSpace **out) override;
    IZAVDropTargetManager *GetDropTargetManager() override;
    bool CanDrop(const QMimeData *data) override;
    HRESULT OnDrop(const QMimeData *data, const QPoint &twips, IKShapeRange **range) override;
    /// The window shows it as the one in front; its widget takes the keys from other panes.
    void ActivatePane() override;
    int CanMoveToNeighbour(int direction, int) override;
    HRESULT QueryService(const GUID &id, void **out) override;
    GlobalFilterMgr *GetGlobalFilterMgr() override;
    AbstractLayerControl *GetDocumentControl() override;
    IViewEvent *GetViewEvent() override { return this; }
    IActionTarget *GetActionTarget() override { return this; }
    int GetKind() override { return m_kind; }
    HRESULT GetShownSlide(IUnknown **out) override;
    drawing::ShapeTreeControl *GetShownShapeTreeControl() override;
    IKVynViewPage *GetViewPage() override;
    MEMBERS_OF_Pane

    // ---- Input and commands, from the widget ----
    HRESULT Get(const GUID *group, ULONG code, void *in, void *out) override;
    HRESULT Exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments) override;
    HRESULT GetTargetType(const GUID *group, ULONG *type) override;
    HRESULT OnEvent(ULONG code, ZVALUE a, ZVALUE b) override;
    HRESULT OnMouse(int action, int button, ZAV_ShiftState shift, int x, int y) override;
    HRESULT OnGesture(int code, int x, int y) override;
    HRESULT OnTouchGesture(tagZAV_TouchGesture *gesture) override;
    HRESULT OnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT OnPaint(zpt::PainterExt *painter) override;
    HRESULT OnWideChar(ULONG character) override;
    HRESULT OnSecondEvent(ULONG code, ZVALUE a, ZVALUE b) override { return OnEvent(code, a, b); }

    // ---- IKViewportService ----
    HRESULT DPtoLP(POINT *points, int count) override;
    HRESULT LPtoDP(POINT *points, int count) override;
    HRESULT GetViewRect(QRect *out) override;
    HRESULT SetZoomValue(int zoom, int percentFlag) override;
    HRESULT PreparePainter(zpt::PainterExt *painter, int mode) override;
    HRESULT Invalidate(const QRect *rect, int flags) override;
    HRESULT TestPoint(int x, int y, VARIANT_BOOL *inAutoScrollZone) override;
    HRESULT GetZoom(float *percent) override;
    HRESULT SetZoom(float percent) override;
    HRESULT ScrollToRect(const QRect &twips) override;

    // ---- IKPaneInfo ----
    int GetPaneKind() override { return m_kind; }
    IPaneService *GetPaneAgent() override { return m_agent.get(); }
    int GetZoomMode() override { return traits().zoomMode; }
    int GetMaxZoom() override { return int(traits().maxZoom); }
    int GetMinZoom() override { return int(traits().minZoom); }
    HRESULT GetFitFlag(int *out) override;
    HRESULT SetFit(int fit) override;
    HRESULT SetZoomPercent(int percent) override;
    HRESULT GetEditedParagraph(QString *text, int *anchor, int *cursor) override;
    HRESULT SelectInParagraph(int start, int length) override;
    HRESULT GetTypingFont(QFont *font) override;
    HRESULT SetClearEmptyTextBoxes(int on) override;

    // ---- IPaneHost: asked by control, visual and layout ----
    IKView *view() override { return this; }
    IKSectionsStateInfo *sections() override;
    HRESULT onPaneNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    drawing::KEquidistancePasteHelper *pasteSteps() override;
    void forgetDocumentControl() override;
    bool zoomPoint(double *x, double *y) override;

protected:
    KVPane() = default;

private:
    enum ThumbnailColumn { LeaveColumn, FitColumn };

    HRESULT init(KVDocumentWindow *window, KVViewPage *page, int kind);
    void createControlAndVisual();
    HRESULT createAnimationView(void **out);
    const PaneTraits &traits() const { return PaneTraits::of(m_kind); }
    VynDocumentLayer *documentLayer() const;
    /// Null unless this pane is the column beside the slide that the window shows now.
    IKThumbnailWindow *thumbnailWindow() const;
    void applyZoom(float percent, ThumbnailColumn column);
    int lastThumbnailNumber() const;
    HRESULT showToolTip();
    void followCaret(HRESULT answer) const;
    HRESULT handleIme(ULONG code, ZVALUE w, ZVALUE l);
    void clearEmptyTextBoxes();
    /// Makes the column of thumbnails as wide as they are at that zoom.
    void fitThumbnailColumn(float percent);

    KVDocumentWindow *m_window = nullptr;
    KVViewPage *m_page = nullptr;
    int m_kind = -1;
    AbstractContext *m_context = nullptr; ///< the control's
    VynAbstractDocumentControl *m_control = nullptr; ///< the document's
    VynAbstractDocumentVisual *m_visual = nullptr; ///< the document's
    zbase::tv_stdptr<IPaneService> m_agent;
    zbase::tv_stdptr<ICoordService> m_coord;
    std::unique_ptr<KImeComposition> m_composition;
    QSize m_size { 100, 100 }; ///< device pixels
    QPoint m_mouse; ///< device pixels
    float m_lastZoom = 0;
    const SlideLayer *m_shownSlide = nullptr; ///< compared, never used
    bool m_clearEmptyTextBoxes = false;
};

/// The slide or page that people see in a window, wherever they write: zoom, pens and places on the screen mean this one.
/// Null without one.
KVPane *shownPane(IKVynWindow *window);
