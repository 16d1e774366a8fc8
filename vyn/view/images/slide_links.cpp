#include "vyn/view/images/slide_links.h"

#include "core/base/link_address.h"
#include "core/base/strings.h"
#include "core/drawing/camera.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fonts.h"

#include <algorithm>

template <class Visit> static void visitLinksIn(drawing::AbstractShape *shape, drawing::AbstractTextFrame *frame, Visit &&visit)
{
    AbstractTextStream *stream = frame && frame->hasText() ? frame->textstream() : nullptr;
    const int length = stream ? stream->GetLength() : 0;
    for (int span = 0, end = 0; end < length; ++span) {
        TxBeanGCPRange range;
        zbase::tv_stdptr<KTextFontBase> font;
        if (FAILED(stream->GetFontByIndex(span, font.put(), &range)) || range.length <= 0)
            break;
        end = range.start + range.length;
        auto *slideFont = dynamic_cast<KVynTextFont *>(font.get());
        if (slideFont && slideFont->actions())
            visit(shape, frame, range, slideFont);
    }
}

/// visit: (AbstractShape *, AbstractTextFrame *, const TxBeanGCPRange &, KVynTextFont *). Also in groups and the cells of tables,
/// but not where nothing is shown.
template <class Visit> static void visitLinks(drawing::AbstractShape *shape, Visit &&visit)
{
    if (shape->isHidden())
        return;
    visitLinksIn(shape, shape->textFrame(), visit);
    auto *cells = shape->hasTable() ? dynamic_cast<drawing::IShapeContent *>(shape->getGraphicData()) : nullptr;
    for (drawing::AbstractTextFrame *text : cells ? cells->innerTexts() : std::vector<drawing::AbstractTextFrame *>())
        visitLinksIn(shape, text, visit);
    for (AbstractModel *child : shape->children()) {
        if (auto *inner = dynamic_cast<drawing::AbstractShape *>(child))
            visitLinks(inner, visit);
    }
}

QTransform turnedTextToPage(const AbstractVisual *text, const drawing::ShapeVisual *shape, const AbstractVisual *page)
{
    const QTransform flat = text->calcTransFromCurrent2AncestorVisual(page);
    if (!shape || !drawing::has3DRotFlip(shape->scene3D()))
        return flat;
    const QTransform toPage = shape->calcTransFromCurrent2AncestorVisual(page);
    return flat * toPage.inverted() * drawing::cameraTransform(shape->scene3D(), shape->rect()) * toPage;
}

std::vector<SlideTextActions> slideTextActions(ISlideBase *slide, AbstractContext *view)
{
    std::vector<SlideTextActions> found;
    const AbstractVisual *page = slide->getSlideLayer()->getVisual(view);
    VynShapeTree *tree = slide->getShapeTree();
    const auto add = [&](drawing::AbstractShape *shape, drawing::AbstractTextFrame *text, const TxBeanGCPRange &range, KVynTextFont *font) {
        auto *visual = dynamic_cast<drawing::AbstractTextframeVisual *>(text->getVisual(view));
        RECT rect;
        if (!visual || FAILED(visual->getTxtRangeRect(&range, true, &rect, 0, false)))
            return;
        const QRectF own(rect.left, rect.top, rect.width(), rect.height());
        const auto *body = dynamic_cast<const drawing::ShapeVisual *>(shape->getVisual(view));
        found.push_back({ turnedTextToPage(visual, body, page).mapRect(own), font->actions(), shape->id(),
            text == shape->textFrame() ? text->textstream()->LocateParaGCP(range.start) : -1 });
    };
    for (int i = 0; page && tree && i < tree->childCount(); ++i) {
        if (!slide->isMasterKind() || !tree->childAt(i)->isPlaceholder())
            visitLinks(tree->childAt(i), add);
    }
    return found;
}

static void addLink(IKActionSettingsImpl *actions, const QRectF &rect, std::vector<SlideLink> *links, unsigned textOf = 0)
{
    zbase::tv_stdptr<IKActionSettingImpl> click;
    zbase::tv_stdptr<IKHyperlink> link;
    if (FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || !click || FAILED(click->GetHyperlink(link.put())) || !link)
        return;
    const QString place = toQString(link->GetSubAddress()), address = outsideAddress(toQString(link->GetAddress()), place), safe = safeAddress(address);
    if (address.isEmpty() == safe.isEmpty()) // else it would run something
        links->push_back({ rect, safe, place, textOf });
}

