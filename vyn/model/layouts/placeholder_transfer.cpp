/*
 * Moves a slide's contents from the places of one layout to those of another, and finds the layout
 * to move to. changeLayout is the core: it fixes inherited positions, applies the layout, pairs
 * contents and diagrams with the offered places and adds empty placeholders for what is left over.
 * changeSlideLayout and changeSlideDesign wrap it: they take down positions, looks and drawings
 * before the change and bring them back after it, so their order of steps matters. The matching
 * steps share one list of offered places, in which a used place becomes null instead of being
 * erased.
 */
#include "vyn/model/layouts/placeholder_transfer.h"

#include "core/base/budget.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/markup/element.h"
#include "core/smartart/diagram.h"
#include "core/store/raw_parts.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/grounds_for_now.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/design/word_places.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/kept_shapes.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/reading_side.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_visitor.h"
#include "vyn/model/slides/placeholder_matching.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/titles.h"

#include <QRectF>
#include <QRegularExpression>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>

using drawing::AbstractShape;

// ----------------------------------------------------------------------------------------------------------- selecting

template <class Test> static PlaceholderShapes placeholdersOf(ISlideBase *page, Test test)
{
    PlaceholderShapes found;
    for (AbstractShape *shape : collectSlideShapes(page, [](AbstractShape *s) { return s->isPlaceholder(); })) {
        // A placeholder of another class gives null here and is passed over, so the result never
        // holds a null entry.
        auto *placeholder = dynamic_cast<VynIndividualShape *>(shape);
        if (placeholder && test(placeholder->placeholderType()))
            found.push_back(placeholder);
    }
    return found;
}

// Appends to out without clearing it. Titles count as contents here; only headers, footers and
// their like are left out, which is why countPlaces can take everything that isn't a title for a
// content.
void collectContentPlaceholders(ISlideBase *page, PlaceholderShapes &out)
{
    const PlaceholderShapes found =
        placeholdersOf(page, [](PlaceholderType type) { return !isHeaderFooterType(type); });
    out.insert(out.end(), found.begin(), found.end());
}

// ------------------------------------------------------------------------------------------------------------ matching

bool isSamePlaceholder(const VynIndividualShape *a, const VynIndividualShape *b, bool compareIndex)
{
    // A number on one side only is no contradiction: then the types alone decide. With
    // compareIndex, body 1 and body 2 differ, while body 1 and a body without a number are the
    // same.
    const Placeholder &first = a->placeholderValue(), &second = b->placeholderValue();
    return first.type() == second.type()
        && (!compareIndex || !first.hasIndex() || !second.hasIndex() || first.index() == second.index());
}

static bool isTitle(const VynIndividualShape *shape)
{
    return isTitleType(shape->placeholderType());
}

static bool areTitles(const VynIndividualShape *a, const VynIndividualShape *b)
{
    return isTitle(a) && isTitle(b);
}

// Places for texts aren't among these: a body or subtitle never gets a picture, table or chart by
// way of canPlaceIntoPlaceholder.
static bool takesObjects(const VynIndividualShape *placeholder)
{
    const PlaceholderType type = placeholder->placeholderType();
    return type == PlaceholderObject || type == PlaceholderChart || type == PlaceholderTable || type == PlaceholderPicture
        || type == PlaceholderMedia || type == PlaceholderDiagram;
}

// The loosest of the tests, so the matching functions ask it last. Only a title gets into a place
// for titles, but a title without an object may also end in a body, subtitle or object place when
// no title place is free. An object place takes both texts and objects.
bool canPlaceIntoPlaceholder(VynIndividualShape *content, const VynIndividualShape *placeholder)
{
    const PlaceholderType type = placeholder->placeholderType();
    if (areTitles(content, placeholder))
        return true;
    return holdsObject(content) ? takesObjects(placeholder) : type == PlaceholderBody || type == PlaceholderSubtitle || type == PlaceholderObject;
}

/// Layouts that name a place for charts mean the slide's chart, whatever other places could hold it.
static bool isPlaceForKind(const VynIndividualShape *content, const VynIndividualShape *placeholder)
{
    // A medium can be a picture as well, so it is kept out of the places for pictures and goes to
    // those for media.
    switch (placeholder->placeholderType()) {
    case PlaceholderChart: return content->hasChart();
    case PlaceholderTable: return content->hasTable();
    case PlaceholderMedia: return content->hasMedia();
    case PlaceholderPicture: return content->isPicture() && !content->hasMedia();
    default: return false;
    }
}

// Pairs in four passes from strict to loose, each over all places before the next begins, so that
// a loose match can't take a place from a better one. Where a chart matches no place by type and
// number, the third pass gives it the chart place even if a free object place is listed first.
// Afterwards the used places are null, matched holds the placed contents, and candidates keeps the
// rest in their order.
void matchShapesToPlaceholders(
    PlaceholderShapes &placeholders, PlaceholderShapes &matched, PlaceholderShapes &candidates, bool compareIndex)
{
    const auto match = [&](auto fits) {
        for (VynIndividualShape *&placeholder : placeholders) {
            // For a place used in an earlier pass the test is false for each candidate, so it is
            // skipped without touching the null pointer.
            const auto found = std::find_if(candidates.begin(), candidates.end(),
                [&](VynIndividualShape *shape) { return placeholder && fits(shape, placeholder); });
            if (found == candidates.end())
                continue;
            applyPlaceholderToShape(*found, placeholder);
            matched.push_back(*found);
            // This ends the life of found, so the shape has to be given its place and noted in
            // matched before.
            candidates.erase(found);
            placeholder = nullptr;
        }
    };
    match(
        [compareIndex](auto *shape, auto *placeholder) { return isSamePlaceholder(shape, placeholder, compareIndex); });
    match(areTitles);
    match(isPlaceForKind);
    match(canPlaceIntoPlaceholder);
}

/// In the middle, and no larger than there is room.
static QRectF fitted(const QSizeF &size, const QRectF &room, bool grows)
{
    // Without an extent there is no proportion to keep, so the whole room is taken.
    if (size.isEmpty())
        return room;
    // With 400 x 300 in a room of 800 x 800, the size stays as it is unless grows is set, which
    // makes it 800 x 600. With 1600 x 1200 it becomes 800 x 600 either way.
    const bool fits = size.width() <= room.width() && size.height() <= room.height();
    QRectF place(QPointF(), fits && !grows ? size : size.scaled(room.size(), Qt::KeepAspectRatio));
    place.moveCenter(room.center());
    return place;
}

/// What people cropped away leaves its room free, as long as there is room for it.
static QRectF fitted(const drawing::PictureCrop &crop, const QRectF &room)
{
    // The union of the visible frame and the whole picture is the size with nothing hidden. A
    // frame of 200 x 100 over a picture of 400 x 100 in a room of 800 x 400 gives the factor
    // min(2, 4) = 2, so the frame becomes 400 x 200 in the middle. If the union is larger than the
    // room by more than a twip, the frame alone is scaled to the room and no space is left for the
    // hidden part.
    const QSizeF whole = (crop.frame | crop.picture).size();
    if (whole.isEmpty() || whole.width() > room.width() + EmuPerTwip || whole.height() > room.height() + EmuPerTwip)
        return fitted(crop.frame.size(), room, true);
    QRectF place(QPointF(), crop.frame.size() * std::min(room.width() / whole.width(), room.height() / whole.height()));
    place.moveCenter(room.center());
    return place;
}

/// Where people cut something off, it isn't to come back.
static bool canFill(const VynIndividualShape *content)
{
    // A picture that is cut already passes only if fillsPlace holds for it; filling gives the
    // picture a new frame, which would undo a cut that people made themselves.
    return content->isPicture() && !content->hasMedia() && !content->isOleObjectShape()
        && (fillsPlace(content) || content->picture().sourceRectangle().isNull());
}

