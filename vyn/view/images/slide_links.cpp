/*
 * Finds where clicks on a page lead, marks text links as followed and resolves link places to
 * slide indexes. PageLinks works like a canvas: add takes pages from the lowest up and paints the
 * number of each link as a colour, while opaque shapes wipe out what they cover. links reads the
 * numbers back as regions, drops some that lead outside and cuts the rest into rectangles. Text
 * links are found by walking shapes, groups and table cells, and their places need the page laid
 * out in the given view.
 */
#include "vyn/view/images/slide_links.h"

#include "core/base/budget.h"
#include "core/base/link_address.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/camera.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_visual.h"
#include "core/paint/variant_image.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_geometry.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/guest_links.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fonts.h"

#include <QPainter>
#include <QRegion>

#include <algorithm>
#include <map>
#include <numeric>

template <class Visit> static void visitLinksIn(drawing::AbstractShape *shape, drawing::AbstractTextFrame *frame, Visit &&visit)
{
    AbstractTextStream *stream = frame && frame->hasText() ? frame->textstream() : nullptr;
    const int length = stream ? stream->GetLength() : 0;
    // Goes from one span of equal font to the next. With 12 characters in spans of 5 and 7, end
    // becomes 5, then 12, and the loop stops. An empty span ends it too, since end would no longer
    // grow.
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
    // A hidden group takes its children with it, as they are reached only through it.
    if (shape->isHidden())
        return;
    visitLinksIn(shape, shape->textFrame(), visit);
    // Texts in cells are reported with the table as their shape, so a visitor must compare the
    // frame with shape->textFrame() to tell them apart.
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
    // Transforms apply from left to right: text to page, page back into the shape, the camera's
    // turn there, and out to the page again. The turn has to happen in the shape's own
    // coordinates, because cameraTransform is given its rectangle.
    return flat * toPage.inverted() * drawing::cameraTransform(shape->scene3D(), shape->rect()) * toPage;
}

// Gives one entry for each linked span, with its rectangle in page coordinates. Without a visual
// of the page in this view the result is empty, and spans whose text has no visual are left out.
// The paragraph is -1 for text in table cells.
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
            text == shape->textFrame() ? text->textstream()->LocateParaGCP(range.start) : -1,
            text->textstream()->text(range.start, range.length).trimmed() });
    };
    for (int i = 0; page && tree && i < tree->childCount(); ++i) {
        // Placeholders of masters and layouts are skipped, since slides don't show their text.
        if (!slide->isMasterKind() || !tree->childAt(i)->isPlaceholder())
            visitLinks(tree->childAt(i), add);
    }
    return found;
}

static QTransform shapeToPage(const drawing::AbstractShape &shape) { return drawing::ownToPage(shape) * QTransform::fromScale(1.0 / EmuPerTwip, 1.0 / EmuPerTwip); }

static QPolygonF frameOnPage(const drawing::AbstractShape &shape)
{
    constexpr double Finger = 10 * TwipsPerPoint * EmuPerTwip; // nobody could hit a level line
    const QRectF frame(QPointF(), drawing::placeOf(shape).size());
    // What is missing to 10 points is split between both sides: a level line of height 0 grows by
    // 5 points above and below, one of 4 points by 3. This is done before mapping, so the margin
    // turns with the shape.
    const double beside = qMax(0.0, Finger - frame.width()) / 2, above = qMax(0.0, Finger - frame.height()) / 2;
    return shapeToPage(shape).map(QPolygonF(frame.adjusted(-beside, -above, beside, above)));
}

QPolygonF clickedPlace(const drawing::AbstractShape *shape)
{
    QPainterPath form;
    for (const QPainterPath &part : filledParts(*shape))
        form.addPath(part);
    constexpr int Triangle = 4; // with the way back
    // As fine as a hand can point: in smaller units each curve would become hundreds of lines.
    const QTransform toPoints = shapeToPage(*shape) * QTransform::fromScale(1 / TwipsPerPoint, 1 / TwipsPerPoint);
    // The outline is flattened in points and scaled back to twips afterwards. A form without an
    // area, or one that the budget refuses, is replaced by its frame, so callers still get a
    // polygon.
    const QPolygonF inside = Budget::take(form.elementCount()) ? form.toFillPolygon(toPoints) : QPolygonF();
    return inside.size() < Triangle ? frameOnPage(*shape) : QTransform::fromScale(TwipsPerPoint, TwipsPerPoint).map(inside);
}

