/*
 * Presents the titles and texts of all slides as one long text, while the letters stay in the
 * slides' own texts. When the document's change number moves, sync() lists the units anew, each
 * with its start and its first paragraph, span and field. Readers find a unit, ask its text with a
 * position or index of its own, and move the answer back. Writers go through write() or
 * forUnits(), which hold sync() off during the change and then bring the units up to date.
 */
#include "vyn/model/outline/outline_stream.h"

#include "core/base/strings.h"
#include "core/maths/math_manager.h"
#include "core/store/transaction_tool.h"
#include "core/text/field.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/tx_data.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/model/text/text_fonts.h"

#include <algorithm>
#include <optional>

using zbase::tv_stdptr;

bool isOutlineTitle(const VynIndividualShape *shape)
{
    return isTitleType(shape->placeholderType());
}

bool isOutlineBodyPlaceholder(const VynIndividualShape *shape)
{
    const PlaceholderType type = shape->placeholderType();
    return isOutlineTitle(shape) || type == PlaceholderBody || type == PlaceholderSubtitle || type == PlaceholderObject;
}

std::vector<VynIndividualShape *> slidePlaceholderShapes(
    ISlide *slide, bool withEmpty, const std::set<const VynIndividualShape *> &shown)
{
    std::vector<VynIndividualShape *> found;
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        const drawing::AbstractTextFrame *frame = isOutlineBodyPlaceholder(shape) ? shape->textFrame() : nullptr;
        // Titles are listed even when empty, so that people can fill them in. Other empty texts
        // need withEmpty or a place in shown, which is how a text stays visible while the caret is
        // in it.
        if (frame && (withEmpty || isOutlineTitle(shape) || frame->hasText() || shown.count(shape)))
            found.push_back(shape);
    }
    // Titles move to the front wherever they stand on the slide, and the order is otherwise kept.
    // listUnits() relies on this: it looks at the first shape alone to see whether the slide has a
    // title.
    std::stable_partition(found.begin(), found.end(), isOutlineTitle);
    return found;
}

// --------------------------------------------------------------------------------------------------------------- units

/// Changes with the texts of the layout and master that say how those of their slides look.
static uint32_t lookRevision(ISlideBase *slide, std::map<const ISlideBase *, uint32_t> &known)
{
    ISlideBase *followed = slide->getFollowedSlide();
    // The entry is made as 0 before the recursion, so each layout or master is added up once for
    // all its slides, and a circle would end, too. It is also the answer when nothing is followed.
    // Inserting into a std::map leaves iterators valid, so look can be used after the recursion.
    const auto [look, isNew] = known.emplace(followed, 0);
    if (!followed || !isNew)
        return look->second;
    // Starts with what the followed slide follows itself. For a layout whose texts have the
    // revisions 3 and 4, above a master whose texts add up to 5, the result is 12.
    uint32_t all = lookRevision(followed, known);
    for (const VynIndividualShape *shape : slidePlaceholders(followed)) {
        const AbstractTextStream *text = shape->textFrame() ? shape->textFrame()->textstream() : nullptr;
        all += text ? text->revision() : 0;
    }
    return look->second = all;
}

std::vector<KVynObjUnit> KVynOutlineTextStream::listUnits(int *paras, int *spans, int *fields) const
{
    std::vector<KVynObjUnit> units;
    std::map<const ISlideBase *, uint32_t> looks;
    int position = 0;
    *paras = *spans = *fields = 0;
    const auto add = [&](int slide, VynIndividualShape *shape) {
        KVynObjUnit unit;
        unit.start = position;
        unit.shape = shape;
        unit.slide = slide;
        unit.isTitle = !shape || isOutlineTitle(shape);
        unit.firstPara = *paras;
        unit.firstSpan = *spans;
        unit.firstField = *fields;
        unit.text = shape ? shape->textFrame()->textstream() : nullptr;
        // No shape, or a frame that has no stream yet: such a unit counts as one paragraph and one
        // span, without fields.
        if (unit.text) {
            // The look is part of the revision, so a change to the layout makes sync() see the
            // unit as new, although the slide's own text is untouched.
            unit.revision = unit.text->revision() + lookRevision(m_presentation->slides()->item(slide), looks);
            unit.length = unit.text->GetLength();
        }
        position += unit.length;
        *paras += unit.text ? unit.text->GetParaCount() : 1;
        *spans += unit.text ? unit.text->GetSpanCount() : 1;
        *fields += unit.text ? unit.text->GetPlaceholderCount() : 0;
        units.push_back(std::move(unit));
    };
    // The first null from item() ends the list. Without a presentation the list is empty, which
    // sync() has to allow for.
    for (int i = 0; ISlide *slide = m_presentation ? m_presentation->slides()->item(i) : nullptr; ++i) {
        const std::vector<VynIndividualShape *> shapes = slidePlaceholderShapes(slide, false, m_shown);
        // A slide without a title placeholder gets a unit without a shape in front, so every slide
        // begins with a title line. That line can be read, but write() refuses it.
        if (shapes.empty() || !isOutlineTitle(shapes.front()))
            add(i, nullptr);
        for (VynIndividualShape *shape : shapes)
            add(i, shape);
    }
    return units;
}

