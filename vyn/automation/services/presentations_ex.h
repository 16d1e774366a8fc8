#pragma once
#include "core/base/core_object.h"

/// Further ways to open presentations.
IKCoreObject *createPresentationsEx(IKCoreObject *parent);
