#pragma once
#include "core/layer/layer_control.h"

class SlideLayer;
class VynShapeTreeControl;

/// The slide, master or layout of a pane. Acts on the slide itself; everything else is the business of its shapes.
class VynSlideControl : public DefaultLayerControl {
public:
    /// Gives the slide a context of its own in that view.
    VynSlideControl(SlideLayer *slide, AbstractContext *view);

    /// Shapes are selected and changed in this kind of view.
    static bool isEditedIn(int view);

    SlideLayer *slideLayer() const;
    /// That of the notes page where the pane shows notes.
    VynShapeTreeControl *getShapeTreeControl();
    bool hasVisualCreated() const;
    bool isNotesPage() const;

    AbstractVisualFactory *getVisualFactory() override;
    AbstractLayerControl *getActiveSubLayerCtrl() override;
    QList<AbstractLayerControl *> getSubLayerControls() override;
    AbstractLayerControl *layerHitTest(ZAV_MouseEvent event, ZAV_ShiftState shift, const QPointF &point) override;
    HRESULT initUilControl() override;
    bool isLocalOrCaptureUilLayer() override { return m_uilControl && DefaultLayerControl::isLocalOrCaptureUilLayer(); }
    HRESULT getCoreObject(AbstractModel *model, IKCoreObject **out) override;
    HRESULT onKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT subLayerControlsOnKeyboard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift) override;
    HRESULT subLayerControlsOnWideChar(ULONG character) override;

protected:
    int viewKind() const;

private:
    bool isCapturing(uint32_t tool);
};

/// A notes page in the pane below its slide. The page gets its text when somebody clicks there.
class VynNotespageSlideControl : public VynSlideControl {
public:
    using VynSlideControl::VynSlideControl;
    AbstractLayerControl *getActiveSubLayerCtrl() override { return DefaultLayerControl::getActiveSubLayerCtrl(); }
    HRESULT onMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, double x, double y) override;
};

/// A notes page as it is printed, in a pane of its own.
class VynNotesPageViewSldControl : public VynNotespageSlideControl {
public:
    using VynNotespageSlideControl::VynNotespageSlideControl;
    AbstractLayerControl *getSupLayerControl() override;
    HRESULT initUilControl() override;
};
