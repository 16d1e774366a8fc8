/*
 * Reads a spreadsheet package into sheets of cells, lets callers change those cells, works out
 * formulas again and writes the result back. read() keeps the bytes of the file beside the cells,
 * and write() replaces in them just the parts that changes touch; without such bytes, or when the
 * old markup resists, it builds a plain new package. Copies of a workbook share their cell maps,
 * so changes to a shared map go through edit() or follow(), which part it first and mark the
 * sheet. Typed text runs through the readers of dates, durations, amounts and measures until
 * type() has a value and a pattern for it. After changes, calculate() takes the workbook as it was
 * before and settles the formulas that hang on what differs.
 */
#include "core/chart/workbook.h"

#include "core/chart/around_cells.h"
#include "core/chart/cell_formula.h"
#include "core/chart/markup_node.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/runtime/typed_date.h"
#include "core/runtime/typed_number.h"
#include "core/text/east_asian.h"

#include <QBuffer>
#include <QDate>
#include <QElapsedTimer>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

using namespace xml::literals;

namespace chart {

namespace {

// A shared formula longer than this isn't copied to the cells that refer to it; they keep the
// values that the file gives them.
constexpr int LongestFormula = 8192; // in spreadsheets, too
// One budget for the sheets of a file together. read() takes 1 for a cell and 1 more for every 20
// characters of its text, so a cell with 100 characters costs 6.
constexpr int MostCells = 2000000; // a picture needs fewer; a made-up count must not eat the memory

// The last one is only a beginning: write() appends endings such as "styles+xml" to it. The one
// for relationships gets a slash and the kind, such as "worksheet".
constexpr char kMain[] = "http://schemas.openxmlformats.org/spreadsheetml/2006/main",
               kRelations[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships",
               kTypes[] = "application/vnd.openxmlformats-officedocument.spreadsheetml.";

/// Patterns that files name by number alone.
const QHash<int, QString> &knownPatterns()
{
    // Used in both directions: formatOf() goes from the number to the pattern, setFormat() from
    // the pattern back to the number, so that a common pattern needs no entry of its own in the
    // file. Numbers that are missing here read as "General".
    static const QHash<int, QString> patterns = { { 0, QStringLiteral("General") }, { 1, QStringLiteral("0") }, { 2, QStringLiteral("0.00") },
        { 3, QStringLiteral("#,##0") }, { 4, QStringLiteral("#,##0.00") }, { 9, QStringLiteral("0%") }, { 10, QStringLiteral("0.00%") },
        { 11, QStringLiteral("0.00E+00") }, { 14, QStringLiteral("m/d/yyyy") }, { 15, QStringLiteral("d-mmm-yy") },
        { 16, QStringLiteral("d-mmm") }, { 17, QStringLiteral("mmm-yy") }, { 18, QStringLiteral("h:mm AM/PM") },
        { 19, QStringLiteral("h:mm:ss AM/PM") }, { 20, QStringLiteral("h:mm") }, { 21, QStringLiteral("h:mm:ss") },
        { 22, QStringLiteral("m/d/yyyy h:mm") }, { 37, QStringLiteral("#,##0;(#,##0)") }, { 38, QStringLiteral("#,##0;[Red](#,##0)") },
        { 39, QStringLiteral("#,##0.00;(#,##0.00)") }, { 40, QStringLiteral("#,##0.00;[Red](#,##0.00)") }, { 45, QStringLiteral("mm:ss") },
        { 46, QStringLiteral("[h]:mm:ss") }, { 47, QStringLiteral("mm:ss.0") }, { 48, QStringLiteral("##0.0E+0") }, { 49, QStringLiteral("@") } };
    return patterns;
}

// These are keys of knownPatterns(), so they have to stay in step with it.
constexpr int PlainDate = 14, PlainTime = 20, TimeWithSeconds = 21;

/// Days and times that East Asian and Thai files name by number alone. What they look like depends on the language.
bool isDateOfRegion(int pattern)
{
    return (pattern >= 27 && pattern <= 36) || (pattern >= 50 && pattern <= 58) || (pattern >= 71 && pattern <= 81);
}

/// The common pattern that is most like one of these.
int commonPattern(int ofRegion, double number)
{
    // One entry for each number from 71 to 81, the last range in isDateOfRegion(). Both must keep
    // the same length, or the index below leaves the array. 75 gives index 4 and so the pattern
    // 20, a plain time.
    constexpr int FirstThai = 71, thai[] = { PlainDate, 15, 16, 17, PlainTime, TimeWithSeconds, 22, 45, 46, 47, PlainDate };
    if (ofRegion >= FirstThai)
        return thai[ofRegion - FirstThai];
    const bool hasSeconds = ofRegion == 33 || ofRegion == 35 || ofRegion == 56; // these are days in some languages
    // Whole numbers count days and the rest is the time of day. 0.5 is noon without a day and gets
    // a time, while 45000.5 gets a date.
    return std::abs(number) >= 1 ? PlainDate : hasSeconds ? TimeWithSeconds : PlainTime;
}

/// "AB12" from 0; false for anything else.
bool readPlace(const QString &text, int *row, int *column)
{
    // Dollar signs are skipped wherever they stand, so "$AB$12" reads like "AB12". The targets may
    // have been written to even when the answer is false, so callers must not use them then.
    int letters = 0, number = 0;
    qint64 line = 0;
    for (const QChar c : text) {
        if (c == QLatin1Char('$'))
            continue;
        const int letter = c.toUpper().unicode() - 'A';
        // Letters count in base 26 without a zero: "A" gives 0, and "AB" gives (0 + 1) * 26 + 1 =
        // 27. A letter behind a digit, or a fourth letter, ends in the refusal below.
        if (letter >= 0 && letter < 26 && !number && letters < 3) {
            *column = letters++ ? (*column + 1) * 26 + letter : letter;
        } else if (c >= QLatin1Char('0') && c <= QLatin1Char('9') && letters && number < 8) {
            line = line * 10 + c.digitValue();
            ++number;
        } else {
            return false;
        }
    }
    *row = int(line) - 1;
    // Three letters and eight digits at most keep the sums far from overflowing, so it is enough
    // to compare with the limits of a sheet here. "A0" and a lone "A" fail as well, since a place
    // needs a line from 1 on.
    return letters && number && line > 0 && line <= Workbook::MostRows && *column < Workbook::MostColumns;
}

/// Texts may consist of pieces with looks of their own; readings of characters are no part of them.
QString richText(xml::Reader &xml)
{
    // A plain text has its <t> right here, a formatted one has runs <r> with a <t> inside, for
    // which the function calls itself. Pieces are joined in the order of the file, and other
    // children add nothing.
    QString text;
    for (xml::Children part(xml); part.next();) {
        if (xml.name() == "t"_x)
            text += xml.text();
        else if (xml.name() == "r"_x)
            text += richText(xml);
    }
    return text;
}

// Fits between tags and into double-quoted attributes alike, as quotes are escaped, too.
QByteArray escaped(const QString &text)
{
    // XML 1.0 has no way to hold most control characters, not even escaped. A single one would
    // make the whole part unreadable, so they are dropped; line breaks and tabs stay.
    QString clean;
    for (const QChar c : text) {
        if (c.unicode() >= ' ' || c == QLatin1Char('\n') || c == QLatin1Char('\t'))
            clean += c;
    }
    return clean.toHtmlEscaped().toUtf8();
}

// cell() returns a reference, and this is what it refers to where the map has no entry. It must
// therefore outlive the call, and nobody may write to it.
const Cell kNoCell;

}

// ---------------------------------------------------------------------------------------------------------------- ranges

QString Range::columnName(int column)
{
    // The reverse of what readPlace() does with letters. Taking 1 off before each division makes
    // up for the missing zero: column 27 starts as 28, gives "B" from 27 % 26 = 1, goes on with 27
    // / 26 = 1 and puts "A" before it: "AB".
    QString name;
    for (int rest = column + 1; rest > 0; rest = (rest - 1) / 26)
        name.prepend(QChar('A' + (rest - 1) % 26));
    return name;
}

QString Range::toFormula() const
{
    if (isEmpty())
        return {};
    const auto place = [](int row, int column) { return QLatin1Char('$') + columnName(column) + QLatin1Char('$') + QString::number(row + 1); };
    // Names of letters, digits and underscores that don't begin with a digit stand bare, others go
    // into quotes: "Q1 Sales" becomes 'Q1 Sales', and a quote within is doubled, so that parse()
    // finds the end again.
    static const QRegularExpression plain(QStringLiteral("^[\\p{L}_][\\p{L}\\p{N}_]*$"));
    QString name = sheet;
    if (!plain.match(name).hasMatch())
        name = QLatin1Char('\'') + name.replace(QLatin1Char('\''), QLatin1String("''")) + QLatin1Char('\'');
    // A single cell has no second end: Data!$A$1, but Data!$A$1:$B$3 for more.
    return name + QLatin1Char('!') + place(top, left) + (count() > 1 ? QLatin1Char(':') + place(bottom, right) : QString());
}

Range Range::parse(const QString &formula)
{
    QString text = formula.trimmed();
    if (text.startsWith(QLatin1Char('=')))
        text.remove(0, 1);
    // The last mark counts, as a quoted sheet name may hold one itself. Without any mark the
    // position is -1: the sheet stays empty, and the whole text is taken for the cells.
    const int mark = text.lastIndexOf(QLatin1Char('!'));
    Range range;
    range.sheet = text.left(std::max(0, mark));
    if (range.sheet.startsWith(QLatin1Char('\'')))
        range.sheet = range.sheet.mid(1, range.sheet.size() - 2).replace(QLatin1String("''"), QLatin1String("'"));
    range.sheet = range.sheet.section(QLatin1Char(']'), -1); // the name of a linked file
    // One or two places, both with letters and digits. Names, whole columns such as "A:A" and
    // anything longer give an empty range, which callers test with isEmpty().
    const QStringList ends = text.mid(mark + 1).split(QLatin1Char(':'));
    if (ends.size() > 2 || !readPlace(ends.first(), &range.top, &range.left))
        return {};
    // With one place only, both ends are the same cell. The second end overwrites this when there
    // is one.
    range.bottom = range.top, range.right = range.left;
    if (ends.size() == 2 && !readPlace(ends.last(), &range.bottom, &range.right))
        return {};
    // Ends may come in either order, and rows and columns are put right apart from each other:
    // "B1:A5" becomes A1:B5. Code that walks through ranges counts on top <= bottom and left <=
    // right.
    if (range.bottom < range.top)
        std::swap(range.top, range.bottom);
    if (range.right < range.left)
        std::swap(range.left, range.right);
    return range;
}

std::vector<Range> Range::parseAll(const QString &formula)
{
    QString text = formula.trimmed();
    if (text.startsWith(QLatin1Char('(')) && text.endsWith(QLatin1Char(')')))
        text = text.mid(1, text.size() - 2);
    std::vector<Range> ranges;
    bool isQuoted = false;
    // Goes one step beyond the end, so that the last range is closed like those before a comma.
    // Commas within quotes don't part anything, and a doubled quote switches twice and so changes
    // nothing: 'It''s, well'!A1 stays in one piece.
    for (int begin = 0, at = 0; at <= text.size(); ++at) {
        if (at < text.size() && text[at] == QLatin1Char('\''))
            isQuoted = !isQuoted;
        if (at < text.size() && (isQuoted || text[at] != QLatin1Char(',')))
            continue;
        ranges.push_back(parse(text.mid(begin, at - begin)));
        // One piece that is no range voids the whole list. Callers take an empty list for "not
        // only cells" and never get half of what a formula means.
        if (ranges.back().isEmpty())
            return {};
        begin = at + 1;
    }
    return ranges;
}

QString Range::toFormula(const std::vector<Range> &ranges)
{
    QStringList parts;
    for (const Range &range : ranges)
        parts.append(range.toFormula());
    // Brackets mark a union of several ranges; parseAll() takes them off again.
    return parts.size() == 1 ? parts[0] : QLatin1Char('(') + parts.join(QLatin1Char(',')) + QLatin1Char(')');
}

QString Cell::value() const
{
    // Fifteen digits are what spreadsheets keep, so 0.1 + 0.2 is written as 0.3. changedCells()
    // compares these texts, and noise behind the fifteenth digit therefore doesn't count as a
    // change.
    return kind == Number ? QString::number(number, 'g', 15) : text;
}

bool Cell::isError() const
{
    static const QStringList errors { QStringLiteral("#N/A"), QStringLiteral("#DIV/0!"), QStringLiteral("#VALUE!"), QStringLiteral("#REF!"),
        QStringLiteral("#NAME?"), QStringLiteral("#NUM!"), QStringLiteral("#NULL!"),
        QStringLiteral("#SPILL!"), QStringLiteral("#CALC!"), QStringLiteral("#FIELD!"), QStringLiteral("#BLOCKED!"), QStringLiteral("#CONNECT!"), QStringLiteral("#UNKNOWN!"), QStringLiteral("#BUSY!"), QStringLiteral("#GETTING_DATA") };
    // Errors are kept as text, as read() stores what isn't a number. The look at the first
    // character spares nearly all other texts the search in the list.
    return kind == Text && text.startsWith(QLatin1Char('#')) && errors.contains(text);
}

// --------------------------------------------------------------------------------------------------------------- reading

Workbook::Workbook()
    : m_sheets { { QStringLiteral("Sheet1"), QStringLiteral("xl/worksheets/sheet1.xml"), std::make_shared<Cells>(), true } }
    , m_styles(1)
{
}

// Cells name a style by its position in the list, so the order of the file must stay, and new ones
// may only be appended. Each style that was read has its own position as its look; setFormat()
// adds others that take the look of one of these with another pattern.
void Workbook::readStyles(const QByteArray &markup)
{
    m_styles.clear();
    xml::Reader xml(markup);
    if (xml.readRoot()) {
        for (xml::Children part(xml); part.next();) {
            const bool isCells = xml.name() == "cellXfs"_x;
            if (!isCells && xml.name() != "numFmts"_x)
                continue;
            // Entries of both lists carry the number under the same attribute. In one it says
            // which pattern a style uses, in the other which number the pattern in formatCode
            // gets.
            for (xml::Children each(xml); each.next();) {
                constexpr int64_t Most = 1 << 30; // others follow the last one
                const int number = int(std::clamp<int64_t>(xml.integer("numFmtId"_x), 0, Most));
                if (isCells)
                    m_styles.push_back({ number, int(m_styles.size()) });
                else
                    m_patterns.insert(number, xml.string("formatCode"_x));
            }
        }
    }
    // withNewStyles() puts new entries into the markup by searching for this very spelling. Where
    // the tags carry a prefix or are missing, 0 is noted, and setFormat() then leaves the looks of
    // a file alone.
    m_readStyles = markup.contains("</cellXfs>") && markup.contains("<styleSheet") ? m_styles.size() : 0;
    // Tells patterns of the file from those that setFormat() adds with higher numbers. Just the
    // latter are written into the old markup.
    m_lastReadPattern = lastPattern();
    // Style 0, which a cell has unless it names another, should exist whatever the file holds.
    if (m_styles.empty())
        m_styles.emplace_back();
}

int Workbook::lastPattern() const
{
    const QList<int> numbers = m_patterns.keys();
    return numbers.isEmpty() ? 0 : *std::max_element(numbers.begin(), numbers.end());
}

/// No name has such a sign.
static QString keyOfName(const QString &name, const QString &sheet) { return (sheet + QLatin1Char('!') + name).toLower(); }

// All that can end with false stands before the first member is written, so a file that can't be
// used leaves the workbook as it was. The sheets are filled in a local list and take the place of
// the old ones at the end.
bool Workbook::read(const QByteArray &file)
{
    const auto package = opc::Package::fromBytes(file);
    const opc::Relationship *way = package ? package->relationships(QString()).first("officeDocument") : nullptr;
    if (!way)
        return false;
    const opc::Relationships &parts = package->relationships(way->target);
    std::vector<Sheet> sheets;
    QHash<QString, QString> names;
    // A name that belongs to a sheet tells its position among these, and sheets with only a chart
    // count there. With the list of kept sheets alone, such a name would land on the wrong one.
    QStringList all; // also those without cells
    QSet<QString> known;
    bool lacksValues = false;
    xml::Reader xml(package->read(way->target));
    if (!xml.readRoot())
        return false;
    for (xml::Children part(xml); part.next();) {
        const bool areNames = xml.name() == "definedNames"_x;
        lacksValues |= xml.name() == "calcPr"_x && xml.boolean("fullCalcOnLoad"_x);
        if (!areNames && xml.name() != "sheets"_x)
            continue;
        for (xml::Children sheet(xml); sheet.next();) {
            if (areNames) {
                // The sheets come before the names in the file, so the list is filled by now. A
                // position beyond its end gives an empty owner, and the name then holds for the
                // whole workbook.
                const QString name = xml.string("name"_x), owner = xml.has("localSheetId"_x) ? all.value(int(xml.integer("localSheetId"_x))) : QString();
                names.insert(keyOfName(name, owner), xml.text());
                continue;
            }
            all.append(xml.string("name"_x));
            const opc::Relationship *target = parts.find(xml.relation("id"_x));
            // Two entries may lead to the same part, and the first one wins. write() looks for the
            // sheet that belongs to a part, so each part may have one owner only.
            const bool isNew = target && !known.contains(target->target);
            if (isNew && opc::Relationships::isType(*target, "worksheet"))
                sheets.push_back({ xml.string("name"_x), target->target, std::make_shared<Cells>(), false });
            if (isNew)
                known.insert(target->target);
        }
    }
    if (sheets.empty())
        return false;
    std::vector<QString> texts;
    if (const opc::Relationship *shared = parts.first("sharedStrings")) {
        xml::Reader strings(package->read(shared->target));
        if (strings.readRoot()) {
            for (xml::Children text(strings); text.next();)
                texts.push_back(richText(strings));
        }
    }
    if (const opc::Relationship *styles = parts.first("styles"))
        readStyles(package->read(styles->target));
    // Goes down through the sheets in the order in which they are read, not that of the workbook.
    // What is read after it reaches 0 gets no cells.
    int left = MostCells;
    int64_t columnsToHide = 1000000; // again and again the same ones
    // Copies of shared formulas draw on this by costOf(). A formula of 2500 letters costs 2500 * 3
    // = 7500, and four times that, 30000, when it has a colon and so may ask for a range.
    qint64 lettersToCopy = 40000000; // some seconds; cells that come later keep their values alone
    // Nobody writes thousands of letters for thousands of cells, and whatever is done with them later takes as long again.
    const auto costOf = [](const QString &formula) { return formula.size() * (1 + formula.size() / 1000) * (formula.contains(QLatin1Char(':')) ? 4 : 1); };
    // A long export leaves room for the summary behind it.
    constexpr int64_t Short = 2 << 20;
    // These point into the list of sheets, which must not grow or change its order from here on.
    // Only the order of reading changes; people see their sheets as before.
    std::vector<Sheet *> shortFirst;
    for (Sheet &sheet : sheets)
        shortFirst.push_back(&sheet);
    // Stable, so that within the short and within the long ones the order of the file stays. Short
    // means under 2 MiB, and a part without a source counts as short.
    std::stable_partition(shortFirst.begin(), shortFirst.end(), [&package](const Sheet *sheet) {
        const zbase::ByteSourcePtr source = package->source(sheet->part);
        return !source || source->size() < Short;
    });
    for (Sheet *each : shortFirst) {
        Sheet &sheet = *each;
        xml::Reader data(package->read(sheet.part));
        if (!data.readRoot())
            continue;
        for (xml::Children part(data); part.next();) {
            if (data.name() == "cols"_x) {
                for (xml::Children each(data); each.next();) {
                    // An element covers the columns from min to max, counted from 1: 3 to 5 hides
                    // the columns 2, 3 and 4 here. One that isn't hidden gets 0 as its end, and
                    // the loop below does nothing.
                    const int64_t last = data.boolean("hidden"_x) ? std::min<int64_t>(data.integer("max"_x), MostColumns) : 0;
                    for (int64_t column = std::max<int64_t>(1, data.integer("min"_x)); column <= last && columnsToHide > 0; ++column, --columnsToHide)
                        sheet.hiddenColumns.insert(int(column) - 1);
                }
            }
            if (data.name() != "sheetData"_x)
                continue;
            int row = -1;
            // Numbers of shared formulas hold within one sheet, so the map starts empty for each.
            QHash<QString, std::pair<QString, std::pair<int, int>>> sharedFormulas; ///< each with its first cell
            for (xml::Children line(data); line.next();) {
                // Rows and cells may leave out where they are; they follow the one before then.
                // Hence the start at -1, from which the first one comes to 0.
                row = data.has("r"_x) ? int(std::clamp<int64_t>(data.integer("r"_x), 1, MostRows)) - 1 : row + 1;
                if (data.boolean("hidden"_x))
                    sheet.hiddenRows.insert(row);
                int column = -1;
                for (xml::Children each(data); each.next() && left > 0;) {
                    // Copies of row and column, as a failed readPlace() may have spoiled them. A
                    // cell with an unreadable place is skipped, and the next one without a place
                    // still follows the last good one.
                    int ownRow = row, ownColumn = column + 1;
                    if (data.has("r"_x) && !readPlace(data.string("r"_x), &ownRow, &ownColumn))
                        continue;
                    column = ownColumn;
                    Cell cell;
                    cell.style = int(std::clamp<int64_t>(data.integer("s"_x), 0, 65535));
                    const QString type = data.string("t"_x);
                    for (xml::Children value(data); value.next();) {
                        if (data.name() == "f"_x) {
                            // The number stays null for formulas that aren't shared. No such key
                            // ever comes into the map, so the search below finds nothing for them.
                            const QString kind = data.string("t"_x), number = kind == QLatin1String("shared") ? data.string("si"_x) : QString();
                            cell.array = kind == QLatin1String("array") ? data.string("ref"_x) : QString();
                            // Both marks together say that the value in the file isn't to be
                            // relied on: sheetMarkup() and write() set the same two for what
                            // couldn't be worked out. Without the mark on the workbook, the one on
                            // the cell is ignored.
                            if (lacksValues && data.boolean("ca"_x))
                                sheet.outdated.emplace(ownRow, ownColumn);
                            cell.formula = data.text();
                            // The first cell of a group has the text, and the others name just its
                            // number. Theirs is the same formula moved by the distance between the
                            // cells: "A1*2" from B1 reads "A3*2" in B3. The first cell must come
                            // before them in the file.
                            if (!number.isEmpty() && !cell.formula.isEmpty())
                                sharedFormulas[number] = { cell.formula, { ownRow, ownColumn } };
                            else if (const auto shared = sharedFormulas.constFind(number); shared != sharedFormulas.constEnd() && shared->first.size() <= LongestFormula
                                && (lettersToCopy -= costOf(shared->first)) >= 0)
                                cell.formula = copiedFormula(shared->first, ownRow - shared->second.first, ownColumn - shared->second.second);
                        } else if (data.name() == "is"_x) {
                            cell.text = richText(data);
                            cell.kind = Cell::Text;
                        } else if (data.name() == "v"_x) {
                            const QString text = data.text();
                            const double number = text.toDouble();
                            if (type == QLatin1String("s")) {
                                // The value is a position in the common list. One outside it gives
                                // an empty text, and the cell still counts as text.
                                cell.text = number >= 0 && number < double(texts.size()) ? texts[size_t(number)] : QString();
                                cell.kind = Cell::Text;
                            } else if (type.isEmpty() || type == QLatin1String("n") || type == QLatin1String("b")) {
                                // What isn't finite becomes 0, as the other code counts on finite
                                // numbers in cells.
                                cell.number = std::isfinite(number) ? number : 0;
                                cell.kind = Cell::Number;
                                cell.isTruth = type == QLatin1String("b");
                            } else {
                                // Results of text formulas and errors such as "#N/A" come here;
                                // isError() tells them apart by their words.
                                cell.text = text;
                                cell.kind = Cell::Text;
                            }
                        }
                    }
                    // Cells without value, style and formula are left out. Those with a style
                    // alone must stay, or their look would be lost when the sheet is written. If
                    // two claim the same place, the first one is kept.
                    if (cell.kind != Cell::Empty || cell.style || !cell.formula.isEmpty()) {
                        left -= 1 + cell.text.size() / 20; // thousands may share one long text: each gets it when they are written
                        sheet.cells->emplace(std::pair { ownRow, ownColumn }, std::move(cell));
                    }
                }
            }
        }
        // A sheet whose last cell just uses up the budget counts as cut, too, since nothing tells
        // that it was the last. write() refuses to rewrite changed sheets with this mark.
        sheet.isCut = left <= 0;
        sheet.arrays = arraysOf(*sheet.cells);
    }
    // Nothing can fail from here on. The history of shifts starts anew, because it describes steps
    // from these very cells.
    m_sheets = std::move(sheets);
    m_names = std::move(names);
    m_shifts.clear();
    m_file = file;
    // Needs the members, so it comes last. The file said that its values are to be worked out on
    // loading.
    if (lacksValues)
        workOut();
    return true;
}

// --------------------------------------------------------------------------------------------------------------- writing

/// Columns that aren't hidden any more are seen. One element stands for several of them, and tells nothing new of those before it.
static QString withColumnsShown(const QString &sheet, const std::set<int> &hidden)
{
    static const QRegularExpression columns(QStringLiteral("<col\\s[^>]*\\bhidden=\"(?:1|true)\"[^>]*/>")), first(QStringLiteral("\\bmin=\"(\\d+)\"")),
        last(QStringLiteral("\\bmax=\"(\\d+)\"")), hiding(QStringLiteral("\\s(?:hidden=\"[^\"]*\"|width=\"0\")"));
    QString shown;
    // The first is the place in the text up to which it was taken over, the second the last
    // column, counted from 1, that has been dealt with.
    int copied = 0, told = 0;
    for (QRegularExpressionMatchIterator all = columns.globalMatch(sheet); all.hasNext();) {
        const QRegularExpressionMatch match = all.next();
        const QString former = match.captured();
        const int end = std::min(last.match(former).captured(1).toInt(), Workbook::MostColumns);
        shown += sheet.midRef(copied, match.capturedStart() - copied);
        copied = match.capturedEnd();
        // Splits an element where hidden and shown columns meet. The set counts from 0, so asking
        // for "to" means the column behind it. For 2 to 5, with the third and fourth still hidden,
        // this writes 2 to 2 shown, 3 to 4 hidden and 5 to 5 shown.
        for (int from = std::max(told + 1, first.match(former).captured(1).toInt()), to = from; from <= end; from = ++to) {
            const bool isHidden = hidden.count(from - 1);
            while (to < end && bool(hidden.count(to)) == isHidden)
                ++to;
            QString part = former;
            part.replace(first, QStringLiteral("min=\"%1\"").arg(from)).replace(last, QStringLiteral("max=\"%1\"").arg(to));
            // A width of 0 would hide the column just as well, so it goes together with the mark.
            shown += isHidden ? part : part.remove(hiding);
        }
        told = std::max(told, end);
    }
    return shown + sheet.midRef(copied);
}

// With old markup, only the rows in it are replaced; without, a whole sheet is made. When a list
// is given, plain texts are appended to it and cells name their position there, otherwise texts
// stand within the cells.
QByteArray Workbook::sheetMarkup(const Sheet &sheet, const QByteArray &old, QStringList *shared) const
{
    QByteArray rows = "<sheetData>";
    int row = -1;
    // The map is sorted by row and then by column, which is the order that the format asks for. A
    // new row can therefore be opened as soon as the number changes, and the former one closed.
    for (const auto &[place, cell] : *sheet.cells) {
        const QByteArray always = sheet.outdated.count(place) ? " ca=\"1\"" : ""; // other programs work it out
        if (place.first != row) {
            if (row >= 0)
                rows += "</row>";
            row = place.first;
            rows += "<row r=\"" + QByteArray::number(row + 1) + (sheet.hiddenRows.count(row) ? "\" hidden=\"1\">" : "\">");
        }
        // Other programs take another style where a cell names none.
        rows += "<c r=\"" + Range::columnName(place.second).toLatin1() + QByteArray::number(row + 1) + "\" s=\"" + QByteArray::number(cell.style) + '"';
        // A formula is written with its former result behind it, so that programs which don't
        // calculate still have something to show.
        const QByteArray formula = cell.formula.isEmpty() ? QByteArray() : "<f" + (cell.array.isEmpty() ? QByteArray() : " t=\"array\" ref=\"" + escaped(cell.array) + '"') + always + '>' + escaped(cell.formula) + "</f>";
        // Errors are texts here, so this case must come before those for text, or they would be
        // written as words.
        if (cell.isError()) {
            rows += " t=\"e\">" + formula + "<v>" + escaped(cell.text) + "</v></c>";
        } else if (cell.kind == Cell::Text && formula.isEmpty() && shared) {
            // The number is the size before the text is appended, which is its position
            // afterwards. Equal texts get an entry each. The two lines must keep this order.
            rows += " t=\"s\"><v>" + QByteArray::number(shared->size()) + "</v></c>";
            shared->append(cell.text);
        } else if (cell.kind == Cell::Text && formula.isEmpty())
            rows += " t=\"inlineStr\"><is><t xml:space=\"preserve\">" + escaped(cell.text) + "</t></is></c>";
        else if (cell.kind == Cell::Text)
            rows += " t=\"str\">" + formula + "<v>" + escaped(cell.text) + "</v></c>";
        else if (cell.kind == Cell::Number)
            rows += (cell.isTruth ? " t=\"b\">" : ">") + formula + "<v>" + cell.value().toLatin1() + "</v></c>";
        else
            rows += formula.isEmpty() ? QByteArray("/>") : '>' + formula + "</c>";
    }
    // Still -1 means that there was no cell at all, and no row to close.
    rows += row >= 0 ? "</row></sheetData>" : "</sheetData>";
    if (old.isEmpty()) {
        QByteArray columns;
        for (const int column : sheet.hiddenColumns) {
            const QByteArray number = QByteArray::number(column + 1);
            columns += "<col min=\"" + number + "\" max=\"" + number + "\" width=\"9\" hidden=\"1\"/>";
        }
        return QByteArray("<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n<worksheet xmlns=\"") + kMain + "\">"
            + (columns.isEmpty() ? QByteArray() : "<cols>" + columns + "</cols>") + rows + "</worksheet>";
    }
    // All around the cells stays: widths, filters, printing.
    static const QRegularExpression data(QStringLiteral("<((?:\\w+:)?)sheetData(?:\\s(?:[^\"'>]|\"[^\"]*\"|'[^']*')*)?(?:/>|>.*</\\1sheetData\\s*>)"),
        QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression size(QStringLiteral("<dimension\\s[^>]*/>")), start(QStringLiteral("<(?:[^\\s<>/]+:)?sheetData\\b"));
    // Offsets of the matches below are counted in this decoded text, not in the bytes.
    const QString text = QString::fromUtf8(old);
    const QRegularExpressionMatch match = data.match(text);
    // Cells in two forms, or told twice, would come back beside the new ones.
    if (!match.hasMatch() || !match.captured(1).isEmpty() || text.count(start) > 1)
        return sheetMarkup(sheet, {}, shared);
    // The stated size of the filled area goes, as it may not fit the new cells; the format does
    // without it.
    QString before = text.left(match.capturedStart());
    before.remove(size);
    // Only the surroundings are parsed, with an empty element in place of the rows. That saves
    // building nodes for perhaps millions of cells, and the finished rows are put in its place at
    // the end, which works as long as toMarkup() writes it in the same way.
    const QString noRows = QStringLiteral("<sheetData/>");
    const auto around = Node::parse((withColumnsShown(before, sheet.hiddenColumns) + noRows + text.midRef(match.capturedEnd())).toUtf8());
    if (!around)
        return sheetMarkup(sheet, {}, shared);
    if (sheet.typed)
        uncoverCells(*around, *sheet.cells);
    return around->toMarkup().replace(noRows.toLatin1(), rows);
}

/// From 1 on, each in other blanks, as nobody is to see them in the chart.
static QString blankNumber(int number)
{
    // Counts in two digits, a blank and a no-break space, without a zero. 1 and 2 give one of
    // them, 3 to 6 two: for 3 a blank, then (3 - 1) / 2 = 1 and another blank. Each number has
    // blanks that no other has.
    QString blanks;
    for (; number > 0; number = (number - 1) / 2)
        blanks += number % 2 ? QLatin1Char(' ') : QChar(QChar::Nbsp);
    return blanks;
}

/// The columns of a table are named like its first row, each in a text of its own: other programs call the file damaged otherwise.
/// It ends with the last one that has a name, so that none keeps what people deleted.
static QByteArray withColumnNames(const QByteArray &table, std::map<std::pair<int, int>, Cell> &cells, const std::function<QString(const Cell &)> &shownText)
{
    QString text = QString::fromUtf8(table);
    static const QRegularExpression area(QStringLiteral("<table\\s[^>]*\\bref=\"([^\"]*)\"")),
        column(QStringLiteral("(<tableColumn\\s[^>]*\\bname=\")([^\"]*)\"")), noHeader(QStringLiteral("headerRowCount=\"0\"")),
        count(QStringLiteral("(<tableColumns\\b[^>]*?)\\s+count=\"\\d*\""));
    const QString place = area.match(text).captured(1);
    // Without an area that can be read, or without a row of headers, there is nothing to name, and
    // the table goes back as it came.
    const Range range = Range::parse(place);
    if (range.isEmpty() || noHeader.match(text).hasMatch())
        return table;
    // What people see in the header counts, so a year or a date gets its shown text and not the
    // bare number.
    const auto headOf = [&](int number) {
        const auto cell = cells.find({ range.top, range.left + number });
        return cell == cells.end() ? QString() : shownText(cell->second);
    };
    // Positions of the names within the text, to be replaced from the front to the back. No more
    // than the area has columns, whatever the list says.
    std::vector<std::pair<int, int>> names; // where they stand
    for (auto all = column.globalMatch(text); all.hasNext() && int(names.size()) < range.columns();) {
        const QRegularExpressionMatch match = all.next();
        names.emplace_back(match.capturedStart(2), match.capturedEnd(2));
    }
    // Columns at the end with an empty header fall away. The first one stays in any case, since a
    // table needs a column.
    while (names.size() > 1 && headOf(int(names.size()) - 1).trimmed().isEmpty())
        names.pop_back();
    QSet<QString> used;
    QHash<QString, int> blanks; // how many names began like that
    QString written;
    int copied = 0;
    for (int i = 0; i < int(names.size()); ++i) {
        const QString begin = headOf(i);
        QString name = begin;
        // Compares without case, as spreadsheets do. "Sales" and "sales" become "Sales" and "sales
        // ". Counting per beginning makes the search go on where it stopped, and an empty header
        // gets at least one blank.
        while (name.isEmpty() || used.contains(name.toCaseFolded()))
            name = begin + blankNumber(++blanks[begin.toCaseFolded()]);
        used.insert(name.toCaseFolded());
        // The header cell must say exactly what the table says, so it is turned into that text.
        // The cells belong to a copy that write() makes for this; the workbook itself keeps its
        // header.
        Cell &head = cells[{ range.top, range.left + i }];
        head.kind = Cell::Text, head.text = name;
        // Within an attribute a plain line break would be read as a blank, so it is written in the
        // form that spreadsheets have for such characters.
        written += text.midRef(copied, names[size_t(i)].first - copied) + QString::fromUtf8(escaped(name)).replace(QLatin1Char('\n'), QLatin1String("_x000a_"));
        copied = names[size_t(i)].second;
    }
    // Measured in the new text, right behind the last name that was written. The next column
    // element from there on is the first to be cut, up to the end of the list.
    const int at = written.size(), named = int(names.size());
    text = written + text.midRef(copied);
    const int end = text.indexOf(QLatin1String("</tableColumns>")), endOfNamed = text.indexOf(QLatin1String("<tableColumn "), at);
    if (at && endOfNamed >= 0) {
        text.remove(endOfNamed, end - endOfNamed);
        // The count is no longer right after columns were cut, and it may be left out.
        text.replace(count, QStringLiteral("\\1"));
        // The area ends with the last named column: A1:D5 with three names becomes A1:C5. Another
        // element that names the same area, as a filter of the table may, changes along with it.
        const QString last = Range::columnName(range.left + named - 1) + QString::number(range.bottom + 1);
        text.replace(QLatin1String("ref=\"") + place + QLatin1Char('"'), QLatin1String("ref=\"") + place.section(QLatin1Char(':'), 0, 0) + QLatin1Char(':') + last + QLatin1Char('"'));
    }
    return text.toUtf8();
}

/// The texts that cells of this sheet take from the common list.
static void findTexts(const QByteArray &sheet, QSet<int> *used)
{
    xml::Reader data(sheet);
    if (!data.readRoot())
        return;
    for (xml::Children part(data); part.next();) {
        if (data.name() != "sheetData"_x)
            continue;
        for (xml::Children line(data); line.next();) {
            for (xml::Children cell(data); cell.next();) {
                const bool isCommon = data.string("t"_x) == QLatin1String("s");
                for (xml::Children value(data); isCommon && value.next();) {
                    if (data.name() == "v"_x)
                        used->insert(data.text().toInt());
                }
            }
        }
    }
}

/// What people have replaced or deleted must not travel on. The others keep their numbers.
static QByteArray withoutOtherTexts(const QByteArray &texts, const QSet<int> &used)
{
    // Just the texts that unchanged sheets use are worth keeping, as changed ones are written with
    // the texts in their cells.
    QByteArray markup = QByteArray("<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n<sst xmlns=\"") + kMain + "\">";
    xml::Reader xml(texts);
    if (xml.readRoot()) {
        int number = 0;
        // Cells refer by position, so an entry that nobody uses becomes an empty one instead of
        // vanishing. If only 0 and 2 of three are used, 1 is blank and 2 still finds its text.
        for (xml::Children text(xml); text.next(); ++number)
            markup += used.contains(number) ? xml.fragment() : QByteArray("<si><t/></si>");
    }
    return markup + "</sst>";
}

/// A chart in the workbook keeps copies of the cells that it shows. Those go with what people have replaced: spreadsheets fill
/// them again.
static QByteArray withoutCopies(const QByteArray &chart, const std::function<bool(const QString &formula)> &hasChanged)
{
    // Either finds a formula, and the first group holds its words, or the beginning of a copy, and
    // the second group holds the name of its element. An element closed at once has no content and
    // doesn't match.
    static const QRegularExpression formulaOrCopy(QStringLiteral(
        "<(?:\\w+:)?(?:f|sqref)\\b[^>]*>([^<]*)</|<((?:\\w+:)?(?:(?:num|str|multiLvlStr|dlblRange)Cache|lvl)|(?<=:f><)\\w+:v)\\b[^>]*(?<!/)>"));
    const QString text = QString::fromUtf8(chart);
    QString left, formula;
    int copied = 0, at = 0;
    // A copy stands behind the formula that it belongs to, so the last formula seen is the one to
    // ask about. Searching goes on behind the whole copy, and levels within it aren't looked at
    // one by one.
    for (QRegularExpressionMatch match = formulaOrCopy.match(text); match.hasMatch(); match = formulaOrCopy.match(text, at)) {
        at = match.capturedEnd();
        if (match.captured(2).isEmpty()) {
            formula = match.captured(1);
            continue;
        }
        const QString end = QLatin1String("</") + match.captured(2) + QLatin1Char('>');
        const int place = text.indexOf(end, at);
        if (place < 0)
            break;
        at = place + end.size();
        // A copy that is still right stays: nothing is taken out of the text, and only the place
        // for the next search has moved on.
        if (!hasChanged(formula))
            continue;
        left += text.midRef(copied, match.capturedStart() - copied);
        copied = at;
    }
    // Where nothing was cut the very same bytes go back, without a detour through the text.
    return copied ? (left + text.midRef(copied)).toUtf8() : chart;
}

// An empty result tells write() that the markup can't take the new styles; the file is then made
// anew from the cells.
QByteArray Workbook::withNewStyles(const QByteArray &styles) const
{
    if (m_styles.size() <= m_readStyles)
        return styles;
    // Each looks like one that was there, but for its numbers.
    QString text = QString::fromUtf8(styles), cells;
    static const QRegularExpression look(QStringLiteral("<xf\\b[^>]*?(?:/>|>.*?</xf>)"), QRegularExpression::DotMatchesEverythingOption),
        numbers(QStringLiteral("\\s(?:numFmtId|applyNumberFormat)=\"[^\"]*\""));
    // In the order of the list, so that the look of a style is an index into it. The search starts
    // behind the base styles, which are elements of the same name and would shift the count. The
    // number format is taken off, as each new entry brings its own.
    QStringList looks;
    for (auto all = look.globalMatch(text, std::max(0, text.indexOf(QLatin1String("<cellXfs")))); all.hasNext();)
        looks.append(all.next().captured().remove(numbers));
    QByteArray patterns;
    QSet<int> written;
    for (size_t i = m_readStyles; i < m_styles.size(); ++i) {
        const int number = m_styles[i].pattern;
        cells += looks.value(m_styles[i].look).replace(0, 3, QStringLiteral("<xf numFmtId=\"%1\" applyNumberFormat=\"1\"").arg(number));
        // Several new styles may use one pattern, but it may be declared once only. Patterns from
        // the file are declared there already.
        if (const QString pattern = m_patterns.value(number); !pattern.isEmpty() && number > m_lastReadPattern && !written.contains(number))
            patterns += "<numFmt numFmtId=\"" + QByteArray::number(number) + "\" formatCode=\"" + escaped(pattern) + "\"/>";
        written.insert(number);
    }
    // The counts may be left out, and would be wrong now.
    static const QRegularExpression counts(QStringLiteral("(<(?:numFmts|cellXfs)\\b[^>]*?)\\s+count=\"\\d*\"")), start(QStringLiteral("<styleSheet\\b[^>]*>"));
    text.replace(counts, QStringLiteral("\\1"));
    text.replace(QLatin1String("</cellXfs>"), cells + QLatin1String("</cellXfs>"));
    if (text.contains(QLatin1String("</numFmts>")))
        text.replace(QLatin1String("</numFmts>"), QString::fromUtf8(patterns) + QLatin1String("</numFmts>"));
    else if (!patterns.isEmpty())
        text.insert(start.match(text).capturedEnd(), QLatin1String("<numFmts>") + QString::fromUtf8(patterns) + QLatin1String("</numFmts>"));
    const QByteArray all = text.toUtf8();
    // Reads the result back as a test. If the entries didn't arrive, say because the closing tag
    // is written in another way, the count differs, and cells would point to styles that don't
    // exist.
    Workbook now;
    now.readStyles(all);
    return now.m_styles.size() == m_styles.size() ? all : QByteArray();
}

/// Pivot tables fill their cells anew.
static bool fillsAny(const QByteArray &pivotTable, const std::vector<Range> &cells, const QString &sheet)
{
    // In doubt the answer is yes: a table that can't be read, or that doesn't say where it lies,
    // is treated as one that would overwrite changes.
    xml::Reader xml(pivotTable);
    if (!xml.readRoot())
        return true;
    for (xml::Children part(xml); part.next();) {
        if (xml.name() != "location"_x)
            continue;
        const Range place = Range::parse(xml.string("ref"_x));
        return place.isEmpty()
            || std::any_of(cells.begin(), cells.end(), [&](const Range &cell) {
                   // Two areas overlap when each begins no later than the other ends, in rows and
                   // in columns alike. A shared edge counts.
                   return cell.sheet == sheet && cell.top <= place.bottom && cell.bottom >= place.top && cell.left <= place.right && cell.right >= place.left;
               });
    }
    return true;
}

// Goes one of three ways: a cut sheet that was changed gives back the old bytes, no old file leads
// to a new package, and otherwise the parts of the old one are copied or changed one by one. An
// empty result means that it failed.
QByteArray Workbook::write() const
{
    const auto old = m_file.isNull() ? nullptr : opc::Package::fromBytes(m_file);
    const bool isCut = std::any_of(m_sheets.begin(), m_sheets.end(), [](const Sheet &sheet) { return sheet.changed && sheet.isCut; });
    if (isCut) // nobody read all of it, and the rest would be lost
        return m_file;
    if (!m_file.isNull() && !old)
        return {};
    // Makes the file ask other programs to calculate on loading, because some values are known to
    // be old or weren't looked at.
    const bool isOutdated = std::any_of(m_sheets.begin(), m_sheets.end(), [](const Sheet &sheet) { return !sheet.outdated.empty() || sheet.isCut; });
    QByteArray file;
    QBuffer buffer(&file);
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    const QLatin1String types(kTypes);
    const QString relations = QLatin1String(kRelations) + QLatin1Char('/');
    // Everything here comes from the members alone. Charts, fonts, widths and whatever else a
    // former file had aren't known to them.
    if (!old) {
        const QByteArray head = "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n";
        QByteArray sheets;
        opc::Relationships ways;
        for (const Sheet &sheet : m_sheets) {
            // What follows "rId" serves as the number of the sheet, so both are unique together.
            const QString id = ways.freeId(), number = id.mid(3);
            ways.append({ id, relations + QLatin1String("worksheet"), sheet.part, false });
            sheets += "<sheet name=\"" + escaped(sheet.name) + "\" sheetId=\"" + number.toLatin1() + "\" r:id=\"" + id.toLatin1() + "\"/>";
        }
        const QString book = QStringLiteral("xl/workbook.xml"), styles = QStringLiteral("xl/styles.xml"), strings = QStringLiteral("xl/sharedStrings.xml");
        ways.append({ ways.freeId(), relations + QLatin1String("styles"), styles, false });
        ways.append({ ways.freeId(), relations + QLatin1String("sharedStrings"), strings, false });
        QByteArray names;
        for (auto name = m_names.begin(); name != m_names.end(); ++name) {
            // Keys have the form "sheet!name", with nothing before the mark for names of the whole
            // workbook. They are in lower case, and names come out like that; spreadsheets don't
            // tell the cases apart.
            const QString owner = name.key().section(QLatin1Char('!'), 0, 0);
            const auto isOwner = [&owner](const Sheet &sheet) { return !sheet.name.compare(owner, Qt::CaseInsensitive); };
            // The position is what the file asks for as the owner. It equals the number of sheets
            // when none has that name, and such a name is left out, as are the built-in ones that
            // begin with "_xlnm".
            const auto index = std::find_if(m_sheets.begin(), m_sheets.end(), isOwner) - m_sheets.begin();
            if (!name.key().contains(QLatin1String("!_xlnm")) && (owner.isEmpty() || index < long(m_sheets.size())))
                names += "<definedName name=\"" + escaped(name.key().section(QLatin1Char('!'), 1)) + (owner.isEmpty() ? QByteArray() : "\" localSheetId=\"" + QByteArray::number(int(index)))
                    + "\">" + escaped(*name) + "</definedName>";
        }
        writer.add(book, types + QLatin1String("sheet.main+xml"),
            head + "<workbook xmlns=\"" + kMain + "\" xmlns:r=\"" + kRelations + "\"><sheets>" + sheets + "</sheets>"
                + (names.isEmpty() ? QByteArray() : "<definedNames>" + names + "</definedNames>") + (isOutdated ? "<calcPr fullCalcOnLoad=\"1\"/>" : "") + "</workbook>");
        writer.setRelationships(book, ways);
        QByteArray patterns, cellStyles;
        for (auto pattern = m_patterns.begin(); pattern != m_patterns.end(); ++pattern)
            patterns += "<numFmt numFmtId=\"" + QByteArray::number(pattern.key()) + "\" formatCode=\"" + escaped(pattern.value()) + "\"/>";
        if (!patterns.isEmpty())
            patterns = "<numFmts count=\"" + QByteArray::number(m_patterns.size()) + "\">" + patterns + "</numFmts>";
        for (const Style &style : m_styles)
            cellStyles += "<xf numFmtId=\"" + QByteArray::number(style.pattern) + "\" fontId=\"0\" fillId=\"0\" borderId=\"0\" xfId=\"0\""
                + (style.pattern ? " applyNumberFormat=\"1\"/>" : "/>");
        // The first two fills are reserved in spreadsheets, so both are written though the cells
        // use the first alone. Every style shares the one font, fill and border; just the number
        // format differs.
        writer.add(styles, types + QLatin1String("styles+xml"),
            head + "<styleSheet xmlns=\"" + kMain + "\">" + patterns
                + "<fonts count=\"1\"><font><sz val=\"11\"/><name val=\"Calibri\"/><family val=\"2\"/></font></fonts>"
                  "<fills count=\"2\"><fill><patternFill patternType=\"none\"/></fill><fill><patternFill patternType=\"gray125\"/></fill></fills>"
                  "<borders count=\"1\"><border><left/><right/><top/><bottom/><diagonal/></border></borders>"
                  "<cellStyleXfs count=\"1\"><xf numFmtId=\"0\" fontId=\"0\" fillId=\"0\" borderId=\"0\"/></cellStyleXfs>"
                  "<cellXfs count=\"" + QByteArray::number(int(m_styles.size())) + "\">" + cellStyles
                + "</cellXfs><cellStyles count=\"1\"><cellStyle name=\"Normal\" xfId=\"0\" builtinId=\"0\"/></cellStyles></styleSheet>");
        // Programs that fill in charts expect the texts here, though files may do without.
        QStringList texts;
        // The sheets have to be written before the list of texts, because sheetMarkup() fills it
        // on the way.
        for (const Sheet &sheet : m_sheets)
            writer.add(sheet.part, types + QLatin1String("worksheet+xml"), sheetMarkup(sheet, {}, &texts));
        QByteArray shared;
        for (const QString &text : texts)
            shared += "<si><t xml:space=\"preserve\">" + escaped(text) + "</t></si>";
        writer.add(strings, types + QLatin1String("sharedStrings+xml"), head + "<sst xmlns=\"" + kMain + "\">" + shared + "</sst>");
        opc::Relationships root;
        root.append({ QStringLiteral("rId1"), relations + QLatin1String("officeDocument"), book, false });
        writer.setRelationships(QString(), root);
        return writer.finish() ? file : QByteArray();
    }
    const opc::Relationship *book = old->relationships(QString()).first("officeDocument");
    const opc::Relationship *common = book ? old->relationships(book->target).first("sharedStrings") : nullptr;
    const opc::Relationship *styles = book ? old->relationships(book->target).first("styles") : nullptr;
    // Collected from unchanged sheets only, for withoutOtherTexts(). Changed ones bring their
    // texts along in their cells.
    QSet<int> texts;
    for (const Sheet &sheet : m_sheets) {
        if (!sheet.changed)
            findTexts(old->read(sheet.part), &texts);
    }
    const bool hasChanged = std::any_of(m_sheets.begin(), m_sheets.end(), [](const Sheet &sheet) { return sheet.changed; });
    // Old markup may be written in ways that no change fits in, or name two workbooks, of which others take the second one. Its cells are
    // written without it then.
    bool isReadable = !hasChanged || (old->relationships(QString()).all("officeDocument").size() == 1 && old->relationships(book->target).all("styles").size() <= 1);
    // Says whether a copy in a chart has to go. Ranges on sheets without changes keep theirs, and
    // so do cells of another file, named like "[1]Data!A1", as nothing here could have changed
    // them; "[0]" means this workbook itself.
    const auto showsChanges = [this](const QString &formula) {
        const auto isUnchanged = [this](const Range &range) {
            return std::any_of(m_sheets.begin(), m_sheets.end(), [&](const Sheet &sheet) { return sheet.name == range.sheet && !sheet.changed; });
        };
        const std::vector<Range> ranges = Range::parseAll(formula); // none for a name, which may mean any cells
        const bool isOfOtherFile = formula.contains(QLatin1Char('[')) && !formula.contains(QLatin1String("[0]"));
        return !isOfOtherFile && (ranges.empty() || !std::all_of(ranges.begin(), ranges.end(), isUnchanged));
    };
    // The order of calculations names cells whose formula may be gone; it is made anew when it is missing. So is the small picture
    // of the first sheet, which shows what was replaced. Pivot tables would fill the cells anew with what they know.
    const auto withoutOld = [&](const QString &part) {
        // Sheets that were only recalculated don't count here: they are changed, but not typed.
        const auto typed = std::find_if(m_sheets.begin(), m_sheets.end(), [&](const Sheet &sheet) { return sheet.typed && sheet.part == part; });
        std::vector<Range> changed;
        // Reads the original once more to learn which cells people changed. That takes time, so it
        // is done only for a typed sheet that has a pivot table at all.
        if (Workbook before; typed != m_sheets.end() && old->relationships(part).first("pivotTable") && before.read(m_file))
            changed = changedCells(before);
        opc::Relationships ways;
        for (const opc::Relationship &way : old->relationships(part)) {
            if (!opc::Relationships::isType(way, "calcChain") && !(hasChanged && opc::Relationships::isType(way, "thumbnail"))
                && !(typed != m_sheets.end() && opc::Relationships::isType(way, "pivotTable") && fillsAny(old->read(way.target), changed, typed->name)))
                ways.append(way);
        }
        return ways;
    };
    // The workbook names its sheets by the id of a relationship, and the sheets here know their
    // part. This leads from one to the other.
    const auto isTyped = [&](const QString &id) {
        const opc::Relationship *way = old->relationships(book->target).find(id);
        return way && std::any_of(m_sheets.begin(), m_sheets.end(), [&](const Sheet &sheet) { return sheet.typed && sheet.part == way->target; });
    };
    const opc::Relationship *picture = hasChanged ? old->relationships(QString()).first("thumbnail") : nullptr;
    // Headers of tables may have to be changed to unique texts. That happens in this copy, and the
    // sheets are then written from it, so header and table agree; the workbook itself is const and
    // stays as it is.
    Workbook named = *this;
    QHash<QString, QByteArray> tables;
    for (const Sheet &sheet : m_sheets) {
        if (!sheet.changed)
            continue;
        // Tables hang on the sheet by a relationship. They are prepared before the loop over the
        // parts, since a sheet may be written before or after its tables, and both need the final
        // names.
        for (const opc::Relationship &way : old->relationships(sheet.part)) {
            const QByteArray part = way.external ? QByteArray() : old->read(way.target);
            xml::Reader xml(part);
            if (xml.readRoot() && xml.name() == "table"_x) // others don't ask what the relationship calls it
                tables[way.target] = withColumnNames(part, named.edit(sheet.name), [this](const Cell &cell) { return shownText(cell); });
        }
    }
    // Who types into one of some selected sheets types into all.
    const auto withoutSelection = [](QByteArray sheet) { return sheet.replace(" tabSelected=\"1\"", "").replace(" tabSelected=\"true\"", ""); };
    // Each changed part is tested: it must be readable unless the former one wasn't either, and
    // may be empty only if that one was. One failure is remembered and makes the whole package
    // worthless, even though the writing goes on.
    const auto add = [&](const QString &part, const QString &type, const QByteArray &changed) {
        const QByteArray former = old->read(part);
        isReadable = isReadable && changed.isEmpty() == former.isEmpty() && (xml::isReadable(changed) || !xml::isReadable(former));
        writer.add(part, type, changed);
    };
    for (const QString &part : old->partNames()) {
        // Looked up in the copy with the final headers. Parts that belong to no sheet give the end
        // of the list.
        const auto sheet = std::find_if(named.m_sheets.begin(), named.m_sheets.end(), [&](const Sheet &each) { return each.part == part; });
        if (part.endsWith(QLatin1String("calcChain.xml")) || (picture && picture->target == part))
            continue;
        const QString type = old->contentType(part);
        // The first case that fits wins, so a changed sheet has to be tested before one that
        // merely loses its selection. What no case claims is handed on as it is in the old
        // package, without being decoded.
        if (sheet != named.m_sheets.end() && sheet->changed)
            add(part, type, withoutSelection(sheetMarkup(*sheet, old->read(part))));
        else if (hasChanged && common && common->target == part)
            add(part, type, withoutOtherTexts(old->read(part), texts));
        else if (hasChanged && book->target == part)
            add(part, type, withNames(withSheetsShown(old->read(part), isTyped), [this](const QString &name, const QString &sheet) { return m_names.value(keyOfName(name, sheet)); }, isOutdated));
        else if (hasChanged && sheet != named.m_sheets.end())
            add(part, type, withoutSelection(old->read(part)));
        else if (styles && styles->target == part)
            add(part, type, hasChanged ? withoutOtherNumbers(withNewStyles(old->read(part))) : withNewStyles(old->read(part)));
        else if (tables.contains(part))
            add(part, type, tables[part]);
        else if (hasChanged && (type.endsWith(QLatin1String(".chart+xml")) || type.endsWith(QLatin1String(".chartex+xml"))))
            add(part, type, withoutCopies(old->read(part), showsChanges));
        else
            writer.add(part, type, old->source(part));
        // Set for each part that is kept, less the ways to parts that are left out. A way that
        // leads nowhere would make other programs call the file damaged.
        const opc::Relationships ways = withoutOld(part);
        if (!ways.isEmpty())
            writer.setRelationships(part, ways);
    }
    writer.setRelationships(QString(), withoutOld(QString()));
    // The last resort: what was written so far is given up, and a copy without the old bytes
    // writes a new package. That one takes the first way above and so can't come back here.
    if (!isReadable) {
        Workbook cells = *this;
        cells.m_file = QByteArray();
        return cells.write();
    }
    return writer.finish() ? file : QByteArray();
}

// ----------------------------------------------------------------------------------------------------------------- cells

QStringList Workbook::sheetNames() const
{
    QStringList names;
    for (const Sheet &sheet : m_sheets)
        names.append(sheet.name);
    return names;
}

QString Workbook::definitionOf(const QString &name, const QString &sheet) const
{
    // A name of the sheet itself hides one of the whole workbook that is spelled the same.
    const QString own = m_names.value(keyOfName(name, sheet));
    return own.isEmpty() ? m_names.value(keyOfName(name, {})) : own;
}

// An unknown name means the first sheet, and callers rely on getting some sheet. The list is never
// empty: a new workbook has one, read() refuses files without any, and only() falls back to a new
// workbook.
const Workbook::Sheet &Workbook::sheet(const QString &name) const
{
    for (const Sheet &sheet : m_sheets) {
        if (sheet.name.compare(name, Qt::CaseInsensitive) == 0)
            return sheet;
    }
    return m_sheets.front();
}

// Refers into the map of the sheet, or to the common empty cell. Don't keep it beyond a change
// that may remove the cell or replace the map.
const Cell &Workbook::cell(const QString &name, int row, int column) const
{
    const Cells &cells = *sheet(name).cells;
    const auto found = cells.find({ row, column });
    return found == cells.end() ? kNoCell : found->second;
}

bool Workbook::isHidden(const QString &name, int row, int column) const
{
    const Sheet &sheet = this->sheet(name);
    return sheet.hiddenRows.count(row) || sheet.hiddenColumns.count(column);
}

Workbook Workbook::withoutHiding() const
{
    // Copying is cheap, as the cells stay shared until one side changes them. The sheets aren't
    // marked as changed by this.
    Workbook all = *this;
    for (Sheet &sheet : all.m_sheets) {
        sheet.hiddenRows.clear();
        sheet.hiddenColumns.clear();
    }
    return all;
}

void Workbook::show(const Range &cells)
{
    // Called for its marks alone: which lines are hidden isn't part of the cells, yet the sheet
    // has to be written anew.
    edit(cells.sheet);
    Sheet &shown = const_cast<Sheet &>(sheet(cells.sheet));
    // Both ends belong to the range, hence the lower bound of the first and the upper bound of the
    // last line.
    shown.hiddenRows.erase(shown.hiddenRows.lower_bound(cells.top), shown.hiddenRows.upper_bound(cells.bottom));
    shown.hiddenColumns.erase(shown.hiddenColumns.lower_bound(cells.left), shown.hiddenColumns.upper_bound(cells.right));
}

// Compares what a cell says, not how it looks or where it came from. Numbers must be equal to the
// last bit here, unlike in changedCells().
static bool isSame(const Cell &a, const Cell &b) { return a.kind == b.kind && a.number == b.number && a.text == b.text; }

// Makes a small workbook that holds only these cells and knows nothing of the rest. Neither the
// old file nor the names come along, so write() builds a new package from it.
Workbook Workbook::only(const std::vector<Range> &cells) const
{
    Workbook part;
    part.m_sheets.clear();
    part.m_styles = m_styles;
    part.m_patterns = m_patterns;
    for (const Sheet &sheet : m_sheets) {
        Sheet copy { sheet.name, QStringLiteral("xl/worksheets/sheet%1.xml").arg(part.m_sheets.size() + 1), std::make_shared<Cells>() };
        for (const Range &range : cells) {
            // Ranges on other sheets give no places, so each sheet picks its own. Naming a place
            // creates its cell, even when it stays empty because its line is hidden.
            for (const auto &place : range.sheet.compare(sheet.name, Qt::CaseInsensitive) ? std::vector<std::pair<int, int>>() : places(range)) {
                Cell &cell = (*copy.cells)[place];
                if (isHidden(sheet.name, place.first, place.second)) // its line stays, and is written as hidden
                    continue;
                cell = sheet.cells->at(place);
                // Formulas are taken off first, since they may ask for cells that didn't come
                // along. The loop at the end gives back those that still work.
                cell.formula = cell.array = QString();
            }
        }
        // Sheets without chosen cells are dropped, and as the numbers of the parts follow the
        // sheets that were kept, there is no gap in them.
        if (copy.cells->empty())
            continue;
        copy.hiddenRows = sheet.hiddenRows;
        copy.hiddenColumns = sheet.hiddenColumns;
        part.m_sheets.push_back(std::move(copy));
    }
    if (part.m_sheets.empty())
        return Workbook();
    QElapsedTimer time;
    time.start();
    for (const Sheet &sheet : part.m_sheets) { // totals go on following where all that they ask for came along
        const Cells &all = *this->sheet(sheet.name).cells;
        for (auto &[place, cell] : *sheet.cells) {
            const QString &formula = all.at(place).formula;
            // Tried within the small workbook: if the result is what the cell shows, the formula
            // stays. A sum over A1:A3 without A3 comes out differently, and the cell remains a
            // plain number. When time runs out the rest remain numbers, too.
            const std::optional<Cell> value = formula.isEmpty() || time.elapsed() > Patience ? std::nullopt : calculated(formula, sheet.name, part);
            if (value && isSame(*value, cell))
                cell.formula = formula;
        }
    }
    return part;
}

// Notes the blocks that one formula fills. An array formula for a single cell needs no entry, as
// writing into that cell replaces it anyway.
std::vector<Range> Workbook::arraysOf(const Cells &cells)
{
    std::vector<Range> arrays;
    for (const auto &[place, cell] : cells) {
        const Range filled = cell.array.isEmpty() ? Range() : Range::parse(cell.array);
        if (filled.count() > 1)
            arrays.push_back(filled);
    }
    return arrays;
}

// A value written into a block ends the block: the formula in its first cell goes, and the other
// cells keep their last values as plain ones. Otherwise the next calculation elsewhere would fill
// the block again over what was typed.
void Workbook::leaveArrays(const QString &name, int row, int column)
{
    std::vector<Range> &arrays = const_cast<Sheet &>(sheet(name)).arrays;
    const auto isTyped = [row, column](const Range &block) { return row >= block.top && row <= block.bottom && column >= block.left && column <= block.right; };
    // Blocks may overlap, so the search goes on until none holds the place. It starts anew each
    // time, as erasing makes the former iterator useless.
    for (auto block = std::find_if(arrays.begin(), arrays.end(), isTyped); block != arrays.end(); block = std::find_if(arrays.begin(), arrays.end(), isTyped)) {
        Cell &first = edit(name)[{ block->top, block->left }];
        first.formula = first.array = QString();
        arrays.erase(block);
    }
}

// For changes that people make. The additional mark decides in write() which sheets lose pivot
// tables that would fill the changed cells again; results of formulas go through follow() alone.
Workbook::Cells &Workbook::edit(const QString &name)
{
    const_cast<Sheet &>(sheet(name)).typed = true;
    return follow(name);
}

// The one place where shared cells are parted. Another holder may be a copy of the workbook or a
// caller who keeps the pointer to walk through the cells; either goes on seeing the old state. The
// returned map is right until the next sharing.
Workbook::Cells &Workbook::follow(const QString &name)
{
    Sheet &sheet = const_cast<Sheet &>(this->sheet(name));
    if (sheet.cells.use_count() > 1)
        sheet.cells = std::make_shared<Cells>(*sheet.cells);
    sheet.changed = true;
    return *sheet.cells;
}

void Workbook::set(const QString &sheet, int row, int column, double number)
{
    if (!std::isfinite(number)) // no file can hold it: a gap
        return clear(sheet, row, column);
    // Comes before edit(), as it may change the first cell of the block through edit() itself.
    leaveArrays(sheet, row, column);
    Cell &cell = edit(sheet)[{ row, column }];
    // The style is read from the old cell before it is overwritten, so the look stays while
    // formula and array go.
    cell = { Cell::Number, number, {}, cell.style, {} };
}

void Workbook::set(const QString &sheet, int row, int column, const QString &text)
{
    leaveArrays(sheet, row, column);
    Cell &cell = edit(sheet)[{ row, column }];
    cell = { Cell::Text, 0, text, cell.style, {} };
}

void Workbook::clear(const QString &sheet, int row, int column)
{
    leaveArrays(sheet, row, column);
    Cells &cells = edit(sheet);
    const auto found = cells.find({ row, column });
    if (found == cells.end())
        return;
    // A cell with a style remains as an empty one, so that what is typed there later has the same
    // look. Without a style there is nothing left worth an entry.
    if (found->second.style)
        found->second = { Cell::Empty, 0, {}, found->second.style, {} };
    else
        cells.erase(found);
}

void Workbook::clear(const QString &sheet)
{
    // No block outlives its cells. The list has to be emptied by hand, as it isn't derived from
    // the map at this point.
    const_cast<Sheet &>(this->sheet(sheet)).arrays.clear();
    edit(sheet).clear();
}

bool isCode(const QString &text)
{
    // Either a leading zero with two or more digits behind it, as in "007", or sixteen digits and
    // more, which a double can't hold exactly. "05" isn't one, and type() looks after it
    // separately.
    static const QRegularExpression form(QStringLiteral("^\\s*(0[0-9]{2,}|[0-9]{16,})\\s*$"));
    return text.contains(form);
}

namespace {

struct Amount {
    // As a file keeps it: "5%" is 0.05, and "(12.5)" is -12.5.
    double number;
    QString sign; ///< "%" or that of a currency
    QString pattern; ///< null when it was typed without any look
};

/// 1 234,50 and 1'234.50: what isn't a point or comma there parts thousands.
bool hasOpenGroups(const QString &typed)
{
    // Groups of exactly three digits, parted by the same sign throughout, behind one to three
    // digits that don't begin with 0. "12 345 678" fits, but "2019 2020" doesn't, as four digits
    // stand before the blank.
    static const QRegularExpression form(
        QStringLiteral("(?<![0-9.,])(?<![0-9][\\s'\u2019])[1-9][0-9]{0,2}([\\s'\u2019])[0-9]{3}(\\1[0-9]{3})*(?![0-9'\u2019]|\\s[0-9])"), QRegularExpression::UseUnicodePropertiesOption);
    return form.match(typed).hasMatch();
}

/// The part of a pattern that shows all of them.
QString decimalsFor(const QString &number)
{
    static const QRegularExpression fraction(QStringLiteral("[.,]([0-9]+)$"));
    // Counts the digits behind the last point or comma, whichever sign it is: "9.60" and "9,60"
    // both give ".00". A whole number has no match, a length of 0 and so no decimals.
    const int count = fraction.match(number.trimmed()).capturedLength(1);
    return count ? QLatin1Char('.') + QString(count, QLatin1Char('0')) : QString();
}

/// Amounts have a currency's sign on one side, and losses stand in brackets.
std::optional<Amount> readAmount(QString typed, const QLocale &signs)
{
    constexpr int Longest = 200; // the forms below would take for ever with what pages write into a cell
    // Codes are no amounts, so their zeros aren't lost: "007" stays a text. The limit on the
    // length must come before the first expression runs.
    if (typed.isEmpty() || typed.size() > Longest || isCode(typed))
        return {};
    // "$(12.5)" and "(5.8)%" are as usual as "($12.5)" and "(5.8%)".
    static const QRegularExpression outside(QStringLiteral("^\\s*([^()0-9]*)\\(([^()]+)\\)([^()0-9]*)$"));
    static const QRegularExpression noDifference(QStringLiteral("^\\s*\u00B1(?=0([.,]0+)?\\D*$)"));
    // "12,– €" and "1'200.--" are whole francs; some accounts write the minus last.
    static const QRegularExpression noCents(QStringLiteral("(?<=[0-9])[.,][-\u2013\u2014]{1,2}(?![0-9])")), minusBehind(QStringLiteral("^([^-\u2212]*[.,][0-9]{2}(?=.\\D*$)|(?![^0-9]*0[0-9])[^-\u2212]*[0-9](?=.(?:\\s\\D*)?$))[-\u2212]"));
    // The order matters: signs outside are pulled into the brackets first, then dashes instead of
    // cents vanish, and a minus that is still behind the number moves to the front. "12.50-"
    // becomes "-12.50", while the dashes in "1'200.--" are gone before they could count as a
    // minus.
    typed = withUsualWidths(typed).replace(outside, QStringLiteral("(\\1\\2\\3)")).remove(noDifference).remove(noCents).replace(minusBehind, QStringLiteral("-\\1"));
    static const QString currency = QStringLiteral("((?:\\p{Sc}|EUR|USD|CHF|GBP|JPY|CNY|INR|CAD|AUD|NZD|SEK|NOK|DKK|PLN|CZK|HUF|RON|TRY|BRL|MXN|ZAR|RUB|THB|Fr\\.|kr\\.?|z\u0142|K\u010D|Ft|TL|руб\\.?|บาท)?)");
    // The groups are 1 the opening bracket, 2 the sign, 3 the currency before, 4 a percent sign
    // before, 5 the digits, 6 a percent sign behind, 7 the currency behind and 8 the closing
    // bracket. Possessive blanks keep a text that doesn't fit from being tried in countless ways.
    static const QRegularExpression form(QStringLiteral("^\\s*+(\\()?([+\u2212\u2013-]?)\\s*+") + currency + QStringLiteral("\\s*+(%?)\\s*+([^\\p{Sc}()%]+?)\\s*+(%?)\\s*+") + currency + QStringLiteral("(\\))?\\s*+$"),
        QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression groupSigns(QStringLiteral("[\\s'\u2019]"), QRegularExpression::UseUnicodePropertiesOption);
    const QRegularExpressionMatch parts = form.match(typed);
    const bool isOpen = hasOpenGroups(parts.captured(5));
    // Open groups are closed up, since the locale may know another sign for thousands or none like
    // these: "1'234.50" is read as "1234.50".
    const QString digits = isOpen ? parts.captured(5).remove(groupSigns) : parts.captured(5);
    // 0,125 has no thousands to part, though the locale would read 125.
    const bool isFraction = digits.startsWith(QLatin1Char('0') + QString(signs.groupSeparator()));
    if (isFraction || (isOpen && digits.contains(signs.groupSeparator())))
        return {};
    const QString before = parts.captured(3), after = parts.captured(7), firstShare = parts.captured(4), share = firstShare + parts.captured(6); // Turks write %12
    const bool isLoss = !parts.captured(1).isEmpty(), isNegative = isLoss || (!parts.captured(2).isEmpty() && parts.captured(2) != QLatin1String("+"));
    bool good = false;
    const double number = signs.toDouble(digits, &good) / (share.isEmpty() ? 1 : 100);
    // Refuses a bracket that stands on one side only and a percent sign on both. The comparison is
    // true when one bracket is there without the other, as the first says that it is there and the
    // second that it is missing.
    if (!good || !std::isfinite(number) || isLoss == parts.captured(8).isEmpty() || share.size() > 1)
        return {};
    Amount amount { isNegative ? -number : number, share + before + after, {} };
    // Who types 4,305,000 wants to read it so on the axis, too.
    const bool isRank = digits.endsWith(QLatin1Char('.')), hasGroups = !isRank && (isOpen || digits.contains(signs.groupSeparator()));
    // Plain numbers mostly need no pattern and keep the look of the cell. It stays null for "9.6",
    // but "9.60" asks for "0.00", and a rank such as "3." keeps its point.
    if (!hasGroups && !isLoss && amount.sign.isEmpty()) {
        const QString decimals = decimalsFor(digits);
        // 9.60 is no 9.6 where others have two decimals.
        amount.pattern = isRank ? QStringLiteral("0\".\"") : decimals.size() > 1 && digits.endsWith(QLatin1Char('0')) ? QLatin1Char('0') + decimals : QString();
        return amount;
    }
    // Groups that are parted or a small price give "#,##0", and as many zeros follow as decimals
    // were typed: "$12.50" leads to #,##0.00 with the quoted sign put before it below.
    const QString decimals = digits.section(signs.decimalPoint(), 1);
    const bool isSmall = !amount.sign.isEmpty() && share.isEmpty() && std::fabs(number) < 1000; // prices grow
    amount.pattern = firstShare + (hasGroups || isSmall ? QStringLiteral("#,##0") : QStringLiteral("0"))
        + (decimals.isEmpty() ? QString() : QLatin1Char('.') + QString(decimals.size(), QLatin1Char('0'))) + parts.captured(6);
    if (!before.isEmpty()) {
        // The Dutch write "€ 12", but "$   12" in English is only a column's look.
        const bool isTight = currentLocale().toCurrencyString(1.0, before).startsWith(before + QLatin1Char('1'));
        const bool isApart = before.size() > 1 || (!isTight && typed.at(parts.capturedEnd(3)).isSpace());
        amount.pattern.prepend(QLatin1Char('"') + before + QLatin1String(isApart ? " \"" : "\""));
    }
    if (!after.isEmpty())
        amount.pattern += QStringLiteral(" \"") + after + QLatin1Char('"');
    // The second half of a pattern is for negative numbers. "(5.8%)" is -0.058 with 0.0%;(0.0%),
    // so it is shown in brackets again while gains in the same look have none.
    if (isLoss)
        amount.pattern = amount.pattern + QStringLiteral(";(") + amount.pattern + QLatin1Char(')');
    return amount;
}

QLocale otherSigns(const QLocale &signs)
{
    // The two locales stand for their signs only: the one with a decimal comma, the other with a
    // decimal point.
    return QLocale(signs.decimalPoint() == QLatin1Char('.') ? QLocale::German : QLocale::English);
}

/// Takes out what says how large a number is: a million for "Mio.", 1 where nothing does.
double takeSize(QString *text)
{
    struct Size {
        double size;
        const char *words; ///< "DZD" is a dinar, and "MN" a force
        std::vector<QLocale::Language> languages; ///< empty: all
    };
    static const Size sizes[] = {
        { 1e3, "(?i:tsd|tausend|thousand|duizend|mille|milliers?|mila|tys|tysiąc[ae]?|tysięcy|tis|tisíce?|тыс|тысяч[аи]?|tusen|tusind|tus)|dzd", {} },
        { 1e6, "(?i:mio|mln|mill|millions?|millionen|millioner|miljoen|miljoenen|milj|miljon|miljoner|mill[oó]n|millones|milhão|milhões|milione|milioni|milion|miliony|milionů|milionów|млн|миллион(?:а|ов)?)|mn", {} },
        { 1e9, "(?i:mrd|mld|mdr|mia|milliards?|milliarden?|milliarder|billions?|miljard|miljarden?|miljarder|mil millones|mil milhões|bilhão|bilhões|miliardo|miliardi|miliard[ay]?|miliardů|miliardów|млрд|миллиард(?:а|ов)?)|bn", {} },
        // Elsewhere they are lengths and months.
        { 1e3, "mil", { QLocale::Spanish, QLocale::Portuguese } },
        { 1e3, "miles", { QLocale::Spanish } },
        { 1e6, "mil", { QLocale::Czech, QLocale::Slovak } },
        { 1e6, "mi", { QLocale::Portuguese } },
        { 1e9, "bi", { QLocale::Portuguese } },
        { 1e9, "Mds?", { QLocale::French } },
    };
    // Built once, in the order of the sizes, so that one index serves both lists. The word must
    // follow a digit, and no other digit may come behind it: from "1,2 Mio. €" the size is taken
    // out, and "1,2 €" stays for readAmount().
    static const std::vector<QRegularExpression> forms = [] {
        std::vector<QRegularExpression> all;
        for (const Size &each : sizes)
            all.emplace_back(QStringLiteral("(?<=[0-9])\\s*(?:%1)\\b\\.?(?:\\s+d[ei]\\b)?(?=[^0-9]*$)").arg(QString::fromUtf8(each.words)), QRegularExpression::UseUnicodePropertiesOption);
        return all;
    }();
    const QLocale::Language own = currentLocale().language();
    // The first one that fits ends the search. Words that mean something else elsewhere count only
    // if the current language is in their list, which is how "mil" can be a thousand or a million.
    for (size_t i = 0; i < forms.size(); ++i) {
        const std::vector<QLocale::Language> &languages = sizes[i].languages;
        if ((languages.empty() || std::count(languages.begin(), languages.end(), own)) && text->contains(forms[i])) {
            text->remove(forms[i]);
            return sizes[i].size;
        }
    }
    return 1;
}

/// "8,95 m" and "-4 °C", but no day, and nothing that says how large the number is: "1,2 Mio.".
QString unitOf(const QString &text)
{
    static const QRegularExpression form(QStringLiteral("[0-9](\\s*(?!(?:Bio|k|M)\\b)[\\p{L}°*\u2030\u2032][\\p{L}°*\u2030\u2032/.²³]{0,11})\\s*$"),
        QRegularExpression::UseUnicodePropertiesOption);
    // The blanks before the unit belong to it: "8,95 m" gives " m". Patterns then show the same
    // gap, and withoutUnit() cuts it away with the unit.
    const QString unit = form.match(text).captured(1);
    // The size is searched in a copy, because takeSize() cuts out what it finds.
    if (QString number = text; unit.isEmpty() || takeSize(&number) > 1)
        return {};
    // "12 May" looks like a number with a unit. Both the own language and English are asked, as
    // tables often come with English months.
    for (const QLocale &language : { currentLocale(), QLocale(QLocale::English) }) {
        for (const QString &day : { QStringLiteral("d MMM"), QStringLiteral("d MMMM") }) {
            if (language.toDate(text.simplified(), day).isValid())
                return {};
        }
    }
    return unit;
}

QString withoutUnit(const QString &text)
{
    const QString unit = unitOf(text);
    return unit.isEmpty() ? text : text.left(text.lastIndexOf(unit));
}

}

/// "1.204" above "998" is no fraction, as whole numbers stand in its column.
static bool partsThousands(const QVector<QStringList> &texts, const QLocale &signs)
{
    const QString point = QRegularExpression::escape(signs.decimalPoint());
    // With a decimal point, "1.204" fits the first form, "998" the second and the third, and "3.5"
    // none of them.
    const QRegularExpression groups(QStringLiteral("^\\D*[1-9][0-9]{0,2}(%1[0-9]{3})+\\D*$").arg(point)), plain(QStringLiteral("^\\D*[0-9]{1,3}\\D*$")), hundreds(QStringLiteral("^\\D*[1-9][0-9]{2}\\D*$"));
    int columns = 0;
    for (const QStringList &line : texts)
        columns = std::max(columns, line.size());
    for (int k = 0; k < columns; ++k) {
        int grouped = 0, whole = 0, large = 0, all = 0;
        for (const QStringList &line : texts) {
            const QString text = line.value(k);
            // Words and gaps say nothing about the signs, so only what reads as an amount in
            // either way is counted.
            if (!readAmount(text, signs) && !readAmount(text, otherSigns(signs)))
                continue;
            ++all;
            grouped += text.contains(groups);
            whole += text.contains(plain);
            large += text.contains(hundreds);
        }
        // Needs a number that could have thousands, one of three whole digits, and nothing else in
        // the column. "1.204" and "998" count 1 + 1 of 2 and are thousands; a "3.5" among them
        // would make 3 and prove that the point marks decimals.
        if (grouped && large && grouped + whole == all)
            return true;
    }
    return false;
}

QLocale signsOf(const QVector<QStringList> &texts, const QVector<QStringList> &exact)
{
    // Swiss and French signs part thousands in their own way, and still read those of tables from elsewhere.
    QLocale own = currentLocale();
    if (own.decimalPoint() == QLatin1Char('.') && own.groupSeparator() != QLatin1Char(','))
        own = QLocale(QLocale::English);
    else if (own.decimalPoint() == QLatin1Char(',') && own.groupSeparator() != QLatin1Char('.'))
        own = QLocale(QLocale::German);
    const QLocale other = otherSigns(own);
    bool isOther = false;
    for (int i = 0; i < texts.size(); ++i) {
        const QStringList known = exact.value(i);
        for (int k = 0; k < texts[i].size(); ++k) {
            if (texts[i][k].isEmpty())
                continue;
            // Units and sizes are taken off first, since they would make both readings fail and so
            // hide what the digits tell.
            QString number = withoutUnit(withUsualDigits(texts[i][k]));
            const double size = takeSize(&number);
            if (number.trimmed().endsWith(QLatin1Char('.'))) // a rank
                continue;
            const std::optional<Amount> one = readAmount(number, own), two = readAmount(number, other);
            bool isKnown = false;
            // The known value is scaled down like the text: for "1,2 Mio." with 1200000 behind it,
            // 1.2 is compared. Without a known value this is 0 and isn't used where both readings
            // work.
            const double exactly = known.value(k).toDouble(&isKnown) / size;
            // A text that both locales can read proves nothing, unless the known value decides
            // between two different results.
            if (one && two && (!isKnown || one->number == two->number))
                continue;
            // One clear proof for the own signs settles it at once. Proof for the others is only
            // noted, as a later cell may still speak for the own ones.
            if (one && (!two || std::abs(one->number - exactly) <= std::abs(two->number - exactly)))
                return own;
            isOther = isOther || two;
        }
    }
    return isOther || (exact.isEmpty() && partsThousands(texts, own)) ? other : own;
}

/// What is only wrong with these signs is meant the other way round.
static std::optional<Amount> readEither(const QString &text, const QLocale &signs)
{
    // The second try needs a point or open groups in the text. "1.234,50" fails with English signs
    // and is then read with German ones; a text with nothing but commas isn't turned round.
    const std::optional<Amount> amount = readAmount(text, signs);
    return amount || (!text.contains(QLatin1Char('.')) && !hasOpenGroups(text)) ? amount : readAmount(text, otherSigns(signs));
}

// Right for days from March 1900 on, as spreadsheets count a 29 February 1900 that didn't exist. 1
// January 2000 is 36526.
static const QDate kFirstDay(1899, 12, 30); // 0 of spreadsheets

bool isDatePattern(const QString &pattern)
{
    // Some say "Standard", and "_D" is a gap as wide as that letter.
    static const QRegularExpression words(QStringLiteral("\"[^\"]*\"|\\[[^\\]]*\\]|[\\\\_*].")), days(QStringLiteral("[yd]|mmm"), QRegularExpression::CaseInsensitiveOption);
    const bool isGeneral = pattern == QLatin1String("General") || pattern == QLatin1String("Standard");
    // Quoted words, brackets and escaped characters are taken out first, or the d in "[Red]0"
    // would make it a date. A single m isn't enough, since it also means minutes.
    return !isGeneral && QString(pattern).remove(words).contains(days);
}

bool Workbook::typeDate(const QString &sheet, int row, int column, const QString &text)
{
    // Looks at the cell above or, in the first row, at the one to the left. Text is read as a date
    // only where the cell itself or this neighbour is shown as one; elsewhere it could be a
    // fraction or a version.
    const Cell own = cell(sheet, row, column), before = row ? cell(sheet, row - 1, column) : column ? cell(sheet, row, column - 1) : Cell();
    const bool isAmongDates = own.kind == Cell::Empty && before.kind == Cell::Number && isDatePattern(formatOf(before));
    const QDate date = isAmongDates || isDatePattern(formatOf(own)) ? readDate(text) : QDate();
    if (!date.isValid())
        return false;
    set(sheet, row, column, double(kFirstDay.daysTo(date)));
    if (isAmongDates)
        setFormat({ sheet, row, column, row, column }, formatOf(before));
    return true;
}

/// The one that shows all of them as they were written; null when there is none.
static QString datePattern(const std::vector<double> &days, const QStringList &written)
{
    // A pattern counts only if it gives back every text letter by letter. For the third of April,
    // "03/04/2020" fails with the month first and fits with the day first, so the values decide
    // what the text alone leaves open. Where several fit, the first is taken.
    for (const char *pattern : { "yyyy-mm-dd", "dd.mm.yyyy", "d.m.yyyy", "dd.mm.yy", "d.m.yy", "mm/dd/yyyy", "m/d/yyyy", "mm/dd/yy", "m/d/yy", "dd/mm/yyyy", "d/m/yyyy", "dd/mm/yy", "d/m/yy" }) {
        const NumberFormat format { QLatin1String(pattern) };
        if (std::equal(days.begin(), days.end(), written.begin(), written.end(), [&](double day, const QString &text) { return format.format(day, currentLocale()) == text; }))
            return QLatin1String(pattern);
    }
    return {};
}

// Turns a column of texts into real dates if it holds nothing else. Everything is checked before
// the first cell is written, so a column that doesn't qualify stays as it is.
void Workbook::readDays(const Range &column)
{
    const auto at = [&](int row) { return cell(column.sheet, row, column.left); };
    // The first line may be a header: without a date in it, reading starts one line below.
    const int first = column.top + !readDate(at(column.top).text).isValid();
    std::vector<double> days;
    QStringList written;
    for (int row = first; row <= column.bottom; ++row) {
        const QDate date = readDate(at(row).text);
        const double day = double(kFirstDay.daysTo(date));
        // The days must go up with each line. A repeated or earlier one ends the attempt, as does
        // a text that is no date.
        if (!date.isValid() || (!days.empty() && day <= days.back()))
            return;
        days.push_back(day);
        written.append(at(row).text.trimmed());
    }
    constexpr double ShortestMonth = 28;
    std::vector<double> steps(days.size());
    std::adjacent_difference(days.begin(), days.end(), steps.begin());
    // The first difference is the first day itself, so the search starts at the second: the days
    // 10, 11 and 14 give 10, 1 and 3, of which 1 and 3 are steps. With a single day there is none,
    // and both ends say so.
    const auto [least, most] = steps.size() > 1 ? std::minmax_element(steps.begin() + 1, steps.end()) : std::pair(steps.end(), steps.end());
    // Where no day is missing nothing is gained, and LibreOffice shows weeks as days with thin columns.
    if (least == steps.end() || *least >= ShortestMonth || (*least > 1 && *least == *most))
        return;
    // Null when no pattern shows the dates as they were written. Then the texts stay, as people
    // would otherwise see something else than they entered.
    const QString pattern = datePattern(days, written);
    for (int row = first; row <= column.bottom && !pattern.isNull(); ++row)
        set(column.sheet, row, column.left, days[size_t(row - first)]);
    if (!pattern.isNull())
        setFormat({ column.sheet, first, column.left, column.bottom, column.left }, pattern);
}

struct Duration {
    // A part of a day, as spreadsheets keep times: 6 hours are 0.25.
    double days;
    QString pattern;
};

constexpr double SecondsPerDay = 86400;

/// "5:30" and "12:45:10 h", as long as they may be. With parts of a second the last number counts seconds: "1:02.35".
static std::optional<Duration> readDuration(const QString &text)
{
    static const QRegularExpression form(QStringLiteral("^\\s*([0-9]{1,4}):([0-5][0-9])(?::([0-5][0-9]))?(?:[.,]([0-9]{1,3}))?(?:\\s*(h|Std\\.?|min\\.?|Min\\.?))?\\s*$"));
    const QRegularExpressionMatch parts = form.match(text);
    if (!parts.hasMatch())
        return {};
    const QString seconds = parts.captured(3), fraction = parts.captured(4), unit = parts.captured(5);
    // Decides what the first number counts. With parts of a second or a unit for minutes, and no
    // third number, it is minutes and not hours.
    const bool isShort = seconds.isEmpty() && (!fraction.isEmpty() || unit.startsWith(QLatin1Char('m'), Qt::CaseInsensitive));
    // Added up as hours and minutes first and divided by 60 where it was minutes: "1:02.35" gives
    // 3720, then 62 and with the fraction 62.35 seconds.
    const int all = parts.captured(1).toInt() * 3600 + parts.captured(2).toInt() * 60 + seconds.toInt();
    return Duration { ((isShort ? all / 60 : all) + (QLatin1String("0.") + fraction).toDouble()) / SecondsPerDay,
        (isShort ? QStringLiteral("[m]:ss") : seconds.isEmpty() ? QStringLiteral("[h]:mm") : QStringLiteral("[h]:mm:ss"))
            + (fraction.isEmpty() ? fraction : QLatin1Char('.') + QString(fraction.size(), QLatin1Char('0'))) + (unit.isEmpty() ? QString() : QStringLiteral(" \"%1\"").arg(unit)) };
}

/// "1,2 Mio. €" in whole euros: others in the column may be thousands.
static std::optional<Amount> readLarge(QString text, const QLocale &signs)
{
    const double size = takeSize(&text);
    // Only where a size was found; without one this isn't a large amount, and the caller tries
    // something else.
    std::optional<Amount> amount = size > 1 ? readEither(text, signs) : std::nullopt;
    if (!amount || amount->sign == QLatin1String("%"))
        return {};
    // "1,2 Mio. €" gives 1.2 and then 1200000. The decimal belonged to the millions, so the
    // pattern loses it and whole euros are shown.
    amount->number *= size;
    amount->pattern = amount->sign.isEmpty() ? QStringLiteral("#,##0") : amount->pattern.remove(QRegularExpression(QStringLiteral("\\.0+")));
    return amount;
}

std::optional<double> typedAmount(const QString &typed)
{
    const QString text = withUsualDigits(typed);
    // Durations come first, as a text with a colon is nothing that the readers of amounts could
    // use. The result is in days, not in hours or seconds.
    if (const std::optional<Duration> duration = readDuration(text))
        return duration->days;
    // The text on its own has to tell its signs, as there is no table around it.
    const QLocale signs = signsOf({ { text } });
    const std::optional<Amount> plain = readEither(text, signs), amount = plain ? plain : readLarge(text, signs);
    return amount ? std::optional(amount->number) : std::nullopt;
}

std::optional<double> typedMeasure(const QString &text)
{
    return typedAmount(withoutUnit(text));
}

/// With its unit as the sign.
static std::optional<Amount> readMeasure(const QString &text, const QLocale &signs)
{
    if (const std::optional<Amount> large = readLarge(text, signs))
        return large;
    const QString unit = unitOf(text), number = withoutUnit(text).trimmed();
    // The number must have no sign of its own: a percentage or a price with a unit behind it is
    // left as text.
    std::optional<Amount> amount = unit.isEmpty() ? std::nullopt : readEither(number, signs);
    if (!amount || !amount->sign.isEmpty())
        return {};
    if (amount->pattern.isNull())
        amount->pattern = QLatin1Char('0') + decimalsFor(number);
    // "8,95 m" gets 0.00" m", with the blank inside the quotes. unitIn() finds the unit in such a
    // pattern again, so later cells can be compared with it.
    amount->pattern += QLatin1Char('"') + unit + QLatin1Char('"');
    amount->sign = unit;
    return amount;
}

/// What a pattern puts behind the number.
static QString unitIn(const QString &pattern)
{
    static const QRegularExpression form(QStringLiteral("^[0#,.]+ ?\"([^\"]*)\"$"));
    return form.match(pattern).captured(1).trimmed();
}

bool isTimePattern(const QString &pattern)
{
    return pattern.contains(QLatin1String(":mm"), Qt::CaseInsensitive) || pattern.contains(QLatin1String(":ss"), Qt::CaseInsensitive);
}

/// Of races: who takes less than a minute has no colon.
static bool hasSecondParts(const QString &pattern)
{
    return pattern.contains(QLatin1String("ss.0"));
}

static bool isShortTime(double number)
{
    // The fraction is needed: 58.35 may be seconds, but 12 may be anything.
    return number > 0 && number < 60 && number != std::floor(number);
}

QString Workbook::typedDate(const Cell &cell) const
{
    // A time is handed out only if the text that it shows can be read as a duration again, so that
    // typing it back gives no surprise.
    if (cell.kind == Cell::Number && isTimePattern(formatOf(cell)) && readDuration(shownText(cell)))
        return shownText(cell);
    // Whole days only, within the range that dates can sensibly have. A number with a time of day
    // gets no text, as that part would be lost when it is typed back.
    const bool isDay = cell.kind == Cell::Number && cell.number > 0 && cell.number < 1e6 && cell.number == std::floor(cell.number);
    return isDay && isDatePattern(formatOf(cell)) ? kFirstDay.addDays(qint64(cell.number)).toString(dateForm(currentLocale())) : QString();
}

// "4:50" is read as hours and minutes, but among times with seconds it means minutes and seconds.
// This goes through the sheet after an entry and corrects such cells.
void Workbook::alignTimes(const QString &sheet, const Workbook &before)
{
    const QString hours = QStringLiteral("[h]:mm"), minutes = QStringLiteral("[m]:ss");
    const std::shared_ptr<const Cells> cells = this->sheet(sheet).cells; // stays as it is while others are written
    const auto hasSeconds = [](const Workbook &book, const Cell &cell) { return cell.kind == Cell::Number && cell.number > 0 && book.formatOf(cell).contains(QLatin1String(":ss")); };
    const Cells &old = *before.sheet(sheet).cells;
    // If the sheet had seconds before, its hours were meant to be hours, and cells that were shown
    // so are left alone below.
    const bool hadSeconds = std::any_of(old.begin(), old.end(), [&](const auto &each) { return hasSeconds(before, each.second); });
    // The shortest time with seconds, as a measure of what the others are likely to mean. 0 means
    // that there is none, and then nothing is changed.
    double least = 0;
    for (const auto &[place, cell] : *cells) {
        if (!hasSeconds(*this, cell))
            continue;
        if (cell.number < 1.0 / 24 && formatOf(cell).contains(QLatin1Char('h'))) // who writes 0:07:30 means hours by 0:47
            return;
        least = least > 0 ? std::min(least, cell.number) : cell.number;
    }
    for (const auto &[place, cell] : *cells) {
        constexpr int MostAlike = 2;
        // Beside "5:30" in minutes, which is about 0.0038 days, a "4:50" in hours is 0.2014 and
        // far more than twice that. Divided by 60 it becomes 290 seconds. Cells with a formula
        // aren't touched.
        if (least <= 0 || cell.kind != Cell::Number || !cell.formula.isEmpty() || cell.number < least * MostAlike || formatOf(cell) != hours)
            continue;
        const auto [row, column] = place;
        const Cell former = before.cell(sheet, row, column);
        if (hadSeconds && former.kind == Cell::Number && before.formatOf(former) == hours) // they were hours beside seconds all the time
            continue;
        set(sheet, row, column, cell.number / 60);
        setFormat({ sheet, row, column, row, column }, minutes);
    }
}

// Tries readings from the most special to the most general: nothing, a date among dates, a
// duration, an amount, a measure, and the bare words at the end. Each one that fits writes value
// and look and returns. An exact value, where the source gave one, replaces the typed and perhaps
// rounded number.
void Workbook::type(const QString &sheet, int row, int column, const QString &typed, const QLocale &signs, std::optional<double> exact, FirstColumn first)
{
    const QString text = withUsualDigits(typed);
    if (text.trimmed().isEmpty()) {
        clear(sheet, row, column);
        return;
    }
    if (typeDate(sheet, row, column, text))
        return;
    const Range place { sheet, row, column, row, column };
    // In the words that were typed.
    const bool isName = !row || (!column && first == FirstColumn::Names);
    const QString narrow = withUsualWidths(typed);
    const bool hasOtherDigits = std::any_of(narrow.begin(), narrow.end(), [](QChar c) { return c.isDigit() && c > QLatin1Char('9'); });
    if (isName && hasOtherDigits) { // a year in the digits that people read
        set(sheet, row, column, typed);
        return;
    }
    // In headers and names "5:30" stays as typed, as it names something and measures nothing.
    const std::optional<Duration> duration = isName ? std::nullopt : readDuration(text);
    if (duration) {
        set(sheet, row, column, exact.value_or(duration->days));
        setFormat(place, duration->pattern);
        // Times under a minute that were typed earlier stand above as plain seconds. They become
        // parts of a day now: 58.35 is divided by 86400. The walk ends at the first number that
        // isn't such a time or has been converted already, and the header in row 0 isn't reached.
        for (int above = row - 1; above > 0 && hasSecondParts(duration->pattern); --above) {
            const Cell shorter = cell(sheet, above, column);
            if (shorter.kind != Cell::Number) // who didn't start
                continue;
            if (!isShortTime(shorter.number) || isTimePattern(formatOf(shorter)))
                break;
            set(sheet, above, column, shorter.number / SecondsPerDay);
            setFormat({ sheet, above, column, above, column }, duration->pattern);
        }
        return;
    }
    // A name may be a number but not a measure: "5 km" as a header keeps its words. The reference
    // picks whichever was read, so the code below needn't know which it was.
    const std::optional<Amount> plain = readEither(text, signs), measure = plain || isName ? std::nullopt : readMeasure(text, signs), &amount = plain ? plain : measure;
    // The words can't be read, yet the source told the number behind them. The pattern is then a
    // date that shows the same text, a percentage if there is such a sign, or none in particular.
    if (!amount && exact && !isName) { // "12.4 M", "▼ 2.9%"
        const QString date = datePattern({ *exact }, { text.trimmed() });
        set(sheet, row, column, *exact);
        setFormat(place, !date.isNull() ? date : text.contains(QLatin1Char('%')) ? QStringLiteral("0.0%") : QStringLiteral("General"));
        return;
    }
    static const QRegularExpression noAmount(QStringLiteral("^\\s*(0[0-9]|[0-9]+[-\u2212])\\s*$")); // "05" is May, "2020-" all from then on
    if (!amount || (isName && text.contains(noAmount))) {
        set(sheet, row, column, typed);
        return;
    }
    // The nearest number above tells what the column holds; gaps and words between are passed
    // over. The header doesn't count, so 0 means that there is none.
    int above = row - 1;
    while (above > 0 && cell(sheet, above, column).kind != Cell::Number)
        --above;
    const QString formatAbove = above > 0 ? formatOf(cell(sheet, above, column)) : QString(), unitAbove = unitIn(formatAbove);
    // 1.2 km isn't less than 850 m, but 10.04w was only run with the wind, and figures are estimated, provisional or revised.
    const auto isMark = [](const QString &unit) { return unit.size() <= 1 && QStringLiteral("w*epr").contains(unit); };
    // Two units in a column can't be drawn against one axis, so the cell stays text when its unit
    // differs from the one above.
    if (measure && !isMark(unitAbove) && !isMark(measure->sign.trimmed()) && unitAbove != measure->sign.trimmed()) {
        set(sheet, row, column, typed);
        return;
    }
    // A lone 58.35 below "1:02.35" is a time, too. It is stored as a part of a day and gets the
    // look of the one above; the loop for durations does the same for cells that came earlier.
    if (column && hasSecondParts(formatAbove) && amount->sign.isEmpty() && isShortTime(amount->number)) {
        set(sheet, row, column, amount->number / SecondsPerDay);
        setFormat(place, formatAbove);
        return;
    }
    set(sheet, row, column, exact.value_or(amount->number));
    // A look that somebody chose stays, unless shares would read as 0, as euros or as others, or years as days of 1905.
    const QString format = formatOf(cell(sheet, row, column));
    // Reads back what the cell would show now. "0.4%" in a cell with the pattern 0% shows "0%",
    // which isn't 0.004, so the pattern from the typed text replaces it.
    const bool isRounded = amount->sign == QLatin1String("%") && typedAmount(shownText(cell(sheet, row, column))) != amount->number;
    if (isDatePattern(format) || isTimePattern(format))
        setFormat(place, amount->pattern.isNull() ? QStringLiteral("General") : amount->pattern);
    else if (!amount->pattern.isNull() && (measure || format == QLatin1String("General") || !format.contains(amount->sign) || isRounded))
        setFormat(place, amount->pattern);
    else if (amount->sign.isEmpty() && !unitIn(format).isEmpty() && typedMeasure(shownText(cell(sheet, row, column))) != amount->number)
        setFormat(place, format.section(QLatin1Char('"'), 0, 0).trimmed().section(QLatin1Char('.'), 0, 0) + decimalsFor(text) + QLatin1Char('"') + format.section(QLatin1Char('"'), 1));
}

int Workbook::changeTexts(const std::vector<Range> &except, const std::function<QString(const QString &)> &newText)
{
    int count = 0;
    for (const QString &name : sheetNames()) {
        const std::shared_ptr<const Cells> cells = sheet(name).cells; // stays as it is while others are written
        // A cut sheet that counts as changed makes write() give back the old file, and changes
        // elsewhere would be lost with it.
        if (isCut(name))
            continue;
        for (const auto &[place, cell] : *cells) {
            // The name of the range goes through sheet(), so a range without a known sheet means
            // the first one, as in the rest of the class.
            const auto isThere = [&, row = place.first, column = place.second](const Range &range) {
                return !sheet(range.sheet).name.compare(name, Qt::CaseInsensitive) && row >= range.top && row <= range.bottom && column >= range.left && column <= range.right;
            };
            if (cell.kind != Cell::Text || !cell.formula.isEmpty() || std::any_of(except.begin(), except.end(), isThere))
                continue;
            // Null means that the text shall stay; an empty one replaces it.
            const QString text = newText(cell.text);
            if (text.isNull() || text == cell.text)
                continue;
            edit(name)[place].text = text; // formulas that fill it keep their blocks
            ++count;
        }
    }
    return count;
}

// Refuses a formula that has no result or that would ask for its own cell, directly or through
// others. Nothing is written before both are known, so false leaves the workbook as it was.
bool Workbook::setFormula(const QString &name, int row, int column, const QString &formula)
{
    const QString own = sheet(name).name;
    std::optional<Cell> result = calculated(formula, own, *this);
    // Each formula is followed once. Without this, formulas that ask for each other would keep the
    // search going until time runs out.
    std::set<std::pair<QString, std::pair<int, int>>> seen;
    std::vector<std::pair<QString, QString>> open { { formula, own } }; // with their sheets
    bool isAsked = false;
    QElapsedTimer time;
    time.start();
    while (!isAsked && !open.empty()) {
        const std::pair<QString, QString> next = open.back();
        open.pop_back();
        bool isWhole = true;
        for (const Range &range : cellsAskedFor(next.first, next.second, *this, &isWhole)) {
            const Sheet &there = sheet(range.sheet);
            // Running out of time counts as asking for itself: a circle can't be ruled out then,
            // and a wrong yes would be worse than a no.
            isAsked = isAsked || time.elapsed() > Patience || (there.name == own && range.top <= row && row <= range.bottom && range.left <= column && column <= range.right);
            // The cells are sorted by row, so this runs through whole rows between top and bottom
            // and picks the columns below.
            for (auto cell = there.cells->lower_bound({ range.top, range.left }); !isAsked && cell != there.cells->end() && cell->first.first <= range.bottom; ++cell) {
                const int at = cell->first.second;
                if (!cell->second.formula.isEmpty() && range.left <= at && at <= range.right && seen.insert({ there.name, cell->first }).second)
                    open.emplace_back(cell->second.formula, there.name);
            }
        }
    }
    if (!result || isAsked)
        return false;
    result->formula = formula;
    result->style = cell(own, row, column).style;
    leaveArrays(own, row, column);
    edit(own)[{ row, column }] = *result;
    // Amounts look like those that they are made of, but shares of them don't.
    QString pattern = formula.contains(QLatin1Char('/')) ? QStringLiteral("") : QString();
    // Used for looking only: the callback changes no place and the new text is thrown away. The
    // first place gives its format. A formula that divides starts with an empty pattern, which
    // isn't null, so nothing is taken over.
    withMovedPlaces(formula, [&](CellPlace &place) {
        if (pattern.isNull())
            pattern = formatOf(cell(place.sheet.isEmpty() ? own : place.sheet, place.row, place.column));
        return true;
    });
    if (!pattern.isEmpty() && formatOf(cell(own, row, column)) == QLatin1String("General"))
        setFormat({ own, row, column, row, column }, pattern);
    return true;
}

// Has to run before the lines move, as it compares the places in the formulas with where the
// change happens. It notes those whose result may differ afterwards; Follower works them out even
// if no cell they ask for has another value.
void Workbook::openFormulas(const QString &name, int at, int count, bool rows)
{
    const QString shifted = sheet(name).name;
    const int firstKept = at - std::min(0, count), last = (rows ? MostRows : MostColumns) - 1, used = rows ? rowCount(name) : columnCount(name);
    // What only moves as a whole holds the same; in whole columns all comes to other rows.
    const auto isOther = [&](const Range &range, bool countsPlaces) {
        // A range that ends before the change isn't touched. One that reaches across it gains or
        // loses lines, while one wholly behind it just moves along and matters only to formulas
        // that count places.
        const int begin = rows ? range.top : range.left, end = rows ? range.bottom : range.right;
        return end >= at && (end == last ? at < used : begin < firstKept || countsPlaces) && !range.sheet.compare(shifted, Qt::CaseInsensitive);
    };
    for (Sheet &sheet : m_sheets) {
        for (const auto &[place, cell] : *sheet.cells) {
            if (cell.formula.isEmpty())
                continue;
            const auto asksFor = [&formula = cell.formula](const char *function) { return formula.contains(QLatin1String(function), Qt::CaseInsensitive); };
            const bool countsPlaces = asksFor(rows ? "ROW(" : "COLUMN(");
            bool isWhole = true;
            // Asked for under the name of the sheet that holds the formula, as places without a
            // sheet mean that one.
            std::vector<Range> cells = cellsAskedFor(cell.formula, sheet.name, *this, &isWhole);
            if (countsPlaces)
                cells.push_back({ sheet.name, place.first, place.second, place.first, place.second });
            // What counts its way from other cells comes elsewhere.
            if (asksFor("OFFSET(") || asksFor("INDIRECT(") || (!isWhole && count < 0) || std::any_of(cells.begin(), cells.end(), [&](const Range &range) { return isOther(range, countsPlaces); }))
                sheet.open.insert(place);
        }
    }
}

// Inserts lines when the count is positive and deletes them when it is negative. Cells, hidden
// lines, marks, names and formulas in every sheet have to move together, or formulas would ask for
// other cells than before.
void Workbook::shift(const QString &name, int at, int count, bool rows)
{
    const int firstKept = at - std::min(0, count);
    const auto isGone = [&](int line) { return line >= at && line < firstKept; };
    // For lines that remain: deleting 2 at 3 takes 3 and 4 away and brings 5 to 3.
    const auto moved = [&](int line) { return line < at ? line : line + count; };
    openFormulas(name, at, count, rows);
    // calculate() repeats these steps on the former workbook, so that both have the same cells in
    // the same places before they are compared.
    m_shifts.push_back({ name, at, count, rows });
    // Filled apart from the old map, as moving cells within it could overwrite some that haven't
    // moved yet.
    Cells all;
    for (const auto &[place, cell] : edit(name)) {
        if (!isGone(rows ? place.first : place.second))
            all[rows ? std::pair(moved(place.first), place.second) : std::pair(place.first, moved(place.second))] = cell;
    }
    edit(name) = std::move(all);
    Sheet &changed = const_cast<Sheet &>(sheet(name));
    std::set<int> &hidden = rows ? changed.hiddenRows : changed.hiddenColumns;
    // Taking the old set out leaves an empty one to fill, while the loop walks through what was
    // taken.
    for (const int line : std::exchange(hidden, {})) {
        if (!isGone(line))
            hidden.insert(moved(line));
    }
    for (std::set<Place> *places : { &changed.outdated, &changed.open }) {
        for (const auto &[row, column] : std::exchange(*places, {})) {
            if (!isGone(rows ? row : column))
                places->emplace(rows ? moved(row) : row, rows ? column : moved(column));
        }
    }
    const QString shifted = sheet(name).name;
    QString own;
    // Called for each place that a formula or name mentions; false says that the place itself is
    // gone. It changes the place only when it lies on the shifted sheet.
    const auto move = [&](CellPlace &named) {
        if ((named.sheet.isEmpty() ? own : named.sheet).compare(shifted, Qt::CaseInsensitive))
            return true;
        int &line = rows ? named.row : named.column;
        if (isGone(line) && !named.beginsRange && !named.endsRange)
            return false;
        // What is left of a range goes on being asked for.
        line = isGone(line) ? at - named.endsRange : moved(line);
        return true;
    };
    // There is no own sheet yet, so places in names that don't say their sheet stay as they are.
    for (QString &meant : m_names)
        meant = withMovedPlaces(meant, move);
    const QStringList names = sheetNames();
    for (const QString &name : names) {
        own = name;
        // Holding the pointer keeps this map alive and unchanged; the first follow() below parts
        // it from the one that is written to.
        const std::shared_ptr<const Cells> cells = sheet(own).cells;
        for (const auto &[place, cell] : *cells) {
            const QString formula = withMovedPlaces(cell.formula, move), array = withMovedPlaces(cell.array, move);
            if (formula == cell.formula && array == cell.array)
                continue;
            // Nobody typed into these cells, so the sheet is marked as changed but not as typed.
            Cell &changed = follow(own)[place];
            changed.formula = formula;
            changed.array = array;
        }
        const_cast<Sheet &>(sheet(own)).arrays = arraysOf(*sheet(own).cells);
    }
}

/// Works out formulas that hang on changes: each once, after those that it asks for.
struct Workbook::Follower {
    /// then: with the same cells in the same places, unlike before. isBlank: those without values are worked out as well.
    Follower(Workbook &now, const Workbook &then, const Workbook &before, bool isBlank)
        : m_now(now)
        , m_then(then)
        , m_before(before)
    {
        // The clock covers the search for changes as well, so that the limits hold for the whole
        // run.
        m_time.start();
        m_sheets.resize(now.m_sheets.size());
        for (size_t i = 0; i < m_sheets.size(); ++i)
            findChanges(int(i), isBlank);
        for (Lines &lines : m_sheets) {
            // next() searches the rows of a column by halving, which needs them in order. Formulas
            // that fill blocks add their cells out of order.
            for (auto &[column, cells] : lines)
                std::sort(cells.begin(), cells.end());
        }
    }
    void run()
    {
        // Settling one formula settles those that it asks for on the way, so many are done already
        // when the loop gets to them. Without any change nothing is worked out.
        for (int i = 0; m_hasChanges && i < int(m_formulas.size()); ++i)
            settle(i);
        // Built anew instead of corrected, so that marks of cells which no longer have a formula
        // vanish. Without changes the former marks of those that remain are kept.
        std::vector<std::set<Place>> outdated(m_sheets.size());
        for (const Formula &formula : m_formulas) {
            const bool wasOutdated = m_now.m_sheets[size_t(formula.sheet)].outdated.count(formula.place);
            if (m_hasChanges ? formula.isOutdated : wasOutdated)
                outdated[size_t(formula.sheet)].insert(formula.place);
        }
        for (size_t i = 0; i < m_sheets.size(); ++i) {
            Sheet &sheet = m_now.m_sheets[i];
            // The formulas noted by openFormulas() have been dealt with. The next shift starts a
            // new list.
            sheet.open.clear();
            if (outdated[i] != sheet.outdated && !sheet.isCut)
                m_now.follow(sheet.name); // its file says so, too
            sheet.outdated = std::move(outdated[i]);
        }
    }

private:
    struct Formula {
        int sheet;
        Place place;
        bool isOpen; ///< to be worked out whatever it asks for
        // New hasn't been looked at, Begun waits on the stack for others, Settled has its final
        // value. Meeting one that is Begun from another formula means a circle.
        enum { New, Begun, Settled } state = New;
        bool hasChanged = false, isOutdated = false;
    };
    struct Step { ///< on the way through what a formula asks for
        int formula;
        std::vector<Range> cells;
        // Collected by next() while it passes the cells: whether something asked for has changed,
        // whether the formula meets its own cell or a circle, and whether a value it takes is
        // outdated itself.
        bool isWhole = true, isAsked = false, asksItself = false, isCircle = false, hangsOnOutdated = false;
        // Together with the two below, this is where the search stopped. It goes on there once the
        // formula in between is settled, instead of starting over for each.
        size_t range = 0;
        int column = 0, cell = 0; ///< that come next
    };
    using Lines = std::map<int, std::vector<std::pair<int, int>>>; ///< of each column: rows, with formulas, or -1 for another change

    void findChanges(int index, bool isBlank)
    {
        const Sheet &sheet = m_now.m_sheets[size_t(index)];
        // Untouched sheets share their map with the former workbook. Then no cell can differ, and
        // comparing pointers spares looking each one up; the formulas are still listed.
        const std::shared_ptr<Cells> then = m_then.sheet(sheet.name).cells;
        const auto note = [&](const Place &place, int formula) { m_sheets[size_t(index)][place.second].emplace_back(place.first, formula); };
        for (const auto &[place, cell] : *sheet.cells) {
            const auto old = then == sheet.cells ? Cells::iterator() : then->find(place);
            const Cell &former = then == sheet.cells ? cell : old == then->end() ? kNoCell : old->second;
            if (cell.formula.isEmpty()) {
                // A changed plain value is noted with -1. So is a cell that lost its formula, even
                // when it still says the same.
                if (!isSame(cell, former) || !former.formula.isEmpty())
                    note(place, -1), m_hasChanges = true;
                continue;
            }
            // Files that were never calculated hold nothing or 0 for their formulas. A true 0
            // can't be told from that and is worked out once more, which does no harm.
            const bool isEmpty = cell.kind == Cell::Empty || (cell.kind == Cell::Number && cell.number == 0);
            const bool isOpen = (isBlank && isEmpty) || cell.formula != former.formula || sheet.open.count(place);
            m_hasChanges |= isOpen;
            const int formula = int(m_formulas.size());
            m_formulas.push_back({ index, place, isOpen });
            const Range filled = cell.array.isEmpty() ? Range() : Range::parse(cell.array);
            note(place, formula);
            // The cells that a block fills lead to its formula, so whoever asks for one of them
            // waits for it.
            for (const Place &other : filled.count() > 1 ? m_now.places({ sheet.name, filled.top, filled.left, filled.bottom, filled.right }) : std::vector<Place>()) {
                if (other != place)
                    note(other, formula);
            }
        }
        if (then == sheet.cells)
            return;
        // Cells that are gone can't be found by walking through the present ones, so the former
        // map is walked as well. Those that had neither value nor formula don't matter.
        for (const auto &[place, cell] : *then) {
            if ((cell.kind != Cell::Empty || !cell.formula.isEmpty()) && !sheet.cells->count(place))
                note(place, -1), m_hasChanges = true;
        }
    }
    bool isLate(int patience) const { return m_time.elapsed() > patience; }
    int indexOf(const QString &name) const
    {
        for (size_t i = 0; i < m_now.m_sheets.size(); ++i) {
            if (!m_now.m_sheets[i].name.compare(name, Qt::CaseInsensitive))
                return int(i);
        }
        return -1;
    }
    /// The next formula that must be settled before this one; -1 when there is none.
    int next(Step &step) const
    {
        // Moving on to another range resets column and cell. Within a range it resumes at the
        // stored position.
        for (; step.range < step.cells.size(); ++step.range, step.column = step.cell = 0) {
            const Range &range = step.cells[step.range];
            const int sheet = indexOf(range.sheet);
            if (sheet < 0)
                continue;
            const Lines &lines = m_sheets[size_t(sheet)];
            for (auto line = lines.lower_bound(std::max(range.left, step.column)); line != lines.end() && line->first <= range.right; ++line, step.cell = 0) {
                const auto &cells = line->second;
                step.column = line->first;
                // -1 is the smallest second part there is, so this finds the first entry of the
                // top row, whether it is a change or a formula.
                step.cell = std::max(step.cell, int(std::lower_bound(cells.begin(), cells.end(), std::pair(range.top, -1)) - cells.begin()));
                for (; step.cell < int(cells.size()) && cells[size_t(step.cell)].first <= range.bottom; ++step.cell) {
                    const int other = cells[size_t(step.cell)].second;
                    // Returned without moving on: the same entry is looked at again after it was
                    // settled, and then its result is taken in below.
                    if (other >= 0 && m_formulas[size_t(other)].state == Formula::New)
                        return other;
                    const Formula *asked = other < 0 ? nullptr : &m_formulas[size_t(other)];
                    step.asksItself |= other == step.formula; // which ROW may
                    step.isCircle |= asked && other != step.formula && asked->state != Formula::Settled;
                    // A plain cell is listed only if it changed, so meeting one is enough. A
                    // formula counts if its own result came out differently.
                    step.isAsked |= !asked || asked->hasChanged;
                    step.hangsOnOutdated |= asked && asked->isOutdated;
                }
            }
        }
        return -1;
    }
    void settle(int first)
    {
        // A stack of its own instead of calls: in a running balance each row asks for the one
        // above, and thousands of nested calls could use up the real stack.
        std::vector<Step> steps;
        const auto begin = [&](int number) {
            Formula &formula = m_formulas[size_t(number)];
            const Sheet &sheet = m_now.m_sheets[size_t(formula.sheet)];
            formula.state = Formula::Begun;
            Step step { number, {} };
            // After twice the patience even finding out what a formula asks for is skipped. It
            // then has no cells to wait for, and finish() marks it as outdated.
            if (!isLate(2 * Patience))
                step.cells = cellsAskedFor(sheet.cells->at(formula.place).formula, sheet.name, m_now, &step.isWhole);
            steps.push_back(std::move(step));
        };
        if (m_formulas[size_t(first)].state == Formula::New)
            begin(first);
        while (!steps.empty()) {
            // Puts what must come first on top and returns to this one later. When nothing is left
            // in its way, or time is up, it is finished.
            if (const int other = isLate(2 * Patience) ? -1 : next(steps.back()); other >= 0) {
                begin(other);
                continue;
            }
            finish(steps.back());
            steps.pop_back();
        }
    }
    void finish(const Step &step)
    {
        Formula &formula = m_formulas[size_t(step.formula)];
        const Sheet &sheet = m_now.m_sheets[size_t(formula.sheet)];
        const Cell &cell = sheet.cells->at(formula.place), &former = m_then.cell(sheet.name, formula.place.first, formula.place.second);
        formula.state = Formula::Settled;
        const bool wasOutdated = sheet.outdated.count(formula.place);
        formula.isOutdated = step.hangsOnOutdated || wasOutdated;
        // The cheap way for formulas that no change reaches. The value stays, and it is still
        // compared with the former one, as the file may have been edited in it before.
        if (!formula.isOpen && !step.isAsked && step.isWhole && !step.isCircle && !isLate(2 * Patience))
            return void(formula.hasChanged = !isSame(cell, former));
        // After the first limit nothing is calculated any more. A missing result keeps the old
        // value in the cell and marks it as outdated.
        const std::optional<Cell> result = step.isCircle || step.asksItself || isLate(Patience) ? std::nullopt : resultOf(formula, cell, sheet.name);
        formula.isOutdated = step.hangsOnOutdated || !result || (sheet.isCut && !isSame(*result, cell));
        if (result && !sheet.isCut && !isSame(*result, cell)) {
            Cell &changed = m_now.follow(sheet.name)[formula.place];
            changed.kind = result->kind, changed.number = result->number, changed.text = result->text;
            changed.isTruth = changed.isTruth && result->kind == Cell::Number && (result->number == 0 || result->number == 1); // "=A1>5" goes on answering so
        }
        // Looked up once more, as follow() may have put another map in place and the reference
        // from above would show the old value. A value that has become sure again counts as
        // changed, so that those who ask for it are worked out and lose their marks, too.
        formula.hasChanged = (wasOutdated && !formula.isOutdated) || !isSame(sheet.cells->at(formula.place), former);
    }
    /// What lies there now, before lines came or went.
    const Cell &formerCell(const QString &sheet, Place place) const
    {
        for (size_t i = m_now.m_shifts.size(); i-- > m_before.m_shifts.size();) {
            const Shift &shift = m_now.m_shifts[i];
            int &line = shift.rows ? place.first : place.second;
            if (line >= shift.at && !shift.sheet.compare(sheet, Qt::CaseInsensitive))
                line -= shift.count;
        }
        return m_before.cell(sheet, place.first, place.second);
    }
    /// Nothing when there is no sure answer.
    std::optional<Cell> resultOf(const Formula &formula, const Cell &cell, const QString &sheet)
    {
        // The result of a block would have to go to many cells, and here there is just one answer.
        if (Range::parse(cell.array).count() > 1)
            return {};
        // A formula that gives nothing counts as an error: the one that the cell shows already, or
        // one that fits its words. Totals are remembered for the present workbook alone, since the
        // former one has other cells.
        const auto valueIn = [&](const Workbook &book, const Cell &known, bool *isKnown) {
            const std::optional<Cell> value = calculated(known.formula, sheet, book, isKnown, &book == &m_now ? &m_totals : nullptr);
            const Cell error { Cell::Text, 0, known.formula.contains(QLatin1String("#REF!")) ? QStringLiteral("#REF!") : QStringLiteral("#VALUE!"), 0, {} };
            return value ? *value : known.isError() ? known : error;
        };
        bool isKnown = true, wasKnown = true;
        const Cell result = valueIn(m_now, cell, &isKnown), &former = formerCell(sheet, formula.place);
        const bool isNewError = result.isError() && !cell.isError(), isWording = cell.formula.contains(QLatin1String("TEXT("), Qt::CaseInsensitive);
        // Most results are taken as they are. Only a new error, or a text made by a pattern, is
        // checked against what the same formula gives for the former cells.
        if (!isKnown || former.kind == Cell::Empty || former.formula.isEmpty() || (!isNewError && !isWording))
            return isKnown ? std::optional<Cell>(result) : std::nullopt;
        // What it gave for the former cells tells if it is read as its author meant it: "0,0" has another meaning in each country.
        const Cell old = valueIn(m_before, former, &wasKnown);
        // A new error is believed if the former cells gave none, as it then comes from the change.
        // A wording is believed if it matches what the file said before.
        const bool isMeant = isNewError ? !old.isError() : !wasKnown || old.value() == former.value();
        return isMeant ? std::optional<Cell>(result) : std::nullopt;
    }

    Workbook &m_now;
    const Workbook &m_then, &m_before;
    std::vector<Formula> m_formulas;
    std::vector<Lines> m_sheets;
    bool m_hasChanges = false;
    QHash<QString, Cell> m_totals;
    QElapsedTimer m_time;
};

void Workbook::workOut()
{
    // Shares its cells with this one, so no cell counts as changed. Only formulas without a value
    // are open, and the copy keeps showing the state before.
    const Workbook then = *this;
    Follower(*this, then, then, true).run();
}

void Workbook::calculate(const Workbook &before)
{
    // Expects an earlier state of this same workbook, whose shifts are the beginning of the
    // present list. The later ones are repeated on the copy, and the untouched one is handed on
    // for what the cells said in their old places.
    Workbook then = before;
    for (size_t i = before.m_shifts.size(); i < m_shifts.size(); ++i)
        then.shift(m_shifts[i].sheet, m_shifts[i].at, m_shifts[i].count, m_shifts[i].rows);
    Follower(*this, then, before, false).run();
}

QStringList Workbook::outdatedCells(const QString &name) const
{
    constexpr int Most = 100; // people look at the first ones
    QStringList own, others;
    for (const Sheet &sheet : m_sheets) {
        const bool isOwn = &sheet == &this->sheet(name);
        for (const auto &[row, column] : sheet.outdated) {
            const Cell &cell = this->cell(sheet.name, row, column);
            const QString place = Range { sheet.name, row, column, row, column }.toFormula().remove(QLatin1Char('$'));
            // Cells without a value or with an error are left out, as people see for themselves
            // that something is missing there. Those of the named sheet come first and without its
            // name.
            if (own.size() + others.size() < Most && !cell.formula.isEmpty() && cell.kind != Cell::Empty && !cell.isError())
                (isOwn ? own : others).append(isOwn ? place.section(QLatin1Char('!'), -1) : place);
        }
    }
    return own + others;
}

bool Workbook::hasRead(const Range &cells) const
{
    const Sheet &sheet = this->sheet(cells.sheet);
    // Rows are read from the top, so in a cut sheet everything above the last row that has cells
    // is complete. That row itself may have been cut in the middle, hence less and not equal.
    return !sheet.isCut || (!sheet.cells->empty() && cells.bottom < sheet.cells->rbegin()->first.first);
}

std::vector<Range> Workbook::changedCells(const Workbook &before) const
{
    std::vector<Range> changed;
    for (const Sheet &sheet : m_sheets) {
        const std::shared_ptr<const Cells> old = before.sheet(sheet.name).cells;
        // The same map means that nobody has changed it since the copy was made.
        if (old == sheet.cells)
            continue;
        // A cell that changed stands in one of both, or in both, and may come twice.
        const auto compare = [&](const Cells &cells, const Workbook &other) {
            for (const auto &[place, cell] : cells) {
                const auto &[row, column] = place;
                // Compares the texts of the values, so a number 5 and the text "5" count as equal,
                // and looks and formulas don't matter.
                if (cell.value() != other.cell(sheet.name, row, column).value())
                    changed.push_back({ sheet.name, row, column, row, column });
            }
        };
        compare(*sheet.cells, before);
        compare(*old, *this);
    }
    return changed;
}

std::vector<std::pair<int, int>> Workbook::places(const Range &cells) const
{
    std::vector<std::pair<int, int>> places;
    const Cells &all = *sheet(cells.sheet).cells;
    // Jumps over what lies outside: from a cell left of the range to its first column in the same
    // row, from one right of it to the next row. With cells in A to Z and a range in B, each row
    // costs a few steps instead of 26.
    for (auto cell = all.lower_bound({ cells.top, cells.left }); cell != all.end() && cell->first.first <= cells.bottom;) {
        const auto [row, column] = cell->first;
        if (column >= cells.left && column <= cells.right)
            places.push_back(cell->first);
        // Rows may be much wider.
        cell = column < cells.left ? all.lower_bound({ row, cells.left }) : column > cells.right ? all.lower_bound({ row + 1, cells.left }) : std::next(cell);
    }
    return places;
}

int Workbook::rowCount(const QString &name) const
{
    const Cells &cells = *sheet(name).cells; // in the order of their rows
    // From the back, the first cell with a value is in the last used row. Cells that only have a
    // style don't make a table longer.
    const auto last = std::find_if(cells.rbegin(), cells.rend(), [](const auto &each) { return each.second.kind != Cell::Empty; });
    return last == cells.rend() ? 0 : last->first.first + 1;
}

int Workbook::columnCount(const QString &name) const
{
    int count = 0;
    // Here every cell has to be looked at, as the order of the map says nothing about the widest
    // row.
    for (const auto &[place, cell] : *sheet(name).cells)
        count = cell.kind == Cell::Empty ? count : std::max(count, place.second + 1);
    return count;
}

QString Workbook::formatOf(const Cell &cell) const
{
    // A style that isn't in the list reads as pattern 0. read() takes such numbers as they are, so
    // the check belongs here.
    const int number = size_t(cell.style) < m_styles.size() ? m_styles[size_t(cell.style)].pattern : 0;
    // What the file declares goes before the common meaning of a number.
    const QString own = m_patterns.value(number);
    if (!own.isEmpty())
        return own;
    const int common = isDateOfRegion(number) ? commonPattern(number, cell.number) : number;
    QString known = knownPatterns().value(common, QStringLiteral("General"));
    // The two patterns that begin like this follow the language in spreadsheets, so the order of
    // day, month and year is that of the current locale.
    return known.startsWith(QLatin1String("m/d/")) ? known.replace(QLatin1String("m/d/yyyy"), plainDatePattern(currentLocale())) : known;
}

bool Workbook::mayLookLike(const Cell &cell, const QString &pattern) const
{
    const int number = size_t(cell.style) < m_styles.size() ? m_styles[size_t(cell.style)].pattern : 0;
    // The date with this number looks different in each language, so other patterns with a year
    // may show the same cell elsewhere. The American form itself is excluded.
    if (number == PlainDate)
        return pattern.contains(QLatin1String("yy")) && pattern != QLatin1String("m/d/yyyy");
    return isDateOfRegion(number) && !m_patterns.contains(number) && !pattern.isEmpty() && pattern != QLatin1String("General");
}

void Workbook::setFormat(const Range &cells, const QString &pattern)
{
    // Lower numbers are reserved for patterns that spreadsheets know without a declaration.
    constexpr int FirstOwnPattern = 164;
    // A file whose styles couldn't be read in the expected form can't take new ones either, so its
    // cells keep their looks.
    if ((!m_file.isNull() && !m_readStyles) || pattern.isEmpty())
        return;
    // First a pattern that the file or an earlier call declared, then a common one, and a new
    // number behind the last one if there is neither. Only numbers from 164 on are entered as own
    // patterns.
    const int number = m_patterns.key(pattern, knownPatterns().key(pattern, std::max(FirstOwnPattern, lastPattern() + 1)));
    if (number >= FirstOwnPattern)
        m_patterns.insert(number, pattern);
    Cells &all = edit(cells.sheet);
    for (int row = cells.top; row <= cells.bottom; ++row) {
        for (int column = cells.left; column <= cells.right; ++column) {
            // Cells that show this pattern already are passed over, so no needless styles or empty
            // cells arise.
            if (formatOf(this->cell(cells.sheet, row, column)) == pattern)
                continue;
            // An empty place gets a cell here, since a style needs one to stand in.
            Cell &cell = all[{ row, column }];
            const int look = size_t(cell.style) < m_styles.size() ? m_styles[size_t(cell.style)].look : 0;
            // Font, fill and border come with the look, so it is kept and only the pattern
            // changes. An equal pair is used again; a new one is appended, and the positions that
            // other cells name stay valid.
            auto style = std::find_if(m_styles.begin(), m_styles.end(), [&](const Style &each) { return each.pattern == number && each.look == look; });
            if (style == m_styles.end())
                style = m_styles.insert(m_styles.end(), { number, look });
            cell.style = int(style - m_styles.begin());
        }
    }
}

QString Workbook::shownText(const Cell &cell) const
{
    return cell.kind == Cell::Number ? NumberFormat(formatOf(cell)).format(cell.number, currentLocale()) : cell.text;
}

}
