/*
 * Turns the XML of a chart part into a Source: groups of series, axes, titles, legend and looks.
 * read() walks the top elements and hands them to a reader for their kind, which in turn calls the
 * shared ones: readLook for shapes, readText for text, readPoints for cached cells. They share an
 * xml::Reader that stands on the element being read, while xml::Children steps through what is
 * inside it. Looks are kept as raw XML fragments, and many numbers are clamped or become Missing
 * on the way in. What depends on several elements waits until they are read: readGroup sorts its
 * series and hands down labels, and read() checks series numbers last.
 */
#include "core/chart/chart_source.h"

#include "core/base/budget.h"
#include "core/chart/extensions.h"
#include "core/markup/dml.h"
#include "core/runtime/texts.h"

#include <QRegularExpression>

#include <algorithm>

namespace chart {

using namespace xml::literals;
using dml::isFill;

// A picture has no room for more, and a count may be made up.
static constexpr int MostPoints = 40000; // the quarters of an hour of a year
// A double ends near 1.8e308, so even 1e200 of these can be added up, and the square of one is
// still finite. What number() and readData() find beyond it becomes Missing.
static constexpr double LargestValue = 1e100; // sums and differences stay numbers

// The index counts from zero and the shown number from one: an unnamed series with index 0 ends in
// 1. No space is put before the number here.
QString Series::shownName() const
{
    return name.isEmpty() ? NamedText("Series").text() + QString::number(index + 1) : name;
}

// Settles on one format for two that meet, with known as the one agreed on so far. It stays unless
// it is empty, names another unit than format does, or is a percentage that the values have
// outgrown. The unit is looked at first: 0.0" s" and 0.0" m" give a bare 0.0.
QString sharedFormat(const QString &known, const QString &format, const std::vector<double> &values)
{
    constexpr double MostShare = 10; // 1000%: who grows faster tells it in another way
    const auto isPercent = [](const QString &pattern) { return pattern.contains(QLatin1Char('%')); };
    // One value is enough to tip it, but only from a percentage to a format that is given and
    // isn't one. With 0% known and 0.0 coming, a value of 12 would read 1200%, so 0.0 is taken.
    const bool isBeyond = isPercent(known) && !format.isEmpty() && !isPercent(format)
        && std::any_of(values.begin(), values.end(), [](double value) { return std::abs(value) > MostShare; });
    // Neither seconds nor metres, where both stand on it.
    static const QRegularExpression unit(QStringLiteral("\\s*\"([^\"]*)\"$"));
    // A pattern without quoted text at its end captures nothing and gives an empty unit. So a unit
    // on one side alone is no conflict, and the known format keeps it.
    const QString one = unit.match(known).captured(1).trimmed(), other = unit.match(format).captured(1).trimmed();
    if (!one.isEmpty() && !other.isEmpty() && one != other)
        return QString(known).remove(unit);
    return known.isEmpty() || isBeyond ? format : known;
}

// A point's own format replaces that of the series outright. The reference points into the series,
// so it must not outlive it or a change of pointFormats.
const QString &Series::formatAt(int point) const
{
    const auto own = pointFormats.find(point);
    return own == pointFormats.end() ? format : own->second;
}

// Nothing is merged here, because readLabel() built the point's label on a copy of the series'
// one. What readGroup() later gives to series.labels from the group therefore doesn't show in a
// point's own label.
const Label &Series::labelAt(int point) const
{
    const auto own = pointLabels.find(point);
    return own == pointLabels.end() ? labels : own->second;
}

// Fills what this look leaves open from the outer one; what is set here wins. Open means a size of
// 0, a negative bold or italic, or an empty fragment. Rotation and isTurned aren't inherited.
TextLook TextLook::over(const TextLook &outer) const
{
    TextLook look = *this;
    if (!look.size)
        look.size = outer.size;
    if (look.bold < 0)
        look.bold = outer.bold;
    if (look.italic < 0)
        look.italic = outer.italic;
    // A new QByteArray field of TextLook has to be added to this list, or it won't be inherited.
    for (QByteArray TextLook::*each : { &TextLook::fill, &TextLook::latin, &TextLook::asian, &TextLook::line, &TextLook::effects, &TextLook::highlight,
             &TextLook::underline, &TextLook::strike, &TextLook::capitals, &TextLook::spacing, &TextLook::baseline }) {
        if ((look.*each).isEmpty())
            look.*each = outer.*each;
    }
    if (look.themeFonts.isEmpty())
        look.themeFonts = outer.themeFonts;
    return look;
}

// The bytes are copied, as raw() gives just a view. An empty val gives the fallback, so callers
// that pass one get at least one character back.
static QByteArray word(const xml::Reader &xml, const char *missing = "")
{
    const std::string_view value = xml.raw("val"_x);
    return value.empty() ? QByteArray(missing) : QByteArray(value.data(), int(value.size()));
}

// An element that is there without val means true, which is the default that the format gives its
// booleans.
static bool on(const xml::Reader &xml)
{
    return xml.boolean("val"_x, true);
}

// Stands on an spPr and sorts its children into fragments, left unparsed. A later child of a kind
// replaces an earlier one, but scene3d and sp3d are joined in body. The ground extension counts as
// a fill and takes the place of one read before it.
static Look readLook(xml::Reader &xml)
{
    Look look;
    for (xml::Children part(xml); part.next();) {
        if (isFill(xml))
            look.fill = xml.fragment();
        else if (xml.name() == "ln"_x)
            look.line = xml.fragment();
        else if (xml.name() == "effectLst"_x)
            look.effects = xml.fragment();
        else if (xml.name() == "scene3d"_x || xml.name() == "sp3d"_x)
            look.body += xml.fragment();
        else if (xml.name() == "extLst"_x && xml.fragment().contains(kGroundUri))
            look.fill = kGroundFill;
    }
    // The colon belongs to the search, so that bevelT and bevelB are found behind a namespace
    // prefix. A camera and lights without a bevel are dropped.
    if (!look.body.contains(":bevel"))
        look.body.clear(); // nothing of it would be seen
    return look;
}

// Writes over the look that it is given and leaves alone what the element doesn't mention, so
// several elements can be read into one look.
static void readRun(xml::Reader &xml, TextLook &look)
{
    // Sizes are in hundredths of a point: 1200 is 12 points. A missing sz keeps the size that was
    // there.
    look.size = int(xml.integer("sz"_x, look.size));
    // Asked with has() first, since "not bold" and "not said" differ: a missing attribute must
    // leave the value negative, or over() would no longer take it from the outer look.
    if (xml.has("b"_x))
        look.bold = xml.boolean("b"_x);
    if (xml.has("i"_x))
        look.italic = xml.boolean("i"_x);
    // These stay the words of the file, and an empty one doesn't wipe out what is known already.
    const std::pair<uint64_t, QByteArray *> words[] = { { "u"_x, &look.underline }, { "strike"_x, &look.strike }, { "cap"_x, &look.capitals },
        { "spc"_x, &look.spacing }, { "baseline"_x, &look.baseline } };
    for (const auto &[attribute, word] : words) {
        const std::string_view value = xml.raw(attribute);
        if (!value.empty())
            *word = QByteArray(value.data(), int(value.size()));
    }
    for (xml::Children part(xml); part.next();) {
        if (isFill(xml)) {
            look.fill = xml.fragment();
            continue;
        }
        switch (xml.name()) {
        case "latin"_x: look.latin = xml.fragment(); break;
        case "ea"_x: look.asian = xml.fragment(); break;
        case "ln"_x: look.line = xml.fragment(); break;
        case "effectLst"_x: look.effects = xml.fragment(); break;
        case "highlight"_x: look.highlight = xml.fragment(); break;
        }
    }
}

/// On c:txPr or c:rich. The first paragraph's defaults count for all of it.
static TextLook readText(xml::Reader &xml, QByteArray *paragraphs = nullptr)
{
    TextLook look;
    for (xml::Children part(xml); part.next();) {
        if (xml.name() == "bodyPr"_x) {
            // Angles are counted in 60000ths of a degree, so 90 degrees are 5400000.
            constexpr int64_t Quarter = 5400000;
            const std::string_view way = xml.raw("vert"_x);
            // The direction words win over rot. Without either, the fallback of two quarters lies
            // outside the range tested next, so the text counts as not turned. An explicit rot of
            // 0 lies inside it: that text is set to lie flat, which is not the same as leaving it
            // open.
            const int64_t rotation = way == "vert270" ? -Quarter : way == "vert" || way == "eaVert" ? Quarter : xml.integer("rot"_x, 2 * Quarter);
            look.isTurned = std::abs(rotation) <= Quarter;
            // The cast to int is reached only by values within a quarter turn, so a huge rot can't
            // overflow it.
            look.rotation = look.isTurned ? int(rotation) : 0;
        } else if (xml.name() == "p"_x) {
            // The copy keeps its place at the start of the paragraph, whatever taking the fragment
            // does to xml, so the children can still be walked.
            xml::Reader inside = xml;
            if (paragraphs)
                *paragraphs += xml.fragment();
            for (xml::Children child(inside); child.next();) {
                // A size is the sign that defaults were found, and later paragraphs are then
                // passed over. A paragraph without a size leaves the next one its chance, whose
                // attributes go over those read so far.
                if (inside.name() != "pPr"_x || look.size)
                    continue;
                for (xml::Children format(inside); format.next();) {
                    if (inside.name() == "defRPr"_x)
                        readRun(inside, look);
                }
            }
        }
    }
    return look;
}

// What one reference to cells or one literal list holds. numbers runs in step with words, so one
// index serves both; outer has the levels of categories beyond the first.
struct Data {
    QStringList words;
    std::vector<QStringList> outer;
    std::vector<double> numbers;
    QString format, formula;
    std::map<int, QString> pointFormats;
};

// A missing val gives Missing, and so does one that is too large. NaN fails the comparison as well
// and ends the same way.
static double number(const xml::Reader &xml)
{
    const double value = xml.number("val"_x, Missing);
    return std::abs(value) <= LargestValue ? value : Missing;
}

constexpr int LongestName = 500; ///< thousands of labels and signs may repeat it

/// data: takes the formats.
static void readPoints(xml::Reader &xml, QStringList &words, Data *data)
{
    // The list only grows: a ptCount of 5 with points 0 and 3 leaves five words, with blanks at 1,
    // 2 and 4. A point beyond the count still lengthens it, so the count needn't be right or come
    // first.
    for (xml::Children child(xml); child.next();) {
        if (xml.name() == "formatCode"_x && data) {
            data->format = xml.text();
        } else if (xml.name() == "ptCount"_x) {
            // Clamped as 64 bits before the cast, so that a negative or enormous count neither
            // wraps around nor fills the memory with empty words.
            const int count = int(std::clamp<int64_t>(xml.integer("val"_x), 0, MostPoints));
            while (words.size() < count)
                words.append(QString());
        } else if (xml.name() == "pt"_x) {
            // A point without idx gets -1 and is skipped. The same limits hold for its format and
            // its text, which keeps index within an int and the list at MostPoints words or fewer.
            const int64_t index = xml.integer("idx"_x, -1);
            if (data && xml.has("formatCode"_x) && index >= 0 && index < MostPoints)
                data->pointFormats[int(index)] = xml.string("formatCode"_x);
            for (xml::Children value(xml); value.next();) {
                if (xml.name() != "v"_x || index < 0 || index >= MostPoints)
                    continue;
                while (words.size() <= index)
                    words.append(QString());
                words[int(index)] = xml.text();
            }
        }
    }
}

/// What titles and labels show that take their words from cells.
static QByteArray wordsOfCells(xml::Reader &xml)
{
    QStringList words;
    for (xml::Children child(xml); child.next();) {
        if (xml.name() == "strCache"_x)
            readPoints(xml, words, nullptr);
    }
    // A reference may cover several cells, whose texts are put in one line.
    const QString text = words.join(QLatin1Char(' '));
    // Made to look like a paragraph from c:rich, so titles and labels can keep both kinds in the
    // same field. The text comes from cells and may hold an ampersand or a less-than sign, which
    // would break the XML unescaped.
    return text.isEmpty() ? QByteArray() : "<a:p><a:r><a:t>" + text.toHtmlEscaped().toUtf8() + "</a:t></a:r></a:p>";
}

/// On c:cat, c:val and the like.
static Data readData(xml::Reader &xml)
{
    Data data;
    for (xml::Children kind(xml); kind.next();) {
        // Literals hold their points directly, whereas references put a formula and a cache one
        // level deeper.
        if (xml.name() == "numLit"_x || xml.name() == "strLit"_x) {
            readPoints(xml, data.words, &data);
            continue;
        }
        for (xml::Children cache(xml); cache.next();) {
            if (xml.name() == "f"_x) {
                data.formula = xml.text();
            } else if (xml.name() == "numCache"_x || xml.name() == "strCache"_x) {
                readPoints(xml, data.words, &data);
            } else if (xml.name() == "multiLvlStrCache"_x) {
                // The first level is the innermost, one word for a point, and so becomes the
                // words. Those after it go outwards into outer, in the order of the file.
                int level = 0;
                for (xml::Children child(xml); child.next();) {
                    if (xml.name() != "lvl"_x)
                        continue;
                    QStringList words;
                    readPoints(xml, words, nullptr);
                    if (level++ == 0)
                        data.words = words;
                    else
                        data.outer.push_back(words);
                }
            }
        }
    }
    for (const QString &text : data.words) {
        bool good = false;
        const double value = text.toDouble(&good);
        data.numbers.push_back(good && std::abs(value) <= LargestValue ? value : Missing);
    }
    return data;
}

/// How far something was moved from the place that it chooses itself.
static void readMoved(xml::Reader &xml, double *dx, double *dy)
{
    // The offsets are shares of the chart's size, so 0.05 is a twentieth of it. They are held to
    // one full size either way, and an absent x or y leaves the caller's value alone.
    for (xml::Children manual(xml); manual.next();) {
        for (xml::Children part(xml); part.next();) {
            if (xml.name() == "x"_x)
                *dx = std::clamp(xml.number("val"_x), -1.0, 1.0);
            else if (xml.name() == "y"_x)
                *dy = std::clamp(xml.number("val"_x), -1.0, 1.0);
        }
    }
}

// Shares of the chart again, but a size can't be negative. A side that isn't given stays as it
// was.
static void readSize(xml::Reader &xml, Label *label)
{
    for (xml::Children side(xml); side.next();) {
        if (xml.name() == "w"_x)
            label->width = std::clamp(xml.number("val"_x), 0.0, 1.0);
        else if (xml.name() == "h"_x)
            label->height = std::clamp(xml.number("val"_x), 0.0, 1.0);
    }
}

// The label comes in by value and is the base that the element's children change. For a series,
// points collects the labels of single points; for a single point it is null, which ends the
// recursion after one level.
static Label readLabel(xml::Reader &xml, Label label, std::map<int, Label> *points)
{
    // In the file the labels of single points come before the settings for the whole series. The
    // readers are put aside and read at the end, when label is complete; read at once, the points
    // would miss these settings.
    std::vector<xml::Reader> own;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        case "dLbl"_x: own.push_back(xml); break;
        case "delete"_x: label.deleted = on(xml); break;
        case "numFmt"_x:
            // A format linked to the cells is left empty, even when a formatCode stands beside it.
            label.format = xml.boolean("sourceLinked"_x) ? QString() : xml.string("formatCode"_x);
            break;
        // What the element leaves open comes from the label's text so far, so a point that sets
        // only its colour keeps the size of its series.
        case "txPr"_x: label.text = readText(xml).over(label.text); break;
        case "dLblPos"_x: label.position = word(xml); break;
        case "showLegendKey"_x: label.key = on(xml); break;
        case "showVal"_x: label.value = on(xml); break;
        case "showCatName"_x: label.category = on(xml); break;
        case "showSerName"_x: label.series = on(xml); break;
        case "showPercent"_x: label.percent = on(xml); break;
        case "showBubbleSize"_x: label.bubble = on(xml); break;
        case "separator"_x: label.separator = xml.text(); break;
        case "spPr"_x: label.look = readLook(xml); break;
        case "layout"_x: readMoved(xml, &label.dx, &label.dy); break;
        case "showLeaderLines"_x: label.leaders = on(xml); break;
        case "leaderLines"_x:
            for (xml::Children part(xml); part.next();)
                label.leaderLook = readLook(xml);
            break;
        case "extLst"_x: // where all kinds but pies say it
            for (xml::Children extension(xml); extension.next();) {
                for (xml::Children part(xml); part.next();) {
                    if (xml.name() == "showLeaderLines"_x)
                        label.leaders = on(xml);
                    else if (xml.name() == "showDataLabelsRange"_x)
                        label.cell = on(xml);
                    // Shape and size lie one level further down, under different parents. Going
                    // through the children of whatever is there finds both without asking for the
                    // parents' names.
                    for (xml::Children form(xml); form.next();) {
                        if (xml.name() == "prstGeom"_x)
                            label.form = QByteArray(xml.raw("prst"_x).data(), int(xml.raw("prst"_x).size()));
                        if (xml.name() == "manualLayout"_x)
                            readSize(xml, &label);
                    }
                }
            }
            break;
        case "tx"_x:
            // Cells give words alone and leave the look of the text as it is; rich text brings
            // both.
            for (xml::Children words(xml); words.next();) {
                if (xml.name() == "strRef"_x)
                    label.paragraphs = wordsOfCells(xml);
                else
                    label.text = readText(xml, &label.paragraphs).over(label.text);
            }
            break;
        }
    }
    for (xml::Reader &point : own) {
        int index = -1;
        // The number of the point is looked up on a copy, because readLabel() has to start on the
        // dLbl itself and pays no heed to idx.
        xml::Reader ahead = point;
        for (xml::Children child(ahead); child.next();) {
            if (ahead.name() == "idx"_x)
                index = int(ahead.integer("val"_x, -1));
        }
        if (points && index >= 0)
            (*points)[index] = readLabel(point, label, nullptr);
    }
    return label;
}

