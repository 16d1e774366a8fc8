/*
 * Builds charts as markup in byte strings, reads them into a Source and checks what comes out,
 * either the Layout with its places in a frame or the Scene with its items and texts. Small
 * helpers nest: the points of a series go into a group, and the group into a chart with two axes.
 * Tests then change that markup by replacing text, so they depend on how the helpers spell it; a
 * replacement that finds nothing changes nothing and raises no error. Some tests start from a new
 * chart with its workbook instead, and some paint the scene into an image and count its pixels.
 */
#include "core/chart/chart_scene.h"

#include "core/chart/chart_edit.h"
#include "core/chart/chart_layout.h"
#include "core/chart/chart_painter.h"
#include "core/chart/solid.h"
#include "core/drawing/document_for_tests.h"
#include "core/paint/ink.h"
#include "core/paint/page_device.h"

#include <gtest/gtest.h>

#include <QPainter>

using namespace chart;

// Gives one child of a series, such as its categories or values, with the cache in a wrapper that
// is neither a string nor a number reference. An empty value still becomes a point, with an index
// and empty text, and counts in the number of points. So 4, nothing, 6 gives three points, with
// indexes 0 to 2.
static QByteArray points(const char *kind, const char *cache, std::initializer_list<const char *> values)
{
    QByteArray text = QByteArray("<c:") + kind + "><c:x><c:" + cache + "><c:ptCount val=\"" + QByteArray::number(int(values.size())) + "\"/>";
    int index = 0;
    for (const char *value : values)
        text += "<c:pt idx=\"" + QByteArray::number(index++) + "\"><c:v>" + value + "</c:v></c:pt>";
    return text + "</c:" + cache + "></c:x></c:" + kind + ">";
}

// Puts a group into a chart whose category axis has id 1 at the bottom and whose value axis has id
// 2 at the left, each crossing the other. A group that needs axes has to name these ids. What is
// passed as the second argument stands between the group and the two axes, so an axis given there
// comes ahead of the usual one with the same id.
static QByteArray chartOf(const QByteArray &group, const QByteArray &after = {})
{
    return "<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\" "
           "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\"><c:chart><c:autoTitleDeleted val=\"1\"/><c:plotArea>"
        + group + after
        + "<c:catAx><c:axId val=\"1\"/><c:delete val=\"0\"/><c:axPos val=\"b\"/><c:crossAx val=\"2\"/></c:catAx>"
          "<c:valAx><c:axId val=\"2\"/><c:delete val=\"0\"/><c:axPos val=\"l\"/><c:crossAx val=\"1\"/></c:valAx>"
          "</c:plotArea></c:chart></c:chartSpace>";
}

// Makes a group of two equal series with three categories, so three values give six bars, and a
// pile is twice as high as its value: 6 becomes 12. A replacement in the result changes both
// series, as they have the same text.
static QByteArray barsOf(std::initializer_list<const char *> values, const char *grouping = "clustered")
{
    // Both copies have the index 0. A test that must tell the series apart by it has to change the
    // second one first.
    const QByteArray series = "<c:ser><c:idx val=\"0\"/>" + points("cat", "strCache", { "North", "South", "West" })
        + points("val", "numCache", values) + "</c:ser>";
    return QByteArray("<c:barChart><c:barDir val=\"col\"/><c:grouping val=\"") + grouping + "\"/>" + series + series
        + "<c:gapWidth val=\"100\"/><c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>";
}

// Each ended the program as soon as its slide was seen: a pyramid without height has no sides, and among so large numbers 0.4 more is no more.
TEST(ChartScene, showsAnyAmounts)
{
    // The text ends with the tag that it replaces, so the shape is added ahead of the gap width
    // and the gap width stays.
    const char *const shape = "<c:shape val=\"pyramid\"/><c:gapWidth";
    // Renaming the word alone changes the opening and the closing tag together. The value 0 in the
    // middle is the pyramid without height.
    const QByteArray piled = barsOf({ "4", "0", "6" }, "stacked").replace("barChart", "bar3DChart").replace("<c:gapWidth", shape);
    // Near 1e17 neighbouring doubles are 16 apart, so the second value is the very next number
    // after the first. A step smaller than half of that, added to 1e17, gives 1e17 again, and a
    // loop that counts up with it would never end.
    const QByteArray codes = chartOf(barsOf({ "100000000000000000", "100000000000000016", "100000000000000000" }));
    // The third chart adds a scale whose highest and lowest value are both 1e20, so it has no
    // extent to divide by. Just the value axis stands at the left, so the replacement leaves the
    // category axis alone. It works on a copy, because replacing changes the array in place.
    for (const QByteArray &chart : { chartOf(piled), codes, QByteArray(codes).replace("<c:axPos val=\"l\"/>", "<c:scaling><c:max val=\"1e20\"/><c:min val=\"1e20\"/></c:scaling><c:axPos val=\"l\"/>") }) {
        const Scene scene = makeScene(read(chart), { 8000, 6000 });
        const auto isBar = [](const SceneItem &item) { return item.of.part == Part::Series; };
        // One item of a series is enough here; the rest of the test is that making the scene comes
        // to an end.
        EXPECT_TRUE(std::any_of(scene.items.begin(), scene.items.end(), isBar)) << chart.constData();
    }
}

// Three columns have two gaps, and two series give two lines in each gap, so four lines are
// expected. The middle column is empty: both lines of the first gap go down to it and both of the
// second gap come up again.
TEST(ChartScene, linesLeadFromEachColumnOfAPileToTheNext)
{
    // Asks for series lines whatever the grouping is and returns their path, or an empty path when
    // the scene has no such item. The scene ends with the call, so the path is handed out by
    // value.
    const auto linesOf = [](const char *grouping) {
        const QByteArray chart = chartOf(barsOf({ "4", "", "6" }, grouping).replace("<c:gapWidth", "<c:serLines/><c:gapWidth"));
        const Scene scene = makeScene(read(chart), { 8000, 6000 });
        const auto lines = std::find_if(scene.items.begin(), scene.items.end(), [](const SceneItem &item) { return item.of.part == Part::SeriesLines; });
        return lines == scene.items.end() ? QPainterPath() : lines->path;
    };
    // Columns side by side form no pile, so the request for lines has no effect.
    EXPECT_TRUE(linesOf("clustered").isEmpty());
    const QPainterPath path = linesOf("stacked");
    // Starts at the second element, since each one is compared with the element before it, which
    // for a line is its starting point. In the scene y grows downwards, so a larger y means that
    // the line falls.
    int lines = 0, falling = 0;
    for (int i = 1; i < path.elementCount(); ++i) {
        lines += path.elementAt(i).isLineTo();
        falling += path.elementAt(i).isLineTo() && path.elementAt(i).y > path.elementAt(i - 1).y;
    }
    EXPECT_EQ(4, lines);
    EXPECT_EQ(2, falling) << "to the empty column";
}

TEST(ChartLayout, namesOfGroupsAreShortenedAndSaidOnce)
{
    // The region stands in each line, as in tables that were exported.
    const auto names = [](std::initializer_list<const char *> regions) {
        // One text collects the regions and the other the towns, with the same index for a pair.
        // The towns all have the name T, so that they can be told from the regions among the texts
        // of the axis.
        QByteArray level, towns;
        int index = 0;
        for (const char *region : regions) {
            const QByteArray begin = "<c:pt idx=\"" + QByteArray::number(index++) + "\"><c:v>";
            level += begin + region + "</c:v></c:pt>";
            towns += begin + "T</c:v></c:pt>";
        }
        const QByteArray count = "<c:ptCount val=\"" + QByteArray::number(index) + "\"/>";
        // The level written first is the inner one, next to the bars; the regions follow as the
        // outer level. There are just two values, while the categories may be four: the number of
        // names doesn't depend on the number of values.
        const QByteArray group = "<c:barChart><c:barDir val=\"col\"/><c:ser><c:idx val=\"0\"/><c:cat><c:multiLvlStrRef><c:multiLvlStrCache>" + count + "<c:lvl>" + towns
            + "</c:lvl><c:lvl>" + level + "</c:lvl></c:multiLvlStrCache></c:multiLvlStrRef></c:cat>" + points("val", "numCache", { "1", "2" })
            + "</c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>";
        QStringList shown;
        for (const SceneText &text : makeScene(read(chartOf(group)), { 3000, 3000 }).texts) {
            // Texts of the axis with id 1 that belong to no series and no point. Those that aren't
            // T are the names of the regions, in the order in which the scene has them.
            if (text.of == PartRef { Part::Axis, -1, -1, 1 } && text.runs.front().text != QLatin1String("T"))
                shown.append(text.runs.front().text);
        }
        return shown.join(QLatin1Char('|')).toStdString();
    };
    // Four categories with two regions: neighbours of the same name share one text, so two names
    // are left of four.
    EXPECT_EQ("North|South", names({ "North", "North", "South", "South" }));
    const std::string shortened = names({ "Northern Territories", "Western Australia", "Southern Islands", "Eastern Plains" });
    // Looks for an ellipsis anywhere in the joined names. Which name is cut, and where, depends on
    // the font, so the test doesn't say.
    EXPECT_NE(std::string::npos, shortened.find("\u2026")) << shortened;
}

// Both series hold the same values, which matters for piles: 6 on 6 is 12, so the scale ends at
// 14. Error bars count as well: 5 with 4 more reaches 9, and the end moves from 6 to 10. For 95 to
// 99 the scale begins at 92 instead of zero. Values that are all zero still get a scale from 0 to
// 1, and shares of a whole end at 1.
TEST(ChartScale, endsAtRoundNumbersAndBeginsAtZeroUnlessValuesAreCloseTogether)
{
    // The errors have an empty default, so that a case without error bars can leave them out.
    const struct {
        std::initializer_list<const char *> values;
        const char *grouping;
        double min, max;
        QByteArray errors {};
    } cases[] = {
        { { "4.3", "2.5", "5" }, "clustered", 0, 6 },
        { { "4.3", "2.5", "5" }, "clustered", 0, 10, "<c:errBars><c:errBarType val=\"plus\"/><c:errValType val=\"fixedVal\"/><c:val val=\"4\"/></c:errBars>" },
        { { "-3", "2", "8" }, "clustered", -4, 10 },
        { { "95", "97", "99" }, "clustered", 92, 100 },
        { { "0", "0", "0" }, "clustered", 0, 1 },
        { { "4", "5", "6" }, "stacked", 0, 14 },
        { { "4", "5", "6" }, "percentStacked", 0, 1 },
    };
    for (const auto &c : cases) {
        // Puts the error bars ahead of the categories in both series. Where a case has none, the
        // tag is replaced by itself and the markup stays as it was.
        const Source source = read(chartOf(barsOf(c.values, c.grouping)).replace("<c:cat>", c.errors + "<c:cat>"));
        // Stops the test here if the group wasn't read, since the next line takes the first one.
        ASSERT_EQ(1u, source.groups.size());
        const Scale scale = Layout(source, { 0, 0, 400, 300 }).space(source.groups[0]).value;
        EXPECT_DOUBLE_EQ(c.min, scale.min) << *(c.values.begin()) << c.grouping;
        EXPECT_DOUBLE_EQ(c.max, scale.max) << *(c.values.begin()) << c.grouping;
    }
}

