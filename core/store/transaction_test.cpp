/*
 * Checks the undo history by running edits on real atoms and comparing the outcome with what was
 * expected. The random test keeps a second, plain copy of the document in PlainDocument: each
 * action is done on both sides, then both graphs are walked from node 0 and compared. The other
 * tests play short fixed scenes for names, commit modes, merge tools, guards and atom vectors.
 * Store supplies a fresh layer and tool, and SetCommand stands for state outside the atoms, with
 * its own check that undo runs newest first.
 */
#include "core/store/atom_vector.h"
#include "core/store/history_mirror.h"
#include "core/store/trans_guard.h"
#include "core/store/transaction_tool.h"

#include "core/base/memory.h"
#include "core/base/strings.h"

#include <gtest/gtest.h>
#include <map>
#include <random>

using zbase::adoptPtr;
using zbase::KComObject;
using zbase::tv_stdptr;

namespace {

constexpr KPropertyEntry kNodeEntries[] = { { 0xE0000000, 5 }, { 0xF0000001, 0 }, { 0xA0000002, 0 }, { 0xB0000003, 0 } };
constexpr KPropertySchema kNodeSchema = makeSchema(kNodeEntries);

/// A record with every kind of content: properties, children, and data of its own.
class Node : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    explicit Node(int id)
        : KDTDAtom(kNodeSchema)
        , id(id)
    {
    }
    const int id;
    std::vector<int> own;

    Node(const Node &) = default;
    // id is const, so the default assignment would be deleted; this one copies the content and
    // leaves the identity.
    Node &operator=(const Node &other)
    {
        KDTDAtom::operator=(other);
        own = other.own;
        return *this;
    }
    Node *child(int slot) const { return objectProperty<Node>(2 + slot); }
};

struct PlainNode {
    // Has to match the 5 that kNodeEntries gives property 0, since nodes that were never written
    // are compared as well.
    int value = 5;
    std::string text;
    int child[2] = { -1, -1 };
    std::vector<int> own;

    friend bool operator==(const PlainNode &a, const PlainNode &b)
    {
        return a.value == b.value && a.text == b.text && a.child[0] == b.child[0] && a.child[1] == b.child[1]
            && a.own == b.own;
    }
};

struct PlainDocument {
    std::map<int, PlainNode> nodes { { 0, PlainNode() } };
    int outside = 0; ///< state that a command restores

    // Keeps the copy in line with lost links: a node that cannot be reached from node 0 is missing
    // from the walk over the atoms, so its plain copy has to go too.
    void dropUnreachable()
    {
        std::map<int, PlainNode> reached;
        take(0, reached);
        nodes = std::move(reached);
    }
    void take(int id, std::map<int, PlainNode> &reached)
    {
        // Minus one marks an empty slot. A node with two parents is taken once; the failed emplace
        // ends the second visit.
        if (id < 0 || !reached.emplace(id, nodes[id]).second)
            return;
        take(nodes[id].child[0], reached);
        take(nodes[id].child[1], reached);
    }
};

void collect(Node *node, std::map<int, Node *> &nodes)
{
    if (!node || !nodes.emplace(node->id, node).second)
        return;
    collect(node->child(0), nodes);
    collect(node->child(1), nodes);
}

// Sets the value as it is built, because appendCommand does not run a command; Redo is first
// needed after an Undo.
class SetCommand : public IKTransCommand {
    Z_MAP_BEGIN(SetCommand)
    Z_ITEM(IKTransCommand)
    Z_MAP_END
public:
    SetCommand(int *target, int value)
        : m_target(target)
        , m_before(*target)
        , m_after(value)
    {
        *target = value;
    }
    virtual ~SetCommand() = default;
    HRESULT Redo() override
    {
        *m_target = m_after;
        return S_OK;
    }
    HRESULT Undo() override
    {
        // With 1, 3 and 5 set in turn, undoing the 3 before the 5 would find 5 here and fail.
        EXPECT_EQ(m_after, *m_target) << "commands must be undone newest first";
        *m_target = m_before;
        return S_OK;
    }
    HRESULT GetType(int *out) override
    {
        *out = 0x7006F;
        return S_OK;
    }

private:
    int *m_target;
    int m_before, m_after;
};

