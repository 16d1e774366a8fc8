/*
 * Carries what the model has no place for from reading to writing: attributes, elements and
 * related parts go into c.raw under an owner name, and the writing functions look up the same name
 * to put them back. c.raw therefore has to be set before anything is kept, as withRawParts does.
 * Tags are the exception, since they become IKTags where they can be read and stay raw markup only
 * where they can't. The functions at the end follow relationships from part to part and lead from
 * a copied design back to its original. A context without a package means that the markup is only
 * compared, so no parts may be added then.
 */
#include "modules/pptxrw/kept.h"

#include "core/base/budget.h"
#include "core/base/link_address.h"
#include "core/drawing/click_names.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "modules/pptxrw/document_parts.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/shapes/kept_links.h"

#include <QCryptographicHash>
#include <QRegularExpression>
#include <QSet>

#include <algorithm>

namespace pptxrw {

using namespace xml::literals;

namespace {

constexpr const char *kPresentationSpace = "http://schemas.openxmlformats.org/presentationml/2006/main";
constexpr const char *kTagsType = "application/vnd.openxmlformats-officedocument.presentationml.tags+xml";

// Keeping and writing both build the owner here, as "attributes/" and the element's name; if they
// spelled it differently, the kept attributes would silently stay unwritten.
QString attributesOf(const char *element)
{
    return QLatin1String("attributes/") + QLatin1String(element);
}

}

void startRoot(xml::Writer &out, const char *element)
{
    out.start(element)
        .attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
        .attribute("xmlns:p", kPresentationSpace);
}

// An object that doesn't offer IKAtomData gives null, which withRawParts accepts: it then reads as
// usual and stores nothing.
zav::KDTDAtom *recordOf(IUnknown *object)
{
    const auto data = zbase::queryInterface<IKAtomData>(object);
    return data ? data->atom() : nullptr;
}

void keepAttributes(dml::ReadContext &c, const char *element, std::initializer_list<const char *> names)
{
    for (const char *name : names) {
        // An attribute that is absent leaves no entry, so writeAttributes adds nothing for it
        // later.
        if (c.xml.has(xml::nameCode(name)))
            c.raw->append({ attributesOf(element), QString::fromLatin1(name), QString(),
                zbase::byteSource(c.xml.string(xml::nameCode(name)).toUtf8()) });
    }
}

void writeAttributes(dml::WriteContext &c, const char *element, std::initializer_list<const char *> except)
{
    const QString owner = attributesOf(element);
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        // Callers name here what they write themselves: an attribute that stands twice on an
        // element makes the XML malformed.
        const bool isLeftOut = std::any_of(
            except.begin(), except.end(), [&part](const char *name) { return part.name == QLatin1String(name); });
        if (part.owner == owner && !isLeftOut)
            c.xml.attribute(part.name.toLatin1().constData(), QString::fromUtf8(part.bytes->read()));
    }
}

QString keptAttribute(const dml::WriteContext &c, const char *element, const char *name)
{
    // A null string stands for an attribute that was not kept.
    const zav::RawParts::Part *part = c.raw->find(attributesOf(element), QLatin1String(name));
    return part ? QString::fromUtf8(part->bytes->read()) : QString();
}

QString placeInOtherPresentation(const QString &action)
{
    // Titles stand last, with whatever signs they have.
    static const QRegularExpression form(QStringLiteral("^ppaction://hlinkpres\\?slideindex=(\\d+)(?:&slidetitle=(.*))?$"));
    const QRegularExpressionMatch found = form.match(action);
    return found.hasMatch() ? QLatin1String("0,") + found.captured(1) + QLatin1Char(',') + found.captured(2) : QString();
}

void keepNamed(dml::ReadContext &c, const xml::Children &child, const char *place)
{
    const std::string_view name = c.xml.localName();
    // The name is a view without a terminating zero, hence the explicit length. The joined bytes
    // are a temporary that lives until keepElement returns.
    dml::keepElement(c, child, (QByteArray(place) + '/' + QByteArray(name.data(), int(name.size()))).constData());
}