static bool isOpaque(const VynIndividualShape &shape)
{
    return shape.picID() ? !shape.picID()->image().hasAlphaChannel() : shape.fillFetcher().isOpaque();
}

bool hidesWhatLiesBelow(const drawing::AbstractShape *shape)
{
    const auto *single = dynamic_cast<const VynIndividualShape *>(shape);
    // Media count as covering whatever their picture is like. Groups don't count themselves, but
    // their members are asked one by one.
    return shape->media() || (single && isOpaque(*single));
}

// ---- Links for files that others get

static constexpr QRgb NoLink = 0xFF000000; ///< others have their number as colour
// Colours for the second canvas, which holds words: 0 is fully transparent, and opaque white
// stands for text without a link. Link numbers are opaque too and count up from 1, so they stay
// clear of both.
static constexpr QRgb NoWords = 0, PlainWords = 0xFFFFFFFF;
static constexpr double MostAway = 0.25; ///< of a page

static QSize placesOn(const QSizeF &page)
{
    constexpr double Most = 1000; // from side to side
    // A cell is at least one point wide, and larger if the page would need over 1000 of them.
    // 14400 by 10800 twips give 720 by 540 cells; 40000 by 20000 give cells of 40 twips, so 1000
    // by 500.
    return (page / qMax(TwipsPerPoint, qMax(page.width(), page.height()) / Most)).toSize().expandedTo({ 1, 1 });
}

PageLinks::PageLinks(const QSizeF &page)
    : m_page(QPointF(), page)
    , m_places(placesOn(page), QImage::Format_RGB32)
{
    m_places.fill(NoLink);
}

double PageLinks::shareOfPage(const QPolygonF &place) const
{
    // Measured by the bounding box, cut to the page, so a slanted shape counts for more than it
    // covers.
    const QSizeF seen = (place.boundingRect() & m_page).size();
    return seen.width() * seen.height() / (m_page.width() * m_page.height());
}

void PageLinks::paint(const QPolygonF &place, QRgb link)
{
    // Each painted place uses up its share of m_left, which keeps the work bounded on crowded
    // pages. It never rises again here, so once it is below zero links() returns nothing.
    m_left -= shareOfPage(place);
    m_left < 0 ? m_links.clear() : paintOn(&m_places, place, link); // nobody knows what lies above
}

void PageLinks::addWords(const QPolygonF &place, QRgb link)
{
    m_left -= shareOfPage(place);
    m_left < 0 ? m_links.clear() : m_words.push_back({ place, link });
}

void PageLinks::paintOn(QImage *image, const QPolygonF &place, QRgb link, bool isBelow) const
{
    QPainter painter(image);
    painter.scale(image->width() / m_page.width(), image->height() / m_page.height());
    // Source replaces colour and alpha, so NoWords can erase; DestinationOver fills only what is
    // still transparent. Antialiasing must stay off, as a blended edge would read as the number of
    // some other link.
    painter.setCompositionMode(isBelow ? QPainter::CompositionMode_DestinationOver : QPainter::CompositionMode_Source);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor::fromRgba(link));
    painter.drawPolygon(place, Qt::WindingFill);
}

/// Who writes their own mail address over another one, such as a template's, wants to get the mail.
static QString asWordsSay(const QString &words, const QString &address)
{
    const LinkWords own = linkWords(words, address);
    const bool isOther = own.kind == LinkWords::OtherAddress && address.startsWith(QLatin1String("mailto:"), Qt::CaseInsensitive);
    return isOther ? QLatin1String("mailto:") + own.said : address;
}

