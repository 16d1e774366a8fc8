/*
 * Keeps arrows, rings, captions and frames with the pictures and other objects in placeholders
 * when a layout moves, resizes or crops these. The constructor records, before the change, how
 * each such object lies on the page and which shapes belong to it; of() carries the record over to
 * a copy of the slide. After the change, follow() compares the record with the present state,
 * moves the shapes by the difference and writes tags on words for the next time. The record is
 * shared and constant, so copies of a DrawnOnPictures are cheap. A record made after the change
 * would find no difference and move nothing.
 */
#include "vyn/model/layouts/drawn_on_pictures.h"

#include "core/base/units.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape_place.h"
#include "core/layer/visuals_for_now.h"
#include "core/text/text_frame.h"
#include "vyn/model/animation/timing_root.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/model/units/unit_tags.h"

#include <QLineF>

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <unordered_map>

using drawing::AbstractShape;

// All places are EMU on the page.

static QRectF ownBox(const AbstractShape &shape) { return { QPointF(), drawing::placeOf(shape).size() }; }

/// Upright around what a turned shape takes.
static QRectF seenBox(const AbstractShape &shape) { return drawing::ownToParent(shape).mapRect(ownBox(shape)); }

/// From a square of 1 to this part of the shape.
static QTransform toPage(const AbstractShape &shape, const QRectF &part)
{
    // Qt applies the left matrix first: the unit square becomes the part in the shape's own
    // coordinates, then the shape's own transform takes it to the page. A part without width or
    // height gives a matrix that can't be inverted.
    return QTransform(part.width(), 0, 0, part.height(), part.x(), part.y()) * drawing::ownToParent(shape);
}

static QTransform frameToPage(const AbstractShape &picture) { return toPage(picture, ownBox(picture)); }

/// All of the picture, what is cut off as well.
static QTransform contentsToPage(const AbstractShape &picture)
{
    const drawing::PictureCrop crop(&picture);
    // The crop is made relative to the frame's corner: a picture that starts at 900 in a frame
    // that starts at 1000 begins at -100 in the shape.
    return toPage(picture, crop.picture.translated(-crop.frame.topLeft()));
}

// Null as well when the followed shape has an empty place, so callers can divide by its size.
static const drawing::Transform2D *placeInLayout(const VynIndividualShape &picture)
{
    const drawing::Transform2D *place = picture.follow() ? picture.follow()->transform2DFetcher() : nullptr;
    return place && !place->extents().isEmpty() ? place : nullptr;
}

// ------------------------------------------------------------------------------------------------------ what belongs to it

namespace {

// The numbers are stored in tags on the slides, so their order has to stay, and Nothing and Side
// must remain the first and the last. Point and Side go with the contents of the picture, Frame
// with its visible frame. Side is a line with one end inside, or the label at its other end.
enum class BelongsTo { Nothing, Point, Frame, Side };

// Center and seen are taken at once, before the layout changes; the shape itself is live and may
// have moved by the time they are used.
struct Mark {
    explicit Mark(AbstractShape *shape, BelongsTo to)
        : shape(shape)
        , center(drawing::placeOf(*shape).center())
        , seen(seenBox(*shape))
        , to(to)
    {
    }
    ObjectRef<AbstractShape> shape;
    QPointF center;
    QRectF seen;
    BelongsTo to;
};

}

// Apart from the picture, which is live, this is the state before the change. The later code gets
// each movement by inverting the old matrices and applying the new ones, which is why pictures
// without area are never recorded.
struct FigureOnSlide {
    FigureOnSlide(VynIndividualShape *picture, size_t position)
        : picture(picture)
        , position(position)
        , crop(picture)
        , frame(frameToPage(*picture))
        , contents(contentsToPage(*picture))
        , seen(seenBox(*picture))
        , isCutByPlace(::isCutByPlace(picture))
    {
    }
    ObjectRef<VynIndividualShape> picture;
    size_t position; ///< among the shapes
    drawing::PictureCrop crop;
    QTransform frame, contents;
    QRectF seen;
    bool isCutByPlace;
    std::vector<Mark> marks;
    std::vector<ObjectRef<AbstractShape>> others; ///< that may come to lie on it, and don't belong to it then
};

/// Which part of the one lies on the other.
static double share(const QRectF &box, const QRectF &on)
{
    // Measured against the shape, not the picture: a small ring wholly on a large photo gives 1.
    // Boxes that don't meet have an empty intersection and give 0.
    const QRectF own = box.adjusted(-1, -1, 1, 1), common = own & on; // thin ones have no area
    return common.width() * common.height() / (own.width() * own.height());
}

