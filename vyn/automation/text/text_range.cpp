/*
 * Answers scripts that read, measure, cut up, search and edit a stretch of text, for two interface
 * families from one template. A range holds its target of one or more pieces and the unit it was
 * cut by; count and item lookup go by that unit, while position, bounds and search look at the
 * first piece alone. Cutting and searching hand out new ranges, made by the functions at the end.
 * Edits run as callbacks inside changeText or changeTextAs, and those that bring in text fill a
 * position from which the answered range is made afterwards.
 */
#include "vyn/automation/text/text_range.h"

#include "core/base/answer.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/base/variant.h"
#include "core/runtime/log.h"
#include "core/runtime/texts.h"
#include "core/text/font_info.h"
#include "core/text/list_format.h"
#include "core/text/text_filter_helper.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_ids.h"
#include "core/text/text_selection.h"
#include "vyn/application/presentation/events/clipboard_notice.h"
#include "vyn/automation/maths/equation_objects.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/text/common_values.h"
#include "vyn/automation/text/fonts.h"
#include "vyn/automation/text/paragraph_formats.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/model/text/find_text.h"

using zbase::tv_stdptr;

// Both families pass this one name on with their edits, whichever interface the script holds.
constexpr const char *ApiName = "KApiTextRange";

template <class Family> void KApiTextRange<Family>::init(IKCoreObject *parent, const TextTarget &text)
{
    // The text is set before the object is created under its parent. Without a parent there is no
    // application either.
    m_text = text;
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
}

// Names after the qualified method name are looked up in the class, so parameters can say Range
// and Switch, while return types cannot.
#define MEMBER template <class Family> HRESULT KApiTextRange<Family>

// ---- What it is ----

MEMBER::get_Count(int32_t *result)
{
    // The pattern of most getters here: a missing result pointer is E_INVALIDARG, even when the
    // text is gone as well; a text that is gone is E_FAIL.
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    *result = 0;
    // Units are summed over the pieces, so two pieces with 3 and 2 paragraphs count 5. item()
    // walks the pieces the same way, and the two must stay in step.
    for (const TextPiece &piece : m_text.pieces())
        *result += unitCount(piece, m_unit);
    if (m_unit == TextUnit::Run) // Typing has a format also where there is nothing yet.
        *result = std::max(*result, 1);
    return S_OK;
}

MEMBER::get_Start(int32_t *result)
{
    // Stream positions start at 0 and those of scripts at 1, so a range at the very beginning
    // answers 1.
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    *result = m_text.start() + 1;
    return S_OK;
}

MEMBER::get_Length(int32_t *result)
{
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    *result = m_text.first().visible().length;
    return S_OK;
}

MEMBER::get_Text(BSTR *result)
{
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    // The stream translates the raw characters for the visible part of the first piece;
    // get_RawText answers the same characters without that step.
    const QString raw = m_text.text();
    return m_text.stream()->TranslateMCText(wstr(raw), m_text.first().visible(), result);
}

HRESULT KVTextRange::get_RawText(BSTR *result)
{
    return m_text.isAlive() ? answer(result, m_text.text()) : E_FAIL;
}

MEMBER::get_Font(typename Family::Font **result)
{
    return createTextFont(this, m_text, result);
}

MEMBER::get_ParagraphFormat(typename Family::ParagraphFormat **result)
{
    return CreateParagraphFormat(this, m_text, result);
}

HRESULT KVTextRange::get_ActionSettings(vynoldapi::ActionSettings **result)
{
    // Settings are made for a single piece only; a range over several shapes fails here.
    return m_text.pieces().size() == 1 ? createActionSettings(this, m_text, result) : E_FAIL;
}

MEMBER::get_LanguageID(int32_t *result)
{
    // For each run the font's own language wins, then its alternative one, and txLanguageOf
    // decides when neither is above 0.
    return commonOfRuns(m_text, result, [](IKTextFont *font) {
        const int own = font->GetLanguageID(), other = font->GetAltLanguageID();
        return own > 0 ? own : other > 0 ? other : txLanguageOf(font);
    });
}

