/*
 * Opens files of many kinds through a whole program and checks what becomes of them: damaged,
 * foreign, empty, very large or unknown ones, and those that listeners read. A test mostly writes
 * its file first, by a copy of a new presentation or byte by byte, closes that presentation and
 * then opens the file. Openings begun with startOpening have to be waited for before the
 * presentations are counted. The shell of the test program stands in for the user: it replies with
 * `answer` and keeps the messages in `told`. Converter commands, observers and listeners are set
 * for a test and have to be taken back at its end.
 */
#include "core/app/dialog/message_box.h"
#include "core/base/filter_medium.h"
#include "core/base/notify_records.h"
#include "core/base/stream.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/runtime/log.h"
#include "core/runtime/product.h"
#include "core/runtime/running_work.h"
#include "modules/pptxrw/small_file_for_tests.h"
#include "vyn/api/interfaces/application.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/script_objects.h"
#include "vyn/io/clipboard/table_formats.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/io/import/load_callbacks.h"
#include "vyn/io/registration.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/view/panes/pane_lookups.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QImage>
#include <QTimer>

using zbase::adoptPtr;
using zbase::tv_stdptr;

namespace {

/// An office suite that always makes the same of any file, fails for "bad" ones, never ends with "slow" ones and leaves a link for "link". With a new
/// profile it begins anew, and fails where it has been already.
struct ForeignFiles : testing::Test {
    ForeignFiles()
    {
        // The script below copies ready.pptx as its result, so this has to be written before any
        // conversion runs.
        registerConverter();
        KVPresentation *ready = program.addPresentation();
        ready->writeCopy(program.file("ready.pptx"), FormatPptx);
        ready->Close(VARIANT_TRUE);
        QFile script(program.file("convert"));
        script.open(QIODevice::WriteOnly);
        // $1 is the folder for the result, $2 the file and $3 the profile. The first line goes on
        // only if the profile holds a "place" that names another folder than $3; else it notes $3
        // there and fails. So a first run in a fresh profile fails, a second one in the same
        // folder fails too, and one succeeds once the profile with its note lies elsewhere.
        script.write("#!/bin/sh\n[ -e \"$3/place\" ] && [ \"$(cat \"$3/place\")\" != \"$3\" ] || { echo \"$3\" > \"$3/place\"; exit 1; }\n"
                     "case \"$2\" in *bad*) exit 1;; *slow*) sleep 100;;\n"
                     "*link*) cp -s \"$(dirname \"$0\")/ready.pptx\" \"$1/link.pptx\"; exit;; esac\n"
                     "cp \"$(dirname \"$0\")/ready.pptx\" \"$1/$(basename \"$2\" .odp).pptx\"\n");
        // The script is closed when the constructor returns, so its text is on the disk before a
        // test runs it.
        script.setPermissions(QFile::ReadOwner | QFile::ExeOwner);
        zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), script.fileName() + " {folder} {file} {profile}");
    }
    // The value isn't bound to the fixture, so it is emptied here for the tests that follow.
    ~ForeignFiles() override { zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), {}); }

    // The content doesn't matter, as the script never reads $2. What happens is chosen by the
    // name: "bad", "slow" or "link" in it, or none of them.
    QString make(const char *name)
    {
        QFile file(program.file(name));
        file.open(QIODevice::WriteOnly);
        file.write("foreign");
        return file.fileName();
    }

    TestProgram program;
};

}

TEST_F(ForeignFiles, areConvertedAndStayAsTheyAre)
{
    // The quote and the $() would end or change a command that went through a shell unquoted. The
    // name has to come through letter by letter, less its ".odp".
    KVPresentation *opened = program.open(make("it's a $(talk).odp"));
    ASSERT_TRUE(opened);
    EXPECT_TRUE(opened->coreDocument()->slides()->item(0));
    EXPECT_EQ("it's a $(talk)", opened->fullPath()) << "saving it asks for a name";
    EXPECT_EQ(FormatPptx, opened->format());
    EXPECT_EQ(1u, opened->notices().all().count(KPresentationNotices::Converted));
    EXPECT_FALSE(program.open(make("bad.odp")));
    EXPECT_FALSE(program.open(make("link.odp"))) << "it may lead to what the suite can't see";
    EXPECT_FALSE(program.open(make("letter.bin"))) << "other files are none of its business";
}

/// What isn't whole is never saved over: people find their way back, or a name beside it.
// After a crash it stands among the presentations, and the work seems to be there.
TEST(Opening, theSignOfWhoWorksOnADeckLeadsToIt)
{
    TestProgram program;
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(S_OK, made->writeCopy(program.file("talk.pptx"), FormatPptx));
    made->Close(VARIANT_TRUE);
    const QString sign = program.file("~$talk.pptx");
    // Makes an empty file: the temporary QFile creates it on opening and closes it at once.
    QFile(sign).open(QIODevice::WriteOnly);
    program.application->presentations()->startOpening(sign, {});
    // startOpening only begins the work; without waiting the count below could still be 0.
    program.application->presentations()->waitForOpenings();
    ASSERT_EQ(1u, program.application->presentations()->GetCount());
    EXPECT_EQ(program.file("talk.pptx"), program.application->presentations()->presentationAt(0)->fullPath());
}