static void addShapeLinks(drawing::AbstractShape *shape, const AbstractVisual *page, AbstractContext *view, std::vector<SlideLink> *links)
{
    if (shape->isHidden())
        return;
    zbase::tv_stdptr<IKActionSettingsImpl> actions;
    const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
    if (data && SUCCEEDED(data->getActionSettings(actions.put())) && actions) {
        if (const AbstractVisual *visual = shape->getVisual(view))
            addLink(actions.get(), visual->calcTransFromCurrent2AncestorVisual(page).mapRect(visual->rect()), links);
    }
    for (AbstractModel *child : shape->children()) {
        if (auto *inner = dynamic_cast<drawing::AbstractShape *>(child))
            addShapeLinks(inner, page, view, links);
    }
}

std::vector<SlideLink> slideLinks(ISlideBase *slide, AbstractContext *view)
{
    std::vector<SlideLink> found;
    const AbstractVisual *page = slide->getSlideLayer()->getVisual(view);
    VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; page && tree && i < tree->childCount(); ++i) {
        if (!slide->isMasterKind() || !tree->childAt(i)->isPlaceholder())
            addShapeLinks(tree->childAt(i), page, view, &found);
    }
    for (const SlideTextActions &words : slideTextActions(slide, view))
        addLink(words.actions.get(), words.rect, &found, words.shape);
    const bool goesOn = page && dynamic_cast<INotesPage *>(slide);
    const auto isBeside = [=](const SlideLink &link) { return !page->rect().adjusted(0, 0, 0, goesOn ? link.rect.bottom() : 0).intersects(link.rect); };
    // Logos and buttons of a design may lead outside. A link over everything is a stranger's, whose readers would be people's own.
    const auto isOverAll = [=](const SlideLink &link) {
        const QRectF seen = page->rect() & link.rect;
        return slide->isMasterKind() && !link.address.isEmpty() && 2 * seen.width() * seen.height() > page->rect().width() * page->rect().height();
    };
    found.erase(std::remove_if(found.begin(), found.end(), [&](const SlideLink &link) { return isBeside(link) || isOverAll(link); }), found.end());
    return found;
}

void markFollowed(ISlideBase *slide, const QString &address, const QString &place)
{
    const auto mark = [&](drawing::AbstractShape *shape, drawing::AbstractTextFrame *, const TxBeanGCPRange &, KVynTextFont *font) {
        const auto link = font->link();
        if (!link || toQString(link->GetAddress()) != address || toQString(link->GetSubAddress()) != place)
            return;
        font->markFollowed();
        shape->OnThemeChange();
    };
    VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i)
        visitLinks(tree->childAt(i), mark);
}

static int firstOfShow(IPresentation *presentation, const QString &name)
{
    const auto shows = customShowsOf(presentation);
    zbase::tv_stdptr<INamedSlideShow> show;
    zbase::tv_stdptr<ISlide> first;
    int id = 0, index = -1;
    if (shows && SUCCEEDED(shows->FindByName(wstr(name), show.put())) && show && SUCCEEDED(show->GetSlideId(0, &id))
        && SUCCEEDED(presentation->slides()->getById(id, first.put())))
        presentation->slides()->indexOf(first.get(), &index);
    return index;
}

bool isNotHidden(ISlide *slide)
{
    return !slide->isHidden();
}

int slideOfLink(IPresentation *presentation, int current, const QString &place, const std::function<bool(ISlide *)> &isThere)
{
    const QStringList parts = place.split(QLatin1Char(','));
    if (parts.size() < 3)
        return -1;
    // Slides keep their ids when they move; their numbers may be out of date.
    int count = 0;
    for (; ISlide *slide = presentation->slides()->item(count); ++count) {
        if (numberOf(slide) == parts[0].toInt())
            return count;
    }
    if (parts[1] != QLatin1String("-1")) {
        bool isNumber = false;
        const int target = parts[1].toInt(&isNumber) - 1;
        ISlide *slide = isNumber && target >= 0 ? presentation->slides()->item(target) : nullptr;
        // Where its slide is gone, another one has the number now.
        const bool isMeant = slide && (parts[0].toInt() <= 0 || getSlideTitleText(slide) == parts.mid(2).join(QLatin1Char(',')));
        return isMeant ? target : -1;
    }
    const auto step = [&](int from, int direction) {
        int index = from + direction;
        while (index >= 0 && index < count && !isThere(presentation->slides()->item(index)))
            index += direction;
        return index >= 0 && index < count ? index : current;
    };
    const QString word = parts[2];
    if (word == QLatin1String("FIRST"))
        return step(-1, 1);
    if (word == QLatin1String("LAST"))
        return step(count, -1);
    if (word == QLatin1String("NEXT"))
        return step(current, 1);
    if (word == QLatin1String("PREV"))
        return step(current, -1);
    return firstOfShow(presentation, parts.mid(2).join(QLatin1Char(',')));
}
