#include "vyn/application/presentation/saving/presentation_file.h"

#include "core/base/disk_space.h"
#include "core/base/server_files.h"
#include "core/base/temporary_files.h"
#include "core/markup/media_apart.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/log.h"
#include "core/runtime/thread_pool.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/opening/custom_documents.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/io/filters/long_work.h"
#include "vyn/io/import/load_callbacks.h"
#include "vyn/model/document/presentation.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include <cerrno>
#include <limits>

#include <fcntl.h>
#include <unistd.h>

namespace {

/// An empty file in the folder that nobody else may read. Empty when the folder takes none.
QString makeTempFileName(const QString &path)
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

bool writeWhole(const QString &path, const QByteArray &content)
{
    QFile file(path);
    const bool written = file.open(QIODevice::WriteOnly) && file.write(content) == content.size() && file.flush();
    file.close();
    return written && SUCCEEDED(_XFlushFileBuffers(wstr(path)));
}

}

KPresentationFile::KPresentationFile(const QString &path, FileRights rights)
    : m_path(path)
    , m_rights(rights)
{
}

KPresentationFile::~KPresentationFile()
{
    // Unless it has become the document.
    if (!m_temporary.isEmpty())
        QFile::remove(m_temporary);
}

HRESULT KPresentationFile::take(KVPresentation *presentation, int format)
{
    const HRESULT hr = begin(presentation, format);
    return SUCCEEDED(hr) ? takeTurn(std::numeric_limits<double>::infinity()) : hr;
}

HRESULT KPresentationFile::begin(KVPresentation *presentation, int format)
{
    const PerfProxy::KEnvState measured("KVPresentation::takeSnapshot");
    const FileType *type = fileType(format);
    if (!QFileInfo(m_path).dir().exists())
        return STG_E_PATHNOTFOUND;
    if (!type)
        return IoUnknownFormat;
    if (format == FormatCustom) {
        m_custom = presentation;
        format = FormatPptx;
    }
    m_temporary = makeTempFileName(m_path);
    m_isBeside = !m_temporary.isEmpty();
    if (m_isBeside)
        removeLeftovers(QFileInfo(m_temporary).path());
    else
        m_temporary = KTemporaryFileHelper::GenerateFile();
    if (m_temporary.isEmpty())
        return STG_E_ACCESSDENIED;
    m_medium.kind = MediumFile;
    m_medium.name = bstrFrom(m_temporary);
    m_replacement = std::make_shared<KFileReplacement>(m_path, m_temporary);

    presentation->title(); // backups have today's, too, or it would stay the old one after a crash
    KVApplication *application = presentation->application();
    m_backups = application->autoRecoverFolder();
    const auto notifier =
        zbase::adoptPtr(zbase::KComObject<KVynFilterEventNotifyImp>::create(application, m_path));
    m_reader = KVynFilterService::readerOf(format);
    application->beginFileOperation();
    const HRESULT hr =
        KVynFilterService::beginSnapshot(format, notifier.get(), presentation->coreDocument(), m_snapshot.put());
    application->endFileOperation();
    m_described = SUCCEEDED(hr) ? HRESULT(S_FALSE) : hr;
    return hr;
}

HRESULT KPresentationFile::takeTurn(double seconds)
{
    // Describing opens no step, but nobody should have to rely on that.
    if (m_described != S_FALSE || m_inTurn)
        return m_described;
    m_inTurn = true;
    m_described = m_snapshot->describe(seconds);
    m_inTurn = false;
    return m_described;
}

HRESULT KPresentationFile::describe(KPptBreakIO *work)
{
    constexpr double Turn = 0.012;
    HRESULT hr = S_FALSE;
    while (hr == S_FALSE)
        hr = work->takeTurn([this] { return takeTurn(Turn); });
    return hr;
}

void KPresentationFile::describeRest()
{
    takeTurn(std::numeric_limits<double>::infinity());
}

HRESULT KPresentationFile::write(IBreakIO *work)
{
    if (!m_originals.isEmpty())
        backup::keepOriginal(m_originals, m_path);
    backup::makeRoomFor(m_path, m_backups);
    const auto isStopped = [work] { return work && work->IsCancelled(); };
    const opc::MissingMedia missing;
    const HRESULT hr = m_snapshot->write(&m_medium, work);
    if (FAILED(hr)) {
        QFile::remove(m_temporary); // while people are told to make room, it takes none
        return hr;
    }
    m_missing = missing.names();
    // What can't be opened again must not take the place of what can.
    const bool canRead = isStopped() || m_reader.canRead(&m_medium, work);
    if (isStopped())
        return IoStoppedByUser;
    if (!canRead)
        return E_FAIL;
    return m_isBeside ? m_replacement->prepare(m_rights) : S_OK;
}

HRESULT KPresentationFile::place()
{
    if (m_custom)
        return saveCustomDocument(m_custom.get(), m_path, &m_medium);
    if (!m_isBeside)
        return overwrite();
    const auto answer = std::make_shared<HRESULT>(STG_E_WRITEFAULT);
    const HRESULT hr = askServer(m_path, [answer, written = m_replacement] { *answer = written->replace(); }) ? *answer : STG_E_WRITEFAULT;
    // In public folders people may write each other's files, but not take their place.
    if (hr == E_ACCESSDENIED && QFileInfo(m_path).isWritable())
        return overwrite();
    if (SUCCEEDED(hr)) {
        m_temporary.clear();
        zavlite::KThreadPool::globalInstance()->post([written = m_replacement] { written->flush(); });
    }
    return hr;
}

/// For files that may be changed in a folder that may not: their content has to change in place.
HRESULT KPresentationFile::overwrite()
{
    const QFileInfo target(m_path);
    if (!target.exists())
        return STG_E_ACCESSDENIED;
    const QString title = QCoreApplication::translate("vyn_vynuil", "Saving: %1").arg(target.fileName());
    // Whoever is interrupted leaves half a file there. Until it is whole, the next start offers this one.
    const QString safe = backup::nameFor(m_backups, m_path, QLatin1Char('.') + target.suffix());
    bool isSafe = false;
    makeParts(title, 1, [&](int) { isSafe = !safe.isEmpty() && QFile::rename(m_temporary, safe); });
    if (isSafe) {
        m_temporary = safe;
        noteBackedUpDocument(safe, m_path);
        backup::hold(safe);
    }
    HRESULT hr = S_OK;
    bool isWhole = true;
    makeParts(title, 1, [&](int) { hr = writeInPlace(&isWhole); });
    if (isSafe && isWhole)
        backup::remove(safe);
    else if (isSafe)
        m_temporary.clear(); // it stays
    return hr;
}

HRESULT KPresentationFile::writeInPlace(bool *isWhole) const
{
    QFile old(m_path), fresh(m_temporary);
    if (!openToRead(old) || !fresh.open(QIODevice::ReadOnly))
        return STG_E_ACCESSDENIED;
    if (!opc::RandomAccess::leaveFile(m_path))
        return STG_E_MEDIUMFULL;
    const QByteArray before = old.readAll(), now = fresh.readAll();
    if (before.size() != old.size() || now.size() != fresh.size())
        return STG_E_READFAULT;
    old.close();
    if (writeWhole(m_path, now))
        return S_OK;
    const bool isFull = isDiskFull(m_path);
    *isWhole = writeWhole(m_path, before);
    return isFull ? STG_E_MEDIUMFULL : STG_E_WRITEFAULT;
}
