#pragma once
#include "core/base/com_object.h"
#include "core/base/core_object.h"
#include "core/base/ptr.h"

#include <utility>
#include <vector>

class KVApplication;

template <class Object> IKCoreObject *makeService(IKCoreObject *parent)
{
    auto *object = zbase::KComObject<Object>::create();
    object->_Create(parent->GetApplication(), parent);
    return object;
}

/// Made for the first who asked, and the same for all others.
using KeptServices = std::vector<std::pair<GUID, zbase::tv_stdptr<IKCoreObject>>>;

/// By the id of its interface; with a reference. E_NOINTERFACE when the program offers nothing under it.
HRESULT findService(KVApplication *application, GUID id, KeptServices &kept, void **out);
