// How keys move the caret and select.
#include "core/text/math_face.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"

#include <algorithm>

// --------------------------------------------------------------------------------------------------------------- units

int KTxFilterHelper::__GetLength() const
{
    // The stream counts the closing paragraph mark, but the caret can't stand behind it, so the
    // last place is one less: for "ab" and its mark GetLength() gives 3 and the caret goes from 0
    // to 2. The same number serves as the far edge in the moving methods. Without a stream it is
    // 0.
    AbstractTextStream *stream = textStream();
    return stream ? stream->GetLength() - 1 : 0;
}

TxBeanGCPRange KTxFilterHelper::paragraphAt(int pos) const
{
    TxBeanGCPRange range { 0, 0 };
    AbstractTextStream *stream = textStream();
    if (stream)
        stream->GetCurTextPara(stream->LocateParaGCP(pos), nullptr, &range);
    return range;
}

// Units other than words get the whole paragraph. The end is cut back to the place before the
// closing mark: with "ab" and its mark as the only paragraph, { 0, 3 } becomes { 0, 2 }.
TxBeanGCPRange KTxFilterHelper::unitAt(int pos, int unit) const
{
    AbstractTextStream *stream = textStream();
    TxBeanGCPRange range = paragraphAt(pos);
    if (unit == TxSelWords) {
        // Behind a line's end its last word is meant: typing over the mark would join the next line.
        if (pos > range.start && stream->GetTextChar(pos) == TxParagraphMark)
            --pos;
        // Both start from pos, so a call that finds nothing leaves an empty range there instead of
        // numbers that were never set.
        int start = pos, end = pos;
        stream->FindSegmentation(pos, 0, &start, 0);
        stream->FindSegmentation(pos, 1, &end, 0);
        range = { start, end - start };
    }
    // The last mark can't be taken out.
    range.length = qMin(range.end(), __GetLength()) - range.start;
    return range;
}

// A line break inside a paragraph counts as blank, a paragraph mark doesn't, though Qt may take
// its character for a space. The loops in wordEdge rely on this to halt at marks.
static bool isBlank(WCHAR character)
{
    return character == TxLineBreak || (character != TxParagraphMark && QChar(character).isSpace());
}

// In "one two" with its mark at 7 and "three" from 8 on, the way forward from 0 stops at 4, 7 and
// 8, and the way back from 8 at 7, 4 and 0. A mark is a step of its own in both directions.
int KTxFilterHelper::wordEdge(int pos, bool back) const
{
    AbstractTextStream *stream = textStream();
    const int length = __GetLength();
    // To the start of a word in both directions, with a stop at the end of each paragraph.
    if (back) {
        if (pos <= 0)
            return 0;
        int at = pos - 1;
        if (stream->GetTextChar(at) == TxParagraphMark)
            return at;
        while (at > 0 && isBlank(stream->GetTextChar(at)))
            --at;
        // Only blanks lay between the caret and the mark before it, so the paragraph begins with
        // them. The caret stops at the paragraph's start; the mark is crossed with the next step.
        if (stream->GetTextChar(at) == TxParagraphMark)
            return at + 1;
        stream->FindSegmentation(at, 0, &at, 0);
        return at;
    }
    if (pos >= length)
        return length;
    if (stream->GetTextChar(pos) == TxParagraphMark)
        return pos + 1;
    int at = pos;
    if (!isBlank(stream->GetTextChar(at)))
        stream->FindSegmentation(at, 1, &at, 0);
    // On a blank the segmentation isn't asked at all, since the next word starts where the blanks
    // end. The bound keeps the caret from passing the closing mark.
    while (at < length && isBlank(stream->GetTextChar(at)))
        ++at;
    return at;
}

// Up and down count in lines, or in paragraphs with Ctrl; the other keys count in characters, or
// in words with Ctrl. The key has to be turned for vertical text before, because the unit hangs on
// its direction.
int KTxFilterHelper::__ParseUnit(ULONG key, ZAV_ShiftState shift) const
{
    const bool across = key == KeyUpArrow || key == KeyDownArrow;
    return shift & CtrlKey ? (across ? TxSelParagraphs : TxSelWords) : (across ? TxSelLines : TxSelCharacters);
}

// -------------------------------------------------------------------------------------------------------------- moving

