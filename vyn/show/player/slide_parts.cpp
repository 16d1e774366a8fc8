/*
 * Takes a slide apart into a stack of pictures, the lowest first, so that a show can move,
 * recolour or replace some of them without painting the slide again. Shapes are first sorted into
 * kinds, one for each picture to be made; then the slide is painted once or more for a kind, with
 * a callback that tells each visual whether it takes part wholly, with its contents or not at all.
 * Texts, charts, films and recoloured shapes are split further. Sorting must be finished before
 * painting begins, since kinds refer to each other by index and that index is their height in the
 * stack.
 */
#include "vyn/show/player/slide_parts.h"

#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill_painter.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/picture_colors.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/base/strings.h"
#include "core/layer/paint_turn.h"
#include "core/layer/visual.h"
#include "core/paint/painter_ext.h"
#include "core/paint/variant_image.h"
#include "core/text/field.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"
#include "vyn/automation/shapes/media/cloud_media.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/animation/effect_types.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/textview/text_frame_visual.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/images/slide_links.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/visuals/shape_visual.h"

#include <QHash>
#include <QPainterPath>
#include <QSet>

#include <algorithm>
#include <limits>

using drawing::AbstractShape;
using drawing::AbstractTextFrame;

// Compared with the sum that mayHavePicture() estimates. At four bytes a pixel it comes to about 2
// GB.
double mostPixelsOfParts = 500e6;

/// The shape's own text or those in the cells of its table, but none of shapes inside it.
template <class Visit> static void visitTexts(const AbstractModel *model, Visit &&visit)
{
    for (AbstractModel *child : model->children()) {
        if (dynamic_cast<AbstractShape *>(child))
            continue;
        if (auto *frame = dynamic_cast<AbstractTextFrame *>(child))
            visit(frame);
        visitTexts(child, visit);
    }
}

// Gives the finest time among all date fields of the text. It uses std::max, so the values of
// TimeTold must rise from Nothing over Minutes to Seconds.
static TimeTold timeToldIn(const AbstractTextFrame *frame)
{
    AbstractTextStream *text = frame->textstream();
    TimeTold told = TimeTold::Nothing;
    for (int i = 0, count = text ? text->GetPlaceholderCount() : 0; i < count; ++i) {
        int position = 0;
        zbase::tv_stdptr<KPlaceholderFilter> field;
        const auto *date = SUCCEEDED(text->GetPlaceholder(i, position, field.put())) ? dynamic_cast<const KRtfDateTimeFilter *>(field.get()) : nullptr;
        if (!date)
            continue;
        zbase::tv_bstr own;
        const QString pattern = SUCCEEDED(date->GetDateTimeCustomText(own.put())) ? own.toQString() : _TxGetDateTimeFormat(0, date->formatIndex());
        // A pattern with an s, such as "hh:mm:ss", counts as Seconds. Any other date field counts
        // as Minutes, even one that shows the day alone.
        told = std::max(told, pattern.contains(QLatin1Char('s'), Qt::CaseInsensitive) ? TimeTold::Seconds : TimeTold::Minutes);
    }
    return told;
}

namespace {

/// Takes a slide apart: finds out what of it goes into which picture, and paints them.
class SlideTaker {
public:
    // Objects, places, only and frames are kept as references. The functions at the end of this
    // file pass temporaries for some of them, which works because they call take() within the same
    // expression.
    SlideTaker(ISlideBase *slide, const QSize &pixels, double ratio, const std::vector<AnimatedObject> &objects,
        std::vector<QRectF> &places, const std::vector<bool> &only, const PictureFrames &frames)
        : m_slide(slide)
        , m_pixels(pixels)
        , m_ratio(ratio)
        , m_page(getSlideSizeF(slide->getPresentation()))
        , m_objects(objects)
        , m_places(places)
        , m_only(only)
        , m_frames(frames)
    {
    }

    // Serves for one call: the parts are moved out at the end, and the kinds are not cleared.
    std::vector<SlidePart> take(SlideImgGenerator *generator)
    {
        m_places.assign(m_objects.size(), QRectF(0, 0, 1, 1));
        // Kind 0 is the ground. Other methods test for this index: it is painted opaque, covers
        // the whole slide and takes what belongs to nobody else.
        m_kinds.push_back({});
        findTrees();
        // Begins with the page furthest above, since its shapes lie beneath those of the slide and
        // kinds are made from the lowest to the highest.
        for (auto tree = m_trees.rbegin(); tree != m_trees.rend(); ++tree) {
            for (int i = 0; *tree && i < (*tree)->childCount(); ++i)
                assign((*tree)->childAt(i));
        }
        generator->withVisual(m_slide, { QPointF(), m_page }, [this](AbstractVisual *visual) { paintAll(visual); });
        return std::move(m_parts);
    }

private:
    /// What one picture is of.
    struct Kind {
        // An index into the animated objects; -1 for what stays, and for a text whose pieces find
        // their objects when it is cut.
        int object = -1;
        AbstractShape *textOf = nullptr; ///< paragraphs of that shape
        SlidePart::Layer layer = SlidePart::Whole;
        int lineOf = -1; ///< the kind whose lines these are
        int chartOf = -1; ///< the kind whose chart this is a part of
        int missingIn = -1; ///< the kind whose missing fills or lines these are
        AbstractShape *medium = nullptr; ///< the only one in it
        std::vector<AbstractShape *> movingPictures {};
        QSet<const AbstractModel *> above {}; ///< groups and shapes in which its parts lie
    };

    static bool changes(const AbstractShape *shape) { return !drawing::movingPicture(shape).isNull() || timeToldBy(shape) == TimeTold::Seconds; }
    /// Something in them plays by itself.
    static bool hasMedia(const std::vector<AbstractModel *> &shapes)
    {
        return std::any_of(shapes.begin(), shapes.end(), [](const AbstractModel *model) {
            const auto *shape = dynamic_cast<const AbstractShape *>(model);
            return shape && (shape->media() || changes(shape) || hasMedia(shape->children()));
        });
    }
    // Asks about the inside of a shape and not about the shape itself. A film that stands alone
    // therefore gives false, and assign() can give it a picture of its own instead of looking for
    // members.
    static bool hasFilm(const AbstractShape *group)
    {
        return std::any_of(group->children().begin(), group->children().end(), [](const AbstractModel *model) {
            const auto *shape = dynamic_cast<const AbstractShape *>(model);
            return shape && ((shape->media() && shape->media()->mediaKind() == MediaVideo) || hasFilm(shape));
        });
    }
    // A shape comes before those inside it, and isWanted() goes by the first one found.
    static void findMovingPictures(AbstractShape *shape, std::vector<AbstractShape *> *found)
    {
        if (changes(shape))
            found->push_back(shape);
        for (AbstractModel *child : shape->children()) {
            if (auto *inner = dynamic_cast<AbstractShape *>(child))
                findMovingPictures(inner, found);
        }
    }

