/*
 * Starts output jobs on a presentation made for the test, waits for their end and then looks at
 * what lies on disk. The fixture holds the test's program, the presentation and the text that a
 * failing start fills in; its end() turns the event loop until the job tells that it has finished.
 * A job deletes itself then, so its pointer is of no use after end(). Tests that change the
 * environment do so before the start, since the other process inherits it, and put it back
 * afterwards.
 */
#include "vyn/application/presentation/output/copy_job.h"

#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/package.h"
#include "vyn/application/presentation/output/print_helper.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/print_options.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QProcess>
#include <QRegularExpression>

// qpdf reads this while its headers are included, so it has to stand before them; 4 leaves
// std::shared_ptr as the only pointer type in its interface.
#define POINTERHOLDER_TRANSITION 4
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFPageObjectHelper.hh>

namespace {

struct CopyJobTest : testing::Test {
    void SetUp() override
    {
        if (!QFile::exists(QCoreApplication::applicationDirPath() + QLatin1String("/vyn")))
            GTEST_SKIP() << "the program itself isn't built";
    }
    /// What went wrong; "cancelled" for what nobody wanted.
    QString end(CopyJob *job)
    {
        QString told;
        bool hasEnded = false;
        // A cancelled job has an empty problem just like one that succeeded, so isCancelled has to
        // be asked first to tell them apart.
        QObject::connect(job, &CopyJob::finished, job, [&](const QString &problem, bool isCancelled) {
            told = isCancelled ? QStringLiteral("cancelled") : problem;
            hasEnded = true;
        });
        QElapsedTimer patience;
        patience.start();
        // The job reports through this thread's event loop, so simply sleeping here would keep
        // finished from arriving. A job that hangs costs about 60 seconds and then fails the
        // comparison with the text below.
        while (!hasEnded && patience.elapsed() < 60000)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        return hasEnded ? told : QStringLiteral("it doesn't end");
    }

    TestProgram program;
    // Made by program, which therefore has to be declared first: members are initialised in the
    // order of their declaration.
    KVPresentation *presentation = program.addPresentation();
    QString problem;
};

}

