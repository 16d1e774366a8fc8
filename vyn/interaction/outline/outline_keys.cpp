/*
 * Turns typing, deleting, dropping, indenting and paging in the outline into edits of slides and
 * their texts. Edits that stay inside one title or text mostly go to KVynTxFilterHelper. Those
 * that cross such a bound run through changeSlides, which asks if slides would be lost, deletes
 * the range and hands the resulting caret to a lambda working on Outline. Outline objects are
 * short-lived; what lasts between calls is the stream, the selection and m_moved, which
 * moveDropped fills and removeDragged empties.
 */
#include "vyn/interaction/outline/outline_keys.h"

#include "core/app/dialog/message_box.h"
#include "core/runtime/services.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_stream.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/interaction/outline/outline.h"
#include "vyn/model/outline/outline_stream.h"
#include "vyn/model/shapes/individual_shape.h"

#include <QGuiApplication>

#include <utility>

static const NamedText kLosesContent { "This operation will delete a slide and its note page and graphics. Do you want to continue?" };

// The cast isn't checked, so this helper must only work on a KVynOutlineTextStream.
KVynOutlineTextStream *KOutlineTxFilterHelper::outline() const
{
    return static_cast<KVynOutlineTextStream *>(textStream());
}

// True means go ahead. While slidesGo is false, the two indexes mean nothing and aren't looked at.
// Without an application there is nobody to ask, and the answer is true as well.
bool KOutlineTxFilterHelper::CanDeleteSlides(bool slidesGo, int firstSlide, int lastSlide) const
{
    if (!slidesGo || !Outline(outline()).wouldLoseContent(firstSlide, lastSlide))
        return true;
    AbstractLayerControl *control = m_visual->getLayerControl();
    auto *application = dynamic_cast<IKVynApplication *>(control ? control->getApplication() : nullptr);
    return !application || application->showMessageBox(kLosesContent.text(), BoxOkCancel | BoxInformation) == AnswerOk;
}

bool KOutlineTxFilterHelper::mayReplace(const TxBeanGCPRange &range) const
{
    int first = 0, last = 0;
    const bool slidesGo = range.length && Outline(outline()).slidesThatGo(range.start, range.end(), &first, &last);
    return CanDeleteSlides(slidesGo, first, last);
}

void KOutlineTxFilterHelper::placeSelection(int ref, int insertion)
{
    selection()->setTextRange(ref, insertion);
    outline()->takeChange(); // the pane needn't look for the place
}

HRESULT KOutlineTxFilterHelper::OnSelectionMoved()
{
    outline()->takeChange(); // a command has selected what it made
    return KVynTxFilterHelper::OnSelectionMoved();
}

// The question comes before change() begins, so a refusal answers E_FAIL with the text untouched.
// The edit gets the caret that deleteRange answers, as joined slides can shift positions, and
// answers the final caret itself. A null edit only deletes.
HRESULT KOutlineTxFilterHelper::changeSlides(
    Run run, const TxBeanGCPRange &gone, const std::function<int(Outline &, int)> &edit)
{
    if (!mayReplace(gone))
        return E_FAIL;
    int caret = gone.start;
    return change(run, [&] {
        Outline outline(this->outline());
        caret = outline.deleteRange(gone.start, gone.end());
        caret = edit ? edit(outline, caret) : caret;
        placeSelection(caret, caret);
        return S_OK;
    });
}

// The callback gets the text of one shape and a position in it, and answers how many characters it
// added, negative on failure. As the lambda can only answer a caret, a failure travels out through
// the captured variable.
HRESULT KOutlineTxFilterHelper::replaceSelection(const std::function<int(AbstractTextStream *, int)> &insert)
{
    HRESULT inserted = S_OK;
    endTyping();
    const HRESULT hr = changeSlides(NoRun, selection()->range(), [&](Outline &slides, int caret) {
        VynIndividualShape *shape = slides.EnsureTitleShape(caret);
        AbstractTextStream *text = shape ? shape->textFrame()->ensureTextStream() : nullptr;
        // Looked up only after EnsureTitleShape, which may have made the unit. It turns outline
        // positions into those of the shape: with a unit starting at 40, caret 45 becomes 5.
        const int start = outline()->locateUnit(caret)->start;
        const int added = text ? insert(text, caret - start) : -1;
        inserted = added < 0 ? E_FAIL : S_OK;
        if (added <= 0)
            return caret;
        // Paragraphs that came into a title have to be spread over slides and texts; in other text
        // the caret just goes behind them.
        return isOutlineTitle(shape) ? slides.splitTitle(caret, caret + added) : caret + added;
    });
    return FAILED(inserted) ? inserted : hr;
}

int KOutlineTxFilterHelper::insertDropped(int position, const std::function<int(AbstractTextStream *, int)> &insert)
{
    selection()->setTextRange(position, position);
    return FAILED(replaceSelection(insert)) ? -1 : selection()->getInsertion() - position;
}

