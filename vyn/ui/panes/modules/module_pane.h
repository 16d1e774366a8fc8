#pragma once
// Panes beside the document that modules of other programs fill.
#include <QString>

struct IKTaskPane;
class KxMainWindow;

/// Empty and hidden. Its object (GetEnvParam) is an IShellBaseCtrl: `widget()` takes a layout, `_Handle()` the window of another program.
/// The same number gives the same pane again, by its new name. No reference added.
IKTaskPane *requireModulePane(KxMainWindow *window, int number, const QString &title);
