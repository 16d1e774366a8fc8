/*
 * Sets dates, headers, footers and slide numbers on small presentations, and checks what the pages
 * then show and say. A test builds a master, a layout and a slide, puts placeholders where its
 * case needs them, writes through the settings of one page, and reads back through those of
 * another or straight from the placeholder's text stream. Which pages have a placeholder when a
 * setting is written decides the outcome, so the order of the steps matters. One further test
 * covers the dates and authors of comments. No presentation is shared between tests.
 */
#include "core/base/strings.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/fill.h"
#include "core/maths/math_linear.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "core/text/text_target.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/header_footer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/text_fields.h"

#include <gtest/gtest.h>

#include <limits>
#include <set>

using zbase::tv_stdptr;

// Gives the shape neither a place nor a text frame. Tests that write into the stream themselves
// call makeTextFrame() on the result first.
static VynIndividualShape *addPlaceholder(ISlideBase *page, PlaceholderType type)
{
    VynIndividualShape *shape = page->getShapeTree()->createShapeForPlaceholder(0, -1);
    shape->setPlaceholderType(type);
    return shape;
}

// The settings are fetched anew on each call, so an answer reflects the page as it is at that
// moment.
static tv_stdptr<IHeaderFooter> settingsOf(ISlideBase *slide)
{
    tv_stdptr<IHeaderFooter> settings;
    slide->getHeadersFooters(settings.put());
    return settings;
}

// Answers "none" when the call fails, which keeps a footer that cannot be had apart from one that
// is empty.
static std::string footerOf(ISlideBase *slide)
{
    // Null from the start, so that SysFreeString can be called on the failing path too.
    BSTR text = nullptr;
    const HRESULT hr = settingsOf(slide)->GetFooter(&text);
    const std::string answer = FAILED(hr) ? "none" : bstrToQString(text).toStdString();
    SysFreeString(text);
    return answer;
}

// A link set on the design's words survives new words only when these are close enough to the old
// ones. Shared words alone do not suffice: "Any Nice Company" holds both words of "Any Company"
// and still loses the link, while "Acme 2026" keeps that of "Acme 2025".
TEST(HeaderFooter, peoplesWordsDoNotLeadWhereThoseOfADesignDid)
{
    const struct {
        const char *design, *own;
        bool isLinked;
    } cases[] = { { "Any Company", "Acme", false }, { "Acme", "Acme in 2026", true }, { "Acme 2025", "Acme 2026", true },
        { "Any Company", "Any Nice Company", false }, { "Any Company", "2026", false } };
    for (const auto &[design, own, isLinked] : cases) {
        TestPresentation p;
        ISlideBase *slide = p.addSlide(p.addLayout(p.addMaster()));
        AbstractTextStream *text = addPlaceholder(slide, PlaceholderFooter)->makeTextFrame()->ensureTextStream();
        tv_stdptr<IKActionSettingsImpl> actions;
        ASSERT_EQ(S_OK, p->createActionSettings(actions.put()));
        zav::KPropertyBagRef link(getDefaultTextPropTable());
        // The cast to IUnknown comes first so that the stored number is the address of that base.
        // reinterpret_cast by itself would not adjust the pointer.
        link.set(Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(actions.get())));
        // strlen serves as the length in UTF-16 units because the design texts are plain ASCII.
        text->InsertText(0, 0, wstr(QString(design)), int(strlen(design)), nullptr, 0);
        text->SetTextProp({ 0, int(strlen(design)) }, link.get(), TxMerge, 0, 0, nullptr);
        ASSERT_EQ(S_OK, settingsOf(slide)->SetFooter(wstr(QString(own))));
        // The first character stands for the whole text here. A run without formatting leaves the
        // look null, which counts as not linked.
        zav::KPropertyBagRef look;
        text->GetCurChpx(0, look.put(), nullptr);
        EXPECT_EQ(isLinked, look && look.has(Chp::Actions)) << own;
        EXPECT_EQ(own, footerOf(slide));
    }
}

