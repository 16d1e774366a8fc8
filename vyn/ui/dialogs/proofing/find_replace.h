#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/edit/find.h"

class KComboBox;
class QCheckBox;
class QLabel;
class QPushButton;

/// Finds and replaces text while people go on working in the document. There is one for the program; what was looked
/// for is remembered as long as it runs.
class KxFindReplaceDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxFindReplaceDlg(QWidget *parent = nullptr);
    ~KxFindReplaceDlg() override;
    /// The open one, or a new one. With a reference.
    static KxFindReplaceDlg *instance(QWidget *parent);

    int dialogType() const override;
    HRESULT dialogUpdate() override;

protected:
    void closeEvent(QCloseEvent *event) override;
    void showEvent(QShowEvent *event) override;
    void reject() override;
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void setReplacing(bool on);
    void updateButtons();
    void findNext();
    void replace();
    void replaceAll();
    KFindTextMatcher wanted() const;
    void tell(const QString &text);
    void remember();

    KComboBox *m_find, *m_replacement;
    QLabel *m_replacementLabel;
    QCheckBox *m_matchCase, *m_wholeWords;
    QPushButton *m_findNext, *m_replace, *m_replaceAll;
    KVFindReplaceIterator m_search;
    bool m_replacing = false;
    bool m_holdsItself = false; ///< while it is open
};
