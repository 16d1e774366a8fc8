#include "vyn/automation/text/text_calls.h"

#include "core/runtime/texts.h"

#include <cstring>

QString textStepName(const char *method)
{
    static const struct {
        const char *method;
        NamedText name;
    } names[] = {
        { "put_Bold", { "zav_drawing", "Bold", "DRAWING2_SPAN_FONT_BOLD" } },
        { "put_Italic", { "zav_drawing", "Italic", "DRAWING2_SPAN_FONT_ITALIC" } },
        { "put_Emboss", { "zav_drawing", "Text Emboss", "DRAWING2_SPAN_FONT_EMBOSS" } },
        { "put_BaselineOffset", { "zav_drawing", "Baseline Offset", "DRAWING2_SPAN_FONT_BASELINEOFFSET" } },
        { "put_Subscript", { "zav_drawing", "Baseline Offset", "DRAWING2_SPAN_FONT_BASELINEOFFSET" } },
        { "put_Superscript", { "zav_drawing", "Baseline Offset", "DRAWING2_SPAN_FONT_BASELINEOFFSET" } },
        { "put_Kerning", { "zav_drawing", "kerning", "DRAWING2_SPAN_FONT_KERNING" } },
        { "put_Spacing", { "zav_drawing", "spacing", "DRAWING2_SPAN_FONT_SPACING" } },
        { "put_Shadow", { "zav_drawing", "Text Shadow", "DRAWING2_SPAN_FONT_SHADOW" } },
        { "put_Underline", { "zav_drawing", "Underline", "DRAWING2_SPAN_FONT_UNDERLINE" } },
        { "put_UnderlineStyle", { "zav_drawing", "UnderlineStyle", "DRAWING2_SPAN_FONT_UNDERLINE_STYLE" } },
        { "put_Size", { "zav_drawing", "Font Size", "DRAWING2_SPAN_FONT_SIZE" } },
        { "put_Name", { "zav_drawing", "Font", "DRAWING2_SPAN_FONT" } },
        { "put_NameAscii", { "zav_drawing", "Font", "DRAWING2_SPAN_FONT" } },
        { "put_NameFarEast", { "zav_drawing", "Font", "DRAWING2_SPAN_FONT" } },
        { "put_NameComplexScript", { "zav_drawing", "Font", "DRAWING2_SPAN_FONT" } },
        { "put_NameOther", { "zav_drawing", "Font", "DRAWING2_SPAN_FONT" } },
        { "put_SpaceBefore", { "zav_drawing", "Line Spacing", "DRAWING2_PARA_LINESPACE" } },
        { "put_SpaceAfter", { "zav_drawing", "Line Spacing", "DRAWING2_PARA_LINESPACE" } },
        { "put_SpaceWithin", { "zav_drawing", "Line Spacing", "DRAWING2_PARA_LINESPACE" } },
        { "put_LineRuleBefore", { "zav_drawing", "Line Spacing", "DRAWING2_PARA_LINESPACE" } },
        { "put_LineRuleAfter", { "zav_drawing", "Line Spacing", "DRAWING2_PARA_LINESPACE" } },
        { "put_LineRuleWithin", { "zav_drawing", "Line Spacing", "DRAWING2_PARA_LINESPACE" } },
        { "put_WordWrap", { "zav_drawing", "Line Break", "DRAWING2_PARA_LINEBREAK" } },
        { "put_HangingPunctuation", { "zav_drawing", "Line Break", "DRAWING2_PARA_LINEBREAK" } },
        { "put_FarEastLineBreakControl", { "zav_drawing", "Line Break", "DRAWING2_PARA_LINEBREAK" } },
        { "put_FarEastLineBreakLevel", { "zav_drawing", "Line Break", "DRAWING2_PARA_LINEBREAK" } },
        { "put_LeftIndent", { "zav_drawing", "Left Indent", "DRAWING2_PARA_TEXTINDENT_LEFT" } },
        { "put_LeftIndentChars", { "zav_drawing", "Left Indent", "DRAWING2_PARA_TEXTINDENT_LEFT" } },
        { "put_FirstLineIndent", { "zav_drawing", "First Line Indent", "DRAWING2_PARA_TEXTINDENT_FIRSTLINE" } },
        { "put_FirstLineIndentChars", { "zav_drawing", "First Line Indent", "DRAWING2_PARA_TEXTINDENT_FIRSTLINE" } },
    };
    for (const auto &known : names) {
        if (!std::strcmp(known.method, method))
            return known.name.text();
    }
    return {};
}

QString baselineStepName(int alignment)
{
    static const NamedText names[] = { { "zav_drawing", "Roman", "DRAWING2_PARA_TEXTALIGN_ROMAN" },
        { "zav_drawing", "Hanging", "DRAWING2_PARA_TEXTALIGN_HANGING" },
        { "zav_drawing", "Centered", "DRAWING2_PARA_TEXTALIGN_CENTERED" },
        { "zav_drawing", "Upholding Fixed", "DRAWING2_PARA_TEXTALIGN_UPHOLDINGFIXED" } };
    const int count = int(std::size(names));
    return names[alignment >= 1 && alignment <= count ? alignment - 1 : 0].text();
}

QString alignmentStepName(int alignment)
{
    static const NamedText names[] = { { "zav_drawing", "Align Left", "DRAWING2_PARA_ALIGNMENT_LEFT" },
        { "zav_drawing", "Center", "DRAWING2_PARA_ALIGNMENT_CENTER" },
        { "zav_drawing", "Align Right", "DRAWING2_PARA_ALIGNMENT_RIGHT" },
        { "zav_drawing", "Justify", "DRAWING2_PARA_ALIGNMENT_JUSTIFY" },
        { "zav_drawing", "Distributed", "DRAWING2_PARA_ALIGNMENT_DISTRIBUTED" } };
    const int count = int(std::size(names));
    return names[alignment >= 1 && alignment <= count ? alignment - 1 : 0].text();
}
