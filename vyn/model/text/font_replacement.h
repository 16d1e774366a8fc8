#pragma once
#include "core/base/types.h"

class QString;
struct IPresentation;

/// Puts another font in the place of one, on all pages and in their themes and styles. Names count exactly. S_FALSE
/// when nothing has the font. Within the caller's step.
HRESULT replaceFont(IPresentation *presentation, const QString &name, const QString &replacement);
