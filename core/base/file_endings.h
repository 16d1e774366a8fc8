#pragma once
#include <QMimeType>
#include <QString>

/// By its name alone. The toolkit's way looks for the file, also where documents name one on a host that would be called for it.
QMimeType kindByName(const QString &path);
/// "talk.odp", unlike "talk 1.2" or "Dr. No": a document of ours under such a name would pass for one of that kind.
bool endsAsKnownKind(const QString &path);
