#pragma once
#include "core/base/unknown.h"
#include "core/drawing/data_mgr.h"

#include <QImage>
#include <QString>

#include <functional>

/// How a medium is played.
struct MediaSettings {
    int volume = 50; ///< percent
    bool isMuted = false, loops = false;
    bool rewinds = false; ///< at its end the poster comes back, else the last picture stays
    MediaCut cut {};
};

/// Plays one video or sound. Belongs to the window's thread. Times are milliseconds of what the cut leaves.
struct IKMediaGraph : IUnknown {
    enum State { Empty = 0, Stopped = 2, Paused = 3, Playing = 4 };
    enum Error { NoError = 0, NotMade = 1, NoDecoder = 2, NoAudioDevice = 3 };

    /// From the beginning.
    virtual HRESULT Run() = 0;
    virtual HRESULT Pause() = 0;
    virtual HRESULT Resume() = 0;
    virtual HRESULT Stop() = 0;
    virtual HRESULT SetPosition(qint64 time) = 0;
    virtual qint64 GetPosition() = 0;
    /// 0 until it is known.
    virtual qint64 GetDuration() = 0;
    virtual State GetState() = 0;
    virtual Error GetError() = 0;
    /// Also while it plays.
    virtual HRESULT SetSettings(const MediaSettings &settings) = 0;
    virtual MediaSettings GetSettings() = 0;
    /// Null: the poster shows.
    virtual QImage GetPicture() = 0;
};
Z_IID(IKMediaGraph, "229BD67A-7224-4B76-B5A1-FFA45FDF1A7C")

struct MediaRequest {
    IKExObjAtom *medium = nullptr;
    QString folder {}; ///< from which linked files count
    MediaSettings settings {};
    std::function<void()> changed {}; ///< picture, position, state, length or error
    bool mayPlay = true; ///< else it behaves as if it were lost
};
/// The entry "_pl_CreateMediaGraph" of the player module.
using MediaGraphEntry = HRESULT(const MediaRequest *, IKMediaGraph **);
/// The entry "_pl_FirstPicture": of what the cut leaves of a video. Null when nobody can tell.
using FirstPictureEntry = void(const MediaRequest *, QImage *);
