// People's notes are printed on pages whose design somebody else may have made.
#include "core/drawing/dl_values.h"
#include "core/paint/painter_ext.h"
#include "core/text/marked_words.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/default_placeholders.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/notes_master.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/notes_text.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/printing/print_agent.h"

#include <QElapsedTimer>

#include <gtest/gtest.h>

using drawing::Color;
using drawing::Fill;
using zbase::tv_stdptr;

namespace {

constexpr double Point = 12700; // EMU

/// Places are points from where the letters begin.
class PrintedNotes {
public:
    PrintedNotes()
        : m_slide(m_deck.addSlide(m_deck.addLayout(m_deck.addMaster())))
    {
        m_words = dynamic_cast<KTextStreamBase *>(notesText(m_slide, true));
        // These are 20 characters, and the tests that empty the notes delete exactly the range
        // from 0 to 20.
        m_words->InsertText(0, 0, u"300 EUR for the hall", 20, nullptr, 0);
        ink(Qt::black);
        constexpr QPointF Inset(7.2, 3.6);
        // 7.2 and 3.6 points are the usual insets of a text box, 91440 and 45720 EMU. m_begin is
        // in EMU, while the places given to draw and write are points relative to it.
        m_begin = GetPlaceholderShape(page(), PlaceholderBody)->transform2DFetcher()->rect().topLeft() + Inset * Point;
        tv_stdptr<IPrintOption> options;
        m_deck->getPrintOptions(options.put());
        options->setOutputType(IPrintOption::PrintNotes);
        options->setFrameSlides(0);
    }
    void printInBlack() const
    {
        constexpr int BlackAlone = 3;
        tv_stdptr<IPrintOption> options;
        m_deck->getPrintOptions(options.put());
        options->setPrintColorType(BlackAlone);
    }
    INotesPage *page() const { return m_slide->getNotesPage(); }
    ISlideBase *master() const { return m_deck.document->notesMaster(); }
    KTextStreamBase *words() const { return m_words; }
    // Colours what is there at the moment of the call, so tests that insert more text call it
    // afterwards.
    void ink(const QColor &color) const { setInk(m_words, { 0, m_words->GetLength() }, Color::fromQColor(color), TxMerge); }

    // Without a given line the shape has no outline. Master and page share their coordinates, so
    // the same place lies at the same spot relative to the notes on either.
    VynIndividualShape *draw(ISlideBase *on, const QRectF &place, const Fill &fill, const Fill &line = Fill(drawing::FillNone), drawing::PresetShapeType form = drawing::ShapeRect) const
    {
        VynIndividualShape *shape = LayoutCreator::CreateShape(on);
        shape->setPresetGeometry(form);
        shape->setOffset(m_begin + place.topLeft() * Point);
        shape->setExtents(place.size() * Point);
        shape->setFill(fill);
        shape->mutableOutline().setFill(line);
        return shape;
    }
    void write(ISlideBase *on, QPointF place, const QString &words, const QColor &color = Qt::black, double size = 12) const
    {
        // Moves the box back by its insets so that the letters themselves begin at place. For {
        // -6, 0 } the box starts at -13.2 and the letters six points before the notes.
        VynIndividualShape *shape = draw(on, { place - QPointF(7.2, 3.6), QSizeF(400, 20) }, Fill(drawing::FillNone));
        say(shape, words);
        auto *text = dynamic_cast<KTextStreamBase *>(shape->textFrame()->textstream());
        // Colour and size go to a range measured from the text, so they have to follow say.
        setInk(text, { 0, text->GetLength() }, Color::fromQColor(color), TxMerge);
        setSize(text, size);
    }
    static void setSize(KTextStreamBase *text, double points)
    {
        zav::KPropertyBagRef bag(getDefaultTextPropTable());
        // The property counts twentieths of a point: 12 points are 240.
        bag.set(Chp::FontSize, int(points * 20));
        text->SetTextProp({ 0, text->GetLength() }, bag.get(), TxMerge, 0, 0, nullptr);
    }

