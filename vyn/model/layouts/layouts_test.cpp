/*
 * Checks how layouts are made, copied and offered, and what becomes of titles, photos, inks and
 * connectors when a slide gets another layout, design or size. After the first three tests the
 * usual path is a NewDeck, a slide on one of its layouts, a move by change(), changeSlideDesign()
 * or resizeSlides(), and a second look at the same shape pointers. collectContentPlaceholders()
 * lists the title first where a page has one in its usual order, so contents count from 1.
 * Fetchers answer with inherited values too, while hasTransform2D() tells whether the shape has a
 * place of its own.
 */
#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/contrast.h"
#include "core/drawing/effect.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/lent_color.h"
#include "core/drawing/picture_crop.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"
#include "core/store/atom.h"
#include "core/text/font_info.h"
#include "core/text/marked_words.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/document/presentation_page_setup.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/header_footer_placeholders.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/layout_names.h"
#include "vyn/model/layouts/layout_thumbnails.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/preset_layouts.h"
#include "vyn/model/layouts/slide_reset.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <functional>

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

/// A presentation with the default master and its layouts, as everybody begins.
struct NewDeck : TestPresentation {
    // The base class has made the document before this body runs, so only the default content is
    // added here. The pointer to the first design is borrowed and is of use only while the
    // document holds that design.
    NewDeck()
    {
        KVynObjectCreator::newDefaultBlankDocument(document.get());
        master = document->designs()->masterItem(0);
    }
    // Answers the first layout whose type matches at the time of the call, or null. Tests that
    // change a type must take the pointer first: once a layout has been renamed to another type,
    // asking for its old one no longer finds it.
    ISlideLayout *layout(int type)
    {
        for (int i = 0; i < master->followLayoutCount(); ++i) {
            if (master->followLayout(i)->slideLayoutType() == type)
                return master->followLayout(i);
        }
        return nullptr;
    }
    // One call makes one undo step, closed when the function returns. Tests rely on this when they
    // call Undo(0, 1) once for each change. A failing change is reported but doesn't stop the
    // test, so the expectations after it may fail as well.
    void change(ISlide *slide, int type)
    {
        TestStep step(*this);
        EXPECT_EQ(S_OK, changeSlideLayout(slide, layout(type)));
    }
    IMaster *master;
};

// Reads the font at the first character only, so a text of several colours is judged by its
// beginning. The fill goes through the colour scheme of the shape, which turns theme colours into
// real ones. A null shape or a font that can't be read gives an invalid colour.
QColor inkOf(const VynIndividualShape *shape)
{
    tv_stdptr<KTextFontBase> font;
    if (!shape || FAILED(static_cast<KTextStreamBase *>(shape->textFrame()->textstream())->GetCurTextFont(0, font.put(), nullptr)))
        return {};
    return drawing::FillFetcher(shape->colorScheme(), font->GetTextFill()).fillColor();
}

// Fonts keep their size in twips, twenty to a point: 220 comes back as 11. A font that can't be
// read gives 0. Unlike inkOf(), this one needs a shape that exists.
double sizeOf(const VynIndividualShape *shape)
{
    tv_stdptr<KTextFontBase> font;
    int size = 0;
    if (SUCCEEDED(static_cast<KTextStreamBase *>(shape->textFrame()->textstream())->GetCurTextFont(0, font.put(), nullptr)))
        font->GetSize(&size);
    return size / TwipsPerPoint;
}

// Looks the date up anew at each call, so callers needn't hold a pointer over undo, redo or a
// move. A slide without a date ends in the null case of inkOf().
QColor inkOfDate(ISlide *slide) { return inkOf(GetPlaceholderShape(slide, PlaceholderDate)); }

// Gives the whole text one solid colour as a person would choose it. It opens no undo step, so the
// change belongs to whichever step the caller has open.
void setInkOf(VynIndividualShape *shape, const QColor &color)
{
    TextTarget({ wholeText(shape->textFrame()) }).changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetTextFill(drawing::Fill(drawing::Color::fromQColor(color))); });
}

// The filter accepts whatever shape it is given, so a shape without words adds an empty string.
// That makes the size of the result a count of shapes, which
// NewSlidesHaveThePlaceholdersOfTheirLayout uses.
std::vector<std::string> textsOf(ISlideBase *slide)
{
    std::vector<std::string> texts;
    for (AbstractShape *shape : collectSlideShapes(slide, [](AbstractShape *) { return true; }))
        texts.push_back(shapeText(shape).toStdString());
    return texts;
}

}

// The page is 4:3, 14400 by 10800 twips, while the scale below starts from 19200 by 10800. The
// master has to be brought to the page before its layouts are made, since they take their places
// from it.
TEST(Layouts, MastersGetTheDefaultOnes)
{
    TestPresentation p;
    IPageSetup *setup = p.document->pageSetup();
    setup->setSlideWidth(14400);
    setup->setSlideHeight(10800);
    tv_stdptr<IMaster> master;
    ASSERT_EQ(S_OK, KVynObjectCreator::defaultSlideMaster(p.document.get(), master.put()));
    KSlideScale({ 19200, 10800 }, { 14400, 10800 }, ScaleSlideMode::Fit).updateMasterAndLayoutShapeState(master.get());
    EXPECT_EQ(11, CreateLayouts(master.get()));
    // A second call finds the layouts there and adds none, so calling it again is harmless to the
    // count.
    EXPECT_EQ(0, CreateLayouts(master.get()));
    for (const int type :
        { vyLayoutTitle, vyLayoutObject, vyLayoutTwoObjects, vyLayoutBlank, vyLayoutVerticalTitleAndText })
        EXPECT_EQ(type, master->followLayout(defaultLayoutPosition(type, master.get()))->slideLayoutType());
    // Places are in EMU and page sizes in twips, 635 EMU each: the page is 9144000 by 6858000.
    const QRectF page(0, 0, 14400 * EmuPerTwip, 10800 * EmuPerTwip);
    for (int i = 0; i < 11; ++i) {
        PlaceholderShapes shapes;
        collectContentPlaceholders(master->followLayout(i), shapes);
        // A placeholder without its own transform takes its place from the master, so there is
        // nothing of the layout's to compare with the page.
        for (const VynIndividualShape *shape : shapes)
            EXPECT_TRUE(!shape->hasTransform2D() || page.contains(shape->transform2D()->rect())) << i;
    }
}

// The body is given round numbers so that the columns can be reckoned by hand. It runs from 100000
// to 10100000; a gap of 200000 leaves 9800000, or 4900000 for each column, and the second begins
// at 100000 + 4900000 + 200000 = 5200000. Top and height are those of the body.
TEST(Layouts, TwoContentsShareTheBodyOfTheMaster)
{
    TestPresentation p;
    tv_stdptr<IMaster> master;
    ASSERT_EQ(S_OK, KVynObjectCreator::defaultSlideMaster(p.document.get(), master.put()));
    VynIndividualShape *body = GetPlaceholderShape(master.get(), PlaceholderBody);
    body->setOffset({ 100000, 2000000 });
    body->setExtents({ 10000000, 3000000 });
    PlaceholderShapes shapes;
    collectContentPlaceholders(CreateFollowLayout(master.get(), vyLayoutTwoObjects), shapes);
    ASSERT_EQ(3u, shapes.size());
    EXPECT_EQ(QRectF(100000, 2000000, 4900000, 3000000), shapes[1]->transform2D()->rect());
    EXPECT_EQ(QRectF(5200000, 2000000, 4900000, 3000000), shapes[2]->transform2D()->rect());
}

// The title reaches from 1827212 down to 3452812 and the body from 1604962 to 6129337, so the
// title lies wholly within the height of the body. Layouts that simply took over both places would
// print texts across the title.
TEST(Layouts, TextsLieBelowTheTitleWhereTheMasterHasItInTheMiddle)
{
    TestPresentation p;
    tv_stdptr<IMaster> master;
    ASSERT_EQ(S_OK, KVynObjectCreator::defaultSlideMaster(p.document.get(), master.put()));
    const QRectF body(457200, 1604962, 8228012, 4524375);
    VynIndividualShape *title = GetPlaceholderShape(master.get(), PlaceholderTitle), *text = GetPlaceholderShape(master.get(), PlaceholderBody);
    title->setOffset({ 685800, 1827212 });
    title->setExtents({ 7770812, 1625600 });
    text->setOffset(body.topLeft());
    text->setExtents(body.size());
    for (const int type : { vyLayoutObject, vyLayoutTwoObjects, vyLayoutComparison }) {
        PlaceholderShapes shapes;
        collectContentPlaceholders(CreateFollowLayout(master.get(), type), shapes);
        // Index 0 is the title and the rest are contents or headings. The fetcher is asked because
        // a place may be inherited instead of stored in the layout.
        for (size_t i = 1; i < shapes.size(); ++i)
            EXPECT_FALSE(shapes[0]->transform2DFetcher()->rect().intersects(shapes[i]->transform2DFetcher()->rect())) << type;
    }
}