struct Store {
    explicit Store(IKTransCommandMerge *merge = nullptr, IKTransactionNotify *notify = nullptr)
    {
        _zav_CreateDataLayer(layer.put());
        _zav_CreateTransactionToolEx(tool.put(), layer.get(), merge, notify);
    }
    tv_stdptr<Node> node(int id)
    {
        tv_stdptr<Node> fresh;
        zav::createAtom(layer.get(), fresh.put(), id);
        return fresh;
    }
    tv_stdptr<IKDataLayer> layer;
    tv_stdptr<IKTransactionTool> tool;
};

// The member pointer picks the undo or the redo list. The strings and the array belong to the
// caller, so both are freed here; at most ten names are asked for.
std::vector<std::string> names(HRESULT (IKTransactionTool::*list)(BSTR **, int, int *), IKTransactionTool *tool)
{
    std::vector<std::string> answer;
    BSTR *texts = nullptr;
    int count = 0;
    (tool->*list)(&texts, 10, &count);
    for (int i = 0; i < count; ++i) {
        answer.push_back(QString::fromUtf16(texts[i]).toStdString());
        SysFreeString(texts[i]);
    }
    CoTaskMemFree(texts);
    return answer;
}

}

/// Tens of thousands of random writes, links, commits, rollbacks, undos and redos against plain copies.
TEST(Transactions, bringBackEveryAtomUnderRandomUse)
{
    for (unsigned seed = 1; seed <= 4; ++seed) {
        std::mt19937 engine(seed);
        const auto random = [&](int n) { return static_cast<int>(engine() % static_cast<unsigned>(n)); };
        Store store;
        auto root = store.node(0);
        HistoryMirror<PlainDocument> mirror;
        int outside = 0, nextId = 1, returns = 0;
        auto *history = static_cast<KTransactionTool *>(store.tool.get());
        // Entry 4 is the document as it was before the step whose origin is called "state 4".
        std::vector<PlainDocument> states; ///< from which steps led away
        PlainDocument begun;

        for (int step = 0; step < 25000; ++step) {
            std::map<int, Node *> nodes;
            collect(root.get(), nodes);
            if (random(3) == 0) {
                // At depth 0 nothing is edited, so after a drive that opens a transaction, now is
                // still the state before its first edit.
                const bool isFirst = !mirror.depth();
                mirror.drive(random, store.tool.get());
                if (isFirst)
                    begun = mirror.now;
            } else if (mirror.depth() == 1 && random(8) == 0) {
                // The number is taken before the push, so the name "state 3" belongs to states[3].
                history->setOrigin(QStringLiteral("state %1").arg(states.size()));
                states.push_back(begun);
            } else if (!mirror.depth() && !states.empty() && random(2)) {
                // One of the last three states: with ten of them, index 9, 8 or 7.
                const size_t state = states.size() - 1 - size_t(random(qMin(3, int(states.size()))));
                history->StartTrans(1);
                // A refusal must leave the document as it was, so the mirror is touched only after
                // a success, and the empty transaction is rolled back.
                if (history->returnTo(QStringLiteral("state %1").arg(state))) {
                    const ZavCommitTransMode mode = random(3) ? CommitStep : CommitMerge;
                    mirror.start();
                    mirror.now = states[state];
                    if (random(2))
                        root->setIntProperty(0, mirror.now.nodes[0].value = random(1000));
                    history->CommitTrans(u"back", mode, 0);
                    mirror.commit(mode);
                    ++returns;
                } else {
                    history->Rollback();
                }
            } else if (mirror.depth()) {
                auto chosen = std::next(nodes.begin(), random(static_cast<int>(nodes.size())));
                Node *node = chosen->second;
                PlainNode &plain = mirror.now.nodes[chosen->first];
                const int slot = random(2);
                switch (random(6)) {
                case 0:
                    node->setIntProperty(0, plain.value = random(1000));
                    break;
                case 1:
                    plain.text = std::to_string(random(1000));
                    node->setTextProperty(1, reinterpret_cast<const WCHAR *>(QString::fromStdString(plain.text).utf16()));
                    break;
                case 2: {
                    auto child = store.node(nextId);
                    // Writing before the link is set also covers an atom that is born and changed
                    // in the same transaction.
                    if (random(2))
                        child->setIntProperty(0, mirror.now.nodes[nextId].value = step);
                    node->setObjectProperty(2 + slot, child.get());
                    mirror.now.nodes[nextId];
                    mirror.now.nodes[chosen->first].child[slot] = nextId++;
                    break;
                }
                case 3: { // Only to younger nodes, or nobody could release them.
                    auto other = nodes.upper_bound(chosen->first);
                    const bool links = other != nodes.end() && random(2);
                    node->setObjectProperty(2 + slot, links ? other->second : nullptr);
                    plain.child[slot] = links ? other->first : -1;
                    break;
                }
                case 4:
                    // The vector has no setter, so the write is announced by hand, and before the
                    // push, while the old content is still there.
                    _zav_WriteLockAtom(node);
                    node->own.push_back(step);
                    plain.own.push_back(step);
                    break;
                case 5:
                    store.tool->appendCommand(adoptPtr(KComObject<SetCommand>::create(&outside, step)).get(), 0);
                    mirror.now.outside = step;
                    break;
                }
            }
            mirror.now.dropUnreachable();
            // The action may have freed nodes, so the old pointers are dropped and the graph is
            // walked anew.
            nodes.clear();
            collect(root.get(), nodes);
            ASSERT_EQ(mirror.now.nodes.size(), nodes.size()) << "seed " << seed << " step " << step;
            ASSERT_EQ(mirror.now.outside, outside) << "seed " << seed << " step " << step;
            for (const auto &entry : nodes) {
                const Node *node = entry.second;
                const PlainNode shown { node->intProperty(0), QString::fromUtf16(node->textProperty(1)).toStdString(),
                    { node->child(0) ? node->child(0)->id : -1, node->child(1) ? node->child(1)->id : -1 }, node->own };
                ASSERT_EQ(mirror.now.nodes[entry.first], shown) << "seed " << seed << " step " << step;
            }
            ASSERT_EQ(mirror.undoCount(), store.tool->GetUndoCount());
            ASSERT_EQ(mirror.redoCount(), store.tool->GetRedoCount());
        }
        // returnTo may refuse, so this makes sure that its branch was not idle all along.
        EXPECT_GT(returns, 20);
        // Open levels hold references to atoms just as steps do, so they go before the atoms are
        // counted.
        while (store.tool->GetTransDepth())
            store.tool->Rollback();
        store.tool->ResetUndo();
        std::map<int, Node *> nodes;
        collect(root.get(), nodes);
        EXPECT_EQ(static_cast<int>(nodes.size()), store.layer->GetAtomCount()) << "history kept atoms alive";
        root.reset();
        EXPECT_EQ(0, store.layer->GetAtomCount());
    }
}

