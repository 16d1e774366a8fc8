// Flat properties of old files, answered from what shapes hold today.
#include "core/base/units.h"
#include "core/drawing/flushers.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_prop_data.h"
#include "core/drawing/text_face.h"
#include "core/layer/change_hints.h"

#include <cmath>

namespace drawing {

namespace {

constexpr double Fixed = 65536; // 1.0 in 16.16

using Value = std::optional<ZVALUE>;

// Rounds to the nearest whole number instead of cutting off: 1.5 degrees times 65536 gives 98304.
Value number(double value)
{
    return ZVALUE(int32_t(std::lround(value)));
}

// Null counts as no answer, which lets GetProperty go on to its next source.
Value object(const void *value)
{
    return value ? Value(reinterpret_cast<ZVALUE>(value)) : std::nullopt;
}

/// The fill that old files would write: a picture counts as one.
FlatSource flatSource(const AbstractShape &shape)
{
    return { shape.hasPictureProp() ? shape.picture() : shape.fill(), shape.outline(), shape.effects(), shape.shape3D(),
        shape.colorScheme() };
}

template <class Member>
Value ifSet(bool isSet, Member value)
{
    return isSet ? Value(ZVALUE(int32_t(value))) : std::nullopt;
}

// The cast is needed because GetTextFrame is not const. The result stays null for a shape that
// gives no frame, and callers must check for that.
IKTextFrame *frameOf(const AbstractShape &shape)
{
    IKTextFrame *frame = nullptr;
    const_cast<AbstractShape &>(shape).GetTextFrame(&frame);
    return frame;
}

// Twips become EMU: a pad of 144 twips answers 91440, the default left inset in the table. The pad
// is read only after the call has succeeded.
template <LONG RECT::*Side>
Value inset(const AbstractShape &shape)
{
    RECT pad;
    const IKTextFrame *frame = frameOf(shape);
    return frame && SUCCEEDED(frame->GetTextBoxPad(pad)) ? number(pad.*Side * EmuPerTwip) : Value();
}

// The getter is a template argument, so that an instance is a plain function that fits into
// Row::read.
template <HRESULT (IKTextFrame::*Get)(int *) const>
Value ofFrame(const AbstractShape &shape)
{
    int value = 0;
    const IKTextFrame *frame = frameOf(shape);
    return frame && SUCCEEDED((frame->*Get)(&value)) ? Value(value) : std::nullopt;
}

// One mode of the frame answers two flat properties. Mode 2 gives 0 for PropFitShape and 1 for
// PropFitText; without a mode both stay unanswered rather than 0.
Value autoSize(const AbstractShape &shape, int wanted)
{
    const Value mode = ofFrame<&IKTextFrame::GetAutoSize>(shape);
    return mode ? Value(*mode == wanted) : mode;
}

// Only groups have a space for children. This goes from EMU to twips, the opposite way to the
// insets: 914400 becomes 1440.
Value childSpace(const AbstractShape &shape, double (*part)(const QRectF &))
{
    const auto *group = dynamic_cast<const GroupShape *>(&shape);
    return group ? number(part({ group->childOffset(), group->childExtents() }) / EmuPerTwip) : Value();
}

using S = const AbstractShape &;

// Properties that are read straight from the shape. GetProperty looks up one row, GetPropertyBag
// runs through them all. An empty result means that the shape has nothing to say, which differs
// from an answer of 0.
constexpr struct Row {
    uint32_t id;
    Value (*read)(S);
} kRows[] = {
    { PropMedia, [](S s) { return object(s.media()); } },
    { PropRotation, [](S s) { return s.hasRotation() ? number(s.rotation().degree() * Fixed) : Value(); } },
    { PropSpaceLeft, [](S s) { return childSpace(s, [](const QRectF &r) { return r.x(); }); } },
    { PropSpaceTop, [](S s) { return childSpace(s, [](const QRectF &r) { return r.y(); }); } },
    { PropSpaceWidth, [](S s) { return childSpace(s, [](const QRectF &r) { return r.width(); }); } },
    { PropSpaceHeight, [](S s) { return childSpace(s, [](const QRectF &r) { return r.height(); }); } },

    { PropInsetLeft, inset<&RECT::left> },
    { PropInsetTop, inset<&RECT::top> },
    { PropInsetRight, inset<&RECT::right> },
    { PropInsetBottom, inset<&RECT::bottom> },
    { PropTextWrap, ofFrame<&IKTextFrame::GetWrapText> },
    { PropTextAnchor, ofFrame<&IKTextFrame::GetVerticalAnchor> },
    { PropTextFlow, ofFrame<&IKTextFrame::GetOrientation> },
    { PropFitShape, [](S s) { return autoSize(s, 1); } },
    { PropFitText, [](S s) { return autoSize(s, 2); } },

    { PropCropLeft, [](S s) { return number(s.picture().sourceRectangle().left * Fixed); } },
    { PropCropRight, [](S s) { return number(s.picture().sourceRectangle().right * Fixed); } },
    { PropCropTop, [](S s) { return number(s.picture().sourceRectangle().top * Fixed); } },
    { PropCropBottom, [](S s) { return number(s.picture().sourceRectangle().bottom * Fixed); } },

    { PropPicture, [](S s) { return object(s.picID()); } },
    { PropDiagramNode,
        [](S s) { return ifSet(s.data().rare.get().diagramNodeKind >= 0, s.data().rare.get().diagramNodeKind); } },
    { PropDiagramLayout,
        [](S s) { return ifSet(s.data().rare.get().diagramNodeLayout >= 0, s.data().rare.get().diagramNodeLayout); } },
};
}

// Asks three sources in turn: the rows above, the flat view of fill, outline and effects, and last
// the bag an importer left. What the shape holds today therefore wins over old values. If none
// answers, the call fails and leaves the output as it was.
HRESULT AbstractShape::GetProperty(uint32_t id, ZVALUE *out)
{
    if (!out)
        return E_INVALIDARG;
    Value own;
    for (const Row &row : kRows) {
        if (row.id == id)
            own = row.read(*this);
    }
    if (!own)
        own = flatSource(*this).read(id);
    if (own) {
        *out = *own;
        return S_OK;
    }
    const zav::KPropertyBag *old = data().rare.get().oldProperties.get();
    const ZVALUE *value = old ? old->ownValue(id) : nullptr;
    if (!value)
        return E_FAIL;
    *out = *value;
    return S_OK;
}

/// What an importer left, and over it what the shape says today.
HRESULT AbstractShape::GetPropertyBag(zav::KPropertyBag **out)
{
    if (!out)
        return E_INVALIDARG;
    zav::KPropertyBagRef bag = data().rare.get().oldProperties;
    if (!bag)
        bag = zav::KPropertyBagRef(getDefaultShapePropTable());
    // Rows without an answer are skipped, so the importer's value or the default of the schema
    // stays in the bag.
    for (const Row &row : kRows) {
        if (const Value value = row.read(*this))
            bag.set(row.id, *value);
    }
    flatSource(*this).write(PropFilled, PropMaterial, bag);
    // The local reference ends with this function, so the caller needs one of its own and has to
    // release it.
    bag->AddRef();
    *out = bag.get();
    return S_OK;
}

// Only keeps the bag and does not run refreshPropToModel. Fill, outline and the like stay as they
// are, and GetProperty still prefers them to the values in this bag.
HRESULT AbstractShape::SetPropertyBag(zav::KPropertyBag *bag)
{
    edit(ChangeHint::Everything).rare.edit().oldProperties = zav::KPropertyBagRef(bag);
    return S_OK;
}

// A few properties are set directly on the model and return early, without a trace in the old bag.
// The rest are recorded there and also converted by refreshPropToModel.
HRESULT AbstractShape::SetProperty(uint32_t id, ZVALUE value)
{
    if (propertyClass(id) == PropertyClass::None || propertyKey(id) >= getDefaultShapePropTable()->count)
        return E_INVALIDARG;
    if (id == PropMedia) {
        setMedia(reinterpret_cast<IKExObjAtom *>(value));
        return S_OK;
    }
    if (id == PropRotation) {
        // The cast to a signed number comes before the division, so that negative angles keep
        // their sign: -5898240 becomes -90 degrees.
        setRotation(Angle::fromDegree(int32_t(value) / Fixed));
        return S_OK;
    }
    if (id == PropFillOpacity || id == PropLineOpacity) {
        Fill &fill = id == PropFillOpacity ? mutableFill(Fill(Color::fromRgb(0xFFFFFF)))
                                           : mutableOutline().mutableFill();
        // From 16.16 to whole per cent: 32768 becomes 50.
        Imp_Helper::_setTransparency(fill, int(std::lround(int32_t(value) / Fixed * 100)));
        return S_OK;
    }
    if (id == PropRotateFill) {
        mutableFill().setRotateWithShape(value);
        return S_OK;
    }
    // The others go through the importer's conversion, as a bag with one property.
    zav::KPropertyBagRef bag(getDefaultShapePropTable());
    const HRESULT hr = bag.set(id, value);
    // Leaves before the shape is edited, so a refused value changes nothing.
    if (FAILED(hr))
        return hr;
    // Recorded as well because the model may have no place for the property; GetProperty then
    // finds it here as its last source.
    zav::KPropertyBagRef &old = edit(ChangeHint::Everything).rare.edit().oldProperties;
    if (!old)
        old = zav::KPropertyBagRef(getDefaultShapePropTable());
    old.set(id, value);
    // Wraps the bag with the single property, not the old one, so that earlier imported values are
    // not applied again over later edits.
    KShapePropDataImpl change(bag, true, false, isGroupShape());
    refreshPropToModel(change, false, 0);
    return S_OK;
}

// Carries flat properties over into fill, outline, effects, picture, rotation and, if wanted,
// text. A null fill or outline means that the source gives none, and the shape keeps its own.
void AbstractShape::refreshPropToModel(KShapePropDataImpl &source, bool withText, int)
{
    source.setHostShape(this);
    const Fill fill = source.createFillFromProp();
    if (!fill.isNull())
        setFill(fill);
    const Outline outline = source.createOutlineFromProp(false, true);
    // Merged with the present outline instead of replacing it outright.
    if (!outline.isNull())
        setOutline(mergeOutLine(outline, this->outline()));
    EffectList effects = this->effects();
    source.refreshPropToShadow(effects);
    // Works on a copy and sets it only if it differs, which spares the shape an edit without
    // effect.
    if (effects != this->effects())
        setEffects(effects);
    if (auto *atom = reinterpret_cast<IKBlipAtom *>(source.getObject(PropPicture))) {
        Fill picture(FillPicture);
        picture.setStretched(true);
        Blip blip(atom);
        source.refreshRecolorFill(blip);
        picture.setBlip(blip);
        // From 16.16 to a fraction: 16384 is a quarter of the picture. Mind the order below: the
        // rectangle takes left, top, right, bottom, while the ids run left, right, top, bottom.
        const auto edge = [&](uint32_t id) { return source.getProp(id) / Fixed; };
        const RelativeRectangle crop(
            edge(PropCropLeft), edge(PropCropTop), edge(PropCropRight), edge(PropCropBottom));
        if (!crop.isNull())
            picture.setSourceRectangle(crop);
        setPicture(picture);
    }
    // Zero counts as not given and keeps the present angle. SetProperty can still turn a shape
    // back to 0, as it sets rotation directly.
    if (source.getProp(PropRotation))
        setRotation(Angle::fromDegree(source.getProp(PropRotation) / Fixed));
    if (withText && source.needTextBox())
        source.refreshPropToTextBox(*this);
}

}
