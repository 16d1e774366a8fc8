/*
 * Checks that shapes drawn on a picture keep to the same point of it while the slide takes another
 * size, layout or design, or is copied to another deck. MapDeck sets up a slide with a picture in
 * its layout's place; draw() puts a shape there in parts of the visible picture, and country()
 * turns a shape's place back into parts of the whole one. Several tests compare country() before
 * and after a change, which works even when the picture was moved, scaled or cut differently;
 * others compare the places themselves.
 */
#include "vyn/model/layouts/drawn_on_pictures.h"

#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/shape_place.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/slide_reset.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"

#include <gtest/gtest.h>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

/// A slide with a map, in the place that its layout has for pictures.
struct MapDeck : TestPresentation {
    // The layout needs a place for an object or a picture, as map is used right after the loop.
    // Where it has several, the last one found gets the map, which leaves room for shapes to its
    // left in the layout with two objects.
    explicit MapDeck(int type)
    {
        KVynObjectCreator::newDefaultBlankDocument(document.get());
        master = document->designs()->masterItem(0);
        const TestStep step(*this);
        newSlide(0, layoutOfType(master, type), slide.put());
        for (VynIndividualShape *place : slidePlaceholders(slide.get())) {
            if (place->placeholderType() == PlaceholderObject || place->placeholderType() == PlaceholderPicture)
                map = place;
        }
        map->setPicture(bluePicture(map, { 1200, 700 }));
        // The same 12:7 as the picture, set before the place of the layout is applied to the
        // shape.
        map->setExtents({ 12e5, 7e5 });
        applyPlaceholderToShape(map, map->follow());
    }
    /// parts: of what is seen of the map.
    VynIndividualShape *draw(const QRectF &parts, drawing::PresetShapeType form = drawing::ShapeEllipse)
    {
        const TestStep step(*this);
        // With a map that is seen 1000 wide, x = 0.45 starts 450 right of its left edge. Negative
        // parts, or ones above 1, lie beside the map.
        const QRectF seen = drawing::placeOf(*map);
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide.get());
        shape->setGeometry2D(drawing::Geometry2D(form));
        shape->setOffset(seen.topLeft() + QPointF(parts.x() * seen.width(), parts.y() * seen.height()));
        shape->setExtents({ parts.width() * seen.width(), parts.height() * seen.height() });
        return shape;
    }
    /// Which part of the whole map the shape covers.
    QRectF country(const AbstractShape *shape) const
    {
        const QRectF seen = drawing::placeOf(*map), own = drawing::placeOf(*shape);
        const drawing::RelativeRectangle cut = map->picture().sourceRectangle();
        // What one unit on the slide is worth in parts of the whole map. With 0.1 cut off left and
        // right and 800 units seen, x is 0.8 / 800 = 0.001, so a shape 400 right of the visible
        // edge begins at 0.1 + 0.4 = 0.5, the middle of the whole.
        const double x = (1 - cut.left - cut.right) / seen.width(), y = (1 - cut.top - cut.bottom) / seen.height();
        return { cut.left + (own.x() - seen.x()) * x, cut.top + (own.y() - seen.y()) * y, own.width() * x, own.height() * y };
    }
    void takeLayout(int type)
    {
        const TestStep step(*this);
        EXPECT_EQ(S_OK, changeSlideLayout(slide.get(), layoutOfType(master, type)));
    }
    void reset()
    {
        const TestStep step(*this);
        EXPECT_EQ(S_OK, resetSlide(slide.get()));
    }
    void becomeNarrow()
    {
        const TestStep step(*this);
        // The height stays and the width becomes 4/3 of it: slides of 16:9 go from 16 to 12, which
        // is the 0.75 that a test below counts on.
        const QSizeF size = slideSize(document.get());
        EXPECT_EQ(S_OK, resizeSlides(document.get(), { size.height() * 4 / 3, size.height() }, ScaleSlideMode::EnsureFit));
    }
    // The other design is a copy of the deck's own, in which only the place for the map is moved
    // and resized. A difference in the result thus comes from that place.
    void takeOtherDesign()
    {
        const TestStep step(*this);
        tv_stdptr<IMaster> other;
        ASSERT_EQ(S_OK, copyMaster(master, document.get(), -1, other.put()));
        for (VynIndividualShape *place : slidePlaceholders(layoutLike(other.get(), static_cast<ISlideLayout *>(slide->getFollowedSlide())))) {
            if (place->placeholderType() != map->follow()->placeholderType())
                continue;
            place->setOffset({ 1e6, 2e6 });
            place->setExtents({ 5e6, 2e6 });
        }
        ASSERT_EQ(S_OK, changeSlideDesign({ slide.get() }, other.get()));
    }
    void changeItsLayout()
    {
        const TestStep step(*this);
        // Told before offset and extents are set, while the old place can still be read.
        map->follow()->notifyModelChanging(ChangeHint::Anchor);
        map->follow()->setOffset({ 1e6, 2e6 });
        map->follow()->setExtents({ 5e6, 2e6 });
    }

    IMaster *master;
    tv_stdptr<ISlide> slide;
    // draw() and country() measure from this shape; the test with copies points it to the copied
    // picture.
    VynIndividualShape *map = nullptr;
};

