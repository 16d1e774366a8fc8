#include "core/base/link_address.h"

#include <QMimeDatabase>
#include <QStringList>
#include <QUrlQuery>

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

bool meansSite(const QString &address)
{
    return address.startsWith(QLatin1String("www."), Qt::CaseInsensitive)
        || (QUrl::fromUserInput(address).host().contains(QLatin1Char('.')) && QMimeDatabase().suffixForFileName(address).isEmpty());
}

QString safeAddress(const QString &address)
{
    // Browsers overlook control characters and spaces in front, so they must not hide a scheme.
    QString clean;
    for (const QChar c : address) {
        if (c > QChar(' ') || (c == QLatin1Char(' ') && !clean.isEmpty()))
            clean += c;
    }
    const int colon = clean.indexOf(QLatin1Char(':'));
    const bool hasScheme = colon >= 0 && !clean.leftRef(colon).contains(QLatin1Char('/'))
        && !clean.leftRef(colon).contains(QLatin1Char('#')) && !clean.leftRef(colon).contains(QLatin1Char('?'));
    static const QStringList allowed { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("mailto"),
        QStringLiteral("ftp"), QStringLiteral("tel"), QStringLiteral("file") };
    if (!hasScheme)
        return clean;
    const QString scheme = clean.left(colon).toLower();
    return !allowed.contains(scheme) ? QString() : scheme == QLatin1String("mailto") ? plainMailLink(QUrl(clean)).toString(QUrl::FullyEncoded) : clean;
}
