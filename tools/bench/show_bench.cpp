// How long a frame of a show takes: 60 a second leave 16 milliseconds for each.
#include "vyn/animation/timing/transition_choices.h"
#include "core/layer/view.h"
#include "core/paint/painter_ext.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/show/player/transition_painter.h"

#include <benchmark/benchmark.h>

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QPainter>

static void transitionFrame(benchmark::State &state)
{
    QImage screen(1920, 1080, QImage::Format_RGB32), from(screen.size(), screen.format()), to(from);
    from.fill(Qt::darkBlue);
    to.fill(Qt::darkRed);
    double progress = 0;
    for (auto _ : state) {
        progress = progress >= 1 ? 0 : progress + 1.0 / 30;
        QPainter painter(&screen);
        paintTransition(&painter, { from, to, screen.rect(), int(state.range(0)), progress, 1 });
    }
}
static void everyTransition(benchmark::internal::Benchmark *bench)
{
    for (const TransitionChoice *kind : transitionKinds()) {
        for (const TransitionChoice *choice : transitionsLike(kind->effect))
            bench->Arg(choice->effect);
    }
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
    presentation->StartSlideShow(0);
    auto *view = static_cast<IKVynView *>(presentation->showWindows()->activeWindow()->GetActiveShowView());
    view->SetClientSize(1920, 1080);
    QImage screen(1920, 1080, QImage::Format_RGB32);
    const auto paint = [&] {
        zpt::PainterExt painter(&screen);
        view->GetViewEvent()->OnPaint(&painter);
    };
    double longest = 0;
    for (auto _ : state) {
        state.PauseTiming();
        QElapsedTimer speaks;
        speaks.start();
        while (speaks.elapsed() < 500)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        state.ResumeTiming();
        QElapsedTimer waits;
        waits.start();
        view->GetViewEvent()->OnKeyboard(KeyDown, 'N', 0);
        paint();
        longest = qMax(longest, waits.nsecsElapsed() / 1e6);
    }
    state.counters["longest_ms"] = longest;
    presentation->ExitSlideShow();
}
BENCHMARK(nextSlide)->Unit(benchmark::kMillisecond)->Iterations(40);
