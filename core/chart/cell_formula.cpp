/*
 * Works out spreadsheet formulas, and finds, moves and translates what they refer to. Calculation
 * evaluates while it reads: each step of precedence calls the next tighter one, from comparisons
 * down to atoms, and functions come from a table. One flag tells that a formula asks for more than
 * is known here, another that its result is an error. The later functions don't evaluate but scan
 * the text: withMovedPlaces hands each reference to a callback, and copying formulas and
 * collecting their cells build on it. The last two exchange decimal and separating signs for a
 * language.
 */
#include "core/chart/cell_formula.h"

#include "core/base/budget.h"

#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <cmath>
#include <numeric>

namespace chart {

namespace {

// kName brings two groups of its own, quoted and plain name, and patterns that embed it have to
// count them in. What may not follow a place keeps "LOG10(" from being read as a cell.
constexpr char kName[] = "(?:'((?:[^']|'')+)'|([\\p{L}_][\\p{L}\\p{N}_.]*))!", kPlace[] = "(\\$?)([A-Za-z]{1,3})(\\$?)([1-9][0-9]{0,6})(?![\\p{L}\\p{N}_(.!])";

/// A value, or the cells of a range for the functions that take them all.
struct Operand {
    // Counts only while cells is empty; single() makes a value of either.
    Cell value;
    Range cells;
    bool isWrong = false; ///< an error, which counts only where the value is wanted
};
using Operands = std::vector<Operand>;

/// Spreadsheets compare fifteen digits: 0.1 + 0.2 is 0.3.
bool isSameAmount(double a, double b) { return std::abs(a - b) <= 2e-15 * std::max(std::abs(a), std::abs(b)); }

/// As spreadsheets sort: numbers before texts. Empty cells are like 0 and like no text.
int orderOf(const Cell &a, const Cell &b)
{
    const bool isText = a.kind == Cell::Text, isOtherText = b.kind == Cell::Text;
    // Only two filled cells of different kinds are decided by their kind. An empty one goes on to
    // the comparison below, where it equals both 0 and the empty text.
    if (isText != isOtherText && a.kind != Cell::Empty && b.kind != Cell::Empty)
        return isText ? 1 : -1;
    return isText || isOtherText ? a.text.compare(b.text, Qt::CaseInsensitive) : isSameAmount(a.number, b.number) ? 0 : a.number > b.number ? 1 : -1;
}

/// "5-Jan-2026" and "$1,000", but not "Team 1".
static bool mayBeAmount(const QString &text)
{
    static const QRegularExpression letters(QStringLiteral("\\p{L}+"));
    const auto isMonth = [](const QString &word) {
        constexpr int Months = 12, Shortest = 3;
        for (int month = 1; month <= Months; ++month) {
            for (const QLocale &language : { QLocale::c(), QLocale::system() }) {
                if (word.size() >= Shortest && language.monthName(month).startsWith(word, Qt::CaseInsensitive))
                    return true;
            }
        }
        return false;
    };
    // A digit is a must, and each run of letters has to begin the name of a month, in English or
    // in the system's language: "12 Mai" passes where that is German. Callers use this to give up
    // where spreadsheets might read an amount that isn't understood here.
    bool isIt = std::any_of(text.begin(), text.end(), [](QChar c) { return c.isDigit(); });
    for (auto words = letters.globalMatch(text); isIt && words.hasNext();)
        isIt = isMonth(words.next().captured());
    return isIt;
}

/// What SUMIF and its kind look for: a value, or one after a sign, ">=10"; "*" and "?" stand for other letters.
class Wanted {
public:
    explicit Wanted(const Cell &cell)
    {
        // The signs of two characters stand before those of one, or ">=10" would be split into ">"
        // and "=10". All parts are optional, so any text matches.
        static const QRegularExpression form(QStringLiteral("^(<>|<=|>=|<|>|=)?(.*)$"), QRegularExpression::DotMatchesEverythingOption);
        const QRegularExpressionMatch parts = form.match(cell.kind == Cell::Empty ? QStringLiteral("0") : cell.value());
        m_sign = parts.captured(1);
        m_value.text = parts.captured(2);
        m_value.number = m_value.text.toDouble(&m_isNumber);
        m_value.kind = m_isNumber ? Cell::Number : Cell::Text;
        // escape() has put a backslash before each star and question mark, which is what the
        // replacements look for: "a.b*" becomes "a\.b.*", with the dot still a plain dot.
        const QString pattern = QRegularExpression::escape(m_value.text).replace(QLatin1String("\\*"), QLatin1String(".*")).replace(QLatin1String("\\?"), QLatin1String("."));
        // Many stars would try for ever.
        m_words = QRegularExpression(QLatin1String("(*LIMIT_MATCH=10000)") + QRegularExpression::anchoredPattern(pattern), QRegularExpression::CaseInsensitiveOption);
    }
    bool isMeant(const Cell &cell) const
    {
        // Codes and years that stand as texts are found by their number.
        bool isCode = false;
        // Only for equal and unequal: a text "2026" is found by 2026 or "<>2025", but "<" and ">"
        // compare it as the text that it is.
        const double code = m_isNumber && cell.kind == Cell::Text && (m_sign.isEmpty() || m_sign == QLatin1String("=") || m_sign == QLatin1String("<>")) ? cell.text.toDouble(&isCode) : 0;
        if (isCode)
            return (code == m_value.number) != (m_sign == QLatin1String("<>"));
        // An empty cell is like the wanted value only when that is empty, too, as in "=" with
        // nothing behind it.
        const bool isAlike = (cell.kind == Cell::Number) == m_isNumber && (cell.kind != Cell::Empty || m_value.text.isEmpty());
        // "<>" turns the whole answer round, so that "<>5" also means texts and empty cells.
        // Callers have to mind this where a range goes on behind the filled part of a sheet.
        if (m_sign.isEmpty() || m_sign == QLatin1String("=") || m_sign == QLatin1String("<>"))
            return (isAlike && (m_isNumber ? cell.number == m_value.number : m_words.match(cell.text).hasMatch())) != (m_sign == QLatin1String("<>"));
        const int order = orderOf(cell, m_value);
        // Here the sign is one of "<", ">", "<=" and ">=", and only the longer two accept
        // equality: ">=10" takes 10 by its length and 12 by its first character.
        return isAlike && cell.kind != Cell::Empty && ((order == 0 && m_sign.size() == 2) || (m_sign[0] == QLatin1Char('<') ? order < 0 : order > 0));
    }

