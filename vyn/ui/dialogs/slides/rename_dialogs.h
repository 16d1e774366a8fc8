/*
 * Declares the rename dialogs: a base class that runs the whole exchange, and subclasses that
 * supply the name's source and target. The object to rename comes in through objParam(), and a
 * section also needs its number in userData().
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"

class QLineEdit;

/// Asks for another name. Confirmed only when the name has changed.
class KxRenameDlgBase : public KxShellDialog {
    Q_OBJECT
public:
    HRESULT dialogUpdate() override;

protected:
    KxRenameDlgBase(QWidget *parent, const char *className);
    // Called to fill the field and again on confirming, to see whether the name differs.
    virtual QString currentName() const = 0;
    /// Fails for a name that something else has.
    virtual HRESULT rename(const QString &name) = 0;
    // Override it where rename() can fail for reasons other than a name in use.
    virtual QString refusal(HRESULT why, const QString &name) const;

private:
    void renameButtonClicked();

    QLineEdit *m_name;
};

class KxRenameSectionDlg : public KxRenameDlgBase {
    Q_OBJECT
public:
    explicit KxRenameSectionDlg(QWidget *parent = nullptr)
        : KxRenameDlgBase(parent, "KxRenameSectionDlg")
    {
    }
    int dialogType() const override;
    HRESULT dialogUpdate() override;

private:
    QString currentName() const override;
    HRESULT rename(const QString &name) override;
    // Reads through the pointer at each call, so the number must outlive the dialog's use of it.
    // There is no null check here; dialogUpdate() makes it.
    int section() const { return *static_cast<const int *>(userData()); }
};

/// Of a design or a layout.
class KxRenameMasterDlg : public KxRenameDlgBase {
    Q_OBJECT
public:
    explicit KxRenameMasterDlg(QWidget *parent = nullptr)
        : KxRenameDlgBase(parent, "KxRenameMasterDlg")
    {
    }
    int dialogType() const override;

private:
    QString currentName() const override;
    HRESULT rename(const QString &name) override;
};
