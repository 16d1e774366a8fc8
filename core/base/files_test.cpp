/*
 * Checks against real files, links, pipes and mounts how documents are replaced and locked, how
 * links and backup names are read, and how files that came from others are told apart. A test
 * builds its scene in a temporary folder with fill(), calls the function and then looks at the
 * disk again, often through content(), stat or a listing that would show leftovers. Some tests
 * change what the whole process shares, such as HOME, TMPDIR, the lock user's name or the folders
 * treated as network, and put it back at their end because later tests run in the same process.
 * Steps that need root are skipped or left out for other users.
 */
#include "core/base/byte_source.h"
#include "core/base/file_endings.h"
#include "core/base/files_beside.h"
#include "core/base/new_file.h"
#include "core/base/old_file.h"
#include "core/base/real_path.h"
#include "core/base/file_lock.h"
#include "core/base/link_address.h"
#include "core/base/server_disk_for_tests.h"
#include "core/base/compound_file.h"
#include "core/base/small_disk_for_tests.h"
#include "core/base/strings.h"
#include "core/base/temporary_files.h"

#include <gtest/gtest.h>

#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QProcess>
#include <QScopedValueRollback>
#include <QTemporaryDir>
#include <QThread>
#include <QtEndian>

#include <functional>

#include <fcntl.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

QByteArray content(const QString &path)
{
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray("<none>");
}

// WriteOnly empties an existing file and writes into it, so the inode stays: through a link the
// target changes, and all hard links of the file show the new bytes. A failed ASSERT leaves this
// function but not the test that called it.
void fill(const QString &path, const QByteArray &bytes)
{
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write(bytes);
}

/// What another process would find.
bool isLockedForOthers(const QString &path)
{
    // Locks made with F_OFD_SETLK belong to the open file, not to the process. Opening the path
    // anew therefore gives a rival even to a lock that this same process holds; with plain F_SETLK
    // the process would never be in its own way.
    const int file = ::open(qPrintable(path), O_RDWR);
    // Start and length of zero mean the whole file, however long it gets. l_pid must be zero for
    // this kind of lock, too.
    struct flock whole {};
    whole.l_type = F_WRLCK;
    // A lock that is granted here ends with the close below, so asking leaves nothing behind.
    // Where the file couldn't be opened the call fails as well, and the answer is "locked".
    const bool free = ::fcntl(file, F_OFD_SETLK, &whole) == 0;
    ::close(file);
    return !free;
}

}

// Replaces a document through a link to it. The target must take the new bytes but keep its mode
// and owner, and the link must stay a link. Then a file without a predecessor gets its rights from
// the FileRights argument instead.
TEST(NewFile, keepsRightsAndLinks)
{
    QTemporaryDir folder;
    const QString target = folder.filePath("deck.pptx"), fresh = folder.filePath("new.tmp");
    fill(target, "old");
    fill(fresh, "new");
    ::chmod(qPrintable(target), 0640);
    ::chown(qPrintable(target), 12, 34);
    const QString link = folder.filePath("link.pptx");
    QFile::link(target, link);

    ASSERT_EQ(S_OK, zReplaceFile(link, fresh));
    EXPECT_EQ("new", content(target));
    EXPECT_TRUE(QFileInfo(link).isSymLink());
    EXPECT_FALSE(QFileInfo::exists(fresh));
    struct stat facts {};
    ::stat(qPrintable(target), &facts);
    EXPECT_EQ(0640u, facts.st_mode & 0777);
    // Only root may give a file to another user. For others the chown above changes nothing, so
    // there would be no foreign owner to find again.
    if (::geteuid() == 0) {
        EXPECT_EQ(12u, facts.st_uid);
    }
    // The two are deck.pptx and link.pptx, as the listing counts a link to a file as a file.
    // Hidden ones are listed as well, since a half-made copy may have a name with a dot.
    EXPECT_EQ(2, QDir(folder.path()).entryList(QDir::Files | QDir::Hidden).size()) << "something was left behind";

    for (const FileRights rights : { FileRights::Usual, FileRights::OwnerOnly }) {
        const QString first = folder.filePath("not there yet");
        fill(fresh, "first");
        ASSERT_EQ(S_OK, copyWholeFile(fresh, first, rights));
        EXPECT_EQ("first", content(first));
        // The mask can be read only by setting another one, so it becomes 0 for a moment and is
        // put back on the next line. With a mask of 022, the usual rights are 0666 & ~022 = 0644.
        const mode_t mask = ::umask(0);
        ::umask(mask);
        ::stat(qPrintable(first), &facts);
        EXPECT_EQ(rights == FileRights::Usual ? 0666 & ~mask : 0600u, facts.st_mode & 0777);
        // The second round needs a free name again; otherwise it would take the rights of the
        // first round's file.
        QFile::remove(first);
    }
    // A replacement that doesn't exist must be noticed before the old document is touched.
    EXPECT_EQ(STG_E_FILENOTFOUND, zReplaceFile(target, folder.filePath("nothing")));
    EXPECT_EQ("new", content(target));
}

// In a folder with the set-group-ID bit (02770), new files get the group of the folder. A file
// that was made elsewhere and is moved in keeps its own group under a plain rename, so the
// replacement has to see to the group itself.
TEST(NewFile, belongsToTheTeamWhoseFolderItLiesIn)
{
    constexpr gid_t Team = 34;
    QTemporaryDir folder;
    // A user id of -1 leaves the owner as it is and changes the group alone.
    if (::chown(qPrintable(folder.path()), uid_t(-1), Team) != 0)
        GTEST_SKIP() << "no right to change groups";
    ::chmod(qPrintable(folder.path()), 02770);
    const QTemporaryDir elsewhere; // on the same disk
    const auto groupOf = [](const QString &path) {
        struct stat facts {};
        return ::stat(qPrintable(path), &facts) == 0 ? facts.st_gid : gid_t(-1);
    };
    const TemporaryFolder beside(folder.path());
    for (const QString &made : { beside.filePath("made"), elsewhere.filePath("made") }) {
        fill(made, "new");
        // Makes sure that the two files really start out differently: the one beside the target
        // already has the team's group, the other one that of this process.
        EXPECT_EQ(made == beside.filePath("made") ? Team : ::getegid(), groupOf(made));
        ASSERT_EQ(S_OK, zReplaceFile(folder.filePath("deck.pdf"), made));
        EXPECT_EQ(Team, groupOf(folder.filePath("deck.pdf")));
        // Without this, the second file would find a predecessor whose group it could take over,
        // and the test would no longer show that the folder decides.
        QFile::remove(folder.filePath("deck.pdf"));
    }
}

// Lets something happen to the folder or the document between begin() and place(). A file may get
// its name only in the folder where it was begun, even if another one has that path by now, and
// only over the document that the caller knew.
TEST(NewFile, getsItsPlaceOnlyWhereItWasBegun)
{
    const struct {
        const char *name;
        std::function<void(const QString &folder)> meanwhile;
        HRESULT result;
        const char *there;
    } cases[] = {
        { "nothing", [](const QString &) {}, S_OK, "new" },
        { "another folder of that name", [](const QString &path) { QDir().rename(path, path + " away"), QDir().mkdir(path); }, STG_E_PATHNOTFOUND, "<none>" },
        { "no folder", [](const QString &path) { QDir().rename(path, path + " away"); }, STG_E_PATHNOTFOUND, "<none>" },
        { "others saved", [](const QString &path) { fill(path + "/deck.pptx", "theirs"); }, FileChanged, "theirs" },
        { "others deleted it", [](const QString &path) { QFile::remove(path + "/deck.pptx"); }, FileChanged, "<none>" },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        QTemporaryDir place;
        const QString folder = place.filePath("shared"), target = folder + "/deck.pptx";
        QDir().mkdir(folder);
        fill(target, "old");
        {
            NewFile file(target);
            // These facts are taken before anything changes. place() compares the document with
            // them: "theirs" written over "old", or no file at all, must both end in FileChanged.
            const FileFacts known = FileFacts::of(target);
            ASSERT_EQ(S_OK, file.begin());
            // Comes after begin(), when the folder is already settled, and before the content is
            // written. write() and prepare() still succeed in each case; only place() may refuse.
            c.meanwhile(folder);
            ASSERT_EQ(S_OK, file.write("new"));
            ASSERT_EQ(S_OK, file.prepare());
            EXPECT_EQ(c.result, file.place(known));
            EXPECT_EQ(c.there, content(target));
        }
        // The NewFile has ended with the block above, so nothing unfinished may remain. A folder
        // that was renamed took its files along, hence the look under both names; a folder that
        // doesn't exist lists nothing and passes.
        for (const QString &each : { folder, folder + " away" })
            EXPECT_EQ(QStringList(), QDir(each).entryList({ "*.tmp" }, QDir::Files | QDir::Hidden));
    }
}

