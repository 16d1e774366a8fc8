/*
 * Lists dates by creating a date field for each format number and asking it for its text in the
 * wanted language, so a row in the list is also the format number. In the dialog, a change of
 * language refills the list of formats. On OK the choice goes either into the caller's user data
 * or, without any, into a text range as a new date.
 */
#include "vyn/ui/dialogs/insert/date_time_dialog.h"

#include "core/base/ptr.h"
#include "core/runtime/dirs.h"
#include "core/text/field.h"
#include "core/text/text_range.h"
#include "vyn/commands/review/spelling.h"

#include <QCheckBox>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QGridLayout>
#include <QLabel>
#include <QListWidget>

namespace {

constexpr int kLanguages[] = { 0x409, 0x407, 0x40C, 0xC0A, 0x410, 0x416, 0x413, 0x415, 0x419, 0x41F, 0x804, 0x404, 0x411, 0x412, 0x42A, 0x41E, 0x401, 0x40D, 0x429 };

}

QStringList datesIn(int language)
{
    QStringList dates;
    for (int i = 0; i < KRtfDateTimeFilter::FormatCount; ++i) {
        zbase::tv_stdptr<KPlaceholderFilter> field;
        _TxCreateDateTime(i, true, field.put());
        dates.append(static_cast<KRtfDateTimeFilter *>(field.get())->textIn(language));
    }
    return dates;
}

void fillWithLanguages(QComboBox *box, int language)
{
    box->clear();
    for (const int known : kLanguages)
        box->addItem(textLanguageName(known), known);
    // A date that people only look at keeps its language.
    if (box->findData(language) < 0)
        box->addItem(textLanguageName(language), language);
    // The search can't fail here, as a missing language was added just above.
    box->setCurrentIndex(box->findData(language));
}

KxDateAndTimeDlg::KxDateAndTimeDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_formats(new QListWidget)
    , m_language(new QComboBox)
    , m_updates(new QCheckBox(tr("&Update automatically")))
{
    setWindowTitle(tr("Date and Time"));
    setWndClassName(this, "KxDateAndTimeDlg");
    auto *formats = new QLabel(tr("&Available formats:"));
    auto *language = new QLabel(tr("&Language(Country/Area):"));
    formats->setBuddy(m_formats);
    language->setBuddy(m_language);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    auto *grid = new QGridLayout(this);
    grid->addWidget(formats, 0, 0);
    grid->addWidget(m_formats, 1, 0, 3, 1);
    grid->addWidget(language, 0, 1);
    grid->addWidget(m_language, 1, 1);
    grid->addWidget(m_updates, 3, 1, Qt::AlignBottom);
    grid->addWidget(buttons, 4, 0, 1, 2);
    grid->setRowStretch(2, 1);
    connect(m_language, QOverload<int>::of(&QComboBox::currentIndexChanged), this, &KxDateAndTimeDlg::fillFormats);
    connect(m_formats, &QListWidget::itemDoubleClicked, this, &KxDateAndTimeDlg::accept);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxDateAndTimeDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &KxDateAndTimeDlg::reject);
    // Has to come after the connections: filling the language box changes its current index, and
    // that signal is what first fills the list of formats.
    fillWithLanguages(m_language, _zav_GetCurrentLanguage());
}

void KxDateAndTimeDlg::dialogUserdataChanged()
{
    // Without a choice, or with a language of 0 or less, the language set by the constructor
    // stays.
    if (const auto *choice = static_cast<DateTimeChoice *>(userData()); choice && choice->language > 0)
        fillWithLanguages(m_language, choice->language);
}

void KxDateAndTimeDlg::fillFormats()
{
    // The row is kept over the refill so that the same format stays chosen in the new language.
    // Before the first fill it is -1, which becomes 0.
    const int row = std::max(m_formats->currentRow(), 0);
    m_formats->clear();
    m_formats->addItems(datesIn(m_language->currentData().toInt()));
    m_formats->setCurrentRow(row);
}

void KxDateAndTimeDlg::accept()
{
    const DateTimeChoice chosen { m_formats->currentRow(), m_language->currentData().toInt(), m_updates->isChecked() };
    // User data wins over the object: a caller that passed a DateTimeChoice gets it filled and
    // nothing is inserted here. With neither, the dialog just closes.
    if (auto *choice = static_cast<DateTimeChoice *>(userData()))
        *choice = chosen;
    else if (const auto text = zbase::queryInterface<IKTextRange>(objParam()))
        insertDateTime(text.get(), chosen);
    KxShellDialog::accept();
}
