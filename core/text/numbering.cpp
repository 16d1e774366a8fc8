#include "core/text/numbering.h"

int TxNumbering::next(int level, const TxListEntry *list)
{
    for (int deeper = level + 1; deeper <= TxMaxLevel; ++deeper)
        m_levels[deeper].running = false;
    Level &own = m_levels[level];
    if (!list) {
        own.running = false;
        return 0;
    }
    if (own.running && own.list == *list) {
        ++own.count;
    } else {
        own = { true, *list, 0 };
    }
    return own.list.start + own.count;
}

namespace {

/// a … z, aa, bb …
QString letters(int n, char16_t first, int count = 26)
{
    return QString((n - 1) / count + 1, QChar(char16_t(first + (n - 1) % count)));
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
    for (const auto &part : parts) {
        for (; n >= part.value; n -= part.value)
            text += QLatin1String(part.digits);
    }
    return text;
}

QString digits(int n, char16_t zero)
{
    QString text = QString::number(n);
    for (QChar &c : text)
        c = QChar(char16_t(zero + c.unicode() - '0'));
    return text;
}

/// Numbers as they are written in Chinese: 23 = two ten three.
QString chinese(int n, const char16_t *names, const char16_t *units)
{
    if (n <= 0 || n > 9999)
        return QString::number(n);
    QString text;
    bool gap = false;
    for (int unit = 1000, place = 3; unit; unit /= 10, --place) {
        const int digit = n / unit % 10;
        if (!digit) {
            gap = !text.isEmpty();
            continue;
        }
        if (gap)
            text += QChar(names[0]);
        gap = false;
        if (digit != 1 || place != 1 || !text.isEmpty())
            text += QChar(names[digit]);
        if (place)
            text += QChar(units[place]);
    }
    return text;
}

constexpr char16_t ChineseDigits[] = u"〇一二三四五六七八九";
constexpr char16_t SimplifiedUnits[] = u" 十百千";

QString circled(int n, char16_t first)
{
    return n <= 10 ? QString(QChar(char16_t(first + n - 1))) : QString::number(n);
}

QString inOrder(int n, const char16_t *names, int count)
{
    return QString(QChar(names[(n - 1) % count]));
}

constexpr char16_t ThaiLetters[] = u"กขคงจฉชซฌญฎฏฐฑฒณดตถทธนบปผฝพฟภมยรลวศษสหฬอฮ";
constexpr char16_t HindiConsonants[] = u"कखगघङचछजझञटठडढणतथदधनपफबभमयरलवशषसह";
constexpr char16_t HindiVowels[] = u"अआइईउऊऋएऐओऔअंअः";
constexpr char16_t ArabicLetters[] = u"أبتثجحخدذرزسشصضطظعغفقكلمنهوي";
constexpr char16_t ArabicAbjad[] = u"أبجدهوزحطيكلمنسعفصقرشتثخذضظغ";
constexpr char16_t HebrewLetters[] = u"אבגדהוזחטיכלמנסעפצקרשת";

enum Frame : char { Plain, Stop, Right, Both, Dash, WideStop };

struct NumberStyle {
    Frame frame;
    QString (*text)(int);
};

#define TX_NUMBER(expression) [](int n) { return QString(expression); }
// In the order of the codes.
const NumberStyle kStyles[] = {
    { Stop, TX_NUMBER(letters(n, u'a')) },
    { Stop, TX_NUMBER(letters(n, u'A')) },
    { Right, TX_NUMBER(QString::number(n)) },
    { Stop, TX_NUMBER(QString::number(n)) },
    { Both, TX_NUMBER(roman(n)) },
    { Right, TX_NUMBER(roman(n)) },
    { Stop, TX_NUMBER(roman(n)) },
    { Stop, TX_NUMBER(roman(n).toUpper()) },
    { Both, TX_NUMBER(letters(n, u'a')) },
    { Right, TX_NUMBER(letters(n, u'a')) },
    { Both, TX_NUMBER(letters(n, u'A')) }, // 10
    { Right, TX_NUMBER(letters(n, u'A')) },
    { Both, TX_NUMBER(QString::number(n)) },
    { Plain, TX_NUMBER(QString::number(n)) },
    { Both, TX_NUMBER(roman(n).toUpper()) },
    { Right, TX_NUMBER(roman(n).toUpper()) },
    { Plain, TX_NUMBER(chinese(n, ChineseDigits, SimplifiedUnits)) },
    { Stop, TX_NUMBER(chinese(n, ChineseDigits, SimplifiedUnits)) },
    { Plain, TX_NUMBER(circled(n, 0x2460)) },
    { Plain, TX_NUMBER(circled(n, 0x2776)) }, // white on black
    { Plain, TX_NUMBER(circled(n, 0x2460)) }, // 20
    { Plain, TX_NUMBER(chinese(n, ChineseDigits, SimplifiedUnits)) }, // traditional
    { Stop, TX_NUMBER(chinese(n, ChineseDigits, SimplifiedUnits)) },
    { Plain, TX_NUMBER(QString::number(n)) }, // not in use, as 34, 35 and 37
    { Dash, TX_NUMBER(inOrder(n, ArabicAbjad, 28)) },
    { Dash, TX_NUMBER(inOrder(n, HebrewLetters, 22)) },
    { Plain, TX_NUMBER(digits(n, 0xFF10)) },
    { WideStop, TX_NUMBER(digits(n, 0xFF10)) },
    { Stop, TX_NUMBER(inOrder(n, HindiConsonants, 33)) },
    { Plain, TX_NUMBER(chinese(n, ChineseDigits, SimplifiedUnits)) }, // Japanese and Korean
    { Right, TX_NUMBER(digits(n, 0x0966)) }, // 30
    { Stop, TX_NUMBER(inOrder(n, HindiVowels, 11)) },
    { Stop, TX_NUMBER(digits(n, 0x0966)) },
    { Dash, TX_NUMBER(inOrder(n, ArabicLetters, 28)) },
    { Plain, TX_NUMBER(QString::number(n)) },
    { Plain, TX_NUMBER(QString::number(n)) },
    { Stop, TX_NUMBER(chinese(n, ChineseDigits, SimplifiedUnits)) }, // Korean with a stop
    { Plain, TX_NUMBER(QString::number(n)) },
    { WideStop, TX_NUMBER(chinese(n, ChineseDigits, SimplifiedUnits)) },
    { Both, TX_NUMBER(inOrder(n, ThaiLetters, 41)) },
    { Right, TX_NUMBER(inOrder(n, ThaiLetters, 41)) }, // 40
    { Stop, TX_NUMBER(inOrder(n, ThaiLetters, 41)) },
    { Both, TX_NUMBER(digits(n, 0x0E50)) },
    { Right, TX_NUMBER(digits(n, 0x0E50)) },
    { Stop, TX_NUMBER(digits(n, 0x0E50)) },
};
#undef TX_NUMBER

}

QString numberText(int style, int number)
{
    constexpr int Default = 3;
    if (style == -2)
        return QString();
    if (style < 0 || style >= int(std::size(kStyles)))
        style = Default;
    const QString text = number > 0 ? kStyles[style].text(number) : QString::number(number);
    switch (kStyles[style].frame) {
    case Stop:
        return text + QLatin1Char('.');
    case Right:
        return text + QLatin1Char(')');
    case Both:
        return QLatin1Char('(') + text + QLatin1Char(')');
    case Dash:
        return text + QLatin1Char('-');
    case WideStop:
        return text + QChar(0xFF0E);
    case Plain:
        break;
    }
    return text;
}
