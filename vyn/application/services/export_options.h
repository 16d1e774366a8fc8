#pragma once
#include "core/base/core_object.h"

struct IKSettings;

// What readers of exported documents may do. The choice stands in the program's settings and holds for every export.
HRESULT createPdfExportOptions(IKSettings *settings, IKCoreObject **out);
HRESULT createOfdExportOptions(IKSettings *settings, IKCoreObject **out);
