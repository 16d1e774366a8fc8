#pragma once
#include "core/base/core_object.h"

/// The way into the program's core: starts and ends everything below the windows.
struct IKCoreGlobalEntry : IKCoreObject {
    virtual HRESULT Initialize() = 0;
    /// Documents that are still open go unsaved.
    virtual HRESULT Terminate() = 0;
};
Z_NAMED_IID(IKCoreGlobalEntry)

/// One for the process; never counted.
IKCoreGlobalEntry *TVGetCoreGlobalEntry();
