/*
 * Keeps the words of placeholders readable and clear of the shapes that people placed, when a
 * slide gets another design. A WordPlaces is made before the change and notes where words lie,
 * what they touch and what they stand on; after the change its keep methods measure again, compare
 * and move or realign the placeholders, or push down what was below them. of() carries the notes
 * over to a copy of the slide. The free functions tell places chosen by hand from those of the
 * design and measure words in EMU on the page.
 */
#include "vyn/model/design/word_places.h"

#include "core/base/units.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape_place.h"
#include "core/layer/visuals_for_now.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/layouts/drawn_on_pictures.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/fit_text.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_geometry.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/titles.h"

#include <algorithm>

using drawing::AbstractShape;

bool isFilled(const VynIndividualShape *place)
{
    // A picture placeholder counts whatever its form, another placeholder only if its form isn't a
    // plain rectangle.
    return place->isPlaceholder() && (place->placeholderType() == PlaceholderPicture || place->geometryFetcher().type() != drawing::ShapeRect);
}

bool fillsPlace(const VynIndividualShape *content)
{
    // Content with a form of its own doesn't take that of its place, unless the placeholder is one
    // for pictures.
    return isFilled(content) && (content->placeholderType() == PlaceholderPicture || !content->hasGeometry2D());
}

/// Tables are as high as their rows, pictures and films as wide as their place or as high, or were so before they were cropped.
static bool isInPlace(const VynIndividualShape *shape, const drawing::Transform2D &usual)
{
    // One twip of tolerance for lengths. Points may differ by two, as their horizontal and
    // vertical distances are added up.
    constexpr double Little = EmuPerTwip;
    const QRectF place = shape->transform2D()->rect(), room = usual.rect();
    const auto isNear = [](const QPointF &a, const QPointF &b) { return (a - b).manhattanLength() <= 2 * Little; };
    // The height is left out: a table with more rows than its place has room for is still where
    // the design put it.
    if (shape->hasTable())
        return isNear(place.topLeft(), room.topLeft()) && std::abs(place.width() - room.width()) <= Little;
    const bool isPhoto = shape->isPicture() && !shape->hasMedia() && !shape->isOleObjectShape();
    // There, a frame of another form is one that people chose.
    if (isPhoto && fillsPlace(shape))
        return isNear(place.topLeft(), room.topLeft()) && isNear(place.bottomRight(), room.bottomRight()) && shape->transform2D()->rotation() == usual.rotation();
    const bool isFitted = isPhoto || shape->hasMedia() || shape->isOleObjectShape();
    const auto isAsLarge = [&room](const QSizeF &size) {
        return std::abs(size.width() - room.width()) <= Little || std::abs(size.height() - room.height()) <= Little;
    };
    // One matching side is enough, as the proportions are kept: in a room of 400 by 300, a centred
    // picture of 400 by 200 is in place. Cropped to 150 by 200 it matches neither side, but its
    // uncropped width of 400 still does.
    return isFitted && isNear(place.center(), room.center()) && shape->transform2D()->rotation() == usual.rotation()
        && (isAsLarge(place.size()) || isAsLarge(drawing::PictureCrop(shape).picture.size()));
}

bool isPlacedByHand(const VynIndividualShape *shape)
{
    // A shape without a transform of its own is never placed by hand. One that has its own but
    // follows no place always is, since there is nothing to compare it with. Texts have to equal
    // the usual place exactly, because isInPlace() accepts only tables, pictures, media and OLE
    // objects.
    const drawing::Transform2D *usual = shape->follow() ? shape->follow()->transform2DFetcher() : nullptr;
    return shape->hasTransform2D() && !(usual && (*usual == *shape->transform2D() || isInPlace(shape, *usual)));
}

