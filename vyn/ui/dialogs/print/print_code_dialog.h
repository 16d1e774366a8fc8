#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/output/print_code.h"

class QLineEdit;
class QSpinBox;

/// What the code on printed pages will tell of them. userData: the SyWatermarkInfo, which it changes.
class KxPrintCodeDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxPrintCodeDlg(QWidget *parent);
    int dialogType() const override { return PrintCodeDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    QVector<QPair<QLineEdit *, QString SyWatermarkInfo::*>> m_lines;
    QSpinBox *m_number;
};
