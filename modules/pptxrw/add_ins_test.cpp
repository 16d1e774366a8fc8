#include "core/layer/format_guard.h"
#include "modules/pptxrw/small_file_for_tests.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/shapes/shape_type.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QImage>

using namespace pptxrw_test;

static QByteArray pictureOf(Qt::GlobalColor color, int pixels)
{
    QImage picture(pixels, pixels, QImage::Format_RGB32);
    picture.fill(color);
    QBuffer png;
    picture.save(&png, "PNG");
    return png.data();
}

/// A slide of 100 x 100 points whose add-in covers the middle. The file has a blue sign of 10 x 10 pixels for it.
static QByteArray deckWithAddIn(bool hasSnapshot, const QString &click = {})
{
    const QString place = QStringLiteral("<a:off x=\"254000\" y=\"254000\"/><a:ext cx=\"762000\" cy=\"762000\"/>");
    const QString addIn = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\">"
                          "<mc:Choice xmlns:we=\"http://schemas.microsoft.com/office/webextensions/webextension/2010/11\" Requires=\"we\">"
                          "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"9\" name=\"Add-in 9\" title=\"Timer\">" + click + "</p:cNvPr><p:cNvGraphicFramePr/><p:nvPr/>"
                          "</p:nvGraphicFramePr><p:xfrm>" + place + "</p:xfrm><a:graphic>"
                          "<a:graphicData uri=\"http://schemas.microsoft.com/office/webextensions/webextension/2010/11\">"
                          "<we:webextensionref r:id=\"rId2\"/></a:graphicData></a:graphic></p:graphicFrame></mc:Choice><mc:Fallback><p:pic><p:nvPicPr>"
                          "<p:cNvPr id=\"9\" name=\"Add-in 9\" title=\"Timer\">" + click + "</p:cNvPr><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed=\"rId3\"/>"
                          "<a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:xfrm>" + place
        + "</a:xfrm><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></p:spPr></p:pic></mc:Fallback></mc:AlternateContent>";
    SmallFile file;
    file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst>"
        "<p:sldId id=\"256\" r:id=\"rId2\"/></p:sldIdLst><p:sldSz cx=\"1270000\" cy=\"1270000\"/><p:notesSz cx=\"1270000\" cy=\"1270000\"/></p:presentation>",
        { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/s1.xml" } });
    file.add("ppt/master.xml", "slideMaster", page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"),
        { { "slideLayout", "ppt/layout.xml" } });
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", {}), { { "slideMaster", "ppt/master.xml" } });
    file.add("ppt/s1.xml", "slide", page("sld", addIn),
        { { "slideLayout", "ppt/layout.xml" }, { "http://schemas.microsoft.com/office/2011/relationships/webextension", "ppt/timer.xml" },
            { "image", "ppt/media/sign.png" } });
    file.addPlain("ppt/timer.xml", "<we:webextension/>", hasSnapshot ? SmallFile::Ways { { "image", "ppt/media/last.png" } } : SmallFile::Ways());
    file.addPlain("ppt/media/sign.png", pictureOf(Qt::blue, 10));
    file.addPlain("ppt/media/last.png", pictureOf(Qt::red, 50));
    return file.bytes();
}

TEST(AddIns, showTheirLastLookOrTheirSign)
{
    for (const bool hasSnapshot : { true, false }) {
        TestPresentation presentation;
        ASSERT_EQ(S_OK, readBytes(presentation, deckWithAddIn(hasSnapshot)));
        ISlide *slide = presentation->slides()->item(0);
        EXPECT_EQ(shapeTypeOf(slide->getShapeTree()->childAt(0)), oldapi::zavWebExtension);
        const QImage seen = paintSlide(slide, { 200, 200 });
        EXPECT_EQ(seen.pixelColor(100, 100), QColor(hasSnapshot ? Qt::red : Qt::blue));
        EXPECT_EQ(seen.pixelColor(50, 50), QColor(hasSnapshot ? Qt::red : Qt::white)) << "signs keep their size";
        EXPECT_NE(seen.pixelColor(100, 40), seen.pixelColor(100, 50)) << "there is a frame";
    }
}

TEST(AddIns, stayAddInsWhereverTheyAreMoved)
{
    TestPresentation presentation;
    ASSERT_EQ(S_OK, readBytes(presentation, deckWithAddIn(true)));
    {
        const TransactionLockGuard unrecorded(presentation.document.get(), true);
        presentation->slides()->item(0)->getShapeTree()->childAt(0)->setOffset({ 700, 800 });
    }
    const QByteArray saved = savedBytes(presentation);
    const auto package = opc::Package::fromBytes(saved);
    const QByteArray page = package->read("ppt/slides/slide1.xml");
    EXPECT_EQ(1, page.count("we:webextensionref")) << page.toStdString();
    EXPECT_EQ(2, page.count("<a:off x=\"700\" y=\"800\"/>"));
    EXPECT_EQ(2, page.count("name=\"Add-in 9\""));
    EXPECT_EQ(2, page.count("title=\"Timer\""));
    TestPresentation again;
    ASSERT_EQ(S_OK, readBytes(again, saved));
    EXPECT_EQ(paintSlide(again->slides()->item(0), { 50, 50 }).pixelColor(10, 10), QColor(Qt::red));
}

TEST(AddIns, ofAnotherPresentationNameNoMacroOnceTheyAreOpenedAgain)
{
    TestPresentation source, target;
    ASSERT_EQ(S_OK, readBytes(source, deckWithAddIn(true, QStringLiteral("<a:hlinkClick r:id=\"\" action=\"ppaction://macro?name=Next\"/>"))));
    const TransactionLockGuard unrecorded(target.document.get(), true);
    ISlideBase *layout = target.addLayout(target.addMaster());
    ASSERT_EQ(S_OK, setMacros(target.document.get(), QStringLiteral("function Next() { }")));
    zbase::tv_stdptr<ISlide> copy;
    ASSERT_EQ(S_OK, copySlide(source->slides()->item(0), layout, -1, copy.put()));
    const auto package = opc::Package::fromBytes(savedBytes(target));
    const QByteArray page = package->read("ppt/slides/slide1.xml");
    EXPECT_TRUE(page.contains("Add-in 9")) << page.toStdString();
    EXPECT_EQ(page.count("name=Next\" tgtFrame=\"*!\""), page.count("name=Next")) << page.toStdString();
}
