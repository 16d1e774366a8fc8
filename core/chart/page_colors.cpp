/*
 * Changes the colours of drawing properties through a given function, and carries theme colours
 * over to another scheme so that they look as before. The inColors() functions do the first for
 * fills, lines, effects and bodies, with carried() supplying a function for them. carryColors()
 * does the same directly in a markup tree. Colours that both schemes show alike keep their tie to
 * the theme.
 */
#include "core/chart/page_colors.h"

#include "core/chart/chart_scene.h"
#include "core/chart/markup_node.h"

using namespace drawing;

namespace chart {

// Works on its own copy, as the other inColors() do, so the caller's fill stays as it was.
Fill inColors(Fill fill, const ColorChange &change)
{
    if (fill.hasColor())
        fill.setColor(change(fill.color()));
    if (fill.hasBackgroundColor())
        fill.setBackgroundColor(change(fill.backgroundColor()));
    GradientStops stops = fill.stops();
    for (GradientStop &stop : stops)
        stop.color = change(stop.color);
    // Stops are set back just when there were some, so a fill without a gradient gets no such
    // property.
    if (!stops.isEmpty())
        fill.setStops(stops);
    return fill;
}

Outline inColors(Outline line, const ColorChange &change)
{
    // A line without a fill of its own is left so, rather than being given an empty one.
    if (!line.fill().isNull())
        line.setFill(inColors(line.fill(), change));
    return line;
}

EffectList inColors(EffectList effects, const ColorChange &change)
{
    if (effects.hasFillOverlay())
        effects.mutableFillOverlay().fill = inColors(effects.getFillOverlay()->fill, change);
    if (effects.hasOuterShadow())
        effects.mutableOuterShadow().color = change(effects.getOuterShadow()->color);
    if (effects.hasInnerShadow())
        effects.mutableInnerShadow().color = change(effects.getInnerShadow()->color);
    if (effects.hasPresetShadow())
        effects.mutablePresetShadow().color = change(effects.getPresetShadow()->color);
    if (effects.hasGlow())
        effects.mutableGlow().color = change(effects.getGlow()->color);
    return effects;
}

Shape3D inColors(Shape3D body, const ColorChange &change)
{
    if (body.hasExtrusionColor())
        body.setExtrusionColor(change(body.extrusionColor()));
    if (body.hasContourColor())
        body.setContourColor(change(body.contourColor()));
    return body;
}

// The function keeps copies of both schemes, so it may outlive the arguments.
ColorChange carried(const SchemeColorInterpreter &from, const SchemeColorInterpreter &to)
{
    return [from, to](const Color &color) {
        // Colours that aren't of the theme, and the placeholder, pass through unchanged.
        const bool isOfTheme = !color.isEmpty() && color.type() == Color::TypeScheme && color.getScheme() != Color::PlaceholderColor;
        if (!isOfTheme || from.toRgb(color) == to.toRgb(color))
            return color;
        // Takes the plain colour from the old scheme and repeats the transforms on it, so they
        // aren't worked into the value twice.
        Color fixed = from.interpretScheme(color.getScheme());
        for (const Color::Transform &change : color.transforms())
            fixed.addTransform(change.operation, change.value);
        return fixed;
    };
}

void carryColors(Node &markup, const SchemeColorInterpreter &from, const SchemeColorInterpreter &to)
{
    if (markup.is("a:schemeClr")) {
        // Compares the scheme colour alone, without the transforms, which are child elements. They
        // stay below the renamed element and go on working on the fixed colour.
        const Color color = readLook("<a:solidFill><a:schemeClr val=\"" + markup.attribute("val").toLatin1() + "\"/></a:solidFill>").fill.color();
        const QColor shown = from.toRgb(color);
        if (shown.isValid() && shown != to.toRgb(color)) {
            markup.rename("a:srgbClr");
            // name() gives a form like "#4472c4"; the file gets "4472C4".
            markup.setAttribute("val", shown.name().mid(1).toUpper());
        }
    }
    for (const auto &child : markup.children())
        carryColors(*child, from, to);
}

}
