#pragma once
// Pages of the web on slides.
#include "core/base/unknown.h"

class KVPresentation;
class QImage;
class QUrl;
struct ISlideBase;
namespace drawing {
class AbstractShape;
}
namespace vynoldapi {
struct Shape;
}

/// A face of presentations, for modules and add-ins.
struct IInsertWebPage : IUnknown {
    /// Onto the page that people look at, whatever presentation it belongs to, as one step. The new shape is selected.
    /// Null when there is no such page or address.
    virtual drawing::AbstractShape *InsertWebPage(const WCHAR *url) = 0;
};
Z_IID(IInsertWebPage, "A6AD9408-F97F-47D3-8C4D-7259AA0A911D")

/// Puts a page of the web into the middle, within the caller's step. A null picture: it shows the address.
HRESULT insertWebPage(KVPresentation *presentation, ISlideBase *page, const QUrl &address, const QImage &picture, vynoldapi::Shape **out);
