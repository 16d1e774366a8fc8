#pragma once
#include "core/app/taskpane/core_task_panes.h"

namespace vynoldapi {
struct TaskPane;
}

/// What scripts see of the panes beside a document.
HRESULT createTaskPanes(IKCoreObject *parent, IKTaskPanes *panes, IKCoreObject **out);
/// Modules ask it for the IKTaskPane.
vynoldapi::TaskPane *createTaskPane(IKCoreObject *parent, IKTaskPane *pane);
