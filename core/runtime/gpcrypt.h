#pragma once
#include <QByteArray>
#include <QString>

#include <memory>

struct evp_md_ctx_st;

/// Bytes behind a password: nobody reads or changes them without it. The same bytes never look the same twice.
namespace zrt::gpcrypt {

bool IsLoaded(); ///< false where the system's ciphers are missing
bool IsEncoded(const QByteArray &bytes); ///< their beginning is enough
bool VerifyPasswd(const QString &password, const QByteArray &bytes);
/// In place. Failures leave the bytes as they were.
bool Encode(const QString &password, QByteArray &bytes);
bool Decode(const QString &password, QByteArray &bytes);

/// What anybody hides with the public key, only the secret one brings back.
struct KeyPair {
    QByteArray publicKey, secretKey;
};
KeyPair NewKeyPair(); ///< empty ones where the system's ciphers are missing
QByteArray PublicKeyOf(const QByteArray &secretKey);
bool Seal(const QByteArray &publicKey, QByteArray &bytes);
bool Unseal(const QByteArray &secretKey, QByteArray &bytes);

/// SHA-256 in hexadecimal letters, quickly also of films.
class Digest {
public:
    Digest();
    void add(const QByteArray &bytes);
    QByteArray result(); ///< nothing can be added afterwards

private:
    std::shared_ptr<evp_md_ctx_st> m_state;
};
QByteArray digestOfFile(const QString &path); ///< empty when it can't be read

}
