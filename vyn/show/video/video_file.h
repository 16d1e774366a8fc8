#pragma once
#include "core/base/temporary_files.h"
#include "vyn/show/video/media_tools.h"
#include "vyn/show/video/sound_track.h"

#include <QImage>

#include <memory>

/// A video that is written picture by picture. Its name stands for a complete file only. The system's own encoders do
/// the work, in a process of their own, so that a fault in them costs nothing but the video.
class VideoFile {
public:
    /// The path's ending says the kind: .mp4, .webm, .avi, .wmv or .ts. Sizes must be even.
    VideoFile(const QString &path, const QSize &size, int picturesPerSecond);
    ~VideoFile();

    bool start();
    /// False when the encoder has ended: finish tells why.
    bool add(const QImage &picture);
    /// Joins pictures and sounds; length in milliseconds. False when there is no video. Null text: it was written.
    bool finish(const SoundTrack &sounds, double length);
    const QString &problem() const { return m_problem; }

private:
    struct Format;
    const Format &format() const;
    bool join(const SoundTrack &sounds, double length);
    bool fail(const QString &problem);

    QString m_path;
    QSize m_size;
    int m_rate;
    std::unique_ptr<TemporaryFolder> m_folder; ///< beside the video
    QProcess m_encoder;
    PicturePipe m_pictures { PicturePipe::ToTool };
    QString m_problem;
};
