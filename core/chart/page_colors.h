#pragma once
// A chart that brought a theme of its own along means other colours by the same names than its page. What passes between them
// names no colour of a theme.
#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/outline.h"
#include "core/drawing/scene_3d.h"
#include "core/drawing/theme_agent.h"

#include <functional>

namespace chart {

class Node;

// Every colour in the value becomes what `change` makes of it.
using ColorChange = std::function<drawing::Color(const drawing::Color &)>;
drawing::Fill inColors(drawing::Fill fill, const ColorChange &change);
drawing::Outline inColors(drawing::Outline line, const ColorChange &change);
drawing::EffectList inColors(drawing::EffectList effects, const ColorChange &change);
drawing::Shape3D inColors(drawing::Shape3D body, const ColorChange &change);

/// Colours of a theme that another one has otherwise become what they look like, with what was done to them.
ColorChange carried(const drawing::SchemeColorInterpreter &from, const drawing::SchemeColorInterpreter &to);
/// The same for a piece of markup.
void carryColors(Node &markup, const drawing::SchemeColorInterpreter &from, const drawing::SchemeColorInterpreter &to);

}
