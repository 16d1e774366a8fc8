/*
 * Edits the XML tree of a DrawingML chart in place: axes, titles, legend, labels, gridlines,
 * trendlines, error bars, looks and whole templates. Most functions take the chart's root or the
 * element concerned, find or create the child they manage, and replace what it said before. Looks
 * given as markup go through one shared step that removes the competing elements before it parses
 * and inserts the new one. Text goes through a routine that rebuilds the paragraphs in the look of
 * the old ones. Style and template changes build on these smaller edits, and the template change
 * ends by moving the finished copy's children into the root.
 */
#include "core/chart/chart_edit.h"

#include "core/chart/chart_filter.h"
#include "core/chart/chart_rules.h"
#include "core/chart/chart_source.h"
#include "core/chart/extensions.h"
#include "core/text/text_services.h"

#include <algorithm>
#include <cmath>

namespace chart {

namespace {

// The alternative fills of DrawingML. applyStyle removes them all from a text format before it
// puts its own, so that no two stand side by side. setFillIn lists the same names, so a change
// here belongs there too.
constexpr const char *kFillNames[] = { "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill" };

// Markup comes without namespace declarations, so a wrapper that binds the prefixes a and r is
// parsed around it. The first child is detached and handed to the caller, while the wrapper dies
// here with any further siblings. Null means that the markup was empty or did not parse.
std::unique_ptr<Node> element(const QByteArray &markup)
{
    std::unique_ptr<Node> holder = Node::parse("<a:x xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
                                               "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">"
        + markup + "</a:x>");
    return holder && !holder->children().empty() ? holder->take(holder->children().front().get()) : nullptr;
}

// The cast lets lookups on a const root share the path with edits. As make creates what is
// missing, even a mere search can leave an empty plot area in the tree.
Node *plotOf(const Node &root)
{
    return const_cast<Node &>(root).make("c:chart/c:plotArea");
}

Node *chartOf(const Node &root)
{
    return const_cast<Node &>(root).make("c:chart");
}

}

// ------------------------------------------------------------------------------------------------------------------ axes

Node *findAxis(const Node &root, int64_t id)
{
    // Axis elements are told by their ending, as in c:catAx, c:valAx, c:dateAx and c:serAx. Ids
    // are unsigned 32-bit numbers in the format, so int64_t holds those that an int would not.
    for (const auto &child : plotOf(root)->children()) {
        if (child->name().endsWith("Ax") && int64_t(child->number("c:axId")) == id)
            return child.get();
    }
    return nullptr;
}

// Finds an axis by its role rather than its element name. The axes are first narrowed to the
// primary pair or to the rest, then the one that runs along the categories is told from the one
// for the values. Null when the chart has no such axis.
Node *axisOf(const Node &root, AxisKind kind, bool secondary)
{
    std::vector<Node *> axes;
    for (const auto &child : plotOf(root)->children()) {
        if (child->name().endsWith("Ax"))
            axes.push_back(child.get());
    }
    // A series axis belongs to no pair, so secondary plays no part here.
    if (kind == SeriesAxis) {
        const auto found = std::find_if(axes.begin(), axes.end(), [](const Node *axis) { return axis->is("c:serAx"); });
        return found == axes.end() ? nullptr : *found;
    }
    // The first group that uses axes has the primary ones; a pair is two axes that cross each other.
    int64_t first = 0;
    // Zero stands for not found yet: the first group with an id settles it, and groups without
    // axes, such as pies, are passed over.
    for (const Node *group : groupsOf(root)) {
        const std::vector<Node *> ids = group->all("c:axId");
        first = first || ids.empty() ? first : int64_t(ids.front()->attribute("val").toDouble());
    }
    // When no group names an axis, the first one in the plot area counts as primary.
    if (!first && !axes.empty())
        first = int64_t(axes.front()->number("c:axId"));
    const Node *firstAxis = findAxis(root, first);
    const int64_t crossed = firstAxis ? int64_t(firstAxis->number("c:crossAx")) : 0;
    std::vector<Node *> pair;
    // The comparison with secondary turns the choice round. With axes 1 and 2 crossing each other
    // and 3 and 4 as another pair, primary collects 1 and 2, secondary 3 and 4.
    for (Node *axis : axes) {
        const int64_t id = int64_t(axis->number("c:axId"));
        if ((id == first || id == crossed) != secondary && !axis->is("c:serAx"))
            pair.push_back(axis);
    }
    // Scatter and bubble charts have two value axes, so only the position tells them apart: bottom
    // or top is the one along. Otherwise the element name decides, so a bar chart with its
    // categories on the left still finds them.
    const bool onlyNumbers = std::all_of(pair.begin(), pair.end(), [](const Node *axis) { return axis->is("c:valAx"); });
    for (Node *axis : pair) {
        const QString side = axis->value("c:axPos");
        const bool isAlong = onlyNumbers ? side == QLatin1String("b") || side == QLatin1String("t") : !axis->is("c:valAx");
        if (isAlong == (kind == CategoryAxis))
            return axis;
    }
    return nullptr;
}

void setAxisShown(Node &root, AxisKind kind, bool secondary, bool shown)
{
    Node *axis = axisOf(root, kind, secondary);
    if (!axis)
        return;
    // Only an axis that was hidden gets a new place; one already in view keeps the place it has.
    if (secondary && shown && axis->flag("c:delete")) {
        const QString side = axis->value("c:axPos");
        // The format allows either c:crossesAt or c:crosses. Crossing at the maximum puts the axis
        // on the side opposite the primary one, and the position is made to match: b or t becomes
        // t, l or r becomes r.
        axis->remove("c:crossesAt");
        axis->set("c:crosses", "max");
        axis->set("c:tickLblPos", "nextTo");
        axis->set("c:axPos", side == QLatin1String("b") || side == QLatin1String("t") ? "t" : "r");
    }
    // A hidden axis stays in the tree with a flag, so the groups' c:axId and its partner's
    // c:crossAx still lead to it.
    axis->set("c:delete", !shown);
}

// -------------------------------------------------------------------------------------------------------------- elements

void setTitle(Node &owner, const QString &text)
{
    const bool isChart = owner.is("c:chart");
    // Null and empty text differ: null takes the title away, while an empty string makes sure that
    // there is one and leaves its words as they are.
    if (text.isNull()) {
        owner.remove("c:title");
        // Without this flag a reader may show a title of its own making, such as the name of a
        // single series. Axis titles have no such flag.
        if (isChart)
            owner.set("c:autoTitleDeleted", true);
        return;
    }
    if (isChart)
        owner.set("c:autoTitleDeleted", false);
    Node *title = owner.make("c:title");
    // Writes the present state out, so that a title without the element does not depend on a
    // reader's default.
    title->set("c:overlay", title->flag("c:overlay"));
    if (!text.isEmpty())
        setWords(*title, text);
}

void followReading(Node &paragraph, const QString &line)
{
    const Node *format = paragraph.find("a:pPr");
    // The attribute is an XML boolean, which may be spelled either way.
    const bool wasToLeft = format && (format->attribute("rtl") == QLatin1String("1") || format->attribute("rtl") == QLatin1String("true"));
    const bool toLeft = txIsReadToLeft(line, [wasToLeft] { return wasToLeft ? TxReading::ToLeft : TxReading::Unknown; });
    // The format is touched only when the direction changes, so a left-to-right paragraph without
    // a:pPr does not get one for nothing. Left to right is told by the missing attribute.
    if (toLeft != wasToLeft)
        toLeft ? paragraph.make("a:pPr")->setAttribute("rtl", "1") : paragraph.make("a:pPr")->removeAttribute("rtl");
}

// Replaces the text of a title or label. The look of the first run, the first paragraph and the
// body is cloned before the old text goes, and then given to each new line.
void setWords(Node &element, const QString &text)
{
    Node *title = &element;
    // The first words' look goes on.
    std::unique_ptr<Node> look, paragraphLook, body;
    if (Node *rich = title->find("c:tx/c:rich")) {
        if (const Node *run = rich->find("a:p/a:r/a:rPr"))
            look = run->clone();
        if (const Node *paragraph = rich->find("a:p/a:pPr"))
            paragraphLook = paragraph->clone();
        if (const Node *properties = rich->find("a:bodyPr"))
            body = properties->clone();
    } else if (Node *format = title->find("c:txPr")) {
        // Text that comes from elsewhere has its look in c:txPr, which holds paragraph defaults
        // but no runs. Once the words are written here, the look moves in with them and c:txPr has
        // no more use.
        if (const Node *paragraph = format->find("a:p/a:pPr"))
            paragraphLook = paragraph->clone();
        if (const Node *properties = format->find("a:bodyPr"))
            body = properties->clone();
        title->remove("c:txPr");
    }
    title->remove("c:tx");
    Node *rich = title->make("c:tx/c:rich");
    if (body)
        rich->put(std::move(body));
    else
        rich->make("a:bodyPr");
    rich->make("a:lstStyle");
    // Each line becomes a paragraph: "a", an empty line and "b" give three, the middle one without
    // a run. An empty text still gives one paragraph.
    for (const QString &line : text.split(QLatin1Char('\n'))) {
        Node *paragraph = rich->add("a:p");
        if (paragraphLook)
            paragraph->put(paragraphLook->clone());
        else
            paragraph->make("a:pPr/a:defRPr");
        // Has to come after the paragraph's look is in place, because it reads the direction from
        // there and corrects it if this line runs the other way.
        followReading(*paragraph, line);
        if (line.isEmpty())
            continue;
        Node *run = paragraph->add("a:r");
        if (look)
            run->put(look->clone());
        run->make("a:t")->setText(line);
    }
}

void setLegend(Node &root, char side, bool overlay)
{
    Node *chart = chartOf(root);
    // A zero character means no legend; others are written as they are as the position, for
    // example r for right.
    if (!side) {
        chart->remove("c:legend");
        return;
    }
    Node *legend = chart->make("c:legend");
    legend->set("c:legendPos", QString(QLatin1Char(side)));
    // A layout set by hand would hold the legend at its old place whatever the position says.
    legend->remove("c:layout");
    legend->set("c:overlay", overlay);
}

// Switches labels for the series whose c:idx is given, or for all when it is negative. The
// position "none" removes them, an empty one leaves the place to the default, and others are used
// where the chart type allows them.
void setLabels(Node &root, int series, const QByteArray &position)
{
    for (Node *each : seriesOf(root)) {
        if (series >= 0 && int(each->number("c:idx")) != series)
            continue;
        Node *group = groupOf(root, each);
        // Labels given for the whole group are handed down to its series first. This has to happen
        // even for "none", or the series would go on showing the group's labels after losing its
        // own.
        if (const Node *shared = group->find("c:dLbls")) {
            // The other series keep what all had.
            for (Node *other : group->all("c:ser")) {
                if (!other->find("c:dLbls"))
                    other->put(shared->clone());
            }
            group->remove("c:dLbls");
        }
        if (position == "none") {
            each->remove("c:dLbls");
            continue;
        }
        Node *labels = each->make("c:dLbls");
        // In the format c:delete stands instead of all other settings, so it has to go before any
        // of them count.
        labels->remove("c:delete");
        const QByteArray name = group->name().toLower();
        // Labels that show none of these four contents count as new and get the value alone. This
        // is worked out before the loop below, which changes the very flags it reads.
        const bool isNew = !labels->flag("c:showVal") && !labels->flag("c:showPercent") && !labels->flag("c:showCatName") && !labels->flag("c:showSerName");
        const struct {
            const char *what;
            bool shown;
        } parts[] = { { "c:showLegendKey", false }, { "c:showVal", true }, { "c:showCatName", false }, { "c:showSerName", false },
            { "c:showPercent", false }, { "c:showBubbleSize", false } };
        // Labels in use keep their choices and only have gaps filled with false. One that shows
        // percentages but lacks c:showVal gets c:showVal false, not true.
        for (const auto &part : parts) {
            if (isNew || !labels->find(part.what))
                labels->set(part.what, isNew && part.shown);
        }
        // Starting without a place means that one the group does not allow leaves the choice to
        // the reader instead of keeping the old one.
        labels->remove("c:dLblPos");
        // Words on coloured slices would be hard to read.
        if (position.isEmpty() && name == "c:piechart")
            labels->set("c:dLblPos", "outEnd");
        // Lines have no outside end, so there outEnd becomes t, above the point, if that is
        // allowed. In a chart of columns and lines one call thus suits both.
        if (allowsLabelAt(*group, QString::fromLatin1(position)))
            labels->set("c:dLblPos", QString::fromLatin1(position));
        else if (position == "outEnd" && allowsLabelAt(*group, QStringLiteral("t")))
            labels->set("c:dLblPos", "t"); // a line among columns would run through its own
    }
}

// Sets the label of a single point. The series must exist, as its group is used without a check.
void setLabel(Node &root, int series, int point, const QByteArray &position)
{
    constexpr const char *words[] = { "c:showLegendKey", "c:showVal", "c:showCatName", "c:showSerName", "c:showPercent", "c:showBubbleSize" };
    const PartRef all { Part::Labels, series }, one { Part::Labels, series, point };
    // The lookup does not create anything, so taking away a label from a series without labels
    // changes nothing.
    if (position == "none") {
        if (elementOf(root, all))
            removeElement(root, one);
        return;
    }
    Node *labels = elementOf(root, all, true);
    // Others take silence for a yes.
    for (const char *what : words)
        labels->set(what, labels->flag(what));
    Node *label = elementOf(root, one, true);
    const auto saysSomething = [&] { return std::any_of(std::begin(words), std::end(words), [label](const char *what) { return label->flag(what); }); };
    // A label that shows nothing yet takes over what the series shows. If the series shows nothing
    // either, the value is switched on below, so that the call always ends with something to see.
    if (!saysSomething()) {
        for (const char *what : words)
            label->set(what, labels->flag(what));
    }
    if (!saysSomething())
        label->set("c:showVal", true);
    const Node &group = *groupOf(root, findSeries(root, series));
    // Unlike setLabels, this keeps a place that the label already has and gives the pie's default
    // only where none is set.
    if (position.isEmpty() && !label->find("c:dLblPos") && group.is("c:pieChart"))
        label->set("c:dLblPos", "outEnd");
    if (!position.isEmpty() && allowsLabelAt(group, QString::fromLatin1(position)))
        label->set("c:dLblPos", QString::fromLatin1(position));
}

// Adjusts line wrapping after an edit that switched labels between bare numbers and names. It
// compares each series with the one of the same c:idx in the tree from before.
void followLabelWords(const Node &before, Node &root)
{
    const auto isNamed = [](const Node &labels) { return labels.flag("c:showCatName") || labels.flag("c:showSerName"); };
    for (Node *series : seriesOf(root)) {
        const Node *old = findSeries(before, int(series->number("c:idx"))), *was = old ? old->find("c:dLbls") : nullptr;
        Node *labels = series->find("c:dLbls");
        // Labels that were there before and still are of the same sort are left alone; ones that
        // are new are looked at in any case.
        if (!labels || labels->flag("c:delete") || (was && isNamed(*was) == isNamed(*labels)))
            continue;
        for (const char *part : { "c:txPr/a:bodyPr", "c:txPr/a:lstStyle", "c:txPr/a:p/a:pPr/a:defRPr" })
            labels->make(part);
        Node *body = labels->find("c:txPr/a:bodyPr");
        // Numbers alone stay on one line, unless a wrapping was already chosen. Once names are
        // shown, only a "none" is taken back, so that long names can break; other values stay in
        // both cases.
        if (!isNamed(*labels) && body->attribute("wrap").isEmpty())
            body->setAttribute("wrap", "none");
        else if (isNamed(*labels) && body->attribute("wrap") == QLatin1String("none"))
            body->removeAttribute("wrap");
    }
}

void setLabelForm(Node &labels, const QByteArray &shape)
{
    // The old shape goes first, so repeated calls do not pile up. A rectangle is the ordinary form
    // and needs no entry.
    removeFromExtension(labels, kLabelExtension, "c15:spPr");
    if (shape.isEmpty() || shape == "rect")
        return;
    Node *form = extensionOf(labels, kLabelExtension, true)->make("c15:spPr/a:prstGeom");
    form->setAttribute("prst", QString::fromLatin1(shape));
    // An empty list leaves the shape's adjustments at their preset values.
    form->make("a:avLst");
}

// The sizes are shares of the chart, so a width of 0.25 is a quarter of it.
void setLabelSize(Node &label, const QSizeF &shares)
{
    Node *layout = extensionOf(label, kLabelExtension, true)->make("c15:layout/c:manualLayout");
    layout->set("c:w", shares.width());
    layout->set("c:h", shares.height());
}

// Hidden gridlines are not thrown away but moved into an extension of the axis, so that showing
// them again brings back their look.
void setGridlinesShown(Node &axis, const char *name, bool shown)
{
    Node *lines = axis.find(name), *kept = extensionOf(axis, kGridExtension), *old = kept ? kept->find(name) : nullptr;
    if (bool(lines) == shown)
        return;
    if (!shown) {
        kept = extensionOf(axis, kGridExtension, true);
        // Drops a copy kept earlier, so that the extension holds only the latest look.
        kept->remove(name);
        kept->put(axis.take(lines));
    } else if (old) {
        // The lines are taken out before the extension is cleaned up, since that removes what it
        // finds under the name.
        axis.put(kept->take(old));
        removeFromExtension(axis, kGridExtension, name);
    } else {
        // Nothing was kept, so a default is made: 9525 EMU at 12700 to the point is 0.75 pt, in
        // the text colour at 15% opacity.
        setLine(*axis.make(name), "<a:ln w=\"9525\"><a:solidFill><a:schemeClr val=\"tx1\"><a:alpha val=\"15000\"/></a:schemeClr>"
                                  "</a:solidFill></a:ln>");
    }
}

void setTicks(Node &axis, const char *name, const char *form)
{
    axis.set(name, form);
    // They look like the axis, so one without a line would hide them.
    if (strcmp(form, "none") != 0 && axis.find("c:spPr/a:ln/a:noFill"))
        setLine(axis, "<a:ln w=\"9525\"><a:solidFill><a:schemeClr val=\"tx1\"><a:alpha val=\"15000\"/></a:schemeClr></a:solidFill></a:ln>");
}

void setDataTableShown(Node &root, bool shown, bool withKeys)
{
    Node *plot = plotOf(root);
    // The table is built anew each time, so switching the keys also drops any format it had.
    plot->remove("c:dTable");
    if (!shown)
        return;
    Node *table = plot->make("c:dTable");
    for (const char *part : { "c:showHorzBorder", "c:showVertBorder", "c:showOutline" })
        table->set(part, true);
    table->set("c:showKeys", withKeys);
}

// Replaces trendlines. A series index picks one series, a negative one those that have trendlines
// already, and if that finds none the first series is used.
std::vector<Node *> setTrendlines(Node &root, int index, const QByteArray &type)
{
    std::vector<int> meant;
    // The indexes are noted before any edit, because the removal below would change which series
    // have a trendline.
    for (const Node *series : seriesOf(root)) {
        const int own = int(series->number("c:idx"));
        if (index < 0 ? bool(series->find("c:trendline")) : own == index)
            meant.push_back(own);
    }
    if (const std::vector<Node *> all = seriesOf(root); meant.empty() && !all.empty())
        meant.push_back(int(all.front()->number("c:idx")));
    std::vector<Node *> lines;
    for (const int series : meant) {
        // An empty type clears the series, so that the next call replaces instead of adding. Where
        // the chart type allows no trendline, that call gives null and the series is not listed.
        addTrendline(root, series, "");
        if (Node *line = addTrendline(root, series, type))
            lines.push_back(line);
    }
    return lines;
}

Node *addTrendline(Node &root, int index, const QByteArray &type)
{
    Node *last = nullptr;
    for (Node *series : seriesOf(root)) {
        if (index >= 0 && int(series->number("c:idx")) != index)
            continue;
        if (type.isEmpty()) {
            series->remove("c:trendline");
        } else if (allowsInSeries(groupOf(root, series)->name(), "c:trendline")) {
            // Uses add, not make, since a series may have several trendlines.
            last = series->add("c:trendline");
            setLine(*last, "<a:ln w=\"19050\" cap=\"rnd\"><a:solidFill><a:schemeClr val=\"tx1\"><a:lumMod val=\"50000\"/><a:lumOff val=\"50000\"/>"
                           "</a:schemeClr></a:solidFill><a:prstDash val=\"sysDot\"/></a:ln>");
            last->set("c:trendlineType", QString::fromLatin1(type));
            // These two types need a number of their own, and 2 is the smallest the format allows:
            // a parabola, or an average over two points.
            if (type == "poly")
                last->set("c:order", 2);
            if (type == "movingAvg")
                last->set("c:period", 2);
            last->set("c:dispRSqr", false);
            last->set("c:dispEq", false);
        }
    }
    return last;
}

void setErrorBars(Node &root, int index, const QByteArray &kind, double value)
{
    for (Node *series : seriesOf(root)) {
        if (index >= 0 && int(series->number("c:idx")) != index)
            continue;
        // Clears the bars before the kind is checked, so an empty kind just removes them. New ones
        // are added in the y direction only.
        series->remove("c:errBars");
        if (!kind.isEmpty())
            addErrorBars(root, *series, false, kind, value);
    }
}

Node *findErrorBars(const Node &series, bool alongX)
{
    // A missing c:errDir counts as not along x. Bar charts depend on this, as addErrorBars writes
    // no direction for them.
    for (Node *bars : series.all("c:errBars")) {
        if ((bars->value("c:errDir") == QLatin1String("x")) == alongX)
            return bars;
    }
    return nullptr;
}

Node *addErrorBars(Node &root, Node &series, bool alongX, const QByteArray &kind, double value)
{
    const Node *group = groupOf(root, &series);
    if (!allowsInSeries(group->name(), "c:errBars") || (alongX && !hasBothErrorBars(*group)))
        return nullptr;
    // Only bars of the same direction are replaced, so a scatter series can keep its x bars while
    // the y bars change.
    if (const Node *old = findErrorBars(series, alongX))
        series.remove(old);
    Node *bars = series.add("c:errBars");
    if (!group->is("c:barChart"))
        bars->set("c:errDir", alongX ? "x" : "y");
    bars->set("c:errBarType", "both");
    bars->set("c:errValType", QString::fromLatin1(kind));
    bars->set("c:noEndCap", false);
    bars->set("c:val", value);
    setLine(*bars, "<a:ln w=\"9525\"><a:solidFill><a:schemeClr val=\"tx1\"><a:lumMod val=\"65000\"/><a:lumOff val=\"35000\"/></a:schemeClr></a:solidFill></a:ln>");
    return bars;
}

// ----------------------------------------------------------------------------------------------------------------- looks

static void replaceIn(Node &owner, const QByteArray &markup, std::initializer_list<const char *> names)
{
    // All the alternatives go before the new element comes, so at most one is left. Empty markup
    // therefore just removes, and so does markup that does not parse.
    for (const char *name : names)
        owner.remove(name);
    if (!markup.isEmpty()) {
        if (std::unique_ptr<Node> fresh = element(markup))
            owner.put(std::move(fresh));
    }
}

void setFill(Node &owner, const QByteArray &markup)
{
    setFillIn(*owner.make("c:spPr"), markup);
}

void setFillIn(Node &owner, const QByteArray &markup)
{
    replaceIn(owner, markup, { "a:noFill", "a:solidFill", "a:gradFill", "a:blipFill", "a:pattFill", "a:grpFill" });
    // The mark left by showGround would no longer be true of the new fill, so the extension list
    // that carries it goes too.
    if (const Node *extensions = owner.find("a:extLst"); extensions && extensions->toFragment().contains(kGroundUri))
        owner.remove(extensions);
}

void showGround(Node &owner, const QByteArray &)
{
    // The order matters: setFill removes an earlier mark, so the new one has to be added
    // afterwards, and calling this twice still leaves one.
    setFill(owner, "<a:noFill/>");
    owner.make("c:spPr/a:extLst")->add("a:ext")->setAttribute("uri", kGroundUri);
}

void setEffects(Node &owner, const QByteArray &markup)
{
    // Both elements describe effects and exclude each other.
    replaceIn(*owner.make("c:spPr"), markup, { "a:effectLst", "a:effectDag" });
}

void setBody(Node &owner, const QByteArray &markup)
{
    replaceIn(*owner.make("c:spPr"), markup, { "a:sp3d" });
}

void setSpace(Node &owner, const QByteArray &markup)
{
    replaceIn(*owner.make("c:spPr"), markup, { "a:scene3d" });
}

// Empty markup removes a:ln altogether, which leaves the line to the automatic look; hiding it
// takes an a:ln with a:noFill.
void setLine(Node &owner, const QByteArray &markup)
{
    replaceIn(*owner.make("c:spPr"), markup, { "a:ln" });
}

// Collects the text formats that a change of font or colour has to reach, creating missing ones on
// the way. The pointers belong to the tree and last only as long as their nodes.
std::vector<Node *> runFormats(Node &owner)
{
    std::vector<Node *> formats;
    const auto take = [&formats](Node &text) {
        text.make("a:bodyPr");
        text.make("a:lstStyle");
        text.make("a:p");
        for (Node *paragraph : text.all("a:p")) {
            // Readers take the first that says something: words know better than their paragraph.
            for (Node *run : paragraph->all("a:r"))
                formats.push_back(run->make("a:rPr"));
            formats.push_back(paragraph->make("a:pPr/a:defRPr"));
        }
    };
    if (owner.is("c:chartSpace")) {
        // What is said for the whole goes for each part that says it itself.
        take(*owner.make("c:txPr"));
        // Walks the chart with a stack of its own. Text blocks are handled whole and not entered
        // again, so no format is listed twice; the root's c:txPr lies outside c:chart and was
        // taken above.
        std::vector<Node *> open { owner.make("c:chart") };
        while (!open.empty()) {
            Node *node = open.back();
            open.pop_back();
            for (const auto &child : node->children()) {
                if (child->is("c:txPr") || child->is("c:rich"))
                    take(*child);
                else
                    open.push_back(child.get());
            }
        }
        return formats;
    }
    // Own words carry their look inside themselves; only without them does c:txPr count, and it is
    // made if missing.
    Node *rich = owner.find("c:tx/c:rich");
    take(rich ? *rich : *owner.make("c:txPr"));
    // So does what is said for all labels.
    for (Node *label : owner.all("c:dLbl")) {
        for (const char *own : { "c:tx/c:rich", "c:txPr" }) {
            if (Node *text = label->find(own))
                take(*text);
        }
    }
    return formats;
}

void applyStyle(Node &root, int number)
{
    struct Style {
        const char *area, *text, *grid; ///< colours; null: none
        enum Fill { Solid, Shaded, Outlined } fill;
        // Both are percentages of a bar's width. A gap of 120 leaves 1.2 bars between categories,
        // and an overlap of -10 parts neighbouring bars by a tenth.
        int gap, overlap;
    };
    // The modifiers count in thousandths of a percent. For soft, black text with a luminance of 0
    // becomes 0 x 0.75 + 0.25, a dark grey.
    static constexpr char soft[] = "<a:schemeClr val=\"tx1\"><a:lumMod val=\"75000\"/><a:lumOff val=\"25000\"/></a:schemeClr>",
                          faint[] = "<a:schemeClr val=\"tx1\"><a:alpha val=\"15000\"/></a:schemeClr>",
                          ground[] = "<a:schemeClr val=\"bg1\"/>", white[] = "<a:schemeClr val=\"lt1\"/>", pale[] = "<a:schemeClr val=\"bg1\"><a:lumMod val=\"95000\"/></a:schemeClr>",
                          dim[] = "<a:schemeClr val=\"lt1\"><a:alpha val=\"25000\"/></a:schemeClr>",
                          tint[] = "<a:schemeClr val=\"accent1\"><a:alpha val=\"15000\"/></a:schemeClr>",
                          // Dark in dark designs, too, and so dark that the accents stand out.
                          dark[] = "<a:schemeClr val=\"dk1\"><a:lumMod val=\"50000\"/></a:schemeClr>",
                          deep[] = "<a:schemeClr val=\"dk2\"><a:lumMod val=\"40000\"/></a:schemeClr>";
    // Style numbers follow the order of the rows, starting at 1, so moving a row changes what a
    // number means.
    static constexpr Style styles[StyleCount] = {
        { nullptr, soft, faint, Style::Solid, 120, -10 },
        { nullptr, soft, nullptr, Style::Solid, 60, 0 },
        { pale, soft, ground, Style::Solid, 100, 0 },
        { nullptr, soft, faint, Style::Shaded, 100, 0 },
        { nullptr, soft, faint, Style::Outlined, 80, -10 },
        { tint, soft, ground, Style::Solid, 100, -10 },
        { dark, white, dim, Style::Solid, 100, -10 },
        { deep, white, dim, Style::Shaded, 60, 0 },
    };
    // Numbers out of range take the nearest style: 0 gives the first row, and one above StyleCount
    // the last.
    const Style &style = styles[std::clamp(number, 1, int(StyleCount)) - 1];
    const auto solid = [](const char *color) { return color ? "<a:solidFill>" + QByteArray(color) + "</a:solidFill>" : QByteArray("<a:noFill/>"); };
    setFill(root, solid(style.area));
    setFill(*plotOf(root), "<a:noFill/>");
    for (Node *format : runFormats(root)) {
        for (const char *name : kFillNames)
            format->remove(name);
        format->put(element(solid(style.text)));
    }
    for (const auto &axis : plotOf(root)->children()) {
        if (!axis->name().endsWith("Ax"))
            continue;
        // A style without a grid removes major gridlines everywhere. Others recolour those present
        // and add them to value axes, except ones that cross at the maximum: that is how
        // setAxisShown places a secondary axis, and a second grid would run between the lines of
        // the first.
        if (Node *grid = axis->find("c:majorGridlines"); grid && !style.grid)
            axis->remove(grid);
        else if (grid || (style.grid && axis->is("c:valAx") && axis->value("c:crosses") != QLatin1String("max")))
            setLine(*axis->make("c:majorGridlines"), "<a:ln w=\"9525\">" + solid(style.grid) + "</a:ln>");
    }
    for (Node *group : groupsOf(root)) {
        const QByteArray kind = group->name();
        if (kind == "c:barChart") {
            group->set("c:gapWidth", style.gap);
            // Stacked bars must keep their overlap, since -10 would move the parts of a stack
            // beside each other.
            if (group->value("c:grouping", QStringLiteral("clustered")) == QLatin1String("clustered"))
                group->set("c:overlap", style.overlap);
        }
        // These types draw lines and markers instead of areas, so a fill has nothing to act on and
        // the line must not be removed below.
        if (kind == "c:lineChart" || kind == "c:scatterChart" || kind == "c:stockChart" || kind == "c:radarChart")
            continue;
        for (Node *series : group->all("c:ser")) {
            // Points with a look of their own are restyled one by one. A series without c:spPr has
            // automatic colours and is left to them.
            std::vector<Node *> owners = series->all("c:dPt");
            if (series->find("c:spPr"))
                owners.push_back(series);
            for (Node *owner : owners) {
                // The colour is the first one that the old look names, but not how much of it that look let through.
                const Node *at = owner->find("c:spPr");
                const Node *color = nullptr;
                // The paths are tried in order: the solid fill, the first stop of a gradient, then
                // the outline. Once a colour is found, the later ones are passed over.
                for (const char *path : { "a:solidFill", "a:gradFill/a:gsLst/a:gs", "a:ln/a:solidFill" })
                    color = color || !at || !at->find(path) || at->find(path)->children().empty() ? color : at->find(path)->children().front().get();
                if (!color)
                    continue;
                // Works on a copy turned into text, because setFill below deletes the node that
                // the colour was found in.
                const std::unique_ptr<Node> opaque = color->clone();
                opaque->remove("a:alpha");
                const QByteArray markup = opaque->toFragment();
                // Puts a modifier inside the colour element. A colour that already has children
                // gets it before its closing tag; a self-closing one, such as a bare accent1, is
                // opened and closed again by its name. The name is read up to the first space, so
                // the colour needs an attribute.
                const auto with = [&markup](const QByteArray &change) {
                    const int end = markup.lastIndexOf("</"), empty = markup.lastIndexOf("/>");
                    const QByteArray name = markup.mid(1, markup.indexOf(' ') - 1);
                    return end >= 0 && end > empty ? markup.left(end) + change + markup.mid(end)
                                                   : markup.left(empty) + ">" + change + "</" + name + ">";
                };
                if (style.fill == Style::Solid)
                    setFill(*owner, "<a:solidFill>" + markup + "</a:solidFill>");
                else if (style.fill == Style::Shaded)
                    setFill(*owner, "<a:gradFill rotWithShape=\"1\"><a:gsLst><a:gs pos=\"0\">" + markup + "</a:gs><a:gs pos=\"100000\">"
                            + with("<a:lumMod val=\"75000\"/>") + "</a:gs></a:gsLst><a:lin ang=\"5400000\" scaled=\"0\"/></a:gradFill>");
                else
                    setFill(*owner, "<a:solidFill>" + with("<a:alpha val=\"30000\"/>") + "</a:solidFill>");
                // Outlined areas get 30% fill and a full-colour line of 15875 EMU, 1.25 pt. In the
                // other styles a series loses its line, while single points keep theirs.
                if (style.fill == Style::Outlined)
                    setLine(*owner, "<a:ln w=\"15875\"><a:solidFill>" + markup + "</a:solidFill></a:ln>");
                else if (owner->is("c:ser"))
                    setLine(*owner, {});
            }
        }
    }
}

/// A title keeps what it says, in the look that the model's has there.
static void keepWords(Node &title, const Node *own)
{
    const Node *words = own ? own->find("c:tx") : nullptr;
    if (words && words->find("c:rich")) {
        // The title is the model's, so setWords finds the model's look in it and only the plain
        // words come from the old title.
        QByteArray paragraphs;
        for (const Node *paragraph : words->find("c:rich")->all("a:p"))
            paragraphs += paragraph->toFragment();
        setWords(title, plainText(paragraphs));
        return;
    }
    // From a cell, or from the data: such words have their look beside them.
    if (const Node *rich = title.find("c:tx/c:rich")) {
        title.remove("c:txPr"); // some have one beside their own words
        // The model's look sits in its rich text, which is about to be removed, so body and
        // paragraph formats are first copied to c:txPr.
        Node *look = title.make("c:txPr");
        for (const char *part : { "a:bodyPr", "a:lstStyle" }) {
            if (const Node *given = rich->find(part))
                look->put(given->clone());
        }
        Node *paragraph = look->make("a:p");
        if (const Node *given = rich->find("a:p/a:pPr"))
            paragraph->put(given->clone());
    }
    // A reference to a cell is copied as it is. Without words the title stays without c:tx, and
    // its text is left to the data.
    title.remove("c:tx");
    if (words)
        title.put(words->clone());
}

// Gives this chart the look of another while keeping its data. The other chart is cloned, its
// series are exchanged for the ones here, and the finished clone then fills the root.
void applyTemplate(Node &root, const Node &other)
{
    if (withAllSeries(root, [&] { applyTemplate(root, other); }))
        return;
    // The type is changed first, while the series are still in their groups, so that they suit the
    // groups of the model that they move to.
    changeType(root, typeOf(other));
    const std::unique_ptr<Node> model = other.clone();
    std::vector<std::unique_ptr<Node>> series;
    for (Node *each : seriesOf(root))
        series.push_back(groupOf(root, each)->take(each));
    const std::vector<Node *> looks = seriesOf(*model);
    // Remembers the group of each of the model's series, in the same order, because that can't be
    // asked once the series are gone.
    std::vector<Node *> homes;
    for (const Node *look : looks)
        homes.push_back(groupOf(*model, look));
    for (size_t i = 0; i < series.size() && !looks.empty(); ++i) {
        // Series beyond the model's last take after that one: with three in the model, the fourth
        // and fifth copy the third, all but its c:spPr.
        const size_t like = std::min(i, looks.size() - 1);
        for (const char *name : { "c:spPr", "c:marker", "c:dPt", "c:dLbls", "c:smooth", "c:explosion", "c:invertIfNegative" }) {
            series[i]->remove(name);
            // More series than the model has keep colours of their own.
            for (const Node *part : i < looks.size() || strcmp(name, "c:spPr") != 0 ? looks[like]->all(name) : std::vector<Node *>())
                series[i]->put(part->clone());
        }
    }
    // Only now may the model's series go, as their parts were copied above. The groups in homes
    // stay and receive the new series, any surplus joining the last series' group.
    for (size_t i = 0; i < looks.size(); ++i)
        homes[i]->remove(looks[i]);
    for (size_t i = 0; i < series.size(); ++i) {
        Node *home = homes.empty() ? nullptr : homes[std::min(i, homes.size() - 1)];
        if (home)
            home->put(std::move(series[i]));
    }
    // These belong to the chart's own data and drawings. The model's are dropped even when this
    // chart has none to put in their place.
    for (const char *name : { "c:externalData", "c:userShapes" }) {
        model->remove(name);
        if (const Node *own = root.find(name))
            model->put(own->clone());
    }
    if (Node *title = model->find("c:chart/c:title"))
        keepWords(*title, root.find("c:chart/c:title"));
    for (const AxisKind kind : { CategoryAxis, ValueAxis, SeriesAxis }) {
        for (const bool secondary : { false, true }) {
            // Axes are matched by role, as ids and element names may differ between the charts.
            // When both have a title, the words stay and the look is the model's; a title of this
            // chart alone is copied whole.
            Node *axis = axisOf(*model, kind, secondary), *title = axis ? axis->find("c:title") : nullptr;
            const Node *before = axis ? axisOf(root, kind, secondary) : nullptr, *own = before ? before->find("c:title") : nullptr;
            if (title && own)
                keepWords(*title, own);
            else if (title) // names the unit of other data
                axis->remove("c:title");
            else if (own)
                axis->put(own->clone());
        }
    }
    // Comes last, since everything above still reads from the root. The root node itself stays, so
    // references to it hold.
    root.clear();
    // The children are listed first because take changes the list that would otherwise be walked.
    std::vector<const Node *> parts;
    for (const auto &child : model->children())
        parts.push_back(child.get());
    for (const Node *part : parts)
        root.put(model->take(part));
}

}