// Differences below this count as none, so that rounding doesn't make an even cut look uneven.
constexpr double LittleCut = 0.001;

/// As places cut, and people who want another form.
static bool isCutEvenly(const VynIndividualShape *content)
{
    // Even means the same amount on opposite sides and along one direction only. Left and right
    // 0.1 with top and bottom 0 is even; 0.1 on all four sides isn't, nor is a picture without a
    // cut.
    const drawing::RelativeRectangle hidden = content->isPicture() && fillsPlace(content) ? content->picture().sourceRectangle() : drawing::RelativeRectangle();
    return !hidden.isNull() && std::abs(hidden.left - hidden.right) < LittleCut && std::abs(hidden.top - hidden.bottom) < LittleCut
        && (std::abs(hidden.left) < LittleCut || std::abs(hidden.top) < LittleCut);
}

// Tells a cut that follows from the form of the place from one that people made. The content has
// to follow its old place still, so changeLayout asks before it applies the new layout. Without an
// even cut or a place with a position the answer is no.
bool isCutByPlace(const VynIndividualShape *content)
{
    const drawing::Transform2D *place = isCutEvenly(content) && content->follow() ? content->follow()->transform2DFetcher() : nullptr;
    if (!place)
        return false;
    // People who crop give it another form; those who squeeze it leave the cut as it was.
    const QSizeF room = place->extents(), frame = placeOf(*content).size();
    drawing::Fill filling = content->picture();
    const drawing::RelativeRectangle hidden = filling.sourceRectangle();
    // Cuts the fill anew for the place, to compare the result with the cut that the content has.
    drawing::cropToCover(filling, room);
    const drawing::RelativeRectangle usual = filling.sourceRectangle();
    const bool isUsual = std::abs(hidden.left - usual.left) < 5 * LittleCut && std::abs(hidden.top - usual.top) < 5 * LittleCut;
    // The second half compares the proportions of frame and place to within 1%, multiplied
    // crosswise so that nothing is divided by a height of zero. A frame of 400 x 300 fits a place
    // of 800 x 600, as 400 * 600 equals 300 * 800; a frame of 400 x 400 is off by 80000 where 2400
    // are allowed.
    return isUsual || std::abs(frame.width() * room.height() - frame.height() * room.width()) < 0.01 * frame.width() * room.height();
}

/// It goes where the layout has the place, also later.
static void fillPlace(VynIndividualShape *picture, const VynIndividualShape *place, drawing::PictureCrop crop)
{
    // A picture that follows the place needs no position of its own and inherits it. It gets a
    // copy only while it follows something else and the place has a position of its own to copy.
    if (place->hasTransform2D() && picture->follow() != place)
        picture->setTransform2D(*place->transform2D());
    else
        picture->removeTransform2D();
    // The frame is read only now, since the lines above have just changed where the picture lies.
    // crop still holds what was taken before that change.
    crop.takeFrame(placeOf(*picture));
    crop.store(picture);
}

// Marks a content whose layout has no place for it. moveShapesToSlideEdge and changeSlideDesign
// set it, isPlaceless looks for it, and the value of a new place overwrites it.
constexpr uint32_t NoIndex = 0xFFFFFFFF;

/// Its layout lost its place.
static bool isPlaceless(const VynIndividualShape *shape)
{
    return shape->placeholderValue().hasIndex() && shape->placeholderValue().index() == NoIndex;
}

/// Takes from the content what one of the layouts' places handed on when it was lost; colours that people chose stay.
static void returnLook(VynIndividualShape *content, ISlideBase *layout)
{
    // Which layout handed the look on isn't recorded, so the places of all layouts that follow the
    // same master are compared. Fill, outline and effects are judged one by one: an equal fill
    // goes even if the outline differs and stays.
    for (ISlideBase *each : layout && layout->getFollowedSlide() ? followingSlides(layout->getFollowedSlide()) : std::vector<ISlideBase *>()) {
        for (const VynIndividualShape *place : slidePlaceholders(each)) {
            if (place->hasFillProp() && content->hasFillProp() && place->fill() == content->fill())
                content->removeFill();
            if (place->hasOutlineProp() && content->hasOutlineProp() && place->outline() == content->outline())
                content->removeOutline();
            if (place->hasEffectsProp() && content->hasEffectsProp() && place->effects() == content->effects())
                content->removeEffects();
        }
    }
}

// The top, in EMU, of the higher one of footer and slide number, or the height of the page if
// neither counts. Only those in the lower half do: on a page 1000 high, a footer at 920 and a
// number at 940 give 920, while a footer at 30 changes nothing.
double startOfFooters(ISlideBase *layout)
{
    const double page = pageSize(layout).height() * EmuPerTwip;
    double start = page;
    for (const PlaceholderType type : { PlaceholderFooter, PlaceholderSlideNumber }) {
        const VynIndividualShape *footer = GetPlaceholderShape(layout, type);
        const double top = footer && footer->transform2DFetcher() ? footer->transform2DFetcher()->offset().y() : page;
        start = top > page / 2 ? std::min(start, top) : start;
    }
    return start;
}

// The place enlarged to the right and downwards for the content, up to the slide's right edge and
// the start of the footers, and never smaller than the place. A place of 400 x 50 at (100, 100) on
// a slide 960 wide with footers at 500 gives content of 1000 x 300 a room of 860 x 300. The
// placeholder must have a position, its own or an inherited one, since it isn't tested here.
QRectF roomFor(const QSizeF &content, const VynIndividualShape *placeholder)
{
    const QRectF place = placeholder->transform2DFetcher()->rect();
    ISlideBase *layout = placeholder->getSlideBase();
    const double right = slideSize(layout->getPresentation()).width() * EmuPerTwip;
    const QRectF room(place.topLeft(), content.boundedTo({ right - place.left(), startOfFooters(layout) - place.top() }).expandedTo(place.size()));
    PlaceholderShapes places;
    collectContentPlaceholders(placeholder->getSlideBase(), places);
    // All or nothing: if the larger room touches one more place, the original place is returned.
    // Places that overlap this one anyway don't count against it.
    const bool isFree = std::none_of(places.begin(), places.end(), [&](const VynIndividualShape *other) {
        // The placeholder itself and places without a position become an empty rectangle, which
        // intersects nothing.
        const QRectF taken = other != placeholder && other->transform2DFetcher() ? other->transform2DFetcher()->rect() : QRectF();
        return taken.intersects(room) && !taken.intersects(place);
    });
    return isFree ? room : place;
}

/// Designs whose texts grow may have a low place for them, where other contents would be a stamp.
static bool isTooLow(const VynIndividualShape *placeholder, const QSizeF &content)
{
    constexpr double MostSquashed = 3;
    // For content 300 high, a place of 99 is too low and one of 100 isn't. The placeholder must
    // have a position.
    return placeholder->transform2DFetcher()->rect().height() < content.height() / MostSquashed;
}

