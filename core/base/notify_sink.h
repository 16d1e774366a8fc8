/*
 * Turns the one stream of zavNotify records into separate virtual operations, so that a subclass
 * overrides just what it cares about. A record enters at OnCoreNotify and dispatch picks an
 * operation for it, with coreNotify as the catch-all. KCollectionCoreNotify and KWindowCoreNotify
 * extend dispatch with further codes, while the typed classes override single operations and pass
 * the sender on under its own interface. Beside this the base keeps a list of the objects it
 * hears, which has to stay right whether the object, the sink or its owner dies first.
 */
#pragma once
// Sinks that sort the news of core objects into one virtual operation each. All answer true to let others hear it too.
#include "core/base/com_object.h"
#include "core/base/notify.h"

#include <QMetaObject>

#include <vector>

class QObject;
struct IKApplication;
struct IKCommandBar;
struct IKDocument;
struct IKMainWindow;
struct IKTaskPane;
struct IKView;
struct IKWindow;
struct zavQueryCloseNotify;
struct zavSaveNotify;

/// Hears one or more core objects; lets go of them when either side dies. Mostly a base of the owning QObject.
class KCoreNotifyBase : public zbase::KFakeUnknown<IKCoreNotify> {
public:
    /// The kind is part of the sink's key: the first sink of a kind is found by GetCoreNotify(kind).
    KCoreNotifyBase(IKCoreObject *observed, QObject *owner, int kind = 3);
    // When this runs the subclass part is already gone, so a record arriving now would meet the
    // defaults of this class and not the overrides.
    virtual ~KCoreNotifyBase();
    KCoreNotifyBase(const KCoreNotifyBase &) = delete;

    bool addCoreObject(IKCoreObject *object); ///< false when it is null or heard already
    void removeCoreObject(IKCoreObject *object);
    QObject *notifyOwner() const { return m_owner; }

    // Final, so a subclass changes the sorting through dispatch or a single operation, not by
    // catching raw records here.
    int OnCoreNotify(zavNotify *notify) final;
    // A sink may outlive what it hears. After this call the object's pointer must not be used
    // again, not even by the destructor.
    void objectGone(IKCoreObject *object) final;

protected:
    virtual bool createChildNotify(zavNotify *) { return true; }
    virtual bool destroyNotify(zavNotify *) { return true; }
    virtual bool dataChangedNotify(zavNotify *) { return true; }
    virtual bool coreNotify(zavNotify *) { return true; } ///< every other code

    /// Chooses the operation; classes with further operations try theirs first.
    virtual bool dispatch(zavNotify *notify);

private:
    // Unregistering takes the key as well as the sink, so the key is kept beside each object.
    struct Place {
        IKCoreObject *object;
        int key;
    };
    // The index is a position in m_places and holds only until that list changes.
    void letGo(size_t index);

    // Plain pointers that hold no reference: listening does not keep an object alive, which is why
    // objectGone is needed.
    std::vector<Place> m_places;
    // May be null; then no owner's death ends the listening, and whoever made the sink must delete
    // it.
    QObject *m_owner;
    int m_kind;
    // A Connection does not disconnect when it is destroyed, so a sink that dies before its owner
    // has to cut the link itself.
    QMetaObject::Connection m_ownerGone;
};

/// The sender of these records is the item, not the collection.
class KCollectionCoreNotify : public KCoreNotifyBase {
public:
    using KCoreNotifyBase::KCoreNotifyBase;

protected:
    virtual bool addItemNotify(zavNotify *) { return true; }
    virtual bool removeItemNotify(zavNotify *) { return true; }
    virtual bool activeItemNotify(zavNotify *) { return true; }
    virtual bool deactiveItemNotify(zavNotify *) { return true; }
    virtual bool selectItemNotify(zavNotify *) { return true; }
    virtual bool unselectItemNotify(zavNotify *) { return true; }
    // What is not about an item goes on to the base: a record with code 99 from the collection
    // itself ends in coreNotify.
    bool dispatch(zavNotify *notify) override;
};