// Records one click target and paints its number. Words come with `words` set and are also kept in
// m_words, so that they can win over an unseen shape later.
void PageLinks::addClick(IKActionSettingsImpl *actions, const QPolygonF &place, ISlideBase *page, const SlideTextActions *words, bool isUnseen)
{
    zbase::tv_stdptr<IKActionSettingImpl> click;
    zbase::tv_stdptr<IKHyperlink> link;
    if (!actions || FAILED(actions->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || !click)
        return;
    click->GetHyperlink(link.put());
    const QString target = link ? toQString(link->GetSubAddress()) : QString(), address = link ? outsideAddress(toQString(link->GetAddress()), target) : QString();
    const QString safe = safeAddress(words ? asWordsSay(words->words, address) : address);
    if (address.isEmpty() != safe.isEmpty() || isDrawnName(address)) // it would run something, or leads nowhere elsewhere
        return;
    // An action without any link still takes the click, so it wipes the links below it. Without an
    // action the shape lets them through.
    if (address.isEmpty() && target.isEmpty())
        return click->GetAction() > NoAction ? paint(place, NoLink) : void();
    m_links.push_back({ place.boundingRect(), safe, target, words ? words->shape : 0 });
    // People lay panes over the countries of a map.
    const bool isCover = isUnseen && shareOfPage(place) > MostAway, isOfGuest = isGuestLink(page->getPresentation(), clickedAddress(actions));
    // Only links with an outside address can count as leading away; jumps within the document are
    // not limited by area.
    m_origins.push_back({ !safe.isEmpty() && (isCover || page->isMasterKind() || isOfGuest), isUnseen, isOfGuest });
    // Taken after the push, so the first link has number 1 and 0 is left for cells without one.
    const QRgb number = NoLink | QRgb(m_links.size());
    paint(place, number);
    if (words)
        addWords(place, number);
}

/// Also those in groups, the lowest first.
template <class Visit> static void visitSeen(drawing::AbstractShape *shape, const Visit &visit)
{
    if (!shape || shape->isHidden())
        return;
    visit(shape);
    for (AbstractModel *child : shape->children())
        visitSeen(dynamic_cast<drawing::AbstractShape *>(child), visit);
}

// Must be called from the lowest page to the topmost, each laid out in `view`, since later paint
// covers earlier paint.
void PageLinks::add(ISlideBase *page, AbstractContext *view)
{
    std::multimap<unsigned, SlideTextActions> words;
    for (const SlideTextActions &own : slideTextActions(page, view))
        words.emplace(own.shape, own);
    Budget budget(MostForms);
    const Budget::Use measured(&budget);
    const auto hide = [this](drawing::AbstractShape *shape) {
        if (m_links.empty() || !hidesWhatLiesBelow(shape))
            return;
        const QPolygonF place = clickedPlace(shape);
        paint(place, NoLink);
        addWords(place, NoWords);
    };
    const auto addShape = [&](drawing::AbstractShape *shape) {
        zbase::tv_stdptr<IKActionSettingsImpl> actions;
        const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
        const QPolygonF place = data && SUCCEEDED(data->getActionSettings(actions.put())) && actions ? clickedPlace(shape) : QPolygonF();
        // Once the budget is used up, links of shapes are skipped, while those of words go on:
        // their rectangles were measured beforehand.
        if (Budget::take(0)) // else this is only its frame
            addClick(actions.get(), place, page, nullptr, showsNothing(shape)); // readers wouldn't know that they click it
    };
    const auto addWords = [&](drawing::AbstractShape *shape) {
        for (auto [own, end] = words.equal_range(shape->id()); own != end; ++own)
            addClick(own->second.actions.get(), own->second.rect, page, &own->second);
        // The whole frame is entered after the linked words, but PlainWords is painted beneath
        // them, so their numbers remain visible.
        if (shape->hasTable() || (shape->textFrame() && shape->textFrame()->hasText()))
            this->addWords(frameOnPage(*shape), PlainWords);
    };
    VynShapeTree *tree = page->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        drawing::AbstractShape *shape = tree->childAt(i);
        if (page->isMasterKind() && shape->isPlaceholder())
            continue;
        visitSeen(shape, hide); // a group's link holds for all that is in it
        visitSeen(shape, addShape);
        // Comes last, so a link on words wins over the link of the shape that holds them. Hiding
        // runs for the entire group first, or an opaque member would wipe out its group's own
        // link.
        visitSeen(shape, addWords);
    }
    m_goesOn = dynamic_cast<INotesPage *>(page);
}