void expectNear(const QRectF &a, const QRectF &b, const std::string &what)
{
    // In parts of the whole map: 0.002 of its 1200 pixels are 2.4 pixels.
    constexpr double Little = 0.002;
    EXPECT_NEAR(a.x(), b.x(), Little) << what;
    EXPECT_NEAR(a.y(), b.y(), Little) << what;
    EXPECT_NEAR(a.width(), b.width(), Little) << what;
    EXPECT_NEAR(a.height(), b.height(), Little) << what;
}

// Run by two tests, each time on a new deck. The name ends up in the message of a failed check.
const struct {
    const char *name;
    void (*change)(MapDeck &);
} kChanges[] = {
    { "narrow slides", [](MapDeck &deck) { deck.becomeNarrow(); } },
    { "two contents", [](MapDeck &deck) { deck.takeLayout(vyLayoutTwoObjects); } },
    { "comparison", [](MapDeck &deck) { deck.takeLayout(vyLayoutComparison); } },
    { "other design", [](MapDeck &deck) { deck.takeOtherDesign(); } },
    { "changed layout", [](MapDeck &deck) { deck.changeItsLayout(); } },
    { "lost place", [](MapDeck &deck) { deck.takeLayout(vyLayoutTitleOnly); } },
    { "reset without a place", [](MapDeck &deck) { deck.takeLayout(vyLayoutTitleOnly), deck.reset(); } },
};

}

// The picture with caption is the case in which the map is cut, so there country() has to count in
// the parts that aren't seen.
TEST(DrawnOnPictures, hotSpotsStayOnTheirCountries)
{
    for (const int type : { vyLayoutObject, vyLayoutPictureWithCaption }) {
        for (const auto &[name, change] : kChanges) {
            const std::string what = name + std::string(type == vyLayoutObject ? "" : ", cut map");
            MapDeck deck(type);
            const VynIndividualShape *inside = deck.draw({ 0.45, 0.4, 0.1, 0.1 }), *atEdge = deck.draw({ 0.02, 0.1, 0.1, 0.1 });
            const QRectF place = drawing::placeOf(*deck.map), first = deck.country(inside), second = deck.country(atEdge);
            const drawing::Transform2D before = *inside->transform2D();
            {
                // An outer step around those that the helpers open. The single undo below has to
                // take back the whole change, even the one that takes a layout and then resets the
                // slide.
                const TestStep step(deck);
                change(deck);
            }
            expectNear(first, deck.country(inside), what);
            expectNear(second, deck.country(atEdge), what + ", at the edge");
            // The shape at the edge must not end up where the map is cut off. One unit on each
            // side is left for rounding.
            EXPECT_TRUE(drawing::placeOf(*deck.map).adjusted(-1, -1, 1, 1).contains(drawing::placeOf(*atEdge))) << what;
            deck.tool->Undo(0, 1);
            // Compared exactly, unlike the countries above: undo brings back the stored values and
            // calculates nothing.
            EXPECT_EQ(before, *inside->transform2D()) << what;
            EXPECT_EQ(place, drawing::placeOf(*deck.map)) << what;
        }
    }
}