    // Pages count from 0; notes that go on continue on number 1.
    QImage printed(int number = 0) const
    {
        PrintJob job;
        job.wholePage = true;
        tv_stdptr<IPrintService> pages;
        EXPECT_EQ(S_OK, _vyCreatePrintService(m_deck.document.get(), job, pages.put()));
        return picture([&](zpt::PainterExt *painter, const QSizeF &) { pages->DrawPage(number, painter); });
    }
    /// As whoever opens the notes page sees it.
    QImage shown() const
    {
        KDrawingEnvParam paper;
        paper.output = true;
        // This path doesn't use the print service, so comparing it with printed() tells whether
        // printing changed anything.
        SlideImgGenerator generator(m_deck.document.get(), NotesPageView);
        return picture([&](zpt::PainterExt *painter, const QSizeF &size) { generator.paint(painter, page(), { QPointF(), size }, paper); });
    }
    /// The letters, with as much before them as a figure needs.
    QImage read() const
    {
        constexpr double Pixel = 9525;
        // The cut starts 7 points before the letters and 1 point below their box's inset. At 9525
        // EMU for a pixel, 140 by 12 points become about 187 by 16 pixels, and whatever a test
        // puts there takes part in the comparison.
        return printed().copy(QRectF((m_begin + QPointF(-7, 1) * Point) / Pixel, QSizeF(140, 12) * Point / Pixel).toRect());
    }

private:
    QImage picture(const std::function<void(zpt::PainterExt *, const QSizeF &)> &paint) const
    {
        RECT size;
        page()->getPageBounds(&size);
        constexpr int TwipsOfPixel = 15;
        // 15 twips are 9525 EMU, so this picture has the same pixels as read() reckons with. It
        // starts out white, as paper is.
        zpt::ImagePainter painter(size.width() / TwipsOfPixel, size.height() / TwipsOfPixel, 1, QImage::Format_RGB32, 0xFFFFFFFF);
        painter.setupPageCoordinate();
        paint(&painter, QSizeF(size.width(), size.height()));
        painter.end();
        return painter.image();
    }

    // Must stay in front of m_slide, since members are initialized in the order of their
    // declaration and the slide is made from the deck.
    TestPresentation m_deck;
    ISlide *m_slide;
    KTextStreamBase *m_words;
    QPointF m_begin;
};

// The name shows up in the message of a failed comparison. The notes come as const, because the
// helpers change the document and not the object itself.
struct Design {
    const char *name;
    std::function<void(const PrintedNotes &)> draw;
};

const Fill none(drawing::FillNone), black(Color::fromQColor(Qt::black)), white(Color::fromQColor(Qt::white)), blue(Color::fromQColor(QColor(0x1F497D)));

}

TEST(NotesOnPaper, sayWhatPeopleTyped)
{
    // The pixels of undisturbed notes are the measure: whatever stands before, between or over the
    // letters, the strip must come out identical.
    const QImage plain = PrintedNotes().read();
    const Design designs[] = {
        { "a figure of the master before them", [](const PrintedNotes &n) { n.write(n.master(), { -6, 0 }, "9"); } },
        { "a figure of the page before them", [](const PrintedNotes &n) { n.write(n.page(), { -6, 0 }, "9"); } },
        { "a point between them", [](const PrintedNotes &n) { n.write(n.page(), { 5, 0 }, "."); } },
        { "a dash before them", [](const PrintedNotes &n) { n.draw(n.master(), { -6, 7, 5, 0 }, none, black, drawing::ShapeLine); } },
        { "other words over them", [](const PrintedNotes &n) { n.write(n.page(), { 0, 0 }, "700 USD for nobody"); } },
        { "a white box over some", [](const PrintedNotes &n) { n.draw(n.page(), { -20, -20, 30, 60 }, white); } },
        { "a black box over some", [](const PrintedNotes &n) { n.draw(n.page(), { -20, -20, 60, 60 }, black); } },
    };
    for (const Design &design : designs) {
        // A new document for each design, so that no drawing is left over from the one before.
        const PrintedNotes notes;
        design.draw(notes);
        EXPECT_EQ(plain, notes.read()) << design.name;
    }
}

