#pragma once
#include "core/base/ptr.h"
#include "core/layer/view_objects.h"
#include "vyn/api/interfaces/player.h"

#include <QImage>

#include <memory>

class KVPresentation;
class KVSlideShowWindow;
struct IKVynView;
struct IKWindow;

/// A show without a window, for whoever wants its pictures: its time is told by hand.
class KxVynShowOffscreen : private ITimerClock {
public:
    KxVynShowOffscreen();
    ~KxVynShowOffscreen();

    /// media: hears what plays; outlives the show. folder: from which linked files count.
    HRESULT start(KVPresentation *presentation, const QSize &size, FilmedMedia *media, const QString &folder);
    HRESULT repeat(const ShowInput &input);
    /// Tells what happens in the show. Null unless it runs.
    IKWindow *window() const;
    /// What is seen now. Painted only when something has changed.
    const QImage &getCurrentSurface();
    /// The same again, though a film went on.
    void invalidate();
    /// Milliseconds go by.
    void requestFrame(int stepTime);
    void stopPlay();

private:
    class Changes;
    bool startClock(ITimer *, int id, int) override { return m_clock = id, true; }
    void stopClock(ITimer *, int) override { m_clock = -1; }

    zbase::tv_stdptr<IKPlayerControl> m_player;
    zbase::tv_stdptr<KVSlideShowWindow> m_window;
    IKVynView *m_view = nullptr; ///< the window's
    std::unique_ptr<Changes> m_changes;
    QImage m_surface;
    int m_clock = -1; ///< -1: nothing moves
};
