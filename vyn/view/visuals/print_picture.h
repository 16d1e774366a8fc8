#pragma once
#include "core/paint/variant_image.h"

#include <memory>

namespace drawing {
class AbstractShape;
}

// Programs leave a finer picture of their objects beside the content, for paper.
constexpr char kPrintPicture[] = "\3EPRINT", kOtherPrintPicture[] = "\3PRINT";

/// Null when the shape holds no object with such a picture.
std::unique_ptr<zpt::VariantImage> printPictureOf(const drawing::AbstractShape *shape);
