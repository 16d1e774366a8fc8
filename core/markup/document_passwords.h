#pragma once
#include "core/base/unknown.h"
#include "core/markup/document_readers.h"

#include <QByteArray>
#include <QString>

/// How a file remembers a password without holding it.
struct PasswordVerifier {
    QString algorithm; ///< "SHA-512"; empty: there is none
    QByteArray salt, hash;
    int64_t spins = 0;
};

/// The passwords of one document. Without the one to open it, the file can't be read at all; without the one to modify
/// it, it opens for reading only.
struct IKDocumentPasswords : IUnknown {
    /// Empty: the file is not encrypted.
    virtual QString openPassword() const = 0;
    virtual void setOpenPassword(const QString &password) = 0;
    /// Shown to whoever is asked for it; everybody can read it in the file.
    virtual QString hint() const = 0;
    virtual void setHint(const QString &hint) = 0;
    /// How long the key is that the file is encrypted with: 128, 192 or 256.
    virtual int keyBits() const = 0;
    virtual void setKeyBits(int bits) = 0;

    virtual bool hasModifyPassword() const = 0;
    virtual bool isModifyPassword(const QString &password) const = 0;
    /// Empty takes it away.
    virtual void setModifyPassword(const QString &password) = 0;
    virtual const PasswordVerifier &modifyVerifier() const = 0;
    virtual void setModifyVerifier(const PasswordVerifier &verifier) = 0;

    /// With readers, the password to open it is a key that they don't know. Another one makes them strangers.
    virtual const DocumentReaders &readers() const = 0;
    virtual void setReaders(const DocumentReaders &readers) = 0;
};
Z_NAMED_IID(IKDocumentPasswords)

/// Files may ask for so many rounds that it takes seconds.
bool isPasswordOf(const PasswordVerifier &verifier, const QString &password);

/// With one reference for the caller.
IKDocumentPasswords *createDocumentPasswords();