// The size is held between 2 and 72 points, the range of the format; a size element without val
// counts as 7.
static Marker readMarker(xml::Reader &xml)
{
    Marker marker;
    for (xml::Children part(xml); part.next();) {
        if (xml.name() == "symbol"_x)
            marker.form = word(xml);
        else if (xml.name() == "size"_x)
            marker.size = int(std::clamp<int64_t>(xml.integer("val"_x, 7), 2, 72));
        else if (xml.name() == "spPr"_x)
            marker.look = readLook(xml);
    }
    return marker;
}

// An unknown pictureFormat means stretching. The lower bound of the unit keeps it above zero, so a
// unit of 0 becomes 1e-9 and can still be divided by.
static PictureOptions readPictureOptions(xml::Reader &xml)
{
    PictureOptions options;
    for (xml::Children part(xml); part.next();) {
        if (xml.name() == "pictureFormat"_x)
            options.form = word(xml) == "stackScale" ? PictureOptions::StackUnits : word(xml) == "stack" ? PictureOptions::Stack : PictureOptions::Stretch;
        else if (xml.name() == "pictureStackUnit"_x)
            options.unit = std::clamp(xml.number("val"_x, 1), 1e-9, LargestValue);
    }
    return options;
}

/// They lie some levels deep.
static void readExtensions(xml::Reader &xml, Series &series)
{
    // Goes down through unknown elements until it meets a fill or a cache of label texts, which
    // are taken without looking at their parents. With several fills the last one read stays.
    for (xml::Children child(xml); child.next();) {
        if (isFill(xml))
            series.invertedFill = xml.fragment();
        else if (xml.name() == "dlblRangeCache"_x)
            readPoints(xml, series.cellLabels, nullptr);
        else
            readExtensions(xml, series);
    }
}

