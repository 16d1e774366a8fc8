/*
 * Gathers what one transaction did to the model tree, sorted by layer: edits of the tree, and
 * changed models with their hint bits. Recording calls and unite go through of, which creates a
 * layer's entry together with those of the layers around it. The queries walk these entries in the
 * order they were made, except layersFromBelow, which sorts by depth. As an undo command the
 * directory makes itself current in the root, on undo and redo alike.
 */
#include "core/layer/layer_directory.h"

#include "core/layer/root_model.h"

KLayerTransaction::KLayerTransaction(AbstractLayer *layer)
    : m_layer(layer)
{
    hold(layer->getModel());
}

void KLayerTransaction::hold(AbstractModel *model)
{
    if (model != model->getRoot()) // the root owns the history
        m_held.emplace_back(model);
}

void KLayerTransaction::addEdit(SubTransaction::Kind kind, AbstractModel *model)
{
    m_edits.push_back({ kind, model });
    hold(model);
}

void KLayerTransaction::addChange(AbstractModel *model, unsigned hint)
{
    // The first change enters the model in m_modified, later ones only widen its bits: hints 1 and
    // then 4 leave one entry with 5.
    auto known = m_hints.find(model);
    if (known != m_hints.end()) {
        *known |= hint;
        return;
    }
    m_hints.insert(model, hint);
    m_modified.push_back(model);
    hold(model);
}

KLayerDirectory::KLayerDirectory(AbstractRootModel *root, uint32_t transaction)
    : m_root(root->m_life)
    , m_transaction(transaction)
{
}

HRESULT KLayerDirectory::makeCurrent()
{
    // The root is held weakly, so a step that outlives its document does nothing here and still
    // succeeds.
    if (const auto root = m_root.lock())
        (*root)->setReplayed(this);
    return S_OK;
}

KLayerTransaction *KLayerDirectory::find(const AbstractLayer *layer) const
{
    return m_byLayer.value(layer);
}

KLayerTransaction &KLayerDirectory::of(AbstractLayer *layer)
{
    if (KLayerTransaction *known = find(layer))
        return *known;
    auto *fresh = new KLayerTransaction(layer);
    // m_all may grow during the call for the layer above, but its unique_ptrs keep the entries at
    // fixed addresses, so the raw pointers in m_byLayer and m_below stay valid.
    m_all.emplace_back(fresh);
    m_byLayer.insert(layer, fresh);
    // Layers above learn of what happens below them.
    if (AbstractLayer *above = layer->getSupLayer())
        of(above).addBelow(fresh);
    return *fresh;
}

void KLayerDirectory::addEdit(AbstractLayer *layer, AbstractLayerTransaction::SubTransaction::Kind kind,
    AbstractModel *model)
{
    of(layer).addEdit(kind, model);
}

void KLayerDirectory::addChange(AbstractModel *model, unsigned hint)
{
    if (AbstractLayer *layer = model->getLayer())
        of(layer).addChange(model, hint);
}

void KLayerDirectory::unite(const KLayerDirectory &other)
{
    for (const auto &transaction : other.m_all) {
        KLayerTransaction &mine = of(transaction->getLayer());
        for (int i = 0; i < transaction->getSubTransactionCount(); ++i) {
            const auto *edit = transaction->getSubTransaction(i);
            mine.addEdit(edit->kind, edit->model);
        }
        for (AbstractModel *model : transaction->getModifyModels())
            mine.addChange(model, transaction->hintsOf(model));
    }
}

std::vector<AbstractLayer *> KLayerDirectory::layersFromBelow() const
{
    // A layer is entered before those above it only when it was the first of its branch, so depth decides.
    std::vector<std::pair<int, AbstractLayer *>> byDepth;
    for (const auto &transaction : m_all) {
        int depth = 0;
        // The layer itself counts too: in a chain of three the outermost gets -1 and the innermost
        // -3, so ascending order puts the deepest first.
        for (AbstractLayer *layer = transaction->getLayer(); layer; layer = layer->getSupLayer())
            --depth;
        byDepth.emplace_back(depth, transaction->getLayer());
    }
    std::stable_sort(byDepth.begin(), byDepth.end(), [](const auto &a, const auto &b) { return a.first < b.first; });
    std::vector<AbstractLayer *> layers;
    for (const auto &entry : byDepth)
        layers.push_back(entry.second);
    return layers;
}

std::vector<KLayerDirectory::Change> KLayerDirectory::changes() const
{
    std::vector<Change> all;
    for (const auto &transaction : m_all) {
        for (AbstractModel *model : transaction->getModifyModels())
            all.push_back({ model, transaction->hintsOf(model) });
    }
    return all;
}

std::vector<KLayerDirectory::Change> KLayerDirectory::pendingChanges() const
{
    std::vector<Change> pending;
    for (const auto &transaction : m_all) {
        for (AbstractModel *model : transaction->getModifyModels()) {
            // Reads the bits still open in the model, not the sum kept in the entry, which also
            // has those already announced.
            if (model->m_pendingHints)
                pending.push_back({ model, model->m_pendingHints });
        }
    }
    return pending;
}

void KLayerDirectory::forgetPending()
{
    for (const auto &transaction : m_all) {
        for (AbstractModel *model : transaction->getModifyModels())
            model->m_pendingHints = 0;
    }
}
