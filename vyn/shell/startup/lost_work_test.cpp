/*
 * Plays the program after a crash without crashing: the tests write backups by hand under names
 * from backup::nameFor, line up the answers to the message boxes, and call the offer. What counts
 * then is which presentations are open, under which path, and which backups would be offered
 * again. The answers have to be prepared before the call, one for each box in the order of their
 * appearance. One test skips the offer and opens a backup directly.
 */
#include "vyn/shell/startup/lost_work.h"

#include "core/app/dialog/message_box.h"
#include "vyn/application/application.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/filters/file_types.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QThread>

TEST(LostWork, anOlderBackupHelpsWhenTheLatestIsBroken)
{
    TestProgram program;
    const HomeOfPeople home;
    const QString folder = program.application->autoRecoverFolder(), document = program.file("plan.pptx");
    const QString latest = backup::nameFor(folder, document, QStringLiteral(".pptx"));
    // Differs from the latest in its number and lies in “aside”, so it isn't offered itself but is
    // found as a way back for the same document.
    const QString older = folder + "/aside/" + QFileInfo(latest).fileName().replace(QStringLiteral("~2"), QStringLiteral("~1"));
    ASSERT_TRUE(QDir().mkpath(folder + "/aside"));
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(S_OK, made->writeCopy(older, FormatPptx));
    made->Close(VARIANT_FALSE);
    QFile broken(latest);
    ASSERT_TRUE(broken.open(QIODevice::WriteOnly));
    // Opening this fails, so recover puts it aside and goes on with the next way back, the older
    // copy.
    broken.write("half of a fi");
    broken.close();

    prepareTestAnswers({ AnswerYes });
    offerLostWork(program.application);
    KVPresentation *recovered = program.application->presentations()->presentationAt(0);
    ASSERT_TRUE(recovered);
    // The presentation bears the path of its document, not that of the backup it was read from.
    EXPECT_EQ(document, recovered->fullPath());
    EXPECT_TRUE(backup::findLost(folder).isEmpty()) << "the broken one isn't offered again";
}

// Two companies may mail a form of the same name.
TEST(LostWork, noOlderBackupStepsInForWhatArrivedFromOthers)
{
    TestProgram program;
    const HomeOfPeople home;
    // Lies in the folder for temporary files, which has to count as a place for arrivals; then
    // older backups are left out of the ways back.
    const QString folder = program.application->autoRecoverFolder(), form = home.temporaryFiles.filePath("form.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(S_OK, made->writeCopy(form, FormatPptx));
    backup::keepOriginal(folder, form);
    made->Close(VARIANT_FALSE);
    // The file itself is the last way back, for arrivals too. If it were still there, it would
    // open and the count below would be 1.
    ASSERT_TRUE(QFile::remove(form));
    QFile broken(backup::nameFor(folder, form, QStringLiteral(".pptx")));
    // The file stays open during the offer, so the flush has to bring the bytes to the disk.
    ASSERT_TRUE(broken.open(QIODevice::WriteOnly) && broken.write("half of a fi") && broken.flush());
    prepareTestAnswers({ AnswerYes });
    offerLostWork(program.application);
    EXPECT_EQ(0u, program.application->presentations()->GetCount());
}

TEST(LostWork, recoveredFilesKeepTheirKind)
{
    TestProgram program;
    const QString document = program.file("old.ppt"), lost = backup::nameFor(program.application->autoRecoverFolder(), document, QStringLiteral(".pptx"));
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(lost, FormatPptx));
    KVPresentation *recovered = program.open(lost);
    ASSERT_TRUE(recovered);
    // Has to write to old.ppt in the format of that name, though the presentation was read from a
    // .pptx backup.
    ASSERT_EQ(S_OK, recovered->Save());
    QFile file(document);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_EQ(QByteArray("\xD0\xCF\x11\xE0"), file.read(4)) << "its name says so";
}

