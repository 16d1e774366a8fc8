/*
 * Reads and writes the content of graphic frames. Contents whose uri was registered go through the
 * reader and writer of their kind; others are kept as markup, and the frame shows a picture found
 * in the object, in the page's old drawing or beside the object's data. On writing, kept markup
 * gets its own picture, then the frame's present look, then fresh picture ids, in that order.
 * Diagrams and old drawings are looked up separately by findFrameShapes, which yields the markup
 * of their shapes.
 */
#include "core/markup/graphic_data.h"

#include "core/base/compound_file.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/drawing/shape_data.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/svg.h"
#include "core/drawing/theme.h"
#include "core/markup/dml_names.h"
#include "core/markup/old_diagram.h"
#include "core/markup/shape_look.h"
#include "core/markup/shape_markup.h"
#include "core/store/raw_parts.h"

#include <QtEndian>

#include <functional>
#include <map>

namespace dml {

using namespace drawing;

namespace {

// One content that this program understands. The uri is the key; the writer may be empty, and such
// content is then only read.
struct Kind {
    QString uri;
    GraphicReader reader;
    GraphicWriter writer;
};

// Created at the first call, so registration works at start-up whatever the order in which static
// objects are set up.
std::vector<Kind> &kinds()
{
    static std::vector<Kind> list;
    return list;
}

// The word under which keepMarkup and keptMarkup are called here; isGraphicFrame knows a kept
// object by it, so all must stay the same.
const QString kPlace = QStringLiteral("graphicData");

// Needs c.pictures, which callers check first. Without bytes, or when the store refuses them, the
// frame keeps the picture it had.
void showPicture(ReadContext &c, const zbase::ByteSourcePtr &bytes, AbstractShape *frame)
{
    BlipAtomPtr atom;
    if (!bytes || FAILED(c.pictures->pictureStore()->create(BlipUnknown, bytes, atom.put())))
        return;
    Fill picture(FillPicture);
    picture.setBlip(Blip(atom.get()));
    picture.setStretched(true);
    frame->setPicture(picture);
}

/// The picture of an object that only the page's old drawing shows: its shape has the id that the object names.
void readOldPicture(ReadContext &c, const QString &shapeId, AbstractShape *frame)
{
    // The package may be absent, as may the old drawing; then there is nothing to read.
    const opc::Relationship *drawing = c.package ? c.package->relationships(c.part).first("vmlDrawing") : nullptr;
    xml::Reader reader(drawing ? c.package->read(drawing->target) : QByteArray());
    if (!drawing || !c.pictures || !reader.readRoot())
        return;
    for (xml::Children shape(reader); shape.next();) {
        // One that has a name shows that as its id.
        if (reader.string("id"_x) != shapeId && reader.string(xml::Ns::Other, "spid"_x) != shapeId)
            continue;
        for (xml::Children part(reader); part.next();) {
            // The number belongs to the relationships of the old drawing, not to those of the
            // page.
            const opc::Relationship *way = reader.name() == "imagedata"_x
                ? c.package->relationships(drawing->target).find(reader.string(xml::Ns::Other, "relid"_x))
                : nullptr;
            const auto bytes = way ? c.package->source(way->target) : nullptr;
            showPicture(c, bytes, frame);
        }
    }
}

/// Embedded objects bring a picture of themselves.
void readStandIn(ReadContext &c, AbstractShape *frame)
{
    // Goes down through all elements until it meets a look or a picture, since the picture may lie
    // at different depths. A picture within the object comes after the attribute that names the
    // old one and so replaces it.
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.has("spid"_x))
            readOldPicture(c, c.xml.string("spid"_x), frame);
        // Elements called spPr occur in other namespaces too; only that of the presentation
        // describes the frame.
        if (c.xml.name() == "spPr"_x && c.xml.ns() == xml::Ns::Presentation) {
            const ShapeLook look = readShapeLook(c);
            // Parts that the look leaves out don't reset what the frame already has.
            if (!look.fill.isNull())
                frame->setFill(look.fill);
            if (!look.outline.isNull())
                frame->setOutline(look.outline);
            if (!look.effects.isNull())
                frame->setEffects(look.effects);
            if (!look.scene3D.isNull())
                frame->setScene3D(look.scene3D);
            if (!look.shape3D.isNull())
                frame->setShape3D(look.shape3D);
            continue;
        }
        if (c.xml.name() != "blipFill"_x) {
            readStandIn(c, frame);
            continue;
        }
        const Fill picture = readFill(c);
        // A fill without an image must not displace a picture found before.
        if (picture.blip().blipAtom())
            frame->setPicture(picture);
    }
}