static Trendline readTrendline(xml::Reader &xml)
{
    Trendline line;
    for (xml::Children part(xml); part.next();) {
        switch (xml.name()) {
        case "name"_x: line.name = xml.text().left(LongestName); break;
        case "trendlineType"_x: line.type = word(xml, "linear"); break;
        // Polynomials run from the second to the sixth degree, so an order of 1 becomes 2 and one
        // of 9 becomes 6.
        case "order"_x: line.order = int(std::clamp<int64_t>(xml.integer("val"_x, 2), 2, 6)); break;
        case "period"_x: line.period = int(std::clamp<int64_t>(xml.integer("val"_x, 2), 2, 255)); break;
        case "forward"_x: line.forward = std::clamp(xml.number("val"_x), 0.0, 1e6); break;
        case "backward"_x: line.backward = std::clamp(xml.number("val"_x), 0.0, 1e6); break;
        // An intercept that can't be used is Missing and not 0, since 0 is a real intercept that
        // pins the line to the origin.
        case "intercept"_x: line.intercept = number(xml); break;
        case "dispRSqr"_x: line.showsRSquared = on(xml); break;
        case "dispEq"_x: line.showsEquation = on(xml); break;
        case "spPr"_x: line.look = readLook(xml); break;
        case "trendlineLbl"_x:
            for (xml::Children label(xml); label.next();) {
                switch (xml.name()) {
                case "numFmt"_x: line.format = xml.boolean("sourceLinked"_x) ? QString() : xml.string("formatCode"_x); break;
                case "txPr"_x: line.text = readText(xml); break;
                case "spPr"_x: line.labelLook = readLook(xml); break;
                case "tx"_x:
                    // The rich text's own look goes over one that was read before it, while its
                    // paragraphs are kept as they are.
                    for (xml::Children rich(xml); rich.next();)
                        line.text = readText(xml, &line.paragraphs).over(line.text);
                    break;
                case "layout"_x: readMoved(xml, &line.dx, &line.dy); break;
                }
            }
            break;
        }
    }
    return line;
}

