/*
 * Keeps a text as one string beside three lists: runs of one look, paragraphs, and fields. Runs
 * and paragraphs store lengths only, so a position is found by walking from the place remembered
 * for that list, and whoever changes lengths in front of that place has to set it anew. replace()
 * changes runs, paragraphs and fields while the string is still the old one, then the string, and
 * has settleSpans() put the runs in order last. applyChp() cuts runs at the edges of its range,
 * swaps their bags and settles them likewise; applyPap() takes whole paragraphs.
 */
#include "core/text/tx_data.h"

#include "core/text/field.h"

using zav::KPropertyBag;
using zav::KPropertyBagRef;
using zav::PropertyState;

const KPropertyBagRef &emptyTextBag()
{
    static const KPropertyBagRef bag(getDefaultTextPropTable());
    return bag;
}

const KPropertyBagRef &emptyParaBag()
{
    static const KPropertyBagRef bag(getDefaultParaPropTable());
    return bag;
}

// TxReplace and TxReplaceRaw give just what change has Present. TxMerge keeps the target's
// properties except those that change marks Removed, then lays change over them: size 400 and
// bold, merged with size 200 and bold Removed, gives size 200 and no bold. TxRemoveIds drops the
// ids that change has Present, whatever their values. A null target counts as empty and takes its
// schema from change, which must not be null.
KPropertyBagRef appliedBag(const KPropertyBagRef &target, const KPropertyBag *change, int mode)
{
    // Built anew rather than changed: marks of removed properties in a stored bag would spread to other runs when its
    // format is applied to them.
    KPropertyBagRef result(target ? target->schema() : change->schema());
    KPropertyBag *bag = result.get();
    if (mode == TxReplace || mode == TxReplaceRaw) {
        change->forEach([&](uint32_t id, PropertyState state, ZVALUE value) {
            if (state == PropertyState::Present)
                KPropertyBag::setProperty(bag, id, value);
        });
        return result;
    }
    if (target) {
        target->forEach([&](uint32_t id, PropertyState state, ZVALUE value) {
            if (state != PropertyState::Present)
                return;
            const PropertyState wanted = change->state(id);
            if (mode == TxRemoveIds ? wanted == PropertyState::Present : wanted == PropertyState::Removed)
                return;
            KPropertyBag::setProperty(bag, id, value);
        });
    }
    if (mode == TxMerge)
        mergePropertyBags(change, bag);
    return result;
}

// ---------------------------------------------------------------------------------------------------------- places

template <class Item>
int TxData::locate(const QVector<Item> &items, int pos, const Place &place, int *startOut)
{
    // Walks from the remembered item to the one that holds pos, so neighbours cost few steps. With
    // lengths 3 and 3, position 3 gives index 1 and start 3, position 6 is the end and gives index
    // 1 too, and 7 gives -1.
    const int count = items.size();
    if (!count || pos < 0)
        return -1;
    int index, start;
    place.get(index, start);
    // The list may have shrunk since the place was set.
    if (index >= count) {
        index = 0;
        start = 0;
    }
    while (pos < start)
        start -= items[--index].length;
    // Stops at the last item, so that the end of the text belongs to it. What lies behind the end
    // fails below and leaves the remembered place as it was.
    while (index + 1 < count && pos >= start + items[index].length)
        start += items[index++].length;
    if (pos > start + items[index].length)
        return -1;
    place.set(index, start);
    if (startOut)
        *startOut = start;
    return index;
}

template <class Item>
int TxData::startOf(const QVector<Item> &items, int wanted, const Place &place)
{
    // wanted goes from 0 to the number of items; that number itself gives the length of the whole.
    int index, start;
    place.get(index, start);
    if (index >= items.size()) {
        index = 0;
        start = 0;
    }
    while (index > wanted)
        start -= items[--index].length;
    while (index < wanted)
        start += items[index++].length;
    place.set(index, start);
    return start;
}

int TxData::spanAt(int pos, int *start) const
{
    return locate(spans, pos, m_spanPlace, start);
}

int TxData::paraAt(int pos, int *start) const
{
    return locate(paras, pos, m_paraPlace, start);
}

int TxData::spanStart(int index) const
{
    return startOf(spans, index, m_spanPlace);
}

int TxData::paraStart(int index) const
{
    return startOf(paras, index, m_paraPlace);
}

