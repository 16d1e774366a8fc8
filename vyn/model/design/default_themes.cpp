/*
 * Builds the parts of the two built-in themes, and the format schemes that people can choose as
 * effects. Small helpers make fills, lines and shadows out of the placeholder colour, and the
 * builders put them together in the order in which shapes refer to them by number: from subtle to
 * strong. Each builder returns a new object that its taker owns. CreateDefaultTheme copies the
 * styles of the shared default theme into a new one, so that changes to the copy leave the shared
 * one alone.
 */
#include "vyn/model/design/default_themes.h"

#include "core/base/com_object.h"
#include "vyn/model/design/theme.h"

using namespace drawing;

static constexpr char kCurrentName[] = "Office", kLegacyName[] = "Office 2007-2010";

// --- Colours

static ThemeColorScheme *makeColors(const char *name, const unsigned (&colors)[10])
{
    // Dark 1 and light 1 name system colours and carry black and white along as their values. The
    // other ten are assigned by counting on from Dark2, so the arrays must have the order of the
    // enumeration: the second dark and light ones, six accents, links, followed links.
    auto *scheme = new ThemeColorScheme;
    scheme->setName(QString::fromLatin1(name));
    scheme->setColor(Color::Dark1, Color(Color::SystemWindowText, 0x000000));
    scheme->setColor(Color::Light1, Color(Color::SystemWindow, 0xFFFFFF));
    for (int i = 0; i < 10; ++i)
        scheme->setColor(static_cast<Color::SchemeColor>(Color::Dark2 + i), Color::fromRgb(colors[i]));
    return scheme;
}

ThemeColorScheme *VynDefaultThemeSet::buildCurrentColorScheme()
{
    return makeColors(kCurrentName,
        { 0x44546A, 0xE7E6E6, 0x5B9BD5, 0xED7D31, 0xA5A5A5, 0xFFC000, 0x4472C4, 0x70AD47, 0x0563C1, 0x954F72 });
}

ThemeColorScheme *VynDefaultThemeSet::buildLegacyColorScheme()
{
    return makeColors(kLegacyName,
        { 0x1F497D, 0xEEECE1, 0x4F81BD, 0xC0504D, 0x9BBB59, 0x8064A2, 0x4BACC6, 0xF79646, 0x0000FF, 0x800080 });
}

// --- Fonts

namespace {

/// Typefaces of a script for headings and for body text.
struct ScriptFonts {
    const char *script, *major, *minor;
};

// A theme takes one of these two, by index: the first has the same typeface for headings and body
// text, the second has different ones.
constexpr ScriptFonts kJapanese[] = { { "Jpan", "ＭＳ Ｐゴシック", "ＭＳ Ｐゴシック" }, { "Jpan", "ＭＳ ゴシック", "ＭＳ 明朝" } };
constexpr ScriptFonts kScripts[] = { { "Hang", "맑은 고딕", "맑은 고딕" }, { "Hans", "宋体", "宋体" },
    { "Hant", "新細明體", "新細明體" }, { "Arab", "Times New Roman", "Arial" }, { "Hebr", "Times New Roman", "Arial" },
    { "Thai", "Angsana New", "Cordia New" }, { "Ethi", "Nyala", "Nyala" }, { "Beng", "Vrinda", "Vrinda" },
    { "Gujr", "Shruti", "Shruti" }, { "Khmr", "MoolBoran", "DaunPenh" }, { "Knda", "Tunga", "Tunga" },
    { "Guru", "Raavi", "Raavi" }, { "Cans", "Euphemia", "Euphemia" },
    { "Cher", "Plantagenet Cherokee", "Plantagenet Cherokee" }, { "Yiii", "Microsoft Yi Baiti", "Microsoft Yi Baiti" },
    { "Tibt", "Microsoft Himalaya", "Microsoft Himalaya" }, { "Thaa", "MV Boli", "MV Boli" },
    { "Deva", "Mangal", "Mangal" }, { "Telu", "Gautami", "Gautami" }, { "Taml", "Latha", "Latha" },
    { "Syrc", "Estrangelo Edessa", "Estrangelo Edessa" }, { "Orya", "Kalinga", "Kalinga" },
    { "Mlym", "Kartika", "Kartika" }, { "Laoo", "DokChampa", "DokChampa" },
    { "Sinh", "Iskoola Pota", "Iskoola Pota" }, { "Mong", "Mongolian Baiti", "Mongolian Baiti" },
    { "Viet", "Times New Roman", "Arial" }, { "Uigh", "Microsoft Uighur", "Microsoft Uighur" },
    { "Geor", "Sylfaen", "Sylfaen" } };

ThemeFontScheme *makeFonts(const char *name, const char *majorLatin, const char *minorLatin, const ScriptFonts &japanese)
{
    // Both collections are filled side by side, so each script has an entry in the headings' and
    // in the body's fonts. The typeface names of scripts are read as UTF-8, since many aren't
    // Latin; script codes and Latin fonts are plain ASCII.
    FontCollection major, minor;
    const auto add = [&](const ScriptFonts &fonts) {
        const QString script = QString::fromLatin1(fonts.script);
        major.addSupplementalFont(script, QString::fromUtf8(fonts.major));
        minor.addSupplementalFont(script, QString::fromUtf8(fonts.minor));
    };
    major.setLatinFont(FontCollection::Font(QString::fromLatin1(majorLatin)));
    minor.setLatinFont(FontCollection::Font(QString::fromLatin1(minorLatin)));
    add(japanese);
    for (const ScriptFonts &fonts : kScripts)
        add(fonts);
    auto *scheme = new ThemeFontScheme;
    scheme->setName(QString::fromLatin1(name));
    scheme->setMajorFont(major);
    scheme->setMinorFont(minor);
    return scheme;
}

}

