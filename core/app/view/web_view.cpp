/*
 * Gets the browser's view from a module that is loaded at run time, and turns answers to scripts,
 * which come later, into return values by running an event loop of its own until the answer or a
 * timer ends it.
 */
#include "core/app/view/web_view.h"

#include "core/base/module_loader.h"

#include <QEventLoop>
#include <QPointer>
#include <QTimer>
#include <QWidget>

#include <memory>

KxWebViewContainer::KxWebViewContainer(QWidget *parent)
    : QObject(parent)
{
}

bool KxWebViewContainer::isAvailable()
{
    return zbase::moduleExists(QStringLiteral("vynweb"));
}

KxWebViewContainer *KxWebViewContainer::create(QWidget *parent)
{
    KModule browser(QStringLiteral("vynweb"));
    auto *make = browser.load() ? browser.resolve<WebViewEntry>("_web_CreateView") : nullptr;
    // Null both when the module doesn't load and when it lacks the entry.
    return make ? make(parent) : nullptr;
}

KOnlineJSApi::KOnlineJSApi(KxWebViewContainer *page)
    : QObject(page)
    , m_page(page)
{
}

QString KOnlineJSApi::evalJavaScript(const QString &expression)
{
    constexpr int Patience = 10000;
    QEventLoop wait;
    // A late answer must not find the loop gone.
    const auto result = std::make_shared<QString>();
    const QPointer<QEventLoop> loop(&wait);
    m_page->executeJavaScript(expression, [result, loop](const QVariant &value) {
        *result = value.toString();
        if (loop)
            loop->quit();
    });
    QTimer::singleShot(Patience, &wait, &QEventLoop::quit);
    wait.exec();
    // Still empty if the timer came first.
    return *result;
}
