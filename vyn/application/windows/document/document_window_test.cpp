/*
 * Checks a document window from outside, with a running program and a presentation but no widget.
 * The fixture registers the window makers, starts the program and adds slides; the tests then
 * change views, selection or document through the window's interfaces and look at what the window,
 * its panes or its listeners report. Slide numbers count from 1 in GotoSlide, shownSlide and
 * GetRememberedSlideIndex, but from 0 in item() and in the pages of the print preview. Listeners
 * live on the stack of their test, so they have to be taken off before it ends.
 */
#include "core/api/adv_api.h"
#include "core/layer/command_ids.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/windows/document/document_window.h"

#include "core/base/parameters.h"
#include "core/paint/painter_ext.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/main_window.h"
#include "vyn/application/windows/main_window_event.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/views/view.h"
#include "vyn/application/windows/views/view_pages.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/document_selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_selections.h"
#include "vyn/view/panes/print_preview_pane.h"

#include <QCoreApplication>
#include <QPainter>

#include <gtest/gtest.h>

namespace {

/// A program with one new presentation of three slides, shown in a window without a widget.
struct DocumentWindowTest : testing::Test {
    // The windows are registered before the program starts, so that the presentation can get one.
    // It comes with a single slide; the two added here make three, a number on which many
    // expectations below rest.
    DocumentWindowTest()
    {
        registerWindows();
        program = std::make_unique<TestProgram>();
        presentation = program->addPresentation();
        addSlide();
        addSlide();
        window = static_cast<KVDocumentWindow *>(presentation->documentWindows()->activeWindow());
    }
    // The program goes first, while the makers are still in place; then they are emptied, so that
    // the next test registers its own from nothing.
    ~DocumentWindowTest()
    {
        program.reset();
        windowMakers() = {};
    }

    int slideCount() const
    {
        int count = 0;
        presentation->coreDocument()->slides()->getCount(&count);
        return count;
    }
    // Puts a slide behind the last one, with the first layout of the first master. Each call is
    // one undo step of its own, which undoShowsWhereItHappened relies on.
    void addSlide()
    {
        KTransToolGuard step(&presentation->undo(), u"add");
        KPresentation *document = presentation->coreDocument();
        int layout = 0;
        document->slideLayouts()->item(document->designs()->masterItem(0), 0)->getSlideId(&layout);
        document->slides()->insert(slideCount(), layout, zbase::tv_stdptr<ISlide>().put(), 0);
        step.done = 1;
    }
    // Counts from 1. When no slide is displayed, index stays -1 and the result is 0; only S_OK
    // counts as displayed, so S_FALSE gives 0 as well.
    int shownSlide() const
    {
        zbase::tv_stdptr<ISlide> slide;
        int index = -1;
        if (window->selection()->GetDisplayedSlide(slide.put()) == S_OK)
            presentation->coreDocument()->slides()->indexOf(slide.get(), &index);
        return index + 1;
    }
    int viewType() const
    {
        int32_t type = 0;
        window->get_ViewType(&type);
        return type;
    }

    // Owns the other two, which are plain borrowed pointers: a test that closes the window must
    // not use it afterwards.
    std::unique_ptr<TestProgram> program;
    KVPresentation *presentation;
    KVDocumentWindow *window;
};

// Counts the calls. Whoever advises it must unadvise it before it leaves the scope, unless another
// listener has done so.
struct SelectionNews : zbase::KFakeUnknown<ISelectionEvent> {
    void OnSelectionChanged(ISelectionEventHost *, unsigned) override { ++count; }
    int count = 0;
};

}

