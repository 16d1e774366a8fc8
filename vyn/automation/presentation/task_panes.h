#pragma once
#include "core/app/taskpane/core_task_panes.h"

/// What scripts see of the panes beside a document.
HRESULT createTaskPanes(IKCoreObject *parent, IKTaskPanes *panes, IKCoreObject **out);
