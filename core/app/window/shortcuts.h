#pragma once
#include <QHash>
#include <QKeySequence>
#include <QObject>
#include <QPointer>

#include <functional>

class KCommand;
class KCommands;
class QShortcut;

/// The keys of a window's commands.
class KShortcuts : public QObject {
    Q_OBJECT
public:
    /// Binds the "shortcut" of every command to keys pressed in `window`.
    KShortcuts(KCommands *commands, QWidget *window);

    /// By portable text, such as "Ctrl+B"; null when nothing has these keys.
    QShortcut *shortcutAt(const QString &keys) const;
    /// Null when the keys belong to none.
    KCommand *commandAt(const QKeySequence &keys) const;
    void add(const QKeySequence &keys, const std::function<void()> &action);
    /// After commands got other keys.
    void rebind();
    /// After keys have switched it: others see its button.
    static void tellState(KCommand *command);

private:
    bool eventFilter(QObject *window, QEvent *event) override;
    void run(KCommand *command);

    KCommands *m_all;
    QWidget *m_window;
    QKeySequence m_pressed; ///< as the keyboard names them
    QHash<QString, QPointer<QShortcut>> m_shortcuts;
    QHash<QString, QPointer<KCommand>> m_commands;
};
