// The data of a chart as a small sheet. Whatever is typed changes the chart at once; its frame tells which cells count.
#include "core/app/application/application.h"
#include "core/app/command/undo_command.h"
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/popup/popup.h"
#include "core/app/style/draw_help.h"
#include "core/app/widgets/combo_box.h"
#include "core/app/window/main_window.h"
#include "core/chart/cell_formula.h"
#include "core/chart/chart_cells.h"
#include "core/chart/chart_filter.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/drawing/shape.h"
#include "core/layer/application.h"
#include "core/layer/object.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "core/runtime/typing.h"
#include "core/store/transaction.h"
#include "core/text/text_services.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/commands/charts/charts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/dialogs/save_key.h"
#include "vyn/ui/formatting/chart_groups.h"
#include "vyn/ui/registration.h"

#include <QAbstractTableModel>
#include <QApplication>
#include <QClipboard>
#include <QDataStream>
#include <QHeaderView>
#include <QInputMethod>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMimeData>
#include <QPainter>
#include <QPointer>
#include <QRegularExpression>
#include <QSet>
#include <QShortcut>
#include <QStyledItemDelegate>
#include <QTableView>
#include <QTimer>
#include <QToolBar>
#include <QVBoxLayout>

#include <functional>
#include <set>

using namespace chart;

namespace {

const NamedText kStep { "Edit Chart Data" };

QString words(const char *text)
{
    return QCoreApplication::translate("Charts", text);
}

/// What spreadsheets say that the texts of their copied cells stand for: "12.3%" may be 0.12345. Nothing unless it is the same block.
QVector<QStringList> exactNumbers(const QString &html, const QVector<QStringList> &lines)
{
    static const QRegularExpression tags(QStringLiteral("<(tr|td|th)\\b(?:[^<>\"]|\"[^\"]*\")*>"), QRegularExpression::CaseInsensitiveOption),
        number(QStringLiteral("\\b(?:sdval=\"|x:num=\"|data-sheets-value=\"\\{&quot;1&quot;:3,&quot;3&quot;:)([^\"}]*)"), QRegularExpression::CaseInsensitiveOption);
    static const QRegularExpression across(QStringLiteral("\\bcolspan=\"?(\\d+)"), QRegularExpression::CaseInsensitiveOption),
        down(QStringLiteral("\\browspan=\"?(\\d+)"), QRegularExpression::CaseInsensitiveOption);
    QVector<QStringList> exact;
    std::set<std::pair<int, int>> covered; // by merged cells
    const auto passCovered = [&] {
        while (!exact.isEmpty() && covered.count({ exact.size(), exact.last().size() }))
            exact.last().append(QString());
    };
    for (auto all = tags.globalMatch(html); all.hasNext();) {
        const QRegularExpressionMatch tag = all.next();
        if (!tag.captured(1).compare(QLatin1String("tr"), Qt::CaseInsensitive)) {
            exact.append(QStringList());
        } else if (!exact.isEmpty()) {
            constexpr int MostMerged = 100;
            const auto span = [&](const QRegularExpression &form) { return std::clamp(form.match(tag.captured()).captured(1).toInt(), 1, MostMerged); };
            const int row = exact.size(), column = exact.last().size();
            for (int i = 0; i < span(down) && row + i <= lines.size(); ++i) {
                for (int k = i ? 0 : 1; k < span(across) && column + k < lines[row + i - 1].size(); ++k)
                    covered.emplace(row + i, column + k);
            }
            exact.last().append(number.match(tag.captured()).captured(1));
        }
        passCovered();
        if (exact.size() > lines.size() || (!exact.isEmpty() && exact.last().size() > lines[exact.size() - 1].size()))
            return {}; // pages may say that each cell covers thousands
    }
    const auto isAsWide = [](const QStringList &a, const QStringList &b) { return a.size() == b.size(); };
    return std::equal(exact.begin(), exact.end(), lines.begin(), lines.end(), isAsWide) ? exact : QVector<QStringList>();
}

std::optional<double> amountNoYear(const QString &text)
{
    static const QRegularExpression from(QStringLiteral("^\\s*[0-9]+[-\u2212]\\s*$")); // "2020-", "65-"
    const std::optional<double> amount = typedAmount(text);
    const bool isYear = amount && *amount == std::floor(*amount) && *amount >= 1900 && *amount <= 2100;
    return isYear || text.contains(from) ? std::nullopt : amount;
}

/// The same format, with room for the cents that people type below whole amounts. Empty where nothing would be cut off.
QString withCents(const QString &look, const QString &typed)
{
    static const QRegularExpression cents(QStringLiteral("[.,](\\d{1,2})\\D*$"));
    const int count = cents.match(typed).capturedLength(1);
    return count && (look == QLatin1String("0") || look == QLatin1String("#,##0")) ? look + QLatin1Char('.') + QString(count, QLatin1Char('0')) : QString();
}

/// A chart has one name for each column. The title above a table is none of them, and "2025" above "Motor" and "Fire" belongs to both.
void joinHeadings(QVector<QStringList> &lines, QVector<QStringList> &exact)
{
    const auto isFilled = [](const QString &text) { return !text.trimmed().isEmpty(); };
    const auto isHeading = [&](const QStringList &line) {
        static const QRegularExpression word(QStringLiteral("[\\w%\\p{Sc}]"), QRegularExpression::UseUnicodePropertiesOption);
        const auto isOther = [&](const QString &text) { return isFilled(text) && (!text.contains(word) || amountNoYear(text)); };
        return line.size() > 1 && std::any_of(line.begin() + 1, line.end(), isFilled) && std::none_of(line.begin() + 1, line.end(), isOther);
    };
    const auto hasNames = [&](const QStringList &line) { return line.size() > 1 && std::any_of(line.begin() + 1, line.end(), isFilled); };
    const int titles = int(std::find_if(lines.begin(), lines.end(), hasNames) - lines.begin());
    if (titles + 1 < lines.size() && isHeading(lines[titles])) {
        lines.remove(0, titles);
        exact.remove(0, std::min(titles, exact.size()));
    }
    while (lines.size() > 2 && isHeading(lines[0]) && isHeading(lines[1])) {
        QStringList names = lines[1];
        QString group;
        bool isGrouped = !isFilled(names[0]); // units stand there
        for (int k = 1; k < names.size(); ++k) {
            const QString above = lines[0].value(k).trimmed();
            isGrouped |= above.isEmpty() && !group.isEmpty() && isFilled(names[k]);
            group = above.isEmpty() ? group : above;
            names[k] = isFilled(names[k]) ? (group + QLatin1Char(' ') + names[k].trimmed()).trimmed() : above;
        }
        if (!isGrouped)
            return;
        names[0] = isFilled(names[0]) ? names[0] : lines[0][0];
        lines.remove(0);
        lines[0] = names;
        if (!exact.isEmpty()) {
            exact.remove(0);
            exact[0].clear();
        }
    }
}

class SheetModel final : public QAbstractTableModel {
public:
    explicit SheetModel(KCTChartLayer *chart, QObject *parent)
        : QAbstractTableModel(parent)
        , m_chart(chart)
    {
        read();
    }
    KCTChartLayer *chart() const { return m_chart.get(); }
    void setChart(KCTChartLayer *chart)
    {
        if (m_chart.get() == chart)
            return;
        m_chart = chart;
        m_markedCells.clear();
        m_sheet.clear();
        read();
    }
    /// Told of formulas that can't be worked out here: their cells stay as they are.
    std::function<void(const QModelIndex &cell, const QString &formula)> refused = [](const QModelIndex &, const QString &) {};
    const Range &range() const { return m_range; }
    /// Another one than that where the chart begins: its series may stand on several.
    void showSheet(const QString &name)
    {
        m_sheet = name;
        read();
    }
    bool inColumns() const { return m_inColumns; }
    /// Shows which cells belong to the series that is selected in the chart; -1: none.
    void markSeries(int index)
    {
        const Node *series = findSeries(m_chart->shown(), index);
        std::vector<Range> cells;
        for (const char *data : { "c:tx", "c:val", "c:yVal", "c:bubbleSize" }) {
            const std::vector<Range> blocks = series ? blocksOf(*series, data) : std::vector<Range>();
            cells.insert(cells.end(), blocks.begin(), blocks.end());
        }
        if (std::exchange(m_markedCells, cells) != cells)
            Q_EMIT dataChanged(this->index(0, 0), this->index(m_rows - 1, m_columns - 1));
    }
    const Workbook &book() const { return m_book; }
    /// Whether others changed the cells or the chart alone. Looking at them changes nothing; the next edit takes the cells over.
    bool isOtherThanChart() const { return m_knownBook && hasOtherValues(m_chart->shown(), *m_knownBook); }
    /// Cells of amounts that hold something else.
    QStringList notNumbers() const
    {
        QStringList places;
        const Workbook shown = shownCells(m_chart->shown(), m_book);
        for (const Node *series : allSeriesOf(m_chart->shown())) {
            for (const char *data : { "c:val", "c:yVal", "c:bubbleSize" }) {
                for (const Range &all : blocksOf(*series, data)) {
                    const Range range = filled(all);
                    for (const auto &[row, column] : m_book.places(range)) {
                        const Cell &cell = m_book.cell(range.sheet, row, column);
                        if (cell.kind == Cell::Text && !cell.isError() && !shown.isHidden(range.sheet, row, column))
                            places.append(Range::columnName(column) + QString::number(row + 1));
                    }
                }
            }
        }
        places.removeDuplicates();
        return places;
    }