/// What its program cuts off such a picture. The size counts only where the frame has none.
void placeStoredPicture(const QByteArray &place, AbstractShape *frame)
{
    // Offsets in bytes of 32-bit numbers, lowest byte first. A number beyond the end reads as 0,
    // so data that are too short give an empty size and change nothing.
    constexpr int Width = 20, Height = 24, ScaleX = 44, ScaleY = 48, Left = 52, Top = 56, Right = 60, Bottom = 64;
    constexpr double WholeScale = 1000;
    const auto number = [&place](int at) { return double(at + 4 <= place.size() ? qFromLittleEndian<qint32>(place.constData() + at) : 0); };
    const QRectF whole(0, 0, number(Width), number(Height)), seen = whole.adjusted(number(Left), number(Top), -number(Right), -number(Bottom));
    // Leaves out sizes of zero, negative cuts, which would reach outside the picture, and cuts
    // that leave nothing to see.
    if (whole.isEmpty() || !whole.contains(seen) || seen.isEmpty())
        return;
    Fill picture = frame->picture();
    // The cuts become shares of the whole: 500 off the left of a width of 2000 is 0.25.
    picture.setSourceRectangle({ number(Left) / whole.width(), number(Top) / whole.height(), number(Right) / whole.width(), number(Bottom) / whole.height() });
    frame->setPicture(picture);
    if (frame->extents().isEmpty())
        frame->setExtents(QSizeF(seen.width() * number(ScaleX), seen.height() * number(ScaleY)) / WholeScale * EmuPerTwip);
}

/// Some programs keep an object's picture beside its data only.
void readStoredPicture(ReadContext &c, AbstractShape *frame)
{
    constexpr int Header = 8;
    // The last data found to have no picture, so that the next object with the same data needn't
    // read and parse them again. Being weak, it doesn't keep the data alive.
    static thread_local std::weak_ptr<const zbase::ByteSource> without; // many objects may share one
    for (const zav::RawParts::Part &part : c.raw ? c.raw->parts() : std::vector<zav::RawParts::Part>()) {
        const bool mayHave = part.contentType.endsWith(QLatin1String(".oleObject")) && without.lock() != part.bytes;
        const QByteArray data = mayHave ? part.bytes->read() : QByteArray();
        const auto root = isCompoundFile(data) ? readCompoundFile(data) : nullptr;
        const auto stream = root ? root->find(QStringLiteral("\3META")) : nullptr;
        const QByteArray metafile = stream && stream->data ? gblBytes(stream->data.get()).mid(Header) : QByteArray();
        if (metafile.isEmpty()) {
            // Parts that weren't looked into leave the note as it is.
            without = mayHave ? part.bytes : without.lock();
            continue;
        }
        showPicture(c, zbase::byteSource(metafile), frame);
        const auto place = root->find(QStringLiteral("\3PIC"));
        // The cuts make sense only once the picture was accepted, as they change the fill that
        // showPicture has set.
        if (place && place->data && frame->picture().blip().blipAtom())
            placeStoredPicture(gblBytes(place->data.get()), frame);
        // The first part with a picture settles it.
        return;
    }
}

}

// Registering a uri again replaces its reader and writer in place. The order of registration is
// also the order in which writeGraphicData tries the writers.
void registerGraphicData(const QString &uri, GraphicReader reader, GraphicWriter writer)
{
    for (Kind &kind : kinds()) {
        if (kind.uri == uri) {
            kind = { uri, std::move(reader), std::move(writer) };
            return;
        }
    }
    kinds().push_back({ uri, std::move(reader), std::move(writer) });
}

