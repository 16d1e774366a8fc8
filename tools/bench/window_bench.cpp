// What a click or a key costs while very much lies on the slide: all of the work until the window rests, and the longest time
// in which it takes no event. That is felt above 300 ms.
#include "core/app/application/application.h"
#include "core/layer/format_guard.h"
#include "tools/bench/bench_script.h"
#include "vyn/application/designs/template_pool.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/design/page_setup.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layout.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_scale.h"
#include "vyn/shell/window/front_for_tests.h"

#include <QAbstractEventDispatcher>

#include <benchmark/benchmark.h>

namespace {

// Seconds that this thread has spent on the processor. Sleeping and waiting don't count, nor does
// the work of other threads.
double processorTime()
{
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return double(now.tv_sec) + double(now.tv_nsec) / 1e9;
}

/// Somebody at the whole window, with the first presentation in front.
struct Hands : FrontTest {
    // The base class wants a test body; here the object is made directly and no test is run.
    void TestBody() override { }
    explicit Hands(const QByteArray &script)
    {
        static int programs = 0;
        constexpr int Hour = 3600 * 1000;
        time += ++programs * Hour; // else the first click is the second one of the program before
        pressTab(0);
        // The script finds its first slide under the name slide, which shapes() and words() rely
        // on.
        const BenchScript prepare(*program, "const slide = Application.Presentations(1).Slides(1);" + script);
        isReady = prepare.run();
        // Stays null if no pane shows a slide; window() checks that before it goes on.
        for (KxVynView *view : panes()) {
            if (view->paneKind() == SlideView)
                slide = view;
        }
        // Lets the work that the new content causes run out before anybody measures.
        rest();
    }
    /// What the window does in one go: nobody is heard meanwhile.
    template <class Work>
    bool turn(Work work)
    {
        // Adds the work to all and keeps the longest stretch without events in longest. If 500 ms
        // of work let events in after 200, all grows by 500 and longest becomes at least 300. The
        // result tells whether there was more than a millisecond of work, which rest() goes by.
        const double start = processorTime();
        heard = start;
        // Measures from the last time that events were let in and sets that time to now, in one
        // go.
        const auto hear = [&] { longest = qMax(longest, processorTime() - std::exchange(heard, processorTime())); };
        const auto hearing = QObject::connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::awake, hear); // long work lets events in
        work();
        // Closes the last stretch; work that never lets events in would otherwise leave no trace
        // in longest.
        hear();
        // Otherwise the event loop would go on calling hear between turns and count stretches that
        // belong to none.
        QObject::disconnect(hearing);
        const double took = processorTime() - start;
        all += took;
        return took > 1e-3;
    }
    /// Until buttons, thumbnails and all else have followed.
    void rest()
    {
        // The window rests once 150 ms have passed in which no round of events took more than a
        // millisecond. A busy round starts the wait again. The waiting itself costs no processor
        // time and so hardly shows in the result.
        constexpr int Quiet = 150; // ms
        QElapsedTimer quiet;
        for (quiet.start(); quiet.elapsed() < Quiet; QThread::msleep(1)) {
            if (turn([] { QCoreApplication::processEvents(); }))
                quiet.start();
        }
    }
    /// In hundredths of the pane.
    void mouse(QEvent::Type type, int x, int y, bool isHeld = false)
    {
        // On a pane 1000 pixels wide, x = 50 is pixel 500.
        const QPoint place(slide->width() * x / 100, slide->height() * y / 100), global = slide->mapToGlobal(place);
        // The real cursor moves along, for code that asks QCursor and not the event.
        QCursor::setPos(global);
        turn([&] {
            // isHeld is the state after the event: true for a press, false for a release. A move
            // names no button as its cause. Each event comes half a second after the one before,
            // so two clicks in a row don't make a double click.
            qt_handleMouseEvent(slide->window()->windowHandle(), slide->mapTo(slide->window(), place), global, isHeld ? Qt::LeftButton : Qt::NoButton,
                type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, type, {}, time += 500);
        });
    }
    void click(int x, int y)
    {
        mouse(QEvent::MouseButtonPress, x, y, true);
        mouse(QEvent::MouseButtonRelease, x, y);
        rest();
    }
    void key(int code, Qt::KeyboardModifiers modifiers = {})
    {
        QWindow *display = slide->window()->windowHandle();
        turn([&] {
            // Shortcuts come first, as with a real keyboard: the press is sent only if none of
            // them took the key. The release follows in both cases.
            if (!qt_sendShortcutOverrideEvent(slide, ulong(time), code, modifiers))
                qt_handleKeyEvent(display, QEvent::KeyPress, code, modifiers);
            qt_handleKeyEvent(display, QEvent::KeyRelease, code, modifiers);
        });
        rest();
    }

