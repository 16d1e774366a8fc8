// Opens presentations from servers, by an address that people enter.
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/window/main_window.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/web_dav.h"
#include "vyn/application/presentation/presentation.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLineEdit>
#include <QPushButton>

namespace {

/// What was entered last, but for the password.
struct Entered {
    QString address, user;
};

class KxOpenFromServerDlg : public QDialog {
public:
    KxOpenFromServerDlg(QWidget *parent, const Entered &last)
        : QDialog(parent)
        , m_address(new QLineEdit(last.address))
        , m_user(new QLineEdit(last.user))
        , m_password(new QLineEdit)
    {
        // The class has no Q_OBJECT and so no translation context of its own; the context is named
        // here.
        const auto text = [](const char *words) { return QCoreApplication::translate("KxOpenFromServerDlg", words); };
        setWindowTitle(text("Open from Server"));
        m_address->setPlaceholderText(QStringLiteral("https://server/folder/presentation.pptx"));
        m_address->setMinimumWidth(360);
        m_password->setEchoMode(QLineEdit::Password);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Open | QDialogButtonBox::Cancel);
        auto *form = new QFormLayout(this);
        form->addRow(text("&Address:"), m_address);
        form->addRow(text("&User name:"), m_user);
        form->addRow(text("&Password:"), m_password);
        form->addRow(buttons);
        QPushButton *open = buttons->button(QDialogButtonBox::Open);
        // The host is captured once, from the address entered last. If that was "alpha" with user
        // "ann", changing it to "beta" clears "ann", but a name that somebody has typed counts as
        // modified and stays.
        const auto update = [this, open, host = address().host()] {
            // An address that ends in a folder has an empty file name, so Open stays disabled.
            open->setEnabled(!address().host().isEmpty() && !address().fileName().isEmpty());
            if (address().host() != host && !m_user->isModified())
                m_user->clear(); // another server needn't know who people are elsewhere
        };
        connect(m_address, &QLineEdit::textChanged, this, update);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        // Sets the button for the address that is already filled in, before any text changes.
        update();
    }
    // Spaces around a pasted address are cut off, and fromUserInput() copes with a missing scheme:
    // "server/a.pptx" has the host "server".
    QUrl address() const { return QUrl::fromUserInput(m_address->text().trimmed()); }
    ServerLogin login() const { return { m_user->text(), m_password->text() }; }

private:
    QLineEdit *m_address, *m_user, *m_password;
};

class KxOpenFromServerCommand : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void onTriggered() override
    {
        // Static, so the next dialog starts with these values; they last as long as the program
        // runs, and cancelling leaves them alone.
        static Entered last;
        KxOpenFromServerDlg dialog(KxApplication::currentMainWindow(), last);
        if (runModal(&dialog) != QDialog::Accepted)
            return;
        last = { dialog.address().toString(), dialog.login().user };
        auto *service = new KWebDAVService(KVApplication::getInstance()->presentations(), dialog.address(), dialog.login());
        // An empty text means success and shows nothing. The handlers below copy this lambda,
        // because they run after onTriggered() has returned.
        const auto tell = [](const QString &text) {
            if (!text.isEmpty())
                KVApplication::getInstance()->showMessageBox(text, BoxWarning);
        };
        connect(service, &KWebDAVService::opened, this, [tell](KVPresentation *, int, const QString &failure) { tell(failure); });
        connect(service, &KWebDAVService::uploaded, this, [tell](const QString &failure) {
            // An empty failure is passed on as it is, or the sentence in front would turn a
            // successful upload into a warning.
            tell(failure.isEmpty() ? failure : QCoreApplication::translate("KxOpenFromServerDlg", "Your changes are saved on this computer, but the server didn't take them.") + QLatin1Char('\n') + failure);
        });
        // Comes after both connections, so that even a failure reported at once is shown.
        service->open();
    }
};

const KCommandRegistration<KxOpenFromServerCommand, KxMainWindow> command(u"KxOpenFromServerCommand");

}
