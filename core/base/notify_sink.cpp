/*
 * Turns the records that core objects fire into calls of handler methods, chosen by code. A sink
 * keeps a list of places, one for each object it observes, with the key it is registered under
 * there. A record enters at OnCoreNotify, goes through dispatch, where collection and window sinks
 * pick out their own codes before the general ones, and ends in a handler that often gets the
 * sender as a typed face. A handler's false travels back as 0 and stops the record. Places end
 * when the sink, its owner or the observed object goes.
 */
#include "core/base/notify_sink.h"
#include "core/base/core_object.h"
#include "core/base/notify_records.h"

#include <QObject>

namespace {

/// The faces of windows, views and documents are declared above this layer. All of them derive from IKCoreObject
/// alone and begin with it, so the address is the same.
template <class Face>
Face *faceOf(IKCoreObject *object)
{
    // A static_cast would need the full types, which aren't known here. Nothing checks that the
    // object is such a face: the caller must know it from the record's code and the observed
    // object. A record without a sender gives a null face.
    return reinterpret_cast<Face *>(object);
}

template <class Face>
IKCoreObject *objectOf(Face *face)
{
    return reinterpret_cast<IKCoreObject *>(face);
}

}

KCoreNotifyBase::KCoreNotifyBase(IKCoreObject *observed, QObject *owner, int kind)
    : m_owner(owner)
    , m_kind(kind)
{
    if (owner) {
        // The lambda holds a bare pointer to the sink, so the destructor has to cut this
        // connection. The sink outlives its owner here: it only stops hearing.
        m_ownerGone = QObject::connect(owner, &QObject::destroyed, [this] {
            m_owner = nullptr;
            // From the back, as letGo shortens the list with each call.
            while (!m_places.empty())
                letGo(m_places.size() - 1);
        });
    }
    // Null is refused there, so a sink can start without an object and get some later.
    addCoreObject(observed);
}

KCoreNotifyBase::~KCoreNotifyBase()
{
    QObject::disconnect(m_ownerGone);
    while (!m_places.empty())
        letGo(m_places.size() - 1);
}

// False for null and for an object that is observed already, so an object has at most one place in
// the list.
bool KCoreNotifyBase::addCoreObject(IKCoreObject *object)
{
    const auto isObject = [object](const Place &place) { return place.object == object; };
    if (!object || std::any_of(m_places.begin(), m_places.end(), isObject))
        return false;
    // Others find the first sink of a kind by the kind itself; the rest only needs some free key.
    int key = m_kind;
    // With kind 3 the keys tried are 3, then 0x30001, 0x30002 and so on until one is free. As
    // sinks are heard in the order of their keys, those of a positive kind that come later are
    // also heard later.
    for (int next = 1; !object->RegisterCoreNotify(key, this); ++next)
        key = m_kind * 0x10000 + next;
    // The key is kept because unregistering asks for the same one.
    m_places.push_back({ object, key });
    return true;
}

void KCoreNotifyBase::letGo(size_t index)
{
    // A copy, since the erased element is still needed for the call below. The list is up to date
    // before the object is called.
    const Place place = m_places[index];
    m_places.erase(m_places.begin() + int(index));
    place.object->UnRegisterCoreNotify(place.key, this);
}

void KCoreNotifyBase::removeCoreObject(IKCoreObject *object)
{
    for (size_t i = 0; i < m_places.size(); ++i) {
        // Returning at once matters: the erase shifts the indexes, and there is no second place to
        // find. An unknown object changes nothing.
        if (m_places[i].object == object)
            return letGo(i);
    }
}

void KCoreNotifyBase::objectGone(IKCoreObject *object)
{
    const auto isObject = [object](const Place &place) { return place.object == object; };
    // Without unregistering, as the object can't be called any more; its address is only compared.
    m_places.erase(std::remove_if(m_places.begin(), m_places.end(), isObject), m_places.end());
}

