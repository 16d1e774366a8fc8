#pragma once
#include "core/base/notify_sink.h"
#include "core/base/ptr.h"
#include "core/markup/document_passwords.h"

#include <QObject>
#include <QStringList>

#include <functional>

class KVPresentation;

/// An embedded presentation that is open in this program, as a file in a folder of its own. Goes with its presentation.
/// Once that is saved elsewhere, it is a document like any other.
class KAxVynServer : public QObject, public KxDocumentCoreNotify {
    Q_OBJECT
public:
    /// saved: its file holds something new for the slide.
    KAxVynServer(KVPresentation *served, KVPresentation *container, std::function<void()> saved);

    /// Null for all that isn't embedded anywhere, or not any more. Also of those that only play in a show.
    static KVPresentation *containerOf(KVPresentation *presentation);
    /// The same by its file, opened or not.
    static KVPresentation *containerOf(const QString &path);
    /// Files of those that were opened from it or from one of them, also when they are closed again.
    static QStringList filesIn(KVPresentation *container);
    /// The passwords of the file around it; null where everybody can open that.
    static zbase::tv_stdptr<IKDocumentPasswords> lockAround(KVPresentation *served);
    /// It was opened, and may outlive the presentation around it.
    static void keepLockAround(KVPresentation *served);
    /// Whoever keeps the files tells in which presentation the object of one is now; null when it was deleted.
    static void setFinder(std::function<KVPresentation *(const QString &path)> find);
    /// "In the Budget Show". Objects within objects are called after the outermost file.
    static QString titleIn(KVPresentation *container);
    /// For a QTemporaryDir that holds its file.
    static QString folderTemplate();
    /// Whether it lies there, be it since a run that crashed.
    static bool isServedFile(const QString &path);

private:
    bool isServed() const;
    /// Its object may have moved to another presentation. False: it is nowhere.
    bool hasPlace();
    bool docBeforeSaveNotify(IKDocument *document, zavSaveNotify *notify) override;
    bool docAfterSaveNotify(IKDocument *document, zavSaveNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

    KVPresentation *const m_served;
    IKCoreObject *m_container;
    const QString m_path;
    const std::function<void()> m_saved;
};
