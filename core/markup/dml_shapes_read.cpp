// Shapes, pictures, connectors, groups and graphic frames.
#include "core/base/budget.h"
#include "core/drawing/connector.h"
#include "core/drawing/shape_tree.h"
#include "core/drawing/theme.h"
#include "core/markup/dml_names.h"
#include "core/markup/graphic_data.h"
#include "core/markup/ink_markup.h"
#include "core/markup/kept_apart.h"
#include "core/markup/shape_markup.h"
#include "core/markup/shape_look.h"
#include "core/markup/slide_ways.h"
#include "core/store/raw_parts.h"
#include "core/text/text_frame.h"

#include <QXmlStreamReader>

namespace dml {

using namespace drawing;

namespace {

/// Locks that have no place in the shape.
constexpr const char *kOtherLocks[] = { "noTextEdit", "noCrop", "noUngrp", "noDrilldown" };

// Owner of the raw part that ties a shape to its diagram. The part's name is the shape's modelId,
// its third field the digest that rememberDiagram() fills in.
const QString kDiagramShape = QStringLiteral("diagramShape");

// Reads one shape tree, or the content of one frame, in passes. readGroupContent() creates the
// shapes and only collects line ends and diagrams; connect() and fillFrames() work these off once
// all the shapes exist. The context's `raw` changes while shapes are read, so that whatever has no
// place in the model ends up with the shape it came from.
class ShapeReader {
public:
    ShapeReader(ReadContext &c, QHash<unsigned, unsigned> &ids)
        : c(c)
        , m_ids(ids)
    {
    }

    /// `isNested`: the group has its own name and place already.
    void readGroupContent(GroupShape *group, bool isNested = false);
    void connect(ShapeTree *tree);
    void fillFrames();
    void replaceDiagram(GroupShape *group);

private:
    // One end of a line as the file tells it. The shape's id is still the file's and is translated
    // only in connect().
    struct Connection {
        AbstractShape *connector;
        bool isStart;
        unsigned shapeId;
        int site;
    };

    void readChild(GroupShape *parent, const QByteArray &alternate);
    /// At the top of the group.
    AbstractShape *addShape(GroupShape *parent, bool isGroup);
    bool readInkShape(GroupShape *parent, const QByteArray &alternate);
    void keepAlternate(AbstractShape *shape, const QByteArray &alternate);
    void readShape(AbstractShape *shape);
    void placeText(AbstractShape *shape);
    void readGraphicFrame(AbstractShape *frame);
    void fillFrame(GroupShape *frame, const FrameShapes &shown);
    void readNonVisual(AbstractShape *shape);
    void readLocks(AbstractShape *shape);
    void readLook(AbstractShape *shape);
    template <class Read>
    void withRawParts(AbstractShape *shape, Read read);

