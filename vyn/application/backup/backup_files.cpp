#include "vyn/application/backup/backup_files.h"

#include "core/base/compound_file.h"
#include "core/base/files_beside.h"
#include "core/base/new_file.h"
#include "core/base/strings.h"
#include "core/base/temporary_files.h"
#include "core/markup/package_encryption.h"
#include "core/markup/zip_archive.h"
#include "core/runtime/dirs.h"
#include "vyn/application/application.h"
#include "vyn/application/gate/gate.h"

#include <QCryptographicHash>
#include <QDataStream>
#include <QDateTime>
#include <QDir>
#include <QElapsedTimer>
#include <QHash>
#include <QSet>
#include <QStorageInfo>
#include <QtEndian>

#include <cerrno>
#include <numeric>
#include <vector>

#include <sys/file.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

/// Subfolders that are never offered.
const QString Aside = QStringLiteral("aside"), Originals = QStringLiteral("originals");

/// By path, the open file that carries the lock.
QHash<QString, int> &held()
{
    static QHash<QString, int> files;
    return files;
}

/// -1 when another process has it. Some disks know no locks: then nobody has it.
int lockFile(const QString &path)
{
    // Servers lock only what is open for writing.
    const int file = ::open(QFile::encodeName(path).constData(), O_RDWR | O_CLOEXEC);
    if (file < 0 || ::flock(file, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK)
        return file;
    ::close(file);
    return -1;
}

void letGo(const QString &path)
{
    if (held().contains(path))
        ::close(held().take(path));
}

}

int backup::second = 1000;

/// Who looked at an old one may want to do it again; cleanUp() takes it.
static bool isOld(const QString &path)
{
    const QString folder = QFileInfo(path).dir().dirName();
    return folder == Aside || folder == Originals;
}

/// On the system's disk, for days when the user's own is full.
static QString spareFolder()
{
    return QStringLiteral("/var/tmp/vyn-backup-%1-%2").arg(::getuid()).arg(qHash(zrt::dirs::userData(), 0), 0, 16);
}

/// Others may have put something under its name.
static bool isSpareOurs()
{
    struct stat facts {};
    return ::lstat(QFile::encodeName(spareFolder()).constData(), &facts) == 0 && S_ISDIR(facts.st_mode) && facts.st_uid == ::getuid() && !(facts.st_mode & 077);
}

bool backup::prepare(const QString &folder)
{
    if (folder != spareFolder())
        return true;
    ::mkdir(QFile::encodeName(folder).constData(), 0700);
    return isSpareOurs();
}

QStringList backup::folders()
{
    QStringList all { KVApplication::getInstance()->autoRecoverFolder(), zrt::dirs::backup() };
    if (isSpareOurs())
        all.append(spareFolder());
    all.removeDuplicates();
    return all;
}

QString backup::documentOf(const QString &path)
{
    QString document;
    if (!_zav_DecodeBackupFileName(wstr(path), &document))
        return {};
    QDir folder = QFileInfo(path).dir();
    if (isOld(path))
        folder.cdUp();
    const QStringList ours = folders();
    return std::any_of(ours.begin(), ours.end(), [&folder](const QString &own) { return QDir(own) == folder; }) ? document : QString();
}

/// By folder, when it was full.
static QHash<QString, QElapsedTimer> s_full;

QString backup::folderWithRoom(const QStringList &tried)
{
    const int TryAgain = 60 * second;
    for (const QString &folder : folders() + QStringList(spareFolder())) {
        const auto full = s_full.constFind(folder);
        if (!tried.contains(folder) && (full == s_full.constEnd() || full->hasExpired(TryAgain)))
            return folder;
    }
    return {};
}

void backup::noteFull(const QString &folder)
{
    s_full[folder].start();
}

QString backup::nameFor(const QString &folder, const QString &document, const QString &extension)
{
    WCHAR buffer[MaxPath];
    const HRESULT hr = _zav_EncodeBackupFileName(wstr(folder), wstr(document), 1, 0, 1, 1, wstr(extension), buffer);
    const QString name = SUCCEEDED(hr) ? toQString(buffer) : QString();
    // Other programs may have a new presentation of the same name at the same moment.
    return !name.isEmpty() && QFile::exists(name) ? nameFor(folder, document, extension) : name;
}

void backup::hold(const QString &path)
{
    letGo(path);
    const int file = lockFile(path);
    if (file >= 0)
        held().insert(path, file);
}

static const QString LinksOf = QStringLiteral("links-");

