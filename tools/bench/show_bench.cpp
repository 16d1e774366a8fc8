// How long a frame of a show takes: 60 a second leave 16 milliseconds for each.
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
// Cover, dissolve, random bars, strips, wipe, circle, comb, fade, newsflash, push, wheel.
BENCHMARK(transitionFrame)->ArgName("effect")->Unit(benchmark::kMillisecond)
    ->Arg(1281)->Arg(1537)->Arg(2305)->Arg(2565)->Arg(2817)->Arg(3845)->Arg(3847)->Arg(3849)->Arg(3850)->Arg(3853)->Arg(3860);