    void letter(QChar one)
    {
        QWindow *display = slide->window()->windowHandle();
        turn([&] {
            // Goes straight to the window, without asking the shortcuts. The code is that of the
            // capital, the text is the letter as given: X and "x".
            for (const QEvent::Type type : { QEvent::KeyPress, QEvent::KeyRelease })
                qt_handleKeyEvent(display, type, one.toUpper().unicode(), {}, one);
        });
        rest();
    }

    bool isReady = false;
    KxVynView *slide = nullptr;
    double longest = 0, all = 0, heard = 0; ///< seconds of work
};

/// Small ones, side by side, each with a letter.
QByteArray shapes(int count)
{
    // A hundred in a row, 9 apart and 8 wide, with rows 5 apart and 4 high, so none touch. Number
    // 250 stands at 450, 10.
    return "slide.Shapes.Range().Delete(); for (let i = 0; i < " + QByteArray::number(count) + "; ++i) {"
           "const text = slide.Shapes.AddShape(1, i % 100 * 9, Math.floor(i / 100) * 5, 8, 4).TextFrame.TextRange;"
           "text.Text = 'a'; text.Font.Size = 3; }";
}

QByteArray slides(int count)
{
    // Counts from 1 because the deck has a slide already: for 1600 it adds 1599.
    return "const deck = Application.Presentations(1); for (let i = 1; i < " + QByteArray::number(count) + "; ++i)"
           "deck.Slides.Add(i, 2).Shapes(2).TextFrame.TextRange.Text = 'Some words\\rand more';";
}

/// A text of so many words on one slide.
QByteArray words(int count)
{
    // Every hundredth entry is a \r, the first one too: of 25,000 entries 250 are breaks, with 99
    // words after each.
    return "slide.Shapes.Range().Delete(); const text = slide.Shapes.AddTextbox(1, 10, 10, 900, 400).TextFrame.TextRange;"
           "text.Text = Array.from({ length: " + QByteArray::number(count) + " }, (x, i) => i % 100 ? 'word' : '\\r').join(' '); text.Font.Size = 3;";
}

void type(Hands &h)
{
    // The window comes to rest after each letter, so none of the ten can share its work with the
    // next.
    for (int i = 0; i < 10; ++i)
        h.letter(QLatin1Char('x'));
}

void chooseDesign(Hands &h)
{
    // Done outside turn(), so loading the design isn't counted, only applying it.
    IMaster *design = getOrLoadGalleryDesign(h.first->coreDocument(), KVDesignTemplatePool::Available);
    // The :: leads to the command; without it the name would find this function first. The change
    // is made in one step, which undoDesign takes back with a single Ctrl+Z.
    h.turn([&] { changeInStep(KxApplication::coreApplication(), "Design", [&] { ::chooseDesign(design); }); });
    h.rest();
}

/// For all slides, from a white to a dark one.
void chooseLayout(Hands &h)
{
    h.turn([&] {
        changeInStep(KxApplication::coreApplication(), "Layout", [&] {
            // The layout gets its black background first, then every slide is moved to it, all in
            // the same step.
            ISlideLayout *dark = h.first->coreDocument()->designs()->masterItem(0)->followLayout(3);
            dark->getBackground(1)->setFill(drawing::Fill(drawing::Color::fromQColor(Qt::black)));
            for (ISlide *slide : slidesOf(h.first->coreDocument()))
                changeSlideLayout(slide, dark);
        });
    });
    h.rest();
}

void selectAll(Hands &h)
{
    h.click(1, 1); // beside the slide
    h.key(Qt::Key_A, Qt::ControlModifier);
}

// prepare brings the window into the state that work starts from. Only work is measured, so
// whatever a step needs beforehand, such as a selection, belongs into prepare.
struct Step {
    const char *name;
    void (*prepare)(Hands &);
    void (*work)(Hands &);
};

