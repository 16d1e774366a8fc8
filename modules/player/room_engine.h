#pragma once
#include <QImage>

/// The media engine of a room, in which a stranger's film chooses what unpacks it.
namespace RoomEngine {

/// Before the first player.
void prepare();
/// What most films need, and whoever waits for the first sound doesn't.
void loadUsualParts();
/// Grows while anything passes between the parts of a player.
quint64 progress();
/// What the medium shows after so many milliseconds, null when nobody can tell.
QImage pictureAt(qint64 time);

}
