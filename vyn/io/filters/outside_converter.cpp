#include "vyn/io/filters/outside_converter.h"

#include "core/base/com_object.h"
#include "core/base/files.h"
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/markup/content_events.h"
#include "core/markup/open_document_lock.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/product.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/registration.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFile>
#include <QFileInfo>
#include <QLockFile>
#include <QProcess>
#include <QStandardPaths>
#include <QTemporaryDir>

#include <signal.h>
#include <unistd.h>

namespace {

constexpr int Look = 100; ///< milliseconds

/// Ends together with all that it started.
class Group : public QProcess {
public:
    void end()
    {
        if (state() == NotRunning)
            return;
        ::kill(-pid_t(processId()), SIGKILL);
        waitForFinished(-1);
    }

private:
    void setupChildProcess() override { ::setpgid(0, 0); }
};

/// What the setting says, such as "convert --from {file} --to {kind} --into {folder} --profile {profile}"; empty when that
/// program isn't installed. No shell reads it.
QStringList converterCommand()
{
    QStringList words = zrt::configs::getString(QStringLiteral("Support/ConverterCommand")).simplified().split(QLatin1Char(' '), Qt::SkipEmptyParts);
    const QString program = words.isEmpty() ? QString() : QStandardPaths::findExecutable(words.first());
    if (program.isEmpty())
        return {};
    words.first() = program;
    return words;
}

bool isCancelled(IBreakIO *work) { return work && work->IsCancelled(); }

HRESULT run(const QStringList &command, IBreakIO *work)
{
    constexpr qint64 Longest = 180000;
    QElapsedTimer time;
    Group process;
    process.setStandardOutputFile(QProcess::nullDevice());
    process.setStandardErrorFile(QProcess::nullDevice());
    process.setStandardInputFile(QProcess::nullDevice());
    process.start(command.first(), command.mid(1));
    time.start();
    while (!process.waitForFinished(Look)) {
        if (process.state() == QProcess::NotRunning)
            return E_FAIL;
        if (isCancelled(work) || time.elapsed() > Longest) {
            process.end();
            return isCancelled(work) ? IoStoppedByUser : E_FAIL;
        }
    }
    return process.exitStatus() == QProcess::NormalExit && process.exitCode() == 0 ? S_OK : E_FAIL;
}

/// Files with a password are opened here: what stands in the command line, every account of the machine can read.
HRESULT unlockedCopy(const QString &file, IKFilterEventNotify *notifier, const QString &folder, QString *copy)
{
    *copy = file;
    const auto archive = opc::ZipArchive::open(opc::RandomAccess::file(file));
    if (!archive || !opc::isLockedOpenDocument(*archive))
        return S_OK;
    for (int attempt = 0;; ++attempt) {
        KVariant password;
        const HRESULT answer = notifier ? notifier->onEvent(IKFilterEventNotify::OpenPassword, attempt, &password) : IoPasswordNeeded;
        if (FAILED(answer))
            return answer == E_FAIL ? IoStoppedByUser : answer;
        QFile plain(folder + QLatin1Char('/') + QFileInfo(file).fileName());
        if (!plain.open(QIODevice::WriteOnly | QIODevice::Truncate))
            return STG_E_WRITEFAULT;
        const opc::Unlocked result = opc::unlockOpenDocument(*archive, password.toQString(), &plain);
        if (result == opc::Unlocked::Unknown)
            return IoCipherA;
        if (result == opc::Unlocked::Yes) {
            *copy = plain.fileName();
            return S_OK;
        }
    }
}

}

HRESULT runOdfConverter(const QString &file, const char *kind, const QString &folder, IBreakIO *work, QString *made)
{
    constexpr int MostRuns = 3;
    QStringList command = converterCommand();
    const QTemporaryDir profile;
    if (command.isEmpty() || !profile.isValid())
        return command.isEmpty() ? E_NOTIMPL : STG_E_WRITEFAULT;
    // The suites don't like to run twice for the same account.
    QLockFile alone(QDir::temp().filePath(QStringLiteral("vyn-converter-%1.lock").arg(getuid())));
    while (!alone.tryLock(Look)) {
        if (isCancelled(work) || alone.error() != QLockFile::LockFailedError)
            return isCancelled(work) ? IoStoppedByUser : E_FAIL;
    }
    const std::pair<QLatin1String, QString> gaps[] = { { QLatin1String("{profile}"), profile.path() }, { QLatin1String("{folder}"), folder },
        { QLatin1String("{kind}"), QLatin1String(kind) }, { QLatin1String("{file}"), file } };
    for (QString &word : command) {
        for (const auto &[gap, value] : gaps) {
            if (word.contains(gap)) {
                word.replace(gap, value);
                break; // names of files may hold anything
            }
        }
    }
    HRESULT hr = E_FAIL;
    for (int i = 0; i < MostRuns && FAILED(hr) && hr != IoStoppedByUser; ++i)
        hr = run(command, work);
    *made = folder + QLatin1Char('/') + QFileInfo(file).completeBaseName() + QLatin1Char('.') + QLatin1String(kind);
    return SUCCEEDED(hr) && !QFileInfo(*made).size() ? E_FAIL : hr;
}

/// By its name, or by what the beginning of its archive tells.
static bool isForeign(const QString &path)
{
    constexpr int Beginning = 100;
    QFile file(path);
    return isConverted(formatOfPath(path))
        || (openToRead(file) && file.read(Beginning).contains("mimetypeapplication/vnd.oasis.opendocument.presentation"));
}

HRESULT convertOdfPresentation(uint32_t, IKFilterEventNotify *notifier, tagFILTERMEDIUM *medium, IBreakIO *work, IKPrepared **out)
{
    if (!medium || medium->kind != MediumFile || !out || !isForeign(bstrToQString(medium->name)))
        return NotHandled;
    const QTemporaryDir folder, plain;
    QString file, made;
    HRESULT hr = unlockedCopy(bstrToQString(medium->name), notifier, plain.path(), &file);
    if (SUCCEEDED(hr))
        hr = runOdfConverter(file, "pptx", folder.path(), work, &made);
    if (hr == E_NOTIMPL && notifier) {
        KVariant text(QCoreApplication::translate("vyn_vyncore",
            "“%1” can only be opened with the help of a program that converts it. Write its command into the setting "
            "“Support/ConverterCommand”, and open the file again.")
                          .arg(QFileInfo(bstrToQString(medium->name)).fileName()));
        notifier->onEvent(IKFilterEventNotify::FatalMessage, 0, &text);
        return IoAlreadyTold;
    }
    if (FAILED(hr))
        return hr;
    tagFILTERMEDIUM converted;
    const KFilterMediumGuardian guardian(converted);
    converted.kind = MediumFile;
    converted.name = bstrFrom(made);
    KModule reader(QStringLiteral("pptxrw"));
    auto *prepare = reader.load() ? reader.resolve<FilterPrepare>("filterpluginImportPrepare") : nullptr;
    return prepare ? prepare(0, notifier, &converted, work, out) : E_FAIL;
}

void registerConverter()
{
    zbase::registerBuiltinModule(
        QStringLiteral("converter"), { zbase::moduleEntry("filterpluginImportPrepare", convertOdfPresentation) });
}
