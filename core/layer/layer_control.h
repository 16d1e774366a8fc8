#pragma once
// The side of a layer that acts: input, commands, drops and the services of the pane, one for each layer and view.
#include "core/base/ptr.h"
#include "core/layer/command.h"
#include "core/layer/hit_test.h"
#include "core/layer/input.h"
#include "core/layer/js_core_obj.h"

#include <QList>
#include <QPointF>
#include <QRectF>
#include <QTransform>
#include <QVector>

#include <atomic>

class AbstractContext;
class AbstractLayer;
class AbstractModel;
class AbstractSelection;
class AbstractVisual;
class AbstractVisualFactory;
class GlobalFilterMgr;
class ISmartGuidesService;
class LayerUilControl;
class QMimeData;
struct ICanvas;
struct ICaret;
struct ICursor;
struct IIme;
struct IKApplication;
struct IKCoreObject;
struct IKDataTransfer;
struct IKDocument;
struct IKDropTarget;
struct IKRubberBand;
struct IKScrollBar;
struct IKShapeFormatBrush;
struct IKShapeRange;
struct IKTextTransactionTool;
struct IKViewportService;
struct ITimer;
struct IZAVDropTargetManager;
struct IZavSnapGrid;
struct ZavDropParam;

namespace zpt {
class PainterExt;
}

/// A node of the control tree. Its layer's view data own it; the root is made by the pane and owns the context.
///
/// Messages travel down through the virtual operation of each control on the way, so that every level can be changed
/// alone. An answer other than NotHandled ends the journey. Points are twips of the control's own layer.
class AbstractLayerControl : public KJsCoreObj {
public:
    static std::atomic<int> s_class_type_counter;

    /// The layer may be null.
    AbstractLayerControl(AbstractLayer *layer, AbstractContext *context);
    virtual ~AbstractLayerControl();
    AbstractLayerControl(const AbstractLayerControl &) = delete;
    AbstractLayerControl &operator=(const AbstractLayerControl &) = delete;

    // Services of the pane. Each asks the control above; the root forwards to its view. Null without a pane.
    virtual ICursor *getCursor();
    virtual ICaret *getCaret();
    virtual ITimer *getTimer();
    virtual IUnknown *getDragType();
    virtual IKDataTransfer *getDataTransfer();
    /// From this layer to twips of the pane.
    virtual QTransform getLayerTransform();
    virtual QTransform getLayerTransformSpecific(int parts);
    virtual IKApplication *getApplication();
    virtual IKDocument *getDocument();
    virtual IKRubberBand *getRubberBand();
    /// Its own, never that of the control above.
    virtual LayerUilControl *getUilControl() { return nullptr; }
    virtual IKViewportService *getViewPortService();
    virtual IKTextTransactionTool *getTransactionTool();
    /// Its own; the root answers that of the pane.
    virtual ICommandDispatcherEx *getCmdDispatch() { return nullptr; }
    virtual IZAVDropTargetManager *getDropTargetManager(bool create);

    // The tree
    virtual AbstractLayer *getLayer() { return m_layer; }
    /// Makes what lies below this layer.
    virtual AbstractVisualFactory *getVisualFactory() { return nullptr; }
    /// For the window of this view, made on demand.
    virtual AbstractSelection *getSelection();
    virtual AbstractSelection *getSelectionNoCreate();
    virtual AbstractContext *getContext() { return m_context; }
    virtual AbstractVisual *getVisual();
    /// The control below whose layer holds the active selection.
    virtual AbstractLayerControl *getActiveSubLayerCtrl();
    /// The deepest control of the active chain, or this one.
    virtual AbstractLayerControl *getNearestLayerControl();
    virtual AbstractLayerControl *getSupLayerControl();
    virtual QList<AbstractLayerControl *> getSubLayerControls();
    /// The control under the point, null where this layer hits nothing.
    virtual AbstractLayerControl *layerHitTest(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);

