#pragma once
#include "core/base/types.h"

#include <QHash>

/// Keeps for crash reports how much work is open, as one line: presentations, changed ones, mode, how many there were
/// after the start, added, saved, whether any was ever changed, without shell, state, and running shows.
class KExceptExitMonitor {
public:
    /// Bits of the command line.
    void setMode(uint32_t mode);
    void startupFinished();
    /// True: the program begins to end. False: it has ended as it should, and nothing is noted any more.
    void setClosing(bool closing);
    // A document is known by its address.
    void documentAdded(const void *document);
    void documentModified(const void *document);
    void documentSaved(const void *document);
    void documentRemoved(const void *document);
    void showRunning(bool started);

    QByteArray record() const;

private:
    enum State { Created, Started, Closing, Closed };
    void write();
    bool setModified(const void *document, bool modified);

    QHash<const void *, bool> m_documents; ///< true: holds unsaved changes
    uint32_t m_mode = 0;
    int m_atStartup = 0, m_added = 0, m_saved = 0, m_shows = 0;
    bool m_everModified = false;
    State m_state = Created;
};
