/*
 * Implements the editing and reading of a text stream whose letters, character spans, paragraphs
 * and fields stand together in one TxData value. Insertions, deletions and copies pass through
 * replace(), where the equations of the frame may adjust them, and then through replaceRaw(),
 * which settles links and stores the letters. A Change object around an edit sends the news once
 * for the outermost call, however deep the calls nest. The last position of a text is its final
 * paragraph mark, and insertions are kept in front of it. Undo and redo swap the whole value with
 * the one in an image.
 */
#include "core/text/text_stream.h"

#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/shape.h"
#include "core/text/math_face.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_range.h"
#include "core/text/text_stream_services.h"
#include "core/text/word_gaps.h"

#include <QTextBoundaryFinder>

#include <unicode/brkiter.h>

using zav::KPropertyBagRef;

/// Around each change of the text or its formats: the image for undo and the old look first, the news last.
class KTextStreamBase::Change {
public:
    /// from: nothing before it changes.
    explicit Change(KTextStreamBase *stream, int from = 0)
        : m_stream(stream)
        , m_from(from)
    {
        stream->noteChange(from);
        m_stream->lock();
        // Only the outermost Change tells of the edit. When SetParaProp() comes to joinNumbers(),
        // which calls SetParaProp() again, the depth goes 1, 2, 1, 0, and listeners hear of one
        // change.
        if (m_stream->m_changeDepth++ == 0 && !m_stream->m_ioMode) {
            m_stream->tellChanging();
            m_stream->beginParagraphEvents();
        }
    }
    ~Change()
    {
        m_stream->noteChange(m_from); // somebody may have asked meanwhile
        if (--m_stream->m_changeDepth)
            return;
        // During IO an edit just counts up the revision. CloseIO() makes up for the silence with a
        // single pair of notifications.
        if (m_stream->m_ioMode) {
            ++m_stream->m_revision;
            return;
        }
        m_stream->tellChanged();
        m_stream->flushParagraphEvents();
    }
    // A copy would lower the depth a second time, and the news would go out in the middle of an
    // outer edit.
    Change(const Change &) = delete;
    Change &operator=(const Change &) = delete;

private:
    KTextStreamBase *m_stream;
    // Callers pass the largest int when the edit leaves the equations as they are.
    int m_from;
};

KTextStreamBase::KTextStreamBase()
{
    // Empty formats to begin with; _Init() builds the data again with those from
    // fillDefaultProperties().
    m_data.init({}, {});
}

KTextStreamBase::~KTextStreamBase()
{
    // Units are counted objects that others may still hold when the stream is gone, so each must
    // let go of it here.
    for (const TxPara &para : qAsConst(m_data.paras)) {
        if (para.unit)
            para.unit->detach();
    }
}

HRESULT KTextStreamBase::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = nullptr;
    // IUnknown is answered through one fixed base, because COM compares objects by that pointer.
    if (id == iidOf<IUnknown>() || id == iidOf<IKAtomData>())
        *out = static_cast<IKAtomData *>(this);
    else if (id == iidOf<ITextStream>())
        *out = static_cast<ITextStream *>(this);
    else if (id == iidOf<ITextParagraph>())
        *out = static_cast<ITextParagraph *>(GetParaUnit(0));
    if (!*out)
        return E_NOINTERFACE;
    // The reference must be counted on the object handed out: a paragraph unit has a count of its
    // own, while the other interfaces belong to the stream itself.
    if (id == iidOf<ITextParagraph>())
        static_cast<ITextParagraph *>(*out)->AddRef();
    else
        AddRef();
    return S_OK;
}

// Throws away the whole content without a lock or any news. Whoever needs the old text for undo
// calls lock() first, as initContent() does.
HRESULT KTextStreamBase::_Init()
{
    KPropertyBagRef chp(getDefaultTextPropTable()), pap(getDefaultParaPropTable());
    fillDefaultProperties(chp, pap);
    m_data.init(chp, pap);
    return S_OK;
}

KTextStreamBase::Services &KTextStreamBase::services()
{
    // Made at the first request, so that a stream nobody asks for its ranges carries just an empty
    // pointer.
    if (!m_services)
        m_services = std::make_unique<Services>();
    return *m_services;
}

// ------------------------------------------------------------------------------------------------------------ undo

namespace {
// Keeps the whole text by value. The string and the vectors in it are Qt's implicitly shared ones,
// so taking an image copies little until one side changes.
class TextImage final : public KAtomImage {
public:
    explicit TextImage(const TxData &data)
        : data(data)
    {
    }
    TxData data;
};
}

KAtomImage *KTextStreamBase::saveContents() const
{
    return new TextImage(m_data);
}

// The cast is unchecked, here and in exchangeContents(): the image has to come from
// saveContents().
bool KTextStreamBase::hasContents(KAtomImage *image) const
{
    return m_data.isEqual(static_cast<TextImage *>(image)->data);
}

// A swap lets the same image serve undo and redo: afterwards it holds what the stream had before.
// That is why followRanges() gets the former text from the image.
void KTextStreamBase::exchangeContents(KAtomImage *image)
{
    tellChanging();
    std::swap(m_data, static_cast<TextImage *>(image)->data);
    noteChange(0);
    followRanges(static_cast<TextImage *>(image)->data.text);
    tellChanged();
}

// Has to come before m_data changes, as the image for undo is taken from its present state.
void KTextStreamBase::lock()
{
    _zav_WriteLockAtom(this);
}

// --------------------------------------------------------------------------------------------------------- writing

