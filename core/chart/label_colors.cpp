/*
 * Writes into the markup those label colours, grounds, places and number formats that the program
 * finds when it shows a chart, and takes them out again. partsWithLabelColors lets nameLabelColors
 * and nameLabelFormats change a clone of the shown chart, and they leave markers or the former
 * look in an extension of each label they touch. forgetLabelColors tells by these what was added
 * and what was there before. Both directions rest on the same marker names, so they must change
 * together.
 */
#include "core/chart/label_colors.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_painter.h"
#include "core/chart/extensions.h"
#include "core/chart/scene_builder.h"

#include <algorithm>
#include <map>

namespace chart {

namespace {

constexpr char kFormat[] = "c:txPr/a:p/a:pPr/a:defRPr",
               kBefore[] = "c:before", ///< what "c:txPr" was: under that name, others would take it for the one that counts
    kLookBefore[] = "c:lookBefore"; ///< and "c:spPr", where the label got a ground
// The two markers for formats differ in what is undone: a label made for its format is removed
// whole, one that was there loses just its c:numFmt.
constexpr char kMade[] = "c:made", ///< the whole label is there for its colour alone
    kMadeForFormat[] = "c:madeForFormat", kGotFormat[] = "c:gotFormat",
               kGotNoLines[] = "noLines"; ///< an attribute, where labels stand aside: an extension holds one element

// Labels with words of their own count as coloured whatever these say, so nothing is written over
// them.
bool hasOwnColor(const Node &label)
{
    const Node *format = label.find(kFormat);
    return label.find("c:tx") || (format && (format->find("a:solidFill") || format->find("a:gradFill") || format->find("a:pattFill") || format->find("a:noFill")));
}

// Where the label had no such part, an empty element under the name says so, and bringBack then
// only removes what was added.
void keep(const Node &label, const char *part, Node &before, const char *name)
{
    if (const Node *said = label.find(part))
        before.put(said->clone())->rename(name);
    else
        before.make(name);
}

void bringBack(Node &label, const char *part, Node &before, const char *name)
{
    label.remove(part);
    if (Node *said = before.find(name); said && !said->children().empty()) {
        said->rename(part);
        label.put(before.take(said));
    }
}

struct Shown {
    QByteArray color;
    QByteArray ground; ///< empty for most
    // A ground or a place aside is enough, even where the colour is the usual one.
    bool isFound;
    QPointF aside; ///< as SceneText tells it
};

void nameColors(Node &label, const Shown &shown, bool isMade)
{
    Node *before = extensionOf(label, kFoundColorExtension, true);
    // A made label needs just the marker, as it is removed whole. For one that was there, the
    // former text format is kept before it changes below.
    if (isMade) {
        before->make(kMade);
        if (!shown.aside.isNull()) {
            label.set("c:layout/c:manualLayout/c:x", shown.aside.x());
            label.set("c:layout/c:manualLayout/c:y", shown.aside.y());
        }
    } else {
        keep(label, "c:txPr", *before, kBefore);
    }
    if (!isMade && !shown.ground.isEmpty())
        keep(label, "c:spPr", *before, kLookBefore);
    if (!shown.ground.isEmpty())
        setFill(label, shown.ground);
    // A text body must have a:bodyPr, and both stand before the paragraph that kFormat brings.
    for (const char *part : { "c:txPr/a:bodyPr", "c:txPr/a:lstStyle" })
        label.make(part);
    setFillIn(*label.make(kFormat), shown.color);
}

/// What the words of a text take when nothing better is found for them.
QByteArray usualColor(const SceneText &text)
{
    const int begin = text.look.indexOf("<a:solidFill"), end = text.look.indexOf("</a:solidFill>");
    return begin < 0 || end < begin ? QByteArray("<a:solidFill><a:schemeClr val=\"tx1\"/></a:solidFill>") : text.look.mid(begin, end + int(strlen("</a:solidFill>")) - begin);
}

/// False when all labels show the colour that the file gives them anyway.
bool nameLabelColors(Node &root, const KCTChartLayer *chart)
{
    std::map<int, std::map<int, Shown>> all;
    for (const SceneText *text : chart->wordsOf({ Part::ChartArea })) {
        if (text->of.part != Part::Labels || text->of.point < 0)
            continue;
        const FoundColors found = foundColorsOf(*text, chart->theme());
        const auto fill = [](const char *color) { return color ? "<a:solidFill>" + QByteArray(color) + "</a:solidFill>" : QByteArray(); };
        // Points without a found colour are listed with their usual one, so that they count when
        // the most frequent is sought.
        all[text->of.series][text->of.point] = { found.text ? fill(found.text) : usualColor(*text), fill(found.ground), found.text || found.ground || !text->aside.isNull(), text->aside };
    }
    bool isNamed = false;
    for (const auto &[series, points] : all) {
        if (std::none_of(points.begin(), points.end(), [](const auto &each) { return each.second.isFound; }))
            continue;
        Node *labels = elementOf(root, { Part::Labels, series }, true);
        if (!labels || hasOwnColor(*labels))
            continue;
        std::map<QByteArray, int> counts;
        for (const auto &[point, shown] : points)
            ++counts[shown.color];
        // With three white labels and one black, white goes to the series and only the black one
        // needs a label made for it. On a tie, the first in the order of the map wins.
        const QByteArray most = std::max_element(counts.begin(), counts.end(), [](const auto &a, const auto &b) { return a.second < b.second; })->first;
        for (const auto &[point, shown] : points) {
            // Asked before the next line may make the label, as it would be found afterwards.
            const bool isMade = !elementOf(root, { Part::Labels, series, point });
            Node *label = isMade && shown.color == most && shown.ground.isEmpty() && shown.aside.isNull() ? nullptr : elementOf(root, { Part::Labels, series, point }, true);
            if (label && !hasOwnColor(*label))
                nameColors(*label, shown, isMade);
        }
        nameColors(*labels, { most, {}, true, {} }, false);
        // Only where the file says nothing about leader lines. The attribute lets
        // forgetLabelColors drop the setting again.
        if (!labels->find("c:showLeaderLines") && std::any_of(points.begin(), points.end(), [](const auto &each) { return !each.second.aside.isNull(); })) {
            labels->set("c:showLeaderLines", false);
            extensionOf(*labels, kFoundColorExtension, true)->make(kBefore)->setAttribute(kGotNoLines, "1");
        }
        isNamed = true;
    }
    return isNamed;
}

/// Other programs know one format for a whole series: 0.45% among 9.1% would be 0.4% there, and a time among amounts 0.03.
bool nameLabelFormats(Node &root, const Source &source)
{
    bool isNamed = false;
    for (const Group &group : source.groups) {
        for (const Series &series : group.series) {
            for (const auto &[point, format] : series.pointFormats) {
                const Label &label = series.labelAt(point);
                const double value = size_t(point) < series.values.size() ? series.values[size_t(point)] : Missing;
                // A format is written only where it changes the words, and neither over the
                // label's own format nor for labels that show no value or a percentage.
                if (label.deleted || !label.value || label.percent || !label.format.isEmpty() || withFormat(value, format) == withFormat(value, series.format))
                    continue;
                const PartRef part { Part::Labels, series.index, point };
                const bool isMade = !elementOf(root, part);
                Node *named = elementOf(root, part, true);
                if (!named)
                    continue;
                extensionOf(*named, kFoundColorExtension, true)->make(isMade ? kMadeForFormat : kGotFormat);
                Node *shown = named->make("c:numFmt");
                shown->setAttribute("formatCode", format);
                shown->setAttribute("sourceLinked", "0");
                isNamed = true;
            }
        }
    }
    return isNamed;
}

/// Somebody may have chosen another one elsewhere.
bool isStillFound(const Node &label)
{
    // Without a solid fill the colour is empty and the answer is no. Only the four values below
    // count as found; red, say, is taken for somebody's choice.
    const Node *format = label.find(kFormat), *fill = format ? format->find("a:solidFill") : nullptr;
    const QString color = fill && !fill->children().empty() ? fill->children().front()->attribute("val") : QString();
    return color == QLatin1String("bg1") || color == QLatin1String("tx1") || color == QLatin1String("FFFFFF") || color == QLatin1String("000000");
}

}

// Works down the whole tree. Made labels are removed from their parent first, so the recursion at
// the end doesn't meet them.
void forgetLabelColors(Node &node)
{
    for (const Node *label : node.all("c:dLbl")) {
        const Node *before = extensionOf(*label, kFoundColorExtension);
        if (before && (before->find(kMadeForFormat) || (before->find(kMade) && isStillFound(*label))))
            node.remove(label);
    }
    if (Node *before = extensionOf(node, kFoundColorExtension)) {
        if (Node *said = before->find(kBefore); said && !said->attribute(kGotNoLines).isEmpty()) {
            node.remove("c:showLeaderLines");
            // The attribute goes before bringBack renames this element to c:txPr, which would
            // carry it into the label.
            said->removeAttribute(kGotNoLines);
        }
        if (isStillFound(node)) {
            bringBack(node, "c:txPr", *before, kBefore);
            if (before->find(kLookBefore))
                bringBack(node, "c:spPr", *before, kLookBefore);
        }
        if (before->find(kGotFormat))
            node.remove("c:numFmt");
        // The other markers go first, because removeFromExtension drops the extension only when
        // nothing is left in it.
        before->remove(kLookBefore);
        before->remove(kGotFormat);
        removeFromExtension(node, kFoundColorExtension, kBefore);
    }
    for (const auto &child : node.children())
        forgetLabelColors(*child);
}

zav::RawParts partsWithLabelColors(zav::RawParts parts, const KCTChartLayer *chart)
{
    const zav::RawParts::Part *part = chart->ownPart();
    if (!part)
        return parts;
    zav::RawParts named;
    for (const zav::RawParts::Part &each : parts.parts()) {
        // A clone, so writing a file doesn't change the chart that is shown.
        const std::unique_ptr<Node> root = each.owner == part->owner ? chart->shown().clone() : nullptr;
        // Colours come first: a label made for its colour then gets kGotFormat, not
        // kMadeForFormat. The formats stand left of the "or", so that found colours don't skip
        // them.
        const bool hasColors = root && nameLabelColors(*root, chart), isNamed = (root && nameLabelFormats(*root, *chart->source())) || hasColors;
        named.append(isNamed ? zav::RawParts::Part { each.owner, each.name, each.contentType, zbase::byteSource(root->toMarkup(), each.bytes->name()) } : each);
    }
    return named;
}

}
