/*
 * Checks the runtime's services from outside: cached texts, files and modules, document
 * properties, opening files, mail, work at exit, in the background and after a crash. Many tests
 * build a small world of their own, from a temporary folder, fake shell tools or a forked child,
 * and compare what comes back. Observers, PATH, the module folder and a product override belong to
 * the whole process, so the tests that change them put them back for those that follow.
 */
#include "core/base/class_table.h"
#include "core/base/module_loader.h"
#include "core/base/ptr.h"
#include "core/runtime/at_exit.h"
#include "core/runtime/dirs.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/exit_operations.h"
#include "core/runtime/file_program.h"
#include "core/runtime/log.h"
#include "core/runtime/mui_settings.h"
#include "core/runtime/product.h"
#include "core/runtime/services.h"
#include "core/runtime/settings_store.h"
#include "core/runtime/telling.h"
#include "core/runtime/texts.h"
#include "core/runtime/thread_pool.h"

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDirIterator>
#include <QElapsedTimer>
#include <QEventLoop>
#include <QFileInfo>
#include <QStandardPaths>
#include <QTemporaryDir>
#include <QThread>
#include <QTimer>
#include <QTranslator>
#include <QUrl>

#include <csignal>

#include <dlfcn.h>
#include <fcntl.h>
#include <link.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

TEST(Texts, pointersStayWhenTheLanguageChanges)
{
    struct German : QTranslator {
        QString translate(const char *, const char *source, const char *key, int) const override
        {
            // A null text tells Qt that this translator knows nothing, so the source text is used.
            // That is how the adjective stays "Open".
            return !qstrcmp(source, "Open") && !qstrcmp(key, "verb") ? QStringLiteral("Öffnen") : QString();
        }
        // Without a loaded file QTranslator calls itself empty, and Qt would then announce no
        // change of language.
        bool isEmpty() const override { return false; }
    } german;
    QCoreApplication::installTranslator(&german);
    const WCHAR *open = zrt::kCachedTr("vyn_test", "Open", "verb");
    EXPECT_EQ("Öffnen", QString::fromUtf16(open));
    EXPECT_STREQ("Öffnen", zrt::kCachedTrUtf8("vyn_test", "Open", "verb"));
    EXPECT_EQ("Open", QString::fromUtf16(zrt::kCachedTr("vyn_test", "Open", "adjective")));
    QCoreApplication::removeTranslator(&german);
    // Compares addresses, not texts: callers keep these pointers, so the one handed out in German
    // must still be the answer once the translator is gone.
    EXPECT_EQ(open, zrt::kCachedTr("vyn_test", "Open", "verb"));
}

TEST(Languages, haveNumbersAndNames)
{
    // The way back need not end where it began. fr_SN shares 0x40C with fr and returns as fr_FR,
    // the script in zh-Hant-TW is dropped, and an unknown language counts as en_US.
    const struct { const char *name; int lcid; const char *back; } cases[] = {
        { "en_US", 0x409, "en_US" }, { "de-AT", 0xC07, "de_AT" }, { "zh-Hant-TW", 0x404, "zh_TW" },
        { "fr", 0x40C, "fr_FR" }, { "fr_SN", 0x40C, "fr_FR" }, { "xx", 0x409, "en_US" },
    };
    for (const auto &c : cases) {
        EXPECT_EQ(c.lcid, zrt::i18n::localeToLcid(c.name)) << c.name;
        EXPECT_EQ(c.back, zrt::i18n::lcidToLocale(c.lcid).toStdString());
    }
}