int KCoreNotifyBase::OnCoreNotify(zavNotify *notify)
{
    // The bool becomes the int that the sender's side expects: false is 0 and keeps the record
    // from sinks with higher keys.
    return dispatch(notify);
}

bool KCoreNotifyBase::dispatch(zavNotify *notify)
{
    switch (notify->code) {
    case NotifyChildCreated: return createChildNotify(notify);
    case NotifyDestroyed: return destroyNotify(notify);
    case NotifySavedChanged: return dataChangedNotify(notify);
    // Whatever no dispatch has claimed arrives in coreNotify, where the typed sinks sort further.
    default: return coreNotify(notify);
    }
}

bool KCollectionCoreNotify::dispatch(zavNotify *notify)
{
    switch (notify->code) {
    case NotifyItemAdded: return addItemNotify(notify);
    case NotifyItemRemoved: return removeItemNotify(notify);
    case NotifyItemActive: return activeItemNotify(notify);
    case NotifyItemInactive: return deactiveItemNotify(notify);
    case NotifyItemSelected: return selectItemNotify(notify);
    case NotifyItemUnselected: return unselectItemNotify(notify);
    // Codes that aren't about items still get the general sorting, so a collection sink also hears
    // of created children and destruction.
    default: return KCoreNotifyBase::dispatch(notify);
    }
}

bool KWindowCoreNotify::dispatch(zavNotify *notify)
{
    switch (notify->code) {
    case NotifySize: return resizeNotify(notify);
    case NotifyPosition: return positionNotify(notify);
    case NotifyWindowState: return winStateNotify(notify);
    case NotifyVisible:
    // Both codes share a handler, which has to read the code to tell them apart.
    case NotifyWindowCall: return visibleNotify(notify);
    case NotifySyncVisible: return syncVisibleNotify(notify);
    case NotifyEnabled: return enbableNotify(notify);
    case NotifyClose: return closeNotify(notify);
    case NotifyFullScreen: return fullScreenNotify(notify);
    default: return KCoreNotifyBase::dispatch(notify);
    }
}

KxWindowCoreNotify::KxWindowCoreNotify(IKWindow *window, QObject *owner, int kind)
    : KWindowCoreNotify(objectOf(window), owner, kind)
{
}

bool KxWindowCoreNotify::coreNotify(zavNotify *notify)
{
    return windowCoreNotify(faceOf<IKWindow>(notify->sender), notify);
}

KxMainWindowCoreNotify::KxMainWindowCoreNotify(IKMainWindow *window, QObject *owner, int kind)
    : KWindowCoreNotify(objectOf(window), owner, kind)
{
}

bool KxMainWindowCoreNotify::positionNotify(zavNotify *notify)
{
    return mainWinPositionNotify(faceOf<IKMainWindow>(notify->sender), notify);
}

bool KxMainWindowCoreNotify::coreNotify(zavNotify *notify)
{
    auto *window = faceOf<IKMainWindow>(notify->sender);
    // Asking whether the window may close comes through here, while NotifyClose has gone to
    // closeNotify before.
    switch (notify->code) {
    case NotifyQueryClose: return mainWinQueryCloseNotify(window, notify);
    case NotifyMainWindowCaption: return mainWinCaptionNotify(window, notify);
    default: return mainWinCoreNotify(window, notify);
    }
}

bool KxTaskPaneCoreNotify::coreNotify(zavNotify *notify)
{
    return taskPaneCoreNotify(faceOf<IKTaskPane>(notify->sender), notify);
}

KxViewCoreNotify::KxViewCoreNotify(IKView *view, QObject *owner, int kind)
    : KCoreNotifyBase(objectOf(view), owner, kind)
{
}

bool KxViewCoreNotify::coreNotify(zavNotify *notify)
{
    auto *view = faceOf<IKView>(notify->sender);
    switch (notify->code) {
    case NotifyInvalidate: return viewInvalidateNotify(view, notify);
    case NotifyZoomPoint: return viewGetViewZoomPointNotify(view, notify);
    default: return viewCoreNotify(view, notify);
    }
}

