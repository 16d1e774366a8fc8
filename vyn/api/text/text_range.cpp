/*
 * Implements a range of text that can be read, searched, split into parts and edited. Reading goes
 * through TextTarget::text, which leaves out the closing character of the stream, and sizes are
 * taken from that text rather than from the raw length. Edits run inside the target's change, and
 * methods that answer a range build it with `part` from stream positions. Callers count from 1 and
 * the stream from 0, so the shift is made at the edge of each method. At start-up the file also
 * registers the factory that makes these ranges for text frames.
 */
#include "vyn/api/text/text_range.h"

#include "core/base/strings.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_ids.h"
#include "vyn/api/shapes/actions/action_settings.h"
#include "vyn/api/text/text_formats.h"
#include "vyn/model/textedit/text_frame_control.h"

using zbase::tv_stdptr;

QString TextTarget::text() const
{
    // The last character of the stream is never part of the answer. In a stream of 6 characters
    // that holds "Hello" and its closing mark, a range from 0 with length 6 gets min(6, 5) and so
    // "Hello".
    const int begin = start();
    return stream()->text(begin, std::min(length(), stream()->GetLength() - 1 - begin));
}

static HRESULT answerText(BSTR *result, const QString &text)
{
    if (!result)
        return E_INVALIDARG;
    *result = bstrFrom(text);
    return S_OK;
}

