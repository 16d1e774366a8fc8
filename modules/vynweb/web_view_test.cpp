/*
 * Loads small pages into a web view and checks what they may do to the program around them: call
 * its methods, open dialogs, use the clipboard, take keys and reach nearby addresses. An HTTP
 * server in the same thread serves the pages, so a test has to keep events running while it waits,
 * or neither side gets on. Tests usually fill the server, create the view in a window, load an
 * address with a permit, and then poll for a result, which page scripts often leave in the
 * document's title. Environment variables are set before the view is created, and methods before
 * the page that calls them is loaded.
 */
#include "core/app/view/web_view.h"
#include "core/runtime/web_proxy.h"
#include "vyn/application/gate/gate.h"

#include <QApplication>
#include <QClipboard>
#include <QDialog>
#include <QElapsedTimer>
#include <QImage>
#include <QMimeData>
#include <QMouseEvent>
#include <QNetworkProxy>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QWidget>

#include <gtest/gtest.h>

#include <sys/mman.h>

/// Answers each request with the page of that path, and stands for the way that a house has to the web.
struct LocalServer : QTcpServer {
    LocalServer()
    {
        // No port is given, so the system picks a free one and tests can't collide on a fixed
        // number. Use serverPort() or address() to learn it, after construction.
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                // The path is the second word of the request line: "GET /page HTTP/1.1" gives
                // "/page".
                const QByteArray request = socket->readAll(), path = request.split(' ').value(1);
                // Makes the server usable as an HTTP proxy. A tunnel to any host is granted but
                // leads back here: the socket stays open, and the tunnelled request arrives in
                // this same handler. So "/far" on far.example is answered from pages and listed in
                // asked like a local path, while the CONNECT itself isn't listed.
                if (request.startsWith("CONNECT"))
                    return void(socket->write("HTTP/1.1 200 OK\r\n\r\n"));
                asked << QString(path);
                // A path that has no page still gets a 200 answer, with an empty body, and is
                // listed in asked all the same.
                const QByteArray page = pages.value(path);
                socket->write("HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nConnection: close\r\nContent-Length: "
                    + QByteArray::number(page.size()) + "\r\n\r\n" + page);
                // Closes only after the waiting bytes are written, as the Connection header
                // promised.
                socket->disconnectFromHost();
            });
        });
    }
    QUrl address(const QString &path) const { return QStringLiteral("http://127.0.0.1:%1%2").arg(serverPort()).arg(path); }
    // Keyed by path with its leading slash, exactly as it stands in the request line.
    QHash<QByteArray, QByteArray> pages;
    // In order of arrival, repeats included. Tests look here for requests that must not have come.
    QStringList asked;
};

// Asks the gate in the name of people to open the address and makes the one pass into a permit.
// Tests mostly pass the server's bare origin, and that permit then serves for its pages.
static NetworkPermit permitFor(const QUrl &address)
{
    return NetworkPermit::forPasses({ Gate::ask(Asker::people(), Wish::OpenAddress, address.toString()) });
}