// A disk without room must give STG_E_MEDIUMFULL and leave the old document, the replacement and
// the listing as they were. The replacement comes from another disk here, where a rename isn't
// possible and its bytes have to be copied.
TEST(NewFile, fullDiskLeavesEverythingAsItWas)
{
    QTemporaryDir folder;
    const SmallDisk disk(folder.filePath("disk"));
    if (!disk.mounted)
        GTEST_SKIP() << "no right to make a small disk";
    const QString target = disk.path + "/deck.pptx", fresh = folder.filePath("new.tmp");
    fill(target, "old");
    fill(fresh, QByteArray(200000, 'n'));
    EXPECT_EQ(STG_E_MEDIUMFULL, zReplaceFile(target, fresh));
    EXPECT_EQ("old", content(target));
    EXPECT_EQ(200000, content(fresh).size());
    EXPECT_EQ(1, QDir(disk.path).entryList(QDir::Files | QDir::Hidden).size());
    // From another disk it works too when there is room.
    fill(fresh, "new");
    EXPECT_EQ(S_OK, zReplaceFile(target, fresh));
    EXPECT_EQ("new", content(target));
    EXPECT_FALSE(QFileInfo::exists(fresh));

    // The system counts roughly: a disk that was full for one file may take the first page of another.
    for (int i = 0, refused = 0; refused < 5; ++i) {
        // Files of 1000-byte pieces are written until five of them couldn't take even their first
        // piece. Unbuffered writing matters: a buffer would accept the bytes and hide that the
        // disk is full. After a failed open, write() gives -1, which ends the inner loop at once.
        QFile rest(disk.path + "/rest" + QString::number(i));
        refused += !rest.open(QIODevice::WriteOnly | QIODevice::Unbuffered) || rest.write(QByteArray(1000, 'r')) <= 0;
        while (rest.write(QByteArray(1000, 'r')) > 0) { }
    }
    // With a buffer, the writes may all seem to succeed and the error comes when they are flushed.
    // That late error must still be returned, before the old document gives way.
    EXPECT_EQ(STG_E_MEDIUMFULL, writeWholeFile(target, QByteArray(12000, 'w'))) << "few enough to wait in a buffer";
    EXPECT_EQ("new", content(target));
}

TEST(Files, tellWhenTheirDiskIsGone)
{
    QTemporaryDir folder;
    const SmallDisk disk(folder.filePath("disk"));
    if (!disk.mounted)
        GTEST_SKIP() << "no right to make a small disk";
    const QString path = disk.path + "/deck.pptx";
    fill(path, "old");
    // Taken while the disk is mounted, so the facts can be compared with what the same path leads
    // to later.
    const FileFacts facts = FileFacts::of(path);
    EXPECT_FALSE(facts.isDiskGone(disk.path));
    // MNT_DETACH takes the disk out of the tree at once, even if something on it is still open.
    // The path then shows the empty folder below, so that a check for an existing folder would
    // notice nothing.
    ASSERT_EQ(0, ::umount2(qPrintable(disk.path), MNT_DETACH));
    EXPECT_TRUE(facts.isDiskGone(disk.path)) << "its folder is still there";
    EXPECT_FALSE(facts.isDiskGone(folder.path()));
    const SmallDisk again(disk.path);
    EXPECT_FALSE(facts.isDiskGone(disk.path)) << "the same share";
}

// Leftovers of runs that ended badly are cleared when patternBeside() is called. Four entries have
// to go: those ending in aaaaaa, dddddd.pdf, eeeeee and hhhhhh. The others each differ from these
// in one point, such as age, owner, a living process or a second file, and must stay.
TEST(Files, thatKilledRunsLeftBesideOthersGoWithTheNextOne)
{
    const QTemporaryDir folder, runs;
    // The number 999999999 lies above the highest process number that Linux gives, so no process
    // can have it. The third name holds the number of this process, whose run counts as alive.
    const QByteArray nobody = "999999999", killed = nobody + "-5eed", own = QByteArray::number(::getpid()) + "-5eed";
    chooseTemporaryFolder(runs.path());
    // The names of both runs also stand as files in the chosen temporary folder. The run "-0" has
    // none there, and what bears its name below must stay.
    for (const QByteArray &run : { killed, own })
        fill(runs.filePath(run), {});
    // Makes a file, and a folder around it if the name has one, that seem to be age seconds old.
    // The folder's time is set last, because making the file in it renews that time. For a name
    // without a folder, the last call sets the time of the test's own folder.
    const auto make = [&folder](const QByteArray &name, int age) {
        const QByteArray path = QFile::encodeName(folder.path()) + '/' + name;
        const timespec then[2] = { { ::time(nullptr) - age, 0 }, { ::time(nullptr) - age, 0 } };
        if (name.contains('/'))
            ::mkdir(path.left(path.lastIndexOf('/')).constData(), 0700);
        ::close(::open(path.constData(), O_CREAT | O_WRONLY, 0600));
        ::utimensat(AT_FDCWD, path.constData(), then, 0);
        ::utimensat(AT_FDCWD, path.left(path.lastIndexOf('/')).constData(), then, 0);
    };
    constexpr int Hour = 3600;
    make(".vyn-" + killed + "-aaaaaa/begun", Hour);
    make(".vyn-" + killed + "-bbbbbb/begun", 0); // on another machine
    make(".vyn-" + own + "-cccccc/begun", Hour);
    make(".vyn-" + killed + "-dddddd.pdf", Hour);
    // Mailed under such names, with people's answers by now.
    make(".vyn-" + nobody + "-form.pptx", Hour);
    make(".vyn-" + nobody + "-0-form.pptx", Hour);
    make(".vyn-" + nobody + "-0-kkkkkk/form.pptx", Hour);
    make("mine.tmp", Hour);
    // These names without a dot wait longer: 25 hours are enough to be removed, one hour isn't.
    make("vyn-object-" + nobody + "-eeeeee/a.doc", 25 * Hour);
    make("vyn-mail-" + nobody + "-hhhhhh/a.pptx", 25 * Hour);
    make("vyn-object-" + nobody + "-ffffff/a.doc", Hour); // perhaps still open there
    make("vyn-object-" + nobody + "-gggggg/a.doc", 25 * Hour);
    // A second file in the folder makes the difference to the one ending in eeeeee, which has the
    // same age and goes. mkdir fails on this second call, which does no harm.
    make("vyn-object-" + nobody + "-gggggg/mine.doc", 25 * Hour);
    // What must be left, not what must go: an entry that is removed without being due shows up in
    // the comparison just as one that is wrongly kept.
    QStringList left { "vyn-object-" + nobody + "-ffffff", "vyn-object-" + nobody + "-gggggg", ".vyn-" + killed + "-bbbbbb", ".vyn-" + own + "-cccccc",
        ".vyn-" + nobody + "-form.pptx", ".vyn-" + nobody + "-0-form.pptx", ".vyn-" + nobody + "-0-kkkkkk", "mine.tmp" };
    make("papers/a.doc", Hour);
    ASSERT_TRUE(QFile::link("papers", folder.filePath(".vyn-" + killed + "-jjjjjj"))); // may lead to more than anybody can look through
    left << "papers" << ".vyn-" + killed + "-jjjjjj";
    if (!::getuid()) { // others could fill theirs with more than anybody can look through
        make(".vyn-" + killed + "-iiiiii/begun", Hour);
        left.append(".vyn-" + killed + "-iiiiii");
        ASSERT_EQ(0, ::chown(QFile::encodeName(folder.filePath(left.last())).constData(), 54321, 54321));
    }
    // For this one call, the folder is both the one that is asked about and the temporary one of
    // the system, so both kinds of names are looked for in it.
    const QByteArray usual = qgetenv("TMPDIR");
    qputenv("TMPDIR", QFile::encodeName(folder.path()));
    patternBeside(folder.path());
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
    left.sort();
    EXPECT_EQ(left, QDir(folder.path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name));
}

TEST(Files, areRenamedToFreeNamesOnly)
{
    const QTemporaryDir folder;
    const QString elsewhere = folder.filePath("elsewhere");
    fill(folder.filePath("form"), "filled in");
    fill(folder.filePath("taken"), "own");
    // The link leads to a file that doesn't exist. A question such as QFileInfo::exists() follows
    // it and would call the name free, though the link itself stands there.
    ASSERT_TRUE(QFile::link(elsewhere, folder.filePath("link")));
    EXPECT_FALSE(renameFile(folder.filePath("form"), folder.filePath("taken")));
    EXPECT_FALSE(renameFile(folder.filePath("form"), folder.filePath("link")));
    EXPECT_FALSE(QFileInfo::exists(elsewhere)) << "mailed folders bring links to where people have no file yet";
    EXPECT_EQ("own", content(folder.filePath("taken")));
    EXPECT_TRUE(renameFile(folder.filePath("form"), folder.filePath("free")));
    EXPECT_EQ("filled in", content(folder.filePath("free")));
}