// Makes the content belong to the place. Texts give up their own position and inherit that of the
// layout, while objects get one written for them that suits their kind. The order matters: what
// depends on the former placeholder value is asked before the new one is set, and sizes are worked
// out before they are written.
void applyPlaceholderToShape(VynIndividualShape *content, const VynIndividualShape *placeholder)
{
    // It kept the look of the lost place only until it got another one.
    drawing::AbstractTextFrame *frame = isPlaceless(content) ? content->textFrame() : nullptr;
    auto *text = frame ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
    if (text && text->GetTextBoxStyles())
        text->SetTextBoxStyles(nullptr);
    if (frame && frame->testTextAnchorType())
        frame->resetTextAnchorType();
    // Only the plain rectangle goes; content with any other form keeps it.
    if (isPlaceless(content) && content->geometry2D().type() == drawing::ShapeRect)
        content->removeGeometry2D();
    // The last of the steps that need the mark for a lost place: setPlaceholderValue below
    // overwrites it, and isPlaceless would be false from then on.
    if (isPlaceless(content))
        returnLook(content, placeholder->getSlideBase());
    // An evenly cut picture that goes to a place it can't fill is shown whole again. Both answers
    // and the crop are taken here, while the content still has its former placeholder value.
    const bool fills = isFilled(placeholder) && canFill(content), isWholeAgain = !fills && isCutEvenly(content);
    const drawing::PictureCrop crop(content);
    Placeholder value;
    value.copyFrom(&placeholder->placeholderValue());
    content->setPlaceholderValue(value);
    if (!holdsObject(content)) {
        content->removeTransform2D();
        return;
    }
    // Without a valid position to go to, the object belongs to the new place but stays where it
    // lies.
    const drawing::Transform2D *room = placeholder->transform2DFetcher();
    if (!room || !room->isValid())
        return;
    if (fills)
        return fillPlace(content, placeholder, crop);
    // Normally the room of the place; for a place less than a third as high as the content, the
    // larger one from roomFor if that is free.
    QRectF place = room->rect();
    const bool isLow = isTooLow(placeholder, content->extents());
    if (isLow)
        place = roomFor(content->extents(), placeholder);
    // The first case that applies decides. Pictures made whole again grow to the room from their
    // uncut size; other pictures and videos grow with their crop; OLE objects and remaining media
    // only shrink. Tables, and whatever else goes to a low place, take the width but keep their
    // own height. The rest, such as charts, fill the area.
    if (isWholeAgain)
        place = fitted(crop.picture.size(), place, true);
    else if (content->isVideoShape() || (content->isPicture() && !content->hasMedia() && !content->isOleObjectShape()))
        place = fitted(crop, place);
    else if (content->isPicture() || content->hasMedia() || content->isOleObjectShape())
        place = fitted(content->extents(), place, false);
    else if (content->hasTable() || isLow)
        place.setHeight(content->extents().height()); // its rows know best
    content->setOffset(place.topLeft());
    content->setExtents(place.size());
    // Read anew from the content, so that the frame is the one just set. Picture and frame being
    // equal means that nothing is hidden; before setExtents this would store the old frame.
    if (isWholeAgain) {
        drawing::PictureCrop whole(content);
        whole.picture = whole.frame;
        whole.store(content);
    }
}

// -------------------------------------------------------------------------------------------------------------- places

PlaceholderShapes fixInheritedPlaceholderPositions(ISlideBase *slide)
{
    // Only shapes without a position of their own are returned. changeLayout needs to know them,
    // to let headers and footers inherit theirs again at the end.
    PlaceholderShapes fixed = placeholdersOf(slide, [](PlaceholderType) { return true; });
    fixed.erase(
        std::remove_if(fixed.begin(), fixed.end(), [](auto *shape) { return shape->hasTransform2D(); }), fixed.end());
    for (VynIndividualShape *shape : fixed)
        shape->synTransform2dData();
    return fixed;
}

// The place of a diagram is kept as raw markup of its group shape, not as a placeholder value, so
// it is read from the text. With type="dgm" and idx="13" it gives PlaceholderDiagram with index
// 13; any other type, or none, gives PlaceholderObject. Nothing is returned for shapes that aren't
// groups or lack that markup.
std::optional<Placeholder> placeOfDiagram(const AbstractShape *shape)
{
    const zav::RawParts::Part *markup = shape->isGroupShape() ? shape->rawParts().find(QStringLiteral("nvPr/ph"), QStringLiteral("ph")) : nullptr;
    if (!markup)
        return std::nullopt;
    const QByteArray said = markup->bytes->read();
    static const QRegularExpression index(QStringLiteral("\\bidx=\"(\\d+)\""));
    const QRegularExpressionMatch number = index.match(QString::fromUtf8(said));
    Placeholder place;
    place.setType(said.contains("type=\"dgm\"") ? PlaceholderDiagram : PlaceholderObject);
    if (number.hasMatch())
        place.setIndex(number.captured(1).toUInt());
    return place;
}

// The counterpart of placeOfDiagram. Only the diagram type is written out, so a place for charts
// or tables reads back as one for objects, with the same number.
void notePlaceOfDiagram(AbstractShape *diagram, const Placeholder &place)
{
    static const QString owner = QStringLiteral("nvPr/ph"), name = QStringLiteral("ph");
    xml::Element own("p:ph");
    if (place.hasIndex())
        own.set("idx", QString::number(place.index()));
    if (place.type() == PlaceholderDiagram)
        own.set("type", QStringLiteral("dgm"));
    zav::RawParts raw = diagram->rawParts();
    // The former note has to go first, or the diagram would carry two. raw is a copy, so nothing
    // changes on the diagram until setRawParts.
    raw.remove(owner, name);
    raw.append({ owner, name, QString(), zbase::byteSource(own.fragment()) });
    diagram->setRawParts(raw);
}

// Each shape in the result has a place noted, so callers may dereference placeOfDiagram for it
// without a test. They are group shapes, too, which the cast in fillPlace relies on.
static std::vector<AbstractShape *> placedDiagrams(ISlideBase *slide)
{
    return collectSlideShapes(slide, [](AbstractShape *shape) { return placeOfDiagram(shape).has_value(); });
}

// Stricter than isSamePlaceholder, as a missing number on either side means no, and the type plays
// no part.
static bool hasNumber(const VynIndividualShape *place, const Placeholder &wanted)
{
    return wanted.hasIndex() && place->placeholderValue().hasIndex() && place->placeholderValue().index() == wanted.index();
}

// Nothing changes if the place has no valid position or the diagram no size.
void fillPlace(AbstractShape *diagram, const VynIndividualShape *place)
{
    const drawing::Transform2D *room = place->transform2DFetcher();
    if (!room || !room->isValid() || !diagram->hasExtents())
        return;
    const bool isFluid = drawing::smartart::Diagram(static_cast<drawing::GroupShape *>(diagram)).isUnderstood();
    QRectF area = room->rect();
    if (isTooLow(place, diagram->extents())) {
        area = roomFor(diagram->extents(), place);
        area.setHeight(diagram->extents().height());
    }
    // A diagram that is understood takes the form of the area; one that isn't keeps its
    // proportions and is scaled to fit, in the middle.
    area = isFluid ? area : fitted(diagram->extents(), area, true);
    diagram->setOffset(area.topLeft());
    diagram->setExtents(area.size());
}

// A diagram lies in its place only if the number agrees and it covers the area of the layout's
// place. One that was moved, resized, or fitted to other proportions isn't found here, and
// changeSlideDesign then treats it as placed by hand. Without a layout the result is empty.
std::vector<std::pair<AbstractShape *, VynIndividualShape *>> diagramsInPlaces(ISlideBase *slide)
{
    std::vector<std::pair<AbstractShape *, VynIndividualShape *>> found;
    PlaceholderShapes places;
    if (ISlideBase *layout = slide->getFollowedSlide())
        collectContentPlaceholders(layout, places);
    for (AbstractShape *diagram : placedDiagrams(slide)) {
        const QRectF area(diagram->offset(), diagram->extents());
        for (VynIndividualShape *place : places) {
            if (hasNumber(place, *placeOfDiagram(diagram)) && place->transform2DFetcher() && place->transform2DFetcher()->rect() == area)
                found.emplace_back(diagram, place);
        }
    }
    return found;
}

// Gives each diagram the first free place for objects, with compareIndex only one with its own
// number. What found a place leaves diagrams, and the place becomes null in places. changeLayout
// calls it twice: by number before the other contents choose, and without numbers for what they
// left over.
static void placeDiagrams(std::vector<AbstractShape *> &diagrams, PlaceholderShapes &places, bool compareIndex)
{
    const auto isPlaced = [&](AbstractShape *diagram) {
        const Placeholder former = *placeOfDiagram(diagram);
        const auto place = std::find_if(places.begin(), places.end(), [&](const VynIndividualShape *offered) {
            return offered && takesObjects(offered) && (!compareIndex || hasNumber(offered, former));
        });
        if (place == places.end())
            return false;
        // The diagram takes over the number and type of its new place, by which the next change of
        // layout will look for it.
        notePlaceOfDiagram(diagram, (*place)->placeholderValue());
        fillPlace(diagram, *place);
        *place = nullptr;
        return true;
    };
    diagrams.erase(std::remove_if(diagrams.begin(), diagrams.end(), isPlaced), diagrams.end());
}

