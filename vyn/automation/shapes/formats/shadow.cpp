/*
 * Flattens the shadow found in an effect list into plain fields, and writes them back as the
 * effect that matches kind. The constructor reads and store writes; in between, the fields can be
 * changed directly or through setOffset. Distance and direction are what is kept, and the x and y
 * offsets are worked out from them, with y pointing down. After store just one kind of shadow is
 * left in the list.
 */
#include "vyn/automation/shapes/formats/shadow.h"

#include "core/base/units.h"
#include <QtMath>

using namespace drawing;

Shadow::Shadow(const EffectList &effects)
{
    if (const OuterShadowEffect *outer = effects.getOuterShadow()) {
        kind = Outer;
        color = outer->color;
        blur = outer->blurRadius;
        distance = outer->distance;
        direction = outer->direction;
        scale = outer->horizontalScale;
        rotateWithShape = outer->rotateWithShape;
    } else if (const InnerShadowEffect *inner = effects.getInnerShadow()) {
        kind = Inner;
        color = inner->color;
        blur = inner->blurRadius;
        distance = inner->distance;
        direction = inner->direction;
    } else if (const PresetShadowEffect *preset = effects.getPresetShadow()) {
        kind = Preset;
        color = preset->color;
        distance = preset->distance;
        direction = preset->direction;
    } else {
        // kind stays None here, which store handles like Outer, so storing these defaults adds an
        // outer shadow. It falls straight down: offsetX gives 0 and offsetY four points.
        constexpr double FourPoints = 4 * EmuPerPoint;
        color = Color(Color::PresetBlack);
        color.setOpacity(0.43);
        blur = distance = FourPoints;
        direction.setDegree(90);
        rotateWithShape = false;
    }
}

void Shadow::store(EffectList &effects) const
{
    if (kind == Inner) {
        InnerShadowEffect &inner = effects.mutableInnerShadow();
        inner.color = color;
        inner.blurRadius = blur;
        inner.distance = distance;
        inner.direction = direction;
        effects.removeOuterShadow();
        effects.removePresetShadow();
    } else if (kind == Preset) {
        PresetShadowEffect &preset = effects.mutablePresetShadow();
        preset.color = color;
        preset.distance = distance;
        preset.direction = direction;
        effects.removeOuterShadow();
        effects.removeInnerShadow();
    } else {
        OuterShadowEffect &outer = effects.mutableOuterShadow();
        outer.color = color;
        outer.blurRadius = blur;
        outer.distance = distance;
        outer.direction = direction;
        // A cast shadow is as high as it was in proportion.
        const double proportion = outer.horizontalScale != 0 ? outer.verticalScale / outer.horizontalScale : 1;
        // Has to follow the proportion, which needs the old width. With stored scales of 1 and
        // -0.5 and a new scale of 2, the height becomes -1, so a mirrored shadow stays mirrored.
        outer.horizontalScale = scale;
        outer.verticalScale = scale * proportion;
        outer.rotateWithShape = rotateWithShape;
        effects.removeInnerShadow();
        effects.removePresetShadow();
    }
}

void Shadow::remove(EffectList &effects)
{
    // An empty list says "no effects", a null one would bring back those of the style.
    if (effects.isNull())
        effects = EffectList::defaultEffect();
    effects.removeOuterShadow();
    effects.removeInnerShadow();
    effects.removePresetShadow();
}

// In whole units, so that a shadow straight below isn't a little beside, too.

double Shadow::offsetX() const
{
    return std::round(distance * qCos(qDegreesToRadians(direction.degree())));
}

double Shadow::offsetY() const
{
    return std::round(distance * qSin(qDegreesToRadians(direction.degree())));
}

void Shadow::setOffset(double x, double y)
{
    distance = std::hypot(x, y);
    // A zero offset has no angle, so the old direction is kept for when the distance grows again.
    if (distance > 0)
        direction.setDegree(qRadiansToDegrees(std::atan2(y, x)));
}
