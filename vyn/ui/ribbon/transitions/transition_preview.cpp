/*
 * Plays transitions and animations in the pane where the page is edited, and tells whether and how
 * far they are playing. The two commands ask here whether there is something to play and a view to
 * play it in, and the play functions pass the work to the active presentation, doing nothing
 * without one. After a change the callers use the variants that first look at the user's setting.
 * For changed animations a timing reduced to the selected effects is played, for a preset one made
 * up for the purpose. The state of a running preview is read from its window each time, as nothing
 * is stored here.
 */
#include "vyn/ui/ribbon/transitions/transition_preview.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/command/legacy_command.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/base/file_units.h"
#include "vyn/animation/presets/inherited_effects.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/transitions/transitions.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/registration.h"
#include "vyn/ui/show/preview_window.h"
#include "vyn/ui/views/document_view.h"
#include "vyn/view/controls/core_view_services.h"

using zbase::tv_stdptr;

namespace {

// Looked up for each call and null without an application or an open presentation, so callers have
// to test it.
KVPresentation *presentation()
{
    return KVApplication::getInstance() ? KVApplication::getInstance()->activePresentation() : nullptr;
}

/// A slide or master can be seen in which it would play.
bool canPlay(const KxMainWindow *window)
{
    // A missing window or document ends in an empty list of views, for which any_of() gives false.
    const KxSubWindow *document = window ? window->currentDocumentWindow() : nullptr;
    const QList<KxVynView *> views = document ? document->findChildren<KxVynView *>() : QList<KxVynView *>();
    // A view that exists but is hidden doesn't count, nor does a visible one of another kind.
    return std::any_of(views.begin(), views.end(), [](const KxVynView *view) {
        return view->isVisible() && (view->paneKind() == SlideView || view->paneKind() == MasterView);
    });
}

/// The face plays; below it stands whether changes are played by themselves.
class KxVynSlidePreviewListCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override { setEnabled(selection::mayChange() && canPlay(mainWindow()) && hasTransition()); }
    void onTriggered() override { playTransition(); }

private:
    /// The same one, where several slides are selected.
    static bool hasTransition()
    {
        // Slides with different transitions count as None here, which disables the button just as
        // having no transition does.
        return transitions::common<int>(transitions::selected(), TransitionEffect::None, [](const KEzuSlideTransition &one) { return one.effect; }) != TransitionEffect::None;
    }
};

/// Plays the animations of the slide that is shown.
class KxAnimaPreviewCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override { setEnabled(canPlayAnimations(mainWindow())); }
    void onTriggered() override { playAnimations(); }
};

const KCommandRegistration<KxAnimaPreviewCommand, KxMainWindow> animations(u"KxAnimaPreviewCommand");
const KCommandRegistration<KxVynSlidePreviewListCommand, KxMainWindow> preview(u"KxVynSlidePreviewListCommand");

}

/// The mark beside a thumbnail plays what it stands for.
void registerSlidePreview()
{
    // The presentation is looked up when the mark is clicked, not now, so one registration serves
    // whichever presentation is active then.
    ViewTools::get().playShownSlide = [] {
        if (KVPresentation *shown = presentation())
            shown->runSlidePreview();
    };
}

void playTransition()
{
    if (KVPresentation *shown = presentation())
        shown->runTransitionPreview();
}

// For use after a change. playTransition() is for the button, which plays whether or not the user
// wants previews of changes.
void playChangedTransition()
{
    if (transitions::isPreviewed())
        playTransition();
}

bool canPlayAnimations(const KxMainWindow *window)
{
    // Effects that the slide inherits are enough, even when it has none of its own.
    const auto slide = selection::slide();
    return slide && canPlay(window) && (hasSlideAnimation(slide.get()) || withInheritedEffects(slide.get()));
}

void playAnimations()
{
    KVPresentation *shown = presentation();
    // Input is taken over by the preview after a plain S_OK alone. Any other result, even another
    // success code, leaves clicks and keys as they were.
    if (shown && shown->runAllEffectPreview() == S_OK)
        KxVynShowWindowPreview::setPreviewConsumesInput(true);
}

static void playEffects(const KEzuOperation &timing)
{
    // The next click or key ends it and goes on to what people mean with it.
    if (KVPresentation *shown = presentation())
        shown->runEffectPreview(timing);
}

void playChangedAnimations()
{
    const auto application = KxApplication::coreApplication();
    const auto page = animations::slide();
    // The setting is asked from the application as a service. Without a page, an application or
    // the settings, or with the setting at 0, nothing plays.
    tv_stdptr<IKSettings> settings;
    if (!page || !application || FAILED(application->queryService(iidOf<IKSettings>(), settings.putVoid())) || !settings
        || !settings->number(Setting::PlayAutoPreviewEffect))
        return;
    constexpr size_t MostShown = 300; // to take a slide apart into more takes longer than anybody wants to wait for it
    const std::vector<int> chosen = animations::selected();
    // 300 selected effects are still played, 301 are not.
    if (chosen.size() > MostShown)
        return;
    // The timing is built from the whole page and then thinned out. With effects 1, 2 and 3 on the
    // page and 2 selected, just 2 is left in its sequence. Those that remain keep their order.
    KEzuOperation timing(page.get());
    for (KEzuSequence &sequence : timing.sequences) {
        auto &effects = sequence.effects;
        effects.erase(std::remove_if(effects.begin(), effects.end(),
                          [&](const KEzuEffect &effect) { return std::find(chosen.begin(), chosen.end(), effect.id()) == chosen.end(); }),
            effects.end());
    }
    playEffects(timing);
}

void playPreset(const EffectCatalogueEntry &preset)
{
    // There may be no timing for the preset, and then nothing plays.
    if (const auto timing = animations::preview(preset))
        playEffects(*timing);
}

bool isPlayingPreview()
{
    return presentation() && presentation()->previewWindow();
}

PlayedMoment playedMoment()
{
    vynoldapi::SlideShowWindow *window = presentation() ? presentation()->previewWindow() : nullptr;
    const auto show = zbase::queryInterface<IKShowProgress>(window ? window->GetActiveShowView() : nullptr);
    int click = 0, milliseconds = 0;
    // Without a running show, or when it can't tell its position, the defaults come back: click
    // -1, which means that nothing plays.
    if (!show || FAILED(show->GetPlayedClick(&click, &milliseconds)))
        return {};
    // The show counts in milliseconds, callers get seconds with their fraction: 1500 become 1.5.
    return { click, milliseconds / MsPerSecond };
}