ThemeFontScheme *VynDefaultThemeSet::buildCurrentFontScheme()
{
    return makeFonts(kCurrentName, "Calibri Light", "Calibri", kJapanese[0]);
}

ThemeFontScheme *VynDefaultThemeSet::buildLegacyFontScheme()
{
    return makeFonts("Cambria-Calibri", "Cambria", "Calibri", kJapanese[1]);
}

// --- Formats. The placeholder colour is that of whoever uses the style.

static Color placeholder(std::initializer_list<Color::Transform> transforms = {})
{
    // The transforms are added in the order of the list. That order is part of the look: a tint
    // after a change of saturation gives another colour than the same two the other way round.
    Color color(Color::PlaceholderColor);
    for (const Color::Transform &transform : transforms)
        color.addTransform(transform.operation, transform.value);
    return color;
}

static Fill gradient(const GradientStops &stops)
{
    // The common part of linear and circle, which add the shade type and its geometry. The stops
    // run from 0 to 1, and the gradient turns along with its shape.
    Fill fill(FillGradient);
    fill.setRotateWithShape(true);
    fill.setStops(stops);
    return fill;
}

static Fill linear(int degree, bool scaled, const GradientStops &stops)
{
    Fill fill = gradient(stops);
    fill.setShadeType(ShadeLinear);
    fill.setLinearAngle(PositiveFixedAngle::fromDegree(degree));
    fill.setAngleScaled(scaled);
    return fill;
}

static Fill circle(const RelativeRectangle &focus, const GradientStops &stops)
{
    Fill fill = gradient(stops);
    fill.setShadeType(ShadeCircle);
    fill.setFocusRectangle(focus);
    return fill;
}

// Widths are EMU, 12700 to a point. No join is set here: the current scheme adds its own to what
// this returns, the legacy one leaves it as it is.
static Outline line(double width, const Color &color)
{
    Outline line;
    line.setWidth(width);
    line.setEndingCap(CapFlat);
    line.setCompoundLine(CompoundSingle);
    line.setAlignment(PenCentered);
    line.setDashType(DashSolid);
    line.setFill(Fill(color));
    return line;
}

static EffectList shadow(double blur, double distance, double opacity, RectangleAlignment alignment)
{
    OuterShadowEffect effect;
    // Black that is made translucent: the opacity becomes the alpha of the colour, so 0.63 lets 37
    // percent of the ground through. The direction of 90 degrees points down, as angles count
    // clockwise here.
    effect.color = Color::fromRgb(0);
    effect.color.addTransform(Color::Alpha, opacity);
    effect.blurRadius = blur;
    effect.distance = distance;
    effect.direction = PositiveFixedAngle::fromDegree(90);
    effect.alignment = alignment;
    effect.rotateWithShape = false; // the light stays where it is
    EffectList effects;
    effects.setOuterShadow(effect);
    return effects;
}