int TxData::fieldAt(int pos) const
{
    // A binary search, so fields has to stay sorted. The number of fields comes back when none is
    // at or behind pos.
    return int(std::lower_bound(fields.begin(), fields.end(), pos,
                   [](const TxField &field, int wanted) { return field.pos < wanted; })
        - fields.begin());
}

// ----------------------------------------------------------------------------------------------------------- edits

void TxData::init(const KPropertyBagRef &chp, const KPropertyBagRef &pap)
{
    text = QChar(TxParagraphMark);
    // Null bags become the shared empty ones, since check() wants a bag in each run and paragraph.
    spans = { TxSpan { 1, chp ? chp : emptyTextBag() } };
    paras = { TxPara { 1, pap ? pap : emptyParaBag(), {} } };
    fields.clear();
    m_spanPlace.set(0, 0);
    m_paraPlace.set(0, 0);
}

// A run of 5 from 0, cut at 2, becomes 2 and 3 with the same bag, and the index of the second
// comes back. Nothing is cut where a run already begins. pos must lie within the text or at its
// end. The cut run keeps its start, so the remembered place still holds.
int TxData::splitSpan(int pos)
{
    int start;
    const int index = spanAt(pos, &start);
    if (pos == start)
        return index;
    // Only at the end of the text, since elsewhere locate() goes on to the next run. The answer is
    // then the number of runs, fit for an insert at the end.
    if (pos == start + spans[index].length)
        return index + 1;
    TxSpan tail = spans[index];
    tail.length -= pos - start;
    spans[index].length = pos - start;
    spans.insert(index + 1, tail);
    return index + 1;
}

// Cuts runs where a paragraph ends and joins equal neighbours within one. text and paras must
// already be in their new state, as the cuts come from the paragraph lengths.
void TxData::settleSpans(int from, int to)
{
    int start;
    // replace() passes pos - 1, which is -1 at the start of the text.
    int first = spanAt(qMax(from, 0), &start);
    int last = spanAt(qMin(to, text.size()));
    // One run more on either side, since a changed run may now equal a neighbour outside the
    // range. start moves along with first.
    if (first > 0)
        start -= spans.at(--first).length;
    if (last + 1 < spans.size())
        ++last;

    QVector<TxSpan> now;
    now.reserve(last - first + 2);
    int paraBegin;
    int para = paraAt(start, &paraBegin);
    int pos = start;
    for (int i = first; i <= last; ++i) {
        const TxSpan &span = spans.at(i);
        for (int left = span.length; left > 0;) {
            const int paraEnd = paraBegin + paras.at(para).length;
            const int n = qMin(left, paraEnd - pos);
            // pos > paraBegin keeps the first piece of a paragraph apart from the run before it,
            // even if both look the same. Equal pointers spare the comparison by value.
            const bool joins = !now.isEmpty() && pos > paraBegin
                && (now.last().chp.get() == span.chp.get() || isEqualPropertyBag(now.last().chp.get(), span.chp.get()));
            if (joins)
                now.last().length += n;
            else
                now.append({ n, span.chp });
            left -= n;
            pos += n;
            if (pos == paraEnd && para + 1 < paras.size()) {
                paraBegin = paraEnd;
                ++para;
            }
        }
    }
    // Writes over the old entries as far as they go, then drops or adds the difference: three runs
    // that became two overwrite two and remove one.
    const int before = last - first + 1, common = qMin(before, now.size());
    std::copy(now.begin(), now.begin() + common, spans.begin() + first);
    if (now.size() < before) {
        spans.remove(first + common, before - common);
    } else if (now.size() > before) {
        spans.insert(first + common, now.size() - common, TxSpan());
        std::copy(now.begin() + common, now.end(), spans.begin() + first + common);
    }
    m_spanPlace.set(first, start);
}

// Compares bags by pointer only; for an equal bag under another pointer it returns false, and
// settleSpans() joins the runs later. It reads text, so it must run before the string changes.
bool TxData::growSpan(int pos, QStringView added, const KPropertyBagRef &chp)
{
    const bool atParaStart = pos == 0 || text.at(pos - 1) == QChar(TxParagraphMark);
    const int index = spanAt(atParaStart ? pos : pos - 1);
    if (chp.get() != spans.at(index).chp.get() || added.contains(QChar(TxParagraphMark)))
        return false;
    spans[index].length += int(added.size());
    return true;
}

