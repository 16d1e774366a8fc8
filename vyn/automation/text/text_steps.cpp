/*
 * Finds the names for steps that change text: one function goes by the name of the called method,
 * two by the number of an alignment. The tables are static, so they are built at the first call
 * and shared by later ones. A method without a row gets an empty name, while a number out of range
 * gets the first name of its table.
 */
#include "vyn/automation/text/text_calls.h"

#include "core/runtime/texts.h"

#include <cstring>

// Goes through the rows with strcmp, so method must not be null and has to match to the letter.
// That is why put_AutoRotateNumbers and put_AutorotateNumbers both have a row.
QString textStepName(const char *method)
{
    // Setters that change the same thing share a name, as Subscript and Superscript do with
    // BaselineOffset. A new setter needs a row here, or its step name is empty.
    static const struct {
        const char *method;
        NamedText name;
    } names[] = {
        { "put_Bold", "Bold" },
        { "put_Italic", "Italic" },
        { "put_Emboss", "Text Emboss" },
        { "put_BaselineOffset", "Baseline Offset" },
        { "put_Subscript", "Baseline Offset" },
        { "put_Superscript", "Baseline Offset" },
        { "put_Kerning", "kerning" },
        { "put_Spacing", "spacing" },
        { "put_Shadow", "Text Shadow" },
        { "put_Underline", "Underline" },
        { "put_UnderlineStyle", "UnderlineStyle" },
        { "put_Size", "Font Size" },
        { "put_Strike", "Strikethrough" },
        { "put_StrikeThrough", "Strikethrough" },
        { "put_DoubleStrikeThrough", "Strikethrough" },
        { "put_Caps", "Change Case" },
        { "put_Allcaps", "Change Case" },
        { "put_Smallcaps", "Change Case" },
        { "put_Equalize", "Equalize character height" },
        { "put_WordArtformat", "Format WordArt" },
        { "put_TextDirection", "Change Text Direction" },
        { "put_LanguageID", "Set Language" },
        { "put_Name", "Font" },
        { "put_NameAscii", "Font" },
        { "put_NameFarEast", "Font" },
        { "put_NameComplexScript", "Font" },
        { "put_NameOther", "Font" },
        { "put_AutoRotateNumbers", "Font" },
        { "put_AutorotateNumbers", "Font" },
        { "put_SpaceBefore", "Line Spacing" },
        { "put_SpaceAfter", "Line Spacing" },
        { "put_SpaceWithin", "Line Spacing" },
        { "put_LineRuleBefore", "Line Spacing" },
        { "put_LineRuleAfter", "Line Spacing" },
        { "put_LineRuleWithin", "Line Spacing" },
        { "put_WordWrap", "Line Break" },
        { "put_HangingPunctuation", "Line Break" },
        { "put_FarEastLineBreakControl", "Line Break" },
        { "put_FarEastLineBreakLevel", "Line Break" },
        { "put_IndentLevel", "Left Indent" },
        { "put_LeftIndent", "Left Indent" },
        { "put_LeftIndentChars", "Left Indent" },
        { "put_FirstLineIndent", "First Line Indent" },
        { "put_FirstLineIndentChars", "First Line Indent" },
        { "put_RightIndent", "Right Indent" },
    };
    for (const auto &known : names) {
        if (!std::strcmp(known.method, method))
            return known.name.text();
    }
    return {};
}

// Alignments count from 1, the table from 0: 3 gives "Centered". 0 and 5 lie outside and give
// "Roman".
QString baselineStepName(int alignment)
{
    static const NamedText names[] = { "Roman",
        "Hanging",
        "Centered",
        "Upholding Fixed" };
    const int count = int(std::size(names));
    return names[alignment >= 1 && alignment <= count ? alignment - 1 : 0].text();
}

QString alignmentStepName(int alignment)
{
    static const NamedText names[] = { "Align Left",
        "Center",
        "Align Right",
        "Justify",
        "Distributed" };
    // Taken from the table, so a name added at its end is in range at once.
    const int count = int(std::size(names));
    // 5 is the last number with a name of its own. 0, 6 and the negative MixedCode end up at
    // "Align Left" instead of reading past the table.
    return names[alignment >= 1 && alignment <= count ? alignment - 1 : 0].text();
}
