#pragma once
#include <QByteArray>
#include <QString>

#include <vector>

namespace zpt {

/// The passwords of a document of fixed pages, after GM/T 0099: every file in it is encrypted with SM4 under one key, which
/// whoever knows a password gets. Who has the one for the rights is its owner.
class OfdLock {
public:
    OfdLock(const QString &openPassword, const QString &rightsPassword);

    /// Encrypts a file of the document, whose name changes with it.
    QByteArray lock(QString *name, const QByteArray &content);

    struct File {
        QString name;
        QByteArray content;
    };
    /// What readers need to find key and files. Call last.
    std::vector<File> files() const;

private:
    /// The key as only this password gives it.
    void addUser(const char *name, const char *kind, const QString &password);

    const QByteArray m_key, m_vector;
    struct User {
        const char *name, *kind;
        QByteArray key, salt;
    };
    std::vector<User> m_users;
    std::vector<std::pair<QString, QString>> m_names; ///< before and now
};

}
