/*
 * Turns keys, clicks and drops in slide text into edits, above all for equations, which are built
 * from typed characters. Each character typed into an equation is first offered to completeMath(),
 * and noteMath() then stores the text's revision. Mouse and key events ask for the caret's place
 * in such an equation before they run and check afterwards whether it was left; if so, buildMath()
 * finishes it. What concerns neither titles, tabs nor equations goes on to KTxFilterHelper.
 */
#include "vyn/model/textedit/typing_rules.h"

#include "core/layer/context.h"
#include "core/runtime/settings.h"
#include "core/maths/math_editor.h"
#include "vyn/model/shapes/individual_shape.h"

#include <algorithm>

int KVynTxFilterHelper::insertDropped(int position, const std::function<int(AbstractTextStream *, int)> &insert)
{
    return insert(textStream(), position);
}

bool KVynTxFilterHelper::removeDragged(IKTextRange *range)
{
    range->DeleteText(1);
    return true;
}

bool KVynTxFilterHelper::isTitle() const
{
    const int type = textStream() ? textStream()->GetTextHeader() : int(TextTypeOther);
    return type == TextTypeTitle || type == TextTypeCenterTitle;
}

bool KVynTxFilterHelper::IsEditingMath() const
{
    const IKOMathTextFace *math = textFrame() ? textFrame()->mathFace() : nullptr;
    return math && math->hasMath() && math->IsEditingMath();
}

bool KVynTxFilterHelper::indentsByTab() const
{
    // Read at each call and not kept, so a changed setting counts from the next Tab on.
    return !isTitle() && _zav_RegQueryValueI(RootVyn, u"Application Settings", u"TabIndentKey", 1);
}

bool KVynTxFilterHelper::filterKeyCode(ULONG key, ZAV_ShiftState shift)
{
    // Ctrl+Enter goes on to the next placeholder.
    return key == KeyEnter && shift & CtrlKey;
}

HRESULT KVynTxFilterHelper::_InsertParagraph(ZAV_ShiftState shift, int &a, int &b)
{
    // Only Enter without Shift outside a title makes a paragraph; all else comes to the line break
    // below.
    if (!isTitle() && !(shift & ShiftKey))
        return KTxFilterHelper::_InsertParagraph(shift, a, b);
    omath::MathEditor editor(textFrame());
    // Another equation follows only if the caret, with nothing selected, stands right at the end
    // of this one: at 10 for one that starts at 4 and has 6 characters. After an inline equation
    // or an unfilled prompt there is just the break.
    TxBeanGCPRange equation;
    // Below an equation with a line of its own comes the next one.
    const bool goesOn = editor.manager()->editedMath(&equation) && selection()->range() == TxBeanGCPRange { equation.end(), 0 }
        && editor.manager()->shownPlace(equation) != omath::InlineMath && !editor.isPrompt(equation);
    // Read before the break goes in, which changes what stands at equation.end().
    const zav::KPropertyBagRef format = goesOn ? editor.formatAt(equation.end()) : zav::KPropertyBagRef();
    const HRESULT hr = m_selection->insertText(&TxLineBreak, 1, nullptr, 0);
    return SUCCEEDED(hr) && goesOn ? askForMath(format) : hr;
}

HRESULT KVynTxFilterHelper::_TypeTab(int force)
{
    if (!force && !_IsActive())
        return NotHandled;
    // The order counts: in an equation Tab goes to the next gap or, with none left, finishes what
    // was typed. Only outside of one can it indent.
    if (goToGap(false))
        return S_OK;
    if (IsEditingMath()) {
        endTyping(); // undo brings the typed line back
        completeMath(QChar(TxParagraphMark)); // what may come next is no part of the last one
        return S_OK;
    }
    if (indentsByTab() && _TypeIndent(0))
        return S_OK;
    if (!isTitle())
        return KTxFilterHelper::_TypeTab(force);
    // Titles have no levels, but people press Tab for one: a selected title stays.
    const TxBeanGCPRange range = selection()->range();
    // A typed tab would replace the selection, so one that begins where the title does is left
    // alone, even if it covers only a part. A bare caret, or a selection that begins further in,
    // does get the tab.
    if (range.length && range.start == paragraphAt(range.start).start)
        return S_OK;
    return _TypeChar(&TxTab, 1);
}

HRESULT KVynTxFilterHelper::_TypeShiftTab(int force)
{
    if (!force && !_IsActive())
        return NotHandled;
    // The first that takes the key ends the chain. In an equation the key is used up even if no
    // gap lies before the caret.
    return goToGap(true) || IsEditingMath() || (indentsByTab() && _TypeIndent(1)) ? S_OK : KTxFilterHelper::_TypeShiftTab(force);
}

// Takes the paragraph's mark into a selection that covers the rest. With a paragraph from 0 whose
// mark is at 5, an anchor at 0 and pos 5 give pos 6. A paragraph of nothing but its mark is left
// out, or a bare caret there would become a selection. The last mark of the text, at length - 1,
// isn't taken in either.
void KVynTxFilterHelper::_SelectCarryReturn(int anchor, int &pos, int length)
{
    // Who drags over a whole paragraph means its mark, too.
    if (pos >= length - 1)
        return;
    const TxBeanGCPRange paragraph = paragraphAt(pos);
    if (anchor <= paragraph.start && pos == paragraph.end() - 1 && paragraph.length > 1)
        ++pos;
}

