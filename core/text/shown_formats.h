#pragma once
// Numbers of a text that programs take in different ways once they are odd: as they are shown here, and saved for others.
#include "core/text/text_format.h"
#include "core/text/text_stream_face.h"

#include <optional>

/// The line spacing with which a paragraph is seen, packed, where its own leaves no room for its words.
std::optional<int> txEnlargedSpacing(ITextStream *stream, int paragraph);
/// Between letters, in hundredths of a point as files have it: never so much that some leave their word, since old files know none.
int txLetterSpacing(KTextFontBase *font);
/// Those without have no room behind them either.
bool txHasWidth(const QString &text, int at);
/// How many characters from there on all have a width, or all none.
int txStretch(const QString &text, int from, int end);
