#pragma once
// What an empty pane says.
#include "core/base/types.h"

#include <QColor>
#include <QRectF>

struct KCoord;
namespace zpt {
class PainterExt;
}

/// "Click to add notes" where notes begin; "No Notes" where nobody can add any. The painter stands in twips.
void drawNotesPrompt(zpt::PainterExt *painter, const QColor &color, const KCoord &coord, bool canAdd);
/// "Click to add first slide" in a dashed frame; the rectangle is in twips.
void drawAddFirstSlidePrompt(zpt::PainterExt *painter, const QRectF &rect);
