/*
 * Puts tips into dialogs by calling an add-on's methods by name through Qt's meta-object system,
 * so none of its types are needed here. The first request tries to load it, and a null object from
 * tips() counts as no tips. A dialog without tabs is handed over once with its key. One with tabs
 * gets a single extra widget, whose tips follow the current page by a key stored on that page.
 */
#include "core/app/dialog/learning_proxy.h"

#include "core/runtime/services.h"

#include <QLayout>
#include <QTabWidget>

static const QString Addon = QStringLiteral("zlearningtips");

KLearningProxy *KLearningProxy::instance()
{
    static KLearningProxy proxy;
    return &proxy;
}

QObject *KLearningProxy::tips()
{
    // The flag is set before the add-on is looked up, so one that is not configured or does not
    // load is tried once and not again at each dialog.
    if (!std::exchange(m_isLoaded, true) && zpluginconfig::isPluginConfiged(Addon))
        KPluginManager::getInstance()->load(Addon);
    return KPluginManager::getInstance()->getPluginInstanceObject(Addon);
}

bool KLearningProxy::tryAddTips(QWidget *widget, const QVariantMap &options)
{
    bool added = false;
    return tips()
        && QMetaObject::invokeMethod(tips(), "tryAddTips", Q_RETURN_ARG(bool, added), Q_ARG(QWidget *, widget), Q_ARG(KxTipsType, DialogTips), Q_ARG(QVariantMap, options))
        && added;
}

bool KLearningProxy::isKeyConfig(const QString &key)
{
    bool known = false;
    return !key.isEmpty() && tips() && QMetaObject::invokeMethod(tips(), "isKeyConfig", Q_RETURN_ARG(bool, known), Q_ARG(QString, key)) && known;
}

bool KLearningProxy::addDialogTips(QWidget *dialog, const QString &key)
{
    if (!tips())
        return false;
    auto *tabs = dialog->findChild<QTabWidget *>();
    return tabs ? addTabTips(dialog, tabs, key) : tryAddTips(dialog, { { "configKey", key }, { "tipsSource", "dialog" } });
}

bool KLearningProxy::addTabTips(QWidget *dialog, QTabWidget *tabs, const QString &key)
{
    auto *host = new QWidget(dialog);
    if (!dialog->layout() || !tryAddTips(host, { { "isTabWidget", true }, { "tipsSource", "dialog" } })) {
        // Without a layout, or when the add-on declines, the new widget must go, else it stays in
        // the dialog as an unplaced child.
        delete host;
        return false;
    }
    dialog->layout()->addWidget(host);
    // Pages need their keys before follow() first runs, since it reads them. The key "print" with
    // two pages gives print_0 and print_1.
    for (int i = 0; i < tabs->count(); ++i)
        setTabWidgetKey(tabs->widget(i), QStringLiteral("%1_%2").arg(key).arg(i));
    const auto follow = [=] { showTipsForTabWidget(tabs->currentWidget(), host); };
    QObject::connect(tabs, &QTabWidget::currentChanged, host, follow);
    follow();
    return true;
}

void KLearningProxy::setTabWidgetKey(QWidget *page, const QString &key)
{
    page->setProperty("tabWidgetKeyProperty", key);
}

bool KLearningProxy::showTipsForTabWidget(const QWidget *page, QWidget *tips)
{
    return showTipsForKey(page ? page->property("tabWidgetKeyProperty").toString() : QString(), tips);
}

bool KLearningProxy::showTipsForKey(const QString &key, QWidget *widget)
{
    const bool known = isKeyConfig(key);
    if (known)
        QMetaObject::invokeMethod(tips(), "setTipsKey", Q_ARG(QWidget *, widget), Q_ARG(QString, key));
    // An empty or unknown key hides the widget, so the tips of the page before do not stay in
    // sight.
    widget->setVisible(known);
    return known;
}
