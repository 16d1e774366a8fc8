/*
 * Turns a chart into a Scene, lists of paths and texts in twips, and answers what lies at a point
 * or how far a part reaches. makeScene() sets a budget and runs SceneBuilder::build(), which draws
 * from back to front through add() for shapes and words() for texts. Both scale from points and
 * tag what they store with m_now, the part last named to as(), so as() comes before drawing; the
 * methods of Scene go by these tags. Looks travel as DrawingML fragments that formOf() parses and
 * remembers. Label frames, leader lines and signs wait until the groups are drawn.
 */
#include "core/chart/scene_builder.h"

#include "core/base/budget.h"
#include "core/base/file_units.h"
#include "core/base/units.h"
#include "core/chart/extensions.h"
#include "core/chart/markup_node.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/outline_painter.h"
#include "core/markup/dml.h"
#include "core/markup/dml_names.h"
#include "core/markup/shape_look.h"
#include "core/runtime/number_format.h"
#include "core/runtime/texts.h"

#include <QLineF>

#include <algorithm>

namespace chart {

using namespace xml::literals;

// What painting them takes, too.
static constexpr int ItemSteps = 30, WordSteps = 60, LabelSteps = 40;

const QByteArray kNoLine = "<a:ln><a:noFill/></a:ln>", kNoFill = "<a:noFill/>",
                 kGrey = "<a:schemeClr val=\"tx1\"><a:tint val=\"75000\"/></a:schemeClr>";

QByteArray solid(const QByteArray &color)
{
    return "<a:solidFill>" + color + "</a:solidFill>";
}

/// A line of the chart's own, with what it leaves open.
QByteArray completeLine(QByteArray line, const QByteArray &color, int width)
{
    // The width counts only here, where the chart says nothing about the line. A line that is
    // there keeps its own, even when it names none.
    if (line.isEmpty())
        return "<a:ln w=\"" + QByteArray::number(width) + "\" cap=\"rnd\">" + solid(color) + "<a:round/></a:ln>";
    // Fits a:noFill as well as the solid, gradient and pattern fills, so a line that was switched
    // off stays off.
    if (line.contains("Fill"))
        return line;
    // An element without content has to be opened first: <a:ln w="9525"/> becomes <a:ln w="9525">,
    // the fill, </a:ln>. Otherwise the fill goes right behind the start tag, because the schema
    // wants it before dashes and joins.
    const int end = line.indexOf('>');
    if (end > 0 && line[end - 1] == '/')
        return line.left(end - 1) + ">" + solid(color) + "</a:ln>";
    return line.insert(end + 1, solid(color));
}

// What the look leaves open is switched off in so many words, so a frame shows nothing that the
// file didn't ask for. The order is that of the children of p:spPr.
QByteArray frameLook(const Look &look)
{
    return (look.fill.isEmpty() ? kNoFill : look.fill) + (look.line.isEmpty() ? kNoLine : look.line) + look.effects + look.body;
}

// ----------------------------------------------------------------------------------------------------- forms and words

static QByteArray wrapped(const char *name, const QByteArray &content)
{
    return QByteArray("<") + name
        + " xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\""
          " xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\""
          " xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\">"
        + content + "</" + name + ">";
}

// The fragments use prefixes that they don't declare, so they get a root that does. The item comes
// back without a path; markup that can't be read leaves the defaults.
SceneItem readLook(const QByteArray &look, const PictureSource &pictures)
{
    SceneItem item;
    const QByteArray markup = wrapped("p:spPr", look);
    xml::Reader reader(markup);
    if (reader.readRoot()) {
        dml::ReadContext c { reader, pictures.package, pictures.part, pictures.pictures };
        const dml::ShapeLook own = dml::readShapeLook(c);
        item.fill = own.fill, item.line = own.outline, item.effects = own.effects, item.body = own.shape3D, item.space = own.scene3D;
    }
    // The mark of a fill that shows the slide's ground sits beside the ordinary fill, and wins
    // over it.
    if (look.contains(kGroundUri))
        item.fill = drawing::Fill(drawing::FillBackground);
    return item;
}

const SceneBuilder::Form &SceneBuilder::formOf(const QByteArray &look, const QByteArray &style)
{
    // Thousands of points may share one look, so parsed forms are kept under their markup. The
    // reference points into that store: take what is needed from it before asking for another
    // form.
    const auto known = m_forms.find(look + style);
    if (known != m_forms.end())
        return *known;
    const SceneItem item = readLook(look, m_pictures);
    Form form { item.fill, item.line, item.effects, item.body, item.space, {} };
    const QByteArray styleMarkup = style.isEmpty() ? QByteArray() : wrapped("p:x", style);
    xml::Reader styles(styleMarkup);
    if (!style.isEmpty() && styles.readRoot()) {
        for (xml::Children child(styles); child.next();) {
            dml::ReadContext c { styles };
            form.style = dml::readShapeStyle(c);
        }
    }
    return *m_forms.insert(look + style, form);
}

void SceneBuilder::add(const QPainterPath &path, const QByteArray &look, const QByteArray &style)
{
    // Once the budget is spent, shapes are left out silently and the chart stays incomplete. A
    // rectangle with its 5 elements costs 30 steps, a path with 1000 elements 130.
    if (path.isEmpty() || !Budget::take(ItemSteps + path.elementCount() / 10))
        return;
    const Form &form = formOf(look, style);
    m_scene.items.push_back(
        { QTransform::fromScale(TwipsPerPoint, TwipsPerPoint).map(path), form.fill, form.line, form.effects, form.style, m_now, form.body, form.space });
}

void SceneBuilder::add(const QRectF &box, const QByteArray &look, const QByteArray &style)
{
    QPainterPath path;
    path.addRect(box);
    add(path, look, style);
}

drawing::Fill SceneBuilder::fillFrom(const QByteArray &markup)
{
    // Words without a colour of their own take the theme's first text colour.
    return formOf(markup.isEmpty() ? solid("<a:schemeClr val=\"tx1\"/>") : markup, {}).fill;
}

static QString typefaceIn(const QByteArray &latin, const char *missing = "+mn-lt")
{
    xml::Reader reader(latin.isEmpty() ? latin : wrapped("a:x", latin));
    if (!latin.isEmpty() && reader.readRoot()) {
        // Returns within the first round: the wrapper holds a single font element. "+mn-lt" is the
        // theme's font for body text in Latin script.
        for (xml::Children child(reader); child.next();)
            return reader.string("typeface"_x);
    }
    return QString::fromLatin1(missing);
}

SceneText::Run SceneBuilder::runOf(const QString &text, const TextLook &look)
{
    SceneText::Run run { text, look.size, look.bold > 0, look.italic > 0, fillFrom(look.fill), typefaceIn(look.latin), nullptr };
    // The place in the table is the code. Unknown and missing names give 0, the same as the first
    // entry, so that entry has to be the one that means nothing special.
    const auto numberOf = [](const auto &names, const QByteArray &name) {
        const auto found = std::find_if(std::begin(names), std::end(names), [&](const char *each) { return name == each; });
        return found == std::end(names) ? 0 : int(found - std::begin(names));
    };
    TextDetails details;
    for (const dml::CodeWord &each : dml::kUnderlines)
        details.underline = look.underline == each.word ? each.code : details.underline;
    details.strike = numberOf(dml::kStrikes, look.strike);
    details.capitals = numberOf(dml::kCapitals, look.capitals);
    // Files count in thousandths of a percent: 30000, a superscript, becomes 30. The limits keep
    // odd numbers from throwing words far off their line.
    details.position = std::clamp(look.baseline.toInt() / 1000, -100, 100);
    // From hundredths of a point to twips: 100 is one point, and 100 / 5 = 20.
    details.spacing = std::clamp(look.spacing.toInt(), -400000, 400000) / 5.0;
    details.asianFont = typefaceIn(look.asian, "");
    details.line = look.line.isEmpty() ? drawing::Outline() : formOf(look.line, {}).line;
    details.effects = look.effects.isEmpty() ? drawing::EffectList() : formOf(look.effects, {}).effects;
    // A highlight is built like a solid fill, so under that name the usual reader understands it.
    if (!look.highlight.isEmpty())
        details.highlight = fillFrom(QByteArray(look.highlight).replace("a:highlight", "a:solidFill"));
    // Plain runs, by far the most, keep a null pointer instead of a set of defaults. A new field
    // of TextDetails has to be asked for here too, or it gets lost when it is the only one that is
    // set.
    if (details.underline || details.strike || details.capitals || details.position || details.spacing || !details.asianFont.isEmpty()
        || !details.line.isNull() || !details.effects.isNull() || !details.highlight.isNull())
        run.details = std::make_shared<const TextDetails>(details);
    return run;
}

/// Somebody's own words, piece by piece.
void SceneBuilder::addRuns(SceneText &text, const QByteArray &paragraphs, const TextLook &look)
{
    const QByteArray markup = wrapped("a:x", paragraphs);
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return;
    bool isFirst = true;
    for (xml::Children paragraph(reader); paragraph.next();) {
        // A paragraph is no more than a line break at the end of the run before it. Empty
        // paragraphs at the very beginning have no such run and vanish.
        if (!std::exchange(isFirst, false) && !text.runs.empty())
            text.runs.back().text += QLatin1Char('\n');
        TextLook own = look;
        char align = 0;
        for (xml::Children run(reader); run.next();) {
            if (reader.name() == "pPr"_x) {
                // The first letter says enough: "ctr" gives 'c', "r" gives 'r'. Zero leaves it to
                // the whole text.
                align = reader.has("algn"_x) ? reader.string("algn"_x).at(0).toLatin1() : 0;
                for (xml::Children format(reader); format.next();) {
                    // Looks pile up: the run's own over the paragraph's, and that over the look
                    // handed in. This works because the paragraph's properties stand before its
                    // runs.
                    if (reader.name() == "defRPr"_x)
                        own = readRunLook(reader).over(look);
                }
                continue;
            }
            if (reader.name() == "br"_x && !text.runs.empty())
                text.runs.back().text += QLatin1Char('\n');
            TextLook runLook = own;
            QString words;
            // Runs and fields are built alike, a look and then words, so both are read here.
            // Children without words, such as the mark of a paragraph's end, add nothing.
            for (xml::Children part(reader); part.next();) {
                if (reader.name() == "rPr"_x) {
                    runLook = readRunLook(reader).over(own);
                } else if (reader.name() == "t"_x) {
                    words = reader.text();
                }
            }
            constexpr size_t MostLooks = 1000; // within one text; each takes a piece of the line, which looks at all others
            // Beyond the limit words are still kept, but they take on the look of the last run.
            if (text.runs.size() >= MostLooks) {
                text.runs.back().text += words;
            } else if (!words.isEmpty()) {
                text.runs.push_back(runOf(words, runLook));
                // The first run with words carries the alignment of its paragraph; the exchange
                // leaves 0 for those after it.
                text.runs.back().align = std::exchange(align, 0);
            }
        }
    }
}

void SceneBuilder::words(const QRectF &box, const QString &words, const TextLook &look, char align, char anchor, int rotation, Wrap wrap,
    const QByteArray &paragraphs)
{
    // Like shapes, texts are dropped when the budget is spent. Callers that want to change the new
    // text have to check first that there is one, as label() does.
    if ((words.isEmpty() && paragraphs.isEmpty()) || !Budget::take(WordSteps))
        return;
    SceneText text;
    text.box = { box.topLeft() * TwipsPerPoint, box.size() * TwipsPerPoint };
    // Files count in 60000ths of a degree: 5400000 is a quarter turn.
    text.rotation = rotation / 60000.0;
    text.align = align;
    text.anchor = anchor;
    text.wraps = wrap == Wraps;
    text.of = m_now;
    // The look is kept as markup beside the runs, with every choice spelled out: a bold or italic
    // that was left open counts as off, and a missing font as the theme's.
    text.look = "<a:defRPr sz=\"" + QByteArray::number(look.size) + "\" b=\"" + (look.bold > 0 ? '1' : '0') + "\" i=\"" + (look.italic > 0 ? '1' : '0')
        + "\">" + look.fill + (look.latin.isEmpty() ? QByteArray("<a:latin typeface=\"+mn-lt\"/>") : look.latin) + "</a:defRPr>";
    if (paragraphs.isEmpty())
        text.runs.push_back(runOf(words, look));
    else
        addRuns(text, paragraphs, look);
    if (!text.runs.empty()) // people may have deleted its words
        m_scene.texts.push_back(std::move(text));
}

// ---------------------------------------------------------------------------------------------------------------- looks

QByteArray SceneBuilder::colorOf(int index, int count) const
{
    // The 48 styles come in six rows of eight. The place in the row picks the colours: 0 greys, 1
    // the six accents in turn, 2 to 7 shades of accent 1 to 6. Style 10 gives (10 - 1) % 8 = 1, so
    // accents in turn.
    const int family = (m_source.style - 1) % 8;
    const QByteArray begin = "<a:schemeClr val=\"";
    if (family == 1) {
        // After six colours they come again, darker and then lighter.
        static constexpr const char *again[] = { "", "<a:lumMod val=\"60000\"/>",
            "<a:lumMod val=\"80000\"/><a:lumOff val=\"20000\"/>", "<a:lumMod val=\"80000\"/>",
            "<a:lumMod val=\"60000\"/><a:lumOff val=\"40000\"/>", "<a:lumMod val=\"50000\"/>" };
        // Index 7 gives accent 2, as 7 % 6 + 1 = 2, in its first variation, as 7 / 6 = 1. After 36
        // colours they begin anew.
        return begin + "accent" + QByteArray::number(index % 6 + 1) + "\">" + again[index / 6 % 6] + "</a:schemeClr>";
    }
    const QByteArray name = family == 0 ? QByteArray("tx1") : "accent" + QByteArray::number(family - 1);
    // Spreads the elements from dark to light. Of three, the first has share 0 and a shade of
    // 50000, the middle one 0.5 and a tint of 100000, the last 1 and a tint of 50000. A single one
    // counts as the middle, which also avoids dividing by zero.
    const double share = count > 1 ? double(index % count) / (count - 1) : 0.5;
    const QByteArray change = share < 0.5
        ? "<a:shade val=\"" + QByteArray::number(int(50000 + share * 100000)) + "\"/>"
        : "<a:tint val=\"" + QByteArray::number(int(150000 - share * 100000)) + "\"/>";
    // The middle of the greys gets a tint of its own; at 100000 it would be as dark as the text.
    return begin + name + "\">" + (family == 0 && share == 0.5 ? QByteArray("<a:tint val=\"65000\"/>") : change) + "</a:schemeClr>";
}

SceneBuilder::Paint SceneBuilder::fillOf(const Look &own, const Look &outer, int index, int count) const
{
    // Each property is inherited for itself: a point that has just a fill still takes line,
    // effects and body from its series.
    const QByteArray fill = own.fill.isEmpty() ? outer.fill : own.fill;
    const QByteArray line = own.line.isEmpty() ? outer.line : own.line;
    const QByteArray color = colorOf(index, count);
    const QByteArray outline = (line.isEmpty() ? kNoLine : completeLine(line, color, 9525)) + (own.body.isEmpty() ? outer.body : own.body);
    const QByteArray effects = own.effects.isEmpty() ? outer.effects : own.effects;
    if (!fill.isEmpty())
        return { fill + outline, {}, effects };
    // These families look as the theme's strongest style says.
    const int row = (m_source.style - 1) / 8;
    // Rows 2, 3 and 5 are styles 17 to 32 and 41 to 48. Their colour goes into a style that refers
    // to the theme's third fill; the rest get it as a plain fill. Index 0 for line and effect
    // keeps the theme from adding those.
    if (row != 2 && row != 3 && row != 5)
        return { solid(color) + outline, {}, effects };
    return { outline,
        "<p:style><a:lnRef idx=\"0\">" + color + "</a:lnRef><a:fillRef idx=\"3\">" + color + "</a:fillRef><a:effectRef idx=\"0\">"
            + color + "</a:effectRef><a:fontRef idx=\"minor\"/></p:style>", effects };
}

SceneBuilder::Paint SceneBuilder::pointPaint(const Group &group, const Series &series, int point) const
{
    const auto own = series.points.find(point);
    return pointPaint(group, series, point, own == series.points.end() ? Look() : own->second.look);
}

SceneBuilder::Paint SceneBuilder::pointPaint(const Group &group, const Series &series, int point, const Look &own) const
{
    // With colours by point, the point counts among the values of its series; otherwise the series
    // counts among those of the whole chart. That number, m_seriesCount, has to be complete before
    // anything is painted.
    return group.variesByPoint() ? fillOf(own, series.look, point, int(series.values.size())) : fillOf(own, series.look, series.index, m_seriesCount);
}

QByteArray SceneBuilder::lineOf(const Series &series, int width) const
{
    static constexpr int usual[] = { 3, 5, 5, 7, 5, 5 }; // pixels, for eight styles each
    constexpr int EmuPerPixel = 9525;
    // Styles 1 to 8 draw 3 pixels, which is 28575 EMU or 2.25 points. Styles out of range take the
    // nearest row instead of reading beyond the table.
    const int row = std::clamp((m_source.style - 1) / 8, 0, 5);
    return completeLine(series.look.line, colorOf(series.index, m_seriesCount), width ? width : usual[row] * EmuPerPixel) + series.look.effects;
}

QString withFormat(double value, const QString &format)
{
    // Gaps have no words. The null string also tells withFields() to leave a field as it is.
    if (std::isnan(value))
        return QString();
    const QString pattern = format.isEmpty() ? QStringLiteral("General") : format;
    return NumberFormat(pattern).format(value, currentLocale());
}

/// Fields show what the chart knows now, not what they held when the file was written.
template <class Text> static QByteArray withFields(const QByteArray &paragraphs, Text &&text)
{
    // Parsing is spared where there are no fields. When the markup can't be parsed, the paragraphs
    // go back unchanged.
    const std::unique_ptr<Node> all = paragraphs.contains(":fld") ? Node::parse(wrapped("a:x", paragraphs)) : nullptr;
    QByteArray filled;
    int left = 1000; // a chart knows ten kinds
    for (Node *paragraph : all ? all->all("a:p") : std::vector<Node *>()) {
        // The count runs on through all paragraphs, so it limits the whole label; fields beyond it
        // are taken out together with their words.
        paragraph->removeIf([&left](const Node &child) { return child.is("a:fld") && --left < 0; });
        for (Node *field : paragraph->all("a:fld")) {
            const QString words = text(field->attribute("type").toLatin1());
            // Null means that the kind is unknown or has no value here, and the words from the
            // file stay. An empty string that isn't null does replace them.
            if (!words.isNull())
                field->make("a:t")->setText(words);
        }
        filled += paragraph->toFragment();
    }
    return all ? filled : paragraphs;
}

/// tip: what callouts point at.
static QPainterPath labelFrame(const QByteArray &form, const QRectF &box, const QPointF &tip)
{
    QPainterPath path;
    const drawing::PresetShapeType type = form.isEmpty() ? drawing::ShapeRect : drawing::presetShapeTypeFromName(form);
    // Unknown names end as a plain box, too. An empty box must not get further, as its width and
    // height are divisors below.
    if (type == drawing::ShapeRect || type == drawing::ShapeCustom || box.isEmpty()) {
        path.addRect(box);
        return path;
    }
    // Where the tip lies, seen from the middle of the box, in shares of its size. Wedges and
    // clouds take it like that; line callouts count from the upper left corner and name the height
    // first, hence the halves added and the other order.
    const QPointF from = tip - box.center(), share(from.x() / box.width() * PartsPerWhole, from.y() / box.height() * PartsPerWhole);
    drawing::AdjustValues values;
    if (form.startsWith("wedge") || form.startsWith("cloud"))
        values = { { "adj1", share.x() }, { "adj2", share.y() } };
    else if (form.endsWith("Callout1"))
        values = { { "adj3", share.y() + PartsPerWhole / 2 }, { "adj4", share.x() + PartsPerWhole / 2 } };
    // The geometry is computed in EMU, as its formulas expect, and scaled back to points.
    for (const drawing::PainterPathItem &part : drawing::Geometry2D(type).paths(box.size() * EmuPerPoint, values, 1 / EmuPerPoint))
        path.addPath(part.path);
    return path.translated(box.topLeft());
}

/// The middle of a box beyond the point, as seen from a round edge. It meets the edge with a corner; right above, below
/// or beside the circle it slides over to the next one.
static QPointF besideEdge(const QPointF &edge, const QPointF &point, const QSizeF &size)
{
    constexpr double Sliding = 20; // degrees from the axes
    // The least length keeps a point that lies on the edge from dividing by zero; the box is then
    // centred on it.
    const QPointF way = point - edge, out = way / std::max(0.01, std::hypot(way.x(), way.y()));
    // Says how far the box goes to a side, from -1 to 1. Straight up, x gives 0 and the box stands
    // centred above the point; 10 degrees off, x gives 10 / 20 = 0.5, a quarter of the width; from
    // 20 degrees on, the corner touches the point.
    const auto side = [](double share) { return std::clamp(std::asin(share) * 180 / M_PI / Sliding, -1.0, 1.0); };
    return point + QPointF(side(out.x()) * size.width(), side(out.y()) * size.height()) / 2;
}

/// place: "away" is beyond `at`, as seen from the edge. edge: where lines to moved labels begin.
void SceneBuilder::label(const Group &group, const Series &series, int point, const QPointF &at, const QByteArray &place, const QPointF *edge,
    const Paint *under, const QPainterPath &shape)
{
    const Label &label = series.labelAt(point);
    if (!label.any() || !Budget::take(LabelSteps))
        return;
    const QString format = label.format.isEmpty() ? series.formatAt(point) : label.format;
    // By what fields in somebody's own words are called.
    const auto part = [&](const QByteArray &what) {
        const auto from = [&](const std::vector<double> &values, const QString &format) {
            // A series may have fewer values than points. Those beyond the end count as missing
            // and give no words.
            return withFormat(size_t(point) < values.size() ? values[size_t(point)] : Missing, format);
        };
        if (what == "CELLRANGE")
            return series.cellLabels.value(point);
        if (what == "SERIESNAME")
            return series.shownName();
        if (what == "CATEGORYNAME") {
            // The slice that stands for a whole second plot has no name of its own.
            const QString name = m_layout.category(point);
            return name.isNull() ? NamedText("Other").text() : name;
        }
        if (what == "VALUE" || what == "YVALUE")
            return from(series.values, format);
        // Without x values the points are numbered, beginning with 1.
        if (what == "XVALUE")
            return series.x.empty() ? QString::number(point + 1) : from(series.x, series.categoryFormat);
        if (what == "BUBBLESIZE")
            return from(series.sizes, format);
        if (what != "PERCENTAGE")
            return QString();
        // Shares go by size without the sign: of -1 and 3 the first has 25%. When everything is
        // zero the share is 0, too.
        double sum = 0;
        for (const double value : series.values)
            sum += std::isnan(value) ? 0 : std::abs(value);
        // When value and percentage are both shown, the label's number format belongs to the
        // value, and the percentage takes the usual one.
        return withFormat(sum > 0 ? std::abs(series.values[size_t(point)]) / sum : 0,
            label.value || label.format.isEmpty() ? QStringLiteral("0%") : label.format);
    };
    QStringList parts;
    const std::pair<bool, const char *> wanted[] = { { label.cell, "CELLRANGE" }, { label.series, "SERIESNAME" }, { label.category, "CATEGORYNAME" },
        { label.value, "VALUE" }, { label.bubble && size_t(point) < series.sizes.size(), "BUBBLESIZE" }, { label.percent, "PERCENTAGE" } };
    for (const auto &[isShown, what] : wanted) {
        if (isShown)
            parts.append(part(what));
    }
    const QByteArray paragraphs = withFields(label.paragraphs, part);
    TextLook look = label.text.over(m_layout.text());
    const double value = size_t(point) < series.values.size() ? series.values[size_t(point)] : Missing;
    // Number formats may name a colour, as in [Red]. It beats the label's own, but it applies only
    // where the value is shown.
    const std::optional<uint32_t> told = label.value && !std::isnan(value) ? NumberFormat(format).color(value) : std::nullopt;
    // The extra bit in front keeps leading zeros: 0xFF becomes 10000ff, and without its first
    // digit 0000FF.
    if (told)
        look.fill = solid("<a:srgbClr val=\"" + QByteArray::number(*told | 0x1000000, 16).mid(1).toUpper() + "\"/>");
    constexpr double Widest = 0.22; // of the chart
    const QString usual = group.kind == Group::Pie && parts.size() == 2 ? QStringLiteral("\n") : QStringLiteral("; ");
    const QString whole = parts.join(label.separator.isEmpty() ? usual : label.separator);
    constexpr int Usual = 100, LettersOfMarkup = 20; // letters; each is said by so many signs
    // Up to 100 letters are covered by the steps taken above; 300 letters cost 2 * (300 - 100) =
    // 400 more.
    if (!Budget::take(std::max(0, 2 * (whole.size() - Usual)) + std::max(0, paragraphs.size() / LettersOfMarkup - Usual))) // thousands may show the same long name
        return;
    const QString text = brokenInto(m_layout.chart().width() * Widest, whole, look);
    const QStringList lines = (paragraphs.isEmpty() ? text : plainText(paragraphs)).split(QLatin1Char('\n'));
    const double height = lineHeight(look) * lines.size();
    double width = 0;
    for (const QString &line : lines)
        width = std::max(width, textWidth(line, look) + 4);
    const double sign = label.key ? lineHeight(look) * 0.8 : 0; // the series' sign before its words
    const int turn = label.text.isTurned ? label.text.rotation : 0;
    // A size from the file is a share of the chart and wins over the measured one. This is the
    // label before it is turned.
    const QSizeF flat(label.width ? label.width * m_layout.chart().width() : width + sign, label.height ? label.height * m_layout.chart().height() : height);
    // The room it takes once turned: at a quarter turn width and height change places. Placing and
    // the search for free room go by this size.
    const QSizeF size = QTransform().rotate(turn / 60000.0).mapRect(QRectF({}, flat)).size();
    QRectF box(at.x() - size.width() / 2, at.y() - size.height() / 2, size.width(), size.height());
    constexpr double PastBar = 2, PastMarker = 7;
    // The short names keep clear of a marker, the long ones just of the end of a bar. Places that
    // aren't listed here leave the box centred on its point.
    if (place == "t" || place == "up")
        box.moveBottom(at.y() - (place == "t" ? PastMarker : PastBar));
    else if (place == "b" || place == "down")
        box.moveTop(at.y() + (place == "b" ? PastMarker : PastBar));
    else if (place == "r")
        box.moveLeft(at.x() + PastMarker + 2);
    else if (place == "l")
        box.moveRight(at.x() - PastMarker - 2);
    else if (place == "right")
        box.moveLeft(at.x() + PastBar);
    else if (place == "left")
        box.moveRight(at.x() - PastBar);
    else if (place == "away" && edge)
        box.moveCenter(besideEdge(*edge, at, box.size()));
    as({ Part::Labels, series.index, point });
    const QPointF moved(label.dx * m_layout.chart().width(), label.dy * m_layout.chart().height());
    bool isMoved = !moved.isNull();
    // Labels around a pie that the file didn't move give way to those set before them. Whoever
    // sets m_rim has to hand in an edge, which is used here without asking.
    if (m_rim && !isMoved) {
        constexpr int Farthest = 45; // degrees
        constexpr int PlacesOfStep = 100; // a pie may have thousands of labels
        const auto isTaken = [this](const QRectF &place) {
            return std::any_of(m_rim->taken.begin(), m_rim->taken.end(), [&](const QRectF &other) { return other.intersects(place); });
        };
        // Takes a circle around the origin to the rim as it is drawn, which is flatter when the
        // pie is tilted. Undoing it, turning and doing it again moves a point along the ellipse.
        const QTransform round = QTransform::fromScale(1, m_rim->flat) * QTransform::fromTranslate(m_rim->center.x(), m_rim->center.y());
        QRectF place = box;
        // Tries one degree after the other. A step looks at all labels set so far, so it costs
        // more the more there are: with 250 of them, 2 steps of the budget.
        for (int turn = 1; isTaken(place) && turn <= Farthest && Budget::take(int64_t(m_rim->taken.size()) / PlacesOfStep); ++turn) {
            const QTransform further = round.inverted() * QTransform().rotate(turn) * round;
            place.moveCenter(besideEdge(further.map(*edge), further.map(at), box.size()));
        }
        // When no place is free within 45 degrees, the label stays where it was and overlaps.
        // Either way its box is remembered for those that follow.
        isMoved = place != box && !isTaken(place);
        box = isMoved ? place : box;
        m_rim->taken.push_back(box);
    }
    box.translate(moved);
    const QPointF from = edge ? *edge : at;
    // The spot of the box that is nearest to the edge; the leader line ends there. Lines shorter
    // than about half a line of text are left out.
    const QPointF to(std::clamp(from.x(), box.left(), box.right()), std::clamp(from.y(), box.top(), box.bottom()));
    if (label.leaders && isMoved && (to - from).manhattanLength() > lineHeight(look) / 2) {
        QPainterPath line(from);
        line.lineTo(to);
        // Queued and not painted at once, as groups that are drawn later would cover it.
        m_behindLabels.push_back({ line, kNoFill + completeLine(label.leaderLook.line, kGrey, 9525) + label.leaderLook.effects, { Part::LeaderLines, series.index } });
    }
    const auto shows = [](const QByteArray &markup) { return !markup.isEmpty() && !markup.contains("noFill"); };
    if (shows(label.look.fill) || shows(label.look.line)) {
        m_behindLabels.push_back({ labelFrame(label.form, box.adjusted(-2, -1, 2, 1), from),
            frameLook(label.look), m_now });
    }
    // Words turn around their middle, and the sign goes before them.
    const QPointF along = QTransform().rotate(turn / 60000.0).map(QPointF(1, 0));
    QRectF upright({}, QSizeF(flat.width() - sign, flat.height()));
    // With 60 points in all and a sign of 10, the words take 50 and move by 5, from -20 to 30
    // around the middle. The sign is centred at -25 and fills -30 to -20. Going along the turned
    // direction keeps this right at any angle.
    upright.moveCenter(box.center() + along * sign / 2);
    if (sign > 0) {
        QRectF place(0, 0, sign, sign);
        place.moveCenter(box.center() - along * (flat.width() - sign) / 2);
        m_labelKeys.push_back({ &group, series.index, point, place, sign * 0.8, m_now });
    }
    // words() may add nothing, because the budget is spent or there are no words. Then back()
    // would be the text of another label, so the lines below compare the size first.
    const size_t before = m_scene.texts.size();
    words(upright, text, look, sign > 0 || (place == "r" && !turn) ? 'l' : place == "l" && !turn ? 'r' : 'c', 'c', turn, label.width ? Wraps : OneLine, paragraphs);
    // Keeps the words as they were before they were broken into lines.
    if (text != whole && paragraphs.isEmpty() && m_scene.texts.size() > before)
        m_scene.texts.back().whole = whole;
    // The fill below is noted only where nothing else settles the colour of the words: no colour
    // from the file or the number format, no fill behind the label, and a place that wasn't moved.
    if (under && moved.isNull() && !told && label.text.fill.isEmpty() && !paragraphs.contains("Fill") && !shows(label.look.fill) && m_scene.texts.size() > before) {
        m_scene.texts.back().under = formOf(under->look, under->style).fill;
        // Roughly where the letters are: without the padding at the sides, and half as high as the
        // box. If the middle of one of its sides lies outside the shape, the words reach over.
        const QRectF ink = QTransform().rotate(turn / 60000.0).mapRect(QRectF(-upright.width() / 2 + 3, -upright.height() / 4, upright.width() - 6, upright.height() / 2)).translated(upright.center());
        const QPointF middle = ink.center(), ends[] = { { ink.left(), middle.y() }, { ink.right(), middle.y() }, { middle.x(), ink.top() }, { middle.x(), ink.bottom() } };
        m_scene.texts.back().reachesOver = !shape.isEmpty() && !std::all_of(std::begin(ends), std::end(ends), [&](const QPointF &end) { return shape.contains(end); });
        // The text is noted by its number, since the list still grows and a pointer into it
        // wouldn't last.
        if (m_scene.texts.back().reachesOver && group.kind == Group::Bars && !turn && sign <= 0)
            m_narrow.push_back({ m_scene.texts.size() - 1, QTransform::fromScale(TwipsPerPoint, TwipsPerPoint).mapRect(shape.boundingRect()), group.horizontal });
    }
}

// Moves labels that are wider than their bars and collide with others to a side of the bar. It
// compares with all labels and all shapes of series, so build() calls it after the groups are
// drawn.
void SceneBuilder::freeNarrowLabels()
{
    constexpr size_t Most = 3000; // beyond that nobody can read them anyway
    if (m_scene.texts.size() > Most)
        return;
    const auto isTaken = [this](const QRectF &place, const SceneText &by) {
        return std::any_of(m_scene.texts.begin(), m_scene.texts.end(), [&](const SceneText &other) { return &other != &by && other.of.part == Part::Labels && other.box.intersects(place); });
    };
    const auto isOverBars = [this](const QRectF &place) {
        return std::any_of(m_scene.items.begin(), m_scene.items.end(), [&](const SceneItem &item) { return item.of.part == Part::Series && item.path.intersects(place); });
    };
    const QRectF plot(m_layout.plot().topLeft() * TwipsPerPoint, m_layout.plot().size() * TwipsPerPoint);
    for (const Narrow &each : m_narrow) {
        SceneText &text = m_scene.texts[each.text];
        // Reaching over the bar is no reason to move; only touching another label is. As boxes
        // change at once, later labels see where earlier ones went.
        if (!isTaken(text.box, text))
            continue;
        // Flat bars try above first, then below. Upright ones try the right side first, then the
        // left.
        for (const int side : { -1, 1 }) {
            QRectF place = text.box;
            if (each.isFlat)
                place.moveCenter({ place.center().x(), side < 0 ? each.bar.top() - place.height() / 2 : each.bar.bottom() + place.height() / 2 });
            else
                place.moveCenter({ side > 0 ? each.bar.left() - place.width() / 2 : each.bar.right() + place.width() / 2, place.center().y() });
            // A little smaller, so that a neighbour that merely touches doesn't count.
            const QRectF inner = place.adjusted(1, 1, -1, -1);
            if (!plot.contains(place.center()) || isTaken(inner, text) || isOverBars(inner))
                continue;
            const QPointF way = place.center() - text.box.center(), size(m_layout.chart().width() * TwipsPerPoint, m_layout.chart().height() * TwipsPerPoint);
            // Noted in shares of the chart, the measure in which files say how far a label was
            // moved.
            text.aside = { way.x() / size.x(), way.y() / size.y() };
            text.box = place;
            break;
        }
    }
}

// -------------------------------------------------------------------------------------------------- what lies around

void SceneBuilder::title()
{
    if (m_layout.title().isNull())
        return;
    as({ Part::Title });
    const Look &look = m_source.title.look;
    if (!look.isEmpty())
        add(m_layout.title(), frameLook(look));
    words(m_layout.title(), m_layout.titleWords(), m_layout.titleText(), 'c', 'c', m_source.title.text.rotation, Wraps,
        m_source.title.paragraphs);
}

/// The sign before a name in the legend or the data table.
void SceneBuilder::key(const Group &group, const Series &series, int point, const QRectF &box, double width)
{
    const double middle = box.center().y();
    // These kinds show a piece of line, with a marker where they have them; the others show a
    // patch of their fill.
    const bool isLine = group.kind == Group::Lines || group.kind == Group::Stock || (group.kind == Group::Radar && !group.filled)
        || group.kind == Group::Scatter;
    if (isLine) {
        QPainterPath line(QPointF(box.left(), middle));
        line.lineTo(box.left() + width, middle);
        add(line, kNoFill + lineOf(series));
        // Point -1 stands for the series as a whole, so the marker takes no point's own look.
        if (group.markers || (group.kind == Group::Stock && !series.marker.form.isEmpty()))
            markers(series, { { -1, QPointF(box.left() + width / 2, middle) } });
        return;
    }
    const Paint paint = point < 0 ? fillOf({}, series.look, series.index, m_seriesCount) : pointPaint(group, series, point);
    // Text sizes are hundredths of a point: 1000 gives a sign of 6 points, 0.6 of the letters'
    // size.
    const double size = m_source.legend.text.over(m_layout.text()).size / 100.0 * 0.6;
    QPainterPath sign;
    const QRectF place(box.left(), middle - size / 2, size, size);
    group.kind == Group::Bubbles ? sign.addEllipse(place) : sign.addRect(place);
    add(sign, paint.look, paint.style);
}

void SceneBuilder::legend()
{
    as({ Part::Legend });
    if (!m_source.legend.look.isEmpty() && !m_layout.legend().empty())
        add(m_layout.legendFrame(), frameLook(m_source.legend.look));
    for (const LegendEntry &entry : m_layout.legend()) {
        // Entries for steps belong to no series, so a click on them finds the legend itself.
        entry.step < 0 ? as({ Part::LegendEntry, entry.series->index, entry.point, 0, entry.trendline }) : as({ Part::Legend });
        if (entry.step >= 0) {
            const Paint paint = stepPaint(*entry.group, entry.step);
            QPainterPath sign;
            sign.addRect(entry.box.left(), entry.box.center().y() - entry.keyWidth / 2, entry.keyWidth, entry.keyWidth);
            add(sign, paint.look, paint.style);
        } else if (entry.trendline >= 0) {
            QPainterPath line(QPointF(entry.box.left(), entry.box.center().y()));
            line.lineTo(entry.box.left() + entry.keyWidth, entry.box.center().y());
            add(line, trendlineLook(*entry.series, entry.series->trendlines[size_t(entry.trendline)]));
        } else {
            key(*entry.group, *entry.series, entry.point, entry.box, entry.keyWidth);
        }
        words(m_layout.wordsOf(entry), entry.words, m_layout.entryText(entry), 'l');
    }
}

void SceneBuilder::axis(const AxisPlace &place)
{
    const Axis &axis = *place.axis;
    const QRectF plot = m_layout.plot();
    // A short or long line across the axis at a share of its length. Shares grow upwards on
    // vertical axes, while y grows downwards, so they are taken off the bottom.
    const auto across = [&](double share, double from, double to) {
        QPainterPath line;
        if (place.vertical)
            line.moveTo(from, plot.bottom() - share * plot.height()), line.lineTo(to, plot.bottom() - share * plot.height());
        else
            line.moveTo(plot.left() + share * plot.width(), from), line.lineTo(plot.left() + share * plot.width(), to);
        return line;
    };
    const QPointF depth = m_layout.depth();
    const auto gridline = [&](double share) {
        QPainterPath line = place.vertical ? across(share, plot.left(), plot.right()) : across(share, plot.top(), plot.bottom());
        if (depth.isNull())
            return line;
        // On the back wall, and from there to the front.
        const QPointF front(place.vertical ? plot.left() : plot.left() + share * plot.width(), place.vertical ? plot.bottom() - share * plot.height() : plot.bottom());
        // In charts with depth the line moves to the back wall, and a second piece joins it to the
        // front edge.
        line.translate(depth);
        line.moveTo(front);
        line.lineTo(front + depth);
        return line;
    };
    // Gridlines come before the check for a deleted axis, because they stay when it is gone. The
    // minor ones are painted first, below the major ones.
    if (axis.minorGridlines) {
        QPainterPath grid;
        for (const double share : place.minorTicks)
            grid.addPath(gridline(share));
        as({ Part::MinorGridlines, -1, -1, axis.id });
        add(grid, kNoFill + completeLine(axis.minorGridLook.line, kGrey, 6350) + axis.minorGridLook.effects);
    }
    as({ Part::Gridlines, -1, -1, axis.id });
    if (axis.gridlines) {
        QPainterPath grid;
        for (const double share : place.ticks)
            grid.addPath(gridline(share));
        if (!grid.isEmpty())
            add(grid, kNoFill + completeLine(axis.gridLook.line, kGrey, 9525) + axis.gridLook.effects);
    }
    if (axis.deleted)
        return;
    as({ Part::Axis, -1, -1, axis.id });
    QPainterPath line;
    if (place.vertical)
        line.moveTo(place.at, plot.top()), line.lineTo(place.at, plot.bottom());
    else
        line.moveTo(plot.left(), place.at), line.lineTo(plot.right(), place.at);
    if (axis.ticks != "none") {
        // The sign that leads out of the plot: left for a vertical axis at its usual side, down
        // for a horizontal one, and the opposite for axes at the far side. "out" and "in" draw one
        // half of the tick, other values both.
        const double length = TickLength, away = place.vertical ? (place.far ? 1 : -1) : (place.far ? -1 : 1);
        const double from = axis.ticks == "out" ? 0 : -length * away, to = axis.ticks == "in" ? 0 : length * away;
        for (const double share : place.ticks)
            line.addPath(across(share, place.at + from, place.at + to));
    }
    if (axis.minorTicks != "none") {
        const double length = 2, away = place.vertical ? (place.far ? 1 : -1) : (place.far ? -1 : 1);
        const double from = axis.minorTicks == "out" ? 0 : -length * away, to = axis.minorTicks == "in" ? 0 : length * away;
        for (const double share : place.minorTicks)
            line.addPath(across(share, place.at + from, place.at + to));
    }
    for (const QPointF &separator : place.separators)
        line.addPath(across(separator.x(), place.at, place.at + (place.vertical && !place.far ? -separator.y() : separator.y())));
    // Line, ticks and separators form one path, so they share one look and are found as one thing.
    add(line, kNoFill + completeLine(axis.look.line, kGrey, 9525) + axis.look.effects);
    const TextLook look = axis.text.over(m_layout.text());
    for (const AxisLabel &label : place.labels)
        words(label.box, label.words, look, label.align, place.vertical || label.rotation ? 'c' : 't', label.rotation,
            label.wraps ? Wraps : OneLine);
    if (axis.title.present) {
        as({ Part::AxisTitle, -1, -1, axis.id });
        words(place.title, Layout::defaultAxisTitle(), m_layout.axisTitleText(axis), 'c', 'c', place.titleRotation, Wraps,
            axis.title.paragraphs);
    }
    unitLabel(place);
}

/// Names the unit that the numbers at an axis stand for.
void SceneBuilder::unitLabel(const AxisPlace &place)
{
    if (place.unit.isNull())
        return;
    const Title &label = place.axis->unitLabel;
    as({ Part::DisplayUnitLabel, -1, -1, place.axis->id });
    if (!label.look.isEmpty())
        add(place.unit, frameLook(label.look));
    words(place.unit, Layout::unitWords(*place.axis), label.text.over(m_layout.text()), 'c', 'c', place.unitRotation, Wraps, label.paragraphs);
}

void SceneBuilder::axes()
{
    const Look &look = m_source.plotLook;
    as({ Part::PlotArea });
    // With depth, the look of the plot belongs to its back wall.
    if (!look.isEmpty() && !m_layout.plot().isNull())
        add(m_layout.plot().translated(m_layout.depth()), frameLook(look));
    for (const AxisPlace &place : m_layout.axes())
        axis(place);
}

/// The values below the plot, each column under its category.
void SceneBuilder::dataTable()
{
    const DataTable &table = m_source.table;
    const QRectF box = m_layout.table();
    if (box.isNull())
        return;
    as({ Part::DataTable });
    const TextLook look = table.text.over(m_layout.text());
    const QRectF plot = m_layout.plot();
    const int count = m_layout.categories();
    const double height = m_layout.tableRow(), slot = plot.width() / std::max(1, count);
    // The table follows the first group: if its categories run from right to left, so do the
    // columns. Of four, category 0 then stands in column 4 - 1 - 0 = 3.
    const bool isBackwards = !m_source.groups.empty() && !m_source.groups.front().horizontal && m_layout.space(m_source.groups.front()).backwards;
    const auto left = [&](int category) { return plot.left() + slot * (isBackwards ? count - 1 - category : category); };
    QPainterPath lines;
    const auto line = [&lines](const QPointF &from, const QPointF &to) { lines.moveTo(from), lines.lineTo(to); };
    int row = 0;
    for (int i = 0; i < count; ++i)
        words({ left(i), box.top(), slot, height }, m_layout.category(i), look);
    for (const Group &group : m_source.groups) {
        for (const Series &series : group.series) {
            // Counted up before use, as row 0 holds the categories. After the loops it is the
            // number of series, and the bottom lies one row further.
            const double top = box.top() + ++row * height;
            const double keyWidth = table.keys ? height : 0;
            if (table.keys)
                key(group, series, -1, { box.left() + 2, top, keyWidth, height }, keyWidth * 0.8);
            // Named again after the sign, so that the words surely belong to the table.
            as({ Part::DataTable });
            words({ box.left() + keyWidth + 2, top, plot.left() - box.left() - keyWidth - 4, height }, series.shownName(), look, 'l');
            for (int i = 0; i < count && size_t(i) < series.values.size(); ++i)
                words({ left(i), top, slot, height }, withFormat(series.values[size_t(i)], series.formatAt(i)), look);
            if (table.horizontal)
                line({ box.left(), top }, { plot.right(), top });
        }
    }
    const double bottom = box.top() + (row + 1) * height;
    for (int i = table.vertical ? 0 : count; table.vertical && i <= count; ++i)
        line({ plot.left() + i * slot, box.top() }, { plot.left() + i * slot, bottom });
    // The corner above the names stays open: the upper line begins at the plot, and the left one a
    // row further down.
    if (table.outline) {
        line({ plot.left(), box.top() }, { plot.right(), box.top() });
        line({ box.left(), box.top() + height }, { box.left(), bottom });
        line({ box.left(), bottom }, { plot.right(), bottom });
        line({ plot.right(), box.top() }, { plot.right(), bottom });
        line({ plot.left(), box.top() }, { plot.left(), bottom });
    }
    add(lines, kNoFill + completeLine(table.look.line, kGrey, 9525));
}

// ------------------------------------------------------------------------------------------------------------ the whole

/// Around words as they are turned.
static QRectF boxOf(const SceneText &text)
{
    QTransform turned;
    turned.rotate(text.rotation);
    // Turned around its own middle: the box goes to the origin, is turned there and goes back.
    return turned.mapRect(text.box.translated(-text.box.center())).translated(text.box.center());
}

Scene SceneBuilder::build()
{
    const Look &look = m_source.look;
    as({ Part::ChartArea });
    if (!look.isEmpty()) {
        const double radius = m_source.hasRoundCorners ? 8 : 0;
        QPainterPath frame;
        frame.addRoundedRect(m_layout.chart(), radius, radius);
        add(frame, frameLook(look));
    }
    // Colours are spread over all series of the chart, so they are counted before the first is
    // painted.
    for (const Group &group : m_source.groups)
        m_seriesCount += int(group.series.size());
    axes();
    // Whatever covers much lies below.
    static constexpr struct {
        Group::Kind kind;
        void (SceneBuilder::*draw)(const Group &);
    } order[] = { { Group::Areas, &SceneBuilder::areas }, { Group::Pie, &SceneBuilder::pie }, { Group::Bars, &SceneBuilder::bars },
        { Group::Bubbles, &SceneBuilder::scatter }, { Group::Stock, &SceneBuilder::stock }, { Group::Lines, &SceneBuilder::lines },
        { Group::Scatter, &SceneBuilder::scatter }, { Group::Radar, &SceneBuilder::radar } };
    // Kinds on the outside, groups within: groups of one kind keep the order of the file.
    for (const auto &step : order) {
        for (const Group &group : m_source.groups) {
            if (group.kind == step.kind)
                (this->*step.draw)(group);
        }
    }
    freeNarrowLabels();
    // Frames and leader lines come before the signs, which would otherwise vanish behind the frame
    // of their own label.
    for (const Behind &each : m_behindLabels) {
        as(each.of);
        add(each.path, each.look);
    }
    for (const LabelKey &each : m_labelKeys) {
        const std::vector<Series> &all = each.group->series;
        const auto series = std::find_if(all.begin(), all.end(), [&each](const Series &known) { return known.index == each.series; });
        as(each.of);
        if (series != all.end())
            key(*each.group, *series, each.point, each.box, each.width);
    }
    dataTable();
    legend();
    title();
    const QRectF plot = m_layout.plot();
    m_scene.plot = { plot.topLeft() * TwipsPerPoint, plot.size() * TwipsPerPoint };
    m_scene.legend = { m_layout.legendFrame().topLeft() * TwipsPerPoint, m_layout.legendFrame().size() * TwipsPerPoint };
    // Words may stick out of the plot or the chart; the reach takes in their turned boxes.
    m_scene.reach = m_scene.plot;
    for (const SceneText &text : m_scene.texts)
        m_scene.reach |= boxOf(text);
    // The scene is moved out, so a builder is good for one call.
    return std::move(m_scene);
}

Scene makeScene(const Source &source, const QSizeF &twips, const PictureSource &pictures, const QStringList &themeFonts)
{
    constexpr double Largest = 1e6;
    constexpr int64_t Most = 1500000;
    // One budget for the whole chart. Budget::take() names none, so this one has to be in use, and
    // alive, until build() returns.
    Budget budget(Most);
    const Budget::Use measured(&budget);
    // Sizes of zero or less become one point, since shares of the chart are divided by its size.
    const QSizeF points(std::clamp(twips.width() / TwipsPerPoint, 1.0, Largest), std::clamp(twips.height() / TwipsPerPoint, 1.0, Largest));
    return SceneBuilder(source, points, pictures, themeFonts).build();
}

PartRef Scene::at(const QPointF &point, double reach) const
{
    // From the last to the first: what was painted last lies on top. Texts go before all shapes.
    for (size_t i = texts.size(); i-- > 0;) {
        const SceneText &text = texts[i];
        QTransform turned;
        // Turns the point back instead of turning the box, so that a plain contains() will do.
        turned.translate(text.box.center().x(), text.box.center().y());
        turned.rotate(-text.rotation);
        turned.translate(-text.box.center().x(), -text.box.center().y());
        if (text.box.contains(turned.map(point)))
            return text.of;
    }
    PartRef found { plot.contains(point) ? Part::PlotArea : Part::ChartArea }, hollow;
    for (size_t i = items.size(); i-- > 0;) {
        const SceneItem &item = items[i];
        // A cheap test first, as stroking a path is slow. The margin lets thin lines be hit from
        // `reach` away on both sides.
        const QRectF box = item.path.controlPointRect().adjusted(-reach, -reach, reach, reach);
        if (!box.contains(point))
            continue;
        const bool filled = item.fill.type() != drawing::FillNone || !item.style.isNull();
        QPainterPathStroker around;
        around.setWidth(2 * reach);
        if ((filled && item.path.contains(point)) || around.createStroke(item.path).contains(point)) {
            found = item.of;
            break;
        }
        // Remembers the topmost point of a series that is hit inside but has no fill. It counts
        // below only when nothing but plot or chart is found.
        if (hollow.part == Part::None && item.of.part == Part::Series && item.of.point >= 0 && item.path.contains(point))
            hollow = item.of;
    }
    // People find a column without fill again where nothing else is seen.
    if (hollow.part != Part::None && (found.part == Part::PlotArea || found.part == Part::ChartArea))
        found = hollow;
    // Lines are painted in one piece and name no point, so the nearest of their points without a
    // marker is looked up. Points of other series get the distance to beat and thus never win.
    if (found.part == Part::Series && found.point < 0) {
        double nearest = 2 * reach; // as near as a sign would be
        for (const DataPoint &each : unmarked) {
            const double away = each.of.series == found.series ? QLineF(each.at, point).length() : nearest;
            if (away < nearest)
                nearest = away, found.point = each.of.point;
        }
    }
    // People who want an axis click between its labels, too.
    PartRef axis;
    for (size_t i = 0; i < texts.size() && found.part == Part::ChartArea; ++i) {
        // Labels of one axis follow each other, and bounds() walks the whole scene; asking once
        // per axis is enough.
        if (texts[i].of.part != Part::Axis || texts[i].of == axis)
            continue;
        axis = texts[i].of;
        if (bounds(axis).contains(point))
            found = axis;
    }
    return found;
}

QRectF Scene::bounds(const PartRef &element) const
{
    if (element.part == Part::Legend && !legend.isNull())
        return legend;
    // A negative series or point, or axis 0, in the element asked for fits all. Entries count as
    // part of the legend, markers as part of their series.
    const auto belongs = [&element](const PartRef &of) {
        const Part part = element.part == Part::Legend && of.part == Part::LegendEntry ? Part::Legend : element.part == Part::Series && of.part == Part::Marker ? Part::Series : of.part;
        return part == element.part && (element.series < 0 || of.series == element.series) && (element.point < 0 || of.point == element.point)
            && (!element.axis || of.axis == element.axis);
    };
    QRectF bounds = element.part == Part::PlotArea ? plot : QRectF();
    const auto point = std::find_if(unmarked.begin(), unmarked.end(), [&element](const DataPoint &each) { return each.of == element; });
    // A point without a marker has no shape of its own and gets a small box around its place.
    if (point != unmarked.end())
        bounds = { point->at.x() - 1, point->at.y() - 1, 2, 2 };
    for (const SceneItem &item : items) {
        if (belongs(item.of))
            bounds = bounds.isNull() ? item.path.boundingRect() : bounds.united(item.path.boundingRect());
    }
    for (const SceneText &text : texts) {
        if (belongs(text.of))
            bounds = bounds.isNull() ? boxOf(text) : bounds.united(boxOf(text));
    }
    return bounds;
}

PartRef wholeOf(PartRef part)
{
    if (part.part == Part::LegendEntry)
        return { Part::Legend };
    // Trendlines and error bars keep their point number, so two that differ in it remain two
    // parts.
    if (part.part != Part::Trendline && part.part != Part::ErrorBars)
        part.point = -1;
    return part;
}

std::vector<PartRef> Scene::parts() const
{
    // These two can be chosen even when nothing is painted for them. The rest follow in the order
    // of painting, once each.
    std::vector<PartRef> parts { PartRef { Part::ChartArea }, PartRef { Part::PlotArea } };
    const auto add = [&parts](const PartRef &part) {
        const PartRef whole = wholeOf(part);
        if (whole.part != Part::None && std::find(parts.begin(), parts.end(), whole) == parts.end())
            parts.push_back(whole);
    };
    for (const SceneItem &item : items)
        add(item.of);
    for (const SceneText &text : texts)
        add(text.of);
    return parts;
}

std::set<int> Scene::pointsOf(const PartRef &element) const
{
    std::set<int> points;
    const auto add = [&](const PartRef &of) {
        const Part part = of.part == Part::Marker ? Part::Series : of.part;
        // Only series and their labels are made of points; for other parts the set stays empty.
        if (of.point >= 0 && part == element.part && of.series == element.series && (part == Part::Series || part == Part::Labels))
            points.insert(of.point);
    };
    for (const SceneItem &item : items)
        add(item.of);
    for (const SceneText &text : texts)
        add(text.of);
    for (const DataPoint &point : unmarked)
        add(point.of);
    return points;
}

/// Those that a pen would go to, without the handles of its curves.
static void addCorners(const QPainterPath &path, std::vector<QPointF> &corners)
{
    for (int i = 0; i < path.elementCount(); ++i) {
        // A curve takes three elements, two handles and its end. Of a move and a curve, elements 0
        // to 3, this keeps 0 and 3.
        if (path.elementAt(i).isCurveTo())
            i += 2;
        corners.push_back(path.elementAt(i));
    }
}

std::vector<QPointF> Scene::corners(const PartRef &element) const
{
    constexpr size_t Most = 400;
    std::vector<QPointF> all;
    for (const SceneItem &item : items) {
        if (item.of.series != element.series)
            continue;
        // A marker counts as one spot, its middle, and not as the corners of its shape.
        if (item.of.part == Part::Marker && element.part == Part::Series)
            all.push_back(item.path.boundingRect().center());
        else if (item.of.part == element.part)
            addCorners(item.path, all);
    }
    for (const SceneText &text : texts) {
        if (text.of.part != element.part || text.of.series != element.series)
            continue;
        QPainterPath box;
        box.addRect(text.box);
        addCorners(box, all);
    }
    // Thins them out evenly to at most 400: 1000 corners give a step of 3 and leave 334.
    const size_t step = all.size() / Most + 1;
    std::vector<QPointF> some;
    for (size_t i = 0; i < all.size(); i += step)
        some.push_back(all[i]);
    return some;
}

}
