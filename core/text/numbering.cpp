/*
 * Numbers paragraphs in two separate steps. TxNumbering keeps one list per level and turns
 * paragraphs, given in the order they come, into integers; numberText() writes an integer in a
 * style, for which kStyles tells how the text is made and what goes around it. Only the counting
 * has a state, so a paragraph left out or given twice shifts the numbers after it.
 */
#include "core/text/numbering.h"
#include "core/runtime/numerals.h"

#include <algorithm>
#include <climits>

using namespace numerals;

int TxNumbering::next(int level, const TxListEntry *list)
{
    // Whatever ran below this level ends here, so a deeper list starts afresh when it comes back,
    // while lists of lower levels go on. The level must lie between 0 and TxMaxLevel, as it serves
    // as an index.
    for (int deeper = level + 1; deeper <= TxMaxLevel; ++deeper)
        m_levels[deeper].running = false;
    Level &own = m_levels[level];
    if (!list) {
        own.running = false;
        return 0;
    }
    // With a start of 3, paragraphs get 3, 4, 5, and 3 again once the run was broken or another
    // list came between at this level.
    if (own.running && own.list == *list) {
        ++own.count;
    } else {
        own = { true, *list, 0 };
    }
    // Added in 64 bits, as a start of INT_MAX and a count of 1 would overflow an int; such a list
    // stays at INT_MAX.
    return int(std::min<int64_t>(int64_t(own.list.start) + own.count, INT_MAX)); // files may begin there
}

namespace {

constexpr char16_t HindiConsonants[] = u"कखगघङचछजझञटठडढणतथदधनपफबभमयरलवशषसह";
// The last two vowels take two code units each; the 11 in kStyles counts only the single ones
// before them.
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
    { Plain, TX_NUMBER(chinese(n)) },
    { Stop, TX_NUMBER(chinese(n)) },
    { Plain, TX_NUMBER(circled(n, 0x2460)) },
    { Plain, TX_NUMBER(circled(n, 0x2460)) }, // white circles
    { Plain, TX_NUMBER(circled(n, 0x2776)) }, // 20: black ones
    { Plain, TX_NUMBER(chinese(n)) }, // traditional
    { Stop, TX_NUMBER(chinese(n)) },
    { Plain, TX_NUMBER(QString::number(n)) }, // not in use, as 34, 35 and 37
    { Dash, TX_NUMBER(inOrder(n, ArabicAbjad, 28)) },
    { Dash, TX_NUMBER(inOrder(n, HebrewLetters, 22)) },
    { Plain, TX_NUMBER(digits(n, 0xFF10)) },
    { WideStop, TX_NUMBER(digits(n, 0xFF10)) },
    { Stop, TX_NUMBER(inOrder(n, HindiConsonants, 33)) },
    { Plain, TX_NUMBER(chinese(n)) }, // Japanese and Korean
    { Right, TX_NUMBER(digits(n, 0x0966)) }, // 30
    { Stop, TX_NUMBER(inOrder(n, HindiVowels, 11)) },
    { Stop, TX_NUMBER(digits(n, 0x0966)) },
    { Dash, TX_NUMBER(inOrder(n, ArabicLetters, 28)) },
    { Plain, TX_NUMBER(QString::number(n)) },
    { Plain, TX_NUMBER(QString::number(n)) },
    { Stop, TX_NUMBER(chinese(n)) }, // Korean with a stop
    { Plain, TX_NUMBER(QString::number(n)) },
    { WideStop, TX_NUMBER(chinese(n)) },
    { Both, TX_NUMBER(thaiLetters(n)) },
    { Right, TX_NUMBER(thaiLetters(n)) }, // 40
    { Stop, TX_NUMBER(thaiLetters(n)) },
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
    // Only numbers from 1 reach the style's function. Others are written as digits but keep the
    // frame, so style 12 turns 0 into "(0)".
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
