#include "core/layer/change_hints.h"
#include "core/layer/format_guard.h"
#include "core/layer/history_for_tests.h"
#include "core/layer/root_model.h"
#include "core/layer/selection.h"
#include "core/store/data_layer.h"
#include "core/store/history_mirror.h"
#include "core/store/transaction_tool.h"

#include <gtest/gtest.h>
#include <map>
#include <random>
#include <set>

using zbase::tv_stdptr;

namespace {

class Data final : public ZavAtomData {
public:
    int value = 0;
    bool isEqual(const ZavAtomData *other) const override
    {
        return other && static_cast<const Data *>(other)->value == value;
    }
    ZavAtomData *clone() const override { return new Data(*this); }
};

/// What somebody would see who only listens.
struct Watcher {
    std::map<int, int> values;
    int notices = 0;
};

class Shape : public AbstractAtomModel {
public:
    Shape(int id, Watcher *watcher)
        : id(id)
        , watcher(watcher)
        , m_data(new Data)
    {
    }
    const int id;
    Watcher *const watcher;

    int getModelType() const override { return ModelType::IndividualShape; }
    ZavAtomPtr &getAtom(int) override { return m_data; }
    int value() const { return m_data.as<Data>()->value; }
    void setValue(int value)
    {
        logPropertyChange(0, m_data.get(), ChangeHint::Fill);
        m_data.as<Data>()->value = value;
    }
    void shareDataOf(const Shape &other)
    {
        logPropertyChange(0, m_data.get(), ChangeHint::Fill);
        m_data = other.m_data;
    }
    Shape *at(int index) const { return static_cast<Shape *>(getChild(index)); }

private:
    ZavAtomPtr m_data;
};

void see(AbstractModel *model, bool there)
{
    auto *shape = static_cast<Shape *>(model);
    if (there)
        shape->watcher->values[shape->id] = shape->value();
    else
        shape->watcher->values.erase(shape->id);
    for (AbstractModel *child : model->children())
        see(child, there);
}

template <class Base> class WatchedLayer : public Base {
public:
    using Base::Base;
    void onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index) override
    {
        Base::onLayerAfterAddModel(parent, model, index);
        if (!model->isFree())
            see(model, true);
    }
    void onLayerAfterRemoveModel(AbstractModel *model) override
    {
        Base::onLayerAfterRemoveModel(model);
        see(model, false);
    }
    void onLayerAfterModelChanged(AbstractModel *model, unsigned hints) override
    {
        Base::onLayerAfterModelChanged(model, hints);
        auto *shape = static_cast<Shape *>(model);
        shape->watcher->values[shape->id] = shape->value();
        ++shape->watcher->notices;
    }
};

/// A shape that is a layer too, as tables and texts are.
class Table : public Shape, public WatchedLayer<DefaultLayer> {
public:
    Table(int id, Watcher *watcher)
        : Shape(id, watcher)
        , WatchedLayer<DefaultLayer>(static_cast<AbstractModel *>(this))
    {
    }
    int getLayerType() const override { return LayerType::Table; }
    void doAfterTransaction(ZavTransactionType type) override
    {
        WatchedLayer<DefaultLayer>::doAfterTransaction(type);
        ++transactions;
        EXPECT_TRUE(getTrans());
    }
    int transactions = 0;
};

class Document : public WatchedLayer<AbstractRootModel> {
public:
    Document()
    {
        struct Store : AbstractGlobalData {
            using AbstractGlobalData::AbstractGlobalData;
            ~Store() override { layer->Release(); }
            IKDataLayer *getDataLayer() override { return layer; }
            IKDataLayer *layer = nullptr;
        };
        auto store = std::make_shared<Store>(this);
        _zav_CreateDataLayer(&store->layer);
        m_globalData = store;
        m_notify.document = this;
        _zav_CreateTransactionToolEx(tool.put(), store->layer, nullptr, &m_notify);
    }
    int getModelType() const override { return ModelType::Document; }
    int getLayerType() const override { return LayerType::Document; }

    Shape *make(int id) { return id % 3 ? new Shape(id, &watcher) : static_cast<Shape *>(new Table(id, &watcher)); }

    Watcher watcher;
    tv_stdptr<IKTransactionTool> tool;

private:
    TestNotify m_notify;
};

/// The tree as text: "1=5(2=0,3=7)".
std::string describe(const AbstractModel *model)
{
    std::string text;
    for (AbstractModel *child : model->children()) {
        const auto *shape = static_cast<Shape *>(child);
        text += (text.empty() ? "" : ",") + std::to_string(shape->id) + "=" + std::to_string(shape->value());
        if (shape->getChildCount())
            text += "(" + describe(shape) + ")";
    }
    return text;
}

struct PlainTree {
    struct Node {
        int value = 0;
        std::vector<int> children;
    };
    std::map<int, Node> nodes { { 0, {} } };