MEMBER::put_LanguageID(int32_t value)
{
    // Language numbers of Windows have 16 bits, and the getter takes 0 and below as not set, so
    // neither is accepted here.
    if (value <= 0 || value > 0xFFFF)
        return E_INVALIDARG;
    return changeText(
        m_text, this, { ApiName, "put_LanguageID" },
        [&] {
            // Both languages are written, so that the getter finds the new one whichever of them
            // it reads.
            return m_text.changeFonts([=](IKTextFont *font, const TextPiece &) {
                font->SetAltLanguageID(value);
                return font->SetLanguageID(value);
            });
        },
        value);
}

HRESULT KVTextRange::get_IndentLevel(int32_t *result)
{
    return indentLevelOf(m_text, result);
}

HRESULT KVTextRange::put_IndentLevel(int32_t value)
{
    // Scripts know the five levels that designs give a look of its own.
    if (value < 1 || value > 5)
        return E_INVALIDARG;
    // The present level only picks the name of the step: from 2 to 4 passes 1, from 4 to 2 or from
    // 2 to 2 passes -1. If no level gets written, now stays 0 and each accepted value passes 1.
    int32_t now = 0;
    get_IndentLevel(&now);
    return changeText(
        m_text, this, { ApiName, "put_IndentLevel", toQString(txLevelStepName(value > now ? 1 : -1)) },
        [&] { return setIndentLevel(m_text, value); }, value);
}

// ---- Where it is ----

static HRESULT cornersOf(const TextPiece &piece, QPolygonF *corners)
{
    // Yields the corners in twips in the coordinates of the root, so a turned shape gives turned
    // corners. Fails when the text has no visual or its region has fewer than the four points that
    // are read below and in RotatedBounds.
    drawing::AbstractTextframeVisual *visual = visualOf(piece);
    if (!visual)
        return E_FAIL;
    const TxBeanGCPRange range = piece.visible();
    QPolygonF region(visual->calcTextRegion(&range, true, 0));
    if (region.size() < 4)
        return E_FAIL;
    // The prompt of an empty placeholder is laid out, but nobody's text.
    if (!range.length)
        region = QVector<QPointF> { region[0], region[0], region[3], region[3] };
    *corners = visual->calcTransFromCurrent2Root().map(region);
    return S_OK;
}

// Takes the upright box around the corners, so for turned text it is larger than the text itself.
// The side comes as a plain function pointer, and 1440 twips answer 72 points.
MEMBER::bounds(float *result, double (*side)(const QRectF &))
{
    QPolygonF corners;
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    const HRESULT hr = cornersOf(m_text.first(), &corners);
    if (SUCCEEDED(hr))
        *result = float(side(corners.boundingRect()) / TwipsPerPoint);
    return hr;
}

// The lambda must capture nothing, or it would not convert to the function pointer that bounds()
// takes.
#define BOUND(Name, side)                                                                                              \
    MEMBER::get_Bound##Name(float *result)                                                                             \
    {                                                                                                                  \
        return bounds(result, [](const QRectF &rect) { return rect.side(); });                                         \
    }
BOUND(Left, left)
BOUND(Top, top)
BOUND(Width, width)
BOUND(Height, height)

MEMBER::RotatedBounds(float *x1, float *y1, float *x2, float *y2, float *x3, float *y3, float *x4, float *y4)
{
    QPolygonF corners;
    float *const xs[] = { x1, x2, x3, x4 }, *const ys[] = { y1, y2, y3, y4 };
    // Corners are read only after success, since the polygon is empty otherwise. Unlike the Bound
    // getters this keeps the turn of the text.
    const HRESULT hr = m_text.isAlive() ? cornersOf(m_text.first(), &corners) : E_FAIL;
    for (int i = 0; i < 4 && SUCCEEDED(hr); ++i) {
        if (!xs[i] || !ys[i])
            return E_INVALIDARG;
        *xs[i] = float(corners[i].x() / TwipsPerPoint);
        *ys[i] = float(corners[i].y() / TwipsPerPoint);
    }
    return hr;
}

