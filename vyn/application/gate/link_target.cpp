#include "vyn/application/gate/link_target.h"

#include <QDir>
#include <QFileInfo>
#include <QMimeDatabase>
#include <QUrlQuery>

static bool isWeb(const QUrl &url)
{
    static const QStringList schemes { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("ftp") };
    return schemes.contains(url.scheme()) && !url.host().isEmpty();
}

QUrl plainMailLink(const QUrl &url)
{
    static const QStringList known { QStringLiteral("to"), QStringLiteral("cc"), QStringLiteral("subject"), QStringLiteral("body") };
    QUrlQuery query;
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
