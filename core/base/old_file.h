#pragma once
#include <QFile>

/// For overwriteFile: only the file that a new one would replace.
bool openToOverwrite(QFile &target);
/// In some folders files may be changed, but not replaced.
bool mayOverwrite(const QString &path);

/// Whoever reads from a file bit by bit takes a copy before its content changes; false when one couldn't. Set by the reader of packages.
extern bool (*leaveOldFile)(const QString &path);
