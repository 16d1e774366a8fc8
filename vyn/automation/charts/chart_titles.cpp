// Titles, the legend and its entries.
#include "vyn/automation/charts/chart_object.h"

#include "core/base/list_place.h"
#include "core/chart/chart_layout.h"

using namespace chart;
using namespace oldapi;

namespace {

// Pairs the words of the file with the numbers that scripts use. The legend's position is both
// read and written through this table, so a new side needs an entry only here.
constexpr ChartWord kSides[] = { { "r", -4152 }, { "b", -4107 }, { "l", -4131 }, { "t", -4160 }, { "tr", 2 } };

/// Of the chart or of an axis.
template <class I> class TitleObject : public KChartPart<I> {
public:
    // Where the script gives no numbers, start falls back to 1 and length to -1.
    HRESULT get_Characters(VARIANT start, VARIANT length, ZavChartCharacters **result) override
    {
        return this->element() ? VynChartShapeTreeApiFactory::CreateChartCharacters(this, this->chart(), this->part(), VariantArg(start).toLong(1), VariantArg(length).toLong(-1), result) : E_ACCESSDENIED;
    }
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, this->chart(), this->part(), result); }
    HRESULT get_Text(BSTR *result) override { return this->element() ? answer(result, wordsForScripts(this->chart(), this->part())) : E_ACCESSDENIED; }
    HRESULT put_Text(BSTR value) override
    {
        const QString text = bstrToQString(value);
        return this->change("Text", value, [&](Node &, Node &root) { return changeWords(root, this->chart(), this->part(), text); });
    }
    // Caption is a second name for the text. The call goes to the virtual get_Text, so the caption
    // of an axis title is shortened in the same way as its text.
    HRESULT get_Caption(BSTR *result) override { return get_Text(result); }
    HRESULT put_Caption(BSTR value) override { return put_Text(value); }
    CHART_FORMULAS
    CHART_TURN
    CHART_SHADOW
    HRESULT get_IncludeInLayout(VARIANT_BOOL *result) override
    {
        // The file keeps the opposite of what scripts ask: a title that overlays the plot isn't
        // included in the layout. Reading and writing both have to turn the flag round.
        return this->read(result, [](const Node &title) { return title.flag("c:overlay") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_IncludeInLayout(VARIANT_BOOL value) override { return this->writeFlag("IncludeInLayout", "c:overlay", value ? VARIANT_FALSE : VARIANT_TRUE); }
    HRESULT get_Position(int32_t *result) override
    {
        // Tells only whether a manual layout is present, not where the title lies.
        return this->read(result, [](const Node &title) { return title.find("c:layout/c:manualLayout") ? int32_t(PlacedByHand) : int32_t(PlacedByItself); });
    }
    HRESULT put_Position(int32_t value) override
    {
        return this->change("Position", value, [&](Node &title, Node &) { return placePart(title, this->chart(), this->part(), value); });
    }
};

class KVynChartTitle : public TitleObject<vynoldapi::ChartTitle> {
    CHART_INTERFACES(KVynChartTitle, ChartTitle)
};
class KVynAxisTitle : public TitleObject<vynoldapi::AxisTitle> {
    CHART_INTERFACES(KVynAxisTitle, AxisTitle)
    HRESULT get_Text(BSTR *result) override
    {
        // A single carriage return at the end is cut off for axis titles alone: "Sales\r" gives
        // "Sales", and of two only the last goes. The titles of charts and the labels of units
        // keep theirs.
        QString words = element() ? wordsForScripts(chart(), part()) : QString();
        if (words.endsWith(QLatin1Char('\r')))
            words.chop(1);
        return element() ? answer(result, words) : E_ACCESSDENIED;
    }
};
class KVynDisplayUnitLabel : public TitleObject<vynoldapi::DisplayUnitLabel> {
    CHART_INTERFACES(KVynDisplayUnitLabel, DisplayUnitLabel)
};

// ---------------------------------------------------------------------------------------------------------------- legend

class KVynLegendKey : public KChartPart<vynoldapi::LegendKey> {
    CHART_INTERFACES(KVynLegendKey, LegendKey)
    /// It stands for a series, which stays.
    HRESULT Delete(VARIANT *) override { return E_ACCESSDENIED; }
    CHART_SHADOW
};

PartRef partOf(const chart::LegendEntry &entry)
{
    // The last field, elsewhere the group, carries the number of the trendline here.
    // KVynLegendEntry tells by its sign whether the entry stands for a trendline or for a series
    // or point.
    return { Part::LegendEntry, entry.series->index, entry.point, 0, entry.trendline };
}

// Knows its entry by the series, point and trendline it stands for, not by its place in the
// legend. The methods find the entry again by comparing these.
class KVynLegendEntry : public KChartPart<vynoldapi::LegendEntry> {
    CHART_INTERFACES(KVynLegendEntry, LegendEntry)
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, chart(), part(), result); }
    // An entry for trendline 0 of series 1 leads to that trendline. Without a trendline the group
    // is negative, and the key leads to the series, together with the point that the entry names.
    HRESULT get_LegendKey(ZavLegendKey **result) override
    {
        // It looks like what it stands for.
        const PartRef named = part().group >= 0 ? PartRef { Part::Trendline, part().series, part().group } : PartRef { Part::Series, part().series, part().point };
        return element() ? createChartObject<KVynLegendKey>(result, static_cast<IKCoreObject *>(this), chart(), named) : E_ACCESSDENIED;
    }
    HRESULT get_EntryText(BSTR *result) override
    {
        const auto source = element() ? chart()->source() : nullptr;
        // Without a legend entry or a source the list is empty, and the loop falls through to the
        // refusal below.
        for (const chart::LegendEntry &entry : source ? legendEntries(*source) : std::vector<chart::LegendEntry>()) {
            if (partOf(entry) == part())
                return answer(result, entry.words);
        }
        return E_ACCESSDENIED;
    }
    /// The last one takes the legend along.
    HRESULT Delete(VARIANT *result) override
    {
        if (result)
            giveVariant(result, true);
        return change("Delete", [this](Node &, Node &root) {
            if (!removeElement(root, part()))
                return E_FAIL;
            // Entries that were taken out are still in the markup, marked with c:delete, and are
            // counted by that mark.
            const std::vector<Node *> said = root.find("c:chart/c:legend")->all("c:legendEntry");
            const auto hidden = std::count_if(said.begin(), said.end(), [](const Node *entry) { return entry->flag("c:delete"); });
            // legendEntries counts the hidden ones too, so the two numbers can be compared: with
            // three entries, taking out the third makes it 3 of 3, and the whole legend goes.
            if (size_t(hidden) >= legendEntries(*chart()->source()).size())
                setLegend(root, 0);
            return S_OK;
        });
    }
    // Turns the lasting number of a series in the file into its place among the shown ones, which
    // is what chartSeries takes.
    HRESULT get_EntrySeries(ZavSeries **result) override
    {
        IKCoreObject *series = nullptr;
        const auto all = element() ? seriesOf(chart()->shown()) : std::vector<Node *>();
        for (size_t i = 0; i < all.size(); ++i) {
            if (int(all[i]->number("c:idx")) == part().series) {
                // Places count from 1 here: a series with c:idx 4 that stands third is asked for
                // as 3, not as 4 or 5.
                const HRESULT hr = chartSeries(GetParent(), chart(), KVariant(int32_t(i + 1)), -1, &series);
                if (result)
                    *result = static_cast<ZavSeries *>(series);
                return hr;
            }
        }
        return E_ACCESSDENIED;
    }
};