/// Line ends of other systems become paragraph marks; characters that no text has are dropped.
static QString cleanText(const WCHAR *text, int n)
{
    // The result can be shorter than n, so whoever goes on must count its letters anew.
    QString clean = QString::fromUtf16(text, n);
    // Pairs go first. Were single line feeds replaced before them, "a\r\nb" would get two
    // paragraph marks instead of one.
    clean.replace(QStringLiteral("\r\n"), QStringLiteral("\r"));
    clean.replace(QLatin1Char('\n'), QLatin1Char('\r'));
    clean.replace(QChar(QChar::LineSeparator), QChar(TxLineBreak)); // other programs draw nothing for it
    clean.remove(QChar(0));
    return clean;
}

HRESULT KTextStreamBase::replace(int pos, int removed, QStringView text, const KPropertyBagRef &chp)
{
    if (!removed && text.isEmpty())
        return S_OK;
    IKOMathTextFace *math = m_frame ? m_frame->mathFace() : nullptr;
    if (math && math->hasMath()) {
        TxBeanGCPRange range { pos, removed };
        // The equations may ask for another range than the caller did, so pos and removed are read
        // back before anything is inserted or stored.
        if (removed) {
            math->ensureMathValidOnTextDelete(&range, isUserEdit());
            pos = range.start;
            removed = range.length;
        }
        if (!text.isEmpty())
            math->ensureMathValidOnTextInsert(pos, int(text.size()));
        if (!text.isEmpty()) {
            // fitInserted() may change both letters and format, so it works on copies and leaves
            // the caller's values alone.
            QString fitted = text.toString();
            KPropertyBagRef format = chp;
            math->fitInserted(pos, fitted, format);
            return replaceRaw(pos, removed, fitted, format);
        }
    }
    return replaceRaw(pos, removed, text, chp);
}

bool KTextStreamBase::isMathAlike(const TxBeanGCPRange &range, const zav::KPropertyBag *look) const
{
    const ZVALUE *wanted = look ? look->ownValue(Chp::Math) : nullptr;
    // Goes from span to span, not from letter to letter. With spans of 5 and 7 letters and a range
    // from 3 up to 9, at takes the values 3, 5 and 12. A missing property counts as 0, and an
    // empty range is alike.
    for (int at = range.start, start = 0; at < range.end();) {
        const TxSpan &span = m_data.spans[m_data.spanAt(at, &start)];
        const ZVALUE *own = span.chp ? span.chp.get()->ownValue(Chp::Math) : nullptr;
        if ((own ? *own : 0) != (wanted ? *wanted : 0))
            return false;
        at = start + span.length;
    }
    return true;
}

// Order matters here: links, neighbours and the shape are asked while the old text still stands,
// then m_data changes, then the links that no longer fit are ended. onReplaced() comes last, when
// text and formats are settled.
HRESULT KTextStreamBase::replaceRaw(int pos, int removed, QStringView text, const KPropertyBagRef &chp)
{
    // Who changes a long text piece by piece would look through the rest of it for equations each time.
    const IKOMathTextFace *math = m_frame ? m_frame->mathFace() : nullptr;
    const auto hasMark = [](QStringView letters) { return letters.contains(QChar(TxParagraphMark)); };
    // In place means that no position moves and no paragraph begins or ends: as many letters as
    // before, and no mark among the old or the new ones.
    const bool isInPlace = removed == text.size() && !hasMark(text) && !hasMark(QStringView(m_data.text).mid(pos, removed));
    // Where there are equations, only an edit in place with the same math format spares them.
    // Where there are none, it is enough that the new letters bring no math format.
    const bool keepsEquations = math && (math->hasMath() ? isInPlace && chp && isMathAlike({ pos, removed }, chp.get()) : !chp.has(Chp::Math));
    Change change(this, keepsEquations ? std::numeric_limits<int>::max() : pos);
    // People's own words don't lead where others want, such as the maker of a template whose samples they write over.
    const auto linkOf = [](const KPropertyBagRef &look) { return look.has(Chp::Actions) ? look.value(Chp::Actions) : 0; };
    // A place outside the text counts as an edge like a mark does, so callers may ask for pos - 1
    // at the very start.
    const auto isEdge = [this](int at) { return at < 0 || at >= m_data.text.size() || m_data.text.at(at) == QChar(TxParagraphMark); };
    // Text put at the start of a line without a format gets its look here already, because the
    // link in that look decides about isBefore.
    const bool isFirst = !removed && !text.isEmpty() && isEdge(pos - 1) && pos < m_data.text.size();
    KPropertyBagRef look = isFirst && !chp ? m_data.lookOfNew(pos, 0) : chp;
    // The new letters would take over the link of the word they are put before. Nothing is removed
    // then, so a length of 1 makes the next line ask about that word's first letter.
    const bool isBefore = isFirst && linkOf(look) && linkOf(look) == linkOf(m_data.spans.at(m_data.spanAt(pos)).chp);
    std::vector<TxLink> links = m_data.linksIn(m_data.linkedWord({ pos, isBefore ? 1 : removed }));
    const bool isSame = !QStringView(m_data.text).mid(pos, removed).compare(text, Qt::CaseInsensitive); // only in other letters
    const bool isNewLine = removed && !text.isEmpty() && isEdge(pos - 1) && isEdge(pos + removed);
    // True takes a link off the list of those to be ended.
    const auto stays = [&](const TxLink &link) {
        const TxBeanGCPRange words = m_data.linkedWord(link.range);
        const int end = link.range.end() - (m_data.text.at(link.range.end() - 1) == QChar(TxParagraphMark)); // which nobody selects with the last word
        // A link from 4 up to 9 whose last letter is a paragraph mark has its end at 8, so
        // replacing 4 up to 8 already covers all of it.
        const bool isOver = pos <= link.range.start && pos + removed >= end;
        if (isOver && text.isEmpty())
            return false; // nor does the line's end lead there alone
        // Another case of the same letters leaves the link alone. Otherwise its old words decide,
        // together with how much was written over: the whole line, the whole link or a part of it.
        return isSame || !endsWithItsWords(link.actions, m_data.text.mid(words.start, words.length), isNewLine ? Written::OverLine : isOver ? Written::OverLink : Written::InLink);
    };
    links.erase(std::remove_if(links.begin(), links.end(), stays), links.end());
    auto *shape = m_frame && !isSame && !text.isEmpty() ? dynamic_cast<drawing::AbstractShape *>(m_frame->getParent()) : nullptr;
    // The argument is true when everything but the final mark is replaced. In an empty text that
    // holds with nothing removed, too, and then it counts only if the text was typed.
    if (shape)
        shape->onContentChanged(removed >= m_data.text.size() - 1 && (removed || isTyped()));
    if (isBefore && !links.empty()) { // "Web: " before an address is plain text, as behind it
        look.remove(Chp::Actions);
        links.clear();
    }
    // Who wrote a number before or behind a sample and deletes that has typed it, too.
    const bool mayMislead = isUserEdit() && !areAllSeen();
    const auto isSampleBeside = [&](int at) { return mayMislead && removed && text.isEmpty() && at >= 0 && m_data.text.at(at).isDigit(); };
    // Settled before the replacement, since these positions are those of the old text.
    const bool joins = (isSampleBeside(pos - 1) && !isUnseenGuest(pos, pos - 1)) || (isSampleBeside(pos + removed) && !isUnseenGuest(pos, pos + removed));
    m_data.replace(pos, removed, text, look);
    for (const TxLink &link : links) { // what is left of it, and what came into it
        // Carries the old range over to the new text. A link from 10 up to 20, with 3 letters at
        // 12 replaced by 5, becomes 10 up to 22.
        const int start = qMin(link.range.start, pos), end = qMax(link.range.end(), pos + removed) - removed + int(text.size());
        m_data.endLink({ link.actions, { start, end - start } });
    }
    if (joins || (mayMislead && !text.isEmpty()))
        keepTypedTrue({ pos, int(text.size()) });
    // The last argument is the length before the edit: with 3 of 10 letters replaced by 5 the text
    // now has 12, and 12 + 3 - 5 gives 10 again.
    onReplaced(pos, removed, int(text.size()), m_data.text.size() + removed - int(text.size()));
    return S_OK;
}

