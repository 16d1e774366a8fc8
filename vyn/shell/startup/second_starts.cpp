#include "vyn/shell/startup/second_starts.h"

#include "core/app/application/application.h"
#include "core/app/application/startup.h"
#include "core/app/window/main_window.h"
#include "core/runtime/closed_room.h"
#include "core/runtime/dirs.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/file_requests.h"
#include "vyn/application/windows/main_window_event.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/io_scheduler.h"
#include "vyn/shell/startup/lost_work.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDir>
#include <QFileInfo>
#include <QLocalSocket>
#include <QStandardPaths>

#include <algorithm>

/// Only a program on the same display, with the same settings, can show the files to the same person.
static QString address()
{
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/vyn"));
    folder.mkpath(QStringLiteral("."));
    QCryptographicHash place(QCryptographicHash::Sha1);
    for (const QByteArray &part : { qgetenv("DISPLAY"), qgetenv("WAYLAND_DISPLAY"), QGuiApplication::platformName().toUtf8(),
             QCoreApplication::applicationFilePath().toUtf8(), zrt::dirs::userData().toUtf8() })
        place.addData(part + '\n');
    return folder.filePath(QStringLiteral("files-") + QString::fromLatin1(place.result().toHex().left(16)));
}

static bool isOrdinary()
{
    for (const QString &argument : QCoreApplication::arguments().mid(1)) {
        if (argument.startsWith(QLatin1Char('-')))
            return argument == QLatin1String("--");
    }
    return true;
}

enum class Request { Whole, Partly, Unknown };

/// Any program of the user may send anything: a list makes room for as many names as it claims to have.
static Request readRequest(QIODevice *from, QStringList *paths)
{
    constexpr quint32 MostFiles = 10000;
    constexpr qint64 Longest = 16 << 20;
    quint32 count = 0;
    if (from->bytesAvailable() < qint64(sizeof count))
        return Request::Partly;
    QDataStream(from->peek(sizeof count)) >> count;
    if (count > MostFiles || from->bytesAvailable() > Longest)
        return Request::Unknown;
    QDataStream request(from);
    request.startTransaction();
    request >> *paths;
    return request.commitTransaction() ? Request::Whole : request.status() == QDataStream::ReadPastEnd ? Request::Partly : Request::Unknown;
}

/// False when nobody greets us: he may have crashed, be busy for long, or be ending.
static bool handOver(const QStringList &paths)
{
    constexpr int Patience = 5000;
    QLocalSocket running;
    running.connectToServer(address());
    if (!running.waitForConnected(Patience) || !running.waitForReadyRead(Patience))
        return false;
    QDataStream request(&running);
    request << paths;
    while (running.bytesToWrite()) {
        if (!running.waitForBytesWritten(Patience))
            return false;
    }
    return true;
}

SecondStarts::SecondStarts(const KxStartup &startup)
{
    if (!isOrdinary())
        return;
    QStringList paths;
    for (const QString &path : startup.getFileList())
        paths.append(QFileInfo(path).absoluteFilePath());
    m_areTaken = handOver(paths);
    if (m_areTaken)
        return;
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this] { accept(); });
    // One that crashed leaves its socket.
    if (!m_server.listen(address()) && QLocalServer::removeServer(address()))
        m_server.listen(address());
}

void SecondStarts::accept()
{
    while (QLocalSocket *start = m_server.nextPendingConnection()) {
        QObject::connect(start, &QLocalSocket::disconnected, start, &QObject::deleteLater);
        if (ClosedRoom::isInside(start->socketDescriptor())) {
            start->abort();
            continue;
        }
        const auto read = [this, start] {
            QStringList paths;
            const Request request = readRequest(start, &paths);
            // Whoever took this for another socket.
            if (request == Request::Unknown)
                return start->abort();
            if (request == Request::Partly)
                return;
            const auto isStarting = [] { return !KVApplication::getInstance()->activeMainWindow(); };
            KIOScheduler::whenCalm(&m_server, isStarting, [paths] { open(paths); });
        };
        QObject::connect(start, &QLocalSocket::readyRead, start, read);
        // Who has stopped waiting opens his files himself, and hears no greeting.
        start->write("1");
    }
}

void SecondStarts::open(const QStringList &paths)
{
    KVApplication *application = KVApplication::getInstance();
    KVPresentations *all = application->presentations();
    // What runs as a show comes forward as such, and stays before visitors who know no window.
    const bool isShown = std::any_of(paths.begin(), paths.end(), [all](const QString &path) {
        const KVPresentation *known = all->findByPath(path);
        return known && isShowFormat(known->format()) && known->showWindows()->activeWindow();
    });
    const bool runsShow = application->slideShowWindows()->GetCount()
        || std::any_of(paths.begin(), paths.end(), [](const QString &path) { return isShowFormat(formatOfPath(path)); });
    const bool hasWork = !runsShow && offerWorkLostBeside(application); // those who look at a show can't answer
    // Who wants something new may have it before him.
    if (!paths.isEmpty() || (!hasWork && all->GetCount() && !all->presentationAt(0)->isReplaceableBlank()))
        application->activeMainWindow()->generalEvent()->OnEvent(OpenFilesEvent, reinterpret_cast<ZVALUE>(paths.isEmpty() ? nullptr : &paths), 0);
    if (KxMainWindow *window = isShown ? nullptr : KxApplication::currentMainWindow())
        window->showToFront();
}
