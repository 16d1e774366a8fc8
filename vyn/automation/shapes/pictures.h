#pragma once
#include "core/base/variant.h"
#include "core/drawing/fill.h"

#include <QRectF>

#include <vector>

class QString;
class VynShapeTree;
struct IKDocument;
namespace drawing {
class AbstractShape;
class ShapeTreeControl;
class ShapeVisual;
struct PictureDiet;
}
namespace zpt {
class PainterExt;
}

/// Of a file that scripts name: what lies beside the presentation goes before what lies in the working folder.
QString resolveDocumentRelativePath(IKDocument *document, const QString &name);

enum class PictureFile { Stored, Linked, StoredAndLinked };
/// A file as a picture for this page's document. E_INVALIDARG when it holds none.
HRESULT readPicture(VynShapeTree *page, const QString &path, PictureFile way, drawing::Fill *out);
/// The new picture shows whole and undistorted inside the old one's frame.
HRESULT changePicture(drawing::AbstractShape *shape, const drawing::Fill &picture);
/// The picture of another film. One of other proportions shows whole, as its crop was meant for the film before.
HRESULT changeFilmPicture(drawing::AbstractShape *shape, const drawing::Fill &picture);

/// One undo step for the pictures of all these shapes, and of the cells of tables; some may have none. S_FALSE when people stopped it.
HRESULT compressPictures(const std::vector<drawing::AbstractShape *> &shapes, const drawing::PictureDiet &diet);

/// In twips of the page.
void paintVisual(drawing::ShapeVisual *visual, zpt::PainterExt *painter);
/// Writes the shapes as people see them. factor 1 is their size on the page. The file's extension says the format, and pixels
/// stand 150 to an inch. E_INVALIDARG for one that can't be written.
HRESULT exportShapesToImageFile(const QList<drawing::AbstractShape *> &shapes, const QString &path, double factor);
/// The background as the drawing's page shows it, at 150 pixels to an inch.
HRESULT exportBackground(drawing::ShapeTreeControl *drawing, const QString &path);
/// The same as scripts ask for it. filter: 0 gif, 1 jpg, 2 png, 3 bmp, 4 wmf, 5 emf. The size is that of a whole page in
/// pixels, 96 to an inch; 0 follows the other one.
HRESULT exportPictureFile(const QList<drawing::AbstractShape *> &shapes, const QString &path, int filter, int width, int height);
/// filter: one of these numbers, "png" or the like, or nothing for what the file's extension says. factor as above.
HRESULT exportPictureFile(const QList<drawing::AbstractShape *> &shapes, const QString &path, const VARIANT &filter, double factor);
