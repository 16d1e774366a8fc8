#pragma once
#include <QString>

/// In Turkish and Azerbaijani i and İ are one letter, ı and I another.
inline bool hasDotlessI(int language)
{
    constexpr int Turkish = 0x1F, Azerbaijani = 0x2C, Family = 0x3FF;
    return (language & Family) == Turkish || (language & Family) == Azerbaijani;
}

inline QChar upperCase(QChar letter, int language)
{
    // Micrograms would become milligrams: the capital of µ looks like M.
    constexpr ushort Micro = 0xB5;
    if (letter == QChar(Micro))
        return letter;
    return letter == QLatin1Char('i') && hasDotlessI(language) ? QChar(0x130) : letter.toUpper();
}

inline QChar lowerCase(QChar letter, int language)
{
    const bool isOther = hasDotlessI(language);
    return isOther && letter == QLatin1Char('I') ? QChar(0x131) : isOther && letter == QChar(0x130) ? QChar('i') : letter.toLower();
}

/// Whose capitals a letter has. On Turkish computers English counts as Turkish until somebody marks it, which nobody does.
int languageOfCapitals(const QString &text, int at, int language);

/// A letter of words that are shown in capitals. Greek ones have no accents there.
QChar shownCapital(const QString &text, int at, int language);

/// The s of old prints.
constexpr char16_t LongS = 0x017F;

/// Whether a is what people look for with b, whatever its case. In Turkish I is the capital of ı and İ that of i, but English words
/// stand among Turkish ones, and nobody marks them. An s finds the long one, but who looks for that writes old texts anew.
inline bool isSameLetter(QChar a, QChar b)
{
    constexpr char16_t SmallDotless = 0x0131, CapitalDotted = 0x0130;
    if (b == QChar(LongS))
        return a == b;
    const auto isPair = [&](QChar small, QChar capital) { return (a == small && b == capital) || (a == capital && b == small); };
    return a == b || a.toCaseFolded() == b.toCaseFolded() || isPair(QChar(SmallDotless), QLatin1Char('I')) || isPair(QLatin1Char('i'), QChar(CapitalDotted));
}