/// With those that were taken out, so that numbers stay.
std::vector<PartRef> entriesOf(const KCTChartLayer *chart)
{
    std::vector<PartRef> entries;
    for (const chart::LegendEntry &entry : legendEntries(*chart->source()))
        entries.push_back(partOf(entry));
    return entries;
}

// Item serves scripts that ask by number, and makeItem gives the item at an index. Both end in
// entryAt, which reads the entries of the chart anew each time, so nothing here goes stale when
// the chart changes.
class KVynLegendEntries : public KChartObject<KMadeItems<vynoldapi::LegendEntries>> {
    CHART_INTERFACES(KVynLegendEntries, LegendEntries)
    HRESULT get_Count(int32_t *result) override { return read(result, [this](const Node &) { return int32_t(entriesOf(chart()).size()); }); }
    HRESULT Item(VARIANT index, ZavLegendEntry **result) override
    {
        KVynLegendEntry *entry = nullptr;
        // Entries have no names to be asked by, so anything but a number is refused. In that case,
        // as with a number out of range, entry is still null and the caller gets null.
        const HRESULT hr = VariantArg(index).isNumber() ? entryAt(listPlace(VariantArg(index).toLong()), &entry) : E_INVALIDARG;
        if (result)
            *result = entry;
        return hr;
    }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        KVynLegendEntry *entry = nullptr;
        const HRESULT hr = entryAt(index, &entry);
        *out = entry;
        return hr;
    }

private:
    HRESULT entryAt(int index, KVynLegendEntry **out)
    {
        // Once the legend is gone the list is empty, and each index is then refused as out of
        // range.
        const std::vector<PartRef> entries = element() ? entriesOf(chart()) : std::vector<PartRef>();
        // The sign is tested before the cast to size_t, which would turn -1 into a huge number.
        // With three entries 0 to 2 are valid. The new entry gets the legend as its parent, not
        // this collection.
        return index >= 0 && size_t(index) < entries.size() ? createChartObject<KVynLegendEntry>(out, GetParent(), chart(), entries[size_t(index)]) : E_INVALIDARG;
    }
};