TEST_F(DocumentWindowTest, viewsChangeAndKeepTheSlide)
{
    ASSERT_TRUE(window);
    EXPECT_EQ(viewType(), ViewType::Normal);
    EXPECT_EQ(window->activePane()->GetKind(), SlideView);
    zbase::tv_stdptr<vynoldapi::View> view;
    ASSERT_EQ(window->get_View(view.put()), S_OK);
    EXPECT_EQ(view->GotoSlide(3), S_OK);
    EXPECT_EQ(shownSlide(), 3);
    // There are three slides, so 4 is refused, and a refusal must leave the shown slide alone.
    EXPECT_NE(view->GotoSlide(4), S_OK);
    EXPECT_EQ(shownSlide(), 3);
    window->put_ViewType(ViewType::SlideMaster);
    zbase::tv_stdptr<IMasterBase> layout;
    window->selection()->GetDisplayedMaster(layout.put());
    // item(2) is the third slide, the one shown before: the master view opens at the layout which
    // that slide follows. The cast brings both sides to the same base, so that addresses can be
    // compared.
    EXPECT_EQ(static_cast<ISlideBase *>(layout.get()), presentation->coreDocument()->slides()->item(2)->getFollowedSlide());
    EXPECT_EQ(view->GotoSlide(3), S_OK);
    EXPECT_EQ(viewType(), ViewType::Normal) << "no slide stands among masters";
    EXPECT_EQ(shownSlide(), 3);

    // 150 goes to zoom group 0, that of the slide pane. The sorter reads group 5, still at the 100
    // that init filled in, and back in the normal view group 0 gives 150 again.
    view->put_Zoom(150);
    EXPECT_EQ(window->put_ViewType(ViewType::SlideSorter), S_OK);
    EXPECT_EQ(window->activePane()->GetKind(), SorterView);
    int32_t zoom = 0;
    view->get_Zoom(&zoom);
    EXPECT_EQ(zoom, 100) << "each kind of view has its own";
    EXPECT_EQ(window->put_ViewType(ViewType::Normal), S_OK);
    EXPECT_EQ(shownSlide(), 3);
    view->get_Zoom(&zoom);
    EXPECT_EQ(zoom, 150);
    // Asking for the view that is already shown succeeds without doing anything, hence S_FALSE;
    // None is a failure.
    EXPECT_EQ(window->put_ViewType(ViewType::Normal), S_FALSE);
    EXPECT_TRUE(FAILED(window->put_ViewType(ViewType::None)));
}

TEST_F(DocumentWindowTest, filesOpenAsTheyWereLeft)
{
    // A zoom of 0 means that it is neither set nor read back for this view; only the normal view
    // is checked with one, 77.
    const struct {
        int type;
        int32_t zoom;
    } cases[] = { { ViewType::Normal, 77 }, { ViewType::SlideSorter, 0 }, { ViewType::NotesPage, 0 } };
    for (const auto &[format, name] : { std::pair { FormatPptx, "left%1.pptx" }, std::pair { FormatPpt, "left%1.ppt" } }) {
        for (const auto &c : cases) {
            zbase::tv_stdptr<vynoldapi::View> view;
            // The result isn't checked, because the window begins in the normal view and the first
            // case then gives S_FALSE.
            window->put_ViewType(c.type);
            if (c.zoom && SUCCEEDED(window->get_View(view.put())))
                view->put_Zoom(c.zoom);
            const QString path = program->folder.filePath(QString(name).arg(c.type));
            // Only a copy is written, so the same presentation and window serve all six rounds,
            // three views in two formats.
            ASSERT_EQ(S_OK, presentation->writeCopy(path, format));
            VynOpenArgs args;
            args.withWindow = true;
            KVPresentation *again = program->open(path, args);
            ASSERT_TRUE(again && again->documentWindows()->GetCount());
            auto *shown = static_cast<KVDocumentWindow *>(again->documentWindows()->itemAt(0));
            int32_t type = 0, zoom = 0;
            shown->get_ViewType(&type);
            EXPECT_EQ(c.type, type) << name;
            if (c.zoom && SUCCEEDED(shown->get_View(view.put())))
                view->get_Zoom(&zoom);
            EXPECT_EQ(c.zoom, zoom) << name;
            again->Close(VARIANT_TRUE);
        }
    }
}