// The letters that are shown decide the width, not those that are stored. The same words, once
// typed in capitals and once turned into them by their look, have to come out equally wide, give
// or take 3.
TEST(ChartScene, titlesInCapitalsHaveTheRoomOfCapitals)
{
    TextLook small, capitals;
    small.size = capitals.size = 1800;
    capitals.capitals = "all";
    EXPECT_NEAR(textWidth(QStringLiteral("SALES BY REGION"), small), textWidth(QStringLiteral("Sales by region"), capitals), 3);
}

// Neither series has a name, yet both get an entry. The words are made from the place of the
// series, counted from one, so index 0 reads Series1.
TEST(ChartScene, legendsCountSeriesWithoutAName)
{
    const Source source = read(chartOf(barsOf({ "1", "2", "3" })));
    ASSERT_EQ(2u, legendEntries(source).size());
    EXPECT_EQ(QStringLiteral("Series1"), legendEntries(source)[0].words);
}

// Goes through eleven widths from 120 to 670, for columns and for bars, and compares neighbouring
// labels. Their centres must be at least as far apart as half of the one and half of the other
// together.
TEST(ChartScene, labelsOfAxesNeverTouchEachOther)
{
    for (const char *direction : { "col", "bar" }) {
        QByteArray markup = chartOf(barsOf({ "0.3", "1000.5", "2600" }));
        // The quotes belong to the searched text, so that just the value of the direction is
        // replaced. One category gets a name of several words, which may break into lines.
        markup.replace("\"col\"", '"' + QByteArray(direction) + '"').replace("South", "South of the river");
        const Source source = read(markup);
        for (double width = 120; width < 700; width += 55) {
            const Layout layout(source, { 0, 0, width, 300 });
            for (const AxisPlace &axis : layout.axes()) {
                const double length = axis.vertical ? layout.plot().height() : layout.plot().width();
                // Stops at the first label that is turned, because the sum of two halves says
                // nothing about slanted texts. Starting at 1 gives each label one before it.
                for (size_t i = 1; i < axis.labels.size() && !axis.labels[i].rotation; ++i) {
                    const AxisLabel &before = axis.labels[i - 1], &label = axis.labels[i];
                    // On an upright axis the labels may run upwards or downwards, so the distance
                    // is taken without its sign. On a level axis the sign stays: labels that ran
                    // from right to left would fail.
                    const double way = axis.vertical ? std::abs(label.box.center().y() - before.box.center().y()) : label.box.center().x() - before.box.center().x();
                    const auto half = [&](const AxisLabel &each) {
                        const double room = length / double(axis.labels.size()); // of names, which break into lines
                        // Measures the words themselves and not the box, which may be larger than
                        // they are. A name that wraps is measured as it is broken: with three
                        // labels on a length of 300 each has 100, and its width is that of its
                        // broken text. On an upright axis one line's height counts.
                        return (axis.vertical ? lineHeight(layout.text()) : textWidth(each.wraps ? brokenInto(room, each.words, layout.text()) : each.words, layout.text())) / 2;
                    };
                    EXPECT_GE(way, half(before) + half(label)) << direction << width << before.words.toStdString() << label.words.toStdString();
                }
            }
        }
    }
}

// Where names just fitted side by side, they leaned after all, and hung over what stood below the chart.
TEST(ChartScene, namesStayInTheFrameAtAnyWidth)
{
    // Turns columns into an area chart by replacing text. The closing bracket in the searched word
    // catches both the opening and the closing tag, and the direction and the gap width go, since
    // areas have neither. The last replacement lets the value axis cross in the middle of a
    // category, so that the first and last names stand at the ends of the plot.
    QByteArray markup = chartOf(barsOf({ "1", "2", "3" }));
    markup.replace("barChart>", "areaChart>").replace("<c:barDir val=\"col\"/>", "").replace("<c:gapWidth val=\"100\"/>", "").replace("<c:crossAx val=\"1\"/>", "<c:crossAx val=\"1\"/><c:crossBetween val=\"midCat\"/>");
    for (const char *name : { "Ersatzteile", "31.08.2026", "Parts for pumps" }) {
        // All three categories get the same name, so that no short one leaves room to its
        // neighbours. The markup is copied for each name, because replacing would use up the words
        // it looks for.
        const Source source = read(QByteArray(markup).replace("North", name).replace("South", name).replace("West", name));
        // Goes up by one, from 150 to 699, as the change from level to slanted names happens
        // within one step of the width.
        for (double width = 150; width < 700; ++width) {
            const Layout layout(source, { 0, 0, width, 300 });
            for (const AxisPlace &axis : layout.axes()) {
                for (const AxisLabel &label : axis.labels) {
                    // Rotations are kept in 60000ths of a degree, while the transformation wants
                    // degrees: -2700000 becomes -45. The turn is about the centre of the box.
                    const QTransform turned = QTransform::fromTranslate(label.box.center().x(), label.box.center().y()).rotate(label.rotation / 60000.0);
                    // The box is stored unturned. It is laid around the origin, then turned and
                    // moved, and the mapped rectangle encloses the slanted one.
                    const QRectF words = turned.mapRect(QRectF(-label.box.width() / 2, -label.box.height() / 2, label.box.width(), label.box.height()));
                    // 300 is the height of the frame. The test looks at the lower edge alone,
                    // where the names of the categories hang.
                    EXPECT_LE(words.bottom(), 300) << name << ", " << width;
                }
            }
        }
    }
}

// Translated names ran over what stood beside the chart, and off the slide.
TEST(ChartScene, longNamesEndWithinTheChart)
{
    constexpr char Long[] = "Einige Hochschulsemester oder Fachhochschulabschluss im deutschsprachigen Raum (Zahlen vorl\u00e4ufig)";
    // Gives both series the long name. In the charts with bars the legend shows the names of the
    // series; in the pie it shows those of the categories, so the long text is in both places.
    const QByteArray series = "<c:ser><c:tx><c:v>" + QByteArray(Long) + "</c:v></c:tx>";
    const QByteArray pie = chartOf("<c:pieChart><c:varyColors val=\"1\"/><c:ser>" + points("cat", "strCache", { Long, Long }) + points("val", "numCache", { "1", "2" }) + "</c:ser></c:pieChart>");
    // The second frame is one unit wider on each side, so that rounding in the measured widths
    // doesn't fail the test.
    const QRectF frame(0, 0, 400, 300), nearly = frame.adjusted(-1, -1, 1, 1);
    // Empty leaves the direction of the names to the layout; the others are -45, -90 and 45
    // degrees.
    for (const char *rotation : { "", "-2700000", "-5400000", "2700000" }) {
        // The axis that crosses number 2 is the category axis, so the text properties go there.
        // The tag is written again after them, as it was replaced.
        const QByteArray turned = *rotation ? "<c:txPr><a:bodyPr rot=\"" + QByteArray(rotation) + "\"/></c:txPr><c:crossAx val=\"2\"/>" : "<c:crossAx val=\"2\"/>";
        QByteArray bars = chartOf(barsOf({ "1", "2", "3" }).replace("<c:ser>", series).replace("North", Long).replace("West", "Wettbewerbsvorteile"));
        bars.replace("<c:crossAx val=\"2\"/>", turned);
        for (const char *side : { "r", "l", "t", "b" }) {
            for (const QByteArray &chart : { bars, pie }) {
                const QByteArray legend = "</c:plotArea><c:legend><c:legendPos val=\"" + QByteArray(side) + "\"/></c:legend>";
                const Source source = read(QByteArray(chart).replace("</c:plotArea>", legend));
                const Layout layout(source, frame);
                // Two in both charts: two series with bars, two slices in the pie. A missing entry
                // would otherwise pass the loop below unseen.
                ASSERT_EQ(2u, layout.legend().size());
                for (const LegendEntry &entry : layout.legend()) {
                    const TextLook look = layout.entryText(entry);
                    // Words that were broken have one line more than they have breaks, and the
                    // height grows with them.
                    const QSizeF size(textWidth(entry.words, look), lineHeight(look) * (entry.words.count('\n') + 1));
                    // The words begin where the layout puts them, to the right of their sign, and
                    // are centred on the height of the entry. Together that is the rectangle which
                    // the letters fill.
                    EXPECT_TRUE(nearly.contains(QRectF(layout.wordsOf(entry).left(), entry.box.center().y() - size.height() / 2, size.width(), size.height())))
                        << side << ' ' << entry.words.toStdString();
                    // Names may be shortened at the end, but the first word and the space after it
                    // have to remain.
                    EXPECT_TRUE(entry.words.startsWith("Einige ")) << entry.words.toStdString();
                }
                for (const AxisPlace &axis : layout.axes()) {
                    for (const AxisLabel &label : axis.labels) {
                        if (!label.rotation)
                            continue;
                        // Counted from the centre of the box, since the turn is about that point.
                        // Words aligned to the left begin at the left end, others finish at the
                        // right one: in a box of 100, words of 60 reach from -50 to 10 or from -10
                        // to 50.
                        const double width = textWidth(label.words, layout.text()), left = label.align == 'l' ? -label.box.width() / 2 : label.box.width() / 2 - width;
                        const QTransform place = QTransform::fromTranslate(label.box.center().x(), label.box.center().y()).rotate(label.rotation / 60000.0);
                        // Maps both ends of the middle line of the words. The height of the
                        // letters isn't checked.
                        EXPECT_TRUE(nearly.contains(place.map(QPointF(left, 0))) && nearly.contains(place.map(QPointF(left + width, 0))))
                            << side << rotation << ' ' << label.words.toStdString();
                        // Shortening has a limit: at least five characters stay, as many as the
                        // word South has.
                        EXPECT_GE(label.words.size(), 5) << side << rotation;
                    }
                }
            }
        }
    }
}

