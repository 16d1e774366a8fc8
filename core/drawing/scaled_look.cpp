/*
 * Multiplies the lengths in outlines, effects and 3D bodies by one factor. Each overload takes its
 * value by copy, changes the copy and returns it, so the caller's value stays as it was. The has
 * tests come first because a write would turn an open length into a stated one, which then no
 * longer follows what it is inherited from.
 */
#include "core/drawing/scaled_look.h"

namespace drawing {

Outline scaled(Outline line, double factor)
{
    if (line.hasWidth())
        line.setWidth(line.width() * factor);
    return line;
}

EffectList scaled(EffectList effects, double factor)
{
    if (effects.hasBlur())
        effects.mutableBlur().radius *= factor;
    if (effects.hasGlow())
        effects.mutableGlow().radius *= factor;
    if (effects.hasSoftEdges())
        effects.mutableSoftEdges().radius *= factor;
    if (effects.hasPresetShadow())
        effects.mutablePresetShadow().distance *= factor;
    // Generic, since the three effects are different types that share these two member names.
    const auto scaleShadow = [factor](auto &effect) {
        effect.blurRadius *= factor;
        effect.distance *= factor;
    };
    if (effects.hasInnerShadow())
        scaleShadow(effects.mutableInnerShadow());
    if (effects.hasOuterShadow())
        scaleShadow(effects.mutableOuterShadow());
    if (effects.hasReflection())
        scaleShadow(effects.mutableReflection());
    return effects;
}

Shape3D scaled(Shape3D body, double factor)
{
    // The preset stays, so the bevel keeps its form and changes only in size.
    const auto bevel = [factor](Bevel edge) {
        edge.width *= factor;
        edge.height *= factor;
        return edge;
    };
    if (body.hasTopBevel())
        body.setTopBevel(bevel(body.topBevel()));
    if (body.hasBottomBevel())
        body.setBottomBevel(bevel(body.bottomBevel()));
    if (body.hasContourWidth())
        body.setContourWidth(body.contourWidth() * factor);
    if (body.hasExtrusionHeight())
        body.setExtrusionHeight(body.extrusionHeight() * factor);
    if (body.hasShapeDepth())
        body.setShapeDepth(body.shapeDepth() * factor);
    return body;
}

}
