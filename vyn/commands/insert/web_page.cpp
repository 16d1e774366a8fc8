// Pages of the web on slides.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/view/web_view.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/media/web_page.h"
#include "vyn/commands/dispatch/areas.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/slides/slide_base.h"

namespace {

class KCommand_WebPage final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        static const NamedText step { "vyn_vynuil", "Insert Web Page", "VyWEBPAGE" };
        ChosenWebPage chosen;
        const auto page = selection::page();
        if (!page || runDialog(WebPageDialog, nullptr, &chosen) != DialogConfirmed || chosen.address.isEmpty())
            return S_FALSE;
        zbase::tv_stdptr<vynoldapi::Shape> added;
        auto *presentation = static_cast<KVPresentation *>(call.window->GetPresentation());
        const HRESULT result = call.change(step, [&] { return insertWebPage(presentation, page.get(), chosen.address, chosen.picture, added.put()); });
        return SUCCEEDED(result) ? added->Select(KVariant(true)) : result;
    }
    void tell(const CommandCall &, ICommandItem &item) override { item.setVisible(KxWebViewContainer::isAvailable()); }
};

}

CommandRows webPageCommands()
{
    static KCommand_WebPage command(NeedsChange | NeedsPage);
    return { { CommandRow::Document, CmdWebPage, { StateVisible, StateEnabled }, &command } };
}