    ReadContext &c;
    // Belongs to the caller, who may go on using it after the shapes were read.
    QHash<unsigned, unsigned> &m_ids; // in the file, in the tree
    int m_depth = 0; ///< of groups in groups
    std::vector<Connection> m_connections;
    // Diagrams and charts whose group exists already, but whose shapes are still to come.
    std::vector<std::pair<GroupShape *, FrameShapes>> m_frames;
};

/// Gives the shape what was kept while `read` ran.
template <class Read>
void ShapeReader::withRawParts(AbstractShape *shape, Read read)
{
    // Calls nest, as a group reads its children inside its own call; the outer collection is
    // therefore put back afterwards. It has to be, since this one ends with the function. Setting
    // the parts replaces earlier ones, so anything added to the shape by other ways must come
    // after this call.
    zav::RawParts raw;
    zav::RawParts *const outer = std::exchange(c.raw, &raw);
    read();
    c.raw = outer;
    if (!raw.isEmpty())
        shape->setRawParts(raw);
}

void ShapeReader::readLocks(AbstractShape *shape)
{
    // Locks are only ever switched on: one that is missing or false leaves the shape as it was.
    for (const auto &[name, lock] : kLocks) {
        if (c.xml.boolean(xml::nameCode(name)))
            shape->setLock(ShapeLock(lock), true);
    }
    for (const char *name : kOtherLocks) {
        // Needs c.raw, so this runs inside withRawParts().
        if (c.xml.boolean(xml::nameCode(name)))
            c.raw->append({ QStringLiteral("locks"), QString::fromLatin1(name), QString(), zbase::byteSource("1") });
    }
}

/// p:nvSpPr and its kind: name, id, locks, and what presentations add.
void ShapeReader::readNonVisual(AbstractShape *shape)
{
    const xml::Reader &xml = c.xml;
    for (xml::Children child(c.xml); child.next();) {
        if (xml.name() == "nvPr"_x) {
            if (c.host)
                c.host->readApplicationProperties(c, shape);
            else
                keepMarkup(c, "nvPr", c.xml.fragment(), QStringLiteral("nvPr"));
            continue;
        }
        if (xml.name() == "cNvPr"_x) {
            const unsigned id = unsigned(xml.integer("id"_x));
            // A missing id reads as 0, and the shape then keeps the one that the tree gave it.
            if (id)
                shape->setId(id);
            // Comes after setId(), as the map leads from the file's id to the one that the shape
            // has in the tree.
            if (!m_ids.contains(id)) // of two shapes with one id the first is meant
                m_ids.insert(id, shape->id());
            shape->setNameValue(xml.string("name"_x));
            if (xml.has("descr"_x))
                shape->setDescription(xml.string("descr"_x));
            if (xml.has("title"_x))
                shape->setTitle(xml.string("title"_x));
            if (xml.boolean("hidden"_x))
                shape->setHidden(true);
            for (xml::Children part(c.xml); part.next();) {
                zbase::tv_stdptr<IUnknown> none;
                // Without a host nobody can interpret links, so they are kept as markup like the
                // other children.
                if (c.host && (xml.name() == "hlinkClick"_x || xml.name() == "hlinkHover"_x))
                    c.host->importActions(c, shape, none);
                else
                    keepElement(c, "cNvPr");
            }
            continue;
        }
        // p:cNvSpPr, p:cNvPicPr, p:cNvCxnSpPr, p:cNvGrpSpPr, p:cNvGraphicFramePr
        if (xml.boolean("txBox"_x))
            shape->setTextBox(true);
        if (xml.has("preferRelativeResize"_x))
            shape->setPreferRelativeRisize(xml.boolean("preferRelativeResize"_x));
        for (xml::Children part(c.xml); part.next();) {
            switch (xml.name()) {
            case "stCxn"_x:
            case "endCxn"_x:
                // The other shape may not have been read yet, so the end is only noted here.
                m_connections.push_back(
                    { shape, xml.name() == "stCxn"_x, unsigned(xml.integer("id"_x)), int(xml.integer("idx"_x)) });
                break;
            case "extLst"_x: keepElement(c, "cNvSpPr"); break;
            // All other children are taken for lock elements, whose names differ by the kind of
            // shape while their attributes are the same.
            default: readLocks(shape);
            }
        }
    }
}

void ShapeReader::readLook(AbstractShape *shape)
{
    // Sets only what the file gave. Writing empty values too would turn "not said" into a setting
    // of the shape's own.
    const ShapeLook look = readShapeLook(c);
    if (look.transform != Transform2D())
        shape->setTransform2D(look.transform);
    if (!look.geometry.isNull())
        shape->setGeometry2D(look.geometry);
    if (!look.fill.isNull())
        shape->setFill(look.fill);
    if (!look.outline.isNull())
        shape->setOutline(look.outline);
    if (!look.effects.isNull())
        shape->setEffects(look.effects);
    if (!look.scene3D.isNull())
        shape->setScene3D(look.scene3D);
    if (!look.shape3D.isNull())
        shape->setShape3D(look.shape3D);
    // Zero is a mode as well, so a negative number stands for a missing one.
    if (look.blackWhiteMode >= 0)
        shape->setBlackWhiteMode(BlackWhiteMode(look.blackWhiteMode));
    // The coordinate space of the children means something for groups alone, and the cast below
    // relies on that test.
    if (look.childSpace && shape->isGroupShape()) {
        auto *group = static_cast<GroupShape *>(shape);
        group->setChildOffset(look.childSpace->topLeft());
        group->setChildExtents(look.childSpace->size());
    }
}

void ShapeReader::readShape(AbstractShape *shape)
{
    if (c.xml.has("useBgFill"_x))
        shape->setBackgroundFillUsed(c.xml.boolean("useBgFill"_x));
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "nvSpPr"_x:
        case "nvPicPr"_x:
        case "nvCxnSpPr"_x: readNonVisual(shape); break;
        case "blipFill"_x: {
            const KeptApart apart(c, "pic");
            const Fill picture = readFill(c);
            shape->setPicture(picture);
            break;
        }
        case "spPr"_x: readLook(shape); break;
        case "style"_x: shape->setStyle(readShapeStyle(c)); break;
        case "txBody"_x:
            // A shape may refuse a text frame; its text is then passed over.
            if (AbstractTextFrame *frame = shape->makeTextFrame())
                readTextBody(c, frame);
            break;
        case "txXfrm"_x: placeText(shape); break;
        case "extLst"_x: keepElement(c, "sp"); break;
        }
    }
}

