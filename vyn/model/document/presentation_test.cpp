/*
 * Checks a presentation through its interfaces: page setup and rights, document settings, slide
 * events, sections, custom shows and links, sounds, and print options. Each test builds its own
 * TestPresentation, so no state passes between them. Where undo matters, the changes sit in a
 * block with a TestStep, and Undo is called after the block has ended. Expected values are mostly
 * results of several calls in a row, so the order of calls within a test matters.
 */
#include "core/base/byte_source.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/records/sound_effect.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/view_layers.h"

#include <QTemporaryFile>
#include <gtest/gtest.h>

using zbase::tv_stdptr;

// The assertion returns from this helper alone; the calling test goes on after a failure.
static void setRights(TestPresentation &p, int first)
{
    tv_stdptr<IPresentRightInfo> rights;
    ASSERT_EQ(p->QueryInterface(iidOf<IPresentRightInfo>(), rights.putVoid()), S_OK);
    const RightsPair pair { first, 0 };
    rights->setRightInfo(&pair);
}

TEST(Presentation, PageSetup)
{
    TestPresentation p;
    IPageSetup *page = p->pageSetup();
    // Width comes before height, for the slide, the notes page and the printed page in turn.
    const auto sizes = [page] {
        std::vector<float> all(6);
        page->getSlideWidth(&all[0]);
        page->getSlideHeight(&all[1]);
        page->getNotesWidth(&all[2]);
        page->getNotesHeight(&all[3]);
        page->getPageWidth(&all[4]);
        page->getPageHeight(&all[5]);
        return all;
    };
    using Sizes = std::vector<float>;
    EXPECT_EQ(sizes(), (Sizes { 19200, 10800, 11188, 16118, 11906, 16838 }));
    // 11906 is less than 16838, so the page is Portrait already and nothing is swapped.
    page->setNotesOrientation(IPageSetup::Portrait);
    EXPECT_EQ(sizes(), (Sizes { 19200, 10800, 11188, 16118, 11906, 16838 }));
    // Only the notes lengths are swapped by the call; the printed page turns through the alignment
    // that follows.
    page->setNotesOrientation(IPageSetup::Landscape);
    EXPECT_EQ(sizes(), (Sizes { 19200, 10800, 16118, 11188, 16838, 11906 }));
    page->setSlideWidth(1234.9f);
    page->setPageWidth(100); // the printed page may differ, until the notes page changes
    page->setNotesWidth(20000);
    // Alignment turns the printed page instead of copying lengths. At 100 by 11906 it stood
    // upright while the notes page, 20000 by 11188, lies flat, so its sides change places. The
    // slide width lost its fraction.
    EXPECT_EQ(sizes(), (Sizes { 1234, 10800, 20000, 11188, 11906, 100 }));

    // A first value of 0 takes away leave to edit. Guarded calls then fail, while the slide size
    // kind and the last setter below still work.
    setRights(p, 0);
    EXPECT_EQ(page->setFirstSlideNumber(5), E_ACCESSDENIED);
    EXPECT_EQ(page->setSlideSizeKind(3), S_OK);
    EXPECT_EQ(p->createNotesMaster(nullptr, 0), E_ACCESSDENIED);
    EXPECT_EQ(p->setGridDistance(1), E_ACCESSDENIED);
    EXPECT_EQ(p->setValue9Thousandths(0.25f), S_OK);
    EXPECT_EQ(p->getValue9Thousandths(), 0.25f);
}

