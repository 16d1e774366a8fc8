#pragma once
// The page of the file menu on which people print, and the dialog that does the same.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/ribbon/file_menu.h"
#include "core/base/notify_sink.h"

class KPrintPreview;
class KPrintSettings;
class KVPresentation;
class QPushButton;

/// The settings, and beside them the pages as they will come out.
/// What people change goes into the print options of the presentation at once, so it is saved with it.
class KxPrintPanel : public QWidget, private KCoreNotifyBase {
    Q_OBJECT
public:
    KxPrintPanel(KVPresentation *presentation, QWidget *parent);

private:
    /// A blank presentation makes way for a file that was on its way, whatever people look at.
    bool destroyNotify(zavNotify *notify) override;
    void showPages();
    void print();
    void closeMenu();

    KVPresentation *m_presentation;
    QPushButton *m_print;
    KPrintSettings *m_settings;
    KPrintPreview *m_preview;
};

class KxVynRbFileMenuPrintPopupPaneCommand : public KxRbFileMenuPopupPaneCommand {
    Q_OBJECT
public:
    using KxRbFileMenuPopupPaneCommand::KxRbFileMenuPopupPaneCommand;
    Q_INVOKABLE KxVynRbFileMenuPrintPopupPaneCommand(QObject *host, QObject *parent);
    QWidget *createExtendedWidget(QWidget *parent) override;
};

/// The settings of its object, a presentation. Nothing is written unless people print or want to see the preview.
class KxVynPrintDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxVynPrintDlg(QWidget *parent = nullptr);
    int dialogType() const override;
    HRESULT dialogUpdate() override;
    /// Only a message when nobody may print the presentation.
    int exec() override;
    void done(int result) override;

private:
    void print();
    void preview();

    KPrintSettings *m_settings = nullptr;
    QPushButton *m_ok, *m_previewBtn, *m_optionsBtn;
    bool m_isPrinting = false;
};