    /// Takes over what undoing and others changed. False once the chart is gone.
    bool refresh()
    {
        if (!m_chart->frame() || !m_chart->getRootModel())
            return false;
        if (m_chart->markup().constData() != m_known.constData() || m_chart->workbook() != m_knownBook)
            read();
        return true;
    }

    int rowCount(const QModelIndex & = {}) const override { return m_rows; }
    int columnCount(const QModelIndex & = {}) const override { return m_columns; }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override
    {
        if (role != Qt::DisplayRole)
            return {};
        return orientation == Qt::Horizontal ? Range::columnName(section) : QString::number(section + 1);
    }
    Qt::ItemFlags flags(const QModelIndex &) const override
    {
        const Qt::ItemFlags usual = Qt::ItemIsEnabled | Qt::ItemIsSelectable;
        return canChangeCells() ? usual | Qt::ItemIsEditable : usual;
    }
    QVariant data(const QModelIndex &index, int role) const override
    {
        const Cell &cell = m_book.cell(m_range.sheet, index.row(), index.column());
        switch (role) {
        case Qt::DisplayRole: return m_book.shownText(cell);
        case Qt::EditRole:
            if (!cell.formula.isEmpty())
                return typedFormula(cell.formula, currentLocale());
            return valueAt(index.row(), index.column());
        case Qt::TextAlignmentRole: return int(Qt::AlignVCenter | (cell.kind == Cell::Number ? Qt::AlignRight : Qt::AlignLeft));
        case Qt::BackgroundRole: return tintOf(index.row(), index.column());
        case Qt::ForegroundRole: return QColor(Qt::black);
        default: return {};
        }
    }
    bool isPercent(const Cell &cell) const { return m_book.formatOf(cell).contains(QLatin1Char('%')); }
    /// As people would type it.
    QString valueAt(int row, int column) const
    {
        const Cell &cell = m_book.cell(m_range.sheet, row, column);
        if (const QString date = m_book.typedDate(cell); !date.isNull())
            return date;
        const bool isShare = cell.kind == Cell::Number && isPercent(cell);
        const QString number = QLocale().toString(isShare ? cell.number * 100 : cell.number, 'g', 15).remove(QLocale().groupSeparator());
        return cell.kind == Cell::Number ? number + (isShare ? QStringLiteral("%") : QString()) : cell.text;
    }
    bool setData(const QModelIndex &index, const QVariant &value, int) override
    {
        if (value.toString() == data(index, Qt::EditRole).toString())
            return false;
        if (const QString text = value.toString().trimmed(); text.size() > 1 && text.startsWith(QLatin1Char('='))) {
            const QString formula = storedFormula(text, currentLocale());
            if (Workbook(m_book).setFormula(m_range.sheet, index.row(), index.column(), formula)) {
                write({ { QLatin1Char('=') + formula } }, index.row(), index.column());
                return true;
            }
            refused(index, text); // as a word it would take the value out of the chart without notice
            return false;
        }
        write({ { value.toString() } }, index.row(), index.column());
        return true;
    }

