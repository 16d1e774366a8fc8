#pragma once
// Menus built from commands.
#include <QHash>
#include <QMenu>
#include <QPointer>
#include <QVector>

#include <functional>

class KAbstractListCommand;
class KCommand;
class KMenuWidget;
/// A menu of a command's entries. Embedded, it is a part of a larger pop-up.
class KMenuWidget : public QMenu {
    Q_OBJECT
public:
    explicit KMenuWidget(KCommand *command, QWidget *parent = nullptr, bool embedded = false);

    KCommand *command() const { return m_command; }
    /// What the commands learn about the place; sub-menus take it over.
    void setEntrance(const QString &entrance) { m_entrance = entrance; }
    QString entrance() const { return m_entrance; }
    void updateItems();
    /// A part of a pop-up goes with the whole.
    void setVisible(bool isShown) override;

protected:
    bool event(QEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;

private:
    void addEntries(const KAbstractListCommand *list);
    void addCommand(KCommand *command);
    void run(KCommand *command);
    /// Separators at the ends and double ones look like mistakes.
    void tidySeparators();

    QPointer<KCommand> m_command;
    QString m_entrance;
};