/// What a page's diagrams stand for: each the place with its number, or one that takes diagrams where the layout lacks that.
static PlaceholderShapes takenByDiagrams(ISlideBase *slide, const PlaceholderShapes &placeholders)
{
    PlaceholderShapes taken, known;
    if (ISlideBase *layout = slide->getFollowedSlide())
        collectContentPlaceholders(layout, known);
    for (const AbstractShape *diagram : placedDiagrams(slide)) {
        const Placeholder place = *placeOfDiagram(diagram);
        // Takes the first place that fits and that no earlier diagram has, and says whether there
        // was one. Null entries are places already used.
        const auto take = [&](auto fits) {
            const auto found = std::find_if(placeholders.begin(), placeholders.end(), [&](VynIndividualShape *offered) {
                return offered && fits(offered->placeholderValue()) && std::find(taken.begin(), taken.end(), offered) == taken.end();
            });
            if (found != placeholders.end())
                taken.push_back(*found);
            return found != placeholders.end();
        };
        const auto isSame = [&](const Placeholder &offered) { return place.hasIndex() && offered.hasIndex() && offered.index() == place.index(); };
        // The chain stops at the first yes. If the layout knows the number but the place isn't
        // free any more, nothing is taken: the diagram has its place, only not among the offered
        // ones. Only if the layout lacks the number does the first free place for objects or
        // diagrams count as taken. Diagram 13 on a layout with 1 and 14 thus stands for the first
        // of these that takes objects or diagrams.
        take(isSame) || std::any_of(known.begin(), known.end(), [&](const VynIndividualShape *shape) { return isSame(shape->placeholderValue()); })
            || take([](const Placeholder &offered) { return offered.type() == PlaceholderObject || offered.type() == PlaceholderDiagram; });
    }
    return taken;
}

// Adds an empty placeholder for each offered place that is still free. Null entries have their
// content already, and those that diagrams stand for would otherwise appear empty beside them.
void insertPlaceholderCopies(ISlideBase *slide, const PlaceholderShapes &placeholders)
{
    const PlaceholderShapes taken = takenByDiagrams(slide, placeholders);
    for (size_t i = 0; i < placeholders.size(); ++i) {
        if (!placeholders[i] || std::find(taken.begin(), taken.end(), placeholders[i]) != taken.end())
            continue;
        // In the order of the layout, as far as the slide has enough shapes: the fourth place on a
        // slide with one shape goes to position 1 instead of 3.
        const int position = qMin(int(i), slide->getShapeTree()->childCount());
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide, position);
        Placeholder value;
        value.copyFrom(&placeholders[i]->placeholderValue());
        shape->setPlaceholderValue(value);
        // What the layout forbids holds for its slides.
        for (unsigned lock = drawing::LockGroup; lock <= drawing::LockChangeType; lock <<= 1) {
            if (placeholders[i]->testLock(drawing::ShapeLock(lock)))
                shape->setLock(drawing::ShapeLock(lock), true);
        }
        if (!isFakeTextFrameSp(shape)) {
            shape->makeTextFrame();
            takeLookOfPrompt(shape);
        }
    }
}

/// Where the design has its contents: beside them lie its ornaments.
static std::pair<double, double> sideEdges(ISlideBase *slide)
{
    // The edges are those of the area around all contents of the master. If it has none, or the
    // slide follows no layout with a master, they are the left and right edge of the slide, or
    // both 0 if its width can't be had.
    ISlideBase *layout = slide->getFollowedSlide();
    ISlideBase *master = layout ? layout->getFollowedSlide() : nullptr;
    PlaceholderShapes places;
    if (master)
        collectContentPlaceholders(master, places);
    float width = 0;
    IPageSetup *setup = slide->getPresentation()->pageSetup();
    if (places.empty() && setup && SUCCEEDED(setup->getSlideWidth(&width)))
        return { 0, width * EmuPerTwip };
    QRectF area;
    for (const VynIndividualShape *place : places)
        area |= QRectF(place->offset(), place->extents());
    return { area.left(), area.right() };
}

// Marks the shapes as placeless and moves them to the nearer edge; their height on the slide
// stays. With edges at 100 and 900, a shape at 600 that is 200 wide has 100 free on the right and
// 500 on the left, so it goes to 700. With equal distances it goes to the left.
void moveShapesToSlideEdge(ISlideBase *slide, const PlaceholderShapes &shapes)
{
    const auto [start, end] = sideEdges(slide);
    for (VynIndividualShape *shape : shapes) {
        shape->setPlaceHolderIndex(NoIndex);
        const double left = shape->offset().x(), width = shape->extents().width();
        shape->setOffset({ end - (left + width) < left - start ? end - width : start, shape->offset().y() });
    }
}

// -------------------------------------------------------------------------------------------------------------- change

/// As the layout lists their places: the left column stays the left one, whichever came first on the slide.
static void sortByPlace(ISlide *slide, PlaceholderShapes &contents)
{
    // Has to run before the new layout is applied, because follow() must still give the places of
    // the old one. Contents without a place there compare as the end and come last, in their
    // former order.
    PlaceholderShapes places;
    if (ISlideBase *layout = slide->getFollowedSlide())
        collectContentPlaceholders(layout, places);
    const auto position = [&places](VynIndividualShape *shape) { return std::find(places.begin(), places.end(), shape->follow()); };
    std::stable_sort(contents.begin(), contents.end(),
        [&position](VynIndividualShape *a, VynIndividualShape *b) { return position(a) < position(b); });
}

/// The same within a design, whose places lie alike in all layouts: the nearest ones of a kind belong together.
static void matchNearest(PlaceholderShapes &places, PlaceholderShapes &candidates, bool compareIndex)
{
    constexpr double Alike = 5 * EmuPerPoint; // both columns are as far from the middle: the first one goes there
    const auto match = [&](auto fits) {
        // Each round looks for the closest pair of all, gives the content that place and starts
        // again, so a near pair is never broken up by one that is merely listed earlier. It ends
        // when no pair fits any more. Distances are measured from where the contents lie, so they
        // need their old positions as explicit ones.
        for (;;) {
            double least = 0;
            VynIndividualShape **nearest = nullptr, **content = nullptr;
            for (VynIndividualShape *&place : places) {
                for (VynIndividualShape *&shape : candidates) {
                    if (!place || !place->transform2DFetcher() || !fits(shape, place))
                        continue;
                    const QPointF way = drawing::placeOf(*shape).center() - place->transform2DFetcher()->rect().center();
                    const double length = std::hypot(way.x(), way.y());
                    // A later pair has to be closer by more than Alike. After a distance of 100
                    // points, one of 97 changes nothing and one of 94 wins.
                    if (!nearest || length < least - Alike)
                        least = length, nearest = &place, content = &shape;
                }
            }
            if (!nearest)
                return;
            applyPlaceholderToShape(*content, *nearest);
            *nearest = nullptr;
            // content points into the vector itself, so the difference to its start is the index.
            // It is invalid after this line, and is found anew in the next round.
            candidates.erase(candidates.begin() + (content - candidates.data()));
        }
    };
    // Without numbers, a place for texts may be for the contents, as in old decks, or for a caption.
    match([compareIndex](auto *shape, auto *place) {
        // If numbers can't be trusted, a place for texts isn't given away in this pass even to a
        // content of its type; it waits for the last pass, where the distance decides.
        return areTitles(shape, place) || ((compareIndex || place->placeholderType() == PlaceholderObject) && isSamePlaceholder(shape, place, compareIndex));
    });
    match(isPlaceForKind);
    match(canPlaceIntoPlaceholder);
}

