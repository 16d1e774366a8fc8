/*
 * Tests the print options through the automation interface, on a real presentation in a test
 * program. The fixture opens a new presentation for each test and holds its options. The tests
 * cover the starting values, the link between output type and name, the list of ranges, what is
 * saved with a file, and that exports to PDF neither follow the handout setting nor leave a range
 * behind.
 */
#include "vyn/application/presentation/output/print_options.h"

#include "core/api/enums.h"
#include "core/base/variant.h"
#include "vyn/application/application_for_tests.h"

#include <QProcess>

#include <gtest/gtest.h>

using namespace oldapi;
using zbase::tv_bstr;
using zbase::tv_stdptr;

namespace {

struct PrintOptionsTest : testing::Test {
    PrintOptionsTest() { use(program.addPresentation()); }
    // Also called after reopening a file: the old options belong to the closed presentation and
    // must be let go first.
    void use(KVPresentation *opened)
    {
        presentation = opened;
        options.reset();
        ASSERT_EQ(presentation->get_PrintOptions(options.put()), S_OK);
    }
    // Takes a pointer to a getter and returns its value, so a check fits on one line. EXPECT is
    // used because ASSERT can't return from a function with a result.
    template <class T> T get(HRESULT (vynoldapi::PrintOptions::*getter)(T *))
    {
        T value {};
        EXPECT_EQ((options.get()->*getter)(&value), S_OK);
        return value;
    }
    QString name()
    {
        tv_bstr text;
        options->get_SlideShowName(text.put());
        return text.toQString();
    }
    TestProgram program;
    KVPresentation *presentation = nullptr;
    tv_stdptr<vynoldapi::PrintOptions> options;
};

using Options = vynoldapi::PrintOptions;

}

TEST_F(PrintOptionsTest, beginAsPeopleExpectAndKeepTheirBounds)
{
    EXPECT_EQ(get(&Options::get_PrintColorType), 1);
    EXPECT_EQ(get(&Options::get_Collate), zavTrue);
    EXPECT_EQ(get(&Options::get_FitToPage), zavTrue);
    EXPECT_EQ(get(&Options::get_FrameSlides), zavFalse);
    EXPECT_EQ(get(&Options::get_PrintCopies), 1);
    EXPECT_EQ(get(&Options::get_HandoutOrder), 2);

    // 7 is out of bounds and is ignored.
    options->put_PrintColorType(7);
    EXPECT_EQ(get(&Options::get_PrintColorType), 1);
    options->put_FitToPage(zavFalse);
    // -3 asks for the opposite state, so the false set just before becomes true.
    options->put_FitToPage(ZavTriState(-3));
    EXPECT_EQ(get(&Options::get_FitToPage), zavTrue);

    // The type and its word follow each other, except for code that sets one alone.
    options->put_OutputType(2);
    EXPECT_EQ(name(), QStringLiteral("handouts2"));
    options->put_SlideShowName(tv_bstr(u"notes").get());
    EXPECT_EQ(get(&Options::get_OutputType), 5);
    options->put_SlideShowName(tv_bstr(u"My show").get());
    EXPECT_EQ(get(&Options::get_OutputType), 1);
    options->SetOutputTypeCode(4);
    EXPECT_EQ(name(), QStringLiteral("My show"));
}

