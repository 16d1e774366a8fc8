/*
 * Builds the lists of ready-made shadows, reflections, glows and soft edges, shows them as gallery
 * cells and finds the one that an effect list already has. A preset is a name with a function that
 * changes an effect list; one without a function is a heading. The same functions serve the
 * painting of samples and the matching in presetOf, so a cell and its match can't drift apart.
 * Headings count in the index too, which keeps positions in a preset list equal to those in a
 * model that was empty before addEffectItems filled it.
 */
#include "core/app/gallery/effect_presets.h"

#include "core/app/command/command.h"
#include "core/app/gallery/gallery_model.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/draw_help.h"
#include "core/base/units.h"

#include <QCoreApplication>
#include <QPainter>

using namespace drawing;

namespace {

using Presets = std::vector<KEffectPreset>;

/// A cell that shows a look on a small shape.
class SampleItem : public KGalleryModelAbstractItem {
public:
    SampleItem(KGalleryAbstractModel *model, const KShapeSample &sample, const QString &name, bool enlarge)
        : KGalleryModelAbstractItem(model)
        , m_sample(sample)
        , m_enlarge(enlarge)
    {
        setDetail(name);
        setHSpace(px(4));
        setVSpace(px(4));
    }
    // In unscaled units, a roomy cell is 56 by 52, which leaves space around the shape for effects
    // that reach beyond its outline; a small one is 24 by 24.
    QSize sizeHint(ViewType) const override { return m_enlarge ? QSize(px(56), px(52)) : QSize(px(24), px(24)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // Small samples are painted straight into the view each time and never touch the cached
        // picture.
        if (!m_enlarge)
            return m_sample.paint(painter, rect.adjusted(px(3), px(3), -px(3), -px(3)));
        // Painted once: soft edges and shadows cost more than the list may take while it scrolls.
        if (m_picture.size() != rect.size() || m_dark != KAppSkin::instance()->isDarkSkin()) {
            m_dark = KAppSkin::instance()->isDarkSkin();
            m_picture = QPixmap(rect.size());
            // A new pixmap holds undefined pixels, so it has to be cleared before painting.
            // Transparent also lets the cell's background show through around the shape.
            m_picture.fill(Qt::transparent);
            // Lives only in this block: the painter must have ended before the pixmap is drawn
            // below.
            QPainter own(&m_picture);
            // Counts from the pixmap's own origin, not from where the cell lies in the view. The
            // margins take 30 off the width and 28 off the height, so 56 by 52 leaves a shape of
            // 26 by 24.
            const QRectF shape = QRectF(QPointF(), rect.size()).adjusted(px(15), px(13), -px(15), -px(15));
            m_sample.paint(&own, shape, KQIVStyle::dpi() * 0.9);
        }
        painter->drawPixmap(rect, m_picture);
    }

private:
    KShapeSample m_sample;
    // Null until the first drawing, so the size check then fails and the picture gets painted
    // whatever m_dark holds.
    QPixmap m_picture;
    bool m_enlarge, m_dark = false;
};

Presets shadowPresets()
{
    // The context must be the same as in the QT_TRANSLATE_NOOP marks below, or the marked names
    // won't be found in the translations.
    const auto tr = [](const char *text) { return QCoreApplication::translate("KxPresetsCombobox", text); };
    // Shadows come in three kinds that can stand side by side in a list. Each shadow preset
    // removes all three first, so going from an inner to an outer one doesn't leave both.
    const auto clear = [](EffectList &effects) {
        effects.removeOuterShadow();
        effects.removeInnerShadow();
        effects.removePresetShadow();
    };
    const auto black = [](double opacity) {
        Color color(Color::PresetBlack);
        color.setOpacity(opacity);
        return color;
    };
    // A heading, the entry that takes the shadow away, then the heading of the first group. Index
    // 1 is therefore "none", and the first real shadow has index 3.
    Presets presets { { tr("No Shadow"), nullptr }, { tr("No Shadow"), clear }, { tr("Outer"), nullptr } };
    // Where the shadow falls, and the corner that stays with the shape.
    const struct {
        const char *name;
        double angle, distance;
        RectangleAlignment alignment;
    } sides[] = {
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Bottom Right"), 45, 3, AlignTopLeft }, { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Bottom"), 90, 3, AlignTop },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Bottom Left"), 135, 3, AlignTopRight }, { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Right"), 0, 3, AlignLeft },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Center"), 0, 0, AlignCenter }, { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Left"), 180, 3, AlignRight },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Top Right"), 315, 3, AlignBottomLeft }, { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Top"), 270, 3, AlignBottom },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Offset: Top Left"), 225, 3, AlignBottomRight },
    };
    for (const auto &side : sides) {
        // Captures by value, which copies the table row behind the reference as well: the function
        // is called long after the local table is gone.
        presets.push_back({ tr(side.name), [=](EffectList &effects) {
                               clear(effects);
                               OuterShadowEffect shadow;
                               shadow.color = black(0.4);
                               // The centred shadow has no distance to make it show, so it gets
                               // more blur, 5 points instead of 4, and below a size of 102 percent
                               // to look out on all sides.
                               shadow.blurRadius = (side.distance ? 4 : 5) * EmuPerPoint;
                               shadow.distance = side.distance * EmuPerPoint;
                               shadow.direction.setDegree(side.angle);
                               shadow.alignment = side.alignment;
                               shadow.rotateWithShape = false;
                               if (!side.distance)
                                   shadow.horizontalScale = shadow.verticalScale = 1.02;
                               effects.setOuterShadow(shadow);
                           } });
    }
    presets.push_back({ tr("Inner"), nullptr });
    for (const auto &side : sides) {
        // Works on the translated text: the word changes only where the translated name contains
        // the translation of "Offset" as it stands.
        presets.push_back({ tr(side.name).replace(tr("Offset"), tr("Inside")), [=](EffectList &effects) {
                               clear(effects);
                               InnerShadowEffect shadow;
                               shadow.color = black(0.5);
                               shadow.blurRadius = (side.distance ? 5 : 9) * EmuPerPoint;
                               shadow.distance = side.distance ? 4 * EmuPerPoint : 0;
                               // The opposite of the outer direction, as an inner shadow lies
                               // along the edge it is pushed away from: "Bottom" has 90 in the
                               // table and gets 270, upwards, which darkens the bottom edge.
                               shadow.direction.setDegree(side.angle + 180);
                               effects.setInnerShadow(shadow);
                           } });
    }
    presets.push_back({ tr("Perspective"), nullptr });
    // The height is a vertical scale: 0.23 flattens the shadow to 23 percent, and a negative value
    // also flips it, so that it falls below the shape. The skew leans it sideways.
    const struct {
        const char *name;
        double height, skew, angle, distance;
        RectangleAlignment alignment;
    } cast[] = {
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Perspective: Upper Left"), 0.23, 20, 225, 0, AlignBottomRight },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Perspective: Upper Right"), 0.23, -20, 315, 0, AlignBottomLeft },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Perspective: Below"), -0.09, 0, 90, 12, AlignBottom },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Perspective: Lower Left"), -0.23, 13, 135, 1, AlignBottomRight },
        { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Perspective: Lower Right"), -0.23, -13, 45, 1, AlignBottomLeft },
    };
    for (const auto &side : cast) {
        presets.push_back({ tr(side.name), [=](EffectList &effects) {
                               clear(effects);
                               OuterShadowEffect shadow;
                               shadow.color = black(0.25);
                               shadow.blurRadius = 6 * EmuPerPoint;
                               shadow.distance = side.distance * EmuPerPoint;
                               shadow.direction.setDegree(side.angle);
                               shadow.verticalScale = side.height;
                               shadow.horizontalSkew.setDegree(side.skew);
                               shadow.alignment = side.alignment;
                               shadow.rotateWithShape = false;
                               effects.setOuterShadow(shadow);
                           } });
    }
    return presets;
}

