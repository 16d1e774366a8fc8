#include "vyn/application/presentation/saving/preview.h"

#include "core/base/memory.h"
#include "core/layer/layer_types.h"
#include "core/layer/paint_turn.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/document_properties.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QBuffer>

void updatePreview(KPresentation *document)
{
    constexpr int Width = 256, TwipsPerPixel = 15;
    int slides = 0;
    document->slides()->getCount(&slides);
    if (!slides || !document->documentProperties(BuiltinProperties)->SavesPreview())
        return;
    const QSizeF page = getSlideSizeF(document);
    const int height = qMax(1, qRound(Width * page.height() / page.width()));
    zpt::ImagePainter painter(Width, height, 1, QImage::Format_ARGB32_Premultiplied, 0xFFFFFFFF);
    painter.setupPageCoordinate();
    const double zoom = Width * TwipsPerPixel / page.width();
    painter.scale(zoom, zoom);
    // Nobody waits for a small picture: what takes too long is left out.
    PaintTurn().run([&] { SlideImgGenerator(document, ImageView).paint(&painter, document->slides()->item(0), { QPointF(), page }); });
    painter.end();

    QByteArray file;
    QBuffer device(&file);
    painter.image().save(&device, "JPEG", 85);
    zbase::tv_stdptr<IKLockedBuffer> picture;
    if (SUCCEEDED(createLockedBuffer(picture.put(), file)))
        setDocumentProperty(document->documentProperties(FurtherProperties), PropThumbnail, KVariant(picture.get()));
}
