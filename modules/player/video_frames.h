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
    QList<QVideoFrame::PixelFormat> supportedPixelFormats(QAbstractVideoBuffer::HandleType type) const override;
    bool present(const QVideoFrame &frame) override;
    QImage image;

private:
    std::function<void()> m_changed;
};