/// Shapes of diagrams say where their text lies, whatever their geometry thinks of it.
void ShapeReader::placeText(AbstractShape *shape)
{
    // Works with the shape's size, offset and geometry and with its text frame, so spPr and txBody
    // must have been read before this element. Without a frame, or with an empty size on either
    // side, the text stays where the geometry puts it.
    ShapeLook text;
    readTransform(c, text);
    AbstractTextFrame *frame = shape->textFrame();
    const QSizeF size = shape->extents(), place = text.transform.extents();
    if (!frame || size.isEmpty() || place.isEmpty())
        return;
    const QRectF usual = shape->geometry2D().textRect(size);
    // From the coordinates of the parent to those of the shape, in which textRect() answers.
    QRectF wanted(text.transform.offset() - shape->offset(), place);
    // The place is told as it lies once the text was turned around the shape's middle; frames turn around their own.
    const double turn = text.transform.rotation().degree();
    // From the middle of the usual text area to the middle of the shape. It is zero when both
    // coincide, and turning then moves nothing. For a shape of 200 x 100 with the area's middle at
    // (100, 30) it is (0, 20); a turn of 180 degrees maps that to (0, -20), so the wanted place
    // moves by (0, -40).
    const QPointF apart = QPointF(size.width(), size.height()) / 2 - usual.center();
    wanted.translate(QTransform().rotate(-turn).map(apart) - apart);
    // How far each side has to move inwards. With a usual area from 0 to 200 and a wanted one from
    // 10 to 180, left grows by 10 and right by 20. A side that lies outside the usual area gives a
    // negative number.
    const QMarginsF more(wanted.left() - usual.left(), wanted.top() - usual.top(), usual.right() - wanted.right(),
        usual.bottom() - wanted.bottom());
    frame->setTextFrameRotation(Angle::fromDegree(frame->textFrameRotation().degree() + turn));
    // Added to the insets from the text body, which still count inside the wanted place.
    frame->setTextInset(frame->textInset() + more.toMargins());
}

// Serves both for frames shown as a group and for those that become a single shape; only the
// latter need a geometry.
void ShapeReader::readGraphicFrame(AbstractShape *frame)
{
    if (!frame->isGroupShape())
        frame->setPresetGeometry(ShapeRect); // connectors dock at its sides
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "nvGraphicFramePr"_x: readNonVisual(frame); break;
        case "xfrm"_x: {
            ShapeLook look;
            readTransform(c, look);
            if (!look.transform.extents().isNull()) // else it follows its placeholder
                frame->setTransform2D(look.transform);
            break;
        }
        case "graphic"_x:
            for (xml::Children data(c.xml); data.next();)
                readGraphicData(c, frame);
            break;
        case "extLst"_x: keepElement(c, "graphicFrame"); break;
        }
    }
}

