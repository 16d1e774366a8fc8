/*
 * Turns SIGTERM, SIGHUP and SIGINT into an orderly end: the handler writes a byte into a socket
 * pair, and the event loop, woken at the other end, saves backups and quits.
 */
#include "vyn/shell/startup/end_signals.h"

#include "vyn/application/application.h"

#include <QCoreApplication>
#include <QSocketNotifier>

#include <csignal>

#include <sys/socket.h>
#include <unistd.h>

/// A signal may come at any moment; only this end of a pair of sockets is safe then.
static int s_ends[2] = { -1, -1 };

static void onSignal(int)
{
    const char one = 1;
    const ssize_t ignored = ::write(s_ends[0], &one, sizeof one);
    (void)ignored;
}

static void handle(void (*handler)(int))
{
    for (const int number : { SIGTERM, SIGHUP, SIGINT })
        std::signal(number, handler);
}

EndSignals::EndSignals()
{
    if (::socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, s_ends) != 0)
        return;
    m_notifier = std::make_unique<QSocketNotifier>(s_ends[1], QSocketNotifier::Read);
    QObject::connect(m_notifier.get(), &QSocketNotifier::activated, m_notifier.get(), [this] {
        // The byte is not read, so the socket stays readable and the notifier would fire again and
        // again.
        m_notifier->setEnabled(false);
        KVApplication::getInstance()->SaveEmergencyBackups();
        QCoreApplication::quit();
    });
    handle(onSignal);
}

EndSignals::~EndSignals()
{
    // The default action returns before the sockets close, and the notifier goes before the
    // descriptor it watches.
    handle(SIG_DFL);
    m_notifier.reset();
    for (int &end : s_ends) {
        ::close(end);
        end = -1;
    }
}
