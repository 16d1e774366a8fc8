// Colours, fonts and formats of themes.
#include "vyn/io/compare/comparers.h"

#include "core/drawing/theme.h"

using namespace drawing;

namespace {

// The place of a name is the number of its Color::SchemeColor: both loops over this table cast the
// index to that type, so slot 4 is read for Accent1 because the name stands at 4. Reordering the
// names would show values under another colour's name.
constexpr const char *kColors[] = { "Dark1", "Light1", "Dark2", "Light2", "Accent1", "Accent2", "Accent3", "Accent4", "Accent5", "Accent6", "Hyperlink",
    "FollowedHyperlink", "Background1", "Text1", "Background2", "Text2" };
// These are looked up by their text, so the order here sets just the order of the rows.
constexpr const char *kScripts[] = { "Jpan", "Hang", "Hans", "Hant", "Arab", "Hebr", "Thai", "Ethi", "Beng", "Gujr", "Khmr", "Knda", "Guru", "Cans", "Cher",
    "Yiii", "Tibt", "Thaa", "Deva", "Telu", "Taml", "Syrc", "Orya", "Mlym", "Laoo", "Sinh", "Mong", "Viet", "Uigh", "Geor" };

KCmpDiffNode compareNames(const SchemeBase &first, const SchemeBase &second)
{
    return compareWString(first.nameText(), second.nameText(), QStringLiteral("name"));
}

KCmpDiffNode compareColorScheme(const ThemeColorScheme &first, const ThemeColorScheme &second, const QString &name)
{
    KCmpDiffNode node(name);
    node.addIfDiffers(compareNames(first, second));
    for (int i = 0; i < int(std::size(kColors)); ++i) {
        const Color one = first.getColor(Color::SchemeColor(i)), other = second.getColor(Color::SchemeColor(i));
        KCmpDiffNode slot = KCmpDiffNode(QLatin1String(kColors[i]));
        slot.addIfDiffers(KCmpColor { one, other }.compare());
        node.addIfDiffers(slot);
    }
    return node;
}

KCmpDiffNode compareFont(const FontCollection::Font &first, const FontCollection::Font &second, const char *name)
{
    // Pairs a name with the index of its byte in the panose array. The order is that of the names,
    // not of the bytes: bArmStyle comes first and reads byte 6, bFamilyType comes third and reads
    // byte 0.
    constexpr struct {
        const char *name;
        int byte;
    } kPanose[] = { { "bArmStyle", 6 }, { "bContrast", 4 }, { "bFamilyType", 0 }, { "bLetterfrom", 7 }, { "bMidline", 8 }, { "bProportion", 3 },
        { "bSerifStyle", 1 }, { "bStrokeVariation", 5 }, { "bWeight", 2 }, { "bXHeight", 9 } };
    // Only the low eight bits count, so a value that was widened with its sign equals the same
    // byte without one: -78 and 178 both become 178.
    constexpr int Byte = 0xFF;
    KCmpDiffNode node(QString::fromLatin1(name)), panose(QStringLiteral("panose"));
    if (first.typeface != second.typeface) {
        KCmpDiffNode typeface(QStringLiteral("typeface"));
        typeface.setValues(first.typeface, second.typeface);
        node.addIfDiffers(typeface);
    }
    node.addIfDiffers(compareInt(first.pitchFamily & Byte, second.pitchFamily & Byte, QStringLiteral("pitchFamily")));
    node.addIfDiffers(compareInt(first.charset & Byte, second.charset & Byte, QStringLiteral("charset")));
    for (const auto &[part, byte] : kPanose)
        panose.addIfDiffers(compareInt(first.panose[byte], second.panose[byte], QLatin1String(part)));
    node.addIfDiffers(panose);
    return node;
}

KCmpDiffNode compareFonts(const FontCollection &first, const FontCollection &second, const QString &name)
{
    KCmpDiffNode node(name);
    node.addIfDiffers(compareFont(first.latinFont(), second.latinFont(), "lationFont"));
    node.addIfDiffers(compareFont(first.eastAsianFont(), second.eastAsianFont(), "eastAsianFont"));
    node.addIfDiffers(compareFont(first.complexScriptFont(), second.complexScriptFont(), "complexScriptFont"));
    for (const char *script : kScripts) {
        const QString one = first.typefaceFor(QLatin1String(script)), other = second.typefaceFor(QLatin1String(script));
        // It gets values just when the two typefaces differ; for equal ones a node without values
        // is handed on.
        KCmpDiffNode font(QStringLiteral("font"));
        if (one != other)
            font.setValues(one, other);
        node.addIfDiffers(font);
    }
    return node;
}

KCmpDiffNode compareFontScheme(const ThemeFontScheme &first, const ThemeFontScheme &second, const QString &name)
{
    KCmpDiffNode node(name);
    node.addIfDiffers(compareNames(first, second));
    node.addIfDiffers(compareFonts(first.majorFont(), second.majorFont(), QStringLiteral("majorFont")));
    node.addIfDiffers(compareFonts(first.minorFont(), second.minorFont(), QStringLiteral("minorFont")));
    return node;
}

/// Styles count from 1.
template <class Value> KCmpDiffNode compareStyles(const ThemeFormatScheme &first, const ThemeFormatScheme &second, const char *list, const char *countName,
    const char *item, int (ThemeFormatScheme::*count)() const, Value (ThemeFormatScheme::*at)(int) const)
{
    KCmpDiffNode node(QString::fromLatin1(list));
    const int all = (first.*count)();
    node.addIfDiffers(compareInt(all, (second.*count)(), QLatin1String(countName)));
    // The count of the first scheme serves for both, as the loop goes on only while node.differs
    // is unset: with 3 and 4 styles the counts differ and no style is read. The same test ends the
    // loop after the first style that differs, so later ones aren't reported.
    for (int i = 1; i <= all && !node.differs; ++i) {
        const Value one = (first.*at)(i), other = (second.*at)(i);
        // A missing style has nothing to compare, so just its presence is: present and missing
        // give true and false, two missing ones give false twice and count as equal.
        if (one.isNull() || other.isNull()) {
            node.addIfDiffers(compareBool(!one.isNull(), !other.isNull(), QLatin1String(item)));
            continue;
        }
        KCmpDiffNode style(QString::fromLatin1(item));
        // Value comes from the type that the accessor returns, which picks the comparison for
        // fills, lines or effects.
        style.addIfDiffers(KCmpValue<Value> { one, other }.compare());
        node.addIfDiffers(style);
    }
    return node;
}

KCmpDiffNode compareFormatScheme(const ThemeFormatScheme &first, const ThemeFormatScheme &second, const QString &name)
{
    using Formats = ThemeFormatScheme;
    KCmpDiffNode node(name);
    node.addIfDiffers(compareNames(first, second));
    // The count and the accessor of a call must belong to the same list, since the count bounds
    // the indexes given to the accessor.
    node.addIfDiffers(compareStyles(first, second, "fillStyleList", "fillCount", "fill", &Formats::fillCount, &Formats::fillAt));
    node.addIfDiffers(compareStyles(
        first, second, "backgroundFillStyleList", "backgroundFillCount", "backgroundFill", &Formats::backgroundFillCount, &Formats::backgroundFillAt));
    node.addIfDiffers(compareStyles(first, second, "lineStyleList", "outlineCount", "outline", &Formats::lineCount, &Formats::lineAt));
    node.addIfDiffers(compareStyles(first, second, "effectStyleList", "effectStyleCount", "effectStyle", &Formats::effectCount, &Formats::effectAt));
    return node;
}

template <class Scheme>
void addScheme(KCmpDiffNode &node, const Scheme *first, const Scheme *second, const char *missing, const char *name,
    KCmpDiffNode (*compare)(const Scheme &, const Scheme &, const QString &))
{
    // Contents are compared only if both sides have the scheme. Otherwise the pointers become
    // flags: one missing scheme gives a row under the name in missing, two missing ones are equal
    // flags.
    if (first && second)
        node.addIfDiffers(compare(*first, *second, QLatin1String(name)));
    else
        node.addIfDiffers(compareBool(first, second, QLatin1String(missing)));
}

}

KCmpDiffNode compareTheme(const ThemeBaseStyles &first, const ThemeBaseStyles &second, const QString &name)
{
    KCmpDiffNode node(name);
    addScheme(node, first.colorScheme(), second.colorScheme(), "hasColorScheme", "colorScheme", compareColorScheme);
    addScheme(node, first.fontScheme(), second.fontScheme(), "hasFontScheme", "fontScheme", compareFontScheme);
    addScheme(node, first.formatScheme(), second.formatScheme(), "hasFormatScheme", "formatScheme", compareFormatScheme);
    return node;
}

KCmpDiffNode compareColorMapping(const SchemeColorMapping &first, const SchemeColorMapping &second, const QString &name)
{
    KCmpDiffNode node(name);
    // Compares the numbers to which the slots are mapped, not the colours behind them.
    for (int i = 0; i < int(std::size(kColors)); ++i)
        node.addIfDiffers(compareInt(first.mapColor(Color::SchemeColor(i)), second.mapColor(Color::SchemeColor(i)), QLatin1String(kColors[i])));
    return node;
}