/// What lies before and behind a change of somebody else keeps its place; what stood in it, as far as letters agree.
void KVynOutlineTextStream::moveRanges(const std::vector<KVynObjUnit> &now)
{
    const auto isSame = [](const KVynObjUnit &a, const KVynObjUnit &b) { return a.shape == b.shape && a.letters == b.letters; };
    const size_t common = std::min(m_units.size(), now.size());
    size_t first = 0, last = 0; // counted from either end
    while (first < common && isSame(m_units[first], now[first]))
        ++first;
    // The run from the end may only use what the run from the front left over; otherwise equal
    // neighbours could be counted twice and the ranges between them would become negative.
    while (last < common - first && isSame(m_units[m_units.size() - 1 - last], now[now.size() - 1 - last]))
        ++last;
    const auto letters = [&](const std::vector<KVynObjUnit> &units) {
        QString all;
        for (size_t i = first; i < units.size() - last; ++i)
            all += units[i].letters;
        return all;
    };
    const QString before = letters(m_units), after = letters(now);
    const int most = std::min(before.size(), after.size());
    int head = 0, tail = 0;
    while (head < most && before.at(head) == after.at(head))
        ++head;
    while (tail < most - head && before.at(before.size() - 1 - tail) == after.at(after.size() - 1 - tail))
        ++tail;
    // If the units that changed stood at the end and are gone, now has nothing at first, and the
    // place is the end of what remains.
    const int place = (first < now.size() ? now[first].start : now.empty() ? 0 : now.back().end()) + head;
    // Example: from "ab\r" to "axb\r" head is 1 and tail is 2, so nothing was removed, one letter
    // was added, and the place lies one behind the start of the unit.
    const int removed = before.size() - head - tail, added = after.size() - head - tail;
    onReplaced(place, removed, added, m_units.empty() ? 0 : m_units.back().end());
    // Of a whole line, the break before it came or went: the place is where somebody would have written it.
    const QStringRef changed = added ? after.midRef(head, added) : before.midRef(head, removed);
    // Example: "C\r" appears between "A\r" and "B\r". The place is 2 and two letters were added;
    // less one for the break this gives 3, behind the C but before its mark.
    const bool isLine = (!head || before.at(head - 1) == QLatin1Char('\r')) && changed.endsWith(QLatin1Char('\r'));
    // When the first line of all is removed, place is 0 and the break would lead to -1, hence the
    // lower bound. If no letter differs, an earlier m_changedUpTo is kept.
    if (removed || added)
        m_changedUpTo = std::max(0, place + added - isLine);
}

void KVynOutlineTextStream::sync()
{
    VynDocumentLayer *document = m_presentation ? m_presentation->documentLayer() : nullptr;
    // Nearly every reader calls this, so the usual case has to be cheap: an equal change number
    // means that the units still hold. During a write of our own they must stay as they are,
    // because write() and forUnits() keep pointers into them.
    if (m_isWriting || !document || (m_isKnown && m_changeNumber == document->changeNumber()))
        return;
    m_changeNumber = document->changeNumber();
    int paras = 0, spans = 0, fields = 0;
    std::vector<KVynObjUnit> now = listUnits(&paras, &spans, &fields);
    bool isNew = !m_isKnown || now.size() != m_units.size();
    for (size_t i = 0; i < now.size(); ++i) {
        const KVynObjUnit *old = i < m_units.size() ? &m_units[i] : nullptr;
        // Letters are fetched only where shape, stream or revision differ; all other units take
        // over the string they had, which QString shares without copying.
        const bool isSame = old && old->shape == now[i].shape && old->text == now[i].text && old->revision == now[i].revision;
        isNew |= !isSame;
        now[i].letters = isSame ? old->letters
            : now[i].text       ? now[i].text->text()
                                : QString(QChar(TxParagraphMark));
    }
    // Has to run before m_units is replaced, since it compares the old letters with the new ones.
    // At the first listing there is nothing to compare and no range to move.
    if (isNew && m_isKnown)
        moveRanges(now);
    m_units = std::move(now);
    // An outline without units still passes for one paragraph mark with one paragraph and one
    // span; GetTextContent() supplies that mark.
    m_length = m_units.empty() ? 1 : m_units.back().end();
    m_paras = std::max(paras, 1);
    m_spans = std::max(spans, 1);
    m_fields = fields;
    m_isKnown = true;
    // The change number also moves for changes that touch no listed text. Then the joined letters
    // remain valid and nobody needs to hear of it.
    if (isNew) {
        m_joined.clear();
        tellChanged();
    }
}

