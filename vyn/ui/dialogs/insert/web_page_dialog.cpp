/*
 * Lets people open a web page in a browser within the dialog and takes its address and a picture
 * of what is in view. The address comes from the ChosenWebPage in userData() or from the field,
 * and load() checks it and starts the browser. Signals of the browser then report the end of
 * loading, which decides whether Insert is enabled, and new addresses. accept() writes address and
 * picture back into the same ChosenWebPage.
 */
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "core/app/view/web_view.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/application/gate/gate.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QDialogButtonBox>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

/// Shows the page as it will lie on the slide: people scroll to the part that they want.
class KxWebPageDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxWebPageDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_address(new QLineEdit(this))
        , m_state(new QLabel(tr("The page shows up here and is what the slide will show. In a show, a click brings it to life."), this))
        , m_page(new QWidget(this))
        , m_browser(KxWebViewContainer::create(m_page))
    {
        setWindowTitle(tr("Insert Web Page"));
        m_address->setPlaceholderText(QStringLiteral("https://"));
        m_page->setMinimumSize(px(800), px(450));
        auto *open = new QPushButton(tr("&Open"), this);
        auto *line = new QHBoxLayout;
        auto *label = new QLabel(tr("&Address"), this);
        label->setBuddy(m_address);
        line->addWidget(label);
        line->addWidget(m_address);
        line->addWidget(open);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
        m_insert = buttons->addButton(tr("&Insert"), QDialogButtonBox::AcceptRole);
        m_insert->setEnabled(false);
        auto *layout = new QVBoxLayout(this);
        layout->addLayout(line);
        layout->addWidget(m_page, 1);
        layout->addWidget(m_state);
        layout->addWidget(buttons);
        // Enter in the address field thus opens the page and doesn't insert it.
        open->setDefault(true);
        connect(open, &QPushButton::clicked, this, &KxWebPageDlg::load);
        connect(buttons, &QDialogButtonBox::accepted, this, &KxWebPageDlg::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        // The dialog still comes up without a browser, to say so. load() doesn't check m_browser
        // itself: Open is disabled here, and dialogUserdataChanged() returns early.
        if (!m_browser) {
            m_state->setText(tr("The browser can't be started."));
            open->setEnabled(false);
            return;
        }
        auto *whole = new QVBoxLayout(m_page);
        whole->setContentsMargins({});
        whole->addWidget(m_browser->getWebView());
        connect(m_browser, &KxWebViewContainer::loadFinished, this, [this](bool ok) {
            m_insert->setEnabled(ok);
            m_state->setText(ok ? tr("Scroll to what the slide should show.") : tr("This page can't be opened."));
        });
        // Follows redirects and clicked links, but leaves the field alone while people type in it.
        connect(m_browser, &KxWebViewContainer::addressChanged, this, [this](const QUrl &address) {
            if (!m_address->hasFocus())
                m_address->setText(address.toDisplayString());
        });
    }
    int dialogType() const override { return WebPageDialog; }
    HRESULT dialogUpdate() override { return userData() ? S_OK : E_FAIL; }
    // An address given beforehand is opened at once; an empty one leaves the dialog waiting for
    // input.
    void dialogUserdataChanged() override
    {
        const auto *begin = static_cast<const ChosenWebPage *>(userData());
        if (!begin || begin->address.isEmpty() || !m_browser)
            return;
        m_address->setText(begin->address.toDisplayString());
        load();
    }

    void accept() override
    {
        // An enabled Insert means that a page has loaded, and so that m_browser exists. Without
        // this check, accept() could take a picture of nothing.
        if (!m_insert->isEnabled())
            return;
        *static_cast<ChosenWebPage *>(userData()) = { m_browser->address(), m_browser->getWebView()->grab().toImage() };
        KxShellDialog::accept();
    }

private:
    void load()
    {
        const QUrl address = webPageOfLink(QStringLiteral("webpage://") + m_address->text().trimmed());
        // Off until loadFinished reports success, so that a page that is half loaded, or the one
        // before, can't be inserted under a new address.
        m_insert->setEnabled(false);
        m_state->setText(address.isEmpty() ? tr("Enter an address such as “https://example.org”.") : tr("Opening %1...").arg(address.host()));
        if (address.isEmpty())
            return;
        m_browser->distrust();
        // The gate is asked on behalf of people about this full address, and its pass goes along
        // with the request.
        m_browser->loadURL(address, NetworkPermit::forPasses({ Gate::ask(Asker::people(), Wish::OpenAddress, address.toString()) }));
    }

    QLineEdit *m_address;
    QLabel *m_state;
    // Must stay declared before m_browser, whose initialiser uses it as parent.
    QWidget *m_page;
    KxWebViewContainer *m_browser;
    QPushButton *m_insert;
};

}

IShellDialogInit *makeWebPageDialog(QWidget *parent)
{
    return new KxWebPageDlg(parent);
}

#include "web_page_dialog.moc"
