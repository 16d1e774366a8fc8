// Slides with thousands of shapes, as macros and pasted drawings make them: ten times as many may take ten times as long.
#include "tools/bench/bench_script.h"

#include <benchmark/benchmark.h>

// The word "add" is no script but a sign that adding the shapes is itself the work. For any other
// value, the shapes are made beforehand and the value is run on them.
static void manyShapes(benchmark::State &state, const char *what)
{
    const QByteArray add = "for (let i = 0; i < " + QByteArray::number(qlonglong(state.range(0)))
        + "; ++i) slide.Shapes.AddShape(1, i % 90 * 10, i / 90 % 50 * 10, 8, 8);";
    const bool adds = !qstrcmp(what, "add");
    for (auto _ : state) {
        // The inner block ends while the clock stands still, so neither starting nor closing the
        // program counts.
        state.PauseTiming();
        {
            const TestProgram program;
            const BenchScript prepare(program, "const slide = Application.Presentations.Add(0).Slides.Add(1, 12);" + (adds ? QByteArray() : add));
            // Must run before the next script is constructed, which writes to the same bench.js.
            bool done = prepare.run();
            const BenchScript script(program, "const slide = Application.Presentations(1).Slides(1);" + (adds ? add : QByteArray(what)));
            state.ResumeTiming();
            done &= script.run();
            state.PauseTiming();
            if (!done)
                state.SkipWithError("the script failed");
        }
        state.ResumeTiming();
    }
}

// Registers during static initialization, before main() runs the benchmarks. "add" appears as name
// and as sign, and manyShapes() compares the second.
static const bool registered = [] {
    const struct { const char *name, *script; } cases[] = {
        { "add", "add" },
        { "copyAndPaste", "slide.Shapes.Range().Copy(); slide.Shapes.Paste();" },
        { "group", "slide.Shapes.Range().Group();" },
        { "delete", "slide.Shapes.Range().Delete();" },
    };
    for (const auto &c : cases) {
        benchmark::RegisterBenchmark((std::string("manyShapes/") + c.name).c_str(), manyShapes, c.script)
            ->Arg(500)->Arg(5000)->Iterations(1)->Unit(benchmark::kMillisecond);
    }
    return true;
}();
