#pragma once
// The text that people write in a pane, for those who hear it.
#include "core/app/speech/speaking.h"

namespace drawing {
class TextFrameControl;
}

/// Its name tells the cell or part of a chart that it stands in, and the level of the paragraph with the caret.
WrittenText spokenText(drawing::TextFrameControl *control);
/// As it is laid out.
void spokenLine(drawing::TextFrameControl *control, int position, int *start, int *end);
/// As Speaking::formatsAt.
QString spokenFormats(drawing::TextFrameControl *control, int position, int *start, int *end);
void selectSpoken(drawing::TextFrameControl *control, int anchor, int caret);
