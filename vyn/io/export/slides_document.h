#pragma once
#include "core/base/types.h"

class QString;
struct IPresentation;

/// A document for word processors: each slide with its title, its picture and its texts as they can be edited. What
/// speakers note stays with them.
HRESULT writeSlidesDocument(IPresentation *presentation, const QString &path);
