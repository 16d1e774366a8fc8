#pragma once
#include "core/text/text_target.h"

/// Puts selected text into a new, empty frame, large: letters keep the rest of their formats, paragraphs theirs. NotHandled
/// when nothing but marks is selected.
HRESULT copySelectionTextToFrame(drawing::AbstractTextFrame *frame, const TextPiece &selected);
/// Points.
int defaultInsertedTextFontSize();