MEMBER::Select()
{
    if (!m_text.isAlive())
        return E_FAIL;
    // The order matters: the shape gets the keys, then its visual enters the editing state, and
    // only then is the control asked for its selection.
    if (const HRESULT hr = giveKeysTo(m_text.frame()->hostShape()); FAILED(hr))
        return hr;
    drawing::AbstractTextframeVisual *visual = m_text.frame()->textVisual();
    if (!visual)
        return E_FAIL;
    visual->enterTextEditState();
    auto *control = dynamic_cast<drawing::TextFrameControl *>(m_text.frame()->getLayerControl(visual->getContext()));
    drawing::TextSelection *selection = control ? control->getTextSelection(true) : nullptr;
    if (!selection)
        return E_FAIL;
    const TxBeanGCPRange range = m_text.first().visible();
    // An empty range becomes a caret, as there are no characters to mark.
    selection->setTextSelectionType(range.length ? TxSelCharacters : TxSelCaret);
    const HRESULT hr = selection->setTextRange(range.start, range.end());
    // The editor hears of the move even when setting the range failed; the caller still gets that
    // failure.
    if (auto *edit = dynamic_cast<IKTextEditEx *>(control->getFilterHelper()))
        edit->OnSelectionMoved();
    return hr;
}

// ---- Its parts ----

MEMBER::makePart(const TextTarget &text, TextUnit unit, Range **result)
{
    // The new range gets the parent of this one, so parts are siblings and not children. The type
    // of result picks the overload of CreateTextRange and with it the family.
    return CreateTextRange(this->GetParent(), text, result, unit);
}

// Expects positions of the stream, not of this range, so callers add m_text.start() to offsets
// they found within the text.
MEMBER::part(const TxBeanGCPRange &range, Range **result)
{
    return makePart(TextTarget({ m_text.first().part(range) }), TextUnit::Whole, result);
}

MEMBER::cut(TextUnit unit, int start, int length, Range **result)
{
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    // Each piece is cut on its own and gives one part, so a range over three shapes stays one of
    // three pieces. The result keeps the unit, which makes it countable by what it was cut by.
    std::vector<TextPiece> parts;
    for (const TextPiece &piece : m_text.pieces())
        parts.push_back(piece.part(unitsFrom(piece, unit, start, length)));
    return makePart(TextTarget(std::move(parts)), unit, result);
}

MEMBER::item(int index, Range **result)
{
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    // From here the index counts from 0 and shrinks by the units of each piece passed. With pieces
    // of 3 and 2 units, item 4 starts as 3, becomes 0 after the first piece and finds the first
    // unit of the second. Zero and negative numbers never match and end as E_INVALIDARG.
    --index;
    for (const TextPiece &piece : m_text.pieces()) {
        const int count = unitCount(piece, m_unit);
        if (index >= 0 && index < count)
            return makePart(TextTarget({ piece.part(unitsFrom(piece, m_unit, index + 1, 1)) }), TextUnit::Whole, result);
        index -= count;
    }
    // The only run of an empty text, which get_Count tells of.
    return m_unit == TextUnit::Run && !index && m_text.text().isEmpty() ? makePart(m_text, TextUnit::Whole, result) : E_INVALIDARG;
}

HRESULT KVTextRange2::Item(VARIANT index, Range **result)
{
    const VariantArg argument(index);
    return argument.isNumber() ? item(argument.toLong(), result) : E_INVALIDARG;
}

// The collection base counts from 0 and item() from 1. The local pointer starts as null, so out is
// null whenever item() sets nothing.
MEMBER::makeItem(int index, IKCoreObject **out)
{
    Range *found = nullptr;
    const HRESULT hr = item(index + 1, &found);
    *out = found;
    return hr;
}

