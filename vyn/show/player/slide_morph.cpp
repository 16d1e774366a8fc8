/*
 * Paints the frames between two moments of a show: things found on both slides travel, turn and
 * grow, while the rest fades. The constructor does the costly part once: it copies both moments,
 * pairs their objects by index, and gives some texts and cropped pictures another place that moves
 * better. Painting changes nothing in the object. It turns the progress into an eased t, lays one
 * ground over the other and walks through the objects of the side whose stacking order holds at
 * that moment. Places are parts of the page, so that 1 is its full width or height, and become
 * painter units once a page size is at hand.
 */
#include "vyn/show/player/slide_morph.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline_painter.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/renderer.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_painter.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_resize.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <iterator>

SlideMorph::SlideMorph(const SlideMoment &from, const SlideMoment &to)
    : m_from(sideOf(from))
    , m_to(sideOf(to))
{
    match();
}

// Keeps the order of the moment's shapes: an index in objects is what Object::other refers to, and
// it is also the order of painting. A shape without a text stream gets an empty text, which
// match() doesn't take as a sign of likeness.
SlideMorph::Side SlideMorph::sideOf(const SlideMoment &moment)
{
    Side side { moment.ground, {} };
    for (const SlideMoment::Shape &look : moment.shapes) {
        AbstractTextStream *text = look.shape->textFrame() ? look.shape->textFrame()->textstream() : nullptr;
        side.objects.push_back({ look, look.shape->getName(), text ? text->text().trimmed() : QString(), autoShapeTypeOf(look.shape) });
    }
    return side;
}

/// What is seen of it, in units of the painter and turned back around that point. Empty when there is nothing.
static QRectF areaOfInk(const SlideMoment::Shape &look, const QPointF &center = {})
{
    const bool isWide = !look.wide.isNull();
    const QImage &picture = isWide ? look.wide : look.picture;
    const QPointF &corner = isWide ? look.wideCorner : look.corner;
    const double ratio = picture.devicePixelRatio();
    // Qt applies the last of these steps first: a pixel is divided by the device ratio, moved to
    // its corner as seen from the center, turned back, and moved to where the center lies.
    QTransform back = QTransform::fromTranslate(center.x(), center.y());
    back.rotate(-look.rotation);
    back.translate(corner.x() - center.x(), corner.y() - center.y());
    back.scale(1 / ratio, 1 / ratio);
    QRectF ink;
    for (int y = 0; y < picture.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(picture.constScanLine(y)), *end = line + picture.width();
        const auto isSeen = [](QRgb pixel) { return qAlpha(pixel) > 0; };
        const QRgb *first = std::find_if(line, end, isSeen);
        // Searches backwards from the end of the row, and base() then points one past the last
        // visible pixel. With pixels 3 to 6 visible, first is 3 and last is 7, so the row adds a
        // width of 4. In an empty row first is end, and the row is left out.
        const QRgb *last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(first), isSeen).base();
        if (first != end)
            ink |= back.mapRect(QRectF(first - line, y, last - first, 1));
    }
    return ink;
}

/// How much of the page it covers, however much shines through it. In square units of the painter.
static double amountOfInk(const SlideMoment::Shape &look)
{
    const QImage &picture = look.wide.isNull() ? look.picture : look.wide;
    double amount = 0;
    // Starts at 1, so that a picture without any visible pixel gives 0 and no division by zero.
    int most = 1;
    for (int y = 0; y < picture.height(); ++y) {
        const auto *line = reinterpret_cast<const QRgb *>(picture.constScanLine(y));
        for (int x = 0; x < picture.width(); ++x) {
            amount += qAlpha(line[x]);
            most = qMax(most, qAlpha(line[x]));
        }
    }
    // Dividing by the strongest alpha makes an evenly translucent shape count in full: 100 pixels
    // of alpha 128 sum up to 12800, and 12800 / 128 is 100 again. At a device ratio of 2 these are
    // 25 square units.
    return amount / most / picture.devicePixelRatio() / picture.devicePixelRatio();
}

/// What part of the room beside its lines lies before them.
static double roomBeforeLines(const drawing::AbstractShape *shape)
{
    zbase::tv_stdptr<KTextParaBase> first;
    AbstractTextStream *text = shape->textFrame() ? shape->textFrame()->textstream() : nullptr;
    if (!text || FAILED(text->GetCurTextPara(0, first.put(), nullptr)))
        return 0;
    // The first paragraph speaks for the whole text, whatever alignment later ones have.
    return roomBefore(int(first->GetPropA(Pap::Alignment, nullptr, nullptr)), txRunsToLeft(first.get()));
}

