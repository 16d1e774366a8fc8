/*
 * Reads packages of parts from zip archives and writes new ones, copying the parts as they lie
 * there wherever it can. Opening goes from bytes to archive, to an index of parts by lower-case
 * name, to the marking of parts that unpack to too much, and then to the list of types, since
 * reading that already asks for the marks. Relationships and sources are made when first asked for
 * and kept in data that threads share under locks. A writer fixes names and types when a part is
 * added, packs small parts on other threads, and puts all down in finish(), which relies on packed
 * parts coming back in the order of adding.
 */
#include "core/markup/package.h"

#include "core/base/budget.h"
#include "core/base/compound_file.h"
#include "core/base/file_endings.h"
#include "core/base/film_places.h"
#include "core/base/link_address.h"
#include "core/base/unpacked.h"
#include "core/markup/content_events.h"
#include "core/markup/media_apart.h"
#include "core/markup/page_parts.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"
#include "core/markup/zip_archive.h"
#include "core/paint/unseen_parts.h"
#include "core/runtime/name_list.h"

#include <atomic>
#include <deque>
#include <map>
#include <mutex>
#include <optional>

#include <QCoreApplication>
#include <QFileInfo>
#include <QRegularExpression>
#include <QSet>
#include <QUrl>
#include <QtEndian>
#include <QtConcurrent>

#include <zlib.h>

