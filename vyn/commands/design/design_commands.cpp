#include "vyn/commands/design/design_commands.h"

#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/commands/design/masters.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"

#include <set>

static const NamedText kStep { "vyn_vynuil", "Design Template", "VyDESIGNTEMPLATE" };

static KPresentation *presentation()
{
    return dynamic_cast<KPresentation *>(selection::presentation());
}

static bool amongMasters()
{
    const auto shown = selection::slide();
    return shown && shown->isMasterKind();
}

static int countDesigns()
{
    int count = 0;
    if (KPresentation *own = presentation())
        own->designs()->getCount(&count);
    return count;
}

/// Slides, or the masters behind what is selected among masters.
static std::vector<ISlideBase *> selectedPages()
{
    if (amongMasters())
        return selectedMasters();
    const std::vector<ISlide *> slides = selection::slides();
    return { slides.begin(), slides.end() };
}

HRESULT chooseDesign(IMaster *design)
{
    const std::vector<ISlideBase *> pages = selectedPages();
    constexpr DesignUse SeveralSlides { DesignUse::Given, kDesignForSelection.also | DesignUse::DropOwnThemes };
    const DesignUse use = amongMasters() ? (pages.empty() ? kDesignAdded : kDesignInPlaceOfMasters)
        : pages.empty() || (pages.size() == 1 && countDesigns() == 1) ? kDesignForAll
        : pages.size() == 1                                           ? kDesignForMasters
                                                                      : SeveralSlides;
    return applyDesign(presentation(), design, use, pages);
}

int chosenDesign()
{
    std::set<IMaster *> designs;
    for (ISlideBase *page : selectedPages())
        designs.insert(masterOf(page));
    KPresentation *own = presentation();
    for (int i = 0; IMaster *master = own && designs.size() == 1 ? own->designs()->masterItem(i) : nullptr; ++i) {
        if (designs.count(master))
            return i << 16 | KVDesignTemplatePool::UsedHere;
    }
    return -1;
}

namespace {

/// The commands that name a use themselves.
struct DesignCommand {
    ULONG id;
    DesignUse use;
    bool isForMasters; ///< else for slides
};
constexpr DesignCommand kCommands[] = {
    { CmdDesignApplyMaster, kDesignForMasters, false },
    { CmdDesignApplySelect, kDesignForSelection, false },
    { CmdDesignApplyAll, kDesignForAllAlone, false },
    { CmdDesignReplaceAll, kDesignForAllAlone, true },
    { CmdDesignReplaceSelect, kDesignInPlaceOfMasters, true },
    { CmdAddDesign, kDesignAdded, true },
};

class KCommand_Design final : public CommandHandler {
    using CommandHandler::CommandHandler;

public:
    KCommand_Design()
        : CommandHandler(NeedsChange | NeedsPage)
    {
    }

private:
    static const DesignCommand *rowOf(ULONG id)
    {
        const auto row = std::find_if(std::begin(kCommands), std::end(kCommands), [=](const DesignCommand &one) { return one.id == id; });
        return row == std::end(kCommands) ? nullptr : row;
    }
    HRESULT run(const CommandCall &call) override
    {
        const int number = call.number(StateIndex, call.number(StateValue, -1));
        if (number < 0)
            return S_FALSE;
        const DesignCommand *row = rowOf(call.id);
        if (row && row->isForMasters != amongMasters())
            return E_FAIL;
        // Read before the step, which runs no files.
        IMaster *design = designAt(presentation(), number);
        if (!design)
            return E_FAIL;
        const HRESULT hr = call.change(kStep, [&] { return row ? applyDesign(presentation(), design, row->use, selectedPages()) : chooseDesign(design); });
        if (KVDesignTemplate *source = KVDesignTemplatePool::instance().templateAt(number)) {
            if (SUCCEEDED(hr) && !call.preview)
                KVDesignTemplatePool::instance().AddRecent(source);
            source->release();
        }
        return hr;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        const DesignCommand *row = rowOf(call.id);
        if (!row)
            return item.setValue(ZVALUE(chosenDesign()));
        const bool isHere = row->isForMasters == amongMasters();
        const bool needsSeveral = call.id == CmdDesignApplyMaster || call.id == CmdDesignReplaceSelect;
        item.setVisible(isHere && (!needsSeveral || countDesigns() > 1));
        item.setEnabled(isHere);
    }
};

}

CommandRows designCommands()
{
    static KCommand_Design handler;
    CommandRows rows { { CommandRow::Document, CmdSelDesign, { StateEnabled, { StateValue, NoValue } }, &handler } };
    for (const DesignCommand &command : kCommands)
        rows.push_back({ CommandRow::Document, command.id, { StateVisible, StateEnabled }, &handler });
    return rows;
}
