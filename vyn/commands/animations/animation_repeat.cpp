// How often the selected effects run.
#include "core/layer/command_ids.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/dispatch/command_handler.h"

namespace {

/// By the place in its list, or by a number that somebody typed.
class KCommand_AnimationRepeat final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // The index is the place in the list, so a new count in the middle shifts the places behind
    // it.
    static constexpr double kCounts[] = { 1, 2, 3, 4, 5, 10, KEzuEffect::UntilNextClick, KEzuEffect::UntilSlideEnds };

    HRESULT run(const CommandCall &call) override
    {
        // NoValue is ruled out before the sign is looked at. Any other negative place means a
        // typed number, which is read from StateValue and falls back to UntilSlideEnds.
        const int place = call.number(StateIndex, NoValue);
        if (place == NoValue || place >= int(std::size(kCounts)))
            return E_FAIL;
        const double count = place >= 0 ? kCounts[place] : call.number(StateValue, KEzuEffect::UntilSlideEnds);
        return animations::changeSelected([=](KEzuOperation &, KEzuEffect &effect) { effect.setRepeatCount(count); });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool can = animations::canChange() && !animations::selected().empty();
        const double common = can ? animations::common(0., [](const KEzuEffect &effect) { return effect.repeatCount(); }) : 0;
        // Compares with a tolerance, as counts are doubles: 5.004 still gives place 4. What isn't
        // in the list gives -1, the kind of place for which run reads the typed number.
        const auto *found = std::find_if(std::begin(kCounts), std::end(kCounts), [=](double own) { return std::abs(own - common) < 0.01; });
        item.setEnabled(can);
        item.setValue(found == std::end(kCounts) ? -1 : int(found - kCounts));
    }
};

}

static KCommand_AnimationRepeat repeat({ "AnimationRepeat" }, NeedsChange | NeedsPage);
