#pragma once
#include <QMutex>
#include <QSettings>
#include <QStringList>
#include <QVariant>

#include <map>
#include <memory>

/// Keys are paths with "/", without regard to case: the first spelling that was stored is the one in the file.
///
/// Administrators decide for everybody with two files in /etc/xdg/Talvane, whose lines look like those of the user's own:
/// Office.conf says what holds until people choose something else, Fixed.conf what they see but can't change.
class KSettingsStore {
public:
    static KSettingsStore &user();
    /// Beside the installation, read-only.
    static KSettingsStore &machine();

    QVariant value(const QString &group, const QString &name);
    /// False when nothing was stored: the value is fixed, or the whole store.
    bool setValue(const QString &group, const QString &name, const QVariant &value);
    bool isFixed(const QString &group, const QString &name);
    bool removeValue(const QString &group, const QString &name);
    /// An empty group lives until the process ends.
    void createGroup(const QString &group);
    bool hasGroup(const QString &group);
    bool removeGroup(const QString &group);
    QStringList subgroups(const QString &group);
    QStringList valueNames(const QString &group);

    void flush();
    /// For tests; without a file the user's own again. House: the folder of the administrators' files.
    void useFile(const QString &path, const QString &house = {});

private:
    KSettingsStore(const QString &file, bool readOnly);
    void open(const QString &file, const QString &house);
    void readHouse(const QString &file, std::map<QString, QVariant> *values);
    void keepPrivate();
    void reportUnwritable();

    QMutex m_mutex { QMutex::Recursive };
    std::unique_ptr<QSettings> m_file;
    std::map<QString, QString> m_spelling; ///< folded key: key as it stands in the file
    std::map<QString, QString> m_emptyGroups;
    std::map<QString, QVariant> m_defaults, m_fixed; ///< of the administrators, by folded key
    bool m_readOnly;
    bool m_reported = false, m_isPrivate = false;
};