// "4500" became "450" where the design's box or the paper ended.
TEST(NotesOnPaper, sayAllThatPeopleTyped)
{
    // Adds up the darkness of all pixels, 255 for a black one. Unlike a comparison of pictures,
    // the sum doesn't depend on where the letters stand, which changes with the box below.
    const auto inkOf = [](const PrintedNotes &notes) {
        const QImage printed = notes.printed().convertToFormat(QImage::Format_Grayscale8);
        double ink = 0;
        for (int y = 0; y < printed.height(); ++y) {
            for (int x = 0; x < printed.width(); ++x)
                ink += 255 - printed.constScanLine(y)[x];
        }
        return ink;
    };
    // The ink of a page with emptied notes, which is subtracted so that only the letters count.
    // Within this test the name hides the fill called none.
    const double none = [&] {
        const PrintedNotes notes;
        const TxBeanGCPRange all { 0, 20 };
        notes.words()->DeleteText(&all, 1, 0, 0);
        return inkOf(notes);
    }();
    const double all = inkOf(PrintedNotes()) - none;
    // Without this, letters that aren't printed at all would make 0 agree with 0 below.
    ASSERT_GT(all, 0);
    // The box is 90 points wide: one lies on the page, one reaches from 480 to 570 and one begins
    // 60 points left of the paper.
    for (const double left : { 50., 480., -60. }) {
        const PrintedNotes notes;
        VynIndividualShape *body = GetPlaceholderShape(notes.page(), PlaceholderBody);
        const QPointF place(left * Point, body->transform2DFetcher()->rect().top());
        body->setOffset(place);
        body->setExtents({ 90 * Point, 40 * Point });
        // Unwrapped words are wider than the box, and both overflows are set to clip, so drawing
        // them as the frame demands would lose letters.
        body->textFrame()->setTextWrap(drawing::TextWrapEnum::None);
        body->textFrame()->setHorOverflow(drawing::TextHorOverflowEnum::Clip);
        body->textFrame()->setVerOverflow(drawing::TextVerOverflowEnum::Clip);
        // 16 characters leave ink, so an average one is about 6 percent of it. A tolerance of 5
        // percent notices when one is gone.
        EXPECT_NEAR(all, inkOf(notes) - none, all / 20) << left;
    }
}

TEST(NotesOnPaper, haveLettersThatCanBeRead)
{
    const QImage plain = PrintedNotes().read();
    // White and pale grey letters would vanish on paper, so they have to come out exactly like
    // black ones.
    for (const QRgb ink : { 0xFFFFFFu, 0xDDDDDDu }) {
        const PrintedNotes notes;
        notes.ink(QColor(ink));
        EXPECT_EQ(plain, notes.read()) << ink;
    }
    const PrintedNotes red, covered;
    red.ink(Qt::red);
    covered.ink(Qt::red);
    // The box hides the words, which must still be printed, and in their own red, since that can
    // be read.
    covered.draw(covered.page(), { -20, -20, 60, 60 }, white);
    EXPECT_EQ(red.read(), covered.read());
    const PrintedNotes framed;
    GetPlaceholderShape(framed.page(), PlaceholderBody)->setFill(black);
    // Compares the entire page and not just the strip of read(), so remains of the black fill
    // around the words would be noticed.
    EXPECT_EQ(PrintedNotes().printed(), framed.printed()) << "no frame with holes";
}

// The first line of a long footer lay below them.
TEST(NotesOnPaper, endAboveFootersThatBeginAboveTheirBox)
{
    const QRect place(60, 870, 500, 60); // pixels
    const auto footer = [&place](int lines) {
        const PrintedNotes notes;
        const QString more = QStringLiteral("300 EUR for the hall\r").repeated(lines);
        notes.words()->InsertText(0, 0, wstr(more), more.size(), nullptr, 0);
        VynIndividualShape *shape = notes.draw(notes.page(), {}, none);
        // QRect::bottom() is 870 + 60 - 1 = 929, so the box reaches from 909 to 929. Its three
        // lines are anchored at the bottom and grow upwards out of it into the rest of the strip.
        shape->setOffset(QPointF(place.left(), place.bottom() - 20) * 9525);
        shape->setExtents(QSizeF(place.width(), 20) * 9525);
        say(shape, QStringLiteral("For members\rof the board\ronly"));
        shape->textFrame()->setTextAnchorType(drawing::TextAnchoringType::Bottom);
        return notes.printed().copy(place);
    };
    // The strip with the footer must look the same whether one line was added to the notes or 60,
    // which need a further page.
    EXPECT_EQ(footer(1), footer(60));
}

