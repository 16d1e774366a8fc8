#pragma once
// Pictures that hold more than anybody sees of them, and shapes that become pictures.
#include "core/base/types.h"

#include <QRectF>

struct IKBlipAtom;
struct IKDrawingDataMgr;
struct IKPictureStore;

namespace drawing {

class AbstractShape;
class Fill;

/// Where the document keeps its pictures; of shapes and of what lies behind them. Null outside of a document.
IKPictureStore *pictureStoreOf(const AbstractShape *shape);

/// The whole picture as a fill; a vector one with pixels for programs that can't draw it. Null when it can't be read.
Fill pictureFill(IKDrawingDataMgr *pictures, IKBlipAtom *picture);

/// For another picture in the frame of an old one: whole, undistorted and about the same centre. One that is exactly as high
/// or as wide keeps its own size. All in one unit.
QRectF placeInFrame(const QRectF &frame, const QSizeF &natural);

/// The shape shows another picture, with the colours and light of the old one. Answers its new place, as placeInFrame; but
/// one that was cropped keeps its frame, and the new picture is cropped to fill that.
QRectF exchangePicture(AbstractShape *shape, Fill picture, const QRectF &frame, const QSizeF &natural);

}

// These change the picture of the shape, as part of the caller's transaction. Shapes without a picture stay as they are.

/// At most so many pixels for each inch of the shape.
HRESULT _PicDecreResolution(drawing::AbstractShape *shape, double dpi, int = 0);
/// Stores it in the format that takes least room. Photos lose what nobody sees, pictures with clear parts lose nothing.
void _PicCompress(drawing::AbstractShape *shape, HRESULT *result);
/// What was cropped away is gone afterwards.
void _PicDeleteCroppedSides(drawing::AbstractShape *shape, HRESULT *result);
bool _CanPicDecreResolution(drawing::AbstractShape *shape, double dpi);
/// It has more pixels than a good screen shows.
bool _CanDecreaseDPI(IKBlipAtom *picture, drawing::AbstractShape *shape);
