#pragma once
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"
#include "core/layer/view_objects.h"

#include <QBasicTimer>
#include <QObject>
#include <QRect>

class QPainter;
class QWidget;

/// Shows a core caret on its widget: blinks, and repaints no more than its own rectangle.
class KxCaret : public QObject, private KCoreNotifyBase {
public:
    KxCaret(ICaret *caret, QWidget *widget);
    ~KxCaret() override;

    /// Device pixels of the widget; empty while hidden.
    QRect rect() const;
    void paint(QPainter *painter) const;
    /// Stands there instead while something is dragged; null: no longer.
    void showDrop(const QRect &place);
    /// Blinks where the keys go, rests below a menu, and is gone while they go elsewhere: two carets would puzzle.
    enum Focus { Here, BelowMenu, Elsewhere };
    void setFocus(Focus focus);

protected:
    void timerEvent(QTimerEvent *event) override;

private:
    bool coreNotify(zavNotify *notify) override;
    void restart();

    zbase::tv_stdptr<ICaret> m_caret;
    QWidget *m_widget;
    QRect m_shown, m_drop;
    QBasicTimer m_timer, m_moved; ///< the second one waits until all of its place is known
    bool m_lit = true;
    Focus m_focus = Here;
};
