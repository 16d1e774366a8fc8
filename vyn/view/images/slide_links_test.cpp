/*
 * Checks where the links of a slide lead, where they can be clicked and how followed ones are
 * marked. The tests build shapes, words or slides through the automation interfaces, then look at
 * what a new SlideImgGenerator lists, what printing gives or what slideOfLink answers. Links are
 * listed from the lowest to the topmost, so a test that wants what a click takes looks at the last
 * one that fits. Shapes are placed in points and links come back in twips, 20 to the point: a page
 * of 720 by 540 points is 14400 by 10800. Cases in a table share one document, so what a round
 * leaves behind must not reach the next.
 */
#include "vyn/view/images/slide_links.h"

#include "core/api/shape_formats.h"
#include "core/api/three_d_format.h"
#include "vyn/api/interfaces/formats.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/api/interfaces/table.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/automation/shapes/shapes_for_tests.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/printing/print_agent.h"

using zbase::tv_bstr;
using zbase::tv_stdptr;

// Goes through the same steps for words in a plain shape and for words in a table cell, because
// the two keep their text frames in different places. Following a link must change the picture on
// the screen, leave the printed page alone and mark just the words that have this address.
TEST_F(ShapesTest, followedLinksAreMarked)
{
    const auto shape = box();
    tv_stdptr<vynoldapi::Shape> tableShape, cellShape;
    tv_stdptr<vynoldapi::Table> table;
    tv_stdptr<vynoldapi::Cell> cell;
    ASSERT_EQ(S_OK, shapes->AddTable(1, 2, 10, 10, 300, 60, tableShape.put()));
    ASSERT_EQ(S_OK, tableShape->get_Table(table.put()));
    ASSERT_EQ(S_OK, table->Cell(1, 2, cell.put()));
    ASSERT_EQ(S_OK, cell->get_Shape(cellShape.put()));
    // A cell has no core shape to ask for its text frame here; the frames come from the content of
    // the table's shape. The table has one row and two columns, so the last frame is that of cell
    // (1, 2).
    auto *cells = dynamic_cast<drawing::IShapeContent *>(getCoreShapeOfApiShape(tableShape.get())->getGraphicData());
    ASSERT_TRUE(cells);
    const std::pair<vynoldapi::Shape *, drawing::AbstractTextFrame *> texts[] = {
        { shape.get(), getCoreShapeOfApiShape(shape.get())->textFrame() },
        { cellShape.get(), cells->innerTexts().back() },
    };
    for (const auto &[owner, own] : texts) {
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        ASSERT_EQ(S_OK, owner->get_TextFrame(frame.put()));
        ASSERT_EQ(S_OK, frame->get_TextRange(text.put()));
        ASSERT_EQ(S_OK, text->put_Text(tv_bstr("one two").get()));
        const char *const addresses[] = { "https://one.example/", "https://two.example/" };
        for (int i = 0; i < 2; ++i) {
            tv_stdptr<vynoldapi::TextRange> word;
            tv_stdptr<vynoldapi::ActionSettings> actions;
            tv_stdptr<vynoldapi::ActionSetting> click;
            tv_stdptr<vynoldapi::Hyperlink> link;
            // Characters counts from 1: the rounds take 1 to 3, "one", and 5 to 7, "two". The
            // blank between them stays without a link.
            ASSERT_EQ(S_OK, text->Characters(1 + 4 * i, 3, word.put()));
            ASSERT_EQ(S_OK, word->get_ActionSettings(actions.put()));
            ASSERT_EQ(S_OK, actions->Item(1, click.put()));
            ASSERT_EQ(S_OK, click->get_Hyperlink(link.put()));
            ASSERT_EQ(S_OK, link->put_Address(tv_bstr(addresses[i]).get()));
        }
        // Makes a print service of its own for each call, so that the second sheet is drawn from
        // the document as it is by then.
        const auto printed = [&] {
            tv_stdptr<IPrintService> pages;
            EXPECT_EQ(S_OK, _vyCreatePrintService(slide()->getPresentation(), PrintJob(), pages.put()));
            zpt::ImagePainter painter(800, 600, 1, QImage::Format_RGB32, 0xFFFFFFFF);
            painter.setupPageCoordinate();
            pages->DrawPage(0, &painter);
            painter.end();
            return painter.image();
        };
        // Both pictures must be taken before markFollowed. In the round of the cell the shape's
        // second word is already marked in them, so a difference afterwards has to come from the
        // cell.
        const QImage sheet = printed(), shown = paintSlide(slide(), { 800, 600 });
        markFollowed(slide(), addresses[1], {});
        EXPECT_NE(shown, paintSlide(slide(), { 800, 600 }));
        EXPECT_EQ(sheet, printed()) << "readers of paper haven't followed any";
        AbstractTextStream *stream = own->textstream();
        // Positions in the stream count from 0, unlike those of Characters: 0 lies in "one" and 4
        // is the first letter of "two". A font that can't be read counts as not marked, which the
        // check on position 4 would bring to light.
        const auto isMarked = [stream](int position) {
            tv_stdptr<KTextFontBase> font;
            TxBeanGCPRange range;
            return SUCCEEDED(stream->GetFontByIndex(stream->LocateSpanGCP(position), font.put(), &range)) && font->TextActionTriggered();
        };
        EXPECT_FALSE(isMarked(0));
        EXPECT_TRUE(isMarked(4));
    }
}

