#pragma once
// What people read in a terminal.
#include <QString>

#include <algorithm>

namespace zrt {

/// Names of files may hold signs that a terminal takes for commands.
inline QString forTerminal(QString text)
{
    const auto isCommand = [](QChar sign) { return sign.category() == QChar::Other_Control && sign != QLatin1Char('\n') && sign != QLatin1Char('\t'); };
    std::replace_if(text.begin(), text.end(), isCommand, QChar(QChar::ReplacementCharacter));
    return text;
}

}
