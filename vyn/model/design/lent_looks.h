#pragma once

namespace drawing {
class AbstractShape;
}

/// Whether its line or fill was lent a colour, because its own couldn't be seen there. keepLentSeen looks at these as it does at words.
bool hasLentLook(const drawing::AbstractShape *shape);