TEST_F(CopyJobTest, filesShowThePresentationAsItWasWhenTheyBegan)
{
    PdfRequest pdf;
    pdf.path = program.file("deck.pdf");
    // The copy must be complete when this returns, as the presentation is closed before the event
    // loop runs again.
    CopyJob *job = startPdf(presentation, pdf, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    presentation->Close(VARIANT_FALSE); // people go on
    EXPECT_EQ("", end(job).toStdString());
    QFile file(pdf.path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.read(5) == "%PDF-");
    // When end() returns, the job must already be off the list of running ones.
    EXPECT_TRUE(CopyJob::all().isEmpty());
}

TEST_F(CopyJobTest, replacesFilesOfFoldersThatTakeNoNewOnes)
{
    const QString folder = program.file("team");
    ASSERT_TRUE(QDir().mkpath(folder));
    PdfRequest pdf;
    pdf.path = folder + "/deck.pdf";
    QFile file(pdf.path);
    // Stays open while the job runs. If a new file took this one's place, the handle would still
    // read "old"; finding "%PDF-" through it below shows that the job wrote into the existing
    // file. The flush puts "old" on disk before the job begins.
    ASSERT_TRUE(file.open(QIODevice::ReadWrite) && file.write("old") == 3 && file.flush());
    ASSERT_TRUE(QFile::setPermissions(folder, QFile::ReadOwner | QFile::ExeOwner));
    if (QFileInfo(folder).isWritable())
        GTEST_SKIP() << "the administrator may write anywhere";
    CopyJob *job = startPdf(presentation, pdf, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    EXPECT_EQ("", end(job).toStdString());
    EXPECT_TRUE(file.seek(0) && file.read(5) == "%PDF-");
    // Without the right to write in the folder, the file in it couldn't be deleted afterwards.
    QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

TEST_F(CopyJobTest, printsOnTheChosenPaper)
{
    constexpr QSizeF A3 { 16838, 23811 }; // twips
    // Set in the presentation, not in the choice of printer, so the size has to reach the other
    // process with the copy.
    KPrintHelper(presentation).SetPaperSize(A3);
    PrinterChoice choice;
    choice.file = program.file("paper.pdf");
    CopyJob *job = startPrint(presentation, printJobOfWindow(presentation), choice, {}, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    EXPECT_EQ("", end(job).toStdString());
    QPDF pdf;
    pdf.processFile(choice.file.toLocal8Bit().constData());
    // PDF measures in points of 20 twips: 23811 / 20 is about 1190.5, and with the long side
    // across that is the right edge of the page.
    const auto page = QPDFPageObjectHelper(pdf.getAllPages().at(0)).getMediaBox().getArrayAsRectangle();
    EXPECT_NEAR(page.urx, A3.height() / 20, 2); // slides lie across
}

// Copies lie where files of strangers arrive, which don't choose it.
TEST_F(CopyJobTest, printsInPureBlackWherePeopleChoseIt)
{
    zbase::tv_stdptr<vynoldapi::Shape> box;
    ASSERT_EQ(S_OK, shapesOf(presentation)->AddShape(oldapi::ZavAutoShapeType(1), 10, 10, 200, 100, box.put()));
    PrinterChoice choice;
    choice.file = program.file("paper.pdf");
    for (const int colors : { 2, 3 }) {
        zbase::tv_stdptr<IPrintOption> options;
        presentation->coreDocument()->getPrintOptions(options.put());
        options->setPrintColorType(colors);
        CopyJob *job = startPrint(presentation, printJobOfWindow(presentation), choice, {}, &problem);
        ASSERT_TRUE(job) << problem.toStdString();
        EXPECT_EQ("", end(job).toStdString());
        QPDF pdf;
        pdf.processFile(choice.file.toLocal8Bit().constData());
        std::string drawn;
        // A page may keep its drawing in several streams. getStreamData unpacks them, so that the
        // operators can be searched as text.
        for (QPDFObjectHandle part : QPDFObjectHandle(pdf.getAllPages().at(0)).getPageContents()) {
            const auto data = part.getStreamData();
            drawn.append(reinterpret_cast<const char *>(data->getBuffer()), data->getSize());
        }
        // Looks for a fill colour with three fractions: "0.27 0.45 0.77 rg" matches, while "0 0 0
        // rg" doesn't. Such a colour must be there for 2 and must be missing for 3.
        EXPECT_EQ(colors == 2, QString::fromStdString(drawn).contains(QRegularExpression("0\\.\\d+ 0\\.\\d+ 0\\.\\d+ (rg|scn)")));
    }
}

TEST_F(CopyJobTest, paperIsNoFile)
{
    const QByteArray usual = qgetenv("CUPS_SERVER");
    // CUPS takes a path here as its socket. Nothing listens at this one, so the job fails the same
    // way on computers with and without printers.
    qputenv("CUPS_SERVER", program.file("nobody").toLocal8Bit());
    CopyJob *job = startPrint(presentation, printJobOfWindow(presentation), {}, {}, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    EXPECT_EQ(printFailureText(OLE_E_NOTRUNNING, {}).toStdString(), end(job).toStdString());
    // qgetenv answers empty for a missing variable, too; setting it to empty would leave one
    // behind that wasn't there before.
    usual.isEmpty() ? qunsetenv("CUPS_SERVER") : qputenv("CUPS_SERVER", usual);
}

TEST_F(CopyJobTest, packsThePresentationWithItsFiles)
{
    KSaveRequest save;
    save.path = program.file("deck.pptx");
    save.format = FormatPptx;
    save.saveAs = save.quiet = true;
    ASSERT_EQ(S_OK, presentation->save(save));
    ASSERT_TRUE(QFile::link(QStringLiteral("/etc"), program.file("booth"))); // in a mailed folder
    // The link is followed before anything starts: there is no job, and problem names the real
    // folder instead of "booth".
    EXPECT_FALSE(startPackage(presentation, { program.file("booth"), QStringLiteral("autostart"), true, false, {} }, &problem));
    EXPECT_TRUE(problem.contains(QLatin1String("/etc"))) << qPrintable(problem);
    CopyJob *job = startPackage(presentation, { program.folder.path(), QStringLiteral("package"), true, true, {} }, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    // All that is begun lies in the job's own folder, which goes with it even when its process has to be killed.
    const auto begun = [this] { return QDir(program.folder.path()).entryList({ ".vyn-*", "package*" }, QDir::AllEntries | QDir::Hidden).size(); };
    int most = 0;
    QObject::connect(job, &CopyJob::progressed, job, [&] { most = qMax(most, begun()); });
    EXPECT_EQ("", end(job).toStdString());
    // The job's own folder counts as 1. If "package" were put in place while the rest was still
    // being made, there would be 2; with no progress told at all, it would stay 0.
    EXPECT_EQ(1, most);
    EXPECT_TRUE(QFile::exists(program.file("package/deck.pptx")));
    EXPECT_TRUE(QFile::exists(program.file("package.zip")));
}

TEST_F(CopyJobTest, takesTheOldOnesPlaceWhenAllIsThere)
{
    const QString page = program.file("page.htm");
    const auto content = [&] {
        QFile file(page);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    };
    QFile old(page);
    ASSERT_TRUE(old.open(QIODevice::WriteOnly) && old.write("old") == 3);
    old.close();
    KSaveRequest request;
    request.path = page;
    request.format = FormatHtml;
    CopyJob *job = startExport(presentation, request, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    QObject::connect(job, &CopyJob::progressed, job, &CopyJob::cancel); // once it has begun
    EXPECT_EQ("cancelled", end(job).toStdString());
    EXPECT_EQ("old", content());
    job = startExport(presentation, request, &problem);
    EXPECT_EQ("", end(job).toStdString());
    EXPECT_TRUE(content().contains("<html"));
    // Names that begin with a dot are listed only with QDir::Hidden. Both jobs have to clear up,
    // and the process of the cancelled one may outlive its job.
    const auto isCleared = [this] { return QDir(program.file("")).entryList({ ".vyn-*" }, QDir::AllEntries | QDir::Hidden).isEmpty(); };
    QElapsedTimer patience; // on a busy computer the cancelled one needs a moment
    patience.start();
    while (!isCleared() && patience.elapsed() < 10000)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    EXPECT_TRUE(isCleared());
}

TEST_F(CopyJobTest, picturesOfSlidesReplaceNothingBehindLinks)
{
    const QString own = program.file("own.png"), link = program.file("talk/Slide1.png");
    QFile file(own);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write("own") == 3 && file.flush());
    ASSERT_TRUE(QDir(program.folder.path()).mkdir("talk") && QDir(program.folder.path()).mkdir("temporary") && QFile::link("../own.png", link));
    const QByteArray usual = qgetenv("TMPDIR");
    qputenv("TMPDIR", QFile::encodeName(program.file("temporary"))); // among temporary files, no link is followed
    const PictureRequest pictures { program.file("talk"), QStringLiteral("png"), 640, 0, { 0 } };
    CopyJob *job = startPictures(presentation, pictures, &problem);
    // No ASSERT here: it would leave the test at once, with TMPDIR still changed for those that
    // follow.
    EXPECT_EQ("", job ? end(job).toStdString() : problem.toStdString());
    // exists() follows links, so it would be content with the old link; only both questions
    // together show that a real picture took its place.
    EXPECT_TRUE(QFileInfo::exists(link) && !QFileInfo(link).isSymLink());
    EXPECT_TRUE(QFile::remove(link) && QFile::link("../own.png", link));
    EXPECT_EQ(S_OK, exportPictures(presentation, pictures, [](int, int) { return true; })) << "by scripts";
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
    EXPECT_EQ(3, QFileInfo(own).size());
    EXPECT_TRUE(QFileInfo::exists(link) && !QFileInfo(link).isSymLink());
}

TEST_F(CopyJobTest, leavesNothingThatNobodyWants)
{
    const PictureRequest pictures { program.file("pictures"), QStringLiteral("png"), 640, 0, { 0 } };
    CopyJob *job = startPictures(presentation, pictures, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    // Cancelled before end() has connected to finished, so the job must tell its end later, from
    // the event loop, and not from within cancel().
    job->cancel();
    EXPECT_EQ("cancelled", end(job).toStdString());
    EXPECT_FALSE(QFile::exists(pictures.folder));
    // What can't be written is told.
    QFile file(program.file("file"));
    // Opening creates a plain file, so no folder can be made below it. The start still succeeds,
    // and the failure comes with finished.
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    const PictureRequest nowhere { program.file("file/pictures"), QStringLiteral("png"), 640, 0, { 0 } };
    job = startPictures(presentation, nowhere, &problem);
    ASSERT_TRUE(job) << problem.toStdString();
    EXPECT_TRUE(end(job).contains(QLatin1String("pictures")));
}

TEST_F(CopyJobTest, removesNothingWhereItsStarterEndedBeforeItToldAnything)
{
    QFile own(program.file("own.txt"));
    ASSERT_TRUE(own.open(QIODevice::WriteOnly));
    QProcess maker;
    maker.setWorkingDirectory(QFileInfo(own).path());
    // Input that ends at once is what the process finds when its starter is gone. The folder it is
    // given doesn't exist, and it runs beside own.txt, so clearing up the working directory by
    // mistake would show.
    maker.setStandardInputFile(QProcess::nullDevice());
    maker.start(QCoreApplication::applicationDirPath() + QLatin1String("/vyn"), { QStringLiteral("--job=") + program.file("film") });
    EXPECT_TRUE(maker.waitForFinished(60000));
    EXPECT_TRUE(own.exists()) << "the folder where somebody started the program, with all that was in it";
}
