#pragma once
#include <QImage>

#include <functional>

/// The media engine of a room, in which a stranger's film chooses what unpacks it.
namespace RoomEngine {

/// Before the first player.
void prepare();
/// What most films need, and whoever waits for the first sound doesn't.
void loadUsualParts();
/// Before the first picture, for which the player's clock waits, this gets the size of all.
void setPreparation(std::function<void(const QSize &size)> prepare);
/// Grows while anything passes between the parts of a player.
quint64 progress();
/// What the medium shows after so many milliseconds, null when nobody can tell.
QImage pictureAt(qint64 time);

}
