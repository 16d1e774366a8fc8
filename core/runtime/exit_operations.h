#pragma once
#include <QString>

/// Where crashed runs leave their reports, one file each, named by the process.
QString crashFolder();

/// For the crash handler: the operations that are open, one line each. Takes no lock and no memory.
void writeOpenOperations(int file);