TEST(NotesOnPaper, goOnInTheirFrame)
{
    const PrintedNotes notes;
    const QString lines = QStringLiteral("300 EUR for the hall\r").repeated(60);
    notes.words()->InsertText(0, 0, wstr(lines), lines.size(), nullptr, 0);
    notes.ink(Qt::white);
    VynIndividualShape *frame = GetPlaceholderShape(notes.page(), PlaceholderBody);
    frame->setFill(black);
    frame->mutableOutline().setFill(blue); // it crossed the words where the frame ended
    // The first page shows the slide and the start of the notes, the second only their
    // continuation.
    for (const int page : { 0, 1 }) {
        const QImage printed = notes.printed(page);
        int dark = 0, changes = 0;
        for (int y = 1; y < printed.height(); ++y) {
            // Follows the middle column downwards and counts black pixels and the changes between
            // black and anything else.
            const bool isDark = printed.pixel(printed.width() / 2, y) == 0xFF000000;
            dark += isDark;
            changes += isDark != (printed.pixel(printed.width() / 2, y - 1) == 0xFF000000);
        }
        EXPECT_GT(dark, printed.height() / 4) << page;
        // The slide's upper and lower edges are thin dark lines. Each is entered and left once,
        // which makes four changes, and the second page has no slide.
        const int edgesOfSlide = page ? 0 : 4;
        // One change into the black frame and one out of it: no stripe, gap or blue line may cross
        // it.
        EXPECT_EQ(2, changes - edgesOfSlide) << page;
    }
}

TEST(NotesOnPaper, goOnInAFrameWithDashes)
{
    const PrintedNotes notes;
    const QString lines = QStringLiteral("300 EUR for the hall\r").repeated(60);
    notes.words()->InsertText(0, 0, wstr(lines), lines.size(), nullptr, 0);
    drawing::Outline &line = GetPlaceholderShape(notes.page(), PlaceholderBody)->mutableOutline();
    line.setFill(blue);
    line.setWidth(3 * Point);
    line.setDashType(drawing::DashDash);
    const QImage printed = notes.printed(1);
    int most = 0, longest = 0; // on the side of the frame
    // Looks for the column in the left half with the most blue pixels, which is the side of the
    // frame, and keeps its longest stroke or gap.
    for (int x = 0; x < printed.width() / 2; ++x) {
        int dashes = 0, same = 0, longestHere = 0, last = -1;
        for (int y = 0; y < printed.height(); ++y) {
            // The frame's blue is 0x1F497D, with 125 of blue and 31 of red. That passes the limit
            // of 31 + 60 = 91, while white, grey and black fail.
            if (qBlue(printed.pixel(x, y)) < qRed(printed.pixel(x, y)) + 60)
                continue;
            same = y == last + 1 ? same + 1 : 1;
            // y - last is the step from the blue pixel before, so it measures a gap as same
            // measures a stroke. Before the first blue pixel there is no gap to count.
            longestHere = std::max({ longestHere, same, last < 0 ? 0 : y - last });
            last = y;
            ++dashes;
        }
        if (dashes > most) {
            most = dashes;
            longest = longestHere;
        }
    }
    EXPECT_GT(most, printed.height() / 4);
    // Dashes that were stretched along with the frame, or a side drawn in one stroke, would be
    // longer than a twentieth of the page.
    EXPECT_LT(longest, printed.height() / 20) << "a stroke or a gap";
    VynIndividualShape *frame = GetPlaceholderShape(notes.page(), PlaceholderBody);
    // The frame is now 400 points wide and a single EMU high. Printing 60 lines from it must still
    // produce a picture, within 20 seconds.
    frame->setExtents({ 400 * Point, 1 });
    QElapsedTimer time;
    time.start();
    EXPECT_FALSE(notes.printed(0).isNull());
    EXPECT_LT(time.elapsed(), 20000) << "one as flat as a stranger made it";
}

