#pragma once
#include "core/app/dialog/shell_dialog.h"

/// A dialog that stays open beside the document. It holds itself as long as it is open, and comes back where it was.
class KxModelessDialog : public KxShellDialog {
    Q_OBJECT
public:
    /// placeKey: under which dialogSetValue keeps where it stood.
    KxModelessDialog(const QString &placeKey, QWidget *parent);
    ~KxModelessDialog() override;
    void setVisible(bool visible) override;

    /// The open one of the kind, else a new one; with a reference.
    template <class Dialog> static IShellDialogInit *openOrNew(QWidget *parent)
    {
        static QPointer<Dialog> dialog;
        if (dialog && dialog->m_isOpen)
            dialog->AddRef();
        else
            dialog = new Dialog(parent);
        return dialog;
    }

protected:
    bool isOpen() const { return m_isOpen; }
    void accept() override { close(); }
    void reject() override { close(); }
    /// Text that is selected in the document stays in sight.
    void stayAside();
    void showEvent(QShowEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool event(QEvent *event) override;

private:
    void tell(ULONG event);

    const QString m_placeKey;
    bool m_isOpen = false;
};