// A slide count within a footer stays a field if the new words still hold the number that it shows
// at that time. With one slide, "Arts - 1 pages" keeps the field and later reads 3, while "Music -
// 2 pages" turns it into plain text that stays at 2.
TEST(HeaderFooter, numbersInFootersGoOnCounting)
{
    const struct {
        const char *own, *shown;
        int fields;
    } cases[] = { { "Music - 1 pages", "Music - 3 pages", 1 }, { "Arts - 1 pages", "Arts - 3 pages", 1 }, { "Music - 1 page", "Music - 3 page", 1 }, { "Music - 1! pages", "Music - 3! pages", 1 },
        { "Music - 2 pages", "Music - 2 pages", 0 }, { "Music", "Music", 0 }, { "", "", 0 } };
    for (const auto &[own, shown, fields] : cases) {
        TestPresentation p;
        ISlideBase *layout = p.addLayout(p.addMaster()), *slide = p.addSlide(layout);
        AbstractTextStream *text = addPlaceholder(slide, PlaceholderFooter)->makeTextFrame()->ensureTextStream();
        // Position 8 lies between the two blanks, so the field gets one on either side and the
        // footer reads "Music - 1 pages".
        text->InsertText(0, 0, u"Music -  pages", 14, nullptr, 0);
        tv_stdptr<KPlaceholderFilter> count;
        count.attach(new KSlideCountFilter);
        ASSERT_EQ(S_OK, text->InsertPlaceholder(8, count.get(), nullptr));
        ASSERT_EQ("Music - 1 pages", footerOf(slide));
        // Must come before the further slides are added: the texts of the table are written
        // against a count of 1.
        settingsOf(slide)->SetFooter(wstr(QString(own)));
        p.addSlide(layout);
        p.addSlide(layout);
        EXPECT_EQ(shown, footerOf(slide));
        // Tells a field from digits that merely look right: a text without a field must leave none
        // behind in the stream.
        EXPECT_EQ(fields, text->GetPlaceholderCount()) << own;
    }
}

// Applied to all slides, a price got one more digit there.
TEST(HeaderFooter, wordsForAllSlidesAreThosePeopleSee)
{
    // The stream holds nine characters, but the last one is too small to be seen, so the footer
    // reads as eight. Writing back what was read has to remove the hidden digit.
    TestPresentation p;
    ISlideBase *slide = p.addSlide(p.addLayout(p.addMaster()));
    AbstractTextStream *text = addPlaceholder(slide, PlaceholderFooter)->makeTextFrame()->ensureTextStream();
    text->InsertText(0, 0, u"EUR 45008", 9, nullptr, 0);
    zav::KPropertyBagRef tiny(getDefaultTextPropTable());
    tiny.set(Chp::FontSize, 20);
    // Start 8 and length 1: just the closing "8" of "EUR 45008".
    text->SetTextProp({ 8, 1 }, tiny.get(), TxMerge, 0, 0, nullptr);
    EXPECT_EQ("EUR 4500", footerOf(slide));
    ASSERT_EQ(S_OK, settingsOf(slide)->SetFooter(u"EUR 4500"));
    // Asks the stream itself, since GetFooter would leave out a tiny digit that is still there.
    // The last character is the paragraph's end and is cut off.
    EXPECT_EQ("EUR 4500", text->text(0, text->GetLength() - 1).toStdString());
}

