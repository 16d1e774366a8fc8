/*
 * Keeps a small JPEG of the presentation among its document properties. updatePreview decides
 * whether a picture is wanted at all, asking showsFilesUnasked about linked pictures last, and
 * only then has previewOf paint one. The result is stored as the thumbnail property either way, as
 * an empty buffer when the answer was no.
 */
#include "vyn/application/presentation/saving/preview.h"

#include "core/base/files_beside.h"
#include "core/base/memory.h"
#include "core/base/units.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_store.h"
#include "core/layer/layer_types.h"
#include "core/layer/paint_turn.h"
#include "core/markup/document_passwords.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/document_properties.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/io/import/whole_links.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QBuffer>
#include <QFileInfo>

static QByteArray previewOf(KPresentation *document)
{
    constexpr int Width = 256;
    // Without slides the first master stands in; with neither, the result is empty bytes.
    ISlideBase *first = document->slides()->item(0);
    if (!first)
        first = document->designs()->masterItem(0);
    if (!first)
        return {};
    const QSizeF page = getSlideSizeF(document);
    // The height follows the page's proportions: a 4:3 page gives 256 x 192, a 16:9 page 256 x
    // 144. At least one row remains for an extremely wide page.
    const int height = qMax(1, qRound(Width * page.height() / page.width()));
    zpt::ImagePainter painter(Width, height, 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setupPageCoordinate();
    // One factor serves both axes, so the page's width fills the 256 pixels undistorted.
    const double zoom = Width * TwipsPerPixel / page.width();
    painter.scale(zoom, zoom);
    // Nobody waits for a small picture: what takes too long is left out.
    PaintTurn().run([&] { SlideImgGenerator(document, ImageView).paint(&painter, first, { QPointF(), page }); });
    painter.end();
    QByteArray file;
    QBuffer device(&file);
    painter.image().save(&device, "JPEG", 85);
    return file;
}

/// Whoever sent it gets it back with a picture of what people have under a name that he guessed.
static bool showsFilesUnasked(KPresentation *document)
{
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    if (FAILED(document->getDrawingDataManager(data.put())))
        return false;
    const drawing::LinkFolder &folder = drawing::linkFolderOf(data->pictureStore());
    if (!isForArrivals(folder.path()))
        return false;
    const auto pictures = drawing::linkedPictures(data->pictureStore());
    return std::any_of(pictures.begin(), pictures.end(), [&folder](const auto &picture) {
        // A picture that has a source gets an empty name here and doesn't count. For others the
        // canonical path is compared, with symbolic links and ".." resolved.
        const QString file = picture->source() ? QString() : localFile(picture->fileName(), folder.path());
        return !file.isEmpty() && !folder.isAllowed(QFileInfo(file).canonicalFilePath());
    });
}

void updatePreview(KPresentation *document)
{
    const bool isWanted = document->documentProperties(BuiltinProperties)->SavesPreview() && !hasOpenPassword(document) && !showsFilesUnasked(document);
    // An empty one takes the place of what the file had.
    zbase::tv_stdptr<IKLockedBuffer> picture;
    // If no buffer can be created, the property stays as it was.
    if (SUCCEEDED(createLockedBuffer(picture.put(), isWanted ? previewOf(document) : QByteArray())))
        setDocumentProperty(document->documentProperties(FurtherProperties), PropThumbnail, KVariant(picture.get()));
}
