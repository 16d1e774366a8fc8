/*
 * Cuts texts into units such as words, lines or runs, picks units by number, and searches texts
 * with patterns. Units are spans in stream positions that follow each other without gaps.
 * Paragraphs, words and sentences depend on letters alone, so cutText keeps their last few cuts
 * and mends them after an edit, while runs and lines are asked from the stream or its visual each
 * time. For a search, findPattern has translated() rewrite the pattern for QRegularExpression and
 * runs it on the text behind the starting position.
 */
#include "vyn/automation/text/text_units.h"

#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/text/east_asian.h"
#include "core/text/letter_case.h"
#include "core/text/text_view_hit.h"
#include "vyn/automation/shapes/shape_actions.h"

#include <QRegularExpression>
#include <QTextBoundaryFinder>

using Ranges = std::vector<TxBeanGCPRange>;

// Asks the frame first and then looks for its shape in the drawing. The second way needs the
// shape's own text frame to be this one, which isn't so for a table's cell. Null when the text is
// shown nowhere.
drawing::AbstractTextframeVisual *visualOf(const TextPiece &piece)
{
    if (drawing::AbstractTextframeVisual *shown = piece.frame()->textVisual())
        return shown;
    drawing::AbstractShape *shape = piece.shape();
    drawing::ShapeTreeControl *drawing = shape && shape->textFrame() == piece.frame() ? drawingOf(shape) : nullptr;
    drawing::ShapeVisual *visual = drawing ? drawing->visualOf(shape) : nullptr;
    return visual ? visual->textFrameVisual() : nullptr;
}

/// next: where the unit that contains a position ends.
template <class Next> static Ranges cut(const TxBeanGCPRange &all, Next &&next)
{
    Ranges units;
    for (int at = all.start; at < all.end();) {
        // At least one letter further and at most to the end, so the loop ends even if next()
        // answers with at or less, and the last unit can't reach out of the range.
        const int end = std::min(std::max(next(at), at + 1), all.end());
        units.push_back({ at, end - at });
        at = end;
    }
    return units;
}

/// None of them reaches over the end of a paragraph.
static Ranges cutLetters(const QString &text, const TxBeanGCPRange &all, TextUnit unit)
{
    if (unit == TextUnit::Paragraph) {
        // The mark belongs to the paragraph that it ends: "one\rtwo" gives 4 and 3 letters.
        return cut(all, [&](int at) {
            const int mark = text.indexOf(QLatin1Char('\r'), at);
            return mark < 0 ? all.end() : mark + 1;
        });
    }
    // Words and sentences, each with the blanks behind it.
    const QString own = text.mid(all.start, all.length);
    // The finder sees just the range, so its positions start at 0 and are shifted by all.start on
    // the way in and out.
    QTextBoundaryFinder finder(unit == TextUnit::Word ? QTextBoundaryFinder::Word : QTextBoundaryFinder::Sentence, own);
    return cut(all, [&](int at) {
        finder.setPosition(at - all.start);
        int end = finder.toNextBoundary();
        // A boundary followed by a blank is passed over, so "one two" is cut into "one " and
        // "two". A paragraph mark counts as a blank and joins the word before it, but behind a
        // mark the unit ends, even if blanks follow.
        while (end >= 0 && end < own.size() && own[end].isSpace() && own[end - 1] != QLatin1Char('\r'))
            end = finder.toNextBoundary();
        return end < 0 ? all.end() : all.start + end;
    });
}

/// How many of the last or first letters are the same in both.
template <bool AtEnd> static int sameLetters(const QString &a, const QString &b, int most)
{
    // Whole blocks first, then single letters to find the exact place: 2500 equal letters take two
    // blocks and 452 single steps. most has to fit both strings, as areSame checks no bounds.
    constexpr int Block = 1024;
    const auto areSame = [&](int at, int count) {
        const int inA = AtEnd ? a.size() - at - count : at, inB = AtEnd ? b.size() - at - count : at;
        return std::equal(a.utf16() + inA, a.utf16() + inA + count, b.utf16() + inB);
    };
    int same = 0;
    for (const int step : { Block, 1 }) {
        while (same + step <= most && areSame(same, step))
            same += step;
    }
    return same;
}

namespace {

/// Scripts take one word after the other, and mostly change it: only its paragraph is cut anew.
class CutText {
public:
    // The range has no length and there are no units yet, so the first call of units() cuts the
    // whole text.
    CutText(const TextPiece &piece, TextUnit unit)
        : m_stream(piece.stream())
        , m_unit(unit)
        , m_all({ piece.start(), 0 })
    {
    }
    bool isOf(const TextPiece &piece, TextUnit unit) const { return piece.stream() == m_stream && unit == m_unit && piece.start() == m_all.start; }