Presets reflectionPresets()
{
    const auto tr = [](const char *text) { return QCoreApplication::translate("KxPresetsCombobox", text); };
    Presets presets { { tr("No Reflection"), nullptr }, { tr("No Reflection"), [](EffectList &effects) { effects.removeReflection(); } },
        { tr("Reflection Variations"), nullptr } };
    const char *sizes[] = { QT_TRANSLATE_NOOP("KxPresetsCombobox", "Tight Reflection"), QT_TRANSLATE_NOOP("KxPresetsCombobox", "Half Reflection"), QT_TRANSLATE_NOOP("KxPresetsCombobox", "Full Reflection") };
    const double opacity[] = { 0.52, 0.5, 0.5 }, reach[] = { 0.35, 0.55, 0.9 };
    // The outer loop gives the rows and the inner one the three columns. Half Reflection at 4
    // points is thus entry 3 + 3 + 1 = 7.
    for (double distance : { 0.0, 4.0, 8.0 }) {
        for (int i = 0; i < 3; ++i) {
            const QString name = distance ? tr("%1: %2 point offset").arg(tr(sizes[i])).arg(distance) : tr("%1: Touching").arg(tr(sizes[i]));
            presets.push_back({ name, [=](EffectList &effects) {
                                   ReflectionEffect reflection;
                                   reflection.blurRadius = 0.5 * EmuPerPoint;
                                   reflection.startOpacity = opacity[i];
                                   reflection.endOpacity = 0.003;
                                   reflection.endPosition = reach[i];
                                   reflection.distance = distance * EmuPerPoint;
                                   reflection.direction.setDegree(90);
                                   // Mirrors the shape top to bottom; together with the direction
                                   // of 90 degrees, a distance moves the mirror image down, away
                                   // from the shape.
                                   reflection.verticalScale = -1;
                                   reflection.alignment = AlignBottomLeft;
                                   reflection.rotateWithShape = false;
                                   effects.setReflection(reflection);
                               } });
        }
    }
    return presets;
}

