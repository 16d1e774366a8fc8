/*
 * Edits, searches and copies the texts behind a range object, mostly by passing m_text on to
 * helpers of the text model. Spans are positions in the whole text stream, while FindText takes
 * its starting place within the range's own visible letters. ReplaceText and SelectWordAtCaret
 * leave a span in m_savedSpan, which RestoreSavedSpan sets again later, so one of the two has to
 * come first. Most calls check that the text is still alive before they touch its first piece.
 */
#include "vyn/automation/text/text_range_info.h"

#include "core/base/strings.h"
#include "core/runtime/texts.h"
#include "core/text/font_info.h"
#include "core/text/list_format.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/text/common_values.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/model/text/find_text.h"
#include "vyn/automation/text/text_units.h"
#include "vyn/io/clipboard/clipboard_data.h"

TxBeanGCPRange KTextRangeInfo::GetSpan() const
{
    // first() takes the front of a list that may be empty, so isAlive has to be asked before it.
    return m_text.isAlive() ? m_text.first().visible() : TxBeanGCPRange();
}

HRESULT KTextRangeInfo::SetSpan(const TxBeanGCPRange &span)
{
    if (!m_text.isAlive())
        return E_FAIL;
    // The second argument picks the edge to move: 0 for the start, 1 for the end. A span of 3
    // letters at 4 sets 4 and then 7.
    const HRESULT hr = m_text.range()->SetPos(span.start, 0);
    return SUCCEEDED(hr) ? m_text.range()->SetPos(span.end(), 1) : hr;
}

// -------------------------------------------------------------------------------------------------------------- levels

static int stepOf(IKTextRangeInfo::Direction direction)
{
    return direction == IKTextRangeInfo::Raise ? 1 : -1;
}

bool KTextRangeInfo::CanChangeIndentLevel(Direction direction) const
{
    return txMayChangeLevels(m_text, stepOf(direction));
}

HRESULT KTextRangeInfo::ChangeIndentLevel(Direction direction)
{
    // One sign serves both the step's name and the change, so the two can't disagree.
    const int by = stepOf(direction);
    return changeTextAs(m_text, txLevelStepName(by), [&] { return txChangeLevels(m_text, by); });
}

// ------------------------------------------------------------------------------------------------------------- letters

TxBeanGCPRange KTextRangeInfo::FindText(
    const QString &pattern, int after, bool matchCase, bool wholeWords, bool matchWidth) const
{
    // The same answer that findPattern gives when nothing matches, so callers have one case to
    // check.
    if (!m_text.isAlive() || pattern.isEmpty())
        return { -1, 0 };
    TxBeanGCPRange found = findPattern(
        findableText(m_text.stream(), m_text.first().visible()), pattern, after, matchCase, wholeWords, matchWidth);
    // Matches are counted from the start of the range. A match at 2 in a range that begins at 10
    // becomes 12, while -1 stays as it is.
    found.start += found.start < 0 ? 0 : m_text.start();
    return found;
}

HRESULT KTextRangeInfo::ReplaceText(const QString &text)
{
    // Taken before anything can fail, so that RestoreSavedSpan leads back to the old span if the
    // text is left as it was.
    m_savedSpan = GetSpan();
    if (!m_text.isAlive() || m_text.text() == text)
        return m_text.isAlive() ? S_OK : E_FAIL;
    const HRESULT hr = replaceText(m_text, text);
    // After a replacement the saved span is a caret behind the new text: "three" put in at 4
    // leaves 9 with length 0.
    if (SUCCEEDED(hr))
        m_savedSpan = { GetSpan().end(), 0 };
    return hr;
}

bool KTextRangeInfo::SelectWordAtCaret()
{
    m_savedSpan = GetSpan();
    // Just a caret grows to its word. A selection or a dead text gives a span without length, and
    // then SetSpan isn't called.
    const TxBeanGCPRange word
        = m_text.isAlive() && !m_savedSpan.length ? txWordAround(m_text.stream(), m_savedSpan.start) : TxBeanGCPRange();
    return word.length && SUCCEEDED(SetSpan(word));
}

