#include "core/drawing/picture_tools.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_effect.h"
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/drawing/svg.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/store/property_bag.h"

#include <QPainter>

#include <cmath>

using namespace drawing;

namespace {

constexpr double ScreenDpi = 220;

IKBlipAtom *atomOf(const AbstractShape *shape)
{
    const Fill picture = shape ? pictureOf(shape) : Fill();
    return picture.type() == FillPicture ? picture.blip().blipAtom() : nullptr;
}

IKPictureStore *storeOf(const AbstractShape *shape)
{
    ShapeTree *tree = shape->shapeTree();
    return tree && tree->drawingDataMgr() ? tree->drawingDataMgr()->pictureStore() : nullptr;
}

/// Photos as JPEG; what has clear parts or few colours as PNG.
HRESULT store(IKPictureStore *pictures, const QImage &image, bool photo, IKBlipAtom **out)
{
    return pictures->createFromImage(photo ? BlipJpeg : BlipPng, image, out, photo ? 85 : -1);
}

bool isPhoto(const IKBlipAtom *atom, const zpt::VariantImage &image)
{
    return atom->type() == BlipJpeg || (atom->type() != BlipGif && !image.hasAlphaChannel());
}

/// The size at which the shape shows that many pixels an inch; empty when it has no more.
QSize reducedSize(const AbstractShape *shape, const zpt::VariantImage &image, double dpi)
{
    if (!image.isRaster() || !(dpi > 0))
        return {};
    const Fill picture = pictureOf(shape);
    const RelativeRectangle crop = picture.sourceRectangle();
    const double w = 1 - crop.left - crop.right, h = 1 - crop.top - crop.bottom;
    if (w <= 0 || h <= 0 || !picture.isStretched())
        return {};
    const QSizeF wanted(
        shape->extents().width() / EmuPerInch * dpi / w, shape->extents().height() / EmuPerInch * dpi / h);
    const double part = qMax(wanted.width() / image.orgWidth(), wanted.height() / image.orgHeight());
    // A tenth less is not worth the loss.
    if (!(part > 0 && part < 0.9))
        return {};
    return { qMax(1, int(std::ceil(image.orgWidth() * part))), qMax(1, int(std::ceil(image.orgHeight() * part))) };
}

}

IKPictureStore *drawing::pictureStoreOf(const AbstractShape *shape)
{
    for (const AbstractModel *at = shape; at; at = at->getParent()) {
        const auto *tree = dynamic_cast<const ShapeTree *>(at);
        // A background lies beside the drawing of its page.
        for (AbstractModel *child : !tree && at->ownLayer() ? at->children() : std::vector<AbstractModel *>())
            tree = tree ? tree : dynamic_cast<const ShapeTree *>(child);
        if (IKDrawingDataMgr *data = tree ? const_cast<ShapeTree *>(tree)->drawingDataMgr() : nullptr)
            return data->pictureStore();
    }
    return nullptr;
}

QRectF drawing::placeInFrame(const QRectF &frame, const QSizeF &natural)
{
    constexpr double Same = 0.001;
    if (natural.isEmpty() || frame.isEmpty())
        return frame;
    const bool isSame = std::abs(frame.height() / natural.height() - 1) < Same || std::abs(frame.width() / natural.width() - 1) < Same;
    QRectF place(QPointF(), isSame ? natural : natural.scaled(frame.size(), Qt::KeepAspectRatio));
    place.moveCenter(frame.center());
    return place;
}

QRectF drawing::exchangePicture(AbstractShape *shape, Fill picture, const QRectF &frame, const QSizeF &natural)
{
    const Fill old = pictureOf(shape);
    Blip blip = picture.blip();
    blip.mutableEffects() = old.blip().effects();
    blip.mutableEffects().removeAll(ColorChangeEffect::TypeCode); // a colour of the old picture was clear
    picture.setBlip(blip);

    constexpr double Nothing = 0.001;
    const RelativeRectangle crop = old.sourceRectangle();
    const bool wasCropped = crop.left > Nothing || crop.top > Nothing || crop.right > Nothing || crop.bottom > Nothing;
    const bool keepsFrame = shape->isPicture() && wasCropped && !natural.isEmpty() && !frame.isEmpty();
    if (keepsFrame) {
        const QSizeF shown = natural.scaled(frame.size(), Qt::KeepAspectRatioByExpanding);
        RelativeRectangle sides;
        sides.left = sides.right = (1 - frame.width() / shown.width()) / 2;
        sides.top = sides.bottom = (1 - frame.height() / shown.height()) / 2;
        picture.setSourceRectangle(sides);
    }
    setPictureOf(shape, picture);
    return keepsFrame || !shape->isPicture() ? frame : placeInFrame(frame, natural);
}