    std::vector<int> &siblings(int id)
    {
        for (auto &entry : nodes) {
            auto &children = entry.second.children;
            if (std::find(children.begin(), children.end(), id) != children.end())
                return children;
        }
        throw std::logic_error("not in the tree");
    }
    void take(int id)
    {
        auto &list = siblings(id);
        list.erase(std::find(list.begin(), list.end(), id));
    }
    void put(int id, int parent, int index)
    {
        auto &list = nodes[parent].children;
        list.insert(list.begin() + index, id);
    }
    std::string describe(int id = 0)
    {
        std::string text;
        for (int child : nodes[id].children) {
            text += (text.empty() ? "" : ",") + std::to_string(child) + "=" + std::to_string(nodes[child].value);
            if (!nodes[child].children.empty())
                text += "(" + describe(child) + ")";
        }
        return text;
    }
};

void collect(AbstractModel *model, std::vector<AbstractModel *> &all)
{
    all.push_back(model);
    for (AbstractModel *child : model->children())
        collect(child, all);
}

}

/// Random edits of the tree and its data, with moves between parents through nodes that are in no tree yet, against a
/// plain tree. Whoever only listens must know the document after each transaction.
TEST(ModelTree, undoesEveryEditUnderRandomUse)
{
    const int modelsBefore = AbstractModel::s_class_type_counter;
    for (unsigned seed = 1; seed <= 4; ++seed) {
        std::mt19937 engine(seed);
        const auto random = [&](int n) { return static_cast<int>(engine() % static_cast<unsigned>(n)); };
        auto document = ObjectRef<Document>::adopt(new Document);
        IKTransactionTool *tool = document->tool.get();
        HistoryMirror<PlainTree> mirror;
        int nextId = 1;

        const auto idOf = [&](AbstractModel *model) {
            return model == document.get() ? 0 : static_cast<Shape *>(model)->id;
        };
        for (int step = 0; step < 15000; ++step) {
            std::vector<AbstractModel *> all;
            collect(document.get(), all);
            if (random(3) == 0) {
                mirror.drive(random, tool);
            } else if (mirror.depth()) {
                PlainTree &plain = mirror.now;
                AbstractModel *parent = all[static_cast<size_t>(random(static_cast<int>(all.size())))];
                auto *shape = all.size() > 1
                    ? static_cast<Shape *>(all[1 + static_cast<size_t>(random(static_cast<int>(all.size()) - 1))])
                    : nullptr;
                const int what = shape ? random(all.size() > 40 ? 9 : 7) : 0;
                switch (what) {
                case 0:
                case 1: {
                    const int index = random(parent->getChildCount() + 1);
                    Shape *fresh = document->make(nextId);
                    fresh->setValue(step);
                    adopt(parent, fresh, index);
                    plain.nodes[nextId].value = step;
                    plain.put(nextId++, idOf(parent), index);
                    break;
                }
                case 2:
                    shape->setValue(step);
                    plain.nodes[shape->id].value = step;
                    break;
                case 3: { // to another parent, changed on the way
                    if (shape->isAncestorOf(parent))
                        break;
                    const ObjectRef<Shape> hold(shape);
                    shape->getParent()->removeChild(shape);
                    plain.take(shape->id);
                    shape->setValue(step);
                    plain.nodes[shape->id].value = step;
                    const int index = random(parent->getChildCount() + 1);
                    parent->insertChild(index, shape);
                    plain.put(shape->id, idOf(parent), index);
                    break;
                }
                case 4: { // into a new group that takes its place
                    AbstractModel *above = shape->getParent();
                    const int index = shape->getIndex();
                    const ObjectRef<Shape> hold(shape);
                    Shape *group = document->make(nextId);
                    above->removeChild(shape);
                    plain.take(shape->id);
                    group->addChild(shape);
                    shape->setValue(step);
                    adopt(above, group, index);
                    plain.nodes[nextId].children.push_back(shape->id);
                    plain.nodes[shape->id].value = step;
                    plain.put(nextId++, idOf(above), index);
                    break;
                }
                case 5: { // out of its group, after the group was taken away
                    if (!shape->getChildCount())
                        break;
                    AbstractModel *above = shape->getParent();
                    const int index = shape->getIndex();
                    const ObjectRef<Shape> hold(shape), child(shape->at(0));
                    above->removeChild(shape);
                    plain.take(shape->id);
                    shape->removeChild(child.get());
                    plain.take(child->id);
                    above->insertChild(index, child.get());
                    plain.put(child->id, idOf(above), index);
                    break;
                }
                case 6: {
                    auto *other = static_cast<Shape *>(all.back());
                    shape->shareDataOf(*other);
                    plain.nodes[shape->id].value = plain.nodes[other->id].value;
                    const int to = random(shape->getParent()->getChildCount());
                    const int parentId = idOf(shape->getParent());
                    shape->move(to);
                    plain.take(shape->id);
                    plain.put(shape->id, parentId, to);
                    break;
                }
                default:
                    plain.take(shape->id);
                    shape->getParent()->removeChild(shape);
                }
            }
            ASSERT_EQ(mirror.now.describe(), describe(document.get())) << "seed " << seed << " step " << step;
            ASSERT_EQ(mirror.undoCount(), tool->GetUndoCount());
            if (!mirror.depth()) {
                std::map<int, int> values;
                all.clear();
                collect(document.get(), all);
                for (size_t i = 1; i < all.size(); ++i)
                    values[idOf(all[i])] = static_cast<Shape *>(all[i])->value();
                ASSERT_EQ(values, document->watcher.values) << "seed " << seed << " step " << step;
            }
        }
        while (tool->GetTransDepth())
            tool->Rollback();
        tool->ResetUndo();
        std::vector<AbstractModel *> all;
        collect(document.get(), all);
        EXPECT_EQ(modelsBefore + static_cast<int>(all.size()), AbstractModel::s_class_type_counter)
            << "history kept models alive";
    }
    EXPECT_EQ(modelsBefore, AbstractModel::s_class_type_counter);
}

