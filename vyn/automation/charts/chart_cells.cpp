// The cells behind a chart. What scripts write there shows in the chart at once.
#include "vyn/automation/charts/chart_object.h"

#include "core/base/list_place.h"
#include "core/chart/late_cells.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/automation/shapes/media/links.h"

using namespace chart;

namespace {

/// Cells of a linked workbook are changed there: some of the chart's own would end its link. Once it is gone, the chart has nothing else.
bool mayChange(const KCTChartLayer &chart)
{
    // One yes is enough. A chart is refused just when it has no workbook of its own, names a
    // linked file and that link still holds.
    return chart.hasWorkbook() || chart.linkedFile().isEmpty() || links::isLost(chart.frame());
}
/// Charts of other programs may lack cells; they get some with the first change, and `root` then means these.
Workbook bookOf(const KCTChartLayer &chart, Node &root)
{
    // workbook() may give null, and then makeWorkbook() writes into `root`. So pass a tree that
    // may be changed: a clone for reading, or the tree inside an edit() for writing.
    const auto book = chart.workbook();
    return book ? *book : makeWorkbook(root);
}
void giveWorkbook(KCTChartLayer *chart)
{
    Workbook book;
    // The comma operator fills `book` first and then returns S_OK as the result of the edit. The
    // workbook is set on the chart only after the tree was changed with success, so the two can't
    // part when the edit fails.
    if (SUCCEEDED(chart->edit([&book](Node &root) { return book = makeWorkbook(root), S_OK; })))
        chart->setWorkbook(book);
}
Workbook bookOf(const KCTChartLayer &chart)
{
    // Reading works on a throwaway clone. A chart without cells gets a workbook for this one
    // answer, and the chart itself stays as it was.
    return bookOf(chart, *chart.shown().clone());
}

// A block of cells on one sheet, with both corners included and rows and columns counted from 0.
// It keeps no values: each read asks the chart's workbook again, and each write goes through
// write() and filled().
class KVynChartCells : public KWholeChartObject<vynoldapi::ChartCells> {
    Z_MAP_BEGIN(KVynChartCells)
    Z_ITEM(vynoldapi::ChartCells)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    const char *apiName() const override { return "ChartCells"; }
    void setRange(const Range &cells) { m_cells = cells; }
    const Range &range() const { return m_cells; }

