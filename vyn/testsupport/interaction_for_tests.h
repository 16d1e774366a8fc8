/*
 * Sets up a program with one presentation and its document window, then feeds the window's panes
 * the messages that mouse and keyboard would send. Slides are named by their number from 1 and
 * places on the shown slide by points; the helpers turn both into pixels of the pane. They act on
 * the pane that use() chose last, so a test picks its pane first. click() and key() answer with
 * the selection as text, so that a test can compare it in one line.
 */
#pragma once
// A document's window with its panes, worked by mouse and keys, for tests. Nothing of it is seen.
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape_visual.h"
#include "core/edit/shape_tree_control.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/application/windows/document_windows.h"
#include "vyn/application/windows/panes/pane.h"
#include "vyn/application/windows/window_makers.h"
#include "vyn/application/windows/window_registration.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/insert/ink_drawing.h"
#include "vyn/commands/tables/table_drawing.h"
#include "vyn/interaction/selection/slide_select_tool.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/sections.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/controls/core_view_services.h"
#include "vyn/view/panes/pane.h"

#include <gtest/gtest.h>

struct InteractionTest : testing::Test {
    // Makers and shape filters are global and are filled before the program opens a document, so
    // that its window finds them. The seven slides go in at 1 to 7, behind the first, which gives
    // the eight that divide() shares out.
    InteractionTest()
    {
        registerWindows();
        ViewTools::get().shapeFilters = { createInkDrawing, createTableDrawing };
        program = std::make_unique<TestProgram>();
        presentation = program->addPresentation();
        KTransToolGuard step(&presentation->undo(), u"add");
        for (int i = 1; i < 8; ++i)
            insertSlide(presentation->coreDocument(), i, zbase::tv_stdptr<ISlide>().put());
        step.done = 1;
        window = static_cast<KVDocumentWindow *>(presentation->documentWindows()->activeWindow());
        use(ThumbnailsView);
    }
    ~InteractionTest()
    {
        // The program goes first, while the makers and filters are still there for windows that
        // are closing.
        program.reset();
        windowMakers() = {};
        ViewTools::get().shapeFilters.clear();
    }

