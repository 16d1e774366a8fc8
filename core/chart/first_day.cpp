/*
 * Moves days counted from 1904 to the count from 1900, in charts and in the workbooks behind them.
 * withOurDays takes a chart's parts: when a chart among them counts from 1904, charts go through
 * chartWithOurDays and embedded packages through bookWithOurDays, which asks the workbook's own
 * flag. Both clear the flag as they move the numbers, so a second pass finds nothing to move.
 */
#include "core/chart/first_day.h"

#include "core/chart/chart_edit.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"

#include <QBuffer>

#include <algorithm>
#include <set>

namespace chart {

using namespace xml::literals;

// Both counts give the same day numbers that lie 1462 apart: 1 January 2021 is 42735 from 1904 and
// 44197 here.
constexpr int kDaysBefore1904 = 1462;

// Fifteen digits keep the time of day: 42735.75 becomes 44197.75.
static void moveDay(Node &value)
{
    bool isNumber = false; // and not "#N/A"
    const double day = value.text().toDouble(&isNumber);
    if (isNumber)
        value.setText(QString::number(day + kDaysBefore1904, 'g', 15));
}

/// Of a series, along an axis. Plain numbers aren't days. Answers whether there are any.
static bool moveDays(const Node &data)
{
    bool hasDays = false;
    for (const char *path : { "c:numRef/c:numCache", "c:numLit" }) {
        const Node *list = data.find(path), *format = list ? list->find("c:formatCode") : nullptr;
        const bool areDays = format && isDatePattern(format->text());
        for (const Node *point : list ? list->all("c:pt") : std::vector<Node *>()) {
            const QString own = point->attribute("formatCode");
            Node *value = point->find("c:v");
            // A point's own format counts before that of its list, so a list of days may hold
            // plain numbers that stay, and the other way round.
            if (!value || !(own.isEmpty() ? areDays : isDatePattern(own)))
                continue;
            moveDay(*value);
            hasDays = true;
        }
    }
    return hasDays;
}

static QByteArray chartWithOurDays(const QByteArray &markup)
{
    const std::unique_ptr<Node> root = Node::parse(markup);
    if (!root || !root->flag("c:date1904"))
        return markup;
    root->set("c:date1904", false);
    std::set<QString> axes; // along which days lie
    for (Node *group : groupsOf(*root)) {
        bool along = false, up = false;
        eachNode(*group, [&](Node &data) { // hidden series, too
            if (data.is("c:cat") || data.is("c:xVal"))
                along |= moveDays(data);
            else if (data.is("c:val") || data.is("c:yVal"))
                up |= moveDays(data);
        });
        // The first id of a group is taken for the axis of its categories or x values, the second
        // for that of its values.
        const std::vector<Node *> ids = group->all("c:axId");
        if (along && !ids.empty())
            axes.insert(ids[0]->attribute("val"));
        if (up && ids.size() > 1)
            axes.insert(ids[1]->attribute("val"));
    }
    const Node *plot = root->make("c:chart/c:plotArea");
    for (const Node *names : plot->all("c:catAx"))
        axes.erase(names->value("c:axId")); // counts them from 1
    // An axis without a written limit must not get one, so the path is looked for first.
    const auto move = [&axes](Node &axis, const char *id, const char *path) {
        if (axis.find(path) && axes.count(axis.value(id)))
            axis.set(path, axis.number(path) + kDaysBefore1904);
    };
    for (const auto &axis : plot->children()) {
        move(*axis, "c:axId", "c:scaling/c:min");
        move(*axis, "c:axId", "c:scaling/c:max");
        // The value axis of a line over days may cross at day 42735, which moves; the date axis
        // crossing at an amount of 0 does not.
        move(*axis, "c:crossAx", "c:crossesAt"); // a place on the other one
    }
    return root->toMarkup();
}

// Writes the package anew, part by part, with only the workbook, its sheets and the charts
// changed. The file's own bytes come back when it can't be read, doesn't count from 1904, or can't
// be written.
QByteArray bookWithOurDays(const QByteArray &file)
{
    const auto package = opc::Package::fromBytes(file);
    const opc::Relationship *way = package ? package->relationships(QString()).first("officeDocument") : nullptr;
    const QByteArray markup = way ? package->read(way->target) : QByteArray();
    // Looking for the word first spares workbooks without it the parsing.
    const std::unique_ptr<Node> book = markup.contains("date1904") ? Node::parse(markup) : nullptr;
    Node *settings = book ? book->find("workbookPr") : nullptr;
    const QString isFrom1904 = settings ? settings->attribute("date1904") : QString();
    if (isFrom1904 != QLatin1String("1") && isFrom1904 != QLatin1String("true"))
        return file;
    settings->removeAttribute("date1904");
    const opc::Relationships &parts = package->relationships(way->target);
    std::set<QString> sheets;
    for (const opc::Relationship *sheet : parts.all("worksheet"))
        sheets.insert(sheet->target);
    // A cell names its format by a number into the styles, so these are read before the sheets.
    Workbook styles;
    if (const opc::Relationship *part = parts.first("styles"))
        styles.readStyles(package->read(part->target));
    const auto sheetWithOurDays = [&styles](const QByteArray &sheet) {
        const std::unique_ptr<Node> root = Node::parse(sheet);
        if (!root)
            return sheet;
        eachNode(*root, [&styles](Node &cell) {
            Node *value = cell.is("c") ? cell.find("v") : nullptr;
            const QString type = cell.attribute("t");
            // Type n, or none, is a number. In a cell of type s the value is an index into the
            // shared strings and must not move.
            if (value && (type.isEmpty() || type == QLatin1String("n")) && isDatePattern(styles.formatOf({ Cell::Number, value->text().toDouble(), {}, cell.attribute("s").toInt(), {} })))
                moveDay(*value);
        });
        return root->toMarkup();
    };
    QByteArray ours;
    QBuffer buffer(&ours);
    buffer.open(QIODevice::WriteOnly);
    opc::PackageWriter writer(&buffer);
    for (const QString &part : package->partNames()) {
        const QString type = package->contentType(part);
        if (part == way->target)
            writer.add(part, type, book->toMarkup());
        else if (sheets.count(part))
            writer.add(part, type, sheetWithOurDays(package->read(part)));
        else if (type.endsWith(QLatin1String(".chart+xml")))
            writer.add(part, type, chartWithOurDays(package->read(part)));
        else
            writer.add(part, type, package->source(part));
        writer.setRelationships(part, package->relationships(part));
    }
    writer.setRelationships(QString(), package->relationships(QString()));
    return writer.finish() ? ours : file;
}

/// Charts may be long, and this stands at their beginning.
static bool isFrom1904(const zav::RawParts::Part &part)
{
    QByteArray begin;
    // Answering false stops the copying after the first piece. Parts that are no charts leave
    // nothing to read, so they fail at the root.
    if (part.name.endsWith(QLatin1String("/chart")))
        part.bytes->copyTo([&begin](const QByteArray &piece) { return begin = piece, false; });
    xml::Reader xml(begin);
    if (!xml.readRoot())
        return false;
    xml::Children first(xml);
    // A date1904 without a val means true, and only the first child of the root is looked at.
    return first.next() && xml.name() == "date1904"_x && xml.boolean("val"_x, true);
}

zav::RawParts withOurDays(const zav::RawParts &chart)
{
    if (std::none_of(chart.parts().begin(), chart.parts().end(), isFrom1904))
        return chart;
    zav::RawParts ours;
    for (zav::RawParts::Part part : chart.parts()) {
        if (part.name.endsWith(QLatin1String("/chart")))
            part.bytes = zbase::byteSource(chartWithOurDays(part.bytes->read()), part.bytes->name());
        else if (part.name.endsWith(QLatin1String("/package")) && !part.contentType.isEmpty())
            part.bytes = zbase::byteSource(bookWithOurDays(part.bytes->read()), part.bytes->name());
        ours.append(part);
    }
    return ours;
}

}