    /// Masters and layouts lie in the lowest picture, unless something moves on them.
    void findTrees()
    {
        // The number of pages above the slide that must be taken apart too, so that the index of a
        // tree equals AnimatedObject::pagesAbove. If something moves on the master, two above, the
        // trees of slide, layout and master are all collected; if nothing does, the slide's own is
        // the single one.
        int highest = 0;
        for (const AnimatedObject &object : m_objects)
            highest = qMax(highest, object.pagesAbove);
        int above = 0;
        for (ISlideBase *page = m_slide; page; page = page->displayMasterShapes() ? page->getFollowedSlide() : nullptr, ++above) {
            if (hasMedia(page->getShapeTree()->children()))
                highest = qMax(highest, above);
        }
        for (ISlideBase *page = m_slide; page && int(m_trees.size()) <= highest; page = page->getFollowedSlide())
            m_trees.push_back(page->getShapeTree());
        for (const VynShapeTree *tree : m_trees)
            m_models += tree ? countOf(tree) : 0;
    }
    bool isOf(const AnimatedObject &object, const AbstractShape *shape) const
    {
        // An id alone isn't enough, as a slide and its master may use the same one. The shape must
        // also hang in the tree of the page that the object names.
        if (object.shape != shape->id())
            return false;
        const AbstractModel *model = shape;
        while (model && model != m_trees[size_t(object.pagesAbove)])
            model = model->getParent();
        return model;
    }

    template <class Is> int findObject(const AbstractShape *shape, Is &&is) const
    {
        // Objects with a whole are letters or words of another object; takePieces() reaches them
        // through that one. Of several that fit, the first is taken.
        const auto found = std::find_if(m_objects.begin(), m_objects.end(),
            [&](const AnimatedObject &object) { return isOf(object, shape) && object.whole < 0 && is(object); });
        return found == m_objects.end() ? -1 : int(found - m_objects.begin());
    }
    int wholeObject(const AbstractShape *shape) const
    {
        return findObject(shape, [](const AnimatedObject &object) { return object.isWhole(); });
    }
    /// What moves all but the text that moves by itself.
    int bodyObject(const AbstractShape *shape) const
    {
        const int background = findObject(shape, [](const AnimatedObject &object) { return object.isBackground; });
        return background >= 0 ? background : wholeObject(shape);
    }
    bool hasParagraphs(const AbstractShape *shape) const
    {
        return std::any_of(m_objects.begin(), m_objects.end(),
            [this, shape](const AnimatedObject &object) { return isOf(object, shape) && !object.isWhole(); });
    }
    bool isTextTakenApart(const AbstractShape *shape) const
    {
        // A shape that moves as a whole also needs its text apart when its letters or words move
        // by themselves.
        const int whole = wholeObject(shape);
        return hasParagraphs(shape) || (whole >= 0 && m_objects[size_t(whole)].pieces);
    }
    /// Asked of each group within another one.
    bool moves(const AbstractShape *shape)
    {
        // assign() asks for a group and later for its members. Without this memory, deeply nested
        // groups would be walked through again for each level above them.
        if (const auto known = m_movers.constFind(shape); known != m_movers.constEnd())
            return *known;
        const auto &members = shape->children();
        const bool isMoving = bodyObject(shape) >= 0 || hasParagraphs(shape) || std::any_of(members.begin(), members.end(), [this](const AbstractModel *member) {
            const auto *inner = dynamic_cast<const AbstractShape *>(member);
            return inner && moves(inner);
        });
        return m_movers[shape] = isMoving;
    }

    static size_t countOf(const AbstractModel *parent)
    {
        size_t count = parent->children().size();
        for (const AbstractModel *child : parent->children())
            count += countOf(child);
        return count;
    }
    /// Each picture takes memory, and painting it walks through the whole slide. What comes after too many of them stays in its place.
    bool mayHavePicture(const AbstractShape *shape)
    {
        constexpr double LargestInPages = 8;
        constexpr size_t MostVisits = 3000000;
        const QSizeF size = pageRectOf(shape).size() * TwipsPerPoint;
        const double page = double(m_pixels.width()) * m_pixels.height();
        // Estimates by area: on a page of 1920 by 1080 pixels, a shape half as wide and half as
        // high adds 518400. One shape counts for no more than eight pages, or MostPartPixels if
        // that is more. The sum never shrinks, so once it is over the limit all later shapes are
        // refused as well.
        m_moving += qMin(qMax(LargestInPages * page, MostPartPixels), page * size.width() * size.height() / m_page.width() / m_page.height());
        // The product stands for the visits to visuals while painting, as each kind may walk
        // through all models. With 1000 models this allows up to 2999 kinds.
        return m_moving < mostPixelsOfParts && m_kinds.size() * m_models < MostVisits;
    }

    // Whatever lies in the model goes with it, unless it is put into another kind itself. The
    // ancestors are noted because shareOf() must let the painting pass through them to get here.
    void put(const AbstractModel *model, size_t kind)
    {
        m_kindOf.insert(model, kind);
        for (const AbstractModel *above = model->getParent(); above; above = above->getParent())
            m_kinds[kind].above.insert(above);
        // The slide paints what lies on its master.
        for (const AbstractModel *above = m_trees.front(); m_trees.size() > 1 && above; above = above->getParent())
            m_kinds[kind].above.insert(above);
    }
    /// Also those of all shapes in a group or diagram. Shadows that the body gives them stay with it.
    void putTexts(const AbstractShape *shape, size_t kind, size_t body)
    {
        if (shape->textFrame()) {
            put(shape->textFrame(), kind);
            // The body's picture may still enter the frame, but doesn't paint it in full, because
            // the frame now belongs to the other kind.
            m_kinds[body].above.insert(shape->textFrame());
        }
        for (const AbstractModel *child : shape->children()) {
            if (const auto *inner = dynamic_cast<const AbstractShape *>(child))
                putTexts(inner, kind, body);
        }
    }
    /// The last picture, if it is of things that stay, else a new one on top of it.
    size_t stillKind()
    {
        // Keeps the stacking order: with A staying, B moving, and C and D staying, A goes into
        // kind 0, B into kind 1, and C and D share kind 2 above it.
        const Kind &last = m_kinds.back();
        if (last.object >= 0 || last.textOf || last.medium || !last.movingPictures.empty())
            m_kinds.push_back({});
        return m_kinds.size() - 1;
    }