// The presenter's main pane can't be made in this program, while the loop in ensureViewPage goes
// on to its other panes. None of them may get into the window's list. The failed page isn't
// remembered either, so each of the three rounds tries from the start, and a leak would add up in
// the count.
TEST_F(DocumentWindowTest, aPageThatCannotBeMadeLeavesNoPanes)
{
    const uint32_t before = window->GetViews()->GetCount();
    for (int i = 0; i < 3; ++i)
        EXPECT_EQ(E_FAIL, window->put_ViewType(ViewType::Presenter));
    EXPECT_EQ(before, window->GetViews()->GetCount());
    EXPECT_EQ(ViewType::Normal, viewType());
}

TEST_F(DocumentWindowTest, thePrintPreviewFollowsTheDocumentAndLeadsBack)
{
    // item(1) is the second slide, and the preview has to open at its page: 1, counted from 0.
    window->selection()->SelectSlide(presentation->coreDocument()->slides()->item(1), 0);
    ASSERT_EQ(S_OK, window->showViewType(ViewType::PrintPreview));
    EXPECT_EQ(ViewType::PrintPreview, viewType());
    KVPane *pane = window->activePane();
    ASSERT_EQ(PrintPreviewView, pane->GetKind());
    // Without a widget nobody gives the pane a size, and the fitting zoom below depends on one.
    pane->SetClientSize(1000, 700);
    zbase::tv_stdptr<IPrintPreviewInfo> pages;
    pane->agent()->QueryService(iidOf<IPrintPreviewInfo>(), pages.putVoid());
    ASSERT_TRUE(pages);
    EXPECT_EQ(3, pages->GetPageCount());
    addSlide();
    // The pane is told by hand that the list of slides has changed; it then has to count four
    // pages instead of three.
    pane->onDocumentChanged(SlideListChanged, 0);
    EXPECT_EQ(4, pages->GetPageCount());

    EXPECT_EQ(1, pages->GetCurrentPage()) << "that of the slide that was shown";
    pane->OnKeyboard(KeyDown, KeyPageDown, 0);
    EXPECT_EQ(2, pages->GetCurrentPage());
    zbase::tv_stdptr<IPrintOption> options;
    presentation->coreDocument()->getPrintOptions(options.put());
    // Another kind of printout may change the pages, so the zoom has to be fitted anew each time.
    // The fit flag of the preview's group starts at 1, and the page that was looked at, 2, must
    // stay.
    for (const int type : { IPrintOption::PrintNotes, IPrintOption::PrintSlides }) {
        options->setOutputType(type);
        pane->onDocumentChanged(PrintedPagesChanged, 0);
        double fitting = 0;
        pane->agent()->ComputeFitZoom(&fitting);
        EXPECT_NEAR(fitting, pane->agent()->GetZoom(), 1e-6) << type;
        EXPECT_EQ(2, pages->GetCurrentPage()) << type;
    }
    // Escape leaves the preview and takes its page along: page 2, counted from 0, is the third
    // slide, not the second one that was selected at the start.
    pane->OnKeyboard(KeyDown, KeyEscape, 0);
    EXPECT_EQ(ViewType::Normal, viewType());
    EXPECT_EQ(3, shownSlide()) << "the one that was looked at last";
}

TEST_F(DocumentWindowTest, undoShowsWhereItHappened)
{
    zbase::tv_stdptr<vynoldapi::View> view;
    window->get_View(view.put());
    view->GotoSlide(2);
    // The fourth slide is added while slide 2 is shown. Going to slide 1 afterwards is no undo
    // step, so Undo takes back the adding, leaves three slides and returns to slide 2.
    addSlide();
    view->GotoSlide(1);
    EXPECT_EQ(slideCount(), 4);
    EXPECT_EQ(presentation->undo().Undo(0, 1), S_OK);
    EXPECT_EQ(slideCount(), 3);
    EXPECT_EQ(shownSlide(), 2);

    // Also when the oldest steps are forgotten.
    presentation->undo().SetUndoLimit(5);
    // Eight steps against a limit of five push the oldest ones out. The newest must still know
    // that the window stood at slide 2.
    for (int i = 0; i < 8; ++i)
        addSlide();
    view->GotoSlide(1);
    EXPECT_EQ(presentation->undo().Undo(0, 1), S_OK);
    EXPECT_EQ(shownSlide(), 2);
}

