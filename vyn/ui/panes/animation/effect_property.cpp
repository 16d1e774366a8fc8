#include "vyn/ui/panes/animation/effect_property.h"

#include "core/runtime/texts.h"
#include "vyn/commands/animations/animations.h"

#include <QCoreApplication>
#include <QLocale>

#include <algorithm>
#include <cmath>

static QString translated(const char *text, const char *key)
{
    return NamedText { "vyn_vynshell", text, key }.text();
}

QString propertyLabel(const AnimationPreset &preset)
{
    constexpr int FillColor = 54, FontColor = 56, LineColor = 60, Wheel = 21, Zoom = 23;
    NamedText label { "vyn_vynshell", "Di&rection", "vyn_sMenuDescriptionDirection2" };
    switch (preset.option) {
    case AnimationPreset::NoOption:
        if (preset.number == Wheel)
            label = { "vyn_vynshell", "Spo&kes", "vyn_sMenuDescriptionSpokes2" };
        else if (preset.number == Zoom)
            label = { "vyn_vynshell", "&Zoom", "vyn_sMenuDescriptionZoom2" };
        break;
    case AnimationPreset::Color:
    case AnimationPreset::TwoColors:
        label = preset.number == FillColor ? NamedText { "vyn_vynshell", "&Fill Color", "vyn_sMenuDescriptionFillColor2" }
            : preset.number == FontColor   ? NamedText { "vyn_vynshell", "&Font Color", "vyn_sMenuDescriptionFontColor2" }
            : preset.number == LineColor   ? NamedText { "vyn_vynshell", "&Line Color", "vyn_sMenuDescriptionLineColor2" }
                                           : NamedText { "vyn_vynshell", "&Color", "vyn_sMenuDescriptionColor2" };
        break;
    case AnimationPreset::Font: return QCoreApplication::translate("KxVynCustomAnimationTp", "&Font:");
    case AnimationPreset::FontSize: label = { "vyn_vynshell", "&Font Size", "vyn_sMenuDescriptionFontSize2" }; break;
    case AnimationPreset::FontStyle: label = { "vyn_vynshell", "&Font Style", "vyn_sMenuDescriptionFontStyle2" }; break;
    case AnimationPreset::Size: label = { "vyn_vynshell", "Si&ze", "vyn_sMenuDescriptionSize2" }; break;
    case AnimationPreset::Angle:
    case AnimationPreset::Opacity: label = { "vyn_vynshell", "Am&ount", "vyn_sMenuDescriptionAmount2" }; break;
    }
    return label.text() + QLatin1Char(':');
}

QString textOfAmount(const KEzuEffect &effect, AnimationPreset::Option option)
{
    const QLocale locale;
    constexpr double Hundredths = 100;
    const double own = option == AnimationPreset::Opacity ? 100 - effectAmount(effect, option) : effectAmount(effect, option);
    const double amount = std::round(own * Hundredths) / Hundredths;
    if (option == AnimationPreset::Angle) {
        const QString way = amount < 0 ? translated("Counterclockwise", "vyn_sAnimDirectionCounterclockwise") : translated("Clockwise", "vyn_sAnimDirectionClockwise");
        return locale.toString(qAbs(amount), 'g', 6) + QChar(0xB0) + QLatin1Char(' ') + way;
    }
    const QString text = locale.toString(amount, 'g', 6) + QLatin1Char('%');
    const Growth growth = option == AnimationPreset::Size ? effectGrowth(effect) : Growth::Both;
    return growth == Growth::Width ? text + QLatin1Char(' ') + translated("Horizontal", "vyn_sAnimDirectionHorizontal")
        : growth == Growth::Height ? text + QLatin1Char(' ') + translated("Vertical", "vyn_sAnimDirectionVertical")
                                   : text;
}

/// Two colours are more than one menu can set; the options have a field for each.
static bool hasProperty(const AnimationPreset &preset)
{
    return preset.option == AnimationPreset::NoOption ? !preset.variants.empty() : preset.option != AnimationPreset::TwoColors;
}

/// One menu serves both.
static bool haveSameProperty(const AnimationPreset &a, const AnimationPreset &b)
{
    return a.option == b.option && propertyLabel(a) == propertyLabel(b)
        && std::equal(a.variants.begin(), a.variants.end(), b.variants.begin(), b.variants.end(),
            [](const AnimationPreset::Variant &one, const AnimationPreset::Variant &other) { return one.number == other.number && one.name == other.name; });
}

static const AnimationPreset *commonPreset()
{
    const auto slide = animations::slide();
    const auto timing = slide ? timingOf(slide.get()) : nullptr;
    const AnimationPreset *first = nullptr;
    for (const int id : timing ? animations::selected() : std::vector<int>()) {
        const KEzuEffect *effect = timing->find(id);
        const AnimationPreset *preset = effect ? presetOf(*effect) : nullptr;
        if (!preset || !hasProperty(*preset) || (first && !haveSameProperty(*first, *preset)))
            return nullptr;
        first = first ? first : preset;
    }
    return first;
}

EffectPropertyValue selectedProperty()
{
    EffectPropertyValue property;
    if (!animations::selected().empty() && animations::common(0, [](const KEzuEffect &effect) { return effect.kind(); }) == KEzuEffect::MotionPath) {
        property.isOfPath = true;
        property.label = QCoreApplication::translate("KxVynCustomAnimationTp", "&Path:");
        const int locked = animations::common(-1, [](const KEzuEffect &effect) { return int(effect.isPathLocked()); });
        property.text = locked < 0 ? QString() : locked ? translated("Locked", "vyn_sMotionPathLock") : translated("UnLocked", "vyn_sMotionPathUnLock");
        return property;
    }
    const AnimationPreset *preset = property.preset = commonPreset();
    if (!preset)
        return property;
    property.label = propertyLabel(*preset);
    const AnimationPreset::Option option = preset->option;
    switch (option) {
    case AnimationPreset::NoOption: {
        const int now = animations::common(-1, [](const KEzuEffect &effect) { return variantOf(effect); });
        for (const AnimationPreset::Variant &variant : preset->variants) {
            if (variant.number == now)
                property.text = variant.name;
        }
        break;
    }
    case AnimationPreset::Color:
        property.color = animations::common(drawing::Color(), [](const KEzuEffect &effect) { return effectColor(effect); });
        break;
    case AnimationPreset::Font:
        property.text = animations::common(QString(), [](const KEzuEffect &effect) { return effectFont(effect); });
        break;
    case AnimationPreset::FontStyle: {
        const auto areAll = [](bool EffectFontStyle::*part) {
            return animations::common(false, [part](const KEzuEffect &effect) { return effectFontStyle(effect).*part; });
        };
        property.style = { areAll(&EffectFontStyle::isBold), areAll(&EffectFontStyle::isItalic), areAll(&EffectFontStyle::isUnderlined) };
        property.text = translated("Sample", "vyn_sSample");
        break;
    }
    default: property.text = animations::common(QString(), [option](const KEzuEffect &effect) { return textOfAmount(effect, option); });
    }
    return property;
}