HRESULT KTxFilterHelper::moveAlong(int unit, int count, bool extend, bool back)
{
    const ZavRenderCache *text = GetRenderCache();
    if (!text || !m_selection)
        return E_FAIL;
    const int edge = back ? 0 : __GetLength();
    // A negative place means that none is remembered. After a sideways move lineMove() has to
    // measure the column anew, or up and down would jump back to the old one.
    m_selection->setXPos(-1);
    for (; count > 0; --count) {
        const TxBeanGCPRange range = m_selection->range();
        // Without Shift a selection first shrinks to the side that the key points to. For
        // characters that is the whole step: with 3 to 7 selected, right puts the caret at 7, not
        // 8. By words the move goes on from that side.
        const bool collapses = !extend && range.length;
        int pos = extend ? m_selection->getInsertion() : back ? range.start : range.end();
        // With a count above 1 the answer is that of the step which met the edge, even if earlier
        // steps have moved the caret.
        if (back ? pos <= edge : pos >= edge) {
            moveCaret(edge, extend);
            // To leave a selection at the edge is a step, too.
            return collapses ? S_OK : NotHandled;
        }
        if (unit == TxSelWords)
            pos = wordEdge(pos, back);
        else if (!collapses)
            pos = back ? text->clusterStart(pos) : text->clusterEnd(pos);
        moveCaret(qBound(0, pos, __GetLength()), extend);
    }
    return S_OK;
}

HRESULT KTxFilterHelper::_MoveLeft(int unit, int count, bool extend, ZAV_ShiftState)
{
    return moveAlong(unit, count, extend, true);
}

HRESULT KTxFilterHelper::_MoveRight(int unit, int count, bool extend, ZAV_ShiftState)
{
    return moveAlong(unit, count, extend, false);
}

// Gives the place by lines below pos, or above it if by is negative, and pos itself where there is
// no such line. The wished column is stored in the selection on the first step and read on the
// following ones.
static int lineMove(const ZavRenderCache &text, drawing::TextSelection &selection, int pos, int by, bool *lineEnd)
{
    // Where a line wraps, its end and the start of the next line are the same position. Only the
    // selection's type tells on which of the two lines the caret is seen.
    const bool atEnd = selection.getTextSelectionType() == TxSelCaretAtLineEnd;
    TxMathPlace math;
    if (text.mathAround(pos, math)) {
        // Between the parts of a fraction first.
        const int inside = math.layout->nextPosition(pos, by < 0 ? MoveDirection::Up : MoveDirection::Down);
        if (inside >= 0)
            return inside;
    }
    const int line = text.lineAt(pos, atEnd);
    const int target = line + by;
    if (target < 0 || target >= int(text.lines().size()))
        return pos;
    // The wished place is remembered from the edge of the column, so that it holds in the next one.
    if (selection.getXPos() < 0)
        selection.setXPos(qMax(0, int(text.caret(pos, atEnd).x() - text.lines()[size_t(line)].x)));
    // The remembered place is relative to the line's left edge: a caret at 300 in a line that
    // starts at 100 remembers 200, and in a column that starts at 500 it aims at 700. Half the
    // line's height keeps the point away from the neighbouring lines.
    const ZavRenderCache::Line &to = text.lines()[size_t(target)];
    TxPointHit hit;
    text.hit(QPointF(to.x + selection.getXPos(), to.top + text.lineBox(target).height / 2), hit);
    // If the position found would by itself be taken for another line, the caret has to be marked
    // as standing at the line's end. Otherwise it would show one line too far down.
    if (lineEnd)
        *lineEnd = text.lineAt(hit.position) != target || hit.flags & TxPointHit::BehindLine;
    return hit.position;
}

int KTxFilterHelper::_Render_MoveUp(int pos, int lines, bool *lineEnd)
{
    const ZavRenderCache *text = GetRenderCache();
    return text ? lineMove(*text, *m_selection, pos, -lines, lineEnd) : pos;
}

int KTxFilterHelper::_Render_MoveDown(int pos, int lines, bool *lineEnd)
{
    const ZavRenderCache *text = GetRenderCache();
    return text ? lineMove(*text, *m_selection, pos, lines, lineEnd) : pos;
}

