/*
 * Finds the name of a colour by exact comparison with a fixed table and translates it. There is no
 * search for the nearest colour: one step off in a single channel already gives an empty string.
 */
#include "vyn/ui/ribbon/colors/color_names.h"

#include <QObject>

#include <algorithm>

// Alpha takes part in the comparison: 0xFFFF0000 gives "Red", while 0x80FF0000 and a plain
// 0xFF0000 give nothing. Callers have to pass opaque values.
QString colorName(QRgb color)
{
    static const struct {
        // Stored without alpha, which the search adds. Names are not unique (0x99CCFF, 0xBBE0E3
        // and 0x7DB6EF are all "Baby Blue"), so a name can't be turned back into a colour.
        QRgb rgb;
        const char *name;
    } names[] = {
        { 0x000000, "Black" }, { 0x003366, "Dark Cyan" }, { 0x000080, "Dark Blue" }, { 0x333399, "Thumb Blue" },
        { 0x0000FF, "Blue" }, { 0x3366FF, "Wathet Blue" }, { 0x666699, "Blue Gray" }, { 0xCC99FF, "Light Purple" },
        { 0x333333, "Gray-80%" }, { 0x9999FF, "Blue Violet" }, { 0x33CCCC, "Aqua green" }, { 0x00CCFF, "Sky Blue" },
        { 0x99CCFF, "Baby Blue" }, { 0xCCFFFF, "Light Cyan" }, { 0xFF00FF, "Pink" }, { 0xFF99CC, "Rose" },
        { 0x808080, "Gray-50%" }, { 0x339966, "Sea Green" }, { 0x00FFFF, "Cyan Green" }, { 0xCCFFCC, "Laurel Green" },
        { 0xFFFFFF, "White" }, { 0xFFFF99, "Light Yellow" }, { 0xFFCC99, "Dark Brown" }, { 0x800080, "Violet" },
        { 0x969696, "Gray-40%" }, { 0x003300, "Dark Green" }, { 0x00FF00, "Light Green" }, { 0xFFFF00, "Yellow" },
        { 0xFFCC00, "Gold" }, { 0xFF9900, "Light Orange" }, { 0xFF0000, "Red" }, { 0x993366, "Plum" },
        { 0xC0C0C0, "Gray-25%" }, { 0x008000, "Green" }, { 0x99CC00, "Lime Green" }, { 0x808000, "Dark Yellow" },
        { 0x333300, "Olive Green" }, { 0xFF6600, "Orange" }, { 0x993300, "Brown" }, { 0x800000, "Dark Red" },
        { 0xF3F3F3, "Gray-5%" }, { 0xE6E6E6, "Gray-10%" }, { 0xE0E0E0, "Gray-12.5%" }, { 0xD9D9D9, "Gray-15%" },
        { 0xCCCCCC, "Gray-20%" }, { 0xB3B3B3, "Gray-30%" }, { 0xA6A6A6, "Gray-35%" }, { 0xA0A0A0, "Gray-37.5%" },
        { 0x8C8C8C, "Gray-45%" }, { 0x737373, "Gray-55%" }, { 0x666666, "Gray-60%" }, { 0x606060, "Gray-62.5%" },
        { 0x595959, "Gray-65%" }, { 0x4C4C4C, "Gray-70%" }, { 0x404040, "Gray-75%" }, { 0x262626, "Gray-85%" },
        { 0x202020, "Gray-87.5%" }, { 0x191919, "Gray-90%" }, { 0x0C0C0C, "Gray-95%" }, { 0xBBE0E3, "Baby Blue" },
        { 0x7DB6EF, "Baby Blue" }, { 0x008080, "Cyan" }, { 0x009999, "Cyan" }, { 0xF7F7FF, "White" },
        { 0xC0504D, "Orange" }, { 0x0066CC, "Wathet Blue" },
    };
    const auto *found = std::find_if(std::begin(names), std::end(names), [color](const auto &entry) { return (0xFF000000 | entry.rgb) == color; });
    // The static table keeps the untranslated names, and translation happens on every call, so the
    // result follows the translator installed at that time.
    return found == std::end(names) ? QString() : QObject::tr(found->name);
}
