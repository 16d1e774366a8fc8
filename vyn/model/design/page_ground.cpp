/*
 * Paints small pictures of what lies behind a page's own shapes: its background first, then the
 * shapes of the pages that it follows. The outermost GroundsForNow of a thread keeps these
 * pictures while it lives, and pages with the same background and the same followed page share
 * one. It has separate allowances of time for backgrounds and for shapes; what can't be finished
 * within them is a null picture, not a partial one.
 */
#include "vyn/model/design/page_ground.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/look_image.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "vyn/model/design/grounds_for_now.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"

#include <QPainter>

#include <algorithm>
#include <functional>

static void paintShape(QPainter *painter, const VynIndividualShape *shape)
{
    // Time is asked for last, so that shapes which aren't painted anyway take none of it.
    if (shape->isPlaceholder() || shape->isHidden() || shape->hasGraphicData() || !Budget::takeTime())
        return;
    const QSizeF size = drawing::placeOf(*shape).size();
    drawing::FillArea area;
    area.rect = { QPointF(), size / EmuPerTwip };
    const drawing::FillFetcher fill = shape->picID() ? drawing::FillFetcher(shape->colorScheme(), shape->picture()) : shape->fillFetcher();
    painter->save();
    // Paths are in twips, but places in EMU: a point is scaled up to EMU, moved to its place on
    // the page and scaled back. The painter's own scale to the image applies after that.
    painter->setTransform(QTransform::fromScale(EmuPerTwip, EmuPerTwip) * drawing::ownToPage(*shape)
            * QTransform::fromScale(1 / EmuPerTwip, 1 / EmuPerTwip),
        true);
    const drawing::PathItemList items = shape->geometryFetcher().paths(size, {}, 1 / EmuPerTwip);
    const auto paintFill = [&](const drawing::FillFetcher &shown) {
        return [&items, &area, shown](QPainter *p) {
            for (const drawing::PainterPathItem &item : items) {
                if (item.fill)
                    drawing::fillPath(p, item.path, shown, area, item.fillMode);
            }
        };
    };
    const drawing::EffectList effects = shape->effects();
    if (const drawing::FillOverlayEffect *overlay = effects.getFillOverlay())
        drawing::paintOver(painter, area.rect, paintFill(fill), overlay->blend, paintFill({ shape->colorScheme(), overlay->fill }));
    else
        paintFill(fill)(painter);
    painter->restore();
}

static QImage paintBackground(ISlideBase *page, ISlideBase *followed)
{
    constexpr int Side = 96;
    const QRectF whole(QPointF(), slideSize(page->getPresentation()));
    QImage image(Side, Side, QImage::Format_RGB32);
    image.fill(Qt::white); // designs from other programs may have no background
    // When the page followed something else before, colours and theme are taken from there. A
    // background of the page's own is still used, but painted in those colours.
    ISlideBase *colored = followed == page->getFollowedSlide() ? page : followed;
    const VynBackground *ground = page->getBackground(0) ? page->getEffectiveBackground() : colored->getEffectiveBackground();
    if (!ground)
        return image;
    QPainter painter(&image);
    // Both sides are scaled apart: a page of 960 by 540 gets factors of 0.1 and about 0.18. Places
    // can so be given as fractions of the page.
    painter.scale(Side / whole.width(), Side / whole.height());
    const drawing::SchemeColorInterpreter colors = colored->getShapeTree()->colorScheme();
    const int index = int(ground->style().fillIndex().value_or(0));
    const drawing::Fill designed = index ? colored->getThemeAgent()->fillAt(index) : drawing::Fill();
    drawing::FillArea area;
    area.rect = whole;
    QPainterPath path;
    path.addRect(whole);
    drawing::fillPath(&painter, path, { colors, ground->fill(), drawing::FillFetcher(colors.withPhColor(ground->style().fillRefColor()), designed) }, area);
    return image;
}

