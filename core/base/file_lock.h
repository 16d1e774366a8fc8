#pragma once
#include <QByteArray>
#include <QDateTime>
#include <QString>

/// The other machine where a document is held; empty when that is unknown.
QString fileLockMachine(const QString &path);
/// Since when; invalid when that is unknown.
QDateTime fileLockTime(const QString &path);
/// Old presentations say inside who has them, for programs that look only there. The file keeps its size and time, and stays as
/// it is where somebody else has it or nothing may be written. True when it got another name.
bool writeUserInside(const QString &path);
/// For people who left a document open on a machine that they can't reach now.
void takeOverFileLock(const QString &path);
/// By this program. `real`: as realPath tells it.
bool isHeldHere(const QString &real);
/// Tells other machines that ours are still held: they take half an hour of silence for a crash. Slow where a server
/// doesn't answer, so not for the window's thread.
void renewFileLocks();

/// A lock belongs to a file's content on the disk, not to its name. While a document is replaced, this takes the lock
/// that we hold on it over to the new content, so that nobody slips in between.
class HeldLockMover {
public:
    /// Both files exist; target gets the content of fresh before this object goes.
    HeldLockMover(const QByteArray &target, const QByteArray &fresh);
    ~HeldLockMover();
    HeldLockMover(const HeldLockMover &) = delete;

private:
    int m_newFile = -1;
    QByteArray m_target;
};
