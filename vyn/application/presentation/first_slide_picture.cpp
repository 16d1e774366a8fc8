/*
 * Paints the first slide into a small image and leaves storing it as the file's preview to a
 * background task. A row of early returns comes first, so painting starts only for a saved
 * presentation with a path, at least one slide, no open password and something in the slide cache.
 * Painting stays on the calling thread, because it works with the model and the cache; the task
 * gets just a path and the finished image.
 */
#include "vyn/application/presentation/first_slide_picture.h"

#include "core/markup/document_passwords.h"
#include "core/paint/file_preview.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/thread_pool.h"
#include "vyn/application/application.h"
#include "vyn/application/collections/recent_files.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/serving/server.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCoreApplication>

void keepFirstSlidePicture(KVPresentation *presentation)
{
    // One in a slide is no file that people look for, and its slide may lie behind a password.
    if (!presentation->coreDocument() || !presentation->isSaved() || presentation->fullPath().isEmpty() || KAxVynServer::isServedFile(presentation->fullPath()))
        return;
    // Who wants no list of files wants no traces of them elsewhere.
    int32_t most = 0;
    if (FAILED(presentation->application()->recentFiles()->get_Maximum(&most)) || !most)
        return;
    // A null result counts as no open password, so a non-empty one is needed to stop the picture.
    const auto passwords = passwordsOf(presentation->coreDocument());
    ISlides *slides = presentation->model()->slides();
    int count = 0;
    if (!slides || FAILED(slides->getCount(&count)) || !count || (passwords && !passwords->openPassword().isEmpty()))
        return;
    ISlideBase *first = slides->item(0);
    // The longer side becomes 256: a slide of 960 by 540 gives 256 by 144.
    const QSize size = getSlideSizeF(presentation->model()).scaled(256, 256, Qt::KeepAspectRatio).toSize();
    KPresCache *pictures = KPresCache::GetInstance(presentation->model());
    const KPresCache::Quality quality = pictures->HasSlideCache(first, size);
    if (quality == KPresCache::Missing)
        return;
    // A rough cache entry is drawn anew at this size before it is painted from; better ones are
    // used as they are.
    if (quality == KPresCache::Rough)
        pictures->DrawOneSlideVisualToCache(first, size);
    QImage picture(size, QImage::Format_RGB32);
    picture.fill(Qt::white);
    zpt::PainterExt painter(&picture);
    pictures->DrawOneSlideVisual(&painter, first, picture.rect(), false);
    // Ends the painter before the lambda copies the image, since copies of a QImage share their
    // pixels and none may still be painted on when the task reads them.
    painter.painter()->end();
    // Captures values, not the presentation, which may be closed by the time the task runs.
    const auto keep = [path = presentation->fullPath(), picture]() -> std::function<void()> {
        zpt::keepFilePreview(path, picture);
        return {};
    };
    inBackground(qApp, keep, presentation->fullPath());
}
