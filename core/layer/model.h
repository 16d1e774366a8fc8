#pragma once
#include "core/layer/object.h"
#include "core/store/atom_data.h"

#include <memory>
#include <vector>

class AbstractContext;
class AbstractLayer;
class AbstractRootModel;
class AbstractVisual;
class KTransactionTool;

/// A node of the document tree: document, slide, shape, text frame, table cell.
///
/// Adding, removing and moving nodes is undoable without further work; changes of a node's data are, when they follow
/// logPropertyChange. Nodes that are taken out live on as long as the history can bring them back.
class AbstractModel : public AbstractObject {
public:
    static std::atomic<int> s_class_type_counter;

    /// One of ModelType.
    virtual int getModelType() const = 0;

    /// Null at the root and for nodes that are in no tree.
    AbstractModel *getParent() const { return m_parent; }
    int getChildCount() const { return static_cast<int>(m_children.size()); }
    /// Null outside 0 .. count - 1.
    AbstractModel *getChild(int index) const
    {
        return index >= 0 && index < getChildCount() ? m_children[static_cast<size_t>(index)] : nullptr;
    }
    const std::vector<AbstractModel *> &children() const { return m_children; }
    /// Position among the siblings; -1 without a parent.
    int getIndex() const;
    bool isAncestorOf(const AbstractModel *other) const;

    // The parent takes a reference of its own; the maker of a new node releases his (see adopt).
    void addChild(AbstractModel *child) { insertChild(getChildCount(), child); }
    /// Before the child at that position.
    void insertChild(int index, AbstractModel *child);
    void removeChild(AbstractModel *child);
    /// `to` is counted after the child was taken out.
    void moveChild(int from, int to);
    /// To another position under the same parent.
    void move(int index);

    /// The nearest layer at or above this model; null when there is none.
    AbstractLayer *getLayer() const;
    /// The layer that this very model is; null for plain nodes.
    AbstractLayer *ownLayer() const { return m_ownLayer; }
    /// Null when the model is in no document.
    AbstractRootModel *getRoot() const;
    /// Removed but kept alive: objects of the automation take it for dead.
    bool isFree() const { return !getRoot(); }
    virtual bool isProtected() const { return false; }

    /// Before a change that people see; the hint says what changes (ChangeHint). Marks the place where the model is painted
    /// now. Setters of shapes do that themselves.
    virtual void notifyModelChanging(unsigned hint);
    /// After it. What nobody announced is announced when the transaction ends.
    virtual void notifyModelChanged(unsigned hint);

    /// The model's visual in that view, made on first call; null when the view shows none.
    AbstractVisual *getVisual(AbstractContext *context);
    /// The same for the active view, also for slides that nobody looks at. Null when detached.
    AbstractVisual *getActiveVisual();
    struct ViewVisual {
        int descriptor;
        AbstractContext *context;
        AbstractVisual *visual;
    };
    /// The visuals made so far; makes none.
    const std::vector<ViewVisual> &visuals() const { return m_visuals; }
    /// Registers a visual made by hand, which the model owns from then on.
    void addVisual(AbstractContext *context, AbstractVisual *visual);
    /// Destroys the visuals and controls of this model and everything below it in that view, children first.
    /// On the root model the root control goes last and deletes the context: read what you need from it before.
    void destroyDataOfView(AbstractContext *context);
    /// Ends interaction with this model and everything below it in that view.
    void leaveUILOfView(AbstractContext *context);
    void markAllVisualGeometryDirty();

    /// Hints of changes that were recorded, but not announced yet.
    unsigned pendingHints() const { return m_pendingHints; }

    /// The undo history that records changes of this model now; null when nothing is recorded. A node that was taken
    /// out still has it until the transaction ends: what happens to it before it is put in elsewhere is undone too.
    KTransactionTool *recorder() const;
    KTransactionTool *recorderOfChange() const;

protected:
    AbstractModel();
    ~AbstractModel() override;

    virtual AbstractRootModel *asRootModel() { return nullptr; }
    void addPendingHints(unsigned hint);

private:
    friend class AbstractLayer;
    friend class AbstractRootModel;
    friend class KTreeEdit;
    friend class KLayerDirectory;

    /// Where a node was taken out from, as long as the transaction lasts.
    struct FormerPlace;

    void putIn(int index, AbstractModel *child);
    void takeOut(AbstractModel *child);
    void shift(AbstractModel *child, int to);
    void countChange();
    void tellVisualsOfRemoval(AbstractModel *child, int index);
    void tellVisualsOfMove(AbstractModel *child, int from, int to);
    AbstractRootModel *recordingRoot() const;
    void dropVisuals();
    void destroyAllViewData();
    void destroyDataOfView(int descriptor);

    AbstractModel *m_parent = nullptr;
    AbstractLayer *m_ownLayer = nullptr;
    std::vector<AbstractModel *> m_children;
    mutable int m_indexHint = 0;
    unsigned m_pendingHints = 0;
    bool m_unrecorded = false; ///< was put in without an undo record, so its removal needs none
    std::vector<ViewVisual> m_visuals;
    std::unique_ptr<FormerPlace> m_former;
};

/// A model whose data are shared copy-on-write records.
class AbstractAtomModel : public AbstractModel {
public:
    /// The model's own pointer, so that undo can exchange it. Index 0 is the main record; subclasses add more.
    virtual ZavAtomPtr &getAtom(int index) = 0;

    /// Call it right before each write to the record: it keeps the old data for undo, and may give the model a private
    /// copy. Read the model's pointer again afterwards, and write there. Sends no notification.
    ///
    ///     logPropertyChange(0, m_data.get(), ChangeHint::Everything);
    ///     data()->marginLeft = emu;
    void logPropertyChange(int index, ZavAtomData *data, unsigned hint);

private:
    class DataSwap;
};

/// Puts a new node into the tree and hands it over: the parent holds it, the result is borrowed.
template <class T>
T *adopt(AbstractModel *parent, T *fresh, int index = -1)
{
    if (index < 0)
        parent->addChild(fresh);
    else
        parent->insertChild(index, fresh);
    fresh->decRef();
    return fresh;
}
