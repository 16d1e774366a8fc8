/*
 * Reads picture files into fills, exchanges and compresses the pictures of shapes, and draws
 * shapes or a slide's background into image files. Shape exports all meet in writeShapes, which
 * checks the right to export and tries the original picture first; writeVisuals then draws what is
 * left, and exportBackground joins it there. Sizes are in twips until writeVisuals scales them to
 * pixels. Of the functions that change shapes, only compressPictures opens an undo step here.
 */
#include "vyn/automation/shapes/pictures.h"

#include "core/base/files.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/layer/change_hints.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/paint/vector_file.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/presentation_base.h"
#include "vyn/application/gate/handed_on.h"
#include "vyn/automation/shapes/formats/picture_format.h"
#include "vyn/automation/shapes/original_picture.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/io/export/picture_file.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/table_graphic.h"

#include <QBuffer>
#include <QDir>
#include <QFileInfo>
#include <QPainter>

using namespace drawing;
using zbase::tv_stdptr;

QString resolveDocumentRelativePath(IKDocument *document, const QString &name)
{
    zbase::tv_bstr folder;
    const auto presentation = zbase::queryInterface<vynoldapi::PresentationBase>(document);
    if (!QFileInfo(name).isRelative() || !presentation || FAILED(presentation->get_Path(folder.put())) || !folder.get())
        return name;
    const QString path = QDir(folder.toQString()).filePath(name);
    return QFileInfo::exists(path) ? path : name;
}

// Failures before the last step leave out untouched. A file that gives no usable picture still
// writes a null fill there and returns E_INVALIDARG.
HRESULT readPicture(VynShapeTree *page, const QString &name, PictureFile way, Fill *out)
{
    constexpr int LocalFile = 1;
    tv_stdptr<IKDrawingDataMgr> data;
    BlipAtomPtr atom;
    const QFileInfo file(resolveDocumentRelativePath(documentOf(page), name));
    // A folder of that name is refused here too, as if nothing were there.
    if (!file.isFile())
        return STG_E_FILENOTFOUND;
    HRESULT hr = page->GetDrawingDataMgr(data.put());
    if (SUCCEEDED(hr))
        hr = way == PictureFile::Linked ? drawing::linkPictureFile(data->pictureStore(), file.absoluteFilePath(), atom.put())
                                        : data->pictureStore()->createFromFile(LocalFile, file.absoluteFilePath(), atom.put());
    if (SUCCEEDED(hr) && way == PictureFile::StoredAndLinked) {
        // The source has to be taken before createLink, because that call puts the link's atom in
        // place of the stored one. The link then carries these bytes with it.
        const zbase::ByteSourcePtr copy = atom->source();
        hr = data->pictureStore()->createLink(drawing::linkFolderOf(data->pictureStore()).nameForOwn(file.absoluteFilePath()), atom.put(), copy);
    }
    if (FAILED(hr))
        return hr;
    if (way == PictureFile::Linked) // also tomorrow
        Gate::allow(Asker::of(documentOf(page)), Wish::ReadFile, file.absoluteFilePath());
    *out = pictureFill(data.get(), atom.get());
    return out->isNull() ? E_INVALIDARG : S_OK;
}

// The old frame is measured before the exchange, since the new picture is fitted into it. A shape
// that has a picture without being one keeps its frame; a real picture is moved only when its
// fitted place differs.
HRESULT changePicture(AbstractShape *shape, const Fill &picture)
{
    if (!hasPicture(shape) || picture.isNull())
        return E_INVALIDARG;
    const QRectF frame = pageRectOf(shape);
    // This has to come before the exchange, as it announces a change that is still to happen.
    shape->notifyModelChanging(ChangeHint::Fill);
    const QRectF place = exchangePicture(shape, picture, frame, naturalSizeOf(picture));
    // Whatever else it holds would bring the old one back.
    if (shape->isForeignFrame() && !shape->isOleObjectShape())
        KVynOleCoreObject(shape).becomePicture();
    return shape->isPicture() && place != frame ? setPageRect(shape, place) : S_OK;
}

