#pragma once
#include "core/layer/layer_types.h"
#include "core/store/transaction.h"

#include <memory>
#include <vector>

class AbstractContext;
class AbstractGlobalData;
class AbstractLayer;
class AbstractLayerControl;
class AbstractModel;
class AbstractRootModel;
class AbstractSelection;
struct IKTransCommand;

/// What happened to the models of one layer in a transaction. Of the open transaction while one is open, of the step
/// that is replayed during undo and redo.
class AbstractLayerTransaction {
public:
    /// An edit of the model tree.
    struct SubTransaction {
        enum Kind { Inserted, Removed, Moved } kind;
        AbstractModel *model;

        AbstractModel *getModel() const { return model; }
    };

    virtual AbstractLayer *getLayer() const = 0;
    virtual int getSubTransactionCount() const = 0;
    virtual const SubTransaction *getSubTransaction(int index) const = 0;
    /// Every model whose data changed, once.
    virtual const std::vector<AbstractModel *> &getModifyModels() const = 0;
    /// All that changed about the model in this transaction.
    virtual unsigned hintsOf(const AbstractModel *model) const = 0;
    /// The transactions of the layers directly below that took part.
    virtual const std::vector<AbstractLayerTransaction *> &getSubLayerTransactions() const = 0;

protected:
    ~AbstractLayerTransaction() = default;
};

/// The side of a layer that takes part in transactions.
class ILayerTransactionService {
public:
    /// Changes are being recorded: a transaction is open, no replay runs, and nobody locked this layer or one above.
    /// Ask it before you append a command.
    virtual bool transactionEnabled() = 0;
    /// A rollback, an undo or a redo runs. Code that writes in answer to a change keeps still meanwhile.
    virtual bool isTransactionExecuting() = 0;
    /// Derived changes are being made at the end of a transaction.
    virtual bool duringTransactionGenerativeProcess() = 0;
    /// Changes of this layer and those below are not recorded while it is locked; nests.
    virtual void lockTransaction() = 0;
    virtual void unlockTransaction() = 0;
    /// Null when the layer took no part.
    virtual AbstractLayerTransaction *getTrans() = 0;
    /// Runs once after each transaction (type 1) or replay (2, 3, 4) on every layer that took part, children first.
    virtual void doAfterTransaction(ZavTransactionType type) = 0;
    virtual void onSelfAfterTransaction(ZavTransactionType type) = 0;

    // Of the document layer, told by whoever owns the undo history (see passTransaction).
    virtual void setTransactionState(int state) = 0;
    virtual void setTransactionValue(int depth) = 0;
    /// The record of what the transaction changed, with a reference for the caller; null when nothing did.
    virtual IKTransCommand *currentTransaction() = 0;

protected:
    ~ILayerTransactionService() = default;
};

/// A part of the document that is edited, selected and shown as a unit: the document, a slide, a shape tree, a table, a
/// text. It is the second half of a model class, and finds the layers above and below through the models.
class AbstractLayer : public ILayerTransactionService {
public:
    AbstractLayer(const AbstractLayer &) = delete;
    AbstractLayer &operator=(const AbstractLayer &) = delete;

    /// One of LayerType.
    virtual int getLayerType() const = 0;

    AbstractModel *getModel() const { return m_model; }
    AbstractLayer *getSupLayer() const;
    int getSubLayerCount() const;
    AbstractLayer *getSubLayer(int index) const;
    /// The layers directly below, in the order of the model tree.
    const std::vector<AbstractLayer *> &subLayers() const;
    /// Null when detached.
    AbstractRootModel *getRootModel() const;

    /// The view that the user works in; the document knows it.
    virtual AbstractContext *getActiveContext();
    /// The view that scripts work in.
    virtual AbstractContext *getApiContext();
    /// Null while detached. A text frame takes the store for its text from here: insert a shape first, then give it text.
    virtual AbstractGlobalData *getGlobalData();

