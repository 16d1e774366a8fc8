#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/text/list_format.h"

class KColorCombobox;
class KComboBox;
class KDoubleSpinBoxBase;
class QLabel;
class QSpinBox;

/// What stands before paragraphs: any character or number, its size and colour. The object answers IKTextRange; without
/// one the selected text is meant. User data: the kind of list to begin with, else that of the text.
class KxBulletsNumberingDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 0x8019;

    explicit KxBulletsNumberingDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    void showType();
    TxListFormat format() const;

    KComboBox *m_type, *m_character, *m_style;
    QLabel *m_characterLabel, *m_styleLabel, *m_firstLabel;
    QSpinBox *m_first;
    KDoubleSpinBoxBase *m_size;
    KColorCombobox *m_color;
    TxListFormat m_shown;
    bool m_colorChosen = false;
};
