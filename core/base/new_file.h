#pragma once
// How a file of people's gets its place: no other way leads there.
#include "core/base/files.h"

#include <functional>
#include <memory>

/// What lies under a name, as its disk tells it now and not from memory.
struct FileFacts {
    qint64 size = -1; ///< -1: no file
    qint64 time = 0; ///< when it was written, in nanoseconds
    QByteArray disk; ///< of the file, or else of its folder: the same when a share or a stick is back. Empty: the folder is gone
    QByteArray place; ///< the folder where that disk is seen
    bool isHidden = false; ///< nobody here may see whether there is a file

    static FileFacts of(const QString &path);
    bool exists() const { return size >= 0; }
    bool isSameFile(const FileFacts &other) const { return size == other.size && time == other.time; }
    /// The path leads to where that disk was, and to another one now: what is put there is hidden once it comes back.
    bool isDiskGone(const QString &path) const;
};

/// Another file than the known one has the place by now, or none.
constexpr HRESULT FileChanged = HRESULT(0x80030104);

/// A file on its way to its place. It is written beside the old one, wherever people move their folder meanwhile, and takes
/// its place in one step: whoever looks sees the old or the new one, whole. After every failure the old one is as it was, and
/// nothing of the new one stays. Any thread; `begin` and `place` wait a moment at most, the others as long as it takes.
class NewFile {
public:
    explicit NewFile(const QString &target, FileRights rights = FileRights::Usual);
    ~NewFile();
    NewFile(const NewFile &) = delete;

    /// Makes an empty file in the target's folder. Links are followed.
    HRESULT begin();
    /// The same with a finished one, which is moved there; from another disk it is copied.
    HRESULT beginWith(const QString &finished);
    HRESULT beginWithCopy(const QString &source);
    /// For writers of this program: they may open it as often as they like, but not remove or rename it.
    QString name() const;
    HRESULT write(const QByteArray &content);
    /// Slow. It gets the old file's rights and owner, and is written through to the disk.
    HRESULT prepare();
    /// Only while the known file is there: FileChanged otherwise. RenameInUse: somebody else works with it.
    HRESULT place(const FileFacts &known);
    /// Whatever is there.
    HRESULT place();

private:
    struct Held;
    HRESULT ask(const std::function<HRESULT(Held &)> &question) const;

    const QString m_target;
    std::shared_ptr<Held> m_held; ///< also of a server that answers too late
};

/// Whether a link on the way leads there from elsewhere: programs start by themselves where people's settings lie, and packed folders bring such links.
/// Nothing is made there.
bool leadsIntoSettings(const QString &folder);
/// The file that would be replaced in another folder, as the one of that name is a link: packed folders bring such, too. Empty for most.
QString replacedElsewhere(const QString &path);
/// Another name on the same disk. False: it is taken, if only by a link that leads nowhere yet, through which QFile::rename would copy the file.
bool renameFile(const QString &from, const QString &to);
/// For names that people didn't choose themselves, such as "Slide1.png": they also didn't choose what a packed folder put behind one.
void removeLinkAt(const QString &path);
/// Whether the functions below could put a file there, before minutes go into it.
HRESULT tryToPlace(const QString &path);
/// What a folder answers to whoever writes there. For writers that don't tell why they failed: libraries and other programs.
HRESULT tryToWrite(const QString &path);
/// For what somebody writes under the name that he gets: all of it takes its place, or nothing. Never that of an open document.
HRESULT writeNewFile(const QString &path, const std::function<HRESULT(const QString &name)> &write);
/// The same with a copy.
HRESULT copyWholeFile(const QString &source, const QString &target, FileRights rights = FileRights::Usual);
/// For files that may be changed in a folder that may not: the content changes in place, and comes back after a failure. isWhole: false
/// when neither the new nor the old one is there. All that make a new file do so there; only documents do it by themselves, as they
/// keep a copy meanwhile.
HRESULT overwriteFile(const QString &target, const QString &source, bool *isWhole = nullptr);
