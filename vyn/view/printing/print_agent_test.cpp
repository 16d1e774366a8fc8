/*
 * Checks the print service on a deck of ten slides: which slides are printed and in what order,
 * how they lie on the paper, and how long notes run over pages. The fixture holds the print
 * options and ranges of the deck itself along with a job. Tests change these first and then ask
 * for a new service, so each service is laid out from the settings of that moment.
 */
#include "vyn/view/printing/print_agent.h"

#include "core/paint/painter_ext.h"
#include "core/text/text_stream.h"
#include "vyn/io/clipboard/text_formats.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/handout_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <gtest/gtest.h>

using zbase::tv_stdptr;

namespace {

// Each test gets its own deck, so options and hidden slides of one don't reach another.
struct PrintPages : testing::Test {
    TestPresentation deck;
    tv_stdptr<IPrintOption> options;
    tv_stdptr<IPrintRanges> ranges;
    PrintJob job;

    PrintPages()
    {
        ISlideLayout *layout = deck.addLayout(deck.addMaster());
        for (int i = 0; i < 10; ++i)
            deck.addSlide(layout);
        deck->getPrintOptions(options.put());
        // The ranges belong to the options, which must be fetched before them.
        options->getPrintRanges(ranges.put());
    }
    tv_stdptr<IPrintService> service()
    {
        tv_stdptr<IPrintService> made;
        EXPECT_EQ(S_OK, _vyCreatePrintService(deck.document.get(), job, made.put()));
        return made;
    }
    /// Positions from 1, in the order of printing.
    std::vector<int> printed()
    {
        std::vector<int> positions;
        const auto pages = service();
        for (int i = 0; i < pages->GetSlideCount(); ++i) {
            // A slide that the deck doesn't know would show up as position 0 rather than pass as
            // another one.
            int index = -1;
            deck->slides()->indexOf(pages->GetSlide(i), &index);
            positions.push_back(index + 1);
        }
        return positions;
    }
};

}

TEST_F(PrintPages, takeTheSlidesThatTheOptionsName)
{
    using Slides = std::vector<int>;
    options->setRangeType(IPrintOption::PrintSlideRange);
    // A range whose start is after its end is printed backwards: 8, 7, 6, 5.
    ranges->add(8, 5, nullptr);
    ranges->add(2, 3, nullptr);
    // An end far beyond the deck is cut to its last slide, which leaves 9 and 10.
    ranges->add(9, 2000000000, nullptr);
    EXPECT_EQ(printed(), Slides({ 8, 7, 6, 5, 2, 3, 9, 10 }));
    // Ranges name the numbers that slides show, not their positions: when the first slide is
    // number 5, the range 5 to 5 is position 1.
    deck->pageSetup()->setFirstSlideNumber(5);
    ranges->clear();
    ranges->add(5, 5, nullptr);
    EXPECT_EQ(printed(), Slides({ 1 }));

    options->setRangeType(IPrintOption::PrintSelection);
    // The selection counts from 0 and is out of order on purpose: 3, 0, 2 are positions 4, 1, 3.
    job.choice.selected = { 3, 0, 2 };
    EXPECT_EQ(printed(), Slides({ 1, 3, 4 })) << "in the order of the document";
    // Index 2 is position 3, which is selected, so it drops out once hidden slides aren't printed.
    deck->slides()->item(2)->setHidden(true);
    options->setPrintHidden(0);
    EXPECT_EQ(printed(), Slides({ 1, 4 }));
}

TEST_F(PrintPages, ofNotesThatNobodyWroteShowTheirSlide)
{
    options->setOutputType(IPrintOption::PrintNotes);
    // Counts from 1, so 2 is the slide at index 1 below.
    job.choice.first = job.choice.last = 2;
    // No page is drawn here: making the service must be enough to put the picture of the slide on
    // its notes page.
    const auto pages = service();
    EXPECT_TRUE(GetPlaceholderShape(deck->slides()->item(1)->getNotesPage(), PlaceholderSlideImage));
    EXPECT_FALSE(GetPlaceholderShape(deck->slides()->item(2)->getNotesPage(), PlaceholderSlideImage)) << "isn't printed";
}

