#include "core/app/application/application.h"
#include "vyn/shell/startup/parts.h"

#include <benchmark/benchmark.h>

#include <malloc.h>

int main(int argc, char **argv)
{
    // On virtual machines a heap that grows page by page costs more than what is measured.
    mallopt(M_TOP_PAD, 256 << 20);
    qputenv("QT_QPA_PLATFORM", "offscreen");
    KxApplication application(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"));
    registerParts();
    benchmark::Initialize(&argc, argv);
    if (benchmark::ReportUnrecognizedArguments(argc, argv))
        return 1;
    benchmark::RunSpecifiedBenchmarks();
    return 0;
}
