#pragma once
#include "core/drawing/color.h"
#include "vyn/animation/model/markup_element.h"
#include "vyn/animation/presets/presets.h"

/// What the table says, as files hold it. variant: null for presets without any.
std::vector<MarkupElement> behavioursOf(const EffectCatalogueEntry &preset, const EffectCatalogueEntry::Variant *variant, unsigned shape);

drawing::Color colorOf(const MarkupElement &element);
MarkupElement markupOf(const drawing::Color &color);