TEST(DrawnOnPictures, labelsBesideStayBesideAndTheirLinesLeadToTheSamePoint)
{
    for (const auto &[name, change] : kChanges) {
        MapDeck deck(vyLayoutObject);
        VynIndividualShape *label = deck.draw({ -0.15, 0.1, 0.1, 0.1 }, drawing::ShapeRect);
        say(label, QStringLiteral("Peru"));
        // The label covers -0.15 to -0.05 across and 0.1 to 0.2 down. The line's box begins at
        // -0.05 and 0.15, the middle of the label's right edge, and ends at 0.25 and 0.55, within
        // the map. The other shape lies as far to the left but touches no line.
        const VynIndividualShape *line = deck.draw({ -0.05, 0.15, 0.3, 0.4 }, drawing::ShapeLine), *other = deck.draw({ -0.15, 0.8, 0.1, 0.1 });
        const QRectF beside = deck.country(label), way = deck.country(line), alone = deck.country(other);
        change(deck);
        EXPECT_LT((beside.center() - deck.country(label).center()).manhattanLength(), 0.05) << name << ": nearly, as words stay as large as they were";
        expectNear(way, deck.country(line), name);
        // Shows that the label keeps its place because of its line, and not because whatever lies
        // beside the map goes with it.
        EXPECT_NE(alone, deck.country(other)) << name << ": no line leads from it";
        // The size of slides is in twips, places of shapes are in EMU.
        const QRectF page(QPointF(), slideSize(deck.document.get()) * EmuPerTwip);
        EXPECT_TRUE(page.adjusted(-1, -1, 1, 1).contains(drawing::placeOf(*label))) << name;
    }
}

TEST(DrawnOnPictures, allIsWhereItWasWhenTheFirstLayoutComesBack)
{
    MapDeck deck(vyLayoutObject);
    // The strip reaches from 0.01 to 0.99 and the second label ends at 0.8 + 0.2 = 1, right at the
    // edge, so neither has room to grow there when the map gets smaller than its words need.
    VynIndividualShape *wide = deck.draw({ 0.01, 0.8, 0.98, 0.1 }, drawing::ShapeRect), *atEdge = deck.draw({ 0.8, 0.1, 0.2, 0.1 }, drawing::ShapeRect);
    const VynIndividualShape *ring = deck.draw({ 0.45, 0.4, 0.1, 0.1 });
    say(wide, QStringLiteral("All countries from West to East"));
    say(atEdge, QStringLiteral("Japan"));
    const std::vector<const VynIndividualShape *> all { deck.map, wide, atEdge, ring };
    std::vector<QRectF> before;
    for (const VynIndividualShape *shape : all)
        before.push_back(drawing::placeOf(*shape));
    // Ends with the layout that the deck began with. Small errors of the four changes would add
    // up, and together may move a centre by less than a point.
    for (const int type : { vyLayoutTwoObjects, vyLayoutPictureWithCaption, vyLayoutComparison, vyLayoutObject })
        deck.takeLayout(type);
    for (size_t i = 0; i < all.size(); ++i)
        EXPECT_LT((before[i].center() - drawing::placeOf(*all[i]).center()).manhattanLength(), EmuPerPoint) << i;
}

TEST(DrawnOnPictures, whatLaysBesideAPictureStaysWhenThatWasBelowItForAWhile)
{
    MapDeck deck(vyLayoutTwoObjects);
    // From -0.6 to -0.2: a fifth of the map's width lies between them. The layout in between must
    // not tie the bubble to the map, so its place has to come back exactly.
    const VynIndividualShape *bubble = deck.draw({ -0.6, 0.2, 0.4, 0.3 }, drawing::ShapeWedgeRoundRectCallout);
    const QRectF before = drawing::placeOf(*bubble);
    for (const int type : { vyLayoutObject, vyLayoutTwoObjects })
        deck.takeLayout(type);
    EXPECT_EQ(before, drawing::placeOf(*bubble));
}

