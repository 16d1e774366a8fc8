#pragma once
#include <QProcess>

/// Lets the system's media tools read files and nothing else, whatever these say.
void keepOffline(QProcess *process);
