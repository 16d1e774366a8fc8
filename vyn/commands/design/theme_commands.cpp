/*
 * Gives sets of theme colours or fonts to masters, slides or notes pages. A command takes its
 * target from kCommands, while dialogs and chooseThemeSet() leave it to the selection. apply()
 * settles the target, runs either as a preview or as a long step, and ends in applyTo(). That
 * changes the masters first and then the slides behind them, because slides with a theme of their
 * own would go on hiding the new one. The undo step around all this is opened by the commands, not
 * by chooseThemeSet().
 */
#include "vyn/commands/design/theme_commands.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/app/gallery/preview.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/undo/long_step.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/design/legibility.h"
#include "vyn/model/design/slide_fonts.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

namespace {

const NamedText kColors { "Color Scheme" };
const NamedText kFonts { "Theme Fonts" };

// OfClick is a placeholder: apply() replaces it before pages are collected, since pagesOf() would
// treat it like AllMasters.
enum Target { OfClick, SelectedSlides, SelectedMasters, AllMasters, ShownPage, AllNotes };

// Several selected slides get colours of their own; fonts never go that way. Otherwise the number
// of masters decides: masterItem() counts from 0, so no item 1 means there is no second master,
// and then all slides are meant rather than the selected ones.
Target targetOfClick(bool colors)
{
    if (colors && selection::slides().size() > 1 && !selection::isAmongMasters())
        return SelectedSlides;
    return selection::presentation() && !selection::presentation()->designs()->masterItem(1) ? AllMasters : SelectedMasters;
}

// The pointers are borrowed from the document, so use the list at once and do not keep it. Slides
// without a notes page are left out of AllNotes.
std::vector<ISlideBase *> pagesOf(Target target)
{
    const std::vector<ISlide *> slides = selection::slides();
    IDesigns *designs = selection::presentation() ? selection::presentation()->designs() : nullptr;
    if (target == SelectedSlides)
        return { slides.begin(), slides.end() };
    if (target == SelectedMasters)
        return selectedMasters();
    if (target == ShownPage)
        return { selection::page().get() }; // the document keeps it
    if (target == AllNotes) {
        std::vector<ISlideBase *> notes;
        ISlides *all = selection::presentation()->slides();
        for (int i = 0; ISlide *slide = all->item(i); ++i) {
            if (INotesPage *page = slide->getNotesPage())
                notes.push_back(page);
        }
        return notes;
    }
    std::vector<ISlideBase *> masters;
    for (int i = 0; IMaster *master = designs ? designs->masterItem(i) : nullptr; ++i)
        masters.push_back(master);
    return masters;
}

/// Those that are meant when their masters get something.
std::vector<ISlide *> slidesBehind(Target target)
{
    // Only targets that change masters have slides behind them, and there are none while masters
    // are being edited. SelectedMasters reaches just the selected slides, AllMasters every slide.
    if (selection::isAmongMasters() || (target != AllMasters && target != SelectedMasters))
        return {};
    if (target == SelectedMasters)
        return selection::slides();
    std::vector<ISlide *> slides;
    ISlides *all = selection::presentation()->slides();
    for (int i = 0; ISlide *slide = all->item(i); ++i)
        slides.push_back(slide);
    return slides;
}

HRESULT applyTo(Target target, const ThemeSet &set)
{
    HRESULT result = S_FALSE;
    const bool isColors = set.colors != nullptr;
    for (ISlideBase *page : pagesOf(target)) {
        if (page->getCategory() == CategoryMaster) {
            for (ISlideBase *layout : followingSlides(page))
                dropOwnTheme(layout, isColors);
        }
        if (set.isIn(page) && target != AllMasters)
            continue;
        result = set.applyTo(page);
        if (FAILED(result))
            return result;
    }
    // Some have colours or fonts of their own, which hide those of the master.
    for (ISlide *slide : slidesBehind(target)) {
        // Dropping comes before the check, so that isIn() sees what the slide takes from its
        // master. Only a slide that still lacks the set then gets it directly.
        if (dropOwnTheme(slide, isColors) == S_OK)
            result = S_OK;
        if (set.isIn(slide))
            continue;
        result = set.applyTo(slide);
        if (FAILED(result))
            return result;
    }
    return result;
}

HRESULT applyLegibly(Target target, const ThemeSet &set)
{
    if (!set.colors || !selection::presentation())
        return applyTo(target, set);
    // Built while the old colours are still in place; made after applyTo() it could only see the
    // new ones. Sets without colours have already returned above.
    const SlideGrounds grounds(selection::presentation());
    const HRESULT hr = applyTo(target, set);
    if (SUCCEEDED(hr))
        grounds.keepWordsSeen();
    return hr;
}

HRESULT apply(const ThemeSet &set, Target target)
{
    if (target == OfClick)
        target = targetOfClick(set.colors != nullptr);
    // A preview makes no LongStep. The TriedTheme object has to live until applyLegibly() returns,
    // hence the named variable.
    if (KTransPreview::isApplying()) {
        const TriedTheme tried(slidesNearby());
        return applyLegibly(target, set);
    }
    LongStep step(KVApplication::getInstance()->activePresentation(), set.colors ? kColors : kFonts);
    const HRESULT hr = applyLegibly(target, set);
    // A failure or a stop leaves done false; a stop then answers S_FALSE whatever applyLegibly()
    // returned.
    step.done = SUCCEEDED(hr) && !step.isStopped();
    return step.isStopped() ? S_FALSE : hr;
}

/// The commands that name who gets a set of colours.
constexpr struct ColorCommand {
    ULONG id;
    Target target;
    bool isForMasters; ///< else for slides
    // Where a view is named, isHere() compares only that and ignores isForMasters.
    int view = ViewType::None; ///< the only one where it is offered
} kCommands[] = {
    { CmdSchemesApplyMaster, SelectedMasters, false },
    { CmdSchemesApplySelect, SelectedSlides, false },
    { CmdSchemesApplyAll, AllMasters, false },
    { CmdSchemesApplyAllMaster, AllMasters, true },
    { CmdSchemesApplySelectMaster, SelectedMasters, true },
    { CmdApplyHandout, ShownPage, true, ViewType::HandoutMaster },
    { CmdApplyNotes, ShownPage, true, ViewType::NotesMaster },
    { CmdApplyAllPages, AllNotes, false, ViewType::NotesPage },
    { CmdApplyPage, ShownPage, false, ViewType::NotesPage },
    { CmdSelColorScheme, OfClick, false },
};
// An id from outside the table must not get here; the handler that asks is registered from that
// same table.
const ColorCommand &rowOf(ULONG id)
{
    return *std::find_if(std::begin(kCommands), std::end(kCommands), [=](const ColorCommand &one) { return one.id == id; });
}

class KCommand_SelColorScheme final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // The index of the set is in the upper half: 131072 is 2 << 16 and picks the third set. A
        // missing number becomes -1 and ends with S_FALSE below, as does an index past the last
        // set.
        const int number = call.number(StateIndex, call.number(StateValue, -1));
        const ColorCommand &row = rowOf(call.id);
        if (!isHere(row, call))
            return E_FAIL;
        const std::vector<ThemeSet> sets = colorSets(selection::slide().get());
        if (number < 0 || size_t(number >> 16) >= sets.size())
            return S_FALSE;
        return call.change(kColors, [&] { return apply(sets[size_t(number >> 16)], row.target); });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const ColorCommand &row = rowOf(call.id);
        if (row.target == OfClick) {
            // Behind the last one for colours that no set has.
            const auto shown = selection::slide();
            const std::vector<ThemeSet> sets = colorSets(shown.get());
            const auto own = std::find_if(sets.begin(), sets.end(), [&](const ThemeSet &set) { return set.isIn(shown.get()); });
            return item.setValue(int(own - sets.begin()) << 16);
        }
        const IPresentation *presentation = selection::presentation();
        // Rows for the selected masters are hidden while there is no second master, though they
        // stay enabled.
        const bool hasSeveral = presentation && const_cast<IPresentation *>(presentation)->designs()->masterItem(1);
        item.setVisible(isHere(row, call) && (row.target != SelectedMasters || hasSeveral));
        item.setEnabled(isHere(row, call));
    }

