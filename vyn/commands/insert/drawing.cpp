#include "core/layer/input.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/active_window.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/model/slides/slide_base.h"

namespace {

/// The pane of the slide knows how to do it. Somebody who has just chosen a slide in the list means that slide.
class KCommand_OnSlide final : public CommandHandler {
    using CommandHandler::CommandHandler;
    static KVPane *slidePane()
    {
        KVDocumentWindow *window = getActiveDocumentWindow();
        IKVynViewPage *page = window && selection::slide() ? window->GetActiveViewPage() : nullptr;
        auto *pane = page ? static_cast<KVPane *>(page->GetMainView()) : nullptr;
        const bool showsSlide = pane && (pane->GetKind() == SlideView || pane->GetKind() == MasterView);
        return showsSlide && pane != window->activePane() ? pane : nullptr;
    }
    HRESULT run(const CommandCall &call) override
    {
        KVPane *pane = slidePane();
        if (!pane)
            return E_FAIL;
        const int kind = pane->GetKind();
        goOnIn(pane);
        const HRESULT result = pane->Exec(nullptr, call.id, call.option, call.arguments);
        // A dialog may have given the keys back to the list.
        if (KVPane *still = getActiveDocumentWindow() ? getActiveDocumentWindow()->findPaneByKind(kind) : nullptr)
            goOnIn(still);
        return result;
    }
    void tell(const CommandCall &call, ICommandItem &item) override
    {
        // Between two slides none is active, but one is shown.
        ZVALUE enabled = slidePane() && selection::slides().empty() && selection::mayChange();
        if (KVPane *pane = enabled ? nullptr : slidePane()) {
            for (const uint32_t kind : { StateRefresh, StateEnabled, StateEnd })
                pane->Get(nullptr, stateCode(kind, call.id), nullptr, kind == StateEnabled ? &enabled : nullptr);
        }
        item.setEnabled(enabled);
    }
};

}

static KCommand_OnSlide draw({ "InsertWordArt", "InsertLine", "InsertArrow", "InsertRectangle", "InsertOval", "InsertTextboxHorizontal", "InsertTextboxVertical",
    "InsertPictureFromFile", "DynamicShape" });