TEST(Transactions, nameStepsAndHonourTheModes)
{
    Store store;
    IKTransactionTool *tool = store.tool.get();
    int value = 0;
    const auto step = [&](const WCHAR *name, ZavCommitTransMode mode) {
        tool->StartTrans(1);
        tool->appendCommand(adoptPtr(KComObject<SetCommand>::create(&value, value + 1)).get(), 0);
        return tool->CommitTrans(name, mode, 0);
    };
    // There is no step to join yet, so this merge becomes a step of its own, while "more" below
    // joins "second" and its name is lost.
    step(u"first", CommitMerge);
    step(u"second", CommitStep);
    step(u"more", CommitMerge);
    step(nullptr, CommitStep);
    using Names = std::vector<std::string>;
    EXPECT_EQ((Names { "", "second", "first" }), names(&IKTransactionTool::GetUndoList, tool));
    // Takes back the nameless step, then "second", so "second" is the next to redo and "first" is
    // left to undo.
    tool->Undo(0, 2);
    EXPECT_EQ((Names { "second", "" }), names(&IKTransactionTool::GetRedoList, tool));

    // What is rolled back leaves no trace, neither here nor in the redo list.
    tool->StartTrans(1);
    EXPECT_EQ(E_UNEXPECTED, tool->Undo(0, 1));
    // An unknown mode is refused before the level is closed, so the Rollback after it still finds
    // an open transaction.
    EXPECT_EQ(E_UNEXPECTED, tool->CommitTrans(u"odd", static_cast<ZavCommitTransMode>(3), 0));
    tool->Rollback();
    tool->StartTrans(1);
    EXPECT_EQ(S_OK, tool->CommitTrans(u"nothing", CommitStep, 0));
    EXPECT_EQ(1, tool->GetUndoCount());
    EXPECT_EQ(2, tool->GetRedoCount());
    EXPECT_EQ(E_UNEXPECTED, tool->Rollback());

    tool->SetUndoLimit(3);
    for (int i = 0; i < 5; ++i)
        step(i == 4 ? u"last" : u"x", CommitStep);
    // Together with "first" there would be six steps; the limit of 3 keeps the newest three.
    EXPECT_EQ((Names { "last", "x", "x" }), names(&IKTransactionTool::GetUndoList, tool));
    EXPECT_EQ(0, tool->GetRedoCount());
    step(u"new document", CommitReset);
    EXPECT_EQ(0, tool->GetUndoCount());
    EXPECT_EQ(S_FALSE, tool->Undo(0, 1));
}

