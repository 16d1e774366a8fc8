#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/ui/galleries/design/design_gallery.h"

/// Asks which of the designs in use, or a blank one, which slides get. userData: DesignChoice.
class KxInvolvedTemplateDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxInvolvedTemplateDlg(QWidget *parent);
    int dialogType() const override;
    HRESULT dialogUpdate() override;

private:
    KxVynDesignModel m_designs;
};