void followDesignedPlaces(ISlideBase *slide, ISlideBase *source)
{
    const std::vector<VynIndividualShape *> own = slidePlaceholders(slide), before = slidePlaceholders(source);
    // Placeholders are paired by their position in the two lists, so both slides must have them in
    // the same order; those beyond the shorter list are left alone.
    for (size_t i = 0; i < std::min(own.size(), before.size()); ++i) {
        const VynIndividualShape *usual = own[i]->follow();
        // Only a place that merely repeated the design is dropped. Without a place to follow, the
        // shape would have none left, so it keeps its own then.
        if (before[i]->hasTransform2D() && before[i]->textFrame() && before[i]->textFrame()->hasText() && !isPlacedByHand(before[i]) && usual && usual->transform2DFetcher())
            own[i]->removeTransform2D();
    }
}

QRectF placeOfWords(AbstractShape *shape)
{
    drawing::AbstractTextframeVisual *visual = upToDateText(shape);
    if (!visual)
        return {};
    // The region is in the coordinates of the text and in twips. It is mapped to the page first
    // and then scaled to EMU, so for turned text this is the upright rectangle around it.
    const QRectF place = visual->calcTransFromCurrent2Root().mapRect(visual->calcTextRegion(nullptr, true, 0));
    return { place.topLeft() * EmuPerTwip, place.size() * EmuPerTwip };
}

/// How much of a place the shape covers; nothing where one sees through.
static QRectF coveredPart(const QRectF &place, AbstractShape *shape)
{
    const auto *single = dynamic_cast<VynIndividualShape *>(shape);
    // Without picture, graphic data or visible fill only the letters of a shape can be in the way,
    // not its empty box.
    if (single && !single->picID() && !single->hasGraphicData() && !single->fillFetcher().isVisible())
        return place & placeOfWords(shape);
    const QTransform toPage = drawing::ownToPage(*shape);
    QRectF covered;
    for (const QPainterPath &own : filledParts(*shape)) {
        const QPainterPath part = toPage.map(own);
        // The outline decides whether a part counts, its bounding box how much. A circle that has
        // only the corner of its box over the place covers nothing, but once it reaches the place
        // the whole overlap of the box is taken.
        if (part.intersects(place))
            covered |= place & part.boundingRect();
    }
    return covered;
}

bool areWordsHidden(AbstractShape *shape)
{
    const QRectF place = drawing::placeOf(*shape);
    const std::vector<AbstractShape *> others = collectSlideShapes(getSlideBase(shape), [&](AbstractShape *other) {
        // Placeholders with words count above or below this shape, as text on text can't be read
        // either way. Other shapes count only if they lie above it.
        const bool isInWay = other->isPlaceholder() ? hasContent(other) && !holdsObject(other) : other->getIndex() > shape->getIndex();
        return other != shape && isInWay && place.intersects(drawing::placeOf(*other));
    });
    // A shape with its own place is measured even if nothing is near, because its words may begin
    // above the top of the page, which counts as hidden too.
    if (others.empty() && !shape->hasTransform2D())
        return false; // measuring takes time
    const VisualsForNow measured(getSlideBase(shape)->getSlideLayer());
    const QRectF words = placeOfWords(shape);
    return words.top() < 0 || std::any_of(others.begin(), others.end(), [&words](AbstractShape *other) { return !coveredPart(words, other).isEmpty(); });
}

/// Of lines that follow the design.
static int alignmentOf(VynIndividualShape *shape)
{
    auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream());
    for (int i = 0; text && i < text->GetParaCount(); ++i) {
        zbase::tv_stdptr<KTextParaBase> para;
        int isInherited = 0;
        const int alignment = SUCCEEDED(text->GetCurTextPara(i, para.put(), nullptr)) ? int(para->GetPropA(Pap::Alignment, &isInherited, nullptr)) : 0;
        if (isInherited)
            return alignment;
    }
    // Also the answer when each paragraph has an alignment of its own; align() then changes no
    // paragraph.
    return TxAlignLeft;
}

