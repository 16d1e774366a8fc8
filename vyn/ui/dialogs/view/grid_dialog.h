#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/presentation/presentation.h"

class KComboBox;
class QCheckBox;

/// The grid of a presentation, which is the object, and what is shown and snapped to while shapes are moved.
class KxGridAndGuidsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxGridAndGuidsDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    /// Stays open, with the nearest value that can be, when the spacing can't.
    void accept() override;

private:
    QString textOf(double centimetres) const;

    zbase::tv_stdptr<KVPresentation> m_presentation;
    KComboBox *m_spacing;
    QCheckBox *m_snap, *m_grid, *m_guides, *m_smartGuides, *m_follow;
    double m_shown = 0; ///< centimetres
};
