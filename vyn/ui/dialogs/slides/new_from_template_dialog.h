#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/ui/galleries/design/design_gallery.h"

class QCheckBox;

/// Asks which template a new presentation begins with: one of the program's, of the user's, or any file. userData: QString.
class KxNewFromTemplateDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxNewFromTemplateDlg(QWidget *parent);
    int dialogType() const override;
    HRESULT dialogUpdate() override;

private:
    void choose(const QString &path);

    KxVynDesignModel m_templates;
    QCheckBox *m_isDefault;
    bool m_wasAsked = false; ///< he set or cleared the tick himself
};
