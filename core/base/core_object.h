#pragma once
// Core objects: the tree of everything that the application shows to others, from the application down to a font.
// An object has one parent, any number of children, and may be an item of several collections.
#include "core/base/com_object.h"
#include "core/base/notify.h"
#include "core/base/ptr.h"

#include <type_traits>
#include <utility>
#include <vector>

struct IKApplication;
struct IKCoreObjects;
class KObjectNode;

struct IKCoreObject : IUnknown {
    /// Which kind of object this is; receivers of news compare it before they cast the sender.
    virtual uint32_t GetObjectKind() = 0;
    virtual uint32_t GetInterfaceKind() = 0;
    virtual IKApplication *GetApplication() = 0; ///< no reference added
    virtual IKCoreObject *GetParent() = 0; ///< no reference added
    /// The collections in which this object is an item; null past the end.
    virtual IKCoreObjects *GetReferenceItem(uint32_t index) = 0;
    virtual uint32_t GetReferenceCount() = 0;
    /// Takes the object and everything below it out of the tree and all collections.
    /// The memory stays until the last reference goes.
    virtual void Destroy() = 0;
    virtual BOOL IsDestroyed() = 0;
    virtual BOOL IsFree() = 0; ///< in no collection
    /// 0 when the key is taken. The sink is not counted.
    virtual BOOL RegisterCoreNotify(int key, IKCoreNotify *sink) = 0;
    /// The sink when it stood under the key, else null.
    virtual IKCoreNotify *UnRegisterCoreNotify(int key, IKCoreNotify *sink) = 0;
    virtual IKCoreNotify *GetCoreNotify(int key) = 0;
    /// 1 when the record went through (also when nobody listens), 0 when a filter or sink stopped it.
    virtual BOOL FireCoreNotify(zavNotify *notify) = 0;
    virtual BOOL RegisterNotifyFilter(IKCoreNotifyFilter *filter) = 0;
    virtual BOOL UnRegisterNotifyFilter(IKCoreNotifyFilter *filter) = 0;
    /// What the object stands for still exists.
    virtual BOOL IsObjectValid() = 0;
    virtual uint32_t GetChildrenCount() = 0;

    /// The object's place in the tree; null for objects that stand outside it.
    virtual KObjectNode *objectNode() { return nullptr; }
};
Z_IID(IKCoreObject, "6CA4820B-918E-4C9F-80AF-3F45B11F5E60")

struct IKCoreObjects : IKCoreObject {
    virtual IKCoreObject *GetItem(uint32_t index) = 0; ///< from 0; null past the end; no reference added
    virtual uint32_t GetCount() = 0;
};
Z_NAMED_IID(IKCoreObjects)

class KCoreObjectVectorBase;

/// What changed while items became active or selected: gathered first, announced together.
struct CoreObjectAssist {
    struct Change {
        Change(IKCoreObject *item, KCoreObjectVectorBase *collection);
        zbase::tv_stdptr<IKCoreObject> item, holder;
        KCoreObjectVectorBase *collection;
    };
    std::vector<Change> left, entered;
    void clear() { left.clear(), entered.clear(); }
};
struct CoreObjectActiveAssist : CoreObjectAssist { };
struct CoreObjectSelectAssist : CoreObjectAssist { };

/// The part of a core object that is the same for every interface: relations, activity, selection, notification.
/// A child keeps its parent alive, a collection its items; parents don't keep their children.
class KObjectNode {
public:
    KObjectNode(const KObjectNode &) = delete;
    KObjectNode &operator=(const KObjectNode &) = delete;

    /// Puts the object under its parent, which fires NotifyChildCreated.
    void _Create(IKApplication *application, IKCoreObject *parent);
    bool __isValid() const { return m_parent != nullptr; }

    /// Makes the object active in its collections, or its parent when it is in none, and announces it.
    BOOL _Active();
    /// Selects the object in every collection that holds it, beside the others (add) or alone.
    BOOL _Select(BOOL add);
    BOOL _UnSelect();
    /// A hidden object can't be active; its neighbour becomes so.
    BOOL _Hide(BOOL hide);
    /// The same, but the changes are left to the caller to announce.
    BOOL _Active(CoreObjectActiveAssist *changes);
    BOOL _Select(BOOL add, CoreObjectSelectAssist *changes);
    BOOL _UnSelect(CoreObjectSelectAssist *changes);