TEST(Files, userOnesGoFirstAndMissingOnesAreNamed)
{
    static QStringList problems;
    zrt::setProblemObserver([](const QString &message) { problems << message; });
    // Cleared after the observer is in place, so that only the two requests below count. Both ask
    // for the same file, and one message is expected: a file is named once, not at each request.
    problems.clear();
    EXPECT_EQ("", zrt::i18n::requireFile("config/none.cfg"));
    EXPECT_EQ("", zrt::i18n::requireFile("config/none.cfg"));
    zrt::setProblemObserver(nullptr);
    ASSERT_EQ(1, problems.size());
    EXPECT_TRUE(problems[0].contains("config/none.cfg")) << qPrintable(problems[0]);

    const QString own = zrt::dirs::userData() + "/config";
    QDir().mkpath(own);
    QFile file(own + "/test.cfg");
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // The value is ä in UTF-8, and the key has brackets and a dot. Both must come through
    // KMuiSettings unchanged.
    file.write("[List]\nitem[3].symbol=\xC3\xA4\n");
    file.close();
    EXPECT_EQ(QStringList(file.fileName()), zrt::i18n::getFilePaths("config/test.cfg"));
    EXPECT_EQ("ä", zrt::KMuiSettings("config/test.cfg", "List").value("item[3].symbol").toString());
    // The folder of the user's data isn't a temporary one of this test, so the file is taken away
    // by hand.
    file.remove();
}

TEST(Files, brokenModulesAreNamed)
{
    static QStringList problems;
    zbase::setModuleFailureObserver([](const QString &message) { problems << message; });
    problems.clear();
    QTemporaryDir folder;
    QFile file(folder.filePath("libbroken.so"));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("this is no library");
    file.close();
    // The name becomes libbroken.so in that folder. The file exists but can't be loaded, which is
    // reported with its full path; a name without any file gives null with no report, and
    // moduleError tells about it on request.
    EXPECT_EQ(nullptr, loadModule(folder.filePath("broken")));
    EXPECT_EQ(nullptr, loadModule("nothere"));
    zbase::setModuleFailureObserver(nullptr);
    ASSERT_EQ(1, problems.size()) << "whoever asks for a missing one says so";
    EXPECT_TRUE(problems[0].contains(file.fileName())) << qPrintable(problems[0]);
    EXPECT_TRUE(moduleError("nothere").contains("libnothere.so"));
}

TEST(AutoSaveFolder, fallsBackWhenItCannotBeUsed)
{
    WCHAR buffer[260];
    // Nobody can create folders under /proc, and a relative path would depend on the working
    // folder. The call still succeeds, with the backup folder in the buffer and present on disk.
    for (const char16_t *wanted : { u"", u"/proc/none/here", u"relative" }) {
        EXPECT_EQ(S_OK, _zav_GetUserAutoSaveDirInfo(buffer, 260, 0, wanted));
        EXPECT_EQ(zrt::dirs::backup(), toQString(buffer));
        EXPECT_TRUE(QFileInfo(zrt::dirs::backup()).isDir());
    }
}

/// Backups there come back as people's own work.
TEST(AutoSaveFolder, liesWhereNobodyElseWrites)
{
    constexpr gid_t Others = 1;
    const QTemporaryDir shared;
    const QByteArray name = shared.path().toUtf8();
    // The owner stays, as uid_t(-1) changes nothing, but another group gets the folder and 0770
    // lets it write there.
    if (::chown(name.constData(), uid_t(-1), Others) || ::chmod(name.constData(), 0770))
        GTEST_SKIP() << "only administrators give folders to other groups";
    WCHAR buffer[260];
    EXPECT_EQ(S_OK, _zav_GetUserAutoSaveDirInfo(buffer, 260, 0, wstr(shared.path())));
    // The slash matters: the answer must be a folder below the shared one, not the shared one
    // itself.
    EXPECT_TRUE(toQString(buffer).startsWith(shared.path() + '/')) << qPrintable(toQString(buffer));
}

TEST(Product, testsMayOverrideTheTable)
{
    EXPECT_TRUE(zrt::product::isSupported("SpellCheck"));
    EXPECT_FALSE(zrt::product::isSupported("NobodyKnowsThis"));
    zrt::product::overrideValue("SpellCheck", "false");
    EXPECT_FALSE(zrt::product::isSupported("SpellCheck"));
    // The override is not bound to this test, and left in place it would go on answering in later
    // ones.
    zrt::product::overrideValue("SpellCheck", {});
    EXPECT_EQ(1, zrt::auth::getIntInfo("Version/MajorVersion")) << "facts in groups";
    EXPECT_EQ(3, _zav_QueryFeatureState(0x1000065));
    EXPECT_EQ(0, _zav_QueryFeatureState(0xFFFFFFFF));
}

