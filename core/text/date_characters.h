#pragma once
#include <QString>

/// All characters that dates and times of a language show on some day. 0: the program's language.
QString charactersOfDates(int language);
