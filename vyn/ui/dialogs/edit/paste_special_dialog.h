/*
 * Declares the dialog that offers the clipboard's forms as a list and returns the choice through
 * userData.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/edit/clipboard.h"

class QCheckBox;
class QLabel;
class QListWidget;

/// The forms in which the clipboard can be pasted.
class KxPasteSpecialDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxPasteSpecialDlg(QWidget *parent = nullptr);
    int dialogType() const override { return PasteSpecialDialog; }
    // Refuses to run without userData, because accept writes there without checking.
    HRESULT dialogUpdate() override { return userData() ? S_OK : E_FAIL; }
    void accept() override;

private:
    QListWidget *m_formats;
    QCheckBox *m_link, *m_icon;
    QLabel *m_result;
};
