/*
 * Turns an address from a document into a web, mail or file target, asks where needed, and hands
 * it to the desktop or starts it. outsideTarget() resolves the address and openOutside() takes the
 * result; an empty target means failure there. The question comes before the file is looked into
 * or anything is opened.
 */
#include "core/app/dialog/open_outside.h"

#include "core/app/dialog/message_box.h"
#include "core/runtime/services.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QUrlQuery>

static QString text(const char *source)
{
    return QCoreApplication::translate("OpenOutside", source);
}

static bool isWeb(const QUrl &url)
{
    static const QStringList schemes { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("ftp") };
    return schemes.contains(url.scheme()) && !url.host().isEmpty();
}

QUrl plainMailLink(const QUrl &url)
{
    static const QStringList known { QStringLiteral("to"), QStringLiteral("cc"), QStringLiteral("subject"), QStringLiteral("body") };
    QUrlQuery query;
    // Names and values stay encoded while they are copied. Decoded, the %26 in a subject would
    // become an ampersand and begin a new field, such as attach.
    for (const auto &item : QUrlQuery(url).queryItems(QUrl::FullyEncoded)) {
        if (known.contains(item.first.toLower()))
            query.addQueryItem(item.first, item.second);
    }
    QUrl plain(url);
    plain.setFragment({});
    plain.setQuery(query.isEmpty() ? QString() : query.query(QUrl::FullyEncoded));
    return plain;
}

QUrl outsideTarget(const QString &address, const QString &folder)
{
    const QUrl url(address);
    if (url.scheme() == QLatin1String("mailto"))
        return plainMailLink(url);
    if (isWeb(url))
        return url;
    const QString plain = url.isLocalFile() ? url.toLocalFile() : address;
    const QString decoded = QUrl::fromPercentEncoding(plain.toUtf8()).replace(QLatin1Char('\\'), QLatin1Char('/'));
    // On a memory stick, files travel beside the document that names their old place.
    const bool isPath = url.isLocalFile() || url.scheme().size() <= 1; // "C:"
    const QString moved = folder.isEmpty() || !isPath ? QString() : decoded.section(QLatin1Char('/'), -1);
    // The name as written comes first, since a percent sign may be a real part of it; then the
    // decoded one, then the moved one.
    for (const QString &name : { QString(plain).replace(QLatin1Char('\\'), QLatin1Char('/')), decoded, moved }) {
        const QFileInfo file(QDir(folder), name);
        if (!name.isEmpty() && file.exists())
            return QUrl::fromLocalFile(file.absoluteFilePath());
    }
    // "www.example.org" is meant for the web, "report.pdf" is a lost file.
    const QUrl guessed = QUrl::fromUserInput(address);
    const bool isSite = address.startsWith(QLatin1String("www."), Qt::CaseInsensitive)
        || (guessed.host().contains(QLatin1Char('.')) && QMimeDatabase().suffixForFileName(address).isEmpty());
    return isWeb(guessed) && isSite ? guessed : QUrl();
}

/// For the question: all of it, in the order in which it stands, and no wider than the screen.
static QString readable(const QString &address)
{
    constexpr int Line = 70, Longest = 1400;
    constexpr QChar MayBreak(0x200B);
    QString shown;
    for (const QChar c : address) {
        // Format characters can reorder or hide what follows them, so they are shown encoded:
        // U+202E becomes %E2%80%AE.
        const bool isHidden = !c.isPrint() || c.category() == QChar::Other_Format;
        shown += isHidden ? QString::fromLatin1(QUrl::toPercentEncoding(c)) : QString(c);
    }
    // The start and the end both stay: the first 1330 characters and the last 70.
    if (shown.size() > Longest)
        shown = shown.left(Longest - Line) + QStringLiteral(" … ") + shown.right(Line);
    // Going from the back keeps the earlier positions valid. A text of 150 characters gets breaks
    // at 140 and then at 70.
    for (int at = shown.size() / Line * Line; at > 0; at -= Line)
        shown.insert(at, MayBreak);
    return shown;
}

bool mayOpenOutside(QWidget *parent, const QUrl &target)
{
    const bool isFile = target.isLocalFile();
    if (isFile && zrt::zsafe::KProcess::checkLocalFileSafe(target.toLocalFile()))
        return true;
    const QString name = isFile ? QDir::toNativeSeparators(target.toLocalFile()) : target.toString(QUrl::FullyEncoded);
    const QString question = isFile ? text("“%1” may start a program. Open it only if you know where this presentation comes from.")
                                    : text("This link leaves the presentation and opens “%1”.");
    // Not opening is the default and also the last choice, so closing the box or having nobody
    // there refuses.
    return zMessageBox(parent, question.arg(readable(name)), {}, BoxYesNo | BoxWarning | BoxSecondDefault, { text("Open"), text("Don't Open") })
        == AnswerYes;
}

/// The desktop opens scripts as texts. Disks of other systems call every file a program, so a look into it decides.
static bool isProgram(const QString &path)
{
    QFile file(path);
    // Only a file marked as executable is read. For a web or mail target the path is empty, which
    // gives false.
    const QByteArray start = QFileInfo(path).isExecutable() && file.open(QIODevice::ReadOnly) ? file.read(4) : QByteArray();
    return start.startsWith("#!") || start == "\177ELF";
}

OutsideAnswer openOutside(QWidget *parent, const QUrl &target)
{
    if (target.isEmpty())
        return OutsideFailed;
    if (!mayOpenOutside(parent, target))
        return OutsideRefused;
    const QString file = target.toLocalFile();
    if (isProgram(file))
        return zrt::zsafe::KProcess::StartDetach(file, {}, QFileInfo(file).path()) ? OutsideOpened : OutsideFailed;
    return QDesktopServices::openUrl(target) ? OutsideOpened : OutsideFailed;
}
