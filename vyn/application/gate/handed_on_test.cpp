/*
 * Checks through real saves, exports, prints and copies when a linked picture gets into what
 * others receive, and how often people are asked. The fixture saves a deck beside a picture of
 * noise and links the slide's background to it by bare name, without any permission. Tests wrap
 * work in answered, which queues answers and counts those used, and then call holdsScan, which
 * judges by the size of the output whether the picture is in it. Since holdsScan empties the
 * folder, it must be called once after the work it judges.
 */
#include "vyn/application/gate/handed_on.h"

#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/blip.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/format_item.h"
#include "core/layer/format_guard.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/application/presentation/output/background_output.h"
#include "vyn/application/presentation/output/copy_job.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/output/print_out.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/automation/shapes/pictures.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/io/clipboard/clipboard_data.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QDir>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QRandomGenerator>

namespace {

// The order of the fields matters: program comes first, because the presentation and the path of
// the scan are made from it.
struct HandedOnTest : testing::Test {
    void SetUp() override
    {
        // The deck gets its place in "own" before the link is set, so that the bare name
        // "scan.png" means the file beside it.
        ASSERT_TRUE(QDir().mkpath(program.file("own")) && QDir().mkpath(program.file("made")) && QDir().mkpath(program.file("older")));
        QImage noise(300, 200, QImage::Format_RGB32); // no format packs it
        QRandomGenerator random(7);
        // The fixed seed gives the same picture in each run. Its 60,000 pixels carry 24 random
        // bits each, about 180,000 bytes that lossless packing can't shrink.
        random.fillRange(reinterpret_cast<quint32 *>(noise.bits()), noise.width() * noise.height());
        ASSERT_TRUE(noise.save(scan));
        ASSERT_EQ(S_OK, save(program.file("own/deck.pptx"), FormatPptx, false));
        showInBackground(QStringLiteral("scan.png"));
    }
    // Makes the link directly in the document's picture store, as an opened file might bring it,
    // so nobody has chosen the picture and exports must ask.
    drawing::Fill linkTo(const QString &link)
    {
        zbase::tv_stdptr<IKDrawingDataMgr> data;
        zbase::tv_stdptr<IKBlipAtom> picture;
        presentation->coreDocument()->getDrawingDataManager(data.put());
        EXPECT_EQ(S_OK, data->pictureStore()->createLink(link, picture.put()));
        drawing::Fill fill(drawing::FillPicture);
        fill.setBlip(drawing::Blip(picture.get()));
        fill.setStretched(true);
        return fill;
    }
    void showInBackground(const QString &link)
    {
        const TransactionLockGuard unrecorded(presentation->coreDocument(), true);
        presentation->coreDocument()->slides()->item(0)->getBackground(1)->setFill(linkTo(link));
    }
    // Drops answers that a failed test may have left, or the next test would take them.
    void TearDown() override { prepareTestAnswers({}); }

    // A copy leaves the presentation at its own path. SetUp passes false, so that own/deck.pptx
    // becomes the owner under which Gate keeps the answers.
    HRESULT save(const QString &path, int format, bool isCopy = true)
    {
        KSaveRequest request;
        request.path = path;
        request.format = format;
        request.quiet = true;
        request.copy = isCopy;
        request.saveAs = !isCopy;
        return presentation->save(request);
    }
    HRESULT print(const QString &path)
    {
        PrinterChoice choice;
        choice.file = path;
        return printPresentation(presentation, {}, choice);
    }
    /// All that was made, and forgets it.
    bool holdsScan()
    {
        qint64 size = 0;
        // Subdirectories count as well, because exporting pictures of the slides may make a folder
        // instead of one file.
        for (QDirIterator file(program.file("made"), QDir::Files, QDirIterator::Subdirectories); file.hasNext();)
            size += QFileInfo(file.next()).size();
        // Without this, work that wrote nothing would pass as output without the scan.
        EXPECT_LT(0, size);
        // Emptied at once, so that the next call doesn't measure this output again.
        EXPECT_TRUE(QDir(program.file("made")).removeRecursively() && QDir().mkpath(program.file("made")));
        constexpr int Packed = 40000; // at least
        return size > Packed;
    }
    /// How many questions came.
    int answered(int answer, const std::function<void()> &work)
    {
        // Three answers wait, and those left over are counted by taking them out: one question
        // leaves 2, and 3 - 2 gives 1. More than three questions would still give 3, so raise this
        // together with the list of answers if a test expects more. Taking them all also leaves
        // none for later work.
        constexpr int Enough = 3;
        prepareTestAnswers({ answer, answer, answer });
        work();
        int left = 0;
        while (takeTestAnswer({}).isValid())
            ++left;
        return Enough - left;
    }

    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString scan = program.file("own/scan.png");
};

}

