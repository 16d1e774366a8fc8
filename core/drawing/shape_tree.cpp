#include "core/drawing/shape_tree.h"

#include "core/drawing/control_object.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/known_shapes.h"
#include "core/drawing/shape_selection.h"
#include "core/layer/change_hints.h"
#include "core/layer/data_change.h"
#include "core/layer/root_model.h"
#include "core/store/trans_command.h"
#include "core/store/transaction_tool.h"

#include <algorithm>
#include <unordered_map>

namespace drawing {

namespace {

/// The shape of trees that have no classes of their own.
class PlainShape final : public AbstractShape {
public:
    int getModelType() const override { return ModelType::DrawnShape; }
};

template <class F>
void forEachShape(AbstractModel *model, F &&f)
{
    auto *shape = dynamic_cast<AbstractShape *>(model);
    if (!shape)
        return;
    f(shape);
    for (AbstractModel *child : shape->children())
        forEachShape(child, f);
}

void addConnectors(AbstractShape *top, std::vector<AbstractShape *> &connectors)
{
    forEachShape(top, [&connectors](AbstractShape *shape) {
        if (shape->isConnector())
            connectors.push_back(shape);
    });
}

/// The shape of the tree that holds a text, table, chart or other content.
AbstractShape *shapeAround(AbstractModel *model, const AbstractModel *tree)
{
    for (; model && model != tree; model = model->getParent()) {
        auto *shape = dynamic_cast<AbstractShape *>(model);
        if (shape && shape->shapeTree() == tree)
            return shape;
    }
    return nullptr;
}

/// Shapes and what changed about each.
struct Changes {
    std::vector<AbstractShape *> shapes;
    std::vector<unsigned> hints;
    std::unordered_map<const AbstractShape *, size_t> places;

    void add(AbstractShape *shape, unsigned hint)
    {
        if (!shape)
            return;
        const auto [known, isNew] = places.emplace(shape, shapes.size());
        if (!isNew) {
            hints[known->second] |= hint;
            return;
        }
        shapes.push_back(shape);
        hints.push_back(hint);
    }
    /// What changed inside a shape changed the shape.
    void addAll(const AbstractLayerTransaction &trans, const AbstractModel *tree)
    {
        for (AbstractModel *model : trans.getModifyModels())
            add(shapeAround(model, tree), trans.hintsOf(model));
        if (trans.getLayer()->getModel() != tree && trans.getSubTransactionCount())
            add(shapeAround(trans.getLayer()->getModel(), tree), ChangeHint::Structure);
        for (const AbstractLayerTransaction *inner : trans.getSubLayerTransactions())
            addAll(*inner, tree);
    }
};

}

ShapeTree::ShapeTree()
    : DefaultLayer(static_cast<AbstractModel *>(this))
{
}

ShapeTree::~ShapeTree() = default;

HRESULT ShapeTree::init(IKDrawingDataMgr *data, bool)
{
    return AbstractCanvas::init(data);
}

int ShapeTree::getModelType() const
{
    return ModelType::ShapeTree;
}

AbstractShape *ShapeTree::createIndividualShape(PresetShapeType type)
{
    AbstractShape *shape = _createIndividualShape(type, -1);
    if (shape)
        shape->setPresetGeometry(type);
    return shape;
}

AbstractShape *ShapeTree::_createIndividualShape(int, int index)
{
    return adopt(this, new PlainShape, index);
}

GroupShape *ShapeTree::_createGroupShape(int index)
{
    return adopt(this, new GroupShape, index);
}

AbstractShape *ShapeTree::makeDetachedShape(bool group)
{
    // Trees make their shapes in place only, so make one and take it out before anybody records it.
    lockTransaction();
    AbstractShape *shape = group ? _createGroupShape(-1) : _createIndividualShape(0, -1);
    if (shape) {
        shape->incRef();
        shape->getParent()->removeChild(shape);
        if (shape->m_idPool)
            shape->m_idPool->remove(shape->m_id);
        shape->m_idPool.reset();
        shape->m_id = 0;
    }
    unlockTransaction();
    return shape;
}

BackgroundShape *ShapeTree::getBackground(int)
{
    return nullptr;
}

ShapeTree *ShapeTree::createUserShapeTree()
{
    auto *tree = new ShapeTree;
    tree->init(drawingDataMgr(), true);
    return tree;
}

KDynamicShapeFactory *ShapeTree::createDynamicShapeFactory()
{
    return new KDefaultDynamicShapeFactory(this);
}

AbstractShapeIDAllocate *ShapeTree::getIDAllocate()
{
    if (!m_ids)
        m_ids = std::make_unique<KnownShapes>(this);
    return m_ids.get();
}

const std::vector<AbstractShape *> &ShapeTree::connectors()
{
    if (!m_connectorsKnown) {
        m_connectors.clear();
        addConnectors(this, m_connectors);
        m_connectorsKnown = true;
    }
    return m_connectors;
}

/// Shapes from elsewhere keep their ids where these are free. Connectors among them follow the shapes that got new
/// ones.
void ShapeTree::reserveIds(AbstractShape *shape)
{
    AbstractShapeIDAllocate *ids = getIDAllocate();
    std::unordered_map<unsigned, unsigned> changed;
    std::vector<AbstractShape *> connectors;
    forEachShape(shape, [&](AbstractShape *s) {
        if (s->isConnector())
            connectors.push_back(s);
        if (s->m_idPool == ids->pool())
            return;
        const unsigned old = s->m_id;
        if (s->m_idPool)
            s->m_idPool->remove(old); // of the tree that it comes from
        s->m_idPool.reset();
        s->m_id = 0;
        if (!old || !s->setId(old)) {
            const unsigned fresh = ids->allocID(s->isVml());
            s->setId(fresh);
            if (old)
                changed[old] = fresh;
        }
    });
    for (AbstractShape *connector : connectors) {
        ConnectionInfo end = connector->startConnection();
        if (const auto found = changed.find(end.shapeId); found != changed.end()) {
            end.shapeId = found->second;
            connector->setStartConnection(end);
        }
        end = connector->endConnection();
        if (const auto found = changed.find(end.shapeId); found != changed.end()) {
            end.shapeId = found->second;
            connector->setEndConnection(end);
        }
    }
}

/// An embedded object has its own part in undoing that its shape came or went.
void ShapeTree::appendObjectCommands(AbstractModel *model, bool added)
{
    if (!transactionEnabled())
        return;
    KTransactionTool *tool = getRootModel()->transactionTool();
    forEachShape(model, [&](AbstractShape *shape) {
        IKControlObject *control = shape->control();
        AbstractCommand *command
            = !control ? nullptr : added ? control->TakeAddCommand() : control->TakeDeleteCommand();
        if (!command)
            return;
        constexpr int NeverMerged = 0x2FFFF;
        const auto step = zbase::adoptPtr<IKTransCommand>(
            zbase::KComObject<KCommandAdapter>::create(command, NeverMerged));
        tool->appendCommand(step.get(), 0);
    });
}

void ShapeTree::onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index)
{
    if (auto *shape = dynamic_cast<AbstractShape *>(model)) {
        const size_t before = m_connectors.size();
        if (m_connectorsKnown)
            addConnectors(shape, m_connectors);
        for (size_t i = before; i < m_connectors.size(); ++i)
            KnownShapes::of(*this).addDocked(m_connectors[i]);
        reserveIds(shape);
        appendObjectCommands(model, true);
    }
    DefaultLayer::onLayerAfterAddModel(parent, model, index);
}