ThemeFormatScheme *VynDefaultThemeSet::buildCurrentFormatScheme()
{
    using C = Color;
    auto *scheme = new ThemeFormatScheme;
    scheme->setName(QString::fromLatin1(kCurrentName));
    // Three fills, lines and effects each. A shape's style picks one by its number, so the order
    // must stay, and an entry can't be left out without moving those behind it.
    scheme->addFill(Fill(placeholder()));
    scheme->addFill(linear(90, false,
        { { placeholder({ { C::LumMod, 1.10 }, { C::SatMod, 1.05 }, { C::Tint, 0.67 } }), 0 },
            { placeholder({ { C::LumMod, 1.05 }, { C::SatMod, 1.03 }, { C::Tint, 0.73 } }), 0.5 },
            { placeholder({ { C::LumMod, 1.05 }, { C::SatMod, 1.09 }, { C::Tint, 0.81 } }), 1 } }));
    scheme->addFill(linear(90, false,
        { { placeholder({ { C::SatMod, 1.03 }, { C::LumMod, 1.02 }, { C::Tint, 0.94 } }), 0 },
            { placeholder({ { C::SatMod, 1.10 }, { C::LumMod, 1.00 }, { C::Shade, 1.00 } }), 0.5 },
            { placeholder({ { C::LumMod, 0.99 }, { C::SatMod, 1.20 }, { C::Shade, 0.78 } }), 1 } }));
    // Half a point, one point and one and a half.
    for (const double width : { 6350.0, 12700.0, 19050.0 }) {
        Outline outline = line(width, placeholder());
        outline.setJoinType(JoinMiter);
        outline.setMiterLimit(8.0);
        scheme->addLine(outline);
    }
    // The first two styles have no shadow, but need their entries so that the shadow is the third.
    scheme->addEffect(EffectList::defaultEffect());
    scheme->addEffect(EffectList::defaultEffect());
    scheme->addEffect(shadow(57150, 19050, 0.63, AlignCenter));
    // Backgrounds have a list of their own, counted apart from the fills of shapes.
    scheme->addBackgroundFill(Fill(placeholder()));
    scheme->addBackgroundFill(Fill(placeholder({ { C::Tint, 0.95 }, { C::SatMod, 1.70 } })));
    scheme->addBackgroundFill(linear(90, false,
        { { placeholder({ { C::Tint, 0.93 }, { C::SatMod, 1.50 }, { C::Shade, 0.98 }, { C::LumMod, 1.02 } }), 0 },
            { placeholder({ { C::Tint, 0.98 }, { C::SatMod, 1.30 }, { C::Shade, 0.90 }, { C::LumMod, 1.03 } }), 0.5 },
            { placeholder({ { C::Shade, 0.63 }, { C::SatMod, 1.20 } }), 1 } }));
    return scheme;
}

ThemeFormatScheme *VynDefaultThemeSet::buildLegacyFormatScheme()
{
    using C = Color;
    auto *scheme = new ThemeFormatScheme;
    scheme->setName(QString::fromLatin1(kLegacyName));
    scheme->addFill(Fill(placeholder()));
    scheme->addFill(linear(270, true,
        { { placeholder({ { C::Tint, 0.50 }, { C::SatMod, 3.00 } }), 0 },
            { placeholder({ { C::Tint, 0.37 }, { C::SatMod, 3.00 } }), 0.35 },
            { placeholder({ { C::Tint, 0.15 }, { C::SatMod, 3.50 } }), 1 } }));
    scheme->addFill(linear(270, false,
        { { placeholder({ { C::Shade, 0.51 }, { C::SatMod, 1.30 } }), 0 },
            { placeholder({ { C::Shade, 0.93 }, { C::SatMod, 1.30 } }), 0.8 },
            { placeholder({ { C::Shade, 0.94 }, { C::SatMod, 1.35 } }), 1 } }));
    // Three quarters of a point, two and three points. Only the thinnest is darkened a little.
    scheme->addLine(line(9525, placeholder({ { C::Shade, 0.95 }, { C::SatMod, 1.05 } })));
    scheme->addLine(line(25400, placeholder()));
    scheme->addLine(line(38100, placeholder()));
    scheme->addEffect(shadow(40000, 20000, 0.38, AlignBottom));
    scheme->addEffect(shadow(40000, 23000, 0.35, AlignBottom));
    scheme->addEffect(shadow(40000, 23000, 0.35, AlignBottom));
    Scene3D scene;
    scene.setCameraType(CameraOrthographicFront);
    scene.setCameraRotation({});
    scene.setLightType(LightThreePoint);
    scene.setLightDirection(LightTop);
    scene.setLightRotation({ 0, 0, 20 * Angle::PerDegree });
    Shape3D shape;
    shape.setTopBevel({ 63500, 25400, BevelCircle });
    // Scene and bevel go with the number of effects so far, which is 3 here. They must be added
    // after the shadows: before them, or with a further effect in between, they would belong to
    // another style.
    scheme->addScene3D(scheme->effectCount(), scene);
    scheme->addShape3D(scheme->effectCount(), shape);
    scheme->addBackgroundFill(Fill(placeholder()));
    // The focus lies above the upper edge, at -0.8 of the height, so the light seems to come from
    // beyond the top of the page. The next one is centred.
    scheme->addBackgroundFill(circle({ 0.5, -0.8, 0.5, 1.8 },
        { { placeholder({ { C::Tint, 0.40 }, { C::SatMod, 3.50 } }), 0 },
            { placeholder({ { C::Tint, 0.45 }, { C::SatMod, 3.50 }, { C::Shade, 0.99 } }), 0.4 },
            { placeholder({ { C::Shade, 0.20 }, { C::SatMod, 2.55 } }), 1 } }));
    scheme->addBackgroundFill(circle({ 0.5, 0.5, 0.5, 0.5 },
        { { placeholder({ { C::Tint, 0.80 }, { C::SatMod, 3.00 } }), 0 },
            { placeholder({ { C::Shade, 0.30 }, { C::SatMod, 2.00 } }), 1 } }));
    return scheme;
}