static int areaOf(const QRegion &region)
{
    // The rectangles of a QRegion never overlap, so their areas can be added up.
    return std::accumulate(region.begin(), region.end(), 0, [](int sum, const QRect &part) { return sum + part.width() * part.height(); });
}

/// Few rectangles, of which none is mostly free. What is too fine for that is left out.
static void divide(const QRegion &region, int pieces, std::vector<QRect> *found)
{
    constexpr int Finger = 10;
    const QRect box = region.boundingRect();
    // A box that is at least half full is taken whole. With 300 cells linked in a box of 40 by 20,
    // 600 is less than 800, so it is halved across the longer side. Boxes of up to 10 cells are
    // taken however sparse they are, which keeps thin slanted lines. The pieces halve each time,
    // so 64 allows six cuts and at most 64 rectangles.
    if (2 * areaOf(region) >= box.width() * box.height() || qMax(box.width(), box.height()) <= Finger) {
        if (!box.isEmpty())
            found->push_back(box);
    } else if (pieces > 1) {
        const QRect half(box.topLeft(), box.width() > box.height() ? QSize(box.width() / 2, box.height()) : QSize(box.width(), box.height() / 2));
        divide(region & half, pieces / 2, found);
        divide(region - half, pieces / 2, found);
    }
}

/// Where each of them is in the picture.
static std::vector<QRegion> regionsIn(const QImage &places, size_t links)
{
    std::vector<QVector<QRect>> lines(links);
    for (int y = 0; y < places.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(places.constScanLine(y));
        for (int x = 0, end = 0; x < places.width(); x = end) {
            // Equal neighbours become one run of height 1. Runs arrive from top to bottom and left
            // to right without touching in a row, the order setRects needs.
            end = int(std::find_if(line + x, line + places.width(), [&](QRgb link) { return link != line[x]; }) - line);
            if (line[x] != NoLink)
                lines[(line[x] & ~NoLink) - 1].append({ x, y, end - x, 1 });
        }
    }
    std::vector<QRegion> regions(links);
    for (size_t i = 0; i < links; ++i)
        regions[i].setRects(lines[i].constData(), lines[i].size());
    return regions;
}

std::vector<QRegion> PageLinks::regions() const
{
    // The words matter only below shapes that show nothing, so without such links the second
    // canvas is not needed.
    if (std::none_of(m_origins.begin(), m_origins.end(), [](const Origin &origin) { return origin.isUnseen; }))
        return regionsIn(m_places, m_links.size());
    QImage places = m_places, above(m_places.size(), QImage::Format_ARGB32_Premultiplied);
    above.fill(NoWords);
    for (const Words &words : m_words)
        paintOn(&above, words.place, words.link, words.link == PlainWords);
    std::vector<bool> isTrap(m_links.size());
    for (int y = 0; y < places.height(); ++y) {
        auto *line = reinterpret_cast<QRgb *>(places.scanLine(y));
        const auto *words = reinterpret_cast<const QRgb *>(above.constScanLine(y));
        for (int x = 0; x < places.width(); ++x) {
            const size_t link = line[x] & ~NoLink;
            if (!link || words[x] == NoWords || !m_origins[link - 1].isUnseen)
                continue;
            // An unseen link of a guest that reaches over words in even one cell loses its whole
            // region below. Other unseen links yield just the cells where linked words lie, and
            // keep those over plain text.
            isTrap[link - 1] = isTrap[link - 1] || m_origins[link - 1].isOfGuest;
            line[x] = words[x] == PlainWords ? line[x] : words[x];
        }
    }
    std::vector<QRegion> regions = regionsIn(places, m_links.size());
    for (size_t i = 0; i < regions.size(); ++i)
        regions[i] = isTrap[i] ? QRegion() : regions[i];
    return regions;
}