// A fixed amount goes to value, where a negative one becomes 0. Amounts for single points go to
// plus and minus, which are separate lists and may differ in length.
static ErrorBars readErrorBars(xml::Reader &xml)
{
    ErrorBars bars;
    for (xml::Children part(xml); part.next();) {
        switch (xml.name()) {
        case "errDir"_x: bars.alongX = word(xml) == "x"; break;
        case "errBarType"_x: bars.side = word(xml, "both"); break;
        case "errValType"_x: bars.kind = word(xml, "fixedVal"); break;
        // The file says when caps are missing, hasCaps when they are there, hence the negation.
        case "noEndCap"_x: bars.hasCaps = !on(xml); break;
        case "val"_x: bars.value = std::clamp(xml.number("val"_x), 0.0, LargestValue); break;
        case "plus"_x: bars.plus = readData(xml).numbers; break;
        case "minus"_x: bars.minus = readData(xml).numbers; break;
        case "spPr"_x: bars.look = readLook(xml); break;
        }
    }
    return bars;
}

static Series readSeries(xml::Reader &xml)
{
    Series series;
    // Marks a series without idx, which read() must be able to tell from one that says 0.
    series.index = -1;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        case "order"_x: series.order = int(std::clamp<int64_t>(xml.integer("val"_x), 0, 10000)); break;
        case "trendline"_x:
            if (series.trendlines.size() < 100)
                series.trendlines.push_back(readTrendline(xml));
            break;
        case "errBars"_x:
            // Two are enough for one along x and one along y.
            if (series.errorBars.size() < 2)
                series.errorBars.push_back(readErrorBars(xml));
            break;
        // The bounds lie one step outside the valid range on both sides. A number that is too
        // large thus stays recognisable to read(), instead of turning into the largest valid one
        // and perhaps that of another series.
        case "idx"_x: series.index = int(std::clamp<int64_t>(xml.integer("val"_x, -1), -1, MostSeriesNumber + 1)); break;
        case "tx"_x: {
            // A name is either written out in v or taken from a reference, whose cached cells are
            // joined by spaces and cut to LongestName.
            QStringList words;
            for (xml::Children part(xml); part.next();) {
                if (xml.name() == "v"_x) {
                    words.append(xml.text());
                    continue; // it is read to its end, and what follows isn't inside it
                }
                for (xml::Children cache(xml); cache.next();) {
                    if (xml.name() == "strCache"_x)
                        readPoints(xml, words, nullptr);
                    else if (xml.name() == "f"_x)
                        series.from.name = xml.text();
                }
            }
            series.name = words.join(QLatin1Char(' ')).left(LongestName);
            break;
        }
        case "spPr"_x: series.look = readLook(xml); break;
        case "marker"_x: series.marker = readMarker(xml); break;
        case "invertIfNegative"_x: series.inverts = on(xml); break;
        case "shape"_x: series.solid = word(xml); break;
        case "pictureOptions"_x: series.pictures = readPictureOptions(xml); break;
        case "extLst"_x: readExtensions(xml, series); break;
        case "dPt"_x: {
            Point point;
            // A slice without its own explosion moves out as far as its series. This needs the
            // series' explosion to be read before its dPt elements, which is their order in the
            // format.
            point.explosion = series.explosion;
            int index = -1;
            for (xml::Children part(xml); part.next();) {
                if (xml.name() == "idx"_x)
                    index = int(xml.integer("val"_x, -1));
                else if (xml.name() == "spPr"_x)
                    point.look = readLook(xml);
                else if (xml.name() == "marker"_x)
                    point.marker = readMarker(xml);
                else if (xml.name() == "invertIfNegative"_x)
                    point.inverts = on(xml);
                else if (xml.name() == "explosion"_x)
                    point.explosion = int(std::clamp<int64_t>(xml.integer("val"_x), 0, 400));
            }
            series.points[index] = point;
            break;
        }
        // A share of the radius in percent, so 400 at most moves a slice out by four radii.
        case "explosion"_x: series.explosion = int(std::clamp<int64_t>(xml.integer("val"_x), 0, 400)); break;
        case "smooth"_x: series.smooth = on(xml); break;
        case "bubble3D"_x: series.bulges = on(xml); break;
        case "dLbls"_x: series.labels = readLabel(xml, {}, &series.pointLabels); break;
        case "cat"_x: {
            const Data data = readData(xml);
            series.categories = data.words;
            series.outerLevels = data.outer;
            series.categoryFormat = data.format;
            series.from.categories = data.formula;
            break;
        }
        case "val"_x:
        case "yVal"_x: {
            const Data data = readData(xml);
            series.values = data.numbers;
            series.format = data.format;
            series.pointFormats = data.pointFormats;
            series.from.values = data.formula;
            break;
        }
        // Kept both as numbers and as words: x values that are text give Missing in x, but can
        // still be shown as categories.
        case "xVal"_x: {
            const Data data = readData(xml);
            series.x = data.numbers;
            series.categories = data.words;
            series.categoryFormat = data.format;
            series.from.categories = data.formula;
            break;
        }
        case "bubbleSize"_x: {
            const Data data = readData(xml);
            series.sizes = data.numbers;
            series.from.sizes = data.formula;
            break;
        }
        }
    }
    return series;
}