const std::vector<ThemeEffects> &ThemeEffects::all()
{
    // Each row gives the name, three line widths, the strength of the gradient, then blur,
    // distance and opacity of the shadow, and whether only the strongest style has it.
    // QT_TRANSLATE_NOOP merely marks the names for translators: they are stored in English, and
    // whoever shows them has to translate them.
    static const std::vector<ThemeEffects> all {
        { QT_TRANSLATE_NOOP("ThemeEffects", "Flat"), { 6350, 12700, 19050 }, 0, 0, 0, 0, false },
        { QT_TRANSLATE_NOOP("ThemeEffects", "Outlined"), { 12700, 25400, 38100 }, 0, 0, 0, 0, false },
        { QT_TRANSLATE_NOOP("ThemeEffects", "Subtle"), { 6350, 12700, 19050 }, 0.25, 57150, 19050, 0.5, true },
        { QT_TRANSLATE_NOOP("ThemeEffects", "Soft Shadows"), { 6350, 12700, 19050 }, 0, 101600, 25400, 0.4, false },
        { QT_TRANSLATE_NOOP("ThemeEffects", "Raised"), { 9525, 19050, 28575 }, 0.5, 76200, 50800, 0.45, false },
        { QT_TRANSLATE_NOOP("ThemeEffects", "Glossy"), { 9525, 25400, 38100 }, 1, 40000, 23000, 0.35, false },
    };
    return all;
}

ThemeFormatScheme *ThemeEffects::makeScheme(Color::SchemeColor base) const
{
    // The same colour with one change, for the ends of a gradient whose middle is the base colour
    // itself.
    const auto based = [base](Color::TransformOperation operation, double value) {
        Color color(base);
        color.addTransform(operation, value);
        return color;
    };
    auto *scheme = new ThemeFormatScheme;
    scheme->setName(QString::fromLatin1(name));
    // The three strengths make subtle, moderate and intense styles out of one row. "Subtle" with
    // its gradient of 0.25 gives a plain fill, then 0.125 and 0.25: at most a tint of 0.8875 and a
    // shade of 0.9125. "Soft Shadows" has opacities of 0.24, 0.32 and 0.4. An effect is added on
    // each turn, if only an empty one, so that fills and effects keep the same numbers. No
    // background fills are added here.
    for (const double strength : { 0.0, 0.5, 1.0 }) {
        const double much = strength * gradient;
        scheme->addFill(much == 0 ? Fill(Color(base))
                                  : linear(90, false, { { based(Color::Tint, 1 - 0.45 * much), 0 }, { Color(base), 0.5 }, { based(Color::Shade, 1 - 0.35 * much), 1 } }));
        scheme->addEffect(opacity == 0 || (onlyStrongest && strength < 1) ? EffectList::defaultEffect()
                                                                          : shadow(blur, distance, opacity * (0.6 + 0.4 * strength), AlignCenter));
    }
    for (const double width : lines)
        scheme->addLine(line(width, Color(base)));
    return scheme;
}

// --- Themes

IDefaultThemeSet *defaultThemeSet()
{
    // Made on first use and kept until the process ends. Callers get the bare pointer and must not
    // release it.
    static const auto themes = zbase::adoptPtr<IDefaultThemeSet>(zbase::KComObject<VynDefaultThemeSet>::create());
    return themes.get();
}

HRESULT CreateDefaultTheme(ITheme **out)
{
    const ITheme *source = defaultThemeSet()->GetDefaultTheme(ThemeCurrent);
    // Nothing has been made yet at this point, so a failure leaves nothing to free.
    if (!out || !source)
        return E_FAIL;
    // The reference that comes with the new object passes to the caller through out.
    auto *theme = zbase::KComObject<KTheme>::create();
    theme->setName(source->name());
    // A deep start for the new theme: its styles are a copy, as the source is shared by the whole
    // process.
    if (source->baseStyles())
        theme->setBaseStyles(new ThemeBaseStyles(*source->baseStyles()));
    *out = theme;
    return S_OK;
}