    /// The control of this layer in that view, made on first use; null when the view has none.
    AbstractLayerControl *getLayerControl(AbstractContext *context);
    AbstractLayerControl *getLayerControlNoCreate(int visualDescriptor) const;
    struct ViewControl {
        int descriptor;
        AbstractLayerControl *control;
    };
    const std::vector<ViewControl> &controls() const { return m_controls; }
    /// The layer owns the control from then on.
    void addControl(AbstractContext *context, AbstractLayerControl *control);

    /// The selection of that window, made on first use and owned by the layer.
    AbstractSelection *getSelection(int selectionId);
    AbstractSelection *getSelectionNoCreate(int selectionId) const;
    const std::vector<AbstractSelection *> &selections() const { return m_selections; }
    /// A new selection; the caller owns it.
    virtual AbstractSelection *createSelection(int selectionId);

    bool transactionEnabled() override;
    bool isTransactionExecuting() override;
    bool duringTransactionGenerativeProcess() override;
    void lockTransaction() override;
    void unlockTransaction() override;
    AbstractLayerTransaction *getTrans() override;
    void doAfterTransaction(ZavTransactionType type) override;
    void onSelfAfterTransaction(ZavTransactionType) override { }
    void setTransactionState(int state) override;
    void setTransactionValue(int depth) override;
    IKTransCommand *currentTransaction() override;

    /// Asked of the root layer before a change is distributed; false drops it.
    virtual bool enableModelNotify(AbstractModel *, unsigned) { return true; }

    // Hooks on the layer of the parent. The defaults do the work that they describe, an override may leave them out.

    /// Writes the undo record of an insertion. Called only while changes are recorded.
    virtual void beforeInsertModelInTransaction(AbstractModel *parent, AbstractModel *model, int index);
    virtual void onLayerBeforeAddModel(AbstractModel *parent, AbstractModel *model, int index);
    /// Tells selections, controls and the parent's visuals.
    virtual void onLayerAfterAddModel(AbstractModel *parent, AbstractModel *model, int index);
    /// Makes selections forget the model, and tells the controls.
    virtual void onLayerBeforeRemoveModel(AbstractModel *parent, AbstractModel *model, int index);
    virtual void onLayerAfterRemoveModel(AbstractModel *model);
    virtual void onLayerBeforeModelChange(AbstractModel *model, unsigned hints);
    /// Tells controls and the model's visuals.
    virtual void onLayerAfterModelChanged(AbstractModel *model, unsigned hints);
    /// Something was selected or deselected. Tells the controls of that window.
    virtual void onSelectionChange(AbstractSelection *selection, int event, AbstractModel *model);

protected:
    explicit AbstractLayer(AbstractModel *model);
    ~AbstractLayer();

private:
    friend class AbstractModel;
    friend class AbstractRootModel;
    friend class KLayerDirectory;

    void destroyControl(int visualDescriptor);
    void removeSelection(int selectionId);

    AbstractModel *m_model;
    std::vector<ViewControl> m_controls;
    std::vector<AbstractSelection *> m_selections;
    mutable std::vector<AbstractLayer *> m_subLayers;
    mutable bool m_subLayersKnown = false;
    int m_locks = 0;
    int m_recordedInserts = 0; ///< how often the default hook wrote an undo record
};

/// The standard layer, mixed into the model class that it serves:
///     class SlideLayer : public AbstractModel, public DefaultLayer {
///         SlideLayer() : DefaultLayer(static_cast<AbstractModel *>(this)) { }
class DefaultLayer : public AbstractLayer {
protected:
    explicit DefaultLayer(AbstractModel *model)
        : AbstractLayer(model)
    {
    }
};

/// Hands a notice of the undo history to the document layer, and the layer's record of the transaction back to the
/// history. The owner of the history calls it from IKTransactionNotify::OnTransaction.
void passTransaction(ILayerTransactionService *document, IKTransactionTool *tool, int kind);
