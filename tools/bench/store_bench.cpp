// The undo history under load.
#include "core/base/ptr.h"
#include "core/store/atom.h"
#include "core/store/transaction_tool.h"

#include <benchmark/benchmark.h>
#include <vector>

namespace {

constexpr KPropertyEntry kEntries[] = { { 0xE0000000, 1 }, { 0xE0000001, 2 }, { 0xF0000002, 0 }, { 0xA0000003, 0 },
    { 0xE0000004, 1 }, { 0xE0000005, 2 }, { 0xE0000006, 0 }, { 0xE0000007, 0 } };
constexpr KPropertySchema kSchema = makeSchema(kEntries);

class Record : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    Record()
        : KDTDAtom(kSchema)
    {
    }
};

/// 100,000 writes in one transaction, then undone. The argument is the number of atoms that they go to.
void writeAndUndo(benchmark::State &state)
{
    constexpr int Writes = 100000;
    zbase::tv_stdptr<IKDataLayer> layer;
    zbase::tv_stdptr<IKTransactionTool> tool;
    _zav_CreateDataLayer(layer.put());
    _zav_CreateTransactionToolEx(tool.put(), layer.get(), nullptr, nullptr);
    // With one atom all writes hit the same two properties; with 100,000 each atom is written
    // once.
    std::vector<zbase::tv_stdptr<Record>> atoms(static_cast<size_t>(state.range(0)));
    for (auto &atom : atoms)
        zav::createAtom(layer.get(), atom.put());
    int value = 0;
    for (auto _ : state) {
        tool->StartTrans(1);
        // With 1000 atoms an atom gets the same property each time, as i % 1000 and i are odd
        // together: atom 5 is written by 5, 1005 and so on, always property 1. The value goes on
        // rising over all rounds, so no write repeats an earlier one.
        for (int i = 0; i < Writes; ++i)
            atoms[static_cast<size_t>(i) % atoms.size()]->setIntProperty(i % 2, ++value);
        tool->CommitTrans(u"", CommitStep, 0);
        // Takes back the step just committed, so every round starts from the same values.
        tool->Undo(0, 1);
    }
    // Empties the history while the atoms and the layer still exist.
    tool->ResetUndo();
}
BENCHMARK(writeAndUndo)->Arg(1)->Arg(1000)->Arg(100000)->Unit(benchmark::kMillisecond);

}