/// Letters of another size lie elsewhere in their frame: texts move by what is seen of them, or they would be read twice.
void SlideMorph::moveByInk(SlideMoment::Shape *from, SlideMoment::Shape *to) const
{
    const QSizeF page = QSizeF(m_to.ground.size()) / m_to.ground.devicePixelRatio();
    const auto frameOf = [&page](const SlideMoment::Shape &look) {
        return QRectF(look.place.x() * page.width(), look.place.y() * page.height(), look.place.width() * page.width(), look.place.height() * page.height());
    };
    const QRectF frameBefore = frameOf(*from), frameAfter = frameOf(*to);
    // Both are measured turned back around the center of their frame, so that widths and heights
    // run along the shape's own sides and can be compared even when the rotations differ.
    const QRectF before = areaOfInk(*from, frameBefore.center());
    QRectF after = areaOfInk(*to, frameAfter.center());
    if (before.isEmpty() || after.isEmpty())
        return;
    constexpr double Alike = 0.2;
    // Compares the proportions of both areas; the logarithm treats growing and shrinking alike.
    // 0.2 allows a factor of about 1.22. An area of 200 by 50 that becomes 200 by 100 gives |log
    // 0.5| = 0.69, so its lines are taken to break differently.
    if (std::abs(std::log(after.width() / before.width() * before.height() / after.height())) > Alike) {
        // Lines break elsewhere: only the letters change their size. What reaches the edges of its frame is a box.
        if (!from->isText && (before.width() >= frameBefore.width() || after.width() >= frameAfter.width()))
            return;
        // Ink grows with the square of the letter size: four times as much ink means sides twice
        // as long. The area before isn't empty here, so the divisor is above zero.
        const QSizeF size = before.size() * std::sqrt(amountOfInk(*to) / amountOfInk(*from));
        // The earlier block of lines, resized, is laid into the later area at its top. The width
        // left over is shared out by alignment: with 300 units of room, a block of 200 and a part
        // of 0.5, it begins 50 units further right.
        after = { QPointF(after.left() + roomBeforeLines(to->shape) * (after.width() - size.width()), after.top()), size };
    }
    const auto onPage = [&page](const SlideMoment::Shape &look, QRectF area, const QPointF &center) {
        QTransform turn = QTransform::fromTranslate(center.x(), center.y());
        turn.rotate(look.rotation);
        // The center alone is turned with the shape. Width and height stay along its own sides,
        // because wayTo() scales before it turns.
        area.moveCenter(turn.map(area.center() - center));
        return QRectF(area.x() / page.width(), area.y() / page.height(), area.width() / page.width(), area.height() / page.height());
    };
    from->place = onPage(*from, before, frameBefore.center());
    to->place = onPage(*to, after, frameAfter.center());
}

/// Pictures that show another part of themselves move it, and their frame over it.
void SlideMorph::moveByPicture(Object *from, Object *to) const
{
    const QSizeF page = QSizeF(m_to.ground.size()) / m_to.ground.devicePixelRatio();
    const auto wholeOf = [&page](const SlideMoment::Shape &look) {
        const drawing::PictureCrop crop(look.shape);
        const QRectF frame(look.place.x() * page.width(), look.place.y() * page.height(), look.place.width() * page.width(), look.place.height() * page.height());
        const QRectF ink = areaOfInk(look);
        // In units of the painter. Ink that differs more from its frame shows that something
        // reaches out of it or leaves a part of it empty.
        constexpr double Near = 2;
        // Lines, shadows and other forms than a rectangle would be cut.
        const bool isPlain = formOf(look.shape).type() == drawing::ShapeRect && look.rotation == 0 && look.wide.isNull()
            && !look.shape->horizontalFlipped() && !look.shape->verticalFlipped()
            && std::abs(ink.width() - frame.width()) < Near && std::abs(ink.height() - frame.height()) < Near;
        if (!isPlain || crop.frame.isEmpty())
            return QRectF();
        // These are parts of the page for one unit of the crop. A frame 0.2 wide that shows 100 of
        // the 400 units of a picture gives 0.002, so the whole picture is 0.8 wide. If the frame
        // begins at 0.3 and 50 units into the picture, the whole begins at 0.3 - 50 * 0.002 = 0.2.
        const double x = look.place.width() / crop.frame.width(), y = look.place.height() / crop.frame.height();
        return QRectF(look.place.x() + (crop.picture.x() - crop.frame.x()) * x, look.place.y() + (crop.picture.y() - crop.frame.y()) * y,
            crop.picture.width() * x, crop.picture.height() * y);
    };
    const QRectF before = wholeOf(from->look), after = wholeOf(to->look);
    if (before.isEmpty() || after.isEmpty())
        return;
    // From here on the place is that of the whole picture and the frame is the visible part. The
    // pixels stay those of the visible part, which is fine since wayTo() yields a change of place
    // and not a position. A frame that isn't empty makes drawMoving() cut to it.
    from->frame = std::exchange(from->look.place, before);
    to->frame = std::exchange(to->look.place, after);
}

