#pragma once
#include <QObject>
#include <QUrl>

namespace zacctoutsdk {

/// The account at a service of the people's own choice. It lasts until the program ends and goes to no other host.
class KAccountSdkProxy : public QObject {
    Q_OBJECT
public:
    /// Null while nobody has entered an address "account".
    static KAccountSdkProxy *instance();
    bool isLoggedIn() const { return !m_cookies.isEmpty(); }
    /// Of the service.
    static QUrl address();
    /// "name=value; name=value"; empty before people signed in.
    QByteArray cookies() const { return m_cookies; }
    /// The same for requests that go there, and empty for all others.
    QByteArray cookiesFor(const QUrl &url) const;
    /// Shows the service's page until people say that they are done.
    void login();

Q_SIGNALS:
    void currentAccountChanged();

private:
    QByteArray m_cookies;
};

}
