// How a slide show of a presentation starts and ends.
#include "vyn/application/presentation/show/run_show.h"

#include "core/app/dialog/message_box.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/show/player_module.h"
#include "vyn/application/presentation/show/player_parameters.h"
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/front.h"
#include "vyn/application/windows/panes/ime_composition.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/show/reading_window.h"
#include "vyn/application/windows/show/slide_show_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

#include "core/base/notify_records.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_selection.h"
#include "core/runtime/log.h"
#include "core/runtime/statistics.h"
#include "core/runtime/services.h"
#include "vyn/animation/timing/slide_transition.h"

#include <QApplication>

using zbase::tv_stdptr;

/// The display that the user chose; the first one when that isn't there.
static QRect displayOfShow(KVApplication *application)
{
    // The setting counts the other displays from 1: with two of them, 2 picks others[1], while 0,
    // a negative number or 3 falls back to the primary one.
    const MonitorList &monitors = application->refreshMonitorList(1);
    const int chosen = application->settings()->number(Setting::DisplaySlideShowOn);
    return chosen >= 1 && chosen <= monitors.others.size() ? monitors.others[chosen - 1] : monitors.primary;
}

/// The speaker sees notes and the next slide: always when he asked for it, else where others don't see them.
static bool wantsDesk(KVPresentation *presentation, KPlayerCtrlPara &parameters)
{
    KVApplication *application = presentation->application();
    // All three are needed: the setting at 1, a show that a speaker gives, and at least one
    // display besides the primary one.
    const bool isUsual = application->settings()->number(Setting::ShowPresenteView) == 1
        && parameters.GetShowType() == IKPlayerCtrlPara::BySpeaker && !application->refreshMonitorList(0).others.isEmpty();
    // A show in a window has no desk, even if presenter view was asked for. Otherwise the explicit
    // wish is enough, also with a single display.
    return !parameters.isInWindow() && (parameters.wantsPresenterView() || isUsual);
}

/// The slide itself, or the next one that people may see.
static int firstIndex(IKShowSlides *slides, ISlide *wanted)
{
    const auto slideAt = [slides](int index) {
        tv_stdptr<ISlide> slide;
        slides->GetSlide(index, slide.put());
        return slide;
    };
    // A wanted slide is taken even if it is hidden. Null skips this search, and a slide outside
    // the show finds no match; both go on to the second search, which begins at index 0.
    for (int i = 0; wanted && i < slides->GetCount(); ++i) {
        if (slideAt(i) == wanted)
            return i;
    }
    for (int i = 0; i < slides->GetCount(); ++i) {
        if (!slideAt(i)->isHidden())
            return i;
    }
    // Reached when every slide of the show is hidden: it then plays hidden slides, beginning with
    // the first.
    return 0;
}

/// How people show their slides, for the operation log.
static void postSlidePlayAttributes(KVApplication *application, IKShowSlides *slides, KPlayerCtrlPara &parameters, bool hasDesk)
{
    // An advance time below 0 means that the slide waits for the speaker; 0 already counts as
    // timed. Times of 2000 and -1 in one show give "blendmode", -1 alone gives "slideshowmanual".
    bool isTimed = false, isManual = false;
    for (int i = 0; i < slides->GetCount(); ++i) {
        tv_stdptr<ISlide> slide;
        if (SUCCEEDED(slides->GetSlide(i, slide.put())))
            (slideTransition(slide.get()).advanceTime < 0 ? isManual : isTimed) = true;
    }
    const auto flag = [](bool on) { return QString::number(int(on)); };
    // The primary display is added to the others, so a machine with one display is logged as 1.
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("pcvyn_slideplay_attribute"),
        { { "mode", QLatin1String(isTimed && isManual ? "blendmode" : isManual ? "slideshowmanual" : "slideshowauto") },
            { "view", QLatin1String(hasDesk ? "presenter" : "normal") },
            { "screen", QString::number(1 + application->refreshMonitorList(0).others.size()) },
            { "range", QLatin1String(slides->GetRange() == IKShowSlides::AllSlides ? "all" : "custom show") },
            { "loop", flag(parameters.IsLoopUntilStopped()) }, { "Remove_animation", flag(parameters.ShowsWithoutAnimation()) } });
}

/// With one reference for the caller; null without a document.
static tv_stdptr<KPlayerCtrlPara> parametersOf(KVPresentation *presentation)
{
    auto parameters = zbase::adoptPtr<KPlayerCtrlPara>(zbase::KComObject<KPlayerCtrlPara>::create());
    // When setup fails the new object is dropped here, so callers have only null to test for.
    return SUCCEEDED(parameters->setup(presentation)) ? parameters : nullptr;
}

