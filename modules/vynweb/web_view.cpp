// The only place that knows the browser: it is large, and few presentations need it.
#include "core/app/view/web_view.h"
#include "core/base/module_loader.h"
#include "core/runtime/dirs.h"
#include "core/runtime/freed_memory.h"
#include "core/runtime/texts.h"
#include "core/runtime/web_proxy.h"

#include <QApplication>
#include <QClipboard>
#include <QColorDialog>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QKeyEvent>
#include <QMimeData>
#include <QNetworkCookie>
#include <QPointer>
#include <QQuickWindow>
#include <QSGRendererInterface>
#include <QSet>
#include <QTimer>
#include <QWebChannel>
#include <QWebEngineCookieStore>
#include <QWebEnginePage>
#include <QWebEngineProfile>
#include <QWebEngineScript>
#include <QWebEngineScriptCollection>
#include <QWebEngineSettings>
#include <QWebEngineUrlRequestInterceptor>
#include <QWebEngineView>

#include <algorithm>
#include <utility>
#include <vector>

#include <dlfcn.h>
#include <execinfo.h>
#include <signal.h>
#include <unistd.h>

namespace {

/// Keeps pages from looking around on this machine.
class Border : public QWebEngineUrlRequestInterceptor {
public:
    using QWebEngineUrlRequestInterceptor::QWebEngineUrlRequestInterceptor;
    ~Border() override { WebProxy::instance()->endLet(this); }
    void interceptRequest(QWebEngineUrlRequestInfo &info) override
    {
        const QUrl url = info.requestUrl();
        const QString scheme = url.scheme();
        const bool isWeb = scheme == QLatin1String("https") || scheme == QLatin1String("http") || scheme == QLatin1String("wss") || scheme == QLatin1String("ws");
        const bool isOwn = scheme == QLatin1String("data") || scheme == QLatin1String("blob") || scheme == QLatin1String("about")
            || (url.isLocalFile() && !m_addOn.isEmpty() && QDir::cleanPath(url.toLocalFile()).startsWith(m_addOn));
        WebProxy &proxy = *WebProxy::instance();
        const QString host = WebProxy::plainHost(url.host()), page = WebProxy::plainHost(info.initiator().host());
        const Nearness most = page.isEmpty() ? reach() : std::min(reach(), proxy.nearness(page));
        if (most != InTheWeb)
            proxy.let(this, host, most);
        info.block(!isOwn && (!isWeb || proxy.nearness(host) > most));
    }
    /// Also of what was refused.
    void setShown(const QUrl &address)
    {
        const QString host = WebProxy::plainHost(address.host());
        if (host.isEmpty() || m_hosts.contains(host))
            return;
        m_hosts.insert(host);
        if (reach() == InTheWeb) // some ways of pages don't come by here, only by the proxy
            WebProxy::instance()->endLet(this);
    }
    /// isForTheWeb: people have seen no more than the name, which may lead anywhere.
    void setStart(const QUrl &address, bool isForTheWeb)
    {
        // Pages of add-ons are installed like the program, and see the files of their own add-on.
        const QString addOns = QDir::cleanPath(zrt::dirs::frameworks()) + QLatin1String("/addons/"), file = QDir::cleanPath(address.toLocalFile());
        m_addOn = file.startsWith(addOns) ? addOns + file.mid(addOns.size()).section(QLatin1Char('/'), 0, 0) + QLatin1Char('/') : QString();
        const QString host = WebProxy::plainHost(address.host());
        m_hosts = { host };
        m_most = isForTheWeb ? WebProxy::namedNearness(host) : OnThisMachine;
        WebProxy::instance()->endLet(this);
        WebProxy::instance()->let(this, host, m_most);
    }

private:
    /// Where people agreed to go decides. Links that lead farther away take it from the view for good: what a page leaves behind passes for the next one.
    Nearness reach() const
    {
        Nearness least = m_most;
        for (const QString &host : m_hosts) // of some it is known only later
            least = std::min(least, WebProxy::instance()->nearness(host));
        return least;
    }