class KVynLegend : public KChartPart<vynoldapi::Legend> {
    CHART_INTERFACES(KVynLegend, Legend)
    HRESULT Remove(VARIANT *result) override { return Delete(result); }
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, chart(), part(), result); }
    // Without an index the script gets the collection, with one it gets the single entry. A
    // missing result is reported as E_INVALIDARG even when there is no legend either.
    HRESULT LegendEntries(VARIANT index, IKCoreObject **result) override
    {
        zbase::tv_stdptr<KVynLegendEntries> entries;
        const HRESULT hr = element() ? createChartObject<KVynLegendEntries>(entries.put(), static_cast<IKCoreObject *>(this), chart(), part()) : E_ACCESSDENIED;
        if (FAILED(hr) || !result)
            return result ? hr : E_INVALIDARG;
        // The smart pointer gives up its own reference at the end of the method, so the caller
        // needs one more.
        if (isMissingVariant(index)) {
            *result = entries.get();
            (*result)->AddRef();
            return S_OK;
        }
        // Filled through a pointer of its own type first, since result takes a more general one.
        // It stays null if no such entry exists.
        ZavLegendEntry *entry = nullptr;
        const HRESULT found = entries->Item(index, &entry);
        *result = entry;
        return found;
    }
    HRESULT get_Position(ZavLegendPosition *result) override
    {
        // Stands for a legend that was moved by hand. It isn't among kSides, so it can be read but
        // not set.
        constexpr int Moved = -4161;
        // A manual layout comes before c:legendPos, because the side in the file no longer tells
        // where the legend is.
        if (element() && result && element()->find("c:layout/c:manualLayout"))
            return *result = ZavLegendPosition(Moved), S_OK;
        // A legend that names no side counts as standing on the right, which gives -4152.
        return readWord(result, "c:legendPos", kSides, "r");
    }
    HRESULT put_Position(ZavLegendPosition value) override
    {
        for (const ChartWord &side : kSides) {
            // The layout made by hand has to go along with the change, or get_Position would still
            // answer that the legend was moved. The comma makes S_OK the answer of the edit.
            if (side.number == int(value))
                return change("Position", value, [&](Node &legend, Node &) { return legend.remove("c:layout"), legend.set("c:legendPos", side.word), S_OK; });
        }
        return E_INVALIDARG;
    }
    CHART_SHADOW
    HRESULT get_IncludeInLayout(VARIANT_BOOL *result) override
    {
        return read(result, [](const Node &legend) { return legend.flag("c:overlay") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    // Turned round as for titles: included in the layout means that c:overlay is false.
    HRESULT put_IncludeInLayout(VARIANT_BOOL value) override { return writeFlag("IncludeInLayout", "c:overlay", value ? VARIANT_FALSE : VARIANT_TRUE); }
};

}

// The number of the axis alone names the title, so series and point are given as -1.
HRESULT VynChartShapeTreeApiFactory::CreateAxisTitle(IKCoreObject *parent, KCTChartLayer *chart, int64_t axis, ZavAxisTitle **out)
{
    return createChartObject<KVynAxisTitle>(out, parent, chart, PartRef { Part::AxisTitle, -1, -1, axis });
}

HRESULT VynChartShapeTreeApiFactory::CreateDisplayUnitLabel(IKCoreObject *parent, KCTChartLayer *chart, int64_t axis, ZavDisplayUnitLabel **out)
{
    return createChartObject<KVynDisplayUnitLabel>(out, parent, chart, PartRef { Part::DisplayUnitLabel, -1, -1, axis });
}

HRESULT VynChartShapeTreeApiFactory::CreateChartTitle(IKCoreObject *parent, KCTChartLayer *chart, ZavChartTitle **out)
{
    return createChartObject<KVynChartTitle>(out, parent, chart, PartRef { Part::Title });
}

HRESULT VynChartShapeTreeApiFactory::CreateLegend(IKCoreObject *parent, KCTChartLayer *chart, ZavLegend **out)
{
    return createChartObject<KVynLegend>(out, parent, chart, PartRef { Part::Legend });
}

// Makes the object for a part that is already known, whichever of these kinds it is. S_FALSE says
// that the part is of another kind and leaves out untouched. SUCCEEDED is true for S_FALSE as
// well, so a caller has to compare with it before using out.
HRESULT VynChartShapeTreeApiFactory::createTitle(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    switch (part.part) {
    case Part::Title: return createChartObject<KVynChartTitle>(out, parent, chart, part);
    case Part::AxisTitle: return createChartObject<KVynAxisTitle>(out, parent, chart, part);
    case Part::DisplayUnitLabel: return createChartObject<KVynDisplayUnitLabel>(out, parent, chart, part);
    case Part::Legend: return createChartObject<KVynLegend>(out, parent, chart, part);
    // The entry gets the parent that was passed in, whereas one from the collection gets the
    // legend.
    case Part::LegendEntry: return createChartObject<KVynLegendEntry>(out, parent, chart, part);
    default: return S_FALSE;
    }
}
