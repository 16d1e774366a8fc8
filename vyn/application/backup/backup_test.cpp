/*
 * Runs a whole program in a folder for tests and checks which backups and earlier versions are
 * left on the disk after edits, saves, crashes and password changes. The usual way is to change a
 * presentation, to back it up or save it, and then to compare what backup::findAll() or findLost()
 * list with what should have stayed. flock, fsync and fchmod are defined here so that a path
 * prefix in s_server, s_full or s_phone makes files below it fail as they would on such a disk.
 * These prefixes are shared by all tests, so one that sets a prefix must empty it at its end.
 * Tests about room mount a small disk instead, and are skipped where that isn't allowed.
 */
#include "core/app/dialog/message_box.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"

#include "core/base/small_disk_for_tests.h"
#include "core/base/variant.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/markup/package_encryption.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/output/document_links.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QDir>
#include <QImage>
#include <QRandomGenerator>
#include <QStandardPaths>
#include <qtestsupport_core.h>

#include <gtest/gtest.h>

#include <cerrno>
#include <functional>
#include <set>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

// Tests have no server and no full disk. The whole program calls these instead of the system's.

static QByteArray s_server, s_full, s_phone;
// Runs at the start of each fsync, before any made-up failure, so a test can step in just when a
// file is about to be flushed. While it is empty, nothing is called.
std::function<void()> g_beforeFlush;

// Finds the path of an open file through /proc and compares its first bytes with the folder. It is
// a plain prefix: "/" fits every absolute path, and "/tmp/a" fits "/tmp/ab", too. An empty folder
// must be ruled out by itself, since every path starts with nothing.
static bool liesIn(int file, const QByteArray &folder)
{
    // readlink() writes no terminating zero. The zeros here and the one byte held back end the
    // path even when it fills the buffer.
    char path[4096] = {};
    const QByteArray link = "/proc/self/fd/" + QByteArray::number(file);
    return !folder.isEmpty() && ::readlink(link.constData(), path, sizeof path - 1) > 0 && QByteArray(path).startsWith(folder);
}

// Fails for an exclusive lock on a file that was opened for reading alone, with or without
// LOCK_NB, as just the LOCK_EX bit is looked at. Shared locks and unlocking pass.
extern "C" int flock(int file, int operation) noexcept
{
    // As Linux does it for servers: who wants to be alone must be able to write.
    if (liesIn(file, s_server) && operation & LOCK_EX && (::fcntl(file, F_GETFL) & O_ACCMODE) == O_RDONLY) {
        // NFS turns flock into a lock on a range of bytes, which needs a file open for writing,
        // and reports this error otherwise.
        errno = EBADF;
        return -1;
    }
    // The system call goes to the kernel directly. Calling flock() here would end up in this
    // function again.
    return int(::syscall(SYS_flock, file, operation));
}

// A full disk may show itself no earlier than at the flush, after all writes seemed to work. So
// code that ignores the result of fsync would take a lost backup for a good one.
extern "C" int fsync(int file)
{
    if (g_beforeFlush)
        g_beforeFlush();
    if (liesIn(file, s_full)) {
        errno = ENOSPC;
        return -1;
    }
    // Some file systems can't flush a single file and say so with EINVAL. Unlike ENOSPC above,
    // this must not count as a failed write.
    if (liesIn(file, s_phone)) {
        errno = EINVAL;
        return -1;
    }
    return int(::syscall(SYS_fsync, file));
}

// Disks without Unix rights, such as those of phones, refuse to set them. Files there must still
// be written.
extern "C" int fchmod(int file, mode_t mode) noexcept
{
    if (liesIn(file, s_phone)) {
        errno = ENOTSUP;
        return -1;
    }
    return int(::syscall(SYS_fchmod, file, mode));
}

namespace {

// Counts the number of the first slide up by one in a step of its own that can be undone. So each
// call makes the document differ from all its earlier states: a deck that starts at 1 goes to 2,
// then to 3.
void change(KVPresentation *presentation)
{
    KTransToolGuard step(&presentation->undo(), u"edit");
    int number = 0;
    presentation->coreDocument()->pageSetup()->getFirstSlideNumber(&number);
    presentation->coreDocument()->pageSetup()->setFirstSlideNumber(number + 1);
    step.done = 1;
}

// The first two bytes tell the formats apart: "PK" begins a zip package, D0 CF a compound file,
// which is what a package with a password is wrapped in. A file that can't be opened gives an
// empty array, which equals neither.
QByteArray begin(const QString &path)
{
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.read(2) : QByteArray();
}

}

