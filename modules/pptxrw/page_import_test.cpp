// Pages and shapes go from one place to another, inside a presentation and between two.
#include "core/chart/chart_type.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/fetcher.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "core/text/font_table.h"
#include "core/text/marked_words.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "modules/pptxrw/small_file_for_tests.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/automation/charts/new_chart.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/named_slide_shows.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/images/slide_image_generator.h"

using namespace pptxrw_test;
using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

// The words go in at position 0, in front of what the shape already says, and replace nothing. So
// write(shape, "oh, ") on "help me, help" gives "oh, help me, help", which
// correctedRefrainsStayInTheirShows builds on. The length handed over is counted in UTF-16 units,
// not in bytes of `text`.
void write(VynIndividualShape *shape, const char *text)
{
    const QString words = QString::fromUtf8(text);
    static_cast<AbstractTextStream *>(shape->makeTextFrame()->ensureTextStream())
        ->InsertTextEx(0, 0, reinterpret_cast<const WCHAR *>(words.utf16()), words.size(), nullptr, 0);
}

/// The default design with a title and a text on each slide.
struct Deck : TestPresentation {
    Deck() = default; ///< nothing in it yet
    // Slides that the blank document already has are filled first, and a new one is made just
    // where the index reaches slideCount(). If the document started with one slide, three titles
    // would add two. Added slides get LayoutTitle, because setTitle looks for a centred title.
    explicit Deck(const std::vector<const char *> &titles)
    {
        KVynObjectCreator::newDefaultBlankDocument(document.get());
        for (size_t i = 0; i < titles.size(); ++i) {
            if (int(i) >= slideCount()) {
                tv_stdptr<ISlide> slide;
                newSlide(document.get(), int(i), LayoutTitle, slide.put());
            }
            setTitle(int(i), titles[i]);
        }
    }
    // Works on slides that have a centred title; the tests that change a layout or add another
    // kind of slide look up their placeholders themselves. Called again on the same slide, it
    // would put the new text before the old.
    void setTitle(int index, const char *text)
    {
        write(GetPlaceholderShape(document->slides()->item(index), PlaceholderCenterTitle), text);
    }
    int slideCount()
    {
        int count = 0;
        document->slides()->getCount(&count);
        return count;
    }
    int masterCount()
    {
        int count = 0;
        document->designs()->getCount(&count);
        return count;
    }
    // Titles in slide order, joined by single spaces, so that one comparison checks number, order
    // and content: "a x b" means three slides with x in the middle. An empty title still adds its
    // space.
    std::string titles()
    {
        QStringList all;
        for (int i = 0; i < slideCount(); ++i)
            all.append(getSlideTitleText(document->slides()->item(i)));
        return all.join(' ').toStdString();
    }
    ISlide *slide(int index) { return document->slides()->item(index); }
    // A place reads "number,index,title" and the part before the first comma decides. "257,1,x"
    // looks for slide number 257; an empty place becomes number 0, since toInt() gives 0 for what
    // it can't read.
    ISlide *slideAt(const std::u16string &place) { return slideOfNumber(document.get(), QString::fromStdU16String(place).section(',', 0, 0).toInt()); }
};

// Takes the way of copy and paste: the pages are written into a stream as a package, read from it
// into `to`, and then, unless they keep their design, moved over to the first design of the
// target. A negative position appends. Both decks may be the same one. The first step that fails
// decides the result.
HRESULT copySlides(Deck &from, const std::vector<int> &slides, Deck &to, int position, bool keepsDesign)
{
    PageList pages;
    for (const int index : slides)
        pages.push_back(from.slide(index));
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    const HRESULT written = exportPages(stream.get(), from.document.get(), pages);
    if (FAILED(written))
        return written;
    SlidesImportEnvParam param;
    param.source = stream.get();
    param.target = to.document.get();
    param.position = position;
    // Null lets the pages keep the design they bring; otherwise they are to end up in the first
    // master of the target.
    param.design = keepsDesign ? nullptr : to.document->designs()->masterItem(0);
    param.origin = from.document.get();
    // Has to be taken before the import: joinDesign gets this list of the masters that were there,
    // and afterwards it would also hold those that came along.
    const std::vector<IMaster *> before = mastersOf(to.document.get());
    const HRESULT hr = importPages(&param);
    std::vector<ISlide *> added;
    // Finds the new slides by where they must lie now. With position -1 and two slides copied into
    // a deck that has five afterwards, they are 3 and 4; with position 2 they are 2 and 3.
    for (size_t i = 0; i < slides.size(); ++i)
        added.push_back(to.slide((position < 0 ? to.slideCount() - int(slides.size()) : position) + int(i)));
    return FAILED(hr) || keepsDesign ? hr : joinDesign(added, SlidesFrom::Elsewhere, param.design, before);
}

/// Where a click on the shape leads.
std::u16string linkOf(AbstractShape *shape)
{
    tv_stdptr<IKActionSettingsImpl> settings;
    tv_stdptr<IKActionSettingImpl> setting;
    tv_stdptr<IKHyperlink> link;
    const auto data = zbase::queryInterface<IKPresClientData>(shape->GetClientData());
    // Each call needs what the one before it delivered, so the chain stops at the first that is
    // lacking and the result is an empty string. Item 1 is the setting that linkTo fills.
    if (!data || FAILED(data->getActionSettings(settings.put())) || FAILED(settings->GetItem(1, setting.put()))
        || FAILED(setting->GetHyperlink(link.put())) || !link->GetSubAddress())
        return {};
    return link->GetSubAddress();
}

// `place` is stored as it is, so it can name a slide ("257,1,x") or a show ("-1,-1,Crew");
// `action` has to fit it. The link is made by the manager of the deck that the shape lies in, so
// `deck` must be that one.
void linkTo(Deck &deck, AbstractShape *shape, const QString &place, int action)
{
    tv_stdptr<IKActionSettingsImpl> settings;
    tv_stdptr<IKActionSettingImpl> setting;
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    presClientData(deck.document.get(), shape)->createActionSettings(settings.put(), 1);
    settings->GetItem(1, setting.put());
    deck->hyperlinkManager(links.put());
    links->Create(link.put());
    link->SetSubAddress(wstr(place));
    setting->SetAction(action);
    setting->SetHyperlink(link.get());
}

// The picture is put into the store of this very deck, so the fill is meant for shapes and
// backgrounds of the same deck.
drawing::Fill pictureFill(Deck &deck)
{
    const QByteArray drawing = "<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'><rect width='9' height='9'/></svg>";
    tv_stdptr<IKDrawingDataMgr> data;
    tv_stdptr<IKBlipAtom> picture;
    deck->getDrawingDataManager(data.put());
    data->pictureStore()->create(BlipSvg, zbase::byteSource(drawing), picture.put());
    drawing::Fill fill(drawing::FillPicture);
    fill.setBlip(drawing::Blip(picture.get()));
    return fill;
}

