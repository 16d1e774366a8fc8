/*
 * Shows what the current user may do with a protected presentation, and until when. dialogUpdate
 * asks the permission service of the presentation for the rights and builds the whole dialog from
 * the answer. From there two links lead on: one opens a mail to ask for more rights, the other
 * changes the user. Both close the dialog before they go on. A change of user then closes the
 * presentation and opens its file again.
 */
#include "vyn/ui/dialogs/document/permission_dialog.h"

#include "core/app/widgets/buttons.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/file_dialogs.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QTimer>
#include <QUrl>
#include <QVBoxLayout>

KxVynPermissionInformationDlg::KxVynPermissionInformationDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("My Permission"));
    setWndClassName(this, "KxVynPermissionInformationDlg");
}

int KxVynPermissionInformationDlg::dialogType() const
{
    return PermissionInformationDialog;
}

HRESULT KxVynPermissionInformationDlg::dialogUpdate()
{
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    // The layout is built once: a call that finds the service already held fails rather than build
    // a second one.
    if (!m_presentation || m_information)
        return E_FAIL;
    m_information = m_presentation->service<IKPermissionInformation>();
    if (!m_information)
        return E_FAIL;
    QDateTime expiry;
    // An expiry that stays invalid is shown below as "Unrestricted".
    const unsigned rights = grantedRights(m_information.get(), &expiry);
    const auto link = [this](const QString &text, void (KxVynPermissionInformationDlg::*run)()) {
        auto *label = new KxLinkLabel(this);
        label->initText(text);
        connect(label, &KxLinkLabel::clicked, this, run);
        return label;
    };

    auto *column = new QVBoxLayout(this);
    column->addWidget(new QLabel(tr("You are currently authenticated to view this document as:")));
    auto *user = new QHBoxLayout;
    user->addWidget(new QLabel(m_information->userName()), 1);
    user->addWidget(link(tr("Change user..."), &KxVynPermissionInformationDlg::changeUser));
    column->addLayout(user);
    auto *group = new QGroupBox;
    auto *list = new QVBoxLayout(group);
    list->addWidget(new QLabel(tr("You have the following permissions:")));
    using E = PermissionEntry;
    const std::tuple<unsigned, const char *, QString> boxes[] = { { E::View, "viewCheckBox", tr("View") }, { E::Edit, "editCheckBox", tr("Edit") },
        { E::Copy, "copyCheckBox", tr("Copy") }, { E::Print, "printCheckBox", tr("Print") }, { E::Save, "saveCheckBox", tr("Save") },
        { E::Export, "exportCheckBox", tr("Export") }, { E::RunPrograms, "programCheckBox", tr("Access the document programmatically") },
        { E::FullControl, "fullControlCheckBox", tr("Full Control") } };
    for (const auto &[right, name, text] : boxes) {
        auto *box = new QCheckBox(text);
        box->setObjectName(QLatin1String(name));
        // The boxes only report the rights and are disabled, so nothing is read back from them.
        box->setChecked(rights & right);
        box->setEnabled(false);
        list->addWidget(box);
    }
    list->addWidget(new QLabel(tr("Permission expires on:")));
    list->addWidget(new QLabel(expiry.isValid() ? expiry.toString(QStringLiteral("yyyy-MM-dd")) : tr("Unrestricted")));
    column->addWidget(group);
    auto *last = new QHBoxLayout;
    // Full control alone doesn't hide the request link. It goes away for an author with full
    // control, or when there is no address to write to.
    const bool hasAll = rights & E::FullControl && m_information->isAuthor();
    if (!hasAll && !m_information->requestAddress().isEmpty())
        last->addWidget(link(tr("Request additional permissions..."), &KxVynPermissionInformationDlg::requestPermission));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxVynPermissionInformationDlg::accept);
    last->addWidget(buttons, 1);
    column->addLayout(last);
    return S_OK;
}

void KxVynPermissionInformationDlg::requestPermission()
{
    // The scheme is put in front only where it is missing, so an address stored with "mailto:"
    // doesn't get it twice.
    const QString scheme = QStringLiteral("mailto:"), address = m_information->requestAddress();
    accept();
    Gate::open(Asker::of(m_presentation), address.startsWith(scheme) ? address : scheme + address, parentWidget());
}

void KxVynPermissionInformationDlg::changeUser()
{
    accept();
    // The lambda below holds this pointer by value and captures nothing of the dialog, so it can
    // run after the dialog is gone.
    const zbase::tv_stdptr<KVPresentation> presentation(m_presentation);
    if (m_information->changeUser(parentWidget()) != S_OK || !presentation->hasFile())
        return;
    // No document closes below a dialog.
    QTimer::singleShot(0, qApp, [presentation] {
        // Path and read-only state are taken before Close, as both are needed to open the file
        // again. If Close gives anything but S_OK, nothing is opened.
        const QString path = presentation->fullPath();
        VynOpenArgs args;
        args.readOnly = presentation->IsReadOnly();
        if (presentation->Close(VARIANT_TRUE) == S_OK)
            KVApplication::getInstance()->presentations()->startOpening(path, args);
    });
}
