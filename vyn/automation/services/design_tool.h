#pragma once
#include "core/base/core_object.h"

/// Gives slides of the presentation in front other designs.
IKCoreObject *createDesignTool(IKCoreObject *parent);
