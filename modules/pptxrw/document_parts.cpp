/*
 * Moves document properties and the small preview between a package and a presentation. Reading
 * takes the last relationship of each kind, turns the elements listed in kCore and kExtended into
 * built-in properties and typed custom values into custom ones, and keeps other markup in the raw
 * parts of the presentation's record under "core", "extended", "custom" or "preview". Writing
 * builds new parts from the properties and puts the kept markup back by those same names, so a
 * name has to be the same on both sides. It also finds the main presentation part of a package.
 */
#include "modules/pptxrw/document_parts.h"

#include "core/base/memory.h"
#include "core/drawing/data_mgr.h"
#include "core/runtime/document_properties.h"
#include "core/store/raw_parts.h"
#include "modules/pptxrw/kept.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/master_design.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"

#include <QDateTime>
#include <QSet>

namespace pptxrw {

using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

// Stands before "thumbnail" and "core-properties" to give their full relationship types. The
// extended and custom parts go through c.relate() with the short name alone.
constexpr char kPackageTypes[] = "http://schemas.openxmlformats.org/package/2006/relationships/metadata/";

// Namespace bound to the prefix "vt" in both the extended and the custom part, where typed values
// and vectors stand.
constexpr char kValues[] = "http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes";
constexpr char kCustomId[] = "{D5CDD505-2E9C-101B-9397-08002B2CF9AE}";

// Decides how valueOf() reads the text of an element. On the way out the type of the stored value
// decides instead, see writeTable().
enum class Kind { Text, Number, Date };
struct Property {
    // With its prefix, as it is written. Reading compares the local name alone.
    const char *element;
    DocumentPropertyId id;
    Kind kind;
};
// The order here is the order of the elements in the written part. A prefix used here must be
// declared on the root in writeDocumentProperties().
constexpr Property kCore[] = { { "dc:title", PropTitle, Kind::Text }, { "dc:subject", PropSubject, Kind::Text },
    { "dc:creator", PropAuthor, Kind::Text }, { "cp:keywords", PropKeywords, Kind::Text },
    { "dc:description", PropComments, Kind::Text }, { "cp:lastModifiedBy", PropLastAuthor, Kind::Text },
    { "cp:revision", PropRevision, Kind::Text }, { "cp:lastPrinted", PropPrinted, Kind::Date },
    { "dcterms:created", PropCreated, Kind::Date }, { "dcterms:modified", PropSaved, Kind::Date },
    { "cp:category", PropCategory, Kind::Text }, { "cp:contentStatus", PropStatus, Kind::Text },
    { "dc:language", PropLanguage, Kind::Text }, { "cp:version", PropVersion, Kind::Text },
    { "dc:identifier", PropIdentifier, Kind::Text } };
constexpr Property kExtended[] = { { "Template", PropTemplate, Kind::Text },
    { "TotalTime", PropEditMinutes, Kind::Number }, { "Words", PropWords, Kind::Number },
    { "Characters", PropCharacters, Kind::Number }, { "Application", PropApplication, Kind::Text },
    { "PresentationFormat", PropPresentationFormat, Kind::Text }, { "Paragraphs", PropParagraphs, Kind::Number },
    { "Slides", PropSlides, Kind::Number }, { "Notes", PropNotes, Kind::Number },
    { "HiddenSlides", PropHiddenSlides, Kind::Number }, { "MMClips", PropMediaClips, Kind::Number },
    { "Manager", PropManager, Kind::Text }, { "Company", PropCompany, Kind::Text },
    { "HyperlinkBase", PropHyperlinkBase, Kind::Text }, { "AppVersion", PropApplicationVersion, Kind::Text } };

// "dc:title" has its colon at 2, so the name starts at 3 and "title" is left. Without a colon
// find() gives npos, and adding 1 wraps it to 0.
std::string_view localName(const char *element)
{
    const std::string_view name(element);
    return name.substr(name.find(':') + 1); // all of it without a prefix
}

KVariant valueOf(const QString &text, Kind kind)
{
    // toInt() gives 0 for text that is no number, so such a property becomes 0 and not empty.
    if (kind == Kind::Number)
        return KVariant(text.toInt());
    if (kind == Kind::Text)
        return KVariant(text);
    // Files mostly hold UTC, the properties hold local time. A text that is no ISO date gives an
    // empty value, which readCustom() takes as a sign to keep the markup instead.
    const QDateTime date = QDateTime::fromString(text, Qt::ISODate);
    return date.isValid() ? KVariant::fromDate(timeToDate(date.toLocalTime())) : KVariant();
}

// The way back from valueOf(): the stored date carries no time zone, so it is declared local
// before it is turned into UTC. The ISO text then ends in "Z". The value must be a VT_DATE, as the
// date member is read without a look at its type.
QString dateText(const VARIANT &value)
{
    const QDateTime local(dateToTime(value.date).date(), dateToTime(value.date).time(), Qt::LocalTime);
    return local.toUTC().toString(Qt::ISODate);
}

/// What whoever saved the file last said of its slides and links. By now they are others, and some programs would take the links from there.
bool isAboutContent(uint64_t name)
{
    // Elements named here are neither set nor kept. writeTitles() makes the first two anew from
    // the present themes and slides, and a kept copy would put them into the part twice.
    return name == "TitlesOfParts"_x || name == "HeadingPairs"_x || name == "HLinks"_x || name == "HyperlinksChanged"_x || name == "LinksUpToDate"_x;
}

/// The properties that the table lists; others are kept as markup.
template <size_t N>
void readTable(const opc::Package &package, const opc::Relationship &way, const Property (&table)[N], const char *place,
    KPresentation *presentation)
{
    // A part that cannot be parsed up to its root leaves the properties as they were.
    xml::Reader reader(package.read(way.target));
    if (!reader.readRoot())
        return;
    dml::ReadContext c { reader, &package, way.target };
    IKDocumentProperties *properties = presentation->documentProperties(BuiltinProperties);
    withRawParts(c, presentation->getRecord(), [&] {
        for (xml::Children child(reader); child.next();) {
            // Compares without the namespace prefix, because another program may bind other
            // prefixes to the same namespaces.
            const Property *known = std::find_if(std::begin(table), std::end(table),
                [&reader](const Property &property) { return localName(property.element) == reader.localName(); });
            // A listed element is set at once, so it must not be kept as well: writeTable() and
            // writeKept() would then both write it.
            if (known != std::end(table))
                setDocumentProperty(properties, known->id, valueOf(reader.text(), known->kind));
            else if (!isAboutContent(reader.name()))
                dml::keepMarkup(c, place, c.xml.fragment(), QString());
        }
    });
}

// Writes the elements of one table in table order. Properties without text get no element at all,
// so an unset property leaves no trace in the file.
template <size_t N> void writeTable(dml::WriteContext &c, const Property (&table)[N], IKDocumentProperties *properties)
{
    // A document that is to stay nameless loses its personal properties here, at the time of
    // saving. The properties in the presentation itself are not touched.
    const bool isNameless = staysNameless(*c.raw);
    xml::Writer &out = c.xml;
    for (const Property &property : table) {
        if (isNameless && isPersonalProperty(QString::fromUtf16(documentPropertyName(property.id))))
            continue;
        const KVariant value = documentProperty(properties, property.id);
        // Dates need their own way because they go out as UTC. The type of the value decides, not
        // the kind in the table.
        const QString text = value.vt == VT_DATE ? dateText(value) : value.toQString();
        if (text.isEmpty())
            continue;
        out.start(property.element);
        // The prefix with its colon has 8 characters. Of the table's dates this takes in created
        // and modified, but not cp:lastPrinted, which goes without a type.
        if (!strncmp(property.element, "dcterms:", 8))
            out.attribute("xsi:type", "dcterms:W3CDTF");
        out.text(text);
        out.end();
    }
}

// Turns one typed element into a value, with `type` standing on the element and `text` being its
// content. Types that are not listed, such as i8 or ui4, give an empty value, and the caller then
// keeps the whole property as markup.
KVariant customValue(const xml::Reader &type, const QString &text)
{
    switch (type.name()) {
    case "lpwstr"_x:
    case "lpstr"_x:
    case "bstr"_x:
        return KVariant(text);
    case "i1"_x:
    case "i2"_x:
    case "i4"_x:
    case "int"_x:
    case "ui1"_x:
    case "ui2"_x:
        // The listed integer types all fit into an int, the unsigned ones having at most 16 bits.
        return KVariant(text.toInt());
    case "r4"_x:
    case "r8"_x:
    case "decimal"_x:
        return KVariant(text.toDouble());
    case "bool"_x:
        return KVariant(text == QLatin1String("true") || text == QLatin1String("1"));
    case "filetime"_x:
    case "date"_x:
        return valueOf(text, Kind::Date);
    }
    return {};
}

// Reads each custom property into the collection if its type is known, and keeps it as markup
// otherwise. Each one goes one way or the other, so writeCustom() can write both sets without
// doubles.
void readCustom(const opc::Package &package, const opc::Relationship &way, KPresentation *presentation)
{
    xml::Reader reader(package.read(way.target));
    if (!reader.readRoot())
        return;
    dml::ReadContext c { reader, &package, way.target };
    IKDocumentProperties *properties = presentation->documentProperties(CustomProperties);
    withRawParts(c, presentation->getRecord(), [&] {
        for (xml::Children child(reader); child.next();) {
            KVariant value;
            // The value is looked up with a copy, so that `reader` still stands at the start of
            // the property when its name is read or its whole fragment is kept.
            xml::Reader ahead = reader;
            // A property linked to a place in the content is not opened at all: its value stays
            // empty, and the markup with its link is kept.
            for (xml::Children type(ahead); !reader.has("linkTarget"_x) && type.next();) {
                // Remembers the element before text() moves `ahead` on, since customValue() needs
                // its name.
                const xml::Reader kind = ahead;
                value = customValue(kind, ahead.text());
            }
            const QString name = reader.string("name"_x);
            // A property that the collection refuses is kept too, so it is not lost on saving.
            if (value.vt == VT_EMPTY || FAILED(properties->Add(wstr(name), value)))
                dml::keepMarkup(c, "custom", c.xml.fragment(), QString());
        }
    });
}

// Counterpart of customValue(), with fewer types: integers go out as i4, both kinds of real
// numbers as r8, and whatever has no case of its own as text.
void writeCustomValue(xml::Writer &out, const VARIANT &value)
{
    const auto write = [&out](const char *type, const QString &text) {
        out.start(type);
        out.text(text);
        out.end();
    };
    switch (value.vt) {
    case VT_BOOL:
        write("vt:bool", QLatin1String(value.boolVal ? "true" : "false"));
        break;
    case VT_I2:
    case VT_I4:
        write("vt:i4", KVariant(value).toQString());
        break;
    case VT_R4:
    case VT_R8:
        // Seventeen significant digits are enough for a double to come back exactly as it was.
        write("vt:r8", QString::number(value.vt == VT_R4 ? double(value.fltVal) : value.dblVal, 'g', 17));
        break;
    case VT_DATE:
        write("vt:filetime", dateText(value));
        break;
    default:
        write("vt:lpwstr", KVariant(value).toQString());
    }
}

// Writes the part of the custom properties, or none when there are neither properties nor kept
// markup.
void writeCustom(dml::WriteContext &c, KPresentation *presentation)
{
    IKDocumentProperties *properties = presentation->documentProperties(CustomProperties);
    xml::Writer out;
    // Its own writer, but the same raw parts, since the kept properties are looked up there.
    dml::WriteContext inner { out };
    inner.raw = c.raw;
    if (!properties->GetCount() && !dml::hasKept(inner, "custom"))
        return;
    out.start("Properties")
        .attribute("xmlns", "http://schemas.openxmlformats.org/officeDocument/2006/custom-properties")
        .attribute("xmlns:vt", kValues);
    // The numbers that kept properties bring along in their markup. They are written unchanged, so
    // the new numbers have to go round them.
    QSet<int64_t> taken;
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        // Parts of other owners give an empty array, on which readRoot() fails, so they add
        // nothing.
        xml::Reader reader(part.owner == QLatin1String("custom") ? part.bytes->read() : QByteArray());
        if (reader.readRoot())
            taken.insert(reader.integer("pid"_x));
    }
    dml::writeKept(inner, "custom");
    // With 3 taken by a kept property, the first of two others gets 2; the count then comes to 3,
    // is moved on, and the second gets 4.
    int64_t number = 2; // lower ones have a meaning
    for (int32_t i = 0; i < properties->GetCount(); ++i, ++number) {
        zbase::tv_bstr name;
        KVariant value;
        properties->GetName(i, name.put());
        properties->GetValue(i, &value);
        while (taken.contains(number))
            ++number;
        out.start("property")
            .attribute("fmtid", kCustomId)
            .attribute("pid", number)
            .attribute("name", name.toQString());
        writeCustomValue(out, value);
        out.end();
    }
    const QString part = c.package->freeNameLike(QStringLiteral("docProps/custom.xml"));
    c.package->add(
        part, QStringLiteral("application/vnd.openxmlformats-officedocument.custom-properties+xml"), out.finish());
    c.relate("custom-properties", part);
}

