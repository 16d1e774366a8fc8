#pragma once
#include "vyn/application/services/modeless_dialogs.h"
#include "vyn/commands/review/spelling.h"
#include "vyn/ui/dialogs/modeless_dialog.h"

class QAction;
class QLabel;
class QLineEdit;
class QListWidget;
class QMenu;
class QPushButton;
class QTextEdit;

/// Leads through the misspelled words of the presentation in front, while people go on working in it.
class KxCheckSpellingDlg : public KxModelessDialog {
    Q_OBJECT
public:
    explicit KxCheckSpellingDlg(QWidget *parent = nullptr);
    int dialogType() const override { return SpellingDialog; }
    HRESULT dialogUpdate() override;
    /// S_FALSE, and it stays closed, when there is nothing to correct.
    HRESULT Set_Visible(BOOL visible) override;

private:
    QAction *addRule(QMenu *menu, const QString &text, int setting);
    void change();
    void changeAll();
    void remove();
    void undo();
    void ignoreAll();
    void learn();
    void useSuggestion();
    void goOn();
    void showMistake();
    void tellEnd();

    KSpellingCheckingIterator m_walk;
    QLabel *m_language;
    QTextEdit *m_paragraph;
    QLineEdit *m_replacement;
    QListWidget *m_suggestions;
    QPushButton *m_change, *m_changeAll, *m_undo;
};
