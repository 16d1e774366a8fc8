#include "core/runtime/exit_operations.h"
#include "core/runtime/dirs.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/log.h"
#include "core/runtime/settings_store.h"
#include "core/runtime/texts.h"

#include <QDirIterator>
#include <QFileInfo>
#include <QMutex>

#include <cstring>

#include <unistd.h>

namespace {

/// Open operations lie in plain memory: entering one costs no file, and a crash can still write them down.
struct OpenOperation {
    int operation = -1; ///< -1: free
    char sub[32];
    char information[160];
};
constexpr int MostOpen = 32;
OpenOperation s_open[MostOpen];
QMutex s_mutex;

const QString kExitInfo = QStringLiteral("6.0/vyn/ExceptExitInfo");
const QString kExitOperations = QStringLiteral("6.0/vyn/ExceptExitOp");
const QString kMarkers = QStringLiteral("6.0/vyn/Application Settings");
const QString kRunCounter = QStringLiteral("ICExceptExit"); ///< runs that were begun and haven't ended well
const QString kInfoPrefix = QStringLiteral("ICExceptExitInfo-");

QString ownInfoName()
{
    return kInfoPrefix + QString::number(::getpid());
}

bool runs(const QString &process)
{
    return QFileInfo::exists(QStringLiteral("/proc/") + process);
}

/// Line breaks would end the record in a report.
void copyLine(char *target, size_t capacity, const char *text)
{
    size_t i = 0;
    for (; text && text[i] && i + 1 < capacity; ++i)
        target[i] = text[i] == '\n' || text[i] == '\t' ? ' ' : text[i];
    target[i] = 0;
}

void raise(KSettingsStore &store, const QString &name)
{
    store.setValue(kExitOperations, name, store.value(kExitOperations, name).toInt() + 1);
}

/// Turns one report into the records that the next run sends or shows.
void readReport(const QString &path, const QString &process)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return;
    KSettingsStore &store = KSettingsStore::user();
    while (!file.atEnd()) {
        const QList<QByteArray> fields = file.readLine(1024).trimmed().split('\t');
        if (fields.size() < 4 || fields[0] != "open")
            continue;
        const QString operation = QString::fromLatin1(fields[1]);
        raise(store, operation);
        if (!fields[2].isEmpty())
            raise(store, QStringLiteral("sub.%1.%2").arg(operation, QString::fromUtf8(fields[2])));
        if (!fields[3].isEmpty())
            store.setValue(kExitOperations, QStringLiteral("info.%1.%2").arg(process, operation), QString::fromUtf8(fields[3]));
    }
}

}

void writeOpenOperations(int file)
{
    for (const OpenOperation &open : s_open) {
        if (open.operation < 0)
            continue;
        char number[12];
        int at = sizeof number - 1;
        number[at] = 0;
        int rest = open.operation;
        do
            number[--at] = char('0' + rest % 10);
        while (rest /= 10);
        for (const char *text : { "open\t", const_cast<const char *>(number + at), "\t", open.sub, "\t", open.information, "\n" }) {
            const ssize_t ignored = ::write(file, text, strlen(text));
            (void)ignored;
        }
    }
}

KExceptExitOpChecker *KExceptExitOpChecker::getInstance()
{
    static KExceptExitOpChecker checker;
    return &checker;
}

void KExceptExitOpChecker::Init(int)
{
    KSettingsStore &store = KSettingsStore::user();
    store.setValue(kExitInfo, ownInfoName(), QStringLiteral("running"));
    store.setValue(kMarkers, kRunCounter, store.value(kMarkers, kRunCounter).toInt() + 1);
    // Reports stay for the user to send; the name tells that they were read.
    QString last;
    QDirIterator reports(crashFolder(), { QStringLiteral("*.txt") }, QDir::Files);
    while (reports.hasNext()) {
        const QString path = reports.next();
        const QString process = reports.fileInfo().completeBaseName();
        if (runs(process))
            continue;
        readReport(path, process);
        const QString seen = path + QLatin1String(".seen");
        QFile::remove(seen);
        QFile::rename(path, seen);
        last = seen;
    }
    if (!last.isEmpty()) {
        zrt::reportProblem(QString::fromUtf16(zrt::kCachedTr("zav_runtime",
            "The program ended unexpectedly the last time. Changes that were not saved then are offered again when there is a backup of them.\n\n"
            "What it was doing stands in “%1”, which was sent to nobody.", "CrashedLastTime")).arg(last));
    }
}

void KExceptExitOpChecker::EnterOp(int operation, const char *sub, const char *information, int)
{
    QMutexLocker lock(&s_mutex);
    OpenOperation *place = nullptr;
    for (OpenOperation &open : s_open) {
        if (open.operation == operation) {
            place = &open;
            break;
        }
        if (!place && open.operation < 0)
            place = &open;
    }
    if (!place || operation < 0)
        return;
    copyLine(place->sub, sizeof place->sub, sub);
    copyLine(place->information, sizeof place->information, information);
    place->operation = operation;
}

void KExceptExitOpChecker::LeaveOp(int operation, const char *, bool)
{
    QMutexLocker lock(&s_mutex);
    for (OpenOperation &open : s_open) {
        if (open.operation == operation)
            open.operation = -1;
    }
}

void KExceptExitOpChecker::CleanWhenExit()
{
    {
        QMutexLocker lock(&s_mutex);
        for (OpenOperation &open : s_open)
            open.operation = -1;
    }
    KSettingsStore &store = KSettingsStore::user();
    store.removeValue(kExitInfo, ownInfoName());
    bool alone = true;
    for (const QString &name : store.valueNames(kExitInfo))
        alone = alone && !(name.startsWith(kInfoPrefix) && runs(name.mid(kInfoPrefix.size())));
    const int count = store.value(kMarkers, kRunCounter).toInt();
    store.setValue(kMarkers, kRunCounter, alone ? 0 : std::max(0, count - 1));
}
