#include "vyn/io/clipboard/keep_look.h"

#include "modules/pptxrw/small_file_for_tests.h"

using namespace pptxrw_test;

// Copies took the colours of wherever they went when their presentation was written with other quotation marks.
TEST(KeepLook, knowsColorsAndFontsHoweverTheFileTellsThem)
{
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "main.xml" } });
    file.add("main.xml", "presentation.main", "<p:presentation/>", { { "slide", "slide.xml" } });
    file.add("slide.xml", "slide", page("sld", box(2, {}).replace("<a:r>", "<a:r><a:rPr><a:solidFill><a:schemeClr  val = 'tx1'><a:alpha val='50000'/></a:schemeClr></a:solidFill>"
                                                                             "<a:latin typeface='+mn-lt'/></a:rPr>")), { { "slideLayout", "layout.xml" } });
    file.add("layout.xml", "slideLayout", page("sldLayout", {}), { { "slideMaster", "master.xml" } });
    file.add("master.xml", "slideMaster", page("sldMaster", {}, "<p:clrMap tx1='dk1' bg1='lt1'/>"), { { "theme", "theme.xml" } });
    file.add("theme.xml", "theme", "<a:theme><a:themeElements><a:clrScheme name='c'><a:dk1><a:srgbClr val='112233'/></a:dk1></a:clrScheme>"
                                   "<a:fontScheme name='f'><a:minorFont><a:latin typeface='Ink &amp; Co'/></a:minorFont></a:fontScheme></a:themeElements></a:theme>");
    const auto fixed = opc::Package::fromBytes(withOwnLook(file.bytes()));
    ASSERT_TRUE(fixed);
    const QByteArray slide = fixed->read(QStringLiteral("slide.xml"));
    EXPECT_TRUE(slide.contains("<a:srgbClr val=\"112233\"><a:alpha val=\"50000\"/></a:srgbClr>")) << slide.constData();
    EXPECT_TRUE(slide.contains("<a:latin typeface=\"Ink &amp; Co\"/>")) << slide.constData();
}