uint32_t KVynOutlineTextStream::revision() const
{
    // Without this, a change on a slide would go unnoticed by those who compare revisions until
    // somebody read the text.
    const_cast<KVynOutlineTextStream *>(this)->sync();
    return m_revision;
}

const std::vector<KVynObjUnit> &KVynOutlineTextStream::units()
{
    sync();
    return m_units;
}

const KVynObjUnit *KVynOutlineTextStream::locateUnit(int position)
{
    sync();
    // Finds the first unit that starts behind the position; the one before it holds the position.
    // With starts 0, 6 and 20, position 6 finds the unit at 20 and so gives the one at 6.
    const auto behind = std::upper_bound(m_units.begin(), m_units.end(), position,
        [](int wanted, const KVynObjUnit &unit) { return wanted < unit.start; });
    // Positions before the beginning give the first unit and those past the end the last, so
    // callers who care must check the bounds themselves. The pointer is good until sync() lists
    // the units again.
    return m_units.empty() ? nullptr : &*(behind == m_units.begin() ? behind : behind - 1);
}

const KVynObjUnit *KVynOutlineTextStream::unitWith(int KVynObjUnit::*first, int index, int count)
{
    if (index < 0 || index >= count)
        return nullptr;
    // Units without fields share their firstField with the next unit, and the last of equals is
    // the one that has the field: with 0, 0 and 2, field 0 belongs to the second unit. The first
    // unit begins at 0, so there is one before behind. Callers run sync() first, because count is
    // a member that it sets.
    const auto behind = std::upper_bound(m_units.begin(), m_units.end(), index,
        [=](int wanted, const KVynObjUnit &unit) { return wanted < unit.*first; });
    return m_units.empty() ? nullptr : &*(behind - 1);
}

bool KVynOutlineTextStream::slideTextRange(int slide, int *start, int *end)
{
    bool isFound = false;
    for (const KVynObjUnit &unit : units()) {
        // A slide's units lie next to each other, so the first gives the start and each further
        // one moves the end. For a slide without units start and end are left untouched.
        if (unit.slide != slide)
            continue;
        *start = isFound ? *start : unit.start;
        *end = unit.end();
        isFound = true;
    }
    return isFound;
}

int KVynOutlineTextStream::positionOf(const drawing::AbstractTextFrame *frame, int position)
{
    for (const KVynObjUnit &unit : units()) {
        // The position is kept before the unit's last mark: in a unit of length 6, position 9
        // becomes 5. A frame that the outline doesn't list gives -1.
        if (unit.shape && unit.shape->textFrame() == frame)
            return unit.start + qBound(0, position, unit.length - 1);
    }
    return -1;
}

void KVynOutlineTextStream::showPlaceholder(VynIndividualShape *shape)
{
    m_shown = { shape };
    // The set of shown shapes has changed but the document hasn't. A number that differs from the
    // document's makes sync() list the units all the same.
    m_changeNumber = m_changeNumber - 1;
    sync();
}

void KVynOutlineTextStream::caretMoved(int position)
{
    const KVynObjUnit *unit = m_shown.empty() ? nullptr : locateUnit(position);
    // As long as the caret stays in the text that is kept visible, nothing may change; leaving it
    // for another unit lets the text disappear if it is still empty.
    if (!unit || m_shown.count(unit->shape))
        return;
    m_shown.clear();
    m_changeNumber = m_changeNumber - 1;
    sync();
    takeChange();
}

std::vector<TxPart> KVynOutlineTextStream::partsOf(const TxBeanGCPRange &range)
{
    std::vector<TxPart> parts;
    for (const KVynObjUnit &unit : units()) {
        // A range from 4 to 10 over units of 0 to 6 and 6 to 20 gives the parts { 4, 2 } and { 0,
        // 4 }, each counted within its own text.
        const int from = std::max(range.start, unit.start), to = std::min(range.end(), unit.end());
        // An empty range overlaps nothing, yet formats can be set or asked at a caret. It goes to
        // the one unit that holds it, as a part of length 0.
        const bool isCaret = !range.length && range.start >= unit.start && range.start < unit.end();
        if (unit.text && (from < to || isCaret))
            parts.push_back({ unit.text, { from - unit.start, std::max(0, to - from) } });
    }
    return parts;
}

