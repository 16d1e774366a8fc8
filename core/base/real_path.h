#pragma once
#include <QString>

/// The file itself, links followed; what does not exist keeps its name. Asks the disk.
QString realPath(const QString &path);
/// The same as it was when somebody asked last: for files whose folder may not answer any more. The path itself if nobody did.
QString knownRealPath(const QString &path);