// Works in two steps: typed letters that cannot be seen get a plain visible look, then digits
// beside them that isUnseenGuest() reports become figure spaces, one for one. The typed range may
// be empty, after a deletion that brought two numbers together.
void KTextStreamBase::keepTypedTrue(const TxBeanGCPRange &typed)
{
    constexpr QChar AsWideAsDigits(0x2007); // all places stay
    // Places beyond either end read as a paragraph mark, which is neither a digit nor without
    // width, so each walk stops there.
    const auto letterAt = [this](int at) { return at >= 0 && at < m_data.text.size() ? m_data.text.at(at) : QChar(TxParagraphMark); };
    const auto hasNoWidth = [&](int at) { return letterAt(at).category() == QChar::Other_Format || letterAt(at).isMark(); };
    const auto isBesideDigit = [&](int at, int step) {
        // Format characters and combining marks are stepped over; a digit behind them still counts
        // as the neighbour.
        do {
            at += step;
        } while (hasNoWidth(at));
        // A digit that was already replaced counts as one. Going left through "1,234", the 4, 3
        // and 2 may be figure spaces by the time the comma is reached, and it must still be found
        // between digits.
        return letterAt(at).isDigit() || letterAt(at) == AsWideAsDigits;
    };
    const auto isBetween = [&](int at) {
        return hasNoWidth(at) || (QStringLiteral(".,'\u2019").contains(letterAt(at)) && isBesideDigit(at, -1) && isBesideDigit(at, 1));
    };
    Change change(this, typed.start);
    if (typed.length && isUnseenOnPaper(typed.start)) {
        // Twelve points, which are 240 twips.
        constexpr int Usual = 12 * int(TwipsPerPoint);
        const auto ink = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color(drawing::Color::Text1))));
        KPropertyBagRef look(getDefaultTextPropTable());
        look.set(Chp::TextColor, reinterpret_cast<ZVALUE>(ink.get()));
        look.set(Chp::FontSize, Usual);
        look.set(Chp::Position, 0);
        look.set(Chp::Vanish, 0);
        m_data.applyChp(typed, look.get(), TxMerge);
    }
    for (const int step : { -1, 1 }) {
        // For an empty range at 4 the walk to the left compares with the letter at 4 and starts at
        // 3, the walk to the right compares with the letter at 3 and starts at 4. So each side is
        // held against the other across the gap.
        const int edge = step < 0 ? typed.start : typed.end() - 1;
        int digit = edge; // prices may come with the end of their sentence
        // If "12.50." was typed, edge is the last point and digit goes back to the 0. Without this
        // the walk to the right would end before it began.
        while (step > 0 && digit > typed.start && QStringLiteral(".,").contains(letterAt(digit)))
            --digit;
        // Runs over digits and what may stand between them, and stops at a place that
        // integralRange() counts as part of something longer, which must not be broken up.
        for (int at = edge + step; letterAt(digit).isDigit() && (letterAt(at).isDigit() || isBetween(at)) && integralRange({ at, 1 }).length == 1; at += step) {
            if (letterAt(at).isDigit() && isUnseenGuest(at, digit))
                m_data.replace(at, 1, QString(AsWideAsDigits), m_data.lookOfWords({ at, 1 }));
        }
    }
}