// The four rounds take so little time that several backups can fall into one second. After each
// round exactly one must be left: the new one takes the place of the one before, and isn't taken
// for it and deleted.
TEST(Backups, thoseOfTheSameSecondDontRemoveEachOther)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QString folder = program.application->autoRecoverFolder();
    for (int i = 0; i < 4; ++i) {
        change(presentation);
        ASSERT_EQ(S_OK, presentation->autoSave().backUp());
        EXPECT_EQ(1, backup::findAll(folder).size());
    }
}

/// As after a crash.
static KVPresentation *openLost(TestProgram &program, KVPresentation *presentation)
{
    // Closing a document normally would clear up its backup, so the folder is moved out of reach
    // meanwhile. Whatever closing leaves under the old name has to go before the folder returns,
    // because QFile::rename refuses a target that exists.
    const QString folder = program.application->autoRecoverFolder();
    EXPECT_TRUE(QFile::rename(folder, folder + "-"));
    presentation->Close(VARIANT_FALSE);
    QDir(folder).removeRecursively();
    EXPECT_TRUE(QFile::rename(folder + "-", folder));
    // The list begins with the newest backup. The presentation that was passed in is closed by
    // now, so callers go on with the returned one.
    return program.open(backup::findAll(folder).value(0).path);
}

TEST(Backups, knowWhichLinksAreOfOthers)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), link = "/home/rossi/Budget.pptx";
    // 120 Cyrillic letters take 240 bytes in UTF-8, and with ".pptx" the name has 245 of the 255
    // that Linux file systems usually allow. A backup that needs more than ten further bytes in
    // its own name can't carry this one whole.
    const QString longest = program.file({}) + QString(120, QChar(0x416)) + ".pptx";
    // First a presentation that was never saved, then one with a file of its own. What is known of
    // its links has to outlive the crash in both cases.
    for (const bool isNew : { true, false }) {
        KVPresentation *presentation = program.addPresentation();
        if (!isNew) {
            ASSERT_EQ(S_OK, presentation->writeCopy(longest, FormatPptx));
            presentation = program.open(longest);
        }
        change(presentation);
        placesOf(presentation)->moveLink(nameOfClick(link), link); // copied from a download
        ASSERT_EQ(S_OK, presentation->autoSave().backUp());
        presentation = openLost(program, presentation);
        ASSERT_TRUE(presentation);
        EXPECT_TRUE(placesOf(presentation)->hasMoved(nameOfClick(link))) << isNew;
        presentation->Close(VARIANT_FALSE);
        // Otherwise openLost() of the second round could find a backup of the first.
        for (const QString &lost : QDir(folder).entryList(QDir::Files))
            QFile::remove(folder + '/' + lost);
    }
}

TEST(Backups, lostWorkIsFoundOnAServer)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), lost = backup::nameFor(folder, "/decks/plan.pptx", ".pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(lost, FormatPptx));
    // Set after the file is written, so it affects the search and the holding alone. From here an
    // exclusive lock on a file opened just for reading fails in this folder, and findLost() must
    // not take that for somebody holding the backup.
    s_server = QFile::encodeName(folder);
    EXPECT_EQ(QStringList(lost), backup::findLost(folder));
    backup::hold(lost);
    EXPECT_EQ(QStringList(), backup::findLost(folder));
    // The backup is still held by this program here; remove() has to delete it all the same.
    backup::remove(lost);
    EXPECT_FALSE(QFile::exists(lost));
    s_server.clear();
}

