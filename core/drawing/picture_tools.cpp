/*
 * Fits pictures into shapes, swaps one picture for another and makes smaller copies of pictures
 * that hold more pixels than they show. Cropping and placing work on a Fill, whose source and
 * stretch rectangles are shares of the sides, so the same arithmetic serves points, EMU and frame
 * units. When a picture is exchanged, the room it was first given can be stored in the raw parts
 * of the shape, and later exchanges read it back from there. SmallerPicture works in three steps
 * that need their order: the constructor collects what the fill asks for, make() encodes new
 * bytes, and use() stores them and hands over the changed fill.
 */
#include "core/drawing/picture_tools.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/format_item.h"
#include "core/drawing/image_effects.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_effect.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/svg.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/store/property_bag.h"
#include "core/store/raw_parts.h"

#include <QPainter>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>

using namespace drawing;

namespace {

// A null shape and a fill that is no picture both end as null, so callers need a single check.
IKBlipAtom *atomOf(const AbstractShape *shape)
{
    const Fill picture = shape ? pictureOf(shape) : Fill();
    return picture.type() == FillPicture ? picture.blip().blipAtom() : nullptr;
}

/// Its picture only stands for it, and is cropped as the film is.
bool isFilm(const AbstractShape *shape) { return shape->media() && shape->media()->mediaKind() == MediaVideo; }

// Decides whether JPEG may be tried at all: it has no alpha channel, and a GIF is ruled out even
// when it is opaque.
bool isPhoto(BlipType type, const zpt::VariantImage &image)
{
    return type == BlipJpeg || (type != BlipGif && !image.hasAlphaChannel());
}

/// All pixels of the picture with which what it fills shows that many an inch; empty when it can't get smaller. shown: EMU.
QSizeF wantedPixels(const Fill &picture, const QSizeF &shown, double dpi)
{
    // The quotient is the share of the picture that would span the whole shape. With a quarter
    // cropped at the left and at the right and no stretch margins, w is 0.5. A shape two inches
    // wide at 150 dpi shows 300 pixels, so the whole picture needs 300 / 0.5 = 600.
    const RelativeRectangle crop = picture.sourceRectangle(), place = picture.stretchRectangle(); // which may reach over the edges
    const double w = (1 - crop.left - crop.right) / (1 - place.left - place.right), h = (1 - crop.top - crop.bottom) / (1 - place.top - place.bottom);
    // Written as a negation so that a NaN dpi is refused along with zero and negative ones. Tiles
    // are refused too, as their size does not follow from that of the shape.
    if (!(dpi > 0) || w <= 0 || h <= 0 || !picture.isStretched())
        return {};
    return { shown.width() / EmuPerInch * dpi / w, shown.height() / EmuPerInch * dpi / h };
}

/// Slides show only the first page of a scan.
bool moves(const zpt::VariantImage &image, BlipType type) { return type != BlipTiff && image.frameCount() > 1; }

QSize drawnSize(const zpt::VariantImage &drawing, const QSizeF &wanted)
{
    // Limits the longer side of what a drawing is painted to, and with it the memory that takes.
    // 16384 x 4096 is halved to 8192 x 2048, while smaller sizes are not enlarged.
    constexpr double Most = 8192;
    const QSizeF own(drawing.orgWidth(), drawing.orgHeight());
    const QSizeF size = wanted.isEmpty() ? own : wanted;
    return (size * qMin(1.0, Most / qMax(size.width(), size.height()))).toSize().expandedTo({ 1, 1 });
}

/// How many of its pixels in a row are enough; 1: it has no more.
double enough(const zpt::VariantImage &image, const QSizeF &wanted)
{
    if (!image.isRaster() || wanted.isEmpty())
        return 1;
    // The larger share wins, so that neither direction ends up with too few pixels: 2000 x 1000
    // with 1000 x 600 wanted gives max(0.5, 0.6) = 0.6.
    const double part = qMax(wanted.width() / image.orgWidth(), wanted.height() / image.orgHeight());
    // A tenth less is not worth the loss.
    return part < 0.9 ? part : 1;
}

QSize partOf(const QSize &size, double part)
{
    return { qMax(1, int(std::ceil(size.width() * part))), qMax(1, int(std::ceil(size.height() * part))) };
}

/// Pixels that the effects leave clear become so themselves. False when there are none.
bool clearPixels(QImage &pixels, const Effects &effects, const SchemeColorInterpreter &colors)
{
    // Alone, the clear colour also tells what the edges look like without it.
    const bool isFirst = effects.item(0)->type() == ColorChangeEffect::TypeCode;
    // The caller must have made sure that there is at least one effect, as the first is read
    // unasked. If that is the colour change, the later effects are dropped from this copy, so that
    // their recolouring is not baked into the pixels; they stay on the blip.
    Effects clear = effects;
    while (isFirst && clear.count() > 1)
        clear.remove(1);
    // Both are copies: the caller's pixels stay as they are, format included, unless a clear one
    // is found.
    QImage shown = pixels, cleared = pixels.convertToFormat(QImage::Format_ARGB32_Premultiplied);
    recolor(shown, clear, colors);
    bool any = false;
    for (int y = 0; y < shown.height(); ++y) {
        const auto *from = reinterpret_cast<const QRgb *>(shown.constScanLine(y));
        auto *to = reinterpret_cast<QRgb *>(cleared.scanLine(y));
        for (int x = 0; x < shown.width(); ++x) {
            any |= qAlpha(from[x]) == 0;
            // With the colour change first, each pixel is taken over, since partly clear edges
            // count as well. Otherwise just the fully clear ones are, because the others also
            // carry the colours of effects that the blip still has and that would then be applied
            // twice.
            if (qAlpha(from[x]) == 0 || isFirst)
                to[x] = qPremultiply(from[x]);
        }
    }
    if (any)
        pixels = cleared;
    return any;
}

}

