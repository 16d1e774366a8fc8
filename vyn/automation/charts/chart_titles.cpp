// Titles, the legend and its entries.
#include "vyn/automation/charts/chart_titles.h"

using namespace chart;
using namespace oldapi;

namespace {

constexpr ChartWord kSides[] = { { "r", -4152 }, { "b", -4107 }, { "l", -4131 }, { "t", -4160 }, { "tr", 2 } };

/// Of the chart or of an axis.
template <class I> class TitleObject : public KChartPart<I> {
public:
    HRESULT get_Characters(VARIANT start, VARIANT length, ZavChartCharacters **result) override
    {
        return this->element() ? createChartCharacters(this, this->chart(), this->part(), VariantArg(start).toLong(1), VariantArg(length).toLong(-1), result) : E_ACCESSDENIED;
    }
    HRESULT get_Font(ZavChartFont **result) override { return createChartFont(this, this->chart(), this->part(), result); }
    HRESULT get_Text(BSTR *result) override
    {
        const Node *title = this->element();
        if (!title)
            return E_ACCESSDENIED;
        QByteArray markup;
        const Node *rich = title->find("c:tx/c:rich");
        for (const Node *paragraph : rich ? rich->all("a:p") : std::vector<Node *>())
            markup += paragraph->toFragment();
        QString text = plainText(markup);
        if (!rich) {
            // What shows stands in the picture alone.
            for (const SceneText &shown : this->chart()->scene({ 8000, 6000 })->texts) {
                if (shown.of == this->part() && !shown.runs.empty())
                    text = shown.runs.front().text;
            }
        }
        return giveText(result, text);
    }
    HRESULT put_Text(BSTR value) override
    {
        const QString text = bstrToQString(value);
        return this->change("Text", [&](Node &, Node &root) {
            Node *owner = this->part().part == Part::AxisTitle ? findAxis(root, this->part().axis) : root.make("c:chart");
            setTitle(*owner, text.isNull() ? QString(QLatin1String("")) : text);
            return S_OK;
        });
    }
    HRESULT get_Caption(BSTR *result) override { return get_Text(result); }
    HRESULT put_Caption(BSTR value) override { return put_Text(value); }
    HRESULT get_Orientation(VARIANT *result) override
    {
        const Node *title = this->element();
        if (!title)
            return E_ACCESSDENIED;
        const Node *body = title->find("c:tx/c:rich/a:bodyPr");
        body = body ? body : title->find("c:txPr/a:bodyPr");
        return giveVariant(result, int32_t(body ? -body->attribute("rot").toInt() / 60000 : 0));
    }
    HRESULT put_Orientation(VARIANT value) override
    {
        static const QHash<int, int> words = { { -4128, 0 }, { -4171, 90 }, { -4170, -90 } };
        const int wanted = VariantArg(value).toLong(), degrees = words.value(wanted, wanted);
        if (std::abs(degrees) > 90)
            return E_INVALIDARG;
        return this->change("Orientation", [&](Node &title, Node &) {
            runFormats(title);
            Node *rich = title.find("c:tx/c:rich");
            (rich ? rich : title.make("c:txPr"))->make("a:bodyPr")->setAttribute("rot", QString::number(-degrees * 60000));
            return S_OK;
        });
    }
    CHART_NOTHING(VARIANT_BOOL, Shadow)
    HRESULT get_IncludeInLayout(VARIANT_BOOL *result) override
    {
        return this->read(result, [](const Node &title) { return title.flag("c:overlay") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_IncludeInLayout(VARIANT_BOOL value) override { return this->writeFlag("IncludeInLayout", "c:overlay", value ? VARIANT_FALSE : VARIANT_TRUE); }
    HRESULT get_Position(int32_t *result) override
    {
        constexpr int Automatic = -4105, Custom = -4114;
        return this->read(result, [](const Node &title) { return title.find("c:layout/c:manualLayout") ? int32_t(Custom) : int32_t(Automatic); });
    }
    HRESULT put_Position(int32_t value) override
    {
        return value != -4105 ? E_INVALIDARG : this->change("Position", [](Node &title, Node &) { return title.remove("c:layout"), S_OK; });
    }
};

class KVynChartTitle : public TitleObject<vynoldapi::ChartTitle> {
    CHART_INTERFACES(KVynChartTitle, ChartTitle)
};
class KVynAxisTitle : public TitleObject<vynoldapi::AxisTitle> {
    CHART_INTERFACES(KVynAxisTitle, AxisTitle)
};

// ---------------------------------------------------------------------------------------------------------------- legend

class KVynLegendKey : public KChartPart<vynoldapi::LegendKey> {
    CHART_INTERFACES(KVynLegendKey, LegendKey)
    /// It stands for a series, which stays.
    HRESULT Delete(VARIANT *) override { return E_ACCESSDENIED; }
    CHART_NOTHING(VARIANT_BOOL, Shadow)
};

class KVynLegendEntry : public KChartPart<vynoldapi::LegendEntry> {
    CHART_INTERFACES(KVynLegendEntry, LegendEntry)
    HRESULT get_Font(ZavChartFont **result) override { return createChartFont(this, chart(), { Part::Legend }, result); }
    HRESULT get_LegendKey(ZavLegendKey **result) override
    {
        // It looks like what it stands for.
        return element() ? createChartObject<KVynLegendKey>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { Part::Series, part().series, part().point }) : E_ACCESSDENIED;
    }
    HRESULT get_EntryText(BSTR *result) override
    {
        if (!element())
            return E_ACCESSDENIED;
        for (const SceneText &text : chart()->scene({ 12000, 8000 })->texts) {
            if (text.of == part() && !text.runs.empty())
                return giveText(result, text.runs.front().text);
        }
        return E_ACCESSDENIED;
    }
    HRESULT get_EntrySeries(ZavSeries **result) override
    {
        IKCoreObject *series = nullptr;
        const auto all = element() ? seriesOf(chart()->shown()) : std::vector<Node *>();
        for (size_t i = 0; i < all.size(); ++i) {
            if (int(all[i]->number("c:idx")) == part().series) {
                const HRESULT hr = chartSeries(GetParent(), chart(), KVariant(int32_t(i + 1)), -1, &series);
                if (result)
                    *result = static_cast<ZavSeries *>(series);
                return hr;
            }
        }
        return E_ACCESSDENIED;
    }
};

std::vector<PartRef> entriesOf(const KCTChartLayer *chart)
{
    std::vector<PartRef> entries;
    for (const SceneText &text : chart->scene({ 12000, 8000 })->texts) {
        if (text.of.part == Part::LegendEntry)
            entries.push_back(text.of);
    }
    return entries;
}

class KVynLegendEntries : public KChartObject<KMadeItems<vynoldapi::LegendEntries>> {
    CHART_INTERFACES(KVynLegendEntries, LegendEntries)
    HRESULT get_Count(int32_t *result) override { return read(result, [this](const Node &) { return int32_t(entriesOf(chart()).size()); }); }
    HRESULT Item(VARIANT index, ZavLegendEntry **result) override
    {
        KVynLegendEntry *entry = nullptr;
        const HRESULT hr = entryAt(VariantArg(index).toLong() - 1, &entry);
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
        const std::vector<PartRef> entries = element() ? entriesOf(chart()) : std::vector<PartRef>();
        return index >= 0 && size_t(index) < entries.size() ? createChartObject<KVynLegendEntry>(out, GetParent(), chart(), entries[size_t(index)]) : E_INVALIDARG;
    }
};

class KVynLegend : public KChartPart<vynoldapi::Legend> {
    CHART_INTERFACES(KVynLegend, Legend)
    HRESULT get_Font(ZavChartFont **result) override { return createChartFont(this, chart(), part(), result); }
    HRESULT LegendEntries(VARIANT index, IKCoreObject **result) override
    {
        zbase::tv_stdptr<KVynLegendEntries> entries;
        const HRESULT hr = element() ? createChartObject<KVynLegendEntries>(entries.put(), static_cast<IKCoreObject *>(this), chart(), part()) : E_ACCESSDENIED;
        if (FAILED(hr) || !result)
            return result ? hr : E_INVALIDARG;
        if (isMissingVariant(index)) {
            *result = entries.get();
            (*result)->AddRef();
            return S_OK;
        }
        ZavLegendEntry *entry = nullptr;
        const HRESULT found = entries->Item(index, &entry);
        *result = entry;
        return found;
    }
    CHART_WORD(ZavLegendPosition, Position, "c:legendPos", kSides, "r")
    CHART_NOTHING(VARIANT_BOOL, Shadow)
    HRESULT get_IncludeInLayout(VARIANT_BOOL *result) override
    {
        return read(result, [](const Node &legend) { return legend.flag("c:overlay") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_IncludeInLayout(VARIANT_BOOL value) override { return writeFlag("IncludeInLayout", "c:overlay", value ? VARIANT_FALSE : VARIANT_TRUE); }
};

}

HRESULT createAxisTitle(IKCoreObject *parent, KCTChartLayer *chart, int64_t axis, ZavAxisTitle **out)
{
    return createChartObject<KVynAxisTitle>(out, parent, chart, PartRef { Part::AxisTitle, -1, -1, axis });
}

HRESULT createChartTitle(IKCoreObject *parent, KCTChartLayer *chart, ZavChartTitle **out)
{
    return createChartObject<KVynChartTitle>(out, parent, chart, PartRef { Part::Title });
}

HRESULT createLegend(IKCoreObject *parent, KCTChartLayer *chart, ZavLegend **out)
{
    return createChartObject<KVynLegend>(out, parent, chart, PartRef { Part::Legend });
}
