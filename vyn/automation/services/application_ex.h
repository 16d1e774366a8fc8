#pragma once
#include "core/base/core_object.h"

class KVApplication;

/// Switches and notes that add-ins share; one for the whole run.
IKCoreObject *createApplicationEx(KVApplication *application);
