/*
 * Converts between web addresses and the prefixed link text of a medium, with one shared check
 * that a link leads to a host by http or https.
 */
#include "core/drawing/web_page_medium.h"

#include "core/drawing/data_mgr.h"

static const QLatin1String Scheme("webpage://");

QUrl webPageOfLink(const QString &link)
{
    if (!link.startsWith(Scheme, Qt::CaseInsensitive))
        return {};
    const QUrl address = QUrl::fromUserInput(link.mid(Scheme.size()));
    const bool isWeb = address.scheme() == QLatin1String("https") || address.scheme() == QLatin1String("http");
    return isWeb && !address.host().isEmpty() ? address : QUrl();
}

QUrl webPageOf(IKExObjAtom *medium)
{
    const QString link = medium && !medium->data() ? medium->text(MediaLink) : QString();
    // Films on sites that show them themselves: files name just the address.
    const bool isSite = link.startsWith(QLatin1String("https://"), Qt::CaseInsensitive) || link.startsWith(QLatin1String("http://"), Qt::CaseInsensitive);
    // A bare address gets the prefix here, so that it passes the prefix test that webPageOfLink
    // starts with.
    return webPageOfLink(isSite ? Scheme + link : link);
}

QString linkToWebPage(const QUrl &address)
{
    return Scheme + address.adjusted(QUrl::RemovePassword).toString(QUrl::FullyEncoded);
}