MEMBER::TrimText(Range **result)
{
    if (!result || !m_text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    const QString text = m_text.text();
    int length = text.size();
    // A line break counts as a space for isSpace() but ends the trimming, so blanks behind it go
    // while it stays itself. Blanks at the front are kept.
    while (length > 0 && text[length - 1].isSpace() && text[length - 1] != QChar(TxLineBreak))
        --length;
    return part({ m_text.start(), length }, result);
}

MEMBER::Find(BSTR findText, int32_t after, Switch matchCase, Switch wholeWords, Range **result)
{
    if (!result || after < 0)
        return E_INVALIDARG;
    *result = nullptr;
    // Nothing to look for is no match rather than an error, and this is answered before the text
    // is checked for being alive.
    if (!findText)
        return S_FALSE;
    if (!m_text.isAlive())
        return E_FAIL;
    // The switches count as off when not given, and -3 is off whatever wantedState makes of it.
    const TxBeanGCPRange found = findPattern(findableText(m_text.stream(), m_text.first().visible()), bstrToQString(findText), after,
        wantedState(matchCase, false) && matchCase != -3, wantedState(wholeWords, false) && wholeWords != -3);
    // The match is relative to the visible part of the first piece, so its start is added: a match
    // at 4 in a range starting at 10 becomes position 14.
    return found.start < 0 ? S_FALSE : part({ m_text.start() + found.start, found.length }, result);
}

MEMBER::Replace(BSTR findText, BSTR replaceText, int32_t after, Switch matchCase, Switch wholeWords, Range **result)
{
    const HRESULT hr = Find(findText, after, matchCase, wholeWords, result);
    // S_FALSE passes SUCCEEDED while the result is null, so only S_OK may go on to the replacing.
    // One match is replaced per call, and the answered range is the one that was found.
    return hr == S_OK ? (*result)->put_Text(replaceText) : hr;
}

// ---- Editing ----

static const NamedText kTyping { "Typing" };
static const NamedText kInsertSymbol { "Insert Symbol" };
static const NamedText kInsertDate { "Date and Time" };
static const NamedText kCut { "Cut" };
static const NamedText kPaste { "Paste" };
static const NamedText kInsertNumber { "Insert Slide Number" };

// Called after the edit has returned, because only then is the added position filled in. Callers
// that want no range pass null, as PasteSpecial of KVTextRange does, and just get the outcome.
MEMBER::answerNew(HRESULT hr, const TxBeanGCPRange &added, Range **result)
{
    return FAILED(hr) || !result ? hr : part(added, result);
}

MEMBER::put_Text(BSTR value)
{
    return changeTextAs(m_text, kTyping.characters(), [&] { return replaceText(m_text, paragraphsOf(value)); });
}

MEMBER::InsertAfter(BSTR text, Range **result)
{
    TxBeanGCPRange added;
    const HRESULT hr = changeText(
        m_text, this, { ApiName, "InsertAfter", kTyping.text() }, [&] { return insertAfter(m_text, paragraphsOf(text), &added); }, text);
    return answerNew(hr, added, result);
}

MEMBER::InsertBefore(BSTR text, Range **result)
{
    TxBeanGCPRange added;
    const HRESULT hr = changeText(
        m_text, this, { ApiName, "InsertBefore", kTyping.text() }, [&] { return insertBefore(m_text, paragraphsOf(text), &added); }, text);
    return answerNew(hr, added, result);
}

MEMBER::InsertSymbol(BSTR fontName, int32_t charNumber, Switch, Range **result)
{
    TxBeanGCPRange added;
    const HRESULT hr = changeTextAs(m_text, kInsertSymbol.characters(),
        [&] { return insertSymbol(m_text, bstrToQString(fontName), char16_t(charNumber), &added); });
    return answerNew(hr, added, result);
}

HRESULT KVTextRange::InsertDateTime(int32_t format, oldapi::ZavTriState asField, Range **result)
{
    TxBeanGCPRange added;
    const HRESULT hr = changeTextAs(
        m_text, kInsertDate.characters(), [&] { return insertDateTime(m_text, format, asField, &added); });
    return answerNew(hr, added, result);
}

HRESULT KVTextRange::InsertSlideNumber(Range **result)
{
    TxBeanGCPRange added;
    const HRESULT hr =
        changeTextAs(m_text, kInsertNumber.characters(), [&] { return insertSlideNumber(m_text, &added); });
    return answerNew(hr, added, result);
}

MEMBER::ChangeCase(int32_t type)
{
    // LetterCase counts from 1 like the script's numbers, so 3 becomes Upper.
    return changeText(
        m_text, this, { ApiName, "ChangeCase" }, [&] { return changeCase(m_text, LetterCase(type)); }, type);
}

// For edits without arguments that bring in nothing new; the method's name is passed on as spelled
// here.
#define EDIT(Name, edit)                                                                                               \
    MEMBER::Name()                                                                                                     \
    {                                                                                                                  \
        return changeText(m_text, this, { ApiName, #Name }, [&] { return edit(m_text); });                                      \
    }
EDIT(Delete, deleteText)
EDIT(AddPeriods, addPeriods)
EDIT(RemovePeriods, removePeriods)

MEMBER::Copy()
{
    return copyText(m_text);
}

MEMBER::Cut()
{
    // Asked before anything is copied or changed, and kept until the method returns. A refusal
    // leaves both text and clipboard as they were.
    const ClipboardNotice notice(zbase::queryInterface<IKCoreObject>(documentOf(m_text.owner())).get(), zavDocCopyNotify::Cut);
    if (!notice.isAllowed())
        return E_ACCESSDENIED;
    return changeText(m_text, this, { ApiName, "Cut", kCut.text() }, [&] {
        const HRESULT hr = copyText(m_text);
        // Deletes only what has been copied, so a failed copy does not lose the text.
        return SUCCEEDED(hr) ? deleteText(m_text) : hr;
    });
}

MEMBER::pasteAs(const char *method, int32_t dataType, Range **result)
{
    TxBeanGCPRange added;
    const HRESULT hr = changeText(
        m_text, this, { ApiName, method, kPaste.text() }, [&] { return pasteText(m_text, dataType, &added); }, dataType);
    return answerNew(hr, added, result);
}

MEMBER::Paste(Range **result)
{
    return pasteAs("Paste", 0, result);
}

HRESULT KVTextRange2::get_OMaths(int32_t start, int32_t length, oldapi::ZavOMaths **result)
{
    // A start below 1 means the whole range. A text that is gone takes this way too, so that its
    // stream is not asked for a length.
    if (start < 1 || !m_text.isAlive())
        return CreateOMaths(this, m_text, result);
    // Start and length are held within the stream: with 10 characters, start 8 and length 20 give
    // position 7 and length 3, and start 50 gives an empty part at the end. A negative length
    // becomes 0.
    const int end = m_text.stream()->GetLength(), from = std::min(start - 1, end);
    return CreateOMaths(this, TextTarget({ m_text.first().part({ from, qBound(0, length, end - from) }) }), result);
}

// The methods are defined in this source and not in the header, so both families are instantiated
// here, after the last definition. A further family needs its own line.
template class KApiTextRange<VynTextApiTypeTraits>;
template class KApiTextRange<VynTextApiTypeTraits2>;

// ---- Makers ----

template <class Object, class Range>
static HRESULT create(IKCoreObject *parent, const TextTarget &text, Range **out, TextUnit unit)
{
    // The cast back to the class holds only for an object just made as Object, so it waits for
    // success. The unit follows creation because init() does not take it; until then it is Whole.
    const HRESULT hr = createTextObject<Object>(parent, text, out);
    if (SUCCEEDED(hr))
        static_cast<Object *>(*out)->setUnit(unit);
    return hr;
}

HRESULT CreateTextRange(IKCoreObject *parent, const TextTarget &text, vynoldapi::TextRange **out, TextUnit unit)
{
    return create<KVTextRange>(parent, text, out, unit);
}

HRESULT CreateTextRange(IKCoreObject *parent, const TextTarget &text, oldapi::ZavTextRange2 **out, TextUnit unit)
{
    return create<KVTextRange2>(parent, text, out, unit);
}
