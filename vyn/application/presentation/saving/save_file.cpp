// Puts a presentation onto the disk without endangering what is there.
#include "core/base/filter_medium.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/presentation/saving/save.h"
#include "vyn/io/import/load_callbacks.h"
#include "vyn/model/document/presentation.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <csignal>

#include <fcntl.h>
#include <unistd.h>

namespace {

/// An empty file in the folder that nobody else may read. Empty when the folder takes none.
QString makeFileBeside(const QString &path)
{
    const QFileInfo target(path);
    const QString real = target.exists() ? target.canonicalFilePath() : target.absoluteFilePath();
    for (int i = 0; i < 100; ++i) {
        const QString name =
            QStringLiteral("%1/.~%2-%3.tmp").arg(QFileInfo(real).path()).arg(QCoreApplication::applicationPid()).arg(i);
        const int file = ::open(QFile::encodeName(name).constData(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
        if (file >= 0) {
            ::close(file);
            return name;
        }
        if (errno != EEXIST)
            return {};
    }
    return {};
}

/// What a run left behind that ended while it saved. People on other machines may be at work here: theirs are younger.
void removeLeftovers(const QString &folder)
{
    constexpr int Minutes = 10;
    const QDateTime old = QDateTime::currentDateTime().addSecs(-60 * Minutes);
    for (const QFileInfo &file : QDir(folder).entryInfoList({ QStringLiteral(".~*-*.tmp") }, QDir::Files | QDir::Hidden)) {
        const qint64 process = file.fileName().mid(2).section('-', 0, 0).toLongLong();
        if (process > 0 && file.lastModified() < old && kill(pid_t(process), 0) && errno == ESRCH)
            QFile::remove(file.absoluteFilePath());
    }
}

bool writeWhole(const QString &path, const QByteArray &content)
{
    QFile file(path);
    const bool written = file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush();
    file.close();
    return written && SUCCEEDED(_XFlushFileBuffers(wstr(path)));
}

/// For files that may be changed in a folder that may not: their content has to change in place.
HRESULT overwrite(const QString &target, const QString &source)
{
    QFile old(target), fresh(source);
    if (!old.open(QIODevice::ReadOnly) || !fresh.open(QIODevice::ReadOnly))
        return STG_E_ACCESSDENIED;
    const QByteArray before = old.readAll();
    old.close();
    if (writeWhole(target, fresh.readAll()))
        return S_OK;
    writeWhole(target, before);
    return STG_E_WRITEFAULT;
}

/// Removes the file unless it has become the document.
class TemporaryFile {
public:
    explicit TemporaryFile(QString path)
        : path(std::move(path))
    {
    }
    ~TemporaryFile() { QFile::remove(path); }
    TemporaryFile(const TemporaryFile &) = delete;
    const QString path;
};

}

HRESULT writePresentationFile(KVPresentation *presentation, const QString &path, int format, FileRights rights)
{
    const PerfProxy::KEnvState measured("KVPresentation::saveToMedium");
    if (!QFileInfo(path).dir().exists())
        return STG_E_PATHNOTFOUND;
    KVApplication *application = presentation->application();
    const QString beside = makeFileBeside(path);
    const TemporaryFile temporary(beside.isEmpty() ? KTemporaryFileHelper::GenerateFile() : beside);
    if (temporary.path.isEmpty())
        return STG_E_ACCESSDENIED;

    tagFILTERMEDIUM file;
    file.kind = MediumFile;
    file.name = bstrFrom(temporary.path);
    const KFilterMediumGuardian guardian(file);
    const auto notifier =
        zbase::adoptPtr(zbase::KComObject<KVynFilterEventNotifyImp>::create(application, presentation, path));
    application->beginFileOperation();
    KVynFilterService &filters = application->presentations()->filterService();
    HRESULT hr = filters.save(&file, format, notifier.get(), presentation->coreDocument());
    application->endFileOperation();
    // What can't be opened again must not take the place of what can.
    if (SUCCEEDED(hr) && !filters.isRecognisedMedium(&file))
        hr = STG_E_WRITEFAULT;
    if (FAILED(hr))
        return hr;
    if (beside.isEmpty())
        return overwrite(path, temporary.path);
    removeLeftovers(QFileInfo(beside).path());
    KFileReplacement replacement(path, temporary.path);
    hr = replacement.prepare(rights);
    if (SUCCEEDED(hr))
        hr = replacement.replace();
    if (SUCCEEDED(hr))
        replacement.flush();
    return hr;
}
