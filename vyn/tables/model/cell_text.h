#pragma once
// Text that goes from one cell to another.
class VynObjTableTextFrame;

namespace objtable {

/// What is typed in the new cell next looks as if it were typed at the end of the other.
void _synchronizeTextFontInfo(VynObjTableTextFrame *from, VynObjTableTextFrame *to);
/// As further paragraphs. Cells without text add nothing.
void appendText(VynObjTableTextFrame *from, VynObjTableTextFrame *to);

}
