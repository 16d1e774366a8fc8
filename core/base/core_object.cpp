/*
 * Keeps reference-counted objects in a tree and in collections with one active item and a list of
 * selected ones, and reports changes to filters and sinks. Counting runs upwards in the tree: a
 * child in the list holds its parent, and a membership in a collection holds the item. Activation
 * and selection first alter the state and note the changes in assist lists; announce sends them
 * out once the state is settled. Destroying marks the whole subtree, hands activity on, notifies,
 * and only then takes the links apart. Listeners may call back at any notification, hence the
 * copied lists and temporary references.
 */
#include "core/base/core_object.h"

using zbase::tv_stdptr;

namespace {

// A reverse iterator's base() lies one place behind the element it shows, so one more step is
// needed before converting. With {a, b, a} and the value a, found shows index 2 and the converted
// iterator is index 2 as well; found.base() would be the end.
template <class T>
bool eraseLast(std::vector<T> &list, const T &value)
{
    // Subtrees are taken down from the end, so the wanted entry mostly is the last one.
    const auto found = std::find(list.rbegin(), list.rend(), value);
    if (found == list.rend())
        return false;
    list.erase(std::next(found).base());
    return true;
}

KObjectNode *nodeOf(IKCoreObject *object)
{
    return object ? object->objectNode() : nullptr;
}

}

// One entry of a change list. The collection is noted with the item because one activation can
// touch several collections, and announce calls the hook and fires on the one noted here.
CoreObjectAssist::Change::Change(IKCoreObject *item, KCoreObjectVectorBase *collection)
    : item(item)
    , holder(collection->coreObject())
    , collection(collection)
{
}

// ---- The tree ----

KObjectNode::~KObjectNode()
{
    // Counted objects left the tree in their last Release. What is not counted goes silently here.
    while (!m_references.empty()) {
        // The entry goes first, and forget gives no reference back: the object is already being
        // destroyed, so its count must not be touched again.
        KCoreObjectVectorBase *collection = m_references.back();
        m_references.pop_back();
        collection->forget(m_self);
    }
    for (KObjectNode *child : m_children)
        child->m_parent = nullptr;
    // Gives back the reference that addChild took on the parent.
    if (KObjectNode *parent = nodeOf(m_parent))
        parent->removeChild(this);
    // Moved out first, so a sink that unregisters from within objectGone doesn't disturb this
    // loop.
    const auto sinks = std::move(m_sinks);
    for (const auto &sink : sinks)
        sink.second->objectGone(m_self);
}

// The link to the parent is complete before the parent's listeners hear of the child, so they can
// already walk the tree. An object without a parent is created silently.
void KObjectNode::_Create(IKApplication *application, IKCoreObject *parent)
{
    m_application = application;
    m_parent = parent;
    m_destroyed = false;
    if (!parent)
        return;
    if (KObjectNode *node = parent->objectNode())
        node->addChild(this);
    zavNotify created(NotifyChildCreated, m_self);
    parent->FireCoreNotify(&created);
}

// The reference taken is on this node's own object, not on the child: a parent lives at least as
// long as it has children in its list.
void KObjectNode::addChild(KObjectNode *child)
{
    m_children.push_back(child);
    m_self->AddRef();
}

bool KObjectNode::removeChild(KObjectNode *child)
{
    if (!eraseLast(m_children, child))
        return false;
    // May be the last reference, so no member is touched after it. The same holds for
    // _RemoveReference.
    m_self->Release();
    return true;
}

void KObjectNode::_AddReference(KCoreObjectVectorBase *collection)
{
    m_references.push_back(collection);
    m_self->AddRef();
}

bool KObjectNode::_RemoveReference(KCoreObjectVectorBase *collection)
{
    if (!eraseLast(m_references, collection))
        return false;
    m_self->Release();
    return true;
}

// Lists parents before their children and marks them on the way. The flag is thus set in the whole
// subtree before the first sink is called, and destroyTree returns at once for each of these
// objects.
void KObjectNode::collect(Held &subtree)
{
    m_destroyed = true;
    subtree.emplace_back(m_self);
    for (size_t i = 0; i < m_children.size(); ++i)
        m_children[i]->collect(subtree);
}

// Children come first. Both lists are copied because leaveActiveItem notifies, and a listener may
// change them meanwhile.
void KObjectNode::passActivationOn()
{
    const auto children = m_children;
    for (KObjectNode *child : children)
        child->passActivationOn();
    const auto collections = m_references;
    for (KCoreObjectVectorBase *collection : collections)
        collection->leaveActiveItem(m_self);
}