// The element's presence switches the lines on, even when it is empty; the look is optional. Up
// and down bars are read the same way.
static ExtraLines readLines(xml::Reader &xml)
{
    ExtraLines lines;
    lines.present = true;
    for (xml::Children part(xml); part.next();) {
        if (xml.name() == "spPr"_x)
            lines.look = readLook(xml);
    }
    return lines;
}

static std::map<int, Look> readSteps(xml::Reader &xml)
{
    // Kept by the idx of the band, so a band that repeats a number replaces the earlier one.
    std::map<int, Look> steps;
    for (xml::Children each(xml); each.next();) {
        int index = -1;
        Look look;
        for (xml::Children child(xml); child.next();) {
            if (xml.name() == "idx"_x)
                index = int(number(xml));
            else if (xml.name() == "spPr"_x)
                look = readLook(xml);
        }
        steps[index] = look;
    }
    return steps;
}

// Works on any child of the plot area. An element that is no known chart type returns at once with
// the kind that Group starts with, and readPlot() drops groups whose kind is None.
static Group readGroup(xml::Reader &xml)
{
    Group group;
    switch (xml.name()) {
    case "barChart"_x:
    case "bar3DChart"_x: group.kind = Group::Bars, group.deep = xml.name() == "bar3DChart"_x; break;
    case "lineChart"_x:
    case "line3DChart"_x: group.kind = Group::Lines, group.deep = xml.name() == "line3DChart"_x; break;
    case "areaChart"_x:
    case "area3DChart"_x:
    case "surfaceChart"_x:
    case "surface3DChart"_x:
        // Surfaces are treated as areas that lie one behind the other. surfaceChart is spanned but
        // not deep, surface3DChart is both, and area3DChart is deep but not spanned.
        group.kind = Group::Areas, group.oneBehindOther = xml.name() != "areaChart"_x;
        group.deep = xml.name() == "area3DChart"_x || xml.name() == "surface3DChart"_x;
        group.spanned = xml.name() == "surface3DChart"_x || xml.name() == "surfaceChart"_x;
        break;
    case "pieChart"_x:
    case "pie3DChart"_x:
    case "ofPieChart"_x:
        group.kind = Group::Pie, group.deep = xml.name() == "pie3DChart"_x;
        // The letter tells what the second plot is: p for a pie, b for a bar, 0 for none. An
        // ofPieType read later may still change it.
        group.second = xml.name() == "ofPieChart"_x ? 'p' : 0;
        break;
    // Half of the size unless a holeSize follows, which is then held between 10 and 90.
    case "doughnutChart"_x: group.kind = Group::Pie, group.hole = 50; break;
    case "scatterChart"_x: group.kind = Group::Scatter; break;
    case "bubbleChart"_x: group.kind = Group::Bubbles; break;
    case "radarChart"_x: group.kind = Group::Radar; break;
    case "stockChart"_x: group.kind = Group::Stock; break;
    default: return group;
    }
    // Defaults of the whole group. They are gathered first and handed out after the loop, since
    // they may stand behind the series that need them.
    Label labels;
    QByteArray solid;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        case "shape"_x: solid = word(xml); break;
        case "barDir"_x: group.horizontal = word(xml) == "bar"; break;
        case "grouping"_x:
            // Stacking to 100% is stacking too, so percent implies stacked and code that asks for
            // stacked covers both.
            group.percent = word(xml) == "percentStacked";
            group.stacked = group.percent || word(xml) == "stacked";
            // Added with an or, because the kinds of areas have set this above and a grouping
            // mustn't take it back. Among bars only deep ones with the standard grouping stand
            // behind each other.
            group.oneBehindOther |= group.kind == Group::Bars && group.deep && word(xml) == "standard";
            break;
        case "varyColors"_x: group.varied = on(xml); break;
        case "wireframe"_x: group.wires = on(xml); break;
        case "bandFmts"_x: group.steps = readSteps(xml); break;
        case "ser"_x:
            if (group.series.size() < 255)
                group.series.push_back(readSeries(xml));
            break;
        case "dLbls"_x: labels = readLabel(xml, {}, nullptr); break;
        case "gapWidth"_x: group.gap = int(std::clamp<int64_t>(xml.integer("val"_x, 150), 0, 500)); break;
        case "gapDepth"_x: group.gapDepth = int(std::clamp<int64_t>(xml.integer("val"_x, 150), 0, 500)); break;
        case "overlap"_x: group.overlap = int(std::clamp<int64_t>(xml.integer("val"_x), -100, 100)); break;
        case "ofPieType"_x: group.second = word(xml) == "bar" ? 'b' : 'p'; break;
        case "splitType"_x: group.split = word(xml, "auto"); break;
        case "splitPos"_x: group.splitAt = xml.number("val"_x); break;
        case "custSplit"_x:
            for (xml::Children point(xml); point.next();)
                group.splitPoints.push_back(int(xml.integer("val"_x, -1)));
            break;
        case "secondPieSize"_x: group.secondSize = int(std::clamp<int64_t>(xml.integer("val"_x, 75), 5, 200)); break;
        case "holeSize"_x: group.hole = int(std::clamp<int64_t>(xml.integer("val"_x, 50), 10, 90)); break;
        // Whole turns are dropped: 450 degrees become 90.
        case "firstSliceAng"_x: group.firstAngle = int(xml.integer("val"_x) % 360); break;
        case "bubbleScale"_x: group.bubbleScale = int(std::clamp<int64_t>(xml.integer("val"_x, 100), 0, 300)); break;
        case "sizeRepresents"_x: group.sizeIsWidth = word(xml) == "w"; break;
        case "marker"_x: group.markers = on(xml); break;
        // The style's word isn't looked at; that the element is there turns the markers on.
        case "scatterStyle"_x: group.markers = true; break;
        case "radarStyle"_x:
            // Both flags are set from the same word, so the standard style clears both and leaves
            // plain lines.
            group.filled = word(xml) == "filled";
            group.markers = word(xml) == "marker";
            break;
        case "axId"_x: group.axes.push_back(xml.integer("val"_x)); break;
        case "dropLines"_x: group.dropLines = readLines(xml); break;
        case "hiLowLines"_x: group.highLowLines = readLines(xml); break;
        case "serLines"_x: group.seriesLines = readLines(xml); break;
        case "upDownBars"_x:
            for (xml::Children part(xml); part.next();) {
                if (xml.name() == "gapWidth"_x)
                    group.upDownGap = int(std::clamp<int64_t>(xml.integer("val"_x, 150), 0, 500));
                else if (xml.name() == "upBars"_x)
                    group.upBars = readLines(xml);
                else if (xml.name() == "downBars"_x)
                    group.downBars = readLines(xml);
            }
            break;
        }
    }
    // Files keep the order beside the series, not in their sequence.
    std::stable_sort(group.series.begin(), group.series.end(), [](const Series &a, const Series &b) { return a.order < b.order; });
    for (Series &series : group.series) {
        // The group's labels are for series that show nothing of their own. A deleted label is a
        // decision as well and mustn't come back this way.
        if (!series.labels.any() && !series.labels.deleted)
            series.labels = labels;
        if (series.solid.isEmpty())
            series.solid = solid;
        // Only pies keep the percentages of their labels.
        if (group.kind == Group::Pie)
            continue;
        series.labels.percent = false; // left over from slices
        for (auto &[point, label] : series.pointLabels)
            label.percent = false;
    }
    return group;
}