// Each step starts from the caret when extending, else from the side of the selection that lies in
// the direction of the move. NotHandled tells that a step changed no position.
HRESULT KTxFilterHelper::moveAcross(int unit, int count, bool extend, bool up)
{
    if (!m_selection || !textStream())
        return E_FAIL;
    const int edge = up ? 0 : __GetLength();
    for (; count > 0; --count) {
        const TxBeanGCPRange range = m_selection->range();
        const int from = extend ? m_selection->getInsertion() : up ? range.start : range.end();
        int to = from;
        bool lineEnd = false;
        if (unit == TxSelParagraphs) {
            const TxBeanGCPRange here = paragraphAt(from);
            // Up goes to the start of this paragraph first and only from there to the one before,
            // which is found through its mark at here.start - 1. With paragraphs at 0 to 5 and 6
            // to 9, up from 8 gives 6, and from 6 gives 0.
            to = !up                  ? qMin(here.end(), edge)
                : from > here.start   ? here.start
                : here.start > 0      ? paragraphAt(here.start - 1).start
                                      : 0;
        } else {
            to = up ? _Render_MoveUp(from, 1, &lineEnd) : _Render_MoveDown(from, 1, &lineEnd);
            const ZavRenderCache *text = GetRenderCache();
            const bool atEnd = m_selection->getTextSelectionType() == TxSelCaretAtLineEnd;
            const int line = text ? text->lineAt(from, atEnd) : 0;
            // An unchanged position alone doesn't prove that there is no further line, so the line
            // number is checked, too.
            if (text && to == from && (up ? line == 0 : line + 1 == int(text->lines().size()))) {
                // Beyond the first or last line a selection takes the rest of it, a caret stays.
                moveCaret(extend ? edge : from, extend, atEnd);
                return from == edge || !extend ? NotHandled : S_OK;
            }
        }
        if (to == from) {
            moveCaret(from, extend);
            return NotHandled;
        }
        // Read before the caret moves and written back behind it, so that the wished column
        // survives lines that are too short for it. Moves by paragraph forget it.
        const int x = m_selection->getXPos();
        moveCaret(to, extend, lineEnd);
        m_selection->setXPos(unit == TxSelParagraphs ? -1 : x);
    }
    return S_OK;
}

HRESULT KTxFilterHelper::_MoveUp(int unit, int count, bool extend, ZAV_ShiftState)
{
    return moveAcross(unit, count, extend, true);
}

HRESULT KTxFilterHelper::_MoveDown(int unit, int count, bool extend, ZAV_ShiftState)
{
    return moveAcross(unit, count, extend, false);
}

// Without Ctrl the edges are those of the line on which the caret is seen, with Ctrl those of the
// whole text. Shift extends the selection through __ParseMovement().
HRESULT KTxFilterHelper::moveToEdge(ULONG key, ZAV_ShiftState shift)
{
    const ZavRenderCache *text = GetRenderCache();
    if (!text || !m_selection)
        return E_FAIL;
    const bool atEnd = m_selection->getTextSelectionType() == TxSelCaretAtLineEnd;
    const int line = text->lineAt(m_selection->getInsertion(), atEnd);
    m_selection->setXPos(-1);
    if (key == KeyHome) {
        moveCaret(shift & CtrlKey ? 0 : text->lineStart(line), __ParseMovement(shift));
    } else {
        // The caret is marked as standing at a line's end only if it is behind that line's start.
        // In an empty line both are the same place, and the mark would be wrong.
        const int last = shift & CtrlKey ? int(text->lines().size()) - 1 : line;
        const int pos = shift & CtrlKey ? __GetLength() : text->lineEnd(line); // outlines only guess lines that nobody sees
        moveCaret(pos, __ParseMovement(shift), pos > text->lineStart(last));
    }
    if (shift & CtrlKey && m_selection->range().length && m_selection->range().end() == __GetLength())
        m_selection->setTextSelectionType(TxSelAll);
    return S_OK;
}

HRESULT KTxFilterHelper::_Deal_PageDown_PageUp(ULONG key, ZAV_ShiftState shift)
{
    const ZavRenderCache *text = GetRenderCache();
    if (!text)
        return E_FAIL;
    // One line less than fit, but at least one: a height of 1000 with lines of 120 holds 8 and
    // moves by 7. The inner qMax keeps a first line without height from dividing by zero.
    const int lines = qMax(1, int(m_rect.height() / qMax(1.0, text->lineBox(0).height)) - 1);
    if (key == KeyPageUp)
        _MoveUp(TxSelLines, lines, __ParseMovement(shift), shift);
    else
        _MoveDown(TxSelLines, lines, __ParseMovement(shift), shift);
    return S_OK;
}

// ---------------------------------------------------------------------------------------------------------------- keys

