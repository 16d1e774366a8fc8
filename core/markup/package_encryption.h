#pragma once
// Packages behind a password: an encrypted stream in a compound file.
#include <QString>

namespace opc {

enum class Unlocked { Yes, WrongPassword, Unknown /**< damaged, or encrypted in a way that we don't know */ };

/// The package inside the bytes of a file that opens with PackageFault::Encrypted.
Unlocked decryptPackage(const QByteArray &file, const QString &password, QByteArray *package);
/// Empty when memory is short. Everybody can read the hint. keyBits: 128, 192 or 256. readers: packedReaders().
QByteArray encryptPackage(const QByteArray &package, const QString &password, const QString &hint = {}, int keyBits = 256, const QByteArray &readers = {});
QString passwordHint(const QByteArray &file);
QByteArray packedReadersIn(const QByteArray &file);
/// How long its key is; 256 where the file doesn't say.
int keyBitsOf(const QByteArray &file);

}