// Follows one footer from master to layouts to slides: showing it on the master creates it below,
// each slide takes the words of its own layout, and a later change of a layout reaches the slides
// that follow that layout.
TEST(HeaderFooter, MastersHandChangesOn)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    ISlideLayout *layouts[] = { p.addLayout(master), p.addLayout(master) };
    ISlideBase *const holders[] = { master, layouts[0], layouts[1] };
    for (ISlideBase *page : holders) {
        for (const PlaceholderType type : { PlaceholderDate, PlaceholderFooter }) {
            VynIndividualShape *shape = addPlaceholder(page, type);
            // Date and footer get different indexes, and each the same one on the master and both
            // layouts.
            shape->setPlaceHolderIndex(10 + type);
            shape->makeTextFrame();
        }
    }
    ISlide *slide = p.addSlide(layouts[0]), *other = p.addSlide(layouts[1]);
    // The two layouts say different things, so that a slide which took its words from the wrong
    // page would be noticed.
    settingsOf(layouts[1])->SetFooter(u"other");
    settingsOf(layouts[0])->SetFooter(u"draft");
    EXPECT_FALSE(settingsOf(slide)->GetFooterFlag());
    EXPECT_EQ(footerOf(slide), "draft"); // of its layout, until it has one
    // The text can be read from the layout, but there is no placeholder on the slide to write it
    // into.
    EXPECT_EQ(settingsOf(slide)->SetFooter(u"mine"), E_FAIL);
    {
        // The braces end the step right after this one change. Undo at the end of the test relies
        // on it to take the footer off the slide again.
        TestStep step(p);
        settingsOf(master)->SetFooterFlag(1);
    }
    EXPECT_TRUE(settingsOf(slide)->GetFooterFlag());
    EXPECT_FALSE(settingsOf(master)->GetDateFlag()) << "nobody asked for it";
    // The flag came from the master, yet the words of the new placeholder are those of the slide's
    // layout.
    EXPECT_EQ(footerOf(slide), "draft");
    EXPECT_EQ(footerOf(other), "other");
    EXPECT_TRUE(settingsOf(layouts[0])->GetFooterFlag());

    settingsOf(layouts[0])->SetFooter(u"final");
    EXPECT_EQ(footerOf(slide), "final");
    EXPECT_EQ(footerOf(other), "other");
    // S_FALSE shows that the layout's change had already arrived in the slide's own placeholder.
    EXPECT_EQ(settingsOf(slide)->SetFooter(u"final"), S_FALSE);
    AbstractTextStream *footer = GetPlaceholderShape(slide, PlaceholderFooter)->textFrame()->textstream();
    // The direction has to follow the words both ways: Hebrew with some Latin letters in it turns
    // the paragraph to the right-to-left side, and the purely Latin text turns it back.
    for (const char16_t *text : { u"שלום (abc)!", u"abc!" }) {
        settingsOf(slide)->SetFooter(text);
        tv_stdptr<KTextParaBase> para;
        footer->GetCurTextPara(0, para.put(), nullptr);
        EXPECT_EQ(*text != 'a', bool(int(para->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & 1)) << "as it is read";
    }
    // An empty footer is a text of its own. The slide now answers "" and does not fall back on the
    // "final" of its layout.
    settingsOf(slide)->SetFooter(u"");
    EXPECT_EQ(footerOf(slide), "");

    // A layout that begins to say something goes on showing the rest as its master did.
    settingsOf(master)->SetDateFlag(0);
    EXPECT_FALSE(settingsOf(layouts[1])->GetDateFlag());
    // Hiding fails just as showing would, because the slide has no date placeholder.
    EXPECT_EQ(settingsOf(slide)->SetDateFlag(0), E_FAIL);
    p.tool->Undo(0, 1);
    EXPECT_FALSE(settingsOf(slide)->GetFooterFlag());
}

// People were told to make a place, and had to write everything again.
TEST(HeaderFooter, masterKeepsWhatLayoutsHaveNoPlaceFor)
{
    // Only the master has placeholders. Its words are found from the slide through a layout that
    // has no place for them.
    TestPresentation p;
    IMaster *master = p.addMaster();
    for (const PlaceholderType type : { PlaceholderDate, PlaceholderFooter })
        addPlaceholder(master, type)->makeTextFrame();
    // The slide exists before the words are set, so they cannot have been copied to it when it was
    // made.
    ISlide *slide = p.addSlide(p.addLayout(master));
    settingsOf(master)->SetFooter(u"firm");
    settingsOf(master)->SetUserDate(u"May");
    EXPECT_EQ(footerOf(slide), "firm");
    zbase::tv_bstr date;
    EXPECT_EQ(S_OK, settingsOf(slide)->GetUserDate(date.put()));
    EXPECT_EQ(QStringLiteral("May"), date.toQString());
    // Being able to read the words must not count as showing them.
    EXPECT_FALSE(settingsOf(slide)->GetFooterFlag());
}

// A built-up fraction is stored with more than its visible characters, but reads as "3/4". Setting
// that same reading must leave the stream alone, and adding to it must not flatten the fraction.
TEST(HeaderFooter, fractionsStayWhatTheyAre)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    AbstractTextStream *text = addPlaceholder(slide, PlaceholderFooter)->makeTextFrame()->ensureTextStream();
    zav::KPropertyBagRef look(getDefaultTextPropTable());
    look.set(Chp::Math, omath::InlineMath);
    for (const omath::Cell &cell : omath::buildUp(QStringLiteral("3/4 "), look))
        ASSERT_EQ(S_OK, text->InsertTextEx(text->GetLength() - 1, 0, wstr(QString(cell.character)), 1, cell.format.get(), 0));
    const QString before = text->text();
    EXPECT_EQ("3/4", footerOf(slide));
    settingsOf(slide)->SetFooter(u"3/4");
    EXPECT_EQ(before, text->text());
    settingsOf(slide)->SetFooter(u"3/4 l");
    // The closing mark is chopped off the old text because the new letters belong before it.
    EXPECT_EQ(before.chopped(1) + " l\r", text->text());
}

