#include "core/base/module_loader.h"
#include "vyn/api/interfaces/api_entry.h"
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/presentation.h"

#include <QFile>

#include <benchmark/benchmark.h>

static void runScript(benchmark::State &state, const QByteArray &source)
{
    TestProgram program;
    const QString path = program.file("reads.js");
    QFile file(path);
    file.open(QFile::WriteOnly);
    file.write(source);
    file.close();
    KModule module(QStringLiteral("vynapi"));
    auto *run = module.resolve<VynRunScriptFunction>("VynRunScript");
    zbase::tv_stdptr<IUnknown> application;
    program.application->QueryInterface(iidOf<IUnknown>(), application.putVoid());
    for (auto _ : state) {
        if (!run || run(application.get(), path, {}))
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
BENCHMARK(scriptObjects)->Unit(benchmark::kMillisecond)->Arg(5000)->Arg(50000);