// Links hold the masked number and not the whole id, so ids must pass through the same mask before
// they are compared with the first field of a place.
QString numberOf(ISlide *slide)
{
    int id = 0;
    slide->getSlideId(&id);
    return QString::number(id & int(SlideNumberMask));
}

// Index and title in the place are fixed and usually wrong for the slide. The number alone says
// where the link leads.
void linkTo(Deck &deck, AbstractShape *shape, ISlide *slide) { linkTo(deck, shape, numberOf(slide) + ",1,x", OpenLink); }

}

// Slide a links to c and b links to a. Copying both to position 2 gives a b a b c, with the copies
// at 2 and 3 and c moved from 2 to 4. The copy of a must still lead to c, while the copy of b must
// lead to the copy of a.
TEST(PageImport, slidesAreDuplicatedWithinTheirDesign)
{
    Deck deck({ "a", "b", "c" });
    AbstractShape *first = deck.slide(0)->getShapeTree()->childAt(0);
    linkTo(deck, first, deck.slide(2));
    AbstractShape *second = deck.slide(1)->getShapeTree()->childAt(0);
    linkTo(deck, second, deck.slide(0));
    {
        // The braces close the step before Undo is called, so that the whole import is one step
        // and Undo(0, 1) takes back both slides.
        const TestStep step(deck);
        ASSERT_EQ(S_OK, copySlides(deck, { 0, 1 }, deck, 2, false));
    }
    EXPECT_EQ("a b a b c", deck.titles());
    EXPECT_EQ(1, deck.masterCount());
    EXPECT_EQ(deck.slide(0)->getFollowedSlide(), deck.slide(2)->getFollowedSlide());
    // Indices count as the slides lie after the import. Numbers are compared instead of indices,
    // as a slide keeps its number when others are put before it.
    const auto leadsTo = [&](int from, int to) {
        const QString place = QString::fromStdU16String(linkOf(deck.slide(from)->getShapeTree()->childAt(0)));
        return place.section(',', 0, 0) == numberOf(deck.slide(to));
    };
    EXPECT_TRUE(leadsTo(2, 4)) << "to a slide that was not copied";
    EXPECT_TRUE(leadsTo(3, 2)) << "to the copy, as the original leads to the original";
    deck.tool->Undo(0, 1);
    EXPECT_EQ("a b c", deck.titles());
}

// Saving keeps the rest of a page that was too much to be read unasked. Pasted, it would all be read, and a small file may want all memory.
TEST(PageImport, copiesBringNoMoreThanIsSeen)
{
    constexpr int Letters = 3200000;
    Deck whole({ QByteArray(Letters, 'a').constData() }), part, target({ "b" });
    ASSERT_EQ(S_OK, readBytes(part, savedBytes(whole)));
    // These two checks make sure that the case is the intended one: fewer letters were read than
    // the title had, yet saving still writes all of them. Without them the last comparison would
    // also hold if nothing had been left out.
    EXPECT_GT(Letters, int(part.titles().size()));
    EXPECT_LT(Letters, opc::Package::fromBytes(savedBytes(part))->read("ppt/slides/slide1.xml").size());
    ASSERT_EQ(S_OK, copySlides(part, { 0 }, target, 0, true));
    EXPECT_EQ(part.titles() + " b", target.titles());
}

// A slide is copied without the one it links to, into an older version of the same presentation.
// Where the slide at the old place has the same title, also an empty one, the link leads there;
// where the title differs, it leads nowhere until the right slide arrives.
TEST(PageImport, linksHoldBetweenVersionsOfAPresentation)
{
    const struct {
        const char *there, *here; ///< titles of the slide that the link leads to
        bool holds;
    } cases[] = { { "b & c", "b & c", true }, { "d", "other", false }, { "", "", true } };
    for (const auto &c : cases) {
        Deck newer({ "a", c.there }), older({ "a", c.here });
        linkTo(newer, newer.slide(0)->getShapeTree()->childAt(0), newer.slide(1));
        const TestStep step(older);
        ASSERT_EQ(S_OK, copySlides(newer, { 0 }, older, 2, false));
        // Asks anew at each call, always through the slide at index 2, where the copy of a lies.
        // It fits as long as nothing before that slide is removed.
        const auto target = [&] { return older.slideAt(linkOf(older.slide(2)->getShapeTree()->childAt(0))); };
        EXPECT_EQ(c.holds ? older.slide(1) : nullptr, target()) << c.there;
        // Now the linked slide itself comes, to index 3. A link that already holds stays with
        // slide 1; one that led nowhere finds the newcomer.
        ASSERT_EQ(S_OK, copySlides(newer, { 1 }, older, 3, false));
        EXPECT_EQ(older.slide(c.holds ? 1 : 3), target()) << "it comes in later";
        ASSERT_EQ(S_OK, deleteSlide(target()));
        // In the cases that hold, slide 1 was deleted, so the copy of a moved from 2 to 1 and the
        // newer slide from 3 to 2, and the link must pass on to it. In the other case slide 3 was
        // deleted, nothing moved, and the link leads nowhere again.
        EXPECT_EQ(c.holds ? older.slide(2) : nullptr, c.holds ? older.slideAt(linkOf(older.slide(1)->getShapeTree()->childAt(0))) : target())
            << "the newer version of " << c.there << " takes its place";
    }
}

// Slides 1 and 3 are alike in title and subtitle, and each is in a show of its own. A corrected
// copy of slide 3 comes back from another file. When the old slide 3 is deleted, its show takes
// the corrected one, but the show of slide 1 must not, although the texts are as similar.
TEST(PageImport, correctedRefrainsStayInTheirShows)
{
    constexpr int Second = 3; // where the refrain comes back
    for (const auto corrected : { PlaceholderCenterTitle, PlaceholderSubtitle }) {
        Deck here({ "the curtain rises", "help me, help", "the snake dies", "help me, help", "the curtain falls" }), stick;
        // Both get the same subtitle, so that texts alone can't tell the two refrains apart.
        for (const int index : { 1, Second })
            write(GetPlaceholderShape(here.slide(index), PlaceholderSubtitle), "save me, gods");
        tv_stdptr<ISlideShowSettings> settings;
        tv_stdptr<INamedSlideShows> shows;
        tv_stdptr<INamedSlideShow> scenes[2];
        const TestStep step(here);
        here->createSlideShowSettings(settings.put());
        settings->CreateNamedSlideShows(shows.put());
        for (int i = 0; i < 2; ++i) {
            int id = 0;
            shows->Add(scenes[i].put(), -1);
            here.slide(i ? Second : 1)->getSlideId(&id);
            scenes[i]->SetSlideId(id, 0);
        }
        // The shows are made before this, so that the file on the stick is a later state of the
        // same presentation and not an unrelated one.
        ASSERT_EQ(S_OK, readBytes(stick, savedBytes(here)));
        // The correction goes in front of the title in one round and of the subtitle in the other,
        // so neither of the two may be what the old slide is recognised by alone.
        write(GetPlaceholderShape(stick.slide(Second), corrected), "oh, ");
        ASSERT_EQ(S_OK, copySlides(stick, { Second }, here, Second + 1, false));
        const auto first = [](const tv_stdptr<INamedSlideShow> &scene) {
            int id = 0;
            scene->GetSlideId(0, &id);
            return id & int(SlideNumberMask);
        };
        // The number is read before the deletions, which move the slide from index 4 to 3 and then
        // to 2.
        const int newer = numberOf(here.slide(Second + 1)).toInt();
        ASSERT_EQ(S_OK, deleteSlide(here.slide(Second)));
        EXPECT_EQ(newer, first(scenes[1])) << corrected;
        ASSERT_EQ(S_OK, deleteSlide(here.slide(1)));
        EXPECT_NE(newer, first(scenes[0])) << "that one is of another scene";
    }
}

