#pragma once
// Pictures in PDF documents: the toolkit packs all of them anew, as photos of full colour.
#include <QByteArray>
#include <QImage>

#include <functional>

class QPainter;

namespace zpt {

/// A photo as documents take it, without what cameras and programs wrote beside the pixels, such as the place.
struct PlainPhoto {
    QByteArray jpeg; ///< empty: not a JPEG, or with colours that documents show otherwise
    QSize size;
    int channels = 0;
};
PlainPhoto plainPhoto(const QByteArray &file);

/// Puts the picture into the PDF that the painter writes, smaller than the toolkit would; it is drawn as usual then. Does
/// nothing, and answers false, when there is no better way, or no PDF. original: the file that its pixels come from, if they are unchanged.
bool packForDocument(const QPainter *document, const QImage &image, const std::function<QByteArray()> &original);

}