    /// Spreadsheets take words for dates and shares where there are such, and "~" before a star for that star.
    bool isKnownFor(const std::vector<Cell> &cells) const
    {
        // A wanted word such as "1/2/2026" is no number here, but could mean one in a spreadsheet.
        // That makes a difference only when the range holds numbers.
        const bool hasNumbers = std::any_of(cells.begin(), cells.end(), [](const Cell &cell) { return cell.kind == Cell::Number; });
        return !m_value.text.contains(QLatin1Char('~')) && (m_isNumber || !hasNumbers || !mayBeAmount(m_value.text));
    }

private:
    QString m_sign;
    Cell m_value;
    bool m_isNumber = false;
    QRegularExpression m_words;
};

/// Reads a formula from left to right and works it out on the way.
class Calculation {
public:
    // Value works out a result. Cells asks which range a name leads to: there OFFSET and INDEX
    // answer with cells, a colon may join two such answers, and whole columns are cut to the
    // filled part.
    enum Result { Value, Cells };
    Calculation(const QString &formula, const QString &sheet, const Workbook &book, Result result = Value, QHash<QString, Cell> *totals = nullptr)
        : m_text(formula)
        , m_sheet(sheet)
        , m_book(book)
        , m_result(result)
        , m_totals(totals)
    {
    }
    bool isKnown() const { return m_isGood; }
    /// Of a name.
    Range cells()
    {
        const Operand result = compared();
        return m_isGood && !m_isWrong && rest().isEmpty() ? result.cells : Range();
    }
    std::optional<Cell> run()
    {
        constexpr int Longest = 8192; // in spreadsheets, too
        if (m_text.size() > Longest)
            return std::nullopt;
        // compared() stops at the first sign that it can't use, so anything left over means that
        // the formula wasn't understood.
        const Cell result = single(compared());
        if (!rest().isEmpty()) // "A1:B2 B:B" and the like
            fail();
        // A reference to an empty cell shows 0, not nothing.
        return !m_isGood || m_isWrong ? std::nullopt : std::optional<Cell>(result.kind == Cell::Empty ? number(0) : result);
    }

private:
    /// It asks for more than is known here; what follows no longer counts.
    Cell fail()
    {
        m_isGood = false;
        // At the end of the text no take() finds anything, so that all loops up the call chain run
        // out by themselves.
        m_at = m_text.size();
        return {};
    }
    Cell wrong()
    {
        // Unlike after fail(), reading goes on, because IFERROR or a branch of IF that isn't taken
        // may still drop the error.
        m_isWrong = true;
        return {};
    }
    Cell number(double value)
    {
        // Operators and functions needn't test their input: 1/0, the root of -1 and the mean of
        // nothing arrive here as infinite or NaN and become errors.
        if (!std::isfinite(value))
            return wrong();
        Cell cell;
        cell.kind = Cell::Number;
        cell.number = value;
        return cell;
    }
    Cell text(const QString &value)
    {
        constexpr int Longest = 32767; // each cell could be twice as long as the one before
        if (value.size() > Longest)
            return wrong();
        Cell cell;
        cell.kind = Cell::Text;
        cell.text = value;
        return cell;
    }
    /// Cells with errors hold their names.
    Cell sound(const Cell &cell) { return cell.isError() ? wrong() : cell; }
    Cell single(const Operand &operand)
    {
        const Range &cells = operand.cells;
        // An error of an argument waits in its operand and becomes one of the whole calculation
        // only here, where the value is wanted.
        m_isWrong |= operand.isWrong;
        if (cells.isEmpty())
            return operand.value;
        const bool isOne = cells.top == cells.bottom && cells.left == cells.right;
        // A block of cells where one value is needed isn't worked out here, so it counts as
        // unknown rather than as an error.
        return isOne ? sound(m_book.cell(cells.sheet, cells.top, cells.left)) : fail();
    }
    double amount(const Operand &operand)
    {
        const Cell cell = single(operand);
        bool isNumber = cell.kind != Cell::Text;
        const double value = isNumber ? cell.number : cell.text.toDouble(&isNumber);
        // "12" converts, "abc" is an error. "$1,000" is neither: a spreadsheet may well read it as
        // an amount, so the formula counts as unknown instead of wrong.
        return isNumber ? value : mayBeAmount(cell.text) ? fail().number : wrong().number;
    }

    QStringRef rest()
    {
        // Moves the position for good; others call this just to get past the blanks.
        while (m_at < m_text.size() && m_text[m_at].isSpace())
            ++m_at;
        return m_text.midRef(m_at);
    }
    bool take(const char *sign)
    {
        if (!rest().startsWith(QLatin1String(sign)))
            return false;
        m_at += int(qstrlen(sign));
        return true;
    }
    QRegularExpressionMatch take(const QRegularExpression &form)
    {
        rest();
        // Matches only right at the position, but sees the whole text. Without a match the
        // captured length is 0, and the position stays.
        const QRegularExpressionMatch match = form.match(m_text, m_at, QRegularExpression::NormalMatch, QRegularExpression::AnchoredMatchOption);
        m_at += match.capturedLength();
        return match;
    }

    Operand compared()
    {
        Operand left = joined();
        for (;;) {
            // Longer signs are tried first, or "<" would take the first half of "<=" and "<>".
            // Each test runs only if none before it took its sign, because a successful take()
            // already moves on.
            const bool isUneven = take("<>"), isAtMost = !isUneven && take("<="), isAtLeast = !isUneven && !isAtMost && take(">=");
            const bool isLess = !isUneven && !isAtMost && !isAtLeast && take("<"), isMore = !isUneven && !isAtMost && !isAtLeast && !isLess && take(">");
            if (!isUneven && !isAtMost && !isAtLeast && !isLess && !isMore && !take("="))
                return left;
            const Cell a = single(left);
            const int order = orderOf(a, single(joined()));
            left = { number(isUneven ? order : isAtMost ? order <= 0 : isAtLeast ? order >= 0 : isLess ? order < 0 : isMore ? order > 0 : !order), {} };
            // Unequal hands over the order itself, which may be -1 or larger than 1; here it
            // becomes 0 or 1, as for the other signs.
            left.value.number = left.value.number != 0;
        }
    }
    Operand joined()
    {
        Operand left = sum();
        while (take("&")) {
            const QString begin = single(left).value();
            left = { text(begin + single(sum()).value()), {} };
        }
        return left;
    }
    Operand sum()
    {
        Operand left = product();
        for (;;) {
            const bool isMinus = take("-");
            if (!isMinus && !take("+"))
                return left;
            const double a = amount(left), b = amount(product());
            // A difference below fifteen digits is nothing: 0.1+0.2-0.3 would leave about 5.6E-17,
            // but gives 0. For a plus, the amounts cancel out when a is about -b.
            left = { number(isSameAmount(a, isMinus ? b : -b) ? 0 : isMinus ? a - b : a + b), {} };
        }
    }
    Operand product()
    {
        Operand left = power();
        for (;;) {
            const bool isShare = take("/");
            if (!isShare && !take("*"))
                return left;
            const double a = amount(left), b = amount(power());
            left = { number(isShare ? a / b : a * b), {} };
        }
    }
    Operand power()
    {
        Operand left = factor();
        // Works from left to right: 2^3^2 is 8^2 = 64. The minus belongs to factor(), so -2^2 is
        // 4.
        while (take("^")) {
            const double a = amount(left);
            left = { number(std::pow(a, amount(factor()))), {} };
        }
        return left;
    }
    /// A minus before a power counts first, as spreadsheets have it.
    Operand factor()
    {
        // Brackets, signs and arguments all nest through here, so this one limit keeps long chains
        // of them from using up the stack. After fail() nothing is read any more, so the depth
        // needn't be set back.
        constexpr int Deepest = 100;
        if (++m_depth > Deepest)
            return { fail(), {} };
        Operand operand;
        if (take("-"))
            operand = { number(-amount(factor())), {} };
        else if (take("+"))
            operand = factor();
        else
            operand = atom();
        // Joins what two parts lead to into the block that spans both: $A$2:INDEX($A:$A,5) becomes
        // A2:A5, provided that column A is filled that far.
        while (m_result == Cells && take(":")) {
            const Range other = atom().cells;
            Range &all = operand.cells;
            all = { all.sheet, std::min(all.top, other.top), std::min(all.left, other.left), std::max(all.bottom, other.bottom), std::max(all.right, other.right) };
        }
        while (take("%"))
            operand = { number(amount(operand) / 100), {} };
        --m_depth;
        return operand;
    }
    Operand atom()
    {
        // The order of the attempts below matters. "2:3" has to be tried as rows before digits
        // take the 2, and functions and TRUE come before names, which would match their letters as
        // well. A place that turns out to lie beyond the sheet is given back and tried as a name.
        static const QRegularExpression digits(QStringLiteral("[0-9]*\\.?[0-9]+(?:[Ee][+-]?[0-9]+)?")), words(QStringLiteral("\"((?:[^\"]|\"\")*)\"")),
            place(QStringLiteral("(?:%1)?%2(?::%2)?").arg(QLatin1String(kName), QLatin1String(kPlace))), function(QStringLiteral("(?:_xlfn\\.)?([A-Za-z][A-Za-z0-9.]*)\\s*\\(")),
            truth(QStringLiteral("(?:(TRUE)|FALSE)\\b(?!\\()"), QRegularExpression::CaseInsensitiveOption);
        if (take("(")) {
            const Operand inner = compared();
            return take(")") ? inner : Operand { fail(), {} };
        }
        if (const auto match = take(words); match.hasMatch())
            return { text(match.captured(1).replace(QLatin1String("\"\""), QLatin1String("\""))), {} };
        if (const auto match = take(place); match.hasMatch()) {
            Operand cells;
            cells.cells = Range::parse(match.captured());
            if (cells.cells.sheet.isEmpty())
                cells.cells.sheet = m_sheet;
            if (!cells.cells.isEmpty())
                return isThere(cells.cells, match.captured()) ? cells : Operand { fail(), {} };
            m_at = match.capturedStart(); // "YTD2026" is a name
        }
        static const QRegularExpression lines(QStringLiteral("((?:%1)?)(?:\\$?([A-Za-z]{1,3}):\\$?([A-Za-z]{1,3})|\\$?([1-9][0-9]{0,6}):\\$?([1-9][0-9]{0,6}))(?![\\p{L}\\p{N}_(.!$:])").arg(QLatin1String(kName)));
        if (const auto match = take(lines); match.hasMatch()) {
            const QString sheet = match.captured(1);
            Operand all;
            // Group 1 is the sheet with its "!", and groups 2 and 3 lie inside it, so columns are
            // 4 and 5 and rows 6 and 7. "2:3" becomes A2:XFD3, and "B:C" runs from B1 to the last
            // row of C.
            all.cells = match.captured(4).isEmpty() ? Range::parse(sheet + QLatin1Char('A') + match.captured(6) + QLatin1String(":XFD") + match.captured(7))
                                                    : Range::parse(sheet + match.captured(4) + QLatin1String("1:") + match.captured(5) + QString::number(Workbook::MostRows));
            if (all.cells.sheet.isEmpty())
                all.cells.sheet = m_sheet;
            if (!isThere(all.cells, sheet))
                return { fail(), {} };
            // For a value the range stays whole, since COUNTIF needs to know how many empty cells
            // lie behind the filled ones.
            return m_result == Cells ? Operand { {}, filled(all.cells) } : all;
        }
        static const QRegularExpression error(QStringLiteral("(?:%1)?#(?:REF!|N/A|DIV/0!|VALUE!|NAME\\?|NUM!|NULL!)").arg(QLatin1String(kName)));
        if (take(error).hasMatch())
            return { wrong(), {} };
        if (const auto match = take(digits); match.hasMatch())
            return { number(match.captured().toDouble()), {} };
        if (const auto match = take(truth); match.hasMatch())
            return { number(!match.captured(1).isEmpty()), {} };
        if (const auto match = take(function); match.hasMatch())
            return call(match.captured(1).toUpper());
        static const QRegularExpression name(QStringLiteral("(?:%1)?([\\p{L}_][\\p{L}\\p{N}_.]*)").arg(QLatin1String(kName)));
        if (const auto match = take(name); match.hasMatch())
            return named(match.captured(3), match.captured(1) + match.captured(2));
        return { fail(), {} };
    }

