/*
 * Holds the colour and transform names of the file format, with the colour values that belong to
 * them, and finds an index by its name. In the preset, system and transform tables the position of
 * an entry is its meaning: it equals the value in the matching enumeration of Color, and a found
 * index can be cast to it. The scheme names are pairs instead, since their order differs from the
 * enumeration. Each table is closed by a null name, which loops over it rely on, and none of them
 * changes at run time.
 */
#include "core/drawing/color.h"

#include <cstring>

namespace drawing {

namespace {

// An entry's index is its PresetColor, so entries can't be sorted anew, merged or left out without
// shifting those behind them: black has to stay at 7, white at 186 and yellowGreen at 189, after
// which comes the closing null. Some colours are here under two or more names, such as darkGray,
// darkGrey, dkGray and dkGrey with 0xA9A9A9. Each has an index of its own, so a colour keeps the
// spelling it was given, and two spellings compare as different colours although they look the
// same.
constexpr NamedColor kPresetColors[] = {
    { "aliceBlue", 0xF0F8FF }, { "antiqueWhite", 0xFAEBD7 }, { "aqua", 0x00FFFF }, { "aquamarine", 0x7FFFD4 },
    { "azure", 0xF0FFFF }, { "beige", 0xF5F5DC }, { "bisque", 0xFFE4C4 }, { "black", 0x000000 },
    { "blanchedAlmond", 0xFFEBCD }, { "blue", 0x0000FF }, { "blueViolet", 0x8A2BE2 }, { "brown", 0xA52A2A },
    { "burlyWood", 0xDEB887 }, { "cadetBlue", 0x5F9EA0 }, { "chartreuse", 0x7FFF00 }, { "chocolate", 0xD2691E },
    { "coral", 0xFF7F50 }, { "cornflowerBlue", 0x6495ED }, { "cornsilk", 0xFFF8DC }, { "crimson", 0xDC143C },
    { "cyan", 0x00FFFF }, { "darkBlue", 0x00008B }, { "darkCyan", 0x008B8B }, { "darkGoldenrod", 0xB8860B },
    { "darkGray", 0xA9A9A9 }, { "darkGrey", 0xA9A9A9 }, { "darkGreen", 0x006400 }, { "darkKhaki", 0xBDB76B },
    { "darkMagenta", 0x8B008B }, { "darkOliveGreen", 0x556B2F }, { "darkOrange", 0xFF8C00 },
    { "darkOrchid", 0x9932CC }, { "darkRed", 0x8B0000 }, { "darkSalmon", 0xE9967A }, { "darkSeaGreen", 0x8FBC8F },
    { "darkSlateBlue", 0x483D8B }, { "darkSlateGray", 0x2F4F4F }, { "darkSlateGrey", 0x2F4F4F },
    { "darkTurquoise", 0x00CED1 }, { "darkViolet", 0x9400D3 }, { "dkBlue", 0x00008B }, { "dkCyan", 0x008B8B },
    { "dkGoldenrod", 0xB8860B }, { "dkGray", 0xA9A9A9 }, { "dkGrey", 0xA9A9A9 }, { "dkGreen", 0x006400 },
    { "dkKhaki", 0xBDB76B }, { "dkMagenta", 0x8B008B }, { "dkOliveGreen", 0x556B2F }, { "dkOrange", 0xFF8C00 },
    { "dkOrchid", 0x9932CC }, { "dkRed", 0x8B0000 }, { "dkSalmon", 0xE9967A }, { "dkSeaGreen", 0x8FBC8F },
    { "dkSlateBlue", 0x483D8B }, { "dkSlateGray", 0x2F4F4F }, { "dkSlateGrey", 0x2F4F4F },
    { "dkTurquoise", 0x00CED1 }, { "dkViolet", 0x9400D3 }, { "deepPink", 0xFF1493 }, { "deepSkyBlue", 0x00BFFF },
    { "dimGray", 0x696969 }, { "dimGrey", 0x696969 }, { "dodgerBlue", 0x1E90FF }, { "firebrick", 0xB22222 },
    { "floralWhite", 0xFFFAF0 }, { "forestGreen", 0x228B22 }, { "fuchsia", 0xFF00FF }, { "gainsboro", 0xDCDCDC },
    { "ghostWhite", 0xF8F8FF }, { "gold", 0xFFD700 }, { "goldenrod", 0xDAA520 }, { "gray", 0x808080 },
    { "grey", 0x808080 }, { "green", 0x008000 }, { "greenYellow", 0xADFF2F }, { "honeydew", 0xF0FFF0 },
    { "hotPink", 0xFF69B4 }, { "indianRed", 0xCD5C5C }, { "indigo", 0x4B0082 }, { "ivory", 0xFFFFF0 },
    { "khaki", 0xF0E68C }, { "lavender", 0xE6E6FA }, { "lavenderBlush", 0xFFF0F5 }, { "lawnGreen", 0x7CFC00 },
    { "lemonChiffon", 0xFFFACD }, { "lightBlue", 0xADD8E6 }, { "lightCoral", 0xF08080 }, { "lightCyan", 0xE0FFFF },
    { "lightGoldenrodYellow", 0xFAFAD2 }, { "lightGray", 0xD3D3D3 }, { "lightGrey", 0xD3D3D3 },
    { "lightGreen", 0x90EE90 }, { "lightPink", 0xFFB6C1 }, { "lightSalmon", 0xFFA07A },
    { "lightSeaGreen", 0x20B2AA }, { "lightSkyBlue", 0x87CEFA }, { "lightSlateGray", 0x778899 },
    { "lightSlateGrey", 0x778899 }, { "lightSteelBlue", 0xB0C4DE }, { "lightYellow", 0xFFFFE0 },
    { "ltBlue", 0xADD8E6 }, { "ltCoral", 0xF08080 }, { "ltCyan", 0xE0FFFF }, { "ltGoldenrodYellow", 0xFAFAD2 },
    { "ltGray", 0xD3D3D3 }, { "ltGrey", 0xD3D3D3 }, { "ltGreen", 0x90EE90 }, { "ltPink", 0xFFB6C1 },
    { "ltSalmon", 0xFFA07A }, { "ltSeaGreen", 0x20B2AA }, { "ltSkyBlue", 0x87CEFA }, { "ltSlateGray", 0x778899 },
    { "ltSlateGrey", 0x778899 }, { "ltSteelBlue", 0xB0C4DE }, { "ltYellow", 0xFFFFE0 }, { "lime", 0x00FF00 },
    { "limeGreen", 0x32CD32 }, { "linen", 0xFAF0E6 }, { "magenta", 0xFF00FF }, { "maroon", 0x800000 },
    { "medAquamarine", 0x66CDAA }, { "medBlue", 0x0000CD }, { "medOrchid", 0xBA55D3 }, { "medPurple", 0x9370DB },
    { "medSeaGreen", 0x3CB371 }, { "medSlateBlue", 0x7B68EE }, { "medSpringGreen", 0x00FA9A },
    { "medTurquoise", 0x48D1CC }, { "medVioletRed", 0xC71585 }, { "mediumAquamarine", 0x66CDAA },
    { "mediumBlue", 0x0000CD }, { "mediumOrchid", 0xBA55D3 }, { "mediumPurple", 0x9370DB },
    { "mediumSeaGreen", 0x3CB371 }, { "mediumSlateBlue", 0x7B68EE }, { "mediumSpringGreen", 0x00FA9A },
    { "mediumTurquoise", 0x48D1CC }, { "mediumVioletRed", 0xC71585 }, { "midnightBlue", 0x191970 },
    { "mintCream", 0xF5FFFA }, { "mistyRose", 0xFFE4E1 }, { "moccasin", 0xFFE4B5 }, { "navajoWhite", 0xFFDEAD },
    { "navy", 0x000080 }, { "oldLace", 0xFDF5E6 }, { "olive", 0x808000 }, { "oliveDrab", 0x6B8E23 },
    { "orange", 0xFFA500 }, { "orangeRed", 0xFF4500 }, { "orchid", 0xDA70D6 }, { "paleGoldenrod", 0xEEE8AA },
    { "paleGreen", 0x98FB98 }, { "paleTurquoise", 0xAFEEEE }, { "paleVioletRed", 0xDB7093 },
    { "papayaWhip", 0xFFEFD5 }, { "peachPuff", 0xFFDAB9 }, { "peru", 0xCD853F }, { "pink", 0xFFC0CB },
    { "plum", 0xDDA0DD }, { "powderBlue", 0xB0E0E6 }, { "purple", 0x800080 }, { "red", 0xFF0000 },
    { "rosyBrown", 0xBC8F8F }, { "royalBlue", 0x4169E1 }, { "saddleBrown", 0x8B4513 }, { "salmon", 0xFA8072 },
    { "sandyBrown", 0xF4A460 }, { "seaGreen", 0x2E8B57 }, { "seaShell", 0xFFF5EE }, { "sienna", 0xA0522D },
    { "silver", 0xC0C0C0 }, { "skyBlue", 0x87CEEB }, { "slateBlue", 0x6A5ACD }, { "slateGray", 0x708090 },
    { "slateGrey", 0x708090 }, { "snow", 0xFFFAFA }, { "springGreen", 0x00FF7F }, { "steelBlue", 0x4682B4 },
    { "tan", 0xD2B48C }, { "teal", 0x008080 }, { "thistle", 0xD8BFD8 }, { "tomato", 0xFF6347 },
    { "turquoise", 0x40E0D0 }, { "violet", 0xEE82EE }, { "wheat", 0xF5DEB3 }, { "white", 0xFFFFFF },
    { "whiteSmoke", 0xF5F5F5 }, { "yellow", 0xFFFF00 }, { "yellowGreen", 0x9ACD32 }, { nullptr, 0 },
};

// What the colours are when a file doesn't tell what they were.
constexpr NamedColor kSystemColors[] = {
    { "scrollBar", 0xC8C8C8 }, { "background", 0x000000 }, { "activeCaption", 0x99B4D1 },
    { "inactiveCaption", 0xBFCDDB }, { "menu", 0xF0F0F0 }, { "window", 0xFFFFFF }, { "windowFrame", 0x646464 },
    { "menuText", 0x000000 }, { "windowText", 0x000000 }, { "captionText", 0x000000 }, { "activeBorder", 0xB4B4B4 },
    { "inactiveBorder", 0xF4F7FC }, { "appWorkspace", 0xABABAB }, { "highlight", 0x0078D7 },
    { "highlightText", 0xFFFFFF }, { "btnFace", 0xF0F0F0 }, { "btnShadow", 0xA0A0A0 }, { "grayText", 0x6D6D6D },
    { "btnText", 0x000000 }, { "inactiveCaptionText", 0x000000 }, { "btnHighlight", 0xFFFFFF },
    { "3dDkShadow", 0x696969 }, { "3dLight", 0xE3E3E3 }, { "infoText", 0x000000 }, { "infoBk", 0xFFFFE1 }, { "", 0 },
    { "hotLight", 0x0066CC }, { "gradientActiveCaption", 0xB9D1EA }, { "gradientInactiveCaption", 0xD7E4F2 },
    { "menuHighlight", 0x3399FF }, { "menuBar", 0xF0F0F0 }, { nullptr, 0 },
};

// Indexed by TransformOperation, from alpha at 0 to tint at 27, and in the same order as kRules in
// color.cpp. The one element more is for the closing null. A name too many wouldn't compile, but
// one too few would: the end would be filled with nulls and the names behind the gap would belong
// to the wrong operations.
constexpr const char *kTransformNames[Color::TransformCount + 1] = { "alpha", "alphaMod", "alphaOff", "blue",
    "blueMod", "blueOff", "comp", "gamma", "gray", "green", "greenMod", "greenOff", "hue", "hueMod", "hueOff", "inv",
    "invGamma", "lum", "lumMod", "lumOff", "red", "redMod", "redOff", "sat", "satMod", "satOff", "shade", "tint",
    nullptr };

// Goes through the list from the start up to the null name and gives the position, which is the
// value of the enumeration. The list must have that null name, as no length is passed, and name
// must not be null.
int find(const NamedColor *colors, const char *name)
{
    for (int i = 0; colors[i].name; ++i) {
        // Compares exactly, with upper and lower case: "black" is found at 7, "Black" is not
        // found.
        if (!std::strcmp(colors[i].name, name))
            return i;
    }
    return -1;
}

}

// Each name carries its colour, because the order isn't that of SchemeColor: bg1 comes first here,
// while Background1 is 12. Loops have to stop at the null name and not at the colour, since the
// closing entry's Dark1 is a real value that dk1 has as well. The declaration in color.h makes
// this constant visible to other sources; without it, const would keep it local to this one.
const SchemeColorName shmClrMap[] = {
    { "bg1", Color::Background1 }, { "tx1", Color::Text1 }, { "bg2", Color::Background2 }, { "tx2", Color::Text2 },
    { "accent1", Color::Accent1 }, { "accent2", Color::Accent2 }, { "accent3", Color::Accent3 },
    { "accent4", Color::Accent4 }, { "accent5", Color::Accent5 }, { "accent6", Color::Accent6 },
    { "hlink", Color::Hyperlink }, { "folHlink", Color::FollowedHyperlink }, { "phClr", Color::PlaceholderColor },
    { "dk1", Color::Dark1 }, { "lt1", Color::Light1 }, { "dk2", Color::Dark2 }, { "lt2", Color::Light2 },
    { nullptr, Color::Dark1 },
};

// To be indexed by the operation itself, which must be below TransformCount to get a name.
const char *const *transformNames()
{
    return kTransformNames;
}

// The list is static and belongs to nobody who asks for it. toLight() reads the colour at a
// preset's index from it, after checking that against PresetLast.
const NamedColor *presetColors()
{
    return kPresetColors;
}

// Here the index is the SystemColor: window is at 5 and windowText at 8. The values are fixed and
// don't follow the desktop's settings.
const NamedColor *systemColors()
{
    return kSystemColors;
}

// The -1 for an unknown name may be cast to PresetColor and set: toLight() turns a negative index
// down, so such a colour is invalid on the screen.
int presetColorFromName(const char *name)
{
    return find(kPresetColors, name);
}

int systemColorFromName(const char *name)
{
    // An empty name is answered before the search, since indexes without a name have an empty one
    // in the list and would be found for it. The first character is read here, so name must not be
    // null.
    return *name ? find(kSystemColors, name) : -1;
}

}