/// They may be longer than anything that disks keep with a file. Names of backups may be as long as names can be, and none is called so.
static QString fileOfLinks(const QString &path)
{
    const QFileInfo file(path);
    return file.path() + QLatin1Char('/') + LinksOf + QLatin1String(QCryptographicHash::hash(file.fileName().toUtf8(), QCryptographicHash::Sha256).toHex());
}

static void removeWithLinks(const QString &path)
{
    QFile::remove(path);
    QFile::remove(fileOfLinks(path));
}

void backup::remove(const QString &path)
{
    letGo(path);
    if (!isOld(path))
        removeWithLinks(path);
}

static void note(const QString &path, const char *name, const QByteArray &text)
{
    ::setxattr(QFile::encodeName(path).constData(), name, text.constData(), size_t(text.size()), 0);
}

static QByteArray noted(const QString &path, const char *name)
{
    QByteArray text(1 << 16, 0); // no disk keeps more
    text.resize(int(std::max<ssize_t>(::getxattr(QFile::encodeName(path).constData(), name, text.data(), size_t(text.size())), 0)));
    return text;
}

static constexpr char PlaceAttribute[] = "user.vyn.place", BaseAttribute[] = "user.vyn.base", TriedAttribute[] = "user.vyn.tried";

void backup::setPlace(const QString &path, const Place &place)
{
    note(path, PlaceAttribute, QByteArray::number(place.view) + ' ' + QByteArray::number(place.slide));
}

backup::Place backup::placeOf(const QString &path)
{
    const QList<QByteArray> numbers = noted(path, PlaceAttribute).split(' ');
    return { numbers.value(0).toInt(), numbers.value(1).toInt() };
}

void backup::setTried(const QString &path, bool isTried) { note(path, TriedAttribute, isTried ? "1" : "0"); }
bool backup::isTried(const QString &path) { return noted(path, TriedAttribute) == "1"; }

void backup::setLinks(const QString &path, const Links &links)
{
    QFile file(fileOfLinks(path));
    if ((links.moved.isEmpty() && links.allowed.isEmpty() && !links.areOfStrangers) || !file.open(QIODevice::WriteOnly) || !file.setPermissions(QFileDevice::ReadOwner | QFileDevice::WriteOwner))
        return;
    QByteArray bytes;
    QDataStream stream(&bytes, QIODevice::WriteOnly);
    stream << links.moved << links.areOfStrangers << links.allowed;
    file.write(qCompress(bytes));
}

backup::Links backup::linksOf(const QString &path)
{
    Links links;
    if (QFile file(fileOfLinks(path)); !documentOf(path).isEmpty() && openToRead(file)) {
        QDataStream stream(qUncompress(file.readAll()));
        stream >> links.moved >> links.areOfStrangers >> links.allowed;
    }
    return links;
}

void backup::setBase(const QString &path, const QByteArray &version) { note(path, BaseAttribute, version); }

QByteArray backup::baseOf(const QString &path)
{
    const QByteArray note = noted(path, BaseAttribute);
    return note.isEmpty() && QFileInfo(path).dir().dirName() == Originals ? versionOf(path) : note; // nobody worked on those
}

/// The list of its parts ends a package, and tells what they hold. Other files are told by all of them.
static qint64 placeOfContents(QFile &file)
{
    constexpr int EndSize = 22, ListPlace = 16;
    const QByteArray end = file.seek(file.size() - EndSize) ? file.read(EndSize) : QByteArray();
    const qint64 list = end.size() == EndSize && end.startsWith("PK\5\6") ? qFromLittleEndian<quint32>(end.constData() + ListPlace) : 0;
    return list < file.size() ? list : 0;
}

QByteArray backup::versionOf(const QString &document)
{
    constexpr qint64 QuicklyRead = 16 << 20;
    QFile file(document);
    const QByteArray size = QByteArray::number(file.size()) + ' ';
    const qint64 place = openToRead(file) ? placeOfContents(file) : 0, count = file.size() - place;
    // Programs that keep folders alike give the same content another time.
    if (count <= QuicklyRead && file.isOpen() && file.seek(place))
        return size + QCryptographicHash::hash(file.read(count), QCryptographicHash::Md5).toHex();
    return size + QByteArray::number(QFileInfo(document).lastModified().toMSecsSinceEpoch());
}

QStringList backup::findLost(const QString &folder)
{
    // A document may come twice: people put the question off, went on with the file, and lost that, too.
    QStringList lost;
    for (const QFileInfo &file : QDir(folder).entryInfoList(QDir::Files, QDir::Time)) {
        const QString path = file.absoluteFilePath();
        QString document;
        if (!file.size() || held().contains(path) || !_zav_DecodeBackupFileName(wstr(path), &document))
            continue;
        const int lock = lockFile(path);
        if (lock < 0)
            continue;
        ::close(lock);
        lost.append(path);
    }
    return lost;
}