// A copied slide has a button that opens a show, so the show has to come along. It is put together
// from the slides that the target has: Crew is galley, welcome, new, doors in December, and
// becomes galley, welcome, doors in November, where "new" was deleted.
TEST(PageImport, linkedShowsHaveTheSlidesThatAreHereAlready)
{
    Deck december({ "welcome", "doors", "galley", "new" }), november;
    // Reading the saved bytes makes November another version of the same presentation, so that its
    // slides can be recognised as those of December.
    ASSERT_EQ(S_OK, readBytes(november, savedBytes(december)));
    const TestStep there(december), here(november);
    ASSERT_EQ(S_OK, deleteSlide(november.slide(3)));
    tv_stdptr<ISlideShowSettings> settings;
    tv_stdptr<INamedSlideShows> shows;
    tv_stdptr<INamedSlideShow> crew, copy;
    december->createSlideShowSettings(settings.put());
    settings->CreateNamedSlideShows(shows.put());
    shows->Add(crew.put(), -1);
    crew->SetName(u"Crew");
    // An order unlike that of the slides, so that a show rebuilt in slide order would be noticed.
    // The count before each call is the index just behind the last entry, so every id is appended.
    for (const int index : { 2, 0, 3, 1 }) {
        int id = 0, count = 0;
        december.slide(index)->getSlideId(&id);
        crew->GetCount(&count);
        crew->SetSlideId(id, count);
    }
    AbstractShape *button = december.slide(0)->getShapeTree()->childAt(0);
    // The link names no slide, hence the two -1; the show is known by its name, which the action
    // gets as well further down.
    linkTo(december, button, QStringLiteral("-1,-1,Crew"), CustomShow);
    tv_stdptr<IKActionSettingsImpl> actions;
    tv_stdptr<IKActionSettingImpl> click;
    zbase::queryInterface<IKPresClientData>(button->GetClientData())->getActionSettings(actions.put());
    actions->GetItem(1, click.put());
    click->SetSlideShowName(u"Crew");

    ASSERT_EQ(S_OK, copySlides(december, { 0 }, november, 3, false));
    EXPECT_EQ(u"-1,-1,Crew", linkOf(november.slide(3)->getShapeTree()->childAt(0)));
    const auto came = customShowsOf(november.document.get());
    ASSERT_TRUE(came && SUCCEEDED(came->FindByName(u"Crew", copy.put())) && copy);
    QStringList titles;
    int count = 0;
    copy->GetCount(&count);
    for (int i = 0; i < count; ++i) {
        int id = 0;
        copy->GetSlideId(i, &id);
        titles.append(getSlideTitleText(slideOfNumber(november.document.get(), id & int(SlideNumberMask))));
        // November has two slides called welcome, its own at 0 and the copy at 3. The show must
        // have the copy, whose button opens it; for other titles this check says nothing.
        EXPECT_TRUE(titles.back() != "welcome" || id == idOf(november.slide(3))) << "the copy, not the older one";
    }
    EXPECT_EQ("galley welcome doors", titles.join(' ').toStdString());
}

// Slide b goes into a file of its own, is deleted at home, and returns by way of a third document
// that was read from that file. What ties it to its old place must therefore be in the saved
// bytes. Afterwards a leads to b again and b to c.
TEST(PageImport, aSectionKeepsItsLinksInAFileOfItsOwn)
{
    Deck whole({ "a", "b", "c" }), part({ "x" }), handedOn;
    linkTo(whole, whole.slide(1)->getShapeTree()->childAt(0), whole.slide(2));
    linkTo(whole, whole.slide(0)->getShapeTree()->childAt(0), whole.slide(1));
    const auto leadsTo = [&](int from) { return whole.slideAt(linkOf(whole.slide(from)->getShapeTree()->childAt(0))); };
    const TestStep step(part), back(whole);
    ASSERT_EQ(S_OK, copySlides(whole, { 1 }, part, 1, false));
    ASSERT_EQ(S_OK, deleteSlide(whole.slide(1)));
    // Makes sure that the link is really open in between; otherwise the check after the return
    // would prove nothing.
    EXPECT_EQ(nullptr, leadsTo(0));
    ASSERT_EQ(S_OK, readBytes(handedOn, savedBytes(part)));
    ASSERT_EQ(S_OK, copySlides(handedOn, { 1 }, whole, 1, false));
    EXPECT_EQ("a b c", whole.titles());
    EXPECT_EQ(whole.slide(1), leadsTo(0));
    EXPECT_EQ(whole.slide(2), leadsTo(1));
}

// Two slides have the same title and the menu links to the first. After that one is deleted and
// the file is saved and read again, the link must lead nowhere instead of to the question that is
// left.
TEST(PageImport, buttonsOfADeletedQuestionOpenNoOtherOne)
{
    Deck quiz({ "question", "question", "menu" }), reopened;
    // The name of a shape is what sets the first question apart from the second, as their titles
    // are equal.
    quiz.slide(0)->getShapeTree()->childAt(0)->setNameValue(QStringLiteral("stones"));
    linkTo(quiz, quiz.slide(2)->getShapeTree()->childAt(0), quiz.slide(0));
    const TestStep step(quiz);
    ASSERT_EQ(S_OK, deleteSlide(quiz.slide(0)));
    ASSERT_EQ(S_OK, readBytes(reopened, savedBytes(quiz)));
    EXPECT_EQ("question menu", reopened.titles());
    EXPECT_EQ(nullptr, reopened.slideAt(linkOf(reopened.slide(1)->getShapeTree()->childAt(0))));
}

