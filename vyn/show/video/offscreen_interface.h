#pragma once
#include "core/base/types.h"

#include <QImage>
#include <QObject>

#include <algorithm>
#include <memory>
#include <vector>

class FilmedShow;
class KVPresentation;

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
    bool hasVisibleWindow() const { return false; }

    /// The picture that was announced last, in lines of 32 bits a pixel. Null before the first.
    const uchar *getCurrentSurfaceBits() const;
    /// Whoever took it is done with it.
    void releaseFrame();

    /// As encoders want it: neither tiny nor larger than 1920 x 1080, in multiples of 64 and 2 pixels.
    static QSize normalizeSurfaceSize(QSize size);

Q_SIGNALS:
    void playStarted();
    void playSwitchFrame(bool hasChanged);
    void playFinished();
    /// People close the presentation: whoever takes the pictures should stop.
    void playTobeCancel();

private:
    class DocumentNotify;
    void requestFrame();
    bool mayClose();

    KVPresentation *m_presentation; ///< null once it is closed
    const QSize m_size;
    std::unique_ptr<DocumentNotify> m_notify;
    std::unique_ptr<FilmedShow> m_show; ///< while it plays
    std::vector<QImage> m_surfaces;
    size_t m_write = 0, m_read = 0;
    qint64 m_last = 0; ///< key of the last picture
    int m_pending = 0, m_stepTime = 40;
    bool m_deleteOnFinish = false, m_isAsking = false, m_isUnwanted = false;
};
