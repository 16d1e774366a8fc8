#pragma once
#include <QImage>
#include <QMediaPlayer>

#include <functional>

/// Plays files and nothing else: whatever a medium says, nobody outside of this computer is asked for anything.
class OfflinePlayer : public QMediaPlayer {
public:
    OfflinePlayer();
    /// False if the file is no medium of its own; nothing plays then.
    bool open(const QString &path);
    /// Degrees clockwise that its pictures need to stand upright.
    int turn() const { return m_turn; }

private:
    int m_turn = 0;
};

/// The first player of the program has to look through all plug-ins, which may take a second: here that happens in the
/// background. use: called on the window's thread then.
void whenMediaCanPlay(std::function<void()> use);

/// What a film shows after so many milliseconds, null when nobody can tell. No events run meanwhile.
QImage pictureOfFilm(const QString &path, qint64 time);
