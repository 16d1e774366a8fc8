#include "core/drawing/document_for_tests.h"
#include "core/drawing/group_shape.h"
#include "vyn/model/units/diagram_units.h"

#include <gtest/gtest.h>

using namespace beautify;
using namespace drawing;

namespace {

class Units : public ::testing::Test {
protected:
    ~Units() override { document->decRef(); }
    AbstractShape *add(const std::vector<std::pair<const char *, QString>> &tags)
    {
        AbstractShape *shape = document->add(ShapeRect, QRectF(0, 0, 635000, 635000));
        for (const auto &[name, value] : tags)
            ShapeTags(shape).setValue(name, value);
        return shape;
    }
    AbstractShape *unit(const QString &type, const QString &index = "1", const char *extra = "X", const QString &value = "1")
    {
        return add({ { "ZAV_WM_BEAUTIFY_FLAG", "#wm#" }, { "ZAV_WM_UNIT_TYPE", type }, { "ZAV_WM_UNIT_INDEX", index }, { extra, value } });
    }

    TestDocument *document = new TestDocument;
};

}

TEST_F(Units, TagsTellWhatAShapeIs)
{
    const QString zeta = QStringLiteral(u"\u03B6"), epsilon = QStringLiteral(u"\u03B5");
    EXPECT_EQ("stripeEnum", modelTypeOf(unit("l_1")));
    EXPECT_EQ("normal", modelTypeOf(unit("r_1")));
    EXPECT_EQ("flashPicture", modelTypeOf(unit("r_1", "1", "ZAV_WM_UNIT_DIAGRAM_MODELTYPE", "flashPicture")));
    EXPECT_EQ("creativeCrop", modelTypeOf(unit(zeta + "_1", "1", "ZAV_WM_UNIT_DIAGRAM_MODELTYPE", "creativeCrop")));
    EXPECT_EQ("stripeEnum", modelTypeOf(unit(epsilon + "_l_1"))) << "read from the end";
    EXPECT_EQ("numdgm", modelTypeOf(unit("l_" + epsilon + "_lr_1"))) << "two letters are no code";
    EXPECT_EQ("smartTable", modelTypeOf(add({ { "ZAV_WM_UNIT_TABLE_BEAUTIFY", "a" } })));
    for (AbstractShape *none : { unit("l"), add({ { "ZAV_WM_UNIT_TYPE", "l_1" } }), add({}), static_cast<AbstractShape *>(nullptr) })
        EXPECT_EQ(InvalidModelType, modelTypeOf(none));
    EXPECT_EQ("r", diagramElementCode(unit("r_1")));
}

TEST_F(Units, LevelsSayHowFarADiagramReaches)
{
    const struct {
        const char *level, *prefix;
    } cases[] = { { "11122", "l_r_m" }, { "21111", "l_r" }, { "11111", "l" }, { "", "l" } };
    for (const auto &c : cases)
        EXPECT_EQ(c.prefix, typePrefixOf(UnitDescriptor(unit("l_r_m", "1", "ZAV_WM_UNIT_LAYERLEVEL", c.level)))) << c.level;
    const UnitDescriptor plain(unit("l_x", "3_1"));
    EXPECT_EQ("diagram*0**l*3", diagramNameOf(plain, typePrefixOf(plain)));
    EXPECT_TRUE(isSpecialTemplateIndex("diagram*19882036*l1-1*l*1"));
    for (const char *other : { "", "19882022", "a*19882021", "a*19882023", "a*19882015" })
        EXPECT_FALSE(isSpecialTemplateIndex(other)) << other;
}

TEST_F(Units, ShapesFindTheirUnit)
{
    AbstractShape *one = unit("l_1", "1_4_1"), *two = unit("l_2", "1_7_2");
    unit("l_1", "2_1_1");
    DiagramRecord record;
    const VirtualDiagramCollector &general = *diagramCollectors()[GeneralUnit];
    ASSERT_TRUE(general.accepts(one));
    ASSERT_TRUE(general.collect(document->tree, two, &record));
    EXPECT_EQ((ShapeList { one, two }), record.shapes);
    EXPECT_EQ("diagram*0**l*1", record.name);

    general.storeVirtualFrame(record.shapes, { 100, 200, 400, 300 });
    EXPECT_EQ(R"({"height":15,"left":5,"top":10,"width":20})", ShapeTags(two).value("ZAV_WM_DIAGRAM_VIRTUALLY_FRAME"));
    EXPECT_EQ(QRectF(100, 200, 400, 300), storedFrame(record.shapes));

    EXPECT_TRUE(general.canResize(record.shapes));
    EXPECT_FALSE(general.canResize({ unit(QStringLiteral(u"\u03B6_1"), "5", "ZAV_WM_UNIT_DIAGRAM_MODELTYPE", "dynamicNum") }));
}

TEST(PlacedPictures, KeepTheirMargins)
{
    PlacingPictureInfo info;
    EXPECT_FALSE(info.parse("no json"));
    EXPECT_EQ(R"({"code":"","full_picture":false,"scheme":"","spacing":5})", info.toJson());
    ASSERT_TRUE(info.parse(R"({"margin":{"left":"3","top":4},"spacing":2,"code":7})"));
    EXPECT_EQ(QMarginsF(0, 4, 0, 0), info.margin);
    EXPECT_EQ(R"({"code":"","full_picture":false,"margin":{"top":4},"scheme":"","spacing":2})", info.toJson());
}

TEST_F(Units, PlaceholdersKnowTheirFiller)
{
    EXPECT_EQ("LOREM IPSUM DOLOR LOREM IPSUM DOLOR LORE", presetFillerText(3, 40));
    EXPECT_EQ("Please Ent", presetFillerText(0, 10));
    EXPECT_EQ("", presetFillerText(7, 3) + presetFillerText(1, -1) + presetFillerText(-1, 5));
    const auto preset = [this](const std::vector<std::pair<const char *, QString>> &tags) {
        ShapeTags own(add(tags));
        return WmTags(&own).presetText();
    };
    EXPECT_EQ("LOREM", preset({ { "ZAV_WM_UNIT_PRESET_TEXT_INDEX", "3" }, { "ZAV_WM_UNIT_PRESET_TEXT_LEN", "5" } }));
    EXPECT_EQ("", preset({ { "ZAV_WM_UNIT_PRESET_TEXT_INDEX", "3" } }));
    EXPECT_EQ("mine", preset({ { "ZAV_WM_UNIT_PRESET_TEXT_INDEX", "3" }, { "ZAV_WM_UNIT_PRESET_TEXT_LEN", "5" }, { "ZAV_WM_UNIT_PRESET_TEXT", "mine" } }));
}