/// What a diagram has behind all its shapes.
static void readGround(const QByteArray &model, GroupShape *frame)
{
    xml::Reader reader(model);
    ReadContext c { reader };
    // Looking for the element's text first spares parsing the whole model when there is no
    // background.
    if (!model.contains("dgm:bg>") || !reader.readRoot())
        return;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "bg"_x)
            continue;
        for (xml::Children part(reader); part.next();) {
            if (isFill(reader))
                frame->setFill(readFill(c));
        }
    }
}

/// A diagram or chart as a group of shapes. As long as they stay as they are, it is written back as what it was.
/// Runs when all other shapes are there: those have ids that animations and connectors know.
void ShapeReader::fillFrame(GroupShape *frame, const FrameShapes &shown)
{
    // Markup that can't be parsed leaves the frame without children, and without the digests that
    // rememberDiagram() would add.
    xml::Reader reader(shown.markup);
    if (!reader.readRoot())
        return;
    // Relationships inside the drawing are resolved from its own part, not from the part that
    // holds the frame.
    ReadContext inner { reader, c.package, shown.part, c.pictures, c.fonts, c.host, c.cache };
    // The drawing numbers its shapes for itself. In the outer map, its ids could be mistaken for
    // those of the surrounding shapes.
    QHash<unsigned, unsigned> ids;
    // Keeps readChild() from opening frames within this one, so a drawing can't lead to itself
    // without end.
    inner.isInFrame = true;
    ShapeReader shapes(inner, ids);
    // The tree may be the root itself or a child of it. Either way the frame counts as nested: its
    // name and place came from the graphic frame and must not be overwritten.
    if (reader.name() == "spTree"_x)
        shapes.readGroupContent(frame, true);
    for (xml::Children child(reader); child.next();) {
        if (reader.name() == "spTree"_x)
            shapes.readGroupContent(frame, true);
    }
    shapes.fillFrames();
    frame->setChildOffset({ 0, 0 });
    // Child space and frame get the same size, so the children are shown at a scale of 1.
    frame->setChildExtents(frame->extents());
    frame->setScene3D(diagramSpace(shown.style));
    readGround(shown.model, frame);
    // Has to be last: the digests describe the finished state, and any later change here would
    // look like an edit by the user.
    rememberDiagram(frame);
}

// Gives a group that already stands in the tree new content from the frame at the reader. Of the
// frame's children only a:graphic is read, so the group keeps its name, place and links.
void ShapeReader::replaceDiagram(GroupShape *group)
{
    const FrameShapes shown = findFrameShapes(c, group);
    while (group->childCount())
        group->removeChild(group->childAt(group->childCount() - 1));
    zav::RawParts raw;
    // Data and digest of the former diagram go; the other parts, such as locks, stay. A digest
    // left here would stand beside the new one, because rememberDiagram() only appends.
    for (const zav::RawParts::Part &part : group->rawParts().parts()) {
        if (!part.owner.startsWith(QLatin1String("graphicData")) && part.owner != QLatin1String("diagram"))
            raw.append(part);
    }
    zav::RawParts *const outer = std::exchange(c.raw, &raw);
    for (xml::Children child(c.xml); child.next();) {
        if (c.xml.name() != "graphic"_x)
            continue;
        for (xml::Children data(c.xml); data.next();)
            readGraphicData(c, group);
    }
    if (!shown.relation.isEmpty())
        keepRelationship(c, shown.relation, QStringLiteral("graphicData"), raw);
    c.raw = outer;
    // Must come before fillFrame(), which appends the new digest to the group's parts; set
    // afterwards, these would wipe it out.
    group->setRawParts(raw);
    fillFrame(group, shown);
}

void ShapeReader::fillFrames()
{
    for (const auto &[frame, shown] : m_frames)
        fillFrame(frame, shown);
    // The list is used up, so another call doesn't fill the same frames twice.
    m_frames.clear();
}