    /// Where amounts have a comma, "01.12" is a day and "12.2026" a month, and so is what stands above and below. Below the meter
    /// "00123", "12040" is one, too. They tell nothing of the amounts.
    static void takeOutDaysAndCodes(QVector<QStringList> &lines)
    {
        static const QRegularExpression day(QStringLiteral("^\\s*\\d{1,2}\\.(\\d{1,2}|(19|20)\\d\\d)\\.?\\s*$")),
            sureDay(QStringLiteral("^\\s*(0\\d\\.\\d{1,2}|(0?[1-9]|1[0-2])\\.(19|20)\\d\\d)\\.?\\s*$")), digits(QStringLiteral("^\\s*\\d+\\s*$"));
        QSet<int> columns, codes;
        for (const QStringList &line : qAsConst(lines)) {
            for (int k = 0; k < line.size(); ++k) {
                if (currentLocale().decimalPoint() != QLatin1Char('.') && sureDay.match(line[k]).hasMatch())
                    columns.insert(k);
                if (isCode(line[k]))
                    codes.insert(k);
            }
        }
        for (QStringList &line : lines) {
            for (int k = 0; k < line.size(); ++k) {
                if ((columns.contains(k) && day.match(line[k]).hasMatch()) || (codes.contains(k) && digits.match(line[k]).hasMatch()))
                    line[k].clear();
            }
        }
    }
    /// A block of texts, as one step. What touches the chart's cells belongs to them from then on. exact: what its numbers are,
    /// where it is known. from: where they were cut out.
    void write(const QVector<QStringList> &lines, int row, int column, const QVector<QStringList> &exact = {}, const Range &from = {})
    {
        if (!canChangeCells())
            return;
        // Whole rows and columns end in empty cells, which are no series.
        int width = 0, height = 0;
        for (int i = 0; i < lines.size(); ++i) {
            for (int k = 0; k < lines[i].size(); ++k) {
                if (!lines[i][k].trimmed().isEmpty())
                    width = std::max(width, k + 1), height = i + 1;
            }
        }
        Range range = m_range;
        const bool hasContent = height > 0;
        const bool touches = !range.isEmpty() && row <= range.bottom + 1 && column <= range.right + 1 && row + height >= range.top
            && column + width >= range.left;
        // Who corrects a total below the chart's cells, or notes beside them, doesn't want to see them as bars.
        const auto isFilled = [&](const Range &cells) {
            for (int i = 0; i < cells.count(); ++i) {
                if (m_book.cell(cells.sheet, cells.top + i / cells.columns(), cells.left + i % cells.columns()).kind != Cell::Empty)
                    return true;
            }
            return false;
        };
        const bool isOne = height == 1 && width == 1, isOwnRow = row >= range.top && row <= range.bottom, isOwnColumn = column >= range.left && column <= range.right;
        const bool isOthers = isOne && ((!isOwnRow && isFilled({ range.sheet, row, range.left, row, range.right }))
            || (!isOwnColumn && isFilled({ range.sheet, range.top, column, range.bottom, column })));
        if (touches && hasContent && !isOthers) {
            // Names go above numbers that had none.
            range.top = hasTopLabels() ? range.top : std::min(range.top, row);
            range.left = hasLeftLabels() ? range.left : std::min(range.left, column);
            range.bottom = std::max(range.bottom, row + height - 1);
            range.right = std::max(range.right, column + width - 1);
        }
        // Whoever cleared the sheet first starts anew, and so does the first table that takes the place of the examples: what is left
        // of them would pass for figures of its own.
        const bool isTable = height > 1 && width > 1;
        const bool isNew = hasContent && m_sheet.isEmpty() && (!m_book.rowCount(m_range.sheet) || (isTable && row == range.top && column == range.left && holdsExamples(m_chart->shown(), m_book)));
        if (isNew && (height > 1 || width > 1))
            range = { m_range.sheet, row, column, row + height - 1, column + width - 1 };
        // A shorter table with its own headings over the old one: what still stands below isn't part of it.
        const auto hasAmounts = [](const QStringList &line, std::optional<double> (*read)(const QString &)) {
            return line.size() > 1 && std::any_of(line.begin() + 1, line.end(), [read](const QString &text) { return read(text).has_value(); });
        };
        const auto hasFigures = [&](const QStringList &line) { return hasAmounts(line, typedMeasure); }; // none beside "Inland", which names those below
        const bool takesPlace = isTable && !isNew && from.isEmpty() && !keepsCells() && row == range.top && column == range.left;
        const bool hasOwnHeadings = takesPlace && !hasSameRowsBeside(lines, height, width, range) && lines[0].size() > 1
            && !hasAmounts(lines[0], amountNoYear) && std::any_of(lines.begin() + 1, lines.end(), hasFigures);
        if (hasOwnHeadings && (hasTopLabels() || row < m_range.top))
            range.bottom = row + height - 1, range.right = column + width - 1;
        const bool bringsHeadings = hasOwnHeadings && !hasTopLabels() && row == m_range.top;
        // Where the chart leaves columns out, a narrower table may miss its series, which would stay where they were. The rest is for others.
        const bool isBesideSome = hasOwnHeadings && (m_inColumns ? range.right < m_range.right : range.bottom < m_range.bottom)
            && !takesEachLine(m_chart->shown(), m_book, m_range, m_inColumns, m_labels);
        const bool isOther = takesPlace && !bringsHeadings && (isBesideSome || !namesAnyOf(lines));
        if (isOther || bringsHeadings)
            range = { m_range.sheet, row, column, row + height - 1, column + width - 1 };
        int &end = m_inColumns ? range.right : range.bottom;
        while (end > std::max(m_inColumns ? m_range.right : m_range.bottom, m_inColumns ? range.left : range.top) && isBeside(end))
            --end;
        QVector<QStringList> amounts = lines;
        takeOutDaysAndCodes(amounts);
        const QLocale signs = signsOf(amounts, exact);
        // Over shares, a typed 45 means 45%, while a table of counts brings its own look.
        double largest = 0;
        for (const QStringList &line : qAsConst(amounts)) {
            for (const QString &text : line)
                largest = std::max(largest, text.contains(QLatin1Char('%')) ? 0 : std::abs(typedAmount(text).value_or(0)));
        }
        constexpr double LargestShare = 10;
        // A new row goes on as the one above it.
        const auto modelFor = [this](int row, int column) {
            const Cell former = m_book.cell(m_range.sheet, row, column);
            return former.kind == Cell::Empty && row > 0 ? m_book.cell(m_range.sheet, row - 1, column) : former;
        };
        const auto typed = [&](Workbook &book, int i, int k) {
            const QString text = lines[i][k];
            const Range cell { m_range.sheet, row + i, column + k, row + i, column + k };
            const bool hasUnit = std::any_of(text.begin(), text.end(), [](QChar c) { return c == QLatin1Char('%') || c.isLetter() || c.category() == QChar::Symbol_Currency; });
            const std::optional<double> amount = isPercent(modelFor(cell.top, cell.left)) && !hasUnit ? typedAmount(text) : std::nullopt;
            if (amount && isOne && std::abs(*amount) >= 1)
                return text + QLatin1Char('%');
            if (amount && !isOne && largest > LargestShare)
                book.setFormat(cell, QStringLiteral("General"));
            return text;
        };
        const auto lookFromAbove = [&](const Range &cell) {
            const bool isInChart = row > m_range.top && cell.left >= m_range.left && cell.left <= m_range.right;
            const bool isNewCell = isInChart && m_book.cell(cell.sheet, cell.top, cell.left).kind == Cell::Empty;
            const Cell above = isNewCell ? m_book.cell(cell.sheet, row - 1, cell.left) : Cell();
            const QString look = above.kind == Cell::Number ? m_book.formatOf(above) : QString();
            return look.contains(QLatin1Char('%')) ? QString() : look; // a typed 45 would be 4500%
        };
        // 2027 goes on as 2026 did, but what has another name isn't counted in the metres of the old one.
        const auto nameOf = [](QString heading) { return heading.remove(QRegularExpression(QStringLiteral("[\\d\\W]+"), QRegularExpression::UseUnicodePropertiesOption)); };
        const auto first = hasTwoValues(kindOf(typeOf(m_chart->shown()))) ? Workbook::FirstColumn::Amounts : Workbook::FirstColumn::Names;
        const bool hasHeadings = isTable && m_inColumns && hasTopLabels() && row == m_range.top;
        const bool hasAllNames = (isNew && isTable)
            || (height > 1 && m_inColumns && m_labels.categories == 1 && column == range.left && row <= range.top + m_labels.names
                && row + height - 1 >= range.bottom && first == Workbook::FirstColumn::Names);
        edit([&](Workbook &book) {
            if (isNew)
                book.clear(m_range.sheet);
            if (takesPlace && !isBesideSome)
                clearFormer(book, range);
            if (hasContent) // nobody would see it, nor would the chart show it
                book.show({ m_range.sheet, row, column, row + height - 1, column + width - 1 });
            for (int k = 0; k < width && hasHeadings && !isNew; ++k) {
                if (column + k > m_range.left && nameOf(lines[0].value(k)) != nameOf(m_book.shownText(m_book.cell(m_range.sheet, row, column + k))))
                    book.setFormat({ m_range.sheet, row + 1, column + k, row + height - 1, column + k }, QStringLiteral("General"));
            }
            for (int i = 0; i < lines.size(); ++i) {
                for (int k = 0; k < lines[i].size(); ++k) {
                    if (lines[i][k].startsWith(QLatin1Char('=')) && book.setFormula(m_range.sheet, row + i, column + k, lines[i][k].mid(1))) {
                        if (const Cell model = modelFor(row + i, column + k); isPercent(model))
                            book.setFormat({ m_range.sheet, row + i, column + k, row + i, column + k }, m_book.formatOf(model));
                        continue;
                    }
                    if (amounts[i][k].isEmpty() && !lines[i][k].trimmed().isEmpty()) {
                        if (!book.typeDate(m_range.sheet, row + i, column + k, lines[i][k]))
                            book.set(m_range.sheet, row + i, column + k, lines[i][k]);
                        continue;
                    }
                    bool isKnown = false;
                    const double number = exact.value(i).value(k).toDouble(&isKnown);
                    const Range place { m_range.sheet, row + i, column + k, row + i, column + k };
                    const QString look = lookFromAbove(place);
                    book.setFormat(place, look);
                    book.type(m_range.sheet, row + i, column + k, typed(book, i, k), signs, isKnown ? std::optional(number) : std::nullopt, first);
                    const Cell now = book.cell(m_range.sheet, row + i, column + k);
                    if (!look.isEmpty() && now.kind == Cell::Number && now.number != 0 && typedAmount(book.shownText(now)) == 0.0)
                        book.setFormat(place, QStringLiteral("General")); // 0.4 isn't 0
                    else if (const QString cents = withCents(look, lines[i][k]); !cents.isEmpty())
                        book.setFormat(place, cents);
                }
            }
            if (exact.isEmpty())
                book.alignTimes(m_range.sheet, m_book);
            if (hasAllNames && familyOf(typeOf(m_chart->shown())) != StockFamily) // LibreOffice shows no prices on dates
                book.readDays({ m_range.sheet, row, column, row + height - 1, column });
        }, [&](Node &root, const Workbook &book) {
            if (isNew && isTable)
                replaceExamples(root, book, range);
            else if (bringsHeadings && !hasGaps())
                setSource(root, book, range, m_inColumns, m_inColumns ? LabelCounts { 1, m_labels.categories ? m_labels.categories : -1 } : LabelCounts { m_labels.names ? m_labels.names : -1, 1 });
            else if (isOther && !hasGaps())
                chooseSource(root, book, range);
            else if (!isTable || !makeRoomForNames(root, book, range))
                show(root, book, range);
            if (hasAllNames)
                followDates(root, book);
            if (!isNew && !isOther && !from.isEmpty())
                moveLooks(root, book, range, from, { range.sheet, row, column, row + from.rows() - 1, column + from.columns() - 1 });
            else if (!isNew && !isOther && isTable && range == m_range)
                sortLooks(root, book);
            if (hasContent && !isOne)
                filterSameNames(root, book);
        });
    }
    /// People choose whole columns; the empty cells below are none of them.
    Range filled(Range range) const
    {
        range.bottom = std::max(range.top, std::min(range.bottom, m_book.rowCount(range.sheet) - 1));
        range.right = std::max(range.left, std::min(range.right, m_book.columnCount(range.sheet) - 1));
        return range;
    }
    void showOnly(const std::set<int> &rows, const std::set<int> &columns)
    {
        edit({}, [&](Node &root, const Workbook &book) { chooseSource(root, book, { m_range.sheet, rows, columns }); });
    }
    void turn()
    {
        edit({}, [](Node &root, const Workbook &book) { switchRowsAndColumns(root, book); });
    }
    /// For the error bars that are selected in the chart.
    void useForErrors(const char *side, const Range &chosen)
    {
        Range cells = filled(chosen);
        if (cells.count() > 1 && m_book.cell(cells.sheet, cells.top, cells.left).kind == Cell::Text) // its heading
            ++(cells.rows() > 1 ? cells.top : cells.left);
        edit({}, [&](Node &root, const Workbook &book) {
            if (Node *bars = elementOf(root, m_chart->selectedElement(), true))
                setErrorCells(*bars, root, book, side, cells);
        });
    }
    /// For the labels that are selected in the chart: names of scattered points.
    void useForLabels(const Range &chosen)
    {
        Range cells = filled(chosen);
        if (m_inColumns && hasTopLabels() && cells.top == m_range.top && cells.rows() > 1) // its heading
            ++cells.top;
        edit({}, [&](Node &root, const Workbook &book) { labelWithCells(root, m_chart->selectedElement().series, book, cells); });
    }
    /// Of a sheet that is too long not all was read. Its file stays as it is.
    bool canChangeCells() const { return !m_book.isCut(m_range.sheet); }
    /// Formulas of all sheets have to follow.
    bool canMoveCells() const
    {
        const QStringList names = m_book.sheetNames();
        return std::none_of(names.begin(), names.end(), [this](const QString &name) { return m_book.isCut(name); });
    }
    /// Rows or columns are put in or taken out before a place; all behind it moves.
    void shift(int at, int count, bool rows)
    {
        if (!canMoveCells())
            return;
        Range range = m_range;
        int &begin = rows ? range.top : range.left, &end = rows ? range.bottom : range.right;
        const int labels = rows == m_inColumns ? m_labels.names : m_labels.categories, first = begin + labels, from = std::max(at, first);
        const int data = range.isEmpty() ? 0 : count > 0 ? (at >= first && at <= end + 1 ? count : 0) : -std::max(0, std::min(at - count - 1, end) - from + 1);
        const bool hasLabels = count > 0 || at >= first || at - count <= begin; // none of them goes
        if (count > 0) {
            begin += at < first ? count : 0;
            end += at <= end + 1 ? count : 0;
        } else {
            const int last = at - count - 1, inside = std::max(0, std::min(last, end) - std::max(at, begin) + 1);
            const int before = std::max(0, std::min(last, begin - 1) - at + 1);
            begin -= before;
            end = std::max(begin, end - before - inside);
        }
        const auto follow = [&](Node &root, const Workbook &book) {
            if (keepsCells() || hasGaps() || (rows != m_inColumns && !takesEachLine(root, m_book, m_range, m_inColumns, m_labels))) {
                shiftCells(root, range.sheet, at, count, rows);
                return refreshValues(root, book);
            }
            if (data && rows != m_inColumns)
                shiftSeries(root, from - first, data);
            if (rows != m_inColumns) // error bars may have cells outside of the range
                shiftCells(root, range.sheet, at, count, rows);
            if (rows != m_inColumns || !hasLabels)
                return setSource(root, book, range, m_inColumns, hasLabels ? m_labels : LabelCounts());
            shiftCells(root, range.sheet, at, count, rows);
            refreshValues(root, book);
        };
        edit([&](Workbook &book) { book.shift(m_range.sheet, at, count, rows); }, [&](Node &root, const Workbook &book) {
            if (rows != m_inColumns)
                return follow(root, book);
            withAllCategories(root, book, at, m_sheet.isEmpty() ? count : 0, [&] {
                const std::unique_ptr<Node> before = root.clone();
                follow(root, book);
                keepLooks(*before, m_book, root, book, range.sheet, at, count, rows);
            });
        });
    }

private:
    /// Whether columns to the right of a narrower table still go with it: it has the same rows, maybe new ones below, and none of their names.
    bool hasSameRowsBeside(const QVector<QStringList> &lines, int height, int width, const Range &range) const
    {
        const auto textAt = [&](int row, int column) { return m_book.shownText(m_book.cell(range.sheet, row, column)).trimmed(); };
        bool areSame = width < range.columns();
        for (int i = 1; i < height && range.top + i <= m_range.bottom && areSame; ++i)
            areSame = lines[i].value(0).trimmed() == textAt(range.top + i, range.left);
        for (int column = range.left + width; column <= range.right && areSame; ++column)
            areSame = !lines[0].contains(textAt(range.top, column));
        return areSame;
    }
    /// What a shorter table leaves of the old one would pass for notes of others, and travel on unseen. Formulas are somebody's work:
    /// all stays around them.
    void clearFormer(Workbook &book, const Range &now) const
    {
        std::vector<std::pair<int, int>> left;
        const Range old = filled(m_range);
        for (int row = old.top; row <= old.bottom; ++row) {
            for (int column = row > now.bottom ? old.left : std::max(old.left, now.right + 1); column <= old.right; ++column)
                left.emplace_back(row, column);
        }
        const auto isFormula = [&](const std::pair<int, int> &place) { return !m_book.cell(old.sheet, place.first, place.second).formula.isEmpty(); };
        for (const auto &[row, column] : std::any_of(left.begin(), left.end(), isFormula) ? decltype(left)() : left)
            book.clear(old.sheet, row, column);
    }
    /// Whether a table that takes the place of the chart's goes on with one of its names. Figures of other people would else
    /// stay beside new names.
    bool namesAnyOf(const QVector<QStringList> &lines) const
    {
        if (!hasTopLabels() || !hasLeftLabels())
            return true;
        QSet<QString> names;
        for (int column = m_range.left + 1; column <= m_range.right; ++column)
            names.insert(m_book.shownText(m_book.cell(m_range.sheet, m_range.top, column)).trimmed());
        for (int row = m_range.top + 1; row <= m_range.bottom; ++row)
            names.insert(m_book.shownText(m_book.cell(m_range.sheet, row, m_range.left)).trimmed());
        const auto isKnown = [&names](const QString &text) { return names.contains(text.trimmed()); };
        return std::any_of(lines[0].begin() + 1, lines[0].end(), isKnown)
            || std::any_of(lines.begin() + 1, lines.end(), [&](const QStringList &line) { return !line.isEmpty() && isKnown(line[0]); });
    }
    /// Whether error bars or labels take theirs from that line: it is no series.
    bool isBeside(int line) const
    {
        for (const Node *series : allSeriesOf(m_chart->shown())) {
            for (const Node *formula : formulasBeside(*series)) {
                for (const Range &cells : Range::parseAll(formula->text())) {
                    if (cells.sheet == m_range.sheet && line >= (m_inColumns ? cells.left : cells.top) && line <= (m_inColumns ? cells.right : cells.bottom))
                        return true;
                }
            }
        }
        return false;
    }
    /// Whole rows and columns that go elsewhere take colours and labels along.
    void moveLooks(Node &root, const Workbook &book, const Range &range, const Range &from, const Range &to) const
    {
        const auto isWhole = [&](const Range &cells, bool rows) {
            return cells.sheet == range.sheet && (rows ? cells.left <= range.left && cells.right >= range.right : cells.top <= range.top && cells.bottom >= range.bottom);
        };
        const bool isRow = isWhole(from, true) && isWhole(to, true), isSeries = isRow != m_inColumns;
        if ((!isRow && !(isWhole(from, false) && isWhole(to, false))) || !takesEachLine(root, book, range, m_inColumns, m_labels) || !hiddenCategories(root).empty())
            return;
        const int first = (isRow ? range.top : range.left) + (isSeries ? m_labels.categories : m_labels.names);
        const int old = (isRow ? from.top : from.left) - first, now = (isRow ? to.top : to.left) - first, count = isRow ? from.rows() : from.columns();
        for (int i = 0; i < count && old >= 0 && now >= 0; ++i) {
            const int line = now > old ? count - 1 - i : i;
            (isSeries ? exchangeSeries : exchangePoints)(root, old + line, now + line);
        }
        if (isSeries)
            setSource(root, book, range, m_inColumns, m_labels);
    }
    QStringList namesIn(const Workbook &cells, const Range &range, bool areSeries) const
    {
        const bool areAcross = areSeries == m_inColumns;
        QStringList names;
        for (int i = 1; i < (areAcross ? range.columns() : range.rows()); ++i) {
            if (!isLeftOut((areAcross ? range.left : range.top) + i, !areAcross))
                names.append(cells.shownText(cells.cell(range.sheet, range.top + (areAcross ? 0 : i), range.left + (areAcross ? i : 0))));
        }
        return names;
    }
    /// Twelve months in place of five: the total behind them stays red, and the rate behind a new column stays a line. False when
    /// all known names stand where they stood.
    bool makeRoomForNames(Node &root, const Workbook &book, const Range &range) const
    {
        if (m_labels.names != 1 || m_labels.categories != 1 || range.top != m_range.top || range.left != m_range.left || hasTwoValues(kindOf(typeOf(root)))
            || !isWholeTable(root, m_book))
            return false;
        bool isChanged = false;
        for (const bool areSeries : { true, false }) {
            QStringList old = namesIn(m_book, m_range, areSeries);
            const QStringList now = namesIn(book, range, areSeries);
            if (QStringList(old).removeDuplicates() || QStringList(now).removeDuplicates() || (!areSeries && !hiddenCategories(root).empty()))
                continue;
            // How many unknown names stand before the one that the other list has at that place.
            const auto unknownBefore = [](const QStringList &names, const QStringList &others, int at) {
                const int place = names.indexOf(others[at]);
                const auto isKnown = [&others](const QString &name) { return others.contains(name); };
                return place > at && std::none_of(names.begin() + at, names.begin() + place, isKnown) ? place - at : 0;
            };
            for (int i = 0; i < std::min(old.size(), now.size()); ++i) {
                // "2024, 2025" that became "2025, 2026" still has last year's colour first.
                const int change = now.size() - old.size(), more = change > 0 ? unknownBefore(now, old, i) : 0, fewer = change < 0 ? unknownBefore(old, now, i) : 0;
                if ((!more && !fewer) || more + fewer > std::abs(change))
                    continue;
                (areSeries ? shiftSeries : shiftPoints)(root, i, more - fewer);
                isChanged = true;
                for (int k = 0; k < more; ++k)
                    old.insert(i, QString());
                for (int k = 0; k < fewer; ++k)
                    old.removeAt(i);
            }
            // A bridge ends with the next quarter now, which no name tells: steps come and go before it.
            const int rest = now.size() - old.size(), end = std::min(old.size(), now.size()) - 1;
            if (!areSeries && rest && end > 0 && old[end - 1] == now[end - 1] && old[end] != now[end]) {
                shiftPoints(root, end, rest);
                isChanged = true;
            }
        }
        if (isChanged)
            setTable(root, book, range);
        return isChanged;
    }
    /// Where "Jul … Nov" became "Aug … Dec", October stays red. But who marked the last month means the latest one, or a forecast.
    static void goOnWithNames(Node &root, const QStringList &old, const QStringList &now)
    {
        int end = now.size(); // without the total behind them
        while (end > 0 && old[end - 1] == now[end - 1])
            --end;
        const int gone = old.indexOf(now.value(0));
        if (gone <= 0 || gone >= end || old.mid(gone, end - gone) != now.mid(0, end - gone))
            return;
        for (const Node *series : allSeriesOf(root)) {
            std::vector<Node *> marked = series->all("c:dPt");
            for (Node *label : series->find("c:dLbls") ? series->find("c:dLbls")->all("c:dLbl") : std::vector<Node *>())
                marked.push_back(label);
            if (std::any_of(marked.begin(), marked.end(), [end](const Node *point) { return point->number("c:idx") == end - 1; }))
                return;
        }
        shiftPoints(root, 0, -gone);
        shiftPoints(root, end - gone, gone);
    }
    /// The same table in another order: the red bar stays that of the harbour.
    void sortLooks(Node &root, const Workbook &book) const
    {
        if (m_labels.names != 1 || m_labels.categories != 1 || hasTwoValues(kindOf(typeOf(root))) || !isWholeTable(root, book) || !hiddenCategories(root).empty())
            return;
        for (const bool areSeries : { true, false }) {
            QStringList old = namesIn(m_book, m_range, areSeries), sorted = old;
            const QStringList now = namesIn(book, m_range, areSeries);
            QStringList others = now;
            sorted.sort();
            others.sort();
            if (old == now || sorted.removeDuplicates() || others.removeDuplicates())
                continue;
            if (sorted != others) {
                if (!areSeries)
                    goOnWithNames(root, old, now);
                continue;
            }
            for (int i = 0; i < now.size(); ++i) {
                const int from = old.indexOf(now[i]);
                if (from == i)
                    continue;
                (areSeries ? exchangeSeries : exchangePoints)(root, i, from);
                std::swap(old[i], old[from]);
            }
            if (areSeries)
                setTable(root, book, m_range);
        }
    }
    /// Pasted rows and columns may stand elsewhere: the hidden total stays hidden, and no month of a longer year in its place.
    void filterSameNames(Node &root, const Workbook &book) const
    {
        const Node &before = m_chart->shown();
        const auto nameOf = [](const Node &chart, const Node *series) { return codeOf(chart, { Part::Series, int(series->number("c:idx")) }); };
        QStringList names;
        for (const Node *series : allSeriesOf(before)) {
            if (!isSeriesShown(before, int(series->number("c:idx"))))
                names.append(nameOf(before, series));
        }
        std::vector<std::pair<int, bool>> filtered;
        for (const Node *series : allSeriesOf(root))
            filtered.emplace_back(int(series->number("c:idx")), names.contains(nameOf(root, series)));
        const auto isHidden = [](const auto &series) { return series.second; };
        if (names.isEmpty() || std::all_of(filtered.begin(), filtered.end(), isHidden))
            filtered.clear();
        for (const auto &[index, hides] : filtered) {
            if (hides == isSeriesShown(root, index))
                setSeriesFiltered(root, index, hides);
        }
        const std::set<int> places = hiddenCategories(before);
        if (places.empty())
            return;
        const QStringList old = categoryNames(before, &m_book), now = categoryNames(root, &book);
        std::set<int> hidden;
        for (const int place : places) {
            const QString name = old.value(place);
            if (const int same = now.value(place) == name ? place : now.indexOf(name); same >= 0)
                hidden.insert(same);
        }
        if (hidden != hiddenCategories(root))
            setHiddenCategories(root, book, hidden);
    }
    /// While lines come or go before a place, filtered categories are shown, so that new ones are seen wherever they lie.
    void withAllCategories(Node &root, const Workbook &book, int at, int count, const std::function<void()> &change) const
    {
        const std::set<int> filtered = hiddenCategories(root);
        const std::vector<int> before = filtered.empty() ? std::vector<int>() : linesOfCategories(root);
        if (!filtered.empty())
            setHiddenCategories(root, m_book, {});
        change();
        const std::vector<int> now = filtered.empty() ? std::vector<int>() : linesOfCategories(root);
        std::set<int> moved;
        for (const int each : filtered) {
            const int line = before[size_t(each)], place = int(std::find(now.begin(), now.end(), line < at ? line : line + count) - now.begin());
            if ((line < at || line >= at - count) && size_t(place) < now.size())
                moved.insert(place);
        }
        if (!moved.empty())
            setHiddenCategories(root, book, moved);
    }
    /// Its cells are no table that could go on: it reads those alone, whatever stands around them.
    bool keepsCells() const { return m_range.isEmpty() && !m_cells.empty(); }
    /// Whether it leaves out some lines of its table, such as a total.
    bool hasGaps() const { return !m_lines.rows.empty(); }
    bool isLeftOut(int line, bool isRow) const
    {
        const bool isInside = line >= (isRow ? m_range.top : m_range.left) && line <= (isRow ? m_range.bottom : m_range.right);
        return hasGaps() && isInside && !(isRow ? m_lines.rows : m_lines.columns).count(line);
    }
    TableLines linesIn(const Range &range) const
    {
        TableLines lines { range.sheet, {}, {} };
        for (int row = range.top; row <= range.bottom; ++row) {
            if (!isLeftOut(row, true))
                lines.rows.insert(row);
        }
        for (int column = range.left; column <= range.right; ++column) {
            if (!isLeftOut(column, false))
                lines.columns.insert(column);
        }
        return lines;
    }
    bool isWholeTable(const Node &root, const Workbook &book) const { return hasGaps() || takesEachLine(root, book, m_range, m_inColumns, m_labels); }
    void setTable(Node &root, const Workbook &book, const Range &range) const
    {
        if (hasGaps())
            chooseSource(root, book, linesIn(range));
        else
            setSource(root, book, range, m_inColumns, m_labels);
    }
    void edit(const std::function<void(Workbook &)> &change, const std::function<void(Node &, const Workbook &)> &follow)
    {
        charts::changeData(m_chart.get(), kStep, [&](Node &root, Workbook &book) {
            if (change) {
                const Workbook before = book;
                change(book);
                book.calculate(before);
            }
            follow(root, book);
        });
        read();
    }
    /// The chart takes in cells at its sides. Names and categories stay what they are, whatever they look like.
    void show(Node &root, const Workbook &book, const Range &range) const
    {
        const std::unique_ptr<Node> before = root.clone();
        takeIn(root, book, range);
        keepLooks(*before, m_book, root, book, range.sheet, 0, 0, m_inColumns); // hidden lines may have come back
    }
    void takeIn(Node &root, const Workbook &book, const Range &range) const
    {
        if (hasGaps() && range != m_range)
            return chooseSource(root, book, linesIn(range));
        const bool beginsThere = range.sheet == m_range.sheet && range.top == m_range.top && range.left == m_range.left;
        const int end = m_inColumns ? m_range.bottom : m_range.right, newEnd = m_inColumns ? range.bottom : range.right;
        const int last = m_inColumns ? m_range.right : m_range.bottom, newLast = m_inColumns ? range.right : range.bottom;
        const bool isWider = newLast != last;
        if (!beginsThere || (isWider && takesEachLine(root, m_book, m_range, m_inColumns, m_labels)))
            return setSource(root, book, range, m_inColumns, beginsThere ? m_labels : LabelCounts());
        if (newEnd != end) {
            const int at = std::min(end, newEnd) + 1;
            withAllCategories(root, book, at, newEnd - end, [&] { shiftCells(root, range.sheet, at, newEnd - end, m_inColumns); });
        }
        for (int line = last + 1; line <= newLast; ++line)
            addLine(root, book, line, m_inColumns);
        refreshValues(root, book);
    }
    void read()
    {
        const std::unique_ptr<Node> root = m_chart->shown().clone();
        const std::shared_ptr<const Workbook> book = m_chart->workbook();
        m_book = book ? *book : makeWorkbook(*root);
        m_range = withSheet(sourceRange(*root, &m_inColumns), *root, &m_book);
        m_labels = labelsOf(*root, m_inColumns);
        m_lines = m_range.isEmpty() ? linesOf(*root, m_book) : TableLines();
        // Where a total is left out, the next row still belongs to the table. Every other column tells nothing of what comes next.
        const auto isMost = [](const std::set<int> &lines) { return !lines.empty() && 4 * int(lines.size()) > 3 * (*lines.rbegin() - *lines.begin() + 1); };
        if (isMost(m_lines.rows) && isMost(m_lines.columns))
            m_range = { m_lines.sheet, *m_lines.rows.begin(), *m_lines.columns.begin(), *m_lines.rows.rbegin(), *m_lines.columns.rbegin() };
        else
            m_lines = {};
        if (m_range.isEmpty())
            m_range = withSheet(tableRange(*root), *root, &m_book);
        if (m_sheet == m_range.sheet || !m_book.sheetNames().contains(m_sheet))
            m_sheet.clear();
        if (!m_sheet.isEmpty()) {
            m_range = Range { m_sheet };
            m_lines = {};
        }
        m_cells.clear();
        const QColor names(0xFB, 0xE5, 0xE1), categories(0xEE, 0xE3, 0xF6), values(0xE3, 0xEE, 0xFA);
        for (const Node *series : allSeriesOf(*root)) {
            for (const auto &[data, tint] : { std::pair("c:tx", names), { "c:cat", categories }, { "c:xVal", categories }, { "c:val", values }, { "c:yVal", values }, { "c:bubbleSize", values } }) {
                for (const Range &block : blocksOf(*series, data))
                    m_cells.emplace_back(block, tint);
            }
        }
        if (m_range.isEmpty())
            m_labels = { 0, 0 };
        m_known = m_chart->markup();
        m_knownBook = book;
        // It only grows, in steps: a new beginning would close the editor of a cell and take its focus away.
        constexpr int Step = 30, Spare = 5;
        int usedRows = m_book.rowCount(m_range.sheet), usedColumns = m_book.columnCount(m_range.sheet);
        // A single cell in the last corner would make billions of all that are copied.
        constexpr int MostCells = 2000000, UsualColumns = 100;
        if (qint64(usedRows) * usedColumns > MostCells) {
            usedColumns = std::min(usedColumns, std::max(m_range.right + 1, UsualColumns));
            usedRows = std::min(usedRows, MostCells / usedColumns);
        }
        const int rows = std::max(m_rows, (usedRows + Spare) / Step * Step + Step), columns = std::max(m_columns, (usedColumns + Spare) / Step * Step + Step);
        if (rows > m_rows) {
            beginInsertRows({}, m_rows, rows - 1);
            m_rows = rows;
            endInsertRows();
        }
        if (columns > m_columns) {
            beginInsertColumns({}, m_columns, columns - 1);
            m_columns = columns;
            endInsertColumns();
        }
        Q_EMIT dataChanged(index(0, 0), index(m_rows - 1, m_columns - 1));
    }
    bool hasTopLabels() const { return m_inColumns ? m_labels.names : m_labels.categories; }
    bool hasLeftLabels() const { return m_inColumns ? m_labels.categories : m_labels.names; }
    /// Names, categories and values have colours of their own.
    QVariant tintOf(int row, int column) const
    {
        const auto isIn = [&](const Range &range) {
            return range.sheet == m_range.sheet && row >= range.top && row <= range.bottom && column >= range.left && column <= range.right;
        };
        if (std::any_of(m_markedCells.begin(), m_markedCells.end(), isIn))
            return QColor(0xA9, 0xCD, 0xF0);
        const auto own = std::find_if(m_cells.begin(), m_cells.end(), [&](const auto &cells) { return isIn(cells.first); });
        if (own != m_cells.end())
            return own->second;
        const bool isCorner = isIn(m_range) && hasTopLabels() && hasLeftLabels() && row == m_range.top && column == m_range.left;
        return isCorner ? QColor(0xF4, 0xF4, 0xF4) : QColor(Qt::white);
    }

