#pragma once
// Installed fonts, what stands for those that are not, and which script a character belongs to.
#include <QFont>
#include <QString>
#include <QStringList>

class QRawFont;

/// Height of a font's lines, for a size of 1.
struct TxFontMetrics {
    double ascent = 0.95;
    double descent = 0.25;
    double underlinePosition = 0.1; ///< below the baseline
    double lineThickness = 0.05;
};

/// The room that letters of a missing font took, for a size of 1.
struct TxFontFit {
    double ascent = 0, descent = 0; ///< of its lines
    double spacing = 0, boldSpacing = 0; ///< between its substitute's letters, so that words are as long
};

namespace TxFonts {

/// What decides the font that shows a character.
enum Script : uint8_t {
    Latin, ///< Greek and Cyrillic too
    Asian,
    Complex,
    Symbol, ///< U+F020 to U+F0FF: codes of symbol fonts
    Emoji,
    Shared, ///< punctuation that takes the script of its surroundings
};
Script scriptOf(uint32_t character);

const QStringList &families();
/// The toolkit's lists name the vendors of families that several have, "C059 [urw]", and number fonts of presentations. No other program knows them so.
QString withoutVendor(const QString &family);
/// After fonts were loaded or dropped.
void refresh();
/// Counts these changes.
int generation();
/// The family under its own spelling; empty when it is not installed. Localised names are known too.
QString installedFamily(const QString &name);
/// Texts look different here: neither the family is installed nor one with its widths.
bool isMissing(const QString &name);
enum Kind : uint8_t { AnyKind, Serif, Monospaced };
/// An installed family with the same widths where there is one, else of the same kind, which counts for names that
/// nobody knows. Never empty.
QString substitute(const QString &name, Kind kind = AnyKind);
/// Null where a substitute takes the same room as the missing font, or nobody knows.
const TxFontFit *fitOf(const QString &missing);
/// By its name alone: files say so, and must not tell which fonts somebody has.
bool isMonospaced(const QString &name);
/// The name asks for more weight than a substitute has by itself, as "Arial Black" does.
bool isHeavy(const QString &name);

/// As long as it lives, this thread lays all texts out in that family.
class Instead {
public:
    explicit Instead(const QString &name);
    ~Instead();
    Instead(const Instead &) = delete;
    Instead &operator=(const Instead &) = delete;
};
/// Null: each text has its own.
QString familyInstead();

bool isSymbolFont(const QString &name);
/// The Unicode character for a code of a symbol font (0x20 to 0xFF); 0 when there is none.
uint32_t symbolCharacter(const QString &font, uint32_t code);
/// What letters of a symbol font show, for texts that have another font: 'm' is a µ. Other fonts' texts, and those with a
/// letter that only its font can show, stay as they are.
QString withoutSymbolFont(const QString &font, const QString &text);

/// The first installed family that has the character, the given one first. For characters that the text's font lacks.
/// language: that of the text. Chinese signs look otherwise in each that has them.
QString familyFor(uint32_t character, const QString &first, int language = 0, bool bold = false, bool italic = false);
/// The family of the same kind that lends its letters to texts in a font without them, which don't change their lines by that.
QString letterLender(const QString &family);

/// How large its letters are among those of a font that lacks them, so that words are as long as in the usual ones.
double lentSize(const QString &family, const QString &own, bool bold);
/// A sign that the face draws without its accent is none.
bool hasCharacter(const QString &family, uint32_t character, bool bold = false, bool italic = false);
/// Its letters are coloured pictures, such as emoji.
bool hasPictures(const QRawFont &font);

inline bool isKana(QChar c) { return c.unicode() >= 0x3040 && c.unicode() < 0x3100; }

/// Sizes are twips. Widths don't depend on the device.
QFont font(const QString &family, double size, bool bold, bool italic);
const TxFontMetrics &metrics(const QString &family, bool bold, bool italic);

}
