#pragma once
// What lies behind the shapes of the selected slides, or of the layout or master that is edited. Changes belong into an
// open undo step.
#include "core/drawing/fill.h"

#include <functional>

class VynBackground;

namespace page_background {
/// The one that shows, be it the page's own or that of its layout or master; null without a page.
VynBackground *shown();
/// The page in front has one of its own, which it could give up.
bool canFollow();
/// Pages that had none of their own begin with what they showed.
void change(const std::function<void(drawing::Fill &)> &change);
/// Back to that of the layout or master.
void follow();
/// All pages of the document look like the one in front.
void applyToAll();

/// Of the layout or master, behind the page's own shapes.
bool areGraphicsHidden();
void hideGraphics(bool hide);
}
