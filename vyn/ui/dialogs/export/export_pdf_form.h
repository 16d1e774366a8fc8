#pragma once
#include <QCoreApplication>

class KComboBoxEx;
class KPwdLineEdit;
class KRadioButton;
class QButtonGroup;
class QCheckBox;
class QDialog;
class QDialogButtonBox;
class QGroupBox;
class QLabel;
class QLineEdit;
class QPushButton;
class QRadioButton;
class QTabWidget;
class QVBoxLayout;
class QWidget;

/// The controls of the dialog that exports to PDF. The dialog owns them.
struct kdlgExportToPDF {
    Q_DECLARE_TR_FUNCTIONS(kdlgExportToPDF)
public:
    void setupUi(QDialog *dialog);

    QTabWidget *mainTabWidget;
    QLineEdit *browserLineEdit;
    QPushButton *browserBtn;
    KRadioButton *rbAll, *rbCurSlide, *rbSelection, *rbCustomShow, *slideRadioButton;
    KComboBoxEx *cmbCustomShow, *slidesPerPage, *printPemissions;
    QLineEdit *slideLineEdit;
    QRadioButton *rbExportSlides, *rbExportHandouts, *rbExportNotePages, *rbExportOutlineView;
    QGroupBox *previewGroup;
    QLabel *orderLabel, *previewWidget;
    QRadioButton *horizontalRadioBtn, *verticalRadioBtn;
    QCheckBox *cbFrameSlide, *cbHiddenSlide;
    QCheckBox *permissionOptionsCheckBox;
    QWidget *permissionOptions;
    KPwdLineEdit *permissionsPassword, *makeSurePermissionsPassword, *filePassword, *makeSureFilePassword;
    QCheckBox *cbPermissionModify, *cbPermissionCopy, *cbPermissionAnnotate;
    QCheckBox *cbCloseDialogWhenExport;
    QDialogButtonBox *ok_cancelBox;

private:
    void addTarget(QVBoxLayout *page);
    void addRange(QVBoxLayout *page);
    void addContent(QVBoxLayout *page);
    void addPermissions(QVBoxLayout *page);
};
