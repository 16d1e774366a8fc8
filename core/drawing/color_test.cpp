/*
 * Checks how colours come out on the screen, with and without a theme, and how they are packed
 * into one word. Most expectations are final 0xRRGGBB values, compared with a tolerance of one
 * step for each channel because conversions to linear light and HSL round. Scheme colours are
 * resolved through a small theme that is built in the test itself.
 */
#include "core/drawing/theme.h"

#include <gtest/gtest.h>

using namespace drawing;

namespace {

// Compares red, green and blue only; alpha has to be checked by the caller.
void expectNear(unsigned wanted, const QColor &color, const std::string &what)
{
    // Leaves this helper, not the test that called it: the channels of an invalid colour are not
    // compared, but the next case still runs.
    ASSERT_TRUE(color.isValid()) << what;
    for (int shift : { 16, 8, 0 })
        EXPECT_NEAR(int(wanted >> shift & 0xFF), int(color.rgb() >> shift & 0xFF), 1) << what << " channel " << shift;
}

}

// The examples with which the file format defines its transforms.
TEST(Color, transformsAsDefined)
{
    constexpr double Degree = 60000;
    // Two of them by hand: LumMod 0.5 halves the luminance of green to 0.25, and 0.25 on either
    // side of it gives 0 and 0.5, so 0x008000. HueMod 0.5 takes 120 degrees to 60, which is
    // yellow. The last three go far out of range and have to end at full saturation, white and
    // black.
    const struct {
        unsigned base;
        Color::TransformOperation operation;
        double value;
        unsigned result;
    } cases[] = {
        { 0x00FF00, Color::Shade, 0.5, 0x00BC00 },
        { 0x00FF00, Color::Tint, 0.5, 0xBCFFBC },
        { 0x00FF00, Color::Lum, 0.5, 0x00FF00 },
        { 0x00FF00, Color::LumMod, 0.5, 0x008000 },
        { 0x00FF00, Color::LumOff, -0.2, 0x009900 },
        { 0x00FF00, Color::SatMod, 0.2, 0x669966 },
        { 0x00FF00, Color::SatOff, -0.2, 0x1AE51A },
        { 0x00FF00, Color::Hue, 240 * Degree, 0x0000FF },
        { 0x00FF00, Color::HueMod, 0.5, 0xFFFF00 },
        { 0x00FF00, Color::HueOff, 10 * Degree, 0x00FF2A },
        { 0x00FF00, Color::HueOff, -130 * Degree, 0xFF002A },
        { 0x00FF00, Color::Blue, 1.0, 0x00FFFF },
        { 0xFF0000, Color::GreenOff, 1.0, 0xFFFF00 },
        { 0xFFFFFF, Color::RedMod, 0.5, 0xBCFFFF },
        { 0xFF0000, Color::Comp, 0, 0x00FFFF },
        { 0xFF0000, Color::Inv, 0, 0x00FFFF },
        { 0x808080, Color::Gray, 0, 0x808080 },
        { 0x00FF00, Color::Gray, 0, 0xDCDCDC },
        { 0x808080, Color::Gamma, 0, 0xBCBCBC },
        { 0xBCBCBC, Color::InvGamma, 0, 0x808080 },
        { 0x00FF00, Color::Sat, 7, 0x00FF00 },
        { 0x336699, Color::LumOff, 9, 0xFFFFFF },
        { 0x336699, Color::LumMod, -9, 0x000000 },
    };
    for (const auto &c : cases) {
        Color color = Color::fromRgb(c.base);
        color.addTransform(c.operation, c.value);
        expectNear(c.result, color.toRgb(), std::string(transformNames()[c.operation]) + " " + std::to_string(c.value));
    }
}

TEST(Color, appliesTransformsInOrder)
{
    // The luminance of 0.518 becomes 0.207 and then 0.807. The other way round, 0.518 + 0.6 is
    // held at 1, which is white and has lost its hue, and 0.4 of that is the grey 0x666666.
    Color color = Color::fromRgb(0x4472C4);
    color.addTransform(Color::LumMod, 0.4);
    color.addTransform(Color::LumOff, 0.6);
    expectNear(0xB4C7E7, color.toRgb(), "40 % lighter");
    Color other = Color::fromRgb(0x4472C4);
    other.addTransform(Color::LumOff, 0.6);
    other.addTransform(Color::LumMod, 0.4);
    EXPECT_NE(color.toRgb(), other.toRgb());
    EXPECT_NE(color, other);
}

// What themes of the last twenty years made of their first accent.
TEST(Color, themeStylesLookAsTheyAlwaysDid)
{
    const struct {
        Color::TransformOperation first;
        double amount, saturation;
        unsigned result;
    } cases[] = {
        { Color::Shade, 0.95, 1.05, 0x4A7EBB },
        { Color::Shade, 0.51, 1.30, 0x2C5D98 },
        { Color::Shade, 0.93, 1.30, 0x3C7BC7 },
        { Color::Shade, 0.94, 1.35, 0x3A7CCB },
        { Color::Tint, 0.50, 3.00, 0xA3C4FF },
    };
    for (const auto &c : cases) {
        Color color = Color::fromRgb(0x4F81BD);
        color.addTransform(c.first, c.amount);
        color.addTransform(Color::SatMod, c.saturation);
        expectNear(c.result, color.toRgb(), std::to_string(c.amount));
    }
    // More than full saturation makes strong dark colours, as at the ends of backgrounds.
    Color end = Color::fromRgb(0x9D360E);
    // Doubling the saturation pushes green and blue below 0, where they are held, so that LumMod
    // only darkens a pure red. In the table above, the tint with 3.00 drives blue to 0xFF in the
    // same way.
    end.addTransform(Color::Shade, 0.78);
    end.addTransform(Color::HueMod, 0.44);
    end.addTransform(Color::SatMod, 2);
    end.addTransform(Color::LumMod, 0.69);
    expectNear(0x8D0000, end.toRgb(), "background");
}

