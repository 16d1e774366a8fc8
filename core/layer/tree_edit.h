#pragma once
// Undo records of the model tree.
#include "core/layer/layer.h"
#include "core/layer/model.h"
#include "core/store/transaction_tool.h"

/// A node that came, went or moved. Replays find it by its pointer; the recorded index only says where it belongs, since
/// siblings that nobody recorded may have shifted it.
class KTreeEdit final : public KChangeRecord {
public:
    using Kind = AbstractLayerTransaction::SubTransaction::Kind;

    KTreeEdit(Kind kind, AbstractModel *parent, AbstractModel *child, int from, int to);
    void undo() override;
    void redo() override;

    /// The node finds its document, page and neighbours as if it stood below that place, but is nobody's child. Null ends
    /// it, before the place goes.
    static void lend(AbstractModel *node, AbstractModel *place) { node->m_parent = place; }

private:
    void replay(bool back);

    Kind m_kind;
    AbstractModel *m_parent;
    ObjectRef<AbstractModel> m_parentHolder; ///< none for the root, which owns the history
    ObjectRef<AbstractModel> m_child;
    int m_from, m_to;
};
