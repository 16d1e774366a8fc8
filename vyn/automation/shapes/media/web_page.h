#pragma once
// Pages of the web on slides.
#include "core/app/view/web_view.h"
#include "core/base/unknown.h"
#include "core/layer/object.h"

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

/// Whether a page of the web is what the shape shows.
bool isWebPage(const drawing::AbstractShape *shape);

/// A page while people see it in a show. It may keep properties with its shape, which are saved, copied and undone like all
/// else there: so a poll remembers its answers.
/// Some have a workbook as well. Its cells are properties: "=B2" a value, "=B2:C4" a list of rows.
class KVynWebExtension {
public:
    enum Kind { Plain = 0, WithWorkbook = 1 };
    explicit KVynWebExtension(drawing::AbstractShape *shape);

    /// Before people see the page.
    HRESULT init(int kind);
    /// Undefined when there is none of that name.
    QJsonValue GetProperty(const QString &name) const;
    /// Undefined removes it. One undo step for all that the page does while nobody else changes the presentation.
    HRESULT SetProperty(const QString &name, const QJsonValue &value);
    /// From now on all pages of that server on these slides can read its cells: "=Votes!B2".
    HRESULT addDataSourceName(const QString &name);
    /// What the page looks like, once it has kept something; pages that people only looked at change nothing.
    void setSnapshotImage(const QImage &picture);
    /// "getProperty" and "setProperty" with {name, value}, and "addDataSourceName".
    QHash<QString, KxWebViewContainer::Method> methods();

private:
    HRESULT change(const std::function<HRESULT()> &make);

    const ObjectRef<drawing::AbstractShape> m_shape;
    uint32_t m_serial = 0; ///< of its own undo step
};