    ObjectRef<KCTChartLayer> m_chart;
    Workbook m_book;
    Range m_range;
    bool m_inColumns = true;
    LabelCounts m_labels; ///< how many lines of the range hold names and categories
    TableLines m_lines; ///< those of the range that the chart shows; empty: all, or as its series say
    std::vector<std::pair<Range, QColor>> m_cells; ///< all that the chart reads, as they are tinted
    // Held, so that nothing new can lie at their address.
    QByteArray m_known;
    std::shared_ptr<const Workbook> m_knownBook;
    int m_rows = 0, m_columns = 0;
    std::vector<Range> m_markedCells;
    QString m_sheet; ///< empty: that of the chart
};

/// The formulas of copied cells, with the place that they come from.
struct CopiedFormulas {
    static constexpr char kType[] = "application/x-vyn-chart-formulas";
    int top = 0, left = 0;
    bool moves = false;
    QVector<QStringList> lines;

    QByteArray toBytes() const
    {
        QByteArray bytes;
        QDataStream(&bytes, QIODevice::WriteOnly) << top << left << moves << lines;
        return bytes;
    }
    static CopiedFormulas from(const QMimeData &data)
    {
        CopiedFormulas copied;
        QDataStream stream(data.data(QLatin1String(kType)));
        stream >> copied.top >> copied.left >> copied.moves >> copied.lines;
        return copied;
    }
    /// In place of their values, where they can be worked out.
    void putInto(QVector<QStringList> &values, const Range &target, const Workbook &book) const
    {
        for (int i = 0; i < values.size() && !lines.isEmpty(); ++i) {
            for (int k = 0; k < values[i].size(); ++k) {
                const int row = i % lines.size(), column = k % std::max(1, lines[row].size());
                const QString own = lines[row].value(column);
                const QString formula = moves ? own : copiedFormula(own, target.top + i - top - row, target.left + k - left - column);
                if (!own.isEmpty() && calculated(formula, target.sheet, book))
                    values[i][k] = QLatin1Char('=') + formula;
            }
        }
    }
};

class SheetView final : public QTableView {
public:
    using QTableView::QTableView;
    SheetModel *sheet() const { return static_cast<SheetModel *>(model()); }
    /// By an input method over the current cell, as far as it has come.
    QString composed() const { return m_composed + m_composing; }
    /// Null cells where nothing is selected.
    Range selected() const
    {
        Range range;
        range.sheet = sheet()->range().sheet;
        const QModelIndexList cells = selectionModel()->selectedIndexes();
        for (const QModelIndex &index : cells) {
            const bool isFirst = range.isEmpty();
            range.top = isFirst ? index.row() : std::min(range.top, index.row());
            range.left = isFirst ? index.column() : std::min(range.left, index.column());
            range.bottom = std::max(range.bottom, index.row());
            range.right = std::max(range.right, index.column());
        }
        return range;
    }
    /// Slides get what is seen here, other sheets the values, and cells the formulas, which ask for what lies around them unless they move.
    void copy(bool moves = false) const
    {
        Range range = selected();
        if (range.isEmpty())
            return;
        // The empty cells behind the last ones, of which the sheet has hundreds, would cover other people's figures.
        range.bottom = std::clamp(sheet()->book().rowCount(range.sheet) - 1, range.top, range.bottom);
        range.right = std::clamp(sheet()->book().columnCount(range.sheet) - 1, range.left, range.right);
        QStringList lines, shownLines;
        CopiedFormulas formulas { range.top, range.left, moves, {} };
        for (int row = range.top; row <= range.bottom; ++row) {
            QStringList line, shown, own;
            for (int column = range.left; column <= range.right; ++column) {
                const Cell &cell = sheet()->book().cell(range.sheet, row, column);
                line.append(sheet()->valueAt(row, column));
                shown.append(sheet()->book().shownText(cell));
                own.append(cell.formula);
            }
            lines.append(line.join(QLatin1Char('\t')));
            shownLines.append(shown.join(QLatin1Char('\t')));
            formulas.lines.append(own);
        }
        auto *data = new QMimeData;
        data->setText(lines.join(QLatin1Char('\n')));
        data->setData(QLatin1String(kShownCells), shownLines.join(QLatin1Char('\n')).toUtf8());
        data->setData(QLatin1String(CopiedFormulas::kType), formulas.toBytes());
        QApplication::clipboard()->setMimeData(data);
    }
    void clear()
    {
        const Range range = selected();
        if (range.isEmpty())
            return;
        QStringList line;
        for (int i = 0; i < range.columns(); ++i)
            line.append(QString());
        sheet()->write(QVector<QStringList>(range.rows(), line), range.top, range.left);
    }
    void paste()
    {
        constexpr int MostPasted = 400000; // each quarter of an hour of a year, for ten meters
        const QMimeData *copied = QApplication::clipboard()->mimeData();
        const Range range = selected();
        QVector<QStringList> lines = copied && !range.isEmpty() ? cellTextsIn(copied) : QVector<QStringList>();
        if (const QVector<QStringList> separated = lines.isEmpty() ? lines : cellsInCsv(copied->text()); !separated.isEmpty())
            lines = separated;
        int count = 0, rows = 0;
        while (rows < lines.size() && count <= MostPasted)
            count += lines[rows++].size();
        lines.resize(rows);
        if (lines.isEmpty())
            return;
        // One cell fills all that are selected, and so does one row or column; whole rows and columns are only where it begins.
        const bool isOneWide = std::all_of(lines.begin(), lines.end(), [](const QStringList &line) { return line.size() == 1; });
        const int down = lines.size() == 1 && range.bottom + 1 < sheet()->rowCount() ? range.rows() : 1,
                  right = isOneWide && range.right + 1 < sheet()->columnCount() ? range.columns() : 1;
        QVector<QStringList> exact = exactNumbers(htmlIn(copied), lines);
        for (QVector<QStringList> *block : { &lines, &exact }) {
            for (int i = 1; i < down && !block->isEmpty(); ++i)
                block->append(block->first());
            for (QStringList &line : *block) {
                for (int i = 1; i < right; ++i)
                    line.append(line.first());
            }
        }
        // What ends early ends in empty cells: old figures don't stand behind a new heading.
        const auto isShorter = [](const QStringList &a, const QStringList &b) { return a.size() < b.size(); };
        const int width = std::max_element(lines.begin(), lines.end(), isShorter)->size();
        for (QStringList &line : lines) {
            while (line.size() < width)
                line.append(QString());
        }
        const CopiedFormulas formulas = CopiedFormulas::from(*copied);
        if (formulas.lines.isEmpty() && range.top == sheet()->range().top && range.left == sheet()->range().left)
            joinHeadings(lines, exact);
        formulas.putInto(lines, range, sheet()->book());
        sheet()->write(lines, range.top, range.left, exact, formulas.moves ? std::exchange(m_cut, {}) : Range());
    }

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        IKTextTransactionTool *history = charts::historyOf(sheet()->chart());
        if (event->matches(QKeySequence::Copy))
            copy();
        else if (event->matches(QKeySequence::Cut))
            copy(true), clear(), m_cut = selected();
        else if (event->matches(QKeySequence::Paste))
            paste();
        else if (history && event->matches(QKeySequence::Undo))
            history->Undo(0, 1);
        else if (history && isRedoKey(event))
            history->Redo(0, 1);
        else if (event->key() == Qt::Key_Delete || event->key() == Qt::Key_Backspace)
            clear();
        else if ((event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter) && currentIndex().isValid() && state() != EditingState)
            goDownFrom(currentIndex());
        else
            QTableView::keyPressEvent(event);
    }
    /// An editor that opens takes the keys, at which input methods forget what they have begun: it comes when all is there.
    void inputMethodEvent(QInputMethodEvent *event) override
    {
        m_composed += event->commitString();
        m_composing = event->preeditString();
        viewport()->update();
        if (m_composed.isEmpty() || !m_composing.isEmpty())
            return;
        QInputMethodEvent typed;
        typed.setCommitString(std::exchange(m_composed, {}));
        edit(currentIndex());
        if (QWidget *editor = indexWidget(currentIndex()))
            QCoreApplication::sendEvent(editor, &typed);
    }
    void closeEditor(QWidget *editor, QAbstractItemDelegate::EndEditHint hint) override
    {
        const QModelIndex at = currentIndex();
        QTableView::closeEditor(editor, hint);
        if (hint == QAbstractItemDelegate::SubmitModelCache && at.isValid())
            goDownFrom(at);
    }
    QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers keys) override
    {
        if (action != MoveNext)
            m_firstColumn = -1;
        else if (m_firstColumn < 0)
            m_firstColumn = currentIndex().column();
        if (keys & Qt::ControlModifier) {
            switch (action) {
            case MoveUp: return endOfBlock(-1, 0);
            case MoveDown: return endOfBlock(1, 0);
            case MoveLeft: return endOfBlock(0, -1);
            case MoveRight: return endOfBlock(0, 1);
            case MoveEnd: {
                const QString name = sheet()->range().sheet;
                return model()->index(std::max(0, sheet()->book().rowCount(name) - 1), std::max(0, sheet()->book().columnCount(name) - 1));
            }
            default: break;
            }
        }
        return QTableView::moveCursor(action, keys);
    }
    /// Ctrl goes further, and selects as without it.
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex &index, const QEvent *event) const override
    {
        if (!event || event->type() != QEvent::KeyPress || !(static_cast<const QKeyEvent *>(event)->modifiers() & Qt::ControlModifier))
            return QTableView::selectionCommand(index, event);
        return static_cast<const QKeyEvent *>(event)->modifiers() & Qt::ShiftModifier ? QItemSelectionModel::SelectCurrent : QItemSelectionModel::ClearAndSelect;
    }
    void mousePressEvent(QMouseEvent *event) override
    {
        endComposing();
        m_firstColumn = -1;
        QTableView::mousePressEvent(event);
    }