// Holds the operations that windows, main windows and task panes have in common; their classes
// below add the typed ones.
class KWindowCoreNotify : public KCoreNotifyBase {
public:
    using KCoreNotifyBase::KCoreNotifyBase;

protected:
    virtual bool resizeNotify(zavNotify *) { return true; }
    virtual bool positionNotify(zavNotify *) { return true; }
    virtual bool winStateNotify(zavNotify *) { return true; }
    virtual bool visibleNotify(zavNotify *) { return true; }
    virtual bool syncVisibleNotify(zavNotify *) { return true; }
    virtual bool enbableNotify(zavNotify *) { return true; }
    virtual bool closeNotify(zavNotify *) { return true; }
    virtual bool fullScreenNotify(zavNotify *) { return true; }
    virtual bool printPreviewNotify(zavNotify *) { return true; }
    virtual bool ofdPrintPreviewNotify(zavNotify *) { return true; }
    virtual bool focusNotify(zavNotify *) { return true; }
    virtual bool pyrelClientVisibleNotify(zavNotify *) { return true; }
    // A subclass that overrides this again must call it for codes it doesn't know, or the window
    // operations above fall silent.
    bool dispatch(zavNotify *notify) override;
};

class KxWindowCoreNotify : public KWindowCoreNotify {
public:
    // Asks for an IKWindow because windowCoreNotify passes the sender on as one. The inherited
    // addCoreObject takes any core object, so callers have to keep to windows there themselves.
    KxWindowCoreNotify(IKWindow *window, QObject *owner, int kind = 3);

protected:
    virtual bool windowCoreNotify(IKWindow *, zavNotify *) { return true; }
    // The source of windowCoreNotify; a subclass that overrides coreNotify without calling this
    // one no longer gets the typed operation.
    bool coreNotify(zavNotify *notify) override;
};

class KxMainWindowCoreNotify : public KWindowCoreNotify {
public:
    KxMainWindowCoreNotify(IKMainWindow *window, QObject *owner, int kind = 3);

protected:
    virtual bool mainWinQueryCloseNotify(IKMainWindow *, zavNotify *) { return true; }
    virtual bool mainWinPositionNotify(IKMainWindow *, zavNotify *) { return true; }
    virtual bool mainWinCaptionNotify(IKMainWindow *, zavNotify *) { return true; }
    virtual bool mainWinCoreNotify(IKMainWindow *, zavNotify *) { return true; }
    // Position records have an operation in KWindowCoreNotify and so don't come to coreNotify; the
    // typed form needs this override of its own.
    bool positionNotify(zavNotify *notify) override;
    // Closing queries and captions have no operation in the window class, so they are told apart
    // here, and the remainder goes to mainWinCoreNotify.
    bool coreNotify(zavNotify *notify) override;
};

// Inherits the constructors unchanged, so the compiler accepts any core object; the caller must
// pass a task pane for the type in taskPaneCoreNotify to be true.
class KxTaskPaneCoreNotify : public KWindowCoreNotify {
public:
    using KWindowCoreNotify::KWindowCoreNotify;

protected:
    virtual bool taskPaneCoreNotify(IKTaskPane *, zavNotify *) { return true; }
    bool coreNotify(zavNotify *notify) override;
};

// Built straight on the base and without a dispatch of its own, so the view's codes are told apart
// in coreNotify.
class KxViewCoreNotify : public KCoreNotifyBase {
public:
    KxViewCoreNotify(IKView *view, QObject *owner, int kind = 3);

protected:
    virtual bool viewInvalidateNotify(IKView *, zavNotify *) { return true; }
    virtual bool viewGetViewZoomPointNotify(IKView *, zavNotify *) { return true; }
    virtual bool viewCoreNotify(IKView *, zavNotify *) { return true; }
    bool coreNotify(zavNotify *notify) override;
};

class KxAppCoreNotify : public KCoreNotifyBase {
public:
    KxAppCoreNotify(IKApplication *application, QObject *owner, int kind = 3);

protected:
    virtual bool appCoreNotify(IKApplication *, zavNotify *) { return true; }
    bool coreNotify(zavNotify *notify) override;
};

