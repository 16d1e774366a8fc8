#pragma once
#include <QtGlobal>

/// How sounds leave a room: as plain samples, some time before they should be heard, for the window's process to play them.
namespace RoomSound {

constexpr char Element[] = "roomsound";
/// Nanoseconds for which pictures and sounds wait until the first is heard: so long it takes to wake the sound device.
constexpr qint64 Delay = 100000000;

/// Before the first player.
void teach();
/// Where they go.
void setSocket(int socket);
void setInStep(bool isInStep);
/// What is sent from now on belongs to the order of that number.
void setOrders(quint32 orders);

}
