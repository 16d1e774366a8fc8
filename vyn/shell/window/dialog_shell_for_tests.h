/*
 * Answers the shell service's calls for tests by passing dialogs and message boxes on to the
 * program's own functions, without a parent window.
 */
#pragma once
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/base/strings.h"
#include "core/layer/shell_service.h"

/// Opens the program's own dialogs.
struct DialogShell final : zbase::KNonAddRefReleaseUnknown<IKShellService> {
    // Other interfaces get null and E_NOINTERFACE; no reference is counted for those handed out.
    HRESULT QueryInterface(const GUID &id, void **out) override
    {
        *out = id == iidOf<IKShellService>() || id == iidOf<IUnknown>() ? this : nullptr;
        return *out ? S_OK : E_NOINTERFACE;
    }
    HRESULT NewDialog(int id, IUnknown *object, IUnknown *environment, IGeneralEvent *event, void *data, IShellDialog **out) override
    {
        return KxShellDialogFactory::newDialog(id, nullptr, object, environment, event, data, out);
    }
    int MessageBoxA(const WCHAR *text, const WCHAR *, uint32_t flags) override { return zMessageBox(nullptr, toQString(text), {}, flags); }
    // Answers as if the user had cancelled, and leaves the output map untouched.
    int InputBox(int, IROStringsMap *, IROStringsMap **, IUnknown *, void *) override { return DialogCancelled; }
};
