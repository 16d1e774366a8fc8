// After each typed character the text is laid out again: only its paragraph may cost anything.
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"

#include <benchmark/benchmark.h>

// A paragraph is 82 characters long with its closing \r, so 200 of them make 16,400.
static QString bookText(int paragraphs)
{
    QString text;
    for (int i = 0; i < paragraphs; ++i)
        text += QStringLiteral("The quick brown fox jumps over the lazy dog, and then the dog jumps over the fox.\r");
    return text;
}

/// range(0): paragraphs.
static void layOutAll(benchmark::State &state)
{
    zbase::tv_stdptr<KTextStreamBase> stream;
    zav::createAtom(static_cast<IKDataLayer *>(nullptr), stream.put());
    const QString text = bookText(int(state.range(0)));
    stream->InsertText(0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr, 0);
    TxLayout layout;
    layout.width = 9000;
    // No earlier result is handed in, so every round lays out the whole text.
    for (auto _ : state)
        benchmark::DoNotOptimize(layout.layOut(stream.get(), nullptr));
}
BENCHMARK(layOutAll)->Arg(10)->Arg(200)->Unit(benchmark::kMicrosecond);

static void layOutAfterTyping(benchmark::State &state)
{
    zbase::tv_stdptr<KTextStreamBase> stream;
    zav::createAtom(static_cast<IKDataLayer *>(nullptr), stream.put());
    const QString text = bookText(int(state.range(0)));
    stream->InsertText(0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), text.size(), nullptr, 0);
    TxLayout layout;
    layout.width = 9000;
    // The full layout is done once before the clock runs; the loop then pays for what follows a
    // change.
    std::shared_ptr<ZavRenderCache> cache = layout.layOut(stream.get(), nullptr);
    // The middle is the start of a paragraph: 410 of 820 characters is where the sixth of ten
    // begins.
    int pos = text.size() / 2;
    for (auto _ : state) {
        const WCHAR c = 'x';
        stream->InsertText(pos, 0, &c, 1, nullptr, 0);
        // The last result goes in as the starting point. The pointer stays valid during the call,
        // since cache lets go of the old result only when the new one is assigned.
        cache = layout.layOut(stream.get(), cache.get());
        // The letter goes out again, so the text doesn't grow with the number of rounds. This is
        // timed as well.
        const TxBeanGCPRange typed { pos, 1 };
        stream->DeleteText(&typed, 1, 1, 0);
    }
}
BENCHMARK(layOutAfterTyping)->Arg(10)->Arg(200)->Unit(benchmark::kMicrosecond);

/// Hostile or just strange texts: time may only grow with their length. range(0): characters.
template <class Fill> static void layOutStrange(benchmark::State &state, Fill &&fill, TxUpright upright = TxUpright::None)
{
    zbase::tv_stdptr<KTextStreamBase> stream;
    zav::createAtom(static_cast<IKDataLayer *>(nullptr), stream.put());
    const int length = int(state.range(0));
    // One letter over and over, without a space or a \r: a single word that is far wider than the
    // line.
    const QString text(length, QLatin1Char('w'));
    stream->InsertText(0, 0, reinterpret_cast<const WCHAR *>(text.utf16()), length, nullptr, 0);
    // Comes after the text and before the first layout, so fill can change the formatting of
    // characters that exist.
    fill(stream.get(), length);
    TxLayout layout;
    layout.width = 9000;
    layout.upright = upright;
    for (auto _ : state)
        benchmark::DoNotOptimize(layout.layOut(stream.get(), nullptr));
    // Complexity() needs this length to fit the growth of the time over the arguments.
    state.SetComplexityN(length);
}

static void layOutLongWord(benchmark::State &state)
{
    layOutStrange(state, [](KTextStreamBase *, int) {});
}
BENCHMARK(layOutLongWord)->Arg(10000)->Arg(100000)->Arg(1000000)->Unit(benchmark::kMillisecond)->Complexity();

static void layOutUprightLetters(benchmark::State &state)
{
    layOutStrange(state, [](KTextStreamBase *, int) {}, TxUpright::All);
}
BENCHMARK(layOutUprightLetters)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond)->Complexity();

static void layOutManyRuns(benchmark::State &state)
{
    // Gives every character a span of its own, bold for even places and plain for odd ones, so no
    // two neighbours can be joined.
    layOutStrange(state, [](KTextStreamBase *stream, int length) {
        TxData data = stream->data();
        zav::KPropertyBagRef bold(getDefaultTextPropTable());
        bold.set(Chp::Bold, 1);
        // Has to be taken before clear() removes the span that it comes from.
        const zav::KPropertyBagRef plain = data.spans.first().chp;
        data.spans.clear();
        for (int i = 0; i < length; ++i)
            data.spans.append({ 1, i & 1 ? plain : bold });
        // One span more than there are letters: 1001 for 1000.
        data.spans.append({ 1, plain });
        // The spans were changed in a copy, so they reach the stream only here.
        stream->setData(data);
    });
}
BENCHMARK(layOutManyRuns)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond)->Complexity();
