#pragma once
#include <QHash>
#include <QSet>
#include <QTcpServer>

class QHostAddress;

/// The one way of all pages to the web. A name is looked up here once, its address judged and used, so no public name leads to this machine or
/// its network. What lies there is reached by pages that lie there, too, and by nobody else.
class WebProxy {
public:
    /// Null when it can't listen: then no page is shown. The first call must come before the browser starts.
    static WebProxy *instance();

    /// In small letters, without the dot that may end it.
    static QString plainHost(const QString &host);
    /// As far as is known by now. It stays so: who changes the address of his name later doesn't change sides.
    bool isNear(const QString &host) const;
    /// People agreed to this host, or a page that lies near wants it.
    void letNear(const QString &host) { m_letNear.insert(host); }
    /// The address to connect to; null for none.
    QHostAddress choose(const QString &host, const QList<QHostAddress> &addresses);

private:
    WebProxy();

    QTcpServer m_server;
    QSet<QString> m_letNear;
    QHash<QString, bool> m_isNear;
};