TEST(Backups, strangersNamedLikeThemReachNoOtherDocument)
{
    TestProgram program;
    const QString document = program.file("thesis.pptx"), mail = program.file("mail");
    ASSERT_TRUE(QDir().mkpath(mail));
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(document, FormatPptx));
    const QByteArray before = backup::versionOf(document);
    // The very kind of name that a backup of the thesis would get, but in a folder that isn't
    // ours. Were the name alone believed, saving this file would overwrite the thesis.
    const QString stranger = backup::nameFor(mail, document, ".pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(stranger, FormatPptx));
    KVPresentation *opened = program.open(stranger);
    ASSERT_TRUE(opened);
    EXPECT_EQ(stranger, opened->fullPath());
    change(opened);
    EXPECT_EQ(S_OK, opened->Save());
    // versionOf() goes by the content, so an equal version shows that the thesis itself wasn't
    // written.
    EXPECT_EQ(before, backup::versionOf(document));

    // Nor the password of another one.
    opened->put_Password(zbase::tv_bstr("word").get());
    // Two files with a password and names of backups: one in the mail folder, one in the real
    // backup folder. The question for the password must name the document for the real one, but
    // the file itself for the other, or a stranger's file could ask for the password of somebody's
    // plan.
    const QString lockedMail = backup::nameFor(mail, program.file("plan.pptx"), ".pptx"), own = backup::nameFor(program.application->autoRecoverFolder(), document, ".pptx");
    for (const QString &path : { lockedMail, own }) {
        ASSERT_EQ(S_OK, opened->writeCopy(path, FormatPptx));
        EXPECT_FALSE(program.open(path));
        EXPECT_EQ(path == own ? document : path, program.shell.asked);
    }
}

TEST(Backups, andFilesAreKeptByDisksThatKnowNoRights)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    // From here fchmod fails with ENOTSUP and fsync with EINVAL for everything below the test's
    // folder.
    s_phone = QFile::encodeName(program.folder.path());
    EXPECT_EQ(S_OK, presentation->autoSave().backUp());
    // Three formats, each written twice: the first time makes a new file, the second replaces one
    // that exists.
    for (const char *name : { "new.pptx", "old.ppt", "pages.pdf" }) {
        for (int i = 0; i < 2; ++i)
            EXPECT_EQ(S_OK, presentation->writeCopy(program.file(name), formatOfPath(program.file(name)))) << name;
    }
    s_phone.clear();
}

TEST(Backups, goElsewhereWhileTheDiskIsFull)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QStringList folders = backup::folders();
    ASSERT_LE(2, folders.size());
    // Just the first folder is full. Flushing a backup fails there with ENOSPC, while the second
    // folder works as usual.
    s_full = QFile::encodeName(folders[0]);
    change(presentation);
    presentation->autoSave().startBackUp();
    const auto count = [&](int folder) { return backup::findAll(folders[folder]).size(); };
    // The backup was merely started above, so the test lets events run until the file turns up in
    // the second folder, for 20 seconds at most.
    ASSERT_TRUE(QTest::qWaitFor([&] { return count(1); }, 20000));
    EXPECT_EQ(0, count(0));
    EXPECT_EQ(1, count(1));
    // A backup that went elsewhere counts as done, too: the change count that it covers is the
    // current one, so nothing is left to back up.
    EXPECT_EQ(presentation->changeCount(), presentation->autoSave().GetChangeCountAtAutoSave());
    s_full.clear();
    presentation->Close(VARIANT_FALSE);
    EXPECT_EQ(1, count(1)) << "people may have given their changes up by a slip";
    EXPECT_EQ(QStringList(), backup::findLost(folders[1])) << "but they aren't asked again";
}

TEST(Backups, goToAnotherDiskWhenTheProgramEnds)
{
    TestProgram program;
    KVPresentation *presentation = program.addPresentation();
    const QStringList folders = backup::folders();
    change(presentation);
    // Every absolute path starts with this, so each flush fails, whatever folder is tried.
    s_full = "/";
    EXPECT_NE(S_OK, presentation->autoSave().backUp()) << "nowhere is room";
    // The list is asked for anew, as it depends on what failed before: its last folder is now one
    // that wasn't among them at the start.
    const QString spare = backup::folders().last();
    ASSERT_FALSE(folders.contains(spare));
    s_full.clear();
    QDir(spare).removeRecursively();
}

