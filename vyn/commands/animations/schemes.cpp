/*
 * Gives selected slides or masters ready-made animations, and passes a page's scheme on to masters
 * and the slides beneath them. The functions that edit do their whole loop inside one change(), so
 * that a call makes a single change under one name. The two that spread a scheme both go through
 * applyToMaster, which sets the master first and then makes its layouts and slides follow. Schemes
 * are plain numbers here, 0 for none and -1 for unknown or mixed; the command handler turns them
 * into group and place and back.
 */
#include "vyn/commands/animations/schemes.h"

#include "core/layer/command_ids.h"
#include "core/layer/input.h"
#include "core/runtime/texts.h"
#include "vyn/animation/presets/animation_schemes.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

namespace {

const NamedText schemesStep { "Animation Schemes" };
const NamedText chosenStep { "Animation Scheme" };
/// How many schemes each group of the gallery has. Its first two groups are those of late and "no scheme".
constexpr int kGroupSizes[] = { 13, 9, 11 };
// The group fills the low 8 bits of a told value and the place the next 8.
constexpr int FirstGroup = 2, GroupBits = 8, NoScheme = 1;

std::vector<ISlideBase *> selectedPages()
{
    // Slides are also the answer when there is no selection info that could be asked for masters.
    const std::vector<ISlide *> slides = selection::slides();
    if (showsSlides() || !selection::info())
        return { slides.begin(), slides.end() };
    const std::vector<IMasterBase *> masters = selection::info()->GetSelectedMasters();
    return { masters.begin(), masters.end() };
}

/// The page moves as its master says from now on.
HRESULT follow(ISlideBase *page, const KEzuSlideTransition &transition)
{
    // Scheme 0 takes away the page's own animation; the transition is written only if that worked.
    const HRESULT hr = applyAnimationScheme(page, 0);
    return SUCCEEDED(hr) ? setSlideTransition(page, transition) : hr;
}

/// slides: those that follow it then.
HRESULT applyToMaster(IMaster *master, int scheme, const std::vector<ISlide *> &slides)
{
    HRESULT hr = applyAnimationScheme(master, scheme);
    // Read after the scheme is applied, since a scheme can bring a transition of its own and the
    // followers need the new one.
    const KEzuSlideTransition transition = slideTransition(master);
    // The first failure ends both loops and goes back to the caller.
    for (int i = 0; SUCCEEDED(hr) && i < master->followLayoutCount(); ++i)
        hr = follow(master->followLayout(i), transition);
    for (auto slide = slides.begin(); SUCCEEDED(hr) && slide != slides.end(); ++slide) {
        if (masterOf(*slide) == master)
            hr = follow(*slide, transition);
    }
    return hr;
}

std::vector<ISlide *> allSlides()
{
    std::vector<ISlide *> slides;
    for (int i = 0; ISlide *slide = selection::presentation()->slides()->item(i); ++i)
        slides.push_back(slide);
    return slides;
}

HRESULT change(const std::function<HRESULT()> &edit, const NamedText &name = schemesStep)
{
    return CommandCall::here(CmdSelAnimationSchemes).change(name, edit);
}

/// Group and place in it, as scripts and old files tell a scheme.
int placeOfScheme(int scheme)
{
    // Scheme 16 starts as place 15, lies past the 13 of group 2 and becomes place 2 of group 3: 2
    // << 8 | 3 = 515. Scheme 0 starts at -1, fits no group and ends as NoScheme.
    int group = FirstGroup, place = scheme - 1;
    for (const int size : kGroupSizes) {
        if (place >= 0 && place < size)
            return place << GroupBits | group;
        place -= size;
        ++group;
    }
    return NoScheme;
}

/// -1 when there is none.
int schemeAtPlace(int value)
{
    // Has to stay the inverse of placeOfScheme: 515 splits into group 3 and place 2, group 3
    // begins at scheme 1 + 13 = 14, and the result is 16.
    const int group = value & 0xFF, place = value >> GroupBits & 0xFF;
    int first = 1;
    for (int i = 0; i < int(std::size(kGroupSizes)); ++i) {
        // A place beyond the group's size is refused, not carried over into the next group.
        if (group == FirstGroup + i)
            return place < kGroupSizes[i] ? first + place : -1;
        first += kGroupSizes[i];
    }
    return group == NoScheme ? 0 : -1;
}

class KCommand_SelAnimationSchemes final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // StateIndex wins over StateValue. With neither, or with a number that tells no scheme,
        // nothing is changed.
        const int value = call.number(StateIndex, call.number(StateValue, -1)), scheme = value < 0 ? -1 : schemeAtPlace(value);
        return scheme < 0 ? S_FALSE : animations::applyScheme(scheme);
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setValue(ZVALUE(placeOfScheme(animations::selectedScheme()))); }
};

}

int animations::selectedScheme()
{
    const std::vector<ISlideBase *> pages = selectedPages();
    const int scheme = pages.empty() ? -1 : recognizeAnimationScheme(pages.front());
    // Without pages scheme is already -1, and all_of holds for an empty list, so the answer is -1.
    const bool isCommon = std::all_of(
        pages.begin(), pages.end(), [=](ISlideBase *page) { return recognizeAnimationScheme(page) == scheme; });
    return isCommon ? scheme : -1;
}

HRESULT animations::applyScheme(int scheme)
{
    return change([scheme] {
        // Pages without a title or text stay as they are.
        HRESULT result = S_FALSE;
        for (ISlideBase *page : selectedPages()) {
            const HRESULT hr = applyAnimationScheme(page, scheme);
            // E_FAIL only skips this page; any other failure ends the whole change. One page that
            // took the scheme is enough for S_OK.
            if (FAILED(hr) && hr != E_FAIL)
                return hr;
            result = SUCCEEDED(hr) ? S_OK : result;
        }
        return result;
    }, chosenStep);
}

HRESULT animations::applySchemeToMaster()
{
    return change([] {
        HRESULT result = S_FALSE;
        for (ISlideBase *page : selectedPages()) {
            // When two selected slides share a master, the first decides: it has made the second
            // one follow before that one's scheme is read.
            const int scheme = recognizeAnimationScheme(page);
            IMaster *master = masterOf(page);
            result = scheme < 0 || !master ? S_FALSE : applyToMaster(master, scheme, allSlides());
            if (result != S_OK)
                return result;
        }
        return result;
    });
}

HRESULT animations::applySchemeToAll()
{
    return change([] {
        const std::vector<ISlideBase *> pages = selectedPages();
        // Read once before the loop, because the loop changes the very pages it comes from.
        const int scheme = pages.empty() ? -1 : recognizeAnimationScheme(pages.front());
        HRESULT result = S_FALSE;
        // A scheme of -1 gives a null master at once, so the loop never starts and S_FALSE
        // remains.
        for (int i = 0; IMaster *master = scheme < 0 ? nullptr : selection::presentation()->designs()->masterItem(i);
             ++i) {
            result = applyToMaster(master, scheme, allSlides());
            if (FAILED(result))
                return result;
        }
        return result;
    });
}

static KCommand_SelAnimationSchemes scheme({ "SelAnimationSchemes" }, NeedsChange | NeedsPage);
