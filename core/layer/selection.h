#pragma once

class AbstractLayer;
class AbstractModel;

/// A selection as it was, kept to be restored.
class IMVCSelectionData {
public:
    virtual ~IMVCSelectionData() = default;
    /// Makes the selection of that id show this snapshot again.
    virtual void restoreSelection(int selectionId) = 0;
    virtual IMVCSelectionData *clone() const = 0;
};

enum SelectionOption : int { ReplaceSelection = 0, AddToSelection = 1 };

enum SelectionEvent : int {
    SublayerLeft = 0, ///< it was the active sub-layer
    SelectionJoined = 2,
    SelectionLeft = 3,
};

/// What is selected in one layer, for one window. The selections of a window form a chain from the document down to the
/// innermost layer in use: a layer selects models of its own, or has an active sub-layer whose selection goes on.
///
/// Operations without an underscore are called from outside and keep the chain consistent; those with one change this
/// selection alone, and are what a kind of layer implements.
class AbstractSelection {
public:
    /// Selects a model of this layer. The layer's own model stands for the layer as a whole: it becomes the active one of
    /// the layer above, with nothing selected inside.
    virtual void selectModel(AbstractModel *model, int option) = 0;
    virtual void deselectModel(AbstractModel *model) = 0;
    virtual bool isSelected(AbstractModel *model) = 0;
    virtual int getSelectModelCount() = 0;
    virtual AbstractModel *getSelectModel(int index) = 0;
    /// Deletes the selection; its layer calls it.
    virtual void destroy() = 0;
    virtual AbstractLayer *getActiveSubLayer() = 0;
    virtual AbstractLayer *getLayer() = 0;
    virtual void initLayer(AbstractLayer *layer) = 0;
    virtual int getSelectionId() = 0;
    /// This selection is worth restoring after an undo.
    virtual bool needToRecordInTransaction() = 0;
    /// Every layer above has the next one of the chain as its active sub-layer.
    virtual bool isActive() = 0;
    /// The caller owns the snapshot. (The spelling is the one that everybody uses.)
    virtual IMVCSelectionData *createSeletionDataCopy() = 0;
    virtual void clearSelection() = 0;

    virtual void onAfterLayerAddModel(AbstractModel *model) = 0;
    virtual void onBeforeLayerRemoveModel(AbstractModel *model) = 0;
    virtual void onAfterLayerAddSubLayer(AbstractLayer *layer) = 0;
    virtual void onBeforeLayerRemoveSubLayer(AbstractLayer *layer) = 0;
    virtual void onSelectionChanged() = 0;

    /// Empties this selection; the layer stays where it is in the chain.
    virtual void clearSelectionContent() = 0;
    /// A model somewhere below the sub-layer is about to be selected; false forbids it.
    virtual bool doSomethingForSubLayerSeletModel(AbstractLayer *layer, int option) = 0;
    /// inside: something in the layer is selected, rather than the layer as a whole
    virtual void selectSubLayer(AbstractLayer *layer, int option, bool inside) = 0;
    virtual bool isSubLayerSelected(AbstractLayer *layer) = 0;
    virtual void clearSublayerSelection(AbstractLayer *layer) = 0;
    virtual bool hasSelectionContentInnerLayer() = 0;

    virtual void _selectModelInLeafActiveLayer(AbstractModel *model, int option) = 0;
    virtual bool _isModelSelectedSelf(AbstractModel *model) = 0;
    virtual bool _isSubLayerSelectedSelf(AbstractLayer *layer) = 0;
    virtual void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) = 0;
    virtual void _deselectModelSelf(AbstractModel *model) = 0;
    virtual void _clearSubLayerSelf(AbstractLayer *layer) = 0;

protected:
    virtual ~AbstractSelection() = default;
};

/// The part of a selection that keeps the chain consistent. A kind of layer adds what it selects.
class AbstractSelectionImplBase : public AbstractSelection {
public:
    void selectModel(AbstractModel *model, int option) override;
    void deselectModel(AbstractModel *model) override;
    bool isSelected(AbstractModel *model) override;
    void destroy() override { delete this; }
    bool needToRecordInTransaction() override;
    bool isActive() override;
    void clearSelection() override;

    void onAfterLayerAddModel(AbstractModel *model) override;
    void onBeforeLayerRemoveModel(AbstractModel *model) override;
    void onAfterLayerAddSubLayer(AbstractLayer *layer) override;
    void onBeforeLayerRemoveSubLayer(AbstractLayer *layer) override;
    void onSelectionChanged() override;

    bool doSomethingForSubLayerSeletModel(AbstractLayer *layer, int option) override;
    void selectSubLayer(AbstractLayer *layer, int option, bool inside) override;
    bool isSubLayerSelected(AbstractLayer *layer) override;
    void clearSublayerSelection(AbstractLayer *layer) override;

    bool _isSubLayerSelectedSelf(AbstractLayer *layer) override;
    /// Overrides run it first: it makes this layer the active one of the layer above.
    void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) override;
    void _clearSubLayerSelf(AbstractLayer *layer) override;

    /// Tells the layer's controls in this window, and this selection, that something joined or left.
    void fireSelectionEvent(AbstractLayer *layer, int event, AbstractModel *model = nullptr);

protected:
    /// The selection with this id of the layer above; null at the top.
    AbstractSelection *selectionAbove();
};

/// The selection of a layer that selects no models itself and has at most one active sub-layer.
class DefaultSingleSubLayerSelection : public AbstractSelectionImplBase {
public:
    explicit DefaultSingleSubLayerSelection(int selectionId)
        : m_id(selectionId)
    {
    }

    int getSelectModelCount() override { return 0; }
    AbstractModel *getSelectModel(int) override { return nullptr; }
    AbstractLayer *getActiveSubLayer() override { return m_active; }
    AbstractLayer *getLayer() override { return m_layer; }
    void initLayer(AbstractLayer *layer) override { m_layer = layer; }
    int getSelectionId() override { return m_id; }
    IMVCSelectionData *createSeletionDataCopy() override;
    void clearSelectionContent() override;
    bool hasSelectionContentInnerLayer() override { return m_active; }

    void _selectModelInLeafActiveLayer(AbstractModel *, int) override { }
    bool _isModelSelectedSelf(AbstractModel *) override { return false; }
    bool _isSubLayerSelectedSelf(AbstractLayer *layer) override { return layer && layer == m_active; }
    void _selectSubLayerSelf(AbstractLayer *layer, int option, bool inside) override;
    void _deselectModelSelf(AbstractModel *) override { }
    void _clearSubLayerSelf(AbstractLayer *layer) override;

private:
    int m_id;
    AbstractLayer *m_layer = nullptr;
    AbstractLayer *m_active = nullptr;
};
