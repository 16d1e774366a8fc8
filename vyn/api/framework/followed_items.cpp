/*
 * Keeps the items of a collection in step with the document while somebody listens. Ears hears of
 * ended steps, undo and selection changes, Windows of another active window; both lead to follow,
 * which reads a fresh ItemState and compares it with m_known. New items are taken in first, then
 * the active and selected ones are marked and announced, and those that left go last.
 * startFollowing sets this up without announcing anything, and stopFollowing takes it down, also
 * when the document closes.
 */
#include "vyn/api/framework/followed_items.h"

#include "core/base/com_object.h"
#include "core/base/notify_sink.h"
#include "core/edit/drawing_session.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/view.h"
#include "core/store/transaction.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/api/interfaces/selection.h"

#include <QSet>

using zbase::queryInterface;
using zbase::tv_stdptr;

/// Counted, as whoever tells news holds it meanwhile.
struct KFollowedItems::Ears : IPresentationEvent, ITransactionEvent, ISelectionEvent {
    Z_MAP_BEGIN(Ears)
    Z_ITEM(IPresentationEvent)
    Z_ITEM(ITransactionEvent)
    Z_ITEM(ISelectionEvent)
    Z_MAP_END
public:
    HRESULT OnPresentationEvent(IPresentationEventHost *, uint32_t event, ZVALUE) override
    {
        // stopFollowing sets items to null and unadvises this object while the event is still
        // being told.
        if (items && event & PresentationEvent::Closing)
            items->stopFollowing();
        return S_OK;
    }
    HRESULT OnStartTransEvent(ITransactionEventHost *) override { return S_OK; }
    HRESULT OnCommitTransEvent(ITransactionEventHost *, const WCHAR *, ZavCommitTransMode) override { return look(); }
    HRESULT OnRollbackEvent(ITransactionEventHost *) override { return look(); }
    HRESULT OnUndoRedoEvent(ITransactionEventHost *, int) override { return look(); }
    HRESULT OnTransactionIdle() override { return S_OK; }
    void OnSelectionChanged(ISelectionEventHost *, unsigned) override { look(); }
    HRESULT look()
    {
        if (items)
            items->follow();
        return S_OK;
    }
    /// Null: to none.
    void listenTo(ISelectionEventHost *host)
    {
        // follow calls this in each round; an unchanged host is not left and joined again.
        if (host == selection.get())
            return;
        if (selection)
            selection->Unadvise(this);
        selection = host;
        if (selection)
            selection->Advise(this, 0);
    }

    // Not owned. Nulled by stopFollowing, since whoever tells news may hold this object longer
    // than the collection lives.
    KFollowedItems *items = nullptr;
    tv_stdptr<IPresentationEventHost> document;
    tv_stdptr<ITransactionEventHost> steps;
    tv_stdptr<ISelectionEventHost> selection;
};

/// Another window of the document may have another selection.
class KFollowedItems::Windows final : public KCollectionCoreNotify {
public:
    Windows(IKDocument *document, KFollowedItems *items)
        : KCollectionCoreNotify(document->GetDocumentWindows(), nullptr)
        , m_items(items)
    {
    }

private:
    bool activeItemNotify(zavNotify *) override
    {
        m_items->follow();
        return true;
    }
    KFollowedItems *const m_items;
};

KFollowedItems::KFollowedItems(IKCoreObject *self)
    : KCoreObjectVectorBase(self)
{
}

KFollowedItems::~KFollowedItems()
{
    stopFollowing();
}

// The object itself counts too. Null when no document is found up to the top.
static IKDocument *documentAbove(IKCoreObject *object)
{
    while (object && !dynamic_cast<IKDocument *>(object))
        object = object->GetParent();
    return dynamic_cast<IKDocument *>(object);
}

static tv_stdptr<ISelectionEventHost> activeSelection(IKDocument *document)
{
    IKWindow *window = document ? document->GetActiveDocumentWindow() : nullptr;
    IKView *view = window ? window->GetActiveView() : nullptr;
    return queryInterface<ISelectionEventHost>(view ? view->GetSelection() : nullptr);
}

