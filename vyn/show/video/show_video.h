#pragma once
// A show as a video: slides, their transitions, animations, films and sounds.
#include <QSize>
#include <QString>

#include <functional>

class VynDocumentLayer;

struct VideoRequest {
    QString path; ///< ".mp4" or ".webm"
    int height = 1080;
    int picturesPerSecond = 30;
    int slideTime = 5000; ///< milliseconds, for slides without a time of their own
    bool usesOwnTimes = true;
    QString folder {}; ///< from which linked media count
};

/// The whole video in milliseconds.
int lengthOfVideo(VynDocumentLayer *document, const VideoRequest &request);
/// Leaves no file when goOn answers false or something fails, which problem tells then.
bool exportVideo(VynDocumentLayer *document, const VideoRequest &request, const std::function<bool(int done, int total)> &goOn,
    QString *problem);
