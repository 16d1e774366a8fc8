#pragma once
// Kinds of embedded objects: class ids, their readable names, and who can make them.
#include "core/base/strings.h"
#include "core/base/unknown.h"

QString guidToText(const GUID &id); ///< {XXXXXXXX-XXXX-XXXX-XXXX-XXXXXXXXXXXX}, upper case
/// Braces may be missing; false when it is no id.
bool guidFromText(const QString &text, GUID *id);
GUID newGuid();

namespace zbase {

class KClassTable {
public:
    using Creator = HRESULT (*)(const GUID &id, void **out);
    struct Row {
        CLSID id;
        QString progId; ///< with its version, "Sheet.12"
        QString plainProgId; ///< without
        QString userType; ///< as people read it
        QString extensions; ///< with points, parted by blanks
        Creator creator = nullptr;
    };

    static KClassTable &instance();
    /// Replaces a row of the same id.
    void add(const Row &row);
    /// The row lives as long as the process; null when there is none.
    const Row *find(const CLSID &id) const;
    const Row *findProgId(const QString &progId) const;
    const Row *findExtension(const QString &extension) const;

private:
    KClassTable();
    struct Data;
    Data *d;
};

}

HRESULT CLSIDFromProgID(const OLECHAR *progId, CLSID *id);
HRESULT CLSIDFromString(const OLECHAR *text, CLSID *id); ///< an id in braces or a ProgID
