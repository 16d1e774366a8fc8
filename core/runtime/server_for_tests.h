/*
 * Answers HTTP requests on this machine from a table that the test fills, and notes what was
 * asked. Bytes gather for each connection until a request is complete; then it is noted, looked up
 * by verb and path, and answered after the delay. Each connection serves one request and is
 * closed.
 */
#pragma once
// A web server on this machine, for tests.
#include "core/runtime/downloads.h"

#include <QHash>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTimer>
#include <QUrl>

class ServerForTests : public QObject {
public:
    struct Answer {
        int code = 200;
        QByteArray body;
        QByteArray headers {}; ///< whole lines
        int delay = 0; ///< milliseconds
        bool breaks = false; ///< after half of it
    };

    ServerForTests()
    {
        // Without a port the system picks a free one, which url() then reads.
        m_server.listen(QHostAddress::LocalHost);
        connect(&m_server, &QTcpServer::newConnection, this, [this] {
            QTcpSocket *client = m_server.nextPendingConnection();
            connect(client, &QTcpSocket::disconnected, client, &QObject::deleteLater);
            connect(client, &QTcpSocket::readyRead, this, [this, client] { read(client); });
        });
    }
    QUrl url(const QString &path = {}) const { return QStringLiteral("http://127.0.0.1:%1/%2").arg(m_server.serverPort()).arg(path); }
    /// As if people had set it up.
    NetworkPermit permit() const
    {
        KDomainMgr::getInstance()->setDomainUrl(QStringLiteral("tests"), url().toString());
        return NetworkPermit::forService(QStringLiteral("tests"));
    }

    QHash<QString, Answer> answers; ///< by verb and path: "GET /list"; others don't exist
    QStringList asked; ///< the same, in order
    QHash<QString, QByteArray> bodies; ///< what came with the last request of that kind

private:
    void read(QTcpSocket *client)
    {
        // A request may come in pieces, so they are joined here.
        QByteArray &request = m_requests[client] += client->readAll();
        const int end = request.indexOf("\r\n\r\n");
        const int lengthAt = request.toLower().indexOf("content-length:");
        // A length found beyond the header belongs to the body and doesn't count. 15 is the length
        // of "content-length:".
        const int length = lengthAt < 0 || lengthAt > end ? 0 : request.mid(lengthAt + 15, request.indexOf('\r', lengthAt) - lengthAt - 15).trimmed().toInt();
        // With the header's end at 100 and a length of 20, it takes 124 bytes.
        if (end < 0 || request.size() < end + 4 + length)
            return;
        const QString what = QString::fromUtf8(request.left(request.indexOf(" HTTP/")));
        asked.append(what);
        bodies[what] = request.mid(end + 4, length);
        // request refers into this table and must not be used from here on.
        m_requests.remove(client);
        const Answer answer = answers.value(what, { 404, "not here" });
        // With client as its context, the timer is dropped if the connection goes first.
        QTimer::singleShot(answer.delay, client, [client, answer] {
            client->write("HTTP/1.1 " + QByteArray::number(answer.code) + " Call us\r\nConnection: close\r\nContent-Length: " + QByteArray::number(answer.body.size()) + "\r\n" + answer.headers + "\r\n");
            // The header promises all 10 bytes, 5 come, and the connection closes.
            client->write(answer.breaks ? answer.body.left(answer.body.size() / 2) : answer.body);
            client->disconnectFromHost();
        });
    }

    QTcpServer m_server;
    QHash<QTcpSocket *, QByteArray> m_requests;
};