/// A stranger may have guessed the picture's name, and shown it where nobody sees it.
TEST_F(HandedOnTest, filesForOthersHoldLinkedPicturesWhenPeopleAgreeOrChoseThem)
{
    // A new way to make files for others belongs in this list, so that it goes through refusal,
    // agreement and choice like the rest.
    const std::pair<const char *, std::function<HRESULT(const QString &)>> ways[] = {
        { "a.pdf", [this](const QString &path) { return save(path, FormatPdf); } },
        { "a.ofd", [this](const QString &path) { return save(path, FormatOfd); } },
        { "a.html", [this](const QString &path) { return save(path, FormatHtml); } },
        { "a.docx", [this](const QString &path) { return save(path, FormatDocx); } },
        { "a.png", [this](const QString &path) { return save(path, FormatPng); } },
        { "a.svg", [this](const QString &path) { return save(path, FormatSvg); } },
        { "b.pdf", [this](const QString &path) { return presentation->ExportToPdf(zbase::tv_bstr(path).get(), nullptr, nullptr); } },
        { "pictures", [this](const QString &path) { return presentation->Export(zbase::tv_bstr(path).get(), zbase::tv_bstr("png").get(), 0, 0); } },
        { "paper.pdf", [this](const QString &path) { return print(path); } },
    };
    const auto tryAll = [&](int answer, int questions, bool isHeld) {
        for (const auto &[name, make] : ways) {
            // A lambda can't capture names from a structured binding directly in C++17, hence the
            // references made in the capture.
            EXPECT_EQ(questions, answered(answer, [&, &name = name, &make = make] { EXPECT_EQ(S_OK, make(program.file("made/") + name)) << name; })) << name;
            EXPECT_EQ(isHeld, holdsScan()) << name;
        }
    };
    // A refusal isn't kept: each way asks again, though the one before it was told no.
    tryAll(AnswerNo, 1, false);
    EXPECT_EQ(1, answered(AnswerYes, [this] { EXPECT_EQ(S_OK, save(program.file("made/a.pdf"), FormatPdf)); }));
    EXPECT_TRUE(holdsScan());
    // One yes, given for a PDF, now covers all these ways. The waiting answer is no, so the
    // picture could not get in by a new question.
    tryAll(AnswerNo, 0, true);
    EXPECT_EQ(0, answered(AnswerNo, [this] { EXPECT_EQ(S_OK, save(program.file("made/a.pptx"), FormatPptx)); }));
    QFile later(scan);
    // Moving the file's time by a week makes the earlier yes lapse, although path and contents are
    // unchanged.
    ASSERT_TRUE(later.open(QIODevice::ReadWrite) && later.setFileTime(QDateTime::currentDateTime().addDays(7), QFileDevice::FileModificationTime));
    EXPECT_EQ(1, answered(AnswerYes, [this] { EXPECT_EQ(S_OK, save(program.file("made/a.pdf"), FormatPdf)); })) << "next week's scan has the same name";
    EXPECT_TRUE(holdsScan());
    // An answer is found by owner, wish and file together, so all three must match what was
    // granted.
    Gate::takeBack({ program.file("own/deck.pptx"), Wish::HandOnFile, scan });
    EXPECT_EQ(1, answered(AnswerNo, [this] { EXPECT_EQ(S_OK, save(program.file("made/a.pdf"), FormatPdf)); }));
    EXPECT_FALSE(holdsScan());
    // Choosing the file for this link takes the place of the question: even with no waiting,
    // nothing is asked and the picture is held.
    placesOf(presentation)->allowLink(QStringLiteral("scan.png"), scan);
    tryAll(AnswerNo, 0, true);
    // The choice rests on the permission to read the file. Once that is gone, the picture counts
    // as guessed again.
    Gate::takeBack({ program.file("own/deck.pptx"), Wish::ReadFile, scan });
    EXPECT_EQ(1, answered(AnswerNo, [this] { EXPECT_EQ(S_OK, save(program.file("made/a.pdf"), FormatPdf)); }));
    EXPECT_FALSE(holdsScan()) << "also while it is open";
}

