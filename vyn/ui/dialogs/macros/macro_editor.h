#pragma once
#include "vyn/automation/macros/macro_store.h"

#include <QDialog>
#include <QTimer>

class QLabel;
class QPlainTextEdit;

/// A plain editor for one text with macros. Ctrl+S keeps it, F5 runs the macro around the caret; a line that fails is
/// marked, and what was printed stands below.
class KxMacroEditor : public QDialog {
    Q_OBJECT
public:
    /// macro: where the caret begins; a new one is written there.
    KxMacroEditor(QWidget *parent, const MacroSource &source, const QString &macro);
    /// The one that has this text already: two would overwrite each other. Else a new one.
    static void open(QWidget *parent, const MacroSource &source, const QString &macro);
    /// Null when none is open.
    static KxMacroEditor *find(const MacroSource &source);

    /// Whether a crash left any text unsaved.
    static bool hasUnsaved();
    /// What it left of this one, or another editor holds; empty when that has been saved.
    static QString unsavedText(const MacroSource &source);
    /// Editors with all of that which can be saved now.
    static void openUnsaved(QWidget *window);

    QPlainTextEdit *text() const { return m_text; }
    void run();
    bool save();

protected:
    void closeEvent(QCloseEvent *event) override;
    void reject() override;
    /// A new line begins below the one before it.
    bool eventFilter(QObject *object, QEvent *event) override;

private:
    void goTo(const QString &macro);
    /// Macros that were recorded into its file meanwhile stand behind its text there: saving would lose them.
    void takeRecorded();
    void mark(int line);
    /// What was typed is kept at each pause, and offered when the editor opens again after a crash.
    void restore();
    void keep();
    bool mayClose();

    MacroSource m_source;
    QString m_first; ///< as long as people can lead back to what a stranger wrote, trust in that counts, not in what they saved since
    QTimer m_pause;
    QPlainTextEdit *m_text, *m_printed;
    QLabel *m_message;
};
