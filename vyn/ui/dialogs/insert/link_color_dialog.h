/*
 * Declares a dialog that edits the caller's link colors and underline in place, with two slots
 * that differ just in the flag they hand to apply.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/insert/insert.h"

class KColorCombobox;
class QRadioButton;

/// userData: KVynHyperLinkData
class KxHyperlinkColorDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxHyperlinkColorDlg(QWidget *parent);
    int dialogType() const override { return LinkColorDialog; }
    HRESULT dialogUpdate() override;

public Q_SLOTS:
    void applySingleHyperlink() { apply(false); }
    void applyAllHyperlink() { apply(true); }

private:
    void apply(bool toAll);

    KColorCombobox *m_link, *m_visited;
    QRadioButton *m_underlined, *m_plain;
};