TEST(Backups, nobodySeesThoseOfOthersInASharedFolder)
{
    TestProgram program;
    const QString shared = program.file("shared");
    ASSERT_TRUE(QDir().mkpath(shared));
    // Like /tmp: everybody may write there, but with the sticky bit people can't delete what
    // belongs to others.
    ASSERT_EQ(0, ::chmod(qPrintable(shared), 01777));
    program.application->settings()->setText(Setting::AutoRecoverFilePath, shared);
    // The program doesn't use the shared folder itself but one right below it, which nobody but
    // its owner may enter.
    const QString own = program.application->autoRecoverFolder();
    EXPECT_EQ(shared, QFileInfo(own).path());
    struct stat facts {};
    ASSERT_EQ(0, ::stat(qPrintable(own), &facts));
    EXPECT_EQ(0700u, facts.st_mode & 0777);

    const QString document = program.file("salaries.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(document, FormatPptx));
    // The document may be read by all. So the 0600 expected of its copy can't simply have come
    // along with the file.
    ASSERT_EQ(0, ::chmod(qPrintable(document), 0644));
    backup::keepOriginal(own, document);
    const auto copies = backup::findAll(own);
    ASSERT_EQ(1, copies.size());
    ASSERT_EQ(0, ::stat(qPrintable(copies[0].path), &facts));
    EXPECT_EQ(0600u, facts.st_mode & 0777);
}

TEST(Backups, tellWhichDeckTheyBelongToAndDontPileUp)
{
    TestProgram program;
    // The folder's name has 1 + 60 * 2 = 121 bytes, which is fine for a folder. The whole path of
    // the deck is what gets too long for the name of a copy, yet findAll() must still give it back
    // in full.
    const QString own = program.application->autoRecoverFolder(), folder = program.file("x") + QStringLiteral("\u0434").repeated(60);
    ASSERT_TRUE(QDir().mkpath(folder));
    const QString document = folder + QStringLiteral("/deck.pptx"); // has no room in a name
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(document, FormatPptx));
    const QDateTime noon(QDate(2026, 3, 20), QTime(12, 0));
    // Each round dates the file a day earlier, from 20 March down to 9 March, and keeps a copy of
    // it.
    for (int i = 0; i < 12; ++i) { // as if people went back to ever older versions
        QFile file(document);
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(noon.addDays(-i), QFile::FileModificationTime));
        file.close();
        backup::keepOriginal(own, document);
    }
    const auto copies = backup::findAll(own);
    // Of the twelve, the copies of 20 and 19 March are gone although they are the newest by date.
    // They came first, and the order of coming decides. Left are 18 March (i = 2) to 9 March (i =
    // 11), listed by the time of the document, not by that of copying.
    ASSERT_EQ(10, copies.size());
    EXPECT_EQ(document, copies[0].document);
    EXPECT_EQ(noon.addDays(-2), copies.first().time) << "when it was saved";
    EXPECT_EQ(noon.addDays(-11), copies.last().time) << "the last one that came stays";
}