/// On the background: what a page shows of the one that it follows.
static void paintFollowed(QImage *image, ISlideBase *followed)
{
    const QSizeF size = slideSize(followed->getPresentation());
    QPainter painter(image);
    painter.scale(image->width() / size.width(), image->height() / size.height());
    painter.setRenderHint(QPainter::Antialiasing);
    std::vector<ISlideBase *> below;
    // Goes up from the followed page and puts each one in front, so that a master is painted
    // before the layout that covers it. A page that hides its master's shapes ends the walk.
    for (ISlideBase *shown = followed; shown; shown = shown->displayMasterShapes() ? shown->getFollowedSlide() : nullptr)
        below.insert(below.begin(), shown);
    for (ISlideBase *shown : below) {
        visitShapes(shown->getShapeTree(), [&](const drawing::AbstractShape *shape) {
            if (const auto *single = dynamic_cast<const VynIndividualShape *>(shape))
                paintShape(&painter, single);
        });
    }
}

static thread_local GroundsForNow *s_grounds = nullptr;

GroundsForNow::GroundsForNow()
{
    // Only the outermost one is registered; those made within its life change nothing, and calls
    // below them share its pictures and time.
    if (!s_grounds)
        s_grounds = this;
}

GroundsForNow::~GroundsForNow()
{
    if (s_grounds == this)
        s_grounds = nullptr;
}

QImage GroundsForNow::paint(ISlideBase *page, ISlideBase *followed)
{
    const auto inTime = [](double *left, const std::function<void()> &paint) {
        constexpr double StepsOfSecond = 1e6;
        const double begin = Budget::worked();
        // With 0.5 seconds left, the budget has 500000 steps and ends half a second from now. The
        // time used is taken off whether or not the painting was finished; with nothing left it
        // isn't even begun.
        Budget budget(int64_t(StepsOfSecond * std::max(0.0, *left)), begin + *left);
        const Budget::Use measured(&budget);
        if (*left > 0)
            paint();
        *left -= Budget::worked() - begin;
        return *left > 0 && !budget.isSpent();
    };
    QImage background;
    if (!inTime(&m_leftForBackgrounds, [&] { background = paintBackground(page, followed); }))
        return {};
    ISlideBase *shown = page->displayMasterShapes() ? followed : nullptr;
    // Backgrounds are compared by their pixels, so different slides that look alike find the same
    // picture.
    const auto same = std::find_if(m_painted.begin(), m_painted.end(), [&](const Painted &other) { return other.followed == shown && other.background == background; });
    if (same != m_painted.end())
        return same->ground;
    QImage ground = background;
    const bool isKnown = !shown || inTime(&m_left, [&] { paintFollowed(&ground, shown); });
    // A failure is remembered as a null picture, so that the next page like this one doesn't spend
    // time on it again.
    m_painted.push_back({ shown, background, isKnown ? ground : QImage() });
    return m_painted.back().ground;
}

QImage paintGround(ISlideBase *page, ISlideBase *followed)
{
    // Serves this one call if there is no outer one; otherwise s_grounds stays the outer one.
    const GroundsForNow alone;
    return s_grounds->paint(page, followed);
}

QImage paintGround(ISlideBase *page) { return paintGround(page, page->getFollowedSlide()); }

QImage partOf(const QImage &image, const QRectF &part)
{
    // Rounded outwards to whole pixels: from 0.1 to 0.2 of 96 is 9.6 to 19.2, which takes the
    // pixels 9 to 19.
    const QRect seen = QTransform::fromScale(image.width(), image.height()).mapRect(part).toAlignedRect() & image.rect();
    return seen.isEmpty() ? image : image.copy(seen);
}

QColor meanColor(const QImage &image)
{
    return image.isNull() ? QColor() : QColor::fromRgba(image.scaled(1, 1, Qt::IgnoreAspectRatio, Qt::SmoothTransformation).pixel(0, 0));
}
