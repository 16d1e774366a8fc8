/*
 * Gives people the stored picture behind a shape or background as a file. It first makes sure that
 * nothing on the slide alters the picture, then writes the stored bytes as they are if format and
 * fineness suit, or else converts a raster picture to the format that the path's suffix names.
 * Whatever doesn't fit ends in E_FAIL.
 */
#include "vyn/automation/shapes/original_picture.h"

#include "core/base/files.h"
#include "core/drawing/blip.h"
#include "core/drawing/format_item.h"
#include "core/drawing/shape.h"
#include "core/paint/picture_formats.h"
#include "core/paint/svg_content.h"
#include "core/paint/variant_image.h"
#include "vyn/io/export/picture_file.h"

#include <QBuffer>
#include <QFileInfo>
#include <QPainter>

#include <cmath>

using namespace drawing;

static IKBlipAtom *pictureOfFill(const Fill &fill)
{
    return fill.type() == FillPicture ? fill.blip().blipAtom() : nullptr;
}

/// Null when the shape changes what people see of it.
static IKBlipAtom *untouchedPicture(AbstractShape *shape)
{
    // Backgrounds skip the checks below; only the fill they show counts.
    if (shape->isBackground())
        return pictureOfFill(shownFill(shape));
    const Fill picture = shape->picture();
    const RelativeRectangle crop = picture.sourceRectangle();
    const bool isWhole = shape->isPicture() && !shape->isOleObjectShape() && !shape->isWebExtensionHostShape()
        && !shape->horizontalFlipped() && !shape->verticalFlipped() && !shape->rotation().value()
        && shape->geometryType() == ShapeRect && !crop.left && !crop.top && !crop.right && !crop.bottom;
    const bool isPlain = isWhole && picture.blip().effects().isEmpty() && shape->fill().type() == FillNone
        && shape->outline().fill().type() == FillNone && !shape->effects().hasVisibleEffect() && !shape->hasScene3D() && !shape->hasShape3D();
    return isPlain ? shape->picID() : nullptr;
}

// Limits each direction to 150 dots per inch and keeps the size in inches: 1000 dots at 300 become
// 500 at 150, stored as 5906 per metre.
static QImage fitted(const zpt::VariantImage &picture, bool hasClearParts)
{
    constexpr double MostDots = 150, InchesPerMetre = 1 / 0.0254;
    QImage image = picture.toImage();
    // Formats without transparency get the picture on white paper.
    if (!hasClearParts && image.hasAlphaChannel()) {
        QImage page(image.size(), QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter(&page).drawImage(QRect(QPoint(), image.size()), image);
        image = page;
    }
    const double x = std::min(1.0, MostDots / picture.originalDpiX()), y = std::min(1.0, MostDots / picture.originalDpiY());
    // Both directions may shrink differently, so the aspect ratio is ignored; at least one dot
    // remains.
    if (x < 1 || y < 1)
        image = image.scaled(std::max(1, int(image.width() * x)), std::max(1, int(image.height() * y)), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    image.setDotsPerMeterX(qRound(picture.originalDpiX() * x * InchesPerMetre));
    image.setDotsPerMeterY(qRound(picture.originalDpiY() * y * InchesPerMetre));
    return image;
}

HRESULT exportOriginalPicture(AbstractShape *shape, const QString &path)
{
    // 150 dots per inch are 5906 per metre when rounded, which reads back as 150.01. Without the
    // margin such files would be converted needlessly.
    constexpr double MostDots = 150.5; // files round them
    IKBlipAtom *atom = shape && !shape->isGroupShape() ? untouchedPicture(shape) : nullptr;
    const zpt::VariantImage picture = atom ? atom->image() : zpt::VariantImage();
    const zpt::PictureFormat *format = zpt::pictureFormat(QFileInfo(path).suffix().toLatin1());
    if (picture.isNull() || !format)
        return E_FAIL;
    if (picture.format() == format->name && picture.originalDpiX() <= MostDots && picture.originalDpiY() <= MostDots) {
        const QByteArray bytes = picture.format() == "svg" ? zpt::passiveSvg(picture.rawData()) : picture.rawData();
        return bytes.isEmpty() ? E_FAIL : writeWholeFile(path, bytes);
    }
    // Drawings such as SVG pass only in their own format, above.
    if (!picture.isRaster() || !format->can(zpt::PictureFormat::Written))
        return E_FAIL;
    const QImage image = fitted(picture, format->can(zpt::PictureFormat::HasClearParts));
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    // Encoded in memory first, so a failure there leaves the path untouched.
    return !image.isNull() && writePicture(image, &file, QLatin1String(format->name)) ? writeWholeFile(path, file.data()) : E_FAIL;
}