namespace opc {

using namespace xml::literals;

namespace {

// The most that one part may unpack to when it is read whole, in bytes: 256 MiB.
constexpr int64_t MaxPart = 256 << 20;
// Combines the fixed limit with one that grows with the packed size, so a tiny entry can't ask for
// the full 256 MiB.
int64_t mostOf(const ZipEntry &entry) { return std::min(MaxPart, mostUnpacked(entry.packed, 200)); }
/// So were many parts that each stay below: this is what all that shrank so well may have together.
constexpr int64_t DenseBudget = 256 << 20;
/// Films are copied whole before they play, whatever a file calls them, and hardly shrink. All that shrank twenty times has this together.
constexpr int64_t ShrunkBudget = int64_t(1) << 30, ShrunkPictures = int64_t(8) << 30; ///< which are read one by one: scans may have no packing of their own
/// All markup of one file together: thousands of large parts would keep a reader busy for ever.
constexpr int64_t MarkupBudget = int64_t(1) << 30;

const QString kContentTypes = QStringLiteral("[Content_Types].xml");
const QString kRelationType = QStringLiteral("application/vnd.openxmlformats-package.relationships+xml");

// Without a dot the result is the whole name in lower case, as lastIndexOf gives -1 and mid starts
// at 0. PackageWriter's enter() relies on this to notice names that have no suffix.
QString suffixOf(const QString &part) { return part.mid(part.lastIndexOf(QLatin1Char('.')) + 1).toLower(); }

// Goes by the name alone. The answer decides about budgets, about the exchange of strict names and
// about which parts may be shared, so a new suffix here changes all of these.
bool isMarkup(const QString &part)
{
    const QString suffix = suffixOf(part);
    return suffix == QLatin1String("xml") || suffix == QLatin1String("rels") || suffix == QLatin1String("vml");
}

/// Where the relationships of a part lie.
QString relationsPart(const QString &part)
{
    // "ppt/slides/slide1.xml" gives "ppt/slides/_rels/slide1.xml.rels". The package itself is the
    // empty name: the slash is found at -1, plus 1 is 0, and the result is "_rels/.rels".
    const int slash = part.lastIndexOf(QLatin1Char('/')) + 1;
    return part.left(slash) + QLatin1String("_rels/") + part.mid(slash) + QLatin1String(".rels");
}

/// What a part must be by its usual name: many programs write their list of types last, so files that are cut off lose it.
QString usualType(const QString &part)
{
    // The last step of the path up to its first dot, without the digits at its end:
    // "ppt/slides/slide12.xml" gives "slide".
    const QString stem = part.section(QLatin1Char('/'), -1).section(QLatin1Char('.'), 0, 0).remove(QRegularExpression(QStringLiteral("\\d+$")));
    if (suffixOf(part) == QLatin1String("rels"))
        return kRelationType;
    if (suffixOf(part) != QLatin1String("xml"))
        return kindByName(part).name();
    if (part == QLatin1String("docProps/core.xml"))
        return QStringLiteral("application/vnd.openxmlformats-package.core-properties+xml");
    static const QHash<QString, QString> others { { "presentation", "presentationml.presentation.main" }, { "theme", "theme" },
        { "chart", "drawingml.chart" }, { "app", "extended-properties" }, { "custom", "custom-properties" } };
    static const QSet<QString> pages { "slide", "slideLayout", "slideMaster", "notesSlide", "notesMaster", "handoutMaster", "comment",
        "commentAuthors", "presProps", "viewProps", "tableStyles", "tag" };
    // A page's stem is its kind, so "slide" becomes "presentationml.slide"; the others have their
    // own words. A stem in neither list gives an empty kind and so plain application/xml.
    const QString kind = pages.contains(stem) ? QLatin1String("presentationml.") + stem : others.value(stem);
    return kind.isEmpty() ? QStringLiteral("application/xml") : QStringLiteral("application/vnd.openxmlformats-officedocument.%1+xml").arg(kind);
}

/// Packing these again costs time and saves nothing.
bool isPackedMedia(const QString &part)
{
    static const QSet<QString> suffixes { "png", "jpg", "jpeg", "gif", "mp4", "m4v", "m4a", "mp3", "mov", "avi", "wmv",
        "wma", "mkv", "webm", "ogg", "webp", "xlsx", "docx", "pptx", "wdp" };
    return suffixes.contains(suffixOf(part));
}

// Takes the steps one by one, so ".." removes the step before it and does nothing at the top:
// "../../a/./b" gives "a/b". No result leads out of the package, and empty steps vanish, a leading
// slash with them.
QString cleaned(const QString &path)
{
    QStringList way;
    for (const QString &step : path.split(QLatin1Char('/'), Qt::SkipEmptyParts)) {
        if (step == QLatin1String("..")) {
            if (!way.isEmpty())
                way.removeLast();
        } else if (step != QLatin1String(".")) {
            way.append(step);
        }
    }
    return way.join(QLatin1Char('/'));
}

}

// Turns a target as written in a file into a full part name. From "ppt/slides/slide1.xml",
// "../media/a%20b.png#x" gives "ppt/media/a b.png"; a target with a leading slash counts from the
// root. With an empty part everything counts from the root.
QString resolveTarget(const QString &part, const QString &target)
{
    QString path = QUrl::fromPercentEncoding(target.toUtf8());
    path.replace(QLatin1Char('\\'), QLatin1Char('/'));
    const int anchor = path.indexOf(QLatin1Char('#'));
    if (anchor >= 0)
        path.truncate(anchor);
    if (path.startsWith(QLatin1Char('/')))
        return cleaned(path);
    return cleaned(part.left(part.lastIndexOf(QLatin1Char('/')) + 1) + path);
}

// The way back from resolveTarget(). From "ppt/slides/slide1.xml" to "ppt/media/image1.png" one
// folder is common, so 3 - 1 - 1 = 1 step goes up and the result is "../media/image1.png".
QString relativeTarget(const QString &part, const QString &target)
{
    const QStringList from = part.split(QLatin1Char('/')), to = target.split(QLatin1Char('/'));
    int common = 0;
    // The last step on either side is a file and never counts as a common folder; a part that
    // leads to itself keeps its file name this way.
    while (common < from.size() - 1 && common < to.size() - 1 && from[common] == to[common])
        ++common;
    const QString way =
        QStringLiteral("../").repeated(from.size() - 1 - common) + to.mid(common).join(QLatin1Char('/'));
    return QString::fromLatin1(QUrl::toPercentEncoding(way, "/!$&'()*+,;=:@"));
}

QString faultMessage(PackageFault fault, const QString &path)
{
    // The fault's number is the index, so the texts must stand in the order of the enum, and a new
    // fault needs its text at the same place.
    static constexpr const char *texts[] = { "",
        QT_TRANSLATE_NOOP("zav_markup", "“%1” can't be found. Perhaps it was moved or renamed."),
        QT_TRANSLATE_NOOP("zav_markup", "“%1” can't be opened: you have no permission to read it."),
        QT_TRANSLATE_NOOP("zav_markup", "“%1” can't be opened: it is not a presentation."),
        QT_TRANSLATE_NOOP("zav_markup", "“%1” can't be opened without its password."),
        QT_TRANSLATE_NOOP("zav_markup", "“%1” can't be opened: the file is damaged."),
        QT_TRANSLATE_NOOP("zav_markup", "“%1” can't be opened: it holds no slides."),
        QT_TRANSLATE_NOOP("zav_markup", "“%1” can't be opened: its format was given up before 1997.") };
    return withFile(QCoreApplication::translate("zav_markup", texts[int(fault)]), path);
}

// Relationships

const Relationship *Relationships::find(const QString &id) const
{
    // Reserved serves as the mark for "no relationship": an unknown id gives it, and so does one
    // that was only set aside.
    const int at = m_byId.value(id, Reserved);
    const Relationship *const found = at == Reserved ? nullptr : &m_list[size_t(at)];
    constexpr int Usual = 256, LettersOfStep = 10; // thousands may name one long address, and each keeps it
    // A target of up to 256 letters is free. A longer one costs a tenth of its length, 300 for
    // 3000 letters, and when the budget refuses, the caller gets null as if the id were unknown.
    return found && (found->target.size() <= Usual || Budget::take(found->target.size() / LettersOfStep)) ? found : nullptr;
}

bool isPagePart(const QString &contentType)
{
    static const QStringList pages { QStringLiteral("slide"), QStringLiteral("slideLayout"), QStringLiteral("slideMaster"), QStringLiteral("notesSlide"),
        QStringLiteral("notesMaster"), QStringLiteral("handoutMaster") };
    // Of "...presentationml.slide+xml" this leaves "slide+xml", and without its last four letters
    // "slide". A type that lacks "presentationml." gives an empty kind and is no page.
    const QString kind = contentType.section(QLatin1String("presentationml."), 1);
    return kind.endsWith(QLatin1String("+xml"), Qt::CaseInsensitive) && pages.contains(kind.chopped(4), Qt::CaseInsensitive);
}

bool leadsToPage(const Relationship &relationship)
{
    // The main document is in the list as well, so that copying a part doesn't follow a way back
    // to the whole presentation.
    constexpr const char *types[]
        = { "slide", "slideLayout", "slideMaster", "notesSlide", "notesMaster", "officeDocument" };
    return std::any_of(std::begin(types), std::end(types),
        [&](const char *type) { return Relationships::isType(relationship, type); });
}

// Compares only the last step of the type's address, whatever stands before it. The slash is
// checked too: ".../slide" is a "slide", ".../myslide" is not.
bool Relationships::isType(const Relationship &relationship, const char *type)
{
    const QLatin1String name(type);
    return relationship.type.endsWith(name)
        && relationship.type.midRef(0, relationship.type.size() - name.size()).endsWith(QLatin1Char('/'));
}

// Takes the first in the order of the list, and gives null when there is none.
const Relationship *Relationships::first(const char *type) const
{
    for (const Relationship &relationship : m_list) {
        if (isType(relationship, type))
            return &relationship;
    }
    return nullptr;
}

// The pointers lead into this object's own list and must not outlive it.
std::vector<const Relationship *> Relationships::all(const char *type) const
{
    std::vector<const Relationship *> found;
    for (const Relationship &relationship : m_list) {
        if (isType(relationship, type))
            found.push_back(&relationship);
    }
    return found;
}

const Relationship *Relationships::leadingTo(const QString &type, const QString &target, bool external) const
{
    // The letter between type and target differs for external ones, so a part and an outside
    // address that are spelled alike are not taken for each other.
    const auto name = [](const QString &type, const QString &target, bool external) { return type + QLatin1Char(external ? '>' : ' ') + target; };
    // The index works with positions. It gets the sought name, the length of the list and a way to
    // name the relationship at a position, and a negative answer means there is none.
    const int at = m_targets.find(name(type, target, external), int(m_list.size()), [&](int i) {
        const Relationship &known = m_list[size_t(i)];
        return name(known.type, known.target, known.external);
    });
    return at < 0 ? nullptr : &m_list[size_t(at)];
}

void Relationships::append(const Relationship &relationship)
{
    // The first relationship with an id wins and later ones are dropped. An id marked Reserved has
    // no relationship yet, so it is filled here.
    if (m_byId.value(relationship.id, Reserved) != Reserved)
        return;
    m_byId.insert(relationship.id, int(m_list.size()));
    m_list.push_back(relationship);
}

QString Relationships::freeId() const
{
    // Starts behind the number of relationships: with three of them the first try is rId4. The
    // last number is remembered, so many calls in a row don't count through the same ids. The id
    // is not entered, and until somebody does that the next call gives it again.
    for (size_t &n = m_lastFree = std::max(m_lastFree, m_list.size() + 1);; ++n) { // those below are taken for good
        const QString id = QStringLiteral("rId%1").arg(n);
        if (!m_byId.contains(id))
            return id;
    }
}

// Reading

constexpr char kStrict[] = "http://purl.oclc.org/ooxml/";

/// Markup with the names that all programs know: ".../ooxml/drawingml/main" becomes ".../drawingml/2006/main".
static QByteArray withUsualNames(const QByteArray &markup)
{
    // Works on single bytes and expects the names as plain 8-bit text. What lies between the finds
    // is copied unchanged.
    QByteArray usual;
    int done = 0;
    for (int at; (at = markup.indexOf(kStrict, done)) >= 0;) {
        const int family = at + int(strlen(kStrict)), behind = markup.indexOf('/', family);
        // Without a slash behind the family there is nothing to put the year before, so the search
        // ends and the rest is copied below as it is.
        if (behind < 0)
            break;
        usual += markup.mid(done, at - done) + "http://schemas.openxmlformats.org/" + markup.mid(family, behind - family) + "/2006";
        // The slash itself is not copied yet; it comes with the next piece and so lands behind
        // "/2006".
        done = behind;
    }
    usual += markup.mid(done);
    // These two names differ in their spelling as well. The closing quote is part of the search,
    // so only names that end there are changed.
    return usual.replace("/extendedProperties\"", "/extended-properties\"").replace("/customProperties\"", "/custom-properties\"")
        .replace(" conformance=\"strict\"", "");
}

// What a package knows. "lock" guards relationships, linkBase and sources, "aheadLock" guards
// ahead and others. The first may be held while the second is taken, as relationships() reads a
// part; taking them the other way round could make two threads wait for each other.
struct Package::Data {
    // The entries that all the pointers below lead to lie in here, so it must live as long as they
    // do.
    std::shared_ptr<const ZipArchive> archive;
    QHash<QString, const ZipEntry *> parts; // by lower-case name
    QHash<QString, QString> defaults, overrides;
    std::mutex lock;
    // A std::map, as relationships() hands out references to its values: they stay valid while
    // other threads add more.
    std::map<QString, Relationships> relationships;
    std::optional<QString> linkBase; ///< the site from which relative links count
    // Held weakly: a part asked for twice is the same object as long as somebody has it, and takes
    // no memory afterwards.
    QHash<QString, std::weak_ptr<const zbase::ByteSource>> sources;
    // Falls below zero when a part was refused, and isShortened() reads just that.
    std::atomic<int64_t> budget { MarkupBudget };
    QSet<const ZipEntry *> bombs; ///< are copied but never unpacked
    std::mutex aheadLock;
    QHash<const ZipEntry *, QByteArray> ahead; ///< unpacked before anybody asked; each is given out once
    QSet<const ZipEntry *> others; ///< that are no markup by their name, and were read
    std::function<zbase::ByteSourcePtr(const zbase::ByteSourcePtr &)> known; ///< of pictures and the like; null: all stay as they are
    bool isInMemory = false;
    bool isStrict = false; ///< with the format's other names for the same: nobody else here knows them