// A button on the master links to slide b. When the design is copied alone, the button has nowhere
// to go; when the slides come too, it leads to the copy of b.
TEST(PageImport, buttonsOfDesignsLeadToTheSlidesThatComeAlong)
{
    Deck source({ "a", "b" }), target({ "x", "y", "z" });
    IMaster *master = source->designs()->masterItem(0);
    // Red makes the design differ from that of the target, so that it comes as a second one
    // instead of being taken for the first.
    master->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
    linkTo(source, master->getShapeTree()->childAt(0), source.slide(1));
    const auto button = [&](int design) { return QString::fromStdU16String(linkOf(target->designs()->masterItem(design)->getShapeTree()->childAt(0))); };
    const TestStep step(target);
    tv_stdptr<IMaster> alone;
    ASSERT_EQ(S_OK, copyMaster(master, target.document.get(), -1, alone.put()));
    EXPECT_EQ(nullptr, target.slideAt(button(1).toStdU16String()));
    // Takes the lone design away again, so that the loop starts with one master and the count of 2
    // is that of the slides' own import.
    ASSERT_EQ(S_OK, target->designs()->deleteDesign(alone->design()));
    for (int time = 0; time < 2; ++time) {
        ASSERT_EQ(S_OK, copySlides(source, { 0, 1 }, target, 3, true));
        EXPECT_EQ(2, target.masterCount()) << "it is the same design wherever its button leads";
        // The first import puts a and b at 3 and 4. The second puts new copies there and pushes
        // the earlier ones to 5 and 6, so the same slide is now at 6, and the button of the shared
        // design still leads to it.
        EXPECT_EQ(numberOf(target.slide(time ? 6 : 4)), button(1).section(',', 0, 0));
    }
}

// The notes page that is copied has a body but no slide number. In another presentation it gets
// one; copied within its own, it stays without, like the page it was made from.
TEST(PageImport, notesPagesAreNumberedLikeThoseAroundThem)
{
    Deck source({ "a" }), target({ "x" });
    const auto hasNumber = [](Deck &deck, int slide) { return bool(GetPlaceholderShape(deck.slide(slide)->getNotesPage(), PlaceholderSlideNumber)); };
    {
        const TestStep step(source);
        INotesPage *notes = source.slide(0)->getNotesPage();
        ASSERT_EQ(S_OK, notes->ensureNotesBody());
        write(GetPlaceholderShape(notes, PlaceholderBody), "said");
    }
    const TestStep step(target), again(source);
    ASSERT_EQ(S_OK, copySlides(source, { 0 }, target, 1, false));
    EXPECT_TRUE(hasNumber(target, 1));
    ASSERT_EQ(S_OK, copySlides(source, { 0 }, source, 1, false));
    EXPECT_FALSE(hasNumber(source, 1)) << "a copy is like its original";
}

// Removing a slide and pasting it is a move, so the first paste brings back the old number, and
// links that hold this number fit again. The second paste finds the number taken and gets a new
// one.
TEST(PageImport, slidesThatAreCutStayTheTargetOfLinks)
{
    Deck deck({ "a", "b", "c" });
    AbstractShape *shape = deck.slide(0)->getShapeTree()->childAt(0);
    linkTo(deck, shape, deck.slide(1));
    const QString number = numberOf(deck.slide(1));
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    // Must come before the removal, since the page is written from the document. The same stream
    // then serves both pastes, which is why copySlides, which exports each time, is of no use
    // here.
    ASSERT_EQ(S_OK, exportPages(stream.get(), deck.document.get(), { deck.slide(1) }));
    const auto paste = [&] {
        const TestStep step(deck);
        SlidesImportEnvParam param;
        param.source = stream.get();
        param.target = deck.document.get();
        // After the removal the deck is a c, so 2 is the end. The second paste goes to the same
        // index and so before the slide that the first one brought.
        param.position = 2;
        return importPages(&param);
    };
    {
        const TestStep step(deck);
        deck->slides()->remove(deck.slide(1));
    }
    ASSERT_EQ(S_OK, paste());
    EXPECT_EQ("a c b", deck.titles());
    EXPECT_EQ(number, numberOf(deck.slide(2)));
    ASSERT_EQ(S_OK, paste());
    EXPECT_EQ("a c b b", deck.titles());
    EXPECT_NE(numberOf(deck.slide(2)), numberOf(deck.slide(3))) << "one of them is a copy";
    // Three steps are taken back: the removal and the two pastes, each of which had a TestStep of
    // its own.
    deck.tool->Undo(0, 3);
    EXPECT_EQ("a b c", deck.titles());
    EXPECT_EQ(number, numberOf(deck.slide(1)));
}

// Two imports from the same source are two separate packages, and still the second must find the
// master that came with the first. Afterwards a slide with colours of its own joins the target's
// design and must leave those behind.
TEST(PageImport, slidesBringTheirDesignOnce)
{
    Deck source({ "a", "b" }), target({ "x" });
    // With a picture in the background, the design is recognised only if the pictures of both
    // packages are found to be equal.
    source->designs()->masterItem(0)->getBackground(1)->setFill(pictureFill(source));
    ASSERT_EQ(S_OK, copySlides(source, { 0 }, target, 0, true));
    ASSERT_EQ(S_OK, copySlides(source, { 1 }, target, 2, true));
    EXPECT_EQ("a x b", target.titles());
    EXPECT_EQ(2, target.masterCount()) << "the second slide finds the design that came with the first";
    EXPECT_EQ(target.slide(0)->getFollowedSlide(), target.slide(2)->getFollowedSlide());
    EXPECT_NE(target.slide(0)->getFollowedSlide(), target.slide(1)->getFollowedSlide());

    auto *styles = new drawing::ThemeBaseStyles;
    styles->setColorScheme(new drawing::ThemeColorScheme);
    source.slide(1)->setThemeOverride(styles);
    ASSERT_EQ(S_OK, copySlides(source, { 1 }, target, 1, false));
    EXPECT_FALSE(target.slide(1)->getThemeOverride()) << "colours of its own belong to the old design";
    EXPECT_EQ(2, target.masterCount()) << "the old design went";
    // A slide follows its layout and the layout its master, hence two steps.
    EXPECT_EQ(target->designs()->masterItem(0), target.slide(1)->getFollowedSlide()->getFollowedSlide());
}