void writeExtensions(dml::WriteContext &c, const char *place)
{
    // Asked first, since otherwise pages with nothing kept would get an empty p:extLst.
    if (!dml::hasKept(c, place))
        return;
    c.xml.start("p:extLst");
    dml::writeKept(c, place);
    c.xml.end();
}

using TagList = std::vector<std::pair<QString, QString>>;

/// Null when that is none. Thousands of shapes may name one long list, which is read and kept once.
static std::shared_ptr<const TagList> tagsIn(dml::ReadContext &c, const QString &part)
{
    constexpr int LettersOfStep = 25;
    using Lists = QHash<QString, std::shared_ptr<const TagList>>;
    // The cache holds its entries without their type, so the cast below is right only while
    // nothing else is stored under "tags". Without a cache, `alone` takes the place of the entry
    // and goes away with this call, and the list is read again the next time.
    std::shared_ptr<void> alone, &kept = c.cache ? c.cache->graphics[QStringLiteral("tags")] : alone;
    if (!kept)
        kept = std::make_shared<Lists>();
    Lists &lists = *static_cast<Lists *>(kept.get());
    // Lists that could not be read are not stored, so a null here means unknown and the part is
    // tried again.
    if (const auto known = lists.value(part))
        return known;
    xml::Reader reader(c.package->read(part));
    if (!reader.readRoot())
        return nullptr;
    const auto list = std::make_shared<TagList>();
    for (xml::Children tag(reader); tag.next();) {
        const QString name = reader.string("name"_x), value = reader.string("val"_x);
        // The price grows with the length: a name of 3 letters with a value of 47 costs 1 + 50 /
        // 25 = 3 steps. A tag that the budget refuses is left out of the list.
        if (Budget::take(1 + (name.size() + value.size()) / LettersOfStep))
            list->emplace_back(name, value);
    }
    if (Budget::take(0)) // else the next page may have room for all of it
        lists.insert(part, list);
    return list;
}

void readCustomData(dml::ReadContext &c, const char *place, const std::function<IKTags *()> &createTags)
{
    for (xml::Children data(c.xml); data.next();) {
        // Stays null for custom data other than tags, for a context without a package and for an
        // id that no relationship has; all of these end up in keepElement below.
        const opc::Relationship *way = c.package && c.xml.name() == "tags"_x
            ? c.package->relationships(c.part).find(c.xml.relation("id"_x))
            : nullptr;
        const auto list = way ? tagsIn(c, way->target) : nullptr;
        // Asked for only once a list has been read, so that a shape with unreadable tags doesn't
        // get an empty set of them.
        IKTags *tags = list ? createTags() : nullptr;
        if (!tags) {
            dml::keepElement(c, place);
            continue;
        }
        constexpr int LettersOfStep = 200; // to write them
        // The cached list is shared and stays as it is; its values are copied into the tags of
        // this object. Each one is paid for here even if the list came from the cache: 1000
        // letters cost 1 + 1000 / 200 = 6 steps.
        for (const auto &[name, value] : *list) {
            if (Budget::take(1 + value.size() / LettersOfStep))
                tags->setValue(name, value);
        }
    }
}

