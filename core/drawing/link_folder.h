#pragma once
// What linked pictures may show of other files.
#include "core/base/types.h"

#include <QStringList>

#include <mutex>

struct IKBlipAtom;
struct IKPictureStore;

namespace drawing {

/// Where links begin that name no whole path, and which files they may show: markup can name any, and what they show travels on with
/// the document. Pages are painted while that moves.
class LinkFolder {
public:
    /// People agreed to it.
    void allow(const QString &file);
    QStringList allowed() const
    {
        const std::lock_guard lock(m_mutex);
        return m_allowed;
    }
    /// Also what lies beside the document.
    bool mayRead(const QString &file) const;
    void set(const QString &path)
    {
        const std::lock_guard lock(m_mutex);
        m_path = path;
    }
    QString path() const
    {
        const std::lock_guard lock(m_mutex);
        return m_path;
    }

private:
    mutable std::mutex m_mutex;
    QString m_path;
    QStringList m_allowed; ///< without links in them
};

LinkFolder &linkFolderOf(IKPictureStore *store);
/// A link that people make themselves: its file may be read. createLink alone is for what markup says.
HRESULT linkPictureFile(IKPictureStore *store, const QString &file, IKBlipAtom **out);

}