void KVTextRange::init(IKCoreObject *parent, const TextTarget &target)
{
    m_target = target;
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

HRESULT KVTextRange::get_Count(int32_t *result)
{
    if (!result || !m_target.isAlive())
        return E_FAIL;
    // Counts the paragraph marks, plus one for a last paragraph without a mark: "a\rb" gives 1 +
    // 1, "a\r" gives 1 and an empty text gives 0.
    const QString text = m_target.text();
    *result = text.isEmpty() ? 0 : int32_t(text.count(QLatin1Char('\r'))) + !text.endsWith(QLatin1Char('\r'));
    return S_OK;
}

HRESULT KVTextRange::get_Start(int32_t *result)
{
    // The answer counts from 1, so a range at the very start of the stream answers 1.
    if (!result || !m_target.isAlive())
        return E_FAIL;
    *result = m_target.start() + 1;
    return S_OK;
}

HRESULT KVTextRange::get_Length(int32_t *result)
{
    if (!result || !m_target.isAlive())
        return E_FAIL;
    *result = m_target.text().size();
    return S_OK;
}

HRESULT KVTextRange::get_Text(BSTR *result)
{
    return m_target.isAlive() ? answerText(result, m_target.text()) : E_FAIL;
}

HRESULT KVTextRange::get_RawText(BSTR *result)
{
    return get_Text(result);
}

/// Lines may end as files or scripts end them.
static QString paragraphs(BSTR text)
{
    // The pair has to go first: if the single \n were replaced before it, "a\r\nb" would become
    // "a\r\rb" with an empty paragraph between.
    return bstrToQString(text).replace(QLatin1String("\r\n"), QLatin1String("\r")).replace(QLatin1Char('\n'), QLatin1Char('\r'));
}

HRESULT KVTextRange::put_Text(BSTR value)
{
    if (!m_target.isAlive())
        return E_FAIL;
    return m_target.change(this, "TextRange", "put_Text",
        [&] {
            // Both are taken before the range is moved, as they are worked out from it.
            const int start = m_target.start(), length = m_target.text().size();
            const QString text = paragraphs(value);
            IKTextRange *range = m_target.range();
            // Sets the start (0) and the end (1) of the range to the text without the closing
            // character of the stream, so that this character is not replaced along with it.
            range->SetPos(start, 0);
            range->SetPos(start + length, 1);
            // An empty value deletes, and when there is nothing to delete either it is a success
            // without an edit.
            const HRESULT hr = text.isEmpty() ? (length ? range->DeleteText(0) : S_OK)
                                              : range->InsertText(wstr(text), text.size(), nullptr);
            // Lets the range cover the new text, so that it can be read back or replaced again:
            // from 4 with "abc" it runs from 4 to 7.
            range->SetPos(start, 0);
            range->SetPos(start + text.size(), 1);
            return hr;
        },
        value);
}

// Expects a live target, which the callers test first.
HRESULT KVTextRange::part(int start, int length, TextRange **result)
{
    tv_stdptr<IKTextRange> range;
    if (!result || FAILED(m_target.range()->GetRange(start, length, range.put())) || !range)
        return E_INVALIDARG;
    auto *object = zbase::KComObject<KVTextRange>::create();
    // The new range gets the parent of this one, so parts of parts stay siblings and don't form a
    // chain.
    object->init(GetParent(), TextTarget(range.get()));
    *result = object;
    return S_OK;
}

HRESULT KVTextRange::Characters(int32_t start, int32_t length, TextRange **result)
{
    if (!m_target.isAlive())
        return E_FAIL;
    const int all = m_target.text().size();
    // Turns the number into an offset and keeps it within the text; a start behind the end gives
    // an empty range at the end.
    const int from = std::clamp(start > 0 ? start - 1 : 0, 0, all);
    // With a start but no length one character is meant, with neither the whole text. In "Hello",
    // 2 and 3 give offset 1 and "ell"; 4 and 9 are cut to the last 2 characters.
    const int count = length > 0 ? length : start > 0 ? 1 : all;
    return part(m_target.start() + from, std::min(count, all - from), result);
}

HRESULT KVTextRange::Paragraphs(int32_t start, int32_t length, TextRange **result)
{
    if (!m_target.isAlive())
        return E_FAIL;
    const QString text = m_target.text();
    // The same rule as in Characters: a start alone means one paragraph, no numbers mean all.
    const int wanted = length > 0 ? length : start > 0 ? 1 : INT_MAX;
    int from = 0;
    // Skips start - 1 paragraphs. In "a\rb\rc" with start 2 the mark is at 1, so `from` becomes 2.
    // Too large a start ends at the end of the text.
    for (int i = 1; i < start && from < text.size(); ++i) {
        const int mark = text.indexOf(QLatin1Char('\r'), from);
        from = mark < 0 ? text.size() : mark + 1;
    }
    int to = from;
    // Goes on behind the mark of each wanted paragraph, so the mark belongs to the part: in the
    // example above `to` becomes 4 and the part is "b\r".
    for (int i = 0; i < wanted && to < text.size(); ++i) {
        const int mark = text.indexOf(QLatin1Char('\r'), to);
        to = mark < 0 ? text.size() : mark + 1;
    }
    return part(m_target.start() + from, to - from, result);
}

HRESULT KVTextRange::makeItem(int index, IKCoreObject **out)
{
    // Stays null if Paragraphs fails, so `out` is set in either case. Items count from 0,
    // Paragraphs from 1.
    TextRange *paragraph = nullptr;
    const HRESULT hr = Paragraphs(index + 1, 1, &paragraph);
    *out = paragraph;
    return hr;
}

HRESULT KVTextRange::TrimText(TextRange **result)
{
    if (!m_target.isAlive())
        return E_FAIL;
    const QString text = m_target.text();
    int from = 0, to = text.size();
    // isSpace also takes paragraph marks, so these are trimmed as well. A text of nothing but
    // spaces ends as an empty range at its end.
    while (from < to && text[from].isSpace())
        ++from;
    while (to > from && text[to - 1].isSpace())
        --to;
    return part(m_target.start() + from, to - from, result);
}

HRESULT KVTextRange::InsertAfter(BSTR text, TextRange **result)
{
    if (!m_target.isAlive())
        return E_FAIL;
    // Before the closing character of the stream, so the new text still falls within the last
    // paragraph.
    const int end = m_target.start() + m_target.text().size();
    const QString added = paragraphs(text);
    tv_stdptr<IKTextRange> place;
    const HRESULT hr = m_target.change(this, "TextRange", "InsertAfter",
        [&] {
            // Inserts through an empty range of its own at the end, so this range need not be
            // moved to get there.
            const HRESULT found = m_target.range()->GetRange(end, 0, place.put());
            return FAILED(found) ? found : place->InsertText(wstr(added), added.size(), nullptr);
        },
        text);
    // Uses the size after the line ends were converted: "x\r\ny" adds 3 characters, not 4.
    return FAILED(hr) || !result ? hr : part(end, added.size(), result);
}

HRESULT KVTextRange::InsertBefore(BSTR text, TextRange **result)
{
    if (!m_target.isAlive())
        return E_FAIL;
    // The inserted text will begin here, so the result is built from this and not from where the
    // range stands afterwards.
    const int start = m_target.start();
    const QString added = paragraphs(text);
    const HRESULT hr = m_target.change(
        this, "TextRange", "InsertBefore", [&] { return m_target.range()->InsertBefore(wstr(added), added.size()); }, text);
    return FAILED(hr) || !result ? hr : part(start, added.size(), result);
}

HRESULT KVTextRange::Delete()
{
    if (!m_target.isAlive())
        return E_FAIL;
    return m_target.change(this, "TextRange", "Delete", [&] { return m_target.range()->DeleteText(0); });
}

HRESULT KVTextRange::Find(BSTR findText, int32_t after, TriState matchCase, TriState wholeWords, TextRange **result)
{
    // SysStringLen gives 0 for null too, so a missing search text is refused like an empty one,
    // which would match everywhere.
    if (!result || !SysStringLen(findText) || !m_target.isAlive())
        return E_INVALIDARG;
    *result = nullptr;
    const QString text = m_target.text(), wanted = bstrToQString(findText);
    const auto isLetter = [&text](int at) { return at >= 0 && at < text.size() && text[at].isLetterOrNumber(); };
    // `after` counts from 1, so as an offset it already points to the next character: 3 begins
    // with the fourth. Negative numbers begin at the front.
    for (int at = std::max(0, int(after));; ++at) {
        at = text.indexOf(wanted, at, matchCase ? Qt::CaseSensitive : Qt::CaseInsensitive);
        if (at < 0)
            return S_FALSE;
        // A whole word has no letter or digit on either side; the ends of this range count as
        // borders. For "cat" in "concat cat" the match at 3 fails because of the n before it, and
        // the one at 7 is returned.
        if (!wholeWords || (!isLetter(at - 1) && !isLetter(at + wanted.size())))
            return part(m_target.start() + at, wanted.size(), result);
    }
}

HRESULT KVTextRange::Replace(BSTR findText, BSTR replaceText, int32_t after, TriState matchCase, TriState wholeWords,
    TextRange **result)
{
    const HRESULT hr = Find(findText, after, matchCase, wholeWords, result);
    // Tests for S_OK and not for SUCCEEDED, since S_FALSE is a success code that comes with a null
    // result. After put_Text the found range covers the replacement.
    return hr == S_OK ? (*result)->put_Text(replaceText) : hr;
}

HRESULT KVTextRange::get_Font(vynoldapi::Font **result)
{
    if (!result || !m_target.isAlive())
        return E_FAIL;
    // The font works on the same target, with this range as its parent.
    auto *font = zbase::KComObject<KVFont>::create();
    font->init(this, m_target);
    *result = font;
    return S_OK;
}

HRESULT KVTextRange::get_ParagraphFormat(vynoldapi::ParagraphFormat **result)
{
    if (!result || !m_target.isAlive())
        return E_FAIL;
    auto *format = zbase::KComObject<KVParagraphFormat>::create();
    format->init(this, m_target);
    *result = format;
    return S_OK;
}

HRESULT KVTextRange::get_ActionSettings(vynoldapi::ActionSettings **result)
{
    return m_target.isAlive() ? createActionSettings(this, m_target, result) : E_FAIL;
}

HRESULT KVTextRange::get_IndentLevel(int32_t *result)
{
    tv_stdptr<IKTextPara> para;
    int level = 0;
    if (!result || !m_target.isAlive() || FAILED(m_target.range()->GetTextPara(para.put(), 0)) || !para)
        return E_FAIL;
    // Stored levels count from 0, so a stored 0 is answered as 1.
    para->GetOutline(&level);
    *result = level + 1;
    return S_OK;
}

HRESULT KVTextRange::put_IndentLevel(int32_t value)
{
    if (value < 1 || value > 9)
        return E_INVALIDARG;
    if (!m_target.isAlive())
        return E_FAIL;
    return m_target.change(this, "TextRange", "put_IndentLevel",
        [&]() -> HRESULT {
            tv_stdptr<IKTextPara> para;
            // Takes one paragraph object for the whole range and writes it back over the range,
            // unlike the paragraph formats, which go through the paragraphs one by one.
            HRESULT hr = m_target.range()->GetTextPara(para.put(), 0);
            if (SUCCEEDED(hr))
                hr = para->SetOutline(value - 1);
            return SUCCEEDED(hr) ? m_target.range()->SetTextPara(para.get(), 0, 0) : hr;
        },
        value);
}

namespace {

// Makes the range object when a text frame asks for one. Only the first of the given texts is
// used.
class VynTextApiFactory : public drawing::TextFrameApiFactory {
    HRESULT CreateTextRange(Parent parent, IKTextRange **texts, int count, Out out, bool) override
    {
        if (!out || count < 1)
            return E_INVALIDARG;
        auto *range = zbase::KComObject<KVTextRange>::create();
        range->init(parent, TextTarget(texts[0]));
        *out = range;
        return S_OK;
    }
};

}

// Runs while static objects are set up; the bool exists only to have the lambda called then. Until
// it has run, the control has no factory from here.
static const bool s_isRegistered = [] {
    VynTextFrameControl::parts().apiFactory
        = [](VynTextFrameControl *) -> drawing::TextFrameApiFactory * { return new VynTextApiFactory; };
    return true;
}();
