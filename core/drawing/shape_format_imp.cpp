/*
 * Reads and writes shape properties that arrive as QVariant, and gives the helpers for fill, line
 * and effect formats. Setters check the value first, then whether the shape allows the change;
 * those that alter place, rotation or geometry end in moved(), which reports it and lets
 * connectors follow. The Imp_Helper functions pick the format implementation of the shape's tree
 * or a plain one, and work on opacity and placeholder colours of fills and effects that the caller
 * owns.
 */
#include "core/drawing/api_factory.h"
#include "core/drawing/connector.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/geometry_2d.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"

#include <algorithm>
#include <cmath>

using namespace drawing;

namespace {

// Automation's true is -1, not 1.
constexpr int Yes = -1, No = 0;

// To be called after the shape has changed, since connectors are laid anew from its present state.
// A shape in no tree, or in one without connectors, is only notified. It returns S_OK so that
// setters can end with it.
HRESULT moved(AbstractShape *shape, unsigned hint = ChangeHint::Anchor)
{
    shape->notifyModelChanged(hint);
    ShapeTree *tree = shape->shapeTree();
    if (tree && !tree->connectors().empty())
        KConnectHelper2::UpdateAllConnections(shape);
    return S_OK;
}

template <class F>
bool anyPath(AbstractShape *shape, F &&isWanted)
{
    // Only the flags of the paths matter here, not their points, so a fixed square of one inch in
    // EMU stands in for the real size. A shape of zero width is thus judged like any other.
    // Without paths the answer is false.
    const PathItemList paths = shape->geometry2D().paths({ 914400, 914400 });
    return std::any_of(paths.begin(), paths.end(), isWanted);
}

// Only a scheme colour that names the placeholder is exchanged; all others come back unchanged.
// The transforms of the old colour are added to those that the new one already has, so a darkened
// placeholder becomes a darkened accent.
Color replaced(const Color &color, const Color &placeholder)
{
    if (color.isEmpty() || color.type() != Color::TypeScheme || color.getScheme() != Color::PlaceholderColor)
        return color;
    Color answer = placeholder;
    for (const Color::Transform &t : color.transforms())
        answer.addTransform(t.operation, t.value);
    return answer;
}

}

// Makes a getter and a setter for one side of the place as seen. The last argument is a call on
// the QRectF and must use the name emu, the setter's local value. Infinite and NaN values are
// refused before they reach the place.
#define EDGE(Name, get, set)                                                                                           \
    HRESULT Shape_Imp::_get_##Name(Shape *shape, QVariant &value)                                                      \
    {                                                                                                                  \
        value = seenPlace(*shape).get();                                                                                 \
        return S_OK;                                                                                                   \
    }                                                                                                                  \
    HRESULT Shape_Imp::_put_##Name(Shape *shape, const QVariant &value)                                                \
    {                                                                                                                  \
        const double emu = value.toDouble();                                                                           \
        if (!std::isfinite(emu))                                                                                       \
            return E_INVALIDARG;                                                                                       \
        QRectF place = seenPlace(*shape);                                                                              \
        place.set;                                                                                                     \
        setSeenPlace(*shape, place);                                                                                   \
        return moved(shape);                                                                                           \
    }
// The move calls keep the size, the set calls keep the left or top edge. With left 100 and width
// 50, ShapeLeft = 200 gives 200 to 250, while ShapeWidth = 80 gives 100 to 180. Negative sizes
// become 0.
EDGE(ShapeLeft, left, moveLeft(emu))
EDGE(ShapeTop, top, moveTop(emu))
EDGE(ShapeWidth, width, setWidth(std::max(0.0, emu)))
EDGE(ShapeHeight, height, setHeight(std::max(0.0, emu)))
#undef EDGE

HRESULT Shape_Imp::_get_ShapeRotation(Shape *shape, QVariant &value)
{
    value = shape->rotation().degree();
    return S_OK;
}

HRESULT Shape_Imp::_put_ShapeRotation(Shape *shape, const QVariant &value)
{
    const double degrees = value.toDouble();
    if (!std::isfinite(degrees))
        return E_INVALIDARG;
    if (!shape->canRotate())
        return E_ACCESSDENIED;
    // fmod() keeps the sign: 810 becomes 90 and -450 becomes -90. It needs the check for finite
    // values above, since the remainder of infinity is NaN.
    turnTo(*shape, Angle(PositiveFixedAngle::fromDegree(std::fmod(degrees, 360)).value()));
    return moved(shape, ChangeHint::Anchor | ChangeHint::Rotation);
}

HRESULT Shape_Imp::_get_LockAspectRatio(Shape *shape, QVariant &value)
{
    value = shape->testLock(LockAspect) ? Yes : No;
    return S_OK;
}

HRESULT Shape_Imp::_put_LockAspectRatio(Shape *shape, const QVariant &value)
{
    // No moved() here: the lock changes neither place nor outline, so connectors have nothing to
    // follow.
    shape->setLock(LockAspect, value.toInt());
    return S_OK;
}

// The number is a PresetShapeType or a text warp, not the old file number that
// AbstractShape::SetShapeType() takes. An unknown number is reported before a refusal. Tables,
// charts and other graphic data, groups and locked shapes keep their geometry.
HRESULT Shape_Imp::_put_ShapeType(Shape *shape, const QVariant &value)
{
    const int type = value.toInt();
    if (!isPresetShape(type) && !isTextWarp(type))
        return E_INVALIDARG;
    if (shape->testLock(LockChangeType) || shape->hasGraphicData() || shape->isGroupShape())
        return E_ACCESSDENIED;
    shape->setPresetGeometry(PresetShapeType(type));
    return moved(shape, ChangeHint::Geometry);
}

