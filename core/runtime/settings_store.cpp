/*
 * Keeps settings in a QSettings file and adds what that lacks: keys that ignore case, groups that
 * exist while empty, and two layers from the house, defaults below the user's values and fixed
 * ones above. m_spelling leads from the folded key to the spelling in use, and lookups, listings
 * and removals go through it, so it has to be kept in step with the file. Public methods lock and
 * then call each other, so the mutex must be recursive. open starts everything afresh, at
 * construction and when useFile changes the file.
 */
#include "core/runtime/settings_store.h"
#include "core/runtime/dirs.h"
#include "core/runtime/log.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <utility>

namespace {

QString fold(const QString &key)
{
    // Folded keys serve for comparing and sorting only; the file gets the original spelling.
    return key.toCaseFolded();
}

/// Value names may hold any character, keys in the file use "/" for groups.
QString escaped(const QString &name)
{
    // The percent sign goes first, or those brought in by the later steps would be escaped again:
    // "50%/x" becomes "50%25%2Fx". An empty name becomes "%00", which no real name can collide
    // with, since a literal "%00" turns into "%2500".
    QString safe = name;
    safe.replace(QLatin1Char('%'), QLatin1String("%25"))
        .replace(QLatin1Char('/'), QLatin1String("%2F"))
        .replace(QLatin1Char('\\'), QLatin1String("%5C"));
    return safe.isEmpty() ? QStringLiteral("%00") : safe;
}

QString unescaped(const QString &name)
{
    QString plain = name;
    if (plain == QLatin1String("%00"))
        return {};
    // The reverse order of escaped, percent last: "%252F" must come back as "%2F", not as a slash.
    return plain.replace(QLatin1String("%5C"), QLatin1String("\\"))
        .replace(QLatin1String("%2F"), QLatin1String("/"))
        .replace(QLatin1String("%25"), QLatin1String("%"));
}

QString cleanGroup(const QString &group)
{
    // Drops leading, trailing and doubled slashes, so "6.0//vyn/" and "6.0/vyn" are one group.
    return group.split(QLatin1Char('/'), Qt::SkipEmptyParts).join(QLatin1Char('/'));
}

QString joined(const QString &group, const QString &name)
{
    return group.isEmpty() ? name : group + QLatin1Char('/') + name;
}

}

KSettingsStore &KSettingsStore::user()
{
    // Never destroyed: settings are still written while statics go.
    static KSettingsStore *store = [] {
        auto *made = new KSettingsStore({}, false);
        // The store's destructor never runs, so the last write to disk hangs on the application's
        // end. The routine must be a plain function, which is why it calls user() instead of
        // capturing the pointer.
        qAddPostRoutine([] { user().flush(); });
        return made;
    }();
    return *store;
}

KSettingsStore &KSettingsStore::machine()
{
    static auto *store = new KSettingsStore(zrt::dirs::resources() + QLatin1String("/product.ini"), true);
    return *store;
}

KSettingsStore::KSettingsStore(const QString &file, bool readOnly)
    : m_readOnly(readOnly)
{
    open(file, {});
}

void KSettingsStore::readHouse(const QString &file, std::map<QString, QVariant> *values)
{
    values->clear();
    // Without a house folder the path is just "/Office.conf" or "/Fixed.conf"; the root test keeps
    // such files from being taken for the house's.
    if (!QFileInfo(file).isFile() || QFileInfo(file).dir().isRoot())
        return;
    const QSettings house(file, QSettings::IniFormat);
    for (const QString &key : house.allKeys()) {
        values->emplace(fold(key), house.value(key));
        // Makes the house's keys show up in listings. emplace leaves an existing entry alone, so
        // the spelling in the user's file wins.
        m_spelling.emplace(fold(key), key);
    }
}

void KSettingsStore::open(const QString &file, const QString &house)
{
    m_file = file.isEmpty()
        ? std::make_unique<QSettings>(QSettings::NativeFormat, QSettings::UserScope, QStringLiteral("Talvane"), QStringLiteral("Office"))
        : std::make_unique<QSettings>(file, QSettings::IniFormat);
    // Otherwise QSettings would mix system-wide values into the user's own, and the two could no
    // longer be told apart.
    m_file->setFallbacksEnabled(false);
    m_spelling.clear();
    m_emptyGroups.clear();
    m_reported = m_isPrivate = false;
    const QStringList keys = m_file->allKeys();
    // Must come before readHouse: the file is asked by the spelling stored here, and a house
    // spelling that got in first could hide the user's value.
    for (const QString &key : keys)
        m_spelling.emplace(fold(key), key);
    const QString folder = file.isEmpty() ? QStringLiteral("/etc/xdg/Talvane") : house;
    readHouse(folder + QLatin1String("/Office.conf"), &m_defaults);
    readHouse(folder + QLatin1String("/Fixed.conf"), &m_fixed);
}

