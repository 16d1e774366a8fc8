#pragma once
// The small workbook behind a chart: what people see in its data window, and where the chart finds its numbers.
#include "core/runtime/number_format.h"

#include <QByteArray>
#include <QHash>
#include <QString>
#include <QStringList>
#include <QVector>

#include <algorithm>
#include <functional>
#include <limits>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

namespace chart {

/// Cells of one sheet: "Sheet1!$B$2:$B$5". Rows and columns count from 0, the last ones belong to it.
struct Range {
    QString sheet;
    int top = 0, left = 0, bottom = -1, right = -1;

    bool isEmpty() const { return bottom < top || right < left; }
    int rows() const { return bottom - top + 1; }
    int columns() const { return right - left + 1; }
    int count() const { return isEmpty() ? 0 : int(std::min<int64_t>(int64_t(rows()) * columns(), std::numeric_limits<int>::max())); }
    QString toFormula() const;
    /// Empty for anything but one block of cells.
    static Range parse(const QString &formula);
    /// Several blocks as well: "(Sheet1!$B$2,Sheet1!$B$4:$B$5)". Empty when one of them can't be read.
    static std::vector<Range> parseAll(const QString &formula);
    static QString toFormula(const std::vector<Range> &ranges);
    static QString columnName(int column);

    friend bool operator==(const Range &a, const Range &b)
    {
        return a.sheet == b.sheet && a.top == b.top && a.left == b.left && a.bottom == b.bottom && a.right == b.right;
    }
    friend bool operator!=(const Range &a, const Range &b) { return !(a == b); }
};

struct Cell {
    enum Kind : char { Empty, Number, Text } kind = Empty;
    double number = 0;
    QString text;
    int style = 0; ///< of the workbook
    QString formula; ///< kept until somebody types over it
    QString array {}; ///< of a formula that takes ranges as a whole: the cells that it fills, "C2:C5"
    bool isTruth = false; ///< 1 and 0 are TRUE and FALSE

    /// Numbers as files write them.
    QString value() const;
    /// "#N/A" and its kind, which leave gaps in charts.
    bool isError() const;
    friend bool operator==(const Cell &a, const Cell &b)
    {
        return a.kind == b.kind && a.number == b.number && a.text == b.text && a.style == b.style && a.formula == b.formula && a.array == b.array && a.isTruth == b.isTruth;
    }
};

/// The signs that a block of texts writes its numbers with: the user's own, unless they can only be read the other way.
/// exact: what the texts stand for, as files write it, where it is known.
QLocale signsOf(const QVector<QStringList> &texts, const QVector<QStringList> &exact = {});

/// Digits that name something, such as a meter or a postcode: "00123" would lose its zeros as a number, an account its last digits.
bool isCode(const QString &text);

/// A number as people type it, with signs of currencies or per cent, or a time in days; null for anything else.
std::optional<double> typedAmount(const QString &text);
/// Also one with a unit: "8.95 m".
std::optional<double> typedMeasure(const QString &text);

/// Whether it shows hours, minutes or seconds.
bool isTimePattern(const QString &pattern);
/// Or days, months or years.
bool isDatePattern(const QString &pattern);

/// Copies share the cells that nobody changed. What it doesn't know is written back as it lay in the file.
class Workbook {
public:
    static constexpr int MostRows = 1048576, MostColumns = 16384;
    static constexpr int Patience = 2000; ///< milliseconds for all formulas, of which a file may bring any

    /// One empty sheet, "Sheet1".
    Workbook();
    /// False when the file can't be read.
    bool read(const QByteArray &file);
    /// Null when the file that it came from has gone bad.
    QByteArray write() const;

    /// A small one with these cells alone, but for hidden ones, in their places and looks. Formulas leave their values.
    Workbook only(const std::vector<Range> &cells) const;