// Climbs from the shape itself to its ancestors until a shape tree with drawing data turns up. A
// null shape, or a chain without such a tree, gives null, which callers must expect.
IKPictureStore *drawing::pictureStoreOf(const AbstractShape *shape)
{
    for (const AbstractModel *at = shape; at; at = at->getParent()) {
        const auto *tree = dynamic_cast<const ShapeTree *>(at);
        // A background lies beside the drawing of its page.
        for (AbstractModel *child : !tree && at->ownLayer() ? at->children() : std::vector<AbstractModel *>())
            tree = tree ? tree : dynamic_cast<const ShapeTree *>(child);
        // A tree without drawing data does not end the search; it goes on with the next parent.
        if (IKDrawingDataMgr *data = tree ? const_cast<ShapeTree *>(tree)->drawingDataMgr() : nullptr)
            return data->pictureStore();
    }
    return nullptr;
}

QSizeF drawing::naturalSizeOf(const Fill &picture)
{
    const Blip blip = picture.blip();
    // The SVG goes before the pixels that accompany it, so the size is that of the drawing itself.
    const IKBlipAtom *drawing = blip.blipSvg().getSvgBilpAtom(), *atom = drawing ? drawing : blip.blipAtom();
    const zpt::VariantImage image = atom ? atom->image() : zpt::VariantImage();
    return image.isNull() ? QSizeF()
                          : QSizeF(image.widthIn(zpt::LengthUnit::Point), image.heightIn(zpt::LengthUnit::Point));
}

static void cropToCover(Fill &picture, const QSizeF &natural, const QSizeF &room)
{
    // Without both sizes there is no ratio to work with, and the crop stays whatever it was.
    if (room.isEmpty() || natural.isEmpty())
        return;
    // Scales the picture until it covers the room and cuts the surplus equally from both sides.
    // 400 x 300 in a room of 200 x 200 becomes 266.7 x 200, so x = (1 - 200 / 266.7) / 2 = 0.125
    // and y = 0.
    const QSizeF all = natural.scaled(room, Qt::KeepAspectRatioByExpanding);
    const double x = (1 - room.width() / all.width()) / 2, y = (1 - room.height() / all.height()) / 2;
    picture.setSourceRectangle({ x, y, x, y });
}

void drawing::cropToCover(Fill &picture, const QSizeF &room) { ::cropToCover(picture, naturalSizeOf(picture), room); }

void drawing::fitInto(FormatItem &item, Fill &picture)
{
    const AbstractShape *host = item.host();
    // Just an item without a shape of its own, in a host with graphic data, is treated as a cell;
    // the rest is cropped to cover.
    if (item.shape() || !host || !host->hasGraphicData())
        cropToCover(picture, item.room());
    else
        fitIntoCell(picture, item.room());
}

