/*
 * Sets and reports the zoom of a pane, by a chosen percentage, in steps of ten or through a
 * dialog. The commands find their pane through the window in the call, and without a pane they
 * fail or disable their item. The combo box uses one number for both percentages and fitting, so
 * its reading and writing must agree on the special value. The function that opens view dialogs
 * also lives here and serves the grid dialog too.
 */
#include "core/app/dialog/shell_dialog.h"
#include "core/base/parameters.h"
#include "core/layer/command_ids.h"
#include "core/layer/shell_service.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/api/interfaces/document_window.h"
#include "vyn/api/interfaces/panes.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/commands/dispatch/command_handler.h"
#include "vyn/commands/view/view_types.h"

namespace {

// Shares one number with the percentages, so it must stay outside the valid ones, which are above
// 0.
constexpr int FitToWindow = -1;

KVPane *paneOf(const CommandCall &call)
{
    return shownPane(call.window.get());
}

class KCommand_ComboZoom final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KVPane *pane = paneOf(call);
        const int percent = call.number(StateValue, 100);
        if (!pane)
            return E_FAIL;
        // Refuses 0 and all negative numbers except the one that means fitting.
        if (percent <= 0 && percent != FitToWindow)
            return E_INVALIDARG;
        return percent == FitToWindow && canFit(pane) ? pane->SetFit(1) : pane->SetZoomPercent(percent);
    }

    void tell(const CommandCall &call, ICommandItem &item) override
    {
        float percent = 100;
        int fits = 0;
        KVPane *pane = paneOf(call);
        // The fraction is cut off and not rounded: 66.7 is shown as 66.
        if (pane && SUCCEEDED(pane->GetZoom(&percent)))
            item.setValue(SUCCEEDED(pane->GetFitFlag(&fits)) && fits ? FitToWindow : int(percent));
    }

    HRESULT GetStrings(ULONG, void *, IKApplication *, ICommandItem *item) override
    {
        // No call is passed in here, so one is made for the present place to find the pane.
        KVPane *pane = paneOf(CommandCall::here(CmdZoomCombo));
        m_choices.clear();
        for (const int percent : { 400, 300, 200, 150, 100, 75, 66, 50, 33, 25 }) {
            // Percentages above the pane's limit are left out: with a maximum of 200 the list
            // starts at 200.
            if (pane && percent <= pane->GetMaxZoom())
                m_choices.addString(QStringLiteral("%1 %").arg(percent));
        }
        if (pane && canFit(pane))
            m_choices.addString(NamedText("Fit").text());
        // The item gets a pointer to the list, which is why the list is a member and is refilled
        // each time.
        item->setStringList(&m_choices);
        return S_OK;
    }

    static bool canFit(IKPaneInfo *pane) { return pane->GetZoomMode() == OwnOrFittingZoom; }
    KROStringsImpl m_choices;
};

/// To the next whole ten percent, or back to what suits most windows.
class KCommand_GrowZoom final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        IKPaneInfo *pane = paneOf(call);
        float now = 100;
        if (!pane || FAILED(pane->GetZoom(&now)))
            return E_FAIL;
        // At 66, tens is 60 and above is 70, so growing gives 70 and shrinking 60. At 70 both are
        // 70, which gives 80 and 60.
        const int tens = int(now) / 10 * 10, above = int(now) == tens ? tens : tens + 10;
        const int wanted = call.id == CmdResetZoom ? 70 : call.id == CmdGrowZoom ? tens + 10 : above - 10;
        const int percent = qBound(pane->GetMinZoom(), wanted, pane->GetMaxZoom());
        // At a limit the bounded value equals the present one, and S_FALSE reports that nothing
        // changed.
        return percent == qRound(now) ? S_FALSE : pane->SetZoomPercent(percent);
    }
    void tell(const CommandCall &call, ICommandItem &item) override { item.setEnabled(paneOf(call)); }
};

class KCommand_ZoomDlg final : public CommandHandler {
    using CommandHandler::CommandHandler;
    HRESULT run(const CommandCall &call) override
    {
        KVPane *pane = paneOf(call);
        return pane ? showViewDialog(ZoomDialog, static_cast<IKVynView *>(pane)) : E_FAIL;
    }
    void tell(const CommandCall &call, ICommandItem &item) override { item.setEnabled(paneOf(call)); }
};

}

HRESULT showViewDialog(ViewDialog id, IUnknown *object)
{
    const auto shell = zbase::queryInterface<IKShellService>(KVApplication::getInstance()->shellApplication());
    zbase::tv_stdptr<IShellDialog> dialog;
    const HRESULT hr = shell ? shell->NewDialog(id, object, nullptr, nullptr, nullptr, dialog.put()) : E_FAIL;
    // The result tells only whether the dialog could be made, not how people closed it.
    if (SUCCEEDED(hr))
        dialog->ShowModal();
    return hr;
}

static KCommand_ZoomDlg dialog({ "Zoom" });
static KCommand_ComboZoom box({ "ZoomCombo" });
static KCommand_GrowZoom step({ "GrowZoom", "ShrinkZoom", "ResetZoom" });
