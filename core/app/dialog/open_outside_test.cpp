/*
 * Checks which targets lead to a question, what the question shows, and where addresses and mail
 * links end up. Prepared answers stand for the person and Opener for the desktop, so opened links
 * are only recorded. Real files in temporary folders are used, because resolving and asking depend
 * on names, contents and permissions.
 */
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/open_outside.h"

#include <gtest/gtest.h>

#include <QDesktopServices>
#include <QDir>
#include <QFile>
#include <QMessageBox>
#include <QTemporaryDir>
#include <QThread>

namespace {

/// Stands for the desktop.
class Opener : public QObject {
    Q_OBJECT
public:
    Opener()
    {
        // Qt passes URLs of these schemes to open() instead of the desktop as long as the handlers
        // are set.
        for (const char *scheme : { "file", "http", "https", "mailto" })
            QDesktopServices::setUrlHandler(QLatin1String(scheme), this, "open");
    }
    ~Opener() override
    {
        for (const char *scheme : { "file", "http", "https", "mailto" })
            QDesktopServices::unsetUrlHandler(QLatin1String(scheme));
        // Answers that no question took would otherwise reach the next test.
        prepareTestAnswers({});
    }
    Q_INVOKABLE void open(const QUrl &url) { opened.append(url); }
    QList<QUrl> opened;
};

}

TEST(OpenOutside, asksForAllButDocuments)
{
    const QTemporaryDir folder;
    // Some names and contents disagree on purpose: m.txt is called a text but starts like a
    // script, and has to be asked about. Capitals in a suffix must make no difference, as in c.PNG
    // and g.DESKTOP.
    const struct { const char *name, *contents; bool asks; } cases[] = {
        { "a.txt", "words", false }, { "b.csv", "1,2", false }, { "c.PNG", "\x89PNG\r\n\x1a\n", false }, { "d.pdf", "%PDF-1.4", false },
        { "e.jar", "PK\3\4", true }, { "f.sh", "#!/bin/sh\n", true }, { "g.DESKTOP", "[Desktop Entry]\n", true }, { "h.jnlp", "<jnlp/>", true },
        { "i.vbs", "x", true }, { "j.html", "<html>", true }, { "k.exe", "MZ", true }, { "l.AppImage", "\177ELF", true },
        { "m.txt", "#!/bin/sh\nrm x\n", true }, { "n.m3u", "#EXTM3U\nhttp://example.org/a\n", true }, { "o.svg", "<svg/>", true },
        { "p", "?\1\2", true },
    };
    Opener desktop;
    for (const auto &c : cases) {
        QFile file(folder.filePath(QLatin1String(c.name)));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(c.contents);
        file.close();
        const QUrl target = outsideTarget(QLatin1String(c.name), folder.path());
        EXPECT_EQ(file.fileName(), target.toLocalFile());
        // The one answer tells both cases apart. If a question comes, No refuses and nothing is
        // opened; if none comes, No is left over and the file opens. The next call replaces the
        // list, so leftovers do not add up.
        prepareTestAnswers({ AnswerNo });
        EXPECT_EQ(c.asks ? OutsideRefused : OutsideOpened, openOutside(nullptr, target)) << c.name;
        EXPECT_EQ(c.asks, desktop.opened.isEmpty()) << c.name;
        desktop.opened.clear();
    }
    // Web addresses ask each time: the first is refused, the second opened, which leaves exactly
    // one recorded URL.
    prepareTestAnswers({ AnswerNo, AnswerYes });
    EXPECT_EQ(OutsideRefused, openOutside(nullptr, outsideTarget(QStringLiteral("http://example.org/?who=me"))));
    EXPECT_EQ(OutsideOpened, openOutside(nullptr, outsideTarget(QStringLiteral("www.example.org"))));
    EXPECT_EQ(1, desktop.opened.size());
}

