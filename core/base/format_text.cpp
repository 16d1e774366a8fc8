/*
 * Fills printf-style placeholders with values that know their own kind. Reader walks the format
 * once: plain characters are copied, and at a placeholder readPlaceholder takes the notation
 * apart, valueFor picks the value, converted makes its text and padded brings it to the width.
 * These steps share m_at, the place in the format, and m_next, the next value in turn, so a width
 * or precision given as a star must be read before the value itself is picked.
 */
#include "core/base/strings.h"

namespace zbase {
namespace {

/// What stands between "%" and the letter that names the conversion.
struct Placeholder {
    int position = -1; ///< from 0; -1: the next value
    bool left = false, plus = false, space = false, zeros = false, alternative = false;
    int width = 0;
    int precision = -1;
    QChar conversion;
};

class Reader {
public:
    Reader(const QString &format, const FormatValue *values, size_t count)
        : m_format(format)
        , m_values(values)
        , m_count(count)
    {
    }

    QString run()
    {
        QString answer;
        answer.reserve(m_format.size() + 16 * int(m_count));
        while (m_at < m_format.size()) {
            const QChar c = m_format[m_at++];
            if (c != QLatin1Char('%')) {
                answer += c;
            } else if (m_at < m_format.size() && m_format[m_at] == QLatin1Char('%')) {
                answer += m_format[m_at++];
            } else {
                const int start = m_at - 1;
                const Placeholder place = readPlaceholder();
                const FormatValue *value = valueFor(place);
                // A placeholder without a value stays readable.
                answer += value ? padded(place, converted(place, *value), *value)
                                : m_format.mid(start, m_at - start);
            }
        }
        return answer;
    }

private:
    int readNumber()
    {
        int number = 0;
        // Capped at every digit, so the number can't overflow an int; the digits beyond are still
        // read past.
        for (; m_at < m_format.size() && m_format[m_at].unicode() >= '0' && m_format[m_at].unicode() <= '9'; ++m_at)
            number = std::min(number * 10 + (m_format[m_at].unicode() - '0'), 10000);
        return number;
    }

    int readNumberOrStar()
    {
        if (m_at < m_format.size() && m_format[m_at] == QLatin1Char('*')) {
            ++m_at;
            // A star uses up a value in turn, even a text, which then counts as 0.
            const FormatValue *value = m_next < m_count ? &m_values[m_next++] : nullptr;
            return value && value->kind != FormatValue::Text ? int(std::clamp<int64_t>(value->integer, -10000, 10000)) : 0;
        }
        return readNumber();
    }

    Placeholder readPlaceholder()
    {
        Placeholder place;
        const int start = m_at;
        // Digits may be a position or a width, and only a "$" behind them tells. In "%08d" the 8
        // is read, no "$" follows, and going back lets the 0 be seen as a flag.
        const int number = readNumber();
        if (number > 0 && m_at < m_format.size() && m_format[m_at] == QLatin1Char('$')) {
            place.position = number - 1;
            ++m_at;
        } else {
            m_at = start;
        }
        for (bool more = true; more && m_at < m_format.size();) {
            switch (m_format[m_at].unicode()) {
            case '-': place.left = true; break;
            case '+': place.plus = true; break;
            case ' ': place.space = true; break;
            case '0': place.zeros = true; break;
            case '#': place.alternative = true; break;
            default: more = false;
            }
            m_at += more;
        }
        place.width = readNumberOrStar();
        // Only a star can bring a negative width, and it means left-aligned. A negative precision
        // stays as it is and counts as none.
        if (place.width < 0) {
            place.left = true;
            place.width = -place.width;
        }
        if (m_at < m_format.size() && m_format[m_at] == QLatin1Char('.')) {
            ++m_at;
            place.precision = readNumberOrStar();
        }
        // Length letters are skipped, since the value brings its own width.
        while (m_at < m_format.size() && QStringLiteral("hlLqjztwI").contains(m_format[m_at]))
            ++m_at;
        if (m_at < m_format.size())
            place.conversion = m_format[m_at++];
        return place;
    }

