#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/base/ptr.h"
#include "core/maths/math_settings.h"

class QComboBox;

/// Where the equations of the active presentation end their lines.
class KxVynEquationOptionsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxVynEquationOptionsDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    QComboBox *m_operatorBehaviorCombo;
    zbase::tv_stdptr<IKOMathSettings> m_settings;
};