TEST_F(ShapesTest, mailGoesToTheAddressThatReadersSee)
{
    const struct { const char *words, *link, *mail; } cases[] = {
        { "sales@acme.example", "mailto:you@yourfirm.example", "mailto:sales@acme.example" },
        { "sales@acme.example", "mailto:sales@acme.example?subject=Offer", "mailto:sales@acme.example?subject=Offer" },
        { "Write to us", "mailto:sales@acme.example", "mailto:sales@acme.example" },
        { "(sales@acme.example).", "mailto:sales@acme.example?subject=Offer", "mailto:sales@acme.example?subject=Offer" },
        { "(sales@acme.example).", "mailto:you@yourfirm.example", "mailto:sales@acme.example" },
        { "last@acme.example", "mailto:first.last@acme.example", "mailto:first.last@acme.example" }, // behind a bold "first."
    };
    for (const auto &c : cases) {
        const auto shape = box();
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        shape->get_TextFrame(frame.put());
        frame->get_TextRange(text.put());
        text->put_Text(tv_bstr(c.words).get());
        text->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        ASSERT_EQ(S_OK, link->put_Address(tv_bstr(c.link).get()));
        // Asks for the whole page in twips. The shape of this round is the newest and lies on top,
        // hence back() below.
        const std::vector<SlideLink> links = SlideImgGenerator(presentation->coreDocument()->documentLayer()).links(slide(), QRectF(0, 0, 14400, 10800));
        ASSERT_FALSE(links.empty());
        EXPECT_EQ(c.mail, links.back().address.toStdString());
        shape->Delete();
    }
}

// A link that came from others ends as soon as somebody changes the words that have it, by typing
// over them, into them or by deleting some. Changes before or behind the linked words leave it,
// and so does writing the same words in capitals. A link that isn't marked as coming from others
// outlives the same change.
TEST_F(ShapesTest, linksOfOthersEndWhenPeopleWriteIntoThem)
{
    const QString address = "https://one.example/";
    tv_stdptr<IKDrawingDataMgr> data;
    slide()->getPresentation()->getDrawingDataManager(data.put());
    // Positions count from 0 in "Call Sample Ltd": "Sample" is 5 to 10, the blank behind it 11,
    // and 15 is the end of the text. So { 5, 6, "A" } puts "A" in place of "Sample", { 11, 1, "" }
    // takes out a blank within the link, and { 0, 4, "Mail" } touches only what stands before it.
    const struct {
        bool isOfOthers;
        int at, removed;
        const char *typed;
        bool leads;
        int linkedFrom = 6; // a whole line with its end
    } cases[] = { { true, 5, 6, "A", false }, { true, 11, 1, "", false }, { true, 0, 12, "", false }, { true, 0, 12, "A", false }, { true, 7, 0, "x", false }, { true, 0, 4, "Mail", true }, { true, 15, 0, "!", true }, { true, 5, 6, "SAMPLE", true }, { false, 5, 6, "A", true },
        { true, 15, 0, "!", true, 1 }, { true, 15, 0, "\r", true, 1 } };
    for (const auto &c : cases) {
        const auto shape = box();
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text, words;
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        shape->get_TextFrame(frame.put());
        frame->get_TextRange(text.put());
        text->put_Text(tv_bstr("Call Sample Ltd").get());
        // The text has 15 letters and Characters counts from 1, so 16 - linkedFrom reaches just to
        // its end: 10 letters from 6, "Sample Ltd", and all 15 from 1.
        text->Characters(c.linkedFrom, 16 - c.linkedFrom, words.put());
        words->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        ASSERT_EQ(S_OK, link->put_Address(tv_bstr(address).get()));
        // This entry in the folder of links is what makes the link one of others; without it the
        // same address counts as the people's own.
        if (c.isOfOthers)
            drawing::linkFolderOf(data->pictureStore()).moveLink(nameOfClick(address), address);
        const QString typed = c.typed;
        AbstractTextStream *stream = getCoreShapeOfApiShape(shape.get())->textFrame()->textstream();
        // Pure deletion goes through DeleteText, while InsertText both removes and writes. The
        // cases need both ways, as a link must end on either.
        if (typed.isEmpty()) {
            const TxBeanGCPRange gone { c.at, c.removed };
            stream->DeleteText(&gone, 1, 0, 0);
        } else {
            stream->InsertText(c.at, c.removed, wstr(typed), typed.size(), nullptr, 0);
        }
        // Compares with "is empty", so the two have to differ: a case that leads somewhere wants a
        // list that isn't empty. The number printed on failure is the index of the case.
        EXPECT_NE(c.leads, SlideImgGenerator(presentation->coreDocument()->documentLayer()).links(slide(), QRectF(0, 0, 14400, 10800)).empty()) << &c - cases;
        shape->Delete();
    }
}