TEST(Layouts, ContentsMoveToTheNewLayout)
{
    NewDeck deck;
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
    deck.change(slide, vyLayoutTwoObjects);
    PlaceholderShapes shapes;
    collectContentPlaceholders(slide, shapes);
    // The title, the left content and the right one. Only the first and the last get words, so the
    // left one is the empty shape that must disappear later.
    ASSERT_EQ(3u, shapes.size());
    say(shapes[0], QStringLiteral("Title"));
    say(shapes[2], QStringLiteral("Right"));

    // The text is now in the first and only content; the empty one is gone.
    deck.change(slide, vyLayoutObject);
    EXPECT_EQ((std::vector<std::string> { "Title", "Right" }), textsOf(slide));
    VynIndividualShape *content = GetPlaceholderShape(slide, PlaceholderObject);
    ASSERT_TRUE(content && content->follow());
    // Having no transform of its own, the shape takes the place of the layout and would move with
    // it.
    EXPECT_FALSE(content->hasTransform2D());

    // Without a place for it, it stays where it was.
    const QRectF place = content->transform2DFetcher()->rect();
    deck.change(slide, vyLayoutTitleOnly);
    EXPECT_EQ((std::vector<std::string> { "Title", "Right" }), textsOf(slide));
    // The place is now gone from the layout, so the shape must have stored the rectangle it was
    // seen in before. Here its own offset and extents are read, not the inherited ones.
    EXPECT_EQ(place.topLeft(), content->offset());
    EXPECT_EQ(place.size(), content->extents());
    // Takes back the last change alone. The same object has to follow its place again and lose the
    // rectangle stored a moment ago; otherwise it would look right but no longer move with its
    // layout.
    deck.tool->Undo(0, 1);
    EXPECT_TRUE(content->follow());
    EXPECT_FALSE(content->hasTransform2D());
}

// Titles must be matched by kind. Matching by position in the list would put the words of the
// title into the content, and a search for the exact type would miss that a centred title also
// takes a plain one.
TEST(Layouts, TitlesStayTitlesWhereContentsComeFirst)
{
    NewDeck deck;
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
    deck.change(slide, vyLayoutTitleOnly);
    say(GetPlaceholderShape(slide, PlaceholderTitle), QStringLiteral("Title"));
    PlaceholderShapes places;
    collectContentPlaceholders(deck.layout(vyLayoutObject), places);
    ASSERT_EQ(2u, places.size());
    // Now the first place is a content and the second a centred title. The value is copied before
    // the second place changes its type, or both would be titles.
    places[0]->setPlaceholderValue(places[1]->placeholderValue());
    places[1]->setPlaceholderType(PlaceholderCenterTitle);
    deck.change(slide, vyLayoutObject);
    VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderCenterTitle);
    ASSERT_TRUE(title);
    EXPECT_EQ("Title", shapeText(title).toStdString());
}

TEST(Layouts, photosInFormsThatPeopleChoseKeepTheirCut)
{
    NewDeck deck;
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
    deck.change(slide, vyLayoutObject);
    VynIndividualShape *photo = GetPlaceholderShape(slide, PlaceholderObject);
    {
        const TestStep step(deck);
        // The place is applied before the cut, size and form are set, so that these stand as a
        // person's later choice. Cutting a sixth from both sides of 1500 by 1000 leaves 1000 by
        // 1000, which fits the square frame without distortion, and the ellipse becomes a circle.
        photo->setPicture(bluePicture(photo, { 1500, 1000 }));
        applyPlaceholderToShape(photo, photo->follow());
        photo->mutablePicture().setSourceRectangle({ 1 / 6.0, 0, 1 / 6.0, 0 });
        photo->setExtents(QSizeF(photo->extents().height(), photo->extents().height()));
        photo->setGeometry2D(drawing::Geometry2D(drawing::ShapeEllipse));
    }
    // The second step leads back to the layout it began with, which shows that the cut doesn't
    // grow or fade over several changes. Width and height may differ by one point.
    for (const int type : { vyLayoutTwoObjects, vyLayoutObject }) {
        deck.change(slide, type);
        EXPECT_NEAR(1 / 6.0, photo->picture().sourceRectangle().left, 0.001) << type;
        EXPECT_NEAR(photo->extents().width(), photo->extents().height(), EmuPerPoint) << type;
    }
}

// Another design took the place from titles that old files have on "blank" layouts.
TEST(Layouts, titlesKeepAPlaceWhateverTheirLayoutIsCalled)
{
    NewDeck deck;
    tv_stdptr<IMaster> other;
    // The copy is made while the layouts still have their usual types. In the other design "blank"
    // therefore means a layout without a title, and a match by type alone would leave the title
    // without a place.
    ASSERT_EQ(S_OK, copyMaster(deck.master, deck.document.get(), -1, other.put()));
    ISlideLayout *layout = deck.layout(vyLayoutTitleOnly);
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
    deck.change(slide, vyLayoutTitleOnly);
    say(GetPlaceholderShape(slide, PlaceholderTitle), QStringLiteral("Title"));
    {
        const TestStep step(deck);
        layout->setSlideLayoutType(vyLayoutBlank);
        layout->setName(u"First page");
    }
    EXPECT_EQ(S_OK, changeSlideDesign({ slide }, other.get()));
    EXPECT_TRUE(GetPlaceholderShape(slide->getFollowedSlide(), PlaceholderTitle));
}

// Untouched photos must fill their new place exactly, while cropped ones keep their cut and their
// ratio instead. The place in the other design is made 200 by 150 points, a ratio of 4:3, so that
// filling it needs a cut that the first design may not need.
TEST(Layouts, photosInPlacesForPicturesKeepTheFrameThatPeopleGaveThem)
{
    for (const bool isCropped : { false, true }) {
        SCOPED_TRACE(isCropped);
        NewDeck deck;
        tv_stdptr<IMaster> other;
        ASSERT_EQ(S_OK, copyMaster(deck.master, deck.document.get(), -1, other.put()));
        GetPlaceholderShape(layoutLike(other.get(), deck.layout(vyLayoutPictureWithCaption)), PlaceholderPicture)->setExtents({ 200 * EmuPerPoint, 150 * EmuPerPoint });
        ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
        deck.change(slide, vyLayoutPictureWithCaption);
        VynIndividualShape *photo = GetPlaceholderShape(slide, PlaceholderPicture);
        photo->setPicture(bluePicture(photo, { 1500, 1000 }));
        applyPlaceholderToShape(photo, photo->follow());
        if (isCropped) { // to a ratio, as high as before
            drawing::PictureCrop crop(photo);
            // A quarter goes from the left and a quarter from the right. Half the width remains at
            // full height, so the ratio of the frame is halved.
            const double less = crop.frame.width() / 4;
            crop.frame.adjust(less, 0, -less, 0);
            crop.store(photo);
        }
        const auto shown = [photo] { return photo->picture().sourceRectangle(); };
        // Both values are taken once, before either change, and the changes run one after the
        // other on the same slide. An error in the new design would thus still show after the new
        // size. The lambda reads the cut afresh each time.
        const drawing::RelativeRectangle before = shown();
        const double ratio = photo->extents().width() / photo->extents().height();
        const std::pair<const char *, std::function<void()>> changes[] = {
            { "another design", [&] { EXPECT_EQ(S_OK, changeSlideDesign({ slide }, other.get())); } },
            { "another size", [&] { EXPECT_EQ(S_OK, resizeSlides(deck.document.get(), { 14400, 10800 }, ScaleSlideMode::EnsureFit)); } },
        };
        for (const auto &[what, change] : changes) {
            change();
            if (isCropped) {
                EXPECT_NEAR(before.left, shown().left, 0.001) << what;
                EXPECT_NEAR(ratio, photo->extents().width() / photo->extents().height(), 0.01) << what;
            } else {
                EXPECT_EQ(drawing::placeOf(*photo->follow()), drawing::placeOf(*photo)) << what;
            }
        }
    }
}

// The place shrinks to an eighth of its usual height, far too low for a photo as wide as the page
// allows. The photo may grow beyond such a place, to more than half the usual height, but has to
// end above the footer.
TEST(Layouts, photosInALowPlaceEndAboveTheFooters)
{
    NewDeck deck;
    ISlideLayout *layout = deck.layout(vyLayoutObject);
    VynIndividualShape *place = GetPlaceholderShape(layout, PlaceholderObject);
    const QRectF usual = place->transform2DFetcher()->rect(), footer = GetPlaceholderShape(layout, PlaceholderFooter)->transform2DFetcher()->rect();
    // Offset and extents are both stored, so that the layout has a complete rectangle of its own
    // even if it inherited the place until now. That is also why the usual rectangle is read
    // first.
    place->setOffset(usual.topLeft());
    place->setExtents({ usual.width(), usual.height() / 8 });
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
    deck.change(slide, vyLayoutObject);
    VynIndividualShape *photo = GetPlaceholderShape(slide, PlaceholderObject);
    photo->setPicture(bluePicture(photo, { 1500, 1000 }));
    photo->setExtents({ usual.width(), usual.width() / 1.5 });
    applyPlaceholderToShape(photo, photo->follow());
    EXPECT_GT(photo->extents().height(), usual.height() / 2);
    EXPECT_LE(drawing::placeOf(*photo).bottom(), footer.top());
}

