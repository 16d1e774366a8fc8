#include "vyn/automation/shapes/media/opened_objects.h"

#include "core/app/dialog/open_outside.h"
#include "core/drawing/shape.h"
#include "core/layer/document_rights.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/automation/shapes/media/object_update.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QSaveFile>
#include <QTimer>
#include <QUrl>

OpenedObjects &OpenedObjects::get()
{
    static OpenedObjects objects;
    return objects;
}

OpenedObjects::OpenedObjects()
{
    // Programs write in several steps, and often put a new file in the place of the old one.
    constexpr int UntilWritten = 300;
    auto *timer = new QTimer(&m_watcher);
    timer->setSingleShot(true);
    timer->setInterval(UntilWritten);
    const auto start = [timer] { timer->start(); };
    QObject::connect(&m_watcher, &QFileSystemWatcher::fileChanged, timer, start);
    QObject::connect(&m_watcher, &QFileSystemWatcher::directoryChanged, timer, start);
    QObject::connect(timer, &QTimer::timeout, timer, [this] { takeBack(); });
}

static HRESULT openFile(const QUrl &target)
{
    constexpr HRESULT results[] = { S_OK, S_FALSE, E_FAIL }; // opened, refused, failed
    return results[openOutside(nullptr, target)];
}

/// Whole or not at all: what lies there comes back into the presentation.
bool OpenedObjects::Object::write(const QByteArray &present)
{
    QSaveFile file(path);
    if (!file.open(QIODevice::WriteOnly) || file.write(present) != present.size() || !file.commit())
        return false;
    bytes = present;
    saved = QFileInfo(path).lastModified();
    return true;
}

/// Office programs put a file beside the one that they have open.
static bool isInUse(const QTemporaryDir &folder)
{
    const QStringList signs { QStringLiteral(".~lock.*"), QStringLiteral("~$*") };
    return !QDir(folder.path()).entryList(signs, QDir::Files | QDir::Hidden).isEmpty();
}

HRESULT OpenedObjects::open(KVPresentation *presentation, drawing::AbstractShape *shape)
{
    takeBack();
    const EmbeddedFile file = KVynOleCoreObject(shape).file();
    if (file.name.isEmpty())
        return E_FAIL;
    if (file.isLinked) {
        zbase::tv_bstr folder;
        presentation->get_Path(folder.put());
        return openFile(outsideTarget(file.name, folder.toQString()));
    }
    for (Object &object : m_objects) {
        if (object.shape.get() != shape || !QFile::exists(object.path))
            continue;
        // Undo and others change it, too. What is saved from an old copy would take the place of the present one.
        if (object.bytes != file.bytes && !isInUse(object.folder) && !object.write(file.bytes))
            return STG_E_ACCESSDENIED;
        return openFile(QUrl::fromLocalFile(object.path));
    }
    m_objects.emplace_back();
    Object &object = m_objects.back();
    object.path = object.folder.filePath(file.name);
    object.presentation = presentation->coreDocument()->identity();
    object.shape = ObjectRef<drawing::AbstractShape>(shape);
    const HRESULT hr = object.write(file.bytes) ? openFile(QUrl::fromLocalFile(object.path)) : STG_E_ACCESSDENIED;
    if (hr != S_OK) {
        m_objects.pop_back();
        return hr;
    }
    m_watcher.addPaths({ object.path, object.folder.path() });
    return S_OK;
}

static KVPresentation *findPresentation(const QString &identity)
{
    KVPresentations *all = KVApplication::getInstance()->presentations();
    for (uint32_t i = 0; KVPresentation *presentation = all->presentationAt(i); ++i) {
        if (presentation->coreDocument()->identity() == identity)
            return presentation;
    }
    return nullptr;
}

void OpenedObjects::takeBack()
{
    m_objects.remove_if([](const Object &object) { return !findPresentation(object.presentation); });
    for (Object &object : m_objects) {
        const QDateTime saved = QFileInfo(object.path).lastModified();
        QFile file(object.path);
        const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
        m_watcher.addPath(object.path);
        KVPresentation *presentation = findPresentation(object.presentation);
        const bool isSaved = bytes != object.bytes || saved != object.saved;
        if (bytes.isEmpty() || !isSaved || !mayDo(presentation, RightEdit) || !getSlideBase(object.shape.get()))
            continue;
        // Saved as it was, it still counts when the presentation has gone back to another version.
        if (bytes != KVynOleCoreObject(object.shape.get()).file().bytes)
            updateObject(presentation, object.shape.get(), { QFileInfo(object.path).fileName(), bytes }, ObjectPicture::Later);
        object.bytes = bytes;
        object.saved = saved;
    }
}

QStringList OpenedObjects::stillOpen(KVPresentation *presentation)
{
    takeBack();
    QStringList names;
    for (const Object &object : m_objects) {
        if (isInUse(object.folder) && object.presentation == presentation->coreDocument()->identity())
            names.append(QFileInfo(object.path).fileName());
    }
    return names;
}
