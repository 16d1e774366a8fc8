#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/units/unit_tags.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/online/newslide/page_gallery.h"
#include "vyn/ui/online/newslide/template_store.h"

#include <QJsonArray>
#include <QJsonDocument>

struct PageGallery : WindowTest { };

TEST_F(PageGallery, pagesLearnWhatFitsThePresentation)
{
    IPresentation *presentation = second->coreDocument();
    ISlide *slide = presentation->slides()->item(0);
    const QString script = presentationInfoScript(presentation, slide);
    ASSERT_TRUE(script.startsWith("window.PresInfos={"));
    const QJsonObject info = QJsonDocument::fromJson(script.mid(script.indexOf('{')).toUtf8()).object();
    EXPECT_EQ(12, info["themeInfo"].toObject()["colorSchemes"].toArray().size());
    EXPECT_EQ("ffffff", info["themeInfo"].toObject()["colorSchemes"].toArray().contains("ffffff") ? "ffffff" : "missing");
    EXPECT_EQ((QJsonObject { { "width", 960 }, { "height", 540 } }), info["slideSize"].toObject());
    EXPECT_EQ(1, backgroundMode(slide));

    drawing::AbstractShape *mark = presentation->designs()->masterItem(0)->getShapeTree()->childAt(0);
    mark->setNameValue("ZAV_TEMPLATE");
    beautify::ShapeTags tags(mark);
    tags.setValue("ZAV_WM_BEAUTIFY_FLAG", "#wm#");
    tags.setValue("ZAV_WM_TEMPLATE_CATEGORY", "custom");
    tags.setValue("ZAV_WM_TEMPLATE_INDEX", "12");
    beautify::SlideTags(slide).setValue("ZAV_WM_TEMPLATE_INDEX", "7");
    EXPECT_EQ((QJsonObject { { "theme_tdxs", QJsonArray { "12" } }, { "slide_tdxs", QJsonArray { "7" } } }), templateIdsMap(presentation, slide));
}

TEST(OfferedSlides, areFilesWithASaneName)
{
    const SlideTemplate slide = offeredSlide(QJsonDocument::fromJson(R"({"lists":[{"storage_url":"http://s/x/one.pptx","md5":"ab"},{"storage_url":"http://s/two.pptx"}]})").object());
    EXPECT_EQ("one.pptx", slide.name);
    EXPECT_EQ("ab", slide.md5);
    EXPECT_TRUE(offeredSlide({}).address.isEmpty());
}