// One path goes through four states: a spoilt part, a missing end, no content at all, and no
// content but a backup copy. Each state is made from the one before, so the steps can't change
// places.
TEST(DamagedFiles, leadToTheirCopiesOrToAnotherName)
{
    TestProgram program;
    const QString path = program.file("talk.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(S_OK, made->writeCopy(path, FormatPptx));
    made->Close(VARIANT_TRUE);
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    // Kept to mend the file after the first state.
    const QByteArray bytes = file.readAll();
    // A zip file holds the name of a part unpacked, first in front of its data and again in the
    // directory at the end. The first hit is the one with the data behind it. The name has 20
    // letters, so 200 bytes on lies past it.
    const int part = bytes.indexOf("ppt/theme/theme1.xml");
    ASSERT_GT(part, 0);
    file.seek(part + 200); // its packed bytes
    file.write(QByteArray(50, '\0'));
    // The file stays open here for the later states, so the change has to be flushed before the
    // program reads it.
    file.flush();
    program.application->presentations()->startOpening(path, {});
    program.application->presentations()->waitForOpenings();
    ASSERT_EQ(1u, program.application->presentations()->GetCount());
    EXPECT_EQ(1u, program.application->presentations()->presentationAt(0)->notices().all().count(KPresentationNotices::Damaged));
    program.application->presentations()->presentationAt(0)->Close(VARIANT_FALSE);
    file.seek(0);
    file.write(bytes);
    file.flush();
    const qint64 whole = file.size();
    // The directory of a zip file stands at its end, so without the last 100 bytes the parts have
    // to be found in another way.
    ASSERT_TRUE(file.resize(whole - 100));
    KVPresentation *rest = program.open(path);
    ASSERT_TRUE(rest);
    EXPECT_EQ(1u, rest->notices().all().count(KPresentationNotices::Damaged));
    {
        const HomeOfPeople home;
        saveByUser(rest);
    }
    // The name offered differs from the damaged file's, so a user who just agrees doesn't write
    // over it.
    EXPECT_EQ("talk (2)", program.shell.asked);
    // The size is still that of the cut file, so saving hasn't touched it.
    EXPECT_EQ(whole - 100, QFileInfo(path).size());
    rest->Close(VARIANT_FALSE);

    ASSERT_TRUE(file.resize(0));
    KVPresentation *fresh = program.open(path);
    EXPECT_TRUE(program.shell.told.isEmpty()) << "file managers make new documents so";
    fresh->Close(VARIANT_TRUE);
    // The copy has to bear the name under which the program looks for the backup of this very
    // path, in the folder where it keeps them.
    const QString copy = backup::nameFor(program.application->autoRecoverFolder(), path, QStringLiteral(".pptx"));
    made = program.addPresentation();
    // Nothing has made this folder so far, and writing the copy needs it.
    ASSERT_TRUE(QDir().mkpath(program.application->autoRecoverFolder()));
    ASSERT_EQ(S_OK, made->writeCopy(copy, FormatPptx));
    made->Close(VARIANT_FALSE);
    // No comes first because the round with Yes saves and so fills the empty file, after which
    // there would be nothing to ask. No opens the empty file as it is, which counts as saved; Yes
    // opens the copy under the same path, which counts as unsaved until Save.
    for (const int answer : { int(AnswerNo), int(AnswerYes) }) {
        program.shell.told.clear();
        program.shell.answer = answer;
        KVPresentation *opened = program.open(path);
        ASSERT_TRUE(opened);
        EXPECT_EQ(1, program.shell.told.size());
        EXPECT_EQ(path, opened->fullPath());
        EXPECT_EQ(answer == AnswerNo, opened->isSaved()) << "the copy isn't there yet";
        if (answer == AnswerYes) {
            EXPECT_EQ(S_OK, opened->Save());
        }
        opened->Close(VARIANT_FALSE);
    }
    // The list was emptied at the start of the round with Yes, so the one entry is the question
    // about the copy. Save and Close have added none.
    EXPECT_EQ(1, program.shell.told.size()) << "nobody else has worked in the empty one";
    // The file had 0 bytes before, so this shows that Save has written the content of the copy to
    // it.
    EXPECT_GT(QFileInfo(path).size(), 1000);
}

TEST_F(ForeignFiles, areWrittenByTheSuite)
{
    QFile script(program.file("write"));
    script.open(QIODevice::WriteOnly);
    script.write("#!/bin/sh\ncp \"$2\" \"$1/$(basename \"$2\" .pptx).$3\"\n");
    // Unlike the script of the fixture this one may be written by its owner, as it is replaced
    // further down.
    script.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    script.close();
    KVPresentation *deck = program.addPresentation();
    const QString name = deck->fullPath();
    // What can be saved depends on whether the command can be run, so a program that doesn't exist
    // takes the format away.
    zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), QStringLiteral("no-such-program"));
    EXPECT_FALSE(canSaveFormat(FormatOdp)) << "nobody could do it";
    // The third argument is now the kind of file wanted, which the script uses as the ending of
    // its result.
    zrt::product::overrideValue(QStringLiteral("Support/ConverterCommand"), script.fileName() + " {folder} {file} {kind}");
    EXPECT_EQ(S_OK, deck->writeCopy(program.file("out.odp"), FormatOdp));
    EXPECT_GT(QFileInfo(program.file("out.odp")).size(), 1000);
    EXPECT_EQ(name, deck->fullPath()) << "it keeps its own file";
    ASSERT_EQ(S_OK, deck->put_Password(zbase::tv_bstr("word").get()));
    // The script merely copies what it is given, so this shows that the saving succeeds in spite
    // of the password, while the pptx below can't be opened without it.
    EXPECT_EQ(S_OK, deck->writeCopy(program.file("again.odp"), FormatOdp)) << "the suite can't ask for it";
    deck->writeCopy(program.file("locked.pptx"), FormatPptx);
    EXPECT_FALSE(program.open(program.file("locked.pptx"))) << "it keeps its password";

    // Opening for writing empties the script but leaves its permissions, so it can still be run.
    ASSERT_TRUE(script.open(QIODevice::WriteOnly));
    // This script ends without an error but leaves a line of text. The failure has to come from a
    // look at the result, not from the exit code.
    script.write("#!/bin/sh\necho half a file >\"$1/$(basename \"$2\" .pptx).$3\"\n");
    script.close();
    const qint64 before = QFileInfo(program.file("out.odp")).size();
    // Below 0 means a real failure; S_FALSE is 1 and wouldn't pass.
    EXPECT_LT(deck->writeCopy(program.file("out.odp"), FormatOdp), 0);
    EXPECT_EQ(before, QFileInfo(program.file("out.odp")).size()) << "the former file stays";
}

