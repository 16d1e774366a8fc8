// A presentation with fonts that only this program has is about to be saved.
#include "core/app/application/application.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/runtime/product.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QApplication>
#include <QCheckBox>
#include <QDialogButtonBox>
#include <QLabel>
#include <QStyle>
#include <QVBoxLayout>

namespace {

// Yes ends as Accepted and No as Rejected; the dialog embeds nothing itself, but leaves that to
// whoever reads the result. objParam is expected to offer the settings.
class KxEmbedPrivateFontsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxEmbedPrivateFontsDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_remember(new QCheckBox(tr("Remember my choice, and don't prompt me again."), this))
    {
        setWindowTitle(zrt::product::name());
        setWndClassName(this, "KxEmbedPrivateFontsDlg");
        m_remember->setObjectName(QStringLiteral("cbRememberMe"));
        auto *sign = new QLabel(this);
        // The style's own size for message boxes, so that the sign matches theirs.
        const int side = style()->pixelMetric(QStyle::PM_MessageBoxIconSize);
        sign->setPixmap(KApplication::loadIcon(QStringLiteral("MessageWarning")).pixmap(side, side));
        auto *question = new QLabel(tr("The document contains cloud fonts. For the convenience of your readers, \nwe recommend that you "
                                       "saved these fonts in the document. Save cloud fonts in the document?"),
            this);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Yes | QDialogButtonBox::No, this);
        auto *message = new QHBoxLayout;
        message->addWidget(sign);
        message->addWidget(question, 1);
        auto *column = new QVBoxLayout(this);
        column->addLayout(message);
        column->addWidget(m_remember);
        column->addWidget(buttons);
        column->setSizeConstraint(QLayout::SetFixedSize);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    int dialogType() const override { return EmbedFontsDialog; }
    // QDialog's accept and reject both end in done, so the tick is looked at here once for Yes, No
    // and Escape alike.
    void done(int result) override
    {
        // If objParam offers no settings, the tick is dropped and the dialog closes as usual.
        const auto settings = zbase::queryInterface<IKSettings>(objParam());
        // Only a tick writes the setting; without one the old value stays. What gets stored is
        // that the question is not to come again, not whether the answer was Yes or No.
        if (settings && m_remember->isChecked())
            settings->SetValue(Setting::SaveEmbedFontsRemind, 0);
        KxShellDialog::done(result);
    }

private:
    QCheckBox *m_remember;
};

}

IShellDialogInit *makeEmbedFontsDialog(QWidget *parent)
{
    return new KxEmbedPrivateFontsDlg(parent);
}

#include "embed_fonts_dialog.moc"