    const FormatValue *valueFor(const Placeholder &place)
    {
        // A stated position leaves m_next alone.
        const size_t index = place.position >= 0 ? size_t(place.position) : m_next++;
        return index < m_count && place.conversion.isLetter() ? &m_values[index] : nullptr;
    }

    // The value's kind outranks the letter: a text stays a text under "d", and a real number under
    // "x" is written as with "g".
    static QString converted(const Placeholder &place, const FormatValue &value)
    {
        const char letter = place.conversion.toLatin1();
        if (value.kind == FormatValue::Text)
            return place.precision >= 0 && letter == 's' ? value.text.left(place.precision) : value.text;
        if (value.kind == FormatValue::Real || letter == 'f' || letter == 'e' || letter == 'g' || letter == 'E'
            || letter == 'G') {
            const double number = value.kind == FormatValue::Real ? value.real : double(value.integer);
            // strchr also finds the zero that ends its string, hence the second test, for a letter
            // outside Latin-1.
            const char form = strchr("fegEG", letter) && letter ? letter : 'g';
            return signedText(place, QString::number(number, form, place.precision < 0 ? 6 : place.precision));
        }
        // A 32-bit value is cut to its own width: -1 gives eight f's in hex, not sixteen.
        const uint64_t bits = value.width == 4 ? uint32_t(value.integer) : uint64_t(value.integer);
        QString digits;
        switch (letter) {
        case 'c': return QString(QChar(ushort(value.integer)));
        case 'x':
        case 'X':
            // The precision is filled up before the prefix is added: "%#.4x" of 31 gives 0x001f.
            // With "X" the prefix is raised too, to 0X001F.
            digits = QString::number(bits, 16).rightJustified(place.precision, QLatin1Char('0'));
            if (place.alternative && bits)
                digits.prepend(QStringLiteral("0x"));
            return letter == 'X' ? digits.toUpper() : digits;
        case 'o': return QString::number(bits, 8).rightJustified(place.precision, QLatin1Char('0'));
        case 'u': return QString::number(bits).rightJustified(place.precision, QLatin1Char('0'));
        default: break;
        }
        if (value.kind == FormatValue::Unsigned)
            return signedText(place, QString::number(bits));
        // The lowest number has no positive twin.
        const uint64_t size = value.integer < 0 ? 0 - uint64_t(value.integer) : uint64_t(value.integer);
        digits = QString::number(size).rightJustified(place.precision, QLatin1Char('0'));
        return signedText(place, value.integer < 0 ? QLatin1Char('-') + digits : digits);
    }

    static QString signedText(const Placeholder &place, const QString &number)
    {
        if (number.startsWith(QLatin1Char('-')))
            return number;
        return place.plus ? QLatin1Char('+') + number : place.space ? QLatin1Char(' ') + number : number;
    }

    static QString padded(const Placeholder &place, QString text, const FormatValue &value)
    {
        const int missing = place.width - text.size();
        if (missing <= 0)
            return text;
        if (place.left)
            return text + QString(missing, QLatin1Char(' '));
        if (!place.zeros || value.kind == FormatValue::Text)
            return QString(missing, QLatin1Char(' ')) + text;
        // Zeros go between the sign and the digits: "-42" in a width of 5 becomes "-0042". text[0]
        // needs no check, as a converted number has at least one character.
        const bool hasSign = text[0] == QLatin1Char('-') || text[0] == QLatin1Char('+') || text[0] == QLatin1Char(' ');
        return text.insert(hasSign ? 1 : 0, QString(missing, QLatin1Char('0')));
    }

    // Borrowed, like the values, so a Reader must not outlive the call that made it.
    const QString &m_format;
    const FormatValue *m_values;
    size_t m_count;
    size_t m_next = 0;
    int m_at = 0;
};

}

QString formatText(const QString &format, const FormatValue *values, size_t count)
{
    return Reader(format, values, count).run();
}

}
