/*
 * Declares the controls that setupUi creates and adaptToOfd reduces, as public fields through
 * which a dialog reads and fills them. The pointers have no initial value, so setupUi has to run
 * before any field is used, and adaptToOfd after it.
 */
#pragma once
#include <QCoreApplication>

#include <vector>

class KComboBoxEx;
class KPwdLineEdit;
class KRadioButton;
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

/// The controls of the dialogs that export to PDF and OFD. The dialog owns them.
struct kdlgExportToPDF {
    // Gives tr() to a struct that is no QObject. The macro ends in a private section, hence the
    // public label after it.
    Q_DECLARE_TR_FUNCTIONS(kdlgExportToPDF)
public:
    void setupUi(QDialog *dialog);
    /// Shows less: whole slides only, and nothing can be locked.
    void adaptToOfd(QDialog *dialog);

    QTabWidget *mainTabWidget;
    QGroupBox *groupBox; ///< where to
    QLineEdit *browserLineEdit;
    QPushButton *browserBtn;
    KRadioButton *rbAll, *rbCurSlide, *rbSelection, *rbCustomShow, *slideRadioButton;
    KComboBoxEx *cmbCustomShow, *slidesPerPage, *printPemissions;
    QLineEdit *slideLineEdit;
    QRadioButton *rbExportSlides, *rbExportHandouts, *rbExportNotePages, *rbExportOutlineView;
    QGroupBox *previewGroup;
    QLabel *orderLabel, *previewWidget;
    QRadioButton *horizontalRadioBtn, *verticalRadioBtn;
    QCheckBox *cbFrameSlide, *cbHiddenSlide, *cbEmbedFont;
    QCheckBox *permissionOptionsCheckBox;
    QWidget *permissionOptions;
    // Two passwords, each with a second field to repeat it: one pair for the permissions, one for
    // opening the file.
    KPwdLineEdit *permissionsPassword, *makeSurePermissionsPassword, *filePassword, *makeSureFilePassword;
    QCheckBox *cbPermissionModify, *cbPermissionCopy, *cbPermissionAnnotate;
    QWidget *permissionSettingsGroup, *permissionSettingsWidget; ///< for a service that locks files
    QCheckBox *permissionSettingsCheckBox;
    QPushButton *bnSetPermissions;
    QCheckBox *cbCloseDialogWhenExport;
    QDialogButtonBox *ok_cancelBox;

private:
    // Filled by the add functions during setupUi and read by adaptToOfd. It owns none of the
    // widgets.
    std::vector<QWidget *> m_onlyOfPdf;
    void addTarget(QVBoxLayout *page);
    void addRange(QVBoxLayout *page);
    void addContent(QVBoxLayout *page);
    void addPermissions(QVBoxLayout *page);
};
