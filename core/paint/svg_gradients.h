#pragma once

namespace zpt {

struct SvgNode;

/// Gives areas gradients in the drawing's own units where these are turned or moved in shares of the area: files and
/// printers would forget how.
void placeGradients(SvgNode &document);

}