// A photo moved and turned by hand is no longer exactly in its place, yet it must keep its
// relation to it when the slides change size.
TEST(Layouts, photosMovedWithinTheirPlaceGoAlongToSlidesOfAnotherSize)
{
    NewDeck deck;
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
    deck.change(slide, vyLayoutPictureWithCaption);
    VynIndividualShape *photo = GetPlaceholderShape(slide, PlaceholderPicture);
    const QPointF way(20 * EmuPerPoint, 0);
    {
        const TestStep step(deck);
        photo->setPicture(bluePicture(photo, { 3000, 1000 }));
        // The frame has the ratio of the picture, 3:1, before the place is applied. Any cut found
        // later therefore comes from the place and not from this test.
        photo->setExtents({ 3e6, 1e6 });
        applyPlaceholderToShape(photo, photo->follow());
        photo->setOffset(photo->offset() + way);
        photo->setRotation(drawing::Angle::fromDegree(90));
    }
    const QSizeF size = slideSize(deck.document.get());
    {
        const TestStep step(deck);
        // Only the width changes, to three quarters. The way of 20 points to the right should
        // shrink with it to 15, which is what the factor in the next comparison says.
        EXPECT_EQ(S_OK, resizeSlides(deck.document.get(), { size.width() * 0.75, size.height() }, ScaleSlideMode::EnsureFit));
    }
    const QRectF wanted = drawing::placeOf(*photo->follow()).translated(0.75 * way), seen = drawing::placeOf(*photo);
    // The sum of the distances of two opposite corners, in EMU. A limit of 100 is far below one
    // point and leaves room for rounding alone.
    EXPECT_LT((wanted.topLeft() - seen.topLeft()).manhattanLength() + (wanted.bottomRight() - seen.bottomRight()).manhattanLength(), 100);
    deck.change(slide, vyLayoutObject);
    EXPECT_TRUE(photo->picture().sourceRectangle().isNull()) << "only its place had cut it";
    deck.change(slide, vyLayoutPictureWithCaption);
    // After a layout with another kind of place the earlier move is not restored: back in the
    // picture's place, the photo fills it exactly.
    EXPECT_EQ(drawing::placeOf(*photo->follow()), drawing::placeOf(*photo));
}

// Tells a cut made by a person from one made by the place. The first must survive each layout; the
// second must go as soon as a content place shows the whole picture.
TEST(Layouts, whatPeopleCutOffAPhotoStaysAwayInOtherLayouts)
{
    enum Change { AsPlaced, Squeezed, Cropped };
    for (const Change made : { AsPlaced, Squeezed, Cropped }) {
        SCOPED_TRACE(made);
        NewDeck deck;
        ISlide *slide = deck.addSlide(deck.layout(vyLayoutBlank));
        deck.change(slide, vyLayoutPictureWithCaption);
        VynIndividualShape *photo = GetPlaceholderShape(slide, PlaceholderPicture);
        {
            const TestStep step(deck);
            photo->setPicture(bluePicture(photo, { 3000, 1000 }));
            photo->setExtents({ 3e6, 1e6 });
            applyPlaceholderToShape(photo, photo->follow());
            // All three cases reckon the same frame, the middle half of the width. Cropped stores
            // it, which changes the cut. Squeezed takes only its size, so the cut stays that of
            // the place and the picture is distorted. AsPlaced does nothing with it.
            drawing::PictureCrop crop(photo);
            const double less = crop.frame.width() / 4;
            crop.frame.adjust(less, 0, -less, 0);
            if (made == Cropped)
                crop.store(photo);
            else if (made == Squeezed)
                photo->setExtents(crop.frame.size());
        }
        const auto hidden = [photo] { return photo->picture().sourceRectangle().left; };
        const double before = hidden();
        // If the place cut nothing, the expectations of 0 below would hold without proving a
        // thing.
        ASSERT_GT(before, 0.1);
        for (const int type : { vyLayoutObject, vyLayoutPictureWithCaption, vyLayoutTwoObjects }) {
            deck.change(slide, type);
            if (made == Cropped) {
                EXPECT_NEAR(before, hidden(), 0.001) << type;
            } else if (type != vyLayoutPictureWithCaption) {
                EXPECT_EQ(0, hidden()) << type << ": only its place had cut it";
            }
        }
    }
}

// A line glued to a placeholder must follow it when the slide gets another layout, and also when
// the layout itself is edited and the slide isn't touched.
TEST(Layouts, connectorsReachPlaceholdersWhereverTheseGo)
{
    NewDeck deck;
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutObject));
    deck.change(slide, vyLayoutObject);
    VynIndividualShape *body = slidePlaceholders(slide).at(1);
    say(body, QStringLiteral("Boiler"));
    AbstractShape *line = nullptr;
    {
        TestStep step(deck);
        line = slide->getShapeTree()->createIndividualShape(drawing::ShapeStraightConnector1);
        line->setConnector(true);
        // The index of a connection point, here that of the right edge, which gap() measures
        // against.
        constexpr int Right = 3;
        ASSERT_EQ(S_OK, KConnectRouter2::RerouteConnector(line, body, Right, nullptr, 0));
    }
    // The origin of the line's own coordinates is its beginning. Mapped to the slide, its distance
    // from the right edge of the body should be about 0; the 1000 EMU allowed are less than a
    // tenth of a point.
    const auto gap = [&] { return drawing::ownToParent(*line).map(QPointF()).x() - drawing::placeOf(*body).right(); };
    const double before = drawing::placeOf(*body).right();
    EXPECT_NEAR(0, gap(), 1000);
    deck.change(slide, vyLayoutTwoObjects);
    // Makes sure the edge really moved to the left. With an edge that stayed, a line that stayed
    // too would pass the next check.
    EXPECT_LT(drawing::placeOf(*body).right(), before);
    EXPECT_NEAR(0, gap(), 1000) << "another layout";
    {
        TestStep step(deck);
        body->follow()->setExtents({ 2e6, 2e6 });
    }
    EXPECT_NEAR(0, gap(), 1000) << "the layout itself changed";
}

// Form and outline come from the place in the layout. When the place is lost, the shape has to
// take both over, or a round content would turn into a plain rectangle.
TEST(Layouts, ContentsKeepTheFormOfALostPlace)
{
    NewDeck deck;
    VynIndividualShape *place = GetPlaceholderShape(deck.layout(vyLayoutObject), PlaceholderObject);
    {
        TestStep step(deck);
        place->setGeometry2D(drawing::Geometry2D(drawing::ShapeEllipse));
        drawing::StyleMatrixReference line;
        line.setIndex(1);
        line.setColor(drawing::Color::fromRgb(0xB22234));
        place->setStyle({ line, {}, {}, drawing::FontReference() });
    }
    const auto lineColor = [](const VynIndividualShape *shape) { return shape->outlineFetcher().fill().fillColor().name().toStdString(); };
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutTitleOnly));
    deck.change(slide, vyLayoutObject);
    VynIndividualShape *content = GetPlaceholderShape(slide, PlaceholderObject);
    say(content, QStringLiteral("Round"));
    // The first round loses the place, the second gives it back. The fetchers don't tell inherited
    // values from own ones, so the look must be the same in both.
    for (const int type : { vyLayoutTitleOnly, vyLayoutObject }) {
        deck.change(slide, type);
        EXPECT_EQ(drawing::ShapeEllipse, content->geometryFetcher().type()) << type;
        EXPECT_EQ("#b22234", lineColor(content)) << type;
    }
    TestStep step(deck);
    // Placeholders can't be grouped, hence the lock. Once released the shape is an ordinary one:
    // the lock goes, while the colour it had from the place stays.
    EXPECT_TRUE(content->testLock(drawing::LockGroup));
    releasePlaceholder(content); // as copies for other slides are
    EXPECT_EQ("#b22234", lineColor(content));
    EXPECT_FALSE(content->testLock(drawing::LockGroup));
}

// A diagram is held as a group and names its place only in a raw part of the file. The index in
// that part must be enough to keep the place occupied, or an empty content would appear behind the
// diagram.
TEST(Layouts, DiagramsKeepTheirPlaceholder)
{
    NewDeck deck;
    ISlide *slide = deck.addSlide(deck.layout(vyLayoutObject));
    deck.change(slide, vyLayoutObject);
    VynIndividualShape *content = GetPlaceholderShape(slide, PlaceholderObject);
    zav::RawParts parts;
    // The index is read before the content is removed, since afterwards the shape may be gone.
    parts.append({ "nvPr/ph", "ph", {}, zbase::byteSource(QByteArray("<p:ph idx=\"") + QByteArray::number(content->placeholderValue().index()) + "\"/>") });
    slide->getShapeTree()->RemoveShape(content);
    drawing::GroupShape *diagram = slide->getShapeTree()->_createGroupShape(-1);
    diagram->setRawParts(parts);
    // With two contents the diagram takes one and leaves the title and one empty place, so 2. With
    // one content or none just the title is counted, so 1. The last round checks that the place is
    // found again after a layout without it.
    for (const int layout : { vyLayoutObject, vyLayoutTwoObjects, vyLayoutTitleOnly, vyLayoutObject }) {
        deck.change(slide, layout);
        PlaceholderShapes shown;
        collectContentPlaceholders(slide, shown);
        EXPECT_EQ(layout == vyLayoutTwoObjects ? 2u : 1u, shown.size()) << layout << ": the title, and what the diagram leaves";
    }
}

