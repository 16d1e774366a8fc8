#pragma once
#include "core/base/types.h"
#include "core/text/east_asian.h"

#include <QStringList>

/// Asks in which letters; keeps the answer as the user's settings.
constexpr int ChineseDialog = 0x5021;
/// The selected text, all that is selected holds, or the whole presentation. Inside the caller's step; S_FALSE: it is so already.
HRESULT convertChinese(ChineseScript script, bool inContext);

/// Written as the word is: in capitals, or with one.
QStringList collectSynonymSuggestions(const QString &word, int language);