    // Brings the units up to date. With "two" changed to "five" in "one two\rthree", more is 1 and
    // just 0 to 9 is cut anew. The two old words there give way to new ones, and "three" moves
    // from 8 to 9.
    const Ranges &units(const QString &text, const TxBeanGCPRange &all)
    {
        const int more = text.size() - m_text.size();
        // m_text shares its letters with the string it was copied from, and an edit of shared
        // letters makes Qt move them elsewhere. The same address therefore means the same text,
        // without comparing it.
        if (text.constData() == m_text.constData() && all == m_all)
            return m_units;
        // Mending works only if the range's end moved along with the text's end. Otherwise
        // everything is cut again.
        if (m_units.empty() || all.end() != m_all.end() + more) {
            m_units = cutLetters(text, all, m_unit);
        } else {
            const int shorter = std::min(text.size(), m_text.size());
            // What the start has claimed is taken off the limit for the end, so the two can't
            // overlap: from "aa" to "aaa" gives 2 and 0.
            const int before = sameLetters<false>(text, m_text, shorter), behind = sameLetters<true>(text, m_text, shorter - before);
            // Back to the start of the paragraph with the first changed letter. Without letters
            // before it the search is skipped, since lastIndexOf takes -1 as the last letter of
            // the text.
            const int from = std::max(before ? text.lastIndexOf(QLatin1Char('\r'), before - 1) + 1 : 0, all.start);
            // On to the first mark at or behind the last changed letter, and including it.
            const int mark = text.indexOf(QLatin1Char('\r'), std::max(text.size() - behind, from)), to = mark < 0 ? all.end() : std::min(mark + 1, all.end());
            const auto at = [this](int place) {
                return std::lower_bound(m_units.begin(), m_units.end(), place, [](const TxBeanGCPRange &unit, int start) { return unit.start < start; });
            };
            const Ranges changed = to > from ? cutLetters(text, { from, to - from }, m_unit) : Ranges();
            // to counts in the new text and the old units in the old one, hence to - more. Both
            // places are looked up before erase moves anything, and next ends up at the first unit
            // behind the new ones.
            const auto next = m_units.insert(m_units.erase(at(from), at(to - more)), changed.begin(), changed.end()) + int(changed.size());
            // Units behind the change keep their length and just move; more is negative when the
            // text got shorter.
            std::for_each(next, m_units.end(), [more](TxBeanGCPRange &unit) { unit.start += more; });
        }
        m_text = text;
        m_all = all;
        return m_units;
    }

private:
    const ITextStream *m_stream; ///< only compared
    TextUnit m_unit;
    TxBeanGCPRange m_all;
    QString m_text; ///< as it was cut
    Ranges m_units;
};

}

/// Its letters alone say where these begin and end.
static bool isCutByLetters(TextUnit unit)
{
    return unit == TextUnit::Paragraph || unit == TextUnit::Word || unit == TextUnit::Sentence;
}

// The reference points into known, so it holds only until the next call, which may move, mend or
// drop the entry.
static const Ranges &cutText(const TextPiece &piece, TextUnit unit)
{
    constexpr size_t Most = 4; // such as the words in the sentences of paragraphs
    static std::vector<CutText> known;
    auto found = std::find_if(known.begin(), known.end(), [&](const CutText &text) { return text.isOf(piece, unit); });
    if (found == known.end()) {
        if (known.size() == Most)
            known.pop_back();
        // New entries go to the front and the last one is dropped when the list is full. A hit
        // doesn't move its entry, so age counts and not use.
        found = known.insert(known.begin(), CutText(piece, unit));
    }
    const auto *stream = dynamic_cast<const KTextStreamBase *>(piece.stream());
    // A string taken from the stream's data keeps its address while nothing is edited, which is
    // what the quick check in units() needs. Other streams are asked for their text.
    return found->units(stream ? stream->data().text : piece.stream()->text(0, piece.stream()->GetLength()), piece.visible());
}