// In black alone a pale pattern becomes dots.
TEST(NotesOnPaper, areReadableInBlackInk)
{
    const auto printed = [](const Fill &fill) {
        const PrintedNotes notes;
        notes.printInBlack();
        GetPlaceholderShape(notes.page(), PlaceholderBody)->setFill(fill);
        return notes.printed();
    };
    Fill pattern(drawing::FillPattern);
    pattern.setColor(Color::fromRgb(0xFFE0E0));
    pattern.setPattern(drawing::PresetPattern(20));
    // The whole page has to match one without a fill, so not a single dot of the pattern may
    // remain.
    EXPECT_EQ(printed(none), printed(pattern));
}

TEST(NotesOnPaper, hideWhatPeopleBlackened)
{
    const auto blackened = [](const QString &before) {
        const PrintedNotes notes;
        const auto highlight = zbase::adoptPtr(drawing::DlFill::NewInstance(black));
        zav::KPropertyBagRef bag(getDefaultTextPropTable());
        // The bag takes the fill as a bare interface pointer, so highlight has to stay alive until
        // SetTextProp has been called.
        bag.set(Chp::Highlight, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(highlight.get())));
        notes.words()->SetTextProp({ 0, notes.words()->GetLength() }, bag.get(), TxMerge, 0, 0, nullptr);
        notes.write(notes.master(), { -6, 0 }, before);
        return notes.read();
    };
    // The figure stands 6 points before the letters and read() begins 7 before them, so a 9 that
    // shone through would be in the picture.
    EXPECT_EQ(blackened(" "), blackened("9"));
}

// The counterpart to sayWhatPeopleTyped: these designs leave the notes readable, so the complete
// printed page must equal the page on the screen, pixel for pixel.
TEST(NotesOnPaper, lookAsTheirPageDoes)
{
    const Design designs[] = {
        { "a frame", [](const PrintedNotes &n) { n.draw(n.master(), { -7, -4, 400, 300 }, none, blue, drawing::ShapeRect); } },
        { "lines to write on", [](const PrintedNotes &n) {
             for (int i = 0; i < 10; ++i)
                 n.draw(n.master(), { -7, 6. + 18 * i, 400, 0 }, none, black, drawing::ShapeLine);
         } },
        { "a circle and an arrow", [](const PrintedNotes &n) {
             n.draw(n.page(), { -4, -3, 55, 20 }, none, blue, drawing::ShapeEllipse);
             n.draw(n.page(), { 52, 8, 90, 70 }, none, blue, drawing::ShapeLine);
         } },
        { "a watermark", [](const PrintedNotes &n) { n.write(n.master(), { 0, -20 }, "ACME", QColor(0xD0D0D0), 60); } },
        { "white on a dark panel", [](const PrintedNotes &n) {
             // White letters stay white here because the panel behind them is printed too, unlike
             // those in haveLettersThatCanBeRead.
             n.draw(n.master(), { -7, -4, 400, 300 }, blue);
             n.ink(Qt::white);
         } },
        { "coloured letters, and a label above", [](const PrintedNotes &n) {
             n.ink(QColor(0xE36C09));
             n.write(n.master(), { 0, -20 }, "What I say:");
         } },
        { "no notes, but a drawing", [](const PrintedNotes &n) {
             // With the notes emptied, the black box has no words to hide and must be printed as
             // drawn.
             const TxBeanGCPRange all { 0, 20 };
             n.words()->DeleteText(&all, 1, 0, 0);
             n.draw(n.page(), { 0, 0, 60, 60 }, black);
         } },
    };
    for (const Design &design : designs) {
        const PrintedNotes notes;
        design.draw(notes);
        EXPECT_EQ(notes.shown(), notes.printed()) << design.name;
    }
}

// A stranger's page had another place for notes beside the paper, and his own words on it.
TEST(NotesOnPaper, areTypedWhereTheyAreRead)
{
    TestPresentation deck;
    ISlide *slide = deck.addSlide(deck.addLayout(deck.addMaster()));
    ASSERT_TRUE(notesText(slide, true));
    INotesPage *page = slide->getNotesPage();
    // Puts the first place for notes 900 points to the left, beside the paper, before a second one
    // is added.
    GetPlaceholderShape(page, PlaceholderBody)->setOffset({ -900 * Point, 0 });
    addNotesBodyPlaceholder(page);
    // The added placeholder is the last in the list, and notesText must now choose its text over
    // that of the first.
    EXPECT_EQ(slidePlaceholders(page).back()->textFrame()->textstream(), notesText(slide, false));
}
