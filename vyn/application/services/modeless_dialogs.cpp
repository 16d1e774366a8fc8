/*
 * Opens dialogs that stay beside the documents and keeps track of their order. Each dialog reports
 * through an event object, which passes activation and closing on to the list; the list itself
 * only borrows its pointers, so an entry has to go when its dialog closes.
 */
#include "vyn/application/services/modeless_dialogs.h"

#include "core/layer/shell_service.h"
#include "vyn/application/application.h"

/// Leads from one dialog to the list that it stands in. Windows may outlive the program's core.
class KVDialogEvent : public IGeneralEvent {
    Z_MAP_BEGIN(KVDialogEvent)
    Z_ITEM(IGeneralEvent)
    Z_MAP_END
public:
    KVDialogEvent(KModelessDialogs *owner, const std::shared_ptr<char> &life)
        : m_owner(owner)
        , m_life(life)
    {
    }
    void setDialog(IShellDialog *dialog) { m_dialog = dialog; }
    HRESULT OnEvent(ULONG code, ZVALUE, ZVALUE) override
    {
        // The life token is checked before the owner is touched, since a dialog may still report
        // after the list is destroyed. Events that arrive before setDialog are ignored.
        if (m_dialog && !m_life.expired())
            m_owner->hear(m_dialog, code);
        return S_OK;
    }

private:
    KModelessDialogs *const m_owner;
    const std::weak_ptr<char> m_life; ///< the owner's
    IShellDialog *m_dialog = nullptr;
};

zbase::tv_stdptr<IKShellService> shellFor(KVApplication *program)
{
    int32_t alerts = 0;
    program->get_StateWord(&alerts);
    // Alerts are on only while the shell is fetched; then the script's own state is put back.
    program->put_StateWord(KVApplication::AllAlerts);
    const auto shell = program->shellService();
    program->put_StateWord(alerts);
    return shell;
}

HRESULT KModelessDialogs::show(int id, void *userData)
{
    const auto shell = shellFor(m_application); // they wait for nobody
    const auto event = zbase::adoptPtr<KVDialogEvent>(zbase::KComObject<KVDialogEvent>::create(this, m_life));
    zbase::tv_stdptr<IShellDialog> dialog;
    const HRESULT hr = shell ? shell->NewDialog(id, nullptr, nullptr, event.get(), userData, dialog.put()) : E_FAIL;
    if (FAILED(hr))
        return hr;
    event->setDialog(dialog.get());
    // An already listed dialog may come back from NewDialog; it must not be entered twice.
    if (std::find(m_open.begin(), m_open.end(), dialog.get()) == m_open.end())
        m_open.push_back(dialog.get());
    const HRESULT shown = dialog->Set_Visible(1);
    return shown == S_OK ? dialog->Activate() : shown;
}

void KModelessDialogs::hear(IShellDialog *dialog, ULONG event)
{
    const auto found = std::find(m_open.begin(), m_open.end(), dialog);
    if (found == m_open.end() || m_isBroadcasting)
        return;
    // The activated dialog moves to the end and the others keep their order: of a, b, c,
    // activating a gives b, c, a.
    if (event == DialogActivated)
        std::rotate(found, found + 1, m_open.end());
    else if (event == DialogClosed)
        m_open.erase(found);
}

void KModelessDialogs::setModelessDialogsVisible(bool visible)
{
    // Showing dialogs can activate them, and those events would reorder the list, so hear ignores
    // events meanwhile.
    m_isBroadcasting = true;
    const std::vector<IShellDialog *> all = m_open;
    for (IShellDialog *dialog : all)
        dialog->Set_Visible(visible);
    m_isBroadcasting = false;
}