TEST(LostWork, whatWasPutOffIsOfferedBesideWhatWasLostLater)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), document = program.file("plan.pptx");
    KVPresentation *made = program.addPresentation();
    QStringList lost;
    for (int i = 0; i < 2; ++i) {
        // Prepended, so that the list has the latest first, the order expected of findLost. The
        // pause below keeps the times of the two files apart.
        lost.prepend(backup::nameFor(folder, document, QStringLiteral(".pptx")));
        ASSERT_EQ(S_OK, made->writeCopy(lost.first(), FormatPptx));
        QThread::msleep(20);
    }
    made->Close(VARIANT_FALSE);
    EXPECT_EQ(lost, backup::findLost(folder));
    // One answer is enough: a single question covers both backups.
    prepareTestAnswers({ AnswerYes });
    offerLostWork(program.application);
    KVPresentations *all = program.application->presentations();
    ASSERT_EQ(2u, all->GetCount());
    EXPECT_EQ(document, all->presentationAt(0)->fullPath()) << "the latest keeps its file";
    EXPECT_EQ(S_OK, all->presentationAt(0)->Save());
    const HomeOfPeople home;
    // The second can't have plan.pptx as well, which the latest has taken, so saving has to ask
    // for a name and propose another.
    saveByUser(all->presentationAt(1));
    EXPECT_EQ("plan (2)", program.shell.asked);
}

TEST(LostWork, whatHoldsTheProgramUpKeepsNobodyFromTheRest)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder();
    KVPresentation *made = program.addPresentation();
    for (const char *name : { "good.pptx", "slow.pptx" }) {
        const QString lost = backup::nameFor(folder, program.file(name), QStringLiteral(".pptx"));
        ASSERT_EQ(S_OK, made->writeCopy(lost, FormatPptx));
        backup::setTried(lost, QLatin1String(name) == QLatin1String("slow.pptx"));
    }
    made->Close(VARIANT_FALSE);
    // The first answer closes the box that tells of slow.pptx being left out, the second recovers
    // the rest, which is good.pptx alone.
    prepareTestAnswers({ AnswerOk, AnswerYes });
    offerLostWork(program.application);
    KVPresentations *all = program.application->presentations();
    ASSERT_EQ(1u, all->GetCount());
    EXPECT_EQ(program.file("good.pptx"), all->presentationAt(0)->fullPath());
    // Counts the copy put aside as well as the one recovered.
    EXPECT_EQ(2, backup::findAll(folder).size()) << "nothing is lost";
}

TEST(LostWork, whatOpenedWellIsntBlamedForTheNext)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder();
    KVPresentation *made = program.addPresentation();
    for (const char *name : { "one.pptx", "two.pptx" })
        ASSERT_EQ(S_OK, made->writeCopy(backup::nameFor(folder, program.file(name), QStringLiteral(".pptx")), FormatPptx));
    made->Close(VARIANT_FALSE);
    const QStringList lost = backup::findLost(folder);
    ASSERT_EQ(2, lost.size());
    prepareTestAnswers({ AnswerYes });
    offerLostWork(program.application);
    // offer marks the first one again after all are open, for 5000 ms. No event loop runs here
    // that long, so the mark still stands; that of the second was removed as soon as it had
    // opened.
    EXPECT_TRUE(backup::isTried(lost[0])) << "it is in front, and not painted yet";
    EXPECT_FALSE(backup::isTried(lost[1]));
}

// Who stops a program that hangs may have started another one meanwhile.
TEST(LostWork, isOfferedInAProgramThatRanBesideTheOneThatEnded)
{
    TestProgram program;
    const QString document = program.file("plan.pptx");
    KVPresentation *made = program.addPresentation();
    ASSERT_EQ(S_OK, made->writeCopy(backup::nameFor(program.application->autoRecoverFolder(), document, QStringLiteral(".pptx")), FormatPptx));
    // Two answers for three calls: the second call finds nothing that wasn't offered before and
    // returns without a question.
    prepareTestAnswers({ AnswerCancel, AnswerYes });
    EXPECT_FALSE(offerWorkLostBeside(program.application));
    EXPECT_FALSE(offerWorkLostBeside(program.application)) << "people have put it off";
    ASSERT_EQ(S_OK, made->writeCopy(backup::nameFor(program.application->autoRecoverFolder(), program.file("next.pptx"), QStringLiteral(".pptx")), FormatPptx));
    EXPECT_TRUE(offerWorkLostBeside(program.application));
    // The new backup brings the question back, and it covers all that is still lost, so the one
    // put off is recovered, too.
    EXPECT_TRUE(program.application->presentations()->findByPath(document));
}
