#pragma once
#include "core/base/core_object.h"

/// Layouts and animation schemes by name.
IKCoreObject *createLayoutCatalogue(IKCoreObject *parent);