TEST(DocumentProperties, builtInOnesAreAlwaysThere)
{
    zbase::tv_stdptr<IKDocumentProperties> builtin, custom;
    _zav_CreateDocumentproperties(nullptr, nullptr, BuiltinProperties, 0, builtin.put());
    _zav_CreateDocumentproperties(nullptr, nullptr, CustomProperties, 0, custom.put());
    EXPECT_EQ(VT_EMPTY, documentProperty(builtin.get(), PropTitle).vt);
    EXPECT_EQ(S_OK, setDocumentProperty(builtin.get(), PropTitle, KVariant(u"Budget")));
    EXPECT_EQ("Budget", documentProperty(builtin.get(), PropTitle).toQString());
    const int32_t count = builtin->GetCount();
    // Built-in properties can be emptied but not taken out, so the count stays the same; nor can
    // new names join them.
    builtin->RemoveAll();
    EXPECT_EQ(count, builtin->GetCount());
    EXPECT_EQ(E_ACCESSDENIED, builtin->Add(u"Mine", KVariant(1)));
    EXPECT_EQ(S_FALSE, setDocumentProperty(builtin.get(), PropThumbnail, KVariant(1)));

    // Names that differ only in case are one property: after ICV and icv the count is 1, so the
    // second removal finds no index 0.
    custom->Add(u"ICV", KVariant(u"a"));
    custom->Add(u"icv", KVariant(u"b"));
    EXPECT_EQ(1, custom->GetCount());
    EXPECT_EQ(S_OK, custom->Remove(0));
    EXPECT_EQ(DISP_E_BADINDEX, custom->Remove(0));
}

TEST(Process, opensOnlyWhatNothingExecutes)
{
    // Folders pass before anything else is looked at. /bin/sh fails by its right to execute,
    // /etc/passwd has none and passes as plain text, and what doesn't exist is no file.
    const struct { const char *path; bool safe; } cases[] = {
        { "/bin/sh", false }, { "/etc/passwd", true }, { "/etc", true }, { "/no/such/file", false }, { "", false },
    };
    for (const auto &c : cases)
        EXPECT_EQ(c.safe, zrt::zsafe::KProcess::checkLocalFileSafe(c.path)) << c.path;
}