HRESULT KTextStreamBase::InsertText(int pos, int replaced, const WCHAR *text, int n, IKTextFont *font, int flag)
{
    if (isEditLocked())
        return EditLocked;
    // A font of another class has no bag to give; the text then gets its look from its place.
    auto *base = dynamic_cast<KTextFontBase *>(font);
    return InsertTextEx(pos, replaced, text, n, base ? base->GetProperty() : nullptr, flag);
}

/// Whoever types on behind a link writes plain text again.
bool KTextStreamBase::endsLink(int pos) const
{
    const auto actionsAt = [this](int place) {
        const KPropertyBagRef &chp = m_data.spans.at(m_data.spanAt(place)).chp;
        return chp.has(Chp::Actions) ? chp.value(Chp::Actions) : 0;
    };
    // Reads the letter before without a check, so pos must be above 0.
    const ZVALUE link = actionsAt(pos - 1);
    return link && (m_data.text.at(pos) == QChar(TxParagraphMark) || actionsAt(pos) != link);
}

/// Whether one ends at the position. A point behind few letters may belong to an abbreviation or a number.
static bool endsSentence(const QString &text, int pos)
{
    constexpr int Few = 3;
    int letters = 0;
    // Counts the letters in front of the mark: "etc." has 3 and ends no sentence, "done." has 4
    // and does. Exclamation and question marks need no letters.
    while (pos - 2 - letters >= 0 && text.at(pos - 2 - letters).isLetterOrNumber())
        ++letters;
    const QChar mark = pos > 0 ? text.at(pos - 1) : QChar();
    return mark == QLatin1Char('!') || mark == QLatin1Char('?') || (mark == QLatin1Char('.') && letters > Few);
}

HRESULT KTextStreamBase::InsertTextEx(int pos, int replaced, const WCHAR *text, int n, zav::KPropertyBag *bag, int)
{
    // The index of the final mark, not of the last letter before it.
    const int last = GetLength() - 1;
    if (pos < 0 || pos > last + 1)
        return IndexPastEnd;
    if (replaced < 0 || n < 0 || (n && !text))
        return E_INVALIDARG;
    // The final mark stays behind everything.
    pos = qMin(pos, last);
    // In "ab" with its mark, last is 2: a call for position 3 goes to 2, and nothing can be
    // replaced there.
    replaced = qMin(replaced, last - pos);

    KPropertyBagRef chp;
    if (bag) {
        // Working copies carry marks of what they removed; texts must not.
        const int index = m_data.spanAt(qMax(pos - 1, 0));
        chp = m_data.spans.at(index).chp;
        if (chp.get() != bag) {
            KPropertyBagRef clean = appliedBag(chp, bag, TxReplace);
            // If the given bag changes nothing, the one of the span before stays in use, so that
            // neighbours of the same look share it.
            if (!isEqualPropertyBag(clean.get(), chp.get()))
                chp = clean;
        }
    }
    // But what takes the place of linked words is linked to its last letter, at most to the end of a sentence.
    const bool isNext = n && (*text < 0x20 || (*text == ' ' && endsSentence(m_data.text, pos)));
    // Asking uses up the remembered place. Only an insertion exactly there goes on with the link,
    // and the end of this method sets the place anew.
    const bool goesOn = !replaced && pos == std::exchange(m_linkTypedTo, -1) && !isNext;
    if (isUserEdit() && !replaced && !goesOn && pos > 0 && endsLink(pos)) {
        // Without a bag, the look of the letter before is taken first, so that just the link is
        // removed and the rest of the format stays.
        if (!chp)
            chp = m_data.spans.at(m_data.spanAt(pos - 1)).chp;
        chp.remove(Chp::Actions);
    }
    // A field is a single character: what stands beside it is plain text, though it looks the same. Only the prompts of
    // equations are fields of many letters.
    if (n && *text != TxFieldChar) {
        const KPropertyBagRef &look = chp ? chp : m_data.lookOfNew(pos, replaced);
        const auto says = [&look](uint32_t id) { return look.has(id) && look.value(id); };
        const bool isPrompt = look.has(Chp::Math) && says(Chp::FieldType) && look.value(Chp::FieldType) == TxFieldMath;
        if (!isPrompt && (says(Chp::FieldType) || says(Chp::FieldFormat))) {
            chp = look;
            for (const uint32_t id : { Chp::FieldId, Chp::FieldType, Chp::FieldFormat })
                chp.remove(id);
        }
    }
    // A single letter goes on as a view, without a copy. Control characters and longer texts have
    // to pass cleanText() first.
    const HRESULT hr = n == 1 && *text >= 0x20 ? replace(pos, replaced, QStringView(reinterpret_cast<const QChar *>(text), 1), chp)
                                               : replace(pos, replaced, cleanText(text, n), chp);
    // Remembers where the link now ends. Replacing three linked letters at 5 by one gives 6, and
    // the next letter typed at 6 gives 7, as long as the link still ends behind it.
    if (isUserEdit() && n == 1 && *text >= 0x20 && (replaced || goesOn) && endsLink(pos + 1))
        m_linkTypedTo = pos + 1;
    return hr;
}

HRESULT KTextStreamBase::InsertParagraph(int pos, WCHAR mark)
{
    // As a control character the mark passes through cleanText(), so a line feed becomes a
    // paragraph mark, too.
    return InsertTextEx(pos, 0, &mark, 1, nullptr, 0);
}

HRESULT KTextStreamBase::InsertPlaceholder(int pos, KPlaceholderFilter *filter, IKTextFont *font)
{
    auto *base = dynamic_cast<KTextFontBase *>(font);
    return InsertPlaceholderRaw(pos, filter, base ? base->GetProperty() : nullptr);
}

