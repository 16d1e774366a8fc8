#pragma once
// How texts are cut for scripts.
#include "vyn/automation/text/text_calls.h"

enum class TextUnit { Whole, Paragraph, Line, Run, Character, Word, Sentence };

/// The parts of a stretch in order. A part that reaches over its ends is cut there.
std::vector<TxBeanGCPRange> unitsOf(const TextPiece &piece, TextUnit unit);
int unitCount(const TextPiece &piece, TextUnit unit);
/// length units from the start-th on, as far as there are any; a start behind the last one takes the last one. From 1;
/// -1 where a number isn't given.
TxBeanGCPRange unitsFrom(const TextPiece &piece, TextUnit unit, int start, int length);

/// The visual that shows the text, also where nobody sees it. Null without a pane.
drawing::AbstractTextframeVisual *visualOf(const TextPiece &piece);

/// The first match of a pattern of the basic kind (POSIX) from a position on. Fields (U+FFFC) match nothing. Without regard to case wide letters count
/// as ordinary ones, unless matchWidth says otherwise. A negative start: none, or the pattern is no valid one.
TxBeanGCPRange findPattern(const QString &text, const QString &pattern, int from, bool matchCase, bool wholeWords,
    bool matchWidth = false);