// Five links are set and two may come out. The two large boxes on the page below and the script
// address are left out; the small button below and the slide's own shape remain, in this order.
TEST_F(ShapesTest, shapesLeadSomewhereInDocumentsToo)
{
    const auto link = [](vynoldapi::Shape *shape, const char *address, const char *place) {
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        ASSERT_EQ(S_OK, shape->get_ActionSettings(actions.put()));
        ASSERT_EQ(S_OK, actions->Item(1, click.put()));
        ASSERT_EQ(S_OK, click->get_Hyperlink(link.put()));
        ASSERT_EQ(S_OK, link->put_Address(tv_bstr(address).get()));
        ASSERT_EQ(S_OK, link->put_SubAddress(tv_bstr(place).get()));
    };
    link(box().get(), "https://one.example/", "/ticket/7");
    tv_stdptr<vynoldapi::Shapes> below;
    tv_stdptr<vynoldapi::Shape> button;
    // These shapes belong to the page that the slide follows, not to the slide, so their links
    // come first in the list.
    ASSERT_EQ(S_OK, createShapes(presentation, slide()->getFollowedSlide()->getShapeTree(), below.put()));
    // Each box takes half of the page, from 0 and from 360 points, so together they leave no free
    // place. Large links that come from the page below must not catch each click of a reader.
    for (const bool isRight : { false, true }) { // readers click anywhere
        tv_stdptr<vynoldapi::Shape> cover;
        ASSERT_EQ(S_OK, below->AddTextbox(oldapi::ZavTextOrientation(1), isRight * 360, 0, 360, 540, cover.put()));
        cover->put_Height(540);
        link(cover.get(), "https://other.example/", "");
    }
    ASSERT_EQ(S_OK, below->AddTextbox(oldapi::ZavTextOrientation(1), 0, 0, 100, 50, button.put()));
    link(button.get(), "talks.pptx", "3");
    // Neither the blank in front nor the tab inside the word may make this pass for an address of
    // another kind; it has to be missing from the list.
    link(box(400).get(), " java\tscript:app.alert(1)", "");
    SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
    const std::vector<SlideLink> links = generator.links(slide(), QRectF(0, 0, 14400, 10800));
    ASSERT_EQ(2u, links.size());
    EXPECT_EQ(QStringLiteral("talks.pptx"), links[0].address) << "below the slide's own";
    EXPECT_EQ(QStringLiteral("https://one.example/#/ticket/7"), links[1].address);
    EXPECT_FALSE(links[1].rect.isEmpty());

    tv_stdptr<IPrintOption> options;
    tv_stdptr<IPrintService> pages;
    slide()->getPresentation()->getPrintOptions(options.put());
    options->setOutputType(IPrintOption::PrintNotes);
    ASSERT_EQ(S_OK, _vyCreatePrintService(slide()->getPresentation(), PrintJob(), pages.put()));
    const std::vector<SlideLink> printed = pages->GetSlideLinks(0, 0);
    ASSERT_EQ(2u, printed.size()) << "on pages of notes as well";
    // Notes pages show the slide smaller, so the links have to go through the same transform as
    // the picture. The check on the width makes sure that it really shrinks here; otherwise the
    // comparison would also hold for links that were never mapped.
    const QRectF place = pages->GetSlideTransform(0).mapRect(links[1].rect);
    EXPECT_LT(place.width(), links[1].rect.width() * 0.9);
    EXPECT_EQ(place, printed[1].rect);
}