TEST(DrawnOnPictures, bubblesAtThePicturesEdgeStayOnThePageOfAPhone)
{
    MapDeck deck(vyLayoutPictureWithCaption);
    // Reaches from 0.7 to 1.05 down, so it hangs out of the picture by a twentieth of its height.
    const VynIndividualShape *bubble = deck.draw({ 0.3, 0.7, 0.5, 0.35 }, drawing::ShapeWedgeRoundRectCallout);
    const double width = drawing::placeOf(*bubble).width();
    {
        const TestStep step(deck);
        const QSizeF size = slideSize(deck.document.get());
        ASSERT_EQ(S_OK, resizeSlides(deck.document.get(), size.transposed(), ScaleSlideMode::EnsureFit));
    }
    const QRectF page(QPointF(), slideSize(deck.document.get()) * EmuPerTwip);
    EXPECT_TRUE(page.contains(drawing::placeOf(*bubble)));
    // Width and height of the page change places, so 16 becomes 9 and the bubble shrinks with the
    // page.
    EXPECT_NEAR(width * 9 / 16, drawing::placeOf(*bubble).width(), EmuPerPoint);
}

TEST(DrawnOnPictures, photosFillTheirPlaceWhateverWordsAndFramesLieOnThem)
{
    MapDeck deck(vyLayoutPictureWithCaption);
    VynIndividualShape *words = deck.draw({ 0.02, 0.8, 0.96, 0.1 }, drawing::ShapeRect), *frame = deck.draw({ -0.01, -0.01, 1.02, 1.02 });
    say(words, QStringLiteral("All countries from West to East"));
    VynIndividualShape *field = deck.draw({ -1, 0, 2, 0.5 }, drawing::ShapeRect), *title = GetPlaceholderShape(deck.slide.get(), PlaceholderTitle);
    say(title, QStringLiteral("World"));
    {
        const TestStep step(deck);
        // As the last child the title lies above the field, which was drawn after it.
        deck.slide->getShapeTree()->moveChild(title->getIndex(), deck.slide->getShapeTree()->childCount() - 1);
    }
    const double onTitle = drawing::placeOf(*field).width();
    deck.becomeNarrow();
    const QRectF map = drawing::placeOf(*deck.map);
    // The words on the map must not make it smaller than its place in the layout.
    EXPECT_EQ(map, drawing::placeOf(*deck.map->follow()));
    EXPECT_TRUE(map.adjusted(-1, -1, 1, 1).contains(drawing::placeOf(*words)));
    EXPECT_NEAR(map.width() * 1.02, drawing::placeOf(*frame).width(), 1000);
    // The field lies half on the map, yet it shrinks as the slide does, from 16 to 12, and not as
    // the map does.
    EXPECT_NEAR(onTitle * 0.75, drawing::placeOf(*field).width(), 1000) << "the title stands on it";
}

TEST(DrawnOnPictures, copiesInOtherDecksHaveThemOnTheSamePoint)
{
    MapDeck from(vyLayoutPictureWithCaption), to(vyLayoutObject);
    // Makes the slides of the target differ in size, so the copy has to adapt to that as well as
    // to the other deck.
    to.becomeNarrow();
    const QRectF country = from.country(from.draw({ 0.45, 0.4, 0.1, 0.1 }));
    const TestStep step(to);
    tv_stdptr<ISlide> copy;
    ASSERT_EQ(S_OK, copySlide(from.slide.get(), layoutOfType(to.master, vyLayoutPictureWithCaption), 0, copy.put()));
    // The index in the shape tree serves as one in the list of placeholders. This works as the
    // placeholders come before the drawn shape; the next check would notice another shape.
    to.map = slidePlaceholders(copy.get()).at(size_t(from.map->getIndex()));
    ASSERT_TRUE(to.map->isPicture());
    // The ellipse was drawn last, so it is the last child of the copy, too.
    expectNear(country, to.country(copy->getShapeTree()->childAt(copy->getShapeTree()->childCount() - 1)), "copy");
}
