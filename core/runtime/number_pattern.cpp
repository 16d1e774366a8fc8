/*
 * Turns the text of a pattern into the parts and tokens that formatting works from. The reader
 * walks the text once from left to right: a bare semicolon opens a new part, and anything else is
 * read as one element that adds tokens or sets properties of the current part. A last pass over
 * each part settles what could not be known on the way, such as whether "m" means months or
 * minutes. Broken patterns raise no error: what can't be understood is kept as text or dropped.
 */
#include "core/runtime/number_format.h"

#include "core/runtime/dirs.h"

namespace {

using Token = NumberFormat::Token;
using Part = NumberFormat::Part;

// Good for one run, since the position only moves forward and is never set back.
class PatternReader {
public:
    explicit PatternReader(const QString &pattern)
        : m_pattern(pattern)
    {
    }

    // Starts with one part, so an empty pattern still gives one without tokens. Semicolons in
    // quotes, in brackets or after a backslash never split, because readOne() takes those elements
    // whole.
    std::vector<Part> run()
    {
        std::vector<Part> parts(1);
        // The position may end up one past the size, after a lone backslash or an open quote, so
        // this has to compare with "<" and not "!=".
        while (m_at < m_pattern.size()) {
            if (m_pattern[m_at] == QLatin1Char(';')) {
                ++m_at;
                parts.emplace_back();
            } else {
                readOne(parts.back());
            }
        }
        for (Part &part : parts)
            finish(part);
        return parts;
    }

private:
    // Compares without regard to case. Near the end the piece is shorter than the word and simply
    // doesn't match. The word is read as Latin-1.
    bool startsWith(const char *word) const
    {
        return m_pattern.midRef(m_at, int(strlen(word))).compare(QLatin1String(word), Qt::CaseInsensitive) == 0;
    }

    // Neighbouring literals grow into one token: "a" in quotes followed by \b is stored as "ab".
    static void add(Part &part, Token::Kind kind, const QString &text)
    {
        if (kind == Token::Literal && !part.tokens.empty() && part.tokens.back().kind == Token::Literal)
            part.tokens.back().text += text;
        else
            part.tokens.push_back({ kind, text });
    }

    // Takes the whole row of one letter, in either case, and moves past it. The letter must be
    // given in lower case, as only the pattern's side is lowered here.
    QString run(QChar letter)
    {
        const int start = m_at;
        while (m_at < m_pattern.size() && m_pattern[m_at].toLower() == letter)
            ++m_at;
        return m_pattern.mid(start, m_at - start);
    }

    // Reads one element at the current position. Each way out must move the position forward, or
    // run() would never end.
    void readOne(Part &part)
    {
        // These markers go before the single letters, else the "M" of "AM" would be taken for a
        // month.
        for (const char *word : { "AM/PM", "A/P", "\xE4\xB8\x8A\xE5\x8D\x88/\xE4\xB8\x8B\xE5\x8D\x88" }) {
            const QString marker = QString::fromUtf8(word);
            if (m_pattern.midRef(m_at, marker.size()).compare(marker, Qt::CaseInsensitive) == 0) {
                add(part, Token::AmPm, marker);
                part.twelveHours = true;
                m_at += marker.size();
                return;
            }
        }
        // Also goes before the letters, as its first "e" would otherwise become a year.
        if (startsWith("General")) {
            add(part, Token::General, {});
            part.hasNumber = true;
            m_at += 7;
            return;
        }
        const QChar c = startsWith("!.") || startsWith("!,") ? QLatin1Char('\\') : m_pattern[m_at]; // as East Asian offices write it
        const QChar letter = c.toLower();
        switch (letter.unicode()) {
        case '"': return readQuoted(part);
        case '[': return readBracket(part);
        case '\\':
            // At the very end mid() gives an empty string, so a lone backslash prints nothing.
            add(part, Token::Literal, m_pattern.mid(m_at + 1, 1));
            m_at += 2;
            return;
        case '_': // as wide as the next sign
            add(part, Token::Literal, QStringLiteral(" "));
            m_at += 2;
            return;
        case '*': // fills a cell, which a label has not
            m_at += 2;
            return;
        case 'y':
        case 'm':
        case 'd':
        case 'h':
        case 's':
        case 'b': return readDateLetter(part, letter);
        case 'a': // days of the week in eastern patterns: aaa, aaaa
            if (startsWith("aaa"))
                add(part, Token::Day, run(letter));
            else
                add(part, Token::Literal, run(letter));
            return;
        case 'e':
            // An exponent needs a capital E, a digit sign or General earlier in the part, and a
            // sign right after it. "0.00E+00" gives the token "E+" and then two digits; any other
            // row of "e" is a year in four digits.
            if (c == QLatin1Char('E') && part.hasNumber && m_at + 1 < m_pattern.size()
                && (m_pattern[m_at + 1] == QLatin1Char('+') || m_pattern[m_at + 1] == QLatin1Char('-'))) {
                add(part, Token::Exponent, m_pattern.mid(m_at, 2));
                m_at += 2;
            } else {
                add(part, Token::Year, QStringLiteral("yyyy"));
                run(letter);
            }
            return;
        case '0':
        case '#':
        case '?':
            add(part, Token::Digit, c);
            part.hasNumber = true;
            ++m_at;
            return;
        case '.': return readPoint(part);
        // Grouping and scaling commas get the same token here; only their place among the digits
        // tells them apart.
        case ',': add(part, Token::Group, c); break;
        case '%':
            // Only a bare percent sign counts. In quotes or after a backslash it is mere text and
            // leaves the count alone.
            ++part.percents;
            add(part, Token::Literal, c);
            break;
        case '@': add(part, Token::Text, c); break;
        default: add(part, Token::Literal, c); break;
        }
        ++m_at;
    }

