#pragma once

namespace zpt {

struct SvgNode;

/// Puts copies where the drawing uses a part of itself, so that all in them can be drawn as if it stood there. Symbols and
/// drawings within the drawing become groups that lie and have the size that is wanted.
void placeUses(SvgNode &document);

}
