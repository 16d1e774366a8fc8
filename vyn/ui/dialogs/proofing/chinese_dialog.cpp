// In which letters Chinese text is to be written.
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/commands/text/language.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QRadioButton>
#include <QVBoxLayout>

namespace {

// Asks for the direction and manner of conversion and keeps both in the application's settings; it
// converts nothing itself. The constructor ticks nothing: dialogUpdate fills the controls from the
// settings, and accept writes them back. Cancel goes straight to QDialog::reject and leaves the
// settings alone.
class KxChineseConversionDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxChineseConversionDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_simplified(new QRadioButton(tr("Traditional Chinese to &Simplified Chinese"), this))
        , m_traditional(new QRadioButton(tr("Simplified Chinese to &Traditional Chinese"), this))
        , m_words(new QCheckBox(tr("Convert whole &words, not single characters"), this))
    {
        setWindowTitle(tr("Chinese Conversion"));
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
        auto *column = new QVBoxLayout(this);
        // The type of the list is spelled out because the pointers differ in type and none could
        // be deduced. Their order is the order from top to bottom.
        for (QWidget *widget : std::initializer_list<QWidget *> { m_simplified, m_traditional, m_words, buttons })
            column->addWidget(widget);
        // The dialog takes the size its layout asks for, and people can't resize it.
        column->setSizeConstraint(QLayout::SetFixedSize);
        connect(buttons, &QDialogButtonBox::accepted, this, &KxChineseConversionDlg::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    }
    int dialogType() const override { return ChineseDialog; }
    HRESULT dialogUpdate() override
    {
        // A direction other than 0 means towards Traditional Chinese, which matches what accept
        // stores.
        IKSettings *settings = KVApplication::getInstance()->settings();
        (settings->number(Setting::TCSCConvertDirection) ? m_traditional : m_simplified)->setChecked(true);
        m_words->setChecked(settings->number(Setting::TCSCConvertTransMode));
        return S_OK;
    }
    void accept() override
    {
        IKSettings *settings = KVApplication::getInstance()->settings();
        // One button is enough to tell the direction, as radio buttons with the same parent
        // exclude each other. Both values are stored before the base class closes the dialog.
        settings->SetValue(Setting::TCSCConvertDirection, m_traditional->isChecked());
        settings->SetValue(Setting::TCSCConvertTransMode, m_words->isChecked());
        KxShellDialog::accept();
    }

private:
    QRadioButton *m_simplified, *m_traditional;
    QCheckBox *m_words;
};

}

IShellDialogInit *makeChineseDialog(QWidget *parent)
{
    return new KxChineseConversionDlg(parent);
}

#include "chinese_dialog.moc"
