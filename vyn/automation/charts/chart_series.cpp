// Groups of series, series, their points, labels, trend lines and error bars.
#include "vyn/automation/charts/chart_object.h"

#include "core/api/chart_series.h"
#include "core/api/chart_axis.h"
#include "core/chart/chart_filter.h"
#include "core/chart/extensions.h"
#include "vyn/api/framework/index_argument.h"

#include <QSet>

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

bool isOnSecondAxes(const Node &root, const Node *group)
{
    const Node *axis = axisOf(root, ValueAxis, true);
    for (const Node *id : axis && group ? group->all("c:axId") : std::vector<Node *>()) {
        if (id->attribute("val") == axis->value("c:axId"))
            return true;
    }
    return false;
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
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, this->chart(), this->part(), result); }
    CHART_TURN
    CHART_SHADOW
    HRESULT get_AutoText(VARIANT_BOOL *result) override { return this->read(result, [](const Node &e) { return e.find("c:tx") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    /// Without it the present words stay as they are.
    HRESULT put_AutoText(VARIANT_BOOL value) override
    {
        const QString words = !value && this->element() && !this->element()->find("c:tx") && this->part().point >= 0 ? shownWords(this->chart(), this->part()) : QString();
        return this->change("AutoText", value, [&](Node &e, Node &) {
            if (value)
                e.remove("c:tx");
            for (Node *label : value ? this->followers(e, "") : std::vector<Node *>())
                label->remove("c:tx");
            if (!words.isEmpty())
                setWords(e, words);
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
        return code.isEmpty() ? E_INVALIDARG : this->change("NumberFormat", value, [&](Node &e, Node &) {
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
        return this->change("NumberFormatLinked", value, [&](Node &e, Node &) {
            if (value)
                e.remove("c:numFmt");
            return S_OK;
        });
    }
    CHART_LOCAL_FORMAT
    CHART_FLAG(ShowLegendKey, "c:showLegendKey", false)
    CHART_FLAG(ShowSeriesName, "c:showSerName", false)
    CHART_FLAG(ShowCategoryName, "c:showCatName", false)
    CHART_FLAG(ShowValue, "c:showVal", false)
    // Only some kinds of charts have these.
    bool isOf(const char *child) const { return this->element() && allowsInSeries(groupOf(this->chart()->shown(), findSeries(this->chart()->shown(), this->part().series))->name(), child); }
    HRESULT writePart(const char *property, const char *path, const char *kind, VARIANT_BOOL value)
    {
        return isOf(kind) ? this->writeFlag(property, path, value) : !this->element() ? E_ACCESSDENIED : value ? E_FAIL : S_OK;
    }
    HRESULT get_ShowPercentage(VARIANT_BOOL *result) override { return this->readFlag(result, "c:showPercent", false); }
    HRESULT put_ShowPercentage(VARIANT_BOOL value) override { return writePart("ShowPercentage", "c:showPercent", "c:explosion", value); }
    HRESULT get_ShowBubbleSize(VARIANT_BOOL *result) override { return this->readFlag(result, "c:showBubbleSize", false); }
    HRESULT put_ShowBubbleSize(VARIANT_BOOL value) override { return writePart("ShowBubbleSize", "c:showBubbleSize", "c:bubbleSize", value); }
    HRESULT get_Type(VARIANT *result) override
    {
        const Node *e = this->element();
        if (!e)
            return E_ACCESSDENIED;
        // By value, percentage, category and size; other combinations have no number.
        static const QHash<int, int> types = { { 0, NoLabels }, { 1, 2 }, { 2, 3 }, { 4, 4 }, { 6, 5 }, { 8, 6 } };
        const int shown = e->flag("c:showVal") + 2 * e->flag("c:showPercent") + 4 * e->flag("c:showCatName") + 8 * e->flag("c:showBubbleSize");
        return giveVariant(result, int32_t(types.value(shown)));
    }
    HRESULT put_Type(VARIANT value) override
    {
        constexpr int Percent = 3, LabelAndPercent = 5, Bubble = 6;
        if (!VariantArg(value).isNumber())
            return E_INVALIDARG;
        const int wanted = VariantArg(value).toLong(), type = wanted < 2 || wanted > Bubble ? NoLabels : wanted;
        const KVariant usual;
        return this->change("Type", value, [&](Node &e, Node &) {
            if (((type == Percent || type == LabelAndPercent) && !isOf("c:explosion")) || (type == Bubble && !isOf("c:bubbleSize")))
                return E_FAIL;
            const LabelParts parts { type, usual, usual, usual, usual, usual, usual, usual };
            parts.showIn(e);
            for (Node *label : this->followers(e, ""))
                parts.showIn(*label);
            return S_OK;
        });
    }
    HRESULT get_Position(ZavDataLabelPosition *result) override
    {
        const Node *layout = this->element() ? this->element()->find("c:layout/c:manualLayout") : nullptr;
        if (result && layout && (layout->number("c:x") != 0 || layout->number("c:y") != 0))
            return *result = ZavDataLabelPosition(Moved), S_OK;
        return this->readWord(result, "c:dLblPos", kPlaces, "bestFit");
    }
    HRESULT put_Position(ZavDataLabelPosition value) override
    {
        if (int(value) == Moved)
            return this->element() ? S_OK : E_ACCESSDENIED;
        for (const ChartWord &place : kPlaces) {
            if (place.number != int(value))
                continue;
            return this->change("Position", value, [&](Node &e, Node &root) {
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
    HRESULT get_Separator(VARIANT *result) override
    {
        const Node *e = this->element(), *own = e ? e->find("c:separator") : nullptr;
        return !e ? E_ACCESSDENIED : giveVariant(result, own ? KVariant(own->text()) : KVariant(int32_t(Automatic)));
    }
    HRESULT put_Separator(VARIANT value) override
    {
        const bool isAutomatic = VariantArg(value).isNumber() && VariantArg(value).toLong() == Automatic;
        if (!isAutomatic && !VariantArg(value).isText())
            return E_INVALIDARG;
        const QString text = KVariant(value).toQString();
        return this->change("Separator", value, [&](Node &e, Node &) {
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
        return this->change("ShowRange", value, [&](Node &e, Node &) {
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
        return this->change("RangeFormula", value, [&](Node &, Node &root) { return setLabelCells(*findSeries(root, this->part().series), *book, cells), S_OK; });
    }

private:
    enum { Automatic = 1, Moved = 7 };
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
        return element() ? VynChartShapeTreeApiFactory::CreateChartCharacters(this, chart(), part(), VariantArg(start).toLong(1), VariantArg(length).toLong(-1), result) : E_ACCESSDENIED;
    }
    HRESULT get_IsTrendlineLabel(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) { return part().part == Part::TrendlineLabel ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT get_Text(BSTR *result) override { return element() ? giveText(result, shownWords(chart(), part())) : E_ACCESSDENIED; }
    HRESULT put_Text(BSTR value) override
    {
        const QString text = bstrToQString(value);
        return change("Text", value, [&](Node &, Node &root) { return changeWords(root, chart(), part(), text); });
    }
    CHART_FORMULAS
    HRESULT get_LabelHeight(double *result) override { return get_Height(result); }
    HRESULT get_LabelWidth(double *result) override { return get_Width(result); }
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
        const HRESULT hr = check(index);
        return FAILED(hr) ? hr : createChartObject<KVynDataLabel>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { Part::Labels, part().series, VariantArg(index).toLong() - 1 });
    }
    HRESULT CloneDataLabel(VARIANT index) override
    {
        const HRESULT hr = check(index);
        return FAILED(hr) ? hr : change("CloneDataLabel", [&](Node &labels, Node &) {
            // Words and places stay their own.
            static const QSet<QByteArray> own { "c:idx", "c:layout", "c:tx", "c:delete", "c:dLbl", "c:showLeaderLines", "c:leaderLines", "c:extLst" };
            std::vector<Node *> all = followers(labels, "");
            const auto model = std::find_if(all.begin(), all.end(), [&](const Node *label) { return int(label->number("c:idx")) == VariantArg(index).toLong() - 1; });
            const std::unique_ptr<Node> look = model == all.end() ? labels.clone() : (*model)->clone();
            all.push_back(&labels);
            for (Node *label : all) {
                std::vector<const Node *> old;
                for (const auto &child : label->children()) {
                    if (!own.contains(child->name()))
                        old.push_back(child.get());
                }
                for (const Node *child : old)
                    label->remove(child);
                for (const auto &child : look->children()) {
                    if (!own.contains(child->name()))
                        label->put(child->clone());
                }
            }
            return S_OK;
        });
    }
    // Each label has its own.
    HRESULT get_Width(double *) override { return E_ACCESSDENIED; }
    HRESULT get_Height(double *) override { return E_ACCESSDENIED; }

protected:
    std::vector<Node *> followers(Node &labels, const char *) const override
    {
        std::vector<Node *> shown = labels.all("c:dLbl");
        shown.erase(std::remove_if(shown.begin(), shown.end(), [](const Node *label) { return label->flag("c:delete"); }), shown.end());
        return shown;
    }

private:
    HRESULT check(const VARIANT &index)
    {
        int32_t count = 0;
        const int number = VariantArg(index).isNumber() ? VariantArg(index).toLong() : 0;
        const HRESULT hr = get_Count(&count);
        return FAILED(hr) ? hr : number < 1 || number > count ? E_INVALIDARG : S_OK;
    }
};

// ---------------------------------------------------------------------------------------------------------------- points

/// What series and points have in common.
template <class I> class PointLook : public KChartPart<I> {
public:
    /// Of rings only the outer one has room to come apart.
    HRESULT get_Explosion(int32_t *result) override { return this->readNumber(result, "c:explosion", 0); }
    HRESULT put_Explosion(int32_t value) override
    {
        const Node *series = this->element() ? findSeries(this->chart()->shown(), this->part().series) : nullptr;
        const Node *group = series ? groupOf(this->chart()->shown(), series) : nullptr;
        if (group && group->is("c:doughnutChart") && group->all("c:ser").back() != series)
            return E_FAIL;
        return this->writeNumber("Explosion", "c:explosion", value, 0, 400);
    }
    CHART_FLAG(InvertIfNegative, "c:invertIfNegative", false)
    CHART_NUMBER(int32_t, MarkerSize, "c:marker/c:size", 7, 2, 72)
    HRESULT get_MarkerStyle(ZavMarkerStyle *result) override { return this->readWord(result, "c:marker/c:symbol", kMarkers, "auto"); }
    /// Automatic signs have no size and look of their own.
    HRESULT put_MarkerStyle(ZavMarkerStyle value) override
    {
        const auto *sign = std::find_if(std::begin(kMarkers), std::end(kMarkers), [value](const ChartWord &word) { return word.number == int(value); });
        return sign == std::end(kMarkers) ? E_INVALIDARG : this->change("MarkerStyle", value, [&](Node &e, Node &root) {
            if (!allows(root, e, "c:marker/c:symbol"))
                return refusal();
            std::vector<Node *> all = this->followers(e, "c:marker");
            all.push_back(&e);
            for (Node *each : all) {
                Node *marker = each->make("c:marker");
                marker->set("c:symbol", sign->word);
                for (const char *own : { "c:size", "c:spPr" }) {
                    if (sign == kMarkers)
                        marker->remove(own);
                }
            }
            return S_OK;
        });
    }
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
        return this->change("InvertColor", value, [&](Node &e, Node &root) {
            if (!allows(root, e, "c:invertIfNegative"))
                return E_FAIL;
            Node *extension = extensionOf(e, kInvertExtension, true);
            extension->clear();
            const QColor color(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
            extension->make("c14:invertSolidFillFmt/c14:spPr/a:solidFill/a:srgbClr")->setAttribute("val", color.name().mid(1).toUpper());
            return S_OK;
        });
    }

protected:
    HRESULT refusal() const override { return E_FAIL; }
    /// As many units as one of several pictures stands for.
    template <class T> HRESULT readPictureUnit(T *result) const
    {
        return this->read(result, [](const Node &e) {
            return e.value("c:pictureOptions/c:pictureFormat") == QLatin1String("stackScale") ? T(e.number("c:pictureOptions/c:pictureStackUnit", 1)) : T(0);
        });
    }
    HRESULT writePictureUnit(const char *property, double value)
    {
        const drawing::Fill fill = this->element() ? this->chart()->fillOf(this->part()) : drawing::Fill();
        const bool hasPicture = fill.type() == drawing::FillPicture || fill.type() == drawing::FillPattern;
        return hasPicture ? this->writeNumber(property, "c:pictureOptions/c:pictureStackUnit", value, 1e-9, Largest) : E_ACCESSDENIED;
    }
    /// Signs that nobody chose differ from series to series.
    HRESULT readMarker(ZavMarkerStyle *result)
    {
        const HRESULT hr = this->get_MarkerStyle(result);
        if (FAILED(hr) || int(*result) != kMarkers[0].number)
            return hr;
        const QByteArray form = automaticMarker(this->part().series);
        for (const ChartWord &sign : kMarkers)
            *result = form == sign.word ? ZavMarkerStyle(sign.number) : *result;
        return S_OK;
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
        VARIANT_BOOL isShown = VARIANT_FALSE;
        if (value && get_HasDataLabel(&isShown) == S_OK && isShown)
            return S_OK; // what it says stays
        return change("HasDataLabel", value, [&](Node &, Node &root) {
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
    HRESULT get_PictureUnit(int32_t *result) override { return readPictureUnit(result); }
    HRESULT put_PictureUnit(int32_t value) override { return writePictureUnit("PictureUnit", value); }
    HRESULT get_PictureUnit2(double *result) override { return readPictureUnit(result); }
    HRESULT put_PictureUnit2(double value) override { return writePictureUnit("PictureUnit2", value); }
    HRESULT get_MarkerStyle2(ZavMarkerStyle *result) override { return readMarker(result); }
    bool hasSign() const { return element() && allowsInSeries(groupOf(chart()->shown(), findSeries(chart()->shown(), part().series))->name(), "c:marker"); }
    // A sign is only a place.
    HRESULT get_Width(double *result) override { return result && hasSign() ? (*result = 0, S_OK) : PointLook::get_Width(result); }
    HRESULT get_Height(double *result) override { return result && hasSign() ? (*result = 0, S_OK) : PointLook::get_Height(result); }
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
        return change("SecondaryPlot", value, [&](Node &, Node &root) {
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
    HRESULT _ApplyDataLabels(int32_t type, VARIANT key, VARIANT text, VARIANT lines, VARIANT *result) override
    {
        const KVariant none;
        return ApplyDataLabels(type, key, text, lines, none, none, none, none, none, none, result);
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
    HRESULT get_Backward2(double *result) override { return get_Backward(result); }
    HRESULT put_Backward2(double value) override { return put_Backward(value); }
    HRESULT get_Forward2(double *result) override { return get_Forward(result); }
    HRESULT put_Forward2(double value) override { return put_Forward(value); }
    HRESULT get_DataLabel(ZavDataLabel **result) override
    {
        const Node *e = element();
        return e && (e->flag("c:dispEq") || e->flag("c:dispRSqr"))
            ? createChartObject<KVynDataLabel>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { Part::TrendlineLabel, part().series, part().point })
            : E_ACCESSDENIED;
    }
    HRESULT get_DisplayEquation(VARIANT_BOOL *result) override { return readFlag(result, "c:dispEq", false); }
    HRESULT put_DisplayEquation(VARIANT_BOOL value) override { return showInLabel("DisplayEquation", "c:dispEq", value); }
    HRESULT get_DisplayRSquared(VARIANT_BOOL *result) override { return readFlag(result, "c:dispRSqr", false); }
    HRESULT put_DisplayRSquared(VARIANT_BOOL value) override { return showInLabel("DisplayRSquared", "c:dispRSqr", value); }
    /// A label that goes away takes somebody's words along.
    HRESULT showInLabel(const char *property, const char *path, VARIANT_BOOL value)
    {
        return change(property, value, [&](Node &e, Node &) {
            e.set(path, value != 0);
            Node *label = e.find("c:trendlineLbl");
            if (label && !e.flag("c:dispEq") && !e.flag("c:dispRSqr"))
                label->remove("c:tx");
            return S_OK;
        });
    }
    HRESULT get_Index(int32_t *result) override { return read(result, [this](const Node &) { return part().point + 1; }); }
    HRESULT get_Intercept(double *result) override { return readNumber(result, "c:intercept", 0); }
    HRESULT put_Intercept(double value) override
    {
        // Curves that grow by shares never reach zero.
        const bool isGrowth = element() && element()->value("c:trendlineType") == QLatin1String("exp");
        return writeNumber("Intercept", "c:intercept", isGrowth && value <= 0 ? 1 : value, -Largest, Largest);
    }
    HRESULT get_InterceptIsAuto(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:intercept") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_InterceptIsAuto(VARIANT_BOOL value) override
    {
        return change("InterceptIsAuto", value, [&](Node &e, Node &) { return value ? e.remove("c:intercept") : void(e.set("c:intercept", 0)), S_OK; });
    }
    HRESULT put_Name(BSTR value) override
    {
        const QString name = bstrToQString(value);
        return change("Name", value, [&](Node &e, Node &) { return e.make("c:name")->setText(name), S_OK; });
    }
    HRESULT get_NameIsAuto(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:name") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_NameIsAuto(VARIANT_BOOL value) override
    {
        return change("NameIsAuto", value, [&](Node &e, Node &) {
            if (value)
                e.remove("c:name");
            return S_OK;
        });
    }
    HRESULT get_Order(int32_t *result) override { return readNumber(result, "c:order", 2); }
    HRESULT put_Order(int32_t value) override { return writeNumber("Order", "c:order", std::clamp(value, 2, 6), 2, 6); }
    HRESULT get_Period(int32_t *result) override { return readNumber(result, "c:period", 2); }
    HRESULT put_Period(int32_t value) override
    {
        const Series *series = element() ? seriesIn(*chart()->source(), part().series) : nullptr;
        return series ? writeNumber("Period", "c:period", value, 2, std::min(255.0, double(series->values.size()) - 1)) : E_ACCESSDENIED;
    }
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
        if (!element() || !result)
            return result ? E_ACCESSDENIED : E_INVALIDARG;
        return apiCall(this, documentOf(chart()), { apiName(), "Add" }, [&] {
            zbase::tv_stdptr<KVynTrendline> line;
            HRESULT hr = change("Add", [&](Node &, Node &root) { return addTrendline(root, part().series, word) ? S_OK : E_FAIL; });
            hr = FAILED(hr) ? hr : at(int(element()->all("c:trendline").size()) - 1, line.put());
            // Others than numbers are passed over.
            const auto number = [&](const VARIANT &value, auto set) {
                if (SUCCEEDED(hr) && VariantArg(value).isNumber())
                    hr = set(VariantArg(value).toDouble());
            };
            number(order, [&](double value) { return line->put_Order(int(value)); });
            number(period, [&](double value) { return line->put_Period(int(value)); });
            number(forward, [&](double value) { return line->put_Forward(value); });
            number(backward, [&](double value) { return line->put_Backward(value); });
            number(intercept, [&](double value) { return line->put_Intercept(value); });
            if (SUCCEEDED(hr) && (equation.vt & VT_TYPEMASK) == VT_BOOL)
                hr = line->put_DisplayEquation(VariantArg(equation).toBool() ? VARIANT_TRUE : VARIANT_FALSE);
            if (SUCCEEDED(hr) && (rSquared.vt & VT_TYPEMASK) == VT_BOOL)
                hr = line->put_DisplayRSquared(VariantArg(rSquared).toBool() ? VARIANT_TRUE : VARIANT_FALSE);
            if (SUCCEEDED(hr) && VariantArg(name).isText())
                hr = line->put_Name(VariantArg(name).toBstr());
            if (SUCCEEDED(hr))
                *result = line.detach();
            return hr;
        });
    }
    HRESULT get_Count(int32_t *result) override { return read(result, [](const Node &series) { return int32_t(series.all("c:trendline").size()); }); }
    HRESULT Item(VARIANT index, ZavTrendline **result) override { return VariantArg(index).isNumber() ? at(VariantArg(index).toLong() - 1, result) : E_INVALIDARG; }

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
    HRESULT get_ErrorBars2(IKCoreObject **result) override
    {
        const bool hasBoth = element() && findErrorBars(*element(), true) && findErrorBars(*element(), false);
        return hasBoth ? give<KVynErrorBars>(inside(Part::ErrorBars, 0), result) : E_ACCESSDENIED;
    }
    HRESULT get_HasDataLabels(VARIANT_BOOL *result) override { return read(result, [this](const Node &) { return data() && data()->labels.any() ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasDataLabels(VARIANT_BOOL value) override
    {
        return change("HasDataLabels", value, [&](Node &, Node &root) { return setLabels(root, part().series, value ? "" : "none"), S_OK; });
    }
    HRESULT get_HasErrorBars(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:errBars") ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasErrorBars(VARIANT_BOOL value) override
    {
        // As long as the steps of the value axis.
        zbase::tv_stdptr<IKCoreObject> axis;
        double length = 1;
        if (element() && SUCCEEDED(chartAxes(this, chart(), KVariant(int32_t(ValueAxis)), 1, axis.put()))) {
            if (const auto values = zbase::queryInterface<ZavAxis>(axis.get()))
                values->get_MajorUnit(&length);
        }
        return change("HasErrorBars", value, [&](Node &e, Node &root) {
            if (!value || !e.find("c:errBars"))
                setErrorBars(root, part().series, value ? "fixedVal" : "", length > 0 ? length : 1);
            return S_OK;
        });
    }
    HRESULT get_PlotOrder(int32_t *result) override { return read(result, [](const Node &e) { return int32_t(e.number("c:order")) + 1; }); }
    HRESULT put_PlotOrder(int32_t value) override
    {
        return change("PlotOrder", value, [&](Node &e, Node &root) {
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
        return change("ChartType", value, [&](Node &, Node &root) { return changeSeriesType(root, part().series, type, isSecondary(root)), S_OK; });
    }
    bool isSecondary(const Node &root) const { return isOnSecondAxes(root, group(root)); }
    HRESULT get_AxisGroup(int32_t *result) override { return read(result, [this](const Node &) { return isSecondary(chart()->shown()) ? 2 : 1; }); }
    HRESULT put_AxisGroup(int32_t value) override
    {
        if (value != 1 && value != 2)
            return E_INVALIDARG;
        return change("AxisGroup", value, [&](Node &, Node &root) {
            if (group(root)->all("c:axId").empty())
                return E_FAIL;
            changeSeriesType(root, part().series, typeOfGroup(*group(root)), value == 2);
            return isSecondary(root) == (value == 2) ? S_OK : E_FAIL;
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
        return change("HasLeaderLines", value, [&](Node &e, Node &root) {
            // Only slices have lines that every program knows.
            Node *labels = allowsInSeries(groupOf(root, &e)->name(), "c:explosion") ? e.find("c:dLbls") : nullptr;
            return labels ? (labels->set("c:showLeaderLines", value != 0), S_OK) : E_ACCESSDENIED;
        });
    }
    HRESULT get_PictureUnit(double *result) override { return readPictureUnit(result); }
    HRESULT put_PictureUnit(double value) override { return writePictureUnit("PictureUnit", value); }
    HRESULT get_MarkerStyleEx(ZavMarkerStyle *result) override { return readMarker(result); }
    HRESULT get_IsFiltered(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) { return isSeriesShown(chart()->shown(), part().series) ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_IsFiltered(VARIANT_BOOL value) override
    {
        return change("IsFiltered", value, [&](Node &, Node &root) { return setSeriesFiltered(root, part().series, value != 0) ? S_OK : E_FAIL; });
    }
    HRESULT put_Name(BSTR value) override
    {
        const QString name = bstrToQString(value);
        return change("Name", value, [&](Node &e, Node &root) {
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
        return change("Formula", value, [&](Node &e, Node &root) {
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
        const auto isAmount = [](const VARIANT &value) { return isMissingVariant(value) || VariantArg(value).isNumber() || (value.vt & VT_ARRAY); };
        if (!kind || (direction != 1 && direction != -4168) || !isAmount(amount) || !isAmount(minus))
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
    HRESULT _ApplyDataLabels(int32_t type, VARIANT key, VARIANT text, VARIANT lines, VARIANT *result) override
    {
        const KVariant none;
        return ApplyDataLabels(type, key, text, lines, none, none, none, none, none, none, result);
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
                if (!isText && !isMissingVariant(each) && !VariantArg(each).isNumber() && VariantArg(each).type() != VT_DATE)
                    return E_INVALIDARG;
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

/// Its parent is its group, be it reached from there or from the chart.
HRESULT createSeries(IKCoreObject *parent, KCTChartLayer *chart, int index, ZavSeries **out);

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
            const bool isIt = !wanted.isText() && !wanted.isNumber() ? false
                : wanted.isText() ? codeOf(this->chart()->shown(), { Part::Series, all[i] }) == bstrToQString(wanted.toBstr())
                                              : wanted.toLong() == int(i) + 1;
            if (isIt)
                return createSeries(this->GetParent(), this->chart(), all[i], result);
        }
        return wanted.isText() ? E_FAIL : E_INVALIDARG;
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
            const auto book = chart()->workbook();
            Workbook grown = book ? *book : Workbook();
            const QString name = QStringLiteral("Series%1").arg(seriesOf(root).size());
            if (book && putInCells(root, *series, grown, name)) {
                chart()->setWorkbook(grown);
            } else {
                setTexts(*series->make("c:tx"), { name });
                const bool scattered = hasTwoValues(kindOf(typeOfGroup(*groupOf(root, series))));
                setNumbers(*series->make(scattered ? "c:yVal" : "c:val"), { 1 });
            }
            settleSeries(root);
            return S_OK;
        });
        return FAILED(hr) || !result ? hr : createSeries(GetParent(), chart(), index, result);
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
    QStringList longest;
    for (const Group &group : source->groups) {
        for (const Series &series : group.series)
            longest = series.categories.size() > longest.size() ? series.categories : longest;
    }
    return longest;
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
        return change("IsFiltered", value, [&](Node &, Node &root) {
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
    HRESULT Item(VARIANT index, ZavChartCategory **result) override { return countedItem<KVynChartCategory>(this, chart(), VariantArg(index).isNumber() ? VariantArg(index).toLong() - 1 : -1, result); }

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
        return read(result, [this](const Node &group) { return isOnSecondAxes(chart()->shown(), &group) ? 2 : 1; });
    }
    HRESULT put_AxisGroup(int32_t value) override
    {
        if (value != 1 && value != 2)
            return E_INVALIDARG;
        return change("AxisGroup", value, [&](Node &group, Node &root) {
            const ChartType type = typeOfGroup(group);
            std::vector<int> indexes;
            for (const Node *series : group.all("c:ser"))
                indexes.push_back(int(series->number("c:idx")));
            for (const int index : indexes) {
                changeSeriesType(root, index, type, value == 2);
                if (isOnSecondAxes(root, groupOf(root, findSeries(root, index))) != (value == 2))
                    return E_FAIL;
            }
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
    HRESULT get_VaryByCategories(VARIANT_BOOL *result) override { return readFlag(result, "c:varyColors", false); }
    /// Colours of single series and points would hide the new ones.
    HRESULT put_VaryByCategories(VARIANT_BOOL value) override
    {
        return change("VaryByCategories", value, [&](Node &group, Node &root) {
            if (!allows(root, group, "c:varyColors"))
                return E_INVALIDARG;
            group.set("c:varyColors", value != 0);
            for (Node *series : group.all("c:ser")) {
                std::vector<Node *> all = series->all("c:dPt");
                all.push_back(series);
                for (Node *each : all) {
                    if (each->find("c:spPr"))
                        setFill(*each, {});
                }
            }
            return S_OK;
        });
    }
    CHART_FLAG(ShowNegativeBubbles, "c:showNegBubbles", false)
    CHART_WORD(int32_t, SizeRepresents, "c:sizeRepresents", kSizes, "area")
    CHART_WORD(ZavPieSplitType, SplitType, "c:splitType", kSplits, "pos")
    /// How many slices, or which values, go into the second plot; a third of them unless somebody says so.
    HRESULT get_SplitValue(VARIANT *result) override
    {
        if (!element())
            return E_ACCESSDENIED;
        const std::vector<Node *> series = element()->all("c:ser");
        const Series *first = fits("ofPieChart") && !series.empty() ? seriesIn(*chart()->source(), int(series[0]->number("c:idx"))) : nullptr;
        if (!first)
            return giveVariant(result, 0.0);
        const QString type = element()->value("c:splitType", QStringLiteral("auto"));
        const double said = element()->number("c:splitPos"), count = double(first->values.size());
        if (type == QLatin1String("val") || type == QLatin1String("percent"))
            return giveVariant(result, said);
        const double slices = std::min(std::floor(said), count);
        return giveVariant(result, type == QLatin1String("cust") ? 0 : slices > 0 || type == QLatin1String("pos") ? slices : std::ceil(count / 3));
    }
    HRESULT put_SplitValue(VARIANT value) override { return !VariantArg(value).isNumber() ? E_INVALIDARG : fits("ofPieChart") ? writeNumber("SplitValue", "c:splitPos", VariantArg(value).toDouble(), 0, Largest) : E_ACCESSDENIED; }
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
        return change("HasUpDownBars", value, [&](Node &group, Node &) {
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
        return element() && !fits("radarChart") ? E_FAIL : read(result, [this](const Node &) {
            const Node *axis = radarAxis(chart()->shown());
            return axis && !axis->flag("c:delete") && axis->value("c:tickLblPos") != QLatin1String("none") ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_HasRadarAxisLabels(VARIANT_BOOL value) override
    {
        return change("HasRadarAxisLabels", value, [&](Node &, Node &root) {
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
        return axis && axis->value("c:tickLblPos") != QLatin1String("none") ? VynChartShapeTreeApiFactory::CreateTickLabels(this, chart(), int64_t(axis->number("c:axId")), result) : E_ACCESSDENIED;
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

HRESULT createSeries(IKCoreObject *parent, KCTChartLayer *chart, int index, ZavSeries **out)
{
    const PartRef series { Part::Series, index };
    if (parent && zbase::queryInterface<ZavChartGroup>(parent))
        return createChartObject<KVynSeries>(out, parent, chart, series);
    const Node &root = chart->shown();
    const Node *node = findSeries(root, index);
    const std::vector<Node *> groups = groupsOf(root);
    const auto own = std::find(groups.begin(), groups.end(), node ? groupOf(root, node) : nullptr);
    zbase::tv_stdptr<KVynChartGroup> group;
    const HRESULT hr = createChartObject<KVynChartGroup>(group.put(), parent, chart, PartRef { Part::None, -1, own == groups.end() ? 0 : int(own - groups.begin()) });
    return FAILED(hr) ? hr : createChartObject<KVynSeries>(out, static_cast<IKCoreObject *>(group.get()), chart, series);
}

class KVynChartGroups : public KChartObject<KMadeItems<vynoldapi::ChartGroups>> {
    CHART_INTERFACES(KVynChartGroups, ChartGroups)
    HRESULT get_Count(int32_t *result) override { return read(result, [this](const Node &) { return int32_t(groupsOf(chart()->shown()).size()); }); }
    HRESULT Item(VARIANT index, ZavChartGroup **result) override { return countedItem<KVynChartGroup>(this, chart(), VariantArg(index).isNumber() ? VariantArg(index).toLong() - 1 : -1, result); }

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

HRESULT VynChartShapeTreeApiFactory::createOfSeries(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    switch (part.part) {
    case Part::Marker:
    case Part::Series:
        return part.point < 0 ? createChartObject<KVynSeries>(out, parent, chart, PartRef { Part::Series, part.series })
                              : createChartObject<KVynDataPoint>(out, parent, chart, PartRef { Part::Series, part.series, part.point });
    case Part::Labels:
        return part.point < 0 ? createChartObject<KVynDataLabels>(out, parent, chart, part) : createChartObject<KVynDataLabel>(out, parent, chart, part);
    case Part::TrendlineLabel: return createChartObject<KVynDataLabel>(out, parent, chart, part);
    case Part::Trendline: return createChartObject<KVynTrendline>(out, parent, chart, part);
    case Part::ErrorBars: return createChartObject<KVynErrorBars>(out, parent, chart, part);
    case Part::LeaderLines: return createChartObject<KVynLeaderLines>(out, parent, chart, part);
    case Part::SeriesLines: return createChartObject<KVynSeriesLines>(out, parent, chart, part);
    case Part::DropLines: return createChartObject<KVynDropLines>(out, parent, chart, part);
    case Part::HighLowLines: return createChartObject<KVynHiLoLines>(out, parent, chart, part);
    case Part::UpBars: return createChartObject<KVynUpBars>(out, parent, chart, part);
    case Part::DownBars: return createChartObject<KVynDownBars>(out, parent, chart, part);
    default: return S_FALSE;
    }
}