void drawing::fitIntoCell(Fill &picture, const QSizeF &room)
{
    constexpr double Unmissed = 0.1; // at each side
    cropToCover(picture, room);
    picture.setStretchRectangle({});
    const RelativeRectangle cut = picture.sourceRectangle();
    // A small loss at the edges is accepted for a filled cell. In a square room a 6:5 picture
    // loses 0.083 at each side and stays cropped, while a 4:3 one would lose 0.125 and is shown
    // whole instead.
    if (std::max(cut.left, cut.top) <= Unmissed)
        return;
    picture.setSourceRectangle({});
    // The shares change places on purpose: what covering would cut at the left is exactly the
    // margin that fitting leaves at the top. 400 x 300 in 200 x 200 would lose 0.125 at each side;
    // shown whole it is 200 x 150, which leaves 25 / 200 = 0.125 above and below.
    picture.setStretchRectangle({ cut.top, cut.left, cut.top, cut.left });
}

/// Points; empty for drawings, whose size programs don't agree on.
static QSizeF sizeOfPhoto(const Fill &fill)
{
    const IKBlipAtom *atom = fill.type() == FillPicture && !fill.blip().blipSvg().isValid() ? fill.blip().blipAtom() : nullptr;
    return atom && atom->image().isRaster() ? naturalSizeOf(fill) : QSizeF();
}

// Expresses a centred crop as one centred tile that reaches over the edges of the room by the same
// amount. The room must be in points, like the natural size. A fill that doesn't qualify comes
// back unchanged.
Fill drawing::asMiddleTile(Fill picture, const QSizeF &room)
{
    constexpr double Finest = 100000; // files count no finer, and too small a tile would show its neighbours
    const RelativeRectangle cut = picture.sourceRectangle();
    const QSizeF natural = sizeOfPhoto(picture);
    // Cuts below one half also keep the divisor 1 - 2 * cut above zero further down.
    const bool isInMiddle = cut.left == cut.right && cut.top == cut.bottom && std::min(cut.left, cut.top) >= 0 && std::max(cut.left, cut.top) < 0.5;
    constexpr double Unnoticed = 0.03; // a stretched picture depends on nobody's idea of its size
    if (std::max(cut.left, cut.top) < Unnoticed || !isInMiddle || natural.isEmpty() || !picture.isStretched() || !picture.stretchRectangle().isNull())
        return picture;
    // The crop has to go, because the overhang of the tile now does its work; with both, the
    // picture would be cut twice.
    picture.removeSourceRectangle();
    picture.setStretched(false);
    picture.setTileAlignment(AlignCenter);
    // The ratio is the size of the whole picture over its natural size, rounded up so that the
    // tile isn't smaller than the room. For 400 points of width, a room of 200 and a cut of 0.125
    // it is 200 / 0.75 / 400, which becomes 0.66667.
    picture.setTileHorizontalRatio(std::ceil(room.width() / (1 - 2 * cut.left) / natural.width() * Finest) / Finest);
    picture.setTileVerticalRatio(std::ceil(room.height() / (1 - 2 * cut.top) / natural.height() * Finest) / Finest);
    return picture;
}

// The way back from asMiddleTile(): the overhang of a single centred tile becomes a crop again.
// The room is in points here too.
Fill drawing::fromMiddleTile(Fill tile, const QSizeF &room)
{
    constexpr double Unseen = 0.0001;
    const QSizeF natural = sizeOfPhoto(tile);
    const double width = natural.width() * tile.tileHorizontalRatio(), height = natural.height() * tile.tileVerticalRatio();
    const bool isInMiddle = !tile.isStretched() && tile.tileAlignment() == AlignCenter && tile.tileFlip() == TileFlipNone
        && tile.tileHorizontalOffset() == 0 && tile.tileVerticalOffset() == 0 && tile.sourceRectangle().isNull();
    // A tile smaller than the room in either direction repeats visibly, which no stretched picture
    // can show, so it stays a tile.
    if (!isInMiddle || natural.isEmpty() || room.isEmpty() || width < room.width() || height < room.height())
        return tile;
    // The rounding up in asMiddleTile() leaves tiny overhangs; below a ten-thousandth they count
    // as no crop. A tile 266.668 wide over a room of 200 gives about 0.125 at each side.
    const auto part = [](double shown, double whole) { return 1 - shown / whole < Unseen ? 0 : (1 - shown / whole) / 2; };
    const double x = part(room.width(), width), y = part(room.height(), height);
    // Starts from a new fill, so of the tile's settings just the blip and, where it was set, the
    // rotation are carried over.
    Fill picture(FillPicture);
    picture.setBlip(tile.blip());
    if (tile.hasRotateWithShape())
        picture.setRotateWithShape(tile.rotateWithShape());
    picture.setStretched(true);
    picture.setSourceRectangle({ x, y, x, y });
    return picture;
}