void TxData::replaceSpans(int pos, int removed, int added, const KPropertyBagRef &chp)
{
    // The second split lies behind this one, so first stays the right index.
    const int first = splitSpan(pos);
    if (removed)
        spans.remove(first, splitSpan(pos + removed) - first);
    if (added)
        spans.insert(first, TxSpan { added, chp });
    // No run stands at first when the removal went up to the end of the text and nothing came in.
    if (first < spans.size())
        m_spanPlace.set(first, pos);
    else
        m_spanPlace.set(0, 0);
}

// Puts together the rest of the first paragraph, the new text cut at its marks, and the rest of
// the last. Typing x, a mark and y behind the a of "ab" has head 1 and tail 2 and gives lengths 3
// and 3.
void TxData::replaceParas(int pos, int removed, QStringView added)
{
    const int marks = int(std::count(added.begin(), added.end(), QChar(TxParagraphMark)));
    int start;
    const int first = paraAt(pos, &start);
    // Strictly less, since the mark is the paragraph's last character: while it stays and no other
    // comes in, only the length changes.
    if (!marks && pos + removed < start + paras.at(first).length) {
        paras[first].length += added.size() - removed;
        return;
    }

    // What stands before the change in its first paragraph, and behind it in its last.
    const int head = pos - start;
    int last = first, end = start + paras.at(first).length;
    // Removing just the mark already pulls in the next paragraph. With "ab" and "cd", each with
    // its mark, removing position 2 moves last to the second paragraph, with end 6 and tail 3.
    while (last + 1 < paras.size() && pos + removed >= end)
        end += paras.at(++last).length;
    const int tail = end - pos - removed;

    // A paragraph of which nothing is left gives way to the one behind; else the first one takes the rest in.
    const bool firstIsGone = head == 0 && removed >= paras.at(first).length && tail > 0 && added.isEmpty();
    // A copy, because the entries are written over below.
    const TxPara kept = paras.at(firstIsGone ? last : first);

    QVector<TxPara> now;
    now.reserve(marks + 1);
    int length = head;
    for (const QChar c : added) {
        ++length;
        if (c == QChar(TxParagraphMark)) {
            now.append({ length, kept.pap, {} });
            length = 0;
        }
    }
    // Zero when the removal reached the end of the text and no new characters follow the last
    // mark. An entry of length 0 would fail check().
    if (length + tail > 0)
        now.append({ length + tail, kept.pap, {} });

    if (!now.isEmpty()) {
        // Enter at the start of a paragraph puts an empty one before it, so the old one moves down with its text.
        const bool movesDown = head == 0 && now.size() > 1 && !added.isEmpty() && added.at(0) == QChar(TxParagraphMark);
        // One unit can't stand for two paragraphs, so the others begin without one.
        const int keeper = movesDown ? now.size() - 1 : 0;
        now[keeper].unit = kept.unit;
    }

    const int common = qMin(now.size(), last - first + 1);
    for (int i = 0; i < common; ++i)
        paras[first + i] = now.at(i);
    if (now.size() < last - first + 1) {
        paras.remove(first + common, last - first + 1 - common);
    } else if (now.size() > common) {
        paras.insert(first + common, now.size() - common, TxPara());
        std::copy(now.begin() + common, now.end(), paras.begin() + first + common);
    }
    if (first < paras.size())
        m_paraPlace.set(first, start);
    else
        m_paraPlace.set(0, 0);
}

// Where words are replaced, the first visible character among them decides: a plain blank and a
// bold word replaced together give bold. Typing takes the look of the character before it, except
// at the start of a paragraph. The reference points into spans, so take a copy before they change.
const KPropertyBagRef &TxData::lookOfNew(int pos, int removed) const
{
    // The start of a paragraph belongs to what follows, or a title typed before its text would look like the line above.
    const bool atParaStart = pos == 0 || text.at(pos - 1) == QChar(TxParagraphMark);
    const bool takesPlace = removed && text.at(pos) != QChar(TxParagraphMark); // of a word with a look of its own
    // Nobody sees what a blank or a line's end before the word looks like.
    int seen = pos;
    while (takesPlace && seen < pos + removed && text.at(seen).isSpace() && text.at(seen) != QChar(TxParagraphMark))
        ++seen;
    if (takesPlace && seen < pos + removed && text.at(seen) != QChar(TxParagraphMark))
        return spans.at(spanAt(seen)).chp;
    return spans.at(spanAt(atParaStart || takesPlace ? pos : pos - 1)).chp;
}

