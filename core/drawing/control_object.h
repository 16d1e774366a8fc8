#pragma once
#include "core/base/unknown.h"

#include <QSize>

class AbstractCommand;
struct IKShape;

/// Something embedded in a shape that an add-on shows, such as a control.
/// What an object doesn't offer fails, and leaves out-parameters alone.
struct IKControlObject : IUnknown {
    virtual HRESULT Clone(IKControlObject **) { return E_NOTIMPL; }
    virtual HRESULT SetHost(IKShape *) { return E_NOTIMPL; }
    virtual HRESULT GetHostShape(IKShape **) { return E_NOTIMPL; }
    /// Twips.
    virtual HRESULT SetExtent(const QSize &) { return E_NOTIMPL; }
    virtual HRESULT GetExtent(QSize *) { return E_NOTIMPL; }
    virtual HRESULT GetRect(RECT *) { return E_NOTIMPL; }
    /// The automation's shape type: 12 for a control.
    virtual HRESULT GetType(int *) { return E_NOTIMPL; }
    virtual HRESULT GetMaxBoundRect(RECT *) { return E_NOTIMPL; }
    /// The rectangle of a part; index -1 answers their number.
    virtual int GetBoundPolyGen(int, RECT *) { return 0; }
    virtual HRESULT GetViewHit(IUnknown **) { return E_NOTIMPL; }
    virtual HRESULT GetRunState(int *) { return E_NOTIMPL; }
    virtual HRESULT Close() { return E_NOTIMPL; }

    // What the object itself has to undo when its shape was added to the document or taken out. The caller owns it.
    virtual AbstractCommand *TakeAddCommand() { return nullptr; }
    virtual AbstractCommand *TakeDeleteCommand() { return nullptr; }
};
Z_IID(IKControlObject, "3190D253-0C69-4A47-924D-6C9B854E0BAC")
