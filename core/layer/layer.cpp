/*
 * Questions about contexts, global data and generated changes climb from layer to layer until an
 * override or the root model answers, and end in null or false above the topmost layer. Selections
 * are made on the first request for an id and, like the controls, die with the layer. For undo, a
 * tree edit goes to two places: the recorder found through the models, and the root's directory,
 * where getTrans looks up what happened to this layer. passTransaction links the document layer to
 * the undo history.
 */
#include "core/layer/layer.h"

#include "core/layer/layer_directory.h"
#include "core/layer/root_model.h"
#include "core/layer/selection.h"
#include "core/layer/tree_edit.h"

#include <algorithm>

using Edit = AbstractLayerTransaction::SubTransaction;

AbstractLayer::AbstractLayer(AbstractModel *model)
    : m_model(model)
{
    // This writes into the model, so the model must be constructed first: name it before the layer
    // among the base classes.
    m_model->m_ownLayer = this;
}

AbstractLayer::~AbstractLayer()
{
    // Each pass relies on destroyControl to take the entry out of m_controls; the loop has no
    // other end.
    while (!m_controls.empty())
        destroyControl(m_controls.back().descriptor);
    // The list is emptied first, so that a selection which looks at its layer while it dies finds
    // none that is already destroyed.
    for (AbstractSelection *selection : std::exchange(m_selections, {}))
        selection->destroy();
    m_model->m_ownLayer = nullptr;
}

AbstractLayer *AbstractLayer::getSupLayer() const
{
    const AbstractModel *parent = m_model->getParent();
    return parent ? parent->getLayer() : nullptr;
}

static void collectLayers(const AbstractModel *model, std::vector<AbstractLayer *> &layers)
{
    for (const AbstractModel *child : model->children()) {
        // A branch ends at its first layer, because what lies deeper belongs to that one. Models
        // without a layer are passed through.
        if (AbstractLayer *layer = child->ownLayer())
            layers.push_back(layer);
        else
            collectLayers(child, layers);
    }
}

const std::vector<AbstractLayer *> &AbstractLayer::subLayers() const
{
    // The list stays until the flag is reset, so a change of the tree must reset it, or stale
    // pointers are handed out.
    if (!m_subLayersKnown) {
        m_subLayers.clear();
        collectLayers(m_model, m_subLayers);
        m_subLayersKnown = true;
    }
    return m_subLayers;
}

int AbstractLayer::getSubLayerCount() const
{
    return static_cast<int>(subLayers().size());
}

AbstractLayer *AbstractLayer::getSubLayer(int index) const
{
    // m_subLayers can be read directly only because getSubLayerCount has just brought it up to
    // date.
    return index >= 0 && index < getSubLayerCount() ? m_subLayers[static_cast<size_t>(index)] : nullptr;
}

AbstractRootModel *AbstractLayer::getRootModel() const
{
    return m_model->getRoot();
}

AbstractContext *AbstractLayer::getActiveContext()
{
    AbstractLayer *above = getSupLayer();
    return above ? above->getActiveContext() : nullptr;
}

AbstractContext *AbstractLayer::getApiContext()
{
    AbstractLayer *above = getSupLayer();
    return above ? above->getApiContext() : nullptr;
}

AbstractGlobalData *AbstractLayer::getGlobalData()
{
    if (auto *root = m_model->asRootModel())
        return root->m_globalData.get();
    AbstractLayer *above = getSupLayer();
    return above ? above->getGlobalData() : nullptr;
}

AbstractSelection *AbstractLayer::getSelectionNoCreate(int selectionId) const
{
    for (AbstractSelection *selection : m_selections) {
        if (selection->getSelectionId() == selectionId)
            return selection;
    }
    return nullptr;
}

AbstractSelection *AbstractLayer::getSelection(int selectionId)
{
    AbstractSelection *selection = getSelectionNoCreate(selectionId);
    // An override may return null; nothing is stored then, and the next call tries again. The
    // selection enters the list after initLayer, so a lookup from in there does not find it yet.
    if (!selection && (selection = createSelection(selectionId))) {
        selection->initLayer(this);
        m_selections.push_back(selection);
    }
    return selection;
}

AbstractSelection *AbstractLayer::createSelection(int selectionId)
{
    return new DefaultSingleSubLayerSelection(selectionId);
}

void AbstractLayer::removeSelection(int selectionId)
{
    if (AbstractSelection *selection = getSelectionNoCreate(selectionId)) {
        m_selections.erase(std::find(m_selections.begin(), m_selections.end(), selection));
        selection->destroy();
    }
    for (AbstractLayer *layer : subLayers())
        layer->removeSelection(selectionId);
}

bool AbstractLayer::transactionEnabled()
{
    return !m_model->isFree() && m_model->recorder();
}

bool AbstractLayer::isTransactionExecuting()
{
    AbstractRootModel *root = getRootModel();
    return root && root->isTransactionExecuting();
}

bool AbstractLayer::duringTransactionGenerativeProcess()
{
    AbstractLayer *above = getSupLayer();
    return above && above->duringTransactionGenerativeProcess();
}

void AbstractLayer::lockTransaction()
{
    ++m_locks;
}

void AbstractLayer::unlockTransaction()
{
    // Pairs with lockTransaction: after two locks, one unlock still leaves the layer locked.
    --m_locks;
}

AbstractLayerTransaction *AbstractLayer::getTrans()
{
    const AbstractRootModel *root = getRootModel();
    return root && root->m_directory ? root->m_directory->find(this) : nullptr;
}

void AbstractLayer::doAfterTransaction(ZavTransactionType type)
{
    onSelfAfterTransaction(type);
}

void AbstractLayer::setTransactionState(int)
{
}

void AbstractLayer::setTransactionValue(int)
{
}

IKTransCommand *AbstractLayer::currentTransaction()
{
    return nullptr;
}

void AbstractLayer::beforeInsertModelInTransaction(AbstractModel *parent, AbstractModel *model, int index)
{
    // A parent without a recorder falls back on that of the inserted model. With neither, no edit
    // is written or counted.
    KTransactionTool *tool = parent->recorder();
    if (!tool)
        tool = model->recorder();
    if (!tool)
        return;
    ++m_recordedInserts;
    tool->record(std::make_unique<KTreeEdit>(Edit::Inserted, parent, model, -1, index));
    if (AbstractRootModel *root = getRootModel())
        root->directory().addEdit(this, Edit::Inserted, model);
}

void passTransaction(ILayerTransactionService *document, IKTransactionTool *tool, int kind)
{
    if (!document || kind < TransactionOpened || kind > TransactionReplayed)
        return;
    // The document hears of a replay as of a commit. Its state is set before its record is fetched
    // below.
    document->setTransactionState(kind == TransactionReplayed ? TransactionCommitted : kind);
    if (kind != TransactionCommitting)
        return;
    // Takes over the reference that currentTransaction hands out, and releases it after the tool
    // has received the command.
    const auto changes = zbase::adoptPtr(document->currentTransaction());
    tool->appendCommand(changes.get(), 0);
}
