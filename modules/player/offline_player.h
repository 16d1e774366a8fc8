#pragma once
#include <QImage>
#include <QMediaPlayer>

/// Plays files and nothing else: whatever a medium says, nobody outside of this computer is asked for anything.
class OfflinePlayer : public QMediaPlayer {
public:
    OfflinePlayer();
    /// False if the file is no medium of its own; nothing plays then.
    bool open(const QString &path);
};

/// What a film shows after so many milliseconds, null when nobody can tell. No events run meanwhile.
QImage pictureOfFilm(const QString &path, qint64 time);