Presets glowPresets()
{
    const auto tr = [](const char *text) { return QCoreApplication::translate("KxPresetsCombobox", text); };
    Presets presets { { tr("No Glow"), nullptr }, { tr("No Glow"), [](EffectList &effects) { effects.removeGlow(); } }, { tr("Glow Variations"), nullptr } };
    // One row for each radius, one column for each accent: 8 points with the third accent is entry
    // 3 + 6 + 2 = 11. A change in the number of radii or accents also changes the count that
    // addEffectItems tests.
    for (int radius : { 5, 8, 11, 18 }) {
        for (int accent = 0; accent < 6; ++accent) {
            presets.push_back({ tr("%1 point; Accent color %2").arg(radius).arg(accent + 1), [=](EffectList &effects) {
                                   GlowEffect glow;
                                   // Refers to the theme instead of a fixed colour, so the glow
                                   // follows a change of theme. The sum relies on the six accents
                                   // being consecutive in the enumeration.
                                   glow.color = Color(Color::SchemeColor(Color::Accent1 + accent));
                                   glow.color.addTransform(Color::SatMod, 1.75);
                                   glow.color.setOpacity(0.4);
                                   glow.radius = radius * EmuPerPoint;
                                   effects.setGlow(glow);
                               } });
        }
    }
    return presets;
}

Presets softEdgePresets()
{
    const auto tr = [](const char *text) { return QCoreApplication::translate("KxPresetsCombobox", text); };
    Presets presets { { tr("No Soft Edges"), nullptr }, { tr("No Soft Edges"), [](EffectList &effects) { effects.removeSoftEdges(); } },
        { tr("Soft Edge Variations"), nullptr } };
    for (double radius : { 1.0, 2.5, 5.0, 10.0, 25.0, 50.0 }) {
        presets.push_back({ tr("%1 point").arg(radius), [=](EffectList &effects) {
                               SoftEdgesEffect soft;
                               soft.radius = radius * EmuPerPoint;
                               effects.setSoftEdges(soft);
                           } });
    }
    return presets;
}

}

// Builds the list anew at each call, with names in the language of that moment. A kind without
// presets gives an empty list, for which presetOf returns -1.
std::vector<KEffectPreset> effectPresets(KEffectKind kind)
{
    switch (kind) {
    case ShadowEffects: return shadowPresets();
    case ReflectionEffects: return reflectionPresets();
    case GlowEffects: return glowPresets();
    case SoftEdgeEffects: return softEdgePresets();
    }
    return {};
}

// Finds the preset that would change nothing: each is applied to a copy, and the first that leaves
// it equal is the match. Effects of other kinds stay in the copy and don't disturb, so a glow
// beside a shadow still lets the shadow be found. A list without any shadow matches index 1, and
// values that differ from all presets give -1.
int presetOf(const std::vector<KEffectPreset> &presets, const EffectList &effects)
{
    for (size_t i = 0; i < presets.size(); ++i) {
        if (!presets[i].apply)
            continue;
        EffectList changed = effects;
        presets[i].apply(changed);
        // Two lists without effects count as the same even where the comparison tells them apart.
        if (changed == effects || (changed.isEmpty() && effects.isEmpty()))
            return int(i);
    }
    return -1;
}

void addEffectItems(KGalleryAbstractModel *model, const std::vector<KEffectPreset> &presets, bool ofText)
{
    // Glows come in the theme's six accents.
    model->setColumns(presets.size() == 3 + 4 * 6 ? 6 : 3);
    // Adds exactly one element per preset, headings included; skipping one would shift all later
    // indexes against presetOf.
    for (const KEffectPreset &preset : presets) {
        if (!preset.apply) {
            model->addElement(new KGalleryModelTitleItem(preset.name, model));
            continue;
        }
        KShapeSample sample;
        sample.isLetter = ofText;
        // Samples start from the default effects, not from those of the selection, so a cell looks
        // the same whatever is selected.
        sample.effects = EffectList::defaultEffect();
        preset.apply(sample.effects);
        model->addElement(createSampleItem(model, sample, preset.name, true));
    }
    model->setDirty(false);
}

// The way for other sources to get such a cell, since its class is local to this one.
KGalleryModelAbstractItem *createSampleItem(KGalleryAbstractModel *model, const KShapeSample &sample, const QString &name, bool roomy)
{
    return new SampleItem(model, sample, name, roomy);
}
