/*
 * Log messages go to Qt's logging categories and, when a log file is open, to that file as a line
 * with its time. Reported problems are also remembered, so that each text is told once and an
 * observer set later still hears the earlier ones. Performance marks form a stack for each thread,
 * where an end looks for its begin from the top down.
 */
#include "core/runtime/log.h"
#include "core/base/strings.h"
#include "core/runtime/terminal.h"
#include "core/runtime/usage_file.h"

#include <QDateTime>
#include <QElapsedTimer>
#include <QFile>
#include <QLoggingCategory>
#include <QMutex>
#include <QSet>

#include <unistd.h>

namespace {

Q_LOGGING_CATEGORY(operations, "vyn.op", QtWarningMsg)
Q_LOGGING_CATEGORY(messages, "vyn", QtWarningMsg)

constexpr qint64 LongestLog = 4 * 1024 * 1024;

QMutex s_mutex;

/// The file named by VYN_LOG; the one before it stays beside it when it grows too long.
class LogFile {
public:
    static LogFile &instance()
    {
        // Never destroyed, so destructors of other statics can still log at exit; write flushes
        // each line and leaves nothing for a destructor to do.
        static auto *log = new LogFile;
        return *log;
    }
    bool isOpen() const { return m_file.isOpen(); }
    void write(const QString &line, bool flush)
    {
        if (!isOpen())
            return;
        QMutexLocker lock(&s_mutex);
        if (m_file.size() > LongestLog)
            rotate();
        m_file.write(QDateTime::currentDateTime().toString(Qt::ISODateWithMs).toLatin1() + ' ' + line.toUtf8() + '\n');
        // Hands the line to the system, which keeps it if the program crashes; fsync below also
        // waits for the disk.
        m_file.flush();
        if (flush)
            ::fsync(m_file.handle());
    }

private:
    LogFile()
    {
        // People want theirs when it's there.
        const QString own = QFile::exists(usageFile()) ? usageFile() : QString();
        // VYN_LOG goes before the usage file. Set but empty, it leaves no name, and nothing is
        // written to a file.
        m_file.setFileName(qEnvironmentVariable("VYN_LOG", own));
        if (!m_file.fileName().isEmpty())
            m_file.open(QIODevice::Append);
    }
    void rotate()
    {
        m_file.close();
        const QString old = m_file.fileName() + QLatin1String(".old");
        // QFile::rename doesn't replace an existing file, so the older log has to go first.
        QFile::remove(old);
        QFile::rename(m_file.fileName(), old);
        m_file.open(QIODevice::Append);
    }
    QFile m_file;
};

struct Problems {
    QMutex mutex;
    QStringList told;
    zrt::ProblemObserver observer = nullptr;
};
Problems &problems()
{
    static auto *all = new Problems;
    return *all;
}

thread_local std::vector<std::pair<const char *, QElapsedTimer>> s_marks;

}

void KxLogger::writeOperation(const void *sender, const QString &text, bool flush)
{
    qCDebug(operations).noquote() << zrt::forTerminal(text);
    if (LogFile::instance().isOpen())
        LogFile::instance().write(QStringLiteral("op %1 %2").arg(quintptr(sender), 0, 16).arg(text), flush);
}

void KxLogger::writeInfo(const QString &category, const QString &text)
{
    qCInfo(messages).noquote() << category << zrt::forTerminal(text);
    LogFile::instance().write(QLatin1String("info ") + category + QLatin1Char(' ') + text, false);
}

void KxLogger::writeWarning(const QString &category, const QString &text)
{
    qCWarning(messages).noquote() << category << zrt::forTerminal(text);
    LogFile::instance().write(QLatin1String("warning ") + category + QLatin1Char(' ') + text, false);
}

void zrt::reportProblem(const QString &message)
{
    Problems &all = problems();
    QMutexLocker lock(&all.mutex);
    if (all.told.contains(message))
        return;
    all.told << message;
    const ProblemObserver observer = all.observer;
    // The observer runs without the lock: it may report a problem itself, and one thread can't
    // lock this mutex twice.
    lock.unlock();
    KxLogger::writeWarning(QStringLiteral("problem:"), message);
    if (observer)
        observer(message);
}

void zrt::setProblemObserver(ProblemObserver observer)
{
    Problems &all = problems();
    QMutexLocker lock(&all.mutex);
    all.observer = observer;
    // Copied under the lock that also sets the observer: a problem reported before is in this
    // list, one reported later goes to the observer directly, so the new observer misses none.
    const QStringList told = all.told;
    lock.unlock();
    for (const QString &message : told) {
        if (observer)
            observer(message);
    }
}

bool PerfProxy::g_perfToolEnabled = qEnvironmentVariableIntValue("VYN_PERF") != 0;

void PerfProxy::PerfLogBegin(const char *name)
{
    s_marks.emplace_back(name, QElapsedTimer());
    s_marks.back().second.start();
}

void PerfProxy::PerfLogEnd(const char *name)
{
    // A phase that nobody ended goes with the one around it.
    while (!s_marks.empty()) {
        // Marks above the wanted one are dropped without a line. A name that was never begun
        // empties the whole stack and prints nothing.
        const auto mark = s_marks.back();
        s_marks.pop_back();
        if (qstrcmp(mark.first, name) == 0) {
            const QString depth(int(s_marks.size()) * 2, QLatin1Char(' '));
            const QString line = QStringLiteral("%1%2 %3 ms").arg(depth, QLatin1String(name)).arg(mark.second.nsecsElapsed() / 1e6, 0, 'f', 2);
            fprintf(stderr, "%s\n", qPrintable(line));
            LogFile::instance().write(QLatin1String("perf ") + line, false);
            return;
        }
    }
}

void _zav_CollectIOErrorData(int result, int error, const WCHAR *path, const char *program, const char *operation)
{
    if (SUCCEEDED(result) && !error)
        return;
    // The cast shows a failure such as 0x80004005 without a minus sign, and the path goes in last,
    // so that a %1 in it stays as it is.
    KxLogger::writeOperation(nullptr,
        QStringLiteral("%1 %2 failed: %3, error %4, %5")
            .arg(QLatin1String(program), QLatin1String(operation), QString::number(uint32_t(result), 16))
            .arg(error)
            .arg(toQString(path)));
}
