#pragma once
#include "core/app/dialog/shell_dialog.h"

/// Opens what the desktop has to arrange its displays; false when nothing is there.
bool openDisplaySettings();

/// How a talk is given on two displays.
class KxVynExtendModeGuideDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 32798;
    explicit KxVynExtendModeGuideDlg(QWidget *parent);
    int dialogType() const override { return Id; }
};