// Runs events between checks and gives up after Patience. On success the condition is evaluated
// twice, once to end the loop and once for the result, so it must still hold the second time, and
// side effects in it, such as a click, happen once more.
static bool waitUntil(const std::function<bool()> &isDone)
{
    constexpr int Patience = 60000;
    QElapsedTimer passed;
    for (passed.start(); !isDone() && passed.elapsed() < Patience;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
    return isDone();
}

/// Time: of the last event, in milliseconds.
static void click(KxWebViewContainer *browser, ulong *time)
{
    // The picture itself is thrown away; grabbing it forces the painting.
    browser->getWebView()->grab(); // what was never painted isn't hit
    for (const QEvent::Type type : { QEvent::MouseButtonPress, QEvent::MouseButtonRelease }) {
        QMouseEvent event(type, QPointF(50, 50), Qt::LeftButton, type == QEvent::MouseButtonPress ? Qt::LeftButton : Qt::NoButton, Qt::NoModifier);
        // Each event is a millisecond later than the one before: the first click has times 1 and
        // 2, the next 3 and 4. Callers keep the counter across retries so that time never runs
        // backwards for a view.
        event.setTimestamp(++*time);
        // The view's focus proxy is the inner widget that takes input for the page; an event sent
        // to the view itself would miss it.
        QCoreApplication::sendEvent(browser->getWebView()->focusProxy(), &event);
    }
}

/// Until the page has that title.
static bool clickUntil(KxWebViewContainer *browser, const char *title)
{
    KOnlineJSApi page(browser);
    ulong time = 0;
    // Clicks again on each round, because a click that comes before the page has set its handler
    // does nothing. Since waitUntil checks once more at the end, the page gets at least one click
    // after the title first matched.
    return waitUntil([&] { return click(browser, &time), page.evalJavaScript("document.title") == QLatin1String(title); });
}

// The view fills the 200 by 100 window, so the click at (50, 50) lands on the page. The result may
// be null, which callers assert on. They declare the window first, so the browser is destroyed
// before it.
static std::unique_ptr<KxWebViewContainer> browserIn(QWidget *window)
{
    window->resize(200, 100);
    std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(window));
    if (browser)
        browser->getWebView()->resize(window->size());
    window->show();
    return browser;
}

TEST(WebView, showsPagesAndTellsWhereTheyLead)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1"); // tests may run as root
    LocalServer server;
    server.pages = { { "/first", "<body bgcolor=#00ff00><script>location = '/second'</script>" }, { "/second", "<body bgcolor=#ff0000>" } };
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    // The permit names the server's origin, not the page, so it also covers the step from /first
    // to /second that the script takes.
    browser->loadURL(server.address("/first"), permitFor(server.address({})));
    // The pixel in the middle of the view. Green would mean that the first page is still shown;
    // red can come only from the second.
    const auto colour = [&] { return browser->getWebView()->grab().toImage().pixelColor(100, 50).name(); };
    EXPECT_TRUE(waitUntil([&] { return colour() == QLatin1String("#ff0000"); }));
    EXPECT_EQ(browser->address(), server.address("/second"));
}

TEST(WebView, pagesCallTheProgramOnlyFromWhereTheyMay)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    server.pages = { { "/page", "<script>vyn.call('twice', { of: 21 }).then(n => document.title = 'got ' + n)</script>" } };
    // The page is the same both times and only the origin in the permit for methods differs. When
    // it matches, 21 is doubled and the title becomes "got 42"; otherwise the promise still
    // resolves, but with null, and the title is "got null".
    for (const bool allowed : { true, false }) {
        QWidget window;
        const std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(&window));
        ASSERT_TRUE(browser);
        const QUrl origin = allowed ? server.address({}) : QUrl(QStringLiteral("http://elsewhere.example"));
        // Set before loading, since the page calls as soon as its script runs.
        browser->setMethods(permitFor(origin), { { "twice", [](const QJsonObject &arguments) { return arguments["of"].toInt() * 2; } } });
        browser->loadURL(server.address("/page"), permitFor(server.address({})));
        KOnlineJSApi page(browser.get());
        QString title;
        QElapsedTimer passed;
        passed.start();
        for (constexpr int Patience = 60000; !title.startsWith("got") && passed.elapsed() < Patience; )
            title = page.evalJavaScript("document.title");
        EXPECT_EQ(title, allowed ? "got 42" : "got null");
    }
}

