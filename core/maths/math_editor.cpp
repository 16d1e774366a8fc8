/*
 * Edits equations inside a text stream, where functions are marks and arguments among the text and
 * their structure is a property of the start mark. Most changes go one way: cells are read with
 * their formats, turned into new cells by building up or writing in one line, and put back by a
 * routine that touches only what differs. A typed sign is first offered to the building code,
 * which may use it up; otherwise the caller still has to insert it. Positions shift with each
 * change, so trees are fetched again or work runs from the end backwards.
 */
#include "core/maths/math_editor.h"

#include "core/layer/layer_types.h"
#include "core/runtime/texts.h"
#include "core/text/font_table.h"
#include "core/text/math_face.h"
#include "core/text/text_frame.h"

#include <algorithm>

namespace omath {

using zav::KPropertyBagRef;

// Written as the FieldId of a prompt. isPrompt() goes by the FieldType and the length of the run,
// not by this.
static const QString kPromptTag = QStringLiteral("{A014E3AA-ED43-4096-A193-A1A0533394C9}");

bool takesEquations(const drawing::AbstractTextFrame *frame)
{
    return frame->getLayerType() != LayerType::ChartTextFrame;
}

MathEditor::MathEditor(drawing::AbstractTextFrame *frame)
    : m_stream(frame->ensureTextStream())
    , m_manager(frame->mathMgr())
{
}

// Gives one cell for each character, and the cells of a run share the format fetched for it. If a
// run can't be fetched or doesn't reach beyond `at`, reading stops, so the result may be shorter
// than the range. The second test also keeps the loop from standing still.
Fragment MathEditor::read(const TxBeanGCPRange &range) const
{
    Fragment out;
    const QString text = m_stream->text(range.start, range.length);
    for (int at = range.start; at < range.end();) {
        KPropertyBagRef bag;
        TxBeanGCPRange run;
        if (FAILED(m_stream->GetCurChpx(m_stream->LocateSpanGCP(at), bag.put(), &run)) || run.end() <= at)
            break;
        for (; at < std::min(run.end(), range.end()); ++at)
            out.append({ text[at - range.start], bag, false });
    }
    return out;
}

namespace {

bool isSame(const KPropertyBagRef &a, const KPropertyBagRef &b)
{
    return isEqualPropertyBag(a.get(), b.get());
}

/// Calls visit(start, end) for cells of equal format.
template <class Visit> HRESULT forRuns(const Fragment &cells, Visit &&visit)
{
    // No cells give S_OK without a visit, so callers needn't test for empty fragments. The first
    // failure ends the walk.
    HRESULT hr = S_OK;
    for (int i = 0; i < cells.size() && SUCCEEDED(hr);) {
        int end = i + 1;
        while (end < cells.size() && isSame(cells[end].format, cells[i].format))
            ++end;
        hr = visit(i, end);
        i = end;
    }
    return hr;
}

}

// Exchanges only the middle that differs by character. From "abc" to "axc" front and back are both
// 1, so "x" goes in behind b and then b is deleted. What stayed is compared by format afterwards,
// which is how a changed structure reaches a mark whose character is the same. A failure ends the
// steps, and those done before it are not taken back here.
HRESULT MathEditor::replace(const TxBeanGCPRange &range, const Fragment &fragment)
{
    const ExactRuns exact(m_manager);
    const Fragment old = read(range);
    const int most = std::min(old.size(), fragment.size());
    int front = 0, back = 0;
    while (front < most && old[front].character == fragment[front].character)
        ++front;
    // `most - front` keeps a cell from counting at both ends: from "aa" to "aaa" front is 2 and
    // back 0, and one "a" is inserted.
    while (back < most - front && old[old.size() - 1 - back].character == fragment[fragment.size() - 1 - back].character)
        ++back;
    // First the new text: an empty paragraph would lose its format.
    const Fragment fresh = fragment.mid(front, fragment.size() - front - back);
    const TxBeanGCPRange gone { range.start + front, old.size() - front - back };
    // The runs go in behind the old text one after another, so `start` makes up for those already
    // inserted. `gone` lies before them and stays valid for the deletion.
    HRESULT hr = forRuns(fresh, [&](int start, int end) {
        const QString text = textOf(fresh.mid(start, end - start));
        return m_stream->InsertTextEx(gone.end() + start, 0, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(),
            fresh[start].format.get(), 0);
    });
    if (SUCCEEDED(hr) && gone.length)
        hr = m_stream->DeleteText(&gone, 1, 1, 0);
    // The text that stayed may look otherwise now.
    const auto format = [&](int from, int count, int oldFrom) {
        // `from` counts in the new text and `oldFrom` in the old one. For the tail they differ as
        // soon as the length has changed.
        const Fragment kept = fragment.mid(from, count);
        return forRuns(kept, [&](int start, int end) {
            bool same = true;
            for (int i = start; i < end && same; ++i)
                same = isSame(kept[i].format, old[oldFrom + i].format);
            return same ? S_OK
                        : m_stream->SetTextProp({ range.start + from + start, end - start }, kept[start].format.get(),
                              TxReplace, 0, 0, nullptr);
        });
    };
    if (SUCCEEDED(hr))
        hr = format(0, front, 0);
    return SUCCEEDED(hr) ? format(fragment.size() - back, back, old.size() - back) : hr;
}

KPropertyBagRef MathEditor::withoutMath(KPropertyBagRef format)
{
    for (const uint32_t id : kMathProps)
        format.remove(id);
    return format;
}

// The bag holds this one property and is merged, so the character keeps the rest of its format.
HRESULT MathEditor::setMark(int position, uint32_t property, ZVALUE value)
{
    const ExactRuns exact(m_manager);
    KPropertyBagRef bag(getDefaultTextPropTable());
    bag.set(property, value);
    return m_stream->SetTextProp({ position, 1 }, bag.get(), TxMerge, 0, 0, nullptr);
}

// The format for new text comes from the character before it, kept within the equation: in one
// from 5 to 9, position 5 looks at 5 instead of 4, and position 9 looks at 8. Outside equations
// the format found is made into that of a new equation.
KPropertyBagRef MathEditor::formatAt(int position) const
{
    TxBeanGCPRange equation;
    const bool isInside = m_manager->editedMath(&equation) || m_manager->mathRangeAt(position, &equation);
    int from = std::max(0, position - 1);
    if (isInside)
        from = qBound(equation.start, from, std::max(equation.start, equation.end() - 1));
    KPropertyBagRef bag;
    m_stream->GetCurChpx(m_stream->LocateSpanGCP(from), bag.put(), nullptr);
    if (!bag)
        bag = KPropertyBagRef(getDefaultTextPropTable());
    // These belong to one mark, one character or the prompt. New text that took them over could
    // pass for a mark or for part of a prompt.
    for (const uint32_t id : { uint32_t(Chp::FieldId), uint32_t(Chp::FieldType), uint32_t(Chp::FieldFormat),
             uint32_t(Chp::Actions), uint32_t(Chp::MathStructure), uint32_t(Chp::MathBreak), uint32_t(Chp::MathStyle),
             uint32_t(Chp::MathNormal), uint32_t(Chp::MathLiteral), uint32_t(Chp::MathScript) })
        bag.remove(id);
    if (isInside && bag.has(Chp::Math))
        return bag;
    bag.set(Chp::Math, DisplayCenterGroup);
    bag.set(Chp::Italic, 1);
    if (IKFontTable *fonts = m_stream->GetFontTable()) {
        int id = -1;
        if (SUCCEEDED(fonts->Add(TxFontFamilyName(QStringLiteral("Cambria Math"), 1), &id))) {
            bag.set(Chp::FontLatin, id);
            bag.set(Chp::FontComplex, id);
        }
    }
    return bag;
}

// The field has to reach the end of the equation in one run. insertPrompt() gives all characters
// the same format for this, and an equation that merely begins with such text is no prompt.
bool MathEditor::isPrompt(const TxBeanGCPRange &equation) const
{
    KPropertyBagRef bag;
    TxBeanGCPRange run;
    if (FAILED(m_stream->GetCurChpx(m_stream->LocateSpanGCP(equation.start), bag.put(), &run)))
        return false;
    const ZVALUE *type = bag ? bag->ownValue(Chp::FieldType) : nullptr;
    return type && *type == TxFieldMath && run.end() >= equation.end();
}

HRESULT MathEditor::insertPrompt(int position, const KPropertyBagRef &format)
{
    KPropertyBagRef bag = format;
    bag.set(Chp::FieldType, TxFieldMath);
    for (const auto &[id, text] : { std::pair(Chp::FieldId, kPromptTag),
             std::pair(Chp::FieldFormat, QStringLiteral("mathplaceholder")) }) {
        bag.setText(id, text);
    }
    Fragment prompt;
    const QString text = NamedText("Type equation here.").text();
    for (const QChar c : text)
        prompt.append({ c, bag, false });
    return replace({ position, 0 }, prompt);
}

// `selection` comes in as the text to replace and goes out as the new prompt or as the empty place
// of the caret. Without a line, selected text becomes math or a prompt is inserted; inside an
// equation nothing happens and the result is S_FALSE.
HRESULT MathEditor::insert(TxBeanGCPRange &selection, const QString &line)
{
    TxBeanGCPRange equation;
    // The selection must lie wholly in one equation. If it isn't the edited one, only a selection
    // with some length counts as inside the equation where it starts.
    bool isInside = m_manager->editedMath(&equation) && selection.start >= equation.start && selection.end() <= equation.end();
    if (!isInside && selection.length && m_manager->mathRangeAt(selection.start, &equation))
        isInside = selection.end() <= equation.end();
    const KPropertyBagRef format = formatAt(selection.start);
    if (isInside && isPrompt(equation))
        selection = equation;
    if (line.isEmpty()) {
        if (isInside)
            return S_FALSE;
        if (selection.length) {
            const HRESULT hr = convertSelectionToMath(selection);
            m_manager->EnterEdit(selection.end());
            return hr;
        }
        // The prompt is a named text whose length isn't known here, so the growth of the stream
        // tells how much to select.
        const int before = m_stream->GetLength();
        const HRESULT hr = insertPrompt(selection.start, format);
        selection.length = m_stream->GetLength() - before;
        m_manager->EnterEdit(selection.end());
        return hr;
    }
    Fragment made = buildUp(line, format);
    int gap = firstNewGap(made);
    // What was selected fills the first empty place of the new form: with x selected, a root with
    // nothing in it is put round x. Then the next empty place is looked for, and if there is none
    // the caret goes behind the whole. An equation selected from end to end is simply replaced.
    if (isInside && selection.length && selection != equation && gap >= 0) {
        const Fragment chosen = read(selection);
        made = made.mid(0, gap) + chosen + made.mid(gap);
        gap = firstNewGap(made);
    }
    const HRESULT hr = replace(selection, made);
    selection = { selection.start + (gap >= 0 ? gap : made.size()), 0 };
    m_manager->EnterEdit(selection.start);
    return hr;
}

/// The function around the caret whose end nobody sees, as "sin x|"; how closely it holds its operand.
static Binding openEnd(const Place &place, int caret)
{
    const Node *function = place.function;
    // End means that there is nothing to step out of: the caret isn't at the end of the last
    // argument, or the function shows its end itself. The other answers tell build() how loosely a
    // sign must bind to leave the operand.
    if (!function || caret != place.list->end || place.list->isOpen || place.argument + 1 != int(function->arguments.size()))
        return Binding::End;
    if (function->type == FunctionNary)
        return Binding::Large;
    if (function->type != FunctionFunc)
        return Binding::End;
    const List &name = function->arguments[0];
    const bool hasLimit = !name.nodes.empty() && (name.nodes[0].type == FunctionLimLow || name.nodes[0].type == FunctionLimUpp);
    return hasLimit ? Binding::Large : Binding::Apply;
}

// Searches for an open bracket from the caret outwards. For "(sin x" and a typed ")", nothing is
// open inside the operand, so the search steps over its unseen end and finds "(" in the list
// outside. `caret` is a copy, so the caller's stays where it is.
bool MathEditor::closesOutside(int caret, QChar typed) const
{
    TxBeanGCPRange equation;
    m_manager->editedMath(&equation);
    const List tree = m_manager->tree(equation);
    for (;;) {
        const Place place = placeAt(tree, caret);
        const uint32_t open = unfinished(read({ place.list->start, caret - place.list->start })).bracket;
        // A bar closes only a bar of its own kind and no other bracket, while the other closing
        // signs may also close a bar.
        if (open)
            return isBar(open) ? !isBar(typed.unicode()) || open == typed.unicode() : !isBar(typed.unicode());
        if (openEnd(place, caret) == Binding::End)
            return false;
        ++caret;
    }
}

static bool isDecimalSign(QChar c) { return c == QLatin1Char('.') || c == QLatin1Char(','); }

/// "3," may go on as a number.
static bool mayBeNumber(const QString &before) { return before.size() > 1 && isDecimalSign(before.back()) && before[before.size() - 2].isDigit(); }

// After "3" a comma ends nothing yet, since 3,5 may follow. If the next sign is no digit, that one
// ends it. A script sign counts behind an end mark, where it may bring the second limit of a sum.
bool MathEditor::completes(QChar typed, const QString &before)
{
    if (isDecimalSign(typed) && !before.isEmpty() && before.back().isDigit())
        return false;
    const bool isLate = bindingOf(typed.unicode()) == Binding::Script && !before.isEmpty() && before.back() == QChar(EndMark); // the other limit
    return typed == QLatin1Char(' ') || isBar(typed.unicode()) || bindingOf(typed.unicode()) <= Binding::Over || isLate || (mayBeNumber(before) && !typed.isDigit());
}

QString MathEditor::signsBefore(int caret) const
{
    // mayBeNumber() needs two, a digit and the sign behind it. Near the start fewer come back: one
    // at caret 1, none at 0.
    constexpr int Signs = 2;
    return m_stream->text(std::max(0, caret - Signs), std::min(caret, Signs));
}

// True means that the typed sign is used up. One character takes the place of another with the
// same format, so the caret needn't move. The sign before must lie in the equation, and inside
// quoted text nothing is joined.
bool MathEditor::joinsSigns(int caret, QChar typed)
{
    const QString before = signsBefore(caret);
    const uint32_t joined = before.isEmpty() ? 0 : joinedSign(before.back().unicode(), typed.unicode());
    TxBeanGCPRange equation;
    if (!joined || !m_manager->editedMath(&equation) || caret <= equation.start)
        return false;
    const int start = placeAt(m_manager->tree(equation), caret).list->start;
    if (unfinished(read({ start, caret - start })).isInText)
        return false;
    Fragment sign = read({ caret - 1, 1 });
    sign[0].character = QChar(ushort(joined));
    return SUCCEEDED(replace({ caret - 1, 1 }, sign));
}

void MathEditor::reopenLimits(int &caret, QChar typed)
{
    TxBeanGCPRange equation;
    m_manager->editedMath(&equation);
    const List tree = m_manager->tree(equation);
    const Place place = placeAt(tree, caret);
    const Node *sum = place.function;
    // The comparison serves as the index of the argument: 1, the upper limit, for "^" and 0 for
    // the lower one. Only a limit that the sum still lacks can be added, and only while its
    // operand is empty.
    if (!sum || sum->type != FunctionNary || place.argument != 2 || !place.list->nodes.empty() || !sum->isHidden(typed == QLatin1Char('^')))
        return;
    const int start = sum->start;
    Fragment line = linearize(read({ start, sum->end - start }));
    // The operand is empty, so the last such sign is the one of this sum; an earlier one may
    // belong to a sum in a limit. From ∑_1▒() the part ∑_1 stays, and "^" can go on behind it.
    const int operand = textOf(line).lastIndexOf(QChar(0x2592));
    line.resize(operand < 0 ? line.size() : operand);
    replace({ start, sum->end - start }, line);
    caret = start + line.size();
}

// Returns true if the typed sign is used up. Otherwise it is still to be written at `caret`, which
// may have moved.
bool MathEditor::complete(int &caret, QChar typed)
{
    TxBeanGCPRange equation;
    if (!m_manager->editedMath(&equation) || isPrompt(equation))
        return false;
    const QString signs = signsBefore(caret);
    if (!completes(typed, signs))
        return false;
    if (joinsSigns(caret, typed))
        return true;
    if (mayBeNumber(signs) && caret - 1 > equation.start) {
        // No digit followed: the sign ends what stands before it, as others do.
        const Fragment sign = read({ caret - 1, 1 });
        // With the sign out of the way, build() ends at what stands before it. Then the sign goes
        // back behind the result and the caret behind the sign.
        replace({ caret - 1, 1 }, {});
        --caret;
        build(caret, sign[0].character);
        replace({ caret, 0 }, sign);
        m_manager->EnterEdit(++caret);
    }
    if (bindingOf(typed.unicode()) == Binding::Script)
        reopenLimits(caret, typed);
    // Asked again without the signs before: a sign that passed only because of a number or a
    // second limit builds nothing itself.
    return completes(typed, QString()) && build(caret, typed);
}

// Each pass works in the list that holds the caret: it builds the end of the line there and may
// then step over the unseen end of an operand into the list outside. Only a blank can be used up;
// for any other sign the result is false, even if something was built.
bool MathEditor::build(int &caret, QChar typed)
{
    TxBeanGCPRange equation;
    m_manager->editedMath(&equation);
    const bool isBlank = typed == QLatin1Char(' '), isClosing = isBar(typed.unicode()) || bindingOf(typed.unicode()) == Binding::Close
        || bindingOf(typed.unicode()) == Binding::Column;
    const Binding binding = typed == QChar(TxParagraphMark) ? Binding::End : isClosing ? Binding::Close : bindingOf(typed.unicode());
    // Without an open bracket there is nothing to close, and a bar may just as well be an opening
    // one.
    if (isClosing && !closesOutside(caret, typed))
        return false;
    bool isUsed = false;
    for (;;) {
        m_manager->editedMath(&equation);
        // Read again on every pass, since building changes the text and leaving an operand changes
        // the list.
        const List tree = m_manager->tree(equation);
        const Place place = placeAt(tree, caret);
        const int start = place.list->start;
        Fragment before = read({ start, caret - start });
        // `before` may end with a blank that isn't in the document, so the length to replace is
        // counted from `caret`, not from `before`.
        const auto put = [&](const Fragment &built, int from) {
            replace({ start + from, caret - start - from }, built);
            caret = start + from + built.size();
        };
        if (isBlank && !before.isEmpty())
            before.append({ typed, before.last().format, false });
        Unfinished line = unfinished(before);
        if (line.isInText)
            break;
        if (isBlank && line.name) {
            // The blank ends the name, and builds only what needs nothing more.
            isUsed = true;
            before = withSigns(before);
            if (line.name == 0x2592 && before.size() == 1 && openEnd(place, caret) != Binding::End)
                before.clear(); // the operand is here already
            put(before, 0);
            const bool isWhole = bindingOf(line.name) == Binding::Close || bindingOf(line.name) == Binding::Accent || line.name == 0x221E;
            if (!isWhole)
                break;
            continue;
        }
        // While a bracket is open in this list, signs belong inside it and can't end the operand.
        const Binding around = line.bracket ? Binding::End : openEnd(place, caret);
        if (isBlank && before.isEmpty() && around != Binding::End) {
            isUsed = true; // the operand is still to come
            break;
        }
        // Something still waits for its argument. It is built with an empty place, and the caret
        // goes there instead of behind it.
        if (isBlank && line.waiting >= 0) {
            const int from = line.waiting;
            const Fragment built = buildUp(before.mid(from));
            put(built, from);
            caret = start + from + firstNewGap(built);
            isUsed = true;
            break;
        }
        // A sign behind another one belongs to what follows: "e^-x", "3,5".
        const bool isComplete = line.last >= Binding::Operand || line.last == Binding::Accent || line.last == Binding::Close
            || line.last == Binding::Operator;
        bool leaves = around != Binding::End && !before.isEmpty() && !isBlank && binding < around
            && (isComplete || binding == Binding::End);
        const bool builds = isBlank || leaves || binding <= Binding::Operator;
        if (builds && !isClosing && !isBlank && !isComplete && binding != Binding::End)
            break;
        // A closing sign builds here only when it also leaves the operand. In the list of its own
        // bracket the line stays as it is.
        if (builds && (!isClosing || leaves) && line.start < before.size()) {
            Fragment built = buildUp(before.mid(line.start));
            const bool isNew = std::any_of(built.begin(), built.end(), [](const Cell &cell) { return cell.isNew; });
            if (isNew) {
                const int gap = firstNewGap(built);
                // While a place would stay empty, only a blank builds; another sign may still
                // begin what is missing.
                if (gap >= 0 && !isBlank)
                    break;
                // A blank that comes back unchanged wasn't needed for building. It is taken off
                // and doesn't count as used, so that the caller can still write it.
                const bool isLeft = isBlank && built.last().character == typed && !built.last().isNew;
                if (isLeft)
                    built.removeLast();
                const bool endsText = built.last().isNew && built.last().format.has(Chp::MathNormal);
                put(built, line.start);
                isUsed |= !isLeft;
                if (gap >= 0) {
                    caret = start + line.start + gap;
                    break;
                }
                if (endsText)
                    m_manager->endText(caret);
            }
        }
        // A blank ends one operand at least, and a sum goes on behind what it built.
        if (isBlank)
            leaves = around == Binding::Apply || (around == Binding::Large && !isUsed);
        // With ∑▒x^2, a first blank builds the square and stays in the sum, because it has been
        // used. A second one finds nothing to build and leaves the sum. The operand of a plain
        // name such as sin is left at the first blank.
        if (!leaves)
            break;
        ++caret; // over the end of the operand
        isUsed = true;
    }
    m_manager->EnterEdit(caret);
    return isBlank && isUsed;
}

static void collectGaps(const List &list, QVector<int> &out)
{
    // Gathers the places worth jumping to: empty arguments, and the end of each matrix cell even
    // when it is filled. A hidden argument is passed over with all that it contains.
    for (const Node &node : list.nodes) {
        for (size_t i = 0; i < node.arguments.size(); ++i) {
            const List &argument = node.arguments[i];
            if (node.isHidden(i))
                continue;
            if (argument.nodes.empty() || node.type == FunctionMat)
                out.append(argument.nodes.empty() ? argument.start : argument.end);
            collectGaps(argument, out);
        }
    }
}

int MathEditor::nextGap(int position, bool back) const
{
    TxBeanGCPRange equation;
    if (!m_manager->editedMath(&equation))
        return -1;
    QVector<int> gaps;
    collectGaps(m_manager->tree(equation), gaps);
    std::sort(gaps.begin(), gaps.end());
    // Both tests are strict, so the present place isn't found again: with gaps at 4, 7 and 12, a
    // caret at 7 goes on to 12 or back to 4. If there is none that way, -1 remains.
    int found = -1;
    for (const int gap : gaps) {
        if (back && gap < position)
            found = gap;
        if (!back && gap > position)
            return gap;
    }
    return found;
}

int MathEditor::visiblePlace(int position) const
{
    TxBeanGCPRange equation;
    if (!m_manager->mathRangeAt(position, &equation))
        return position;
    const List tree = m_manager->tree(equation);
    // The caret can't be shown in a hidden argument, so such a place becomes the start of the
    // function that hides it.
    for (const auto &[function, argument] : placeAt(tree, position).path) {
        if (function->isHidden(size_t(argument)))
            return function->start;
    }
    return position;
}

HRESULT MathEditor::Linearize(const TxBeanGCPRange &equation)
{
    return replace(equation, linearize(read(equation)));
}

HRESULT MathEditor::BuildUp(const TxBeanGCPRange &equation)
{
    return replace(equation, buildUp(read(equation)));
}

HRESULT MathEditor::writeOut()
{
    const QVector<TxBeanGCPRange> equations = m_manager->equations();
    HRESULT hr = S_OK;
    // From last to first, because each line changes the length of the text and the ranges fetched
    // above must still fit.
    for (auto equation = equations.rbegin(); equation != equations.rend() && SUCCEEDED(hr); ++equation) {
        // Nodes count from the start of the stream, so the text is taken from 0 on for
        // linearText() to find them. A prompt gives an empty line and thereby disappears.
        const QString line = isPrompt(*equation) ? QString() : linearText(m_stream->text(0, equation->end()), m_manager->tree(*equation));
        KPropertyBagRef look = read({ equation->start, 1 }).first().format;
        leaveMath(&look);
        Fragment words;
        for (const QChar character : convertToRomanPlain(line))
            words.append({ character, look });
        hr = replace(*equation, words);
    }
    return hr;
}

HRESULT MathEditor::setPlace(const TxBeanGCPRange &equation, MathPlace place)
{
    KPropertyBagRef bag(getDefaultTextPropTable());
    bag.set(Chp::Math, place);
    return m_stream->SetTextProp(equation, bag.get(), TxMerge, 0, 0, nullptr);
}

HRESULT MathEditor::changeMathType(const TxBeanGCPRange &equation, bool isDisplay)
{
    // A line end may also serve an equation on its other side. This test keeps it from becoming a
    // blank then.
    const auto isMath = [this](int position) {
        TxBeanGCPRange other;
        return m_manager->mathRangeAt(position, &other);
    };
    HRESULT hr = setPlace(equation, isDisplay ? DisplayCenterGroup : InlineMath);
    // From behind, so that places before stay what they are. Other equations have their line end already.
    for (const bool isBehind : { true, false }) {
        // For an equation from 5 to 9 the neighbours are at 9 and at 4. Beyond the ends of the
        // text a paragraph mark is assumed, and there nothing has to change.
        const int edge = isBehind ? equation.end() : equation.start, at = isBehind ? edge : edge - 1;
        const WCHAR neighbour = at >= 0 && at < m_stream->GetLength() ? m_stream->GetTextChar(at) : TxParagraphMark;
        if (FAILED(hr) || neighbour == TxParagraphMark)
            continue;
        Fragment beside = read({ at, 1 });
        beside[0].format = withoutMath(beside[0].format);
        if (isDisplay && neighbour != TxLineBreak) {
            // The line ends in place of the blank.
            beside[0].character = QChar(TxLineBreak);
            hr = neighbour == u' ' ? replace({ at, 1 }, beside) : replace({ edge, 0 }, beside);
        } else if (!isDisplay && neighbour == TxLineBreak && !isMath(isBehind ? at + 1 : at - 1)) {
            beside[0].character = QLatin1Char(' ');
            hr = replace({ at, 1 }, beside);
        }
    }
    return hr;
}

// Line ends stay out of the math, so each line is set by itself: "a", a paragraph mark and "bc"
// give ranges at offsets 0 and 2. If there is nothing but line ends, S_FALSE remains. The rest of
// the format stays, as only the place and the Latin font are merged.
HRESULT MathEditor::convertSelectionToMath(const TxBeanGCPRange &range)
{
    KPropertyBagRef bag(getDefaultTextPropTable());
    const KPropertyBagRef own = formatAt(range.start);
    bag.set(Chp::Math, DisplayCenterGroup);
    if (own.has(Chp::FontLatin))
        bag.set(Chp::FontLatin, own.value(Chp::FontLatin));
    const QString text = m_stream->text(range.start, range.length);
    HRESULT hr = S_FALSE;
    for (int at = 0; at < text.size() && SUCCEEDED(hr);) {
        int end = at;
        while (end < text.size() && text[end] != QChar(TxParagraphMark) && text[end] != QChar(TxLineBreak)
            && text[end] != QLatin1Char('\n'))
            ++end;
        if (end > at)
            hr = m_stream->SetTextProp({ range.start + at, end - at }, bag.get(), TxMerge, 0, 0, nullptr);
        at = end + 1;
    }
    return hr;
}

// The mark keeps its character, so replace() moves no text and only sets the format. Positions
// known before still hold.
HRESULT MathEditor::setStructure(const Node &function, const Structure &structure)
{
    Fragment mark = read({ function.start, 1 });
    if (mark.isEmpty())
        return E_FAIL;
    mark[0].format.setText(Chp::MathStructure, structure.stored());
    return replace({ function.start, 1 }, mark);
}

// `arguments` lists the indexes to keep in their new order, and each must exist in `function`. An
// empty `element` dissolves the function and leaves its parts side by side; otherwise the new
// function takes the format of the old start mark.
HRESULT MathEditor::replaceFunction(const Node &function, const QString &element, const QVector<int> &arguments)
{
    QVector<Fragment> parts;
    for (const int argument : arguments) {
        const List &list = function.arguments.at(size_t(argument));
        parts.append(read({ list.start, list.end - list.start }));
    }
    Fragment out;
    if (element.isEmpty()) {
        for (const Fragment &part : parts)
            out += part;
    } else {
        out = makeFunction(Structure(element), parts, read({ function.start, 1 }).first().format);
    }
    return replace({ function.start, function.end - function.start }, out);
}

}
