// How long people wait for the PDF of a large presentation: 400 slides in less than five seconds.
#include "vyn/application/application_for_tests.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_copy.h"

#include <benchmark/benchmark.h>

static void exportSlides(benchmark::State &state)
{
    TestProgram program;
    KVPresentation *presentation
        = program.open(qEnvironmentVariable("VYN_SAMPLES") + QStringLiteral("/pptx/public-deck-41.pptx"));
    if (!presentation) {
        // The return keeps the timed loop from being entered without a presentation.
        state.SkipWithError("VYN_SAMPLES doesn't lead to the sample files");
        return;
    }
    ISlides *slides = presentation->coreDocument()->slides();
    int own = 0;
    slides->getCount(&own);
    // Copies go to the end, and i % own picks among the deck's own slides in turn. With 30 of
    // them, place 30 gets a copy of slide 0 and place 31 one of slide 1. A deck that has enough
    // slides already stays as it is.
    for (int i = own; i < state.range(0); ++i)
        duplicateSlide(slides->item(i % own), i, zbase::tv_stdptr<ISlide>().put());
    PdfRequest request;
    request.path = program.file("deck.pdf");
    for (auto _ : state) {
        if (FAILED(exportPdf(presentation, request)))
            state.SkipWithError("The export failed");
    }
}
// One iteration, so the export is timed once and the loading and copying above stay out of it.
BENCHMARK(exportSlides)->Arg(400)->Unit(benchmark::kMillisecond)->Iterations(1);