HRESULT changeFilmPicture(AbstractShape *shape, const Fill &picture)
{
    constexpr double Rounded = 0.01;
    // Both are taken from the old picture, so they must be read before changePicture replaces it.
    // The second is where the picture would reach without its crop.
    const QRectF frame = pageRectOf(shape), whole = wholePicture(shape->picture(), frame);
    const QSizeF natural = naturalSizeOf(picture);
    const HRESULT hr = changePicture(shape, picture);
    // Compares proportions and lets them differ by under one percent. An uncropped place of 160 by
    // 90 and a film of 1920 by 1080 give 1, so the result of changePicture stands. With 640 by 480
    // the quotient is 1.33, and the crop goes.
    if (FAILED(hr) || !shape->isPicture() || natural.isEmpty()
        || std::abs(whole.width() * natural.height() / (whole.height() * natural.width()) - 1) < Rounded)
        return hr;
    Fill uncropped = shape->picture();
    uncropped.setSourceRectangle({});
    uncropped.setStretchRectangle({});
    shape->setPicture(uncropped);
    // The shape takes new proportions inside the frame it had at first, not the one changePicture
    // may have given it.
    return setPageRect(shape, placeInRoom(shape, frame, natural));
}

static void addPicturesOfTable(std::vector<SmallerPicture> &pictures, AbstractShape *frame, const PictureDiet &diet)
{
    auto *table = dynamic_cast<objtable::TableGraphic *>(frame->getGraphicData());
    if (!table)
        return;
    // The background goes in whatever its fill is, while cells are entered only with a picture
    // fill. The functions hold bare pointers to the table and its cells, so the list must not
    // outlive them.
    pictures.emplace_back(frame, table->background(), frame->extents(), diet, [table](const Fill &smaller) { table->setBackground(smaller); });
    for (objtable::CellModel *cell : table->cellsIn(table->wholeRange())) {
        if (cell->fill().type() != FillPicture)
            continue;
        // The size of a cell comes from the layout, which therefore has to be up to date before
        // sizeOf.
        table->ensureLayout();
        pictures.emplace_back(frame, cell->fill(), table->sizeOf(cell), diet, [cell](const Fill &smaller) { cell->setFill(smaller); });
    }
}

// Works in two rounds: first all smaller pictures are made, then they are put in place. Stopping
// during the slow first round thus leaves the shapes as they were. The shapes must share one
// document, as only the first is asked for it.
HRESULT compressPictures(const std::vector<AbstractShape *> &shapes, const PictureDiet &diet)
{
    static const NamedText name { "Compress Pictures" };
    IKDocument *document = shapes.empty() ? nullptr : documentOf(shapes.front());
    if (!document)
        return E_FAIL;
    std::vector<SmallerPicture> pictures;
    for (AbstractShape *shape : shapes) {
        // A table with two picture cells makes four parts: its frame, its background and the two
        // cells.
        pictures.emplace_back(shape, diet);
        addPicturesOfTable(pictures, shape, diet);
    }
    const HRESULT made = makeParts(name.text(), int(pictures.size()), [&](int part) { pictures[size_t(part)].make(); });
    // S_FALSE counts as success for SUCCEEDED, so the comparison is with S_OK; otherwise a stopped
    // run would go on to change the document.
    if (made != S_OK)
        return made;
    KTransToolGuard step(document->GetTextTransactionTool(), name);
    for (const SmallerPicture &picture : pictures) {
        const HRESULT hr = picture.use();
        if (FAILED(hr))
            return hr;
    }
    // Set only after the last picture is in use; a failure in the loop returns before it.
    step.done = 1;
    return S_OK;
}

// The visual's transform is multiplied onto the painter's, so scale and offset set by the caller
// stay in force. Saving and restoring keeps one visual's transform from reaching the next.
void paintVisual(ShapeVisual *visual, zpt::PainterExt *painter)
{
    KDrawingEnvParam environment;
    environment.output = true;
    (*painter)->save();
    (*painter)->setTransform(visual->calcTransFromCurrent2Layer(), true);
    visual->renderSelf(painter, &environment);
    (*painter)->restore();
}