void SlideMorph::match()
{
    // Goes through both sides in their order and joins the first two free objects that fit. Both
    // ends are set together, so an object has one partner at most, and words that stand as objects
    // of their own are never joined with a shape's body.
    const auto pair = [this](auto &&areSame) {
        for (size_t a = 0; a < m_from.objects.size(); ++a) {
            for (size_t b = 0; b < m_to.objects.size() && m_from.objects[a].other < 0; ++b) {
                if (m_to.objects[b].other >= 0 || m_from.objects[a].look.isText != m_to.objects[b].look.isText || !areSame(m_from.objects[a], m_to.objects[b]))
                    continue;
                m_from.objects[a].other = int(b);
                m_to.objects[b].other = int(a);
            }
        }
    };
    // Names that begin like this are given on purpose, also to different things.
    pair([](const Object &a, const Object &b) { return a.name.startsWith(QLatin1String("!!")) && a.name == b.name; });
    // Programs give names by number: on a new slide, another thing may have that of an old one.
    const auto saySame = [](const Object &a, const Object &b) {
        // Without a picture some text is needed: two empty rectangles say nothing that would make
        // them the same.
        const IKBlipAtom *picture = a.look.shape->picID();
        return a.kind == b.kind && a.text == b.text && (picture ? drawing::isSameBlip(picture, b.look.shape->picID()) : !a.text.isEmpty());
    };
    // The passes go from the surest sign to the weakest, and each sees what the earlier ones left
    // over. Another order would let a mere name take the partner of a real match.
    pair([&](const Object &a, const Object &b) { return a.name == b.name && saySame(a, b); });
    // With "Title 1" saying A and "Title 2" saying B before, and "Title 1" saying B afterwards,
    // this joins the old "Title 2" with the new "Title 1", before names alone are asked.
    pair(saySame);
    pair([](const Object &a, const Object &b) { return a.kind == b.kind && a.name == b.name && a.look.shape->id() == b.look.shape->id(); });
    pair([](const Object &a, const Object &b) { return a.kind == b.kind && a.name == b.name; });
    int highest = -1;
    for (Object &object : m_to.objects) {
        // Walking up the later side, the partners' indexes must rise as well. Partners 0, 2, 1
        // reveal a change at the last one, as 1 is less than the highest so far, 2.
        m_changesOrder |= object.other >= 0 && object.other < highest;
        highest = qMax(highest, object.other);
        Object *from = object.other >= 0 ? &m_from.objects[size_t(object.other)] : nullptr;
        // Compares the pixels. Such an object needs one picture on its way and no mixing, and its
        // frame is already a good measure of its movement.
        object.isUnchanged = from && from->look.picture == object.look.picture;
        if (from && !object.isUnchanged && !object.text.isEmpty() && from->text == object.text)
            moveByInk(&from->look, &object.look);
        const IKBlipAtom *picture = from ? from->look.shape->picID() : nullptr;
        if (picture && !object.isUnchanged && drawing::isSameBlip(picture, object.look.shape->picID()))
            moveByPicture(from, &object);
    }
}

/// The shorter way round, degrees.
static double turnBetween(double before, double after)
{
    const double turn = std::fmod(after - before, 360);
    // From 350 to 10 degrees the difference is -340, which becomes 20; from 10 to 350 it is 340
    // and becomes -20.
    return turn > 180 ? turn - 360 : turn < -180 ? turn + 360 : turn;
}

