#pragma once
// Passwords become keys and verifiers by hashing them very often. For files of this folder only.
#include <openssl/evp.h>

#include <QByteArray>
#include <QString>
#include <QtEndian>

namespace opc {

constexpr int64_t MaxSpins = 10000000; ///< more would only keep the user waiting

inline QByteArray littleEndian(uint32_t value)
{
    value = qToLittleEndian(value);
    return QByteArray(reinterpret_cast<const char *>(&value), 4);
}

/// Reuses one state: a password is hashed a hundred thousand times.
class Hash {
public:
    explicit Hash(const char *name)
        : m_type(EVP_get_digestbyname(name))
    {
    }
    ~Hash() { EVP_MD_CTX_free(m_state); }
    Hash(const Hash &) = delete;
    Hash &operator=(const Hash &) = delete;

    bool isValid() const { return m_type && EVP_DigestInit_ex(m_state, m_type, nullptr); } // the library knows some by name only
    const EVP_MD *type() const { return m_type; }
    QByteArray operator()(const QByteArray &first, const QByteArray &second = {}) const
    {
        QByteArray out(EVP_MD_get_size(m_type), Qt::Uninitialized);
        EVP_DigestInit_ex(m_state, m_type, nullptr);
        EVP_DigestUpdate(m_state, first.constData(), size_t(first.size()));
        EVP_DigestUpdate(m_state, second.constData(), size_t(second.size()));
        EVP_DigestFinal_ex(m_state, reinterpret_cast<unsigned char *>(out.data()), nullptr);
        return out;
    }
    /// The round's number goes before the hash in keys, behind it in verifiers.
    enum Order { NumberFirst, NumberLast };
    QByteArray ofPassword(
        const QString &password, const QByteArray &salt, int64_t spins, Order order = NumberFirst) const
    {
        QByteArray text(password.size() * 2, Qt::Uninitialized);
        qToLittleEndian<uint16_t>(password.utf16(), password.size(), text.data());
        QByteArray hash = (*this)(salt, text);
        for (int64_t i = 0; i < spins; ++i)
            hash = order == NumberFirst ? (*this)(littleEndian(uint32_t(i)), hash)
                                        : (*this)(hash, littleEndian(uint32_t(i)));
        return hash;
    }

private:
    const EVP_MD *m_type;
    EVP_MD_CTX *const m_state = EVP_MD_CTX_new();
};

}
