#pragma once
#include "core/base/notify_sink.h"

#include <QWidget>

class KVSlideShowWindow;
class KxVynView;

/// A preview, over the page in its pane. Whatever the user does ends it.
class KxVynShowWindowPreview : public QWidget, public KxWindowCoreNotify {
    Q_OBJECT
public:
    KxVynShowWindowPreview(KVSlideShowWindow *core, KxVynView *pane);
    ~KxVynShowWindowPreview() override;

    /// The click that ends the next preview does nothing else: people only want to go on.
    static void setPreviewConsumesInput(bool on) { s_consumesInput = on; }

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    void leavePreview();

    KVSlideShowWindow *m_core; ///< null once it is over
    bool m_takesRelease = false; ///< of the button that ended it
    static inline bool s_consumesInput = false;
};
