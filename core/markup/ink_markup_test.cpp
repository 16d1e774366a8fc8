/*
 * Checks that ink parts are read into the right points and pen, and that written ink reads back
 * equal. The parts are built around one fixed head of channels and brush, so the tests differ in
 * their traces alone. Expected positions are in EMU and relative to the upper left of all lines.
 */
#include "core/markup/ink_markup.h"

#include <gtest/gtest.h>

using namespace drawing::ink;

// X and Y count 1000 to the centimeter, thus 360 EMU a unit, and force goes up to 100. The prefix
// differs from the one writeInk uses, as names must be found under either.
static QByteArray partWith(const char *traces)
{
    return QByteArray("<k:ink xmlns:k='http://www.w3.org/2003/InkML'><k:definitions><k:context><k:inkSource><k:traceFormat>"
                      "<k:channel name='X' units='cm'/><k:channel name='Y' units='cm'/><k:channel name='F' max='100'/></k:traceFormat>"
                      "<k:channelProperties><k:channelProperty channel='X' name='resolution' value='1000' units='1/cm'/>"
                      "<k:channelProperty channel='Y' name='resolution' value='1000' units='1/cm'/></k:channelProperties></k:inkSource></k:context>"
                      "<k:brush><k:brushProperty name='width' value='0.1' units='cm'/><k:brushProperty name='color' value='#ED7D31'/>"
                      "<k:brushProperty name='rasterOp' value='maskPen'/></k:brush></k:definitions>")
        + traces + "</k:ink>";
}

TEST(InkMarkup, readsLinesHoweverTheyAreCounted)
{
    // Three points: 1000 2000, 1010 2020, 1030 2030, of which the pen presses the second half as hard.
    const char *const same[] = { "1000 2000 100, 1010 2020 50, 1030 2030 100", "1000 2000 100,'10'20'-50,20 10 50",
        "1000 2000 100,'10'20!50,\"10\"-10 100", "\n 1000 2000 100 , 1010\t2020 50,1030 2030 100 ," };
    for (const char *text : same) {
        const Ink ink = dml::readInk(partWith((QByteArray("<k:trace>") + text + "</k:trace>").constData()));
        ASSERT_EQ(1, ink.traces().size()) << text;
        // From 1000 2000 to 1010 2020 are 10 and 20 units, hence 3600 and 7200 EMU; 50 of 100 is
        // the pressure 0.5.
        const Trace expected { { { 0, 0 } }, { { 3600, 7200 }, 0.5 }, { { 10800, 10800 } } };
        EXPECT_EQ(expected, ink.traces().first()) << text;
        EXPECT_EQ(QSizeF(10800, 10800), ink.extents());
        EXPECT_EQ(36000, ink.getLineWidthBy(Emu));
        EXPECT_EQ(QColor(0xED, 0x7D, 0x31), ink.color().toRgb());
        EXPECT_TRUE(ink.isHighlighter());
    }
    EXPECT_TRUE(dml::readInk(partWith("")).isNull());
    EXPECT_TRUE(dml::readInk("<k:ink").isNull());

    // The annotation must add no line. Steps are whole units and pressures 0 or 1, so rounding in
    // writeInk loses nothing and the comparison can be exact.
    const Ink ink = dml::readInk(partWith("<k:trace>5 5 100</k:trace><k:traceGroup><k:annotationXML/><k:trace>10 20 0, 40 50 100</k:trace></k:traceGroup>"));
    EXPECT_EQ(2, ink.traces().size());
    EXPECT_EQ(ink, dml::readInk(dml::writeInk(ink)));
}