/// Nobody else tells what it needs in its closed room.
TEST(OfficeSuite, convertsThereAndBack)
{
    const QByteArray path = qgetenv("PATH");
    // Programs are looked for in the system's own folders alone. The former value is put back
    // before the final checks and before the test is skipped.
    qputenv("PATH", "/usr/bin:/bin");
    TestProgram program;
    registerConverter();
    const bool isThere = canSaveFormat(FormatOdp);
    // Stays a failure when there is no suite, so that nothing is opened further down and the test
    // reaches the skip.
    HRESULT saved = E_FAIL;
    if (isThere) {
        pptxrw_test::SmallFile sent;
        // A deck by hand: the presentation leads to a slide, this to its layout and that to the
        // master. The slide holds a linked picture whose file the test never makes, so the
        // conversion has to manage without it.
        sent.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
        sent.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
        sent.add("slide.xml", "slide", pptxrw_test::page("sld", "<p:pic><p:nvPicPr><p:cNvPr id=\"2\" name=\"x\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:link=\"rId2\"/></p:blipFill><p:spPr/></p:pic>"),
            { { "slideLayout", "layout.xml" }, { "image", "file:gone.png" } });
        sent.add("layout.xml", "slideLayout", pptxrw_test::page("sldLayout", {}), { { "slideMaster", "master.xml" } });
        sent.add("master.xml", "slideMaster", pptxrw_test::page("sldMaster", {}));
        // The target of the link has to be there; an empty file will do.
        QFile(program.file("plan.pdf")).open(QIODevice::WriteOnly);
        QFile file(program.file("sent.pptx"));
        // The file is still open here when the program reads it, hence the flush as part of the
        // check.
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(sent.bytes()) > 0 && file.flush());
        KVPresentation *talk = program.open(file.fileName());
        ASSERT_TRUE(talk);
        addSlide(talk); // the other one is written as it came
        addLinkedShape(talk, program.file("plan.pdf"));
        saved = talk->writeCopy(program.file("out.odp"), FormatOdp);
    }
    KVPresentation *opened = saved == S_OK ? program.open(program.file("out.odp")) : nullptr;
    qputenv("PATH", path);
    if (!isThere)
        GTEST_SKIP() << "no office suite is installed";
    EXPECT_EQ(S_OK, saved);
    ASSERT_TRUE(opened);
    QStringList files;
    // The callback returns what it was given, so the links are just collected.
    eachClickedAddress(opened, [&](const QString &address) {
        // An address such as "plan.pdf" is completed with the folder of the test, and one that is
        // absolute already stays as it is. Both forms therefore pass the comparison.
        files.append(QDir(program.folder.path()).absoluteFilePath(address));
        return address;
    });
    EXPECT_EQ(QStringList { program.file("plan.pdf") }, files) << "it lies beside both";
}