void KObjectNode::destroyTree()
{
    // A sink that destroys what is being destroyed already must not start again.
    if (m_destroyed)
        return;
    // The references keep everybody alive until all have heard of it and let go of each other.
    Held subtree;
    collect(subtree);
    // Must come before detach: a follower is found by the item's place in its collection, which is
    // gone afterwards.
    passActivationOn();
    // Backwards, so children hear of it before their parents: A with the children B and C is
    // collected as A, B, C and notified as C, B, A. The references are given back in that order
    // too.
    for (auto object = subtree.rbegin(); object != subtree.rend(); ++object) {
        zavNotify destroyed(NotifyDestroyed, object->get());
        (*object)->FireCoreNotify(&destroyed);
    }
    detach();
    while (!subtree.empty())
        subtree.pop_back();
}

void KObjectNode::detach()
{
    dropItems();
    while (!m_references.empty()) {
        KCoreObjectVectorBase *collection = m_references.front();
        collection->removeItem(m_self);
        // A collection that refuses must not keep a dead item's address in our list.
        if (!m_references.empty() && m_references.front() == collection)
            _RemoveReference(collection);
    }
    // Cleared before the children go, so that leaveTree does nothing from here on and the
    // destructor doesn't leave the parent a second time.
    IKCoreObject *parent = std::exchange(m_parent, nullptr);
    while (!m_children.empty()) {
        KObjectNode *child = m_children.back();
        const tv_stdptr<IKCoreObject> hold(child->m_self);
        // Normally the child removes itself from m_children at the end of its own detach. The
        // check below makes sure that the loop advances in any case.
        child->detach();
        if (!m_children.empty() && m_children.back() == child)
            removeChild(child);
    }
    _OnDestroy();
    if (KObjectNode *node = nodeOf(parent))
        node->removeChild(this);
}

// Does nothing for a root or for an object that is detached already.
void KObjectNode::leaveTree()
{
    if (m_parent)
        destroyTree();
}

// ---- Sinks and filters ----

static bool sinkBefore(const std::pair<int, IKCoreNotify *> &entry, int key)
{
    return entry.first < key;
}

// m_sinks stays sorted by key with one sink for each key; fire and the searches rely on it. A null
// sink or a taken key is refused.
BOOL KObjectNode::addSink(int key, IKCoreNotify *sink)
{
    const auto place = std::lower_bound(m_sinks.begin(), m_sinks.end(), key, sinkBefore);
    if (!sink || (place != m_sinks.end() && place->first == key))
        return 0;
    m_sinks.insert(place, { key, sink });
    return 1;
}

// Key and sink must both match, so nobody can remove a sink that another one registered under the
// key.
IKCoreNotify *KObjectNode::removeSink(int key, IKCoreNotify *sink)
{
    const auto place = std::lower_bound(m_sinks.begin(), m_sinks.end(), key, sinkBefore);
    if (place == m_sinks.end() || place->first != key || place->second != sink)
        return nullptr;
    m_sinks.erase(place);
    return sink;
}

IKCoreNotify *KObjectNode::sink(int key) const
{
    const auto place = std::lower_bound(m_sinks.begin(), m_sinks.end(), key, sinkBefore);
    return place != m_sinks.end() && place->first == key ? place->second : nullptr;
}

BOOL KObjectNode::addFilter(IKCoreNotifyFilter *filter)
{
    if (!filter)
        return 0;
    m_filters.push_back(filter);
    return 1;
}

BOOL KObjectNode::removeFilter(IKCoreNotifyFilter *filter)
{
    const auto place = std::find(m_filters.begin(), m_filters.end(), filter);
    // The null check matters: during a delivery the list may contain emptied slots, which a search
    // for null would find.
    if (!filter || place == m_filters.end())
        return 0;
    // While filters are being called, the slot is only emptied, so the indexes in fire stay valid.
    // The outermost delivery clears such slots away.
    if (m_deliveries)
        *place = nullptr;
    else
        m_filters.erase(place);
    return 1;
}