// False for a copy, or when no whole slides could be moved. The new place is kept so that
// removeDragged knows the slides have already left their old one.
bool KOutlineTxFilterHelper::moveDropped(int position)
{
    const bool isCopy = QGuiApplication::keyboardModifiers() & Qt::ControlModifier;
    m_moved = isCopy ? TxBeanGCPRange() : Outline(outline()).moveSlidesTo(selection()->range(), position);
    return m_moved.length;
}

bool KOutlineTxFilterHelper::removeDragged(IKTextRange *range)
{
    // The exchange empties m_moved, so the next drag doesn't mistake its text for moved slides.
    // The selection stops before the outline's last position: slides at 60 to 100 in a length of
    // 100 are selected from 60 to 99.
    if (const TxBeanGCPRange moved = std::exchange(m_moved, {}); moved.length) {
        placeSelection(moved.start, qMin(moved.end(), outline()->GetLength() - 1));
        return true;
    }
    outline()->sync(); // it may have been dropped into the same text on the slide
    int to = 0;
    const int from = range->GetPos(&to);
    TxBeanGCPRange gone { std::min(from, to), std::abs(to - from) };
    const KVynObjUnit *unit = gone.length ? outline()->locateUnit(gone.start) : nullptr;
    if (!unit)
        return true;
    // In a unit from 10 to 30, removing 20 to 30 becomes 19 to 29, which takes the mark before
    // instead. A range that begins with its unit has no such mark and stays as it is.
    if (gone.end() == unit->end() && gone.start > unit->start)
        --gone.start; // the last paragraph of a text can't lose its own mark
    // deleteSelection works on the selection, which is therefore borrowed and put back. Plain
    // numbers would be wrong afterwards: what was selected at 50 to 58 stands at 40 to 48 once ten
    // characters before it are gone.
    const TxBeanGCPRange chosen = selection()->range();
    zbase::tv_stdptr<IKTextRange> dropped; // moves along
    selection()->GetRange(chosen.start, chosen.length, dropped.put());
    selection()->setTextRange(gone.start, gone.end());
    const bool isGone = SUCCEEDED(deleteSelection());
    const int anchor = dropped->GetPos(&to);
    placeSelection(anchor, to);
    return isGone;
}

// Without the check for an empty selection, _Delete would take the character behind the caret.
HRESULT KOutlineTxFilterHelper::deleteSelection()
{
    return selection()->range().length ? _Delete(KeyDelete, 0, 0) : S_FALSE;
}

HRESULT KOutlineTxFilterHelper::_TypeChar(const WCHAR *text, int n)
{
    keepLastMark();
    const TxBeanGCPRange range = selection()->range();
    if (Outline(outline()).isWithinUnit(range))
        return KVynTxFilterHelper::_TypeChar(text, n);
    return changeSlides(range.length ? NoRun : TypingRun, range, [&](Outline &slides, int caret) {
        slides.EnsureTitleShape(caret);
        // Deleting and making a title may have left the selection elsewhere, and insertText writes
        // at the selection.
        selection()->setTextRange(caret, caret);
        selection()->insertText(text, n, nullptr, 0);
        return caret + n;
    });
}

// Shift wins over Ctrl and gives a line break within the paragraph. Otherwise Ctrl goes to the
// next text, a title splits its slide, and other text gets a new paragraph.
HRESULT KOutlineTxFilterHelper::_TypeEnter(ZAV_ShiftState shift)
{
    if (shift & ShiftKey)
        return _TypeChar(&TxLineBreak, 1);
    endTyping();
    const KVynObjUnit *typed = outline()->locateUnit(selection()->range().start);
    const bool staysOnSlide = typed && !typed->isTitle && !(shift & CtrlKey);
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tob_thumbnail_outline_edit"),
        { { "key", "type" }, { "value", staysOnSlide ? "newline" : "enter" } });
    return changeSlides(TypingRun, selection()->range(), [&](Outline &slides, int caret) {
        if (shift & CtrlKey)
            return slides.gotoNextPlaceholder(caret);
        // Looked up anew, since the deletion may have changed the units since the first lookup.
        const KVynObjUnit *unit = outline()->locateUnit(caret);
        if (!unit) {
            slides.EnsureTitleShape(caret);
            return caret;
        }
        if (unit->isTitle)
            return slides.splitSlideAt(caret);
        outline()->InsertParagraph(caret, TxParagraphMark);
        return caret + 1;
    });
}

