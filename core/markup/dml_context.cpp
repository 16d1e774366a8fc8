// What all readers and writers of drawing markup share: numbers, relationships, markup that no model knows.
#include "core/base/budget.h"
#include "core/base/files.h"
#include "core/base/link_address.h"
#include "core/base/units.h"
#include "core/drawing/blip.h"
#include "core/drawing/click_names.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/markup/dml_names.h"
#include "core/markup/page_parts.h"
#include "core/markup/published_markup.h"
#include "core/markup/seen_links.h"
#include "core/markup/shape_markup.h"
#include "core/markup/slide_ways.h"
#include "core/paint/picture_formats.h"
#include "core/paint/variant_image.h"
#include "core/store/raw_parts.h"

#include <charconv>
#include <cmath>
#include <cstring>

#include <QSet>

namespace dml {

namespace {

/// Parts hang on parts: an embedded chart has a workbook, styles and colours. Deeper ones don't occur.
constexpr int MaxPartDepth = 6;

/// "place#rId3", and "place#rId3#rId1" for what hangs on that part.
QString ownerOf(const QString &owner, const QString &id) { return owner + QLatin1Char('#') + id; }

constexpr char kRelations[] = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";

/// Instead of a content type: the way leads to the slide whose number is kept.
const QString ToSlide = QStringLiteral("slide");

/// Where the parts come from and go to.
struct Kept {
    const opc::Package &package;
    zav::RawParts &raw;
    SlideWays *slides = nullptr;
    IKDrawingDataMgr *pictures = nullptr;
    ReadCache *cache = nullptr;
};

/// Each chart reads its markup anew when its slide is shown, and thousands there may name the same one. Any number of slides may show it.
bool mayRepeat(ReadCache *cache, const QString &page, int64_t size)
{
    constexpr int64_t Most = 128 << 20;
    struct Repeated {
        QString page;
        int64_t size = 0;
    };
    if (!cache || cache->isWhole)
        return true;
    std::shared_ptr<void> &kept = cache->graphics[QStringLiteral("repeated")];
    if (!kept)
        kept = std::make_shared<Repeated>();
    auto *const repeated = static_cast<Repeated *>(kept.get());
    if (repeated->page != page)
        *repeated = { page };
    repeated->size += size;
    cache->hasGaps = cache->hasGaps || repeated->size > Most;
    return repeated->size <= Most;
}

/// What a link becomes here.
QString incomingTarget(const Kept &kept, const opc::Relationship &relationship)
{
    if (!kept.pictures)
        return relationship.target;
    drawing::LinkFolder &places = drawing::linkFolderOf(kept.pictures->pictureStore());
    const bool isClicked = opc::Relationships::isType(relationship, "hyperlink");
    return changedTarget(relationship.target, relationship.type, [&places, isClicked](const QString &link) {
        return !isClicked ? places.incoming(link).name : places.isTakingIn() ? drawing::nameForKeptClick(link, places) : link;
    });
}

/// A part whose linked pictures become its own, as people saw them: in another place nobody would find or show their files.
/// pictures: by the ids of their ways.
zbase::ByteSourcePtr withOwnPictures(const Kept &kept, const QString &part, QHash<QString, zav::RawParts::Part> *pictures)
{
    const zbase::ByteSourcePtr bytes = kept.package.source(part);
    QByteArray markup;
    for (const opc::Relationship &way : kept.package.relationships(part)) {
        const bool isLinked = kept.pictures && way.external && opc::Relationships::isType(way, "image");
        const auto copy = isLinked ? drawing::linkFolderOf(kept.pictures->pictureStore()).incoming(linkOfTarget(way.target)).copy : nullptr;
        const QByteArray picture = copy ? copy->read() : QByteArray();
        const zpt::PictureFormat *format = zpt::pictureFormat(zpt::VariantImage::fromRawData(picture).format());
        if (picture.isEmpty() || !format)
            continue;
        if (markup.isEmpty())
            markup = bytes->read();
        const QByteArray link = ":link=\"" + way.id.toUtf8() + '"';
        for (int at = markup.indexOf(link); at >= 0; at = markup.indexOf(link, at + 1)) {
            const int begin = markup.lastIndexOf('<', at);
            if (markup.mid(begin, markup.indexOf('>', at) - begin).contains(":embed=")) // it has one already
                continue;
            markup.replace(at, link.indexOf('='), ":embed");
            const QString name = QStringLiteral("ppt/media/image1.") + QLatin1String(format->name);
            pictures->insert(way.id, { {}, way.type, QLatin1String(format->contentType), zbase::byteSource(picture, name) });
        }
    }
    if (!pictures->isEmpty() && !xml::isReadable(markup))
        pictures->clear();
    return pictures->isEmpty() ? bytes : zbase::byteSource(markup, bytes->name());
}

void keepPart(const Kept &kept, const opc::Relationship &relationship, const QString &owner, QStringList &way)
{
    const opc::Package &package = kept.package;
    SlideWays *slides = kept.slides;
    zav::RawParts &raw = kept.raw;
    const bool isPage = !relationship.external && opc::isPagePart(package.contentType(relationship.target));
    const bool mayBeSlide = slides && (relationship.external || isPage || opc::Relationships::isType(relationship, "slide"));
    if (const int slide = mayBeSlide ? slides->slideNumber(relationship.target) : 0) {
        const QString type = relationship.external ? QLatin1String(kRelations) + QLatin1String("slide") : relationship.type;
        raw.append({ owner, type, ToSlide, zbase::byteSource(QByteArray::number(slide)) });
        return;
    }
    if (relationship.external) {
        raw.append({ owner, relationship.type, QString(), zbase::byteSource(incomingTarget(kept, relationship).toUtf8()), true });
        return;
    }
    // A part that leads back to one above it would never end.
    if (isPage || opc::leadsToPage(relationship) || way.size() >= MaxPartDepth || way.contains(relationship.target) || !package.has(relationship.target))
        return;
    QHash<QString, zav::RawParts::Part> pictures;
    const zbase::ByteSourcePtr bytes = withOwnPictures(kept, relationship.target, &pictures);
    const QString contentType = package.contentType(relationship.target);
    const bool isRepeated = bytes.use_count() > 1 && contentType.endsWith(QLatin1String("+xml"));
    if (!Budget::take(1) || (isRepeated && !mayRepeat(kept.cache, way.first(), bytes->size())))
        return;
    raw.append({ owner, relationship.type, contentType, bytes });
    way.append(relationship.target);
    for (const opc::Relationship &next : package.relationships(relationship.target)) {
        zav::RawParts::Part picture = pictures.value(next.id);
        picture.owner = ownerOf(owner, next.id);
        if (picture.bytes)
            raw.append(picture);
        else
            keepPart(kept, next, picture.owner, way);
    }
    way.removeLast();
}

/// Old and new ids of the relationships that belong to one piece of kept markup.
using NewIds = QHash<QString, QString>;

/// A diagram's data name the relationship that leads to its drawing.
zbase::ByteSourcePtr withNewIds(const zav::RawParts::Part &part, const NewIds &ids)
{
    if (!part.name.endsWith(QLatin1String("/diagramData")))
        return part.bytes;
    const xml::Reader model(xml::plainDocument(part.bytes->read()));
    const std::string_view id = drawingOfDiagram(model);
    const QString old = QString::fromUtf8(id.data(), int(id.size())), now = ids.value(old, old);
    if (now == old)
        return part.bytes;
    QByteArray bytes = model.document();
    return zbase::byteSource(bytes.replace(int(id.data() - bytes.constData()), int(id.size()), now.toUtf8()), part.bytes->name());
}

/// The relationship that leads to a kept part, which is written the first time it is needed.
opc::Relationship writePart(WriteContext &c, const zav::RawParts::Part &part, const NewIds &ids)
{
    opc::PackageWriter &package = *c.package;
    opc::Relationship relationship { QString(), part.name, QString(), part.isLink };
    if (part.contentType == ToSlide) {
        auto *slides = dynamic_cast<SlideWays *>(c.host);
        relationship.target = slides ? slides->slidePart(part.bytes->read().toInt()) : QString();
        // The markup names the way, also when the slide is gone.
        if (relationship.target.isEmpty()) {
            const QString address = slides ? slides->slideAddress(part.bytes->read().toInt()) : QString();
            relationship = { QString(), QLatin1String(kRelations) + QLatin1String("hyperlink"), address.isEmpty() ? QStringLiteral("#") : address, true };
        }
        return relationship;
    }
    if (relationship.external) {
        relationship.target = QString::fromUtf8(part.bytes->read());
        return relationship;
    }
    bool isNew;
    const QString name = part.bytes->name();
    relationship.target = package.share(name.isEmpty() ? QStringLiteral("ppt/parts/part1.bin") : name,
        part.contentType.isEmpty() ? QStringLiteral("application/octet-stream") : part.contentType, // other programs refuse files with a part of no type
        withNewIds(part, ids), &isNew);
    if (!isNew)
        return relationship;
    opc::Relationships relationships;
    const QString begin = part.owner + QLatin1Char('#');
    for (const zav::RawParts::Part &next : c.raw->parts()) {
        if (!next.owner.startsWith(begin) || next.owner.indexOf(QLatin1Char('#'), begin.size()) >= 0)
            continue;
        opc::Relationship way = writePart(c, next, {});
        way.id = next.owner.mid(begin.size());
        relationships.append(way);
    }
    package.setRelationships(relationship.target, relationships);
    return relationship;
}

/// Writes the parts that hang on a place, and tells the ids under which they are reached now.
NewIds writeParts(WriteContext &c, const QString &place)
{
    NewIds ids;
    const QString begin = place + QLatin1Char('#');
    if (!c.package) { // only compared
        // The markup names none of what hangs on a part, such as the linked picture of a chart.
        for (const zav::RawParts::Part &part : c.raw->parts()) {
            if (part.owner.startsWith(begin))
                ids[part.owner.mid(begin.size()).section(QLatin1Char('#'), 0, 0)] += zbase::tokenOf(part.bytes) + QLatin1Char(' ');
        }
        return ids;
    }
    std::vector<const zav::RawParts::Part *> targets;
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        if (!part.owner.startsWith(begin) || part.owner.indexOf(QLatin1Char('#'), begin.size()) >= 0)
            continue;
        const QString old = part.owner.mid(begin.size()), now = c.relationships.has(old) ? c.relationships.freeId() : old;
        ids.insert(old, now);
        c.relationships.reserve(now);
        targets.push_back(&part);
    }
    for (const zav::RawParts::Part *part : targets) {
        opc::Relationship relationship = writePart(c, *part, ids);
        relationship.id = ids.value(part->owner.mid(begin.size()));
        c.relationships.append(relationship);
    }
    return ids;
}

}