/// Lines that follow the design stand at this side instead.
static void align(VynIndividualShape *shape, int alignment, drawing::TextAnchoringType anchor)
{
    auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream());
    zav::KPropertyBagRef side(getDefaultParaPropTable());
    side.set(Pap::Alignment, alignment);
    for (int i = 0; text && i < text->GetParaCount(); ++i) {
        zbase::tv_stdptr<KTextParaBase> para;
        TxBeanGCPRange range;
        int isInherited = 0;
        // GetPropA() has to run before isInherited is read, so the order of these tests matters.
        // Paragraphs with an alignment of their own keep it.
        if (SUCCEEDED(text->GetCurTextPara(i, para.put(), &range)) && int(para->GetPropA(Pap::Alignment, &isInherited, nullptr)) != alignment && isInherited)
            text->SetParaProp(range, side.get(), TxMerge, 0, 0);
    }
    if (shape->textFrame()->textAnchorType() != anchor)
        shape->textFrame()->setTextAnchorType(anchor);
}

WordPlaces::Shapes WordPlaces::touching(VynIndividualShape *words) const
{
    const QRectF place = placeOfWords(words);
    Shapes found;
    // Shapes that were deleted since have no parent and are passed over. A title placed by hand is
    // in this list itself and touches its own words, but before as well as after, so it doesn't
    // count as new.
    std::copy_if(m_placed.begin(), m_placed.end(), std::back_inserter(found),
        [&place](AbstractShape *other) { return other->getParent() && !coveredPart(place, other).isEmpty(); });
    return found;
}

std::vector<double> WordPlaces::grounds(VynIndividualShape *words) const
{
    const QRectF place = placeOfWords(words);
    std::vector<double> shares;
    for (AbstractShape *other : m_placed) {
        const QRectF common = other->getParent() ? coveredPart(place, other) : QRectF();
        // The share of the words that lies on the shape: of words 400 by 100, a picture under 300
        // by 100 has 0.75. Words without area have no common part and give 0 before the division.
        // There is one entry for each placed shape, removed ones too, so that indexes agree with
        // m_placed.
        shares.push_back(common.isEmpty() ? 0 : common.width() * common.height() / (place.width() * place.height()));
    }
    return shares;
}

WordPlaces::WordPlaces(ISlideBase *slide)
    : m_slide(slide)
    , m_placed(collectSlideShapes(slide, [followers = DrawnOnPictures(slide).placedByDesign()](AbstractShape *shape) {
        const VynIndividualShape *placeholder = asPlaceholder(shape);
        // What the design itself puts on pictures isn't placed by people. The binary search needs
        // those followers sorted.
        return placeholder ? isPlacedByHand(placeholder) : shape->hasTransform2D() && !std::binary_search(followers.begin(), followers.end(), shape);
    }))
{
    const VisualsForNow measured(slide->getSlideLayer());
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const bool isByHand = isPlacedByHand(shape);
        const drawing::Transform2D *place = shape->transform2DFetcher();
        if (!place || isHeaderFooterType(shape->placeholderType()) || shape->hasTable() || !shape->textFrame() || !shape->textFrame()->hasText())
            continue;
        // The shape may be in the list itself if it was placed by hand; it isn't an obstacle to
        // its own words.
        const size_t others = m_placed.size() - size_t(std::count(m_placed.begin(), m_placed.end(), shape));
        // Texts placed by hand stay where they are in another design, so only titles among them
        // are noted, for keepInside().
        if (isByHand && (!others || !isTitleType(shape->placeholderType())))
            continue;
        m_before.push_back({ shape, *place, isByHand, alignmentOf(shape), shape->textFrame()->textAnchorType(), {}, {}, {}, {} });
        // The place and alignment noted so far are enough for keepReadable(), which needs no other
        // shapes.
        if (!others)
            continue; // measuring takes time
        const QRectF words = placeOfWords(shape);
        m_before.back().words = words;
        m_before.back().touched = touching(shape);
        m_before.back().grounds = grounds(shape);
        std::copy_if(m_placed.begin(), m_placed.end(), std::back_inserter(m_before.back().below),
            [&](AbstractShape *other) { return !isByHand && drawing::placeOf(*other).top() >= words.bottom(); });
    }
}

