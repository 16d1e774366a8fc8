#include "vyn/application/presentation/first_slide_picture.h"

#include "core/markup/document_passwords.h"
#include "core/paint/file_preview.h"
#include "core/paint/painter_ext.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/panes/pane_lookups.h"

void keepFirstSlidePicture(KVPresentation *presentation)
{
    if (!presentation->coreDocument() || !presentation->isSaved() || presentation->fullPath().isEmpty())
        return;
    zbase::tv_stdptr<IUnknown> holder;
    presentation->coreDocument()->getCryptDocument(holder.put());
    const auto passwords = holder.query<IKDocumentPasswords>();
    ISlides *slides = presentation->model()->slides();
    int count = 0;
    if (!slides || FAILED(slides->getCount(&count)) || !count || (passwords && !passwords->openPassword().isEmpty()))
        return;
    ISlideBase *first = slides->item(0);
    const QSize size = getSlideSizeF(presentation->model()).scaled(256, 256, Qt::KeepAspectRatio).toSize();
    KPresCache *pictures = KPresCache::GetInstance(presentation->model());
    if (pictures->HasSlideCache(first, size) == KPresCache::Missing || !zpt::filePreview(presentation->fullPath()).isNull())
        return;
    pictures->DrawOneSlideVisualToCache(first, size);
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(Qt::white);
    zpt::PainterExt painter(&picture);
    pictures->DrawOneSlideVisual(&painter, first, picture.rect(), false);
    painter.painter()->end();
    zpt::keepFilePreview(presentation->fullPath(), picture);
}