TEST(Backups, ofFilesWithADateToComeReplaceNoAnswersUnasked)
{
    TestProgram program;
    const QString own = program.application->autoRecoverFolder(), form = program.file("form.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(form, FormatPptx));
    QFile mailed(form);
    // A date far ahead, as from a computer with a wrong clock. Compared by dates alone, the empty
    // form would seem newer than every version that people fill in afterwards.
    ASSERT_TRUE(mailed.open(QFile::ReadWrite) && mailed.setFileTime(QDateTime(QDate(2090, 1, 1), QTime(12, 0)), QFile::FileModificationTime));
    mailed.close();
    const QByteArray empty = backup::versionOf(form);
    // Both rounds keep the form before they save it: first the empty one dated 2090, then the one
    // with the first answers.
    for (int day = 0; day < 2; ++day) {
        KVPresentation *presentation = program.open(form);
        change(presentation);
        backup::keepOriginal(own, form);
        ASSERT_EQ(S_OK, presentation->Save());
        presentation->Close(VARIANT_FALSE);
    }
    const auto copies = backup::findAll(own);
    ASSERT_LE(2, copies.size());
    const QByteArray answers = backup::versionOf(form);
    // The empty form has to be last, that is the oldest, in spite of its date.
    ASSERT_EQ(empty, backup::versionOf(copies.last().path)) << "the latest has answers";
    KVPresentation *earlier = program.open(copies.last().path);
    ASSERT_TRUE(earlier);
    program.shell.answer = AnswerNo;
    // Saving an opened copy goes to the document it belongs to. That one holds answers which the
    // copy lacks, so people are asked, and after a No nothing is written.
    EXPECT_LT(earlier->Save(), 0);
    EXPECT_EQ(answers, backup::versionOf(form));
    // Now the document is the same as what the copy began from. The answer is still No, so this
    // save can succeed only if nobody is asked.
    ASSERT_TRUE(QFile::remove(form) && QFile::copy(copies.last().path, form));
    EXPECT_EQ(S_OK, earlier->Save()) << "it has no more than that version";
}

TEST(Backups, withoutFilmsWhoseDiskHasGoneReplaceNothingUnasked)
{
    // A film whose disk was pulled out: size and checksum are still known, but reading gives
    // nothing.
    struct Gone : zbase::ByteSource {
        int64_t size() const override { return 1000; }
        uint32_t checksum() const override { return 1; }
        QByteArray read() const override { return {}; }
    };
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), path = program.file("film.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(path, FormatPptx));
    KVPresentation *presentation = program.open(path);
    zbase::tv_stdptr<vynoldapi::Shape> film;
    const auto shapes = shapesOf(presentation);
    QFile sound(program.file("beep.wav"));
    ASSERT_TRUE(sound.open(QFile::WriteOnly) && sound.write(QByteArray::fromHex("524946462c00000057415645666d74201000000001000100401f0000401f00000100080064617461080000008080808080808080")) && sound.flush());
    ASSERT_EQ(S_OK, shapes->AddMediaObject(zbase::tv_bstr(sound.fileName()).get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), 0, 0, -1, -1, film.put()));
    // This backup still has the whole medium. Every later one is made after its source has gone.
    ASSERT_EQ(S_OK, presentation->autoSave().backUp());
    zbase::tv_stdptr<IKDrawingDataMgr> store;
    ASSERT_EQ(S_OK, presentation->coreDocument()->getDrawingDataManager(store.put()));
    for (const auto &medium : store->media())
        medium->setData(std::make_shared<Gone>());
    for (int i = 0; i < 2; ++i) {
        change(presentation);
        ASSERT_EQ(S_OK, presentation->autoSave().backUp());
    }
    // Three backups were written. The middle one is replaced by the last, but the first must stay,
    // as no other has the film.
    EXPECT_EQ(2, backup::findAll(folder).size()) << "the last with the film, and the latest";
    presentation = openLost(program, presentation);
    ASSERT_TRUE(presentation);
    program.shell.answer = AnswerNo;
    // The newest backup is the one opened, and it lacks the film. Saving it over the document has
    // to ask first, and fails on No.
    EXPECT_LT(presentation->Save(), 0);
}

TEST(Backups, whatASaveReplacesIsKept)
{
    TestProgram program;
    const QString folder = program.application->autoRecoverFolder(), other = program.file("other.pptx");
    program.application->settings()->SetValue(Setting::GenBackupFile, 1);
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(other, FormatPptx));
    KVPresentation *presentation = program.addPresentation();
    // An empty path is a plain save to the current file. The counts add up: new.pptx replaces
    // nothing (0), the next save keeps it as it was (1), a further one adds nothing (1). Saving
    // over the existing other.pptx keeps that (2), and saving there again adds nothing (2).
    const struct {
        QString path;
        int copies;
    } cases[] = { { program.file("new.pptx"), 0 }, { {}, 1 }, { {}, 1 }, { other, 2 }, { {}, 2 } };
    for (const auto &c : cases) {
        KSaveRequest request;
        request.saveAs = !c.path.isEmpty();
        request.path = c.path;
        change(presentation);
        ASSERT_EQ(S_OK, presentation->save(request));
        EXPECT_EQ(c.copies, backup::findAll(folder).size()) << qPrintable(c.path);
    }
}

