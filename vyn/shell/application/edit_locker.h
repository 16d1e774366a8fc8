#pragma once
#include "core/base/notify_sink.h"

#include <QHash>
#include <QObject>

class KxMainWindow;
class QKeySequence;

/// Keeps people from editing a document while another program works in it for them. They can look at it, scroll, and go
/// to other documents. That program's own calls pass.
class KxVynEditLocker : public QObject {
public:
    enum Mode { Unlocked, Strict, Usual }; ///< strict: no scrolling either

    KxVynEditLocker(QObject *parent, IKCoreObject *documents, IKCoreObject *windows);

    /// Doesn't nest: one unlockDocument is enough. tells: people hear why nothing happens.
    void lockDocument(IKDocument *document, Mode mode, bool tells);
    void unlockDocument(IKDocument *document);
    Mode lockMode(IKDocument *document) const { return m_locks.value(document).mode; }
    /// That another program works in the presentation, for people who just tried something.
    void tellWhy();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    struct Lock {
        Mode mode = Unlocked;
        bool tells = false;
    };
    class Documents final : public KxDocumentsCoreNotify {
    public:
        Documents(IKCoreObject *documents, KxVynEditLocker *locker)
            : KxDocumentsCoreNotify(documents, nullptr)
            , m_locker(locker)
        {
        }

    private:
        bool removeDocumentNotify(IKDocument *document, zavNotify *) override
        {
            m_locker->unlockDocument(document);
            return true;
        }
        KxVynEditLocker *const m_locker;
    };
    class Windows final : public KxWindowsCoreNotify {
    public:
        Windows(IKCoreObject *windows, KxVynEditLocker *locker)
            : KxWindowsCoreNotify(windows, nullptr)
            , m_locker(locker)
        {
        }

    private:
        bool windowsActiveNotify(IKWindow *, zavNotify *) override
        {
            m_locker->follow();
            return true;
        }
        KxVynEditLocker *const m_locker;
    };

    void follow();
    bool blocks(QObject *watched, QEvent *event, Mode mode) const;
    bool mayPass(const QKeySequence &shortcut) const;
    static void setChromeEnabled(KxMainWindow *window, bool enabled);

    QHash<IKDocument *, Lock> m_locks;
    Documents m_documents;
    Windows m_windows;
};