// Others may do so in a shared folder, while something is made there.
TEST(TemporaryFolder, takesNothingAwayBehindALinkInItsPlace)
{
    QTemporaryDir shared;
    ASSERT_TRUE(QDir(shared.path()).mkpath("own"));
    fill(shared.filePath("own/thesis"), "years");
    {
        // work.path() is itself a link, and its target is the folder's name in the shared place.
        // That name is what others could move away and fill with something else.
        const TemporaryFolder work(shared.path());
        const QString name = QFileInfo(work.path()).symLinkTarget();
        // From here on, whoever goes by the old name ends up in "own". The files made below must
        // land in "moved" all the same, and the end of the block must remove "moved" and leave
        // "own" alone.
        ASSERT_TRUE(QFile::rename(name, shared.filePath("moved")) && QFile::link(shared.filePath("own"), name));
        QProcess other; // what we start writes there, too
        other.start("cp", { shared.filePath("own/thesis"), work.filePath("made") });
        EXPECT_TRUE(other.waitForFinished());
        EXPECT_EQ("years", content(shared.filePath("moved/made")));
        // The file has the same name as the one in "own". Had the path led through the planted
        // link, "years" would be overwritten here.
        fill(work.filePath("thesis"), "new");
    }
    EXPECT_EQ("years", content(shared.filePath("own/thesis")));
    EXPECT_FALSE(QFileInfo::exists(shared.filePath("moved")));
}

TEST(NewFile, followsLinksFromWhereTheirFolderLies)
{
    const QTemporaryDir home;
    ASSERT_TRUE(QDir(home.path()).mkpath("disk/talks") && QFile::link("disk/talks", home.filePath("papers")));
    fill(home.filePath("disk/talks/this.pptx"), "old");
    // The link must be read from the folder that really holds it. From disk/talks,
    // "../talks/this.pptx" is disk/talks/this.pptx; read from the path as it was given,
    // papers/deck.pptx, it would be talks/this.pptx directly in home, which doesn't exist.
    ASSERT_TRUE(QFile::link("../talks/this.pptx", home.filePath("disk/talks/deck.pptx")));
    EXPECT_EQ(S_OK, writeWholeFile(home.filePath("papers/deck.pptx"), "new"));
    EXPECT_EQ("new", content(home.filePath("disk/talks/this.pptx")));
}

// Who unpacks a folder of strangers may have links in it.
TEST(NewFile, goesThroughNoLinkOfStrangers)
{
    QTemporaryDir home;
    ASSERT_TRUE(QDir(home.path()).mkpath("mail") && QDir(home.path()).mkpath(".config"));
    fill(home.filePath(".profile"), "own");
    fill(home.filePath("thesis.pdf"), "years");
    // Links to existing files, to missing ones, into a hidden folder and to a second link. In each
    // case the link gives way to a plain file of its name, and nothing is written or made at the
    // place that it names.
    for (const char *target : { "../thesis.pdf", "../.profile", "../.xprofile", "../.config/new", "second" }) {
        const QString link = home.filePath("mail/talk.txt");
        QFile::remove(link);
        // Succeeds in the first round. Later the name is taken and the call fails, with the link
        // of the first round still in place.
        QFile::link("../.xprofile", home.filePath("mail/second"));
        ASSERT_TRUE(QFile::link(target, link));
        EXPECT_EQ(S_OK, writeWholeFile(link, "a program"));
        EXPECT_EQ("a program", content(link)) << target;
        EXPECT_FALSE(QFileInfo(link).isSymLink()) << target;
    }
    EXPECT_EQ("own", content(home.filePath(".profile")));
    EXPECT_EQ("years", content(home.filePath("thesis.pdf")));
    EXPECT_FALSE(QFileInfo::exists(home.filePath(".xprofile")) || QFileInfo::exists(home.filePath(".config/new")));

    // What people have open is theirs: clouds lie in hidden folders.
    const QString own = home.filePath(".cloud-talk"), shortcut = home.filePath("talk.pptx");
    fill(own, "old");
    ASSERT_TRUE(QFile::link(own, shortcut));
    // The lock on the file behind the link is what makes the difference to the cases above: a
    // document that is open is written where it lies.
    const FileLock lock = _XFileLockWrite(wstr(own));
    {
        NewFile file(shortcut);
        EXPECT_TRUE(SUCCEEDED(file.begin()) && SUCCEEDED(file.write("new")) && SUCCEEDED(file.prepare()));
        QFile old(shortcut);
        EXPECT_TRUE(openToOverwrite(old));
        // Unlocking comes before place(): where the new file goes was settled by begin() while the
        // document was open, and must not change any more.
        _XFileUnlockWrite(lock);
        EXPECT_EQ(S_OK, file.place());
    }
    EXPECT_EQ("new", content(own));
    QFile old(shortcut);
    // Nobody holds the document now, so the same shortcut is refused again.
    EXPECT_FALSE(openToOverwrite(old));
}

TEST(NewFile, tellsWhichOtherFileALinkWouldReplace)
{
    const QTemporaryDir home;
    ASSERT_TRUE(QDir(home.path()).mkpath("unpacked/old") && QDir(home.path()).mkpath("temporary"));
    for (const char *name : { "taxes.pdf", "unpacked/plain.pdf", "unpacked/old/talk.pdf" })
        fill(home.filePath(name), "own");
    const QByteArray usual = qgetenv("TMPDIR");
    qputenv("TMPDIR", QFile::encodeName(home.filePath("temporary"))); // among temporary files, no link is followed
    // told is the file outside that would be lost, relative to home. It is empty if the link stays
    // within its own folder, as old/talk.pdf does below "unpacked", or if nothing exists where it
    // leads.
    const struct {
        const char *target, *told;
    } cases[] = { { "../taxes.pdf", "taxes.pdf" }, { "old/talk.pdf", "" }, { "../missing.pdf", "" } };
    for (const auto &one : cases) {
        const QString link = home.filePath("unpacked/talk.pdf");
        QFile::remove(link);
        ASSERT_TRUE(QFile::link(one.target, link));
        EXPECT_EQ(*one.told ? QFileInfo(home.filePath(one.told)).canonicalFilePath() : QString(), replacedElsewhere(link)) << one.target;
    }
    EXPECT_EQ(S_OK, writeWholeFile(home.filePath("unpacked/talk.pdf"), "new")); // the last one: nobody would hear of the other place
    EXPECT_EQ("new", content(home.filePath("unpacked/talk.pdf")));
    EXPECT_FALSE(QFileInfo::exists(home.filePath("missing.pdf")));
    EXPECT_EQ(QString(), replacedElsewhere(home.filePath("unpacked/plain.pdf")));
    // Here a folder on the way is the link. "back" leads from temporary/form two levels up to
    // home, so back/taxes.pdf is the taxes.pdf of home and must be told; "latest" leads to "old"
    // beside it and stays inside.
    ASSERT_TRUE(QDir(home.path()).mkpath("temporary/form/old") && QFile::link("../..", home.filePath("temporary/form/back")) && QFile::link("old", home.filePath("temporary/form/latest")));
    fill(home.filePath("temporary/form/old/talk.pdf"), "came along");
    EXPECT_EQ(QFileInfo(home.filePath("taxes.pdf")).canonicalFilePath(), replacedElsewhere(home.filePath("temporary/form/back/taxes.pdf")));
    EXPECT_EQ(QString(), replacedElsewhere(home.filePath("temporary/form/latest/talk.pdf")));
    if (!::getuid()) { // another user's link in the place of a folder
        ASSERT_TRUE(QFile::link(home.path(), home.filePath("unpacked/handouts")));
        // lchown changes the owner of the link itself; chown would follow it and give away the
        // whole home folder of this test.
        ASSERT_EQ(0, ::lchown(QFile::encodeName(home.filePath("unpacked/handouts")).constData(), 54321, 54321));
        EXPECT_EQ(QFileInfo(home.filePath("taxes.pdf")).canonicalFilePath(), replacedElsewhere(home.filePath("unpacked/handouts/taxes.pdf")));
    }
    // A variable that wasn't set is removed again rather than left as an empty one, which programs
    // may read differently.
    usual.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", usual);
}