private:
    /// As in other sheets: the last filled cell on the way, or the next one behind empty ones.
    QModelIndex endOfBlock(int down, int right) const
    {
        const auto isFilled = [](const QModelIndex &cell) { return !cell.data(Qt::EditRole).toString().isEmpty(); };
        const auto next = [&](const QModelIndex &cell) { return model()->index(cell.row() + down, cell.column() + right); };
        QModelIndex at = currentIndex();
        const bool isInside = isFilled(at) && isFilled(next(at));
        while (next(at).isValid()) {
            if (isInside && !isFilled(next(at)))
                break;
            at = next(at);
            if (!isInside && isFilled(at))
                break;
        }
        return at;
    }
    /// As in other sheets, Enter goes down, to where the row began that was filled with Tab.
    void goDownFrom(const QModelIndex &at)
    {
        const int column = m_firstColumn < 0 ? at.column() : std::exchange(m_firstColumn, -1);
        setCurrentIndex(model()->index(std::min(at.row() + 1, model()->rowCount() - 1), column));
    }
    void endComposing()
    {
        if (composed().isEmpty())
            return;
        QGuiApplication::inputMethod()->commit();
        if (composed().isEmpty())
            return;
        QInputMethodEvent rest; // some methods don't answer
        rest.setCommitString(m_composing);
        inputMethodEvent(&rest);
        QGuiApplication::inputMethod()->reset();
    }
    void endTyping()
    {
        if (isPressedIn(this))
            return;
        endComposing();
        if (QWidget *editor = indexWidget(currentIndex())) {
            commitData(editor);
            closeEditor(editor, QAbstractItemDelegate::NoHint);
        }
    }
    int m_firstColumn = -1; ///< where tabbing through a row began
    QString m_composed, m_composing; ///< what stays, and what may still change
    const TypingPlace m_typing { [this] { endTyping(); } };
    Range m_cut; ///< until it is pasted
};