// Steps for a slide full of shapes. Several differ in one thing only: hover and hoverAll make the
// same moves, with one click before them or with everything selected.
const Step kSteps[] = {
    { "click", [](Hands &h) { h.click(30, 30); }, [](Hands &h) { h.click(50, 50); } },
    { "hover", [](Hands &h) { h.click(30, 30); }, [](Hands &h) {
         // The moves follow each other without a rest, as from a real mouse; what they leave to be
         // done is collected once at the end.
         for (int i = 0; i < 10; ++i)
             h.mouse(QEvent::MouseMove, 40 + i, 50);
         h.rest();
     } },
    { "hoverAll", selectAll, [](Hands &h) {
         for (int i = 0; i < 10; ++i)
             h.mouse(QEvent::MouseMove, 40 + i, 50);
         h.rest();
     } },
    { "selectAll", [](Hands &h) { h.click(1, 1); }, [](Hands &h) { h.key(Qt::Key_A, Qt::ControlModifier); } },
    { "next", [](Hands &h) { h.click(1, 1); h.key(Qt::Key_Tab); }, [](Hands &h) { h.key(Qt::Key_Tab); } },
    { "moveOne", [](Hands &h) { h.click(1, 1); h.key(Qt::Key_Tab); }, [](Hands &h) { h.key(Qt::Key_Right); } },
    { "moveAll", selectAll, [](Hands &h) { h.key(Qt::Key_Right); } },
    { "undoMoveAll", [](Hands &h) { selectAll(h); h.key(Qt::Key_Right); }, [](Hands &h) { h.key(Qt::Key_Z, Qt::ControlModifier); } },
    { "dragAll", selectAll, [](Hands &h) {
         // The button has to be held during the moves, else they would merely hover. They go from
         // 50 to 59 and the release is at 60.
         h.mouse(QEvent::MouseButtonPress, 50, 50, true);
         for (int i = 0; i < 10; ++i)
             h.mouse(QEvent::MouseMove, 50 + i, 50 + i, true);
         h.mouse(QEvent::MouseButtonRelease, 60, 60);
         h.rest();
     } },
    { "deleteAll", selectAll, [](Hands &h) { h.key(Qt::Key_Delete); } },
    { "undoDeleteAll", [](Hands &h) { selectAll(h); h.key(Qt::Key_Delete); }, [](Hands &h) { h.key(Qt::Key_Z, Qt::ControlModifier); } },
    { "copy", selectAll, [](Hands &h) { h.key(Qt::Key_C, Qt::ControlModifier); } },
    { "paste", [](Hands &h) { selectAll(h); h.key(Qt::Key_C, Qt::ControlModifier); }, [](Hands &h) { h.key(Qt::Key_V, Qt::ControlModifier); } },
};

// Steps that touch every slide of a deck. undoDesign uses the work of design as its preparation,
// so it measures the way back alone.
const Step kDeckSteps[] = {
    { "design", [](Hands &) { }, chooseDesign },
    { "layout", [](Hands &) { }, chooseLayout },
    { "undoDesign", chooseDesign, [](Hands &h) { h.key(Qt::Key_Z, Qt::ControlModifier); } },
    { "size", [](Hands &) { }, [](Hands &h) {
         h.turn([&] { changeInStep(KxApplication::coreApplication(), "Size", [&] { resizeSlidesWithBox(h.first->coreDocument(), { 14400, 10800 }, ScaleSlideMode::EnsureFit); }); });
         h.rest();
     } },
};

// Both type ten letters beforehand, so typing measures a text that is being edited already and not
// the start of it.
const Step kTextSteps[] = {
    { "typing", [](Hands &h) { h.click(50, 30); type(h); }, type },
    { "undoTyping", [](Hands &h) { h.click(50, 30); type(h); }, [](Hands &h) { h.key(Qt::Key_Z, Qt::ControlModifier); } },
};

void window(benchmark::State &state, const Step *step, QByteArray (*content)(int))
{
    for (auto _ : state) {
        // A new window for every round, so no step sees what another one left behind.
        Hands hands(content(int(state.range(0))));
        if (!hands.isReady || !hands.slide)
            return state.SkipWithError("the window isn't ready");
        step->prepare(hands);
        // Building the content and preparing have added to both until here.
        hands.all = hands.longest = 0;
        step->work(hands);
        // Processor time instead of the clock on the wall, since rest() spends at least 150 ms on
        // waiting.
        state.SetIterationTime(hands.all);
        // In milliseconds, to be held against the 300 named at the top.
        state.counters["longest"] = hands.longest * 1000;
    }
}

// Runs before main() and exists for that effect; the value is never needed. The benchmarks keep
// pointers into the tables, which live as long as the program. Each table goes with its own
// content: shapes, slides or words.
const bool registered = [] {
    for (const Step &step : kSteps) {
        benchmark::RegisterBenchmark((std::string("window/") + step.name).c_str(), window, &step, shapes)
            ->Arg(2500)->Arg(10000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
    }
    for (const Step &step : kDeckSteps) {
        benchmark::RegisterBenchmark((std::string("window/") + step.name).c_str(), window, &step, slides)
            ->Arg(1600)->Arg(6400)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
    }
    for (const Step &step : kTextSteps) {
        benchmark::RegisterBenchmark((std::string("window/") + step.name).c_str(), window, &step, words)
            ->Arg(25000)->Arg(100000)->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
    }
    return true;
}();

}