/// The equations are those of the slides' own texts.
TxBeanGCPRange KVynOutlineTextStream::integralRange(TxBeanGCPRange range) const
{
    int start = range.start, end = range.end();
    for (const KVynObjUnit &unit : const_cast<KVynOutlineTextStream *>(this)->units()) {
        const int from = std::max(range.start, unit.start), to = std::min(range.end(), unit.end());
        if (!unit.text || from >= to)
            continue;
        const TxBeanGCPRange whole = unit.text->integralRange({ from - unit.start, to - from });
        // The range only ever grows: each text may widen its share to whole equations, and the
        // outermost ends count.
        start = std::min(start, unit.start + whole.start);
        end = std::max(end, unit.start + whole.end());
    }
    return { start, end - start };
}

IKTransactionTool *KVynOutlineTextStream::GetTransaction()
{
    return m_presentation ? m_presentation->documentLayer()->transactionTool() : nullptr;
}

// ------------------------------------------------------------------------------------------------------------- writing

/// The slide's own text has to know when people type: there, links end with their addresses.
HRESULT KVynOutlineTextStream::asWrittenHere(AbstractTextStream *text, const std::function<HRESULT()> &change) const
{
    std::optional<TxUserEdit> byUser;
    // byUser lives until this function returns, so the change runs within it. When no user is
    // editing it stays empty, and the text sees an ordinary change.
    if (isUserEdit())
        byUser.emplace(text, isTyped(), true);
    return change();
}

HRESULT KVynOutlineTextStream::write(
    int pos, int replaced, const std::function<HRESULT(AbstractTextStream *, int own)> &change)
{
    const KVynObjUnit *found = locateUnit(pos);
    // The title line of a slide without a title placeholder has no shape that could take the
    // letters.
    if (!found || !found->shape)
        return E_FAIL;
    KVynObjUnit &unit = m_units[size_t(found - m_units.data())];
    m_shown = { unit.shape }; // also when nothing is left
    // The placeholder may have had no text until now. Then unit.text is still null, which is why
    // it is compared with text further down.
    AbstractTextStream *text = unit.shape->textFrame()->ensureTextStream();
    if (!text)
        return E_FAIL;
    // The last mark of a text stays last: with a length of 6, own is 5 at most. A position past
    // the end of the outline arrives here as well, because locateUnit() answers it with the last
    // unit.
    const int own = std::min(pos - unit.start, text->GetLength() - 1);
    replaced = std::min(replaced, text->GetLength() - 1 - own);
    const int before = text->GetLength();
    // What is typed at the end of an equation belongs to it only if the equation's own text knows who types there.
    IKOMathMgr *shown = GetTextFrame() ? GetTextFrame()->mathMgr() : nullptr, *inner = unit.shape->textFrame()->mathMgr();
    const bool isMath = shown && inner && shown->IsEditingMath();
    // The slide's equation has to be entered before the change, and the outline's afterwards, when
    // the place behind the new letters is known.
    if (isMath)
        inner->EnterEdit(own + replaced);
    const uint32_t revision = text->revision();
    // Questions asked during the change now find sync() idle. If it listed the units again, unit
    // would refer to memory that is gone.
    m_isWriting = true;
    const HRESULT hr = asWrittenHere(text, [&] { return change(text, own); });
    m_isWriting = false;
    // Growth plus what was replaced gives what came in: a text that goes from 6 to 8 letters while
    // 2 are replaced has received 4.
    const int added = text->GetLength() - before + replaced;
    if (isMath)
        shown->EnterEdit(unit.start + own + added);
    // The last argument is the length before the change, so this has to come before the units are
    // moved.
    if (SUCCEEDED(hr))
        onReplaced(unit.start + own, replaced, added, m_units.back().end());
    unit.letters = text->text(); // ranges are right already
    // A text that was only just created has no counts in the unit from which differences could be
    // taken, so everything is listed again. As the letters were stored above, moveRanges() finds
    // this unit unchanged and doesn't move its ranges twice.
    if (unit.text == text)
        followText(unit, revision);
    else
        sync();
    return hr;
}

