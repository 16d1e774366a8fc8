#include "core/markup/package.h"
#include "core/smartart/layout.h"

#include <gtest/gtest.h>

using namespace drawing::smartart;

/// Another program's diagram: our places against those that the file remembers.
TEST(DiagramLayout, findsThePlacesThatFilesRemember)
{
    const QString samples = qEnvironmentVariable("VYN_SAMPLES");
    const auto file = opc::Package::open(samples + "/pptx/smartart-simple.pptx");
    if (!file)
        GTEST_SKIP();
    DataModel model;
    ASSERT_TRUE(model.read(file->read("ppt/diagrams/data1.xml")));
    const Element definition = Element::parse(file->read("ppt/diagrams/layout1.xml"));
    constexpr double Emu = 36000;
    const Layout layout = arrange(model, definition, QSizeF(1439862, 939800) / Emu, "Arial");
    const Element drawing = Element::parse(file->read("ppt/diagrams/drawing1.xml"));
    int compared = 0;
    for (const LaidShape &shape : layout.shapes) {
        for (const Element &drawn : drawing.child("dsp:spTree")->children) {
            if (!shape.isSeen || drawn.attribute("modelId") != shape.point.attribute("modelId"))
                continue;
            ++compared;
            const auto expectAt = [&](const QRectF &place, const Element &transform) {
                const Element &offset = *transform.child("a:off"), &size = *transform.child("a:ext");
                EXPECT_NEAR(place.left() * Emu, offset.number("x"), 2);
                EXPECT_NEAR(place.top() * Emu, offset.number("y"), 2);
                EXPECT_NEAR(place.width() * Emu, size.number("cx"), 2);
                EXPECT_NEAR(place.height() * Emu, size.number("cy"), 2);
            };
            expectAt(shape.place, *drawn.child("dsp:spPr")->child("a:xfrm"));
            expectAt(shape.textPlace, *drawn.child("dsp:txXfrm"));
            EXPECT_EQ(shape.form, drawn.child("dsp:spPr")->child("a:prstGeom")->attribute("prst"));
        }
    }
    EXPECT_EQ(4, compared);
}
