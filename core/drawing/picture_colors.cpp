/*
 * Reads and changes the picture a shape shows and the way an effect list recolours it. The colour
 * mode is not stored anywhere: it is worked out from the effects present and set by removing and
 * adding them. The watermark mode and the light use the same LuminanceEffect, so setting one can
 * change what the other reads.
 */
#include "core/drawing/picture_colors.h"

#include "core/drawing/shape.h"
#include "core/layer/change_hints.h"

#include <cmath>

namespace drawing {

constexpr double kWatermark[] = { 0.7, -0.7 }; // brightness, contrast

bool hasPicture(const AbstractShape *shape)
{
    // Add-ins show their own.
    return shape && !shape->isWebExtensionHostShape() && (shape->isPicture() || shape->fill().type() == FillPicture);
}

Fill pictureOf(const AbstractShape *shape)
{
    return !hasPicture(shape) ? Fill() : shape->isPicture() ? shape->picture() : shape->fill();
}

void setPictureOf(AbstractShape *shape, const Fill &picture)
{
    shape->isPicture() ? shape->setPicture(picture) : shape->setFill(picture);
    shape->notifyModelChanged(ChangeHint::Fill);
}

PictureColors pictureColors(const Effects &effects)
{
    const auto *levels = effects.find<BiLevelEffect>();
    const auto *light = effects.find<LuminanceEffect>();
    // Black and white wins over greyscale, and that over the watermark. A threshold of 0.3 gives
    // Other.
    if (levels)
        return effectValueEqual(levels->threshold, 0.5) ? PictureColors::BlackAndWhite : PictureColors::Other;
    if (effects.find<GrayscaleEffect>())
        return PictureColors::Grayscale;
    const bool isWatermark = light && std::abs(light->brightness - kWatermark[0]) < 0.001
        && std::abs(light->contrast - kWatermark[1]) < 0.001;
    return isWatermark ? PictureColors::Watermark : PictureColors::Automatic;
}

void setPictureColors(Effects &effects, PictureColors colors)
{
    // Asked before the removals below. A luminance that reads as the watermark goes with its mode,
    // while a light of 0.2 and 0 survives the change.
    if (pictureColors(effects) == PictureColors::Watermark)
        effects.removeAll(EffectLuminance);
    effects.removeAll(EffectGrayscale);
    effects.removeAll(EffectBiLevel);
    if (colors == PictureColors::Grayscale)
        effects.append(new GrayscaleEffect);
    else if (colors == PictureColors::BlackAndWhite)
        effects.append(new BiLevelEffect(0.5));
    else if (colors == PictureColors::Watermark)
        effects.replaceFirst(new LuminanceEffect(kWatermark[0], kWatermark[1]));
}

LuminanceEffect lightOf(const Effects &effects)
{
    const auto *light = effects.find<LuminanceEffect>();
    return light ? *light : LuminanceEffect();
}

void setLight(Effects &effects, const LuminanceEffect &light)
{
    // No light is kept as no effect, for which lightOf gives the default.
    if (effectValueEqual(light.brightness, 0) && effectValueEqual(light.contrast, 0))
        effects.removeAll(EffectLuminance);
    else
        effects.replaceFirst(new LuminanceEffect(light));
}

void setClearColor(Effects &effects, const Color &color)
{
    ColorChangeEffect change;
    // Both ends have the same colour and differ just in opacity.
    change.from = change.to = color;
    change.to.setOpacity(0);
    effects.replaceFirst(change.clone());
}

}
