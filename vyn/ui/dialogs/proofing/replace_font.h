#pragma once
#include "core/app/dialog/shell_dialog.h"

class KComboBox;
class KVPresentation;
class QPushButton;

/// Puts one font in the place of another in the whole active presentation, as often as the user likes.
class KxReplaceFontDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 32809;

    explicit KxReplaceFontDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    HRESULT dialogUpdate() override;

private:
    void replace();
    void updateButton();

    KVPresentation *m_presentation = nullptr;
    KComboBox *m_from, *m_to;
    QPushButton *m_replace;
};