TEST_F(DocumentWindowTest, listenersHearOfASelectionOnce)
{
    // Lets news that is still waiting from the fixture go out before the listener comes, so that
    // it isn't counted.
    QCoreApplication::processEvents();
    SelectionNews news;
    window->selection()->Advise(&news, 0);
    {
        // While the batch lives, three choices of a slide reach no listener. After its end they
        // arrive as a single piece of news, at the latest when the events have been processed.
        const KSelectionBatch batch(window->selection());
        for (int i : { 1, 2, 0 })
            window->selection()->SelectSlide(presentation->coreDocument()->slides()->item(i), i == 2);
        EXPECT_EQ(news.count, 0);
    }
    QCoreApplication::processEvents();
    EXPECT_EQ(news.count, 1);

    // A slide follows a mark between two.
    auto *selected = window->documentSelection();
    // No slide is selected now, and the mark stands at position 2. Choosing a slide has to put the
    // mark back to 0, and both changes together may be heard only once.
    selected->clearSelectedSlideRange();
    selected->setDisplayedSlide(presentation->coreDocument()->slides()->item(0), VYNSeparatorPos(2));
    QCoreApplication::processEvents();
    // The news of setting the mark has gone out by now and doesn't count.
    news.count = 0;
    SlideLayer *slide = presentation->coreDocument()->slides()->item(1)->getSlideLayer();
    slide->getSelection(window->GetSelectionKey())->selectModel(slide, ReplaceSelection);
    QCoreApplication::processEvents();
    EXPECT_EQ(news.count, 1);
    EXPECT_EQ(selected->getActiveSlideContainerSelection()->getSeparatorPos(), 0);
    window->selection()->Unadvise(&news);
}

TEST_F(DocumentWindowTest, listenersOfASelectionMayLeaveWhileOthersHear)
{
    // Takes another listener off in the middle of a round. The other one must be set before the
    // news is fired.
    struct Parting : SelectionNews {
        void OnSelectionChanged(ISelectionEventHost *host, unsigned) override { host->Unadvise(other); }
        ISelectionEvent *other = nullptr;
    };
    SelectionNews news;
    Parting last;
    last.other = &news;
    window->selection()->Advise(&news, 0);
    window->selection()->Advise(&last, 0);
    window->selection()->FireSelectionChanged(0);
    // Expects 0: the listener that came second is heard before the first, and the first, gone
    // meanwhile, must be passed over in the same round.
    EXPECT_EQ(news.count, 0);
    window->selection()->Unadvise(&last);
}

// The window went on showing a slide that was gone, and the program ended with the next change.
TEST_F(DocumentWindowTest, aSlideThatGoesLeavesTheSelectionWhoeverChoosesItMeanwhile)
{
    // Chooses the slide again at each change of the selection, as long as the slide still has a
    // parent. selectModel changes the selection itself and would call back here without end, which
    // isAtIt prevents.
    struct Listener : ISelectionListener {
        void selectionChanged(AbstractLayer *) override
        {
            if (slide->getParent() && !std::exchange(isAtIt, true)) {
                slide->getSelection(key)->selectModel(slide, ReplaceSelection);
                isAtIt = false;
            }
        }
        SlideLayer *slide;
        int key;
        bool isAtIt = false;
    } listener;
    ISlides *slides = presentation->coreDocument()->slides();
    // Holds a reference, because the slide and its layer are still compared after the removal.
    const zbase::tv_stdptr<ISlide> gone(slides->item(1));
    listener.slide = gone->getSlideLayer();
    listener.key = window->GetSelectionKey();
    window->selection()->SelectSlide(gone.get(), 0);
    VynDocumentLayer *document = getDocumentLayer(listener.slide);
    document->setSelectionListener(listener.key, &listener);
    {
        // The guard's scope ends before the listener is taken off, so that the listener also hears
        // what the end of the step brings.
        KTransToolGuard step(&presentation->undo(), u"delete");
        EXPECT_EQ(S_OK, slides->remove(gone.get()));
        step.done = 1;
    }
    document->setSelectionListener(listener.key, nullptr);
    EXPECT_EQ(2, slideCount());
    // Another slide must have become the active one: neither none at all, nor the removed one that
    // the listener kept choosing.
    ASSERT_TRUE(window->documentSelection()->getActiveSlide());
    EXPECT_NE(gone->getSlideLayer(), window->documentSelection()->getActiveSlide());
}

