/*
 * Keeps the document tree and its undo records in step. insertChild and moveChild see to the
 * record first and then call putIn or shift, which do the bare change; takeOut does both, because
 * its record has to stand between the layer's hooks. Data changes go through logPropertyChange,
 * which stores the old record in a DataSwap and gives the model a private copy to write to. Hints
 * of recorded data changes stay pending in the model until notifyModelChanged announces them. The
 * recorder is found by walking up to the root, or through the place a node was taken out from.
 */
#include "core/layer/model.h"

#include "core/base/near.h"
#include "core/layer/layer_directory.h"
#include "core/layer/root_model.h"
#include "core/layer/tree_edit.h"
#include "core/store/transaction_tool.h"

#include <QtGlobal>
#include <algorithm>

std::atomic<int> AbstractObject::s_class_type_counter { 0 };
std::atomic<int> AbstractModel::s_class_type_counter { 0 };

using Edit = AbstractLayerTransaction::SubTransaction;

struct AbstractModel::FormerPlace {
    std::weak_ptr<AbstractRootModel *> root;
    // Compared with the tool's outermostLevel, so a place left from an earlier transaction is
    // ignored without having to be cleared.
    uint32_t transaction;
};

AbstractModel::AbstractModel()
{
    ++s_class_type_counter;
}

AbstractModel::~AbstractModel()
{
    dropVisuals();
    for (AbstractModel *child : m_children) {
        // Others may still hold the child, and it must not keep a pointer to a destroyed parent.
        child->m_parent = nullptr;
        child->decRef();
    }
    --s_class_type_counter;
}

int AbstractModel::getIndex() const
{
    if (!m_parent)
        return -1;
    const auto &siblings = m_parent->m_children;
    // Inserting or erasing siblings doesn't update their hints, so the stored position is only a
    // guess and the predicate compares the actual pointers.
    return m_indexHint = indexNear(m_indexHint, m_parent->getChildCount(), [&](int i) { return siblings[static_cast<size_t>(i)] == this; });
}

bool AbstractModel::isAncestorOf(const AbstractModel *other) const
{
    while (other && other != this)
        other = other->m_parent;
    return other;
}

AbstractLayer *AbstractModel::getLayer() const
{
    for (const AbstractModel *model = this; model; model = model->m_parent) {
        if (model->m_ownLayer)
            return model->m_ownLayer;
    }
    return nullptr;
}

AbstractRootModel *AbstractModel::getRoot() const
{
    const AbstractModel *top = this;
    while (top->m_parent)
        top = top->m_parent;
    return const_cast<AbstractModel *>(top)->asRootModel();
}

/// The document that the changes of this model belong to: the one it is in, or the one that it, or something around it,
/// was taken out of in the same transaction.
AbstractRootModel *AbstractModel::recordingRoot() const
{
    AbstractRootModel *former = nullptr;
    const AbstractModel *top = this;
    for (;; top = top->m_parent) {
        // The nearest place that is still valid wins, yet the walk goes on to the top: a root
        // found there takes precedence over it.
        if (top->m_former && !former) {
            const auto life = top->m_former->root.lock();
            const KTransactionTool *tool = life ? (*life)->transactionTool() : nullptr;
            if (tool && tool->outermostLevel() == top->m_former->transaction)
                former = *life;
        }
        if (!top->m_parent)
            break;
    }
    AbstractRootModel *root = const_cast<AbstractModel *>(top)->asRootModel();
    return root ? root : former;
}

KTransactionTool *AbstractModel::recorder() const
{
    AbstractRootModel *root = recordingRoot();
    KTransactionTool *tool = root ? root->transactionTool() : nullptr;
    if (!tool || !tool->isRecording())
        return nullptr;
    for (const AbstractModel *model = this; model; model = model->m_parent) {
        // A lock on any layer from here up to the top stops recording, so locking an outer layer
        // also covers the layers nested in it.
        if (model->m_ownLayer && model->m_ownLayer->m_locks)
            return nullptr;
    }
    return tool;
}

/// The tool for a change that is made now. Tells developers of changes that undo misses.
KTransactionTool *AbstractModel::recorderOfChange() const
{
    KTransactionTool *tool = recorder();
    if (!tool && KTransactionTool::s_checks) {
        AbstractRootModel *root = recordingRoot();
        if (root && root->transactionTool())
            root->transactionTool()->checkRecorded(typeid(*this));
    }
    return tool;
}