KxAppCoreNotify::KxAppCoreNotify(IKApplication *application, QObject *owner, int kind)
    : KCoreNotifyBase(objectOf(application), owner, kind)
{
}

bool KxAppCoreNotify::coreNotify(zavNotify *notify)
{
    return appCoreNotify(faceOf<IKApplication>(notify->sender), notify);
}

KDocCoreNotify::KDocCoreNotify(IKDocument *document, QObject *owner, int kind)
    : KCoreNotifyBase(objectOf(document), owner, kind)
{
}

// The general dispatch sends NotifySavedChanged here, so it doesn't reach docCoreNotify.
bool KDocCoreNotify::dataChangedNotify(zavNotify *notify)
{
    return docDataChangedNotify(faceOf<IKDocument>(notify->sender), notify);
}

bool KDocCoreNotify::coreNotify(zavNotify *notify)
{
    auto *document = faceOf<IKDocument>(notify->sender);
    if (notify->code == NotifyQueryClose) {
        auto *query = dynamic_cast<zavQueryCloseNotify *>(notify);
        // The code alone doesn't prove the record's type, as a plain zavNotify can carry any code.
        // One without the fields is let through, not stopped.
        return !query || docQueryCloseNotify(document, query);
    }
    if (notify->code == NotifyBeforeSave || notify->code == NotifyAfterSave) {
        auto *save = dynamic_cast<zavSaveNotify *>(notify);
        if (!save)
            return true;
        return notify->code == NotifyBeforeSave ? docBeforeSaveNotify(document, save) : docAfterSaveNotify(document, save);
    }
    // No cast here: what came of the opening is no zavNotify but travels in the record's arg.
    if (notify->code == NotifyAfterOpen)
        return docAfterOpenNotify(document, notify);
    return docCoreNotify(document, notify);
}

// Defines a whole method per use, hence no semicolon after them. The sender of an item record is
// taken as the item itself, not as the collection.
#define Z_FORWARD_ITEM(Class, operation, Face, typed)                                                                  \
    bool Class::operation(zavNotify *notify) { return typed(faceOf<Face>(notify->sender), notify); }

Z_FORWARD_ITEM(KxDocumentsCoreNotify, addItemNotify, IKDocument, addDocumentNotify)
Z_FORWARD_ITEM(KxDocumentsCoreNotify, removeItemNotify, IKDocument, removeDocumentNotify)
Z_FORWARD_ITEM(KxDocumentsCoreNotify, activeItemNotify, IKDocument, documentsActiveNotify)
Z_FORWARD_ITEM(KxMainWindowsCoreNotify, addItemNotify, IKMainWindow, addMainWindowNotify)
Z_FORWARD_ITEM(KxMainWindowsCoreNotify, removeItemNotify, IKMainWindow, removeMainWindowNotify)
Z_FORWARD_ITEM(KxMainWindowsCoreNotify, activeItemNotify, IKMainWindow, mainWindowsActiveNotify)
Z_FORWARD_ITEM(KxWindowsCoreNotify, addItemNotify, IKWindow, addWindowNotify)
Z_FORWARD_ITEM(KxWindowsCoreNotify, removeItemNotify, IKWindow, removeWindowNotify)
Z_FORWARD_ITEM(KxWindowsCoreNotify, activeItemNotify, IKWindow, windowsActiveNotify)
Z_FORWARD_ITEM(KxViewsCoreNotify, addItemNotify, IKView, addViewNotify)
Z_FORWARD_ITEM(KxViewsCoreNotify, removeItemNotify, IKView, removeViewNotify)
Z_FORWARD_ITEM(KxViewsCoreNotify, activeItemNotify, IKView, viewsActiveNotify)
Z_FORWARD_ITEM(KCommandBarsCoreNotify, addItemNotify, IKCommandBar, addCommandBarNotify)
Z_FORWARD_ITEM(KCommandBarsCoreNotify, removeItemNotify, IKCommandBar, removeCommandBarNotify)
