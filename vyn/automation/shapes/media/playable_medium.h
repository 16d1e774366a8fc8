#pragma once
#include <QByteArray>

/// Whether these bytes are a sound or film of their own. Playlists, descriptions of streams and films that only name
/// another one are not: whoever plays them asks the servers that they name.
bool isPlayableMedium(const QByteArray &bytes);

/// The same of a file; it reads no more of it than it must.
bool isPlayableFile(const QString &path);
