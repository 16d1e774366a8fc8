/*
 * Keeps a fixed table of designs, each with twelve colours and two fonts, writes one of them into
 * a theme, and tells whether a theme already has one. Writing and testing go through the same
 * colour positions and the same two Latin font slots, so a change to one of them needs the same
 * change in the other.
 */
#include "vyn/ui/galleries/design/designs.h"

#include "core/base/strings.h"
#include "core/drawing/theme.h"

using namespace drawing;

// The table is built on the first call and shared by later ones. Names stay untranslated here, so
// whoever shows them must translate them in the context "KxVynDesignCommand". Colours are written
// as red, green, blue: 0x4472C4 is 68, 114, 196.
const QVector<KOfferedDesign> &KOfferedDesign::all()
{
    // clang-format off
    static const QVector<KOfferedDesign> designs {
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Plain"), { 0x000000, 0xFFFFFF, 0x44546A, 0xE7E6E6, 0x4472C4, 0xED7D31, 0xA5A5A5, 0xFFC000, 0x5B9BD5, 0x70AD47, 0x0563C1, 0x954F72 }, "Calibri Light", "Calibri" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Harbour"), { 0x12263A, 0xFFFFFF, 0x1B4965, 0xE8F1F5, 0x1B6CA8, 0x3AAFA9, 0xF2A65A, 0x7D98A1, 0xC8553D, 0x5E548E, 0x1B6CA8, 0x5E548E }, "Trebuchet MS", "Trebuchet MS" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Meadow"), { 0x1F2A1F, 0xFFFFFF, 0x2F4B2F, 0xEFF4E8, 0x4F8A3D, 0xA3B18A, 0xE9B44C, 0x6B8F71, 0x9B5D3F, 0x3D6B6B, 0x2E7D32, 0x6D4C41 }, "Georgia", "Calibri" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Brick"), { 0x2B2220, 0xFFFFFF, 0x5A2E26, 0xF6EEE9, 0xB5452F, 0xE08E45, 0x8D6A5B, 0xD9B08C, 0x556B7A, 0x7A8450, 0xB5452F, 0x7A5C61 }, "Cambria", "Calibri" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Orchid"), { 0x241B2F, 0xFFFFFF, 0x4A3267, 0xF3EFF8, 0x7B4FA6, 0xC65D9E, 0x5C7AEA, 0xF0A868, 0x4FB3BF, 0x9A8C98, 0x5C4AA8, 0x8E5C8E }, "Century Gothic", "Century Gothic" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Sand"), { 0x3B3428, 0xFFFDF8, 0x6B5B3E, 0xF5EEDC, 0xB08D57, 0x7C9A92, 0xC97B5A, 0xD8B365, 0x8C8474, 0x5F7470, 0x8A6D3B, 0x7C6A6A }, "Garamond", "Garamond" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Graphite"), { 0x23272E, 0xFFFFFF, 0x343A43, 0xD9DEE5, 0x4FA3E0, 0xF2B544, 0x63C29B, 0xE36E5D, 0xA58BD9, 0x8FA3B8, 0x7FC4F5, 0xC7B2EC }, "Arial", "Arial" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Midnight"), { 0x0B1B3A, 0xFFFFFF, 0x142C5C, 0xD6E2F5, 0x2FA8D8, 0xF7B32B, 0x6DD3A0, 0xF26A6A, 0xA78BFA, 0x8CB4E0, 0x7FD0F0, 0xC9B8FF }, "Verdana", "Verdana" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Pine"), { 0x10302A, 0xFFFFFF, 0x1C4A40, 0xDDEBE4, 0x5CB88F, 0xE8C15A, 0x8ED1C4, 0xE28B5E, 0xB6C96B, 0x7FA99B, 0x9BE0C4, 0xD7CFA1 }, "Georgia", "Verdana" },
        { QT_TRANSLATE_NOOP("KxVynDesignCommand", "Paper"), { 0x222222, 0xFFFFFF, 0x555555, 0xF2F2F2, 0x333333, 0x7F7F7F, 0xC0392B, 0xA6A6A6, 0x595959, 0xBFBFBF, 0x1F4E79, 0x7F7F7F }, "Times New Roman", "Arial" },
    };
    // clang-format on
    return designs;
}

// The parts are bits: 1 replaces the colours, 2 the fonts, 3 both.
HRESULT KOfferedDesign::applyTo(ITheme *theme, int parts) const
{
    const ThemeBaseStyles *before = theme->baseStyles();
    // Work goes on in a copy, so whatever is not replaced below stays as the theme had it.
    auto styles = before ? std::make_unique<ThemeBaseStyles>(*before) : std::make_unique<ThemeBaseStyles>();
    if (parts & Colors) {
        auto *scheme = new ThemeColorScheme;
        // The position in the table is cast straight to the scheme's colour, so both must keep the
        // same order.
        for (int i = 0; i < 12; ++i)
            scheme->setColor(Color::SchemeColor(i), Color::fromRgb(colors[i]));
        scheme->setName(QString::fromLatin1(name));
        styles->setColorScheme(scheme);
    }
    if (parts & Fonts) {
        // Other scripts keep theirs.
        auto *fonts = before && before->fontScheme() ? new ThemeFontScheme(*before->fontScheme()) : new ThemeFontScheme;
        // The collection comes in by value: only its Latin font is changed, and the result has to
        // be set again.
        const auto withLatin = [](FontCollection fonts, const char *latin) {
            fonts.setLatinFont(FontCollection::Font(QString::fromLatin1(latin)));
            return fonts;
        };
        fonts->setMajorFont(withLatin(fonts->majorFont(), headings));
        fonts->setMinorFont(withLatin(fonts->minorFont(), body));
        fonts->setName(QString::fromLatin1(name));
        styles->setFontScheme(fonts);
    }
    // The theme gets the bare pointer, and the smart pointer no longer deletes the styles.
    theme->setBaseStyles(styles.release());
    return S_OK;
}

// Takes one part, not a sum of bits: anything other than Fonts is answered for the colours.
bool KOfferedDesign::isIn(ITheme *theme, int part) const
{
    const ThemeBaseStyles *styles = theme->baseStyles();
    if (!styles)
        return false;
    if (part == Fonts) {
        const ThemeFontScheme *fonts = styles->fontScheme();
        // Both fonts must match: Meadow and Pine share Georgia for headings, and only the body
        // font tells them apart. The scheme's name does not count.
        return fonts && fonts->majorFont().latinFont().typeface == QLatin1String(headings)
            && fonts->minorFont().latinFont().typeface == QLatin1String(body);
    }
    const ThemeColorScheme *scheme = styles->colorScheme();
    for (int i = 0; scheme && i < 12; ++i) {
        if (scheme->getColor(Color::SchemeColor(i)) != Color::fromRgb(colors[i]))
            return false;
    }
    // Without a scheme the loop does not run and this gives false; otherwise all twelve colours
    // were equal.
    return scheme;
}