/// A frame around it, a veil upon it, or a mat below it.
static bool isAround(const QRectF &box, const QRectF &picture)
{
    // A tenth of the picture's size is allowed either way. Around one of 1000 by 500, a centred
    // box from 800 by 400 up to 1200 by 600 counts.
    const double x = 0.1 * picture.width(), y = 0.1 * picture.height();
    return picture.adjusted(-x, -y, x, y).contains(box) && box.contains(picture.adjusted(x, y, -x, -y));
}

static bool isLine(const AbstractShape &shape) { return shape.isConnector() || shape.geometryType() == drawing::ShapeLine; }

// A line runs along the diagonal of its box, so two corners of the unit square are its ends.
static QLineF endsOf(const AbstractShape &line) { return frameToPage(line).map(QLineF(0, 0, 1, 1)); }

/// They may stand elsewhere on a photo that is cut, other than rings and arrows, and stay as large as people can read them.
static bool isJustWords(const AbstractShape &shape)
{
    // A rectangle without text is a drawing, as is any other outline even with text in it.
    const drawing::AbstractTextFrame *text = shape.geometryType() == drawing::ShapeRect ? shape.AbstractShape::textFrame() : nullptr;
    return text && text->hasText();
}

/// Words may find no room on their picture in some layout, and others come to lie on it. That doesn't count in the next layout, unless people
/// moved them or the picture meanwhile.
struct WordsOnPicture {
    QPointF home; ///< on the whole picture, whose sides count as 1
    BelongsTo to;
};
/// Of the words: for each picture both places, in points, what they are to it and their home, in millionths.
constexpr char WordsTag[] = "WORDS_ON_PICTURE";
constexpr double Millionths = 1e6;

static QString joined(std::initializer_list<double> numbers)
{
    QString text;
    // The star behind each number, the last one too, lets a key be compared as a prefix: 12*
    // doesn't match a note that begins with 120*.
    for (const double number : numbers)
        text += QString::number(qRound64(number)) + QLatin1Char('*');
    return text;
}

static QString placeOfWords(const AbstractShape &words)
{
    // Whole points, so that tiny differences from rounding in EMU seldom make a note look
    // outdated.
    const QPointF place = drawing::placeOf(words).topLeft() / EmuPerPoint;
    return joined({ place.x(), place.y() });
}

static QString keyOf(const AbstractShape &picture, const AbstractShape &words)
{
    const QRectF on = drawing::placeOf(picture);
    // The place of the words has to come first: remember() uses it alone as a prefix to find notes
    // for other pictures.
    return placeOfWords(words) + joined({ on.x() / EmuPerPoint, on.y() / EmuPerPoint, on.width() / EmuPerPoint }); // rows of tables may grow later
}

static QStringList notesOf(const AbstractShape &words)
{
    // The cast is needed for the constructor of ShapeTags; nothing is written here. A tag without
    // text gives an empty list.
    return beautify::ShapeTags(const_cast<AbstractShape *>(&words)).value(WordsTag).split(QLatin1Char(';'), Qt::SkipEmptyParts);
}

static std::optional<WordsOnPicture> wordsOn(const AbstractShape &picture, const AbstractShape &words)
{
    const QStringList notes = notesOf(words);
    const QString key = notes.empty() ? QString() : keyOf(picture, words);
    const auto note = std::find_if(notes.begin(), notes.end(), [&key](const QString &each) { return each.startsWith(key); });
    const QStringList said = note == notes.end() ? QStringList() : note->mid(key.size()).split(QLatin1Char('*'));
    // What follows the key is kind, x and y: 1*250000*500000* means Point at a quarter of the
    // width and half the height. Fewer parts mean no note for these places, or a broken one.
    if (said.size() < 3)
        return std::nullopt;
    // A tag may hold any number, so it is forced into the range of the enum before the cast.
    const int to = qBound(int(BelongsTo::Nothing), said[0].toInt(), int(BelongsTo::Side));
    return WordsOnPicture { QPointF(said[1].toInt(), said[2].toInt()) / Millionths, BelongsTo(to) };
}

