// Typing has to feel instant, also in a text as long as a book.
#include "core/store/transaction.h"
#include "core/text/text_stream.h"

#include <benchmark/benchmark.h>

/// 100,000 characters one by one; range(0): characters in one undo step.
static void typeCharacters(benchmark::State &state)
{
    for (auto _ : state) {
        zbase::tv_stdptr<IKDataLayer> layer;
        zbase::tv_stdptr<IKTransactionTool> tool;
        zbase::tv_stdptr<KTextStreamBase> stream;
        _zav_CreateDataLayer(layer.put());
        _zav_CreateTransactionToolEx(tool.put(), layer.get(), nullptr, nullptr);
        zav::createAtom(layer.get(), stream.put());
        for (int i = 0; i < 100000; ++i) {
            if (i % state.range(0) == 0)
                tool->StartTrans(1);
            const WCHAR c = i % 80 == 79 ? u'\r' : u'x';
            stream->InsertText(i, 0, &c, 1, nullptr, 0);
            if (i % state.range(0) == state.range(0) - 1)
                tool->CommitTrans(u"Typing", CommitStep, 0);
        }
    }
}
BENCHMARK(typeCharacters)->Arg(100000)->Arg(50)->Unit(benchmark::kMillisecond);
