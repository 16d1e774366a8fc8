#include "core/api/enums.h"
#include "core/base/module_loader.h"
#include "core/layer/command_ids.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/macros.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/api/interfaces/text.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/scratch_presentation.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/application/windows/window_tools.h"
#include "vyn/commands/dispatch/command_dispatcher.h"
#include "vyn/io/compare/comparers.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/shapes/shape_tree.h"

#include <gtest/gtest.h>

using zbase::tv_stdptr;

namespace {

struct Recorder : testing::Test {
    Recorder()
    {
        registerWindows();
        WindowTools::get().commandDispatcher = createCommandDispatcher;
        program = std::make_unique<TestProgram>();
        presentation = program->addPresentation();
    }
    ~Recorder()
    {
        program.reset();
        WindowTools::get().commandDispatcher = nullptr;
        windowMakers() = {};
    }
    tv_stdptr<vynoldapi::Shape> shape(int slide, int number)
    {
        tv_stdptr<vynoldapi::Slides> slides;
        tv_stdptr<vynoldapi::_Slide> page;
        tv_stdptr<vynoldapi::Shapes> shapes;
        tv_stdptr<vynoldapi::Shape> found;
        presentation->get_Slides(slides.put());
        slides->Item(KVariant(slide), page.put());
        page->get_Shapes(shapes.put());
        shapes->Item(KVariant(number), found.put());
        return found;
    }
    /// As the mouse does it: no member of an automation object.
    void drag(int number, double emu)
    {
        KTransToolGuard step(&presentation->undo(), QStringLiteral("Move"));
        drawing::AbstractShape *moved = presentation->coreDocument()->slides()->item(0)->getShapeTree()->childAt(number);
        moved->setOffset(moved->offset() + QPointF(emu, 0));
        step.done = 1;
    }

    std::unique_ptr<TestProgram> program;
    KVPresentation *presentation;
    KModule module { QStringLiteral("vynapi") };
};

}

TEST_F(Recorder, writesWhatDoesTheSameAgain)
{
    IKMacroEngine *engine = module.resolve<VynMacroEngineFunction>("VynMacroEngine")();
    ASSERT_EQ(S_OK, engine->startRecording());
    shape(1, 1)->put_Left(77);
    drag(0, 127000);
    EXPECT_EQ(S_OK, runCommand(CommandCall::here(CmdHideSlide)));
    shape(1, 1)->put_Top(5);
    presentation->Undo(1);
    const QString text = engine->stopRecording(QStringLiteral("Recorded"));
    EXPECT_EQ("function Recorded()\n{\n    const deck = Application.ActivePresentation;\n"
              "    deck.Slides(1).Shapes(\"Title 1\").Left = 77;\n"
              "    deck.Slides(1).Shapes(\"Title 1\").Left = 87;\n"
              "    deck.Slides(1).Select();\n    runCommand(\"HideSlide\");\n}\n",
        text.toStdString());

    // The same file comes out.
    ScratchPresentation recorded, repeated;
    const auto reread = [&](const char *name, ScratchPresentation *copy) {
        const QString path = program->file(name);
        ASSERT_EQ(S_OK, presentation->SaveCopyAs(zbase::tv_bstr(path).get(), KVariant(), oldapi::zavTriStateMixed));
        ASSERT_EQ(S_OK, copy->read(path, nullptr));
    };
    reread("recorded.pptx", &recorded);
    presentation->Undo(100);
    tv_stdptr<IKMacroProject> project;
    QString problem;
    ASSERT_EQ(S_OK, engine->load(QStringLiteral("test"), text, project.put(), &problem));
    EXPECT_EQ(S_OK, project->run(QStringLiteral("Recorded"), nullptr, nullptr, &problem)) << qPrintable(problem);
    reread("repeated.pptx", &repeated);
    EXPECT_EQ("", differences(recorded.document(), repeated.document()).toStdString());
}
