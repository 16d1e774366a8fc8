/*
 * Stands between the program and the player module, whose functions are looked up by name at each
 * use. Starting a show or playing a sound may load the module; the end of the program calls into
 * it only if that has happened.
 */
#include "vyn/application/presentation/show/player_module.h"

#include "core/base/module_loader.h"
#include "core/runtime/log.h"
#include "vyn/animation/timing/sounds.h"

#include <QCoreApplication>

// One object for all callers, made at first use, so that they agree on whether the module is
// loaded.
static KModule &getPlayerModule()
{
    static KModule module(QStringLiteral("player"));
    return module;
}

HRESULT createPlayerControl(IKPlayerCtrlPara *parameters, bool forPresenter, IKPlayerControl **out)
{
    if (!parameters || !out)
        return E_INVALIDARG;
    KModule &module = getPlayerModule();
    const auto initialize = module.resolve<HRESULT()>("_pl_Initialize");
    const auto create = module.resolve<HRESULT(IKPlayerCtrlPara *, int, IKPlayerControl **)>("_pl_CreatePlayerControl");
    // This runs before each new control, so the module's initialization has to bear being
    // repeated.
    if (!initialize || !create || FAILED(initialize())) {
        zrt::reportProblem(QCoreApplication::translate("SlideShow", "Slide shows can't run. Install the program again.")
            + QLatin1Char(' ') + module.errorString());
        return E_ACCESSDENIED;
    }
    return create(parameters, forPresenter, out);
}

void playSlideSound(const KEzuSoundEffect &sound)
{
    if (sound.kind == KEzuSoundEffect::None)
        return;
    if (const auto play = getPlayerModule().resolve<void(const KEzuSoundEffect *)>("_pl_PlaySound"))
        play(&sound);
}

void terminatePlayerModule()
{
    KModule &module = getPlayerModule();
    // Looking up a function would otherwise load the module just to end it.
    if (!module.isLoaded())
        return;
    if (const auto terminate = module.resolve<void()>("_pl_Terminate"))
        terminate();
}