// Office programs open their own drawings under any name, and call the servers that these show pictures of.
TEST(Process, opensUnaskedOnlyWhatBeginsAsItsNameSays)
{
    const QString drawing = QStringLiteral("<?xml version=\"1.0\" encoding=\"UTF-16\"?><document/>");
    // Two bytes for each character and no byte order mark in front, so nothing at the start says
    // that this is text.
    const QByteArray unmarked(reinterpret_cast<const char *>(drawing.utf16()), drawing.size() * 2);
    const QByteArray photo = QByteArray::fromHex("89504e470d0a1a0a0000000d49484452"), sketch = QByteArray::fromHex("ffd8ffe000104a4649460001");
    // Eight bytes, 32 zeros and " EMF" make exactly the 44 that beginsAsMetafile reads, with the
    // mark at their end.
    const QByteArray plan = QByteArray::fromHex("010000006c000000") + QByteArray(32, 0) + " EMF", clip = QByteArray::fromHex("d7cdc69a000000000000800280029000");
    const struct {
        const char *name;
        QByteArray bytes;
        bool isSafe;
    } cases[] = {
        { "photo.png", photo, true }, { "photo.jpg", photo, true }, { "photo.tiff", sketch, true }, { "notes.txt", "Our plan", true },
        { "plan.emf", plan, true }, { "clip.wmf", clip, true }, { "plan.emf", "<!" + plan.mid(2), false },
        { "plan.emf", unmarked, false }, { "plan.png", unmarked, false }, { "plan.docx", unmarked, false }, { "plan.emf", drawing.toUtf8(), false },
        { "plan.emf", "\xA0 <document/>", false },
    };
    const QTemporaryDir folder;
    for (const auto &c : cases) {
        // plan.emf comes several times; opening it with WriteOnly empties what the case before
        // left there.
        QFile file(folder.filePath(c.name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.write(c.bytes) == c.bytes.size());
        file.close();
        EXPECT_EQ(c.isSafe, zrt::zsafe::KProcess::checkLocalFileSafe(file.fileName())) << c.name << ' ' << c.bytes.left(12).toHex().constData();
    }
}

/// Desktops look into files, and would run this one.
TEST(Process, opensFilesByWhatTheirNamesSay)
{
    // With no desktop named, openInItsProgram has to find the program itself, through the lists
    // written below.
    qunsetenv("XDG_CURRENT_DESKTOP");
    const QString programs = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/applications";
    const QTemporaryDir folder;
    const QString photo = folder.filePath("photo.png"), seen = folder.filePath("seen");
    // ASSERT_TRUE leaves only this lambda: a failed write fails the test but doesn't stop it.
    const auto write = [](const QString &path, const QString &text) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text.toUtf8());
    };
    ASSERT_TRUE(QDir().mkpath(programs));
    // This program copies the file it is given to "seen", which proves that it was started and
    // with which path.
    write(programs + "/pictures.desktop", "[Desktop Entry]\nType=Application\nName=Pictures\nExec=cp %f " + seen + "\n");
    write(programs + "/scripts.desktop", "[Desktop Entry]\nType=Application\nName=Scripts\nExec=sh %f\n");
    write(programs + "/mimeapps.list", "[Default Applications]\nimage/png=pictures.desktop\ntext/x-python=scripts.desktop\n");
    // A script by its contents, a picture by its name. Going by the contents would choose
    // scripts.desktop, and sh would run it.
    write(photo, "#!/usr/bin/python\n");
    EXPECT_FALSE(openInItsProgram(folder.filePath("sound.ogg"))) << "nobody plays it";
    EXPECT_TRUE(openInItsProgram(photo));
    setOwnVariable("VYN_TEST_FLAGS", "ours");
    {
        // Takes our own variables out of the environment as long as it lives and brings them back
        // at the end of the block.
        const PlainEnvironment plain;
        EXPECT_FALSE(qEnvironmentVariableIsSet("VYN_TEST_FLAGS")) << "browsers would go by it";
    }
    EXPECT_EQ("ours", qgetenv("VYN_TEST_FLAGS"));
    QElapsedTimer time;
    // The program runs on its own, so its copy is awaited for up to 10 seconds. A new QFileInfo
    // each round looks at the disk again.
    for (time.start(); QFileInfo(seen).size() < 1 && time.elapsed() < 10000;)
        QThread::msleep(10);
    EXPECT_EQ(QFileInfo(photo).size(), QFileInfo(seen).size());
}

// Plays the desktop: while it lives, QDesktopServices hands file addresses to open, which only
// notes the path. Qt finds open by its name, so it must stay Q_INVOKABLE.
class Desktop : public QObject {
    Q_OBJECT
public:
    Desktop() { QDesktopServices::setUrlHandler(QStringLiteral("file"), this, "open"); }
    ~Desktop() override { QDesktopServices::unsetUrlHandler(QStringLiteral("file")); }
    Q_INVOKABLE void open(const QUrl &url) { opened = url.toLocalFile(); }
    QString opened;
};

/// Texts opened in a reader there, and photos in a program that changes them.
TEST(Process, leavesFilesToADesktopThatGoesByTheirNames)
{
    Desktop desktop;
    // Space, percent, umlaut and # all change their form or meaning in a URL; an unescaped # would
    // cut off "1.txt" as a fragment.
    const QString path = QStringLiteral("/tmp/100 % Äpfel #1.txt");
    qputenv("XDG_CURRENT_DESKTOP", "KDE");
    EXPECT_TRUE(openInItsProgram(path));
    EXPECT_EQ(path, desktop.opened);
    qunsetenv("XDG_CURRENT_DESKTOP");
}