    HRESULT get_Value(VARIANT *result) override
    {
        if (const HRESULT hr = reach(); FAILED(hr))
            return hr;
        const Workbook book = bookOf(*chart());
        std::vector<KVariant> values;
        // Row after row into one flat list, the same order in which filled() reads. For A1:C2 the
        // value of B2 comes fifth. Cells that are neither number nor text still add an empty
        // value, so later ones keep their places.
        for (int row = m_cells.top; row <= m_cells.bottom; ++row) {
            for (int column = m_cells.left; column <= m_cells.right; ++column) {
                const Cell &cell = book.cell(m_cells.sheet, row, column);
                values.push_back(cell.kind == Cell::Number ? KVariant(cell.number) : cell.kind == Cell::Text ? KVariant(cell.text) : KVariant());
            }
        }
        return giveVariant(result, values.size() == 1 ? values[0] : arrayOf(values));
    }
    /// One value goes into all cells; of a shorter array the rest becomes empty. Rows may be arrays of their own.
    HRESULT put_Value(VARIANT value) override
    {
        if (const HRESULT hr = reach(); FAILED(hr))
            return hr;
        // The single value is repeated once per cell, because filled() would empty the cells that
        // the list doesn't reach.
        if (!(value.vt & VT_ARRAY))
            return write("Value", "put_Value", QVector<KVariant>(m_cells.count(), KVariant(value)), value);
        QVector<KVariant> values;
        for (const KVariant &element : elementsOf(value)) {
            // An inner array is cut or padded to the width of the range, so that the next one
            // starts in the first column again. With three columns {1, 2} becomes 1, 2, empty, and
            // {1, 2, 3, 4} loses its 4.
            QVector<KVariant> row = elementsOf(element);
            if (element.vt & VT_ARRAY)
                row.resize(m_cells.columns());
            else
                row.append(element);
            values += row;
        }
        return write("Value", "put_Value", values, value);
    }
    // Address and count read no cell, so they skip reach() and also answer for ranges whose values
    // are refused.
    HRESULT get_Address(BSTR *result) override { return chart() ? answer(result, m_cells.toFormula()) : E_ACCESSDENIED; }
    HRESULT get_Count(int32_t *result) override { return chart() ? answer(result, m_cells.count()) : E_ACCESSDENIED; }
    HRESULT ClearContents() override
    {
        const HRESULT hr = reach();
        // An empty list is shorter than any range, so filled() writes an empty cell everywhere.
        return FAILED(hr) ? hr : write("ClearContents", "ClearContents", {});
    }

private:
    /// Some charts name a whole sheet, whose values no memory holds.
    HRESULT reach() const
    {
        constexpr int MostCells = 2000000;
        return !chart() ? E_ACCESSDENIED : m_cells.count() > MostCells ? E_INVALIDARG : S_OK;
    }
    /// recorded: as macros know the member.
    template <class... Arguments>
    HRESULT write(const char *name, const char *recorded, const QVector<KVariant> &values, const Arguments &...arguments)
    {
        // Checked before the call begins, so a refused change doesn't give the chart a workbook
        // either.
        if (!chart() || !mayChange(*chart()))
            return E_ACCESSDENIED;
        const ApiMember member { apiName(), recorded, QLatin1String("ChartCells.") + QLatin1String(name) };
        return apiCall(
            this, documentOf(chart()), member,
            [&] {
                // Done inside the call, so that the new workbook and the new values belong to one
                // step. It has to come before changeCells(), which works on the chart's cells.
                if (!chart()->hasWorkbook())
                    giveWorkbook(chart());
                return chart()->changeCells([&](const LateCells &now) { return filled(now, values); });
            },
            arguments...);
    }
    /// Null when a formula can't be worked out.
    std::shared_ptr<const LateCells> filled(const LateCells &now, const QVector<KVariant> &given) const
    {
        std::vector<LateCells::Value> values, formulas;
        for (int i = 0; i < m_cells.count(); ++i) {
            const VariantArg value(i < given.size() ? given[i] : KVariant());
            const QString text = value.isText() ? KVariant(value.value()).toQString() : QString();
            // Place i counts along the rows. In a range of three columns from B2 (row 1, column
            // 1), i = 4 gives row 1 + 1 and column 1 + 1, which is C3.
            const int row = m_cells.top + i / m_cells.columns(), column = m_cells.left + i % m_cells.columns();
            // Lines of a file bring amounts as texts.
            bool isAmount = false;
            // QString reads numbers the C way whatever the user's language: "12.5" is an amount,
            // "12,5" stays a text.
            const double amount = text.toDouble(&isAmount);
            Cell cell;
            // A lone "=" is no formula and goes in as a text. Formulas are stored without their
            // sign.
            if (text.size() > 1 && text.startsWith(QLatin1Char('='))) {
                formulas.push_back({ m_cells.sheet, row, column, {}, false, text.mid(1) });
                continue;
            }
            // Texts in the first row or column stay texts even if they look like amounts: "2019"
            // in A3 is kept as written, in B3 it becomes the number 2019. Values that come as real
            // numbers are numbers there too.
            if (isAmount && row && column)
                cell = { Cell::Number, amount, {}, 0, {} };
            else if (!text.isEmpty())
                cell = { Cell::Text, 0, text, 0, {} };
            else if (!value.isText() && !value.isMissing())
                cell = { Cell::Number, value.toDouble(), {}, 0, {} };
            // The number alone no longer tells a date from an amount, so that goes along. Empty
            // texts and missing values arrive here with an untouched cell, which clears the place.
            values.push_back({ m_cells.sheet, row, column, cell, value.value().vt == VT_DATE, {} });
        }
        values.insert(values.end(), formulas.begin(), formulas.end()); // they may ask for these
        return now.with(values);
    }
    Range m_cells;
};

class ChartList : public KWholeChartObject<vynoldapi::ChartList> {
    Z_MAP_BEGIN(ChartList)
    Z_ITEM(vynoldapi::ChartList)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    const char *apiName() const override { return "ChartList"; }
    HRESULT get_Range(vynoldapi::ChartCells **result) override
    {
        const std::unique_ptr<Node> root = element() ? chart()->shown().clone() : nullptr;
        // Called for its effect on the clone: a chart without cells gets them there, and
        // sourceRange() can then find a range. The workbook itself isn't needed.
        if (root)
            bookOf(*chart(), *root);
        const Range shown = root ? sourceRange(*root) : Range();
        if (!result || shown.isEmpty())
            return result ? E_ACCESSDENIED : E_INVALIDARG;
        KVynChartCells *cells = nullptr;
        const HRESULT hr = createChartObject<KVynChartCells>(&cells, static_cast<IKCoreObject *>(this), chart(), part());
        cells->setRange(shown);
        *result = cells;
        return hr;
    }
    HRESULT Resize(vynoldapi::ChartCells *range) override
    {
        // Takes ranges made by this code alone, since the interface doesn't tell the sheet and
        // corners. Null fails the cast as well.
        const auto *cells = dynamic_cast<KVynChartCells *>(range);
        if (!cells)
            return E_INVALIDARG;
        if (!chart() || !mayChange(*chart()))
            return E_ACCESSDENIED;
        return apiCall(
            this, documentOf(chart()), { apiName(), "put_Resize", QStringLiteral("ChartList.Resize") },
            [&] {
                if (!chart()->hasWorkbook())
                    giveWorkbook(chart());
                return chart()->edit([&](Node &root) {
                    // Choosing the same range again would rebuild the series for nothing, so it
                    // counts as done.
                    if (cells->range() != sourceRange(root))
                        chooseSource(root, bookOf(*chart(), root), cells->range());
                    return S_OK;
                });
            },
            static_cast<IKCoreObject *>(range));
    }
};

class KVynChartWorksheet : public KWholeChartObject<vynoldapi::ChartWorksheet> {
    Z_MAP_BEGIN(KVynChartWorksheet)
    Z_ITEM(vynoldapi::ChartWorksheet)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    const char *apiName() const override { return "ChartWorksheet"; }
    void setName(const QString &name) { m_name = name; }