/// The tints of cells, which the program's style leaves out, and what is being composed over one.
class CellPainter final : public QStyledItemDelegate {
public:
    explicit CellPainter(SheetView *view)
        : QStyledItemDelegate(view)
        , m_view(view)
    {
    }
    void paint(QPainter *painter, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        painter->fillRect(option.rect, index.data(Qt::BackgroundRole).value<QColor>());
        QStyledItemDelegate::paint(painter, option, index);
    }
    QWidget *createEditor(QWidget *parent, const QStyleOptionViewItem &option, const QModelIndex &index) const override
    {
        QWidget *editor = QStyledItemDelegate::createEditor(parent, option, index);
        if (editor)
            editor->setAutoFillBackground(true); // covers the old value
        return editor;
    }
    /// Cells get other colours or values meanwhile. What is typed stays.
    void setEditorData(QWidget *editor, const QModelIndex &index) const override
    {
        const auto *field = qobject_cast<const QLineEdit *>(editor);
        if (!field || !field->isModified())
            QStyledItemDelegate::setEditorData(editor, index);
    }

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        if (index == m_view->currentIndex() && !m_view->composed().isEmpty())
            option->text = m_view->composed();
        if (txIsReadToLeft(option->text))
            option->direction = Qt::RightToLeft;
    }

