/*
 * Turns numbers and dates into text by the parts of a parsed pattern. partFor chooses a part by
 * sign or condition, and text hands it to timeText, to numerals::byCode or to numberText; the
 * first and last of these walk through the tokens and append what each stands for. numberText
 * works with the absolute value, so the minus sign is put back in text, where the choice of the
 * part has said whether one is wanted. A format needs at least one part. localPattern and
 * patternOfLocal stand apart and exchange separators in unparsed patterns.
 */
#include "core/runtime/number_format.h"
#include "core/runtime/dirs.h"
#include "core/runtime/numerals.h"

#include <QDateTime>

#include <algorithm>
#include <cmath>

namespace {

using Token = NumberFormat::Token;
using Part = NumberFormat::Part;

constexpr double LastDay = 2958466; ///< the day after 9999-12-31

/// What a pattern without wishes shows: as many digits as tell something.
QString general(double value, const QLocale &locale)
{
    const double size = std::abs(value);
    const bool plain = size == 0 || (size >= 1e-4 && size < 1e11);
    QString text = plain ? QString::number(value, 'g', 10) : QString::number(value, 'G', 6);
    // Ten digits aren't enough for 12345678901, which 'g' writes with an exponent; below 1e11 it
    // is to stay plain.
    if (plain && text.contains(QLatin1Char('e')))
        text = QString::number(value, 'f', 0);
    return text.replace(QLatin1Char('.'), locale.decimalPoint());
}

// ---- Dates ----

/// Midnight and the milliseconds after it, rounded to what the pattern shows.
struct Moment {
    QDate date;
    int64_t milliseconds;

    Moment(double days, int decimals)
    {
        const int64_t step = decimals >= 3 ? 1 : decimals == 2 ? 10 : decimals == 1 ? 100 : 1000;
        // Rounding comes before the split, so that it carries over: 23:59:59.7 without decimals is
        // midnight of the next day, not a second 60.
        const int64_t all = int64_t(std::floor(days * 86400000.0 / double(step) + 0.5)) * step;
        // Neither this division nor the remainder below would fit a negative time; timeText turns
        // those away before.
        const int64_t day = all / 86400000;
        date = QDate(1899, 12, 30).addDays(day);
        milliseconds = all % 86400000;
    }
};

QString padded(int64_t number, int digits)
{
    return QStringLiteral("%1").arg(number, digits, 10, QLatin1Char('0'));
}

QString timeText(const Part &part, double value, const QLocale &locale)
{
    if (value < 0 || value >= LastDay || std::isnan(value))
        return QStringLiteral("########");
    int decimals = 0;
    for (const Token &token : part.tokens)
        decimals = token.kind == Token::SecondParts ? token.text.size() : decimals;
    const Moment moment(value, decimals);
    const int hour = int(moment.milliseconds / 3600000), minute = int(moment.milliseconds / 60000 % 60);
    const int second = int(moment.milliseconds / 1000 % 60);
    const auto number = [&](int n, int width) {
        return part.numerals > 0 ? numerals::byCode(part.numerals, n) : padded(n, width);
    };
    // Many languages inflect a month that stands beside the number of a day.
    const bool hasDay = std::any_of(part.tokens.begin(), part.tokens.end(),
        [](const Token &token) { return token.kind == Token::Day && token.text.size() <= 2; });
    const auto monthName = hasDay ? &QLocale::monthName : &QLocale::standaloneMonthName;

    QString text;
    for (const Token &token : part.tokens) {
        const int width = std::min(token.text.size(), 2);
        const auto form = token.text.size() > 3 ? QLocale::LongFormat : QLocale::ShortFormat;
        switch (token.kind) {
        case Token::Year:
            text += token.text.size() > 2 ? number(moment.date.year(), 4) : padded(moment.date.year() % 100, 2);
            break;
        case Token::BuddhistYear:
            text += token.text.size() > 2 ? padded(moment.date.year() + 543, 4) : padded((moment.date.year() + 543) % 100, 2);
            break;
        case Token::Month:
            if (token.text.size() == 5)
                text += locale.standaloneMonthName(moment.date.month(), QLocale::LongFormat).left(1);
            else
                text += token.text.size() > 2 ? (locale.*monthName)(moment.date.month(), form) : number(moment.date.month(), width);
            break;
        case Token::Day:
            text += token.text.size() > 2 ? locale.dayName(moment.date.dayOfWeek(), form) : number(moment.date.day(), width);
            break;
        // On a clock of twelve hours 0 and 12 both give 12, and 13 gives 1.
        case Token::Hour: text += number(part.twelveHours ? (hour + 11) % 12 + 1 : hour, width); break;
        case Token::Minute: text += number(minute, width); break;
        case Token::Second: text += number(second, width); break;
        case Token::SecondParts:
            // Three digits are cut or filled up to the places of the pattern: 120 milliseconds are
            // 12 with two and 1200 with four.
            text += locale.decimalPoint() + padded(moment.milliseconds % 1000, 3).leftJustified(token.text.size(), QLatin1Char('0'), true);
            break;
        // These three count on past a day, so 1.5 is 36 hours. The small addend keeps a whole hour
        // that is held as slightly less from losing one.
        case Token::AllHours: text += padded(int64_t(std::floor(value * 24 + 1e-9)), token.text.size()); break;
        case Token::AllMinutes: text += padded(int64_t(std::floor(value * 1440 + 1e-7)), token.text.size()); break;
        case Token::AllSeconds: text += padded(int64_t(std::floor(value * 86400 + 1e-5)), token.text.size()); break;
        case Token::AmPm:
            if (token.text.size() == 3)
                text += QLatin1Char(hour < 12 ? 'A' : 'P');
            else
                text += hour < 12 ? locale.amText() : locale.pmText();
            break;
        default: text += token.text; break;
        }
    }
    return text;
}

// ---- Numbers ----

/// The places of a number pattern, left and right of the point, and behind the "E".
struct Places {
    int whole = 0, wholeZeros = 0, decimals = 0, exponent = 0, scale = 0;
    bool groups = false;