TEST(WebView, onlyPeopleLeaveTheWeb)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    // The link covers the whole page, so a click anywhere hits it. The script raises five alerts,
    // clicks the link itself and then asks a question. It reaches the title "free" only if no box
    // holds it up and confirm() returns false.
    server.pages = { { "/page", "<a style='position:fixed;top:0;left:0;width:100%;height:100%' href='mailto:a@b?attach=/etc/passwd'>x</a><script>"
                                "for (let i = 0; i < 5; ++i) alert(i); document.querySelector('a').click(); document.title = confirm('?') ? 'agreed' : 'free'</script>" } };
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    QList<QUrl> left;
    QObject::connect(browser.get(), &KxWebViewContainer::leftWeb, [&left](const QUrl &address) { left << address; });
    browser->loadURL(server.address("/page"), permitFor(server.address({})));
    KOnlineJSApi page(browser.get());
    EXPECT_TRUE(waitUntil([&] { return page.evalJavaScript("document.title") == QLatin1String("free"); })) << "no box keeps it";
    EXPECT_TRUE(left.isEmpty()) << "a script clicked";
    ulong time = 0;
    // The same link, now clicked through mouse events, does lead out. That is the difference from
    // the script's click above.
    EXPECT_TRUE(waitUntil([&] { return click(browser.get(), &time), !left.isEmpty(); }));
    EXPECT_EQ(QUrl("mailto:a@b?attach=/etc/passwd"), left.value(0)) << "the gate takes the file out";
}

// Files would be the page's, and a box for colours would lie over a show.
TEST(WebView, pagesAskForNothingInDialogs)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    // The input covers the page, so the click hits it, and its onclick leaves proof that the click
    // arrived. Without that proof, a missing dialog would say nothing.
    const QByteArray input = "<input type=%1 webkitdirectory style='position:fixed;top:0;left:0;width:100%;height:100%' onclick=\"document.title = 'clicked'\">";
    server.pages = { { "/file", QByteArray(input).replace("%1", "file") }, { "/color", QByteArray(input).replace("%1", "color") } };
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    bool isAsked = false;
    QTimer watch;
    // A modal dialog runs an event loop of its own and would hold the test up. The timer still
    // fires inside that loop, notes the dialog and rejects it so that the test can go on to fail
    // properly.
    QObject::connect(&watch, &QTimer::timeout, [&isAsked] {
        if (auto *box = qobject_cast<QDialog *>(QApplication::activeModalWidget()))
            isAsked = true, box->reject();
    });
    watch.start(10);
    // Kept across both pages, as they share one view.
    ulong time = 0;
    for (const char *name : { "/file", "/color" }) {
        browser->loadURL(server.address(name), permitFor(server.address({})));
        KOnlineJSApi page(browser.get());
        // The path is part of the comparison because the title alone could still be that of the
        // former page: "/fileclicked" doesn't pass for "/colorclicked".
        EXPECT_TRUE(waitUntil([&] { return click(browser.get(), &time), page.evalJavaScript("location.pathname + document.title") == QLatin1String(name) + "clicked"; }));
        QElapsedTimer passed;
        // A dialog may come some time after the click, so it gets another second to appear.
        for (passed.start(); !isAsked && passed.elapsed() < 1000;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
        // Resets the flag too, so that a dialog for one page isn't counted against the next.
        EXPECT_FALSE(std::exchange(isAsked, false)) << name;
    }
}

// Hundreds lay over the show, and nobody reached the other window any more.
TEST(WebView, boxesForColoursGoAsTheyCome)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    // One click asks for twenty colour boxes, and the title changes only after the loop, so by
    // then all twenty have been asked for.
    server.pages = { { "/page", "<script>onclick = () => { for (let i = 0; i < 20; ++i) { let input = document.createElement('input'); input.type = 'color'; input.click() } document.title = 'clicked' }</script>" } };
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    browser->loadURL(server.address("/page"), permitFor(server.address({})));
    EXPECT_TRUE(clickUntil(browser.get(), "clicked"));
    // Nothing here closes a box, so they have to go by themselves.
    EXPECT_TRUE(waitUntil([] { return !QApplication::activeModalWidget(); }));
}

