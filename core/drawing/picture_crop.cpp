/*
 * Works out how a picture lies behind the frame of its shape, and makes upright copies of photos
 * that turn with theirs. PictureCrop turns the hidden shares of the source rectangle into two
 * rectangles, lets a caller move them or fit them to a new frame, and store turns them back into
 * shares. The second half finds photos that are turned or mirrored and paints them as the page
 * shows them, into a new fill.
 */
#include "core/drawing/picture_crop.h"

#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/layer/change_hints.h"
#include "core/paint/variant_image.h"

#include <QPainter>

#include <cmath>

namespace drawing {

PictureCrop::PictureCrop(const AbstractShape *shape)
    : frame(placeOf(*shape))
{
    // With a quarter hidden left and right, a frame 100 wide gives a picture 200 wide that begins
    // 50 before it. The lower bound of 0.001 avoids a division by zero when the sides hide
    // everything.
    const RelativeRectangle hidden = pictureOf(shape).sourceRectangle();
    const double width = frame.width() / std::max(0.001, 1 - hidden.left - hidden.right);
    const double height = frame.height() / std::max(0.001, 1 - hidden.top - hidden.bottom);
    picture = { frame.left() - hidden.left * width, frame.top() - hidden.top * height, width, height };
}

void PictureCrop::takeFrame(const QRectF &room)
{
    if (frame.isEmpty() || picture.isEmpty() || room.isEmpty())
        return;
    const QSizeF whole = picture.size();
    // A picture clearly smaller than its frame has to stay wholly visible, so the sizes are fitted
    // around it and not inside it.
    const bool isAllSeen = frame.contains(picture) && frame.width() * frame.height() > 1.001 * whole.width() * whole.height();
    const auto fitted = [&](const QSizeF &size) {
        return size.scaled(whole, isAllSeen ? Qt::KeepAspectRatioByExpanding : Qt::KeepAspectRatio);
    };
    // Keeps the zoom. For a 200 x 100 picture in a 100 x 100 frame, a room of 300 x 100 takes a
    // part of 200 x 66.7; at scale 1.5 the picture becomes 300 x 150.
    const QSizeF part = fitted(room.size()) * (frame.width() / fitted(frame.size()).width());
    // Keeps the old centre as far as the part then stays within the picture; a part that is larger
    // is centred.
    const auto middle = [](double wanted, double part, double whole) {
        return part < whole ? qBound(part / 2, wanted, whole - part / 2) : whole / 2;
    };
    const QPointF seen = frame.center() - picture.topLeft();
    const QPointF center(middle(seen.x(), part.width(), whole.width()), middle(seen.y(), part.height(), whole.height()));
    const double scale = room.width() / part.width();
    picture = { room.center() - center * scale, whole * scale };
    frame = room;
}

bool PictureCrop::store(AbstractShape *shape) const
{
    if (frame.width() <= 0 || frame.height() <= 0 || picture.width() <= 0 || picture.height() <= 0)
        return false;
    // The reverse of the constructor; a side is negative where the frame reaches beyond the
    // picture. Until all four have passed, the shape is not touched, so false leaves it as it was.
    RelativeRectangle hidden { (frame.left() - picture.left()) / picture.width(),
        (frame.top() - picture.top()) / picture.height(), (picture.right() - frame.right()) / picture.width(),
        (picture.bottom() - frame.bottom()) / picture.height() };
    constexpr double Furthest = 10000; // files can't hold much more
    constexpr double Hair = 0.005;
    for (double *side : { &hidden.left, &hidden.top, &hidden.right, &hidden.bottom }) {
        if (std::abs(*side) > Furthest)
            return false;
        // People push a picture to the edge of its frame. A hair beyond, LibreOffice would crop nothing, and squeeze it.
        if (*side < 0 && *side > -Hair)
            *side = 0;
    }
    Fill fill = pictureOf(shape);
    fill.setSourceRectangle(hidden);
    if (const QRectF before = placeOf(*shape); frame != before) {
        // The picture stays where it is seen, also in a turned or mirrored shape.
        QRectF place = frame;
        // Needs the transform of the old place, so it has to come before setExtents and setOffset.
        place.moveCenter(ownToParent(*shape).map(frame.center() - before.topLeft()));
        shape->setExtents(place.size());
        shape->setOffset(place.topLeft());
        shape->notifyModelChanged(ChangeHint::Anchor);
        KConnectHelper2::UpdateAllConnections(shape);
    }
    setPictureOf(shape, fill);
    return true;
}

bool turnsItsPhoto(const AbstractShape *shape)
{
    const Fill photo = pictureOf(shape);
    if (photo.type() != FillPicture || !photo.isStretched() || !photo.rotateWithShape())
        return false;
    // A plain picture in a rectangle doesn't count, however it is turned.
    const Geometry2D form = shape->geometry2D();
    if (shape->isPicture() && (form.isNull() || form.type() == ShapeRect))
        return false;
    // A turn or flip of a surrounding group counts like the shape's own; full turns such as 720
    // degrees don't.
    for (const AbstractShape *at = shape; at; at = at->parentGroup()) {
        if (std::fmod(at->rotation().degree(), 360) != 0 || at->horizontalFlipped() || at->verticalFlipped())
            return true;
    }
    return false;
}

Fill uprightPhoto(const AbstractShape *shape)
{
    constexpr double PixelsPerEmu = 220 / EmuPerInch, MostPixels = 2048;
    const QRectF own(QPointF(), placeOf(*shape).size());
    const QTransform toPage = ownToPage(*shape);
    const QRectF seen = toPage.mapRect(own);
    const Fill photo = pictureOf(shape);
    if (seen.isEmpty() || !photo.blip().blipAtom() || photo.blip().blipAtom()->image().isNull())
        return photo;
    // The opacity is taken out before painting and given to the new fill at the end, or it would
    // be applied twice.
    const int opacity = Imp_Helper::_getTransparency(photo);
    Fill opaque = photo;
    Imp_Helper::_setTransparency(opaque, 100);

    // 220 pixels per inch, with at most 2048 on the longer side: 20 inches would need 4400 and get
    // 2048.
    const double scale = std::min(PixelsPerEmu, MostPixels / std::max(seen.width(), seen.height()));
    const bool isClear = photo.blip().blipAtom()->image().hasAlphaChannel();
    QImage image((seen.size() * scale).toSize().expandedTo({ 1, 1 }), isClear ? QImage::Format_ARGB32_Premultiplied : QImage::Format_RGB32);
    image.fill(isClear ? Qt::transparent : Qt::white);
    QPainter painter(&image);
    // Points go through these in reverse: from the shape to the page, then to the corner of the
    // seen area, then to pixels. The scale comes from the rounded image size, so the picture
    // reaches its edges.
    painter.scale(image.width() / seen.width(), image.height() / seen.height());
    painter.translate(-seen.topLeft());
    painter.setTransform(toPage, true);
    QPainterPath whole;
    whole.addRect(own);
    FillArea area;
    area.rect = own;
    fillPath(&painter, whole, { shape->colorScheme(), opaque }, area);
    painter.end();

    const BlipType type = isClear ? BlipPng : BlipJpeg;
    Fill upright(FillPicture);
    upright.setBlip(Blip(createBlipAtom(type, zbase::byteSource(packedPicture(type, image))).get()));
    upright.setStretched(true);
    upright.setRotateWithShape(false);
    if (opacity < 100)
        Imp_Helper::_setTransparency(upright, opacity);
    return upright;
}

}