// They have no spaces: all were cut after the letters that they share.
TEST(ChartScene, longChineseNamesBreakIntoLines)
{
    // Seventeen characters each. The first thirteen are the same and the next two differ, so a
    // name that is cut within the first thirteen can't be told from the other.
    constexpr const char *names[] = { "\u4e8c\u96f6\u4e8c\u4e94\u5e74\u7b2c\u4e00\u5b63\u5ea6\u534e\u4e1c\u5730\u533a\u9500\u552e\u603b\u989d",
        "\u4e8c\u96f6\u4e8c\u4e94\u5e74\u7b2c\u4e00\u5b63\u5ea6\u534e\u4e1c\u5730\u533a\u91c7\u8d2d\u603b\u989d" };
    const QByteArray series = "<c:ser>" + points("cat", "strCache", { names[0], names[1] }) + points("val", "numCache", { "1", "2" }) + "</c:ser>";
    const Source source = read(chartOf("<c:pieChart><c:varyColors val=\"1\"/>" + series + "</c:pieChart>")
                                   .replace("</c:plotArea>", "</c:plotArea><c:legend><c:legendPos val=\"r\"/></c:legend>"));
    const Layout layout(source, { 0, 0, 300, 200 });
    ASSERT_EQ(2u, layout.legend().size());
    for (int i = 0; i < 2; ++i) {
        const QString &words = layout.legend()[size_t(i)].words;
        EXPECT_TRUE(words.contains('\n'));
        // Without the breaks the name must be what was put in: nothing cut, no hyphen and no
        // ellipsis added.
        EXPECT_EQ(QString::fromUtf8(names[i]), QString(words).remove('\n'));
    }
}

// Turned years below a plot that was drawn down to the frame vanished, and so did names in a legend at its right end.
TEST(ChartScene, namesWithoutRoomLeaveTheChart)
{
    // Takes nearly all room from the names: the plot ends at 0.1 + 0.88 = 0.98 of the height,
    // which is 294 of 300, and the legend begins at 0.95 of the width, which is 380 of 400. The
    // names are still expected whole, even where they reach beyond the frame.
    QByteArray chart = chartOf(barsOf({ "1", "2", "3" }).replace("<c:ser>", "<c:ser><c:tx><c:v>Enrollment</c:v></c:tx>"));
    chart.replace("<c:crossAx val=\"2\"/>", "<c:txPr><a:bodyPr rot=\"-2700000\"/></c:txPr><c:crossAx val=\"2\"/>");
    // Writes a place as shares of the whole chart, measured from its edge. The size comes as ready
    // markup and may be empty, as for the legend, which then has a position but no width or height
    // of its own.
    const auto placed = [](const char *x, const char *y, const QByteArray &size) {
        return "<c:layout><c:manualLayout><c:layoutTarget val=\"inner\"/><c:xMode val=\"edge\"/><c:yMode val=\"edge\"/><c:x val=\"" + QByteArray(x) + "\"/><c:y val=\"" + y
            + "\"/>" + size + "</c:manualLayout></c:layout>";
    };
    chart.replace("<c:plotArea>", "<c:plotArea>" + placed("0.1", "0.1", "<c:w val=\"0.8\"/><c:h val=\"0.88\"/>"));
    chart.replace("</c:plotArea>", "</c:plotArea><c:legend><c:legendPos val=\"r\"/>" + placed("0.95", "0.1", {}) + "</c:legend>");
    const Source source = read(chart);
    const Layout layout(source, { 0, 0, 400, 300 });
    ASSERT_EQ(2u, layout.legend().size());
    EXPECT_EQ("Enrollment", layout.legend()[0].words);
    for (const AxisPlace &axis : layout.axes()) {
        // An empty label means that it was dropped, an ellipsis that it was cut; neither may
        // happen on either axis.
        for (const AxisLabel &label : axis.labels)
            EXPECT_FALSE(label.words.isEmpty() || label.words.contains(QChar(0x2026))) << label.words.toStdString();
    }
}

// With the usual direction of values the low ones are at the bottom and the names stand below
// their axis. When the value axis is turned round, the low values are at the top and the names
// follow them there.
TEST(ChartScene, namesStandOnTheSideOfTheLowValues)
{
    const struct {
        const char *direction;
        bool isAbove;
    } cases[] = { { "minMax", false }, { "maxMin", true } };
    for (const auto &c : cases) {
        // The group names id 2 as well, but only in the axis is it followed by the delete tag.
        // Searching for both together leaves the group alone.
        const QByteArray scaling = QByteArray("<c:axId val=\"2\"/><c:scaling><c:orientation val=\"") + c.direction + "\"/></c:scaling><c:delete";
        const Source source = read(chartOf(barsOf({ "-3", "2", "8" })).replace("<c:axId val=\"2\"/><c:delete", scaling));
        const Layout layout(source, { 0, 0, 400, 300 });
        for (const AxisPlace &axis : layout.axes()) {
            if (!axis.vertical) {
                // Columns stand upright, so the level axis is the one with the categories. A
                // smaller y is higher up, so a centre above the line has a smaller value than the
                // line.
                EXPECT_EQ(c.isAbove, axis.labels.at(0).box.center().y() < axis.at) << c.direction;
            }
        }
    }
}

// The value 8 belongs to the third category, and its cell must lie under the third column. When
// the categories run from right to left, the table has to turn round with them, or its values
// would stand below the wrong columns.
TEST(ChartScene, tablesHaveTheirValuesBelowTheBars)
{
    for (const char *direction : { "minMax", "maxMin" }) {
        const QByteArray scaling = QByteArray("<c:catAx><c:axId val=\"1\"/><c:scaling><c:orientation val=\"") + direction + "\"/></c:scaling>";
        const QByteArray chart = chartOf(barsOf({ "1", "2", "8" })).replace("<c:catAx><c:axId val=\"1\"/>", scaling).replace("</c:plotArea>", "<c:dTable/></c:plotArea>");
        const Scene scene = makeScene(read(chart), { 8000, 6000 });
        // Both series have an 8, and both cells are in the same column of the table, so it doesn't
        // matter which of them is found first.
        const auto last = std::find_if(scene.texts.begin(), scene.texts.end(), [](const SceneText &text) { return text.of.part == Part::DataTable && text.runs.at(0).text == "8"; });
        const QRectF bar = scene.bounds({ Part::Series, 0, 2 });
        ASSERT_TRUE(last != scene.texts.end() && !bar.isNull());
        // Compares from left to right only: the centre of the bar has to be between the two sides
        // of the cell.
        EXPECT_TRUE(last->box.left() < bar.center().x() && bar.center().x() < last->box.right()) << direction;
    }
}

// With this grouping in a chart with depth the second series stands behind the first. Being
// further back it is drawn higher, so its lower edge has the smaller y, and it may begin no more
// than one of the three categories further to the right.
TEST(ChartScene, seriesMayStandOneBehindTheOther)
{
    QByteArray markup = chartOf(barsOf({ "1", "2", "3" }, "standard"));
    const int second = markup.lastIndexOf("<c:idx val=\"0\"/>");
    // 16 is the length of the tag that is searched for one line above. It replaces the last one
    // found, so the second series gets its own index and the first keeps 0.
    markup.replace(second, 16, "<c:idx val=\"1\"/>").replace("barChart", "bar3DChart");
    const Scene scene = makeScene(read(markup), { 8000, 6000 });
    const QRectF front = scene.bounds({ Part::Series, 0, 0 }), back = scene.bounds({ Part::Series, 1, 0 });
    EXPECT_LT(back.bottom(), front.bottom());
    EXPECT_LT(back.left(), front.left() + scene.plot.width() / 3) << "in the room of its category";
}

TEST(ChartScene, showsBarsAndNames)
{
    const Scene scene = makeScene(read(chartOf(barsOf({ "1", "2", "3" }))), { 8000, 6000 });
    int bars = 0;
    for (const SceneItem &item : scene.items)
        bars += item.of.part == Part::Series;
    EXPECT_EQ(2 * 3, bars);
    QStringList words;
    for (const SceneText &text : scene.texts)
        words.append(text.runs[0].text);
    // Beside the three names the test wants both ends of the value axis, 0 and 3.
    for (const char *name : { "North", "South", "West", "0", "3" })
        EXPECT_TRUE(words.contains(QLatin1String(name))) << name;
    // A click between two numbers means their axis.
    const auto numbers = std::find_if(scene.texts.begin(), scene.texts.end(), [](const SceneText &text) { return text.of == PartRef { Part::Axis, -1, -1, 2 }; });
    // Two texts have to follow, because the next line takes the first number and the one after it.
    // Had none been found, the difference would be 0 and the test would stop here.
    ASSERT_TRUE(scene.texts.end() - numbers > 1);
    EXPECT_EQ(numbers->of, scene.at((numbers[0].box.center() + numbers[1].box.center()) / 2, 20));
}

// A second click on the line found its series once more.
TEST(ChartScene, pointsOfLinesAreFoundWithAndWithoutMarkers)
{
    // Lines have no direction, so it is taken out. The gap width stays in this variant, which
    // therefore says nothing about markers; the next one replaces it with the wish for markers,
    // and the third hides the symbol in each series.
    const QByteArray lines = barsOf({ "1", "3", "2" }).replace("barChart", "lineChart").replace("<c:barDir val=\"col\"/>", "").replace("clustered", "standard");
    const QByteArray marked = QByteArray(lines).replace("<c:gapWidth val=\"100\"/>", "<c:marker val=\"1\"/>");
    const QByteArray none = QByteArray(marked).replace("<c:cat>", "<c:marker><c:symbol val=\"none\"/></c:marker><c:cat>");
    const PartRef south { Part::Series, 0, 1 };
    QPointF middle;
    // The chart with markers comes first, as the place of its point is the measure for the other
    // two.
    for (const QByteArray &chart : { marked, lines, none }) {
        const Scene scene = makeScene(read(chartOf(chart)), { 8000, 6000 });
        // A null point stands for not yet set, so the place is taken once, in the first round.
        middle = middle.isNull() ? scene.bounds(south).center() : middle;
        EXPECT_LT((scene.bounds(south).center() - middle).manhattanLength(), 20);
        EXPECT_EQ(south.point, scene.at(middle, 60).point);
        // Halfway from the second point to the third the line is hit but no point is, and -1 means
        // the series as a whole.
        EXPECT_EQ(-1, scene.at((middle + scene.bounds({ Part::Series, 0, 2 }).center()) / 2, 60).point) << "between them lies the whole";
        // Asking with one point gives the numbers of all points of its series.
        EXPECT_EQ(std::set<int>({ 0, 1, 2 }), scene.pointsOf(south));
    }
}

TEST(ChartScene, barsStayWhereTheyAreWhenTheTitleIsMoved)
{
    // The title takes the place of the tag that says there is none. It doesn't lie over the plot,
    // so it takes room from it, and that room has to stay the same wherever the title is.
    const auto sceneWith = [](const QByteArray &layout) {
        return makeScene(read(chartOf(barsOf({ "1", "2", "3" })).replace("<c:autoTitleDeleted val=\"1\"/>", "<c:title>" + layout + "<c:overlay val=\"0\"/></c:title>")),
            { 8000, 6000 });
    };
    const Scene usual = sceneWith({}), moved = sceneWith("<c:layout><c:manualLayout><c:xMode val=\"edge\"/><c:yMode val=\"edge\"/><c:x val=\"0.1\"/><c:y val=\"0.02\"/></c:manualLayout></c:layout>");
    // Works for texts and for items, since both say which part they belong to.
    const auto placeOf = [](const auto &all, Part part) {
        return std::find_if(all.begin(), all.end(), [part](const auto &one) { return one.of.part == part; });
    };
    // Makes sure that the title did move. Without this the equal bars below would prove nothing.
    EXPECT_NE(placeOf(usual.texts, Part::Title)->box, placeOf(moved.texts, Part::Title)->box);
    EXPECT_EQ(placeOf(usual.items, Part::Series)->path, placeOf(moved.items, Part::Series)->path);
}

