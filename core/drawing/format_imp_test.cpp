/*
 * Checks that formatting survives the ways it is changed, hidden and converted. Most tests take a
 * value through a setter or converter and back, and expect what they began with: fills and lines
 * switched off and on, gradients, dashes, flat properties, gallery styles and shape types. Tests
 * that need a theme or shapes use the fixture, which owns a document and a factory and resolves
 * colours through that document's theme. Others check what a group passes to its members, how a
 * shape is freed from its theme, and the order of recent colours.
 */
#include "core/base/units.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/flushers.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/gradients.h"
#include "core/drawing/mru_colors.h"
#include "core/drawing/shape_prop_data.h"
#include "core/drawing/shape_style_gallery.h"
#include "core/drawing/shape_types.h"

#include <gtest/gtest.h>

using namespace drawing;

namespace {

// A new document for each test, so changes to its theme don't reach the next one.
struct FormatTest : testing::Test {
    ObjectRef<TestDocument> document = ObjectRef<TestDocument>::adopt(new TestDocument);
    // Built from the document's tree, so it has to be declared after the document; members are
    // also destroyed in reverse, which lets the factory go first.
    std::unique_ptr<KDynamicShapeFactory> factory { document->tree->createDynamicShapeFactory() };
    KFillFormat_Imp fills;
    KLineFormat_Imp lines;

    // The colour as it looks under the current theme, with alpha in the top byte: opaque 4472C4
    // reads as 0xFF4472C4. It is resolved anew on each call, so theme changes show.
    unsigned seen(const Fill &fill) { return fill.color().toRgb(document->theme->colorInterpreter()).rgb(); }
    unsigned seenFill(AbstractShape *shape) { return seen(fills._getFill(shape)); }
    unsigned seenLine(AbstractShape *shape) { return seen(lines._getLine(shape).fill()); }
};

}

TEST_F(FormatTest, newShapesTakeTheThemesLook)
{
    AbstractShape *shape = factory->createNormalShape(ShapeRoundRect, true);
    EXPECT_TRUE(shape->fill().isNull()) << "the style says it";
    // The shape's own fill is null, so this colour can only have come through _fillStyle().
    EXPECT_EQ(0xFF4472C4, seenFill(shape));
    EXPECT_EQ(EmuPerPoint, lines._getLine(shape).width());
    // No line of its own, so the width above is that of the style.
    EXPECT_TRUE(lines._lineSelf(shape).isNull());

    AbstractShape *line = factory->createShapeFrom(ShapeStraightConnector1, true);
    EXPECT_TRUE(line->isConnector());
    EXPECT_EQ(FillNone, fills._getFill(line).type());
    EXPECT_TRUE(fills._fillStyle(document->add(ShapeRect, {})).isNull()) << "no style: nothing, not a default";

    // A default object in the theme changes what the factory makes from then on, which is why the
    // shape is created after setThemePart().
    ThemeDefObject red;
    red.setFill(Fill(Color::fromRgb(0xFF0000)));
    document->theme->setThemePart(ThemeDefObject::Shape, &red);
    EXPECT_EQ(0xFFFF0000,
        seenFill(factory->createNormalShape(ShapeRect, true)));
}

