// Groups of series, series, their points, labels, trend lines and error bars.
#include "vyn/automation/charts/chart_object.h"

#include "core/api/chart_series.h"
#include "core/api/chart_axis.h"
#include "core/chart/chart_filter.h"
#include "core/chart/extensions.h"
#include "vyn/api/framework/index_argument.h"

using namespace chart;
using namespace oldapi;

namespace {

constexpr ChartWord kMarkers[] = { { "auto", -4105 }, { "none", -4142 }, { "square", 1 }, { "diamond", 2 }, { "triangle", 3 }, { "star", 5 },
    { "circle", 8 }, { "plus", 9 }, { "x", -4168 }, { "dash", -4115 }, { "dot", -4118 }, { "picture", -4147 } };
constexpr ChartWord kPlaces[] = { { "bestFit", 5 }, { "ctr", -4108 }, { "r", -4152 }, { "l", -4131 }, { "t", 0 }, { "b", 1 }, { "outEnd", 2 },
    { "inEnd", 3 }, { "inBase", 4 } };
constexpr ChartWord kCurves[] = { { "linear", -4132 }, { "log", -4133 }, { "poly", 3 }, { "power", 4 }, { "exp", 5 }, { "movingAvg", 6 } };
constexpr ChartWord kErrors[] = { { "fixedVal", 1 }, { "percentage", 2 }, { "stdErr", 4 }, { "stdDev", -4155 }, { "cust", -4114 } };
constexpr ChartWord kSplits[] = { { "pos", 1 }, { "val", 2 }, { "percent", 3 }, { "cust", 4 } };
constexpr ChartWord kSizes[] = { { "area", 1 }, { "w", 2 } };
constexpr ChartWord kPictures[] = { { "stretch", 1 }, { "stack", 2 }, { "stackScale", 3 } };
constexpr double Largest = 1e300;
constexpr int NoLabels = -4142; ///< a kind of data labels

/// Faces of lines and bars that only have a look.
#define LOOK_ONLY(Class, Face)                                                                                         \
    class Class : public KChartPart<vynoldapi::Face> {                                                           \
        CHART_INTERFACES(Class, Face)                                                                                  \
    };
LOOK_ONLY(KVynLeaderLines, LeaderLines)
LOOK_ONLY(KVynSeriesLines, SeriesLines)
LOOK_ONLY(KVynDropLines, DropLines)
LOOK_ONLY(KVynHiLoLines, HiLoLines)
LOOK_ONLY(KVynUpBars, UpBars)
LOOK_ONLY(KVynDownBars, DownBars)
#undef LOOK_ONLY

const Series *seriesIn(const Source &source, int index)
{
    for (const Group &group : source.groups) {
        for (const Series &series : group.series) {
            if (series.index == index)
                return &series;
        }
    }
    return nullptr;
}

std::set<int> secondPoints(const Source &source, int series)
{
    for (const Group &group : source.groups) {
        if (!group.series.empty() && group.series[0].index == series)
            return secondPoints(group);
    }
    return {};
}

/// What labels show: a kind, and single parts that are wanted beside or without it.
struct LabelParts {
    int type;
    const VARIANT &key, &name, &category, &value, &percent, &size, &separator;