static void remember(const AbstractShape &picture, AbstractShape &words, const WordsOnPicture &what)
{
    const QString place = placeOfWords(words), key = keyOf(picture, words);
    QStringList notes = notesOf(words);
    // Two sorts of notes go: those written while the words stood elsewhere, and the one that the
    // new note replaces. Notes about other pictures for the present place stay.
    notes.erase(std::remove_if(notes.begin(), notes.end(), [&](const QString &each) { return !each.startsWith(place) || each.startsWith(key); }), notes.end());
    notes.append(key + joined({ double(what.to), what.home.x() * Millionths, what.home.y() * Millionths }));
    beautify::ShapeTags(&words).setValue(WordsTag, notes.join(QLatin1Char(';')));
}

static std::optional<BelongsTo> relation(const AbstractShape &shape, size_t position, const FigureOnSlide &figure)
{
    // A note wins over geometry. Words pushed off their picture still belong to it, and a shape
    // noted as Nothing stays apart even if it now covers the picture.
    if (const auto known = wordsOn(*figure.picture, shape))
        return known->to == BelongsTo::Nothing ? std::nullopt : std::optional(known->to);
    const QRectF box = seenBox(shape);
    // Asked before the order of the shapes matters, because a mat lies below its picture.
    if (isAround(box, figure.seen))
        return BelongsTo::Frame;
    // Other shapes must lie above the picture with more than half of their box on it, words with
    // more than nine tenths, since text that merely overlaps is often just a neighbour.
    if (!isLine(shape))
        return position > figure.position && share(box, figure.seen) > (isJustWords(shape) ? 0.9 : 0.5) ? std::optional(BelongsTo::Point) : std::nullopt;
    const QLineF line = endsOf(shape);
    // Two ends inside make a Point, one makes a Side. A line that crosses the picture with both
    // ends outside doesn't belong to it.
    const int ends = figure.seen.contains(line.p1()) + figure.seen.contains(line.p2());
    return ends == 0 ? std::nullopt : std::optional(ends == 2 ? BelongsTo::Point : BelongsTo::Side);
}

/// Labels beside the pictures, at the other end of lines that lead into them.
static void addLabels(std::vector<FigureOnSlide> &figures, const std::vector<AbstractShape *> &others)
{
    constexpr double Near = 12 * EmuPerPoint;
    using End = std::pair<QPointF, FigureOnSlide *>;
    std::vector<End> ends;
    for (FigureOnSlide &figure : figures) {
        for (const Mark &mark : figure.marks) {
            const QLineF line = mark.to == BelongsTo::Side ? endsOf(*mark.shape) : QLineF();
            // The end that counts is the one away from the picture. The empty line of other marks,
            // and lines without length, are dropped here.
            if (!line.isNull())
                ends.emplace_back(figure.seen.contains(line.p1()) ? line.p2() : line.p1(), &figure);
        }
    }
    // Compares x alone, so the searches below may pass ends without a figure.
    const auto isLeft = [](const End &a, const End &b) { return a.first.x() < b.first.x(); };
    std::sort(ends.begin(), ends.end(), isLeft);
    for (AbstractShape *shape : ends.empty() ? std::vector<AbstractShape *>() : others) {
        const QRectF around = seenBox(*shape).adjusted(-Near, -Near, Near, Near);
        // The sorted ends are narrowed to those between the left and right edges of the widened
        // box; the height is tested on these few afterwards.
        const auto first = std::lower_bound(ends.begin(), ends.end(), End(around.topLeft(), nullptr), isLeft);
        const auto last = std::upper_bound(first, ends.end(), End(around.topRight(), nullptr), isLeft);
        const auto end = std::find_if(first, last, [&around](const End &each) { return around.contains(each.first); });
        // A label goes to one figure, that of the leftmost line end that it reaches. It stays in
        // others for now, and the constructor takes it out.
        if (end != last && hasContent(shape))
            end->second->marks.emplace_back(shape, BelongsTo::Side);
    }
}