    const ZipEntry *find(const QString &part) const { return parts.value(part.toLower()); }
    QByteArray read(const QString &part);
    QByteArray asRead(const QString &part, const QByteArray &bytes) const;
    void findBombs();
    void readContentTypes();
    QString fromBase(const QString &link);
};

namespace {

/// A part that is read later, or copied as it lies there.
class PartSource final : public zbase::ByteSource {
public:
    PartSource(std::shared_ptr<const ZipArchive> archive, const ZipEntry &entry, bool isBomb)
        : archive(std::move(archive))
        , entry(entry)
        , m_limit(isBomb ? 0 : mostOf(entry))
    {
    }
    int64_t size() const override { return entry.unpacked; }
    uint32_t checksum() const override { return entry.checksum; }
    QByteArray read() const override
    {
        // A part that claims more than its limit gives nothing at all, not a beginning that could
        // pass for the whole.
        return entry.unpacked > m_limit ? QByteArray() : archive->read(entry, m_limit);
    }
    // Hands the content on in pieces, so a film larger than the limit of read() can still be
    // copied.
    bool copyTo(const std::function<bool(const QByteArray &)> &take) const override { return m_limit && archive->unpack(entry, take); }
    QByteArray readFrom(int64_t place, int64_t count) const override { return m_limit ? archive->readFrom(entry, place, count) : QByteArray(); }

    QString name() const override { return entry.name; }
    bool isBomb() const { return !m_limit; }
    // For a bomb the last check is passed over, so finish() can still copy it as it lies there.
    bool isWhole() const { return !archive->isDamaged() && archive->isThere(entry) && (isBomb() || archive->isWhole(entry)); }

