/*
 * Describes the editable fields that a formatting pane offers for the selected part of a chart:
 * text, titles, axes, series, data labels, error bars and legend. addChartGroups picks the groups
 * that suit the selected part, and createChartGroup builds the list of fields for a group's id.
 * Most fields come from field(), which pairs a getter that reads the shown chart's markup with a
 * setter that runs inside one edit of the chart layer. The selection is shared state:
 * charts::element() is asked again on every read and write, so a field holds no node between
 * calls. Wrappers such as ofAxes and ofSeries hide a field where the selected axis or series is of
 * another kind.
 */
#include "vyn/ui/formatting/chart_groups.h"

#include "core/app/taskpane/format_fields.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_view.h"
#include "core/chart/date_scale.h"
#include "core/drawing/format_imp.h"
#include "core/runtime/number_format.h"
#include "core/runtime/typed_date.h"
#include "core/runtime/typed_number.h"
#include "vyn/commands/charts/charts.h"

#include <QRegularExpression>

#include <cmath>

using namespace chart;
using F = KFormatField;

namespace {

// These ids are the link between the two public functions at the end: addChartGroups hands one to
// useGroup, and createChartGroup compares against the same constants. A new group needs an id
// here, a bit below and a branch in both functions.
constexpr GUID kText = guidFromName("FormatContent::ChartText"), kAxis = guidFromName("FormatContent::ChartAxis"),
               kSeries = guidFromName("FormatContent::ChartSeries"), kLabels = guidFromName("FormatContent::ChartLabels"),
               kLegend = guidFromName("FormatContent::ChartLegend"), kTitle = guidFromName("FormatContent::ChartTitle"),
               kErrors = guidFromName("FormatContent::ChartErrorBars");
// Each group has a bit of its own, below 64 because addChartGroups works with a bitset of that
// width. The one is widened to 64 bits before the shift, since shifting a plain int by 40 would be
// undefined.
enum Bit : uint64_t { TextGroup = uint64_t(1) << 40, AxisGroup = uint64_t(1) << 41, SeriesGroup = uint64_t(1) << 42, LabelsGroup = uint64_t(1) << 43,
    LegendGroup = uint64_t(1) << 44, TitleGroup = uint64_t(1) << 45, ErrorsGroup = uint64_t(1) << 46 };

using Get = QVariant (*)(const Node &element, const Node &root);
using Set = void (*)(Node &element, Node &root, const QVariant &value);

/// A value of the selected element's markup.
F field(const char *label, F::Kind kind, Get get, Set set, double min = 0, double max = 100, const QStringList &choices = {})
{
    // Get and Set are plain function pointers, so the lambdas passed in cannot capture anything.
    // What they need beyond their arguments has to be a template argument, a static or namespace
    // constant, or the current selection.
    return { label, kind,
        [get](FormatItem &) {
            const Node *root = charts::shown();
            const Node *element = root ? findPart(*root, charts::element(), false) : nullptr;
            // Without a shown chart or a matching element the value is an empty QVariant, which is
            // distinct from false, zero or an empty string.
            return element ? get(*element, *root) : QVariant();
        },
        [set](FormatItem &item, const QVariant &value) {
            // Reading goes by the chart that is shown, but writing goes by the chart of the item's
            // host, which may be missing; then nothing is changed.
            KCTChartLayer *chart = chartOf(item.host());
            if (!chart)
                return;
            // The lookup and the change happen in the same callback, so the element belongs to the
            // very tree that is being edited.
            chart->edit([&](Node &root) {
                Node *element = elementOf(root, charts::element(), true);
                // The comma expression runs the setter and then reports success. Setters return
                // nothing, so one that ignores unreadable text still ends in S_OK; only a missing
                // element gives E_FAIL.
                return element ? (set(*element, root, value), S_OK) : E_FAIL;
            });
        },
        min, max, choices };
}

/// Hidden while the selected element is of another kind.
F ofAxes(F field, std::initializer_list<const char *> kinds)
{
    // The list is copied into a vector because an initializer_list does not own its elements, and
    // this function object lives on after the call. The names themselves are only pointers, so
    // callers must pass literals or other static text. The assignment replaces an earlier
    // condition: wrapping a field twice keeps only the outer one.
    field.applies = [kinds = std::vector<const char *>(kinds)](FormatItem &) {
        const Node *root = charts::shown(), *axis = root ? elementOf(*root, charts::element()) : nullptr;
        return axis && std::any_of(kinds.begin(), kinds.end(), [axis](const char *kind) { return axis->is(kind); });
    };
    return field;
}

/// Hidden while the selected series is drawn in another way.
F ofSeries(F field, std::initializer_list<const char *> kinds)
{
    field.applies = [kinds = std::vector<const char *>(kinds)](FormatItem &) {
        // The kind of drawing is the name of the group element that holds the series, such as
        // "c:barChart", so the series alone could not answer this.
        const Node *root = charts::shown(), *series = root ? findSeries(*root, charts::element().series) : nullptr;
        const Node *group = series ? groupOf(*root, series) : nullptr;
        return group && std::any_of(kinds.begin(), kinds.end(), [group](const char *kind) { return group->is(kind); });
    };
    return field;
}

// Choices are translated here when the lists are built, while field labels are handed over as the
// raw literals. QT_TR_NOOP only marks a literal for translation and leaves it unchanged.
QString words(const char *text)
{
    return KxFormattingTp::tr(text);
}

// ------------------------------------------------------------------------------------------------------------------ text

/// Single labels leave to the others of their series what they don't say themselves.
std::vector<const Node *> speakersFor(const Node &element, const Node &root)
{
    // The order matters: callers take the first speaker that has an answer, so the element's own
    // word must come before that of its series.
    std::vector<const Node *> speakers { &element };
    if (const Node *others = element.is("c:dLbl") ? elementOf(root, { Part::Labels, charts::element().series }) : nullptr)
        speakers.push_back(others);
    return speakers;
}

const Node *saidFor(const Node &element, const Node &root, const char *path)
{
    // The result points into the chart's tree and is not a copy, so it is good only as long as
    // that tree stays unchanged.
    for (const Node *speaker : speakersFor(element, root)) {
        if (const Node *said = speaker->find(path))
            return said;
    }
    return nullptr;
}

/// The first format of an element's words that says something about an attribute; else that of the whole chart.
QString attributeOf(const Node &element, const Node &root, const char *name)
{
    std::vector<const Node *> speakers = speakersFor(element, root);
    // The whole chart is asked last. For a single label without a size, in labels that say
    // sz="1200", the answer is 1200, and a size given for the chart is not looked at.
    speakers.push_back(&root);
    for (const Node *from : speakers) {
        // The tree is const and must keep its single labels, so they are taken out of a throwaway
        // clone. Without that, one specially formatted label could answer for all labels of the
        // series.
        const std::unique_ptr<Node> copy = from->clone();
        copy->remove("c:dLbl"); // single labels speak for themselves
        for (const Node *format : runFormats(*copy)) {
            // Only an empty attribute passes the question on. An explicit "0" counts as an answer,
            // so text that says it isn't bold stays so in a bold chart.
            if (!format->attribute(name).isEmpty())
                return format->attribute(name);
        }
    }
    return {};
}

void setAttribute(Node &element, const char *name, const QString &value)
{
    // This works on the element itself and not on a stripped clone as attributeOf does, and it
    // writes to every format that runFormats returns.
    for (Node *format : runFormats(element))
        format->setAttribute(name, value);
}

template <const char *Name> F toggle(const char *label)
{
    // Unchecking writes "0" and doesn't remove the attribute. With the attribute gone, attributeOf
    // would go on to the series or the chart and might find "1" there, and the box would be
    // checked again.
    return field(label, F::Check, [](const Node &element, const Node &root) { return QVariant(attributeOf(element, root, Name) == QLatin1String("1")); },
        [](Node &element, Node &, const QVariant &value) { setAttribute(element, Name, value.toBool() ? QStringLiteral("1") : QStringLiteral("0")); });
}
// Attribute names and paths used as template arguments need named arrays like these, because C++
// does not accept a string literal as a template argument.
constexpr char kBold[] = "b", kItalic[] = "i";

std::vector<F> titleFields()
{
    return {
        field(QT_TR_NOOP("&Text"), F::Text,
            [](const Node &element, const Node &) {
                // A title without rich text of its own gives no paragraphs and so an empty field.
                // Otherwise its paragraphs are strung together as markup before the plain text is
                // taken from them.
                const Node *rich = element.find("c:tx/c:rich");
                QByteArray markup;
                for (const Node *paragraph : rich ? rich->all("a:p") : std::vector<Node *>())
                    markup += paragraph->toFragment();
                return QVariant(plainText(markup).replace(QLatin1Char('\n'), QLatin1Char(' ')));
            },
            [](Node &element, Node &root, const QVariant &value) {
                // setTitle wants the owner of the title, the chart or an axis, and not the title
                // node. That is why the setter goes by the selected part and leaves the element it
                // is given unused.
                const PartRef part = charts::element();
                if (part.part == Part::Title)
                    setTitle(*root.make("c:chart"), value.toString());
                else if (part.part == Part::AxisTitle && findAxis(root, part.axis))
                    setTitle(*findAxis(root, part.axis), value.toString());
                Q_UNUSED(element)
            }),
    };
}

std::vector<F> textFields()
{
    return {
        field(QT_TR_NOOP("&Font"), F::Text,
            [](const Node &element, const Node &root) {
                // The same search as in attributeOf, but for a child element instead of an
                // attribute, and without asking the whole chart in the end. The typeface is
                // returned as a QVariant of its own, so it outlives the clone.
                for (const Node *from : speakersFor(element, root)) {
                    const std::unique_ptr<Node> copy = from->clone();
                    copy->remove("c:dLbl");
                    for (const Node *format : runFormats(*copy)) {
                        if (const Node *latin = format->find("a:latin"))
                            return QVariant(latin->attribute("typeface"));
                    }
                }
                return QVariant(QString());
            },
            [](Node &element, Node &, const QVariant &value) {
                for (Node *format : runFormats(element)) {
                    // The old font goes first in every case. Blank text therefore leaves the run
                    // without a font of its own, and the getter then turns to the series' labels
                    // or shows nothing.
                    format->remove("a:latin");
                    if (!value.toString().trimmed().isEmpty())
                        format->make("a:latin")->setAttribute("typeface", value.toString().trimmed());
                }
            }),
        field(QT_TR_NOOP("&Size"), F::Number,
            [](const Node &element, const Node &root) {
                // The markup counts in hundredths of a point: "1050" is shown as 10.5, and 10.5 is
                // stored as 1050 again. A missing size converts to 0 and gives an empty value, not
                // a size of zero.
                const double size = attributeOf(element, root, "sz").toDouble();
                return size > 0 ? QVariant(size / 100) : QVariant();
            },
            [](Node &element, Node &, const QVariant &value) { setAttribute(element, "sz", QString::number(qRound(value.toDouble() * 100))); }, 1, 400),
        toggle<kBold>(QT_TR_NOOP("&Bold")),
        toggle<kItalic>(QT_TR_NOOP("&Italic")),
        { QT_TR_NOOP("&Color"), F::Color,
            [](FormatItem &item) {
                // Color does not go through field(): the chart layer has its own calls for reading
                // and setting the ink of a part, so there is no edit of the markup here.
                const KCTChartLayer *chart = chartOf(item.host());
                return chart ? QVariant::fromValue(chart->inkOf(charts::element())) : QVariant();
            },
            [](FormatItem &item, const QVariant &value) {
                if (KCTChartLayer *chart = chartOf(item.host()))
                    chart->setInk(charts::element(), value.value<drawing::Color>());
            },
            0, 0, {} },
    };
}

// ------------------------------------------------------------------------------------------------------------------ axes

/// Of the numbers along an axis; categories are only counted.
QString patternOf(const Node &axis)
{
    // An empty pattern is neither a date nor a time to the functions below, so numbers of a
    // category axis, such as the label interval, are treated as plain numbers even if the axis has
    // a format.
    const Node *format = axis.is("c:catAx") ? nullptr : axis.find("c:numFmt");
    return format ? format->attribute("formatCode") : QString();
}

/// In days. Where an axis shows no hours, "5:30" are minutes.
std::optional<double> typedOn(const Node &axis, const QString &text)
{
    const QString pattern = patternOf(axis);
    // With the pattern "mm:ss", the text "5:30" is tried as "5:30 min" first. "1:05:30" has two
    // colons and is read as it stands, and so is "5:30" on an axis whose pattern has an "h". If
    // the attempt with minutes fails, the plain text still gets its chance.
    const bool isMinutes = isTimePattern(pattern) && !pattern.contains(QLatin1Char('h'), Qt::CaseInsensitive) && text.count(QLatin1Char(':')) == 1;
    const std::optional<double> minutes = isMinutes ? typedAmount(text + QLatin1String(" min")) : std::nullopt;
    return minutes ? minutes : typedAmount(text);
}

QString shownNumber(const Node &axis, const char *path)
{
    // The word shown for a missing value is the same one that storeNumber takes as a wish to
    // remove it, so confirming the field unchanged keeps it automatic.
    if (!axis.find(path))
        return words(QT_TR_NOOP("Auto"));
    const double number = axis.number(path);
    // As people would type it: what isn't read as the same again, such as parts of a second, stays a number.
    const QString pattern = patternOf(axis), hours = pattern.contains(QLatin1Char('h'), Qt::CaseInsensitive) ? QStringLiteral("[h]:mm") : QString();
    // The shorter form is tried first. On an axis with hours, an hour and a half is shown as
    // "1:30"; for 1:30:30 that form loses the half minute, so the second one, with seconds, is
    // taken. Without hours the first form is empty and only "[m]:ss" is tried.
    for (const QString &form : { hours, hours.isEmpty() ? QStringLiteral("[m]:ss") : hours + QLatin1String(":ss") }) {
        const QString time = isTimePattern(pattern) && !form.isEmpty() ? NumberFormat(form).format(number, currentLocale()) : QString();
        // The text is read back the way storeNumber would read it. What can't be read counts as
        // infinitely far away, and the tolerance of 1e-9 days is less than a thousandth of a
        // second.
        if (std::abs(typedOn(axis, time).value_or(HUGE_VAL) - number) < 1e-9)
            return time;
    }
    return currentLocale().toString(number, 'g', 12);
}

/// Nothing, or the word for it, leaves it to the program. What can't be read changes nothing.
void storeNumber(Node &axis, const char *path, const QString &text, bool aboveZero = false)
{
    // Text is read as a number before it is compared with the word for automatic. With aboveZero,
    // "0" is read but not stored; it is neither blank nor that word, so it ends in the early
    // return and the old value stays.
    const std::optional<double> number = typedOn(axis, text);
    if (number && (!aboveZero || *number > 0))
        axis.set(path, *number);
    else if (!text.trimmed().isEmpty() && text.trimmed().compare(words("Auto"), Qt::CaseInsensitive))
        return;
    else if (const char *slash = strchr(path, '/'))
        axis.make(QByteArray(path, int(slash - path)).constData())->remove(slash + 1);
    else
        axis.remove(path);
}

template <const char *Path, bool AboveZero = false> F bound(const char *label)
{
    // Path and AboveZero are template arguments because the two lambdas must stay free of
    // captures. Units are offered for value and date axes only.
    return ofAxes(field(label, F::Text, [](const Node &axis, const Node &) { return QVariant(shownNumber(axis, Path)); },
                      [](Node &axis, Node &, const QVariant &value) { storeNumber(axis, Path, value.toString(), AboveZero); }),
        { "c:valAx", "c:dateAx" });
}
// A value axis counts as one of days only by its number format, while a date axis does so whatever
// its format is.
bool isOfDays(const Node &axis) { return axis.is("c:dateAx") || isDatePattern(patternOf(axis)); }

/// Where an axis begins or ends. People know days as dates.
template <const char *Path> F limit(const char *label)
{
    return ofAxes(field(label, F::Text,
                      [](const Node &axis, const Node &) {
                          const double day = axis.number(Path);
                          // A date can't show a part of a day, so 45292 appears as a date but
                          // 45292.5 goes to shownNumber. The test with find keeps a missing limit
                          // from being shown as a date made from a default number.
                          const bool isDay = axis.find(Path) && isOfDays(axis) && day == std::floor(day);
                          return QVariant(isDay ? dateOf(day).toString(dateForm(currentLocale())) : shownNumber(axis, Path));
                      },
                      [](Node &axis, Node &, const QVariant &value) {
                          // A date is tried first, and only on axes of days. What isn't one,
                          // including a plain number, blank text or the word for automatic, goes
                          // on to storeNumber, which knows how to treat each of them.
                          const QDate date = isOfDays(axis) ? readDate(value.toString()) : QDate();
                          // The cast to void gives both arms of the conditional the same type.
                          date.isValid() ? void(axis.set(Path, dayOf(date))) : storeNumber(axis, Path, value.toString());
                      }),
        { "c:valAx", "c:dateAx" });
}
constexpr char kMin[] = "c:scaling/c:min", kMax[] = "c:scaling/c:max", kMajor[] = "c:majorUnit", kMinor[] = "c:minorUnit";
constexpr char kLabelSkip[] = "c:tickLblSkip";

/// One of the words that files know.
template <const char *Path, size_t Count> QVariant wordIndex(const Node &node, const char *const (&list)[Count], const char *missing)
{
    // An absent element counts as the word in missing. A word that is not in the list gives an
    // empty value instead of a wrong choice.
    const QString value = node.value(Path, QString::fromLatin1(missing));
    for (size_t i = 0; i < Count; ++i) {
        if (value == QLatin1String(list[i]))
            return int(i);
    }
    return {};
}
// A choice is stored by its position, so these lists must keep the order of the translated words
// in axisFields. The setters clamp to 0 to 3, which fits four entries each; a longer list needs
// the limits changed as well.
constexpr const char *kTicks[] = { "none", "in", "out", "cross" }, *kLabelPlaces[] = { "nextTo", "high", "low", "none" };
constexpr char kMajorTicks[] = "c:majorTickMark", kMinorTicks[] = "c:minorTickMark", kLabelPlace[] = "c:tickLblPos";

std::vector<F> axisFields()
{
    // In the order of kTicks: None is "none", Inside is "in", Outside is "out" and Cross is
    // "cross". Both tick fields share this list.
    const QStringList ticks { words(QT_TR_NOOP("None")), words(QT_TR_NOOP("Inside")), words(QT_TR_NOOP("Outside")), words(QT_TR_NOOP("Cross")) };
    return {
        limit<kMin>(QT_TR_NOOP("Mi&nimum")),
        limit<kMax>(QT_TR_NOOP("Ma&ximum")),
        bound<kMajor, true>(QT_TR_NOOP("&Major unit")),
        bound<kMinor, true>(QT_TR_NOOP("Min&or unit")),
        ofAxes(field(QT_TR_NOOP("&Logarithmic scale"), F::Check, [](const Node &axis, const Node &) { return QVariant(bool(axis.find("c:scaling/c:logBase"))); },
                   [](Node &axis, Node &, const QVariant &value) {
                       // Any base counts as logarithmic when read, but checking the box writes
                       // base 10 in place of whatever was there. Unchecking has to remove the
                       // element, since its mere presence means checked.
                       axis.make("c:scaling")->remove("c:logBase");
                       if (value.toBool())
                           axis.set("c:scaling/c:logBase", 10);
                   }),
            { "c:valAx" }),
        field(QT_TR_NOOP("Values in &reverse order"), F::Check,
            [](const Node &axis, const Node &) { return QVariant(axis.value("c:scaling/c:orientation") == QLatin1String("maxMin")); },
            [](Node &axis, Node &, const QVariant &value) { axis.set("c:scaling/c:orientation", value.toBool() ? "maxMin" : "minMax"); }),
        field(QT_TR_NOOP("Major &ticks"), F::Choice, [](const Node &axis, const Node &) { return wordIndex<kMajorTicks>(axis, kTicks, "cross"); },
            [](Node &axis, Node &, const QVariant &value) { setTicks(axis, kMajorTicks, kTicks[qBound(0, value.toInt(), 3)]); }, 0, 0, ticks),
        field(QT_TR_NOOP("Minor tic&ks"), F::Choice, [](const Node &axis, const Node &) { return wordIndex<kMinorTicks>(axis, kTicks, "cross"); },
            [](Node &axis, Node &, const QVariant &value) { setTicks(axis, kMinorTicks, kTicks[qBound(0, value.toInt(), 3)]); }, 0, 0, ticks),
        field(QT_TR_NOOP("L&abels"), F::Choice, [](const Node &axis, const Node &) { return wordIndex<kLabelPlace>(axis, kLabelPlaces, "nextTo"); },
            [](Node &axis, Node &, const QVariant &value) { axis.set(kLabelPlace, kLabelPlaces[qBound(0, value.toInt(), 3)]); }, 0, 0,
            { words(QT_TR_NOOP("Next to Axis")), words(QT_TR_NOOP("High")), words(QT_TR_NOOP("Low")), words(QT_TR_NOOP("None")) }),
        ofAxes(field(QT_TR_NOOP("Label inter&val"), F::Text, [](const Node &axis, const Node &) { return QVariant(shownNumber(axis, kLabelSkip)); },
                   [](Node &axis, Node &, const QVariant &value) {
                       storeNumber(axis, kLabelSkip, value.toString(), true);
                       // After blank text or the word for automatic the element is gone, and this
                       // test keeps it from coming back. Otherwise the interval becomes a whole
                       // number from 1 to 30000: 2.6 is stored as 3, and 0.4 is raised to 1.
                       if (axis.find(kLabelSkip))
                           axis.set(kLabelSkip, qRound(qBound(1.0, axis.number(kLabelSkip), 30000.0)));
                   }),
            { "c:catAx" }),
        field(QT_TR_NOOP("Number &format"), F::Text,
            [](const Node &axis, const Node &) {
                const Node *format = axis.find("c:numFmt");
                // The pattern is shown in the form of the user's language and turned back by
                // patternOfLocal when stored, so the markup keeps the form that doesn't depend on
                // the language.
                return QVariant(format ? localPattern(format->attribute("formatCode"), currentLocale()) : QStringLiteral("General"));
            },
            [](Node &axis, Node &, const QVariant &value) {
                Node *format = axis.make("c:numFmt");
                const QString code = patternOfLocal(value.toString().trimmed(), currentLocale());
                format->setAttribute("formatCode", code.isEmpty() ? QStringLiteral("General") : code);
                // Clearing the field links the format to the source cells again, with "General" as
                // the code. A typed pattern cuts that link, as it would otherwise give way to the
                // format of the cells.
                format->setAttribute("sourceLinked", code.isEmpty() ? "1" : "0");
            }),
    };
}

// ---------------------------------------------------------------------------------------------------------------- series

/// What all series of a group share.
template <const char *Path> F ofGroup(const char *label, double missing, double min, double max, std::initializer_list<const char *> kinds)
{
    // The lambdas can't capture the default, but they can use a static. There is one for each
    // Path, not for each field: two fields of the same Path would share the default that was set
    // last.
    static double usual;
    usual = missing;
    return ofSeries(field(label, F::Number,
                        [](const Node &, const Node &root) {
                            // The value lives in the group and not in the series that is passed
                            // in, so the group is looked up from the root each time. A change
                            // therefore shows in every series of that group.
                            const Node *series = findSeries(root, charts::element().series), *group = series ? groupOf(root, series) : nullptr;
                            return group ? QVariant(group->number(Path, usual)) : QVariant();
                        },
                        [](Node &, Node &root, const QVariant &value) {
                            const Node *series = findSeries(root, charts::element().series);
                            if (Node *group = series ? groupOf(root, series) : nullptr)
                                group->set(Path, value.toInt());
                        },
                        min, max),
        kinds);
}
constexpr char kGap[] = "c:gapWidth", kOverlap[] = "c:overlap", kHole[] = "c:holeSize", kAngle[] = "c:firstSliceAng";

std::vector<F> seriesFields()
{
    // Position is what ties these to the translated words of the marker field, "auto" to Automatic
    // and so on to "dot". The array is static so that the lambdas can use it without a capture.
    constexpr static const char *markers[] = { "auto", "none", "circle", "square", "diamond", "triangle", "x", "star", "plus", "dash", "dot" };
    return {
        ofGroup<kOverlap>(QT_TR_NOOP("Series &overlap (%)"), 0, -100, 100, { "c:barChart" }),
        ofGroup<kGap>(QT_TR_NOOP("&Gap width (%)"), 150, 0, 500, { "c:barChart", "c:bar3DChart", "c:ofPieChart" }),
        field(QT_TR_NOOP("On &secondary axis"), F::Check,
            [](const Node &, const Node &root) {
                const Node *series = findSeries(root, charts::element().series), *group = series ? groupOf(root, series) : nullptr;
                const Node *axis = axisOf(root, ValueAxis, true);
                // Groups name their axes by id. The series is on the secondary axis if one of its
                // group's ids is that of the secondary value axis; without a group or such an axis
                // the loop has nothing to run over and the box is unchecked.
                for (const Node *id : group && axis ? group->all("c:axId") : std::vector<Node *>()) {
                    if (id->attribute("val") == axis->value("c:axId"))
                        return QVariant(true);
                }
                return QVariant(false);
            },
            [](Node &, Node &root, const QVariant &value) {
                const int index = charts::element().series;
                const Node *series = findSeries(root, index), *group = series ? groupOf(root, series) : nullptr;
                // Groups without axis ids, such as pies, have no axis to change and are left
                // alone. For the others the type passed on is the one the group already has, so
                // that only the choice of axis differs.
                if (group && !group->all("c:axId").empty())
                    changeSeriesType(root, index, typeOfGroup(*group), value.toBool());
            }),
        ofSeries(field(QT_TR_NOOP("S&moothed line"), F::Check, [](const Node &, const Node &root) {
                         const Node *series = findSeries(root, charts::element().series);
                         return QVariant(series && series->flag("c:smooth"));
                     },
                     [](Node &, Node &root, const QVariant &value) {
                         if (Node *series = findSeries(root, charts::element().series))
                             series->set("c:smooth", value.toBool());
                     }),
            { "c:lineChart", "c:scatterChart" }),
        ofSeries(field(QT_TR_NOOP("&Marker"), F::Choice,
                     [](const Node &series, const Node &) {
                         // A series without a marker symbol counts as "auto" and so gives 0, the
                         // first choice. An unknown symbol leaves the choice empty.
                         for (int i = 0; i < int(std::size(markers)); ++i) {
                             if (series.value("c:marker/c:symbol", QStringLiteral("auto")) == QLatin1String(markers[i]))
                                 return QVariant(i);
                         }
                         return QVariant();
                     },
                     [](Node &series, Node &, const QVariant &value) {
                         series.set("c:marker/c:symbol", markers[qBound(0, value.toInt(), int(std::size(markers)) - 1)]);
                     },
                     0, 0,
                     { words(QT_TR_NOOP("Automatic")), words(QT_TR_NOOP("None")), words(QT_TR_NOOP("Circle")), words(QT_TR_NOOP("Square")),
                         words(QT_TR_NOOP("Diamond")), words(QT_TR_NOOP("Triangle")), words(QT_TR_NOOP("X")), words(QT_TR_NOOP("Star")),
                         words(QT_TR_NOOP("Plus Sign")), words(QT_TR_NOOP("Dash")), words(QT_TR_NOOP("Dot")) }),
            { "c:lineChart", "c:scatterChart", "c:radarChart", "c:stockChart" }),
        ofSeries(field(QT_TR_NOOP("Pi&e explosion (%)"), F::Number, [](const Node &series, const Node &) { return QVariant(series.number("c:explosion")); },
                     [](Node &series, Node &, const QVariant &value) { series.set("c:explosion", value.toInt()); }, 0, 400),
            { "c:pieChart", "c:doughnutChart", "c:ofPieChart" }),
        ofGroup<kAngle>(QT_TR_NOOP("&Angle of first slice"), 0, 0, 360, { "c:pieChart", "c:doughnutChart" }),
        ofGroup<kHole>(QT_TR_NOOP("&Hole size (%)"), 50, 10, 90, { "c:doughnutChart" }),
    };
}

// ---------------------------------------------------------------------------------------------------------------- labels

/// With those that say themselves what they show, if all are selected.
std::vector<Node *> withSingle(Node &labels)
{
    // For a single label the list is just that label. For all labels of a series it also holds the
    // single ones, because their own settings would otherwise hide a change made to the whole.
    std::vector<Node *> all { &labels };
    for (Node *label : labels.all("c:dLbl")) {
        // In the markup a label has either c:delete or settings of its own, so deleted labels are
        // passed over and stay deleted.
        if (!label->flag("c:delete"))
            all.push_back(label);
    }
    return all;
}

template <const char *Path> F shows(const char *label)
{
    // Only the selected element is asked for its flag, without turning to the series as the
    // separator and the number format do. Writing, however, reaches the single labels too.
    return field(label, F::Check, [](const Node &labels, const Node &) { return QVariant(labels.flag(Path)); },
        [](Node &labels, Node &, const QVariant &value) {
            for (Node *each : withSingle(labels))
                each->set(Path, value.toBool());
        });
}
constexpr char kSeriesName[] = "c:showSerName", kCategoryName[] = "c:showCatName", kValue[] = "c:showVal", kPercent[] = "c:showPercent";

std::vector<F> labelFields()
{
    return {
        shows<kSeriesName>(QT_TR_NOOP("&Series name")),
        shows<kCategoryName>(QT_TR_NOOP("&Category name")),
        shows<kValue>(QT_TR_NOOP("&Value")),
        ofSeries(shows<kPercent>(QT_TR_NOOP("&Percentage")), { "c:pieChart", "c:pie3DChart", "c:ofPieChart", "c:doughnutChart" }),
        field(QT_TR_NOOP("S&eparator"), F::Text,
            [](const Node &labels, const Node &root) {
                // A single label's own separator comes first, then that of its series, and "; " if
                // neither has one.
                const Node *separator = saidFor(labels, root, "c:separator");
                return QVariant(separator ? separator->text() : QStringLiteral("; "));
            },
            [](Node &labels, Node &, const QVariant &value) {
                for (Node *each : withSingle(labels))
                    each->make("c:separator")->setText(value.toString());
            }),
        field(QT_TR_NOOP("&Number format"), F::Text,
            [](const Node &labels, const Node &root) {
                const Node *format = saidFor(labels, root, "c:numFmt");
                return QVariant(format ? localPattern(format->attribute("formatCode"), currentLocale()) : QString());
            },
            [](Node &labels, Node &, const QVariant &value) {
                for (Node *each : withSingle(labels)) {
                    // Blank text ends here with the format removed. A single label then shows that
                    // of its series again, if there is one.
                    each->remove("c:numFmt");
                    if (value.toString().trimmed().isEmpty())
                        continue;
                    Node *format = each->make("c:numFmt");
                    format->setAttribute("formatCode", patternOfLocal(value.toString().trimmed(), currentLocale()));
                    // The format was typed by hand, so it must not follow that of the source
                    // cells.
                    format->setAttribute("sourceLinked", "0");
                }
            }),
    };
}

// ------------------------------------------------------------------------------------------------------------ error bars

constexpr char kErrorSide[] = "c:errBarType", kErrorKind[] = "c:errValType";
// The setters write by position, so both lists must match the words in errorFields, and
// kErrorKinds must match the enum below as well.
constexpr const char *kErrorSides[] = { "both", "minus", "plus" }, *kErrorKinds[] = { "fixedVal", "percentage", "stdDev", "stdErr", "cust" };
enum ErrorKind { FixedError, PercentError, DeviationError, StandardError, CustomError };

void setErrorKind(Node &bars, int kind)
{
    // The kind is used as an index without a check. Callers either pass a constant of ErrorKind or
    // clamp to 0 to 4 first.
    bars.set(kErrorKind, kErrorKinds[kind]);
    if (kind == CustomError) {
        for (const char *side : { "c:plus", "c:minus" }) {
            // Custom bars need values for both sides. Only a missing side gets the single value 1,
            // so numbers or references that are already there survive.
            if (!bars.find(side))
                setNumbers(*bars.make(side), { 1 });
        }
        // Custom bars take their lengths from the two sides, so the common amount goes.
        bars.remove("c:val");
    } else if (!bars.find("c:val")) {
        // An amount that is already there is kept: fixed bars of 3 become bars of 3 percent.
        // Coming from custom bars there is none, so it starts at 5 for percentages and at 1 for
        // the rest.
        bars.set("c:val", kind == PercentError ? 5 : 1);
    }
}

/// Empty while another kind is chosen; a number chooses its own.
template <int Kind> F errorAmount(const char *label)
{
    return field(label, F::Text,
        [](const Node &bars, const Node &) {
            // Bars that don't say their kind count as fixed. Of the fields made here, at most the
            // one for the current kind shows an amount.
            const bool isIt = bars.value(kErrorKind, QStringLiteral("fixedVal")) == QLatin1String(kErrorKinds[Kind]);
            return isIt ? QVariant(currentLocale().toString(bars.number("c:val", 1), 'g', 12)) : QVariant();
        },
        [](Node &bars, Node &, const QVariant &value) {
            bool good = false;
            // A percent sign is dropped rather than calculated with: "12.5%" is stored as 12.5,
            // since the markup counts in percent already.
            const double number = typedNumber(value.toString().remove(QLatin1Char('%')), currentLocale(), &good);
            // Written as a negation so that a result that is not a number is refused too, together
            // with negative ones.
            if (!good || !(number >= 0))
                return;
            // Typing 3 into the percentage field of fixed bars turns them into percentage bars of
            // 3, so the kind need not be chosen first.
            setErrorKind(bars, Kind);
            bars.set("c:val", number);
        });
}

/// Semicolons stand between numbers, or the commas that no number of this language has; people know braces around them, too.
static QStringList listed(QString text)
{
    static const QRegularExpression around(QStringLiteral("^=?\\s*\\{(.*)\\}$"));
    // "={1;2;3}" becomes "1;2;3"; text without such braces stays as it is.
    text.replace(around, QStringLiteral("\\1"));
    // With a decimal point, "1,2,3" gives three numbers. With a decimal comma, "1,5;2" gives 1,5
    // and 2. A semicolon anywhere makes it the only separator, whatever the language.
    const bool hasCommas = currentLocale().decimalPoint() != QLatin1Char(',') && !text.contains(QLatin1Char(';'));
    // Empty parts are skipped, so "1;;2" gives two numbers and a trailing separator does no harm.
    return text.split(QLatin1Char(hasCommas ? ',' : ';'), Qt::SkipEmptyParts);
}

/// "=Sheet1!$B$2:$B$5", or numbers.
template <const char *Side> F errorValues(const char *label)
{
    return field(label, F::Text,
        [](const Node &bars, const Node &) {
            const Node *values = bars.find(Side);
            // A reference to cells wins over stored numbers and is shown with "=", the sign by
            // which the setter recognizes a range.
            for (const char *formula : { "c:numRef/c:f", "c:strRef/c:f" }) {
                if (const Node *from = values ? values->find(formula) : nullptr)
                    return QVariant(QLatin1Char('=') + from->text());
            }
            // Literal numbers are joined by semicolons, which listed() splits again in any
            // language. A point without a value is shown as 0 and so keeps its place in the list.
            QStringList numbers;
            const Node *list = values ? values->find("c:numLit") : nullptr;
            for (const Node *point : list ? list->all("c:pt") : std::vector<Node *>())
                numbers.append(currentLocale().toString(point->find("c:v") ? point->find("c:v")->text().toDouble() : 0, 'g', 12));
            return QVariant(numbers.join(QLatin1String("; ")));
        },
        [](Node &bars, Node &root, const QVariant &value) {
            const QString text = value.toString().trimmed();
            // Text that begins with "=" but is no range, such as an array in braces, gives an
            // empty range and is read as a list of numbers instead.
            const Range range = text.startsWith(QLatin1Char('=')) ? Range::parse(text) : Range();
            const auto book = charts::active() ? charts::active()->chart()->workbook() : nullptr;
            std::vector<double> numbers;
            for (const QString &each : range.isEmpty() ? listed(text) : QStringList()) {
                bool good = false;
                numbers.push_back(typedNumber(each, currentLocale(), &good));
                // All numbers are read before anything is written, so a single bad one leaves the
                // bars as they were.
                if (!good)
                    return;
            }
            if (!range.isEmpty() && book)
                return setErrorCells(bars, root, *book, Side, range);
            // Reached with no numbers if the text was blank, or if a range was typed but no
            // workbook is at hand. In both cases nothing changes.
            if (numbers.empty())
                return;
            // This also gives the other side a value if it has none. Typing "1;2" for the plus
            // side of fixed bars makes them custom, with 1 and 2 for plus and 1 for minus.
            setErrorKind(bars, CustomError);
            setNumbers(*bars.make(Side), numbers);
        });
}
constexpr char kPlus[] = "c:plus", kMinus[] = "c:minus";

std::vector<F> errorFields()
{
    // The markup says whether the cap is missing, while the choice says whether it is there, so
    // End style turns the flag around: 0 is No Cap and 1 is Cap. The last entry is a button
    // without a getter, and pressing it opens the editing of the data.
    return {
        field(QT_TR_NOOP("&Direction"), F::Choice, [](const Node &bars, const Node &) { return wordIndex<kErrorSide>(bars, kErrorSides, "both"); },
            [](Node &bars, Node &, const QVariant &value) { bars.set(kErrorSide, kErrorSides[qBound(0, value.toInt(), 2)]); }, 0, 0,
            { words(QT_TR_NOOP("Both")), words(QT_TR_NOOP("Minus")), words(QT_TR_NOOP("Plus")) }),
        field(QT_TR_NOOP("&End style"), F::Choice, [](const Node &bars, const Node &) { return QVariant(int(!bars.flag("c:noEndCap"))); },
            [](Node &bars, Node &, const QVariant &value) { bars.set("c:noEndCap", value.toInt() == 0); }, 0, 0,
            { words(QT_TR_NOOP("No Cap")), words(QT_TR_NOOP("Cap")) }),
        field(QT_TR_NOOP("Error &amount"), F::Choice, [](const Node &bars, const Node &) { return wordIndex<kErrorKind>(bars, kErrorKinds, "fixedVal"); },
            [](Node &bars, Node &, const QVariant &value) { setErrorKind(bars, qBound(0, value.toInt(), 4)); }, 0, 0,
            { words(QT_TR_NOOP("Fixed Value")), words(QT_TR_NOOP("Percentage")), words(QT_TR_NOOP("Standard Deviation(s)")), words(QT_TR_NOOP("Standard Error")),
                words(QT_TR_NOOP("Custom")) }),
        errorAmount<FixedError>(QT_TR_NOOP("&Fixed value")),
        errorAmount<PercentError>(QT_TR_NOOP("&Percentage")),
        errorAmount<DeviationError>(QT_TR_NOOP("&Standard deviation(s)")),
        errorValues<kPlus>(QT_TR_NOOP("P&lus values")),
        errorValues<kMinus>(QT_TR_NOOP("&Minus values")),
        { QT_TR_NOOP("Specify &Value..."), F::Button, nullptr, [](FormatItem &, const QVariant &) { charts::editData(); } },
    };
}

std::vector<F> legendFields()
{
    // The position of a letter is the number of the choice: 0 for top, 1 for bottom, 2 for left
    // and 3 for right. The words below must keep this order.
    static constexpr char sides[] = "tblr";
    return {
        field(QT_TR_NOOP("&Position"), F::Choice,
            [](const Node &legend, const Node &) {
                // A legend that doesn't say where it stands counts as being on the right, which
                // gives 3.
                const QString side = legend.value("c:legendPos", QStringLiteral("r"));
                const char *at = strchr(sides, side.isEmpty() ? 'r' : side[0].toLatin1());
                return at ? QVariant(int(at - sides)) : QVariant();
            },
            [](Node &, Node &root, const QVariant &value) { setLegend(root, sides[qBound(0, value.toInt(), 3)]); }, 0, 0,
            { words(QT_TR_NOOP("Top")), words(QT_TR_NOOP("Bottom")), words(QT_TR_NOOP("Left")), words(QT_TR_NOOP("Right")) }),
        field(QT_TR_NOOP("&Over the chart"), F::Check, [](const Node &legend, const Node &) { return QVariant(legend.flag("c:overlay")); },
            [](Node &legend, Node &, const QVariant &value) { legend.set("c:overlay", value.toBool()); }),
    };
}

}

