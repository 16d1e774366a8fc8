/*
 * Edits the texts and the number of a SyWatermarkInfo through a table that pairs a line edit with
 * a pointer to the member it shows. The constructor builds the table, dialogUpdate() copies the
 * record into the widgets, and accept() copies them back, so both directions walk the same list.
 * The record is reached through userData() and stays as it was on Cancel.
 */
#include "vyn/ui/dialogs/print/print_code_dialog.h"

#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLineEdit>

KxPrintCodeDlg::KxPrintCodeDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_number(new KxHexSpinBox)
{
    setWindowTitle(tr("Print Code"));
    setWndClassName(this, "KxPrintCodeDlg");
    auto *form = new QFormLayout(this);
    // QT_TR_NOOP only marks a title for translation; tr() looks it up in the loop below, when the
    // row is made.
    const std::pair<const char *, QString SyWatermarkInfo::*> lines[] = { { QT_TR_NOOP("&Operation:"), &SyWatermarkInfo::operation },
        { QT_TR_NOOP("&Secrecy:"), &SyWatermarkInfo::secret }, { QT_TR_NOOP("S&cope:"), &SyWatermarkInfo::scope },
        { QT_TR_NOOP("&Distributing unit:"), &SyWatermarkInfo::distributionUnit }, { QT_TR_NOOP("&Receiving unit:"), &SyWatermarkInfo::receiveUnit },
        { QT_TR_NOOP("&People:"), &SyWatermarkInfo::people }, { QT_TR_NOOP("R&emark:"), &SyWatermarkInfo::remark },
        { QT_TR_NOOP("&Further remark:"), &SyWatermarkInfo::secondRemark } };
    for (const auto &[title, field] : lines) {
        auto *line = new QLineEdit;
        line->setMinimumWidth(px(280));
        form->addRow(tr(title), line);
        m_lines.append({ line, field });
    }
    // The spin box clamps to this range: a record with number 0 shows 1, and OK then writes 1
    // back.
    m_number->setRange(1, 999999);
    form->addRow(tr("&Number:"), m_number);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    form->addRow(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxPrintCodeDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

HRESULT KxPrintCodeDlg::dialogUpdate()
{
    const auto *info = static_cast<const SyWatermarkInfo *>(userData());
    if (!info)
        return E_INVALIDARG;
    for (const auto &[line, field] : qAsConst(m_lines))
        line->setText(info->*field);
    m_number->setValue(info->number);
    return S_OK;
}

void KxPrintCodeDlg::accept()
{
    auto *info = static_cast<SyWatermarkInfo *>(userData());
    for (const auto &[line, field] : qAsConst(m_lines))
        info->*field = line->text();
    info->number = m_number->value();
    KxShellDialog::accept();
}
