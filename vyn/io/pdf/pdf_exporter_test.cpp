/*
 * Exports a small presentation and looks at what stands in the file. Deck builds the presentation
 * and writes it to a temporary folder, after a test has changed its options or its text. PDF
 * output is read back by the command-line programs pdfinfo and pdftotext, which must be installed,
 * and OFD output by looking into the archive. Impatient plays a sink that cancels.
 */
#include "vyn/io/pdf/pdf_exporter.h"

#include "core/api/enums.h"
#include "core/base/variant.h"
#include "core/drawing/shape.h"
#include "core/layer/format_guard.h"
#include "core/markup/zip_archive.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/records/print_options.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/view/printing/print_agent.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using zbase::tv_stdptr;

namespace {

// Seven slides fill more than one handout of three or six. The options are the document's own, so
// setting them before write changes the export.
struct Deck {
    Deck()
    {
        ISlideLayout *layout = document.addLayout(document.addMaster());
        for (int i = 0; i < 7; ++i)
            document.addSlide(layout);
        document->getPrintOptions(options.put());
    }
    TestPresentation document;
    tv_stdptr<IPrintOption> options;
    QTemporaryDir folder;

    QString path() const { return folder.filePath(QStringLiteral("out.pdf")); }
    HRESULT write(const PrintJob &job, IKPdfExportNotify *sink = nullptr)
    {
        return KVynPdfExporter(document.document.get()).ExportPdfFile(path(), job, sink);
    }
    /// What another program reads from the file.
    QString info() const { return readBy("pdfinfo", { path() }); }
    // The dash makes pdftotext write to its standard output instead of a file.
    QString text() const { return readBy("pdftotext", { path(), QStringLiteral("-") }); }

private:
    static QString readBy(const char *program, const QStringList &arguments)
    {
        QProcess reader;
        reader.start(QLatin1String(program), arguments);
        reader.waitForFinished();
        // Runs of blanks and line ends become single blanks, so the tests needn't know how a
        // program aligns its columns. A program that is missing gives an empty string, and the
        // expectations fail on that.
        return QString::fromUtf8(reader.readAllStandardOutput()).simplified();
    }
};

/// Cancels at the third question.
struct Impatient : zbase::KFakeUnknown<IKPdfExportNotify> {
    // Only questions are counted; phases and percentages go by without an answer. One yes is
    // enough, as the exporter remembers it.
    HRESULT Notify(int32_t code, VARIANT, VARIANT *result) override
    {
        if (code == MayCancel && ++questions == 3) {
            result->vt = VT_BOOL;
            result->boolVal = VARIANT_TRUE;
        }
        return S_OK;
    }
    int questions = 0;
};

}

TEST(PdfExport, writesThePagesThatTheOptionsAskFor)
{
    const struct {
        int sheet, first, last, pages;
    } cases[] = {
        { 1, -1, -1, 7 }, // slides
        { 1, 5, 3, 3 }, // a range, typed backwards
        { 3, -1, -1, 3 }, // handouts of three
        { 4, -1, -1, 2 }, // of six
        { 5, -1, -1, 7 }, // notes
        { 6, -1, -1, 1 }, // the outline
    };
    for (const auto &c : cases) {
        Deck deck;
        deck.options->setOutputType(c.sheet);
        PrintJob job;
        // 5 to 3 stands for the slides 3, 4 and 5, so three pages; -1 for both leaves the range
        // open.
        job.choice.first = c.first, job.choice.last = c.last;
        ASSERT_EQ(S_OK, deck.write(job)) << c.sheet;
        // The blank after the number keeps 1 from matching 10 or 17.
        EXPECT_TRUE(deck.info().contains(QStringLiteral("Pages: %1 ").arg(c.pages))) << c.sheet << qPrintable(deck.info());
    }
}

