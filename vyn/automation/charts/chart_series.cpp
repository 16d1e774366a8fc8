// Series, their points, trend lines and error bars.
#include "vyn/automation/charts/chart_series.h"

#include "core/base/list_place.h"
#include "core/chart/chart_filter.h"
#include "core/chart/extensions.h"
#include "vyn/api/framework/index_argument.h"
#include "vyn/api/framework/numbered_items.h"

#include <QRegularExpression>
#include <QSet>

using namespace chart;
using namespace oldapi;

// Matches the stored index, not the position in a group, so all groups are searched until one
// fits. The pointer leads into source and lives no longer than it does. Null means no series has
// this index, and callers have to test for it.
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

namespace {

// Pairs the word in the file with the number of the API, so 8 is written as "circle" and "circle"
// is read as 8. "auto" has to stay the first entry: put_MarkerStyle compares with the address of
// the table and readMarker with kMarkers[0].
constexpr ChartWord kMarkers[] = { { "auto", -4105 }, { "none", -4142 }, { "square", 1 }, { "diamond", 2 }, { "triangle", 3 }, { "star", 5 },
    { "circle", 8 }, { "plus", 9 }, { "x", -4168 }, { "dash", -4115 }, { "dot", -4118 }, { "picture", -4147 } };
// Add of the trend lines accepts just the numbers listed here and passes the word on, so -4132
// becomes "linear".
constexpr ChartWord kCurves[] = { { "linear", -4132 }, { "log", -4133 }, { "poly", 3 }, { "power", 4 }, { "exp", 5 }, { "movingAvg", 6 } };
// ErrorBar refuses a type that has no entry here, and it treats the word "cust" apart because its
// amounts go into c:plus and c:minus.
constexpr ChartWord kErrors[] = { { "fixedVal", 1 }, { "percentage", 2 }, { "stdErr", 4 }, { "stdDev", -4155 }, { "cust", -4114 } };
constexpr ChartWord kPictures[] = { { "stretch", 1 }, { "stack", 2 }, { "stackScale", 3 } };

// Has nothing of its own beyond what a chart part brings. get_LeaderLines of the series hands one
// out only while c:showLeaderLines is set.
class KVynLeaderLines : public KChartPart<vynoldapi::LeaderLines> {
    CHART_INTERFACES(KVynLeaderLines, LeaderLines)
};

// Answers for the first series of a group alone. For a later series, or an index that no group
// starts with, the set is empty, so none of its points counts as being in the second plot.
std::set<int> secondPoints(const Source &source, int series)
{
    for (const Group &group : source.groups) {
        // The empty test has to come first, since group.series[0] is read right after it.
        if (!group.series.empty() && group.series[0].index == series)
            return secondPoints(group);
    }
    return {};
}

// ---------------------------------------------------------------------------------------------------------------- points

/// What series and points have in common.
template <class I> class PointLook : public KChartPart<I> {
public:
    /// What a point doesn't say for itself is as in its series.
    const Node *around() const { return this->element() && this->part().point >= 0 ? findSeries(this->chart()->shown(), this->part().series) : nullptr; }
    // The point's own flag wins, then the one of its series, then missing. For a part without a
    // series around it, missing goes to the base class unchanged.
    HRESULT readFlag(VARIANT_BOOL *result, const char *path, bool missing) const
    {
        return KChartPart<I>::readFlag(result, path, around() ? around()->flag(path, missing) : missing);
    }
    // Works like readFlag. With c:explosion absent in the point and 25 in its series the result is
    // 25; with neither it is the caller's missing, here 0.
    template <class T> HRESULT readNumber(T *result, const char *path, double missing) const
    {
        return KChartPart<I>::readNumber(result, path, around() ? around()->number(path, missing) : missing);
    }
    // The series' word takes the place of the default before the base class looks the word up in
    // the table.
    template <class T, size_t Count> HRESULT readWord(T *result, const char *path, const ChartWord (&words)[Count], const char *missing) const
    {
        // The bytes need a named variable, because word.constData() points into them until the
        // call below has returned.
        const QByteArray word = around() ? around()->value(path, QString::fromLatin1(missing)).toLatin1() : QByteArray(missing);
        return KChartPart<I>::readWord(result, path, words, word.constData());
    }
    /// Of rings only the outer one has room to come apart.
    HRESULT get_Explosion(int32_t *result) override { return this->readNumber(result, "c:explosion", 0); }
    HRESULT put_Explosion(int32_t value) override
    {
        // Both nodes come from the same shown tree, so the test below can compare them by address.
        const Node *series = this->element() ? findSeries(this->chart()->shown(), this->part().series) : nullptr;
        const Node *group = series ? groupOf(this->chart()->shown(), series) : nullptr;
        // The outer ring is the last c:ser of its group. Inner rings are refused here, before a
        // change is begun.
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
        // Numbers that aren't in the table end in E_INVALIDARG before a change begins. 8 finds
        // "circle", while 4 finds nothing.
        const auto *sign = std::find_if(std::begin(kMarkers), std::end(kMarkers), [value](const ChartWord &word) { return word.number == int(value); });
        return sign == std::end(kMarkers) ? E_INVALIDARG : this->change("MarkerStyle", value, [&](Node &e, Node &root) {
            // Some chart types have no markers, and the answer to that is left to refusal(), which
            // is virtual.
            if (!allows(root, e, "c:marker/c:symbol"))
                return refusal();
            // Points with a marker of their own wouldn't notice a new one in the series, so they
            // are changed along with it. Points without one need nothing, as they read the series'
            // marker through around().
            std::vector<Node *> all = this->followers(e, "c:marker");
            all.push_back(&e);
            for (Node *each : all) {
                Node *marker = each->make("c:marker");
                marker->set("c:symbol", sign->word);
                for (const char *own : { "c:size", "c:spPr" }) {
                    // An address is compared here, not a word: true only for the first table
                    // entry, "auto". Other signs keep the size and look they had.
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
        // The file has the colour as hexadecimal RRGGBB, while the API wants red in the lowest
        // byte. "FF8000" has red 255, green 128 and blue 0, which gives 255 + 128 * 256 = 33023.
        return this->read(result, [](const Node &e) {
            constexpr unsigned White = 0xFFFFFF;
            const Node *extension = extensionOf(e, kInvertExtension), *color = extension ? extension->find("c14:invertSolidFillFmt/c14:spPr/a:solidFill/a:srgbClr") : nullptr;
            // Without a stored colour the answer is white, 16777215. Text that is no hexadecimal
            // number becomes 0, which is black.
            const unsigned rgb = color ? color->attribute("val").toUInt(nullptr, 16) : White;
            return int32_t(qRed(rgb) | qGreen(rgb) << 8 | qBlue(rgb) << 16);
        });
    }
    HRESULT put_InvertColor(int32_t value) override
    {
        return this->change("InvertColor", value, [&](Node &e, Node &root) {
            // The colour is for negative values, so it is refused where the element can't have
            // c:invertIfNegative.
            if (!allows(root, e, "c:invertIfNegative"))
                return E_FAIL;
            Node *extension = extensionOf(e, kInvertExtension, true);
            // Whatever the extension held before goes, so exactly one colour is left in it.
            extension->clear();
            // The reverse of get_InvertColor: 33023 is 0x0080FF, so red is 0xFF, green 0x80 and
            // blue 0. QColor names that "#ff8000", and without the sign and in capitals it is
            // stored as "FF8000". The shifts bind tighter than the &.
            const QColor color(value & 0xFF, value >> 8 & 0xFF, value >> 16 & 0xFF);
            extension->make("c14:invertSolidFillFmt/c14:spPr/a:solidFill/a:srgbClr")->setAttribute("val", color.name().mid(1).toUpper());
            return S_OK;
        });
    }

protected:
    // put_MarkerStyle returns this when the chart type has no markers.
    HRESULT refusal() const override { return E_FAIL; }
    /// As many units as one of several pictures stands for.
    template <class T> HRESULT readPictureUnit(T *result) const
    {
        // A unit counts only for pictures stacked to scale; with other formats the answer is 0,
        // and with a scale but no stored unit it is 1. The type of the caller decides about
        // fractions: 2.5 is read as 2 through an int32_t and as 2.5 through a double.
        return this->read(result, [](const Node &e) {
            return e.value("c:pictureOptions/c:pictureFormat") == QLatin1String("stackScale") ? T(e.number("c:pictureOptions/c:pictureStackUnit", 1)) : T(0);
        });
    }
    HRESULT writePictureUnit(const char *property, double value)
    {
        // Without an element the fill stays a default one, so fillOf isn't asked about a part that
        // is gone.
        const drawing::Fill fill = this->element() ? this->chart()->fillOf(this->part()) : drawing::Fill();
        const bool hasPicture = fill.type() == drawing::FillPicture || fill.type() == drawing::FillPattern;
        // A unit needs a picture or a pattern to apply to, otherwise access is denied. The lower
        // bound of 1e-9 keeps it above zero, since it says how much one picture stands for.
        return hasPicture ? this->writeNumber(property, "c:pictureOptions/c:pictureStackUnit", value, 1e-9, LargestChartNumber) : E_ACCESSDENIED;
    }
    /// Signs that nobody chose differ from series to series.
    HRESULT readMarker(ZavMarkerStyle *result)
    {
        // A failure or a sign somebody chose is returned as it is. The order of the two tests
        // matters, because *result has a meaning only after success.
        const HRESULT hr = this->get_MarkerStyle(result);
        if (FAILED(hr) || int(*result) != kMarkers[0].number)
            return hr;
        // The form depends on the number of the series alone, so a point with an automatic sign
        // gets the same one as its series.
        const QByteArray form = automaticMarker(this->part().series);
        // Goes through the whole table and keeps *result where a word doesn't fit. If none fits,
        // the answer stays "auto".
        for (const ChartWord &sign : kMarkers)
            *result = form == sign.word ? ZavMarkerStyle(sign.number) : *result;
        return S_OK;
    }
};

// A point is the Part::Series of its series plus a number counted from 0. It needs no element of
// its own in the file: what it lacks is read from the series, and shown labels and the second plot
// are looked up in the chart's source.
class KVynDataPoint : public PointLook<vynoldapi::DataPoint> {
    CHART_INTERFACES(KVynDataPoint, DataPoint)
    PartRef labelPart() const { return { Part::Labels, part().series, part().point }; }
    HRESULT get_DataLabel(ZavDataLabel **result) override
    {
        VARIANT_BOOL isShown = VARIANT_FALSE;
        // Two things have to be true: the label shows something, and the series has a labels
        // element that it can be found in. Either one missing means access denied.
        return SUCCEEDED(get_HasDataLabel(&isShown)) && isShown && elementOf(chart()->shown(), { Part::Labels, part().series })
            ? createDataLabelObject(static_cast<IKCoreObject *>(this), chart(), labelPart(), result)
            : E_ACCESSDENIED;
    }
    HRESULT get_HasDataLabel(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) {
            const Series *series = seriesIn(*chart()->source(), part().series);
            // The empty iterator only fills the type when there is no series; the line below tests
            // series first and so never compares it.
            const auto own = series ? series->pointLabels.find(part().point) : decltype(series->pointLabels.begin())();
            // The point's own label decides alone if there is one. With labels on for the series
            // and an own entry that shows nothing, the answer is false.
            return series && (own == series->pointLabels.end() ? series->labels : own->second).any() ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_HasDataLabel(VARIANT_BOOL value) override
    {
        VARIANT_BOOL isShown = VARIANT_FALSE;
        if (value && get_HasDataLabel(&isShown) == S_OK && isShown)
            return S_OK; // what it says stays
        return change("HasDataLabel", value, [&](Node &, Node &root) {
            // The label is set for this one point; the labels of its neighbours stay as they are.
            setLabel(root, part().series, part().point, value ? "" : "none");
            return S_OK;
        });
    }
    HRESULT get_PictureUnit(int32_t *result) override { return readPictureUnit(result); }
    HRESULT put_PictureUnit(int32_t value) override { return writePictureUnit("PictureUnit", value); }
    HRESULT get_PictureUnit2(double *result) override { return readPictureUnit(result); }
    HRESULT put_PictureUnit2(double value) override { return writePictureUnit("PictureUnit2", value); }
    HRESULT get_MarkerStyle2(ZavMarkerStyle *result) override { return readMarker(result); }
    // element() is asked first, because the group's name is read without a further test for null.
    bool hasSign() const { return element() && allowsInSeries(groupOf(chart()->shown(), findSeries(chart()->shown(), part().series))->name(), "c:marker"); }
    // A sign is only a place.
    HRESULT get_Width(double *result) override { return result && hasSign() ? (*result = 0, S_OK) : PointLook::get_Width(result); }
    // The comma expression stores 0 and yields S_OK. A null pointer, or a point drawn with an area
    // of its own, goes on to the base class.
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
        // Turns whatever split the group has into a list of chosen points, since that is the form
        // in which a single point can be moved.
        return change("SecondaryPlot", value, [&](Node &, Node &root) {
            Node *group = groupOf(root, findSeries(root, part().series));
            // Only this kind of chart has a second plot, so other groups fail before anything is
            // touched.
            if (!group->is("c:ofPieChart"))
                return E_FAIL;
            // Starts from the points that are in the second plot now, so the others stay where
            // they are. With 3 and 4 there, switching on point 2 gives 2, 3 and 4.
            std::set<int> points = secondPoints(*chart()->source(), part().series);
            // In a set, adding a point that is already in or erasing one that isn't changes
            // nothing, so setting the same value twice does no harm.
            value ? void(points.insert(part().point)) : void(points.erase(part().point));
            group->set("c:splitType", "cust");
            // A position belongs to the other ways of splitting and has no place beside a list of
            // points.
            group->remove("c:splitPos");
            // The old list has to go before the new one is written, or its points would be in
            // there twice.
            group->remove("c:custSplit");
            // A set runs in ascending order, so the numbers are written sorted. They count from 0,
            // like part().point. With no points left, no c:custSplit is written.
            for (const int point : points)
                group->make("c:custSplit")->add("c:secondPiePt")->setAttribute("val", QString::number(point));
            return S_OK;
        });
    }
    // The short form of ApplyDataLabels: the six arguments it doesn't know are passed on as empty
    // variants.
    HRESULT _ApplyDataLabels(int32_t type, VARIANT key, VARIANT text, VARIANT lines, VARIANT *result) override
    {
        const KVariant none {};
        return ApplyDataLabels(type, key, text, lines, none, none, none, none, none, none, result);
    }
    HRESULT ApplyDataLabels(int32_t type, VARIANT key, VARIANT autoText, VARIANT, VARIANT name, VARIANT category, VARIANT value, VARIANT percent, VARIANT size, VARIANT separator,
        VARIANT *result) override
    {
        // The result is filled before the work begins, so it says true even if the call then
        // returns an error. The HRESULT is what tells.
        if (result)
            giveVariant(result, true);
        // Switches the label on or off first. Choosing its parts comes second, and only after
        // success and for a type that shows something.
        const HRESULT hr = put_HasDataLabel(type == NoDataLabels ? VARIANT_FALSE : VARIANT_TRUE);
        return FAILED(hr) || type == NoDataLabels ? hr : change("ApplyDataLabels", [&](Node &, Node &root) {
            // The last argument asks for the element to be made if need be: a label that comes
            // from the series has none of its own yet.
            Node *label = elementOf(root, labelPart(), true);
            // Text that somebody typed stands in c:tx and would be shown instead of the chosen
            // parts, so it goes when automatic text is asked for.
            if (VariantArg(autoText).toBool())
                label->remove("c:tx");
            LabelParts { type, key, name, category, value, percent, size, separator }.showIn(*label, groupOf(root, findSeries(root, part().series)));
            return S_OK;
        });
    }
};

// Counts the values in the chart's source, not the c:dPt elements, because a point without a look
// of its own has no element. Points are made when they are asked for.
class KVynDataPoints : public KChartObject<KMadeItems<vynoldapi::DataPoints>> {
    CHART_INTERFACES(KVynDataPoints, DataPoints)
    HRESULT get_Count(int32_t *result) override
    {
        return read(result, [this](const Node &) {
            const Series *series = seriesIn(*chart()->source(), part().series);
            // A series that isn't in the source has no points, which is an answer and not an
            // error.
            return series ? int32_t(series->values.size()) : 0;
        });
    }
    HRESULT Item(int32_t index, ZavDataPoint **result) override { return at(listPlace(index), result); }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return at(index, out); }

private:
    // A template because Item wants the point's own interface and makeItem the common one. The
    // index counts from 0.
    template <class I> HRESULT at(int index, I **result)
    {
        int32_t count = 0;
        const HRESULT hr = get_Count(&count);
        // A failed count is passed on as it is; a place outside 0 to count - 1 is the caller's
        // mistake and gives E_INVALIDARG.
        if (FAILED(hr) || index < 0 || index >= count)
            return FAILED(hr) ? hr : E_INVALIDARG;
        // The parent of a point is the series, so the parent of this list is handed on and not the
        // list itself.
        return createChartObject<KVynDataPoint>(result, GetParent(), chart(), PartRef { Part::Series, part().series, index });
    }
};

// ----------------------------------------------------------------------------------------------- trend lines, error bars

class KVynTrendline : public KChartPart<vynoldapi::Trendline> {
    // part().point is the place of the trend line within its series, counted from 0, and not a
    // data point. The label is found by the same pair of numbers.
    CHART_INTERFACES(KVynTrendline, Trendline)
    CHART_NUMBER(double, Backward, "c:backward", 0, 0, 1e6)
    CHART_NUMBER(double, Forward, "c:forward", 0, 0, 1e6)
    HRESULT get_Backward2(double *result) override { return get_Backward(result); }
    // Both names work on the same element, so what is set through one is read through the other.
    HRESULT put_Backward2(double value) override { return put_Backward(value); }
    HRESULT get_Forward2(double *result) override { return get_Forward(result); }
    HRESULT put_Forward2(double value) override { return put_Forward(value); }
    HRESULT get_DataLabel(ZavDataLabel **result) override
    {
        const Node *e = element();
        // Equation and R squared are what the label can show. With neither of them on there is no
        // label to hand out.
        return e && (e->flag("c:dispEq") || e->flag("c:dispRSqr"))
            ? createDataLabelObject(static_cast<IKCoreObject *>(this), chart(), PartRef { Part::TrendlineLabel, part().series, part().point }, result)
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
            // The flag has to be written before the test below, which looks at the state after the
            // change.
            e.set(path, value != 0);
            Node *label = e.find("c:trendlineLbl");
            // Only when both are off does the typed text go, so a label switched on later doesn't
            // come back with it. While one of the two is still shown the text stays.
            if (label && !e.flag("c:dispEq") && !e.flag("c:dispRSqr"))
                label->remove("c:tx");
            return S_OK;
        });
    }
    // The first trend line is 0 inside and 1 for callers.
    HRESULT get_Index(int32_t *result) override { return read(result, [this](const Node &) { return part().point + 1; }); }
    // An automatic intercept is read as 0 too; get_InterceptIsAuto tells the two apart.
    HRESULT get_Intercept(double *result) override { return readNumber(result, "c:intercept", 0); }
    HRESULT put_Intercept(double value) override
    {
        // Curves that grow by shares never reach zero.
        const bool isGrowth = element() && element()->value("c:trendlineType") == QLatin1String("exp");
        // For an exponential curve 0 and anything below is replaced by 1 rather than refused: -3
        // is stored as 1 there, and as -3 for a linear one.
        return writeNumber("Intercept", "c:intercept", isGrowth && value <= 0 ? 1 : value, -LargestChartNumber, LargestChartNumber);
    }
    // Nothing in the file says "automatic"; the absence of c:intercept is what means it.
    HRESULT get_InterceptIsAuto(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:intercept") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_InterceptIsAuto(VARIANT_BOOL value) override
    {
        // Switching automatic off needs an element to be there, so it starts at 0. On takes the
        // element away together with its number.
        return change("InterceptIsAuto", value, [&](Node &e, Node &) { return value ? e.remove("c:intercept") : void(e.set("c:intercept", 0)), S_OK; });
    }
    HRESULT put_Name(BSTR value) override
    {
        const QString name = bstrToQString(value);
        // Once c:name exists the name counts as given, so get_NameIsAuto answers false from here
        // on.
        return change("Name", value, [&](Node &e, Node &) { return e.make("c:name")->setText(name), S_OK; });
    }
    HRESULT get_NameIsAuto(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:name") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_NameIsAuto(VARIANT_BOOL value) override
    {
        // As with the intercept, it is the presence of c:name that counts, so switching automatic
        // off has to write one.
        return change("NameIsAuto", value, [&](Node &e, Node &root) {
            if (value)
                e.remove("c:name");
            else
                e.make("c:name")->setText(codeOf(root, part()));
            return S_OK;
        });
    }
    HRESULT get_Order(int32_t *result) override { return readNumber(result, "c:order", 2); }
    // Orders out of range are drawn to the nearest end and not refused: 1 becomes 2 and 9 becomes
    // 6.
    HRESULT put_Order(int32_t value) override { return writeNumber("Order", "c:order", std::clamp(value, 2, 6), 2, 6); }
    HRESULT get_Period(int32_t *result) override { return readNumber(result, "c:period", 2); }
    HRESULT put_Period(int32_t value) override
    {
        const Series *series = element() ? seriesIn(*chart()->source(), part().series) : nullptr;
        // The upper bound is one less than the number of values, and 255 at most: 10 values allow
        // up to 9, 300 values up to 255. The size becomes a double before 1 is taken off, so an
        // empty series gives -1 and not a huge unsigned number.
        return series ? writeNumber("Period", "c:period", value, 2, std::min(255.0, double(series->values.size()) - 1)) : E_ACCESSDENIED;
    }
    CHART_WORD(ZavTrendlineType, Type, "c:trendlineType", kCurves, "linear")
};

// Its element is the series, whose c:trendline children are the items. Lines are known by their
// place among these children, so the number of a line depends on the ones before it.
class KVynTrendlines : public KChartObject<KMadeItems<vynoldapi::Trendlines>> {
    CHART_INTERFACES(KVynTrendlines, Trendlines)
    HRESULT Add(ZavTrendlineType type, VARIANT order, VARIANT period, VARIANT forward, VARIANT backward, VARIANT intercept, VARIANT equation, VARIANT rSquared,
        VARIANT name, ZavTrendline **result) override
    {
        const char *word = nullptr;
        // The loop runs to the end and keeps the last word found. A null word afterwards means
        // that the type is unknown.
        for (const ChartWord &curve : kCurves)
            word = curve.number == int(type) ? curve.word : word;
        if (!word)
            return E_INVALIDARG;
        if (!element() || !result)
            return result ? E_ACCESSDENIED : E_INVALIDARG;
        return apiCall(this, documentOf(chart()), { apiName(), "Add" }, [&] {
            zbase::tv_stdptr<KVynTrendline> line;
            // The line has to be in the tree before an object for it can be made, so this change
            // is finished first and the arguments are applied through the object's own setters.
            HRESULT hr = change("Add", [&](Node &, Node &root) { return addTrendline(root, part().series, word) ? S_OK : E_FAIL; });
            // element() is asked anew after the change, and the new line is taken to be the last
            // one of the series.
            hr = FAILED(hr) ? hr : at(int(element()->all("c:trendline").size()) - 1, line.put());
            // Others than numbers are passed over.
            const auto number = [&](const VARIANT &value, auto set) {
                // hr is shared by all the steps: after the first failure the later ones are
                // skipped, and that failure is what Add returns.
                if (SUCCEEDED(hr) && VariantArg(value).isNumber())
                    hr = set(VariantArg(value).toDouble());
            };
            // Fractions are cut off, so 3.7 asks for order 3. The setter then applies its own
            // limits.
            number(order, [&](double value) { return line->put_Order(int(value)); });
            number(period, [&](double value) { return line->put_Period(int(value)); });
            number(forward, [&](double value) { return line->put_Forward(value); });
            number(backward, [&](double value) { return line->put_Backward(value); });
            number(intercept, [&](double value) { return line->put_Intercept(value); });
            // The mask takes off flags such as VT_BYREF, so a boolean passed by reference counts
            // too. An argument of another type, or one left out, leaves the setting alone.
            if (SUCCEEDED(hr) && (equation.vt & VT_TYPEMASK) == VT_BOOL)
                hr = line->put_DisplayEquation(VariantArg(equation).toBool() ? VARIANT_TRUE : VARIANT_FALSE);
            if (SUCCEEDED(hr) && (rSquared.vt & VT_TYPEMASK) == VT_BOOL)
                hr = line->put_DisplayRSquared(VariantArg(rSquared).toBool() ? VARIANT_TRUE : VARIANT_FALSE);
            if (SUCCEEDED(hr) && VariantArg(name).isText())
                hr = line->put_Name(VariantArg(name).toBstr());
            // The caller takes over the reference only when every step went well. Otherwise the
            // smart pointer releases the object and *result isn't written.
            if (SUCCEEDED(hr))
                *result = line.detach();
            return hr;
        });
    }
    HRESULT get_Count(int32_t *result) override { return read(result, [](const Node &series) { return int32_t(series.all("c:trendline").size()); }); }
    // Trend lines can't be asked for by name; an index that is no number is refused.
    HRESULT Item(VARIANT index, ZavTrendline **result) override { return VariantArg(index).isNumber() ? at(listPlace(VariantArg(index).toLong()), result) : E_INVALIDARG; }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return at(index, out); }

private:
    // Without a series access is denied, and a place beyond its trend lines is an invalid
    // argument. The negative test comes before the cast to size_t, which would turn -1 into a huge
    // number. The new object gets the list's parent, the series, as its own.
    template <class I> HRESULT at(int index, I **result)
    {
        const Node *series = element();
        return !series ? E_ACCESSDENIED
            : index < 0 || size_t(index) >= series->all("c:trendline").size()
            ? E_INVALIDARG
            : createChartObject<KVynTrendline>(result, GetParent(), chart(), PartRef { Part::Trendline, part().series, index });
    }
};

// part().point tells the direction here: the series passes 1 for bars along x and 0 for the
// others.
class KVynErrorBars : public KChartPart<vynoldapi::ErrorBars> {
    CHART_INTERFACES(KVynErrorBars, ErrorBars)
    HRESULT get_EndStyle(int32_t *result) override { return read(result, [](const Node &e) { return e.flag("c:noEndCap") ? 2 : 1; }); }
    // 2 is the style without caps and 1 the one with them. The file stores the opposite of a cap,
    // so 2 sets the flag.
    HRESULT put_EndStyle(int32_t value) override { return value == 1 || value == 2 ? writeFlag("EndStyle", "c:noEndCap", value == 2) : E_INVALIDARG; }
    // Gives the same two numbers that ErrorBar of the series takes as its direction. Bars that
    // name no direction count as 1.
    HRESULT get_Direction(int32_t *result) override { return read(result, [](const Node &e) { return e.value("c:errDir") == QLatin1String("x") ? -4168 : 1; }); }
    HRESULT get_Include(int32_t *result) override
    {
        // Anything but "plus" and "minus" is read as both directions, 1. These are the numbers
        // ErrorBar takes for include.
        return read(result, [](const Node &e) { return e.value("c:errBarType") == QLatin1String("plus") ? 2 : e.value("c:errBarType") == QLatin1String("minus") ? 3 : 1; });
    }
    HRESULT get_Type(int32_t *result) override { return readWord(result, "c:errValType", kErrors, "fixedVal"); }
    HRESULT get_Value(double *result) override { return readNumber(result, "c:val", 1); }
};

// ---------------------------------------------------------------------------------------------------------------- series

class KVynSeries : public PointLook<vynoldapi::Series> {
    // Works from two sides: element() is the node in the file, which the setters change, and
    // data() is the series as the chart's source has it, with its values and shown labels. Either
    // may be missing, so methods that need both ask for both.
    CHART_INTERFACES(KVynSeries, Series)
    const chart::Series *data() const { return seriesIn(*chart()->source(), part().series); }
    // Takes the root as an argument because a change hands in the tree it works on, and nodes for
    // writing have to come from that one and not from shown(). Null if the series isn't in it.
    Node *group(const Node &root) const
    {
        const Node *series = findSeries(root, part().series);
        return series ? groupOf(root, series) : nullptr;
    }
    // -1 stands for the series as a whole, other numbers for a point, a trend line or a direction,
    // whatever the kind counts.
    PartRef inside(Part kind, int number = -1) const { return { kind, part().series, number }; }
    // What is handed out has this series as its parent. Once the series has no element any more,
    // access is denied.
    template <class Object, class I> HRESULT give(const PartRef &what, I **result)
    {
        return element() ? createChartObject<Object>(result, static_cast<IKCoreObject *>(this), chart(), what) : E_ACCESSDENIED;
    }

    /// The later of both directions.
    HRESULT get_ErrorBars(IKCoreObject **result) override
    {
        const bool alongX = element() && findErrorBars(*element(), true);
        // Bars along x win where there are both. The bool goes on as the number of the part: 1 for
        // x, 0 for the other direction.
        return alongX || (element() && findErrorBars(*element(), false)) ? give<KVynErrorBars>(inside(Part::ErrorBars, alongX), result) : E_ACCESSDENIED;
    }
    HRESULT get_ErrorBars2(IKCoreObject **result) override
    {
        // Only with bars in both directions is there a second pair, which is then the one not
        // along x. With a single pair get_ErrorBars already gives it.
        const bool hasBoth = element() && findErrorBars(*element(), true) && findErrorBars(*element(), false);
        return hasBoth ? give<KVynErrorBars>(inside(Part::ErrorBars, 0), result) : E_ACCESSDENIED;
    }
    HRESULT get_HasDataLabels(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) {
            const chart::Series *series = data();
            const auto isShown = [](const auto &label) { return label.second.any(); };
            // One point with a shown label is enough, even if the series has none itself.
            return series && (series->labels.any() || std::any_of(series->pointLabels.begin(), series->pointLabels.end(), isShown)) ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_HasDataLabels(VARIANT_BOOL value) override
    {
        // Only the labels of the series itself count for this shortcut. If just single points show
        // one, the change below still runs.
        if (value && element() && data() && data()->labels.any())
            return S_OK; // they stay as they are
        return change("HasDataLabels", value, [&](Node &, Node &root) { return setLabels(root, part().series, value ? "" : "none"), S_OK; });
    }
    HRESULT get_HasErrorBars(VARIANT_BOOL *result) override { return read(result, [](const Node &e) { return e.find("c:errBars") ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasErrorBars(VARIANT_BOOL value) override
    {
        // As long as the steps of the value axis.
        zbase::tv_stdptr<IKCoreObject> axis;
        // Stays 1 when there is no value axis or it can't be asked.
        double length = 1;
        // The axis is asked before the change begins, so its step is that of the chart as shown.
        if (element() && SUCCEEDED(chartAxes(this, chart(), KVariant(int32_t(ValueAxis)), 1, axis.put()))) {
            if (const auto values = zbase::queryInterface<ZavAxis>(axis.get()))
                values->get_MajorUnit(&length);
        }
        return change("HasErrorBars", value, [&](Node &e, Node &root) {
            // Bars that exist keep their kind and length when true is set again. Switching off
            // goes through in any case.
            if (!value || !e.find("c:errBars"))
                setErrorBars(root, part().series, value ? "fixedVal" : "", length > 0 ? length : 1);
            return S_OK;
        });
    }
    // The file counts from 0 and callers from 1.
    HRESULT get_PlotOrder(int32_t *result) override { return read(result, [](const Node &e) { return int32_t(e.number("c:order")) + 1; }); }
    HRESULT put_PlotOrder(int32_t value) override
    {
        return change("PlotOrder", value, [&](Node &e, Node &root) {
            std::vector<Node *> all = seriesOf(root);
            const auto own = std::find(all.begin(), all.end(), &e); // hidden ones have no place
            // Everything is tested before anything is moved, so a wrong place leaves the order as
            // it was.
            if (value < 1 || size_t(value) > all.size() || own == all.end())
                return E_INVALIDARG;
            all.erase(own);
            // The place counts after the removal: of A, B, C, D with B going to 4, A, C, D are
            // left and B is inserted behind the third. That makes B the fourth, as asked.
            all.insert(all.begin() + (value - 1), &e);
            // All of them are numbered anew, so the orders run from 0 without gaps or doubles.
            for (size_t i = 0; i < all.size(); ++i)
                all[i]->set("c:order", int(i));
            return S_OK;
        });
    }
    CHART_FLAG(Smooth, "c:smooth", false)
    HRESULT get_ChartType(ZavChartType *result) override
    {
        // A series has no type of its own in the file; it is that of the group it lies in.
        return read(result, [this](const Node &) { return ZavChartType(kindOf(typeOfGroup(*group(chart()->shown()))).api); });
    }
    HRESULT put_ChartType(ZavChartType value) override
    {
        const ChartType type = chartTypeFromApi(value);
        // A combination is made of several types, so one series can't be given it.
        if (!type || familyOf(type) == Combination)
            return E_INVALIDARG;
        // The present side is passed along, so a new type doesn't move the series to the other
        // axes.
        return change("ChartType", value, [&](Node &, Node &root) { return changeSeriesType(root, part().series, type, isSecondary(root)), S_OK; });
    }
    bool isSecondary(const Node &root) const { return isOnSecondAxes(root, group(root)); }
    HRESULT get_AxisGroup(int32_t *result) override { return read(result, [this](const Node &) { return isSecondary(chart()->shown()) ? 2 : 1; }); }
    HRESULT put_AxisGroup(int32_t value) override
    {
        if (value != 1 && value != 2)
            return E_INVALIDARG;
        return change("AxisGroup", value, [&](Node &, Node &root) {
            // Groups without axes, such as pies, have no second side to go to.
            if (group(root)->all("c:axId").empty())
                return E_FAIL;
            // The type stays the same and only the side changes.
            changeSeriesType(root, part().series, typeOfGroup(*group(root)), value == 2);
            // Looks the group up again, because the series may lie in another one now, and reports
            // a failure if it didn't get to the wanted side.
            return isSecondary(root) == (value == 2) ? S_OK : E_FAIL;
        });
    }

    HRESULT get_Values(VARIANT *result) override { return numbers(result, [](const chart::Series &s) { return s.values; }); }
    // The first path is for ordinary charts, the second for those with x and y values. setData
    // picks one by the type of the series.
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
            // Categories are kept as text, so those that read as numbers are handed out as
            // numbers: "2019" comes as 2019.0 and "North" as text.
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
            // The flag belongs to the labels element, so a series without one is refused, just
            // like a type without slices.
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
        // The filter works on the whole tree and not on this node alone, so a failure to hide or
        // show is reported from there.
        return change("IsFiltered", value, [&](Node &, Node &root) { return setSeriesFiltered(root, part().series, value != 0) ? S_OK : E_FAIL; });
    }
    HRESULT put_Name(BSTR value) override
    {
        const QString name = bstrToQString(value);
        return change("Name", value, [&](Node &e, Node &root) {
            const auto book = chart()->workbook();
            // Only a text that begins with "=" can be a reference. If it can't be read as one, the
            // range stays empty and the text is used as a plain name.
            const Range range = name.startsWith(QLatin1Char('=')) ? withSheet(Range::parse(name), root, book.get()) : Range();
            // A reference is stored together with the text its first cell shows now. A plain name
            // goes into the cell the old name came from, if there is one, and else into the series
            // itself.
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
        // The order counts from 1 here, as in get_PlotOrder. An empty name leaves nothing between
        // the bracket and the first comma, which put_Formula accepts again.
        return answer(result, QStringLiteral("=SERIES(%1,%2,%3,%4)").arg(from.name, from.categories, from.values).arg(data()->order + 1));
    }
    /// Names, categories and values of cells; the order among the series may follow.
    HRESULT put_Formula(BSTR value) override
    {
        const QString text = bstrToQString(value).trimmed();
        const int begin = text.indexOf(QLatin1Char('('));
        const auto book = chart() ? chart()->workbook() : nullptr;
        // What stands before the bracket isn't looked at. Without a workbook access is denied,
        // whatever the text; with one, a text without its brackets is an invalid argument.
        if (begin < 0 || !text.endsWith(QLatin1Char(')')) || !book)
            return book ? E_INVALIDARG : E_ACCESSDENIED;
        QStringList parts;
        int depth = 0;
        bool isQuoted = false;
        QString part;
        // Can't be a plain split at commas, because they also occur in quoted sheet names and
        // between several ranges in brackets. "(,(A!$A$1,A!$A$3),'x,y'!$B$1:$B$3,1)" has to give
        // an empty part, "(A!$A$1,A!$A$3)", "'x,y'!$B$1:$B$3" and "1". The length leaves out the
        // outer brackets.
        for (const QChar c : text.mid(begin + 1, text.size() - begin - 2)) {
            // A doubled quote within a sheet name switches twice and so changes nothing for what
            // follows.
            isQuoted ^= c == QLatin1Char('\'');
            depth += isQuoted ? 0 : c == QLatin1Char('(') ? 1 : c == QLatin1Char(')') ? -1 : 0;
            if (c == QLatin1Char(',') && !isQuoted && depth == 0)
                parts.append(std::exchange(part, QString()).trimmed());
            else
                part += c;
        }
        parts.append(part.trimmed());
        // Values are required and are tested before the change begins; name and categories may be
        // empty.
        if (parts.size() < 3 || Range::parseAll(parts[2]).empty())
            return E_INVALIDARG;
        return change("Formula", value, [&](Node &e, Node &root) {
            // Charts with x and y values keep the same data under other names, so the three
            // targets depend on the type of the group.
            const bool scattered = hasTwoValues(kindOf(typeOfGroup(*group(root))));
            const char *const data[] = { "c:tx", scattered ? "c:xVal" : "c:cat", scattered ? "c:yVal" : "c:val" };
            for (int i = 0; i < 3; ++i) {
                // An empty part takes the old data away. This can only be the name or the
                // categories, as empty values were refused above.
                if (parts[i].isEmpty()) {
                    e.remove(data[i]);
                    continue;
                }
                std::vector<Range> ranges = Range::parseAll(parts[i]);
                if (ranges.empty())
                    return E_INVALIDARG;
                for (Range &range : ranges)
                    range = withSheet(range, root, book.get());
                // Only the formula is written here, without contents.
                setTexts(*e.make(data[i]), {}, Range::toFormula(ranges));
            }
            // Fills in the contents from the cells, so it has to follow after all the formulas are
            // in place.
            refreshValues(root, *book);
            return S_OK;
        });
    }

    HRESULT DataLabels(VARIANT index, IKCoreObject **result) override
    {
        if (!element() || !elementOf(chart()->shown(), inside(Part::Labels)))
            return E_ACCESSDENIED;
        // Anything but a number becomes 0, which the next test refuses unless the argument was
        // left out.
        const int number = VariantArg(index).isNumber() ? VariantArg(index).toLong() : 0;
        if (!isMissingVariant(index) && (number < 1 || !data() || size_t(number) > data()->values.size()))
            return E_INVALIDARG;
        // 3 asks for the label of point 2, counted from 0. An index left out gives 0 - 1 = -1,
        // which means the labels of the whole series.
        return createDataLabels(static_cast<IKCoreObject *>(this), chart(), inside(Part::Labels, number - 1), result);
    }
    HRESULT Points(VARIANT index, IKCoreObject **result) override
    {
        if (isMissingVariant(index))
            return give<KVynDataPoints>(part(), result);
        const int number = VariantArg(index).toLong();
        // Points count from 1 outside and from 0 in a PartRef. The test against 1 comes before the
        // cast to size_t, where a negative number would turn huge.
        return !element() ? E_ACCESSDENIED : number < 1 || !data() || size_t(number) > data()->values.size() ? E_INVALIDARG : give<KVynDataPoint>(inside(Part::Series, number - 1), result);
    }
    HRESULT Trendlines(VARIANT index, IKCoreObject **result) override
    {
        if (isMissingVariant(index))
            return give<KVynTrendlines>(part(), result);
        const int number = VariantArg(index).toLong();
        // The limit is the number of c:trendline elements in the file, the same count that the
        // list of trend lines gives.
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
        // An amount may be left out, be one number, or be an array with one number for each point.
        const auto isAmount = [](const VARIANT &value) { return isMissingVariant(value) || VariantArg(value).isNumber() || (value.vt & VT_ARRAY); };
        if (!kind || (direction != 1 && direction != -4168) || !isAmount(amount) || !isAmount(minus))
            return E_INVALIDARG;
        if (result)
            giveVariant(result, true);
        return change("ErrorBar", [&](Node &e, Node &root) {
            // Bars know one direction, whatever it is called.
            const bool alongX = direction != 1 && hasBothErrorBars(*groupOf(root, &e));
            // An amount left out counts as 1.
            Node *bars = addErrorBars(root, e, alongX, kind, VariantArg(amount).toDouble(1));
            if (!bars)
                return E_FAIL;
            constexpr int NoDirection = -4142;
            // "None" takes the bars of this direction away. They are fetched first in any case, so
            // the call also works when there were none.
            if (include == NoDirection)
                return e.remove(bars), S_OK;
            bars->set("c:errBarType", include == 2 ? "plus" : include == 3 ? "minus" : "both");
            // Own amounts stand in c:plus and c:minus, and one common value beside them would have
            // no meaning. If minus is left out, both sides get the same numbers: an amount of 1
            // and 2 is written to each.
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
        const KVariant none {};
        return ApplyDataLabels(type, key, text, lines, none, none, none, none, none, none, result);
    }
    HRESULT ApplyDataLabels(int32_t type, VARIANT key, VARIANT, VARIANT lines, VARIANT name, VARIANT category, VARIANT value, VARIANT percent, VARIANT size, VARIANT separator,
        VARIANT *result) override
    {
        if (result)
            giveVariant(result, true);
        return change("ApplyDataLabels", [&](Node &e, Node &root) {
            // Sets the labels of the series first; whether a labels element is there afterwards
            // decides about the rest.
            setLabels(root, part().series, type == NoDataLabels ? "none" : "");
            if (Node *labels = e.find("c:dLbls")) {
                // Labels of single points have settings of their own and wouldn't follow the
                // series, so they get the same parts as the common element.
                std::vector<Node *> all = labels->all("c:dLbl");
                all.push_back(labels);
                for (Node *each : all)
                    LabelParts { type, key, name, category, value, percent, size, separator }.showIn(*each, group(root));
                // Leader lines are only for types whose slices can come apart, the same test as in
                // put_HasLeaderLines. Elsewhere the flag is written as false, whatever the caller
                // asked for.
                labels->set("c:showLeaderLines", VariantArg(lines).toBool() && allowsInSeries(group(root)->name(), "c:explosion"));
            }
            return S_OK;
        });
    }

protected:
    // The points that have something of their own at this path and therefore hide the series'
    // setting. put_MarkerStyle changes them together with the series.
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
        // Works on a copy that replaces the chart's workbook only after success, so a write that
        // doesn't succeed leaves the cells as they were.
        Workbook changed = *book;
        const bool done = writeCells(root, series, data.constData(), changed, cells);
        if (done)
            chart()->setWorkbook(changed);
        return done;
    }
    /// Of "={1,2.5,"North"}".
    static QVector<KVariant> listed(const QString &text)
    {
        // Takes either a quoted text, whose inside is captured, or a run without commas, braces
        // and equals signs. The example above gives 1, 2.5 and North.
        static const QRegularExpression item(QStringLiteral("\"([^\"]*)\"|[^,{}=]+"));
        QVector<KVariant> values;
        for (auto found = item.globalMatch(text); found.hasNext();) {
            const QRegularExpressionMatch each = found.next();
            bool isNumber = false;
            const double number = each.captured().toDouble(&isNumber);
            // A captured group means the item was quoted: then the quotes go but spaces and commas
            // inside stay. A quoted "5" remains text, because the number is tried with the quotes
            // still on.
            values.append(isNumber ? KVariant(number) : KVariant(each.lastCapturedIndex() ? each.captured(1) : each.captured().trimmed()));
        }
        return values;
    }
    /// Cells by their formula, or new values: in the cells if the data lie there, else of the series' own.
    HRESULT setData(const char *method, const VARIANT &value, const char *path, const char *scatterPath)
    {
        return change(method, [&](Node &e, Node &root) {
            // Existing y values are enough to tell; otherwise the type of the group decides.
            const bool scattered = e.find("c:yVal") || hasTwoValues(kindOf(typeOfGroup(*group(root))));
            Node *data = e.make(scattered ? scatterPath : path);
            const QString text = VariantArg(value).isText() ? KVariant(value).toQString() : QString();
            const bool isList = text.startsWith(QLatin1String("={")) && text.endsWith(QLatin1Char('}'));
            // Text is a formula unless it has the form of a list in braces.
            if (VariantArg(value).isText() && !isList) {
                const auto book = chart()->workbook();
                const Range range = withSheet(Range::parse(text), root, book.get());
                if (range.isEmpty() || !book)
                    return E_INVALIDARG;
                // As in put_Formula, the formula goes in without numbers and refreshValues then
                // fetches them from the cells.
                setNumbers(*data, {}, range.toFormula());
                refreshValues(root, *book);
                return S_OK;
            }
            if (!isList && !VariantArg(value).isArray())
                return E_INVALIDARG;
            const QVector<KVariant> values = isList ? listed(text) : indexesOf(value);
            const bool isNamed = data->is("c:cat") || data->is("c:xVal"); // files have only numbers elsewhere
            // One text among the categories is enough to store all of them as texts: 1 and "a"
            // become "1" and "a".
            const bool hasWords = isNamed && std::any_of(values.begin(), values.end(), [](const KVariant &each) { return VariantArg(each).isText(); });
            std::vector<Cell> cells(size_t(values.size()));
            for (size_t i = 0; i < cells.size(); ++i) {
                const KVariant &each = values[int(i)];
                const bool isText = VariantArg(each).isText();
                // Text, numbers, dates and gaps are what a cell can take here. One value of
                // another type refuses the whole list, before any cell is written.
                if (!isText && !isMissingVariant(each) && !VariantArg(each).isNumber() && VariantArg(each).type() != VT_DATE)
                    return E_INVALIDARG;
                cells[i].kind = isText ? Cell::Text : isMissingVariant(each) ? Cell::Empty : Cell::Number;
                cells[i].text = isText ? each.toQString() : QString();
                // Text counts as 0 where only numbers can be stored, so "North" among the values
                // becomes 0 and keeps its place.
                cells[i].number = isText ? 0 : VariantArg(each).toDouble();
            }
            // Cells come first: if the data lie in the workbook, they are changed there and the
            // series' own copy isn't written below.
            if (writeInBook(root, e, data->name(), cells))
                return S_OK;
            if (hasWords) {
                QStringList words;
                for (const KVariant &each : values)
                    words.append(each.toQString());
                setTexts(*data, words);
            } else {
                std::vector<double> numbers;
                // A gap is stored as Missing and not as 0, so it can still be told from a real
                // zero.
                for (const Cell &cell : cells)
                    numbers.push_back(cell.kind == Cell::Empty ? Missing : cell.number);
                setNumbers(*data, numbers);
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
    // Hidden series come in only with WithHidden; for other numbers the list is made of those that
    // are shown.
    for (const Node *series : group == WithHidden ? allSeriesOf(root) : seriesOf(root)) {
        // Any negative number takes in all groups. The size is tested before the group is fetched,
        // so a number beyond the last group gives an empty list and no error.
        if (group < 0 || (size_t(group) < groups.size() && groupOf(root, series) == groups[size_t(group)]))
            indexes.push_back(int(series->number("c:idx")));
    }
    return indexes;
}

/// Its parent is its group, be it reached from there or from the chart.
HRESULT createSeries(IKCoreObject *parent, KCTChartLayer *chart, int index, ZavSeries **out);

// Count and Item both go through seriesIndexes with the same group, so the positions from 1 to the
// count are just the ones Item finds. Nothing is stored, and a series added or hidden later shifts
// them at once.
template <class Face> class SeriesList : public KChartObject<KNumberedItems<Face>> {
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
            // A text is compared with the name of the series and a number with the place in this
            // list, counted from 1, not with the stored index. Other types match nothing. If two
            // series share a name, the first is found.
            const bool isIt = !wanted.isText() && !wanted.isNumber() ? false
                : wanted.isText() ? codeOf(this->chart()->shown(), { Part::Series, all[i] }) == bstrToQString(wanted.toBstr())
                                              : wanted.toLong() == int(i) + 1;
            if (isIt)
                return createSeries(this->GetParent(), this->chart(), all[i], result);
        }
        // An unknown name and a wrong number are told apart by their errors.
        return wanted.isText() ? E_FAIL : E_INVALIDARG;
    }

protected:
    // -1 stands for the shown series of all groups, until setGroup says otherwise.
    int m_group = -1;
};

class KVynSeriesCollection : public SeriesList<vynoldapi::SeriesCollection> {
    CHART_INTERFACES(KVynSeriesCollection, SeriesCollection)
    HRESULT NewSeries(ZavSeries **result) override
    {
        // Carries the number of the new series out of the change, so that the object can be made
        // afterwards without keeping a node.
        int index = -1;
        const HRESULT hr = change("NewSeries", [&](Node &, Node &root) {
            Node *series = addSeries(root);
            index = int(series->number("c:idx"));
            const auto book = chart()->workbook();
            // A copy again: the chart gets it only if the new series found room in the cells.
            Workbook grown = book ? *book : Workbook();
            // The new series is already counted, so the third one is called "Series3".
            const QString name = QStringLiteral("Series%1").arg(seriesOf(root).size());
            if (book && putInCells(root, *series, grown, name)) {
                chart()->setWorkbook(grown);
            } else {
                // Without cells the series gets a name and a single value of 1 of its own, so it
                // isn't empty.
                setTexts(*series->make("c:tx"), { name });
                const bool scattered = hasTwoValues(kindOf(typeOfGroup(*groupOf(root, series))));
                setNumbers(*series->make(scattered ? "c:yVal" : "c:val"), { 1 });
            }
            // Comes last, when the new series has its name and data, be they in cells or its own.
            settleSeries(root);
            return S_OK;
        });
        // A caller who doesn't want the object may pass null; the series is added all the same.
        return FAILED(hr) || !result ? hr : createSeries(GetParent(), chart(), index, result);
    }
};

// Differs from the other collection by the number it is given: allChartSeries sets WithHidden, so
// filtered series are counted and found too.
class KVynFullSeriesCollection : public SeriesList<vynoldapi::FullSeriesCollection> {
    CHART_INTERFACES(KVynFullSeriesCollection, FullSeriesCollection)
};

HRESULT createSeries(IKCoreObject *parent, KCTChartLayer *chart, int index, ZavSeries **out)
{
    const PartRef series { Part::Series, index };
    // Reached from a group, the series takes that group as its parent and no second object is
    // made.
    if (parent && zbase::queryInterface<ZavChartGroup>(parent))
        return createChartObject<KVynSeries>(out, parent, chart, series);
    const Node &root = chart->shown();
    const Node *node = findSeries(root, index);
    const std::vector<Node *> groups = groupsOf(root);
    // Compares nodes of one and the same tree. A series that isn't found is looked up as null,
    // which is in no group, and ends at the fallback below.
    const auto own = std::find(groups.begin(), groups.end(), node ? groupOf(root, node) : nullptr);
    zbase::tv_stdptr<ZavChartGroup> group;
    // The place among the groups is what names a group, counted from 0. A series whose group isn't
    // in the list gets the first one as its parent.
    const HRESULT hr = createChartGroup(parent, chart, own == groups.end() ? 0 : int(own - groups.begin()), group.put());
    return FAILED(hr) ? hr : createChartObject<KVynSeries>(out, static_cast<IKCoreObject *>(group.get()), chart, series);
}

}

std::vector<double> numbersOf(const VARIANT &value)
{
    std::vector<double> numbers;
    // A gap keeps its place as Missing, so the numbers after it still belong to the right points.
    for (const KVariant &each : indexesOf(value))
        numbers.push_back(isMissingVariant(each) ? Missing : VariantArg(each).toDouble());
    return numbers;
}

template <class List> static HRESULT listOrItem(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &index, int group, IKCoreObject **out)
{
    zbase::tv_stdptr<List> all;
    // An empty PartRef stands for no special part, as these lists belong to the chart as a whole.
    const HRESULT hr = createChartObject<List>(all.put(), parent, chart, PartRef());
    if (FAILED(hr) || !out)
        return out ? hr : E_INVALIDARG;
    // Has to come before the list is used, since Count and Item depend on the group.
    all->setGroup(group);
    // Without an index the list itself is the answer. It gets a reference for the caller, because
    // the smart pointer gives up its own on return.
    if (isMissingVariant(index)) {
        *out = all.get();
        (*out)->AddRef();
        return S_OK;
    }
    // Starts as null, so *out is null and not left undefined when Item finds nothing.
    ZavSeries *series = nullptr;
    const HRESULT found = all->Item(index, &series);
    *out = series;
    return found;
}

// The group says whose series are meant: a place counted from 0, or -1 for those of all groups.
HRESULT chartSeries(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &index, int group, IKCoreObject **out)
{
    return listOrItem<KVynSeriesCollection>(parent, chart, index, group, out);
}

HRESULT allChartSeries(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &index, IKCoreObject **out)
{
    return listOrItem<KVynFullSeriesCollection>(parent, chart, index, WithHidden, out);
}

// Turns a part of the chart into the object for it. Kinds that have no case of their own here go
// on to createGroupLines.
HRESULT VynChartShapeTreeApiFactory::createOfSeries(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    switch (part.part) {
    case Part::Marker:
    case Part::Series:
        // A marker is no object of its own and leads to its series or point, so the part is built
        // anew as Part::Series. A negative point means the whole series.
        return part.point < 0 ? createChartObject<KVynSeries>(out, parent, chart, PartRef { Part::Series, part.series })
                              : createChartObject<KVynDataPoint>(out, parent, chart, PartRef { Part::Series, part.series, part.point });
    case Part::Labels:
    // Labels of series, of points and of trend lines are all made in one place, which tells them
    // apart by the part it is given.
    case Part::TrendlineLabel: return createDataLabels(parent, chart, part, out);
    case Part::Trendline: return createChartObject<KVynTrendline>(out, parent, chart, part);
    case Part::ErrorBars: return createChartObject<KVynErrorBars>(out, parent, chart, part);
    case Part::LeaderLines: return createChartObject<KVynLeaderLines>(out, parent, chart, part);
    default: return createGroupLines(parent, chart, part, out);
    }
}