void readGraphicData(ReadContext &c, AbstractShape *frame)
{
    const QString uri = c.xml.string("uri"_x);
    for (const Kind &kind : kinds()) {
        if (kind.uri != uri)
            continue;
        for (xml::Children content(c.xml); content.next();) {
            if (!frame->hasGraphicData() && !frame->isGroupShape()) // one more would cover it, and not be saved
                kind.reader(c, frame);
        }
        return;
    }
    // Taken as a copy of the text, because it is needed twice: to be kept, and to be searched for
    // a picture with a reader of its own.
    const QByteArray markup = c.xml.fragment();
    // Zooms show a slide by its number, which is another one's elsewhere. Programs write them with a form for others, where the number is kept right.
    if (!markup.contains("ZmObj"))
        keepMarkup(c, "graphicData", markup, uri);
    xml::Reader reader(markup);
    if (!reader.readRoot())
        return;
    // Same package and part as outside, so relationship ids inside the markup still resolve.
    ReadContext inner { reader, c.package, c.part, c.pictures };
    readStandIn(inner, frame);
    // The last resort, when neither the object nor the old drawing gave an image. It takes the
    // outer context, as the raw parts weren't handed to the inner one.
    if (c.pictures && !frame->picture().blip().blipAtom())
        readStoredPicture(c, frame);
}

// Empty until setDiagramDrawer is called; findDiagramDrawing checks for that before it calls it.
static DiagramDrawer &diagramDrawer()
{
    static DiagramDrawer drawer;
    return drawer;
}

void setDiagramDrawer(DiagramDrawer drawer)
{
    diagramDrawer() = std::move(drawer);
}

namespace {

/// Words of a diagram that lead somewhere.
struct LinkedWords {
    int id, length; ///< where the markup names the relationship
    QByteArray text;
};

}

// Finds linked runs by searching the text instead of parsing it, since withLinksOfModel needs byte
// positions to cut at. The prefixes a: and r: must therefore be written just so.
static std::vector<LinkedWords> linkedWords(const QByteArray &markup)
{
    std::vector<LinkedWords> all;
    for (int end, run = markup.indexOf("<a:r>"); run >= 0; run = markup.indexOf("<a:r>", end)) {
        end = markup.indexOf("</a:r>", run);
        if (end < 0)
            break;
        const QByteArray words = markup.mid(run, end - run);
        // The 6 skips r:id=" and leads to the value. Not found gives -1 + 6 = 5, which the test
        // for at least 6 below rejects.
        const int link = words.indexOf("<a:hlinkClick "), id = words.indexOf("r:id=\"", std::max(link, 0)) + 6;
        // An empty value has length 0, and its position is that of the closing quote. The text
        // starts at <a:t>, so that run properties, which may differ between drawing and data,
        // don't disturb the comparison.
        if (link >= 0 && id >= 6)
            all.push_back({ run + id, words.indexOf('"', id) - id, words.mid(words.indexOf("<a:t>")) });
    }
    return all;
}

/// Some programs leave out where the links of a drawing lead. The data tell it at the same words.
static QByteArray withLinksOfModel(const QByteArray &drawing, const QByteArray &model)
{
    // The same words may be linked several times, so each entry is erased once used and the next
    // occurrence gets the next link.
    std::multimap<QByteArray, LinkedWords> known;
    for (const LinkedWords &words : linkedWords(model))
        known.emplace(words.text, words);
    QByteArray out;
    int done = 0;
    for (const LinkedWords &words : linkedWords(drawing)) {
        const auto same = known.lower_bound(words.text); // the first of several
        // Links that already name a relationship stay as they are, as do words that the data don't
        // have.
        if (words.length || same == known.end() || same->first != words.text)
            continue;
        // Copies the drawing up to the empty value and puts the id from the data there, so r:id=""
        // becomes r:id="rId3", say. The next piece then starts at the closing quote.
        out.append(drawing.constData() + done, words.id - done).append(model.constData() + same->second.id, same->second.length);
        done = words.id;
        known.erase(same);
    }
    return out + drawing.mid(done);
}