// The same design can be written down differently once it is in another file: a font is listed
// with another pitch, and a layout has a changed name. Neither may make the second import bring
// the design once more.
TEST(PageImport, aDesignIsKnownAgainWhereItsFontsAndLayoutsAreToldDifferently)
{
    Deck source({ "a", "b" }), target({ "x" });
    IMaster *master = source->designs()->masterItem(0);
    master->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
    TxFontFamilyName font(QStringLiteral("Tinos"), 0);
    tv_stdptr<IKFontTable> fonts, others;
    int id = -1;
    ASSERT_TRUE(SUCCEEDED(source->getFontTable(fonts.put())) && SUCCEEDED(target->getFontTable(others.put())));
    // The target gets the font with pitch 0 before the same variable is changed to 18 for the
    // source. The order matters, as both tables are to know Tinos, but with different details.
    ASSERT_EQ(S_OK, others->Add(font, nullptr));
    font.pitchAndFamily = 18;
    // `id` is the place of the font in the source's own table, and the title style refers to it by
    // that number. In the target the same font may have another.
    ASSERT_EQ(S_OK, fonts->Add(font, &id));
    zav::KStyleSheet *titles = nullptr;
    master->getMasterDataLink()->GetStyleSheet(TextTypeTitle, &titles);
    ASSERT_TRUE(titles);
    titles->ensureLevel(0, false)->setProperty(Chp::FontLatin, id);
    // A copy of the second has a number in its name.
    ISlideLayout *used = master->followLayout(1);
    // Two layouts of one master now have the same name, and the slide that is copied uses the
    // second of them.
    ASSERT_EQ(S_OK, used->setName(wstr(pageName(master->followLayout(0)))));
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(2, used, slide.put()));

    for (int time = 0; time < 2; ++time) {
        const TestStep step(target);
        ASSERT_EQ(S_OK, copySlides(source, { 2 }, target, 1, true));
        EXPECT_EQ(2, target.masterCount()) << time;
    }
    EXPECT_EQ(target.slide(1)->getFollowedSlide(), target.slide(2)->getFollowedSlide());
}

// The two content places of the target's layout can't be told apart by number, because all but the
// first lose theirs. Each column must still follow a place of its own, in order, instead of both
// lying on the first.
TEST(PageImport, columnsLieSideBySideWherePlacesHaveNoNumbers)
{
    Deck source({ "a" }), target({ "x" });
    const auto layoutOf = [](Deck &deck) { return layoutOfType(deck->designs()->masterItem(0), vyLayoutTwoObjects); };
    source->designs()->masterItem(0)->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromRgb(0xFF0000)));
    ASSERT_EQ(S_OK, changeSlideLayout(static_cast<ISlide *>(source.slide(0)), layoutOf(source)));
    PlaceholderShapes places, contents;
    collectContentPlaceholders(layoutOf(target), places);
    // Starts at 1, so the first place keeps its number.
    for (size_t i = 1; i < places.size(); ++i)
        places[i]->setPlaceholderValue({}); // as other programs write them
    ASSERT_EQ(S_OK, copySlides(source, { 0 }, target, 1, false));
    collectContentPlaceholders(target.slide(1), contents);
    // Has to hold before the loop, which uses one index for both lists.
    ASSERT_EQ(places.size(), contents.size());
    for (size_t i = 0; i < places.size(); ++i)
        EXPECT_EQ(places[i], contents[i]->follow()) << i;
}

// The target's layout has its title one title height lower, exactly where a blue bar lies on the
// slide. Following the layout would put the title on the bar, so it must stay at its usual height.
TEST(PageImport, titlesStayBesideWhatPeoplePlacedInAnotherDesign)
{
    registerOffScreenDocuments(); // words are measured
    Deck from({ "Savings" }), to({ "x" });
    ISlide *slide = from.slide(0);
    ASSERT_EQ(S_OK, changeSlideLayout(slide, layoutOfType(from->designs()->masterItem(0), vyLayoutTitleOnly)));
    VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle);
    // `lower` begins where `usual` ends: a title from 100 to 300 gives a bar from 300 to 500, so
    // the two touch but don't overlap.
    const QRectF usual = title->transform2DFetcher()->rect(), lower = usual.translated(0, usual.height());
    VynIndividualShape *bar = LayoutCreator::CreateShape(slide);
    bar->setOffset(lower.topLeft());
    bar->setExtents(lower.size());
    bar->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::blue)));
    VynIndividualShape *place = GetPlaceholderShape(layoutOfType(to->designs()->masterItem(0), vyLayoutTitleOnly), PlaceholderTitle);
    place->setOffset(lower.topLeft());
    place->setExtents(lower.size());
    ASSERT_EQ(S_OK, copySlides(from, { 0 }, to, 0, false));
    EXPECT_EQ(usual.top(), GetPlaceholderShape(to.slide(0), PlaceholderTitle)->transform2DFetcher()->rect().top());
}

// A pasted title becomes an ordinary shape with the same place and text when the slide already has
// a title that says something. Once that title is empty, the pasted one takes its place and
// remains a placeholder.
TEST(PageImport, placeholdersWithoutAPlaceKeepTheirLook)
{
    Deck deck({ "a", "b" });
    VynIndividualShape *title = GetPlaceholderShape(deck.slide(0), PlaceholderCenterTitle);
    const QRectF place = title->transform2DFetcher()->rect();
    const auto paste = [&](int slide) {
        tv_stdptr<IStream> stream;
        createStreamOnBytes({}, stream.put());
        EXPECT_EQ(S_OK, exportShapes(stream.get(), { title }));
        ShapePointers added;
        EXPECT_EQ(S_OK, importShapes(stream.get(), deck.slide(slide)->getShapeTree(), &added));
        // Null unless exactly one shape came, so that the callers' ASSERT_TRUE also fails for an
        // extra one.
        return added.size() == 1 ? added[0] : nullptr;
    };
    AbstractShape *copy = paste(1);
    ASSERT_TRUE(copy);
    EXPECT_FALSE(copy->isPlaceholder()) << "the slide has a title";
    EXPECT_EQ(place, copy->transform2D()->rect());
    EXPECT_EQ("a", shapeText(copy).toStdString());

    VynIndividualShape *other = GetPlaceholderShape(deck.slide(1), PlaceholderCenterTitle);
    // One character from position 0, which is the whole title "b".
    const TxBeanGCPRange all { 0, 1 };
    other->textFrame()->GetTextStream()->DeleteText(&all, 1, 0, 0);
    other->setPlaceholderType(PlaceholderTitle); // as programs call it that go by the layout's place alone
    // Counted after the first paste, so its plain copy is included. An equal count afterwards
    // means one shape came and one went.
    const int count = deck.slide(1)->getShapeTree()->childCount();
    copy = paste(1);
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->isPlaceholder());
    EXPECT_EQ(count, deck.slide(1)->getShapeTree()->childCount()) << "the empty one made way";
}

// The shape belongs to the slide's tree as soon as the factory has made it, so it stays when the
// factory is destroyed on return. Places are in EMU, of which 914400 make an inch.
static AbstractShape *drawBox(ISlide *slide, const QRectF &place, const drawing::Fill &fill)
{
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(slide->getShapeTree()->createDynamicShapeFactory());
    AbstractShape *box = factory->createNormalShape(drawing::ShapeRect, false);
    box->setOffset(place.topLeft());
    box->setExtents(place.size());
    box->setFill(fill);
    return box;
}