void drawing::setTiled(Fill &picture, bool tiled, const QSizeF &room)
{
    // Nothing is touched when the fill is already in the wanted mode, so a crop made by hand
    // survives a repeated call.
    if (picture.isStretched() == !tiled)
        return;
    picture.setStretched(!tiled);
    // A crop chosen for one mode means nothing in the other. Tiles start with the whole picture,
    // stretched pictures get a fresh crop for the room.
    picture.setSourceRectangle({});
    if (!tiled)
        cropToCover(picture, room);
}

QRectF drawing::placeInFrame(const QRectF &frame, const QSizeF &natural)
{
    constexpr double Same = 0.001;
    // With nothing to measure, the frame itself is the answer. Otherwise the result shares its
    // centre: a natural size of 400 x 200 in a frame of 100 x 100 gives 100 x 50, starting 25
    // below the top.
    if (natural.isEmpty() || frame.isEmpty())
        return frame;
    const bool isSame = std::abs(frame.height() / natural.height() - 1) < Same || std::abs(frame.width() / natural.width() - 1) < Same;
    QRectF place(QPointF(), isSame ? natural : natural.scaled(frame.size(), Qt::KeepAspectRatio));
    place.moveCenter(frame.center());
    return place;
}

static const QString s_roomOwner = QStringLiteral("spPr/extLst"), s_roomName = QStringLiteral("ext");
// Serves both as the namespace in the written markup and as the text searched for when reading, so
// a change here makes rooms in existing files unknown.
static const char s_roomMark[] = "urn:vyn:picture-room";

static bool isRoom(const zav::RawParts::Part &part)
{
    // Other extensions can have the same owner and name, so the content decides. It comes last, so
    // that the bytes of unrelated parts are not read.
    return part.owner == s_roomOwner && part.name == s_roomName && part.bytes->read().contains(s_roomMark);
}

/// EMU, in the parent's space. Null when the shape has none, or was moved or resized since.
static QRectF rememberedRoom(const AbstractShape &shape, const QRectF &place)
{
    constexpr double Hair = EmuPerPoint / 10;
    const auto &parts = shape.rawParts().parts();
    const auto part = std::find_if(parts.begin(), parts.end(), isRoom);
    if (part == parts.end())
        return {};
    // Depends on the order and spacing of the attributes that rememberRoom() writes; the two must
    // change together. Positions may be negative, sizes may not.
    static const QRegularExpression sides(QStringLiteral(" x=\"(-?\\d+)\" y=\"(-?\\d+)\" cx=\"(\\d+)\" cy=\"(\\d+)\""));
    const QRegularExpressionMatch found = sides.match(QString::fromUtf8(part->bytes->read()));
    // When nothing matches, the captures are empty and turn into zeros, a room that a picture of
    // any visible size does not fit.
    const QRectF room(found.captured(1).toDouble(), found.captured(2).toDouble(), found.captured(3).toDouble(), found.captured(4).toDouble());
    // A picture fitted into its room is as wide or as high as the room and lies within it. If it
    // no longer does, someone has moved or resized it, and the old room doesn't count any more. A
    // tenth of a point is allowed for rounding.
    const bool isFitted = std::abs(room.width() - place.width()) < Hair || std::abs(room.height() - place.height()) < Hair;
    return isFitted && room.adjusted(-Hair, -Hair, Hair, Hair).contains(place) ? room : QRectF();
}