// Reads a place where readMoved() reads an offset: x and y count only in edge mode. xMode decides
// for both and has to be read before them, as it is in the format's order. Width and height don't
// depend on it, and callers without a size pass null.
static void readPlace(xml::Reader &xml, double *x, double *y, double *width = nullptr, double *height = nullptr)
{
    bool isWhole = false; // others shift the usual place
    for (xml::Children manual(xml); manual.next();) {
        for (xml::Children part(xml); part.next();) {
            if (xml.name() == "xMode"_x)
                isWhole = word(xml) == "edge";
            else if (xml.name() == "x"_x && isWhole)
                *x = std::clamp(xml.number("val"_x), -1.0, 1.0);
            else if (xml.name() == "y"_x && isWhole)
                *y = std::clamp(xml.number("val"_x), -1.0, 1.0);
            else if (xml.name() == "w"_x && width)
                *width = std::clamp(xml.number("val"_x), 0.0, 1.0);
            else if (xml.name() == "h"_x && height)
                *height = std::clamp(xml.number("val"_x), 0.0, 1.0);
        }
    }
}

// Present as soon as the element exists, so a title without words of its own can be told from no
// title. Also used for the label of an axis' display unit.
static Title readTitle(xml::Reader &xml)
{
    Title title;
    title.present = true;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        case "tx"_x:
            for (xml::Children rich(xml); rich.next();) {
                if (xml.name() == "rich"_x)
                    title.text = readText(xml, &title.paragraphs);
                else if (xml.name() == "strRef"_x)
                    title.paragraphs = wordsOfCells(xml);
            }
            break;
        case "txPr"_x: title.text = readText(xml); break;
        case "spPr"_x: title.look = readLook(xml); break;
        case "overlay"_x: title.overlay = on(xml); break;
        case "layout"_x: readPlace(xml, &title.x, &title.y); break;
        }
    }
    return title;
}

// Days stand for a missing or unknown word as well.
static TimeUnit timeUnit(xml::Reader &xml)
{
    const QByteArray name = word(xml);
    return name == "years" ? TimeUnit::Years : name == "months" ? TimeUnit::Months : TimeUnit::Days;
}