static void writeTags(dml::WriteContext &c, const IKTags *tags)
{
    constexpr int Usual = 10000; // thousands of shapes may have the same long list
    // The same function writes the real part and the markup for comparing. In the latter a value
    // of more than 10000 letters shrinks to its length and hash, which still differ when it
    // changes; such a short form must never reach a package.
    const auto write = [tags, isCompared = !c.package](xml::Writer &out) {
        out.start("p:tagLst").attribute("xmlns:p", kPresentationSpace);
        for (int i = 0; i < tags->count(); ++i) {
            const QString value = tags->valueAt(i);
            const bool isShort = isCompared && value.size() > Usual;
            out.empty("p:tag").attribute("name", tags->nameAt(i)).attribute("val", isShort ? QStringLiteral("%1 %2").arg(value.size()).arg(qHash(value)) : value);
        }
        out.end();
    };
    if (!c.package) { // only compared
        write(c.xml);
        return;
    }
    xml::Writer out;
    write(out);
    const QByteArray list = out.finish();
    const QString names = QStringLiteral("ppt/tags/tag%1.xml");
    // Written for each shape, it would make the file too large to be read.
    const QString part = list.size() > Usual ? names.arg(QString::fromLatin1(QCryptographicHash::hash(list, QCryptographicHash::Sha1).toHex())) : c.package->freeName(names);
    // A long list has its SHA-1 in its name, so the next shape with equal tags finds the part here
    // and adds only a relationship. A short one gets a free name and a part of its own.
    if (!c.package->has(part))
        c.package->add(part, QLatin1String(kTagsType), list);
    c.xml.empty("p:tags").attribute("r:id", c.relate("tags", part));
}

void writeCustomData(dml::WriteContext &c, const char *place, const IKTags *tags)
{
    const bool hasTags = tags && tags->count();
    if (!hasTags && !dml::hasKept(c, place))
        return;
    c.xml.start("p:custDataLst");
    // Kept data goes before the tags because the schema of p:custDataLst wants custData elements
    // first and p:tags last.
    dml::writeKept(c, place);
    if (hasTags)
        writeTags(c, tags);
    c.xml.end();
}

/// Who changed what and when, as another program noted it: it would go on to tell of slides and people that are gone.
static bool isLogOfChanges(const opc::Relationship &way)
{
    return opc::Relationships::isType(way, "changesInfo") || opc::Relationships::isType(way, "revisionInfo");
}

/// Nobody expects macros in a file whose kind has none, so they stay outside. Those of other programs never run.
static bool isHiddenMacro(const opc::Package &package, const opc::Relationship &way)
{
    // A vbaProject is not treated as hidden, whatever the kind of the file. For other macro parts
    // the content type of the presentation part decides.
    return isMacroPart(way.type) && !opc::Relationships::isType(way, "vbaProject") && !package.contentType(presentationPart(package)).contains(QLatin1String("macroEnabled"));
}

QString macrosWith(const opc::Package &package, const QString &part)
{
    // The first macro part that is neither a vbaProject nor hidden wins, and its bytes are read as
    // UTF-8.
    for (const opc::Relationship &way : package.relationships(part)) {
        if (isMacroPart(way.type) && !opc::Relationships::isType(way, "vbaProject") && !isHiddenMacro(package, way))
            return QString::fromUtf8(package.read(way.target));
    }
    return {};
}

/// The ids of relationships that stand nowhere in the markup.
static QSet<QByteArray> unusedIds(const opc::Relationships &ways, const QByteArray &markup)
{
    QSet<QByteArray> ids;
    for (const opc::Relationship &way : ways)
        ids.insert(way.id.toUtf8());
    // Starts with all ids and strikes out those found between two double quotes. Each closing
    // quote also serves as the next opening one, so in r:id="rId2" w="5" the pieces tried are
    // rId2, then the text between the attributes, then 5. The extra pieces do no harm, as they
    // equal no id. fromRawData copies nothing, which is fine for a lookup while the markup lives.
    for (int from = markup.indexOf('"'), to; from >= 0 && (to = markup.indexOf('"', from + 1)) >= 0; from = to)
        ids.remove(QByteArray::fromRawData(markup.constData() + from + 1, to - from - 1));
    return ids;
}

