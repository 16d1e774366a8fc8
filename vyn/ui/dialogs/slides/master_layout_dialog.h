#pragma once
#include "core/app/dialog/shell_dialog.h"

class QCheckBox;

/// Which of the five usual placeholders a slide master has. The object are the master's shapes.
class KxMasterViewLayoutDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxMasterViewLayoutDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    static constexpr int Count = 5;
    QCheckBox *m_boxes[Count];
};