/// People go on working while the program is updated or removed.
TEST(Files, modulesOutliveTheirFiles)
{
    const QString before = zbase::moduleFolder();
    const QTemporaryDir folder;
    link_map *small = nullptr;
    // Any small library that is surely installed will do. Its link map tells the path it was
    // loaded from, to copy it under two new names.
    void *library = dlopen("libdl.so.2", RTLD_NOW);
    ASSERT_TRUE(library && !dlinfo(library, RTLD_DI_LINKMAP, &small));
    const QString updated = folder.filePath("libupdated.so"), removed = folder.filePath("libremoved.so");
    for (const QString &path : { updated, removed })
        ASSERT_TRUE(QFile::copy(QFile::decodeName(small->l_name), path));
    // The folder is set while both files are still there. Afterwards one is replaced and one is
    // gone, yet both must load as they were.
    zbase::setModuleFolder(folder.path());
    ASSERT_TRUE(QFile::remove(updated) && QFile::remove(removed));
    // Comes after the removal and so is a new file. Writing into the old one would change the
    // contents that have to survive.
    QFile file(updated);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("of tomorrow") > 0);
    file.close();
    EXPECT_TRUE(loadModule("updated"));
    EXPECT_TRUE(zbase::moduleExists("removed") && loadModule("removed"));
    EXPECT_FALSE(zbase::moduleExists("other"));
    zbase::setModuleFolder(before);
}

/// The desktop's helper for mail says that all went well even if it found no program.
TEST(Mail, goesOutOnlyWhereAProgramTakesIt)
{
    const QTemporaryDir folder;
    const QString sent = folder.filePath("sent");
    // Writes a shell script that only its owner may run, under the name of a tool that
    // zav_SendMail calls.
    const auto tool = [&](const char *name, const QString &does) {
        QFile file(folder.filePath(name));
        file.open(QFile::WriteOnly);
        file.write("#!/bin/sh\n" + does.toUtf8());
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    };
    const QByteArray path = qgetenv("PATH");
    // Our folder comes first, so the fakes win; the rest of PATH stays, because the fake xdg-email
    // needs mv.
    qputenv("PATH", QFile::encodeName(folder.path()) + ':' + path);
    // Renamed only when complete, so the loop below can't read half a line.
    tool("xdg-email", QStringLiteral("echo \"$*\" > '%1.part'; mv '%1.part' '%1'").arg(sent));
    EXPECT_TRUE(FAILED(zav_SendMail(u"/a deck.pptx", nullptr, u"a deck"))) << "no desktop";
    // Ends well but prints nothing: hasMailProgram goes by the printed name, not by the exit code.
    tool("xdg-mime", "exit 0");
    EXPECT_TRUE(FAILED(zav_SendMail(u"/a deck.pptx", nullptr, u"a deck"))) << "no program";
    tool("xdg-mime", "echo mail.desktop");
    EXPECT_EQ(S_OK, zav_SendMail(u"/a deck.pptx", nullptr, u"a deck"));
    // The mail helper is started detached, so its file is awaited for up to 5 seconds.
    for (int i = 0; i < 500 && !QFileInfo(sent).size(); ++i)
        QThread::msleep(10);
    qputenv("PATH", path);
    QFile file(sent);
    EXPECT_TRUE(file.open(QFile::ReadOnly));
    EXPECT_EQ("--subject a deck --attach /a deck.pptx\n", file.readAll().toStdString());
}

TEST(Mail, takesNoOtherFilesFromTheNameOfOne)
{
    WCHAR copy[1000];
    // %2F is no separator for QFileInfo, so all after "/mail/" is one name. Apostrophes become
    // typographic ones, the comma and each percent sign become "_", and %2F ends as "_2F".
    ASSERT_TRUE(_zav_GetSendMailBackupFullFileName(u"/mail/Ann's talk',attachment='file%3A%2F%2F%2Fhome%2Fann%2Fkey.pptx", copy, 1000));
    EXPECT_EQ(QString::fromUtf8("Ann’s talk’_attachment=’file_3A_2F_2F_2Fhome_2Fann_2Fkey.pptx"), QFileInfo(toQString(copy)).fileName());
    // The call leaves its folder in place for the mail program, so the test has to remove it.
    dropMailCopy(toQString(copy));
}

