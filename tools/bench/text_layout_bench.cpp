// After each typed character the text is laid out again: only its paragraph may cost anything.
#include "core/text/text_layout.h"
#include "core/text/text_stream.h"

#include <benchmark/benchmark.h>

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
    std::shared_ptr<ZavRenderCache> cache = layout.layOut(stream.get(), nullptr);
    int pos = text.size() / 2;
    for (auto _ : state) {
        const WCHAR c = 'x';
        stream->InsertText(pos, 0, &c, 1, nullptr, 0);
        cache = layout.layOut(stream.get(), cache.get());
        const TxBeanGCPRange typed { pos, 1 };
        stream->DeleteText(&typed, 1, 1, 0);
    }
}
BENCHMARK(layOutAfterTyping)->Arg(10)->Arg(200)->Unit(benchmark::kMicrosecond);
