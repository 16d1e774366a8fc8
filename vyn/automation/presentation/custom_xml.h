#pragma once
#include "core/base/types.h"

class KVPresentation;
namespace oldapi {
struct CustomXMLParts;
}

/// The parts of markup that other programs keep in the file.
HRESULT createCustomXmlParts(KVPresentation *presentation, oldapi::CustomXMLParts **out);
