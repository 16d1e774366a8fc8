#pragma once
#include <QAbstractVideoSurface>
#include <QImage>

#include <functional>

/// Keeps the last picture of a video.
class VideoFrames : public QAbstractVideoSurface {
public:
    explicit VideoFrames(std::function<void()> changed)
        : m_changed(std::move(changed))
    {
    }
    /// With square pixels, turned by so many degrees clockwise; null before the first.
    QImage picture(int turn) const;
    void clear() { m_picture = {}; }

    QList<QVideoFrame::PixelFormat> supportedPixelFormats(QAbstractVideoBuffer::HandleType type) const override;
    bool present(const QVideoFrame &frame) override;

private:
    std::function<void()> m_changed;
    mutable QImage m_picture;
    mutable bool m_isStored = false; ///< as the film stores it: most are shown as they are, and some are never looked at
};