// A pasted title keeps its colour where it can be seen on the new slide and changes it where it
// can't. Black from white paper to a dark slide must change; red from dark to white stays. Both
// are tried within one deck and between two.
TEST(PageImport, shapesBringNoWordsThatCantBeSeen)
{
    constexpr QRgb Night = 0x000060, Paper = 0xffffff, Black = 0x000000, Red = 0xff0000;
    const struct {
        QRgb from, to, ink;
        bool stays;
    } cases[] = {
        { Paper, Night, Black, false },
        { Night, Paper, Paper, false },
        { Paper, Paper, Paper, false }, // on a dark box, which stayed behind
        { Night, Paper, Red, true },
        { Paper, Paper, Black, true },
    };
    const auto paint = [](ISlide *slide, QRgb color) { slide->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromRgb(color))); };
    for (const auto &each : cases) {
        for (const bool isOtherDeck : { false, true }) {
            Deck deck({ "a", "b" }), other({ "c" });
            ISlide *target = isOtherDeck ? other.slide(0) : deck.slide(1);
            paint(deck.slide(0), each.from);
            paint(target, each.to);
            VynIndividualShape *title = GetPlaceholderShape(deck.slide(0), PlaceholderCenterTitle);
            // True for the third case alone, white words on white paper. They were legible through
            // the dark box beneath, but since the title is exported without it, they would vanish
            // on the target.
            if (each.from == each.ink)
                drawBox(deck.slide(0), { title->offset(), title->extents() }, drawing::Fill(drawing::Color::fromRgb(Night)));
            setInk(static_cast<KTextStreamBase *>(title->textFrame()->GetTextStream()), { 0, 1 }, drawing::Color::fromRgb(each.ink), TxMerge);
            tv_stdptr<IStream> stream;
            createStreamOnBytes({}, stream.put());
            ASSERT_EQ(S_OK, exportShapes(stream.get(), { title }));
            ShapePointers added;
            ASSERT_EQ(S_OK, importShapes(stream.get(), target->getShapeTree(), &added));
            tv_stdptr<KTextFontBase> font;
            ASSERT_EQ(S_OK, static_cast<KTextStreamBase *>(added[0]->textFrame()->GetTextStream())->GetCurTextFont(0, font.put(), nullptr));
            // The colour may be one of the theme, so it is resolved with the scheme of the slide
            // where the text lies now.
            const QColor ink = drawing::FillFetcher(target->getShapeTree()->colorScheme(), drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr))).fillColor();
            EXPECT_TRUE(isSeenOn(target, ink)) << each.from << ' ' << each.to << ' ' << each.ink << ' ' << isOtherDeck;
            // The constants have no alpha, whereas rgb() of an opaque colour does. Passing the
            // constant through QColor gives both sides the same alpha.
            EXPECT_EQ(each.stays, ink.rgb() == QColor(each.ink).rgb()) << each.from << ' ' << each.to << ' ' << each.ink << ' ' << isOtherDeck;
        }
    }
}

// The copied players of a team lost their numbers with the next colour of their shirts, and hidden answers came up.
TEST(PageImport, copiesHaveTheColoursOfTheirOriginals)
{
    // White words must stay white in all four rounds, though they are hard to see: on a yellow
    // shirt, which is copied with them, or without any fill, as a hidden answer. They are no
    // easier to see on the original, unlike the words in the test above that lost the box behind
    // them.
    const drawing::Color white = drawing::Color::fromRgb(0xffffff);
    for (const bool isHidden : { false, true }) {
        for (const int page : { 0, 1 }) {
            Deck deck({ "a", "b" });
            AbstractShape *player = drawBox(deck.slide(0), { 1e6, 1e6, 1e6, 1e6 }, isHidden ? drawing::Fill(drawing::FillNone) : drawing::Fill(drawing::Color::fromRgb(0xffff00)));
            auto *text = static_cast<KTextStreamBase *>(player->makeTextFrame()->ensureTextStream());
            text->InsertText(0, 0, u"6", 1, nullptr, 0);
            setInk(text, { 0, 1 }, white, TxMerge);
            tv_stdptr<IStream> stream;
            createStreamOnBytes({}, stream.put());
            ASSERT_EQ(S_OK, exportShapes(stream.get(), { player }));
            ShapePointers added;
            ASSERT_EQ(S_OK, importShapes(stream.get(), deck.slide(page)->getShapeTree(), &added));
            tv_stdptr<KTextFontBase> font;
            ASSERT_EQ(S_OK, static_cast<KTextStreamBase *>(added[0]->textFrame()->GetTextStream())->GetCurTextFont(0, font.put(), nullptr));
            EXPECT_EQ(white, drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr)).color()) << isHidden << page;
        }
    }
}

// What counts is the shape beneath the words and not just the background of the slide. The dark
// box covers 0 to 9e6 by 0 to 6e6, and the words land between 1e6 and 2e6, wholly inside it. So
// black has to give way to a colour with a contrast of at least 4.
TEST(PageImport, wordsCanBeReadOnWhatTheyArePastedOnto)
{
    const drawing::Color night = drawing::Color::fromRgb(0x000060);
    Deck deck({ "a", "b" });
    drawBox(deck.slide(1), { 0, 0, 9e6, 6e6 }, drawing::Fill(night));
    AbstractShape *words = drawBox(deck.slide(0), { 1e6, 1e6, 1e6, 1e6 }, drawing::Fill(drawing::FillNone));
    auto *text = static_cast<KTextStreamBase *>(words->makeTextFrame()->ensureTextStream());
    text->InsertText(0, 0, u"6", 1, nullptr, 0);
    setInk(text, { 0, 1 }, drawing::Color::fromRgb(0x000000), TxMerge);
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    ASSERT_EQ(S_OK, exportShapes(stream.get(), { words }));
    ShapePointers added;
    ASSERT_EQ(S_OK, importShapes(stream.get(), deck.slide(1)->getShapeTree(), &added));
    tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, static_cast<KTextStreamBase *>(added[0]->textFrame()->GetTextStream())->GetCurTextFont(0, font.put(), nullptr));
    const drawing::SchemeColorInterpreter colors = deck.slide(1)->getShapeTree()->colorScheme();
    EXPECT_GE(drawing::contrast(drawing::innerOf<drawing::DlFill>(font->GetPropA(Chp::TextColor, nullptr)).color().toRgb(colors), night.toRgb(colors)), 4);
}

