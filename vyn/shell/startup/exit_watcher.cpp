#include "vyn/shell/startup/exit_watcher.h"

#include "core/base/ptr.h"
#include "core/runtime/dirs.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "core/runtime/thread_pool.h"

#include <QCoreApplication>
#include <QDate>
#include <QDir>
#include <QFile>
#include <QLockFile>

#include <array>

static constexpr const WCHAR *Subkey = u"Application Settings";
static constexpr const char *RunCounter = "ICExceptExit", *Crashes = "ICCapturedCrash", *ManyCrashes = "ICMultiCrash",
                            *Unhandled = "IUnhandledExceptionMark";

ProductInfo productInfo(int kind)
{
    static const ProductInfo products[] = { { RootWriter, QStringLiteral("qiv") }, { RootSheets, QStringLiteral("sq") },
        { RootVyn, QStringLiteral("vyn") }, { RootPdf, QStringLiteral("pdf") }, { RootOfd, QStringLiteral("ofd") } };
    return kind >= 0 && kind < ProductCount ? products[kind] : ProductInfo { RootNone, {} };
}

// ---- Counters and marks ----

static QString markName(const char *mark, ExitCounterMode mode)
{
    return mode == ThisVersion ? QLatin1String(mark) + QLatin1Char('_') + zrt::info::version() : QLatin1String(mark);
}

/// The crash handlers of the programs raise marks; who reads one resets it.
static int takeMark(const char *mark, int kind, ExitCounterMode mode)
{
    const QString name = markName(mark, mode);
    HRESULT found = E_FAIL;
    const int value = _zav_RegQueryValueI(productInfo(kind).rootId, Subkey, wstr(name), 0, &found);
    if (found == S_OK)
        _zav_RegSetValueI(productInfo(kind).rootId, Subkey, wstr(name), 0);
    return value;
}

int readExitCounter(int kind, ExitCounterMode mode)
{
    return _zav_RegQueryValueI(productInfo(kind).rootId, Subkey, wstr(markName(RunCounter, mode)), 0);
}

void writeExitCounter(int kind, int value, ExitCounterMode mode)
{
    const int root = productInfo(kind).rootId;
    _zav_RegSetValueI(root, Subkey, wstr(markName(RunCounter, mode)), value);
    if (mode == AnyVersion)
        _zav_RegSetValue(root, Subkey, u"ICExceptExitDate", wstr(value > 0 ? QDate::currentDate().toString(QStringLiteral("yyyyMMdd")) : QString()));
}

int syncRunCounter(int kind, bool isSelf, bool isAlone, ExitCounterMode mode)
{
    if (!isSelf && !isAlone)
        return 0;
    constexpr int Longest = 1000; // milliseconds; a counter that is one too low does no harm
    QLockFile others(QDir::temp().filePath(QStringLiteral("vyn-runs-%1-%2.lock").arg(kind).arg(mode)));
    others.tryLock(Longest);
    const int before = qMax(0, readExitCounter(kind, mode));
    const int now = isAlone ? int(isSelf) : before + 1;
    if (now != before)
        writeExitCounter(kind, now, mode);
    return isAlone ? before : 0;
}

void forgetRun(int kind)
{
    for (const ExitCounterMode mode : { AnyVersion, ThisVersion })
        writeExitCounter(kind, qMax(0, readExitCounter(kind, mode) - 1), mode);
}

// ---- Who runs ----

bool isDocumentProcess(const QStringList &commandLine)
{
    static const QStringList components { "qiv", "vyn", "sq", "pdf", "ofd" };
    return std::any_of(commandLine.begin(), commandLine.end(), [](const QString &word) { return components.contains(word.mid(1)); });
}

int countSuiteProcesses()
{
    static const QStringList programs { "sq", "vyn", "qivpdf", "qivofd" };
    const auto read = [](const QString &path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? QString::fromLocal8Bit(file.readAll()) : QString();
    };
    int count = 0;
    for (const QString &process : QDir(QStringLiteral("/proc")).entryList({ QStringLiteral("[0-9]*") }, QDir::Dirs)) {
        const QString folder = QStringLiteral("/proc/") + process, name = read(folder + QLatin1String("/comm")).trimmed();
        if (name == QLatin1String("qiv"))
            count += isDocumentProcess(read(folder + QLatin1String("/cmdline")).split(QChar(), Qt::SkipEmptyParts));
        else
            count += programs.contains(name);
    }
    return count;
}

// ---- Telling ----

/// Who listens works in the program's own thread.
static void post(const QString &event, const ZDcInfoC::Fields &fields)
{
    QMetaObject::invokeMethod(QCoreApplication::instance(), [=] { ZDcInfoC::instance()->postGeneralEvent(event, fields); }, Qt::QueuedConnection);
}

static void sendStabilityReport(const QString &event, int kind, const QString &version, int runs, int crashes)
{
    if (runs <= 0)
        return;
    post(event, { { QStringLiteral("apptype"), productInfo(kind).name.toUpper() }, { QStringLiteral("crashcount"), QString::number(runs) },
                    { QStringLiteral("capturedcrashcount"), QString::number(crashes) }, { QStringLiteral("version"), version } });
}

/// What other versions left behind is told once and goes.
static void reportOtherVersions()
{
    const QString prefix = QLatin1String(RunCounter) + QLatin1Char('_');
    for (int kind = 0; kind < ProductCount; ++kind) {
        zbase::tv_stdptr<IKRegistry> registry;
        RegistryKey key = 0;
        if (FAILED(_zav_CreateRegistry(productInfo(kind).rootId, registry.put())) || FAILED(registry->OpenKey(registry->RootKey(), Subkey, &key)))
            continue;
        QStringList versions;
        HRESULT more = S_OK;
        for (int i = 0; more == S_OK; ++i) {
            zbase::tv_bstr text;
            text.attach(registry->EnumValue(key, i, &more));
            const QString name = text.toQString();
            if (more == S_OK && name.startsWith(prefix) && name != prefix + zrt::info::version())
                versions.append(name.mid(prefix.size()));
        }
        for (const QString &version : qAsConst(versions)) {
            const auto take = [&](const char *mark) {
                const QString name = QLatin1String(mark) + QLatin1Char('_') + version;
                const int value = registry->GetInteger(key, wstr(name), 0, nullptr);
                registry->DeleteValue(key, wstr(name));
                return value;
            };
            const int runs = take(RunCounter), crashes = take(Crashes);
            take(ManyCrashes);
            take(Unhandled);
            sendStabilityReport(QStringLiteral("stability_exit_ver"), kind, version, runs, crashes);
        }
        registry->CloseKey(key);
    }
}

std::future<void> exceptExitWatch(int kind)
{
    return zavlite::KThreadPool::globalInstance()->submit([kind] {
        const bool isAlone = countSuiteProcesses() <= 1;
        for (const ExitCounterMode mode : { AnyVersion, ThisVersion }) {
            for (int product = 0; product < ProductCount; ++product) {
                const int runs = syncRunCounter(product, product == kind, isAlone, mode);
                if (!runs)
                    continue;
                takeMark(Unhandled, product, mode);
                takeMark(ManyCrashes, product, mode);
                const auto event = mode == AnyVersion ? QStringLiteral("stability_exit") : QStringLiteral("stability_exit_ver");
                sendStabilityReport(event, product, zrt::info::version(), runs, takeMark(Crashes, product, mode));
            }
        }
        if (isAlone)
            reportOtherVersions();
    });
}