// The same, where a macro that hears of the choice deletes the slide: at the end of a show, say.
TEST_F(DocumentWindowTest, aSlideThatGoesWhileItIsChosenIsNotShown)
{
    struct Deleting : ISelectionListener {
        void selectionChanged(AbstractLayer *) override
        {
            // Set before the removal, since that changes the selection as well and comes back
            // here.
            if (std::exchange(isDone, true))
                return;
            KTransToolGuard step(&presentation->undo(), u"delete");
            EXPECT_EQ(S_OK, presentation->coreDocument()->slides()->remove(slide));
            step.done = 1;
        }
        KVPresentation *presentation;
        ISlide *slide;
        bool isDone = false;
    } deleting;
    const zbase::tv_stdptr<ISlide> gone(presentation->coreDocument()->slides()->item(1));
    // Begins at the first slide, so that choosing the second is a real change that the listener
    // hears.
    window->selection()->SelectSlide(presentation->coreDocument()->slides()->item(0), 0);
    deleting.presentation = presentation;
    deleting.slide = gone.get();
    VynDocumentLayer *document = getDocumentLayer(gone->getSlideLayer());
    document->setSelectionListener(window->GetSelectionKey(), &deleting);
    // The listener deletes the slide inside this call; what the call does afterwards must not
    // bring the slide back as the displayed one.
    window->selection()->SelectSlide(gone.get(), 0);
    document->setSelectionListener(window->GetSelectionKey(), nullptr);
    EXPECT_TRUE(deleting.isDone);
    EXPECT_NE(gone.get(), window->documentSelection()->getDisplayedSlide());
}

TEST_F(DocumentWindowTest, theSlideOfAShowStandsBeforeTheOneOfTheWindow)
{
    auto *selected = window->documentSelection();
    ISlide *const first = presentation->coreDocument()->slides()->item(0), *const second = presentation->coreDocument()->slides()->item(1);
    selected->clearSelectedSlideRange();
    selected->setDisplayedSlide(first, VYNSeparatorPos(0));
    EXPECT_EQ(selected->getDefaultDisplaySlide(), first->getSlideLayer());
    // As long as the show has a slide, getDisplayedSlide gives that one. With null the show lets
    // go, and the window's own slide, kept meanwhile, is displayed again.
    selected->setPlayerDisplayedSlide(second);
    EXPECT_EQ(selected->getSinglePlayerDisplayedSlide(), second->getSlideLayer());
    EXPECT_EQ(selected->getDisplayedSlide(), second);
    selected->setPlayerDisplayedSlide(nullptr);
    EXPECT_EQ(selected->getDisplayedSlide(), first);
    EXPECT_EQ(E_FAIL, selected->removeSlide(second)) << "it isn't selected";
    EXPECT_EQ(S_OK, selected->appendSlide(second));
    // As soon as a slide is selected, there is no default one to display.
    EXPECT_FALSE(selected->getDefaultDisplaySlide());
    EXPECT_EQ(S_OK, selected->removeSlide(second));
}