    void readQuoted(Part &part)
    {
        const int end = m_pattern.indexOf(QLatin1Char('"'), m_at + 1);
        // Without a closing quote the text runs to the end of the pattern.
        const int last = end < 0 ? m_pattern.size() : end;
        add(part, Token::Literal, m_pattern.mid(m_at + 1, last - m_at - 1));
        m_at = last + 1;
    }

    void readDateLetter(Part &part, QChar letter)
    {
        static const std::map<ushort, Token::Kind> kinds = { { 'y', Token::Year }, { 'b', Token::BuddhistYear },
            { 'm', Token::Month }, { 'd', Token::Day }, { 'h', Token::Hour }, { 's', Token::Second } };
        // The calendar must be known before the first "y", so a bracket such as [$-107041E] works
        // only on letters after it. The map's at() throws for letters other than these six, which
        // the caller's switch rules out.
        add(part, part.isBuddhist && letter == QLatin1Char('y') ? Token::BuddhistYear : kinds.at(letter.unicode()), run(letter).toLower());
    }

    void readPoint(Part &part)
    {
        // "ss.00" counts parts of seconds.
        if (!part.tokens.empty() && (part.tokens.back().kind == Token::Second || part.tokens.back().kind == Token::AllSeconds)
            && m_pattern.midRef(m_at + 1, 1) == QLatin1String("0")) {
            // The point gets no token of its own. Stepping over it lets run() collect the zeros,
            // so "ss.00" leaves "00" in the token.
            ++m_at;
            add(part, Token::SecondParts, run(QLatin1Char('0')));
            return;
        }
        add(part, Token::Point, QStringLiteral("."));
        ++m_at;
    }

