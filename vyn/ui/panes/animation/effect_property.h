#pragma once
#include "vyn/animation/presets/preset_effects.h"

/// The one thing that can be set of effects beside their times, such as a direction or a colour, as far as all selected
/// ones have the same.
struct EffectPropertyValue {
    const EffectCatalogueEntry *preset = nullptr; ///< null: there is none, or they have different ones
    bool isOfPath = false; ///< whether a motion path moves with its shape
    QString label {}; ///< with the key for it
    QString text {}; ///< empty when the values differ
    drawing::Color color {}; ///< empty: a text is shown
    EffectFontStyle style {}; ///< how the text looks

    explicit operator bool() const { return preset || isOfPath; }
};
EffectPropertyValue readEffectPropertyValue();

/// "&Direction:"
QString propertyLabel(const EffectCatalogueEntry &preset);
/// "150% Horizontal"
QString textOfAmount(const KEzuEffect &effect, EffectCatalogueEntry::Option option);