DrawnOnPictures::DrawnOnPictures(ISlideBase *slide)
{
    std::vector<FigureOnSlide> figures;
    std::vector<std::pair<size_t, QRectF>> words; ///< of placeholders
    std::vector<AbstractShape *> others;
    const std::vector<AbstractShape *> shapes = collectSlideShapes(slide, [](AbstractShape *) { return true; });
    for (size_t i = 0; i < shapes.size(); ++i) {
        VynIndividualShape *placeholder = asPlaceholder(shapes[i]);
        // Placeholders without content or area are neither pictures to follow nor words to
        // respect.
        if (!placeholder || !hasContent(placeholder) || ownBox(*placeholder).isEmpty())
            continue;
        if (holdsObject(placeholder))
            figures.emplace_back(placeholder, i);
        else
            words.emplace_back(i, seenBox(*placeholder));
    }
    constexpr size_t Most = 50; // each is compared with all other shapes
    // With more than 50 nothing is recorded, so follow() leaves the slide alone rather than
    // treating some of the pictures.
    if (figures.size() > Most)
        figures.clear();
    for (size_t i = 0; i < shapes.size() && !figures.empty(); ++i) {
        AbstractShape *shape = shapes[i];
        if (shape->isPlaceholder() || !shape->hasTransform2D() || placeOfDiagram(shape))
            continue;
        // A shape below the text of a placeholder that it touches is taken for that text's
        // background and is not given to a picture.
        const auto isOnIt = [i, box = seenBox(*shape)](const auto &each) { return each.first > i && each.second.intersects(box); };
        const bool carriesWords = !isLine(*shape) && std::any_of(words.begin(), words.end(), isOnIt);
        // Searched from the top, so where pictures overlap, the uppermost one that fits takes the
        // shape.
        const auto figure = carriesWords ? figures.rend()
                                         : std::find_if(figures.rbegin(), figures.rend(), [&](const FigureOnSlide &each) { return relation(*shape, i, each).has_value(); });
        if (figure != figures.rend())
            figure->marks.emplace_back(shape, *relation(*shape, i, *figure));
        else
            others.push_back(shape);
    }
    addLabels(figures, others);
    std::set<const AbstractShape *> taken;
    for (const FigureOnSlide &figure : figures)
        std::transform(figure.marks.begin(), figure.marks.end(), std::inserter(taken, taken.end()), [](const Mark &mark) { return mark.shape.get(); });
    // Labels were added to marks while still in this list; left in it, follow() would note them as
    // not belonging.
    others.erase(std::remove_if(others.begin(), others.end(), [&](const AbstractShape *shape) { return taken.count(shape); }), others.end());
    // A picture without marks is still needed while there are others, because it may come to cover
    // them.
    if (others.empty())
        figures.erase(std::remove_if(figures.begin(), figures.end(), [](const FigureOnSlide &figure) { return figure.marks.empty(); }), figures.end());
    for (FigureOnSlide &figure : figures) {
        figure.others.assign(others.begin(), others.end());
        for (Mark &mark : figure.marks) {
            // Words that were pushed aside last time start from their noted home, not from where
            // they stand. Otherwise each change of layout would add to the shift.
            if (const auto known = wordsOn(*figure.picture, *mark.shape); known && known->to != BelongsTo::Nothing)
                mark.center = figure.contents.map(known->home);
            mark.seen.moveCenter(mark.center);
        }
    }
    m_figures = std::make_shared<const std::vector<FigureOnSlide>>(std::move(figures));
}

DrawnOnPictures DrawnOnPictures::of(ISlideBase *copy) const
{
    DrawnOnPictures result(*this);
    if (m_figures->empty())
        return result;
    std::vector<FigureOnSlide> figures;
    // Originals and copies are paired by position, so this has to run before shapes are added to
    // or removed from either tree. Different counts give a record without figures.
    const auto &own = m_figures->front().picture->shapeTree()->children(), &copies = copy->getShapeTree()->children();
    if (own.size() == copies.size()) {
        figures = *m_figures;
        std::unordered_map<const AbstractModel *, AbstractModel *> copyOf;
        std::transform(own.begin(), own.end(), copies.begin(), std::inserter(copyOf, copyOf.end()), [](AbstractModel *each, AbstractModel *its) { return std::pair(each, its); });
        for (FigureOnSlide &figure : figures) {
            figure.picture = static_cast<VynIndividualShape *>(copyOf[figure.picture.get()]);
            for (Mark &mark : figure.marks)
                mark.shape = static_cast<AbstractShape *>(copyOf[mark.shape.get()]);
            // The copy's other shapes are not looked up, so follow() writes no notes for them
            // there.
            figure.others.clear();
        }
    }
    result.m_figures = std::make_shared<const std::vector<FigureOnSlide>>(std::move(figures));
    return result;
}

std::vector<const AbstractShape *> DrawnOnPictures::placedByDesign() const
{
    std::vector<const AbstractShape *> found;
    for (const FigureOnSlide &figure : *m_figures) {
        if (!isPlacedByHand(figure.picture.get()))
            std::transform(figure.marks.begin(), figure.marks.end(), std::back_inserter(found), [](const Mark &mark) { return mark.shape.get(); });
    }
    // Sorted by address for quick lookup, not by the order on the slide.
    std::sort(found.begin(), found.end());
    return found;
}