    /// formula: what names them.
    bool isThere(const Range &cells, const QString &formula) const
    {
        const bool isInOtherBook = m_result == Value && formula.contains(QLatin1Char('['));
        return !isInOtherBook && !cells.isEmpty() && m_book.sheetNames().contains(cells.sheet, Qt::CaseInsensitive) && m_book.hasRead(cells);
    }
    Operand named(const QString &name, const QString &sheet)
    {
        constexpr int MostNames = 20, Longest = 1000; // each series of a chart may ask
        const QString meant = m_book.definitionOf(name, sheet.isEmpty() ? m_sheet : sheet);
        bool isFixed = true; // others lead elsewhere from each cell
        // The text that comes back isn't used; the callback only looks at each place. A1 without
        // dollar signs in a name means another cell for each cell that asks, and which one asks
        // isn't known here. When cells are wanted, the empty text skips this test.
        withMovedPlaces(m_result == Value ? meant : QString(), [&isFixed](CellPlace &place) {
            isFixed = isFixed && (place.keepsRow || place.line == CellPlace::Column) && (place.keepsColumn || place.line == CellPlace::Row);
            return true;
        });
        // m_names counts for the whole calculation, not for each level, so names that stand for
        // each other in a circle come to an end.
        if (meant.isEmpty() || !isFixed || meant.size() > Longest || ++m_names > MostNames)
            return { fail(), {} };
        // The definition is read by the same methods, in place of the formula. m_sheet stays, so
        // places without a sheet still mean that of the formula.
        const QString outer = std::exchange(m_text, meant);
        const int at = std::exchange(m_at, 0);
        const Operand value = compared();
        const bool isWhole = rest().isEmpty();
        m_text = outer, m_at = at;
        // The position has just been set back into the outer text, so a failure inside the name
        // has to be repeated to stop the outer reading, too.
        return m_isGood && isWhole ? value : Operand { fail(), {} };
    }

