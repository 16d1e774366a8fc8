/*
 * Starts slide shows, rehearsals and narrations, opens the dialogs that prepare them, and tells
 * the buttons whether they are enabled, checked or at which entry. Commands that begin at the
 * current slide take its number from currentSlide() and hand it to the active presentation, where
 * 0 means no particular slide. Apart from the list of display names, the handlers keep no state:
 * run() and tell() ask the selection, the presentation and the settings each time. ShowCommandBase
 * lends its descendants the rule for being enabled and runDialog(), KCommandMutiPlay the questions
 * about displays. Where one handler serves several commands, call.id tells them apart.
 */
#include "vyn/commands/show/show.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/base/parameters.h"
#include "core/base/variant.h"
#include "core/layer/application.h"
#include "core/layer/command_ids.h"
#include "core/layer/document.h"
#include "core/layer/shell_service.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/application_info.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/shapes/media/sound_recorder.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/records/slide_show_settings.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

HRESULT recordNarration(IKPresentationInfo *presentation, int firstSlide)
{
    const bool hasMicrophone = SoundRecorder::hasMicrophone();
    // With a microphone the question is skipped. Any answer but yes ends here with S_OK, because a
    // refusal is no failure, and no rehearsal is started.
    if (!hasMicrophone
        && KVApplication::getInstance()->showMessageBox(
               QCoreApplication::translate("KShowView", "There is no microphone. Do you want to record only the times of the slides?"),
               BoxYesNo | BoxQuestion)
            != AnswerYes)
        return S_OK;
    // The flag goes along, so the presentation knows whether there is a microphone or only the
    // times are wanted.
    return presentation->StartRehearsal(firstSlide, hasMicrophone);
}

namespace {

/// From 1; 0 without a slide.
int currentSlide()
{
    // Where masters are edited, the show begins with the first slide.
    const IKVynView *active = selection::view();
    if (active && const_cast<IKVynView *>(active)->GetKind() == MasterView)
        return 1;
    // The displayed slide goes before the selected ones, which count only when no slide is
    // displayed or its place isn't found.
    const auto info = selection::info();
    tv_stdptr<ISlide> slide;
    int index = -1;
    if (info && info->GetDisplayedSlide(slide.put()) == S_OK && slide)
        slide->getPresentation()->slides()->indexOf(slide.get(), &index);
    // Still -1 when the step above found nothing. Of several selected slides, the first in the
    // list decides.
    if (index < 0) {
        const std::vector<ISlide *> selected = selection::slides();
        if (!selected.empty())
            selected.front()->getPresentation()->slides()->indexOf(selected.front(), &index);
    }
    // Places count from 0 and shows from 1: the third slide has index 2 and gives 3. An index of
    // -1 becomes 0, the sign for no slide.
    return index + 1;
}

int slideCount()
{
    // Stays 0 without a presentation, so callers need no check of their own before they compare
    // the count.
    int count = 0;
    if (IPresentation *presentation = selection::presentation())
        presentation->slides()->getCount(&count);
    return count;
}

// The values that hold for a presentation without stored settings: a show by a speaker that goes
// on by the times of the slides.
struct ShowSettings {
    int type = ISlideShowSettings::ShowBySpeaker, advanceMode = ISlideShowSettings::AdvanceOnTime;
};

ShowSettings showSettings()
{
    ShowSettings found;
    tv_stdptr<ISlideShowSettings> settings;
    IPresentation *presentation = selection::presentation();
    // Reading must not create settings. Where there are none, the defaults of ShowSettings remain;
    // only KCommand_SlideShowAdvance::run() creates them.
    if (presentation && SUCCEEDED(presentation->getSlideShowSettings(settings.put())) && settings) {
        settings->GetShowType(&found.type);
        settings->GetAdvanceMode(&found.advanceMode);
    }
    return found;
}

class KCommand_SlideShow final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Without slides no show can start. Starting from the current slide then passes as done,
        // while the other commands report a failure.
        if (!slideCount())
            return call.id == CmdSlideShowFromCurrent ? S_OK : E_FAIL;
        // Null when there is no document or it isn't a presentation. Each branch below asks for it
        // again, so such a call falls through to the E_FAIL of the last line.
        const auto presentation = zbase::queryInterface<IKPresentationInfo>(KVApplication::getInstance()->activeDocument());
        if (presentation && call.id == CmdNarration)
            return recordNarration(presentation.get(), 0);
        // Of the three rehearsing commands only CmdSlideShowPlayTimingCurSlide begins at the
        // current slide; the other two pass 0.
        if (presentation && (call.id == CmdRehearse || call.id == CmdPlayTiming || call.id == CmdSlideShowPlayTimingCurSlide))
            return presentation->StartRehearsal(call.id == CmdSlideShowPlayTimingCurSlide ? currentSlide() : 0);
        if (presentation && (call.id == CmdSlideShowReading || call.id == CmdSlideShowReadingFromCurrent))
            return presentation->StartReadingShow(call.id == CmdSlideShowReading ? 0 : currentSlide());
        // CmdSlideShowPresenter has no variant for the current slide and begins like
        // CmdSlideShowPodium, with 0.
        if (presentation && (call.id == CmdSlideShowPodium || call.id == CmdSlideShowPodiumFromCurrent || call.id == CmdSlideShowPresenter))
            return presentation->StartPresenterShow(call.id == CmdSlideShowPodiumFromCurrent ? currentSlide() : 0);
        // What is left are the plain shows. With the third slide displayed,
        // CmdSlideShowFromCurrent passes 3 and the others pass 0.
        return presentation ? presentation->StartSlideShow(call.id == CmdSlideShowFromCurrent ? currentSlide() : 0) : E_FAIL;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Rehearsing from here needs a slide that people see.
        item.setEnabled(call.id == CmdSlideShowPlayTimingCurSlide ? showsSlides() && !selection::slides().empty() : slideCount() > 0);
        // Only the reading commands have a check mark; for the others it isn't touched.
        if (call.id == CmdSlideShowReading || call.id == CmdSlideShowReadingFromCurrent)
            item.setChecked(isReading());
    }
    /// In this window; another one of the presentation may be used to change it meanwhile.
    static bool isReading()
    {
        KVDocumentWindow *window = getActiveDocumentWindow();
        int32_t view = 0;
        // A window that can't tell its view counts as not reading.
        return window && SUCCEEDED(window->get_ViewType(&view)) && view == ViewType::Reading;
    }
};