TEST_F(FormatTest, hiddenFillsComeBack)
{
    AbstractShape *shape = factory->createNormalShape(ShapeRect, true);
    EXPECT_EQ(S_OK, fills._setFillVisible(shape, false));
    EXPECT_EQ(FillNone, shape->fill().type());
    EXPECT_EQ(S_OK, fills._setFillVisible(shape, true));
    EXPECT_EQ(0xFF4472C4, seenFill(shape));
    // Showing the fill again must not copy the style's colour into the shape; with a null fill, it
    // still follows its theme.
    EXPECT_TRUE(shape->fill().isNull()) << "it goes on with its style";

    Fill picture(FillPicture), pattern(FillPattern);
    picture.setStretched(true);
    picture.mutableBlip().mutableEffects();
    picture.setSourceRectangle({ 0.1, 0, 0, 0 });
    pattern.setPattern(PresetPattern(9));
    pattern.setColor(Color::fromRgb(0x00FF00));
    // One fill of each kind with details that a plain FillNone has no use for, such as stops, a
    // crop or a pattern number. They must be kept while the fill is hidden.
    for (const Fill &fill : { Fill(Color::fromRgb(0xFF0000)), readyGradient(1, 3, presetStops(4)), picture, pattern }) {
        shape->setFill(fill);
        fills._setFillVisible(shape, false);
        EXPECT_EQ(FillNone, shape->fill().type());
        fills._setFillVisible(shape, true);
        EXPECT_TRUE(shape->fill() == fill) << fill.type();
        // The same trip without a shape: the hidden fill itself has to carry all that the way back
        // needs.
        EXPECT_TRUE(converted(converted(fill, FillNone), fill.type()) == fill) << "by the list of kinds, too";
    }
    // White once from the scheme and once as a plain colour, as a check on the RGB value alone
    // would miss the first.
    for (const Color &white : { Color(Color::Background1), Color::fromRgb(0xFFFFFF) }) {
        const Fill hatched = converted(Fill(white), FillPattern), gradient = converted(Fill(white), FillGradient);
        EXPECT_FALSE(hatched.color() == white) << "a pattern that can be seen";
        EXPECT_FALSE(gradient.stops().first().color == white) << "a gradient that can be seen";
    }
    Color glass = Color::fromRgb(0x0000FF);
    glass.setOpacity(0.4);
    // A solid fill's opacity has to reach the background of the pattern too, not just its
    // foreground.
    EXPECT_DOUBLE_EQ(0.4, converted(Fill(glass), FillPattern).backgroundColor().opacity());
}

TEST(Gradients, readyOnesAreKnownAgain)
{
    const Fill start(Color::fromRgb(0x4472C4));
    // Runs all 28 pairs of style and variant, since each may reverse or mirror the stops and the
    // readers have to see through that.
    for (int style = 1; style <= 7; ++style) {
        for (int variant = 1; variant <= 4; ++variant) {
            double degree = 0;
            const GradientStops stops = readyGradient(style, variant, oneColorStops(start, 0.25)).stops();
            // Compared exactly, which works because 0.25 and 0.5 have exact binary forms.
            EXPECT_TRUE(degreeOfStops(stops, &degree) && degree == 0.25) << style << ' ' << variant;
            EXPECT_TRUE(degreeOfStops(readyGradient(style, variant, oneColorStops(start, 0.5)).stops(), &degree) && degree == 0.5) << "neither shade nor tint";
            EXPECT_EQ(0, stops.first().pos);
            EXPECT_EQ(1, stops.last().pos);
            // Equal positions pass; only a step backwards fails.
            EXPECT_TRUE(std::is_sorted(stops.begin(), stops.end(), [](auto &a, auto &b) { return a.pos < b.pos; }));
            for (int preset = 0; preset < 30; ++preset)
                EXPECT_EQ(preset, presetOf(readyGradient(style, variant, presetStops(preset))));
            Fill two(FillGradient);
            // Two colours that differ by one in the last byte, to catch a reader that merges close
            // ones. Which comes first isn't checked, as that may depend on the variant.
            two.setStops({ { Color::fromRgb(1), 0 }, { Color::fromRgb(2), 1 } });
            const GradientStops both = twoColorStops(readyGradient(style, variant, two.stops()));
            EXPECT_NE(both.first().color, both.last().color) << "two colours stay two";
            EXPECT_EQ(style, computeGradientStyle(readyGradient(style, variant, two.stops())));
        }
    }
    // Styles end at 7; beyond that the answer is a null fill, not the nearest style.
    EXPECT_TRUE(readyGradient(8, 1, twoColorStops(start)).isNull());
    Fill round = readyGradient(7, 1, twoColorStops(start));
    round.setShadeType(ShadeCircle);
    EXPECT_EQ(7, computeGradientStyle(round)) << "from the centre, whatever its form";
}