// The view points into the reader's document, so those bytes must outlive it.
std::string_view drawingOfDiagram(xml::Reader data)
{
    const std::vector<std::string_view> ids = data.readRoot() ? data.valuesOf("dataModelExt"_x, "relId"_x) : std::vector<std::string_view>();
    return ids.empty() ? std::string_view() : ids.front();
}

// The reader stands on the element that names the diagram's parts: dm for the data, lo, qs and cs
// for what the drawer needs besides. A stored drawing with shapes is preferred; without one the
// diagram is drawn anew from the data if a drawer is set.
static FrameShapes findDiagramDrawing(const ReadContext &c, xml::Reader &ids, const QSizeF &size, const AbstractShape *page)
{
    const opc::Relationships &relationships = c.package->relationships(c.part);
    // Absent and external parts both give an empty name.
    const auto partOf = [&](uint64_t which) {
        const opc::Relationship *way = relationships.find(ids.relation(which));
        return way && !way->external ? way->target : QString();
    };
    const QString data = partOf("dm"_x);
    const QByteArray model = c.package->read(data);
    const std::string_view id = drawingOfDiagram(xml::Reader(model));
    const opc::Relationship *way = relationships.find(QString::fromUtf8(id.data(), int(id.size())));
    // In files that lost the drawing its number may lead to something else by now.
    if (way && (way->external || !opc::Relationships::isType(*way, "diagramDrawing")))
        way = nullptr;
    const QByteArray drawing = way ? c.package->read(way->target) : QByteArray();
    // Some programs leave the drawing to whoever reads the file, or write an empty one.
    const bool hasShapes = drawing.contains(":sp ") || drawing.contains(":sp>");
    // Ids filled in from the data count among the relationships of the data part, so that part is
    // returned in place of the drawing's.
    if (hasShapes && drawing.contains(" r:id=\"\"") && c.package->relationships(way->target).isEmpty())
        return { withLinksOfModel(drawing, model), data, way->id, c.package->read(partOf("qs"_x)), model };
    // A drawing without shapes is still better than nothing when nobody can draw the diagram.
    if (hasShapes || (!drawing.isEmpty() && !diagramDrawer()))
        return { drawing, way->target, way->id, c.package->read(partOf("qs"_x)), model };
    if (model.isEmpty() || !diagramDrawer())
        return {};
    const DiagramParts parts { model, c.package->read(partOf("lo"_x)), c.package->read(partOf("qs"_x)), c.package->read(partOf("cs"_x)) };
    return { diagramDrawer()(parts, size, page), data, way ? way->id : QString(), parts.style, model };
}

// Shapes that can stand for a frame's content, with the part that their relationships belong to.
// Empty for registered kinds, which their own readers handle, and for content that is neither a
// diagram nor an old drawing.
FrameShapes findFrameShapes(const ReadContext &c, const AbstractShape *page)
{
    static const QString base = QStringLiteral("http://schemas.openxmlformats.org/drawingml/2006/");
    // A copy, so the caller's reader stays where it is.
    xml::Reader ahead = c.xml;
    QSizeF size;
    for (xml::Children child(ahead); c.package && child.next();) {
        // The size has to be met before the graphic, as the search ends there and hands it on.
        if (ahead.name() == "xfrm"_x) {
            for (xml::Children part(ahead); part.next();) {
                if (ahead.name() == "ext"_x)
                    size = QSizeF(double(ahead.integer("cx"_x)), double(ahead.integer("cy"_x)));
            }
        }
        if (ahead.name() != "graphic"_x)
            continue;
        for (xml::Children data(ahead); data.next();) {
            const QString uri = ahead.string("uri"_x);
            for (const Kind &kind : kinds()) {
                if (kind.uri == uri)
                    return {};
            }
            for (xml::Children content(ahead); content.next();) {
                if (uri == base + QLatin1String("diagram"))
                    return findDiagramDrawing(c, ahead, size, page);
                const opc::Relationship *old = ahead.name() == "legacyDrawing"_x ? c.package->relationships(c.part).first("vmlDrawing") : nullptr;
                if (old && !old->external)
                    return { oldDiagramShapes(*c.package, old->target, ahead.string("spid"_x), size), old->target, {} };
                // Only the first element of the content decides.
                return {};
            }
        }
    }
    return {};
}