HRESULT KTextStreamBase::InsertPlaceholderRaw(int pos, KPlaceholderFilter *filter, zav::KPropertyBag *bag)
{
    if (!filter)
        return E_INVALIDARG;
    // Holds back the news until both the field character and its filter are in place.
    Change change(this);
    // Bounded as InsertTextEx() does it, because addField() needs the position where the character
    // really goes.
    pos = qMin(pos, GetLength() - 1);
    const HRESULT hr = InsertTextEx(pos, 0, &TxFieldChar, 1, bag, 0);
    if (SUCCEEDED(hr))
        m_data.addField(pos, filter);
    return hr;
}

HRESULT KTextStreamBase::DeleteText(const TxBeanGCPRange *ranges, int count, int keepMark, int flag)
{
    if (count != 1 || !ranges)
        return S_FALSE;
    TxBeanGCPRange range = *ranges;
    const int length = GetLength();
    if (range.start < 0 || range.start > length)
        return IndexPastEnd;
    // A range that is too long ends with the text. In "a", mark, "b", mark without keepMark,
    // deleting 2 up to 4 takes the final mark along, as the one at 1 takes its place; deleting 1
    // up to 4 leaves it.
    range.length = qBound(0, range.length, length - range.start);
    // The final mark goes only when another one takes its place.
    if (range.end() == length && range.length
        && (keepMark || range.start == 0 || m_data.text.at(range.start - 1) != QChar(TxParagraphMark)))
        --range.length;
    return range.length ? _DeleteText(range, keepMark, flag) : S_OK;
}

HRESULT KTextStreamBase::_DeleteText(const TxBeanGCPRange &range, int, int)
{
    Change change(this);
    // Reads the last letter of the range, which therefore must not be empty; DeleteText() sees to
    // that.
    const bool endsInLine = m_data.text.at(range.end() - 1) != QChar(TxParagraphMark);
    // Asked before the words are gone. If the range ends with a mark, there is no look to hand on.
    const KPropertyBagRef look = endsInLine ? m_data.lookOfWords(range) : KPropertyBagRef();
    const HRESULT hr = replace(range.start, range.length, {}, {});
    // What is written into an emptied line looks as its words did: other programs say anything of a line's end.
    int start = 0;
    const int line = m_data.paraAt(range.start, &start);
    // A length of 1 means that just the mark is left of the line.
    if (look && start == range.start && m_data.paras.at(line).length == 1)
        m_data.applyChp({ start, 1 }, look.get(), TxReplace);
    return hr;
}

HRESULT KTextStreamBase::SetTextProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int, int, int *span)
{
    if (!bag)
        return E_INVALIDARG;
    if (range.start < 0 || range.length < 0 || range.end() > GetLength())
        return IndexPastEnd;
    // The equations may widen this copy, while the span handed back is the one at the start of the
    // caller's range.
    TxBeanGCPRange touched = range;
    IKOMathTextFace *math = m_frame ? m_frame->mathFace() : nullptr;
    if (math && math->hasMath())
        math->enusureMathPropChangeIntegrity(&touched);
    {
        // A merged format that doesn't touch the math property, or sets what is there already,
        // leaves the equations valid. The braces end the Change, so the news is out before the
        // span is looked up.
        const bool keepsEquations = mode == TxMerge && (bag->state(Chp::Math) == zav::PropertyState::Untouched || isMathAlike(touched, bag));
        Change change(this, keepsEquations ? std::numeric_limits<int>::max() : touched.start);
        m_data.applyChp(touched, bag, mode);
    }
    if (span)
        *span = m_data.spanAt(range.start);
    return S_OK;
}

/// Where the text of a paragraph stands by the styles of its level, in twips.
static int leftOfLevel(AbstractTextStream *text, zav::KPropertyBag *pap)
{
    QList<zav::KStyle *> styles;
    text->GetPapxStyleList(pap, styles);
    ZVALUE left = 0;
    int missing = 0;
    __TxGetTextStyleProp(styles, Pap::LeftIndent, left, missing, 0);
    constexpr int UsualStep = 720; // where styles know no levels, as in files that say all in their paragraphs
    // If the styles give no indent, level 2 stands at 1440 twips.
    return missing ? UsualStep * int(getPropBagValue(pap, Pap::Level)) : TxIndent::amount(int(left));
}

/// A point that somebody moves to another level goes on with the numbers there, or is the first one below its new neighbour. It hangs
/// like others of that level, also below another point.
static void joinNumbers(KTextStreamBase *text, int para, int start)
{
    const TxData &data = text->data();
    const auto valueOf = [&data](int i, uint32_t id) { return int(getPropBagValue(data.paras.at(i).pap.get(), id)); };
    const auto isNumbered = [&](int i) {
        return valueOf(i, Pap::ListType) == TxNumberList && data.paras.at(i).pap->state(Pap::ListId) == zav::PropertyState::Present;
    };
    const int level = valueOf(para, Pap::Level);
    // Passes over deeper points. Behind levels 0, 1, 2, 2 a point that is now on level 1 finds the
    // 1 as its neighbour; on level 3 it finds the last 2, below which it is the first.
    int before = para - 1;
    while (before >= 0 && valueOf(before, Pap::Level) > level)
        --before;
    const bool isNeighbour = before >= 0 && valueOf(before, Pap::Level) == level;
    if (before < 0 || !isNumbered(para) || (isNeighbour && !isNumbered(before)))
        return;
    // A neighbour of the same level gives its list. Otherwise the point takes a copy of its own
    // list that starts at 1, so the stored entry stays as it is for others.
    TxListEntry list = data.lists.value(valueOf(isNeighbour ? before : para, Pap::ListId));
    if (!isNeighbour)
        list.start = 1;
    const auto isAlike = [&](int i) { return i != para && valueOf(i, Pap::Level) == level && isNumbered(i); };
    // Looks for a numbered point of this level to take the indents from: backwards first, which
    // finds a neighbour at once, then ahead. If there is none, the indents stay.
    int alike = before;
    while (alike >= 0 && !isAlike(alike))
        --alike;
    for (int i = para + 1; alike < 0 && i < data.paras.size(); ++i)
        alike = isAlike(i) ? i : alike;
    KPropertyBagRef number(getDefaultParaPropTable());
    for (const uint32_t id : { Pap::LeftIndent, Pap::FirstIndent }) {
        if (alike >= 0 && data.paras.at(alike).pap->state(id) == zav::PropertyState::Present)
            number.set(id, valueOf(alike, id));
    }
    number.set(Pap::ListId, text->ensureListEntry(list));
    // Comes back into SetParaProp(), but this bag sets no level, so that call does not lead here
    // again.
    text->SetParaProp({ start, 0 }, number.get(), TxMerge, 0, 0);
}

