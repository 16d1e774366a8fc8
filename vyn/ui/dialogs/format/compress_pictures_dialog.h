#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/drawing/picture_tools.h"

class QButtonGroup;
class QCheckBox;

/// The dialog's user data: what people chose.
struct PictureCompression : drawing::PictureDiet {
    bool onlySelected = true; ///< or all of the presentation
};

/// How much smaller pictures get.
class KxCompressPicturesDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxCompressPicturesDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    void accept() override;

private:
    QButtonGroup *m_resolution;
    QCheckBox *m_cropped, *m_selected;
};
