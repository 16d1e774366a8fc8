/*
 * Keeps a counter of runs for each program of the suite in the settings and reports what is left
 * over in it. A run adds itself at the start through exceptExitWatch, which works in the thread
 * pool, and forgetRun takes it off at the end; what remains never got that far. A lone program
 * collects the remains together with the marks of crashes, and the reports then pass through the
 * event loop of the application to their receivers.
 */
#include "vyn/shell/startup/exit_watcher.h"

#include "core/base/ptr.h"
#include "core/runtime/dirs.h"
#include "core/runtime/downloads.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "core/runtime/thread_pool.h"

#include <QCoreApplication>
#include <QDate>
#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLockFile>

static constexpr const WCHAR *Subkey = u"Application Settings";
static constexpr const char *RunCounter = "ICExceptExit", *Crashes = "ICCapturedCrash", *ManyCrashes = "ICMultiCrash",
                            *Unhandled = "IUnhandledExceptionMark";

// The number is the index into the table, so its rows must keep the order of SuiteProduct. A
// number outside 0 to 4 gets an empty name besides RootNone.
ProductInfo productInfo(int kind)
{
    static const ProductInfo products[] = { { RootWriter, QStringLiteral("qiv") }, { RootSheets, QStringLiteral("sq") },
        { RootVyn, QStringLiteral("vyn") }, { RootPdf, QStringLiteral("pdf") }, { RootOfd, QStringLiteral("ofd") } };
    return kind >= 0 && kind < ProductCount ? products[kind] : ProductInfo { RootNone, {} };
}

// ---- Counters and marks ----

static QString markName(const char *mark, ExitCounterMode mode)
{
    // In version 1.2, "ICExceptExit" is the name for AnyVersion and "ICExceptExit_1.2" the one for
    // ThisVersion.
    return mode == ThisVersion ? QLatin1String(mark) + QLatin1Char('_') + zrt::info::version() : QLatin1String(mark);
}

/// The crash handlers of the programs raise marks; who reads one resets it.
static int takeMark(const char *mark, int kind, ExitCounterMode mode)
{
    const QString name = markName(mark, mode);
    HRESULT found = E_FAIL;
    const int value = _zav_RegQueryValueI(productInfo(kind).rootId, Subkey, wstr(name), 0, &found);
    // Just a mark that was found is set back, so that asking for a missing one doesn't create it.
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
    // The date goes with the count over all versions alone. It is emptied when the count falls to
    // 0.
    if (mode == AnyVersion)
        _zav_RegSetValue(root, Subkey, u"ICExceptExitDate", wstr(value > 0 ? QDate::currentDate().toString(QStringLiteral("yyyyMMdd")) : QString()));
}

// With 3 in the counter, a lone program gets 3 as the answer for its own product and leaves 1, its
// own run; for another product it gets 3 and leaves 0. Beside others, it makes 4 of its own 3 and
// answers 0, since some of those runs may still be going on. Counters of other products then stay
// untouched.
int syncRunCounter(int kind, bool isSelf, bool isAlone, ExitCounterMode mode)
{
    if (!isSelf && !isAlone)
        return 0;
    constexpr int Longest = 1000; // milliseconds; a counter that is one too low does no harm
    // Each product and mode has a lock file of its own. It is held until the function returns, so
    // that two programs that start together don't both read the same number and lose a run.
    QLockFile others(QDir(zrt::dirs::userData()).filePath(QStringLiteral("vyn-runs-%1-%2.lock").arg(kind).arg(mode)));
    others.tryLock(Longest);
    const int before = qMax(0, readExitCounter(kind, mode));
    const int now = isAlone ? int(isSelf) : before + 1;
    if (now != before)
        writeExitCounter(kind, now, mode);
    return isAlone ? before : 0;
}

// Both modes are counted down because the watch counts a run in both. The watch has to be over:
// were this to come first, the watch would add the run afterwards and the next lone start would
// take it for a lost one.
void forgetRun(int kind)
{
    for (const ExitCounterMode mode : { AnyVersion, ThisVersion })
        writeExitCounter(kind, qMax(0, readExitCounter(kind, mode) - 1), mode);
}

// ---- Who runs ----

