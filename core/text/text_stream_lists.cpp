// Numbered and picture lists of a stored text.
#include "core/text/numbering.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream_services.h"

#include <QVarLengthArray>

using zav::KPropertyBagRef;

// Hands out the index of an equal entry if there is one, so paragraphs with the same list share a
// number: four calls with { 3, 1, -1 } on a text without lists give 0 four times. New entries go
// to the end, and earlier numbers stay valid.
int KTextStreamBase::ensureListEntry(const TxListEntry &entry)
{
    const int found = m_data.lists.indexOf(entry);
    if (found >= 0)
        return found;
    lock();
    m_data.lists.append(entry);
    return m_data.lists.size() - 1;
}

/// flag 0: number is an index of the text's own lists; 1: an outline level, whose list comes from the styles.
const TxListEntry *KTextStreamBase::listEntry(int number, int flag, int pos)
{
    // The pointer leads into m_data.lists, so it must not be kept across ensureListEntry, which
    // may append and move the entries.
    if (!flag)
        return number >= 0 && number < m_data.lists.size() ? &m_data.lists.at(number) : nullptr;
    // Here number plays no part: the styles of the paragraph at pos are searched, and the first
    // one with a list wins.
    zav::KPropertyBag *pap = m_data.paras.at(qMax(0, m_data.paraAt(pos))).pap.get();
    QList<zav::KStyle *> styles;
    GetPapxStyleList(pap, styles);
    for (zav::KStyle *style : qAsConst(styles)) {
        if (style->list())
            return style->list();
    }
    return nullptr;
}

HRESULT KTextStreamBase::GetAutonum(int number, int flag, int pos, int *style, int *start, int)
{
    const TxListEntry *entry = listEntry(number, flag, pos);
    // A picture entry counts as no number: style and start then get the values of a default entry,
    // and the result is E_NOINTERFACE.
    const TxListEntry shown = entry && entry->picture < 0 ? *entry : TxListEntry();
    if (style)
        *style = shown.style;
    if (start)
        *start = shown.start;
    return entry && entry->picture < 0 ? S_OK : E_NOINTERFACE;
}

KAutoNum *KTextStreamBase::_GetAutonum(int number, int flag)
{
    const TxListEntry *entry = flag ? nullptr : listEntry(number, 0, 0);
    if (flag) {
        for (zav::KStyleSheet *sheet : m_frame ? m_frame->getTextStyleSheets() : QList<zav::KStyleSheet *>()) {
            zav::KStyle *style = sheet->level(number, true);
            if (style && style->list()) {
                entry = style->list();
                break;
            }
        }
    }
    if (!entry)
        return nullptr;
    // The map keeps the object alive, as the caller gets a bare pointer. A further call with the
    // same number and flag puts a new object in its place. Number and flag share a key: number 3
    // gives 6 for flag 0 and 7 for flag 1.
    return (services().entries[number << 1 | flag] = zbase::adoptPtr(new KAutoNum(*entry))).get();
}

KAutoNum *KTextStreamBase::GetAutonum(int number, int flag)
{
    return _GetAutonum(number, flag);
}

int KTextStreamBase::setListEntry(int pos, const TxListEntry &entry, int listType)
{
    const int number = ensureListEntry(entry);
    KPropertyBagRef change(getDefaultParaPropTable());
    change.set(Pap::ListId, number);
    change.set(Pap::ListType, listType);
    SetParaProp({ pos, 0 }, change.get(), TxMerge, 0, 0);
    return number;
}

HRESULT KTextStreamBase::SetAutonum(int pos, int style, int start, int, int *newNumber, int *second)
{
    if (pos < 0 || pos > GetLength())
        return IndexPastEnd;
    // The -1 says that no picture belongs to the entry, which makes it a numbered one.
    const int number = setListEntry(pos, { style, start, -1 }, TxNumberList);
    if (newNumber)
        *newNumber = number;
    if (second)
        *second = 0;
    return S_OK;
}

HRESULT KTextStreamBase::SetAutonum(int pos, int style, int start, int listMode, int, int *newNumber, int *second)
{
    return SetAutonum(pos, style, start, listMode, newNumber, second);
}