// Unchanged words keep their own formatting, and new ones take that of the words they replace. The
// cases run on one footer, each starting from the result of the one before, so their order
// matters.
TEST(HeaderFooter, wordsThatStayKeepTheirLook)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    const TextPiece text = wholeText(addPlaceholder(slide, PlaceholderFooter)->makeTextFrame());
    settingsOf(slide)->SetFooter(u"Draft of May 2026");
    // The two parts are "Draft", at 0 to 4, and "May", at 9 to 11.
    TextTarget({ text.part({ 0, 5 }), text.part({ 9, 3 }) }).changeFonts([](IKTextFont *font, const TextPiece &) { return font->SetBold(true); });
    // Copies the text and puts a dot for each character that is not bold, so that one string shows
    // both the words and their look.
    const auto boldLetters = [&] {
        QString bold = shapeText(GetPlaceholderShape(slide, PlaceholderFooter));
        for (int i = 0; i < bold.size(); ++i) {
            if (!text.part({ i, 1 }).font()->GetPropA(Chp::Bold, nullptr))
                bold[i] = QLatin1Char('.');
        }
        return bold.toStdString();
    };
    // In "Our draft" the added letters are bold as well, since they stand where the bold "D" was.
    // "New" replaces everything and takes the bold of the beginning.
    const std::pair<const char16_t *, const char *> cases[] = { { u"Draft of May 2027", "Draft....May....." }, { u"Draft of May 2027!", "Draft....May......" },
        { u"Our draft of May 2027!", "Our draft....May......" }, { u"New", "New" }, { u"", "" } };
    for (const auto &[written, bold] : cases) {
        settingsOf(slide)->SetFooter(written);
        EXPECT_EQ(QString::fromUtf16(written).toStdString(), footerOf(slide));
        EXPECT_EQ(bold, boldLetters());
    }
}

// The same footer of Greek and Arabic words is set beside titles of either direction, and must run
// left to right each time, whatever the title does.
TEST(HeaderFooter, oneFooterReadsTheSameOnAllSlides)
{
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    addPlaceholder(layout, PlaceholderFooter)->makeTextFrame();
    const auto readsToLeft = [](ISlideBase *slide, PlaceholderType type) {
        tv_stdptr<KTextParaBase> para;
        GetPlaceholderShape(slide, type)->textFrame()->textstream()->GetCurTextPara(0, para.put(), nullptr);
        return bool(int(para->GetPropA(Pap::RightToLeft, nullptr, nullptr)) & 1);
    };
    std::string read;
    for (const char16_t *title : { u"Customs", u"الجمارك", u"Duties" }) {
        ISlide *slide = p.addSlide(layout);
        AbstractTextStream *text = addPlaceholder(slide, PlaceholderTitle)->makeTextFrame()->ensureTextStream();
        text->InsertTextEx(0, 0, title, int(std::char_traits<char16_t>::length(title)), nullptr, 0);
        // Lets the title's direction follow its letters, as the text was put into the stream
        // directly.
        txFollowLetters(text, { 0, text->GetLength() - 1 });
        read += readsToLeft(slide, PlaceholderTitle) ? '<' : '>';
        // The new slide may have got a footer from its layout already. A second one would make it
        // unclear which is being tested.
        if (!GetPlaceholderShape(slide, PlaceholderFooter))
            addPlaceholder(slide, PlaceholderFooter)->makeTextFrame();
        settingsOf(slide)->SetFooter(u"Τελωνείο الجمارك");
        read += readsToLeft(slide, PlaceholderFooter) ? '<' : '>';
    }
    // Pairs of title and footer, one for each slide: ">>", "<>", ">>". The Arabic title alone
    // turns round.
    EXPECT_EQ(">><>>>", read);
}

