#pragma once
#include "core/base/core_object.h"

/// Layouts, designs, animation schemes, sounds and effects, in the groups in which panes offer them.
IKCoreObject *createGroupHelper(IKCoreObject *parent);