// The blank layout has no title, so the copied one follows the title of the master directly. When
// the design changes it must find the title of the new master, seen here by an offset that no
// default has.
TEST(Layouts, TitlesWithoutALayoutFollowTheirMaster)
{
    NewDeck p;
    ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
    insertPlaceholderCopies(slide, { GetPlaceholderShape(p.master, PlaceholderTitle) });
    VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle);
    say(title, "Title");
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
    GetPlaceholderShape(other.get(), PlaceholderTitle)->setOffset({ 123456, 234567 });
    ASSERT_EQ(S_OK, changeSlideDesign({ slide }, other.get()));
    EXPECT_EQ(QPointF(123456, 234567), title->transform2DFetcher()->offset());
}

// The ink of a date depends on what lies beneath it at the moment, so moving, hiding or removing
// either shape must settle it again. White, black and a middle tone are tried, since an ink fit
// for one may fail on another.
TEST(Layouts, DatesAreSeenOnWhatIsDrawnBelowThemWheneverThatMoves)
{
    NewDeck p;
    const auto move = [&p](VynIndividualShape *shape, const QPointF &offset) {
        const TestStep step(p);
        // The hint comes before the new offset, while the old one can still be read. The step ends
        // with the lambda, so the ink is looked at after the change is complete.
        shape->notifyModelChanging(ChangeHint::Anchor);
        shape->setOffset(offset);
    };
    for (const QColor ground : { Qt::white, Qt::black, Qt::darkCyan }) {
        ISlide *slide = p.addSlide(p.layout(vyLayoutObject));
        VynIndividualShape *date = GetPlaceholderShape(p.layout(vyLayoutObject), PlaceholderDate), *block = LayoutCreator::CreateShape(slide, 0);
        ASSERT_TRUE(date);
        say(date, QStringLiteral("Today"));
        // The block gets exactly the rectangle of the date, so its fill is the whole ground behind
        // the words.
        block->setTransform2D(*date->transform2DFetcher());
        block->setGeometry2D(drawing::Geometry2D(drawing::ShapeRect));
        block->setFill(drawing::Fill(drawing::Color::fromQColor(ground)));
        AddHeadersFooters(slide, { date });
        EXPECT_GE(drawing::contrast(inkOfDate(slide), ground), 2.5) << ground.name().toStdString();
        const QPointF place = block->offset();
        // An empty offset is the upper left corner of the slide, away from the date, which then
        // stands on the white page.
        move(block, {});
        EXPECT_GE(drawing::contrast(inkOfDate(slide), Qt::white), 2.5) << ground.name().toStdString() << " moved away";
        move(block, place);
        EXPECT_GE(drawing::contrast(inkOfDate(slide), ground), 2.5) << ground.name().toStdString() << " is back";
        // Undoes just the return of the block, which puts it in the corner again. The ink has to
        // go back together with the place, though nobody changed the text itself. Redo then
        // restores the state that the next part starts from.
        p.tool->Undo(0, 1);
        EXPECT_GE(drawing::contrast(inkOfDate(slide), Qt::white), 2.5) << ground.name().toStdString() << " undone";
        p.tool->Redo(0, 1);
        VynIndividualShape *own = GetPlaceholderShape(slide, PlaceholderDate);
        move(own, {});
        EXPECT_GE(drawing::contrast(inkOfDate(slide), Qt::white), 2.5) << "beside " << ground.name().toStdString();
        move(own, place);
        EXPECT_GE(drawing::contrast(inkOfDate(slide), ground), 2.5) << "on it again";
        for (const bool isHidden : { true, false }) {
            {
                const TestStep step(p);
                block->setHidden(isHidden);
            }
            EXPECT_GE(drawing::contrast(inkOfDate(slide), isHidden ? Qt::white : ground), 2.5) << ground.name().toStdString() << " hidden: " << isHidden;
        }
        {
            const TestStep step(p);
            slide->getShapeTree()->removeChild(block);
        }
        EXPECT_GE(drawing::contrast(inkOfDate(slide), Qt::white), 2.5) << "without " << ground.name().toStdString();
    }
}

// The layout has a white date on a band. On a slide that hides the shapes of its layout the band
// is gone, and white words would stand on white.
TEST(Layouts, DatesAreSeenOnSlidesWithoutTheDarkBandOfTheirDesign)
{
    enum Band { Hidden, Black, BlackByOverlay };
    for (const Band look : { Hidden, Black, BlackByOverlay }) {
        NewDeck p;
        ISlideLayout *layout = p.layout(vyLayoutObject);
        VynIndividualShape *date = GetPlaceholderShape(layout, PlaceholderDate), *band = LayoutCreator::CreateShape(layout, 0);
        say(date, QStringLiteral("Today"));
        setInkOf(date, Qt::white);
        band->setTransform2D(*date->transform2DFetcher());
        const drawing::Fill black(drawing::Color::fromQColor(Qt::black)), white(drawing::Color::fromQColor(Qt::white));
        band->setFill(look == BlackByOverlay ? white : black);
        drawing::EffectList effects;
        // White multiplied by black is black: 1 × 0 = 0. The band has a white fill here but looks
        // black, so the ink must be judged by the look with effects and not by the fill alone.
        effects.mutableFillOverlay().fill = black;
        effects.mutableFillOverlay().blend = drawing::BlendMultiply;
        if (look == BlackByOverlay)
            band->setEffects(effects);
        ISlide *slide = p.addSlide(layout);
        slide->setDisplayMasterShapes(look != Hidden);
        AddHeadersFooters(slide, { date });
        EXPECT_GE(drawing::contrast(inkOfDate(slide), look == Hidden ? Qt::white : Qt::black), drawing::ReadableContrast) << look;
    }
}

// The red is lent, with the same red as its own colour. It may be made lighter to reach a contrast
// of 3 with the dark ground, but must remain red, so hue and contrast are checked and not the
// exact colour.
TEST(Layouts, RedWordsAmongWhiteOnesStayRedOnDarkGround)
{
    const QColor red(0xC00000), ground(0x000F33);
    NewDeck p;
    ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
    slide->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(ground)));
    VynIndividualShape *words = LayoutCreator::CreateShape(slide, 0);
    say(words, QStringLiteral("Words"));
    const drawing::Color own = drawing::Color::fromQColor(red);
    setInk(static_cast<KTextStreamBase *>(words->textFrame()->textstream()), { 0, 5 }, drawing::lent(own, own, words->colorScheme()), TxMerge);
    keepLentSeen(slide, { words });
    EXPECT_EQ(red.hslHue(), inkOf(words).hslHue());
    EXPECT_GE(drawing::contrast(inkOf(words), ground), 3);
}

// No colour suits black and white at once.
TEST(Layouts, WordsAcrossDarkAndLightKeepTheirGlow)
{
    NewDeck p;
    ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
    drawing::Fill ground(drawing::FillGradient);
    ground.setStops({ { drawing::Color::fromQColor(Qt::black), 0 }, { drawing::Color::fromQColor(Qt::white), 1 } });
    slide->getBackground(1)->setFill(ground);
    VynIndividualShape *words = LayoutCreator::CreateShape(slide, 0);
    words->setOffset({ 0, 3000000 });
    // The line is as wide as the slide and long enough to run from the black end of the gradient
    // to the white one.
    words->setExtents({ slideSize(slide->getPresentation()).width() * EmuPerTwip, 400000 });
    say(words, QString(40, QLatin1Char('M')));
    auto *text = static_cast<KTextStreamBase *>(words->textFrame()->textstream());
    const drawing::SchemeColorInterpreter colors = words->colorScheme();
    const drawing::Color own = drawing::Color::fromQColor(Qt::yellow);
    setInk(text, { 0, 40 }, drawing::lent(drawing::Color::fromQColor(QColor(0x4A5A7A)), own, colors), TxMerge);
    drawing::EffectList effects;
    drawing::GlowEffect glow;
    // The glow is lent like the ink, but with an empty colour as its own. keepLentSeen() looks at
    // both, and here it must leave the glow in place, as it is what sets the words apart from the
    // ground at either end.
    glow.color = drawing::lent(drawing::Color::fromQColor(Qt::white), {}, colors);
    glow.radius = 5 * EmuPerPoint;
    effects.setGlow(glow);
    TextTarget({ wholeText(words->textFrame()) }).changeFonts([&](IKTextFont *font, const TextPiece &) { return font->SetTextEffects(effects); });
    keepLentSeen(slide, { words });
    tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
    EXPECT_TRUE(font->GetTextEffects().hasGlow());
}