    // Drag and hit
    virtual bool canStartDrag(const QPointF &point);
    virtual bool canDrop(const QMimeData *data);
    virtual bool canChangePage() { return false; } ///< for add-ons
    /// ScrollRepeat comes while on.
    virtual void setScrollRepeat(bool on);
    virtual void mapToGlobal(double &x, double &y);
    virtual HRESULT hitTest(double x, double y, ULONG flags, ZavHitTest *out);
    virtual HRESULT translateHitTest(const ZavHitTest &hit, ZAV_ShiftState shift, ZAV_HitTest *out);
    virtual HRESULT translateCursor(uint32_t code, int *cursor) { return E_FAIL; }

    // Set-up and objects
    virtual HRESULT initUilControl() { return S_OK; }
    /// The automation object of a model, out with a reference.
    virtual HRESULT getCoreObject(AbstractModel *model, IKCoreObject **out) { return E_FAIL; }
    virtual ICanvas *getCanvas();
    virtual GlobalFilterMgr *getGlobalFilterMgr();
    virtual IZavSnapGrid *getSnapGrid();
    virtual bool needDisplayInk();
    /// Ids of the process-wide handlers that work here.
    virtual QVector<uint32_t> getSupportGlobalFilters();
    /// What tools draw over the layer and has changed since the last call.
    virtual QRectF calcUilDirtyRect();
    virtual bool needLockTextBoxByKeyBoard();
    virtual ISmartGuidesService *getSmartGuidesService();
    virtual HWND getHandle();
    virtual IIme *getIme();
    virtual bool canEdit();
    virtual bool canDeleteSelection() { return true; } ///< for add-ons

    // Input
    /// What handlers draw over the layers; the visual tree has painted before.
    virtual HRESULT onPaint(zpt::PainterExt *painter);
    virtual HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y);
    virtual HRESULT onGesture(int code, double x, double y);
    virtual HRESULT onTouchGesture(tagZAV_TouchGesture *gesture);
    virtual HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift);
    virtual HRESULT onWideChar(ULONG character);
    /// Runs a command on this very control.
    virtual HRESULT onCommand(const GUID *group, ULONG id, ULONG option, IDataPump *arguments);
    virtual HRESULT onNotify(ULONG code, ZVALUE w, ZVALUE l);
    /// Range out with a reference: what the drop made.
    virtual HRESULT onDrop(const QMimeData *data, AbstractModel *group, const QPointF &point, IKShapeRange **range);
    virtual HRESULT exec(const GUID *group, ULONG id, OLECMDEXECOPT option, IDataPump *arguments);
    virtual HRESULT get(const GUID *group, ULONG code, void *in, void *out);
    /// S_OK without a target and with effect 0: refused.
    virtual HRESULT hitTestDropTarget(const QMimeData *data, ZavDropParam *param, IKDropTarget **out);
    virtual HRESULT onDropText(const QPointF &point, const QMimeData *data) { return NotHandled; }
    virtual bool canDropText(const QMimeData *data) { return false; }
    virtual HRESULT queryHint(const QPointF &point, QString *text) { return NotHandled; }

    // State of editing
    virtual void onLeaveUIL();
    virtual bool isLocalOrCaptureUilLayer();
    virtual bool isTouchEndNoMouseReleased();
    virtual bool isMouseMovingByTouch();
    virtual void onTextEditLeaveUIL();
    virtual bool isPicCropState() { return false; }
    virtual IKShapeFormatBrush *getShapeFormatBrush() { return nullptr; }
    /// The control at or below this one that has taken the pointer.
    virtual AbstractLayerControl *findLocalOrCaptureLayerControl();

    // Told by the layer; those that do nothing are for add-ons
    virtual void onLayerRemoveModel(AbstractModel *parent, AbstractModel *model);
    virtual void onLayerAfterRemoveModel(AbstractModel *model) { }
    virtual void onLayerAddModel(AbstractModel *parent, AbstractModel *model) { }
    virtual void onLayerRemoveSubLayer(AbstractLayer *layer);
    virtual void onLayerAddSubLayer(AbstractLayer *layer) { }
    virtual void onSelectionChange(AbstractModel *model);
    virtual void onFocusEnter();
    virtual void onFocusLeave();
    virtual void onLayerDestroy() { }
    virtual void onSubLayerRequest(AbstractLayer *layer) { }
    virtual void onLayerModelBeforeChange(AbstractModel *model, unsigned hints) { }
    virtual void onLayerModelAfterChanged(AbstractModel *model, unsigned hints) { }

    // For add-ons: asked first, of the root only, with what the pane got
    virtual HRESULT onMouseOfRoot(ZAV_MouseEvent, ZAV_ShiftState, double, double) { return NotHandled; }
    virtual HRESULT onTouchGestureOfRoot(tagZAV_TouchGesture *) { return NotHandled; }
    virtual HRESULT onKeyboardOfRoot(ZAV_KeyEvent, ULONG, ZAV_ShiftState) { return NotHandled; }
    virtual HRESULT onWideCharOfRoot(ULONG) { return NotHandled; }
    virtual HRESULT onCommandOfRoot(const GUID *, ULONG, ULONG, IDataPump *) { return NotHandled; }
    virtual HRESULT onNotifyOfRoot(ULONG, ZVALUE, ZVALUE) { return NotHandled; }

    // Routing
    /// The visual tree.
    virtual HRESULT paint(zpt::PainterExt *painter);
    virtual QPointF mapPt2DestLayer(AbstractLayerControl *destination, const QPointF &point);
    virtual void mapGesture2DestLayer(AbstractLayerControl *destination, tagZAV_TouchGesture *gesture);
    virtual QTransform getGesture2DestLayerTransform(AbstractLayerControl *destination);
    // For add-ons, whose tools may lie off the active chain.
    virtual AbstractLayerControl *subLayerControlsfindLocalOrCapture();
    virtual HRESULT subLayerControlsGet(const GUID *, ULONG, void *, void *) { return NotHandled; }
    virtual HRESULT subLayerControlsExec(const GUID *, ULONG, OLECMDEXECOPT, IDataPump *) { return NotHandled; }
    virtual HRESULT subLayerControlsOnMouse(ZAV_MouseEvent, ZAV_ShiftState, double, double) { return NotHandled; }
    virtual HRESULT subLayerControlsOnKeyboard(ZAV_KeyEvent, ULONG, ZAV_ShiftState) { return NotHandled; }
    virtual HRESULT subLayerControlsOnWideChar(ULONG) { return NotHandled; }
    /// A handler of this control claims the point, such as the handles of what is selected.
    virtual bool hitControlHandleTypeUil(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);

