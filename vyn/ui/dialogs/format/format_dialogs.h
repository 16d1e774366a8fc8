#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/app/taskpane/format_pane.h"

class QBoxLayout;
class QCheckBox;

/// Shows each change at once. All of them are one undo step, or none after Cancel.
class KxFormatDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxFormatDlg(const QString &title, const char *name, QWidget *parent);
    HRESULT dialogUpdate() override;
    void done(int result) override;

protected:
    /// below: stands left of the buttons.
    void setContents(QWidget *contents, QWidget *below = nullptr);
    /// What the dialog shows is out of date.
    virtual void showFormats() = 0;
    /// What it has kept until OK.
    virtual void writeFormats() { }

private:
    bool m_open = false;
};

/// Never seen: groups of the formatting pane take from it what they format when they stand in a dialog.
class FormatGroupsHost : public KxFormattingTp {
public:
    using Target = std::function<FormatTargetPtr(bool forChange)>;
    FormatGroupsHost(QWidget *parent, FormatTypes types, Target target);
    /// A page with one group.
    QWidget *page(const GUID &content, QWidget *parent);
    FormatTargetPtr target(FormatOptionType, bool forChange) override { return m_target(forChange); }

private:
    const Target m_target;
};

/// The object answers IKShapeRange; without one the selection is meant.
class KxFormatShapeDlg : public KxFormatDlg {
    Q_OBJECT
public:
    explicit KxFormatShapeDlg(QWidget *parent = nullptr);
    int dialogType() const override;

private:
    class Pane;
    void showFormats() override;
    void writeFormats() override;
    Pane *m_pane;
    QCheckBox *m_default;
};

/// Of the selected slides.
class KxBackgroundDlg : public KxFormatDlg {
    Q_OBJECT
public:
    explicit KxBackgroundDlg(QWidget *parent = nullptr);
    int dialogType() const override;

private:
    void showFormats() override;
    /// Closes the dialog and runs a command that offers backgrounds, where an add-in or a service brought one along.
    void addOffer(QBoxLayout *row, const QString &command, const QString &text, const QString &icon, const QString &tip);
    KxFormattingTp *m_pane;
};

/// The fill alone: gradients, pictures, patterns.
class KxFillEffectsDlg : public KxFormatDlg {
    Q_OBJECT
public:
    explicit KxFillEffectsDlg(QWidget *parent = nullptr);
    int dialogType() const override;

private:
    void showFormats() override;
    FormatGroupsHost *m_groups;
};
