/*
 * Decides whether an entry of the assistant is shown, and opens its box after a sign-in where an
 * account service is there and nobody is signed in. The helper keeps the request during the
 * sign-in and loads the add-on only when the box is about to open. Add-ons are reached by name
 * through Qt's meta-object calls.
 */
#include "vyn/ui/online/assistant/assistant.h"

#include "core/base/module_loader.h"
#include "core/runtime/downloads.h"
#include "core/runtime/services.h"
#include "vyn/application/services/account.h"

using zacctoutsdk::KAccountSdkProxy;

static const QString Addon = QStringLiteral("zvyncopilot");

bool isAssistantEntryVisible(const QString &entry)
{
    if (KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("assistant")).isEmpty() || (!zpluginconfig::isPluginConfiged(Addon) && !zbase::moduleExists(Addon)))
        return false;
    // Who knows what services offer may say that they draw nothing.
    const QObject *offers = KPluginManager::getInstance()->getPluginInstanceObject(QStringLiteral("ztessaljscore"));
    if (offers && entry == QLatin1String("vyn_insertToolsTxtToPic_visible") && !offers->property("feature_list").toString().contains(QLatin1String("insertToolsTxtToPic")))
        return false;
    QObject *chooser = KPluginManager::getInstance()->getPluginInstanceObject(QStringLiteral("zcopilotentrylite"));
    // Stays true when there is no chooser or the call fails, so from here on only a chooser's
    // answer hides the entry.
    bool visible = true;
    if (chooser)
        QMetaObject::invokeMethod(chooser, "getEntryVisible", Qt::DirectConnection, Q_RETURN_ARG(bool, visible), Q_ARG(QString, entry));
    return visible;
}

void KxVynAigcEntryHelper::showAigcBox(const QVariantMap &request)
{
    m_request = request;
    KAccountSdkProxy *account = KAccountSdkProxy::instance();
    if (!account || account->isLoggedIn()) {
        doShowAigcBox();
        return;
    }
    // Connected before login(), so that a sign-in which ends within that call is noticed. Changes
    // that leave nobody signed in keep it waiting.
    connect(account, &KAccountSdkProxy::currentAccountChanged, this, [this, account] {
        if (account->isLoggedIn()) {
            // Later account changes must not open the box again.
            account->disconnect(this);
            doShowAigcBox();
        }
    }, Qt::UniqueConnection);
    account->login();
}

void KxVynAigcEntryHelper::doShowAigcBox()
{
    KPluginManager *addons = KPluginManager::getInstance();
    if (!addons->load(Addon))
        return;
    // Queued: this returns before the box opens, and the call holds its own copy of the request,
    // so the helper may be gone by then.
    if (QObject *boxes = addons->getPluginInstanceObject(QStringLiteral("KxVynAigcBoxManagerHelper")))
        QMetaObject::invokeMethod(boxes, "showVynAigcBox", Qt::QueuedConnection, Q_ARG(QVariantMap, m_request));
}
