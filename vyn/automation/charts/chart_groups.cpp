// Groups of series that are drawn alike, and the categories that they share.
#include "vyn/automation/charts/chart_series.h"

#include "core/api/chart_axis.h"
#include "core/base/list_place.h"
#include "core/chart/chart_filter.h"
#include "vyn/api/framework/index_argument.h"

using namespace chart;
using namespace oldapi;

// Gives automation callers objects for the groups of a chart's series and for the categories that
// the chart shares. An object keeps the chart and a position, not a node, and looks its node up in
// the chart's tree when asked; a group is found by its place in groupsOf, a category by its place
// in the list of names. Getters go through read and setters through change, which hand the node or
// the root to a lambda. The collections count first and then make the item asked for, while the
// free functions at the end let other code create these objects.
bool isOnSecondAxes(const Node &root, const Node *group)
{
    // Without a second value axis, or without a group, the loop has nothing to walk and the answer
    // is false.
    const Node *axis = axisOf(root, ValueAxis, true);
    // A group names its axes by id only, so it is on the second axes when one of its c:axId
    // entries carries the id of the second value axis.
    for (const Node *id : axis && group ? group->all("c:axId") : std::vector<Node *>()) {
        if (id->attribute("val") == axis->value("c:axId"))
            return true;
    }
    return false;
}

