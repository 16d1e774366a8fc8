/*
 * Finds the one property that the selected effects share, and puts its label and present value
 * into words for the user. readEffectPropertyValue() handles motion paths first; for other effects
 * it takes the preset from commonPreset(), which gives one only if every selected effect has a
 * preset with the same property. The preset's option then decides which field of the result is
 * filled: a colour, a font style or a text. Labels are more than display here, as
 * haveSameProperty() compares them too.
 */
#include "vyn/ui/panes/animation/effect_property.h"

#include "core/runtime/texts.h"
#include "vyn/commands/animations/animations.h"

#include <QCoreApplication>
#include <QLocale>

#include <algorithm>
#include <cmath>

static QString translated(const char *text)
{
    return NamedText(text).text();
}

// The option alone doesn't settle the label: for colours, and for presets without an option, the
// preset's number decides too. "Direction" stays for those that no case changes.
QString propertyLabel(const EffectCatalogueEntry &preset)
{
    constexpr int FillColor = 54, FontColor = 56, LineColor = 60, Wheel = 21, Zoom = 23;
    NamedText label { "Di&rection" };
    switch (preset.option) {
    case EffectCatalogueEntry::NoOption:
        if (preset.number == Wheel)
            label = "Spo&kes";
        else if (preset.number == Zoom)
            label = "&Zoom";
        break;
    case EffectCatalogueEntry::Color:
    case EffectCatalogueEntry::TwoColors:
        label = preset.number == FillColor ? NamedText("&Fill Color")
            : preset.number == FontColor   ? NamedText("&Font Color")
            : preset.number == LineColor   ? NamedText("&Line Color") : NamedText("&Color");
        break;
    // This text has its colon already, so it returns before the one at the end is added.
    case EffectCatalogueEntry::Font: return QCoreApplication::translate("KxVynCustomAnimationTp", "&Font:");
    case EffectCatalogueEntry::FontSize: label = "&Font Size"; break;
    case EffectCatalogueEntry::FontStyle: label = "&Font Style"; break;
    case EffectCatalogueEntry::Size: label = "Si&ze"; break;
    case EffectCatalogueEntry::Angle:
    case EffectCatalogueEntry::Opacity: label = "Am&ount"; break;
    }
    return label.text() + QLatin1Char(':');
}

QString textOfAmount(const KEzuEffect &effect, EffectCatalogueEntry::Option option)
{
    const QLocale locale;
    constexpr double Hundredths = 100;
    // An opacity is shown as what is missing from 100: an amount of 30 reads as 70%.
    const double own = option == EffectCatalogueEntry::Opacity ? 100 - effectAmount(effect, option) : effectAmount(effect, option);
    const double amount = std::round(own * Hundredths) / Hundredths;
    if (option == EffectCatalogueEntry::Angle) {
        // The sign becomes a word and the number is shown without it, so -90 reads as 90 degrees
        // counterclockwise. The sign is taken after rounding: -0.001 counts as 0 and so as
        // clockwise.
        const QString way = amount < 0 ? translated("Counterclockwise") : translated("Clockwise");
        return locale.toString(qAbs(amount), 'g', 6) + QChar(0xB0) + QLatin1Char(' ') + way;
    }
    const QString text = locale.toString(amount, 'g', 6) + QLatin1Char('%');
    // Only a size can have a direction of growth; other amounts are given as Both and get no word
    // behind them.
    const Growth growth = option == EffectCatalogueEntry::Size ? effectGrowth(effect) : Growth::Both;
    return growth == Growth::Width ? text + QLatin1Char(' ') + translated("Horizontal")
        : growth == Growth::Height ? text + QLatin1Char(' ') + translated("Vertical")
                                   : text;
}

/// Two colours are more than one menu can set; the options have a field for each.
static bool hasProperty(const EffectCatalogueEntry &preset)
{
    // Without an option, the variants are the property, so there must be some.
    return preset.option == EffectCatalogueEntry::NoOption ? !preset.variants.empty() : preset.option != EffectCatalogueEntry::TwoColors;
}

