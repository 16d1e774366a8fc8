/*
 * Declares a modeless find-and-replace window that is a Qt dialog and can also be driven through
 * the IVYNFindReplaceControl interface. The text and the search fields may both change while it
 * stays open, so a match found for an earlier wish must not be replaced once the wish is another.
 */
#pragma once
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/commands/edit/find.h"
#include "vyn/ui/dialogs/modeless_dialog.h"

class KComboBox;
class QCheckBox;
class QLabel;
class QPushButton;

/// Finds and replaces text. What was looked for is remembered as long as the program runs.
class KxFindReplaceDlg : public KxModelessDialog, public IVYNFindReplaceControl {
    Q_OBJECT
public:
    explicit KxFindReplaceDlg(QWidget *parent = nullptr);
    ~KxFindReplaceDlg() override;

    int dialogType() const override;
    HRESULT dialogUpdate() override;
    HRESULT ShowFind() override;
    HRESULT ShowReplace() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    // Counting is handed to the dialog base, so a caller that holds either base pointer works on
    // the same count.
    uint32_t AddRef() override { return KxModelessDialog::AddRef(); }
    uint32_t Release() override { return KxModelessDialog::Release(); }

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void setReplacing(bool on);
    void clean(KComboBox *box);
    void updateButtons();
    void findNext();
    void replace();
    void replaceAll();
    KFindTextMatcher wanted() const;
    void tell(const QString &text);
    void remember();

    KComboBox *m_find, *m_replacement;
    QLabel *m_replacementLabel;
    QCheckBox *m_matchCase, *m_wholeWords, *m_matchWidth;
    QPushButton *m_findNext, *m_replace, *m_replaceAll;
    // Held by value, so the state of a search lasts from one button press to the next.
    KVFindReplaceIterator m_search;
    bool m_replacing = false;
};
