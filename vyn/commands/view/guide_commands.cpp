// The menu of a guide.
#include "core/app/gallery/colors.h"
#include "core/drawing/command_color.h"
#include "core/layer/command_ids.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/model/document/presentation.h"
#include "vyn/view/guides/guide_lines.h"

#include <algorithm>
#include <functional>

namespace {

KVynGuideLines *guides()
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    return presentation ? KVynGuideLines::of(presentation->coreDocument()) : nullptr;
}

/// Null without one that was pointed at.
const KGuideLine *currentGuide()
{
    const KVynGuideLines *all = guides();
    // A negative index means that none was pointed at. The pointer leads into the vector of
    // guides, so it must not be kept over a change to that vector.
    return all && all->GetCurrentGuide() >= 0 ? &all->guides()[size_t(all->GetCurrentGuide())] : nullptr;
}

/// They are no part of the undo steps.
HRESULT changeGuides(const std::function<void(KVynGuideLines *)> &change)
{
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!presentation)
        return E_FAIL;
    // The change comes first, then the mark on the document, then the news to the application. The
    // mark is set whatever the callback did, so commands with nothing to do must return before
    // they call this.
    change(KVynGuideLines::of(presentation->coreDocument()));
    presentation->documentEdited(false);
    KVApplication::getInstance()->firePresentationsChanged();
    return S_OK;
}

class KCommand_NewGuides final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // With hidden guides the command only shows them and leaves the presentation unmarked;
        // running it again adds the guide.
        KVApplication *program = KVApplication::getInstance();
        // Nobody would see a new one among hidden guides.
        if (!program->settings()->number(Setting::ShowGuideLine))
            return program->put_ShowGuideLines(oldapi::ZavTriState(VARIANT_TRUE));
        return changeGuides([&](KVynGuideLines *all) { all->AddNewGuide(call.id == CmdNewVerticalGuides); });
    }
};

class KCommand_DeleteGuides final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        // Takes the guide that was pointed at. Without one, or with a locked one, the answer is
        // S_FALSE and nothing is marked as edited.
        if (call.id == CmdDeleteGuides)
            return !currentGuide() || currentGuide()->locked ? S_FALSE : changeGuides([](KVynGuideLines *all) { all->RemoveGuide(all->GetCurrentGuide()); });
        // Compares with the command that spares a guide: a vertical one stays under
        // CmdDeleteHorGuides and goes under the other two. Locked ones stay under all three.
        const auto goes = [&](const KGuideLine &guide) {
            return !guide.locked && call.id != (guide.vertical ? CmdDeleteHorGuides : CmdDeleteVerGuides);
        };
        const std::vector<KGuideLine> &now = guides()->guides();
        if (std::none_of(now.begin(), now.end(), goes))
            return S_FALSE; // and the presentation counts as saved as before
        return changeGuides([&](KVynGuideLines *all) {
            // Backwards, since a removal moves the later ones down: when guide 1 of 0, 1 and 2
            // goes, the old 2 stands at 1 and has been visited already.
            for (int i = int(all->guides().size()) - 1; i >= 0; --i) {
                if (goes(all->guides()[size_t(i)]))
                    all->RemoveGuide(i);
            }
        });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const KGuideLine *guide = currentGuide();
        // Just the command for a single guide depends on the one pointed at. The others stay
        // enabled and return S_FALSE when nothing is to go.
        item.setEnabled(call.id != CmdDeleteGuides || (guide && !guide->locked));
    }
};

/// Two entries of a menu, of which one is seen.
class KCommand_LockGuides final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        return !currentGuide() ? E_FAIL : changeGuides([&](KVynGuideLines *all) {
            all->SetGuideLocked(all->GetCurrentGuide(), call.id == CmdLockGuides);
        });
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const KGuideLine *guide = currentGuide();
        // A locked guide shows CmdUnLockGuides, an unlocked one CmdLockGuides. Without a guide
        // neither is seen.
        item.setVisible(guide && guide->locked == (call.id == CmdUnLockGuides));
        item.setEnabled(guide);
    }
};

/// Of the guide that was pointed at.
class KCommand_GuidesColor final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        const auto color = uint32_t(call.number(StateValue, 0));
        // Two refusals in one: no guide gives E_FAIL, and a guide with the value 0 gives
        // E_INVALIDARG. 0 is also what tell reports when there is no guide.
        if (!currentGuide() || !color)
            return currentGuide() ? E_INVALIDARG : E_FAIL;
        // Compared after the conversion, so the resulting colour counts and not the number that
        // was sent.
        const QColor chosen = KThemeColorItem(drawing::fromCommandColor(color)).toQColor();
        if (chosen == currentGuide()->color)
            return S_FALSE; // and the presentation counts as saved as before
        return changeGuides([&](KVynGuideLines *all) { all->SetGuideColor(all->GetCurrentGuide(), chosen); });
    }
    void tell(const CommandCall &, ICommandItem &item) override
    {
        const KGuideLine *guide = currentGuide();
        item.setEnabled(guide);
        item.setValue(guide ? int(drawing::commandValue(guide->color.rgb())) : 0);
    }
};

}

static KCommand_NewGuides add({ "NewHorizontalGuides", "NewVerticalGuides" }, NeedsChange);
static KCommand_DeleteGuides removal({ "DeleteGuides", "DeleteVerGuides", "DeleteHorGuides", "DeleteAllGuides" }, NeedsChange);
static KCommand_LockGuides lock({ "LockGuides", "UnLockGuides" }, NeedsChange);
static KCommand_GuidesColor color({ "GuidesColor" }, NeedsChange);