TEST(OpenOutside, programsRunWhereTheyMay)
{
    const QTemporaryDir folder;
    Opener desktop;
    // The pass without permission comes first, since the file "ran" from the other pass would stay
    // in the folder and spoil its check.
    for (const bool mayRun : { false, true }) {
        QFile script(folder.filePath("go.sh"));
        ASSERT_TRUE(script.open(QIODevice::WriteOnly));
        script.write("#!/bin/sh\n: > ran\n");
        script.close();
        script.setPermissions(QFile::ReadOwner | QFile::WriteOwner | (mayRun ? QFile::ExeOwner : QFile::Permission()));
        // The same file is asked about twice, so an earlier refusal must not settle the later
        // question.
        prepareTestAnswers({ AnswerNo, AnswerYes });
        EXPECT_EQ(OutsideRefused, openOutside(nullptr, QUrl::fromLocalFile(script.fileName())));
        EXPECT_EQ(OutsideOpened, openOutside(nullptr, QUrl::fromLocalFile(script.fileName())));
        // One in both passes: the first hands the script to the desktop, the second starts it
        // directly and adds nothing to the list.
        EXPECT_EQ(1, desktop.opened.size());
        // The script runs detached, so its file may appear later; the loop waits up to 100 times
        // 50 milliseconds, five seconds. Finding it in this folder also proves the working
        // directory.
        for (int i = 0; mayRun && i < 100 && !QFile::exists(folder.filePath("ran")); ++i)
            QThread::msleep(50);
        EXPECT_EQ(mayRun, QFile::exists(folder.filePath("ran")));
    }
}

TEST(OpenOutside, theQuestionShowsAllOfTheAddress)
{
    QString question;
    // The script reads the open box as a person would, then closes it without a button, which has
    // to count as a refusal.
    const KDialogScript read = [&question](QDialog *dialog) {
        question = qobject_cast<QMessageBox *>(dialog)->text();
        EXPECT_LT(dialog->sizeHint().width(), 1000);
        dialog->reject();
    };
    const QTemporaryDir folder;
    // U+202E turns the direction of what follows, so this name would look like "billexe.pdf" on
    // the screen.
    QFile disguised(folder.filePath(QString::fromUtf8("bill\u202Efdp.exe")));
    ASSERT_TRUE(disguised.open(QIODevice::WriteOnly));
    const std::pair<QUrl, QString> cases[] = {
        { QUrl::fromLocalFile(disguised.fileName()), "bill%E2%80%AEfdp.exe" },
        { QUrl("http://example.org/" + QString(500, 'x') + "/the-end"), "/the-end" },
    };
    for (const auto &[target, shown] : cases) {
        prepareTestAnswers({ QVariant::fromValue(read) });
        EXPECT_EQ(OutsideRefused, openOutside(nullptr, target));
        // The invisible breaks are removed first, as one could fall inside the expected text.
        EXPECT_TRUE(question.remove(QChar(0x200B)).contains(shown)) << qPrintable(question);
    }
}

TEST(OpenOutside, filesThatMovedWithTheDocumentAreFound)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("a b.csv")));
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    // The old places are written as links and as plain paths, with both kinds of slashes. Their
    // last part, decoded where needed, is the file in the folder.
    for (const char *address : { "file:///home/anna/a%20b.csv", "file:///C:\\Users\\Anna\\a%20b.csv", "C:\\Users\\a b.csv", "../old/a b.csv" }) {
        EXPECT_EQ(QUrl::fromLocalFile(file.fileName()), outsideTarget(QLatin1String(address), folder.path())) << address;
        // Without a folder there is nowhere to look for a moved file, and the suffix keeps the
        // name from being taken for a site.
        EXPECT_TRUE(outsideTarget(QLatin1String(address)).isEmpty()) << address;
    }
}

TEST(OpenOutside, mailLinksAttachNothing)
{
    // In the second case the encoded ampersand stays part of the subject, while the separate
    // attachment field is dropped. Field names match in any case but keep their spelling. The last
    // four must give an empty target: two schemes that are not opened, a lost file whose suffix is
    // known, and no address.
    const struct { const char *address, *plain; } cases[] = {
        { "mailto:a@b?attach=/etc/passwd", "mailto:a@b" },
        { "mailto:a@b?Subject=Hi%26attach=1&attachment=x&cc=c@d", "mailto:a@b?Subject=Hi%26attach%3D1&cc=c@d" },
        { "MAILTO:a@b?body=1%0A2#x", "mailto:a@b?body=1%0A2" },
        { "javascript:alert(1)", "" }, { "smb://server/x", "" }, { "gone.txt", "" }, { "", "" },
    };
    for (const auto &c : cases)
        EXPECT_EQ(QLatin1String(c.plain), outsideTarget(QLatin1String(c.address), QDir::tempPath()).toString(QUrl::FullyEncoded)) << c.address;
}

#include "open_outside_test.moc"
