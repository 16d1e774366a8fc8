// Axes with their labels, titles and lines.
#include "vyn/automation/charts/chart_object.h"

#include "core/api/chart_axis.h"
#include "core/base/units.h"
#include "core/chart/chart_layout.h"
#include "core/runtime/texts.h"
#include "vyn/api/framework/index_argument.h"

using namespace chart;
using namespace oldapi;

namespace {

// These tables pair the words stored in the chart XML with the numbers of the API and are searched
// both ways: by word when a property is read, by number when it is written. The order matters in
// kCrossings, since get_Crosses falls back on its first entry.
constexpr ChartWord kTicks[] = { { "cross", 4 }, { "none", -4142 }, { "in", 2 }, { "out", 3 } },
                    kLabelPlaces[] = { { "nextTo", 4 }, { "none", -4142 }, { "low", -4134 }, { "high", -4127 } },
                    kTimeUnits[] = { { "days", 0 }, { "months", 1 }, { "years", 2 } },
                    kCrossings[] = { { "autoZero", -4105 }, { "max", 2 }, { "min", 4 } };
// The numbers -2 to -8 double as negated powers of ten, which put_DisplayUnitCustom relies on: -3
// gives 10^3 = 1000. The last two break that pattern, as -9 is 1e9 but -10 is 1e12, so an entry
// added here also needs a look at the factor worked out there.
constexpr ChartWord kUnits[] = { { "", -4142 }, { "hundreds", -2 }, { "thousands", -3 }, { "tenThousands", -4 }, { "hundredThousands", -5 },
    { "millions", -6 }, { "tenMillions", -7 }, { "hundredMillions", -8 }, { "billions", -9 }, { "trillions", -10 } };
// Bounds what may be written as a scale end, a step or a unit. In writeChosen it also stands in,
// with either sign, for a scale end that is missing, so that a comparison with a missing end does
// not remove anything.
constexpr double Largest = 1e300;

// One class serves both major and minor gridlines; the PartRef given at creation tells which kind
// an object stands for, and get_IsMajor reads it back from there.
class KVynGridlines : public KChartPart<vynoldapi::Gridlines> {
    CHART_INTERFACES(KVynGridlines, Gridlines)
    HRESULT get_IsMajor(VARIANT_BOOL *result) override
    {
        return read(result, [this](const Node &) { return part().part == Part::Gridlines ? VARIANT_TRUE : VARIANT_FALSE; });
    }
};

// Labels have no element of their own to point at. The object carries the PartRef of its axis, so
// element() is the axis node, and the properties here read and write children of that node such as
// c:numFmt, c:txPr and c:lblOffset.
class KVynTickLabels : public KChartPart<vynoldapi::TickLabels> {
    CHART_INTERFACES(KVynTickLabels, TickLabels)
    HRESULT get_Font(ZavChartFont **result) override { return VynChartShapeTreeApiFactory::CreateChartFont(this, chart(), part(), result); }
    HRESULT get_NumberFormat(BSTR *result) override
    {
        // An axis without c:numFmt reads as "General", while E_ACCESSDENIED is kept for the case
        // that the axis itself can no longer be found.
        const Node *axis = element(), *format = axis ? axis->find("c:numFmt") : nullptr;
        return axis ? answer(result, format ? format->attribute("formatCode") : QStringLiteral("General")) : E_ACCESSDENIED;
    }
    HRESULT put_NumberFormat(BSTR value) override
    {
        const QString code = bstrToQString(value);
        if (code.isEmpty())
            return E_INVALIDARG;
        // A code set by hand also cuts the link to the source data. If sourceLinked stayed at "1",
        // get_NumberFormatLinked would go on answering true for a format that somebody chose.
        return change("NumberFormat", value, [&](Node &axis, Node &) {
            axis.make("c:numFmt")->setAttribute("formatCode", code);
            axis.make("c:numFmt")->setAttribute("sourceLinked", "0");
            return S_OK;
        });
    }
    HRESULT get_NumberFormatLinked(VARIANT_BOOL *result) override
    {
        return read(result, [](const Node &axis) {
            const Node *format = axis.find("c:numFmt");
            // No c:numFmt at all counts as linked. Once the element is there, only the value "1"
            // does, so a missing sourceLinked attribute reads as not linked.
            return !format || format->attribute("sourceLinked") == QLatin1String("1") ? VARIANT_TRUE : VARIANT_FALSE;
        });
    }
    HRESULT put_NumberFormatLinked(VARIANT_BOOL value) override
    {
        return change("NumberFormatLinked", value, [&](Node &axis, Node &) {
            Node *format = axis.make("c:numFmt");
            // make() may just have created the element, which then has no code yet. "General"
            // fills the gap so that the format is complete; a code that is already there is kept.
            if (format->attribute("formatCode").isEmpty())
                format->setAttribute("formatCode", "General");
            format->setAttribute("sourceLinked", value ? "1" : "0");
            return S_OK;
        });
    }
    CHART_LOCAL_FORMAT
    HRESULT get_Orientation(int32_t *result) override
    {
        return read(result, [](const Node &axis) {
            const Node *body = axis.find("c:txPr/a:bodyPr");
            // Angles are stored in 60000ths of a degree, so the limit is 90 * 60000 = 5400000. A
            // missing rot, or one beyond a quarter turn either way, is reported as PlacedByItself
            // instead of as an angle.
            const bool isTurned = body && !body->attribute("rot").isEmpty() && std::abs(body->attribute("rot").toInt()) <= 90 * 60000;
            const int turn = isTurned ? turnOf(axis) : int(PlacedByItself);
            // The two quarter turns have constants of their own in the API: 90 becomes TurnUpwards
            // and -90 becomes TurnDownwards. Other angles are passed on in degrees, so 45 stays
            // 45.
            return int32_t(turn == 90 ? int(TurnUpwards) : turn == -90 ? int(TurnDownwards) : turn);
        });
    }
    HRESULT put_Orientation(int32_t value) override
    {
        return change("Orientation", value, [&](Node &axis, Node &) {
            // For PlacedByItself the words are first laid level and then rot is taken away. The
            // second step is the one that counts for get_Orientation, which recognises automatic
            // placing by the empty attribute; without it the labels would read as turned by a
            // fixed angle.
            const bool done = turnWords(axis, value == PlacedByItself ? int(TurnLevel) : value);
            if (value == PlacedByItself)
                axis.make("c:txPr/a:bodyPr")->removeAttribute("rot");
            return done ? S_OK : E_FAIL;
        });
    }
    HRESULT get_LabelLevelCount(int32_t *result) override
    {
        // Counts the innermost names plus the outer levels of the first series in the first group,
        // so a series with two outer levels gives 3. A category axis with no series still has 1
        // level, and other kinds of axes have 0.
        return read(result, [this](const Node &axis) {
            const auto source = chart()->source();
            if (!axis.is("c:catAx"))
                return 0;
            return source->groups.empty() || source->groups[0].series.empty() ? 1 : int32_t(1 + source->groups[0].series[0].outerLevels.size());
        });
    }
    CHART_NUMBER(int32_t, Offset, "c:lblOffset", 100, 0, 1000)
    HRESULT get_NameLocal(BSTR *result) override
    {
        return element() ? answer(result, NamedText("Category Label").text()) : E_ACCESSDENIED;
    }
    /// They have the whole axis.
    HRESULT Delete(VARIANT *result) override
    {
        // Works through the parent, which is the axis object when the labels came from
        // get_TickLabels. With a parent that is no axis the deletion is left to the base class.
        const auto axis = GetParent() ? zbase::queryInterface<ZavAxis>(GetParent()) : nullptr;
        return axis ? axis->Delete(result) : KChartPart::Delete(result);
    }
    HRESULT get_MultiLevel(VARIANT_BOOL *result) override
    {
        // The stored flag is the negative of the property: c:noMultiLvlLbl set means false here,
        // and put_MultiLevel turns the value round in the same way. Axes other than c:catAx are
        // refused.
        return element() && !element()->is("c:catAx") ? E_INVALIDARG : read(result, [](const Node &axis) { return axis.flag("c:noMultiLvlLbl") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_MultiLevel(VARIANT_BOOL value) override
    {
        // Only the two proper values pass. VARIANT_TRUE is -1, so a caller that hands in 1 gets
        // E_INVALIDARG.
        const bool isTruth = value == VARIANT_TRUE || value == VARIANT_FALSE;
        return isTruth ? writeFlag("MultiLevel", "c:noMultiLvlLbl", value ? VARIANT_FALSE : VARIANT_TRUE) : E_INVALIDARG;
    }
};

// An axis is held by its id in the PartRef, not by a pointer to its node. Settings are read from
// and written to that node, except those about crossing, which live on the partner axis, and the
// automatic scale, which has to be laid out to be known. Kinds of axes allow different settings,
// so reads go through has() and several writes check allows() inside the change.
class KVynAxis : public KChartPart<vynoldapi::Axis> {
    CHART_INTERFACES(KVynAxis, Axis)

    bool isSecondary() const
    {
        const Node &root = chart()->shown();
        // Compares nodes, not ids. An axis that is neither the secondary category axis nor the
        // secondary value axis counts as primary, and get_AxisGroup then gives 1.
        return element() == axisOf(root, CategoryAxis, true) || element() == axisOf(root, ValueAxis, true);
    }
    /// What is said about where this axis is crossed stands at the other one.
    template <class Change> HRESULT changeCrossed(const char *method, Change &&edit)
    {
        // The edit receives this axis first and the one it crosses second, so the order of its
        // parameters decides where a setting lands. If c:crossAx names no axis that can be found,
        // the edit does not run and the call fails with E_FAIL.
        return change(method, [&](Node &axis, Node &root) {
            Node *crossed = findAxis(root, int64_t(axis.number("c:crossAx")));
            return crossed ? edit(axis, *crossed) : E_FAIL;
        });
    }
    // The reading counterpart of changeCrossed. It gives null when this axis is gone or its
    // c:crossAx leads nowhere, so callers have to test the result.
    const Node *crossed() const
    {
        const Node *axis = element();
        return axis ? findAxis(chart()->shown(), int64_t(axis->number("c:crossAx"))) : nullptr;
    }
    /// The scale as it shows: chosen or automatic.
    Scale scale() const
    {
        // Lays out the whole chart at its frame's size, turned from EMU into points, because
        // automatic ends and steps come out of the layout. Each call does this work again, so keep
        // the result if several of its fields are needed.
        const auto source = chart()->source();
        const Layout layout(*source, { QPointF(), chart()->frame()->extents() / EmuPerPoint });
        for (const AxisPlace &place : layout.axes()) {
            // Dates are looked for first. A place whose dates.max is not above 0 has no date
            // scale, and the search goes on to the chart groups.
            if (place.axis->id == part().axis && place.dates.max > 0)
                return place.dates;
        }
        for (const Group &group : source->groups) {
            const GroupSpace space = layout.space(group);
            for (const int64_t id : group.axes) {
                // Scatter and bubble groups have numbers in both directions. Their level axis gets
                // the scale along the chart if that has any extent, and the upright one gets the
                // value scale. In groups of other kinds the value scale is the answer for either
                // axis. An id that no group uses ends in an empty Scale.
                if (id == part().axis)
                    return space.along.max > space.along.min && !isUpright(id) && (group.kind == Group::Scatter || group.kind == Group::Bubbles) ? space.along : space.value;
            }
        }
        return {};
    }
    bool isUpright(int64_t id) const
    {
        const Node *axis = findAxis(chart()->shown(), id);
        const QString side = axis ? axis->value("c:axPos") : QString();
        // Goes by the side the axis stands on: left or right is upright. An axis that is missing
        // or has no c:axPos counts as level.
        return side == QLatin1String("l") || side == QLatin1String("r");
    }

    /// Kinds of axes differ in what they have.
    bool has(const char *path) const { return !element() || allows(chart()->shown(), *element(), path); }
    // This and readWord hide the functions of the same name in the base class, so unqualified
    // calls in this class, such as those for LogBase and the tick marks, check first whether this
    // kind of axis has the setting. Calling KChartPart's version directly skips that check.
    template <class T> HRESULT readNumber(T *result, const char *path, double missing) const { return has(path) ? KChartPart::readNumber(result, path, missing) : E_INVALIDARG; }
    template <class T, size_t Count> HRESULT readWord(T *result, const char *path, const ChartWord (&words)[Count], const char *missing) const
    {
        return has(path) ? KChartPart::readWord(result, path, words, missing) : E_INVALIDARG;
    }

    HRESULT get_AxisBetweenCategories(VARIANT_BOOL *result) override
    {
        // The question makes sense only for an axis that is not a value axis and crosses one. If
        // no crossed axis is found, the test is passed over and the answer is true, as it is when
        // c:crossBetween is missing.
        if (crossed() && (element()->is("c:valAx") || !crossed()->is("c:valAx")))
            return E_INVALIDARG;
        return read(result, [this](const Node &) { return crossed() && crossed()->value("c:crossBetween") == QLatin1String("midCat") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_AxisBetweenCategories(VARIANT_BOOL value) override
    {
        return changeCrossed("AxisBetweenCategories", [&](Node &axis, Node &other) {
            // c:crossBetween belongs to the value axis, so it is written to the other axis and not
            // to this one. The test mirrors the one in the getter.
            return other.is("c:valAx") && !axis.is("c:valAx") ? (other.set("c:crossBetween", value ? "between" : "midCat"), S_OK) : E_INVALIDARG;
        });
    }
    HRESULT get_AxisGroup(int32_t *result) override { return read(result, [this](const Node &) { return isSecondary() ? 2 : 1; }); }
    HRESULT get_AxisTitle(ZavAxisTitle **result) override
    {
        // The axis must already have a title, which put_HasTitle can bring; otherwise the answer
        // is E_ACCESSDENIED, the same as for a missing axis.
        return element() && element()->find("c:title") ? VynChartShapeTreeApiFactory::CreateAxisTitle(this, chart(), part().axis, result) : E_ACCESSDENIED;
    }
    HRESULT get_CategoryNames(VARIANT *result) override
    {
        if (!element())
            return E_ACCESSDENIED;
        if (element()->is("c:valAx") || element()->is("c:serAx"))
            return E_INVALIDARG;
        std::vector<KVariant> names;
        for (const Group &group : chart()->source()->groups) {
            for (const Series &series : group.series) {
                // The first series that has categories supplies all the names. The condition is
                // evaluated once per series, before its loop starts, so filling names inside the
                // loop does not cut that series short, and later series add nothing. If none has
                // categories, the array is empty.
                for (const QString &name : names.empty() ? series.categories : QStringList())
                    names.push_back(name);
            }
        }
        return giveVariant(result, arrayOf(names));
    }
    HRESULT put_CategoryNames(VARIANT value) override
    {
        QStringList names;
        // The names are gathered before the change begins, so an empty list is refused without
        // touching the chart.
        for (const KVariant &name : elementsOf(value))
            names.append(name.toQString());
        if (names.isEmpty())
            return E_INVALIDARG;
        return change("CategoryNames", value, [&](Node &axis, Node &root) {
            if (axis.is("c:valAx") || axis.is("c:serAx"))
                return E_INVALIDARG;
            for (Node *series : seriesOf(root)) {
                // Series with c:yVal are those of scatter and bubble charts, which keep c:xVal in
                // place of c:cat, so they are left alone. The other series in the chart all get
                // the same names, whichever axis they are drawn on.
                if (!series->find("c:yVal"))
                    setTexts(*series->make("c:cat"), names);
            }
            return S_OK;
        });
    }
    HRESULT get_Crosses(int32_t *result) override
    {
        return read(result, [this](const Node &) {
            const Node *other = crossed();
            // A fixed place is looked for before the word, so c:crossesAt wins if both are there.
            // With neither, the crossing reads as autoZero, and so does a word that the table
            // lacks.
            if (other && other->find("c:crossesAt"))
                return int32_t(PlacedByHand);
            for (const ChartWord &word : kCrossings) {
                if (other && other->value("c:crosses", QStringLiteral("autoZero")) == QLatin1String(word.word))
                    return int32_t(word.number);
            }
            return int32_t(kCrossings[0].number);
        });
    }
    HRESULT put_Crosses(int32_t value) override
    {
        for (const ChartWord &word : kCrossings) {
            // The fixed place has to go when a word is set; otherwise get_Crosses would still find
            // c:crossesAt and answer PlacedByHand.
            if (word.number == value)
                return changeCrossed("Crosses", [&](Node &, Node &other) { return other.remove("c:crossesAt"), other.set("c:crosses", word.word), S_OK; });
        }
        // PlacedByHand keeps a place that is already set and otherwise starts at 0. On a category
        // axis without one, the call succeeds and changes nothing; the place has to come from
        // put_CrossesAt.
        return value != PlacedByHand ? E_INVALIDARG : changeCrossed("Crosses", [](Node &axis, Node &other) {
            // Categories have no place 0.
            if (!axis.is("c:catAx") && !other.find("c:crossesAt"))
                other.remove("c:crosses"), other.set("c:crossesAt", 0);
            return S_OK;
        });
    }
    HRESULT get_CrossesAt(double *result) override { return read(result, [this](const Node &) { return crossed() ? crossed()->number("c:crossesAt") : 0; }); }
    HRESULT put_CrossesAt(double value) override
    {
        if (!std::isfinite(value))
            return E_INVALIDARG;
        return changeCrossed("CrossesAt", [&](Node &axis, Node &other) {
            // Categories are counted from 1, so on a category axis 0.5 fails while 1 is accepted.
            // The word in c:crosses is removed because the format has the two elements as
            // alternatives.
            return axis.is("c:catAx") && value < 1 ? E_FAIL : (other.remove("c:crosses"), other.set("c:crossesAt", value), S_OK);
        });
    }
// Makes the three members for one kind of gridlines. The lines count as shown when their element
// exists. Asking for the object does not create them: an axis without these lines gives
// E_INVALIDARG, and a missing axis gives E_ACCESSDENIED. The PartRef joins the kind of lines with
// the id of the axis, so the new object finds its own node.
#define LINES(Name, path, which)                                                                                       \
    HRESULT get_Has##Name(VARIANT_BOOL *result) override                                                               \
    {                                                                                                                  \
        return read(result, [](const Node &axis) { return axis.find(path) ? VARIANT_TRUE : VARIANT_FALSE; });          \
    }                                                                                                                  \
    HRESULT put_Has##Name(VARIANT_BOOL value) override                                                                 \
    {                                                                                                                  \
        return change("Has" #Name, [&](Node &axis, Node &) { return setGridlinesShown(axis, path, value != 0), S_OK; });               \
    }                                                                                                                  \
    HRESULT get_##Name(ZavGridlines **result) override                                                                 \
    {                                                                                                                  \
        const PartRef lines { which, -1, -1, part().axis };                                                            \
        if (!element() || !findPart(chart()->shown(), lines, false))                                                   \
            return element() ? E_INVALIDARG : E_ACCESSDENIED;                                                          \
        return createChartObject<KVynGridlines>(result, static_cast<IKCoreObject *>(this), chart(), lines);            \
    }
    LINES(MajorGridlines, "c:majorGridlines", Part::Gridlines)
    LINES(MinorGridlines, "c:minorGridlines", Part::MinorGridlines)
#undef LINES
    HRESULT get_HasTitle(VARIANT_BOOL *result) override { return read(result, [](const Node &axis) { return axis.find("c:title") ? VARIANT_TRUE : VARIANT_FALSE; }); }
    HRESULT put_HasTitle(VARIANT_BOOL value) override
    {
        return change("HasTitle", value, [&](Node &axis, Node &) {
            // Acts only if the state really changes. Setting true on an axis that has a title
            // would otherwise replace its text.
            if (bool(axis.find("c:title")) != bool(value))
                setTitle(axis, value ? QString(QLatin1String("")) : QString());
            return S_OK;
        });
    }
    HRESULT get_MajorTickMark(ZavTickMark *result) override { return readWord(result, "c:majorTickMark", kTicks, "cross"); }
    HRESULT put_MajorTickMark(ZavTickMark value) override { return writeTicks("MajorTickMark", "c:majorTickMark", value); }
    HRESULT get_MinorTickMark(ZavTickMark *result) override { return readWord(result, "c:minorTickMark", kTicks, "cross"); }
    HRESULT put_MinorTickMark(ZavTickMark value) override { return writeTicks("MinorTickMark", "c:minorTickMark", value); }
    HRESULT writeTicks(const char *property, const char *path, ZavTickMark value)
    {
        // Looks the number up before any change begins, so one that is not in kTicks gives
        // E_INVALIDARG and leaves the axis as it was.
        for (const ChartWord &form : kTicks) {
            if (form.number == int(value))
                return change(property, value, [&](Node &axis, Node &) { return setTicks(axis, path, form.word), S_OK; });
        }
        return E_INVALIDARG;
    }
    CHART_WORD(ZavTickLabelPosition, TickLabelPosition, "c:tickLblPos", kLabelPlaces, "nextTo")

    HRESULT writeChosen(const char *method, const QByteArray &path, double value, double least)
    {
        // Written as a negated range so that NaN, for which both comparisons are false, is refused
        // as well.
        if (!(value >= least && value <= Largest))
            return E_INVALIDARG;
        return change(method, [&](Node &axis, Node &root) {
            const double base = axis.number("c:scaling/c:logBase");
            const bool isLogarithmic = base > 0 && axis.is("c:valAx");
            // On a logarithmic value axis negative numbers are refused, and a major unit must be
            // at least the base: with base 10 a step of 5 fails and 10 passes. Settings that this
            // kind of axis lacks fail in the same way.
            if (!allows(root, axis, path.constData()) || (isLogarithmic && (value < 0 || (path == "c:majorUnit" && value < base))))
                return E_FAIL;
            axis.set(path.constData(), value);
            // An end of the scale that would lie on the wrong side is chosen anew.
            Node *scaling = axis.make("c:scaling");
            // With a minimum of 80, setting the maximum to 50 removes the 80, so the minimum is
            // automatic again. Equal ends count as wrong too, since they would leave no extent. A
            // missing minimum reads as -Largest and passes. The unit paths end in neither "max"
            // nor "min" and skip both steps.
            if (path.endsWith("max") && scaling->number("c:min", -Largest) >= value)
                scaling->remove("c:min");
            if (path.endsWith("min") && scaling->number("c:max", Largest) <= value)
                scaling->remove("c:max");
            return S_OK;
        });
    }

/// A number that the program chooses unless somebody does.
#define CHOSEN(Name, path, now, least)                                                                                 \
    HRESULT get_##Name(double *result) override                                                                        \
    {                                                                                                                  \
        return read(result, [this](const Node &axis) { return axis.find(path) ? axis.number(path) : double(now); });   \
    }                                                                                                                  \
    HRESULT put_##Name(double value) override { return writeChosen(#Name, path, value, least); }                       \
    HRESULT get_##Name##IsAuto(VARIANT_BOOL *result) override                                                          \
    {                                                                                                                  \
        return !has(path) ? E_FAIL : read(result, [](const Node &axis) { return axis.find(path) ? VARIANT_FALSE : VARIANT_TRUE; });          \
    }                                                                                                                  \
    HRESULT put_##Name##IsAuto(VARIANT_BOOL value) override                                                            \
    {                                                                                                                  \
        return change(#Name "IsAuto", [&](Node &axis, Node &root) {                                                    \
            if (!allows(root, axis, path))                                                                             \
                return E_FAIL;                                                                                         \
            const QByteArray full = path;                                                                              \
            const int slash = full.indexOf('/');                                                                       \
            if (value != VARIANT_TRUE)                                                                                 \
                axis.set(path, double(now));                                                                           \
            else if (slash < 0)                                                                                        \
                axis.remove(path);                                                                                     \
            else                                                                                                       \
                axis.make(full.left(slash).constData())->remove(full.mid(slash + 1).constData());                      \
            return S_OK;                                                                                               \
        });                                                                                                            \
    }
    // The third argument is an expression, evaluated at each use, that gives the number now shown.
    // Switching automatic off writes that number into the axis, so the chart keeps its look;
    // switching it on removes the element. For "c:scaling/c:max" the path is split at the slash,
    // and c:max is removed from c:scaling. The least value of 1e-300 keeps both units above 0, and
    // an automatic minor unit is a fifth of the major step: 2 for a step of 10.
    CHOSEN(MaximumScale, "c:scaling/c:max", scale().max, -Largest)
    CHOSEN(MinimumScale, "c:scaling/c:min", scale().min, -Largest)
    CHOSEN(MajorUnit, "c:majorUnit", scale().step, 1e-300)
    CHOSEN(MinorUnit, "c:minorUnit", scale().step / 5, 1e-300)
#undef CHOSEN
    HRESULT get_LogBase(double *result) override { return element() && !element()->is("c:valAx") ? E_INVALIDARG : readNumber(result, "c:scaling/c:logBase", 10); }
    // The range also keeps out 0, which setLogarithmic would take as the wish for an even scale.
    HRESULT put_LogBase(double value) override { return value >= 2 && value <= 1000 ? setLogarithmic("LogBase", value, value) : E_INVALIDARG; }
    HRESULT get_ScaleType(int32_t *result) override
    {
        return element() && !element()->is("c:valAx") ? E_INVALIDARG : read(result, [](const Node &axis) { return axis.find("c:scaling/c:logBase") ? int32_t(Logarithmic) : int32_t(Linear); });
    }
    // Only Logarithmic brings a base, and that is 10 even where another base was set before. Other
    // numbers lead to an even scale.
    HRESULT put_ScaleType(int32_t value) override { return setLogarithmic("ScaleType", value, value == Logarithmic ? 10 : 0); }
    enum { Linear = -4132, Logarithmic = -4133 };
    /// base: 0 for an even scale.
    template <class T> HRESULT setLogarithmic(const char *property, const T &value, double base)
    {
        return change(property, value, [&](Node &axis, Node &) {
            if (!axis.is("c:valAx"))
                return E_INVALIDARG;
            // The presence of c:logBase is what makes a scale logarithmic, and get_ScaleType looks
            // for nothing else. So an even scale means removing the element, not writing a 0.
            if (!base)
                axis.make("c:scaling")->remove("c:logBase");
            else
                axis.set("c:scaling/c:logBase", base);
            // A logarithmic scale cannot start at 0 or below, so a chosen minimum of -5 becomes 1.
            // A missing minimum reads as 1 here and stays automatic.
            if (base && axis.number("c:scaling/c:min", 1) <= 0)
                axis.set("c:scaling/c:min", 1);
            return S_OK;
        });
    }
    HRESULT get_ReversePlotOrder(VARIANT_BOOL *result) override
    {
        // Only "maxMin" means reversed; an axis without c:orientation runs in the usual direction.
        return read(result, [](const Node &axis) { return axis.value("c:scaling/c:orientation") == QLatin1String("maxMin") ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT put_ReversePlotOrder(VARIANT_BOOL value) override
    {
        return change("ReversePlotOrder", value, [&](Node &axis, Node &) { return axis.set("c:scaling/c:orientation", value ? "maxMin" : "minMax"), S_OK; });
    }
    HRESULT get_TickLabels(ZavTickLabels **result) override
    {
        // Hands over this axis's own part, so the labels work on the same node, and makes the axis
        // their parent, which KVynTickLabels::Delete depends on.
        return element() ? createChartObject<KVynTickLabels>(result, static_cast<IKCoreObject *>(this), chart(), part()) : E_ACCESSDENIED;
    }
    CHART_NUMBER(int32_t, TickLabelSpacing, "c:tickLblSkip", 1, 1, 255)
    HRESULT get_TickLabelSpacingIsAuto(VARIANT_BOOL *result) override
    {
        return !has("c:tickLblSkip") ? E_INVALIDARG : read(result, [](const Node &axis) { return axis.find("c:tickLblSkip") ? VARIANT_FALSE : VARIANT_TRUE; });
    }
    HRESULT put_TickLabelSpacingIsAuto(VARIANT_BOOL value) override
    {
        // Switching automatic off pins the spacing to 1. The element then exists, and its
        // existence is what get_TickLabelSpacingIsAuto goes by.
        if (!value)
            return writeNumber("TickLabelSpacingIsAuto", "c:tickLblSkip", 1, 1, 1);
        return change("TickLabelSpacingIsAuto", value, [&](Node &axis, Node &) { return axis.remove("c:tickLblSkip"), S_OK; });
    }
    CHART_NUMBER(int32_t, TickMarkSpacing, "c:tickMarkSkip", 1, 1, 31999)
    HRESULT get_Type(int32_t *result) override
    {
        return read(result, [this](const Node &axis) {
            const Node &root = chart()->shown();
            const bool isAlong = &axis == axisOf(root, CategoryAxis) || &axis == axisOf(root, CategoryAxis, true);
            // Apart from series axes, the role in the chart decides and not the element's name:
            // the primary or secondary axis that axisOf gives for CategoryAxis is 1, and the rest
            // are 2.
            return axis.is("c:serAx") ? 3 : isAlong ? 1 : 2;
        });
    }
    HRESULT put_Type(int32_t) override { return E_NOTIMPL; }
    CHART_WORD(ZavTimeUnit, BaseUnit, "c:baseTimeUnit", kTimeUnits, "days")
    CHART_WORD(ZavTimeUnit, MajorUnitScale, "c:majorTimeUnit", kTimeUnits, "days")
    CHART_WORD(ZavTimeUnit, MinorUnitScale, "c:minorTimeUnit", kTimeUnits, "days")
    HRESULT get_BaseUnitIsAuto(VARIANT_BOOL *result) override { return !has("c:baseTimeUnit") ? E_FAIL : read(result, [](const Node &axis) { return axis.find("c:baseTimeUnit") ? VARIANT_FALSE : VARIANT_TRUE; }); }
    HRESULT put_BaseUnitIsAuto(VARIANT_BOOL value) override
    {
        // Switching automatic off writes the unit with number 0 in kTimeUnits, which is days,
        // whatever unit the chart was using on its own.
        if (!value)
            return writeWord("BaseUnitIsAuto", "c:baseTimeUnit", kTimeUnits, 0);
        return change("BaseUnitIsAuto", value, [&](Node &axis, Node &) { return axis.remove("c:baseTimeUnit"), S_OK; });
    }
    // The c:auto flag is asked first, so an automatic axis reads as -4105 even if it is stored as
    // c:dateAx. Only without the flag does the element's name decide between dates and categories.
    HRESULT get_CategoryType(int32_t *result) override
    {
        // Automatic, categories, dates.
        return !has("c:auto") ? E_INVALIDARG : read(result, [](const Node &axis) { return axis.flag("c:auto") ? -4105 : axis.is("c:dateAx") ? 3 : 2; });
    }
    HRESULT put_CategoryType(int32_t value) override
    {
        if (value != -4105 && value != 2 && value != 3)
            return E_INVALIDARG;
        return change("CategoryType", value, [&](Node &axis, Node &root) {
            if (!allows(root, axis, "c:auto"))
                return HRESULT(E_INVALIDARG);
            // Automatic only sets the flag and leaves the kind of element as it stands; 2 and 3
            // change the kind as well. The axis reference is used again right after setDateAxis,
            // so that function has to leave it valid.
            if (value != -4105)
                setDateAxis(root, axis, value == 3);
            axis.set("c:auto", value == -4105);
            return HRESULT(S_OK);
        });
    }
    HRESULT get_DisplayUnit(ZavDisplayUnit *result) override
    {
        return !has("c:dispUnits") ? E_INVALIDARG : read(result, [](const Node &axis) {
            for (const ChartWord &word : kUnits) {
                // Entries without a name are skipped, as they have no word to compare. If no
                // built-in unit fits, the presence of c:custUnit decides between custom and none.
                if (*word.word && axis.value("c:dispUnits/c:builtInUnit") == QLatin1String(word.word))
                    return ZavDisplayUnit(word.number);
            }
            return axis.find("c:dispUnits/c:custUnit") ? zavDisplayUnitCustom : zavDisplayUnitNone;
        });
    }
    HRESULT put_DisplayUnit(ZavDisplayUnit value) override
    {
        ZavDisplayUnit now = zavDisplayUnitNone;
        // Asking for a custom unit where there already is one succeeds and keeps its number.
        // Without this step the call would go on to setUnit with 0 in place of that number.
        if (value == zavDisplayUnitCustom && SUCCEEDED(get_DisplayUnit(&now)) && now == value)
            return S_OK;
        for (const ChartWord &word : kUnits) {
            if (word.number == int(value))
                return setUnit("DisplayUnit", word.word, 0);
        }
        return setUnit("DisplayUnit", "", 0); // a unit of one's own comes with DisplayUnitCustom
    }
    /// A unit that has no name is a number. The first one brings its label, later ones leave it as it is.
    HRESULT setUnit(const char *method, const char *name, double custom)
    {
        return change(method, [&](Node &axis, Node &root) {
            if (!allows(root, axis, "c:dispUnits"))
                return E_INVALIDARG;
            // Neither a name nor a number means no unit: the whole c:dispUnits goes, and its label
            // with it.
            if (!*name && !custom)
                return axis.remove("c:dispUnits"), S_OK;
            // Creates the units together with their label, but only when there were none. A label
            // that was switched off therefore stays off when the unit changes from thousands to
            // millions.
            if (!axis.find("c:dispUnits"))
                axis.make("c:dispUnits/c:dispUnitsLbl");
            // An axis has either a named unit or a number, so both are cleared before one is
            // written. A name left behind would win in get_DisplayUnit, which checks the names
            // before it looks for c:custUnit.
            for (const char *old : { "c:builtInUnit", "c:custUnit" })
                axis.make("c:dispUnits")->remove(old);
            *name ? axis.set("c:dispUnits/c:builtInUnit", name) : axis.set("c:dispUnits/c:custUnit", custom);
            return S_OK;
        });
    }
    HRESULT get_DisplayUnitCustom(double *result) override { return readNumber(result, "c:dispUnits/c:custUnit", 1); }
    HRESULT put_DisplayUnitCustom(double value) override
    {
        // The negated form refuses NaN along with 0, negative numbers and anything from Largest
        // upwards.
        if (!(value > 0 && value < Largest))
            return E_INVALIDARG;
        for (const ChartWord &word : kUnits) {
            // Turns the table's number into its factor: -3 gives 1000 and -8 gives 1e8, while the
            // last two entries are spelled out because -10 stands for 1e12.
            const double factor = word.number > -9 ? std::pow(10, -word.number) : word.number == -9 ? 1e9 : 1e12;
            // A number that matches a named unit is stored under that name, so 1000 becomes
            // thousands and get_DisplayUnit then reports that unit instead of a custom one. The
            // match allows a relative difference of 1e-12 for rounding; 1000.5 stays a custom
            // number.
            if (*word.word && std::abs(value - factor) * 1e12 <= std::min(value, factor))
                return setUnit("DisplayUnitCustom", word.word, 0);
        }
        return setUnit("DisplayUnitCustom", "", value);
    }
    HRESULT get_HasDisplayUnitLabel(VARIANT_BOOL *result) override
    {
        return !has("c:dispUnits") ? E_INVALIDARG : read(result, [](const Node &axis) { return axis.find("c:dispUnits/c:dispUnitsLbl") ? VARIANT_TRUE : VARIANT_FALSE; });
    }
    HRESULT put_HasDisplayUnitLabel(VARIANT_BOOL value) override
    {
        return change("HasDisplayUnitLabel", value, [&](Node &axis, Node &) {
            Node *units = axis.find("c:dispUnits");
            // Without a unit there is nothing to label, so switching the label on fails, while
            // switching it off is already fulfilled and succeeds.
            if (!units)
                return value ? HRESULT(E_FAIL) : HRESULT(S_OK);
            value ? void(units->make("c:dispUnitsLbl")) : units->remove("c:dispUnitsLbl");
            return HRESULT(S_OK);
        });
    }
    HRESULT get_DisplayUnitLabel(ZavDisplayUnitLabel **result) override
    {
        return element() && element()->find("c:dispUnits/c:dispUnitsLbl") ? VynChartShapeTreeApiFactory::CreateDisplayUnitLabel(this, chart(), part().axis, result) : E_ACCESSDENIED;
    }
    HRESULT get_IsDeleted(VARIANT_BOOL *result) override { return readFlag(result, "c:delete", false); }
};

struct Slot {
    AxisKind kind;
    bool secondary;
};
// The order here is the order in which the axes collection hands out its items: the primary axes
// first, then the secondary ones. Changing it changes which axis a caller gets for an index.
constexpr Slot kSlots[] = { { CategoryAxis, false }, { ValueAxis, false }, { SeriesAxis, false }, { CategoryAxis, true }, { ValueAxis, true } };

std::vector<int64_t> shownAxes(const Node &root)
{
    std::vector<int64_t> ids;
    for (const Slot &slot : kSlots) {
        const Node *axis = axisOf(root, slot.kind, slot.secondary);
        // Axes marked as deleted are still in the chart but do not count. Ids are returned instead
        // of nodes, as an id is what a PartRef needs.
        if (axis && !axis->flag("c:delete"))
            ids.push_back(int64_t(axis->number("c:axId")));
    }
    return ids;
}

// Offers two ways to an axis that differ for deleted ones. Count and makeItem go through shownAxes
// and leave them out, while Item looks an axis up by type and group and finds it even if it is
// marked as deleted. Either way the axis gets the collection's parent as its own, not the
// collection.
class KVynAxes : public KChartObject<KMadeItems<vynoldapi::Axes>> {
    CHART_INTERFACES(KVynAxes, Axes)
    HRESULT get_Count(int32_t *result) override { return read(result, [this](const Node &) { return int32_t(shownAxes(chart()->shown()).size()); }); }
    HRESULT Item(ZavAxisType type, int32_t group, ZavAxis **result) override
    {
        // Groups 0 and 1 both mean the primary axes, and 2 the secondary ones. Numbers out of
        // range give E_INVALIDARG, and a valid pair for which the chart has no axis gives E_FAIL.
        // The type is cast straight to AxisKind, so the two enumerations must keep the same
        // numbers.
        if (type < 1 || type > 3 || group < 0 || group > 2)
            return E_INVALIDARG;
        const Node *axis = chart() ? axisOf(chart()->shown(), AxisKind(type), group == 2) : nullptr;
        return axis ? createChartObject<KVynAxis>(result, GetParent(), chart(), PartRef { Part::Axis, -1, -1, int64_t(axis->number("c:axId")) }) : E_FAIL;
    }

protected:
    HRESULT makeItem(int index, IKCoreObject **out) override
    {
        const std::vector<int64_t> ids = shownAxes(chart()->shown());
        // The cast turns a negative index into a huge number, so this one comparison covers both
        // ends.
        return size_t(index) < ids.size() ? createChartObject<KVynAxis>(out, GetParent(), chart(), PartRef { Part::Axis, -1, -1, ids[size_t(index)] }) : E_INVALIDARG;
    }
};

}

// The labels get a PartRef of kind Part::Axis because they work on the node of their axis. The
// parent given here also decides what Delete does: only one that offers ZavAxis has its whole axis
// deleted.
HRESULT VynChartShapeTreeApiFactory::CreateTickLabels(IKCoreObject *parent, KCTChartLayer *chart, int64_t axis, ZavTickLabels **out)
{
    return createChartObject<KVynTickLabels>(out, parent, chart, PartRef { Part::Axis, -1, -1, axis });
}

// Serves both forms of the call: without a type it gives the collection, and with one it gives the
// single axis that Item finds for that type and group.
HRESULT chartAxes(IKCoreObject *parent, KCTChartLayer *chart, const VARIANT &type, int group, IKCoreObject **out)
{
    zbase::tv_stdptr<KVynAxes> axes;
    const HRESULT hr = createChartObject<KVynAxes>(axes.put(), parent, chart, PartRef());
    // A null out is answered with E_INVALIDARG, ahead of any error from creating the collection.
    if (FAILED(hr) || !out)
        return out ? hr : E_INVALIDARG;
    // The caller gets a reference of its own here, in addition to the one the local holder has.
    if (isMissingVariant(type)) {
        *out = axes.get();
        (*out)->AddRef();
        return S_OK;
    }
    // Starts as null because Item returns early, without touching its result, when the type or
    // group is invalid or there is no such axis; out is then null too.
    ZavAxis *axis = nullptr;
    const HRESULT found = axes->Item(ZavAxisType(VariantArg(type).toLong()), group, &axis);
    *out = axis;
    return found;
}

// Makes the object that fits the kind of part. S_FALSE means that the part does not belong here,
// and since that is a success code, a caller has to compare with it; FAILED() does not notice it,
// and out is left untouched.
HRESULT VynChartShapeTreeApiFactory::createAxis(IKCoreObject *parent, KCTChartLayer *chart, const PartRef &part, IKCoreObject **out)
{
    switch (part.part) {
    case Part::Axis: return createChartObject<KVynAxis>(out, parent, chart, part);
    case Part::Gridlines: return createChartObject<KVynGridlines>(out, parent, chart, part);
    case Part::MinorGridlines: return createChartObject<KVynGridlines>(out, parent, chart, part);
    default: return S_FALSE;
    }
}
