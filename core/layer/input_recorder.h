#pragma once
#include "core/layer/input.h"

class AbstractLayerControl;

/// Hears which layer a pointer message is for, before anybody acts.
struct IKDrawingRecorderSvr {
    /// The point lies in the control's layer.
    virtual void recordLayerMouse(ZAV_MouseEvent kind, double x, double y, AbstractLayerControl *control) = 0;

protected:
    ~IKDrawingRecorderSvr() = default;
};

/// Null unless somebody records.
IKDrawingRecorderSvr *inputRecorder();
void setInputRecorder(IKDrawingRecorderSvr *recorder);
