/*
 * Implements the text frame objects that scripts get from shapes, for one or several frames at
 * once. Reading goes through common, which compares the frames and answers a mixed value when they
 * differ. Writing goes through changeEach, which makes missing frames, changes one after another
 * inside apiCall, tells them of the change and fits them to their text. Macros write the
 * repetitive members of the shared template, which serves the older and the newer interface alike.
 * Ranges, rulers and equations come from the factory belonging to the first frame.
 */
#include "vyn/api/shapes/text/text_frame_objects.h"

#include "core/drawing/geometry_2d.h"
#include "core/layer/change_hints.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_range.h"
#include "core/text/word_art.h"
#include "vyn/api/shapes/formats/three_d_format.h"
#include "vyn/api/shapes/shape_actions.h"
#include "vyn/api/shapes/shape_objects.h"

using namespace drawing;
using namespace oldapi;
using zbase::tv_stdptr;

constexpr const char *ApiName = "KApiTextFrame";

// Has to run before the object is used, as getters answer E_FAIL while there is no document.
// Without a parent there is no application either.
template <class I>
void KTextFrameFace<I>::init(IKCoreObject *parent, TextFrames frames)
{
    m_frames = std::move(frames);
    this->_Create(parent ? parent->GetApplication() : nullptr, parent);
}

/// What shapes have whose text nobody wrote yet.
static AbstractTextFrame &freshFrame()
{
    // One frame serves all callers and lives until the program ends, so it may only be read;
    // common takes defaults from it.
    static TextFrame frame;
    return frame;
}

// Answers what all frames agree on. Margins of 7.2 and 7.2 give 7.2 with S_OK; 7.2 and 10 give the
// mixed value of float with S_FALSE, while mixed enumerations and states come with S_OK. No frame
// at all gives the value of a fresh one.
template <class I>
template <class T, class Get>
HRESULT KTextFrameFace<I>::common(T *result, Get &&get) const
{
    if (!result || !m_frames.document())
        return result ? E_FAIL : E_INVALIDARG;
    const QList<AbstractTextFrame *> all = m_frames.frames();
    *result = T(get(all.isEmpty() ? &freshFrame() : all.first()));
    for (AbstractTextFrame *frame : all) {
        if (!sameValue(*result, T(get(frame)))) {
            *result = mixedValue<T>();
            return std::is_floating_point_v<T> ? S_FALSE : S_OK;
        }
    }
    return S_OK;
}

// Runs change on the frames in turn and stops at the first failure. Results like S_FALSE don't
// stop it, and without a failure the result of the last frame is returned. The method name and the
// arguments are only handed on to apiCall.
template <class I>
template <class Change, class... Arguments>
HRESULT KTextFrameFace<I>::changeEach(const char *method, Change &&change, const Arguments &...arguments)
{
    return apiCall(
        this, m_frames.document(), ApiName, method,
        [&] {
            HRESULT hr = S_OK;
            for (AbstractTextFrame *frame : m_frames.makeFrames()) {
                hr = change(frame);
                if (FAILED(hr))
                    return hr;
                frame->notifyModelChanged(ChangeHint::Everything);
                // Other margins, wrapping or text need other room, so frames with automatic
                // fitting are fitted again. A frame that has no visual is left out.
                if (frame->autoFit() != TextAutoFit::None) {
                    if (AbstractTextframeVisual *visual = frame->textVisual())
                        visual->autoFit(0);
                }
            }
            return hr;
        },
        arguments...);
}

#define MEMBER template <class I> HRESULT KTextFrameFace<I>