// The plot itself, without its numbers, begins at 0.01 of the width, which is 80 of 8000. Numbers
// with seven digits don't fit into that and stand left of the chart, where x is negative. The
// reach has to cover them.
TEST(ChartScene, tellsWhatReachesOutOfTheChart)
{
    const QByteArray layout = "<c:layout><c:manualLayout><c:layoutTarget val=\"inner\"/><c:xMode val=\"edge\"/><c:yMode val=\"edge\"/><c:x val=\"0.01\"/>"
                              "<c:y val=\"0.1\"/><c:w val=\"0.9\"/><c:h val=\"0.8\"/></c:manualLayout></c:layout>";
    const Scene scene = makeScene(read(chartOf(barsOf({ "1", "2", "3000000" })).replace("<c:plotArea>", "<c:plotArea>" + layout)), { 8000, 6000 });
    EXPECT_LT(scene.reach.left(), -300) << "numbers of the axis";
    for (const SceneText &text : scene.texts)
        EXPECT_TRUE(scene.reach.contains(text.box.center()));
}

TEST(ChartScene, namesStandInTheLegendAsItsWidthAllows)
{
    Workbook book;
    const auto root = newChart(ChartType(0x13000), book);
    // Shares of a width of 8000: 1600 leaves one entry in a row, 2800 has room for two, so the
    // third goes to a second row, and 7200 takes all three.
    const struct {
        double width;
        int rows;
    } cases[] = { { 0.2, 3 }, { 0.35, 2 }, { 0.9, 1 } };
    for (const auto &each : cases) {
        const QByteArray layout = "<c:layout><c:manualLayout><c:xMode val=\"edge\"/><c:yMode val=\"edge\"/><c:x val=\"0.05\"/><c:y val=\"0.1\"/><c:w val=\""
            + QByteArray::number(each.width) + "\"/><c:h val=\"0.3\"/></c:manualLayout></c:layout>";
        QByteArray markup = root->toMarkup();
        markup.replace("<c:overlay val=\"0\"/></c:legend>", layout + "<c:overlay val=\"0\"/></c:legend>");
        // The replacement depends on how the new chart writes its legend. If that changes, the
        // test stops here and shows the markup, instead of measuring a legend without the layout.
        ASSERT_TRUE(markup.contains(layout)) << markup.mid(markup.indexOf("<c:legend>"), 300).constData();
        const Scene scene = makeScene(read(markup), { 8000, 6000 });
        // Entries in one row have the same upper edge, which a set keeps once. It is rounded, so
        // that small differences don't count as rows.
        std::set<int> rows;
        for (const SceneText &text : scene.texts) {
            if (text.of.part == Part::LegendEntry) {
                rows.insert(qRound(text.box.top()));
                EXPECT_TRUE(scene.bounds({ Part::Legend }).contains(text.box.center())) << each.width;
            }
        }
        EXPECT_EQ(each.rows, int(rows.size())) << each.width;
    }
}

// Moving a legend writes its present size into the file. The legend that is read back must break
// its entries as before, although it is now laid out from a given width and not from its side.
TEST(ChartScene, legendsThatAreMovedKeepTheirLines)
{
    const QSizeF size(8000, 6000);
    const QByteArray series = "<c:ser>" + points("val", "numCache", { "4", "6" }) + "</c:ser>";
    for (const char *side : { "b", "t", "r" }) {
        const auto sceneWith = [&](const QByteArray &layout) {
            const QByteArray legend = "</c:plotArea><c:legend><c:legendPos val=\"" + QByteArray(side) + "\"/>" + layout + "</c:legend>";
            return makeScene(read(chartOf("<c:barChart><c:barDir val=\"col\"/>" + series.repeated(4) + "<c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>").replace("</c:plotArea>", legend)), size);
        };
        const auto rowsOf = [](const Scene &scene) {
            std::set<int> rows;
            for (const SceneText &text : scene.texts) {
                if (text.of.part == Part::LegendEntry)
                    rows.insert(qRound(text.box.top()));
            }
            return rows.size();
        };
        const Scene before = sceneWith({});
        const QRectF box = before.bounds({ Part::Legend });
        // Twelve digits, so that the width comes back almost as it was. With fewer it could be
        // rounded down, and an entry that just fitted would go to the next row.
        const auto share = [](const char *name, double value) { return QByteArray("<c:") + name + " val=\"" + QByteArray::number(value, 'g', 12) + "\"/>"; };
        // The place is new, the size is that of the legend before, written as shares of the scene.
        const Scene moved = sceneWith("<c:layout><c:manualLayout><c:xMode val=\"edge\"/><c:yMode val=\"edge\"/>" + share("x", 0.1) + share("y", 0.2)
            + share("w", box.width() / size.width()) + share("h", box.height() / size.height()) + "</c:manualLayout></c:layout>");
        // Below and above the chart the four entries share one row; at the right each has its own.
        EXPECT_EQ(*side == 'r' ? 4u : 1u, rowsOf(before)) << side;
        EXPECT_EQ(rowsOf(before), rowsOf(moved)) << side;
    }
}

TEST(ChartScene, leadsLinesToLabelsThatWereMoved)
{
    // Stands for the second label alone. The mark in it is replaced by a layout or by nothing.
    const QByteArray label = "<c:dLbl><c:idx val=\"1\"/>%1<c:showVal val=\"1\"/></c:dLbl>";
    const auto sceneWith = [&](const QByteArray &layout) {
        return makeScene(read(chartOf("<c:pieChart><c:ser><c:idx val=\"0\"/><c:dLbls>" + QByteArray(label).replace("%1", layout)
                             + "<c:showVal val=\"1\"/><c:showLeaderLines val=\"1\"/></c:dLbls>" + points("val", "numCache", { "4", "5", "6" })
                             + "</c:ser></c:pieChart>")),
            { 8000, 6000 });
    };
    const PartRef second { Part::Labels, 0, 1 };
    const Scene usual = sceneWith({}), moved = sceneWith("<c:layout><c:manualLayout><c:x val=\"0.25\"/><c:y val=\"0.1\"/></c:manualLayout></c:layout>");
    const auto textOf = [&](const Scene &scene) {
        return std::find_if(scene.texts.begin(), scene.texts.end(), [&](const SceneText &text) { return text.of == second; })->box.center();
    };
    // Without a mode for the edge, the numbers of the layout are a way from the usual place: 0.25
    // of 8000 is 2000 to the right and 0.1 of 6000 is 600 down.
    EXPECT_NEAR(0.25 * 8000, textOf(moved).x() - textOf(usual).x(), 1);
    EXPECT_NEAR(0.1 * 6000, textOf(moved).y() - textOf(usual).y(), 1);
    // The line is the one item that is added, and it comes last.
    EXPECT_EQ(usual.items.size() + 1, moved.items.size());
    EXPECT_EQ(Part::LeaderLines, moved.items.back().of.part);
}

TEST(ChartScene, labelsBesideSlicesLeaveThemFree)
{
    // From even slices to very thin neighbours: in the last case two slices have 1 of 92 each,
    // less than four degrees, so their labels would lie on each other if each simply stood beside
    // its slice.
    for (const char *values : { "3 3 3", "1 8 2", "9 1 2", "90 1 1" }) {
        const QList<QByteArray> each = QByteArray(values).split(' ');
        const Scene scene = makeScene(read(chartOf("<c:pieChart><c:ser><c:idx val=\"0\"/><c:dLbls><c:dLblPos val=\"outEnd\"/><c:showVal val=\"1\"/>"
                                              "<c:showCatName val=\"1\"/></c:dLbls>" + points("cat", "strCache", { "A long name", "Short", "Another long name" })
                                          + points("val", "numCache", { each[0].data(), each[1].data(), each[2].data() }) + "</c:ser></c:pieChart>")),
            { 8000, 6000 });
        for (const SceneText &text : scene.texts) {
            for (const SceneItem &item : scene.items)
                EXPECT_FALSE(text.of.part == Part::Labels && item.of.part == Part::Series && item.path.intersects(text.box)) << values << text.of.point;
            // Compares the addresses, so that a label isn't held against itself.
            for (const SceneText &other : scene.texts)
                EXPECT_FALSE(&text != &other && text.of.part == Part::Labels && other.of.part == Part::Labels && text.box.intersects(other.box)) << values << text.of.point;
        }
    }
}

