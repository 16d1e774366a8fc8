/*
 * Prints numbered pages into a temporary folder and reads the result back, so that order, blank
 * sheets and failures show in what lands on the disk. Tests set the shared params, the context or
 * the shell's answer and then call print(), which starts the printer afresh for one job. A PDF
 * becomes a short string in sheets(), while the context notes the calls it hears. Settings stay as
 * they are between the jobs of one test.
 */
#include "vyn/io/print/proxy_printer.h"

#include "core/paint/painter_ext.h"
#include "vyn/application/application_for_tests.h"

#include <QProcess>

#include <gtest/gtest.h>

namespace {

/// Pages that show their number.
struct Numbers final : IKPrintContext {
    void OnPrepare(KProxyPrinter *) override { }
    QSizeF GetPageSetup(KProxyPrinter *, int) override { return { 7200, 7200 }; }
    HRESULT DrawPage(KProxyPrinter *, int page, zpt::PainterExt *painter) override
    {
        painter->setFont(QFont(QStringLiteral("DejaVu Sans"), 40));
        (*painter)->drawText(2000, 4000, QString::number(page));
        return S_OK;
    }
    void OnBeforeCopy(KProxyPrinter *, int copy, bool *cancel) override { *cancel = copy == refused; }
    // The number of the copy to cancel; copies count from 1, so 0 lets them all through.
    int refused = 0;

    // What listeners hear, in short.
    QStringList heard;
    void OnAfterStartDoc(KProxyPrinter *) override { heard += QStringLiteral("begin"); }
    void OnBeforeStartPaper(KProxyPrinter *) override { heard += QStringLiteral("sheet"); }
    void OnBeforeStartPage(KProxyPrinter *, int page, bool *skip) override { *skip = page == skipped; }
    void OnStartPage(KProxyPrinter *, int page, zpt::PainterExt *) override { heard += QString::number(page); }
    void OnAfterEndPage(KProxyPrinter *, int page, int) override { heard += QStringLiteral("/%1").arg(page); }
    void OnAfterEndPaper(KProxyPrinter *) override { heard += QStringLiteral("/sheet"); }
    void OnAfterEndDoc(KProxyPrinter *, int) override { heard += QStringLiteral("end"); }
    int skipped = 0;
};

struct PrintJobs : testing::Test {
    // Order matters here: the path is built from the folder, and the printer borrows the context,
    // so it is declared last and goes first.
    QTemporaryDir folder;
    QString path = folder.filePath(QStringLiteral("out.pdf"));
    TestShell shell;
    Numbers pages;
    KProxyPrintParams params;
    KProxyPrinter printer;

    KProxyPrinter::Result print(int first, int last)
    {
        params.outputFile = path;
        // One printer serves several jobs in a test; without this, the ranges and result of the
        // last one could leak into the next.
        printer.Reset();
        printer.Initialize(&shell, &pages, params);
        // By hand, the last page serves as the page count and the first is ignored.
        if (params.manualDuplex)
            printer.AddManualDuplexPages(last);
        else
            printer.AddPageRange(first, last);
        printer.Print();
        return printer.GetResult();
    }
    /// What another program reads, a point for a blank sheet.
    QString sheets() const
    {
        QProcess reader;
        reader.start(QStringLiteral("pdftotext"), { path, QStringLiteral("-") });
        reader.waitForFinished();
        QStringList found = QString::fromUtf8(reader.readAllStandardOutput()).split(QLatin1Char('\f'));
        // The reader ends every page with a form feed, so the last piece is no page. Without any
        // output the split still gives one empty piece, and the result is an empty string.
        found.removeLast();
        for (QString &page : found)
            page = page.trimmed().isEmpty() ? QStringLiteral(".") : page.trimmed();
        return found.join(QString());
    }
};

}

TEST_F(PrintJobs, putSheetsInOrder)
{
    // Five pages on both sides give fronts 1, 3, 5, then the blank back of 5, then 4 and 2:
    // "135.42". A single page has no back and gets no blank sheet. A negative number of copies
    // prints one.
    const struct {
        int first, last, copies;
        bool collate, bothSides;
        const char *sheets;
    } cases[] = {
        { 1, 3, 1, true, false, "123" },
        { 3, 1, 1, true, false, "321" },
        { 1, 2, 2, true, false, "1212" },
        { 1, 2, 2, false, false, "1122" },
        { 1, 2, -3, true, false, "12" },
        { 1, 4, 1, true, true, "1342" }, // fronts, then backs as the turned pile needs them
        { 1, 5, 1, true, true, "135.42" },
        { 1, 1, 1, true, true, "1" },
    };
    for (const auto &c : cases) {
        params.copies = c.copies;
        params.collate = c.collate;
        params.manualDuplex = c.bothSides;
        EXPECT_EQ(print(c.first, c.last), KProxyPrinter::Success);
        EXPECT_EQ(sheets(), QLatin1String(c.sheets));
    }
    // Only the jobs of four and five pages have backs, and each tells the user once.
    EXPECT_EQ(shell.told.size(), 2) << "the user turns the paper, unless there is no back";
}

TEST_F(PrintJobs, thatEndEarlyLeaveTheOldFile)
{
    ASSERT_EQ(print(1, 1), KProxyPrinter::Success);
    // The first copy passes and the second is refused, so the job fails when pages have already
    // been drawn.
    params.copies = pages.refused = 2;
    EXPECT_EQ(print(1, 3), KProxyPrinter::CopyRefused);
    params.manualDuplex = true;
    params.copies = 1;
    // The shell gives this answer when asked to turn the paper, which ends the job between fronts
    // and backs.
    shell.answer = 2;
    EXPECT_EQ(print(1, 3), KProxyPrinter::Aborted);
    EXPECT_EQ(sheets(), QStringLiteral("1"));
    path = QStringLiteral("/nowhere/out.pdf");
    params.manualDuplex = false;
    EXPECT_EQ(print(1, 1), KProxyPrinter::NotStarted);
    EXPECT_EQ(printer.error(), STG_E_PATHNOTFOUND);
}

TEST_F(PrintJobs, tellTheirContext)
{
    // A skipped page still has its sheet and its end, but OnStartPage isn't called: "/2" is heard
    // without a "2" before it.
    pages.skipped = 2;
    print(1, 2);
    EXPECT_EQ(pages.heard.join(QLatin1Char(' ')), QStringLiteral("begin sheet 1 /1 /sheet sheet /2 /sheet end"));
    EXPECT_EQ(sheets(), QStringLiteral("1."));
}

TEST_F(PrintJobs, makePictures)
{
    // The path for a PDF is set by print() as well; the pictures have to come out even so.
    params.pictures = folder.filePath(QStringLiteral("deck.xyz"));
    QFile own(folder.filePath(QStringLiteral("own.txt")));
    ASSERT_TRUE(own.open(QIODevice::WriteOnly) && own.write("own") == 3 && own.flush());
    // The second picture's name is already taken by a link to the user's file. Writing through it
    // would change own.txt, so its three bytes are checked at the end.
    ASSERT_TRUE(QFile::link(QStringLiteral("own.txt"), folder.filePath(QStringLiteral("deck2.png")))); // as a packed folder may bring
    ASSERT_EQ(print(1, 2), KProxyPrinter::Success);
    // 7200 twips are 5 inches, and 480 pixels across them make 96 per inch.
    EXPECT_EQ(QImage(folder.filePath(QStringLiteral("deck2.png"))).size(), QSize(480, 480));
    EXPECT_EQ(own.size(), 3);
}
