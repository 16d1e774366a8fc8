/*
 * Writes whole numbers in letters, Roman, Chinese, circled and other signs. Each system has a
 * function of its own, and byCode() picks one by its number. Several of them compute from n - 1
 * and check nothing below 1, so direct callers must pass 1 or more.
 */
#include "core/runtime/numerals.h"

namespace numerals {

QString letters(int n, char16_t first, int count)
{
    constexpr int Most = 32767; // the highest number of a list: each row of letters makes the next one longer
    // 28 gives 27 / 26 + 1 = 2 copies of the letter at 27 % 26 = 1: "bb".
    return n > Most ? QString::number(n) : QString((n - 1) / count + 1, QChar(char16_t(first + (n - 1) % count)));
}

QString roman(int n)
{
    static constexpr struct {
        int value;
        const char *digits;
    } parts[] = { { 1000, "m" }, { 900, "cm" }, { 500, "d" }, { 400, "cd" }, { 100, "c" }, { 90, "xc" }, { 50, "l" },
        { 40, "xl" }, { 10, "x" }, { 9, "ix" }, { 5, "v" }, { 4, "iv" }, { 1, "i" } };
    if (n > 32767)
        return QString::number(n);
    QString text;
    // Pairs such as "iv" stand in the table as values of their own, so taking the largest first is
    // enough: 14 is "x", then "iv".
    for (const auto &part : parts) {
        for (; n >= part.value; n -= part.value)
            text += QLatin1String(part.digits);
    }
    return text;
}

QString digits(int n, char16_t zero)
{
    QString text = QString::number(n);
    for (QChar &c : text) {
        if (c.isDigit())
            c = QChar(char16_t(zero + c.unicode() - '0'));
    }
    return text;
}

QString chinese(int n)
{
    static constexpr char16_t names[] = u"〇一二三四五六七八九", units[] = u" 十百千";
    if (n <= 0 || n > 9999)
        return QString::number(n);
    QString text;
    bool gap = false;
    for (int unit = 1000, place = 3; unit; unit /= 10, --place) {
        const int digit = n / unit % 10;
        if (!digit) {
            // A zero is written only once a later digit follows: 205 is 二百〇五, but 20 is 二十.
            gap = !text.isEmpty();
            continue;
        }
        if (gap)
            text += QChar(names[0]);
        gap = false;
        // A leading ten goes without its one: 14 is 十四, but 114 is 一百一十四.
        if (digit != 1 || place != 1 || !text.isEmpty())
            text += QChar(names[digit]);
        if (place)
            text += QChar(units[place]);
    }
    return text;
}

QString circled(int n, char16_t first)
{
    return n <= 10 ? QString(QChar(char16_t(first + n - 1))) : QString::number(n);
}

QString inOrder(int n, const char16_t *names, int count)
{
    return QString(QChar(names[(n - 1) % count]));
}

QString thaiLetters(int n)
{
    // 42 starts again with the first letter.
    return inOrder(n, u"กขคงจฉชซฌญฎฏฐฑฒณดตถทธนบปผฝพฟภมยรลวศษสหฬอฮ", 41);
}

QString byCode(int code, int n)
{
    // Guards the systems below, where n - 1 would reach before the first sign.
    if (n <= 0)
        return QString::number(n);
    switch (code) {
    case 1:
    case 22: return chinese(n);
    case 4: return roman(n).toUpper();
    case 5: return roman(n);
    case 6: return letters(n, u'A');
    case 7: return letters(n);
    case 15: return QLatin1Char('(') + QString::number(n) + QLatin1Char(')');
    case 16: return circled(n);
    case 31: return thaiLetters(n);
    case 32: return digits(n, 0x0E50);
    default: return QString::number(n);
    }
}

}
