#pragma once
#include <QByteArray>

/// A lock belongs to a file's content on the disk, not to its name. While a document is replaced, this takes the lock
/// that we hold on it over to the new content, so that nobody slips in between.
class HeldLockMover {
public:
    /// Both files exist; target gets the content of fresh before this object goes.
    HeldLockMover(const QByteArray &target, const QByteArray &fresh);
    ~HeldLockMover();
    HeldLockMover(const HeldLockMover &) = delete;

private:
    struct HeldLock *m_lock;
    int m_newFile = -1;
    QByteArray m_target;
};
