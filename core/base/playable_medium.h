#pragma once
#include <QByteArray>

#include <functional>

/// What a medium says of itself, without its pictures and sounds: all that the others here look at, however long it is.
/// read: what lies at a place, at most so many bytes.
QByteArray descriptionOfMedium(const std::function<QByteArray(qint64 place, qint64 count)> &read);
QByteArray descriptionOfFile(const QString &path);

/// Whether these bytes are a sound or film of their own. Playlists, descriptions of streams and films that only name
/// another one are not: whoever plays them asks the servers that they name.
bool isPlayableMedium(const QByteArray &bytes);

bool isPlayableFile(const QString &path);

/// By how many degrees clockwise its pictures have to be turned to stand upright: phones only note how they were held.
int turnOfFilm(const QByteArray &bytes);
