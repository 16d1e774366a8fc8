/*
 * Makes a shape's look independent of its theme by writing it out as the shape's own properties.
 * Scheme colours are resolved to RGB with the theme the shape has now, and references into the
 * theme's lists are replaced by the fills, lines and effects they point to. The conversion of a
 * whole shape reads the style first, writes the three kinds of properties and reduces the style
 * last.
 */
#include "core/drawing/flushers.h"
#include "core/drawing/shape.h"

namespace drawing {

// Only scheme colours change. `placeholder` is the colour that stands in where a theme entry
// leaves its colour to the reference; it is null for the shape's own properties. A colour that
// cannot be resolved is returned as it was.
Color SourceFormatKeeper::convertColor(const Color &color, const Color *placeholder, const KThemeHelper &theme)
{
    if (color.isEmpty() || color.type() != Color::TypeScheme)
        return color;
    IThemeAgent *agent = theme.themeAgent();
    SchemeColorInterpreter colors = agent ? agent->colorInterpreter() : SchemeColorInterpreter();
    if (placeholder)
        colors = colors.withPhColor(*placeholder);
    const QColor rgb = color.toRgb(colors);
    return rgb.isValid() ? Color::fromQColor(rgb) : color;
}

// Works on a copy and sets only the colours that are present, so what the fill leaves unsaid stays
// unsaid and everything but colours is kept.
Fill SourceFormatKeeper::convertThemeFill(const Fill &fill, const Color *placeholder, const KThemeHelper &theme)
{
    Fill answer = fill;
    if (fill.hasColor())
        answer.setColor(convertColor(fill.color(), placeholder, theme));
    if (fill.hasBackgroundColor())
        answer.setBackgroundColor(convertColor(fill.backgroundColor(), placeholder, theme));
    if (fill.hasStops()) {
        GradientStops stops = fill.stops();
        for (GradientStop &stop : stops)
            stop.color = convertColor(stop.color, placeholder, theme);
        answer.setStops(stops);
    }
    return answer;
}

Fill SourceFormatKeeper::fillRef2Fill(const StyleMatrixReference &reference, const KThemeHelper &theme)
{
    IThemeAgent *agent = theme.themeAgent();
    // Index 0 refers to no entry. The empty answer does not yet say "no fill"; convertShape()
    // decides that.
    if (!agent || !reference.index())
        return {};
    // The reference's colour takes the placeholder's part: entry 1 with Accent1 becomes that entry
    // painted in the RGB of Accent1.
    const Color color = reference.color();
    return convertThemeFill(agent->fillAt(int(reference.index())), &color, theme);
}

Outline SourceFormatKeeper::convertThemeLine(const Outline &line, const Color *placeholder, const KThemeHelper &theme)
{
    Outline answer = line;
    if (line.hasFill())
        answer.setFill(convertThemeFill(line.fill(), placeholder, theme));
    return answer;
}

Outline SourceFormatKeeper::lineRef2Line(const StyleMatrixReference &reference, const KThemeHelper &theme)
{
    IThemeAgent *agent = theme.themeAgent();
    if (!agent || !reference.index())
        return {};
    const Color color = reference.color();
    return convertThemeLine(agent->lineAt(int(reference.index())), &color, theme);
}

EffectList SourceFormatKeeper::convertThemeEffects(
    const EffectList &effects, const Color *placeholder, const KThemeHelper &theme)
{
    EffectList answer = effects;
// The check comes first so that only effects already in the list are touched; distance, blur and
// the like stay as copied.
#define M(Name)                                                                                                        \
    if (effects.has##Name())                                                                                           \
        answer.mutable##Name().color = convertColor(effects.get##Name()->color, placeholder, theme);
    M(Glow)
    M(InnerShadow)
    M(OuterShadow)
    M(PresetShadow)
#undef M
    return answer;
}

EffectList SourceFormatKeeper::effectRef2Effects(const StyleMatrixReference &reference, const KThemeHelper &theme)
{
    IThemeAgent *agent = theme.themeAgent();
    if (!agent || !reference.index())
        return {};
    const Color color = reference.color();
    return convertThemeEffects(agent->effectAt(int(reference.index())), &color, theme);
}

// A fill or effects of the shape's own shut out those of the style, whereas the outline is merged
// from both.
void SourceFormatKeeper::convertShape(AbstractShape &shape)
{
    const KThemeHelper theme(shape.themeAgent());
    const ShapeStyle style = shape.style();
    if (shape.hasFillProp())
        shape.setFill(convertThemeFill(shape.fill(), nullptr, theme));
    else if (style.hasFillReference())
        shape.setFill(style.fillReference().index() ? fillRef2Fill(style.fillReference(), theme) : Fill::No);
    if (style.hasLineReference() || shape.hasOutlineProp()) {
        Outline styled = lineRef2Line(style.lineReference(), theme);
        // A reference that yields no line becomes an explicit "no line", as the reference itself
        // is dropped below.
        if (styled.isNull() && style.hasLineReference())
            styled.setFill(Fill::No);
        shape.setOutline(mergeOutLine(convertThemeLine(shape.outline(), nullptr, theme), styled));
    }
    if (shape.hasEffectsProp())
        shape.setEffects(convertThemeEffects(shape.effects(), nullptr, theme));
    else if (style.effectReference().index())
        shape.setEffects(effectRef2Effects(style.effectReference(), theme));
    if (style.isNull())
        return;
    // Fill, line and effects now stand in the shape, so only the font reference is carried over,
    // with its colour resolved.
    ShapeStyle rest;
    const FontReference font = style.fontReference();
    rest.setFontReference(FontReference(font.index(), convertColor(font.color(), nullptr, theme)));
    shape.setStyle(rest);
}

}
