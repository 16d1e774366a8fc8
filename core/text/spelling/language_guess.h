#pragma once
#include <QString>

/// What language a text is probably in, as the number that files and scripts have for it; 0 when nothing tells.
int guessLanguage(const QString &text);
/// The same by its letters alone. Where they fit several languages, people write one that their computer has a dictionary for.
int guessLanguageOfLetters(const QString &letters);