/// Layouts often count their places in their own way: the second column of one is the first column of another, below a heading.
static bool areNumberedAlike(ISlideBase *a, ISlideBase *b)
{
    // False as soon as one number stands for different types, such as 1 for contents here and for
    // a text there. Places without numbers don't count, and layouts that have no number in common
    // are alike.
    PlaceholderShapes first, second;
    collectContentPlaceholders(a, first);
    collectContentPlaceholders(b, second);
    return std::none_of(first.begin(), first.end(), [&second](const VynIndividualShape *place) {
        return std::any_of(second.begin(), second.end(), [place](const VynIndividualShape *other) {
            return hasNumber(other, place->placeholderValue()) && !isSamePlaceholder(place, other, false);
        });
    });
}

/// Other programs write several places of a kind without a number: slides would find the first one alone.
static void numberPlaces(ISlideBase *layout)
{
    for (VynIndividualShape *place : placeholdersOf(layout, [](PlaceholderType type) { return !isHeaderFooterType(type) && !isTitleType(type); })) {
        // Where several places look the same, the search gives one of them, which keeps its value;
        // each other one gets a number. The free number is asked for each time, after the one
        // before has been set, so that no two get the same.
        const VynIndividualShape *found = findMatchingPlaceholder(layout, place->placeholderValue(), PlaceholderSearch::Strict);
        if (found && found != place)
            place->setPlaceHolderIndex(freeLayoutIndex(layout));
    }
}

// Repairs contents whose type and number name no place in the layout: they get the value of the
// first free place that can hold them. Unlike applyPlaceholderToShape, this leaves position and
// look alone. Contents marked as placeless are meant to be so and stay.
void findPlaces(ISlideBase *slide)
{
    ISlideBase *layout = slide->getFollowedSlide();
    if (!layout)
        return;
    const auto placeOf = [layout](const VynIndividualShape *shape) { return findMatchingPlaceholder(layout, shape->placeholderValue(), PlaceholderSearch::Strict); };
    PlaceholderShapes contents, places;
    collectContentPlaceholders(slide, contents);
    // Those in order come first and the lost ones from here on, both in their former order. With
    // none lost, the layout isn't touched.
    const auto lost = std::stable_partition(contents.begin(), contents.end(), [&](const VynIndividualShape *shape) { return isPlaceless(shape) || placeOf(shape); });
    if (lost == contents.end())
        return;
    numberPlaces(layout);
    collectContentPlaceholders(layout, places);
    // Places in use have to go before any are given out, or two contents would share one. A
    // placeless content may have none; then nothing is erased.
    for (auto known = contents.begin(); known != lost; ++known)
        places.erase(std::remove(places.begin(), places.end(), placeOf(*known)), places.end());
    for (auto shape = lost; shape != contents.end(); ++shape) {
        const auto place = std::find_if(places.begin(), places.end(), [shape](const VynIndividualShape *each) { return canPlaceIntoPlaceholder(*shape, each); });
        if (place == places.end())
            continue;
        Placeholder value;
        value.copyFrom(&(*place)->placeholderValue());
        (*shape)->setPlaceholderValue(value);
        // Each place is given once. A lost content for which none is left keeps its old value.
        places.erase(place);
    }
}

/// left: what found no placeholder. It still lies where it was.
static HRESULT changeLayout(ISlide *slide, ISlideLayout *layout, PlaceholderShapes &left)
{
    if (!slide || !layout)
        return E_INVALIDARG;
    // Numbers come first, since the contents and empty placeholders below take over the values of
    // these places.
    numberPlaces(layout);
    leaveReadingSide(slide);
    // Empty placeholders aren't to claim a place before the real contents; insertPlaceholderCopies
    // makes new ones for what stays free.
    removeEmptyPlaceholders(slide);
    // What stays without a placeholder is to stay where it was.
    const PlaceholderShapes fixed = fixInheritedPlaceholderPositions(slide);
    PlaceholderShapes offered, matched;
    collectContentPlaceholders(slide, left);
    sortByPlace(slide, left);
    // Once the place is another one, nobody can tell who cut a photo. What people cut off isn't to come back.
    for (VynIndividualShape *shape : left) {
        if (isCutEvenly(shape) && !isCutByPlace(shape))
            shape->setPlaceholderType(PlaceholderObject);
    }
    collectContentPlaceholders(layout, offered);
    // Asked before applyLayout, after which the slide follows the new layout. Two layouts are of
    // one design if they follow the same master.
    ISlideBase *former = slide->getFollowedSlide();
    const bool isSameDesign = former && former->getFollowedSlide() == layout->getFollowedSlide();
    // Between designs the numbers are always compared. Within one design the positions help as
    // well, so numbers are ignored as soon as one of them means different things in the two
    // layouts.
    const bool areNumbersKnown = !isSameDesign || areNumberedAlike(former, layout);
    const HRESULT hr = slide->applyLayout(layout);
    if (FAILED(hr))
        return hr;
    std::vector<AbstractShape *> diagrams = placedDiagrams(slide);
    if (areNumbersKnown)
        placeDiagrams(diagrams, offered, true);
    if (isSameDesign)
        matchNearest(offered, left, areNumbersKnown);
    else
        matchShapesToPlaceholders(offered, matched, left, true);
    // Diagrams whose number the layout lacks get what the other contents left over. Only then are
    // the empty placeholders made, from the places that are still not null.
    placeDiagrams(diagrams, offered, false);
    insertPlaceholderCopies(slide, offered);
    // Layouts may number theirs in other ways. The master's are for those without one, and may be white on white elsewhere.
    for (VynIndividualShape *shape : placeholdersOf(slide, isHeaderFooterType)) {
        const VynIndividualShape *followed = shape->follow(), *place = GetPlaceholderShape(layout, shape->placeholderType());
        // Skipped if the layout has no such place or the shape follows one of its places already.
        // The others take over the value of the layout's place, so that they find that instead of
        // the master's.
        if (!place || (followed && followed->getSlideBase() == layout))
            continue;
        Placeholder value;
        value.copyFrom(&place->placeholderValue());
        shape->setPlaceholderValue(value);
    }
    // Headers and footers were fixed only for the time of the change and inherit again. Without
    // anything to follow they keep the written position, as they would have none otherwise.
    for (VynIndividualShape *shape : fixed) {
        if (isHeaderFooterType(shape->placeholderType()) && shape->follow())
            shape->removeTransform2D();
    }
    return hr;
}

/// Where a content was, with what is seen of its picture.
struct PlacedContent {
    // Not owned: the shape may have left the slide in the meantime, so changeSlideDesign asks for
    // its parent before putting it back.
    AbstractShape *shape;
    drawing::Transform2D place;
    drawing::Fill picture;

    // Placeholders may inherit their position, so that is fetched along the chain; other shapes
    // need one of their own. Either is dereferenced, so callers must make sure that there is one.
    explicit PlacedContent(AbstractShape *shape)
        : shape(shape)
        , place(shape->isPlaceholder() ? *asPlaceholder(shape)->transform2DFetcher() : *shape->transform2D())
        , picture(shape->picture())
    {
    }
    // Writes the position to the shape itself, also where it was inherited before: from then on it
    // no longer follows the layout. A picture gets back its former fill with the cut, which a new
    // place may have changed.
    void putBack() const
    {
        if (shape->hasTable()) { // the columns went along
            shape->setExtents(place.extents());
            shape->setOffset(place.offset());
        }
        shape->setTransform2D(place);
        if (shape->isPicture())
            shape->setPicture(picture);
    }
};

