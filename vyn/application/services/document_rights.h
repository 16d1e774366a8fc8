#pragma once
// Exported files that a server locks, and the rights that it keeps for them. Its address is the service "documentRights".
#include <QJsonValue>
#include <QString>

#include <functional>

class QObject;

namespace document_rights {

bool isAvailable();
/// What the server's page gets when somebody sets the rights of a file.
QByteArray requestFor(const QJsonValue &rights, bool isReadOnly = false);
/// From the page's answer; false when there is nothing to take from it.
bool takeAnswer(const QByteArray &answer, QJsonValue &rights);

/// Has the file `source` locked, and stores what comes back as `target`. Then tells what went wrong, or nothing.
void protect(const QString &source, const QString &target, const QJsonValue &rights, const QString &title, QObject *owner,
    const std::function<void(const QString &error)> &done);

}