TEST(Backups, earlierVersionsGiveWayOnlyToWhatLacksRoom)
{
    TestProgram program;
    const SmallDisk disk(program.file("disk"), "size=72m");
    if (!disk.mounted)
        GTEST_SKIP() << "no right to make a small disk";
    constexpr int Mega = 1 << 20;
    const QByteArray wave = QByteArray::fromHex("524946462400400157415645666d74201000000001000100401f0000401f0000010008006461746100004001");
    program.application->settings()->setText(Setting::AutoRecoverFilePath, disk.path + "/backups");
    const QString originals = program.application->autoRecoverFolder() + "/originals", form = disk.path + "/form.pptx";
    ASSERT_TRUE(QDir().mkpath(originals));
    // Stands for the earlier version of some other document. It takes 36 of the disk's 72 MB, and
    // whether it still exists tells if room was made.
    QFile thesis(backup::nameFor(originals, "/own/thesis.pptx", ".pptx"));
    ASSERT_TRUE(thesis.open(QFile::WriteOnly) && thesis.write(QByteArray(36 * Mega, 'x')));
    thesis.close(); // else it keeps its room

    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(form, FormatPptx));
    QFile mailed(form);
    ASSERT_TRUE(mailed.open(QFile::ReadWrite));
    const QByteArray package = mailed.readAll();
    // The file is over 100 MB long on a disk of 72, but takes hardly any room. A guess by its
    // length would delete the thesis for nothing.
    ASSERT_TRUE(mailed.seek(100 * Mega) && mailed.write(package) && mailed.flush()); // archives keep the hole before it
    KVPresentation *presentation = program.open(form);
    ASSERT_TRUE(presentation);
    change(presentation);
    EXPECT_EQ(S_OK, presentation->Save());
    EXPECT_TRUE(thesis.exists()) << "it only claims to be long";

    // Zeros can be saved as a hole and need no room. 100 MB of 'x' don't fit in 72 even without
    // the thesis, so that save must fail before it sacrifices anything.
    const struct {
        const char *name;
        char all;
        HRESULT saved;
    } films[] = { { "hole.mp4", '\0', S_OK }, { "long.mp4", 'x', STG_E_MEDIUMFULL } };
    VynShapeTree *page = presentation->coreDocument()->slides()->item(0)->getShapeTree();
    for (const auto &film : films) {
        QFile file(program.file(film.name));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(QByteArray(100 * Mega, film.all)) && file.flush());
        {
            KTransToolGuard step(&presentation->undo(), QStringLiteral("Film"));
            zbase::tv_stdptr<IKExObjAtom> medium;
            ASSERT_EQ(S_OK, page->drawingDataMgr()->createMedia(MediaVideo, medium.put()));
            medium->setData(zbase::fileSource(file.fileName()));
            page->childAt(0)->setMedia(medium.get());
            step.done = 1;
        }
        EXPECT_EQ(film.saved, presentation->Save()) << film.name;
        EXPECT_TRUE(thesis.exists()) << film.name << " needs no room, or has none without it either";
        // Takes the film out again, so that the next save doesn't carry it.
        presentation->Undo(1);
    }

    QRandomGenerator noise(1); // can't be packed
    std::vector<quint32> talk(20 * Mega / sizeof(quint32));
    for (const char *name : { "one.wav", "two.wav" }) {
        // The generator runs on from where it was, so the two sounds differ.
        noise.generate(talk.begin(), talk.end());
        QFile sound(program.file(name));
        ASSERT_TRUE(sound.open(QFile::WriteOnly) && sound.write(wave));
        ASSERT_TRUE(sound.write(reinterpret_cast<const char *>(talk.data()), 20 * Mega) && sound.flush());
        zbase::tv_stdptr<vynoldapi::Shape> added;
        ASSERT_EQ(S_OK, shapesOf(presentation)->AddMediaObject(zbase::tv_bstr(sound.fileName()).get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), 0, 0, -1, -1, added.put()));
    }
    // Two sounds of 20 MB need 40, more than the 36 that the thesis leaves at best. Without it
    // they fit in 72, so here it has to go and the save succeeds.
    EXPECT_EQ(S_OK, presentation->Save());
    EXPECT_FALSE(thesis.exists());
    presentation->Close(VARIANT_FALSE);
    ::umount2(qPrintable(disk.path), MNT_DETACH); // what was saved may still be read in the background
}

