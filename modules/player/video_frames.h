#pragma once
#include <QImage>

#include <functional>

/// Keeps the last picture of a video.
class VideoFrames {
public:
    explicit VideoFrames(std::function<void()> changed)
        : m_changed(std::move(changed))
    {
    }
    /// With square pixels, turned by so many degrees clockwise; null before the first.
    QImage picture(int turn) const;
    void clear() { m_picture = {}; }
    /// pixel: how wide and high each one is.
    void show(const QImage &picture, const QSize &pixel);

private:
    std::function<void()> m_changed;
    QSize m_pixel;
    mutable QImage m_picture;
    mutable bool m_isStored = false; ///< as the film stores it: most are shown as they are, and some are never looked at
};
