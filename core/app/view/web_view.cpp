#include "core/app/view/web_view.h"

#include "core/base/module_loader.h"

#include <QWidget>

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
    return make ? make(parent) : nullptr;
}
