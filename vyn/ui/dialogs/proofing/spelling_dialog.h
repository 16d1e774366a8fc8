#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/review/spelling.h"

#include <optional>

class QAction;
class QLabel;
class QLineEdit;
class QListWidget;
class QMenu;
class QPushButton;
class QTextEdit;

/// Leads through the misspelled words of the active presentation.
class KxCheckSpellingDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxCheckSpellingDlg(QWidget *parent = nullptr);
    int dialogType() const override { return SpellingDialog; }
    HRESULT dialogUpdate() override;
    /// Doesn't open when there is nothing to correct.
    int ShowModal() override;

protected:
    void showEvent(QShowEvent *event) override;

private:
    void stayAside();
    QAction *addRule(QMenu *menu, const QString &text, int setting);
    void change();
    void changeAll();
    void remove();
    void ignoreAll();
    void learn();
    void useSuggestion();
    void goOn();
    void showMistake();
    void tellEnd();

    std::optional<SpellingWalk> m_walk;
    QLabel *m_language;
    QTextEdit *m_paragraph;
    QLineEdit *m_replacement;
    QListWidget *m_suggestions;
    QPushButton *m_change, *m_changeAll;
};