HRESULT KTextStreamBase::SetParaProp(const TxBeanGCPRange &range, zav::KPropertyBag *bag, int mode, int, int)
{
    if (!bag)
        return E_INVALIDARG;
    if (range.start < 0 || range.length < 0 || range.end() > GetLength())
        return IndexPastEnd;
    Change change(this, std::numeric_limits<int>::max()); // no equation is another one by it
    const bool mayMove = mode == TxMerge && bag->state(Pap::Level) == zav::PropertyState::Present;
    // An empty range still means the paragraph it stands in.
    const int first = m_data.paraAt(range.start), last = m_data.paraAt(qMax(range.start, range.end() - 1));
    const QVector<TxPara> before = mayMove ? m_data.paras.mid(first, last - first + 1) : QVector<TxPara>(); // all of them would be copied for each paragraph of a long text
    m_data.applyPap(range, bag, mode);
    // Without a new level the copy is empty and nothing runs here. The old lengths can carry start
    // along, because formats change no letters.
    for (int i = first, start = m_data.paraStart(i); i - first < before.size(); start += before.at(i++ - first).length) {
        const KPropertyBagRef old = before.at(i - first).pap, now = m_data.paras.at(i).pap;
        if (getPropBagValue(old.get(), Pap::Level) == getPropBagValue(now.get(), Pap::Level))
            continue;
        // Who has an indent of their own, as numbers do, moves with the level like all others.
        const ZVALUE left = getPropBagValue(now.get(), Pap::LeftIndent);
        // Moves an indent only if the paragraph had its own and this call left it as it was. One
        // that the bag has just set counts as meant.
        if (old->state(Pap::LeftIndent) == zav::PropertyState::Present && getPropBagValue(old.get(), Pap::LeftIndent) == left) {
            // Keeps the distance to the styles: an indent of 1000, moved from a level at 720 to
            // one at 1440, becomes 1720. The next lines stop it at 0.
            const int moved = TxIndent::amount(int(left)) + leftOfLevel(this, now.get()) - leftOfLevel(this, old.get());
            KPropertyBagRef indent(getDefaultParaPropTable());
            indent.set(Pap::LeftIndent, TxIndent::twips(qMax(0, moved)));
            m_data.applyPap({ start, 0 }, indent.get(), TxMerge);
        }
        if (isUserEdit())
            joinNumbers(this, i, start);
    }
    return S_OK;
}

HRESULT KTextStreamBase::SetTextFont(const TxBeanGCPRange *ranges, int count, IKTextFont *font, int mode, int a, int b,
    int *span)
{
    auto *base = dynamic_cast<KTextFontBase *>(font);
    if (!ranges || count != 1 || !base)
        return S_FALSE;
    // A format that was written into styles has nothing to store.
    zav::KPropertyBag *bag = base->GetProperty();
    return bag ? SetTextProp(*ranges, bag, mode, a, b, span) : S_OK;
}

HRESULT KTextStreamBase::SetTextPara(const TxBeanGCPRange *ranges, int count, IKTextPara *para, int mode, int a, int b)
{
    auto *base = dynamic_cast<KTextParaBase *>(para);
    if (!ranges || count != 1 || !base)
        return S_FALSE;
    zav::KPropertyBag *bag = base->GetProperty();
    return bag ? SetParaProp(*ranges, bag, mode, a, b) : S_OK;
}

// The final mark stays, so an empty text still has one paragraph.
HRESULT KTextStreamBase::ClearContent()
{
    const TxBeanGCPRange all { 0, GetLength() };
    return DeleteText(&all, 1, 1, 0);
}

HRESULT KTextStreamBase::CopyText(const TxBeanGCPRange &range, int target)
{
    if (range.start < 0 || range.length < 0 || range.end() > GetLength() || target < 0 || target > GetLength())
        return IndexPastEnd;
    Change change(this);
    // Read from a copy, because each insertion moves the positions and spans of m_data, also when
    // the target lies before or inside the range.
    const TxData source = m_data;
    target = qMin(target, GetLength() - 1);
    int done = 0;
    while (done < range.length) {
        int start;
        const int span = source.spanAt(range.start + done, &start);
        // Takes one span at a time, so each piece keeps its format. For a range from 3 up to 12
        // and spans that end at 5 and 20, the pieces have 2 and 7 letters.
        const int n = qMin(start + source.spans.at(span).length, range.end()) - range.start - done;
        replace(target + done, 0, QStringView(source.text).mid(range.start + done, n), source.spans.at(span).chp);
        done += n;
    }
    // The letters brought only the field characters, so each filter is cloned for its new place. A
    // field at 7 in a range from 3, copied to 20, gets its filter at 24.
    for (int i = source.fieldAt(range.start); i < source.fields.size() && source.fields.at(i).pos < range.end(); ++i) {
        zbase::tv_stdptr<KPlaceholderFilter> copy;
        if (SUCCEEDED(source.fields.at(i).filter->clone(copy.put())))
            m_data.addField(source.fields.at(i).pos - range.start + target, copy.get());
    }
    return S_OK;
}

