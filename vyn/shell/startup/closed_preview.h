#pragma once

class QString;

/// From here on the process sees only that file and the program, and writes only into the folder of the picture. Before anything
/// else runs.
void shutInForPreview(const QString &file, const QString &picture);
