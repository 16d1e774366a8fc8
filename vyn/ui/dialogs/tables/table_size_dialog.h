#pragma once
#include "core/app/dialog/shell_dialog.h"

class KVynDlgCellCountLimitHelper;
class QSpinBox;

/// Asks for numbers of rows and columns: of a new table, or of the parts of a cell. The user data says how many there may
/// be, and takes the answer.
class KxTableSizeDlg : public KxShellDialog {
    Q_OBJECT
public:
    KxTableSizeDlg(int id, const QString &title, int rows, QWidget *parent);
    int dialogType() const override { return m_id; }
    HRESULT dialogUpdate() override { return userData() ? S_OK : E_FAIL; }
    void accept() override;

private:
    KVynDlgCellCountLimitHelper *limits() const;
    bool validateCellCount(QSpinBox *box, unsigned least, unsigned most);

    const int m_id;
    QSpinBox *m_rows, *m_columns;
};

IShellDialogInit *makeInsertTableDialog(QWidget *parent);
IShellDialogInit *makeSplitCellsDialog(QWidget *parent);