AbstractShape *ShapeReader::addShape(GroupShape *parent, bool isGroup)
{
    // The tree can only create shapes in itself, so those for a group are moved there afterwards.
    // Null when the tree creates none.
    ShapeTree *tree = parent->shapeTree();
    AbstractShape *shape = isGroup ? tree->_createGroupShape(-1) : tree->_createIndividualShape(ShapeRect, -1);
    if (shape && parent != tree) { // new shapes lie at the top
        // Between removal and the new parent nobody else holds the shape; this reference keeps it
        // alive on the way.
        shape->incRef();
        tree->removeChild(shape);
        parent->addChild(shape);
        shape->decRef();
    }
    return shape;
}

/// Groups multiply the scales of those around them. Beyond all numbers, their shapes would lie nowhere, and nothing that compares
/// places would end well.
static void limitScale(GroupShape *group, double outer)
{
    constexpr double Most = 2147483647; // as in the largest single group
    const QSizeF seen = group->extents(), space = group->childExtents();
    // An empty child space counts as unscaled, which also avoids dividing by zero.
    const auto ratio = [](double shown, double stored) { return stored > 0 ? shown / stored : 1; };
    double scale = outer * std::max(ratio(seen.width(), space.width()), ratio(seen.height(), space.height()));
    // With an outer scale of 1000, a group 4000000 wide over a child space of 1 would reach
    // 4000000000. Its child space then becomes its own size, and its children go on with 1000.
    if (scale > Most) {
        group->setChildExtents(seen);
        scale = outer;
    }
    for (int i = 0; i < group->childCount(); ++i) {
        if (group->childAt(i)->isGroupShape())
            limitScale(static_cast<GroupShape *>(group->childAt(i)), scale);
    }
}

void ShapeReader::readChild(GroupShape *parent, const QByteArray &alternate)
{
    // Name and modelId are taken now, as the reader moves on to other elements before they are
    // used.
    const uint64_t kind = c.xml.name();
    const QString origin = c.xml.ns() == xml::Ns::DiagramDrawing ? c.xml.string("modelId"_x) : QString();
    // Only frames outside of other frames are opened. Without shapes to show, a frame becomes a
    // single shape.
    const FrameShapes shown = kind == "graphicFrame"_x && !c.isInFrame ? findFrameShapes(c, parent) : FrameShapes();
    const bool isShown = !shown.markup.isEmpty(), isGroup = kind == "grpSp"_x || isShown;
    constexpr int Shape = 30, Deepest = 60;
    Budget::rest();
    // Depth is asked first, so shapes that lie too deep use up none of the budget. The limit also
    // bounds the recursion through readGroupContent().
    AbstractShape *shape = m_depth < Deepest && Budget::take(Shape) ? addShape(parent, isGroup) : nullptr;
    if (!shape) {
        // Passes over the element with all its content; the loop of the parent goes on with the
        // next sibling.
        c.xml.skip();
        return;
    }
    withRawParts(shape, [&] {
        // Asked before isGroup, which is true for these frames too.
        if (isShown) {
            readGraphicFrame(shape);
            // Only the content's data name it, which nobody reads.
            if (!shown.relation.isEmpty())
                keepRelationship(c, shown.relation, QStringLiteral("graphicData"), *c.raw);
            // Filled only after the whole tree, in fillFrames(), so that the shapes in it don't
            // take ids that later shapes bring along.
            m_frames.emplace_back(static_cast<GroupShape *>(shape), shown);
        } else if (isGroup) {
            ++m_depth;
            readGroupContent(static_cast<GroupShape *>(shape));
            // Only the outermost group starts this, once all the groups in it have their sizes. It
            // then walks down through them itself.
            if (!--m_depth)
                limitScale(static_cast<GroupShape *>(shape), 1);
        } else if (kind == "graphicFrame"_x) {
            readGraphicFrame(shape);
        } else {
            if (kind == "cxnSp"_x)
                shape->setConnector(true);
            readShape(shape);
        }
    });
    // After withRawParts(), which sets the shape's parts anew and would drop what is added here.
    // The same goes for the origin below.
    if (!alternate.isNull())
        keepAlternate(shape, alternate);
    if (!origin.isEmpty()) {
        zav::RawParts raw = shape->rawParts();
        // The digest stays empty until rememberDiagram() has the finished shape.
        raw.append({ kDiagramShape, origin, QString(), zbase::byteSource({}) });
        shape->setRawParts(raw);
    }
}