static void keep(const Kept &kept, const QString &part, const QString &id, const QString &place)
{
    QStringList way { part };
    if (const opc::Relationship *relationship = kept.package.relationships(part).find(id))
        keepPart(kept, *relationship, ownerOf(place, id), way);
}

void keepRelationship(const opc::Package &package, const QString &part, const QString &id, const QString &place,
    zav::RawParts &raw)
{
    keep({ package, raw }, part, id, place);
}

static void keep(const ReadContext &c, const QString &id, const QString &place, zav::RawParts &raw)
{
    keep({ *c.package, raw, dynamic_cast<SlideWays *>(c.host), c.pictures, c.cache }, c.part, id, place);
}

/// What came in for one piece of markup, and that itself.
static void take(const ReadContext &c, const zav::RawParts &came, zav::RawParts &raw)
{
    const bool isFromElsewhere = c.pictures && drawing::linkFolderOf(c.pictures->pictureStore()).isTakingIn();
    const zav::RawParts staying = isFromElsewhere ? withoutUnseenServers(came) : came;
    for (const zav::RawParts::Part &part : staying.parts())
        raw.append(part);
}

void keepRelationship(const ReadContext &c, const QString &id, const QString &place, zav::RawParts &raw)
{
    zav::RawParts came;
    keep(c, id, place, came);
    take(c, came, raw);
}

