#pragma once
#include "core/base/types.h"

#include <QElapsedTimer>
#include <QImage>
#include <QObject>
#include <QRect>
#include <QTimer>

#include <algorithm>
#include <memory>
#include <vector>

class FilmedShow;
class KVPresentation;

/// A film or sound that plays in a show.
struct KMediaInfo {
    ZVALUE id = 0;
    QRect place {}; ///< in the pictures of the show; empty for sounds
    QString file {}; ///< empty: it lies in the presentation
};

/// A show without a window, for modules that pass its pictures on, such as a broadcast. They take one after the other; it is
/// never further ahead than there are surfaces. Slides go on by themselves.
class KOffscreenInterface : public QObject {
    Q_OBJECT
public:
    /// An empty size: that of the slides on this screen.
    explicit KOffscreenInterface(KVPresentation *presentation, const QSize &size = {});
    ~KOffscreenInterface() override;

    /// How many pictures there may be that nobody has given back. None at first. False for senseless numbers.
    bool prepareSurfaceCount(int count);
    /// Milliseconds from one picture to the next; before the show starts.
    void setDefaultStepTime(int stepTime) { m_stepTime = std::max(1, stepTime); }
    /// On: the show keeps to the clock, and leaves out the pictures that there is no surface for. Off: it waits for whoever takes
    /// them.
    void setAutoUpdate(bool on);
    void setDeleteOnFinish(bool on) { m_deleteOnFinish = on; }
    HRESULT startPlay();
    void stopPlay();
    /// Later, when a question is open.
    void destroy();

    QString getDocumentName() const;
    QSize getContentSize() const { return m_size; }
    int getSlideCount() const;
    /// Milliseconds of all slides that go on by themselves.
    int getTotalAutoAdvanceTime() const;
    int getStepTime() const { return m_stepTime; }
    bool isPlaying() const { return m_show != nullptr; }
    bool hasVisibleWindow() const { return false; }

    /// The next picture at once. False when the show is over or no surface is free.
    bool requestFrame();
    /// The picture that was announced last, in lines of 32 bits a pixel. Null before the first.
    const uchar *getCurrentSurfaceBits() const;
    QImage getCurrentSurface() const { return m_read < m_surfaces.size() ? m_surfaces[m_read] : QImage(); }
    /// Whoever took it is done with it.
    void releaseFrame();
    /// For who waits for the pictures: gives the last one back and has the next. False after the end.
    bool switchFrame();
    /// That was told of last.
    const KMediaInfo &getCurrentMediaInfo() const { return m_medium; }

    /// As encoders want it: neither tiny nor larger than 1920 x 1080, in multiples of 64 and 2 pixels.
    static QSize normalizeSurfaceSize(QSize size);

Q_SIGNALS:
    void playStarted();
    void playSwitchFrame(bool hasChanged);
    void playSwitchSlide();
    void mediaStarted(ZVALUE id);
    void mediaStopped(ZVALUE id);
    /// It lies elsewhere now.
    void mediaUpdated(ZVALUE id);
    void playFinished();
    /// People close the presentation: whoever takes the pictures should stop.
    void playTobeCancel();

private:
    class DocumentNotify;
    class OtherShows;
    class ShowNotify;
    void scheduleFrame();
    void keepUp();
    bool mayClose();

    KVPresentation *m_presentation; ///< null once it is closed
    const QSize m_size;
    std::unique_ptr<DocumentNotify> m_notify;
    std::unique_ptr<OtherShows> m_others;
    std::unique_ptr<FilmedShow> m_show; ///< while it plays
    std::unique_ptr<ShowNotify> m_events; ///< of the show
    std::vector<QImage> m_surfaces;
    size_t m_write = 0, m_read = 0;
    qint64 m_last = 0; ///< key of the last picture
    int m_pending = 0, m_stepTime = 40;
    QTimer m_clock; ///< runs while the show keeps to it
    QElapsedTimer m_time;
    double m_begin = 0; ///< of the show, when m_time was started
    KMediaInfo m_medium;
    bool m_keepsTime = false, m_deleteOnFinish = false, m_isAsking = false, m_isUnwanted = false;
    bool m_isMoving = false; ///< while a picture is made
};
