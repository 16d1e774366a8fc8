#pragma once
// The file that says which commands exist, what they look like and where they stand.
#include <QDomDocument>
#include <QStringList>

/// Reads a description with everything that it includes; read once per process and path.
/// A null document when the file can't be read; faults of included files are added to `faults`.
QDomDocument loadDescription(const QString &path, QStringList *faults);
/// Forgets what was read, so that the next window sees the file as it is now.
void forgetDescriptions();
