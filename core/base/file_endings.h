#pragma once
#include <QString>

/// "talk.odp", unlike "talk 1.2" or "Dr. No": a document of ours under such a name would pass for one of that kind.
bool endsAsKnownKind(const QString &path);