    void assignMembers(const AbstractShape *group)
    {
        for (AbstractModel *child : group->children()) {
            if (auto *inner = dynamic_cast<AbstractShape *>(child))
                assign(inner);
        }
    }
    void assign(AbstractShape *shape)
    {
        AbstractShape *const medium = shape->media() ? shape : nullptr;
        std::vector<AbstractShape *> movingPictures;
        findMovingPictures(shape, &movingPictures);
        // The estimate is asked last, so that shapes that don't move add nothing to the sum here.
        // A shape that moves but is refused is treated like one that stays.
        const bool isMoving = moves(shape) && mayHavePicture(shape);
        // A kind has room for one medium, so a group that stays is taken apart when there is a
        // film inside. Otherwise the film would be frozen in the picture of the group.
        if (!isMoving && hasFilm(shape))
            return assignMembers(shape);
        if (!isMoving) {
            const bool isAlone = (medium || !movingPictures.empty()) && mayHavePicture(shape);
            if (isAlone) {
                m_kinds.push_back({});
                m_kinds.back().medium = medium;
                m_kinds.back().movingPictures = movingPictures;
            }
            put(shape, isAlone ? m_kinds.size() - 1 : stillKind());
            return;
        }
        const int object = bodyObject(shape), whole = wholeObject(shape);
        const QRectF points = pageRectOf(shape);
        // Either may be -1. Both get the rectangle of the shape, since body and whole may be
        // animated separately.
        for (const int placed : { object, whole }) {
            if (placed >= 0)
                m_places[size_t(placed)] = onSlide({ points.topLeft() * TwipsPerPoint, points.size() * TwipsPerPoint });
        }
        // They paint their lines together with what lies within.
        const bool isFrame = shape->hasTable() || shape->hasChart();
        // Effects that change colours need body, lines and words in pictures of their own, to tint
        // them one by one. Tables and charts are left out of this.
        const bool isRecolored = object >= 0 && !isFrame && (m_objects[size_t(object)].isRecolored || (whole >= 0 && m_objects[size_t(whole)].isRecolored));
        const bool isGroup = std::any_of(shape->children().begin(), shape->children().end(),
            [](const AbstractModel *child) { return dynamic_cast<const AbstractShape *>(child); });
        // Just some members move: the group has no picture of its own, and its members are sorted
        // one by one.
        if (isGroup && object < 0) {
            if (shape->hasSmartArt()) // what lies behind its shapes
                put(shape, stillKind());
            return assignMembers(shape);
        }
        const auto movesChart = [&](const AnimatedObject &one) { return isOf(one, shape) && one.chart.isAny(); };
        const bool isChart = std::any_of(m_objects.begin(), m_objects.end(), movesChart);
        if (object >= 0 || isChart) {
            const int base = int(m_kinds.size());
            // Here object may be -1, when parts of a chart move but the chart itself stays. Its
            // remainder still gets a kind, because the parts refer to it as their base.
            m_kinds.push_back({ object, nullptr, isFrame || shape->isPicture() ? SlidePart::Unfillable : SlidePart::Whole });
            m_kinds.back().medium = medium;
            m_kinds.back().movingPictures = movingPictures;
            put(shape, m_kinds.size() - 1);
            // Makes a kind for a fill or line that an effect gives to the shape. Whether the shape
            // really lacks it is asked later, in paintMissing().
            const auto addMissing = [&](bool AnimatedObject::*isGiven, SlidePart::Layer layer) {
                if (!isRecolored || shape->isPicture() || !(m_objects[size_t(object)].*isGiven || (whole >= 0 && m_objects[size_t(whole)].*isGiven)))
                    return;
                m_kinds.push_back({ object, nullptr, layer });
                m_kinds.back().missingIn = base;
            };
            // The order of these kinds is the order of painting: the body, a fill it lacks, its
            // lines, lines it lacks, and its words on top.
            addMissing(&AnimatedObject::isFilled, SlidePart::MissingFill);
            if (isRecolored)
                m_kinds.push_back({ object, nullptr, SlidePart::Line, base });
            addMissing(&AnimatedObject::isOutlined, SlidePart::MissingLine);
            if (isRecolored && !isTextTakenApart(shape)) {
                m_kinds.push_back({ object, nullptr, SlidePart::Text });
                putTexts(shape, m_kinds.size() - 1, size_t(base));
                // put() notes at least one ancestor for each text frame. If none is noted, there
                // was no text, and the empty kind is dropped again.
                if (m_kinds.back().above.isEmpty())
                    m_kinds.pop_back();
            }
            constexpr size_t MostOfChart = 500; // each is painted for itself
            // The count includes the base and what was made after it. Parts of the chart beyond
            // the limit get no kind, and ownerOf() leaves them to the base.
            for (size_t i = 0; i < m_objects.size() && m_kinds.size() - size_t(base) < MostOfChart; ++i) {
                if (!movesChart(m_objects[i]))
                    continue;
                m_places[i] = onSlide({ points.topLeft() * TwipsPerPoint, points.size() * TwipsPerPoint });
                m_kinds.push_back({ int(i) });
                m_kinds.back().chartOf = base;
            }
        } else {
            // Nothing but the text moves, so the body goes with the things that stay.
            put(shape, stillKind());
        }
        if (isTextTakenApart(shape) && shape->textFrame()) {
            // Lies above the body and has no object: takeParagraphs() finds out for each piece
            // which one moves it. As the frame is put after its shape, its own entry wins for all
            // that lies in it.
            m_kinds.push_back({ -1, shape, SlidePart::Text });
            put(shape->textFrame(), m_kinds.size() - 1);
        }
    }

    /// The one that knows what is in it.
    size_t baseOf(size_t kind) const
    {
        // No kind has more than one of these three set and the others are -1, so the largest is
        // the one that counts.
        const int base = std::max({ m_kinds[kind].lineOf, m_kinds[kind].chartOf, m_kinds[kind].missingIn });
        return base >= 0 ? size_t(base) : kind;
    }

    /// Shadows, mirrors and turns of its text are then the shape's own look.
    static bool isOnlyText(const drawing::ShapeVisual *shape)
    {
        return shape && !shape->fill().isVisible() && !shape->blipFill().isVisible() && !shape->outline().isVisible();
    }

    // Answers for one visual while one kind is being painted. Kinds for lines, missing fills and
    // chart parts have no models of their own and use those of their base.
    PaintShare shareOf(const AbstractVisual *visual, size_t kind) const
    {
        kind = baseOf(kind);
        // The text frame is what belongs to the kind, but the painting has to come through its
        // shape. If the shape is nothing but text it takes part wholly, so that its own effects
        // reach the words; otherwise its fill and lines are left out here.
        if (m_kinds[kind].textOf && m_kinds[kind].textOf == visual->getModel())
            return isOnlyText(dynamic_cast<const drawing::ShapeVisual *>(visual)) ? PaintShare::Whole : PaintShare::OnlyWithin;
        // The nearest ancestor with a kind decides. If it has another kind, the search ends there,
        // although one further up might belong to this one: the text of a shape isn't part of its
        // body when it was put elsewhere.
        for (const AbstractModel *model = visual->getModel(); model; model = model->getParent()) {
            const auto found = m_kindOf.constFind(model);
            if (found == m_kindOf.constEnd())
                continue;
            if (*found == kind)
                return PaintShare::Whole;
            break;
        }
        if (m_kinds[kind].above.contains(visual->getModel()))
            return PaintShare::OnlyWithin;
        // Background and masters lie below everything; groups that were taken apart paint nothing themselves.
        for (const AbstractModel *model = visual->getModel(); model; model = model->getParent()) {
            if (std::find(m_trees.begin(), m_trees.end(), model) != m_trees.end())
                return PaintShare::Nothing;
        }
        return kind == 0 ? PaintShare::Whole : PaintShare::Nothing;
    }

    /// The kind that shows that of a chart.
    int ownerOf(int base, int series, int point) const
    {
        for (size_t i = 0; i < m_kinds.size(); ++i) {
            if (m_kinds[i].chartOf == base && m_objects[size_t(m_kinds[i].object)].chart.has(series, point))
                return int(i);
        }
        return base;
    }

    /// What a visual and all that lies in it paint, in twips of the slide.
    static void addBounds(AbstractVisual *visual, const AbstractVisual *slide, QRectF &bounds)
    {
        QRectF own = visual->boundingRectSelf(1);
        // Long labels reach out of their chart.
        const auto *shape = dynamic_cast<const AbstractShape *>(visual->getModel());
        // A quarter of the chart's size on each side: one of 4000 by 2000 twips grows by 1000 to
        // the left and right and by 500 above and below.
        if (const QSizeF beside = shape && shape->hasChart() ? own.size() / 4 : QSizeF(0, 0); !beside.isEmpty())
            own.adjust(-beside.width(), -beside.height(), beside.width(), beside.height());
        // So do accents and vowel signs of the first line of a text.
        if (auto *text = dynamic_cast<drawing::AbstractTextframeVisual *>(visual); text && text->hasText()) {
            const TxBeanGCPRange letter { 0, 1 };
            const QSizeF line = text->calcTextRegion(&letter, true, 0).size();
            // The region of the first letter stands for the height of a line. The longer side is
            // taken, as lines of vertical text lie on their side.
            const double beyond = qMax(line.width(), line.height()) / 2;
            own.adjust(-beyond, -beyond, beyond, beyond);
        }
        bounds |= visual->calcTransFromCurrent2AncestorVisual(slide).mapRect(own);
        for (AbstractVisual *child : visual->getSubVisuals())
            addBounds(child, slide, bounds);
    }

