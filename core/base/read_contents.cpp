/*
 * Keeps for each thread the innermost living ReadContents and hands it what readers report. Each
 * object remembers the one before it and puts that back at its end, so they must end in reverse
 * order, on the thread that made them.
 */
#include "core/base/read_contents.h"

#include <QCryptographicHash>

static thread_local ReadContents *s_current = nullptr;

ReadContents::ReadContents(const QString &path)
    : m_path(path)
    , m_outer(s_current)
{
    s_current = this;
}

ReadContents::~ReadContents() { s_current = m_outer; }

ReadContents::Digest ReadContents::known(const QByteArray &digest)
{
    // The promise is kept before anybody gets the future, so asking it never waits.
    std::promise<QByteArray> promise;
    promise.set_value(digest);
    return promise.get_future().share();
}

bool ReadContents::areWanted(const QString &path) { return s_current && !path.isEmpty() && s_current->m_path == path; }

// Needs a living ReadContents on this thread: ask areWanted() first.
void ReadContents::tell(const Digest &digest) { s_current->m_digest = digest; }

ReadContents::Digest ReadContents::of(const QByteArray &bytes) { return known(QCryptographicHash::hash(bytes, QCryptographicHash::Sha256).toHex()); }

void ReadContents::tell(const QString &path, const QByteArray &bytes)
{
    if (areWanted(path))
        tell(of(bytes));
}
