#pragma once
#include "core/app/dialog/shell_dialog.h"

#include <array>

class KDoubleSpinBoxBase;
class KUnitCtrl;
class KComboBox;
class QVBoxLayout;

/// Alignment, indents and spacing of paragraphs. The object answers IKTextRange; without one the selected shapes' text
/// is meant. Fields that differ stay empty and change nothing.
class KxParagraphDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 0x8034;

    explicit KxParagraphDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    HRESULT dialogUpdate() override;
    void accept() override;

protected:
    void initTypographyButton();
    virtual void openTypographyDialog() { }

private:
    enum Special { NoSpecial, FirstLine, Hanging };
    enum LineRule { SingleSpacing, OneAndHalf, DoubleSpacing, Exactly, Multiple };
    /// Amounts below 0 stand for empty fields.
    struct Fields {
        int alignment, rule;
        std::array<double, 3> indents; ///< left, kind of first line, its amount
        double before, after, at;
    };
    Fields fields() const;
    void showRule(int rule);

    // The keys go through them in the order in which they are made.
    KComboBox *m_alignment;
    KUnitCtrl *m_left;
    KComboBox *m_special;
    KUnitCtrl *m_by;
    KDoubleSpinBoxBase *m_before, *m_after;
    KComboBox *m_rule;
    KDoubleSpinBoxBase *m_at;
    QVBoxLayout *m_column;
    QWidget *m_buttons;
    Fields m_shown {};
};