/// The names of themes and slides, for programs that show what is in a file without opening it.
void writeTitles(xml::Writer &out, KPresentation *presentation)
{
    QStringList themes, slides;
    for (int i = 0; IMaster *master = presentation->designs()->masterItem(i); ++i) {
        const WCHAR *name = nullptr;
        master->design()->getName(&name);
        themes.append(toQString(name));
    }
    for (int i = 0; ISlide *slide = presentation->slides()->item(i); ++i)
        slides.append(getSlideTitleText(slide));
    // Holds references to the lists, not copies. The order must match that of TitlesOfParts below,
    // because a reader deals the titles out to the headings by counting.
    const std::pair<const char *, const QStringList &> groups[] = { { "Theme", themes }, { "Slide Titles", slides } };

    // Opens two elements, so each vector needs two end() calls after its content.
    const auto startVector = [&out](const char *element, const char *type, int size) {
        out.start(element).start("vt:vector").attribute("size", size).attribute("baseType", type);
    };
    const int count = !themes.isEmpty() + !slides.isEmpty();
    // Each heading takes two entries, its name and its count. One theme and three slides give a
    // size of 4 here, and 4 titles below; without slides the size is 2 and the heading is left
    // out.
    startVector("HeadingPairs", "variant", count * 2);
    for (const auto &[heading, titles] : groups) {
        if (titles.isEmpty())
            continue;
        out.start("vt:variant").start("vt:lpstr").text(QLatin1String(heading));
        out.end();
        out.end();
        out.start("vt:variant").start("vt:i4").text(QString::number(titles.size()));
        out.end();
        out.end();
    }
    out.end();
    out.end();
    startVector("TitlesOfParts", "lpstr", themes.size() + slides.size());
    for (const QString &title : themes + slides) {
        out.start("vt:lpstr").text(title);
        out.end();
    }
    out.end();
    out.end();
}

