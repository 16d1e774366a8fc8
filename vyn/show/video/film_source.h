#pragma once
#include "core/runtime/closed_room.h"
#include "vyn/show/video/media_tools.h"

#include <QImage>

/// The pictures of a film, one for each of those that are made. It is decoded in a process of its own.
class FilmSource {
public:
    /// size: that it is painted in. from: milliseconds.
    FilmSource(const QString &file, const QSize &size, int picturesPerSecond, double from);
    ~FilmSource();

    /// The last one again after the end; null when there is none.
    QImage next();
    bool isOver() const { return m_isOver; }

private:
    QSize m_size;
    ClosedProcess m_decoder;
    PicturePipe m_pictures { PicturePipe::FromTool };
    QImage m_picture;
    bool m_isOver = false;
};