/// Layouts with fewer places leave something where it was, and people put pictures beside their words: no content is to grow
/// over the one or below the other.
static void keepApart(const std::vector<PlacedContent> &contents, const PlaceholderShapes &left, const DrawnOnPictures &drawn)
{
    for (const PlacedContent &content : contents) {
        const auto isCovered = [&](const VynIndividualShape *other) {
            // It may have been brought back onto the page meanwhile.
            const auto known = std::find_if(contents.begin(), contents.end(), [other](const PlacedContent &each) { return each.shape == other; });
            const QRectF place = drawing::placeOf(*other), before = known == contents.end() ? place : known->place.rect();
            // Overlaps that were there before are accepted; only a new one sends the content back.
            // For another content that is known, its place before the change counts, not where it
            // was moved since.
            return drawing::placeOf(*content.shape).intersects(place) && !content.place.rect().intersects(before);
        };
        // What lies in left isn't put back itself: it is what the others have to keep clear of.
        if (!std::count(left.begin(), left.end(), content.shape) && std::any_of(left.begin(), left.end(), isCovered))
            content.putBack();
    }
    // Comes after the first round, so that the drawings follow the final places of the contents
    // put back there, and before the second, which asks what covers the words.
    drawn.follow();
    for (const PlacedContent &content : contents) {
        if (!content.shape->isPlaceholder() || holdsObject(content.shape) || std::count(left.begin(), left.end(), content.shape))
            continue;
        // Hidden words are tried in their old place first. If they are hidden there as well, the
        // text loses its own position and goes back to the place of the layout.
        if (areWordsHidden(content.shape))
            content.putBack();
        if (content.shape->hasTransform2D() && areWordsHidden(content.shape))
            static_cast<VynIndividualShape *>(content.shape)->removeTransform2D(); // no better there
    }
}

// Everything that describes the old state is taken down before changeLayout, since shapes follow
// other places and may lie elsewhere after it. The steps after it run only if it succeeded.
HRESULT changeSlideLayout(ISlide *slide, ISlideLayout *layout)
{
    std::vector<PlacedContent> contents;
    for (VynIndividualShape *shape : placeholdersOf(slide, [](PlaceholderType type) { return !isHeaderFooterType(type); })) {
        // A text whose words are hidden already isn't noted: putting it back there would gain
        // nothing.
        if (hasContent(shape) && shape->transform2DFetcher() && (holdsObject(shape) || !areWordsHidden(shape)))
            contents.emplace_back(shape);
    }
    for (AbstractShape *diagram : placedDiagrams(slide)) {
        if (diagram->hasTransform2D())
            contents.emplace_back(diagram);
    }
    const DrawnOnPictures drawn(slide);
    ISlideBase *former = slide->getFollowedSlide();
    // layout may still be null here; changeLayout is what refuses it.
    const bool isOtherDesign = former && layout && former->getFollowedSlide() != layout->getFollowedSlide();
    const ThemeLook look = themeLook(slide);
    // Those of one design may be dark and white, too.
    const SlideGrounds grounds(former && former != layout ? std::vector<ISlide *> { slide } : std::vector<ISlide *>());
    std::vector<std::pair<VynIndividualShape *, VynIndividualShape *>> places;
    // Which place each shape follows now has to be noted here, because follow() answers for the
    // new layout later. Those that lost their place earlier have no look to take over.
    for (VynIndividualShape *shape : placeholdersOf(slide, [](PlaceholderType) { return true; })) {
        if (shape->follow() && !isPlaceless(shape))
            places.emplace_back(shape, shape->follow());
    }
    PlaceholderShapes left;
    const HRESULT hr = changeLayout(slide, layout, left);
    if (FAILED(hr))
        return hr;
    // Small captions and headings don't become points of a list.
    for (const auto &[shape, place] : places) {
        if (std::count(left.begin(), left.end(), shape))
            handOnLook(place, shape);
    }
    takeReadingSide(slide);
    // Before keepApart, which measures against where the leftover contents finally lie.
    moveShapesToSlideEdge(slide, left);
    keepApart(contents, left, drawn);
    fitPlaceholders(slide);
    if (isOtherDesign)
        followDesign(slide, look);
    grounds.keepWordsSeen();
    return hr;
}

/// How many titles and how many contents these are.
static std::pair<int, int> countPlaces(const PlaceholderShapes &shapes)
{
    // Expects a list from collectContentPlaceholders: without null entries, which isTitle would
    // dereference, and without headers or footers, which would count as contents.
    const int titles = int(std::count_if(shapes.begin(), shapes.end(), isTitle));
    return { titles, int(shapes.size()) - titles };
}

/// The first layout with room for all that the slide shows and one content more. Null without one.
static ISlideLayout *layoutWithOneMore(ISlide *slide)
{
    auto *now = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
    auto *master = now ? dynamic_cast<IMaster *>(now->getFollowedSlide()) : nullptr;
    PlaceholderShapes shown;
    collectContentPlaceholders(slide, shown);
    // Titles are counted before the empty placeholders are dropped, contents after it: an empty
    // title still needs its place, an empty content doesn't.
    const int titles = countPlaces(shown).first;
    shown.erase(std::remove_if(shown.begin(), shown.end(), [](VynIndividualShape *shape) { return !hasContent(shape); }), shown.end());
    // A slide with a title and one picture asks for { 1, 2 }. The numbers have to agree exactly,
    // so a layout with three contents isn't taken.
    const std::pair wanted(titles, countPlaces(shown).second + 1);
    for (int i = 0; master && i < master->followLayoutCount(); ++i) {
        ISlideLayout *layout = master->followLayout(i);
        PlaceholderShapes offered;
        collectContentPlaceholders(layout, offered);
        const bool takesObject = std::any_of(offered.begin(), offered.end(),
            [](const VynIndividualShape *place) { return place->placeholderType() == PlaceholderObject; });
        if (takesObject && countPlaces(offered) == wanted)
            return layout;
    }
    return nullptr;
}

// Turns a free object into a placeholder and changes to a layout with one more place for it.
// S_FALSE means that nothing was changed: no slide, a placeholder already, or no such layout. It
// counts as success for SUCCEEDED, so callers who need to know must compare.
HRESULT takeLayoutFor(VynIndividualShape *object)
{
    auto *slide = dynamic_cast<ISlide *>(getSlideBase(object));
    // Looked for before the object becomes a placeholder. Afterwards it would be counted among the
    // contents itself, and the search would ask for two more.
    ISlideLayout *layout = slide && !object->isPlaceholder() ? layoutWithOneMore(slide) : nullptr;
    if (!layout)
        return S_FALSE;
    Placeholder place;
    place.setType(PlaceholderObject);
    object->setPlaceholderValue(place);
    return changeSlideLayout(slide, layout);
}

// Only slides whose placeholders hold an object get another layout. With texts alone, or without a
// fitting layout, it returns S_FALSE and leaves the slide as it is.
HRESULT takeLayoutForText(ISlide *slide)
{
    PlaceholderShapes shown;
    collectContentPlaceholders(slide, shown);
    ISlideLayout *layout = std::any_of(shown.begin(), shown.end(), holdsObject) ? layoutWithOneMore(slide) : nullptr;
    return layout ? changeSlideLayout(slide, layout) : S_FALSE;
}

static std::pair<int, int> placesOf(ISlideLayout *layout)
{
    PlaceholderShapes places;
    collectContentPlaceholders(layout, places);
    return countPlaces(places);
}

