#pragma once
// Sends the design of a slide to a service that people entered, so that it can offer slides which match.
#include "core/runtime/downloads.h"

#include <QMap>
#include <QVariant>

class KVPresentation;
struct ISlideBase;

namespace beautify {

/// A small presentation without slides: the slide's master with its common layouts, and pictures no larger than a
/// thumbnail needs. Empty when it can't be written.
QByteArray makeMasterCopy(ISlideBase *slide);

/// All of the value in a fixed order, and with a key the digest of both.
QString signVariant(const QVariant &value, const QString &key);

/// What opens a file that the service knows by this name. Only those who share its key can tell.
QString requestDigest(const QString &text);

/// One upload: asks the service where the file may go, then writes it there. Deleting it stops it.
class KxUploadMaster : public QObject {
    Q_OBJECT
public:
    explicit KxUploadMaster(QObject *parent);
    /// People agreed to it.
    void upload(const QByteArray &file);
    /// By which the service knows the file; empty until it is there.
    const QString &uploadKey() const { return m_key; }

Q_SIGNALS:
    /// key: empty when it failed, and why.
    void sendUploadFileKey(const QString &key, const QString &failure);

private:
    void putFile(const QByteArray &file, const QJsonObject &token);
    void end(const QString &failure);

    QString m_key, m_wantedKey;
};

/// The uploads of one presentation, each by the number of its master. Goes with it.
class KxUploadMasters : public QObject {
public:
    static KxUploadMasters *of(KVPresentation *presentation);
    KxUploadMaster *find(const QString &master) const { return m_uploads.value(master); }
    /// Owned from now on, in place of an older one.
    void insert(const QString &master, KxUploadMaster *upload);
    /// One that is done stays.
    void stop(const QString &master);
    /// The designs changed.
    void clear();

private:
    QMap<QString, KxUploadMaster *> m_uploads;
};

}
