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
/// On a graphic frame: the relationship to the shapes that were drawn for its diagram. Empty when it holds something else
/// or when diagrams have a reader of their own.
opc::Relationship findDiagramDrawing(const ReadContext &);
/// False when the shape is no graphic frame.
bool isGraphicFrame(const drawing::AbstractShape *shape);
void writeGraphicData(WriteContext &, drawing::AbstractShape *frame);

}
