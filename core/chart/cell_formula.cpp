#include "core/chart/cell_formula.h"

#include <QRegularExpression>

#include <algorithm>
#include <cmath>

namespace chart {

namespace {

constexpr char kName[] = "(?:'((?:[^']|'')+)'|([\\p{L}_][\\p{L}\\p{N}_.]*))!", kPlace[] = "(\\$?)([A-Za-z]{1,3})(\\$?)([1-9][0-9]{0,6})(?![\\p{L}\\p{N}_(.!])";

int columnOf(const QString &letters)
{
    int column = 0;
    for (const QChar letter : letters)
        column = column * 26 + letter.toUpper().unicode() - 'A' + 1;
    return column - 1;
}

/// A value, or the cells of a range for the functions that take them all.
struct Operand {
    Cell value;
    Range cells;
};

/// Reads a formula from left to right and works it out on the way.
class Calculation {
public:
    Calculation(const QString &formula, const QString &sheet, const Workbook &book)
        : m_text(formula)
        , m_sheet(sheet)
        , m_book(book)
    {
    }
    std::optional<Cell> run()
    {
        const Cell result = single(compared());
        return m_isGood && rest().isEmpty() ? std::optional<Cell>(result) : std::nullopt;
    }

private:
    /// What follows no longer counts.
    Cell fail()
    {
        m_isGood = false;
        m_at = m_text.size();
        return {};
    }
    Cell number(double value)
    {
        if (!std::isfinite(value))
            return fail();
        Cell cell;
        cell.kind = Cell::Number;
        cell.number = value;
        return cell;
    }
    static Cell text(const QString &value)
    {
        Cell cell;
        cell.kind = Cell::Text;
        cell.text = value;
        return cell;
    }
    /// Cells with errors hold their names.
    Cell sound(const Cell &cell) { return cell.kind == Cell::Text && cell.text.startsWith(QLatin1Char('#')) ? fail() : cell; }
    Cell single(const Operand &operand)
    {
        const Range &cells = operand.cells;
        if (cells.isEmpty())
            return operand.value;
        const bool isOne = cells.top == cells.bottom && cells.left == cells.right;
        return isOne ? sound(m_book.cell(cells.sheet, cells.top, cells.left)) : fail();
    }
    double amount(const Operand &operand)
    {
        const Cell cell = single(operand);
        bool isNumber = cell.kind != Cell::Text;
        const double value = isNumber ? cell.number : cell.text.toDouble(&isNumber);
        return isNumber ? value : fail().number;
    }

    QString rest()
    {
        while (m_at < m_text.size() && m_text[m_at].isSpace())
            ++m_at;
        return m_text.mid(m_at);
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
        const QRegularExpressionMatch match = form.match(m_text, m_at, QRegularExpression::NormalMatch, QRegularExpression::AnchoredMatchOption);
        m_at += match.capturedLength();
        return match;
    }

    Operand compared()
    {
        Operand left = joined();
        for (;;) {
            const bool isUneven = take("<>"), isAtMost = !isUneven && take("<="), isAtLeast = !isUneven && !isAtMost && take(">=");
            const bool isLess = !isUneven && !isAtMost && !isAtLeast && take("<"), isMore = !isUneven && !isAtMost && !isAtLeast && !isLess && take(">");
            if (!isUneven && !isAtMost && !isAtLeast && !isLess && !isMore && !take("="))
                return left;
            const Cell a = single(left), b = single(joined());
            if ((a.kind == Cell::Text) != (b.kind == Cell::Text))
                return { fail(), {} };
            const int order = a.kind == Cell::Text ? a.text.compare(b.text, Qt::CaseInsensitive) : (a.number > b.number) - (a.number < b.number);
            left = { number(isUneven ? order : isAtMost ? order <= 0 : isAtLeast ? order >= 0 : isLess ? order < 0 : isMore ? order > 0 : !order), {} };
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
            left = { number(isMinus ? a - b : a + b), {} };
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
        while (take("^")) {
            const double a = amount(left);
            left = { number(std::pow(a, amount(factor()))), {} };
        }
        return left;
    }
    /// A minus before a power counts first, as spreadsheets have it.
    Operand factor()
    {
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
        while (take("%"))
            operand = { number(amount(operand) / 100), {} };
        --m_depth;
        return operand;
    }
    Operand atom()
    {
        static const QRegularExpression digits(QStringLiteral("[0-9]*\\.?[0-9]+(?:[Ee][+-]?[0-9]+)?")), words(QStringLiteral("\"((?:[^\"]|\"\")*)\"")),
            place(QStringLiteral("(?:%1)?%2(?::%2)?").arg(QLatin1String(kName), QLatin1String(kPlace))), function(QStringLiteral("([A-Za-z]+)\\s*\\("));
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
            const bool isThere = !cells.cells.isEmpty() && m_book.sheetNames().contains(cells.cells.sheet, Qt::CaseInsensitive);
            return isThere ? cells : Operand { fail(), {} };
        }
        if (const auto match = take(digits); match.hasMatch())
            return { number(match.captured().toDouble()), {} };
        if (const auto match = take(function); match.hasMatch())
            return { call(match.captured(1).toUpper()), {} };
        return { fail(), {} };
    }

