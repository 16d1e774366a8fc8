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
        // A film may call them thousands of times as wide as high.
        constexpr double Widest = 4;
        const double width = hasSquares ? 1 : std::clamp(double(m_pixel.width()) / m_pixel.height(), 1 / Widest, Widest);
        m_picture = m_picture.transformed(QTransform::fromScale(width, 1) * QTransform().rotate(turn), hasSquares ? Qt::FastTransformation : Qt::SmoothTransformation);
    }
    return m_picture;
}
