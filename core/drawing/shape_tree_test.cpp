#include "core/base/units.h"
#include "core/drawing/document_for_tests.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_prop_table.h"
#include "core/drawing/shape_range.h"
#include "core/drawing/shape_selection.h"
#include "core/drawing/shape_types.h"
#include "core/layer/change_hints.h"
#include "core/layer/data_change.h"

#include <gtest/gtest.h>
#include <random>

using namespace drawing;
using zbase::tv_stdptr;

namespace {

using DocumentPtr = ObjectRef<TestDocument>;

DocumentPtr newDocument(ShapeTree *tree = new ShapeTree)
{
    return DocumentPtr::adopt(new TestDocument(tree));
}

/// The drawing as it stands: records are shared, so this costs nothing.
struct Snapshot {
    struct Node {
        const AbstractShape *shape;
        unsigned id;
        ZavAtomPtr data;
        std::vector<Node> children;

        bool operator==(const Node &o) const
        {
            return shape == o.shape && id == o.id && data->isEqual(o.data.get()) && children == o.children;
        }
    };
    static Node of(AbstractShape *shape)
    {
        Node node { shape, shape->id(), shape->getAtom(0), {} };
        for (AbstractModel *child : shape->children())
            node.children.push_back(of(static_cast<AbstractShape *>(child)));
        return node;
    }
};

}

/// Formats, places, groups and removes shapes at random. Undo and redo must bring every earlier state back exactly.
TEST(ShapeTree, undoesEverything)
{
    const int before = AbstractShape::s_class_type_counter;
    {
        const auto document = newDocument();
        ShapeTree *tree = document->tree;
        std::mt19937 engine(7);
        const auto random = [&](int n) { return int(engine() % unsigned(n)); };
        std::vector<Snapshot::Node> states { Snapshot::of(tree) };
        constexpr int Steps = 60; // within the limit of the history
        document->tool->SetUndoLimit(Steps);
        for (int step = 0; step < Steps; ++step) {
            TestStep guard(*document.get());
            for (int edit = 0; edit < 4; ++edit) {
                const int count = tree->childCount();
                AbstractShape *shape = count ? tree->childAt(random(count)) : nullptr;
                switch (count < 3 ? 0 : random(10)) {
                case 0:
                case 1:
                    document->add(PresetShapeType(random(180)), QRectF(random(1000), random(1000), 500, 300));
                    break;
                case 2:
                    shape->setFill(Fill(Color::fromRgb(unsigned(random(0xFFFFFF)))));
                    break;
                case 3:
                    shape->mutableOutline().setWidth(random(50000));
                    break;
                case 4:
                    shape->setRotation(random(360) * Angle::PerDegree);
                    break;
                case 5:
                    tree->removeChild(shape);
                    break;
                case 6:
                    tree->moveChild(random(count), random(count));
                    break;
                case 7: {
                    GroupShape *group = tree->_createGroupShape(-1);
                    for (int i = 0; i < 2; ++i) {
                        const ObjectRef<AbstractShape> member(tree->childAt(random(tree->childCount() - 1)));
                        tree->removeChild(member.get());
                        group->addChild(member.get());
                    }
                    group->fitToChildren();
                    break;
                }
                case 8:
                    shape->SetName(u"renamed");
                    shape->setTitle("title");
                    break;
                default:
                    EffectList effects = EffectList::defaultEffect();
                    effects.mutableGlow().radius = random(9);
                    shape->setEffects(effects);
                    break;
                }
            }
            states.push_back(Snapshot::of(tree));
        }
        int now = Steps;
        for (int i = 0; i < 200; ++i) {
            const int wanted = random(Steps + 1);
            while (now != wanted) {
                ASSERT_EQ(S_OK, now > wanted ? document->tool->Undo(0, 1) : document->tool->Redo(0, 1));
                now += now > wanted ? -1 : 1;
                ASSERT_TRUE(Snapshot::of(tree) == states[size_t(now)]) << "state " << now;
            }
        }
    }
    EXPECT_EQ(before, AbstractShape::s_class_type_counter);
}