    void readBracket(Part &part)
    {
        const int end = m_pattern.indexOf(QLatin1Char(']'), m_at);
        // An open bracket makes all the rest literal, semicolons included.
        if (end < 0) {
            add(part, Token::Literal, m_pattern.mid(m_at));
            m_at = m_pattern.size();
            return;
        }
        const QString inside = m_pattern.mid(m_at + 1, end - m_at - 1), lower = inside.toLower();
        m_at = end + 1;
        if (inside.startsWith(QLatin1Char('$'))) {
            const int dash = inside.indexOf(QLatin1Char('-'));
            // For "$€-407" the dash is at 2, so one sign is taken: "€". Without a dash, -1 takes
            // all after the "$".
            add(part, Token::Literal, inside.mid(1, dash < 0 ? -1 : dash - 1));
            bool good = false;
            // The number is hexadecimal: in 107041E the low 16 bits, 041E, are the language and
            // the next 8 bits, 07, the calendar. Without a dash the text still starts with "$", so
            // toInt() fails and neither is set.
            const int look = inside.mid(dash + 1).toInt(&good, 16), lcid = look & 0xFFFF;
            constexpr int ThaiCalendar = 7;
            part.isBuddhist = good && (look >> 16 & 0xFF) == ThaiCalendar;
            if (dash >= 0 && good && lcid)
                part.locale = zrt::i18n::lcidToLocale(lcid);
        } else if (lower.startsWith(QLatin1String("dbnum"))) {
            // No number, or an unreadable one, gives 0 and so plain digits.
            part.numerals = lower.midRef(5).toInt();
        } else if (!lower.isEmpty() && lower.count(lower[0]) == lower.size() && QStringLiteral("hms").contains(lower[0])) {
            // Only a row of one same letter counts, as in [h] or [hh]. [hm] falls through to the
            // conditions and has no effect.
            add(part, lower[0] == QLatin1Char('h') ? Token::AllHours : lower[0] == QLatin1Char('m') ? Token::AllMinutes : Token::AllSeconds, lower);
        } else if (const auto color = colorNames().find(lower); color != colorNames().end()) {
            part.color = color->second;
        } else {
            // What is no condition either vanishes without a trace in the output.
            readCondition(part, inside);
        }
    }

    // Keys must be in lower case, since the bracket's text is lowered before the search.
    static const std::map<QString, uint32_t> &colorNames()
    {
        // German spreadsheets copy their own words.
        static const std::map<QString, uint32_t> names { { "black", 0 }, { "schwarz", 0 }, { "blue", 0xFF }, { "blau", 0xFF }, { "green", 0xFF00 },
            { QStringLiteral("gr\u00FCn"), 0xFF00 }, { "cyan", 0xFFFF }, { "red", 0xFF0000 }, { "rot", 0xFF0000 }, { "magenta", 0xFF00FF },
            { "yellow", 0xFFFF00 }, { "gelb", 0xFFFF00 }, { "white", 0xFFFFFF }, { "weiss", 0xFFFFFF } };
        return names;
    }

    static void readCondition(Part &part, const QString &inside)
    {
        // Longer signs stand first: if "<" were tried before "<=", "<=5" would leave "=5", which
        // reads as a limit of 0.
        static const struct { const char *sign; char meaning; } signs[] = {
            { "<>", '!' }, { "<=", 'l' }, { ">=", 'g' }, { "<", '<' }, { ">", '>' }, { "=", '=' },
        };
        for (const auto &known : signs) {
            if (inside.startsWith(QLatin1String(known.sign))) {
                part.comparison = QLatin1Char(known.meaning);
                part.limit = inside.mid(int(strlen(known.sign))).toDouble();
                return;
            }
        }
    }

    /// An "m" after hours or before seconds means minutes.
    static void finish(Part &part)
    {
        // Set only while the last token that counts was a month, so that seconds coming next can
        // still turn it into minutes.
        Token *month = nullptr;
        Token::Kind before = Token::Literal;
        for (Token &token : part.tokens) {
            // Literals don't come between: in "mm:ss" the colon is skipped and the seconds find
            // the month.
            if (token.kind == Token::Literal || token.kind == Token::AmPm)
                continue;
            // Three or more letters stay a month even beside hours, since minutes have at most
            // two.
            if (token.kind == Token::Month && token.text.size() <= 2 && (before == Token::Hour || before == Token::AllHours))
                token.kind = Token::Minute;
            if ((token.kind == Token::Second || token.kind == Token::AllSeconds) && month && month->text.size() <= 2)
                month->kind = Token::Minute;
            month = token.kind == Token::Month ? &token : nullptr;
            before = token.kind;
            // Relies on the order of Token::Kind: Year and all after it are dates or times, so a
            // new kind must go on the right side of Year.
            part.hasTime = part.hasTime || token.kind >= Token::Year;
        }
    }

    // Only a reference: the string must live until run() has returned.
    const QString &m_pattern;
    int m_at = 0;
};

}

/// Each number that is shown goes through all of it. Spreadsheets take a quarter of this.
constexpr int LongestPattern = 1000;

// The cut comes before reading, so a quote or bracket opened before it counts as unclosed. The
// shortened copy lives until run() is done.
NumberFormat::NumberFormat(const QString &pattern)
    : m_parts(PatternReader(pattern.left(LongestPattern)).run())
{
}

NumberFormat::~NumberFormat() = default;
