#pragma once
#include "core/base/core_object.h"
#include "vyn/api/interfaces/application.h"

#include <QString>

class KRecentFiles;

/// One file that was open.
class KRecentFile : public KCoreObject<vynoldapi::RecentFile> {
    Z_MAP_BEGIN(KRecentFile)
    Z_ITEM(vynoldapi::RecentFile)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    KRecentFile(KRecentFiles *list, QString path, bool readOnly);

    const QString &path() const { return m_path; }
    bool isReadOnly() const { return m_readOnly; }

    MEMBERS_OF_RecentFile

private:
    KRecentFiles *const m_list; ///< outlives the files in it; asked only while they are
    const QString m_path;
    bool m_readOnly;
};

/// The files that were open, the latest first. Each change is stored at once, on top of what other runs of the program
/// stored meanwhile.
class KRecentFiles : public KCoreObjectVector<vynoldapi::RecentFiles, vynoldapi::RecentFile> {
    Z_MAP_BEGIN(KRecentFiles)
    Z_ITEM(vynoldapi::RecentFiles)
    Z_ITEM(IKCoreObjects)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    static constexpr int Limit = 100;

    void load();
    /// S_FALSE when the list is switched off.
    HRESULT add(const QString &path, bool readOnly, vynoldapi::RecentFile **out = nullptr);
    void remove(KRecentFile *file);
    void save() const;
    KRecentFile *fileAt(int index) const { return static_cast<KRecentFile *>(m_items[size_t(index)]); }

    MEMBERS_OF_RecentFiles

private:
    int indexOfPath(const QString &path) const; ///< -1 when it isn't there
    void insert(int index, const QString &path, bool readOnly);
    void trim(int most);

    int m_maximum = Limit;
};
