#include "vyn/application/presentation/serving/server.h"

#include "core/base/notify_records.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/save.h"

#include <QCoreApplication>
#include <QFileInfo>

KAxVynServer::KAxVynServer(KVPresentation *served, KVPresentation *container, std::function<void()> saved)
    : QObject(&served->notices())
    , KxDocumentCoreNotify(served, this)
    , m_served(served)
    , m_container(static_cast<vynoldapi::_Presentation *>(container))
    , m_path(served->fullPath())
    , m_saved(std::move(saved))
{
    addCoreObject(m_container);
}

bool KAxVynServer::isServed() const { return m_served->fullPath() == m_path; }

QString KAxVynServer::titleIn(KVPresentation *container)
{
    constexpr int Longest = 60; // it becomes the name of a file
    const QString name = QFileInfo(container->fullPath()).completeBaseName();
    const auto *outer = container->notices().findChild<KAxVynServer *>();
    return outer && outer->isServed() ? name : tr("In the %1 Show").arg(name.left(Longest));
}

bool KAxVynServer::docBeforeSaveNotify(IKDocument *document, zavSaveNotify *notify)
{
    auto &request = *static_cast<KSaveRequest *>(notify->request);
    if (dynamic_cast<KVPresentation *>(document) != m_served || !isServed() || (request.saveAs && request.path != m_path))
        return true;
    request.addToRecentFiles = false;
    // Whoever may open the container sees its slides. A locked object would only be lost to them.
    request.hasPassword = true;
    request.password.clear();
    return true;
}

bool KAxVynServer::docAfterSaveNotify(IKDocument *document, zavSaveNotify *)
{
    if (dynamic_cast<KVPresentation *>(document) == m_served && isServed())
        m_saved();
    return true;
}

bool KAxVynServer::destroyNotify(zavNotify *notify)
{
    // Its slide is gone. People were asked before; here others are in the middle of closing.
    if (notify->sender == m_container && isServed()) {
        QMetaObject::invokeMethod(qApp, [served = zbase::tv_stdptr<KVPresentation>(m_served)] { served->Close(VARIANT_FALSE); }, Qt::QueuedConnection);
    }
    return true;
}
