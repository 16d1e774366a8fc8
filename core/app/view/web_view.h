#pragma once
// Pages of the web inside of the program.
#include "core/runtime/downloads.h"

#include <QHash>
#include <QJsonObject>
#include <QObject>
#include <QUrl>

#include <functional>

class QWidget;

/// Pages may load what they like from the web, but nothing from this machine or its network unless they lie there
/// themselves. What they store is forgotten with the view.
class KxWebViewContainer : public QObject {
    Q_OBJECT
public:
    /// Loads the browser with the first one. Null when there is none: hide what needs it. The parent owns it.
    static KxWebViewContainer *create(QWidget *parent);
    static bool isAvailable();

    virtual QWidget *getWebView() = 0;
    /// What people set up, installed or agreed to; nothing else is shown.
    void loadURL(const QUrl &address, const NetworkPermit &permit)
    {
        if (permit.allows(address))
            load(address, permit.isForTheWeb());
    }
    void clear() { load(QUrl(QStringLiteral("about:blank")), true); }
    virtual QUrl address() const = 0;
    /// For pages that nobody vouches for: keys that they don't take reach nothing else, and once the program has grown far beyond what it takes now, a
    /// sentence takes their place.
    virtual void distrust() { }
    /// The answer comes later, as text or number.
    virtual void executeJavaScript(const QString &script, const std::function<void(const QVariant &)> &answer = {}) = 0;

    using Method = std::function<QJsonValue(const QJsonObject &)>;
    /// What the page may call, by name: vyn.call(name, {arguments}) gives a promise. Only while it shows an address that
    /// the permit allows. Before the first page is loaded.
    /// The one without a name gets all other calls, as {method, arguments}.
    virtual void setMethods(const NetworkPermit &permit, const QHash<QString, Method> &methods) = 0;
    /// Runs in each page before its own scripts.
    virtual void setStartScript(const QString &script) = 0;

    /// "name=value; name=value", as pages of that address left them.
    virtual QByteArray cookies(const QUrl &address) const = 0;
    virtual void setCookies(const QUrl &address, const QByteArray &cookies) = 0;

Q_SIGNALS:
    void loadFinished(bool ok);
    void addressChanged(const QUrl &address);
    /// Somebody clicked what no page of the web is: a mail, a call, something for another program. Nothing else happens.
    void leftWeb(const QUrl &address);
    /// A Qt::Key that the page may want, too.
    void keyPressed(int key);

protected:
    explicit KxWebViewContainer(QWidget *parent);
    virtual void load(const QUrl &address, bool isForTheWeb) = 0;
};

/// For add-ons that need an answer at once.
class KOnlineJSApi : public QObject {
    Q_OBJECT
public:
    explicit KOnlineJSApi(KxWebViewContainer *page);
    /// The value as text; empty when the page doesn't answer within some seconds. Other events go on meanwhile.
    QString evalJavaScript(const QString &expression);

private:
    KxWebViewContainer *m_page;
};

/// The entry of the browser's module.
using WebViewEntry = KxWebViewContainer *(QWidget *parent);