namespace {

/// Drops every second command, and hands the rest back in the wrong order.
class OddMerge : public IKTransCommandMerge {
    Z_MAP_BEGIN(OddMerge)
    Z_ITEM(IKTransCommandMerge)
    Z_MAP_END
public:
    virtual ~OddMerge() = default;
    HRESULT Reserved(ZVALUE, ZVALUE) override { return S_OK; }
    HRESULT AddCommand(IKTransCommand *command) override
    {
        // Of six commands the first, third and fifth stay, and each is put in front, so the list
        // reads 5, 3, 1.
        if (m_seen++ % 2 == 0) {
            // This reference goes to whoever takes the list, which is why Clear only forgets the
            // pointers.
            command->AddRef();
            m_list.insert(m_list.begin(), command);
        }
        return S_OK;
    }
    HRESULT TakeCommands(IKTransCommand ***first, int *count) override
    {
        *first = m_list.data();
        *count = static_cast<int>(m_list.size());
        return S_OK;
    }
    HRESULT Clear(int) override
    {
        m_list.clear();
        return S_OK;
    }
    HRESULT RemoveMerged(uint32_t) override { return S_OK; }

private:
    int m_seen = 0;
    std::vector<IKTransCommand *> m_list;
};

}

TEST(Transactions, keepTheOrderOfCommandsWhateverTheMergeToolDoes)
{
    // The inner scope ends before the second count, so the tool, the merge tool and the commands
    // have to be gone by then.
    const int32_t before = zbase::moduleLockCount();
    {
        const auto merge = adoptPtr(KComObject<OddMerge>::create());
        Store store(merge.get());
        int value = 0, other = 0;
        store.tool->StartTrans(1);
        for (int i = 1; i <= 6; ++i)
            store.tool->appendCommand(adoptPtr(KComObject<SetCommand>::create(i % 2 ? &value : &other, i)).get(), 0);
        store.tool->CommitTrans(u"", CommitStep, 0);
        store.tool->Undo(0, 1); // SetCommand checks the order
        // Odd numbers went to value and even ones to other. The commands for 1, 3 and 5 were kept,
        // so value goes back to 0, while other stays at 6 because its commands were dropped.
        EXPECT_EQ(0, value);
        EXPECT_EQ(6, other);
        store.tool->Redo(0, 1);
        EXPECT_EQ(5, value);
    }
    EXPECT_EQ(before, zbase::moduleLockCount());
}