/// Writes them into one picture. Factors: across and down.
static HRESULT writeVisuals(const QList<ShapeVisual *> &visuals, const QString &path, const QSizeF &factors, QString format)
{
    constexpr double MostPixels = 16384, ScreenDots = 96, FileDots = 150;
    // Must be decided before the next line fills in an empty format. A format named by the caller
    // means 96 dots to an inch, one read from the extension means 150.
    const double dots = format.isEmpty() ? FileDots : ScreenDots;
    format = (format.isEmpty() ? QFileInfo(path).suffix() : format).toLower();
    const bool isVector = zpt::isVectorFormat(format.toLatin1());
    if (!canWritePicture(format) || factors.isEmpty())
        return E_INVALIDARG;
    // The first rectangle takes in all that may be painted, such as shadows; the second only the
    // frames of the shapes. The first gives the size of the canvas, the second keeps the final cut
    // from going too deep.
    QRectF bounds, frames;
    for (ShapeVisual *visual : visuals) {
        const QRectF own = visual->calcTransFromCurrent2Layer().mapRect(visual->boundingRectSelf(1));
        bounds = bounds.isNull() ? own : bounds.united(own);
        frames |= visual->calcTransFromCurrent2Layer().mapRect(QRectF(QPointF(), visual->getAnchorRect().size()));
    }
    // Pixels for each twip. With 1440 twips to an inch, 150 dots and a factor of 1 make about
    // 0.104, so an inch becomes 150 pixels.
    const QSizeF scale = factors * ((isVector ? zpt::kVectorDotsPerInch : dots) / TwipsPerInch);
    const QSizeF wanted(bounds.width() * scale.width(), bounds.height() * scale.height());
    // Refuses before the image is allocated. At 150 dots and a factor of 1 the limit is about 109
    // inches either way.
    if (wanted.width() > MostPixels || wanted.height() > MostPixels)
        return E_INVALIDARG;
    // A level line may have no height at all, and still needs one row of pixels.
    const QSize size = wanted.toSize().expandedTo({ 1, 1 });
    const auto paint = [&](QPaintDevice *device) {
        zpt::PainterExt painter(device);
        painter->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform);
        painter->scale(scale.width(), scale.height());
        // Comes after the scale so that the offset counts in twips: a point is first moved to the
        // origin and then scaled.
        painter->translate(-bounds.topLeft());
        for (ShapeVisual *visual : visuals)
            paintVisual(visual, &painter);
        painter.end();
    };
    if (isVector)
        return writeWholeFile(path, zpt::vectorFile(format.toLatin1(), size, paint));
    constexpr double InchesPerMetre = 1 / 0.0254;
    QImage image(size, QImage::Format_ARGB32_Premultiplied);
    image.fill(Qt::transparent);
    image.setDotsPerMeterX(qRound(scale.width() * TwipsPerInch * InchesPerMetre)); // hatches grow with the picture
    image.setDotsPerMeterY(qRound(scale.height() * TwipsPerInch * InchesPerMetre));
    paint(&image);
    const QRectF frame = QTransform::fromScale(scale.width(), scale.height()).mapRect(frames.translated(-bounds.topLeft()));
    // Cuts off margins that stayed transparent, but never into a frame, so a shape that paints
    // nothing still gives a blank image of its size. The frame is limited to the image because
    // copy would add blank pixels beyond it.
    image = image.copy(paintedPart(image) | (frame.toRect() & image.rect()));
    // The density used while painting included the factor. The file gets the plain one, so a
    // picture exported at factor 2 is also twice as large in inches.
    image.setDotsPerMeterX(qRound(dots * InchesPerMetre));
    image.setDotsPerMeterY(qRound(dots * InchesPerMetre));
    QBuffer picture;
    picture.open(QIODevice::WriteOnly);
    // Encoded in memory first, so a failed encoding never touches the file at the path.
    return writePicture(image, &picture, format) ? writeWholeFile(path, picture.data()) : E_FAIL;
}

