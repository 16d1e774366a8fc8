#pragma once
#include "vyn/commands/edit/find.h"
#include "vyn/ui/dialogs/modeless_dialog.h"

class KComboBox;
class QCheckBox;
class QLabel;
class QPushButton;

/// Finds and replaces text. What was looked for is remembered as long as the program runs.
class KxFindReplaceDlg : public KxModelessDialog {
    Q_OBJECT
public:
    explicit KxFindReplaceDlg(QWidget *parent = nullptr);
    ~KxFindReplaceDlg() override;

    int dialogType() const override;
    HRESULT dialogUpdate() override;

protected:
    void closeEvent(QCloseEvent *event) override;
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
};