/// Of the branch that is shown.
static int shapesIn(const QByteArray &alternate)
{
    // The branch may hold several elements side by side, so it gets a root to be parsed at all.
    // Unreadable markup counts as 0.
    xml::Reader reader("<all>" + alternate + "</all>");
    int count = 0;
    if (reader.readRoot()) {
        for (xml::Children child(reader); child.next();)
            ++count;
    }
    return count;
}

/// Whether others take a form that isn't seen here. They know drawings of old kinds, and addresses that are spelled with references.
static bool isSeenOtherwise(const QByteArray &alternate)
{
    QXmlStreamReader reader(alternate);
    while (!reader.atEnd()) {
        reader.readNext();
        for (const QXmlStreamNamespaceDeclaration &space : reader.namespaceDeclarations()) {
            // The parser hands out addresses with their references resolved. One written as
            // "a&amp;b" arrives as "a&b", which the raw text doesn't contain, and so gives itself
            // away.
            const QByteArray address = space.namespaceUri().toUtf8();
            if (address == "urn:schemas-microsoft-com:vml" || !alternate.contains(address))
                return true;
        }
    }
    // Markup that this parser rejects isn't kept either.
    return reader.hasError();
}

/// The shape stands for something better that we can't show: a chart of a newer kind, a model in space. As long as nobody
/// changes more than its place, names and links, the original is written back.
void ShapeReader::keepAlternate(AbstractShape *shape, const QByteArray &alternate)
{
    if (isSeenOtherwise(alternate)) // and would lie on top of what people write
        return;
    if (shapesIn(alternate) > 1) // the original of one would bring back the others, whatever people did with them
        return;
    // Looks no further than the end of the tag with the first "Requires=", so the same word deeper
    // in the content doesn't count.
    if (alternate.left(alternate.indexOf('>', alternate.indexOf("Requires="))).contains("\"whole\"")) // our own plain form is made anew
        return;
    zav::RawParts raw = shape->rawParts();
    // A copy of the context, so that the markup goes to this shape; c.raw belongs to the group
    // around it at this point.
    ReadContext inner = c;
    inner.raw = &raw;
    keepMarkup(inner, "alternate", alternate, QString());
    shape->setRawParts(raw);
    rememberStandIn(shape);
}

/// False when it is something else that we don't know.
bool ShapeReader::readInkShape(GroupShape *parent, const QByteArray &alternate)
{
    // The ink is loaded before a shape is made. When the link, the type or the content doesn't
    // fit, the group stays unchanged and the caller can still keep the element as markup.
    const opc::Relationship *relation = c.package ? c.package->relationships(c.part).find(c.xml.relation("id"_x)) : nullptr;
    const bool isInk = relation && !relation->external && c.package->contentType(relation->target) == InkType;
    const ink::Ink ink = isInk ? readInk(c.package->read(relation->target)) : ink::Ink();
    AbstractShape *shape = ink.isNull() ? nullptr : addShape(parent, false);
    if (!shape)
        return false;
    withRawParts(shape, [&] {
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "nvContentPartPr"_x) {
                readNonVisual(shape);
            } else if (c.xml.name() == "xfrm"_x) {
                ShapeLook look;
                readTransform(c, look);
                shape->setTransform2D(look.transform);
            }
        }
    });
    shape->mutableInk() = ink;
    if (!alternate.isNull())
        keepAlternate(shape, alternate);
    return true;
}

