#pragma once
#include <QString>

#include <functional>

class QObject;

/// Puts a file on the server of a service (see KDomainMgr), which keeps one for each path there.
/// Then tells its address, or what went wrong; nothing when the owner is gone.
void uploadFile(const QString &service, const QString &file, const QString &path, const QString &title, QObject *owner,
    const std::function<void(const QString &address, const QString &error)> &done);
/// The same name in another folder is another document.
QString uploadPath(const QString &document, const QString &extension);
