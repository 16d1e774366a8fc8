#pragma once
// Add-ins that files have on slides: pages from a shop, which run in other programs. Here people see their last picture.
#include "core/paint/variant_image.h"
#include "core/store/raw_parts.h"

namespace drawing {

class AbstractShape;

/// What the file says of the shape's add-in; null for all other shapes.
const zav::RawParts::Part *addInOf(const AbstractShape *shape);
/// What the add-in looked like when somebody saw it last. Null where the file has no such picture.
zpt::VariantImage snapshotOfAddIn(const AbstractShape *shape);

}