std::vector<TxBeanGCPRange> unitsOf(const TextPiece &piece, TextUnit unit)
{
    const TxBeanGCPRange all = piece.visible();
    AbstractTextStream *stream = piece.stream();
    switch (unit) {
    case TextUnit::Whole:
        return { all };
    case TextUnit::Run:
        return cut(all, [=](int at) {
            TxBeanGCPRange run;
            // Fills run with the stretch of equal format around the position; one that reaches out
            // of the range is clipped by cut.
            stream->GetCurTextFont(stream->LocateSpanGCP(at), nullptr, &run);
            return run.end();
        });
    case TextUnit::Line: {
        drawing::AbstractTextframeVisual *visual = visualOf(piece);
        KTextViewHitBase *hit = visual ? visual->viewHit() : nullptr;
        // Lines exist only where the text is laid out, so a text without a visual has none.
        if (!hit)
            return {};
        return cut(all, [=](int at) {
            const int line = hit->LocateLineIndex(at);
            // A line ends where the next one begins. The last one has no next, so the stream's
            // length stands in, and cut shortens that to the visible end.
            return line + 1 < hit->GetLineCount() ? hit->LocateLineFirstGcp(line + 1) : stream->GetLength();
        });
    }
    case TextUnit::Character:
        return cut(all, [](int at) { return at + 1; });
    case TextUnit::Paragraph:
    case TextUnit::Word:
    case TextUnit::Sentence:
        return cutText(piece, unit);
    }
    return {};
}

int unitCount(const TextPiece &piece, TextUnit unit)
{
    // Answered from the length, without a list that has an entry for each letter.
    if (unit == TextUnit::Character)
        return piece.visible().length;
    return int(isCutByLetters(unit) ? cutText(piece, unit).size() : unitsOf(piece, unit).size());
}

// Picks length units from the start-th on, counted from 1. In "one two three" the words from 2 on
// with length 5 are first = 1 and last = 2, which gives 9 letters at 4. Too high a start gives the
// last unit, and too great a length stops at the end.
TxBeanGCPRange unitsFrom(const TextPiece &piece, TextUnit unit, int start, int length)
{
    const TxBeanGCPRange all = piece.visible();
    const int from = start > 0 ? start - 1 : 0;
    // Neither was given, so the whole text is meant.
    if (start <= 0 && length < 0)
        return all;
    if (!length && unit == TextUnit::Character) // a place between letters
        return { all.start + std::min(from, all.length), 0 };
    if (!length || !all.length)
        return { all.start, 0 };
    // A start without a length stands for one unit.
    const int count = length < 0 ? 1 : length;
    if (unit == TextUnit::Character) {
        // In a text of 5 letters, start 9 with count 3 gives first = 4 and one letter.
        const int first = std::min(from, all.length - 1);
        return { all.start + first, std::min(count, all.length - first) };
    }
    // Holds the list that units refers to when it was made here; cached cuts are used in place
    // without a copy.
    const Ranges others = isCutByLetters(unit) ? Ranges() : unitsOf(piece, unit);
    const Ranges &units = isCutByLetters(unit) ? cutText(piece, unit) : others;
    if (units.empty())
        return { all.start, 0 };
    const size_t first = std::min(size_t(from), units.size() - 1),
                 last = std::min(first + size_t(count), units.size()) - 1;
    return { units[first].start, units[last].end() - units[first].start };
}

// ---- Patterns ----

/// Letters that stand for themselves. Wide signs are no syntax, though the text is searched as if it had ordinary ones.
static QString literal(const QString &letters, bool anyWidth)
{
    // Regular expressions don't know the capitals of Turks, and take a long s for every other.
    QString same;
    for (const QChar each : QStringLiteral("iI\u0131\u0130sS\u017F")) {
        if (anyWidth && letters.size() == 1 && isSameLetter(each, letters[0]))
            same += each;
    }
    // The ignoring of case is switched off inside the group, so exactly the listed letters match.
    if (!same.isEmpty())
        return QStringLiteral("(?-i:[%1])").arg(same);
    // Widths are changed before escaping, so a wide bracket becomes an ordinary one that is then
    // escaped and stays a letter.
    return QRegularExpression::escape(anyWidth ? withUsualWidths(letters) : letters);
}