// People would paste another account number than the one that they copied.
TEST(WebView, pagesLeaveWhatPeopleCopied)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    // The copying happens 200 ms after the click, not within it. execCommand returns whether it
    // worked, so the title "true" means that the page was told that its copy succeeded.
    server.pages = { { "/page", "<textarea id=t>theirs</textarea><script>onclick = () => setTimeout(() => { t.select(); document.title = document.execCommand('copy') }, 200)</script>" } };
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    QClipboard *clipboard = QGuiApplication::clipboard();
    auto *slides = new QMimeData;
    slides->setText(QStringLiteral("ours"));
    slides->setData(QStringLiteral("application/x-slides"), "package");
    // The clipboard takes ownership of the data, so it must not be deleted here.
    clipboard->setMimeData(slides);
    browser->loadURL(server.address("/page"), permitFor(server.address({})));
    EXPECT_TRUE(clickUntil(browser.get(), "true"));
    EXPECT_EQ(QStringLiteral("ours"), clipboard->text()) << "whoever has the keys by then";
    // The program's own format has to survive as well; putting back only the text would lose it.
    EXPECT_EQ(QByteArray("package"), clipboard->mimeData()->data(QStringLiteral("application/x-slides")));
    // Keeping pages out must not block later copying by the program itself.
    clipboard->setText(QStringLiteral("copied in another window"));
    EXPECT_EQ(QStringLiteral("copied in another window"), clipboard->text());
}

// An answer that somebody typed into a quiz stood behind the price on the slide below, too.
TEST(WebView, keysThatPagesDontTakeGoNowhereElse)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    // The page notes the key but doesn't prevent its default, so the key counts as not taken and
    // may be handed back to the widgets around the view.
    server.pages = { { "/page", "<body><script>onkeydown = event => document.title += event.key</script>" } };
    // Stands for the widget below the page and records what reaches it: text from key presses, and
    // whether a shortcut was looked for.
    struct Slide : QWidget {
        bool event(QEvent *event) override
        {
            isShortcutLookedFor |= event->type() == QEvent::ShortcutOverride;
            return QWidget::event(event);
        }
        void keyPressEvent(QKeyEvent *event) override { typed += event->text(); }
        QString typed;
        bool isShortcutLookedFor = false;
    };
    for (const bool isTrusted : { true, false }) {
        Slide window;
        const auto browser = browserIn(&window);
        ASSERT_TRUE(browser);
        // Comes before loading, so the page never runs without it.
        if (!isTrusted)
            browser->distrust();
        browser->loadURL(server.address("/page"), permitFor(server.address({})));
        KOnlineJSApi page(browser.get());
        ulong time = 0;
        // Keys sent before the handler exists would leave no trace in the title.
        EXPECT_TRUE(waitUntil([&] { return page.evalJavaScript("typeof onkeydown") == QLatin1String("function"); }));
        click(browser.get(), &time);
        QApplication::setActiveWindow(&window);
        browser->getWebView()->setFocus();
        EXPECT_TRUE(waitUntil([&] {
            QKeyEvent key(QEvent::KeyPress, Qt::Key_9, Qt::NoModifier, QStringLiteral("9"));
            QCoreApplication::sendEvent(browser->getWebView()->focusProxy(), &key);
            // Moves the focus while the key is still on its way to the page. If it comes back
            // untaken, it finds the window focused, which is the case where text could end up
            // there.
            window.setFocus(); // before the page has answered
            // Each round sends one "9", so this waits until at least four have reached the page
            // and earlier ones have had time to come back.
            return page.evalJavaScript("document.title").size() > 3;
        }));
        // A key that the page left reaches the window unless the view is distrusted; then neither
        // the text nor the search for a shortcut may get there.
        EXPECT_EQ(isTrusted, !window.typed.isEmpty());
        EXPECT_EQ(isTrusted, window.isShortcutLookedFor);
    }
}

