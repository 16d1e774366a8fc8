#pragma once
#include "core/base/notify_sink.h"

#include <QObject>

#include <functional>

class KVPresentation;

/// An embedded presentation that is open in this program, as a file in a folder of its own. Goes with its presentation.
/// Once that is saved elsewhere, it is a document like any other.
class KAxVynServer : public QObject, public KxDocumentCoreNotify {
    Q_OBJECT
public:
    /// saved: its file holds something new for the slide.
    KAxVynServer(KVPresentation *served, KVPresentation *container, std::function<void()> saved);

    /// "In the Budget Show". Objects within objects are called after the outermost file.
    static QString titleIn(KVPresentation *container);

private:
    bool isServed() const;
    bool docBeforeSaveNotify(IKDocument *document, zavSaveNotify *notify) override;
    bool docAfterSaveNotify(IKDocument *document, zavSaveNotify *notify) override;
    bool destroyNotify(zavNotify *notify) override;

    KVPresentation *const m_served;
    IKCoreObject *const m_container;
    const QString m_path;
    const std::function<void()> m_saved;
};