// Category and series axes are neither isValue nor isDate. Axes refer to each other by id through
// crossed, and groups name theirs with the same ids, so no reading order is needed between them.
static Axis readAxis(xml::Reader &xml)
{
    Axis axis;
    axis.isValue = xml.name() == "valAx"_x;
    axis.isDate = xml.name() == "dateAx"_x;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        case "axId"_x: axis.id = xml.integer("val"_x); break;
        case "crossAx"_x: axis.crossed = xml.integer("val"_x); break;
        case "scaling"_x:
            for (xml::Children part(xml); part.next();) {
                switch (xml.name()) {
                case "orientation"_x: axis.reversed = word(xml) == "maxMin"; break;
                case "min"_x: axis.min = number(xml); break;
                case "max"_x: axis.max = number(xml); break;
                // A base of 1 has the logarithm 0, by which nothing can be divided; the lower
                // bound of 2 keeps clear of it.
                case "logBase"_x: axis.logBase = std::clamp(xml.number("val"_x, 10), 2.0, 1000.0); break;
                }
            }
            break;
        case "delete"_x: axis.deleted = on(xml); break;
        // The first letter tells the sides apart: l, r, t and b. The fallback makes sure that
        // there is a letter to take.
        case "axPos"_x: axis.side = word(xml, "b")[0]; break;
        case "majorGridlines"_x:
            axis.gridlines = true;
            for (xml::Children look(xml); look.next();)
                axis.gridLook = readLook(xml);
            break;
        case "minorGridlines"_x:
            axis.minorGridlines = true;
            for (xml::Children look(xml); look.next();)
                axis.minorGridLook = readLook(xml);
            break;
        case "minorTickMark"_x: axis.minorTicks = word(xml, "cross"); break;
        case "minorUnit"_x: axis.minor = number(xml); break;
        case "dispUnits"_x:
            for (xml::Children unit(xml); unit.next();) {
                if (xml.name() == "custUnit"_x) {
                    axis.displayUnit = xml.number("val"_x, 1);
                } else if (xml.name() == "builtInUnit"_x) {
                    // Goes in step with the units below: thousands is the second name and 1e3 the
                    // second unit. Both lists need the same length, and a name that isn't found
                    // leaves displayUnit as it was.
                    static constexpr const char *names[] = { "hundreds", "thousands", "tenThousands", "hundredThousands", "millions",
                        "tenMillions", "hundredMillions", "billions", "trillions" };
                    static constexpr double units[] = { 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e12 };
                    for (size_t i = 0; i < std::size(names); ++i)
                        axis.displayUnit = word(xml) == names[i] ? units[i] : axis.displayUnit;
                    axis.unitName = word(xml);
                } else if (xml.name() == "dispUnitsLbl"_x) {
                    axis.unitLabel = readTitle(xml);
                }
            }
            // Written as a negation so that NaN is caught along with zero and negative units;
            // values are meant to be divided by it.
            if (!(axis.displayUnit > 0))
                axis.displayUnit = 1;
            break;
        case "title"_x: axis.title = readTitle(xml); break;
        case "numFmt"_x:
            // Unlike with labels, the code is kept even if it is linked to the cells, and
            // sourceFormat remembers the link.
            axis.format = xml.string("formatCode"_x);
            axis.sourceFormat = xml.boolean("sourceLinked"_x);
            break;
        case "majorTickMark"_x: axis.ticks = word(xml, "cross"); break;
        case "tickLblPos"_x: axis.labels = word(xml, "nextTo"); break;
        case "tickMarkSkip"_x: axis.tickSkip = int(std::clamp<int64_t>(xml.integer("val"_x, 1), 1, MostPoints)); break;
        case "lblOffset"_x: axis.labelOffset = int(std::clamp<int64_t>(xml.integer("val"_x, 100), 0, 1000)); break;
        // Zero is allowed here, unlike for tickSkip, and is also what a missing val gives.
        case "tickLblSkip"_x: axis.labelSkip = int(std::clamp<int64_t>(xml.integer("val"_x), 0, MostPoints)); break;
        case "spPr"_x: axis.look = readLook(xml); break;
        case "txPr"_x: axis.text = readText(xml); break;
        case "crosses"_x: axis.crosses = word(xml, "autoZero"); break;
        case "crossesAt"_x: axis.crossesAt = number(xml); break;
        // Everything but midCat puts the crossing between the ticks, a missing val included.
        case "crossBetween"_x: axis.betweenTicks = word(xml) != "midCat"; break;
        case "majorUnit"_x: axis.major = number(xml); break;
        case "baseTimeUnit"_x: axis.baseUnit = timeUnit(xml); break;
        case "majorTimeUnit"_x: axis.majorUnit = timeUnit(xml); break;
        case "minorTimeUnit"_x: axis.minorUnit = timeUnit(xml); break;
        }
    }
    return axis;
}

static void readPlot(xml::Reader &xml, Source &chart)
{
    constexpr size_t Most = 64; // of axes and of groups: each is held against all others
    // Counts the groups of a known kind, even those that are dropped for having no series. The
    // number is therefore no index into chart.groups: after an empty bar group, a line group has
    // number 1 but stands at place 0.
    int groups = 0;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        case "layout"_x:
            for (xml::Children manual(xml); manual.next();) {
                for (xml::Children part(xml); part.next();) {
                    switch (xml.name()) {
                    case "layoutTarget"_x: chart.inner = word(xml) == "inner"; break;
                    // Without a usable number these become Missing, and unlike the places of
                    // titles they aren't clamped.
                    case "x"_x: chart.x = number(xml); break;
                    case "y"_x: chart.y = number(xml); break;
                    case "w"_x: chart.width = number(xml); break;
                    case "h"_x: chart.height = number(xml); break;
                    }
                }
            }
            break;
        case "valAx"_x:
        case "catAx"_x:
        case "dateAx"_x:
        case "serAx"_x:
            if (chart.axes.size() < Most)
                chart.axes.push_back(readAxis(xml));
            break;
        case "spPr"_x: chart.plotLook = readLook(xml); break;
        case "dTable"_x:
            chart.table.present = true;
            for (xml::Children part(xml); part.next();) {
                switch (xml.name()) {
                case "showHorzBorder"_x: chart.table.horizontal = on(xml); break;
                case "showVertBorder"_x: chart.table.vertical = on(xml); break;
                case "showOutline"_x: chart.table.outline = on(xml); break;
                case "showKeys"_x: chart.table.keys = on(xml); break;
                case "txPr"_x: chart.table.text = readText(xml); break;
                case "spPr"_x: chart.table.look = readLook(xml); break;
                }
            }
            break;
        // Whatever isn't named above is tried as a group, and readGroup() tells whether it is one.
        default: {
            // Leaves the switch and not the loop, so the axes that follow the groups in the file
            // are still read.
            if (chart.groups.size() >= Most)
                break;
            Group group = readGroup(xml);
            group.number = groups;
            groups += group.kind != Group::None;
            if (group.kind != Group::None && !group.series.empty())
                chart.groups.push_back(std::move(group));
        }
        }
    }
}

