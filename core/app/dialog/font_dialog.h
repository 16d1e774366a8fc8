#pragma once
#include "core/app/dialog/shell_dialog.h"

#include <QVector>

class KColorCombobox;
class KComboBox;
class KDoubleSpinBoxBase;
class KFontComboBoxEx;
class QCheckBox;

/// All formats of characters. Fields that differ stay empty, and only what the user changed is written. The object
/// answers IKTextRange; without one the selected text is meant.
class KxFontDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 0x5055;

    explicit KxFontDlg(QWidget *parent = nullptr);
    int dialogType() const override { return Id; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    /// Mixed values are -1.
    struct Fields {
        QString latin, asian;
        int style = -1; ///< bit 0: bold, bit 1: italic
        double size = -1; ///< points
        int underline = -1;
        double offset = -1000; ///< per cent; -1000: mixed
        double spacing = -1000; ///< points; likewise
        QVector<int> effects; ///< by the list of effects
    };
    Fields fields() const;
    void show(const Fields &fields);

    KFontComboBoxEx *m_latin, *m_asian;
    KComboBox *m_style, *m_size, *m_underline;
    KColorCombobox *m_color;
    KDoubleSpinBoxBase *m_offset, *m_spacing;
    QVector<QCheckBox *> m_effects;
    Fields m_shown;
    bool m_colorChosen = false;
};
