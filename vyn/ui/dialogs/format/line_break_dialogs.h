#pragma once
#include "core/app/dialog/paragraph_dialog.h"

class QCheckBox;
class QLabel;
class QLineEdit;
class QRadioButton;

/// Which characters may not begin or end lines of the presentation in front.
class KxTypograpgyDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxTypograpgyDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    void showRule();
    QRadioButton *m_standard, *m_custom;
    QLineEdit *m_notFirst, *m_notLast;
    QLabel *m_language;
};

/// How lines of the selected paragraphs end.
class KxAsianLineBreakDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxAsianLineBreakDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    std::vector<std::pair<uint32_t, QCheckBox *>> m_boxes; ///< by property of the paragraph
};

/// Leads on to the two above.
class KxVynParagraphDlg : public KxParagraphDlg {
    Q_OBJECT
public:
    explicit KxVynParagraphDlg(QWidget *parent = nullptr)
        : KxParagraphDlg(parent)
    {
        initTypographyButton();
    }

protected:
    void openTypographyDialog() override;
};