TEST_F(FormatTest, oneFillCoversAGroup)
{
    GroupShape *group = document->tree->_createGroupShape(-1);
    for (int i = 0; i < 2; ++i)
        group->AddShape(factory->createNormalShape(ShapeRect, true));
    // The colour stays on the group, and its members get FillGroup instead of copies, so that one
    // fill spans them all.
    fills._setFill(group, Fill(Color::fromRgb(0x00FF00)));
    EXPECT_EQ(0x00FF00u, group->fill().color().getRgb());
    EXPECT_EQ(FillGroup, group->childAt(1)->fill().type());
}

TEST_F(FormatTest, hiddenLinesComeBack)
{
    AbstractShape *shape = factory->createNormalShape(ShapeRect, true);
    Outline line;
    // 38100 EMU are 3 points, unlike the one point of the style, so a width taken from the style
    // would show.
    line.setWidth(38100);
    line.setFill(Fill(Color::fromRgb(0x123456)));
    lines._setLine(shape, line);
    lines._put_Visible(shape, false);
    EXPECT_EQ(FillNone, lines._getLine(shape).fill().type());
    lines._put_Visible(shape, true);
    EXPECT_EQ(0xFF123456, seenLine(shape));
    // Read from the shape's own outline, not the merged one: hiding must leave the width where it
    // was.
    EXPECT_EQ(38100, shape->outline().width());
}

TEST(Lines, dashesKeepTheirNumbers)
{
    // The way back takes the cap as well as the dash type. Number 3 is paired with the round cap,
    // the others with the square one.
    for (int dash = 1; dash <= 12; ++dash)
        EXPECT_EQ(dash, _DgDash2ZavDash(_ZavDash2DgDash(dash), dash == 3 ? CapRound : CapSquare));
}

TEST_F(FormatTest, flatPropertiesGoBothWays)
{
    // Fractions and angles are in 16.16: 0x8000 is an opacity of one half, 45 * 65536 an angle of
    // 45 degrees. The width of 25400 EMU is 2 points.
    const struct {
        uint32_t id;
        int value;
    } cases[] = {
        { PropFillColor, 0x0000FF }, { PropFillOpacity, 0x8000 }, { PropLineWidth, 25400 }, { PropLineColor, 0x80004 },
        { PropLineDash, 6 }, { PropLineCompound, 0x200 }, { PropLineCap, 1 }, { PropTailEnd, 2 },
        { PropRotation, 45 * 65536 }, { PropFilled, 0 }, { PropLine, 0 }, { PropShadow, 1 },
    };
    for (const auto &c : cases) {
        AbstractShape *shape = document->add(ShapeRect, {});
        // An opacity needs a fill to belong to, so the colour is set first. The fill then has an
        // opacity already, which is why this case is excused from the check for failure below.
        if (c.id == PropFillOpacity)
            shape->SetProperty(PropFillColor, 0xFF);
        // A value that none of the cases uses, so that a getter which reports success without
        // writing is noticed.
        ZVALUE value = -7;
        // A new shape states none of these, and reading one must fail rather than hand out a
        // default.
        EXPECT_TRUE(c.id == PropFillOpacity || FAILED(shape->GetProperty(c.id, &value))) << std::hex << c.id;
        EXPECT_EQ(S_OK, shape->SetProperty(c.id, c.value));
        EXPECT_EQ(S_OK, shape->GetProperty(c.id, &value));
        EXPECT_EQ(c.value, value) << std::hex << c.id;
    }
    zav::KPropertyBagRef bag(getDefaultShapePropTable());
    bag.set(PropFillKind, OldFillLinear);
    bag.set(PropFillColor, 0x0000FF);
    bag.set(PropFillBackColor, 0x00FF00);
    // Halfway, so the second colour moves to the middle and the first returns at the end: three
    // stops, with green at 0.5.
    bag.set(PropFillFocus, 50);
    const Fill gradient = KShapePropDataImpl(bag, false, false, false).createFillFromProp();
    // Asserted, since the lines below index into the stops.
    ASSERT_EQ(3, gradient.stops().size());
    EXPECT_EQ(0x00FF00u, gradient.stops()[1].color.getRgb());
    EXPECT_EQ(0.5, gradient.stops()[1].pos);
}