TEST_F(ForeignFiles, canBeGivenUp)
{
    QElapsedTimer time;
    time.start();
    const int messages = KRunningWork::all().size(); // of what has ended, behind what runs
    program.application->presentations()->startOpening(make("slow.odp"), {});
    // The new work adds one entry to the list, and as it runs it stands first, which is why
    // first() can be cancelled below.
    ASSERT_EQ(messages + 1, KRunningWork::all().size());
    // Lets what the start has queued run before the work is cancelled.
    QCoreApplication::processEvents();
    KRunningWork::all().first()->cancel();
    program.application->presentations()->waitForOpenings();
    // The script sleeps for 100 seconds, so less than 5 shows that it was stopped and not waited
    // for.
    EXPECT_LT(time.elapsed(), 5000);
    EXPECT_EQ(0u, program.application->presentations()->GetCount());
    // Whoever gave up the work himself needs no message about it.
    EXPECT_TRUE(program.shell.told.isEmpty());
}

TEST_F(ForeignFiles, giveTheirSlidesWhileTheWindowPaints)
{
    OpenFreePresentationFileHelper slow, ready;
    // readChosen returns only at its end, so this timer can fire only if events are handled
    // meanwhile. Otherwise nobody would cancel, and the script would sleep for its 100 seconds.
    QTimer::singleShot(50, [] { KRunningWork::all().first()->cancel(); });
    EXPECT_EQ(HRESULT(IoStoppedByUser), slow.readChosen(make("slow.odp"), nullptr));
    EXPECT_EQ(S_OK, ready.readChosen(make("talk.odp"), nullptr));
    EXPECT_TRUE(ready.document()->slides()->item(0));
}

// Whoever only looks for a slide has asked for no more than whoever opens the file, and a small one may want all memory.
TEST(ReusedSlides, areReadNoFurtherThanFilesAreOpenedUnasked)
{
    constexpr int Letters = 3200000;
    using namespace pptxrw_test;
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation><p:sldIdLst><p:sldId id=\"256\" r:id=\"rId1\"/></p:sldIdLst></p:presentation>", { { "slide", "slide.xml" } });
    // The word "text" in the box gives way to 3.2 million letters, all in a single shape.
    file.add("slide.xml", "slide", page("sld", box(2, {}).replace("text", QString(Letters, 'a'))));
    TestProgram program;
    const QString path = program.file("novel.pptx");
    ASSERT_EQ(S_OK, writeWholeFile(path, file.bytes()));
    // The observer captures nothing, so the list has to be static. It is emptied first because it
    // would keep its entries if the test ran again in the same process.
    static QStringList told;
    told.clear();
    zrt::setProblemObserver([](const QString &message) { told << message; });
    OpenFreePresentationFileHelper source;
    const HRESULT read = source.readChosen(path, program.addPresentation());
    // Taken back before the first ASSERT, which may leave the test early.
    zrt::setProblemObserver(nullptr);
    ASSERT_EQ(S_OK, read);
    // The reading succeeds and still yields fewer letters than were written; the one message below
    // tells that the rest is missing.
    EXPECT_GT(Letters, shapeText(source.document()->slides()->item(0)->getShapeTree()->childAt(0)).size());
    EXPECT_EQ(1, told.filter("only a part").size());
}

TEST(Outlines, openAsNewPresentations)
{
    registerOutlines();
    TestProgram program;
    // A presentation under the name of a text file: the content has to decide, not the ending.
    program.addPresentation()->writeCopy(program.file("old.txt"), FormatPptx);
    program.application->presentations()->presentationAt(0)->Close(VARIANT_TRUE);
    const QByteArray endless = "One\n" + QByteArray("\tpoint\n").repeated(1200);
    const struct {
        // `opened` is the name that the document gets. Outlines become new documents without an
        // ending, so "talk.txt" gives "talk"; old.txt is a real presentation and keeps its name.
        // In "talk" the two lines without a tab make two slides and the line with one belongs to
        // the first. The 1200 points of "log" stand under one title and go on over 3 slides.
        const char *name, *content, *opened;
        int slides;
    } cases[] = { { "log.txt", endless.constData(), "log", 3 }, { "talk.txt", "One\n\tpoint\nTwo", "talk", 2 }, { "letter.rtf", "{\\rtf1\\outlinelevel0 One\\par}", "letter", 1 },
        { "old.txt", nullptr, "old.txt", 1 } };
    for (const auto &one : cases) {
        QFile file(program.file(one.name));
        // Without content the file isn't opened for writing, as that would empty the presentation
        // written above.
        if (one.content && file.open(QIODevice::WriteOnly))
            file.write(one.content);
        file.close();
        KVPresentation *opened = program.open(file.fileName());
        ASSERT_TRUE(opened) << one.name;
        EXPECT_EQ(one.opened, QFileInfo(opened->fullPath()).fileName());
        int count = 0;
        opened->coreDocument()->slides()->getCount(&count);
        EXPECT_EQ(one.slides, count) << one.name;
        opened->Close(VARIANT_TRUE);
    }
}