Fill drawing::pictureFill(IKDrawingDataMgr *pictures, IKBlipAtom *picture)
{
    const zpt::VariantImage image = picture ? picture->image() : zpt::VariantImage();
    if (image.isNull())
        return {};
    Blip blip(picture);
    if (picture->type() == BlipSvg) {
        BlipAtomPtr pixels;
        if (FAILED(pictures->pictureStore()->createFromImage(BlipPng, image.toImage(), pixels.put())))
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
    IKBlipAtom *atom = atomOf(shape);
    return atom && !reducedSize(shape, atom->image(), dpi).isEmpty();
}

bool _CanDecreaseDPI(IKBlipAtom *picture, AbstractShape *shape)
{
    return picture && shape && !reducedSize(shape, picture->image(), ScreenDpi).isEmpty();
}

HRESULT _PicDecreResolution(AbstractShape *shape, double dpi, int)
{
    IKBlipAtom *atom = atomOf(shape);
    if (!atom || !storeOf(shape))
        return S_FALSE;
    const zpt::VariantImage image = atom->image();
    const QSize size = reducedSize(shape, image, dpi);
    if (size.isEmpty())
        return S_FALSE;
    const QImage smaller = image.toImage(size).scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    BlipAtomPtr reduced;
    const HRESULT hr = store(storeOf(shape), smaller, isPhoto(atom, image), reduced.put());
    if (FAILED(hr))
        return hr;
    Fill picture = pictureOf(shape);
    picture.mutableBlip().setBlipAtom(reduced.get());
    mutableImageLayer(picture.mutableBlip()) = PictureLayer(); // the original would bring everything back
    setPictureOf(shape, picture);
    return S_OK;
}

void _PicCompress(AbstractShape *shape, HRESULT *result)
{
    *result = S_OK;
    IKBlipAtom *atom = atomOf(shape);
    if (!atom || !storeOf(shape) || !atom->source())
        return;
    const zpt::VariantImage image = atom->image();
    if (!image.isRaster() || image.frameCount() > 1)
        return;
    BlipAtomPtr packed;
    *result = store(storeOf(shape), image.toImage(), isPhoto(atom, image), packed.put());
    if (FAILED(*result) || packed->source()->size() >= atom->source()->size())
        return;
    Fill picture = pictureOf(shape);
    picture.mutableBlip().setBlipAtom(packed.get());
    mutableImageLayer(picture.mutableBlip()) = PictureLayer(); // the original would bring everything back
    setPictureOf(shape, picture);
}

void _PicDeleteCroppedSides(AbstractShape *shape, HRESULT *result)
{
    *result = S_OK;
    IKBlipAtom *atom = atomOf(shape);
    if (!atom || !storeOf(shape))
        return;
    Fill picture = pictureOf(shape);
    const RelativeRectangle crop = picture.sourceRectangle();
    // Negative sides are margins, of which there is nothing to delete.
    const RelativeRectangle cut(qMax(0.0, crop.left), qMax(0.0, crop.top), qMax(0.0, crop.right), qMax(0.0, crop.bottom));
    const zpt::VariantImage image = atom->image();
    if (cut.isNull() || !image.isRaster())
        return;
    const QImage whole = image.toImage();
    const QRect kept = cut.of(QRectF(whole.rect())).toAlignedRect() & whole.rect();
    BlipAtomPtr rest;
    if (kept.isEmpty())
        return;
    *result = store(storeOf(shape), whole.copy(kept), isPhoto(atom, image), rest.put());
    if (FAILED(*result))
        return;
    const double w = 1 - cut.left - cut.right, h = 1 - cut.top - cut.bottom;
    picture.mutableBlip().setBlipAtom(rest.get());
    mutableImageLayer(picture.mutableBlip()) = PictureLayer();
    picture.setSourceRectangle({ qMin(0.0, crop.left) / w, qMin(0.0, crop.top) / h, qMin(0.0, crop.right) / w,
        qMin(0.0, crop.bottom) / h });
    setPictureOf(shape, picture);
}