namespace {

// The words as the chart's tree holds them, each with the number that stands for it in SplitType.
constexpr ChartWord kSplits[] = { { "pos", 1 }, { "val", 2 }, { "percent", 3 }, { "cust", 4 } };
constexpr ChartWord kSizes[] = { { "area", 1 }, { "w", 2 } };

/// Faces of lines and bars that only have a look.
#define LOOK_ONLY(Class, Face)                                                                                         \
    class Class : public KChartPart<vynoldapi::Face> {                                                           \
        CHART_INTERFACES(Class, Face)                                                                                  \
    };
// PART below builds a class name from KVyn and the name of the property, so these classes must
// keep the names of the properties that return them.
LOOK_ONLY(KVynSeriesLines, SeriesLines)
LOOK_ONLY(KVynDropLines, DropLines)
LOOK_ONLY(KVynHiLoLines, HiLoLines)
LOOK_ONLY(KVynUpBars, UpBars)
LOOK_ONLY(KVynDownBars, DownBars)
#undef LOOK_ONLY

/// The names of all categories, hidden ones included.
static QStringList categoriesOf(const chart::KCTChartLayer &chart)
{
    const auto source = chart.source();
    // A place in this list must mean the same category as a number in hiddenCategories, because
    // KVynChartCategory uses one number for both. So once anything is hidden, or there are no
    // groups to ask, the names come from categoryNames instead of the series.
    if (source->groups.empty() || !hiddenCategories(chart.shown()).empty())
        return categoryNames(chart.shown(), chart.workbook().get());
    QStringList longest;
    size_t count = 0;
    // Names and values are measured apart: the longest list of names wins, the first one on a tie,
    // while count takes the most values of any series, which may be another one.
    for (const Group &group : source->groups) {
        for (const Series &series : group.series) {
            longest = series.categories.size() > longest.size() ? series.categories : longest;
            count = std::max(count, series.values.size());
        }
    }
    // Categories without a name get their number counted from 1. With the names A and B and four
    // values, the list becomes A, B, 3, 4.
    while (size_t(longest.size()) < count)
        longest.append(QString::number(longest.size() + 1)); // as the axis names them
    return longest;
}

// One category, known only by its place in categoriesOf. The names are gathered anew at each call,
// and a place past the end gives an empty name, not an error.
class KVynChartCategory : public KChartObject<KCoreObject<vynoldapi::ChartCategory>> {
    CHART_INTERFACES(KVynChartCategory, ChartCategory)
    HRESULT get_Name(BSTR *result) override { return element() ? answer(result, categoriesOf(*chart()).value(part().point)) : E_ACCESSDENIED; }
    HRESULT get_IsFiltered(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &root) { return hiddenCategories(root).count(part().point) ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    // Hiding a category needs the workbook as well as the chart, so a chart without one fails
    // before change is entered.
    HRESULT put_IsFiltered(VARIANT_BOOL value) override
    {
        const auto book = chart() ? chart()->workbook() : nullptr;
        if (!book)
            return E_FAIL;
        return change("IsFiltered", value, [&](Node &, Node &root) {
            std::set<int> hidden = hiddenCategories(root);
            // Both branches tell whether the set really changed. With 1 and 3 hidden, hiding 3
            // again inserts nothing, so the call succeeds without setHiddenCategories being run.
            const bool isChanged = value ? hidden.insert(part().point).second : hidden.erase(part().point) > 0;
            return !isChanged || setHiddenCategories(root, *book, hidden) ? S_OK : E_FAIL;
        });
    }

protected:
    // A category has no node of its own, so the root stands in for it. That is why the lambdas
    // above get the root where other objects get their element.
    Node *find(const Node &root, bool) const override { return const_cast<Node *>(&root); }
};

/// The one at an index of a collection, from 0 on. The index stands where other parts have that of a point.
template <class Object, class Collection, class I> 
    HRESULT countedItem(Collection *all, chart::KCTChartLayer *chart, int index, I **result)
{
    // The count is asked first, so a chart that cannot be read reports that error and not a bad
    // index.
    int32_t count = 0;
    const HRESULT hr = all->get_Count(&count);
    if (FAILED(hr))
        return hr;
    // Valid places run from 0 to count - 1. The new object gets the parent of the collection, not
    // the collection itself, as its parent.
    return index < 0 || index >= count
        ? E_INVALIDARG
        : createChartObject<Object>(result, all->GetParent(), chart, PartRef { Part::None, -1, index });
}

// The categories of the whole chart. No group is kept here, so each group of a chart gives the
// same names and the same count.
class KVynCategoryCollection : public KChartObject<KMadeItems<vynoldapi::CategoryCollection>> {
    CHART_INTERFACES(KVynCategoryCollection, CategoryCollection)
    HRESULT get_Count(int32_t *result) override
    {
        return read(result, [this](const Node &) { return int32_t(categoriesOf(*chart()).size()); });
    }
    // An index that is not a number becomes -1, which countedItem refuses with E_INVALIDARG.
    HRESULT Item(VARIANT index, ZavChartCategory **result) override { return countedItem<KVynChartCategory>(this, chart(), VariantArg(index).isNumber() ? listPlace(VariantArg(index).toLong()) : -1, result); }

protected:
    // The index is already a place from 0 on here, so unlike in Item it does not go through
    // listPlace.
    HRESULT makeItem(int index, IKCoreObject **out) override { return countedItem<KVynChartCategory>(this, chart(), index, out); }
};

/// The number of the group stands where others have that of a point.
class KVynChartGroup : public KChartObject<KCoreObject<vynoldapi::ChartGroup>> {
    CHART_INTERFACES(KVynChartGroup, ChartGroup)
    Node *find(const Node &root, bool) const override
    {
        // The groups are listed afresh at each search, so after groups come or go the same object
        // may find another group at its place. A negative number turns into a huge size_t and
        // finds nothing.
        const std::vector<Node *> groups = groupsOf(root);
        return size_t(part().point) < groups.size() ? groups[size_t(part().point)] : nullptr;
    }
    HRESULT SeriesCollection(VARIANT index, IKCoreObject **result) override { return chartSeries(this, chart(), index, part().point, result); }
    HRESULT CategoryCollection(VARIANT index, IKCoreObject **result) override
    {
        zbase::tv_stdptr<KVynCategoryCollection> all;
        // The group is made the parent of the collection, and through countedItem it becomes the
        // parent of each category too.
        const HRESULT hr = createChartObject<KVynCategoryCollection>(all.put(), static_cast<IKCoreObject *>(this), chart(), PartRef());
        if (FAILED(hr) || !result)
            return result ? hr : E_INVALIDARG;
        // Without an index the caller gets the collection itself, with a reference of its own,
        // since the smart pointer gives up its reference on return.
        if (isMissingVariant(index)) {
            *result = all.get();
            (*result)->AddRef();
            return S_OK;
        }
        // Starts as null so that the caller's pointer is null, not left as it was, when Item
        // refuses the index.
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
            // The type and the series numbers are taken before anything moves, because the loop
            // below changes the tree and must not depend on this group node still being there.
            const ChartType type = typeOfGroup(group);
            std::vector<int> indexes;
            for (const Node *series : group.all("c:ser"))
                indexes.push_back(int(series->number("c:idx")));
            for (const int index : indexes) {
                changeSeriesType(root, index, type, value == 2);
                // The series is searched again by its number and its new group is checked. If it
                // did not land on the wanted axes, the whole change ends with E_FAIL.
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
    // The first two characters of the element's name, its "c:", are cut off, and the rest must
    // equal a whole word of the list: c:barChart fits "barChart" but not "bar3DChart". A group
    // that is no longer found fits nothing, so getters and setters built on this refuse it.
    bool fits(const char *kinds) const { return element() && QByteArray(kinds).split(' ').contains(element()->name().mid(2)); }
    // The numbers are the value given when the element is missing, then the least and the greatest
    // that writeNumber is told to take. So the hole size reads as 50 when unset and has the limits
    // 10 and 90.
    OF_KINDS(int32_t, DoughnutHoleSize, "c:holeSize", 50, 10, 90, "doughnutChart")
    OF_KINDS(int32_t, GapWidth, "c:gapWidth", 150, 0, 500, "barChart bar3DChart ofPieChart")
    OF_KINDS(int32_t, Overlap, "c:overlap", 0, -100, 100, "barChart")
    OF_KINDS(int32_t, BubbleScale, "c:bubbleScale", 100, 0, 300, "bubbleChart")
    OF_KINDS(int32_t, SecondPlotSize, "c:secondPieSize", 75, 5, 200, "ofPieChart")
#undef OF_KINDS
    /// A pie in space is turned as a whole.
    HRESULT get_FirstSliceAngle(int32_t *result) override
    {
        // The angle of a 3-D pie is kept in the view of the whole chart and not in the group,
        // hence the read from the root.
        if (fits("pie3DChart"))
            return read(result, [this](const Node &) { return int32_t(chart()->shown().number("c:chart/c:view3D/c:rotY")); });
        return fits("pieChart doughnutChart") ? readNumber(result, "c:firstSliceAng", 0) : E_ACCESSDENIED;
    }
    HRESULT put_FirstSliceAngle(int32_t value) override
    {
        constexpr int FullTurn = 360;
        if (!fits("pie3DChart"))
            return fits("pieChart doughnutChart") ? writeNumber("FirstSliceAngle", "c:firstSliceAng", value, 0, FullTurn) : E_ACCESSDENIED;
        // This path does not go through writeNumber, so the range is tested here. Both 0 and 360
        // are taken, and 360 is stored as it is, not turned into 0.
        return value < 0 || value > FullTurn ? E_INVALIDARG : change("FirstSliceAngle", value, [&](Node &, Node &root) {
            return root.set("c:chart/c:view3D/c:rotY", value), S_OK;
        });
    }
    HRESULT get_VaryByCategories(VARIANT_BOOL *result) override { return readFlag(result, "c:varyColors", false); }
    /// Colours of single series and points would hide the new ones.
    HRESULT put_VaryByCategories(VARIANT_BOOL value) override
    {
        return change("VaryByCategories", value, [&](Node &group, Node &root) {
            if (!allows(root, group, "c:varyColors"))
                return E_INVALIDARG;
            group.set("c:varyColors", value != 0);
            for (Node *series : group.all("c:ser")) {
                // The points with a format of their own come first, then the series itself. This
                // happens when the flag is switched off as well as on.
                std::vector<Node *> all = series->all("c:dPt");
                all.push_back(series);
                for (Node *each : all) {
                    // Only a series or point that already has a c:spPr gets its fill reset; the
                    // others are left alone.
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
        // The values are counted from the first series of the group. Any other kind of group, or
        // one without series, answers 0.
        const Series *first = fits("ofPieChart") && !series.empty() ? seriesIn(*chart()->source(), int(series[0]->number("c:idx"))) : nullptr;
        if (!first)
            return giveVariant(result, 0.0);
        // The word "auto" is not in kSplits. It stands for a type that nobody has set, and it can
        // lead to the third computed below.
        const QString type = element()->value("c:splitType", QStringLiteral("auto"));
        const double said = element()->number("c:splitPos"), count = double(first->values.size());
        // For these two types the number is a limit on values or percentages, so it is returned
        // unrounded and not capped by the count.
        if (type == QLatin1String("val") || type == QLatin1String("percent"))
            return giveVariant(result, said);
        // Slices are whole and cannot be more than there are values: with 7 values, 9 becomes 7
        // and 2.6 becomes 2.
        const double slices = std::min(std::floor(said), count);
        // A custom split has no single number and gives 0. A split by position keeps even a 0,
        // while for "auto" a 0 means a third rounded up: 7 values give 3. The count is a double so
        // that the division keeps its fraction.
        return giveVariant(result, type == QLatin1String("cust") ? 0 : slices > 0 || type == QLatin1String("pos") ? slices : std::ceil(count / 3));
    }
    // The kind of the argument is tested before the kind of the group, so text gives E_INVALIDARG
    // even on a group that has no split.
    HRESULT put_SplitValue(VARIANT value) override { return !VariantArg(value).isNumber() ? E_INVALIDARG : fits("ofPieChart") ? writeNumber("SplitValue", "c:splitPos", VariantArg(value).toDouble(), 0, LargestChartNumber) : E_ACCESSDENIED; }
// Only switching on depends on the kind of group; switching off is let through for all kinds and
// removes the element. The cast to void gives both branches one type, and the comma then makes the
// lambda return S_OK.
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
    HRESULT get_HasUpDownBars(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &group) {
            // Those of a stock chart belong to all of it, also to the columns of its volumes.
            const Node *stock = chart()->shown().find("c:chart/c:plotArea/c:stockChart");
            // If the plot area holds a stock chart, its element is asked in place of this group's,
            // whichever group the call came from.
            return (stock ? *stock : group).find("c:upDownBars") ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_HasUpDownBars(VARIANT_BOOL value) override
    {
        if (value && !fits("lineChart stockChart"))
            return E_ACCESSDENIED;
        return change("HasUpDownBars", value, [&](Node &group, Node &) {
            // The old bars go first in either case, so switching on again starts from plain bars
            // and loses any look they had.
            group.remove("c:upDownBars");
            if (value) {
                group.set("c:upDownBars/c:gapWidth", 150);
                group.make("c:upDownBars/c:upBars");
                group.make("c:upDownBars/c:downBars");
            }
            return S_OK;
        });
    }
    // Null for all kinds but radar charts, and also when the chart has no category axis; the
    // callers treat both alike.
    Node *radarAxis(const Node &root) const { return fits("radarChart") ? axisOf(root, CategoryAxis) : nullptr; }
    HRESULT get_HasRadarAxisLabels(VARIANT_BOOL *result) override
    {
        // A group of another kind gives E_FAIL, but a group that is not found is passed on to
        // read, which has to report it.
        return element() && !fits("radarChart") ? E_FAIL : read(result, [this](const Node &) {
            const Node *axis = radarAxis(chart()->shown());
            // Labels count as shown only if the axis exists, is not deleted and has a label
            // position other than "none".
            return axis && !axis->flag("c:delete") && axis->value("c:tickLblPos") != QLatin1String("none") ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_HasRadarAxisLabels(VARIANT_BOOL value) override
    {
        return change("HasRadarAxisLabels", value, [&](Node &, Node &root) {
            Node *axis = radarAxis(root);
            // The kind is tested only inside the change, where the root to search is at hand; a
            // null axis refuses it before anything is written.
            if (!axis)
                return E_ACCESSDENIED;
            axis->set("c:tickLblPos", value ? "nextTo" : "none");
            // A deleted axis would still read as having no labels, so switching on brings it back.
            // Switching off hides the labels only and leaves c:delete as it was.
            if (value)
                axis->set("c:delete", false);
            return S_OK;
        });
    }
    HRESULT get_RadarAxisLabels(ZavTickLabels **result) override
    {
        const Node *axis = element() ? radarAxis(chart()->shown()) : nullptr;
        // The labels are tied to the axis by its id, not to the group. Ids are unsigned 32-bit
        // numbers in the file format, so int64_t holds all of them.
        return axis && axis->value("c:tickLblPos") != QLatin1String("none") ? VynChartShapeTreeApiFactory::CreateTickLabels(this, chart(), int64_t(axis->number("c:axId")), result) : E_ACCESSDENIED;
    }
// The number of the group goes into the last field of PartRef, because lines and bars are no
// points and leave that place at -1. The object is made only if the element exists now; otherwise
// the caller gets E_ACCESSDENIED.
#define PART(Name, path, which)                                                                                        \
    HRESULT get_##Name(Zav##Name **result) override                                                                    \
    {                                                                                                                  \
        return element() && element()->find(path) ? createChartObject<KVyn##Name>(result, static_cast<IKCoreObject *>(this), chart(), PartRef { which, -1, -1, 0, part().point }) : E_ACCESSDENIED; \
    }
    // The up bars and the down bars are both looked for under the one c:upDownBars element that
    // holds them.
    PART(DropLines, "c:dropLines", Part::DropLines)
    PART(HiLoLines, "c:hiLowLines", Part::HighLowLines)
    PART(SeriesLines, "c:serLines", Part::SeriesLines)
    PART(UpBars, "c:upDownBars", Part::UpBars)
    PART(DownBars, "c:upDownBars", Part::DownBars)
#undef PART
    HRESULT get_Index(int32_t *result) override { return read(result, [this](const Node &) { return part().point + 1; }); }
};

// All groups of the chart in the order of groupsOf. KVynChartGroup::find uses the same order, so a
// place counted here leads to the same group there.
class KVynChartGroups : public KChartObject<KMadeItems<vynoldapi::ChartGroups>> {
    CHART_INTERFACES(KVynChartGroups, ChartGroups)
    HRESULT get_Count(int32_t *result) override { return read(result, [this](const Node &) { return int32_t(groupsOf(chart()->shown()).size()); }); }
    HRESULT Item(VARIANT index, ZavChartGroup **result) override { return countedItem<KVynChartGroup>(this, chart(), VariantArg(index).isNumber() ? listPlace(VariantArg(index).toLong()) : -1, result); }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override { return countedItem<KVynChartGroup>(this, chart(), index, out); }
};

}

// The number counts from 0 and is not checked against the count as countedItem does; if no group
// has it, find gives null.
HRESULT createChartGroup(IKCoreObject *parent, KCTChartLayer *chart, int number, ZavChartGroup **out)
{
    return createChartObject<KVynChartGroup>(out, parent, chart, PartRef { Part::None, -1, number });
}

HRESULT createGroupLines(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    switch (part.part) {
    case Part::SeriesLines: return createChartObject<KVynSeriesLines>(out, parent, chart, part);
    case Part::DropLines: return createChartObject<KVynDropLines>(out, parent, chart, part);
    case Part::HighLowLines: return createChartObject<KVynHiLoLines>(out, parent, chart, part);
    case Part::UpBars: return createChartObject<KVynUpBars>(out, parent, chart, part);
    case Part::DownBars: return createChartObject<KVynDownBars>(out, parent, chart, part);
    // Not an error code: it tells the caller that the part is none of these lines or bars, and out
    // is left untouched.
    default: return S_FALSE;
    }
}

// Works like CategoryCollection of a group: a missing index gives the whole collection, any other
// gives one group. The groups get the given parent as their own, since countedItem passes over the
// collection.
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
    // Null until Item succeeds, so a refused index leaves null in out together with the error.
    ZavChartGroup *group = nullptr;
    const HRESULT found = all->Item(index, &group);
    *out = group;
    return found;
}
