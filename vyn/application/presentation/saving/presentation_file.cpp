#include "vyn/application/presentation/saving/presentation_file.h"

#include "core/base/files_beside.h"
#include "core/base/old_file.h"
#include "core/base/temporary_files.h"
#include "core/drawing/link_folder.h"
#include "core/markup/media_apart.h"
#include "core/runtime/gpcrypt.h"
#include "core/runtime/log.h"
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

#include <QFile>
#include <QFileInfo>
#include <QStorageInfo>

#include <limits>

namespace {

/// Looks for room while a file is written: nobody knows before how much it takes. A stranger's film may be of any length: nothing goes for what has no room all the same.
class WorkWithRoom final : public zbase::KUnknown<IBreakIO> {
public:
    /// written: where the new file grows.
    WorkWithRoom(IBreakIO *work, IKSnapshot *snapshot, const QString &path, const QString &written, const QString &backups)
        : m_work(work)
        , m_snapshot(snapshot)
        , m_written(written)
        , m_backups(QStorageInfo(QFileInfo(path).path()) == QStorageInfo(backups) ? backups : QString())
    {
        learnSize();
    }
    BOOL IsCancelled() override // asked before each piece
    {
        if (!m_size)
            learnSize();
        if (m_mayMakeRoom)
            backup::makeRoom(m_backups, m_size - QFileInfo(m_written).size());
        return m_work && m_work->IsCancelled();
    }
    HRESULT AddProgressTotal(uint64_t count) override { return m_work ? m_work->AddProgressTotal(count) : S_OK; }
    HRESULT StepProgress(uint64_t amount) override { return m_work ? m_work->StepProgress(amount) : S_OK; }
    void SetProgressPercent(uint64_t percent) override
    {
        if (m_work)
            m_work->SetProgressPercent(percent);
    }

private:
    /// Some formats know it only once all of the file is made.
    void learnSize()
    {
        constexpr qint64 ForOthers = 32 << 20; ///< other programs write there, too
        m_size = m_snapshot->size();
        // Where all has room, nobody looks again at each piece: homes on servers answer slowly.
        m_mayMakeRoom = m_size && !m_backups.isEmpty() && roomIn(m_backups) < m_size + ForOthers && backup::canMakeRoom(m_backups, m_size);
    }

    IBreakIO *const m_work;
    IKSnapshot *const m_snapshot;
    const QString m_written, m_backups;
    qint64 m_size = 0;
    bool m_mayMakeRoom = false;
};

}

KPresentationFile::KPresentationFile(const QString &path, FileRights rights)
    : m_path(path)
    , m_file(path, rights)
{
}

KPresentationFile::~KPresentationFile()
{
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
    if (!type)
        return IoUnknownFormat;
    if (format == FormatCustom) {
        m_custom = presentation;
        format = FormatPptx;
    }
    HRESULT hr = m_file.begin();
    m_isBeside = SUCCEEDED(hr);
    if (hr == STG_E_ACCESSDENIED && mayOverwrite(m_path)) {
        m_temporary = KTemporaryFileHelper::GenerateFile();
        hr = m_temporary.isEmpty() ? STG_E_MEDIUMFULL : S_OK;
    }
    if (FAILED(hr))
        return hr;
    m_medium.kind = MediumFile;
    m_medium.name = bstrFrom(m_isBeside ? m_file.name() : m_temporary);

    presentation->title(); // backups have today's, too, or it would stay the old one after a crash
    KVApplication *application = presentation->application();
    m_backups = application->autoRecoverFolder();
    const auto notifier =
        zbase::adoptPtr(zbase::KComObject<KVynFilterEventNotifyImp>::create(application, m_path));
    m_reader = KVynFilterService::readerOf(format);
    const drawing::WrittenForOthers asOthersSeeIt;
    application->beginFileOperation();
    hr = KVynFilterService::beginSnapshot(format, notifier.get(), presentation->coreDocument(), m_snapshot.put());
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
    const drawing::WrittenForOthers asOthersSeeIt;
    m_described = m_snapshot->describe(seconds);
    m_inTurn = false;
    return m_described;
}

void KPresentationFile::describeRest()
{
    takeTurn(std::numeric_limits<double>::infinity());
}

HRESULT KPresentationFile::write(IBreakIO *work)
{
    if (!m_originals.isEmpty())
        backup::keepOriginal(m_originals, m_path);
    if (m_isBeside)
        removeLeftovers(QFileInfo(m_path).path());
    const HRESULT hr = writeNew(work);
    if (FAILED(hr))
        QFile::resize(bstrToQString(m_medium.name), 0); // while people are told to make room, it takes none
    return hr;
}

HRESULT KPresentationFile::writeBeside(KPptBreakIO *work)
{
    constexpr double Turn = 0.012;
    HRESULT described = S_FALSE;
    while (described == S_FALSE)
        described = work->takeTurn([this] { return takeTurn(Turn); });
    return SUCCEEDED(described) ? write(work) : described;
}

HRESULT KPresentationFile::writeNew(IBreakIO *work)
{
    const auto isStopped = [work] { return work && work->IsCancelled(); };
    const opc::MissingMedia missing;
    const drawing::WrittenForOthers asOthersSeeIt;
    const auto withRoom = zbase::adoptPtr(new WorkWithRoom(work, m_snapshot.get(), m_path, bstrToQString(m_medium.name), m_backups));
    const HRESULT hr = m_snapshot->write(&m_medium, withRoom.get());
    if (FAILED(hr))
        return hr;
    m_missing = missing.names();
    // What can't be opened again must not take the place of what can.
    const bool canRead = isStopped() || m_reader.canRead(&m_medium, work);
    if (isStopped())
        return IoStoppedByUser;
    if (!canRead)
        return E_FAIL;
    if (mayComeFromOthers(m_path))
        m_contents = ReadContents::known(zrt::gpcrypt::digestOfFile(bstrToQString(m_medium.name)));
    return m_isBeside ? m_file.prepare() : S_OK;
}

HRESULT KPresentationFile::place(const FileFacts &known)
{
    if (m_custom)
        return saveCustomDocument(m_custom.get(), m_path, &m_medium);
    const HRESULT hr = m_isBeside ? m_file.place(known) : FileFacts::of(m_path).isSameFile(known) ? STG_E_ACCESSDENIED : FileChanged;
    return hr == STG_E_ACCESSDENIED && mayOverwrite(m_path) ? overwrite() : hr;
}

HRESULT KPresentationFile::overwrite()
{
    const QFileInfo target(m_path);
    const QString title = QCoreApplication::translate("vyn_vynuil", "Saving: %1").arg(target.fileName());
    // Whoever is interrupted leaves half a file there. Until it is whole, the next start offers this one.
    const QString safe = backup::nameFor(m_backups, m_path, QLatin1Char('.') + target.suffix());
    bool isSafe = false;
    makeParts(title, 1, [&](int) { isSafe = !safe.isEmpty() && SUCCEEDED(copyWholeFile(bstrToQString(m_medium.name), safe, FileRights::OwnerOnly)); });
    if (isSafe) {
        noteBackedUpDocument(safe, m_path);
        backup::hold(safe);
    }
    HRESULT hr = S_OK;
    bool isWhole = true;
    makeParts(title, 1, [&](int) { hr = overwriteFile(m_path, bstrToQString(m_medium.name), &isWhole); });
    if (isSafe && isWhole)
        backup::remove(safe);
    return hr;
}