static std::function<LinkHosts(const drawing::AbstractShape *)> &linkHostMaker()
{
    static std::function<LinkHosts(const drawing::AbstractShape *)> maker;
    return maker;
}

void setLinkHostMaker(std::function<LinkHosts(const drawing::AbstractShape *)> maker)
{
    linkHostMaker() = std::move(maker);
}

LinkHosts linkHostsOf(const drawing::AbstractShape *shape)
{
    return linkHostMaker() ? linkHostMaker()(shape) : LinkHosts();
}

/// Markup that may stay there.
static void keepPublished(ReadContext &c, const char *place, const QByteArray &markup, const QString &name)
{
    if (!c.raw || markup.isEmpty())
        return;
    const QString owner = QLatin1String(c.area) + QLatin1String(place);
    const zav::RawParts::Part part { owner, name, QString(), zbase::byteSource(markup) };
    // Themes that we wrote repeat theirs thousands of times.
    const std::vector<zav::RawParts::Part> &kept = c.raw->parts();
    constexpr long Near = 100; // who held thousands against all others would have no time for people's own words
    if (name == QLatin1String("ext") && (!Budget::take(1) || std::find(kept.end() - std::min(Near, long(kept.size())), kept.end(), part) != kept.end()))
        return;
    zav::RawParts came;
    came.append(part);
    xml::Reader reader(markup);
    QSet<QString> known;
    for (const std::string_view id : c.package && reader.readRoot() ? reader.relationIds() : std::vector<std::string_view>()) {
        const QString text = QString::fromUtf8(id.data(), int(id.size()));
        if (!text.isEmpty() && !known.contains(text)) {
            known.insert(text);
            keep(c, text, owner, came);
        }
    }
    take(c, came, *c.raw);
}