    /// Called when the object leaves the tree, after its children, before its parent lets go. Free members here.
    virtual void _OnDestroy() { }
    virtual bool _IsCanActive() const { return !m_hidden && !m_destroyed; }

    IKCoreObject *coreObject() const { return m_self; }
    const std::vector<KObjectNode *> &children() const { return m_children; }

protected:
    explicit KObjectNode(IKCoreObject *self) : m_self(self) { }
    virtual ~KObjectNode();

    /// Takes the items out of a collection that is being destroyed.
    virtual void dropItems() { }

    void destroyTree();
    void leaveTree();

    IKCoreObject *m_self;
    IKApplication *m_application = nullptr;
    IKCoreObject *m_parent = nullptr;
    std::vector<KObjectNode *> m_children;
    std::vector<KCoreObjectVectorBase *> m_references;
    bool m_hidden = false, m_destroyed = false;

    BOOL addSink(int key, IKCoreNotify *sink);
    IKCoreNotify *removeSink(int key, IKCoreNotify *sink);
    IKCoreNotify *sink(int key) const;
    BOOL fire(zavNotify *notify);
    BOOL addFilter(IKCoreNotifyFilter *filter);
    BOOL removeFilter(IKCoreNotifyFilter *filter);

private:
    friend class KCoreObjectVectorBase;
    using Held = std::vector<zbase::tv_stdptr<IKCoreObject>>;

    void addChild(KObjectNode *child);
    bool removeChild(KObjectNode *child);
    void _AddReference(KCoreObjectVectorBase *collection);
    bool _RemoveReference(KCoreObjectVectorBase *collection);
    void collect(Held &subtree);
    void passActivationOn();
    void detach();
    void checkSelectOnActive(CoreObjectSelectAssist *changes);

    std::vector<std::pair<int, IKCoreNotify *>> m_sinks; ///< by ascending key
    std::vector<IKCoreNotifyFilter *> m_filters; ///< null: removed while a delivery runs
    int m_deliveries = 0;
};

/// The part of a collection that is the same for every interface. Items are announced with codes 15, 16 and 21 to 24.
class KCoreObjectVectorBase : public KObjectNode {
public:
    virtual BOOL addItem(IKCoreObject *item); ///< 0 when it is a member already
    virtual BOOL insertItem(uint32_t index, IKCoreObject *item);
    virtual BOOL removeItem(IKCoreObject *item);
    virtual void RemoveAllItems();

    BOOL setActiveItem(IKCoreObject *item, CoreObjectActiveAssist *changes);
    BOOL selectItem(BOOL keep, IKCoreObject *item, CoreObjectSelectAssist *changes);
    BOOL unselectItem(IKCoreObject *item, CoreObjectSelectAssist *changes);
    /// Hands the activity of a departing item to a neighbour; 0 when the item isn't the active one.
    BOOL leaveActiveItem(IKCoreObject *item);
    BOOL selectOnlyItem(IKCoreObject *item, CoreObjectSelectAssist *changes);

    IKCoreObject *activeItem() const { return m_active; }
    const std::vector<IKCoreObject *> &selectedItems() const { return m_selected; }
    int indexOf(const IKCoreObject *item) const; ///< -1 when it is no member

    // Called once for each change, before the sinks hear of it.
    virtual void onItemDeactivated(IKCoreObject *) { }
    virtual void onItemActivated(IKCoreObject *) { }
    virtual void onItemUnselected(IKCoreObject *) { }
    virtual void onItemSelected(IKCoreObject *) { }

    static void announce(CoreObjectActiveAssist &active, CoreObjectSelectAssist &selected);

protected:
    using KObjectNode::KObjectNode;
    ~KCoreObjectVectorBase() override;
    void dropItems() override;

