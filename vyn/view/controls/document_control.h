#pragma once
// The root of what acts in a pane. All input of the pane comes in here, all services of the pane are asked for here.
#include "core/base/ptr.h"
#include "core/layer/drop_target.h"
#include "core/layer/layer_control.h"
#include "core/layer/visual.h"

#include <memory>

class IPaneHost;
class ISlideOverlay;
class KCommentHandler;
class KVynGuideMove;
class VynDocumentLayer;
class VynSlideControl;
class VynSnapGrid;
struct IKWindow;
struct INotesPage;
struct PaneHit;

/// Made by the pane, once it has its context; owns that and the pane's tools.
class VynAbstractDocumentControl : public AbstractLayerControl {
public:
    VynAbstractDocumentControl(IPaneHost *pane, VynDocumentLayer *document, AbstractContext *context);
    ~VynAbstractDocumentControl() override;

    /// Completes the control for its kind of view; called once, right after it was made.
    void init();

    IPaneHost *pane() const { return m_pane; }
    IKView *getView() const;
    int viewKind() const;
    VynDocumentLayer *document() const;
    /// Of the slide that the pane shows; null when none is active.
    virtual VynSlideControl *getActiveSlideControl();
    /// A pane for notes pages passes over the slide that a page belongs to.
    AbstractLayerControl *getActiveSubLayerCtrl() override;
    IKWindow *getWindow() const;
    bool isDocReadOnly();
    /// Files may have slides without notes. Gives this page what it needs before people see it; nothing for null.
    void prepareNotes(INotesPage *notes);
    /// The caret stands in the notes of the slide.
    void enterNotes();
    /// Null where slides aren't edited.
    KCommentHandler *comments() const { return m_comments.get(); }
    /// Over everything else.
    void drawComments(zpt::PainterExt *painter);

    // Services of the pane
    IKApplication *getApplication() override;
    IKDocument *getDocument() override;
    ICursor *getCursor() override;
    ICaret *getCaret() override;
    ITimer *getTimer() override;
    IKDataTransfer *getDataTransfer() override;
    ICanvas *getCanvas() override;
    IKRubberBand *getRubberBand() override;
    IKViewportService *getViewPortService() override;
    IKTextTransactionTool *getTransactionTool() override;
    GlobalFilterMgr *getGlobalFilterMgr() override;
    HWND getHandle() override;
    IIme *getIme() override;
    QTransform getLayerTransform() override { return {}; }
    LayerUilControl *getUilControl() override;
    IZAVDropTargetManager *getDropTargetManager(bool create) override;
    IZavSnapGrid *getSnapGrid() override;
    ISmartGuidesService *getSmartGuidesService() override;
    AbstractVisualFactory *getVisualFactory() override;
    bool needDisplayInk() override;
    bool canEdit() override { return !isDocReadOnly(); }
    QVector<uint32_t> getSupportGlobalFilters() override;
    HRESULT getCoreObject(AbstractModel *model, IKCoreObject **out) override;
    void setScrollRepeat(bool on) override;

    // Drags and hits
    void mapToGlobal(double &x, double &y) override;
    bool canStartDrag(const QPointF &point) override;
    bool canDrop(const QMimeData *data) override;
    bool canDropText(const QMimeData *data) override;
    HRESULT onDrop(const QMimeData *data, AbstractModel *group, const QPointF &point, IKShapeRange **range) override;
    HRESULT translateHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out) override;
    HRESULT translateCursor(uint32_t code, int *cursor) override;
    HRESULT queryHint(const QPointF &point, QString *text) override;
    /// False where nothing of the pane itself lies, such as on a text.
    bool findPaneHit(const QPointF &point, PaneHit *out);

    // Input. Points are device pixels here, twips below.
    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y) override;
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT onWideChar(ULONG character) override;
    HRESULT onNotify(ULONG code, ZVALUE w, ZVALUE l) override;
    HRESULT onPaint(zpt::PainterExt *painter) override;
    HRESULT paint(zpt::PainterExt *) override { return S_OK; }
    QRectF calcUilDirtyRect() override;

protected:
    /// The interaction control of this kind of pane; the caller owns it.
    virtual LayerUilControl *createUilControl();

private:
    bool isWithoutSlides() const;
    HRESULT createFirstSlide(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y);

    IPaneHost *m_pane;
    LayerUilControl *m_uilControl = nullptr;
    std::unique_ptr<KCommentHandler> m_comments;
    std::unique_ptr<KVynGuideMove> m_guides;
    std::unique_ptr<ISlideOverlay> m_animations;
    bool m_isOnlyPressed = false; ///< what lies above the slide has the button, and no drag has begun
    std::unique_ptr<ISmartGuidesService> m_smartGuides;
    zbase::tv_stdptr<VynSnapGrid> m_snapGrid;
    zbase::tv_stdptr<IZAVDropTargetManager> m_dropTargets;
};

/// Of ordinary panes.
class VynDocumentControl : public VynAbstractDocumentControl {
public:
    using VynAbstractDocumentControl::VynAbstractDocumentControl;
};

/// Makes the controls of the lists of slides right below a document. The pane itself makes the document's visual.
class VynDocumentFactory : public AbstractVisualFactory {
public:
    AbstractLayerControl *createLayerControl(AbstractLayer *layer, AbstractContext *context) override;
};