    /// Pixels. What reaches beyond the slide may move onto it.
    QRect areaOf(size_t kind, AbstractVisual *slide) const
    {
        if (kind == 0)
            return { QPoint(), m_pixels };
        kind = baseOf(kind);
        QRectF twips;
        bool isSeenElsewhere = false;
        for (auto member = m_kindOf.begin(); member != m_kindOf.end(); ++member) {
            AbstractVisual *visual = *member == kind ? const_cast<AbstractModel *>(member.key())->getVisual(slide->getContext()) : nullptr;
            if (visual)
                addBounds(visual, slide, twips);
            // The camera of a group puts its members elsewhere than their plain transforms say.
            // The bounds are of no use then, and the whole slide is taken.
            for (; visual && !isSeenElsewhere; visual = visual->getSupVisual()) {
                const auto *group = dynamic_cast<const drawing::GroupShapeVisual *>(visual->getSupVisual());
                isSeenElsewhere = group && !group->cameraOfMembers().isIdentity();
            }
        }
        // The frame of the text may be smaller than what its shape does to it, so the shape's
        // bounds are added.
        if (AbstractVisual *shape = m_kinds[kind].textOf ? m_kinds[kind].textOf->getVisual(slide->getContext()) : nullptr)
            addBounds(shape, slide, twips);
        if (isSeenElsewhere)
            return { QPoint(), m_pixels };
        const QTransform toPixels
            = QTransform::fromScale(m_pixels.width() / m_page.width(), m_pixels.height() / m_page.height());
        // Some pixels more on each side, so that smoothed edges aren't cut.
        constexpr int Edge = 3;
        const QRect all = toPixels.mapRect(twips).toAlignedRect().adjusted(-Edge, -Edge, Edge, Edge);
        // As far as memory allows: credits are longer than some slides.
        constexpr int MostPages = 8;
        // Keeps what lies up to that many pages beyond each side of the slide: with 1, a field of
        // three by three pages.
        const auto within = [&](double pages) {
            const QSize around = m_pixels * pages;
            return all & QRect(QPoint(-around.width(), -around.height()), m_pixels + 2 * around);
        };
        const auto pixels = [](const QSize &size) { return double(size.width()) * size.height(); };
        // Takes the widest of these fields whose content is small enough. Credits one page wide
        // and ten high that begin at the top of the slide are cut to seven pages with the first,
        // which is within the limit of eight. The 0.5 below gives at most two by two pages, so it
        // needs no test.
        for (const int pages : { 6, 3, 1 }) {
            if (const QRect area = within(pages); pixels(area.size()) <= qMax(MostPartPixels, MostPages * pixels(m_pixels)))
                return area;
        }
        return within(0.5);
    }

    /// use: gets each shape with its way to the slide, the lowest first.
    template <class Use> static void forShapesIn(AbstractVisual *visual, const AbstractVisual *slide, const Use &use)
    {
        // Groups are passed over because their members follow by themselves.
        if (const auto *shape = dynamic_cast<const drawing::ShapeVisual *>(visual); shape && !shape->isGroupVisual())
            use(*shape, visual->calcTransFromCurrent2AncestorVisual(slide));
        for (AbstractVisual *child : visual->getSubVisuals())
            forShapesIn(child, slide, use);
    }
    template <class Use> void forShapesOf(size_t kind, const AbstractVisual *slide, const Use &use) const
    {
        for (auto member = m_kindOf.begin(); member != m_kindOf.end(); ++member) {
            // Kinds for missing fills and lines have no models of their own, so those of their
            // base are used.
            if (*member != baseOf(kind))
                continue;
            if (AbstractVisual *visual = const_cast<AbstractModel *>(member.key())->getVisual(slide->getContext()))
                forShapesIn(visual, slide, use);
        }
    }
    static bool isFilled(const drawing::ShapeVisual &shape) { return shape.fill().isVisible() || shape.blipFill().isVisible(); }

    /// paint: in twips of the slide.
    template <class Paint> QImage paintedArea(const QRect &area, const Paint &paint) const
    {
        QImage image(area.size(), QImage::Format_ARGB32_Premultiplied);
        image.fill(0);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        // The corner is in pixels, so it comes before the scale; after both, paint can work in
        // twips.
        painter.translate(-area.topLeft());
        painter.scale(m_pixels.width() / m_page.width(), m_pixels.height() / m_page.height());
        paint(painter);
        return image;
    }

    /// The outlines of shapes without a fill or line. Painted without a colour: it gets that of the moment.
    QImage paintMissing(size_t kind, const QRect &area, const AbstractVisual *slide) const
    {
        QPainterPath path;
        // Outlines may overlap. Odd-even filling would leave holes where they do.
        path.setFillRule(Qt::WindingFill);
        const bool isFill = m_kinds[kind].layer == SlidePart::MissingFill;
        forShapesOf(kind, slide, [&](const drawing::ShapeVisual &shape, const QTransform &toSlide) {
            const drawing::OutlineFetcher line = shape.outline();
            constexpr double UsualWidth = 15;
            // A shape that already has what is asked for adds nothing, so a group with filled and
            // unfilled members gets the outlines of the unfilled ones. The usual width of 15 twips
            // is 0.75 point.
            for (const drawing::PainterPathItem &item : (isFill ? isFilled(shape) : line.isVisible()) ? drawing::PathItemList() : shape.getPaths()) {
                if (isFill ? item.fill : item.stroke)
                    path.addPath(toSlide.map(isFill ? item.path : drawing::outlineArea(item.path, line, UsualWidth)));
            }
        });
        return paintedArea(area, [&path](QPainter &painter) { painter.fillPath(path, Qt::black); });
    }

    // The lighter and darker faces of forms such as cubes, as a layer to be laid over a changing
    // colour. The result is null when no face has a shade, which saves the memory of a picture.
    QImage paintShades(size_t kind, const QRect &area, const AbstractVisual *slide) const
    {
        std::vector<std::pair<QPainterPath, QColor>> faces;
        bool hasShades = false;
        forShapesOf(kind, slide, [&](const drawing::ShapeVisual &shape, const QTransform &toSlide) {
            // The picture of a missing fill gets the shades of unfilled shapes, that of a body
            // those of filled ones.
            if (isFilled(shape) == (m_kinds[kind].layer == SlidePart::MissingFill))
                return;
            for (const drawing::PainterPathItem &item : shape.getPaths()) {
                // Faces without a shade are kept as well: painted later, they wipe out shades of
                // faces behind them.
                if (item.fill)
                    faces.emplace_back(toSlide.map(item.path), drawing::shadeOver(item.fillMode));
                hasShades |= item.fill && faces.back().second.alpha();
            }
        });
        return !hasShades ? QImage() : paintedArea(area, [&faces](QPainter &painter) {
            painter.setCompositionMode(QPainter::CompositionMode_Source); // they hide those behind them
            for (const auto &[path, shade] : faces) {
                if (!zpt::EdgesInTime(&painter, path).isTooMuch())
                    painter.fillPath(path, shade);
            }
        });
    }