// The title slide has an empty subtitle, which is a place for words. A photo from a content
// placeholder must not use it up, so it comes as a plain picture and the subtitle is still there.
TEST(PageImport, photosLeaveEmptySubtitlesAlone)
{
    Deck from({ "a" }), to({ "b" });
    tv_stdptr<ISlide> slide;
    ASSERT_EQ(S_OK, newSlide(from.document.get(), 1, vyLayoutObject, slide.put()));
    VynIndividualShape *photo = GetPlaceholderShape(slide.get(), PlaceholderObject);
    ASSERT_TRUE(photo);
    photo->setPicture(bluePicture(photo));
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    ASSERT_EQ(S_OK, exportShapes(stream.get(), { photo }));
    ShapePointers added;
    ASSERT_EQ(S_OK, importShapes(stream.get(), to.slide(0)->getShapeTree(), &added));
    ASSERT_EQ(1u, added.size());
    EXPECT_TRUE(added[0]->isPicture() && !added[0]->isPlaceholder());
    EXPECT_TRUE(GetPlaceholderShape(to.slide(0), PlaceholderSubtitle));
}

// The same photo, as wide as a whole content area, is pasted twice onto a slide with two places.
// Each copy has to go to a different one.
TEST(PageImport, photosLieSideBySideOnSlidesWithTwoPlaces)
{
    Deck from({ "a" }), to({ "b" });
    tv_stdptr<ISlide> whole, halves;
    ASSERT_EQ(S_OK, newSlide(from.document.get(), 1, vyLayoutObject, whole.put()));
    ASSERT_EQ(S_OK, newSlide(to.document.get(), 1, vyLayoutTwoObjects, halves.put()));
    VynIndividualShape *photo = GetPlaceholderShape(whole.get(), PlaceholderObject);
    ASSERT_TRUE(photo);
    photo->setPicture(bluePicture(photo));
    // Gives the photo the layout's place as its own. If both copies kept it, they would lie
    // exactly on top of each other and the last check would fail.
    photo->setTransform2D(*photo->follow()->transform2DFetcher());
    ShapePointers added;
    for (int i = 0; i < 2; ++i) {
        tv_stdptr<IStream> stream;
        createStreamOnBytes({}, stream.put());
        ASSERT_EQ(S_OK, exportShapes(stream.get(), { photo }));
        // `added` is not cleared between the rounds: importShapes appends to it, which the size of
        // 2 below relies on.
        ASSERT_EQ(S_OK, importShapes(stream.get(), halves->getShapeTree(), &added));
    }
    ASSERT_EQ(2u, added.size());
    EXPECT_FALSE(drawing::placeOf(*added[0]).intersects(drawing::placeOf(*added[1])));
}

// A chart that takes over a placeholder must be written with a place of its own, even if it got it
// from the placeholder. The check reads transform2D() of the chart itself after saving and
// reading.
TEST(PageImport, chartsInPlaceholdersHaveAPlaceInFiles)
{
    Deck deck({ "a" });
    VynIndividualShape *subtitle = GetPlaceholderShape(deck.slide(0), PlaceholderSubtitle);
    ASSERT_TRUE(subtitle);
    // Read now, as the subtitle is removed from the slide further down.
    const QRectF place = subtitle->transform2DFetcher()->rect();
    ASSERT_FALSE(place.isEmpty());
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(
        deck.slide(0)->getShapeTree()->createDynamicShapeFactory());
    {
        const TestStep step(deck);
        auto *chart = static_cast<VynIndividualShape *>(makeChart(*factory, chart::ColumnClustered));
        applyPlaceholderToShape(chart, subtitle);
        deck.slide(0)->getShapeTree()->removeChild(subtitle);
    }
    TestPresentation again;
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(deck, 0xFFF00002)));
    const drawing::ShapeTree *shapes = again->slides()->item(0)->getShapeTree();
    int charts = 0;
    for (int i = 0; i < shapes->childCount(); ++i) {
        if (!shapes->childAt(i)->hasChart())
            continue;
        ++charts;
        EXPECT_EQ(place, shapes->childAt(i)->transform2D()->rect());
    }
    // The loop checks charts that it finds, so without this the test would also pass if the chart
    // had been lost.
    EXPECT_EQ(1, charts);
}

// The chart takes its place from the subtitle of its layout, and the target's layout has that
// place elsewhere. On joining the design the chart moves there, unless someone had moved it by
// hand, in which case it stays at 0, 0.
TEST(PageImport, chartsGoWhereANewerLayoutHasTheirPlace)
{
    const QPointF elsewhere(1270000, 635000);
    for (const bool isByHand : { false, true }) {
        Deck source({ "a" }), target({ "b" });
        VynIndividualShape *subtitle = GetPlaceholderShape(source.slide(0), PlaceholderSubtitle);
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(source.slide(0)->getShapeTree()->createDynamicShapeFactory());
        {
            const TestStep step(source);
            auto *chart = static_cast<VynIndividualShape *>(makeChart(*factory, chart::ColumnClustered));
            // Uses the shape of the layout and not that of the slide, so the chart is placed as
            // the layout says until setOffset changes it.
            applyPlaceholderToShape(chart, subtitle->follow());
            if (isByHand)
                chart->setOffset({ 0, 0 });
            source.slide(0)->getShapeTree()->removeChild(subtitle);
        }
        GetPlaceholderShape(target.slide(0)->getFollowedSlide(), PlaceholderSubtitle)->setOffset(elsewhere);
        ASSERT_EQ(S_OK, copySlides(source, { 0 }, target, 1, false));
        const drawing::ShapeTree *shapes = target.slide(1)->getShapeTree();
        int charts = 0;
        for (int i = 0; i < shapes->childCount(); ++i) {
            if (!shapes->childAt(i)->hasChart())
                continue;
            ++charts;
            EXPECT_EQ(isByHand ? QPointF() : elsewhere, shapes->childAt(i)->transform2D()->rect().topLeft());
        }
        EXPECT_EQ(1, charts);
    }
}

