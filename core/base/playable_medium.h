#pragma once
#include <QByteArray>
#include <QSize>

#include <functional>

/// What a medium says of itself, without its pictures and sounds: all that the others here look at, however long it is.
/// read: what lies at a place, at most so many bytes.
QByteArray descriptionOfMedium(const std::function<QByteArray(qint64 place, qint64 count)> &read);
QByteArray descriptionOfFile(const QString &path);

/// Whether these bytes are a sound or film of their own. Playlists, descriptions of streams and films that only name
/// another one are not: whoever plays them asks the servers that they name.
bool isPlayableMedium(const QByteArray &bytes);

bool isPlayableFile(const QString &path);

/// What a packed picture of a film says of its own size, whatever the film does. Null for most, which are told as changes of the one before;
/// the first bytes are enough. Knows VP8 and VP9.
QSize sizeOfPackedPicture(const QByteArray &start);

/// The same for AV1, which may say it anywhere in what it gives the decoder at once.
QSize sizeOfAv1Pictures(const QByteArray &packet);

/// By how many degrees clockwise its pictures have to be turned to stand upright: phones only note how they were held.
int turnOfFilm(const QByteArray &bytes);
