#pragma once
#include <QChar>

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
