#pragma once
#include <QByteArray>
#include <QString>

#include <future>

/// What a file held when it was opened. Who asks its disk again may be shown another one: shares believe whoever writes there.
/// While it lives, the readers of this thread tell it what they get of that file.
class ReadContents {
public:
    /// SHA-256, as hexadecimal digits. Large files need a while; empty when nobody knows.
    using Digest = std::shared_future<QByteArray>;

    explicit ReadContents(const QString &path);
    ~ReadContents();
    ReadContents(const ReadContents &) = delete;
    const QString &path() const { return m_path; }
    const Digest &digest() const { return m_digest; }

    static Digest known(const QByteArray &digest);
    static Digest of(const QByteArray &bytes);
    /// For readers: the last one counts.
    static bool areWanted(const QString &path);
    static void tell(const Digest &digest);
    static void tell(const QString &path, const QByteArray &bytes);

private:
    const QString m_path;
    Digest m_digest = known({});
    ReadContents *const m_outer;
};