TEST(CustomDocuments, areReadAndWrittenByTheirListener)
{
    TestProgram program;
    program.addPresentation()->writeCopy(program.file("plain.pptx"), FormatPptx);
    program.application->presentations()->presentationAt(0)->Close(VARIANT_TRUE);
    // Reverses the bytes of a file. Done twice it gives the first order again, so the same
    // function locks and unlocks.
    const auto turned = [](const QString &path) {
        QFile file(path);
        file.open(QIODevice::ReadOnly);
        QByteArray bytes = file.readAll();
        std::reverse(bytes.begin(), bytes.end());
        return bytes;
    };
    QFile file(program.file("secret.spptx"));
    file.open(QIODevice::WriteOnly);
    file.write(turned(program.file("plain.pptx")));
    file.close();
    EXPECT_FALSE(program.open(file.fileName())) << "nobody knows it";
    struct Listener : zbase::KFakeUnknown<IKCoreNotify> {
        int OnCoreNotify(zavNotify *notify) override
        {
            auto *question = dynamic_cast<zavCustomSecurityNotify *>(notify);
            // Other notifications pass by; 1 is also what is returned after those that are
            // answered.
            if (!question)
                return 1;
            const QString path = bstrToQString(question->medium->name);
            // The first answer tells whether the file is one of this listener's. For opening and
            // saving it is replaced below by the stream or by the success.
            question->result = path.endsWith(".spptx");
            if (question->code == NotifySecurityOpen) {
                IStream *content = nullptr;
                createStreamOnBytes(turned(path), &content);
                // The stream travels as a number in the result. It isn't released here, so the
                // reference goes to whoever asked.
                question->result = reinterpret_cast<ZVALUE>(content);
            } else if (question->code == NotifySecuritySave) {
                // When saving, the plain package lies in the temporary file, and the listener
                // writes it reversed to the path of the document.
                const QByteArray bytes = turned(bstrToQString(question->temporary->name));
                QFile target(path);
                question->result = target.open(QIODevice::WriteOnly) && target.write(bytes) == bytes.size();
            }
            return 1;
        }
        // A local struct can't use the variables of the function around it, so the lambda is
        // handed over as a member.
        std::function<QByteArray(const QString &)> turned;
    } listener;
    listener.turned = turned;
    program.application->RegisterCoreNotify(1, &listener);
    KVPresentation *opened = program.open(file.fileName());
    ASSERT_TRUE(opened);
    EXPECT_EQ(opened->format(), FormatCustom);
    // Changes the content, so that the bytes before and after saving have to differ.
    opened->coreDocument()->slides()->remove(opened->coreDocument()->slides()->item(0));
    const QByteArray before = turned(file.fileName());
    EXPECT_EQ(opened->Save(), S_OK);
    EXPECT_NE(turned(file.fileName()), before);
    // A zip file begins with "PK". That it does so only after turning shows that the file on the
    // disk is still in the listener's form.
    EXPECT_TRUE(turned(file.fileName()).startsWith("PK"));
    opened->Close(VARIANT_TRUE);
    // The listener is declared after the program and so is destroyed before it; it mustn't stay
    // registered.
    program.application->UnRegisterCoreNotify(1, &listener);
}

TEST(UnknownFiles, areLeftToWhoKnowsThem)
{
    TestProgram program;
    QFile file(program.file("letter.abc"));
    file.open(QIODevice::WriteOnly);
    file.write("something else");
    file.close();
    struct : zbase::KFakeUnknown<IKCoreNotify> {
        int OnCoreNotify(zavNotify *notify) override
        {
            constexpr int UnknownFormat = 0xB0;
            if (notify->code == UnknownFormat) {
                // The record carries the name of the file in a1, and in arg the address of an
                // HRESULT for the reply. IoAlreadyTold there keeps the program from showing its
                // own message.
                name = static_cast<zavNotfiyArg1<QString> *>(notify)->a1;
                *reinterpret_cast<HRESULT *>(notify->arg) = IoAlreadyTold;
            }
            return 1;
        }
        QString name;
    } listener;
    EXPECT_FALSE(program.open(file.fileName()));
    // Without a listener the program tells the user once. The count is compared again after the
    // second try, which must add nothing.
    const int told = program.shell.told.size();
    EXPECT_EQ(told, 1);
    program.application->RegisterCoreNotify(1, &listener);
    EXPECT_FALSE(program.open(file.fileName()));
    program.application->UnRegisterCoreNotify(1, &listener);
    EXPECT_EQ(listener.name, file.fileName());
    EXPECT_EQ(program.shell.told.size(), told) << "the listener has told it";
}

