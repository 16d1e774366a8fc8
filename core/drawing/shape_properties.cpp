// Flat properties of old files, answered from what shapes hold today.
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
constexpr double EmuPerTwip = 635;

using Value = std::optional<ZVALUE>;

Value number(double value)
{
    return ZVALUE(int32_t(std::lround(value)));
}

Value object(const void *value)
{
    return value ? Value(reinterpret_cast<ZVALUE>(value)) : std::nullopt;
}

Value colorOf(const AbstractShape &shape, const Color &color)
{
    return color.isEmpty() ? Value() : ZVALUE(int32_t(ColorConverter::convert(color, shape.colorScheme())));
}

/// The fill that old files would write: a picture counts as one.
Fill fillOf(const AbstractShape &shape)
{
    return shape.hasPictureProp() ? shape.picture() : shape.fill();
}

Color firstColor(const Fill &fill)
{
    return fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().first().color : fill.color();
}

Color lastColor(const Fill &fill)
{
    return fill.type() == FillGradient && !fill.stops().isEmpty() ? fill.stops().last().color : fill.backgroundColor();
}

Value fillKind(const Fill &fill)
{
    switch (fill.type()) {
    case FillBackground:
        return OldFillBackground;
    case FillSolid:
        return OldFillSolid;
    case FillPattern:
        return OldFillPattern;
    case FillPicture:
        return OldFillTexture;
    case FillGradient:
        return fill.shadeType() == ShadeLinear ? FillKindLinear : FillKindPath;
    default:
        return FillKindNone;
    }
}

template <class Member>
Value ifSet(bool isSet, Member value)
{
    return isSet ? Value(ZVALUE(int32_t(value))) : std::nullopt;
}

IKTextFrame *frameOf(const AbstractShape &shape)
{
    IKTextFrame *frame = nullptr;
    const_cast<AbstractShape &>(shape).GetTextFrame(&frame);
    return frame;
}

template <LONG RECT::*Side>
Value inset(const AbstractShape &shape)
{
    RECT pad;
    const IKTextFrame *frame = frameOf(shape);
    return frame && SUCCEEDED(frame->GetTextBoxPad(pad)) ? number(pad.*Side * EmuPerTwip) : Value();
}

template <HRESULT (IKTextFrame::*Get)(int *) const>
Value ofFrame(const AbstractShape &shape)
{
    int value = 0;
    const IKTextFrame *frame = frameOf(shape);
    return frame && SUCCEEDED((frame->*Get)(&value)) ? Value(value) : std::nullopt;
}

Value autoSize(const AbstractShape &shape, int wanted)
{
    const Value mode = ofFrame<&IKTextFrame::GetAutoSize>(shape);
    return mode ? Value(*mode == wanted) : mode;
}

Value childSpace(const AbstractShape &shape, double (*part)(const QRectF &))
{
    const auto *group = dynamic_cast<const GroupShape *>(&shape);
    return group ? number(part({ group->childOffset(), group->childExtents() }) / EmuPerTwip) : Value();
}

using S = const AbstractShape &;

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

    { PropFilled, [](S s) { return ifSet(!fillOf(s).isNull(), fillOf(s).type() != FillNone); } },
    { PropFillKind, [](S s) { return fillKind(fillOf(s)); } },
    { PropFillColor, [](S s) { return colorOf(s, firstColor(fillOf(s))); } },
    { PropFillBackColor, [](S s) { return colorOf(s, lastColor(fillOf(s))); } },
    { PropFillOpacity,
        [](S s) { return fillOf(s).isNull() ? Value() : number(firstColor(fillOf(s)).opacity() * Fixed); } },
    { PropFillBackOpacity,
        [](S s) { return fillOf(s).isNull() ? Value() : number(lastColor(fillOf(s)).opacity() * Fixed); } },
    { PropFillAngle,
        [](S s) { return fillOf(s).hasLinearAngle() ? number(fillOf(s).linearAngle().degree() * Fixed) : Value(); } },
    { PropFillFocus, [](S s) { return ifSet(fillOf(s).hasLegacyGradientFocus(), fillOf(s).legacyGradientFocus()); } },
    { PropFillPicture, [](S s) { return object(s.fill().blip().blipAtom()); } },
    { PropRotateFill, [](S s) { return ifSet(fillOf(s).hasRotateWithShape(), fillOf(s).rotateWithShape()); } },
    { PropFillLockRatio,
        [](S s) { return ifSet(fillOf(s).hasLockPictAspectRatio(), fillOf(s).lockPictAspectRatio()); } },
    { PropCropLeft, [](S s) { return number(s.picture().sourceRectangle().left * Fixed); } },
    { PropCropRight, [](S s) { return number(s.picture().sourceRectangle().right * Fixed); } },
    { PropCropTop, [](S s) { return number(s.picture().sourceRectangle().top * Fixed); } },
    { PropCropBottom, [](S s) { return number(s.picture().sourceRectangle().bottom * Fixed); } },

    { PropLine, [](S s) { return ifSet(s.outline().hasFill(), s.outline().fill().type() != FillNone); } },
    { PropLineColor, [](S s) { return colorOf(s, firstColor(s.outline().fill())); } },
    { PropLineBackColor, [](S s) { return colorOf(s, lastColor(s.outline().fill())); } },
    { PropLineOpacity,
        [](S s) { return s.outline().hasFill() ? number(firstColor(s.outline().fill()).opacity() * Fixed) : Value(); } },
    { PropLineWidth, [](S s) { return s.outline().hasWidth() ? number(s.outline().width()) : Value(); } },
    { PropLineCompound,
        [](S s) { return ifSet(s.outline().hasCompoundLine(), oldCompound(s.outline().compoundLine())); } },
    { PropLineDash, [](S s) { return ifSet(s.outline().hasDashType(), oldDash(s.outline().dashType())); } },
    { PropLineCap, [](S s) { return ifSet(s.outline().hasEndingCap(), oldCap(s.outline().endingCap())); } },
    { PropLineJoin, [](S s) { return ifSet(s.outline().hasJoinType(), oldJoin(s.outline().joinType())); } },
    { PropHeadEnd, [](S s) { return ifSet(s.outline().hasHeadEnd(), s.outline().headEndType()); } },
    { PropHeadWidth, [](S s) { return ifSet(s.outline().hasHeadEndWidth(), s.outline().headEndWidth()); } },
    { PropHeadLength, [](S s) { return ifSet(s.outline().hasHeadEndLength(), s.outline().headEndLength()); } },
    { PropTailEnd, [](S s) { return ifSet(s.outline().hasTailEnd(), s.outline().tailEndType()); } },
    { PropTailWidth, [](S s) { return ifSet(s.outline().hasTailEndWidth(), s.outline().tailEndWidth()); } },
    { PropTailLength, [](S s) { return ifSet(s.outline().hasTailEndLength(), s.outline().tailEndLength()); } },

    { PropShadow, [](S s) { return ifSet(s.hasEffectsProp(), s.effects().hasOuterShadow()); } },
    { PropExtruded, [](S s) { return ifSet(s.hasShape3D(), s.shape3D().extrusionHeight() > 0); } },
    { PropMaterial, [](S s) { return ifSet(s.shape3D().hasPresetMaterialType(), s.shape3D().presetMaterialType()); } },
    { PropPicture, [](S s) { return object(s.picID()); } },
    { PropDiagramNode, [](S s) { return ifSet(s.data().rare.get().diagramNodeKind >= 0, s.data().rare.get().diagramNodeKind); } },
    { PropDiagramLayout,
        [](S s) { return ifSet(s.data().rare.get().diagramNodeLayout >= 0, s.data().rare.get().diagramNodeLayout); } },
};

}

