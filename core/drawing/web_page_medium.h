#pragma once
// Web pages lie on slides as linked media. Their pictures are stored, the pages themselves come when somebody wants them.
#include "core/layer/object.h"

#include <QRectF>
#include <QUrl>

class IKExObjAtom;
namespace drawing {
class AbstractShape;
}

/// Empty for null and for media that lie in the document or on this computer.
QUrl webPageOf(IKExObjAtom *medium);
QUrl webPageOfLink(const QString &link);
/// The link of a medium that stands for the page.
QString linkToWebPage(const QUrl &address);

/// With NotifyShowWebPage: somebody clicked it in a show.
struct ClickedWebPage {
    QUrl address;
    QRectF place; ///< pixels of the show
    ObjectRef<drawing::AbstractShape> shape {};
};