/// On while there are slides.
class ShowCommandBase : public CommandHandler {
    using CommandHandler::CommandHandler;
    void tell(const CommandCall &, ICommandItem &item) override { item.setEnabled(slideCount() > 0); }

protected:
    /// What the dialog ended with; DialogCancelled when there is none.
    static int runDialog(ShowDialog id, IUnknown *object, void *answer)
    {
        // A missing shell service or a dialog that can't be made looks to callers like one that
        // was cancelled, so they need only one test. The answer is written through the caller's
        // pointer, which must stay valid until ShowModal() returns.
        tv_stdptr<IShellDialog> dialog;
        const auto shell = KVApplication::getInstance()->shellService();
        return shell && SUCCEEDED(shell->NewDialog(id, object, nullptr, nullptr, answer, dialog.put())) ? dialog->ShowModal()
                                                                                                      : DialogCancelled;
    }
};

class KCommand_SpeakerNotesDlg final : public ShowCommandBase {
    using ShowCommandBase::ShowCommandBase;
    HRESULT run(const CommandCall &) override
    {
        const std::vector<ISlide *> slides = selection::slides();
        // The dialog works on the notes of one slide, so none or several are refused here as well
        // as in tell(): a command may be run without its button having been asked.
        if (slides.size() != 1)
            return E_FAIL;
        runDialog(SpeakerNotesDialog, slides.front(), nullptr);
        return S_OK;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(showsSlides() && selection::slides().size() == 1);
    }
};

class KCommand_CustomShows final : public ShowCommandBase {
    using ShowCommandBase::ShowCommandBase;
    HRESULT run(const CommandCall &) override
    {
        const tv_stdptr<KVPresentation> presentation(KVApplication::getInstance()->activePresentation());
        if (!presentation)
            return E_FAIL;
        // Stays 0 unless the dialog stores a choice. Shows count from 1, so 0 or less means that
        // none was chosen, and closing the dialog ends with S_OK.
        int chosen = 0;
        runDialog(CustomShowsDialog, static_cast<IKPresentationInfo *>(presentation.get()), &chosen);
        if (chosen <= 0)
            return S_OK;
        tv_stdptr<vynoldapi::SlideShowSettings> settings;
        tv_stdptr<vynoldapi::NamedSlideShows> shows;
        tv_stdptr<vynoldapi::NamedSlideShow> show;
        zbase::tv_bstr name;
        // The order matters: each call fills the pointer that the next one uses, and the first
        // failure stops the chain before a null pointer is followed.
        if (FAILED(forScripts(presentation.get())->get_SlideShowSettings(settings.put())) || FAILED(settings->get_NamedSlideShows(shows.put()))
            || FAILED(shows->Item(KVariant(int32_t(chosen)), show.put())) || FAILED(show->get_Name(name.put())))
            return E_FAIL;
        // The show is started by its name, not by its number. A failed start is told to the user
        // here, and the result still goes back to the caller.
        const HRESULT hr = presentation->StartNamedSlideShow(name.toQString());
        if (FAILED(hr))
            KVApplication::getInstance()->showMessageBox(
                withNames(QCoreApplication::translate("vyn_vynuil", "The slides of the custom show “%1” were deleted."), { name.toQString() }), BoxWarning);
        return hr;
    }
};