    const std::shared_ptr<const ZipArchive> archive;
    const ZipEntry &entry; // lives in the archive

private:
    const int64_t m_limit;
};

}

namespace {

/// What people see of a picture. It is made again for whoever reads it, as the photos of a journey would fill the memory.
class SeenPicture final : public zbase::ByteSource {
public:
    // Keeps only size and checksum of the bytes it is given. read() makes them again, so
    // withoutUnseenParts() must give the same each time: finish() fails when the size differs from
    // the one noted here.
    SeenPicture(zbase::ByteSourcePtr picture, const QByteArray &seen)
        : m_picture(std::move(picture))
        , m_size(seen.size())
        , m_checksum(zbase::checksumOf(seen))
    {
    }
    int64_t size() const override { return m_size; }
    uint32_t checksum() const override { return m_checksum; }
    QByteArray read() const override { return zpt::withoutUnseenParts(m_picture->read()); }
    QString name() const override { return m_picture->name(); }

private:
    const zbase::ByteSourcePtr m_picture;
    const int64_t m_size;
    const uint32_t m_checksum;
};

zbase::ByteSourcePtr makeSeenPart(const zbase::ByteSourcePtr &part, const QString &contentType)
{
    if (!contentType.startsWith(QLatin1String("image/"))) {
        // Whatever is no image is asked for places, not just films; null means that there is
        // nothing to take out.
        const zbase::ByteSourcePtr film = zbase::withoutPlaces(part);
        return film ? film : part;
    }
    const QByteArray whole = part->read(), seen = zpt::withoutUnseenParts(whole);
    // When nothing changes, the part itself is given back, not a copy. It remains an archive's
    // part, which finish() can copy without packing it again.
    return seen.isEmpty() || seen == whole ? part : std::make_shared<SeenPicture>(part, seen);
}

/// Whoever has it already knows it again, and long films aren't read each time.
zbase::ByteSourcePtr seenPartOf(const zbase::ByteSourcePtr &part, const QString &contentType)
{
    static std::mutex lock;
    // Ordered by owner, not by address, so an expired pointer keeps its place in the map and a new
    // object at an old address is not mistaken for it.
    static std::map<std::weak_ptr<const zbase::ByteSource>, std::weak_ptr<const zbase::ByteSource>, std::owner_less<>> made;
    // Held while the part is made too: two threads that ask for the same one don't both do the
    // work, but others wait meanwhile.
    const std::lock_guard<std::mutex> guard(lock);
    // Drops results that nobody holds any more, else the map would grow with every part ever seen.
    for (auto each = made.begin(); each != made.end();)
        each = each->second.expired() ? made.erase(each) : std::next(each);
    std::weak_ptr<const zbase::ByteSource> &known = made[part];
    zbase::ByteSourcePtr seen = known.lock();
    if (!seen)
        known = seen = makeSeenPart(part, contentType);
    return seen;
}

/// Large parts that somebody holds. What was copied or duplicated inside the program finds its original here, and no
/// second copy of a video stays in memory or goes to the file.
class KnownParts {
public:
    // Gives back an older part with the same content if there is one, else the part itself. Small
    // parts, markup and embedded objects are passed through without being noted.
    zbase::ByteSourcePtr add(const std::shared_ptr<const PartSource> &part, bool mayReplace)
    {
        constexpr int64_t Large = 16 << 10;
        const bool isEdited = part->entry.name.contains(QLatin1String("/embeddings/")); // each object changes its own
        if (part->size() < Large || isMarkup(part->entry.name) || isEdited)
            return part;
        const std::lock_guard<std::mutex> guard(m_lock);
        // Checksum and size only narrow the choice. Different contents may share both, so
        // isSameContent() has the last word.
        std::vector<std::weak_ptr<const PartSource>> &alike = m_parts[{ part->checksum(), part->size() }];
        alike.erase(std::remove_if(alike.begin(), alike.end(), [](const auto &old) { return old.expired(); }), alike.end());
        for (const auto &old : alike) {
            // Parts of files opened from disk keep their own source, but are entered all the same,
            // so that what comes from memory later finds them.
            const auto known = mayReplace ? old.lock() : nullptr;
            if (known && isSameContent(*known, *part))
                return known;
        }
        alike.push_back(part);
        return part;
    }

private:
    std::mutex m_lock;
    std::map<std::pair<uint32_t, int64_t>, std::vector<std::weak_ptr<const PartSource>>> m_parts;
};

KnownParts &knownParts()
{
    static KnownParts parts;
    return parts;
}

}

QByteArray Package::Data::asRead(const QString &part, const QByteArray &bytes) const
{
    // The length of the byte order mark: 3 bytes for UTF-8, 2 for either order of UTF-16, else 0.
    const int mark = bytes.startsWith("\xEF\xBB\xBF") ? 3 : bytes.startsWith("\xFF\xFE") || bytes.startsWith("\xFE\xFF") ? 2 : 0;
    // In UTF-16 with the high byte first, "<" is a zero and then the letter. The length 2 is given
    // because the text would otherwise end at that zero.
    const bool isText = bytes.mid(mark, 1) == "<" || bytes.mid(mark, 2) == QByteArray("\0<", 2); // whatever its name
    const QByteArray plain = isText || isMarkup(part) ? xml::plainDocument(bytes) : bytes;
    return isStrict && isMarkup(part) ? withUsualNames(plain) : plain;
}

// Gives nothing for a missing part, one that is too large, a bomb or one beyond the budget;
// callers can't tell these apart. The budget is charged with what the entry says it unpacks to,
// before it is unpacked.
QByteArray Package::Data::read(const QString &part)
{
    const ZipEntry *entry = find(part);
    if (!entry || entry->unpacked > MaxPart || bombs.contains(entry))
        return {};
    bool counts = isMarkup(part);
    {
        const std::lock_guard<std::mutex> guard(aheadLock);
        if (const auto known = ahead.find(entry); known != ahead.end()) {
            // Was charged when warmUp() read it, so it costs nothing now. It went through asRead()
            // then as well, which must therefore leave its own result as it is. A second read
            // unpacks the part again.
            const QByteArray bytes = *known;
            ahead.erase(known);
            return asRead(part, bytes);
        }
        // Pictures and films are read once, markup by another name perhaps for each of thousands of shapes.
        if (!counts) {
            // The first read of such a part is free; from the second on, each costs its full size.
            counts = others.contains(entry);
            others.insert(entry);
        }
    }
    // fetch_sub gives the value before. With 100 left, a part of 100 is read and leaves 0; one of
    // 150 is refused and leaves -50, after which further markup is refused too.
    if (counts && budget.fetch_sub(entry->unpacked) < entry->unpacked)
        return {};
    return asRead(part, archive->read(*entry, mostOf(*entry)));
}

// Marks the parts that may not be unpacked, by three measures: packed sizes that add up to more
// than the archive, much content that shrank over twenty times, and content that shrank over two
// hundred times.
void Package::Data::findBombs()
{
    int64_t together = 0, shrunk = 0, packed = 0;
    std::vector<const ZipEntry *> entries;
    for (const ZipEntry &entry : archive->entries()) {
        packed += entry.packed;
        // In an archive of 1 MB with two entries of 600 KB each, the sum passes 1 MB at the
        // second, which is marked, as is every entry after it.
        if (packed > archive->size() && !archive->isCutOff()) // names may share what lies there, and a small file would hold any number of large parts
            bombs.insert(&entry);
        entries.push_back(&entry);
    }
    // What a stranger's slide brought along takes no room from people's own, which is text and smaller.
    const auto rank = [](const ZipEntry *entry) { return std::pair(!isMarkup(entry->name), entry->unpacked); };
    std::stable_sort(entries.begin(), entries.end(), [&](const ZipEntry *a, const ZipEntry *b) { return rank(a) < rank(b); });
    for (const ZipEntry *each : entries) {
        const ZipEntry &entry = *each;
        // 100 MB from 4 MB counts, as 100 / 20 = 5 is more than 4. One sum runs through both
        // kinds, against 1 GiB for markup and 8 GiB for the rest, and marked parts stay in it. A
        // single part above 1 GiB is marked in any case.
        if (entry.unpacked / 20 > entry.packed && ((shrunk += entry.unpacked) > (isMarkup(entry.name) ? ShrunkBudget : ShrunkPictures) || entry.unpacked > ShrunkBudget))
            bombs.insert(&entry);
        // What shrank two hundred times or less is done here; the stricter limits below are for
        // the rest.
        if (entry.unpacked / 200 <= entry.packed)
            continue;
        // Unlike above, a part that is marked here isn't added to the sum and takes no room from
        // others.
        if (entry.unpacked > MostDense || together + entry.unpacked > DenseBudget)
            bombs.insert(&entry);
        else
            together += entry.unpacked;
    }
}

// Without a readable list both tables stay empty, and contentType() then goes by the usual names.
void Package::Data::readContentTypes()
{
    xml::Reader reader(read(kContentTypes));
    if (!reader.readRoot())
        return;
    for (xml::Children child(reader); child.next();) {
        const QString type = reader.string("ContentType"_x);
        if (reader.name() == "Default"_x)
            defaults.insert(reader.string("Extension"_x).toLower(), type);
        else if (reader.name() == "Override"_x)
            overrides.insert(resolveTarget({}, reader.string("PartName"_x)).toLower(), type);
    }
}

/// As other programs read it. Links say themselves where they lead, since nobody sees the base: it would lead those that people add there, too.
QString Package::Data::fromBase(const QString &link)
{
    // Runs under the package's lock, held by relationships(), and is worked out once.
    if (!linkBase) {
        // Finds the part by its type, not by its name. The keys are in lower case, which read()
        // doesn't mind.
        const QString about = overrides.key(QStringLiteral("application/vnd.openxmlformats-officedocument.extended-properties+xml"));
        xml::Reader reader(about.isEmpty() ? QByteArray() : read(about));
        // Set before anything is read: an empty base counts as known, so a file without one isn't
        // searched again for each link.
        linkBase = QString();
        if (reader.readRoot()) {
            for (xml::Children child(reader); child.next();) {
                if (reader.name() == "HyperlinkBase"_x)
                    linkBase = reader.text().trimmed();
            }
        }
        constexpr int Longest = 2000; // each of many links gets it
        if (linkBase->size() > Longest)
            linkBase = QString();
        // A base with backslashes gets one at its end, others a slash: "sales" and "q1.html" give
        // "sales/q1.html".
        const QLatin1Char between(linkBase->contains(QLatin1Char('\\')) ? '\\' : '/');
        if (!linkBase->isEmpty() && !linkBase->endsWith(between))
            *linkBase += between;
    }
    return *linkBase + link;
}

Package::Package(std::shared_ptr<Data> data)
    : m_data(std::move(data))
{
}

Package::~Package() = default;

/// Its streams have the names of later ones, but the one about its last user begins with its own length.
static bool isTooOldDeck(const QByteArray &file)
{
    const auto root = readCompoundFile(file);
    const auto user = root ? root->find(QStringLiteral("Current User")) : nullptr;
    const QByteArray bytes = user && user->data ? gblBytes(user->data.get()) : QByteArray();
    // A stream of 60 bytes that begins with the number 56 fits, as 56 + 4 = 60. The size is
    // checked first, since four bytes are read.
    return bytes.size() > 4 && qFromLittleEndian<quint32>(bytes.constData()) + 4 == quint32(bytes.size());
}

/// Encrypted packages lie in a compound file, and so do the old formats; the names of their streams tell them apart.
static PackageFault faultOfCompoundFile(RandomAccess &file)
{
    // Tried in this order, each through the whole file, so a file with several of these names gets
    // the fault of the first.
    const std::pair<QString, PackageFault> names[] = { { QStringLiteral("EncryptedPackage"), PackageFault::Encrypted },
        { QStringLiteral("PowerPoint Document"), PackageFault::Damaged },
        { QStringLiteral("PP40"), PackageFault::TooOld } };
    constexpr int64_t Step = 1 << 20, LongestName = 64;
    for (const auto &[name, fault] : names) {
        // The names of streams are stored in UTF-16, so they are sought as two bytes per letter.
        const QByteArray wide(reinterpret_cast<const char *>(name.utf16()), name.size() * 2);
        for (int64_t at = 0; at < file.size(); at += Step) {
            // Each piece reaches 64 bytes into the next, so a name across the border is found; the
            // longest here has 19 letters or 38 bytes. The file is read whole only when the old
            // format's stream is there and its age must be told.
            if (file.read(at, Step + LongestName).contains(wide))
                return fault == PackageFault::Damaged && isTooOldDeck(file.read(0, file.size())) ? PackageFault::TooOld : fault;
        }
    }
    return PackageFault::NotAPackage;
}

static std::shared_ptr<const ZipArchive> openArchive(const std::shared_ptr<RandomAccess> &file, PackageFault &fault)
{
    // The first bytes decide: the mark of a compound file leads to its own faults. Of what remains
    // unreadable, "PK" tells a broken zip from something else.
    const QByteArray head = file->read(0, 8);
    if (head == QByteArray("\xD0\xCF\x11\xE0\xA1\xB1\x1A\xE1", 8)) {
        fault = faultOfCompoundFile(*file);
        return nullptr;
    }
    const auto archive = ZipArchive::open(file);
    if (!archive)
        fault = head.startsWith("PK") ? PackageFault::Damaged : PackageFault::NotAPackage;
    return archive;
}

std::unique_ptr<Package> Package::fromAccess(const std::shared_ptr<RandomAccess> &file, PackageFault &fault)
{
    fault = PackageFault::None;
    const auto archive = openArchive(file, fault);
    if (!archive)
        return nullptr;
    auto data = std::make_shared<Data>();
    data->archive = archive;
    for (const ZipEntry &entry : archive->entries()) {
        const QString key = entry.name.toLower();
        // When several entries differ only in case or not at all, the first is the part and the
        // others can't be reached by name.
        if (!data->parts.contains(key))
            data->parts.insert(key, &entry);
    }
    data->findBombs();
    data->readContentTypes();
    // Asked while isStrict is still false; otherwise read() would have replaced the very names
    // that are sought here.
    data->isStrict = data->read(QStringLiteral("_rels/.rels")).contains(kStrict);
    // Either a list of types or the package's own relationships is enough. With neither it is some
    // other zip, unless its end is missing and they may have been there.
    if (data->defaults.isEmpty() && data->overrides.isEmpty() && !data->find(QStringLiteral("_rels/.rels"))) {
        fault = archive->isCutOff() ? PackageFault::Damaged : PackageFault::NotAPackage;
        return nullptr;
    }
    return std::unique_ptr<Package>(new Package(std::move(data)));
}

std::unique_ptr<Package> Package::open(const QString &path, PackageFault *fault)
{
    // Lets callers pass null when the reason doesn't matter to them: it then goes into a local
    // that is thrown away.
    PackageFault ignored, &why = fault ? *fault : ignored;
    why = PackageFault::None;
    const QFileInfo info(path);
    if (!info.exists()) {
        why = PackageFault::NotFound;
        return nullptr;
    }
    // A folder exists as well, but is no file, and so ends as NoAccess.
    const auto file = info.isFile() ? RandomAccess::file(path) : nullptr;
    if (!file) {
        why = PackageFault::NoAccess;
        return nullptr;
    }
    return fromAccess(file, why);
}

std::unique_ptr<Package> Package::fromBytes(const QByteArray &bytes, PackageFault *fault)
{
    PackageFault ignored, &why = fault ? *fault : ignored;
    why = PackageFault::None;
    auto package = fromAccess(RandomAccess::memory(bytes), why);
    // Set before anybody can ask for a source, as it decides whether large parts are replaced by
    // equal ones that are already held.
    if (package)
        package->m_data->isInMemory = true;
    return package;
}

// In the archive's order, with the lists of types and relationships, and with names that occur
// twice.
QStringList Package::namesWithLists() const
{
    QStringList names;
    for (const ZipEntry &entry : m_data->archive->entries())
        names.append(entry.name);
    return names;
}

/// What the package itself is made of, which is no part.
static bool isList(const QString &name) { return !name.compare(kContentTypes, Qt::CaseInsensitive) || suffixOf(name) == QLatin1String("rels"); }

QStringList Package::partNames() const
{
    QStringList names = namesWithLists();
    names.erase(std::remove_if(names.begin(), names.end(), isList), names.end());
    return names;
}

bool Package::has(const QString &part) const { return m_data->find(part); }

QString Package::contentType(const QString &part) const
{
    if (m_data->defaults.isEmpty() && m_data->overrides.isEmpty())
        return usualType(part);
    // A part's own entry goes before the one for its suffix. With a list that mentions neither,
    // the type is empty and is not guessed.
    const auto own = m_data->overrides.constFind(part.toLower());
    return own != m_data->overrides.constEnd() ? *own : m_data->defaults.value(suffixOf(part));
}

const Relationships &Package::relationships(const QString &part) const
{
    const std::lock_guard<std::mutex> guard(m_data->lock);
    // Entered before reading, so a part without relationships is remembered as such and not looked
    // for again. The key is the name as the caller writes it. The reference stays valid as long as
    // the package's data.
    const auto [at, isNew] = m_data->relationships.try_emplace(part);
    if (!isNew)
        return at->second;
    xml::Reader reader(m_data->read(relationsPart(part)));
    if (!reader.readRoot())
        return at->second;
    constexpr int MostNames = 100; // who looks for a file looks at each; others go in and out of folders to hold people up
    for (xml::Children child(reader); child.next();) {
        Relationship relationship { reader.string("Id"_x), reader.string("Type"_x), reader.string("Target"_x),
            reader.code("TargetMode"_x) == "External"_x };
        if (!relationship.external) {
            relationship.target = resolveTarget(part, relationship.target);
            // Takes the spelling of the archive, so that the same part has one name wherever it is
            // compared.
            if (const ZipEntry *entry = m_data->find(relationship.target)) // in whatever case
                relationship.target = entry->name;
        } else if (relationship.type.endsWith(QLatin1String("/hyperlink")) && isRelativeLink(relationship.target) && !relationship.target.startsWith(QLatin1Char('#'))) {
            relationship.target = m_data->fromBase(relationship.target);
        }
        const bool isEndless = relationship.target.count(QLatin1Char('/')) > MostNames && !relationship.target.startsWith(QLatin1String("data:"));
        // A list of relationships is no part of its own. Written back as one, it would take the place of another part's list.
        if (isEndless || (!relationship.external && relationship.target.endsWith(QLatin1String(".rels"), Qt::CaseInsensitive)))
            relationship.target.clear();
        at->second.append(relationship);
    }
    return at->second;
}

QByteArray Package::read(const QString &part) const { return m_data->read(part); }

zbase::ByteSourcePtr Package::source(const QString &part) const
{
    const ZipEntry *entry = m_data->find(part);
    if (!entry)
        return nullptr;
    // Also held while the callback runs, so that must not ask this package for a source or for
    // relationships: it would wait for itself.
    const std::lock_guard<std::mutex> guard(m_data->lock);
    std::weak_ptr<const zbase::ByteSource> &known = m_data->sources[entry->name];
    zbase::ByteSourcePtr source = known.lock();
    if (!source) {
        const auto asItLies = std::make_shared<PartSource>(m_data->archive, *entry, m_data->bombs.contains(entry));
        // Strict markup is rewritten in memory and is then no longer an archive's part, so a
        // writer packs it anew instead of copying it.
        source = m_data->isStrict && isMarkup(part) ? zbase::byteSource(withUsualNames(asItLies->read()), asItLies->name())
                                                    : knownParts().add(asItLies, m_data->isInMemory);
        if (m_data->known && !isMarkup(part)) {
            // The callback may know the part already; null means it doesn't, and then a cleaned
            // one is made or found.
            const zbase::ByteSourcePtr own = m_data->known(source);
            source = own ? own : seenPartOf(source, contentType(part));
        }
        known = source;
    }
    return source;
}

void Package::leaveOutUnseen(std::function<zbase::ByteSourcePtr(const zbase::ByteSourcePtr &)> known)
{
    const std::lock_guard<std::mutex> guard(m_data->lock);
    m_data->known = std::move(known);
    // Sources handed out before stay as they are; those asked for from now on are made with the
    // new rule. A null function turns it off again.
    m_data->sources.clear();
}

// Runs beside the window and gives false when cancelled; what was read until then stays. The first
// pass brings the bytes in, the second unpacks markup and relationships.
bool Package::warmUp(IBreakIO *work) const
{
    static const QSet<QString> media { "mp4", "m4v", "m4a", "mp3", "mov", "avi", "wmv", "wma", "wav", "mkv", "webm", "ogg", "mpg", "mpeg" };
    constexpr int64_t Step = 1 << 20;
    std::vector<const ZipEntry *> entries;
    uint64_t steps = 0;
    for (const ZipEntry &entry : m_data->archive->entries()) {
        if (media.contains(suffixOf(entry.name)))
            continue;
        entries.push_back(&entry);
        // Must match the loop below, which counts the end too: 2.5 MiB give 2 + 1 = 3 steps, at 0,
        // 1 and 2 MiB.
        steps += uint64_t(entry.packed / Step + 1);
    }
    work->AddProgressTotal(steps);
    constexpr int64_t MostChecked = 64 << 20; // unpacking hundreds of photos would take seconds
    int64_t checked = 0;
    for (const ZipEntry *entry : entries) {
        if (isMarkup(entry->name))
            m_data->archive->keep(*entry); // words are never left out
        for (int64_t at = 0; at <= entry->packed; at += Step) {
            if (work->IsCancelled())
                return false;
            m_data->archive->touch(*entry, at, Step);
            work->StepProgress(0);
        }
        // Bombs are passed over before their size is added. Once the sum is above 64 MiB it stays
        // there, and no later entry is checked.
        if (!m_data->bombs.contains(entry) && (checked += entry->unpacked) <= MostChecked)
            m_data->archive->check(*entry);
    }
    // The window's thread will want all pages at once: unpacking them takes longer than reading them.
    constexpr int64_t MostAhead = 128 << 20;
    int64_t together = 0;
    for (const ZipEntry *entry : entries) {
        if (work->IsCancelled())
            return false;
        // Lists of relationships need no place here: relationships() reads them on the next step
        // and keeps the result.
        if (!isMarkup(entry->name) || entry->name.endsWith(QLatin1String(".rels")))
            continue;
        relationships(entry->name);
        together += entry->unpacked;
        if (together > MostAhead)
            break;
        // Read before the lock is taken, as read() takes the same one.
        const QByteArray bytes = m_data->read(entry->name);
        const std::lock_guard<std::mutex> guard(m_data->aheadLock);
        m_data->ahead.insert(entry, bytes);
    }
    return !work->IsCancelled();
}

bool Package::isCutOff() const { return m_data->archive->isCutOff(); }

// Lifts the budget for all markup from now on. It also makes isShortened() say no, even if
// something was refused before.
void Package::takeAll() const { m_data->budget = std::numeric_limits<int64_t>::max(); }

bool Package::isShortened() const { return m_data->budget < 0; }

bool Package::isDamaged() const { return m_data->archive->isDamaged(); }

// Writing

namespace {

struct Packed {
    ZipEntry entry;
    QByteArray bytes;
};

/// Letter by letter, an eighth at best.
QByteArray looselyDeflated(const QByteArray &bytes)
{
    // Huffman codes without repeats need at least one bit for each byte, which is where the eighth
    // comes from. The negative window size leaves out zlib's own header, as a zip entry holds the
    // bare stream.
    z_stream stream {};
    if (deflateInit2(&stream, Z_BEST_SPEED, Z_DEFLATED, -MAX_WBITS, 9, Z_HUFFMAN_ONLY) != Z_OK)
        return {};
    // deflateBound gives room for the worst case, so a single call can finish; if it doesn't, the
    // empty result makes pack() store the bytes as they are.
    QByteArray out(int(deflateBound(&stream, uLong(bytes.size()))), Qt::Uninitialized);
    stream.next_in = reinterpret_cast<Bytef *>(const_cast<char *>(bytes.constData()));
    stream.avail_in = uInt(bytes.size());
    stream.next_out = reinterpret_cast<Bytef *>(out.data());
    stream.avail_out = uInt(out.size());
    const bool isWhole = deflate(&stream, Z_FINISH) == Z_STREAM_END;
    out.truncate(int(stream.total_out));
    deflateEnd(&stream);
    return isWhole ? out : QByteArray();
}

// Makes an entry ready to be written, with sizes and checksum. It touches nothing but its
// arguments, so it can run on any thread.
Packed pack(const QString &name, const QByteArray &bytes)
{
    constexpr int MostShrunk = 100, Long = 1 << 20; // readers take what shrinks further for a trap, and people's own words stand beside a stranger's long ones
    Packed result;
    result.entry.name = name;
    result.entry.unpacked = bytes.size();
    result.entry.checksum
        = uint32_t(crc32(0, reinterpret_cast<const Bytef *>(bytes.constData()), uInt(bytes.size())));
    if (!isPackedMedia(name))
        result.bytes = deflated(bytes);
    // 10 MiB of one letter may shrink to 10 KB. A hundredth of it is about 105 KB, which is more,
    // so it is packed again and ends at about 1.3 MB.
    if (bytes.size() > Long && !result.bytes.isNull() && bytes.size() / MostShrunk > result.bytes.size())
        result.bytes = looselyDeflated(bytes);
    // Media that weren't packed, failures and whatever didn't get smaller are stored, and the
    // method keeps its initial value.
    if (result.bytes.isNull() || result.bytes.size() >= bytes.size())
        result.bytes = bytes;
    else
        result.entry.method = 8;
    result.entry.packed = result.bytes.size();
    return result;
}

}

// The beginning of what finish() writes in place of a part that is kept apart; wholeSource() looks
// for the same letters.
constexpr char kApart[] = "apart:";
// Set for one thread only. The next writer made on it takes the list and leaves null, so a second
// one is not affected.
static thread_local std::vector<zbase::ByteSourcePtr> *s_apart = nullptr;

// The list must outlive the writer, whose finish() fills it.
MediaApart::MediaApart(std::vector<zbase::ByteSourcePtr> *list) { s_apart = list; }
MediaApart::~MediaApart() { s_apart = nullptr; }

static thread_local MissingMedia *s_missing = nullptr;

// Must live on the thread that calls finish(), which adds the names of media it had to leave
// empty.
MissingMedia::MissingMedia() { s_missing = this; }
MissingMedia::~MissingMedia() { s_missing = nullptr; }

// The counterpart of finish() for parts kept apart: "apart:7" gives the eighth in the list. If the
// rest is no number or lies beyond the list, the part is what it seems and is given back itself.
zbase::ByteSourcePtr wholeSource(const Package &package, const QString &part, const std::vector<zbase::ByteSourcePtr> &list)
{
    constexpr int Longest = 20;
    const zbase::ByteSourcePtr source = package.source(part);
    const QByteArray place = source && source->size() < Longest ? source->read() : QByteArray();
    bool isPlace = place.startsWith(kApart);
    // sizeof counts the zero at the end, hence the 1 less. toUInt also clears isPlace when no
    // number follows.
    const size_t index = isPlace ? place.mid(int(sizeof kApart) - 1).toUInt(&isPlace) : 0;
    return isPlace && index < list.size() ? list[index] : source;
}

// The state between the first add() and finish(). Parts with a null source and the packed results
// must keep the same order, as nothing else connects them.
struct PackageWriter::Data {
    struct Part {
        QString name;
        zbase::ByteSourcePtr source; ///< null: one of the packed ones, which are in the same order
    };
    using Unpacked = std::vector<std::pair<QString, QByteArray>>;
    QIODevice *device;
    std::vector<Part> parts;
    // Small parts are packed together: waking a thread for each would take longer than describing it.
    Unpacked waiting;
    int waitingBytes = 0;
    std::deque<QFuture<std::vector<Packed>>> batches;
    // In lower case. Reserved names are promised but not yet written; has() counts both as taken,
    // and adding the part moves its name from one to the other.
    QSet<QString> names, reserved;
    QStringList fixed; ///< beginnings
    // A second part of a name is dropped when it is added, and finish() reports it at the end.
    bool hasTwoOfAName = false;
    QSet<QString> ofAll; ///< what leads to all others
    QHash<QString, int> lastNumbers; // by name pattern
    std::map<zbase::ByteSourcePtr, QString> shared; // keeps them: another one at the same place would be taken for them
    std::map<std::pair<uint32_t, int64_t>, zbase::ByteSourcePtr> media; ///< by checksum and size
    QHash<QString, QString> defaults; // by suffix
    std::vector<std::pair<QString, QString>> suffixes, overrides; // in the order of adding
    std::vector<zbase::ByteSourcePtr> *const apart = std::exchange(s_apart, nullptr);

