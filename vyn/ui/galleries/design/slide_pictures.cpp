#include "vyn/ui/galleries/design/slide_pictures.h"

#include "core/paint/painter_ext.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/images/design_cache.h"
#include "vyn/view/images/slide_cache.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QPainter>

#include <algorithm>

QSize pictureSize(int width)
{
    const QSizeF page = getSlideSizeF(selection::presentation());
    return { width, qMax(1, qRound(width * page.height() / qMax(1.0, page.width()))) };
}

void drawPage(QPainter *painter, ISlideBase *page, const QRect &place)
{
    // A list may be painted once more after its pages went.
    IPresentation *presentation = selection::presentation();
    const std::vector<ISlideBase *> pages = presentation ? allPages(presentation) : std::vector<ISlideBase *>();
    if (std::find(pages.begin(), pages.end(), page) == pages.end())
        return;
    KPresCache *cache = KPresCache::GetInstance(presentation);
    const QSize pixels = place.size() * painter->device()->devicePixelRatioF();
    if (cache->HasSlideCache(page, pixels) != KPresCache::Good)
        cache->DrawOneSlideVisualToCache(page, pixels);
    zpt::PainterExt device(painter);
    cache->DrawOneSlideVisual(&device, page, painter->transform().mapRect(place), false);
}

KDesignsCache &templatePictures()
{
    static KDesignsCache pictures;
    return pictures;
}