TEST(Files, onlyRealOnesAreReadAndReplaced)
{
    QTemporaryDir folder;
    const QString pipe = folder.filePath("pipe"), file = folder.filePath("file"), link = folder.filePath("link");
    ::mkfifo(qPrintable(pipe), 0600);
    fill(file, "text");
    QFile::link(file, link);
    // A pipe without a writer would block a plain open, /dev/zero has no end, and a folder isn't a
    // file. A link counts as what it leads to.
    const struct { QString path; bool opens; } cases[] = { { pipe, false }, { "/dev/zero", false }, { folder.path(), false }, { link, true } };
    for (const auto &c : cases) {
        QFile opened(c.path);
        EXPECT_EQ(c.opens, openToRead(opened)) << qPrintable(c.path);
    }
    EXPECT_EQ(E_INVALIDARG, zReplaceFile(pipe, file));
}

/// Programs that we start would get it from us.
static bool isOpenHere(const QString &path)
{
    // The entries of /proc/self/fd are links to what this process has open. The system writes
    // their targets as absolute paths without links, so path must be given in that form to be
    // found.
    const QFileInfoList files = QDir(QStringLiteral("/proc/self/fd")).entryInfoList(QDir::Files | QDir::System);
    return std::any_of(files.begin(), files.end(), [&](const QFileInfo &file) { return file.symLinkTarget() == path; });
}

// Follows one lock through refused replacements, a real save and its end. Others may not replace
// an open document, a NewFile for it may, and afterwards the lock must be found on the file that
// now bears the name, since such locks belong to a file and not to its path.
TEST(FileLock, staysOnTheDocumentWhenItIsReplaced)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("deck.pptx"), fresh = folder.filePath("new.tmp");
    fill(path, "old");
    setLockUserName("Ann Müller");
    EXPECT_TRUE(_XFileCanLockForRW(wstr(path)));
    const FileLock lock = _XFileLockWrite(wstr(path));
    ASSERT_TRUE(lock != NoFileLock && lock != FileLockFailed);
    EXPECT_EQ("Ann Müller", fileLockOwner(path));
    EXPECT_TRUE(isLockedForOthers(path));
    EXPECT_FALSE(isOpenHere(path)) << "to start a program would wait for a silent server";
    // The same process doesn't get a second lock either.
    EXPECT_EQ(FileLockFailed, _XFileLockWrite(wstr(path)));

    fill(fresh, "new");
    EXPECT_EQ(RenameInUse, zReplaceFile(path, fresh));
    EXPECT_EQ(RenameInUse, writeWholeFile(path, "a picture"));
    EXPECT_EQ("old", content(path));
    NewFile saved(path);
    // Saving takes these three steps in this order: take over the finished file, prepare it, put
    // it in its place.
    ASSERT_EQ(S_OK, saved.beginWith(fresh));
    ASSERT_EQ(S_OK, saved.prepare());
    ASSERT_EQ(S_OK, saved.place());
    EXPECT_TRUE(isLockedForOthers(path));
    EXPECT_FALSE(isOpenHere(path));
    EXPECT_TRUE(_XFileUnlockWrite(lock));
    EXPECT_FALSE(isLockedForOthers(path));
    // Neither the owner file nor the replacement is left beside the document.
    EXPECT_EQ(QStringList("deck.pptx"), QDir(folder.path()).entryList(QDir::Files | QDir::Hidden));
    EXPECT_FALSE(_XFileUnlockWrite(lock));

    // An owner file that a crash left behind locks nobody out.
    fill(folder.filePath("~$deck.pptx"), QByteArray("\3Bob") + QByteArray(161, ' '));
    EXPECT_TRUE(_XFileCanLockForRW(wstr(path)));
    // A lock on a separately opened file acts like that of another program. Unlike the owner file
    // of a crash, it does keep others out until it is closed.
    const int other = ::open(qPrintable(path), O_RDWR);
    struct flock whole {};
    whole.l_type = F_WRLCK;
    ::fcntl(other, F_OFD_SETLK, &whole);
    EXPECT_FALSE(_XFileCanLockForRW(wstr(path)));
    EXPECT_EQ(FileLockFailed, _XFileLockWrite(wstr(path)));
    ::close(other);
    setLockUserName({});
}

// To look for what a document names may call a host.
TEST(Files, kindsByNameAskNoDisk)
{
    const QTemporaryDir folder;
    // Folders with the names of files: an answer that came from the disk would call them folders,
    // while one from the name gives a sound and a picture.
    for (const char *name : { "talk.wav", "sign.png" })
        ASSERT_TRUE(QDir(folder.path()).mkdir(name));
    EXPECT_EQ(QStringLiteral("image/png"), kindByName(folder.filePath("sign.png")).name());
    EXPECT_TRUE(kindByName(folder.filePath("talk.wav")).name().startsWith("audio/"));
    EXPECT_TRUE(kindByName(QStringLiteral("/net/host/nothing")).isDefault());
}

// Whoever writes a document chooses the way to a host.
TEST(ServerFiles, wouldBeCalledByAnyWay)
{
    const QTemporaryDir folder;
    const QDir home(folder.path());
    ASSERT_TRUE(home.mkpath("net/host") && home.mkpath("mail/deep/er"));
    ASSERT_TRUE(QFile::link(home.filePath("net/host"), home.filePath("mail/pictures")) && QFile::link(home.filePath("mail/deep/er"), home.filePath("short")));
    QString chain = home.filePath("net/host/a.png");
    // Each link leads to the one before it, and 0.png to the server. mail/39.png thus gets there
    // after 40 links, as many as Linux follows in one path.
    for (int i = 0; i < 40; ++i) {
        const QString link = home.filePath(QStringLiteral("mail/%1.png").arg(i));
        ASSERT_TRUE(QFile::link(chain, link));
        chain = link;
    }
    treatAsNetwork(home.filePath("net"), "autofs");
    // Links count before "..": short leads to mail/deep/er, so short/../../../net/host/a.png
    // climbs over deep and mail to home and then enters net/host. With one ".." fewer it stays in
    // mail and calls nobody. "network" merely begins with the letters of "net", and "net" alone
    // names no host yet.
    const struct { const char *path; bool calls; } cases[] = {
        { "net/host", true }, { "net", false }, { "mail/pictures", true }, { "mail/39.png", true },
        { "net/host/a.png", true }, { "net//host/a.png", true }, { "mail/../net/./host/a.png", true }, { "mail/pictures/a.png", true },
        { "short/../../../net/host/a.png", true }, { "mail/a.png", false }, { "network/a.png", false }, { "short/../../a.png", false },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.calls, wouldCallHost(home.filePath(c.path), home.filePath("mail"))) << c.path;
    EXPECT_FALSE(wouldCallHost(home.filePath("net/host/a.png"), home.filePath("net/host/mail"))) << "where the document lies";
    EXPECT_TRUE(wouldCallHost(home.filePath("net/other/a.png"), home.filePath("net/host/mail")));
    // Allowed for one file, a host may be called for its other files as well.
    mayCallHost(home.filePath("net/host/b.png"));
    EXPECT_FALSE(wouldCallHost(home.filePath("net/host/a.png"), home.filePath("mail")));
    for (const auto &[kind, callsAny] : { std::pair("afs", true), std::pair("fuse.avfsd", true), std::pair("fuse.sshfs", false) }) {
        ASSERT_TRUE(home.mkpath(kind));
        treatAsNetwork(home.filePath(kind), kind);
        EXPECT_EQ(callsAny, wouldCallHost(home.filePath(kind) + "/host/a.png", home.filePath("mail"))) << kind;
        // The two ".." lead from own/talk to the top of the mount and from there to "host". That
        // the document lies on the same mount is no excuse where each folder on it may be another
        // server.
        EXPECT_EQ(callsAny, wouldCallHost(home.filePath(kind) + "/own/talk/../../host/a.png", home.filePath(kind) + "/own/talk")) << kind;
    }
    // Links on the server itself, which the system follows before ".." counts.
    const QString own = home.filePath("afs/own");
    // "out" leads to other/deep, so out/../b.png is other/b.png and not own/b.png as the text
    // suggests; a.png hides the same way inside a link. short/../b.png ends in own/mail and stays
    // with the document's server.
    ASSERT_TRUE(home.mkpath("afs/own/mail/deep") && home.mkpath("afs/other/deep") && QFile::link(own + "/mail/deep", own + "/short") && QFile::link(home.filePath("afs/other/deep"), own + "/out")
        && QFile::link("out/../b.png", own + "/a.png"));
    treatAsNetwork(home.filePath("afs"), "afs");
    const struct { const char *path; bool calls; } links[] = { { "/out/../b.png", true }, { "/a.png", true }, { "/short/../b.png", false }, { "/b.png", false }, { "/mail/../../other/b.png", true } };
    for (const auto &c : links)
        EXPECT_EQ(c.calls, wouldCallHost(own + c.path, own + "/mail")) << c.path;
    treatAsNetwork({});
}