    void use(int kind)
    {
        pane = static_cast<KVPane *>(window->GetPaneByKind(kind));
        pane->SetClientSize(kind == ThumbnailsView ? 200 : 900, 600);
    }
    /// On the shown slide; the caret stands behind an "a".
    drawing::AbstractShape *writeInNewBox()
    {
        drawing::ShapeTreeControl *shapes = pane->GetShownShapeTreeControl();
        drawing::AbstractShape *box = nullptr;
        {
            // The inner block ends this step before the box is selected and the letter typed, so
            // the typing is no part of it.
            KTransToolGuard step(&presentation->undo(), u"add");
            const std::unique_ptr<drawing::KDynamicShapeFactory> factory(shapes->getShapeTree()->createDynamicShapeFactory());
            box = factory->createTextBox(drawing::ShapeRect, true, false);
            // With the 20 units to a point that mouse() reckons with, the box reaches from 30,30
            // to 230,80 points, its middle at 130,55.
            shapes->visualOf(box)->setAnchorRect(QRectF(600, 600, 4000, 1000));
            step.done = 1;
        }
        shapes->getSelection()->selectModel(box, ReplaceSelection);
        pane->OnWideChar('a');
        return box;
    }
    /// The selected slides, as "1 3", after the one that is shown: "3: 1 3".
    QString selected() const
    {
        zbase::tv_stdptr<ISlide> shown;
        // Indexes count from 0, the text from 1. The -1 makes the text begin with "0:" if no index
        // is written for the shown slide.
        int index = -1;
        window->selection()->GetDisplayedSlide(shown.put());
        presentation->coreDocument()->slides()->indexOf(shown.get(), &index);
        QString all = QString::number(index + 1) + QLatin1Char(':');
        for (ISlide *slide : window->selection()->GetSelectedSlides()) {
            slide->getIndex(&index);
            all += QLatin1Char(' ') + QString::number(index + 1);
        }
        return all;
    }
    QString key(ULONG code, ZAV_ShiftState shift = 0)
    {
        pane->OnKeyboard(KeyDown, code, shift);
        return selected();
    }
    /// At a slide, or (below) at the gap behind it.
    QString click(int slide, ZAV_ShiftState shift = 0, bool below = false)
    {
        // Worked out once, before the press: if the press scrolls the pane, release and click
        // still go to the old pixel.
        const POINT point = pointOf(slide, below);
        for (const uint32_t action : { MousePress, MouseRelease, MouseClick })
            pane->OnMouse(int(action), 0, shift, point.x, point.y);
        return selected();
    }
    // On the slide that is shown; points.
    zbase::tv_stdptr<vynoldapi::Shapes> shapesOfSlide()
    {
        zbase::tv_stdptr<vynoldapi::Shapes> all;
        createShapes(presentation,
            static_cast<VynShapeTree *>(pane->GetShownShapeTreeControl()->getShapeTree()), all.put());
        return all;
    }
    HRESULT mouse(uint32_t event, const QPointF &at, int held = 0)
    {
        // Points become twips (30 points are 600), then go through the layer's transform into the
        // pane's logical units, and only then into pixels.
        const QPointF twips = pane->GetShownShapeTreeControl()->getLayerTransform().map(at * 20);
        POINT point { qRound(twips.x()), qRound(twips.y()) };
        pane->LPtoDP(&point, 1);
        // The event carries two arguments: its low 16 bits are the message, the bits above go in
        // as the second. The left button counts as held in each message, the release included.
        return pane->OnMouse(int(event & 0xFFFF), int(event >> 16), ZAV_ShiftState(LeftButton | held), point.x, point.y);
    }
    void clickSlide(const QPointF &at)
    {
        for (const uint32_t action : { MousePress, MouseRelease, MouseClick })
            mouse(action, at);
    }
    void drag(const QPointF &from, const QPointF &to, int held = 0)
    {
        mouse(MousePress, from, held);
        // A drag starts only if the pane, asked at the pressed point, doesn't answer NoDrag. Move
        // and release follow in either case, in a single leap to the end.
        if (mouse(MouseDragQuery, from, held) != NoDrag)
            mouse(MouseDragStart, from, held);
        mouse(MouseMove, to, held);
        mouse(MouseRelease, to, held);
    }
    /// Two sections with four slides each.
    void divide()
    {
        zbase::tv_stdptr<ISections> sections;
        presentation->coreDocument()->getSections(sections.put());
        for (int s = 0; s < 2; ++s) {
            zbase::tv_stdptr<ISection> section;
            sections->createSection(section.put());
            sections->insertSection(section.get(), -1);
            // Section 0 takes the slides at 0 to 3, section 1 those at 4 to 7, so the presentation
            // must have at least eight.
            for (int i = 4 * s; i < 4 * s + 4; ++i) {
                int id = 0;
                presentation->coreDocument()->slides()->item(i)->getSlideId(&id);
                section->insertSlide(int(uint32_t(id) & SlideNumberMask), -1);
            }
        }
        // Fired by hand once both sections are filled, so that listeners don't see them half done.
        presentation->events().FireEvent(PresentationEvent::Sections, 0);
    }
    POINT pointOf(int slide, bool below) const
    {
        zbase::tv_stdptr<IRenderInfo> info;
        pane->agent()->QueryService(iidOf<IRenderInfo>(), info.putVoid());
        QRectF item;
        info->GetItemRect(slide - 1, &item);
        // The gap is taken to be 60 logical units under the slide's lower edge; a layout with
        // narrower gaps would put the point on the next slide.
        POINT point { int(item.center().x()), int(below ? item.bottom() + 60 : item.center().y()) };
        pane->LPtoDP(&point, 1);
        return point;
    }

    std::unique_ptr<TestProgram> program;
    // These three are plain pointers to what the program holds; they are of no use once it is
    // reset.
    KVPresentation *presentation;
    KVDocumentWindow *window;
    KVPane *pane;
};