private:
    const SheetView *const m_view;
};

class KxChartDataDlg final : public KxStyleDialog {
public:
    KxChartDataDlg(QWidget *parent, KCTChartLayer *chart)
        : KxStyleDialog(parent)
        , m_view(new SheetView(this))
        , m_model(new SheetModel(chart, this))
        , m_rows(nullptr)
        , m_notice(new QLabel(this))
    {
        setWindowTitle(words("Chart Data"));
        setWndClassName(this, "KxChartDataDlg");
        setAttribute(Qt::WA_DeleteOnClose);
        m_view->setModel(m_model);
        m_view->setItemDelegate(new CellPainter(m_view));
        // Beside the chart's own figures stand means and deviations, which have many digits.
        m_view->horizontalHeader()->setDefaultSectionSize(m_view->fontMetrics().horizontalAdvance(QStringLiteral("-0.0000000000")) + qRound(KQIVStyle::dpiScaled(12)));
        m_view->verticalHeader()->setDefaultSectionSize(qRound(KQIVStyle::dpiScaled(22)));
        // Wherever people went meanwhile, the result that they are asked for belongs into that cell.
        m_model->refused = [this](const QModelIndex &cell, const QString &formula) {
            QTimer::singleShot(0, this, [this, cell = QPersistentModelIndex(cell), formula] {
                KxApplication::messageBox(withNames(words("“%1” can't be worked out here. Type its result instead."), { formula }), BoxInformation);
                m_view->setCurrentIndex(cell);
            });
        };
        m_view->setEditTriggers(QAbstractItemView::AnyKeyPressed | QAbstractItemView::DoubleClicked | QAbstractItemView::EditKeyPressed);
        auto *bar = new QToolBar(this);
        const auto add = [&](const char *text, auto &&run) {
            QAction *action = bar->addAction(words(text));
            connect(action, &QAction::triggered, this, run);
            bar->widgetForAction(action)->setFocusPolicy(Qt::TabFocus);
            return action;
        };
        // Tab goes from cell to cell.
        connect(new QShortcut(Qt::Key_F6, this), &QShortcut::activated, this, [this, bar] {
            QWidget *next = bar->isAncestorOf(focusWidget()) ? m_view : bar->widgetForAction(bar->actions().first());
            next->setFocus(Qt::ShortcutFocusReason);
        });
        add("Use Selected Cells", [this] {
            std::set<int> rows, columns;
            for (const QItemSelectionRange &block : m_view->selectionModel()->selection()) {
                const Range range = m_model->filled({ m_model->range().sheet, block.top(), block.left(), block.bottom(), block.right() });
                for (int row = range.top; row <= range.bottom; ++row)
                    rows.insert(row);
                for (int column = range.left; column <= range.right; ++column)
                    columns.insert(column);
            }
            if (rows.size() * columns.size() > 1)
                m_model->showOnly(rows, columns);
        })->setToolTip(words("The chart shows the selected cells"));
        m_rows = add("Series in Rows", [this] { m_model->turn(); });
        m_rows->setCheckable(true);
        m_errors = { add("Use as Plus Values", [this] { m_model->useForErrors("c:plus", m_view->selected()); }),
            add("Use as Minus Values", [this] { m_model->useForErrors("c:minus", m_view->selected()); }) };
        for (QAction *action : m_errors)
            action->setToolTip(words("The selected cells tell how far the error bars reach"));
        m_names = add("Use as Labels", [this] { m_model->useForLabels(m_view->selected()); });
        m_names->setToolTip(words("The selected cells name the points"));
        m_sheets = new KComboBoxEx;
        m_sheetChoice = bar->addWidget(m_sheets);
        connect(m_sheets, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { m_model->showSheet(m_sheets->itemText(index)); });
        bar->addSeparator();
        add("Insert Row", [this] { shift(1, true); });
        add("Insert Column", [this] { shift(1, false); });
        add("Delete Rows", [this] { shift(-1, true); });
        add("Delete Columns", [this] { shift(-1, false); });
        auto *all = new QVBoxLayout(this);
        all->addWidget(bar);
        all->addWidget(m_view, 1);
        all->addWidget(m_notice);
        m_notice->setWordWrap(true);
        m_notice->hide();
        resize(qRound(KQIVStyle::dpiScaled(760)), qRound(KQIVStyle::dpiScaled(260)));
        m_view->setCurrentIndex(m_model->index(std::max(0, m_model->range().top), std::max(0, m_model->range().left)));
        connect(m_model, &QAbstractItemModel::dataChanged, this, [this] {
            m_rows->setChecked(!m_model->inColumns());
            hideLines(); // those that come back have a width then
            widenColumns();
            offerSheets();
            tellWhatIsOdd();
        });
        m_rows->setChecked(!m_model->inColumns());
        hideLines();
        widenColumns();
        offerSheets();
        tellWhatIsOdd();
        offerUses();
        // Undoing, and whoever deletes the chart, tell nobody outside of the document.
        constexpr int Interval = 200;
        auto *timer = new QTimer(this);
        connect(timer, &QTimer::timeout, this, &KxChartDataDlg::follow);
        timer->start(Interval);
        saveByKeys(this, [this] { return documentOf(m_model->chart()); });
    }
    void setChart(KCTChartLayer *chart) { m_model->setChart(chart); }

private:
    /// It holds the cells of the chart that people chose last, and steps aside while they see another page: what they type would
    /// change a chart that isn't there.
    void follow()
    {
        // A chart may be on its way to another place.
        if (KCTChartLayer *chosen = QGuiApplication::mouseButtons() ? nullptr : charts::withCells())
            setChart(chosen);
        if (!m_model->refresh())
            return void(close());
        m_model->markSeries(m_model->chart()->selectedElement().series);
        offerUses();
        if (zbase::queryInterface<vynoldapi::SlideShowView>(selection::view()))
            return; // a show beside the editor turns its own pages
        const bool isWanted = getSlideBase(m_model->chart()) == selection::page().get();
        if (isWanted == isVisible())
            return;
        QWidget *active = QApplication::activeWindow();
        setVisible(isWanted);
        if (active && active != this)
            active->activateWindow(); // some desktops give the keys to whatever comes up
    }
    void offerUses()
    {
        for (QAction *action : m_errors)
            action->setVisible(m_model->chart()->selectedElement().part == Part::ErrorBars);
        m_names->setVisible(m_model->chart()->selectedElement().part == Part::Labels);
    }
    /// Names of series and categories are read in whole, unless they are very long.
    void widenColumns()
    {
        constexpr int Most = 100; // each looks through a thousand cells
        const int widest = qRound(KQIVStyle::dpiScaled(220));
        const Range shown = m_model->range();
        for (int column = std::max(0, shown.left); column <= std::min(shown.right, shown.left + Most); ++column) {
            const int before = m_view->columnWidth(column);
            m_view->resizeColumnToContents(column);
            m_view->setColumnWidth(column, std::max(before, std::min(m_view->columnWidth(column), widest)));
        }
    }
    void offerSheets()
    {
        const QStringList names = m_model->book().sheetNames();
        QStringList known;
        for (int i = 0; i < m_sheets->count(); ++i)
            known.append(m_sheets->itemText(i));
        if (known != names) {
            m_sheets->clear();
            m_sheets->addItems(names);
        }
        m_sheets->setCurrentIndex(names.indexOf(m_model->range().sheet));
        m_sheetChoice->setVisible(names.size() > 1);
    }
    /// Figures that differ from what people typed.
    void tellWhatIsOdd()
    {
        QStringList lines;
        const auto tell = [&lines](const char *text, const QStringList &places) {
            constexpr int MostNamed = 10;
            if (!places.isEmpty())
                lines.append(words(text).arg(places.mid(0, MostNamed).join(QLatin1String(", ")) + (places.size() > MostNamed ? QStringLiteral(", …") : QString())));
        };
        tell("These cells may show old figures, as formulas can't be worked out here: %1", m_model->book().outdatedCells(m_model->range().sheet));
        tell("These cells hold no numbers, so the chart has gaps there: %1", m_model->notNumbers());
        if (!m_model->canChangeCells())
            lines.append(words("This sheet is too long to be changed here."));
        else if (!m_model->canMoveCells())
            lines.append(words("Another sheet is too long, so rows and columns can't be inserted or deleted here."));
        if (m_model->isOtherThanChart())
            lines.append(words("The chart shows other figures than these cells, until you change one of them."));
        m_notice->setText(lines.join(QLatin1Char('\n')));
        m_notice->setVisible(!lines.isEmpty());
    }
    /// As others see the sheet. What is typed there would not reach the chart.
    void hideLines()
    {
        const Workbook &book = m_model->book();
        const QString sheet = m_model->range().sheet;
        for (int row = 0; row < m_model->rowCount(); ++row) {
            if (const bool isHidden = book.isHidden(sheet, row, -1); isHidden != m_view->isRowHidden(row))
                m_view->setRowHidden(row, isHidden);
        }
        for (int column = 0; column < m_model->columnCount(); ++column) {
            if (const bool isHidden = book.isHidden(sheet, -1, column); isHidden != m_view->isColumnHidden(column))
                m_view->setColumnHidden(column, isHidden);
        }
    }
    void shift(int way, bool rows)
    {
        const Range range = m_view->selected();
        if (!range.isEmpty())
            m_model->shift(rows ? range.top : range.left, way * (rows ? range.rows() : range.columns()), rows);
    }