void setErrorCells(Node &bars, Node &root, const Workbook &book, const char *side, const Range &cells)
{
    // The kind comes first, so that both sides exist and the common amount is gone before this
    // side gets its reference.
    setErrorKind(bars, CustomError);
    setNumbers(*bars.make(side), {}, withSheet(cells, root, &book).toFormula());
    // Has to follow setNumbers, which was given a formula but no numbers: the values are to be
    // refreshed with the new reference already in the markup.
    refreshValues(root, book);
}

void KxVynFormatProperty_Chart::addChartGroups(KxFormattingTp *pane)
{
    const Part part = charts::element().part;
    // Must be read before the first useGroup, as the difference tells below which groups are new.
    const std::bitset<64> before = addedGroups();
    const bool hasWords = rowOf(part).can & PartRow::HasWords;
    if (part == Part::Axis)
        useGroup(pane, AxisGroup, QT_TR_NOOP("Axis Options"), kAxis, "KxFormatGroup_ChartAxis");
    if (part == Part::Series)
        useGroup(pane, SeriesGroup, QT_TR_NOOP("Series Options"), kSeries, "KxFormatGroup_ChartSeries");
    if (part == Part::Labels)
        useGroup(pane, LabelsGroup, QT_TR_NOOP("Label Options"), kLabels, "KxFormatGroup_ChartLabels");
    if (part == Part::Legend || part == Part::LegendEntry)
        useGroup(pane, LegendGroup, QT_TR_NOOP("Legend Options"), kLegend, "KxFormatGroup_ChartLegend");
    if (part == Part::ErrorBars)
        useGroup(pane, ErrorsGroup, QT_TR_NOOP("Error Bar Options"), kErrors, "KxFormatGroup_ChartErrorBars");
    if (part == Part::Title || part == Part::AxisTitle)
        useGroup(pane, TitleGroup, QT_TR_NOOP("Title"), kTitle, "KxFormatGroup_ChartTitle");
    // Comes in addition to the group of the part itself: it depends on what the part can do, not
    // on which part it is, and a part may have words without having options here.
    if (hasWords)
        useGroup(pane, TextGroup, QT_TR_NOOP("Text"), kText, "KxFormatGroup_ChartText");
    // There are few of them: all may be open from the beginning.
    for (KxFormatGroup *group : findChildren<KxFormatGroup *>()) {
        // Only groups that were not there before are opened, so one that has been closed by hand
        // stays closed when the selection changes. If bit 41 was set before and bit 42 is new, the
        // group of bit 42 opens and that of bit 41 is left alone.
        if ((std::bitset<64>(group->bit()) & ~before).any())
            group->setGroupState(KxFormatGroup::Open);
    }
}

// The fields are built anew for each content, so their words are translated at that moment.
KxFormatGroupContent *createChartGroup(KxFormattingTp *pane, const GUID &id)
{
    const QString step = words(QT_TR_NOOP("Format Chart"));
    if (id == kText)
        return new KFormatFieldsContent(pane, step, textFields());
    if (id == kTitle)
        return new KFormatFieldsContent(pane, step, titleFields());
    if (id == kAxis)
        return new KFormatFieldsContent(pane, step, axisFields());
    if (id == kSeries)
        return new KFormatFieldsContent(pane, step, seriesFields());
    if (id == kLabels)
        return new KFormatFieldsContent(pane, step, labelFields());
    if (id == kErrors)
        return new KFormatFieldsContent(pane, step, errorFields());
    if (id == kLegend)
        return new KFormatFieldsContent(pane, step, legendFields());
    // Ids of groups that are not the chart's own give null, so the caller has to check the result.
    return nullptr;
}
