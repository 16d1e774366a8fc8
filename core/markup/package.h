#pragma once
// A file made of parts: a zip archive with content types and relationships.
#include "core/base/byte_source.h"
#include "core/base/name_places.h"

#include <functional>
#include <memory>
#include <vector>

#include <QHash>
#include <QString>
#include <QStringList>

class QIODevice;
struct IBreakIO;

namespace opc {

class RandomAccess;

struct Relationship {
    QString id;
    QString type; ///< the whole address; compare with Relationships::isType
    QString target; ///< name of a part, or an address outside when `external`
    bool external = false;
};

/// To a slide, layout, master or the presentation: these have readers and writers of their own.
bool leadsToPage(const Relationship &);

/// The relationships of one part, in the order of the file.
class Relationships {
public:
    const Relationship *find(const QString &id) const;
    bool has(const QString &id) const { return m_byId.contains(id); } ///< also one that is only reserved
    /// The first of a kind, named by the end of its type: "slideLayout".
    const Relationship *first(const char *type) const;
    std::vector<const Relationship *> all(const char *type) const;
    static bool isType(const Relationship &relationship, const char *type);

    /// The first that leads there.
    const Relationship *leadingTo(const QString &type, const QString &target, bool external) const;

    void append(const Relationship &relationship);
    /// "rId" and a number that is free.
    QString freeId() const;
    /// Nobody else gets the id, though its relationship is appended later.
    void reserve(const QString &id) { m_byId.insert(id, Reserved); }

    auto begin() const { return m_list.begin(); }
    auto end() const { return m_list.end(); }
    bool isEmpty() const { return m_list.empty(); }

private:
    static constexpr int Reserved = -1;
    std::vector<Relationship> m_list;
    QHash<QString, int> m_byId;
    NamePlaces m_targets;
    mutable size_t m_lastFree = 1;
};

enum class PackageFault {
    None,
    NotFound,
    NoAccess,
    NotAPackage, ///< some other kind of file
    Encrypted, ///< needs a password: a compound file around the package
    Damaged,
    NoPresentation, ///< a package of another kind
    TooOld,
};
/// What to tell the person who wanted to open the file.
QString faultMessage(PackageFault fault, const QString &path);

/// Reads parts when they are asked for. Names of parts have no leading slash and are found without regard to case.
/// Any thread may read parts, relationships and types. Copies share the open file.
class Package {
public:
    /// Null when it can't be read; `fault` says why.
    static std::unique_ptr<Package> open(const QString &path, PackageFault *fault = nullptr);
    static std::unique_ptr<Package> fromBytes(const QByteArray &bytes, PackageFault *fault = nullptr);
    static std::unique_ptr<Package> fromAccess(const std::shared_ptr<RandomAccess> &file, PackageFault &fault);
    ~Package();

    /// What `relationships` and `contentType` answer lies in lists, which are no parts.
    QStringList partNames() const;
    QStringList namesWithLists() const;
    bool has(const QString &part) const;
    QString contentType(const QString &part) const;
    /// Those of a part; of the package itself for an empty name.
    const Relationships &relationships(const QString &part) const;

    /// Null when it is missing, damaged or absurdly large.
    QByteArray read(const QString &part) const;
    /// The part's bytes for later: keeps the file open as long as it lives. The same object each time, named like the
    /// part; null when there is no such part.
    zbase::ByteSourcePtr source(const QString &part) const;

    /// From now on, its pictures, films and sounds come without what nobody sees of them, such as where they were taken: others get them with
    /// another document. known: what that has of the same already, or null. They learn nothing from it, and the two stay alike.
    void leaveOutUnseen(std::function<zbase::ByteSourcePtr(const zbase::ByteSourcePtr &)> known);

    /// Reads once what lies packed in the file, but sounds and films, so that nobody waits for the drive later. False when it
    /// was stopped.
    bool warmUp(IBreakIO *work) const;

    /// However much markup there is. Else what comes after the first gigabyte can't be read.
    void takeAll() const;
    /// Some couldn't.
    bool isShortened() const;

    /// The end of the file was missing: only the parts before it are there.
    bool isCutOff() const;
    /// That, or parts have holes: they give what can be read of them.
    bool isDamaged() const;

private:
    friend class PackageWriter;
    struct Data;
    explicit Package(std::shared_ptr<Data> data);
    std::shared_ptr<Data> m_data;
};

/// Writes a package. Parts appear in the order of adding, so that equal documents give equal files.
class PackageWriter {
public:
    /// The device must be open for writing and stays so.
    explicit PackageWriter(QIODevice *device);
    ~PackageWriter();

    /// Each name once: the file fails that would have another part in its place.
    void add(const QString &part, const QString &contentType, const QByteArray &bytes);
    /// A part of an open package is copied as it lies there, without unpacking.
    void add(const QString &part, const QString &contentType, const zbase::ByteSourcePtr &bytes);
    /// The part that holds these bytes. The first time it is added, as `part` or under a free name like it.
    QString share(const QString &part, const QString &contentType, const zbase::ByteSourcePtr &bytes,
        bool *isNew = nullptr);
    /// A part of an open package with all that hangs on it, each written once; answers its name here. Empty when there is
    /// no such part.
    QString copy(const Package &from, const QString &part);
    void setRelationships(const QString &part, const Relationships &relationships);
    bool has(const QString &part) const;
    /// Nobody else gets the name, though the part is added later. False when it is taken.
    bool reserve(const QString &part);
    /// Copied parts take no names that begin like these: who writes parts of fixed names can't know what others called theirs.
    void keepFromCopies(const QStringList &beginnings);
    /// The name itself or the next free one like it: "image7.png", "image8.png".
    QString freeNameLike(const QString &part);
    /// `pattern` with the first free number: "ppt/media/image%1.png".
    QString freeName(const QString &pattern);

    /// About how many bytes the file will take, at most, but for words.
    int64_t size() const;
    /// Writes the file. False when the device failed, a part's bytes can no longer be had or two parts had one name.
    bool finish();

private:
    struct Data;
    std::unique_ptr<Data> m_data;
};

/// `target` as a relationship of `part` writes it, resolved to the name of a part. Never leaves the package.
QString resolveTarget(const QString &part, const QString &target);
/// The way from a part to another, for writing.
QString relativeTarget(const QString &part, const QString &target);

}
