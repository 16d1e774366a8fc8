/*
 * Keeps a fixed table of the operations under way, writes it into a crash report and reads the
 * reports of earlier runs back. EnterOp and LeaveOp change the table under the mutex;
 * writeOpenOperations walks it without the lock, as the crash may have struck while a thread held
 * it. Its line of "open", number, sub and information, parted by tabs, is what readReport splits
 * again, so the two must change together.
 */
#include "core/runtime/exit_operations.h"
#include "core/runtime/dirs.h"
#include "core/runtime/exec_guard.h"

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

bool runs(const QString &process)
{
    // One that has ended may still stand there until its starter looks.
    return !QFile::symLinkTarget(QStringLiteral("/proc/%1/exe").arg(process)).isEmpty();
}

/// Line breaks would end the record in a report.
void copyLine(char *target, size_t capacity, const char *text)
{
    // Null gives an empty text. A text that is too long loses its end: sub with its 32 bytes keeps
    // 31 of them and the closing zero.
    size_t i = 0;
    for (; text && text[i] && i + 1 < capacity; ++i)
        target[i] = text[i] == '\n' || text[i] == '\t' ? ' ' : text[i];
    target[i] = 0;
}

CrashRecord readReport(const QString &path)
{
    CrashRecord record { path, {}, {} };
    const QString stopped = QStringLiteral("crash, signal %1").arg(StopSignal);
    QFile file(path);
    file.open(QIODevice::ReadOnly);
    while (!file.atEnd()) {
        const QString line = QString::fromUtf8(file.readLine(1024)).trimmed();
        // Trimming also takes the tabs before empty texts at the end of the line. The calls of
        // value() then answer with empty ones, where an index would reach past the list.
        const QStringList fields = line.split(QLatin1Char('\t'));
        const QLatin1String beside("beside ");
        record.isStopped = record.isStopped || line == stopped;
        if (line.startsWith(beside))
            record.beside.append(line.mid(beside.size()));
        else if (fields[0] == QLatin1String("open"))
            record.open.append({ fields.value(1).toInt(), fields.value(2), fields.value(3) });
    }
    return record;
}

}

void writeToReport(int file, const char *text)
{
    const ssize_t ignored = ::write(file, text, strlen(text));
    (void)ignored;
}

void writeToReport(int file, int number)
{
    // Room for the ten digits of the largest int and the zero. The digits are made from the last
    // to the first: 305 puts down 5, 0 and 3, going backwards. Since the loop tests at its end, 0
    // still becomes "0".
    char text[12];
    char *first = text + sizeof text - 1;
    *first = 0;
    do
        *--first = char('0' + number % 10);
    while (number /= 10);
    writeToReport(file, first);
}

void writeOpenOperations(int file)
{
    for (const OpenOperation &open : s_open) {
        if (open.operation < 0)
            continue;
        writeToReport(file, "open\t");
        writeToReport(file, open.operation);
        for (const char *text : { "\t", open.sub, "\t", open.information, "\n" })
            writeToReport(file, text);
    }
}

KExceptExitOpChecker *KExceptExitOpChecker::getInstance()
{
    static KExceptExitOpChecker checker;
    return &checker;
}

QVector<CrashRecord> takeCrashRecords()
{
    QVector<CrashRecord> records;
    QDirIterator reports(crashFolder(), { QStringLiteral("*.txt") }, QDir::Files);
    while (reports.hasNext()) {
        const QString path = reports.next();
        // The report is named by its process. While one with that number runs, the report stays as
        // it is for a later call.
        if (runs(reports.fileInfo().completeBaseName()))
            continue;
        // Reports stay for the user to send; the name tells that they were read.
        const QString seen = path + QLatin1String(".seen");
        // QFile::rename doesn't replace a file, and process numbers come again: an older report of
        // the same name would keep this one from being taken.
        QFile::remove(seen);
        // Renamed before it is read, so the next call, which looks for *.txt, doesn't tell of it
        // again.
        if (QFile::rename(path, seen))
            records.append(readReport(seen));
    }
    return records;
}

void KExceptExitOpChecker::EnterOp(int operation, const char *sub, const char *information, int)
{
    QMutexLocker lock(&s_mutex);
    OpenOperation *place = nullptr;
    for (OpenOperation &open : s_open) {
        // An entry with the same number wins over a free place found earlier. Entering twice
        // therefore replaces the texts, and one LeaveOp closes it.
        if (open.operation == operation) {
            place = &open;
            break;
        }
        if (!place && open.operation < 0)
            place = &open;
    }
    // With 32 others open, one more is dropped. A negative number would match the free places
    // themselves.
    if (!place || operation < 0)
        return;
    copyLine(place->sub, sizeof place->sub, sub);
    copyLine(place->information, sizeof place->information, information);
    // This is what marks the place as taken, so the texts are filled in first.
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
    QMutexLocker lock(&s_mutex);
    for (OpenOperation &open : s_open)
        open.operation = -1;
}
