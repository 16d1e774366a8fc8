#pragma once
#include "vyn/commands/dispatch/command_dispatcher.h"

enum ViewDialog : int { ZoomDialog = 0x800C, GridDialog = 0x800F };
/// Its object is the view, or the presentation.
HRESULT showViewDialog(ViewDialog id, IUnknown *object);

/// Which view of its document a window shows.
CommandRows viewTypeCommands();
/// Rulers, grid, guides, comments, task panes, full screen.
CommandRows viewOptionCommands();
/// The box with zooms, and the dialog.
CommandRows zoomCommands();
