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
class KMenuWidgetItem;

/// Makes a menu row of its own for one class of commands and what derives from it.
class KSceneBase;
class KSceneItem {
public:
    using Creator = std::function<KMenuWidgetItem *(KCommand *, KMenuWidget *)>;
    KSceneItem(const QMetaObject *key, Creator creator, KSceneBase *scene);
    ~KSceneItem();

    const QMetaObject *key() const { return m_key; }
    KMenuWidgetItem *create(KCommand *command, KMenuWidget *menu) const { return m_creator(command, menu); }

private:
    const QMetaObject *m_key;
    Creator m_creator;
    KSceneBase *m_scene;
};

class KSceneBase {
public:
    void registerItem(KSceneItem *item);
    void unregisterItem(KSceneItem *item);
    /// The exact class first, then its bases; null when the standard row serves.
    KSceneItem *find(const QMetaObject *type) const { return walk(type); }

private:
    KSceneItem *walk(const QMetaObject *type) const;
    QVector<KSceneItem *> m_items;
};

/// A menu of a command's entries. Embedded, it is a part of a larger pop-up.
class KMenuWidget : public QMenu {
    Q_OBJECT
public:
    explicit KMenuWidget(KCommand *command, QWidget *parent = nullptr, bool embedded = false);

    KCommand *command() const { return m_command; }
    static KSceneBase *createMenuItemScene();
    /// What the commands learn about the place; sub-menus take it over.
    void setEntrance(const QString &entrance) { m_entrance = entrance; }
    QString entrance() const { return m_entrance; }
    void updateItems();

protected:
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

/// A row that draws itself; base of rows with more than icon and text.
class KMenuWidgetItem : public QWidget {
    Q_OBJECT
public:
    KMenuWidgetItem(KCommand *command, KMenuWidget *menu);
    KCommand *command() const { return m_command; }
    KMenuWidget *menu() const { return m_menu; }
    QSize sizeHint() const override;
    /// The row was chosen with its key.
    virtual void hotKeyTrigger();

protected:
    void paintEvent(QPaintEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *event) override;
    void enterEvent(QEvent *event) override;
    void leaveEvent(QEvent *event) override;
    void initStyleOption(class QStyleOptionMenuItem *option) const;

private:
    QPointer<KCommand> m_command;
    KMenuWidget *m_menu;
};

class KMenuWidgetTriggerItem : public KMenuWidgetItem {
    Q_OBJECT
public:
    using KMenuWidgetItem::KMenuWidgetItem;
};

/// Opens the drop-down of its list command beside itself.
class KMenuWidgetPopupItem : public KMenuWidgetItem {
    Q_OBJECT
public:
    using KMenuWidgetItem::KMenuWidgetItem;
    void hotKeyTrigger() override;
    virtual void aboutToPopup() { }
};

class KxRbFileMenuTriggerItem : public KMenuWidgetTriggerItem {
    Q_OBJECT
public:
    using KMenuWidgetTriggerItem::KMenuWidgetTriggerItem;
};