void KVynOutlineTextStream::followText(KVynObjUnit &unit, uint32_t revision)
{
    // m_shown now names only the unit that was written to. Another text of length 1, which is
    // nothing but its mark, has to leave the list, and that takes a full listing.
    const auto isLeft = [&unit](const KVynObjUnit &other) { return &other != &unit && !other.isTitle && other.length == 1; };
    if (std::any_of(m_units.begin(), m_units.end(), isLeft)) // an empty text was only shown while people were there
        return sync();
    const bool isLast = &unit == &m_units.back();
    const int length = unit.text->GetLength() - unit.length;
    // The old count is the distance to the next unit's first paragraph, or to m_paras for the last
    // unit. If firstPara is 3, the next one's is 5 and the text now has 3 paragraphs, then 3 - 5 +
    // 3 says that one was added. Spans and fields work alike, and all three must be read before
    // the units are shifted.
    const int paras = unit.text->GetParaCount() - (isLast ? m_paras : (&unit)[1].firstPara) + unit.firstPara;
    const int spans = unit.text->GetSpanCount() - (isLast ? m_spans : (&unit)[1].firstSpan) + unit.firstSpan;
    const int fields = unit.text->GetPlaceholderCount() - (isLast ? m_fields : (&unit)[1].firstField) + unit.firstField;
    // Only the difference is added, since the unit's revision also contains that of its look, and
    // sync() compares the sum.
    unit.revision += unit.text->revision() - revision;
    unit.length += length;
    for (KVynObjUnit *next = &unit + 1; next < m_units.data() + m_units.size(); ++next) {
        next->start += length;
        next->firstPara += paras;
        next->firstSpan += spans;
        next->firstField += fields;
    }
    m_length += length;
    m_paras += paras;
    m_spans += spans;
    m_fields += fields;
    // Marks this change as dealt with. Otherwise the next reader would list all slides again after
    // each letter typed.
    m_changeNumber = m_presentation->documentLayer()->changeNumber();
    m_joined.clear();
    tellChanged();
}

HRESULT KVynOutlineTextStream::forUnits(
    const TxBeanGCPRange &range, const std::function<HRESULT(AbstractTextStream *, const TxBeanGCPRange &own)> &change)
{
    const std::vector<TxPart> parts = partsOf(range);
    const KVynObjUnit *first = locateUnit(range.start);
    // The text where the range begins stays visible even if the change empties it, so the caret
    // keeps its line.
    if (first)
        m_shown = { first->shape };
    // A range may begin on the line of a missing title and reach into the text below it. Then
    // first isn't the unit that changes, and the short way through followText() would update the
    // wrong one.
    const bool isSingle = parts.size() == 1 && first->text == parts.front().text;
    const uint32_t revision = isSingle ? first->text->revision() : 0;
    m_isWriting = true;
    HRESULT hr = S_OK;
    // Each range counts within its own text, so a change to one leaves the others right. The first
    // failure ends the loop, but earlier changes stay. If the range covers no text at all, nothing
    // happens and the answer is S_OK.
    for (auto part = parts.rbegin(); part != parts.rend() && SUCCEEDED(hr); ++part)
        hr = asWrittenHere(part->text, [&] { return change(part->text, part->range); });
    m_isWriting = false;
    // first is still valid, because sync() was held off. After a deletion the length differs, and
    // sync() lets moveRanges() work out what went.
    if (isSingle && first->text->GetLength() == first->length) // only its formats are new
        followText(m_units[size_t(first - m_units.data())], revision);
    else
        sync();
    return hr;
}

HRESULT KVynOutlineTextStream::InsertText(int pos, int replaced, const WCHAR *text, int n, IKTextFont *font, int flag)
{
    return write(pos, replaced, [&](AbstractTextStream *unit, int own) { return unit->InsertText(own, replaced, text, n, font, flag); });
}

HRESULT KVynOutlineTextStream::InsertTextEx(
    int pos, int replaced, const WCHAR *text, int n, zav::KPropertyBag *bag, int flag)
{
    return write(pos, replaced, [&](AbstractTextStream *unit, int own) { return unit->InsertTextEx(own, replaced, text, n, bag, flag); });
}

HRESULT KVynOutlineTextStream::InsertParagraph(int pos, WCHAR mark)
{
    return write(pos, 0, [&](AbstractTextStream *unit, int own) { return unit->InsertParagraph(own, mark); });
}

HRESULT KVynOutlineTextStream::InsertPlaceholder(int pos, KPlaceholderFilter *filter, IKTextFont *font)
{
    return write(pos, 0, [&](AbstractTextStream *unit, int own) { return unit->InsertPlaceholder(own, filter, font); });
}

HRESULT KVynOutlineTextStream::InsertPlaceholderRaw(int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag)
{
    return write(pos, 0, [&](AbstractTextStream *unit, int own) { return unit->InsertPlaceholderRaw(own, filter, bag); });
}

HRESULT KVynOutlineTextStream::DeleteText(const TxBeanGCPRange *ranges, int count, int keepMark, int flag)
{
    // Only a single range can be handled; several leave the text untouched, and S_FALSE says so
    // without being an error.
    if (count != 1 || !ranges)
        return S_FALSE;
    IKOMathMgr *shown = GetTextFrame() ? GetTextFrame()->mathMgr() : nullptr;
    const bool isMath = shown && shown->IsEditingMath();
    // Each text is told to keep its mark, whatever the caller passed. A deletion across slides
    // therefore empties their texts without joining them.
    const HRESULT hr =
        forUnits(*ranges, [&](AbstractTextStream *text, const TxBeanGCPRange &own) { return text->DeleteText(&own, 1, 1, flag); });
    // The letters behind the start are gone, so the outline's equation is entered anew where the
    // deletion began.
    if (isMath)
        shown->EnterEdit(ranges->start);
    return hr;
}