/// Null when the master has none.
static ISlideLayout *findLayoutOfType(IMaster *master, int type)
{
    // Scripts and old files know types that today's masters have under another one. Designs of strangers may not say what
    // a layout is for: there its titles and other places tell.
    static constexpr struct {
        // type is what is asked for, alike what is tried next. places are the titles and contents
        // that a layout must have if its own type says nothing; for title only and blank this is
        // all that the row adds.
        int type, alike;
        std::pair<int, int> places;
    } kAlike[] = { { vyLayoutText, vyLayoutObject, { 1, 1 } }, { vyLayoutObject, vyLayoutText, { 1, 1 } },
        { vyLayoutTwoColumnText, vyLayoutTwoObjects, { 1, 2 } }, { vyLayoutTwoObjects, vyLayoutTwoColumnText, { 1, 2 } },
        { vyLayoutTitleOnly, vyLayoutTitleOnly, { 1, 0 } }, { vyLayoutBlank, vyLayoutBlank, { 0, 0 } } };
    const std::vector<ISlideLayout *> layouts = layoutsOf(master);
    const auto find = [&layouts](int wanted) -> ISlideLayout * {
        const auto found = std::find_if(layouts.begin(), layouts.end(), [wanted](ISlideLayout *layout) { return layout->slideLayoutType() == wanted; });
        return found == layouts.end() ? nullptr : *found;
    };
    // Four attempts, each only if the one before found nothing: the type itself, the type alike, a
    // custom layout with the right places, and at last whatever lies at the usual position.
    ISlideLayout *found = find(type);
    const auto row = std::find_if(std::begin(kAlike), std::end(kAlike), [type](const auto &own) { return own.type == type; });
    const bool isKnown = row != std::end(kAlike);
    if (!found && isKnown)
        found = find(row->alike);
    // From its usual position on: a title slide often has the same places as one for contents.
    const int usual = defaultLayoutPosition(type, master), count = int(layouts.size());
    for (int i = 0; !found && isKnown && i < count; ++i) {
        // Goes once round: with 5 layouts and the usual position 3, the order is 3, 4, 0, 1, 2.
        ISlideLayout *layout = layouts[size_t((usual + i) % count)];
        if (layout->slideLayoutType() == LayoutCustom && placesOf(layout) == row->places)
            found = layout;
    }
    // For a type in the table, the layout at the usual position must at least have as many titles;
    // for other types the position alone decides.
    if (!found && usual >= 0 && usual < count && (!isKnown || placesOf(layouts[size_t(usual)]).first == row->places.first))
        found = layouts[size_t(usual)];
    return found;
}

// Unlike findLayoutOfType, this may change the master: a missing layout is created in it.
ISlideLayout *layoutOfType(IMaster *master, int type)
{
    ISlideLayout *found = findLayoutOfType(master, type);
    return found ? found : CreateFollowLayout(master, type);
}

static ISlideLayout *counterpart(IMaster *master, ISlideLayout *layout)
{
    ISlideLayout *match = master->findMatchLayout(layout);
    if (match || layout->slideLayoutType() == LayoutCustom)
        return match;
    match = findLayoutOfType(master, layout->slideLayoutType());
    const auto there = placesOf(match), here = placesOf(layout);
    // The layout found by type has to offer at least as many titles and contents. Where a slide
    // has { 1, 3 } and the other master only { 1, 2 }, null lets the caller take the slide's own
    // layout along.
    return there.first >= here.first && there.second >= here.second ? match : nullptr;
}

/// Of several layouts with one counterpart, that of its name has it, or else the first.
static bool isTaken(ISlideLayout *match, IMaster *master, ISlideLayout *layout)
{
    auto *own = dynamic_cast<IMaster *>(layout->getFollowedSlide());
    if (!own || pageName(layout) == pageName(match))
        return false;
    bool isBefore = true;
    for (ISlideLayout *other : layoutsOf(own)) {
        // True for the layouts listed before this one, false from itself on. Those before it win
        // by order, those after it only by having the name of the match. With two layouts sharing
        // a match that has neither name, the first gets it and the second finds it taken.
        isBefore = isBefore && other != layout;
        if (other != layout && (isBefore || pageName(other) == pageName(match)) && counterpart(master, other) == match)
            return true;
    }
    return false;
}

// Null asks the caller to bring the layout itself along. Layouts without drawings of their own may
// share one counterpart.
ISlideLayout *layoutLike(IMaster *master, ISlideLayout *layout)
{
    ISlideLayout *match = counterpart(master, layout);
    const auto isDrawn = [](AbstractShape *shape) { return shape->isUserDrawn() && !shape->isPlaceholder(); };
    // What people drew on each of them would lie one on the other.
    return match && !collectSlideShapes(layout, isDrawn).empty() && isTaken(match, master, layout) ? nullptr : match;
}

// Stricter than layoutLike: the match must also have the same name, and a layout without a name
// has no version.
ISlideLayout *versionOfLayout(IMaster *master, ISlideLayout *layout)
{
    ISlideLayout *match = master->findMatchLayout(layout);
    return match && !pageName(layout).isEmpty() && pageName(match) == pageName(layout) ? match : nullptr;
}

// The slide takes over a layout of another master. What must survive is taken down first,
// changeLayout does the change, and then placed contents, drawings, footers, look and text sizes
// are restored on top of it, in that order, as later steps judge the result of the earlier ones.
static HRESULT changeSlideDesign(ISlide *slide, ISlideLayout *match)
{
    auto *layout = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
    double timeToFit = MomentToFit::Seconds;
    const MomentToFit moment(&timeToFit);
    const KeptShapes kept(slide);
    const ThemeLook look = themeLook(slide);
    const WordPlaces words(slide);
    const DrawnOnPictures drawn(slide);
    const TextRooms rooms(slide);
    const FooterLooks footers(slide);
    // What people placed by hand stays there.
    std::vector<PlacedContent> placed;
    for (VynIndividualShape *shape : placeholdersOf(slide, [](PlaceholderType) { return true; })) {
        if (isPlacedByHand(shape))
            placed.emplace_back(shape);
    }
    // What people took off the slide stays away: they put something else there.
    PlaceholderShapes had, offered, now;
    collectContentPlaceholders(slide, had);
    // Without a layout the slide is compared with itself, so that no title or content counts as
    // taken away.
    collectContentPlaceholders(layout ? layout : static_cast<ISlideBase *>(slide), offered);
    const auto inPlaces = diagramsInPlaces(slide);
    for (AbstractShape *diagram : placedDiagrams(slide)) {
        // A diagram exactly in its place is to move with the layout; any other lies where people
        // wanted it and is put back later.
        const bool isInPlace = std::any_of(inPlaces.begin(), inPlaces.end(), [diagram](const auto &each) { return each.first == diagram; });
        if (!isInPlace && diagram->hasTransform2D())
            placed.emplace_back(diagram);
    }
    // How many places of the old layout the slide doesn't use. If it offers one title and two
    // contents and the slide has one of each, one content is gone; a diagram standing for the
    // second place makes that none.
    int goneTitles = countPlaces(offered).first - countPlaces(had).first;
    int goneContents = countPlaces(offered).second - countPlaces(had).second - int(takenByDiagrams(slide, offered).size());
    PlaceholderShapes left, shrinking = placeholdersOf(slide, [](PlaceholderType) { return true; });
    const auto shrinks = [](VynIndividualShape *shape) { return hasContent(shape) && shape->textFrame() && shape->textFrame()->autoFit() == drawing::TextAutoFit::ShrinkText; };
    shrinking.erase(std::remove_if(shrinking.begin(), shrinking.end(), std::not_fn(shrinks)), shrinking.end());
    keepTextFit(slide);
    const HRESULT hr = changeLayout(slide, match, left);
    // Texts that shrank before and now let the shape grow instead are set back to shrinking. A
    // shape without a parent isn't on the slide any more.
    for (VynIndividualShape *shape : shrinking) {
        drawing::AbstractTextFrame *frame = shape->getParent() ? shape->textFrame() : nullptr;
        if (frame && frame->autoFit() == drawing::TextAutoFit::ShapeToText)
            frame->setAutoFit(drawing::TextAutoFit::ShrinkText);
    }
    // A title or text that the layout doesn't know lies where the master has it, also on the new one. Several texts stay side by side.
    const bool areSeveral = countPlaces(left).second > 1;
    for (VynIndividualShape *shape : left) {
        // Set before follow() is asked, whose answer may depend on the number.
        shape->setPlaceHolderIndex(NoIndex);
        // Several texts would all follow the same place of the master and lie one on the other, so
        // they keep their positions. Titles go there in any case.
        if (!shape->follow() || (!isTitle(shape) && areSeveral))
            continue;
        if (holdsObject(shape))
            applyPlaceholderToShape(shape, shape->follow()); // it keeps its form there
        else
            shape->removeTransform2D();
    }
    goneContents += countPlaces(left).second; // no empty place appears behind them
    for (const PlacedContent &content : placed) {
        if (content.shape->getParent())
            content.putBack();
    }
    drawn.follow();
    collectContentPlaceholders(slide, now);
    // From the end, so that the last empty places go first. now is a list of its own, so removing
    // shapes from the slide doesn't disturb the loop.
    for (auto shape = now.rbegin(); shape != now.rend(); ++shape) {
        // The counter changes only for empty placeholders. With goneContents at 1 and two empty
        // contents, the later one is removed and the earlier one stays; at zero or below nothing
        // is removed.
        if (!hasContent(*shape) && (isTitle(*shape) ? goneTitles : goneContents)-- > 0)
            slide->getShapeTree()->RemoveShape(*shape);
    }
    followSlideNumber(layout, slide, false);
    footers.follow();
    followDesign(slide, look);
    takeReadingSide(slide);
    rooms.keep();
    words.keepFree();
    if (layout)
        keepWordsSeen(slide, slide, layout);
    return hr;
}