// Ctrl+M in a quiz added a slide.
TEST(WebView, pagesHaveTheKeysThatWorkOnSlides)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    browser->distrust();
    browser->getWebView()->show();
    // No page is loaded here, and the inner widget that takes the keys may not exist at once.
    ASSERT_TRUE(waitUntil([&] { return browser->getWebView()->focusProxy(); }));
    // Keys for editing belong to the page even where the program has a shortcut for them; those
    // for menus, saving, windows and leaving a show stay with the program.
    const struct { const char *keys; bool isForPage; } cases[] = { { "Del", true }, { "Ctrl+V", true }, { "Ctrl+M", true }, { "Ctrl+Shift+>", true }, { "Ctrl+Alt+V", true },
        { "Alt+=", true }, { "Alt+H", false }, { "Ctrl+S", false }, { "Ctrl+W", false }, { "Ctrl+Tab", false }, { "Ctrl+F2", false }, { "F5", false }, { "Esc", false } };
    for (const auto &c : cases) {
        const int keys = QKeySequence(c.keys)[0];
        // The sequence holds key and modifiers in one number: "Ctrl+M" splits into Key_M and
        // ControlModifier.
        QKeyEvent question(QEvent::ShortcutOverride, keys & ~Qt::KeyboardModifierMask, Qt::KeyboardModifiers(keys & Qt::KeyboardModifierMask));
        // Events start out accepted, so without this every case would look as if the page had
        // claimed it. Accepting a ShortcutOverride means that the key is delivered as an ordinary
        // press instead of setting off a shortcut.
        question.ignore();
        QCoreApplication::sendEvent(browser->getWebView()->focusProxy(), &question);
        EXPECT_EQ(c.isForPage, question.isAccepted()) << c.keys;
    }
}

TEST(WebView, noNameLeadsToThisMachineUnasked)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    QWidget window;
    const std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(&window));
    ASSERT_TRUE(browser);
    const QByteArray flags = qgetenv("QTWEBENGINE_CHROMIUM_FLAGS"), start = "socks5://127.0.0.1:";
    const QNetworkProxy way(QNetworkProxy::Socks5Proxy, QStringLiteral("127.0.0.1"), quint16(flags.mid(flags.indexOf(start) + start.size()).split(' ').first().toInt()));
    LocalServer server;
    const struct { const char *host; bool opens; } cases[] = { { "localhost", false }, { "localhost.", false }, { "127.0.0.2", false }, { "0.0.0.0", false },
        { "::ffff:127.0.0.1", false }, { "127.0.0.1", true } };
    // Gives the proxy its permit, so it has to come before the connections.
    browser->loadURL(server.address("/"), permitFor(server.address({})));
    for (const auto &c : cases) {
        QTcpSocket socket;
        // Goes through the proxy directly, so the answer is the proxy's own and not that of some
        // check in the web view.
        socket.setProxy(way);
        socket.connectToHost(QLatin1String(c.host), server.serverPort());
        EXPECT_TRUE(waitUntil([&] { return socket.state() == QAbstractSocket::ConnectedState || socket.state() == QAbstractSocket::UnconnectedState; }));
        EXPECT_EQ(c.opens, socket.state() == QAbstractSocket::ConnectedState) << c.host;
    }
}

/// Where it leads is known once it is looked up.
TEST(WebView, publicNamesLeadToOurNetworkOnlyWhenPeopleAgreeToThat)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    QWidget window;
    const std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(&window));
    ASSERT_TRUE(browser);
    const QHostAddress router(QStringLiteral("192.168.1.1"));
    // The order matters: the third row repeats the first after people have agreed once, and shows
    // that the agreement doesn't outlast its load. The last row opens without it because the
    // address itself was asked for, not a name that turned out to lead there.
    const struct {
        const char *host;
        bool isAgreed, opens;
    } cases[] = { { "cakes.example", false, false }, { "cakes.example", true, true }, { "cakes.example", false, false }, { "192.168.1.1", false, true } };
    for (const auto &c : cases) {
        const QUrl address(QStringLiteral("http://%1/reboot").arg(QLatin1String(c.host)));
        const QVector<Pass> passes { Gate::ask(Asker::people(), Wish::OpenAddress, address.toString()) };
        browser->loadURL(address, c.isAgreed ? NetworkPermit::forPasses(passes) : NetworkPermit::forTheWeb(passes));
        // The looked-up address is handed in, so no real name lookup is needed. A null result
        // means that none of the addresses may be used.
        EXPECT_EQ(c.opens, !WebProxy::instance()->choose(QLatin1String(c.host), { router }).isNull()) << c.host << c.isAgreed;
    }
}