TEST_F(FormatTest, keepsItsLookUnderAnotherTheme)
{
    AbstractShape *shape = factory->createNormalShape(ShapeRect, true);
    Color accent(Color::Accent2);
    // A transform on a scheme colour, so the conversion has to work out the tinted result and not
    // just look up the accent.
    accent.addTransform(Color::Tint, 0.5);
    shape->mutableOutline().setFill(Fill(accent));
    const auto look = [&] {
        return std::make_pair(seenFill(shape),
            seenLine(shape));
    };
    const auto before = look();
    // Must come before the theme changes, as it reads the colours that it makes plain. Afterwards
    // both accents turn black, and a reference left behind would show in look().
    SourceFormatKeeper::convertShape(*shape);
    document->theme->colors.setColor(Color::Accent1, Color::fromRgb(0));
    document->theme->colors.setColor(Color::Accent2, Color::fromRgb(0));
    EXPECT_EQ(before, look());
    EXPECT_EQ(EmuPerPoint, lines._getLine(shape).width())
        << "the theme's width stays, too";
}

TEST_F(FormatTest, styleGalleryKnowsItsNumbers)
{
    zbase::tv_stdptr<IKShapeStyleHelper> gallery;
    ASSERT_EQ(S_OK, _TxCreateShapeStyleHelper(gallery.put()));
    // Used again in each round, so GetStyle() must replace all that the previous style left in it.
    ShapeStyle style;
    for (int number = 1; number <= IKShapeStyleHelper::Count; ++number) {
        ASSERT_EQ(S_OK, gallery->GetStyle(number, &style));
        EXPECT_EQ(number, gallery->GetNumber(style));
    }
    // Numbers start at 1, which leaves 0 to say that a style isn't in the gallery.
    EXPECT_EQ(0, gallery->GetNumber(ShapeStyle()));
    EXPECT_EQ(E_INVALIDARG, gallery->GetStyle(43, &style));
}

TEST(RecentColours, newestFirstEachOnce)
{
    const auto colors = zbase::adoptPtr<IKMruColors>(zbase::KComObject<KMruColors>::create());
    // Adds 0 to 11, then 0, 1 and 2 again. The list keeps ten and reads 2, 1, 0, then 11 down to
    // 5, so 11 is at index 3.
    for (uint32_t i = 0; i < 15; ++i)
        colors->add(i % 12);
    EXPECT_EQ(10, colors->count());
    EXPECT_EQ(2u, colors->colorAt(0));
    EXPECT_EQ(11u, colors->colorAt(3));
}

TEST(ShapeTypes, numbersAgreeWithThemselves)
{
    for (int type = 0; type < PresetShapeCount; ++type) {
        const int old = oldShapeType(PresetShapeType(type));
        // Presets without an old number, 0 or less, are let off; the others must come back as
        // themselves.
        EXPECT_TRUE(old <= 0 || type == presetOfOldType(old)) << type;
        // No type is -1, so a conversion that leaves it untouched can't pass for a match.
        int zav = 0, back = -1;
        if (SUCCEEDED(DmlConvertToZavShapeType(type, &zav))) {
            EXPECT_EQ(S_OK, convertToDmlShapeType(zav, &back));
            EXPECT_EQ(type, back);
        }
    }
    // The other direction, from old numbers to presets and back: each number in this range needs a
    // preset of its own.
    for (int old = OldWordArtFirst; old <= OldWordArtLast; ++old)
        EXPECT_EQ(old, oldShapeType(presetOfOldType(old)));
}
