#pragma once
// Texts of cells: how much room they need, and how they go from one cell to another.
class VynObjTableTextFrame;
namespace drawing {
class IThemeAgent;
}

namespace objtable {

/// EMU, between the margins. Nothing breaks for want of a hair, also where letters are measured otherwise.
struct TextWidths {
    double lines = 0; ///< as they were typed
    double word = 0; ///< the longest
};
/// text: may be null.
TextWidths widthsOf(const VynObjTableTextFrame *text, drawing::IThemeAgent *theme);

/// What is typed in the new cell next looks as if it were typed at the end of the other.
void _synchronizeTextFontInfo(VynObjTableTextFrame *from, VynObjTableTextFrame *to);
/// As further paragraphs. Cells without text add nothing.
void appendText(VynObjTableTextFrame *from, VynObjTableTextFrame *to);

}
