#pragma once
#include "core/app/dialog/shell_dialog.h"

class KComboBox;
class KDoubleSpinBoxBase;

/// Space between lines, before and after paragraphs, each in lines or points. The object answers IKTextRange; without one
/// the selected text is meant. Empty fields differ, and stay as they are.
class KxLineSpaceDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxLineSpaceDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    enum Unit { Lines, Points };
    struct Space {
        double amount = -1; ///< below 0: they differ
        int unit = Lines;
        bool operator!=(const Space &o) const { return amount != o.amount || unit != o.unit; }
    };
    struct Field {
        KDoubleSpinBoxBase *amount;
        KComboBox *unit;
        Space shown, now;
    };
    Field makeField(class QVBoxLayout *column, const QString &title, int index);
    void show(Field &field, const Space &space);

    double m_line = 0; ///< its height in points
    bool m_showing = false;
    Field m_fields[3];
};