    std::vector<IKCoreObject *> m_items;

private:
    friend class KObjectNode;
    BOOL fireItem(int code, IKCoreObject *item);
    void takeIn(IKCoreObject *item);
    bool forget(IKCoreObject *item);
    void unselectAll(CoreObjectSelectAssist *changes);

    std::vector<IKCoreObject *> m_selected; ///< in the order of selecting
    IKCoreObject *m_active = nullptr;
};

namespace zbase::detail {
template <class I, class = void>
struct CoreKinds {
    static constexpr uint32_t object = 0, interface = 0;
};
template <class I>
struct CoreKinds<I, std::void_t<decltype(I::ObjectKind), decltype(I::InterfaceKind)>> {
    static constexpr uint32_t object = I::ObjectKind, interface = I::InterfaceKind;
};
}

/// Implements IKCoreObject for an interface I that derives from it. Make the object with KComObject, give it
/// a parent with _Create. An interface may name its kinds: static constexpr uint32_t ObjectKind, InterfaceKind.
template <class I, class Node = KObjectNode>
class KCoreObject : public I, public Node {
public:
    KCoreObject() : Node(static_cast<I *>(this)) { }

    uint32_t GetObjectKind() override { return zbase::detail::CoreKinds<I>::object; }
    uint32_t GetInterfaceKind() override { return zbase::detail::CoreKinds<I>::interface; }
    IKApplication *GetApplication() override { return this->m_application; }
    IKCoreObject *GetParent() override { return this->m_parent; }
    IKCoreObjects *GetReferenceItem(uint32_t index) override
    {
        return index < this->m_references.size() ? collectionFace(this->m_references[index]) : nullptr;
    }
    uint32_t GetReferenceCount() override { return uint32_t(this->m_references.size()); }
    void Destroy() override { this->destroyTree(); }
    BOOL IsDestroyed() override { return this->m_destroyed; }
    BOOL IsFree() override { return this->m_references.empty(); }
    BOOL RegisterCoreNotify(int key, IKCoreNotify *sink) override { return this->addSink(key, sink); }
    IKCoreNotify *UnRegisterCoreNotify(int key, IKCoreNotify *sink) override { return this->removeSink(key, sink); }
    IKCoreNotify *GetCoreNotify(int key) override { return this->sink(key); }
    BOOL FireCoreNotify(zavNotify *notify) override { return this->fire(notify); }
    BOOL RegisterNotifyFilter(IKCoreNotifyFilter *filter) override { return this->addFilter(filter); }
    BOOL UnRegisterNotifyFilter(IKCoreNotifyFilter *filter) override { return this->removeFilter(filter); }
    BOOL IsObjectValid() override { return 1; }
    uint32_t GetChildrenCount() override { return uint32_t(this->m_children.size()); }
    KObjectNode *objectNode() override { return this; }

    /// No application has a connection service.
    virtual HRESULT GetApiConnection(int32_t, const GUID &, void **) { return E_FAIL; }

    /// Called by the counting wrapper when the last reference goes, while the object is still whole.
    void leaveObjectTree() { this->leaveTree(); }

private:
    static IKCoreObjects *collectionFace(KCoreObjectVectorBase *collection);
};

template <class I, class Node>
IKCoreObjects *KCoreObject<I, Node>::collectionFace(KCoreObjectVectorBase *collection)
{
    // Only collections have this node, and their interface derives from IKCoreObjects.
    return static_cast<IKCoreObjects *>(collection->coreObject());
}

/// A collection: Coll derives from IKCoreObjects, Item from IKCoreObject.
template <class Coll, class Item>
class KCoreObjectVector : public KCoreObject<Coll, KCoreObjectVectorBase> {
public:
    IKCoreObject *GetItem(uint32_t index) override { return index < this->m_items.size() ? this->m_items[index] : nullptr; }
    uint32_t GetCount() override { return uint32_t(this->m_items.size()); }

    /// The typed item, null past the end; no reference added.
    Item *itemAt(uint32_t index) { return static_cast<Item *>(GetItem(index)); }
    Item *activeItemAs() const { return static_cast<Item *>(this->activeItem()); }
};
