#pragma once
#include <QImage>

/// The media engine of a room, in which a stranger's film chooses what unpacks it.
namespace RoomEngine {

/// Before the first player. bytes, sound: where the medium comes from, and sounds go to.
void prepare(int bytes, int sound);
/// While nobody waits: most films need what takes longest to load.
void warmUp();
/// Grows while anything passes between the parts of a player.
quint64 progress();
/// What the medium shows after so many milliseconds, null when nobody can tell.
QImage pictureAt(qint64 time);

}
