// What the Home tab does to a selected chart.
#include "core/base/working_time_for_tests.h"
#include "core/chart/chart_edit.h"
#include "core/chart/chart_layer.h"
#include "core/chart/chart_text_frame.h"
#include "core/drawing/dl_values.h"
#include "core/edit/pane_for_tests.h"
#include "core/edit/shape_text_commands.h"
#include "core/layer/command_ids.h"
#include "core/store/trans_guard.h"
#include "core/text/font_info.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"

#include <gtest/gtest.h>

#include <stdexcept>

using namespace chart;

namespace {

// A document with one selected column chart titled "Sales", and the text commands registered for
// its pane. Members are made in the order in which they stand: the frame needs the document of the
// base class, and the chart needs the frame that adopts it.
struct ChartText : testing::Test, drawing::EditedDocument {
    drawing::AbstractShape *frame = add(drawing::ShapeRect, { 1000, 1000, 6000, 4000 });
    KCTChartLayer *chart = adopt<KCTChartLayer>(frame, new KCTChartLayer);
    drawing::KDgTxCmds_ShapeTree commands;

    ChartText()
    {
        Workbook book;
        const std::unique_ptr<Node> root = newChart(ColumnClustered, book);
        setTitle(*root->make("c:chart"), QStringLiteral("Sales"));
        chart->setMarkup(root->toMarkup());
        commands.RegisterTo(control);
        control->shapeSelection()->selectModel(frame, ReplaceSelection);
    }
    const SceneText::Run &wordsOf(Part part)
    {
        // Looks at what the chart lays out, not at its markup, so that inherited formats count,
        // too. The first run of the first text of that part answers for it. A part that shows
        // nothing throws, which fails the test, since a reference can't be empty.
        for (const SceneText &text : chart->scene({ 6000, 4000 })->texts) {
            if (text.of.part == part)
                return text.runs.front();
        }
        throw std::runtime_error("no words");
    }
};

}

TEST_F(ChartText, isFormattedByTheCommandsOfTheHomeTab)
{
    ICommandHandle *font = commands.GetCmdBasicFont();
    ASSERT_TRUE(state(font, CmdBold, StateEnabled));
    const int title = wordsOf(Part::Title).size, axis = wordsOf(Part::Axis).size;
    // With equal sizes the checks below couldn't tell a step from each text's own size from one
    // size for all.
    ASSERT_NE(title, axis);

    // The command is run twice: the first time makes the chart's texts bold, the second time takes
    // that away again.
    EXPECT_EQ(S_OK, run(font, CmdBold));
    EXPECT_TRUE(state(font, CmdBold, StateChecked));
    EXPECT_TRUE(wordsOf(Part::Axis).bold);
    EXPECT_EQ(S_OK, run(font, CmdBold));
    EXPECT_FALSE(wordsOf(Part::Title).bold);
    EXPECT_EQ(S_OK, run(font, CmdUnderline));
    EXPECT_TRUE(chart->markup().contains("u=\"sng\""));

    EXPECT_EQ(S_OK, run(commands.GetCmdChangeFontSize(), CmdIncreaseFontSize));
    // Runs give hundredths of a point and stepFontSize() is asked in twentieths, hence the 5: a
    // size of 1800 goes in as 360, and the answer is multiplied back.
    EXPECT_EQ(stepFontSize(title / 5, true) * 5, wordsOf(Part::Title).size) << "each from its own size";
    EXPECT_EQ(stepFontSize(axis / 5, true) * 5, wordsOf(Part::Axis).size);
}

TEST_F(ChartText, isLeftAloneByAStepThatFails)
{
    const QByteArray before = chart->markup();
    {
        // Nobody sets done, so the guard takes the step back at the end of the block. The text was
        // read within that step, and its words must not vanish from the chart along with it.
        const KTransToolGuard step(document->tool.get(), u"a dialog that somebody cancels");
        ASSERT_TRUE(chart->textFrame({ Part::Title }));
    }
    EXPECT_EQ(before, chart->markup());
}