// ----------------------------------------------------------------------------------------------------------- equations

bool KVynTxFilterHelper::goToGap(bool back)
{
    if (!IsEditingMath())
        return false;
    const int gap = omath::MathEditor(textFrame()).nextGap(selection()->range().end(), back);
    // A negative gap means that none lies that way; the caret stays and the caller decides what
    // the key does instead.
    if (gap >= 0)
        moveCaret(gap, false);
    return gap >= 0;
}

HRESULT KVynTxFilterHelper::_TypeChar(const WCHAR *text, int n)
{
    if (!IsEditingMath())
        return KTxFilterHelper::_TypeChar(text, n);
    omath::MathEditor editor(textFrame());
    TxBeanGCPRange equation;
    editor.manager()->editedMath(&equation);
    // Typing takes the place of the prompt, wherever the caret stands in it.
    if (editor.isPrompt(equation))
        selection()->setTextRange(equation.start, equation.end());
    // Only a single character at a bare caret can complete something. A prompt selected just above
    // has a length, so the character simply replaces it.
    const bool isUsed = n == 1 && !selection()->range().length && completeMath(QChar(*text));
    const HRESULT hr = isUsed ? S_OK : KTxFilterHelper::_TypeChar(text, n);
    // Comes after the insertion: a revision noted earlier would no longer match, and the equation
    // wouldn't be built on leaving it.
    noteMath();
    return hr;
}

bool KVynTxFilterHelper::completeMath(QChar typed)
{
    bool isUsed = false;
    int caret = selection()->range().start;
    if (!omath::MathEditor::completes(typed, omath::MathEditor(textFrame()).signsBefore(caret)))
        return false;
    change(TypingRun, [&] {
        // The same revision afterwards means that nothing was built, and S_FALSE tells change()
        // so.
        const uint32_t revision = textStream()->revision();
        isUsed = omath::MathEditor(textFrame()).complete(caret, typed);
        selection()->setTextRange(caret, caret);
        if (textStream()->revision() == revision)
            return S_FALSE;
        showSelection(); // the caret is where it belongs
        return S_OK;
    });
    // A step without a change takes the caret back, though it may have left an operand.
    if (selection()->range().start != caret) {
        // Selection and equation manager are both set to the place that complete() found, so that
        // they agree.
        placeTyping(caret);
        textFrame()->mathMgr()->EnterEdit(caret);
    }
    return isUsed;
}

HRESULT KVynTxFilterHelper::_TypeEnter(ZAV_ShiftState shift)
{
    if (IsEditingMath() && !selection()->range().length)
        completeMath(QChar(TxParagraphMark));
    return KTxFilterHelper::_TypeEnter(shift);
}

void KVynTxFilterHelper::noteMath()
{
    if (IsEditingMath())
        m_typedMath = textStream()->revision();
}

int KVynTxFilterHelper::unbuiltMath() const
{
    // Typing may leave revision 12 in m_typedMath; a change made in any other way brings the text
    // to 13, the two differ, and the answer is -1.
    return IsEditingMath() && m_typedMath == textStream()->revision() ? selection()->getInsertion() : -1;
}

void KVynTxFilterHelper::buildMath(int position)
{
    IKOMathMgr *manager = textFrame()->mathMgr();
    const bool isEditing = manager->IsEditingMath();
    // Taken before anything is built, because moved() needs the old length and both old ends of
    // the selection.
    const int length = textStream()->GetLength(), ref = selection()->getRef(), insertion = selection()->getInsertion();
    endTyping();
    change(NoRun, [&] {
        const uint32_t revision = textStream()->revision();
        omath::MathEditor editor(textFrame());
        TxBeanGCPRange equation;
        manager->EnterEdit(position);
        manager->editedMath(&equation);
        const int start = equation.start, end = equation.end();
        editor.complete(position, QChar(TxParagraphMark));
        // Asked again, since the first completion can have shifted the equation's end.
        manager->editedMath(&equation);
        int rest = equation.end(); // who goes to and fro leaves unfinished parts behind
        editor.complete(rest, QChar(TxParagraphMark));
        // Carries an old place over into the built text. With an equation from 5 to 10 and a text
        // that shrinks from 20 to 18 characters, 3 stays 3, 7 becomes position, and 12 becomes 10.
        const auto moved = [&](int at) { return at <= start ? at : at < end ? position : at + textStream()->GetLength() - length; };
        selection()->setTextRange(moved(ref), moved(insertion));
        return textStream()->revision() == revision ? S_FALSE : S_OK;
    });
    // EnterEdit() above switched the manager to this equation, though the caret may be in plain
    // text by now, so its former state is restored.
    isEditing ? manager->EnterEdit(selection()->getInsertion()) : manager->LeaveEdit();
}

