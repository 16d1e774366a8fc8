/*
 * Answers JSON requests that other processes send over a local socket, one line each way. The
 * server hangs a Connection on every socket it keeps; that takes complete lines in order, holds
 * back those that must wait, and passes the others to script::access. An object table for each
 * connection translates between objects and the numbers clients see. A call can let events run, so
 * new lines or a disconnect may arrive in the middle of a request; two flags keep requests from
 * overlapping and put off the deletion until the call is back.
 */
#include "modules/vynapi/api_server.h"

#include "core/runtime/closed_room.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/event_listener.h"
#include "modules/vynapi/script_session.h"
#include "vyn/io/filters/io_scheduler.h"

#include <QApplication>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalSocket>
#include <QStandardPaths>
#include <QTimer>

#include <csignal>
#include <utility>

#include <unistd.h>

namespace {

// 64 MiB, compared with the bytes still unread after the loop, such as a line whose end has not
// come. The request already taken out does not count.
constexpr int LongestRequest = 64 << 20;

/// One program that has connected. Dies with its socket.
class Connection : public QObject {
public:
    Connection(QLocalSocket *socket, IUnknown *application)
        : QObject(socket)
        , m_socket(socket)
        , m_objects(application)
    {
        connect(socket, &QLocalSocket::readyRead, this, &Connection::read);
        connect(socket, &QLocalSocket::disconnected, this, &Connection::leave);
    }
    ~Connection() override
    {
        script::commitOpenSteps();
        script::keepPeopleOut();
    }

private:
    // A call may show a dialog: then events go on coming while it runs.
    void read()
    {
        // A nested call returns at once. Nothing is lost: the outer loop asks canReadLine again
        // after each answer.
        if (m_working)
            return;
        m_working = true;
        while (!m_left && (!m_request.isEmpty() || m_socket->canReadLine())) {
            if (m_request.isEmpty())
                m_request = m_socket->readLine();
            if (mustWait(m_request)) {
                constexpr int Pause = 50;
                QTimer::singleShot(Pause, this, &Connection::read);
                // Leaves the loop but not the method: m_working must be cleared, or the timer's
                // call would do nothing. The line stays in m_request and goes first next time.
                break;
            }
            // The request is taken out before it runs, so the next turn reads a new line. Compact
            // JSON has no line breaks, which keeps one answer on one line.
            const QByteArray reply = QJsonDocument(answer(std::exchange(m_request, {}))).toJson(QJsonDocument::Compact);
            if (!m_left)
                m_socket->write(reply + '\n');
        }
        m_working = false;
        script::keepPeopleOut();
        // leave() came during a call and could not delete the socket then: that would have
        // destroyed this object under the running code.
        if (m_left)
            m_socket->deleteLater();
        else if (m_socket->bytesAvailable() > LongestRequest)
            m_socket->abort();
    }
    void leave()
    {
        m_left = true;
        if (!m_working)
            m_socket->deleteLater();
    }

    /// People wait for a file: until it is there, nobody else may edit. Nor while they are in a dialog or menu: what it is about
    /// must be the same when they have chosen. Questions go on.
    bool mustWait(const QByteArray &line)
    {
        if (KIOScheduler::isWaiting())
            return true;
        if (!QApplication::activeModalWidget() && !QApplication::activePopupWidget())
            return false;
        const QJsonObject request = QJsonDocument::fromJson(line).object();
        // A missing "object" becomes 0, the application. An unknown number gives null and does not
        // wait for the dialog, so its error comes back at once.
        IUnknown *object = m_objects.at(request.value(QLatin1String("object")).toInt());
        return object && (request.contains(QLatin1String("value")) || script::mayChange(object, request.value(QLatin1String("member")).toString()));
    }