// A preview set as an object goes into a new part; otherwise the one kept while reading is written
// back.
void writePreview(dml::WriteContext &c, KPresentation *presentation)
{
    const KVariant value = documentProperty(presentation->documentProperties(FurtherProperties), PropThumbnail);
    if (value.vt != VT_UNKNOWN) { // nobody made a new one
        dml::writeKeptParts(c, "preview");
        return;
    }
    const auto buffer = zbase::queryInterface<IKLockedBuffer>(value.punkVal);
    const QByteArray bytes = buffer ? lockedBytes(buffer.get()) : QByteArray();
    // An object that is no buffer, or an empty one, leaves the file without a preview; the kept
    // one is not used then.
    if (bytes.isEmpty())
        return;
    // Told by the first bytes of the picture. The file name and the content type must agree on it.
    const bool isPng = bytes.startsWith("\x89PNG");
    const QString part =
        c.package->freeNameLike(QLatin1String(isPng ? "docProps/thumbnail.png" : "docProps/thumbnail.jpeg"));
    c.package->add(part, QLatin1String(isPng ? "image/png" : "image/jpeg"), bytes);
    c.relationships.append({ c.relationships.freeId(), QLatin1String(kPackageTypes) + "thumbnail", part, false });
}

}

// The last relationship of a type at the package level, or null if there is none.
static const opc::Relationship *lastOf(const opc::Package &package, const char *type)
{
    const auto all = package.relationships({}).all(type);
    return all.empty() ? nullptr : all.back();
}