    unsigned numberOf(const AbstractShape *shape) const
    {
        const auto tree = std::find(m_trees.begin(), m_trees.end(), shape->shapeTree());
        // The index of the tree is the count of pages above the slide, so equal ids on slide and
        // master get different numbers.
        return mediumNumber(shape->id(), int(tree - m_trees.begin()));
    }

    bool isWanted(const Kind &kind) const
    {
        // When frames are given, nothing but pictures with a frame of their own is wanted, and the
        // list of objects isn't asked.
        if (!m_frames.empty())
            return !kind.movingPictures.empty() && m_frames.count(numberOf(kind.movingPictures.front()));
        for (size_t i = 0; i < m_only.size(); ++i) {
            // A text kind has no object itself. It is wanted as soon as one wanted object belongs
            // to its shape; its other pieces are then made along with it.
            if (m_only[i] && (int(i) == kind.object || (kind.textOf && isOf(m_objects[i], kind.textOf))))
                return true;
        }
        // An empty list wants everything. With a list that isn't empty, the ground and other
        // things that stay are left out.
        return m_only.empty();
    }

    QImage painted(AbstractVisual *slide, const QRect &area, const KDrawingEnvParam &environment, bool isGround) const
    {
        constexpr double TwipsOfPixel = 15;
        const QSizeF twipsOfPixel(m_page.width() / m_pixels.width(), m_page.height() / m_pixels.height());
        zpt::ImagePainter painter(area.width(), area.height(), 1,
            isGround ? QImage::Format_RGB32 : QImage::Format_ARGB32_Premultiplied, isGround ? 0xFFFFFFFF : 0);
        painter.setupPageCoordinate();
        // The painter's page coordinates count 15 twips to a pixel. A slide 19200 twips wide on
        // 1920 pixels has 10, and is therefore scaled by 1.5.
        painter.scale(TwipsOfPixel / twipsOfPixel.width(), TwipsOfPixel / twipsOfPixel.height());
        // The scale is already in force, so the corner of the area is given in twips.
        painter.translate(-area.x() * twipsOfPixel.width(), -area.y() * twipsOfPixel.height());
        slide->paint(&painter, environment);
        painter.end();
        return painter.image();
    }

    /// What there was no time for stays in its place.
    void addFrames(AbstractVisual *slide, const std::vector<size_t> &kinds)
    {
        KDrawingEnvParam environment;
        environment.share = [&](const AbstractVisual *visual) {
            PaintShare share = PaintShare::Nothing;
            // Takes the largest share that one of the kinds asks for. Whole ends the search;
            // OnlyWithin goes on, since a later kind may still want all of the visual.
            for (size_t i = 0; i < kinds.size() && share != PaintShare::Whole; ++i) {
                const PaintShare own = shareOf(visual, kinds[i]);
                share = own == PaintShare::Nothing ? share : own;
            }
            return share;
        };
        addPart(painted(slide, { QPoint(), m_pixels }, environment, false), {}, -1, SlidePart::Whole);
    }

    void paintAll(AbstractVisual *slide)
    {
        // The steps around the loop belong together: clocks are laid out anew and frames put in
        // before anything is painted, and the frames are taken out at the end, because the visuals
        // may outlive this call.
        renewClocks(slide);
        showFrames(slide, true);
        // Pictures of their own for what shows as frames take longer to fill than all else, and sharper ones are of no use.
        const PaintTurn *turn = m_frames.empty() ? PaintTurn::running() : nullptr;
        // Applies when a choice of objects is painted anew and the time is up: the loop then ends
        // instead of collecting the rest in one picture.
        const auto isTooSharp = [&] { return turn && !m_only.empty() && turn->isLate(); };
        std::vector<size_t> late;
        size_t inTime = 0; // the parts before the last kind
        for (size_t kind = 0; kind < m_kinds.size() && !isTooSharp(); ++kind) {
            // The list is sorted because kinds are visited in rising order. Lines, missing parts
            // and chart parts of a late kind are left out with it, or they would be there twice.
            if (std::binary_search(late.begin(), late.end(), baseOf(kind)))
                continue; // its frame is there
            // The ground can't be put off, and neither can media and moving pictures, which need a
            // picture of their own to play in.
            if (kind > 0 && turn && turn->isLate() && m_kinds[kind].missingIn < 0 && !m_kinds[kind].medium && m_kinds[kind].movingPictures.empty()) {
                late.push_back(kind);
                continue;
            }
            inTime = m_parts.size();
            const QRect area = isWanted(m_kinds[kind]) ? areaOf(kind, slide) : QRect();
            if (area.isEmpty())
                continue;
            if (m_kinds[kind].missingIn >= 0) {
                addPart(paintMissing(kind, area, slide), area.topLeft(), m_kinds[kind].object, m_kinds[kind].layer);
                if (m_kinds[kind].layer == SlidePart::MissingFill)
                    m_parts.back().shades = paintShades(kind, area, slide);
                continue;
            }
            KDrawingEnvParam environment;
            // A single kind is the whole slide, which can be painted without asking each visual.
            if (m_kinds.size() > 1)
                environment.share = [this, kind](const AbstractVisual *visual) { return shareOf(visual, kind); };
            // The lines are painted alone here; the branch after it leaves them out of the body
            // they were taken from, so that no line is painted twice.
            if (m_kinds[kind].lineOf >= 0)
                environment.lines = PaintLines::Only;
            else if (std::any_of(m_kinds.begin(), m_kinds.end(), [kind](const Kind &other) { return other.lineOf == int(kind); }))
                environment.lines = PaintLines::Not;
            const int base = int(baseOf(kind));
            const bool isTakenApart = std::any_of(m_kinds.begin(), m_kinds.end(), [base](const Kind &other) { return other.chartOf == base; });
            // Asked for the base as well as for its parts: each paints the series and points that
            // ownerOf() gives to it.
            if (isTakenApart)
                environment.chartShare = [this, kind, base](int series, int point) { return ownerOf(base, series, point) == int(kind); };
            // Kept as a function because texts and films paint the same area again after changing
            // something in their visual.
            const auto paint = [&] { return painted(slide, area, environment, kind == 0); };
            QImage image = paint();
            if (m_kinds[kind].textOf)
                takeParagraphs(slide, m_kinds[kind].textOf, image, area.topLeft(), paint);
            else
                addPart(std::move(image), area.topLeft(), m_kinds[kind].object, m_kinds[kind].layer);
            if (environment.lines == PaintLines::Not && m_kinds[kind].layer == SlidePart::Whole)
                m_parts.back().shades = paintShades(kind, area, slide);
            // Kinds that are cut into paragraphs have neither moving pictures nor a medium, so the
            // last part is the one just added.
            for (const AbstractShape *picture : m_kinds[kind].movingPictures)
                m_parts.back().movingPictures.push_back(numberOf(picture));
            if (m_kinds[kind].medium)
                placeMedium(slide, m_kinds[kind].medium, area.topLeft(), paint, &m_parts.back());
            if (m_kinds[kind].layer == SlidePart::Text && !m_kinds[kind].textOf)
                placeText(slide, m_objects[size_t(m_kinds[kind].object)], &m_parts.back());
        }
        // Comes after the loop, so this joint picture lies on top of all others.
        if (!late.empty())
            addFrames(slide, late);
        // The time may have run out during the last kind, so its parts are dropped, together with
        // the joint picture, which lies after them. What was finished before stays.
        if (isTooSharp())
            m_parts.erase(m_parts.begin() + std::ptrdiff_t(inTime), m_parts.end());
        showFrames(slide, false);
    }

