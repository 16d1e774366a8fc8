/*
 * Paints the samples into small images and checks them by the colours that occur there, not by
 * stored pictures. One helper builds a scheme with as many colours as a test needs, another
 * collects the colours of an image. Together they cover complete schemes, schemes that are too
 * short, themes, given backgrounds and the diagram styles.
 */
#include "vyn/view/images/draw_util.h"

#include "core/base/com_object.h"
#include "core/drawing/theme.h"
#include "core/smartart/diagram_styles.h"
#include "vyn/model/design/color_scheme_data.h"

#include <QPainter>

#include <gtest/gtest.h>

#include <set>

using zbase::KComObject;

// In the order of the places: background, text, shadow, title, fill and three accents. All differ,
// so a colour found in a picture points to one place.
static const uint32_t kColors[] = { 0xFFFFFF, 0x101010, 0x808080, 0x202090, 0xE04040, 0x40E040, 0x4040E0, 0xE0E040 };

// A smaller count leaves out the last colours, which is how the tests make places fail.
static zbase::tv_stdptr<KColorSchemeData> scheme(int count = 8)
{
    const auto data = zbase::adoptPtr<KColorSchemeData>(KComObject<KColorSchemeData>::create());
    data->setColors(kColors, count);
    return data;
}

// The top byte is masked off, so that the values compare with plain 0xRRGGBB numbers.
static std::set<QRgb> colorsOf(const QImage &picture)
{
    std::set<QRgb> colors;
    for (int y = 0; y < picture.height(); ++y) {
        for (int x = 0; x < picture.width(); ++x)
            colors.insert(picture.pixel(x, y) & 0xFFFFFF);
    }
    return colors;
}

TEST(DrawUtil, layoutsHaveNamesAndTheirOwnIcons)
{
    EXPECT_EQ(QStringLiteral("vyLayoutMixed"), KVYN_DrawUtil::LayoutName(-2));
    EXPECT_EQ(QString(), KVYN_DrawUtil::LayoutName(0));
    std::set<QString> names;
    // Layouts from 32 on have names but no places, so they would leave the image red.
    for (int layout = 1; layout <= 31; ++layout) {
        names.insert(KVYN_DrawUtil::LayoutName(layout));
        QImage icon(64, 48, QImage::Format_RGB32);
        icon.fill(Qt::red);
        QPainter painter(&icon);
        KVYN_DrawUtil::DrawLayoutIcon(&painter, icon.rect(), layout);
        // White and the grey of the frame are two colours, so a third one shows that a place was
        // drawn.
        EXPECT_EQ(layout != 12, colorsOf(icon).size() > 2) << layout; // all but the blank one show something
    }
    EXPECT_EQ(31u, names.size());
}

TEST(DrawUtil, samplesShowTheColorsOfTheScheme)
{
    // One width on either side of 100, where the preview changes its measures.
    for (const int width : { 80, 160 }) {
        QImage picture(width, 120, QImage::Format_RGB32);
        QPainter painter(&picture);
        // Seven colours are one too few. The image isn't filled beforehand, as the successful call
        // after it covers it whole.
        EXPECT_EQ(E_INVALIDARG, KVYN_DrawUtil::DrawSchemePreview(&painter, picture.rect(), scheme(7).get()));
        ASSERT_EQ(S_OK, KVYN_DrawUtil::DrawSchemePreview(&painter, picture.rect(), scheme().get()));
        const std::set<QRgb> found = colorsOf(picture);
        for (const uint32_t color : kColors)
            EXPECT_TRUE(found.count(color)) << width << ' ' << std::hex << color;
    }

    // Light1 and Dark1 are set, while the preview asks for Background1 and Text1; the test relies
    // on the interpreter to lead from one to the other.
    drawing::ThemeColorScheme theme;
    const auto set = [&](drawing::Color::SchemeColor index, QRgb color) { theme.setColor(index, drawing::Color::fromRgb(color)); };
    set(drawing::Color::Light1, 0xFFFFF0);
    set(drawing::Color::Dark1, 0x000010);
    set(drawing::Color::Light2, 0xC0C0D0);
    set(drawing::Color::Accent1, 0xC00000);
    set(drawing::Color::Accent2, 0x00C000);
    set(drawing::Color::Accent3, 0x0000C0);
    QImage picture(300, 220, QImage::Format_RGB32);
    QPainter painter(&picture);
    ASSERT_EQ(S_OK, KVYN_DrawUtil::DrawThemePreview(&painter, picture.rect(), drawing::SchemeColorInterpreter(&theme, nullptr)));
    const std::set<QRgb> found = colorsOf(picture);
    for (const QRgb color : { 0xFFFFF0, 0x000010, 0xC0C0D0, 0xC00000, 0x00C000, 0x0000C0 })
        EXPECT_TRUE(found.count(color)) << std::hex << color;
    // The bullet covers 54 to 64 across and 175 to 185 down, which is 27 to 32 and 87.5 to 92.5
    // here.
    EXPECT_EQ(QRgb(0x000010), picture.pixel(29, 90) & 0xFFFFFF); // the dot before the text, at half the size
}

