#include "vyn/application/gate/link_target.h"

#include "core/base/link_address.h"
#include "core/base/server_files.h"

#include <QDir>
#include <QFileInfo>

static bool isWeb(const QUrl &url)
{
    static const QStringList schemes { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("ftp") };
    return schemes.contains(url.scheme()) && !url.host().isEmpty();
}

enum class Search { AsNamed, AlsoMoved };

static QUrl targetOf(const QString &address, const QString &folder, Search search)
{
    if (isDrawnName(address)) // nobody knows any more what it meant: a file of its last name is another one
        return {};
    const QUrl url(address);
    if (url.scheme() == QLatin1String("mailto"))
        return plainMailLink(url);
    if (isWeb(url))
        return url;
    const QString plain = url.isLocalFile() ? url.toLocalFile() : address;
    const QString decoded = QUrl::fromPercentEncoding(plain.toUtf8()).replace(QLatin1Char('\\'), QLatin1Char('/'));
    // On a memory stick, files travel beside the document that names their old place.
    const bool isPath = url.isLocalFile() || url.scheme().size() <= 1; // "C:"
    QStringList names { QString(plain).replace(QLatin1Char('\\'), QLatin1Char('/')), decoded };
    const int most = decoded.contains(QLatin1String("..")) ? 1 : 5; // with the folders below the one that everything moved from
    const bool mayHaveMoved = search == Search::AlsoMoved && !folder.isEmpty() && isPath;
    for (int steps = mayHaveMoved ? qMin(most, decoded.count(QLatin1Char('/')) + 1) : 0; steps; --steps)
        names.append(decoded.section(QLatin1Char('/'), -steps, -1, QString::SectionSkipEmpty));
    QUrl uncalled; // opening it calls the host, once people agree
    for (const QString &name : qAsConst(names)) {
        const QFileInfo file(QDir(folder), name);
        if (!name.isEmpty() && wouldCallHost(file.filePath(), folder))
            uncalled = QUrl::fromLocalFile(file.absoluteFilePath());
        else if (!name.isEmpty() && file.exists())
            return QUrl::fromLocalFile(file.absoluteFilePath());
    }
    if (!uncalled.isEmpty())
        return uncalled;
    const QUrl guessed = QUrl::fromUserInput(address);
    return isWeb(guessed) && meansSite(address) ? guessed : QUrl();
}

QUrl outsideTarget(const QString &address, const QString &folder) { return targetOf(address, folder, Search::AlsoMoved); }

QUrl namedTarget(const QString &address, const QString &folder) { return targetOf(address, folder, Search::AsNamed); }
