/*
 * Gives scripts the text frames of one or more shapes as a single object, for two interfaces that
 * share the template KApiTextFrame. Reads go through common, which compares a value over the
 * frames and answers a mixed one where they differ. Changes go through changeEach, which asks for
 * missing frames, applies the change, notifies the model and fits the text again. For ranges,
 * rulers, equations and word art, textOf turns the frames into a text target. The makers at the
 * end call init before they hand an object out, as the members depend on its frames.
 */
#include "vyn/automation/shapes/text/text_frame_objects.h"

#include "core/drawing/geometry_2d.h"
#include "core/layer/change_hints.h"
#include "core/runtime/log.h"
#include "core/runtime/texts.h"
#include "core/text/text_frame.h"
#include "core/text/text_range.h"
#include "core/text/word_art.h"
#include "vyn/api/framework/tri_state.h"
#include "vyn/automation/maths/equation_objects.h"
#include "vyn/automation/shapes/formats/three_d_format.h"
#include "vyn/automation/shapes/shape_actions.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/automation/text/fonts.h"
#include "vyn/automation/text/tab_stops.h"
#include "vyn/automation/text/text_editing.h"
#include "vyn/automation/text/text_range.h"
#include "vyn/model/text/table_cell_text.h"

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

constexpr const char *ApiName = "KApiTextFrame";
// The order is part of the interface: a path's place here is its ZavPathFormat number, both when
// read and when set. TextNoShape must stay first, because orientationOf skips the first entry to
// find the real paths.
constexpr PresetShapeType TextPaths[]{TextNoShape, TextArchUp, TextArchDown, TextCircle, TextButton};

template <class I> void KApiTextFrame<I>::init(IKCoreObject *parent, TextFrames frames)
{
    m_frames = std::move(frames);
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
}

/// What shapes have whose text nobody wrote yet.
static AbstractTextFrame &freshFrame()
{
    // One frame shared by all callers, so it may only be read. A change to it would show up as the
    // default of every shape without text.
    static TextFrame frame;
    return frame;
}

// Answers the value of the first frame if the others agree with it. With a document but no frames
// the value comes from freshFrame, so reading doesn't have to make any. Left margins of 7.2 and
// 3.6 points give the mixed value and S_FALSE; types that aren't floating-point give S_OK with
// theirs.
template <class I> template <class T, class Get> HRESULT KApiTextFrame<I>::common(T *result, Get &&get) const
{
    if (!result || !m_frames.document())
        return result ? E_FAIL : E_INVALIDARG;
    const QList<AbstractTextFrame *> all = m_frames.frames();
    *result = T(get(all.isEmpty() ? &freshFrame() : all.first()));
    for (AbstractTextFrame *frame : all) {
        if (!sameFormat(*result, T(get(frame)))) {
            *result = mixedValue<T>();
            return std::is_floating_point_v<T> ? S_FALSE : S_OK;
        }
    }
    return S_OK;
}

static const NamedText kFormat { "Format Object" };
static const NamedText kClear { "Clear" };

// Applies the change to one frame after another inside one apiCall. The first failure ends the
// loop, and frames before it have been changed and notified by then. Without frames the answer is
// S_OK.
template <class I>
template <class Change, class... Arguments>
HRESULT KApiTextFrame<I>::changeEach(const char *method, Change &&change, const Arguments &...arguments)
{
    return apiCall(
        this, m_frames.document(), { ApiName, method, kFormat.text() },
        [&] {
            HRESULT hr = S_OK;
            for (AbstractTextFrame *frame : m_frames.makeFrames()) {
                hr = change(frame);
                if (FAILED(hr))
                    return hr;
                frame->notifyModelChanged(ChangeHint::Everything);
                // Comes after the change and its notice, so that the fit is worked out from the
                // new state. Frames without a visual are passed over.
                if (frame->autoFit() != TextAutoFit::None) {
                    if (AbstractTextframeVisual *visual = frame->textVisual())
                        visual->autoFit(0);
                }
            }
            return hr;
        },
        arguments...);
}

#define MEMBER template <class I> HRESULT KApiTextFrame<I>

