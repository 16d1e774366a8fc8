#pragma once

namespace drawing {
class AbstractShape;
}

/// A shape's text got another place or font: it shrinks or the shape grows, as people chose for it. Belongs into a transaction.
void fitText(drawing::AbstractShape *shape);
