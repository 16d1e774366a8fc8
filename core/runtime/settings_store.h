#pragma once
#include <QMutex>
#include <QSettings>
#include <QStringList>
#include <QVariant>

#include <map>
#include <memory>

/// Keys are paths with "/", without regard to case: the first spelling that was stored is the one in the file.
class KSettingsStore {
public:
    static KSettingsStore &user();
    /// Beside the installation, read-only.
    static KSettingsStore &machine();

    QVariant value(const QString &group, const QString &name);
    bool setValue(const QString &group, const QString &name, const QVariant &value);
    bool removeValue(const QString &group, const QString &name);
    /// An empty group lives until the process ends.
    void createGroup(const QString &group);
    bool hasGroup(const QString &group);
    bool removeGroup(const QString &group);
    QStringList subgroups(const QString &group);
    QStringList valueNames(const QString &group);

    void flush();
    void useFile(const QString &path);

private:
    KSettingsStore(const QString &file, bool readOnly);
    void open(const QString &file);
    void reportUnwritable();

    QMutex m_mutex { QMutex::Recursive };
    std::unique_ptr<QSettings> m_file;
    std::map<QString, QString> m_spelling; ///< folded key: key as it stands in the file
    std::map<QString, QString> m_emptyGroups;
    bool m_readOnly;
    bool m_reported = false;
};