TEST(Color, everyKindGivesTheSameRed)
{
    Color hsl;
    hsl.setHsl(0, 1, 0.5);
    // The packed one has red in its low byte, and the system colour shows the value given with it,
    // without its high byte, and not what the list says for a window.
    const Color reds[] = { Color::fromRgb(0xFF0000), Color::fromCOLORREF(0x0000FF), Color(1.0, 0.0, 0.0), hsl,
        Color(Color::PresetColor(presetColorFromName("red"))), Color(Color::SystemWindow, 0xFFFF0000),
        Color::fromQColor(Qt::red) };
    for (const Color &red : reds)
        EXPECT_EQ(QColor(255, 0, 0), red.toRgb()) << red.type();
    // These tie the enumeration to positions in the name lists: an entry added or lost before them
    // shows here.
    EXPECT_EQ(Color::PresetBlack, presetColorFromName("black"));
    EXPECT_EQ(Color::PresetLast, presetColorFromName("yellowGreen"));
    EXPECT_EQ(Color::SystemWindowText, systemColorFromName("windowText"));
    expectNear(0xBCBCBC, Color(0.5, 0.5, 0.5).toRgb(), "linear light");
}

TEST(Color, opacity)
{
    Color color = Color::fromRgb(0x123456);
    color.setOpacity(0.25);
    // 0.25 * 255 + 0.5 is 64.25, cut to 64.
    EXPECT_EQ(64, color.toRgb().alpha());
    color.addTransform(Color::AlphaMod, 0.5);
    EXPECT_DOUBLE_EQ(0.125, color.opacity());
    color.setOpacity(1);
    // Both Alpha and AlphaMod have to be gone, not only the one that setOpacity() added.
    EXPECT_EQ(0, color.transformCount());
}

TEST(Color, schemeColoursFollowThemeAndMapping)
{
    ThemeColorScheme scheme;
    scheme.setColor(Color::Dark1, Color::fromRgb(0x111111));
    scheme.setColor(Color::Light1, Color::fromRgb(0xEEEEEE));
    scheme.setColor(Color::Accent1, Color::fromRgb(0x00FF00));
    scheme.setColor(Color::Accent2, Color(Color::Accent2)); // a file may say such nonsense
    SchemeColorMapping dark;
    dark.setMapping(Color::Background1, Color::Dark1);
    dark.setMapping(Color::Text1, Color::Light1);
    // The same theme twice, once without a mapping and once with background and text exchanged.
    // Light1 names a theme colour directly, so the mapping must not change it.
    const SchemeColorInterpreter plain(&scheme, nullptr), inverted(&scheme, &dark);

    EXPECT_EQ(0xFFEEEEEE, Color(Color::Background1).toRgb(plain).rgb());
    EXPECT_EQ(0xFF111111, Color(Color::Background1).toRgb(inverted).rgb());
    EXPECT_EQ(0xFFEEEEEE, Color(Color::Light1).toRgb(inverted).rgb());
    // Accent2 stands for itself, so this also checks that toLight() stops after its limit of
    // steps.
    EXPECT_FALSE(Color(Color::Accent2).toRgb(plain).isValid());
    EXPECT_FALSE(Color(Color::Accent3).toRgb(plain).isValid());

    // A style's colour: the placeholder stands for the shape's own choice, whose transforms come first.
    Color styled(Color::PlaceholderColor);
    EXPECT_FALSE(styled.toRgb(plain).isValid());
    styled.addTransform(Color::Tint, 0.5);
    expectNear(0xBCFFBC, styled.toRgb(plain.withPhColor(Color(Color::Accent1))), "tinted accent");
    // A placeholder that stands for a placeholder has no colour either.
    EXPECT_FALSE(styled.toRgb(plain.withPhColor(Color(Color::PlaceholderColor))).isValid());
}

TEST(Color, packedForms)
{
    const SchemeColorInterpreter none;
    EXPECT_EQ(0x332211u, ColorConverter::convert(Color::fromRgb(0x112233), none));
    for (unsigned slot = 0; slot < 8; ++slot) {
        const Color color = ColorConverter::convert(0x80000 | slot);
        EXPECT_EQ(Color::TypeScheme, color.type());
        // Slots survive the way there and back without a theme, because they are found by the
        // scheme colour and not by its look.
        EXPECT_EQ(0x80000 | slot, ColorConverter::convert(color, none));
    }
    EXPECT_EQ(-2, ColorHelper::getSchemeColor(Color::Accent4));
}