// A footer added again needs an ink for the page it stands on. The master and its blank layout are
// black; two other layouts have a white ground of their own.
TEST(Layouts, FootersAreSeenOnDarkMastersAndOnWhiteLayoutsOfThem)
{
    NewDeck p;
    ISlideLayout *dark = p.layout(vyLayoutBlank), *white = p.layout(vyLayoutObject), *hadOne = p.layout(vyLayoutTwoObjects);
    const auto paint = [](ISlideBase *page, const QColor &color) { page->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(color))); };
    paint(p.master, Qt::black);
    paint(white, Qt::white);
    paint(hadOne, Qt::white);
    const std::vector<ISlideBase *> pages { p.master, dark, white };
    // The footers are removed from the three pages before one is added again, and the master gets
    // its new one before the layouts. So no new footer can take its look from an old one. The
    // third layout keeps its footer while that of the master is replaced.
    for (ISlideBase *page : pages)
        page->getShapeTree()->RemoveShape(GetPlaceholderShape(page, PlaceholderFooter));
    for (ISlideBase *page : pages)
        ASSERT_TRUE(page->addPlaceholder(PlaceholderFooter, false));
    for (ISlideLayout *layout : { dark, white, hadOne }) {
        ISlide *slide = p.addSlide(layout);
        AddHeadersFooters(slide, { GetPlaceholderShape(layout, PlaceholderFooter) });
        VynIndividualShape *footer = GetPlaceholderShape(slide, PlaceholderFooter);
        say(footer, QStringLiteral("Confidential"));
        EXPECT_GE(drawing::contrast(inkOf(footer), layout == dark ? Qt::black : Qt::white), 3) << layout->slideLayoutType();
    }
}

// Reset normally sends a title back to the place of its layout. A title made white for the black
// field would be unseen on the white page there, so it keeps its own place; a title in the usual
// ink goes back.
TEST(Layouts, ResetLeavesTitlesOnTheFieldTheyAreColouredFor)
{
    NewDeck p;
    for (const bool isColored : { false, true }) {
        ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
        p.change(slide, vyLayoutTitleOnly);
        VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle), *field = LayoutCreator::CreateShape(slide, 0);
        drawing::Transform2D place;
        place.setOffset({ 0, 0 });
        place.setExtents({ 3000000, 6000000 });
        field->setTransform2D(place);
        field->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::black)));
        say(title, QStringLiteral("Agenda"));
        title->setTransform2D(place);
        if (isColored)
            setInkOf(title, Qt::white);
        const TestStep step(p);
        ASSERT_EQ(S_OK, resetSlide(slide));
        EXPECT_EQ(isColored, title->hasTransform2D());
    }
}

// A paragraph turned to run from right to left begins at the right. Resetting the slide or
// changing its layout mustn't push it to the left.
TEST(Layouts, HebrewLinesStayWhereTheyBegin)
{
    NewDeck p;
    ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
    p.change(slide, vyLayoutObject);
    VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle);
    say(title, QStringLiteral("\u05e9\u05dc\u05d5\u05dd"));
    AbstractTextStream *text = title->textFrame()->textstream();
    txEditParagraphs(text, { 0, 0 }, [](KTextParaBase *para) { return SUCCEEDED(txTurnParagraph(para, true)); });
    const auto side = [text] {
        tv_stdptr<KTextParaBase> para;
        int alignment = 0;
        text->GetCurTextPara(0, para.put(), nullptr);
        para->GetAlignment(&alignment);
        return alignment;
    };
    ASSERT_EQ(TxAlignRight, side());
    {
        const TestStep step(p);
        // The columns are set on the title of the layout, so the slide inherits them on reset.
        // Their order must follow the direction of the text, though the layout says nothing about
        // it.
        GetPlaceholderShape(slide->getFollowedSlide(), PlaceholderTitle)->textFrame()->setColumn(2);
        ASSERT_EQ(S_OK, resetSlide(slide));
    }
    EXPECT_EQ(TxAlignRight, side());
    EXPECT_TRUE(title->textFrame()->columnRightToLeft());
    // A centred title has no side to begin at, so the centre of the layout wins. The next layout
    // shows that the direction wasn't forgotten meanwhile.
    p.change(slide, vyLayoutTitle);
    EXPECT_EQ(TxAlignCenter, side()) << "as titles stand there";
    p.change(slide, vyLayoutSectionHeader);
    EXPECT_EQ(TxAlignRight, side());
}

// "70 : 30" said "30 : 70" in a mailed design.
TEST(Layouts, FiguresStayInOrderInDesignsThatRunToTheLeft)
{
    NewDeck p;
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
    zav::KStyleSheet *levels = nullptr;
    ASSERT_EQ(S_OK, other->getMasterDataLink()->GetStyleSheet(TextTypeTitle, &levels));
    // Sets the direction at the first level of the title style, from which the titles of that
    // design inherit it.
    levels->level(0, true)->setProperty(Pap::RightToLeft, 1);
    // In a paragraph that runs to the left, separate figures change places, and "-500 EUR" would
    // be seen as "EUR 500-". The digits of a single number such as 2027 keep their order, so it
    // may follow the design.
    const std::pair<const char16_t *, bool> cases[] = { { u"70 : 30", false }, { u"-500 EUR", false }, { u"5 of 7", false }, { u"2027", true }, { u"What next?", true },
        { u"\u05e9\u05dc\u05d5\u05dd", true }, { u"70 : 30", true } }; // who writes Hebrew reads them so
    // The order of the cases matters, because their slides stay in one deck. "70 : 30" comes first
    // in a deck without Hebrew and must not turn; the same words come last, after a Hebrew title,
    // and then do.
    for (const auto &[words, runsToLeft] : cases) {
        ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
        p.change(slide, vyLayoutObject);
        VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle);
        say(title, QString::fromUtf16(words));
        const TestStep step(p);
        ASSERT_EQ(S_OK, changeSlideDesign({ slide }, other.get()));
        tv_stdptr<KTextParaBase> para;
        title->textFrame()->textstream()->GetCurTextPara(0, para.put(), nullptr);
        EXPECT_EQ(runsToLeft, txRunsToLeft(para.get())) << QString::fromUtf16(words).toStdString();
    }
}

// A mailed design set letters so close that "1.5" was read as "15".
TEST(Layouts, PointsOfFiguresAreSeenInNarrowLetters)
{
    // Measures the figure as it is painted: the distance between the leftmost and the rightmost
    // dark pixel. A new deck for each call keeps one spacing from reaching the other. If nothing
    // dark were painted, the result would be 0 - 1920 = -1920.
    const auto widthOfFigure = [](int spacing) {
        NewDeck p;
        zav::KStyleSheet *levels = nullptr;
        EXPECT_EQ(S_OK, p.master->getMasterDataLink()->GetStyleSheet(TextTypeTitle, &levels));
        levels->level(0, false)->setProperty(Chp::Spacing, ZVALUE(spacing));
        ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
        p.change(slide, vyLayoutTitleOnly);
        say(GetPlaceholderShape(slide, PlaceholderTitle), QStringLiteral("1.5"));
        const QImage shown = paintSlide(slide, { 1920, 1080 });
        int first = shown.width(), last = 0;
        for (int y = 0; y < shown.height(); ++y) {
            for (int x = 0; x < shown.width(); ++x) {
                if (qGray(shown.pixel(x, y)) < 128)
                    first = std::min(first, x), last = std::max(last, x);
            }
        }
        return last - first;
    };
    // However close the design sets its letters, the figure must keep more than four fifths of its
    // usual width, so that the point isn't swallowed.
    EXPECT_GT(widthOfFigure(-1000), 0.8 * widthOfFigure(0));
}

// Three texts are followed: a title and a free shape with a chosen dark brown, and a shape in the
// usual ink. On the black layout they need a readable ink; elsewhere they must show exactly the
// colour they had, which means that it is kept while another one is shown.
TEST(Layouts, WordsAreSeenOnDarkOnesAndLookAsBeforeOnWhiteOnes)
{
    const QColor chosen(0x602010);
    NewDeck p;
    ISlideLayout *dark = p.layout(vyLayoutTitleOnly);
    dark->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::black)));
    setInkOf(GetPlaceholderShape(dark, PlaceholderTitle), Qt::white);
    ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
    p.change(slide, vyLayoutObject);
    VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle), *usual = LayoutCreator::CreateShape(slide, 0), *own = LayoutCreator::CreateShape(slide, 0);
    for (VynIndividualShape *shape : { title, usual, own })
        say(shape, QStringLiteral("Words"));
    for (VynIndividualShape *shape : { title, own })
        setInkOf(shape, chosen);
    const QColor black = inkOf(usual);
    const auto look = [&](bool isDark) {
        for (VynIndividualShape *shape : { title, usual, own })
            EXPECT_TRUE(isDark ? drawing::contrast(inkOf(shape), Qt::black) > 4 : inkOf(shape) == (shape == usual ? black : chosen)) << inkOf(shape).name().toStdString();
    };
    // The grounds are dark, light, dark, light. Undo walks the same way back: the first one leaves
    // the blank layout for the dark one, so the list there begins with true and ends with false at
    // the layout the slide had at first.
    for (const int layout : { vyLayoutTitleOnly, vyLayoutObject, vyLayoutTitleOnly, vyLayoutBlank }) {
        p.change(slide, layout);
        look(layout == vyLayoutTitleOnly);
    }
    for (const bool isDark : { true, false, true, false }) {
        EXPECT_EQ(S_OK, p.tool->Undo(0, 1));
        look(isDark);
    }
    p.change(slide, vyLayoutTitleOnly);
    {
        const TestStep step(p);
        // Now the slide covers the black of its layout with its own white. The layout hasn't
        // changed, so the colours must come back because of the ground alone, and go again with
        // undo.
        slide->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::white)));
    }
    look(false);
    EXPECT_EQ(S_OK, p.tool->Undo(0, 1));
    look(true);
}