void KSettingsStore::useFile(const QString &path, const QString &house)
{
    QMutexLocker lock(&m_mutex);
    open(path, house);
}

QVariant KSettingsStore::value(const QString &group, const QString &name)
{
    QMutexLocker lock(&m_mutex);
    const QString key = joined(cleanGroup(group), escaped(name));
    const auto known = m_spelling.find(fold(key));
    // Looked up before the user's file, so a value set before it was fixed is hidden, not deleted.
    if (const auto fixed = m_fixed.find(fold(key)); fixed != m_fixed.end())
        return fixed->second;
    // Keys that others wrote since the start are found by their exact spelling.
    const QVariant own = m_file->value(known == m_spelling.end() ? key : known->second);
    const auto usual = m_defaults.find(fold(key));
    return own.isValid() || usual == m_defaults.end() ? own : usual->second;
}

bool KSettingsStore::isFixed(const QString &group, const QString &name)
{
    QMutexLocker lock(&m_mutex);
    return m_readOnly || m_fixed.count(fold(joined(cleanGroup(group), escaped(name))));
}

bool KSettingsStore::setValue(const QString &group, const QString &name, const QVariant &value)
{
    QMutexLocker lock(&m_mutex);
    if (isFixed(group, name))
        return false;
    const QString clean = cleanGroup(group);
    const QString key = joined(clean, escaped(name));
    // What is usual in the house isn't people's own choice: it would outlast a change there.
    if (this->value(group, name) == value)
        return true;
    // For a known key this yields the existing entry, so writing "zoom" after "Zoom" updates the
    // one value and adds no second.
    const auto known = m_spelling.emplace(fold(key), key).first;
    // Before the value is set, so that the file has its narrow rights before there is anything in
    // it to read.
    keepPrivate();
    m_file->setValue(known->second, value);
    // True means accepted; a file that can't be written is reported but doesn't change the result.
    reportUnwritable();
    return true;
}

bool KSettingsStore::removeValue(const QString &group, const QString &name)
{
    QMutexLocker lock(&m_mutex);
    const auto known = m_spelling.find(fold(joined(cleanGroup(group), escaped(name))));
    if (known == m_spelling.end() || isFixed(group, name))
        return false;
    // A bare remove would take a group of the same name along.
    const QString key = known->second;
    if (!m_defaults.count(known->first))
        m_spelling.erase(known);
    // Removing "Zoom" from "View" would also take "View/Zoom/Last" from the file, so what lies
    // below is read first and written back afterwards.
    std::vector<std::pair<QString, QVariant>> below;
    const QString prefix = fold(key) + QLatin1Char('/');
    for (auto at = m_spelling.lower_bound(prefix); at != m_spelling.end() && at->first.startsWith(prefix); ++at)
        below.emplace_back(at->second, m_file->value(at->second));
    m_file->remove(key);
    for (const auto &entry : below)
        m_file->setValue(entry.first, entry.second);
    return true;
}

void KSettingsStore::createGroup(const QString &group)
{
    QMutexLocker lock(&m_mutex);
    const QString clean = cleanGroup(group);
    // Remembered in memory only, because the file can't hold a group without values; it is gone
    // after a restart unless something was written into it.
    if (!hasGroup(clean))
        m_emptyGroups.emplace(fold(clean), clean);
}

bool KSettingsStore::hasGroup(const QString &group)
{
    QMutexLocker lock(&m_mutex);
    const QString key = fold(cleanGroup(group));
    // The slash at the end keeps "6.0/vyn2/x" from counting as part of "6.0/vyn". The map is
    // sorted, so the first key not below the prefix settles the question.
    const QString prefix = key + QLatin1Char('/');
    const auto filled = m_spelling.lower_bound(prefix);
    if (key.isEmpty() || (filled != m_spelling.end() && filled->first.startsWith(prefix)))
        return true;
    const auto deeper = m_emptyGroups.lower_bound(prefix);
    return m_emptyGroups.count(key) || (deeper != m_emptyGroups.end() && deeper->first.startsWith(prefix));
}