bool isDocumentProcess(const QStringList &commandLine)
{
    static const QStringList components { "qiv", "vyn", "sq", "pdf", "ofd" };
    // One leading character is cut off, so "/vyn" and "-vyn" both match, while a plain "vyn"
    // becomes "yn" and doesn't. A path such as "/opt/qiv" becomes "opt/qiv" and doesn't match
    // either.
    return std::any_of(commandLine.begin(), commandLine.end(), [](const QString &word) { return components.contains(word.mid(1)); });
}

// The calling program is among those counted, if it bears one of these names.
int countSuiteProcesses()
{
    static const QStringList programs { "sq", "vyn", "qivpdf", "qivofd" };
    const auto read = [](const QString &path) {
        QFile file(path);
        // A process may end between the listing and the reading. Its file then can't be opened,
        // and the empty text matches no name.
        return file.open(QFile::ReadOnly) ? QString::fromLocal8Bit(file.readAll()) : QString();
    };
    int count = 0;
    for (const QString &process : QDir(QStringLiteral("/proc")).entryList({ QStringLiteral("[0-9]*") }, QDir::Dirs)) {
        const QString folder = QStringLiteral("/proc/") + process, name = read(folder + QLatin1String("/comm")).trimmed();
        // This name alone doesn't tell what the process does, so its command line decides. The
        // kernel separates the words there by null characters.
        if (name == QLatin1String("qiv"))
            count += isDocumentProcess(read(folder + QLatin1String("/cmdline")).split(QChar(), Qt::SkipEmptyParts));
        else
            count += programs.contains(name);
    }
    return count;
}

// ---- What programs note in the settings ----

namespace {

/// A group of values, open.
class NoteGroup {
public:
    NoteGroup(int root, const WCHAR *name)
    {
        // A group that can't be opened leaves m_registry empty. names() then answers an empty
        // list, but takeText, takeNumber and remove use the pointer without asking: call them with
        // names from names().
        if (SUCCEEDED(_zav_CreateRegistry(root, m_registry.put())) && FAILED(m_registry->OpenKey(m_registry->RootKey(), name, &m_key)))
            m_registry.reset();
    }
    ~NoteGroup()
    {
        if (m_registry)
            m_registry->CloseKey(m_key);
    }
    NoteGroup(const NoteGroup &) = delete;

    // The names are gathered before the caller does anything with them. Removing values while they
    // are counted through by index would move the rest and skip some.
    QStringList names() const
    {
        QStringList names;
        HRESULT more = m_registry ? S_OK : E_FAIL;
        for (int i = 0; more == S_OK; ++i) {
            zbase::tv_bstr name;
            name.attach(m_registry->EnumValue(m_key, i, &more));
            if (more == S_OK)
                names.append(name.toQString());
        }
        return names;
    }
    QString takeText(const QString &name)
    {
        zbase::tv_bstr text;
        text.attach(m_registry->GetText(m_key, wstr(name), nullptr));
        remove(name);
        return text.toQString();
    }
    int takeNumber(const QString &name)
    {
        const int number = m_registry->GetInteger(m_key, wstr(name), 0, nullptr);
        remove(name);
        return number;
    }
    void remove(const QString &name) { m_registry->DeleteValue(m_key, wstr(name)); }

private:
    zbase::tv_stdptr<IKRegistry> m_registry;
    RegistryKey m_key = 0;
};

}

std::array<BusyCount, ProductCount> collectBusyStatus()
{
    std::array<BusyCount, ProductCount> counts;
    NoteGroup notes(RootCommon, u"ProcessBusyStatus");
    for (const QString &name : notes.names()) { // "vyn" and the number of the process
        // The note is removed before it is looked at, so one that fits no product goes as well.
        const QString status = notes.takeText(name);
        for (int kind = 0; kind < ProductCount; ++kind) {
            const QString &product = productInfo(kind).name;
            // "sq1234" belongs to the product "sq" and process 1234. The note of this very process
            // isn't counted, since the numbers are about others.
            if (!name.startsWith(product, Qt::CaseInsensitive) || name.mid(product.size()).toLongLong() == QCoreApplication::applicationPid())
                continue;
            // A status other than "1" or "0" counts as neither.
            counts[size_t(kind)].busy += status == QLatin1String("1");
            counts[size_t(kind)].idle += status == QLatin1String("0");
        }
    }
    return counts;
}

void clearApiInvoked(int kind)
{
    NoteGroup calls(productInfo(kind).rootId, u"ApiInvoked");
    for (const QString &name : calls.names())
        calls.remove(name);
}

// ---- Telling ----