    /// Those that masters lend stay laid out when the slide has been painted.
    void renewClocks(const AbstractVisual *slide) const
    {
        for (ISlideBase *page = m_slide; page; page = page->displayMasterShapes() ? page->getFollowedSlide() : nullptr) {
            visitShapes(page->getShapeTree(), [slide](AbstractShape *shape) {
                visitTexts(shape, [slide](AbstractTextFrame *frame) {
                    // Frames without a date are left alone. The others are handed the geometry
                    // they already have, for the sake of the new layout alone.
                    auto *text = timeToldIn(frame) == TimeTold::Nothing ? nullptr : dynamic_cast<drawing::AbstractTextframeVisual *>(frame->getVisual(slide->getContext()));
                    if (text)
                        text->updateGeometry(text->geometry());
                });
            });
        }
    }

    /// What masters lend stays when the slide has been painted.
    void showFrames(const AbstractVisual *slide, bool areShown) const
    {
        // Without frames there is nothing to put in or take out, and the loop has no turns.
        for (const Kind &kind : m_frames.empty() ? std::vector<Kind>() : m_kinds) {
            for (AbstractShape *picture : kind.movingPictures) {
                const auto frame = m_frames.find(numberOf(picture));
                auto *visual = dynamic_cast<VynIndividualShapeVisual *>(picture->getVisual(slide->getContext()));
                if (!visual || frame == m_frames.end() || drawing::movingPicture(picture).isNull())
                    continue;
                const zpt::VariantImage image = zpt::VariantImage::fromImage(frame->second);
                visual->updateVideoCurrentFrame(areShown ? &image : nullptr);
            }
        }
    }

    template <class Paint>
    void placeMedium(AbstractVisual *slide, AbstractShape *shape, const QPoint &corner, Paint &&paint, SlidePart *part) const
    {
        // The number is set before the visual is looked for, so the part names its medium even
        // when no place can be given.
        part->medium.shape = numberOf(shape);
        auto *visual = dynamic_cast<VynIndividualShapeVisual *>(shape->getVisual(slide->getContext()));
        if (!visual)
            return;
        const QRectF own(QPointF(), visual->getAnchorRect().size());
        // From the shape's own units to the slide, from there to pixels, and then to the corner of
        // this part.
        const QTransform toPart = visual->calcTransFromCurrent2AncestorVisual(slide)
            * QTransform::fromScale(m_pixels.width() / m_page.width(), m_pixels.height() / m_page.height()) * QTransform::fromTranslate(-corner.x(), -corner.y());
        // Leads from a square of side 1 to the box and on to the part, so a frame of any size can
        // be placed with it.
        const auto fromUnit = [&toPart](const QRectF &box) { return QTransform::fromScale(box.width(), box.height()) * QTransform::fromTranslate(box.x(), box.y()) * toPart; };
        part->medium.place = fromUnit(own);
        if (shape->media()->mediaKind() != MediaVideo)
            return;
        // The part is painted once with a black and once with a white film. Where both are equal
        // the film can't be seen; where they are 0 and 128, half of it shows. This holds for soft
        // edges, rounded corners and things lying over the film.
        const auto filledWith = [&](const QColor &color) {
            QImage plain(2, 2, QImage::Format_RGB32);
            plain.fill(color);
            const zpt::VariantImage frame = zpt::VariantImage::fromImage(plain);
            visual->updateVideoCurrentFrame(&frame);
            return paint();
        };
        const drawing::Fill picture = drawing::pictureOf(shape);
        const drawing::Effects effects = picture.blip().effects();
        part->medium.frame = FilmFrame({ filledWith(Qt::black), filledWith(Qt::white), part->medium.place, fromUnit(drawing::wholePicture(picture, own)),
            effects.find<drawing::GrayscaleEffect>() || effects.find<drawing::DuotoneEffect>(), NeedFitCloudResVideoRenderSize(shape) });
        // The plain colours must not stay in the visual, or later paintings would show a white
        // film.
        visual->updateVideoCurrentFrame(nullptr);
    }

    QRectF onSlide(const QRectF &twips) const
    {
        return { twips.x() / m_page.width(), twips.y() / m_page.height(), twips.width() / m_page.width(), twips.height() / m_page.height() };
    }

    void placeText(AbstractVisual *slide, const AnimatedObject &object, SlidePart *part) const
    {
        // The text may be gone or have no visual; the part then keeps its default text place and
        // line height.
        AbstractShape *shape = m_trees[size_t(object.pagesAbove)]->find(object.shape);
        auto *frame = shape && shape->textFrame()
            ? dynamic_cast<drawing::AbstractTextframeVisual *>(shape->textFrame()->getVisual(slide->getContext())) : nullptr;
        if (!frame)
            return;
        const QTransform toSlide = frame->calcTransFromCurrent2AncestorVisual(slide);
        part->text = onSlide(toSlide.mapRect(frame->calcTextRegion(nullptr, true, 0)));
        const TxBeanGCPRange first { 0, 1 };
        part->lineHeight = frame->calcTextRegion(&first, true, 0).height() / m_page.height();
    }

    void addPart(QImage image, const QPoint &corner, int object, SlidePart::Layer layer)
    {
        image.setDevicePixelRatio(m_ratio);
        // Corners come in pixels and are kept in units: 300 pixels at a ratio of 2 become 150.
        m_parts.push_back({ image, QPointF(corner) / m_ratio, object, layer });
    }