HRESULT KTextRangeInfo::InsertSymbolChar(const QString &font, uint32_t character)
{
    // A symbol needs one place to go to, so with several living texts, or none, nothing is
    // inserted.
    return m_text.pieces().size() == 1 ? insertSymbolChar(m_text.range(), font, character) : S_FALSE;
}

// --------------------------------------------------------------------------------------------------------------- fonts

constexpr int kSlots[] = { IKTextFont::Latin, IKTextFont::Asian, IKTextFont::Complex, IKTextFont::Other };

QStringList KTextRangeInfo::GetFontNames() const
{
    QStringList names;
    m_text.readRuns([&](IKTextFont *, const TextPiece &run) {
        // Runs in which several scripts meet have a font for each.
        for (int i = 0; i < run.length(); ++i) {
            // Declared anew for each letter, so that a call that sets no name can't repeat that of
            // the letter before.
            QString name;
            IKFontInfo(TextTarget({ run.part({ run.start() + i, 1 }) })).GetFontName(nullptr, &name);
            if (!name.isEmpty() && !names.contains(name))
                names.append(name);
        }
        return S_OK;
    });
    names.sort();
    return names;
}

HRESULT KTextRangeInfo::ReplaceFontName(const QString &name, const QString &replacement)
{
    // Ends before changeRuns, so equal names touch no run.
    if (name == replacement)
        return S_FALSE;
    HRESULT hr = S_FALSE;
    const HRESULT changed = m_text.changeRuns([&](IKTextFont *font, const TextPiece &run) {
        HRESULT own = S_FALSE;
        // Slots are compared one by one: a run that has the name for Latin letters alone keeps its
        // other faces.
        for (const int slot : kSlots) {
            if (faceOf(run.font().get(), slot) == name)
                own = font->SetName(wstr(replacement), slot);
        }
        // One changed run is enough for S_OK; later runs without the name don't take it back.
        hr = own == S_OK ? S_OK : hr;
        return own;
    });
    return FAILED(changed) ? changed : hr;
}

// -------------------------------------------------------------------------------------------------------------- copies

std::unique_ptr<QMimeData> KTextRangeInfo::CopyToMimeData() const
{
    std::vector<TxPart> parts;
    // visible() leaves out the paragraph mark that ends the text, so it isn't copied along.
    for (const TextPiece &piece : m_text.pieces())
        parts.push_back({ piece.stream(), piece.visible() });
    return vynMimeData::copyOfTexts(parts);
}

HRESULT KTextRangeInfo::CopyTextFormat(IStream *format) const
{
    // With several texts, the first one gives the format.
    return m_text.isAlive() ? exportTextFormat(format, m_text.frame()) : E_FAIL;
}

HRESULT KTextRangeInfo::ApplyTextFormat(IStream *format)
{
    return changeTextAs(m_text, NamedText("Apply Text Format").characters(), [&] {
        // Stays E_FAIL when no piece is left, so that applying to nothing isn't reported as
        // success.
        HRESULT hr = E_FAIL;
        for (const TextPiece &piece : m_text.pieces()) {
            // Goes to the whole frame of the piece, not just to the letters in the range.
            hr = importTextFormat(format, piece.frame());
            if (FAILED(hr))
                break;
        }
        return hr;
    });
}

std::vector<zbase::tv_stdptr<vynoldapi::ActionSettings>> KTextRangeInfo::collectRunActionSettings() const
{
    std::vector<zbase::tv_stdptr<vynoldapi::ActionSettings>> all;
    if (m_text.pieces().size() != 1)
        return all;
    m_text.readRuns([&](IKTextFont *, const TextPiece &run) {
        zbase::tv_stdptr<vynoldapi::ActionSettings> own;
        createActionSettings(nullptr, TextTarget({ run }), own.put());
        // Added whatever createActionSettings answers, so an index in the list is that of the run.
        all.push_back(own);
        return S_OK;
    });
    return all;
}
