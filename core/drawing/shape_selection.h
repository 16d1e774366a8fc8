#pragma once
#include "core/drawing/shape.h"
#include "core/layer/selection.h"

#include <vector>

namespace drawing {

/// The selected shapes of one tree, in the order in which they were selected. A selected group excludes its members and
/// the other way round. Text or a table inside one shape may be the active sub-layer; that shape is selected then.
class ShapeTreeSelection : public AbstractSelectionImplBase {
public:
    explicit ShapeTreeSelection(int selectionId)
        : m_id(selectionId)
    {
    }

    int getSelectedShapeCount() const { return int(m_shapes.size()); }
    /// Null out of range.
    AbstractShape *getSelectedShape(int index) const;
    /// A new range with the selected shapes, with one reference for the caller.
    HRESULT getShapeSelection(IKShapeRange **out) const;

    int getSelectModelCount() override { return getSelectedShapeCount(); }
    AbstractModel *getSelectModel(int index) override { return getSelectedShape(index); }
    AbstractLayer *getActiveSubLayer() override { return m_active; }
    AbstractLayer *getLayer() override { return m_layer; }
    void initLayer(AbstractLayer *layer) override { m_layer = layer; }
    int getSelectionId() override { return m_id; }
    bool needToRecordInTransaction() override { return true; }
    IMVCSelectionData *createSeletionDataCopy() override;
    void clearSelectionContent() override;
    bool hasSelectionContentInnerLayer() override { return !m_shapes.empty() || m_active; }

    void _selectModelInLeafActiveLayer(AbstractModel *model, int option) override;
    bool _isModelSelectedSelf(AbstractModel *model) override;
    bool _isSubLayerSelectedSelf(AbstractLayer *layer) override { return layer && layer == m_active; }
    void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) override;
    void _deselectModelSelf(AbstractModel *model) override;
    void _clearSubLayerSelf(AbstractLayer *layer) override;

private:
    int m_id;
    AbstractLayer *m_layer = nullptr;
    AbstractLayer *m_active = nullptr;
    std::vector<AbstractShape *> m_shapes; // the layer tells when one goes
};

}
