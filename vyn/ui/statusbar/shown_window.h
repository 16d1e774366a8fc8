#pragma once
#include "core/app/command/command.h"
#include "core/app/window/main_window.h"
#include "core/layer/application.h"

/// The document window that people see where a command's button stands; null without a document.
inline IKWindow *shownWindow(const KCommand *command)
{
    const KxMainWindow *host = command->mainWindow();
    IKMainWindow *core = host ? host->coreMainWindow() : nullptr;
    return core && host->currentDocumentWindow() ? core->activeWindow() : nullptr;
}