// Even where the layout itself says white on white, the slide must be readable. This is a help for
// that layout only: back on the former one the ink is exactly the usual one again.
TEST(Layouts, TitlesAreSeenWhereTheAuthorLeftThemWhiteOnWhite)
{
    NewDeck p;
    setInkOf(GetPlaceholderShape(p.layout(vyLayoutTitleOnly), PlaceholderTitle), Qt::white);
    ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
    p.change(slide, vyLayoutObject);
    VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle);
    say(title, QStringLiteral("Words"));
    const QColor usual = inkOf(title);
    p.change(slide, vyLayoutTitleOnly);
    EXPECT_GE(drawing::contrast(inkOf(title), Qt::white), drawing::ReadableContrast);
    p.change(slide, vyLayoutObject);
    EXPECT_EQ(usual, inkOf(title));
}

TEST(Layouts, HeadingsOnColouredBarsAreWhiteWhicheverLayoutTheyHadBefore)
{
    const QColor bar(0x2DA2BF);
    // The test needs a bar on which white falls short of the limit. Only then does it show that
    // the designer's white is respected there instead of being replaced by a darker ink.
    ASSERT_LT(drawing::contrast(Qt::white, bar), drawing::ReadableContrast);
    for (const bool hasOwnGround : { false, true }) {
        NewDeck p;
        ISlideLayout *layout = p.layout(vyLayoutTitleOnly);
        VynIndividualShape *designed = GetPlaceholderShape(layout, PlaceholderTitle), *drawn = LayoutCreator::CreateShape(layout, 0);
        drawn->setTransform2D(*designed->transform2DFetcher());
        drawn->setGeometry2D(drawing::Geometry2D(drawing::ShapeRect));
        drawn->setFill(drawing::Fill(drawing::Color::fromQColor(bar)));
        setInkOf(designed, Qt::white);
        ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
        p.change(slide, vyLayoutObject);
        // A white ground of the slide itself doesn't hide the bar, which is a shape of the layout.
        // Judging the title by the background alone would make it dark.
        if (hasOwnGround)
            slide->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::white)));
        VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle);
        say(title, QStringLiteral("Results"));
        p.change(slide, vyLayoutTitleOnly);
        EXPECT_EQ(QColor(Qt::white), inkOf(title)) << hasOwnGround;
    }
}

// A layout made by people has no counterpart in the other design, so it is taken along with its
// places. The slides change one after the other, and the second must find the layout that the
// first brought, not add another.
TEST(Layouts, ThoseThatPeopleMadeGoAlongToAnotherMaster)
{
    NewDeck p;
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
    tv_stdptr<ISlideLayout> own;
    ASSERT_EQ(S_OK, DuplicateLayout(p.master, p.layout(vyLayoutPictureWithCaption), own.put()));
    own->setName(u"Photo and words");
    own->setSlideLayoutType(LayoutCustom);
    GetPlaceholderShape(own.get(), PlaceholderPicture)->setOffset({ 123456, 234567 });
    ISlide *first = p.addSlide(own.get()), *second = p.addSlide(own.get());
    for (ISlide *slide : { first, second })
        ASSERT_EQ(S_OK, changeSlideDesign({ slide }, other.get()));
    ISlideBase *taken = first->getFollowedSlide();
    EXPECT_EQ(taken, second->getFollowedSlide());
    EXPECT_EQ(static_cast<ISlideBase *>(other.get()), taken->getFollowedSlide());
    EXPECT_EQ(QPointF(123456, 234567), GetPlaceholderShape(taken, PlaceholderPicture)->offset());
}

TEST(Layouts, theirOwnPlacesDontCoverTheTitleOfAnotherMaster)
{
    for (const int top : { 70, 126, 200 }) { // the second one reaches only the title's edge, as in many decks
        NewDeck p;
        tv_stdptr<IMaster> other;
        ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
        // The title is altered after the copy was made, so the other design keeps its usual, lower
        // title, while this one ends at 60 points.
        VynIndividualShape *title = GetPlaceholderShape(p.master, PlaceholderTitle);
        title->setOffset({ title->offset().x(), 0 });
        title->setExtents({ title->extents().width(), 60 * EmuPerPoint });
        tv_stdptr<ISlideLayout> own;
        ASSERT_EQ(S_OK, DuplicateLayout(p.master, p.layout(vyLayoutObject), own.put()));
        own->setName(u"Large photo");
        own->setSlideLayoutType(LayoutCustom);
        VynIndividualShape *place = GetPlaceholderShape(own.get(), PlaceholderObject);
        place->setPlaceholderType(PlaceholderPicture);
        place->setOffset({ place->offset().x(), top * EmuPerPoint });
        ISlide *slide = p.addSlide(own.get());
        ASSERT_EQ(S_OK, changeSlideDesign({ slide }, other.get()));
        const VynIndividualShape *now = GetPlaceholderShape(slide->getFollowedSlide(), PlaceholderTitle);
        // A photo from 70 points down clears the old title but would cover the new one, so there
        // the layout keeps the old title. From 126 points it just touches the edge and from 200 it
        // is well below; then the title is that of the new design.
        EXPECT_EQ((top == 70 ? title : GetPlaceholderShape(other.get(), PlaceholderTitle))->transform2DFetcher()->rect(), now->transform2DFetcher()->rect()) << top;
    }
}

// The look of a footer comes from the design, but its words and what people changed by hand stay.
// The old one has 14 points and blue, the new one 11 points; one slide has a red footer and one
// has a few bold letters.
TEST(Layouts, FootersLookAsAnotherMasterSays)
{
    NewDeck p;
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
    const auto resize = [](VynIndividualShape *shape, int points) {
        TextTarget({ wholeText(shape->textFrame()) }).changeFonts([points](IKTextFont *font, const TextPiece &) { return font->SetSize(points * int(TwipsPerPoint)); });
    };
    VynIndividualShape *old = GetPlaceholderShape(p.layout(vyLayoutObject), PlaceholderFooter);
    say(old, QStringLiteral("Confidential"));
    resize(old, 14);
    setInkOf(old, Qt::blue);
    ISlide *slide = p.addSlide(p.layout(vyLayoutObject)), *warning = p.addSlide(p.layout(vyLayoutObject)), *oneWord = p.addSlide(p.layout(vyLayoutObject));
    for (ISlide *each : { slide, warning, oneWord })
        AddHeadersFooters(each, { old });
    setInkOf(GetPlaceholderShape(warning, PlaceholderFooter), Qt::red);
    const auto part = [oneWord](int start, int length) { return wholeText(GetPlaceholderShape(oneWord, PlaceholderFooter)->textFrame()).part({ start, length }); };
    // Four letters from position 3 on: "fide" in "Confidential". The samples at 0, 3 and 7 below
    // lie before, at the start of, and just after them.
    TextTarget({ part(3, 4) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetBold(true); });
    VynIndividualShape *designed = GetPlaceholderShape(layoutOfType(other.get(), vyLayoutObject), PlaceholderFooter);
    say(designed, QStringLiteral("Footer"));
    resize(designed, 11);
    ASSERT_EQ(S_OK, changeSlideDesign({ slide, warning, oneWord }, other.get()));
    // A new slide of the other design serves as the measure, so the test needn't know which ink
    // that design uses.
    ISlide *next = p.addSlide(layoutOfType(other.get(), vyLayoutObject));
    AddHeadersFooters(next, { designed });
    VynIndividualShape *footer = GetPlaceholderShape(slide, PlaceholderFooter), *ofNext = GetPlaceholderShape(next, PlaceholderFooter);
    EXPECT_EQ("Confidential", shapeText(footer));
    EXPECT_EQ(11, sizeOf(footer));
    EXPECT_EQ(sizeOf(ofNext), sizeOf(footer));
    EXPECT_EQ(inkOf(ofNext), inkOf(footer));
    EXPECT_EQ(QColor(Qt::red), inkOf(GetPlaceholderShape(warning, PlaceholderFooter))) << "as people wanted it";
    for (const auto &[start, isBold] : { std::pair(0, false), std::pair(3, true), std::pair(7, false) }) {
        EXPECT_EQ(isBold, part(start, 1).font()->GetPropA(Chp::Bold, nullptr) != 0) << start;
        // Size is read letter by letter, since the bold part is a run of its own and could keep
        // the old 14 points by mistake. 11 points are 220 twips.
        EXPECT_EQ(11 * TwipsPerPoint, part(start, 1).font()->GetPropA(Chp::FontSize, nullptr)) << start;
    }
}

TEST(Layouts, SlideNumbersKeepTheirTotalOnAnotherMasterOfTheDeck)
{
    NewDeck p;
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
    ISlideLayout *layout = p.layout(vyLayoutTitleOnly);
    VynIndividualShape *number = GetPlaceholderShape(layout, PlaceholderSlideNumber);
    // Taken before words are added, so it holds just the number field. say() then puts its words
    // in front of it.
    const QString bare = shapeText(number);
    say(number, QStringLiteral("Of 40: "));
    ISlide *slide = p.addSlide(layout);
    AddHeadersFooters(slide, { number });
    const auto shown = [slide] { return shapeText(GetPlaceholderShape(slide, PlaceholderSlideNumber)); };
    ASSERT_EQ(S_OK, changeSlideDesign({ slide }, other.get()));
    EXPECT_EQ("Of 40: " + bare, shown());
    // With true the slide takes the number as the layout would have it, without the words in
    // front.
    followSlideNumber(layout, slide, true);
    EXPECT_EQ(bare, shown()) << "another deck has another total";
}

