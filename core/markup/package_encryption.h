#pragma once
// Packages behind a password: an encrypted stream in a compound file. Both ways go piece by piece: films may be longer than the
// memory, and nothing lies readable on a disk.
#include "core/base/types.h"

#include <QIODevice>

#include <memory>

namespace opc {

class RandomAccess;

enum class Unlocked { Yes, WrongPassword, Unknown /**< damaged, or encrypted in a way that we don't know */ };

class LockedPackage {
public:
    /// Of a file that opens with PackageFault::Encrypted.
    explicit LockedPackage(const std::shared_ptr<RandomAccess> &file);
    ~LockedPackage();

    /// Everybody can read it, and strangers may write a book there.
    static constexpr int LongestHint = 500;
    QString hint() const;
    QByteArray packedReaders() const;
    /// How long its key is; 256 where the file doesn't say.
    int keyBits() const;
    /// package: decrypted wherever somebody reads it.
    Unlocked unlock(const QString &password, std::shared_ptr<RandomAccess> *package) const;

private:
    struct Content;
    const std::shared_ptr<Content> m_content;
};

/// What a package is locked with. readers: packedReaders().
struct PackageKey {
    QString password, hint {};
    int keyBits = 256; ///< 128, 192 or 256
    QByteArray readers {};
};

/// Encrypts the package that is written to it.
class PackageLocker : public QIODevice {
public:
    /// expected: about so many bytes, for the choice of a disk.
    explicit PackageLocker(const PackageKey &key, int64_t expected = 0);
    ~PackageLocker() override;
    bool isSequential() const override { return true; }
    /// All of it, as a file. False when the target failed, or the disk for temporary files.
    bool finish(QIODevice *target);
    /// Whether the latter was the reason.
    HRESULT problem();

private:
    struct Lock;
    qint64 readData(char *, qint64) override { return -1; }
    qint64 writeData(const char *data, qint64 size) override;
    bool encrypt(int size);

    const std::unique_ptr<Lock> m_lock;
    QByteArray m_waiting; ///< what makes no whole piece yet
    int64_t m_size = 0;
};

/// For packages that are in memory.
Unlocked decryptPackage(const QByteArray &file, const QString &password, QByteArray *package);

}
