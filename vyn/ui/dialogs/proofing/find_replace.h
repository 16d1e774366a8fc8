#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/edit/find.h"

class KComboBox;
class QCheckBox;
class QLabel;
class QPushButton;

/// Finds and replaces text while people go on working in the document. There is one for the program; what was looked
/// for is remembered as long as it runs.
class KxFindReplaceDlg : public KxShellDialog, public IVYNFindReplaceControl {
    Q_OBJECT
public:
    explicit KxFindReplaceDlg(QWidget *parent = nullptr);
    ~KxFindReplaceDlg() override;
    /// The open one, or a new one. With a reference.
    static KxFindReplaceDlg *instance(QWidget *parent);

    int dialogType() const override;
    HRESULT dialogUpdate() override;
    HRESULT ShowFind() override;
    HRESULT ShowReplace() override;

    HRESULT QueryInterface(const GUID &id, void **out) override;
    uint32_t AddRef() override { return KxShellDialog::AddRef(); }
    uint32_t Release() override { return KxShellDialog::Release(); }

protected:
    bool event(QEvent *event) override;
    void closeEvent(QCloseEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void reject() override;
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
    KVFindReplaceIterator m_search;
    bool m_replacing = false;
    bool m_holdsItself = false; ///< while it is open
};
