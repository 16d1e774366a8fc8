#pragma once
#include <QString>

#include <functional>

/// Opens a file or folder in the program that people use for such names. The desktop would look into it and choose for itself: a stranger's photo may
/// be a program, too. False where there is none. Tests stand in its place.
extern std::function<bool(const QString &)> openInItsProgram;