#define MARGIN(Side)                                                                                                   \
    MEMBER::get_Margin##Side(float *result)                                                                            \
    {                                                                                                                  \
        return common(result, [](AbstractTextFrame *frame) { return frame->textInset##Side() / EmuPerPoint; });        \
    }                                                                                                                  \
    MEMBER::put_Margin##Side(float value)                                                                              \
    {                                                                                                                  \
        constexpr float Most = 100000;                                                                                 \
        if (!(std::abs(value) < Most)) /* what frames that differ answer changes nothing */                            \
            return std::abs(value - mixedValue<float>()) <= 1 ? S_OK : E_INVALIDARG;                                   \
        const auto set = [=](AbstractTextFrame *frame) {                                                               \
            frame->setTextInset##Side(qRound(value * EmuPerPoint));                                                    \
            return frame->SetTextBoxPad({ -1, -1, -1, -1 }); /* a cell that became too narrow grows */                 \
        };                                                                                                             \
        return changeEach("put_Margin" #Side, set, value);                                                             \
    }
// A value within 1 of the mixed one is accepted and ignored, so a script can write back what it
// read. Other values must lie between -100000 and 100000 points, which keeps the product with
// 12700 EMU per point within an int; 7.2 points become 91440. NaN fails both tests and is refused.
MARGIN(Left)
MARGIN(Top)
MARGIN(Right)
MARGIN(Bottom)

/// Members that frames answer by the same numbers. Smaller ones than the least, such as that of frames that differ, change
/// nothing.
#define NUMBER(Type, Name, Getter, Setter, Least)                                                                             \
    MEMBER::get_##Name(Type *result)                                                                                   \
    {                                                                                                                  \
        return common(result, [](AbstractTextFrame *frame) { return Type(Getter(frame)); });                           \
    }                                                                                                                  \
    MEMBER::put_##Name(Type value)                                                                                     \
    {                                                                                                                  \
        return value < Least ? S_OK : changeEach(                                                                      \
            "put_" #Name, [=](AbstractTextFrame *frame) { return Setter(frame, value); }, value);                      \
    }

template <HRESULT (AbstractTextFrame::*Get)(int *) const> static int numberOf(AbstractTextFrame *frame)
{
    // The getter's result isn't looked at, so one that fails without writing reads as 0.
    int value = 0;
    (frame->*Get)(&value);
    return value;
}

/// Text that was turned before it was bent reads as bent letter by letter.
static int orientationOf(AbstractTextFrame *frame)
{
    constexpr int LetterByLetter = 7;
    const int own = numberOf<&AbstractTextFrame::GetOrientation>(frame);
    // Starts at the second entry, as TextNoShape is no path. Horizontal text on a path keeps its
    // own number, and so does turned text that isn't on one.
    const bool isOnPath = std::count(std::begin(TextPaths) + 1, std::end(TextPaths), frame->textShapeType()) != 0;
    return own != zavTextOrientationHorizontal && isOnPath ? LetterByLetter : own;
}

HRESULT setTextOrientation(AbstractTextFrame *frame, int orientation)
{
    // Setting the same direction again must do nothing, or bent text would turn its shape by
    // another 90 degrees each time.
    int before = 0;
    frame->GetOrientation(&before);
    if (orientation == before)
        return S_OK;
    // Equations can't stand letter below letter.
    if (orientation >= zavTextOrientationHorizontalRotatedFarEast && frame->isMath())
        return S_OK;
    // Null for text in table cells, where only the direction of the text is set.
    auto *shape = dynamic_cast<AbstractShape *>(frame->getParent());
    const HRESULT hr = frame->SetOrientation(orientation);
    if (FAILED(hr) || !shape || frame->textShapeType() == TextNoShape)
        return hr;
    // Bent text keeps its form: the shape turns instead.
    if (before == zavTextOrientationHorizontal) {
        // Only steps from or to horizontal turn the shape. One at 30 degrees goes to 120 when its
        // text becomes vertical and back to 30 when it becomes horizontal; a change between two
        // vertical directions leaves the rotation alone.
        frame->SetWrapText(0);
        return setRotation(shape, rotationOf(shape) + 90);
    }
    return orientation == zavTextOrientationHorizontal ? setRotation(shape, rotationOf(shape) - 90) : hr;
}

// A function of its own because NUMBER calls its setter with the frame as first argument.
static HRESULT setHorizontalAnchor(AbstractTextFrame *frame, int anchor)
{
    return frame->SetHorizontalAnchor(anchor);
}

static HRESULT setVerticalAnchor(AbstractTextFrame *frame, int anchor)
{
    return frame->SetVerticalAnchor(anchor);
}

static HRESULT setAutoSize(AbstractTextFrame *frame, int mode)
{
    if (!dynamic_cast<AbstractShape *>(frame->getParent()))
        return E_INVALIDARG; // Rows of tables fit their text anyway.
    // Only shrinking text to its shape needs the font scale and the reduced line spacing. Left in
    // place, they would keep the letters small in the other modes.
    if (mode != zavAutoSizeTextToFitShape) {
        frame->resetFontScale();
        frame->resetLineSpaceReduction();
    }
    return frame->SetAutoSize(mode);
}

// The last argument is the least number that changes something. AutoSize accepts 0 as a setting,
// while 0 is passed over in silence for the other three.
NUMBER(ZavTextOrientation, Orientation, orientationOf, setTextOrientation, 1)
NUMBER(ZavHorizontalAnchor, HorizontalAnchor, numberOf<&AbstractTextFrame::GetHorizontalAnchor>, setHorizontalAnchor, 1)
NUMBER(ZavVerticalAnchor, VerticalAnchor, numberOf<&AbstractTextFrame::GetVerticalAnchor>, setVerticalAnchor, 1)
NUMBER(ZavAutoSize, AutoSize, numberOf<&AbstractTextFrame::GetAutoSize>, setAutoSize, 0)

MEMBER::get_WordWrap(ZavTriState *result)
{
    return common(result, [](AbstractTextFrame *frame) { return triState(frame->textWrap() != TextWrapEnum::None); });
}

MEMBER::put_WordWrap(ZavTriState value)
{
    if (value == zavTriStateMixed)
        return S_OK;
    const bool wraps = isOn(value), isSingle = m_frames.count() == 1;
    return changeEach(
        "put_WordWrap",
        [=](AbstractTextFrame *frame) {
            const HRESULT hr = frame->SetWrapText(wraps);
            // Only a lone frame that has text and stops wrapping goes on to alignAsFirst. In other
            // cases the result of SetWrapText stands.
            return SUCCEEDED(hr) && !wraps && isSingle && frame->HasText() ? alignAsFirst(frame) : hr;
        },
        value);
}

MEMBER::get_HasText(ZavTriState *result)
{
    return common(result, [](AbstractTextFrame *frame) { return triState(frame->HasText()); });
}

MEMBER::DeleteText()
{
    return apiCall(this, m_frames.document(), { ApiName, "DeleteText", kClear.text() }, [&] {
        // Asks for the existing frames and makes none, as there is nothing to delete in a shape
        // without one.
        for (AbstractTextFrame *frame : m_frames.frames()) {
            tv_stdptr<IKTextRange> text;
            // S_FALSE marks a frame without text: it skips the deletion, where `text` would be
            // null, but is no failure, so the loop goes on.
            HRESULT hr = frame->HasText() ? frame->GetTextRange(text.put()) : S_FALSE;
            hr = hr == S_OK ? text->DeleteText(0) : hr;
            if (FAILED(hr))
                return hr;
            if (AbstractTextframeVisual *visual = frame->textVisual())
                visual->autoFit(0);
        }
        return S_OK;
    });
}

// The members are defined in this file, so both forms have to be instantiated here for other files
// to link with them. A further interface needs a line of its own.
template class KApiTextFrame<vynoldapi::TextFrame>;
template class KApiTextFrame<vynoldapi::TextFrame2>;

// ---- Objects of the text itself ----

/// Empty shapes get their text now, so that something can be written into it.
static TextTarget textOf(const TextFrames &frames)
{
    // Frames and streams are made before texts() is asked, so that the target includes shapes that
    // were empty. Even getters that call this, such as get_TextRange, can therefore add a text to
    // a shape.
    std::vector<TextPiece> pieces;
    for (AbstractTextFrame *frame : frames.makeFrames())
        frame->ensureTextStream();
    for (const auto &text : frames.texts())
        pieces.emplace_back(text.get());
    return TextTarget(std::move(pieces));
}

HRESULT KVTextFrame::get_TextRange(vynoldapi::TextRange **result)
{
    return CreateTextRange(this, textOf(frames()), result);
}

HRESULT KVTextFrame::get_Ruler(vynoldapi::Ruler **result)
{
    // Checked before textOf, so that a refused call makes no text.
    if (frames().count() > 1)
        return E_INVALIDARG;
    return createTextObject<KVRuler>(this, textOf(frames()), result);
}

HRESULT KVTextFrame::get_HasMath(ZavTriState *result)
{
    return common(result, [](AbstractTextFrame *frame) { return triState(frame->isMath()); });
}

HRESULT KVTextFrame2::get_TextRange(ZavTextRange2 **result)
{
    return CreateTextRange(this, textOf(frames()), result);
}

/// Counted from 0, as the text itself counts, and only in the first text.
HRESULT KVTextFrame2::GetTextRangeAt(int32_t start, int32_t length, ZavTextRange2 **result)
{
    const TextTarget text = textOf(frames());
    if (!result || !text.isAlive())
        return result ? E_FAIL : E_INVALIDARG;
    const TxBeanGCPRange all = text.first().visible();
    // A start right at the end is allowed and gives an empty range; one beyond it fails.
    if (start < 0 || length < 0 || start > all.length)
        return E_FAIL;
    // The length is cut at the end of the text: of 10 letters, start 8 and length 5 give the last
    // 2. Comparing with what is left, instead of adding start and length, can't overflow.
    const TxBeanGCPRange wanted { all.start + start, std::min(length, all.length - start) };
    return CreateTextRange(this, TextTarget({ text.first().part(wanted) }), result, TextUnit::Paragraph);
}

HRESULT KVTextFrame2::get_OMaths(ZavOMaths **result)
{
    return CreateOMaths(this, textOf(frames()), result);
}

HRESULT KVTextFrame2::get_Ruler(IKCoreObject **result)
{
    // The maker needs a pointer of the ruler's own type. The caller's pointer is written only on
    // success, and a null one or several frames are E_INVALIDARG before any text is made.
    vynoldapi::Ruler *ruler = nullptr;
    const HRESULT hr = result && frames().count() < 2 ? createTextObject<KVRuler>(this, textOf(frames()), &ruler) : E_INVALIDARG;
    if (SUCCEEDED(hr))
        *result = ruler;
    return hr;
}

HRESULT KVTextFrame2::get_ThreeD(ZavThreeDFormat **result)
{
    // Texts of cells have an object, too: it says that there is no depth.
    return createFormat<KVynThreeDFormat>(this, formatTargetOfTextBodies(rangeOf(frames().shapes()).get()), result);
}

// ---- Decorative text ----

HRESULT KVTextFrame2::get_WarpFormat(ZavWarpFormat *result)
{
    return common(result, [](AbstractTextFrame *frame) { return presetTextWarpToWarpFormat(frame->textShapeType()); });
}

HRESULT KVTextFrame2::put_WarpFormat(ZavWarpFormat value)
{
    return changeEach(
        "put_WarpFormat",
        [=](AbstractTextFrame *frame) {
            auto *shape = dynamic_cast<AbstractShape *>(frame->getParent());
            if (!shape)
                return E_INVALIDARG;
            const PresetShapeType warp = warpFormatToPresetTextWarp(value);
            // Has to be read before the geometry changes below, as the comparison with the new
            // warp decides whether the shape turns.
            const bool wasBent = frame->textShapeType() != TextNoShape, isBent = warp != TextNoShape;
            // Here the mixed value is no request to leave things alone: it resets the warp.
            if (value == zavWarpFormatMixed)
                frame->resetTxWarpGeometry();
            else
                frame->setPresetTextGeometry(warp);
            if (frame->verticalType() == TextVerticalType::Horizontal || wasBent == isBent)
                return S_OK;
            // Bent text runs along its shape: turned text turns the shape, which keeps its place on the page.
            if (isBent)
                frame->setTextWrap(TextWrapEnum::None);
            // Width and height swap around the same centre: 200 by 100 becomes 100 by 200, which
            // covers the old area once the shape has turned by 90 degrees. Unbending swaps them
            // again and turns the shape back.
            const QRectF before = pageRectOf(shape);
            QRectF turned(QPointF(), before.size().transposed());
            turned.moveCenter(before.center());
            setPageRect(shape, turned);
            return setRotation(shape, rotationOf(shape) + (isBent ? 90 : -90));
        },
        value);
}

HRESULT KVTextFrame2::get_WordArtformat(int32_t *result)
{
    return wordArtOf(textOf(frames()), result);
}

HRESULT KVTextFrame2::put_WordArtformat(int32_t value)
{
    return apiCall(
        this, frames().document(), { ApiName, "put_WordArtformat" }, [&] { return setWordArt(textOf(frames()), value); },
        value);
}

/// Text in cells turns with its table.
static bool isInCell(const TextFrames &frames)
{
    // The first frame decides for all. Without frames value(0) is null, and so is the cast, which
    // counts as not in a cell.
    return dynamic_cast<const VynObjTableTextFrame *>(frames.frames().value(0));
}

HRESULT KVTextFrame2::get_NoTextRotation(ZavTriState *result)
{
    return isInCell(frames()) ? E_NOTIMPL : common(result, [](AbstractTextFrame *frame) { return triState(frame->upRight()); });
}

HRESULT KVTextFrame2::put_NoTextRotation(ZavTriState value)
{
    return isInCell(frames()) ? E_NOTIMPL : changeEach(
        "put_NoTextRotation",
        [=](AbstractTextFrame *frame) {
            // Any value but zavFalse switches it on.
            frame->setUpRight(value != zavFalse);
            return S_OK;
        },
        value);
}

HRESULT KVTextFrame2::get_PathFormat(ZavPathFormat *result)
{
    const HRESULT read = common(result, [](AbstractTextFrame *frame) {
        // The place found is the answer, so TextCircle gives 3. Warps outside the table count as
        // no path.
        const auto *found = std::find(std::begin(TextPaths), std::end(TextPaths), frame->textShapeType());
        return found == std::end(TextPaths) ? zavPathTypeNone : ZavPathFormat(found - TextPaths);
    });
    // Frames with different paths are reported as having none, and callers never see the mixed
    // value here.
    if (SUCCEEDED(read) && *result == zavPathTypeMixed)
        *result = zavPathTypeNone;
    return read;
}

HRESULT KVTextFrame2::put_PathFormat(ZavPathFormat value)
{
    // Guards the index into TextPaths; only 0 to 4 pass.
    if (value < 0 || value >= int(std::size(TextPaths)))
        return E_INVALIDARG;
    return changeEach(
        "put_PathFormat",
        [=](AbstractTextFrame *frame) {
            frame->setPresetTextGeometry(TextPaths[value]);
            return S_OK;
        },
        value);
}

HRESULT KVTextFrame2::get_Angle(float *result)
{
    return common(result, [](AbstractTextFrame *frame) { return frame->textFrameRotation().degree(); });
}

HRESULT KVTextFrame2::get_HasCustomRotation(VARIANT_BOOL *result)
{
    return common(result, [](AbstractTextFrame *frame) { return frame->testTextFrameRotation() ? VARIANT_TRUE : VARIANT_FALSE; });
}

HRESULT KVTextFrame2::put_Angle(float value)
{
    // Refuses NaN and the infinities; other angles go on as they are, without being brought into
    // one turn.
    if (!std::isfinite(value))
        return E_INVALIDARG;
    return changeEach(
        "put_Angle",
        [=](AbstractTextFrame *frame) {
            frame->setTextFrameRotation(Angle::fromDegree(value));
            return S_OK;
        },
        value);
}

// ---- Makers ----

template <class Object, class I> static HRESULT create(IKCoreObject *parent, TextFrames frames, I **out)
{
    // A null `out` is the caller's mistake and no frames a failure; neither writes to `out`. On
    // success the reference from create() passes to the caller.
    if (!out || frames.isEmpty())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    object->init(parent, std::move(frames));
    *out = object;
    return S_OK;
}

HRESULT createWTextFrame(IKCoreObject *parent, TextFrames frames, vynoldapi::TextFrame **out)
{
    return create<KVTextFrame>(parent, std::move(frames), out);
}

HRESULT createWTextFrame2(IKCoreObject *parent, TextFrames frames, ZavTextFrame2 **out)
{
    return create<KVTextFrame2>(parent, std::move(frames), out);
}