// The first filter or sink that answers 0 ends the delivery, and the result is then 0. Filters
// come before all sinks, so one of them can keep a notification from every sink. With nobody
// listening the answer is 1.
BOOL KObjectNode::fire(zavNotify *notify)
{
    if (m_sinks.empty() && m_filters.empty())
        return 1;
    // A listener may give back the last other reference to this object while its lists are still
    // in use.
    const tv_stdptr<IKCoreObject> hold(m_self);

    bool passed = true;
    ++m_deliveries;
    for (size_t i = 0; passed && i < m_filters.size(); ++i)
        passed = !m_filters[i] || m_filters[i]->OnFilterNotify(notify) != 0;
    if (--m_deliveries == 0)
        m_filters.erase(std::remove(m_filters.begin(), m_filters.end(), nullptr), m_filters.end());

    // Sinks come and go while others listen, so the next one is found by its key.
    for (size_t i = 0; passed && i < m_sinks.size();) {
        const int key = m_sinks[i].first;
        passed = m_sinks[i].second->OnCoreNotify(notify) != 0;
        // With the keys 1, 5 and 9, where sink 5 removes itself, the search for 6 finds 9 at index
        // 1; simply counting on would skip it. A sink added meanwhile is called only if its key is
        // higher than the current one.
        i = size_t(std::lower_bound(m_sinks.begin(), m_sinks.end(), key + 1, sinkBefore) - m_sinks.begin());
    }
    return passed;
}

// ---- Activity and selection, seen from the item ----

BOOL KObjectNode::_Active()
{
    CoreObjectActiveAssist active;
    if (!_Active(&active))
        return 0;
    CoreObjectSelectAssist selected;
    checkSelectOnActive(&selected);
    KCoreObjectVectorBase::announce(active, selected);
    return 1;
}

// Only notes the changes; announcing is up to the caller. An object in no collection passes the
// request to its parent. The result is 1 even if the item was active already, 0 if it can't become
// active.
BOOL KObjectNode::_Active(CoreObjectActiveAssist *changes)
{
    if (!changes || !_IsCanActive())
        return 0;
    if (m_references.empty()) {
        KObjectNode *parent = nodeOf(m_parent);
        return parent && parent->_Active(changes);
    }
    bool any = false;
    for (KCoreObjectVectorBase *collection : m_references)
        any |= collection->setActiveItem(m_self, changes) != 0;
    if (!any)
        changes->clear();
    for (KCoreObjectVectorBase *collection : m_references) {
        // A list of its own, because an activation that changes nothing clears the list it was
        // given, which would lose what was noted so far.
        CoreObjectActiveAssist above;
        collection->_Active(&above);
        changes->left.insert(changes->left.end(), above.left.begin(), above.left.end());
        changes->entered.insert(changes->entered.end(), above.entered.begin(), above.entered.end());
    }
    return 1;
}

// Works from the outermost ancestor inwards. selectOnlyItem leaves an item alone that is selected
// already, so activating one item of a multiple selection keeps the others selected.
void KObjectNode::checkSelectOnActive(CoreObjectSelectAssist *changes)
{
    if (KObjectNode *parent = nodeOf(m_parent))
        parent->checkSelectOnActive(changes);
    for (KCoreObjectVectorBase *collection : m_references)
        collection->selectOnlyItem(m_self, changes);
}

static void announceSelection(CoreObjectSelectAssist &changes)
{
    CoreObjectActiveAssist none;
    KCoreObjectVectorBase::announce(none, changes);
}

BOOL KObjectNode::_Select(BOOL add)
{
    CoreObjectSelectAssist changes;
    const BOOL done = _Select(add, &changes);
    announceSelection(changes);
    return done;
}

// Without add, each collection drops its old selection first. Selecting the only selected item
// again therefore notes it as left and as entered, and both are announced.
BOOL KObjectNode::_Select(BOOL add, CoreObjectSelectAssist *changes)
{
    bool any = false;
    for (KCoreObjectVectorBase *collection : m_references)
        any |= collection->selectItem(add, m_self, changes) != 0;
    if (!any)
        changes->clear();
    return any;
}

BOOL KObjectNode::_UnSelect()
{
    CoreObjectSelectAssist changes;
    const BOOL done = _UnSelect(&changes);
    announceSelection(changes);
    return done;
}

BOOL KObjectNode::_UnSelect(CoreObjectSelectAssist *changes)
{
    bool any = false;
    for (KCoreObjectVectorBase *collection : m_references)
        any |= collection->unselectItem(m_self, changes) != 0;
    if (!any)
        changes->clear();
    return any;
}