    QSet<QString> m_hosts; ///< first where people want to go, then where links have led them
    Nearness m_most = InTheWeb; ///< that people agreed to
    QString m_addOn; ///< its folder
};

/// What leads out of the web, and boxes that would hold the whole program, don't happen.
class Page : public QWebEnginePage {
    Q_OBJECT
public:
    using QWebEnginePage::QWebEnginePage;

Q_SIGNALS:
    void leftWeb(const QUrl &address);

protected:
    bool acceptNavigationRequest(const QUrl &url, NavigationType, bool) override
    {
        static const QStringList shown { QStringLiteral("http"), QStringLiteral("https"), QStringLiteral("about"), QStringLiteral("data"), QStringLiteral("blob"),
            QStringLiteral("file") };
        if (shown.contains(url.scheme()))
            return true;
        Q_EMIT leftWeb(url);
        return false;
    }
    /// Links that want a window of their own stay in this one.
    QWebEnginePage *createWindow(WebWindowType) override
    {
        // Only this shows where it leads.
        auto *next = new Page(profile(), this);
        connect(next, &Page::leftWeb, this, &Page::leftWeb);
        connect(next, &QWebEnginePage::urlChanged, this, [this, next](const QUrl &url) {
            // By the page itself: what the program loads counts as shown at once, and this page would pass for it.
            const QByteArray address = QJsonDocument(QJsonArray { url.toString(QUrl::FullyEncoded) }).toJson(QJsonDocument::Compact);
            runJavaScript(QStringLiteral("location = %1[0]").arg(QString::fromUtf8(address)));
            next->deleteLater();
        });
        // Without an address it would live on unseen, whatever this one shows. Some pages ask their server for it first.
        constexpr int Patience = 1000;
        QTimer::singleShot(Patience, next, &QObject::deleteLater);
        return next;
    }
    void javaScriptAlert(const QUrl &, const QString &) override { }
    bool javaScriptConfirm(const QUrl &, const QString &) override { return false; }
    bool javaScriptPrompt(const QUrl &, const QString &, const QString &, QString *) override { return false; }
    /// In a dialog of its own, a game on a slide had people press Enter until it had all that lies in their home.
    QStringList chooseFiles(FileSelectionMode, const QStringList &, const QStringList &) override { return {}; }
    // Nobody reads them.
    void javaScriptConsoleMessage(JavaScriptConsoleMessageLevel, const QString &, int, const QString &) override { }
};

/// What pages see of the program.
class Bridge : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;
    /// From: where the caller lies. The view's own address is already that of the next page while the last one still runs.
    Q_INVOKABLE QVariant call(const QUrl &from, const QString &name, const QVariantMap &arguments)
    {
        if (!permit.allows(from))
            return {};
        if (const auto method = methods.value(name))
            return method(QJsonObject::fromVariantMap(arguments)).toVariant();
        const auto others = methods.value({});
        return others ? others(QJsonObject { { "method", name }, { "arguments", QJsonObject::fromVariantMap(arguments) } }).toVariant() : QVariant();
    }

    NetworkPermit permit;
    QHash<QString, KxWebViewContainer::Method> methods;
};

/// The browser copies for pages from within this process, and types what they leave. Only who calls tells that from what people do in the program's windows.
static bool isBrowserCalling()
{
    constexpr int Near = 16; // from farther away it may have opened a dialog, in which people copy
    void *callers[Near];
    const int count = ::backtrace(callers, Near);
    const auto partOf = [](const void *place) {
        Dl_info part {};
        ::dladdr(place, &part);
        return part.dli_fbase;
    };
    const void *browser = partOf(&QWebEngineCookieStore::staticMetaObject);
    return std::any_of(callers, callers + count, [&](const void *caller) { return partOf(caller) == browser; });
}

/// Whether it means the page where people press it. The program keeps what leads to its menus, files and windows.
static bool isForPage(const QKeyEvent *key)
{
    static const QVector<int> ofFilesAndWindows { Qt::Key_F, Qt::Key_N, Qt::Key_O, Qt::Key_P, Qt::Key_Q, Qt::Key_S, Qt::Key_W, Qt::Key_Tab, Qt::Key_Backtab };
    const bool isOfFunctions = key->key() >= Qt::Key_F1 && key->key() <= Qt::Key_F35, isLetter = key->key() < Qt::Key_Escape && QChar(key->key()).isLetterOrNumber();
    if (isOfFunctions || key->key() == Qt::Key_Escape || key->modifiers() & Qt::MetaModifier)
        return false;
    if (key->modifiers() & Qt::ControlModifier)
        return !ofFilesAndWindows.contains(key->key());
    return !(key->modifiers() & Qt::AltModifier) || !isLetter;
}