WordPlaces WordPlaces::of(ISlideBase *copy, const QTransform &way) const
{
    const auto all = [](AbstractShape *) { return true; };
    const Shapes own = collectSlideShapes(m_slide, all), copies = collectSlideShapes(copy, all);
    // Shapes are matched by their position among those of the slide, so the noted ones must still
    // be on it and the copy must have the same order.
    const auto copyOf = [&](AbstractShape *shape) { return copies[size_t(std::find(own.begin(), own.end(), shape) - own.begin())]; };
    WordPlaces result(*this);
    result.m_slide = copy;
    // With different counts positions mean nothing. Without notes the keep methods change nothing.
    if (own.size() != copies.size())
        result.m_before.clear();
    for (Words &words : result.m_before) {
        words.shape = static_cast<VynIndividualShape *>(copyOf(words.shape));
        // If the way doubles lengths, a place at 100, 50 of 400 by 300 goes to 200, 100 with 800
        // by 600. Rotation stays, and so do the shares in grounds, since words and shapes grow
        // alike.
        const QRectF place = way.mapRect(words.place.rect());
        words.place.setOffset(place.topLeft());
        words.place.setExtents(place.size());
        words.words = way.mapRect(words.words);
        for (Shapes *shapes : { &words.touched, &words.below })
            std::transform(shapes->begin(), shapes->end(), shapes->begin(), copyOf);
    }
    if (!result.m_before.empty())
        std::transform(m_placed.begin(), m_placed.end(), result.m_placed.begin(), copyOf);
    return result;
}

void WordPlaces::keepReadable() const
{
    constexpr double Tiny = 0.5;
    for (const Words &words : m_before) {
        VynIndividualShape *shape = words.shape;
        const bool isTiny = shape->getParent() && !shape->hasTransform2D() && shape->textFrame()->fontScale() <= Tiny;
        const VynIndividualShape *place = isTiny ? shape->follow() : nullptr;
        const QSizeF size = words.place.extents();
        // Only a new place lower than the old one is worth replacing. Text at a scale of 0.4 whose
        // place shrank from 400 to 200 gets room for the old size; at 0.6 it stays as the design
        // has it.
        if (!place || !place->transform2DFetcher() || place->transform2DFetcher()->extents().height() >= size.height())
            continue;
        const QRectF room = roomFor(size, place);
        shape->setOffset(room.topLeft());
        shape->setExtents(room.size());
        fitText(shape);
    }
}

bool WordPlaces::isCovered(const Words &words) const
{
    const Shapes now = words.shape->getParent() ? touching(words.shape) : Shapes();
    // Only shapes that the words didn't touch before count: who put a title on a picture wants it
    // there.
    return std::any_of(now.begin(), now.end(),
        [&words](AbstractShape *shape) { return std::find(words.touched.begin(), words.touched.end(), shape) == words.touched.end(); });
}

bool WordPlaces::isHidden(const Words &words) const
{
    const Shapes now = words.shape->getParent() ? touching(words.shape) : Shapes();
    return std::any_of(now.begin(), now.end(), [&words](AbstractShape *shape) {
        // As in isCovered(), but a shape newly behind the words does no harm here.
        return shape->getIndex() > words.shape->getIndex() && std::find(words.touched.begin(), words.touched.end(), shape) == words.touched.end();
    });
}

bool WordPlaces::isOffGround(const Words &words) const
{
    constexpr double Most = 0.5, Little = 0.05;
    // A ground is a shape that had more than half of the words on it. Notes without measured
    // shares end here too, before the loop reads them by index.
    if (!words.shape->getParent() || std::none_of(words.grounds.begin(), words.grounds.end(), [](double share) { return share > Most; }))
        return false;
    const std::vector<double> now = grounds(words.shape);
    for (size_t i = 0; i < now.size(); ++i) {
        // From a share of 0.9, 0.86 is still on the ground and 0.84 isn't. A ground that was
        // deleted can't be lost.
        if (words.grounds[i] > Most && now[i] < words.grounds[i] - Little && m_placed[i]->getParent())
            return true;
    }
    return false;
}