    /// Those that a function leads to from others.
    Operand reached(const QString &name, const Operands &arguments)
    {
        // An argument that is missing gives the usual value. Clamping comes before the conversion,
        // because a huge double doesn't fit an int.
        const auto at = [&](size_t i, int usual) {
            constexpr double Far = Workbook::MostRows;
            return i < arguments.size() ? int(std::clamp(amount(arguments[i]), -Far, Far)) : usual;
        };
        Range cells = arguments[0].cells;
        const bool isIndex = name == QLatin1String("INDEX"), isAcross = isIndex && arguments.size() == 2 && cells.rows() == 1;
        const int height = isIndex ? 1 : at(3, cells.rows()), width = isIndex ? 1 : at(4, cells.columns());
        // INDEX counts from 1 and OFFSET from 0, and isIndex makes up for that as 1 or 0.
        // INDEX(A1:A10,3) moves down by 2 to A3, and INDEX(A1:J1,3), a single row, goes across to
        // C1. OFFSET(A1,1,0,5) moves down by 1 and is 5 high: A2:A6.
        cells.top += isAcross ? 0 : at(1, 0) - isIndex, cells.left += isAcross ? at(1, 0) - 1 : at(2, isIndex) - isIndex;
        cells.bottom = cells.top + height - 1, cells.right = cells.left + width - 1;
        const bool isThere = !arguments[0].cells.isEmpty() && !cells.isEmpty() && cells.top >= 0 && cells.left >= 0 && cells.bottom < Workbook::MostRows && cells.right < Workbook::MostColumns;
        return isThere ? Operand { {}, cells } : Operand { wrong(), {} };
    }
    Operand call(const QString &name)
    {
        Operands arguments;
        const int begin = m_at;
        // Asking for the bracket first allows functions without arguments, as PI(). An argument
        // left empty, as in IF(A1,,2), ends in fail(), and so does a formula that stops before its
        // bracket.
        while (m_isGood && !take(")")) {
            if (!arguments.empty() && !take(","))
                return { fail(), {} };
            // Each argument gets an error flag of its own. In IF(A1=0,0,1/A1) the last one is
            // wrong for an A1 of 0, but that stays with its operand and is forgotten when IF
            // doesn't ask for it.
            const bool wasWrong = std::exchange(m_isWrong, false);
            arguments.push_back(compared());
            arguments.back().isWrong |= std::exchange(m_isWrong, wasWrong);
        }
        struct Function {
            const char *name;
            size_t least, most; ///< arguments
            Cell (*run)(Calculation &, const Operands &);
        };
        using C = Calculation;
        using A = const Operands &;
        // Lambdas without captures become plain function pointers, which lets the table be a
        // constant. The number of arguments is checked against least and most before run is
        // called, so a[1] needs no test where least is 2.
        constexpr size_t Any = 255;
        static constexpr Function functions[] = {
            { "IF", 2, 3, [](C &c, A a) { return c.amount(a[0]) != 0 ? c.single(a[1]) : a.size() == 3 ? c.single(a[2]) : c.number(0); } },
            { "IFERROR", 2, 2, [](C &c, A a) {
                 // Clears the flag, so that it tells about the first argument alone. The second
                 // exchange answers whether that one was wrong and puts the former state back in
                 // one go.
                 const bool wasWrong = std::exchange(c.m_isWrong, false);
                 const Cell value = c.single(a[0]);
                 return std::exchange(c.m_isWrong, wasWrong) ? c.single(a[1]) : value;
             } },
            { "AND", 1, Any, [](C &c, A a) { return c.number(!c.has(c.numbersOf(a), false)); } },
            { "OR", 1, Any, [](C &c, A a) { return c.number(c.has(c.numbersOf(a), true)); } },
            { "NOT", 1, 1, [](C &c, A a) { return c.number(c.amount(a[0]) == 0); } },
            { "ABS", 1, 1, [](C &c, A a) { return c.number(std::abs(c.amount(a[0]))); } },
            { "INT", 1, 1, [](C &c, A a) { return c.number(std::floor(c.amount(a[0]))); } },
            { "SQRT", 1, 1, [](C &c, A a) { return c.number(std::sqrt(c.amount(a[0]))); } },
            { "EXP", 1, 1, [](C &c, A a) { return c.number(std::exp(c.amount(a[0]))); } },
            { "LN", 1, 1, [](C &c, A a) { return c.number(std::log(c.amount(a[0]))); } },
            { "LOG10", 1, 1, [](C &c, A a) { return c.number(std::log10(c.amount(a[0]))); } },
            { "SIN", 1, 1, [](C &c, A a) { return c.number(std::sin(c.amount(a[0]))); } },
            { "COS", 1, 1, [](C &c, A a) { return c.number(std::cos(c.amount(a[0]))); } },
            { "PI", 0, 0, [](C &c, A) { return c.number(M_PI); } },
            { "NA", 0, 0, [](C &c, A) { return c.wrong(); } }, // where a line shall have no point
            { "POWER", 2, 2, [](C &c, A a) { return c.number(std::pow(c.amount(a[0]), c.amount(a[1]))); } },
            { "MOD", 2, 2, [](C &c, A a) {
                 const double value = c.amount(a[0]), by = c.amount(a[1]);
                 // Rounding down gives the result the sign of the divisor: MOD(-3,2) is -3 - 2 *
                 // -2 = 1. A divisor of 0 yields NaN and so an error.
                 return c.number(value - by * std::floor(value / by));
             } },
            { "ROUND", 2, 2, [](C &c, A a) { return c.rounded(a, std::round); } },
            { "ROUNDUP", 2, 2, [](C &c, A a) { return c.rounded(a, std::ceil); } },
            { "ROUNDDOWN", 2, 2, [](C &c, A a) { return c.rounded(a, std::floor); } },
            { "PMT", 3, 5, [](C &c, A a) {
                 const double rate = c.amount(a[0]), count = c.amount(a[1]), now = c.amount(a[2]), then = a.size() > 3 ? c.amount(a[3]) : 0;
                 const double growth = std::pow(1 + rate, count), early = a.size() > 4 && c.amount(a[4]) != 0 ? 1 + rate : 1;
                 // Without interest growth is 1, and the general form would divide by 0: 1200 in
                 // 12 payments is then simply -100 each. early is for payments at the beginning of
                 // a period.
                 return c.number(rate == 0 ? -(now + then) / count : -(now * growth + then) * rate / (early * (growth - 1)));
             } },
            { "SUM", 1, Any, [](C &c, A a) { return c.number(sumOf(c.numbersOf(a))); } },
            { "COUNTA", 1, Any, [](C &c, A a) { return c.countOf(a, [](const Cell &cell) { return cell.kind != Cell::Empty; }); } },
            { "COUNT", 1, Any, [](C &c, A a) { return c.countOf(a, [](const Cell &cell) { return cell.kind == Cell::Number; }); } },
            { "AVERAGE", 1, Any, [](C &c, A a) { return c.average(c.numbersOf(a)); } },
            { "PRODUCT", 1, Any, [](C &c, A a) {
                 const std::vector<double> values = c.numbersOf(a);
                 return c.number(values.empty() ? 0 : std::accumulate(values.begin(), values.end(), 1.0, std::multiplies<>()));
             } },
            { "MIN", 1, Any, [](C &c, A a) { return c.sorted(a, [](const std::vector<double> &values) { return values.empty() ? 0 : values.front(); }); } },
            { "MAX", 1, Any, [](C &c, A a) { return c.sorted(a, [](const std::vector<double> &values) { return values.empty() ? 0 : values.back(); }); } },
            { "MEDIAN", 1, Any, [](C &c, A a) {
                 // Both indexes meet in the middle for an odd count and are its two neighbours for
                 // an even one: 5 values take 2 and 2, 4 values take 1 and 2. sorted() has put
                 // them in order before.
                 return c.sorted(a, [](const std::vector<double> &values) { return values.empty() ? NAN : (values[(values.size() - 1) / 2] + values[values.size() / 2]) / 2; });
             } },
            { "STDEV", 1, Any, [](C &c, A a) { return c.deviation(c.numbersOf(a)); } },
            { "STDEV.S", 1, Any, [](C &c, A a) { return c.deviation(c.numbersOf(a)); } },
            { "SUMPRODUCT", 1, Any, [](C &c, A a) { return c.sumOfProducts(a); } },
            { "SUMIF", 2, 3, [](C &c, A a) { return c.number(sumOf(c.numbersWhere(a))); } },
            { "SUBTOTAL", 2, 255, [](C &c, A a) { return c.subtotal(a); } },
            { "SUMIFS", 3, 255, [](C &c, A a) { return c.number(sumOf(c.numbersWhereAll(a))); } },
            { "AVERAGEIFS", 3, 255, [](C &c, A a) { return c.average(c.numbersWhereAll(a)); } },
            { "AVERAGEIF", 2, 3, [](C &c, A a) { return c.average(c.numbersWhere(a)); } },
            { "COUNTIF", 2, 2, [](C &c, A a) {
                 const Wanted wanted(c.single(a[1]));
                 const std::vector<Cell> cells = c.cellsIn(a[0].cells);
                 // cellsIn() stops where the sheet's filled part ends. When empty cells are wanted
                 // as well, as for COUNTIF(B:B,"<>x"), the rest of the column has to be added by
                 // its number alone.
                 const double behind = wanted.isMeant(Cell()) ? a[0].cells.count() - double(cells.size()) : 0;
                 return !wanted.isKnownFor(cells) ? c.fail() : c.number(behind + double(std::count_if(cells.begin(), cells.end(), [&](const Cell &cell) { return wanted.isMeant(cell); })));
             } },
            { "COUNTIFS", 2, 255, [](C &c, A a) {
                 const std::vector<bool> areMeant = c.whereAll(a, 0);
                 return c.number(double(std::count(areMeant.begin(), areMeant.end(), true)));
             } },
            { "TEXT", 2, 2, [](C &c, A a) {
                 const Cell value = c.single(a[0]);
                 const NumberFormat format(patternOfLocal(c.single(a[1]).value(), currentLocale())); // as people write it there, also in files
                 return c.text(value.kind == Cell::Text ? value.text : format.format(value.number, currentLocale()));
             } },
            { "MATCH", 2, 3, [](C &c, A a) {
                 const double way = a.size() > 2 ? c.amount(a[2]) : 1;
                 // placeOf() counts from 0, MATCH from 1. When nothing is found the error flag is
                 // already set, and the 0 that comes out here isn't used. Lists in descending
                 // order aren't worked out.
                 return way < 0 ? c.fail() : c.number(c.placeOf(c.single(a[0]), a[1].cells, way != 0) + 1);
             } },
            { "VLOOKUP", 3, 4, [](C &c, A a) {
                 Range first = a[1].cells;
                 // Only the first column is searched; the result then comes from the full block in
                 // the same row.
                 first.right = first.left;
                 const int row = c.placeOf(c.single(a[0]), first, a.size() < 4 || c.amount(a[3]) != 0);
                 return c.cellIn(a[1].cells, row, c.amount(a[2]) - 1);
             } },
            { "INDEX", 2, 3, [](C &c, A a) {
                 const bool isAcross = a.size() == 2 && a[0].cells.rows() == 1;
                 const double place = c.amount(a[1]) - 1;
                 // A row or column of 0 means the whole line, which is no single value.
                 const bool isLine = place < 0 || (a.size() == 3 && c.amount(a[2]) < 1); // all of it, for SUM and its kind
                 return isLine ? c.fail() : c.cellIn(a[0].cells, isAcross ? 0 : place, isAcross ? place : a.size() == 3 ? c.amount(a[2]) - 1 : 0);
             } },
        };
        // OFFSET isn't in the table, so in a formula that wants a value it counts as unknown.
        if (m_result == Cells && arguments.size() > 1 && (name == QLatin1String("OFFSET") || name == QLatin1String("INDEX")))
            return reached(name, arguments);
        const auto function = std::find_if(std::begin(functions), std::end(functions), [&](const Function &each) {
            return name == QLatin1String(each.name) && arguments.size() >= each.least && arguments.size() <= each.most;
        });
        // An unknown function, or a known one with the wrong number of arguments, tells nothing
        // about the result, so this is no error of the formula.
        if (function == std::end(functions))
            return { fail(), {} };
        // IF, IFERROR and those that count get their arguments even if one is wrong, because they
        // may not need its value or count it as something. For all others one wrong argument
        // decides.
        const bool seesErrors = name.startsWith(QLatin1String("IF")) || name.startsWith(QLatin1String("COUNT"));
        if (!seesErrors && std::any_of(arguments.begin(), arguments.end(), [](const Operand &each) { return each.isWrong; }))
            return { wrong(), {} };
        constexpr int Short = 100;
        const bool isLong = m_totals && std::any_of(arguments.begin(), arguments.end(), [](const Operand &each) { return each.cells.count() > Short; });
        // Many cells of a sheet often ask for the same total. The key is the sheet, the function
        // and the arguments as written; the sheet belongs to it because places without one mean
        // another cell elsewhere. It holds no values, so the totals are good only as long as the
        // cells don't change.
        const QString question = isLong ? m_sheet + QLatin1Char('!') + name + m_text.midRef(begin, m_at - begin) : QString();
        if (const auto known = isLong ? m_totals->constFind(question) : QHash<QString, Cell>::const_iterator(); isLong && known != m_totals->constEnd())
            return { *known, {} };
        const Cell result = function->run(*this, arguments);
        if (isLong && m_isGood && !m_isWrong)
            m_totals->insert(question, result);
        return { result, {} };
    }

