/*
 * Turns the entries of layout galleries into layouts and applies them to the selected slides or to
 * new ones. A gallery and its commands exchange one number, which numberOfLayout() makes and
 * layoutAt() takes apart, so both must keep the same form. Changes to slides go through change()
 * with a common name for the undo step, and changeEach() walks over the slides within it.
 */
#include "vyn/commands/slides/layout_commands.h"

#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/layouts/slide_reset.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"

static const NamedText kLayoutStep { "Slide Layout" };

int numberOfLayout(const ISlideBase *layout)
{
    IPresentation *presentation = selection::presentation();
    // Ends at the first place without a design, or at once when the presentation or the layout is
    // missing.
    for (int i = 0; IMaster *master = presentation && layout ? presentation->designs()->masterItem(i) : nullptr; ++i) {
        for (int j = 0; j < master->followLayoutCount(); ++j) {
            if (master->followLayout(j) == layout)
                return j << 16 | i;
        }
    }
    return -1;
}

ISlideLayout *layoutAt(int number)
{
    IPresentation *presentation = number >= 0 ? selection::presentation() : nullptr;
    // Takes the number apart again: 0x20001 leads to design 1 and place 2. A negative number never
    // gets this far, as it leaves the presentation null.
    IMaster *master = presentation ? presentation->designs()->masterItem(number & 0xFFFF) : nullptr;
    const int place = number >> 16;
    return master && place < master->followLayoutCount() ? master->followLayout(place) : nullptr;
}

ISlideBase *commonLayout()
{
    const std::vector<ISlide *> slides = selection::slides();
    ISlideBase *first = slides.empty() ? nullptr : slides.front()->getFollowedSlide();
    // True for an empty selection as well, where first is null, so that case needs no branch of
    // its own.
    const bool isCommon = std::all_of(slides.begin(), slides.end(), [=](ISlide *slide) { return slide->getFollowedSlide() == first; });
    return isCommon ? first : nullptr;
}

void applyLayoutToSelection(ISlideLayout *layout)
{
    // Must live until the change below is done, so it is a named local and not a temporary.
    const LongCommand breaks(KVApplication::getInstance()->activePresentation());
    CommandCall::here(CmdApplySelectSlides).change(kLayoutStep, [layout] {
        return changeEach(selection::slides(), [layout](ISlide *slide) { changeSlideLayout(slide, layout); });
    });
}

namespace {

class KCommand_ApplyLayout final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // The index of an entry goes before a plain value. With neither, -1 finds no layout and
        // the command fails.
        ISlideLayout *layout = layoutAt(call.number(StateIndex, call.number(StateValue, -1)));
        if (!layout)
            return E_FAIL;
        // The layout was found through selection::presentation(), so that can't be null below.
        const std::vector<ISlide *> slides = selection::slides();
        // Only the first slide of all comes this way.
        if (slides.empty())
            return selection::presentation()->slides()->item(0) ? E_FAIL : insertNewSlide(layout);
        // Slides that already have this layout need no undo step. CmdReapplyLayout goes on even
        // then, because it also resets them.
        if (call.id == CmdApplySelectSlides && commonLayout() == layout)
            return S_FALSE;
        return call.change(kLayoutStep, [&] {
            return changeEach(slides, [&](ISlide *slide) {
                changeSlideLayout(slide, layout);
                // After the change of layout, so that the reset works with the layout the slide is
                // to keep.
                if (call.id == CmdReapplyLayout)
                    resetSlide(slide);
            });
        });
    }
};

class KCommand_LayoutInsertSlide final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        ISlideLayout *layout = layoutAt(call.number(StateIndex, call.number(StateValue, -1)));
        return layout ? insertNewSlide(layout) : S_FALSE;
    }
};

/// Tells galleries which entry the selected slides have.
class KCommand_SelLayout final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &) override { return NotHandled; }
    // Slides with different layouts, or none at all, give -1, which is no entry of a gallery.
    void tell(const CommandCall &, ICommandItem &item) override { item.setValue(ZVALUE(numberOfLayout(commonLayout()))); }
};

}

static KCommand_ApplyLayout apply({ "ApplySelectSlides", "ReapplyLayout" }, NeedsChange);
static KCommand_LayoutInsertSlide insert({ "InsertNewSlide" }, NeedsChange);
static KCommand_SelLayout selected({ "SelLayout" }, NeedsSlides);