TEST_F(DocumentWindowTest, itsCompanionSpeaksWithTheListenersOfTheWindow)
{
    struct Listener : IKCoreNotifyFilter {
        int OnFilterNotify(zavNotify *notify) override
        {
            // An argument above 1 can only be the address to fill, since writing sends 0 or 1.
            if (notify->code == NotifyByteQuery && notify->arg > 1)
                *reinterpret_cast<char *>(notify->arg) = flag;
            else if (notify->code == NotifyByteQuery)
                flag = char(notify->arg);
            if (notify->code == NotifyWindowValue)
                value = static_cast<zavNotfiyArg1<int> *>(notify)->a1;
            return 1;
        }
        char flag = 0;
        int value = 0;
    } listener;
    const auto companion = zbase::queryInterface<oldapi::DocumentWindowEx>(static_cast<vynoldapi::DocumentWindow *>(window));
    ASSERT_TRUE(companion);
    // The first companion is still held, so its address can't be given out again: two different
    // addresses mean two objects.
    EXPECT_NE(companion, zbase::queryInterface<oldapi::DocumentWindowEx>(static_cast<vynoldapi::DocumentWindow *>(window)));
    // Starts as true, so that the false below must have been written by the call.
    VARIANT_BOOL flag = VARIANT_TRUE;
    companion->GetWindowFlag(&flag);
    EXPECT_EQ(VARIANT_FALSE, flag); // nobody answers
    window->RegisterNotifyFilter(&listener);
    // The 1 is stored in the listener, not in the companion; GetWindowFlag fetches it from there
    // through the address and turns it into VARIANT_TRUE.
    companion->SetWindowFlag(VARIANT_TRUE);
    companion->GetWindowFlag(&flag);
    companion->SetWindowLong(7);
    EXPECT_EQ(VARIANT_TRUE, flag);
    EXPECT_EQ(7, listener.value);
    window->UnRegisterNotifyFilter(&listener);
}

TEST_F(DocumentWindowTest, panesPaintOnLentSurfacesAndTellOfTheirPage)
{
    struct Canvas : zbase::KNonAddRefReleaseUnknown<ICanvas> {
        HRESULT QueryInterface(const GUID &id, void **out) override
        {
            *out = id == iidOf<ICanvas>() || id == iidOf<IUnknown>() ? this : nullptr;
            return *out ? S_OK : E_NOINTERFACE;
        }
        zpt::PainterExt *getPainter() override { return &painter; }
        void releasePainter(zpt::PainterExt *) override { ++released; }
        // The order of these members matters: own paints on picture and painter wraps own, so each
        // must be made after the one it uses and go before it.
        QImage picture { 400, 300, QImage::Format_RGB32 };
        QPainter own { &picture };
        zpt::PainterExt painter { &own };
        int released = 0;
    } canvas;
    canvas.picture.fill(Qt::red);
    KVPane *pane = window->findPaneByKind(SlideView);
    pane->SetClientSize(400, 300);
    // Without a host there is nothing to paint on.
    EXPECT_EQ(E_FAIL, pane->DrawToHost(0, 0));
    pane->SetPrimaryHost(&canvas);
    EXPECT_EQ(S_OK, pane->DrawToHost(0, 0));
    // The pane must not keep the canvas, which lives on this stack. One successful drawing gives
    // the painter back exactly once; the failed one before never borrowed it.
    pane->SetPrimaryHost(nullptr);
    EXPECT_EQ(1, canvas.released);
    // The picture was filled with red, so white in its middle, (200, 150) of 400 by 300, comes
    // from the painted slide.
    EXPECT_EQ(QColor(Qt::white), canvas.picture.pixelColor(200, 150));

    const auto animation = zbase::queryInterface<IKEzuView>(static_cast<vynoldapi::Pane *>(pane));
    ASSERT_TRUE(animation);
    EXPECT_EQ(ViewType::Normal, animation->GetWindowViewType());
    zbase::tv_stdptr<IInterfacePackage> package;
    ASSERT_EQ(S_OK, animation->GetInterfacePackage(package.put()));
    zbase::tv_stdptr<vynoldapi::ExtraColors> colors;
    EXPECT_EQ(S_OK, package->query(iidOf<vynoldapi::ExtraColors>(), colors.putVoid()));
}

