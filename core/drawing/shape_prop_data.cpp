/*
 * Translates a bag of numbered integer properties into fills, outlines, shadows and text frame
 * settings. getProp reads a value, while isStated tells whether the bag says it at all, which a
 * plain 0 can't show; the builders use the second to leave unsaid members alone. Whether values
 * from the bag's parents count is fixed at construction and holds for both. Fill, outline and
 * shadow share color(), which joins a packed colour with its separate opacity.
 */
#include "core/drawing/shape_prop_data.h"

#include "core/base/units.h"
#include "core/drawing/shape.h"
#include "core/drawing/text_face.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace drawing {

namespace {
constexpr double Fixed = 65536; // 1.0 in 16.16
}

KShapePropDataImpl::KShapePropDataImpl(zav::KPropertyBagRef bag, bool onlyOwn, bool isPicture, bool isGroup)
    : m_bag(std::move(bag))
    , m_onlyOwn(onlyOwn)
    , m_isPicture(isPicture)
    , m_isGroup(isGroup)
{
}

int KShapePropDataImpl::getProp(uint32_t id, bool *isOwn) const
{
    if (isOwn)
        *isOwn = m_bag.has(id);
    if (!m_onlyOwn)
        return int32_t(m_bag.value(id));
    // With onlyOwn a missing value reads as 0, just like a stored 0. Callers for whom that differs
    // must ask isStated.
    const ZVALUE *own = m_bag ? m_bag->ownValue(id) : nullptr;
    return own ? int32_t(*own) : 0;
}

ZVALUE KShapePropDataImpl::getObject(uint32_t id) const
{
    const ZVALUE *own = m_onlyOwn && m_bag ? m_bag->ownValue(id) : nullptr;
    return own ? *own : m_onlyOwn ? 0 : m_bag.value(id);
}

/// The bag or one of its parents says it; a mere default of the schema doesn't count.
bool KShapePropDataImpl::isStated(uint32_t id) const
{
    int notFound = 1;
    if (m_onlyOwn)
        return m_bag.has(id);
    m_bag.value(id, &notFound);
    return !notFound;
}

Color KShapePropDataImpl::color(uint32_t colorId, uint32_t opacityId) const
{
    // A packed value of -1 is taken as white and doesn't reach the converter.
    const int packed = getProp(colorId);
    Color color = packed == -1 ? Color::fromRgb(0xFFFFFF) : ColorConverter::convert(unsigned(packed));
    // Opacity is 16.16, so 32768 means 0.5. When unsaid, the colour keeps the opacity it came
    // with.
    if (isStated(opacityId))
        color.setOpacity(getProp(opacityId) / Fixed);
    return color;
}

/// Two colours and where the second one lies: 100 at the end, 0 at the start, 50 in the middle; a negative focus swaps
/// the colours.
Fill KShapePropDataImpl::gradient(int kind) const
{
    const Color first = color(PropFillColor, PropFillOpacity), second = color(PropFillBackColor, PropFillBackOpacity);
    // The clamp keeps the stop's position between 0 and 1.
    const int focus = std::clamp(getProp(PropFillFocus), -100, 100);
    const double place = std::abs(focus) / 100.0;
    const Color &outer = focus < 0 ? second : first, &inner = focus < 0 ? first : second;
    GradientStops stops;
    // The inner colour lies at the focus, and the outer one on each side where there is room.
    // Focus 50 gives outer 0, inner 0.5, outer 1; focus 100 gives outer 0, inner 1; focus 0 gives
    // inner 0, outer 1. With -100 the second colour is the outer one and so comes first.
    if (place > 0)
        stops.append({ outer, 0 });
    stops.append({ inner, place });
    if (place < 1)
        stops.append({ outer, 1 });

    Fill fill(FillGradient);
    fill.setStops(stops);
    fill.setRotateWithShape(!isStated(PropRotateFill) || getProp(PropRotateFill));
    if (kind == OldFillShapePath || kind == OldFillCenterPath || kind == FillKindPath) {
        const double left = getProp(PropFillToLeft) / Fixed, top = getProp(PropFillToTop) / Fixed;
        fill.setShadeType(kind == OldFillShapePath ? ShadeShape : ShadeRect);
        // The last two sides are derived from left and top: a left of 16384 is 0.25 and gives
        // 0.75.
        fill.setFocusRectangle({ left, top, 1 - left, 1 - top });
        return fill;
    }
    // With onlyOwn an unsaid angle would read as 0, so 90 is put in its place; otherwise the bag's
    // own default counts.
    const double degrees = (isStated(PropFillAngle) || !m_onlyOwn) ? getProp(PropFillAngle) / Fixed : 90;
    fill.setShadeType(ShadeLinear);
    fill.setLinearAngle(PositiveFixedAngle::fromDegree(degrees));
    fill.setAngleScaled(false);
    return fill;
}

