#pragma once
#include <QByteArray>

/// The medium of this room, which lies with the window's process. The engine finds it under its address, and nothing else.
namespace MediumSource {

constexpr char Address[] = "medium:///";

/// Before the first player.
void teach();
/// Where it is asked for.
void setSocket(int socket);
void open(qint64 size);
/// Grows as it is read, and while somebody waits for that.
quint64 progress();
/// By which its pictures have to be turned, once it plays.
int turn();
bool isIt(const char *element);

}
