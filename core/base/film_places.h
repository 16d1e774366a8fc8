#pragma once
#include "core/base/byte_source.h"

namespace zbase {

/// The film without the place where it was taken: phones note it beside the pictures, and nobody sees it. Itself where it says none.
ByteSourcePtr withoutPlaces(const ByteSourcePtr &film);

}