void AbstractModel::insertChild(int index, AbstractModel *child)
{
    if (!child || child->isAncestorOf(this)) {
        qWarning("A model can't be put into itself");
        return;
    }
    const ObjectRef<AbstractModel> hold(child);
    if (child->m_parent)
        child->m_parent->removeChild(child);
    // Bounded only after the removal, which may have shortened this very list: addChild with one
    // of three present children asks for 3 and gets 2.
    index = qBound(0, index, getChildCount());
    AbstractLayer *layer = getLayer();
    KTransactionTool *tool = recorderOfChange();
    if (!tool)
        tool = child->recorder(); // taken out of the document, put into something that will be part of it
    child->m_unrecorded = false;
    if (tool && layer) {
        const int before = layer->m_recordedInserts;
        layer->beforeInsertModelInTransaction(this, child, index);
        // With a layer, the record is left to the hook, and the counter tells whether one was
        // made. If it didn't move, takeOut later writes no removal record either; otherwise undo
        // would bring back a child whose insertion it doesn't know.
        child->m_unrecorded = before == layer->m_recordedInserts;
    } else if (tool) {
        tool->record(std::make_unique<KTreeEdit>(Edit::Inserted, this, child, -1, index));
    }
    putIn(index, child);
}

/// The insertion itself, also in replays.
void AbstractModel::putIn(int index, AbstractModel *child)
{
    if (child->m_parent)
        child->m_parent->takeOut(child);
    index = qBound(0, index, getChildCount());
    AbstractLayer *layer = getLayer();
    if (layer)
        layer->onLayerBeforeAddModel(this, child, index);
    // The hook may have removed children, so the index is limited again before it is used as an
    // iterator offset.
    index = qMin(index, getChildCount());
    child->incRef();
    child->m_parent = this;
    child->m_indexHint = index;
    m_children.insert(m_children.begin() + index, child);
    countChange();
    if (layer) {
        layer->m_subLayersKnown = false;
        layer->onLayerAfterAddModel(this, child, index);
    }
}

void AbstractModel::removeChild(AbstractModel *child)
{
    if (child && child->m_parent == this)
        takeOut(child);
}

/// The removal itself, also in replays. Writes its record between the hooks: what they change belongs before it.
void AbstractModel::takeOut(AbstractModel *child)
{
    if (child->m_parent != this)
        return;
    const ObjectRef<AbstractModel> hold(child);
    AbstractLayer *layer = getLayer();
    if (layer)
        layer->onLayerBeforeRemoveModel(this, child, child->getIndex());
    if (child->m_parent != this)
        return;
    // The hook may have taken the child out itself or shifted its siblings, hence the second check
    // of the parent and the index read afresh.
    const int index = child->getIndex();
    if (KTransactionTool *tool = recorderOfChange()) {
        AbstractRootModel *root = recordingRoot();
        if (!child->m_unrecorded) {
            tool->record(std::make_unique<KTreeEdit>(Edit::Removed, this, child, index, -1));
            if (layer && !isFree())
                root->directory().addEdit(layer, Edit::Removed, child);
        }
        // Set also for a child without a removal record, so that later changes to it in this
        // transaction still find the history.
        child->m_former.reset(new FormerPlace { root->m_life, tool->outermostLevel() });
    }
    child->m_pendingHints = 0;
    m_children.erase(m_children.begin() + index);
    countChange();
    child->m_parent = nullptr;
    if (layer)
        layer->m_subLayersKnown = false;
    tellVisualsOfRemoval(child, index);
    child->destroyAllViewData();
    if (layer)
        layer->onLayerAfterRemoveModel(child);
    // Gives back the reference that putIn took; the local hold keeps the child alive until the
    // function returns.
    child->decRef();
}

void AbstractModel::moveChild(int from, int to)
{
    AbstractModel *child = getChild(from);
    to = qBound(0, to, getChildCount() - 1);
    if (!child || from == to)
        return;
    if (KTransactionTool *tool = recorderOfChange()) {
        tool->record(std::make_unique<KTreeEdit>(Edit::Moved, this, child, from, to));
        AbstractLayer *layer = getLayer();
        if (layer && !isFree())
            getRoot()->directory().addEdit(layer, Edit::Moved, child);
    }
    shift(child, to);
}

