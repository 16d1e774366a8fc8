#include "vyn/automation/shapes/pictures.h"

#include "core/base/files.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/paint/painter_ext.h"
#include "core/paint/vector_file.h"
#include "core/paint/variant_image.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/shapes/shape_tree.h"

#include <QBuffer>
#include <QFileInfo>
#include <QImageWriter>
#include <QPainter>

using namespace drawing;
using zbase::tv_stdptr;

HRESULT readPicture(VynShapeTree *page, const QString &path, PictureFile way, Fill *out)
{
    constexpr int LocalFile = 1;
    tv_stdptr<IKDrawingDataMgr> data;
    BlipAtomPtr atom;
    const QFileInfo file(path);
    if (!file.isFile())
        return STG_E_FILENOTFOUND;
    HRESULT hr = page->GetDrawingDataMgr(data.put());
    if (SUCCEEDED(hr))
        hr = way == PictureFile::Linked ? data->pictureStore()->createLink(file.absoluteFilePath(), atom.put())
                                        : data->pictureStore()->createFromFile(LocalFile, file.absoluteFilePath(), atom.put());
    if (SUCCEEDED(hr) && way == PictureFile::StoredAndLinked) {
        const zbase::ByteSourcePtr copy = atom->source();
        hr = data->pictureStore()->createLink(file.absoluteFilePath(), atom.put(), copy);
    }
    if (FAILED(hr))
        return hr;
    *out = pictureFill(data.get(), atom.get());
    return out->isNull() ? E_INVALIDARG : S_OK;
}

QSizeF naturalSizeOf(const Fill &picture)
{
    const IKBlipAtom *atom = picture.blip().blipAtom();
    const zpt::VariantImage image = atom ? atom->image() : zpt::VariantImage();
    return image.isNull() ? QSizeF()
                          : QSizeF(image.widthIn(zpt::LengthUnit::Point), image.heightIn(zpt::LengthUnit::Point));
}

HRESULT changePicture(AbstractShape *shape, const Fill &picture)
{
    if (!hasPicture(shape) || picture.isNull())
        return E_INVALIDARG;
    const QRectF frame = pageRectOf(shape);
    shape->notifyModelChanging(ChangeHint::Fill);
    setPictureOf(shape, picture);
    return shape->isPicture() ? setPageRect(shape, placeInFrame(frame, naturalSizeOf(picture))) : S_OK;
}

/// What isn't clear. Shapes leave room for lines and effects that they may not have.
static QRect paintedPart(const QImage &image)
{
    QRect part;
    for (int y = 0; y < image.height(); ++y) {
        const auto *row = reinterpret_cast<const QRgb *>(image.constScanLine(y));
        const auto isPainted = [](QRgb pixel) { return qAlpha(pixel) != 0; };
        const auto *end = row + image.width(), *first = std::find_if(row, end, isPainted);
        if (first == end)
            continue;
        const auto last = std::find_if(std::make_reverse_iterator(end), std::make_reverse_iterator(row), isPainted);
        part |= QRect(QPoint(int(first - row), y), QPoint(int(last.base() - row) - 1, y));
    }
    return part;
}

HRESULT exportPicture(const QList<AbstractShape *> &shapes, const QString &path, double factor)
{
    constexpr double TwipsPerPixel = 15, MostPixels = 16384;
    ShapeTreeControl *drawing = shapes.isEmpty() ? nullptr : drawingOf(shapes.first());
    const QByteArray format = QFileInfo(path).suffix().toLower().toLatin1();
    const bool isVector = zpt::isVectorFormat(format);
    if (!(isVector || QImageWriter::supportedImageFormats().contains(format)) || !(factor > 0))
        return E_INVALIDARG;
    if (!drawing)
        return E_FAIL;
    QRectF bounds, frames;
    QList<ShapeVisual *> visuals;
    for (AbstractShape *shape : shapes) {
        if (ShapeVisual *visual = drawing->visualOf(shape)) {
            visuals.append(visual);
            const QRectF own = visual->calcTransFromCurrent2Layer().mapRect(visual->boundingRectSelf());
            bounds = bounds.isNull() ? own : bounds.united(own);
            frames |= visual->calcTransFromCurrent2Layer().mapRect(QRectF(QPointF(), visual->getAnchorRect().size()));
        }
    }
    const double scale = factor / TwipsPerPixel * (isVector ? zpt::kVectorDotsPerInch / 96.0 : 1);
    const QSize size = (bounds.size() * scale).toSize().expandedTo({ 1, 1 });
    if (size.width() > MostPixels || size.height() > MostPixels)
        return E_INVALIDARG;
    const auto paint = [&](QPaintDevice *device) {
        zpt::PainterExt painter(device);
        painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
        painter->scale(scale, scale);
        painter->translate(-bounds.topLeft());
        for (ShapeVisual *visual : qAsConst(visuals)) {
            const KDrawingEnvParam environment;
            painter->save();
            painter->setTransform(visual->calcTransFromCurrent2Layer(), true);
            visual->renderSelf(&painter, &environment);
            painter->restore();
        }
        painter.end();
    };
    if (isVector)
        return writeWholeFile(path, zpt::vectorFile(format, size, paint));
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    paint(&image);
    const QRectF frame = QTransform::fromScale(scale, scale).mapRect(frames.translated(-bounds.topLeft()));
    image = image.copy(paintedPart(image) | (frame.toRect() & image.rect()));
    // Only some formats have clear parts.
    if (format != "png" && format != "gif") {
        QImage page(image.size(), QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter(&page).drawImage(0, 0, image);
        image = page;
    }
    QBuffer picture;
    return image.save(&picture, format.constData()) ? writeWholeFile(path, picture.data()) : E_FAIL;
}

HRESULT exportAs(const QList<AbstractShape *> &shapes, const QString &path, int filter, int width, int height)
{
    const char *const extensions[] = { "gif", "jpg", "png", "bmp", "wmf", "emf" };
    if (path.isEmpty() || filter < 0 || filter >= int(std::size(extensions)))
        return E_INVALIDARG;
    if (shapes.isEmpty())
        return E_FAIL;
    const QString extension = QLatin1Char('.') + QLatin1String(extensions[filter]);
    const QSizeF page = pageSizeOf(shapes.first());
    const double factor = width > 0 && page.width() > 0 ? width / page.width()
        : height > 0 && page.height() > 0               ? height / page.height()
                                                        : 1;
    return exportPicture(shapes, path.endsWith(extension, Qt::CaseInsensitive) ? path : path + extension, factor);
}