std::vector<SlideLink> PageLinks::links() const
{
    constexpr int MostPieces = 64;
    if (m_links.empty() || m_left < 0)
        return {};
    std::vector<QRegion> regions = this->regions();
    // Logos and buttons of a design may lead outside, and so may those of copied slides. Over much of a page, they would lead people's own readers away.
    std::multimap<int, size_t> away; // the smallest first
    for (size_t i = 0; i < m_links.size(); ++i) {
        if (m_origins[i].leadsAway)
            away.emplace(areaOf(regions[i]), i);
    }
    // On 720 by 540 cells a quarter is 97200. Areas of 10000, 50000 and 60000 leave 87200, 37200
    // and -22800, so the third is dropped, and so are all after it, since the rest only shrinks.
    int left = int(m_places.width() * m_places.height() * MostAway);
    for (const auto &[area, link] : away) {
        left -= area;
        if (left < 0)
            regions[link] = {};
    }
    const QTransform toPage = QTransform::fromScale(m_page.width() / m_places.width(), m_page.height() / m_places.height());
    std::vector<SlideLink> found;
    std::vector<size_t> order(m_links.size());
    std::iota(order.begin(), order.end(), 0);
    std::stable_partition(order.begin(), order.end(), [this](size_t i) { return m_origins[i].isUnseen; }); // their pieces may reach over words
    for (const size_t i : order) {
        const SlideLink &link = m_links[i];
        std::vector<QRect> pieces;
        // The canvas ends with the page, so a link on notes that run past its bottom is returned
        // whole, with its own rectangle.
        if (m_goesOn && link.rect.bottom() > m_page.bottom())
            found.push_back(link);
        else
            divide(regions[i], MostPieces, &pieces);
        for (const QRect &piece : pieces) {
            found.push_back(link);
            // One cell is added on each side to make up for rounding to cells: columns 5 to 9
            // become 4 to 10, or 80 to 220 twips with cells of 20. Cutting with the link's own
            // rectangle keeps the piece from growing beyond it.
            found.back().rect &= toPage.mapRect(QRectF(piece.adjusted(-1, -1, 1, 1)));
        }
    }
    return found;
}

void markFollowed(ISlideBase *slide, const QString &address, const QString &place)
{
    const auto mark = [&](drawing::AbstractShape *shape, drawing::AbstractTextFrame *, const TxBeanGCPRange &, KVynTextFont *font) {
        const auto link = font->link();
        // Both parts must match exactly, so links to other places under the same address stay
        // unmarked.
        if (!link || toQString(link->GetAddress()) != address || toQString(link->GetSubAddress()) != place)
            return;
        font->markFollowed();
        shape->OnThemeChange();
    };
    VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i)
        visitLinks(tree->childAt(i), mark);
}

// The index of the first slide in a custom show, or -1 if the show is unknown or empty, or its
// slide is gone.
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

// A place reads "id,number,title", such as "256,3,Costs", or has -1 as its number and then a word
// or the name of a custom show. Returns an index from 0, or -1 if it leads nowhere.
int slideOfLink(IPresentation *presentation, int current, const QString &place, const std::function<bool(ISlide *)> &isThere)
{
    const QStringList parts = place.split(QLatin1Char(','));
    if (parts.size() < 3)
        return -1;
    // Slides keep their ids when they move; their numbers may be out of date.
    int count = 0;
    // If no id matches, the loop has run to the end and count is the number of slides, which the
    // steps below rely on.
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
    // Looks for the nearest slide that isThere accepts, beginning beside `from`. With slide 2
    // refused, NEXT from 1 gives 3. If there is none, the current slide stays.
    const auto step = [&](int from, int direction) {
        int index = from + direction;
        while (index >= 0 && index < count && !isThere(presentation->slides()->item(index)))
            index += direction;
        return index >= 0 && index < count ? index : current;
    };
    const QString word = parts[2];
    if (word == QLatin1String("FIRST"))
        return step(-1, 1);
    // Starts one past the end, as FIRST starts at -1, so that the outermost slide is tested too.
    if (word == QLatin1String("LAST"))
        return step(count, -1);
    if (word == QLatin1String("NEXT"))
        return step(current, 1);
    if (word == QLatin1String("PREV"))
        return step(current, -1);
    return firstOfShow(presentation, parts.mid(2).join(QLatin1Char(',')));
}