void keepMarkup(ReadContext &c, const char *place, const QByteArray &markup, const QString &name)
{
    xml::Reader root(markup);
    if (c.raw && root.readRoot())
        keepPublished(c, place, publishedMarkup(markup, namesWithin(root, place)), name);
}

void keepElement(ReadContext &c, const char *place)
{
    if (!c.raw || !namesWithin(c.xml, place)) {
        c.xml.skip();
        return;
    }
    const QString name = QString::fromUtf8(c.xml.localName().data(), int(c.xml.localName().size()));
    keepMarkup(c, place, c.xml.fragment(), name);
}

bool isForOneElement(const QByteArray &alternate)
{
    xml::Reader reader(alternate);
    if (!reader.readRoot())
        return false;
    for (xml::Children branch(reader); branch.next();) {
        int count = 0;
        for (xml::Children element(reader); element.next();)
            ++count;
        if (count > 1)
            return false;
    }
    return true;
}

void keepElement(ReadContext &c, const xml::Children &child, const char *place)
{
    const QByteArray alternate = child.alternate();
    if (c.xml.name() == "extLst"_x || !isForOneElement(alternate)) {
        keepElement(c, place);
        return;
    }
    if (const Names *names = c.raw ? namesWithin(c.xml, place) : nullptr)
        keepPublished(c, place, publishedMarkup(alternate, names), QStringLiteral("AlternateContent"));
    c.xml.skip();
}

QByteArray keptMarkup(WriteContext &c, const char *place)
{
    if (!c.raw || c.raw->isEmpty())
        return {};
    const QString owner = QLatin1String(c.area) + QLatin1String(place);
    NewIds ids;
    QByteArray out;
    bool isFirst = true;
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        if (part.owner != owner)
            continue;
        const QByteArray markup = part.bytes->read();
        xml::Reader reader(markup);
        if (!reader.readRoot() || (c.package && !xml::isReadable(markup)))
            continue;
        if (std::exchange(isFirst, false))
            ids = writeParts(c, owner);
        const char *done = reader.document().constData();
        for (const std::string_view id : reader.relationIds()) {
            const QString now = ids.value(QString::fromUtf8(id.data(), int(id.size())));
            out.append(done, int(id.data() - done)).append(now.toUtf8());
            done = id.data() + id.size();
        }
        out.append(done, int(reader.document().constData() + reader.document().size() - done));
    }
    return out;
}