    /// The picture holds the whole text; each moving piece gets the lines that are its own. paint: makes it anew.
    template <class Paint>
    void takeParagraphs(AbstractVisual *slide, AbstractShape *shape, const QImage &text, const QPoint &corner, const Paint &paint)
    {
        auto *frame = dynamic_cast<VynTextFrameVisual *>(shape->textFrame()->getVisual(slide->getContext()));
        AbstractTextStream *stream = shape->textFrame()->textstream();
        // Without a layout nothing can be cut, so the text stays as one still picture.
        if (!frame || !stream)
            return addPart(text, corner, -1, SlidePart::Text);
        const auto *body = dynamic_cast<const drawing::ShapeVisual *>(shape->getVisual(slide->getContext()));
        const QTransform toSlide = turnedTextToPage(frame, isOnlyText(body) ? body : nullptr, slide);
        QTransform toPixels = toSlide;
        toPixels *= QTransform::fromScale(m_pixels.width() / m_page.width(), m_pixels.height() / m_page.height());
        const int count = stream->GetParaCount();
        const bool isVertical = frame->isVertical();
        const TxBeanGCPRange letter { 0, 1 };
        const double lineHeight = frame->calcTextRegion(&letter, true, 0).height() / m_page.height();
        std::vector<QRectF> lines;
        std::vector<TxBeanGCPRange> ranges(static_cast<size_t>(count));
        for (int i = 0; i < count; ++i) {
            zbase::tv_stdptr<IKTextPara> format;
            stream->GetTextParaByIndex(i, 0, format.put(), &ranges[size_t(i)]);
            lines.push_back(frame->calcTextRegion(&ranges[size_t(i)], true, 0));
        }
        // Paragraphs that no object claims are still marked false at the end and get pieces too;
        // otherwise they would vanish from the slide.
        std::vector<bool> taken(size_t(count), false);
        // Letters may reach beyond their line: what lies between two paragraphs is shared.
        const auto bandOf = [&](int first, int last) {
            // Starts far beyond the text and is cut halfway to each neighbour: with the line
            // before ending at 300 and this one beginning at 340, the band starts at 320. The
            // first and the last paragraph stay open on their outer side.
            QRectF band(-Far, -Far, 2 * Far, 2 * Far);
            const QRectF &begin = lines[size_t(first)], &end = lines[size_t(last)];
            // Empty paragraphs have no place of their own.
            int before = first - 1, after = last + 1;
            while (before >= 0 && lines[size_t(before)].isEmpty())
                --before;
            while (after < count && lines[size_t(after)].isEmpty())
                ++after;
            // Here columns follow each other from right to left, so the paragraph before lies to
            // the right.
            if (isVertical) {
                if (before >= 0)
                    band.setRight((begin.right() + lines[size_t(before)].left()) / 2);
                if (after < count)
                    band.setLeft((end.left() + lines[size_t(after)].right()) / 2);
            } else {
                if (before >= 0)
                    band.setTop((begin.top() + lines[size_t(before)].bottom()) / 2);
                if (after < count)
                    band.setBottom((end.bottom() + lines[size_t(after)].top()) / 2);
            }
            return band;
        };
        qint64 left = 200 << 20; // pixels: a stranger's pieces may overlap thousands of times, those of turned texts as often as there are lines
        const auto takeFrom = [&](const QImage &text, const QPainterPath &place, int object) {
            const QPainterPath band = toPixels.map(place).translated(-corner);
            const QRect area = band.boundingRect().toAlignedRect() & text.rect();
            // Subtracted before the test, and never given back: once the sum is used up, this text
            // gets no further pieces.
            left -= qint64(area.width()) * area.height();
            if (area.isEmpty() || left < 0)
                return;
            QImage piece(area.size(), QImage::Format_ARGB32_Premultiplied);
            piece.fill(0);
            QPainter painter(&piece);
            // Clips to the path and not to its rectangle, because the place of a turned or bent
            // text isn't upright and its rectangle would hold letters of others.
            painter.setClipPath(band.translated(-area.topLeft()));
            painter.drawImage(-area.topLeft(), text);
            painter.end();
            addPart(piece, corner + area.topLeft(), object, SlidePart::Text);
            if (object >= 0)
                m_parts.back().lineHeight = lineHeight;
        };
        const auto paintOnly = [&](const TxBeanGCPRange &part) {
            frame->showOnly(part);
            const QImage alone = paint();
            // An end before the start shows everything again. Without it, later paintings of the
            // slide would lack the rest of the text.
            frame->showOnly({ 0, -1 });
            return alone;
        };
        const ZavRenderCache *layout = frame->viewHit() ? frame->viewHit()->upToDateCache() : nullptr;
        const bool hasFormula = layout && std::any_of(layout->paragraphs().begin(), layout->paragraphs().end(), [](const auto &para) { return para.layout->source().hasMath; });
        const auto take = [&](int first, int last, int object) {
            const QRectF band = bandOf(first, last);
            QRectF own;
            // Formulas count as tight from the start. Otherwise it takes another paragraph whose
            // lines reach into this band.
            bool isTight = hasFormula;
            constexpr int Readable = 50; // each is painted for itself
            for (int line = 0; line < count && count <= Readable; ++line) {
                const bool isOwn = line >= first && line <= last;
                own |= isOwn ? lines[size_t(line)] : QRectF();
                isTight = isTight || (!isOwn && lines[size_t(line)].intersects(band));
            }
            // Cutting from the common picture costs no painting, so it is used whenever the lines
            // lie apart, and for texts of more than 50 paragraphs in any case.
            if (!isTight || count > Readable)
                return takeFrom(text, areaPath(band), object);
            // No cut parts letters that reach into the next line, as those of formulas do.
            const QImage alone = paintOnly({ ranges[size_t(first)].start, ranges[size_t(last)].end() - ranges[size_t(first)].start });
            // Since nothing else is in this picture, the cut may reach out by the full height of
            // the lines on each side.
            takeFrom(alone, areaPath(band | own.adjusted(-own.height(), -own.height(), own.height(), own.height())), object);
        };
        for (size_t i = 0; i < m_objects.size(); ++i) {
            const AnimatedObject &object = m_objects[i];
            if (!isOf(object, shape) || object.whole >= 0)
                continue;
            if (object.pieces && layout) {
                takePieces(object, *frame, *layout, toSlide, takeFrom, paintOnly);
                // Marks the paragraphs whose letters were given away, or all of them for a whole
                // object, so that they aren't added again as still lines.
                for (int line = 0; line < count; ++line)
                    taken[size_t(line)] = taken[size_t(line)] || object.isWhole() || (line >= object.firstParagraph && line <= object.lastParagraph);
                continue;
            }
            // An animation may name a paragraph that the text doesn't have. It gets no part, and
            // its place stays the whole slide as take() has set it.
            if (object.firstParagraph < 0 || object.firstParagraph >= count)
                continue;
            int first = object.firstParagraph, last = qBound(first, object.lastParagraph, count - 1);
            // Empty paragraphs at both ends are left out: of 2 to 5 with an empty 5, the piece is
            // made of 2 to 4. If all are empty, there is nothing to move.
            while (first < last && lines[size_t(first)].isEmpty())
                ++first;
            while (first < last && lines[size_t(last)].isEmpty())
                --last;
            if (lines[size_t(first)].isEmpty())
                continue;
            QRectF box;
            for (int line = first; line <= last; ++line) {
                box |= lines[size_t(line)];
                taken[size_t(line)] = true;
            }
            box = toSlide.mapRect(box);
            m_places[i] = { box.x() / m_page.width(), box.y() / m_page.height(), box.width() / m_page.width(),
                box.height() / m_page.height() };
            take(first, last, int(i));
        }
        for (int line = 0; line < count; ++line) {
            // Goes with the object that moves the whole shape, or stays where it is when there is
            // none.
            if (!taken[size_t(line)] && !lines[size_t(line)].isEmpty())
                take(line, line, wholeObject(shape));
        }
    }

    static constexpr double Far = 1e5; ///< twips, beyond any text

    static QPainterPath areaPath(const QRectF &area)
    {
        QPainterPath path;
        path.addRect(area);
        return path;
    }