HRESULT KVynOutlineTextStream::SetTextFont(
    const TxBeanGCPRange *ranges, int count, IKTextFont *font, int mode, int a, int b, int *span)
{
    if (count != 1 || !ranges)
        return S_FALSE;
    const HRESULT hr = forUnits(*ranges, [&](AbstractTextStream *text, const TxBeanGCPRange &own) {
        return text->SetTextFont(&own, 1, font, mode, a, b, nullptr);
    });
    // Asked only after the change, which may have split or joined spans. The texts themselves get
    // null here, since they would answer with a number of their own.
    if (span)
        *span = LocateSpanGCP(ranges->start);
    return hr;
}

HRESULT KVynOutlineTextStream::SetTextPara(const TxBeanGCPRange *ranges, int count, IKTextPara *para, int mode, int a, int b)
{
    if (count != 1 || !ranges)
        return S_FALSE;
    return forUnits(*ranges, [&](AbstractTextStream *text, const TxBeanGCPRange &own) { return text->SetTextPara(&own, 1, para, mode, a, b); });
}

HRESULT KVynOutlineTextStream::SetTextProp(
    const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b, int *span)
{
    const HRESULT hr = forUnits(range, [&](AbstractTextStream *text, const TxBeanGCPRange &own) {
        return text->SetTextProp(own, bag, mode, a, b, nullptr);
    });
    if (span)
        *span = LocateSpanGCP(range.start);
    return hr;
}

HRESULT KVynOutlineTextStream::SetParaProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int a, int b)
{
    return forUnits(range, [&](AbstractTextStream *text, const TxBeanGCPRange &own) { return text->SetParaProp(own, bag, mode, a, b); });
}

// ------------------------------------------------------------------------------------------------------------- reading

int KVynOutlineTextStream::GetLength()
{
    sync();
    return m_length;
}

const WCHAR *KVynOutlineTextStream::GetTextContent(int pos)
{
    sync();
    // Joined on demand, because typing clears the string each time and many questions need only
    // one unit.
    if (m_joined.isEmpty()) {
        m_joined.reserve(m_length);
        for (const KVynObjUnit &unit : m_units)
            m_joined += unit.letters;
        if (m_units.empty())
            m_joined = QChar(TxParagraphMark);
    }
    // A position past the end gives the end of the string. The pointer serves until the next
    // change, which clears m_joined.
    return wstr(m_joined) + qBound(0, pos, m_joined.size());
}

HRESULT KVynOutlineTextStream::GetText(WCHAR *buffer, int capacity, const TxBeanGCPRange *range)
{
    const TxBeanGCPRange wanted = range ? *range : TxBeanGCPRange { 0, GetLength() };
    if (!buffer || wanted.start < 0 || wanted.length < 0 || wanted.end() > GetLength())
        return E_INVALIDARG;
    const WCHAR *text = GetTextContent(wanted.start);
    // No terminator is written, and a short buffer simply receives less; S_OK doesn't tell the two
    // cases apart.
    std::copy(text, text + std::min(capacity, wanted.length), buffer);
    return S_OK;
}

WCHAR KVynOutlineTextStream::GetTextChar(int pos)
{
    const KVynObjUnit *unit = locateUnit(pos);
    // locateUnit() never refuses a position while there are units, so the bounds have to be
    // checked before the letter is taken.
    return unit && pos >= 0 && pos < m_length ? unit->letters.at(pos - unit->start).unicode() : 0;
}

HRESULT KVynOutlineTextStream::GetTextFonts(const TxBeanGCPRange *range, int flag, IKTextFont **out)
{
    const std::vector<TxPart> parts = range ? partsOf(*range) : std::vector<TxPart>();
    // A range over several texts is answered by the first of them alone. One that covers no text,
    // such as a missing title, gets the plain format found at its start.
    if (parts.empty())
        return range ? GetTextFontByIndex(LocateSpanGCP(range->start), flag, out, nullptr) : E_FAIL;
    return parts.front().text->GetTextFonts(&parts.front().range, flag, out);
}

HRESULT KVynOutlineTextStream::GetTextParas(const TxBeanGCPRange *range, int flag, IKTextPara **out)
{
    const std::vector<TxPart> parts = range ? partsOf(*range) : std::vector<TxPart>();
    if (parts.empty())
        return range ? GetTextParaByIndex(LocateParaGCP(range->start), flag, out, nullptr) : E_FAIL;
    return parts.front().text->GetTextParas(&parts.front().range, flag, out);
}