TEST_F(PrintPages, lieOnThePaperAsTheyShould)
{
    const struct {
        int sheet, pages;
        // Higher than wide.
        bool upright;
    } cases[] = { { 1, 10, false }, { 2, 5, true }, { 3, 4, true }, { 8, 3, true }, { 4, 2, true }, { 9, 2, true },
        { 10, 10, true }, { 5, 10, true }, { 7, 10, false } };
    // The counts are rounded up: ten slides in twos, threes and fours take 5, 4 and 3 pages.
    for (const auto &c : cases) {
        options->setOutputType(c.sheet);
        const auto pages = service();
        EXPECT_EQ(pages->GetPageCount(), c.pages) << c.sheet;
        EXPECT_EQ(pages->GetPageSize().height() > pages->GetPageSize().width(), c.upright) << c.sheet;
    }
    // The second of four slides stands beside the first, or below it.
    options->setOutputType(8);
    for (const int order : { IPrintOption::RowsFirst, IPrintOption::ColumnsFirst }) {
        options->setStoredValue(IPrintOption::HandoutOrder, order);
        const auto pages = service();
        // The origin of a slide is its upper left corner, so mapping it gives the place of that
        // corner on the page.
        const QPointF first = pages->GetSlideTransform(0).map(QPointF()), second = pages->GetSlideTransform(1).map(QPointF());
        // Both directions are checked in each pass, so a slide set off diagonally fails too.
        EXPECT_EQ(second.x() > first.x(), order == IPrintOption::RowsFirst);
        EXPECT_EQ(second.y() > first.y(), order == IPrintOption::ColumnsFirst);
    }
}

TEST_F(PrintPages, keepToWhatThePrinterReaches)
{
    // Not centred on the paper, so a layout that went by the paper alone would miss it.
    const QRect reached(600, 300, 15000, 11000);
    const auto placeOfSlide = [&](double paper = 16838) {
        const auto pages = service();
        pages->SetDevice(reached, QSizeF(paper, 11906));
        const QTransform place = pages->GetSlideTransform(0);
        // The slide is 19200 by 10800 twips, wider than the paper of 16838.
        return place.mapRect(QRectF(0, 0, 19200, 10800));
    };
    const QRectF filled = placeOfSlide();
    EXPECT_TRUE(QRectF(reached).adjusted(-1, -1, 1, 1).contains(filled));
    // Width is what limits here: at 15000 wide the slide is 8437.5 high, well within 11000.
    EXPECT_NEAR(filled.width(), reached.width(), 1);
    options->setFrameSlides(1);
    const QRectF framed = placeOfSlide();
    // Leaves 10 twips around for the line of the frame, and 75 at the right and below for the
    // shadow.
    EXPECT_TRUE(QRectF(reached).contains(framed.adjusted(-10, -10, 75, 75))) << "with the shadow of its frame";
    options->setFrameSlides(0);
    // A slide larger than the paper shrinks even where it should keep its size.
    options->setFitToPage(0);
    EXPECT_EQ(placeOfSlide(), filled);
    // Its full width stays although the printer reaches just 15000 of it.
    EXPECT_NEAR(19200, placeOfSlide(19200).width(), 1) << "one as large as the paper keeps it";
}