    HRESULT get_Name(BSTR *result) override { return chart() ? answer(result, m_name) : E_ACCESSDENIED; }
    HRESULT Range(BSTR cells, vynoldapi::ChartCells **result) override
    {
        chart::Range range = chart::Range::parse(QStringLiteral("Sheet!") + bstrToQString(cells));
        range.sheet = m_name;
        return give(range, result);
    }
    HRESULT Cells(int32_t row, int32_t column, vynoldapi::ChartCells **result) override { return give({ m_name, listPlace(row), listPlace(column), listPlace(row), listPlace(column) }, result); }

    HRESULT ListObjects(VARIANT, vynoldapi::ChartList **result) override { return chart() ? createChartObject<ChartList>(result, static_cast<IKCoreObject *>(this), chart(), part()) : E_ACCESSDENIED; }

private:
    HRESULT give(const chart::Range &cells, vynoldapi::ChartCells **result)
    {
        if (!chart())
            return E_ACCESSDENIED;
        // Places count from 0, so a bottom equal to MostRows is already one row too far.
        if (cells.isEmpty() || cells.top < 0 || cells.left < 0 || cells.bottom >= Workbook::MostRows || cells.right >= Workbook::MostColumns)
            return E_INVALIDARG;
        KVynChartCells *object = nullptr;
        const HRESULT hr = createChartObject<KVynChartCells>(&object, static_cast<IKCoreObject *>(this), chart(), part());
        object->setRange(cells);
        *result = object;
        return hr;
    }
    QString m_name;
};

class KVynChartWorkbook : public KWholeChartObject<vynoldapi::ChartWorkbook> {
    Z_MAP_BEGIN(KVynChartWorkbook)
    Z_ITEM(vynoldapi::ChartWorkbook)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    const char *apiName() const override { return "ChartWorkbook"; }
    HRESULT Worksheets(VARIANT index, vynoldapi::ChartWorksheet **result) override
    {
        if (!chart())
            return E_ACCESSDENIED;
        const QStringList names = chart()->sheetNames();
        // A text is looked up by its exact name, and an unknown one gives -1. Numbers count from
        // 1, so 2 means names[1]; without an index it is the first sheet.
        const int number = VariantArg(index).isText() ? names.indexOf(KVariant(index).toQString()) : VariantArg(index).toLong(1) - 1;
        if (number < 0 || number >= names.size() || !result)
            return E_INVALIDARG;
        KVynChartWorksheet *sheet = nullptr;
        const HRESULT hr = createChartObject<KVynChartWorksheet>(&sheet, static_cast<IKCoreObject *>(this), chart(), part());
        sheet->setName(names[number]);
        *result = sheet;
        return hr;
    }
    // There is no window or file to close here. Success lets scripts that close the book after use
    // go on.
    HRESULT Close(VARIANT) override { return chart() ? S_OK : E_ACCESSDENIED; }
};

}

HRESULT createChartWorkbook(IKCoreObject *parent, KCTChartLayer *chart, vynoldapi::ChartWorkbook **out)
{
    return createChartObject<KVynChartWorkbook>(out, parent, chart, PartRef { Part::ChartArea });
}
