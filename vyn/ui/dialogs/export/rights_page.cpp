/*
 * Runs a modal dialog round a web page and trades JSON with it: the page fetches the present
 * rights through one method and hands back the user's answer through the other. Both methods
 * capture locals by reference, which holds because exec() does not return before the dialog is
 * closed.
 */
#include "vyn/ui/dialogs/export/rights_page.h"

#include "core/app/application/application.h"
#include "core/app/view/web_view.h"
#include "vyn/application/services/document_rights.h"

#include <QCoreApplication>
#include <QDialog>
#include <QJsonDocument>
#include <QVBoxLayout>

bool editDocumentRights(QWidget *parent, QJsonValue &rights)
{
    const auto text = [](const char *source) { return QCoreApplication::translate("KxExportPDFDlg", source); };
    const QString service = QStringLiteral("documentRights");
    QDialog dialog(parent);
    dialog.setWindowTitle(text(QT_TRANSLATE_NOOP("KxExportPDFDlg", "Document Permission")));
    KxWebViewContainer *page = KxWebViewContainer::create(&dialog);
    if (!page) {
        KxApplication::messageBox(text(QT_TRANSLATE_NOOP("KxExportPDFDlg", "Permissions are set in the browser module, which is not installed.")));
        return false;
    }
    auto *layout = new QVBoxLayout(&dialog);
    layout->addWidget(page->getWebView());
    // The methods and the address are given the same permit.
    const NetworkPermit permit = NetworkPermit::forService(service);
    page->setMethods(permit,
        { { "getDocumentRights", [&](const QJsonObject &) { return QJsonDocument::fromJson(document_rights::requestFor(rights)).object(); } },
            { "setDocumentRights", [&](const QJsonObject &answer) {
                 // An answer that takeAnswer() refuses leaves the dialog open, so the function
                 // returns true only after one was taken.
                 if (document_rights::takeAnswer(QJsonDocument(answer).toJson(), rights))
                     dialog.accept();
                 return QJsonValue();
             } } });
    page->loadURL(KDomainMgr::getInstance()->getDomainUrl(service), permit);
    dialog.resize(800, 600);
    return dialog.exec() == QDialog::Accepted;
}