static HRESULT writeShapes(const QList<AbstractShape *> &shapes, const QString &path, const QSizeF &factors, const QString &format)
{
    IKDocument *document = shapes.isEmpty() ? nullptr : documentOf(shapes.first());
    if (!document)
        return E_FAIL;
    if (!mayDo(document, RightExport))
        return E_ACCESSDENIED;
    // Lives until the function returns, and so spans both ways of writing the file.
    const FileForOthers forOthers(document, HandedOn::Pictures, shapes);
    // The original can stand in only for a single shape at its own size in the format of the
    // extension. When that fails, for instance because the shape is turned, the shape is drawn
    // instead.
    if (shapes.size() == 1 && factors == QSizeF(1, 1) && format.isEmpty() && SUCCEEDED(exportOriginalPicture(shapes.first(), path)))
        return S_OK;
    ShapeTreeControl *drawing = drawingOf(shapes.first());
    if (!drawing)
        return E_FAIL;
    QList<ShapeVisual *> visuals;
    for (AbstractShape *shape : shapes) {
        // A shape without a visual is left out, and the others are still written.
        if (ShapeVisual *visual = drawing->visualOf(shape))
            visuals.append(visual);
    }
    return writeVisuals(visuals, path, factors, format);
}

HRESULT exportShapesToImageFile(const QList<AbstractShape *> &shapes, const QString &path, double factor)
{
    return writeShapes(shapes, path, { factor, factor }, {});
}

HRESULT exportBackground(ShapeTreeControl *drawing, const QString &path)
{
    const AbstractVisual *shapes = drawing ? drawing->getVisual() : nullptr;
    auto *background = shapes ? dynamic_cast<ShapeVisual *>(shapes->getBackgroundVisual()) : nullptr;
    if (!background)
        return E_FAIL;
    const FileForOthers forOthers(documentOf(background->coreShape()), HandedOn::Pictures, { background->coreShape() });
    return writeVisuals({ background }, path, { 1, 1 }, {});
}

// The position is the number scripts pass as filter, so the order must stay.
static const std::vector<QString> kFilters { QStringLiteral("gif"), QStringLiteral("jpg"), QStringLiteral("png"), QStringLiteral("bmp"),
    QStringLiteral("wmf"), QStringLiteral("emf") };

HRESULT exportPictureFile(const QList<AbstractShape *> &shapes, const QString &path, const VARIANT &filter, double factor)
{
    const VariantArg wanted(filter);
    // A negative number turns into a huge one here and fails the range check with the rest. Text
    // counts as 0, which passes, and is read further down.
    const auto number = size_t(wanted.isNumber() ? wanted.toLong() : 0);
    if (path.isEmpty() || number >= kFilters.size())
        return E_INVALIDARG;
    const QString format = wanted.isNumber() ? kFilters[number] : bstrToQString(wanted.toBstr());
    // A format that only repeats the extension is treated as not given, so filter 2 with logo.PNG
    // gets 150 dots and may return the original. "jpg" for photo.jpeg does not match and is drawn
    // at 96.
    if (format.isEmpty() || !format.compare(QFileInfo(path).suffix(), Qt::CaseInsensitive))
        return exportShapesToImageFile(shapes, path, factor);
    return writeShapes(shapes, path, { factor, factor }, format);
}

HRESULT exportPictureFile(const QList<AbstractShape *> &shapes, const QString &path, int filter, int width, int height)
{
    if (path.isEmpty() || filter < 0 || filter >= int(kFilters.size()))
        return E_INVALIDARG;
    if (shapes.isEmpty())
        return E_FAIL;
    const QSizeF page = pageSizeOf(shapes.first());
    // A side that is 0 takes the factor of the other, and two zeros give 1. For a page 960 wide, a
    // width of 1920 with height 0 makes both factors 2.
    const double across = width > 0 && page.width() > 0 ? width / page.width() : 0,
                 down = height > 0 && page.height() > 0 ? height / page.height() : across ? across : 1;
    return writeShapes(shapes, path, { across ? across : down, down }, kFilters[size_t(filter)]);
}