// A table refers to its style by id, and the definition is in a list of the file. That definition
// must come along with a single shape, survive reading and saving without being doubled, and come
// along with a whole slide too.
TEST(PageImport, tablesBringTheirStylesIntoTheFile)
{
    using namespace objtable;
    Deck source({ "a" }), target({ "b" });
    const auto styled = std::make_shared<TableStyle>();
    styled->id = "{11111111-2222-3333-4444-555555555555}";
    styled->markup = "<a:tblStyle xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" styleId=\"" + styled->id
        + "\" styleName=\"Ours\"><a:wholeTbl><a:tcTxStyle b=\"on\"/></a:wholeTbl></a:tblStyle>";
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(source.slide(0)->getShapeTree()->createDynamicShapeFactory());
    AbstractShape *frame = factory->createNormalShape(drawing::ShapeRect, false);
    auto *table = adopt<TableGraphic>(frame, new TableGraphic);
    table->initialize(1, 2, QSize(1000000, 1000000));
    table->setStyle(styled->id, styled);

    // Counts how often a text occurs in the list of table styles, by default the id of the style
    // made above. The markup has the id once, so 1 means that it is defined once, and 2 that it
    // was added twice. A file without a list gives 0.
    const auto listed = [&](const QByteArray &file, const char *what = nullptr) {
        const auto package = opc::Package::fromBytes(file);
        const opc::Relationship *way = package->relationships("ppt/presentation.xml").first("tableStyles");
        return way ? package->read(way->target).count(what ? what : styled->id) : 0;
    };
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    ASSERT_EQ(S_OK, exportShapes(stream.get(), { frame }));
    ShapePointers added;
    ASSERT_EQ(S_OK, importShapes(stream.get(), target.slide(0)->getShapeTree(), &added));
    const QByteArray file = savedBytes(target);
    EXPECT_EQ(1, listed(file));

    Deck again;
    ASSERT_EQ(S_OK, readBytes(again, file));
    EXPECT_EQ(1, listed(savedBytes(again)));
    // A whole slide, which is copied as it stands in its file.
    Deck third({ "c" });
    ASSERT_EQ(S_OK, copySlides(again, { 0 }, third, 0, false));
    EXPECT_EQ(1, listed(savedBytes(third)));

    // All tables of the file would follow what a stranger's says of the usual style.
    const auto usual = std::make_shared<TableStyle>();
    usual->id = TableStyleManager::Default;
    // replace() changes the array it is called on, so it works on a copy and the markup of the
    // first style stays as it is.
    usual->markup = QByteArray(styled->markup).replace(styled->id, usual->id);
    table->setStyle(usual->id, usual);
    const QByteArray withUsual = savedBytes(source);
    // The blank after the name keeps the list element, which begins with the same letters, out of
    // the count. So there is one definition of the usual style, and the next line shows that it
    // isn't the one called "Ours".
    EXPECT_EQ(1, listed(withUsual, "<a:tblStyle "));
    EXPECT_EQ(0, listed(withUsual, "Ours"));
}

// A file may define the usual style in its own way under the same id. A new table in it must get
// the file's definition, here renamed to "House - Accent 1", and must still have it after saving
// and reading.
TEST(PageImport, newTablesLookAsTheFileDefinesTheirStyle)
{
    using namespace objtable;
    const auto addTable = [](Deck &deck) {
        const std::unique_ptr<drawing::KDynamicShapeFactory> factory(deck.slide(0)->getShapeTree()->createDynamicShapeFactory());
        auto *table = adopt<TableGraphic>(factory->createNormalShape(drawing::ShapeRect, false), new TableGraphic);
        table->initialize(1, 2, QSize(1000000, 1000000));
        table->setStyle(TableStyleManager::Default);
        return table;
    };
    Deck plain({ "a" }), house, again;
    EXPECT_EQ(TableStyleManager::find(TableStyleManager::Default), addTable(plain)->style());
    ASSERT_EQ(S_OK, readBytes(house, savedBytes(plain)));
    zav::RawParts kept = house->getRecord()->rawParts();
    ASSERT_TRUE(TableStyleManager::listIn(kept));
    // Copied out of the list, because the next line removes the part that the returned pointer
    // refers to.
    zav::RawParts::Part list = *TableStyleManager::listIn(kept);
    // The old part goes first, as the changed one is appended under the same owner and name and
    // would otherwise be there twice.
    kept.remove(list.owner, list.name);
    list.bytes = zbase::byteSource(list.bytes->read().replace("Medium Style 2", "House"), list.bytes->name());
    kept.append(list);
    house->getRecord()->setRawParts(kept);

    EXPECT_EQ("House - Accent 1", addTable(house)->style()->name);
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(house)));
    const drawing::ShapeTree *shapes = again.slide(0)->getShapeTree();
    // The table was added last, so it is the last child of the tree.
    const auto *table = dynamic_cast<TableGraphic *>(shapes->childAt(shapes->childCount() - 1)->getGraphicData());
    ASSERT_TRUE(table && table->style());
    EXPECT_EQ("House - Accent 1", table->style()->name);
}

// The setting passes through two rounds of saving and reading. In the second one nothing has
// touched it since it was read, so it must be written from what the file said.
TEST(PageImport, filesKeepTheStyleOfNewTables)
{
    Deck deck({ "a" }), again, unchanged;
    deck.document->setDefaultTableStyle(7);
    ASSERT_EQ(S_OK, readBytes(again, savedBytes(deck)));
    int style = -1;
    again.document->getDefaultTableStyle(&style);
    EXPECT_EQ(7, style);
    ASSERT_EQ(S_OK, readBytes(unchanged, savedBytes(again)));
    unchanged.document->getDefaultTableStyle(&style);
    EXPECT_EQ(7, style);
}

// The text box says nothing of size or language and takes both from the defaults of its
// presentation. When it moves to one with other defaults, they must come along in the box's own
// styles. 960 twips are 48 points.
TEST(PageImport, plainTextsLookAsInTheirOwnPresentation)
{
    constexpr ZVALUE Large = 960, German = 1031; // twips
    Deck from({ "A" }), to({ "Z" });
    tv_stdptr<IKTextInShapeStyles> styles;
    zav::KStyleSheet *usual = nullptr;
    from->getDefaultTextStyles(styles.put());
    ASSERT_TRUE(styles && SUCCEEDED(styles->GetStyleSheet(TextTypeOther, &usual)) && usual);
    usual->ensureLevel(0, false)->setProperty(Chp::FontSize, Large);
    usual->ensureLevel(0, false)->setProperty(Chp::Language, German);
    const std::unique_ptr<drawing::KDynamicShapeFactory> factory(from.slide(0)->getShapeTree()->createDynamicShapeFactory());
    AbstractShape *box = factory->createTextBox(drawing::ShapeRect, true, false);
    // Inserted with the default text properties, so that size and language come from the styles
    // changed above and not from the text.
    static_cast<AbstractTextStream *>(box->textFrame()->ensureTextStream())->InsertTextEx(0, 0, u"plain", 5, zav::KPropertyBagRef(getDefaultTextPropTable()).get(), 0);

    ASSERT_EQ(S_OK, copySlides(from, { 0 }, to, 1, false));
    const VynShapeTree *tree = to.slide(1)->getShapeTree();
    auto *text = dynamic_cast<KTextStreamBase *>(tree->childAt(tree->childCount() - 1)->textFrame()->textstream());
    auto *own = dynamic_cast<KTextInShapeStyles *>(text->GetTextBoxStyles());
    ASSERT_TRUE(own);
    // ownValue() asks what the box's own sheet sets, without anything inherited. So the size must
    // have been written there and can't come from the target's defaults.
    const ZVALUE *size = own->ensureSheet(TextTypeOther)->ensureLevel(0, false)->bag()->ownValue(Chp::FontSize);
    EXPECT_TRUE(size && *size == Large);
    tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, text->GetCurTextFont(0, font.put(), nullptr));
    EXPECT_EQ(German, font->GetLanguageID());
}