void WordPlaces::goBack() const
{
    // All of them: one alone would lie on the others.
    for (const Words &words : m_before) {
        if (!words.shape->getParent() || words.isByHand)
            continue;
        words.shape->setTransform2D(words.place);
        fitText(words.shape);
        // The old place may not be enough, as the new design can align the text to another side.
        // Then the old alignment and anchor come back too.
        if (isCovered(words) || isOffGround(words))
            align(words.shape, words.alignment, words.anchor);
    }
}

/// Other letters may be larger, or stand at the other side: then they get the room that these words took.
void WordPlaces::keepInside(const Words &words) const
{
    VynIndividualShape *shape = words.shape;
    align(shape, words.alignment, words.anchor);
    // The steps go from the least change to the greatest and end as soon as nothing new is
    // touched. Turned titles get only the alignment, because the noted rectangle of words is
    // upright on the page and can't serve as their box.
    if (!isCovered(words) || words.place.rotation().value() != 0)
        return;
    // The insets are added so that the text area equals the old words: with insets of 10, words of
    // 400 by 100 need a box of 420 by 120.
    const QRectF room = words.words.marginsAdded(shape->textFrame()->textInset());
    shape->setOffset(room.topLeft());
    shape->setExtents(room.size());
    fitText(shape);
    if (!isCovered(words))
        return;
    shape->setTransform2D(words.place); // letters of titles get little smaller
    fitText(shape);
}

void WordPlaces::keepFree() const
{
    const VisualsForNow measured(m_slide->getSlideLayer());
    // Comes before the test for placed shapes, since letters can get tiny on a slide without them,
    // and before the checks below, since it moves texts.
    keepReadable();
    if (m_placed.empty())
        return;
    if (std::any_of(m_before.begin(), m_before.end(), [this](const Words &words) { return !words.isByHand && (isCovered(words) || isOffGround(words)); }))
        goBack();
    // Lists are long: in the same room their lines would lie on one another.
    for (const Words &words : m_before) {
        // Titles placed by hand are included here, though they don't send the others back above.
        if (isTitleType(words.shape->placeholderType()) && isCovered(words))
            keepInside(words);
    }
}

void WordPlaces::keepOnGround() const
{
    if (m_placed.empty())
        return;
    const VisualsForNow measured(m_slide->getSlideLayer());
    // Unlike keepFree(), this accepts words that now lie on top of another shape.
    if (std::any_of(m_before.begin(), m_before.end(), [this](const Words &words) { return !words.isByHand && (isHidden(words) || isOffGround(words)); }))
        goBack();
}

void WordPlaces::keepBelow() const
{
    if (std::all_of(m_before.begin(), m_before.end(), [](const Words &words) { return words.below.empty(); }))
        return;
    const VisualsForNow measured(m_slide->getSlideLayer());
    const double end = slideSize(m_slide->getPresentation()).height() * EmuPerTwip;
    for (const Words &words : m_before) {
        const QRectF place = placeOfWords(words.shape);
        double way = 0, room = end;
        for (AbstractShape *shape : words.below) {
            const QRectF now = drawing::placeOf(*shape);
            // Lines may lead to the words.
            if (!shape->isConnector() && now.left() < place.right() && place.left() < now.right())
                way = std::max(way, place.bottom() - now.top());
            room = std::min(room, end - now.bottom());
        }
        // The lowest shape must stay on the page: if words reach 50 into a shape but only 20 are
        // left under the lowest one, they move by 20. If one is beyond the end already, room is
        // negative and nothing moves.
        way = std::min(way, room);
        // They move by the same distance, connectors too, so that their arrangement stays. The
        // next words are compared with the places after this move.
        for (AbstractShape *shape : way > 0 ? words.below : Shapes())
            shape->setOffset(shape->offset() + QPointF(0, way));
    }
}
