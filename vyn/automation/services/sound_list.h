#pragma once
#include "core/base/core_object.h"

/// The sounds that come with the program.
IKCoreObject *createBuiltInSounds(IKCoreObject *parent);