TEST(Layouts, NewSlidesGoOnInTheColoursOfTheOneBefore)
{
    // The changed colours belong to the slide and not to its design. The scheme is copied before
    // Accent1 is set, so the design stays as it was. Position 1 puts the new slide right behind
    // this one, whose colours it must take.
    NewDeck p;
    ISlide *slide = p.addSlide(p.layout(vyLayoutObject));
    drawing::ThemeColorScheme colors(*slide->getThemeAgent()->colorScheme());
    colors.setColor(drawing::Color::Accent1, drawing::Color::fromQColor(Qt::magenta));
    ASSERT_EQ(S_OK, setThemeParts(slide, { &colors }));
    tv_stdptr<ISlide> next;
    ASSERT_EQ(S_OK, newSlide(p.document.get(), 1, vyLayoutObject, next.put()));
    EXPECT_TRUE(colors == *next->getThemeAgent()->colorScheme());
}

// After the swap the shape drawn first lies on the right. A match by order of drawing would
// exchange the columns on the other design.
TEST(Layouts, ColumnsKeepTheirSidesWhicheverWasDrawnFirst)
{
    NewDeck p;
    ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
    p.change(slide, vyLayoutTwoObjects);
    PlaceholderShapes shapes, places;
    collectContentPlaceholders(slide, shapes);
    const Placeholder left = shapes[1]->placeholderValue();
    shapes[1]->setPlaceholderValue(shapes[2]->placeholderValue());
    shapes[2]->setPlaceholderValue(left);
    say(shapes[1], QStringLiteral("Right"));
    say(shapes[2], QStringLiteral("Left"));
    tv_stdptr<IMaster> other;
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
    collectContentPlaceholders(layoutOfType(other.get(), vyLayoutTwoObjects), places);
    // The places become 11 and 12, numbers that fit neither shape, so a match by number fails as
    // well. What remains is where the columns lie.
    for (size_t i = 1; i < places.size(); ++i)
        places[i]->setPlaceHolderIndex(uint32_t(10 + i)); // each program counts them in its own way
    ASSERT_EQ(S_OK, changeSlideDesign({ slide }, other.get()));
    EXPECT_EQ(places[2], shapes[1]->follow());
    EXPECT_EQ(places[1], shapes[2]->follow());
}

// The columns pass through a layout with more places, with none for them or with a single one, and
// return. They must still know their sides, though drawing order says the opposite.
TEST(Layouts, ColumnsStayTheLeftAndTheRightOneThroughOthers)
{
    for (const int between : { vyLayoutComparison, vyLayoutBlank, vyLayoutTitle, vyLayoutObject }) {
        NewDeck p;
        ISlide *slide = p.addSlide(p.layout(vyLayoutBlank));
        p.change(slide, vyLayoutTwoObjects);
        PlaceholderShapes shapes, places;
        collectContentPlaceholders(slide, shapes);
        // The names tell where the shapes will lie once their values are exchanged below; up to
        // then the first one is still the left column.
        VynIndividualShape *left = shapes[2], *right = shapes[1]; // the right one was drawn first
        const Placeholder first = right->placeholderValue();
        right->setPlaceholderValue(left->placeholderValue());
        left->setPlaceholderValue(first);
        say(left, QStringLiteral("Left"));
        say(right, QStringLiteral("Right"));
        p.change(slide, between);
        if (between == vyLayoutComparison) {
            collectContentPlaceholders(p.layout(between), places);
            // The places of a comparison are the title, left heading, left content, right heading
            // and right content. The columns belong to 2 and 4; filling places in turn would put
            // the left text into heading 1.
            EXPECT_EQ(places[2], left->follow()) << "below the heading, not in it";
            EXPECT_EQ(places[4], right->follow());
        }
        p.change(slide, vyLayoutTwoObjects);
        EXPECT_LT(left->transform2DFetcher()->rect().right(), right->transform2DFetcher()->rect().left()) << between;
    }
}

// Without numbers both contents look alike to a search and could end on the same place. Each must
// get its own, in order, whether the slide is new or copied from another deck.
TEST(Layouts, ColumnsLieSideBySideWherePlacesHaveNoNumbers)
{
    for (const bool isCopy : { false, true }) {
        NewDeck from, deck;
        ISlideLayout *layout = deck.layout(vyLayoutTwoObjects);
        PlaceholderShapes places, contents;
        collectContentPlaceholders(layout, places);
        for (size_t i = 1; i < places.size(); ++i)
            places[i]->setPlaceholderValue({}); // as other programs write them
        tv_stdptr<ISlide> source, slide;
        ASSERT_EQ(S_OK, newSlide(0, from.layout(vyLayoutTwoObjects), source.put()));
        ASSERT_EQ(S_OK, isCopy ? copySlide(source.get(), layout, 0, slide.put()) : newSlide(0, layout, slide.put()));
        collectContentPlaceholders(slide.get(), contents);
        ASSERT_EQ(places.size(), contents.size());
        for (size_t i = 0; i < places.size(); ++i)
            EXPECT_EQ(places[i], contents[i]->follow()) << isCopy << i;
    }
}

// Two layouts have the same name and type but come from different designs. Moved in one call, they
// must not be taken for one another on the third.
TEST(Layouts, ThoseOfSeveralMastersStayApartOnANewOne)
{
    NewDeck p;
    tv_stdptr<IMaster> other, third;
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, other.put()));
    ASSERT_EQ(S_OK, copyMaster(p.master, p.document.get(), -1, third.put()));
    std::vector<ISlide *> slides;
    for (IMaster *master : { p.master, other.get() }) {
        tv_stdptr<ISlideLayout> own;
        ASSERT_EQ(S_OK, DuplicateLayout(master, layoutOfType(master, vyLayoutPictureWithCaption), own.put()));
        own->setName(u"Photo and words");
        own->setSlideLayoutType(LayoutCustom);
        // The list still lacks this slide, so the offsets are 1000 for the first and 2000 for the
        // second; they tell the layouts apart at the end.
        GetPlaceholderShape(own.get(), PlaceholderPicture)->setOffset({ 1000.0 * double(slides.size() + 1), 0 });
        slides.push_back(p.addSlide(own.get()));
    }
    ASSERT_EQ(S_OK, changeSlideDesign(slides, third.get()));
    for (size_t i = 0; i < slides.size(); ++i)
        EXPECT_EQ(QPointF(1000.0 * double(i + 1), 0), GetPlaceholderShape(slides[i]->getFollowedSlide(), PlaceholderPicture)->offset());
}

// Each slide is inserted at 0 and so stands first when it is looked at. The cases give the type
// asked for, the layout type that answers and the number of shapes: type 2 is answered by the
// layout for objects, and a blank slide has none.
TEST(Layouts, NewSlidesHaveThePlaceholdersOfTheirLayout)
{
    NewDeck deck;
    const struct {
        int type, layout;
        size_t shapes;
    } cases[] = { { vyLayoutTitle, vyLayoutTitle, 2 }, { 2, vyLayoutObject, 2 },
        { vyLayoutComparison, vyLayoutComparison, 5 }, { vyLayoutBlank, vyLayoutBlank, 0 } };
    for (const auto &c : cases) {
        tv_stdptr<ISlide> slide;
        ASSERT_EQ(S_OK, newSlide(deck.document.get(), 0, c.type, slide.put()));
        EXPECT_EQ(slide.get(), deck->slides()->item(0));
        EXPECT_EQ(c.layout, static_cast<ISlideLayout *>(slide->getFollowedSlide())->slideLayoutType());
        EXPECT_EQ(c.shapes, textsOf(slide.get()).size());
    }
    tv_stdptr<ISlideLayout> made;
    ASSERT_EQ(S_OK, KVynObjectCreator::newDefaultSlideLayout(deck->designs()->masterItem(0), 0, 7, made.put()));
    const WCHAR *name = nullptr;
    ASSERT_EQ(S_OK, made->getName(&name));
    EXPECT_EQ(layoutTypeName(7), QString::fromUtf16(name));
    EXPECT_EQ("Title and Diagram or Organization Chart", layoutTypeName(7));
    EXPECT_TRUE(layoutTypeName(32).isEmpty());
}

// The setting is made on the title and body of the master alone and must reach the contents of a
// new slide through whatever layout lies between. The second value replaces the first in the same
// deck, so a copy left behind in a layout would show.
TEST(Layouts, MastersDecideForAllSlidesWhetherTextsShrink)
{
    using drawing::TextAutoFit;
    NewDeck deck;
    for (const TextAutoFit fit : { TextAutoFit::ShrinkText, TextAutoFit::None }) {
        for (const PlaceholderType type : { PlaceholderTitle, PlaceholderBody })
            GetPlaceholderShape(deck.master, type)->makeTextFrame()->setAutoFit(fit);
        for (int i = 0; i < deck.master->followLayoutCount(); ++i) {
            tv_stdptr<ISlide> slide;
            ASSERT_EQ(S_OK, newSlide(0, deck.master->followLayout(i), slide.put()));
            PlaceholderShapes shapes;
            collectContentPlaceholders(slide.get(), shapes);
            for (VynIndividualShape *shape : shapes)
                EXPECT_EQ(fit, shape->makeTextFrame()->autoFit()) << i << ' ' << shape->placeholderType();
        }
    }
}

