#pragma once
// What code that animates slides finds around the page that a pane shows. Asked of the pane; out-parameters come with a
// reference.
#include "core/base/unknown.h"

#include <QRect>

struct IInterfacePackage;
namespace vynoldapi {
struct ColorScheme;
struct ExtraColors;
}

struct IKEzuView : IUnknown {
    virtual HRESULT GetShownObject(IUnknown **out) = 0; ///< the slide, layout or master, as scripts know it
    virtual HRESULT GetMainDocumentRect(QRect *out) = 0; ///< what is seen of it in the main pane of the page
    /// S_FALSE when no page is shown. Layouts have their master's.
    virtual HRESULT GetColorScheme(vynoldapi::ColorScheme **out) = 0;
    virtual HRESULT GetExtraColors(vynoldapi::ExtraColors **out) = 0;
    /// Both as one object, by their ids.
    virtual HRESULT GetInterfacePackage(IInterfacePackage **out) = 0;
    virtual int GetWindowViewType() = 0;
    virtual HRESULT RepaintPane() = 0;
};
Z_NAMED_IID(IKEzuView)
