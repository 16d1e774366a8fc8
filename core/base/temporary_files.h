#pragma once
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <memory>

/// Where temporary files of that size have room. The usual folder is often a small piece of memory.
QString temporaryFolder(qint64 size = 0);
/// From now on the usual folder is one that has room, for this program and those that it starts. Before any thread begins.
void chooseTemporaryFolder();

/// The pattern of a temporary file or folder beside people's own. What killed runs left there goes first.
QString patternBeside(const QString &folder);
void removeLeftovers(const QString &folder);
/// With all that is in it, but nothing behind links.
void removeFolder(const QString &path);

/// A folder for what passes through. What a killed run leaves of it goes with a later one.
class TemporaryFolder : public QTemporaryDir {
public:
    explicit TemporaryFolder(const QString &beside = QDir::tempPath());
    ~TemporaryFolder();
    /// In a shared folder others may put a link to people's own in its place. This one leads to the folder itself.
    QString safePath() const;

private:
    const int m_held;
};

/// A file that no folder lists, so it goes with whoever holds it, even when the program is killed. Null when there is no
/// room for so many bytes.
std::unique_ptr<QFile> namelessFile(qint64 size);
/// Under which this program, and no other, opens it once more.
QString pathOfNameless(const QFile &file);
/// What is there, from any thread. `count` at most.
QByteArray readAt(const QFile &file, qint64 place, qint64 count);