Fill KShapePropDataImpl::createFillFromProp()
{
    // A bag that mentions none of these gives a default Fill, which is different from Fill::No,
    // the answer for a fill that is switched off.
    const bool saysSomething
        = isStated(PropFilled) || isStated(PropFillKind) || isStated(PropFillColor) || isStated(PropFillPicture);
    if (m_isGroup || m_isPicture || !saysSomething)
        return {};
    // Switched off wins over any kind, colour or picture that the bag also states.
    if (isStated(PropFilled) && !getProp(PropFilled))
        return Fill::No;
    const int kind = getProp(PropFillKind);
    auto *atom = reinterpret_cast<IKBlipAtom *>(getObject(PropFillPicture));
    switch (kind) {
    case FillKindNone:
        return {};
    case OldFillBackground:
        return Fill(FillBackground);
    case OldFillPattern:
    case OldFillTexture:
    case OldFillPicture: {
        // Without a picture the fill becomes the plain colour at the end, as for kinds that the
        // switch doesn't know.
        if (!atom)
            break;
        Fill fill(FillPicture);
        Blip blip(atom);
        // Has to run before setBlip, so that the fill gets the blip with what a derived class
        // changed in it.
        refreshRecolorFill(blip);
        fill.setBlip(blip);
        fill.setStretched(kind == OldFillPicture);
        fill.setRotateWithShape(!isStated(PropRotateFill) || getProp(PropRotateFill));
        return fill;
    }
    case 4:
    case OldFillShapePath:
    case OldFillCenterPath:
    case OldFillLinear:
    case 8:
    case FillKindLinear:
    case FillKindPath:
        // gradient() itself separates the path kinds; the others that arrive here become linear.
        return gradient(kind);
    default:
        break;
    }
    return Fill(color(PropFillColor, PropFillOpacity));
}

Outline KShapePropDataImpl::createOutlineFromProp(bool allMembers, bool withFill)
{
    Outline line;
    if (m_isGroup)
        return line;
    if (isStated(PropLine) && !getProp(PropLine)) {
        line.setFill(Fill::No);
        return line;
    }
    const auto wanted = [&](uint32_t id) { return allMembers || isStated(id); };
    // A stated PropLine is on at this point, since the off case has returned. It is enough to
    // write the colour, even when no colour is stated.
    if (withFill && (wanted(PropLineColor) || isStated(PropLine)))
        line.setFill(Fill(color(PropLineColor, PropLineOpacity)));
    if (wanted(PropLineWidth))
        line.setWidth(getProp(PropLineWidth));
    if (wanted(PropLineCompound))
        line.setCompoundLine(CompoundLine(compoundOfOld(getProp(PropLineCompound))));
    if (wanted(PropLineDash))
        line.setDashType(LineDashType(dashOfOld(getProp(PropLineDash))));
    if (wanted(PropLineCap))
        line.setEndingCap(LineCap(capOfOld(getProp(PropLineCap))));
    if (wanted(PropLineJoin))
        line.setJoinType(LineJoinType(joinOfOld(getProp(PropLineJoin))));
    // Values from the bag are forced into the range of the enum before the cast, so 99 becomes the
    // last value and -1 the first.
    const auto ranged = [&](uint32_t id, int last) { return std::clamp(getProp(id), 0, last); };
    if (wanted(PropHeadEnd))
        line.setHeadEnd(LineEndType(ranged(PropHeadEnd, EndArrow)));
    if (wanted(PropHeadWidth))
        line.setHeadEndWidth(LineEndWidth(ranged(PropHeadWidth, EndWide)));
    if (wanted(PropHeadLength))
        line.setHeadEndLength(LineEndLength(ranged(PropHeadLength, EndLong)));
    if (wanted(PropTailEnd))
        line.setTailEnd(LineEndType(ranged(PropTailEnd, EndArrow)));
    if (wanted(PropTailWidth))
        line.setTailEndWidth(LineEndWidth(ranged(PropTailWidth, EndWide)));
    if (wanted(PropTailLength))
        line.setTailEndLength(LineEndLength(ranged(PropTailLength, EndLong)));
    return line;
}

