#pragma once
#include "core/base/ptr.h"
#include "core/drawing/shape.h"
#include "core/layer/selection.h"

#include <vector>

namespace drawing {

/// The selected shapes of one tree, in the order in which they were selected. A group and its members exclude each
/// other. The text or table inside a shape can be the active sub-layer: then that shape alone is selected.
class ShapeTreeSelection : public AbstractSelectionImplBase {
public:
    explicit ShapeTreeSelection(int selectionId);

    int getSelectedShapeCount() const { return int(m_shapes.size()); }
    /// Null out of range.
    AbstractShape *getSelectedShape(int index) const;
    /// The selection as a live range. No reference; whoever keeps it longer finds it empty when the tree is gone.
    IKShapeSelection *getShapeSelection();

    int getSelectModelCount() override { return getSelectedShapeCount(); }
    AbstractModel *getSelectModel(int index) override { return getSelectedShape(index); }
    AbstractLayer *getActiveSubLayer() override { return m_active; }
    AbstractLayer *getLayer() override { return m_layer; }
    void initLayer(AbstractLayer *layer) override { m_layer = layer; }
    int getSelectionId() override { return m_id; }
    IMVCSelectionData *createSeletionDataCopy() override;
    void clearSelectionContent() override;
    bool hasSelectionContentInnerLayer() override { return !m_shapes.empty(); }
    void onBeforeLayerRemoveModel(AbstractModel *model) override;

    void _selectModelInLeafActiveLayer(AbstractModel *model, int option) override;
    bool _isModelSelectedSelf(AbstractModel *model) override;
    bool _isSubLayerSelectedSelf(AbstractLayer *layer) override { return layer && layer == m_active; }
    void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) override;
    void _deselectModelSelf(AbstractModel *model) override;
    void _clearSubLayerSelf(AbstractLayer *layer) override;

protected:
    ~ShapeTreeSelection() override;

private:
    class Face;

    void leaveActiveSubLayer();

    int m_id;
    AbstractLayer *m_layer = nullptr;
    AbstractLayer *m_active = nullptr;
    std::vector<AbstractShape *> m_shapes; // the layer tells when one goes
    zbase::tv_stdptr<Face> m_face;
};

}