void AbstractModel::shift(AbstractModel *child, int to)
{
    if (child->m_parent != this)
        return;
    const int from = child->getIndex();
    to = qBound(0, to, getChildCount() - 1);
    m_children.erase(m_children.begin() + from);
    // The target counts in the shortened list: moving A from 0 to 2 in A B C D gives B C A D.
    m_children.insert(m_children.begin() + to, child);
    child->m_indexHint = to;
    countChange();
    if (AbstractLayer *layer = getLayer())
        layer->m_subLayersKnown = false;
    tellVisualsOfMove(child, from, to);
}

void AbstractModel::move(int index)
{
    if (m_parent)
        m_parent->moveChild(getIndex(), index);
}

void AbstractModel::countChange()
{
    if (AbstractRootModel *root = getRoot())
        ++root->m_changeNumber;
}

void AbstractModel::notifyModelChanging(unsigned hint)
{
    AbstractRootModel *root = getRoot();
    AbstractLayer *layer = getLayer();
    if (root && layer && root->enableModelNotify(this, hint))
        layer->onLayerBeforeModelChange(this, hint);
}

void AbstractModel::notifyModelChanged(unsigned hint)
{
    // Cleared and counted even if the notification is then suppressed, so pendingChanges no longer
    // reports these bits.
    m_pendingHints &= ~hint;
    countChange();
    AbstractRootModel *root = getRoot();
    AbstractLayer *layer = getLayer();
    if (!root || !layer || !root->enableModelNotify(this, hint))
        return;
    if (recorder())
        root->directory().addChange(this, hint);
    layer->onLayerAfterModelChanged(this, hint);
}

/// Remembers a recorded change until it is announced, at the latest when the transaction ends.
void AbstractModel::addPendingHints(unsigned hint)
{
    if ((m_pendingHints & hint) == hint)
        return;
    if (AbstractRootModel *root = getRoot()) {
        // The entry is needed because pendingChanges looks only at models listed in the directory.
        // A model without a root keeps no pending bits.
        root->directory().addChange(this, hint);
        m_pendingHints |= hint;
    }
}

/// Exchanges a model's record with the one it had.
class AbstractAtomModel::DataSwap final : public KChangeRecord {
public:
    DataSwap(AbstractAtomModel *model, int index, const ZavAtomPtr &old, uint32_t level)
        : m_model(model)
        , m_index(index)
        , m_level(level)
        , m_old(old)
    {
    }
    // A swap is its own inverse: after undo m_old holds the newer data, ready for redo.
    void undo() override { std::swap(m_model->getAtom(m_index), m_old); }
    void redo() override { undo(); }
    bool changesNothing() const override
    {
        const ZavAtomPtr &now = m_model->getAtom(m_index);
        return now.get() == m_old.get() || (now && m_old && now->isEqual(m_old.get()) && now->rawParts() == m_old->rawParts());
    }

    bool joinLevel(uint32_t outer) override
    {
        // Restamps the current data, so that further writes at the outer level find it logged.
        // Example: level 1 stores A and works on copy B, level 2 stores B and works on copy C.
        // When 2 joins 1, C is stamped 1, and the result is false because B already bears 1: the
        // first record holds A, which is all that undoing level 1 needs.
        const ZavAtomPtr &now = m_model->getAtom(m_index);
        if (now && now->m_loggedIn == m_level)
            now->m_loggedIn = outer;
        m_level = outer;
        return !m_old || m_old->m_loggedIn != outer;
    }

private:
    ObjectRef<AbstractAtomModel> m_model;
    int m_index;
    uint32_t m_level;
    ZavAtomPtr m_old;
};

void AbstractAtomModel::logPropertyChange(int index, ZavAtomData *, unsigned hint)
{
    ZavAtomPtr &atom = getAtom(index);
    KTransactionTool *tool = recorderOfChange();
    const uint32_t level = tool ? tool->level() : 0;
    // Another write at the same level adds no record, since the copy bears that level's number.
    // Without a tool nothing is recorded either, but shared data is still copied below, so its
    // other holders don't see the write.
    const bool isLogged = !tool || (atom && atom->m_loggedIn == level);
    if (!isLogged)
        tool->record(std::make_unique<DataSwap>(this, index, atom, level));
    // The record above holds the old data, so this makes a copy whenever there is one.
    if (atom && atom->shareCount() > 1) {
        atom = ZavAtomPtr(atom->clone());
        atom->m_loggedIn = level;
    }
    if (tool)
        addPendingHints(hint);
}