bool isGraphicFrame(const AbstractShape *shape)
{
    if (shape->hasGraphicData())
        return true;
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (part.owner == kPlace)
            return true;
    }
    return false;
}

/// Old pages show objects through a drawing of their own. A copied object has left that behind, so each brings its
/// picture itself, as newer files have it.
static void addOwnPicture(WriteContext &c, const AbstractShape *frame, QByteArray &markup)
{
    const IKBlipAtom *picture = frame->picture().blip().blipAtom();
    xml::Reader reader(markup);
    // Only needed when a file with pictures is written and the frame has one to give.
    if (!c.withPictures || !c.package || !picture || !reader.readRoot())
        return;
    if (!xml::Children(reader).next() || reader.name() != "oleObj"_x || !reader.has("spid"_x))
        return;
    const std::string_view shape = reader.raw("spid"_x), whole = reader.whole();
    // The last closing tag is the object's own, and the picture goes in front of it. An object
    // closed in its start tag has none and is left alone.
    const size_t end = whole.rfind("</");
    if (end == std::string_view::npos)
        return;
    for (xml::Children part(reader); part.next();) {
        // It already brings a picture of its own, so the reference to the old drawing stays too.
        if (reader.name() == "pic"_x)
            return;
    }
    const Transform2D *place = frame->transform2D();
    const QByteArray image = c.relate(const_cast<IKBlipAtom *>(picture)).toUtf8();
    const auto number = [](double value) { return QByteArray::number(qint64(value)); };
    // Positions are measured in the reader's document, which keeps the old bytes while markup is
    // changed.
    const char *const begin = reader.document().constData();
    markup.insert(int(whole.data() + end - begin),
        "<p:pic><p:nvPicPr><p:cNvPr id=\"0\" name=\"\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:embed=\"" + image
            + "\"/><a:stretch><a:fillRect/></a:stretch></p:blipFill><p:spPr><a:xfrm><a:off x=\"" + number(place ? frame->offset().x() : 0)
            + "\" y=\"" + number(place ? frame->offset().y() : 0) + "\"/><a:ext cx=\"" + number(frame->extents().width()) + "\" cy=\""
            + number(frame->extents().height()) + "\"/></a:xfrm><a:prstGeom prst=\"rect\"><a:avLst/></a:prstGeom></p:spPr></p:pic>");
    // The attribute stands in front of the inserted picture, so its old position still holds.
    // Removed are the blank before the name, the name, the value and both quotes: for a two-letter
    // value, 10 characters.
    const int value = int(shape.data() - begin), name = markup.lastIndexOf("spid", value) - 1;
    markup.remove(name, value + int(shape.size()) + 1 - name);
}

namespace {

/// What an object says of its picture and the frame around it, and where.
struct PictureLook {
    explicit PictureLook(xml::Reader reader)
    {
        if (reader.readRoot())
            find(reader);
    }

    ShapeLook frame;
    Fill picture;
    // Where the elements stand in the reader's document; valid only as long as its bytes are.
    std::string_view framePlace, picturePlace;
    // With more than one, the last found is what the fields hold. The counts let the caller notice
    // that the choice is not clear.
    int frames = 0, pictures = 0;

private:
    void find(xml::Reader &reader)
    {
        for (xml::Children child(reader); child.next();) {
            ReadContext c { reader };
            if (reader.name() == "spPr"_x && reader.ns() == xml::Ns::Presentation) {
                ++frames;
                framePlace = reader.whole();
                frame = readShapeLook(c);
            } else if (reader.name() == "blipFill"_x && reader.ns() == xml::Ns::Presentation) {
                ++pictures;
                picturePlace = reader.whole();
                picture = readFill(c);
            } else {
                // Looks and pictures aren't searched any further, only what lies around them.
                find(reader);
            }
        }
    }
};

/// Crop, brightness and the like, whatever the picture shows.
Fill withoutImage(Fill picture)
{
    // Two fills can then be compared by their settings alone, without the image making a
    // difference.
    Blip blip = picture.blip();
    blip.setBlipAtom(nullptr);
    picture.setBlip(blip);
    return picture;
}

}

