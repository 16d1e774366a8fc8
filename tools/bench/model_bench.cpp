// A deck of 400 slides, 100 layouts and 4000 placeholders.
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/shape_tree.h"

#include <benchmark/benchmark.h>

namespace {

// Besides building the deck, this keeps the master's title, which modelChangeMaster moves, and the
// layouts that the slides are dealt out to.
struct Deck {
    TestPresentation p;
    VynIndividualShape *title;
    std::vector<ISlideLayout *> layouts;

    // Index 0 gives a title and any other index a body; the index also goes into the placeholder
    // itself.
    static VynIndividualShape *add(ISlideBase *page, int index)
    {
        Placeholder value;
        value.setType(index ? PlaceholderBody : PlaceholderTitle);
        value.setIndex(static_cast<uint32_t>(index));
        VynIndividualShape *shape = page->getShapeTree()->createShapeForPlaceholder(0, -1);
        shape->setPlaceholderValue(value);
        return shape;
    }
    Deck()
    {
        IMaster *master = p.addMaster();
        title = add(master, 0);
        for (int i = 0; i < 100; ++i) {
            layouts.push_back(p.addLayout(master));
            for (int k = 0; k < 6; ++k)
                add(layouts.back(), k);
        }
        TestStep step(p);
        // The layouts are taken in turn: slide 250 gets layout 50, and each layout ends up with
        // four slides.
        for (size_t i = 0; i < 400; ++i) {
            ISlide *slide = p.addSlide(layouts[i % 100]);
            // The ten placeholders get the indices 0 to 5 and then 0 to 3 again, so a slide has
            // two titles.
            for (int k = 0; k < 10; ++k)
                add(slide, k % 6);
        }
    }
};

void modelBuild(benchmark::State &state)
{
    for (auto _ : state)
        Deck deck;
}
BENCHMARK(modelBuild)->Unit(benchmark::kMillisecond);

/// What people wait for while they drag something on a master.
void modelChangeMaster(benchmark::State &state)
{
    Deck deck;
    double place = 0;
    for (auto _ : state) {
        {
            TestStep step(deck.p);
            // The offset grows with every round, so no two rounds write the same one.
            deck.title->setOffset({ ++place, 0 });
        }
        // This takes the move back inside the timed part, so a round costs change plus undo and
        // the next one starts from the same deck.
        deck.p.tool->Undo(0, 1);
    }
}
BENCHMARK(modelChangeMaster)->Unit(benchmark::kMillisecond);

}
