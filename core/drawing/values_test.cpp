#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/theme.h"

#include <gtest/gtest.h>

using namespace drawing;

TEST(Fill, nullNoneAndDefaultsDiffer)
{
    const Fill nothing;
    EXPECT_TRUE(nothing.isNull());
    EXPECT_FALSE(Fill::No.isNull());
    EXPECT_EQ(FillNone, nothing.type());
    EXPECT_EQ(FillNone, Fill::No.type());
    EXPECT_NE(nothing, Fill::No);

    EXPECT_FALSE(nothing.hasTileHorizontalRatio());
    EXPECT_EQ(1.0, nothing.tileHorizontalRatio());
}

TEST(Fill, copiesShareUntilOneIsWritten)
{
    Fill a(Color::fromRgb(0xFF0000));
    Fill b = a;
    EXPECT_EQ(a.data(), b.data());
    b.setColor(Color::fromRgb(0x00FF00));
    EXPECT_EQ(0xFF0000u, a.color().getRgb());
    EXPECT_NE(a, b);
    b.setColor(a.color());
    EXPECT_EQ(a, b);
    b.setRotateWithShape(true);
    EXPECT_NE(a, b) << "saying the default is more than saying nothing";
    b.removeRotateWithShape();
    EXPECT_EQ(a, b);
}

TEST(Fill, anotherTypeKeepsWhatItKnows)
{
    Fill fill(FillGradient);
    fill.setRotateWithShape(false);
    fill.setTileFlip(TileFlipXY);
    fill.setStops({ { Color::fromRgb(1), 0 }, { Color::fromRgb(2), 1 } });
    fill.setType(FillPicture);
    EXPECT_TRUE(fill.hasRotateWithShape());
    EXPECT_EQ(TileFlipXY, fill.tileFlip());
    EXPECT_FALSE(fill.hasStops());
    fill.setType(FillSolid);
    EXPECT_EQ(Fill(FillSolid), fill);
}

TEST(Outline, mergesMembers)
{
    Outline theme, own;
    theme.setWidth(25400);
    theme.setFill(Fill(Color::fromRgb(0x0000FF)));
    theme.setDashType(DashDot);
    own.setCustomDash({ 3, 1 });
    own.setTailEnd(EndArrow);
    const Outline merged = mergeOutLine(own, theme);
    EXPECT_EQ(25400, merged.width());
    EXPECT_EQ(0x0000FFu, merged.fill().color().getRgb());
    EXPECT_EQ(EndArrow, merged.tailEndType());
    EXPECT_FALSE(merged.hasDashType()) << "the dashes of its own replace the theme's";
}

TEST(Effects, listsCompareByContent)
{
    EffectList a;
    EXPECT_TRUE(a.isNull());
    a.mutableGlow().radius = EmuPerPoint;
    EffectList b = a;
    EXPECT_EQ(a, b);
    b.mutableGlow().radius += 1e-9;
    EXPECT_EQ(a, b);
    b.mutableGlow().radius = 5;
    EXPECT_EQ(EmuPerPoint, a.getGlow()->radius);
    EXPECT_NE(a, b);
    b.removeGlow();
    EXPECT_EQ(EffectList::defaultEffect(), b);
    EXPECT_FALSE(b.hasVisibleEffect());

    Effects picture;
    picture.append(new GrayscaleEffect);
    picture.append(new LuminanceEffect(0.5));
    const Effects before = picture;
    picture.replaceFirst(new LuminanceEffect(0.25, 0.1));
    EXPECT_EQ(2, picture.count());
    EXPECT_EQ(0.25, picture.find<LuminanceEffect>()->brightness);
    EXPECT_EQ(0.5, before.find<LuminanceEffect>()->brightness);
    EXPECT_NE(before, picture);
}

TEST(Theme, stylesCountFromOne)
{
    ThemeFormatScheme scheme;
    scheme.addFill(Fill(Color::fromRgb(1)));
    scheme.addFill(Fill(Color::fromRgb(2)));
    scheme.addBackgroundFill(Fill(Color::fromRgb(3)));
    scheme.addShape3D(3, Shape3D::defaultShape3D());
    const struct {
        int index;
        unsigned rgb;
    } cases[] = { { 1, 1 }, { 2, 2 }, { 1001, 3 } };
    for (const auto &c : cases)
        EXPECT_EQ(c.rgb, scheme.fillAt(c.index).color().getRgb()) << c.index;
    for (int unknown : { -1, 0, 3, 1000, 1002 })
        EXPECT_TRUE(scheme.fillAt(unknown).isNull()) << unknown;
    EXPECT_TRUE(scheme.shape3dAt(1).isNull());
    EXPECT_FALSE(scheme.shape3dAt(3).isNull());
}

TEST(Theme, styleColourIsLookedUpOnRequest)
{
    ThemeColorScheme colors;
    colors.setColor(Color::Accent1, Color::fromRgb(0x123456));
    const SchemeColorInterpreter interpreter(&colors, nullptr);
    Color accent(Color::Accent1);
    accent.addTransform(Color::Shade, 0.5);
    const StyleMatrixReference reference(2, accent);
    EXPECT_EQ(accent, reference.color());
    EXPECT_EQ(accent.toRgb(interpreter), reference.color(&interpreter).toRgb());
}
