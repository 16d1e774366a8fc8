#pragma once
#include "core/base/types.h"

class QString;
namespace drawing {
class AbstractShape;
}

/// Writes the stored picture of a shape that shows it as it is: people get their picture back, not a copy of how it looks on
/// the slide. Finer ones than 150 dots per inch become smaller. E_FAIL for all shapes that change their picture.
HRESULT exportOriginalPicture(drawing::AbstractShape *shape, const QString &path);
