#include "vyn/shell/startup/window_watch.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/runtime/exec_guard.h"
#include "core/runtime/exit_operations.h"

#include <QProcess>

#include <chrono>
#include <vector>

#include <sys/prctl.h>
#include <sys/resource.h>
#include <unistd.h>

constexpr int Look = 5, Patience = 15 / Look, AskAgain = 60 / Look; ///< the first in seconds, as nobody should be woken often; the others in looks

int WindowWatch::second = 1000;

WindowWatch::Programs WindowWatch::ownPrograms()
{
    const QString program = QCoreApplication::applicationFilePath();
    return { { program, QStringLiteral("--still-busy") }, { program } };
}

WindowWatch::WindowWatch(Programs programs)
    : m_programs(std::move(programs))
    , m_thread([this] { watch(); })
{
}

WindowWatch::~WindowWatch()
{
    {
        const std::lock_guard<std::mutex> lock(m_mutex);
        m_isOver = true;
    }
    m_end.notify_all();
    m_thread.join();
}

void WindowWatch::watch()
{
    std::unique_ptr<QProcess> question;
    const auto withdraw = [&question] {
        if (question) {
            question->kill();
            question->waitForFinished();
        }
        question.reset();
    };
    int silence = 0; // counted, as the whole machine may stand or sleep meanwhile
    const auto pause = [&question] { return std::chrono::milliseconds(question ? second / 5 : Look * second); };
    std::unique_lock<std::mutex> lock(m_mutex);
    while (!m_end.wait_for(lock, pause(), [this] { return m_isOver; })) {
        if (m_hasAnswered->exchange(false)) {
            withdraw();
            silence = 0;
            QMetaObject::invokeMethod(qApp, [answered = m_hasAnswered] { *answered = true; }, Qt::QueuedConnection);
        } else if (!question && ++silence >= Patience) {
            m_input.giveBack();
            question = std::make_unique<QProcess>();
            question->start(m_programs.question.first(), m_programs.question.mid(1));
            question->waitForStarted();
        } else if (question && question->waitForFinished(0)) {
            if (question->exitStatus() == QProcess::NormalExit && question->exitCode() == StopIt)
                stopProgram();
            question.reset();
            silence = Patience - AskAgain;
        }
    }
    withdraw();
}

/// Nothing here waits for the window's thread, whatever that holds. It may go on at any moment, so it ends before the work is
/// saved: nobody should add to what won't be there any more.
void WindowWatch::stopProgram()
{
    std::vector<QByteArray> words;
    for (const QString &word : m_programs.next)
        words.push_back(QFile::encodeName(word));
    std::vector<char *> next;
    for (QByteArray &word : words)
        next.push_back(word.data());
    next.push_back(nullptr);
    constexpr unsigned Longest = 10; ///< seconds
    ::alarm(Longest); // ends it, whatever hangs
    const pid_t self = ::getpid();
    if (::fork() == 0) { // which waits until no thread is in the middle of the heap
        rescueWork();
        while (::getppid() == self) // else it would find this one, and hand its work to that
            ::usleep(10000);
        ::execv(next[0], next.data());
        ::_exit(1);
    }
    setCrashRescue(nullptr);
    constexpr rlimit NoDump { 0, 0 };
    ::setrlimit(RLIMIT_CORE, &NoDump);
    ::pthread_kill(m_window, StopSignal); // its report tells what it was doing
    for (;;)
        ::pause();
}

int WindowWatch::ask(int argc, char **argv)
{
    ::prctl(PR_SET_PDEATHSIG, SIGKILL); // nobody can answer for a program that has gone
    qunsetenv("SESSION_MANAGER"); // it is no program to be started again at the next login
    KApplication application(argc, argv, QStringLiteral("vyn"), QStringLiteral("Office"));
    const auto tr = [](const char *text) { return QCoreApplication::translate("vyn_vynuil", text); };
    const QString question = tr("The program is busy and hasn't answered for a while. A presentation may ask too much of it.\n\n"
                                "You can wait. If you stop it, it starts anew and offers your unsaved work.");
    const int chosen = zMessageBox(nullptr, question, {}, BoxYesNo | BoxSecondDefault | BoxWarning | BoxUnexpected, { tr("Stop"), tr("Wait") });
    return chosen == AnswerYes ? StopIt : 0;
}
