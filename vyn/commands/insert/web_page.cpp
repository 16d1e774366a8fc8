// Pages of the web on slides.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/view/web_view.h"
#include "core/base/variant.h"
#include "core/layer/command_ids.h"
#include "core/runtime/downloads.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/automation/shapes/media/web_page.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/run_dialog.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/slides/slide_base.h"

namespace {

/// Pages that people choose, and those of services whose address somebody set.
class KCommand_WebPage final : public CommandHandler {
    using CommandHandler::CommandHandler;
    // Maps a command to the key of its service, such as CmdInsertCard to "card", and asks the
    // domain manager for the address. CmdWebPage has no service and gives an empty address, as
    // people enter theirs in the dialog.
    static QUrl addressOf(uint32_t id)
    {
        const char *service = id == CmdInsertWebExtension ? "chartshow" : id == CmdInsert3DPresentation ? "3dpresentation" : id == CmdInsertCard ? "card" : nullptr;
        return service ? QUrl(KDomainMgr::getInstance()->getDomainUrl(QLatin1String(service))) : QUrl();
    }
    HRESULT run(const CommandCall &call) override
    {
        static const NamedText insertPage { "Insert Web Page" },
            insertExtension { "Insert WebExtension" };
        const bool isExtension = call.id == CmdInsertWebExtension;
        // There are two names of steps only: 3D presentations and cards are recorded as "Insert
        // Web Page", too.
        const NamedText &step = isExtension ? insertExtension : insertPage;
        ChosenWebPage chosen { addressOf(call.id), {} };
        const auto page = selection::page();
        if (call.id != CmdWebPage && chosen.address.isEmpty())
            return E_FAIL; // nobody said where the service is
        // The order matters: without a page no dialog opens, and extensions skip it altogether.
        // The address is tested last, because the dialog may leave it empty. Nothing is inserted
        // in these cases, hence S_FALSE.
        if (!page || (!isExtension && runDialog(WebPageDialog, nullptr, &chosen) != DialogConfirmed) || chosen.address.isEmpty())
            return S_FALSE;
        zbase::tv_stdptr<vynoldapi::Shape> added;
        auto *presentation = dynamic_cast<KVPresentation *>(call.window->GetPresentation());
        const HRESULT result = call.change(step, [&] { return insertWebPage(presentation, page.get(), chosen.address, chosen.picture, added.put()); });
        // The new shape is selected only after the change has succeeded; from then on the result
        // of Select is that of the command.
        return SUCCEEDED(result) ? added->Select(KVariant(true)) : result;
    }
    // A service without an address is not offered, so that run doesn't end in its E_FAIL for want
    // of one.
    bool isOffered(ULONG id) const override { return KxWebViewContainer::isAvailable() && (id == CmdWebPage || !addressOf(id).isEmpty()); }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Not among slides only, nor on paper.
        IKVynView *view = selection::view();
        // In the master view only pages that people choose themselves are enabled, not those of
        // services.
        item.setEnabled(view && isOffered(call.id) && (view->GetKind() <= OutlineView || (call.id == CmdWebPage && view->GetKind() == MasterView)));
    }
};

}

static KCommand_WebPage command({ "WebPage", "InsertWebExtension", "Insert3DPresentation", "InsertCard" }, NeedsChange | NeedsPage);
