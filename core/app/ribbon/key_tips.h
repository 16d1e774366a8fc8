#pragma once
// Letters over what can be pressed, so that the ribbon works without a mouse.
#include "core/app/application/idle.h"

#include <QPoint>
#include <QSet>
#include <QVariant>
#include <QWidget>

#include <functional>

class KCommand;
class KMainWindow;

/// One letter, or several, that stand for something.
struct KKeyTip {
    QPoint place; ///< the middle of the sign, on the screen
    QString key;
    QPointer<QWidget> owner;
    bool enabled = true;
    QVariant data;
    QString name; ///< lends a letter where there is no key
    std::function<void()> press; ///< null: the owner gets a KKeyTipTypedEvent
};

/// Asks a widget for the keys of what it draws by itself. Who accepts the event has named everything inside.
class KKeyTipsEvent : public KEvent {
public:
    KKeyTipsEvent()
        : KEvent(KeyTipsShownEvent)
    {
        ignore();
    }
    /// An empty key gets a free letter. The data comes back with the KKeyTipTypedEvent.
    void addKeyTip(const QPoint &place, const QString &key, QWidget *owner, bool enabled, const QVariant &data)
    {
        tips.append({ place, key, owner, enabled, data, {}, {} });
    }
    QVector<KKeyTip> tips;
};

/// The key of an item was typed; its widget does what a click on it does.
class KKeyTipTypedEvent : public KEventArg1<QVariant> {
public:
    explicit KKeyTipTypedEvent(const QVariant &data)
        : KEventArg1(KeyTipTypedEvent, data)
    {
    }
};

/// Shows the letters from a lone Alt or F10 until something was pressed, or Escape: first those of the tabs, then those of
/// the page, then those of what opened. Menus have theirs however they open.
class KKeyTips : public QObject {
    Q_OBJECT
public:
    explicit KKeyTips(KMainWindow *window);
    ~KKeyTips() override;

    /// The ribbon itself stands for its tabs.
    void open(QWidget *area);
    void close();
    bool isOpen() const { return m_area; }
    void toggle();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    bool takeKey(const class QKeyEvent &event);
    /// Buttons of docked panes have letters, too, but they count only while people work there.
    bool isMeantHere(const QKeyEvent &event);
    void type(const QString &text);
    void press(const KKeyTip &tip);
    void showSigns();
    /// What opened by the last press, if anything.
    QWidget *openedArea() const;
    KCommand *commandOf(const QWidget *widget) const;
    QVector<KKeyTip> tipsOfTabs();
    void collect(QWidget *widget, QVector<KKeyTip> *tips);

    KMainWindow *m_window;
    QPointer<QWidget> m_area;
    QVector<KKeyTip> m_tips;
    QVector<QPointer<QWidget>> m_signs;
    QString m_typed;
    bool m_altAlone = false, m_isMouseUsed = true;
};