TEST(ShapeTree, keepsIdsUniqueAndReserved)
{
    const auto document = newDocument();
    ShapeTree *tree = document->tree;
    AbstractShape *a = document->add(ShapeRect, {}), *b = document->add(ShapeRect, {});
    EXPECT_EQ(2u, a->id());
    EXPECT_EQ(3u, b->id());
    EXPECT_TRUE(b->setId(10));
    EXPECT_FALSE(b->setId(2));
    EXPECT_FALSE(b->setId(1)) << "the tree's own";
    EXPECT_EQ(10u, b->id());
    EXPECT_EQ(3u, document->add(ShapeRect, {})->id()) << "free again";

    {
        TestStep step(*document.get());
        tree->removeChild(a);
    }
    EXPECT_EQ(4u, document->add(ShapeRect, {})->id()) << "undo may bring shape 2 back";
    document->tool->Undo(0, 1);
    EXPECT_EQ(a, tree->find(2));
    {
        TestStep step(*document.get());
        tree->removeChild(a);
    }
    document->tool->ResetUndo();
    EXPECT_EQ(2u, document->add(ShapeRect, {})->id());
}

TEST(ShapeTree, copiesBringContentsAndConnections)
{
    const auto document = newDocument();
    ShapeTree *tree = document->tree;
    GroupShape *group = tree->_createGroupShape(-1);
    AbstractShape *box = document->add(ShapeRect, { 0, 0, 10, 10 }), *line = document->add(ShapeLine, { 0, 0, 10, 10 });
    line->setConnector(true);
    line->setStartConnection({ box->id(), 1 });
    tv_stdptr<IKTags> tags;
    ASSERT_EQ(S_OK, box->GetTags(tags.put(), 1));
    tags->setValue("KEY", "old");
    for (AbstractShape *member : { box, line })
        group->AddShape(member);

    tv_stdptr<IKShape> clone;
    ASSERT_EQ(S_OK, group->Clone(clone.put()));
    EXPECT_EQ(1, tree->childCount()) << "the copy is in no tree yet";
    ASSERT_EQ(S_OK, tree->AddShape(clone.get(), RECT { 10, 20, 110, 70 }, -1));
    auto *copy = dynamic_cast<GroupShape *>(clone->coreShape());
    ASSERT_TRUE(copy && copy->childCount() == 2);
    EXPECT_EQ(QPointF(6350, 12700), copy->offset());
    EXPECT_NE(copy->childAt(0)->id(), box->id());
    EXPECT_EQ(copy->childAt(0)->id(), copy->childAt(1)->startConnection().shapeId) << "docked to the copy";
    EXPECT_EQ(box->id(), line->startConnection().shapeId);

    tv_stdptr<IKTags> copiedTags;
    ASSERT_EQ(S_OK, copy->childAt(0)->GetTags(copiedTags.put(), 0));
    copiedTags->setValue("KEY", "new");
    EXPECT_EQ("old", tags->value("KEY"));
}

TEST(ShapeTree, tellsListenersOncePerTransaction)
{
    struct Listener : zbase::KFakeUnknown<IKDataChangeNotify> {
        std::string news;
        HRESULT OnShapesAdded(IKShape **, uint32_t count) override { return add("+", count); }
        HRESULT OnShapesRemoved(IKShape **, uint32_t count) override { return add("-", count); }
        HRESULT OnShapesChanged(IKShape **, uint32_t *flags, uint32_t count) override
        {
            return add(flags[0] & ChangeHint::Fill ? "fill" : "~", count);
        }
        HRESULT add(const char *what, uint32_t count)
        {
            news += what + std::to_string(count) + " ";
            return S_OK;
        }
    } listener;
    const auto document = newDocument();
    document->tree->Register(&listener);
    AbstractShape *shape = document->add(ShapeRect, {});
    {
        TestStep step(*document.get());
        document->add(ShapeRect, {});
        document->add(ShapeRect, {});
    }
    EXPECT_EQ("+2 ", listener.news.substr(0, 3));
    listener.news.clear();
    {
        TestStep step(*document.get());
        shape->setFill(Fill::No);
        shape->removeFill();
        shape->setFill(Fill(Color::fromRgb(1)));
    }
    EXPECT_EQ("fill1 ", listener.news);
    listener.news.clear();
    document->tool->Undo(0, 1);
    EXPECT_EQ("fill1 ", listener.news);
    EXPECT_TRUE(shape->fill().isNull());
    document->tree->Unregister(&listener);
}