    // #,##0.00 has four whole places, one of them forced, two decimals and groups. In 0,, both
    // commas stay behind the last digit and make a scale of 2, which divides by a million.
    explicit Places(const Part &part)
    {
        enum { Whole, Fraction, Power } side = Whole;
        int commas = 0;
        for (const Token &token : part.tokens) {
            if (token.kind == Token::Group) {
                ++commas;
                continue;
            }
            if (token.kind == Token::Digit) {
                // Commas between digits group them, behind the last one they divide by a thousand.
                groups = groups || (commas && side == Whole && whole);
                commas = 0;
                whole += side == Whole;
                // From the first 0 on each whole place counts, so 0## forces three digits.
                wholeZeros += side == Whole && (token.text == QLatin1String("0") || wholeZeros);
                decimals += side == Fraction;
                exponent += side == Power;
            } else if (token.kind == Token::Point) {
                side = Fraction;
            } else if (token.kind == Token::Exponent) {
                side = Power;
            }
            scale += commas;
            commas = 0;
        }
        scale += commas;
    }
};

/// As people round: 12.45 is 12.5, though the computer holds a little less.
QString rounded(double value, int decimals)
{
    constexpr int Exact = 15; // digits
    // 1.005 * 100 is held as 100.49999999999999; with 15 digits it becomes 100.5 and rounds to
    // 101, thus 1.01.
    const double factor = std::pow(10.0, decimals), all = QString::number(value * factor, 'g', Exact).toDouble();
    return QString::number(all < std::pow(10.0, Exact) ? std::round(all) / factor : value, 'f', decimals);
}

QString numberText(const Part &part, double value, const QLocale &locale)
{
    const Places places(part);
    value = std::abs(value) * std::pow(100.0, part.percents) / std::pow(1000.0, places.scale);
    int power = 0;
    if (places.exponent && value != 0) {
        // Several places before the point take the power in steps of their number.
        const int step = std::max(places.whole, 1);
        // ##0.0E+0 has a step of 3: 12345 has the power 4, taken down to 3, and shows 12.3E+3.
        // Small numbers go down too, so 0.00012 has -6 and shows 120.0E-6.
        power = int(std::floor(std::log10(value)));
        power = int(std::floor(double(power) / step)) * step;
        value /= std::pow(10.0, power);
        // Rounding may add a digit: 9.99 in 0.0E+0 would show 10.0E+0, so the power goes up and it
        // shows 1.0E+1.
        if (QString::number(value, 'f', places.decimals).section(QLatin1Char('.'), 0, 0).size() > step) {
            power += step;
            value /= std::pow(10.0, step);
        }
    }
    const QString digits = rounded(value, std::min(places.decimals, 30));
    QString whole = digits.section(QLatin1Char('.'), 0, 0), fraction = digits.section(QLatin1Char('.'), 1);
    // A zero before the point is shown only where a 0 asks for it: 0.5 is .50 in #.00 and 0.50 in
    // 0.00.
    if (whole == QLatin1String("0"))
        whole.clear();
    whole = whole.rightJustified(places.wholeZeros, QLatin1Char('0'));

    const QChar group = locale.groupSeparator();
    QString text;
    int place = 0, decimal = 0;
    enum { Whole, Fraction, Power } side = Whole;
    const auto addWhole = [&](int from, int to) {
        for (int i = from; i < to; ++i) {
            text += whole[i];
            // Counts the digits still to come, so groups are formed from the right even when the
            // first place writes several.
            const int left = whole.size() - i - 1;
            if (places.groups && left > 0 && left % 3 == 0)
                text += group;
        }
    };
    for (const Token &token : part.tokens) {
        switch (token.kind) {
        case Token::Digit:
            if (side == Whole) {
                // The first place takes all digits that have no place of their own.
                const int at = whole.size() - places.whole + place;
                // In #,##0 the number 1234567 has at = 3, and the first place writes 1,234, at
                // once. For 5 it is -3: places without a digit stay empty, or blank for a ?.
                if (at >= 0)
                    addWhole(place == 0 ? 0 : at, at + 1);
                else if (token.text == QLatin1String("?"))
                    text += QLatin1Char(' ');
                ++place;
            } else if (side == Fraction) {
                // A # shows while a digit other than 0 is still to come: in 0.### the number 1.5
                // has the fraction 500 and ends after the 5, while 1.05 keeps its inner 0.
                const bool shown = token.text == QLatin1String("0") || fraction.mid(decimal).count(QLatin1Char('0')) < fraction.size() - decimal;
                if (shown)
                    text += fraction.mid(decimal, 1);
                else if (token.text == QLatin1String("?"))
                    text += QLatin1Char(' ');
                ++decimal;
            }
            break;
        case Token::Point:
            side = Fraction;
            text += locale.decimalPoint();
            break;
        case Token::Exponent:
            // The whole power is written here, so the digit places behind it add nothing.
            side = Power;
            text += QLatin1Char('E');
            text += power < 0 ? QStringLiteral("-") : token.text.endsWith(QLatin1Char('+')) ? QStringLiteral("+") : QString();
            text += padded(std::abs(power), places.exponent);
            break;
        case Token::General: text += general(value, locale); break;
        case Token::Group:
        case Token::Text: break;
        default: text += token.text; break;
        }
    }
    return text;
}

// The letters l and g stand for <= and >=, and ! for unequal; a part without a comparison takes
// every number.
bool holds(const Part &part, double value)
{
    switch (part.comparison.unicode()) {
    case '<': return value < part.limit;
    case '>': return value > part.limit;
    case '=': return value == part.limit;
    case 'l': return value <= part.limit;
    case 'g': return value >= part.limit;
    case '!': return value != part.limit;
    default: return true;
    }
}

}