// -------------------------------------------------------------------------------------------------- where the picture went

static bool losesMarks(const FigureOnSlide &figure)
{
    constexpr double Little = EmuPerPoint;
    const auto around = [](const QRectF &box) { return box.adjusted(-Little, -Little, Little, Little); };
    // From the old page through the whole uncut picture to the new page, so a point on the photo
    // is found again wherever the crop has gone.
    const QTransform way = figure.contents.inverted() * contentsToPage(*figure.picture);
    const QRectF was = around(figure.seen), is = around(seenBox(*figure.picture));
    return std::any_of(figure.marks.begin(), figure.marks.end(), [&](const Mark &mark) {
        const QRectF box = way.mapRect(mark.seen);
        // A mark that was wholly inside must still be so, within a point; one that already stuck
        // out needs just its centre on the picture. Words don't count, as they can be moved.
        return mark.to == BelongsTo::Point && !isJustWords(*mark.shape) && !(was.contains(mark.seen) ? is.contains(box) : is.contains(box.center()));
    });
}

/// The picture shows what it did, as large as its place allows. What only a place had cut off comes back.
static void showAll(const FigureOnSlide &figure)
{
    // The place is used unchecked: callers must make sure first that the layout has one.
    const QRectF room = placeInLayout(*figure.picture)->rect();
    drawing::PictureCrop crop = figure.crop;
    // A cut made by the place is undone by starting from the whole picture; any other crop is kept
    // as it was.
    const QRectF part = figure.isCutByPlace ? crop.picture : crop.frame;
    // Part of 400 by 200 in a room of 200 by 200 becomes 200 by 100, centred, and the uncut
    // picture shrinks by the same 0.5 around it.
    QRectF frame(QPointF(), part.size().scaled(room.size(), Qt::KeepAspectRatio));
    frame.moveCenter(room.center());
    const double growth = frame.width() / part.width();
    crop.picture = { frame.topLeft() + (crop.picture.topLeft() - part.topLeft()) * growth, crop.picture.size() * growth };
    crop.frame = frame;
    figure.picture->setOffset(frame.topLeft());
    figure.picture->setExtents(frame.size());
    crop.store(figure.picture.get());
}

/// The least way; to the middle of a room that is too small.
static QPointF wayInto(const QRectF &room, const QRectF &box)
{
    // Least and most are the shifts that bring the near and the far edge inside. A box from 5 to
    // 15 in a room from 10 to 100 moves by 5. One from 0 to 20 in a room from 0 to 10 has 0 and
    // -10 and moves by -5, which centres it.
    const auto shift = [](double least, double most) { return least <= most ? qBound(least, 0.0, most) : (least + most) / 2; };
    return { shift(room.left() - box.left(), room.right() - box.right()), shift(room.top() - box.top(), room.bottom() - box.bottom()) };
}

// The lengths of the mapped unit sides, so a turn alone counts as no growth.
static QPointF growthOf(const QTransform &way) { return { std::hypot(way.m11(), way.m12()), std::hypot(way.m21(), way.m22()) }; }

static bool changesSize(const QPointF &growth) { return std::abs(growth.x() - 1) > 0.0001 || std::abs(growth.y() - 1) > 0.0001; }

/// growth: of the shape as it is now. False when it is there already.
static bool carry(AbstractShape *shape, const QPointF &center, const QPointF &growth, double turn)
{
    // Just the ratio of the two sizes matters: a growth of 1.5 goes from 10000 to 15000.
    constexpr double Any = 10000;
    const bool isTurned = std::abs(turn) > 0.01;
    if (changesSize(growth))
        KSlideScale({ Any, Any }, { Any * growth.x(), Any * growth.y() }, ScaleSlideMode::Fit).updateMasterShapeState(shape, false);
    if (isTurned)
        shape->setRotation(drawing::PositiveFixedAngle::fromDegree(shape->rotation().degree() + turn));
    // Measured after scaling and turning, so that any shift of the centre by these is made up for.
    const QPointF way = center - drawing::placeOf(*shape).center();
    const bool isMoved = way.manhattanLength() > 1;
    if (isMoved)
        shape->setOffset(shape->offset() + way);
    return isMoved || isTurned || changesSize(growth);
}

