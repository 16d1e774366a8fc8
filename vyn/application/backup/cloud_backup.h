#pragma once
#include <QString>

/// Copies of backups on a server, for the day when this machine is gone.
namespace backup {

bool isCopiedToCloud();
void setCopiedToCloud(bool on);
/// The server keeps one copy for each document. Sent now and then only, as networks are slow.
void copyToCloud(const QString &path, const QString &document);

}