    static bool has(const std::vector<double> &values, bool truth)
    {
        return std::any_of(values.begin(), values.end(), [truth](double value) { return (value != 0) == truth; });
    }
    static double sumOf(const std::vector<double> &values) { return std::accumulate(values.begin(), values.end(), 0.0); }
    Cell countOf(const Operands &arguments, bool (*isMeant)(const Cell &))
    {
        double count = 0;
        for (const Operand &argument : arguments) {
            // An argument that is an error becomes a text, so that COUNTA counts it and COUNT
            // doesn't.
            const Cell value = argument.isWrong ? text(QStringLiteral("#N/A")) : argument.value;
            const std::vector<Cell> cells = argument.cells.isEmpty() ? std::vector<Cell> { value } : cellsIn(argument.cells);
            count += double(std::count_if(cells.begin(), cells.end(), isMeant));
        }
        return number(count);
    }
    Cell average(const std::vector<double> &values) { return number(sumOf(values) / double(values.size())); }
    Cell deviation(const std::vector<double> &values)
    {
        const double count = double(values.size()), mean = sumOf(values) / count;
        const double squares = std::accumulate(values.begin(), values.end(), 0.0, [mean](double sum, double value) { return sum + (value - mean) * (value - mean); });
        // Divides by one less than the count, as for a sample: 2 and 4 have squares of 1 + 1, and
        // the result is the root of 2. A single value gives 0/0 and so an error.
        return number(std::sqrt(squares / (count - 1)));
    }
    Cell sorted(const Operands &arguments, double (*choose)(const std::vector<double> &))
    {
        std::vector<double> values = numbersOf(arguments);
        std::sort(values.begin(), values.end());
        return number(choose(values));
    }
    /// Away from zero and back to it, whatever its sign. 7.000000000000001 is a 7 that was worked out.
    Cell rounded(const Operands &arguments, double (*round)(double))
    {
        // The scale also takes negative digits: ROUND(1234,-2) has 0.01, rounds 12.34 to 12 and
        // gives 1200.
        const double value = amount(arguments[0]), scale = std::pow(10, std::trunc(amount(arguments[1])));
        // Rounds the amount without its sign, which copysign puts back: ROUNDDOWN(-2.57,1) goes
        // from 25.7 to 25 and gives -2.5. Fifteen digits on the way save ROUND(1.005,2): the
        // product 100.49999999999999 becomes 100.5 and then 101, so the result is 1.01.
        return number(std::copysign(round(QString::number(std::abs(value) * scale, 'g', 15).toDouble()) / scale, value));
    }
    /// Whole columns and rows, as far as the sheet is filled.
    Range filled(Range cells) const
    {
        // Only ranges that reach the sheet's very end are cut. At least one row or column remains,
        // even if the range begins behind the filled part.
        if (cells.bottom == Workbook::MostRows - 1)
            cells.bottom = std::max(cells.top, m_book.rowCount(cells.sheet) - 1);
        if (cells.right == Workbook::MostColumns - 1)
            cells.right = std::max(cells.left, m_book.columnCount(cells.sheet) - 1);
        return cells;
    }
    std::vector<Cell> cellsIn(const Range &named)
    {
        const Range cells = filled(named);
        constexpr int MostCells = 100000;
        std::vector<Cell> all;
        // Rows times columns is worked out in 64 bits, since a whole sheet has more cells than an
        // int can count. An argument that is no range ends here, too.
        if (cells.isEmpty() || qint64(cells.rows()) * cells.columns() > MostCells) {
            fail();
            return all;
        }
        for (int row = cells.top; row <= cells.bottom; ++row) {
            for (int column = cells.left; column <= cells.right; ++column)
                all.push_back(m_book.cell(cells.sheet, row, column));
        }
        // However often a formula names them.
        constexpr size_t LettersOfOne = 32;
        // Long texts cost more to compare, so one of 320 letters counts as 11 cells. The sum runs
        // through the whole formula and isn't set back between functions.
        for (const Cell &cell : all)
            m_effort += 1 + size_t(cell.text.size()) / LettersOfOne;
        constexpr int64_t CellsOfStep = 16; // charts may name any number of cells
        // The shared budget is charged only when cells behind a name are wanted: 800 cells take 1
        // + 50 steps from it.
        if (m_effort > MostEffort || (m_result == Cells && !Budget::take(1 + int64_t(all.size()) / CellsOfStep))) {
            fail();
            all.clear();
        }
        return all;
    }
    Cell cellIn(const Range &cells, double row, double column)
    {
        if (cells.isEmpty())
            return fail();
        // Compared as doubles, before the conversion to int, so an index of any size is turned
        // away here. Fractions are then cut off.
        const bool isInside = row >= 0 && column >= 0 && row < cells.rows() && column < cells.columns();
        return isInside ? sound(m_book.cell(cells.sheet, cells.top + int(row), cells.left + int(column))) : wrong();
    }
    /// In a row or column; -1: nowhere. isSorted: the last that isn't behind it will do.
    int placeOf(const Cell &wanted, const Range &line, bool isSorted)
    {
        static const QRegularExpression signs(QStringLiteral("[*?~]")); // which stand for other letters
        if (!isSorted && wanted.text.contains(signs))
            fail();
        int place = -1, index = 0;
        int highest = -1;
        for (const Cell &cell : cellsIn(line)) {
            const int order = cell.kind == wanted.kind ? orderOf(cell, wanted) : 1;
            // An exact search stops at its first hit, while a sorted one moves on as long as cells
            // aren't behind the wanted one: looking for 5 in 1, 3, 7 ends at place 1. Cells of
            // another kind count as behind it and never match.
            if (order == 0 || (isSorted && order < 0))
                place = index;
            if (isSorted && order < highest) // spreadsheets find any place in a list without order
                fail();
            highest = cell.kind == wanted.kind ? std::max(highest, std::clamp(order, -1, 1)) : highest;
            if (order == 0 && !isSorted)
                break;
            ++index;
        }
        if (place < 0)
            wrong();
        return place;
    }
    Cell sumOfProducts(const Operands &arguments)
    {
        std::vector<double> products;
        for (const Operand &argument : arguments) {
            const std::vector<Cell> cells = cellsIn(argument.cells);
            // The first argument sets the length and fills it with ones to multiply; for the
            // others this changes nothing, and the next test compares their length with it.
            products.resize(&argument == &arguments.front() ? cells.size() : products.size(), 1);
            if (cells.size() != products.size())
                return wrong();
            for (size_t i = 0; i < cells.size(); ++i)
                products[i] *= sound(cells[i]).number;
        }
        return number(sumOf(products));
    }
    /// SUMIF and AVERAGEIF look at some cells, and may take the numbers from others that lie alike.
    std::vector<double> numbersWhere(const Operands &arguments)
    {
        const Wanted wanted(single(arguments[1]));
        const Range &from = arguments[0].cells;
        Range values = arguments.back().cells;
        if (arguments.size() == 2)
            values = from;
        // Only the first cell of the range of numbers counts; its size is that of the range
        // searched. SUMIF(A2:A10,"x",C2) adds from C2:C10.
        values.bottom = values.top + from.rows() - 1, values.right = values.left + from.columns() - 1;
        const std::vector<Cell> cells = cellsIn(from), others = cellsIn(values);
        // Whole columns may be filled to different rows. If empty cells are wanted and the numbers
        // go on below the searched cells, some that should count weren't read.
        const bool goesOn = cells.size() < others.size() && wanted.isMeant(Cell()); // behind the end of a shorter sheet
        if (goesOn || !wanted.isKnownFor(cells))
            fail();
        std::vector<double> numbers;
        for (size_t i = 0; i < std::min(cells.size(), others.size()); ++i) {
            if (wanted.isMeant(cells[i]) && sound(others[i]).kind == Cell::Number)
                numbers.push_back(others[i].number);
        }
        return numbers;
    }
    /// What totals of tables are written as: sums, as long as nothing is hidden.
    Cell subtotal(Operands arguments)
    {
        constexpr double Sum = 9, SumOfShown = 109;
        const double kind = amount(arguments[0]);
        // The first argument was the kind of total; what stays are the ranges.
        arguments.erase(arguments.begin());
        double sum = 0;
        for (const Operand &argument : arguments) {
            const Range &cells = argument.cells;
            for (const auto &[row, column] : m_book.places(cells)) {
                const Cell cell = sound(m_book.cell(cells.sheet, row, column));
                if (m_book.isHidden(cells.sheet, row, -1))
                    return fail();
                // Totals within the range are passed over, or their amounts would count twice: 10,
                // 20 and a subtotal of 30 add up to 30, not to 60.
                const bool isTotal = cell.formula.contains(QLatin1String("SUBTOTAL("), Qt::CaseInsensitive) || cell.formula.contains(QLatin1String("AGGREGATE("), Qt::CaseInsensitive);
                sum += cell.kind == Cell::Number && !isTotal ? cell.number : 0; // of some of them
            }
        }
        return kind == Sum || kind == SumOfShown ? number(sum) : fail();
    }
    /// Which cells are meant by all pairs from there on: cells that lie alike, each with what is wanted there.
    std::vector<bool> whereAll(const Operands &arguments, size_t first)
    {
        std::vector<bool> areMeant;
        bool countsEmpty = true;
        for (size_t i = first; i < arguments.size(); i += 2) {
            // With an odd number of arguments the last range has nothing wanted beside it. min()
            // keeps the index inside until the test below gives up on such a list.
            const Wanted wanted(single(arguments[std::min(i + 1, arguments.size() - 1)]));
            const std::vector<Cell> cells = cellsIn(arguments[i].cells);
            areMeant.resize(i == first ? cells.size() : areMeant.size(), true);
            if (cells.size() != areMeant.size() || (arguments.size() - first) % 2 || !wanted.isKnownFor(cells)) {
                fail();
                return {};
            }
            for (size_t k = 0; k < cells.size(); ++k)
                areMeant[k] = areMeant[k] && wanted.isMeant(cells[k]);
            countsEmpty = countsEmpty && wanted.isMeant(Cell());
        }
        // If all conditions accept empty cells, the rows behind the filled part count as well, and
        // these weren't read. Only COUNTIFS minds: for sums, empty cells add nothing.
        if (countsEmpty && first == 0 && arguments[0].cells.count() > int(areMeant.size())) // COUNTIFS goes on behind the last one
            fail();
        return areMeant;
    }
    std::vector<double> numbersWhereAll(const Operands &arguments)
    {
        const std::vector<Cell> values = cellsIn(arguments[0].cells);
        const std::vector<bool> areMeant = whereAll(arguments, 1);
        if (areMeant.size() != values.size())
            fail();
        std::vector<double> numbers;
        // A failed whereAll() answers an empty list, so the shorter length keeps this within both.
        for (size_t i = 0; i < std::min(values.size(), areMeant.size()); ++i) {
            if (areMeant[i] && sound(values[i]).kind == Cell::Number)
                numbers.push_back(values[i].number);
        }
        return numbers;
    }
    /// Texts and empty cells of ranges don't count.
    std::vector<double> numbersOf(const Operands &arguments)
    {
        std::vector<double> values;
        for (const Operand &argument : arguments) {
            if (argument.cells.isEmpty()) {
                // Values given directly are converted, those in ranges aren't: SUM("5",1) is 6,
                // but a cell with the text "5" adds nothing.
                values.push_back(amount(argument));
                continue;
            }
            for (const Cell &cell : cellsIn(argument.cells)) {
                if (sound(cell).kind == Cell::Number)
                    values.push_back(cell.number);
            }
        }
        return values;
    }