    Cell call(const QString &name)
    {
        std::vector<Operand> arguments;
        while (m_isGood && !take(")")) {
            if (!arguments.empty() && !take(","))
                return fail();
            arguments.push_back(compared());
        }
        const size_t count = arguments.size();
        if (name == QLatin1String("IF") && (count == 2 || count == 3))
            return amount(arguments[0]) != 0 ? single(arguments[1]) : count == 3 ? single(arguments[2]) : number(0);
        if ((name == QLatin1String("ROUND") && count == 2) || (name == QLatin1String("INT") && count == 1)) {
            const double value = amount(arguments[0]), scale = count == 2 ? std::pow(10, std::trunc(amount(arguments[1]))) : 1;
            return number(count == 1 ? std::floor(value) : std::round(value * scale) / scale);
        }
        if (name == QLatin1String("ABS") && count == 1)
            return number(std::abs(amount(arguments[0])));
        return summary(name, numbersOf(arguments));
    }
    Cell summary(const QString &name, const std::vector<double> &values)
    {
        double sum = 0, product = 1;
        for (const double value : values)
            sum += value, product *= value;
        if (name == QLatin1String("SUM"))
            return number(sum);
        if (name == QLatin1String("COUNT"))
            return number(double(values.size()));
        if (name == QLatin1String("AVERAGE"))
            return number(sum / double(values.size()));
        if (name == QLatin1String("PRODUCT"))
            return number(values.empty() ? 0 : product);
        if (name == QLatin1String("MIN"))
            return number(values.empty() ? 0 : *std::min_element(values.begin(), values.end()));
        if (name == QLatin1String("MAX"))
            return number(values.empty() ? 0 : *std::max_element(values.begin(), values.end()));
        return fail();
    }
    /// Texts and empty cells of ranges don't count.
    std::vector<double> numbersOf(const std::vector<Operand> &arguments)
    {
        constexpr int MostCells = 100000;
        std::vector<double> values;
        for (const Operand &argument : arguments) {
            const Range &cells = argument.cells;
            if (cells.isEmpty())
                values.push_back(amount(argument));
            if (qint64(cells.rows()) * cells.columns() > MostCells) {
                fail();
                return {};
            }
            for (int row = cells.top; row <= cells.bottom; ++row) {
                for (int column = cells.left; column <= cells.right; ++column) {
                    if (const Cell cell = sound(m_book.cell(cells.sheet, row, column)); cell.kind == Cell::Number)
                        values.push_back(cell.number);
                }
            }
        }
        return values;
    }

    const QString m_text, m_sheet;
    const Workbook &m_book;
    int m_at = 0, m_depth = 0;
    bool m_isGood = true;
};

}

std::optional<Cell> calculated(const QString &formula, const QString &sheet, const Workbook &book)
{
    return Calculation(formula, sheet, book).run();
}

QString withMovedPlaces(const QString &formula, const std::function<bool(CellPlace &)> &move)
{
    // Words between quotation marks are no places; the second cell of a range lies on the sheet of the first.
    static const QRegularExpression form(QStringLiteral("\"(?:[^\"]|\"\")*\"|(?<![\\p{L}\\p{N}_.$])(?:%1)?%2").arg(QLatin1String(kName), QLatin1String(kPlace)));
    QString result, sheet;
    int end = 0;
    for (auto all = form.globalMatch(formula); all.hasNext();) {
        const QRegularExpressionMatch match = all.next();
        result += formula.mid(end, match.capturedStart() - end);
        end = match.capturedEnd();
        if (match.captured(4).isEmpty()) {
            result += match.captured();
            continue;
        }
        const QString name = match.captured(1).replace(QLatin1String("''"), QLatin1String("'")) + match.captured(2);
        const bool endsRange = match.capturedStart() > 0 && formula[match.capturedStart() - 1] == QLatin1Char(':');
        sheet = endsRange ? sheet : name;
        CellPlace place { sheet, match.captured(6).toInt() - 1, columnOf(match.captured(4)), !match.captured(5).isEmpty(), !match.captured(3).isEmpty(),
            end < formula.size() && formula[end] == QLatin1Char(':'), endsRange };
        if (!move(place) || place.row < 0 || place.column < 0 || place.row >= Workbook::MostRows || place.column >= Workbook::MostColumns) {
            result += QLatin1String("#REF!");
            continue;
        }
        result += match.captured().left(match.capturedStart(3) - match.capturedStart()); // the sheet's name
        result += match.captured(3) + Range::columnName(place.column) + match.captured(5) + QString::number(place.row + 1);
    }
    return result + formula.mid(end);
}

}
