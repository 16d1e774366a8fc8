// How long a frame of a show takes: 60 a second leave 16 milliseconds for each.
#include "vyn/animation/timing/transition_choices.h"
#include "vyn/show/player/transition_painter.h"

#include <benchmark/benchmark.h>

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
