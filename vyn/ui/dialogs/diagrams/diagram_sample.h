#pragma once
// Small pictures of diagrams in the colours of the slide in front, for dialogs and galleries.
#include "core/drawing/color.h"
#include "core/smartart/data_model.h"

#include <QPixmap>

/// The first colour in a list of a diagram's colours, or the like.
drawing::Color colorIn(const drawing::smartart::Element &holder);

/// Without words, which would be too small to read. Null: the looks of new diagrams, and the points that the layout is
/// begun with.
QPixmap diagramSample(const drawing::smartart::Element &layout, const QSize &size,
    const drawing::smartart::Element *colors = nullptr, const drawing::smartart::Element *style = nullptr,
    const drawing::smartart::DataModel *model = nullptr);