int KVynOutlineTextStream::LocateSpanGCP(int pos)
{
    const KVynObjUnit *unit = locateUnit(pos);
    // A negative answer of the text counts as its first span. A unit whose firstSpan is 7 and
    // whose text answers 2 gives 9.
    return !unit ? 0 : unit->firstSpan + (unit->text ? std::max(0, unit->text->LocateSpanGCP(pos - unit->start)) : 0);
}

int KVynOutlineTextStream::LocateParaGCP(int pos)
{
    const KVynObjUnit *unit = locateUnit(pos);
    // The title line of a slide without a title is a paragraph of its own, so firstPara alone is
    // the answer there.
    return !unit ? 0 : unit->firstPara + (unit->text ? std::max(0, unit->text->LocateParaGCP(pos - unit->start)) : 0);
}

int KVynOutlineTextStream::GetSpanCount()
{
    sync();
    return m_spans;
}

int KVynOutlineTextStream::GetParaCount()
{
    sync();
    return m_paras;
}

/// Asks a unit by an index of its own, and moves the range that it answers. Titles that slides lack have plain formats.
template <class Ask, class Blank>
static HRESULT askUnit(const KVynObjUnit *unit, int index, TxBeanGCPRange *range, Ask &&ask, Blank &&blank)
{
    // Also taken when the outline has no units at all. The range is then the one mark that such a
    // line consists of.
    if (!unit || !unit->text) {
        if (range)
            *range = { unit ? unit->start : 0, 1 };
        return blank();
    }
    const HRESULT hr = ask(unit->text, index);
    // Only the start needs moving, as lengths are the same in both texts; after a failure the
    // range may hold nothing useful.
    if (SUCCEEDED(hr) && range)
        range->start += unit->start;
    return hr;
}

HRESULT KVynOutlineTextStream::GetCurTextFont(int span, KTextFontBase **out, TxBeanGCPRange *range)
{
    sync();
    const KVynObjUnit *unit = unitWith(&KVynObjUnit::firstSpan, span, m_spans);
    // Index 0 is allowed without a unit, because an empty outline still claims to have one span.
    // Every other index without a unit is out of range.
    if (!unit && span)
        return E_INVALIDARG;
    const HRESULT hr = askUnit(
        unit, unit ? span - unit->firstSpan : 0, range,
        [&](AbstractTextStream *text, int own) { return text->GetCurTextFont(own, out, range); },
        [&] {
            return out ? createVynTextFont(const_cast<zav::KPropertyBag *>(emptyTextBag().get()), {}, GetFontTable(), _GetTheme(), 0, out)
                       : S_OK;
        });
    if (SUCCEEDED(hr) && out && *out && unit) {
        // The font carries a range of its own besides the one in the argument, and askUnit()
        // doesn't move that.
        const TxBeanGCPRange own = (*out)->gcpRange();
        (*out)->SetGCPRange({ own.start + unit->start, own.length });
    }
    return hr;
}

HRESULT KVynOutlineTextStream::GetCurTextPara(int para, KTextParaBase **out, TxBeanGCPRange *range)
{
    sync();
    const KVynObjUnit *unit = unitWith(&KVynObjUnit::firstPara, para, m_paras);
    if (!unit && para)
        return E_INVALIDARG;
    return askUnit(
        unit, unit ? para - unit->firstPara : 0, range,
        [&](AbstractTextStream *text, int own) { return text->GetCurTextPara(own, out, range); },
        [&] { return out ? _TxCreateTextPara(const_cast<zav::KPropertyBag *>(emptyParaBag().get()), {}, GetFontTable(), out) : S_OK; });
}

HRESULT KVynOutlineTextStream::GetTextFontByIndex(int span, int, IKTextFont **out, TxBeanGCPRange *range)
{
    // The pointer types differ, so the answer passes through a local variable. It starts as null,
    // so the caller doesn't get back an old value when the index is refused.
    KTextFontBase *font = nullptr;
    const HRESULT hr = GetCurTextFont(span, out ? &font : nullptr, range);
    if (out)
        *out = font;
    return hr;
}

HRESULT KVynOutlineTextStream::GetTextParaByIndex(int para, int, IKTextPara **out, TxBeanGCPRange *range)
{
    KTextParaBase *format = nullptr;
    const HRESULT hr = GetCurTextPara(para, out ? &format : nullptr, range);
    if (out)
        *out = format;
    return hr;
}

template <class Ref> static HRESULT giveBag(const Ref &bag, zav::KPropertyBag **out)
{
    // The caller receives a reference to release, as from an out parameter of COM. The cast only
    // fits the bag to the signature: it is meant to be read.
    if (out) {
        *out = const_cast<zav::KPropertyBag *>(bag.get());
        (*out)->AddRef();
    }
    return S_OK;
}

