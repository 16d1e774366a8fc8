// A picture that stands for a video on its slide, and how long a medium is.
#include "core/base/module_loader.h"
#include "core/runtime/name_list.h"
#include "core/runtime/texts.h"
#include "vyn/automation/shapes/media/new_medium.h"
#include "vyn/io/filters/long_work.h"

#include "modules/player/offline_player.h"
#include "modules/player/video_frames.h"

#include <QDeadlineTimer>
#include <QFileInfo>
#include <QImage>

namespace {

/// Milliseconds until a film that plays shows something. Others are mere sounds.
constexpr int LongestNight = 3000;

/// Many videos begin in the dark.
bool isDark(const QImage &picture)
{
    constexpr int Side = 8, Dark = 24;
    const QImage small = picture.scaled(Side, Side, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    for (int i = 0; i < Side * Side; ++i) {
        if (qGray(small.pixel(i % Side, i / Side)) > Dark)
            return false;
    }
    return true;
}

}

MODULE_ENTRY HRESULT _pl_MediumFace(const QString *path, const zbase::ByteSourcePtr *data, QImage *face, qint64 *length)
{
    // The first film after the start, and a busy machine, need more than a moment.
    constexpr int Patience = 30000;
    QDeadlineTimer patience(Patience);
    QImage first; ///< that isn't dark, else the last one
    bool isFound = false;
    const OfflinePlayer *playing = nullptr;
    VideoFrames frames([&] {
        if (isFound)
            return;
        if (first.isNull())
            patience.setRemainingTime(LongestNight);
        first = frames.picture(playing->turn());
        isFound = !isDark(first);
    });
    OfflinePlayer player;
    playing = &player;
    player.setMuted(true);
    if (face) // a sound has none: its length is enough
        player.setVideoOutput(&frames);
    QObject::connect(&player, &OfflinePlayer::mediaStatusChanged, &player, [&](QMediaPlayer::MediaStatus status) {
        if (status == QMediaPlayer::LoadedMedia)
            player.play(); // whoever plays earlier sometimes doesn't hear that a film is broken
        if (face && status == QMediaPlayer::BufferedMedia)
            patience.setRemainingTime(LongestNight);
    });
    if (!player.open(data ? PlayedMedium(*data) : PlayedMedium(*path)))
        return E_FAIL;
    const auto isAtEnd = [&] {
        const QMediaPlayer::MediaStatus status = player.mediaStatus();
        return player.hasFailed() || status == QMediaPlayer::EndOfMedia || status == QMediaPlayer::InvalidMedia;
    };
    const QString title = withFile(NamedText("Looking at “%1”").text(), *path);
    waitFor(title, [&] { return patience.hasExpired() || isAtEnd() || (face ? isFound : player.duration() > 0); });
    if (player.duration() <= 0 && !player.hasFailed() && (!face || !first.isNull())) {
        // The player asks for it a few times, at growing intervals. A busy machine has played a short sound by then.
        constexpr int Moment = 3000;
        patience.setRemainingTime(Moment);
        waitFor(title, [&] { return patience.hasExpired() || player.duration() > 0; });
    }
    *length = player.duration();
    player.stop();
    if (face)
        *face = first;
    return face && face->isNull() ? E_FAIL : S_OK;
}