TEST(WebView, pagesThatFillTheProgramAreClosed)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    // The endless loop starts 100 ms late so that the page can load first. From then on it can't
    // answer anything, so it has to be ended from outside.
    server.pages = { { "/page", "<title>busy</title><script>setTimeout(() => { for (;;); }, 100)</script>" } };
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    browser->distrust();
    browser->loadURL(server.address("/page"), permitFor(server.address({})));
    ASSERT_TRUE(waitUntil([&] { return browser->address() == server.address("/page"); }));
    constexpr size_t Kept = (1 << 30) + (256 << 20);
    // MAP_POPULATE brings the pages into memory at once; merely reserved space would not count as
    // used. The size is 1 GiB plus 256 MiB, 1342177280 bytes, and it belongs to the test's own
    // process.
    void *const kept = mmap(nullptr, Kept, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_POPULATE, -1, 0);
    EXPECT_TRUE(waitUntil([&] { return browser->address().host().isEmpty(); }));
    munmap(kept, Kept);
    KOnlineJSApi page(browser.get());
    // What stands there instead has to tell people the reason.
    EXPECT_TRUE(waitUntil([&] { return page.evalJavaScript("document.body.innerText").contains(QLatin1String("memory")); }));
}

TEST(WebView, pagesOfTheWebReachNothingNearWhereverTheyAreOpenedFrom)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    const QByteArray near = server.address({}).toEncoded(), socket = "ws" + near.mid(4), former = qgetenv("http_proxy");
    // Set before the view exists. far.example then leads to the local server through a tunnel, so
    // it can be served without any network.
    qputenv("http_proxy", near);
    server.pages = { { "/near", "<script>location = 'http://far.example/far'</script>" },
        { "/far", "<script>fetch('" + near + "/fetched', { mode: 'no-cors' }).catch(() => 0).then(() => {"
                  "const way = new WebSocket('" + socket + "/socket'); way.onerror = way.onopen = () => document.title = 'over' })</script>" } };
    QWidget window;
    const std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(&window));
    ASSERT_TRUE(browser);
    // A near page that people opened leads on to a far one. The permit for the near address must
    // not pass to it: both its fetch and its socket aim at the server, and the title becomes
    // "over" whether they succeed or fail.
    browser->loadURL(server.address("/near"), permitFor(server.address({})));
    KOnlineJSApi page(browser.get());
    EXPECT_TRUE(waitUntil([&] { return page.evalJavaScript("document.title") == QLatin1String("over"); }));
    // Shows that the far page really ran; otherwise the missing requests below would prove
    // nothing.
    EXPECT_TRUE(server.asked.contains(QStringLiteral("/far")));
    EXPECT_FALSE(server.asked.contains(QStringLiteral("/fetched")) || server.asked.contains(QStringLiteral("/socket"))) << server.asked.join(' ').toStdString();
    // A null value means that the variable was unset, which differs from empty. Later tests in
    // this process need it as it was.
    former.isNull() ? qunsetenv("http_proxy") : qputenv("http_proxy", former);
}