TEST(Transactions, outliveTheirToolAndStore)
{
    auto store = std::make_unique<Store>();
    auto node = store->node(1);
    store->tool->StartTrans(1);
    node->setIntProperty(0, 7);
    // The tool goes with its transaction still open. It has to switch recording off on the layer,
    // so that the next write no longer looks for it.
    store.reset();
    node->setIntProperty(0, 8);
    EXPECT_EQ(8, node->intProperty(0));
}

TEST(TransactionGuard, commitsWhatIsDoneAndRollsBackTheRest)
{
    Store store;
    auto node = store.node(1);
    const auto change = [&](int value, bool done) {
        KTransToolGuard outer(store.tool.get(), u"outer");
        {
            // Its commit only joins the outer level, so with done false the value 2 goes with the
            // outer rollback and the 1 stays.
            KTransToolGuard inner(store.tool.get(), QString());
            node->setIntProperty(0, value);
            inner.done = 1;
        }
        outer.done = done;
    };
    change(1, true);
    change(2, false);
    EXPECT_EQ(1, node->intProperty(0));
    EXPECT_EQ(std::vector<std::string> { "outer" }, names(&IKTransactionTool::GetUndoList, store.tool.get()));
    {
        KTransToolGuard inert(nullptr, u"");
        inert.done = 1;
    }
    try {
        KTransToolGuard guard(store.tool.get(), u"");
        node->setIntProperty(0, 3);
        // Leaves the scope with done still 0, so the guard rolls the 3 back on the way out.
        throw 1;
    } catch (int) {
    }
    EXPECT_EQ(1, node->intProperty(0));
    {
        KTransToolGuard guard(store.tool.get(), u"forgetful");
        // Left open on purpose. Were it not closed with the guard, the guard's own commit would
        // close only this level, and the Undo below would be refused.
        store.tool->StartTrans(0);
        node->setIntProperty(0, 4);
        guard.done = 1;
    }
    EXPECT_EQ(0, store.tool->GetTransDepth());
    store.tool->Undo(0, 1);
    EXPECT_EQ(1, node->intProperty(0));
}

namespace {

class Failing : public zav::KDTDAtom, public DlAtomDataImpl<IKAtomData> {
public:
    // Stops the birth of the atom, which must then leave neither a pointer nor a counted atom
    // behind.
    HRESULT initAtom() { return E_ACCESSDENIED; }
};

}

TEST(Atoms, reportFailedBirthsAndKeepVectorsOfReferences)
{
    Store store;
    Failing *none = nullptr;
    EXPECT_EQ(E_ACCESSDENIED, zav::createAtom(store.layer.get(), &none));
    EXPECT_EQ(nullptr, none);
    EXPECT_EQ(0, store.layer->GetAtomCount());

    tv_stdptr<DlAtomVector<Node>> list;
    zav::createAtom(store.layer.get(), list.put());
    store.tool->StartTrans(1);
    for (int i = 0; i < 4; ++i)
        list->append(store.node(i).get());
    store.tool->CommitTrans(u"", CommitStep, 0);
    store.tool->StartTrans(1);
    // 0123 becomes 1230, then 230, and 930 after the replacement.
    list->move(0, 3);
    list->removeAt(0);
    list->replace(0, store.node(9).get());
    const auto ids = [&] {
        std::string text;
        for (int i = 0; i < list->count(); ++i)
            text += std::to_string(list->at(i)->id);
        return text;
    };
    EXPECT_EQ("930", ids());
    store.tool->CommitTrans(u"", CommitStep, 0);
    store.tool->Undo(0, 1);
    EXPECT_EQ("0123", ids());
    store.tool->Redo(0, 1);
    EXPECT_EQ("930", ids());
    store.tool->ResetUndo();
    // The list itself and the nodes 9, 3 and 0; nodes 1 and 2 were held by the history alone.
    EXPECT_EQ(4, store.layer->GetAtomCount());
}