TEST(Opening, largeFilesAreReadInTurns)
{
    TestProgram program;
    constexpr int Slides = 5;
    KVPresentation *made = program.addPresentation();
    KPresentation *document = made->coreDocument();
    int layout = 0;
    // Any layout will do for the further slides; this is the first one of the first master.
    document->slideLayouts()->item(document->designs()->masterItem(0), 0)->getSlideId(&layout);
    // Starts at 1 because the new presentation has a slide already, which makes 5 together.
    for (int i = 1; i < Slides; ++i)
        document->slides()->insert(i, layout, tv_stdptr<ISlide>().put(), 0);
    made->writeCopy(program.file("long.pptx"), FormatPptx);
    made->Close(VARIANT_TRUE);

    tagFILTERMEDIUM medium;
    medium.kind = MediumFile;
    medium.name = bstrFrom(program.file("long.pptx"));
    const KFilterMediumGuardian guardian(medium);
    // The one given up comes first, so the second round also shows that it has left no
    // presentation behind.
    for (const bool isGivenUp : { true, false }) {
        VynOpenArgs args;
        args.source = &medium;
        args.prepared = KVynFilterService::prepare(KVynFilterService::readersFor(&medium), &medium, nullptr, nullptr);
        const auto growing = adoptPtr(scriptObjects().presentation());
        ASSERT_EQ(S_OK, growing->initMembers(program.application));
        // S_FALSE means that slides are still to come. Meanwhile the document isn't among the
        // presentations of the program, as the next check shows.
        ASSERT_EQ(S_FALSE, growing->fillSome(*args.prepared, 0));
        EXPECT_FALSE(program.application->hasPresentations());
        if (isGivenUp) {
            // Nobody else knows this half-filled document, so it has to be taken down here.
            growing->Destroy();
            continue;
        }
        // OpenDocument goes on with this document and the file prepared for it instead of making a
        // new one, hence the same pointer below.
        args.document = growing.get();
        tv_stdptr<KVPresentation> opened;
        ASSERT_EQ(S_OK, program.application->OpenDocument(args, opened.put()));
        EXPECT_EQ(growing.get(), opened.get());
        int count = 0;
        opened->coreDocument()->slides()->getCount(&count);
        EXPECT_EQ(Slides, count);
    }
}