private:
    // Without a window the view stays None, so rows bound to a view are not offered.
    static bool isHere(const ColorCommand &row, const CommandCall &call)
    {
        int32_t view = ViewType::None;
        if (row.view != ViewType::None && call.window)
            call.window->get_ViewType(&view);
        return row.target == OfClick || (row.view != ViewType::None ? view == row.view : row.isForMasters == selection::isAmongMasters());
    }
};

class KCommand_ColorSchemeDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const auto shown = selection::slide();
        const bool colors = call.id != CmdCustomThemeFonts;
        // The dialog starts from what the slide shows, under a free name, and works on this very
        // set; the step opens only once it is confirmed.
        ThemeSet set = colors ? colorsOf(shown.get()) : fontsOf(shown.get());
        set.name = freeSetName(colors);
        if (runDialog(colors ? ThemeColorsDialog : ThemeFontsDialog, nullptr, &set) != DialogConfirmed)
            return S_FALSE;
        return call.change(colors ? kColors : kFonts, [&] { return chooseThemeSet(set); });
    }
};

}

HRESULT chooseThemeSet(const ThemeSet &set)
{
    return apply(set, OfClick);
}

static KCommand_SelColorScheme schemes(kCommands, NeedsChange | NeedsPage);
// Of these only CustomThemeFonts leads to fonts; run() opens the dialog for colours for any other
// id.
static KCommand_ColorSchemeDlg dialogs({ "EditColorSchemes", "CustomThemeColors", "CustomThemeFonts" }, NeedsChange | NeedsPage);