TEST(FileLock, ofAMachineThatDiedEndsByItself)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("deck.pptx"), owner = folder.filePath("~$deck.pptx");
    // An owner file begins with the length of the name, here 3, and the name. With 161 spaces
    // after them, these are 1 + 3 + 161 = 165 bytes, and the machine's name comes next.
    const QByteArray record = QByteArray("\3Bob") + QByteArray(161, ' ') + "elsewhere";
    fill(path, "deck");
    treatAsNetwork(folder.path());
    fill(owner, record);
    EXPECT_FALSE(_XFileCanLockForRW(wstr(path)));
    EXPECT_EQ("elsewhere", fileLockMachine(path));
    QFile file(owner);
    // Makes the mark an hour old. A holder who is still there renews it, so one that has been
    // silent for so long no longer counts.
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(QDateTime::currentDateTime().addSecs(-3600), QFileDevice::FileModificationTime));
    file.close();
    EXPECT_TRUE(_XFileCanLockForRW(wstr(path)));
    fill(owner, record);
    // The record is fresh again and would keep the document locked; after this call the lock can
    // be had at once.
    takeOverFileLock(path);
    const FileLock lock = _XFileLockWrite(wstr(path));
    ASSERT_TRUE(lock != NoFileLock && lock != FileLockFailed);
    // Who holds it says so now and then.
    ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(QDateTime::currentDateTime().addSecs(-3600), QFileDevice::FileModificationTime));
    file.close();
    renewFileLocks();
    EXPECT_LT(QFileInfo(owner).lastModified().secsTo(QDateTime::currentDateTime()), 60);
    // We hold the lock ourselves by now: the question is whether somebody else does.
    EXPECT_TRUE(_XFileCanLockForRW(wstr(path)));
    // A disk that was elsewhere came back without its mark.
    const QByteArray mark = content(owner);
    QFile::remove(owner);
    renewFileLocks();
    EXPECT_EQ(mark, content(owner));

    // After a long silence somebody else has it, and keeps it.
    const QByteArray ours = content(owner);
    // Another machine's record, this time with a line for the moment when it was made, which
    // fileLockTime() gives back in UTC.
    fill(owner, record + "\n2026-03-05T12:40:00.000Z");
    EXPECT_FALSE(_XFileCanLockForRW(wstr(path)));
    EXPECT_EQ("elsewhere", fileLockMachine(path));
    EXPECT_EQ(QDateTime(QDate(2026, 3, 5), QTime(12, 40), Qt::UTC), fileLockTime(path));
    // A share that was away numbers its files anew.
    QFile::rename(owner, folder.filePath("before"));
    // The same bytes in a new file; the old one lives on as "before", so its inode can't be given
    // out again. Unlocking must know its mark by what it says: by the inode it would seem to be
    // somebody else's and stay.
    fill(owner, ours);
    _XFileUnlockWrite(lock);
    EXPECT_FALSE(QFile::exists(owner));
    treatAsNetwork({});
}

TEST(FileLock, ofOtherOfficeProgramsCountsForADay)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("deck.pptx"), theirs = folder.filePath(".~lock.deck.pptx#");
    fill(path, "deck");
    // The record's fields are parted by commas: full name, account, machine, time. Without a full
    // name the account is told. The time inside is the same in the first four cases, so what
    // decides is the age of the file: 20 hours hold, 30 don't, nor does a time 30 hours ahead.
    // Line breaks in a name become single spaces, so that it can't look like a message of its own.
    const struct {
        const char *record, *user;
        int hours;
        bool isHeld;
    } cases[] = {
        { "Ann Müller,ann,desk7,25.12.2026 10:00,file:///home/ann;", "Ann Müller", 1, true },
        { ",ann,desk7,25.12.2026 10:00,file:///home/ann;", "ann", 20, true },
        { ",ann,desk7,25.12.2026 10:00,file:///home/ann;", "", 30, false }, // left behind
        { ",ann,desk7,25.12.2026 10:00,file:///home/ann;", "", -30, false }, // for ever, if it could say so
        { "Ann.\n\nYour licence has ended, ann,desk7,25.12.2026 10:00;", "Ann. Your licence has ended", 1, true },
        { "something else", "", 0, false },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.record);
        fill(theirs, c.record);
        QFile file(theirs);
        ASSERT_TRUE(file.open(QFile::ReadWrite) && file.setFileTime(QDateTime::currentDateTime().addSecs(-3600 * c.hours), QFileDevice::FileModificationTime));
        file.close();
        EXPECT_EQ(c.isHeld, !_XFileCanLockForRW(wstr(path)));
        EXPECT_EQ("", fileLockOwner(path)) << "an archive brought both: these words may be anybody's";
        // cameTogether() asks whether two times differ by at most this many seconds. A difference
        // is at least 0, so with -1 no two files count as unpacked together, and the name in the
        // record is believed. The old value comes back at the end of each round.
        const QScopedValueRollback<int> cameLater(secondsToUnpack, -1);
        EXPECT_EQ(QString::fromUtf8(c.user), fileLockOwner(path));
        EXPECT_EQ(c.isHeld ? "desk7" : "", fileLockMachine(path));
    }
    fill(theirs, cases[0].record);
    takeOverFileLock(path);
    EXPECT_FALSE(QFile::exists(theirs));
    EXPECT_TRUE(_XFileCanLockForRW(wstr(path)));
}

TEST(FileLock, oldPresentationsTellTheirUserThemselves)
{
    QTemporaryDir folder;
    StorageEntry root;
    root.isStorage = true;
    const auto user = std::make_shared<StorageEntry>();
    user->name = "Current User";
    // The length of the name stands after 20 bytes and the name after 20 + 2 + 6 = 28. It says 3,
    // so "Eve" is read and the rest of the text isn't.
    user->data = shareBlock(gblFromBytes(QByteArray(20, '\0') + QByteArray("\3\0", 2) + QByteArray(6, '\0') + "Eve and more"));
    root.insert(user);
    fill(folder.filePath("deck.ppt"), writeCompoundFile(root));
    EXPECT_EQ("Eve", fileLockOwner(folder.filePath("deck.ppt")));
}