// With the types erased the position has to decide: the first layout serves for titles and the
// second for contents, whether text or objects are asked for.
TEST(Layouts, NewSlidesForContentsAreNoTitleSlidesWhereLayoutsDontTellTheirType)
{
    NewDeck deck;
    ISlideLayout *first = deck.master->followLayout(0), *second = deck.master->followLayout(1);
    for (int i = 0; i < deck.master->followLayoutCount(); ++i)
        deck.master->followLayout(i)->setSlideLayoutType(LayoutCustom);
    EXPECT_EQ(first, layoutOfType(deck.master, vyLayoutTitle));
    EXPECT_EQ(second, layoutOfType(deck.master, vyLayoutText));
    EXPECT_EQ(second, layoutOfType(deck.master, vyLayoutObject));
}

TEST(Layouts, Copies)
{
    NewDeck deck;
    ISlideLayout *source = deck.layout(vyLayoutComparison);
    // The count before the copy is also the index where the copy must stand, at the end of the
    // list.
    const int count = deck.master->followLayoutCount();
    tv_stdptr<ISlideLayout> copy;
    zav::RawParts parts;
    parts.append({ "transition", "transition", {}, zbase::byteSource("<t/>") });
    source->getRecord()->setRawParts(parts);
    ASSERT_EQ(S_OK, DuplicateLayout(deck.master, source, copy.put()));
    EXPECT_EQ(copy.get(), deck.master->followLayout(count));
    EXPECT_TRUE(copy->getRecord()->rawParts().find("transition", "transition"));
    EXPECT_EQ(textsOf(source), textsOf(copy.get()));
    const WCHAR *name = nullptr, *first = nullptr;
    source->getName(&first);
    copy->getName(&name);
    // The copy stays apart from its source by the prefix "1_".
    EXPECT_EQ(u"1_" + std::u16string(first), name);

    // Into another presentation, whose font table differs.
    NewDeck other;
    tv_stdptr<ISlideLayout> there;
    ASSERT_EQ(S_OK, DuplicateLayout(other.master, source, there.put()));
    EXPECT_EQ(textsOf(source), textsOf(there.get()));
}

// In this deck the layouts are light and only the title layout shows the dark ground of the
// master. A layout from elsewhere without a ground of its own takes what its kind has here, so
// blank becomes light and title dark; one with its own ground keeps it.
TEST(Layouts, ThoseThatComeFromElsewhereHaveTheGroundOfTheirNewNeighbours)
{
    constexpr unsigned Dark = 0x000040, Light = 0xFFFFF0, Own = 0x80FF80;
    const auto paint = [](ISlideBase *page, unsigned color) { page->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromRgb(color))); };
    const struct { int type; bool hasOwn; unsigned ground; } cases[]
        = { { vyLayoutBlank, false, Light }, { vyLayoutTitle, false, Dark }, { vyLayoutBlank, true, Own } };
    for (const auto &c : cases) {
        // Only the title slide shows the master's own ground.
        NewDeck deck, other;
        paint(deck.master, Dark);
        for (int i = 0; i < deck.master->followLayoutCount(); ++i) {
            if (deck.master->followLayout(i)->slideLayoutType() != vyLayoutTitle)
                paint(deck.master->followLayout(i), Light);
        }
        if (c.hasOwn)
            paint(other.layout(c.type), Own);
        tv_stdptr<ISlideLayout> copy;
        ASSERT_EQ(S_OK, adoptLayout(deck.master, other.layout(c.type), copy.put()));
        EXPECT_EQ(c.ground, copy->getEffectiveBackground()->fill().color().getRgb()) << c.type;
    }
}

// The title is white because its own master is dark blue. On the white master it would be unseen,
// so adopting the layout has to change the ink in the copy.
TEST(Layouts, TitlesOfThoseThatComeFromElsewhereCanBeReadOnTheirNewGround)
{
    NewDeck light, dark;
    for (const auto &[deck, ground] : { std::pair(&light, 0xFFFFFFu), std::pair(&dark, 0x000040u) })
        deck->master->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromRgb(ground)));
    const auto fontOf = [](ISlideBase *layout) {
        AbstractTextStream *text = GetPlaceholderShape(layout, PlaceholderTitle)->makeTextFrame()->ensureTextStream();
        const TxBeanGCPRange all { 0, text->GetLength() };
        tv_stdptr<IKTextFont> font;
        EXPECT_EQ(S_OK, text->GetTextFonts(&all, 0, font.put()));
        return font;
    };
    ISlideLayout *layout = dark.layout(vyLayoutTitleOnly);
    // Set on the layout's own text and not inherited, so the copy brings the white along and can't
    // get a new ink from the master by chance.
    fontOf(layout)->SetTextFill(drawing::Fill(drawing::Color::fromQColor(Qt::white)));
    tv_stdptr<ISlideLayout> copy;
    ASSERT_EQ(S_OK, adoptLayout(light.master, layout, copy.put()));
    const QColor ink = drawing::FillFetcher(copy->getShapeTree()->colorScheme(), fontOf(copy.get())->GetTextFill()).fillColor();
    EXPECT_LE(drawing::ReadableContrast, drawing::contrast(ink, Qt::white));
}

TEST(Layouts, LostPlaceholdersOfMastersComeBack)
{
    NewDeck deck;
    VynIndividualShape *title = GetPlaceholderShape(deck.master, PlaceholderTitle);
    // Read before the title is removed, as it is the only measure of where the new one belongs.
    const QRectF place = title->transform2DFetcher()->rect();
    title->getParent()->removeChild(title);
    VynIndividualShape *again = deck.master->addPlaceholder(PlaceholderTitle, false);
    ASSERT_TRUE(again);
    EXPECT_EQ(place, again->transform2DFetcher()->rect());
    EXPECT_EQ("Click to edit Master title style", shapeText(again).toStdString());
    // The titles of the layouts followed the removed shape. They must be tied to the new one, or
    // later changes of the master wouldn't reach them.
    EXPECT_EQ(again, GetPlaceholderShape(deck.layout(vyLayoutObject), PlaceholderTitle)->follow());
}

TEST(Layouts, GalleriesShowThemPageByPage)
{
    // Ready-made slides without a picture, or with another kind of name, aren't offered.
    const QTemporaryDir folder;
    const QDir root(folder.path());
    for (const char *file : { "layout/wideLayout/presetLayout_3.pptx", "layout/wideLayout/presetLayout_1.pptx",
             "layout/wideLayout/presetLayout_0.pptx", "layout/wideLayout/presetLayout_x.pptx",
             "layout/wideLayout/PresetLayout_2.pptx", "layout/wideLayout/presetLayout_4.pptx",
             "thumbnail/wideLayout/presetLayout_1.png", "thumbnail/wideLayout/presetLayout_3.png" }) {
        // QFile creates no folders, so the path is made first. The files stay empty, since here
        // their names are enough.
        root.mkpath(QFileInfo(QLatin1String(file)).path());
        QFile made(root.filePath(QLatin1String(file)));
        made.open(QFile::WriteOnly);
    }
    KPresetCustomLayoutHelper::setRoot(folder.path() + QLatin1Char('/'));
    EXPECT_EQ(QStringList({ "presetLayout_1", "presetLayout_3" }), KPresetCustomLayoutHelper::layoutNames());

    NewDeck deck;
    KSlideLayoutHelp help(deck.document.get(), nullptr, deck.addSlide(deck.layout(vyLayoutObject)));
    // Eleven layouts of the design and two preset ones make 13, in pages of four: 4, 4, 4, 1 and
    // then none. The third page holds the last three layouts and the first preset, so it crosses
    // from one kind to the other.
    const int pages[] = { 4, 4, 4, 1, 0 };
    for (int page = 1; page <= 5; ++page)
        EXPECT_EQ(pages[page - 1], help.loadLocalLayout(page, 4)) << page;
    // The root is shared by whoever uses the helper and the folder is deleted at the end of the
    // test, so it is taken back before the expectations.
    KPresetCustomLayoutHelper::setRoot({});
    QStringList names;
    for (const KThumbnailGroup &group : help.groups()) {
        for (const KThumbnailInfo &item : group.items)
            names << item.name;
    }
    // The groups gather what the five calls loaded. No name may be missing or come twice where one
    // page ends and the next begins.
    EXPECT_EQ(13, names.size());
    EXPECT_EQ(0, names.removeDuplicates());
    EXPECT_TRUE(help.groups().at(0).items.at(1).bSelect);
    EXPECT_EQ(E_FAIL, help.loadMasterLayoutByDesignRange(2, 1));
    EXPECT_EQ(E_FAIL, KPresetCustomLayoutHelper::newPresetSlide(deck.document.get(), "nothing", 0));
}