QVector<backup::Copy> backup::findAll(const QString &folder)
{
    QVector<Copy> all;
    for (const QString &place : { QString(), QLatin1Char('/') + Aside, QLatin1Char('/') + Originals }) {
        for (const QFileInfo &file : QDir(folder + place).entryInfoList(QDir::Files)) {
            QString document;
            if (file.size() && _zav_DecodeBackupFileName(wstr(file.absoluteFilePath()), &document))
                all.append({ file.absoluteFilePath(), document, file.lastModified() });
        }
    }
    std::sort(all.begin(), all.end(), [](const Copy &a, const Copy &b) { return a.time > b.time; });
    return all;
}

void backup::clearAll(const QString &folder)
{
    for (const Copy &copy : findAll(folder)) {
        const int lock = held().contains(copy.path) ? -1 : lockFile(copy.path);
        if (lock < 0)
            continue;
        removeWithLinks(copy.path);
        ::close(lock);
    }
}

void backup::putAside(const QString &path)
{
    const QFileInfo file(path);
    const QDir folder = file.dir();
    letGo(path);
    if (isOld(path))
        return;
    folder.mkdir(Aside);
    const QString place = folder.filePath(Aside + QLatin1Char('/') + file.fileName());
    removeWithLinks(place);
    QFile::rename(path, place);
    QFile::rename(fileOfLinks(path), fileOfLinks(place));
}

/// With them lies what their links mean. The latest one first. Their names say when they came here, the times of their files when the documents were saved.
static QFileInfoList originalsIn(const QString &folder)
{
    const auto kept = [](const QFileInfo &file) {
        QString time;
        _zav_DecodeBackupFileName(wstr(file.fileName()), nullptr, nullptr, &time);
        return time;
    };
    QFileInfoList files = QDir(folder + QLatin1Char('/') + Originals).entryInfoList(QDir::Files);
    files.erase(std::remove_if(files.begin(), files.end(), [&kept](const QFileInfo &file) { return kept(file).isEmpty(); }), files.end());
    std::sort(files.begin(), files.end(), [&kept](const QFileInfo &a, const QFileInfo &b) { return kept(a) > kept(b); });
    return files;
}

bool backup::canMakeRoom(const QString &folder, qint64 size)
{
    const QFileInfoList files = originalsIn(folder);
    return size <= std::accumulate(files.begin(), files.end(), roomIn(folder), [](qint64 room, const QFileInfo &file) { return room + file.size(); });
}

void backup::makeRoom(const QString &folder, qint64 size)
{
    constexpr qint64 Piece = 32 << 20; ///< hardly any that is written at once is longer
    const qint64 wanted = std::min(size, Piece);
    if (roomIn(folder) >= wanted)
        return;
    for (QFileInfoList files = originalsIn(folder); !files.isEmpty() && roomIn(folder) < wanted;)
        removeWithLinks(files.takeLast().absoluteFilePath());
}

void backup::keepOriginal(const QString &folder, const QString &document)
{
    constexpr int MostOfOne = 10, Share = 10; ///< all of them take a tenth of what they leave to others
    const QString place = folder + QLatin1Char('/') + Originals;
    const QString copy = nameFor(place, document, QLatin1Char('.') + QFileInfo(document).suffix());
    if (copy.isEmpty() || !QDir().mkpath(place))
        return;
    // Who may read the document needn't be allowed to read what it was.
    QFile::setPermissions(place, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);

    // Strangers make theirs as long as they like, and as many: for those, the latest version of nothing that is people's own goes. For a long one go only its own
    // earlier versions, and of other long ones those that aren't the latest; then also the latest of such as are about that long: what people work on now would
    // have none once all room is taken.
    const qint64 size = QFileInfo(document).size(), most = QStorageInfo(place).bytesAvailable() / Share, Long = std::min<qint64>(32 << 20, most / 8);
    const bool isOfStrangers = isForArrivals(QFileInfo(document).absolutePath());
    qint64 all = size;
    QSet<QString> known;
    struct GivingWay {
        QFileInfo file;
        bool isOwn, isLast;
    };
    std::vector<GivingWay> givingWay;
    for (const QFileInfo &file : originalsIn(folder)) {
        QString other;
        _zav_DecodeBackupFileName(wstr(file.absoluteFilePath()), &other);
        const bool isOwn = other == document, isLatest = !known.contains(other);
        known.insert(other);
        const bool isSafe = isOfStrangers && isLatest && !isForArrivals(QFileInfo(other).path());
        if (isOwn || (size <= Long && !isSafe) || (!isOfStrangers && file.size() > Long && (!isLatest || file.size() >= size / 2)))
            givingWay.push_back({ file, isOwn, size > Long && !isOwn && isLatest });
        else
            all += file.size();
    }
    if (all > most)
        return;
    std::stable_partition(givingWay.begin(), givingWay.end(), [](const GivingWay &one) { return one.isLast; });
    int ofDocument = 1;
    for (const auto &[file, isOwn, isLast] : givingWay) {
        if (all + file.size() > most || (isOwn && ++ofDocument > MostOfOne))
            removeWithLinks(file.absoluteFilePath());
        else
            all += file.size(); // shorter ones may still have room
    }
    const QDateTime saved = std::min(QFileInfo(document).lastModified(), QDateTime::currentDateTime()); // archives bring any time
    if (FAILED(copyWholeFile(document, copy, FileRights::OwnerOnly)))
        return;
    noteBackedUpDocument(copy, document);
    setLinks(copy, { Gate::movedLinksAt(document) }); // another talk may be saved there now
    if (QFile file(copy); file.open(QFile::ReadOnly))
        file.setFileTime(saved, QFile::FileModificationTime);
}

