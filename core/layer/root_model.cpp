/*
 * Follows the transactions of a document and tells its models and layers what came of them.
 * Changes gather in one directory, which setTransactionState() drops, announces or reads as the
 * state moves on. A commit announces pending changes before and after the layers do their closing
 * work; an undo, redo or rollback is remembered in m_replay and told to layers and models once the
 * committed state arrives. Recording locks are passed on to the history tool and counted here.
 */
#include "core/layer/root_model.h"

#include "core/layer/layer_directory.h"
#include "core/layer/selection.h"
#include "core/store/data_layer.h"
#include "core/store/transaction_tool.h"

#include <QtGlobal>
#include <algorithm>

using zbase::KComObject;

AbstractRootModel::AbstractRootModel()
    : AbstractLayer(static_cast<AbstractModel *>(this))
    , m_life(std::make_shared<AbstractRootModel *>(this))
{
}

AbstractRootModel::~AbstractRootModel()
{
    // Expires first, so that whoever watches m_life already finds the root gone while the
    // directory is let go.
    m_life.reset();
    dropDirectory();
}

int AbstractRootModel::allotSelDescriptor()
{
    // Never given out twice: nodes in the history may still hold the selection of an old one.
    return ++m_lastSelDescriptor;
}

void AbstractRootModel::removeSId(int selDescriptor)
{
    removeSelection(selDescriptor);
}

KTransactionTool *AbstractRootModel::transactionTool()
{
    AbstractGlobalData *data = getGlobalData();
    IKDataLayer *layer = data ? data->getDataLayer() : nullptr;
    return layer ? layer->transactionTool() : nullptr;
}

bool AbstractRootModel::duringTransactionGenerativeProcess()
{
    return m_state == TransactionCommitting;
}

void AbstractRootModel::lockTransaction()
{
    AbstractLayer::lockTransaction();
    if (KTransactionTool *tool = transactionTool()) {
        tool->lockRecording();
        // Counts only the locks that reached a tool. If the tool appears between a lock and its
        // unlock, the count is 0 and the tool is not unlocked without having been locked.
        ++m_toolLocks;
    }
}

void AbstractRootModel::unlockTransaction()
{
    AbstractLayer::unlockTransaction();
    KTransactionTool *tool = transactionTool();
    if (tool && m_toolLocks) {
        tool->unlockRecording();
        --m_toolLocks;
    }
}

KLayerDirectory &AbstractRootModel::directory()
{
    const KTransactionTool *tool = transactionTool();
    const uint32_t transaction = tool ? tool->outermostLevel() : 0;
    // A directory belongs to one outermost transaction, and a different number means that it is
    // left over. During a replay it stays whatever its number, because it holds the changes that
    // finishReplay() tells.
    if (m_directory && m_directory->transaction() != transaction && !m_replay)
        dropDirectory();
    if (!m_directory)
        m_directory = KComObject<KLayerDirectory>::create(this, transaction);
    return *m_directory;
}

void AbstractRootModel::dropDirectory()
{
    if (KLayerDirectory *old = std::exchange(m_directory, nullptr)) {
        old->forgetPending();
        old->Release();
    }
}

/// The step that is being replayed tells what it had changed. A step that others were merged into tells it several times.
void AbstractRootModel::setReplayed(KLayerDirectory *directory)
{
    constexpr uint32_t Joined = 0; // no transaction's own
    if (!m_directory) {
        directory->AddRef();
        m_directory = directory;
        return;
    }
    if (m_directory->transaction() != Joined) {
        // The directory held so far may be the replayed step's own, so it is not added to; a joint
        // one takes the changes of both. With three steps, the first is only referenced, the
        // second makes the joint directory, and the third is added to that.
        auto *all = KComObject<KLayerDirectory>::create(this, Joined);
        all->unite(*m_directory);
        m_directory->Release();
        m_directory = all;
    }
    m_directory->unite(*directory);
}

IKTransCommand *AbstractRootModel::currentTransaction()
{
    if (!m_directory || m_directory->isEmpty())
        return nullptr;
    // This reference is the caller's, so the directory lives on when dropDirectory() gives up the
    // one held here.
    m_directory->AddRef();
    return m_directory;
}

void AbstractRootModel::setTransactionState(int state)
{
    switch (state) {
    case TransactionOpened:
        dropDirectory();
        break;
    case TransactionCommitting:
        // Set before the announcements, so that duringTransactionGenerativeProcess() is already
        // true for those who hear them.
        m_state = state;
        announcePending();
        runAfterTransaction(TransactionCommitting);
        // The layers may have changed models in their closing work, which is still to be
        // announced.
        announcePending();
        break;
    case TransactionUndoing:
    case TransactionRedoing:
        dropDirectory();
        m_replay = state;
        break;
    case TransactionRollingBack:
        // Unlike undo and redo, a rollback keeps the directory: what the transaction had changed
        // is what must be told afterwards.
        m_replay = state;
        break;
    case TransactionCommitted:
        if (m_replay)
            finishReplay();
        else
            dropDirectory();
        break;
    }
    m_state = state;
}

/// Announces what was changed and recorded but not announced. Listeners may change more, which is announced in turn.
void AbstractRootModel::announcePending()
{
    for (int round = 0; m_directory; ++round) {
        const auto pending = m_directory->pendingChanges();
        if (pending.empty())
            return;
        // Rounds 0 to 9 announce; if something is still pending after these ten, the loop ends
        // with a warning, as two models that keep answering each other would never let it end.
        if (round == 10) {
            qWarning("Models go on changing each other at the end of a transaction");
            return;
        }
        for (const auto &change : pending) {
            // An override may keep the notice to itself; it counts as given.
            change.model->m_pendingHints &= ~change.hints;
            change.model->notifyModelChanged(change.hints);
        }
    }
}

void AbstractRootModel::runAfterTransaction(ZavTransactionType type)
{
    // Gathered before the first one is called, since the work of a layer may change the directory.
    // The root is left out here and comes last, after the layers below it.
    std::vector<ObjectRef<AbstractModel>> below;
    if (m_directory) {
        for (AbstractLayer *layer : m_directory->layersFromBelow()) {
            if (layer != this)
                below.emplace_back(layer->getModel());
        }
    }
    for (const auto &model : below) {
        if (!model->isFree())
            model->ownLayer()->doAfterTransaction(type);
    }
    doAfterTransaction(type);
}

void AbstractRootModel::finishReplay()
{
    const auto type = static_cast<ZavTransactionType>(m_replay);
    runAfterTransaction(type);
    if (m_directory) {
        for (const auto &change : m_directory->changes()) {
            if (!change.model->isFree())
                change.model->notifyModelChanged(change.hints);
        }
    }
    // Cleared only now, so that isTransactionExecuting() is true while layers and models hear of
    // the replay, and directory() does not exchange the directory meanwhile.
    m_replay = 0;
    // After an inner rollback the outer transaction goes on, and so does its directory.
    const KTransactionTool *tool = transactionTool();
    // After undo and redo the directory goes in any case; after a rollback only when no
    // transaction is open any more.
    if (type != TransactionRollingBack || !tool || !tool->outermostLevel())
        dropDirectory();
}