TEST(AtExit, runsBackwardsAndMayGrow)
{
    static std::string order;
    {
        // Runs the functions when it goes, hence the block around it. The last one registered is
        // the first: 2 runs, adds 3, which comes next, and 1 is left for the end.
        const KAtExit exit;
        KAtExit::registerBeforeExit([] { order += '1'; });
        KAtExit::registerBeforeExit([] {
            order += '2';
            KAtExit::registerBeforeExit([] { order += '3'; });
        });
    }
    EXPECT_EQ("231", order);
}

TEST(Log, handsTerminalsNoCommandsFromNames)
{
    static QString told;
    const auto former = qInstallMessageHandler([](QtMsgType, const QMessageLogContext &, const QString &text) { told = text; });
    // ESC, BEL and U+009B, a single character that terminals take for ESC and a bracket, each
    // become U+FFFD. The line break stays, since messages may have several lines.
    KxLogger::writeWarning(QStringLiteral("file"), QStringLiteral("talk\x1B]52;c;cm0=\x07 \u009B2J.pptx\nis damaged"));
    qInstallMessageHandler(former);
    EXPECT_EQ("file talk\uFFFD]52;c;cm0=\uFFFD \uFFFD2J.pptx\nis damaged", told.toStdString());
}

TEST(ThreadPool, answersThroughTheFuture)
{
    EXPECT_EQ(42, zavlite::KThreadPool::globalInstance()->submit([] { return 42; }).get());
}

TEST(InBackground, answersOnTheThreadOfTheWindowWhileSomebodyWaits)
{
    const QThread *const window = QThread::currentThread();
    // maker starts as the window's thread, so the check below also fails if make never ran.
    const QThread *maker = window, *user = nullptr;
    std::atomic<int> made { 0 };
    const auto make = [&]() -> std::function<void()> {
        maker = QThread::currentThread();
        ++made;
        return [&] { user = QThread::currentThread(); };
    };
    // Answers arrive as events of this thread, so waiting must process them; after 5 seconds it
    // gives up and the checks fail.
    const auto wait = [&](const std::function<bool()> &isDone) {
        QElapsedTimer patience;
        patience.start();
        while (!isDone() && patience.elapsed() < 5000)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    };
    for (const char *path : { "", "/a/folder/file" }) {
        user = nullptr;
        QObject context;
        inBackground(&context, make, QLatin1String(path));
        wait([&] { return user; });
        EXPECT_EQ(window, user);
        EXPECT_NE(window, maker);
    }
    user = nullptr;
    made = 0;
    {
        // The context goes before the answer can be delivered. The work itself still runs, which
        // made shows, but its answer must be dropped.
        QObject gone;
        inBackground(&gone, make);
    }
    wait([&] { return made > 0; });
    // One more round, in which an answer that wasn't dropped would show up.
    QCoreApplication::processEvents();
    EXPECT_FALSE(user);

    // A folder that doesn't answer stops nobody else.
    std::promise<void> silence;
    // std::function needs something it can copy, which a plain future isn't.
    const std::shared_future<void> answer = silence.get_future().share();
    QObject context;
    // Blocks its thread until the promise is kept, then returns an empty function. The work for
    // the other folder must be answered meanwhile.
    inBackground(&context, [answer]() -> std::function<void()> { return answer.wait(), nullptr; }, QStringLiteral("/silent/file"));
    inBackground(&context, make, QStringLiteral("/other/file"));
    wait([&] { return user; });
    EXPECT_TRUE(user);
    // Lets the blocked work end; without it that thread would wait on.
    silence.set_value();
}

