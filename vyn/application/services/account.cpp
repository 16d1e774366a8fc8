/*
 * Signs people in through a web page and keeps the resulting cookies in memory. login() shows the
 * page in a dialog, and accepting it copies the cookies and emits currentAccountChanged().
 * Requests get them through cookiesFor(), which gives nothing for a URL that the account permit
 * doesn't allow.
 */
#include "vyn/application/services/account.h"

#include "core/app/application/application.h"
#include "core/app/view/web_view.h"
#include "core/app/window/main_window.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <QVBoxLayout>

namespace zacctoutsdk {

QUrl KAccountSdkProxy::address()
{
    return KDomainMgr::getInstance()->getDomainUrl(QStringLiteral("account"));
}

KAccountSdkProxy *KAccountSdkProxy::instance()
{
    // Created once and kept, so cookies survive a time in which the address is empty and this
    // returns null.
    static auto *account = new KAccountSdkProxy;
    return address().isEmpty() ? nullptr : account;
}

QByteArray KAccountSdkProxy::cookiesFor(const QUrl &url) const
{
    return NetworkPermit::forService(QStringLiteral("account")).allows(url) ? m_cookies : QByteArray();
}

void KAccountSdkProxy::login()
{
    auto *dialog = new QDialog(KxApplication::currentMainWindow());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    dialog->setWindowTitle(tr("Sign In at %1").arg(address().host()));
    KxWebViewContainer *page = KxWebViewContainer::create(dialog);
    if (!page) {
        // The dialog was never shown, so no closing would delete it.
        delete dialog;
        KxApplication::messageBox(tr("Signing in needs the browser module, which is not installed."));
        return;
    }
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel);
    buttons->addButton(tr("I Have &Signed In"), QDialogButtonBox::AcceptRole);
    auto *layout = new QVBoxLayout(dialog);
    layout->addWidget(page->getWebView());
    layout->addWidget(buttons);
    connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
    connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
    // Cancelling doesn't come here, and cookies from an earlier sign-in stay as they were.
    connect(dialog, &QDialog::accepted, this, [this, page] {
        m_cookies = page->cookies(address());
        Q_EMIT currentAccountChanged();
    });
    dialog->resize(800, 600);
    page->loadURL(address(), NetworkPermit::forService(QStringLiteral("account")));
    dialog->show();
}

}