static QString textOf(drawing::AbstractTextFrame *frame)
{
    EXPECT_TRUE(frame->isInUse()); // as all ask who hold it for later
    // The stream ends paragraphs with a carriage return, which is not part of the words.
    return QString::fromUtf16(frame->textstream()->GetTextContent(0)).remove(QLatin1Char('\r'));
}

TEST_F(ChartText, wordsThatAreTypedGoIntoTheTitle)
{
    // Formats that nobody touches survive a letter.
    chart->edit([](Node &root) {
        Node *paragraph = root.find("c:chart/c:title/c:tx/c:rich/a:p");
        // A size in the paragraph's defaults, an underline and a link in the run: three places
        // that typing has to leave as they are. The link's id needs no target here, since it is
        // kept as it was read.
        paragraph->make("a:pPr/a:defRPr")->setAttribute("sz", "2400");
        paragraph->make("a:r/a:rPr")->setAttribute("u", "sng");
        paragraph->make("a:r/a:rPr/a:hlinkClick")->setAttribute("r:id", "rId7");
        return S_OK;
    });
    const QByteArray before = chart->markup();
    KCTTextFrame *title = chart->textFrame({ Part::Title });
    ASSERT_TRUE(title);
    EXPECT_EQ(QStringLiteral("Sales"), textOf(title));
    EXPECT_EQ(before, chart->markup()) << "looking changes nothing";
    {
        KTransToolGuard step(document->tool.get(), u"type");
        // Position 5 is behind the last letter of "Sales"; the five new ones are a space and the
        // year.
        title->textstream()->InsertText(5, 0, u" 2027", 5, nullptr, 0);
        step.done = 1;
    }
    // This points into the chart's own tree, so it is used up before Undo changes that.
    const Node *paragraph = chart->shown().find("c:chart/c:title/c:tx/c:rich/a:p");
    EXPECT_EQ(QStringLiteral("Sales 2027"), plainText(paragraph->toFragment()));
    ASSERT_TRUE(paragraph->find("a:pPr/a:defRPr") && paragraph->find("a:r/a:rPr"));
    EXPECT_EQ(QStringLiteral("2400"), paragraph->find("a:pPr/a:defRPr")->attribute("sz"));
    EXPECT_EQ(QStringLiteral("sng"), paragraph->find("a:r/a:rPr")->attribute("u"));
    ASSERT_TRUE(paragraph->find("a:r/a:rPr/a:hlinkClick"));
    EXPECT_EQ(QStringLiteral("rId7"), paragraph->find("a:r/a:rPr/a:hlinkClick")->attribute("r:id"));
    document->tool->Undo(0, 1);
    EXPECT_EQ(before, chart->markup());
    // Undo gave back the markup only. The text catches up inside textOf(), which asks isInUse()
    // before it reads.
    EXPECT_EQ(QStringLiteral("Sales"), textOf(title));
    document->tool->Redo(0, 1);
    EXPECT_EQ(QStringLiteral("Sales 2027"), textOf(title));
}