protected:
    AbstractLayerControl *GetRootLayerControl();
    /// The next control on the way to whoever shall get a pointer message; null when that is this one.
    AbstractLayerControl *childTowardsTarget(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);

    AbstractLayer *m_layer;
    AbstractContext *m_context;

private:
    AbstractLayerControl *findTarget(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point);
    void moveFocusTo(AbstractLayerControl *target);
};

/// Base of every control but the root: with handlers and commands of its own.
class DefaultLayerControl : public AbstractLayerControl {
public:
    DefaultLayerControl(AbstractLayer *layer, AbstractContext *context);
    ~DefaultLayerControl() override;

    /// initUilControl is called when somebody first asks for tools, commands or cursors: most controls are only made on the way
    /// to a visual, one for each slide whose texts are measured.
    void initWhenUsed() { m_isToInit = true; }
    LayerUilControl *getUilControl() override;
    ICommandDispatcherEx *getCmdDispatch() override;
    HRESULT translateCursor(uint32_t code, int *cursor) override;
    /// Which cursor shows over which hit code.
    QHash<uint32_t, int> &cursorMap() { return m_cursors; }

    /// For the face that registers handlers.
    ICommandDispatcher *commandRegistry();

protected:
    /// Made by getUilControl on first use; owned.
    LayerUilControl *m_uilControl = nullptr;

private:
    void init();
    KLayerCommandDispatcher *dispatcher();

    bool m_isToInit = false;
    zbase::tv_stdptr<KLayerCommandDispatcher> m_dispatcher;
    QHash<uint32_t, int> m_cursors;
};