class KCommand_CountDownSet final : public ShowCommandBase {
    using ShowCommandBase::ShowCommandBase;
    HRESULT run(const CommandCall &) override
    {
        runDialog(CountDownSettingsDialog, nullptr, nullptr);
        return S_OK;
    }
};

/// From the current slide, with the time that is left over it.
class KCommand_CountDownShow final : public ShowCommandBase {
    using ShowCommandBase::ShowCommandBase;
    HRESULT run(const CommandCall &call) override
    {
        const tv_stdptr<KVPresentation> presentation(KVApplication::getInstance()->activePresentation());
        // Only CmdCountDownStartShow asks first; for CmdCountDownShow the dialog isn't even made.
        // Whoever doesn't confirm gets no show and no error.
        if (!presentation || (call.id == CmdCountDownStartShow && runDialog(CountDownStartDialog, nullptr, nullptr) != DialogConfirmed))
            return S_OK;
        const HRESULT result = presentation->StartSlideShow(currentSlide());
        // The bar belongs to the window of the show, so it can be reached only after
        // StartSlideShow(). Starting anew restarts the count, while the other command just makes
        // the bar visible. The result is that of the start in either case.
        if (vynoldapi::SlideShowWindow *window = presentation->showWindows()->activeWindow()) {
            IKCountDownToolBar *bar = window->GetCountDownToolBar();
            call.id == CmdCountDownStartShow ? bar->Restart() : bar->SetVisible(1);
        }
        return result;
    }
};

/// Whether all slides go on by themselves or wait for the speaker.
class KCommand_SlideShowAdvance final : public ShowCommandBase {
    using ShowCommandBase::ShowCommandBase;
    // The time for slides without one when the show is to go on by itself.
    static constexpr int UsualTime = 3000;

    HRESULT run(const CommandCall &call) override
    {
        IPresentation *presentation = selection::presentation();
        for (int i = 0; i < slideCount(); ++i) {
            ISlide *slide = presentation->slides()->item(i);
            // A copy: what is changed in it reaches the slide only through setSlideTransition()
            // below. A negative advanceTime means that the slide doesn't go on by itself, and
            // restingTime holds the time kept meanwhile, so switching to manual and back needn't
            // lose it.
            KEzuSlideTransition transition = slideTransition(slide);
            // Who chose no time at all gets one; who chose 0 wants the next slide at once.
            if (call.id == CmdSlideShowAuto && transition.advanceTime < 0 && !transition.restingTime)
                transition.restingTime = UsualTime;
            // A click goes on in both modes. wayOn() relies on this: without it, slides that wait
            // would not be recognized as manual.
            transition.advanceOnClick = true;
            transition.setAdvancesByItself(call.id == CmdSlideShowAuto);
            setSlideTransition(slide, transition);
        }
        tv_stdptr<ISlideShowSettings> settings;
        // A presentation may have no settings yet, so they are created on demand. If that fails
        // too, the slides keep their new transitions and only the settings are left out.
        if (FAILED(presentation->getSlideShowSettings(settings.put())) || !settings)
            presentation->createSlideShowSettings(settings.put());
        if (settings) {
            // Both commands store the same three settings. What tells automatic from manual
            // afterwards is the transitions of the slides.
            settings->SetShowType(ISlideShowSettings::ShowBySpeaker);
            settings->SetLoopUntilStopped(0);
            settings->SetAdvanceMode(IKPlayerCtrlPara::ByTime);
        }
        return S_OK;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        item.setEnabled(slideCount() > 0);
        // Compared with the command's own id, so at most one of the two buttons is checked, and
        // neither when wayOn() gives 0.
        item.setChecked(wayOn() == call.id);
    }
    /// The command that describes how the show goes on; 0 when each slide does as it likes.
    static ULONG wayOn()
    {
        IPresentation *presentation = selection::presentation();
        const int count = slideCount();
        const ShowSettings settings = showSettings();
        // A show that isn't led by a speaker counts as automatic whatever its slides say. Without
        // slides nothing is checked, and the presentation, which may be null then, isn't touched.
        if (!count || settings.type != ISlideShowSettings::ShowBySpeaker)
            return count ? ULONG(CmdSlideShowAuto) : 0;
        const KEzuSlideTransition first = slideTransition(presentation->slides()->item(0));
        // Only whether there is a time matters, not how long it is: 0 and 3000 are both timed and
        // agree, while 0 and -1 differ.
        const bool isTimed = first.advanceTime >= 0;
        for (int i = 1; i < count; ++i) {
            const KEzuSlideTransition other = slideTransition(presentation->slides()->item(i));
            // One slide that differs from the first is enough for neither button to be checked.
            if (other.advanceOnClick != first.advanceOnClick || (other.advanceTime >= 0) != isTimed)
                return 0;
        }
        // Times count only while the show follows them. If it is set to go on manually, timed
        // slides are judged by their clicks below.
        if (isTimed && settings.advanceMode == ISlideShowSettings::AdvanceOnTime)
            return CmdSlideShowAuto;
        return first.advanceOnClick ? ULONG(CmdSlideShowManual) : 0;
    }
};

