#pragma once
// A show as a video: slides, their transitions, animations, films and sounds.
#include "vyn/api/interfaces/show_input.h"
#include "vyn/show/video/filmed_media.h"
#include "vyn/show/video/show_offscreen.h"
#include "vyn/show/video/sound_track.h"

#include <QSize>
#include <QString>
#include <QVector>

#include <functional>

class KVPresentation;
class VynDocumentLayer;

struct VideoRequest {
    QString path; ///< ".mp4" or ".webm"
    int shorterSide = 1080; ///< pixels, also of upright slides
    int picturesPerSecond = 30;
    int slideTime = 5000; ///< milliseconds, for slides without a time of their own
    bool usesOwnTimes = true;
    QVector<int> slides {}; ///< identities; empty: all that aren't hidden
    QString folder {}; ///< from which linked media count; empty: the presentation's
    // Of a show that was given; without, each slide gets its time.
    ShowInputs inputs {};
    double length = 0; ///< milliseconds
    std::vector<HeardSound> voices {}; ///< beside what the slides play
};

/// Its pictures when their shorter side is that long. In pixels.
QSize sizeOfVideo(VynDocumentLayer *document, int shorterSide);

/// The whole video in milliseconds.
int lengthOfVideo(VynDocumentLayer *document, const VideoRequest &request);

/// The pictures of a show as its film has them, one after the other.
class FilmedShow {
public:
    FilmedShow(const VideoRequest &request, const QSize &size)
        : m_request(request)
        , m_size(size)
        , m_media(size, request.picturesPerSecond)
    {
    }
    HRESULT start(KVPresentation *presentation);
    /// Tells what happens in the show; null unless it runs.
    IKWindow *window() const { return m_show.window(); }
    /// What is seen now.
    const QImage &picture();
    void step();
    bool isOver() const { return m_media.now() >= m_length; }
    // Milliseconds.
    double now() const { return m_media.now(); }
    double length() const { return m_length; }
    /// Ends it, and tells what was heard.
    SoundTrack finish();

private:
    const VideoRequest m_request;
    const QSize m_size;
    ShowInputs m_inputs;
    size_t m_next = 0; ///< what a speaker does next
    double m_length = 0;
    FilmedMedia m_media;
    KxVynShowOffscreen m_show;
};

/// Leaves no file when goOn answers false or something fails, which problem tells then.
bool exportVideo(KVPresentation *presentation, const VideoRequest &request, const std::function<bool(int done, int total)> &goOn,
    QString *problem);
