#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/text/text_target.h"

class KComboBox;
class KFontComboBoxEx;
class QPlainTextEdit;
class QToolButton;

/// The selected text, or all text of the shape around the caret, with its font.
class KxEditWordArtTextDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxEditWordArtTextDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    struct Fields {
        QString text, family;
        double size;
        bool bold, italic;
    };
    TextTarget texts() const;
    Fields fields() const;

    QPlainTextEdit *m_text;
    KFontComboBoxEx *m_font;
    KComboBox *m_size;
    QToolButton *m_bold, *m_italic;
    Fields m_shown {};
};
