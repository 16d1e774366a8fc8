/*
 * Looks at the letters around a position and inserts or deletes single blanks, so that words which
 * move stay apart from their neighbours. One function tells whether a range consists of whole
 * words, one parts inserted words from what surrounds them, and one closes the gap they left. They
 * read letters through letterAt(), whose null character beyond the text spares them special cases
 * at its borders.
 */
#include "core/text/word_gaps.h"

#include "core/text/text_ids.h"

/// Nothing outside of the text.
static QChar letterAt(ITextStream *text, int at)
{
    return at >= 0 && at < text->GetLength() ? QChar(text->GetTextChar(at)) : QChar();
}

bool joinsWords(QChar letter)
{
    switch (letter.script()) {
    case QChar::Script_Han:
    case QChar::Script_Hiragana:
    case QChar::Script_Katakana:
    case QChar::Script_Thai:
    case QChar::Script_Lao:
    case QChar::Script_Khmer:
    case QChar::Script_Myanmar: return true;
    default: return false;
    }
}

static bool isPartedByBlanks(QChar letter)
{
    return letter.isLetterOrNumber() && !joinsWords(letter);
}

/// What a word never follows closely.
static bool isWordBefore(QChar letter)
{
    return isPartedByBlanks(letter) || QStringLiteral(",;:!?)").contains(letter);
}

static bool insertBlank(ITextStream *text, int at)
{
    return SUCCEEDED(text->InsertText(at, 0, u" ", 1, nullptr, 0));
}

// Both ends must be letters or digits with none right outside: "and" passes in "you and me", but
// not in "hand".
bool areWholeWords(ITextStream *text, const TxBeanGCPRange &range)
{
    return range.length > 0 && isPartedByBlanks(letterAt(text, range.start)) && isPartedByBlanks(letterAt(text, range.end() - 1))
        && !isPartedByBlanks(letterAt(text, range.start - 1)) && !isPartedByBlanks(letterAt(text, range.end()));
}

TxBeanGCPRange partWords(ITextStream *text, TxBeanGCPRange words)
{
    // The end goes first, as a blank there doesn't move the start. With the range 3, 3 inside
    // "oldnewtext", blanks come in at 6 and at 3, and the answer is 4, 3.
    if (isPartedByBlanks(letterAt(text, words.end())))
        insertBlank(text, words.end());
    if (isWordBefore(letterAt(text, words.start - 1)) && insertBlank(text, words.start))
        ++words.start;
    return words;
}

void closeWordGap(ITextStream *text, int at)
{
    const QChar blank = QLatin1Char(' '), before = letterAt(text, at - 1), after = letterAt(text, at);
    const auto isBorder = [](QChar letter) { return letter.isNull() || letter == QChar(TxParagraphMark); };
    const bool isLaterOne = after == blank && (before == blank || isBorder(before));
    const bool isFormerOne = before == blank && (isBorder(after) || QStringLiteral(".,;:!?)").contains(after));
    // At most one blank goes: the one at the position, or the one before it.
    const TxBeanGCPRange superfluous { isLaterOne ? at : at - 1, 1 };
    if (isLaterOne || isFormerOne)
        text->DeleteText(&superfluous, 1, 1, 0);
}