void KVynTxFilterHelper::buildLeftMath(int position)
{
    // A revision that differs means that the text has changed since the last typing in an
    // equation, so nothing is left to build.
    if (position < 0 || !textFrame() || m_typedMath != textStream()->revision())
        return;
    IKOMathMgr *manager = textFrame()->mathMgr();
    TxBeanGCPRange now;
    // Here position is where the caret was before the event. If it lies in the equation that is
    // edited now, both ends included, the caret hasn't left, and building waits.
    if (!manager->editedMath(&now) || position < now.start || position > now.end())
        buildMath(position);
}

HRESULT KVynTxFilterHelper::leave()
{
    // What undoing takes away stays as it was.
    const int position = _IsActive() && m_tool && !m_tool->isReplaying() ? unbuiltMath() : -1;
    // Has to come before the base class leaves, as buildMath() works through the selection and
    // change().
    if (position >= 0)
        buildMath(position);
    return KTxFilterHelper::leave();
}

HRESULT KVynTxFilterHelper::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    // Taken before the base class can move the caret. The release uses it up, so a release without
    // a new press finds -1 and builds nothing.
    if (event == MousePress)
        m_pressedFrom = unbuiltMath();
    const HRESULT hr = KTxFilterHelper::OnMouse(event, shift, x, y);
    if (event == MouseRelease) // not earlier, or letters would move below the pointer
        buildLeftMath(std::exchange(m_pressedFrom, -1));
    return hr;
}

HRESULT KVynTxFilterHelper::OnKeyBoard(ZAV_KeyEvent event, ULONG key, ZAV_ShiftState shift, int extra)
{
    // Asked before the key acts: an arrow key that leads out of the equation builds it, while a
    // letter typed into it leaves the caret inside and builds nothing here.
    const int position = unbuiltMath();
    const HRESULT hr = KTxFilterHelper::OnKeyBoard(event, key, shift, extra);
    buildLeftMath(position);
    return hr;
}

HRESULT KVynTxFilterHelper::_MoveRight(int unit, int count, bool extend, ZAV_ShiftState shift)
{
    TxBeanGCPRange equation;
    const TxBeanGCPRange range = selection()->range();
    if (!extend && !range.length && IsEditingMath()) {
        IKOMathMgr *manager = textFrame()->mathMgr();
        if (manager->editedMath(&equation) && range.start == equation.end()) {
            // One step leads out of the equation, though the caret stays: what follows is plain text.
            manager->LeaveEdit();
            return S_OK;
        }
    }
    return KTxFilterHelper::_MoveRight(unit, count, extend, shift);
}

HRESULT KVynTxFilterHelper::askForMath(const zav::KPropertyBagRef &format)
{
    omath::MathEditor editor(textFrame());
    const int caret = selection()->range().start;
    TxBeanGCPRange prompt;
    const HRESULT hr = editor.insertPrompt(caret, format);
    // Selected as a whole, so that the first typed character replaces the prompt.
    if (editor.manager()->mathRangeAt(caret, &prompt))
        selection()->setTextRange(prompt.start, prompt.end());
    return hr;
}

HRESULT KVynTxFilterHelper::eraseInMath(const std::function<HRESULT()> &erase)
{
    if (!IsEditingMath())
        return erase();
    omath::MathEditor editor(textFrame());
    TxBeanGCPRange equation;
    editor.manager()->editedMath(&equation);
    // A prompt goes as a whole, and no new one follows. So one deletion that empties an equation
    // brings up the prompt, and the next one removes it.
    if (editor.isPrompt(equation)) {
        selection()->setTextRange(equation.start, equation.end());
        return erase();
    }
    // Read before deleting, since an emptied equation has no format left to ask for.
    const zav::KPropertyBagRef format = editor.formatAt(equation.end());
    const HRESULT hr = erase();
    const int caret = selection()->range().start;
    TxBeanGCPRange left;
    // Gone means that the caret stands alone at the old start, no equation is found there and the
    // text isn't empty. An equation that only got shorter stays as it is, with its revision noted.
    const bool isGone = !selection()->range().length && !editor.manager()->mathRangeAt(equation.start, &left)
        && caret == equation.start && textStream()->GetLength() > 0;
    noteMath();
    if (FAILED(hr) || !isGone)
        return hr;
    return change(DeletingRun, [&] { return askForMath(format); });
}

HRESULT KVynTxFilterHelper::_BackKey(int flag)
{
    return eraseInMath([&] { return KTxFilterHelper::_BackKey(flag); });
}

HRESULT KVynTxFilterHelper::_DeleteKey(ZAV_ShiftState shift)
{
    return eraseInMath([&] { return KTxFilterHelper::_DeleteKey(shift); });
}

HRESULT KNotesPageTxFilterHelper::OnMouse(ZAV_MouseEvent event, ZAV_ShiftState shift, int x, int y)
{
    // Only the press is used up; moves and the release still go on. As m_pressedFrom isn't set by
    // this press, the release finds nothing to build.
    return event == MousePress && shift & CtrlKey ? S_OK : KVynTxFilterHelper::OnMouse(event, shift, x, y);
}