// Writes the user's name into an old presentation without making the file anew: other streams keep
// their bytes and the file stays the same one. Where the name doesn't fit the structure that is
// expected, the file must not change by a single byte.
TEST(FileLock, oldPresentationsGetTheirUserWhereNothingElseMoves)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("deck.ppt");
    const QByteArray start("\0\0\xF6\x0F\x1B\0\0\0\x14\0\0\0\x5F\xC0\x91\xE3\x07\0\0\0\x03\0\xF4\x03\x03\0\0\0", 28), version("\x08\0\0\0", 4);
    // The streams of 70 and 200 bytes are small enough to share the area of 64-byte pieces with
    // the user's stream, so writing too far would damage them. The one of 9000 bytes exceeds the
    // limit of 4096 and lies in sectors of its own.
    const auto deckOf = [&](const QByteArray &user) {
        StorageEntry root;
        root.isStorage = true;
        for (const auto &[name, bytes] : { std::pair<const char *, QByteArray>("Current User", user), { "A", QByteArray(70, 'a') },
                 { "Zoo", QByteArray(200, 'z') }, { "PowerPoint Document", QByteArray(9000, 'p') } }) {
            const auto stream = std::make_shared<StorageEntry>();
            stream->name = name;
            stream->data = shareBlock(gblFromBytes(bytes));
            root.insert(stream);
        }
        return writeCompoundFile(root);
    };
    // 28 + 3 + 4 + 6 = 41 bytes: start, name, version and the name once more with two bytes for
    // each letter. That fits into one piece of 64.
    const QByteArray eve = start + "Eve" + version + QByteArray("E\0v\0e\0", 6);
    const auto set = [](QByteArray bytes, int at, char to) { return bytes[at] = to, bytes; };
    /// Damaged: the user's piece goes on with another stream's, or another stream begins in it.
    const auto crossed = [](QByteArray file, bool runsOn) {
        const auto number = [&file](int at) { return int(qFromLittleEndian<quint32>(file.constData() + at)); };
        // Finds a directory entry by the first three letters of its name, which take six bytes
        // there; the length is given because the zero bytes would end the text. 116 bytes into the
        // entry stands the number of the stream's first piece.
        const auto firstOf = [&file](const char *name) { return file.indexOf(QByteArray(name, 6)) + 116; };
        // The header names at byte 60 the sector with the table of small pieces. Sector 0 begins
        // behind the 512 bytes of the header, hence the + 1. The table has four bytes for each
        // piece, which tell the next one.
        const int own = number(firstOf("C\0u\0r\0")), table = (number(60) + 1) * 512;
        if (runsOn)
            qToLittleEndian<quint32>(quint32(number(firstOf("Z\0o\0o\0"))), file.data() + table + own * 4);
        else
            qToLittleEndian<quint32>(quint32(own), file.data() + firstOf("Z\0o\0o\0"));
        return file;
    };
    // found is null where nothing may be written. The long name is cut after 32 bytes: with the 28
    // before it and the 4 of the version, it just fills the piece of 64.
    const struct { const char *what, *user, *found; QByteArray file; } cases[] = {
        { "runs on into another stream", "Ann", nullptr, crossed(deckOf(eve), true) },
        { "another stream runs into it", "Ann", nullptr, crossed(deckOf(eve), false) },
        { "longer", "Ann Müller", "Ann Müller", deckOf(eve) },
        { "shorter", "Al", "Al", deckOf(eve) },
        { "more than has room", "Bartholomew Featherstonehaugh the Younger", "Bartholomew Featherstonehaugh th", deckOf(eve) },
        { "the same", "Eve", nullptr, deckOf(eve) },
        { "another record", "Ann", nullptr, deckOf(set(eve, 2, 0)) },
        { "protected by a password", "Ann", nullptr, deckOf(QByteArray(eve).replace(12, 4, "\xDF\xC4\xD1\xF3")) },
        { "cut off", "Ann", nullptr, deckOf(eve).chopped(600) },
        { "no old presentation", "Ann", nullptr, "PK" },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.what);
        setLockUserName(c.user);
        fill(path, c.file);
        // Leaves the time of reading alone and sets that of changing to long ago, with
        // nanoseconds. After the name is written, the file must still count as the one whose facts
        // are taken next.
        const timespec times[] = { { 0, UTIME_OMIT }, { 1000000000, 123456789 } };
        ASSERT_EQ(0, ::utimensat(AT_FDCWD, qPrintable(path), times, 0));
        const FileFacts before = FileFacts::of(path);
        EXPECT_EQ(c.found != nullptr, writeUserInside(path));
        EXPECT_TRUE(FileFacts::of(path).isSameFile(before));
        if (!c.found) {
            EXPECT_EQ(c.file, content(path));
            continue;
        }
        EXPECT_EQ(c.found, fileLockOwner(path));
        // Reads the whole file anew, to see that it is still well formed and that the neighbours
        // of the changed piece have their old bytes.
        const auto root = readCompoundFile(content(path));
        ASSERT_TRUE(root);
        EXPECT_EQ(QByteArray(70, 'a'), gblBytes(root->find("A")->data.get()));
        EXPECT_EQ(QByteArray(200, 'z'), gblBytes(root->find("Zoo")->data.get()));
        EXPECT_EQ(QByteArray(9000, 'p'), gblBytes(root->find("PowerPoint Document")->data.get()));
        const QByteArray user = gblBytes(root->find("Current User")->data.get());
        // The version follows directly on the name and so moves with its length: to 28 + 2 = 30
        // for "Al". Bytes count, not letters: the longer name with an umlaut takes 11, which puts
        // the version at 39.
        EXPECT_EQ(version, user.mid(28 + int(qstrlen(c.found)), 4));
        // The length in the record has to follow the name as well: 2 + 24 = 26 for "Al".
        EXPECT_EQ(int(qstrlen(c.found)) + 24, user[4]);
    }
    // The lock doesn't stop fill() on the next line, as such locks bind only those who ask for
    // them. writeUserInside() must ask.
    const FileLock lock = _XFileLockWrite(wstr(path));
    fill(path, deckOf(eve));
    EXPECT_FALSE(writeUserInside(path)) << "somebody has it";
    _XFileUnlockWrite(lock);
    setLockUserName({});
}

TEST(FileLock, ownerFileHarmsNothingThatStandsUnderItsName)
{
    QTemporaryDir folder;
    const QString path = folder.filePath("deck.pptx"), owner = folder.filePath("~$deck.pptx"), notes = folder.filePath("notes.txt");
    // The text is as long as a real record, 165 bytes, so that its size alone doesn't make it look
    // like one that a crash left.
    const QByteArray left = QByteArray("\3Bob") + QByteArray(161, ' '), text(165, 'n');
    fill(path, "deck");
    const struct { const char *name; std::function<void()> plant; bool replaced; } cases[] = {
        { "link", [&] { QFile::link("notes.txt", owner); }, false },
        { "second name", [&] { ::link(qPrintable(notes), qPrintable(owner)); }, false },
        { "pipe", [&] { ::mkfifo(qPrintable(owner), 0600); }, false },
        { "somebody's text", [&] { fill(owner, text); }, false },
        { "left by a crash", [&] { fill(owner, left); }, true },
    };
    for (const auto &c : cases) {
        SCOPED_TRACE(c.name);
        // The notes look like a leftover record on purpose: whoever followed the link or the
        // second name would find something that may be replaced.
        fill(notes, left);
        c.plant();
        const FileLock lock = _XFileLockWrite(wstr(path));
        // The document can be locked even where the owner file can't be written.
        EXPECT_TRUE(lock != NoFileLock && lock != FileLockFailed);
        EXPECT_EQ(left, content(notes));
        EXPECT_TRUE(_XFileUnlockWrite(lock));
        struct stat facts {};
        // lstat looks at the name itself; stat would follow the link and tell of the notes. Only
        // the leftover record was ours to replace, so only that name is free after unlocking.
        EXPECT_EQ(c.replaced, ::lstat(qPrintable(owner), &facts) != 0);
        EXPECT_EQ(left, content(notes));
        ::unlink(qPrintable(owner));
    }
}

TEST(BackupName, leadsBackToTheDocument)
{
    // Each of the 150 letters takes two bytes in UTF-8, 300 in all, while Linux file systems
    // usually allow 255 for a name. The 114 that are left take 228, which leaves room for the time
    // and the ending.
    const QString longName = QString(150, QChar(0xE4)) + ".pptx";
    const struct { QString document, expected; } cases[] = {
        { "/home/ann/my.docs/Budget 100% (v1.2).pptx", "/home/ann/my.docs/Budget 100% (v1.2).pptx" },
        { "/Präsentation", "/Präsentation" },
        { "Presentation1", "Presentation1" },
        { "/home/ann/" + longName, longName.left(114) }, // too long for a file name: the folder and the end go
    };
    for (const auto &c : cases) {
        WCHAR buffer[MaxPath];
        ASSERT_EQ(S_OK, _zav_EncodeBackupFileName(u"/backup", wstr(c.document), 1, 0, 1, 1, u".pptx", buffer));
        QString document, folder, time;
        ASSERT_TRUE(_zav_DecodeBackupFileName(buffer, &document, &folder, &time));
        EXPECT_EQ(c.expected.toStdString(), document.toStdString());
        // Restored backups are saved again under a name of the same parts.
        EXPECT_TRUE(_zav_IsBackupOrRecorveryFile(wstr(c.document + '.' + folder + '.' + time + ".pptx")));
    }
    EXPECT_FALSE(_zav_IsBackupOrRecorveryFile(u"/home/ann/Budget.2023.pptx"));
    EXPECT_FALSE(_zav_IsBackupOrRecorveryFile(u""));
}

TEST(Paths, nameTheSameFileHoweverTheyAreWritten)
{
    QTemporaryDir folder;
    const QString file = folder.filePath("a"), link = folder.filePath("b");
    fill(file, "x");
    QFile::link(file, link);
    EXPECT_EQ(realPath(file), realPath(link));
    // Both are /y/z: "..", doubled slashes and backslashes make no difference, while capital
    // letters do.
    EXPECT_EQ(realPath("/x/../y//z"), realPath("\\y\\z"));
    EXPECT_NE(realPath("/y/Z"), realPath("/y/z"));
    ASSERT_TRUE(QDir(folder.path()).mkpath("mail"));
    const QString stranger = folder.filePath("mail/..\\a");
    EXPECT_EQ(realPath(file), realPath(stranger)) << "as macros write it";
    // Makes a file in "mail" whose name is literally "..\a". As long as it didn't exist, the
    // backslash was read as a separator and led up to "a"; a file that really has the name goes
    // first.
    fill(stranger, "y");
    EXPECT_NE(realPath(file), realPath(stranger)) << "that is all its name";
}

TEST(Files, linksOfOlderDocumentsLeadToTheirFiles)
{
    // A sign may belong to a name or to the writing of a link: "%20" can be a space or stand as it
    // is, a lone "%" stays, and "#" may be part of the name. Of a path from another system, the
    // last folder and the name are tried. The file just has to be among the spellings, at whatever
    // position.
    const struct { const char *link, *file; } cases[] = {
        { "file:///home/ann/Film%20#1.mp4", "/home/ann/Film #1.mp4" },
        { "Oma%20&%20Opa%20100%.mp4", "Oma & Opa 100%.mp4" },
        { "5%20x.mp4", "5%20x.mp4" },
        { "file:///C:/Films/a.mp4", "file:///C:/Films/a.mp4" },
        { "file://localhost/home/ann/a.mp4", "/home/ann/a.mp4" },
        { "C:\\Talks\\pics\\a%20b.png", "pics/a b.png" },
        { "https://example.org/film?a=1#t=5", "https://example.org/film?a=1#t=5" },
    };
    for (const auto &c : cases)
        EXPECT_TRUE(spellingsOf(pathOfLink(c.link)).contains(QLatin1String(c.file))) << c.link;
}

