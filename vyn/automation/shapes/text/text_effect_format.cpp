/*
 * Lets scripts read and change the text of several shapes as if it were one decorative text. Font
 * formats are read run by run and folded into one answer, with a mixed value or an error where
 * runs differ. Changes go through apiCall over the frames that makeFrames gives, so that shapes
 * still without text take part, and they stop at the first failure. Everything rests on m_frames,
 * which init has to fill before another member is called, as createTextEffectFormat does.
 */
#include "vyn/automation/shapes/text/text_effect_format.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_types.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_range.h"
#include "core/text/text_target.h"
#include "core/text/word_art.h"
#include "vyn/automation/shapes/text/text_frame_objects.h"

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

/// Left, centred, right, and three ways to fill the line, by the numbers of scripts from 1.
constexpr int kAlignments[] = { TxAlignLeft, TxAlignCenter, TxAlignRight, TxAlignJustify, TxAlignDistribute,
    TxAlignThaiDistribute };

void KVynTextEffectFormat::init(IKCoreObject *parent, TextFrames frames)
{
    m_frames = std::move(frames);
    _Create(parent ? parent->GetApplication() : nullptr, parent);
}

// Folds one format over the runs of the texts. The first run sets the common value, and a run that
// differs answers S_FALSE, which also ends the loop over the texts. Bold, bold, plain thus gives
// the mixed value. A null result is E_INVALIDARG, no texts are E_FAIL, and a failed read leaves
// the result untouched.
template <class T, class Get>
HRESULT KVynTextEffectFormat::ofRuns(T *result, Get &&get)
{
    const auto texts = m_frames.texts();
    if (!result || texts.empty())
        return result ? E_FAIL : E_INVALIDARG;
    T common {};
    bool first = true;
    HRESULT hr = S_OK;
    for (size_t i = 0; i < texts.size() && hr == S_OK; ++i) {
        hr = TextTarget(texts[i].get()).readRuns([&](IKTextFont *font, const TextPiece &) {
            const T own = get(font);
            const bool same = first || sameFormat(own, common);
            common = first ? own : common;
            first = false;
            return same ? S_OK : S_FALSE;
        });
    }
    if (FAILED(hr))
        return hr;
    // Strings have no mixed value here, so runs that differ give E_FAIL, although the result then
    // holds the value of the first run.
    if constexpr (std::is_same_v<T, QString>) {
        *result = common;
        return hr == S_OK ? S_OK : E_FAIL;
    } else {
        *result = hr == S_OK ? common : mixedValue<T>();
        // Floating-point members pass on S_FALSE beside the mixed value; the others report S_OK
        // and let the value speak.
        return std::is_floating_point_v<T> ? hr : S_OK;
    }
}

/// Letters that come later take the formats of an empty text.
static std::vector<tv_stdptr<IKTextRange>> madeTexts(TextFrames &frames)
{
    // Streams come first, so that texts() is asked only once empty frames have theirs.
    for (AbstractTextFrame *frame : frames.makeFrames())
        frame->ensureTextStream();
    return frames.texts();
}

// Runs the change on the runs of each text inside one apiCall. It answers S_FALSE when there are
// no texts. After a failure the later texts are left alone, while the earlier ones have been
// changed already.
template <class Change, class... Arguments>
HRESULT KVynTextEffectFormat::changeRuns(const char *method, Change &&change, const Arguments &...arguments)
{
    return apiCall(
        this, m_frames.document(), { "KTextEffectFormatBase", method },
        [&] {
            HRESULT hr = S_FALSE;
            for (const auto &text : madeTexts(m_frames)) {
                hr = TextTarget(text.get()).changeRuns([&](IKTextFont *font, const TextPiece &) { return change(font); });
                if (FAILED(hr))
                    return hr;
            }
            return hr;
        },
        arguments...);
}

// For changes to a whole frame or its shape. Having no frames is E_FAIL here, unlike in
// changeRuns. The cast is unchecked, so the parent of every frame must be an AbstractShape;
// createTextEffectFormat builds its frames from a list of shapes.
template <class Change, class... Arguments>
HRESULT KVynTextEffectFormat::changeShapes(const char *method, Change &&change, const Arguments &...arguments)
{
    return apiCall(
        this, m_frames.document(), { "KTextEffectFormatBase", method },
        [&] {
            HRESULT hr = E_FAIL;
            for (AbstractTextFrame *frame : m_frames.makeFrames()) {
                hr = change(static_cast<AbstractShape *>(frame->getParent()), frame);
                if (FAILED(hr))
                    return hr;
                frame->notifyModelChanged(ChangeHint::Everything);
            }
            return hr;
        },
        arguments...);
}

// ---- Letters ----