// Scripts use points, frames EMU: 7.2 points are stored as 91440. The limit keeps the product
// within an int, as 100000 times 12700 is 1270000000, and the negated comparison also turns away
// NaN. Negative margins pass.
#define MARGIN(Side)                                                                                                   \
    MEMBER::get_Margin##Side(float *result)                                                                            \
    {                                                                                                                  \
        return common(result, [](AbstractTextFrame *frame) { return frame->textInset##Side() / EmuPerPoint; });        \
    }                                                                                                                  \
    MEMBER::put_Margin##Side(float value)                                                                              \
    {                                                                                                                  \
        constexpr float Most = 100000;                                                                                 \
        if (!(std::abs(value) < Most))                                                                                 \
            return E_INVALIDARG;                                                                                       \
        const auto set = [=](AbstractTextFrame *frame) {                                                               \
            frame->setTextInset##Side(qRound(value * EmuPerPoint));                                                    \
            return S_OK;                                                                                               \
        };                                                                                                             \
        return changeEach("put_Margin" #Side, set, value);                                                             \
    }
MARGIN(Left)
MARGIN(Top)
MARGIN(Right)
MARGIN(Bottom)

/// Members that frames answer by the same numbers.
#define NUMBER(Type, Name, Getter, Setter)                                                                             \
    MEMBER::get_##Name(Type *result)                                                                                   \
    {                                                                                                                  \
        return common(result, [](AbstractTextFrame *frame) {                                                           \
            int value = 0;                                                                                             \
            frame->Getter(&value);                                                                                     \
            return Type(value);                                                                                        \
        });                                                                                                            \
    }                                                                                                                  \
    MEMBER::put_##Name(Type value)                                                                                     \
    {                                                                                                                  \
        return changeEach("put_" #Name, [=](AbstractTextFrame *frame) { return Setter(frame, value); }, value);        \
    }

static HRESULT setOrientation(AbstractTextFrame *frame, int orientation)
{
    // Setting the present value again must do nothing: horizontal on horizontal text would
    // otherwise turn the shape of bent text by 90 degrees.
    int before = 0;
    frame->GetOrientation(&before);
    if (orientation == before)
        return S_OK;
    // Equations are only laid out from left to right.
    if (orientation != zavTextOrientationHorizontal && frame->isMath())
        return E_ACCESSDENIED;
    auto *shape = dynamic_cast<AbstractShape *>(frame->getParent());
    const HRESULT hr = frame->SetOrientation(orientation);
    if (FAILED(hr) || !shape || frame->textShapeType() == TextNoShape)
        return hr;
    // Bent text keeps its form: the shape turns instead.
    if (before == zavTextOrientationHorizontal) {
        frame->SetWrapText(0);
        return setRotation(shape, rotationOf(shape) + 90);
    }
    // A shape with bent text at 30 degrees goes to 120 when the text leaves the horizontal and
    // back to 30 when it returns. Between two other orientations the angle stays.
    return orientation == zavTextOrientationHorizontal ? setRotation(shape, rotationOf(shape) - 90) : hr;
}

// NUMBER calls its setter as a function of frame and value, so a member of the frame needs a
// wrapper like this.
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
    // Smaller letters and tighter lines come from shrinking text to the shape. Left behind in
    // another mode, they would keep the text small.
    if (mode != zavAutoSizeTextToFitShape) {
        frame->resetFontScale();
        frame->resetLineSpaceReduction();
    }
    return frame->SetAutoSize(mode);
}

// Each line gives both interfaces a getter and a setter, such as get_AutoSize and put_AutoSize.
// The setters must stand above, as the macro names them directly.
NUMBER(ZavTextOrientation, Orientation, GetOrientation, setOrientation)
NUMBER(ZavHorizontalAnchor, HorizontalAnchor, GetHorizontalAnchor, setHorizontalAnchor)
NUMBER(ZavVerticalAnchor, VerticalAnchor, GetVerticalAnchor, setVerticalAnchor)
NUMBER(ZavAutoSize, AutoSize, GetAutoSize, setAutoSize)

MEMBER::get_WordWrap(ZavTriState *result)
{
    return common(result, [](AbstractTextFrame *frame) { return triState(frame->textWrap() != TextWrapEnum::None); });
}

MEMBER::put_WordWrap(ZavTriState value)
{
    return changeEach(
        "put_WordWrap",
        [=](AbstractTextFrame *frame) {
            // The new state is worked out from the value and the frame's own present state, so one
            // call may treat frames differently.
            return frame->SetWrapText(wantedState(value, frame->textWrap() != TextWrapEnum::None));
        },
        value);
}

MEMBER::get_HasText(ZavTriState *result)
{
    return common(result, [](AbstractTextFrame *frame) { return triState(frame->HasText()); });
}

MEMBER::DeleteText()
{
    return changeEach("DeleteText", [](AbstractTextFrame *frame) {
        tv_stdptr<IKTextRange> text;
        // A frame without text gives S_FALSE, which lets changeEach go on to the next one. The
        // text is only used after S_OK.
        const HRESULT hr = frame->HasText() ? frame->GetTextRange(text.put()) : S_FALSE;
        return hr == S_OK ? text->DeleteText(0) : hr;
    });
}

// The members are defined in this source file, so both interfaces are instantiated here for others
// to link to. New members belong above, as an explicit instantiation covers only what is defined
// before it.
template class KTextFrameFace<vynoldapi::TextFrame>;
template class KTextFrameFace<ZavTextFrame2>;

// ---- Objects of the text itself ----

/// Texts make these through the factory of the pane that shows them. make: HRESULT (factory, IKCoreObject **).
template <class Object, class Make>
static HRESULT madeByText(const TextFrames &frames, Object **result, Make &&make)
{
    if (!result)
        return E_INVALIDARG;
    *result = nullptr;
    // Even reading these properties makes missing frames, as the objects need something to work
    // on. The first frame decides which factory is used for all; without frames the answer is
    // E_FAIL.
    const QList<AbstractTextFrame *> all = frames.makeFrames();
    TextFrameApiFactory *factory = all.isEmpty() ? nullptr : _TxGetTextFrameApiFactory(all.first());
    tv_stdptr<IKCoreObject> made;
    const HRESULT hr = factory ? make(factory, made.put()) : E_FAIL;
    // Success without an object counts as E_FAIL. QueryInterface gives the caller a reference of
    // his own, while made lets go of the first.
    return FAILED(hr) || !made ? (FAILED(hr) ? hr : E_FAIL)
                               : made->QueryInterface(iidOf<Object>(), reinterpret_cast<void **>(result));
}

template <class Object, class Create>
static HRESULT textRangeOf(IKCoreObject *parent, const TextFrames &frames, Create &&create, Object **result)
{
    return madeByText(frames, result, [&](TextFrameApiFactory *factory, IKCoreObject **out) {
        // Empty shapes get their text now, so that something can be written into it.
        for (AbstractTextFrame *frame : frames.frames())
            frame->ensureTextStream();
        // Asked for only now, after ensureTextStream, so that shapes which were empty take part.
        // The list also keeps the ranges alive while the factory works with bare pointers to them.
        const auto texts = frames.texts();
        std::vector<IKTextRange *> ranges;
        for (const auto &text : texts)
            ranges.push_back(text.get());
        return (factory->*create)(parent, ranges.data(), int(ranges.size()), out, false);
    });
}

HRESULT KVTextFrame::get_TextRange(vynoldapi::TextRange **result)
{
    return textRangeOf(this, frames(), &TextFrameApiFactory::CreateTextRange, result);
}

HRESULT KVTextFrame::get_Ruler(vynoldapi::Ruler **result)
{
    return madeByText(frames(), result,
        [&](TextFrameApiFactory *factory, IKCoreObject **out) { return factory->CreateRuler(this, out); });
}

HRESULT KVTextFrame::get_HasMath(ZavTriState *result)
{
    return common(result, [](AbstractTextFrame *frame) { return triState(frame->isMath()); });
}

HRESULT KVTextFrame2::get_TextRange(ZavTextRange2 **result)
{
    return textRangeOf(this, frames(), &TextFrameApiFactory::CreateTextRange2, result);
}

// Takes its part from the first text only. Start and length go to GetRange unchanged, and a
// failure there or an empty answer becomes E_FAIL.
HRESULT KVTextFrame2::GetCharacters(int32_t start, int32_t length, ZavTextRange2 **result)
{
    return madeByText(frames(), result, [&](TextFrameApiFactory *factory, IKCoreObject **out) {
        const auto texts = frames().texts();
        tv_stdptr<IKTextRange> part;
        const HRESULT hr = texts.empty() ? E_FAIL : texts.front()->GetRange(start, length, part.put());
        IKTextRange *range = part.get();
        return FAILED(hr) || !range ? E_FAIL : factory->CreateTextRange2(this, &range, 1, out, true);
    });
}

HRESULT KVTextFrame2::get_OMaths(ZavOMaths **result)
{
    return madeByText(frames(), result, [&](TextFrameApiFactory *factory, IKCoreObject **out) {
        // There is a first frame here, as madeByText makes the frames before and doesn't call this
        // without any.
        AbstractTextFrame *frame = frames().frames().first();
        int end = 0;
        const auto texts = frames().texts();
        // GetPos returns one end and writes the other, and they may come in reverse: 8 and 3
        // become start 3 and length 5. Without a text both stay 0.
        const int start = texts.empty() ? 0 : texts.front()->GetPos(&end);
        return factory->CreateOMaths(this, frame->mathMgr(), std::min(start, end), std::abs(end - start), out, 1);
    });
}

HRESULT KVTextFrame2::get_Ruler(IKCoreObject **result)
{
    return madeByText(frames(), result,
        [&](TextFrameApiFactory *factory, IKCoreObject **out) { return factory->CreateRuler2(this, out); });
}

// The format is made for the shapes and not for the frames, so without shapes the answer is
// E_FAIL.
HRESULT KVTextFrame2::get_ThreeD(ZavThreeDFormat **result)
{
    const QList<AbstractShape *> shapes = frames().shapes();
    return shapes.isEmpty()
        ? E_FAIL
        : createFormat<KVynThreeDFormat>(this, formatTargetOfTextBodies(rangeOf(shapes).get()), result);
}

// ---- Decorative text ----

HRESULT KVTextFrame2::get_WarpFormat(ZavWarpFormat *result)
{
    return common(result, [](AbstractTextFrame *frame) { return _TxWarpFormatOfPreset(frame->textShapeType()); });
}

HRESULT KVTextFrame2::put_WarpFormat(ZavWarpFormat value)
{
    constexpr int WarpCount = 36;
    if (value < 0 || value > WarpCount)
        return E_INVALIDARG;
    return changeEach(
        "put_WarpFormat",
        [=](AbstractTextFrame *frame) {
            auto *shape = dynamic_cast<AbstractShape *>(frame->getParent());
            if (!shape)
                return E_INVALIDARG;
            // The new form is set in any case. The shape is only turned when text that isn't
            // horizontal starts or stops being bent, not when one bend replaces another.
            const bool wasBent = frame->textShapeType() != TextNoShape, isBent = value != 0;
            frame->setPresetTextGeometry(_TxPresetOfWarpFormat(value));
            if (frame->verticalType() == TextVerticalType::Horizontal || wasBent == isBent)
                return S_OK;
            // Bent text runs along its shape: turned text turns the shape, which keeps its place on the page.
            if (isBent)
                frame->setTextWrap(TextWrapEnum::None);
            // Width and height change places around the same centre, so that the quarter turn
            // below brings the shape back to the area it had. 200 by 100 around (150, 100) becomes
            // 100 by 200 around that point; moveCenter is needed as the new rectangle starts at
            // the origin.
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
    tv_stdptr<IKTextStyleHelper> styles;
    const QList<AbstractTextFrame *> all = frames().frames();
    if (!result || all.isEmpty() || FAILED(_TxCreateTextStyleHelper(styles.put())))
        return result ? E_FAIL : E_INVALIDARG;
    PresetStyles::ItemPara common;
    bool first = true;
    HRESULT hr = S_OK;
    for (int i = 0; i < all.size() && hr == S_OK; ++i) {
        tv_stdptr<IKTextRange> text;
        hr = all[i]->GetTextRange(text.put());
        hr = FAILED(hr) ? hr : txReadRuns(text.get(), [&](IKTextFont *font) {
            const PresetStyles::ItemPara look { font->GetTextFill(), font->GetTextOutline(), font->GetTextEffects(),
                all[i]->textFrameScene3D(), all[i]->shape3DProperties() };
            // The first run sets the look, and later ones, also those of other frames, are
            // compared with it. A different run answers S_FALSE, which ends the loop and leads to
            // the mixed value below.
            const bool same = first || look == common;
            common = first ? look : common;
            first = false;
            return same ? S_OK : S_FALSE;
        });
    }
    if (FAILED(hr))
        return hr;
    *result = hr == S_OK ? styles->FindStyle(common) : mixedValue<int32_t>();
    return S_OK;
}

HRESULT KVTextFrame2::put_WordArtformat(int32_t value)
{
    // Numbers without a preset are refused before a frame is touched.
    const PresetStyles::ItemPara *look = PresetStyles::style(value);
    if (!look)
        return E_INVALIDARG;
    return changeEach(
        "put_WordArtformat",
        [=](AbstractTextFrame *frame) {
            tv_stdptr<IKTextRange> text;
            HRESULT hr = frame->GetTextRange(text.put());
            hr = FAILED(hr) ? hr : txChangeRuns(text.get(), [=](IKTextFont *font) {
                font->SetTextFill(look->fill);
                font->SetTextOutline(look->outline);
                font->SetTextEffects(look->effects);
                return S_OK;
            });
            // The parts that belong to the frame follow only when its runs have taken theirs.
            if (FAILED(hr))
                return hr;
            frame->setTextFrameScene3D(look->scene);
            frame->setShape3DProperties(look->shape);
            // Flat text would stay out of the three-dimensional scene set above.
            frame->setFlatText(false);
            return S_OK;
        },
        value);
}

HRESULT KVTextFrame2::get_NoTextRotation(ZavTriState *result)
{
    return common(result, [](AbstractTextFrame *frame) { return triState(frame->upRight()); });
}

HRESULT KVTextFrame2::put_NoTextRotation(ZavTriState value)
{
    return changeEach(
        "put_NoTextRotation",
        [=](AbstractTextFrame *frame) {
            frame->setUpRight(wantedState(value, frame->upRight()));
            return S_OK;
        },
        value);
}

HRESULT KVTextFrame2::get_PathFormat(ZavPathFormat *result)
{
    // The answer is none, whatever the frame holds, and the setter refuses. Going through common
    // keeps its checks of pointer and document.
    return common(result, [](AbstractTextFrame *) { return zavPathTypeNone; });
}

HRESULT KVTextFrame2::put_PathFormat(ZavPathFormat)
{
    return E_NOTIMPL;
}

HRESULT KVTextFrame2::get_Angle(float *result)
{
    return common(result, [](AbstractTextFrame *frame) { return frame->textFrameRotation().degree(); });
}

HRESULT KVTextFrame2::put_Angle(float value)
{
    // NaN and infinity are no angles. Finite values go on as they are, 370 included, without being
    // brought into one turn here.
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

template <class Object, class I>
static HRESULT create(IKCoreObject *parent, TextFrames frames, I **out)
{
    // A missing pointer gives E_INVALIDARG, an empty set of frames E_FAIL, both before an object
    // is made.
    if (!out || frames.isEmpty())
        return out ? E_FAIL : E_INVALIDARG;
    auto *object = zbase::KComObject<Object>::create();
    // init comes first, so nobody gets an object without frames. No reference is added: the caller
    // takes over the one from create().
    object->init(parent, std::move(frames));
    *out = object;
    return S_OK;
}

HRESULT createTextFrame(IKCoreObject *parent, TextFrames frames, vynoldapi::TextFrame **out)
{
    return create<KVTextFrame>(parent, std::move(frames), out);
}

HRESULT createTextFrame2(IKCoreObject *parent, TextFrames frames, ZavTextFrame2 **out)
{
    return create<KVTextFrame2>(parent, std::move(frames), out);
}