/// Pages may copy at any click, and mark words whenever the mouse moves: what people have copied elsewhere would be another account number when they
/// paste it, or a command. So that stays, unless they copy something in the page themselves.
class CopiedWords : public QObject {
public:
    explicit CopiedWords(QWidget *page)
        : QObject(page)
    {
        for (const QClipboard::Mode mode : { QClipboard::Clipboard, QClipboard::Selection })
            keep(mode);
        connect(QGuiApplication::clipboard(), &QClipboard::changed, this, &CopiedWords::keep);
    }
    /// Pressed in the page.
    void note(const QKeyEvent *key)
    {
        if (key->matches(QKeySequence::Copy) || key->matches(QKeySequence::Cut))
            m_asked.start();
    }

private:
    void keep(QClipboard::Mode mode)
    {
        constexpr int Moment = 500; // milliseconds: the page has a process of its own
        if (m_putsBack)
            return;
        QClipboard *clipboard = QGuiApplication::clipboard();
        const bool isAsked = mode == QClipboard::Clipboard && m_asked.isValid() && m_asked.elapsed() < Moment;
        if (isAsked || !isBrowserCalling()) {
            const QMimeData *now = clipboard->mimeData(mode);
            m_former[mode] = now ? contentsOf(*now) : Contents();
            return;
        }
        auto *data = new QMimeData;
        for (const auto &[format, value] : m_former[mode])
            format == QLatin1String(Picture) ? data->setImageData(value) : data->setData(format, value.toByteArray());
        m_putsBack = true;
        clipboard->setMimeData(data, mode);
        m_putsBack = false;
    }

    using Contents = std::vector<std::pair<QString, QVariant>>; ///< by format
    static constexpr char Picture[] = "application/x-qt-image";

    /// What is there already. Most others would be painted or written for it.
    static Contents contentsOf(const QMimeData &data)
    {
        const bool isOurs = !data.inherits("QInternalMimeData"); // the toolkit's, for other programs
        static const QStringList cheap { QStringLiteral("text/uri-list"), QStringLiteral("text/rtf"), QStringLiteral("x-special/gnome-copied-files"),
            QStringLiteral("application/x-kde-cutselection") };
        Contents contents;
        if (data.hasText())
            contents.emplace_back(QStringLiteral("text/plain"), data.text().toUtf8());
        if (data.hasHtml() && !isOurs)
            contents.emplace_back(QStringLiteral("text/html"), data.html().toUtf8());
        if (data.hasImage() && !isOurs)
            contents.emplace_back(QLatin1String(Picture), data.imageData());
        const QStringList formats = isOurs ? data.QMimeData::formats() : data.formats();
        for (const QString &format : formats) {
            if (isOurs ? format != QLatin1String(Picture) : cheap.contains(format))
                contents.emplace_back(format, data.data(format));
        }
        return contents;
    }

    QHash<int, Contents> m_former; ///< by QClipboard::Mode
    bool m_putsBack = false;
    QElapsedTimer m_asked;
};

/// Runs where scripts of pages can't reach, so nobody else tells the program where a call comes from.
constexpr char kBehindPage[] = R"(
    (() => {
        const program = new Promise(ready => new QWebChannel(qt.webChannelTransport, channel => ready(channel.objects.vyn)));
        addEventListener('vyn.call', event => {
            const { id, name, args } = JSON.parse(event.detail);
            const tell = value => dispatchEvent(new CustomEvent('vyn.answer', { detail: JSON.stringify({ id, value }) }));
            program.then(p => p.call(location.href, name, args, tell));
        });
    })();)";
constexpr char kInPage[] = R"(
    (() => {
        const waiting = [];
        addEventListener('vyn.answer', event => {
            const { id, value } = JSON.parse(event.detail);
            waiting[id](value);
            delete waiting[id];
        });
        const call = (name, args) => new Promise(done => {
            const id = waiting.push(done) - 1;
            dispatchEvent(new CustomEvent('vyn.call', { detail: JSON.stringify({ id, name, args: args || {} }) }));
        });
        window.vyn = { call };
    })();)";