void KFollowedItems::startFollowing()
{
    IKDocument *document = documentAbove(m_parent);
    const auto events = queryInterface<IPresentationEventHost>(document);
    // A later listener ends here because m_ears is set. itemState is asked only if the document
    // can tell events.
    const auto now = m_ears || !events ? std::nullopt : itemState();
    if (!now)
        return;
    // What is there already is no news.
    takeOver(*now);
    mark(*now, nullptr, nullptr);
    m_ears.attach(zbase::KComObject<Ears>::create());
    m_ears->items = this;
    m_ears->document = events;
    events->Advise(m_ears.get(), 0);
    m_ears->steps = queryInterface<ITransactionEventHost>(document);
    if (m_ears->steps)
        m_ears->steps->Advise(m_ears.get(), 0);
    m_ears->listenTo(activeSelection(document).get());
    m_windows = std::make_unique<Windows>(document, this);
}

void KFollowedItems::stopFollowing()
{
    // Windows has no null check for its collection, so it has to go before the rest is taken
    // apart.
    m_windows.reset();
    // The local pointer keeps Ears alive through the Unadvise calls, while the empty m_ears ends a
    // running loop in follow and makes a second stop skip this block.
    if (const auto ears = std::move(m_ears)) {
        ears->items = nullptr;
        ears->document->Unadvise(ears.get());
        if (ears->steps)
            ears->steps->Unadvise(ears.get());
        ears->listenTo(nullptr);
    }
    // The map holds plain pointers without references, so it is emptied before the items go.
    m_known.clear();
    dropItems();
}

void KFollowedItems::takeOver(const ItemState &now)
{
    // With keys A, B, C and A, C known, only index 1 is made. An item that can't be made stays out
    // of m_known and is tried again next time.
    for (int i = 0; i < now.keys.size(); ++i) {
        tv_stdptr<IKCoreObject> item;
        if (m_known.contains(now.keys[i]) || FAILED(makeItem(i, item.put())) || !item)
            continue;
        m_known.insert(now.keys[i], item.get());
        addItem(item.get());
    }
}

void KFollowedItems::mark(const ItemState &now, CoreObjectActiveAssist *active, CoreObjectSelectAssist *selected)
{
    // No active item is -1, for which keys.value gives a null key; a key that m_known lacks gives
    // a null item.
    const auto itemAt = [&](int index) { return m_known.value(now.keys.value(index)); };
    setActiveItem(itemAt(now.active), active);
    std::vector<IKCoreObject *> wanted;
    for (const int index : now.selected)
        wanted.push_back(itemAt(index));
    // Walks a copy, as unselectItem changes the list. If B and C were selected and C and D are
    // wanted, B is dropped here, and C and D go to selectItem below.
    for (IKCoreObject *item : std::vector<IKCoreObject *>(selectedItems())) {
        if (!std::count(wanted.begin(), wanted.end(), item))
            unselectItem(item, selected);
    }
    for (IKCoreObject *item : wanted)
        selectItem(1, item, selected);
}

void KFollowedItems::follow()
{
    // Whoever hears of a change may make the next one.
    m_isStale = true;
    // A nested call only leaves m_isStale set; the outer loop sees that and goes round once more,
    // so rounds never overlap.
    if (m_isTelling)
        return;
    // A listener may let go of the last reference to the collection, whose members are still used
    // after the loop.
    const tv_stdptr<IKCoreObject> alive(coreObject());
    m_isTelling = true;
    // The flag is cleared before the state is read, so a change during the round brings another
    // one. A listener that stops the following empties m_ears and ends the loop.
    while (m_ears && std::exchange(m_isStale, false)) {
        // The active window or its view may have changed since the last round.
        m_ears->listenTo(activeSelection(documentAbove(m_parent)).get());
        const auto now = itemState();
        // The known items stay as they are until a later event finds a state again.
        if (!now)
            break;
        takeOver(*now);
        CoreObjectActiveAssist active;
        CoreObjectSelectAssist selected;
        mark(*now, &active, &selected);
        // Told only after marking, so that listeners who look at the collection find the new state
        // complete.
        announce(active, selected);
        // Last: an item that left while it was active would hand that on to a neighbour that nobody sees.
        const QSet<const void *> there(now->keys.begin(), now->keys.end());
        // keys() is a copy, so taking entries out doesn't disturb the loop. m_ears is tested each
        // time because a listener told of a removal may stop the following, which clears m_known.
        for (const void *key : m_known.keys()) {
            if (m_ears && !there.contains(key))
                removeItem(m_known.take(key));
        }
    }
    m_isTelling = false;
}
