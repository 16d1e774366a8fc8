#pragma once
#include "core/base/core_object.h"

class KVApplication;

/// By the id of its interface; with a reference. E_NOINTERFACE when the program offers nothing under it.
HRESULT findService(KVApplication *application, const GUID &id, IKCoreObject **out);