// Handles one level; groups come back here through readChild(). Children are added in the order of
// the file, each on top of those before it.
void ShapeReader::readGroupContent(GroupShape *group, bool isNested)
{
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "sp"_x:
        case "pic"_x:
        case "cxnSp"_x:
        case "graphicFrame"_x:
        case "grpSp"_x: readChild(group, child.alternate()); break;
        case "nvGrpSpPr"_x:
            if (!group->ownLayer() && !isNested) // the tree itself has no name
                readNonVisual(group);
            break;
        case "grpSpPr"_x:
            if (!group->ownLayer() && !isNested)
                readLook(group);
            break;
        case "contentPart"_x:
            // Ink that can't be shown is kept with the group instead of being lost.
            if (!readInkShape(group, child.alternate()))
                keepElement(c, child, "grpSp");
            break;
        case "extLst"_x: keepElement(c, child, "grpSp"); break;
        }
    }
}

/// Connectors may come before the shapes that they dock to.
void ShapeReader::connect(ShapeTree *tree)
{
    int left = 1000; // to be looked at closely; no slide has more lines between shapes
    for (const Connection &connection : m_connections) {
        // Unknown ids give 0, and such an end stays unconnected.
        const unsigned id = m_ids.value(connection.shapeId);
        AbstractShape *shape = id ? tree->find(id) : nullptr;
        if (!shape)
            continue;
        // The first 1000 ends whose shape was found get their site from where the line really
        // ends; the ones after that take the file's number as it is, which keeps huge files from
        // taking too long.
        const ConnectionInfo info { id, --left >= 0 ? siteWhereLineEnds(*connection.connector, connection.isStart, *shape, connection.site) : connection.site };
        if (connection.isStart)
            connection.connector->setStartConnection(info);
        else
            connection.connector->setEndConnection(info);
    }
}

}

// The order matters: connect() needs the ids of all shapes, and the content of frames comes last
// so that it can't claim any of them. With `ids`, the caller gets the map from the file's ids to
// those in the tree; the first shape with an id keeps its entry.
void readShapes(ReadContext &c, GroupShape *parent, QHash<unsigned, unsigned> *ids)
{
    QHash<unsigned, unsigned> own;
    ShapeReader reader(c, ids ? *ids : own);
    reader.readGroupContent(parent);
    reader.connect(parent->shapeTree());
    reader.fillFrames();
}

// Expects the reader on the graphic frame and a group that is in a tree already. The ids found on
// the way are dropped.
void readDiagram(ReadContext &c, GroupShape *group)
{
    QHash<unsigned, unsigned> ids;
    ShapeReader(c, ids).replaceDiagram(group);
}

Scene3D diagramSpace(const QByteArray &style)
{
    xml::Reader reader(style);
    ReadContext c { reader };
    if (style.isEmpty() || !reader.readRoot())
        return {};
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "scene3d"_x)
            continue;
        const Scene3D space = readScene3D(c);
        // The first scene3d decides. A scene for which has3DRotFlip() is false counts as none,
        // just like an empty or unreadable style.
        return has3DRotFlip(space) ? space : Scene3D();
    }
    return {};
}

// Records the present state of the diagram: a digest for each direct child that has an origin,
// then two for the frame as a whole. Shapes without an origin get no digest of their own.
void rememberDiagram(GroupShape *group)
{
    for (int i = 0; i < group->childCount(); ++i) {
        AbstractShape *child = group->childAt(i);
        if (const zav::RawParts::Part *origin = diagramOrigin(child)) {
            zav::RawParts own = child->rawParts();
            const QString id = origin->name;
            // The old entry goes first, so a shape has one entry for its id however often this
            // runs.
            own.remove(kDiagramShape, id);
            own.append({ kDiagramShape, id, shapeDigest(child), zbase::byteSource({}) });
            child->setRawParts(own);
        }
    }
    zav::RawParts raw = group->rawParts();
    // Only appended, so an earlier "diagram" part must have been removed by then, as
    // replaceDiagram() does.
    raw.append({ QStringLiteral("diagram"), contentDigest(group), frameDigest(group), zbase::byteSource({}) });
    group->setRawParts(raw);
}

// Null for a shape that carries no modelId, which is how callers tell it from the diagram's own
// shapes.
const zav::RawParts::Part *diagramOrigin(const AbstractShape *shape)
{
    for (const zav::RawParts::Part &part : shape->rawParts().parts()) {
        if (part.owner == kDiagramShape)
            return &part;
    }
    return nullptr;
}

}