static void rememberRoom(AbstractShape *shape, const QRectF &room)
{
    // Copies all parts but the old room, so there is at most one afterwards and foreign extensions
    // are kept. An empty room thus means forgetting it.
    zav::RawParts raw;
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (!isRoom(part))
            raw.append(part);
    }
    if (!room.isEmpty()) {
        const QString markup = QStringLiteral("<a:ext xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
                                              "uri=\"{0C7A5E12-93D4-4B6F-8A21-5D3E9F70B1C6}\">"
                                              "<v:room xmlns:v=\"%1\" x=\"%2\" y=\"%3\" cx=\"%4\" cy=\"%5\"/></a:ext>")
                                   .arg(QLatin1String(s_roomMark)).arg(qRound64(room.x())).arg(qRound64(room.y()))
                                   .arg(qRound64(room.width())).arg(qRound64(room.height()));
        raw.append({ s_roomOwner, s_roomName, QString(), zbase::byteSource(markup.toUtf8()) });
    }
    if (raw != shape->rawParts())
        shape->setRawParts(raw);
}

QRectF drawing::placeInRoom(AbstractShape *shape, const QRectF &frame, const QSizeF &natural)
{
    // Both are in EMU and are read before rememberRoom() replaces the stored part.
    const QRectF old = placeOf(*shape), remembered = rememberedRoom(*shape, old);
    if (old.isEmpty() || frame.isEmpty())
        return placeInFrame(frame, natural);
    QRectF room = frame;
    if (!remembered.isNull()) { // in the unit of the frame
        // Frame and old place are the same rectangle in two units, so their quotient converts.
        // With an old width of 1000000 and a frame width of 100, a room starting 500000 further
        // left starts 50 further left in the frame's unit.
        const double x = frame.width() / old.width(), y = frame.height() / old.height();
        room = { frame.x() + (remembered.x() - old.x()) * x, frame.y() + (remembered.y() - old.y()) * y, remembered.width() * x, remembered.height() * y };
    }
    const QRectF place = placeInFrame(room, natural);
    constexpr double Same = 0.001;
    // A picture that fills its room needs no memory of it, since its own place says the same.
    const bool isFull = place.width() > room.width() * (1 - Same) && place.height() > room.height() * (1 - Same);
    // The first room is kept through later exchanges, so that pictures don't shrink each time. In
    // a room of 100 x 100 a 2:1 picture gets 100 x 50; a 1:2 picture after it gets 50 x 100, where
    // fitting it into the last place would leave 25 x 50.
    rememberRoom(shape, isFull ? QRectF() : remembered.isNull() ? old : remembered);
    return place;
}

// Changes the fill of the shape but does not move it: the result is the place for the new picture,
// in the unit of the frame, and applying it is up to the caller.
QRectF drawing::exchangePicture(AbstractShape *shape, const Fill &picture, const QRectF &frame, const QSizeF &natural)
{
    shape->onContentChanged(true);
    // The fill of the shape is the basis, so its own settings outlive the exchange; just the blip
    // is replaced.
    Fill changed = pictureOf(shape);
    if (changed.type() != FillPicture)
        changed = picture; // a frame that was empty
    Blip blip = picture.blip();
    // Effects belong to the look of the shape rather than to the image, so the new blip takes over
    // the old ones and loses its own.
    blip.mutableEffects() = changed.blip().effects();
    blip.mutableEffects().removeAll(ColorChangeEffect::TypeCode); // a colour of the old picture was clear
    changed.setBlip(blip);
    // The crop has to stay untouched here, since it applies to the film and not just to this
    // image.
    if (isFilm(shape)) {
        setPictureOf(shape, changed);
        return frame;
    }

    // Plans and photos that were only worked on lie exactly where the old ones lay, to the same scale.
    constexpr double Rounded = 0.01;
    const QRectF whole = wholePicture(changed, frame);
    const bool isWhole = changed.sourceRectangle().isNull() && changed.stretchRectangle().isNull();
    // Compares the proportions of the whole old picture with those of the new one. 400 x 300
    // against 800 x 600 gives 1 and the crop stays; against 800 x 610 it gives 1.017, over the
    // limit of one percent, and the crop is dropped.
    const bool keepsCrop = !isWhole && !natural.isEmpty() && std::abs(whole.width() * natural.height() / (whole.height() * natural.width()) - 1) < Rounded;
    const PictureRoom room = pictureRoomOf(*shape);
    const double hair = frame.width() / 1000;
    // The whole picture reaching over the frame means that part of it was hidden. A thousandth of
    // the width is let pass as rounding.
    const bool wasCropped = !frame.adjusted(-hair, -hair, hair, hair).contains(whole);
    const bool hasForm = shape->geometryType() != ShapeRect; // an ellipse crops as well
    // Where the old picture filled its outline, the new one must as well, or gaps would show. A
    // picture shape needs a sign of that: a crop, a form other than a rectangle or a filled room.
    // Other shapes need a stretched fill.
    const bool coversFrame = !keepsCrop && !natural.isEmpty() && !frame.isEmpty()
        && (shape->isPicture() ? wasCropped || hasForm || room.isFilled : changed.isStretched());
    if (!keepsCrop) {
        changed.setSourceRectangle({});
        changed.setStretchRectangle({});
    }
    if (coversFrame)
        ::cropToCover(changed, natural, frame.size());
    const QRectF old = placeOf(*shape);
    setPictureOf(shape, changed);
    // Without a crop to keep or a frame to cover, a picture shape goes on and takes the
    // proportions of the new picture; the rest keeps its frame.
    if (keepsCrop || coversFrame || !shape->isPicture())
        return frame;
    if (room.place.isEmpty() || old.isEmpty() || natural.isEmpty())
        return placeInRoom(shape, frame, natural);
    // In the unit of the frame, as large as the place has room and about the same centre.
    QRectF place(QPointF(), natural.scaled(room.place.size() * (frame.width() / old.width()), Qt::KeepAspectRatio));
    place.moveCenter(frame.center());
    return place;
}