TEST(Presentation, SettingsOfTheDocument)
{
    TestPresentation p;
    float grid = 0;
    p->getGridDistance(&grid);
    EXPECT_FLOAT_EQ(grid, 113.398f);
    const int flags[] = { p->getDataFlag(0), p->getDataFlag(3), p->getDataFlag(7) };
    // One number shows all three flags: 101 means that 0 and 7 are on and 3 is off.
    EXPECT_EQ(flags[0] * 100 + flags[1] * 10 + flags[2], 101);
    {
        // Both changes belong to this step, so the single Undo below takes back the flag and the
        // characters.
        TestStep step(p);
        p->setDataFlag(3, 1);
        p->setNoBreakBefore(u"!?");
    }
    // Setting one flag must leave its neighbours alone.
    EXPECT_TRUE(p->getDataFlag(3) && p->getDataFlag(0));
    p.tool->Undo(0, 1);
    EXPECT_FALSE(p->getDataFlag(3));
    EXPECT_EQ(p->getNoBreakBefore(), nullptr);

    tv_stdptr<IKTags> tags, again;
    // With 0 the tags are only looked up, which fails until a call with 1 has made them. Later
    // lookups give the same object.
    EXPECT_EQ(p->getTags(tags.put(), 0), E_FAIL);
    EXPECT_EQ(p->getTags(tags.put(), 1), S_OK);
    EXPECT_EQ(p->getTags(again.put(), 0), S_OK);
    EXPECT_EQ(tags, again);

    // Each kind of master of printed pages exists once, and undo knows it.
    tv_stdptr<INotesMaster> notes;
    {
        TestStep step(p);
        EXPECT_EQ(p->createNotesMaster(notes.put(), 1), S_OK);
    }
    // Refused because one exists, although editing is allowed here.
    EXPECT_EQ(p->createNotesMaster(nullptr, 1), E_ACCESSDENIED);
    EXPECT_EQ(p->notesMaster(), notes.get());
    p.tool->Undo(0, 1);
    EXPECT_EQ(p->notesMaster(), nullptr);

    tv_stdptr<IViewBase> view, same;
    EXPECT_EQ(p->getNotesTextView(view.put()), S_OK);
    // The view is made once and then shared, hence the count of 1 after two requests.
    EXPECT_EQ(p->getNotesTextView(same.put()), S_OK);
    EXPECT_EQ(view, same);
    EXPECT_EQ(p->getSlideCount(CategoryNotesText), 1);
    EXPECT_EQ(view->getViewValue24(), 1);
}

TEST(Presentation, ListenersHearOfSlides)
{
    // Each event adds one character, so the string shows both which events came and their order.
    struct Listener : zbase::KFakeUnknown<ISlidesEvents> {
        std::string heard;
        HRESULT OnSlideAdded(IUnknown *, ISlide *) override { return note('+'); }
        HRESULT OnSlideRemoving(IUnknown *, ISlide *) override { return note('-'); }
        HRESULT OnSlideMoved(IUnknown *, ISlide *) override { return note('>'); }
        HRESULT note(char what)
        {
            heard += what;
            return S_OK;
        }
    };
    // Declared ahead of the presentation, so they are destroyed after it; listener is still
    // registered when the test ends.
    Listener listener, gone;
    TestPresentation p;
    int position = 0;
    // The position handed out here is what removeSink takes; a listener that stays can pass null.
    p->slides()->addSink(&gone, &position);
    p->slides()->addSink(&listener, nullptr);
    p->slides()->removeSink(position);
    ISlideLayout *layout = p.addLayout(p.addMaster());
    p.addSlide(layout);
    EXPECT_EQ(listener.heard, ""); // nobody to speak for the document yet
    p->setDocumentEventHost(static_cast<IPresentation *>(p.document.get()));
    p.addSlide(layout);
    // The target is a gap between slides, counted before the move: with two slides, gap 2 is the
    // end.
    p->slides()->move(0, 2);
    p->slides()->move(0, 1); // the gap behind itself
    p->slides()->item(0)->remove();
    // The move that changed nothing is reported too, hence two marks for moves.
    EXPECT_EQ(listener.heard, "+>>-");
    EXPECT_EQ(gone.heard, "");
    EXPECT_EQ(p->slides()->move(0, 9), E_INVALIDARG);
    p->setDocumentEventHost(nullptr);
}