    QJsonObject answer(const QByteArray &line)
    {
        QJsonParseError fault;
        const QJsonObject request = QJsonDocument::fromJson(line, &fault).object();
        QJsonObject reply;
        // Copied before the first check, so that errors carry it too. A line that does not parse
        // has no id to give back.
        if (request.contains(QLatin1String("id")))
            reply.insert(QStringLiteral("id"), request.value(QLatin1String("id")));
        const auto fail = [&reply](const QString &text) {
            reply.insert(QStringLiteral("error"), text);
            return reply;
        };
        if (fault.error != QJsonParseError::NoError)
            return fail(QStringLiteral("This is no request: ") + fault.errorString());
        if (request.contains(QLatin1String("listen"))) {
            listen(request.value(QLatin1String("listen")).toBool());
            return reply;
        }
        IUnknown *object = m_objects.at(request.value(QLatin1String("object")).toInt());
        if (!object)
            return fail(QStringLiteral("There is no object of this number"));

        const QString member = request.value(QLatin1String("member")).toString();
        const bool sets = request.contains(QLatin1String("value"));
        // No member means the default one, and that counts as a call even without "arguments".
        const bool calls = member.isEmpty() || request.contains(QLatin1String("arguments"));
        // Many clients look at a member before they use it. That must not delete a slide.
        if (!sets && !calls && script::isMethod(object, member))
            return fail(QStringLiteral("%1 is a method: it runs only with \"arguments\"").arg(member));
        std::vector<KVariant> arguments;
        if (sets)
            arguments.push_back(m_objects.fromOutside(request.value(QLatin1String("value")).toVariant()));
        for (const QJsonValue &given : request.value(QLatin1String("arguments")).toArray())
            arguments.push_back(m_objects.fromOutside(given.toVariant()));
        const script::QuietProgram quiet;
        const script::ClosedParts closed(&m_objects, object, member);
        const script::Access how = sets ? script::Access::Write : calls ? script::Access::Call : script::Access::Read;
        const script::Outcome outcome = script::access(object, member, how, arguments);
        m_objects.noteWay(request.value(QLatin1String("object")).toInt(), member, how, arguments, outcome.value);
        if (!outcome.error.isEmpty())
            return fail(outcome.error);
        reply.insert(QStringLiteral("result"), QJsonValue::fromVariant(m_objects.toOutside(outcome.value)));
        QJsonArray outs;
        for (const KVariant &out : outcome.outs)
            outs.append(QJsonValue::fromVariant(m_objects.toOutside(out)));
        if (!outs.isEmpty())
            reply.insert(QStringLiteral("outs"), outs);
        return reply;
    }

    void listen(bool on)
    {
        // Dropping the old listener first means that a second "listen": true replaces it, and
        // events are not told twice.
        m_listener.reset();
        if (!on)
            return;
        // An event raised during a call can be written before the answer to that call; clients
        // tell the two apart by the "event" key.
        m_listener = std::make_unique<script::EventListener>(
            m_objects.at(0), [this](IUnknown *sender, int event, int value, const QString &file) {
                const QVariant object = m_objects.toOutside(KVariant(sender));
                const QJsonObject news { { QStringLiteral("event"), event },
                    { QStringLiteral("sender"), QJsonValue::fromVariant(object) }, { QStringLiteral("value"), value },
                    { QStringLiteral("file"), file } };
                if (!m_left)
                    m_socket->write(QJsonDocument(news).toJson(QJsonDocument::Compact) + '\n');
                return false; // nobody waits for an answer
            });
    }

    QLocalSocket *const m_socket;
    script::ObjectTable m_objects;
    // Declared after m_objects and so destroyed before it, as its callback uses that table.
    std::unique_ptr<script::EventListener> m_listener;
    QByteArray m_request; ///< that came and waits
    bool m_working = false, m_left = false;
};

/// One socket for each running program, named after its process.
QDir socketFolder()
{
    const QDir folder(QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + QStringLiteral("/vyn"));
    folder.mkpath(QStringLiteral("."));
    return folder;
}

/// Crashed programs leave theirs.
void removeDeadSockets(const QDir &folder)
{
    // Qt counts sockets among the System entries; without that flag they would not be listed.
    for (const QString &name : folder.entryList(QDir::System | QDir::Files)) {
        const int process = name.toInt();
        // Signal 0 is not delivered, it only asks whether the process exists. A process of another
        // user gives EPERM, not ESRCH, and keeps its file. Names that are no number become 0 and
        // are skipped, as kill would take 0 for a process group.
        if (process > 0 && ::kill(process, 0) != 0 && errno == ESRCH)
            QLocalServer::removeServer(folder.filePath(name));
    }
}

}

ApiServer::ApiServer(IUnknown *application)
    : m_application(application)
{
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this] { accept(); });
}

bool ApiServer::listen()
{
    const QDir folder = socketFolder();
    removeDeadSockets(folder);
    return m_server.listen(folder.filePath(QString::number(::getpid())));
}

void ApiServer::accept()
{
    // One signal may stand for several clients, so the queue is emptied. Qt makes each socket a
    // child of the server, and the Connection is a child of its socket, so neither needs an owner
    // here.
    while (QLocalSocket *socket = m_server.nextPendingConnection()) {
        if (ClosedRoom::isInside(socket->socketDescriptor()))
            delete socket;
        else
            new Connection(socket, m_application.get());
    }
}