// firstSlide counts from 1. With 0 a new show begins at its first visible slide, and one that
// already runs stays where it is.
HRESULT KVPresentation::StartSlideShow(int firstSlide)
{
    return playShow(parametersOf(this).get(), firstSlide);
}

// A failure of chooseShow returns before playShow touches a preview or a running show. The name is
// handed on besides the parameters because a show that already runs isn't given new ones: it is
// told the name through PlayNamedShow.
HRESULT KVPresentation::StartNamedSlideShow(const QString &name)
{
    const auto parameters = parametersOf(this);
    const HRESULT result = parameters ? parameters->chooseShow(name) : E_FAIL;
    return FAILED(result) ? result : playShow(parameters.get(), 0, name);
}

// The wish takes effect through wantsDesk while a show is being built. If one with its own widget
// runs already, playShow only turns it to firstSlide and activates it.
HRESULT KVPresentation::StartPresenterShow(int firstSlide)
{
    const auto parameters = parametersOf(this);
    if (parameters)
        parameters->setWantsPresenterView();
    return playShow(parameters.get(), firstSlide);
}

// The flag set here decides several things in playShow: which window class is created, that there
// is no desk, that a kiosk asks nothing, and that no play attributes are logged.
HRESULT KVPresentation::StartReadingShow(int firstSlide)
{
    const auto parameters = parametersOf(this);
    if (parameters)
        parameters->setInWindow();
    return playShow(parameters.get(), firstSlide);
}

// Both settings have to be in the parameters before playShow, which builds the player and the
// window from them.
HRESULT KVPresentation::StartRehearsal(int firstSlide, bool withNarration)
{
    const auto parameters = parametersOf(this);
    if (parameters) {
        parameters->setAdvanceMode(IKPlayerCtrlPara::Rehearsal);
        parameters->setRecordsNarration(withNarration);
    }
    return playShow(parameters.get(), firstSlide);
}

/// Who goes on from the slide that is shown anyway sees no effect or film begin again.
static void showSlideOf(KVSlideShowWindow *running, int number)
{
    const auto view = zbase::queryInterface<vynoldapi::SlideShowView>(running->GetActiveShowView());
    tv_stdptr<vynoldapi::_Slide> shown;
    int32_t index = 0;
    // The order matters: shown is asked for its index only after get_Slide has succeeded. With
    // slide 3 on the screen, 3 does nothing and 4 calls GotoSlide(4); if the index can't be told,
    // GotoSlide is called as well.
    if (view && (FAILED(view->get_Slide(shown.put())) || FAILED(shown->get_SlideIndex(&index)) || index != number))
        view->GotoSlide(number);
}

