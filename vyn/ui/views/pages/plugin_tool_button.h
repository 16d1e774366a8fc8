#pragma once
#include "core/base/notify.h"

#include <QObject>
#include <QPoint>
#include <QString>

class QAbstractButton;
class QWidget;

/// How an add-on hears of the button that it has on the speaker's desk.
struct IKPluginToolButton {
    enum Event { DeskActivated = 0, Entered = 1, Clicked = 2, Removed = 4 };
    using Callback = int (*)(int, int event, void *context);

    virtual ~IKPluginToolButton() = default;
    /// Where its pop-up belongs, in pixels of the running show on the desk.
    virtual QPoint buttonPosition() const = 0;
    virtual void setButtonValues(Callback callback, void *context) = 0;
};

/// Asks the desk for a button; the show fires it. Pictures are files; an empty one is like the first.
struct zavShowToolButtonNotify : zavNotify {
    zavShowToolButtonNotify(IKCoreObject *show, QString picture)
        : zavNotify(NotifyShowToolButton, show)
        , picture(std::move(picture))
    {
    }
    QString picture;
    IKPluginToolButton *button = nullptr; ///< answer; the desk owns it until the show closes
};

class PluginToolButton : public QObject, public IKPluginToolButton {
public:
    /// The button goes with this object.
    PluginToolButton(QAbstractButton *anchor, QWidget *view);
    ~PluginToolButton() override;
    QPoint buttonPosition() const override;
    void setButtonValues(Callback callback, void *context) override;

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void tell(Event event);

    QAbstractButton *const m_anchor;
    QWidget *const m_view;
    Callback m_callback = nullptr;
    void *m_context = nullptr;
};
