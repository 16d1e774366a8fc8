#pragma once
// Contents of graphic frames. For the codec's own use; others register theirs through dml.h.
#include "core/markup/package.h"

namespace drawing {
class AbstractShape;
}

namespace dml {

struct ReadContext;
struct WriteContext;

/// On a:graphicData. Content that nobody registered is kept, and the frame shows the picture that came with it.
void readGraphicData(ReadContext &, drawing::AbstractShape *frame);
/// Shapes that stand for the content of a graphic frame.
struct FrameShapes {
    QByteArray markup; ///< a drawing's tree; null for other content, and for such that has a reader of its own
    QString part; ///< whose relationships the markup uses
    QString relation; ///< to a part that only the content's data name
    QByteArray style {}; ///< of a diagram; it may show all shapes from aside
    QByteArray model {}; ///< of a diagram; it may have a background
};
/// On a graphic frame, which is read afterwards: the drawing that came with a diagram.
FrameShapes findFrameShapes(const ReadContext &, const drawing::AbstractShape *page);
/// False when the shape is no graphic frame.
bool isGraphicFrame(const drawing::AbstractShape *shape);
/// False where nothing can be written that all programs read.
bool writeGraphicData(WriteContext &, drawing::AbstractShape *frame);

}
