#pragma once

namespace zpt {

struct SvgNode;

/// Turns texts whose parts have places, sizes or baselines of their own into texts that each begin where they belong: the
/// renderer knows one place for all of a text, and sizes in numbers only. GUI thread only.
void placeTexts(SvgNode &document);

}
