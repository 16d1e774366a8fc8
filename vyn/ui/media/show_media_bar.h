#pragma once
#include "core/base/notify_sink.h"
#include "vyn/ui/media/media_controls.h"

#include <QTimer>

struct IKSlideShowWindow;
struct zavPlayerMediaBarNotify;

/// Lies over the lower edge of the video that the pointer rests on in a show, or beside the icon of a sound, wherever that is
/// seen: on a display of its own, in a document window or on the speaker's desk. Goes with the show.
class KxVynPlayerMediaBar : public MediaControls, public KxWindowCoreNotify {
    Q_OBJECT
public:
    explicit KxVynPlayerMediaBar(IKSlideShowWindow *show);
    /// size: the least that the bar needs. Pixels of the screen, as all here.
    static QRect placeBar(const QRect &medium, const QRect &view, QSize size);

protected:
    bool windowCoreNotify(IKWindow *window, zavNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

private:
    void attachToMedium(const zavPlayerMediaBarNotify &request);
    void invisibleBar();

    IKSlideShowWindow *m_show;
    QRect m_medium;
    QTimer m_clock; ///< while it is seen
};
