#include "core/app/view/web_view.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QImage>
#include <QTcpServer>
#include <QTcpSocket>
#include <QWidget>

#include <gtest/gtest.h>

/// Answers each request with the page of that path.
struct LocalServer : QTcpServer {
    LocalServer()
    {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            QTcpSocket *socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, socket, [this, socket] {
                const QByteArray path = socket->readAll().split(' ').value(1);
                asked << QString(path);
                const QByteArray page = pages.value(path);
                socket->write("HTTP/1.1 200 OK\r\nContent-Type: text/html\r\nConnection: close\r\nContent-Length: "
                    + QByteArray::number(page.size()) + "\r\n\r\n" + page);
                socket->disconnectFromHost();
            });
        });
    }
    QUrl address(const QString &path) const { return QStringLiteral("http://127.0.0.1:%1%2").arg(serverPort()).arg(path); }
    QHash<QByteArray, QByteArray> pages;
    QStringList asked;
};

TEST(WebView, showsPagesAndTellsWhereTheyLead)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1"); // tests may run as root
    LocalServer server;
    server.pages = { { "/first", "<body bgcolor=#00ff00><script>location = '/second'</script>" }, { "/second", "<body bgcolor=#ff0000>" } };
    QWidget window;
    window.resize(200, 100);
    const std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(&window));
    ASSERT_TRUE(browser);
    browser->getWebView()->resize(window.size());
    window.show();
    browser->loadURL(server.address("/first"));
    const auto colour = [&] { return browser->getWebView()->grab().toImage().pixelColor(100, 50).name(); };
    QElapsedTimer passed;
    passed.start();
    for (constexpr int Patience = 60000; colour() != QLatin1String("#ff0000") && passed.elapsed() < Patience; )
        QCoreApplication::processEvents(QEventLoop::AllEvents, 100);
    EXPECT_EQ(colour().toStdString(), "#ff0000");
    EXPECT_EQ(browser->address(), server.address("/second"));
}

TEST(WebView, pagesCallTheProgramOnlyFromWhereTheyMay)
{
    qputenv("QTWEBENGINE_DISABLE_SANDBOX", "1");
    LocalServer server;
    server.pages = { { "/page", "<script>vyn.call('twice', { of: 21 }).then(n => document.title = 'got ' + n)</script>" } };
    for (const bool allowed : { true, false }) {
        QWidget window;
        const std::unique_ptr<KxWebViewContainer> browser(KxWebViewContainer::create(&window));
        ASSERT_TRUE(browser);
        const QString origin = allowed ? server.address({}).toString() : QStringLiteral("http://elsewhere.example");
        browser->setMethods(NetworkPermit::forOrigins({ origin }), { { "twice", [](const QJsonObject &arguments) { return arguments["of"].toInt() * 2; } } });
        browser->loadURL(server.address("/page"));
        KOnlineJSApi page(browser.get());
        QString title;
        QElapsedTimer passed;
        passed.start();
        for (constexpr int Patience = 60000; !title.startsWith("got") && passed.elapsed() < Patience; )
            title = page.evalJavaScript("document.title");
        EXPECT_EQ(title, allowed ? "got 42" : "got null");
    }
}
