#pragma once
#include <QByteArray>

/// Whether these bytes are a sound or film of their own. Playlists, descriptions of streams and films that only name
/// another one are not: whoever plays them asks the servers that they name.
bool isPlayableMedium(const QByteArray &bytes);

/// The same of a file; it reads no more of it than it must.
bool isPlayableFile(const QString &path);

/// By how many degrees clockwise its pictures have to be turned to stand upright: phones only note how they were held.
int turnOfFilm(const QString &path);