// A stranger's sheet had a "9" just where people's prices begin.
TEST_F(PrintPages, keepSignsOfTheirSheetFromWhatSlidesSay)
{
    tv_stdptr<IHandoutMaster> sheets;
    ASSERT_EQ(S_OK, deck->createHandoutMaster(sheets.put(), 1));
    VynIndividualShape *sign = LayoutCreator::CreateShape(sheets.get());
    sign->setPresetGeometry(drawing::ShapeRect);
    sign->setExtents({ 3e6, 1e7 });
    sign->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::black)));
    VynIndividualShape *body = deck->slides()->item(0)->getShapeTree()->createShapeForPlaceholder(0, -1);
    body->setPlaceholderType(PlaceholderBody);
    // 46 is the length of the text and has to change with it.
    body->makeTextFrame()->ensureTextStream()->InsertText(0, 0, u"We pay 4500 euros for the whole week in autumn", 46, nullptr, 0);
    const struct {
        int sheet;
        QPointF words; ///< in parts of the page
    } cases[] = { { IPrintOption::PrintHandouts2, { 0.3, 0.25 } }, { IPrintOption::PrintOutline, { 0.3, 0.18 } } };
    for (const auto &[sheet, words] : cases) {
        options->setOutputType(sheet);
        const auto pages = service();
        // 15 twips make a pixel, as in a picture of 96 to the inch.
        const QSize size = (pages->GetPageSize() / 15).toSize();
        zpt::ImagePainter painter(size.width(), size.height(), 1, QImage::Format_RGB32, 0xFFFFFFFF);
        painter.setupPageCoordinate();
        pages->DrawPage(0, &painter);
        painter.end();
        const QImage page = painter.image();
        // Shows that the sheet's sign is painted at all, without which the white pixel below would
        // prove nothing.
        EXPECT_EQ(QColor(Qt::black), page.pixelColor(20, 20));
        // The sign must not show through where the contents of the slide stand.
        EXPECT_EQ(QColor(Qt::white), page.pixelColor(int(words.x() * size.width()), int(words.y() * size.height()))) << sheet;
    }
}

TEST_F(PrintPages, ofLongNotesGoOn)
{
    options->setOutputType(IPrintOption::PrintNotes);
    // Without notes each slide takes one page, the count from which the longer ones below start.
    EXPECT_EQ(10, service()->GetPageCount());
    ISlide *slide = deck->slides()->item(1);
    AbstractTextStream *notes = notesText(slide, true);
    ASSERT_TRUE(notes);
    HtmlFont toPage;
    toPage.link = QStringLiteral("https://example.org");
    std::vector<HtmlParagraph> lines(200);
    // Just the last of the 200 lines bears the link, so it has to turn up on the last page of
    // these notes.
    for (HtmlParagraph &line : lines)
        line.runs = { { QStringLiteral("line"), &line == &lines.back() ? toPage : HtmlFont() } };
    insertText(dynamic_cast<KTextStreamBase *>(notes), 0, lines, HtmlLook::OfTarget);
    const auto pages = service();
    EXPECT_GT(pages->GetPageCount(), 12);
    EXPECT_LT(pages->GetPageCount(), 20);
    EXPECT_EQ(1, pages->GetPageOfSlide(1));
    // The eight slides after this one take a page each at the end: with 15 pages in all, the slide
    // at index 2 would be on page 7.
    EXPECT_EQ(pages->GetPageCount() - 8, pages->GetPageOfSlide(2));
    const int last = pages->GetPageOfSlide(2) - 1;
    // The link isn't reported for a page of the same notes on which its words don't stand.
    EXPECT_TRUE(pages->GetSlideLinks(1, last - 1).empty());
    const std::vector<SlideLink> links = pages->GetSlideLinks(1, last);
    ASSERT_EQ(1u, links.size()) << "where their words stand";
    EXPECT_TRUE(QRectF(QPointF(), pages->GetPageSize()).contains(links[0].rect));

    options->setOutputType(int(PrintSheet::Handouts3WithNotes));
    const auto beside = service();
    EXPECT_GT(beside->GetPageCount(), 6);
    // The first two slides share the first sheet, though the notes of the second go on for pages.
    EXPECT_EQ(0, beside->GetPageOfSlide(1));
    // The slide at index 2 begins a new sheet after the long notes; the eight slides from there
    // on, three to a sheet, take 3.
    EXPECT_EQ(beside->GetPageCount() - 3, beside->GetPageOfSlide(2));
    for (int i = 0; i < 100; ++i)
        notes->InsertParagraph(notes->GetLength() - 1);
    EXPECT_EQ(beside->GetPageCount(), service()->GetPageCount()) << "no place without words";
}