// Showing a header on the notes master must not put one on a notes page that is still empty.
// Filling the page afterwards brings all three placeholders, the slide's picture among them.
TEST(HeaderFooter, UntouchedNotesPagesStillGetThePictureOfTheirSlide)
{
    TestPresentation p;
    // The notes page is fetched before there is a notes master, which is why it starts without
    // placeholders.
    INotesPage *notes = p.addSlide(p.addLayout(p.addMaster()))->getNotesPage();
    tv_stdptr<INotesMaster> master;
    ASSERT_EQ(S_OK, p->createNotesMaster(master.put(), 1));
    for (const PlaceholderType type : { PlaceholderHeader, PlaceholderSlideImage, PlaceholderBody })
        addPlaceholder(master.get(), type)->makeTextFrame();
    settingsOf(master.get())->SetHeaderFlag(1);
    EXPECT_EQ(0, notes->getShapeTree()->childCount());
    notes->createPlaceholdersFromMaster();
    EXPECT_EQ(3, notes->getShapeTree()->childCount());
    // Now that the page has a header of its own, hiding it on the master takes it away there too.
    settingsOf(master.get())->SetHeaderFlag(0);
    EXPECT_FALSE(settingsOf(notes)->GetHeaderFlag());
}

// A stranger's handouts had a second place for a header beside the paper.
TEST(HeaderFooter, isTypedWhereItIsRead)
{
    TestPresentation p;
    tv_stdptr<IHandoutMaster> handouts;
    ASSERT_EQ(S_OK, p->createHandoutMaster(handouts.put(), 1));
    std::vector<VynIndividualShape *> places;
    // The first header reaches from -9e6 to -6e6 and so lies wholly left of the paper; the second
    // begins at its edge. The outer one is added first, so taking the first match would choose
    // wrongly.
    for (const double x : { -9e6, 0. }) {
        places.push_back(addPlaceholder(handouts.get(), PlaceholderHeader));
        places.back()->makeTextFrame();
        places.back()->setOffset({ x, 0 });
        places.back()->setExtents({ 3e6, 5e5 });
    }
    settingsOf(handouts.get())->SetHeader(u"EUR 4500");
    EXPECT_EQ("EUR 4500", shapeText(places.back()));
}

// Filling a notes page from its master brings the number by default but leaves out the date,
// although the master has a place for both.
TEST(HeaderFooter, NotesPagesAreNumberedUnlessTheirMasterSaysOtherwise)
{
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    tv_stdptr<INotesMaster> master;
    ASSERT_EQ(S_OK, p->createNotesMaster(master.put(), 1));
    for (const PlaceholderType type : { PlaceholderDate, PlaceholderBody, PlaceholderSlideNumber })
        addPlaceholder(master.get(), type)->makeTextFrame();
    for (const bool isNumbered : { true, false }) {
        INotesPage *notes = p.addSlide(layout)->getNotesPage();
        notes->createPlaceholdersFromMaster();
        EXPECT_EQ(isNumbered, settingsOf(notes)->GetSlideNumberFlag());
        EXPECT_FALSE(settingsOf(notes)->GetDateFlag());
        // Takes effect for the second round, whose notes page is filled after the master has said
        // no.
        settingsOf(master.get())->SetSlideNumberFlag(0);
    }
}

// A format number makes the date a field that is today's, and a text makes it fixed. Each replaces
// the other in the same placeholder.
TEST(HeaderFooter, DatesAreFieldsOrTexts)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    VynIndividualShape *shape = addPlaceholder(master, PlaceholderDate);
    const auto settings = settingsOf(master);
    // A placeholder that holds no date yet answers format 0.
    EXPECT_EQ(settings->GetFormatId(), 0);
    settings->SetUserDate(u"some day");
    EXPECT_FALSE(settings->GetTodayDateFlag());
    ISlideLayout *layout = p.addLayout(master);
    // Added before the format is set, so that the master has something to hand its change on to.
    addPlaceholder(layout, PlaceholderDate);
    settings->SetFormatId(4);
    EXPECT_TRUE(settings->GetTodayDateFlag());
    EXPECT_TRUE(settingsOf(p.addSlide(layout))->GetTodayDateFlag()) << "as the date that it would get";
    EXPECT_EQ(settings->GetFormatId(), 4);
    // Changing the language must keep both the field and its format number.
    settings->SetDateLanguage(0x411);
    EXPECT_EQ(settings->GetFormatId(), 4);
    EXPECT_EQ(settings->GetDateLanguage(), 0x411);
    // A field takes up a single character in the text, however long the date that it shows.
    EXPECT_EQ(shapeText(shape).size(), 1);
    // Null acts as an empty text: the field goes and nothing takes its place.
    settings->SetUserDate(nullptr);
    EXPECT_FALSE(settings->GetTodayDateFlag());
    EXPECT_EQ(shapeText(shape), QString());
}

