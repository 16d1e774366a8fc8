/*
 * Finds a main window of a wanted kind, trying the active one first, and makes a new one when none
 * fits. Making goes through a function that is registered elsewhere. A new window enters two
 * lists, this one and that of all windows of the application.
 */
#include "vyn/application/collections/main_windows.h"

#include "core/runtime/log.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/window_makers.h"

KVMainWindows::KVMainWindows(KVApplication *application)
    : m_owner(application)
{
}

IKVynMainWindow *KVMainWindows::activeWindow() const
{
    // The one whose document was used last.
    const KVAppWindows *shown = m_owner->appWindows();
    vynoldapi::DocumentWindow *document = shown ? shown->frontWindow() : nullptr;
    auto *used = document ? static_cast<IKVynMainWindow *>(document->GetMainWindow()) : nullptr;
    // Reads as (used || empty) ? used : first, so front() isn't called on an empty list.
    return used || m_items.empty() ? used : static_cast<IKVynMainWindow *>(m_items.front());
}

static bool fits(IKVynMainWindow *window, int kind)
{
    if (!window || window->GetKind() != kind)
        return false;
    // Only frame windows are asked whether they hold windows already; other kinds fit however full
    // they are.
    return kind != IKVynMainWindow::FrameWindow || !window->windows() || !window->windows()->GetCount();
}

HRESULT KVMainWindows::RequireMainWindow(int kind, IKVynMainWindow **out)
{
    const PerfProxy::KEnvState measured("KVMainWindows::RequireMainWindow");
    IKVynMainWindow *found = fits(activeWindow(), kind) ? activeWindow() : nullptr;
    for (uint32_t i = 0; i < GetCount() && !found; ++i)
        found = fits(itemAt(i), kind) ? itemAt(i) : nullptr;
    if (!found)
        return NewMainWindow(kind, out);
    // activeWindow adds no reference, so the caller gets its own here.
    found->AddRef();
    *out = found;
    return S_OK;
}

HRESULT KVMainWindows::NewMainWindow(int kind, IKVynMainWindow **out)
{
    if (!windowMakers().mainWindow)
        return E_FAIL;
    constexpr int AlwaysAtStart = 2;
    IKSettings *settings = m_owner->settings();
    // Done before the window is made, so that it can find the setting in place.
    if (settings && settings->number(Setting::ShowStartUpTaskPane) == AlwaysAtStart)
        settings->SetValue(Setting::ShowTaskPane, AlwaysAtStart);
    const HRESULT hr = windowMakers().mainWindow(m_owner, out);
    if (FAILED(hr))
        return hr;
    (*out)->SetKind(kind);
    addItem(*out);
    m_owner->globalWindows()->addItem(*out);
    return S_OK;
}