HRESULT KVynOutlineTextStream::GetCurChpx(int span, zav::KPropertyBag **out, TxBeanGCPRange *range)
{
    sync();
    const KVynObjUnit *unit = unitWith(&KVynObjUnit::firstSpan, span, m_spans);
    if (!unit && span)
        return E_INVALIDARG;
    return askUnit(
        unit, unit ? span - unit->firstSpan : 0, range,
        [&](AbstractTextStream *text, int own) { return text->GetCurChpx(own, out, range); },
        [&] { return giveBag(emptyTextBag(), out); });
}

HRESULT KVynOutlineTextStream::GetCurPapx(int para, zav::KPropertyBag **out, TxBeanGCPRange *range, int reserved)
{
    sync();
    const KVynObjUnit *unit = unitWith(&KVynObjUnit::firstPara, para, m_paras);
    if (!unit && para)
        return E_INVALIDARG;
    return askUnit(
        unit, unit ? para - unit->firstPara : 0, range,
        [&](AbstractTextStream *text, int own) { return text->GetCurPapx(own, out, range, reserved); },
        [&] { return giveBag(emptyParaBag(), out); });
}

ITextParagraph *KVynOutlineTextStream::GetParaUnit(int para)
{
    sync();
    const KVynObjUnit *unit = unitWith(&KVynObjUnit::firstPara, para, m_paras);
    // The paragraph belongs to the slide's text, and nothing here moves its positions to those of
    // the outline.
    return unit && unit->text ? unit->text->GetParaUnit(para - unit->firstPara) : nullptr;
}

HRESULT KVynOutlineTextStream::FindSegmentation(int pos, int direction, int *out, int flag)
{
    const KVynObjUnit *unit = locateUnit(pos);
    if (!out || !unit)
        return E_FAIL;
    *out = 0;
    // The text writes a position of its own, which is moved below. A line without a text has
    // nowhere to go, so its start is the answer.
    const HRESULT hr = unit->text ? unit->text->FindSegmentation(pos - unit->start, direction, out, flag) : S_OK;
    *out += unit->start;
    return hr;
}

// --------------------------------------------------------------------------------------- fields, numbers, pictures

int KVynOutlineTextStream::GetPlaceholderCount()
{
    sync();
    return m_fields;
}

/// One filter tells all fields of the document which slide they stand on.
static void readyField(const KVynObjUnit &unit)
{
    // Has to happen before each question for a field; otherwise the filter would answer for
    // whichever slide was set last.
    if (ISlideBase *slide = getSlideBase(unit.shape))
        RestTextFilter(slide);
}

HRESULT KVynOutlineTextStream::GetPlaceholder(int index, int &pos, KPlaceholderFilter **out)
{
    sync();
    const KVynObjUnit *unit = unitWith(&KVynObjUnit::firstField, index, m_fields);
    if (!unit || !unit->text)
        return E_INVALIDARG;
    readyField(*unit);
    const HRESULT hr = unit->text->GetPlaceholder(index - unit->firstField, pos, out);
    // The text reports where the field stands within itself; readers of the outline need the place
    // in the whole.
    pos += unit->start;
    return hr;
}

HRESULT KVynOutlineTextStream::GetPlaceholder(int pos, KPlaceholderFilter **out)
{
    const KVynObjUnit *unit = locateUnit(pos);
    if (!unit || !unit->text)
        return S_FALSE;
    readyField(*unit);
    return unit->text->GetPlaceholder(pos - unit->start, out);
}

HRESULT KVynOutlineTextStream::GetAutonum(int number, int flag, int pos, int *style, int *start, int mode)
{
    const KVynObjUnit *unit = locateUnit(pos);
    return unit && unit->text ? unit->text->GetAutonum(number, flag, pos - unit->start, style, start, mode) : S_FALSE;
}

HRESULT KVynOutlineTextStream::GetImageHandle(int number, int flag, IKBlipAtom **out, int *index, int *pos)
{
    // pos only says which text is meant and isn't written to. The text gets null in its place,
    // since it would count from its own start.
    const KVynObjUnit *unit = pos ? locateUnit(*pos) : nullptr;
    return unit && unit->text ? unit->text->GetImageHandle(number, flag, out, index, nullptr) : E_FAIL;
}

int KVynOutlineTextStream::GetRenderNumber(int pos)
{
    const KVynObjUnit *unit = locateUnit(pos);
    return unit && unit->text ? unit->text->GetRenderNumber(pos - unit->start) : 0;
}

HRESULT KVynOutlineTextStream::ClearAutoMap()
{
    // The maps are kept by the slides' texts, so each of them is told; lines without a text have
    // none.
    for (const KVynObjUnit &unit : units()) {
        if (unit.text)
            unit.text->ClearAutoMap();
    }
    return S_OK;
}