// Dates must survive the way through Julian days, and authors must keep distinct ids and colours
// even when some of these are set from outside.
TEST(Comments, DatesAndAuthors)
{
    TestPresentation p;
    ISlide *slide = p.addSlide(p.addLayout(p.addMaster()));
    tv_stdptr<IComments> comments;
    ASSERT_EQ(slide->getComments(comments.put()), S_OK);
    tv_stdptr<IComment> comment;
    comments->Add(comment.put());
    // The numbers are read only after success. On failure the vector is empty, which stands for a
    // comment without a date.
    const auto date = [&comment] {
        int year, month, day, hour, minute, second, millisecond;
        const HRESULT hr = comment->GetDate(&year, &month, nullptr, &day, &hour, &minute, &second, &millisecond);
        return FAILED(hr) ? std::vector<int>() : std::vector<int> { year, month, day, hour, minute, second, millisecond };
    };
    EXPECT_TRUE(date().empty());
    // Julian days begin at noon, so a whole number is 12:00 and .5 is midnight. From noon, .75 of
    // a day leads to 6:00 the next morning. The last case lies about 0.09 ms before midnight and
    // has to carry into the day, not stop at 24:00.
    const struct {
        double julian;
        std::vector<int> expected;
    } cases[] = {
        { 2460371.0, { 2024, 3, 1, 12, 0, 0, 0 } },
        { 2460370.5, { 2024, 3, 1, 0, 0, 0, 0 } }, // midnight
        { 2460370.75 + 30.25 / 86400, { 2024, 3, 1, 6, 0, 30, 250 } },
        { 2460371.499999999, { 2024, 3, 2, 0, 0, 0, 0 } }, // rounds into the next day
    };
    for (const auto &test : cases) {
        comment->SetJulianDate(test.julian);
        EXPECT_EQ(date(), test.expected);
    }
    // Hour 24 is accepted, while minute 60 is refused.
    EXPECT_EQ(comment->SetDate(2024, 3, 5, 1, 24, 0, 0, 0), S_OK);
    EXPECT_EQ(comment->SetDate(2024, 3, 5, 1, 12, 60, 0, 0), E_INVALIDARG);

    tv_stdptr<ICommentAuthors> authors;
    p->getCommentAuthors(authors.put());
    const int anna = authors->FindOrAdd(u"Anna", u"A"), ben = authors->FindOrAdd(u"Ben", u"B");
    EXPECT_EQ(authors->FindOrAdd(u"Anna", u"A"), anna);
    tv_stdptr<ICommentAuthor> author;
    authors->FindById(anna, author.put());
    authors->Remove(author.get());
    // An id taken from the number of authors could repeat Ben's here, as Anna has just been
    // removed.
    const int cleo = authors->FindOrAdd(u"Cleo", u"C");
    EXPECT_NE(cleo, ben);
    tv_stdptr<ICommentAuthor> fromFile; // files count from 0
    authors->New(fromFile.put());
    fromFile->SetId(0);
    fromFile->SetColorIndex(2);
    std::set<int> colors;
    // Dora comes after the colour was set by hand, so her own has to avoid that one as well as
    // those given out earlier.
    authors->FindOrAdd(u"Dora", u"D");
    for (int i = 0; i < authors->Count(); ++i) {
        tv_stdptr<ICommentAuthor> one;
        authors->Item(i, one.put());
        colors.insert(one->GetColorIndex());
    }
    EXPECT_EQ(4u, colors.size()) << "each has a colour of his own";
    tv_stdptr<ICommentAuthor> last, same; // nor may a file make people's words somebody else's
    authors->New(last.put());
    // With the largest int in use, the next id cannot be found by adding one to the highest.
    last->SetId(std::numeric_limits<int>::max());
    authors->New(same.put());
    same->SetId(ben);
    same->SetName(u"Emil");
    // Five different ids are due: Ben's, the largest, and one for each of the three names. Emil
    // was given Ben's id above and must not be found under it.
    std::set<int> ids { ben, last->GetId() };
    for (const WCHAR *name : { u"Emil", u"Fred", u"Gina" })
        ids.insert(authors->FindOrAdd(name, u"X"));
    EXPECT_EQ(5u, ids.size());
    comment->SetAuthorId(ben);
    EXPECT_EQ(std::u16string(comment->GetAuthorName()), u"Ben");
    comment->SetAuthorId(99);
    // An id that no author has gives a null name, not an empty one.
    EXPECT_EQ(comment->GetAuthorName(), nullptr);
}