/// One menu serves both.
static bool haveSameProperty(const EffectCatalogueEntry &a, const EffectCatalogueEntry &b)
{
    // The labels are compared because one option can mean different things: the presets 54 and 56
    // may both have the option Color, but one is labelled as fill and the other as font colour.
    // Variants must agree in number, name and order.
    return a.option == b.option && propertyLabel(a) == propertyLabel(b)
        && std::equal(a.variants.begin(), a.variants.end(), b.variants.begin(), b.variants.end(),
            [](const EffectCatalogueEntry::Variant &one, const EffectCatalogueEntry::Variant &other) { return one.number == other.number && one.name == other.name; });
}

// Null when nothing is selected, when there is no slide or timing, or as soon as one effect isn't
// found, has no preset or differs from the first.
static const EffectCatalogueEntry *commonPreset()
{
    const auto slide = animations::slide();
    const auto timing = slide ? timingOf(slide.get()) : nullptr;
    const EffectCatalogueEntry *first = nullptr;
    // Without a timing the loop runs over an empty list, so the null pointer isn't touched.
    for (const int id : timing ? animations::selected() : std::vector<int>()) {
        const KEzuEffect *effect = timing->find(id);
        const EffectCatalogueEntry *preset = effect ? presetOf(*effect) : nullptr;
        if (!preset || !hasProperty(*preset) || (first && !haveSameProperty(*first, *preset)))
            return nullptr;
        first = first ? first : preset;
    }
    return first;
}

EffectPropertyValue readEffectPropertyValue()
{
    EffectPropertyValue property;
    // Paths come before the presets, as their property is the lock, whatever preset they have. The
    // check for an empty selection keeps a selection of nothing from counting as paths.
    if (!animations::selected().empty() && animations::common(0, [](const KEzuEffect &effect) { return effect.kind(); }) == KEzuEffect::MotionPath) {
        property.isOfPath = true;
        property.label = QCoreApplication::translate("KxVynCustomAnimationTp", "&Path:");
        // -1 can't come from a bool, so it is free to mean that there is no common value; the text
        // then stays empty.
        const int locked = animations::common(-1, [](const KEzuEffect &effect) { return int(effect.isPathLocked()); });
        property.text = locked < 0 ? QString() : locked ? translated("Locked") : translated("UnLocked");
        return property;
    }
    const EffectCatalogueEntry *preset = property.preset = commonPreset();
    // With neither a preset nor isOfPath set, the result converts to false, and callers can test
    // for that.
    if (!preset)
        return property;
    property.label = propertyLabel(*preset);
    const EffectCatalogueEntry::Option option = preset->option;
    switch (option) {
    case EffectCatalogueEntry::NoOption: {
        // The number is looked up among the variants of the common preset. If none has it, as with
        // -1, the text stays empty.
        const int now = animations::common(-1, [](const KEzuEffect &effect) { return variantOf(effect); });
        for (const EffectCatalogueEntry::Variant &variant : preset->variants) {
            if (variant.number == now)
                property.text = variant.name;
        }
        break;
    }
    case EffectCatalogueEntry::Color:
        property.color = animations::common(drawing::Color(), [](const KEzuEffect &effect) { return effectColor(effect); });
        break;
    case EffectCatalogueEntry::Font:
        property.text = animations::common(QString(), [](const KEzuEffect &effect) { return effectFont(effect); });
        break;
    case EffectCatalogueEntry::FontStyle: {
        // Each flag is asked for by itself through a pointer to member, so effects that differ in
        // italics can still show a common bold.
        const auto areAll = [](bool EffectFontStyle::*part) {
            return animations::common(false, [part](const KEzuEffect &effect) { return effectFontStyle(effect).*part; });
        };
        property.style = { areAll(&EffectFontStyle::isBold), areAll(&EffectFontStyle::isItalic), areAll(&EffectFontStyle::isUnderlined) };
        property.text = translated("Sample");
        break;
    }
    // Font size, size, angle and opacity end up here. TwoColors can't, since hasProperty() turns
    // it down.
    default: property.text = animations::common(QString(), [option](const KEzuEffect &effect) { return textOfAmount(effect, option); });
    }
    return property;
}
