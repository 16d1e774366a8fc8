#include "modules/player/video_frames.h"

#include <QTransform>
#include <QVideoSurfaceFormat>

#include <algorithm>
#include <memory>
#include <utility>

QList<QVideoFrame::PixelFormat> VideoFrames::supportedPixelFormats(QAbstractVideoBuffer::HandleType type) const
{
    if (type != QAbstractVideoBuffer::NoHandle)
        return {};
    return { QVideoFrame::Format_RGB32, QVideoFrame::Format_ARGB32 };
}

bool VideoFrames::present(const QVideoFrame &frame)
{
    // Large films would take much time to copy, so their pictures stay where the player has put them.
    auto held = std::make_unique<QVideoFrame>(frame);
    if (!held->map(QAbstractVideoBuffer::ReadOnly))
        return false;
    const uchar *bytes = std::as_const(*held).bits();
    const QImage::Format format = QVideoFrame::imageFormatFromPixelFormat(held->pixelFormat());
    const auto letGo = [](void *own) {
        const std::unique_ptr<QVideoFrame> done(static_cast<QVideoFrame *>(own));
        done->unmap();
    };
    const int width = held->width(), height = held->height(), line = held->bytesPerLine();
    m_picture = QImage(bytes, width, height, line, format, letGo, held.release());
    m_isStored = true;
    m_changed();
    return true;
}

QImage VideoFrames::picture(int turn) const
{
    const QSize pixel = surfaceFormat().pixelAspectRatio();
    const bool hasSquares = pixel.isEmpty() || pixel.width() == pixel.height();
    if (std::exchange(m_isStored, false) && (turn || !hasSquares)) {
        // A film may call them thousands of times as wide as high.
        constexpr double Widest = 4;
        const double width = hasSquares ? 1 : std::clamp(double(pixel.width()) / pixel.height(), 1 / Widest, Widest);
        m_picture = m_picture.transformed(QTransform::fromScale(width, 1) * QTransform().rotate(turn), hasSquares ? Qt::FastTransformation : Qt::SmoothTransformation);
    }
    return m_picture;
}