HRESULT KTextStreamBase::MoveText(const TxBeanGCPRange &range, int target)
{
    // A target within the range or at either end of it would change nothing.
    if (target >= range.start && target <= range.end())
        return S_FALSE;
    Change change(this);
    const HRESULT hr = CopyText(range, target);
    if (FAILED(hr))
        return hr;
    // A copy put before the range pushes the old letters back by their own length: 10 up to 15
    // moved to 4 is deleted at 15 up to 20, but moved to 30 it is deleted where it was.
    const TxBeanGCPRange old { range.start + (target < range.start ? range.length : 0), range.length };
    return DeleteText(&old, 1, 1, 0);
}

void KTextStreamBase::setData(TxData data)
{
    Change change(this);
    // Units point to the stream they were made for, so none may come in with the data;
    // GetParaUnit() makes new ones.
    for (TxPara &para : data.paras)
        para.unit.reset();
    const QString before = m_data.text;
    m_data = std::move(data);
    m_data.settleSpans(0, m_data.text.size());
    followRanges(before);
}

// The first half of what a Change does, for callers whose edit lies between two calls.
// OnAfterDataChange() has to follow, or the depth stays up and later edits send no news.
HRESULT KTextStreamBase::OnBeforeDataChange(int, int, int)
{
    lock();
    if (m_changeDepth++ == 0)
        tellChanging();
    return S_OK;
}

HRESULT KTextStreamBase::OnAfterDataChange(int, int, int, int, void *)
{
    noteChange(0);
    // A call without its first half must not take the depth below zero.
    if (m_changeDepth && --m_changeDepth == 0)
        tellChanged();
    return S_OK;
}

HRESULT KTextStreamBase::StartIO(int mode)
{
    m_ioMode = mode;
    return S_OK;
}

HRESULT KTextStreamBase::CloseIO(int)
{
    constexpr int Read = 2;
    // The mode is reset in any case, and after reading nobody is told. Other modes send one pair
    // that stands for all the silent edits.
    if (std::exchange(m_ioMode, 0) == Read)
        return S_OK;
    tellChanging();
    tellChanged();
    return S_OK;
}

// --------------------------------------------------------------------------------------------------------- reading

int KTextStreamBase::GetLength()
{
    return m_data.text.size();
}

HRESULT KTextStreamBase::GetText(WCHAR *buffer, int capacity, const TxBeanGCPRange *range)
{
    if (!buffer)
        return E_INVALIDARG;
    const int start = range ? range->start : 0;
    if (start < 0 || start > GetLength())
        return IndexPastEnd;
    // With 10 letters, a start of 8, a length of 5 and room for 4, just 2 are copied. No zero is
    // added behind them, and the result doesn't tell the number.
    const int n = qMin(qMin(range ? range->length : GetLength(), GetLength() - start), capacity);
    if (n > 0)
        std::memcpy(buffer, m_data.text.constData() + start, size_t(n) * sizeof(WCHAR));
    return S_OK;
}

WCHAR KTextStreamBase::GetTextChar(int pos)
{
    return pos >= 0 && pos < GetLength() ? m_data.text.at(pos).unicode() : WCHAR(0);
}

// Points into the stream's own string, so it holds only until the next edit. At the length of the
// text it points to the zero behind the last mark.
const WCHAR *KTextStreamBase::GetTextContent(int pos)
{
    return reinterpret_cast<const WCHAR *>(m_data.text.utf16()) + qBound(0, pos, GetLength());
}

int KTextStreamBase::LocateSpanGCP(int pos)
{
    return m_data.spanAt(pos);
}

int KTextStreamBase::LocateParaGCP(int pos)
{
    return m_data.paraAt(pos);
}

int KTextStreamBase::GetSpanCount()
{
    return m_data.spans.size();
}

int KTextStreamBase::GetParaCount()
{
    return m_data.paras.size();
}

// The common end of GetCurChpx() and GetCurPapx(), which check the index before. The caller gets a
// reference to the bag and has to release it.
template <class Item>
static HRESULT ownBag(const QVector<Item> &items, const KPropertyBagRef Item::*bag, int index, int start,
    zav::KPropertyBag **out, TxBeanGCPRange *range)
{
    if (range)
        *range = { start, items.at(index).length };
    if (out) {
        *out = (items.at(index).*bag).get();
        (*out)->AddRef();
    }
    return S_OK;
}

HRESULT KTextStreamBase::GetCurChpx(int span, zav::KPropertyBag **out, TxBeanGCPRange *range)
{
    if (span < 0 || span >= m_data.spans.size())
        return E_INVALIDARG;
    return ownBag<TxSpan>(m_data.spans, &TxSpan::chp, span, m_data.spanStart(span), out, range);
}

HRESULT KTextStreamBase::GetCurPapx(int para, zav::KPropertyBag **out, TxBeanGCPRange *range, int)
{
    if (para < 0 || para >= m_data.paras.size())
        return E_INVALIDARG;
    return ownBag<TxPara>(m_data.paras, &TxPara::pap, para, m_data.paraStart(para), out, range);
}

ITextParagraph *KTextStreamBase::GetParaUnit(int para)
{
    if (para < 0 || para >= m_data.paras.size())
        return nullptr;
    // Kept with its paragraph, so that later calls give the same unit. No reference is added for
    // the caller; QueryInterface() does that for itself.
    if (!m_data.paras.at(para).unit)
        m_data.paras[para].unit = zbase::adoptPtr(new TxParaUnit(this));
    return m_data.paras.at(para).unit.get();
}

int KTextStreamBase::GetPlaceholderCount()
{
    return m_data.fields.size();
}