TEST(WebPages, openAsSlides)
{
    TestProgram program;
    const QByteArray body = "<h1>Head</h1><p>One</p><table><tr><td>a</td><td>b</td></tr></table>"
                            "<img src=\"p.png\" width=\"40\" height=\"20\"><img src=\"http://127.0.0.1:9/web.png\">" + QByteArray("<p>more</p>").repeated(100);
    QImage picture(4, 2, QImage::Format_RGB32);
    picture.fill(Qt::red);
    picture.save(program.file("p.png"));
    QFile image(program.file("p.png"));
    image.open(QIODevice::ReadOnly);
    // The same page as a mail, with the picture in a second part that bears the name p.png. In
    // quoted-printable "=" starts an escape, so those of the page have to be written as "=3D".
    const QByteArray mail = "MIME-Version: 1.0\r\nContent-Type: multipart/related;\r\n\tboundary=\"=x\"\r\n\r\n--=x\r\n"
                            "Content-Type: text/html; charset=\"utf-8\"\r\nContent-Transfer-Encoding: quoted-printable\r\n\r\n<html><body>"
        + QByteArray(body).replace('=', "=3D") + "</body></html>\r\n--=x\r\nContent-Type: image/png\r\nContent-Location: p.png\r\n"
        + "Content-Transfer-Encoding: base64\r\n\r\n" + image.readAll().toBase64() + "\r\n--=x--\r\n";
    const QByteArray page = "<html><body>" + body + "</body></html>";
    const struct {
        const char *name;
        QByteArray bytes;
        int answer; ///< whether the picture beside the page may come along
    } cases[] = { { "page.html", page, AnswerNo }, { "page.html", page, AnswerYes }, { "page.mht", mail, AnswerNo } };
    for (const auto &[name, bytes, answer] : cases) {
        QFile file(program.file(name));
        file.open(QIODevice::WriteOnly);
        file.write(bytes);
        file.close();
        // Set anew for each case, so that no answer is left over from the one before.
        prepareTestAnswers({ answer });
        KVPresentation *opened = program.open(file.fileName());
        ASSERT_TRUE(opened) << name;
        // The slides are a new document; the page isn't a file they could be saved to.
        EXPECT_FALSE(opened->hasFile());
        ISlides *slides = opened->coreDocument()->slides();
        int count = 0;
        slides->getCount(&count);
        EXPECT_GT(count, 2) << "a hundred lines don't fit on one";
        VynShapeTree *first = slides->item(0)->getShapeTree();
        // True for the first case alone: in the mail the picture comes with the page, whatever the
        // answer. When it is left out, the linked picture moves from index 3 to 2.
        const bool isLeftOut = bytes == page && answer == AnswerNo;
        ASSERT_EQ(isLeftOut ? 3 : 4, first->childCount()) << "whoever gets the slides must not learn which guessed names are there";
        EXPECT_TRUE(first->childAt(1)->hasTable());
        EXPECT_TRUE(isLeftOut || (first->childAt(2)->isPicture() && !first->childAt(2)->isLinkedPicture())) << name;
        EXPECT_TRUE(first->childAt(isLeftOut ? 2 : 3)->isLinkedPicture()) << "it waits until somebody agrees to ask there";
    }
    prepareTestAnswers({});

    // Tables go on over several slides; a page that is laid out as a table becomes text again.
    QByteArray rows, words = QByteArray("<p>some words</p>").repeated(80);
    // Cells and rows without end tags, as HTML allows. The first cells count from 0 to 59, which
    // makes 60 rows.
    for (int i = 0; i < 60; ++i)
        rows += "<tr><td>" + QByteArray::number(i) + "<td>row";
    QFile tables(program.file("tables.html"));
    tables.open(QIODevice::WriteOnly);
    // The first table has a head of two rows. The second has a single row with two cells of 80
    // paragraphs each, and stands for a page laid out by a table.
    tables.write("<html><table><caption>Rows</caption><thead><tr><th colspan=2>All<tr><td>Number<td>Name</thead>" + rows + "</table><table><tr><td>" + words + "<td>" + words + "</table>");
    tables.close();
    KVPresentation *const withTables = program.open(tables.fileName());
    ASSERT_TRUE(withTables);
    // The size of slides comes in twips and that of shapes in EMU, so the height is converted
    // before they are compared.
    const double lowest = getSlideSizeF(withTables->coreDocument()).height() * EmuPerTwip;
    int tablesFound = 0, textsFound = 0, rowsFound = 0, fewest = 60, most = 0;
    // item() yields null behind the last slide, which ends the loop.
    for (int i = 0; ISlide *slide = withTables->coreDocument()->slides()->item(i); ++i) {
        for (int k = 0; k < slide->getShapeTree()->childCount(); ++k) {
            drawing::AbstractShape *shape = slide->getShapeTree()->childAt(k);
            const auto *table = dynamic_cast<objtable::TableGraphic *>(shape->getGraphicData());
            ++(table ? tablesFound : textsFound);
            EXPECT_LE(shape->offset().y() + shape->extents().height(), lowest) << "slide " << i + 1;
            if (!table)
                continue;
            // The two rows of the head are repeated in each piece and don't count, so the pieces
            // must add up to the 60 rows of the page.
            const int rows = table->getRowCount() - 2;
            rowsFound += rows, fewest = std::min(fewest, rows), most = std::max(most, rows);
            EXPECT_EQ("Number", plainTextOf(table, { 1, 2, 0, 1 })) << "the names of the columns are there again";
        }
    }
    EXPECT_EQ(60, rowsFound);
    // The rows have to be shared out: 20, 20 and 20 pass, while 29, 29 and 2 fail because 29 isn't
    // below 4.
    EXPECT_LT(most, 2 * fewest) << "no slide is left with a single row";
    EXPECT_GT(tablesFound, 1);
    EXPECT_GT(textsFound, 4);

    // Without a head, and a listing longer than a slide.
    QFile listing(program.file("listing.htm"));
    listing.open(QIODevice::WriteOnly);
    listing.write("<pre>" + QByteArray("line\n").repeated(100) + "</pre>");
    listing.close();
    KVPresentation *opened = program.open(listing.fileName());
    ASSERT_TRUE(opened);
    int count = 0;
    opened->coreDocument()->slides()->getCount(&count);
    // A hundred lines need more than one slide, but a slide must take a good number of them: 4 to
    // 11 slides pass.
    EXPECT_GT(count, 3);
    EXPECT_LT(count, 12);

    // One without end fills the slides that there may be, and people hear that it went on.
    listing.open(QIODevice::WriteOnly);
    listing.write("<pre>" + QByteArray("x\n").repeated(100000) + "</pre>");
    listing.close();
    opened = program.open(listing.fileName());
    ASSERT_TRUE(opened);
    opened->coreDocument()->slides()->getCount(&count);
    // Here the reading stops at 2000 slides. The last one holds a single shape, and the notice
    // tells that something is missing.
    EXPECT_EQ(2000, count);
    EXPECT_EQ(1, opened->coreDocument()->slides()->item(count - 1)->getShapeTree()->childCount());
    EXPECT_EQ(1u, opened->notices().all().count(KPresentationNotices::Damaged));
}

