/*
 * Lets scripts handle the words of a chart element with the text objects they know from shapes. A
 * frame object gathers the texts of its frames into one target, and the ranges, fonts, paragraph
 * formats and bullets made from it are handed that target or a part of it. The overrides lean on
 * their base classes and step in where a chart differs, as with upright words that are kept as a
 * turn, or an alignment that holds for the whole text.
 */
#include "vyn/automation/charts/chart_texts.h"

#include "core/chart/chart_text_frame.h"
#include "core/layer/change_hints.h"

using namespace oldapi;

constexpr const char *ApiName = "KApiTextFrame";

// ----------------------------------------------------------------------------------------------------------------- frame

static TextTarget textOf(const TextFrames &frames)
{
    std::vector<TextPiece> pieces;
    for (const auto &text : frames.texts())
        pieces.emplace_back(text.get());
    return TextTarget(std::move(pieces));
}

HRESULT KVynChartTextFrame2::get_TextRange(ZavTextRange2 **result)
{
    return createTextObject<KVynChartTextRange2>(this, textOf(frames()), result);
}

constexpr float QuarterTurn = 90;

// Only an answer of horizontal is looked at more closely. An angle of -90 then reads as upward and
// 90 as downward, while any other angle, such as 45, stays horizontal. Other orientations and
// errors of the base class pass through unchanged.
HRESULT KVynChartTextFrame2::get_Orientation(ZavTextOrientation *result)
{
    float angle = 0;
    HRESULT hr = KVTextFrame2::get_Orientation(result);
    if (hr == S_OK && *result == zavTextOrientationHorizontal && SUCCEEDED(hr = get_Angle(&angle)))
        *result = sameFormat(angle, -QuarterTurn) ? zavTextOrientationUpward
            : sameFormat(angle, QuarterTurn)      ? zavTextOrientationDownward
                                                  : zavTextOrientationHorizontal;
    return hr;
}

// Upward becomes horizontal with an angle of -90, downward horizontal with 90. For other values
// the angle is written too, as 0, or an earlier turn would remain and get_Orientation would go on
// reporting it.
HRESULT KVynChartTextFrame2::put_Orientation(ZavTextOrientation value)
{
    const float angle = value == zavTextOrientationUpward ? -QuarterTurn : value == zavTextOrientationDownward ? QuarterTurn : 0;
    return apiCall(
        this, frames().document(), { ApiName, "put_Orientation" },
        [&] {
            // If the orientation is refused, the angle stays untouched.
            const HRESULT hr = KVTextFrame2::put_Orientation(angle ? zavTextOrientationHorizontal : value);
            return FAILED(hr) ? hr : put_Angle(angle);
        },
        value);
}

HRESULT KVynChartTextFrame2::put_AutoSize(ZavAutoSize value)
{
    // Negative values are accepted but change nothing, and they don't reach apiCall.
    if (value < 0)
        return S_OK;
    return apiCall(
        this, frames().document(), { ApiName, "put_AutoSize" },
        [&] {
            // Remains the answer when there is no frame at all. With several frames the last one
            // decides.
            HRESULT hr = E_FAIL;
            for (drawing::AbstractTextFrame *frame : frames().frames()) {
                hr = frame->SetAutoSize(value);
                frame->notifyModelChanged(ChangeHint::Everything);
            }
            return hr;
        },
        value);
}

// A missing chart and a part without a text frame are both answered with E_ACCESSDENIED, and out
// is then left as it was.
HRESULT VynChartShapeTreeApiFactory::CreateChartTextFrame2(IKCoreObject *parent, chart::KCTChartLayer *chart, const chart::PartRef &part, ZavTextFrame2 **out)
{
    if (!out)
        return E_INVALIDARG;
    IKTextFrame *frame = chart ? chart->textFrame(part) : nullptr;
    if (!frame)
        return E_ACCESSDENIED;
    auto *object = zbase::KComObject<KVynChartTextFrame2>::create();
    object->init(parent, TextFrames(&frame, 1));
    *out = object;
    return S_OK;
}

// ----------------------------------------------------------------------------------------------------------------- texts

HRESULT KVynChartTextRange2::get_Font(ZavFont2 **result)
{
    return createTextObject<KVynChartTextFont2>(this, m_text, result);
}

HRESULT KVynChartTextRange2::get_ParagraphFormat(ZavParagraphFormat2 **result)
{
    return createTextObject<KVynChartTextParagraphFormat2>(this, m_text, result);
}

/// Gives back the range in place of what came in.
static HRESULT answerItself(HRESULT hr, KVynChartTextRange2 *range, ZavTextRange2 **result)
{
    // After a failure, or when the caller wants no range, nothing is swapped. Otherwise the range
    // from the base class is released before its pointer is overwritten, and this one gets a
    // reference for the caller.
    if (FAILED(hr) || !result)
        return hr;
    (*result)->Release();
    *result = range;
    range->AddRef();
    return hr;
}

HRESULT KVynChartTextRange2::InsertAfter(BSTR text, Range **result)
{
    const HRESULT hr = KVTextRange2::InsertAfter(text, result);
    // SysStringLen gives 0 for null as well, so null is treated like an empty text.
    return SysStringLen(text) ? answerItself(hr, this, result) : hr;
}

HRESULT KVynChartTextRange2::InsertBefore(BSTR text, Range **result)
{
    const HRESULT hr = KVTextRange2::InsertBefore(text, result);
    return SysStringLen(text) ? answerItself(hr, this, result) : hr;
}

HRESULT KVynChartTextRange2::InsertSymbol(BSTR fontName, int32_t charNumber, Switch unicode, Range **result)
{
    return answerItself(KVTextRange2::InsertSymbol(fontName, charNumber, unicode, result), this, result);
}

// Parts have to be chart ranges again, or the refusals of this class would not hold for them. They
// get the parent of this range, not the range itself.
HRESULT KVynChartTextRange2::makePart(const TextTarget &text, TextUnit unit, Range **result)
{
    const HRESULT hr = createTextObject<KVynChartTextRange2>(GetParent(), text, result);
    if (SUCCEEDED(hr))
        static_cast<KVynChartTextRange2 *>(*result)->setUnit(unit);
    return hr;
}

// The mixed code and the line under words alone are refused first. What then lies outside 0 to 17
// is written as 0, so 18 takes the line away.
HRESULT KVynChartTextFont2::put_UnderlineStyle(int32_t value)
{
    constexpr int OnlyWords = 1, Last = 17;
    return value == MixedCode || value == OnlyWords ? E_INVALIDARG : KVFont2::put_UnderlineStyle(value < 0 || value > Last ? 0 : value);
}

HRESULT KVynChartTextParagraphFormat2::put_Alignment(int32_t value)
{
    zbase::tv_stdptr<IKTextRange> all;
    if (!m_text.isAlive() || FAILED(m_text.frame()->GetTextRange(all.put())))
        return E_FAIL;
    // The base class aligns whatever m_text names, so the whole text of the frame stands in for
    // the part during the call. The part is put back whether or not the call succeeds, since this
    // object is used further.
    const TextTarget part = std::exchange(m_text, TextTarget(all.get()));
    // Unknown alignments become left instead of an error.
    const HRESULT hr = KVParagraphFormat2::put_Alignment(value >= TxAlignLeft && value <= TxAlignDistribute ? value : int(TxAlignLeft));
    m_text = part;
    return hr;
}

HRESULT KVynChartTextParagraphFormat2::get_Bullet(ZavBulletFormat2 **result)
{
    return createTextObject<KVynChartTextBulletFormat2>(this, m_text, result);
}