// Binary presentations know only late how long they get.
TEST(Backups, earlierVersionsGiveWayToOldFormats)
{
    TestProgram program;
    const SmallDisk disk(program.file("disk"), "size=16m");
    if (!disk.mounted)
        GTEST_SKIP() << "no right to make a small disk";
    program.application->settings()->setText(Setting::AutoRecoverFilePath, disk.path + "/backups");
    const QString originals = program.application->autoRecoverFolder() + "/originals";
    ASSERT_TRUE(QDir().mkpath(originals));
    QFile thesis(backup::nameFor(originals, "/own/thesis.pptx", ".pptx"));
    // 10 of 16 MB are taken, so at most 6 are left. The picture below has 1600 * 1600 pixels of
    // three random bytes, about 7.7 MB: too much beside the thesis, but not without it.
    ASSERT_TRUE(thesis.open(QFile::WriteOnly) && thesis.write(QByteArray(10 << 20, 'x')));
    thesis.close(); // else it keeps its room

    QImage noise(1600, 1600, QImage::Format_RGB32); // takes 8 MB
    QRandomGenerator(1).generate(reinterpret_cast<quint32 *>(noise.bits()), reinterpret_cast<quint32 *>(noise.bits() + noise.sizeInBytes()));
    ASSERT_TRUE(noise.save(program.file("noise.png")));
    KVPresentation *presentation = program.addPresentation();
    zbase::tv_stdptr<vynoldapi::Shape> added;
    ASSERT_EQ(S_OK, shapesOf(presentation)->AddPicture(zbase::tv_bstr(program.file("noise.png")).get(), oldapi::ZavTriState(0), oldapi::ZavTriState(-1), 0, 0, -1, -1, added.put()));
    EXPECT_EQ(S_OK, presentation->SaveAs(zbase::tv_bstr(disk.path + "/talk.ppt").get(), KVariant::missing(), ScriptTypeByName, {}));
    EXPECT_FALSE(thesis.exists());
    presentation->Close(VARIANT_FALSE);
    ::umount2(qPrintable(disk.path), MNT_DETACH); // what was saved may still be read in the background
}

TEST(Backups, longFilesPushOutOtherVersionsFirst)
{
    TestProgram program;
    const SmallDisk disk(program.file("disk"), "size=1200m");
    if (!disk.mounted)
        GTEST_SKIP() << "no right to make a small disk";
    const HomeOfPeople people;
    const QString own = program.file("own.pptx"), mail = people.temporaryFiles.filePath("mail.pptx"), form = people.temporaryFiles.filePath("form.pptx"), film = program.file("film.pptx"), kit = program.file("kit.pptx"), show = program.file("show.pptx");
    // The copies may take 120 of 1200 MB. Two of own and two of film make 84; with kit's 40 it
    // would be 124, so one film goes and 88 stay. Kit with 90 isn't added. Show's 40 would make
    // 128, so the last film goes: 92. Mail lies among temporary files: with 36 MB it isn't kept,
    // with 12 it is. Form then takes its place, though 104 + 12 would fit.
    const struct {
        QString document;
        int size; ///< megabytes
        std::multiset<QString> kept; ///< a tenth of the disk has room
    } steps[] = {
        { own, 6, { own } },
        { own, 6, { own, own } },
        { film, 36, { own, own, film } },
        { film, 36, { own, own, film, film } },
        { mail, 36, { own, own, film, film } },
        { kit, 40, { own, own, film, kit } },
        { kit, 90, { own, own, film, kit } },
        { show, 40, { own, own, kit, show } },
        { mail, 12, { own, own, kit, show, mail } },
        { form, 12, { own, own, kit, show, form } },
    };
    for (const auto &step : steps) {
        // Opening for writing empties the file and renews its time, and resizing fills it with
        // zeros up to so many megabytes.
        ASSERT_TRUE(QFile(step.document).open(QFile::WriteOnly) && QFile::resize(step.document, step.size << 20));
        backup::keepOriginal(disk.path, step.document);
        // A document can be there with several versions, so equal names must be counted.
        std::multiset<QString> kept;
        for (const backup::Copy &copy : backup::findAll(disk.path))
            kept.insert(copy.document);
        EXPECT_EQ(step.kept, kept) << qPrintable(step.document) << step.size;
    }
    ::umount2(qPrintable(disk.path), MNT_DETACH); // what was kept may still be put on it in the background
}