// Other programs showed a price with one more digit than people had typed and seen.
TEST_F(ChartText, othersGetNoLettersThatNobodySeesHere)
{
    const QByteArray before = chart->markup(), end = "<a:t>Sales</a:t></a:r>";
    // If the chart spelled its title in another way, the replacement below would do nothing, and
    // the cases would test a title without the digit.
    ASSERT_TRUE(before.contains(end));
    // Unseen are letters without a fill, with the fill of a group, with an opacity of 0 and with a
    // size of 1 point. Half opacity, an outline around no fill and a raised digit of 8 points can
    // be seen.
    const struct {
        const char *look; ///< of a digit behind the words
        bool isSeen;
    } cases[] = {
        { "<a:rPr><a:noFill/></a:rPr>", false },
        { "<a:rPr><a:grpFill/></a:rPr>", false },
        { "<a:rPr><a:solidFill><a:schemeClr val=\"tx1\"><a:alpha val=\"0\"/></a:schemeClr></a:solidFill></a:rPr>", false },
        { "<a:rPr sz=\"100\"/>", false },
        { "<a:rPr><a:solidFill><a:schemeClr val=\"tx1\"><a:alpha val=\"50000\"/></a:schemeClr></a:solidFill></a:rPr>", true },
        { "<a:rPr><a:ln><a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill></a:ln><a:noFill/></a:rPr>", true },
        { "<a:rPr sz=\"800\" baseline=\"30000\"/>", true },
    };
    for (const auto &c : cases) {
        chart->setMarkup(QByteArray(before).replace(end, end + "<a:r>" + c.look + "<a:t>7</a:t></a:r>"));
        KCTTextFrame *title = chart->textFrame({ Part::Title });
        // The title's text may be left from the round before, while setMarkup() has just put other
        // words under it.
        title->follow();
        title->textstream()->InsertText(5, 0, u" 4500", 5, nullptr, 0);
        const QString words = plainText(chart->shown().find("c:chart/c:title/c:tx/c:rich/a:p")->toFragment());
        // The digit stands in a run of its own behind the words. An unseen one is gone once the
        // title is written, which leaves 4500; a visible one stays behind what was typed and makes
        // it 45007.
        EXPECT_EQ(c.isSeen ? "Sales 45007" : "Sales 4500", words.trimmed().toStdString()) << c.look;
    }
}

// Undo of a format for thousands of charts would lay out each of them.
TEST_F(ChartText, textsFollowOnlyWhenSomebodyAsks)
{
    // The text has to exist before the steps, or there would be nothing that could follow them.
    KCTTextFrame *title = chart->textFrame({ Part::Title });
    ASSERT_EQ(S_OK, run(commands.GetCmdBasicFont(), CmdBold));
    const auto moveInHistory = [&](bool asks) {
        constexpr int Often = 50;
        const WorkingTime time;
        for (int i = 0; i < Often; ++i) {
            document->tool->Undo(0, 1);
            EXPECT_TRUE(!asks || title->isInUse());
            document->tool->Redo(0, 1);
            EXPECT_TRUE(!asks || title->isInUse());
        }
        return time.milliseconds();
    };
    const double asked = moveInHistory(true);
    // The two times are compared with each other, not with a limit, so that the speed of the
    // machine matters less. Moving through the history without asking must take less than half as
    // long.
    EXPECT_GT(asked / 2, moveInHistory(false));
}

// Texts that nobody has looked at since must not write what they were.
TEST_F(ChartText, undoOfHowWordsStandIsWhole)
{
    // Makes the text and doesn't ask it again. After Undo it still has the raised or lowered
    // letters of the step, and a late notice about its lines must not write those into the markup
    // that came back.
    ASSERT_TRUE(chart->textFrame({ Part::Title }));
    const QByteArray before = chart->markup();
    ASSERT_EQ(S_OK, run(commands.GetCmdBaseLineAlignment(), CmdBaseLine));
    ASSERT_NE(before, chart->markup());
    document->tool->Undo(0, 1);
    EXPECT_EQ(before, chart->markup());
}