    bool isApart(const Part &part) const { return apart && part.name.contains(QLatin1String("/media/")); }
    static bool isPlain(const QString &suffix)
    {
        return !suffix.isEmpty() && std::all_of(suffix.begin(), suffix.end(), [](QChar c) { return c.unicode() < 0x80 && c.isLetterOrNumber(); });
    }
    // Takes the name and decides how the type is listed. The first "png" sets the type for its
    // suffix; a later one with the same type needs nothing, one with another type gets an entry of
    // its own. False means that the name was taken.
    bool enter(const QString &part, const QString &contentType)
    {
        if (names.contains(part.toLower())) {
            hasTwoOfAName = true;
            return false;
        }
        names.insert(part.toLower());
        reserved.remove(part.toLower());
        const QString suffix = suffixOf(part);
        if (suffix.size() >= part.size() || !isPlain(suffix)) { // the list of endings takes no others
            overrides.emplace_back(part, contentType);
        } else if (!defaults.contains(suffix)) {
            defaults.insert(suffix, contentType);
            suffixes.emplace_back(suffix, contentType);
        } else if (defaults.value(suffix) != contentType) {
            overrides.emplace_back(part, contentType);
        }
        return true;
    }
    QByteArray contentTypes() const;
    static std::vector<Packed> packAll(const Unpacked &parts)
    {
        std::vector<Packed> packed;
        for (const auto &[name, bytes] : parts)
            packed.push_back(pack(name, bytes));
        return packed;
    }
    void packWaiting()
    {
        // The thread gets the waiting parts for itself, and an empty list is left for the next
        // batch.
        batches.push_back(QtConcurrent::run(packAll, std::exchange(waiting, {})));
        waitingBytes = 0;
    }
};

PackageWriter::PackageWriter(QIODevice *device)
    : m_data(std::make_unique<Data>())
{
    m_data->device = device;
    // Entered first, so that a slide, itself an "xml", gets its own entry and doesn't set its type
    // for all xml parts.
    for (const auto &[suffix, type] : { std::pair { QStringLiteral("rels"), kRelationType },
             std::pair { QStringLiteral("xml"), QStringLiteral("application/xml") } }) {
        m_data->defaults.insert(suffix, type);
        m_data->suffixes.emplace_back(suffix, type);
    }
}

// No packing goes on once the writer is gone, even if finish() was never called.
PackageWriter::~PackageWriter()
{
    for (auto &batch : m_data->batches)
        batch.waitForFinished();
}

void PackageWriter::add(const QString &part, const QString &contentType, const QByteArray &bytes)
{
    constexpr int Batch = 1 << 19;
    if (!m_data->enter(part, contentType))
        return;
    // The null source says that the bytes come from the batches, in this same order.
    m_data->parts.push_back({ part, nullptr });
    m_data->waiting.emplace_back(part, bytes);
    m_data->waitingBytes += bytes.size();
    if (m_data->waitingBytes >= Batch)
        m_data->packWaiting();
}

void PackageWriter::add(const QString &part, const QString &contentType, const zbase::ByteSourcePtr &bytes)
{
    // A null source is passed over without a fault, unlike a name that is taken.
    if (bytes && m_data->enter(part, contentType))
        m_data->parts.push_back({ part, bytes });
}

// Gives the name under which the bytes lie in the new package, and writes them only the first
// time. The source must not be null, as media are asked for their checksum.
QString PackageWriter::share(const QString &part, const QString &contentType, const zbase::ByteSourcePtr &bytes,
    bool *isNew)
{
    QString &name = m_data->shared[bytes];
    // The same film or photo may have come from its file twice.
    const QStringRef kind = contentType.leftRef(contentType.indexOf(QLatin1Char('/')));
    if (name.isEmpty() && (kind == QLatin1String("video") || kind == QLatin1String("audio") || kind == QLatin1String("image"))) {
        // emplace keeps the first with this checksum and size. When the same photo comes from
        // another source, the first one is found here, and if their contents are equal its name is
        // used.
        const zbase::ByteSourcePtr &same = m_data->media.emplace(std::make_pair(bytes->checksum(), bytes->size()), bytes).first->second;
        if (same != bytes && isSameContent(*same, *bytes))
            name = m_data->shared[same];
    }
    if (isNew)
        *isNew = name.isEmpty();
    if (name.isEmpty()) {
        name = freeNameLike(part);
        add(name, contentType, bytes);
    }
    return name;
}

/// Strangers' files may call their parts what others refuse: "x.png/y.png" beside "x.png", "a.rels", "b.".
static QString allowedName(const QString &part)
{
    // The examples become "x_png/y.png", "a_rels" and "b_". Different names can turn into the same
    // one, so whether it is free must be asked afterwards.
    QStringList steps = part.split(QLatin1Char('/'));
    for (QString &step : steps) {
        for (QChar &letter : step) {
            const bool isPlain = letter.unicode() < 0x80 && (letter.isLetterOrNumber() || QStringLiteral("._-~()").contains(letter));
            letter = isPlain ? letter : QLatin1Char('_');
        }
        const int dot = step.lastIndexOf(QLatin1Char('.'));
        if (&step != &steps.last())
            step.replace(QLatin1Char('.'), QLatin1Char('_'));
        else if (dot >= 0 && (dot == step.size() - 1 || suffixOf(step) == QLatin1String("rels")))
            step[dot] = QLatin1Char('_');
        if (step == QLatin1String("_rels"))
            step = QStringLiteral("rels");
    }
    return steps.join(QLatin1Char('/'));
}

QString PackageWriter::freeNameLike(const QString &wanted)
{
    QString part = allowedName(wanted);
    const QStringList &fixed = m_data->fixed;
    // Such a copy keeps only its file name and goes to a folder of its own, away from the names
    // that the caller keeps.
    if (std::any_of(fixed.begin(), fixed.end(), [&part](const QString &begin) { return part.startsWith(begin, Qt::CaseInsensitive); }))
        part = QLatin1String("ppt/kept/") + part.section(QLatin1Char('/'), -1);
    if (!has(part))
        return part;
    const int dot = part.lastIndexOf(QLatin1Char('.'));
    int end = dot < 0 ? part.size() : dot;
    // Digits before the suffix give way to the counter: if "image12.png" is taken, "image%1.png"
    // is counted from 1 instead of becoming "image121.png".
    while (end > 0 && part[end - 1].isDigit())
        --end;
    return freeName(part.left(end).replace(QLatin1Char('%'), QLatin1Char('_')) + QLatin1String("%1")
        + (dot < 0 ? QString() : part.mid(dot)));
}

/// Parts whose ways are still to be copied, with their names in the new package.
using Copies = std::vector<std::pair<QString, QString>>;

// Copies the part but not what it leads to. Only a part that is new is put on the list, and that
// is what ends circles. A missing part gives an empty name.
static QString copyAlone(PackageWriter &to, const Package &from, const QString &part, Copies *copies)
{
    bool isNew = false;
    const zbase::ByteSourcePtr bytes = from.source(part);
    const QString name = bytes ? to.share(bytes->name(), from.contentType(part), bytes, &isNew) : QString();
    if (isNew)
        copies->emplace_back(part, name);
    return name;
}

/// Ends where parts lead back to one that is there already. Without recursion, as they may hang on each other in a chain of any length.
QString PackageWriter::copy(const Package &from, const QString &part)
{
    Copies copies;
    const QString name = copyAlone(*this, from, part, &copies);
    while (!copies.empty()) {
        const auto [original, copied] = copies.back();
        copies.pop_back();
        Relationships ways;
        for (Relationship way : from.relationships(original)) {
            // Ways to pages lose their target and are then left out: a copied chart or picture
            // doesn't pull in other slides. Those that stay keep their id, which the copied markup
            // refers to.
            if (!way.external)
                way.target = leadsToPage(way) || isPagePart(from.contentType(way.target)) ? QString() : copyAlone(*this, from, way.target, &copies);
            if (!way.target.isEmpty())
                ways.append(way);
        }
        setRelationships(copied, ways);
    }
    return name;
}

/// Other programs take a file for damaged when an address in it has blanks or the like.
static QString withoutBlanks(const QString &address)
{
    QString result;
    // A blank becomes "%20" and "{" becomes "%7B": the first percent sign stays and "%1" takes two
    // hexadecimal digits. Percent signs already there are left alone, so nothing is encoded twice.
    for (const QChar c : address)
        result += c <= QLatin1Char(' ') || QStringLiteral("\"<>^`{|}").contains(c) ? QStringLiteral("%%1").arg(c.unicode(), 2, 16, QLatin1Char('0')).toUpper() : QString(c);
    return result;
}

void PackageWriter::setRelationships(const QString &part, const Relationships &relationships)
{
    if (relationships.isEmpty())
        return;
    const Relationship *main = part.isEmpty() ? relationships.first("officeDocument") : nullptr;
    // The package's own relationships name the main part. These three are what finish() writes
    // ahead of the others.
    if (main)
        m_data->ofAll = { relationsPart(part), main->target, relationsPart(main->target) };
    xml::Writer out;
    out.start("Relationships")
        .attribute("xmlns", "http://schemas.openxmlformats.org/package/2006/relationships");
    for (const Relationship &relationship : relationships) {
        out.empty("Relationship").attribute("Id", relationship.id).attribute("Type", relationship.type);
        if (relationship.external)
            out.attribute("Target", withoutBlanks(relationship.target)).attribute("TargetMode", "External");
        else
            out.attribute("Target", relativeTarget(part, relationship.target));
    }
    add(relationsPart(part), kRelationType, out.finish());
}

bool PackageWriter::has(const QString &part) const
{
    return m_data->names.contains(part.toLower()) || m_data->reserved.contains(part.toLower());
}

void PackageWriter::keepFromCopies(const QStringList &beginnings) { m_data->fixed = beginnings; }

// Keeps a name from being given out by freeName() and freeNameLike(), while add() still accepts
// it. False when it is taken or belongs to a list of the package itself.
bool PackageWriter::reserve(const QString &part)
{
    if (isList(part) || has(part))
        return false;
    m_data->reserved.insert(part.toLower());
    return true;
}

QString PackageWriter::freeName(const QString &pattern)
{
    // Each pattern has its own counter that goes on between calls, so thousands of parts don't
    // start at 1 again. The pattern must hold "%1": without it the name would stay the same, and
    // once taken the loop would not end.
    for (int &n = m_data->lastNumbers[pattern];;) {
        const QString name = pattern.arg(++n);
        if (!has(name))
            return name;
    }
}

QByteArray PackageWriter::Data::contentTypes() const
{
    xml::Writer out;
    out.start("Types").attribute("xmlns", "http://schemas.openxmlformats.org/package/2006/content-types");
    for (const auto &[suffix, type] : suffixes)
        out.empty("Default").attribute("Extension", suffix).attribute("ContentType", type);
    for (const auto &[part, type] : overrides)
        out.empty("Override").attribute("PartName", QLatin1Char('/') + part).attribute("ContentType", type);
    return out.finish();
}

// Counts only parts that come from sources: packed size for those in an archive, full size for
// others. Text that add() got as bytes and media kept apart are left out.
int64_t PackageWriter::size() const
{
    int64_t size = 0;
    for (const Data::Part &part : m_data->parts) {
        const auto *old = dynamic_cast<const PartSource *>(part.source.get());
        if (part.source && !m_data->isApart(part))
            size += old ? old->entry.packed : part.source->size();
    }
    return size;
}

// Writes the list of types, then what leads to all others, then the parts in the order of adding.
// False means the result can't be used, though bytes may have reached the device already.
bool PackageWriter::finish()
{
    constexpr int Little = 1 << 16; // such as a single shape
    constexpr int64_t Large = 32 << 20; // a film, which nobody should have to hold in memory
    std::deque<Packed> texts; ///< those that wait, in their order
    const auto take = [&texts](std::vector<Packed> batch) { std::move(batch.begin(), batch.end(), std::back_inserter(texts)); };
    // Packed on this thread, as a batch for so little would cost more than it saves.
    if (m_data->batches.empty() && m_data->waitingBytes < Little)
        take(Data::packAll(m_data->waiting));
    else
        m_data->packWaiting();
    std::map<const ZipArchive *, int64_t> bombs; ///< how much of them may still be copied
    KZipWriter zip(m_data->device);
    // Can only be made now, as every part added may change it, yet goes first into the file.
    const Packed types = pack(kContentTypes, m_data->contentTypes());
    zip.add(types.entry, types.bytes);
    // Without these nothing can be read, and what is cut off is the end. They were known last.
    const auto isOfAll = [this](const QString &part) { return m_data->ofAll.contains(part); };
    if (!m_data->ofAll.isEmpty()) {
        for (auto &batch : m_data->batches)
            take(batch.result());
        // All results are in "texts" now; left here, they would be taken a second time below.
        m_data->batches.clear();
        for (const Packed &packed : texts) {
            if (isOfAll(packed.entry.name))
                zip.add(packed.entry, packed.bytes);
        }
    }
    for (const Data::Part &part : m_data->parts) {
        if (!part.source) {
            if (texts.empty()) {
                take(m_data->batches.front().result());
                m_data->batches.pop_front();
            }
            if (!isOfAll(part.name))
                zip.add(texts.front().entry, texts.front().bytes);
            // Removed even when it was written ahead, or every later part would get the bytes of
            // the one before it.
            texts.pop_front();
            continue;
        }
        if (m_data->isApart(part)) {
            // The number is the place in the list that the source gets on the next line, so the
            // two must stay in this order.
            const Packed place = pack(part.name, kApart + QByteArray::number(int(m_data->apart->size())));
            m_data->apart->push_back(part.source);
            zip.add(place.entry, place.bytes);
            continue;
        }
        const auto *old = dynamic_cast<const PartSource *>(part.source.get());
        if (old && old->isBomb()) { // copied as it lies there, as long as it is no more than lies there
            // Each archive may give as much as its own size. From one of 1 MB, the second bomb of
            // 600 KB leaves -200 KB and is written empty, so that what refers to it still finds a
            // part.
            int64_t &left = bombs.emplace(old->archive.get(), old->archive->size()).first->second;
            left -= old->entry.packed;
            if (left < 0) {
                const Packed nothing = pack(part.name, {});
                zip.add(nothing.entry, nothing.bytes);
                continue;
            }
        }
        constexpr int Stored = 0, Deflated = 8; // nobody reads others
        const bool isOdd = old && (old->entry.encrypted || (old->entry.method != Stored && old->entry.method != Deflated));
        // For a damaged part a wrong size is accepted below, and what can still be read is
        // written. isMedium is true only while a MissingMedia exists, which leaveOut needs.
        const bool isDamaged = old && (isOdd || !old->isWhole()), isMedium = s_missing && !isMarkup(part.name);
        const auto leaveOut = [&] {
            const Packed nothing = pack(part.name, {});
            zip.add(nothing.entry, nothing.bytes);
            s_missing->m_names.append(part.name.section(QLatin1Char('/'), -1));
        };
        // Asked before any check that would have to read the bytes from where they can't be had.
        if (isMedium && old && !old->archive->isAtHand(old->entry)) {
            leaveOut();
            continue;
        }
        if (old && !isDamaged) {
            // Stays packed as it was and only gets its new name.
            zip.copy(old->entry, part.name, *old->archive);
            continue;
        }
        // Long media above 32 MiB and other parts above 256 MiB are handed to the archive as a
        // source instead of being read whole here.
        if (!old && part.source->size() > (isPackedMedia(part.name) ? Large : MaxPart)) {
            zip.store(part.name, *part.source);
            continue;
        }
        const QByteArray bytes = part.source->read();
        // A source that has a size but gives nothing can't be reached any more; its name is noted
        // and the rest is still saved.
        if (isMedium && !isDamaged && bytes.isEmpty() && part.source->size()) {
            leaveOut();
            continue;
        }
        // A source that gives other than it promised would be lost quietly, so the whole writing
        // fails.
        if (bytes.size() != part.source->size() && !isDamaged) // else what is left of it
            return false;
        const Packed packed = pack(part.name, bytes);
        zip.add(packed.entry, packed.bytes);
    }
    return zip.finish() && !m_data->hasTwoOfAName;
}

}
