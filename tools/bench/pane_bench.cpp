// What people see of a deck of 400 slides: the first one, the thumbnails, scrolling and zooming. A frame has 16 ms.
#include "core/base/units.h"
#include "core/layer/selection.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/layouts/layout_creator.h"
#include "vyn/model/outline/outline_frame.h"
#include "vyn/model/outline/outline_visual.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/text/text_frame.h"
#include "vyn/view/panes/pane_for_tests.h"

#include <benchmark/benchmark.h>

namespace {

// All slides hang on one layout and hold a title and a body, so the number of slides is what tells
// one deck from another.
struct Deck {
    explicit Deck(int slides = 400)
    {
        IMaster *master = p.addMaster();
        ISlideLayout *layout = p.addLayout(master);
        for (int i = 0; i < slides; ++i) {
            ISlide *slide = p.addSlide(layout);
            say(slide, PlaceholderTitle, QStringLiteral("What we learnt in week %1").arg(i));
            say(slide, PlaceholderBody, QStringLiteral("Many words that break into several lines.\r").repeated(12));
        }
        // The panes get their selection by its number, so the first slide is selected here, before
        // any pane is made.
        SlideLayer *first = p->slides()->item(0)->getSlideLayer();
        first->getSelection(selection)->selectModel(first, ReplaceSelection);
    }
    // The body of a destructor runs before the members go, so the document in p still exists while
    // its caches are dropped.
    ~Deck() { dropPresentationCaches(p.document.get()); }

    static void say(ISlideBase *slide, PlaceholderType type, const QString &text)
    {
        VynIndividualShape *shape = LayoutCreator::CreateShape(slide);
        LayoutCreator::BuildPlaceholder(shape, { type, -1, -1 });
        const double width = 18000. * EmuPerTwip;
        // Measured in twips, the title reaches from 500 to 2500 and the body from 3000 to 10000,
        // so the two don't overlap.
        shape->setOffset({ 600. * EmuPerTwip, (type == PlaceholderTitle ? 500 : 3000) * EmuPerTwip });
        shape->setExtents({ width, (type == PlaceholderTitle ? 2000 : 7000) * EmuPerTwip });
        auto *stream = dynamic_cast<KTextStreamBase *>(shape->makeTextFrame()->ensureTextStream());
        stream->InsertTextEx(0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr, 0);
    }
    // Every pane of a deck shares the deck's one selection.
    zbase::tv_stdptr<ShownPane> pane(int kind, const QSize &size)
    {
        return ShownPane::create(p.document.get(), kind, selection, size);
    }

    // Must stay above selection: members are initialised in the order of their declaration, and
    // selection is allotted by this presentation.
    TestPresentation p;
    const int selection = p->allotSelDescriptor();
};

void paneFirstSlide(benchmark::State &state)
{
    Deck deck;
    for (auto _ : state) {
        // The pane is made and released in every round, so both count. The document's caches stay
        // between rounds, unlike in paneAllThumbnails.
        const auto slide = deck.pane(SlideView, { 1400, 900 });
        benchmark::DoNotOptimize(slide->painted());
    }
}
BENCHMARK(paneFirstSlide)->Unit(benchmark::kMillisecond);

/// Four times the slides may not take four times as long.
void paneOutline(benchmark::State &state)
{
    Deck deck(int(state.range(0)));
    // One context serves all rounds; only the frame and its visual are made anew.
    AbstractContext *context = deck.p->documentLayer()->allotContext(deck.selection, OutlineView);
    for (auto _ : state) {
        VynOutlineTextFrame *frame = VynOutlineTextFrame::create(deck.p.document.get());
        auto *visual = new VynOutlineVisual(context);
        frame->addVisual(context, visual);
        visual->setGeometry({ 0, 0, 4000, 13000 });
        // The cache is asked for inside the loop, so the work that it needs is part of the time.
        benchmark::DoNotOptimize(visual->viewHit()->upToDateCache());
        // The frame is held by a plain pointer, so its reference has to be given back by hand in
        // each round.
        frame->decRef();
    }
}
BENCHMARK(paneOutline)->Arg(500)->Arg(2000)->Unit(benchmark::kMillisecond);

/// As if somebody scrolled slowly through all of them.
void paneAllThumbnails(benchmark::State &state)
{
    Deck deck;
    for (auto _ : state) {
        // Without this the second round would find the pictures of the first and have little left
        // to load.
        dropPresentationCaches(deck.p.document.get());
        const auto thumbnails = deck.pane(ThumbnailsView, { 220, 900 });
        // Counts what shows before any scrolling; the 400 steps below add what each of them brings
        // in.
        int count = thumbnails->loadPictures();
        for (int i = 0; i < 400; ++i) {
            thumbnails->scroll(LineDown);
            count += thumbnails->loadPictures();
        }
        // Set and not added up, so the report shows the pictures of the last round.
        state.counters["pictures"] = count;
    }
}
BENCHMARK(paneAllThumbnails)->Unit(benchmark::kMillisecond);

void paneScrollThumbnails(benchmark::State &state)
{
    Deck deck;
    const auto thumbnails = deck.pane(ThumbnailsView, { 220, 900 });
    int step = 0;
    for (auto _ : state) {
        // Goes 300 lines down, then 300 up, and so on: step 299 is still down, step 300 is up.
        // Thus a long run doesn't end up painting the same end of the list.
        thumbnails->scroll(step++ / 300 % 2 ? LineUp : LineDown);
        benchmark::DoNotOptimize(thumbnails->painted());
    }
}
BENCHMARK(paneScrollThumbnails)->Unit(benchmark::kMillisecond);

void paneZoom(benchmark::State &state)
{
    Deck deck;
    const auto slide = deck.pane(SlideView, { 1400, 900 });
    int step = 0;
    for (auto _ : state) {
        // The zoom climbs from 0.5 to 2.95 in steps of 0.05 and then starts again: step 49 gives
        // 2.95, step 50 gives 0.5. Two frames in a row never have the same zoom.
        slide->agent->SetZoom(0.5 + step++ % 50 * 0.05, false);
        benchmark::DoNotOptimize(slide->painted());
    }
}
BENCHMARK(paneZoom)->Unit(benchmark::kMillisecond);

}
