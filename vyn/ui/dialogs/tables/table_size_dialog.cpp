// Asks for numbers of rows and columns: of a new table, or of the parts of a cell.
#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/tables/tables.h"
#include "vyn/ui/registration.h"

#include <QApplication>
#include <QDialogButtonBox>
#include <QFormLayout>
#include <QSpinBox>

namespace {

class KxTableSizeDlg : public KxStyleDialog {
public:
    KxTableSizeDlg(QWidget *parent, const QString &title, const QSize &most)
        : KxStyleDialog(parent)
        , m_columns(number(most.width()))
        , m_rows(number(most.height()))
    {
        setWindowTitle(title);
        setWndClassName(this, "KxTableSizeDlg");
        auto *form = new QFormLayout(this);
        form->addRow(QCoreApplication::translate("Tables", "Number of &columns:"), m_columns);
        form->addRow(QCoreApplication::translate("Tables", "Number of &rows:"), m_rows);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
        form->addRow(buttons);
        connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        m_columns->selectAll();
    }
    QSize size() const { return { m_columns->value(), m_rows->value() }; }

private:
    QSpinBox *number(int most)
    {
        auto *box = new QSpinBox(this);
        box->setRange(1, qMax(1, most));
        box->setValue(qMin(2, most));
        return box;
    }
    QSpinBox *m_columns, *m_rows;
};

}

void registerTableSizeDialog()
{
    tables::setSizeAsker([](const QString &title, const QSize &most) {
        KxTableSizeDlg dialog(QApplication::activeWindow(), title, most);
        return runModal(&dialog) == QDialog::Accepted ? dialog.size() : QSize();
    });
}