/// Nobody is asked about what the others on the slide show.
TEST_F(HandedOnTest, savedShapesAskForTheirOwnPictures)
{
    zbase::tv_stdptr<vynoldapi::Shape> plain, linked;
    // Both pictures are stored in the presentation at first, not linked, which needs no agreement.
    for (auto *shape : { &plain, &linked })
        ASSERT_EQ(S_OK, shapesOf(presentation)->AddPicture(zbase::tv_bstr(scan).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, -1, -1, shape->put()));
    const VynShapeTree *page = presentation->coreDocument()->slides()->item(0)->getShapeTree();
    // The last child is the shape added last, so this turns "linked" into a linked picture while
    // "plain" keeps its stored one.
    page->childAt(page->childCount() - 1)->setPicture(linkTo(QStringLiteral("scan.png")));
    const auto save = [this](vynoldapi::Shape *shape) { shape->ExportImage(zbase::tv_bstr(program.file("made/a.png")).get()); };
    const auto saveBackground = [&] { exportBackground(drawingOf(page->childAt(0)), program.file("made/b.png")); };
    // The background still shows a guessed link here, so 0 questions means that just the exported
    // shape was looked at. The scan is held because it is stored inside.
    EXPECT_EQ(0, answered(AnswerNo, [&] { save(plain.get()); }));
    EXPECT_TRUE(holdsScan());
    EXPECT_EQ(1, answered(AnswerNo, saveBackground));
    EXPECT_FALSE(holdsScan());
    EXPECT_EQ(1, answered(AnswerNo, [&] { save(linked.get()); }));
    EXPECT_FALSE(holdsScan());
    EXPECT_EQ(1, answered(AnswerYes, [&] { save(linked.get()); }));
    EXPECT_TRUE(holdsScan());
    // The yes given for the shape covers the background too, since both show the same file.
    EXPECT_EQ(0, answered(AnswerNo, saveBackground));
    EXPECT_TRUE(holdsScan());
}

/// Mails and letters get pictures of what was copied, long after people could be asked.
TEST_F(HandedOnTest, otherProgramsSeeLinkedPicturesThatPeopleChoseOrHandedOn)
{
    const auto copied = [this](const char *format) {
        // A yes is ready but must stay unused: copying never asks here and leaves out what nobody
        // agreed to.
        EXPECT_EQ(0, answered(AnswerYes, [this] { EXPECT_EQ(S_OK, copyOut(presentation, vynMimeData::copyOfPages({ presentation->coreDocument()->slides()->item(0) }))); }));
        return vynMimeData::getClipboardMimeData(presentation->coreDocument())->data(QLatin1String(format)).size();
    };
    const auto look = [&](const char *when, bool isSeen) {
        // The PNG shows the noise stretched over the whole slide, so it gets a far higher limit
        // than the SVG, which is held to the 40,000 of holdsScan.
        for (const auto &[format, packed] : { std::pair("image/png", 1000000), std::pair("image/svg+xml", 40000) }) // at least
            EXPECT_EQ(isSeen, copied(format) > packed) << format << ' ' << when;
    };
    look("guessed", false);
    // Permission is given directly, since copying wouldn't ask for it. Each look copies anew and
    // so goes by what is allowed at that moment.
    Gate::allow(Asker::of(presentation), Wish::HandOnFile, scan);
    look("handed on", true);
    Gate::takeBack({ program.file("own/deck.pptx"), Wish::HandOnFile, scan });
    look("taken back", false);
    placesOf(presentation)->allowLink(QStringLiteral("scan.png"), scan);
    look("chosen", true);
}