    QStringList sheetNames() const;
    /// What a name that its file gives to cells stands for; empty when there is none. sheet: its own names come first.
    QString definitionOf(const QString &name, const QString &sheet) const;
    /// The first sheet for an unknown name.
    const Cell &cell(const QString &sheet, int row, int column) const;
    const Cell &cell(int row, int column) const { return cell(QString(), row, column); }
    /// As if it was typed: what reads as a number with these signs, or as one with a per cent sign or a unit, becomes one.
    /// exact: what the text stands for, where it is known. The first column names what stands beside it, unless points have two amounts.
    enum class FirstColumn { Names, Amounts };
    void type(const QString &sheet, int row, int column, const QString &text, const QLocale &signs = currentLocale(), std::optional<double> exact = {},
        FirstColumn first = FirstColumn::Names);
    /// After typing: who writes seconds beside hours means minutes with 59:32, unless so many hours fit in with the others.
    void alignTimes(const QString &sheet, const Workbook &before);
    /// Among dates: what reads as one becomes one. False for anything else.
    bool typeDate(const QString &sheet, int row, int column, const QString &text);
    /// Days in their order, one below the other, perhaps with a heading, become dates that look as they were written. Others stay
    /// words, as do the ends of months: other programs would name each month by its first day.
    void readDays(const Range &column);
    /// What to type for the date in a cell; null when there is none.
    QString typedDate(const Cell &cell) const;
    void set(const QString &sheet, int row, int column, double number);
    void set(const QString &sheet, int row, int column, const QString &text);
    /// Words on all sheets, but for these cells and what formulas give. Null leaves one. Answers how many became others.
    int changeTexts(const std::vector<Range> &except, const std::function<QString(const QString &)> &newText);
    /// False when it can't be worked out, or asks for its own cell.
    bool setFormula(const QString &sheet, int row, int column, const QString &formula);
    /// Its style stays.
    void clear(const QString &sheet, int row, int column);
    /// All cells with their styles.
    void clear(const QString &sheet);
    /// Puts rows or columns in before a place, or takes as many out from there on when count is negative. Formulas follow.
    void shift(const QString &sheet, int at, int count, bool rows);
    /// Cells with formulas follow those that changed since. What it can't work out keeps its last value, and is outdated from then on.
    void calculate(const Workbook &before);
    /// Cells whose figures may be old: their formulas, or others that they hang on, can't be worked out here. "C2, Costs!B7"; those of
    /// the sheet come first.
    QStringList outdatedCells(const QString &sheet) const;
    /// Whether all of these cells were read: very long sheets are cut off, and stay as they are.
    bool hasRead(const Range &cells) const;
    bool isCut(const QString &sheet) const { return this->sheet(sheet).isCut; }
    /// On all sheets: what says something else than before, each cell as a range.
    std::vector<Range> changedCells(const Workbook &before) const;
    /// Rows and columns of those among them that hold something.
    std::vector<std::pair<int, int>> places(const Range &cells) const;
    /// Behind the last used cell.
    int rowCount(const QString &sheet = {}) const;
    int columnCount(const QString &sheet = {}) const;
    /// The pattern of numbers; "General" when there is none.
    QString formatOf(const Cell &cell) const;
    /// Whether its file leaves it to the region how the day in it is written, as with this pattern.
    bool mayLookLike(const Cell &cell, const QString &pattern) const;
    /// Whatever else belongs to the style of a file's cells stays.
    void setFormat(const Range &cells, const QString &pattern);
    /// Whether the row or the column is hidden, as by a filter. Charts mostly leave such cells out.
    bool isHidden(const QString &sheet, int row, int column) const;
    Workbook withoutHiding() const;
    /// The rows and columns of these cells are hidden no longer.
    void show(const Range &cells);
    /// As people see it.
    QString shownText(const Cell &cell) const;

private:
    using Place = std::pair<int, int>; ///< row and column
    using Cells = std::map<Place, Cell>;
    struct Follower;
    struct Sheet {
        QString name, part;
        std::shared_ptr<Cells> cells;
        bool changed = false, typed = false; ///< by whatever; by people
        std::set<int> hiddenRows {}, hiddenColumns {};
        std::vector<Range> arrays {}; ///< that one formula fills each, from its cell on
        bool isCut = false; ///< it goes on, and stays as it is
        std::set<Place> outdated {};
        std::set<Place> open {}; ///< formulas that lost cells, until they are worked out
    };
    struct Shift {
        QString sheet;
        int at, count;
        bool rows;
    };
    const Sheet &sheet(const QString &name) const;
    Cells &edit(const QString &name);
    Cells &follow(const QString &name); ///< what people changed elsewhere
    /// A block that one formula fills is typed into: its values stay.
    void leaveArrays(const QString &name, int row, int column);
    static std::vector<Range> arraysOf(const Cells &cells);
    void workOut(); ///< what scripts wrote without values
    /// Before lines come or go: notes what must be worked out anew.
    void openFormulas(const QString &name, int at, int count, bool rows);
    void readStyles(const QByteArray &markup);
    int lastPattern() const;
    QByteArray withNewStyles(const QByteArray &styles) const;
    /// shared: takes the texts; null: the cells hold them.
    QByteArray sheetMarkup(const Sheet &sheet, const QByteArray &old, QStringList *shared = nullptr) const;

    std::vector<Sheet> m_sheets;
    QHash<QString, QString> m_names; ///< what they stand for
    std::vector<Shift> m_shifts; ///< since it was read
    struct Style {
        int pattern = 0; ///< its number
        int look = 0; ///< the style of the file that it is otherwise like
    };
    std::vector<Style> m_styles;
    size_t m_readStyles = 0; ///< of these stand in the file
    QHash<int, QString> m_patterns;
    int m_lastReadPattern = 0;
    QByteArray m_file; ///< where it came from; null for a new one
};

}
