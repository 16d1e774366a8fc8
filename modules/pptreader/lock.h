#pragma once
#include "modules/pptreader/records.h"

namespace ppt {

/// How a binary presentation is encrypted. An empty password opens those that were locked for the sake of macros.
class Lock {
public:
    explicit Lock(const Record &session);

    bool isKnown() const { return m_isKnown; }
    /// Sets the key when the password fits.
    bool opensWith(const QString &password) const;

    /// In place. Each object has a key of its own number.
    void openObject(QByteArray *stream, uint32_t offset, uint32_t number) const;
    void openPictures(QByteArray *stream) const;

private:
    QByteArray key(uint32_t block) const;

    QByteArray m_salt, m_check, m_checkHash;
    int m_keyBytes = 0;
    bool m_isKnown = false;
    mutable QByteArray m_base;
};

}