HRESULT KOutlineTxFilterHelper::_Delete(ULONG key, ZAV_ShiftState shift, int flag)
{
    const TxBeanGCPRange range = selection()->range();
    if (range.length)
        return Outline(outline()).isWithinUnit(range) ? KVynTxFilterHelper::_Delete(key, shift, flag)
                                                      : changeSlides(NoRun, range, nullptr);
    const KVynObjUnit *unit = outline()->locateUnit(range.start);
    if (!unit)
        return S_FALSE;
    const bool back = key == KeyBackspace;
    // In a unit from 10 to 30 the last mark is at 29, so Backspace stays inside from 11 on and
    // Delete up to 28. Beyond that, the key would join two units.
    if (back ? range.start > unit->start : range.start < unit->end() - 1)
        return KVynTxFilterHelper::_Delete(key, shift, flag);
    if (back && unit->text) {
        // A list sign goes before anything else.
        zbase::tv_stdptr<KTextParaBase> para;
        int bullet = 0;
        if (SUCCEEDED(unit->text->GetCurTextPara(0, para.put(), nullptr)))
            para->GetVisible(&bullet);
        if (bullet)
            return KVynTxFilterHelper::_Delete(key, 0, flag);
    }
    // Backspace takes the mark before the caret, Delete the one at it. At the very start there is
    // none, and the outline's last mark has to stay; both answer S_FALSE.
    const int from = back ? range.start - 1 : range.start;
    return from < 0 || from + 1 >= outline()->GetLength() ? HRESULT(S_FALSE) : changeSlides(NoRun, { from, 1 }, nullptr);
}

HRESULT KOutlineTxFilterHelper::_TypeTab(int)
{
    return indent(1);
}

HRESULT KOutlineTxFilterHelper::_TypeShiftTab(int)
{
    return indent(-1);
}

HRESULT KOutlineTxFilterHelper::moveParagraphs(bool up)
{
    endTyping();
    return change(NoRun, [&] {
        const int ref = selection()->getRef(), insertion = selection()->getInsertion();
        const TxBeanGCPRange range = selection()->range();
        const KVynObjUnit *unit = outline()->locateUnit(range.start);
        auto *text = unit && !unit->isTitle && range.end() <= unit->end() ? dynamic_cast<KTextStreamBase *>(unit->text) : nullptr;
        // The base class counts from the start of the unit's own text. It answers 0 when the
        // paragraphs can't go further there, and moveOn then tries to carry them into another
        // text; titles go there directly.
        int way = text ? KVynTxFilterHelper::moveParagraphs(text, { range.start - unit->start, range.length }, up) : 0;
        if (!way)
            way = Outline(outline()).moveOn(range, up);
        if (!way)
            return S_FALSE;
        // Both ends shift by the same signed distance, which keeps the selection's length and
        // direction.
        placeSelection(ref + way, insertion + way);
        return S_OK;
    });
}

HRESULT KOutlineTxFilterHelper::indent(int by)
{
    const TxBeanGCPRange range = selection()->range();
    int first = 0, last = 0;
    if (!Outline(outline()).canIndent(range, by))
        return S_OK;
    // Only lowering can cost slides, because titles then become text of the slide before.
    const bool slidesGo = by > 0 && Outline(outline()).titlesIn(range, &first, &last);
    if (!CanDeleteSlides(slidesGo, first, last))
        return S_OK;
    endTyping();
    return change(NoRun, [&] {
        // Paragraphs keep their order, wherever their letters go.
        int ends[] = { selection()->getRef(), selection()->getInsertion() }, paragraphs[2] = {};
        TxBeanGCPRange place;
        // Each end is kept as a paragraph number and an offset: position 47 in paragraph 3,
        // starting at 40, becomes 3 and 7. If that paragraph later starts at 46, the end returns
        // to 53.
        for (int i = 0; i < 2; ++i) {
            paragraphs[i] = outline()->LocateParaGCP(ends[i]);
            outline()->GetCurPapx(paragraphs[i], nullptr, &place, 0);
            ends[i] -= place.start;
        }
        Outline(outline()).indent(range, by);
        for (int i = 0; i < 2; ++i) {
            // An empty title may have gone, so the paragraph number is held to the last one left.
            // The offset stays before the paragraph's mark: a length of 5 allows at most 4.
            outline()->GetCurPapx(qMin(paragraphs[i], outline()->GetParaCount() - 1), nullptr, &place, 0);
            ends[i] = place.start + qMin(ends[i], place.length - 1);
        }
        placeSelection(ends[0], ends[1]);
        return S_OK;
    });
}

HRESULT KOutlineTxFilterHelper::_Deal_PageDown_PageUp(ULONG key, ZAV_ShiftState shift)
{
    const KVynObjUnit *unit = outline()->locateUnit(selection()->getInsertion());
    if (!unit)
        return S_OK;
    const bool up = key == KeyPageUp;
    int start = up ? 0 : __GetLength(), end = 0;
    // With Ctrl the preset start or end of the outline holds. Otherwise slideTextRange replaces it
    // with the start of the neighbouring slide, and the caret stays put if there is none.
    if (!(shift & CtrlKey) && !outline()->slideTextRange(unit->slide + (up ? -1 : 1), &start, &end))
        return S_OK;
    moveCaret(start, false);
    return S_OK;
}
