#include "modules/player/video_frames.h"

#include <QTransform>

#include <algorithm>
#include <utility>

void VideoFrames::show(const QImage &picture, const QSize &pixel)
{
    m_picture = picture;
    m_pixel = pixel;
    m_isStored = true;
    m_changed();
}

QImage VideoFrames::picture(int turn) const
{
    const bool hasSquares = m_pixel.isEmpty() || m_pixel.width() == m_pixel.height();
    if (std::exchange(m_isStored, false) && (turn || !hasSquares)) {
        // A film may call them thousands of times as wide as high. Large ones get lower, not wider: that shows as much, and takes less time than there is.
        constexpr double Widest = 4;
        constexpr int Large = 2048;
        const double width = hasSquares ? 1 : std::clamp(double(m_pixel.width()) / m_pixel.height(), 1 / Widest, Widest);
        const bool getsLower = width > 1 && std::max(m_picture.width(), m_picture.height()) > Large;
        m_picture = m_picture.transformed((getsLower ? QTransform::fromScale(1, 1 / width) : QTransform::fromScale(width, 1)) * QTransform().rotate(turn), hasSquares ? Qt::FastTransformation : Qt::SmoothTransformation);
    }
    return m_picture;
}
