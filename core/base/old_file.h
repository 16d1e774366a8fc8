#pragma once
#include <QFile>

/// For overwriteFile: only the file that a new one would replace.
bool openToOverwrite(QFile &target);