// Showing an item again only resets the flag; its activity and selection don't come back.
BOOL KObjectNode::_Hide(BOOL hide)
{
    const bool before = std::exchange(m_hidden, hide != 0);
    if (!hide || before)
        return 1;
    const auto collections = m_references;
    for (KCoreObjectVectorBase *collection : collections) {
        // For an active item this already removes the selection and announces it, so the steps
        // below are for items that are merely selected.
        if (collection->leaveActiveItem(m_self))
            continue;
        CoreObjectSelectAssist changes;
        collection->unselectItem(m_self, &changes);
        announceSelection(changes);
    }
    return 1;
}

// ---- Collections ----

KCoreObjectVectorBase::~KCoreObjectVectorBase()
{
    KCoreObjectVectorBase::dropItems();
}

int KCoreObjectVectorBase::indexOf(const IKCoreObject *item) const
{
    const auto place = std::find(m_items.begin(), m_items.end(), item);
    return place == m_items.end() ? -1 : int(place - m_items.begin());
}

// Takes one reference for each membership. _AddReference does it for items with a node, so both
// branches count alike, and removeItem and dropItems must give back the same way.
void KCoreObjectVectorBase::takeIn(IKCoreObject *item)
{
    if (KObjectNode *node = item->objectNode())
        node->_AddReference(this);
    else
        item->AddRef();
}

BOOL KCoreObjectVectorBase::fireItem(int code, IKCoreObject *item)
{
    zavNotify notify(code, item);
    return m_self->FireCoreNotify(&notify);
}

BOOL KCoreObjectVectorBase::addItem(IKCoreObject *item)
{
    if (!item)
        return 0;
    // An item knows its few collections, which is faster than a search through many items.
    KObjectNode *node = item->objectNode();
    const bool member = node ? std::count(node->m_references.begin(), node->m_references.end(), this) != 0
                             : indexOf(item) >= 0;
    if (member)
        return 0;
    m_items.push_back(item);
    takeIn(item);
    // The answer is that of the notification, so 0 can also come back when the item has been
    // added.
    return fireItem(NotifyItemAdded, item);
}

BOOL KCoreObjectVectorBase::insertItem(uint32_t index, IKCoreObject *item)
{
    if (!item || index > m_items.size())
        return 0;
    // An index equal to the size appends: with three items 3 is valid and 4 is refused.
    if (index == m_items.size())
        return addItem(item);
    m_items.insert(m_items.begin() + index, item);
    takeIn(item);
    fireItem(NotifyItemAdded, item);
    return 1;
}

/// Removes one membership without a word; true when there was one.
bool KCoreObjectVectorBase::forget(IKCoreObject *item)
{
    if (!eraseLast(m_items, item))
        return false;
    // insertItem can put an item in twice. Activity and selection last until the final membership
    // goes: from {a, b, a} the last a is taken, and a stays active.
    if (indexOf(item) < 0) {
        eraseLast(m_selected, item);
        if (m_active == item)
            m_active = nullptr;
    }
    return true;
}

BOOL KCoreObjectVectorBase::removeItem(IKCoreObject *item)
{
    if (!item || indexOf(item) < 0)
        return 0;
    // Leaving may give back the last reference, but the sinks still want to see the item.
    const tv_stdptr<IKCoreObject> hold(item);
    KObjectNode *node = item->objectNode();
    // Before forget, as the follower is searched from the item's place. For an item that can't be
    // active, forget clears m_active without a follower or a notification.
    if (!node || node->_IsCanActive())
        leaveActiveItem(item);
    // A listener of the step above may have removed the item already; its reference is then given
    // back too and must not be released twice.
    if (!forget(item))
        return 0;
    if (node)
        node->_RemoveReference(this);
    else
        item->Release();
    fireItem(NotifyItemRemoved, item);
    return 1;
}

void KCoreObjectVectorBase::RemoveAllItems()
{
    while (!m_items.empty()) {
        const size_t before = m_items.size();
        removeItem(m_items.back());
        // Ends the loop if a removal fails or a listener adds items again, instead of running
        // forever.
        if (m_items.size() >= before)
            break;
    }
}

// The silent counterpart of RemoveAllItems: no follower, no notification. Active item and
// selection are cleared first, so they never point to an item that was released.
void KCoreObjectVectorBase::dropItems()
{
    m_active = nullptr;
    m_selected.clear();
    while (!m_items.empty()) {
        IKCoreObject *item = m_items.back();
        m_items.pop_back();
        if (KObjectNode *node = item->objectNode())
            node->_RemoveReference(this);
        else
            item->Release();
    }
}