// Gives an empty fill when there is no picture, when it has no image or when the pixels for an SVG
// can't be stored.
Fill drawing::pictureFill(IKDrawingDataMgr *pictures, IKBlipAtom *picture)
{
    const zpt::VariantImage image = picture ? picture->image() : zpt::VariantImage();
    if (image.isNull())
        return {};
    Blip blip(picture);
    // An SVG can't be the main image of the blip: a PNG painted from it takes that place, and the
    // drawing is attached beside it.
    if (picture->type() == BlipSvg) {
        BlipAtomPtr pixels;
        if (FAILED(pictures->pictureStore()->createFromImage(BlipPng, standInOf(image), pixels.put())))
            return {};
        blip = Blip(pixels.get());
        blip.setBlipSvg(Svg(picture));
    }
    Fill fill(FillPicture);
    fill.setStretched(true);
    fill.setBlip(blip);
    return fill;
}

bool _CanPicDecreResolution(AbstractShape *shape, double dpi)
{
    return _CanDecreaseDPI(atomOf(shape), shape, dpi);
}

bool _CanDecreaseDPI(IKBlipAtom *picture, AbstractShape *shape, double dpi)
{
    // A background is given no size, which makes enough() answer 1, so the result is false for it
    // whatever the dpi. SmallerPicture uses the page size of the diet instead.
    return picture && shape && enough(picture->image(), wantedPixels(pictureOf(shape), shape->isBackground() ? QSizeF() : QSizeF(shape->extents()), dpi)) < 1;
}

// The shape is captured as a plain pointer and must live until use() has been called.
SmallerPicture::SmallerPicture(AbstractShape *shape, const PictureDiet &diet)
    : SmallerPicture(shape, pictureOf(shape), shape->isBackground() ? diet.page : QSizeF(shape->extents()), diet, [shape](const Fill &smaller) { setPictureOf(shape, smaller); })
{
}

SmallerPicture::SmallerPicture(AbstractShape *host, const Fill &picture, const QSizeF &room, const PictureDiet &diet, std::function<void(const Fill &)> change)
    : m_shape(host)
    , m_fill(picture)
    , m_change(std::move(change))
    , m_diet(diet)
    , m_picture(picture.type() == FillPicture ? picture.blip().blipAtom() : nullptr)
{
    // Fills without a picture leave the object empty; make() and use() then do nothing.
    if (!m_picture)
        return;
    m_type = m_picture->type();
    m_pixels = wantedPixels(picture, room, diet.dpi);
    m_crop = picture.sourceRectangle();
    m_effects = picture.blip().effects();
    m_colors = host->colorScheme();
    // Without a cut just the resolution can shrink. Films keep their hidden parts, because the
    // same crop applies to the moving picture.
    if (!diet.deletesCropped || isFilm(host))
        return;
    // Negative sides are margins, of which there is nothing to delete.
    m_cut = { qMax(0.0, m_crop.left), qMax(0.0, m_crop.top), qMax(0.0, m_crop.right), qMax(0.0, m_crop.bottom) };
    constexpr double FineDpi = 330;
    // Tells how large a drawing is painted when its pixels are to be cut. That needs some
    // resolution even if the diet asks for none.
    m_drawn = wantedPixels(picture, room, diet.dpi > 0 ? diet.dpi : FineDpi);
    // With something to cut, the pixels are painted anew from the drawing rather than taken from
    // the image beside it.
    if (IKBlipAtom *drawing = picture.blip().blipSvg().getSvgBilpAtom(); drawing && !m_cut.isNull())
        m_picture = drawing;
}

