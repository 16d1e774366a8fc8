#pragma once
#include <QDir>
#include <QFile>
#include <QTemporaryDir>

#include <memory>

/// How many bytes this user can still write there; 0 where he may not.
qint64 roomIn(const QString &folder);
/// Where temporary files of that size have room. The usual folder is often a small piece of memory.
QString temporaryFolder(qint64 size = 0);
/// From now on the usual folder is one that has room, for this program and those that it starts. Before any thread begins.
/// runs: a folder of the program's own, where each run that leaves something beside people's files is known until it has ended well.
void chooseTemporaryFolder(const QString &runs);
/// The usual one as it was before: where mail programs and archives put what they open.
QString temporaryFolderOfOthers();

/// Begins the names of all that this run makes beside people's files: mailed ones may have any name, so it holds a number that nobody can guess.
QString startOfOurNames();
/// The pattern of a temporary file or folder there. What killed runs left goes first.
QString patternBeside(const QString &folder);
void removeLeftovers(const QString &folder);
/// A folder itself: in a shared one, others may put a link to people's own under its name.
class HeldFolder {
public:
    explicit HeldFolder(const QString &path);
    ~HeldFolder();
    HeldFolder(const HeldFolder &) = delete;
    /// Leads there for this program, and for those that it starts, as long as this lives.
    QString path() const;
    bool isEmpty() const;
    /// With all that is in it, but nothing behind links.
    void remove() const;

private:
    const int m_folder;
};

/// A folder for what passes through. What a killed run leaves of it goes with a later one.
class TemporaryFolder : public QTemporaryDir {
public:
    explicit TemporaryFolder(const QString &beside = {});
    ~TemporaryFolder();
    bool isValid() const { return m_isOwn; }
    /// Beside people's files as HeldFolder has it.
    const QString &path() const { return m_path; }
    QString filePath(const QString &name) const { return m_path + QLatin1Char('/') + name; }

private:
    const HeldFolder m_held;
    const QString m_path;
    const bool m_isOwn;
};

/// A file that no folder lists, so it goes with whoever holds it, even when the program is killed. Null when there is no
/// room for so many bytes.
std::unique_ptr<QFile> namelessFile(qint64 size);
/// Under which this program, and no other, opens it once more.
QString pathOfNameless(const QFile &file);
/// What is there, from any thread. `count` at most.
QByteArray readAt(const QFile &file, qint64 place, qint64 count);