TEST(Files, exactLinksMeanNoFileOfThatNameElsewhere)
{
    // The list must have exactly one entry, although the name holds "%20", "#" and "?": an exact
    // link may not lead to a similar name.
    for (const char *path : { "/home/ann/5%20x #1?.png", "//server/Talks/a!.png", "/a.png" })
        EXPECT_EQ(QStringList(path), spellingsOf(linkOfTarget(linkToFile(exactLink(path))))) << path;
    // The link doesn't show the home folder, yet on this computer it leads back to this one file.
    const QString own = QDir::homePath() + "/a b.png";
    EXPECT_FALSE(guessedLink(own).contains(QDir::homePath()));
    EXPECT_EQ(QStringList(own), spellingsOf(linkOfTarget(linkToFile(guessedLink(own)))));
    for (const char *path : { "C:\\Talks\\a.png", "file:///C:/Talks/a.png" })
        EXPECT_EQ("file://localhost/C:/Talks/a.png", exactLink(wholePathOfLink(path, "/home/ann")).toStdString());
    EXPECT_EQ("file://localhost/C:/Talks/a%20b.png", exactLink("file:///C:\\Talks\\a%20b.png").toStdString());
    const struct { const char *link; bool isFile; } cases[] = { { "a.png", true }, { "x:a.png", true }, { "note: a.png", true }, { "C:\\a.png", true },
        { "\\\\server\\a.png", true }, { "file:///a.png", true }, { "a b://x/a.png", true }, { "https://example.org/a.png", false }, { "data:image/png,a", false } };
    for (const auto &c : cases)
        EXPECT_EQ(c.isFile, isFileLink(c.link)) << c.link;
}

TEST(FilesBeside, namesThatStrangersGavePeoplesOwnFiles)
{
    const QTemporaryDir home; // among temporary files, as archives are unpacked there
    ASSERT_TRUE(QDir(home.path()).mkpath("talk/notes") && QDir(home.path()).mkpath("own"));
    fill(home.filePath("own/key"), "own");
    fill(home.filePath("talk/notes/plan.docx"), "sent");
    const auto name = [&home](const char *target, const char *link) { EXPECT_TRUE(QFile::link(target, home.filePath(link))); };
    name("../own/key", "talk/agenda.docx");
    name("agenda.docx", "talk/again.docx");
    name("notes/plan.docx", "talk/plan.docx");
    name("../own", "talk/pictures");
    EXPECT_EQ(0, ::link(qPrintable(home.filePath("own/key")), qPrintable(home.filePath("talk/hard.docx"))));
    // For pictures/key, ownFileBehind() goes upwards and finds that the folder "pictures" is a
    // link that leads out of "talk". plan.docx is a link, too, but its target lies below "talk",
    // so it came along. For the hard link nothing tells where the other name lies, so the file
    // itself is given back.
    const struct { const char *file, *behind; } cases[] = { { "talk/agenda.docx", "own/key" }, { "talk/again.docx", "own/key" }, { "talk/pictures/key", "own/key" },
        { "talk/hard.docx", "talk/hard.docx" }, { "talk/plan.docx", "" }, { "talk/notes/plan.docx", "" }, { "talk/missing.docx", "" } };
    for (const auto &c : cases)
        EXPECT_EQ(*c.behind ? home.filePath(c.behind) : QString(), ownFileBehind(home.filePath(c.file))) << c.file;
    EXPECT_EQ(QString(), ownFileBehind({}));
}

// Counts hard links against those of .profile, as areOfBackup() does. HOME points into the scene,
// so that its own .profile is the measure.
TEST(FilesBeside, backupsOfHomeMakeNoFileAStrangers)
{
    const QTemporaryDir folder; // among temporary files, which count like downloads
    const QByteArray usual = qgetenv("HOME");
    const QDir home(folder.filePath("home"));
    qputenv("HOME", QFile::encodeName(home.path()));
    ASSERT_TRUE(home.mkpath("Downloads/talk"));
    const char *const names[] = { ".profile", "key", "Downloads/photo.png" };
    for (const char *name : names)
        fill(home.filePath(name), name);
    const auto link = [&](const QString &from, const QString &to) { EXPECT_EQ(0, ::link(qPrintable(from), qPrintable(to))); };
    const QString photo = home.filePath("Downloads/photo.png"), sent = home.filePath("Downloads/talk/agenda.docx");
    // key has two names now and .profile one, so no backup explains the second.
    link(home.filePath("key"), sent);
    EXPECT_EQ(sent, ownFileBehind(sent));
    for (const char *day : { "monday", "tuesday" }) {
        // Each day gives one more name to all three files. After Monday .profile has 2, the photo
        // 2 and key 3: the photo is explained, key still has one too many. After Tuesday it is 3,
        // 3 and 4.
        for (int i = 0; i < 3; ++i)
            link(home.filePath(names[i]), folder.filePath(day + QString::number(i)));
        EXPECT_EQ(QString(), ownFileBehind(photo)) << day;
        EXPECT_EQ(sent, ownFileBehind(sent)) << day;
    }
    // Brings the photo to 4 names against 3 of .profile.
    link(photo, home.filePath("Downloads/again.png"));
    EXPECT_EQ(photo, ownFileBehind(photo)) << "more names than backups give";
    qputenv("HOME", usual);
}

TEST(FilesBeside, comeAlongInFoldersOfTheirOwnAlone)
{
    // "ark-" and six characters are what isOfArchive() knows as the folder of one unpacked
    // archive. The other folder lies among temporary files, too, but has no such name.
    const QTemporaryDir folder, unpacked(QDir::tempPath() + QStringLiteral("/ark-XXXXXX"));
    QFile file(unpacked.filePath(QStringLiteral("passport.jpg")));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    EXPECT_TRUE(cameAlong(file.fileName(), unpacked.path()));
    EXPECT_TRUE(liesBeside(file.fileName(), QDir::tempPath()));
    EXPECT_FALSE(cameAlong(file.fileName(), QDir::tempPath())) << "anything lies there";
    const QString other = unpacked.filePath(QStringLiteral("small.jpg"));
    QFile own(folder.filePath(QStringLiteral("own.jpg")));
    // A hard link gives the file a second name, which among temporary files is enough for
    // hasOlderName() as long as no backup explains it.
    ASSERT_TRUE(own.open(QIODevice::WriteOnly) && !::link(QFile::encodeName(own.fileName()).constData(), QFile::encodeName(other).constData()));
    EXPECT_FALSE(cameAlong(other, unpacked.path())) << "another name of it, from an archive";

    const QByteArray home = qgetenv("HOME");
    qputenv("HOME", QFile::encodeName(folder.path()));
    // Mail programs have new folders for all that people open from any mail.
    const struct { const char *place; bool isOwn; } cases[] = { { "/Downloads/My talk", true }, { "/Downloads/Telegram Desktop", false }, { "/Downloads/thunderbird.tmp/pid-4711", false },
        { "/Documents/ViberDownloads", false }, { "/Documents/xwechat_files/wxid_1/msg/file/2026-12", false }, { "/mozilla_ann0", false }, { "/pid-4711", false },
        { "/.var/app/mail/cache/tmp/pid-7", false }, { "/.cache/any/new", false }, { "/.cache/.fr-JNKwmV/talk", true }, { "/xa-5C3G13", true } };
    for (const auto &c : cases) {
        const QString place = folder.path() + QLatin1String(c.place), photo = place + QLatin1String("/photo.jpg");
        EXPECT_TRUE(QDir().mkpath(place));
        // A copy is a new file with one name, so the result depends on the folder alone and not on
        // hard links.
        EXPECT_TRUE(QFile::copy(own.fileName(), photo));
        EXPECT_EQ(c.isOwn, cameAlong(photo, place)) << c.place;
    }
    qputenv("HOME", home);
    // The folder doesn't exist. realPlace() goes upwards to the first part that does, here the
    // temporary folder, and puts the rest behind it again.
    const QString gone = folder.filePath(QStringLiteral("gone/deeper"));
    EXPECT_TRUE(isForArrivals(gone)) << "the archive's program has ended";
    // Port 1739 lies in the range from 1739 to 1764 that isDesktopsShare() leaves out, so this
    // sftp folder isn't taken for a server's. The last three are shares, but hold somebody's
    // downloads: "share=downloads" is read as a folder "Downloads", whatever follows the comma.
    for (const char *opened : { "gvfs/archive:host=file%253A%252F%252F%252Ftalk.zip", "gvfs/mtp:host=Phone", "gvfs/sftp:host=192.168.1.7,port=1739,user=kdeconnect", "gvfs/gphoto2:host=Camera", "gvfs/afc:host=1a2b", "kio-fuse-a1b2/mtp/Phone",
             "gvfs/smb-share:server=nas,share=ann/Downloads", "gvfs/smb-share:server=nas,share=downloads,user=ann", "kio-fuse-a1b2/smb/ann@nas/Downloads" })
        EXPECT_TRUE(isForArrivals(QLatin1String("/run/user/1000/") + QLatin1String(opened) + QLatin1String("/talk"))) << opened;
    EXPECT_TRUE(isForArrivals(QStringLiteral("/media/ann/Windows/Users/Ann/Downloads/offer")));
    EXPECT_FALSE(isForArrivals(QStringLiteral("/media/ann/Windows/Users/Ann/Documents")));
    // These lie below /run/user as well, but isDesktopsShare() knows them and none leads through a
    // folder of downloads.
    for (const char *share : { "gvfs/smb-share:server=nas,share=talks", "gvfs/dav:host=cloud,ssl=true", "gvfs/sftp:host=nas", "kio-fuse-a1b2/smb/ann@nas", "kio-fuse-a1b2/webdavs/cloud" })
        EXPECT_FALSE(isForArrivals(QLatin1String("/run/user/1000/") + QLatin1String(share) + QLatin1String("/talk"))) << share;
}

