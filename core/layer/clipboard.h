#pragma once
// The clipboard, and the names of its formats.
#include "core/base/types.h"

#include <QString>

class QMimeData;

namespace zav_io {

class Clipboard {
public:
    /// Owned by the system clipboard; valid until the next event. Null when there is none.
    const QMimeData *getData(int = 0, int = 0) const;
    /// Takes the data over.
    void setData(QMimeData *data);
};

class ClipboardManager {
public:
    static ClipboardManager *Instance();
    Clipboard *getClipboard() { return &m_clipboard; }

private:
    Clipboard m_clipboard;
};

}

/// The format's own name: some desktops bring it in quotes behind "value=".
QString clipboardFormatName(const QString &offered);
