/*
 * Asks for rows and columns and hands them to a limit helper, which arrives as user data and has
 * the last word. The same dialog serves new tables and split cells, which differ in id, title and
 * the number of rows it starts with. OK checks the rows, then the columns, then offers both to the
 * helper, and the dialog closes only when all three agree.
 */
#include "vyn/ui/dialogs/tables/table_size_dialog.h"

#include "core/app/dialog/message_box.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/tables/model/cell_count_limits.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QSpinBox>

KxTableSizeDlg::KxTableSizeDlg(int id, const QString &title, int rows, QWidget *parent)
    : KxShellDialog(parent)
    , m_id(id)
    , m_rows(new QSpinBox(this))
    , m_columns(new QSpinBox(this))
{
    setWindowTitle(title);
    setWndClassName(this, "KxTableSizeDlg");
    auto *form = new QFormLayout(this);
    form->addRow(tr("Number of &rows:"), m_rows);
    form->addRow(tr("Number of &columns:"), m_columns);
    for (QSpinBox *box : { m_rows, m_columns })
        box->setRange(1, INT_MAX); // too many are answered with the limit
    m_rows->setValue(rows);
    m_columns->setValue(2);
    // Selected, so that the first digit typed replaces the number.
    m_rows->selectAll();
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    form->addRow(buttons);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxTableSizeDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

KVynDlgCellCountLimitHelper *KxTableSizeDlg::limits() const
{
    return static_cast<KVynDlgCellCountLimitHelper *>(userData());
}

bool KxTableSizeDlg::validateCellCount(QSpinBox *box, unsigned least, unsigned most)
{
    // The range of the box starts at 1, so the cast never meets a negative number.
    const auto value = unsigned(box->value());
    if (value >= least && value <= most)
        return true;
    KVApplication::getInstance()->showMessageBox(withNames(NamedText("The number must be between %1 and %2.").text(), {}, { QString::number(least), QString::number(most) }), BoxWarning);
    // The refused number stays in the box, selected, to be typed over.
    box->setFocus();
    box->selectAll();
    return false;
}

void KxTableSizeDlg::accept()
{
    // The first failure ends the chain, so there is one message at a time, and the helper gets
    // only numbers within its limits.
    if (validateCellCount(m_rows, limits()->getMinRow(), limits()->getMaxRow())
        && validateCellCount(m_columns, limits()->getMinCol(), limits()->getMaxCol())
        && limits()->updateUserValue(unsigned(m_rows->value()), unsigned(m_columns->value())))
        KxShellDialog::accept();
}

IShellDialogInit *makeInsertTableDialog(QWidget *parent)
{
    return new KxTableSizeDlg(tables::InsertTableDialog, KxTableSizeDlg::tr("Insert Table"), 2, parent);
}

IShellDialogInit *makeSplitCellsDialog(QWidget *parent)
{
    return new KxTableSizeDlg(tables::SplitCellsDialog, KxTableSizeDlg::tr("Split Cells"), 1, parent);
}