void keepOtherParts(dml::ReadContext &c, const char *const *known, size_t count)
{
    if (!c.package)
        return;
    drawing::LinkFolder *const places = c.pictures ? &drawing::linkFolderOf(c.pictures->pictureStore()) : nullptr;
    const bool isBetweenStrangers = places && (places->isTakingInStrangers() || (places->isTakingIn() && places->mayGoBack()));
    const opc::Relationships &ways = c.package->relationships(c.part);
    const QSet<QByteArray> unused = unusedIds(ways, c.xml.document());
    // Collected apart from c.raw, so that links can be changed and pictures left out for these
    // parts alone, without touching what was kept earlier.
    zav::RawParts came;
    for (const opc::Relationship &way : ways) {
        const bool isKnown = opc::Relationships::isType(way, "diagramDrawing") // kept with its diagram
            || std::any_of(known, known + count, [&way](const char *type) { return isStandard(way, type); });
        // Nobody sees where these lead, such as to the library that a slide is from.
        const bool staysBehind = isBetweenStrangers && (way.external || showsFiles(*c.package, way.target));
        // Ids that the markup does name are left to the code that reads or keeps that markup;
        // taking them here too would store their parts twice.
        if (!isKnown && !staysBehind && !isLogOfChanges(way) && !isHiddenMacro(*c.package, way) && unused.contains(way.id.toUtf8()))
            dml::keepRelationship(*c.package, c.part, way.id, QStringLiteral("relationships"), came);
    }
    // Has to run before the loop below, which hands the parts over with their links already
    // renamed.
    if (places && places->isTakingIn())
        KeptLinks { {}, [](const auto &) { return false; }, false, [places](const QString &link) { return drawing::nameForKeptClick(link, *places); } }.changeIn(came);
    // Nobody sees them, such as those of old drawings, but other programs ask for them.
    const auto isUnseenPicture = [](const zav::RawParts::Part &part) { return part.isLink && part.name.endsWith(QLatin1String("/image")) && leadsOut(QString::fromUtf8(part.bytes->read())); };
    for (const zav::RawParts::Part &part : came.parts()) {
        if (!places || !places->isTakingIn() || !isUnseenPicture(part))
            c.raw->append(part);
    }
}

// The caller owns `seen` and may pass it to several calls. A part in it is skipped, even one where
// an earlier call found what it wanted, so false means only that nothing was found among parts not
// yet looked at. Within one call the set also ends circles of parts that lead to each other.
bool hasWay(const opc::Package &package, const QString &part, const IsWay &isWanted, QSet<QString> &seen)
{
    QStringList waiting { part }; // a list, as parts may hang on each other in a chain of any length
    while (!waiting.isEmpty()) {
        const QString next = waiting.takeLast();
        if (seen.contains(next))
            continue;
        seen.insert(next);
        for (const opc::Relationship &way : package.relationships(next)) {
            if (isWanted(way))
                return true;
            // External targets are no parts of the package, and following pages would soon lead
            // through the whole presentation.
            if (!way.external && !opc::leadsToPage(way))
                waiting.append(way.target);
        }
    }
    return false;
}

bool showsFiles(const opc::Package &package, const QString &part)
{
    QSet<QString> seen;
    // Hyperlinks are left out because they show nothing until somebody clicks them.
    return hasWay(package, part, [](const opc::Relationship &way) { return way.external && !opc::Relationships::isType(way, "hyperlink"); }, seen);
}

// Matches "slideLayout2-own1.xml" but not "slideLayout2.xml". Case doesn't matter, as it doesn't
// in the part names of such packages either.
static const QRegularExpression &endOfCopy()
{
    static const QRegularExpression end(QStringLiteral("-own\\d+\\.xml$"), QRegularExpression::CaseInsensitiveOption);
    return end;
}

bool isNamedAsCopy(const QString &part) { return part.contains(endOfCopy()); }

QString originalDesign(const opc::Package &package, const QString &part)
{
    // "slideLayout2-own1.xml" becomes "slideLayout2.xml", but only if the package has that part;
    // otherwise the name is merely like that of a copy, and the part stands for itself.
    const QString original = QString(part).replace(endOfCopy(), QStringLiteral(".xml"));
    return package.has(original) ? original : part;
}

bool isStandard(const opc::Relationship &way, const char *type)
{
    return opc::Relationships::isType(way, type)
        && !way.type.startsWith(QLatin1String("http://schemas.microsoft.com/"));
}

}