// Objects get a position written even when they simply lie in their place, so having one doesn't
// mean that people moved them; isPlacedByHand decides that. Pictures that inherit their position
// are left out, as they follow by themselves.
bool isObjectInPlace(VynIndividualShape *shape)
{
    return holdsObject(shape) && shape->hasTransform2D() && shape->follow() && !isPlacedByHand(shape);
}

PlaceholderShapes objectsInPlaces(ISlideBase *slide)
{
    PlaceholderShapes found = slidePlaceholders(slide);
    found.erase(std::remove_if(found.begin(), found.end(), [](VynIndividualShape *shape) { return !isObjectInPlace(shape); }), found.end());
    return found;
}

// Places the objects of the copy anew by the layout that the copy follows, except where people had
// placed them. That is asked of the source, as its layout is the one its positions belong to.
void followPlaces(ISlideBase *source, ISlideBase *copy)
{
    const DrawnOnPictures drawn(copy);
    const PlaceholderShapes own = slidePlaceholders(source), copies = slidePlaceholders(copy);
    // The two lists belong together by position, so nothing is done if their lengths differ.
    for (size_t i = 0; i < own.size() && own.size() == copies.size(); ++i) {
        if (holdsObject(copies[i]) && copies[i]->hasTransform2D() && copies[i]->follow() && own[i]->follow() && !isPlacedByHand(own[i]))
            applyPlaceholderToShape(copies[i], copies[i]->follow());
    }
    drawn.follow();
}

// Returns S_FALSE if all slides follow the master already. It stops at the first failure, and with
// E_ABORT when the budget is used up; slides changed until then stay changed.
HRESULT changeSlideDesign(const std::vector<ISlide *> &slides, IMaster *master)
{
    if (!master)
        return E_INVALIDARG;
    // All are matched before the first copy comes in: it isn't the master's own, and lies elsewhere than those of other designs.
    std::map<ISlideLayout *, ISlideLayout *> matches;
    // One search for each layout, not for each slide. Slides without a layout share the null entry
    // and get the layout for contents.
    for (ISlide *slide : slides) {
        auto *layout = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
        if (!matches.count(layout))
            matches[layout] = layout ? layoutLike(master, layout) : layoutOfType(master, vyLayoutObject);
    }
    const OrderOfFigures figures(slides);
    const GroundsForNow grounds;
    HRESULT result = S_FALSE;
    for (ISlide *slide : slides) {
        Budget::rest();
        if (!Budget::take(1))
            return E_ABORT;
        auto *layout = dynamic_cast<ISlideLayout *>(slide->getFollowedSlide());
        if (layout && layout->getFollowedSlide() == master)
            continue;
        // A reference into the map: once a layout has been adopted, later slides with the same
        // layout find the copy here and don't bring in another.
        ISlideLayout *&match = matches[layout];
        zbase::tv_stdptr<ISlideLayout> copy;
        // A layout that people made goes along, and one that they gave more places: no other master knows these.
        if (!match && layout && SUCCEEDED(adoptLayout(master, layout, copy.put())))
            match = copy.get();
        const HRESULT hr = match ? changeSlideDesign(slide, match) : E_FAIL;
        if (FAILED(hr))
            return hr;
        result = S_OK;
    }
    figures.keep();
    return result;
}

HRESULT newSlide(IPresentation *presentation, int position, int layoutType, ISlide **out)
{
    if (!presentation || !out)
        return E_INVALIDARG;
    // At position 0 there is none before, so the slide that is first now serves as the model. In
    // an empty presentation this is null, and the first design is used.
    ISlide *before = presentation->slides()->item(qMax(0, position - 1));
    ISlideBase *followed = before ? before->getFollowedSlide() : nullptr;
    auto *master =
        dynamic_cast<IMaster *>(followed && followed->getFollowedSlide() ? followed->getFollowedSlide() : followed);
    if (!master)
        master = presentation->designs()->masterItem(0);
    // "Custom" means to go on like the slide before; what follows a title slide is none.
    auto *like = layoutType == LayoutCustom ? dynamic_cast<ISlideLayout *>(followed) : nullptr;
    // like is set only for LayoutCustom. After a slide with the first layout, the new one gets the
    // second, if there is one.
    if (like && like == master->followLayout(0) && master->followLayoutCount() > 1)
        like = master->followLayout(1);
    return newSlide(position, like ? like : master ? layoutOfType(master, layoutType) : nullptr, out);
}

HRESULT newSlide(int position, ISlideLayout *layout, ISlide **out)
{
    // A missing layout is a failure rather than a wrong argument, because the other newSlide
    // passes null when it finds no master.
    if (!layout || !out)
        return layout ? E_INVALIDARG : E_FAIL;
    ISlide *before = layout->getPresentation()->slides()->item(qMax(0, position - 1));
    HRESULT hr = layout->getPresentation()->slides()->insert(position, layout->getSlideLayer()->getSlideId(), out, 0);
    // Slides with colours of their own go on in them.
    const bool isSameDesign = before && before->getFollowedSlide() && before->getFollowedSlide()->getFollowedSlide() == layout->getFollowedSlide();
    // A copy, so that a later change of colours on one slide doesn't reach the other. Only within
    // one design, since the colours of another wouldn't belong to this one.
    if (SUCCEEDED(hr) && isSameDesign && before->getThemeOverride())
        hr = (*out)->setThemeOverride(new drawing::ThemeBaseStyles(*before->getThemeOverride()));
    // The slide is given its layout once more although it was inserted with it: this way it goes
    // through insertPlaceholderCopies and gets its empty placeholders.
    if (SUCCEEDED(hr))
        hr = changeSlideLayout(*out, layout);
    if (SUCCEEDED(hr))
        showHeadersFooters(*out);
    return hr;
}

void showHeadersFooters(ISlide *slide)
{
    // Stays 0 if the slide can't tell its type; it then counts as an ordinary slide unless 0 is
    // one of the two types below.
    int type = 0;
    slide->getLayoutType(&type);
    auto *layout = dynamic_cast<IMasterBase *>(slide->getFollowedSlide());
    const bool isTitle = type == vyLayoutTitle || type == vyLayoutSectionHeader;
    // Title slides and section headers get them only if the presentation asks for that.
    if (layout && (!isTitle || slide->getPresentation()->headerFooterOnTitleSlide()))
        AddHeadersFooters(slide, GetHeadersFooters(layout));
}
