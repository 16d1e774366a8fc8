/*
 * Holds the defaults of the character and paragraph properties in two tables fixed at compile
 * time, each wrapped in a schema whose address is handed out.
 */
#include "core/text/text_ids.h"

#include "core/store/schema.h"
#include "core/text/font_table.h"

const KPropertySchema *getDefaultTextPropTable()
{
    using namespace Chp;
    // Entries stand in the order of the low bits of their ids, here 0 to 45; a new id gets its
    // entry at the matching place.
    static constexpr KPropertyEntry entries[] = { { BaseStyle, 0 }, { History, 0 }, { Actions, 0 }, { FontLatin, TxThemeFont::MinorLatin },
        { FontAsian, -1 }, { FontComplex, -1 }, { FontSymbol, -1 }, { ShareHint, -1 }, { FontSize, 0 }, { TextColor, 0 },
        { Bold, 0 }, { Italic, 0 }, { Underline, 0 }, { Position, 0 }, { Emboss, 0 }, { Shadow, 0 }, { Language, -2 },
        { Vanish, 0 }, { Outline, 0 }, { Effects, 0 }, { Spacing, 0 }, { NormalizeHeight, 0 }, { FieldId, 0 },
        { FieldType, 0 }, { FieldFormat, 0 }, { AltLanguage, -2 }, { Kerning, 0 }, { ProgramMade, 1 }, { Kept1C, 1 },
        { Kept1D, 0 }, { AutoRotateNumbers, 0 }, { Strike, 0 }, { Capitals, 0 }, { Kept21, 0 }, { Kept22, 0 },
        { UnderlineFill, 0 }, { Highlight, 0 }, { Proofing, 2 }, { EmbossGraph, 0 }, { Math, 0 }, { MathScript, 0 },
        { MathStyle, 2 }, { MathLiteral, 0 }, { MathNormal, 0 }, { MathBreak, 0 },
        { MathStructure, 0 } };
    // Catches an id that was added without a default, or the other way round. It checks the number
    // of entries, not their order.
    static_assert(sizeof entries / sizeof *entries == Chp::Count);
    static constexpr KPropertySchema schema = makeSchema(entries);
    return &schema;
}

const KPropertySchema *getDefaultParaPropTable()
{
    using namespace Pap;
    // LineSpacing 0x321 is 801: the bits that mark twips are clear and 801 >> 3 is 100, so lines
    // are spaced at 100 per cent. ListId -1 points at no entry of the auto-number list.
    static constexpr KPropertyEntry entries[] = { { BaseStyle, 0 }, { History, 0 }, { OwnBulletChar, 0 },
        { OwnBulletFont, 0 }, { OwnBulletColor, 0 }, { OwnBulletSize, 0 }, { BulletChar, 0x2022 }, { ListType, 0 },
        { ListId, -1 }, { BulletSize, 100 }, { BulletColor, 0 }, { BulletFont, 0 }, { LineSpacing, 0x321 },
        { SpaceBefore, 0 }, { SpaceAfter, 0 }, { Alignment, TxAlignLeft }, { Level, 0 }, { BaselineAlign, 0 },
        { HangingPunctuation, 1 }, { Kinsoku, 1 }, { BreakInWord, 0 }, { LeftIndent, 0 }, { FirstIndent, 0 },
        { TabStops, 0 }, { RightIndent, 0 }, { RightToLeft, 0 }, { BulletSizeFollowsText, 0 }, { DefaultRun, 0 },
        { IgnoredDefaultRun, 0 }, { Kept1D, 0 }, { Kept1E, 0 }, { Kept1F, 0 } };
    static_assert(sizeof entries / sizeof *entries == Pap::Count);
    static constexpr KPropertySchema schema = makeSchema(entries);
    return &schema;
}
