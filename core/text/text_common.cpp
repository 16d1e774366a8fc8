// What the characters of a range have in common, and changes to each of its runs.
#include "core/drawing/text_face.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"
#include "core/text/text_target.h"
#include "core/text/unchanged_texts.h"

#include <algorithm>
#include <map>
#include <tuple>
#include <vector>

// A selection can run backwards, with its end before its start, so the order is evened out here:
// positions 9 and 4 become start 4, length 5.
static TxBeanGCPRange rangeOf(IKTextRange *range)
{
    int end = 0;
    const int start = range->GetPos(&end);
    return { qMin(start, end), qAbs(end - start) };
}

/// Calls visit(font, part of the range) for each run until it fails. A caret visits the format that typing would take.
template <class Visit>
static HRESULT forEachRun(IKTextRange *range, Visit visit)
{
    ITextStream *stream = range ? range->GetTextStream() : nullptr;
    if (!stream)
        return E_FAIL;
    const TxBeanGCPRange all = rangeOf(range);
    // An empty range has no runs to walk, so the visitor is called once, with the range's own font
    // and a length of zero.
    if (!all.length) {
        zbase::tv_stdptr<KTextFontBase> font;
        const HRESULT hr = range->GetTextFont(font.put());
        return SUCCEEDED(hr) ? visit(font.get(), all) : hr;
    }
    HRESULT hr = E_FAIL;
    for (int pos = all.start; pos < all.end();) {
        zbase::tv_stdptr<KTextFontBase> font;
        TxBeanGCPRange run;
        hr = stream->GetCurTextFont(stream->LocateSpanGCP(pos), font.put(), &run);
        if (FAILED(hr))
            return hr;
        // The run found may begin before the range and end after it, so only the shared part is
        // passed on. For a range from 3 to 8 and a run from 0 to 5, visit gets start 3, length 2,
        // and the walk goes on at 5.
        const int end = qMin(run.end(), all.end());
        hr = visit(font.get(), TxBeanGCPRange { pos, end - pos });
        if (hr != S_OK)
            return hr;
        pos = end;
    }
    return hr;
}

// An empty run counts as blank too, which is why a caret's format is only collected in the second
// pass of readLooks.
static bool isBlank(AbstractTextStream *stream, const TxBeanGCPRange &run)
{
    int pos = run.start;
    while (pos < run.end() && QChar(stream->GetTextChar(pos)).isSpace())
        ++pos;
    return pos == run.end();
}

namespace {

/// Each format among the letters of a range, once.
struct Looks {
    std::vector<zbase::tv_stdptr<KTextFontBase>> fonts {};
    HRESULT read = E_FAIL;

    void add(KTextFontBase *font)
    {
        // A new format is compared with the last four kept at most, which stays cheap in long
        // texts where a few formats alternate. One that returns after a longer pause is stored
        // again; that costs a comparison later but doesn't change the answer.
        constexpr size_t FewTakeTurns = 4;
        const auto isSame = [font](const auto &known) {
            return known->theme() == font->theme() && known->styleList() == font->styleList()
                && (known->GetProperty() == font->GetProperty() || isEqualPropertyBag(known->GetProperty(), font->GetProperty()));
        };
        const auto last = fonts.size() > FewTakeTurns ? fonts.end() - FewTakeTurns : fonts.begin();
        if (std::none_of(last, fonts.end(), isSame))
            fonts.emplace_back(font);
    }
};

int s_unchanged = 0;
// The stream in the key is a bare pointer and the range mere numbers, so an entry only holds as
// long as the text stays as it is. The last UnchangedTexts to go clears the map.
std::map<std::tuple<ITextStream *, int, int>, Looks> s_known; ///< by their ranges

}

UnchangedTexts::UnchangedTexts()
{
    ++s_unchanged;
}

UnchangedTexts::~UnchangedTexts()
{
    // Guards may be nested: inner ones only count down, the outermost drops what was remembered.
    if (--s_unchanged == 0)
        s_known.clear();
}

bool UnchangedTexts::isAlive()
{
    return s_unchanged > 0;
}

static Looks readLooks(IKTextRange *range)
{
    Looks looks;
    // Nobody sees the format of a blank, unless there is nothing else.
    for (const bool withBlanks : { false, true }) {
        looks.read = forEachRun(range, [&](KTextFontBase *font, const TxBeanGCPRange &run) -> HRESULT {
            if (withBlanks || !isBlank(static_cast<AbstractTextStream *>(range->GetTextStream()), run))
                looks.add(font);
            return S_OK;
        });
        // A failed read ends the loop as well; otherwise the second pass runs only if the range
        // held nothing but blanks.
        if (looks.read != S_OK || !looks.fonts.empty())
            break;
    }
    return looks;
}

// Returns 0 if the formats agree on the property, and 1 if they differ or could not be read. The
// value in out is that of the first format in either case, so with a bold word before a plain one
// the result is 1 and out says bold.
int _TxGetCommonFontProp(IKTextRange *range, uint32_t id, ZVALUE *out)
{
    Looks looks;
    const TxBeanGCPRange all = range ? rangeOf(range) : TxBeanGCPRange();
    // A caret is read anew each time, even while texts are held unchanged.
    if (s_unchanged && all.length) {
        const auto [known, isNew] = s_known.try_emplace({ range->GetTextStream(), all.start, all.length });
        if (isNew)
            known->second = readLooks(range);
        looks = known->second;
    } else {
        looks = readLooks(range);
    }
    ZVALUE common = looks.fonts.empty() ? 0 : looks.fonts.front()->GetPropA(id, nullptr);
    if (out)
        *out = common;
    const auto differs = [&](const auto &font) { return !isEqualPropertyValue(id, font->GetPropA(id, nullptr), common); };
    return looks.read != S_OK || std::any_of(looks.fonts.begin(), looks.fonts.end(), differs);
}

// Gives an empty range at pos unless pos lies strictly inside a word. In "one two", position 5
// with segments at 4 and 7 gives start 4, length 3; position 3 is before a blank and gives length
// 0.
TxBeanGCPRange txWordAround(ITextStream *stream, int pos)
{
    int start = pos, end = pos;
    const bool isInside = pos > 0 && stream->FindSegmentation(pos, 0, &start, 0) == S_OK && start < pos
        && stream->FindSegmentation(pos, 1, &end, 0) == S_OK && !QChar(stream->GetTextChar(pos)).isSpace();
    return isInside ? TxBeanGCPRange { start, end - start } : TxBeanGCPRange { pos, 0 };
}

// Returns 1 if the caret case was dealt with here, even when setting the font failed, which only
// result tells. 0 means nothing was done and the caller has to format the range itself.
int __SetInsertionProp(int pos, ITextStream *stream, IKTextRange *range, IKTextFont *font, HRESULT *result, int flag)
{
    if (!range || !font || !stream || !range->InTxEditting())
        return 0;
    const TxBeanGCPRange selected = rangeOf(range);
    if (selected.length)
        return 0;
    // In the middle of a word the user means the word.
    const TxBeanGCPRange word = flag ? txWordAround(stream, pos) : selected;
    const HRESULT hr = word.length ? stream->SetTextFont(&word, 1, font, TxMerge, 0, 0, nullptr) : range->SetTextFont(font, 0, 0, 0);
    if (result)
        *result = FAILED(hr) ? hr : S_OK;
    return 1;
}
