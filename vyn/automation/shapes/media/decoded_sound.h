#pragma once
// What is heard in sounds and films, decoded by the system's media tools.
#include <QString>

class QTemporaryDir;

enum class DecodedSound { Samples, Wav };
constexpr int DecodedRate = 44100, DecodedChannels = 2; ///< of 16 bits

/// Into a file of a folder for it alone, as hours of sound don't fit into memory. False when nothing can be heard in it.
/// seconds: what follows isn't wanted. A few kilobytes may hold weeks of silence.
bool decodeSound(const QString &from, const QString &to, DecodedSound as, double seconds = 6 * 3600);

/// The sound as slides hold it: the file itself, or one in the folder that is made of it. Empty when nobody can hear it.
QString wavOfSound(const QString &path, const QTemporaryDir &folder);
