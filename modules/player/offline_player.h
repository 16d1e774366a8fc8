#pragma once
#include "modules/player/played_medium.h"

#include <QImage>
#include <QMediaPlayer>

#include <functional>

/// Plays files and nothing else: whatever a medium says, nobody outside of this computer is asked for anything.
class OfflinePlayer : public QMediaPlayer {
public:
    OfflinePlayer();
    /// False if nothing plays.
    bool open(const PlayedMedium &medium);
    int turn() const { return m_medium.turn(); }

private:
    PlayedMedium m_medium;
};

/// The first player of the program has to look through all plug-ins, which may take a second: here that happens in the
/// background. use: called on the window's thread then.
void whenMediaCanPlay(std::function<void()> use);

/// What a film shows after so many milliseconds, null when nobody can tell. No events run meanwhile.
QImage pictureOfFilm(const PlayedMedium &medium, qint64 time);