TEST(ChartScene, labelsOnDarkSlicesCanBeRead)
{
    const Scene scene = makeScene(read(chartOf("<c:doughnutChart><c:ser><c:idx val=\"0\"/><c:spPr><a:solidFill><a:srgbClr val=\"101010\"/></a:solidFill>"
                                               "</c:spPr><c:dLbls><c:showVal val=\"1\"/></c:dLbls>" + points("val", "numCache", { "48", "52" })
                                           + "</c:ser><c:holeSize val=\"40\"/></c:doughnutChart>")),
        { 8000, 6000 });
    // The scene is 8000 by 6000, so a scale of 0.1 fills the picture, and places in the scene are
    // divided by 10 to find their pixels.
    QImage picture(800, 600, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter painter(&picture);
    painter.scale(0.1, 0.1);
    paintScene(&painter, scene, nullptr, {}, {});
    painter.end();
    int labels = 0;
    for (const SceneText &text : scene.texts) {
        if (text.of.part != Part::Labels)
            continue;
        ++labels;
        const QRect box = QRectF(text.box.topLeft() / 10, text.box.size() / 10).toAlignedRect();
        // The slices are nearly black, with a grey of 16 for one without letters, so pixels above
        // 150 come from the letters.
        int light = 0;
        for (int y = box.top(); y <= box.bottom(); ++y) {
            for (int x = box.left(); x <= box.right(); ++x)
                light += qGray(picture.pixel(x, y)) > 150;
        }
        EXPECT_GT(light, 5) << "white letters";
        // An upper limit too: if the label stood on the white paper, most of its box would be
        // light, and dark letters would pass the check above.
        EXPECT_LT(light, box.width() * box.height() / 2);
    }
    // Both labels have to be there, or the loop would have checked nothing.
    EXPECT_EQ(2, labels);
}

TEST(ChartScene, chineseHasTheFontOfTheTheme)
{
    // Hands out its own fonts in place of those of the test theme, so that each picture can be
    // painted with another one.
    struct Theme : drawing::TestTheme {
        drawing::ThemeFontScheme fonts;
        const drawing::ThemeFontScheme *fontScheme() override { return &fonts; }
    };
    const Scene scene = makeScene(read(chartOf(barsOf({ "4", "5", "6" }).replace("North", "\u5e7f\u5dde"))), { 8000, 6000 });
    const auto painted = [&scene](const char *font) {
        Theme theme;
        drawing::FontCollection body;
        // The Latin font is the same in both pictures, so a difference between them comes from the
        // Chinese name alone. Both Chinese fonts have to be installed where the test runs: with
        // the same substitute for both, the pictures would be equal.
        body.setLatinFont(drawing::FontCollection::Font("Carlito"));
        body.setEastAsianFont(drawing::FontCollection::Font(font));
        theme.fonts.setMinorFont(body);
        QImage picture(800, 600, QImage::Format_RGB32);
        picture.fill(Qt::white);
        QPainter painter(&picture);
        painter.scale(0.1, 0.1);
        paintScene(&painter, scene, &theme, {}, {});
        return picture;
    };
    EXPECT_NE(painted("Noto Sans CJK SC"), painted("Noto Serif CJK SC"));
}

// Paints the scene as for paper. The painter draws on a page device, which deals with the inks and
// passes the result to a second painter on the picture. The scale of 0.2 makes 8000 by 6000 fill
// 1600 by 1200, so places in the scene are divided by 5 to find their pixels.
static QImage printed(const Scene &scene, zpt::InkColors ink)
{
    QImage picture(1600, 1200, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter paper(&picture);
    zpt::PageDevice page(&paper, ink);
    QPainter painter(&page);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.scale(0.2, 0.2);
    paintScene(&painter, scene, nullptr, {}, {});
    return picture;
}

TEST(ChartScene, faintGridlinesStayFaintInBlackAndWhite)
{
    Workbook book;
    Scene scene = makeScene(read(newChart(ColumnClustered, book)->toMarkup()), { 8000, 6000 });
    const auto grid = std::find_if(scene.items.begin(), scene.items.end(), [](const SceneItem &item) { return item.of.part == Part::Gridlines; });
    ASSERT_NE(scene.items.end(), grid);
    // Black with an opacity of 40 of 255, about a sixth. The scene is changed after it was made,
    // so the look of gridlines in new charts has no part in the test.
    grid->line.setFill(drawing::Fill(drawing::Color::fromQColor(QColor(0, 0, 0, 40))));
    const QImage picture = printed(scene, zpt::InkColors::BlackAndWhite);
    const QRectF lines = grid->path.boundingRect();
    int ink = 0;
    // Reads 15 rows of 100 pixels: the remainder is the column, the quotient the row, from 7 above
    // the line to 7 below it.
    for (int i = 0; i < 15 * 100; ++i) // around the uppermost line, where no column reaches
        ink += 255 - qGray(picture.pixel(int(lines.center().x() / 5) + i % 100, int(lines.top() / 5) - 7 + i / 100));
    EXPECT_GT(ink, 0);
    // 255 * 100 is one full row of black. A solid line of three dots would have three times that,
    // so the faint one must have less than a third of its ink, but not none.
    EXPECT_LT(ink, 255 * 100) << "a full line is three dots wide";
}

TEST(ChartScene, slicesCanBeToldApartWithoutColors)
{
    // The marks are filled one after the other, the lowest number first, so the index has to come
    // before the colour.
    const char *const fill = "<c:dPt><c:idx val=\"%1\"/><c:spPr><a:solidFill><a:srgbClr val=\"%2\"/></a:solidFill></c:spPr></c:dPt>";
    // The first and the third slice have the same colour and the second has another. All are
    // equally large, so the same patch can be read from each.
    const QString series = QString(fill).arg(0).arg("104080") + QString(fill).arg(1).arg("902030") + QString(fill).arg(2).arg("104080");
    const Scene scene = makeScene(read(chartOf("<c:pieChart><c:ser><c:idx val=\"0\"/>" + series.toUtf8() + points("val", "numCache", { "5", "5", "5" }) + "</c:ser></c:pieChart>")),
        { 8000, 6000 });
    for (const zpt::InkColors colors : { zpt::InkColors::BlackAndWhite, zpt::InkColors::Greys }) {
        const QImage picture = printed(scene, colors);
        QList<int> inks;
        for (const SceneItem &item : scene.items) {
            if (item.of.part != Part::Series)
                continue;
            int ink = 0;
            const QPointF middle = item.path.boundingRect().center() / 5;
            // A square of 40 by 40 around the middle of the slice, 1600 pixels. A difference of
            // 15000 is then about 9 steps of grey per pixel on average, and 10000 about 6.
            for (int i = 0; i < 40 * 40; ++i)
                ink += 255 - qGray(picture.pixel(int(middle.x()) - 20 + i % 40, int(middle.y()) - 20 + i / 40));
            inks.append(ink);
        }
        // The indexes below need three slices. The order is that of the items in the scene.
        ASSERT_EQ(3, inks.size());
        EXPECT_GT(std::abs(inks[0] - inks[1]), 15000);
        EXPECT_LT(std::abs(inks[0] - inks[2]), 10000) << "same colour, same hatching";
    }
}

TEST(ChartScene, slantedNamesStayAboveTheLegend)
{
    Workbook book;
    const auto root = newChart(ChartType(0x13000), book);
    groupsOf(*root).front()->set("c:grouping", "standard");
    const Scene scene = makeScene(read(root->toMarkup()), { 4600, 3400 });
    const QRectF legend = scene.bounds({ Part::Legend });
    // The bounds of the axes include their names, slanted ones too. One unit is left for rounding.
    EXPECT_LE(scene.bounds({ Part::Axis }).bottom(), legend.top() + 1);
}

TEST(ChartScene, fillsFieldsOfLabelsWithWhatTheChartKnows)
{
    // Makes a pie with a label on its second slice alone and returns the words of that label. The
    // slice is South with the value 3 of 4, in the series Fish, and the range of cells has a text
    // for it and none for the first slice.
    const auto labelWith = [](const QByteArray &content) {
        const Scene scene = makeScene(read(chartOf("<c:pieChart><c:ser><c:idx val=\"0\"/><c:tx><c:v>Fish</c:v></c:tx><c:dLbls><c:dLbl><c:idx val=\"1\"/>" + content
                                          + "</c:dLbl></c:dLbls>" + points("cat", "strCache", { "North", "South" }) + points("val", "numCache", { "1", "3" })
                                          + "<c:extLst><c:ext xmlns:c15=\"x\"><c15:datalabelsRange><c15:f>Sheet1!$D$2:$D$3</c15:f><c15:dlblRangeCache>"
                                            "<c:ptCount val=\"2\"/><c:pt idx=\"1\"><c:v>best</c:v></c:pt></c15:dlblRangeCache></c15:datalabelsRange></c:ext></c:extLst>"
                                            "</c:ser></c:pieChart>")),
            { 8000, 6000 });
        QString words;
        for (const SceneText &text : scene.texts) {
            EXPECT_FALSE(text.runs.empty()) << "whoever paints it asks the first one for its colour";
            // Texts of other parts go through an empty list, so their words aren't collected, but
            // the check above still sees them.
            for (const SceneText::Run &run : text.of.part == Part::Labels ? text.runs : std::vector<SceneText::Run>())
                words += run.text;
        }
        return words;
    };
    const QByteArray extension = "<c:extLst><c:ext xmlns:c15=\"x\"><c15:showDataLabelsRange val=\"1\"/></c:ext></c:extLst>";
    EXPECT_EQ("", labelWith("<c:tx><c:rich><a:bodyPr/><a:p><a:endParaRPr/></a:p></c:rich></c:tx>")) << "somebody deleted its words";
    // The text from the cells comes first, then the category, on lines of their own.
    EXPECT_EQ("best\nSouth", labelWith("<c:showCatName val=\"1\"/>" + extension));
    const struct {
        // Each field keeps an old text in the file, which must give way to what the chart knows: 3
        // of 1 + 3 is 75%. The last type is not filled by the chart, so its old text stays.
        const char *type, *shown;
    } fields[] = { { "VALUE", "3" }, { "PERCENTAGE", "75%" }, { "CATEGORYNAME", "South" }, { "SERIESNAME", "Fish" }, { "CELLRANGE", "best" }, { "TXLINK", "old" } };
    for (const auto &field : fields)
        EXPECT_EQ(QLatin1String("is ") + QLatin1String(field.shown),
            labelWith("<c:tx><c:rich><a:bodyPr/><a:p><a:r><a:t>is </a:t></a:r><a:fld id=\"{1}\" type=\"" + QByteArray(field.type)
                + "\"><a:t>old</a:t></a:fld></a:p></c:rich></c:tx>"))
            << field.type;
}

// A stranger's chart with thousands of labels held up its window for good.
TEST(ChartScene, thousandsOfLabelsWithALongNameAreLeftOut)
{
    QByteArray data;
    for (int i = 0; i < 2000; ++i)
        data += "<c:pt idx=\"" + QByteArray::number(i) + "\"><c:v>7</c:v></c:pt>";
    // The name has 5 * 60000 = 300000 letters and is wanted at 2000 points, which would be 600
    // million letters. The limit below allows fewer than ten such names in the whole scene.
    const Scene scene = makeScene(read(chartOf("<c:lineChart><c:ser><c:tx><c:v>" + QByteArray("word ").repeated(60000) + "</c:v></c:tx><c:dLbls><c:showSerName val=\"1\"/></c:dLbls><c:val><c:numLit><c:ptCount val=\"2000\"/>"
                                      + data + "</c:numLit></c:val></c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:lineChart>")),
        { 8000, 6000 });
    qint64 letters = 0;
    for (const SceneText &text : scene.texts) {
        for (const auto &run : text.runs)
            letters += run.text.size();
    }
    EXPECT_LT(letters, 3000000);
}

// 87 and 12 read as 812.
TEST(ChartScene, labelsOfNarrowBarsDontTouch)
{
    const QByteArray labels = "<c:dLbls><c:showVal val=\"1\"/></c:dLbls>";
    for (const char *way : { "bar", "col" }) {
        QByteArray series;
        // In the first pile 27 and 12 are thin pieces on 1024, while the second pile of 3 * 500
        // makes the axis reach to 1500 at least. Their bars are therefore shorter than their
        // labels are long.
        for (const char *value : { "1024", "27", "12" })
            series += "<c:ser>" + labels + points("val", "numCache", { value, "500" }) + "</c:ser>";
        const Scene scene = makeScene(read(chartOf("<c:barChart><c:barDir val=\"" + QByteArray(way) + "\"/><c:grouping val=\"stacked\"/>" + series
                                          + "<c:gapWidth val=\"150\"/><c:overlap val=\"100\"/><c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>")),
            { 8000, 6000 });
        std::vector<QRectF> boxes;
        for (const SceneText &text : scene.texts) {
            // Compares each label with those before it, so each pair is seen once. The earlier box
            // is made smaller by one on each side, so that boxes may share an edge.
            for (const QRectF &other : text.of.part == Part::Labels ? boxes : std::vector<QRectF>())
                EXPECT_FALSE(other.adjusted(1, 1, -1, -1).intersects(text.box)) << way << text.runs[0].text.toStdString();
            if (text.of.part == Part::Labels)
                boxes.push_back(text.box);
        }
        // Three series with two values. Labels that are in the way have to move; leaving them out
        // would fail here.
        EXPECT_EQ(6u, boxes.size());
    }
}

TEST(ChartScene, labelsOfBarsStandInsideOrBeyondThem)
{
    // Goes through bars and columns, places inside and beyond, and both directions of the value
    // axis. The first entry names the tuple, and the braces after it take the same type.
    for (const auto &[way, place, axis] : { std::tuple("bar", "inEnd", "minMax"), { "bar", "inBase", "minMax" }, { "bar", "outEnd", "minMax" }, { "col", "inEnd", "minMax" },
             { "bar", "inEnd", "maxMin" }, { "bar", "outEnd", "maxMin" }, { "col", "outEnd", "maxMin" } }) {
        // One bar goes below zero and one above, so both ends of bars are tried for each place.
        // The third value is 0 and isn't looked at.
        const QByteArray chart = chartOf(barsOf({ "-120000", "150000", "0" })).replace("\"col\"", '"' + QByteArray(way) + '"')
            .replace("<c:cat>", "<c:dLbls><c:dLblPos val=\"" + QByteArray(place) + "\"/><c:showVal val=\"1\"/></c:dLbls><c:cat>")
            .replace("<c:axId val=\"2\"/><c:delete", "<c:axId val=\"2\"/><c:scaling><c:orientation val=\"" + QByteArray(axis) + "\"/></c:scaling><c:delete");
        const Scene scene = makeScene(read(chart), { 12000, 6000 });
        for (const int point : { 0, 1 }) {
            // The bar is taken one unit larger on each side, so that a label at its very edge
            // still counts as inside.
            const QRectF bar = scene.bounds({ Part::Series, 0, point }).adjusted(-1, -1, 1, 1), label = scene.bounds({ Part::Labels, 0, point });
            // Compared as byte arrays, since two plain pointers would be equal only if they had
            // the same address.
            const bool isAcross = way == QByteArray("bar"), isInside = place != QByteArray("outEnd");
            // Looks along the bar alone: left and right for lying ones, top and bottom for upright
            // ones. A label may be broader than its bar.
            EXPECT_EQ(isInside, isAcross ? bar.left() <= label.left() && label.right() <= bar.right() : bar.top() <= label.top() && label.bottom() <= bar.bottom())
                << way << place << axis << point;
            // A label beyond its bar must not even touch the enlarged bar.
            EXPECT_TRUE(isInside || !bar.intersects(label)) << way << axis << point;
        }
    }
}

TEST(ChartScene, radarLinesStopAtMissingAnswers)
{
    // The second of five answers is missing. With a gap the line goes from the third over the
    // fourth and fifth to the first, four points in one piece. Spanned, it leads through four
    // points and back to the start, which makes five. As zero the missing one counts too, which
    // makes six.
    const struct {
        const char *blanks;
        std::vector<int> points; ///< of each piece of the line
    } cases[] = { { "gap", { 4 } }, { "span", { 5 } }, { "zero", { 6 } } };
    for (const auto &each : cases) {
        const QByteArray points4 = "<c:val><c:numRef><c:numCache><c:ptCount val=\"5\"/><c:pt idx=\"0\"><c:v>4</c:v></c:pt><c:pt idx=\"2\"><c:v>3</c:v></c:pt>"
                                   "<c:pt idx=\"3\"><c:v>5</c:v></c:pt><c:pt idx=\"4\"><c:v>2</c:v></c:pt></c:numCache></c:numRef></c:val>";
        QByteArray markup = chartOf("<c:radarChart><c:ser>" + points4 + "</c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:radarChart>");
        markup.replace("</c:plotArea>", "</c:plotArea><c:dispBlanksAs val=\"" + QByteArray(each.blanks) + "\"/>");
        std::vector<int> pieces;
        for (const SceneItem &item : makeScene(read(markup), { 8000, 6000 }).items) {
            if (item.of.part == Part::Series)
                pieces.push_back(item.path.elementCount());
        }
        // Comparing the lists also checks that the line has just one piece.
        EXPECT_EQ(each.points, pieces) << each.blanks;
    }
}

TEST(ChartScene, showsLooksOfSinglePointsAndOfWholeSeries)
{
    const QByteArray red = "<a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill>", blue = "<a:solidFill><a:srgbClr val=\"0000FF\"/></a:solidFill>";
    // Makes a scene with one series from its kind of group, its properties and its values. The
    // marker tag goes into the group for both kinds.
    const auto partsWith = [](const QByteArray &group, const QByteArray &properties, const QByteArray &values) {
        return makeScene(read(chartOf("<c:" + group + "><c:ser><c:idx val=\"0\"/>" + properties + values + "</c:ser><c:marker val=\"1\"/>"
                             "<c:axId val=\"1\"/><c:axId val=\"2\"/></c:" + group + ">")),
            { 8000, 6000 });
    };
    const auto colored = [](const Scene &scene, Part part, const drawing::Color &color) {
        return std::count_if(scene.items.begin(), scene.items.end(), [&](const SceneItem &item) {
            return item.of.part == part && item.fill.type() == drawing::FillSolid && item.fill.color() == color;
        });
    };
    const QByteArray values = points("val", "numCache", { "4", "-5", "6" });
    const QByteArray marker = "<c:marker><c:symbol val=\"square\"/><c:size val=\"9\"/><c:spPr>" + red + "</c:spPr></c:marker>";
    // The second point has the same marker with the other colour, so just one marker may be blue
    // while others stay red.
    const Scene lines = partsWith("lineChart", marker + "<c:dPt><c:idx val=\"1\"/>" + QByteArray(marker).replace(red, blue) + "</c:dPt>", values);
    EXPECT_GT(colored(lines, Part::Marker, drawing::Color::fromRgb(0xFF0000)), 0);
    EXPECT_EQ(1, colored(lines, Part::Marker, drawing::Color::fromRgb(0x0000FF)));

    const QByteArray shadow = "<a:effectLst><a:outerShdw blurRad=\"40000\" dist=\"20000\"><a:srgbClr val=\"000000\"/></a:outerShdw></a:effectLst>";
    const Scene bars = partsWith("barChart", "<c:spPr>" + red + shadow + "</c:spPr><c:invertIfNegative val=\"1\"/>", values);
    // The series has three bars but one shadow: a single item carries the effect for all, so that
    // no bar casts its shadow on the next.
    EXPECT_EQ(1, std::count_if(bars.items.begin(), bars.items.end(), [](const SceneItem &item) { return !item.effects.isEmpty(); }));
    // The second value is -5. The inverted bar has the background colour of the theme instead of
    // red.
    EXPECT_EQ(1, colored(bars, Part::Series, drawing::Color(drawing::Color::Background1))) << "the bar below zero";
}

// What all cast their shadow with showed through: a column without fill stayed, and pale ones were dark.
TEST(ChartScene, nothingShowsThroughColumnsAndSlices)
{
    const QByteArray shadow = "<a:effectLst><a:outerShdw blurRad=\"40000\" dist=\"20000\"><a:srgbClr val=\"000000\"/></a:outerShdw></a:effectLst>";
    // The series is blue and opaque, and its second point has a fill of its own, so blue that is
    // found under that point comes from something painted for the whole series.
    const auto sceneOf = [](const QByteArray &kind, const QByteArray &effects, const QByteArray &fill) {
        const QByteArray series = "<c:ser><c:idx val=\"0\"/><c:spPr><a:solidFill><a:srgbClr val=\"0000FF\"/></a:solidFill>" + effects
            + "</c:spPr><c:dPt><c:idx val=\"1\"/><c:spPr>" + fill + "</c:spPr></c:dPt>" + points("val", "numCache", { "4", "4", "4" }) + "</c:ser>";
        return makeScene(read(chartOf("<c:" + kind + ">" + series + "<c:axId val=\"1\"/><c:axId val=\"2\"/></c:" + kind + ">")), { 8000, 6000 });
    };
    // How many filled items may cover the middle of the point: none when it has no fill, and just
    // its own when it is half transparent.
    const std::pair<const char *, int> fills[]
        = { { "<a:noFill/>", 0 }, { "<a:solidFill><a:srgbClr val=\"FF0000\"><a:alpha val=\"50000\"/></a:srgbClr></a:solidFill>", 1 } };
    for (const char *kind : { "barChart", "pieChart" }) {
        for (const QByteArray &effects : { QByteArray("<a:effectLst/>"), shadow }) {
            for (const auto &[fill, painted] : fills) {
                const Scene scene = sceneOf(kind, effects, fill);
                const auto own = std::find_if(scene.items.begin(), scene.items.end(), [](const SceneItem &item) { return item.of == PartRef { Part::Series, 0, 1 }; });
                ASSERT_NE(scene.items.end(), own);
                const QPointF middle = own->path.boundingRect().center();
                // Counts items of the series that have a fill and contain the middle. The item of
                // the point itself is among them when it is filled.
                EXPECT_EQ(painted, std::count_if(scene.items.begin(), scene.items.end(), [&](const SceneItem &item) {
                    return item.of.part == Part::Series && item.fill.type() != drawing::FillNone && item.path.contains(middle);
                })) << kind << effects.constData() << fill;
                // The point is found by a click even where it has no fill.
                EXPECT_TRUE(scene.at(middle, 10) == own->of) << "a click there";
            }
        }
    }
    // Full opacity, written out: a colour with an alpha value isn't necessarily one that lets
    // something through.
    const QByteArray opaque = "<a:solidFill><a:srgbClr val=\"FF0000\"><a:alpha val=\"100000\"/></a:srgbClr></a:solidFill>";
    const Scene pie = sceneOf("pieChart", shadow, opaque);
    EXPECT_TRUE(std::none_of(pie.items.begin(), pie.items.end(), [](const SceneItem &item) { return item.of.point == 1 && item.effects.hasVisibleEffect(); }))
        << "a shadow on its neighbours";
    // Charts with depth draw several faces for a point. Without a fill none of them may have one,
    // the shaded sides included.
    for (const char *kind : { "bar3DChart", "pie3DChart" }) {
        const Scene scene = sceneOf(kind, {}, fills[0].first);
        EXPECT_TRUE(std::none_of(scene.items.begin(), scene.items.end(), [](const SceneItem &item) {
            return item.of == PartRef { Part::Series, 0, 1 } && item.fill.type() != drawing::FillNone;
        })) << "the shade on its sides: " << kind;
    }
}

// A whole radar group with the tested value between 1 and 3, for numbers at the limits of what a
// scale can hold.
static QByteArray radarOf(const char *value)
{
    return "<c:radarChart><c:ser>" + points("val", "numCache", { "1", value, "3" }) + "</c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:radarChart>";
}

TEST(ChartScene, areasInSpaceStandWithTheFirstOneInFront)
{
    Workbook book;
    const auto root = newChart(ChartType(0x13000), book);
    // Remembers the series of the last item that belongs to one, which lies in front, as later
    // items cover earlier ones. The markup is written anew at each call, so changes to the chart
    // between the calls count.
    const auto lastPainted = [&root] {
        int series = -1;
        for (const SceneItem &item : makeScene(read(root->toMarkup()), { 8000, 6000 }).items)
            series = item.of.part == Part::Series ? item.of.series : series;
        return series;
    };
    groupsOf(*root).front()->set("c:grouping", "standard");
    // Flat areas are painted in the order of the series, the third one last. With depth the order
    // is turned round, so the first, index 0, comes last.
    EXPECT_EQ(2, lastPainted());
    groupsOf(*root).front()->rename("c:area3DChart");
    EXPECT_EQ(0, lastPainted());
}

TEST(ChartScene, columnsInSpaceShowTheSidesThatOneSees)
{
    // Ways in a plane where y grows downwards: the bar is 50 long, and its depth goes 8 to the
    // right and 6 up. That is why a box shows three faces.
    const QPointF up(0, -50), right(50, 0), depth(8, -6);
    const struct {
        const char *name;
        QPointF way, across;
        double widthTo;
        bool round;
        // The shade of each visible face in the order of painting. A solid whose width ends at 0
        // has a point instead of a top, so the pyramid has one face less than the box and the cone
        // one less than the cylinder.
        QVector<int> shades;
    } cases[] = {
        { "box", up, { 20, 0 }, 1, false, { 30, 0, 12 } },
        { "below zero, its top at the axis", -up, { 20, 0 }, 1, false, { 30, 0, 12 } },
        { "lying", right, { 0, 20 }, 1, false, { 12, 0, 30 } },
        { "pyramid", up, { 20, 0 }, 0, false, { 30, 0 } },
        { "cylinder", up, { 20, 0 }, 1, true, { 35, 12 } },
        { "cone", up, { 20, 0 }, 0, true, { 35 } },
    };
    for (const auto &c : cases) {
        QVector<int> shades;
        QRectF bounds;
        for (const SolidFace &face : Solid { {}, c.way, c.across, depth, 1, c.widthTo, c.round }.faces()) {
            shades.append(face.shade);
            bounds |= face.outline.boundingRect();
        }
        // The lists are compared in order, so a face painted too early fails as well as a wrong
        // shade.
        EXPECT_EQ(c.shades, shades) << c.name;
        // All faces together must cover at least 20 by 50, the size of the bar without its depth.
        EXPECT_GE(bounds.width() * bounds.height(), 20 * 50) << c.name;
    }
}

// Four dates with steps of 1, 150 and 183 days. Their places must keep these distances, counted
// from the first: 1, 151 and 334 days.
TEST(ChartScene, datesLieAsFarApartAsTheirDays)
{
    Workbook book;
    const auto root = newChart(ChartType(0x32001), book);
    Node *plot = root->find("c:chart/c:plotArea");
    const auto axis = plot->take(axisOf(*root, CategoryAxis));
    axis->rename("c:dateAx");
    plot->put(axis->clone());
    for (Node *series : seriesOf(*root))
        setNumbers(*series->make("c:cat"), { 45000, 45001, 45151, 45334 });
    const Source source = read(root->toMarkup());
    const GroupSpace space = Layout(source, { 0, 0, 400, 300 }).space(source.groups[0]);
    const double day = space.middle(1) - space.middle(0);
    // If all dates fell on one place, the two checks below would hold with zeros, so the day must
    // have a width.
    EXPECT_GT(day, 0);
    EXPECT_NEAR(151 * day, space.middle(2) - space.middle(0), 1e-9);
    EXPECT_NEAR(334 * day, space.middle(3) - space.middle(0), 1e-9);
}

// Share prices of two years had four dates and a hole, over and over, and the axis' own ends and units did nothing.
TEST(ChartScene, axesOfDatesHaveMarksAtRoundTimesAndEndWhereTheySay)
{
    constexpr int January = 45658; // 2025
    // Each case gives the format of the dates, the settings of the axis, and the days as first
    // number, step and count. The labels are those expected from left to right. With 50 days as
    // unit, 1 January is followed by 20 February and 11 April; from 31 January on, steps of a
    // month end on 28 February and 31 March.
    const struct {
        const char *name, *format, *scaling, *units;
        int begin, step, count;
        const char *labels;
    } cases[] = {
        { "each has room", "yyyy-mm-dd", "", "", January, 10, 3, "2025-01-01|2025-01-11|2025-01-21" },
        { "daily", "yyyy-mm-dd", "", "", January + 1, 1, 430, "2025-01-02|2025-04-02|2025-07-02|2025-10-02|2026-01-02" },
        { "names that repeat", "mmm yy", "", "", January, 1, 5, "Jan 25" },
        { "monthly, as years", "yyyy", "", "", January, 30, 36, "2025|2026|2027" },
        { "ends of months", "d mmm", "", "<c:majorUnit val=\"1\"/><c:majorTimeUnit val=\"months\"/>", January + 30, 1, 60, "31 Jan|28 Feb|31 Mar" },
        { "days as unit", "d mmm", "", "<c:majorUnit val=\"50\"/>", January, 1, 120, "1 Jan|20 Feb|11 Apr" },
        { "from this year on", "mmm yy", "<c:min val=\"46023\"/>", "<c:majorTimeUnit val=\"months\"/>", January, 1, 430, "Jan 26|Feb 26|Mar 26" },
        { "further than the data", "yyyy", "<c:max val=\"46800\"/><c:min val=\"45000\"/>", "<c:majorUnit val=\"2\"/><c:majorTimeUnit val=\"years\"/>", January, 1, 9, "2023|2025|2027" },
        { "a unit far too small", "yyyy", "", "<c:majorUnit val=\"0.001\"/>", January, 1, 430, "2025|2026" },
        { "whole months", "mmm", "", "<c:baseTimeUnit val=\"months\"/>", January + 14, 1, 60, "Jan|Feb|Mar" },
    };
    for (const auto &c : cases) {
        QByteArray days, values;
        for (int i = 0; i < c.count; ++i) {
            const QByteArray point = "<c:pt idx=\"" + QByteArray::number(i) + "\"><c:v>";
            days += point + QByteArray::number(c.begin + i * c.step) + "</c:v></c:pt>";
            // Days before 46023, which is 365 days after the first of January above, have the
            // value 1000 and later ones 10. So the scale of the values tells which days were
            // counted.
            values += point + (c.begin + i * c.step < 46023 ? "1000" : "10") + "</c:v></c:pt>";
        }
        const QByteArray count = "<c:ptCount val=\"" + QByteArray::number(c.count) + "\"/>";
        QByteArray markup = chartOf("<c:lineChart><c:ser><c:idx val=\"0\"/><c:cat><c:numRef><c:numCache><c:formatCode>" + QByteArray(c.format) + "</c:formatCode>" + count + days
            + "</c:numCache></c:numRef></c:cat><c:val><c:numRef><c:numCache>" + count + values + "</c:numCache></c:numRef></c:val></c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:lineChart>");
        markup.replace("<c:catAx><c:axId val=\"1\"/>", "<c:catAx><c:axId val=\"1\"/><c:scaling>" + QByteArray(c.scaling) + "</c:scaling>");
        // The axis is renamed last, because the replacements before it look for its old name.
        markup.replace("</c:catAx>", c.units + QByteArray("</c:catAx>")).replace("c:catAx", "c:dateAx");
        const Source source = read(markup);
        const Layout layout(source, { 0, 0, 400, 300 });
        QStringList labels;
        for (const AxisLabel &label : layout.axes().at(0).labels)
            labels.append(label.words);
        EXPECT_EQ(c.labels, labels.join(QLatin1Char('|')).toStdString()) << c.name;
        // Values are as high as those that are shown.
        EXPECT_EQ(*c.scaling && c.count > 100, layout.space(source.groups[0]).value.max < 100) << c.name;
    }
}

TEST(ChartScene, aSingleDateHasAllTheRoom)
{
    // Four points, of which just the second has a date and a value. The empty ones must not take
    // places on the axis, so the single date has the whole width, 1, and its middle is at 0.5.
    QByteArray markup = chartOf("<c:barChart><c:barDir val=\"col\"/><c:ser><c:idx val=\"0\"/>" + points("cat", "numCache", { "", "41791", "", "" })
        + points("val", "numCache", { "", "0.6", "", "" }) + "</c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>");
    markup.replace("c:catAx", "c:dateAx");
    const Source source = read(markup);
    const GroupSpace space = Layout(source, { 0, 0, 400, 300 }).space(source.groups.at(0));
    EXPECT_DOUBLE_EQ(1, space.slot());
    EXPECT_DOUBLE_EQ(0.5, space.middle(1));
}

TEST(ChartScene, groupsOfCategoriesAreNamedBesideBars)
{
    QByteArray markup = chartOf(barsOf({ "1", "2", "3" }));
    markup.replace("\"col\"", "\"bar\"");
    Source source = read(markup);
    // Set in the source directly, before the layout is made from it. The empty name in the middle
    // continues the one before, so Up stands for the first two of three categories.
    source.groups.at(0).series.at(0).outerLevels = { { "Up", "", "Down" } };
    const Layout layout(source, { 0, 0, 400, 300 });
    QRectF names, outer;
    for (const AxisPlace &axis : layout.axes()) {
        for (const AxisLabel &label : axis.labels) {
            if (axis.vertical && label.words == QLatin1String("North"))
                names = label.box;
            else if (label.words == QLatin1String("Up"))
                outer = label.box;
        }
    }
    ASSERT_FALSE(outer.isNull());
    // The box is kept as if the text were level. Turned upright, it reaches half its height to
    // either side of its centre.
    EXPECT_LE(outer.center().x() + outer.height() / 2, names.left() + 1) << "turned, so that its height counts";
    // Along the axis the group takes the room of its categories, two thirds of the plot, and that
    // is the width of its unturned box.
    EXPECT_NEAR(layout.plot().height() * 2 / 3, outer.width(), 1);
}

TEST(ChartScene, labelsTurnAndShowTheSignOfTheirSeriesInItsOrder)
{
    const auto sceneOf = [](const QByteArray &labels, const char *order) {
        // Just this series has labels, so the first label found is its own. The other series has
        // the order 1; with 0 this one stands left of it, with 2 at its right.
        const QByteArray series = "<c:ser><c:idx val=\"0\"/><c:order val=\"" + QByteArray(order) + "\"/>" + labels + points("val", "numCache", { "4" }) + "</c:ser>";
        return makeScene(read(chartOf("<c:barChart><c:barDir val=\"col\"/>" + series + "<c:ser><c:idx val=\"1\"/><c:order val=\"1\"/>"
                             + points("val", "numCache", { "2" }) + "</c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>")), { 8000, 6000 });
    };
    const auto labelOf = [](const Scene &scene) {
        return *std::find_if(scene.texts.begin(), scene.texts.end(), [](const SceneText &text) { return text.of.part == Part::Labels; });
    };
    const QByteArray text = "<c:txPr><a:bodyPr rot=\"-2700000\"/></c:txPr>";
    const Scene plain = sceneOf("<c:dLbls><c:showVal val=\"1\"/></c:dLbls>", "0");
    const Scene turned = sceneOf("<c:dLbls>" + text + "<c:showLegendKey val=\"1\"/><c:showVal val=\"1\"/></c:dLbls>", "0");
    EXPECT_EQ(0, labelOf(plain).rotation);
    // In the scene the rotation is in degrees: -2700000 of the file divided by 60000.
    EXPECT_EQ(-45, labelOf(turned).rotation);
    // The sign of the series beside the label is one more item.
    EXPECT_EQ(plain.items.size() + 1, turned.items.size());
    // Files may name the series in another sequence.
    EXPECT_LT(labelOf(plain).box.left(), labelOf(sceneOf("<c:dLbls><c:showVal val=\"1\"/></c:dLbls>", "2")).box.left());
}

TEST(ChartScene, bubblesHaveTheirLabelsBesideThemAndTheFormatOfTheirCells)
{
    // The format is added to the cache of the x values alone, as the replacement is done before
    // the other points are appended. So 0.1 has to appear as 10% on the axis.
    const QByteArray values = points("xVal", "numCache", { "0.05", "0.1" }).replace("<c:ptCount", "<c:formatCode>0%</c:formatCode><c:ptCount")
        + points("yVal", "numCache", { "1", "2" }) + points("bubbleSize", "numCache", { "9", "9" });
    for (const char *side : { "t", "b", "l", "r" }) {
        // Bubbles have two axes of values, so the category axis is renamed. Its id stays, and the
        // group still finds it.
        const QByteArray chart = chartOf("<c:bubbleChart><c:ser><c:idx val=\"0\"/><c:dLbls><c:dLblPos val=\"" + QByteArray(side) + "\"/><c:showVal val=\"1\"/></c:dLbls>"
            + values + "</c:ser><c:axId val=\"1\"/><c:axId val=\"2\"/></c:bubbleChart>").replace("catAx", "valAx");
        const Scene scene = makeScene(read(chart), { 8000, 6000 });
        QStringList words;
        for (const SceneText &text : scene.texts) {
            words.append(text.runs.front().text);
            // Whichever side is asked for, the centre of the label must lie outside both bubbles.
            for (const SceneItem &item : scene.items)
                EXPECT_FALSE(text.of.part == Part::Labels && item.of.part == Part::Series && item.path.contains(text.box.center())) << side;
        }
        EXPECT_TRUE(words.contains(QStringLiteral("10%"))) << words.join(QLatin1Char(' ')).toStdString();
    }
}

// Two series share an axis, the first with percents and the second with plain numbers. 0.3 is
// still near to 5%, so the axis keeps percents and ends at 35%; 2500 would be read as 250000%, so
// the axis takes the plain format and ends at 3000.
TEST(ChartScene, numbersFarBeyondPercentsMakeTheAxisTheirs)
{
    const struct {
        const char *other; ///< beside percents up to 5%
        QString highest;
    } cases[] = { { "2500", QStringLiteral("3000") }, { "0.3", QStringLiteral("35%") } };
    for (const auto &c : cases) {
        QByteArray series;
        for (const auto &[format, value] : { std::pair<QByteArray, const char *>("0%", "0.05"), std::pair<QByteArray, const char *>("General", c.other) })
            series += "<c:ser>" + points("val", "numCache", { value }).replace("<c:ptCount", "<c:formatCode>" + format + "</c:formatCode><c:ptCount") + "</c:ser>";
        const Source source = read(chartOf("<c:barChart>" + series + "<c:axId val=\"1\"/><c:axId val=\"2\"/></c:barChart>"));
        const Layout layout(source, { 0, 0, 400, 300 });
        for (const AxisPlace &axis : layout.axes()) {
            if (axis.vertical) {
                // Labels run from low to high, so the last one is the end of the scale.
                EXPECT_EQ(c.highest, axis.labels.back().words);
            }
        }
    }
}

TEST(ChartScene, whatLiesBeyondTheAxesIsLeftOut)
{
    // The numbers are the highest value that the axis shows and how many points are left then.
    // With lines, 6 shows all twelve and 5 hides one.
    for (const auto &[type, most, shown] : { std::tuple(65, 5.0, 11), { 65, 6.0, 12 }, { 74, 3.0, 2 }, { 15, 3.0, 2 } }) { // lines, points, bubbles
        Workbook book;
        const auto root = newChart(chartTypeFromApi(type), book);
        axisOf(*root, ValueAxis)->set("c:scaling/c:max", most);
        const Scene scene = makeScene(read(root->toMarkup()), { 8000, 6000 });
        const QRectF plot = scene.plot.adjusted(-1, -1, 1, 1);
        int points = 0;
        for (const SceneItem &item : scene.items) {
            // Bubbles are items of the series themselves, while the other two kinds have markers.
            points += item.of.part == Part::Marker || (type == 15 && item.of.part == Part::Series);
            if (type == 65 && item.of.part == Part::Series) {
                EXPECT_TRUE(plot.contains(item.path.boundingRect()));
                // Where a point lies beyond the axis, the line ends at the edge of the plot. For
                // the third series at a limit of 5 this leaves two pieces; a line bent along the
                // edge would remain one.
                EXPECT_EQ(item.of.series == 2 && most < 5.2 ? 2 : 1, item.path.toSubpathPolygons().size()) << "cut, not bent";
            }
        }
        EXPECT_EQ(shown, points) << type << ' ' << most;
    }
}

// The points lie exactly on y = 2x + 1: 1 gives 3 and 1000 gives 2001. The linear trendline
// therefore meets all four, also when one or both axes are logarithmic, where it has to be drawn
// as a curve or it would miss the points in the middle.
TEST(ChartScene, trendlinesLeadThroughTheirPointsOnAnyAxes)
{
    for (const auto &[along, upwards] : { std::pair(false, false), { true, false }, { false, true }, { true, true } }) {
        Workbook book;
        const auto root = newChart(chartTypeFromApi(74), book);
        Node *series = seriesOf(*root).front();
        setNumbers(*series->make("c:xVal"), { 1, 10, 100, 1000 });
        setNumbers(*series->make("c:yVal"), { 3, 21, 201, 2001 });
        addTrendline(*root, 0, "linear");
        for (const auto &[axis, isLog] : { std::pair(CategoryAxis, along), { ValueAxis, upwards } }) {
            if (isLog)
                axisOf(*root, axis)->set("c:scaling/c:logBase", 10);
        }
        const Scene scene = makeScene(read(root->toMarkup()), { 8000, 6000 });
        QPainterPath line;
        for (const SceneItem &item : scene.items) {
            if (item.of.part == Part::Trendline)
                line = item.path;
        }
        int met = 0;
        // Counts markers of the first series that the line touches; markers of others might be
        // touched by chance.
        for (const SceneItem &item : scene.items)
            met += item.of.part == Part::Marker && item.of.series == 0 && item.path.intersects(line);
        EXPECT_EQ(4, met) << along << upwards;
    }
}

TEST(ChartScene, barsStandOnTheirAxis)
{
    // The axis of the categories crosses at 4, at the highest value or at the usual place. The bar
    // with 5 goes from there to its value: up from 4, down from 6, which is the end of the scale,
    // or up from 0.
    for (const auto &[crosses, from, to] : { std::tuple("<c:crossesAt val=\"4\"/>", 4.0, 5.0), { "<c:crosses val=\"max\"/>", 6.0, 5.0 }, { "", 0.0, 5.0 } }) {
        const Source source = read(chartOf(barsOf({ "5", "0", "0" })).replace("<c:crossAx val=\"2\"/>", QByteArray("<c:crossAx val=\"2\"/>") + crosses));
        const Layout layout(source, { 0, 0, 400, 300 });
        const GroupSpace space = layout.space(source.groups[0]);
        const Scene scene = makeScene(source, { 8000, 6000 });
        const QRectF bar = scene.bounds({ Part::Series, 0, 0 });
        // The layout is made for 400 by 300 and the scene for 8000 by 6000, so its places are
        // multiplied by 20. Which edge of the bar stands on the axis depends on whether the bar
        // goes up or down from it.
        EXPECT_NEAR(space.at(0, from).y() * 20, from < to ? bar.bottom() : bar.top(), 1) << crosses;
        EXPECT_NEAR(space.at(0, to).y() * 20, from < to ? bar.top() : bar.bottom(), 1) << crosses;
    }
}

TEST(ChartScene, survivesAnything)
{
    // Claims two billion points but has one, at the very last index, and another with a negative
    // index and no number. Room for the claimed count can't simply be reserved.
    const QByteArray huge = "<c:pieChart><c:ser><c:val><c:x><c:numCache><c:ptCount val=\"2000000000\"/><c:pt idx=\"1999999999\">"
                            "<c:v>1e308</c:v></c:pt><c:pt idx=\"-5\"><c:v>x</c:v></c:pt></c:numCache></c:x></c:val></c:ser></c:pieChart>";
    // An axis with the id 2 that comes ahead of the usual one. A unit of 1e-9 on such a range
    // would give more marks than could ever be drawn.
    const QByteArray scaled = "<c:valAx><c:axId val=\"2\"/><c:scaling><c:max val=\"1e300\"/><c:min val=\"-1e300\"/></c:scaling>"
                              "<c:majorUnit val=\"1e-9\"/></c:valAx>";
    // Also empty and broken markup, a chart without a group, and series without values. In the
    // last chart the scale begins at the double just before 1e17, so there is nothing between its
    // start and the value.
    for (const QByteArray &chart : { QByteArray(), QByteArray("<c"), chartOf({}), chartOf(huge), chartOf(barsOf({ "1e308", "-1e308", "nan" })),
             chartOf(barsOf({ "1", "2", "3" }), scaled), chartOf("<c:lineChart><c:ser/></c:lineChart>"), chartOf("<c:radarChart><c:ser/></c:radarChart>"),
             chartOf(radarOf("1e308")), chartOf(radarOf("1e17"), "<c:valAx><c:axId val=\"2\"/><c:scaling><c:min val=\"99999999999999980\"/></c:scaling></c:valAx>") }) {
        // The size goes from nothing to 1e300. The limit on the items catches a scene that fills
        // up with marks, and a loop without end would show as a test that doesn't return.
        for (const double size : { 0.0, 1.0, 6000.0, 1e300 })
            EXPECT_LT(makeScene(read(chart), { size, size }).items.size(), 30000u);
    }
}
