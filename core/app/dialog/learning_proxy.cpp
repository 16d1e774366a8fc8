#include "core/app/dialog/learning_proxy.h"

#include "core/runtime/services.h"

#include <QWidget>

static const QString Addon = QStringLiteral("zlearningtips");

KLearningProxy *KLearningProxy::instance()
{
    static KLearningProxy proxy;
    return &proxy;
}

QObject *KLearningProxy::tips()
{
    if (!std::exchange(m_isLoaded, true) && zpluginconfig::isPluginConfiged(Addon))
        KPluginManager::getInstance()->load(Addon);
    return KPluginManager::getInstance()->getPluginInstanceObject(Addon);
}

bool KLearningProxy::addDialogTips(QWidget *dialog, const QString &key)
{
    bool added = false;
    const QVariantMap options { { "configKey", key }, { "tipsSource", "dialog" } };
    return tips() && QMetaObject::invokeMethod(tips(), "tryAddTips", Q_RETURN_ARG(bool, added), Q_ARG(QWidget *, dialog), Q_ARG(QVariantMap, options)) && added;
}
