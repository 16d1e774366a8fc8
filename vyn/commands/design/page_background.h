#pragma once
// What lies behind the shapes of the selected slides, or of the layout or master that is edited. Changes belong into an
// open undo step.
#include "core/drawing/fill.h"
#include "core/drawing/format_item.h"

#include <optional>

namespace page_background {
/// The page in front has one of its own, which it could give up.
bool canFollow();
/// What it shows without one of its own. Nothing for pages that follow no other.
std::optional<drawing::Fill> followed();
/// The one in front first. Pages that had none of their own begin with what they showed. Null without a page.
FormatTargetPtr formats();
/// Back to that of the layout or master.
void follow();
/// All pages of the document look like the one in front.
void applyToAll();

/// Of the layout or master, behind the page's own shapes.
bool canHideGraphics();
bool areGraphicsHidden();
void hideGraphics(bool hide);
}
