#pragma once
#include <QString>

/// As the system finds it, without links; empty when there is nothing. At once, however deep archives made their folders, and however often links lead
/// through them.
QString placeWithoutLinks(const QString &path);
/// The file itself, links followed; what does not exist keeps its name. Asks the disk.
QString realPath(const QString &path);
/// The same as it was when somebody asked last: for files whose folder may not answer any more. The path itself if nobody did.
QString knownRealPath(const QString &path);