class WebView final : public KxWebViewContainer {
public:
    explicit WebView(QWidget *parent)
        : KxWebViewContainer(parent)
        , m_view(new QWebEngineView(parent))
        , m_profile(new QWebEngineProfile(m_view)) // without a name it keeps nothing
        , m_border(new Border(m_profile))
        , m_copied(new CopiedWords(m_view))
    {
        m_profile->setUrlRequestInterceptor(m_border);
        auto *page = new Page(m_profile, m_view);
        m_view->setPage(page);
        m_view->setContextMenuPolicy(Qt::NoContextMenu);
        m_view->setAcceptDrops(false); // files that are meant for the slide would be the page's
        QWebEngineSettings *settings = page->settings();
        settings->setAttribute(QWebEngineSettings::FullScreenSupportEnabled, false);
        settings->setAttribute(QWebEngineSettings::PlaybackRequiresUserGesture, true);
        settings->setAttribute(QWebEngineSettings::LocalContentCanAccessFileUrls, false);
        // Nobody could answer a page that asks whether to leave it, and it would stay. A box for colours would lie over a show.
        runFirst(QStringLiteral("dialogs"), QStringLiteral("addEventListener('beforeunload', event => event.stopImmediatePropagation(), true);"
            "addEventListener('click', event => { if (event.composedPath()[0].type == 'color') event.preventDefault() }, true)"), QWebEngineScript::ApplicationWorld);
        connect(m_profile->cookieStore(), &QWebEngineCookieStore::cookieAdded, this, [this](const QNetworkCookie &cookie) {
            m_cookies.erase(std::remove_if(m_cookies.begin(), m_cookies.end(), [&](const QNetworkCookie &old) { return old.hasSameIdentifier(cookie); }), m_cookies.end());
            m_cookies.push_back(cookie);
        });
        connect(page, &QWebEnginePage::loadFinished, this, &KxWebViewContainer::loadFinished);
        connect(page, &QWebEnginePage::urlChanged, this, &KxWebViewContainer::addressChanged);
        connect(page, &QWebEnginePage::urlChanged, m_border, &Border::setShown);
        // Scripts click by themselves, and would ask for ever.
        connect(page, &Page::leftWeb, this, [this](const QUrl &address) {
            if (std::exchange(m_wasClicked, false))
                Q_EMIT leftWeb(address);
        });
        constexpr int Often = 200; // ms
        m_watch.setInterval(Often);
        connect(&m_watch, &QTimer::timeout, this, &WebView::endGreedyPage);
        connect(page, &QWebEnginePage::renderProcessTerminated, this, [this] {
            if (!std::exchange(m_isGreedy, false) || !m_view)
                return;
            static const NamedText reason { "This page was closed: it took too much of your computer's memory. Your presentation is as it was." };
            m_view->setHtml(QStringLiteral("<body style='font:large sans-serif;margin:2em'>") + reason.text().toHtmlEscaped());
            giveMemoryBack();
        }, Qt::QueuedConnection);
        // The browser must not outlive the program's windows.
        connect(qApp, &QCoreApplication::aboutToQuit, this, [this] { delete this; });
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
    void load(const QUrl &address, bool isForTheWeb) override
    {
        m_border->setStart(address, isForTheWeb);
        m_view->load(address);
    }
    void distrust() override
    {
        m_isDistrusted = true;
        m_memoryBefore = usedMemory();
        m_watch.start();
    }
    void executeJavaScript(const QString &script, const std::function<void(const QVariant &)> &answer) override
    {
        if (answer)
            m_view->page()->runJavaScript(script, answer);
        else
            m_view->page()->runJavaScript(script);
    }
    void setMethods(const NetworkPermit &permit, const QHash<QString, Method> &methods) override
    {
        auto *bridge = new Bridge(m_view->page());
        bridge->permit = permit;
        bridge->methods = methods;
        auto *channel = new QWebChannel(bridge);
        channel->registerObject(QStringLiteral("vyn"), bridge);
        m_view->page()->setWebChannel(channel, QWebEngineScript::ApplicationWorld);
        QFile library(QStringLiteral(":/qtwebchannel/qwebchannel.js"));
        library.open(QFile::ReadOnly);
        runFirst(QStringLiteral("caller"), QString::fromUtf8(library.readAll()) + QLatin1String(kBehindPage), QWebEngineScript::ApplicationWorld);
        runFirst(QStringLiteral("bridge"), QLatin1String(kInPage));
    }
    void setStartScript(const QString &source) override { runFirst(QStringLiteral("start"), source); }
    QByteArray cookies(const QUrl &address) const override
    {
        QByteArray all;
        for (const QNetworkCookie &cookie : m_cookies) {
            const QString domain = cookie.domain();
            if (address.host() == domain || (domain.startsWith(QLatin1Char('.')) && (QLatin1Char('.') + address.host()).endsWith(domain)))
                all += (all.isEmpty() ? "" : "; ") + cookie.name() + '=' + cookie.value();
        }
        return all;
    }
    void setCookies(const QUrl &address, const QByteArray &cookies) override
    {
        for (const QByteArray &cookie : cookies.split(';')) {
            const int end = cookie.indexOf('=');
            if (end <= 0 || end == cookie.size() - 1)
                continue;
            QNetworkCookie each(cookie.left(end).trimmed(), cookie.mid(end + 1).trimmed());
            each.setPath(QStringLiteral("/"));
            each.setHttpOnly(true);
            each.setSecure(address.scheme() == QLatin1String("https"));
            m_profile->cookieStore()->setCookie(each, address);
        }
    }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        // Inputs that lie in no page ask for any number of them, and no script hears of it.
        auto *const colors = event->type() == QEvent::Show ? qobject_cast<QColorDialog *>(watched) : nullptr;
        if (colors && colors->parent() == m_view)
            QMetaObject::invokeMethod(colors, "reject", Qt::QueuedConnection);
        const bool isKey = event->type() == QEvent::KeyPress, isEnd = event->type() == QEvent::KeyRelease, isClick = event->type() == QEvent::MouseButtonRelease;
        const bool isShortcut = event->type() == QEvent::ShortcutOverride;
        if ((!isKey && !isEnd && !isClick && !isShortcut) || !watched->isWidgetType() || !m_view)
            return false;
        // The widget with the keys lies somewhere inside and changes with each page.
        const bool isInside = m_view->isAncestorOf(static_cast<QWidget *>(watched));
        // What the page didn't take, maybe seconds ago, the browser hands to the widget around it: a price that people work on, or a show. And the program
        // would delete a shape, or add a slide, before the page hears of the key.
        const bool isOfPage = isInside ? isShortcut && isForPage(static_cast<QKeyEvent *>(event)) : !isClick && isBrowserCalling();
        if (m_isDistrusted && isOfPage) {
            event->accept();
            return true;
        }
        if (!isInside || isShortcut || isEnd)
            return false;
        m_wasClicked = true;
        if (isKey) {
            m_copied->note(static_cast<QKeyEvent *>(event));
            Q_EMIT keyPressed(static_cast<QKeyEvent *>(event)->key());
        }
        return false;
    }

private:
    /// What pages keep, such as blobs, lies in this process, as they have no place on disk. Their own ones end first where memory runs out.
    void endGreedyPage()
    {
        constexpr int64_t Most = 1 << 30;
        const qint64 process = m_view ? m_view->page()->renderProcessPid() : 0;
        if (process <= 0 || usedMemory() - m_memoryBefore < Most)
            return;
        m_watch.stop();
        m_isGreedy = true;
        ::kill(pid_t(process), SIGKILL); // a busy page makes way for no other
    }
    /// Replaces the one of that name.
    void runFirst(const QString &name, const QString &source, QWebEngineScript::ScriptWorldId world = QWebEngineScript::MainWorld)
    {
        QWebEngineScriptCollection &scripts = m_view->page()->scripts();
        scripts.remove(scripts.findScript(name));
        QWebEngineScript script;
        script.setName(name);
        script.setInjectionPoint(QWebEngineScript::DocumentCreation);
        script.setWorldId(world);
        script.setRunsOnSubFrames(name == QLatin1String("dialogs"));
        script.setSourceCode(source);
        scripts.insert(script);
    }

    QPointer<QWebEngineView> m_view;
    QWebEngineProfile *m_profile;
    Border *m_border;
    CopiedWords *m_copied;
    QTimer m_watch;
    int64_t m_memoryBefore = 0;
    bool m_isDistrusted = false;
    bool m_isGreedy = false; ///< the page that ends
    bool m_wasClicked = false; ///< by people
    std::vector<QNetworkCookie> m_cookies;
};

}

#include "web_view.moc"

MODULE_ENTRY KxWebViewContainer *_web_CreateView(QWidget *parent)
{
    // As root the browser ends the whole program, and without a graphics card as well.
    if (!geteuid() && !qEnvironmentVariableIsSet("QTWEBENGINE_DISABLE_SANDBOX"))
        return nullptr;
    if (!WebProxy::instance())
        return nullptr;
    static const bool isSet = (QQuickWindow::setSceneGraphBackend(QSGRendererInterface::Software), true);
    Q_UNUSED(isSet)
    return new WebView(parent);
}