// Who tries out a show notices nothing of links where clicks go elsewhere.
TEST_F(ShapesTest, readersCanClickWhatClicksTakeInShows)
{
    const auto link = [](vynoldapi::Shape *shape) {
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        shape->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        link->put_Address(tv_bstr("https://one.example/").get());
    };
    // Gives the share of the page that links cover, 0 to 1, as the sum of their rectangles. A pane
    // of 144 by 540 points is 2880 by 10800 twips, or 0.2. A link that no single rectangle fills
    // adds several smaller ones.
    const auto covered = [this] {
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        double area = 0;
        for (const SlideLink &link : generator.links(slide(), QRectF(0, 0, 14400, 10800)))
            area += link.rect.width() * link.rect.height() / 14400 / 10800;
        return area;
    };
    // Without fill, line and words nobody sees this shape, though it still has a link. Panes go
    // over the full height, so the width alone decides how much of the page they take.
    const auto linkPane = [&](float left, float width) {
        const auto pane = box(left, 0, width, 540);
        tv_stdptr<vynoldapi::FillFormat> fill;
        tv_stdptr<vynoldapi::LineFormat> line;
        pane->get_Fill(fill.put());
        pane->get_Line(line.put());
        fill->put_Visible(oldapi::zavFalse);
        line->put_Visible(oldapi::zavFalse);
        link(pane.get());
    };
    // least and most bound what covered() may give. They lie apart where the form is followed in
    // steps or where more than one way of measuring will do.
    const struct {
        const char *what;
        std::function<void()> make;
        double least, most;
    } cases[] = {
        { "a button over the whole page", [&] { link(box(0, 0, 720, 540).get()); }, 1, 1 },
        { "one that nobody sees", [&] { linkPane(0, 720); }, 0, 0 },
        { "parts of a map", [&] {
             // Four panes of a fifth each cover 0.8 and leave the right fifth free. Each is small
             // enough to keep its link, unlike the single pane over the whole page in the case
             // before.
             for (const float left : { 0, 144, 288, 432 })
                 linkPane(left, 144);
         }, 0.8, 0.82 },
        { "a circle", [&] {
             // A circle of 540 points fills 0.785 of its square, and the square is 0.75 of the
             // page: 0.589 in all. The upper bound still lets the whole square pass.
             tv_stdptr<vynoldapi::Shape> circle;
             shapes->AddShape(oldapi::ZavAutoShapeType(9), 0, 0, 540, 540, circle.put());
             link(circle.get());
         }, 0.58, 0.76 },
        { "a level line", [&] {
             // The line has no height of its own, so its link gets a band around it. Over the full
             // width, 0.015 to 0.03 of the page is a band of about 8 to 16 points.
             tv_stdptr<vynoldapi::Shape> line;
             shapes->AddLine(0, 270, 720, 270, line.put());
             link(line.get());
         }, 0.015, 0.03 },
        { "the rim of the page", [&] {
             tv_stdptr<vynoldapi::Shape> rim;
             shapes->AddShape(oldapi::ZavAutoShapeType(158), 0, 0, 720, 540, rim.put());
             zbase::tv_stdptr<oldapi::ZavAdjustments> points;
             rim->get_Adjustments(points.put());
             // Makes the rim thin, so nearly all of the page lies in its hole. Taking the frame of
             // the shape for its form would give 1 instead of at most 0.2.
             points->put_Item(1, 0.01f);
             link(rim.get());
         }, 0, 0.2 },
        { "a page below a picture that does nothing", [&] {
             // The order matters: the second box lies on top and takes the clicks, though it has
             // no link, so the one below can't be reached.
             link(box(0, 0, 720, 540).get());
             box(0, 0, 720, 540);
         }, 0, 0 },
        { "a group with what lies in it", [&] {
             const auto one = box(0, 0, 720, 540), other = box(0, 0, 720, 540);
             // The indices hold because the loop below has emptied the slide before each case. The
             // link is put on the group alone, and its members must not count as something that
             // hides it.
             tv_stdptr<vynoldapi::ShapeRange> both = range({ 1, 2 });
             tv_stdptr<vynoldapi::Shape> group;
             ASSERT_EQ(S_OK, both->Group(group.put()));
             link(group.get());
         }, 1, 1 },
        { "a page that came from others", [&] {
             tv_stdptr<IKDrawingDataMgr> data;
             slide()->getPresentation()->getDrawingDataManager(data.put());
             link(box(0, 0, 720, 540).get());
             // Has to stay the last case: the mark goes by the address, which all cases share, and
             // nothing here takes it back.
             drawing::linkFolderOf(data->pictureStore()).moveLink(nameOfClick("https://one.example/"), "https://one.example/");
         }, 0, 0 },
    };
    for (const auto &c : cases) {
        // Deletes from the end and asks for the count anew each time, so no index goes stale; the
        // loop ends when none is left or the count fails.
        for (int32_t count = 0; SUCCEEDED(shapes->get_Count(&count)) && count;) {
            tv_stdptr<vynoldapi::Shape> last;
            ASSERT_EQ(S_OK, shapes->Item(KVariant(count), last.put()));
            last->Delete();
        }
        c.make();
        EXPECT_GE(covered(), c.least - 0.001) << c.what;
        EXPECT_LE(covered(), c.most + 0.001) << c.what;
    }
}