// If no page of the design has a place for numbers, showing one on a slide creates it on the
// slide, its layout and the master. If another layout has one, the call fails and creates nothing
// on these three.
TEST(HeaderFooter, DesignsWithoutAnyPlaceForNumbersGetOne)
{
    for (const bool hasOwn : { false, true }) {
        TestPresentation p;
        IMaster *master = p.addMaster();
        ISlideLayout *layouts[] = { p.addLayout(master), p.addLayout(master) };
        if (hasOwn) // then the other layout does without on purpose
            addPlaceholder(layouts[1], PlaceholderSlideNumber);
        ISlide *slide = p.addSlide(layouts[0]);
        EXPECT_EQ(hasOwn, FAILED(settingsOf(slide)->SetSlideNumberFlag(1)));
        // The casts give the list one element type, without which it cannot be deduced.
        for (ISlideBase *page : { static_cast<ISlideBase *>(slide), static_cast<ISlideBase *>(layouts[0]), static_cast<ISlideBase *>(master) })
            EXPECT_EQ(!hasOwn, GetPlaceholderShape(page, PlaceholderSlideNumber) != nullptr);
    }
}

// A date without a place of its own is put into free room next to what stands at the foot of the
// page: pictures, the footer, and numbers that a layout adds.
TEST(HeaderFooter, DatesThatADesignHasNoPlaceForStandBesideItsLogoAndItsNumbers)
{
    TestPresentation p;
    IMaster *master = p.addMaster();
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(master->getShapeTree()->createDynamicShapeFactory());
    const auto add = [&](const QRectF &place) {
        drawing::AbstractShape *shape = factory->createNormalShape(drawing::ShapeRect, false);
        shape->setPicture(drawing::Fill(drawing::FillPicture));
        shape->setOffset(place.topLeft());
        shape->setExtents(place.size());
        return place;
    };
    // Covers the whole page. Treated as an obstacle like the logo, it would leave no room for a
    // date.
    add({ 0, 0, 12192000, 6858000 }); // the ground
    const QRectF logo = add({ 166654, 6356350, 1665712, 395852 });
    VynIndividualShape *footer = addPlaceholder(master, PlaceholderFooter);
    footer->setOffset({ 4038600, 6356350 });
    footer->setExtents({ 4114800, 365125 });
    // Neither layout has a place for dates. The second adds a number from 2000000 to 3900000, in
    // the gap that the first leaves free.
    ISlideLayout *plain = p.addLayout(master), *numbered = p.addLayout(master);
    const QRectF ownNumber(2000000, 6356350, 1900000, 365125);
    VynIndividualShape *number = addPlaceholder(numbered, PlaceholderSlideNumber);
    number->setOffset(ownNumber.topLeft());
    number->setExtents(ownNumber.size());
    const auto dateOn = [&](ISlideLayout *layout) {
        ISlide *slide = p.addSlide(layout);
        EXPECT_EQ(S_OK, settingsOf(slide)->SetDateFlag(1));
        const drawing::Transform2D *place = GetPlaceholderShape(slide, PlaceholderDate)->transform2DFetcher();
        // An empty rectangle has its left edge at 0, so a date without a place fails the
        // comparisons below.
        return place ? place->rect() : QRectF();
    };
    const QRectF date = dateOn(plain);
    // The logo ends at 1832366 and the footer begins at 4038600, so the date has to fit into the
    // 2206234 between them.
    EXPECT_GT(date.left(), logo.right());
    EXPECT_LT(date.right(), footer->offset().x());
    EXPECT_GT(date.width(), 1000000);
    // Beside the number just 138600 would remain before the footer, so this asks for the left edge
    // alone.
    EXPECT_GT(dateOn(numbered).left(), ownNumber.right());
}