TEST(DrawUtil, galleriesTakeSingleColorsAndOtherBackgrounds)
{
    using namespace KVYN_DrawUtil;
    QBrush brush(Qt::red);
    QPen pen;
    QColor color, four[4];
    const auto rgb = [](const QColor &of) { return of.rgb() & 0xFFFFFF; };
    EXPECT_EQ(S_OK, SetShadowBrushPen(scheme().get(), &brush, &pen));
    EXPECT_EQ(kColors[2], rgb(brush.color()));
    EXPECT_EQ(kColors[2], rgb(pen.color()));
    EXPECT_EQ(S_OK, SetFillBrush(scheme().get(), &brush));
    EXPECT_EQ(kColors[4], rgb(brush.color()));
    EXPECT_EQ(S_OK, GetTextColor(scheme().get(), &color));
    EXPECT_EQ(kColors[1], rgb(color));
    EXPECT_EQ(S_OK, GetTitleColor(scheme().get(), &color));
    EXPECT_EQ(kColors[3], rgb(color));

    // Two colours end before the shadow at place 2 and the fill at place 4.
    EXPECT_EQ(E_FAIL, SetShadowBrushPen(scheme(2).get(), &brush, &pen));
    EXPECT_EQ(E_INVALIDARG, SetFillBrush(scheme(2).get(), &brush));
    // Still the fill colour from the successful call above: a failure leaves the brush alone.
    EXPECT_EQ(kColors[4], rgb(brush.color()));
    // Six colours reach place 5, so two entries are written and the third stays invalid.
    EXPECT_EQ(E_INVALIDARG, GetFillAndAccentColors(scheme(6).get(), four));
    EXPECT_EQ(kColors[5], rgb(four[1]));
    EXPECT_FALSE(four[2].isValid());

    const drawing::Fill blue(drawing::Color::fromRgb(0x0000AA));
    for (const bool ofTheme : { false, true }) {
        QImage picture(160, 120, QImage::Format_RGB32);
        QPainter painter(&picture);
        const drawing::ThemeColorScheme theme;
        ofTheme ? DrawThemePreview(&painter, picture.rect(), drawing::SchemeColorInterpreter(&theme, nullptr), false, &blue)
                : DrawSchemePreview(&painter, picture.rect(), scheme().get(), &blue);
        // This corner lies outside all shapes and texts, so only the background can colour it.
        EXPECT_EQ(0x0000AAu, picture.pixel(1, 1) & 0xFFFFFF) << ofTheme;
    }
}

TEST(DrawUtil, diagramStylesDifferFromEachOther)
{
    using namespace drawing::smartart;
    const drawing::ThemeColorScheme theme;
    for (int kind = OrganisationChart; kind <= LastOldKind; ++kind) {
        // Starts anew for each kind: styles are compared only within their own kind.
        std::vector<QImage> pictures;
        for (int style = 0; style < diagramStyleCount(kind); ++style) {
            QImage picture(178, 144, QImage::Format_RGB32);
            picture.fill(Qt::white);
            QPainter painter(&picture);
            KVYN_DrawUtil::DrawDiagramStyle(&painter, picture.size(), kind, style, drawing::SchemeColorInterpreter(&theme, nullptr));
            // Painting has to be over before the image is read and kept.
            painter.end();
            EXPECT_GT(colorsOf(picture).size(), 2u) << kind << ' ' << style;
            for (const QImage &other : pictures)
                EXPECT_FALSE(other == picture) << kind << ' ' << style;
            pictures.push_back(picture);
        }
    }
}