TEST(FilesBeside, comeToBackupsWithTheirDocumentOnly)
{
    cameAlong({}, {}); // remembers the usual folders
    const QByteArray before = qgetenv("TMPDIR");
    const QTemporaryDir folder, elsewhere;
    // Takes the scene out of the temporary files. Otherwise isForArrivals() would hold for it, and
    // cameToBackup() would refuse each case at once.
    qputenv("TMPDIR", QFile::encodeName(elsewhere.path())); // tests work among the temporary files
    const QDir all(folder.path());
    for (const char *name : { "Course/talk.pptx", "Course/photos/a.png", "Letters/photos/a.png", "old/talk.pptx" }) {
        QFile file(all.filePath(name));
        EXPECT_TRUE(all.mkpath(QFileInfo(name).path()) && file.open(QIODevice::WriteOnly));
    }
    // Outside the downloads, hasOlderName() compares when the file and its folder were made. The
    // pause makes the backup folders clearly younger than the files that are linked into them.
    QThread::msleep(20);
    // In the first two, the folder "Course" holds both the same document and the same photo. "old"
    // has the document of the third but no photo, and "Course" has another file under the photo's
    // name than the fourth shows.
    const struct { const char *place, *document, *photo; bool isOwn; } cases[] = { { "Backup/2027", "Course/talk.pptx", "Course/photos/a.png", true },
        { "Backup/2028/home/Course", "Course/talk.pptx", "Course/photos/a.png", true }, { "new", "old/talk.pptx", "Letters/photos/a.png", false }, { "other", "Course/talk.pptx", "Letters/photos/a.png", false } };
    for (const auto &c : cases) {
        const QDir place(all.filePath(c.place));
        const QString document = place.filePath("talk.pptx"), photo = place.filePath("photos/a.png");
        EXPECT_TRUE(place.mkpath("photos"));
        EXPECT_EQ(0, ::link(QFile::encodeName(all.filePath(c.document)).constData(), QFile::encodeName(document).constData()));
        EXPECT_EQ(0, ::link(QFile::encodeName(all.filePath(c.photo)).constData(), QFile::encodeName(photo).constData()));
        // Refused here, because the photo is older than the folder; only the look into the other
        // folder can explain it.
        EXPECT_FALSE(cameAlong(photo, place.path()));
        EXPECT_EQ(c.isOwn, cameToBackup(photo, document, cameAlong)) << c.place;
    }
    before.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", before);
}

TEST(Files, tokensOfBytesTellTheirContents)
{
    // Has the size and checksum of "logo" but other bytes. A token made of those two numbers alone
    // would be the same for both.
    struct Forged final : zbase::ByteSource {
        int64_t size() const override { return 4; }
        uint32_t checksum() const override { return zbase::byteSource("logo")->checksum(); }
        QByteArray read() const override { return "fake"; }
    };
    const auto token = [] { return zbase::tokenOf(zbase::byteSource("logo")); };
    const QString logo = token();
    EXPECT_NE(logo, zbase::tokenOf(std::make_shared<Forged>()));
    EXPECT_EQ(logo, token()) << "made anew";
}

TEST(Files, areNotMadeAmongSettingsThroughALink)
{
    const QTemporaryDir folder;
    const QByteArray usual = qgetenv("XDG_CONFIG_HOME");
    const QString settings = folder.filePath("settings");
    qputenv("XDG_CONFIG_HOME", settings.toLocal8Bit());
    // "booth" is an ordinary name beside the settings that leads into them. The same folder must
    // be refused by way of the link and accepted by its own name.
    ASSERT_TRUE(QDir().mkpath(settings + "/autostart") && QFile::link(settings, folder.filePath("booth")));
    EXPECT_EQ(STG_E_PATHNOTFOUND, writeWholeFile(folder.filePath("booth/autostart/show.desktop"), "x"));
    EXPECT_EQ(S_OK, writeWholeFile(settings + "/autostart/own.desktop", "x"));
    EXPECT_EQ(QStringList(QStringLiteral("own.desktop")), QDir(settings + "/autostart").entryList(QDir::Files));
    usual.isEmpty() ? qunsetenv("XDG_CONFIG_HOME") : qputenv("XDG_CONFIG_HOME", usual);
}

TEST(Files, behindLinksOfPackedFoldersAreTold)
{
    const QTemporaryDir folder;
    const QByteArray usual = qgetenv("HOME"), temporary = qgetenv("TMPDIR"), settings = qgetenv("XDG_CONFIG_HOME");
    const QDir home(QFileInfo(folder.path()).canonicalFilePath() + "/home");
    qputenv("HOME", QFile::encodeName(home.path()));
    qputenv("TMPDIR", "/var/tmp"); // the folder was unpacked on the desktop
    qputenv("XDG_CONFIG_HOME", QFile::encodeName(home.path()) + "/.config/");
    for (const char *made : { "Desktop/offer/old", "Documents", ".ssh", ".cloud", ".programs", "settings/.programs" })
        ASSERT_TRUE(home.mkpath(made));
    for (const char *made : { "Documents/talk.txt", "Desktop/offer/old/talk.txt", ".cloud/open.txt" })
        fill(home.filePath(made), "own");
    // told is the file that would be replaced behind the link, and isWritten says whether a new
    // file may be made there. From Desktop/offer, "../../Documents" is the Documents folder of
    // home, so its talk.txt is told; "../../.ssh" is hidden and refused. Cloud leads to a hidden
    // folder as well, but stands directly in home and not in a folder that came packed.
    const struct {
        const char *link, *target;
        bool isWritten;
        const char *told;
    } cases[] = {
        { "Desktop/offer/back", "../../Documents", true, "Documents/talk.txt" },
        { "Desktop/offer/latest", "old", true, "" },
        { "Desktop/offer/booth", "../../.ssh", false, "" },
        { "Cloud", ".cloud", true, "" }, // people's own
        { "Work", "Documents", true, "" },
        { ".programs/vyn", "../settings/.programs", true, "" },
        { ".config", "settings", true, "" }, // where people keep them all
    };
    for (const auto &one : cases) {
        ASSERT_TRUE(QFile::link(one.target, home.filePath(one.link)));
        const QString there = home.filePath(one.link) + QLatin1Char('/');
        EXPECT_EQ(*one.told ? home.filePath(one.told) : QString(), replacedElsewhere(there + "talk.txt")) << one.link;
        EXPECT_EQ(one.isWritten, SUCCEEDED(writeWholeFile(there + "new", "x"))) << one.link;
    }
    // What people have open goes on where it lies.
    ASSERT_TRUE(QFile::link("../.cloud", home.filePath("Documents/cloud")));
    const QString open = home.filePath("Documents/cloud/open.txt");
    // Documents/cloud leads into a hidden folder, and without the lock begin() refuses it, as the
    // last check shows. While the document is open, the same path is accepted.
    const FileLock lock = _XFileLockWrite(wstr(open));
    NewFile file(open);
    EXPECT_EQ(S_OK, file.begin());
    _XFileUnlockWrite(lock);
    EXPECT_NE(S_OK, NewFile(open).begin());
    qputenv("HOME", usual);
    temporary.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", temporary);
    settings.isEmpty() ? qunsetenv("XDG_CONFIG_HOME") : qputenv("XDG_CONFIG_HOME", settings);
}
