#pragma once
#include <QString>

constexpr int NameLine = 70; ///< letters that boxes show side by side

/// A stranger's name or address for a question: in the order in which it stands, no wider than the screen, and never so long that the rest of the
/// question is out of sight.
QString readableName(const QString &name, int longest);
/// The same for the name of a file. Without this, it could ask something else in our voice.
QString fileInQuestion(const QString &path);