TEST_F(ChartText, automaticWordsKeepTheirLookWhenSomebodyTypes)
{
    chart->edit([](Node &root) {
        Node *title = root.find("c:chart/c:title");
        // Without c:tx the title's words are automatic. The size is then set in each place that
        // holds a format for them, to be found again after typing.
        title->remove("c:tx");
        for (Node *format : runFormats(*title))
            format->setAttribute("sz", "3000");
        return S_OK;
    });
    KCTTextFrame *title = chart->textFrame({ Part::Title });
    const QString words = textOf(title);
    EXPECT_FALSE(words.isEmpty());
    // The words stay the same, so the underline goes into the title's format and not into words of
    // its own.
    EXPECT_EQ(S_OK, run(commands.GetCmdBasicFont(), CmdUnderline));
    EXPECT_TRUE(chart->markup().contains("u=\"sng\""));
    EXPECT_FALSE(chart->shown().find("c:chart/c:title/c:tx")) << "it still follows the series";
    KTransToolGuard step(document->tool.get(), u"type");
    title->textstream()->InsertText(0, 0, u"A", 1, nullptr, 0);
    // The first letter turns the automatic words into the title's own, and the second has to find
    // its place in what was just written. Positions 0 and 1 put "AB" in front.
    title->textstream()->InsertText(1, 0, u"B", 1, nullptr, 0);
    step.done = 1;
    EXPECT_EQ(QLatin1String("AB") + words, wordsOf(Part::Title).text);
    EXPECT_EQ(3000, wordsOf(Part::Title).size);
}

// Other programs put the year of "Sales 2027" in front of them.
TEST_F(ChartText, hebrewWordsTellFilesThatTheyRunToTheLeft)
{
    const QString sales = QStringLiteral("\u05DE\u05DB\u05D9\u05E8\u05D5\u05EA");
    chart->edit([&](Node &root) {
        root.find("c:chart/c:title")->remove("c:tx");
        Node *series = seriesOf(root).front();
        // With one series left, an automatic title shows the name of that series, which is set
        // below.
        for (Node *other : groupOf(root, series)->all("c:ser")) {
            if (other != series)
                groupOf(root, series)->take(other);
        }
        series->make("c:tx/c:strRef/c:strCache/c:pt/c:v")->setText(sales);
        return S_OK;
    });
    const auto direction = [this](const char *title) {
        // Gives an empty string both for a paragraph without a format and for a format that says
        // nothing of direction.
        const Node *format = chart->shown().find(title)->find("c:tx/c:rich/a:p/a:pPr");
        return format ? format->attribute("rtl") : QString();
    };
    KCTTextFrame *title = chart->textFrame({ Part::Title });
    ASSERT_EQ(sales, textOf(title)) << "from the data";
    KTransToolGuard step(document->tool.get(), u"type");
    title->textstream()->InsertText(sales.size(), 0, u" 2027", 5, nullptr, 0);
    EXPECT_EQ("1", direction("c:chart/c:title"));
    // The order counts. Digits have no direction of their own, so "2028" keeps that of the Hebrew
    // title before it, while the Latin letters of "Sales" take it away.
    for (const auto &[words, toLeft] : { std::pair(sales + QLatin1String(" 2028"), "1"), std::pair(QStringLiteral("2028"), "1"), std::pair(QStringLiteral("Sales"), "") }) {
        // The copy by name is needed because C++17 doesn't let a lambda capture a structured
        // binding. The comma gives edit() the result that it expects.
        chart->edit([&, words = words](Node &root) { return setTitle(*root.find("c:chart"), words), S_OK; });
        EXPECT_EQ(toLeft, direction("c:chart/c:title")) << words.toStdString();
    }
    step.done = 1;
}

TEST_F(ChartText, labelsOnDarkBarsAreAsLightWhileSomebodyTypes)
{
    chart->edit([](Node &root) {
        // A dark blue bar with its labels in the middle, where dark letters could hardly be read.
        setFillIn(*seriesOf(root).front()->make("c:spPr"), "<a:solidFill><a:srgbClr val=\"000080\"/></a:solidFill>");
        setLabels(root, 0, "ctr");
        return S_OK;
    });
    KCTTextFrame *label = chart->textFrame({ Part::Labels, 0, 0 });
    ASSERT_TRUE(label);
    zbase::tv_stdptr<KTextFontBase> font;
    ASSERT_EQ(S_OK, label->textstream()->GetCurTextFont(0, font.put(), nullptr));
    // The property's value is a pointer to a fill, as letters can have more than a plain colour.
    const auto *ink = reinterpret_cast<const drawing::DlFill *>(font->GetPropA(Chp::TextColor, nullptr));
    ASSERT_TRUE(ink);
    // Nobody gave the label this colour: the chart chose it for the dark bar, and the text has to
    // take it over. Comparing the scheme's name and not an RGB value keeps the test independent of
    // the theme.
    EXPECT_EQ(drawing::Color::Background1, ink->inner().color().getScheme());
}

