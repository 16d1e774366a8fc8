#pragma once
// Where programs work that read a stranger's file while nobody looks.
#include "core/base/temporary_files.h"

#include <QProcess>

#include <vector>

/// Whoever has entered sees the system's folders, what is shown or lent to him, no network and no other programs. Nothing leads out again.
/// Files keep the rights and times with which they are made there.
class ClosedRoom {
public:
    ClosedRoom();
    ~ClosedRoom();
    ClosedRoom(const ClosedRoom &) = delete;

    /// Older kernels can't hide files: there only the network is missing, and who is lent nothing changes none. Nor are they hidden where a look calls a host.
    static bool hidesFiles();

    void show(const QString &path); ///< a file or folder, to be read
    void showProgram(); ///< this one, with all that it needs to work there
    void lend(const QString &path); ///< to be written, too
    void letEndCopies() { m_endsCopies = true; } ///< for this program, when it only makes copies there that settle before they read anything
    /// For a process with one thread, and all that it starts. It may go on as a child of its own, whom it waits for. Only calls of the system, so it may
    /// come between fork and exec.
    bool enter(bool withNetwork = false) const;
    /// For who has entered and only reckons from now on: he starts no processes and reaches none, changes no files, and ends with whoever made him.
    static bool settle();
    /// Whether who connected to a socket of ours has entered a room, which on older kernels doesn't keep him from that.
    static bool isInside(qintptr socket);

    /// Services of the desktop would fetch addresses for whoever asks: these tell where they listen. Displays know it, too.
    static constexpr const char *Services[] = { "DBUS_SESSION_BUS_ADDRESS", "XDG_RUNTIME_DIR", "DISPLAY", "WAYLAND_DISPLAY" };

private:
    friend class ClosedProcess;
    void allow(const QString &path, quint64 rights);
    bool leaveOthers(bool withNetwork) const; ///< true: all other programs are out of reach

    /// A folder where a look is enough to call a host, where others listen who do what they are told, or where this machine's people have their portraits and backgrounds.
    struct Cover {
        /// Holds what is shown or lent: the host is called already.
        struct Place {
            QByteArray path;
            mutable int tree = -1; ///< while it is covered
        };
        QByteArray folder;
        std::vector<Place> kept;
        void spread() const;
    };

    const int m_rules;
    bool m_endsCopies = false, m_isLent = false;
    std::vector<Cover> m_covers;
    const QByteArray m_user, m_group; ///< the same inside
};

/// A program in a room of its own, with a folder for temporary files.
class ClosedProcess : public QProcess {
public:
    ClosedProcess();

    /// What it works on lies under this name, whatever it is called: some tools read commands out of names. What it makes goes to its output.
    static constexpr char Source[] = "/proc/self/fd/0";
    void setSource(const QString &file);

    ClosedRoom room;
    std::vector<int> handedOn; ///< descriptors that are open there, too, under the same numbers
    bool hasNetwork = false;

protected:
    void setupChildProcess() override;

private:
    const TemporaryFolder m_folder;
};