static void readLegend(xml::Reader &xml, Legend &legend)
{
    legend.present = true;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        // The corner "tr" has to be caught first, as its first letter would put the legend on top.
        case "legendPos"_x: legend.side = word(xml, "r") == "tr" ? 'r' : word(xml, "r")[0]; break;
        case "overlay"_x: legend.overlay = on(xml); break;
        case "layout"_x: readPlace(xml, &legend.x, &legend.y, &legend.width, &legend.height); break;
        case "txPr"_x: legend.text = readText(xml); break;
        case "spPr"_x: legend.look = readLook(xml); break;
        case "legendEntry"_x: {
            // Used as soon as delete or txPr is met, so idx has to come first within the entry, as
            // it does in the format.
            int index = -1;
            for (xml::Children part(xml); part.next();) {
                if (xml.name() == "idx"_x)
                    index = int(xml.integer("val"_x, -1));
                else if (xml.name() == "delete"_x && on(xml))
                    legend.hidden.push_back(index);
                else if (xml.name() == "txPr"_x)
                    legend.texts[index] = readText(xml);
            }
            break;
        }
        }
    }
}

// Starts from a fresh look, so what the run doesn't say stays open for over().
TextLook readRunLook(xml::Reader &xml)
{
    TextLook look;
    readRun(xml, look);
    return look;
}

// Paragraphs become lines, and a break within one starts a new line too. Names of runs aren't
// checked, so the text of a field counts like that of a run. XML that can't be read gives an empty
// string.
QString plainText(const QByteArray &paragraphs)
{
    QStringList lines;
    // The fragments may be several paragraphs in a row and use the prefix a without declaring it.
    // The wrapper gives them the one root and the namespace that a reader needs.
    xml::Reader xml("<p xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\">" + paragraphs + "</p>");
    if (!xml.readRoot())
        return {};
    for (xml::Children paragraph(xml); paragraph.next();) {
        QString line;
        for (xml::Children run(xml); run.next();) {
            if (xml.name() == "br"_x)
                line += QLatin1Char('\n');
            for (xml::Children text(xml); text.next();) {
                if (xml.name() == "t"_x)
                    line += xml.text();
            }
        }
        lines.append(line);
    }
    return lines.join(QLatin1Char('\n'));
}

// A part that can't be read gives a Source as it was constructed, not an error. Elements are taken
// in whatever order they come, and what needs them all is done after the loop.
Source read(const QByteArray &part)
{
    constexpr int64_t Most = 3000000;
    Budget budget(Most);
    // Has a name so that it lives until read() returns; an unnamed object would be gone at the end
    // of its own line.
    const Budget::Use measured(&budget);
    Source chart;
    // Kept aside until the groups are known, as the view's turn is also the first angle of deep
    // pies.
    int turned = 0;
    xml::Reader xml(part);
    if (!xml.readRoot())
        return chart;
    for (xml::Children child(xml); child.next();) {
        switch (xml.name()) {
        // Only the last two digits count, so 102 is the same style as 2.
        case "style"_x: chart.style = int(xml.integer("val"_x, 2)) % 100; break;
        case "spPr"_x: chart.look = readLook(xml); break;
        case "txPr"_x: chart.text = readText(xml); break;
        case "roundedCorners"_x: chart.hasRoundCorners = on(xml); break;
        case "chart"_x:
            for (xml::Children inner(xml); inner.next();) {
                switch (xml.name()) {
                case "view3D"_x:
                    for (xml::Children part(xml); part.next();) {
                        if (xml.name() == "rotY"_x)
                            chart.turn = turned = int(xml.integer("val"_x) % 360);
                        else if (xml.name() == "rotX"_x)
                            chart.tilt = int(std::clamp<int64_t>(xml.integer("val"_x, 15), -90, 90));
                        else if (xml.name() == "depthPercent"_x)
                            chart.depth = int(std::clamp<int64_t>(xml.integer("val"_x, 100), 20, 2000));
                    }
                    break;
                case "title"_x: chart.title = readTitle(xml); break;
                case "autoTitleDeleted"_x: chart.titleDeleted = on(xml); break;
                case "plotArea"_x: readPlot(xml, chart); break;
                case "legend"_x: readLegend(xml, chart.legend); break;
                case "dispBlanksAs"_x:
                    // Both flags are set each time: "span" bridges blanks, "gap" clears both
                    // flags, and a missing val counts as zero.
                    chart.blanksAreZero = word(xml, "zero") == "zero";
                    chart.blanksAreBridged = word(xml) == "span";
                    break;
                }
            }
            break;
        }
    }
    std::set<int> numbers;
    for (Group &group : chart.groups) {
        // A deep pie is turned by the view and not by firstSliceAng, whose value is replaced here,
        // with 0 if there is no rotY.
        if (group.deep && group.kind == Group::Pie)
            group.firstAngle = turned;
        for (Series &series : group.series) {
            // Stays true only as long as each index is in range and new across all groups;
            // insert() reports a repeated one. Two series with index 3 are enough to clear it for
            // the whole chart.
            chart.isNumbered &= series.index >= 0 && series.index <= MostSeriesNumber && numbers.insert(series.index).second;
            // Has to follow the check, which needs the -1 of a missing number. From here on an
            // index can be counted from zero, as shownName() does.
            series.index = std::max(0, series.index);
        }
    }
    return chart;
}

}
