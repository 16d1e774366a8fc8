// How long a frame of a show takes: 60 a second leave 16 milliseconds for each.
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "tools/bench/bench_script.h"
#include "vyn/animation/timing/transition_choices.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/show/video/video_file.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPainter>

static void transitionFrame(benchmark::State &state)
{
    // Both pictures have the size and format of the screen. The copy shares its pixels with the
    // first until one of them is filled.
    QImage screen(1920, 1080, QImage::Format_RGB32), from(screen.size(), screen.format()), to(from);
    from.fill(Qt::darkBlue);
    to.fill(Qt::darkRed);
    double progress = 0;
    for (auto _ : state) {
        // Walks through the transition in thirtieths and starts again at 0, so the mean covers all
        // of its course and not one moment that may be cheap.
        progress = progress >= 1 ? 0 : progress + 1.0 / 30;
        QPainter painter(&screen);
        paintTransition(&painter, { from, to, screen.rect(), int(state.range(0)), progress, 1 });
    }
}
static void everyTransition(benchmark::internal::Benchmark *bench)
{
    // Takes one argument for every variant of each kind that can be chosen, so a new choice is
    // measured without a change here.
    for (const TransitionChoice *kind : transitionKinds()) {
        for (const TransitionChoice *choice : transitionsLike(kind->effect))
            bench->Arg(choice->effect);
    }
    using namespace TransitionEffect;
    // The plus turns the enumerators into int, so that the list has one type; Warp + 1 is an int
    // already.
    for (const int fromFiles : { +WheelBackwards, +Vortex, +Ripple, +Gallery, +Window, +Warp, Warp + 1, +Reveal, +Switch, +Flash, +FallOver, +Curtains })
        bench->Arg(fromFiles);
}
BENCHMARK(transitionFrame)->ArgName("effect")->Unit(benchmark::kMillisecond)->Apply(everyTransition);

/// From a key to the next slide in full HD, on a deck of somebody's; the speaker waits half a second between two.
static void nextSlide(benchmark::State &state)
{
    TestProgram program;
    const QString path = qEnvironmentVariable("VYN_SAMPLES") + QStringLiteral("/pptx/") + QStringLiteral("stress013.pptx");
    zbase::tv_stdptr<KVPresentation> presentation;
    VynOpenArgs arguments;
    arguments.readOnly = true;
    if (FAILED(program.application->presentations()->openFile(path, arguments, presentation.put()))) {
        state.SkipWithError("VYN_SAMPLES doesn't lead to the sample files");
        return;
    }
    // The show has to run before its window can be asked for the view below.
    presentation->StartSlideShow(0);
    auto *view = static_cast<IKVynView *>(presentation->showWindows()->activeWindow()->GetActiveShowView());
    view->SetClientSize(1920, 1080);
    QImage screen(1920, 1080, QImage::Format_RGB32);
    // Paints into a picture in memory, so no window system takes part in the time. The painter
    // ends with each call.
    const auto paint = [&] {
        zpt::PainterExt painter(&screen);
        view->GetViewEvent()->OnPaint(&painter);
    };
    double longest = 0;
    for (auto _ : state) {
        // Events are handled during the half second of speaking but not timed, so whatever the
        // show prepares meanwhile is free, as it is for the speaker.
        state.PauseTiming();
        QElapsedTimer speaks;
        speaks.start();
        while (speaks.elapsed() < 500)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        state.ResumeTiming();
        // A second clock, because the benchmark reports a mean and one slow slide would vanish in
        // it.
        QElapsedTimer waits;
        waits.start();
        view->GetViewEvent()->OnKeyboard(KeyDown, 'N', 0);
        paint();
        longest = qMax(longest, waits.nsecsElapsed() / 1e6);
    }
    state.counters["longest_ms"] = longest;
    presentation->ExitSlideShow();
}
// Forty slides on, with at least twenty seconds of untimed pauses between them.
BENCHMARK(nextSlide)->Unit(benchmark::kMillisecond)->Iterations(40);

