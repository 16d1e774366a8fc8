#pragma once
// What copies of a text must not lose, however plain they are.
#include "core/text/text_stream_face.h"

#include <QString>

#include <vector>

class KTextFontBase;
class KTextStreamBase;

struct TextMarks {
    int position = 0; ///< positive: raised, negative: lowered
    bool bold = false, italic = false, underline = false, strike = false;
    QString link; ///< the address that a click leads to
    friend bool operator==(const TextMarks &a, const TextMarks &b)
    {
        return a.position == b.position && a.bold == b.bold && a.italic == b.italic && a.underline == b.underline && a.strike == b.strike
            && a.link == b.link;
    }
};

struct MarkedRange {
    TxBeanGCPRange range;
    TextMarks marks;
};
/// In order, each as long as it can be. Equations have no marks.
std::vector<MarkedRange> markedRangesOf(AbstractTextStream *text, const TxBeanGCPRange &range);

/// Raised (positive) and lowered digits are signs of their own in plain text, or "10⁶" would be another number.
QString positionedSigns(QString text, int position);

/// Lines that end in line feeds, as people read them, and without signs that other programs take for orders.
/// isOfLineToLeft: of a line with Hebrew or Arabic letters, which need the signs that turn parts of it round.
QString wordsForOthers(QString text, bool isOfLineToLeft = false);

/// What people see there: shownText without letters that nobody sees. Paragraphs and lines end as they are stored.
QString seenWords(KTextStreamBase *text, const TxBeanGCPRange &range);
/// The same for other programs: one line feed for each paragraph and line. isOfLineToLeft: see wordsForOthers.
QString plainTextOf(KTextStreamBase *text, const TxBeanGCPRange &range, bool isOfLineToLeft = false);

/// The address that a click on such characters leads to; empty without one.
QString linkOf(KTextFontBase *font);

struct ParagraphNumber {
    int style = 3, first = 1; ///< of its list
    int shown = 0; ///< 0: it has none
};
/// Of the paragraph that begins there.
ParagraphNumber paragraphNumberAt(AbstractTextStream *text, int start);
