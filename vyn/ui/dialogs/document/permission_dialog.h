#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/application/services/permission_information.h"

class KVPresentation;

/// What the reader may do with a protected presentation, which is the object.
class KxVynPermissionInformationDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxVynPermissionInformationDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;

private:
    void requestPermission();
    /// The file is opened again for whom they chose.
    void changeUser();

    KVPresentation *m_presentation = nullptr;
    zbase::tv_stdptr<IKPermissionInformation> m_information;
};