// The far page opens a window whose frame tries the near server every 20 ms, and after 300 ms goes
// to a near address itself. That step makes the view show a near address, which must not lend its
// rights to the frame that is still running.
TEST(WebView, pagesOfTheWebPassForNothingNearWhereTheyAreRefused)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    const QByteArray near = server.address({}).toEncoded(), former = qgetenv("http_proxy");
    qputenv("http_proxy", near);
    // Frames of this kind name no origin, and a window of their own outlives the page.
    server.pages = { { "/far", "<script>const own = open(); own.document.write('<iframe src=\"data:text/html,<script>setInterval(() => {"
                               "fetch(`" + near + "/fetched`, { mode: `no-cors` }).catch(() => 0); new WebSocket(`ws" + near.mid(4) + "/socket`) }, 20)</' + 'script>\"></iframe>');"
                               "setTimeout(() => location = '" + near + "/refused', 300)</script>" },
        { "/opens", "<script>const own = open(); setInterval(() => document.title = own.closed ? 'closed' : 'open', 20)</script>" } };
    QWidget window;
    const std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(&window));
    ASSERT_TRUE(browser);
    const QUrl far(QStringLiteral("http://far.example/far")), opens = far.resolved(QUrl(QStringLiteral("/opens")));
    browser->loadURL(far, permitFor(far));
    EXPECT_TRUE(waitUntil([&] { return browser->address() == server.address("/refused"); }));
    QElapsedTimer passed;
    // Another half second, enough for some 25 rounds of the frame's timer, during which a request
    // could still slip in.
    for (passed.start(); passed.elapsed() < 500;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
    EXPECT_TRUE(server.asked.contains(QStringLiteral("/far")));
    EXPECT_FALSE(server.asked.contains(QStringLiteral("/fetched")) || server.asked.contains(QStringLiteral("/socket"))) << server.asked.join(' ').toStdString();
    // The second page keeps reporting whether the window it opened still exists, and must find it
    // closed.
    browser->loadURL(opens, permitFor(opens));
    KOnlineJSApi page(browser.get());
    EXPECT_TRUE(waitUntil([&] { return page.evalJavaScript("document.title") == QLatin1String("closed"); })) << "nobody sees that window";
    former.isNull() ? qunsetenv("http_proxy") : qputenv("http_proxy", former);
}

TEST(WebView, pagesNeitherPassForOthersNorStay)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    QTcpServer silent; // until it answers, the page runs on
    ASSERT_TRUE(silent.listen(QHostAddress::LocalHost));
    const QUrl trusted(QStringLiteral("http://127.0.0.1:%1/").arg(silent.serverPort()));
    // The first call to get resolves without running the method, as the page isn't of the
    // permitted origin. The page then starts towards that origin, which never answers, and goes on
    // calling every 10 ms while the step is pending.
    server.pages = { { "/page", "<body><script>onbeforeunload = event => event.returnValue = 'x'; onclick = () => document.title = 'clicked';"
                                "vyn.call('get').then(() => { open('" + trusted.toEncoded() + "'); setInterval(() => vyn.call('get'), 10) })</script>" } };
    QWidget window;
    const auto browser = browserIn(&window);
    ASSERT_TRUE(browser);
    int calls = 0;
    browser->setMethods(permitFor(trusted), { { "get", [&calls](const QJsonObject &) { return ++calls; } } });
    browser->loadURL(server.address("/page"), permitFor(server.address({})));
    // From here on the page is on its way to the permitted origin but hasn't arrived.
    ASSERT_TRUE(waitUntil([&] { return silent.hasPendingConnections(); }));
    // Browsers heed onbeforeunload only after people have used the page, so this click arms it for
    // the clear() below. It also shows that the page is still running.
    EXPECT_TRUE(clickUntil(browser.get(), "clicked"));
    // A pending step must change neither the address shown nor the origin by which calls are
    // judged.
    EXPECT_EQ(server.address("/page"), browser->address());
    EXPECT_EQ(0, calls);
    browser->clear();
    // The page objects to being left, and clear() has to get rid of it all the same.
    EXPECT_TRUE(waitUntil([&] { return browser->address() == QUrl("about:blank"); }));
}