void ShapeTree::onLayerAfterRemoveModel(AbstractModel *model)
{
    auto *shape = dynamic_cast<AbstractShape *>(model);
    const bool isGroup = shape && shape->isGroupShape();
    const auto gone = std::remove(m_connectors.begin(), m_connectors.end(), shape); // also what was a connector until the step was taken back
    if (isGroup || gone != m_connectors.end())
        KnownShapes::of(*this).forgetDocked();
    m_connectors.erase(gone, m_connectors.end());
    if (isGroup)
        forgetConnectors();
    appendObjectCommands(model, false);
    DefaultLayer::onLayerAfterRemoveModel(model);
}

void ShapeTree::doAfterTransaction(ZavTransactionType type)
{
    DefaultLayer::doAfterTransaction(type);
    const bool isReplay = type == TransactionRollingBack || type == TransactionUndoing || type == TransactionRedoing;
    if (isReplay) { // shapes come back before their records say that they are connectors
        forgetConnectors();
        KnownShapes::of(*this).forgetDocked();
    }
    AbstractLayerTransaction *trans = getTrans();
    if (!trans)
        return;
    using Edit = AbstractLayerTransaction::SubTransaction;
    const bool isUndone = type == TransactionRollingBack || type == TransactionUndoing;
    Changes inserted, moved, changes;
    bool removed = false;
    for (int i = 0; i < trans->getSubTransactionCount(); ++i) {
        const Edit *edit = trans->getSubTransaction(i);
        auto *shape = dynamic_cast<AbstractShape *>(edit->getModel());
        const bool isPresent = shape && shape->shapeTree() == this;
        if (!shape)
            changes.add(shapeAround(edit->getModel(), this), ChangeHint::Structure);
        else if (edit->kind == Edit::Moved)
            moved.add(isPresent ? shape : nullptr, 0);
        else if ((edit->kind == Edit::Inserted) != isUndone)
            inserted.add(isPresent ? shape : nullptr, 0);
        else
            removed = true;
    }
    changes.addAll(*trans, this);

    if (removed)
        notifyRemovedShapes();
    if (!inserted.shapes.empty())
        notifyInsertShapes(inserted.shapes);
    if (!moved.shapes.empty())
        notifyMoveShapes(moved.shapes);
    if (!changes.shapes.empty())
        notifyModifyShapes(changes.shapes, changes.hints);
}

namespace {
std::vector<IKShape *> facesOf(const std::vector<AbstractShape *> &shapes)
{
    return { shapes.begin(), shapes.end() };
}
}

void ShapeTree::notifyInsertShapes(const std::vector<AbstractShape *> &shapes)
{
    std::vector<IKShape *> faces = facesOf(shapes);
    for (IKDataChangeNotify *listener : listeners())
        listener->OnShapesAdded(faces.data(), uint32_t(faces.size()));
}

void ShapeTree::notifyModifyShapes(const std::vector<AbstractShape *> &shapes, const std::vector<unsigned> &hints)
{
    std::vector<IKShape *> faces = facesOf(shapes);
    std::vector<uint32_t> flags(hints.begin(), hints.end());
    for (IKDataChangeNotify *listener : listeners())
        listener->OnShapesChanged(faces.data(), flags.data(), uint32_t(faces.size()));
}

void ShapeTree::notifyMoveShapes(const std::vector<AbstractShape *> &)
{
}

void ShapeTree::notifyRemovedShapes()
{
}

void ShapeTree::fireDrawingChange(AbstractShape *)
{
}

AbstractSelection *ShapeTree::createSelection(int selectionId)
{
    auto *selection = new ShapeTreeSelection(selectionId);
    selection->initLayer(this);
    return selection;
}

bool ShapeTree::queryFace(const GUID &id, void **out)
{
    if (id != iidOf<IKDrawingCanvas>())
        return GroupShape::queryFace(id, out);
    *out = static_cast<IKDrawingCanvas *>(this);
    return true;
}

}