    void showIn(Node &labels) const
    {
        constexpr int Value = 2, Percent = 3, Label = 4, LabelAndPercent = 5, Bubble = 6;
        const auto show = [&](const char *what, const VARIANT &wanted, bool usual) { labels.set(what, VariantArg(wanted).toBool(usual)); };
        labels.remove("c:delete");
        show("c:showLegendKey", key, false);
        show("c:showSerName", name, false);
        show("c:showCatName", category, type == Label || type == LabelAndPercent);
        show("c:showVal", value, type == Value);
        show("c:showPercent", percent, type == Percent || type == LabelAndPercent);
        show("c:showBubbleSize", size, type == Bubble);
        if (VariantArg(separator).isText())
            labels.make("c:separator")->setText(KVariant(separator).toQString());
    }
};

// ---------------------------------------------------------------------------------------------------------------- labels

/// Labels of a series and single ones say the same things.
template <class I> class LabelObject : public KChartPart<I> {
public:
    HRESULT get_Font(ZavChartFont **result) override { return createChartFont(this, this->chart(), this->part(), result); }
    CHART_TURN
    CHART_SHADOW
    HRESULT get_AutoText(VARIANT_BOOL *result) override { return this->read(result, [](const Node &e) { return e.find("c:tx") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_AutoText(VARIANT_BOOL value) override
    {
        return this->change("AutoText", [&](Node &e, Node &) {
            if (value)
                e.remove("c:tx");
            return S_OK;
        });
    }
    HRESULT get_NumberFormat(BSTR *result) override
    {
        const Node *e = this->element(), *format = e ? e->find("c:numFmt") : nullptr;
        return e ? giveText(result, format ? format->attribute("formatCode") : QStringLiteral("General")) : E_ACCESSDENIED;
    }
    HRESULT put_NumberFormat(BSTR value) override
    {
        const QString code = bstrToQString(value);
        return code.isEmpty() ? E_INVALIDARG : this->change("NumberFormat", [&](Node &e, Node &) {
            e.make("c:numFmt")->setAttribute("formatCode", code);
            e.make("c:numFmt")->setAttribute("sourceLinked", "0");
            return S_OK;
        });
    }
    HRESULT get_NumberFormatLinked(VARIANT_BOOL *result) override
    {
        return this->read(result, [](const Node &e) { return e.find("c:numFmt") && e.find("c:numFmt")->attribute("sourceLinked") != QLatin1String("1") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_NumberFormatLinked(VARIANT_BOOL value) override
    {
        return this->change("NumberFormatLinked", [&](Node &e, Node &) {
            if (value)
                e.remove("c:numFmt");
            return S_OK;
        });
    }
    HRESULT get_NumberFormatLocal(VARIANT *result) override
    {
        zbase::tv_bstr text;
        const HRESULT hr = get_NumberFormat(text.put());
        return FAILED(hr) ? hr : giveVariant(result, text.toQString());
    }
    HRESULT put_NumberFormatLocal(VARIANT value) override { return put_NumberFormat(VariantArg(value).toBstr()); }
    CHART_FLAG(ShowLegendKey, "c:showLegendKey", false)
    CHART_FLAG(ShowSeriesName, "c:showSerName", false)
    CHART_FLAG(ShowCategoryName, "c:showCatName", false)
    CHART_FLAG(ShowValue, "c:showVal", false)
    CHART_FLAG(ShowPercentage, "c:showPercent", false)
    CHART_FLAG(ShowBubbleSize, "c:showBubbleSize", false)
    HRESULT get_Type(VARIANT *result) override
    {
        const Node *e = this->element();
        if (!e)
            return E_ACCESSDENIED;
        const bool percent = e->flag("c:showPercent"), category = e->flag("c:showCatName");
        return giveVariant(result, int32_t(percent && category ? 5 : percent ? 3 : category ? 4 : e->flag("c:showVal") ? 2 : e->flag("c:showBubbleSize") ? 6 : NoLabels));
    }
    HRESULT put_Type(VARIANT value) override
    {
        const int type = VariantArg(value).isNumber() ? VariantArg(value).toLong() : 0;
        const KVariant usual;
        return (type < 2 || type > 6) && type != NoLabels ? E_INVALIDARG : this->change("Type", [&](Node &e, Node &) {
            const LabelParts parts { type, usual, usual, usual, usual, usual, usual, usual };
            parts.showIn(e);
            for (Node *label : this->followers(e, ""))
                parts.showIn(*label);
            return S_OK;
        });
    }
    HRESULT get_Position(ZavDataLabelPosition *result) override { return this->readWord(result, "c:dLblPos", kPlaces, "bestFit"); }
    HRESULT put_Position(ZavDataLabelPosition value) override
    {
        for (const ChartWord &place : kPlaces) {
            if (place.number != int(value))
                continue;
            return this->change("Position", [&](Node &e, Node &root) {
                const Node *series = findSeries(root, this->part().series);
                if (!series || !allowsLabelAt(*groupOf(root, series), QString::fromLatin1(place.word)))
                    return E_INVALIDARG;
                e.set("c:dLblPos", place.word);
                // Labels that were moved go back, too.
                std::vector<Node *> moved = e.all("c:dLbl");
                moved.push_back(&e);
                for (Node *label : moved)
                    label->remove("c:layout");
                return S_OK;
            });
        }
        return E_INVALIDARG;
    }
    HRESULT get_Separator(VARIANT *result) override { return this->element() ? giveVariant(result, separator()) : E_ACCESSDENIED; }
    HRESULT put_Separator(VARIANT value) override
    {
        constexpr int Automatic = 1;
        const bool isAutomatic = VariantArg(value).isNumber() && VariantArg(value).toLong() == Automatic;
        const QString text = KVariant(value).toQString();
        return this->change("Separator", [&](Node &e, Node &) {
            std::vector<Node *> all = this->followers(e, "");
            all.push_back(&e);
            for (Node *labels : all)
                isAutomatic ? labels->remove("c:separator") : labels->make("c:separator")->setText(text);
            return S_OK;
        });
    }
    HRESULT get_SeparatorText(BSTR *result) override { return this->element() ? giveText(result, separator()) : E_ACCESSDENIED; }
    HRESULT get_ShowRange(VARIANT_BOOL *result) override
    {
        return this->read(result, [](const Node &e) {
            const Node *extension = extensionOf(e, kLabelExtension);
            return extension && extension->flag("c15:showDataLabelsRange") ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_ShowRange(VARIANT_BOOL value) override
    {
        return this->change("ShowRange", [&](Node &e, Node &) {
            std::vector<Node *> all = this->followers(e, "");
            all.push_back(&e);
            for (Node *labels : all)
                value ? void(extensionOf(*labels, kLabelExtension, true)->set("c15:showDataLabelsRange", true))
                      : removeFromExtension(*labels, kLabelExtension, "c15:showDataLabelsRange");
            return S_OK;
        });
    }
    /// The cells that all labels of the series take words from.
    HRESULT get_RangeFormula(BSTR *result) override
    {
        const Node *series = this->element() ? findSeries(this->chart()->shown(), this->part().series) : nullptr;
        const Node *extension = series ? extensionOf(*series, kDataExtension) : nullptr, *formula = extension ? extension->find("c15:datalabelsRange/c15:f") : nullptr;
        return series ? giveText(result, formula ? QLatin1Char('=') + formula->text() : QString()) : E_ACCESSDENIED;
    }
    HRESULT put_RangeFormula(BSTR value) override
    {
        const QString text = bstrToQString(value);
        const Range cells = Range::parse(text);
        const auto book = this->element() ? this->chart()->workbook() : nullptr;
        if (!value || !book || (cells.isEmpty() && !text.isEmpty()))
            return this->element() ? E_INVALIDARG : E_ACCESSDENIED;
        return this->change("RangeFormula", [&](Node &, Node &root) { return setLabelCells(*findSeries(root, this->part().series), *book, cells), S_OK; });
    }

private:
    QString separator() const
    {
        const Node *node = this->element()->find("c:separator");
        return node ? node->text() : QStringLiteral("; ");
    }
};

class KVynDataLabel : public LabelObject<vynoldapi::DataLabel> {
    CHART_INTERFACES(KVynDataLabel, DataLabel)
    HRESULT get_Characters(VARIANT start, VARIANT length, ZavChartCharacters **result) override
    {
        return element() ? createChartCharacters(this, chart(), part(), VariantArg(start).toLong(1), VariantArg(length).toLong(-1), result) : E_ACCESSDENIED;
    }
    HRESULT get_IsTrendlineLabel(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) { return part().part == Part::TrendlineLabel ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT get_Text(BSTR *result) override { return element() ? giveText(result, shownWords(chart(), part())) : E_ACCESSDENIED; }
    HRESULT put_Text(BSTR value) override
    {
        const QString text = bstrToQString(value);
        return change("Text", [&](Node &, Node &root) { return changeWords(root, part(), text); });
    }
    HRESULT get_Caption(BSTR *result) override { return get_Text(result); }
    HRESULT put_Caption(BSTR value) override { return put_Text(value); }
};

class KVynDataLabels : public LabelObject<vynoldapi::DataLabels> {
    CHART_INTERFACES(KVynDataLabels, DataLabels)
    HRESULT get_Count(int32_t *result) override
    {
        return read(result, [this](const Node &) {
            const Series *series = seriesIn(*chart()->source(), part().series);
            return series ? int32_t(series->values.size()) : 0;
        });
    }
    HRESULT Item(VARIANT index, ZavDataLabel **result) override
    {
        int32_t count = 0;
        const int number = VariantArg(index).toLong();
        const HRESULT hr = get_Count(&count);
        if (FAILED(hr) || number < 1 || number > count)
            return FAILED(hr) ? hr : E_INVALIDARG;
        return createChartObject<KVynDataLabel>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { Part::Labels, part().series, number - 1 });
    }

protected:
    std::vector<Node *> followers(Node &labels, const char *) const override
    {
        std::vector<Node *> shown = labels.all("c:dLbl");
        shown.erase(std::remove_if(shown.begin(), shown.end(), [](const Node *label) { return label->flag("c:delete"); }), shown.end());
        return shown;
    }
};

// ---------------------------------------------------------------------------------------------------------------- points

/// What series and points have in common.
template <class I> class PointLook : public KChartPart<I> {
public:
    CHART_NUMBER(int32_t, Explosion, "c:explosion", 0, 0, 400)
    CHART_FLAG(InvertIfNegative, "c:invertIfNegative", false)
    CHART_NUMBER(int32_t, MarkerSize, "c:marker/c:size", 7, 2, 72)
    CHART_WORD(ZavMarkerStyle, MarkerStyle, "c:marker/c:symbol", kMarkers, "auto")
    CHART_WORD(ZavChartPictureType, PictureType, "c:pictureOptions/c:pictureFormat", kPictures, "stretch")
    CHART_FLAG(ApplyPictToSides, "c:pictureOptions/c:applyToSides", false)
    CHART_FLAG(ApplyPictToFront, "c:pictureOptions/c:applyToFront", false)
    CHART_FLAG(ApplyPictToEnd, "c:pictureOptions/c:applyToEnd", false)
    CHART_SHADOW
    HRESULT get_InvertColor(int32_t *result) override
    {
        return this->read(result, [](const Node &e) {
            constexpr unsigned White = 0xFFFFFF;
            const Node *extension = extensionOf(e, kInvertExtension), *color = extension ? extension->find("c14:invertSolidFillFmt/c14:spPr/a:solidFill/a:srgbClr") : nullptr;
            const unsigned rgb = color ? color->attribute("val").toUInt(nullptr, 16) : White;
            return int32_t(qRed(rgb) | qGreen(rgb) << 8 | qBlue(rgb) << 16);
        });
    }
    HRESULT put_InvertColor(int32_t value) override
    {
        return this->change("InvertColor", [&](Node &e, Node &root) {
            if (!allows(root, e, "c:invertIfNegative"))
                return E_FAIL;
            Node *extension = extensionOf(e, kInvertExtension, true);
            extension->clear();
            const QColor color(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
            extension->make("c14:invertSolidFillFmt/c14:spPr/a:solidFill/a:srgbClr")->setAttribute("val", color.name().mid(1).toUpper());
            return S_OK;
        });
    }
};

class KVynDataPoint : public PointLook<vynoldapi::DataPoint> {
    CHART_INTERFACES(KVynDataPoint, DataPoint)
    PartRef labelPart() const { return { Part::Labels, part().series, part().point }; }
    HRESULT get_DataLabel(ZavDataLabel **result) override
    {
        return element() && elementOf(chart()->shown(), { Part::Labels, part().series })
            ? createChartObject<KVynDataLabel>(result, static_cast<IKCoreObject *>(this), chart(), labelPart())
            : E_ACCESSDENIED;
    }
    HRESULT get_HasDataLabel(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) {
            const Series *series = seriesIn(*chart()->source(), part().series);
            const auto own = series ? series->pointLabels.find(part().point) : decltype(series->pointLabels.begin())();
            return series && (own == series->pointLabels.end() ? series->labels : own->second).any() ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_HasDataLabel(VARIANT_BOOL value) override
    {
        return change("HasDataLabel", [&](Node &, Node &root) {
            if (!value) {
                if (elementOf(root, { Part::Labels, part().series }))
                    removeElement(root, labelPart());
                return S_OK;
            }
            Node *labels = elementOf(root, { Part::Labels, part().series }, true);
            for (const char *what : { "c:showLegendKey", "c:showVal", "c:showCatName", "c:showSerName", "c:showPercent", "c:showBubbleSize" }) {
                if (!labels->find(what))
                    labels->set(what, false);
            }
            Node *label = elementOf(root, labelPart(), true);
            label->remove("c:delete");
            for (const char *what : { "c:showLegendKey", "c:showVal", "c:showCatName", "c:showSerName", "c:showPercent", "c:showBubbleSize" })
                label->set(what, strcmp(what, "c:showVal") == 0);
            return S_OK;
        });
    }
    CHART_NUMBER(int32_t, PictureUnit, "c:pictureOptions/c:pictureStackUnit", 0, 1e-9, Largest)
    /// Of a pie that has a second one, or a bar, for its small slices.
    HRESULT get_SecondaryPlot(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) {
            const std::set<int> points = secondPoints(*chart()->source(), part().series);
            return points.count(part().point) ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_SecondaryPlot(VARIANT_BOOL value) override
    {
        return change("SecondaryPlot", [&](Node &, Node &root) {
            Node *group = groupOf(root, findSeries(root, part().series));
            if (!group->is("c:ofPieChart"))
                return E_FAIL;
            std::set<int> points = secondPoints(*chart()->source(), part().series);
            value ? void(points.insert(part().point)) : void(points.erase(part().point));
            group->set("c:splitType", "cust");
            group->remove("c:splitPos");
            group->remove("c:custSplit");
            for (const int point : points)
                group->make("c:custSplit")->add("c:secondPiePt")->setAttribute("val", QString::number(point));
            return S_OK;
        });
    }
    HRESULT ApplyDataLabels(int32_t type, VARIANT key, VARIANT autoText, VARIANT, VARIANT name, VARIANT category, VARIANT value, VARIANT percent, VARIANT size, VARIANT separator,
        VARIANT *result) override
    {
        if (result)
            giveVariant(result, true);
        const HRESULT hr = put_HasDataLabel(type == NoLabels ? VARIANT_FALSE : VARIANT_TRUE);
        return FAILED(hr) || type == NoLabels ? hr : change("ApplyDataLabels", [&](Node &, Node &root) {
            Node *label = elementOf(root, labelPart(), true);
            if (VariantArg(autoText).toBool())
                label->remove("c:tx");
            LabelParts { type, key, name, category, value, percent, size, separator }.showIn(*label);
            return S_OK;
        });
    }
};

class KVynDataPoints : public KChartObject<KMadeItems<vynoldapi::DataPoints>> {
    CHART_INTERFACES(KVynDataPoints, DataPoints)
    HRESULT get_Count(int32_t *result) override
    {
        return read(result, [this](const Node &) {
            const Series *series = seriesIn(*chart()->source(), part().series);
            return series ? int32_t(series->values.size()) : 0;
        });
    }
    HRESULT Item(int32_t index, ZavDataPoint **result) override { return at(index - 1, result); }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return at(index, out); }

private:
    template <class I> HRESULT at(int index, I **result)
    {
        int32_t count = 0;
        const HRESULT hr = get_Count(&count);
        if (FAILED(hr) || index < 0 || index >= count)
            return FAILED(hr) ? hr : E_INVALIDARG;
        return createChartObject<KVynDataPoint>(result, GetParent(), chart(), PartRef { Part::Series, part().series, index });
    }
};

// ----------------------------------------------------------------------------------------------- trend lines, error bars

class KVynTrendline : public KChartPart<vynoldapi::Trendline> {
    CHART_INTERFACES(KVynTrendline, Trendline)
    CHART_NUMBER(double, Backward, "c:backward", 0, 0, 1e6)
    CHART_NUMBER(double, Forward, "c:forward", 0, 0, 1e6)
    HRESULT get_DataLabel(ZavDataLabel **result) override
    {
        const Node *e = element();
        return e && (e->flag("c:dispEq") || e->flag("c:dispRSqr"))
            ? createChartObject<KVynDataLabel>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { Part::TrendlineLabel, part().series, part().point })
            : E_ACCESSDENIED;
    }
    CHART_FLAG(DisplayEquation, "c:dispEq", false)
    CHART_FLAG(DisplayRSquared, "c:dispRSqr", false)
    HRESULT get_Index(int32_t *result) override { return read(result, [this](const Node &) { return part().point + 1; }); }
    CHART_NUMBER(double, Intercept, "c:intercept", 0, -Largest, Largest)
    HRESULT get_InterceptIsAuto(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:intercept") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_InterceptIsAuto(VARIANT_BOOL value) override
    {
        return change("InterceptIsAuto", [&](Node &e, Node &) { return value ? e.remove("c:intercept") : void(e.set("c:intercept", 0)), S_OK; });
    }
    HRESULT put_Name(BSTR value) override
    {
        const QString name = bstrToQString(value);
        return change("Name", [&](Node &e, Node &) { return e.make("c:name")->setText(name), S_OK; });
    }
    HRESULT get_NameIsAuto(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:name") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_NameIsAuto(VARIANT_BOOL value) override
    {
        return change("NameIsAuto", [&](Node &e, Node &) {
            if (value)
                e.remove("c:name");
            return S_OK;
        });
    }
    CHART_NUMBER(int32_t, Order, "c:order", 2, 2, 6)
    CHART_NUMBER(int32_t, Period, "c:period", 2, 2, 255)
    CHART_WORD(ZavTrendlineType, Type, "c:trendlineType", kCurves, "linear")
};

class KVynTrendlines : public KChartObject<KMadeItems<vynoldapi::Trendlines>> {
    CHART_INTERFACES(KVynTrendlines, Trendlines)
    HRESULT Add(ZavTrendlineType type, VARIANT order, VARIANT period, VARIANT forward, VARIANT backward, VARIANT intercept, VARIANT equation, VARIANT rSquared,
        VARIANT name, ZavTrendline **result) override
    {
        const char *word = nullptr;
        for (const ChartWord &curve : kCurves)
            word = curve.number == int(type) ? curve.word : word;
        if (!word)
            return E_INVALIDARG;
        int index = 0;
        const HRESULT hr = change("Add", [&](Node &series, Node &root) {
            Node *line = addTrendline(root, part().series, word);
            if (!line)
                return E_FAIL;
            const auto number = [line](const char *path, const VARIANT &value) {
                if (!isMissingVariant(value))
                    line->set(path, VariantArg(value).toDouble());
            };
            if (type == zavTrendlinePolynomial)
                number("c:order", order);
            if (type == zavTrendlineMovingAverage)
                number("c:period", period);
            number("c:forward", forward);
            number("c:backward", backward);
            number("c:intercept", intercept);
            line->set("c:dispEq", VariantArg(equation).toBool());
            line->set("c:dispRSqr", VariantArg(rSquared).toBool());
            if (VariantArg(name).isText())
                line->make("c:name")->setText(KVariant(name).toQString());
            index = int(series.all("c:trendline").size()) - 1;
            return S_OK;
        });
        return FAILED(hr) || !result ? hr : at(index, result);
    }
    HRESULT get_Count(int32_t *result) override { return read(result, [](const Node &series) { return int32_t(series.all("c:trendline").size()); }); }
    HRESULT Item(VARIANT index, ZavTrendline **result) override { return at(VariantArg(index).toLong(1) - 1, result); }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return at(index, out); }

private:
    template <class I> HRESULT at(int index, I **result)
    {
        const Node *series = element();
        return !series ? E_ACCESSDENIED
            : index < 0 || size_t(index) >= series->all("c:trendline").size()
            ? E_INVALIDARG
            : createChartObject<KVynTrendline>(result, GetParent(), chart(), PartRef { Part::Trendline, part().series, index });
    }
};

class KVynErrorBars : public KChartPart<vynoldapi::ErrorBars> {
    CHART_INTERFACES(KVynErrorBars, ErrorBars)
    HRESULT get_EndStyle(int32_t *result) override { return read(result, [](const Node &e) { return e.flag("c:noEndCap") ? 2 : 1; }); }
    HRESULT put_EndStyle(int32_t value) override { return value == 1 || value == 2 ? writeFlag("EndStyle", "c:noEndCap", value == 2) : E_INVALIDARG; }
    HRESULT get_Direction(int32_t *result) override { return read(result, [](const Node &e) { return e.value("c:errDir") == QLatin1String("x") ? -4168 : 1; }); }
    HRESULT get_Include(int32_t *result) override
    {
        return read(result, [](const Node &e) { return e.value("c:errBarType") == QLatin1String("plus") ? 2 : e.value("c:errBarType") == QLatin1String("minus") ? 3 : 1; });
    }
    HRESULT get_Type(int32_t *result) override { return readWord(result, "c:errValType", kErrors, "fixedVal"); }
    HRESULT get_Value(double *result) override { return readNumber(result, "c:val", 1); }
};

// ---------------------------------------------------------------------------------------------------------------- series

class KVynSeries : public PointLook<vynoldapi::Series> {
    CHART_INTERFACES(KVynSeries, Series)
    const chart::Series *data() const { return seriesIn(*chart()->source(), part().series); }
    Node *group(const Node &root) const
    {
        const Node *series = findSeries(root, part().series);
        return series ? groupOf(root, series) : nullptr;
    }
    PartRef inside(Part kind, int number = -1) const { return { kind, part().series, number }; }
    template <class Object, class I> HRESULT give(const PartRef &what, I **result)
    {
        return element() ? createChartObject<Object>(result, static_cast<IKCoreObject *>(this), chart(), what) : E_ACCESSDENIED;
    }

    /// The later of both directions.
    HRESULT get_ErrorBars(IKCoreObject **result) override
    {
        const bool alongX = element() && findErrorBars(*element(), true);
        return alongX || (element() && findErrorBars(*element(), false)) ? give<KVynErrorBars>(inside(Part::ErrorBars, alongX), result) : E_ACCESSDENIED;
    }
    HRESULT get_HasDataLabels(VARIANT_BOOL *result) override { return read(result, [this](const Node &) { return data() && data()->labels.any() ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasDataLabels(VARIANT_BOOL value) override
    {
        return change("HasDataLabels", [&](Node &, Node &root) { return setLabels(root, part().series, value ? "" : "none"), S_OK; });
    }
    HRESULT get_HasErrorBars(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:errBars") ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasErrorBars(VARIANT_BOOL value) override
    {
        return change("HasErrorBars", [&](Node &, Node &root) { return setErrorBars(root, part().series, value ? "stdErr" : "", 1), S_OK; });
    }
    HRESULT get_PlotOrder(int32_t *result) override { return read(result, [](const Node &e) { return int32_t(e.number("c:order")) + 1; }); }
    HRESULT put_PlotOrder(int32_t value) override
    {
        return change("PlotOrder", [&](Node &e, Node &root) {
            std::vector<Node *> all = seriesOf(root);
            if (value < 1 || size_t(value) > all.size())
                return E_INVALIDARG;
            all.erase(std::find(all.begin(), all.end(), &e));
            all.insert(all.begin() + (value - 1), &e);
            for (size_t i = 0; i < all.size(); ++i)
                all[i]->set("c:order", int(i));
            return S_OK;
        });
    }
    CHART_FLAG(Smooth, "c:smooth", false)
    HRESULT get_ChartType(ZavChartType *result) override
    {
        return read(result, [this](const Node &) { return ZavChartType(kindOf(typeOfGroup(*group(chart()->shown()))).api); });
    }
    HRESULT put_ChartType(ZavChartType value) override
    {
        const ChartType type = chartTypeFromApi(value);
        if (!type || familyOf(type) == Combination)
            return E_INVALIDARG;
        return change("ChartType", [&](Node &, Node &root) { return changeSeriesType(root, part().series, type, isSecondary(root)), S_OK; });
    }
    bool isSecondary(const Node &root) const
    {
        const Node *axis = axisOf(root, ValueAxis, true), *own = group(root);
        for (const Node *id : axis && own ? own->all("c:axId") : std::vector<Node *>()) {
            if (id->attribute("val") == axis->value("c:axId"))
                return true;
        }
        return false;
    }
    HRESULT get_AxisGroup(int32_t *result) override { return read(result, [this](const Node &) { return isSecondary(chart()->shown()) ? 2 : 1; }); }
    HRESULT put_AxisGroup(int32_t value) override
    {
        if (value != 1 && value != 2)
            return E_INVALIDARG;
        return change("AxisGroup", [&](Node &, Node &root) {
            if (group(root)->all("c:axId").empty())
                return E_FAIL;
            changeSeriesType(root, part().series, typeOfGroup(*group(root)), value == 2);
            return S_OK;
        });
    }

    HRESULT get_Values(VARIANT *result) override { return numbers(result, [](const chart::Series &s) { return s.values; }); }
    HRESULT put_Values(VARIANT value) override { return setData("Values", value, "c:val", "c:yVal"); }
    HRESULT get_BubbleSizes(VARIANT *result) override { return numbers(result, [](const chart::Series &s) { return s.sizes; }); }
    HRESULT put_BubbleSizes(VARIANT value) override { return setData("BubbleSizes", value, "c:bubbleSize", "c:bubbleSize"); }
    HRESULT get_XValues(VARIANT *result) override
    {
        if (!element() || !data())
            return E_ACCESSDENIED;
        std::vector<KVariant> values;
        for (const QString &text : data()->categories) {
            bool good = false;
            const double number = text.toDouble(&good);
            values.push_back(good ? KVariant(number) : KVariant(text));
        }
        return giveVariant(result, arrayOf(values));
    }
    HRESULT put_XValues(VARIANT value) override { return setData("XValues", value, "c:cat", "c:xVal"); }

    HRESULT get_HasLeaderLines(VARIANT_BOOL *result) override { return readFlag(result, "c:dLbls/c:showLeaderLines", false); }
    HRESULT put_HasLeaderLines(VARIANT_BOOL value) override
    {
        return change("HasLeaderLines", [&](Node &e, Node &root) {
            // Only slices have lines that every program knows.
            Node *labels = allowsInSeries(groupOf(root, &e)->name(), "c:explosion") ? e.find("c:dLbls") : nullptr;
            return labels ? (labels->set("c:showLeaderLines", value != 0), S_OK) : E_ACCESSDENIED;
        });
    }
    CHART_NUMBER(double, PictureUnit, "c:pictureOptions/c:pictureStackUnit", 0, 1e-9, Largest)
    HRESULT get_IsFiltered(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) { return isSeriesShown(chart()->shown(), part().series) ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_IsFiltered(VARIANT_BOOL value) override
    {
        return change("IsFiltered", [&](Node &, Node &root) { return setSeriesFiltered(root, part().series, value != 0) ? S_OK : E_FAIL; });
    }
    HRESULT put_Name(BSTR value) override
    {
        const QString name = bstrToQString(value);
        return change("Name", [&](Node &e, Node &root) {
            const Range range = name.startsWith(QLatin1Char('=')) ? Range::parse(name) : Range();
            const auto book = chart()->workbook();
            if (!range.isEmpty() && book)
                setTexts(*e.make("c:tx"), { book->shownText(book->cell(range.sheet, range.top, range.left)) }, range.toFormula());
            else if (Cell cell; cell.kind = Cell::Text, cell.text = name, !writeInBook(root, e, "c:tx", { cell }))
                setTexts(*e.make("c:tx"), { name });
            return S_OK;
        });
    }
    HRESULT get_Formula(BSTR *result) override
    {
        if (!element() || !data())
            return E_ACCESSDENIED;
        const Formulas &from = data()->from;
        return giveText(result, QStringLiteral("=SERIES(%1,%2,%3,%4)").arg(from.name, from.categories, from.values).arg(data()->order + 1));
    }
    /// Names, categories and values of cells; the order among the series may follow.
    HRESULT put_Formula(BSTR value) override
    {
        const QString text = bstrToQString(value).trimmed();
        const int begin = text.indexOf(QLatin1Char('('));
        const auto book = chart() ? chart()->workbook() : nullptr;
        if (begin < 0 || !text.endsWith(QLatin1Char(')')) || !book)
            return book ? E_INVALIDARG : E_ACCESSDENIED;
        QStringList parts;
        int depth = 0;
        bool isQuoted = false;
        QString part;
        for (const QChar c : text.mid(begin + 1, text.size() - begin - 2)) {
            isQuoted ^= c == QLatin1Char('\'');
            depth += isQuoted ? 0 : c == QLatin1Char('(') ? 1 : c == QLatin1Char(')') ? -1 : 0;
            if (c == QLatin1Char(',') && !isQuoted && depth == 0)
                parts.append(std::exchange(part, QString()).trimmed());
            else
                part += c;
        }
        parts.append(part.trimmed());
        if (parts.size() < 3 || Range::parseAll(parts[2]).empty())
            return E_INVALIDARG;
        return change("Formula", [&](Node &e, Node &root) {
            const bool scattered = hasTwoValues(kindOf(typeOfGroup(*group(root))));
            const char *const data[] = { "c:tx", scattered ? "c:xVal" : "c:cat", scattered ? "c:yVal" : "c:val" };
            for (int i = 0; i < 3; ++i) {
                if (parts[i].isEmpty())
                    e.remove(data[i]);
                else if (!Range::parseAll(parts[i]).empty())
                    setTexts(*e.make(data[i]), {}, parts[i]);
                else
                    return E_INVALIDARG;
            }
            refreshValues(root, *book);
            return S_OK;
        });
    }

    HRESULT DataLabels(VARIANT index, IKCoreObject **result) override
    {
        if (!element() || !element()->find("c:dLbls"))
            return E_ACCESSDENIED;
        return isMissingVariant(index) ? give<KVynDataLabels>(inside(Part::Labels), result) : give<KVynDataLabel>(inside(Part::Labels, VariantArg(index).toLong(1) - 1), result);
    }
    HRESULT Points(VARIANT index, IKCoreObject **result) override
    {
        if (isMissingVariant(index))
            return give<KVynDataPoints>(part(), result);
        const int number = VariantArg(index).toLong();
        return !element() ? E_ACCESSDENIED : number < 1 || !data() || size_t(number) > data()->values.size() ? E_INVALIDARG : give<KVynDataPoint>(inside(Part::Series, number - 1), result);
    }
    HRESULT Trendlines(VARIANT index, IKCoreObject **result) override
    {
        if (isMissingVariant(index))
            return give<KVynTrendlines>(part(), result);
        const int number = VariantArg(index).toLong();
        return !element() ? E_ACCESSDENIED : number < 1 || size_t(number) > element()->all("c:trendline").size() ? E_INVALIDARG : give<KVynTrendline>(inside(Part::Trendline, number - 1), result);
    }
    HRESULT get_LeaderLines(ZavLeaderLines **result) override
    {
        return element() && element()->flag("c:dLbls/c:showLeaderLines") ? give<KVynLeaderLines>(inside(Part::LeaderLines), result) : E_ACCESSDENIED;
    }
    HRESULT ErrorBar(int32_t direction, int32_t include, int32_t type, VARIANT amount, VARIANT minus, VARIANT *result) override
    {
        const char *kind = nullptr;
        for (const ChartWord &word : kErrors)
            kind = word.number == type ? word.word : kind;
        if (!kind || (direction != 1 && direction != -4168))
            return E_INVALIDARG;
        if (result)
            giveVariant(result, true);
        return change("ErrorBar", [&](Node &e, Node &root) {
            // Bars know one direction, whatever it is called.
            const bool alongX = direction != 1 && hasBothErrorBars(*groupOf(root, &e));
            Node *bars = addErrorBars(root, e, alongX, kind, VariantArg(amount).toDouble(1));
            if (!bars)
                return E_FAIL;
            bars->set("c:errBarType", include == 2 ? "plus" : include == 3 ? "minus" : "both");
            if (QByteArray(kind) == "cust") {
                setNumbers(*bars->make("c:plus"), numbersOf(amount));
                setNumbers(*bars->make("c:minus"), numbersOf(isMissingVariant(minus) ? amount : minus));
                bars->remove("c:val");
            }
            return S_OK;
        });
    }
    HRESULT ApplyDataLabels(int32_t type, VARIANT key, VARIANT, VARIANT lines, VARIANT name, VARIANT category, VARIANT value, VARIANT percent, VARIANT size, VARIANT separator,
        VARIANT *result) override
    {
        if (result)
            giveVariant(result, true);
        return change("ApplyDataLabels", [&](Node &e, Node &root) {
            setLabels(root, part().series, type == NoLabels ? "none" : "");
            if (Node *labels = e.find("c:dLbls")) {
                LabelParts { type, key, name, category, value, percent, size, separator }.showIn(*labels);
                labels->set("c:showLeaderLines", VariantArg(lines).toBool() && allowsInSeries(group(root)->name(), "c:explosion"));
            }
            return S_OK;
        });
    }

protected:
    std::vector<Node *> followers(Node &series, const char *path) const override
    {
        std::vector<Node *> points = series.all("c:dPt");
        points.erase(std::remove_if(points.begin(), points.end(), [path](const Node *point) { return !point->find(path); }), points.end());
        return points;
    }

private:
    template <class Get> HRESULT numbers(VARIANT *result, Get &&get)
    {
        if (!element() || !data())
            return E_ACCESSDENIED;
        std::vector<KVariant> values;
        for (const double value : get(*data()))
            values.push_back(std::isnan(value) ? KVariant() : KVariant(value));
        return giveVariant(result, arrayOf(values));
    }
    /// False when these data don't lie in cells of the chart.
    bool writeInBook(Node &root, const Node &series, const QByteArray &data, const std::vector<Cell> &cells)
    {
        const auto book = chart()->workbook();
        if (!book)
            return false;
        Workbook changed = *book;
        const bool done = writeCells(root, series, data.constData(), changed, cells);
        if (done)
            chart()->setWorkbook(changed);
        return done;
    }
    /// Cells by their formula, or new values: in the cells if the data lie there, else of the series' own.
    HRESULT setData(const char *method, const VARIANT &value, const char *path, const char *scatterPath)
    {
        return change(method, [&](Node &e, Node &root) {
            const bool scattered = e.find("c:yVal") || hasTwoValues(kindOf(typeOfGroup(*group(root))));
            Node *data = e.make(scattered ? scatterPath : path);
            if (VariantArg(value).isText()) {
                const Range range = Range::parse(KVariant(value).toQString());
                const auto book = chart()->workbook();
                if (range.isEmpty() || !book)
                    return E_INVALIDARG;
                setNumbers(*data, {}, range.toFormula());
                refreshValues(root, *book);
                return S_OK;
            }
            const QVector<KVariant> values = indexesOf(value);
            const bool hasWords = std::any_of(values.begin(), values.end(), [](const KVariant &each) { return VariantArg(each).isText(); });
            std::vector<Cell> cells(size_t(values.size()));
            for (size_t i = 0; i < cells.size(); ++i) {
                const KVariant &each = values[int(i)];
                const bool isText = VariantArg(each).isText();
                cells[i].kind = isText ? Cell::Text : isMissingVariant(each) ? Cell::Empty : Cell::Number;
                cells[i].text = isText ? each.toQString() : QString();
                cells[i].number = isText ? 0 : VariantArg(each).toDouble();
            }
            if (writeInBook(root, e, data->name(), cells))
                return S_OK;
            if (hasWords) {
                QStringList words;
                for (const KVariant &each : values)
                    words.append(each.toQString());
                setTexts(*data, words);
            } else {
                setNumbers(*data, numbersOf(value));
            }
            return S_OK;
        });
    }
};

constexpr int WithHidden = -2; ///< instead of the number of a group

/// Those that are shown, of all groups or of one.
std::vector<int> seriesIndexes(const KCTChartLayer *chart, int group)
{
    std::vector<int> indexes;
    const Node &root = chart->shown();
    const std::vector<Node *> groups = groupsOf(root);
    for (const Node *series : group == WithHidden ? allSeriesOf(root) : seriesOf(root)) {
        if (group < 0 || (size_t(group) < groups.size() && groupOf(root, series) == groups[size_t(group)]))
            indexes.push_back(int(series->number("c:idx")));
    }
    return indexes;
}

template <class Face> class SeriesList : public KChartObject<KMadeItems<Face>> {
public:
    void setGroup(int group) { m_group = group; }
    HRESULT get_Count(int32_t *result) override { return this->read(result, [this](const Node &) { return int32_t(seriesIndexes(this->chart(), m_group).size()); }); }
    HRESULT Item(VARIANT index, ZavSeries **result) override
    {
        if (!this->element())
            return E_ACCESSDENIED;
        const std::vector<int> all = seriesIndexes(this->chart(), m_group);
        const VariantArg wanted(index);
        for (size_t i = 0; i < all.size(); ++i) {
            const bool isIt = wanted.isText() ? codeOf(this->chart()->shown(), { Part::Series, all[i] }) == bstrToQString(wanted.toBstr())
                                              : wanted.toLong() == int(i) + 1;
            if (isIt)
                return createChartObject<KVynSeries>(result, this->GetParent(), this->chart(), PartRef { Part::Series, all[i] });
        }
        return E_INVALIDARG;
    }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        ZavSeries *series = nullptr;
        const HRESULT hr = Item(KVariant(int32_t(index + 1)), &series);
        *out = series;
        return hr;
    }
    int m_group = -1;
};

class KVynSeriesCollection : public SeriesList<vynoldapi::SeriesCollection> {
    CHART_INTERFACES(KVynSeriesCollection, SeriesCollection)
    HRESULT NewSeries(ZavSeries **result) override
    {
        int index = -1;
        const HRESULT hr = change("NewSeries", [&](Node &, Node &root) {
            Node *series = addSeries(root);
            index = int(series->number("c:idx"));
            setTexts(*series->make("c:tx"), { QStringLiteral("Series%1").arg(seriesOf(root).size()) });
            const bool scattered = hasTwoValues(kindOf(typeOfGroup(*groupOf(root, series))));
            setNumbers(*series->make(scattered ? "c:yVal" : "c:val"), { 1 });
            settleSeries(root);
            return S_OK;
        });
        return FAILED(hr) || !result ? hr : createChartObject<KVynSeries>(result, GetParent(), chart(), PartRef { Part::Series, index });
    }
};

class KVynFullSeriesCollection : public SeriesList<vynoldapi::FullSeriesCollection> {
    CHART_INTERFACES(KVynFullSeriesCollection, FullSeriesCollection)
};

// ---------------------------------------------------------------------------------------------------------------- groups

/// The names of all categories, hidden ones included.
static QStringList categoriesOf(const chart::KCTChartLayer &chart)
{
    const auto source = chart.source();
    if (source->groups.empty() || !hiddenCategories(chart.shown()).empty())
        return categoryNames(chart.shown(), chart.workbook().get());
    return source->groups[0].series[0].categories;
}

class KVynChartCategory : public KChartObject<KCoreObject<vynoldapi::ChartCategory>> {
    CHART_INTERFACES(KVynChartCategory, ChartCategory)
    HRESULT get_Name(BSTR *result) override { return element() ? giveText(result, categoriesOf(*chart()).value(part().point)) : E_ACCESSDENIED; }
    HRESULT get_IsFiltered(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &root) { return hiddenCategories(root).count(part().point) ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT put_IsFiltered(VARIANT_BOOL value) override
    {
        const auto book = chart() ? chart()->workbook() : nullptr;
        if (!book)
            return E_FAIL;
        return change("IsFiltered", [&](Node &, Node &root) {
            std::set<int> hidden = hiddenCategories(root);
            const bool isChanged = value ? hidden.insert(part().point).second : hidden.erase(part().point) > 0;
            return !isChanged || setHiddenCategories(root, *book, hidden) ? S_OK : E_FAIL;
        });
    }

protected:
    Node *find(const Node &root, bool) const override { return const_cast<Node *>(&root); }
};

/// The one at an index of a collection, from 0 on. The index stands where other parts have that of a point.
template <class Object, class Collection, class I> 
    HRESULT countedItem(Collection *all, chart::KCTChartLayer *chart, int index, I **result)
{
    int32_t count = 0;
    const HRESULT hr = all->get_Count(&count);
    if (FAILED(hr))
        return hr;
    return index < 0 || index >= count
        ? E_INVALIDARG
        : createChartObject<Object>(result, all->GetParent(), chart, PartRef { Part::None, -1, index });
}

class KVynCategoryCollection : public KChartObject<KMadeItems<vynoldapi::CategoryCollection>> {
    CHART_INTERFACES(KVynCategoryCollection, CategoryCollection)
    HRESULT get_Count(int32_t *result) override
    {
        return read(result, [this](const Node &) { return int32_t(categoriesOf(*chart()).size()); });
    }
    HRESULT Item(VARIANT index, ZavChartCategory **result) override { return countedItem<KVynChartCategory>(this, chart(), VariantArg(index).toLong() - 1, result); }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return countedItem<KVynChartCategory>(this, chart(), index, out); }
};

/// The number of the group stands where others have that of a point.
class KVynChartGroup : public KChartObject<KCoreObject<vynoldapi::ChartGroup>> {
    CHART_INTERFACES(KVynChartGroup, ChartGroup)
    Node *find(const Node &root, bool) const override
    {
        const std::vector<Node *> groups = groupsOf(root);
        return size_t(part().point) < groups.size() ? groups[size_t(part().point)] : nullptr;
    }
    HRESULT SeriesCollection(VARIANT index, IKCoreObject **result) override { return chartSeries(this, chart(), index, part().point, result); }
    HRESULT CategoryCollection(VARIANT index, IKCoreObject **result) override
    {
        zbase::tv_stdptr<KVynCategoryCollection> all;
        const HRESULT hr = createChartObject<KVynCategoryCollection>(all.put(), static_cast<IKCoreObject *>(this), chart(), PartRef());
        if (FAILED(hr) || !result)
            return result ? hr : E_INVALIDARG;
        if (isMissingVariant(index)) {
            *result = all.get();
            (*result)->AddRef();
            return S_OK;
        }
        ZavChartCategory *category = nullptr;
        const HRESULT found = all->Item(index, &category);
        *result = category;
        return found;
    }
    HRESULT get_AxisGroup(int32_t *result) override
    {
        return read(result, [this](const Node &group) {
            const Node *axis = axisOf(chart()->shown(), ValueAxis, true);
            for (const Node *id : axis ? group.all("c:axId") : std::vector<Node *>()) {
                if (id->attribute("val") == axis->value("c:axId"))
                    return 2;
            }
            return 1;
        });
    }
    HRESULT put_AxisGroup(int32_t value) override
    {
        if (value != 1 && value != 2)
            return E_INVALIDARG;
        return change("AxisGroup", [&](Node &group, Node &root) {
            const ChartType type = typeOfGroup(group);
            std::vector<int> indexes;
            for (const Node *series : group.all("c:ser"))
                indexes.push_back(int(series->number("c:idx")));
            for (const int index : indexes)
                changeSeriesType(root, index, type, value == 2);
            return S_OK;
        });
    }
    /// A number that only some kinds of groups have.
#define OF_KINDS(Type, Name, path, missing, least, most, kinds)                                                        \
    HRESULT get_##Name(Type *result) override { return fits(kinds) ? readNumber(result, path, missing) : E_ACCESSDENIED; } \
    HRESULT put_##Name(Type value) override { return fits(kinds) ? writeNumber(#Name, path, double(value), least, most) : E_ACCESSDENIED; }
    bool fits(const char *kinds) const { return element() && QByteArray(kinds).split(' ').contains(element()->name().mid(2)); }
    OF_KINDS(int32_t, DoughnutHoleSize, "c:holeSize", 50, 10, 90, "doughnutChart")
    OF_KINDS(int32_t, FirstSliceAngle, "c:firstSliceAng", 0, 0, 360, "pieChart doughnutChart")
    OF_KINDS(int32_t, GapWidth, "c:gapWidth", 150, 0, 500, "barChart bar3DChart ofPieChart")
    OF_KINDS(int32_t, Overlap, "c:overlap", 0, -100, 100, "barChart")
    OF_KINDS(int32_t, BubbleScale, "c:bubbleScale", 100, 0, 300, "bubbleChart")
    OF_KINDS(int32_t, SecondPlotSize, "c:secondPieSize", 75, 5, 200, "ofPieChart")
#undef OF_KINDS
    CHART_FLAG(VaryByCategories, "c:varyColors", false)
    CHART_FLAG(ShowNegativeBubbles, "c:showNegBubbles", false)
    CHART_WORD(int32_t, SizeRepresents, "c:sizeRepresents", kSizes, "area")
    CHART_WORD(ZavPieSplitType, SplitType, "c:splitType", kSplits, "pos")
    HRESULT get_SplitValue(VARIANT *result) override { return element() ? giveVariant(result, element()->number("c:splitPos")) : E_ACCESSDENIED; }
    HRESULT put_SplitValue(VARIANT value) override { return fits("ofPieChart") ? writeNumber("SplitValue", "c:splitPos", VariantArg(value).toDouble(), 0, Largest) : E_ACCESSDENIED; }
#define EXTRA(Name, path, kinds)                                                                                       \
    HRESULT get_Has##Name(VARIANT_BOOL *result) override                                                               \
    {                                                                                                                  \
        return read(result, [](const Node &group) { return group.find(path) ? VARIANT_TRUE : VARIANT_FALSE; });        \
    }                                                                                                                  \
    HRESULT put_Has##Name(VARIANT_BOOL value) override                                                                 \
    {                                                                                                                  \
        if (value && !fits(kinds))                                                                                     \
            return E_ACCESSDENIED;                                                                                     \
        return change("Has" #Name, [&](Node &group, Node &) { return value ? void(group.make(path)) : group.remove(path), S_OK; }); \
    }
    EXTRA(DropLines, "c:dropLines", "lineChart areaChart stockChart")
    EXTRA(HiLoLines, "c:hiLowLines", "lineChart stockChart")
    EXTRA(SeriesLines, "c:serLines", "barChart ofPieChart")
#undef EXTRA
    HRESULT get_HasUpDownBars(VARIANT_BOOL *result) override { return read(result, [](const Node &group) { return group.find("c:upDownBars") ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasUpDownBars(VARIANT_BOOL value) override
    {
        if (value && !fits("lineChart stockChart"))
            return E_ACCESSDENIED;
        return change("HasUpDownBars", [&](Node &group, Node &) {
            group.remove("c:upDownBars");
            if (value) {
                group.set("c:upDownBars/c:gapWidth", 150);
                group.make("c:upDownBars/c:upBars");
                group.make("c:upDownBars/c:downBars");
            }
            return S_OK;
        });
    }
    Node *radarAxis(const Node &root) const { return fits("radarChart") ? axisOf(root, CategoryAxis) : nullptr; }
    HRESULT get_HasRadarAxisLabels(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) {
            const Node *axis = radarAxis(chart()->shown());
            return axis && !axis->flag("c:delete") && axis->value("c:tickLblPos") != QLatin1String("none") ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_HasRadarAxisLabels(VARIANT_BOOL value) override
    {
        return change("HasRadarAxisLabels", [&](Node &, Node &root) {
            Node *axis = radarAxis(root);
            if (!axis)
                return E_ACCESSDENIED;
            axis->set("c:tickLblPos", value ? "nextTo" : "none");
            if (value)
                axis->set("c:delete", false);
            return S_OK;
        });
    }
    HRESULT get_RadarAxisLabels(ZavTickLabels **result) override
    {
        const Node *axis = element() ? radarAxis(chart()->shown()) : nullptr;
        return axis ? createTickLabels(this, chart(), int64_t(axis->number("c:axId")), result) : E_ACCESSDENIED;
    }
#define PART(Name, path, which)                                                                                        \
    HRESULT get_##Name(Zav##Name **result) override                                                                    \
    {                                                                                                                  \
        return element() && element()->find(path) ? createChartObject<KVyn##Name>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { which, -1, -1, 0, part().point }) : E_ACCESSDENIED; \
    }
    PART(DropLines, "c:dropLines", Part::DropLines)
    PART(HiLoLines, "c:hiLowLines", Part::HighLowLines)
    PART(SeriesLines, "c:serLines", Part::SeriesLines)
    PART(UpBars, "c:upDownBars", Part::UpBars)
    PART(DownBars, "c:upDownBars", Part::DownBars)
#undef PART
    HRESULT get_Index(int32_t *result) override { return read(result, [this](const Node &) { return part().point + 1; }); }
};

class KVynChartGroups : public KChartObject<KMadeItems<vynoldapi::ChartGroups>> {
    CHART_INTERFACES(KVynChartGroups, ChartGroups)
    HRESULT get_Count(int32_t *result) override { return read(result, [this](const Node &) { return int32_t(groupsOf(chart()->shown()).size()); }); }
    HRESULT Item(VARIANT index, ZavChartGroup **result) override { return countedItem<KVynChartGroup>(this, chart(), VariantArg(index).toLong() - 1, result); }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return countedItem<KVynChartGroup>(this, chart(), index, out); }
};

}

std::vector<double> numbersOf(const VARIANT &value)
{
    std::vector<double> numbers;
    for (const KVariant &each : indexesOf(value))
        numbers.push_back(isMissingVariant(each) ? Missing : VariantArg(each).toDouble());
    return numbers;
}

template <class List> static HRESULT listOrItem(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &index, int group, IKCoreObject **out)
{
    zbase::tv_stdptr<List> all;
    const HRESULT hr = createChartObject<List>(all.put(), parent, chart, PartRef());
    if (FAILED(hr) || !out)
        return out ? hr : E_INVALIDARG;
    all->setGroup(group);
    if (isMissingVariant(index)) {
        *out = all.get();
        (*out)->AddRef();
        return S_OK;
    }
    ZavSeries *series = nullptr;
    const HRESULT found = all->Item(index, &series);
    *out = series;
    return found;
}

HRESULT chartSeries(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &index, int group, IKCoreObject **out)
{
    return listOrItem<KVynSeriesCollection>(parent, chart, index, group, out);
}

HRESULT allChartSeries(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &index, IKCoreObject **out)
{
    return listOrItem<KVynFullSeriesCollection>(parent, chart, index, WithHidden, out);
}

HRESULT chartGroups(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &index, IKCoreObject **out)
{
    zbase::tv_stdptr<KVynChartGroups> all;
    const HRESULT hr = createChartObject<KVynChartGroups>(all.put(), parent, chart, PartRef());
    if (FAILED(hr) || !out)
        return out ? hr : E_INVALIDARG;
    if (isMissingVariant(index)) {
        *out = all.get();
        (*out)->AddRef();
        return S_OK;
    }
    ZavChartGroup *group = nullptr;
    const HRESULT found = all->Item(index, &group);
    *out = group;
    return found;
}