void KShapePropDataImpl::refreshRecolorFill(Blip &)
{
}

void KShapePropDataImpl::refreshPropToShadow(EffectList &effects)
{
    // Three cases: unsaid leaves the effects as they are, 0 removes an outer shadow, and anything
    // else sets a new one.
    if (!isStated(PropShadow))
        return;
    if (!getProp(PropShadow)) {
        effects.removeOuterShadow();
        return;
    }
    const double x = getProp(PropShadowX), y = getProp(PropShadowY);
    OuterShadowEffect shadow;
    shadow.color = isStated(PropShadowColor) ? color(PropShadowColor, PropShadowOpacity) : Color::fromRgb(0x808080);
    // The offsets become length and angle: x = 3, y = 4 gives distance 5 and about 53 degrees.
    shadow.distance = std::hypot(x, y);
    shadow.direction = PositiveFixedAngle::fromDegree(std::atan2(y, x) * 180 / 3.14159265358979323846);
    shadow.alignment = AlignCenter;
    shadow.rotateWithShape = false;
    effects.setOuterShadow(shadow);
}

bool KShapePropDataImpl::needTextBox() const
{
    // Relies on the ids from PropInsetLeft to PropTextRotation being consecutive; a property added
    // between them counts as text too.
    for (uint32_t id = PropInsetLeft; id <= PropTextRotation; ++id) {
        if (isStated(id))
            return true;
    }
    return isStated(PropFitShape) || isStated(PropFitText);
}

void KShapePropDataImpl::refreshPropToTextBox(AbstractShape &shape)
{
    IKTextFrame *frame = nullptr;
    // The frame is made first so that GetTextFrame has one to return.
    shape.makeTextFrame();
    if (FAILED(shape.GetTextFrame(&frame)))
        return;
    // Insets go from EMU to whole twips, so 91440 becomes 144; -1 stands for a side that the bag
    // doesn't state.
    const auto pad = [this](uint32_t id) { return isStated(id) ? int(std::lround(getProp(id) / EmuPerTwip)) : -1; };
    frame->SetTextBoxPad({ pad(PropInsetLeft), pad(PropInsetTop), pad(PropInsetRight), pad(PropInsetBottom) });
    if (isStated(PropTextWrap))
        frame->SetWrapText(getProp(PropTextWrap));
    if (isStated(PropTextAnchor))
        frame->SetVerticalAnchor(getProp(PropTextAnchor));
    if (isStated(PropTextFlow))
        frame->SetOrientation(getProp(PropTextFlow));
    // Fitting the shape goes before fitting the text when both are on. With neither on, the
    // frame's present setting stays.
    if (isStated(PropFitShape) && getProp(PropFitShape))
        frame->SetAutoSize(1);
    else if (isStated(PropFitText) && getProp(PropFitText))
        frame->SetAutoSize(2);
    refreshTextBoxRot(shape.textFrameProperty());
}

}
