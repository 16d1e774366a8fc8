#pragma once
#include <QRectF>

#include <vector>

namespace drawing {
class AbstractTextframeVisual;
}

struct SeenLine {
    QRectF place; ///< twips of the text's visual
    int paragraph;
};
/// The lines of a text that say something, with so much before and behind each; bent text is one.
std::vector<SeenLine> seenLines(drawing::AbstractTextframeVisual *text, double beside = 0);