bool KSettingsStore::removeGroup(const QString &group)
{
    QMutexLocker lock(&m_mutex);
    const QString clean = cleanGroup(group);
    // An empty name is refused, as it would mean the whole file.
    if (m_readOnly || clean.isEmpty() || !hasGroup(clean))
        return false;
    const QString prefix = fold(clean) + QLatin1Char('/');
    for (auto at = m_spelling.lower_bound(prefix); at != m_spelling.end() && at->first.startsWith(prefix);) {
        m_file->remove(at->second);
        // Keys that the house also provides stay listed, so the group can still exist after a
        // successful removal.
        at = m_defaults.count(at->first) || m_fixed.count(at->first) ? std::next(at) : m_spelling.erase(at);
    }
    m_emptyGroups.erase(fold(clean));
    for (auto at = m_emptyGroups.lower_bound(prefix); at != m_emptyGroups.end() && at->first.startsWith(prefix);)
        at = m_emptyGroups.erase(at);
    return true;
}

QStringList KSettingsStore::subgroups(const QString &group)
{
    QMutexLocker lock(&m_mutex);
    const QString clean = cleanGroup(group);
    const QString prefix = clean.isEmpty() ? QString() : fold(clean) + QLatin1Char('/');
    QStringList names;
    // In m_spelling the last part of a key is a value's name, in m_emptyGroups it is a group.
    // Under "6.0", the key "6.0/vyn/Zoom" yields "vyn" and "6.0/Lang" yields nothing, but an empty
    // group "6.0/pdf" yields "pdf".
    const auto collect = [&](const std::map<QString, QString> &keys, bool withValues) {
        for (auto at = keys.lower_bound(prefix); at != keys.end() && at->first.startsWith(prefix); ++at) {
            const QString rest = at->second.mid(prefix.size());
            const int end = rest.indexOf(QLatin1Char('/'));
            const QString name = end < 0 ? (withValues ? QString() : rest) : rest.left(end);
            if (!name.isEmpty() && !names.contains(name, Qt::CaseInsensitive))
                names << name;
        }
    };
    collect(m_spelling, true);
    collect(m_emptyGroups, false);
    // Two maps were merged, so sorting gives callers that count through indexes a steady order.
    names.sort(Qt::CaseInsensitive);
    return names;
}

QStringList KSettingsStore::valueNames(const QString &group)
{
    QMutexLocker lock(&m_mutex);
    const QString clean = cleanGroup(group);
    const QString prefix = clean.isEmpty() ? QString() : fold(clean) + QLatin1Char('/');
    QStringList names;
    for (auto at = m_spelling.lower_bound(prefix); at != m_spelling.end() && at->first.startsWith(prefix); ++at) {
        const QString rest = at->second.mid(prefix.size());
        // A further slash means a subgroup; slashes within a name are stored as "%2F" and don't
        // get in the way.
        if (!rest.contains(QLatin1Char('/')))
            names << unescaped(rest);
    }
    return names;
}

void KSettingsStore::flush()
{
    QMutexLocker lock(&m_mutex);
    if (m_readOnly)
        return;
    // sync also takes in what other processes wrote to the file, and the status is up to date only
    // after it.
    m_file->sync();
    reportUnwritable();
}

/// Others who use this computer needn't know which files somebody has. What is written later keeps these rights.
void KSettingsStore::keepPrivate()
{
    // Once for each file opened; open resets the flag.
    if (std::exchange(m_isPrivate, true))
        return;
    QFile file(m_file->fileName());
    QFileInfo(file).dir().mkpath(QStringLiteral("."));
    // Append creates a missing file and leaves the contents of an existing one alone.
    if (file.open(QFile::Append))
        file.setPermissions(QFile::ReadOwner | QFile::WriteOwner);
}

void KSettingsStore::reportUnwritable()
{
    // Reports once for each file, or every further write would bring the same message again.
    if (m_reported || (m_file->isWritable() && m_file->status() != QSettings::AccessError))
        return;
    m_reported = true;
    zrt::dirs::reportUnwritable(m_file->fileName());
}