zpt::VariantImage drawing::movingPicture(const AbstractShape *shape)
{
    const bool isWhole = shape->isPicture() || shape->fill().isStretched(); // tiles stay still
    const IKBlipAtom *picture = isWhole && !shape->media() ? atomOf(shape) : nullptr;
    const zpt::VariantImage image = picture ? picture->image() : zpt::VariantImage();
    return picture && moves(image, picture->type()) ? image : zpt::VariantImage();
}

bool drawing::keepsCropped(const AbstractShape *shape)
{
    IKBlipAtom *picture = atomOf(shape);
    const RelativeRectangle crop = picture ? pictureOf(shape).sourceRectangle() : RelativeRectangle();
    // Tells of cropped parts that make() won't delete, as it passes over moving pictures and never
    // cuts films. Negative sides are margins and don't count.
    return (crop.left > 0 || crop.top > 0 || crop.right > 0 || crop.bottom > 0) && (isFilm(shape) || moves(picture->image(), picture->type()));
}

/// The whole pixels that are seen, if only in part.
static QRect pixelsOf(const RelativeRectangle &cut, const QSize &size)
{
    // Rounds outwards, so a pixel that is half visible is kept: a cut of 0.25 from 10 pixels
    // starts at 2.5 and keeps everything from pixel 2 on.
    return cut.of(QRectF(QPointF(), size)).toAlignedRect() & QRect(QPoint(), size);
}

// The reverse of pixelsOf(), giving the shares that are really removed: starting at pixel 2 of 10
// makes 0.2.
static RelativeRectangle cutTo(const QRect &kept, const QSize &size)
{
    const double w = size.width(), h = size.height();
    return { kept.x() / w, kept.y() / h, (w - kept.x() - kept.width()) / w, (h - kept.y() - kept.height()) / h };
}