/// Choices that have a meaning with several displays.
class KCommandMutiPlay : public CommandHandler {
    using CommandHandler::CommandHandler;

protected:
    static IKSettings *settings() { return KVApplication::getInstance()->settings(); }
    // The list is asked for anew, so displays that come or go are noticed. It holds the others
    // only; the main one is added here.
    static int displays() { return KVApplication::getInstance()->refreshMonitorList(1).others.size() + 1; }
    /// Shows in a window stay where that window is.
    static bool canChoose()
    {
        return displays() > 1 && showSettings().type != ISlideShowSettings::ShowInWindow;
    }
};

class KCommand_UsePresenterView final : public KCommandMutiPlay {
    using KCommandMutiPlay::KCommandMutiPlay;
    HRESULT run(const CommandCall &) override
    {
        // Switches over: 1 becomes 0, and any other stored value becomes 1, just as tell() shows
        // only 1 as checked.
        return settings()->SetValue(Setting::ShowPresenteView, settings()->number(Setting::ShowPresenteView) != 1);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(canChoose());
        item.setChecked(settings()->number(Setting::ShowPresenteView) == 1);
    }
};

/// The display that shows appear on.
class KCommand_SlideShowLocation final : public KCommandMutiPlay {
    using KCommandMutiPlay::KCommandMutiPlay;
    HRESULT run(const CommandCall &call) override
    {
        // The entry of the list is the number of the display, 0 being the main one. A call without
        // an entry gets -1 and fails before a setting is written.
        const int display = call.number(StateIndex, -1);
        return display < 0 ? E_FAIL : settings()->SetValue(Setting::DisplaySlideShowOn, display);
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        item.setEnabled(canChoose());
        const int chosen = settings()->number(Setting::DisplaySlideShowOn);
        // The stored display may be gone: with 2 stored and two displays left, the main one is
        // shown. The setting itself stays as it is.
        item.setIndex(chosen < displays() ? chosen : 0);
    }
    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        // The handler lives as long as the program, so without this the names would pile up with
        // every call.
        m_names.clear();
        m_names.addString(QCoreApplication::translate("KxVynSlideShowLocationCommand", "Main Monitor"));
        // The main display stands at entry 0, so the entry 1 is called “Monitor 2”. The order must
        // stay that of the numbers which run() stores.
        for (int i = 1; i < displays(); ++i)
            m_names.addString(NamedText("Monitor %1").text().arg(i + 1));
        item->setStringList(&m_names);
        return S_OK;
    }
    // A member rather than a local list, because the item is given its address.
    KROStringsImpl m_names;
};

}

// One object for all of these, so anything stored in it would be shared by them.
static KCommand_SlideShow start({ "SlideShowReading", "SlideShowReadingFromCurrent", "SlideShow", "ViewShow", "Rehearse", "PlayTiming", "Narration", "SlideShowPlayTimingCurSlide", "SlideShowFromCurrent", "SlideShowPodium", "SlideShowPodiumFromCurrent", "SlideShowPresenter" });
static KCommand_SlideShowLocation location({ "SlideShowLocation" });
static KCommand_UsePresenterView presenterView({ "UsePresenterView" });
static KCommand_CustomShows customShows({ "CustomShows" });
static KCommand_SpeakerNotesDlg speakerNotes({ "SpeakerNotes" });
static KCommand_CountDownSet countDownSet({ "CountDownSet" });
static KCommand_CountDownShow countDownShow({ "CountDownShow", "CountDownStartShow" });
static KCommand_SlideShowAdvance advance({ { "SlideShowManual", "Manual" }, { "SlideShowAuto", "Auto" } }, Changes);