bool Shape_Imp::_isGeoFillOK(Shape *shape)
{
    // Groups pass without a look at their own paths. Any other shape needs at least one path that
    // takes a fill, so a plain stroked line fails here but passes _isGeoShadowOK().
    return shape->isGroupShape() || anyPath(shape, [](const PainterPathItem &item) { return item.fill; });
}

bool Shape_Imp::_isGeoShadowOK(Shape *shape)
{
    return shape->isGroupShape()
        || anyPath(shape, [](const PainterPathItem &item) { return item.fill || item.stroke; });
}

bool Shape_Imp::_isGeo3DOK(Shape *shape)
{
    return !shape->isGroupShape() && shape->geometry2D().extrusionOK();
}

// Any missing link, from a null shape to a factory without an implementation of its own, leads to
// the plain one. That object is static and shared by all such shapes: callers must not delete it
// or keep one shape's state in it.
KFillFormat_Imp *Imp_Helper::GetFillFormatImp(AbstractShape *shape)
{
    static KFillFormat_Imp plain;
    ShapeTree *tree = shape ? shape->shapeTree() : nullptr;
    ShapeTreeApiFactory *factory = tree ? tree->getApiFactory() : nullptr;
    KFillFormat_Imp *own = factory ? factory->GetFillFormatImp() : nullptr;
    return own ? own : &plain;
}

KLineFormat_Imp *Imp_Helper::GetLineFormatImp(AbstractShape *shape)
{
    static KLineFormat_Imp plain;
    ShapeTree *tree = shape ? shape->shapeTree() : nullptr;
    ShapeTreeApiFactory *factory = tree ? tree->getApiFactory() : nullptr;
    KLineFormat_Imp *own = factory ? factory->GetLineFormatImp() : nullptr;
    return own ? own : &plain;
}

// The result is opacity in percent: 100 is opaque, 0 is invisible, and 0.756 gives 76. A picture
// keeps it in an effect, and without that effect it is opaque. A gradient is judged by its first
// stop alone.
int Imp_Helper::_getTransparency(const Fill &fill)
{
    double opacity = 1;
    if (fill.type() == FillPicture) {
        const auto effects = fill.blip().effects();
        if (const auto *alpha = effects.find<AlphaModulateFixedEffect>())
            opacity = alpha->amount;
    } else if (fill.type() == FillGradient) {
        opacity = fill.stops().isEmpty() ? 1 : fill.stops().first().color.opacity();
    } else {
        opacity = fill.color().opacity();
    }
    return int(std::lround(opacity * 100));
}

// Takes the same scale as _getTransparency() returns; 150 is cut to 100 and -5 to 0.
void Imp_Helper::_setTransparency(Fill &fill, int percent)
{
    const double opacity = std::clamp(percent, 0, 100) / 100.0;
    if (fill.type() == FillPicture) {
        Effects &effects = fill.mutableBlip().mutableEffects();
        // Full opacity is stored as the absence of the effect, which _getTransparency() reads as
        // 100.
        if (opacity < 1)
            effects.replaceFirst(new AlphaModulateFixedEffect(opacity));
        else
            effects.removeAll(EffectAlphaModFix);
    } else if (fill.type() == FillGradient) {
        // All stops get the same opacity, so differences between them are lost. The list is a copy
        // and has to be put back with setStops().
        GradientStops stops = fill.stops();
        for (GradientStop &stop : stops)
            stop.color.setOpacity(opacity);
        fill.setStops(stops);
    } else if (fill.hasColor()) {
        Color color = fill.color();
        color.setOpacity(opacity);
        fill.setColor(color);
    }
}

// For a new colour that must not change how much shows through: blue set over a half-transparent
// red becomes a half-transparent blue, whatever opacity blue came with.
Color Imp_Helper::_getColorWithAlpha(const Color &fresh, const Color &old)
{
    Color color = fresh;
    color.setOpacity(old.opacity());
    return color;
}

// An empty colour leaves the placeholders in place. The three tests don't exclude each other,
// since one fill can have both a colour and a background colour.
void Imp_Helper::_replaceFillPhColor(Fill &fill, const Color &color)
{
    if (color.isEmpty())
        return;
    if (fill.hasColor())
        fill.setColor(replaced(fill.color(), color));
    if (fill.hasBackgroundColor())
        fill.setBackgroundColor(replaced(fill.backgroundColor(), color));
    if (fill.hasStops()) {
        GradientStops stops = fill.stops();
        for (GradientStop &stop : stops)
            stop.color = replaced(stop.color, color);
        fill.setStops(stops);
    }
}

void Imp_Helper::_replaceEffectPhColor(EffectList &effects, const Color &color)
{
    if (color.isEmpty())
        return;
// Asks has…() first, so that mutable…() is called only for effects that are there. The names are
// pasted together, so each M() needs all three accessors and a color member.
#define M(Name)                                                                                                        \
    if (effects.has##Name())                                                                                           \
        effects.mutable##Name().color = replaced(effects.get##Name()->color, color);
    M(Glow)
    M(InnerShadow)
    M(OuterShadow)
    M(PresetShadow)
#undef M
}
