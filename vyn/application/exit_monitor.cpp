/*
 * Keeps one line about open work current among the operations of a crash report. Events update the
 * counters, then write() enters the whole line anew; those that change nothing, such as a second
 * edit of a changed document, mostly stop before it. setMode only stores its value, which appears
 * with the next write.
 */
#include "vyn/application/exit_monitor.h"

#include "core/runtime/exec_guard.h"

constexpr int OpenWork = 7; ///< among the operations that a crash report lists

void KExceptExitMonitor::setMode(uint32_t mode)
{
    // The others tell nothing of how it ended; readers of the reports know this one at its old place.
    constexpr uint32_t Told = 0x11, Moved = 0x1000;
    // Bit 0x1000 lands at 0x100: 0x1011 becomes 0x111.
    m_mode = (mode & Told) | (mode & Moved) >> 4;
}

void KExceptExitMonitor::startupFinished()
{
    m_state = Started;
    m_atStartup = m_documents.size();
    write();
}

void KExceptExitMonitor::setClosing(bool closing)
{
    if (closing) {
        m_state = Closing;
        write();
    } else if (std::exchange(m_state, Closed) != Closed) {
        // Repeated calls leave the operation only once.
        KExceptExitOpChecker::getInstance()->LeaveOp(OpenWork, nullptr);
    }
}

void KExceptExitMonitor::documentAdded(const void *document)
{
    ++m_added;
    m_documents.insert(document, false);
    write();
}

bool KExceptExitMonitor::setModified(const void *document, bool modified)
{
    const auto found = m_documents.find(document);
    // Unknown documents are not inserted, and count as no change.
    return found != m_documents.end() && std::exchange(*found, modified) != modified;
}

void KExceptExitMonitor::documentModified(const void *document)
{
    if (!setModified(document, true))
        return;
    m_everModified = true;
    write();
}

void KExceptExitMonitor::documentSaved(const void *document)
{
    if (!setModified(document, false))
        return;
    // Counts only saves that ended unsaved changes.
    ++m_saved;
    write();
}

void KExceptExitMonitor::documentRemoved(const void *document)
{
    if (m_documents.remove(document))
        write();
}

void KExceptExitMonitor::showRunning(bool started)
{
    // An end without a start can't push it below zero.
    m_shows = qMax(0, m_shows + (started ? 1 : -1));
    write();
}

QByteArray KExceptExitMonitor::record() const
{
    const QList<bool> states = m_documents.values();
    QByteArray line;
    for (const int number : { m_documents.size(), states.count(true), int(m_mode), m_atStartup, m_added, m_saved })
        line += QByteArray::number(number) + '|';
    line += m_everModified ? "t|f|" : "f|f|"; // there is always a shell
    line += QByteArray::number(m_state);
    // Nine fields, or ten while shows run.
    return m_shows ? line + '|' + QByteArray::number(m_shows) : line;
}

void KExceptExitMonitor::write()
{
    if (m_state != Closed)
        KExceptExitOpChecker::getInstance()->EnterOp(OpenWork, nullptr, record().constData());
}