#define SWITCH(Name, Member)                                                                                           \
    HRESULT KVynTextEffectFormat::get_##Name(ZavTriState *result)                                                      \
    {                                                                                                                  \
        return ofRuns(result, [](IKTextFont *font) {                                                                   \
            int on = 0;                                                                                                \
            font->Get##Member(&on);                                                                                    \
            return triState(on);                                                                                       \
        });                                                                                                            \
    }                                                                                                                  \
    HRESULT KVynTextEffectFormat::put_##Name(ZavTriState value)                                                        \
    {                                                                                                                  \
        ZavTriState now = zavFalse;                                                                                    \
        get_##Name(&now);                                                                                              \
        const bool on = wantedState(value, now == zavTrue);                                                            \
        return changeRuns("put_" #Name, [=](IKTextFont *font) { return font->Set##Member(on); }, value);               \
    }
// The setters read the present state first, because wantedState needs it besides the value. Only
// zavTrue counts as on: for runs of which some are bold and some not, the state passed is false.
// It is false, too, when the read fails, since ofRuns then leaves `now` as it was.
SWITCH(FontBold, Bold)
SWITCH(FontItalic, Italic)
SWITCH(NormalizedHeight, EqualizeCharHeight)

HRESULT KVynTextEffectFormat::get_FontName(BSTR *result)
{
    if (!result)
        return E_INVALIDARG;
    QString name;
    const HRESULT hr = ofRuns(&name, [](IKTextFont *font) {
        // The font hands over a string that has to be freed here, after the copy is made.
        BSTR own = nullptr;
        font->GetName(&own, IKTextFont::Latin);
        const QString text = bstrToQString(own);
        SysFreeString(own);
        return text;
    });
    *result = hr == S_OK ? bstrFrom(name) : nullptr;
    return hr;
}

// Null and empty names are both refused, as SysStringLen gives 0 for either. The name goes to the
// Asian and the Latin letters; the Latin call gives the result, and get_FontName reads the Latin
// name alone.
HRESULT KVynTextEffectFormat::put_FontName(BSTR value)
{
    if (!SysStringLen(value))
        return E_INVALIDARG;
    const auto change = [=](IKTextFont *font) {
        font->SetName(value, IKTextFont::Asian);
        return font->SetName(value, IKTextFont::Latin);
    };
    return changeRuns("put_FontName", change, value);
}

HRESULT KVynTextEffectFormat::get_FontSize(float *result)
{
    return ofRuns(result, [](IKTextFont *font) {
        int twips = 0;
        font->GetSize(&twips);
        return twips / TwipsPerPoint;
    });
}

HRESULT KVynTextEffectFormat::put_FontSize(float value)
{
    constexpr float Most = 4000;
    // Written as a negated range so that NaN, which fails any comparison, is refused as well.
    // Sizes are stored as whole twips: 10.5 points become 210.
    if (!(value >= 1 && value <= Most))
        return E_INVALIDARG;
    return changeRuns(
        "put_FontSize", [=](IKTextFont *font) { return font->SetSize(qRound(value * TwipsPerPoint)); }, value);
}

HRESULT KVynTextEffectFormat::get_KernedPairs(ZavTriState *result)
{
    // The font keeps the size from which kerning starts, not a switch, so whatever lies above 0
    // reads as on.
    return ofRuns(result, [](IKTextFont *font) {
        float from = 0;
        font->GetKerning(&from);
        return triState(from > 0);
    });
}

HRESULT KVynTextEffectFormat::put_KernedPairs(ZavTriState value)
{
    // From which size on; one that every text has.
    const float from = wantedState(value, false) ? 1 : 0;
    return changeRuns("put_KernedPairs", [=](IKTextFont *font) { return font->SetKerning(from); }, value);
}

/// So much spacing, in 1/100 points, makes a tracking of 2, and four times as much takes one away.
constexpr float SpacingOfOne = 787, SpacingOfNone = 4 * SpacingOfOne;

// The scale has a bend at 1, which stands for no extra spacing. A spacing of 787 gives 2, while
// -787 gives 1 - 787 / 3148 = 0.75.
HRESULT KVynTextEffectFormat::get_Tracking(float *result)
{
    return ofRuns(result, [](IKTextFont *font) {
        float spacing = 0;
        font->GetSpacing(&spacing);
        return 1 + spacing / (spacing < 0 ? SpacingOfNone : SpacingOfOne);
    });
}

HRESULT KVynTextEffectFormat::put_Tracking(float value)
{
    constexpr float Most = 5;
    if (!(value >= 0 && value <= Most))
        return E_INVALIDARG;
    // The reverse of get_Tracking, so both must use the same two constants. 1.5 becomes 393.5 and
    // 0.5 becomes -1574; the limits 0 and 5 become -3148 and 3148.
    const float spacing = (value - 1) * (value < 1 ? SpacingOfNone : SpacingOfOne);
    return changeRuns("put_Tracking", [=](IKTextFont *font) { return font->SetSpacing(spacing); }, value);
}

// ---- The whole text ----

HRESULT KVynTextEffectFormat::get_Alignment(ZavTextEffectAlignment *result)
{
    const auto texts = m_frames.texts();
    if (!result || texts.empty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = zavTextEffectAlignmentMixed;
    // No paragraph format was seen yet; alignments are compared from the second text on. When two
    // differ, the mixed value written above stays as the answer, with S_OK.
    int common = -1;
    for (const auto &text : texts) {
        tv_stdptr<IKTextPara> format;
        int own = 0;
        HRESULT hr = text->GetTextPara(format.put(), 0);
        hr = FAILED(hr) ? hr : format->GetAlignment(&own);
        if (FAILED(hr))
            return hr;
        if (common >= 0 && own != common)
            return S_OK;
        common = own;
    }
    // The place in the table plus 1 is the number for scripts: TxAlignRight is third and gives 3.
    // An alignment that is not in the table is answered as mixed.
    const int *found = std::find(std::begin(kAlignments), std::end(kAlignments), common);
    if (found != std::end(kAlignments))
        *result = ZavTextEffectAlignment(found - kAlignments + 1);
    return S_OK;
}

HRESULT KVynTextEffectFormat::put_Alignment(ZavTextEffectAlignment value)
{
    if (value == zavTextEffectAlignmentMixed)
        return S_OK;
    // Keeps value - 1 inside the table: 1 to 6 become the places 0 to 5.
    if (value < 1 || value > int(std::size(kAlignments)))
        return E_FAIL;
    return apiCall(
        this, m_frames.document(), { "KTextEffectFormatBase", "put_Alignment" },
        [&] {
            HRESULT hr = S_FALSE;
            for (const auto &text : madeTexts(m_frames)) {
                tv_stdptr<IKTextPara> format;
                hr = text->GetTextPara(format.put(), 0);
                hr = FAILED(hr) ? hr : format->SetAlignment(kAlignments[value - 1]);
                // The alignment is changed in the format that was just read, and this call hands
                // that format back to the text.
                hr = FAILED(hr) ? hr : text->SetTextPara(format.get(), 0, 0);
                if (FAILED(hr))
                    return hr;
            }
            return hr;
        },
        value);
}

HRESULT KVynTextEffectFormat::get_Text(BSTR *result)
{
    const auto texts = m_frames.texts();
    if (!result || !m_frames.document())
        return result ? E_FAIL : E_INVALIDARG;
    // Stays empty if no shape has a text yet, which is a success as long as there is a document.
    QString common;
    for (size_t i = 0; i < texts.size(); ++i) {
        int length = 0;
        // The first call, without a buffer, only asks for the length; the second one fills a
        // string of that size.
        texts[i]->GetText(nullptr, length);
        QString own(length, QChar());
        texts[i]->GetText(reinterpret_cast<WCHAR *>(own.data()), length);
        if (i && own != common)
            return E_FAIL;
        common = own;
    }
    *result = bstrFrom(common);
    return S_OK;
}

HRESULT KVynTextEffectFormat::put_Text(BSTR value)
{
    return changeShapes(
        "put_Text",
        [=](AbstractShape *, AbstractTextFrame *frame) {
            tv_stdptr<IKTextRange> text;
            // Has to come before GetTextRange, so that an empty shape has a text to give a range
            // of. A null value is inserted with length 0.
            frame->ensureTextStream();
            const HRESULT hr = frame->GetTextRange(text.put());
            return FAILED(hr) ? hr : text->InsertText(value, int(SysStringLen(value)), nullptr);
        },
        value);
}

HRESULT KVynTextEffectFormat::isVertical(bool *result)
{
    // The first frame speaks for all of them, and any direction but horizontal counts as vertical.
    const QList<AbstractTextFrame *> frames = m_frames.frames();
    if (frames.isEmpty())
        return E_FAIL;
    *result = frames.first()->verticalType() != TextVerticalType::Horizontal;
    return S_OK;
}

HRESULT KVynTextEffectFormat::get_RotatedChars(ZavTriState *result)
{
    bool vertical = false;
    const HRESULT hr = result ? isVertical(&vertical) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *result = triState(vertical);
    return hr;
}

HRESULT KVynTextEffectFormat::put_RotatedChars(ZavTriState value)
{
    bool now = false;
    // A failure is ignored and leaves `now` false. Switching on always sets Stacked, even for text
    // that was vertical in another way.
    isVertical(&now);
    const auto type = wantedState(value, now) ? TextVerticalType::Stacked : TextVerticalType::Horizontal;
    return changeShapes(
        "put_RotatedChars",
        [=](AbstractShape *, AbstractTextFrame *frame) { return frame->setVerticalType(type), S_OK; }, value);
}

HRESULT KVynTextEffectFormat::ToggleVerticalText()
{
    constexpr int CurvedWarps[] = { TextArchDown, TextArchUp, TextButton, TextCircle };
    // Each frame toggles from its own state, so frames that differ swap. Horizontal text becomes
    // VerticalFarEast and that becomes horizontal again. Other directions go back to horizontal
    // only on the curved warps listed above; elsewhere they stay and count as success.
    return changeShapes("ToggleVerticalText", [&](AbstractShape *, AbstractTextFrame *frame) {
        int now = 0;
        frame->GetOrientation(&now);
        const bool isCurved = std::find(std::begin(CurvedWarps), std::end(CurvedWarps), frame->textShapeType()) != std::end(CurvedWarps);
        if (now == zavTextOrientationHorizontal)
            return setTextOrientation(frame, zavTextOrientationVerticalFarEast);
        return now == zavTextOrientationVerticalFarEast || isCurved ? setTextOrientation(frame, zavTextOrientationHorizontal) : S_OK;
    });
}

// ---- Ready-made forms and looks ----

constexpr int FormCount = OldWordArtLast - OldWordArtFirst + 1;

/// Scripts number the bent texts as old files do, but for two pairs.
static PresetShapeType formOf(int number)
{
    // The pairs 19, 20 and 39, 40 change places: 19 gives 39, and 39 gives 19. Other numbers below
    // 39 keep theirs, and 1 is OldWordArtFirst.
    constexpr int Early = 19, Late = 39, Moved = 20;
    const int place = number == Early || number == Early + 1 ? number + Moved
        : number >= Late                                     ? number - Moved
                                                             : number;
    return presetOfOldType(OldWordArtFirst + place - 1);
}

HRESULT KVynTextEffectFormat::get_PresetShape(ZavPresetTextEffectShape *result)
{
    const QList<AbstractTextFrame *> frames = m_frames.frames();
    if (!result || frames.isEmpty())
        return result ? E_FAIL : E_INVALIDARG;
    *result = zavTextEffectShapeMixed;
    const PresetShapeType form = frames.first()->textShapeType();
    const bool isCommon = std::all_of(
        frames.begin(), frames.end(), [=](const AbstractTextFrame *frame) { return frame->textShapeType() == form; });
    // Searches with formOf instead of keeping a reverse table, so the two directions can't drift
    // apart. Frames that differ skip the search and answer mixed with S_OK; a common form without
    // a number is E_FAIL.
    for (int number = 1; isCommon && number <= FormCount; ++number) {
        if (formOf(number) == form) {
            *result = ZavPresetTextEffectShape(number);
            return S_OK;
        }
    }
    return isCommon ? E_FAIL : S_OK;
}

HRESULT KVynTextEffectFormat::put_PresetShape(ZavPresetTextEffectShape value)
{
    if (value < 1 || value > FormCount)
        return E_INVALIDARG;
    return changeShapes(
        "put_PresetShape",
        [=](AbstractShape *, AbstractTextFrame *frame) { return frame->setPresetTextGeometry(formOf(value)), S_OK; },
        value);
}

HRESULT KVynTextEffectFormat::get_PresetTextEffect(ZavPresetTextEffect *result)
{
    if (!result)
        return E_INVALIDARG;
    *result = zavTextEffectMixed;
    return S_FALSE;
}

HRESULT KVynTextEffectFormat::put_PresetTextEffect(ZavPresetTextEffect value)
{
    // One builder serves all the shapes, and the pointer lets go of it when the method returns.
    const auto builder = zbase::adoptPtr(zbase::KComObject<KTextEffectBuild>::create());
    return changeShapes(
        "put_PresetTextEffect",
        [&](AbstractShape *shape, AbstractTextFrame *frame) {
            frame->ensureTextStream();
            return builder->ChangeTextEffectType(shape, value);
        },
        value);
}

HRESULT createTextEffectFormat(IKCoreObject *parent, IKShapeRange *range, ZavTextEffectFormat **out)
{
    QList<AbstractShape *> shapes;
    if (!out)
        return E_INVALIDARG;
    _gatherShapes(range, GatherLeaves, shapes);
    TextFrames frames(shapes);
    if (!frames.document())
        return E_FAIL;
    // The reference from create() passes to the caller, so none is added here.
    auto *object = zbase::KComObject<KVynTextEffectFormat>::create();
    object->init(parent, std::move(frames));
    *out = object;
    return S_OK;
}
