#pragma once
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"
#include "core/layer/view_objects.h"

#include <QWidget>

class KCommand;
class QBoxLayout;
class QScrollBar;

/// Shows a core scroll bar and writes back what the user does. A command may have a button at its end.
class KxScrollBar : public QWidget, private KCoreNotifyBase {
    Q_OBJECT
public:
    KxScrollBar(IKScrollBar *bar, QWidget *parent, Qt::Orientation orientation, KCommand *extension = nullptr);
    ~KxScrollBar() override;

    QScrollBar *getScrollObject() const { return m_scroll; }
    IKScrollBar *coreScrollBar() const { return m_bar.get(); }
    void resetExtCommand(KCommand *extension);

Q_SIGNALS:
    /// A ScrollRequest; the core bar has the new value already.
    void scrolled(int request, int value);

private:
    bool coreNotify(zavNotify *notify) override;
    void synchronise();

    zbase::tv_stdptr<IKScrollBar> m_bar;
    QScrollBar *m_scroll;
    QBoxLayout *m_layout;
    QWidget *m_extension = nullptr;
    int m_request = 4;
};