TEST(GroupShape, fitKeepsChildrenInPlace)
{
    const auto document = newDocument();
    GroupShape *group = document->tree->_createGroupShape(-1);
    group->AddShape(document->add(ShapeRect, { 100, 100, 100, 100 }));
    group->AddShape(document->add(ShapeRect, { 300, 200, 100, 100 }));
    group->fitToChildren();
    EXPECT_EQ(QRectF(100, 100, 300, 200), group->transform2D()->rect());

    // Twice as large and turned; then a member leaves: the other one must stay where it is seen.
    group->setExtents({ 600, 400 });
    group->setRotation(90 * Angle::PerDegree);
    const QPointF center = group->transform2D()->rect().center(); // the first child is seen up and right of it
    group->removeChild(group->childAt(1));
    group->fitToChildren();
    EXPECT_EQ(QSizeF(200, 200), group->extents());
    const QPointF seen = group->transform2D()->rect().center();
    EXPECT_NEAR(center.x() + 100, seen.x(), 1e-6);
    EXPECT_NEAR(center.y() - 200, seen.y(), 1e-6);
}

TEST(ShapeSelection, followsGroupsAndRemoval)
{
    const auto document = newDocument();
    ShapeTree *tree = document->tree;
    GroupShape *group = tree->_createGroupShape(-1);
    AbstractShape *a = document->add(ShapeRect, {}), *b = document->add(ShapeRect, {}),
                  *c = document->add(ShapeRect, {});
    group->AddShape(a);
    group->AddShape(b);
    const int id = document->allotSelDescriptor();
    auto *selection = static_cast<ShapeTreeSelection *>(tree->getSelection(id));
    selection->selectModel(c, ReplaceSelection);
    selection->selectModel(a, AddToSelection);
    selection->selectModel(b, AddToSelection);
    EXPECT_EQ(3, selection->getSelectedShapeCount());
    const std::unique_ptr<IMVCSelectionData> snapshot(selection->createSeletionDataCopy());
    selection->selectModel(group, AddToSelection);
    EXPECT_EQ(2, selection->getSelectedShapeCount()) << "the group replaces its members";
    tree->removeChild(group);
    EXPECT_EQ(1, selection->getSelectedShapeCount());
    snapshot->restoreSelection(id);
    EXPECT_EQ(1, selection->getSelectedShapeCount()) << "a and b are gone";
    EXPECT_TRUE(selection->isSelected(c));
}

TEST(ShapeRange, gathersByMode)
{
    const auto document = newDocument();
    GroupShape *group = document->tree->_createGroupShape(-1);
    AbstractShape *a = document->add(ShapeRect, {}), *b = document->add(ShapeRect, {}),
                  *c = document->add(ShapeRect, {});
    group->AddShape(a);
    group->AddShape(b);
    tv_stdptr<IKShapeRange> range;
    ASSERT_EQ(S_OK, document->tree->CreateShapeRange(range.put()));
    range->AddShape(group, -1, 0);
    range->AddShape(c, -1, 0);
    const QList<AbstractShape *> expected[] = { { a, b, c }, { group, c }, { a, b }, { group, a, b, c } };
    for (int mode = GatherLeaves; mode <= GatherAll; ++mode) {
        QList<AbstractShape *> shapes;
        EXPECT_EQ(S_OK, _gatherShapes(range.get(), mode, shapes));
        EXPECT_EQ(expected[mode], shapes) << mode;
    }
    ZVALUE value = -1;
    EXPECT_TRUE(FAILED(range->GetCommonProperty(PropLineWidth, &value)));
    EXPECT_EQ(-1, value);
    range->SetCommonProperty(PropLineWidth, EmuPerPoint);
    EXPECT_EQ(S_OK, range->GetCommonProperty(PropLineWidth, &value));
    EXPECT_EQ(EmuPerPoint, value);
    a->mutableOutline().setWidth(5);
    EXPECT_EQ(S_FALSE, range->GetCommonProperty(PropLineWidth, &value));
    EXPECT_EQ(IKShapeRange::Mixed, value);
}
