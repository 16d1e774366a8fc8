#pragma once

namespace drawing {
class AbstractTextframeVisual;
}
namespace zpt {
class PainterExt;
}

/// Draws a wavy line under misspelled words; the painter's transform is that of the visual. The word that is being typed
/// is left alone.
void drawMistakeMarks(drawing::AbstractTextframeVisual *visual, zpt::PainterExt *painter);