TEST_F(ShapesTest, readersWhoClickWordsFollowNothingUnseenAboveThem)
{
    const QString pane = "https://pane.example/", own = "https://own.example/";
    tv_stdptr<IKDrawingDataMgr> data;
    slide()->getPresentation()->getDrawingDataManager(data.put());
    const auto link = [](auto *what, const QString &address) {
        tv_stdptr<vynoldapi::ActionSettings> actions;
        tv_stdptr<vynoldapi::ActionSetting> click;
        tv_stdptr<vynoldapi::Hyperlink> link;
        what->get_ActionSettings(actions.put());
        actions->Item(1, click.put());
        click->get_Hyperlink(link.put());
        return link->put_Address(tv_bstr(address).get());
    };
    // An unseen pane with a link lies over a shape with words. Linked words that can be seen win
    // over it. Words without a link leave the click to the pane if it is the people's own, but
    // lead nowhere if it came from others. Without words, or with the words hidden by another box,
    // the pane has the click.
    const struct {
        const char *words;
        bool areLinked, isOfOthers, isHidden;
        QString leadTo;
    } cases[] = { { "www.own.example", true, false, false, own }, { "Our offer", false, false, false, pane }, { "", false, true, false, pane }, // a map
        { "www.own.example", true, true, false, own }, { "Our offer", false, true, false, {} }, { "www.own.example", true, false, true, pane } };
    for (const auto &c : cases) {
        // Later shapes lie on top, and the three are made from left to right: the words, then the
        // box that hides them if the case wants one, then the pane.
        const auto below = box(0, 0, 200, 100), above = c.isHidden ? box(0, 0, 200, 100) : nullptr, cover = box(0, 0, 200, 100);
        tv_stdptr<vynoldapi::TextFrame> frame;
        tv_stdptr<vynoldapi::TextRange> text;
        tv_stdptr<vynoldapi::FillFormat> fill;
        tv_stdptr<vynoldapi::LineFormat> line;
        below->get_TextFrame(frame.put());
        frame->get_TextRange(text.put());
        text->put_Text(tv_bstr(c.words).get());
        if (c.areLinked) {
            ASSERT_EQ(S_OK, link(text.get(), own));
        }
        cover->get_Fill(fill.put());
        cover->get_Line(line.put());
        fill->put_Visible(oldapi::zavFalse);
        line->put_Visible(oldapi::zavFalse);
        ASSERT_EQ(S_OK, link(cover.get(), pane));
        // Set in each round, as all use the same address and a round with a mark comes before one
        // without.
        drawing::linkFolderOf(data->pictureStore()).moveLink(nameOfClick(pane), c.isOfOthers ? pane : QString());
        QString leadsTo;
        // The point is the middle of a box of 200 by 100 points, 2000 and 1000 in twips. Later
        // links lie higher, so the last one that has the point is kept; with none, leadsTo stays
        // empty.
        for (const SlideLink &each : SlideImgGenerator(presentation->coreDocument()->documentLayer()).links(slide(), QRectF(0, 0, 14400, 10800)))
            leadsTo = each.rect.contains(2000, 1000) ? each.address : leadsTo; // the middle of the words
        EXPECT_EQ(c.leadTo, leadsTo) << &c - cases;
        for (vynoldapi::Shape *shape : { below.get(), above.get(), cover.get() }) {
            if (shape)
                shape->Delete();
        }
    }
}