TEST(PdfExport, writesNotesWhosePageHasNoPictureOfTheSlide)
{
    Deck deck;
    deck.options->setOutputType(IPrintOption::PrintNotes);
    INotesPage *notes = deck.document->slides()->item(0)->getNotesPage();
    {
        TestStep step(deck.document);
        notes->ensureNotesBody();
        GetPlaceholderShape(notes, PlaceholderBody)->textFrame()->ensureTextStream()->InsertText(0, 0, u"Remember", 8, nullptr, 0);
    }
    ASSERT_EQ(S_OK, deck.write(PrintJob()));
    EXPECT_TRUE(deck.text().contains(QStringLiteral("Remember"))) << qPrintable(deck.text());
}

TEST(PdfExport, namesWhoWroteRemarksUnlessNobodyIsToBeNamed)
{
    for (const bool isNameless : { false, true }) {
        Deck deck;
        {
            const TransactionLockGuard unrecorded(deck.document.document.get(), true);
            tv_stdptr<IComments> comments;
            tv_stdptr<ICommentAuthors> authors;
            tv_stdptr<IComment> remark;
            deck.document->slides()->item(0)->getComments(comments.put());
            deck.document->getCommentAuthors(authors.put());
            comments->Add(remark.put());
            signComment(remark.get(), authors.get(), QStringLiteral("Dora"), QStringLiteral("D"));
            zav::RawParts raw;
            raw.append({ QStringLiteral("attributes/presentation"), QStringLiteral("removePersonalInfoOnSave"), QString(), zbase::byteSource(isNameless ? "1" : "0") });
            deck.document->getRecord()->setRawParts(raw);
            // Without this flag the exporter writes no comments, and the name would be missing in
            // both rounds.
            deck.document->setDataFlag(DKPresentationData::ShowsComments, true);
        }
        ASSERT_EQ(S_OK, KVynPdfExporter(deck.document.document.get()).ExportOfdFile(deck.path(), {}, nullptr));
        // An OFD file is a ZIP archive. The format depends on the method that was called, not on
        // the ending of the path.
        const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(deck.path()));
        ASSERT_TRUE(archive);
        const auto namesHer = [&](const opc::ZipEntry &entry) { return archive->read(entry, entry.unpacked).contains("Dora"); };
        // The two must differ: with names kept, some entry contains "Dora"; when nameless, none
        // may.
        EXPECT_NE(isNameless, std::any_of(archive->entries().begin(), archive->entries().end(), namesHer));
    }
}

TEST(PdfExport, keepsVerticalColumnsTogether)
{
    Deck deck;
    deck.options->setOutputType(IPrintOption::PrintNotes);
    INotesPage *notes = deck.document->slides()->item(0)->getNotesPage();
    {
        TestStep step(deck.document);
        notes->ensureNotesBody();
        drawing::AbstractTextFrame *frame = GetPlaceholderShape(notes, PlaceholderBody)->textFrame();
        // Six characters, a paragraph mark and six more make the 13.
        frame->ensureTextStream()->InsertText(0, 0, u"床前明月光，\r举头望明月。", 13, nullptr, 0);
        ASSERT_EQ(S_OK, frame->SetOrientation(oldapi::zavTextOrientationVerticalFarEast));
    }
    ASSERT_EQ(S_OK, deck.write(PrintJob()));
    // If the characters of a column came back scattered or mixed with the other column, its line
    // would not be found whole.
    for (const char *column : { "床前明月光，", "举头望明月。" })
        EXPECT_TRUE(deck.text().contains(QString::fromUtf8(column))) << qPrintable(deck.text());
}

TEST(PdfExport, leavesNothingWhenItIsStoppedOrCannotWrite)
{
    Deck deck;
    Impatient sink;
    EXPECT_EQ(IoStoppedByUser, deck.write(PrintJob(), &sink));
    // A stopped export must not leave part of a file under its name.
    EXPECT_FALSE(QFile::exists(deck.path()));
    EXPECT_TRUE(FAILED(KVynPdfExporter(deck.document.document.get())
                           .ExportPdfFile(QStringLiteral("/nowhere/out.pdf"), PrintJob(), nullptr)));
}
