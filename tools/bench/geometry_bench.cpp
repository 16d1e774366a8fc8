#include "core/base/units.h"
#include "core/drawing/geometry_program.h"

#include <benchmark/benchmark.h>

using namespace drawing;

/// Outlines of all built-in shapes; must stay below 10 ms.
static void allPresetPaths(benchmark::State &state)
{
    for (auto _ : state) {
        for (int type = 0; type < PresetShapeCount; ++type)
            benchmark::DoNotOptimize(Geometry2D(PresetShapeType(type)).paths({ 1828800, 914400 }, {}, 1 / EmuPerTwip));
    }
}
BENCHMARK(allPresetPaths)->Unit(benchmark::kMillisecond);

/// Reading and compiling all formulas, which programs pay shape by shape.
static void allPresetFormulas(benchmark::State &state)
{
    for (auto _ : state) {
        for (int type = 0; type < PresetShapeCount + TextWarpCount; ++type)
            benchmark::DoNotOptimize(GeometryProgram(presetDefinition(PresetShapeType(type))));
    }
}
BENCHMARK(allPresetFormulas)->Unit(benchmark::kMillisecond);