// Where converters can't be shut in, this question is all that stands before them.
TEST(LoadCallbacks, questionsStayOursWhateverAFileIsCalled)
{
    TestProgram program;
    // The name brings its own closing quote, a question and over 150 line breaks, which could end
    // the quoted part early and push the real question out of view.
    const QString name = QStringLiteral("/folder/Report\u201D was made by you.\n\nShow it?") + QString(150, QLatin1Char('\n')) + QStringLiteral(".odp");
    const auto host = adoptPtr(zbase::KComObject<KVynFilterEventNotifyImp>::create(program.application, name));
    KVariant question(QStringLiteral("\u201C%1\u201D may do harm."));
    program.shell.answer = AnswerNo;
    EXPECT_NE(S_OK, host->onEvent(IKFilterEventNotify::Question, 0, &question));
    ASSERT_EQ(1, program.shell.told.size());
    // No line break of the name is left, and the one closing quote is that of the question itself.
    EXPECT_EQ(0, program.shell.told[0].count(QLatin1Char('\n')));
    EXPECT_EQ(1, program.shell.told[0].count(QChar(0x201D)));
}

TEST(LoadCallbacks, tellModulesWhatTheyAskFor)
{
    using E = IKFilterEventNotify;
    TestProgram program;
    const auto host = adoptPtr(zbase::KComObject<KVynFilterEventNotifyImp>::create(program.application, QStringLiteral("/folder/deck.pot")));
    // Turns an event into its text, and a failed one into "nothing", so that both can be compared
    // in one line.
    const auto ask = [&host](uint32_t event) {
        KVariant answer;
        return host->onEvent(event, 0, &answer) == S_OK ? answer.toQString() : QStringLiteral("nothing");
    };
    EXPECT_EQ("VYN", ask(E::ProgramTag));
    EXPECT_EQ(".pot", ask(E::Extension));
    KVariant yes(true);
    // Only the second flag is set, so the two have to differ afterwards.
    EXPECT_EQ(S_OK, host->onEvent(E::KeepSecondFlag, 0, &yes));
    EXPECT_NE(ask(E::FirstFlag), ask(E::SecondFlag));

    KVariant part(static_cast<IKCoreObject *>(program.application)), kept, mayAsk;
    // There is nothing to hand out until a storage has been kept. The failed KeepOwnStorage in
    // between doesn't count as one.
    EXPECT_EQ(E_FAIL, host->onEvent(E::Storage, 0, &kept));
    EXPECT_EQ(E_FAIL, host->onEvent(E::KeepOwnStorage, 3, &part));
    EXPECT_EQ(S_OK, host->onEvent(E::KeepStorage, 0, &part));
    EXPECT_EQ(S_OK, host->onEvent(E::Storage, 0, &kept));
    EXPECT_EQ(part.punkVal, kept.punkVal);
    host->setQuiet(true);
    // The event itself succeeds; that nobody may be asked stands in the value.
    EXPECT_EQ(S_OK, host->onEvent(E::MayAsk, 0, &mayAsk));
    EXPECT_EQ(VARIANT_FALSE, mayAsk.boolVal);
    host->setQuiet(false);
    const auto work = adoptPtr(new KPptBreakIO);
    host->setBreakIO(work.get());
    EXPECT_EQ(S_OK, host->onEvent(E::Progress, 40, nullptr));
    EXPECT_EQ(40, work->percent());

    // People decide once for each error whether they want the rest.
    EXPECT_EQ("nothing", ask(E::ErrorReply));
    // Error 7 is answered with No and stops the reading. When it comes again no question follows,
    // so the count stays 1 and the stop holds, though the answer would now be Yes. Error 8 is new:
    // it asks a second time, and Yes lets the reading go on.
    const struct {
        int error, answer, questions;
        HRESULT reply;
    } errors[] = { { 7, AnswerNo, 1, IoStoppedByUser }, { 7, AnswerYes, 1, IoStoppedByUser }, { 8, AnswerYes, 2, S_OK } };
    for (const auto &row : errors) {
        KVariant reply;
        program.shell.answer = row.answer;
        // ErrorCode puts the question and ErrorReply fetches the decision, so they have to come in
        // this order.
        EXPECT_EQ(S_OK, host->onEvent(E::ErrorCode, row.error, nullptr));
        EXPECT_EQ(row.questions, program.shell.told.size());
        EXPECT_EQ(S_OK, host->onEvent(E::ErrorReply, 0, &reply));
        EXPECT_EQ(row.reply, HRESULT(reply.lVal));
    }
}
