#include "modules/player/video_frames.h"

QList<QVideoFrame::PixelFormat> VideoFrames::supportedPixelFormats(QAbstractVideoBuffer::HandleType type) const
{
    if (type != QAbstractVideoBuffer::NoHandle)
        return {};
    return { QVideoFrame::Format_RGB32, QVideoFrame::Format_ARGB32 };
}

bool VideoFrames::present(const QVideoFrame &frame)
{
    QVideoFrame copy(frame);
    if (!copy.map(QAbstractVideoBuffer::ReadOnly))
        return false;
    const QImage picture(
        copy.bits(), copy.width(), copy.height(), copy.bytesPerLine(), QVideoFrame::imageFormatFromPixelFormat(copy.pixelFormat()));
    image = picture.copy();
    copy.unmap();
    m_changed();
    return true;
}
