#pragma once
#include <QString>

/// What language a text is probably in, as the number that files and scripts have for it; 0 when nothing tells.
int guessLanguage(const QString &text);