    SheetView *m_view;
    SheetModel *m_model;
    QAction *m_rows, *m_names, *m_sheetChoice;
    KComboBoxEx *m_sheets;
    QLabel *m_notice;
    QList<QAction *> m_errors;
};

}

/// People want to see how it changes. size: with the window's frame.
static QPoint placeBesideChart(const QSize &size, const QWidget *view)
{
    const AbstractVisual *chart = charts::active()->getVisual();
    const int gap = qRound(KQIVStyle::dpiScaled(12)); // for its handles
    const QRect place = chart->calcTransFromCurrent2Device().mapRect(chart->rect()).toAlignedRect().adjusted(0, -gap, 0, gap);
    return KPopupWidget::placeBeside({ view->mapToGlobal(place.topLeft()), place.size() }, size);
}

void registerChartData()
{
    charts::Windows windows;
    windows.editData = [](KCTChartLayer *chart) {
        static QPointer<KxChartDataDlg> shown;
        KxMainWindow *window = KxApplication::currentMainWindow();
        if (shown && shown->parentWidget() == window) {
            shown->setChart(chart);
        } else {
            delete shown;
            shown = new KxChartDataDlg(window, chart);
            if (window && window->currentView() && charts::active())
                shown->move(placeBesideChart(shown->size() + window->frameGeometry().size() - window->size(), window->currentView()));
        }
        shown->show();
        shown->raise();
        shown->activateWindow();
    };
    charts::setWindows(windows);
}