KPropertyBagRef TxData::lookOfWords(TxBeanGCPRange range) const
{
    const QStringView words = QStringView(text).mid(range.start, range.length);
    // Also true for an empty range, which gives null as well.
    if (std::all_of(words.begin(), words.end(), [](QChar c) { return c == QChar(TxParagraphMark); }))
        return {};
    KPropertyBagRef look = lookOfNew(range.start, range.length);
    for (const uint32_t id : { Chp::Actions, Chp::FieldId, Chp::FieldType, Chp::FieldFormat })
        look.remove(id);
    for (const uint32_t id : kMathProps)
        look.remove(id);
    return look;
}

void TxData::replace(int pos, int removed, QStringView added, const KPropertyBagRef &chp)
{
    if (!removed && added.isEmpty())
        return;
    const int n = int(added.size());
    KPropertyBagRef format = chp;
    // Fetched before anything changes, since it reads the old text and runs.
    if (!format && n)
        format = lookOfNew(pos, removed);
    const bool grown = !removed && growSpan(pos, added, format);
    if (!grown)
        replaceSpans(pos, removed, n, format);
    // A mark in place of a mark: the paragraph behind it stays as it is.
    const int sameMark = removed && n && added.at(n - 1) == QChar(TxParagraphMark) && text.at(pos + removed - 1) == QChar(TxParagraphMark);
    // With "ab" and "cd" as paragraphs, b and its mark replaced by x and a mark arrive here as b
    // replaced by x. Only a length is touched, and both paragraphs keep their bags and units.
    replaceParas(pos, removed - sameMark, added.left(n - sameMark));

    if (!fields.isEmpty()) {
        // Fields in the removed part go, those behind move by n - removed. When nothing is
        // removed, a field at pos itself moves behind the new text.
        const int first = fieldAt(pos), behind = removed ? fieldAt(pos + removed) : first;
        fields.remove(first, behind - first);
        for (int i = first; i < fields.size(); ++i)
            fields[i].pos += n - removed;
    }

    // Only now, since the steps above read the old text.
    if (!removed)
        text.insert(pos, added.data(), n);
    else
        text.replace(pos, removed, added.data(), n);
    if (!grown)
        settleSpans(pos - 1, pos + n);
    Q_ASSERT(check());
}

void TxData::addField(int pos, KPlaceholderFilter *filter)
{
    // A field already at this position gets the new filter instead of a second entry. check()
    // wants a TxFieldChar there, so the character has to be in the text first.
    const int index = fieldAt(pos);
    if (index < fields.size() && fields.at(index).pos == pos)
        fields[index].filter = filter;
    else
        fields.insert(index, TxField { pos, filter });
}

static ZVALUE linkOf(const TxSpan &span) { return span.chp.has(Chp::Actions) ? span.chp.value(Chp::Actions) : 0; }

std::vector<TxLink> TxData::linksIn(TxBeanGCPRange range) const
{
    std::vector<TxLink> links;
    // A line's end is no word: who writes on behind a link or begins a new line there doesn't change what it says.
    const int end = qMin(range.start + qMax(1, range.length), text.size());
    int word = range.start;
    while (word < end && text.at(word) == QChar(TxParagraphMark))
        ++word;
    for (int i = word < end ? spanAt(word) : spans.size(); i >= 0 && i < spans.size() && spanStart(i) < end; ++i) {
        const ZVALUE actions = linkOf(spans[i]);
        if (!actions)
            continue;
        // A link may cover runs of different looks, so it is followed both ways while the actions
        // stay the same value. i ends on its last run, which keeps the link from being listed
        // twice.
        int first = i;
        while (first > 0 && linkOf(spans[first - 1]) == actions)
            --first;
        while (i + 1 < spans.size() && linkOf(spans[i + 1]) == actions)
            ++i;
        const int start = spanStart(first);
        // A caret touches a link only from inside: for one from 3 to 8, position 5 does, 3 and 8
        // don't.
        if (range.length || start < range.start)
            links.push_back({ actions, { start, spanStart(i) + spans[i].length - start } });
    }
    return links;
}