// Takes the part named by the package if its content type is one of a presentation, and otherwise
// looks through the parts.
QString presentationPart(const opc::Package &package)
{
    const auto isPresentation = [&package](const QString &part) {
        const QString type = package.contentType(part); // those with macros have names of their own
        return type.contains(QLatin1String("presentationml")) || type.contains(QLatin1String("vnd.ms-powerpoint"));
    };
    const opc::Relationship *named = package.relationships({}).first("officeDocument");
    // A package that names no main part at all gives an empty name without a search.
    if (!named || isPresentation(named->target))
        return named ? named->target : QString();
    for (const QString &part : package.partNames()) {
        // Slides and layouts have presentation types as well, but theirs do not end in
        // ".main+xml".
        if (package.contentType(part).endsWith(QLatin1String(".main+xml")) && isPresentation(part))
            return part;
    }
    return {};
}

bool isDocumentProperties(const opc::Relationship &way)
{
    // Must list the same types that readDocumentProperties() looks for, since those are the ones
    // that get written anew.
    constexpr const char *types[] = { "thumbnail", "core-properties", "extended-properties", "custom-properties" };
    return std::any_of(std::begin(types), std::end(types), [&](const char *type) { return opc::Relationships::isType(way, type); });
}

void readDocumentProperties(const opc::Package &package, KPresentation *presentation)
{
    const opc::Relationship *preview = lastOf(package, "thumbnail");
    if (preview) {
        // Works on a copy of the raw parts, which has to be set back. That happens before the
        // tables are read, as they keep their markup in the same record.
        zav::RawParts raw = presentation->getRecord()->rawParts();
        dml::keepRelationship(package, {}, preview->id, QStringLiteral("preview"), raw);
        presentation->getRecord()->setRawParts(raw);
    }
    presentation->documentProperties(BuiltinProperties)->SetSavesPreview(preview != nullptr);
    if (const opc::Relationship *way = lastOf(package, "core-properties"))
        readTable(package, *way, kCore, "core", presentation);
    if (const opc::Relationship *way = lastOf(package, "extended-properties"))
        readTable(package, *way, kExtended, "extended", presentation);
    // Has to follow the extended table, which sets this property from the file.
    setDocumentProperty(presentation->documentProperties(BuiltinProperties), PropHyperlinkBase, KVariant()); // the links themselves have it now
    if (const opc::Relationship *way = lastOf(package, "custom-properties"))
        readCustom(package, *way, presentation);
}