    // Not constant, because named() puts a name's definition here for a while, together with m_at.
    QString m_text;
    const QString m_sheet;
    const Workbook &m_book;
    const Result m_result;
    QHash<QString, Cell> *const m_totals;
    int m_names = 0; ///< looked up
    static constexpr size_t MostEffort = 1000000;
    size_t m_effort = 0; ///< cells looked at
    int m_at = 0, m_depth = 0;
    // m_isGood falls once and for all, while m_isWrong is put aside and brought back around each
    // argument.
    bool m_isGood = true, m_isWrong = false;
};

}

std::optional<Cell> calculated(const QString &formula, const QString &sheet, const Workbook &book, bool *isKnown, QHash<QString, Cell> *totals)
{
    // Flags, position and limits belong to one formula, so each gets a Calculation of its own.
    // Only totals lives on between calls.
    Calculation calculation(formula, sheet, book, Calculation::Value, totals);
    const std::optional<Cell> result = calculation.run();
    if (isKnown)
        *isKnown = calculation.isKnown();
    return result;
}

std::vector<Range> cellsBehind(const QString &formula, const Workbook &book)
{
    static const QRegularExpression name(QStringLiteral("^=?(?:(.*)!)?([\\p{L}_\\\\][\\p{L}\\p{N}_.\\\\]*)$"));
    const std::vector<Range> cells = Range::parseAll(formula);
    // Text that is cells already needs no look into the names; only if it is none is it tried as
    // one name with or without a sheet.
    const QRegularExpressionMatch parts = cells.empty() ? name.match(formula.trimmed()) : QRegularExpressionMatch();
    if (!parts.hasMatch())
        return cells;
    // Leaves the bare sheet: "'[1]Plan'" is cut behind its "]" to "Plan'", and then loses the
    // quotation mark.
    const QString sheet = parts.captured(1).section(QLatin1Char(']'), -1).remove(QLatin1Char('\''));
    const std::vector<Range> named = Range::parseAll(book.definitionOf(parts.captured(2), sheet));
    // A name that isn't simply cells, but something like OFFSET(...), is worked out to see where
    // it leads. If that fails as well, the answer is the empty list.
    const Range counted = named.empty() ? Calculation(parts.captured(2), sheet, book, Calculation::Cells).cells() : Range();
    return counted.isEmpty() ? named : std::vector<Range> { counted };
}

/// Letters that take two codes are some, too.
static bool beginsName(QChar c) { return c.isLetter() || c.isSurrogate() || c == QLatin1Char('_'); }
static bool isOfName(QChar c) { return beginsName(c) || c.isNumber() || c == QLatin1Char('.'); }

/// "Sheet1!" or "'Year 2026'!" from there on. Answers its end; where it began when there is none.
static int readSheet(const QString &formula, int at, QString *name)
{
    int end = at;
    const bool isQuoted = formula[at] == QLatin1Char('\'');
    if (isQuoted) {
        // Two quotation marks in a row are one within the name, so the search goes on behind such
        // a pair: 'It''s'! ends at the third mark group, before the "!". If no mark closes the
        // name, indexOf gives -1 and end becomes 0, which the test below turns away.
        do
            end = formula.indexOf(QLatin1Char('\''), end + 1) + 1;
        while (end > 0 && end < formula.size() && formula[end] == QLatin1Char('\''));
    } else if (beginsName(formula[at])) {
        while (end < formula.size() && isOfName(formula[end]))
            ++end;
    }
    if (end <= at || end == formula.size() || formula[end] != QLatin1Char('!'))
        return at;
    *name = isQuoted ? formula.mid(at + 1, end - at - 2).replace(QLatin1String("''"), QLatin1String("'")) : formula.mid(at, end - at);
    return end + 1;
}

/// "$AB$12" from there on. Answers its end; -1 when that is no cell.
static int readCell(const QString &formula, int at, CellPlace *place)
{
    constexpr int MostLetters = 3, MostDigits = 7;
    const QChar *next = formula.constData() + at; // a null character ends it
    // Moves on only if the sign is there.
    const auto take = [&next](char sign) { return *next == QLatin1Char(sign) && next++; };
    place->keepsColumn = take('$');
    const QChar *const letters = next;
    int column = 0, row = 0;
    // Reads one letter more than allowed, so that "ABCD1" is seen as too long and not cut to a
    // shorter column. "AB" is 1 * 26 + 2 = 28, which is kept as 27, since places count from 0.
    for (; next - letters <= MostLetters && next->unicode() < 128 && next->isLetter(); ++next)
        column = column * 26 + next->toUpper().unicode() - 'A' + 1;
    const bool hasColumn = next > letters && next - letters <= MostLetters;
    place->keepsRow = take('$');
    const QChar *const digits = next;
    for (; next - digits <= MostDigits && next->unicode() < 128 && next->isDigit(); ++next)
        row = row * 10 + next->digitValue();
    const bool hasRow = next > digits && next - digits <= MostDigits && *digits != QLatin1Char('0');
    place->column = column - 1, place->row = row - 1;
    const bool isThere = column <= Workbook::MostColumns && row <= Workbook::MostRows; // "YTD2026" is a name
    // What follows decides as well: "LOG10(" is a function, "Q1!" a sheet and "A1_x" a name. place
    // has been written to even when the answer is -1, so callers must look at that first.
    return isThere && hasColumn && hasRow && !isOfName(*next) && *next != QLatin1Char('(') && *next != QLatin1Char('!') ? int(next - formula.constData()) : -1;
}

/// "$B:C" and "2:$3" from there on, as the first and the last cell of these columns or rows. Answers its end; -1 when that is neither.
static int readLines(const QString &formula, int at, CellPlace *first, CellPlace *last)
{
    constexpr int MostLetters = 3, MostDigits = 7;
    const QChar *next = formula.constData() + at; // a null character ends it
    const auto take = [&next](char sign) { return *next == QLatin1Char(sign) && next++; };
    const auto readLine = [&](CellPlace *place, bool isColumn) {
        const bool isKept = take('$');
        int line = 0, count = 0;
        for (; count <= MostDigits && next->unicode() < 128 && (isColumn ? next->isLetter() : next->isDigit()); ++next, ++count)
            line = isColumn ? line * 26 + next->toUpper().unicode() - 'A' + 1 : line * 10 + next->digitValue();
        (isColumn ? place->keepsColumn : place->keepsRow) = isKept;
        (isColumn ? place->column : place->row) = line - 1;
        place->line = isColumn ? CellPlace::Column : CellPlace::Row;
        return line > 0 && count <= (isColumn ? MostLetters : MostDigits) && line <= (isColumn ? Workbook::MostColumns : Workbook::MostRows);
    };
    // The first character behind a "$" decides for both ends, so "B:3" is neither columns nor
    // rows.
    const bool areColumns = (*next == QLatin1Char('$') ? next[1] : *next).isLetter();
    if (!readLine(first, areColumns) || !take(':') || !readLine(last, areColumns) || isOfName(*next) || QStringLiteral("$(!:").contains(*next))
        return -1;
    (areColumns ? first->row : first->column) = 0;
    (areColumns ? last->row : last->column) = (areColumns ? Workbook::MostRows : Workbook::MostColumns) - 1;
    // Marked like the two ends of "A1:B2", so that callbacks can treat whole lines as any other
    // range.
    first->beginsRange = last->endsRange = true;
    return int(next - formula.constData());
}

static QString nameOf(const CellPlace &place)
{
    const QString column = QLatin1String(place.keepsColumn ? "$" : "") + Range::columnName(place.column),
                  row = QLatin1String(place.keepsRow ? "$" : "") + QString::number(place.row + 1);
    return place.line == CellPlace::Column ? column : place.line == CellPlace::Row ? row : column + row;
}

// Without patterns, which take six times as long: strangers' files have millions of places.
QString withMovedPlaces(const QString &formula, const std::function<bool(CellPlace &)> &move)
{
    QString result, sheet;
    result.reserve(formula.size() * 5 / 4);
    // A "[" behind the last "]" has no end, and this saves the search for one.
    const int lastTable = formula.lastIndexOf(QLatin1Char(']'));
    // The formula up to done is already in the result; all copying below starts from there.
    int done = 0, begun = 0; // where the range began in the result
    CellPlace begin, movedBegin;
    bool hasBegin = true;
    // A place is lost when the callback says so or when it has left the sheet. Whole columns are
    // tested by their column alone, and whole rows by their row.
    const auto isThere = [&move](CellPlace &place) {
        return move(place) && (place.line == CellPlace::Column || (place.row >= 0 && place.row < Workbook::MostRows))
            && (place.line == CellPlace::Row || (place.column >= 0 && place.column < Workbook::MostColumns));
    };
    // Nothing is left of a range that ends before it begins now.
    const auto isGone = [&](const CellPlace &end, const CellPlace &movedEnd) {
        // Only a range whose ends stood in order before and don't now has vanished. One that was
        // written backwards, as B5:B2, isn't taken for lost.
        return (begin.row <= end.row && movedBegin.row > movedEnd.row && end.line != CellPlace::Column)
            || (begin.column <= end.column && movedBegin.column > movedEnd.column && end.line != CellPlace::Row);
    };
    for (int at = 0; at < formula.size(); ++at) {
        if (formula[at] == QLatin1Char('"')) // words are no places
            at = std::max(at, formula.indexOf(QLatin1Char('"'), at + 1));
        else if (formula[at] == QLatin1Char('[') && at < lastTable) // nor are columns of tables: "Sales[FY25]"
            at = std::max(at, formula.indexOf(QLatin1Char(']'), at + 1));
        const QChar before = at > 0 ? formula[at - 1] : QChar();
        // In the middle of a name no place begins: without this, the "A1" at the end of "SUMA1"
        // would be taken for a cell.
        if (isOfName(before) || before == QLatin1Char('$'))
            continue;
        CellPlace place, last;
        const int cell = readSheet(formula, at, &place.sheet), file = before == QLatin1Char(']') ? formula.lastIndexOf(QLatin1Char('['), at) : -1;
        if (file >= 0 && !place.sheet.isEmpty()) // "[1]Plan!A1" lies in another workbook
            place.sheet.prepend(formula.mid(file, at - file));
        int end = readCell(formula, cell, &place);
        const bool areLines = end < 0 && before != QLatin1Char(':');
        if (areLines)
            end = readLines(formula, cell, &place, &last);
        if (end < 0)
            continue;
        if (!areLines) {
            place.endsRange = before == QLatin1Char(':'); // and lies on the sheet of the first cell
            place.beginsRange = end < formula.size() && formula[end] == QLatin1Char(':');
        }
        // Remembers the sheet for the second cell: in "Plan!A1:B2" the callback gets "Plan" for
        // B2, too.
        last.sheet = place.sheet = sheet = place.endsRange ? sheet : place.sheet;
        const CellPlace former = place, formerLast = last;
        bool isKept = isThere(place);
        if (areLines || !place.endsRange) {
            // Copies what stands before the range and notes where the range begins in the result,
            // in case its second cell takes the first one away.
            result += formula.midRef(done, at - done);
            begun = result.size();
            begin = former, movedBegin = place, hasBegin = isKept;
            done = at;
        }
        if (areLines)
            isKept = isThere(last) && isKept && !isGone(formerLast, last);
        if (isKept && !(former.endsRange && !areLines && (!hasBegin || isGone(former, place)))) {
            // From done to cell there is the sheet's name for a first cell, and the colon for a
            // second; both are copied as they were.
            result += formula.midRef(done, cell - done) + nameOf(place) + (areLines ? QLatin1Char(':') + nameOf(last) : QString());
        } else {
            // Takes back a first cell that was already written, along with its sheet: if all of
            // "SUM(Plan!A2:A3)" is gone, "SUM(#REF!)" remains.
            result.truncate(begun);
            result += QLatin1String("#REF!");
        }
        done = end;
        // One less, because the loop adds one.
        at = end - 1;
    }
    return result + formula.midRef(done);
}

static std::vector<Range> placesIn(const QString &formula, const QString &sheet)
{
    std::vector<Range> cells;
    CellPlace begin;
    withMovedPlaces(formula, [&](CellPlace &place) {
        // The first cell waits here until its partner comes; a cell that stands alone is begin and
        // end at once.
        begin = place.endsRange ? begin : place;
        if (place.beginsRange)
            return true;
        // Ranges may be written from any corner: B5:A2 becomes A2:B5.
        const auto [top, bottom] = std::minmax(begin.row, place.row);
        const auto [left, right] = std::minmax(begin.column, place.column);
        cells.push_back({ begin.sheet.isEmpty() ? sheet : begin.sheet, top, left, bottom, right });
        return true;
    });
    return cells;
}

QString copiedFormula(const QString &formula, int rows, int columns)
{
    return withMovedPlaces(formula, [&](CellPlace &place) {
        // Parts behind a "$" stay: A$1 copied two rows down and one column to the right is B$1. A
        // cell that would leave the sheet becomes #REF! in withMovedPlaces().
        place.row += place.keepsRow || place.line == CellPlace::Column ? 0 : rows;
        place.column += place.keepsColumn || place.line == CellPlace::Row ? 0 : columns;
        return true;
    });
}

/// Places stand in the formula itself; its words tell what else it may ask for.
static void addNamedCells(std::vector<Range> &cells, const QString &formula, const QString &sheet, const Workbook &book, int *namesLeft, bool *isWhole)
{
    static const QSet<QString> reachers { QStringLiteral("INDIRECT"), QStringLiteral("OFFSET"), QStringLiteral("GETPIVOTDATA") }, truths { QStringLiteral("TRUE"), QStringLiteral("FALSE") };
    // LET and LAMBDA make names that the workbook doesn't know, so with one of them an unknown
    // name is no reason to give up.
    const bool hasOwnNames = formula.contains(QLatin1String("LET("), Qt::CaseInsensitive) || formula.contains(QLatin1String("LAMBDA("), Qt::CaseInsensitive);
    constexpr int Longest = 1000; // each formula may ask
    QString there = sheet;
    for (int at = 0; at < formula.size() && *isWhole; ++at) {
        const QChar c = formula[at], before = at > 0 ? formula[at - 1] : QChar();
        if (c == QLatin1Char('"') || c == QLatin1Char('\'')) {
            const int end = formula.indexOf(c, at + 1);
            *isWhole = c == QLatin1Char('"') || !formula.midRef(at, end - at).contains(QLatin1Char(':')); // "'Jan 26:Dec 26'!B2"
            at = std::max(at, end);
        } else if (c == QLatin1Char('[')) { // a table's column, or another workbook
            *isWhole = !isOfName(before);
            at = std::max(at, formula.indexOf(QLatin1Char(']'), at));
        } else if (c == QLatin1Char('#')) { // "#N/A", but "A1#" fills as many cells as it likes
            *isWhole = !isOfName(before);
            while (at + 1 < formula.size() && (formula[at + 1].isLetterOrNumber() || formula[at + 1] == QLatin1Char('/')))
                ++at;
        } else if (isOfName(c) || c == QLatin1Char('$') || c == QLatin1Char('\\')) {
            int end = at + 1;
            // "$" belongs to the run, so that "A$1" is one piece. If readCell() ends at the same
            // point the piece is a cell, which placesIn() has already found.
            while (end < formula.size() && (isOfName(formula[end]) || formula[end] == QLatin1Char('$') || formula[end] == QLatin1Char('\\')))
                ++end;
            const QString name = formula.mid(at, end - at);
            const QChar next = end < formula.size() ? formula[end] : QChar();
            CellPlace place;
            const bool isInRange = before == QLatin1Char(':') || next == QLatin1Char(':');
            if (next == QLatin1Char('(') || next == QLatin1Char('!')) {
                *isWhole = before != QLatin1Char(':') && !reachers.contains(name.toUpper());
            } else if (beginsName(c) && !isInRange && readCell(formula, at, &place) != end && !truths.contains(name.toUpper())) {
                // What a name stands for may hold further names, so its text goes through the same
                // steps. namesLeft is shared by all levels, which also ends circles of names.
                const QString meant = book.definitionOf(name, there);
                *isWhole = (!meant.isEmpty() || hasOwnNames) && meant.size() <= Longest && --*namesLeft > 0;
                if (*isWhole && !meant.isEmpty()) {
                    const std::vector<Range> named = placesIn(meant, there);
                    cells.insert(cells.end(), named.begin(), named.end());
                    addNamedCells(cells, meant, there, book, namesLeft, isWhole);
                }
            } else if (beginsName(c) && isInRange && readCell(formula, at, &place) != end && name.size() > 3) {
                *isWhole = false; // "First:Last"
            }
            // The sheet counts only for the name right behind it: in "Plan!Total+Tax" Total is
            // looked up on Plan, Tax on the formula's own sheet.
            there = next == QLatin1Char('!') ? name : sheet;
            at = next == QLatin1Char('!') ? end : end - 1;
        }
    }
}

std::vector<Range> cellsAskedFor(const QString &formula, const QString &sheet, const Workbook &book, bool *isWhole)
{
    int namesLeft = 100; // which may name each other
    // If isWhole ends as false, the list may lack cells, and the caller must not take it for
    // complete.
    std::vector<Range> cells = placesIn(formula, sheet);
    *isWhole = true;
    addNamedCells(cells, formula, sheet, book, &namesLeft, isWhole);
    return cells;
}

/// The signs of amounts and between arguments change; words between quotation marks and names stay.
static QString withOtherSigns(const QString &formula, QChar point, QChar newPoint, QChar between, QChar newBetween)
{
    // Names and quoted parts are listed only so that they are matched in one piece and left alone,
    // as the dot in "STDEV.S". An amount stands before the lone sign, so with a decimal comma
    // "1,5" is one amount and not two arguments.
    const QRegularExpression form(QStringLiteral("\"(?:[^\"]|\"\")*\"|'(?:[^']|'')*'|[\\p{L}_$][\\p{L}\\p{N}_.$]*|[0-9]*[%1][0-9]+|[,;]").arg(point));
    QString result = formula;
    for (auto all = form.globalMatch(formula); all.hasNext();) {
        const QRegularExpressionMatch part = all.next();
        const int at = part.capturedStart();
        // One sign replaces one other, so positions in the formula hold for the result.
        // "ROUND(1.5,2)" becomes "ROUND(1,5;2)" for a decimal comma, and the same steps with the
        // signs exchanged lead back.
        if (part.capturedLength() == 1)
            result[at] = formula[at] == between ? newBetween : formula[at];
        else if (const int sign = formula.indexOf(point, at); (formula[at].isDigit() || formula[at] == point) && sign >= 0 && sign < part.capturedEnd())
            result[sign] = newPoint;
    }
    return result;
}

QString typedFormula(const QString &formula, const QLocale &signs)
{
    // Only the decimal sign decides: languages with a point use the stored form as it is.
    const bool hasComma = signs.decimalPoint() == QLatin1Char(',');
    return QLatin1Char('=') + (hasComma ? withOtherSigns(formula, QLatin1Char('.'), QLatin1Char(','), QLatin1Char(','), QLatin1Char(';')) : formula);
}

QString storedFormula(const QString &typed, const QLocale &signs)
{
    // Drops the first character whatever it is, so the typed text has to begin with its "=", apart
    // from blanks.
    const QString formula = typed.trimmed().mid(1);
    const bool hasComma = signs.decimalPoint() == QLatin1Char(',');
    return hasComma ? withOtherSigns(formula, QLatin1Char(','), QLatin1Char('.'), QLatin1Char(';'), QLatin1Char(',')) : formula;
}

}
