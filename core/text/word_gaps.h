#pragma once
#include "core/text/text_stream_face.h"

// Words that are dragged elsewhere leave and bring blanks as people would type them.

/// Of a script that leaves no room between words: only a dictionary tells them apart.
bool joinsWords(QChar letter);

/// The range begins and ends with words of a language that parts them by blanks.
bool areWholeWords(ITextStream *text, const TxBeanGCPRange &range);
/// Parts them from their new neighbours; answers the range without the blanks that came in.
TxBeanGCPRange partWords(ITextStream *text, TxBeanGCPRange words);
/// Two blanks, or one at a border, are left where words were taken out.
void closeWordGap(ITextStream *text, int at);
