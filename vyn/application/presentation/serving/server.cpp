/*
 * Ties an embedded presentation, opened as a file in a temporary folder, to the presentation that
 * contains it. It listens to both: a save of the served file is checked and adjusted beforehand
 * and reported through m_saved afterwards, and the end of the container leads to a search for a
 * new one or to closing. The finder tells which presentation holds a file; it and the list of
 * served paths are shared by all servers of the program. The notifications have an effect only
 * while the presentation still has the path it was opened with.
 */
#include "vyn/application/presentation/serving/server.h"

#include "core/app/dialog/message_box.h"
#include "core/base/notify_records.h"
#include "core/runtime/texts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/saving/presentation_saving.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/model/document/passwords.h"
#include "vyn/model/document/presentation.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <algorithm>

static std::function<KVPresentation *(const QString &path)> s_find;
static QStringList s_served; ///< in this run

KAxVynServer::KAxVynServer(KVPresentation *served, KVPresentation *container, std::function<void()> saved)
    : QObject(&served->notices())
    , KxDocumentCoreNotify(served, this)
    , m_served(served)
    , m_container(container)
    , m_path(served->fullPath())
    , m_saved(std::move(saved))
{
    addCoreObject(m_container);
    if (!s_served.contains(m_path))
        s_served.append(m_path);
}

bool KAxVynServer::isServed() const { return m_served->fullPath() == m_path; }

// Asks the finder anew at each call. A container that the object has moved to is listened to as
// well, since its end counts from now on.
bool KAxVynServer::hasPlace()
{
    KVPresentation *now = containerOf(m_served);
    if (now && now != m_container) {
        m_container = now;
        addCoreObject(m_container);
    }
    return now;
}

void KAxVynServer::setFinder(std::function<KVPresentation *(const QString &path)> find) { s_find = std::move(find); }

KVPresentation *KAxVynServer::containerOf(KVPresentation *presentation) { return containerOf(presentation->fullPath()); }

// The finder is asked only for paths in the temporary folders; for others, or before setFinder,
// the answer is null.
KVPresentation *KAxVynServer::containerOf(const QString &path) { return s_find && isServedFile(path) ? s_find(path) : nullptr; }

// Climbs until a container has no container itself. With C in B and B in A, the path of C gives A.
// A path that is in nothing gives null.
static KVPresentation *outermostAround(const QString &path)
{
    KVPresentation *outer = KAxVynServer::containerOf(path);
    while (KVPresentation *next = outer ? KAxVynServer::containerOf(outer) : nullptr)
        outer = next;
    return outer;
}

// Compares with the outermost presentation around each file, looked up now, so files whose object
// has moved follow it. Nothing is taken out of s_served, which is why closed ones still count.
QStringList KAxVynServer::filesIn(KVPresentation *container)
{
    QStringList files;
    std::copy_if(s_served.cbegin(), s_served.cend(), std::back_inserter(files), [container](const QString &path) { return outermostAround(path) == container; });
    return files;
}

static zbase::tv_stdptr<IKDocumentPasswords> passwordsAround(KVPresentation *served)
{
    KVPresentation *outer = outermostAround(served->saving().source()); // also of what could only be read in part
    return passwordsOf(outer ? outer->coreDocument() : nullptr);
}

void KAxVynServer::keepLockAround(KVPresentation *served) { served->saving().passwordsAround = passwordsAround(served); }

zbase::tv_stdptr<IKDocumentPasswords> KAxVynServer::lockAround(KVPresentation *served)
{
    // What is around the file now comes first. The passwords stored by keepLockAround step in only
    // when none are found and the source is a served file. An empty open password counts as no
    // lock.
    const auto present = passwordsAround(served), passwords = present || !isServedFile(served->saving().source()) ? present : served->saving().passwordsAround;
    return passwords && !passwords->openPassword().isEmpty() ? passwords : nullptr;
}

QString KAxVynServer::titleIn(KVPresentation *container)
{
    constexpr int Longest = 60; // it becomes the name of a file
    const QString name = QFileInfo(container->fullPath()).completeBaseName();
    // Each server is a child of its presentation's notices, so finding one here means that the
    // container was opened from an object too. Its name is then taken as it is, without wrapping
    // it in the phrase a second time.
    const auto *outer = container->notices().findChild<KAxVynServer *>();
    return outer && outer->isServed() ? name : tr("In the %1 Show").arg(name.left(Longest));
}

static QString folderStart() { return QDir::tempPath() + QLatin1String("/vyn-object-"); }

// The process id keeps runs apart, and QTemporaryDir replaces the XXXXXX: process 4711 gets a
// folder like vyn-object-4711-aB3dE9.
QString KAxVynServer::folderTemplate() { return folderStart() + QStringLiteral("%1-XXXXXX").arg(QCoreApplication::applicationPid()); }

bool KAxVynServer::isServedFile(const QString &path) { return path.startsWith(folderStart()); }

bool KAxVynServer::docBeforeSaveNotify(IKDocument *document, zavSaveNotify *notify)
{
    auto &request = *static_cast<KSaveRequest *>(notify->request);
    // Saves of other documents, of a presentation that already lives elsewhere, or to a new path
    // go on unchanged.
    if (dynamic_cast<KVPresentation *>(document) != m_served || !isServed() || (request.saveAs && request.path != m_path))
        return true;
    if (!hasPlace()) {
        static const NamedText gone { "The object that held this presentation is gone. Save it as a file of its own." };
        if (!request.quiet)
            m_served->application()->showMessageBox(gone.text(), BoxWarning);
        notify->result = STG_E_PATHNOTFOUND; // people are asked for another place
        return false;
    }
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
    // A container that the object has left is still listened to, but once hasPlace has noticed the
    // move it no longer equals m_container and is passed over.
    if (notify->sender == m_container && isServed()) {
        // Its slide is gone, if it isn't in another presentation. People were asked before; here others are in the middle of closing.
        const auto follow = [this, served = zbase::tv_stdptr<KVPresentation>(m_served)] {
            if (!hasPlace())
                served->Close(VARIANT_FALSE);
        };
        // Queued, so that the search runs after the closing has gone back to the event loop. With
        // this server as context the call is dropped if the server goes first, and the captured
        // pointer keeps the presentation there during Close.
        QMetaObject::invokeMethod(this, follow, Qt::QueuedConnection);
    }
    return true;
}