TEST(Presentation, Sections)
{
    TestPresentation p;
    ISlideLayout *layout = p.addLayout(p.addMaster());
    tv_stdptr<ISections> sections;
    p->getSections(sections.put());
    // Sections list slides by the masked part of the id, so the full id would not match.
    const auto numberOf = [](ISlide *slide) {
        return slide->getSlideLayer()->getSlideId() & static_cast<int>(SlideNumberMask);
    };
    std::vector<int> numbers;
    {
        TestStep step(p);
        for (int i = 0; i < 6; ++i)
            numbers.push_back(numberOf(p.addSlide(layout)));
        // Section s gets the slides 2s and 2s + 1, so section 1 holds numbers[2] and numbers[3];
        // -1 appends.
        for (int s = 0; s < 3; ++s) {
            tv_stdptr<ISection> section;
            sections->createSection(section.put());
            sections->insertSection(section.get(), -1);
            for (int i = 0; i < 2; ++i)
                section->insertSlide(numbers[size_t(2 * s + i)], -1);
        }
    }
    {
        // Slides belong to the section of the one before, wherever they go.
        TestStep step(p);
        // The slide before position 2 is the last of section 0, so the new one becomes its third.
        ISlide *slide = p.addSlide(layout, 2);
        EXPECT_EQ(sections->getSection(0)->getSlideAt(2), numberOf(slide));
        // Gap 7 is the end of the seven slides, behind the last one of section 2.
        p->slides()->move(2, 7);
        EXPECT_EQ(sections->getSection(2)->getSlideAt(2), numberOf(slide));
        p->slides()->remove(slide);
        EXPECT_EQ(sections->getSection(2)->getSlideCount(), 2);
    }
    EXPECT_EQ(sections->findSectionOfSlide(numbers[3]), 1);
    {
        TestStep step(p);
        // With false the slides are kept and join the section before: 2 + 2 = 4.
        sections->removeSection(1, false);
    }
    EXPECT_EQ(sections->getSection(0)->getSlideCount(), 4);
    p.tool->Undo(0, 1);
    EXPECT_EQ(sections->getCount(), 3);
    EXPECT_EQ(sections->getSection(0)->getSlideCount(), 2);
    {
        TestStep step(p);
        // With true the slides go along with their section: 6 - 2 = 4.
        sections->removeSection(1, true);
    }
    EXPECT_EQ(p->getSlideCount(CategorySlide), 4);
    p.tool->Undo(0, 1);
    EXPECT_EQ(p->getSlideCount(CategorySlide), 6);
    // Undo must bring back the membership as well as the slides.
    EXPECT_EQ(sections->findSectionOfSlide(numbers[3]), 1);

    // Once disabled, an object is still handed out, but it holds no sections.
    p->setSectionsEnabled(0);
    tv_stdptr<ISections> none;
    p->getSections(none.put());
    EXPECT_EQ(none->getCount(), 0);
}

TEST(Presentation, SectionsStayWhenAnotherProgramMovesASlide)
{
    using List = std::vector<int>;
    // Sections must not decrease from slide to slide. The stray 2 has slides of section 0 behind
    // it and becomes 0.
    EXPECT_EQ(sectionsInOrder({ 0, 2, 0, 0, 1, 1, 2, 2 }), (List{ 0, 0, 0, 0, 1, 1, 2, 2 }));
    // Here the last slide strayed, so it joins section 2, which it now follows.
    EXPECT_EQ(sectionsInOrder({ 0, 0, 1, 1, 2, 2, 0 }), (List{ 0, 0, 1, 1, 2, 2, 2 }));
    // A slide without a section, -1, takes that of the slide before, or 0 at the start.
    EXPECT_EQ(sectionsInOrder({ -1, 1, -1, 2 }), (List{ 0, 1, 1, 2 }));
    EXPECT_EQ(sectionsInOrder({ -1, -1 }), (List{ 0, 0 }));
}

TEST(Presentation, CustomShowsAndLinks)
{
    TestPresentation p;
    tv_stdptr<ISlideShowSettings> settings;
    EXPECT_EQ(p->getSlideShowSettings(settings.put()), E_NOINTERFACE);
    p->createSlideShowSettings(settings.put());
    settings->SetShowType(ISlideShowSettings::ShowAtKiosk);
    // An unknown type is ignored and the earlier one stays.
    settings->SetShowType(17);
    int type = 0, id[2] = {};
    settings->GetShowType(&type);
    EXPECT_EQ(type, ISlideShowSettings::ShowAtKiosk);
    tv_stdptr<INamedSlideShows> shows;
    settings->CreateNamedSlideShows(shows.put());
    tv_stdptr<INamedSlideShow> first, second, third, found;
    shows->Add(first.put(), -1);
    shows->Add(second.put(), -1);
    shows->RemoveAt(0);
    // One show is left, the second made. An id taken from the count of shows could repeat its id.
    shows->Add(third.put(), 0);
    second->GetId(&id[0]);
    third->GetId(&id[1]);
    EXPECT_NE(id[0], id[1]);
    third->SetName(u"short");
    // Names of shows are compared with case, unlike those of sounds.
    EXPECT_EQ(shows->FindByName(u"Short", found.put()), E_NOINTERFACE);
    EXPECT_EQ(shows->FindByName(u"short", found.put()), S_OK);
    EXPECT_EQ(found, third);

    tv_stdptr<IKHyperlinkMgr> links;
    ASSERT_EQ(p->hyperlinkManager(links.put()), S_OK);
    tv_stdptr<IKHyperlink> link, copy;
    {
        TestStep step(p);
        links->Create(link.put());
        link->SetAddress(u"https://example.org");
        link->Clone(copy.put());
        copy->SetScreenTip(u"tip");
    }
    // The clone has the same address, so the tip alone makes the difference; null clears it again.
    EXPECT_FALSE(link->Equals(copy.get()));
    copy->SetScreenTip(nullptr);
    EXPECT_TRUE(link->Equals(copy.get()));
}