// Null leaves the collection without an active item. Neither notifies nor touches the selection; 0
// means that nothing changed.
BOOL KCoreObjectVectorBase::setActiveItem(IKCoreObject *item, CoreObjectActiveAssist *changes)
{
    if (item == m_active)
        return 0;
    if (m_active && changes)
        changes->left.emplace_back(m_active, this);
    m_active = item;
    if (item && changes)
        changes->entered.emplace_back(item, this);
    return 1;
}

void KCoreObjectVectorBase::unselectAll(CoreObjectSelectAssist *changes)
{
    for (IKCoreObject *old : m_selected) {
        if (changes)
            changes->left.emplace_back(old, this);
    }
    m_selected.clear();
}

// Null with keep unset just clears the selection. With keep set, an item that is selected already
// gives 0 and is not entered twice.
BOOL KCoreObjectVectorBase::selectItem(BOOL keep, IKCoreObject *item, CoreObjectSelectAssist *changes)
{
    if (!keep)
        unselectAll(changes);
    else if (item && std::count(m_selected.begin(), m_selected.end(), item))
        return 0;
    if (!item)
        return 1;
    if (changes)
        changes->entered.emplace_back(item, this);
    m_selected.push_back(item);
    return 1;
}

BOOL KCoreObjectVectorBase::unselectItem(IKCoreObject *item, CoreObjectSelectAssist *changes)
{
    if (!item || !eraseLast(m_selected, item))
        return 0;
    if (changes)
        changes->left.emplace_back(item, this);
    return 1;
}

BOOL KCoreObjectVectorBase::selectOnlyItem(IKCoreObject *item, CoreObjectSelectAssist *changes)
{
    if (std::count(m_selected.begin(), m_selected.end(), item))
        return 0;
    return selectItem(0, item, changes);
}

// Returns 1 only if the item was the active one. The follower is also added to the selection,
// while other selected items stay selected.
BOOL KCoreObjectVectorBase::leaveActiveItem(IKCoreObject *item)
{
    if (!item || item != m_active)
        return 0;
    // Selected items are passed over. With a, b, c, d, where c is active and d selected, nothing
    // after c qualifies, so the search turns back and b follows.
    const auto mayFollow = [this](IKCoreObject *candidate) {
        KObjectNode *node = candidate->objectNode();
        return (!node || node->_IsCanActive()) && !std::count(m_selected.begin(), m_selected.end(), candidate);
    };
    // The next one takes over, else the nearest before.
    const auto place = std::find(m_items.begin(), m_items.end(), item);
    IKCoreObject *follower = nullptr;
    if (place != m_items.end()) {
        const auto next = std::find_if(place + 1, m_items.end(), mayFollow);
        if (next != m_items.end()) {
            follower = *next;
        } else {
            const auto previous = std::find_if(std::make_reverse_iterator(place), m_items.rend(), mayFollow);
            follower = previous == m_items.rend() ? nullptr : *previous;
        }
    }
    CoreObjectActiveAssist active;
    CoreObjectSelectAssist selected;
    setActiveItem(follower, &active);
    unselectItem(item, &selected);
    if (follower)
        selectItem(1, follower, &selected);
    announce(active, selected);
    return 1;
}

// Sends everything that was left before what was entered, activity before selection, and calls the
// collection's hook ahead of its listeners. The lists are moved out, so the caller's are empty
// afterwards and can't be announced twice.
void KCoreObjectVectorBase::announce(CoreObjectActiveAssist &active, CoreObjectSelectAssist &selected)
{
    using Hook = void (KCoreObjectVectorBase::*)(IKCoreObject *);
    const struct {
        std::vector<CoreObjectAssist::Change> changes;
        Hook hook;
        int code;
    } lists[] = {
        { std::move(active.left), &KCoreObjectVectorBase::onItemDeactivated, NotifyItemInactive },
        { std::move(active.entered), &KCoreObjectVectorBase::onItemActivated, NotifyItemActive },
        { std::move(selected.left), &KCoreObjectVectorBase::onItemUnselected, NotifyItemUnselected },
        { std::move(selected.entered), &KCoreObjectVectorBase::onItemSelected, NotifyItemSelected },
    };
    active.clear();
    selected.clear();
    for (const auto &list : lists) {
        for (const auto &change : list.changes) {
            (change.collection->*list.hook)(change.item.get());
            change.collection->fireItem(list.code, change.item.get());
        }
    }
}