/// The entry like that of a number with something else in it; -1 when it is the same.
template <class Change>
static HRESULT changedEntry(KTextStreamBase *stream, int number, int *newNumber, Change &&change)
{
    const auto &lists = stream->data().lists;
    // Works on a copy, since other paragraphs may use the old entry: with start 5, number 0 { 3,
    // 1, -1 } leads to a further entry { 3, 5, -1 }. No paragraph is touched; the caller sets the
    // new number as ListId. A number outside the list begins with a default entry.
    TxListEntry entry = number >= 0 && number < lists.size() ? lists.at(number) : TxListEntry();
    const TxListEntry old = entry;
    change(entry);
    const bool same = entry == old && number >= 0 && number < lists.size();
    if (newNumber)
        *newNumber = same ? -1 : stream->ensureListEntry(entry);
    return S_OK;
}

HRESULT KTextStreamBase::SetAutonumStart(int, int number, int start, int *newNumber)
{
    return changedEntry(this, number, newNumber, [start](TxListEntry &entry) { entry.start = start; });
}

HRESULT KTextStreamBase::SetImagenum(int, int number, int picture, int *newNumber)
{
    return changedEntry(this, number, newNumber, [picture](TxListEntry &entry) { entry.picture = picture; });
}

HRESULT KTextStreamBase::SetImageHandle(int, int picture, int *index)
{
    const int number = ensureListEntry({ 3, 1, picture });
    if (index)
        *index = number;
    return S_OK;
}

HRESULT KTextStreamBase::GetImageHandle(int number, int flag, IKBlipAtom **out, int *index, int *pos)
{
    const TxListEntry *entry = listEntry(number, flag, pos ? *pos : 0);
    if (!entry || entry->picture < 0)
        return S_FALSE;
    if (index)
        *index = entry->picture;
    IKPicBulletMgr *pictures = GetPicBulletMgr();
    return !out ? S_OK : pictures ? pictures->GetBlip(entry->picture, out) : S_FALSE;
}

HRESULT KTextStreamBase::ClearAutoMap()
{
    // Makes the next GetRenderNumber count again. Without services nothing has been counted yet.
    if (m_services)
        m_services->numbersRevision = 0;
    return S_OK;
}

void KTextStreamBase::numberParagraphs()
{
    QVector<int> &numbers = services().numbers;
    numbers.clear();
    TxNumbering numbering;
    int start = 0;
    for (const TxPara &para : qAsConst(m_data.paras)) {
        // One number is appended per paragraph, so numbers.size() is the index of the paragraph at
        // hand.
        zbase::tv_stdptr<KTextParaBase> format;
        GetCurTextPara(numbers.size(), format.put(), nullptr);
        int number = -1, flag = 0, level = 0;
        const TxListEntry *entry = nullptr;
        if (format) {
            format->GetOutline(&level);
            if (format->GetListType(nullptr) == TxNumberList) {
                // A numbered paragraph whose entry can't be found is still counted, with the
                // default entry.
                static const TxListEntry plain;
                format->GetNoLineNumber(&number, &flag);
                entry = number >= 0 ? listEntry(number, flag, start) : nullptr;
                entry = entry ? entry : &plain;
            }
        }
        // An empty paragraph shows no number and does not count.
        numbers.append(entry && para.length == 1 ? 0 : numbering.next(qBound(0, level, TxMaxLevel), entry));
        start += para.length;
    }
}

int KTextStreamBase::GetRenderNumber(int pos)
{
    const int para = m_data.paraAt(pos);
    if (para < 0)
        return 0;
    Services &s = services();
    // The cached numbers hold for one revision. It is stored plus 1, so that the 0 of fresh
    // services, or of ClearAutoMap, doesn't pass for revision 0.
    if (s.numbersRevision != m_revision + 1 || s.numbers.size() != m_data.paras.size()) {
        numberParagraphs();
        s.numbersRevision = m_revision + 1;
    }
    return s.numbers.at(para);
}