// Writes the preview, the core part, the extended part and then the custom part, each with a
// relationship from the package.
void writeDocumentProperties(dml::WriteContext &c, KPresentation *presentation)
{
    IKDocumentProperties *properties = presentation->documentProperties(BuiltinProperties);
    writePreview(c, presentation);

    xml::Writer core;
    dml::WriteContext coreContext { core };
    coreContext.raw = c.raw;
    core.start("cp:coreProperties")
        .attribute("xmlns:cp", "http://schemas.openxmlformats.org/package/2006/metadata/core-properties")
        .attribute("xmlns:dc", "http://purl.org/dc/elements/1.1/")
        .attribute("xmlns:dcterms", "http://purl.org/dc/terms/")
        .attribute("xmlns:xsi", "http://www.w3.org/2001/XMLSchema-instance");
    writeTable(coreContext, kCore, properties);
    dml::writeKept(coreContext, "core");
    const QString corePart = c.package->freeNameLike(QStringLiteral("docProps/core.xml"));
    c.package->add(
        corePart, QStringLiteral("application/vnd.openxmlformats-package.core-properties+xml"), core.finish());
    c.relationships.append(
        { c.relationships.freeId(), QLatin1String(kPackageTypes) + "core-properties", corePart, false });

    int slides = 0, hidden = 0;
    // item() gives null past the last slide, so `slides` ends up as their number.
    for (; ISlide *slide = presentation->slides()->item(slides); ++slides)
        hidden += slide->isHidden();
    // The counts read from the file may be out of date. They are set before the extended table is
    // written, which takes them from the properties.
    setDocumentProperty(properties, PropSlides, KVariant(slides));
    setDocumentProperty(properties, PropHiddenSlides, KVariant(hidden));
    xml::Writer extended;
    dml::WriteContext extendedContext { extended };
    extendedContext.raw = c.raw;
    extended.start("Properties")
        .attribute("xmlns", "http://schemas.openxmlformats.org/officeDocument/2006/extended-properties")
        .attribute("xmlns:vt", kValues);
    writeTable(extendedContext, kExtended, properties);
    // Titles and kept markup go inside the root, so both must come before finish().
    writeTitles(extended, presentation);
    dml::writeKept(extendedContext, "extended");
    const QString extendedPart = c.package->freeNameLike(QStringLiteral("docProps/app.xml"));
    c.package->add(extendedPart,
        QStringLiteral("application/vnd.openxmlformats-officedocument.extended-properties+xml"), extended.finish());
    c.relate("extended-properties", extendedPart);
    writeCustom(c, presentation);
}

}