static void follow(const FigureOnSlide &figure, double grown)
{
    const AbstractShape &picture = *figure.picture;
    const QTransform contents = figure.contents.inverted() * contentsToPage(picture), frame = figure.frame.inverted() * frameToPage(picture);
    // A mirrored result has no plain angle, so the marks are moved without being turned.
    const double turn = frame.determinant() > 0 ? std::atan2(frame.m12(), frame.m11()) * 180 / M_PI : 0;
    const QRectF page(QPointF(), pageSize(getSlideBase(&picture)) * EmuPerTwip);
    std::vector<AbstractShape *> carried;
    std::set<unsigned> ids;
    std::vector<std::pair<const Mark *, QPointF>> words;
    // QRectF never contains a box without width or height, hence the growth of both; a slack of 1
    // EMU remains.
    const auto holds = [](const QRectF &whole, const QRectF &part) { return whole.adjusted(-2, -2, 2, 2).contains(part.adjusted(-1, -1, 1, 1)); }; // lines, too
    const auto reachesOut = [&](const Mark &mark) { return mark.to != BelongsTo::Frame && !holds(figure.seen, mark.seen); };
    // Arrows and labels beside a small picture have no room beside a large one: then they stay.
    const bool hasNoRoom = std::any_of(figure.marks.begin(), figure.marks.end(), [&](const Mark &mark) {
        // One mark that fits on the page now and wouldn't afterwards keeps all that reach out
        // where they are, so that lines and labels stay together. Words don't trigger this, as
        // they can be pushed back.
        return reachesOut(mark) && !isJustWords(*mark.shape) && holds(page, seenBox(*mark.shape)) && !holds(page, contents.mapRect(mark.seen));
    });
    for (const Mark &mark : figure.marks) {
        if (hasNoRoom && reachesOut(mark))
            continue;
        const QTransform &way = mark.to == BelongsTo::Frame ? frame : contents;
        const bool isJustWords = ::isJustWords(*mark.shape);
        QPointF center = way.map(mark.center);
        if (isJustWords) {
            QRectF box = seenBox(*mark.shape);
            box.moveCenter(center);
            // Words that were wholly on the picture are pushed back onto it; those that stuck out
            // before may still do so.
            if (figure.seen.contains(mark.seen))
                box.translate(wayInto(seenBox(picture), box));
            // The centre before any push is kept as the home.
            words.emplace_back(&mark, center);
            center = box.center() + wayInto(page, box);
        }
        // The shapes may have been scaled by grown already: if the picture grew by 1.5 and they by
        // 1.2, 1.25 is left to do. Words keep their size but turn with the picture.
        if (carry(mark.shape.get(), center, isJustWords ? QPointF(1, 1) : growthOf(way) / grown, turn))
            carried.push_back(mark.shape.get());
        // Marks that were in place already count too, since their animation paths may need the new
        // scale.
        ids.insert(mark.shape->id());
    }
    const QPointF growth = growthOf(contents) / grown;
    zbase::tv_stdptr<ITimingRoot> timing;
    if (changesSize(growth) && SUCCEEDED(getSlideBase(&picture)->getTimingRoot(timing.put())))
        timing->ScaleWays(growth.x(), growth.y(), ids);
    fitTexts(carried);
    // Comes after all moves and fitTexts, because the key of a note holds the final place of the
    // words.
    for (const auto &[mark, home] : words)
        remember(picture, *mark->shape, { contentsToPage(picture).inverted().map(home), mark->to });
    for (const auto &other : figure.others) {
        // Shapes that the picture now covers are noted as not belonging, or the next change would
        // take them for marks. Those removed from the slide meanwhile have no parent.
        if (other->getParent() && drawing::placeOf(*other).intersects(drawing::placeOf(picture)))
            remember(picture, *other, { {}, BelongsTo::Nothing });
    }
}

void DrawnOnPictures::follow(double grown) const
{
    for (const FigureOnSlide &figure : *m_figures) {
        VynIndividualShape *picture = figure.picture.get();
        // The layout change may have removed the picture itself.
        if (!picture->getParent())
            continue;
        const VisualsForNow measured(getSlideBase(picture)->getSlideLayer());
        // The check for a place in the layout also protects showAll(), which reads it unchecked.
        const bool isInPlace = placeInLayout(*picture) && !isPlacedByHand(picture) && !picture->hasTable();
        // The crop has to be settled before the marks are moved, as they are carried to where the
        // picture finally is.
        if (isInPlace && picture->isPicture() && losesMarks(figure))
            showAll(figure);
        ::follow(figure, grown);
    }
}
