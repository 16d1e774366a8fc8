/*
 * Moves raw pictures between this program and a tool through a pipe. The order matters: connectTo
 * names the far end for the tool, the tool starts, letGo closes our copy of that end, and then
 * write or read runs until close. Our own end doesn't block, so both wait in mayGoOn, which gives
 * up after a minute without news.
 */
#include "vyn/show/video/media_tools.h"

#include <utility>

#include <cerrno>
#include <csignal>
#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

PicturePipe::PicturePipe(Direction direction)
    : m_direction(direction)
{
    int ends[2] = { -1, -1 };
    if (pipe2(ends, O_CLOEXEC) != 0)
        return;
    // pipe2 puts the reading end first and the writing end second, so the comparison picks 1 for
    // the side that writes.
    m_own = ends[direction == ToTool];
    m_other = ends[direction == FromTool];
    constexpr int Most = 1 << 20; // that everybody may have
    // A 1920 x 1080 picture of 8,294,400 bytes goes through in 8 fillings of this size.
    fcntl(m_own, F_SETPIPE_SZ, Most);
    fcntl(m_own, F_SETFL, fcntl(m_own, F_GETFL) | O_NONBLOCK);
    std::signal(SIGPIPE, SIG_IGN); // writing tells that the tool has ended
}

PicturePipe::~PicturePipe()
{
    letGo();
    close();
}

void PicturePipe::connectTo(QProcess *tool)
{
    const QString end = QStringLiteral("/proc/self/fd/%1").arg(m_other);
    m_direction == ToTool ? tool->setStandardInputFile(end) : tool->setStandardOutputFile(end);
    // Tools ask for new memory for each picture. Giving it back and getting it again would take longer than their work.
    QProcessEnvironment environment = tool->processEnvironment().isEmpty() ? QProcessEnvironment::systemEnvironment() : tool->processEnvironment();
    environment.insert(QStringLiteral("MALLOC_MMAP_THRESHOLD_"), QString::number(32 << 20)); // the most that it takes
    environment.insert(QStringLiteral("MALLOC_TRIM_THRESHOLD_"), QString::number(256 << 20));
    tool->setProcessEnvironment(environment);
}

void PicturePipe::letGo()
{
    // With our copy of the writing end still open, read would never learn that the tool has ended.
    if (const int end = std::exchange(m_other, -1); end >= 0)
        ::close(end);
}

void PicturePipe::close()
{
    if (const int end = std::exchange(m_own, -1); end >= 0)
        ::close(end);
}

bool PicturePipe::mayGoOn(short event) const
{
    constexpr int Patience = 60000;
    pollfd end { m_own, event, 0 };
    int ready = -1;
    // errno is still that of the read or write that failed. Anything else, such as EPIPE, skips
    // the waiting and gives false.
    while (ready < 0 && (errno == EAGAIN || errno == EINTR)) // another tool that ends interrupts whoever waits
        ready = poll(&end, 1, Patience);
    // A hang-up counts as ready, so that the next read can fetch what is left before it gets 0.
    return ready > 0 && end.revents & (event | POLLHUP);
}

bool PicturePipe::write(const char *bytes, qint64 count)
{
    while (count > 0) {
        const ssize_t written = ::write(m_own, bytes, size_t(count));
        if (written < 0 && !mayGoOn(POLLOUT))
            return false;
        bytes += qMax<ssize_t>(0, written);
        count -= qMax<ssize_t>(0, written);
    }
    return true;
}

bool PicturePipe::read(char *bytes, qint64 count)
{
    while (count > 0) {
        const ssize_t read = ::read(m_own, bytes, size_t(count));
        if (read == 0 || (read < 0 && !mayGoOn(POLLIN)))
            return false;
        bytes += qMax<ssize_t>(0, read);
        count -= qMax<ssize_t>(0, read);
    }
    return true;
}
