#pragma once
// Lets other programs of the same user work with the automation objects.
#include "modules/vynapi/script_values.h"

#include <QLocalServer>

/// Listens at a local socket. Each line that comes is a request, and gets one line as an answer, both in JSON:
///     {"object": 0, "member": "Presentations"}            reads a value; without "object" of the application
///     {"object": 1, "member": "Item", "arguments": [1]}   calls a method; without a member the default one
///     {"object": 2, "member": "Name", "value": "Intro"}   sets a value
///     {"listen": true}                                    tells of events from now on, such as
///                                                         {"event": 23, "sender": {"$object": 1}, "value": 0, "file": "/a.pptx"}
///     {"result": {"$object": 3}} or {"error": "Slides has no such item"}, and the "id" of the request if it had one
/// Methods run only with "arguments". Objects are numbers, which last as long as the connection.
class ApiServer {
public:
    explicit ApiServer(IUnknown *application);

    /// False when nobody could connect.
    bool listen();
    /// The path of the socket.
    QString address() const { return m_server.fullServerName(); }

private:
    void accept();

    const zbase::tv_stdptr<IUnknown> m_application;
    QLocalServer m_server;
};
