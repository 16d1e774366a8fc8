#pragma once
// Objects of documents by the ids of their classes, for whoever knows nothing else of them.
#include "core/base/unknown.h"

struct IKDataLayer;

namespace documentClass {
constexpr char Presentation[] = "1804C2BB-DAC6-4388-90E2-E12E6D74CE50", ColorSchemePool[] = "F57EED0C-2A07-4606-995F-4037FF4F4F3F",
               CanvasTool[] = "1E2FEA72-F049-4ADF-8758-F5541CFB09BE";
}

/// data: what a new presentation keeps its records in; the others need none. E_FAIL for classes that don't exist.
HRESULT createDocumentObject(const GUID &classId, const GUID &interfaceId, void **out, IKDataLayer *data = nullptr);