/// Three seconds of a film while the slide comes in and three things move, on a screen that wants 60 pictures a second.
static void lateFrames(benchmark::State &state)
{
    const TestProgram program;
    const QString film = program.file("film.webm");
    constexpr QSize FilmSize(1280, 720);
    // 120 pictures at 30 a second make the four seconds that finish() is told, so the film
    // outlasts the three seconds of the measurement.
    VideoFile video(film, FilmSize, 30);
    QImage picture(FilmSize, QImage::Format_RGB32);
    // Carries the first failure along: the loop stops at once, and the test below skips the
    // benchmark.
    bool isMade = video.start();
    for (int i = 0; isMade && i < 120; ++i) {
        // The hue runs from 0 to 357 and so stays within the 359 that QColor allows.
        picture.fill(QColor::fromHsv(i * 3, 255, 255));
        isMade = video.add(picture);
    }
    if (!isMade || !video.finish({}, 4000)) {
        state.SkipWithError("no film can be made here");
        return;
    }
    // The first slide is there to be left: the transition, the film and the three effects are all
    // on the second. The path of the film is put between the two halves of the script.
    const BenchScript deck(program, R"(
        const deck = Application.Presentations.Add(0);
        deck.Slides.Add(1, 12);
        const slide = deck.Slides.Add(2, 12);
        slide.SlideShowTransition.EntryEffect = 1793;
        const film = slide.Shapes.AddMediaObject(")" + film.toUtf8() + R"(", 0, -1, 100, 60, 640, 360);
        film.AnimationSettings.PlaySettings.PlayOnEntry = -1;
        for (let i = 0; i < 3; ++i) {
            const effect = slide.TimeLine.MainSequence.AddEffect(slide.Shapes.AddShape(1, 100 + 200 * i, 430, 150, 80), [2, 26, 19][i], 0, 2);
            effect.Timing.Duration = 3;
        })");
    // The script must have run before the program is asked for its first presentation, which is
    // the one that the script adds.
    KVPresentation *presentation = deck.run() ? program.application->presentations()->presentationAt(0) : nullptr;
    if (!presentation) {
        state.SkipWithError("the deck can't be made");
        return;
    }
    QImage screen(1920, 1080, QImage::Format_RGB32);
    // Both in nanoseconds, like the clock: a frame is about 16.7 million, and 180 of them make
    // three seconds.
    constexpr double Frame = 1e9 / 60, Shown = 3e9;
    double late = 0, longest = 0;
    for (auto _ : state) {
        presentation->StartSlideShow(0);
        auto *view = static_cast<IKVynView *>(presentation->showWindows()->activeWindow()->GetActiveShowView());
        view->SetClientSize(screen.width(), screen.height());
        view->GetViewEvent()->OnKeyboard(KeyDown, 'N', 0);
        // Started after the key, so handling the key itself doesn't make a frame late.
        QElapsedTimer clock;
        clock.start();
        for (double due = Frame; due < Shown; due += Frame) {
            // A frame may begin half a frame before it is due; until then the event loop runs, so
            // timers and the film get their turn.
            while (double(clock.nsecsElapsed()) < due - Frame / 2)
                QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
            const qint64 begun = clock.nsecsElapsed();
            zpt::PainterExt painter(&screen);
            view->GetViewEvent()->OnPaint(&painter);
            longest = qMax(longest, double(clock.nsecsElapsed() - begun) / 1e6);
            // A frame that ends more than half a frame after its time is late, and so are those
            // whose time passed meanwhile. If the one due at 100 ms ends at 140 ms, those of 100
            // and 116.7 count as late. The one of 133.3 doesn't, and the next to be painted is due
            // at 150.
            for (; double(clock.nsecsElapsed()) > due + Frame / 2 && due < Shown; due += Frame)
                ++late;
        }
        presentation->ExitSlideShow();
    }
    state.counters["late_of_180"] = late;
    state.counters["longest_ms"] = longest;
}
// One iteration, because late adds up over all rounds and is reported against 180.
BENCHMARK(lateFrames)->Unit(benchmark::kMillisecond)->Iterations(1);