/// In vertical text the arrow that does the same in lines from left to right.
static ULONG keyInLines(ULONG key, drawing::TextVerticalType vertical)
{
    using Type = drawing::TextVerticalType;
    // Clockwise from the left, so that a quarter turn of the text is one step in this list. Keys
    // that aren't arrows are not found and come back as they are.
    constexpr ULONG Arrows[] = { KeyLeft, KeyUpArrow, KeyRight, KeyDownArrow };
    const auto at = std::find(std::begin(Arrows), std::end(Arrows), key) - std::begin(Arrows);
    if (vertical == Type::Horizontal || at == std::end(Arrows) - std::begin(Arrows))
        return key;
    // These lines run upwards, with the next one to the right: up becomes right, on along the
    // line, down becomes left, and right becomes down, to the next line.
    if (vertical == Type::Turned270)
        return Arrows[(at + 1) % 4];
    // Down the line; the next one lies to the left, or in some scripts to the right.
    const bool goesRight = vertical == Type::MongolianVertical || vertical == Type::Stacked;
    // Both lists are read with the place of the pressed key in Arrows. Where the next line lies to
    // the left, left becomes down and right becomes up; where it lies to the right, these two
    // change places. Up and down become left and right in both.
    constexpr ULONG ToLeft[] = { KeyDownArrow, KeyLeft, KeyUpArrow, KeyRight }, ToRight[] = { KeyUpArrow, KeyLeft, KeyDownArrow, KeyRight };
    return goesRight ? ToRight[at] : ToLeft[at];
}

HRESULT KTxFilterHelper::_Deal_CommonMove(ULONG key, ZAV_ShiftState shift)
{
    if (m_visual)
        key = keyInLines(key, m_visual->verticalType());
    const int unit = __ParseUnit(key, shift);
    const bool extend = __ParseMovement(shift);
    // Arrows go where they point: in Arabic and Hebrew to the left is on.
    bool rightToLeft = false;
    if (const ZavRenderCache *text = GetRenderCache()) {
        // The end of a wrapped line and the start of the next belong to the same paragraph, so the
        // question which of the two is meant doesn't matter here.
        const int line = text->lineAt(m_selection->getInsertion());
        const auto &para = text->paragraphs()[size_t(text->lines()[size_t(line)].paragraph)];
        rightToLeft = para.layout->source().para.rightToLeft;
    }
    HRESULT hr = NotHandled;
    switch (key) {
    case KeyLeft:
        hr = rightToLeft ? _MoveRight(unit, 1, extend, shift) : _MoveLeft(unit, 1, extend, shift);
        break;
    case KeyRight:
        hr = rightToLeft ? _MoveLeft(unit, 1, extend, shift) : _MoveRight(unit, 1, extend, shift);
        break;
    case KeyUpArrow:
        hr = _MoveUp(unit, 1, extend, shift);
        break;
    case KeyDownArrow:
        hr = _MoveDown(unit, 1, extend, shift);
        break;
    default:
        return NotHandled;
    }
    // An arrow that meets the edge of the text counts as dealt with, though nothing moved. Keys
    // that are no arrows have left the switch with NotHandled before.
    return hr == NotHandled ? S_FALSE : hr;
}

// True would make OnKeyBoard() leave the key alone. Here no key is held back.
bool KTxFilterHelper::filterKeyCode(ULONG, ZAV_ShiftState)
{
    return false;
}

HRESULT KTxFilterHelper::OnKeyBoard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift, int)
{
    if (event != KeyDown || !m_selection || !textStream() || filterKeyCode(key, shift))
        return NotHandled;
    // With Alt only Shift and an arrow mean something here: up and down move paragraphs, right and
    // left change their level. Everything else leaves before the switch, so that Alt with Enter or
    // Delete doesn't edit the text.
    if (shift & AltKey) {
        const bool isArrow = (shift & ShiftKey) && !(shift & CtrlKey);
        return isArrow && (key == KeyUpArrow || key == KeyDownArrow) ? moveParagraphs(key == KeyUpArrow)
            : isArrow && key == KeyRight                             ? lowerLevels()
            : isArrow && key == KeyLeft                              ? _TypeShiftTab(1)
                                                                     : NotHandled;
    }
    switch (key) {
    case KeyMenu:
        return m_host ? m_host->TxPopMenu(0, 0, 0, 1) : NotHandled;
    case KeyTab:
        if (shift & CtrlKey) {
            // Where Tab means a level, Ctrl+Tab types one.
            const WCHAR tab = '\t';
            return _TypeChar(&tab, 1);
        }
        return shift & ShiftKey ? _TypeShiftTab(_ForceDealTab()) : _TypeTab(_ForceDealTab());
    case KeySpace:
        // Keeps a number and its unit in one line.
        return shift & CtrlKey && shift & ShiftKey ? OnWideChar(0xA0) : HRESULT(NotHandled);
    case KeyEnter:
        return _TypeEnter(shift);
    case KeyBackspace:
        return _Delete(key, shift, 0);
    case KeyDelete:
        // With Shift it is the command to cut.
        return shift & ShiftKey ? NotHandled : _Delete(key, shift, 0);
    case KeyHome:
    case KeyEnd:
        return moveToEdge(key, shift);
    case KeyPageUp:
    case KeyPageDown:
        return _Deal_PageDown_PageUp(key, shift);
    default:
        return _Deal_CommonMove(key, shift);
    }
}