/// The look of an object belongs to the picture that it brings along. False where nobody could tell which one that is.
static bool updatePictureLook(WriteContext &c, const AbstractShape *frame, QByteArray &markup)
{
    const auto written = [&c](opc::PackageWriter *package, const std::function<void(WriteContext &)> &write) {
        xml::Writer out;
        WriteContext own { out, package, c.part, std::move(c.relationships) }; // a copy for each object of a page took minutes
        write(own);
        // Must be handed back, or the relationships that were moved into the inner context would
        // be lost to the page.
        c.relationships = std::move(own.relationships);
        // An empty document shows how long the writer's opening is, and that much is cut off the
        // front.
        return out.finish().mid(xml::Writer().finish().size()); // stands inside a document
    };
    const auto writtenFrame = [&written](const ShapeLook &look, opc::PackageWriter *package) {
        return written(package, [&look](WriteContext &own) { writeShapeLook(own, "p:spPr", look); });
    };
    const auto writtenPicture = [&written](const Fill &picture, opc::PackageWriter *package) {
        return written(package, [&picture](WriteContext &own) { writePictureFill(own, "p:blipFill", picture); });
    };
    // Takes over just the five parts that a frame can change; the transform of the target stays.
    const auto take = [](ShapeLook &to, const ShapeLook &from) {
        to.fill = from.fill;
        to.outline = from.outline;
        to.effects = from.effects;
        to.scene3D = from.scene3D;
        to.shape3D = from.shape3D;
    };
    const ShapeData &data = frame->data();
    ShapeLook own;
    own.fill = data.fill;
    own.outline = data.outline;
    own.effects = data.effects;
    own.scene3D = data.scene3D;
    own.shape3D = data.shape3D;
    Fill picture = withDrawnColors(frame->picture(), frame->colorScheme());
    if (!picture.isStretched()) // from an old drawing, which says nothing of it
        picture.setStretched(true);
    if (!c.package) { // only compared
        // Nothing is stored in this case, so the look is merely appended, which makes a changed
        // look show up as different markup.
        markup += writtenFrame(own, nullptr) + writtenPicture(withoutImage(picture), nullptr);
        return true;
    }
    xml::Reader all(markup);
    if (!markup.contains("oleObj") || !all.readRoot())
        return true;
    // Others would go by the alternatives, such as the page's old drawing, which show it as it was.
    QByteArray changed = all.withoutAlternatives();
    // Where no version without alternatives is to be had, the markup as it stands still serves for
    // comparing; a needed change then fails further down.
    const xml::Reader reader(changed.isNull() ? markup : changed);
    PictureLook look(reader);
    // With neither frame nor picture there is nothing to bring up to date. A picture without a
    // frame can't be placed.
    if (!look.frames)
        return !look.pictures;
    ShapeLook was;
    take(was, look.frame);
    // Both looks go through the same writer before they are compared, so differences in how the
    // file spelled them don't count as changes.
    const bool hasOtherFrame = writtenFrame(was, nullptr) != writtenFrame(own, nullptr);
    const bool hasOtherPicture = look.picturePlace.data() && picture.blip().blipAtom()
        && writtenPicture(withoutImage(look.picture), nullptr) != writtenPicture(withoutImage(picture), nullptr);
    // Others go by the picture's place, not by the frame's.
    const QRectF place = frame->transform2D()->rect(), old = look.frame.transform.rect();
    // Differences of up to a point on each side pass as rounding and leave the markup untouched.
    const bool isMoved = std::max({ std::abs(place.x() - old.x()), std::abs(place.y() - old.y()), std::abs(place.right() - old.right()), std::abs(place.bottom() - old.bottom()) }) > EmuPerPoint;
    if (!hasOtherFrame && !hasOtherPicture && !isMoved)
        return true;
    // A change needs exactly one frame and at most one picture standing before it; anything else
    // is given up.
    if (changed.isNull() || look.frames != 1 || look.pictures > 1 || look.picturePlace.data() > look.framePlace.data())
        return false;
    take(look.frame, own);
    look.frame.transform = *frame->transform2D();
    const char *start = reader.document().constData();
    // The frame stands further back and is replaced first, so that the position of the picture
    // still holds.
    changed.replace(int(look.framePlace.data() - start), int(look.framePlace.size()), writtenFrame(look.frame, c.package));
    if (hasOtherPicture) // stands before the frame
        changed.replace(int(look.picturePlace.data() - start), int(look.picturePlace.size()), writtenPicture(picture, c.package));
    markup = changed;
    // Read once more, to be sure that the pieces put in left a readable text with a single frame.
    return PictureLook(xml::Reader(markup)).frames == 1 && xml::isReadable(markup);
}