TxBeanGCPRange TxData::linkedWord(const TxBeanGCPRange &range) const
{
    constexpr int Longest = 256; // texts of strangers may have a million links side by side
    const auto goesOn = [this](int at) {
        return at > 0 && at < text.size() && !text.at(at - 1).isSpace() && !text.at(at).isSpace() && linkOf(spans[spanAt(at - 1)]) && linkOf(spans[spanAt(at)]);
    };
    int start = range.start, end = range.end();
    // Goes by whole runs and asks for the limit only before each step, so the result can be longer
    // than Longest.
    while (end - start < Longest && goesOn(start))
        start = spanStart(spanAt(start - 1));
    while (end - start < Longest && goesOn(end))
        end = spanStart(spanAt(end)) + spans[spanAt(end)].length;
    return { start, end - start };
}

void TxData::endLink(const TxLink &link)
{
    const int end = qMin(link.range.end(), text.size());
    for (int i = spanAt(link.range.start); i < spans.size() && spanStart(i) < end; ++i) {
        if (linkOf(spans[i]) == link.actions)
            spans[i].chp.remove(Chp::Actions);
    }
    // Runs that differed only by the link are equal now and have to be joined.
    settleSpans(link.range.start, end);
}

void TxData::applyChp(TxBeanGCPRange range, const KPropertyBag *bag, int mode)
{
    if (range.length <= 0)
        return;
    const int first = splitSpan(range.start), behind = splitSpan(range.end());
    KPropertyBagRef from, to;
    for (int i = first; i < behind; ++i) {
        KPropertyBagRef &chp = spans[i].chp;
        // Neighbours with the same bag get one result between them and go on sharing it. !to makes
        // sure that the first round computes one.
        if (chp.get() != from.get() || !to) {
            from = chp;
            to = appliedBag(from, bag, mode);
        }
        chp = to;
    }
    settleSpans(range.start, range.end());
}

void TxData::applyPap(TxBeanGCPRange range, const KPropertyBag *bag, int mode)
{
    const int first = paraAt(range.start);
    // The last character counts, not the end: a range from 0 to 3 over "ab" and its mark leaves
    // the next paragraph alone. An empty range changes the paragraph it stands in.
    const int last = range.length > 0 ? paraAt(range.end() - 1) : first;
    KPropertyBagRef from, to;
    for (int i = first; i >= 0 && i <= last; ++i) {
        KPropertyBagRef &pap = paras[i].pap;
        if (pap.get() != from.get() || !to) {
            from = pap;
            to = appliedBag(from, bag, mode);
        }
        pap = to;
    }
}

static bool isSameBag(const KPropertyBagRef &a, const KPropertyBagRef &b)
{
    return a.get() == b.get() || isEqualPropertyBag(a.get(), b.get());
}

// Runs are compared one by one, so both sides have to be settled. Filters and box styles must be
// the same objects; paragraph units don't count.
bool TxData::isEqual(const TxData &other) const
{
    const auto sameSpan = [](const TxSpan &a, const TxSpan &b) { return a.length == b.length && isSameBag(a.chp, b.chp); };
    const auto samePara = [](const TxPara &a, const TxPara &b) { return a.length == b.length && isSameBag(a.pap, b.pap); };
    const auto sameField = [](const TxField &a, const TxField &b) { return a.pos == b.pos && a.filter.get() == b.filter.get(); };
    return text == other.text && textType == other.textType && lists == other.lists
        && boxStyles.get() == other.boxStyles.get()
        && std::equal(spans.begin(), spans.end(), other.spans.begin(), other.spans.end(), sameSpan)
        && std::equal(paras.begin(), paras.end(), other.paras.begin(), other.paras.end(), samePara)
        && std::equal(fields.begin(), fields.end(), other.fields.begin(), other.fields.end(), sameField);
}

bool TxData::check() const
{
    int sum = 0;
    for (const TxSpan &span : spans) {
        if (span.length <= 0 || !span.chp)
            return false;
        sum += span.length;
    }
    if (sum != text.size())
        return false;
    sum = 0;
    for (const TxPara &para : paras) {
        sum += para.length;
        if (para.length <= 0 || !para.pap || sum > text.size() || text.at(sum - 1) != QChar(TxParagraphMark))
            return false;
    }
    // Each paragraph was found to end with a mark, so an equal number of marks means that none
    // stands inside one.
    if (sum != text.size() || paras.size() != text.count(QChar(TxParagraphMark)))
        return false;
    return std::all_of(fields.begin(), fields.end(),
        [this](const TxField &field) { return field.pos < text.size() && text.at(field.pos) == QChar(TxFieldChar); });
}