/// From where a shape is to where it has gone a part of the way to another one.
static QTransform wayTo(const SlideMoment::Shape &end, const SlideMoment::Shape &look, const QSizeF &page, double way)
{
    const auto scaled = [&](const QRectF &place) {
        return QRectF(place.x() * page.width(), place.y() * page.height(), place.width() * page.width(), place.height() * page.height());
    };
    // With way 0 the result leaves the look where it is; with way 1 it has the center, size and
    // rotation of the end.
    const QRectF own = scaled(look.place), target = scaled(end.place);
    const auto between = [way](double a, double b) { return a + way * (b - a); };
    // A side of half a unit or less, such as the height of a level line, isn't stretched, since
    // dividing by it would give huge factors. From 100 to 300, half of the way gives 2.
    const auto stretch = [&](double from, double to) { return from > 0.5 ? between(1, to / from) : 1; };
    QTransform t = QTransform::fromTranslate(between(own.center().x(), target.center().x()), between(own.center().y(), target.center().y()));
    // Sizes change along the shape's own sides.
    t.rotate(look.rotation + way * turnBetween(look.rotation, end.rotation));
    t.scale(stretch(own.width(), target.width()), stretch(own.height(), target.height()));
    // Undoes the look's own rotation, which is already in its pixels, before they are scaled; the
    // turn above then puts the rotation of the moment on.
    t.rotate(-look.rotation);
    return t.translate(-own.center().x(), -own.center().y());
}

static QRectF areaOf(const QImage &picture, const QPointF &corner)
{
    return { corner, QSizeF(picture.size()) / picture.devicePixelRatio() };
}

static void drawPicture(QPainter *painter, const QImage &picture, const QPointF &corner)
{
    // Large pictures would not keep up with the frames.
    constexpr int MostSmoothPixels = 400000;
    // Pixels that are merely shifted need no smoothing. A picture of 800 by 500 is already too
    // large for it.
    painter->setRenderHint(QPainter::SmoothPixmapTransform,
        painter->transform().type() > QTransform::TxTranslate && picture.width() * picture.height() < MostSmoothPixels);
    painter->drawImage(areaOf(picture, corner), picture); // without an area, pixels larger than a unit would be drawn as one
}