TEST(Backups, copiesOfADeckGetItsPassword)
{
    TestProgram program;
    const QString path = program.file("secret.pptx"), folder = program.application->autoRecoverFolder();
    KVPresentation *presentation = program.addPresentation();
    ASSERT_EQ(S_OK, presentation->writeCopy(path, FormatPptx));
    presentation = program.open(path);
    ASSERT_TRUE(presentation);
    // Makes the save below keep the file as it was, still without a password.
    program.application->settings()->SetValue(Setting::GenBackupFile, 1);
    change(presentation);
    KSaveRequest request;
    request.hasPassword = true;
    request.password = QStringLiteral("open");
    ASSERT_EQ(S_OK, presentation->save(request));
    const auto copies = backup::findAll(folder);
    ASSERT_EQ(1, copies.size()) << "the file as it was";
    const QString old = program.file("secret.ppt");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(old, FormatPpt));
    backup::keepOriginal(folder, old);
    ASSERT_EQ(2, backup::findAll(folder).size());
    // The old format has no encryption that would do, so its copy is deleted rather than left
    // readable: of two copies one remains.
    backup::lockCopies(folder, old, QStringLiteral("open"));
    EXPECT_EQ(1, backup::findAll(folder).size()) << "it can't be locked well";
    // Copies are locked in the background after the save. The first bytes change from "PK" to
    // those of a compound file once that is done.
    ASSERT_TRUE(QTest::qWaitFor([&] { return begin(copies[0].path) == "\xD0\xCF"; }, 20000));
    QFile file(copies[0].path);
    ASSERT_TRUE(file.open(QFile::ReadOnly));
    QByteArray package;
    EXPECT_EQ(opc::Unlocked::Yes, opc::decryptPackage(file.readAll(), "open", &package));
    EXPECT_TRUE(package.startsWith("PK"));

    // Others' file with a password in the place of people's own.
    const QString own = program.file("own.pptx");
    ASSERT_EQ(S_OK, program.addPresentation()->writeCopy(own, FormatPptx));
    backup::keepOriginal(folder, own);
    const auto all = backup::findAll(folder);
    const QString plain = std::find_if(all.begin(), all.end(), [&own](const backup::Copy &copy) { return copy.document == own; })->path;
    // The file at this path is now another one that came with a password. The copy kept above is
    // of people's own file, and they may not know that password.
    ASSERT_TRUE(QFile::remove(own) && QFile::copy(path, own));
    VynOpenArgs args;
    args.openPassword = QStringLiteral("open");
    KVPresentation *strange = program.open(own, args);
    ASSERT_TRUE(strange);
    change(strange);
    KSaveRequest again;
    ASSERT_EQ(S_OK, strange->save(again));
    // Nothing should happen here, so there is no condition to wait for. The time is for a mistaken
    // locking in the background to show up.
    QTest::qWait(300);
    EXPECT_EQ("PK", begin(plain));

    // A stranger's form that people fill in on several days, and protect as he asks, under the name of another client's.
    const HomeOfPeople people;
    const QString arrivals = QStandardPaths::writableLocation(QStandardPaths::DownloadLocation), form = arrivals + QStringLiteral("/offer.pptx");
    ASSERT_TRUE(QDir().mkpath(arrivals));
    const auto arrive = [&] {
        KVPresentation *made = program.addPresentation();
        placesOf(made)->setMadeHere(false);
        return made->writeCopy(form, FormatPptx);
    };
    ASSERT_EQ(S_OK, arrive());
    // This copy is of the first offer.pptx, another client's. The second one arrives under the
    // same path right after, and the password given to it later must not reach this copy.
    backup::keepOriginal(folder, form);
    const auto isOfForm = [&form](const backup::Copy &copy) { return copy.document == form; };
    const auto before = backup::findAll(folder);
    const QString client = std::find_if(before.begin(), before.end(), isOfForm)->path;
    ASSERT_EQ(S_OK, arrive());
    constexpr int Days = 3;
    for (int day = 1; day <= Days; ++day) {
        // Keeps the times of the versions apart.
        QTest::qWait(20);
        KVPresentation *filled = program.open(form);
        ASSERT_TRUE(filled);
        change(filled);
        KSaveRequest plain;
        // Days one and two save without a password; the third uses the request from above, which
        // sets one.
        ASSERT_EQ(S_OK, filled->save(day < Days ? plain : request));
        filled->Close(VARIANT_FALSE);
    }
    const auto after = backup::findAll(folder);
    // The other client's form, and the file as it was before each of the three saves: four copies.
    EXPECT_EQ(1 + Days, std::count_if(after.begin(), after.end(), isOfForm));
    // The three copies of the filled form all get the password, even those from days when it had
    // none. The client's is left out here and must still be a plain package.
    for (const backup::Copy &copy : after)
        EXPECT_TRUE(!isOfForm(copy) || copy.path == client || QTest::qWaitFor([&] { return begin(copy.path) == "\xD0\xCF"; }, 20000)) << qPrintable(copy.path);
    EXPECT_EQ("PK", begin(client));
}