TEST_F(DocumentWindowTest, closingTheLastWindowClosesTheDocument)
{
    zbase::tv_stdptr<vynoldapi::DocumentWindow> second;
    ASSERT_EQ(window->NewWindow(second.put()), S_OK);
    EXPECT_EQ(presentation->documentWindows()->GetCount(), 2u);
    EXPECT_EQ(window->Close(), S_OK);
    // The presentation lives on while one of its windows is left; closing the second one takes it
    // along.
    EXPECT_EQ(presentation->documentWindows()->GetCount(), 1u);
    EXPECT_TRUE(program->application->hasPresentations());
    EXPECT_EQ(second->Close(), S_OK);
    EXPECT_FALSE(program->application->hasPresentations());
}

TEST_F(DocumentWindowTest, commandsWithoutDocumentAreOffExceptFiles)
{
    IActionTarget *target = program->application->activeMainWindow()->actionTarget();
    const auto isEnabled = [&](ULONG id) {
        // 7 is neither on nor off, so an expected 0 or 1 must have been written by Get.
        ZVALUE enabled = 7;
        target->Get(nullptr, stateCode(StateEnabled, id), nullptr, &enabled);
        return int(enabled);
    };
    constexpr ULONG open = CmdOpenFile, bold = CmdBold;
    window->Close();
    EXPECT_EQ(isEnabled(open), 1);
    EXPECT_EQ(isEnabled(bold), 0);
}

TEST_F(DocumentWindowTest, tellsAddOnsWhatIsItsOwn)
{
    const auto info = zbase::queryInterface<IKDocumentWindowInfo>(static_cast<vynoldapi::DocumentWindow *>(window));
    zbase::tv_stdptr<vynoldapi::View> own, other;
    EXPECT_EQ(S_OK, info->QueryView(iidOf<vynoldapi::View>(), own.putVoid()));
    EXPECT_EQ(S_OK, info->CreateView(other.put()));
    EXPECT_TRUE(own && other && own.get() != other.get());
    // An interface that the view doesn't offer is no failure: the call succeeds and the pointer
    // comes back empty.
    EXPECT_EQ(S_OK, info->QueryView(iidOf<IKDocument>(), own.putVoid()));
    EXPECT_FALSE(own);

    zbase::tv_stdptr<IUnknown> target;
    // Fails until somebody has set a target; afterwards the very same object comes back.
    EXPECT_EQ(E_FAIL, info->GetPaneEventTarget(target.put()));
    EXPECT_EQ(S_OK, info->setPaneEventTarget(other.get()));
    EXPECT_EQ(S_OK, info->GetPaneEventTarget(target.put()));
    EXPECT_EQ(other.get(), target.get());

    // All windows of the presentation see its tag.
    zbase::tv_stdptr<vynoldapi::DocumentWindow> second;
    ASSERT_EQ(S_OK, window->NewWindow(second.put()));
    int tag = -1;
    // Set through one window and read through the other; tag starts at -1, so the 7 can only come
    // from what they share.
    EXPECT_EQ(S_OK, info->SetPresentationTag(7));
    EXPECT_EQ(S_OK, second.query<IKDocumentWindowInfo>()->GetPresentationTag(&tag));
    EXPECT_EQ(7, tag);
}

TEST_F(DocumentWindowTest, printPreviewBringsBackWhatWasSelected)
{
    const auto show = [this](int slide) { window->selection()->SelectSlide(presentation->coreDocument()->slides()->item(slide - 1), 0); };
    show(3);
    // There is nothing to bring back before the preview has been entered.
    EXPECT_FALSE(window->RestorePreviewSelection());
    ASSERT_EQ(S_OK, window->showViewType(ViewType::PrintPreview));
    // Slide 1 is chosen inside the preview. Restoring has to bring back slide 3, which was
    // selected on entering, and that is what gets remembered.
    show(1);
    EXPECT_TRUE(window->RestorePreviewSelection());
    window->RememberCurrentSlide();
    EXPECT_EQ(3, window->GetRememberedSlideIndex());
    ASSERT_EQ(S_OK, window->showViewType(ViewType::Normal));
    // Leaving the preview drops what was kept for it.
    EXPECT_FALSE(window->RestorePreviewSelection());
}