void writeKept(WriteContext &c, const char *place)
{
    if (const QByteArray markup = keptMarkup(c, place); !markup.isEmpty())
        c.xml.raw(markup);
}

bool hasKept(const WriteContext &c, const char *place)
{
    const QString owner = QLatin1String(c.area) + QLatin1String(place);
    const auto &parts = c.raw ? c.raw->parts() : std::vector<zav::RawParts::Part>();
    return std::any_of(parts.begin(), parts.end(), [&](const zav::RawParts::Part &part) { return part.owner == owner; });
}

void writeKeptParts(WriteContext &c, const char *place)
{
    if (c.raw)
        writeParts(c, QLatin1String(c.area) + QLatin1String(place));
}

QString WriteContext::relate(const char *type, const QString &target, bool external)
{
    if (!package && !external) // only compared: another sound would get the same id
        return target;
    const QLatin1String name(type);
    const QString address = strstr(type, "://")
        ? QString(name)
        : QLatin1String(kRelations) + name;
    if (const opc::Relationship *known = relationships.leadingTo(address, target, external))
        return known->id;
    const opc::Relationship relationship { relationships.freeId(), address, target, external };
    relationships.append(relationship);
    return relationship.id;
}

QString WriteContext::relateLink(IKBlipAtom *picture)
{
    const QString path = picture->fileName();
    return path.isEmpty() ? QString() : relate("image", linkToFile(path), true);
}

QString WriteContext::relate(IKBlipAtom *whole)
{
    const drawing::BlipAtomPtr picture = drawing::pictureFor(pictures, whole);
    const zbase::ByteSourcePtr bytes = picture->source();
    if (bytes && !package) // only compared
        return zbase::tokenOf(bytes);
    if (!bytes)
        return relateLink(picture.get());
    const QString own = bytes->name();
    const zpt::PictureFormat *format = zpt::pictureFormatOfBlip(picture->type());
    if (!format)
        format = zpt::pictureFormat(own.mid(own.lastIndexOf(QLatin1Char('.')) + 1).toLatin1());
    const QString name = own.startsWith(QLatin1String("ppt/"))
        ? own
        : QStringLiteral("ppt/media/image1.") + QLatin1String(format ? format->name : "bin");
    const QLatin1String type(format ? format->contentType : "application/octet-stream");
    const char *relation = picture->type() == BlipWdp ? "http://schemas.microsoft.com/office/2007/relationships/hdphoto" : "image";
    return relate(relation, package->share(name, type, bytes));
}

double fraction(const xml::Reader &xml, uint64_t attribute, double missing)
{
    const std::string_view value = xml.raw(attribute);
    if (value.empty())
        return missing;
    constexpr double Most = 21475; // what files can say
    const double number = xml.number(attribute, missing * 100000);
    return std::clamp(value.back() == '%' ? number / 100 : number / 100000, -Most, Most);
}

double length(const xml::Reader &xml, uint64_t attribute, double missing)
{
    const std::string_view value = xml.raw(attribute);
    if (value.empty())
        return missing;
    const double number = xml.number(attribute, missing);
    const auto near = [](double emu) {
        constexpr double Farthest = 2147483647; // as many as forty of the largest slides
        return std::clamp(emu, -Farthest, Farthest);
    };
    if (value.size() < 3 || value.back() < 'a')
        return near(number);
    switch (xml::nameCode(value.substr(value.size() - 2))) {
    case "mm"_x: return near(number * 36000);
    case "cm"_x: return near(number * EmuPerCentimeter);
    case "in"_x: return near(number * EmuPerInch);
    case "pt"_x: return near(number * EmuPerPoint);
    case "pc"_x:
    case "pi"_x: return near(number * 152400);
    }
    return near(number);
}

int64_t fractionOut(double value) { return std::llround(std::clamp(value, -1e6, 1e6) * 100000); }

int64_t lengthOut(double emu)
{
    // The format knows no greater lengths.
    constexpr double limit = 27273042316900;
    return std::isfinite(emu) ? std::llround(std::clamp(emu, -limit, limit)) : 0;
}

}
