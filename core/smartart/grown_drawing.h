#pragma once
// Drawings whose places only their own program can find, with more points than before, or fewer.
#include "core/smartart/drawing_markup.h"

namespace drawing::smartart {

struct GrownDrawing {
    Element drawing; ///< null when there is nothing to go by
    std::vector<Element> shapes, connections; ///< as the data model keeps them
};

/// What stays keeps its look and its place among its siblings; new points look like theirs. The drawing shows the points as
/// they were before, in a frame of that size (EMU). Font: the family of the theme's body text.
GrownDrawing grown(const Element &drawing, const DataModel &before, const DataModel &now, const Element &definition, const Looks &looks,
    const QSizeF &frame, const QString &font);

}