/// A bracket expression from its "[" on, as regular expressions of the program's kind write it.
static QString brackets(const QString &pattern, int &at, bool anyWidth)
{
    // at stands on the "[" and is left on the closing "]", so that the caller's loop goes on
    // behind it. A "]" right after "[" or "[^" is a member of the set and doesn't close it.
    int end = at + 1;
    if (end < pattern.size() && pattern[end] == QLatin1Char('^'))
        ++end;
    if (end < pattern.size() && pattern[end] == QLatin1Char(']'))
        ++end;
    while (end < pattern.size() && pattern[end] != QLatin1Char(']')) {
        const int close =
            pattern.midRef(end, 2) == QLatin1String("[:") ? pattern.indexOf(QLatin1String(":]"), end) : -1;
        // A class such as [:alpha:] is skipped as a whole, or its own "]" would end the set too
        // early.
        end = close < 0 ? end + 1 : close + 2;
    }
    QString set = pattern.mid(at, end - at + 1);
    at = end;
    // A backslash is an ordinary member in these sets, while QRegularExpression would take it as
    // an escape.
    set.replace(QLatin1Char('\\'), QLatin1String("\\\\"));
    QString out;
    for (const QChar c : qAsConst(set))
        out += anyWidth && withUsualWidths(c) != c ? literal(c, true) : QString(c);
    return out;
}

// Groups and counts are written \( \) \{ \} in these patterns, and bare ones are letters.
// QRegularExpression has it the other way round, so the backslash is taken off the former and put
// before the latter. A pattern that can't be translated gives an invalid expression, which
// findPattern answers with no match.
static QString translated(const QString &pattern, bool anyWidth)
{
    QString out;
    bool atStart = true; // of the pattern or of a group, where "*" and "^" have other meanings
    for (int i = 0; i < pattern.size(); ++i) {
        const QChar c = pattern[i], next = i + 1 < pattern.size() ? pattern[i + 1] : QChar();
        const bool begins = atStart;
        // Holds for one place only; just an opening group or a leading "^" sets it again.
        atStart = false;
        if (c == QLatin1Char('\\')) {
            // Drops the backslash alone; the letter itself comes in the next round.
            if (next.unicode() > 0x7F)
                continue; // no syntax anyway
            ++i;
            atStart = next == QLatin1Char('(');
            const bool isSyntax = QStringLiteral("(){}").contains(next);
            out += isSyntax || next.isNull() ? QString(next.isNull() ? c : next) : QLatin1Char('\\') + QString(next);
        } else if (c == QLatin1Char('[')) {
            const bool isNegated = next == QLatin1Char('^');
            // A negated set would take U+FFFC too, so the look ahead keeps it out, as the set for
            // "." does.
            out += isNegated ? QStringLiteral("(?:(?!\uFFFC)%1)").arg(brackets(pattern, i, anyWidth)) : brackets(pattern, i, anyWidth);
        } else if (c == QLatin1Char('.')) {
            out += QStringLiteral("[^\\n\\r\uFFFC]");
        } else if (c == QLatin1Char('^') && begins) {
            out += c;
            atStart = true;
        } else if ((c == QLatin1Char('*') && !begins)
            || (c == QLatin1Char('$') && (next.isNull() || pattern.midRef(i + 1, 2) == QLatin1String("\\)")))) {
            out += c;
        } else {
            // Both halves of a surrogate pair go out together, so that a "*" behind them repeats
            // the whole sign.
            const int units = c.isHighSurrogate() && next.isLowSurrogate() ? 2 : 1;
            out += literal(pattern.mid(i, units), anyWidth);
            i += units - 1;
        }
    }
    return out;
}

TxBeanGCPRange findPattern(
    const QString &text, const QString &pattern, int from, bool matchCase, bool wholeWords, bool matchWidth)
{
    // Either wish for exactness turns off the levelling of widths, in the pattern and in the text
    // alike, since the two have to be treated the same.
    const bool exact = matchCase || matchWidth;
    QString expression = translated(pattern, !exact);
    if (wholeWords)
        expression = QStringLiteral("\\b(?:%1)\\b").arg(expression);
    const QRegularExpression finder(expression,
        QRegularExpression::MultilineOption
            | (matchCase ? QRegularExpression::NoPatternOption : QRegularExpression::CaseInsensitiveOption));
    // What lies before the position is no part of the text.
    const QString searched = exact ? text.mid(from) : withUsualWidths(text.mid(from));
    // from may equal the text's size, where just an empty match is possible. Outside the text, or
    // with an invalid expression, the default match stands for none.
    const QRegularExpressionMatch match =
        finder.isValid() && from >= 0 && from <= text.size() ? finder.match(searched) : QRegularExpressionMatch();
    // The search began at from, so it is added again: a match at 2 after starting at 3 is at 5.
    return match.hasMatch() ? TxBeanGCPRange { from + match.capturedStart(), match.capturedLength() }
                            : TxBeanGCPRange { -1, 0 };
}