namespace {

struct ModelTest : testing::Test {
    ObjectRef<Document> document = ObjectRef<Document>::adopt(new Document);
    IKTransactionTool *tool = document->tool.get();

    template <class F> void step(F &&change)
    {
        tool->StartTrans(1);
        change();
        tool->CommitTrans(u"", CommitStep, 0);
    }
};

}

TEST_F(ModelTest, announcesAForgottenChangeOnceAndAnAnnouncedOneNotAgain)
{
    Shape *shape = adopt(document.get(), document->make(1));
    int &notices = document->watcher.notices;
    step([&] {
        shape->setValue(1);
        shape->setValue(2);
        EXPECT_EQ(0, notices);
    });
    EXPECT_EQ(1, notices);
    step([&] {
        shape->setValue(3);
        shape->notifyModelChanged(ChangeHint::Fill);
        EXPECT_EQ(2, notices);
    });
    EXPECT_EQ(2, notices);
    tool->Undo(0, 1);
    EXPECT_EQ(3, notices);
    EXPECT_EQ(2, document->watcher.values[1]);
}

TEST_F(ModelTest, tellsTheLayersThatTookPart)
{
    auto *outer = static_cast<Table *>(adopt(document.get(), document->make(3)));
    auto *idle = static_cast<Table *>(adopt(document.get(), document->make(6)));
    auto *inner = static_cast<Table *>(adopt(outer, document->make(9)));
    Shape *shape = adopt<Shape>(inner, document->make(1));
    outer->transactions = inner->transactions = 0;

    step([&] { shape->setValue(1); });
    EXPECT_EQ(1, inner->transactions);
    EXPECT_EQ(1, outer->transactions);
    EXPECT_EQ(0, idle->transactions);
    EXPECT_EQ(nullptr, inner->getTrans());
    tool->Undo(0, 1);
    EXPECT_EQ(2, inner->transactions);
    EXPECT_EQ(inner, outer->getSubLayer(0));
    EXPECT_EQ(outer, inner->getSupLayer());
}

TEST_F(ModelTest, recordsNothingInLockedLayers)
{
    auto *table = static_cast<Table *>(adopt(document.get(), document->make(3)));
    Shape *inside = adopt<Shape>(table, document->make(1));
    Shape *outside = adopt(document.get(), document->make(2));
    step([&] {
        const TransactionLockGuard lock(table, true);
        EXPECT_FALSE(table->transactionEnabled());
        EXPECT_TRUE(document->transactionEnabled());
        inside->setValue(1);
        outside->setValue(1);
    });
    tool->Undo(0, 1);
    EXPECT_EQ(1, inside->value());
    EXPECT_EQ(0, outside->value());
    step([&] {
        const TransactionLockGuard lock(document.get(), true);
        outside->setValue(5);
    });
    tool->Undo(0, 1);
    EXPECT_EQ(5, outside->value());
}

TEST_F(ModelTest, keepsSelectionsOneChain)
{
    auto *first = static_cast<Table *>(adopt(document.get(), document->make(3)));
    auto *second = static_cast<Table *>(adopt(document.get(), document->make(6)));
    auto *inner = static_cast<Table *>(adopt(first, document->make(9)));
    const int window = document->allotSelDescriptor();
    const auto active = [&](AbstractLayer *layer) { return layer->getSelection(window)->getActiveSubLayer(); };

    inner->getSelection(window)->selectModel(inner, ReplaceSelection);
    EXPECT_EQ(first, active(document.get()));
    EXPECT_EQ(inner, active(first));
    EXPECT_TRUE(inner->getSelection(window)->isActive());
    const std::unique_ptr<IMVCSelectionData> before(first->getSelection(window)->createSeletionDataCopy());

    second->getSelection(window)->selectModel(second, ReplaceSelection);
    EXPECT_EQ(second, active(document.get()));
    EXPECT_EQ(nullptr, active(first));

    before->restoreSelection(window);
    EXPECT_EQ(inner, active(first));
    document->removeChild(first);
    EXPECT_EQ(nullptr, active(document.get()));
}
