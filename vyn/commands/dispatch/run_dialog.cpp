/*
 * Asks the application's shell service to build the dialog, hands the object and user data
 * through, and blocks in ShowModal() until it closes.
 */
#include "vyn/commands/dispatch/run_dialog.h"

#include "core/app/dialog/shell_dialog.h"
#include "core/layer/shell_service.h"
#include "vyn/application/application.h"

int runDialog(int id, IUnknown *object, void *userData)
{
    const auto shell = KVApplication::getInstance()->shellService();
    zbase::tv_stdptr<IShellDialog> dialog;
    if (!shell || FAILED(shell->NewDialog(id, object, nullptr, nullptr, userData, dialog.put())) || !dialog)
        return 0;
    return dialog->ShowModal();
}