/// All that is seen of it on the page, alone. area: of the page.
static QImage drawnAlone(const SlideMoment::Shape &look, const QTransform &way, const QRect &area, double ratio)
{
    QImage image((QSizeF(area.size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
    image.setDevicePixelRatio(ratio);
    image.fill(0);
    QPainter alone(&image);
    // The shift comes first, so that the way after it still works in coordinates of the page.
    alone.translate(-area.topLeft());
    alone.setTransform(way, true);
    // What can be seen through is never there twice.
    alone.setCompositionMode(QPainter::CompositionMode_Source);
    // The wide picture goes beneath, and the other one replaces its pixels instead of being
    // blended with them.
    drawPicture(&alone, look.wide, look.wideCorner);
    drawPicture(&alone, look.picture, look.corner);
    return image;
}

/// Null when it has no dashes, or more to show than its form: words, or what a group does to it.
static const VynIndividualShape *dashedForm(const SlideMoment::Shape &look)
{
    const bool isAlone = !look.isText && !look.shape->isChildShape() && !(look.shape->textFrame() && look.shape->textFrame()->hasText());
    const auto *shape = isAlone ? dynamic_cast<const VynIndividualShape *>(look.shape) : nullptr;
    const bool isDashed = shape && shape->outlineFetcher().isVisible() && !drawing::outlinePen(shape->outlineFetcher()).dashPattern().isEmpty();
    const bool isPlain = isDashed && !shape->picID() && !shape->effectsFetcher().hasVisibleEffect() && shape->Shape3DFetcher().isNull();
    return isPlain ? shape : nullptr;
}

/// Dashes that were stretched would smear: they are drawn anew for each size.
class DashedWay {
public:
    DashedWay(const SlideMoment::Shape &from, const SlideMoment::Shape &to, const QSizeF &page, double t)
        : m_from(dashedForm(from))
        , m_to(dashedForm(to))
    {
        // Without two matching forms the area stays empty and the forms may be null, so isValid()
        // must be asked before the rest is used.
        if (!isValid())
            return;
        // Units of the painter for one twip: a page 960 wide of a slide 19200 twips wide gives
        // 0.05.
        const double unit = page.width() / slideSize(m_to->getSlideBase()->getPresentation()).width();
        const auto between = [t](const QPointF &a, const QPointF &b) { return a + t * (b - a); };
        const auto onPage = [&page](const QPointF &point) { return QPointF(point.x() * page.width(), point.y() * page.height()); };
        const QPointF center = onPage(between(from.place.center(), to.place.center()));
        const QPointF corner = onPage(between(from.place.bottomRight() - from.place.topLeft(), to.place.bottomRight() - to.place.topLeft())) / unit;
        m_size = { corner.x(), corner.y() };
        m_place.translate(center.x(), center.y());
        m_place.rotate(from.rotation + t * turnBetween(from.rotation, to.rotation));
        // A negative scale mirrors around the center, because the shift by half the size, which is
        // applied before it, has put the middle of the form at zero.
        m_place.scale(m_to->horizontalFlipped() ? -unit : unit, m_to->verticalFlipped() ? -unit : unit);
        m_place.translate(-corner.x() / 2, -corner.y() / 2);
        // The wider reach of both outlines is used, so that both pictures have the same area and
        // can be mixed pixel by pixel.
        const double reach = std::max(drawing::outlineReach(m_from->outlineFetcher()), drawing::outlineReach(m_to->outlineFetcher()));
        m_area = (m_place.mapRect(QRectF(QPointF(), m_size).adjusted(-reach, -reach, reach, reach)) & QRectF(QPointF(), page)).toAlignedRect();
    }
    /// Lines that begin at another corner have no size between.
    bool isValid() const
    {
        return m_from && m_to && m_from->horizontalFlipped() == m_to->horizontalFlipped() && m_from->verticalFlipped() == m_to->verticalFlipped();
    }
    QRect area() const { return m_area; }
    QImage from(double ratio) const { return drawn(*m_from, ratio); }
    QImage to(double ratio) const { return drawn(*m_to, ratio); }

private:
    QImage drawn(const VynIndividualShape &shape, double ratio) const
    {
        constexpr int64_t Most = 200000; // of each picture on the way
        Budget budget(Most);
        const Budget::Use measured(&budget);
        QImage image((QSizeF(m_area.size()) * ratio).toSize(), QImage::Format_ARGB32_Premultiplied);
        image.setDevicePixelRatio(ratio);
        image.fill(0);
        QPainter painter(&image);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.translate(-m_area.topLeft());
        painter.setTransform(m_place, true);
        drawing::FillArea area;
        area.rect = { {}, m_size };
        // The path is computed in EMU for the size of this moment and brought back to twips. Both
        // forms are drawn at that same size, so their edges meet while their fills and outlines
        // are mixed.
        drawPathItems(&painter, formOf(&shape).paths(m_size * EmuPerTwip, {}, 1 / EmuPerTwip), shape.fillFetcher(), area, shape.outlineFetcher());
        return image;
    }

    const VynIndividualShape *m_from, *m_to;
    QSizeF m_size; ///< twips
    QTransform m_place; ///< from there to the page
    QRect m_area;
};

static QRect areaOn(const QSizeF &page, const SlideMoment::Shape &look, const QTransform &way)
{
    return (way.mapRect(areaOf(look.picture, look.corner) | areaOf(look.wide, look.wideCorner)) & QRectF(QPointF(), page)).toAlignedRect();
}

static void draw(QPainter *painter, const SlideMoment::Shape &look, const QSizeF &page, double opacity, const QTransform &way = {})
{
    const QRect area = areaOn(page, look, way);
    // Opacities below zero are expected here: paintOrdered() gives them for things that have gone
    // or haven't come yet.
    if (opacity <= 0 || area.isEmpty())
        return;
    painter->save();
    painter->setOpacity(painter->opacity() * opacity);
    // A single picture can be painted directly. Two that overlap are joined first, or the wide one
    // would show through the other when both are translucent.
    if (look.wide.isNull()) {
        painter->setTransform(way, true);
        drawPicture(painter, look.picture, look.corner);
    } else {
        painter->drawImage(area.topLeft(), drawnAlone(look, way, area, painter->device()->devicePixelRatioF()));
    }
    painter->restore();
}

// The object must be one of m_to that has a partner: its other is used as an index without a test.
void SlideMorph::drawMoving(QPainter *painter, const Object &object, const QSizeF &page, double t) const
{
    const SlideMoment::Shape &from = m_from.objects[size_t(object.other)].look, &to = object.look;
    // Both ways lead to the same spot. From 100 to 300 wide at t = 0.25, the old look is stretched
    // by 1.5 and the new one by 0.5, and both are 150 wide.
    const QTransform there = wayTo(to, from, page, t), back = wayTo(from, to, page, 1 - t);
    if (object.isUnchanged)
        return draw(painter, to, page, 1, back);
    const QRectF &before = m_from.objects[size_t(object.other)].frame, &after = object.frame;
    const auto between = [t](double a, double b) { return a + t * (b - a); };
    const QRectF frame(between(before.x(), after.x()) * page.width(), between(before.y(), after.y()) * page.height(),
        between(before.width(), after.width()) * page.width(), between(before.height(), after.height()) * page.height());
    const DashedWay dashed(from, to, page, t);
    QRect place = dashed.isValid() ? dashed.area() : areaOn(page, from, there) | areaOn(page, to, back);
    if (!frame.isEmpty())
        place &= frame.toAlignedRect();
    if (place.isEmpty())
        return;
    const double ratio = painter->device()->devicePixelRatioF();
    const QImage old = dashed.isValid() ? dashed.from(ratio) : drawnAlone(from, there, place, ratio);
    const QImage coming = dashed.isValid() ? dashed.to(ratio) : drawnAlone(to, back, place, ratio);
    QImage both = old;
    QPainter mixed(&both);
    mixed.setCompositionMode(QPainter::CompositionMode_Source);
    // Source with an opacity gives t of the new and 1 - t of the old pixel. Where both are opaque
    // the sum stays opaque; painting one over the other at half strength would leave 75 percent
    // and let the ground through.
    mixed.setOpacity(t);
    mixed.drawImage(QPoint(), coming);
    if (!frame.isEmpty()) {
        // Each has parts that the other lacks.
        mixed.setCompositionMode(QPainter::CompositionMode_DestinationOver);
        // A part that just one picture has was thinned by the mixing, to 1 - t or t. Laying both
        // beneath fills it up again, while pixels that are already opaque stay as they are.
        mixed.setOpacity(1);
        mixed.drawImage(QPoint(), old);
        mixed.drawImage(QPoint(), coming);
    }
    mixed.end();
    painter->drawImage(place.topLeft(), both);
}

/// order: the side where things lie above each other as wanted.
void SlideMorph::paintOrdered(QPainter *painter, const QSize &page, double t, const Side &order) const
{
    // Also sets the pixels of the image that paint() makes for the second order, which have no
    // defined value before.
    painter->fillRect(QRect(QPoint(), page), Qt::black);
    painter->drawImage(QPoint(), m_from.ground);
    painter->setOpacity(t);
    painter->drawImage(QPoint(), m_to.ground);
    painter->setOpacity(1);
    // What fades away has gone in the middle, what comes begins there.
    const bool isLeaving = &order == &m_from;
    // What has no partner is painted from the side that gives the order. At t = 0.25 a leaving
    // thing has an opacity of 0.5, at 0.75 a coming one has the same, and at 0.5 both are gone.
    for (const Object &object : order.objects) {
        if (object.other < 0)
            draw(painter, object.look, page, isLeaving ? 1 - 2 * t : 2 * t - 1);
        else
            drawMoving(painter, isLeaving ? m_to.objects[size_t(object.other)] : object, page, t);
    }
}

void SlideMorph::paint(QPainter *painter, const QRect &place, double progress) const
{
    // Begins and ends slowly: 0.25 becomes 0.156, while 0, 0.5 and 1 stay. The progress is
    // expected to lie between 0 and 1.
    const double t = progress * progress * (3 - 2 * progress);
    painter->save();
    painter->setClipRect(place, Qt::IntersectClip);
    painter->translate(place.topLeft());
    paintOrdered(painter, place.size(), t, t < 0.5 ? m_from : m_to);
    // Nothing jumps before another thing.
    constexpr double Before = 0.3, After = 0.7;
    if (m_changesOrder && t > Before && t < After) {
        const double ratio = painter->device()->devicePixelRatioF();
        QImage other((QSizeF(place.size()) * ratio).toSize(), QImage::Format_RGB32);
        other.setDevicePixelRatio(ratio);
        QPainter alone(&other);
        paintOrdered(&alone, place.size(), t, t < 0.5 ? m_to : m_from);
        alone.end();
        // The second order comes in from 0 at t = 0.3 to a half at 0.5. There the sides change
        // their roles, and it goes back to 0 at 0.7. As both orders have equal weight in the
        // middle, the change can't be seen.
        painter->setOpacity((t < 0.5 ? t - Before : After - t) / (After - Before));
        painter->drawImage(QPoint(), other);
    }
    painter->restore();
}
