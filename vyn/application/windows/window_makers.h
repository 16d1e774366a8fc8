#pragma once
#include "core/base/types.h"

class KVApplication;
class KVPresentation;
struct IKVynMainWindow;
namespace vynoldapi {
struct DocumentWindow;
}

/// Makes the windows of application and documents. Whoever shows documents registers it at start; without it documents
/// open and close without windows, as in tests.
struct WindowMakers {
    /// Each with one reference for the caller, not yet in any collection.
    HRESULT (*mainWindow)(KVApplication *application, IKVynMainWindow **out) = nullptr;
    HRESULT (*documentWindow)(KVPresentation *presentation, vynoldapi::DocumentWindow **out) = nullptr;
};
WindowMakers &windowMakers();
