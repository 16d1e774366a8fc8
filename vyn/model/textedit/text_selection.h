#pragma once
#include "core/text/text_selection.h"

/// The caret or selected text in a text frame of a slide. On masters and layouts a format picked at a caret goes to the
/// styles of the text at once; only in headers and footers, which are ordinary text, it waits for what is typed next.
class VynTextSelection : public drawing::TextSelection {
public:
    using TextSelection::TextSelection;

    HRESULT GetTextFont(IKTextFont **out, int flag) override;
    using TextSelection::GetTextFont;
    HRESULT SetTextFont(IKTextFont *font, int a, int b, int c) override;

private:
    bool useTypingFont();
};