static void sendToService(const QString &event, const ZDcInfoC::Fields &fields)
{
    const QString service = QStringLiteral("stability"), address = KDomainMgr::getInstance()->getDomainUrl(service);
    if (address.isEmpty())
        return;
    QJsonObject body { { "event", event } };
    for (auto field = fields.begin(); field != fields.end(); ++field)
        body.insert(field.key(), field.value());
    ZDownloadParams params { NetworkPermit::forService(service), address, "POST", QJsonDocument(body).toJson(QJsonDocument::Compact) };
    params.headers.insert("Content-Type", "application/json");
    auto *task = new ZDownloadTask(params, QCoreApplication::translate("vyn_vynuil", "Sending counts of crashes"), qApp);
    // Nobody waits for the answer: after success and failure alike the task is deleted, but later,
    // through the event loop, as it is still sending its signal at that moment.
    QObject::connect(task, &ZDownloadTask::onSuccess, task, &QObject::deleteLater);
    QObject::connect(task, &ZDownloadTask::onError, task, &QObject::deleteLater);
    task->run();
}

void sendStabilityReport(const StabilityReport &report)
{
    if (report.runs <= 0 || _zav_RegQueryValueI(RootCommon, u"", u"2019icdisable", 0) == 1)
        return;
    // The texts are put together here and copied into the queued call, because the report of the
    // caller may be gone when the event loop gets to it.
    const ZDcInfoC::Fields fields { { "apptype", productInfo(report.kind).name.toUpper() }, { "version", report.version },
        { "crashcount", QString::number(report.runs) }, { "capturedcrashcount", QString::number(report.crashes) },
        { "multicrashcount", QString::number(report.manyCrashes) }, { "unhandled", QString::number(report.unhandled) },
        { "idlecount", QString::number(report.others.idle) }, { "busycount", QString::number(report.others.busy) } };
    // Who listens works in the program's own thread.
    QMetaObject::invokeMethod(
        QCoreApplication::instance(),
        [event = report.event, fields] {
            ZDcInfoC::instance()->postGeneralEvent(event, fields);
            sendToService(event, fields);
        },
        Qt::QueuedConnection);
}

/// What other versions left behind is told once and goes.
static void reportOtherVersions()
{
    const QString prefix = QLatin1String(RunCounter) + QLatin1Char('_');
    for (int kind = 0; kind < ProductCount; ++kind) {
        NoteGroup notes(productInfo(kind).rootId, Subkey);
        for (const QString &name : notes.names()) {
            // The counter of this version must stay: it holds the present run.
            if (!name.startsWith(prefix) || name == prefix + zrt::info::version())
                continue;
            // "ICExceptExit_1.1" gives "1.1", by which the other three marks of that version are
            // found. Taking removes them, and a missing one counts as 0. If the counter itself is
            // 0, the values go without a report.
            const QString version = name.mid(prefix.size());
            const auto take = [&](const char *mark) { return notes.takeNumber(QLatin1String(mark) + QLatin1Char('_') + version); };
            sendStabilityReport({ QStringLiteral("stability_exit_ver"), kind, version, take(RunCounter), take(Crashes), take(ManyCrashes), take(Unhandled) });
        }
    }
}

std::future<void> exceptExitWatch(int kind)
{
    return zavlite::KThreadPool::globalInstance()->submit([kind] {
        clearApiInvoked(kind);
        // This program is one of those counted, so up to 1 means that no other runs.
        const bool isAlone = countSuiteProcesses() <= 1;
        const auto others = collectBusyStatus();
        for (const ExitCounterMode mode : { AnyVersion, ThisVersion }) {
            for (int product = 0; product < ProductCount; ++product) {
                const int runs = syncRunCounter(product, product == kind, isAlone, mode);
                // Without runs left over, the marks of crashes aren't taken either; they stay for
                // a later report.
                if (!runs)
                    continue;
                const auto event = mode == AnyVersion ? QStringLiteral("stability_exit") : QStringLiteral("stability_exit_ver");
                const auto take = [&](const char *mark) { return takeMark(mark, product, mode); };
                sendStabilityReport({ event, product, zrt::info::version(), runs, take(Crashes), take(ManyCrashes), take(Unhandled), others[size_t(product)] });
            }
        }
        // Beside others, a counter of another version may belong to a program that is still
        // running.
        if (isAlone)
            reportOtherVersions();
    });
}
