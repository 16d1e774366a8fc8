#pragma once
// Measures running shows: the player tells what it does over a local socket, a host in the program writes it into a file.
// Off unless settings or the command line ask for it.
#include "vyn/show/monitor/player_mon_records.h"

#include <QStringList>

enum class PlayerMonMode : qint32 { Off, CaptureScreen, FrameRate, FrameProcessTime };

struct PlayerMonConfig {
    static PlayerMonConfig &instance(); ///< settings, group "playermon", unless something changed it since
    /// Of whoever listens: he may ask for other measures while a show runs.
    void read(QDataStream &package);
    bool isPlayerMonOn() const { return mode != PlayerMonMode::Off; }

    PlayerMonMode mode = PlayerMonMode::Off;
    qint32 capScrElapse = 100; ///< milliseconds between two pictures of the show
    QString capScrSaveDirectory = QStringLiteral("./playermon/");
    // For tools that set them: this player has neither.
    bool disableDynFrame = false, disableVSync = false;
    QString dumpInfo {}; ///< the file
    bool disableCapturePics = false; ///< the times of pictures without the pictures
};

/// "-dumpinfo=FILE -capscrsaveto=FOLDER -capscrelapse=MILLISECONDS", or nothing begins.
bool startPlayerMonByCommandLine(const QStringList &arguments);
bool startPlayerMonBySettings();
void stopPlayerMon();

// For the player, on the program's thread. Each tells what the mode wants to know, and nothing else.
void sendPlayStartIfNeeded();
void sendPlayEndIfNeeded();
void sendSlideStartIfNeeded(int index);
void sendTransitionStartIfNeeded(int index, const QString &detail);
void sendFpsIfNeeded(int fps);
void sendFrameProcessTimeIfNeeded(qint64 milliseconds);
void sendSceneClipIfNeeded(const QString &objs);
void sendCaptureScreenClipIfNeeded(const QString &path);
void sendTimeStampIfNeeded(qint64 milliseconds);
