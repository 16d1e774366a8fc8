#pragma once
#include "core/base/com_object.h"
#include "modules/player/offline_player.h"
#include "modules/player/video_frames.h"
#include "vyn/api/interfaces/media.h"

#include <QElapsedTimer>

#include <optional>

/// What plays in shows and on slides: the only place that knows of cuts, fades and loops.
class KMediaGraph : public IKMediaGraph {
    Z_MAP_BEGIN(KMediaGraph)
    Z_ITEM(IKMediaGraph)
    Z_MAP_END
public:
    void init(const MediaRequest &request);

    HRESULT Run() override;
    HRESULT Pause() override;
    HRESULT Resume() override;
    HRESULT Stop() override;
    HRESULT SetPosition(qint64 time) override;
    qint64 GetPosition() override;
    qint64 GetDuration() override;
    State GetState() override;
    Error GetError() override { return m_error; }
    HRESULT SetSettings(const MediaSettings &settings) override;
    MediaSettings GetSettings() override { return m_settings; }
    QImage GetPicture() override;

protected:
    virtual ~KMediaGraph();

private:
    void makePlayer();
    /// Once: what is packed in its document is unpacked then.
    void open();
    void end();
    /// Keeps to the part that is to be heard, which grows loud and fades.
    void follow();
    /// Plays on from there, with another player.
    void startAnew(qint64 position);
    /// True if what failed begins again.
    bool tryAgain();
    /// The same for what stood still.
    bool wakeUp();
    void tell();
    void goToSought();

    MediaSettings m_settings;
    std::function<void()> m_changed;
    zbase::tv_stdptr<IKExObjAtom> m_medium;
    QString m_folder;
    bool m_mayPlay = true;
    std::optional<PlayedMedium> m_played; ///< once it is open
    std::optional<VideoFrames> m_frames;
    std::unique_ptr<OfflinePlayer> m_player; // goes before what it paints on
    Error m_error = NoError;
    QElapsedTimer m_sinceMove; ///< while it plays
    qint64 m_lastPosition = -1;
    bool m_hasMoved = false; ///< since the player was made
    qint64 m_sought = -1; ///< where it goes as soon as it can; -1: it is there
    bool m_isAtEnd = false; ///< its last picture stays
};
