/*
 * Holds the passwords of one document: the one to open it as plain text, the one to modify it only
 * as a salted hash with its parameters. Setting and checking a modify password both go through
 * hashOf, so they compute alike.
 */
#include "core/markup/document_passwords.h"

#include "core/base/com_object.h"
#include "core/markup/password_hash.h"

#include <openssl/rand.h>

#include <utility>

namespace {

QByteArray hashOf(const PasswordVerifier &verifier, const QString &password)
{
    // The hash class gets the name without hyphens, "SHA512" for "SHA-512". An unknown algorithm
    // or more rounds than MaxSpins gives an empty result, which isPasswordOf takes as no match.
    const opc::Hash hash(QString(verifier.algorithm).remove(QLatin1Char('-')).toLatin1().constData());
    return hash.isValid() && verifier.spins <= opc::MaxSpins
        ? hash.ofPassword(password, verifier.salt, verifier.spins, opc::Hash::NumberLast)
        : QByteArray();
}

class DocumentPasswords final : public zbase::KUnknown<IKDocumentPasswords> {
public:
    QString openPassword() const override { return m_open; }
    void setOpenPassword(const QString &password) override
    {
        // exchange returns the old password, so setting the same one again keeps the readers. A
        // new one drops them, so setReaders has to come after this call.
        if (std::exchange(m_open, password) != password)
            m_readers = {};
    }
    QString hint() const override { return m_hint; }
    void setHint(const QString &hint) override { m_hint = hint; }
    int keyBits() const override { return m_keyBits; }
    void setKeyBits(int bits) override { m_keyBits = bits; }

    bool hasModifyPassword() const override { return !m_modify.algorithm.isEmpty(); }
    bool isModifyPassword(const QString &password) const override
    {
        return isPasswordOf(m_modify, password);
    }
    void setModifyPassword(const QString &password) override
    {
        m_modify = {};
        if (password.isEmpty())
            return;
        m_modify.algorithm = QStringLiteral("SHA-512");
        m_modify.spins = 100000;
        m_modify.salt = QByteArray(16, Qt::Uninitialized);
        RAND_bytes(reinterpret_cast<unsigned char *>(m_modify.salt.data()), m_modify.salt.size());
        // Must come last, as hashOf takes algorithm, salt and rounds from this same verifier.
        m_modify.hash = hashOf(m_modify, password);
    }
    const PasswordVerifier &modifyVerifier() const override { return m_modify; }
    void setModifyVerifier(const PasswordVerifier &verifier) override { m_modify = verifier; }
    const DocumentReaders &readers() const override { return m_readers; }
    void setReaders(const DocumentReaders &readers) override { m_readers = readers; }

private:
    QString m_open, m_hint;
    int m_keyBits = 256;
    PasswordVerifier m_modify;
    DocumentReaders m_readers;
};

}

bool isPasswordOf(const PasswordVerifier &verifier, const QString &password)
{
    const QByteArray hash = hashOf(verifier, password);
    // Without the first test, a verifier with no hash and an unknown algorithm would match every
    // password.
    return !hash.isEmpty() && hash == verifier.hash;
}

IKDocumentPasswords *createDocumentPasswords()
{
    return new DocumentPasswords;
}