// Deals with a running show first, then checks and asks, and only then builds the player and the
// window, lists them and plays. S_FALSE means that nothing was started: no document, no slides, a
// question answered with no, or a show ended by a listener. E_FAIL stands for a chosen range or
// custom show without slides; other failures come from the step that failed.
HRESULT KVPresentation::playShow(KPlayerCtrlPara *parameters, int firstSlide, const QString &customShow)
{
    endPreview();
    if (auto *running = static_cast<KVSlideShowWindow *>(m_showWindows ? m_showWindows->activeWindow() : nullptr)) {
        // A show with its own widget takes over each further start. One without does so only when
        // reading is asked for again; any other start ends it below and builds a new show.
        if (running->hasOwnWidget() || parameters->isInWindow()) {
            // Without a name the query gets null and the slide number decides. With one, the named
            // show is played inside the running show and firstSlide isn't looked at.
            const auto show = zbase::queryInterface<IKShowProgress>(customShow.isEmpty() ? nullptr : running->GetActiveShowView());
            if (show)
                show->PlayNamedShow(customShow, false);
            else if (firstSlide > 0)
                showSlideOf(running, firstSlide);
            return running->hasOwnWidget() ? running->Activate() : S_OK; // who reads has the show before him
        }
        // This also clears m_player; otherwise the next test would turn the new start away.
        ExitSlideShow(); // who was reading wants to show it now
    }
    // m_player is tested besides the list of windows because it is set before the window is
    // listed: a start from within another start ends here.
    if (!m_model || m_player || !parameters)
        return S_FALSE;
    tv_stdptr<IKShowSlides> slides;
    parameters->GetShowSlides(slides.put());
    // An empty range or custom show is explained, since people can choose other slides. A
    // presentation without slides ends silently with S_FALSE further down.
    if (!slides->GetCount() && slides->GetRange() != IKShowSlides::AllSlides) {
        application()->showMessageBox(
            QCoreApplication::translate("vyn_vynuil", "The slides that are set up for the show were deleted. Choose others under Set Up Slide Show."), BoxWarning);
        return E_FAIL;
    }
    if (!slides->GetCount())
        return S_FALSE;
    // Asked before a player or window exists, so a no leaves nothing to take down.
    if (!confirmCloudMediaDownloads())
        return S_FALSE;
    warnFlashObjects();
    // The list is that of the whole application: a show that runs in another presentation
    // suppresses the question too.
    if (parameters->GetShowType() == IKPlayerCtrlPara::AtKiosk && !parameters->isInWindow() && !application()->slideShowWindows()->GetCount())
        Gate::askForVisitors(this);
    // The boxes above let other events in, so the document may have closed or another show begun
    // since the same test passed.
    if (!m_model || m_player) // meanwhile
        return S_FALSE;
    KxLogger::writeOperation(this, parameters->isInWindow() ? QStringLiteral("Run Reading Show") : QStringLiteral("Run Slide Show"));
    // firstSlide counts from 1 and item from 0, so 3 asks for item(2). The index that is set
    // counts within the show: in a range from 2 to 4, slide 3 has index 1.
    parameters->SetControlValue(firstIndex(slides.get(), firstSlide > 0 ? m_model->slides()->item(firstSlide - 1) : nullptr));

    tv_stdptr<IKPlayerControl> player;
    HRESULT result = createPlayerControl(parameters, wantsDesk(this, *parameters), player.put());
    if (FAILED(result))
        return result;
    tv_stdptr<KVSlideShowWindow> window;
    // The player prepares before there is a window; windowReady and showReady wait until the
    // window has been entered.
    result = player->prepare();
    if (SUCCEEDED(result))
        result = parameters->isInWindow()
            ? KVReadingFakeShowWindow::create(this, player.get(), parameters, window.put())
            : KVSlideShowWindow::create(this, displayOfShow(application()), player.get(), parameters, window.put());
    // m_player isn't set yet, so ExitSlideShow would return at once. The player has to be stopped
    // here.
    if (FAILED(result)) {
        player->stop();
        return result;
    }
    // From here on ExitSlideShow can undo the start, also when a listener calls it during the
    // steps that follow.
    m_player = player;
    if (m_media)
        m_media->pauseAll();
    // ExitSlideShow is the counterpart of these two calls; it shows the dialogs again only when no
    // show window is left in the application.
    application()->getExitMonitor().showRunning(true);
    application()->modelessDialogs().setModelessDialogsVisible(false);
    // Without a desk the talk goes on all the same.
    if (wantsDesk(this, *parameters))
        window->prepareDesk();
    // Two lists with two uses: this one lets ExitSlideShow find the window of its presentation,
    // the other tells whether a show of any document still runs.
    m_showWindows->addItem(window.get());
    application()->slideShowWindows()->addItem(window.get());
    if (window->hasOwnWidget())
        Front::get().add(window.get());
    window->Activate();
    // Compared with the local player rather than with null, so that a different show begun by a
    // listener is noticed and left alone.
    if (m_player != player) // who heard of it has ended it
        return S_FALSE;
    result = window->enter();
    if (SUCCEEDED(result))
        result = player->windowReady();
    if (SUCCEEDED(result))
        result = player->showReady();
    if (SUCCEEDED(result))
        result = player->play(IKPlayerControl::NormalPlay);
    // Everything is listed by now, so a failure takes the full way out instead of just stopping
    // the player.
    if (FAILED(result)) {
        ExitSlideShow();
        return result;
    }
    zavSlideShowWindowNotify started(NotifyShowStarted, window.get());
    window->FireCoreNotify(&started);
    if (!parameters->isInWindow())
        postSlidePlayAttributes(application(), slides.get(), *parameters, wantsDesk(this, *parameters));
    return S_OK;
}

// The parameters are built anew from the presentation, so a wish that StartPresenterShow put into
// its own object doesn't count here; the usual conditions of wantsDesk decide.
HRESULT openDeskOfShow(KVPresentation *presentation)
{
    auto *show = static_cast<KVSlideShowWindow *>(presentation->showWindows() ? presentation->showWindows()->activeWindow() : nullptr);
    const auto parameters = parametersOf(presentation);
    // Has to come before wantsDesk, which looks for other displays in this list.
    presentation->application()->refreshMonitorList(1);
    if (!show || !show->hasOwnWidget() || show->GetDeskWindow() || !parameters || !wantsDesk(presentation, *parameters))
        return S_FALSE;
    const HRESULT result = show->prepareDesk();
    // The window is entered once more after the desk is prepared, in the same order as at the
    // start of a show.
    return SUCCEEDED(result) ? show->enter() : result;
}

