#pragma once
#include "core/base/types.h"

class KVPresentation;
namespace vynoldapi {
struct Securities;
}

/// Finds what a presentation tells beyond its slides: hidden things, notes, links, properties, macros.
HRESULT createInspector(KVPresentation *presentation, vynoldapi::Securities **out);