const Part &NumberFormat::partFor(double value, bool *keepsSign) const
{
    // A part of its own for negative numbers shows the sign as it likes.
    *keepsSign = value < 0;
    // A fourth part is never chosen for a number.
    const size_t numberParts = std::min<size_t>(m_parts.size(), 3);
    // Once the first part has a condition, the first that holds wins, in order, and the last of
    // the number parts takes what is left. A negative number keeps its sign here.
    if (!m_parts[0].comparison.isNull()) {
        for (size_t i = 0; i < numberParts; ++i) {
            if (holds(m_parts[i], value))
                return m_parts[i];
        }
        return m_parts[numberParts - 1];
    }
    // With 0;(0) the number -5 shows (5) and gets no minus.
    if (value < 0 && numberParts > 1) {
        *keepsSign = false;
        return m_parts[1];
    }
    return value == 0 && numberParts > 2 ? m_parts[2] : m_parts[0];
}

QString NumberFormat::format(double value, const QLocale &given) const
{
    bool sign = false;
    const Part &part = partFor(value, &sign);
    return text(part, value, sign, given);
}

QString NumberFormat::formatDate(const QDateTime &time, const QLocale &locale) const { return text(m_parts[0], timeToDate(time), false, locale); }

QString NumberFormat::text(const Part &part, double value, bool sign, const QLocale &given) const
{
    const QLocale locale = part.locale.isEmpty() ? given : QLocale(part.locale);
    if (part.hasTime)
        return timeText(part, value, locale);
    // byCode gets an int, so fractions and numbers beyond its range go on to numberText.
    if (part.numerals >= 0 && part.hasNumber && value == std::floor(value) && std::abs(value) < INT32_MAX)
        return numerals::byCode(part.numerals, int(value));
    const QString text = numberText(part, value, locale);
    // Looks at the finished text, since rounding can leave nothing: -0.001 in 0.00 shows 0.00
    // without a minus.
    const bool isZero = std::none_of(text.begin(), text.end(), [](QChar c) { return c.digitValue() > 0; });
    return sign && !isZero ? QLatin1Char('-') + text : text;
}

