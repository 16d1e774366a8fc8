#pragma once
#include "core/base/types.h"

class QString;
struct IPresentation;

/// The paragraph style of what speakers note.
#define SLIDE_NOTES_STYLE "Slide Notes"

/// A document for word processors: each slide with its title, its picture, its texts as they can be edited, and its notes.
HRESULT writeSlidesDocument(IPresentation *presentation, const QString &path);