/// The links of a copied folder may name the files of the first one, while it shows its own.
TEST_F(HandedOnTest, copiedFoldersAskForTheirOwnPictures)
{
    ASSERT_TRUE(QFile::copy(scan, program.file("older/scan.png")));
    // This link names the whole path of the older scan, while a file of the same name lies beside
    // the deck. If the question were about one and the output showed the other, a single yes would
    // not bring the picture in.
    showInBackground(program.file("older/scan.png"));
    EXPECT_EQ(1, answered(AnswerYes, [this] { EXPECT_EQ(S_OK, save(program.file("made/a.pdf"), FormatPdf)); }));
    EXPECT_TRUE(holdsScan());
}

TEST_F(HandedOnTest, macrosThatExportSlideAfterSlideAskOnce)
{
    const auto exportOften = [this] {
        // The step lives through all three saves, so they share one macro number and the first
        // refusal serves the other two.
        const KVApplication::MacroStep macro(KVApplication::getInstance(), QStringLiteral("Export"));
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(S_OK, save(program.file("made/a.pdf"), FormatPdf));
    };
    // The second run is a new step with its own number, so it asks again: one question per run,
    // not one for both.
    for (int run = 0; run < 2; ++run)
        EXPECT_EQ(1, answered(AnswerNo, exportOften));
    EXPECT_FALSE(holdsScan());
}

/// What is made in another process can't ask there.
TEST_F(HandedOnTest, peopleAreAskedBeforeTheyGoOnWorking)
{
    if (!QFile::exists(QCoreApplication::applicationDirPath() + QLatin1String("/vyn")))
        GTEST_SKIP() << "the program itself isn't built";
    for (const int answer : { AnswerNo, AnswerYes }) {
        QString problem = QStringLiteral("it doesn't end");
        PdfRequest request;
        request.path = program.file("made/a.pdf");
        // The question must come while startPdf runs, because answered takes the leftover answers
        // away before the events below are handled.
        EXPECT_EQ(1, answered(answer, [&] {
            CopyJob *job = startPdf(presentation, request, &problem);
            ASSERT_TRUE(job) << problem.toStdString();
            // An empty text means success. The initial text is not empty, so the loop below waits
            // until the job reports or a minute has passed.
            QObject::connect(job, &CopyJob::finished, job, [&](const QString &told) { problem = told; });
        }));
        QElapsedTimer patience;
        patience.start();
        while (!problem.isEmpty() && patience.elapsed() < 60000)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
        EXPECT_EQ("", problem.toStdString());
        EXPECT_EQ(answer == AnswerYes, holdsScan());
    }
}

/// A file's name describes its picture until somebody does.
TEST_F(HandedOnTest, pdfsTellWhatPeopleWroteOfPicturesAndNoNamesOfFiles)
{
    const QString photo = program.file("own/Ann before surgery.png"), deck = program.file("own/photos.pptx");
    ASSERT_TRUE(QFile::copy(scan, photo));
    // A presentation of its own, without the linked background that SetUp gives the other one, so
    // no question disturbs the export.
    KVPresentation *photos = program.addPresentation();
    // The three cases are a picture nobody described, one with real words, and one whose words are
    // merely a file's name.
    for (const char *words : { "", "A cat", "IMG_2034.JPG" }) {
        zbase::tv_stdptr<vynoldapi::Shape> shape;
        ASSERT_EQ(S_OK, shapesOf(photos)->AddPicture(zbase::tv_bstr(photo).get(), oldapi::zavFalse, oldapi::zavTrue, 0, 0, 50, 50, shape.put()));
        // For the empty case nothing is written, so the picture keeps whatever description it got
        // when it was added.
        if (*words) {
            ASSERT_EQ(S_OK, shape->put_AlternativeText(zbase::tv_bstr(words).get()));
        }
    }
    ASSERT_EQ(S_OK, photos->writeCopy(deck, FormatPptx));
    // Tried on the open presentation and again on its saved and reopened copy, so the difference
    // between written words and file names must survive the file.
    for (KVPresentation *each : { photos, program.open(deck) }) {
        const QString path = program.file("made/photos.pdf");
        ASSERT_EQ(S_OK, each->ExportToPdf(zbase::tv_bstr(path).get(), nullptr, nullptr));
        // Joined, so that any further description shows up: if the third picture told its words as
        // well, this would read "A cat|IMG_2034.JPG" and fail.
        EXPECT_EQ("A cat", describedInPdf(path).join('|').toStdString());
    }
}
