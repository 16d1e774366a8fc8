/*
 * Takes the design tool through one long session and checks by name which design the slides show
 * after each call. The designs come from files that the fixture writes by renaming and saving a
 * design of the presentation that is not in front. The calls build on each other: the designs and
 * the selection that one leaves behind decide what the next one does, so their order matters.
 */
#include "core/base/variant.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/services.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/windows.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/automation/services/design_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/design_names.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/window/window_for_tests.h"

using zbase::tv_stdptr;

// Both helpers look at whichever presentation is active at that moment. Slides are counted from 0
// here, but from 1 in the script calls below.
struct DesignToolTest : WindowTest {
    KPresentation *document() const { return program->application->activePresentation()->coreDocument(); }
    QString design(int slide) const { return designName(masterOf(document()->slides()->item(slide))); }
    /// A file with a design of that name.
    KVariant file(const char *name)
    {
        // The other presentation lends its design, so that making a file changes nothing in the
        // one being tested.
        KPresentation *other = (program->application->activePresentation() == first ? second : first)->coreDocument();
        IMaster *master = other->designs()->masterItem(0);
        // The stored name is "Blue" while the file is "Blue.potx", so the expectations can tell
        // which of the two a design was named after.
        master->setName(wstr(QLatin1String(name)));
        const QString path = program->file((std::string(name) + ".potx").c_str());
        EXPECT_EQ(S_OK, saveDesign(master, path));
        return KVariant(path);
    }
};

TEST_F(DesignToolTest, appliesADesignToWhatPeopleMean)
{
    const auto object = zbase::adoptPtr(createDesignTool(program->application));
    const auto tool = zbase::queryInterface<vynoldapi::DesignTool>(object.get());
    ASSERT_TRUE(tool);
    tv_stdptr<vynoldapi::Slides> slides;
    forScripts(program->application->activePresentation())->get_Slides(slides.put());
    // The test needs an item 2: the first slide is selected, and the third shows what happens to
    // slides that are not.
    for (int i = 0; i < 2; ++i) {
        tv_stdptr<vynoldapi::_Slide> slide;
        ASSERT_EQ(S_OK, slides->Add(1, oldapi::VySlideLayout(1), slide.put()));
    }
    tv_stdptr<vynoldapi::_Slide> one;
    ASSERT_EQ(S_OK, slides->Item(KVariant(1), one.put()));
    ASSERT_EQ(S_OK, one->Select());

    EXPECT_EQ(S_OK, tool->ApplyDesign(file("Blue")));
    EXPECT_EQ("Blue.potx", design(0));
    EXPECT_EQ("Blue.potx", design(2)) << "there was one design for all";
    EXPECT_EQ(S_OK, tool->ApplyToSelectedSlides(file("Green")));
    EXPECT_EQ("Green.potx", design(0));
    EXPECT_EQ("Blue.potx", design(2));
    // Blue and Green are both in use now, so one selected slide means kDesignForMasters, and only
    // slides with Green's master follow.
    EXPECT_EQ(S_OK, tool->ApplyDesign(file("Red")));
    EXPECT_EQ("Red.potx", design(0));
    EXPECT_EQ("Blue.potx", design(2)) << "others look otherwise";
    EXPECT_EQ(E_FAIL, tool->ReplaceDesignInMasterView(file("Red"))) << "slides are shown";
    // A single step back takes Red away, so the refused call just before it left no step of its
    // own.
    program->application->activePresentation()->undo().Undo(0, 1);
    EXPECT_EQ("Green.potx", design(0)) << "one step";
    EXPECT_EQ(S_OK, tool->ReplaceDesign(file("White")));
    EXPECT_EQ("White.potx", design(2));
    // masterItem gives null past the last design, so White is the only one left.
    EXPECT_FALSE(document()->designs()->masterItem(1));
    // One file serves both calls, so the second meets the design that the first has added.
    const KVariant black = file("Black");
    EXPECT_EQ(S_OK, tool->AddDesign(black));
    EXPECT_EQ(S_OK, tool->ApplyDesign(black));
    EXPECT_EQ("Black.potx", design(0)) << "it was there, and kept without slides";
    const KVariant pearl = file("Pearl");
    EXPECT_EQ(S_OK, tool->AddDesign(pearl));
    EXPECT_EQ(S_OK, forScripts(program->application->activePresentation())->ApplyTemplate(pearl.bstrVal));
    EXPECT_EQ("Pearl.potx", design(0)) << "it was there under the name of its file";
    program->application->activePresentation()->undo().Undo(0, 2);

    // Deletes the first slide until none is left. Testing item(0) first keeps the loop from asking
    // Item for a slide that is gone.
    for (tv_stdptr<vynoldapi::_Slide> slide; document()->slides()->item(0) && slides->Item(KVariant(1), slide.put()) == S_OK;)
        ASSERT_EQ(S_OK, slide->Delete());
    // This way does not pass through DesignSource, and the design keeps the name stored in the
    // file, "First" without an extension.
    EXPECT_EQ(S_OK, tool->ApplyTemplateFile(file("First").bstrVal));
    EXPECT_EQ("First", designName(document()->designs()->masterItem(1))) << "slides to come shall look like it";
    EXPECT_FALSE(document()->designs()->masterItem(2));
}
