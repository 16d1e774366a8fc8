/*
 * Times scripts that call the application's object model in a loop, where runScript prepares the
 * program and the script once and then repeats just the run.
 */
#include "tools/bench/bench_script.h"

#include <benchmark/benchmark.h>

static void runScript(benchmark::State &state, const QByteArray &source)
{
    const TestProgram program;
    const BenchScript script(program, source);
    for (auto _ : state) {
        // The program stays the same for all rounds, so every run adds one more presentation to
        // it.
        if (!script.run())
            state.SkipWithError("the script failed");
    }
}

/// 10,000 properties, each through two objects.
static void scriptReads(benchmark::State &state)
{
    runScript(state,
        "const slide = Application.Presentations.Add(0).Slides.Add(1, 1);"
        "let sum = 0; for (let i = 0; i < 10000; ++i) sum += slide.SlideIndex;");
}
BENCHMARK(scriptReads)->Unit(benchmark::kMillisecond);

/// Scripts make many objects: the time must grow as their number does.
static void scriptObjects(benchmark::State &state)
{
    const QByteArray count = QByteArray::number(qlonglong(state.range(0)));
    runScript(state,
        "const deck = Application.Presentations.Add(0); deck.Slides.Add(1, 1);"
        "let sum = 0; for (let i = 0; i < " + count + "; ++i) sum += deck.Slides(1).Shapes(1).Left;");
}
// Ten times the turns should take about ten times as long.
BENCHMARK(scriptObjects)->Unit(benchmark::kMillisecond)->Arg(5000)->Arg(50000);