/// Pictures that objects bring along are numbered like shapes. A copied object has that of the original, which may also
/// have gone to a new shape since.
static void numberPictures(WriteContext &c, const AbstractShape *frame, QByteArray &markup)
{
    constexpr unsigned Others = 1 << 16; // ids that the page's shapes don't reach
    xml::Reader reader(markup);
    const ShapeTree *tree = frame->shapeTree();
    if (!c.package || !markup.contains("cNvPr") || !reader.readRoot())
        return;
    constexpr size_t Most = 1000; // of one object, which has one
    // Taken are ids given to pictures of objects written before and those of shapes in the tree.
    // An id of 0 isn't looked up in the tree.
    const auto isTaken = [&](unsigned id) { return c.objectPictures.count(id) || (id && tree && tree->find(id)); };
    QByteArray out;
    const char *done = reader.document().constData();
    std::vector<std::string_view> pictures = reader.valuesOf("cNvPr"_x, "id"_x);
    pictures.resize(std::min(pictures.size(), Most));
    // Steps on from the frame's own id: for frame 5 the candidates are 65541, 131077 and so on, so
    // frames with different ids start apart.
    unsigned next = frame->id() + Others;
    for (const std::string_view text : pictures) {
        unsigned id = QByteArray(text.data(), int(text.size())).toUInt();
        // The id in the markup is kept if it is free. An unreadable one counts as 0.
        for (; isTaken(id); next += Others)
            id = next;
        c.objectPictures.insert(id);
        // Copies the text between the ids as it is and puts each number in place of the old one;
        // the rest follows after the loop.
        out.append(done, int(text.data() - done)).append(QByteArray::number(id));
        done = text.data() + text.size();
    }
    markup = out.append(done, int(reader.document().constData() + reader.document().size() - done));
}

// Returns false when the frame has neither content that a writer takes nor markup that can still
// be used; kept markup reaches c.xml only in the last step.
bool writeGraphicData(WriteContext &c, AbstractShape *frame)
{
    if (frame->hasGraphicData()) {
        for (const Kind &kind : kinds()) {
            c.xml.start("a:graphicData").attribute("uri", kind.uri);
            // A writer that declines has its element cancelled, so the next kind starts afresh.
            if (kind.writer && kind.writer(c, frame)) {
                c.xml.end();
                return true;
            }
            c.xml.cancel();
        }
    }
    QByteArray markup = keptMarkup(c, "graphicData");
    if (markup.isEmpty())
        return false;
    // The order matters: the picture added here can then be brought up to date with the frame, and
    // its id of 0 is replaced when the pictures are numbered.
    addOwnPicture(c, frame, markup);
    if (!updatePictureLook(c, frame, markup))
        return false;
    numberPictures(c, frame, markup);
    return c.xml.raw(markup);
}

}
