/*
 * Tells and changes whether an emphasis effect alters a colour or letter size at once or over
 * time. The mode is not stored as such but read from the first behaviour: p:set is at once,
 * otherwise clrSpc and dir decide. SetColorMode() rebuilds that behaviour when the change crosses
 * between the two, then sets the way through the colours. Callers of GetColorMode() must ask
 * hasColorMode() first, since it takes the first behaviour unchecked.
 */
#include "vyn/animation/presets/color_mode.h"

#include "vyn/animation/presets/presets.h"

static constexpr int Gradual = 2000; // milliseconds

bool hasColorMode(const KEzuEffect &effect)
{
    constexpr int FillColor = 54, TextColor = 56, FontSize = 57, LineColor = 60;
    const EffectCatalogueEntry *preset = effect.kind() == KEzuEffect::Emphasis ? presetOf(effect) : nullptr;
    // The conversions below dereference p:cBhvr of the first behaviour and rely on this check.
    return preset && !effect.behaviours().empty() && effect.behaviours().front().child("p:cBhvr")
        && (preset->number == FillColor || preset->number == TextColor || preset->number == FontSize || preset->number == LineColor);
}

ColorMode GetColorMode(const KEzuEffect &effect)
{
    const MarkupElement &change = effect.behaviours().front();
    if (change.name == "p:set")
        return ColorMode::AtOnce;
    return !change.is("clrSpc", "hsl") ? ColorMode::Gradually : change.is("dir", "ccw") ? ColorMode::Counterclockwise : ColorMode::Clockwise;
}

static constexpr char UsualSize[] = "1.5";

/// A change on the way becomes one at once. Time and target stay.
static MarkupElement asSet(const MarkupElement &change)
{
    // A size moves from the attribute "to" into p:strVal, a colour from p:to into p:clrVal one
    // level deeper. asAnimation() goes the other way.
    MarkupElement made { "p:set", {}, {}, { *change.child("p:cBhvr") } };
    MarkupElement &value = made.add({ "p:to" });
    if (change.name == "p:anim")
        value.add({ "p:strVal" }).set("val", change.value("to", QLatin1String(UsualSize)));
    else if (const MarkupElement *to = change.child("p:to"))
        value.add({ "p:clrVal" }).children = to->children;
    return made;
}

static MarkupElement asAnimation(const MarkupElement &set)
{
    const MarkupElement *to = set.child("p:to"), *color = to ? to->child("p:clrVal") : nullptr;
    MarkupElement made { color ? "p:animClr" : "p:anim", {}, {}, { *set.child("p:cBhvr") } };
    if (color)
        made.add({ "p:to" }).children = color->children;
    else
        made.set("to", to && !to->children.empty() ? to->children.front().value("val") : QLatin1String(UsualSize)).set("calcmode", "lin").set("valueType", "num");
    return made;
}

void SetColorMode(KEzuEffect *effect, ColorMode mode)
{
    if (!hasColorMode(*effect) || GetColorMode(*effect) == mode)
        return;
    const bool wasAtOnce = GetColorMode(*effect) == ColorMode::AtOnce, atOnce = mode == ColorMode::AtOnce;
    if (wasAtOnce != atOnce) {
        MarkupElement &first = effect->behaviours().front();
        first = atOnce ? asSet(first) : asAnimation(first);
        // What goes with the change lasts as long.
        for (MarkupElement &behaviour : effect->behaviours()) {
            // At once lasts indefinitely; gradual takes 2000 ms and then holds its result.
            if (MarkupElement *time = timeOfBehaviour(behaviour))
                time->set("dur", atOnce ? QStringLiteral("indefinite") : QString::number(Gradual)).set("fill", atOnce ? QString() : QStringLiteral("hold"));
        }
        MarkupElement &time = *effect->markup().child("p:cTn");
        time.removeChildren("p:endCondLst");
        time.set("presetSubtype", atOnce ? 1 : 2).set("fill", atOnce ? QString() : QStringLiteral("hold"));
    }
    MarkupElement &change = effect->behaviours().front();
    // Also reached when only the direction changes. For rgb, dir is set to cw too, but
    // GetColorMode() looks at clrSpc first and ignores it.
    if (change.name == "p:animClr")
        change.set("clrSpc", mode == ColorMode::Gradually ? "rgb" : "hsl").set("dir", mode == ColorMode::Counterclockwise ? "ccw" : "cw");
}