TEST_F(PrintOptionsTest, rangesAreKeptAsTyped)
{
    tv_stdptr<vynoldapi::PrintRanges> ranges;
    tv_stdptr<vynoldapi::PrintRange> range, same;
    ASSERT_EQ(options->get_Ranges(ranges.put()), S_OK);
    // Start lies after end on purpose: nothing may swap them.
    ASSERT_EQ(ranges->Add(5, 2, range.put()), S_OK);
    int32_t start = 0, end = 0;
    range->get_Start(&start);
    range->get_End(&end);
    EXPECT_EQ(start, 5);
    EXPECT_EQ(end, 2);
    EXPECT_EQ(ranges->Item(1, same.put()), S_OK);
    EXPECT_EQ(ranges->Item(0, same.put()), E_INVALIDARG);

    tv_stdptr<vynoldapi::PrintRange> second;
    ASSERT_EQ(ranges->Add(7, 8, second.put()), S_OK);
    EXPECT_EQ(range->Delete(), S_OK);
    EXPECT_EQ(range->Delete(), E_INVALIDARG) << "it is gone already";
    // The second range has moved up to place 1, so its start of 7 is found there.
    ASSERT_EQ(ranges->Item(1, same.put()), S_OK);
    same->get_Start(&start);
    EXPECT_EQ(start, 7);
    ranges->ClearAll();
    EXPECT_EQ(ranges->Item(1, same.put()), E_INVALIDARG);
}

TEST_F(PrintOptionsTest, goWithTheFile)
{
    options->put_OutputType(8);
    options->put_PrintColorType(2);
    // None of the three values set here is a starting one, or the checks after reopening would
    // prove nothing.
    options->put_PrintHiddenSlides(zavFalse);
    const QString path = program.file("handouts.pptx");
    ASSERT_EQ(presentation->SaveAs(tv_bstr(path).get(), KVariant::missing(), 11, {}), S_OK);
    presentation->Close(VARIANT_TRUE);
    use(program.open(path));
    EXPECT_EQ(get(&Options::get_OutputType), 8);
    EXPECT_EQ(get(&Options::get_PrintColorType), 2);
    EXPECT_EQ(get(&Options::get_FitToPage), zavTrue);
    EXPECT_EQ(get(&Options::get_PrintHiddenSlides), zavFalse);
    // They belong to the document now, unlike what concerns one job.
    options->put_PrintCopies(3);
    // The number of copies is for one job, so the freshly opened file stays unchanged; the frame
    // below is a setting of the file.
    EXPECT_TRUE(presentation->isSaved());
    options->put_FrameSlides(zavTrue);
    EXPECT_FALSE(presentation->isSaved());
}

/// Who saves a PDF wants the slides, though he printed handouts of some before.
TEST_F(PrintOptionsTest, doNotConcernSavedPdfs)
{
    constexpr int PdfType = 32;
    // With the slide that a new presentation has, this makes four.
    for (int i = 0; i < 3; ++i)
        addSlide(presentation);
    // Type 4 puts six slides on a page, so four slides fit on one page as handouts but need four
    // as slides.
    options->put_OutputType(4);
    const auto pages = [&](const char *name) {
        QProcess reader;
        reader.start(QStringLiteral("pdfinfo"), { program.file(name) });
        reader.waitForFinished();
        // Takes one digit after "Pages:", which is enough for fewer than ten pages. Needs pdfinfo
        // on the machine; without it the text is empty and the checks fail.
        return QString::fromUtf8(reader.readAllStandardOutput()).section(QStringLiteral("Pages:"), 1).trimmed().left(1);
    };
    const auto path = [&](const char *name) { return tv_bstr(program.file(name)); };
    // Runs first with slides 3 to 4, so a range left behind would shorten the later files and show
    // in the range type.
    ASSERT_EQ(presentation->ExportPdfRange(path("range.pdf").get(), 3, 4, nullptr, nullptr), S_OK);
    ASSERT_EQ(presentation->ExportToPdf(path("handouts.pdf").get(), nullptr, nullptr), S_OK);
    ASSERT_EQ(presentation->SaveAs(path("slides.pdf").get(), KVariant::missing(), PdfType, {}), S_OK);
    EXPECT_EQ(pages("handouts.pdf"), QStringLiteral("1"));
    EXPECT_EQ(pages("slides.pdf"), QStringLiteral("4"));
    EXPECT_EQ(get(&Options::get_RangeType), 1) << "a range is for one document only";
    EXPECT_FALSE(presentation->hasFile());
}
