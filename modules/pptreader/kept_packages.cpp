/*
 * Presentation records can carry newer markup beside the old data, as a small package or as bare
 * markup, and the code here puts it back where it still fits the records. keptOf() finds what
 * belongs to a shape, KAdditionImporter opens it, and adopted() gives it the relationship ids of
 * the part being written and copies the parts behind them. ShapeFacts reads place, angle and texts
 * from the markup, so that writeKeptShape() can compare them with the records and return false
 * where they disagree. Layouts, themes and text styles are read through the same importer.
 */
#include "modules/pptreader/kept_packages.h"

#include "core/base/compound_file.h"
#include "core/base/units.h"
#include "core/markup/shape_markup.h"
#include "core/markup/xml_reader.h"
#include "modules/pptreader/frames.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/design/color_scheme_data.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_versions.h"

#include <algorithm>
#include <cmath>

namespace ppt {

using namespace xml::literals;

// ---- The packages ----

/// What the package is about, as opposed to notes of its writer for itself.
static QString mainPartOf(const opc::Package &package, const QString &from)
{
    // The first internal relationship wins, so their order in the package decides which part is
    // read. External ones have no part in the package and are passed over.
    for (const opc::Relationship &way : package.relationships(from)) {
        if (!way.external && !opc::Relationships::isType(way, "downRev"))
            return way.target;
    }
    return {};
}

// m_ways and m_markup have to be of the same part, as adopted() looks up the ids of the one in the
// other. Bytes that are no package leave m_package empty, which the constructor for pieces builds
// on.
KAdditionImporter::KAdditionImporter(const QByteArray &package)
{
    // ZIP files begin with these two letters. Other bytes, and an empty array, end here.
    if (!package.startsWith("PK"))
        return;
    m_package = opc::Package::fromBytes(package);
    if (!m_package)
        return;
    m_part = mainPartOf(*m_package, {});
    // Where the main part leads to a theme, the theme takes its place. This has to come before
    // m_ways and m_markup are read, or they would be those of the part that merely points to it.
    if (const opc::Relationship *theme = m_package->relationships(m_part).first("theme"))
        m_part = theme->target;
    m_ways = m_package->relationships(m_part);
    m_markup = m_package->read(m_part);
}

// A piece that is no package is text: lines of id, type and target with tabs between them, then
// the markup from the first '<' on. Lines with another number of fields are skipped.
KAdditionImporter::KAdditionImporter(const KeptPiece &piece)
    : KAdditionImporter(piece.bytes)
{
    if (m_package)
        return;
    m_part = QLatin1String(kPiecePart);
    m_markup = piece.bytes;
    // Without a '<' indexOf() gives -1, which becomes 0 here: no relationships are read and the
    // bytes stay whole.
    const int start = qMax(0, m_markup.indexOf('<'));
    for (const QByteArray &line : m_markup.left(start).split('\n')) {
        const QStringList way = QString::fromUtf8(line).split(QLatin1Char('\t'));
        // They count as external because there is no package to copy from. adopted() reaches into
        // m_package for internal ones alone, so it doesn't touch the empty one.
        if (way.size() == 3)
            m_ways.append({ way[0], way[1], way[2], true });
    }
    m_markup.remove(0, start);
}

// Gives the root element without what stands before it, such as an XML declaration, so that
// callers can put it inside other markup. Unreadable markup gives an empty array, which they take
// for nothing kept.
QByteArray KAdditionImporter::element() const
{
    xml::Reader r(m_markup);
    return r.readRoot() ? r.fragment() : QByteArray();
}

/// What stands behind that mark; empty for other addresses.
static QString addressed(const opc::Relationship &way, const char *mark)
{
    return way.external && way.target.startsWith(QLatin1String(mark)) ? way.target.mid(int(strlen(mark))) : QString();
}

/// The number of a picture that lies in the presentation's own store; 0 for others, -1 when it is gone.
static int storedPicture(const Deck &deck, const opc::Relationship &way)
{
    const QString digest = addressed(way, kPictureAddress);
    const int number = deck.pictureNumber(QByteArray::fromHex(digest.toLatin1()));
    return digest.isEmpty() || number ? number : -1;
}

// True while the pictures and objects that the relationships name by address are still in the
// deck, and also when there are no relationships. Callers ask this before they write, because
// adopted() leaves an empty id where a picture is gone.
bool KAdditionImporter::hasAddressed(const Deck &deck) const
{
    return std::none_of(m_ways.begin(), m_ways.end(), [&deck](const opc::Relationship &way) {
        const QString object = addressed(way, kObjectAddress);
        return storedPicture(deck, way) < 0 || (!object.isEmpty() && deck.oleObjectById(object.toUInt()).storage.isEmpty());
    });
}

/// A part of a diagram, with the pictures and slides that its words lead to. Those go by their numbers there, as a small package can't hold slides.
QString KAdditionImporter::copyLinked(Part &part, const QString &from, const QByteArray &bytes) const
{
    opc::PackageWriter &to = part.all.package;
    const QString name = to.freeNameLike(from);
    // The part goes in before its links are followed, so that its name is already taken when
    // to.copy() puts further parts into the package.
    to.add(name, m_package->contentType(from), bytes);
    opc::Relationships ways;
    for (opc::Relationship way : m_package->relationships(from)) {
        const int number = way.external ? markOfAddress(way.target).number : 0;
        const QString slide = number ? part.all.slides.value(uint32_t(number) & SlideNumberMask) : QString();
        if (!slide.isEmpty())
            way = { way.id, QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/slide"), slide, false };
        else if (!way.external)
            way.target = to.copy(*m_package, way.target);
        // The id stays the same while type and target may change, so the bytes added above still
        // name the right relationships. An external target that leads to no known slide is kept as
        // it is.
        ways.append(way);
    }
    to.setRelationships(name, ways);
    return name;
}

/// A diagram's data name the relationship that leads to its drawing.
QString KAdditionImporter::copyDiagram(Part &part, const QString &data) const
{
    QByteArray bytes = m_package->read(data);
    const xml::Reader model(bytes);
    const std::string_view id = dml::drawingOfDiagram(model);
    const opc::Relationship *drawing = m_ways.find(QString::fromUtf8(id.data(), int(id.size())));
    // The id in the data belongs to the part that shows the diagram, not to the data part. So the
    // drawing is related from `part`, and the new id replaces the old one in the bytes. `id`
    // points into the document of `model`, hence the subtraction that gives its offset.
    if (drawing && !drawing->external)
        bytes.replace(int(id.data() - model.document().constData()), int(id.size()), part.relateAs(drawing->type, copyLinked(part, drawing->target, m_package->read(drawing->target))).toUtf8());
    return copyLinked(part, data, bytes);
}

/// The slide's own. A link that waits names the one it waits for, too, whose number a new slide may have by now; its place has one that no
/// slide has.
static uint32_t linkedNumber(const QByteArray &address)
{
    // For "300&place=7" the reading starts at the 7, for "300" at the 3. strtoul() stops at the
    // first character that is no digit, so what follows the number doesn't matter.
    const int place = address.indexOf("place="); // older files have none
    return uint32_t(strtoul(address.constData() + (place < 0 ? 0 : place + 6), nullptr, 10)) & SlideNumberMask;
}

/// Links to other slides, which a small package can't hold, go by the numbers of these.
static QByteArray withSlides(Part &part, const QByteArray &markup)
{
    // These links have an empty id until now. The replacement must come after the other ids are
    // done: the ones put in here belong to `part` already, and adopted() would look them up among
    // those of the package.
    static const QByteArray start = "r:id=\"\" action=\"ppaction://hlinksldjump?slide=";
    QByteArray out;
    int done = 0;
    for (int at = markup.indexOf(start), end; at >= 0; at = markup.indexOf(start, end)) {
        const int number = at + start.size();
        end = markup.indexOf('"', number);
        if (end < 0)
            break;
        const QString slide = part.all.slides.value(linkedNumber(markup.mid(number, end - number)));
        // `done` stays behind here, so the link is copied unchanged along with the next stretch or
        // with the rest.
        if (slide.isEmpty())
            continue;
        out.append(markup.constData() + done, at - done);
        out += "r:id=\"" + part.relate("slide", slide).toUtf8() + "\" action=\"ppaction://hlinksldjump";
        // `done` stands before the closing quote, which is copied next and ends the shortened
        // action.
        done = end;
    }
    return out.append(markup.constData() + done, markup.size() - done);
}

// Returns the root element of the markup with ids that hold in `part`. For instance r:embed="rId2"
// becomes r:embed="rId7" if `part` gives the picture that id. Parts behind the ids are copied on
// the way, so a call changes the output package even before the result is written.
QByteArray KAdditionImporter::adopted(Part &part, const QByteArray &markup) const
{
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return {};
    QByteArray out;
    const char *done = reader.document().constData();
    // The ids are views into the reader's document. What lies between two of them is copied as it
    // stands, and `done` marks how far that has come, so they have to arrive in the order of the
    // document.
    for (const std::string_view id : reader.relationIds()) {
        const opc::Relationship *way = m_ways.find(QString::fromUtf8(id.data(), int(id.size())));
        const int picture = way ? storedPicture(part.deck, *way) : 0;
        const QString object = way ? addressed(*way, kObjectAddress) : QString();
        const QString target = !way || picture ? QString()
            : !object.isEmpty()     ? storedObject(part, object.toUInt())
            : way->external         ? way->target
            : opc::Relationships::isType(*way, "diagramData") ? copyDiagram(part, way->target)
                                                              : part.all.package.copy(*m_package, way->target);
        out.append(done, int(id.data() - done));
        if (picture > 0)
            out += part.relatePicture(picture).toUtf8();
        // An unknown relationship or a lost picture has no target: the old id is dropped and its
        // attribute stays empty. A stored object had an external address but becomes a part of the
        // package, so its new relationship is internal.
        if (!target.isEmpty())
            out += part.relateAs(way->type, target, way->external && object.isEmpty()).toUtf8();
        done = id.data() + id.size();
    }
    out.append(done, int(reader.document().constData() + reader.document().size() - done));
    return withSlides(part, out);
}

// ---- Shapes ----

/// What lies beside the data of a chart; empty for other objects.
static QByteArray chartBehind(const Part &part, const Shape &shape)
{
    const Record reference = shape.client().find(RtExObjRef);
    const QByteArray storage = reference ? part.deck.oleObjectById(reference.cursor().u32()).storage : QByteArray();
    const auto root = isCompoundFile(storage) ? readCompoundFile(storage) : nullptr;
    const auto chart = root ? root->find(QLatin1String(kChartStream)) : nullptr;
    return chart && chart->data ? gblBytes(chart->data.get()) : QByteArray();
}

// The sources have a fixed rank. A tag on the shape itself replaces the piece that the deck has
// under its number; the shape's options, and after them the storage of its chart, are asked while
// there are still no bytes.
KeptPiece keptOf(const Part &part, const Shape &shape)
{
    KeptPiece kept = part.deck.piece(shape.number);
    if (const Record own = taggedBytes(shape.client(), kDigestTag)) {
        const QByteArray all(own.data, own.size);
        // The tag holds two digests of kDigestSize bytes one after the other, then the packed
        // pieces. It replaces the digests from the deck, too, so that digests and bytes stay
        // together.
        kept = { all.left(kDigestSize), all.mid(kDigestSize, kDigestSize), unpackedPieces(all.mid(2 * kDigestSize)) };
    }
    if (kept.bytes.isEmpty())
        kept.bytes = shape.options.data(KeptPackage);
    if (kept.bytes.isEmpty()) {
        kept.bytes = chartBehind(part, shape);
        // Set just for bytes from the chart's own storage, so that a caller can tell them from
        // those of the other sources.
        kept.isBesideData = !kept.bytes.isEmpty();
    }
    return kept;
}

namespace {

/// What an element of a shape tree says about itself.
struct ShapeFacts {
    // Markup that can't be read leaves the fields at their defaults. A null place then means that
    // the element names none, as placeholders may do.
    explicit ShapeFacts(const QByteArray &markup);

    int id = 0;
    QString title;
    QByteArray extensions; ///< of p:cNvPr, whose names and links are up to the records
    PlaceholderMark mark;
    QRectF place; ///< EMU
    double degrees = 0;
    QStringList texts; ///< with a sign for each field, and without empty ones

private:
    void readNames(xml::Reader &r);
    void readPlaceholder(xml::Reader &r);
    void readTransform(xml::Reader &r);
    void readText(xml::Reader &r);
    void readTable(xml::Reader &r);
};

ShapeFacts::ShapeFacts(const QByteArray &markup)
{
    xml::Reader r(markup);
    if (!r.readRoot())
        return;
    // Shapes, connectors and pictures have their xfrm inside spPr, frames have it as a direct
    // child. Both end up in the same fields.
    for (xml::Children child(r); child.next();) {
        switch (r.name()) {
        case "nvSpPr"_x:
        case "nvCxnSpPr"_x:
        case "nvPicPr"_x:
        case "nvGraphicFramePr"_x:
        case "nvContentPartPr"_x:
            readNames(r);
            break;
        case "spPr"_x:
            for (xml::Children property(r); property.next();) {
                if (r.name() == "xfrm"_x)
                    readTransform(r);
            }
            break;
        case "xfrm"_x:
            readTransform(r);
            break;
        case "txBody"_x:
            readText(r);
            break;
        case "graphic"_x:
            readTable(r);
            break;
        default:
            break;
        }
    }
}

// One inner loop serves both elements: cNvPr gives the extensions, nvPr the placeholder. The flag
// keeps an extLst of nvPr out of `extensions`; keptRole() takes care of that one.
void ShapeFacts::readNames(xml::Reader &r)
{
    for (xml::Children child(r); child.next();) {
        const bool isAboutShape = r.name() == "cNvPr"_x;
        if (isAboutShape) {
            id = int(r.integer("id"_x));
            title = r.string("title"_x);
        } else if (r.name() != "nvPr"_x) {
            continue;
        }
        for (xml::Children inner(r); inner.next();) {
            if (isAboutShape && r.name() == "extLst"_x)
                extensions = r.fragment();
            else if (!isAboutShape && r.name() == "ph"_x)
                readPlaceholder(r);
        }
    }
}

void ShapeFacts::readPlaceholder(xml::Reader &r)
{
    static constexpr const char *types[] = { "title", "body", "ctrTitle", "subTitle", "dt", "sldNum", "ftr", "hdr", "chart",
        "tbl", "clipArt", "dgm", "media", "sldImg", "pic" };
    static constexpr const char *sizes[] = { "half", "quarter" };
    // Returns the matching string of the list rather than the view, which points into markup that
    // may be gone before the mark is. Unknown words become an empty string.
    const auto literal = [](const auto &list, std::string_view value) {
        const auto known = std::find(std::begin(list), std::end(list), value);
        return known == std::end(list) ? "" : *known;
    };
    constexpr int64_t None = 0xFFFFFFFF;
    // Read with 64 bits, so that 0xFFFFFFFF doesn't turn into -1 before the comparison. It stands
    // for no index and becomes 0.
    const int64_t index = r.integer("idx"_x);
    mark.type = literal(types, r.raw("type"_x));
    mark.size = literal(sizes, r.raw("sz"_x));
    mark.isVertical = r.raw("orient"_x) == "vert";
    mark.index = index == None ? 0 : int(index);
}

void ShapeFacts::readTransform(xml::Reader &r)
{
    constexpr double PartsOfDegree = 60000;
    // A quarter turn is 5400000 in the markup: 5400000 / 60000 = 90.
    degrees = r.number("rot"_x) / PartsOfDegree;
    for (xml::Children child(r); child.next();) {
        // Moving keeps the size and setting the size keeps the corner, so the two elements may
        // come in either order.
        if (r.name() == "off"_x)
            place.moveTopLeft({ r.number("x"_x), r.number("y"_x) });
        else if (r.name() == "ext"_x)
            place.setSize({ r.number("cx"_x), r.number("cy"_x) });
    }
}

// Builds the text in the form that the records use: '\r' between paragraphs, '\v' for a line
// break, '*' for a field. A paragraph with "Page " and a field, followed by one with "End", gives
// "Page *\rEnd". The words that a field shows are not read, since they may change by themselves.
void ShapeFacts::readText(xml::Reader &r)
{
    QStringList paragraphs;
    for (xml::Children paragraph(r); paragraph.next();) {
        if (r.name() != "p"_x)
            continue;
        QString text;
        for (xml::Children run(r); run.next();) {
            if (r.name() == "br"_x)
                text += QLatin1Char('\v');
            if (r.name() == "fld"_x)
                text += QLatin1Char('*');
            if (r.name() != "r"_x)
                continue;
            for (xml::Children inner(r); inner.next();) {
                if (r.name() == "t"_x)
                    text += r.text();
            }
        }
        paragraphs.append(text);
    }
    const QString text = paragraphs.join(QLatin1Char('\r'));
    if (!text.isEmpty())
        texts.append(text);
}

/// Of other frames people saw a picture.
void ShapeFacts::readTable(xml::Reader &r)
{
    // Goes down through rows and cells until a txBody turns up, so the text of each cell becomes
    // an entry of its own in `texts`.
    for (xml::Children child(r); child.next();) {
        if (r.name() == "txBody"_x)
            readText(r);
        else
            readTable(r);
    }
}

// Edges and sizes may differ by one point, which is 12700 EMU. 914400 and 920000 are near each
// other, 914400 and 930000 are not.
bool isNear(const QRectF &a, const QRectF &b)
{
    const auto near = [](double x, double y) { return std::abs(x - y) <= EmuPerPoint; };
    return near(a.left(), b.left()) && near(a.top(), b.top()) && near(a.width(), b.width()) && near(a.height(), b.height());
}

/// Groups count in lengths of their own: those of the markup, or of the page.
bool isWhereItWas(const Shape &shape, const QRectF &kept, bool isInGroup)
{
    const QRectF &p = shape.drawn;
    const QRectF place(p.x() * kEmuPerUnit, p.y() * kEmuPerUnit, p.width() * kEmuPerUnit, p.height() * kEmuPerUnit);
    // In a group the kept place may also be in the page's units, so the drawn one is compared
    // without conversion, too. A placeholder whose markup has no size takes its place from
    // elsewhere and passes without comparison.
    return isNear(place, kept) || (isInGroup && isNear(p, kept)) || (kept.isNull() && shape.placeholder);
}

}

/// p:spPr with the place that the records name.
static void writeLook(Part &part, const KAdditionImporter &kept, xml::Reader &r, const Shape &shape)
{
    // The place goes first, where the schema wants it, and the kept xfrm is left out below so that
    // there aren't two.
    part.w.start("p:spPr");
    writeTransform(part.w, "a:xfrm", shape);
    for (xml::Children child(r); child.next();) {
        if (r.name() != "xfrm"_x)
            part.w.raw(kept.adopted(part, r.fragment()));
    }
    part.w.end();
}

// isSame means that nobody compares with the records, so the placeholder and the extensions are
// taken as kept. Otherwise extensions are taken just together with a medium. That works because
// the medium stands before extLst in p:nvPr.
static KeptRole keptRole(Part &part, const KAdditionImporter &kept, xml::Reader &r, bool isSame)
{
    KeptRole role;
    for (xml::Children child(r); child.next();) {
        if (r.name() == "videoFile"_x || r.name() == "audioFile"_x || r.name() == "wavAudioFile"_x || r.name() == "quickTimeFile"_x)
            role.medium = kept.adopted(part, r.fragment());
        else if (r.name() == "ph"_x && isSame)
            role.placeholder = r.fragment();
        else if (r.name() == "extLst"_x && (isSame || !role.medium.isEmpty()))
            role.extensions = kept.adopted(part, r.fragment());
    }
    return role;
}

/// Of a connector. What it is docked to goes by numbers of another page.
static QByteArray locksOf(xml::Reader &r)
{
    // Of the children, the locks alone are taken over, as the shape ids in the docking elements
    // wouldn't fit this page.
    QByteArray locks;
    for (xml::Children child(r); child.next();) {
        if (r.name() == "cxnSpLocks"_x)
            locks = r.fragment();
    }
    return locks;
}

// Returns false, with nothing put into part.w, when the kept markup can't stand for the shape; the
// caller then has to write it from the records. With `texts` the place and the texts must still
// agree with the records. Without it the markup is taken to be that of the shape, and isInGroup or
// isMoved make the place come from the records.
bool writeKeptShape(Part &part, const Shape &shape, const QStringList *texts, bool isInGroup, bool isMoved)
{
    const KAdditionImporter kept(keptOf(part, shape));
    const QByteArray whole = kept && kept.hasAddressed(part.deck) ? kept.element() : QByteArray();
    // The wrapper gives the markup a parent, so that xml::Children can choose among alternatives
    // even where these are the outermost element.
    xml::Reader outer("<shape>" + whole + "</shape>");
    if (whole.isEmpty() || !outer.readRoot())
        return false;
    xml::Children chosen(outer);
    if (!chosen.next())
        return false;
    const bool hasAlternatives = !chosen.alternate().isNull(); // for programs that know less
    const QByteArray markup = outer.fragment();
    const ShapeFacts facts(markup);
    // A placeholder without a place of its own relies on a layout. Where the part has none, it
    // would have no place at all.
    if (part.lacksLayout && facts.place.isNull())
        return false;
    // Makes the lists comparable whatever order the boxes or cells come in: "b\r", "" and "a"
    // become "a" and "b". One '\r' at the end is dropped from each text.
    const auto sorted = [](QStringList list) {
        // Records don't tell whether an empty paragraph stands at the end.
        for (QString &text : list) {
            if (text.endsWith(QLatin1Char('\r')))
                text.chop(1);
        }
        list.removeAll(QString());
        list.sort();
        return list;
    };
    if (texts && (!isWhereItWas(shape, facts.place, isInGroup) || sorted(facts.texts) != sorted(*texts)))
        return false;
    const bool isPlacedAnew = isInGroup || isMoved; // groups are told in lengths of the page
    // Tables and diagrams don't stretch like the groups that stood for them.
    const QRectF now({}, shape.place.size() * kEmuPerUnit), before({}, facts.place.size());
    // Both rectangles begin at zero, so this compares sizes alone. A group that was moved passes,
    // one that was stretched doesn't.
    if (isPlacedAnew && shape.has(Shape::Group) && !isNear(now, before))
        return false;
    // Old programs get the outline of some as it is seen, which lies in another place than one that is turned.
    const auto isTurnedBy = [&shape](double degrees) { return std::abs(std::remainder(degrees - shape.degrees(), 360)) < 1; };
    // remainder() brings the difference into the range from -180 to 180, so 359.5 and 0 are half a
    // degree apart and count as equal. The negated angle is accepted as well as the kept one.
    if (isPlacedAnew && !isTurnedBy(facts.degrees) && !isTurnedBy(-facts.degrees))
        return false;
    xml::Writer &w = part.w;
    // Keeps the alternatives whole, with the form for other programs, instead of writing the
    // chosen one alone. That needs the same shape id as before: the forms are changed in just the
    // place and the names.
    if (hasAlternatives && !texts && facts.id == part.shapeId(shape.number)) {
        xml::Writer properties;
        // writeProperties() writes to part.w, so an empty writer stands in for it during the call.
        // The second swap has to follow before anything else is written, or the slide would go on
        // in the wrong writer.
        std::swap(w, properties);
        writeProperties(part, shape, facts.title, kept.adopted(part, facts.extensions));
        std::swap(w, properties);
        dml::CommonMarkup common { {}, xml::Element("p:cNvPr") };
        if (isPlacedAnew)
            common.place = QRectF(shape.place.topLeft() * kEmuPerUnit, now.size());
        const QByteArray left = dml::changedForms(whole, common);
        common.names = xml::Element::parse(properties.finish());
        if (left.isNull() || common.names.isNull())
            return false;
        // The names go in after adopted() has run over the rest. Their ids belong to `part`
        // already and would not be found among the kept relationships.
        w.raw(dml::changedForms(kept.adopted(part, left), common));
        return true;
    }
    xml::Reader r(markup);
    if (!r.readRoot())
        return false;
    bool isStarted = false;
    // Read now, while the reader stands on the root; in the loops below it stands on children.
    const bool isLikeBackground = r.boolean("useBgFill"_x);
    // Opens the element and leaves it open for the children that follow; it is closed after the
    // loop. Names, links and role come from the records, with the kept title, extensions and locks
    // added.
    const auto start = [&](const char *element, const char *names) {
        isStarted = true;
        w.start(element);
        if (isLikeBackground)
            w.attribute("useBgFill", true);
        w.start(names);
        for (xml::Children child(r); child.next();) {
            if (r.name() == "cNvPr"_x)
                writeProperties(part, shape, facts.title, kept.adopted(part, facts.extensions));
            else if (r.name() == "nvPr"_x)
                writeRole(part, shape, keptRole(part, kept, r, !texts));
            else if (r.name() == "cNvCxnSpPr"_x)
                writeConnectorRole(part, shape, locksOf(r));
            else
                w.raw(kept.adopted(part, r.fragment()));
        }
        w.end();
    };
    // The element itself goes by names of its own, but what is inside tells its kind.
    for (xml::Children child(r); child.next();) {
        // The first child decides the kind and has to be one of these four. With another one, such
        // as nvContentPartPr, the function returns false before anything is written.
        if (r.name() == "nvSpPr"_x)
            start("p:sp", "p:nvSpPr");
        else if (r.name() == "nvCxnSpPr"_x)
            start("p:cxnSp", "p:nvCxnSpPr");
        else if (r.name() == "nvPicPr"_x)
            start("p:pic", "p:nvPicPr");
        else if (r.name() == "nvGraphicFramePr"_x)
            start("p:graphicFrame", "p:nvGraphicFramePr");
        else if (!isStarted)
            return false;
        else if (r.name() == "spPr"_x && isPlacedAnew)
            writeLook(part, kept, r, shape);
        else if (r.name() == "xfrm"_x && isPlacedAnew)
            writeTransform(w, "p:xfrm", shape);
        else
            w.raw(kept.adopted(part, r.fragment()));
    }
    if (isStarted)
        w.end();
    return isStarted;
}

// Writes the kept element as a whole. False means that nothing was written, because there is no
// markup or a picture or object it needs is gone from the deck.
bool writeKeptBackground(Part &part, const Shape &background)
{
    const KAdditionImporter kept(keptOf(part, background));
    const QByteArray markup = kept && kept.hasAddressed(part.deck) ? kept.element() : QByteArray();
    if (!markup.isEmpty())
        part.w.raw(kept.adopted(part, markup));
    return !markup.isEmpty();
}

// Gives the title from the group's own nvGrpSpPr, not from its members. It is empty when nothing
// is kept or the markup can't be read.
QString keptGroupTitle(const Part &part, const Shape &group)
{
    const KAdditionImporter kept(keptOf(part, group));
    xml::Reader r(kept.markup());
    QString title;
    if (!kept || !r.readRoot())
        return title;
    for (xml::Children child(r); child.next();) {
        if (r.name() != "nvGrpSpPr"_x)
            continue;
        for (xml::Children names(r); names.next();) {
            if (r.name() == "cNvPr"_x)
                title = r.string("title"_x);
        }
    }
    return title;
}

// Writes the children of grpSpPr without the element around them, so the caller must have it open.
// The place is left to the caller as well, since xfrm is skipped.
void writeKeptGroupLook(Part &part, const Shape &group)
{
    const KAdditionImporter kept(keptOf(part, group));
    xml::Reader r(kept.markup());
    if (!kept || !r.readRoot())
        return;
    for (xml::Children child(r); child.next();) {
        if (r.name() != "grpSpPr"_x)
            continue;
        for (xml::Children look(r); look.next();) {
            if (r.name() != "xfrm"_x)
                part.w.raw(kept.adopted(part, r.fragment()));
        }
    }
}

// ---- Layouts ----

KSlideLayoutImporter::KSlideLayoutImporter(const KAdditionImporter &kept)
{
    // Takes the layout apart without writing anything. Background, shapes and rest remain as they
    // were kept, with the ids of the kept package, so they have to go through adopted() before
    // they are written.
    xml::Reader r(kept.markup());
    if (!kept || !r.readRoot())
        return;
    type = r.string("type"_x);
    // Shown unless the markup says otherwise, hence the default of true.
    showsMasterShapes = r.boolean("showMasterSp"_x, true);
    for (xml::Children child(r); child.next();) {
        if (r.name() != "cSld"_x) {
            rest.push_back(r.fragment());
            continue;
        }
        name = r.string("name"_x);
        for (xml::Children inner(r); inner.next();) {
            if (r.name() == "bg"_x)
                background = r.fragment();
            if (r.name() != "spTree"_x)
                continue;
            for (xml::Children shape(r); shape.next();) {
                // These describe the shape tree itself. What is left are the shapes on the layout.
                if (r.name() == "nvGrpSpPr"_x || r.name() == "grpSpPr"_x || r.name() == "extLst"_x)
                    continue;
                const QByteArray markup = r.fragment();
                const ShapeFacts facts(markup);
                shapes.push_back({ facts.id, facts.mark, facts.place, markup });
            }
        }
    }
}

// An entry without a placeholder mark is something that the layout draws itself.
bool KSlideLayoutImporter::hasDrawing() const
{
    return std::any_of(shapes.begin(), shapes.end(), [](const Entry &entry) { return !entry.mark; });
}

// ---- Colours ----

static constexpr const char *kMapped[]
    = { "bg1", "tx1", "bg2", "tx2", "accent1", "accent2", "accent3", "accent4", "accent5", "accent6", "hlink", "folHlink" };
// Has the same order as kMapped and is used where a map has an empty entry: bg1 at 0 then leads to
// lt1, tx1 at 1 to dk1.
static constexpr const char *kUsual[]
    = { "lt1", "dk1", "lt2", "dk2", "accent1", "accent2", "accent3", "accent4", "accent5", "accent6", "hlink", "folHlink" };

// Writes attributes alone, so the element of the map must have been started and have no content
// yet.
void writeColorMap(xml::Writer &w, const ColorMap &map)
{
    for (size_t i = 0; i < std::size(kMapped); ++i)
        w.attribute(kMapped[i], map[i].isEmpty() ? QByteArray(kUsual[i]) : map[i]);
}

// The names follow the order of the theme, dark before light, which themeColorsOf() has to share.
// kMapped has light first, so its positions can't be used here.
void writeColors(xml::Writer &w, const ColorScheme &colors, const QString &name)
{
    static constexpr const char *names[] = { "a:dk1", "a:lt1", "a:dk2", "a:lt2", "a:accent1", "a:accent2", "a:accent3", "a:accent4", "a:accent5", "a:accent6", "a:hlink", "a:folHlink" };
    const std::array<uint32_t, 12> all = themeColorsOf(colors.data());
    w.start("a:clrScheme").attribute("name", name);
    for (size_t i = 0; i < all.size(); ++i) {
        const QRgb rgb = all[i] & 0xFFFFFF;
        w.start(names[i]);
        // The top byte is masked off and the number filled up to six digits: 0xFF becomes
        // "0000FF".
        w.empty("a:srgbClr").attribute("val", QByteArray::number(rgb, 16).rightJustified(6, '0').toUpper());
        w.end();
    }
    w.end();
}

namespace {

/// The colours of a theme by name, and where they stand in it.
struct ThemeColors {
    explicit ThemeColors(const QByteArray &theme);
    QHash<QByteArray, QRgb> colors;
    // Offset and length of the clrScheme element in bytes of the markup given to the constructor.
    // They hold for exactly these bytes; a size of 0 means that there is none.
    int start = 0, size = 0;
};

ThemeColors::ThemeColors(const QByteArray &theme)
{
    xml::Reader r(theme);
    if (!r.readRoot())
        return;
    const auto readScheme = [&] {
        const std::string_view whole = r.whole();
        start = int(whole.data() - r.document().constData());
        size = int(whole.size());
        for (xml::Children entry(r); entry.next();) {
            const std::string_view name = r.localName();
            for (xml::Children color(r); color.next();) {
                const bool isOfSystem = r.name() == "sysClr"_x;
                // A system colour has its name in val and the last seen value in lastClr, so the
                // latter is read. Text that is no hexadecimal number becomes 0.
                const uint rgb = r.string(isOfSystem ? "lastClr"_x : "val"_x).toUInt(nullptr, 16);
                colors.insert(QByteArray(name.data(), int(name.size())), rgb);
            }
        }
    };
    for (xml::Children elements(r); elements.next();) {
        // The scheme may be a direct child of the root or lie inside themeElements; both are
        // looked for.
        if (r.name() == "clrScheme"_x) // of a slide
            readScheme();
        if (r.name() != "themeElements"_x)
            continue;
        for (xml::Children scheme(r); scheme.next();) {
            if (r.name() == "clrScheme"_x)
                readScheme();
        }
    }
}

}

// Begins with the map of the theme above and replaces it if the page has one of its own. Then the
// colours of the records are compared with those that map and theme lead to; a single difference
// makes the records' scheme win.
KeptTheme::KeptTheme(const Page &page, const ColorScheme &colors, const KeptTheme &above)
    : m_kept(page.record.find(RtLaterTheme))
    , m_map(above.m_map)
    , m_colors(colors)
{
    // Positions in kMapped for the eight colours of a scheme: the first six are bg1 to accent2,
    // then 10 and 11 for hlink and folHlink. accent3 to accent6 have no counterpart.
    constexpr size_t InScheme[] = { 0, 1, 2, 3, 4, 5, 10, 11 };
    const Record map = page.record.find(RtLaterColorMap);
    xml::Reader r(QByteArray(map.data, map.size));
    const auto readMap = [&] {
        for (size_t i = 0; i < m_map.size(); ++i)
            m_map[i] = r.string(xml::nameCode(kMapped[i])).toLatin1();
    };
    if ((m_kept || above) && map && r.readRoot()) {
        if (r.name() != "clrMapOvr"_x)
            readMap();
        else {
            // An override without overrideClrMapping, such as one that names the master's map,
            // leaves the map from above in place.
            for (xml::Children own(r); own.next();) {
                if (r.name() == "overrideClrMapping"_x)
                    readMap();
            }
        }
    }
    // A page without colours of its own in a theme is compared with the theme above.
    ThemeColors known(m_kept.markup());
    if (known.colors.isEmpty())
        known = ThemeColors(above.m_kept.markup());
    for (size_t i = 0; (m_kept || above) && i < colors.size(); ++i) {
        const QByteArray name = m_map[InScheme[i]].isEmpty() ? QByteArray(kUsual[InScheme[i]]) : m_map[InScheme[i]];
        // If the map leads bg1 to dk1, the first colour of the scheme is compared with dk1 and not
        // with the usual lt1. A name missing from the theme counts as 0, so it differs from
        // anything but black.
        m_hasOtherColors = m_hasOtherColors || (known.colors.value(name) ^ colors[i]) & 0xFFFFFF;
    }
    // The map was made for the kept colours. markup() puts the records' scheme in their place, and
    // to that the usual names belong, which empty entries stand for.
    if (m_hasOtherColors)
        m_map = {};
}

// The scheme is exchanged before the ids are adopted, because the offsets in `place` were taken
// from the unchanged markup.
QByteArray KeptTheme::markup(Part &part) const
{
    QByteArray markup = m_kept.markup();
    const ThemeColors place(markup);
    if (m_hasOtherColors && place.size) {
        xml::Writer w;
        // An empty writer gives just what a document begins with. That much is cut off below,
        // since the scheme goes into the middle of a document.
        const QByteArray head = xml::Writer().finish();
        writeColors(w, m_colors);
        markup.replace(place.start, place.size, w.finish().mid(head.size()));
    }
    return m_kept.adopted(part, markup);
}

QString KeptTheme::font(bool ofTitles) const
{
    xml::Reader r(m_kept.markup());
    const uint64_t path[] = { "themeElements"_x, "fontScheme"_x, ofTitles ? "majorFont"_x : "minorFont"_x, "latin"_x };
    if (!m_kept || !r.readRoot())
        return {};
    // Each round goes one level deeper, looking through the children until the name turns up. If a
    // step is missing, the font is empty.
    for (const uint64_t name : path) {
        xml::Children child(r);
        do {
            if (!child.next())
                return {};
        } while (r.name() != name);
    }
    return r.string("typeface"_x);
}

// ---- Text styles ----

static bool isLike(xml::Reader &r, const LevelFormat &level, const Deck &deck, const ThemeFonts &theme)
{
    constexpr int UsualSize = 1800, Rounding = 50; // records have whole points
    const KSpanPropImp &f = level.characters;
    const QString font = f.has(KSpanPropImp::Font) ? deck.font(f.font).name : QString();
    for (xml::Children child(r); child.next();) {
        if (r.name() != "defRPr"_x)
            continue;
        // The markup counts in hundredths of a point. For 18 points in the records, 1850 still
        // passes (50 apart) and 1860 doesn't. A size that the markup leaves out counts as 1800.
        if (f.has(KSpanPropImp::Size) && std::abs(int(r.integer("sz"_x, UsualSize)) - f.size * 100) > Rounding)
            return false;
        if (f.has(KSpanPropImp::Bold) && r.boolean("b"_x) != bool(f.styles & KSpanPropImp::Bold))
            return false;
        for (xml::Children part(r); part.next();) {
            const QString typeface = r.name() == "latin"_x ? r.string("typeface"_x) : QString();
            // A typeface with '+' refers to the theme, so the theme's Latin font is compared in
            // its place. Where either side names no font, there is no comparison.
            const QString said = typeface.startsWith(QLatin1Char('+')) ? theme.latin : typeface;
            if (!said.isEmpty() && !font.isEmpty() && said.compare(font, Qt::CaseInsensitive))
                return false;
        }
    }
    return true;
}

// Returns the kept levels of the style with ids for `part`. It is all or nothing: if one level
// differs from the records in size, bold or font, the result is empty and the caller has to write
// the levels from the records.
QByteArray keptTextLevels(Part &part, const KAdditionImporter &kept, const char *style, const TextLevels &levels, const ThemeFonts &theme)
{
    QByteArray out;
    xml::Reader r(kept.markup());
    if (!kept || !r.readRoot())
        return {};
    bool isSame = true;
    const size_t known = qstrcmp(style, "titleStyle") ? levels.size() : 1; // records have one level of titles
    const auto readLevels = [&] {
        for (xml::Children level(r); level.next();) {
            const std::string_view name = r.localName(); // of the level, as long as it isn't read
            // "lvl1pPr" gives '1' - '1' = 0 and "lvl9pPr" gives 8. In "defPPr" the fourth letter
            // is 'P', which gives 31. Numbers from `known` on have nothing in the records to
            // compare with and are taken as they are.
            const size_t number = name.size() > 3 ? size_t(name[3] - '1') : known;
            const QByteArray markup = r.fragment();
            xml::Reader inner(markup);
            isSame = isSame && (number >= known || (inner.readRoot() && isLike(inner, levels[number], part.deck, theme)));
            out += kept.adopted(part, markup);
        }
    };
    // The root can be the style itself, and its levels are then direct children. Otherwise the
    // style is looked for by name among the children of the root.
    if (r.name() == "notesStyle"_x || r.name() == "defaultTextStyle"_x) { // alone, as we write them
        readLevels();
        return isSame ? out : QByteArray();
    }
    for (xml::Children child(r); child.next();) {
        if (r.name() == xml::nameCode(style))
            readLevels();
    }
    return isSame ? out : QByteArray();
}

}
