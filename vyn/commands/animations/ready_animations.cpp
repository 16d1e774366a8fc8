// Ready-made animations for whole slides, and how often the selected effects run.
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/animation/presets/animation_schemes.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/animations/animations.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide.h"

namespace {

/// The gallery shows schemes in groups; the value of a choice has the group in its low byte and the place in the next one.
constexpr int NoScheme = 1;
// first is the scheme a group begins with. The groups follow each other without gaps, 0, then 1 to
// 13, 14 to 22 and 23 to 33, so each scheme has exactly one place. A changed count moves the first
// of all groups after it.
constexpr struct {
    int group, first, count;
} kGroups[] = { { NoScheme, 0, 1 }, { 2, 1, 13 }, { 3, 14, 9 }, { 4, 23, 11 } };

// The value 515 is 2 * 256 + 3: group 3, place 2, and so scheme 14 + 2 = 16. The result is -1 for
// an unknown group or a place beyond its end.
int schemeAt(int place)
{
    for (const auto &group : kGroups) {
        // A negative value can still have a valid low byte, so the place is tested against 0 as
        // well.
        if (group.group == (place & 0xFF) && place >> 8 >= 0 && place >> 8 < group.count)
            return group.first + (place >> 8);
    }
    return -1;
}

// The reverse of schemeAt(): 16 is place 2 of group 3 and gives 515. Anything outside the groups,
// such as the -1 for slides that differ, is shown like scheme 0.
int placeOf(int scheme)
{
    for (const auto &group : kGroups) {
        if (scheme >= group.first && scheme < group.first + group.count)
            return (scheme - group.first) << 8 | group.group;
    }
    return NoScheme;
}

class KCommand_SelAnimationSchemes final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // A layout or master that is shown is the only page, otherwise it is all selected slides.
    // run() and tell() both use this, so the gallery marks the scheme of the very pages that a
    // choice changes.
    static std::vector<ISlideBase *> pages()
    {
        const auto shown = selection::slide();
        if (shown && shown->isMasterKind())
            return { shown.get() };
        const std::vector<ISlide *> slides = selection::slides();
        return { slides.begin(), slides.end() };
    }
    HRESULT run(const CommandCall &call) override
    {
        static const NamedText name { "vyn_vynuil", "Animation Scheme", "VySELANIMATIONSCHEMES" };
        const int scheme = schemeAt(call.number(StateValue, -1));
        if (scheme < 0)
            return E_INVALIDARG;
        const HRESULT result = call.change(name, [=] {
            // A page that fails doesn't stop the others and leaves the result as it was. S_FALSE
            // remains if none succeeds.
            HRESULT done = S_FALSE;
            for (ISlideBase *page : pages()) {
                const HRESULT hr = applyAnimationScheme(page, scheme);
                done = SUCCEEDED(hr) ? hr : done;
            }
            return done;
        });
        zbase::tv_stdptr<IKSettings> settings;
        KVApplication::getInstance()->queryService(iidOf<IKSettings>(), settings.putVoid());
        // Played only after a real choice: not when the change gave S_FALSE, not for scheme 0, and
        // not while the gallery merely previews.
        if (result == S_OK && scheme && !call.preview && settings && settings->number(Setting::PlayAutoPreview))
            runCommand(CommandCall::here(CmdAnimaPreview));
        return result;
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        int common = -1;
        bool first = true;
        for (ISlideBase *page : pages()) {
            const int own = recognizeAnimationScheme(page);
            // Once two pages differ this stays at -1: for 3, 5, 5 it is 3, then -1, and the last 5
            // doesn't equal -1 either.
            common = first || own == common ? own : -1;
            first = false;
        }
        item.setValue(placeOf(common));
    }
};

/// By the place in its list, or by a number that somebody typed.
class KCommand_AnimationRepeat final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // The place in this list is what callers send as StateIndex and what tell() gives back, so the
    // order must stay.
    static constexpr double kCounts[] = { 1, 2, 3, 4, 5, 10, AnimationEffect::UntilNextClick, AnimationEffect::UntilSlideEnds };

    HRESULT run(const CommandCall &call) override
    {
        const int place = call.number(StateIndex, NoValue);
        if (place == NoValue || place >= int(std::size(kCounts)))
            return E_FAIL;
        // A negative place other than NoValue means that the number itself comes in StateValue.
        const double count = place >= 0 ? kCounts[place] : call.number(StateValue, AnimationEffect::UntilSlideEnds);
        return animations::changeSelected([=](SlideTiming &, AnimationEffect &effect) { effect.setRepeatCount(count); });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const bool can = animations::canChange() && !animations::selected().empty();
        // 0 stands for effects that differ, and for nothing that could be changed.
        const double common = can ? animations::common(0., [](const AnimationEffect &effect) { return effect.repeatCount(); }) : 0;
        // Compared with some tolerance, as these are floating-point numbers: 2.005 still counts as
        // 2.
        const auto *found = std::find_if(std::begin(kCounts), std::end(kCounts), [=](double own) { return std::abs(own - common) < 0.01; });
        item.setEnabled(can);
        item.setValue(found == std::end(kCounts) ? -1 : int(found - kCounts));
    }
};

}

CommandRows readyAnimationCommands()
{
    // Static, because the returned rows hold pointers to the handlers and are used after this
    // function has returned.
    static KCommand_SelAnimationSchemes schemes(NeedsChange | NeedsPage);
    static KCommand_AnimationRepeat repeat(NeedsChange | NeedsPage);
    return { { CommandRow::Document, CmdSelAnimationSchemes, { StateVisible, StateEnabled, StateValue }, &schemes },
        { CommandRow::Document, CmdAnimationRepeat, { StateEnabled, StateValue }, &repeat } };
}
