#pragma once
// What the open transaction, or the step that is replayed, changed in the model tree.
#include "core/base/com_object.h"
#include "core/layer/layer.h"
#include "core/layer/model.h"
#include "core/store/trans_command.h"

#include <QHash>

class KLayerTransaction final : public AbstractLayerTransaction {
public:
    explicit KLayerTransaction(AbstractLayer *layer);

    AbstractLayer *getLayer() const override { return m_layer; }
    int getSubTransactionCount() const override { return static_cast<int>(m_edits.size()); }
    const SubTransaction *getSubTransaction(int index) const override
    {
        return index >= 0 && index < getSubTransactionCount() ? &m_edits[static_cast<size_t>(index)] : nullptr;
    }
    const std::vector<AbstractModel *> &getModifyModels() const override { return m_modified; }
    unsigned hintsOf(const AbstractModel *model) const override { return m_hints.value(model); }
    const std::vector<AbstractLayerTransaction *> &getSubLayerTransactions() const override { return m_below; }

    void addEdit(SubTransaction::Kind kind, AbstractModel *model);
    void addChange(AbstractModel *model, unsigned hint);
    void addBelow(AbstractLayerTransaction *transaction) { m_below.push_back(transaction); }

private:
    void hold(AbstractModel *model);

    AbstractLayer *m_layer;
    std::vector<SubTransaction> m_edits;
    std::vector<AbstractModel *> m_modified;
    QHash<const AbstractModel *, unsigned> m_hints;
    std::vector<AbstractLayerTransaction *> m_below;
    std::vector<ObjectRef<AbstractModel>> m_held; ///< the history may be all that keeps them
};

/// The transactions of all layers. Goes into the undo step as a command that changes nothing, but makes the directory
/// known again while the step is replayed.
class KLayerDirectory : public IKTransCommand {
    Z_MAP_BEGIN(KLayerDirectory)
    Z_ITEM(IKTransCommand)
    Z_MAP_END
public:
    KLayerDirectory(AbstractRootModel *root, uint32_t transaction);
    virtual ~KLayerDirectory() = default;

    HRESULT Redo() override { return makeCurrent(); }
    HRESULT Undo() override { return makeCurrent(); }
    HRESULT GetType(int *out) override
    {
        *out = LayerTransactionCommand;
        return S_OK;
    }

    uint32_t transaction() const { return m_transaction; }
    bool isEmpty() const { return m_all.empty(); }
    KLayerTransaction *find(const AbstractLayer *layer) const;
    void addEdit(AbstractLayer *layer, AbstractLayerTransaction::SubTransaction::Kind kind, AbstractModel *model);
    void addChange(AbstractModel *model, unsigned hint);
    void unite(const KLayerDirectory &other);

    /// Children before their parents.
    std::vector<AbstractLayer *> layersFromBelow() const;
    struct Change {
        ObjectRef<AbstractModel> model;
        unsigned hints;
    };
    std::vector<Change> changes() const;
    /// Models whose last changes nobody announced yet.
    std::vector<Change> pendingChanges() const;
    void forgetPending();

private:
    HRESULT makeCurrent();
    KLayerTransaction &of(AbstractLayer *layer);

    std::weak_ptr<AbstractRootModel *> m_root;
    uint32_t m_transaction;
    QHash<const AbstractLayer *, KLayerTransaction *> m_byLayer;
    std::vector<std::unique_ptr<KLayerTransaction>> m_all;
};
