#pragma once
// What lies above the windows and works in them, registered when the program starts. Makers that are null leave their
// part out.
#include "core/base/types.h"

struct ICommandDispatcherEx;
struct IKApplication;

/// Tables of commands beside those of the pages 0 to 8.
enum CommandTable { MainWindowCommands = -1, DocumentWindowCommands = -2, PaneCommands = -3 };

struct WindowTools {
    /// A dispatcher with the commands of a CommandTable or ViewPage; out with a reference. The kind counts for panes.
    HRESULT (*commandDispatcher)
    (IKApplication *application, int table, int paneKind, ICommandDispatcherEx **out) = nullptr;

    static WindowTools &get();
};