std::optional<uint32_t> NumberFormat::color(double value) const
{
    bool sign = false;
    return partFor(value, &sign).color;
}

/// Exchanges the signs between the places of numbers. Elsewhere they belong to dates, or stand for themselves.
static QString withSigns(const QString &pattern, QChar point, QChar group, QChar newPoint, QChar newGroup)
{
    const auto isPlace = [&](int at) { return at >= 0 && at < pattern.size() && QStringLiteral("0#?").contains(pattern[at]); };
    QString changed = pattern;
    // The sign that ends the quoted or bracketed run, null outside of one. What is inside stays
    // unchanged.
    QChar closing;
    bool isInNumber = false;
    for (int i = 0; i < pattern.size(); ++i) {
        const QChar c = pattern[i];
        if (!closing.isNull() || c == QLatin1Char('"') || c == QLatin1Char('[')) {
            closing = closing.isNull() ? QLatin1Char(c == QLatin1Char('[') ? ']' : '"') : c == closing ? QChar() : closing;
            isInNumber = false;
        } else if (c == QLatin1Char('\\') || (c == QLatin1Char('!') && (pattern.mid(i + 1, 1) == point || pattern.mid(i + 1, 1) == group))) {
            // The step of i also passes over the escaped sign, so that it is not exchanged.
            changed[i++] = QLatin1Char('\\'); // 0!.0, counts ten thousands in East Asia
            isInNumber = false;
        } else if (!isPlace(i)) {
            // People type an ordinary blank where numbers are grouped with a narrow one.
            const bool isGroup = c == group || (c.isSpace() && group.isSpace() && isPlace(i - 1) && isPlace(i + 1));
            // A separator counts only within a number or right before a place, so the comma in dd,
            // mmm stays. For German #,##0.00 becomes #.##0,00.
            isInNumber = (c == point || isGroup) && (isInNumber || isPlace(i + 1));
            if (isInNumber)
                changed[i] = isGroup ? newGroup : newPoint;
        } else {
            isInNumber = true;
        }
    }
    return changed;
}

QString localPattern(const QString &pattern, const QLocale &locale)
{
    return withSigns(pattern, QLatin1Char('.'), QLatin1Char(','), locale.decimalPoint(), locale.groupSeparator());
}

// The way back: French # ##0,00, typed with an ordinary blank, becomes #,##0.00.
QString patternOfLocal(const QString &typed, const QLocale &locale)
{
    return withSigns(typed, locale.decimalPoint(), locale.groupSeparator(), QLatin1Char('.'), QLatin1Char(','));
}

QLocale currentLocale()
{
    return QLocale(zrt::i18n::region());
}
