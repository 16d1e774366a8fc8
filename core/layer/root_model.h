#pragma once
#include "core/layer/context.h"
#include "core/layer/layer.h"
#include "core/layer/model.h"

class KLayerDirectory;

/// The top of a document's tree: hands out views and selections, and follows the transactions.
class AbstractRootModel : public AbstractModel, public AbstractLayer {
public:
    /// A new selection id ("SId"): one for each document window or picture generator.
    int allotSelDescriptor();
    /// A new view with a visual descriptor of its own. The caller owns it, until a root control is made for it.
    AbstractContext *allotContext(int selDescriptor, int layoutType);
    /// Forgets the id, and deletes its selection in every layer. Call destroyDataOfView first.
    void removeSId(int selDescriptor);
    /// A view for work that nobody sees.
    virtual AbstractContext *createImgGenDocEnv() { return nullptr; }

    /// The undo history of the document; null without one.
    KTransactionTool *transactionTool();

    bool isTransactionExecuting() override { return m_replay != 0; }
    bool duringTransactionGenerativeProcess() override;
    void lockTransaction() override;
    void unlockTransaction() override;
    void setTransactionState(int state) override;
    void setTransactionValue(int depth) override { m_depth = depth; }
    IKTransCommand *currentTransaction() override;

    /// Another one whenever a model of the document has changed, came, went or moved, also by undo. For caches.
    uint32_t changeNumber() const { return m_changeNumber; }

    /// Something else is selected in that layer and window.
    virtual void onSelectionBelowChanged(AbstractLayer *layer, int selectionId) { }

protected:
    AbstractRootModel();
    ~AbstractRootModel() override;

    AbstractRootModel *asRootModel() override { return this; }

    std::shared_ptr<AbstractGlobalData> m_globalData;

private:
    friend class AbstractLayer;
    friend class AbstractModel;
    friend class KLayerDirectory;
    friend class KRootContext;
    friend class AbstractSelectionImplBase;

    KLayerDirectory &directory();
    void dropDirectory();
    void setReplayed(KLayerDirectory *directory);
    void announcePending();
    void finishReplay();
    void runAfterTransaction(ZavTransactionType type);

    std::vector<AbstractContext *> m_contexts; ///< by visual descriptor; null where one is free
    std::shared_ptr<AbstractRootModel *> m_life; ///< expires with the root
    KLayerDirectory *m_directory = nullptr; ///< one reference
    int m_state = TransactionCommitted;
    int m_replay = 0; ///< the kind of replay that runs
    int m_depth = 0;
    int m_toolLocks = 0;
    uint32_t m_changeNumber = 0;
    int m_lastSelDescriptor = 0;
};