void SmallerPicture::make()
{
    // What only links to a file takes no room, and others needn't get that.
    const zpt::VariantImage image = m_picture && m_picture->source() ? m_picture->image() : zpt::VariantImage();
    if (image.isNull() || moves(image, m_type))
        return;
    const double part = enough(image, m_pixels);
    const QSize all = image.isRaster() ? QSize(image.orgWidth(), image.orgHeight()) : drawnSize(image, m_drawn);
    // Brings the cut to whole pixels before it is judged. A cut of 0.01 from 50 pixels is half a
    // pixel, becomes zero and is no reason to encode anything.
    if (const QRect kept = pixelsOf(m_cut, all); !kept.isEmpty())
        m_cut = cutTo(kept, all);
    const bool hasMore = part < 1 || !m_cut.isNull();
    // A drawing can't be cut, but its pixels can.
    if (!(image.isRaster() ? hasMore || m_diet.packs : !m_cut.isNull()))
        return;
    // Mixed with their neighbours, pixels no longer have the colour that is clear, and would be seen as a fringe.
    const bool hasClearColor = image.isRaster() && m_effects.find<ColorChangeEffect>();
    // Twice the needed pixels are decoded, so that the clear colour can be removed before the
    // smooth scaling mixes it with its neighbours: for a part of 0.3, 0.6 is decoded.
    const double decoded = hasClearColor ? std::min(1.0, 2 * part) : part;
    QImage pixels = image.toImage(decoded < 1 || !image.isRaster() ? partOf(all, decoded) : QSize()); // fewer are decoded faster
    // Worked out again, because the decoded image may have fewer pixels than the original and its
    // pixel borders lie elsewhere.
    const QRect kept = pixelsOf(m_cut, pixels.size());
    if (kept.isEmpty())
        return;
    m_cut = cutTo(kept, pixels.size());
    if (kept != pixels.rect())
        pixels = pixels.copy(kept);
    // Must come before the scaling below, which blends the colours that the effect looks for.
    const bool isCutOut = hasClearColor && clearPixels(pixels, m_effects, m_colors);
    // The target is counted in pixels of the full size, not of those decoded. Of 4000 x 3000 with
    // the left half cut, 2000 x 3000 remain, and a part of 0.5 makes 1000 x 1500.
    if (part < 1)
        pixels = pixels.scaled(partOf(m_cut.of(QRectF(QPointF(), all)).toAlignedRect().size(), part), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    // Plans keep their scale: what is left has its natural size.
    const QSizeF natural = m_cut.of(QRectF(0, 0, image.orgWidth(), image.orgHeight())).size();
    // Fewer pixels over the same length mean a lower resolution: 2000 pixels at 300 dpi, reduced
    // to 1000, are written as 150 dpi and still measure 6.67 inches.
    pixels.setDotsPerMeterX(qRound(image.originalDpiX() / MetersPerInch * pixels.width() / natural.width()));
    pixels.setDotsPerMeterY(qRound(image.originalDpiY() / MetersPerInch * pixels.height() / natural.height()));
    constexpr int Good = 85, PhotosTake = 3;
    const QByteArray photo = image.isRaster() && !isCutOut && isPhoto(m_type, image) ? packedPicture(BlipJpeg, pixels, Good) : QByteArray();
    // A JPEG stays one unless it got clear pixels. Others are packed as PNG and give way to the
    // photo when they are over three times as large: against 900 kB a JPEG of 250 kB wins, one of
    // 350 kB does not.
    QByteArray bytes = m_type == BlipJpeg && !isCutOut ? photo : packedPicture(BlipPng, pixels);
    // Lines of plans would get grey seams, and hardly take less room.
    const bool loses = !photo.isEmpty() && (m_type == BlipJpeg || bytes.size() / PhotosTake > photo.size());
    if (loses)
        bytes = photo;
    // From here on the type is that of the new bytes. If no part was cut, they are kept just when
    // smaller than the source; after a cut their size doesn't matter, since the hidden parts have
    // to go.
    m_type = loses ? BlipJpeg : BlipPng;
    // Scans in black and white take less room as they are.
    if (!bytes.isEmpty() && (!m_cut.isNull() || !m_picture->source() || bytes.size() < m_picture->source()->size()))
        m_made = zbase::byteSource(bytes);
}

// Returns S_FALSE and changes nothing when make() produced no bytes or no store is found. Any
// result of the store other than S_OK is passed on, also without a change.
HRESULT SmallerPicture::use() const
{
    IKPictureStore *store = m_made ? pictureStoreOf(m_shape) : nullptr;
    BlipAtomPtr made;
    const HRESULT hr = store ? store->create(m_type, m_made, made.put()) : S_FALSE;
    if (hr != S_OK)
        return hr;
    // Builds on the fill as it was at construction, so changes made to it in the meantime are
    // overwritten.
    Fill picture = m_fill;
    picture.mutableBlip().setBlipAtom(made.get());
    // The SVG still holds the whole drawing, including what was cut away. After a mere reduction
    // it can stay.
    if (!m_cut.isNull())
        picture.mutableBlip().setBlipSvg(Svg());
    mutableImageLayer(picture.mutableBlip()) = PictureLayer(); // the original would bring everything back
    // The crop is restated in shares of what is left. A crop of 0.25 of which 0.2 was cut leaves
    // (0.25 - 0.2) / 0.8 = 0.0625, which is half a pixel of the remaining 8. Margins, being
    // negative, aren't part of the cut and grow in proportion.
    const double w = 1 - m_cut.left - m_cut.right, h = 1 - m_cut.top - m_cut.bottom;
    // Part of a pixel may be left to crop: magnified, it is plain to see.
    if (!m_cut.isNull())
        picture.setSourceRectangle({ (m_crop.left - m_cut.left) / w, (m_crop.top - m_cut.top) / h, (m_crop.right - m_cut.right) / w, (m_crop.bottom - m_cut.bottom) / h });
    m_change(picture);
    return S_OK;
}
