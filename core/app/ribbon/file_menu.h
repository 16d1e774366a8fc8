#pragma once
#include "core/app/command/legacy_command.h"

class KMainWindow;
class QScrollArea;
class QStackedWidget;

/// An entry of the file menu whose content opens beside the entries.
class KxRbFileMenuPopupPaneCommand : public KxListCommand {
    Q_OBJECT
    Q_PROPERTY(QString pane READ pane WRITE setPane)
public:
    Q_INVOKABLE KxRbFileMenuPopupPaneCommand(QObject *host, QObject *parent);
    /// "recent" shows the files opened last; else the sub-commands are listed.
    QString pane() const { return m_pane; }
    void setPane(const QString &pane) { m_pane = pane; }
    QWidget *createExtendedWidget(QWidget *parent) override;

private:
    QString m_pane;
};

/// Covers the window: commands of files on the left, what belongs to the chosen one on the right.
class KxFileMenuWidget : public QWidget {
    Q_OBJECT
public:
    explicit KxFileMenuWidget(KMainWindow *window);
    /// Opens at the first pane, or at the entry with this name.
    void open(const QString &entry = QString());
    void closeMenu();
    /// What it offers is for the document that was in front when it opened: it closes when another one came.
    void followDocument();

protected:
    bool event(QEvent *event) override;
    bool eventFilter(QObject *watched, QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void keyPressEvent(QKeyEvent *event) override;
    bool focusNextPrevChild(bool next) override;

private:
    void choose(KCommand *command);
    void showPane(KCommand *command);
    void forgetPanes();
    /// Up, Down, Home and End stay among the commands; Tab leads on to what they show.
    bool passKeysInList(int key);

    KMainWindow *m_window;
    QScrollArea *m_scroll;
    QWidget *m_list;
    QStackedWidget *m_panes;
    QPointer<KCommand> m_current;
    QPointer<QWidget> m_document;
    QVector<QPair<QPointer<KCommand>, QWidget *>> m_made;
};
