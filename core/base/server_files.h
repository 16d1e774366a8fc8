#pragma once
#include <QByteArrayList>
#include <QString>

#include <functional>

/// A folder may lie on another machine, or belong to a program that acts as a disk. When that falls silent, whoever asks
/// waits for ever. So the window's thread hands its questions to a thread of that disk, waits a moment, and takes what
/// doesn't answer for missing. After neverWaitForServers, QFile, QFileInfo and QDir do so by themselves, wherever they are
/// called from: our rooms, file dialogs, icons. What people chose is worth waiting for: `reach` does that before.
/// waitIn: whatever lies in this folder counts as if it were here.
void neverWaitForServers(const QString &waitIn = {});

/// The same for calls of the system. Other threads, and local disks, do the work at once.
/// False: no answer came. Work that had begun by then ends later, so it must own what it uses.
/// answers: about how many it takes. Each may need a moment where the way is long.
bool askServer(const QString &path, const std::function<void()> &work, int answers = 1);
/// For what has to be done all the same, such as letting a lock go: it is done when the server answers.
bool leaveToServer(const QString &path, const std::function<void()> &work);

/// Below /net and the like, the system or the desktop calls the host that a path tells as soon as anybody looks for the file. Documents name
/// any, so nothing looks there unasked: the host would learn who opened them. folder: of the document; its own host isn't meant.
bool wouldCallHost(const QString &path, const QString &folder);
/// The folders where the system does so.
QByteArrayList callingFolders();
/// People agreed to a file there.
void mayCallHost(const QString &path);
extern struct Mount pretendedServer; ///< tests have no other machine: what lies in its folder counts as if it were on one
