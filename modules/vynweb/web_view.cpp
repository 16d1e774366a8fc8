// The only place that knows the browser: it is large, and few presentations need it.
#include "core/app/view/web_view.h"

#include <QApplication>
#include <QHostAddress>
#include <QKeyEvent>
#include <QPointer>
#include <QQuickWindow>
#include <QSGRendererInterface>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineView>

#include <algorithm>
#include <vector>

#include <unistd.h>

#define ENTRY extern "C" __attribute__((visibility("default")))

namespace {

/// This machine or its network, as far as the name tells.
bool isNear(const QUrl &url)
{
    const QString host = url.host().toLower();
    QHostAddress address;
    if (!address.setAddress(host))
        return !host.contains(QLatin1Char('.')) || host.endsWith(QLatin1String(".local")) || host.endsWith(QLatin1String(".localhost"));
    static const auto networks = [] {
        std::vector<QPair<QHostAddress, int>> all;
        for (const char *network : { "10.0.0.0/8", "172.16.0.0/12", "192.168.0.0/16", "169.254.0.0/16", "fc00::/7", "fe80::/10" })
            all.push_back(QHostAddress::parseSubnet(QLatin1String(network)));
        return all;
    }();
    return address.isLoopback() || address == QHostAddress::AnyIPv4 || address == QHostAddress::AnyIPv6
        || std::any_of(networks.begin(), networks.end(), [&](const auto &network) { return address.isInSubnet(network); });
}

/// Keeps pages from looking around on this machine.
class Border : public QWebEngineUrlRequestInterceptor {
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
    void interceptRequest(QWebEngineUrlRequestInfo &info) override
    {
        const QUrl url = info.requestUrl();
        const QString scheme = url.scheme();
        const bool isWeb = scheme == QLatin1String("https") || scheme == QLatin1String("http") || scheme == QLatin1String("wss") || scheme == QLatin1String("ws");
        const bool isOwn = scheme == QLatin1String("data") || scheme == QLatin1String("blob") || scheme == QLatin1String("about");
        info.block(!isOwn && (!isWeb || (isNear(url) && !m_startsNear)));
    }
    void setStart(const QUrl &address) { m_startsNear = isNear(address); }

private:
    bool m_startsNear = false;
};

/// Links that want a window of their own stay in this one.
class Page : public QWebEnginePage {
public:
    using QWebEnginePage::QWebEnginePage;

protected:
    QWebEnginePage *createWindow(WebWindowType) override
    {
        // Only this shows where it leads.
        auto *next = new QWebEnginePage(profile(), this);
        connect(next, &QWebEnginePage::urlChanged, this, [this, next](const QUrl &url) {
            setUrl(url);
            next->deleteLater();
        });
        return next;
    }
    // Nobody reads them.
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString &, int, const QString &) override { }
};

class WebView final : public KxWebViewContainer {
public:
    explicit WebView(QWidget *parent)
        : KxWebViewContainer(parent)
        , m_view(new QWebEngineView(parent))
        , m_profile(new QWebEngineProfile(m_view)) // without a name it keeps nothing
        , m_border(new Border(m_profile))
    {
        m_profile->setUrlRequestInterceptor(m_border);
        auto *page = new Page(m_profile, m_view);
        m_view->setPage(page);
        m_view->setContextMenuPolicy(Qt::NoContextMenu);
        QWebEngineSettings *settings = page->settings();
        settings->setAttribute(QWebEngineSettings::FullScreenSupportEnabled, false);
        settings->setAttribute(QWebEngineSettings::PlaybackRequiresUserGesture, true);
        settings->setAttribute(QWebEngineSettings::LocalContentCanAccessFileUrls, false);
        connect(page, &QWebEnginePage::loadFinished, this, &KxWebViewContainer::loadFinished);
        connect(page, &QWebEnginePage::urlChanged, this, &KxWebViewContainer::addressChanged);
        qApp->installEventFilter(this);
    }
    ~WebView() override
    {
        if (m_view)
            delete m_view->page(); // before its profile
        delete m_view;
    }

    QWidget *getWebView() override { return m_view; }
    QUrl address() const override { return m_view ? m_view->url() : QUrl(); }
    void loadURL(const QUrl &address) override
    {
        m_border->setStart(address);
        m_view->load(address);
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // The widget with the keys lies somewhere inside and changes with each page.
        const bool isKey = event->type() == QEvent::KeyPress && watched->isWidgetType();
        if (isKey && m_view && m_view->isAncestorOf(static_cast<QWidget *>(watched)))
            Q_EMIT keyPressed(static_cast<QKeyEvent *>(event)->key());
        return false;
    }

private:
    QPointer<QWebEngineView> m_view;
    QWebEngineProfile *m_profile;
    Border *m_border;
};

}

ENTRY KxWebViewContainer *_web_CreateView(QWidget *parent)
{
    // As root the browser ends the whole program, and without a graphics card as well.
    if (!geteuid() && !qEnvironmentVariableIsSet("QTWEBENGINE_DISABLE_SANDBOX"))
        return nullptr;
    static const bool isSet = (QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software), true);
    Q_UNUSED(isSet)
    return new WebView(parent);
}