TEST_F(ChartText, axesNameTheFormatOfTheirCellsForOtherPrograms)
{
    const auto shown = [this](const char *format, ChartType type) {
        KTransToolGuard step(document->tool.get(), u"format");
        // The format is given to the cells behind the chart, never to the axis. That the axis
        // names it afterwards is what the test is about.
        EXPECT_EQ(S_OK, chart->edit([&](Node &root) {
            Workbook book = makeWorkbook(root);
            bool inColumns = false;
            book.setFormat(sourceRange(root, &inColumns), QLatin1String(format));
            refreshValues(root, book);
            changeType(root, type);
            return S_OK;
        }));
        step.done = 1;
        return axisOf(chart->shown(), ValueAxis)->find("c:numFmt")->attribute("formatCode");
    };
    EXPECT_EQ(shown("#,##0", ColumnClustered), QLatin1String("#,##0"));
    EXPECT_EQ(shown("0.0%", ColumnClustered), QLatin1String("0.0%"));
    // The cells say the same as in the first case, yet for this type the axis has a percentage.
    EXPECT_EQ(shown("#,##0", ChartType(0xD1000)), QLatin1String("0%"));
}

TEST_F(ChartText, followsAStyleInDepthAndFont)
{
    using namespace drawing;
    Shape3D body;
    body.setTopBevel({ 38100, 38100, BevelCircle });
    body.setContourColor(Color(Color::PlaceholderColor));
    // The body goes into the theme at index 2, the number by which the style refers to it below.
    // Its contour has the placeholder colour, which stands for the colour of whoever refers to it,
    // so 123456 has to appear in the markup.
    document->theme->formats.addShape3D(2, body);
    const Color own = Color::fromRgb(0x123456);
    chart->setStyle({ Part::Title }, { {}, {}, StyleMatrixReference(2, own), FontReference(FontMajor) });
    const QByteArray markup = chart->markup();
    EXPECT_TRUE(markup.contains("<a:bevelT"));
    EXPECT_TRUE(markup.contains("123456"));
    // The title takes the theme's name for its heading font, not a font's own name, and so keeps
    // following the theme.
    EXPECT_EQ(QStringLiteral("+mj-lt"), wordsOf(Part::Title).font);
}

/// Every button of the Home tab asks for them, again and again.
TEST_F(ChartText, answersInTimeWithThousandsOfWrittenLabels)
{
    QByteArray labels = "<c:dLbls>";
    for (int i = 0; i < 20000; ++i)
        labels += "<c:dLbl><c:idx val=\"" + QByteArray::number(i) + "\"/><c:tx><c:rich><a:p><a:r><a:t>x</a:t></a:r></a:p></c:rich></c:tx></c:dLbl>";
    QByteArray markup = chart->markup();
    // In a series the labels have to stand before the categories, so they go in right there. The
    // first match belongs to the first series that has categories.
    const int place = markup.indexOf("<c:cat>");
    ASSERT_GT(place, 0);
    chart->setMarkup(markup.insert(place, labels + "</c:dLbls>"));
    const WorkingTime time;
    // Finding each of 20000 labels by a search from the first one would take about 200 million
    // steps for one question. Ten questions have to be answered within the three seconds.
    for (int button = 0; button < 10; ++button)
        EXPECT_TRUE(state(commands.GetCmdBasicFont(), CmdBold, StateEnabled));
    EXPECT_LT(time.milliseconds(), 3000);
}