class KDocCoreNotify : public KCoreNotifyBase {
public:
    KDocCoreNotify(IKDocument *document, QObject *owner, int kind = 3);

protected:
    // The closing and saving operations get the record in its derived type; docAfterOpenNotify
    // leaves that cast to the override.
    virtual bool docQueryCloseNotify(IKDocument *, zavQueryCloseNotify *) { return true; }
    virtual bool docBeforeSaveNotify(IKDocument *, zavSaveNotify *) { return true; }
    virtual bool docAfterSaveNotify(IKDocument *, zavSaveNotify *) { return true; }
    virtual bool docAfterOpenNotify(IKDocument *, zavNotify *) { return true; } ///< arg: a zavOpenNotify
    virtual bool docDataChangedNotify(IKDocument *, zavNotify *) { return true; }
    virtual bool docEmbFontNotify(IKDocument *, zavNotify *) { return true; }
    // The one operation here that answers false unless overridden, and false keeps the sinks after
    // this one from hearing the record.
    virtual bool docSaveFailNotify(IKDocument *, zavNotify *) { return false; }
    virtual bool docCoreNotify(IKDocument *, zavNotify *) { return true; }
    // The base sorts out data changes before coreNotify, so docDataChangedNotify has to be fed
    // from here.
    bool dataChangedNotify(zavNotify *notify) override;
    bool coreNotify(zavNotify *notify) override;
};
// Adds no operation; deriving from this or from KDocCoreNotify comes to the same.
class KxDocumentCoreNotify : public KDocCoreNotify {
public:
    using KDocCoreNotify::KDocCoreNotify;
};

// ---- Collections; the operations carry the item's own type, so that one class can watch several ----

class KxDocumentsCoreNotify : public KCollectionCoreNotify {
public:
    using KCollectionCoreNotify::KCollectionCoreNotify;

protected:
    virtual bool addDocumentNotify(IKDocument *, zavNotify *) { return true; }
    virtual bool removeDocumentNotify(IKDocument *, zavNotify *) { return true; }
    virtual bool documentsActiveNotify(IKDocument *, zavNotify *) { return true; }
    // Three of the six item operations get a typed form. Deactivation and selection still arrive
    // as plain records, in the operations of KCollectionCoreNotify.
    bool addItemNotify(zavNotify *notify) override;
    bool removeItemNotify(zavNotify *notify) override;
    bool activeItemNotify(zavNotify *notify) override;
};

class KxMainWindowsCoreNotify : public KCollectionCoreNotify {
public:
    using KCollectionCoreNotify::KCollectionCoreNotify;

protected:
    virtual bool addMainWindowNotify(IKMainWindow *, zavNotify *) { return true; }
    virtual bool removeMainWindowNotify(IKMainWindow *, zavNotify *) { return true; }
    virtual bool mainWindowsActiveNotify(IKMainWindow *, zavNotify *) { return true; }
    bool addItemNotify(zavNotify *notify) override;
    bool removeItemNotify(zavNotify *notify) override;
    // Overriding this in a subclass replaces the step that leads to mainWindowsActiveNotify;
    // override the typed operation instead unless that is wanted.
    bool activeItemNotify(zavNotify *notify) override;
};

class KxWindowsCoreNotify : public KCollectionCoreNotify {
public:
    using KCollectionCoreNotify::KCollectionCoreNotify;

protected:
    virtual bool addWindowNotify(IKWindow *, zavNotify *) { return true; }
    virtual bool removeWindowNotify(IKWindow *, zavNotify *) { return true; }
    virtual bool windowsActiveNotify(IKWindow *, zavNotify *) { return true; }
    bool addItemNotify(zavNotify *notify) override;
    bool removeItemNotify(zavNotify *notify) override;
    bool activeItemNotify(zavNotify *notify) override;
};

class KxViewsCoreNotify : public KCollectionCoreNotify {
public:
    using KCollectionCoreNotify::KCollectionCoreNotify;

protected:
    virtual bool addViewNotify(IKView *, zavNotify *) { return true; }
    virtual bool removeViewNotify(IKView *, zavNotify *) { return true; }
    virtual bool viewsActiveNotify(IKView *, zavNotify *) { return true; }
    bool addItemNotify(zavNotify *notify) override;
    bool removeItemNotify(zavNotify *notify) override;
    bool activeItemNotify(zavNotify *notify) override;
};

// Types only adding and removing; a change of the active item stays with the plain
// activeItemNotify.
class KCommandBarsCoreNotify : public KCollectionCoreNotify {
public:
    using KCollectionCoreNotify::KCollectionCoreNotify;

protected:
    virtual bool addCommandBarNotify(IKCommandBar *, zavNotify *) { return true; }
    virtual bool removeCommandBarNotify(IKCommandBar *, zavNotify *) { return true; }
    bool addItemNotify(zavNotify *notify) override;
    bool removeItemNotify(zavNotify *notify) override;
};