// Turning a shape by 180 degrees about its upright axis carries its words to the other side, and
// the link has to go with them.
TEST_F(ShapesTest, linkedWordsLieWhereTheyAreSeen)
{
    const auto shape = box();
    tv_stdptr<vynoldapi::TextFrame> frame;
    tv_stdptr<vynoldapi::TextRange> text, word;
    tv_stdptr<vynoldapi::ActionSettings> actions;
    tv_stdptr<vynoldapi::ActionSetting> click;
    tv_stdptr<vynoldapi::Hyperlink> link;
    tv_stdptr<oldapi::ZavThreeDFormat> space;
    float left = 0, width = 0;
    ASSERT_EQ(S_OK, shape->get_TextFrame(frame.put()));
    ASSERT_EQ(S_OK, frame->get_TextRange(text.put()));
    ASSERT_EQ(S_OK, text->put_Text(tv_bstr("in mirror writing").get()));
    ASSERT_EQ(S_OK, text->Characters(1, 2, word.put()));
    ASSERT_EQ(S_OK, word->get_ActionSettings(actions.put()));
    ASSERT_EQ(S_OK, actions->Item(1, click.put()));
    ASSERT_EQ(S_OK, click->get_Hyperlink(link.put()));
    ASSERT_EQ(S_OK, link->put_Address(tv_bstr("https://one.example/").get()));
    const auto place = [this] {
        SlideImgGenerator generator(presentation->coreDocument()->documentLayer());
        return generator.links(slide(), QRectF(0, 0, 14400, 10800)).at(0).rect;
    };
    const QRectF before = place();
    shape->get_Left(&left);
    shape->get_Width(&width);
    ASSERT_EQ(S_OK, shape->get_ThreeD(space.put()));
    ASSERT_EQ(S_OK, space->put_RotationY(180));
    constexpr int TwipsPerPoint = 20;
    // A mirrored point lies at twice the axis minus where it was, and twice the axis is left * 2 +
    // width. With left 100 and width 200 that is 8000 twips, so words around 2400 move to 5600.
    // One point of difference is allowed.
    EXPECT_NEAR((left * 2 + width) * TwipsPerPoint - before.center().x(), place().center().x(), TwipsPerPoint);
}

TEST_F(ShapesTest, linksKnowSlidesThatWereMovedOrDeleted)
{
    // The first number finds the slide even when the second is out of date, so 9 does no harm in
    // the first case. If no slide has the first number the place is lost, and the second isn't
    // tried instead. With 0 as the first, the second counts, from 1: "0,1," is slide 0.
    const struct {
        QString place;
        int expected;
    } cases[] = { { QStringLiteral("%1,9,Moved").arg(numberOf(slide())), 0 }, { "9999,1,Deleted", -1 }, { "0,1,", 0 }, { "-1,-1,LAST", 0 }, { "9999,7,None", -1 } };
    for (const auto &c : cases)
        EXPECT_EQ(c.expected, slideOfLink(slide()->getPresentation(), 0, c.place)) << qPrintable(c.place);
}

TEST_F(ShapesTest, linksToTheNextSlidePassOverThoseThatNobodySees)
{
    IPresentation *document = slide()->getPresentation();
    for (int i = 1; i < 6; ++i)
        ASSERT_EQ(S_OK, newSlide(document, i, 12, tv_stdptr<ISlide>().put()));
    // Of the six slides, 0 to 5, only 1 and 4 can be seen.
    for (const int hidden : { 0, 2, 3, 5 })
        document->slides()->item(hidden)->setHidden(true);
    // Takes the place of the usual test for hidden slides, so 0, 2 and 4 are there for it, even
    // the hidden ones.
    const auto isEven = [](ISlide *slide) { return indexOf(slide) % 2 == 0; };
    const struct {
        const char *place;
        int current, expected, amongEven;
    } cases[] = { { "-1,-1,NEXT", 1, 4, 2 }, { "-1,-1,PREV", 4, 1, 2 }, { "-1,-1,FIRST", 4, 1, 0 }, { "-1,-1,LAST", 1, 4, 4 },
        { "-1,-1,NEXT", 4, 4, 4 }, { "-1,-1,PREV", 1, 1, 0 } };
    for (const auto &c : cases) {
        EXPECT_EQ(c.expected, slideOfLink(document, c.current, c.place)) << c.place << c.current;
        EXPECT_EQ(c.amongEven, slideOfLink(document, c.current, c.place, isEven)) << c.place << c.current;
    }
}