// A window that was closed while people dragged something out of it stayed open.
TEST(Telling, whatWaitsComesAfterTheOutermostWorkAlsoWhereEventsGoOnMeanwhile)
{
    bool isDone = false, wasEarly = false;
    QEventLoop program;
    QTimer::singleShot(0, &program, [&] {
        // The outermost work. It lasts beyond the inner event loop, so what is put off inside must
        // wait for its end, not only for that of inner.
        const Telling work;
        QEventLoop drag;
        QTimer::singleShot(0, &drag, [&] {
            const Telling inner;
            EXPECT_TRUE(waitsForTelling([&] { isDone = true; }));
        });
        QTimer::singleShot(20, &drag, &QEventLoop::quit);
        drag.exec();
        // Noted after the drag's loop has run for 20 ms but before work ends: if the function has
        // run by now, it came too early. The program's loop goes on to 100 ms, time enough for it
        // to run afterwards.
        wasEarly = isDone;
    });
    QTimer::singleShot(100, &program, &QEventLoop::quit);
    program.exec();
    EXPECT_FALSE(wasEarly);
    EXPECT_TRUE(isDone);
}

TEST(Crash, leavesAReportThatTheNextRunReads)
{
    // The crash has to kill a process, so a child takes it and the parent reads what is left.
    const pid_t child = ::fork();
    if (child == 0) {
        ::dup2(::open("/dev/null", O_WRONLY), STDERR_FILENO);
        InitUseErrorReport();
        const KExceptExecScope outer("31", "save");
        // The line break in the last text turns into a space, as each operation has one line in
        // the report. Operation 6 is left again and must not appear.
        KExceptExitOpChecker::getInstance()->EnterOp(4, "Bold", "two\nlines");
        KExceptExitOpChecker::getInstance()->EnterOp(6, nullptr, nullptr);
        KExceptExitOpChecker::getInstance()->LeaveOp(6, nullptr);
        // One more than is kept: types 1 to 11 go in, and the report lists the last ten, 2 to 11.
        for (uint16_t type = 1; type <= RecentEventCount + 1; ++type)
            noteEventType(type);
        _zav_SetProcessStage(StageRunning);
        // The report names 4711, the scope entered first, although 1234 is the inner one.
        const ProcessStageScope command(4711), event(1234);
        ::raise(SIGSEGV);
        ::_exit(0);
    }
    int status = 0;
    ::waitpid(child, &status, 0);
    // The report must not swallow the signal: the child still dies of it.
    EXPECT_TRUE(WIFSIGNALED(status) && WTERMSIG(status) == SIGSEGV);
    QFile report(crashFolder() + '/' + QString::number(child) + ".txt");
    ASSERT_TRUE(report.open(QIODevice::ReadOnly));
    const QByteArray text = report.readAll();
    EXPECT_TRUE(text.startsWith("crash, signal 11\n  of version " + zrt::info::version().toUtf8() + "\n  during 31 save\nopen\t4\tBold\ttwo lines\n")) << text.constData();
    EXPECT_TRUE(text.contains("\n  at stage 4711 after events 2 3 4 5 6 7 8 9 10 11\n")) << text.constData();
    EXPECT_TRUE(text.contains("zav_test")) << "no backtrace";

    // Reading hands each record out once, but the file stays on disk.
    const QVector<CrashRecord> records = takeCrashRecords();
    ASSERT_EQ(1, records.size());
    ASSERT_EQ(1, records[0].open.size());
    EXPECT_EQ(4, records[0].open[0].number);
    EXPECT_EQ("Bold", records[0].open[0].sub);
    EXPECT_TRUE(QFile::exists(records[0].path)) << "stays for the user";
    EXPECT_TRUE(takeCrashRecords().isEmpty()) << "told once";
}

TEST(CrashRescue, savesWorkBeforeTheProgramDies)
{
    static QByteArray saved;
    const QTemporaryDir folder;
    // Set before the crash, because the rescue function captures nothing and finds the path here.
    saved = folder.filePath("saved").toUtf8();
    const auto crash = [] {
        InitUseErrorReport();
        setCrashRescue([] { QFile(saved).open(QFile::WriteOnly); });
        ::raise(SIGSEGV);
    };
    // Runs crash in a child process, whose memory is lost with it; the file is what shows the
    // parent that the rescue ran.
    EXPECT_EXIT(crash(), testing::KilledBySignal(SIGSEGV), "");
    EXPECT_TRUE(QFile::exists(saved));
}

#include "runtime_test.moc"
