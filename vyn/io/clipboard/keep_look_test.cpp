/*
 * Builds small presentations in memory, lets withOwnLook rewrite their bytes and opens the result
 * again to look into its parts. The parts hang together by relationships, from the slide over its
 * layout and master to the theme, because colours and fonts that the slide only names have their
 * values at the end of that chain. One test follows a colour and a font down to their values, the
 * other the themes that charts are given.
 */
#include "vyn/io/clipboard/keep_look.h"

#include "modules/pptxrw/small_file_for_tests.h"

using namespace pptxrw_test;

// Copies took the colours of wherever they went when their presentation was written with other quotation marks.
TEST(KeepLook, knowsColorsAndFontsHoweverTheFileTellsThem)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation/>", { { "slide", "slide.xml" } });
    // tx1 leads over the master's clrMap to dk1 and there to 112233, and +mn-lt to the latin
    // typeface of minorFont. The blanks around the equals sign and the single quotes are what is
    // tried here.
    file.add("slide.xml", "slide", page("sld", box(2, {}).replace("<a:r>", "<a:r><a:rPr><a:solidFill><a:schemeClr  val = 'tx1'><a:alpha val='50000'/></a:schemeClr></a:solidFill>"
                                                                             "<a:latin typeface='+mn-lt'/></a:rPr>")), { { "slideLayout", "layout.xml" } });
    file.add("layout.xml", "slideLayout", page("sldLayout", {}), { { "slideMaster", "master.xml" } });
    file.add("master.xml", "slideMaster", page("sldMaster", {}, "<p:clrMap tx1='dk1' bg1='lt1'/>"), { { "theme", "theme.xml" } });
    file.add("theme.xml", "theme", "<a:theme><a:themeElements><a:clrScheme name='c'><a:dk1><a:srgbClr val='112233'/></a:dk1></a:clrScheme>"
                                   "<a:fontScheme name='f'><a:minorFont><a:latin typeface='Ink &amp; Co'/></a:minorFont></a:fontScheme></a:themeElements></a:theme>");
    const auto fixed = opc::Package::fromBytes(withOwnLook(file.bytes()));
    ASSERT_TRUE(fixed);
    const QByteArray slide = fixed->read(QStringLiteral("slide.xml"));
    // The alpha inside the named colour has to move into the written one, or half transparent text
    // would become solid.
    EXPECT_TRUE(slide.contains("<a:srgbClr val=\"112233\"><a:alpha val=\"50000\"/></a:srgbClr>")) << slide.constData();
    EXPECT_TRUE(slide.contains("<a:latin typeface=\"Ink &amp; Co\"/>")) << slide.constData();
}

// One chart had got its design before, and the other one took its name.
TEST(KeepLook, chartsHaveTheirDesignsUnderNamesOfTheirOwn)
{
    const QString chart = QStringLiteral("<c:chartSpace xmlns:c=\"http://schemas.openxmlformats.org/drawingml/2006/chart\"/>");
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation/>", { { "slide", "slide.xml" } });
    file.add("slide.xml", "slide", page("sld", box(2, {})), { { "slideLayout", "layout.xml" }, { "chart", "chart1.xml" }, { "chart", "chart2.xml" } });
    // part[5] is the digit in the name, so only chart2.xml starts with an override, and chart1.xml
    // has to get one under another name.
    for (const char *part : { "chart1.xml", "chart2.xml" })
        file.add(part, "drawingml.chart", chart, part[5] == '2' ? SmallFile::Ways { { "themeOverride", "ppt/theme/themeOverride101.xml" } } : SmallFile::Ways());
    file.addPlain("ppt/theme/themeOverride101.xml", "<own/>");
    file.add("layout.xml", "slideLayout", page("sldLayout", {}), { { "slideMaster", "master.xml" } });
    file.add("master.xml", "slideMaster", page("sldMaster", {}, "<p:clrMap tx1='dk1' bg1='lt1'/>"), { { "theme", "theme.xml" } });
    file.add("theme.xml", "theme", "<a:theme><a:themeElements><a:clrScheme name='c'><a:dk1><a:srgbClr val='112233'/></a:dk1></a:clrScheme></a:themeElements></a:theme>");
    const auto fixed = opc::Package::fromBytes(withOwnLook(file.bytes()));
    // Empty bytes stand for a chart without an override, so a missing one fails the checks below.
    const auto designOf = [&](const char *part) {
        const opc::Relationship *way = fixed->relationships(QLatin1String(part)).first("themeOverride");
        return way ? fixed->read(way->target) : QByteArray();
    };
    EXPECT_TRUE(designOf("chart1.xml").contains("112233")) << designOf("chart1.xml").constData();
    EXPECT_EQ("<own/>", designOf("chart2.xml"));
}