/// Its key would be weak, so such copies aren't locked.
static bool isOpenOldDeck(QIODevice &file)
{
    const auto root = readCompoundFile(&file, QStringLiteral("EncryptedPackage")); // which may be long, and is no such deck
    const auto user = root ? root->find(QStringLiteral("Current User")) : nullptr;
    constexpr int SignPlace = 12;
    return user && user->data && gblBytes(user->data.get()).mid(SignPlace, 4) == "\x5F\xC0\x91\xE3";
}

static HRESULT lockFile(QFile &package, const QString &name, const opc::PackageKey &key)
{
    constexpr int Piece = 1 << 20;
    QFile locked(name);
    opc::PackageLocker locker(key, package.size());
    bool isGood = locked.open(QFile::WriteOnly);
    while (isGood && !package.atEnd()) {
        const QByteArray piece = package.read(Piece);
        isGood = !piece.isEmpty() && locker.write(piece) == piece.size();
    }
    return isGood && locker.finish(&locked) && locked.flush() ? S_OK : E_FAIL;
}

/// Whether it is an earlier version of a document that has them.
static bool bearsOneOf(const QStringList &numbers, const QString &package)
{
    const auto file = opc::RandomAccess::file(package);
    const auto archive = file ? opc::ZipArchive::open(file) : nullptr;
    for (const opc::ZipEntry &entry : archive ? archive->entries() : std::vector<opc::ZipEntry>()) {
        constexpr int Longest = 1 << 20;
        const QString properties = entry.name.startsWith(QLatin1String("docProps/custom")) ? QString::fromUtf8(archive->read(entry, Longest)) : QString();
        if (std::any_of(numbers.begin(), numbers.end(), [&properties](const QString &number) { return properties.contains(number); }))
            return true;
    }
    return false;
}

void backup::lockCopies(const QString &folder, const QString &document, const QString &password, const QByteArray &readers, const QDateTime &since, const QStringList &numbers)
{
    for (const Copy &copy : findAll(folder)) {
        const bool isOlder = since.isValid() && QFileInfo(copy.path).metadataChangeTime() < since; // when it came here
        if (isOlder && !(copy.document == document && bearsOneOf(numbers, copy.path)))
            continue;
        QFile file(copy.path);
        const bool isPackage = copy.document == document && file.open(QFile::ReadOnly) && file.peek(2) == "PK";
        if (!isPackage && !(file.isOpen() && isOpenOldDeck(file)))
            continue;
        // What can't be locked must not stay.
        if (!isPackage || FAILED(writeNewFile(copy.path, [&](const QString &name) { return lockFile(file, name, { password, {}, 256, readers }); })))
            removeWithLinks(copy.path);
        else if (QFile changed(copy.path); changed.open(QFile::ReadWrite))
            changed.setFileTime(copy.time, QFile::FileModificationTime);
    }
}

void backup::cleanUp(const QString &folder, int days)
{
    const QDateTime oldest = QDateTime::currentDateTime().addDays(-days);
    for (const QString &name : { Aside, Originals }) {
        for (const QFileInfo &file : QDir(folder + QLatin1Char('/') + name).entryInfoList(QDir::Files)) {
            // When it came here, not when the document was written. What its links mean goes with it.
            if (!file.fileName().startsWith(LinksOf) && file.metadataChangeTime() < oldest)
                removeWithLinks(file.absoluteFilePath());
        }
    }
}