// True only if the window is an offscreen one; without a window it is false. The smart pointer
// keeps the window alive while listeners hear of the end, even if one of them closes the show.
bool KVPresentation::notifyShowPlayFinished()
{
    const tv_stdptr<vynoldapi::SlideShowWindow> window(m_showWindows ? m_showWindows->activeWindow() : nullptr);
    if (!window)
        return false;
    zavSlideShowWindowNotify finished(NotifyShowFinished, window.get());
    window->FireCoreNotify(&finished);
    return static_cast<KVSlideShowWindow *>(window.get())->GetWindowKind() == KVSlideShowWindow::OffscreenShow;
}

HRESULT KVPresentation::ExitSlideShow()
{
    // Taking the player out of the member first makes a nested call, from a listener for example,
    // return S_FALSE instead of ending the same show twice.
    const tv_stdptr<IKPlayerControl> player = std::exchange(m_player, nullptr);
    if (!player)
        return S_FALSE;
    KxLogger::writeOperation(this, QStringLiteral("Exit Slide Show Or Reading Window"));
    const tv_stdptr<vynoldapi::SlideShowWindow> window(m_showWindows ? m_showWindows->activeWindow() : nullptr);
    tv_stdptr<vynoldapi::DocumentWindow> home; // where people go on, whatever they looked up elsewhere meanwhile
    tv_stdptr<IUnknown> shown;
    if (window) {
        // The slide is asked for while the window still stands; further down it decides what gets
        // selected in the document.
        if (auto *view = static_cast<IKVynView *>(window->GetActiveShowView()))
            view->GetShownSlide(shown.put());
        zavVynSldShowWinExitNotify exit(window.get(), reinterpret_cast<ZVALUE>(static_cast<IKCoreObject *>(this)));
        window->FireCoreNotify(&exit);
        auto *own = static_cast<KVSlideShowWindow *>(window.get());
        home = own->home();
        StatisticsManager::getInstance().count(own->GetDeskWindow() ? "PodiumPlayer" : "NormalPlayer", 0, own->secondsSinceStart());
        own->leave();
    }
    // The player stops after the window has been left but before it is destroyed.
    player->stop();
    if (window)
        window->Destroy();
    // Another show may have waited behind this one.
    const bool isAnyLeft = application()->slideShowWindows()->GetCount() > 0;
    application()->getExitMonitor().showRunning(false);
    application()->modelessDialogs().setModelessDialogsVisible(!isAnyLeft);
    // Unlike the exit notification above, this one is sent when the window is already destroyed
    // and the dialogs are set.
    zavNotify over(NotifyShowExit, this);
    FireCoreNotify(&over);

    // The window that the show came from may have been closed meanwhile. It is used only while it
    // is still listed; otherwise the active window takes its place.
    const bool isHomeOpen = m_windows && m_windows->indexOf(home.get()) >= 0;
    auto *document = static_cast<KVDocumentWindow *>(isHomeOpen ? home.get() : m_windows ? m_windows->activeWindow() : nullptr);
    if (!document)
        return S_FALSE;
    const auto slide = zbase::queryInterface<ISlide>(shown.get());
    int index = -1;
    // Who works on masters goes on there: a slide would take their place in the view. Selecting the slide that is there
    // already would take the caret out of its text.
    KVSelection *selection = document->selection();
    tv_stdptr<ISlide> displayed;
    if (selection)
        selection->GetDisplayedSlide(displayed.put());
    const bool isFree = !QApplication::activeModalWidget(); // a dialog is about what is selected
    // A slide that was deleted during the show is no longer found by indexOf, and the selection
    // stays as it is.
    if (isFree && slide && selection && slide != displayed && selection->GetContainerKind() == IKSelectionInfo::SlideContainerShown
        && SUCCEEDED(m_model->slides()->indexOf(slide.get(), &index)) && index >= 0)
        selection->SelectSlide(slide.get(), 0);
    // Many shows end with a key too many: it would replace what is selected of a text.
    KVPane *pane = document->activePane();
    AbstractLayerControl *control = isFree && pane ? pane->GetDocumentControl() : nullptr;
    if (drawing::TextFrameControl *text = control ? editedText(control) : nullptr) {
        const drawing::TextSelection *range = text->getTextSelection(false);
        // The later end is taken whichever way the text was selected: from 2 to 7 or from 7 to 2,
        // the caret lands at 7.
        putCaret(text, std::max(range->getRef(), range->getInsertion()));
    }
    // A show that a link of another one started makes way for that one.
    if (vynoldapi::SlideShowWindow *other = application()->slideShowWindows()->activeWindow())
        other->Activate();
    else
        document->Activate();
    return S_OK;
}