TEST(SoundEffects, AFileIsStoredOnce)
{
    TestPresentation p;
    QTemporaryFile file;
    ASSERT_TRUE(file.open());
    file.write("RIFF");
    // The import opens the file by its path, so the bytes must have left the buffer.
    file.flush();
    tv_stdptr<IKActionSettingsImpl> actions;
    tv_stdptr<IKActionSettingImpl> click, over;
    p->createActionSettings(actions.put());
    actions->GetItem(IKActionSettingsImpl::MouseClick, click.put());
    actions->GetItem(IKActionSettingsImpl::MouseOver, over.put());
    tv_stdptr<IKDrawingDataMgr> data;
    p->getDrawingDataManager(data.put());
    const auto first = zbase::adoptPtr(createSoundEffect(click.get(), data.get()));
    const auto second = zbase::adoptPtr(createSoundEffect(over.get(), data.get()));
    const QString path = file.fileName();
    int type = -1;
    first->GetType(&type);
    EXPECT_EQ(type, IKSoundEffect::NoSound);
    EXPECT_EQ(first->ImportFile(u"/nowhere.wav", u"none", 0), E_FAIL);
    EXPECT_EQ(first->ImportFile(wstr(path), u"Chime", 0), S_OK);
    // The same content under a name that differs only in case yields the sound stored already.
    EXPECT_EQ(second->ImportFile(wstr(path), u"chime", 0), S_OK);
    tv_stdptr<IKExObjAtom> a, b;
    first->GetSound(a.put());
    second->GetSound(b.put());
    EXPECT_EQ(a, b);
    EXPECT_EQ(a->data()->read(), "RIFF");
    // Changing the type drops this effect's sound, yet the presentation keeps it, so it can be
    // selected by name afterwards.
    second->SetType(IKSoundEffect::StopsSound);
    EXPECT_EQ(second->GetSound(b.put()), E_NOINTERFACE);
    EXPECT_EQ(second->SelectByName(u"CHIME"), S_OK);
    EXPECT_EQ(second->SelectByName(u"other"), E_INVALIDARG);
}

TEST(PrintOptions, ASettingOfTheFileGivesWayToTheUsers)
{
    TestPresentation p;
    tv_stdptr<IPrintOption> options;
    p->getPrintOptions(options.put());
    const auto read = [&](HRESULT (IPrintOption::*get)(int *)) {
        // Shows through as -1 if the getter writes nothing.
        int value = -1;
        (options.get()->*get)(&value);
        return value;
    };
    const WCHAR *word = nullptr;
    options->setPrintWhat(u"notes");
    EXPECT_EQ(read(&IPrintOption::getOutputType), IPrintOption::PrintNotes);
    // S_FALSE also passes SUCCEEDED, so the exact code is compared.
    EXPECT_EQ(options->setOutputType(12), S_FALSE);
    options->setPrintColorType(4);
    EXPECT_EQ(read(&IPrintOption::getPrintColorType), 1);

    // Copy mode hides the fit to page setting, which reads 0 meanwhile. With keep 1 it returns as
    // 1 afterwards, with keep 0 it stays 0. The output type chosen during the mode survives in
    // both rounds.
    for (const int keep : { 1, 0 }) {
        options->setKeepCurrent(keep);
        options->setFitToPage(1);
        options->setDocumentCopyMode(1);
        EXPECT_EQ(read(&IPrintOption::getFitToPage), 0);
        options->setOutputTypeAndKeyword(IPrintOption::PrintOutline);
        options->getPrintWhat(&word);
        EXPECT_EQ(std::u16string(word), u"outline");
        options->endDocumentCopyMode();
        EXPECT_EQ(read(&IPrintOption::getFitToPage), keep);
        EXPECT_EQ(read(&IPrintOption::getOutputType), IPrintOption::PrintOutline);
    }
}