HRESULT KTextStreamBase::GetPlaceholder(int index, int &pos, KPlaceholderFilter **out)
{
    if (index < 0 || index >= m_data.fields.size())
        return E_INVALIDARG;
    pos = m_data.fields.at(index).pos;
    if (out) {
        *out = m_data.fields.at(index).filter.get();
        (*out)->AddRef();
    }
    return S_OK;
}

HRESULT KTextStreamBase::GetPlaceholder(int pos, KPlaceholderFilter **out)
{
    // The index may be that of a later field or one past the last, so the position itself is
    // compared.
    const int index = m_data.fieldAt(pos);
    int at = 0;
    if (index < m_data.fields.size() && m_data.fields.at(index).pos == pos)
        return GetPlaceholder(index, at, out);
    if (out)
        *out = nullptr;
    return S_FALSE;
}

int KTextStreamBase::GetTextHeader()
{
    return m_data.textType;
}

void KTextStreamBase::setTextHeader(int type)
{
    // The same type again takes no image for undo and sends no news.
    if (type == m_data.textType)
        return;
    Change change(this);
    m_data.textType = type;
}

static bool findInDictionary(QStringView text, int at, int *from, int *to)
{
    UErrorCode error = U_ZERO_ERROR;
    // An ICU iterator keeps its text and its place and is slow to make, so each thread has one for
    // itself. It stays empty if ICU cannot create it, and the caller then falls back to Qt's
    // rules.
    thread_local const std::unique_ptr<icu::BreakIterator> words(
        icu::BreakIterator::createWordInstance(icu::Locale::getRoot(), error));
    if (!words)
        return false;
    // Refers to the letters where they lie, without a copy. False says that no zero ends them, as
    // the view is cut out of a longer text.
    const icu::UnicodeString letters(false, text.utf16(), int32_t(text.size()));
    // Asking for what precedes at + 1 also finds a border at the position itself: with borders at
    // 0, 3 and 7 and a position of 3, the word goes from 3 to 7.
    words->setText(letters);
    *from = words->preceding(at + 1);
    *to = words->following(at);
    return *from >= 0 && *to > at;
}

/// A word, or a run of blanks. The Unicode rules cut emoji at their joiners and every blank from the next.
void KTextStreamBase::word(int pos, int *start, int *end)
{
    int paraStart;
    const int para = m_data.paraAt(pos, &paraStart);
    const QStringView text = QStringView(m_data.text).mid(paraStart, m_data.paras.at(para).length);
    // The position behind the text is allowed, too, and then means the final mark.
    const int at = qMin(pos - paraStart, int(text.size()) - 1);
    // A paragraph mark counts as space for Qt, but must not become part of a run of blanks.
    auto isBlank = [&](int i) { return text.at(i).isSpace() && text.at(i) != QChar(TxParagraphMark); };
    int from = at, to = at + 1;
    if (isBlank(at)) {
        while (from > 0 && isBlank(from - 1))
            --from;
        while (to < text.size() && isBlank(to))
            ++to;
    } else if (!joinsWords(text.at(at)) || !findInDictionary(text, at, &from, &to)) {
        QTextBoundaryFinder words(QTextBoundaryFinder::Word, text.data(), int(text.size()));
        QTextBoundaryFinder clusters(QTextBoundaryFinder::Grapheme, text.data(), int(text.size()));
        // A border between words counts only where a visible character ends as well; otherwise the
        // search goes on to the next one.
        auto isBorder = [&](int i) {
            clusters.setPosition(i);
            return i == 0 || i == text.size() || clusters.isAtBoundary();
        };
        words.setPosition(at + 1);
        from = words.toPreviousBoundary();
        while (from > 0 && !isBorder(from))
            from = words.toPreviousBoundary();
        words.setPosition(at);
        to = words.toNextBoundary();
        while (to >= 0 && to < text.size() && !isBorder(to))
            to = words.toNextBoundary();
        // The finder answers -1 when it finds no border; the edge of the paragraph takes its
        // place.
        from = qMax(from, 0);
        to = to < 0 ? int(text.size()) : to;
    }
    *start = paraStart + from;
    *end = paraStart + to;
}

HRESULT KTextStreamBase::FindSegmentation(int pos, int direction, int *out, int)
{
    if (!out)
        return E_INVALIDARG;
    if (pos < 0 || pos > GetLength())
        return IndexPastEnd;
    int start, end;
    word(pos, &start, &end);
    *out = direction ? end : start;
    return S_OK;
}

KTextRangeRegister *KTextStreamBase::GetTextRangeRegister()
{
    return &services().ranges;
}

// ---------------------------------------------------------------------------------------------- hooks of the program

HRESULT KTextStreamBase::_CheckTextHeader(TextStyleType &type)
{
    type = TextStyleType(m_data.textType);
    return S_OK;
}

HRESULT KTextStreamBase::_MergeWithStyle(const TxBeanGCPRange &)
{
    return S_OK;
}

// Leaves both bags as they come, so _Init() starts with empty formats here.
void KTextStreamBase::fillDefaultProperties(KPropertyBagRef &, KPropertyBagRef &) { }

HRESULT KTextStreamBase::initContent(int type, bool keep)
{
    // Only a text that is nothing but its final mark may be built anew. The lock has to come
    // first, because _Init() replaces everything without one.
    if (GetLength() == 1 && !keep && type != m_data.textType) {
        lock();
        _Init();
    }
    setTextHeader(type);
    return S_OK;
}

HRESULT KTextStreamBase::_OnDataInserted(int pos, int n, int flag)
{
    return AbstractTextStream::_OnDataInserted(pos, n, flag);
}

HRESULT KTextStreamBase::_OnDataDeleted(int pos, int n, int flag)
{
    return AbstractTextStream::_OnDataDeleted(pos, n, flag);
}
