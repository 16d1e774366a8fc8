#pragma once
#include <QHash>
#include <QNetworkProxy>
#include <QTcpServer>

class QHostAddress;

enum Nearness { InTheWeb, InOurNetwork, OnThisMachine };

/// The one way to the web for pages, and for pictures, sounds and films that presentations name. A name is looked up here once, its address
/// judged and used, so no public name leads to this machine or its network. Pages reach nothing that is nearer than they are themselves.
class WebProxy {
public:
    /// Null when it can't listen: then no page is shown. The first call must come before the browser starts.
    static WebProxy *instance();
    QNetworkProxy asProxy() const;

    /// In small letters, without the dot that may end it.
    static QString plainHost(const QString &host);
    /// What people see of it: "localhost", an address of their network, a name without a dot.
    static Nearness namedNearness(const QString &host);
    /// As far as is known by now. It stays so: who changes the address of his name later doesn't change sides.
    Nearness nearness(const QString &host) const;
    /// However near this host turns out to be, until the view shows another page.
    void let(const QObject *view, const QString &host, Nearness most) { m_let[view].insert(host, most); }
    void endLet(const QObject *view) { m_let.remove(view); }
    /// The address to connect to; null for none.
    QHostAddress choose(const QString &host, const QList<QHostAddress> &addresses);

private:
    WebProxy();

    QTcpServer m_server;
    QHash<const QObject *, QHash<QString, Nearness>> m_let;
    QHash<QString, Nearness> m_known;
};
