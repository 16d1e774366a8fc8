#pragma once
#include <QMediaPlayer>

/// Plays files and nothing else: whatever a medium says, nobody outside of this computer is asked for anything.
class OfflinePlayer : public QMediaPlayer {
public:
    OfflinePlayer();
    /// False if the file is no medium of its own; nothing plays then.
    bool open(const QString &path);
};