HRESULT AbstractShape::GetProperty(uint32_t id, ZVALUE *out)
{
    if (!out)
        return E_INVALIDARG;
    for (const Row &row : kRows) {
        const Value value = row.id == id ? row.read(*this) : std::nullopt;
        if (value) {
            *out = *value;
            return S_OK;
        }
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
    for (const Row &row : kRows) {
        if (const Value value = row.read(*this))
            bag.set(row.id, *value);
    }
    bag->AddRef();
    *out = bag.get();
    return S_OK;
}

HRESULT AbstractShape::SetPropertyBag(zav::KPropertyBag *bag)
{
    edit(ChangeHint::Everything).rare.edit().oldProperties = zav::KPropertyBagRef(bag);
    return S_OK;
}

HRESULT AbstractShape::SetProperty(uint32_t id, ZVALUE value)
{
    if (propertyClass(id) == PropertyClass::None || propertyKey(id) >= getDefaultShapePropTable()->count)
        return E_INVALIDARG;
    if (id == PropMedia) {
        setMedia(reinterpret_cast<IKExObjAtom *>(value));
        return S_OK;
    }
    if (id == PropRotation) {
        setRotation(Angle::fromDegree(int32_t(value) / Fixed));
        return S_OK;
    }
    if (id == PropFillOpacity || id == PropLineOpacity) {
        Fill &fill = id == PropFillOpacity ? mutableFill(Fill(Color::fromRgb(0xFFFFFF)))
                                           : mutableOutline().mutableFill();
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
    if (FAILED(hr))
        return hr;
    zav::KPropertyBagRef &old = edit(ChangeHint::Everything).rare.edit().oldProperties;
    if (!old)
        old = zav::KPropertyBagRef(getDefaultShapePropTable());
    old.set(id, value);
    KShapePropDataImpl change(bag, true, false, isGroupShape());
    refreshPropToModel(change, false, 0);
    return S_OK;
}

void AbstractShape::refreshPropToModel(KShapePropDataImpl &source, bool withText, int)
{
    source.setHostShape(this);
    const Fill fill = source.createFillFromProp();
    if (!fill.isNull())
        setFill(fill);
    const Outline outline = source.createOutlineFromProp(false, true);
    if (!outline.isNull())
        setOutline(mergeOutLine(outline, this->outline()));
    EffectList effects = this->effects();
    source.refreshPropToShadow(effects);
    if (effects != this->effects())
        setEffects(effects);
    if (auto *atom = reinterpret_cast<IKBlipAtom *>(source.getObject(PropPicture))) {
        Fill picture(FillPicture);
        picture.setStretched(true);
        Blip blip(atom);
        source.refreshRecolorFill(blip);
        picture.setBlip(blip);
        const auto edge = [&](uint32_t id) { return source.getProp(id) / Fixed; };
        const RelativeRectangle crop(
            edge(PropCropLeft), edge(PropCropTop), edge(PropCropRight), edge(PropCropBottom));
        if (!crop.isNull())
            picture.setSourceRectangle(crop);
        setPicture(picture);
    }
    if (source.getProp(PropRotation))
        setRotation(Angle::fromDegree(source.getProp(PropRotation) / Fixed));
    if (withText && source.needTextBox())
        source.refreshPropToTextBox(*this);
}

}