    /// Letters or words, cut where the next one begins. A bullet goes with the first of its paragraph. Each line is painted for itself,
    /// since its letters may reach into those beside it.
    template <class Take, class PaintOnly>
    void takePieces(const AnimatedObject &object, VynTextFrameVisual &frame, const ZavRenderCache &layout, const QTransform &toSlide, Take &&take, PaintOnly &&paintOnly)
    {
        /// What a line has of a piece.
        struct Cell {
            int object, line;
            TxBeanGCPRange range;
            QRectF box; ///< lines of vertical text lie on their side
        };
        // Swaps both axes, so it undoes itself: cells of vertical text are laid flat with it, and
        // their cuts are turned back with it further down.
        const auto turned = [&](const QRectF &box) { return frame.isVertical() ? QRectF(box.y(), box.x(), box.height(), box.width()) : box; };
        std::vector<int> starts; // of lines, unless a date or another field goes on there
        for (int i = 0; i < int(layout.lines().size()); ++i) {
            const ZavRenderCache::Paragraph &para = layout.paragraphs()[size_t(layout.lines()[size_t(i)].paragraph)];
            bool isInField = false;
            const int start = para.streamStart + para.layout->toStream(layout.lineBox(i).start, &isInField);
            if (!isInField)
                starts.push_back(start);
        }
        // Ends the list, so that a next start is found for letters of the last line too.
        starts.push_back(std::numeric_limits<int>::max());
        std::vector<Cell> cells;
        for (int i = object.firstPiece; i < object.firstPiece + object.pieces; ++i) {
            const TxBeanGCPRange piece { m_objects[size_t(i)].start, m_objects[size_t(i)].length };
            m_places[size_t(i)] = onSlide(toSlide.mapRect(frame.calcTextRegion(&piece, true, 0)));
            // A piece that runs over a line break becomes several cells: 8 letters from 10 on,
            // with a line starting at 15, give 10 to 14 and 15 to 17. The next start lies behind
            // the current one, so each cell has at least one letter and the loop ends.
            for (int start = piece.start; start < piece.end(); start = cells.back().range.end()) {
                const auto next = std::upper_bound(starts.begin(), starts.end(), start);
                const TxBeanGCPRange range { start, qMin(piece.end(), *next) - start };
                cells.push_back({ i, int(next - starts.begin()) - 1, range, turned(frame.calcTextRegion(&range, true, 0)) });
            }
        }
        QImage picture;
        int painted = -1;
        for (const Cell &cell : cells) {
            // Cells that follow each other on one line share its picture, so the slide isn't
            // painted for each letter.
            if (painted != cell.line)
                picture = paintOnly({ starts[size_t(cell.line)], starts[size_t(cell.line) + 1] - starts[size_t(cell.line)] });
            painted = cell.line;
            // Bullets stand on either side, and the next letter of the text may be on either side, too.
            double next = Far;
            bool isFirst = true;
            // Looks for the nearest box to the right among the cells of the same line, and whether
            // there is one further to the left. This goes by place and not by order in the text,
            // which may differ where directions are mixed.
            for (const Cell &other : cells) {
                if (other.line != cell.line)
                    continue;
                isFirst &= other.box.left() >= cell.box.left();
                if (other.box.left() > cell.box.left())
                    next = qMin(next, other.box.left());
            }
            // The leftmost cell is open to the left and the rightmost to the right, which takes in
            // a bullet on either side. With cells at 100, 160 and 200, the middle one is cut from
            // 160 to 200.
            const double left = isFirst ? -Far : cell.box.left(), height = cell.box.height();
            // Three times as high as the cell: the neighbouring lines aren't in the picture, so
            // parts that reach up or down can be kept.
            const QRectF cut(left, cell.box.top() - height, next - left, 3 * height);
            const size_t before = m_parts.size();
            const QPainterPath bent = frame.bentRoom(cell.range);
            take(picture, bent.isEmpty() ? areaPath(turned(cut)) : bent, cell.object);
            // The cut may have added nothing, when it is empty or the pixels are used up. The
            // number would then end up on the part of another letter.
            if (object.counts && m_parts.size() > before)
                m_parts.back().number = numberAt(m_objects[size_t(cell.object)], frame, toSlide);
        }
    }

    /// The number that the letter belongs to.
    CountedNumber numberAt(const AnimatedObject &letter, drawing::AbstractTextframeVisual &frame, const QTransform &toSlide) const
    {
        // Called for letters that were just cut from this text, so the shape and its frame are
        // taken to be there.
        auto *stream = static_cast<AbstractTextStream *>(m_trees[size_t(letter.pagesAbove)]->find(letter.shape)->textFrame()->textstream());
        const QString text = stream->text();
        for (const TextNumber &number : ScanNumbers(text)) {
            if (letter.start < number.start || letter.start >= number.start + number.length)
                continue;
            CountedNumber found { text.mid(number.start, number.length) };
            // The first letter of a number carries its place and font; the others just get its
            // text. For a number at 5 to 8, letter 5 has all of it and letters 6 to 8 the digits
            // alone.
            if (letter.start > number.start)
                return found;
            const TxBeanGCPRange range { number.start, number.length };
            found.place = onSlide(toSlide.mapRect(frame.calcTextRegion(&range, true, 0)));
            zbase::tv_stdptr<KTextFontBase> font;
            stream->GetCurTextFont(stream->LocateSpanGCP(number.start), font.put(), nullptr);
            int bold = 0, italic = 0;
            BSTR family = nullptr;
            if (font && SUCCEEDED(font->GetName(&family, IKTextFont::Latin)) && SUCCEEDED(font->GetBold(&bold)) && SUCCEEDED(font->GetItalic(&italic)))
                found.family = bstrToQString(family);
            // Freed whether or not the calls worked; SysFreeString accepts null.
            SysFreeString(family);
            found.isBold = bold > 0;
            found.isItalic = italic > 0;
            return found;
        }
        return {};
    }

    ISlideBase *m_slide;
    const QSize m_pixels;
    const double m_ratio;
    const QSizeF m_page; ///< twips
    const std::vector<AnimatedObject> &m_objects;
    std::vector<QRectF> &m_places;
    const std::vector<bool> &m_only;
    const PictureFrames &m_frames; ///< empty: pictures show their first
    std::vector<VynShapeTree *> m_trees; ///< the slide's own first, then of the pages above that take part
    size_t m_models = 0; ///< in them
    QHash<const AbstractShape *, bool> m_movers; ///< those that were asked, and whether anything in them moves
    double m_moving = 0; ///< pixels of the pictures so far
    std::vector<Kind> m_kinds; ///< the lowest first
    // Holds the models that were put somewhere themselves. What lies in them is found by climbing
    // up to the nearest one.
    QHash<const AbstractModel *, size_t> m_kindOf;
    std::vector<SlidePart> m_parts;
};

}

// places must not be null. Afterwards it has one entry for each object, in parts of the slide, and
// those for which nothing was found hold the whole slide.
std::vector<SlidePart> takeSlideApart(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio,
    const std::vector<AnimatedObject> &objects, std::vector<QRectF> *places, const std::vector<bool> &only)
{
    return SlideTaker(slide, pixels, ratio, objects, *places, only, {}).take(generator);
}

QImage paintMovingPart(SlideImgGenerator *generator, ISlideBase *slide, const QSize &pixels, double ratio,
    const std::vector<AnimatedObject> &objects, const PictureFrames &frames)
{
    std::vector<QRectF> places;
    const std::vector<SlidePart> parts = SlideTaker(slide, pixels, ratio, objects, places, {}, frames).take(generator);
    // The given frames decide which kinds are painted. The first part is returned, and a null
    // image when no moving picture has a frame.
    return parts.empty() ? QImage() : parts.front().image;
}

TimeTold timeToldBy(const AbstractShape *shape)
{
    TimeTold told = TimeTold::Nothing;
    visitTexts(shape, [&told](const AbstractTextFrame *frame) { told = std::max(told, timeToldIn(frame)); });
    return told;
}

// True for a cloud video that has an id and whose flag isn't "true", in whatever case it is
// written. A missing flag counts as not true.
bool NeedFitCloudResVideoRenderSize(AbstractShape *shape)
{
    const beautify::ShapeTags tags(shape);
    return KVynCloudSvrCenterHelper::IsVideoResource(shape) && !tags.value("ZAV_CLOUD_RESOURCE_LINK_SID").isEmpty()
        && tags.value("ZAV_CLOUD_RESOURCE_VIDEO_PROP_FLAG").compare(QLatin1String("true"), Qt::CaseInsensitive) != 0;
}

// Shrinks or grows the video into the given size and keeps its proportions: 1920 by 1080 in 800 by
// 800 gives 800 by 450. If either size is empty, render stays as it is and the result is false.
bool FitCloudResVideoRenderSize(const QSize &video, QSize *render)
{
    if (video.isEmpty() || render->isEmpty())
        return false;
    *render = QSizeF(video).scaled(*render, Qt::KeepAspectRatio).toSize();
    return true;
}
