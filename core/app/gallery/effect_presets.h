#pragma once
// Ready-made shadows, reflections, glows and soft edges, as entries that show what they look like.
#include "core/drawing/effect.h"

#include <QString>

#include <functional>
#include <vector>

class KGalleryAbstractModel;
class KGalleryModelAbstractItem;
struct KShapeSample;

enum KEffectKind { ShadowEffects, ReflectionEffects, GlowEffects, SoftEdgeEffects };

struct KEffectPreset {
    QString name;
    std::function<void(drawing::EffectList &)> apply; ///< null for headings
};

/// Each replaces effects of its kind and leaves the others.
std::vector<KEffectPreset> effectPresets(KEffectKind kind);
/// The preset that gives just these effects; -1 when none does.
int presetOf(const std::vector<KEffectPreset> &presets, const drawing::EffectList &effects);
/// One entry for each preset. ofText: on a letter in place of a shape.
void addEffectItems(KGalleryAbstractModel *model, const std::vector<KEffectPreset> &presets, bool ofText);

/// A look on a small shape; roomy leaves space for effects.
KGalleryModelAbstractItem *createSampleItem(KGalleryAbstractModel *model, const KShapeSample &sample, const QString &name, bool roomy);
